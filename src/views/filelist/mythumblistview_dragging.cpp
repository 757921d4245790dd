// Drags from and drops on a MyThumbListView. QListView's own handlers would move icons and rows about,
// so those of its base class are called.
#include "views/filelist/mythumblistview.h"

#include "items/model/itemmodel.h"

#include <QMimeData>
#include <QRubberBand>

void MyThumbListView::startDrag(Qt::DropActions supportedActions)
{
    dragSelectedFiles(this, supportedActions);
}

void MyThumbListView::dragEnterEvent(QDragEnterEvent *event)
{
    if (!itemModel())
        return;
    // Stops hover tracking during the drag; endDrag turns it on again.
    setMouseTracking(false);
    // Valid only for a drag that began in this view. Being persistent, it follows its row if the
    // model changes during the drag.
    dragStartIndex = event->source() == this ? currentIndex() : QModelIndex();
    // Needs a drag without a source widget, which is one from another application, so it is false
    // for drags within this one.
    dragFromSameVolume = !event->source() && itemModel()->showsFolder()
        && areOnVolumeOf(event->mimeData()->urls(), itemModel()->pathname());
    QAbstractItemView::dragEnterEvent(event);
    // Accepted even if the base class refused, because move events follow only an accepted enter.
    // dragMoveEvent then decides for each position.
    event->accept();
    if (!dropIndicator)
        dropIndicator = new QRubberBand(QRubberBand::Rectangle, this);
}

void MyThumbListView::endDrag()
{
    // A leave can come without an indicator, as dragEnterEvent returns early when there is no
    // model.
    if (dropIndicator)
        dropIndicator->hide();
    setMouseTracking(true);
}

void MyThumbListView::dragLeaveEvent(QDragLeaveEvent *event)
{
    endDrag();
    QAbstractItemView::dragLeaveEvent(event);
}

// Where the dragged rows would go in the custom order; empty when they would stay where they are.
QRect MyThumbListView::orderBarAt(const QDropEvent *event, const QModelIndex &index) const
{
    if (event->source() != this || !(index.flags() & Qt::ItemIsDragEnabled) || (index.flags() & Qt::ItemIsDropEnabled)
        || !keepsOwnOrder(itemModel()))
        return {};
    const QRect cell = visualRect(index);
    const bool after = event->pos().x() > cell.x() + cell.width() / 2;
    // Gap n lies before row n. When row 5 is dragged, gaps 5 and 6 both leave it in place: these
    // are the right half of row 4 and the left half of row 6.
    const int gap = index.row() + after;
    if (gap == dragStartIndex.row() || gap == dragStartIndex.row() + 1)
        return {};
    return { after ? cell.topRight() : cell.topLeft(), QSize(4, cell.height()) };
}

MyThumbListView::DropKind MyThumbListView::dropKindAt(const QDragMoveEvent *event, const QModelIndex &index) const
{
    const bool own = event->source() == this, plain = event->keyboardModifiers() == Qt::NoModifier;
    // The validity test matters: over empty space index is invalid, and so is dragStartIndex for a
    // foreign drag. The two would compare equal and the drop would be refused.
    if (!event->mimeData()->hasUrls() || (index.isValid() && index == dragStartIndex))
        return RefusedDrop;
    if (index.isValid() && (index.flags() & Qt::ItemIsDropEnabled) && itemModel()->showsFolder()) {
        // A selected folder is itself being dragged and cannot be its own target.
        if (own && selectionModel()->isSelected(index))
            return RefusedDrop;
        return own && plain ? MoveDrop : ProposedDrop;
    }
    if (own && index.isValid())
        return orderBarAt(event, index).isEmpty() ? RefusedDrop : MoveDrop;
    if (own ? !wantsCopiesBeside(event, itemModel()) : !takesDroppedFiles(itemModel()))
        return RefusedDrop;
    return dragFromSameVolume && plain ? MoveDrop : ProposedDrop;
}

void MyThumbListView::dragMoveEvent(QDragMoveEvent *event)
{
    const QModelIndex index = indexAt(event->pos());
    const DropKind kind = dropKindAt(event, index);
    const bool intoFolder = kind != RefusedDrop && !dropFolderOf(index).isEmpty();
    const QRect mark = intoFolder ? visualRect(index) : index.isValid() ? orderBarAt(event, index) : QRect();
    // The indicator is a child of the view, but cell rectangles count from the viewport, which a
    // visible header pushes down.
    dropIndicator->setGeometry(mark.translated(viewport()->pos()));
    dropIndicator->setVisible(!mark.isEmpty());

    // The base class scrolls near the edges and sets the event's state by its own rules, so action
    // and acceptance are set after it.
    QAbstractItemView::dragMoveEvent(event);
    moveDrop = kind == MoveDrop && (event->possibleActions() & Qt::MoveAction);
    event->setDropAction(moveDrop ? Qt::MoveAction : event->proposedAction());
    event->setAccepted(kind != RefusedDrop);
}

void MyThumbListView::carryOutDrop(const QDropEvent *event, const ItemSelection &files)
{
    const QModelIndex index = indexAt(event->pos());
    const QString folder = dropFolderOf(index);
    const bool own = event->source() == this, move = moveDrop || event->dropAction() == Qt::MoveAction;
    if (own && index.isValid() && folder.isEmpty()) {
        if (!keepsOwnOrder(itemModel()))
            return;
        // Uses the same halves as orderBarAt, so the rows land where the bar was shown: on the
        // right half of row 7 they go before row 8.
        const bool after = event->pos().x() > visualRect(index).x() + visualRect(index).width() / 2;
        itemModel()->moveRows(selectedIndexes(), model()->index(index.row() + after, 0));
    } else if (!own || !folder.isEmpty() || wantsCopiesBeside(event, itemModel())) {
        // A drop from this view outside any folder makes copies beside the originals, so it is
        // never passed on as a move.
        dropFiles(this, itemModel(), files, folder, move && !(own && folder.isEmpty()));
    }
}

void MyThumbListView::dropEvent(QDropEvent *event)
{
    // Qt sends no leave event after a drop, so one is made up here to hide the indicator, restore
    // mouse tracking and let the base class end its drag state. moveDrop keeps its value from the
    // last move event, and carryOutDrop relies on it.
    QDragLeaveEvent leave;
    dragLeaveEvent(&leave);
    const ItemSelection files(model(), event->mimeData(), event->source() == this);
    if (!files.isEmpty())
        carryOutDrop(event, files);
    finishDrop(event);
}
