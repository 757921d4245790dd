// Packing a list of files into a new zip in one call.
#pragma once

#include <QStringList>

#include <atomic>

// Packs files into a new zip, all at its top level; equal names are numbered. A non-empty
// alternates[i] is packed in place of files[i]. Folders are passed over; files that can't be opened
// too, and they are named in unreadable. False when nothing was packed, a write failed or it was stopped; a file at
// archivePath is then untouched. Any thread.
bool zipFiles(const QString &archivePath, const QStringList &files, const QStringList &alternates = QStringList(),
    QStringList *unreadable = nullptr, const std::atomic<bool> *stop = nullptr);
