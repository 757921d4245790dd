// What Qt 5 leaves out of the Wayland protocol. It makes each request and hears each event by these functions of
// libwayland; Qt's Wayland library is loaded by this module, so it meets ours first.
#include "platform/linux/wayland/popups.h"

#include <csignal>
#include <cstring>
#include <dlfcn.h>
#include <fcntl.h>
#include <poll.h>
#include <thread>
#include <unistd.h>
#include <utility>
#include <wayland-client.h>
#include <xdg-shell.h>

#include <QFile>

#include <private/qguiapplication_p.h>
#include <qpa/qplatformdrag.h>
#include <qpa/qplatformintegration.h>
#include <qpa/qplatformnativeinterface.h>

template <class Function>
static Function *ofLibrary(Function &, const char *name)
{
    return reinterpret_cast<Function *>(dlsym(dlopen("libwayland-client.so.0", RTLD_LAZY | RTLD_NOLOAD), name));
}

static bool is(wl_proxy *object, const wl_interface &interface)
{
    return qstrcmp(wl_proxy_get_class(object), interface.name) == 0;
}

// While something is dragged, Qt goes by the keys that were held at the beginning, and a photo would be moved though
// the user has pressed Ctrl meanwhile. Some desktops go on telling of the keyboard; on others, as GNOME, Ctrl makes
// another action out of the one that we prefer.
static uint32_t preferredAction = WL_DATA_DEVICE_MANAGER_DND_ACTION_NONE;
static bool isCopyDemanded = false;

static void updateKeys()
{
    QGuiApplicationPrivate::modifier_buttons
        = QGuiApplication::queryKeyboardModifiers() | (isCopyDemanded ? Qt::ControlModifier : Qt::NoModifier);
}

static const wl_data_offer_listener *listenForActions(const wl_data_offer_listener *ofQt)
{
    static const auto passOn = ofQt->action;
    static wl_data_offer_listener listener = *ofQt;
    listener.action = [](void *data, wl_data_offer *offer, uint32_t action) {
        isCopyDemanded = action == WL_DATA_DEVICE_MANAGER_DND_ACTION_COPY
            && preferredAction == WL_DATA_DEVICE_MANAGER_DND_ACTION_MOVE;
        passOn(data, offer, action);
    };
    return &listener;
}

static const wl_data_device_listener *listenForDrags(const wl_data_device_listener *ofQt)
{
    static const wl_data_device_listener passOn = *ofQt;
    static struct {
        uint32_t time;
        wl_fixed_t x, y;
        Qt::KeyboardModifiers keys;
    } lastMove;
    static wl_data_device_listener listener = *ofQt;
    listener.enter = [](void *data, wl_data_device *device, uint32_t serial, wl_surface *surface, wl_fixed_t x,
                         wl_fixed_t y, wl_data_offer *offer) {
        preferredAction = WL_DATA_DEVICE_MANAGER_DND_ACTION_NONE;
        isCopyDemanded = false;
        updateKeys();
        lastMove = { 0, x, y, QGuiApplication::keyboardModifiers() };
        passOn.enter(data, device, serial, surface, x, y, offer);
    };
    listener.motion = [](void *data, wl_data_device *device, uint32_t time, wl_fixed_t x, wl_fixed_t y) {
        updateKeys();
        lastMove = { time, x, y, QGuiApplication::keyboardModifiers() };
        passOn.motion(data, device, time, x, y);
    };
    listener.drop = [](void *data, wl_data_device *device) {
        updateKeys();
        // At a move it is decided whether files are copied, and Ctrl may have been pressed since the last one.
        if (QGuiApplication::keyboardModifiers() != lastMove.keys)
            passOn.motion(data, device, lastMove.time, lastMove.x, lastMove.y);
        // The drag takes all keys until the files have arrived, and a question about them couldn't be answered.
        if (auto *drag = dynamic_cast<QObject *>(QGuiApplicationPrivate::platformIntegration()->drag()))
            qGuiApp->removeEventFilter(drag);
        passOn.drop(data, device);
    };
    return &listener;
}

// Qt begins a drag by the latest key or click, and desktops take only the click: nothing would be dragged when Ctrl was
// pressed, or let go, since then.
static uint32_t heldClick = 0;

static const wl_pointer_listener *listenForClicks(const wl_pointer_listener *ofQt)
{
    static const auto passOn = ofQt->button;
    static wl_pointer_listener listener = {}; // which may know of later events than Qt's
    std::memcpy(&listener, ofQt, offsetof(wl_pointer_listener, axis_discrete) + sizeof listener.axis_discrete);
    listener.button
        = [](void *data, wl_pointer *mouse, uint32_t serial, uint32_t time, uint32_t button, uint32_t state) {
              heldClick = state == WL_POINTER_BUTTON_STATE_PRESSED ? serial : 0;
              passOn(data, mouse, serial, time, button, state);
          };
    return &listener;
}

static void passOnAll(int from, int to)
{
    sigset_t readerHasGone;
    sigemptyset(&readerHasGone);
    sigaddset(&readerHasGone, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &readerHasGone, nullptr);
    fcntl(to, F_SETFL, fcntl(to, F_GETFL) & ~O_NONBLOCK);
    QFile source, target;
    if (source.open(from, QIODevice::ReadOnly, QFile::AutoCloseHandle)
        && target.open(to, QIODevice::WriteOnly | QIODevice::Unbuffered, QFile::AutoCloseHandle))
        target.write(source.readAll());
}

// Qt hands out what was copied by a single write, which ends where the pipe is full if that is one of those by which
// GNOME and sway serve X programs. And a program that never reads on must not hold the GUI thread.
static const wl_data_source_listener *listenForReaders(const wl_data_source_listener *ofQt)
{
    static const auto passOn = ofQt->send;
    static wl_data_source_listener listener = *ofQt;
    listener.send = [](void *data, wl_data_source *source, const char *format, int32_t pipe) {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) == 0) {
            std::thread(passOnAll, ends[0], pipe).detach();
            pipe = ends[1];
        }
        passOn(data, source, format, pipe);
    };
    return &listener;
}

// Qt gives up after a second, but many programs compress a copied photo only when somebody pastes it. One that hangs is
// waited for once, as Qt asks it for a picture in each format that it offers.
static constexpr int fullPatience = 5000;
static int patience = fullPatience;

static void waitForPicture(int pipe)
{
    QPlatformNativeInterface *native = QGuiApplicationPrivate::platformIntegration()->nativeInterface();
    wl_display_flush(static_cast<wl_display *>(native->nativeResourceForIntegration("wl_display")));
    const int reader = open(("/proc/self/fd/" + std::to_string(pipe)).c_str(), O_RDONLY | O_CLOEXEC);
    const int nothing = open("/dev/null", O_WRONLY | O_CLOEXEC);
    if (reader >= 0 && nothing >= 0) {
        dup3(nothing, pipe, O_CLOEXEC); // otherwise nobody would hear that the other program has closed its end
        pollfd beginning = { reader, POLLIN, 0 };
        if (poll(&beginning, 1, patience) == 0)
            patience = 0;
    }
    close(reader);
    close(nothing);
}

extern "C" Q_DECL_EXPORT int wl_proxy_add_listener(wl_proxy *object, void (**listener)(), void *data)
{
    static const auto add = ofLibrary(wl_proxy_add_listener, "wl_proxy_add_listener");
    const void *ours = listener;
    if (is(object, wl_data_offer_interface)) {
        ours = listenForActions(reinterpret_cast<const wl_data_offer_listener *>(listener));
        patience = fullPatience;
    } else if (is(object, wl_data_device_interface)) {
        ours = listenForDrags(reinterpret_cast<const wl_data_device_listener *>(listener));
    } else if (is(object, wl_pointer_interface)) {
        ours = listenForClicks(reinterpret_cast<const wl_pointer_listener *>(listener));
    } else if (is(object, wl_data_source_interface)) {
        ours = listenForReaders(reinterpret_cast<const wl_data_source_listener *>(listener));
    }
    return add(object, static_cast<void (**)()>(const_cast<void *>(ours)), data);
}

extern "C" Q_DECL_EXPORT wl_proxy *wl_proxy_marshal_array_flags(wl_proxy *object, uint32_t request,
    const wl_interface *interface, uint32_t version, uint32_t flags, wl_argument *arguments)
{
    static const auto send = ofLibrary(wl_proxy_marshal_array_flags, "wl_proxy_marshal_array_flags");
    if (request == WL_DATA_OFFER_SET_ACTIONS && is(object, wl_data_offer_interface)) {
        // Without Ctrl it is to be again what it was before.
        uint32_t &preferred = arguments[1].u;
        preferredAction = preferred = isCopyDemanded ? preferredAction : preferred;
    }
    if (request == WL_DATA_DEVICE_START_DRAG && is(object, wl_data_device_interface) && heldClick)
        arguments[3].u = std::exchange(heldClick, 0);
    const bool asksForPicture = request == WL_DATA_OFFER_RECEIVE && is(object, wl_data_offer_interface)
        && qstrncmp(arguments[0].s, "image/", 6) == 0;
    const bool describesPopup = request >= XDG_POSITIONER_SET_SIZE
        && request <= XDG_POSITIONER_SET_CONSTRAINT_ADJUSTMENT && is(object, xdg_positioner_interface);
    static platform::PopupPlace place;
    if (describesPopup && request == XDG_POSITIONER_SET_ANCHOR_RECT)
        place = platform::coverOpener(arguments);
    else if (describesPopup && request == XDG_POSITIONER_SET_ANCHOR)
        arguments[0].u = place.anchor;
    else if (describesPopup && request == XDG_POSITIONER_SET_CONSTRAINT_ADJUSTMENT)
        arguments[0].u = place.adjustment; // newer versions of Qt would only push it back onto the screen
    else if (request == XDG_POPUP_GRAB && is(object, xdg_popup_interface))
        platform::followPopup(object);
    wl_proxy *answer = send(object, request, interface, version, flags, arguments); // it may delete the object
    if (asksForPicture)
        waitForPicture(arguments[1].h);
    if (describesPopup && request == XDG_POSITIONER_SET_SIZE) { // older ones ask for nothing, and it would be cut off
        wl_argument adjustment;
        adjustment.u = place.adjustment;
        send(object, XDG_POSITIONER_SET_CONSTRAINT_ADJUSTMENT, nullptr, version, 0, &adjustment);
    }
    return answer;
}
