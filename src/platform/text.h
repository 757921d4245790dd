// Texts of unknown encoding, and the order of names.
#pragma once

#include <QString>

namespace platform {

// Valid UTF-8, else Windows-1252: what other systems wrote stays readable.
QString textFromLocal(const QByteArray &bytes);
QByteArray textToLocal(const QString &text);

// The order that people expect: "img2" before "IMG10"; punctuation before digits before letters.
// Names that differ only in case are equal. The same in every locale.
int compareNames(const QString &a, const QString &b);

// For sorting long lists: these keys compare with < as their names do with compareNames().
QString nameSortKey(const QString &name);

} // namespace platform
