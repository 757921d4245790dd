// The check states: which categories a set of files carries, and saving what the user has changed.
#include "items/categories/categorymodel.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "items/categories/categorymanager.h"
#include "items/model/itemmodel.h"
#include "platform/trace.h"

// The given states become the baseline for the catalog, for the files and for the boxes, so
// nothing counts as a change until a box is clicked. Clearing dirty also drops clicks that still
// wait for the previous files, so checkAndSave() has to run first where those must be kept.
void CategoryModel::setFiles(
    QAbstractItemModel *model, const QHash<int, QPersistentModelIndex> &rows, const QHash<int, int> &states)
{
    fileModel = model;
    files = rows;
    dirty = false;
    statesInFiles = states;
    showStates(states);
}

// An id counts as added when its state is new or different, and as removed when it has no entry
// any more. From {5: PartiallyChecked, 7: Checked} to {5: Checked} this gives added 5 and removed
// 7.
CategoryModel::StateChange CategoryModel::changeOf(const QHash<int, int> &before, const QHash<int, int> &after)
{
    StateChange change;
    for (auto old = before.cbegin(); old != before.cend(); ++old) {
        if (!after.contains(old.key()))
            change.removed.append(old.key());
    }
    for (auto state = after.cbegin(); state != after.cend(); ++state) {
        if (before.value(state.key()) != state.value())
            change.added.append(state.key());
    }
    return change;
}

bool CategoryModel::reloadStates()
{
    // Pending clicks go to the catalog first, or the states read below would replace them.
    saveToCatalog();
    QVector<int> imageIds;
    for (auto file = files.cbegin(); file != files.cend(); ++file) {
        // The key can be below 0 from a time when the file had no image id, so the list's item is
        // asked while the row exists.
        const ItemData *item = file->isValid() ? ItemModel::itemOf(*file) : nullptr;
        imageIds.append(item ? item->imageId() : file.key());
    }
    const std::optional<QHash<int, int>> states = statesOfImages(imageIds);
    if (!states || *states == checkStates)
        return false;
    // Whoever has made this change has told the files, too.
    const StateChange change = changeOf(checkStates, *states);
    // Only the differences go into statesInFiles. Suppose the user has checked 5, which the files
    // lack so far, and someone else then adds 7. Only 7 is entered here, so checkAndSave() still
    // finds 5 and writes it.
    for (int id : change.added)
        statesInFiles[id] = states->value(id);
    for (int id : change.removed)
        statesInFiles.remove(id);
    showStates(*states);
    return true;
}

std::optional<QHash<int, int>> CategoryModel::statesOfImages(const QVector<int> &imageIds)
{
    bool ok;
    QHash<int, int> states;
    // The values are first counts, then states in the same hash. For three images, a tag counted
    // three times becomes Checked and one counted once PartiallyChecked. An id without assignments
    // still adds to the total and so keeps the tags of the others partial.
    for (const QPair<int, int> &assignment : CDB::instance()->getImagesTags(imageIds, &ok))
        ++states[assignment.second];
    for (int &count : states)
        count = count == imageIds.size() ? Qt::Checked : Qt::PartiallyChecked;
    // A failed query must differ from an empty hash, which means that the images carry no tags.
    return ok ? std::optional(states) : std::nullopt;
}

// This runs at every change of the selection, so only the boxes that differ are announced.
void CategoryModel::showStates(const QHash<int, int> &states)
{
    savedStates = states;
    // The new states are in place before any signal, because a view may ask for them while it
    // handles dataChanged. A tag without an entry reads as 0, which is Qt::Unchecked.
    const QHash<int, int> before = std::exchange(checkStates, states);
    for (int tagId : before.keys() + states.keys()) {
        const QModelIndex index = indexOfTag(tagId);
        if (index.isValid() && before.value(tagId) != states.value(tagId))
            emit dataChanged(index, index, { Qt::CheckStateRole });
    }
}

void CategoryModel::setChecked(const QModelIndex &index, bool checked)
{
    setData(index, checked ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
}

void CategoryModel::setCheckState(const QModelIndex &index, int state)
{
    dirty = true;
    saveTimer.start(0); // one commit for a whole set of categories
    const CategoryNode *node = nodeFromIndex(index);
    // Unchecking touches this node alone and leaves its ancestors as they are. A group has no tag
    // to store, so it takes this way for every state.
    if (state == Qt::Unchecked || node->tagId < 0) {
        checkStates.remove(node->tagId);
        emit categoryChanged(node->tagId, false);
        emit dataChanged(index, index, { Qt::CheckStateRole });
        return;
    }

    QModelIndexList chain{ index };
    if (checkParents && MyThumbSettings::instance()->metadataOptions.applyParent) {
        // The walk ends at the first group. Prepending puts the topmost ancestor first and the
        // clicked category last.
        for (node = node->parent; node && node->tagId >= 0; node = node->parent)
            chain.prepend(indexOf(node));
    }
    for (const QModelIndex &level : qAsConst(chain))
        storeCheckState(level, state);
}

void CategoryModel::storeCheckState(const QModelIndex &index, int state)
{
    const int tagId = nodeFromIndex(index)->tagId;
    // A tag that has a state already can only rise to Checked, so a PartiallyChecked passed up the
    // chain doesn't lower a checked ancestor.
    if (checkStates.contains(tagId))
        state = Qt::Checked;
    checkStates.insert(tagId, state);
    emit categoryChanged(tagId, state == Qt::Checked);
    emit dataChanged(index, index, { Qt::CheckStateRole });
}

static void traceIds(const char *heading, const QVector<int> &ids)
{
    platform::trace("%s\n", heading);
    for (int id : ids)
        platform::trace("  => %d \n", id);
}

void CategoryModel::checkAndSave()
{
    platform::trace("######### CategoryModel :: checkAndSave()\n");
    saveTimer.stop();
    saveToCatalog();
    // This compares with the last write to the files, not to the catalog. A box checked and
    // cleared again in between cancels out, and no file is touched.
    const StateChange change = changeOf(statesInFiles, checkStates);
    statesInFiles = checkStates;
    auto *list = qobject_cast<ItemModel *>(fileModel);
    if (!list || change.isEmpty())
        return;
    QVector<int> rows;
    for (const QPersistentModelIndex &file : qAsConst(files)) {
        if (file.isValid())
            rows.append(file.row());
    }
    list->writeCategoriesToFiles(rows, change.added, change.removed);
}

void CategoryModel::saveToCatalog()
{
    auto *list = qobject_cast<ItemModel *>(fileModel);
    // The flag is cleared on every call, so a second call without a new click returns here.
    if (!std::exchange(dirty, false) || !list)
        return;

    const auto [added, removed] = changeOf(savedStates, checkStates);
    traceIds("## NEW CAT CHECKED", added);
    traceIds("## CAT REMOVED", removed);
    savedStates = checkStates;
    if (added.isEmpty() && removed.isEmpty())
        return;

    CDB *catalog = CDB::instance();
    // It lives to the end of the function, so the assignments and the new counts both fall within
    // its scope.
    const CatalogTransaction transaction(catalog);
    QVector<int> rows;
    for (auto file = files.cbegin(); file != files.cend(); ++file) {
        if (file->isValid()) {
            rows.append(file->row());
            continue;
        }
        // The file has left the list since the box was clicked.
        for (int tagId : added)
            catalog->assignTagRaw(file.key(), tagId);
        for (int tagId : removed)
            catalog->unassignTag(file.key(), tagId);
    }
    if (!rows.isEmpty())
        list->assignCategories(rows, added, removed);
    // The counts come last, since they depend on the assignments made above.
    CategoryManager::instance()->updateCountsFor(added + removed);
}
