// For a file that can't be opened since its format is switched off.
#pragma once

#include <QString>

// What the user can do about it; empty for all other files. Another format may have the same extension, so the status
// of the load tells whether that one knew the file.
QString rareFormatText(const QString &path, int status);
// What the user can be told about a load that has just failed on this thread. May be empty.
QString loadFailureText(const QString &path, int status);
