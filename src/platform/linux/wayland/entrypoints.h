// All that the Wayland module exports, and is told.
#pragma once

#include <QtGlobal>

// A property of the application: the window that it activates has to come forward from behind other programs.
constexpr char comesForward[] = "comesForward";

extern "C" {
// Makes its platform known to Qt, and answers its name.
Q_DECL_EXPORT const char *registerWaylandPlatform();
Q_DECL_EXPORT void keepWaylandScreenOn(bool on);
}
