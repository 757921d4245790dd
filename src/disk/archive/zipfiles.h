// Packing a list of files into a new zip in one call.
#pragma once

#include <QStringList>

#include <atomic>

// Packs files into a new zip, all at its top level; equal names are numbered. Folders are passed over; files that
// can't be opened too, and they are named in unreadable. False when nothing was packed or a write failed; a file at
// archivePath is then untouched. So it is when it was told to stop. Any thread.
bool zipFiles(const QString &archivePath, const QStringList &files, QStringList *unreadable = nullptr,
    const std::atomic<bool> *stop = nullptr);
