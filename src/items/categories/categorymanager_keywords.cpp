// Takes the keywords and person names that files carry into the catalog.
#include "items/categories/categorymanager.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "items/model/itemdata.h"
#include "items/thumbnails/thumbloadresult.h"
#include "metadata/keywords.h"
#include "metadata/xmp/xmpmetadata.h"

void CategoryManager::addToProcessList(ItemData *item)
{
    if (item->imageId() <= 0 || !item->ensureInfo())
        return;
    processList.append({ item->imageId(),
        keywordsForCatalog(item->metadata(), !item->hasMergedSidecar(), MyThumbSettings::instance()->metadataOptions) });
    processTimer.start();
}

void CategoryManager::onProcessList()
{
    CDB *catalog = CDB::instance();
    const bool useOther = MyThumbSettings::instance()->metadataOptions.useOther;
    const CatalogTransaction transaction(catalog);
    for (const KeywordImport &entry : std::exchange(processList, {}))
        catalog->importImageKeywords(entry.imageId, entry.keywords, useOther, false);
    scheduleUpdateModel();
}

static QStringList personNames(const XmpMetadata &xmp)
{
    QStringList names;
    for (const FaceRegion &region : xmp.regions()) {
        if (!region.name.isEmpty())
            names.append(region.name);
    }
    return names;
}

bool CategoryManager::importMetadataKeywords(const ThumbLoadResult &record, const MetadataUpdateOptions &settings)
{
    if (record.imageId <= 0 || !(settings.importKeywords || settings.importFace))
        return false;

    CDB *catalog = CDB::instance();
    const ZOV_METADATA_BLOCK *blocks = record.info.info.metadata;
    QStringList names;
    if (settings.importFace && (record.metadataKinds & ThumbLoadResult::Xmp))
        names = personNames(XmpMetadata(blocks));
    if (!names.isEmpty()) {
        catalog->setImageProp(record.imageId, CDB::personNames, names);
        QMetaObject::invokeMethod(&faceTimer, qOverload<>(&QTimer::start), Qt::QueuedConnection);
    }
    if (!settings.importKeywords)
        return !names.isEmpty();

    // A sidecar without keywords overrules those in the file.
    const QStringList keywords
        = keywordsForCatalog(blocks, !(record.metadataKinds & ThumbLoadResult::Sidecar), settings);
    // Editors that know nothing of keywords drop them all, which says nothing about the picture.
    const bool meansIt = record.rewrittenHere || (record.readOnRequest && settings.exportKeywords);
    if (keywords.isEmpty() && !meansIt)
        return !names.isEmpty();
    catalog->importImageKeywords(record.imageId, keywords, settings.useOther, record.readOnRequest);
    scheduleUpdateModel();
    return !keywords.isEmpty() || !names.isEmpty();
}
