#include "views/filelist/ratingwidget.h"

#include "core/icons.h"

static const int iconSide = 20;
static const int iconCount = 6;

RatingWidget::RatingWidget(QWidget *parent)
    : QWidget(parent)
{
    setMouseTracking(true);
    setCursor(Qt::PointingHandCursor);
}

void RatingWidget::setRating(int rating)
{
    value = rating;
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

void RatingWidget::mouseReleaseEvent(QMouseEvent *event)
{
    const int chosen = iconAt(event->x());
    if (value < 0 || event->button() != Qt::LeftButton || chosen < 0 || chosen == value)
        return;
    setRating(chosen);
    emit ratingChanged(chosen);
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
    const int shown = hoverIndex >= 0 ? hoverIndex : value;
    const QIcon::Mode lit = hoverIndex >= 0 ? QIcon::Selected : QIcon::Normal;
    for (int i = 0; i < iconCount; ++i) {
        namedIcon(QStringLiteral("rating%1.png").arg(i))
            .paint(&painter, iconRect(i), Qt::AlignCenter, i <= shown ? lit : QIcon::Disabled);
    }
}

#include "moc_ratingwidget.cpp"
