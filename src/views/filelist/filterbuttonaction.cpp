#include "views/filelist/filterbuttonaction.h"

#include "core/icons.h"

#include <QStyleOptionMenuItem>

static const char *const operatorIcons[] = { "op_less.png", "op_equal.png", "op_more.png" };
static const int choiceCount = std::size(operatorIcons);

QSize FilterButtonWidget::sizeHint() const
{
    return { 64, 20 };
}

QRect FilterButtonWidget::cellRect(int index) const
{
    return { 32 + index * ((width() - 32) / choiceCount), 0, 20, height() };
}

void FilterButtonWidget::mousePressEvent(QMouseEvent *event)
{
    for (int i = 0; i < choiceCount; ++i) {
        if (cellRect(i).contains(event->pos()))
            choice = i;
    }
    update();
    event->ignore();
}

void FilterButtonWidget::mouseReleaseEvent(QMouseEvent *event)
{
    event->ignore();
}

void FilterButtonWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    QStyleOptionMenuItem option;
    option.initFrom(this);
    option.menuItemType = QStyleOptionMenuItem::EmptyArea;
    style()->drawControl(QStyle::CE_MenuEmptyArea, &option, &painter, this);

    option.menuItemType = QStyleOptionMenuItem::Normal;
    for (int i = 0; i < choiceCount; ++i) {
        option.rect = cellRect(i);
        option.icon = namedIcon(operatorIcons[i]);
        option.state = i == choice ? QStyle::State_Enabled | QStyle::State_Selected : QStyle::State_None;
        style()->drawControl(QStyle::CE_MenuItem, &option, &painter, this);
    }
}

FilterButtonAction::FilterButtonAction(QObject *parent)
    : QWidgetAction(parent)
{
}

QWidget *FilterButtonAction::createWidget(QWidget *parent)
{
    lastWidget = new FilterButtonWidget(parent);
    return lastWidget;
}

#include "moc_filterbuttonaction.cpp"
