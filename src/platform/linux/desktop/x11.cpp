#include "platform/linux/desktop/x11.h"

#include <QX11Info>

#include <algorithm>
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

void platform::askWindowManager(xcb_window_t window, const char *message, const std::array<uint32_t, 5> &values)
{
    xcb_client_message_event_t event = {};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = window;
    event.type = atomOf(message);
    std::copy(values.begin(), values.end(), event.data.data32);
    xcb_connection_t *connection = QX11Info::connection();
    xcb_send_event(connection, false, xcb_window_t(QX11Info::appRootWindow()),
        XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
        reinterpret_cast<const char *>(&event));
    xcb_flush(connection);
}
