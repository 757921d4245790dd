// Writing a small file so that a crash or a full disk leaves the old one.
#pragma once

#include <QSaveFile>

namespace platform {

// The folder must exist. A link is written through; a read-only file is refused.
inline bool writeWholeFile(const QString &path, const QByteArray &content)
{
    QSaveFile file(path);
    return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.commit();
}

} // namespace platform
