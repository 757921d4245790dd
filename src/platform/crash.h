// Catching the program's own crashes.
#pragma once

#include <QStringList>

namespace platform {

// Runs on a thread of its own while the crashed one stands still. The heap may be damaged or locked.
using DumpCallback = bool (*)(const QString &folder, const QString &id, void *context, bool written);

// A crash then leaves the minidump "<id>.dmp" in the folder, calls back, and ends the process as it
// would have ended anyway. Once, on the main thread.
bool installCrashHandler(const QString &folder, DumpCallback callback, void *context);

// For the callback: a fork would wait for the heap's locks, one of which the crashed thread may hold.
bool startAfterCrash(const QString &program, const QStringList &arguments);

} // namespace platform
