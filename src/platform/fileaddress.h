// The addresses of files that programs hand to each other. QUrl knows UTF-8 only, but a name from an old disk may hold
// any bytes. Any thread.
#pragma once

#include <QFile>
#include <QUrl>

namespace platform {

inline QUrl fileAddress(const QString &path)
{
    const QByteArray bytes = QFile::encodeName(path);
    return QString::fromUtf8(bytes) == path ? QUrl::fromLocalFile(path)
                                            : QUrl::fromEncoded("file://" + bytes.toPercentEncoding("/"));
}

// Empty when it is no file's.
inline QString pathOfAddress(const QUrl &address)
{
    const QByteArray bytes = QByteArray::fromPercentEncoding(address.path(QUrl::FullyEncoded).toLatin1());
    const bool isText = !address.isLocalFile() || QString::fromUtf8(bytes).toUtf8() == bytes;
    return isText ? address.toLocalFile() : QFile::decodeName(bytes);
}

} // namespace platform
