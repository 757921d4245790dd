/*
 * Extracts one entry into its own temporary folder, which must be declared before path because
 * path is filled from it.
 */
#include "disk/archive/extractedentry.h"

#include "disk/archive/archivereader.h"

#include <QDir>

ExtractedEntry::ExtractedEntry(const QString &entry, const std::atomic<bool> *stop)
    : folder(QDir::tempPath() + "/lumora_temp_XXXXXX")
    , path(ArchiveReader(ArchivedFile::fromPath(entry).archive, stop).extractEntries({ entry }, folder.path()).value(0))
{
}
