// One entry of an archive's listing.
#pragma once

#include <QDateTime>
#include <QString>

struct ArchiveEntry {
    QString archivePath; // the archive file
    QString path;        // inside the archive, "/"-separated, without a last "/"
    qint64 size = 0;
    QDateTime changed;
    QDateTime modified;
    bool isDir = false;
};

// Where an entry of this path lands below a folder, with the folders on its way made. Empty when
// the path is absolute, climbs out or leads through a link: archives come from anywhere.
QString prepareExtractionPath(const QString &folder, const QString &entryPath);
