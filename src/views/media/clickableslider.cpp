#include "views/media/clickableslider.h"

#include <QMouseEvent>
#include <QStyleOptionSlider>

void ClickableSlider::mousePressEvent(QMouseEvent *event)
{
    QStyleOptionSlider option;
    initStyleOption(&option);
    const QRect handle = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
    if (event->button() != Qt::LeftButton || handle.contains(event->pos())) {
        QSlider::mousePressEvent(event);
        return;
    }

    const bool horizontal = orientation() == Qt::Horizontal;
    const double half = (horizontal ? handle.width() : handle.height()) / 2.0 + 0.5;
    const double travel = qMax(1.0, (horizontal ? width() : height()) - 2 * half);
    const double share = qBound(0.0, ((horizontal ? event->x() : height() - event->y()) - half) / travel, 1.0);
    const int offset = int(share * (double(maximum()) - minimum()));
    setValue(invertedAppearance() ? maximum() - offset : minimum() + offset);
    event->accept();
}
