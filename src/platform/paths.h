// What paths mean on this system. Names differ by case, and a backslash is a letter like any other.
#pragma once

#include <QPair>
#include <QString>

namespace platform {

constexpr int maxPathLength = 4096;

QString nativePath(const QString &path);

// The absolute path, or empty when nothing is there.
QString existingPath(const QString &path);

// For texts that another machine may have written: "\" becomes "/" unless a file of the exact name exists.
QString portablePath(const QString &text);

// The same text, or the same existing file, also where the disk ignores the case of names.
bool samePath(const QString &a, const QString &b);

// Stricter: one name, perhaps in two spellings. What is done to the one has been done to the other; a link is another.
bool sameEntry(const QString &a, const QString &b);

// The same for all spellings that a memory card, a share, Windows or a Mac takes for one name.
QString foldedName(const QString &name);

// The same for every name of one existing file; the second number is 0 when nothing is there.
QPair<quint64, quint64> fileId(const QString &path);

// The folder itself or anything under it, judged by the texts.
bool pathBelow(const QString &path, const QString &folder);

bool isRootPath(const QString &path);

// The user cannot write there.
bool isSystemFolder(const QString &path);

// The folder of this user's settings and catalog, with its last "/". It may not exist yet.
QString userDataRoot();

} // namespace platform
