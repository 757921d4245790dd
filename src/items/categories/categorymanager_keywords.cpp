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
    // The entry keeps the keywords and not the item, which may be gone when the timer fires.
    processList.append({ item->imageId(),
        keywordsForCatalog(
            item->metadata(), !item->hasMergedSidecar(), MyThumbSettings::instance()->metadataOptions) });
    processTimer.start();
}

void CategoryManager::onProcessList()
{
    CDB *catalog = CDB::instance();
    const bool useOther = MyThumbSettings::instance()->metadataOptions.useOther;
    // One transaction covers the whole batch, instead of one for each file.
    const CatalogTransaction transaction(catalog);
    // The list is taken over whole; what is added from here on starts a new one.
    for (const KeywordImport &entry : std::exchange(processList, {}))
        catalog->importImageKeywords(entry.imageId, entry.keywords, useOther, false);
    scheduleUpdateModel();
}

bool CategoryManager::setPeople(int imageId, const QList<FaceRegion> &faces)
{
    QStringList names;
    for (const FaceRegion &face : faces) {
        if (!face.name.isEmpty())
            names.append(face.name);
    }
    // An empty list is stored, too, when there are faces but none has a name.
    CDB::instance()->setImageProp(imageId, CDB::personNames, names);
    // As in scheduleUpdateModel, the timer has to be started in its own thread.
    QMetaObject::invokeMethod(&faceTimer, qOverload<>(&QTimer::start), Qt::QueuedConnection);
    return !names.isEmpty();
}

bool CategoryManager::importMetadataKeywords(const ThumbLoadResult &record, const MetadataUpdateOptions &settings)
{
    if (record.imageId <= 0 || !(settings.importKeywords || settings.importFace))
        return false;

    const ZOV_METADATA_BLOCK *blocks = record.info.info.metadata;
    QList<FaceRegion> faces;
    if (settings.importFace && (record.metadataKinds & ThumbLoadResult::Xmp))
        faces = XmpMetadata(blocks).regions();
    // Without faces setPeople isn't called, and the names in the catalog stay as they are.
    const bool hasPeople = !faces.isEmpty() && setPeople(record.imageId, faces);
    if (!settings.importKeywords)
        return hasPeople;

    // A sidecar without keywords overrules those in the file.
    const QStringList keywords
        = keywordsForCatalog(blocks, !(record.metadataKinds & ThumbLoadResult::Sidecar), settings);
    // Editors that know nothing of keywords drop them all, which says nothing about the picture.
    const bool meansIt = record.rewrittenHere || (record.readOnRequest && settings.exportKeywords);
    // An empty list goes on to the catalog only when it is meant; otherwise the keywords stored
    // there stay.
    if (keywords.isEmpty() && !meansIt)
        return hasPeople;
    CDB::instance()->importImageKeywords(record.imageId, keywords, settings.useOther, record.readOnRequest);
    scheduleUpdateModel();
    // Tells whether the file had any, so a deliberate emptying without people gives false.
    return !keywords.isEmpty() || hasPeople;
}
