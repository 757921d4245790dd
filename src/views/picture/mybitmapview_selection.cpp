// The selection: setting it, and drawing, moving and turning it with the mouse.
#include "views/picture/mybitmapview.h"

#include "core/turnedrect.h"
#include "platform/trace.h"
#include "views/info/infolabel.h"

#include <QtMath>

// A square counts as portrait, since 100 < 100 is false.
static int orientationOf(const QSize &size)
{
    return size.height() < size.width() ? ViewSelection::Landscape : ViewSelection::Portrait;
}

// Resets the state without a signal or a repaint; clearSelection adds both. Drags that have
// nothing to do with the selection go on.
void MyBitmapView::dropSelection()
{
    selection.rect = QRect();
    selection.angle = 0;
    hitZone = NoZone;
    if (dragMode == Selecting || dragMode == Rotating)
        dragMode = NoDrag;
    if (sizeLabel)
        sizeLabel->hide();
}

void MyBitmapView::emitSelectionChanged()
{
    update();
    emit selectionChanged(selection.rect.x(), selection.rect.y());
}

QRect MyBitmapView::selectionRect() const
{
    // During a drag selection.rect still holds the area from before it, and the new one lies
    // between anchor and moving until commitSelectionDrag stores it.
    return dragMode == Selecting ? selection.spanned() : selection.rect;
}

void MyBitmapView::setSelection(const QRect &area)
{
    if (!hasImage())
        return;
    // An empty area is a request to clear, which also emits selectionChangedEnd.
    if (area.isEmpty()) {
        clearSelection();
        return;
    }
    selection.rect = area;
    // A preview has not the size of the image that the selection is meant for.
    if (!isReduced())
        fitSelection();
    emitSelectionChanged();
}

void MyBitmapView::selectAll()
{
    if (!hasImage())
        return;
    selection.rect = QRect(QPoint(), imageSize());
    emitSelectionChanged();
    emit selectionChangedEnd();
}

void MyBitmapView::clearSelection()
{
    dropSelection();
    unsetCursor();
    emitSelectionChanged();
    emit selectionChangedEnd();
}

void MyBitmapView::setSelectionAngle(double degrees)
{
    // Brings any angle into 0 up to but not including 360. std::fmod keeps the sign, hence the
    // added turn: -90 becomes 270, and 725 becomes 5, then 365, then 5 again.
    selection.angle = std::fmod(std::fmod(degrees, 360) + 360, 360);
    update();
}

// Repaints but emits nothing, so a caller whose listeners need to know has to call
// emitSelectionChanged itself.
void MyBitmapView::fitSelection(bool widthLeads)
{
    selection.fit(imageSize(), shown.xDpi(), shown.yDpi(), widthLeads);
    update();
}

void MyBitmapView::setSelectionRatioPreset(int preset)
{
    // A new ratio in the middle of a drag would pull the corners away from the mouse.
    if (dragMode != NoDrag)
        return;
    selection.setPreset(preset);
    if (selection.ratioMode == ViewSelection::FixedRatio)
        selection.orientation = orientationOf(shown.size());
    fitSelection();
    emitSelectionChanged();
}

void MyBitmapView::setSelectionRatio(int width, int height, bool byImageOrientation, int lead)
{
    selection.ratioMode = ViewSelection::FixedRatio;
    selection.ratio = QSize(width, height);
    // The ratio keeps the order of its numbers. The orientation is stored beside it, taken from
    // the image or from the ratio itself.
    selection.orientation = orientationOf(byImageOrientation ? shown.size() : selection.ratio);
    fitSelection(lead != 1);
}

void MyBitmapView::setSelectionSize(int width, int height, bool keepRatio, bool createWhenEmpty)
{
    const QSize size(width, height);
    selection.ratioMode = keepRatio ? ViewSelection::FixedRatio : ViewSelection::Free;
    selection.ratio = keepRatio ? size : QSize(0, 0);
    // A square counts as landscape here, unlike in orientationOf.
    if (keepRatio)
        selection.orientation = width >= height ? ViewSelection::Landscape : ViewSelection::Portrait;
    // setSize keeps the top left corner, so a selection made from nothing starts at the image's
    // origin.
    if (createWhenEmpty && selection.rect.isEmpty())
        selection.rect.moveTo(0, 0);
    selection.rect.setSize(size);
    fitSelection();
    emitSelectionChanged();
}

void MyBitmapView::setSelectionOrientation(int orientation)
{
    selection.orientation = orientation;
    if (selection.rect.isValid()) {
        // Automatic is resolved to the image's orientation for this comparison alone and stays
        // stored as Automatic.
        const int wanted = orientation == ViewSelection::Automatic ? orientationOf(shown.size()) : orientation;
        // Turned about the top left corner: 300 x 200 at (10, 10) becomes 200 x 300 at (10, 10).
        // That may reach past the image, so the fit has to follow.
        if (orientationOf(selection.rect.size()) != wanted)
            selection.rect.setSize(selection.rect.size().transposed());
        fitSelection();
    }
    emitSelectionChanged();
}

void MyBitmapView::swapSelectionRatio()
{
    selection.ratio.transpose();
    if (selection.rect.isValid())
        selection.rect.setSize(selection.rect.size().transposed());
    const QSize size = selection.rect.size();
    const bool wide = size.width() > size.height();
    // A set orientation follows the swapped rectangle: landscape with 300 x 200 turns into 200 x
    // 300 and portrait. Without a selection there is no shape to go by, and the two simply change
    // places.
    if (selection.orientation != ViewSelection::Automatic) {
        const bool toLandscape
            = (wide || !selection.rect.isValid()) && selection.orientation == ViewSelection::Portrait;
        selection.orientation = toLandscape ? ViewSelection::Landscape : ViewSelection::Portrait;
    } else if (size.width() != size.height() && orientationOf(size) != orientationOf(shown.size())) {
        // Automatic means the image's orientation, so a rectangle that now lies the other way
        // needs its own stored, or the next fit could work against the swap.
        selection.orientation = orientationOf(size);
    }
    fitSelection();
}

void MyBitmapView::moveSelectionTo(int x, int y)
{
    // The crop tool's fields echo every step of a drag back to here.
    if (dragMode == Selecting || QPoint(x, y) == selection.rect.topLeft())
        return;
    // In an image 1000 wide a selection of 300 leaves room for 700, so x = 800 becomes 700 and -5
    // becomes 0. For a selection larger than the image the room is negative and 0 wins.
    const QSize room = imageSize() - selection.rect.size();
    selection.rect.moveTo(qMax(0, qMin(x, room.width())), qMax(0, qMin(y, room.height())));
    update();
}

bool MyBitmapView::selectionSizeForRatio(int &width, int &height, bool &isRatio) const
{
    // The result tells whether a ratio or print size applies, and isRatio tells those two apart.
    // Otherwise the numbers are the current size in pixels, live during a drag.
    isRatio = selection.ratioMode == ViewSelection::FixedRatio;
    const bool constrained = isRatio || selection.ratioMode == ViewSelection::PrintSize;
    const QSize size = constrained ? selection.ratio : selectionRect().size();
    width = size.width();
    height = size.height();
    platform::trace("Selectiontype: %d  (%d %d)\n", selection.ratioMode, width, height);
    return constrained;
}

void MyBitmapView::customRatio(int &width, int &height) const
{
    const bool fixed = selection.ratioMode == ViewSelection::FixedRatio;
    width = fixed ? selection.ratio.width() : 0;
    height = fixed ? selection.ratio.height() : 0;
}

QRect MyBitmapView::selectionInFileOrientation() const
{
    // The selection is kept in the orientation on screen; turning it by the reverse of what was
    // applied gives the area as it lies in the file.
    return turnedRect(selectionRect(), reversedOrientation(appliedOrientation()), imageSize()).toRect();
}

void MyBitmapView::beginSelectionDrag(const QPoint &position)
{
    updateSelectionCursor(position);
    // Turning leaves the corners alone and needs just the starting angle, from which
    // rotateSelection works out every step anew.
    if (hitZone == RotationZone) {
        dragMode = Rotating;
        angleAtPress = selection.angle;
        return;
    }

    const QRect area = selection.rect;
    // The first corner is the anchor, which stays put, and the second follows the mouse. This
    // order already suits the right and bottom edges, the bottom right corner and a move of the
    // whole.
    std::pair corners(area.topLeft(), area.bottomRight());
    if (hitZone == NoZone) {
        emit selectionStarted();
        // A press outside begins with both corners on one pixel, so a click without movement can
        // be told by its size of 1 x 1.
        corners.first = corners.second = clampToImage(mapToImage(position));
        selection.angle = 0;
    } else if (hitZone == LeftEdge || hitZone == TopEdge || hitZone == TopLeftCorner) {
        // For the left edge the bottom right corner has to stay, so the two change places; the
        // cases below do the same for the other corners.
        corners = { area.bottomRight(), area.topLeft() };
    } else if (hitZone == TopRightCorner) {
        corners = { area.bottomLeft(), area.topRight() };
    } else if (hitZone == BottomLeftCorner) {
        corners = { area.topRight(), area.bottomLeft() };
    }
    std::tie(selection.anchor, selection.moving) = corners;
    dragMode = Selecting;
}

static QPoint squared(const QPoint &extent)
{
    // Takes the shorter side for both and keeps the signs: (30, -50) becomes (30, -30). The longer
    // one could reach past the image that the pixel was clamped to.
    const int side = qMin(qAbs(extent.x()), qAbs(extent.y()));
    return QPoint(extent.x() < 0 ? -side : side, extent.y() < 0 ? -side : side);
}

void MyBitmapView::dragSelection(const QPoint &position, Qt::KeyboardModifiers modifiers)
{
    updateNavigatorRect();
    QPoint pixel = clampToImage(mapToImage(position));
    // A turned selection is worked on as if it lay straight, so the mouse is turned back around
    // the stored rectangle's centre, which holds still during the drag.
    if (selection.isRotated())
        pixel = turnedAround(pixel, selection.rect.center(), -selection.angle);

    // An edge changes one coordinate, a corner both. The test for Shift is exact, so Shift
    // together with another key doesn't force a square.
    const bool verticalEdge = hitZone == LeftEdge || hitZone == RightEdge;
    const bool horizontalEdge = hitZone == TopEdge || hitZone == BottomEdge;
    if (hitZone == InsideSelection)
        dragWholeSelection(position);
    else if (verticalEdge)
        selection.moving.setX(pixel.x());
    else if (horizontalEdge)
        selection.moving.setY(pixel.y());
    else if (modifiers == Qt::ShiftModifier)
        selection.moving = selection.anchor + squared(pixel - selection.anchor);
    else
        selection.moving = pixel;
    // For the top and bottom edges the height was dragged, so the width has to follow; for the
    // rest it is the other way round.
    if (hitZone != InsideSelection && selection.ratioMode != ViewSelection::Free)
        selection.applyRatio(imageSize(), !horizontalEdge);

    // Comes after the corners are updated, because scrolling and the size label both read them.
    scrollTowards(position);
    update();
    showSizeLabel();
    if (hitZone == InsideSelection)
        emit selectionMoved(pixel.x(), pixel.y());
    else
        emit selectionChanged(pixel.x(), pixel.y());
}

void MyBitmapView::dragWholeSelection(const QPoint &position)
{
    // pressPoint includes the scroll offset of its time. A press at x = 100 unscrolled and a mouse
    // now at 130 with scroll 20 give a travel of 50, which is 25 image pixels at scale 2.
    const QPoint travel = position + scroll - pressPoint;
    QRect moved = selection.rect.translated(int(travel.x() / imageScale().x()), int(travel.y() / imageScale().y()));
    // The bounds of a turned selection differ from its stored rectangle, so this limit is applied
    // to straight ones.
    if (!selection.isRotated()) {
        const QSize room = imageSize() - moved.size();
        moved.moveTo(qMax(0, qMin(moved.x(), room.width())), qMax(0, qMin(moved.y(), room.height())));
    }
    // selection.rect keeps the starting place until the drag is committed, as the travel is
    // measured from there at every step.
    selection.anchor = moved.topLeft();
    selection.moving = moved.bottomRight();
}

void MyBitmapView::rotateSelection(const QPoint &position)
{
    const QPoint center = selection.rect.center();
    const QPoint from = clampToImage(mapToImage(pressPoint - scroll)) - center;
    const QPoint to = clampToImage(mapToImage(position)) - center;
    // The centre itself has no direction to measure an angle from.
    if (from.isNull() || to.isNull())
        return;
    // From a press right of the centre, (10, 0), to a mouse below it, (0, 10), the angle grows by
    // 90 degrees: clockwise, as y runs downwards.
    setSelectionAngle(angleAtPress + qRadiansToDegrees(std::atan2(to.y(), to.x()) - std::atan2(from.y(), from.x())));
}

// On the outer edges of the corner's pixel.
QPoint MyBitmapView::movingCornerInWidget() const
{
    const QPoint extent = selection.moving - selection.anchor;
    // With the anchor at (10, 10), a moving corner at (19, 19) gives (20, 20), while one at (5, 5)
    // stays as it is, being the outer edge already.
    QPoint corner = selection.moving + QPoint(extent.x() >= 0, extent.y() >= 0);
    // A selection that is moved as a whole turns around its new centre; one that is resized turns
    // around the old centre until it is committed.
    if (selection.isRotated())
        corner = turnedAround(
            corner, (hitZone == InsideSelection ? selection.spanned() : selection.rect).center(), selection.angle);
    return mapFromImage(corner);
}

void MyBitmapView::scrollTowards(const QPoint &position)
{
    if (rect().contains(position))
        return;
    // The mouse decides whether to scroll, this point how far. When resizing it is the corner, so
    // a mouse far outside doesn't scroll beyond what the selection reaches.
    const QPoint reference = hitZone == InsideSelection ? position : movingCornerInWidget();
    // For a length of 800, -15 gives -15, 820 gives 20 and anything between gives 0.
    const auto beyond = [](int value, int length) { return value < 0 ? value : qMax(value - length, 0); };
    const bool sideways = beyond(position.x(), width()) && hitZone != TopEdge && hitZone != BottomEdge;
    const bool upOrDown = beyond(position.y(), height()) && hitZone != LeftEdge && hitZone != RightEdge;
    scrollTo(
        scroll + QPoint(sideways ? beyond(reference.x(), width()) : 0, upOrDown ? beyond(reference.y(), height()) : 0));
}

void MyBitmapView::showSizeLabel()
{
    if (!sizeLabel) {
        sizeLabel = new InfoLabel(this);
        sizeLabel->setWordWrap(false);
        sizeLabel->setAutoFillBackground(false);
        sizeLabel->setStyleSheet("QLabel { padding: 4px 4px 4px 4px; border-radius: 5px; border: 1px solid #90666666; "
                                 "background: #90303030; color: white;}");
    }
    const QRect area = selection.spanned();
    sizeLabel->setText(QString("%1 x %2").arg(area.width()).arg(area.height()));
    // The label's size is read below to place it, so it has to match the new text first.
    sizeLabel->adjustSize();

    const int gap = 8;
    const QPoint extent = selection.moving - selection.anchor;
    const QSize label = sizeLabel->size();
    // Beside the moving corner, on the side away from the anchor, so that the label doesn't cover
    // the selection.
    const QPoint place = movingCornerInWidget()
        + QPoint(extent.x() < 0 ? -label.width() - gap : gap, extent.y() < 0 ? -label.height() - gap : gap);
    // Kept inside the view; if the label is larger than that, its top left part stays visible.
    sizeLabel->move(
        qMax(0, qMin(place.x(), width() - label.width())), qMax(0, qMin(place.y(), height() - label.height())));
    sizeLabel->show();
}

// False when the drag was a mere click, which drops the selection.
bool MyBitmapView::commitSelectionDrag()
{
    // Both corners belong to the area, so equal ones span 1 x 1 and not 0 x 0.
    QRect area = selection.spanned();
    if (area.width() == 1 && area.height() == 1) {
        dropSelection();
        return false;
    }
    // The area was drawn turned around the old centre, and from now on turns around its own.
    if (selection.isRotated() && hitZone != InsideSelection)
        area.translate(turnedAround(area.center(), selection.rect.center(), selection.angle) - area.center());
    selection.rect = area;
    // A stored orientation follows the shape that was drawn, so that a later fit doesn't turn it;
    // Automatic stays.
    if (selection.orientation != ViewSelection::Automatic)
        selection.orientation = orientationOf(area.size());
    return true;
}
