// ZIP archives. An object may serve any number of them.
#pragma once

#include "companions/legacy32/myarchivesupport.h"

class UnZIP : public MyArchiveSupport {
public:
    bool open(const QString &archivePath) override;
    // Dated by the minute.
    QVector<MyArchiveEntry> entries(const QString &archivePath) override;
    bool extract(const QString &archivePath, const QString &folderInArchive, const QString &entryName,
        QString &outPath) override;
    bool extractFirst(const QString &archivePath, QString &outPath) override;
    bool isAvailable() const override { return true; }
};
