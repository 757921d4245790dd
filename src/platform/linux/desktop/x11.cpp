#include "platform/linux/desktop/x11.h"

#include <QX11Info>

#include <cstring>

xcb_atom_t platform::atomOf(const char *name)
{
    xcb_connection_t *connection = QX11Info::connection();
    const XcbReply<xcb_intern_atom_reply_t> atom(
        xcb_intern_atom_reply(
            connection, xcb_intern_atom(connection, true, uint16_t(std::strlen(name)), name), nullptr),
        std::free);
    return atom ? atom->atom : xcb_atom_t(XCB_ATOM_NONE);
}

QByteArray platform::windowProperty(xcb_window_t window, const char *name)
{
    const xcb_atom_t atom = atomOf(name);
    if (atom == XCB_ATOM_NONE)
        return QByteArray();
    xcb_connection_t *connection = QX11Info::connection();
    constexpr uint32_t maxWords = 8 << 20;
    const auto request = xcb_get_property(connection, false, window, atom, XCB_ATOM_ANY, 0, maxWords);
    const XcbReply<xcb_get_property_reply_t> property(xcb_get_property_reply(connection, request, nullptr), std::free);
    if (!property)
        return QByteArray();
    return QByteArray(static_cast<const char *>(xcb_get_property_value(property.get())),
        xcb_get_property_value_length(property.get()));
}
