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
