// The delegates of the two tree views of a MyThumbView, which owns them. GUI thread.
#pragma once

#include <QStyledItemDelegate>

class ItemData;
class QLineEdit;
struct ThumbAppearance;

// A row with the thumbnail at the left and five lines of text beside it.
class MyDetailItemDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    explicit MyDetailItemDelegate(ThumbAppearance *appearance, QObject *parent = nullptr);

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;
    void updateEditorGeometry(
        QWidget *editor, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

    void resetLineHeight();
    QRect nameRect(const QRect &cell) const;

    bool thumbMode = false;

private:
    int tagBoxWidth() const;
    QRect textRect(const QRect &cell) const;
    void paintPicture(QPainter *painter, const QRect &area, const ItemData *item, bool selected) const;
    void paintTexts(QPainter *painter, const QStyleOptionViewItem &option, const ItemData *item) const;

    int lineHeight = 16;
    ThumbAppearance *appearance;
};

// The "Info" column: the item's information markers.
class IconsItemDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
};
