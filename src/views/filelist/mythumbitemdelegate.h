// Paints and sizes the cells of a MyThumbListView. GUI thread; the appearance must outlive it.
#pragma once

#include <QStyledItemDelegate>

class ItemData;
struct ThumbAppearance;

class MyThumbItemDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    explicit MyThumbItemDelegate(ThumbAppearance *appearance, QObject *parent = nullptr);

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void updateEditorGeometry(
        QWidget *editor, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

    // After the appearance's label font has changed.
    void updateFonts();
    void setLabelMode(bool labels, bool nameOnly);
    QRect editorRect(const QRect &cell) const;

    bool thumbMode = false; // else icons and names, as any list has them

public slots:
    void enterItem(int idx, bool show_rating);

private:
    void paintBackground(QPainter *painter, const QStyleOptionViewItem &option, bool hovered) const;
    void paintPicture(QPainter *painter, const QRect &area, const ItemData *item, bool selected) const;
    void paintCountBadge(QPainter *painter, const QRect &area, const ItemData *item) const;
    void paintLabels(QPainter *painter, const QStyleOptionViewItem &option, const ItemData *item) const;
    bool hasWideFrame() const;
    int quickTextWidth(const QString &text, const QStyleOptionViewItem &option) const;

    int hoverRow = -1;
    bool showRating = true;
    int lineHeight = 0;
    bool showLabels = true;
    bool showName = false;
    QFont smallFont;
    ThumbAppearance *appearance;
    mutable QFont measuredFont;
    mutable QHash<QChar, qreal> letterWidths;
};

// The size at which a cell shows the item's thumbnail in a box.
QSize fittedThumbSize(const QSize &thumbnail, const QSize &fullSize, const QSize &box);
