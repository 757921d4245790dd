/*
 * Binds the compositor's globals that Qt leaves aside and works out the true scale of a screen.
 * onGlobal() runs for each global that the registry tells: it stores the known interfaces in the
 * public pointers, and gives each output a listener that writes its current mode to screenPixels.
 * pixelRatioOf() and geometryOf() set these pixels against the geometry that Qt reports.
 */
#include "platform/linux/wayland/desktop.h"

#include "platform/linux/wayland/window.h"

#include <QScreen>

#include <QtWaylandClient/private/qwaylanddisplay_p.h>
#include <QtWaylandClient/private/qwaylandscreen_p.h>

#include <gtk-shell.h>
#include <idle-inhibit-unstable-v1.h>
#include <viewporter.h>
#include <xdg-activation-v1.h>

using platform::WaylandDesktop;

template <class Object>
static void bind(Object *&object, wl_registry *registry, uint32_t id, const wl_interface &interface)
{
    // Bound at version 1 whatever the compositor offers, so only requests and events of that
    // version may be used.
    object = static_cast<Object *>(wl_registry_bind(registry, id, &interface, 1));
}

// Qt keeps to itself how many pixels a screen has.
static wl_output_listener modeListener()
{
    // Version 1 of an output sends just geometry and mode. Geometry needs its empty function, as
    // libwayland aborts on an event whose listener is null.
    wl_output_listener listener = {};
    listener.geometry = [](void *, wl_output *, int, int, int, int, int, const char *, const char *, int) {};
    listener.mode = [](void *pixels, wl_output *, uint32_t flags, int width, int height, int) {
        if (!(flags & WL_OUTPUT_MODE_CURRENT))
            return;
        *static_cast<QSize *>(pixels) = QSize(width, height);
        platform::WaylandWindow::onScreenPixelsChanged();
    };
    return listener;
}

WaylandDesktop::WaylandDesktop(QtWaylandClient::QWaylandDisplay *display)
    : display(display)
{
    // The registry keeps this pointer, and the outputs keep addresses within screenPixels, so the
    // object has to stay where it is.
    display->addRegistryListener(onGlobal, this);
}

void WaylandDesktop::onGlobal(void *data, wl_registry *registry, uint32_t id, const QString &interface, uint32_t)
{
    auto *desktop = static_cast<WaylandDesktop *>(data);
    if (interface == wp_viewporter_interface.name) {
        bind(desktop->viewporter, registry, id, wp_viewporter_interface);
    } else if (interface == xdg_activation_v1_interface.name) {
        bind(desktop->activation, registry, id, xdg_activation_v1_interface);
    } else if (interface == zwp_idle_inhibit_manager_v1_interface.name) {
        bind(desktop->idleInhibition, registry, id, zwp_idle_inhibit_manager_v1_interface);
    } else if (interface == gtk_shell1_interface.name) {
        bind(desktop->gnome, registry, id, gtk_shell1_interface);
    } else if (interface == wl_output_interface.name) {
        wl_output *output;
        bind(output, registry, id, wl_output_interface);
        // Static, because libwayland keeps the address and copies nothing. The address of the
        // map's entry also lasts, as QMap doesn't move entries when others are added.
        static const wl_output_listener listener = modeListener();
        wl_output_add_listener(output, &listener, &desktop->screenPixels[id]);
    }
}

qreal WaylandDesktop::pixelRatioOf(const QScreen *screen) const
{
    const auto *known = screen ? dynamic_cast<const QtWaylandClient::QWaylandScreen *>(screen->handle()) : nullptr;
    if (!known)
        return 1;
    const QSize pixels = screenPixels.value(known->outputId()), size = geometryOf(screen).size();
    if (pixels.isEmpty() || size.isEmpty())
        return known->scale();
    // The longer sides, as the screen may stand upright.
    const int length = qMax(size.width(), size.height());
    const qreal exact = qreal(qMax(pixels.width(), pixels.height())) / length;
    // The screen's size is a whole number, but most desktops count scales in these steps.
    constexpr qreal steps = 120;
    // A screen 1366 pixels wide at 150 % is reported as 911, which gives 1.4995. The nearest step
    // is 180 / 120 = 1.5, and 1366 / 1.5 = 910.67 is less than 1 away from 911, so 1.5 is taken.
    const qreal step = qRound(exact * steps) / steps;
    return qAbs(exact * length / step - length) < 1 ? step : exact;
}

QRect WaylandDesktop::geometryOf(const QScreen *screen) const
{
    // Unlike in pixelRatioOf(), the screen must not be null here.
    const QRect told = screen->handle()->geometry();
    const auto *known = dynamic_cast<const QtWaylandClient::QWaylandScreen *>(screen->handle());
    const QSize pixels = known ? screenPixels.value(known->outputId()) : QSize();
    // As GNOME tells it, whatever the scale, unless scales between the whole ones are switched on.
    const bool isInPixels = told.size() == pixels || told.size() == pixels.transposed();
    // 3840 x 2160 at scale 2 becomes 1920 x 1080. Without a known output, pixels is (-1, -1) and
    // matches no screen, so known isn't null where it is used.
    return isInPixels ? QRect(told.topLeft(), told.size() / known->scale()) : told;
}
