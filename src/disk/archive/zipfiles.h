// Packing a list of files into a new zip in one call.
#pragma once

#include <QStringList>

// Packs files into a new zip, all at its top level; equal names are numbered. Folders are passed over; files that can't
// be opened too, and they are named in unreadable. False when nothing was packed or a write failed; a file at
// archivePath is then untouched. Any thread.
bool zipFiles(const QString &archivePath, const QStringList &files, QStringList *unreadable = nullptr);
