// Collection files ("*.filelist"): the list of an album's files, as XML that other programs read. Any thread.
#pragma once

#include <QStringList>

// False leaves a file of that name as it was.
bool writeAlbumCollection(const QString &path, const QStringList &files);
QStringList readAlbumCollection(const QString &path);
