// Qt 5 doesn't tell the compositor that a menu or a drop-down may be moved, so one that is opened near the screen's
// edge would be cut off there. Each request to a compositor goes through this function of libwayland; Qt's Wayland
// library is loaded by this module, so it meets ours first.
#include <QByteArray>

#include <dlfcn.h>
#include <wayland-client.h>
#include <xdg-shell.h>

extern "C" Q_DECL_EXPORT wl_proxy *wl_proxy_marshal_array_flags(wl_proxy *object, uint32_t request,
    const wl_interface *interface, uint32_t version, uint32_t flags, wl_argument *arguments)
{
    static const auto send = reinterpret_cast<decltype(&wl_proxy_marshal_array_flags)>(
        dlsym(dlopen("libwayland-client.so.0", RTLD_LAZY | RTLD_NOLOAD), "wl_proxy_marshal_array_flags"));
    const bool describesPopup
        = request == XDG_POSITIONER_SET_SIZE && qstrcmp(wl_proxy_get_class(object), xdg_positioner_interface.name) == 0;
    wl_proxy *answer = send(object, request, interface, version, flags, arguments); // it may delete the object
    if (describesPopup) {
        wl_argument adjustment;
        adjustment.u = XDG_POSITIONER_CONSTRAINT_ADJUSTMENT_FLIP_X | XDG_POSITIONER_CONSTRAINT_ADJUSTMENT_FLIP_Y
            | XDG_POSITIONER_CONSTRAINT_ADJUSTMENT_SLIDE_X | XDG_POSITIONER_CONSTRAINT_ADJUSTMENT_SLIDE_Y;
        send(object, XDG_POSITIONER_SET_CONSTRAINT_ADJUSTMENT, nullptr, version, 0, &adjustment);
    }
    return answer;
}
