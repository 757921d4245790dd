#include "tools/paint/paintbitmapview.h"

#include "tools/paint/painttext.h"

#include <QBitmap>
#include <QElapsedTimer>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>

static constexpr int handleSize = 6; // in widget pixels, whatever the zoom

namespace {

// Into the drawing, out of it, or to the front or back. Owns an item that it added.
class PlaceStep : public QUndoCommand {
public:
    PlaceStep(PaintBitmapView *view, PaintItem *item, int from, int to)
        : view(view)
        , item(item)
        , from(from)
        , to(to)
    {
    }
    ~PlaceStep() override
    {
        if (from == PaintBitmapView::NotInDrawing)
            delete item;
    }
    void undo() override { view->placeItem(item, from); }
    void redo() override { view->placeItem(item, to); }

private:
    PaintBitmapView *const view;
    PaintItem *const item;
    const int from, to;
};

// Pushed when the item has changed already, while the user may be typing its text.
class ChangeStep : public QUndoCommand {
public:
    ChangeStep(PaintBitmapView *view, PaintItem *item, const PaintState &before, const QObject *control,
        PaintBitmapView::Repetition joined)
        : view(view)
        , item(item)
        , before(before)
        , after(*item)
        , control(control)
        , joined(joined)
    {
        age.start();
    }
    void undo() override { view->restoreItem(item, before); }
    void redo() override
    {
        if (std::exchange(isDone, true))
            view->restoreItem(item, after);
    }
    int id() const override { return joined == PaintBitmapView::Never ? -1 : 1; }
    bool mergeWith(const QUndoCommand *command) override
    {
        constexpr int pause = 1000; // ms, after which the user means something new
        const auto *next = static_cast<const ChangeStep *>(command);
        if (next->item != item || next->control != control
            || (joined == PaintBitmapView::Soon && age.elapsed() > pause))
            return false;
        after = next->after;
        age.start();
        setObsolete(after == before);
        return true;
    }

private:
    PaintBitmapView *const view;
    PaintItem *const item;
    const PaintState before;
    PaintState after;
    const QObject *const control;
    const PaintBitmapView::Repetition joined;
    QElapsedTimer age;
    bool isDone = false;
};

} // namespace

PaintBitmapView::PaintBitmapView(QWidget *parent)
    : MyBitmapView(parent)
{
    connect(this, &MyBitmapView::contextMenuRequested, this, &PaintBitmapView::openContextMenu);
}

PaintBitmapView::~PaintBitmapView()
{
    if (justCreated)
        delete current; // no undo step has it yet
}

// ---- Coordinates ----

// Widget pixels for one unit. Pictures with different resolutions in the two directions are shown stretched.
QPointF PaintBitmapView::itemScale() const
{
    return imageScale() * devicePixelRatioF();
}

QPoint PaintBitmapView::toItem(const QPoint &position, double factor) const
{
    const QPointF scale = itemScale();
    const QPoint scrolled = position + scrollPosition();
    return QPoint(int(scrolled.x() / scale.x() * factor), int(scrolled.y() / scale.y() * factor));
}

QRectF PaintBitmapView::handleRect(const QPoint &point) const
{
    const QPointF scale = itemScale();
    const QPointF center = QPointF(point.x() * scale.x(), point.y() * scale.y()) - scrollPosition();
    return QRectF(center.x() - handleSize / 2, center.y() - handleSize / 2, handleSize, handleSize);
}

int PaintBitmapView::handleAt(const QPoint &position) const
{
    for (int i = 0; current && i < current->handles.size(); ++i) {
        const QRectF square = handleRect(current->handles[i]);
        if (QRect(int(square.x()), int(square.y()), handleSize, handleSize).contains(position))
            return i;
    }
    return PaintItem::NoHandle;
}

// A thin line on a large photo that is shown small would be hard to hit, so there a little beside it counts.
bool PaintBitmapView::isOn(const PaintItem *item, const QPoint &position) const
{
    const QPoint point = toItem(position);
    if (!item || item->hitTest(point))
        return item;
    constexpr int reach = 3, step = 4; // in widget pixels, and in the items' units
    for (int distance = step; distance * itemScale().x() <= reach; distance += step) {
        const QPoint across(distance, 0), down(0, distance);
        for (const QPoint &near : { point + across, point - across, point + down, point - down }) {
            if (item->hitTest(near))
                return true;
        }
    }
    return false;
}

QRect PaintBitmapView::visibleItemRect() const
{
    const QPointF scale = itemScale();
    const QRect visible = visibleImageRect();
    const QPoint corner(qMax(scrollPosition().x(), 0), qMax(scrollPosition().y(), 0));
    return QRect(int(corner.x() / scale.x()), int(corner.y() / scale.y()), int(visible.width() / scale.x()),
        int(visible.height() / scale.y()));
}

QColor PaintBitmapView::pickColor(const QPoint &pixel) const
{
    if (!bitmap().rect().contains(pixel))
        return QColor();
    return QColor(bitmap().toImage(QRect(pixel, QSize(1, 1))).pixel(0, 0));
}

// ---- The items ----

void PaintBitmapView::select(PaintItem *item)
{
    current = item;
    handle = PaintItem::NoHandle;
    dropLayers();
    emit selectionChanged(item);
}

void PaintBitmapView::addItem(PaintItem *item)
{
    finishDrag();
    undoStack.push(new PlaceStep(this, item, NotInDrawing, items.size()));
}

void PaintBitmapView::placeItem(PaintItem *item, int place)
{
    items.removeOne(item);
    if (place != NotInDrawing) {
        pickerMode = false;
        items.insert(place, item);
        select(item);
    } else if (current == item) {
        select(nullptr);
    } else {
        dropLayers();
    }
}

void PaintBitmapView::restoreItem(PaintItem *item, const PaintState &state)
{
    item->setProperties(state.properties);
    item->setShape(state.shape);
    select(item);
}

void PaintBitmapView::moveCurrentItem(int place)
{
    finishDrag();
    const int before = current ? items.indexOf(current) : place;
    if (before != place)
        undoStack.push(new PlaceStep(this, current, before, place));
}

void PaintBitmapView::deleteCurrentItem()
{
    moveCurrentItem(NotInDrawing);
}

void PaintBitmapView::changeCurrentItem(const std::function<void()> &change, const QObject *control, Repetition joined)
{
    const PaintState before(*current);
    change();
    const bool isPartOfDrag = justCreated || beforeDrag;
    if (!isPartOfDrag && !(PaintState(*current) == before))
        undoStack.push(new ChangeStep(this, current, before, control, joined));
    update();
}

// Gives the item that the mouse has drawn to the undo stack, or drops it when nothing came of it. Notes what the mouse
// has changed of another.
void PaintBitmapView::finishDrag()
{
    const std::optional<PaintState> before = std::exchange(beforeDrag, std::nullopt);
    const bool isNew = std::exchange(justCreated, false);
    if (!current)
        return;
    PaintItem *item = current;
    if (!isNew) {
        if (before && !(PaintState(*item) == *before))
            undoStack.push(new ChangeStep(this, item, *before, nullptr, Never));
        return;
    }
    items.removeOne(item);
    if (item->isEmpty()) {
        // No signal: the tool stays chosen.
        current.clear();
        delete item;
        dropLayers();
    } else {
        undoStack.push(new PlaceStep(this, item, NotInDrawing, items.size()));
    }
}

void PaintBitmapView::undo()
{
    finishDrag();
    createMode = false;
    setCursor(Qt::ArrowCursor);
    undoStack.undo();
}

void PaintBitmapView::redo()
{
    finishDrag();
    undoStack.redo();
}

// ---- Modes ----

void PaintBitmapView::setCreateMode()
{
    finishDrag();
    createMode = true;
    pickerMode = false;
    setCursor(Qt::CrossCursor);
    select(nullptr);
}

static QCursor pickerCursor(qreal pixelRatio)
{
    const auto bits = [pixelRatio](const char *path) {
        QBitmap bitmap = QBitmap::fromImage(QImage(path), Qt::MonoOnly | Qt::ThresholdDither);
        bitmap.setDevicePixelRatio(pixelRatio);
        return bitmap;
    };
    return QCursor(bits(":/lumora/Resources/picker.png"), bits(":/lumora/Resources/picker_mask.png"), 3, 26);
}

void PaintBitmapView::setPickerMode(bool on)
{
    finishDrag();
    pickerMode = on;
    createMode = false;
    setCursor(on ? pickerCursor(devicePixelRatioF()) : QCursor(Qt::ArrowCursor));
}

// ---- Mouse and keys ----

void PaintBitmapView::mousePressEvent(QMouseEvent *event)
{
    finishDrag();
    MyBitmapView::mousePressEvent(event);
    if (event->button() != Qt::LeftButton || !hasImage())
        return;
    event->accept();
    const QPoint point = toItem(event->pos());
    if (pickerMode) {
        emit clicked(toPixel(event->pos()));
        return;
    }
    const bool onCurrent = handleAt(event->pos()) != PaintItem::NoHandle || isOn(current, event->pos());
    if (createMode && !onCurrent && createItemAt(point))
        return;
    selectAt(event->pos());
    if (current)
        beforeDrag.emplace(*current);
}

// False when the tool makes nothing.
bool PaintBitmapView::createItemAt(const QPoint &point)
{
    PaintItem *item = creationCallback ? creationCallback->createItem() : nullptr;
    if (!item)
        return false;
    if (!creationCallback->isNotPencil()) {
        placeItem(item, items.size());
        item->beginStroke(point);
    } else if (qobject_cast<PaintText *>(item)) {
        // The box must have its size before the panel and the view see it. It is not dragged: a click places it.
        item->startCreate(point);
        placeItem(item, items.size());
    } else {
        placeItem(item, items.size());
        handle = item->startCreate(point);
    }
    justCreated = true;
    return true;
}

void PaintBitmapView::selectAt(const QPoint &position)
{
    const PaintItem *before = current;
    handle = handleAt(position);
    if (handle == PaintItem::NoHandle)
        current.clear();
    const QPoint point = toItem(position);
    for (int i = items.size() - 1; i >= 0 && !current; --i) {
        if (isOn(items[i], position)) {
            current = items[i];
            handle = PaintItem::WholeItem;
            current->setStartPoint(point);
        }
    }
    dropLayers();
    if (current != before)
        emit selectionChanged(current);
}

void PaintBitmapView::mouseMoveEvent(QMouseEvent *event)
{
    MyBitmapView::mouseMoveEvent(event);
    if (!hasImage())
        return;
    const QPoint point = toItem(event->pos());
    if (event->buttons() == Qt::LeftButton && current && current->addStrokePoint(point)) {
        update();
    } else if (pickerMode && !(event->buttons() & Qt::RightButton)) {
        emit positionChanged(toPixel(event->pos()));
    } else if ((event->buttons() & Qt::LeftButton) && handle != PaintItem::NoHandle && current) {
        current->dragHandle(point, handle);
        update();
    } else if (!event->buttons()) {
        updateCursor(event->pos());
    }
}

void PaintBitmapView::updateCursor(const QPoint &position)
{
    if (pickerMode)
        setCursor(pickerCursor(devicePixelRatioF()));
    else if (handleAt(position) != PaintItem::NoHandle)
        setCursor(Qt::SizeBDiagCursor);
    else if (isOn(current, position))
        setCursor(Qt::SizeAllCursor);
    else
        setCursor(createMode ? Qt::CrossCursor : Qt::ArrowCursor);
}

void PaintBitmapView::mouseReleaseEvent(QMouseEvent *event)
{
    // This may end with the view gone.
    const QPointer<PaintBitmapView> alive = this;
    MyBitmapView::mouseReleaseEvent(event);
    if (!alive)
        return;
    if (event->button() == Qt::LeftButton) {
        if (current)
            current->endStroke(toItem(event->pos()));
        finishDrag();
        handle = PaintItem::NoHandle;
        update();
    }
    updateCursor(event->pos());
}

// What a click or a drag there would make. The arrow keys move it from there.
void PaintBitmapView::createItemInMiddle()
{
    const QRect seen = visibleItemRect();
    const QPoint reach(seen.width() / 8, seen.height() / 8);
    if (!creationCallback->isNotPencil() || !createItemAt(seen.center()))
        return;
    if (handle != PaintItem::NoHandle) {
        current->dragHandle(seen.center() + reach, handle);
        handle = PaintItem::NoHandle;
    }
    finishDrag();
    update();
}

void PaintBitmapView::keyPressEvent(QKeyEvent *event)
{
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && createMode && !current && hasImage() && creationCallback) {
        createItemInMiddle();
        event->accept(); // else it would end the drawing
        return;
    }
    MyBitmapView::keyPressEvent(event);
    const QPoint step = event->key() == Qt::Key_Left ? QPoint(-1, 0)
        : event->key() == Qt::Key_Right              ? QPoint(1, 0)
        : event->key() == Qt::Key_Up                 ? QPoint(0, -1)
        : event->key() == Qt::Key_Down               ? QPoint(0, 1)
                                                     : QPoint();
    if (step.isNull() || !current || handle != PaintItem::NoHandle)
        return;
    changeCurrentItem(
        [&] {
            current->setStartPoint(QPoint());
            current->dragHandle(step, PaintItem::WholeItem);
        },
        this, Soon);
    event->accept(); // else the host would scroll too
}

void PaintBitmapView::openContextMenu(const QPoint &globalPosition)
{
    if (!current)
        return;
    const QPointer<PaintBitmapView> alive = this;
    QMenu menu;
    menu.addAction(tr("Move to front"));
    const QAction *toBack = menu.addAction(tr("Move to back"));
    menu.addSeparator();
    const QAction *remove = menu.addAction(tr("Delete"));
    const QAction *chosen = menu.exec(globalPosition);
    if (!alive || !current || !chosen)
        return;
    moveCurrentItem(chosen == remove ? int(NotInDrawing) : chosen == toBack ? 0 : items.size() - 1);
}

// ---- Painting ----

void PaintBitmapView::dropLayers()
{
    lowerLayer = upperLayer = QImage();
    update();
}

void PaintBitmapView::paintLayer(QPainter &painter, QImage &layer, const QList<PaintItem *> &part)
{
    if (part.isEmpty())
        return;
    const QSize wanted = (QSizeF(size()) * devicePixelRatioF()).toSize();
    if (layer.size() != wanted) {
        layer = QImage(wanted, QImage::Format_ARGB32_Premultiplied);
        layer.setDevicePixelRatio(devicePixelRatioF());
        layer.fill(Qt::transparent);
        QPainter layerPainter(&layer);
        layerPainter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
        layerPainter.setTransform(layerTransform);
        ::paintItems(layerPainter, part);
    }
    painter.drawImage(0, 0, layer);
}

void PaintBitmapView::paintEvent(QPaintEvent *event)
{
    QPainter painter(this);
    paint(painter, event);
    if (!hasImage())
        return;

    const QPointF scale = itemScale();
    const QTransform transform(scale.x(), 0, 0, scale.y(), -scrollPosition().x(), -scrollPosition().y());
    if (layerTransform != transform)
        lowerLayer = upperLayer = QImage();
    layerTransform = transform;
    const int place = current ? items.indexOf(current) : items.size();
    paintLayer(painter, lowerLayer, items.mid(0, place));
    if (!current)
        return;
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter.setTransform(transform);
    ::paintItems(painter, { current });
    painter.restore();
    paintLayer(painter, upperLayer, items.mid(place + 1));

    if (!current->handles.isEmpty()) {
        painter.setPen(Qt::white);
        painter.setBrush(QColor(255, 0, 0));
        for (const QPoint &point : qAsConst(current->handles))
            painter.drawRect(handleRect(point));
    } else {
        const QRect area = current->boundingRect();
        painter.setPen(QPen(QColor(255, 0, 0), 1, Qt::DashLine));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(int(area.x() * scale.x()) - scrollPosition().x(),
            int(area.y() * scale.y()) - scrollPosition().y(), int(area.width() * scale.x()),
            int(area.height() * scale.y()));
    }
}

#include "moc_paintbitmapview.cpp"
