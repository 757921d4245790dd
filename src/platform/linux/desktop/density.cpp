/*
 * Finds the density of the screen from the first source that has one: the environment, the
 * resources that the desktop has left on the X server's root window, then the size of the first
 * screen. 0 means that there is no answer.
 */
#include "platform/density.h"

#include <QByteArrayList>

#include <memory>

#include <xcb/xcb.h>

// What the desktop environment has chosen; 0 when it has not.
static double chosenDpi(xcb_connection_t *connection, xcb_window_t root)
{
    // The length counts words of four bytes, so up to 262144 bytes are read.
    constexpr uint32_t mostWords = 1 << 16;
    const xcb_get_property_cookie_t request
        = xcb_get_property(connection, false, root, XCB_ATOM_RESOURCE_MANAGER, XCB_ATOM_STRING, 0, mostWords);
    const std::unique_ptr<xcb_get_property_reply_t, void (*)(void *)> reply(
        xcb_get_property_reply(connection, request, nullptr), free);
    if (!reply)
        return 0;
    const QByteArray resources(
        static_cast<const char *>(xcb_get_property_value(reply.get())), xcb_get_property_value_length(reply.get()));
    // "Xft.dpi: 120" gives 120; a value that is no number gives 0, the same as a missing line.
    const QByteArray key = "Xft.dpi:";
    for (const QByteArray &line : resources.split('\n')) {
        if (line.startsWith(key))
            return line.mid(key.size()).trimmed().toDouble();
    }
    return 0;
}

double platform::desktopDpi()
{
    if (qEnvironmentVariableIsSet("QT_FONT_DPI"))
        return qEnvironmentVariableIntValue("QT_FONT_DPI");
    if (qEnvironmentVariableIsSet("WAYLAND_DISPLAY"))
        return 0;
    // The connection stays open: a server whose last client leaves starts afresh, and would refuse the toolkit
    // meanwhile.
    static xcb_connection_t *const connection = xcb_connect(nullptr, nullptr);
    // xcb_connect answers an object even when it fails, so the error has to be asked for.
    if (xcb_connection_has_error(connection))
        return 0;
    const xcb_screen_t *screen = xcb_setup_roots_iterator(xcb_get_setup(connection)).data;
    if (const double chosen = chosenDpi(connection, screen->root); chosen > 0)
        return chosen;
    constexpr double millimetresPerInch = 25.4;
    // 1920 pixels on 508 mm give 1920 * 25.4 / 508 = 96. A screen that reports no width gives 0
    // instead of a division by zero.
    return screen->width_in_millimeters ? screen->width_in_pixels * millimetresPerInch / screen->width_in_millimeters
                                        : 0;
}
