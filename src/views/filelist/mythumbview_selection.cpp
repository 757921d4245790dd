// The selection of a MyThumbView, and what it reports of it.
#include "views/filelist/mythumbview.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/sidefile.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "views/filelist/itemheaders.h"
#include "views/filelist/mythumblistview.h"
#include "widgets/opendialogs.h"

template <class Predicate>
static QVector<int> selectedRowsExcept(const ItemSelectionModel *selection, Predicate isLeftOut)
{
    QVector<int> rows = selectedRowNumbers(selection);
    const auto leftOut = [&, files = selection->itemModel()](int row) {
        const ItemData *item = files->itemAt(row);
        return !item || item->isParentEntry() || isLeftOut(item);
    };
    rows.erase(std::remove_if(rows.begin(), rows.end(), leftOut), rows.end());
    return rows;
}

QVector<int> MyThumbView::selectedFileRows() const
{
    return selectedRowsExcept(selection, [](const ItemData *item) { return item->isDir(); });
}

QVector<int> MyThumbView::selectedItemRows() const
{
    return selectedRowsExcept(selection, [](const ItemData *) { return false; });
}

QStringList MyThumbView::selectedItemPaths() const
{
    QStringList paths;
    for (int row : selectedItemRows())
        paths.append(files->itemAt(row)->filePath());
    return paths;
}

QString MyThumbView::currentFilename() const
{
    return selection->currentFilePath();
}

ItemData *MyThumbView::singleSelectedItem() const
{
    const QVector<int> rows = selectedRowNumbers(selection);
    return rows.size() == 1 ? files->itemAt(rows.first()) : nullptr;
}

quint32 MyThumbView::selectionState() const
{
    QModelIndexList indexes;
    for (int row : selectedItemRows())
        indexes.append(files->index(row));
    return files->selectionCapabilities(indexes);
}

void MyThumbView::previousFile()
{
    selection->previousFile();
}

void MyThumbView::nextFile()
{
    selection->nextFile();
}

void MyThumbView::selectAll()
{
    currentView()->setFocus();
    selection->selectAll(true);
}

void MyThumbView::selectNone()
{
    selection->selectNone();
}

void MyThumbView::invertSelection()
{
    selection->invertSelection();
}

void MyThumbView::selectAllImages()
{
    selection->selectAllImages();
}

void MyThumbView::selectAllFiles()
{
    selection->selectAllFiles();
}

void MyThumbView::selectTagged()
{
    selection->selectTagged();
}

// The row that the preview is to show, or -1.
int MyThumbView::rowToReport(const QItemSelection &added, const QItemSelection &removed) const
{
    const QVector<int> rows = selectedFileRows();
    const QModelIndex current = selection->currentIndex();
    if (current.isValid() && !rows.isEmpty()) {
        const bool selected = std::binary_search(rows.begin(), rows.end(), current.row());
        if (selected && QApplication::mouseButtons() != Qt::LeftButton)
            return current.row();
        if (!selected && !added.isEmpty())
            return rows.last();
        if (removed.contains(current))
            return current.row() < rows.first() ? rows.first() : rows.last();
    }
    return !added.isEmpty() ? added.last().bottom() : rows.isEmpty() ? -1 : rows.last();
}

void MyThumbView::onSelectionChanged(const QItemSelection &added, const QItemSelection &removed)
{
    const int row = rowToReport(added, removed);
    const ItemData *firstAdded = added.isEmpty() ? nullptr : files->itemAt(added.first().top());
    if (!navigating && firstAdded && !firstAdded->isThumbnailLoaded())
        list->onVisualChangedTimer();

    sinceChoice.start();
    const bool held = std::exchange(keyHeld, false);
    if (files->itemAt(row))
        emit itemSelected(row, held && MyThumbSettings::instance()->keyDelayedPrev);
    emit itemInfo(statusLines(row));
    emitSelectionChanged();
}

// A menu, a question, a drag or a name that is being typed is about the files selected when it began.
static bool isSelectionInUse(const QAbstractItemView *view)
{
    return isDialogOrMenuOpen() || QApplication::mouseButtons() || view->isPersistentEditorOpen(view->currentIndex());
}

// Who goes through photos with the keyboard would give the next stars to whatever arrives just then, and who scrolls
// would click on it. One photo was shown, and the next to arrive may be awaited; several were gathered for what comes
// next, however long that takes.
bool MyThumbView::isUserChoosing() const
{
    const int pauseAfterWork = 10000;
    const int count = sinceChoice.isValid() ? selectedItemRows().size() : 0;
    return count > 1 || (count == 1 && isActiveWindow() && !sinceChoice.hasExpired(pauseAfterWork))
        || (sinceScroll.isValid() && !sinceScroll.hasExpired(pauseAfterWork));
}

void MyThumbView::returnTo(const QString &file, const QStringList &selectedBefore)
{
    const int before = selection->currentRow();
    selection->returnTo(file, selectedBefore);
    sinceChoice.start(); // also when it was selected all the time
    // Where several stay selected, nothing has told the preview.
    const int row = selection->currentRow();
    if (row != before && selectedItemRows().size() > 1) {
        emit itemSelected(row, false);
        emit itemInfo(statusLines(row));
    }
}

void MyThumbView::onItemsAdded(int first, int last)
{
    // Whoever refreshes the list wants to see what is new, and to go on with what he has selected.
    if (!AppSettings::instance()->selectNewFiles || !MyThumbSettings::instance()->newFilesAtBottom
        || isSelectionInUse(currentView()) || (files->isFollowingOthers() && isUserChoosing())
        || (refreshing && selection->hasSelection()))
        return;
    // What is written beside a photo is not what the user wants to work on. The sidecar of a rating even comes a moment
    // later, when the next key is already meant for a photo.
    QItemSelection arrived;
    for (int row = first, end = first; row <= last; row = end + 1) {
        const auto isOwn = [this](int row) { return !isSideFile(files->itemAt(row)->fileName()); };
        for (end = row; end <= last && isOwn(end);)
            ++end;
        if (end > row)
            arrived.select(files->index(row), files->index(end - 1));
    }
    if (arrived.isEmpty())
        return;
    const QPersistentModelIndex firstIndex = arrived.first().topLeft(), lastIndex = arrived.last().bottomRight();
    selection->select(arrived, QItemSelectionModel::ClearAndSelect);
    selection->setCurrentIndex(lastIndex, QItemSelectionModel::NoUpdate);
    currentView()->scrollTo(firstIndex);
    sinceChoice.invalidate();
}

// Sorted by what is in them, files get their places once they have been read. Whoever looks at one follows it.
void MyThumbView::onAboutToSort()
{
    const QAbstractItemView *view = currentView();
    followsCurrent
        = selection->hasSelection() && view->viewport()->rect().intersects(view->visualRect(selection->currentIndex()));
}

void MyThumbView::onSorted()
{
    if (std::exchange(followsCurrent, false))
        scrollToCurrent();
}

void MyThumbView::onModelResetted()
{
    emit selectionChanged(0);
    headers->showSortIndicator(currentSort(), files->sortOrder()); // a folder may have an order of its own
    currentView()->scrollToTop();
    sinceScroll.invalidate();
}

void MyThumbView::onUpdateItemInfo()
{
    emit itemInfo(statusLines(rowToReport({}, {})));
}

void MyThumbView::emitSelectionChanged()
{
    emit selectionChanged(selectionState());
}
