// Questions to the X server. Only where QX11Info::isPlatformX11().
#pragma once

#include <QByteArray>

#include <array>
#include <cstdlib>
#include <memory>
#include <xcb/xcb.h>

namespace platform {

template <class Reply>
using XcbReply = std::unique_ptr<Reply, decltype(&std::free)>;

// XCB_ATOM_NONE when no program has used the name yet.
xcb_atom_t atomOf(const char *name);

// The property's bytes; empty when the window or the property is missing.
QByteArray windowProperty(xcb_window_t window, const char *name);

// Sends the message as a pager would.
void askWindowManager(xcb_window_t window, const char *message, const std::array<uint32_t, 5> &values);

} // namespace platform
