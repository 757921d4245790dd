/*
 * Lists an archive and extracts single entries for the classes derived from this one; each call
 * opens a reader of its own, so nothing is carried from one to the next.
 */
#include "companions/legacy32/myarchivesupport.h"

#include "disk/archive/archivereader.h"

#include <QDir>
#include <QTemporaryDir>

QVector<MyArchiveEntry> MyArchiveSupport::readEntries(const QString &archivePath)
{
    QVector<MyArchiveEntry> entries;
    ArchiveReader reader(archivePath);
    for (ArchiveEntryIterator iterator = reader.begin(); !iterator.atEnd(); reader.nextEntry(iterator)) {
        const ArchiveEntry entry = reader.currentEntry(iterator);
        entries.append({ reader.currentPath(iterator), entry.size, entry.modified });
    }
    return entries;
}

QString MyArchiveSupport::extractEntry(const QString &archivePath, const QString &entryPath)
{
    const QString parent = QDir::tempPath() + "/vistoria";
    // QTemporaryDir makes only the last folder of its path.
    QDir().mkpath(parent);
    // Two archives may have pages of the same name.
    QTemporaryDir folder(parent + "/XXXXXX");
    ArchiveReader reader(archivePath);
    const ArchiveEntryIterator iterator = reader.findEntry(entryPath);
    QString path;
    if (folder.isValid() && !reader.currentEntry(iterator).isDir)
        path = reader.extractToFile(iterator, folder.path() + '/');
    // The folder outlives this object only when a file was written; otherwise it is removed on
    // return.
    folder.setAutoRemove(path.isEmpty());
    return path;
}
