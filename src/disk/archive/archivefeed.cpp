#include "disk/archive/archivefeed.h"

#include "core/pathparts.h"

#include <QFileInfo>

QString ArchiveFeed::take(const QString &entryPath, const std::atomic<bool> &stop)
{
    const QString innerPath
        = entryPath.startsWith(archivePath + '/') ? entryPath.mid(archivePath.size() + 1) : entryPath;
    const QMutexLocker lock(&mutex);
    if (const QString file = kept.take(innerPath); !file.isEmpty()) {
        keptBytes -= QFileInfo(file).size();
        return file;
    }
    const bool isFresh = !reader;
    const QString file = walkTo(innerPath, stop);
    // The file may have been passed over.
    return file.isEmpty() && !isFresh && !stop ? walkTo(innerPath, stop) : file;
}

// On from where the last walk has ended.
QString ArchiveFeed::walkTo(const QString &innerPath, const std::atomic<bool> &stop)
{
    if (!reader)
        reader = std::make_unique<ArchiveReader>(archivePath);
    const QString innerFolder = folderOfPath(innerPath);
    for (ArchiveEntryIterator entry = reader->begin(); !entry.atEnd() && !stop; entry = reader->begin()) {
        const QString path = reader->currentPath(entry);
        const bool isWanted = path == innerPath;
        if (!isWanted && (folderOfPath(path) != innerFolder || served.contains(path) || keptBytes > mostKeptBytes))
            continue;
        served.insert(path);
        const QString file = reader->extractToTemporary(entry, folder.path());
        if (isWanted)
            return file;
        if (!file.isEmpty()) {
            kept.insert(path, file);
            keptBytes += QFileInfo(file).size();
        }
    }
    if (!stop)
        reader.reset();
    return {};
}
