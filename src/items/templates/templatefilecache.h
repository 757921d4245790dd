// Remembers per path what template fields had to read from the disk or the catalog, so that a batch reads each
// value once. It never notices that a file changes. One batch owns it, on one thread at a time.
#pragma once

#include "disk/sidefiles/descriptionfile.h"

#include <QDateTime>
#include <QHash>

#include <map>
#include <memory>

struct TemplateFileCacheEntry;
struct ZOV_FILEINFO;

class TemplateFileCache {
public:
    TemplateFileCache();
    ~TemplateFileCache();

    QDateTime accessedDate(const QString &path);
    QDateTime createdDate(const QString &path);
    QDateTime modifiedDate(const QString &path);
    qint64 fileSize(const QString &path);
    QString annotation(const QString &path);
    // Stays the cache's; all zero for a file that can't be read.
    const ZOV_FILEINFO *imageInfo(const QString &path);
    int catalogImageId(const QString &path);
    int rating(const QString &path);
    int colourLabel(const QString &path);
    QString xmpValue(const QString &path, const QString &property);

private:
    TemplateFileCacheEntry &entry(const QString &path);
    TemplateFileCacheEntry &entryWithDates(const QString &path);

    std::map<QString, std::unique_ptr<TemplateFileCacheEntry>> entries;
    DescriptionFile descriptions;
};
