// The picture on the screen, and its change to the next one. Added to a scene by its owner. GUI thread.
#pragma once

#include <QGraphicsItem>
#include <QObject>
#include <QPixmap>
#include <QPropertyAnimation>

class PixmapItem : public QObject, public QGraphicsItem {
    Q_OBJECT
    Q_INTERFACES(QGraphicsItem)
    Q_PROPERTY(qreal value READ value WRITE setValue)

public:
    PixmapItem();

    // With a transition if there is a picture already. Given during a transition, it takes the place of the coming
    // picture. Null empties the screen.
    void setNextPixmap(const QPixmap &pixmap, int transition, int durationMs);
    // At once and without a signal, as for the frames of an animation.
    void replacePixmap(const QPixmap &pixmap);
    bool isChanging() const { return animation.state() == QAbstractAnimation::Running; }

    QRectF boundingRect() const override { return QRectF(QPointF(), current.size()); }
    void paint(QPainter *painter, const QStyleOptionGraphicsItem *option, QWidget *widget) override;

signals:
    // A picture has become the one on the screen. Comes from within setNextPixmap() if there was none.
    void finished();

public slots:
    void setValue(qreal progress);
    qreal value() const { return progress; }
    void onAnimationFinished();

private:
    void setCurrent(const QPixmap &pixmap);

    QPixmap current, next;
    float progress = 0;
    int transition = 0;
    QPropertyAnimation animation{ this, "value" };
};

// Without the margin that Qt's own fitInView() leaves.
class QGraphicsView;
void fitItemInView(QGraphicsView *view, const QGraphicsItem *item);
