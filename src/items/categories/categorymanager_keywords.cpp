// Takes the keywords and person names that files carry into the catalog.
#include "items/categories/categorymanager.h"

#include "catalog/cdb.h"
#include "core/metadataupdateoptions.h"
#include "items/model/itemdata.h"
#include "items/thumbnails/thumbloadresult.h"
#include "metadata/xmp/xmpmetadata.h"

#include <QSet>

static constexpr int barSeparator = 1;

// Files repeat the last level of each path as a flat keyword, which might find another category of that name.
static QStringList keywordsToAssign(const QStringList &flat, const QStringList &hierarchical)
{
    QStringList keywords;
    QSet<QString> leaves;
    for (const QString &path : hierarchical) {
        keywords.append(path.contains('|') ? path : path + '|');
        leaves.insert(path.section('|', -1, -1, QString::SectionSkipEmpty));
        leaves.insert(path);
    }
    for (const QString &keyword : flat) {
        if (!leaves.contains(keyword))
            keywords.append(keyword);
    }
    return keywords;
}

void CategoryManager::addToProcessList(ItemData *item, int separators)
{
    if (item->imageId() <= 0)
        return;
    QStringList flat, hierarchical;
    item->xmpHasKeywords(flat, hierarchical);
    separators = flat.isEmpty() ? separators | barSeparator : barSeparator;
    if (flat.isEmpty())
        flat = item->iptcKeywords();
    if (flat.isEmpty())
        return;
    processList.append({ item->imageId(), keywordsToAssign(flat, hierarchical), separators });
    processTimer.start();
}

void CategoryManager::onProcessList()
{
    CDB *catalog = CDB::instance();
    const CatalogTransaction transaction(catalog);
    for (const KeywordImport &entry : std::exchange(processList, {}))
        catalog->setImageKeywords(entry.imageId, entry.keywords, entry.separators, useOther);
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
    ZOV_METADATA_BLOCK *blocks = record.info.info.metadata;
    QStringList flat, hierarchical, names;
    if (record.metadataKinds & ThumbLoadResult::Xmp) {
        const XmpMetadata xmp(blocks);
        if (settings.importKeywords)
            xmp.keywords(flat, hierarchical);
        if (settings.importFace)
            names = personNames(xmp);
    }
    if (!names.isEmpty()) {
        catalog->setImageProp(record.imageId, CDB::personNames, names);
        QMetaObject::invokeMethod(&faceTimer, qOverload<>(&QTimer::start), Qt::QueuedConnection);
    }

    // A sidecar without keywords overrules those in the file.
    int separators = barSeparator;
    if (settings.importKeywords && flat.isEmpty() && !(record.metadataKinds & ThumbLoadResult::Sidecar)) {
        if (record.metadataKinds & ThumbLoadResult::Iptc)
            flat = iptcKeywordsOf(blocks);
        if (settings.readHierarchical)
            separators |= int(settings.characters);
    }
    if (flat.isEmpty())
        return !names.isEmpty();

    // What a file carries in the catalog before it is first read, the user has just given it.
    const QStringList keywords = keywordsToAssign(flat, hierarchical);
    if (record.firstRead)
        catalog->addImageKeywords(record.imageId, keywords, separators, useOther);
    else
        catalog->setImageKeywords(record.imageId, keywords, separators, useOther);
    scheduleUpdateModel();
    return true;
}
