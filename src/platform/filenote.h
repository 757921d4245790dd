// A short text that goes wherever its file goes, as long as the file systems on the way can keep it. Any thread.
#pragma once

#include <QByteArray>
#include <QString>

namespace platform {

bool setFileNote(const QString &path, const QByteArray &note);
// Empty when there is none.
QByteArray readFileNote(const QString &path);
void removeFileNote(const QString &path);

} // namespace platform
