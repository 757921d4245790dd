/*
 * Draws a picture and, while the animation runs, its change to the next one. The animation moves
 * the value property from 0 to 1, each step repaints, and at the end next becomes current and
 * finished() goes out. The bounds follow current alone, so they change only at the end of a
 * transition.
 */
#include "tools/slideshow/pixmapitem.h"

#include "tools/slideshow/transitions.h"

#include <QGraphicsView>
#include <QPainter>

PixmapItem::PixmapItem()
{
    animation.setStartValue(0.0);
    animation.setEndValue(1.0);
    connect(&animation, &QPropertyAnimation::finished, this, &PixmapItem::onAnimationFinished);
}

void PixmapItem::setNextPixmap(const QPixmap &pixmap, int newTransition, int durationMs)
{
    if (current.isNull()) {
        setCurrent(pixmap);
        emit finished();
        return;
    }
    next = pixmap;
    transition = newTransition;
    // Even without an effect the change goes through the animation, for 1 ms, so finished() comes
    // by the same path.
    animation.setDuration(transition == NoTransition ? 1 : qMax(durationMs, 1));
    // Does nothing while the animation is running: the new picture then just takes over the
    // progress made so far.
    animation.start();
}

void PixmapItem::replacePixmap(const QPixmap &pixmap)
{
    // During a transition current is on its way out, so the new frame belongs to next.
    if (isChanging())
        next = pixmap;
    else
        setCurrent(pixmap);
}

void PixmapItem::setCurrent(const QPixmap &pixmap)
{
    // Has to come before current changes, because boundingRect() depends on it and the scene must
    // learn of the old bounds first.
    prepareGeometryChange();
    current = pixmap;
    update();
}

void PixmapItem::setValue(qreal value)
{
    progress = float(value);
    update();
}

void PixmapItem::onAnimationFinished()
{
    // The state is reset before the signal, so a receiver finds the item at rest.
    progress = 0;
    transition = NoTransition;
    setCurrent(std::exchange(next, QPixmap()));
    emit finished();
}

void PixmapItem::paint(QPainter *painter, const QStyleOptionGraphicsItem *, QWidget *)
{
    painter->setClipRect(boundingRect());
    painter->setRenderHint(QPainter::Antialiasing);
    if (transition == NoTransition)
        painter->drawPixmap(0, 0, current);
    else if (!next.isNull())
        paintTransition(painter, transition, current, next, boundingRect().size(), progress);
}

void fitItemInView(QGraphicsView *view, const QGraphicsItem *item)
{
    const QRectF bounds = item->boundingRect();
    const QSizeF area = view->viewport()->size();
    // Before the first picture the bounds are empty, and the division below would be by zero.
    if (!view->scene() || bounds.isEmpty() || area.isEmpty())
        return;
    // The smaller ratio lets the whole item fit: 2000 x 1000 in a view of 1000 x 1000 gives 0.5.
    const qreal scale = qMin(area.width() / bounds.width(), area.height() / bounds.height());
    view->setTransform(QTransform::fromScale(scale, scale));
    view->centerOn(item);
}

#include "moc_pixmapitem.cpp"
