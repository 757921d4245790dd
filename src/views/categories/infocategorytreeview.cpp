/*
 * Shows the category tree with check marks for the selected files and offers the menu that changes
 * it. The model narrows the flags and check marks of its base class by two conditions, being
 * locked and having files. The view works on that model directly or hands the larger operations to
 * CategoryManager. Before a merge or a deletion it has the model save its check marks.
 */
#include "views/categories/infocategorytreeview.h"

#include "items/categories/categorymanager.h"

#include <QScopedValueRollback>

InfoCategoryProxyModel::InfoCategoryProxyModel(QObject *parent, const QFont &font, bool locked)
    : CategoryModel(parent, false, font)
    , locked(locked)
{
}

Qt::ItemFlags InfoCategoryProxyModel::flags(const QModelIndex &index) const
{
    Qt::ItemFlags flags = CategoryModel::flags(index);
    flags.setFlag(Qt::ItemIsDragEnabled, isCategory(index));
    // The hidden root takes what is dropped beside the rows, which thus moves to the top level.
    if (nodeFromIndex(index) == root)
        flags |= Qt::ItemIsDropEnabled;
    if (locked)
        flags.setFlag(Qt::ItemIsEditable, false);
    // Without files there is nothing to assign to, yet categories can still be renamed or moved
    // unless the model is locked.
    if (locked || !hasFiles)
        flags.setFlag(Qt::ItemIsUserCheckable, false);
    return flags;
}

QVariant InfoCategoryProxyModel::data(const QModelIndex &index, int role) const
{
    // An invalid value makes the view draw no check box at all, rather than an empty one.
    return role == Qt::CheckStateRole && !hasFiles ? QVariant() : CategoryModel::data(index, role);
}

InfoCategoryTreeView::InfoCategoryTreeView(QWidget *parent)
    : QTreeView(parent)
{
    setDragDropMode(DragDrop);
    setDefaultDropAction(Qt::MoveAction);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(DoubleClicked | EditKeyPressed);
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setAlternatingRowColors(true);
}

CategoryModel *InfoCategoryTreeView::categories() const
{
    // The cast relies on the panel setting nothing but a CategoryModel. Before that the result is
    // null, which the event handlers test.
    return static_cast<CategoryModel *>(model());
}

// With Ctrl a click ticks only the category itself.
void InfoCategoryTreeView::mouseReleaseEvent(QMouseEvent *event)
{
    if (!categories())
        return;
    // The base class toggles the box inside its release handler, so the flag has to be set around
    // that call. Afterwards it gets its former value back.
    const QScopedValueRollback<bool> parents(categories()->checkParents, !(event->modifiers() & Qt::ControlModifier));
    QTreeView::mouseReleaseEvent(event);
}

void InfoCategoryTreeView::contextMenuEvent(QContextMenuEvent *event)
{
    if (!categories())
        return;
    // A menu opened by the keyboard has no row under a pointer, so it takes the current one.
    const QModelIndex clicked = event->reason() == QContextMenuEvent::Mouse ? indexAt(event->pos()) : currentIndex();
    // The menu outlives this function, and rows may move before an action runs. Persistent indexes
    // follow them.
    QList<QPersistentModelIndex> chosen;
    for (const QModelIndex &index : selectedIndexes())
        chosen.append(index);
    // With A and B selected, a click on C acts on C alone. A click beside the rows leaves one
    // invalid index here, so the choice still counts as single.
    if (!chosen.contains(clicked))
        chosen = { clicked };

    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    fillMenu(menu, clicked, chosen);
    menu->popup(event->globalPos());
}

// Beside the rows only "New category" is enabled, which is how the first one comes into an empty tree.
void InfoCategoryTreeView::fillMenu(
    QMenu *menu, const QPersistentModelIndex &clicked, const QList<QPersistentModelIndex> &chosen)
{
    // This helper runs only while the menu is filled and may capture by reference. The actions run
    // later and copy what they need.
    const auto add = [&](const QString &title, bool enabled, const std::function<void()> &run) {
        menu->addAction(title, this, run)->setEnabled(enabled);
    };
    const auto startEditing = [this](const QModelIndex &index) {
        // In a locked tree, or when no row was added, no editor opens.
        if (index.flags() & Qt::ItemIsEditable) {
            scrollTo(index);
            edit(index);
        }
    };
    const auto create
        = [=](const QModelIndex &parent) { startEditing(categories()->addCategory(parent, tr("New Category"))); };
    CategoryManager *manager = CategoryManager::instance();
    const bool single = chosen.size() == 1, isCategory = categories()->isCategory(clicked);

    add(tr("New category"), single, [=] { create({}); });
    add(tr("New subcategory"), single && isCategory, [=] { create(clicked); });
    menu->addSeparator();
    add(tr("Rename"), single && (clicked.flags() & Qt::ItemIsEditable), [=] { startEditing(clicked); });
    add(tr("Move to..."), isCategory, [=] { manager->moveCategories(this, chosen); });
    add(tr("Merge with..."), isCategory, [=] {
        // Merging can remove categories that have just been ticked, so their marks are written
        // first. The signal then lets the panel reload the states.
        categories()->checkAndSave();
        manager->mergeCategories(this, chosen);
        emit assignmentsChanged();
    });
    add(tr("Delete"), single && categories()->isEditableCategory(clicked), [=] { askAndDelete(clicked); });
    menu->addSeparator();
    add(tr("Edit..."), single && isCategory, [=] { manager->editCategory(this, clicked); });
}

void InfoCategoryTreeView::deleteCurrent()
{
    // This goes by the current row, whatever else is selected, and takes the same test as the menu
    // entry.
    if (categories() && categories()->isEditableCategory(currentIndex()))
        askAndDelete(currentIndex());
}

void InfoCategoryTreeView::askAndDelete(const QPersistentModelIndex &index)
{
    categories()->checkAndSave(); // while every ticked category still exists, and for the number of files
    if (CategoryManager::instance()->confirmDeletion(this, tr("Delete category"),
            tr("Are you sure to delete this category?"), { categories()->nodeFromIndex(index)->tagId }))
        categories()->deleteCategory(index);
}

#include "moc_infocategorytreeview.cpp"
