// Tells whether a file has been written since an image was read from it. A plain value.
#pragma once

#include <QDateTime>
#include <QFileInfo>

struct FileVersion {
    explicit FileVersion(const QString &path)
    {
        const QFileInfo file(path);
        size = file.size();
        modified = file.lastModified().toMSecsSinceEpoch();
    }

    bool operator==(const FileVersion &other) const { return size == other.size && modified == other.modified; }

    qint64 size;
    qint64 modified;
};
