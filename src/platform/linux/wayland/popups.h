// Where menus and lists are shown. Qt 5 tells the desktop only the point where they begin, and doesn't hear where they
// are in the end.
#pragma once

#include <wayland-client.h>

namespace platform {

struct PopupPlace {
    uint32_t anchor = 0, adjustment = 0;
};

// Extends the point to what opens the popup, which is not to be covered where there is no room beside it. Otherwise the
// next click would choose something.
PopupPlace coverOpener(wl_argument *point);

// Lets Qt know where the latest popup is, so that clicks find what is under the mouse.
void followPopup(wl_proxy *popup);

} // namespace platform
