/*
 * Keeps a view's selection in whole rows and moves its current row. The commands work out which
 * rows they want, and the override of select() widens the ranges to all columns before Qt's
 * version stores them. The reading side relies on that, as selectedRowNumbers() looks at column 0
 * alone. A move to another row sets the current index first and selects afterwards, because slots
 * run in between and may change the model. getNext() finds a file without moving to it, so its
 * caller decides what to do with the result.
 */
#include "items/model/itemselectionmodel.h"

#include "image/zovfrontend.h"
#include "items/model/itemmodel.h"
#include "platform/trace.h"

static const uint documentType = 0x1; // PostScript and PDF, in ItemData::fileTypeFlags

QVector<int> selectedRowNumbers(const QItemSelectionModel *selectionModel)
{
    QVector<int> rows;
    for (const QItemSelectionRange &range : selectionModel->selection()) {
        if (!range.isValid() || range.left() != 0)
            continue;
        for (int row = range.top(), last = range.bottom(); row <= last; ++row)
            rows.append(row);
    }
    // Ranges may come in any order and overlap: 5 to 6 and 2 to 5 become 2, 3, 4, 5, 6. Callers
    // search this list by halves and compare its size, which needs ascending rows without repeats.
    std::sort(rows.begin(), rows.end());
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
    return rows;
}

ItemSelectionModel::ItemSelectionModel(QAbstractItemModel *model, QObject *parent)
    : QItemSelectionModel(model, parent)
    , generator(QRandomGenerator::global()->generate())
{
    connect(this, &QItemSelectionModel::currentChanged, this, &ItemSelectionModel::onCurrentChanged);
}

ItemModel *ItemSelectionModel::itemModel() const
{
    return qobject_cast<ItemModel *>(const_cast<QAbstractItemModel *>(model()));
}

int ItemSelectionModel::rowCount() const
{
    return model() ? model()->rowCount() : 0;
}

void ItemSelectionModel::onCurrentChanged(const QModelIndex &index)
{
    // An invalid index has row -1, so listeners hear -1 when there is no current row any more.
    emit currentChanged(index.row(), itemCapabilities(ItemModel::itemOf(index)));
}

// Qt's own Rows flag compares each range with all others.
void ItemSelectionModel::select(const QItemSelection &selection, SelectionFlags command)
{
    QItemSelection rows;
    rows.reserve(selection.size());
    for (const QItemSelectionRange &range : selection) {
        if (!range.isValid())
            continue;
        // A range over rows 3 to 5 in one column becomes rows 3 to 5 from column 0 to the last.
        const QItemSelectionRange whole(
            model()->index(range.top(), 0), model()->index(range.bottom(), ItemModel::ColumnCount - 1));
        // A header whose columns were moved gives the same rows once for each run of columns.
        if (rows.isEmpty() || rows.last() != whole)
            rows.append(whole);
    }
    // The ranges are whole already, so Rows is taken out and the other flags pass unchanged. The
    // call must name the base class, or it would come back to this override.
    QItemSelectionModel::select(rows, command & ~Rows);
}

void ItemSelectionModel::setCurrentRow(int row)
{
    if (row < 0 || row >= rowCount()) {
        // Empties the selection but leaves the current index where it was.
        clearSelection();
        return;
    }
    // Slots that hear of the new current row may change the list.
    const QPersistentModelIndex index = model()->index(row, 0);
    // Clear without Select empties the selection. The row is selected below, once the slots have
    // run, at the place to which the persistent index has followed it.
    setCurrentIndex(index, Clear | Current);
    if (index.isValid())
        select(QItemSelection(index, index.sibling(index.row(), ItemModel::ColumnCount - 1)), Select);
}

void ItemSelectionModel::firstFile()
{
    if (rowCount() > 0)
        setCurrentRow(0);
}

void ItemSelectionModel::lastFile()
{
    if (rowCount() > 0)
        setCurrentRow(rowCount() - 1);
}

void ItemSelectionModel::nextFile()
{
    // Without a current row currentRow() is -1; the first test keeps that from stepping to row 0.
    if (currentRow() >= 0 && currentRow() < rowCount() - 1)
        setCurrentRow(currentRow() + 1);
}

void ItemSelectionModel::previousFile()
{
    if (currentRow() > 0)
        setCurrentRow(currentRow() - 1);
}

void ItemSelectionModel::selectAll(bool extended_mode)
{
    const int count = rowCount();
    // The parent entry at row 0 is left out. In a list of 5 rows that starts with it,
    // extended_mode takes 4 selected rows as everything and clears them.
    const int first = count > 0 && itemModel()->itemAt(0)->isParentEntry() ? 1 : 0;
    if (first >= count)
        return;
    if (extended_mode && selectedRowNumbers(this).size() == count - first)
        clearSelection();
    else
        select(QItemSelection(model()->index(first, 0), model()->index(count - 1, 0)), Clear | Select | Current);
}

void ItemSelectionModel::selectNone()
{
    clearSelection();
}

// Qt compares every old range with every new one, so runs of rows go in as one range each, and
// only after the old ones have gone.
void ItemSelectionModel::selectOnly(const std::function<bool(int row)> &wanted)
{
    QItemSelection runs;
    // With rows 1, 2 and 5 wanted out of 6, the runs are 1 to 2 and 5 to 5. The loop's own ++row
    // skips the row that ended a run, which is known to be unwanted, so wanted() is asked once for
    // a row. It must not change the number of rows, as count is read once.
    for (int row = 0, count = rowCount(); row < count; ++row) {
        const int first = row;
        while (row < count && wanted(row))
            ++row;
        if (row > first)
            runs.append(QItemSelectionRange(model()->index(first, 0), model()->index(row - 1, 0)));
    }
    clearSelection();
    select(runs, Select | Current);
}

void ItemSelectionModel::invertSelection()
{
    // Has to be read before selectOnly() clears the selection. The binary search depends on its
    // ascending order.
    const QVector<int> selected = selectedRowNumbers(this);
    selectOnly([&](int row) { return !std::binary_search(selected.begin(), selected.end(), row); });
}

void ItemSelectionModel::selectAllFiles()
{
    selectOnly([files = itemModel()](int row) { return !files->itemAt(row)->isDir(); });
}

void ItemSelectionModel::selectAllImages()
{
    selectOnly([files = itemModel()](int row) { return files->itemAt(row)->ensureInfo(); });
}

void ItemSelectionModel::selectTagged()
{
    selectOnly([files = itemModel()](int row) { return files->itemAt(row)->isTagged(); });
    // NoUpdate moves the current index and leaves the selection just made as it is;
    // setCurrentRow() would cut it down to one row.
    if (hasSelection())
        setCurrentIndex(selection().first().topLeft(), NoUpdate);
}

void ItemSelectionModel::selectFiles(const QStringList &paths)
{
    if (paths.isEmpty() || !itemModel())
        return;
    QSet<int> rows;
    // A path that isn't listed adds -1, which matches no row. If none is listed, the selection
    // ends up empty.
    for (const QString &path : paths)
        rows.insert(itemModel()->indexOfFilePath(path).row());
    selectOnly([&](int row) { return rows.contains(row); });
}

void ItemSelectionModel::selectFirstFile()
{
    for (int row = 0; row < rowCount(); ++row) {
        const ItemData *item = itemModel()->itemAt(row);
        if (!item->isDir() && !item->isParentEntry()) {
            setCurrentRow(row);
            return;
        }
    }
}

void ItemSelectionModel::returnTo(const QString &file, const QStringList &selectedBefore)
{
    const QModelIndex index = itemModel()->indexOfFilePath(file);
    if (isSelected(index))
        return setCurrentIndex(index, NoUpdate);
    const QVector<int> selected = selectedRowNumbers(this);
    const QSet<QString> before(selectedBefore.begin(), selectedBefore.end());
    const auto isNew = [&](int row) { return !before.contains(itemModel()->itemAt(row)->filePath()); };
    // If a was selected before and a and b are now, b is new and the selection stays, although c
    // was seen last. Had both been selected before, c would replace them. An invalid index has row
    // -1, for which setCurrentRow() clears the selection.
    if (!index.isValid() || selected.size() < 2 || std::none_of(selected.begin(), selected.end(), isNew))
        setCurrentRow(index.row());
}

void ItemSelectionModel::selectFilename(const QString &filename)
{
    setCurrentFilename(filename);
}

bool ItemSelectionModel::setCurrentFilename(const QString &filename)
{
    platform::trace("setCurrentFilename <%s>\n", qUtf8Printable(filename));
    ItemModel *files = itemModel();
    if (filename.isEmpty() || !files)
        return false;

    const int current = currentRow();
    // From row 7 the rows 7, 6 and 8 are tried, and ensureRowOf() is left for files further away.
    // This relies on itemAt() returning null for a row outside the list.
    for (int row : { current, current - 1, current + 1 }) {
        const ItemData *item = current >= 0 ? files->itemAt(row) : nullptr;
        if (!item || item->filePath() != filename)
            continue;
        const QPersistentModelIndex index = files->index(row);
        // On the current row, other selected rows are kept. A neighbour replaces them and, as in
        // setCurrentRow(), is selected after the slots have run.
        setCurrentIndex(index, row == current ? Select | Current : Clear | Current);
        if (row != current)
            select(index, Select);
        return true;
    }

    const int row = files->ensureRowOf(filename);
    if (row >= 0)
        setCurrentRow(row);
    return row >= 0;
}

QModelIndexList ItemSelectionModel::selectedRows() const
{
    QModelIndexList indexes;
    for (int row : selectedRowNumbers(this))
        indexes.append(model()->index(row, 0));
    return indexes;
}

int ItemSelectionModel::currentRow() const
{
    return currentIndex().row();
}

ItemData *ItemSelectionModel::currentItem() const
{
    return ItemModel::itemOf(currentIndex());
}

QString ItemSelectionModel::currentFilePath() const
{
    const ItemData *item = currentItem();
    return item ? item->filePath() : QString();
}

int ItemSelectionModel::randomRow()
{
    // Must be above 0 for the modulo; getNext() has ruled out an empty list before it calls this.
    const quint32 count = rowCount();
    int row = randomNumber() % count;
    // Draws again while the current row comes up, unless it is the sole row. The limit on tries
    // makes sure that this ends.
    for (int tries = 0; tries < 100 && count > 1 && row == currentRow(); ++tries)
        row = randomNumber() % count;
    return row;
}

ItemData *ItemSelectionModel::getNext(int type, quint32 filter, bool wrap)
{
    platform::trace("getNext => %d \n", type);
    const int count = rowCount();
    // The current file is returned without asking the filter.
    if (type == CurrentFile)
        return currentItem();
    if (count == 0 || type < FirstFile || type > RandomFile)
        return nullptr;

    const int step = type == LastFile || type == PreviousFile ? -1 : 1;
    // Without a current row this gives 0 going forward and -2 going back, which wrap turns into
    // the last row.
    int row = currentRow() + step;
    if (type == FirstFile || type == LastFile)
        row = type == FirstFile ? 0 : count - 1;
    else if (type == RandomFile)
        row = randomRow();

    ItemData *found = nullptr;
    // Visits at most count rows. With 5 rows and wrap, PreviousFile from row 0 tries 4, 3, 2, 1
    // and then 0, so the current file itself is found when no other passes. Without wrap, a null
    // item past either end stops the search.
    for (int visited = 0; visited < count && !found; ++visited, row += step) {
        if (wrap && (row < 0 || row >= count))
            row = row < 0 ? count - 1 : 0;
        ItemData *item = itemModel()->itemAt(row);
        if (!item)
            break;
        // A file whose flags are documentType and nothing else also needs Ghostscript, or it is
        // stepped over.
        if (item->passesFilter(filter, false)
            && (item->fileTypeFlags() != documentType || ZOV::isGhostscriptAvailable()))
            found = item;
    }
    platform::trace(" ==> %p \n", static_cast<void *>(found));
    return found;
}

#include "moc_itemselectionmodel.cpp"
