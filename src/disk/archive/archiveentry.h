// One entry of an archive's listing.
#pragma once

#include <QDateTime>
#include <QLocale>
#include <QString>

struct ArchiveEntry {
    QString archivePath; // the archive file
    QString path;        // inside the archive, "/"-separated, without a last "/"
    qint64 size = 0;
    QDateTime changed;
    QDateTime modified;
    bool isDir = false;
};

// The name of a ZIP file's entry that isn't marked as UTF-8.
QString unmarkedZipName(const QByteArray &bytes, QLocale::Language ofUser = QLocale::system().language());

// Where an entry of this path lands below a folder, with the folders on its way made. Empty when
// the path is absolute, climbs out or leads through a link: archives come from anywhere.
QString prepareExtractionPath(const QString &folder, const QString &entryPath);
