#include "widgets/flowlayout.h"

#include <QStyle>

FlowLayout::FlowLayout(int margin, int hSpacing, int vSpacing)
    : FlowLayout(nullptr, margin, hSpacing, vSpacing)
{
}

FlowLayout::FlowLayout(QWidget *parent, int margin, int hSpacing, int vSpacing)
    : QLayout(parent)
    , horizontalSpacing(hSpacing)
    , verticalSpacing(vSpacing)
{
    setContentsMargins(margin, margin, margin, margin);
}

FlowLayout::~FlowLayout()
{
    qDeleteAll(items);
}

void FlowLayout::insertWidget(int index, QWidget *widget)
{
    addWidget(widget);
    if (index >= 0 && index < items.size())
        items.move(items.size() - 1, index);
}

void FlowLayout::addItem(QLayoutItem *item)
{
    items.append(item);
    invalidate();
}

int FlowLayout::count() const
{
    return items.size();
}

QLayoutItem *FlowLayout::itemAt(int index) const
{
    return items.value(index);
}

QLayoutItem *FlowLayout::takeAt(int index)
{
    return itemAt(index) ? items.takeAt(index) : nullptr;
}

Qt::Orientations FlowLayout::expandingDirections() const
{
    return {};
}

bool FlowLayout::hasHeightForWidth() const
{
    return true;
}

int FlowLayout::heightForWidth(int width) const
{
    return doLayout(QRect(0, 0, width, 0), true);
}

void FlowLayout::setGeometry(const QRect &rect)
{
    QLayout::setGeometry(rect);
    doLayout(rect, false);
}

QSize FlowLayout::minimumSize() const
{
    QSize largest(0, 0);
    for (const QLayoutItem *item : items)
        largest = largest.expandedTo(item->minimumSize());
    return largest.grownBy(contentsMargins());
}

QSize FlowLayout::sizeHint() const
{
    return minimumSize();
}

int FlowLayout::smartSpacing(Qt::Orientation orientation, const QWidget *widget) const
{
    const bool horizontal = orientation == Qt::Horizontal;
    int space = horizontal ? horizontalSpacing : verticalSpacing;
    if (space >= 0)
        return space;

    if (auto *host = qobject_cast<QWidget *>(parent()))
        space = host->style()->pixelMetric(
            horizontal ? QStyle::PM_LayoutHorizontalSpacing : QStyle::PM_LayoutVerticalSpacing, nullptr, host);
    else if (auto *outer = qobject_cast<QLayout *>(parent()))
        space = outer->spacing();
    if (space < 0 && widget)
        space = widget->style()->layoutSpacing(QSizePolicy::PushButton, QSizePolicy::PushButton, orientation);
    return std::max(space, 0);
}

int FlowLayout::doLayout(const QRect &rect, bool testOnly) const
{
    const QRect inner = rect.marginsRemoved(contentsMargins());
    QPoint next = inner.topLeft();
    int rowHeight = 0;
    for (QLayoutItem *item : items) {
        if (item->widget() && item->isEmpty())
            continue;
        const QSize size = item->sizeHint();
        if (next.x() + size.width() > inner.right() && rowHeight > 0) {
            next = QPoint(inner.left(), next.y() + rowHeight + smartSpacing(Qt::Vertical, item->widget()));
            rowHeight = 0;
        }
        if (!testOnly)
            item->setGeometry(QRect(next, size));
        next.rx() += size.width() + smartSpacing(Qt::Horizontal, item->widget());
        rowHeight = std::max(rowHeight, size.height());
    }
    return next.y() + rowHeight - rect.top() + contentsMargins().bottom();
}
