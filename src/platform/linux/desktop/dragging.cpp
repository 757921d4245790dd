// On a Wayland desktop, an X program may never hear that the mouse has dropped its files on a native window. The drag
// goes on unseen until the pointer is back, when Xwayland lets go of the button in the same instant: the files would
// drop on whatever lies there.
#include "platform/dragging.h"

#include "platform/linux/desktop/x11.h"
#include "platform/screen.h"

#include <QAbstractNativeEventFilter>
#include <QDrag>
#include <QGuiApplication>
#include <QX11Info>

#include <X11/extensions/XI2.h>

namespace {

// The beginning of all events of the mouse.
struct MouseEvent {
    uint8_t responseType, extension;
    uint16_t sequence;
    uint32_t length;
    uint16_t type, device;
    uint32_t time;
};

class DragWatcher : public QAbstractNativeEventFilter {
public:
    bool nativeEventFilter(const QByteArray &, void *message, long *) override
    {
        const auto *event = static_cast<const MouseEvent *>(message);
        const int kind = event->responseType & 0x7f;
        if (kind == XCB_CLIENT_MESSAGE && static_cast<const xcb_client_message_event_t *>(message)->type == dragEnters)
            QDrag::cancel(); // there is one mouse
        if (kind != XCB_GE_GENERIC || event->extension != mouseExtension)
            return false;
        constexpr uint32_t shorterThanAnyMove = 20;
        if (event->type == XI_Enter)
            enteredAt = event->time;
        else if (event->type == XI_ButtonRelease && event->time - enteredAt < shorterThanAnyMove)
            QDrag::cancel();
        return false;
    }

private:
    static uint8_t findMouseExtension()
    {
        constexpr char name[] = "XInputExtension";
        xcb_connection_t *connection = QX11Info::connection();
        const platform::XcbReply<xcb_query_extension_reply_t> answer(
            xcb_query_extension_reply(connection, xcb_query_extension(connection, sizeof name - 1, name), nullptr),
            std::free);
        return answer && answer->present ? answer->major_opcode : 0;
    }

    const xcb_atom_t dragEnters = platform::atomOf("XdndEnter");
    const uint8_t mouseExtension = findMouseExtension();
    uint32_t enteredAt = 0; // of the server's clock
};

} // namespace

void platform::watchForLostDrags()
{
    // On an X11 desktop each drop is heard of, and a swift one, or one that comes late over the network, is as meant.
    if (!QX11Info::isPlatformX11() || seesWindows())
        return;
    static DragWatcher watcher;
    qGuiApp->installNativeEventFilter(&watcher);
}
