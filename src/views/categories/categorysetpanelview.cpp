/*
 * Keeps the panels in the order the user drags them into, and turns that order and their expanded
 * states into bytes and back. A state restored while the view is empty waits in pendingOrder until
 * applyOrder gets the items and uses it up, so at most one of the two lists holds anything. A drag
 * carries only the position of its item; the drop hands that and the position under the mouse to
 * moveItem, the one method that reports a change.
 */
#include "views/categories/categorysetpanelview.h"

#include "core/recordstream.h"
#include "widgets/touchscreen.h"

#include <QDrag>
#include <QMimeData>

static constexpr char dragFormat[] = "application/lm-categorypanel";
static constexpr qint32 stateVersion = 1;

CategorySetPanelView::CategorySetPanelView(QWidget *parent)
    : ActionPanel(parent)
{
    viewport()->setAcceptDrops(true);
    setAcceptDrops(true);
}

void CategorySetPanelView::clearItems()
{
    removeAllItems();
    // The list is emptied first and the items are deleted from the event loop, so an item whose
    // code is still running can finish.
    for (ActionPanelItem *item : std::exchange(items, {})) {
        item->hide();
        item->deleteLater();
    }
}

void CategorySetPanelView::layOutItems()
{
    removeAllItems();
    for (ActionPanelItem *item : qAsConst(items))
        addItem(item);
}

// Takes the list by value because restoreState passes items itself, which is cleared first. With
// 3, 7, -1 waiting and items -1, 3, 9 given, 7 finds nothing and the result is 3, -1, 9: items
// without a stored place follow in the order given.
void CategorySetPanelView::applyOrder(QList<ActionPanelItem *> unordered)
{
    items.clear();
    for (const PanelItemState &state : std::exchange(pendingOrder, {})) {
        const auto found = std::find_if(unordered.begin(), unordered.end(),
            [&](const ActionPanelItem *item) { return item->ownerData.toInt() == state.id; });
        if (found == unordered.end())
            continue;
        (*found)->setExpanded(state.expanded);
        items.append(*found);
        unordered.erase(found);
    }
    items += unordered;
    layOutItems();
}

void CategorySetPanelView::moveItem(int from, int to)
{
    // value() gives null outside the list, so the -1 of a drop above the first item ends here. The
    // item dropped on must be movable too.
    if (from == to || !items.value(from) || !items.value(to) || !items[to]->isMovable())
        return;
    items.move(from, to);
    layOutItems();
    emit layoutChanged();
}

QByteArray CategorySetPanelView::saveState() const
{
    // Before there are items, this writes back what restoreState left waiting.
    QList<PanelItemState> order = pendingOrder;
    for (const ActionPanelItem *item : items)
        order.append({ item->ownerData.toInt(), item->isExpanded() });

    QByteArray state;
    RecordStream stream(&state);
    stream << stateVersion << qint32(order.size());
    for (const PanelItemState &item : qAsConst(order))
        stream << qint32(item.id) << item.expanded;
    return state;
}

void CategorySetPanelView::restoreState(const QByteArray &state)
{
    RecordStream stream(state);
    qint32 version = 0, count = 0;
    stream >> version >> count;
    pendingOrder.clear();
    // A state of another version leaves nothing waiting, and applyOrder then keeps the present
    // order. The atEnd test stops a count that is larger than the data.
    while (version == stateVersion && pendingOrder.size() < count && !stream.atEnd()) {
        PanelItemState item{};
        stream >> item.id >> item.expanded;
        pendingOrder.append(item);
    }
    if (!items.isEmpty())
        applyOrder(items);
}

// In a gap, the item above it.
int CategorySetPanelView::positionAt(const QPoint &globalPosition) const
{
    const int y = widget()->mapFromGlobal(globalPosition).y();
    // Relies on the items lying from top to bottom. With items at 0, 100 and 250, a y of 120
    // counts two and gives 1; above the first the result is -1.
    return int(std::count_if(items.begin(), items.end(), [y](const QWidget *item) { return item->y() <= y; })) - 1;
}

void CategorySetPanelView::mousePressEvent(QMouseEvent *event)
{
    const int position = positionAt(event->globalPos());
    ActionPanelItem *item = items.value(position);
    if (event->button() != Qt::LeftButton || !item || !item->isMovable() || isFinger(event))
        return;
    const QPoint grip = item->mapFromGlobal(event->globalPos());
    // positionAt answers for the gaps as well, where no drag may start.
    if (!item->rect().contains(grip))
        return;

    QByteArray payload;
    RecordStream(&payload) << qint32(position);
    auto *data = new QMimeData;
    data->setData(dragFormat, payload);
    data->setText(item->objectName());
    auto *drag = new QDrag(this);
    drag->setMimeData(data);
    drag->setPixmap(item->findChild<ActionPanelHeader *>()->grab());
    drag->setHotSpot(grip);
    // Returns only when the drag has ended, so a drop in this view has already moved the items by
    // then.
    drag->exec(Qt::MoveAction);
}

void CategorySetPanelView::dragEnterEvent(QDragEnterEvent *event)
{
    dragMoveEvent(event);
}

// A position means nothing in another window's list.
void CategorySetPanelView::dragMoveEvent(QDragMoveEvent *event)
{
    event->setDropAction(Qt::MoveAction);
    event->setAccepted(event->source() == this && event->mimeData()->hasFormat(dragFormat));
}

void CategorySetPanelView::dropEvent(QDropEvent *event)
{
    qint32 from = -1;
    RecordStream(event->mimeData()->data(dragFormat)) >> from;
    // The event's position is in the viewport's coordinates. Dropping position 0 of A, B, C on
    // position 2 gives B, C, A.
    moveItem(from, positionAt(viewport()->mapToGlobal(event->pos())));
    event->accept();
}

#include "moc_categorysetpanelview.cpp"
