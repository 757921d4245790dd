// What the compositor offers beyond the requests that Qt makes. The platform owns it. GUI thread.
#pragma once

#include <QMap>
#include <QRect>

#include <vector>

struct gtk_shell1;
struct wl_output;
struct wl_registry;
struct wp_viewporter;
struct xdg_activation_v1;
struct zwp_idle_inhibit_manager_v1;

class QScreen;

namespace QtWaylandClient {
class QWaylandDisplay;
}

namespace platform {

class WaylandWindow;

class WaylandDesktop {
public:
    explicit WaylandDesktop(QtWaylandClient::QWaylandDisplay *display);
    Q_DISABLE_COPY_MOVE(WaylandDesktop)

    // 1.25 on a screen at 125 %.
    qreal pixelRatioOf(const QScreen *screen) const;
    // As windows count it: at 200 %, half as long as in pixels.
    QRect geometryOf(const QScreen *screen) const;

    QtWaylandClient::QWaylandDisplay *const display;
    // Null where the compositor doesn't know them.
    wp_viewporter *viewporter = nullptr;
    xdg_activation_v1 *activation = nullptr;
    zwp_idle_inhibit_manager_v1 *idleInhibition = nullptr;
    gtk_shell1 *gnome = nullptr;

private:
    static void onGlobal(void *desktop, wl_registry *registry, uint32_t id, const QString &interface, uint32_t version);

    QMap<uint32_t, QSize> screenPixels; // by the id of the output
};

} // namespace platform
