// The drag data of the file views. Other programs get URLs; our own views also find the dragged
// entries and rows. Made by an ItemModel and owned by the drag.
#pragma once

#include "items/model/itemselection.h"

#include <QMimeData>

class ItemMimeData : public QMimeData {
    Q_OBJECT

public:
    static QString itemListFormat() { return QStringLiteral("lumora/item-list"); }
    static QString indexListFormat() { return QStringLiteral("lumora/index-list"); }

    bool hasFormat(const QString &format) const override;

    ItemSelection selection;
    QList<int> rows;
};
