/*
 * Turns selections and clicks in the favourites tree into pathSelected, and edits the tree through
 * the shared BookmarksModel. A selected entry is announced only after its folder was found on the
 * disk; for a missing one the user is offered its removal. The context menu remembers its entry in
 * contextEntry, on which the menu's slots work later. Two flags, removing and pressKeptSelection,
 * tell real wishes to open an entry from side effects of the selection.
 */
#include "views/folders/favoritesview.h"

#include "platform/lastslash.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/bookmarksmodel.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"
#include "widgets/themedmenu.h"

#include <QFileDialog>
#include <QHeaderView>

// Folders listed from the disk below a favourite are not entries of the user's own, so they get
// neither the context menu nor deletion by key.
static bool isOwnEntry(const QModelIndex &index)
{
    return index.isValid() && index.data(BookmarksModel::TypeRole) != BookmarkNode::DiskFolder;
}

FavoritesView::FavoritesView(BookmarksManager *manager, QWidget *parent)
    : QTreeView(parent)
    , favorites(manager->bookmarksModel())
{
    setUniformRowHeights(true);
    setDragDropMode(InternalMove);
    setHeaderHidden(true);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    // Without stretching, the column may grow wider than the view, which then scrolls sideways to
    // long or deeply nested names.
    header()->setStretchLastSection(false);

    // Connected before the view's own handlers, which move the selection to a neighbour of a row that goes:
    // that is no wish to open the neighbour.
    connect(favorites, &BookmarksModel::rowsAboutToBeRemoved, this, [this] { removing = true; });
    connect(favorites, &BookmarksModel::rowsRemoved, this, [this] { removing = false; });
    setModel(favorites);
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, &FavoritesView::onSelectionChanged);
    connect(this, &QTreeView::clicked, this, &FavoritesView::onClicked);
}

void FavoritesView::onSelectionChanged()
{
    pressKeptSelection = false;
    // Removing an entry moves the selection and calls this method again from within; that inner
    // call finds removing set and leaves. Once the removal is done, the loop goes on with whatever
    // is selected by then, and ends at an entry without a path, an existing folder, no answer from
    // the disk or a refusal.
    while (!removing) {
        const QPersistentModelIndex entry = selectionModel()->selectedIndexes().value(0);
        const QString path = entry.data(BookmarksModel::UrlRole).toString();
        if (path.isEmpty())
            return;
        const auto folder = askForFacts(path);
        if (!folder)
            return;
        if (folder->exists) {
            emit pathSelected(path);
            return;
        }
        if (!BookmarksManager::confirmDeletion(this, entry.data().toString()))
            return;
        removeEntry(entry);
    }
}

void FavoritesView::onClicked()
{
    // Still set only if the press changed no selection, that is, on a click on the entry already
    // selected. This opens it again, while a newly selected entry is not opened twice.
    if (pressKeptSelection)
        onSelectionChanged();
}

void FavoritesView::removeEntry(const QModelIndex &entry)
{
    if (entry.isValid())
        favorites->removeRow(entry.row(), entry.parent());
}

void FavoritesView::removeOne()
{
    removeEntry(contextEntry);
}

void FavoritesView::removeAll()
{
    favorites->removeRows(0, favorites->rowCount(rootIndex()), rootIndex());
}

void FavoritesView::rename()
{
    if (contextEntry.isValid())
        edit(contextEntry);
}

void FavoritesView::addSubFolder()
{
    // A bookmark cannot take the new folder, so it goes into the bookmark's parent, right behind
    // it: for a bookmark in row 2, row 3. In any other entry it is appended as a child.
    const bool besideEntry = contextEntry.data(BookmarksModel::TypeRole) == BookmarkNode::Bookmark;
    const QModelIndex folder = besideEntry ? contextEntry.parent() : QModelIndex(contextEntry);
    const QModelIndex added = favorites->addFolder(folder, tr("New Folder"), besideEntry ? contextEntry.row() + 1 : -1);
    expand(folder);
    edit(added);
}

void FavoritesView::onEditPath()
{
    // The file dialog runs an event loop in which this view may be destroyed; members may be
    // touched afterwards only if it is still there.
    const QPointer<FavoritesView> alive = this;
    const QString folder = QFileDialog::getExistingDirectory(
        this, QString(), answeringPlace(contextEntry.data(BookmarksModel::UrlRole).toString()));
    if (alive && !folder.isEmpty())
        favorites->setData(contextEntry, platform::withLastSlash(folder), BookmarksModel::UrlRole);
}

bool FavoritesView::event(QEvent *event)
{
    // Else the window would take the key to delete files.
    if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Delete) {
        // Accepting the override makes Qt deliver Delete as an ordinary key press, which
        // keyPressEvent handles.
        event->accept();
        return true;
    }
    return QTreeView::event(event);
}

void FavoritesView::mousePressEvent(QMouseEvent *event)
{
    // The context menu is about an entry without opening it.
    if (event->button() == Qt::RightButton)
        return;
    // Must come before the base call, which may change the selection and so clear the flag through
    // onSelectionChanged.
    pressKeptSelection = true;
    QTreeView::mousePressEvent(event);
}

void FavoritesView::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Delete)
        return QTreeView::keyPressEvent(event);
    const QPointer<FavoritesView> alive = this;
    const QPersistentModelIndex entry = currentIndex();
    const QString text = tr("Do you want to delete the favorite \"%1\"?").arg(entry.data().toString());
    // The kind is checked first, so that no question appears for a disk folder or without a
    // current entry. The view's survival is checked last, after the question has been answered.
    if (isOwnEntry(entry) && confirmWarning(this, tr("Favorites"), text, QMessageBox::Yes) && alive)
        removeEntry(entry);
}

void FavoritesView::contextMenuEvent(QContextMenuEvent *event)
{
    const QModelIndex entry = indexAt(event->pos());
    if (!isOwnEntry(entry))
        return;
    contextEntry = entry;
    // NoUpdate moves only the current index. Selecting the entry would open it.
    selectionModel()->setCurrentIndex(entry, QItemSelectionModel::NoUpdate);

    auto *menu = new ThemedMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("Remove"), this, &FavoritesView::removeOne);
    menu->addAction(tr("Rename"), this, &FavoritesView::rename);
    menu->addSeparator();
    menu->addAction(tr("New subfolder"), this, &FavoritesView::addSubFolder);
    if (!entry.data(BookmarksModel::UrlRole).toString().isEmpty()) {
        menu->addSeparator();
        menu->addAction(tr("Edit pathname..."), this, &FavoritesView::onEditPath);
    }
    menu->popup(event->globalPos());
}

#include "moc_favoritesview.cpp"
