/*
 * Reports a folder's change at once when its date moves, and again when files written afterwards
 * have come to rest. It lists the folder until two looks in a row agree. From then on, a new date
 * is needed for another listing.
 */
#include "platform/folderlook.h"

using platform::FolderLook;

static uint contentOf(const QString &folder)
{
    QVector<platform::FolderEntry> entries;
    platform::listFolder(folder, &entries);
    uint content = 0;
    // XOR makes the order of the entries irrelevant.
    for (const platform::FolderEntry &entry : qAsConst(entries))
        content ^= qHash(entry.name, qHash(entry.facts.size, qHash(entry.facts.modified)));
    return content;
}

bool FolderLook::hasChanged(const QString &folder)
{
    const qint64 newDate = readFileFacts(folder).modified;
    const bool otherEntries = newDate != date;
    if (!otherEntries && atRest)
        return false;
    date = newDate;
    const uint newContent = contentOf(folder);
    atRest = !otherEntries && newContent == content;
    content = newContent;
    const bool wasWritten = written;
    written = !otherEntries && !atRest;
    return otherEntries || (atRest && wasWritten);
}
