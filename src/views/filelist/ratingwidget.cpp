#include "views/filelist/ratingwidget.h"

#include "core/icons.h"

#include <QStyleOption>

static const int iconSide = 20;
static const int iconCount = 6;

RatingWidget::RatingWidget(QWidget *parent)
    : QWidget(parent)
{
    setMouseTracking(true);
    setCursor(Qt::PointingHandCursor);
    setFocusPolicy(Qt::TabFocus);
    setAccessibleName(tr("Rating"));
}

void RatingWidget::setRating(int rating)
{
    value = rating;
    setAccessibleDescription(rating < 0 ? QString() : tr("%n star(s)", nullptr, rating));
    update();
}

QSize RatingWidget::sizeHint() const
{
    return { iconCount * iconSide, iconSide };
}

QRect RatingWidget::iconRect(int index) const
{
    return { (width() - iconCount * iconSide) / 2 + index * iconSide, (height() - iconSide) / 2, iconSide, iconSide };
}

int RatingWidget::iconAt(int x) const
{
    const int offset = x - iconRect(0).x();
    return offset >= 0 && offset < iconCount * iconSide ? offset / iconSide : -1;
}

void RatingWidget::choose(int rating)
{
    if (value < 0 || rating < 0 || rating >= iconCount || rating == value)
        return;
    setRating(rating);
    emit ratingChanged(rating);
}

void RatingWidget::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        choose(iconAt(event->x()));
}

void RatingWidget::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    if (key == Qt::Key_Left || key == Qt::Key_Right)
        choose(value + (key == Qt::Key_Left ? -1 : 1));
    else if (key >= Qt::Key_0 && key < Qt::Key_0 + iconCount)
        choose(key - Qt::Key_0);
    else
        QWidget::keyPressEvent(event);
}

void RatingWidget::mouseMoveEvent(QMouseEvent *event)
{
    const int index = iconAt(event->x());
    if (value >= 0 && std::exchange(hoverIndex, index) != index)
        update();
}

void RatingWidget::leaveEvent(QEvent *)
{
    hoverIndex = -1;
    update();
}

void RatingWidget::paintEvent(QPaintEvent *)
{
    if (value < 0)
        return;
    QPainter painter(this);
    if (hasFocus()) {
        QStyleOptionFocusRect frame;
        frame.initFrom(this);
        frame.rect = iconRect(0).united(iconRect(iconCount - 1));
        style()->drawPrimitive(QStyle::PE_FrameFocusRect, &frame, &painter, this);
    }
    const int shown = hoverIndex >= 0 ? hoverIndex : value;
    const QIcon::Mode lit = hoverIndex >= 0 ? QIcon::Selected : QIcon::Normal;
    for (int i = 0; i < iconCount; ++i) {
        namedIcon(QStringLiteral("rating%1.png").arg(i))
            .paint(&painter, iconRect(i), Qt::AlignCenter, i <= shown ? lit : QIcon::Disabled);
    }
}

#include "moc_ratingwidget.cpp"
