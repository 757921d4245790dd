// List items that show the colours they stand for. An invalid colour leaves the list's own.
#pragma once

#include <QListWidgetItem>

// The role is Qt::ForegroundRole or Qt::BackgroundRole.
inline void setItemColor(QListWidgetItem *item, int role, const QColor &color)
{
    item->setData(role, color.isValid() ? QVariant(QBrush(color)) : QVariant());
}

inline QColor itemColor(const QListWidgetItem *item, int role)
{
    const QVariant brush = item->data(role);
    return brush.isValid() ? brush.value<QBrush>().color() : QColor();
}
