// Show and edit the rating or the colour label of the ItemData that an index carries under
// ItemModel::ItemDataPointerRole. setModelData wants an ItemModel and one of its rows. GUI thread.
#pragma once

#include <QStyledItemDelegate>

class RatingItemDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    // starRow: one star for each point, instead of one icon with the number.
    explicit RatingItemDelegate(QObject *parent = nullptr, bool starRow = false);

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;

    bool fullCellRect = true; // centred in the cell; else at its left edge
    bool showName = false;
    bool starRow;
};

class ColourLabelItemDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;

    bool fullCell = true;
    bool showName = false;
};
