// The order of an ItemModel's rows, and the order that the user makes by dragging.
#include "items/model/itemmodel.h"

#include "core/fileviewsettings.h"
#include "disk/sidefiles/sortfile.h"
#include "items/model/itemcolumns.h"
#include "items/model/itemsort.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

#include <QElapsedTimer>

Qt::SortOrder ItemModel::sortOrder() const
{
    return settings->sortOrder ? Qt::DescendingOrder : Qt::AscendingOrder;
}

int ItemModel::sortMode() const
{
    return settings->sort == CustomOrder && !isOrderedByHand ? settings->sortOtherwise : settings->sort;
}

ItemModel::Items ItemModel::sorted(Items items)
{
    QStringList namesByHand;
    if (path.isEmpty()) {
        isOrderedByHand = true; // a list of files, in the order that it was given
    } else if (settings->sort == CustomOrder && items.size() > 1) {
        const bool isFolder = currentMode != ArchiveMode && !path.startsWith(':') && path.endsWith('/');
        if (isFolder)
            namesByHand = askDisk([folder = path] { return readSortFile(folder); }).value_or(QStringList());
        isOrderedByHand = !namesByHand.isEmpty();
    }
    const int id = sortMode() == PathColumn && currentMode == FolderMode ? int(NameColumn) : sortMode();
    if (items.size() < 2 || id == NoSorting || id == Unsorted || (id == CustomOrder && path.isEmpty()))
        return items;

    QElapsedTimer timer;
    timer.start();
    platform::trace("SORT the list...\n");
    if (id == CustomOrder) {
        items = sortItemsByList(items, namesByHand, path, *settings);
    } else {
        const ItemColumn *column = itemColumn(id);
        items = sortItems(items, id, *settings, [&](const ItemData *item) {
            const int row = id == NumberColumn ? indexOfItem(item).row() : 0;
            return column ? column->value({ *item, row, *settings }).toString() : QString();
        });
    }
    platform::trace("SORT the list... %d \n", int(timer.elapsed()));
    return items;
}

void ItemModel::sortList()
{
    reorderVisible(sorted(visible));
}

void ItemModel::setSortMode(int sortId)
{
    if (sortId == CustomOrder && settings->sort != CustomOrder)
        settings->sortOtherwise = settings->sort;
    settings->sort = sortId;
}

void ItemModel::sort(int sortId, Qt::SortOrder order)
{
    stopLoading();
    if (sortId != Unsorted) {
        setSortMode(sortId);
        settings->sortOrder = order;
    }
    sortList();
    startLoading();
}

void ItemModel::setSortNameMethod(int method)
{
    settings->sortNameMethod = method;
    sort(Unsorted);
}

// A list of files has no stored order: it is that of `all`. What a filter hides keeps its places.
void ItemModel::orderAllAsShown()
{
    auto next = visible.cbegin();
    for (ItemData *&item : all) {
        if (indexOfItem(item).isValid())
            item = *next++;
    }
}

void ItemModel::moveRows(const QModelIndexList &indexes, const QModelIndex &target)
{
    if (!settings->allowCustomOrder)
        return;
    QSet<int> rows;
    for (const QModelIndex &index : indexes) {
        if (index.column() == NameColumn)
            rows.insert(index.row());
    }
    const int targetRow = target.isValid() ? target.row() : visible.size();
    Items before, moved, after;
    for (int row = 0; row < visible.size(); ++row) {
        ItemData *item = visible.at(row);
        (item->isParentEntry() ? before : rows.contains(row) ? moved : row < targetRow ? before : after).append(item);
    }

    stopLoading();
    reorderVisible(before + moved + after);
    if (currentMode == FileListMode)
        orderAllAsShown();
    storeOrder();
    setSortMode(CustomOrder);
    isOrderedByHand = true;
    emit sortHasChanged(CustomOrder, sortOrder());
    startLoading();
}

// At once, since viewers and other windows read the order from there, and renames change it there.
void ItemModel::storeOrder() const
{
    if (!showsFolder() || path.isEmpty())
        return;

    // Files that a filter hides keep their places; the shown ones fill the others in their new order.
    const QStringList oldNames = readSortFile(path);
    QStringList names;
    int nextRow = 0;
    for (const ItemData *item : sortItemsByList(all, oldNames, path, *settings)) {
        if (item->isDir() || item->isParentEntry() || item->fileName() == sortFileName)
            continue;
        if (indexOfItem(item).isValid()) {
            do
                item = visible.at(nextRow++);
            while (item->isDir() || item->isParentEntry() || item->fileName() == sortFileName);
        }
        names.append(pathBelow(path, *item));
    }
    // The order of the files below is that of the view with subfolders.
    if (currentMode == FolderMode)
        names += oldNames.filter("/");
    saveSortFile(path, names);
}
