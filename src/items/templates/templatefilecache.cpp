#include "items/templates/templatefilecache.h"

#include "catalog/cdb.h"
#include "image/zovfrontend.h"
#include "items/templates/templatefields.h"
#include "metadata/xmp/xmpmetadata.h"

#include <optional>

struct TemplateFileCacheEntry {
    std::optional<ZovFileInfo> fileInfo;
    bool hasDates = false;
    QDateTime createdDate;
    QDateTime accessedDate;
    QDateTime modifiedDate;
    std::optional<qint64> fileSize;
    std::optional<QString> annotation;
    std::optional<int> catalogImageId;
    std::optional<int> rating;
    std::optional<int> colourLabel;
    std::optional<QHash<QString, QString>> xmpValues;
};

template <class Value, class Loader>
static const Value &cached(std::optional<Value> &slot, Loader load)
{
    if (!slot)
        slot = load();
    return *slot;
}

TemplateFileCache::TemplateFileCache() = default;
TemplateFileCache::~TemplateFileCache() = default;

TemplateFileCacheEntry &TemplateFileCache::entry(const QString &path)
{
    std::unique_ptr<TemplateFileCacheEntry> &slot = entries[path];
    if (!slot)
        slot = std::make_unique<TemplateFileCacheEntry>();
    return *slot;
}

TemplateFileCacheEntry &TemplateFileCache::entryWithDates(const QString &path)
{
    TemplateFileCacheEntry &known = entry(path);
    if (!std::exchange(known.hasDates, true)) {
        const QFileInfo file(path);
        known.accessedDate = file.lastRead();
        known.modifiedDate = file.lastModified();
        known.createdDate = file.birthTime().isValid() ? file.birthTime() : known.modifiedDate;
    }
    return known;
}

QDateTime TemplateFileCache::accessedDate(const QString &path)
{
    return entryWithDates(path).accessedDate;
}

QDateTime TemplateFileCache::createdDate(const QString &path)
{
    return entryWithDates(path).createdDate;
}

QDateTime TemplateFileCache::modifiedDate(const QString &path)
{
    return entryWithDates(path).modifiedDate;
}

qint64 TemplateFileCache::fileSize(const QString &path)
{
    return cached(entry(path).fileSize, [&] { return QFileInfo(path).size(); });
}

QString TemplateFileCache::annotation(const QString &path)
{
    return cached(entry(path).annotation, [&] {
        descriptions.setCurrentFile(path);
        return descriptions.currentDescription();
    });
}

const ZOV_FILEINFO *TemplateFileCache::imageInfo(const QString &path)
{
    const ZovFileInfo &info = cached(entry(path).fileInfo, [&] {
        ZovFileInfo read;
        if (!ZOV::loadInfo(path, read, true))
            read.clear();
        return read;
    });
    return &info.info;
}

int TemplateFileCache::catalogImageId(const QString &path)
{
    return cached(entry(path).catalogImageId, [&] { return CDB::instance()->getImageId(path); });
}

int TemplateFileCache::rating(const QString &path)
{
    return cached(entry(path).rating, [&] {
        const int imageId = catalogImageId(path);
        return imageId < 0 ? 0 : qMax(0, CDB::instance()->getRating(imageId));
    });
}

int TemplateFileCache::colourLabel(const QString &path)
{
    return cached(entry(path).colourLabel, [&] {
        const int imageId = catalogImageId(path);
        return imageId < 0 ? 0 : qMax(0, CDB::instance()->getColorLabel(imageId));
    });
}

QString TemplateFileCache::xmpValue(const QString &path, const QString &property)
{
    const QHash<QString, QString> &values = cached(entry(path).xmpValues, [&] {
        QHash<QString, QString> read;
        for (auto &[key, value] : XmpMetadata(imageInfo(path)->metadata).properties())
            read.insert(key.replace(':', '.'), value);
        return read;
    });
    if (values.contains(property))
        return values.value(property);

    constexpr int maxItems = 9;
    QStringList items;
    for (int index = 1; index <= maxItems; ++index) {
        const auto item = values.constFind(property + QStringLiteral("[%1]").arg(index));
        if (item == values.cend())
            break;
        items.append(*item);
    }
    return items.join(' ');
}
