#include "views/filelist/mythumbtreeview.h"

#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/thumbnailmemory.h"
#include "platform/trace.h"
#include "views/filelist/detaildelegates.h"
#include "views/filelist/thumbpainting.h"

#include <QScrollBar>

MyThumbTreeView::MyThumbTreeView(QWidget *parent)
    : QTreeView(parent)
{
    setObjectName("MyThumbTreeView");
    visibleRangeTimer.setSingleShot(true);
    visibleRangeTimer.setInterval(150);
    connect(&visibleRangeTimer, &QTimer::timeout, this, &MyThumbTreeView::tellVisibleRange);
    connect(verticalScrollBar(), &QScrollBar::valueChanged, &visibleRangeTimer, qOverload<>(&QTimer::start));
    connect(ThumbnailMemory::instance(), &ThumbnailMemory::restored, viewport(), qOverload<>(&QWidget::update));
}

ItemModel *MyThumbTreeView::itemModel() const
{
    return qobject_cast<ItemModel *>(model());
}

// Null in the table of details.
MyDetailItemDelegate *MyThumbTreeView::thumbDelegate() const
{
    auto *delegate = qobject_cast<MyDetailItemDelegate *>(itemDelegateForColumn(0));
    return delegate && delegate->thumbMode ? delegate : nullptr;
}

void MyThumbTreeView::updateGeometries()
{
    QTreeView::updateGeometries();
    if (isVisible())
        visibleRangeTimer.start();
}

void MyThumbTreeView::tellVisibleRange()
{
    const int first = itemModel() && isVisible() ? indexAt({ 0, 0 }).row() : -1;
    if (first < 0)
        return;
    const int onScreen = viewport()->height() / qMax(rowHeight(model()->index(first, 0)), 1) + 1;
    itemModel()->setFirstVisualItem(first, first + 2 * onScreen, currentIndex().row());
}

// QTreeView lays out all rows, repaints all that is shown and resets an open editor.
void MyThumbTreeView::dataChanged(const QModelIndex &topLeft, const QModelIndex &bottomRight, const QVector<int> &)
{
    if (!isVisible())
        return;
    if (topLeft.row() != bottomRight.row()) {
        viewport()->update();
        return;
    }
    const QRect cell = visualRect(topLeft.siblingAtColumn(0));
    viewport()->update(0, cell.y(), viewport()->width(), cell.height());
}

void MyThumbTreeView::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    if (isVisible())
        QTreeView::currentChanged(current, previous);
    else
        QAbstractItemView::currentChanged(current, previous);
}

QModelIndexList MyThumbTreeView::selectedIndexes() const
{
    const auto *selection = qobject_cast<ItemSelectionModel *>(selectionModel());
    return selection ? selection->selectedRows() : QTreeView::selectedIndexes();
}

void MyThumbTreeView::keyPressEvent(QKeyEvent *event)
{
    const bool editing = state() == EditingState;
    emit keyPressed();
    if (!editing && selectCurrentFirst(this, event))
        return;
    beginRangeAtSelected(this, event);
    QTreeView::keyPressEvent(event);
    if (isEnterKey(event) && currentIndex().isValid() && !editing) {
        event->accept();
        emit enterKeyPressed(currentIndex());
    }
}

void MyThumbTreeView::keyReleaseEvent(QKeyEvent *event)
{
    emit keyReleased();
    QTreeView::keyReleaseEvent(event);
}

bool MyThumbTreeView::pressTagBox(const QModelIndex &index, const QPoint &pos)
{
    const ItemData *item = thumbDelegate() && itemModel() ? ItemModel::itemOf(index) : nullptr;
    if (!item || item->isDir())
        return false;
    const QRect row = visualRect(index);
    tagBoxPressed = QRect(row.left() + 1, row.center().y() - 7, 11, 11).contains(pos);
    if (tagBoxPressed)
        itemModel()->toggleTagged({ index.row() });
    return tagBoxPressed;
}

void MyThumbTreeView::mousePressEvent(QMouseEvent *event)
{
    tagBoxPressed = false;
    if (isExtraButton(event->button()))
        return;
    const QModelIndex index = indexAt(event->pos());
    const ItemData *item = ItemModel::itemOf(index);
    if (event->button() == Qt::MiddleButton && event->modifiers() == Qt::NoModifier && item && !item->isDir()) {
        const bool opensHere = item->isArchive();
        emit middleClicked(index);
        if (opensHere)
            return;
    }
    if (event->button() == Qt::RightButton && (event->modifiers() & Qt::ControlModifier)) {
        if (index.row() != currentIndex().row())
            selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        return;
    }
    if (event->button() == Qt::LeftButton && pressTagBox(index, event->pos()))
        return;

    beginRangeAtSelected(this, event);
    // Where it may start a drag, Qt puts off a click with Control until the release.
    const bool drags = dragEnabled();
    setDragEnabled(drags && !(event->modifiers() & Qt::ControlModifier));
    QTreeView::mousePressEvent(event);
    setDragEnabled(drags);
}

void MyThumbTreeView::mouseMoveEvent(QMouseEvent *event)
{
    if (!(tagBoxPressed && event->buttons()) && !isExtraButton(event->buttons()))
        QTreeView::mouseMoveEvent(event);
}

void MyThumbTreeView::mouseReleaseEvent(QMouseEvent *event)
{
    if (isExtraButton(event->button()))
        emit extraButtonClicked(event->button());
    else if (!tagBoxPressed)
        QTreeView::mouseReleaseEvent(event);
}

void MyThumbTreeView::mouseDoubleClickEvent(QMouseEvent *event)
{
    const QModelIndex index = indexAt(event->pos());
    if (index.isValid() && event->button() == Qt::MiddleButton) {
        emit middleDoubleClicked(index);
    } else if (event->button() != Qt::LeftButton) {
        mousePressEvent(event);
    } else if (!pressTagBox(index, event->pos())) {
        editGuard.allows(index, DoubleClicked, event);
        QTreeView::mouseDoubleClickEvent(event);
    }
}

void MyThumbTreeView::wheelEvent(QWheelEvent *event)
{
    if (!(event->modifiers() & Qt::ShiftModifier)) {
        QTreeView::wheelEvent(event);
        return;
    }
    event->setModifiers(Qt::NoModifier);
    QApplication::sendEvent(horizontalScrollBar(), event);
    event->accept(); // at the bar's end, too
}

bool MyThumbTreeView::isOnName(const QModelIndex &index, const QPoint &pos) const
{
    const QRect cell = visualRect(index);
    if (thumbDelegate())
        return thumbDelegate()->nameRect(cell).contains(pos);
    return index.column() != ItemModel::NameColumn || cell.adjusted(iconSize().width(), 0, 0, 0).contains(pos);
}

bool MyThumbTreeView::edit(const QModelIndex &index, EditTrigger trigger, QEvent *event)
{
    const QMouseEvent *click = asClick(event);
    if (!editGuard.allows(index, trigger, event) || (click && index.isValid() && !isOnName(index, click->pos())))
        return false;
    if (!QTreeView::edit(index, trigger, event))
        return false;
    prepareNameEditor(indexWidget(index), index);
    return true;
}

void MyThumbTreeView::startDrag(Qt::DropActions supportedActions)
{
    if (!(QApplication::keyboardModifiers() & Qt::ControlModifier))
        dragSelectedFiles(this, supportedActions);
}

void MyThumbTreeView::dragMoveEvent(QDragMoveEvent *event)
{
    platform::trace("MyThumbTreeView :: dragMoveEvent\n");
    QTreeView::dragMoveEvent(event);
    const QModelIndex target = indexAt(event->pos()).siblingAtColumn(0);
    const bool own = event->source() == this, onFolder = target.flags() & Qt::ItemIsDropEnabled;
    forcedMove = own && onFolder && event->keyboardModifiers() == Qt::NoModifier;
    const ItemModel *files = itemModel();
    const bool moves = own && target.isValid() && !selectionModel()->isSelected(target);
    const bool takes = !files ? false
        : !own                ? takesDroppedFiles(files)
        : !target.isValid()   ? wantsCopiesBeside(event, files)
                              : moves && (onFolder || keepsOwnOrder(files));
    if (!takes) {
        event->ignore();
        return;
    }
    if (forcedMove)
        platform::trace("Move action\n");
    event->setDropAction(
        forcedMove || (own && target.isValid() && !onFolder) ? Qt::MoveAction : event->proposedAction());
    event->accept();
}

void MyThumbTreeView::carryOutDrop(const QDropEvent *event, const ItemSelection &files)
{
    const QModelIndex target = indexAt(event->pos()).siblingAtColumn(0);
    const QString folder = dropFolderOf(target);
    const bool own = event->source() == this;
    if (!own || (!target.isValid() && wantsCopiesBeside(event, itemModel()))) {
        dropFiles(this, itemModel(), files, folder, false);
    } else if (!target.isValid() || selectionModel()->isSelected(target)) {
        return;
    } else if (!folder.isEmpty()) {
        dropFiles(this, itemModel(), files, folder, forcedMove || event->dropAction() == Qt::MoveAction);
    } else if (keepsOwnOrder(itemModel())) {
        const bool below = event->pos().y() > visualRect(target).center().y();
        itemModel()->moveRows(selectedIndexes(), model()->index(target.row() + below, 0));
    }
}

void MyThumbTreeView::dropEvent(QDropEvent *event)
{
    QDragLeaveEvent leave;
    dragLeaveEvent(&leave);
    const ItemSelection files(model(), event->mimeData(), event->source() == this);
    if (itemModel() && !files.isEmpty())
        carryOutDrop(event, files);
    finishDrop(event);
}

#include "moc_mythumbtreeview.cpp"
