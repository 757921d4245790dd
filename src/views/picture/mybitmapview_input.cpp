// Mouse, wheel and keys.
#include "views/picture/mybitmapview.h"

#include "platform/trace.h"
#include "views/info/infolabel.h"
#include "views/picture/mybitmapwidget.h"
#include "widgets/mytooltip.h"
#include "widgets/touchpad.h"

#include <QMetaMethod>
#include <QScrollBar>

static const int middleButtonSlot = 4;
static const int rightButtonSlot = 5;

// 0 for none, and for several at once.
static int modifierIndex(Qt::KeyboardModifiers modifiers)
{
    return modifiers == Qt::ControlModifier ? 1
        : modifiers == Qt::AltModifier      ? 2
        : modifiers == Qt::ShiftModifier    ? 3
                                            : 0;
}

void MyBitmapView::setInteractionFlags(int flags)
{
    const int changed = interaction ^ flags;
    interaction = flags;
    if (!(flags & SelectionMode))
        dropSelection();
    if (changed & (SmoothZoomOut | SmoothZoomIn))
        discardRendering();
    update();
}

void MyBitmapView::setButtonAction(int slot, int action)
{
    if (slot >= 0 && slot < int(std::size(buttonActions)))
        buttonActions[slot] = action;
}

void MyBitmapView::setWheelAction(int modifier, int action)
{
    const int index = modifierIndex(Qt::KeyboardModifiers(modifier));
    if (index || !modifier)
        wheelActions[index] = action;
}

void MyBitmapView::setShowPixelInfo(bool on)
{
    if (!on && (interaction & PixelInfoShown))
        MyTooltip::showText(QPoint(), QString(), this);
    interaction = on ? interaction | PixelInfoShown : interaction & ~PixelInfoShown;
}

void MyBitmapView::setAutoHideCursor(bool on, int msec)
{
    if (!on) {
        delete std::exchange(cursorTimer, nullptr);
        unsetCursor();
        return;
    }
    if (!cursorTimer) {
        cursorTimer = new QTimer(this);
        cursorTimer->setSingleShot(true);
        connect(cursorTimer, &QTimer::timeout, this, &MyBitmapView::onCursorTimer);
    }
    cursorTimer->start(msec);
}

void MyBitmapView::onCursorTimer()
{
    setCursor(Qt::BlankCursor);
}

int MyBitmapView::actionOf(const QMouseEvent *event) const
{
    switch (event->button()) {
    case Qt::LeftButton:
        return buttonActions[modifierIndex(event->modifiers())];
    case Qt::RightButton:
        return buttonActions[rightButtonSlot + modifierIndex(event->modifiers())];
    case Qt::MiddleButton:
        return buttonActions[middleButtonSlot];
    default:
        return 0;
    }
}

void MyBitmapView::mousePressEvent(QMouseEvent *event)
{
    platform::trace("MyBitmapView :: mousePressEvent\n");
    event->ignore();
    contextMenuArmed = event->buttons() == Qt::RightButton && buttonActions[rightButtonSlot] != ClickAction;
    pressPosition = event->pos();
    // A second button must not disturb the drag of the first.
    if (!hasImage() || (dragMode != NoDrag && event->buttons() != event->button()))
        return;
    pressPoint = event->pos() + scroll;
    currentAction = actionOf(event);
    beginDrag(event->pos());
}

void MyBitmapView::beginDrag(const QPoint &position)
{
    dragMode = NoDrag;
    if ((currentAction & (SelectAction | ZoomRectangleAction)) && (interaction & (SelectionMode | RectangleDrags))) {
        beginSelectionDrag(position);
    } else if (overlayObject && updateObjectCursor(position)) {
        grabOffset = mapToImage(position) - overlayObject->rect().topLeft();
        dragMode = hitZone == InsideObject ? MovingObject : ResizingObject;
    } else if ((currentAction & (PanAction | ZoomAndPanAction)) && !scrollMax.isNull()) {
        dragMode = Panning;
    } else if ((currentAction & ZoomAndPanAction) && selection.rect.isEmpty()) {
        beginTemporaryZoom(position);
    }
    if (dragMode == Panning)
        setCursor(Qt::ClosedHandCursor);
}

void MyBitmapView::beginTemporaryZoom(const QPoint &position)
{
    zoomBeforePress = horizontalZoom;
    fitBeforePress = fit;
    zoomAt(10000, &position);
    pressPoint = position + scroll;
    dragMode = Panning;
}

void MyBitmapView::mouseMoveEvent(QMouseEvent *event)
{
    event->accept();
    const QPoint position = event->pos();
    if (cursorTimer && dragMode != Panning) {
        cursorTimer->start();
        if (cursor().shape() == Qt::BlankCursor)
            unsetCursor();
    }
    // Hands shake a little during a click.
    if ((position - pressPosition).manhattanLength() > 3)
        contextMenuArmed = false;
    if (!hasImage())
        return;

    if (dragMode == Panning)
        scrollTo(pressPoint - position);
    else if (dragMode == Selecting)
        dragSelection(position, event->modifiers());
    else if (dragMode == Rotating)
        rotateSelection(position);
    else if (dragMode == NoDrag)
        hover(position);
    else if (overlayObject)
        dragObject(position);

    if (interaction & PixelInfoShown) {
        const QPoint pixel = mapToImage(position);
        const bool shows = dragMode != Selecting && imageRect().contains(position);
        MyTooltip::showText(event->globalPos(), shows ? pixelInfo(pixel.x(), pixel.y()) : QString(), this);
    }
}

void MyBitmapView::hover(const QPoint &position)
{
    if (selection.rect.isValid())
        updateSelectionCursor(position);
    else if (!overlayObject || !updateObjectCursor(position))
        emit cursorChanged(clampToImage(mapToImage(position)));
}

void MyBitmapView::dragObject(const QPoint &position)
{
    const QPoint pixel = clampToImage(mapToImage(position));
    const QRect area = overlayObject->rect();
    if (dragMode == MovingObject)
        overlayObject->moveTo(pixel - grabOffset);
    else if (hitZone == ObjectLeft || hitZone == ObjectRight)
        overlayObject->resizeBy(pixel.x() - (hitZone == ObjectLeft ? area.right() : area.left()), 0);
    else
        overlayObject->resizeBy(0, pixel.y() - (hitZone == ObjectTop ? area.bottom() : area.top()));
    update();
}

static QCursor rotateCursor(qreal pixelRatio)
{
    QPixmap picture(":/lumora/Resources/rotate_cursor.png");
    if (picture.isNull())
        return Qt::CrossCursor;
    const int side = qRound(24 * pixelRatio);
    picture = picture.scaled(side, side, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    picture.setDevicePixelRatio(pixelRatio);
    return QCursor(picture);
}

void MyBitmapView::updateSelectionCursor(const QPoint &position)
{
    const HitZone before = std::exchange(hitZone, NoZone);
    if (selection.rect.isEmpty())
        return;
    // Enlarged, the frame lies on the far edges of the last pixels.
    const QPoint beyond = horizontalZoom > 100 ? QPoint(1, 1) : QPoint();
    const QRect frame(mapFromImage(selection.rect.topLeft()), mapFromImage(selection.rect.bottomRight() + beyond));
    const QPoint point = selection.isRotated() ? turnedAround(position, frame.center(), -selection.angle) : position;

    const struct {
        QPoint from, to;
        HitZone zone;
        Qt::CursorShape cursor;
    } zones[] = {
        { frame.topLeft(), frame.topLeft(), TopLeftCorner, Qt::SizeFDiagCursor },
        { frame.topRight(), frame.topRight(), TopRightCorner, Qt::SizeBDiagCursor },
        { frame.bottomLeft(), frame.bottomLeft(), BottomLeftCorner, Qt::SizeBDiagCursor },
        { frame.bottomRight(), frame.bottomRight(), BottomRightCorner, Qt::SizeFDiagCursor },
        { frame.topLeft(), frame.topRight(), TopEdge, Qt::SizeVerCursor },
        { frame.bottomLeft(), frame.bottomRight(), BottomEdge, Qt::SizeVerCursor },
        { frame.topLeft(), frame.bottomLeft(), LeftEdge, Qt::SizeHorCursor },
        { frame.topRight(), frame.bottomRight(), RightEdge, Qt::SizeHorCursor },
        { frame.topLeft(), frame.bottomRight(), InsideSelection, Qt::SizeAllCursor },
    };
    for (const auto &candidate : zones) {
        if (QRect(candidate.from, candidate.to).adjusted(-4, -4, 4, 4).contains(point)) {
            hitZone = candidate.zone;
            setCursor(candidate.cursor);
            return;
        }
    }
    if ((interaction & RotationHandle) && frame.adjusted(-20, -20, 20, 20).contains(point)) {
        hitZone = RotationZone;
        if (before != RotationZone)
            setCursor(rotateCursor(devicePixelRatioF()));
    } else {
        unsetCursor();
    }
}

bool MyBitmapView::updateObjectCursor(const QPoint &position)
{
    const std::array<QRect, 4> handles = objectHandles();
    for (int i = 0; i < 4 && overlayObject->isResizable(); ++i) {
        if (handles[i].contains(position)) {
            hitZone = HitZone(ObjectLeft + i);
            setCursor(hitZone <= ObjectRight ? Qt::SizeHorCursor : Qt::SizeVerCursor);
            return true;
        }
    }
    const QRect area = overlayObject->rect();
    const bool inside = QRect(mapFromImage(area.topLeft()), mapFromImage(area.bottomRight())).contains(position);
    hitZone = inside ? InsideObject : NoZone;
    setCursor(inside ? Qt::SizeAllCursor : Qt::ArrowCursor);
    return inside;
}

void MyBitmapView::mouseReleaseEvent(QMouseEvent *event)
{
    event->ignore();
    const Qt::MouseButton button = event->button();
    const bool chord = button == Qt::MiddleButton && (event->buttons() & (Qt::LeftButton | Qt::RightButton));
    // The system sends its menu event with the press, when nobody knows yet whether a drag follows.
    const bool opensMenu = button == Qt::RightButton && std::exchange(contextMenuArmed, false) && !event->modifiers();
    const bool clicked = currentAction & ClickAction;
    if (chord)
        zoomBeforePress = 0;
    const QRect dragged = selection.spanned();
    const bool smallZoomRectangle
        = dragMode == Selecting && !keepsDraggedRectangle() && qMin(dragged.width(), dragged.height()) < 3;
    const bool stillPan
        = dragMode == Panning && !zoomBeforePress && (event->pos() - pressPosition).manhattanLength() <= 3;
    const bool middleClick
        = button == Qt::MiddleButton && !chord && (dragMode == NoDrag || smallZoomRectangle || stillPan);
    endDrag();

    // Each of these may end with the view gone.
    const QPointer<MyBitmapView> alive = this;
    if (chord)
        emit lockZoomRequested();
    else if (middleClick)
        emit middleClicked();
    else if (button == Qt::BackButton || button == Qt::ForwardButton)
        emit extraButtonClicked(button);
    if (alive && clicked)
        emit buttonClicked(button);
    if (alive && opensMenu)
        emit contextMenuRequested(event->globalPos());
}

bool MyBitmapView::keepsDraggedRectangle() const
{
    return (currentAction & SelectAction) || (interaction & SelectionMode);
}

void MyBitmapView::endDrag()
{
    const DragMode ended = std::exchange(dragMode, NoDrag);
    bool dropped = false;
    if (ended == Selecting) {
        if (sizeLabel)
            sizeLabel->hide();
        if (keepsDraggedRectangle())
            dropped = !commitSelectionDrag();
        else
            zoomToRectangle(selection.spanned());
        updateNavigatorRect();
        update();
    } else if (ended == Panning && zoomBeforePress > 0) {
        fit = fitBeforePress;
        horizontalZoom = verticalZoom = zoomBeforePress;
        relayout();
    }
    zoomBeforePress = 0;
    hitZone = NoZone;
    unsetCursor();
    if (ended == Selecting)
        emit selectionChangedEnd();
    if (dropped)
        emit selectionChanged(0, 0);
}

void MyBitmapView::zoomToRectangle(const QRect &area)
{
    if (area.width() < 3 || area.height() < 3)
        return;
    dropSelection();
    const QPointF scale = imageScale();
    const double factor = qMin(width() / (area.width() * scale.x()), height() / (area.height() * scale.y()));
    const double zoom = horizontalZoom * factor;
    zoomAt(qRound((zoom > 2000 ? 1600 : zoom) * 100));
    scroll += (mapFromImage(area.topLeft()) + mapFromImage(area.bottomRight() + QPoint(1, 1))) / 2
        - QPoint(width() / 2, height() / 2);
    updateScrollBars();
}

void MyBitmapView::mouseDoubleClickEvent(QMouseEvent *event)
{
    emit doubleClicked(event->buttons());
}

void MyBitmapView::contextMenuEvent(QContextMenuEvent *event)
{
    event->accept();
    if (event->reason() != QContextMenuEvent::Mouse)
        emit contextMenuRequested(event->globalPos());
}

void MyBitmapView::wheelEvent(QWheelEvent *event)
{
    event->accept();
    const bool buttonHeld = event->buttons() & (Qt::LeftButton | Qt::RightButton);
    const int action = !hasImage() ? wheelActions[0]
        : buttonHeld               ? WheelZoom
                                   : wheelActions[modifierIndex(event->modifiers())];
    if (action == WheelScroll) {
        scrollByWheel(event);
        return;
    }

    const int step = action == WheelSignal ? photoStep(event) : zoomStep(event);
    if (!step)
        return;
    if (action == WheelSignal) {
        emit mouseWheel(step);
    } else if (action == WheelZoom && hasImage()) {
        zoomBeforePress = 0;
        contextMenuArmed = false;
        if (dragMode == Panning)
            dragMode = NoDrag;
        const QPoint position = event->position().toPoint();
        if (step > 0)
            zoomInAt(&position);
        else
            zoomOutAt(&position);
    }
}

void MyBitmapView::scrollByWheel(QWheelEvent *event)
{
    const MyBitmapWidget *scrollHost = host();
    if (!scrollHost) {
        scrollTo(scroll - pixelsToScroll(event).toPoint());
        return;
    }
    const bool sideways = qAbs(event->angleDelta().x()) > qAbs(event->angleDelta().y());
    event->setModifiers(event->modifiers() & ~Qt::ControlModifier);
    QCoreApplication::sendEvent(sideways ? scrollHost->horizontalScrollBar() : scrollHost->verticalScrollBar(), event);
    event->accept(); // at the bar's end, too
}

void MyBitmapView::keyPressEvent(QKeyEvent *event)
{
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // As the preview of a dialog it leaves the key to the dialog's button.
    static const QMetaMethod signal = QMetaMethod::fromSignal(&MyBitmapView::enterKeyPressed);
    if (enterSignal && isSignalConnected(signal) && enter && !(event->modifiers() & ~Qt::KeypadModifier)) {
        event->accept();
        emit enterKeyPressed();
    } else {
        QWidget::keyPressEvent(event);
    }
}

static QString describeColor(const QVector<int> &values, const QVector<int> &html)
{
    QStringList decimals;
    QString hex;
    for (int value : values)
        decimals << QString::number(value);
    for (int value : html)
        hex += QString("%1").arg(value, 2, 16, QChar('0'));
    return QString("\n  RGB (%1)\n  HTML (#%2)").arg(decimals.join(','), hex);
}

QString MyBitmapView::pixelInfo(int x, int y) const
{
    if (!QRect(QPoint(), imageSize()).contains(x, y))
        return QString();
    const QString position = QString("X: %1, Y: %2").arg(x).arg(y);
    const uchar *row = shown.scanLine(y / previewFactor);
    const int column = x / previewFactor;
    if (shown.componentCount() >= 3) {
        const uchar *pixel = row + column * shown.bytesPerPixel();
        const QVector<int> values(pixel, pixel + qMin(shown.bytesPerPixel(), 4));
        if (!zovFindIccBlock(shown.metadata()))
            return position + describeColor(values, values);
        // Web pages are in sRGB, whatever the photo is in.
        const QColor seen = shown.copy(column, y / previewFactor, 1, 1).toSrgb().toImage().pixelColor(0, 0);
        QVector<int> html{ seen.red(), seen.green(), seen.blue() };
        if (shown.type() & ZOV_ANY_ALPHA)
            html.append(seen.alpha());
        return position + describeColor(values, html);
    }
    const int index = shown.type() == ZOV_BINARY ? zovGetPixelBit(row, column) : row[column];
    const QString indexed = position + QString("\n  INDEX (%1)").arg(index);
    if (const ZOV_COLORMAP *map = shown.paletteData()) {
        const QVector<int> values{ map->red[index], map->green[index], map->blue[index] };
        return indexed + describeColor(values, values);
    }
    return indexed + QString("\n  HTML (#%1)").arg(index, 0, 16);
}
