/*
 * Shows the folder tree and keeps it in step with the folder that the window lists. A row selected
 * by the user leads through onSelectionChanged() to the changeFolder signal; a path from outside
 * goes through setPathname() into wantedPath, and goToWantedPath() marks its row without a signal.
 * A wanted path waits while the view is hidden, a menu is open or the model is still reading. A
 * context menu borrows the current row: inMenu and currentBeforeMenu hold until returnFromMenu(),
 * which runs after the menu or, if that opened an editor, when the editor closes.
 */
#include "views/folders/myfolderview.h"

#include "core/appsettings.h"
#include "core/pathparts.h"
#include "items/model/itemmodel.h"
#include "platform/fileaddress.h"
#include "platform/lastslash.h"
#include "views/filelist/itemviewparts.h"
#include "views/files/deletequestion.h"
#include "views/files/dropitems.h"
#include "views/files/filenamevalidator.h"
#include "views/folders/dlgrenamefile.h"
#include "views/folders/mydirmodel.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QDrag>
#include <QHeaderView>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QStandardPaths>

// Milliseconds that a drag has to rest on a row before the row is expanded.
static const int expandDelay = 1000;

MyFolderView::MyFolderView(QWidget *parent)
    : QTreeView(parent)
    , folders(new MyDirModel(this))
{
    setModel(folders);
    setUniformRowHeights(true);
    setRootIsDecorated(false);
    setHeaderHidden(true);
    setAccessibleName(tr("Folders"));
    setAnimated(false); // as a desktop's style may want: while a folder opens, scrollTo() opens none below it
    setIndentation(14);
    header()->setStretchLastSection(false);
    header()->setResizeContentsPrecision(0); // the visible rows only
    setEditTriggers(SelectedClicked | EditKeyPressed);
    setDragDropMode(DragDrop);

    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, &MyFolderView::onSelectionChanged);
    connect(folders, &MyDirModel::childrenRead, this, &MyFolderView::goToWantedPath);
    connect(this, &MyFolderView::changeFolder, this, [this](const QString &path) { listedPath = path; });
    // Queued, so that the notice opens only after the model's call that failed has returned.
    connect(
        folders, &MyDirModel::folderRenameFailed, this, [this] { warn(tr("The folder could not be renamed.")); },
        Qt::QueuedConnection);
    // The top folder's row has no expander that would open it again.
    connect(this, &QTreeView::collapsed, this, [this](const QModelIndex &index) {
        if (isTop(index))
            QTimer::singleShot(0, this, &MyFolderView::expandRoot);
    });
    // A view keeps its expanders until it is laid out anew.
    connect(folders, &MyDirModel::dataChanged, this, [this](const auto &, const auto &, const QVector<int> &roles) {
        if (roles.contains(Qt::DecorationRole))
            scheduleDelayedItemsLayout();
    });
    expandTimer.setSingleShot(true);
    connect(&expandTimer, &QTimer::timeout, this, [this] { expand(hoverIndex); });
    visibleRowsTimer.setSingleShot(true);
    connect(&visibleRowsTimer, &QTimer::timeout, this, &MyFolderView::checkVisibleFolders);
    connect(verticalScrollBar(), &QScrollBar::valueChanged, &visibleRowsTimer, qOverload<>(&QTimer::start));
}

QString MyFolderView::currentPathname() const
{
    return isTop(currentIndex()) ? desktopPath : folders->pathname(currentIndex());
}

bool MyFolderView::isTop(const QModelIndex &index) const
{
    return index.isValid() && !index.parent().isValid();
}

void MyFolderView::setPathname(const QString &pathname)
{
    listedPath = pathname;
    // Paths that start with a colon are not looked for in the tree; the marked row then stays
    // where it is.
    wantedPath = pathname.startsWith(':') ? QString() : pathname;
    goToWantedPath();
}

void MyFolderView::goToWantedPath()
{
    if (wantedPath.isEmpty() || !isVisible() || inMenu)
        return;
    // Taken out before the search, so that a path which isn't found is given up. Only one that is
    // still pending is put back, for childrenRead to try again.
    const QString path = std::exchange(wantedPath, {});
    if (QDir::cleanPath(path) == QDir::cleanPath(currentPathname()))
        return;
    expandRoot();
    if (path.startsWith("//") && !AppSettings::instance()->expandUNC)
        return;

    bool pending = false;
    const QModelIndex index = folders->indexForPathname(path, &pending);
    if (pending)
        wantedPath = path;
    if (!index.isValid())
        return;
    // Measured before the row becomes current, since that may already scroll to it. A row that was
    // in sight moves as little as possible; one that wasn't lands in the middle.
    const bool onScreen = viewport()->rect().intersects(visualRect(index));
    setAutoScroll(true);
    makeCurrentSilently(index);
    scrollTo(index, onScreen ? EnsureVisible : PositionAtCenter);
}

// A tree scrolls sideways by whole columns, which would cut the names of a folder that was out of sight.
void MyFolderView::scrollTo(const QModelIndex &index, ScrollHint hint)
{
    QTreeView::scrollTo(index, hint);
    horizontalScrollBar()->setValue(0);
    const int left = visualRect(index).left(), right = left + sizeHintForIndex(index).width();
    // The name's end is brought into view, but its beginning has priority. With left 84, an
    // indentation of 14 and a viewport of 200, a name 150 wide ends at 234 and scrolls to 34; one
    // 300 wide would need 184 and is held at 70. The bar was set to 0 above because visualRect()
    // counts from the scrolled position.
    horizontalScrollBar()->setValue(qBound(0, right - viewport()->width(), qMax(0, left - indentation())));
}

// A pane that gets lower doesn't lose sight of the current folder.
void MyFolderView::resizeEvent(QResizeEvent *event)
{
    const QRect row = visualRect(currentIndex());
    QTreeView::resizeEvent(event);
    // Only for a row that was above the lower edge before: at 180 to 199 it is followed when the
    // height drops from 300 to 190, while a row already scrolled out below stays out.
    if (row.isValid() && row.top() < event->oldSize().height() && row.bottom() >= event->size().height())
        scrollTo(currentIndex());
}

void MyFolderView::makeCurrentSilently(const QModelIndex &index)
{
    // While `silent` is set, onSelectionChanged() emits nothing, so the window doesn't change its
    // folder. The guard puts back the former value, whichever way the function is left.
    const QScopedValueRollback<bool> guard(silent, true);
    selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect);
}

void MyFolderView::showEvent(QShowEvent *event)
{
    QTreeView::showEvent(event);
    expandRoot();
    // Later, so that the files are on screen first.
    QTimer::singleShot(0, this, &MyFolderView::goToWantedPath);
}

void MyFolderView::expandRoot()
{
    if (isVisible())
        expand(folders->index(0));
}

void MyFolderView::setShowHiddenFolder(bool f)
{
    folders->setShowHidden(f);
}

void MyFolderView::checkCurrentFolder()
{
    folders->checkSubFolder(currentIndex());
}

void MyFolderView::checkDrives()
{
    folders->checkDrives();
}

void MyFolderView::onSelectionChanged(const QItemSelection &selected)
{
    if (silent || selected.isEmpty())
        return;
    // The user's own choice outranks a path that is still waiting for a listing.
    wantedPath.clear();
    const QModelIndex index = selected.first().topLeft();
    folders->refreshDecoration(index);
    if (isTop(index)) {
        const QString path = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
        const auto isFolder = [path] { return QFileInfo(path).isDir(); };
        // No answer in time counts as no folder, and the top row then stands for an empty path.
        // currentPathname() gives out this stored value without asking the disk again.
        desktopPath = askDiskBriefly(isFolder).value_or(false) ? platform::withLastSlash(path) : QString();
    }
    emit changeFolder(isTop(index) ? desktopPath : folders->pathname(index));
}

// When the current folder goes, the one above takes its place.
void MyFolderView::rowsAboutToBeRemoved(const QModelIndex &parent, int start, int end)
{
    // Climbs to the ancestor that is a direct child of `parent` and compares its row, so a folder
    // deep below a removed one counts as well. If there is no such ancestor the index ends up
    // invalid, with row -1, and is never in the range.
    const auto isLeaving = [&](QModelIndex index) {
        while (index.isValid() && index.parent() != parent)
            index = index.parent();
        return index.row() >= start && index.row() <= end;
    };
    if (inMenu && isLeaving(currentBeforeMenu))
        currentBeforeMenu = QPersistentModelIndex();
    if (isLeaving(currentIndex())) {
        makeCurrentSilently(parent);
        if (!inMenu) {
            // Told only after the removal is finished, and not at all if a wanted path has come up
            // by then. During a menu returnFromMenu() does the telling instead.
            QTimer::singleShot(0, this, [this] {
                if (wantedPath.isEmpty())
                    emit changeFolder(currentPathname());
            });
        }
    }
    QTreeView::rowsAboutToBeRemoved(parent, start, end);
}

// Qt would put the old name back into an open editor.
void MyFolderView::dataChanged(const QModelIndex &topLeft, const QModelIndex &bottomRight, const QVector<int> &roles)
{
    if (indexWidget(topLeft) && !roles.contains(Qt::DisplayRole))
        scheduleDelayedItemsLayout();
    else
        QTreeView::dataChanged(topLeft, bottomRight, roles);
}

void MyFolderView::updateGeometries()
{
    QTreeView::updateGeometries();
    visibleRowsTimer.start();
}

void MyFolderView::checkVisibleFolders()
{
    if (!isVisible())
        return;
    QModelIndexList unchecked;
    for (QModelIndex index = indexAt({ 0, 0 }); index.isValid() && visualRect(index).top() < viewport()->height();
         index = indexBelow(index)) {
        if (!folders->isChecked(index))
            unchecked.append(index);
    }
    folders->checkChildren(unchecked);

    // Never narrower for the rows that are left: the scroll bar would come and go.
    const int needed = sizeHintForColumn(0), room = viewport()->width();
    const bool scrolls = horizontalScrollBar()->isVisible() && needed > room - verticalScrollBar()->width();
    // With a room of 200 and no scroll bar, names 170 wide give a column of 200. With the bar
    // shown, a column of 260 and a vertical bar of 10, names of 195 still exceed 190 and the
    // column stays at 260; names of 170 don't, and it falls back to 200.
    setColumnWidth(0, qMax(needed, scrolls ? qMax(columnWidth(0), room) : room));
}

void MyFolderView::mousePressEvent(QMouseEvent *event)
{
    if (isExtraButton(event->button())) {
        emit extraButtonClicked(event->button());
        return;
    }
    // Otherwise the view would scroll to the clicked row as it becomes current, and the tree would
    // move under the mouse.
    setAutoScroll(false);
    if (event->button() == Qt::RightButton)
        return;
    // While the window shows something else, a click on the marked folder is a wish to go there, not to rename it.
    const bool listIsElsewhere = QDir::cleanPath(listedPath) != QDir::cleanPath(currentPathname());
    // The row is current already, so pressing it would select nothing new. Once the selection is
    // cleared, the press selects it again and onSelectionChanged() emits changeFolder; the click
    // also no longer counts as one on a selected row, which would start a rename.
    if (listIsElsewhere && indexAt(event->pos()) == currentIndex() && visualRect(currentIndex()).contains(event->pos()))
        clearSelection();
    QTreeView::mousePressEvent(event);
}

void MyFolderView::mouseReleaseEvent(QMouseEvent *event)
{
    if (!isExtraButton(event->button()) && event->button() != Qt::RightButton)
        QTreeView::mouseReleaseEvent(event);
}

void MyFolderView::keyPressEvent(QKeyEvent *event)
{
    setAutoScroll(true);
    QTreeView::keyPressEvent(event);
}

void MyFolderView::contextMenuEvent(QContextMenuEvent *event)
{
    // Whatever handles contextMenu may delete this view before the signal returns.
    const QPointer<MyFolderView> alive = this;
    const QModelIndex index = event->reason() == QContextMenuEvent::Mouse ? indexAt(event->pos()) : currentIndex();
    currentBeforeMenu = currentIndex();
    inMenu = true;
    // The row under the mouse becomes current, so that renameCurrent() and deleteCurrent() act on
    // it while the window stays in its folder.
    makeCurrentSilently(index);
    emit contextMenu(event->globalPos(), index);
    // Making another row current would close an editor that the menu has opened.
    if (alive && state() != EditingState)
        returnFromMenu();
}

void MyFolderView::closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint)
{
    // The hint is dropped, because it could make the view open an editor on the next row.
    QTreeView::closeEditor(editor, QAbstractItemDelegate::NoHint);
    returnFromMenu();
}

void MyFolderView::returnFromMenu()
{
    // Editors opened without a menu end here too, and have nothing to restore.
    if (!std::exchange(inMenu, false))
        return;
    if (currentBeforeMenu.isValid())
        makeCurrentSilently(currentBeforeMenu);
    else if (currentIndex().isValid() && wantedPath.isEmpty())
        emit changeFolder(currentPathname());
    goToWantedPath();
}

bool MyFolderView::edit(const QModelIndex &index, EditTrigger trigger, QEvent *event)
{
    renameDelay.stop();
    const EditTrigger previous = std::exchange(lastTrigger, trigger);
    // The one-argument edit() passes AllEditTriggers, so a call from code gets the editor in the
    // row even when renameDialog is set.
    const bool byUser = trigger != AllEditTriggers && (editTriggers() & trigger);
    if (byUser && folders->canRename(index) && AppSettings::instance()->renameDialog) {
        if (trigger != SelectedClicked)
            return renameWithDialog(index);
        // A click on the selected row waits for the double-click interval, as a second click may
        // follow; that one calls edit() again, which stops the delay. The release that ends a
        // double click comes with `previous` at DoubleClicked and must not start it anew.
        if (previous != DoubleClicked)
            renameDelay.start(QApplication::doubleClickInterval(), this);
        return previous != DoubleClicked;
    }
    if (!QTreeView::edit(index, trigger, event))
        return false;
    if (auto *field = qobject_cast<QLineEdit *>(indexWidget(index)); field && !field->validator())
        field->setValidator(new FilenameValidator(true, folders->pathname(index.parent()), field));
    return true;
}

void MyFolderView::timerEvent(QTimerEvent *event)
{
    QTreeView::timerEvent(event);
    if (event->timerId() == renameDelay.timerId()) {
        // This timer repeats until stopped, and the dialog's own event loop would let it fire
        // again.
        renameDelay.stop();
        renameWithDialog(currentIndex());
    }
}

bool MyFolderView::renameWithDialog(const QModelIndex &index)
{
    if (!folders->canRename(index))
        return false;
    // The folder may vanish from the tree while the dialog is open; a plain index would then point
    // to a wrong row.
    const QPersistentModelIndex folder = index;
    const QString name = DlgRenameFile::askNewName(this, folders->folderName(index), true);
    return !name.isEmpty() && folder.isValid() && folders->setData(folder, name);
}

void MyFolderView::renameCurrent()
{
    if (AppSettings::instance()->renameDialog)
        renameWithDialog(currentIndex());
    else if (folders->canRename(currentIndex()))
        edit(currentIndex());
}

void MyFolderView::deleteCurrent()
{
    deleteFolder(currentIndex());
}

void MyFolderView::deleteFolder(const QPersistentModelIndex &folder)
{
    if (!folders->canDelete(folder))
        return;
    const auto path = ItemSelection::fromPaths({ folders->pathname(folder) });
    if (!DeleteQuestion(path, true).ask(this))
        return;
    if (folder.isValid() && !folders->deleteFolder(folder))
        warn(tr("The folder could not be moved to the trash."));
}

void MyFolderView::warn(const QString &text)
{
    showNotice(this, tr("Error"), text);
}

QModelIndex MyFolderView::newFolderAt(const QModelIndex &parent)
{
    if (!folders->isFileSystem(parent))
        return {};
    const QPersistentModelIndex created = folders->createFolder(parent);
    if (created.isValid()) {
        // The row has to be open and in sight before edit() can place an editor on it.
        expand(created.parent());
        scrollTo(created);
        edit(created);
    } else {
        warn(tr("The folder could not be created."));
    }
    return created;
}

// Qt's own would also try to remove the row after a move; the watcher sees to that.
void MyFolderView::startDrag(Qt::DropActions supportedActions)
{
    if (!folders->canMove(currentIndex()))
        return;
    auto *drag = new QDrag(this);
    drag->setMimeData(folders->mimeData({ currentIndex() }));
    drag->exec(supportedActions, Qt::CopyAction);
}

void MyFolderView::dragEnterEvent(QDragEnterEvent *event)
{
    setAutoScroll(true);
    // Forgotten, so that a new drag is judged afresh even if it enters at the row where the last
    // one ended.
    hoverIndex = QPersistentModelIndex();
    QTreeView::dragEnterEvent(event);
}

void MyFolderView::dragLeaveEvent(QDragLeaveEvent *event)
{
    setAutoScroll(false);
    expandTimer.stop();
    QTreeView::dragLeaveEvent(event);
}

// Not into the folder that a file is in already, nor a folder into itself.
static bool canGoInto(const QList<QUrl> &urls, const QString &folder)
{
    // One unfit address refuses the whole lot. The slash after `path` keeps names apart: "/a/b"
    // can't go into "/a/b/" or "/a/b/c/", but it can go into "/a/bc/".
    return !urls.isEmpty() && !folder.isEmpty() && std::none_of(urls.begin(), urls.end(), [&](const QUrl &url) {
        const QString path = QDir::cleanPath(platform::pathOfAddress(url));
        return url.isLocalFile() && (folderOfPath(path) == folder || folder.startsWith(path + '/'));
    });
}

void MyFolderView::dragMoveEvent(QDragMoveEvent *event)
{
    const QModelIndex index = indexAt(event->pos());
    // Move events come in a stream, so addresses and volumes are compared only when the row
    // changes. The timer starts over with each new row.
    if (index != hoverIndex) {
        hoverIndex = index;
        const QList<QUrl> urls = event->mimeData()->urls();
        hoverTakesDrop = canGoInto(urls, folders->pathname(index));
        hoverOnSameVolume = hoverTakesDrop && areOnVolumeOf(urls, folders->pathname(index));
        expandTimer.start(expandDelay);
    }
    QTreeView::dragMoveEvent(event);
    // Worked out at every event, since the key can be pressed or let go over the same row. Within
    // one volume a drop moves unless Ctrl alone is held; elsewhere the proposed action stands.
    dropAsMove = hoverOnSameVolume && event->keyboardModifiers() != Qt::ControlModifier
        && (event->possibleActions() & Qt::MoveAction);
    event->setDropAction(dropAsMove ? Qt::MoveAction : event->proposedAction());
    // After the base class, which accepts or ignores the event by its own rules.
    event->setAccepted(index.isValid() && hoverTakesDrop);
}

void MyFolderView::dropEvent(QDropEvent *event)
{
    // A drop brings no leave event, so one is made up to stop the expand timer and the scrolling.
    QDragLeaveEvent leave;
    dragLeaveEvent(&leave);
    const QPersistentModelIndex target = indexAt(event->pos());
    const QString folder = folders->pathname(target);
    if (canGoInto(event->mimeData()->urls(), folder)) {
        const auto *source = qobject_cast<QAbstractItemView *>(event->source());
        ItemModel *sourceModel = source ? qobject_cast<ItemModel *>(source->model()) : nullptr;
        const bool move = dropAsMove || event->dropAction() == Qt::MoveAction;
        const ItemSelection dropped(sourceModel, event->mimeData(), sourceModel);
        if (!move || mayMoveFolders(this, dropped, folder))
            dropItemsIntoFolder(this, dropped, folder, move ? DropMoves : DropCopies);
        // The target is a persistent index because rows may come and go while the drop is carried
        // out, perhaps with questions to the user.
        if (target.isValid())
            folders->checkSubFolder(target);
    }
    finishDrop(event);
}

#include "moc_myfolderview.cpp"
