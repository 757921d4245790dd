// Qt takes a new window for the active one when the window manager offers it the keyboard. If that
// window is closed before the keyboard has really moved, as the progress dialog of a short job is,
// the window that kept it all along never hears that it has it: it stays inactive, and all its
// shortcuts are dead until the next click. So the X server is asked whenever a window has gone.
#include "platform/focus.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QTimer>
#include <QWindow>
#include <QX11Info>

#include <cstring>
#include <xcb/xcb.h>

static const QWindow *windowWithKeyboard()
{
    xcb_connection_t *connection = QX11Info::connection();
    xcb_get_input_focus_reply_t *reply
        = xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr);
    const WId id = reply ? reply->focus : WId(XCB_NONE);
    free(reply);
    const QWindowList windows = QGuiApplication::allWindows();
    for (const QWindow *window : windows) {
        if (window->isVisible() && window->handle() && window->winId() == id)
            return window;
    }
    return nullptr;
}

// Through the server, so that it takes its place among the real focus events.
static void sendFocusIn(const QWindow *window)
{
    xcb_focus_in_event_t event = {};
    event.response_type = XCB_FOCUS_IN;
    event.detail = XCB_NOTIFY_DETAIL_NONLINEAR;
    event.event = xcb_window_t(window->winId());
    char message[32] = {}; // all events are sent at this length
    std::memcpy(message, &event, sizeof event);
    xcb_send_event(QX11Info::connection(), false, event.event, XCB_EVENT_MASK_NO_EVENT, message);
    xcb_flush(QX11Info::connection());
}

static void findActiveWindowAgain()
{
    if (const QWindow *active = QGuiApplication::focusWindow(); active && active->isVisible())
        return;
    if (const QWindow *window = windowWithKeyboard())
        sendFocusIn(window);
}

namespace {

class FocusWatcher : public QObject, public QAbstractNativeEventFilter {
public:
    FocusWatcher()
        : QObject(qGuiApp)
    {
        check.setSingleShot(true);
        connect(&check, &QTimer::timeout, this, findActiveWindowAgain);
        // The offer may come after the window was hidden.
        connect(qGuiApp, &QGuiApplication::focusWindowChanged, this, [this](const QWindow *window) {
            if (window && !window->isVisible())
                check.start();
        });
    }

    bool nativeEventFilter(const QByteArray &, void *message, long *) override
    {
        const int type = static_cast<const xcb_generic_event_t *>(message)->response_type & 0x7f;
        if (type == XCB_UNMAP_NOTIFY || type == XCB_DESTROY_NOTIFY)
            check.start();
        return false;
    }

private:
    QTimer check;
};

} // namespace

void platform::watchKeyboardFocus()
{
    if (QX11Info::isPlatformX11())
        qGuiApp->installNativeEventFilter(new FocusWatcher);
}
