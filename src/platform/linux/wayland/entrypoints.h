// All that the Wayland module exports.
#pragma once

#include <QtGlobal>

extern "C" {
// Makes its platform known to Qt, and answers its name.
Q_DECL_EXPORT const char *registerWaylandPlatform();
Q_DECL_EXPORT void keepWaylandScreenOn(bool on);
}
