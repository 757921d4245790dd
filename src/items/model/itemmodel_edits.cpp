// The commands of an ItemModel that mark files: ratings, labels, tags and categories.
#include "items/model/itemmodel.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/sidefile.h"
#include "items/categories/categorymanager.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/markwriter.h"
#include "metadata/writing/xmpfields.h"
#include "widgets/longwork.h"

static const MetadataUpdateOptions &metadataOptions()
{
    return MyThumbSettings::instance()->metadataOptions;
}

static bool exportsCategories()
{
    return metadataOptions().exportKeywords || metadataOptions().updateSidecar;
}

// Whoever marks all files of a folder means the photos, not what lies beside them.
static QVector<int> photosAmong(const ItemModel *model, const QVector<int> &rows)
{
    QVector<int> photos;
    std::copy_if(rows.begin(), rows.end(), std::back_inserter(photos), [model](int row) {
        const ItemData *item = model->itemAt(row);
        return item && (item->isDir() || !isSideFile(item->fileName()));
    });
    return photos.isEmpty() ? rows : photos;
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

// Where the user wants that, the files follow behind his back.
void ItemModel::markRows(const Rows &rows, bool alsoInFiles, const std::function<QVariantMap(ItemData *item)> &mark)
{
    const Rows photos = photosAmong(this, rows);
    emit beginChangeItems();
    editRows(photos, [&](int row, ItemData *item) {
        const QVariantMap marks = mark(item);
        if (marks.isEmpty())
            return;
        if (alsoInFiles)
            writeBehind(item, marks);
        emit itemChanged(row, CatalogChange);
    });
    emit endChangeItems();
    emitDbDataChanged(photos);
}

void ItemModel::writeBehind(const ItemData *item, const QVariantMap &marks)
{
    if (item->isFileOnDisk())
        MarkWriter::instance()->add(item->filePath(), { item->imageId(), marks, metadataOptions(), this });
}

void ItemModel::onFilesWritten(const QVector<WrittenFile> &files)
{
    QVector<QPair<ItemData *, const WrittenFile *>> written;
    for (const WrittenFile &file : files) {
        for (ItemData *item : recordsOfPath(file.path))
            written.append({ item, &file });
    }
    if (written.isEmpty())
        return;
    bool load = loaderRunning || startTimer.isActive();
    stopLoading();
    for (const auto &[item, file] : qAsConst(written)) {
        if (!borrowsItems) {
            item->takeWrittenFile(*file);
            item->updateCatalogImageInfo(file->info);
        }
        if (file->change == Written::Metadata) {
            readCatalogMarks(item);
            load = true;
        }
        if (const int row = indexOfItem(item).row(); row >= 0) {
            refreshRow(row);
            itemChangedAt(row);
        }
    }
    if (load)
        startTimer.start(0);
}

void ItemModel::setRating(const Rows &rows, int rating)
{
    const bool alsoInFiles = metadataOptions().xmpRating;
    markRows(rows, alsoInFiles, [=](ItemData *item) {
        item->setRating(rating, alsoInFiles);
        return QVariantMap{ { "xmp.Rating", item->rating() } };
    });
}

void ItemModel::setRatingAt(int row, int rating)
{
    if (row >= 0)
        setRating({ row }, rating);
}

void ItemModel::increaseRating(const Rows &rows)
{
    const bool alsoInFiles = metadataOptions().xmpRating;
    markRows(rows, alsoInFiles, [=](ItemData *item) {
        if (item->rating() >= 5)
            return QVariantMap();
        item->setRating(item->rating() + 1, alsoInFiles);
        return QVariantMap{ { "xmp.Rating", item->rating() } };
    });
}

void ItemModel::setColorLabel(const Rows &rows, int label)
{
    const bool alsoInFiles = metadataOptions().xmpLabel;
    markRows(rows, alsoInFiles, [=](ItemData *item) {
        item->setColorLabel(label, alsoInFiles);
        return QVariantMap{ { colorLabelKey, item->colorLabel() } };
    });
}

void ItemModel::setColorLabelAt(int row, int label)
{
    if (row >= 0)
        setColorLabel({ row }, label);
}

void ItemModel::nextColorLabel(const Rows &rows)
{
    const bool alsoInFiles = metadataOptions().xmpLabel;
    markRows(rows, alsoInFiles, [=](ItemData *item) {
        if (item->colorLabel() + 1 >= metadataOptions().colorLabels.size())
            return QVariantMap();
        item->setColorLabel(item->colorLabel() + 1, alsoInFiles);
        return QVariantMap{ { colorLabelKey, item->colorLabel() } };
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
    const Rows photos = photosAmong(this, rows);
    emit beginChangeItems();
    editRows(photos, [&](int row, ItemData *item) {
        for (int id : ids)
            item->assignCategory(id);
        emit itemChanged(row, CatalogChange);
    });
    CategoryManager::instance()->updateCountsFor(ids);
    emit endChangeItems();
    writeCategoriesToFiles(photos, ids, {});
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
    editRows(rows, [&](int, ItemData *item) {
        QVector<int> ids;
        for (const QPair<int, int> &assignment : CDB::instance()->getImagesTags({ item->imageId() }))
            ids.append(assignment.second);
        item->clearCategories();
        item->updateCategoryFlag();
        if (exportsCategories() && !ids.isEmpty())
            writeBehind(item, { { removedKeywordsKey, CategoryManager::instance()->keywordsOf(ids) } });
    });
    CategoryManager::instance()->requestUpdate();
}

void ItemModel::writeCategoriesToFiles(const Rows &rows, const QVector<int> &added, const QVector<int> &removed)
{
    const QStringList newKeywords = CategoryManager::instance()->keywordsOf(added);
    const QStringList oldKeywords = CategoryManager::instance()->keywordsOf(removed);
    if (!exportsCategories() || (newKeywords.isEmpty() && oldKeywords.isEmpty()))
        return;
    for (int row : photosAmong(this, rows)) {
        if (itemAt(row))
            writeBehind(itemAt(row), { { addedKeywordsKey, newKeywords }, { removedKeywordsKey, oldKeywords } });
    }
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
