/*
 * Turns what a view has selected or tagged into the group of items that a command works on.
 * select() lets chooseGroup() settle on one of the two groups, drops the rows that the flags
 * exclude and wraps the rest in a selection. filePaths(), rows() and items() take that selection
 * through collect(), and differ in what they read from an entry. Nothing is remembered between
 * calls, so two calls in a row may give different answers, and may ask the user twice.
 */
#include "items/model/selectionsource.h"

#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/sidefile.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/operations/markwriter.h"

#include <QMessageBox>
#include <QPushButton>

static bool counts(const ItemData *item, bool withFolders)
{
    return item && !item->isParentEntry() && (withFolders || !item->isDir());
}

// The rows come in ascending order. hasTaggedGroup() compares this list as a whole with the
// selected rows.
static QVector<int> taggedRows(const ItemModel *model)
{
    QVector<int> rows;
    for (int row = 0; row < model->rowCount(); ++row) {
        if (model->itemAt(row)->isTagged() && !model->itemAt(row)->isParentEntry())
            rows.append(row);
    }
    return rows;
}

// Extras stay when nothing else is there.
static void removeExtras(QVector<int> &rows, const ItemModel *model, int flags)
{
    // The partition is stable, so the rows that stay keep their order.
    const auto firstExtra = std::stable_partition(rows.begin(), rows.end(), [=](int row) {
        const ItemData *item = model->itemAt(row);
        const QString name = item->fileName();
        if (item->isDir())
            return true;
        if (flags & SelectionSource::WithoutBackups && isBackup(name))
            return false;
        // A file with the name of a companion still stays when ensureInfo() holds for it.
        return !(flags & SelectionSource::WithoutSidecars) || item->ensureInfo() || !accompaniesPictures(name);
    });
    // With rows 3, 4 and 5 and an extra in row 4, rows 3 and 5 stay. If all three are extras,
    // firstExtra equals begin() and all three stay.
    if (firstExtra != rows.begin())
        rows.erase(firstExtra, rows.end());
}

template <typename List, typename Read>
static List collect(const ItemSelection &selection, Read read)
{
    List list;
    list.reserve(selection.count());
    for (const ItemSelection::Item &entry : selection) {
        // A companion passes even without an item. Folders are let through here because select()
        // has already decided about them.
        if (entry.companion || counts(entry.itemData(), true))
            read(list, entry);
    }
    return list;
}

ItemModel *SelectionSource::model() const
{
    return source ? qobject_cast<ItemModel *>(source->model()) : nullptr;
}

SelectionSource::Group SelectionSource::chooseGroup(int flags) const
{
    // When the tagged rows are none, or just the selected ones, the selection is the answer, even
    // if it is empty.
    if (!(flags & Tagged) || !hasTaggedGroup())
        return SelectedGroup;
    // A selection of nothing but folders doesn't compete with the tagged files unless WithFolders
    // is set.
    if (!(flags & Selected) || !hasSelectedFiles(flags & WithFolders))
        return TaggedGroup;

    QMessageBox box;
    box.setText(tr("Please select which group to use"));
    const QAbstractButton *selected = box.addButton(tr("&Selected files"), QMessageBox::AcceptRole);
    const QAbstractButton *tagged = box.addButton(tr("&Tagged files"), QMessageBox::AcceptRole);
    box.addButton(QMessageBox::Cancel);
    box.exec();
    return box.clickedButton() == selected ? SelectedGroup : box.clickedButton() == tagged ? TaggedGroup : NoGroup;
}

ItemSelection SelectionSource::select(int flags, bool persistent) const
{
    ItemSelection selection;
    // The message box of chooseGroup() runs an event loop, in which the model may be deleted. The
    // pointer is null then, hence the second look at it below.
    const QPointer<ItemModel> files = model();
    const Group group = files ? chooseGroup(flags) : NoGroup;
    if (group == NoGroup || !files)
        return selection;

    selection.setModel(files);
    selection.setSelectionModel(source);
    QVector<int> rows = group == TaggedGroup ? taggedRows(files) : selectedRowNumbers(source);
    if (flags & ToChange)
        removeExtras(rows, files, flags);
    for (int row : qAsConst(rows)) {
        // Tagged folders count even without WithFolders, selected ones need the flag.
        if (!counts(files->itemAt(row), group == TaggedGroup || (flags & WithFolders)))
            continue;
        const QModelIndex index = files->index(row);
        selection.append(persistent ? ItemSelection::Item(QPersistentModelIndex(index)) : ItemSelection::Item(index));
    }
    // These are added last, so removeExtras() doesn't take them out again.
    if (flags & WithCompanions)
        files->addCompanions(selection, persistent);
    return selection;
}

QStringList SelectionSource::filePaths(int flags) const
{
    return collect<QStringList>(selectionAsk(flags), [](auto &list, auto &entry) { list.append(entry.filePath()); });
}

QStringList SelectionSource::openWithFiles(int flags) const
{
    MarkWriter::instance()->finish(); // others are about to read them
    return selectionAsk(flags).localFilePaths();
}

QVector<int> SelectionSource::rows(int flags) const
{
    return collect<QVector<int>>(selectionAsk(flags), [](auto &list, auto &entry) {
        // Entries without a row in the model are skipped, so this list can be shorter than that of
        // filePaths().
        if (entry.row() >= 0)
            list.append(entry.row());
    });
}

QList<ItemData *> SelectionSource::items(int flags) const
{
    return collect<QList<ItemData *>>(selectionAsk(flags), [](auto &list, auto &entry) {
        if (ItemData *item = entry.itemData())
            list.append(item);
    });
}

bool SelectionSource::hasSelectedFiles(bool withFolders) const
{
    const ItemModel *files = model();
    const QVector<int> rows = files ? selectedRowNumbers(source) : QVector<int>();
    return std::any_of(rows.begin(), rows.end(), [&](int row) { return counts(files->itemAt(row), withFolders); });
}

bool SelectionSource::hasTaggedGroup() const
{
    const QVector<int> tagged = model() ? taggedRows(model()) : QVector<int>();
    // If rows 2 and 5 are both the tagged and the selected ones, there is no second group to ask
    // about.
    return !tagged.isEmpty() && tagged != selectedRowNumbers(source);
}
