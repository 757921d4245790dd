// Serves many who each want one file of an archive, such as the thumbnails of a list, in one walk: most formats can
// only be unpacked from their start, and even a ZIP file takes its time to open. Any thread.
#pragma once

#include "disk/archive/archivereader.h"

#include <QHash>
#include <QMutex>
#include <QSet>
#include <QTemporaryDir>

class ArchiveFeed {
public:
    explicit ArchiveFeed(const QString &archivePath)
        : archivePath(archivePath)
    {
    }

    // A temporary file, which the caller deletes. Empty on failure, or once `stop` is set.
    QString take(const QString &entryPath, const std::atomic<bool> &stop);

private:
    // What lies on the way is kept for those who will ask for it, but not the whole of a large archive.
    static constexpr qint64 mostKeptBytes = 256 << 20;

    QString walkTo(const QString &innerPath, const std::atomic<bool> &stop);

    const QString archivePath;
    QMutex mutex;
    QTemporaryDir folder;
    std::unique_ptr<ArchiveReader> reader;
    QHash<QString, QString> kept; // by inner path
    QSet<QString> served;         // now or before
    qint64 keptBytes = 0;
};
