#include "items/model/itemmodel.h"

#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemmodelmanager.h"
#include "items/templates/templatefilecache.h"
#include "items/thumbnails/thumbloader.h"
#include "platform/folderwatcher.h"

#include <QFileIconProvider>

// Each removal costs a walk over all persistent indexes and a layout of every view.
static const int mostSeparateRemovals = 32;

ItemModel::ItemModel(QObject *parent, FileViewSettings *viewSettings)
    : QAbstractItemModel(parent)
    , request(std::make_unique<CatalogRequest>())
    , settings(viewSettings ? viewSettings : &MyThumbSettings::instance()->view)
    , loader(new ThumbLoader(this))
    , watcher(new platform::FolderWatcher(this))
    , templateCache(std::make_unique<TemplateFileCache>())
{
    listFilter = flagsOfFilterType(settings->filter);
    startTimer.setSingleShot(true);
    checkTimer.setSingleShot(true);
    restlessTimer.setSingleShot(true);
    connect(&startTimer, &QTimer::timeout, this, &ItemModel::onTimerStartThread);
    connect(&checkTimer, &QTimer::timeout, this, &ItemModel::onCheckFolder);
    connect(&restlessTimer, &QTimer::timeout, this, &ItemModel::onFolderRestless);
    connect(loader, &ThumbLoader::loaded, this, &ItemModel::onThumbThreadUpdated);
    connect(loaderObject(), &ThumbLoaderThread::loadFinished, this, &ItemModel::onThumbThreadFinished);
    connect(watcher, &platform::FolderWatcher::directoryChanged, this, &ItemModel::onFolderChanged);
    ItemModelManager::instance()->add(this);
}

ItemModel::~ItemModel()
{
    ItemModelManager::instance()->remove(this);
    disconnect(loader, nullptr, this, nullptr);
    releaseLoader();
    emit aboutToBeDestroyed();
    qDeleteAll(all);
}

QModelIndex ItemModel::index(int row, int column, const QModelIndex &parent) const
{
    const bool inside = !parent.isValid() && row >= 0 && row < visible.size() && column >= 0 && column < ColumnCount;
    return inside ? createIndex(row, column) : QModelIndex();
}

QModelIndex ItemModel::parent(const QModelIndex &) const
{
    return {};
}

int ItemModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : visible.size();
}

int ItemModel::columnCount(const QModelIndex &) const
{
    return ColumnCount;
}

bool ItemModel::hasChildren(const QModelIndex &parent) const
{
    return rowCount(parent) > 0;
}

ItemData *ItemModel::itemOf(const QModelIndex &index)
{
    return static_cast<ItemData *>(index.data(ItemDataPointerRole).value<void *>());
}

const QMultiHash<QString, ItemData *> &ItemModel::nameIndex() const
{
    // The owner of borrowed records renames them without telling us.
    if (borrowsItems)
        itemsByName.clear();
    if (itemsByName.isEmpty()) {
        const Items &records = borrowsItems ? visible : all;
        itemsByName.reserve(records.size());
        for (ItemData *item : records)
            itemsByName.insert(item->fileName(), item);
    }
    return itemsByName;
}

// More than one only in a list to which a file was added twice.
ItemModel::Items ItemModel::recordsOfPath(const QString &filePath) const
{
    const QString name = filePath.endsWith('/') ? QStringLiteral("..") : fileNameOfPath(filePath);
    Items records;
    for (auto [entry, end] = nameIndex().equal_range(name); entry != end; ++entry) {
        if (entry.value()->filePath() == filePath)
            records.append(entry.value());
    }
    return records;
}

template <typename Records>
static int firstRowOf(const ItemModel &model, const Records &records)
{
    int first = -1;
    for (const ItemData *item : records) {
        const int row = model.indexOfItem(item).row();
        if (row >= 0 && (first < 0 || row < first))
            first = row;
    }
    return first;
}

int ItemModel::findRow(const QString &nameOrPath) const
{
    return nameOrPath.contains('/') ? indexOfFilePath(nameOrPath).row()
                                    : firstRowOf(*this, nameIndex().values(nameOrPath));
}

QModelIndex ItemModel::indexOfFilePath(const QString &filePath) const
{
    return index(firstRowOf(*this, recordsOfPath(filePath)));
}

QModelIndex ItemModel::indexOfItem(const ItemData *item) const
{
    if (rowByItem.isEmpty()) {
        rowByItem.reserve(visible.size());
        for (int row = 0; row < visible.size(); ++row)
            rowByItem.insert(visible[row], row);
    }
    return index(rowByItem.value(item, -1));
}

int ItemModel::ensureRowOf(const QString &filePath)
{
    const int row = findRow(filePath);
    ItemData *hidden = row < 0 ? recordsOfPath(filePath).value(0) : nullptr;
    if (!hidden)
        return row;
    const bool wasLoading = loaderRunning || startTimer.isActive();
    appendVisible({ hidden });
    if (wasLoading)
        startLoading();
    return indexOfItem(hidden).row();
}

void ItemModel::setVisible(const Items &items)
{
    visible = items;
    rowByItem.clear();
}

void ItemModel::resetVisible(const Items &items)
{
    releaseLoader();
    beginResetModel();
    setVisible(items);
    rowsOnScreen = {};
    endResetModel();
}

void ItemModel::setBorrowedItems(const Items &items)
{
    borrowsItems = true;
    resetVisible(items);
}

void ItemModel::reorderVisible(const Items &order)
{
    if (order == visible)
        return;
    releaseLoader();
    emit layoutAboutToBeChanged({}, VerticalSortHint);
    const Items before = visible;
    setVisible(order);
    const QModelIndexList from = persistentIndexList();
    QModelIndexList to;
    to.reserve(from.size());
    for (const QModelIndex &old : from)
        to.append(index(indexOfItem(before.value(old.row())).row(), old.column()));
    changePersistentIndexList(from, to);
    emit layoutChanged({}, VerticalSortHint);
}

void ItemModel::appendVisible(const Items &items)
{
    if (items.isEmpty())
        return;
    releaseLoader();
    beginInsertRows({}, visible.size(), visible.size() + items.size() - 1);
    setVisible(visible + items);
    endInsertRows();
}

void ItemModel::removeRowsIf(const std::function<bool(const ItemData *)> &leaves)
{
    QVector<QPair<int, int>> ranges;
    Items staying, leaving;
    for (int row = 0; row < visible.size(); ++row) {
        if (!leaves(visible.at(row))) {
            staying.append(visible.at(row));
            continue;
        }
        leaving.append(visible.at(row));
        if (ranges.isEmpty() || ranges.last().second != row - 1)
            ranges.append({ row, row });
        ranges.last().second = row;
    }
    if (ranges.isEmpty())
        return;

    releaseLoader();
    if (ranges.size() > mostSeparateRemovals) {
        const int first = ranges.first().first;
        reorderVisible(staying.mid(0, first) + leaving + staying.mid(first));
        ranges = { { first, first + leaving.size() - 1 } };
    }
    for (auto range = ranges.crbegin(); range != ranges.crend(); ++range) {
        beginRemoveRows({}, range->first, range->second);
        visible.remove(range->first, range->second - range->first + 1);
        rowByItem.clear();
        endRemoveRows();
    }
    releaseLoader(); // a receiver may have started it
}

void ItemModel::announceLeaving(const QSet<const ItemData *> &records)
{
    QStringList paths;
    for (const ItemData *item : qAsConst(visible)) {
        if (records.contains(item))
            paths.append(item->filePath());
    }
    for (const QString &file : qAsConst(paths))
        emit itemRemoved(file);
}

void ItemModel::removeRecords(const QSet<const ItemData *> &records)
{
    if (records.isEmpty())
        return;
    const auto leaves = [&](const ItemData *item) { return records.contains(item); };
    releaseLoader();
    announceLeaving(records);
    removeRowsIf(leaves);

    const auto firstGone = std::stable_partition(all.begin(), all.end(), std::not_fn(leaves));
    qDeleteAll(firstGone, all.end());
    all.erase(firstGone, all.end());
    itemsByName.clear();
}

QStringList ItemModel::pathsOfRows(const Rows &rows) const
{
    QStringList paths;
    for (int row : rows) {
        if (const ItemData *item = itemAt(row))
            paths.append(item->filePath());
    }
    return paths;
}

void ItemModel::refreshRow(int row)
{
    if (ItemData *item = itemAt(row)) {
        item->updateLabels();
        emit dataChanged(index(row), index(row, ColumnCount - 1));
    }
}

void ItemModel::refreshRange(const Rows &rows)
{
    int first = visible.size(), last = -1;
    for (int row : rows) {
        if (ItemData *item = itemAt(row)) {
            item->updateLabels();
            first = qMin(first, row);
            last = qMax(last, row);
        }
    }
    if (last >= 0)
        emit dataChanged(index(first), index(last, ColumnCount - 1));
}

void ItemModel::refreshRows(const Rows &rows)
{
    refreshRange(rows);
    emit endChangeItems();
}

void ItemModel::refreshAllRows()
{
    if (!visible.isEmpty())
        emit dataChanged(index(0), index(visible.size() - 1, ColumnCount - 1));
}

void ItemModel::itemChangedAt(int row)
{
    emit itemChanged(row, FileChange);
}

void ItemModel::itemProcessedAt(int row, Written change)
{
    emit itemChanged(row, change == Written::Picture ? WholeChange : FileChange);
}

void ItemModel::refreshDescriptions(const Rows &rows)
{
    refreshRange(rows);
    for (int row : rows)
        itemChangedAt(row);
}

void ItemModel::emitBeginChangeItems()
{
    emit beginChangeItems();
}

void ItemModel::emitDbDataChanged(const Rows &rows)
{
    emit dbDataChanged(path, pathsOfRows(rows));
}

void ItemModel::emitFileChanged(const Rows &rows)
{
    emit fileChanged(path, pathsOfRows(rows));
}

#include "moc_itemmodel.cpp"
