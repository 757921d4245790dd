#include "views/filelist/itemviewparts.h"

#include "core/fileviewsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemmimedata.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/catalogmarks.h"
#include "platform/fileaddress.h"
#include "platform/volumes.h"
#include "views/files/dropitems.h"
#include "views/files/filenamevalidator.h"

#include <QDrag>
#include <private/qabstractitemview_p.h>

bool EditGuard::allows(const QModelIndex &index, QAbstractItemView::EditTrigger trigger, const QEvent *event)
{
    if (trigger == QAbstractItemView::SelectedClicked && index == lastIndex) {
        lastIndex = QPersistentModelIndex();
        return false;
    }
    if (trigger == QAbstractItemView::DoubleClicked)
        lastIndex = index;
    else if (event && event->type() == QEvent::MouseButtonPress)
        lastIndex = QPersistentModelIndex();
    return true;
}

bool isEnterKey(const QKeyEvent *event)
{
    return (event->key() == Qt::Key_Return && event->modifiers() == Qt::NoModifier)
        || (event->key() == Qt::Key_Enter && event->modifiers() == Qt::KeypadModifier);
}

bool selectCurrentFirst(QAbstractItemView *view, const QKeyEvent *event)
{
    const int key = event->key(), row = view->currentIndex().row();
    const bool isMove = (key >= Qt::Key_Left && key <= Qt::Key_Down) || (key == Qt::Key_Home && row == 0);
    if (!isMove || (event->modifiers() & ~Qt::KeypadModifier) || row < 0 || view->selectionModel()->hasSelection())
        return false;
    view->selectionModel()->setCurrentIndex(
        view->currentIndex(), QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    return true;
}

void beginRangeAtSelected(QAbstractItemView *view, const QInputEvent *event)
{
    const QModelIndex current = view->currentIndex();
    if (!(event->modifiers() & Qt::ShiftModifier) || !current.isValid())
        return;
    const QItemSelection selection = view->selectionModel()->selection();
    if (selection.size() == 1 && selection.first().height() == 1 && selection.contains(current))
        static_cast<QAbstractItemViewPrivate *>(QObjectPrivate::get(view))->currentSelectionStartIndex = current;
}

bool isExtraButton(Qt::MouseButtons buttons)
{
    return buttons & (Qt::BackButton | Qt::ForwardButton);
}

const QMouseEvent *asClick(const QEvent *event)
{
    const bool click
        = event && (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease);
    return click ? static_cast<const QMouseEvent *>(event) : nullptr;
}

void prepareNameEditor(QWidget *editor, const QModelIndex &index)
{
    auto *field = qobject_cast<QLineEdit *>(editor);
    if (!field || field->validator())
        return;
    field->setValidator(new FilenameValidator(true, index.data(ItemModel::ItemFolderRole).toString(), field));
    if (const int dot = field->text().lastIndexOf('.'); dot >= 0)
        field->setSelection(0, dot);
}

void dragSelectedFiles(QAbstractItemView *view, Qt::DropActions supportedActions)
{
    const SelectionSource source(view->selectionModel());
    const ItemSelection files = ItemSelection::fromSelection(source, false, CompanionFiles::instance()->useForOther);
    if (files.isEmpty())
        return;
    auto *drag = new QDrag(view);
    drag->setMimeData(source.model()->startDrag(files));
    drag->exec(supportedActions, Qt::CopyAction);
}

QString dropFolderOf(const QModelIndex &index)
{
    const ItemData *item = ItemModel::itemOf(index);
    if (!item || !(index.siblingAtColumn(0).flags() & Qt::ItemIsDropEnabled))
        return {};
    const QString path = item->filePath();
    return path.isEmpty() || path.endsWith('/') ? path : path + '/';
}

bool takesDroppedFiles(const ItemModel *model)
{
    return model->showsFolder() || model->mode() == ItemModel::FileListMode || model->catalogRequest().album() >= 0;
}

// The browser's lists have titles. Their order would be lost, and that of the user's folders with it.
bool keepsOwnOrder(const ItemModel *model)
{
    return model->viewSettings()->allowCustomOrder
        && (model->showsFolder() || (model->mode() == ItemModel::FileListMode && !model->pathname().startsWith(':')));
}

bool wantsCopiesBeside(const QDropEvent *event, const ItemModel *model)
{
    return (event->keyboardModifiers() & Qt::ControlModifier) && model->showsFolder();
}

void dropFiles(QWidget *view, ItemModel *model, const ItemSelection &files, const QString &folder, bool move)
{
    if (!takesDroppedFiles(model))
        return;
    const int album = model->catalogRequest().album();
    const QPointer<ItemModel> alive = model;
    const bool showsFolder = model->showsFolder();
    if (showsFolder && move && !folder.isEmpty() && !(mayMoveFolders(view, files, folder) && alive))
        return;
    model->stopLoading(true);
    if (showsFolder)
        dropItemsIntoFolder(view, files, folder.isEmpty() ? model->pathname() : folder, move ? DropMoves : DropCopies);
    else if (album >= 0)
        addToAlbum(files.filePaths(), album);
    else
        model->addFiles(files.filePaths());
    if (!alive)
        return;
    if (showsFolder || album >= 0)
        model->checkContentOfCurrent();
    model->startLoading();
}

bool areOnVolumeOf(const QList<QUrl> &urls, const QString &folder)
{
    const QString root = platform::volumeRoot(folder);
    QString checked;
    for (const QUrl &url : urls) {
        const QString parent = QFileInfo(QDir::cleanPath(platform::pathOfAddress(url))).path();
        if (!url.isLocalFile() || (parent != checked && platform::volumeRoot(parent) != root))
            return false;
        checked = parent;
    }
    return !root.isEmpty();
}

void finishDrop(QDropEvent *event)
{
    event->setDropAction(Qt::CopyAction);
    event->ignore();
}
