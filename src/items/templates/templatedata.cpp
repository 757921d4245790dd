#include "items/templates/templatedata.h"

#include "catalog/cdb.h"
#include "items/model/iteminfo.h"
#include "items/templates/templatefields.h"
#include "items/templates/templatefilecache.h"
#include "libzov/core/zov.h"

TemplateData::TemplateData(const QString &filePath, const ZOV_BITMAP *sourceBitmap)
    : bitmap(sourceBitmap)
    , metadata(sourceBitmap ? sourceBitmap->metadata : nullptr)
    , rawComment(sourceBitmap ? sourceBitmap->comment : nullptr)
    , keepSlash(1)
    , path(filePath)
{
    setItemSource(new ItemFileInfo(filePath));
}

TemplateData TemplateData::forMetadataOf(const QString &filePath, const ZOV_FILEINFO *loadedImage)
{
    TemplateData data;
    data.flags = NoCounter;
    data.setItemSource(new ItemFileInfo(filePath));
    data.loadedImage = loadedImage;
    data.path = filePath;
    return data;
}

void TemplateData::setItemSource(ItemInfo *info)
{
    itemSource.reset(info);
    flags |= HasItemSource;
}

void TemplateData::borrowItemSource(const ItemInfo *info)
{
    itemSource = std::shared_ptr<const ItemInfo>(std::shared_ptr<void>(), info);
    flags |= HasItemSource;
}

void TemplateData::readCatalogInfo()
{
    int rating = 0, label = 0;
    bool tagged = false;
    catalogImageId = CDB::instance()->getRatingColorTag(path, rating, label, tagged);
    ratingAndLabel = packMarks(rating, label);
    flags |= HasRatingAndLabel;
    if (tagged)
        flags |= IsTagged;
}

qint64 TemplateData::effectiveFileSize() const
{
    if (flags & HasItemSource && itemSource)
        return itemSource->size();
    if (flags & HasFileSize)
        return fileSize;
    return fileCache ? fileCache->fileSize(path) : 0;
}

QDateTime TemplateData::fileDate(DateKind kind) const
{
    if (flags & HasItemSource && itemSource)
        return kind == Created ? itemSource->birthTime()
            : kind == Modified ? itemSource->lastModified()
                               : itemSource->lastRead();
    if (flags & HasDates)
        return kind == Created ? createdDate : kind == Modified ? modifiedDate : accessedDate;
    if (!fileCache)
        return QDateTime();
    return kind == Created ? fileCache->createdDate(path)
        : kind == Modified ? fileCache->modifiedDate(path)
                           : fileCache->accessedDate(path);
}

quint32 TemplateData::effectiveRatingAndLabel() const
{
    if (flags & HasRatingAndLabel)
        return ratingAndLabel;
    return fileCache ? fileCache->colourLabel(path) << 8 | fileCache->rating(path) : 0;
}

const ZOV_METADATA_BLOCK *TemplateData::metadataList() const
{
    if (metadata)
        return metadata;
    if (loadedImage)
        return loadedImage->metadata;
    return fileCache ? fileCache->imageInfo(path)->metadata : nullptr;
}

const ZOV_FILEINFO *TemplateData::imageInfo() const
{
    return fileCache ? fileCache->imageInfo(path) : loadedImage;
}
