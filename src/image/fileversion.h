// Tells whether a file has been written since an image was read from it. A plain value; the GUI thread uses ask().
#pragma once

#include "widgets/diskanswer.h"

#include <QDateTime>
#include <QFileInfo>

struct FileVersion {
    explicit FileVersion(const QString &path)
    {
        assertMayWaitForDisk();
        const QFileInfo file(path);
        size = file.size();
        modified = file.lastModified().toMSecsSinceEpoch();
        touched = file.metadataChangeTime().toMSecsSinceEpoch();
    }

    // Empty when the disk takes its time.
    static std::optional<FileVersion> ask(const QString &path)
    {
        return askDiskBriefly([path] { return FileVersion(path); });
    }

    bool operator==(const FileVersion &other) const
    {
        return size == other.size && modified == other.modified && touched == other.touched;
    }

    qint64 size;
    qint64 modified;
    qint64 touched; // a new rating may leave the size as it was, and its writer may put the date back
};
