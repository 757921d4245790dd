// After a crash: a dump in the given folder, and the crash reporter started with it.
#pragma once

#include <QString>

// Once, early. Nothing is looked up at the time of the crash.
void setupCrashReporting(const QString &dumpFolder, const QString &product, const QString &version,
    const QString &language, const QString &comments);
