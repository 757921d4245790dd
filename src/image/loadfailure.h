// What the user can be told about a file that can't be loaded. Any thread.
#pragma once

#include <QString>

// Why a load has just failed on this thread. May be empty.
QString loadFailureText(const QString &path, int status);
// What he can do if the file's format is switched off; empty for all other files. Another format may have the same
// extension, so the status of the load tells whether that one knew the file.
QString rareFormatText(const QString &path, int status);
