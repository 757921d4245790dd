// The commands of an ItemModel that change what is known about files: ratings, labels, tags,
// categories, descriptions and metadata.
#include "items/model/itemmodel.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/descriptionfile.h"
#include "items/categories/categorymanager.h"
#include "widgets/longwork.h"

static const MetadataUpdateOptions &metadataOptions()
{
    return MyThumbSettings::instance()->metadataOptions;
}

static uint changeFlags(bool writesFiles)
{
    return ItemModel::CatalogChange | (writesFiles ? ItemModel::FileChange : 0);
}

static bool exportsCategories()
{
    return metadataOptions().exportKeywords || metadataOptions().updateSidecar;
}

// Without those that the user doesn't export.
static QStringList keywordsOfCategories(const QVector<int> &ids)
{
    QStringList keywords;
    for (int id : ids) {
        const CategoryNode *node = CategoryManager::instance()->nodeOfCategory(id);
        if (node && !node->hidden)
            keywords.append(node->path());
    }
    return keywords;
}

void ItemModel::noteWrite(const ItemData *item, bool written)
{
    if (!written)
        failedWrites.append(item->filePath());
}

void ItemModel::reportFailedWrites()
{
    if (!failedWrites.isEmpty())
        emit writeFailed(std::exchange(failedWrites, {}));
}

// A result that is on its way from the loader would bring the old values back.
bool ItemModel::pauseLoaderFor(const Rows &rows)
{
    const auto unread = [this](int row) { return itemAt(row) && !itemAt(row)->isLoaded(drawsThumbnails); };
    if (!loaderRunning || std::none_of(rows.begin(), rows.end(), unread))
        return false;
    stopLoading();
    return true;
}

// In one transaction; ".." is passed over. The user may stop it when it takes long.
void ItemModel::editRows(const Rows &rows, const std::function<void(int row, ItemData *)> &edit)
{
    // By record and path: the list may change under the progress window.
    QVector<QPair<ItemData *, QString>> files;
    for (int row : rows) {
        if (itemAt(row) && !itemAt(row)->isParentEntry())
            files.append({ itemAt(row), itemAt(row)->filePath() });
    }
    bool paused = false;
    {
        CatalogTransaction transaction(CDB::instance());
        runLongSteps(files.size(), [&](int i) {
            const auto &[item, filePath] = files.at(i);
            const int row = indexOfItem(item).row();
            if (row < 0 || item->filePath() != filePath)
                return;
            paused |= pauseLoaderFor({ row });
            edit(row, item);
            transaction.commitWhenOld();
        });
    }
    refreshRange(rows);
    if (paused)
        startLoading();
}

void ItemModel::applyToRows(const Rows &rows, bool writesFiles, const RowOperation &operation)
{
    if (writesFiles)
        stopLoading(true);
    emit beginChangeItems();
    editRows(rows, [&](int row, ItemData *item) {
        if (operation(item, metadataOptions()))
            emit itemChanged(row, changeFlags(writesFiles));
    });
    emit endChangeItems();
    if (writesFiles) {
        emitFileChanged(rows);
        startLoading();
    } else {
        emitDbDataChanged(rows);
    }
    reportFailedWrites();
}

void ItemModel::setRating(const Rows &rows, int rating)
{
    applyToRows(rows, metadataOptions().xmpRating, [&](ItemData *item, const MetadataUpdateOptions &options) {
        noteWrite(item, item->setRating(rating, options.xmpRating, options));
        return true;
    });
}

void ItemModel::setRatingAt(int row, int rating)
{
    if (row >= 0)
        setRating({ row }, rating);
}

void ItemModel::increaseRating(const Rows &rows)
{
    applyToRows(rows, metadataOptions().xmpRating, [&](ItemData *item, const MetadataUpdateOptions &options) {
        if (item->rating() >= 5)
            return false;
        noteWrite(item, item->setRating(item->rating() + 1, options.xmpRating, options));
        return true;
    });
}

void ItemModel::setColorLabel(const Rows &rows, int label)
{
    applyToRows(rows, metadataOptions().xmpLabel, [&](ItemData *item, const MetadataUpdateOptions &options) {
        noteWrite(item, item->setColorLabel(label, options.xmpLabel, options));
        return true;
    });
}

void ItemModel::setColorLabelAt(int row, int label)
{
    if (row >= 0)
        setColorLabel({ row }, label);
}

void ItemModel::nextColorLabel(const Rows &rows)
{
    applyToRows(rows, metadataOptions().xmpLabel, [&](ItemData *item, const MetadataUpdateOptions &options) {
        if (item->colorLabel() + 1 >= options.colorLabels.size())
            return false;
        noteWrite(item, item->setColorLabel(item->colorLabel() + 1, options.xmpLabel, options));
        return true;
    });
}

void ItemModel::setTags(const Rows &rows, const std::function<bool(const ItemData *)> &tagged)
{
    Rows changedRows;
    editRows(rows, [&](int row, ItemData *item) {
        if (tagged(item) == item->isTagged())
            return;
        item->setTagged(!item->isTagged(), true);
        changedRows.append(row);
    });
    emit tagChanged();
    emitDbDataChanged(changedRows);
}

void ItemModel::toggleTagged(const Rows &rows)
{
    const bool someUntagged = std::any_of(rows.begin(), rows.end(),
        [this](int row) { return itemAt(row) && !itemAt(row)->isParentEntry() && !itemAt(row)->isTagged(); });
    setTags(rows, [=](const ItemData *) { return someUntagged; });
}

void ItemModel::invertTagged(const Rows &rows)
{
    setTags(rows, [](const ItemData *item) { return !item->isTagged(); });
}

void ItemModel::untagAll()
{
    Rows rows;
    for (int row = 0; row < visible.size(); ++row) {
        if (visible.at(row)->isTagged())
            rows.append(row);
    }
    editRows(rows, [](int, ItemData *item) { item->setTagged(false, true); });
    emit tagChanged();
}

void ItemModel::clearTags()
{
    const bool wasLoading = loaderRunning;
    if (wasLoading)
        stopLoading();
    for (ItemData *item : qAsConst(borrowsItems ? visible : all))
        item->setTagged(false, false);
    CDB::instance()->clearTagged();
    refreshAllRows();
    if (wasLoading)
        startLoading();
    emit tagChanged();
}

void ItemModel::addCategories(const Rows &rows, const QVector<int> &ids)
{
    stopLoading(true);
    emit beginChangeItems();
    editRows(rows, [&](int row, ItemData *item) {
        for (int id : ids)
            item->assignCategory(id);
        emit itemChanged(row, CatalogChange);
    });
    CategoryManager::instance()->updateCountsFor(ids);
    emit endChangeItems();
    startLoading();
    writeCategoriesToFiles(rows, ids, {});
}

void ItemModel::assignCategory(const Rows &rows, int id)
{
    addCategories(rows, { id });
}

void ItemModel::assignCategories(const Rows &rows, const QVector<int> &add, const QVector<int> &remove)
{
    editRows(rows, [&](int, ItemData *item) {
        for (int id : add)
            item->assignCategory(id);
        for (int id : remove)
            item->unassignCategory(id);
        if (!remove.isEmpty())
            item->updateCategoryFlag();
    });
    CategoryManager::instance()->updateCountsFor(add + remove);
}

void ItemModel::removeCategories(const Rows &rows, const QVector<int> &ids)
{
    assignCategories(rows, {}, ids);
    writeCategoriesToFiles(rows, {}, ids);
}

void ItemModel::removeAllCategories(const Rows &rows)
{
    QHash<const ItemData *, QVector<int>> ids;
    editRows(rows, [&](int, ItemData *item) {
        for (const QPair<int, int> &assignment : CDB::instance()->getImagesTags({ item->imageId() }))
            ids[item].append(assignment.second);
        item->clearCategories();
        item->updateCategoryFlag();
    });
    CategoryManager::instance()->requestUpdate();
    if (exportsCategories())
        applyToRows(rows, true, [&](ItemData *item, const MetadataUpdateOptions &options) {
            noteWrite(item, item->changeCategories({}, keywordsOfCategories(ids.value(item)), options));
            return true;
        });
}

void ItemModel::writeCategoriesToFiles(const Rows &rows, const QVector<int> &added, const QVector<int> &removed)
{
    const QStringList newKeywords = keywordsOfCategories(added), oldKeywords = keywordsOfCategories(removed);
    if (!exportsCategories() || (newKeywords.isEmpty() && oldKeywords.isEmpty()))
        return;
    applyToRows(rows, true, [&](ItemData *item, const MetadataUpdateOptions &options) {
        noteWrite(item, item->changeCategories(newKeywords, oldKeywords, options));
        return true;
    });
}

void ItemModel::setDescription(const Rows &rows, const QString &description, const QString &comment, bool alsoXmp)
{
    stopLoading(true);
    emit beginChangeItems();
    DescriptionFile descriptions;
    editRows(rows, [&](int row, ItemData *item) {
        noteWrite(item,
            item->setDescription(
                description, comment, MyThumbSettings::instance()->commentCodec, descriptions, alsoXmp));
        emit itemChanged(row, FileChange);
    });
    if (!descriptions.save())
        failedWrites = pathsOfRows(rows);
    emit endChangeItems();
    startLoading();
    reportFailedWrites();
}

void ItemModel::setDescription(int row, const QString &description, const QString &comment, bool alsoXmp)
{
    if (row >= 0)
        setDescription(Rows{ row }, description, comment, alsoXmp);
}

// A caller that goes through many rows has stopped the loader itself.
bool ItemModel::writeRow(int row, const std::function<bool(ItemData *)> &write)
{
    if (!itemAt(row))
        return false;
    const bool wasLoading = loaderRunning || startTimer.isActive();
    stopLoading();
    const bool written = write(itemAt(row));
    if (wasLoading)
        startTimer.start(0);
    return written;
}

bool ItemModel::writeDates(
    int row, ExifTool *exifTool, const ItemData::Dates &dates, bool forceExifTool, bool extraFlags)
{
    return writeRow(row, [&](ItemData *item) {
        const bool written = item->writeDates(exifTool, dates, forceExifTool, extraFlags);
        updateItem(row, true);
        return written;
    });
}

bool ItemModel::writeMetadata(
    int row, const ZOV_IPTC *record, ZOV_METADATA_BLOCK **blocks, int mode, bool keepDates, bool withKeywords)
{
    if (!writeMetadataNoRefresh(row, record, blocks, mode, keepDates, withKeywords))
        return false;
    importKeywords(itemAt(row));
    refreshRow(row);
    itemChangedAt(row);
    return true;
}

bool ItemModel::writeMetadataNoRefresh(
    int row, const ZOV_IPTC *record, ZOV_METADATA_BLOCK **blocks, int mode, bool keepDates, bool withKeywords)
{
    return writeRow(
        row, [&](ItemData *item) { return item->writeIptc(record, blocks, mode, keepDates, withKeywords); });
}

bool ItemModel::writeKeywords(
    const ItemSelection::Item &entry, const QVariantMap &fields, const MetadataUpdateOptions &options, int flags)
{
    const int row = indexOfItem(entry.itemData()).row();
    return writeRow(row, [&](ItemData *item) {
        if (!item->writeXmpFields(fields, options, flags))
            return false;
        CDB::instance()->resetImageSize(catalogSettings().toStoredPath(item->folderPath()), item->fileName());
        item->invalidateInfo();
        emit itemChanged(row, changeFlags(true));
        return true;
    });
}

void ItemModel::writeFaceRegions(
    const Rows &rows, const QList<XmpEdit> &edits, const MetadataUpdateOptions &options, bool alsoIptc)
{
    stopLoading(true);
    editRows(rows, [&](int row, ItemData *item) {
        const bool written = item->applyXmpEdits(edits, options, alsoIptc);
        noteWrite(item, written);
        if (!written)
            return;
        CDB::instance()->deleteImageProp(item->imageId(), CDB::personNames);
        item->invalidateInfo();
        item->invalidateThumbnail();
        emit itemChanged(row, changeFlags(true));
    });
    startLoading();
    reportFailedWrites();
}

void ItemModel::importKeywords(ItemData *item)
{
    if (item && metadataOptions().importKeywords)
        CategoryManager::instance()->addToProcessList(item);
}

void ItemModel::updateCatalogCategoriesOfRows(const Rows &rows)
{
    for (int row : rows)
        importKeywords(itemAt(row));
}

void ItemModel::updateCatalogCategoriesOfSelection(const ItemSelection &selection)
{
    for (const ItemSelection::Item &entry : selection)
        importKeywords(entry.itemData());
}
