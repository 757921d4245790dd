#include "widgets/themedmenu.h"

#include "widgets/theme/theme.h"

#include <QStyleOptionMenuItem>

ThemedMenu::ThemedMenu(QWidget *parent)
    : ThemedMenu(QString(), parent)
{
}

ThemedMenu::ThemedMenu(const QString &title, QWidget *parent)
    : QMenu(title, parent)
{
    setWindowFlags(windowFlags() | Qt::Popup | Qt::FramelessWindowHint);
}

void ThemedMenu::paintEvent(QPaintEvent *event)
{
    if (currentTheme() != Theme::Dark) {
        QMenu::paintEvent(event);
        return;
    }
    QPainter painter(this);
    painter.fillRect(rect(), QColor(42, 42, 42));
    for (QAction *action : actions()) {
        const QRect place = actionGeometry(action);
        if (!place.intersects(event->rect()))
            continue;
        QStyleOptionMenuItem option;
        initStyleOption(&option, action);
        option.rect = place;
        style()->drawControl(QStyle::CE_MenuItem, &option, &painter, this);
    }
    // Without an edge it would melt into the thumbnails behind it.
    QStyleOptionFrame frame;
    frame.initFrom(this);
    style()->drawPrimitive(QStyle::PE_FrameMenu, &frame, &painter, this);
}

#include "moc_themedmenu.cpp"
