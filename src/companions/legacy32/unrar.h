// RAR archives. An object opens one archive, once.
#pragma once

#include "companions/legacy32/myarchivesupport.h"

class UnRAR : public MyArchiveSupport {
public:
    bool open(const QString &archivePath) override;
    // Dated by the day.
    QVector<MyArchiveEntry> entries(const QString &archivePath) override;
    // Also true when the archive has no such entry; the path then stays as it was.
    bool extract(const QString &archivePath, const QString &folderInArchive, const QString &entryName,
        QString &outPath) override;
    bool extractFirst(const QString &archivePath, QString &outPath) override;
    bool isAvailable() const override { return true; }

private:
    bool isUsed = false;
};
