// Libraries and programs that are looked up by name ("MediaInfo.dll", "ffmpeg/ffmpeg.exe", "libwebp").
// A user's own file in the given folder wins; the system's package is the normal case.
#pragma once

#include <QStringList>

class QProcess;

namespace platform {

// The path to start, or empty when it is not installed.
QString findProgram(const QString &folder, const QString &name);

// The file of a library that the program was built with, as in "libwebp.so.7" for "webp"; empty for others.
QString libraryFile(const QString &name);

// What to give to Module::open, or empty when it is not installed. Loads nothing and takes microseconds.
QString findLibrary(const QString &folder, const QString &name);

// Code that others can replace would run with this user's rights, so file and folder must belong to him or to root and
// not be writable for everybody. What lies beside the program is as safe as the program.
bool isSafeToRun(const QString &file);

// Starts it detached, in `folder` when one is given.
bool startProgram(const QString &program, const QStringList &arguments, const QString &folder = QString());

// The exit code; -1 when it did not start, crashed or ran out of time.
int runProgram(const QString &program, const QStringList &arguments, int timeoutMs);

// For a helper that stays open and must not outlive us, even when we are killed. Call it after
// setProgram() and setArguments(), before start(). The helper also ends with the starting thread.
// Some helpers remove their half-written files only when they end as by Ctrl+C.
void endWithParent(QProcess *process, bool asByKeyboard = false);

// Blanks separate, "..." groups.
QStringList splitArguments(const QString &text);

// Name patterns of loadable modules.
QStringList moduleFilters();

} // namespace platform
