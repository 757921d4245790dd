// The interface that plug-ins for one kind of archive have, as the 32-bit program knows it. An object serves
// one thread. What it extracts lies in a folder of its own below "vistoria" in the temporary folder and stays there.
#pragma once

#include <QDateTime>
#include <QString>
#include <QVector>

struct MyArchiveEntry {
    QString name; // with its folders, as the archive has it
    qint64 size = 0;
    QDateTime modified;
};

class MyArchiveSupport {
public:
    virtual ~MyArchiveSupport() = default;
    virtual bool open(const QString &archivePath) = 0;
    virtual QVector<MyArchiveEntry> entries(const QString &archivePath) = 0;
    // The folder in the archive ends with "/" unless it is empty.
    virtual bool extract(
        const QString &archivePath, const QString &folderInArchive, const QString &entryName, QString &outPath)
        = 0;
    virtual bool extractFirst(const QString &archivePath, QString &outPath) = 0;
    virtual bool isAvailable() const = 0;

protected:
    static QVector<MyArchiveEntry> readEntries(const QString &archivePath);
    // The path of the written file. Empty when there is none of that name, or its name leads out of the folder.
    static QString extractEntry(const QString &archivePath, const QString &entryPath);
};
