// Shows and edits the rating and the colour label in the properties tree. An edit goes to the file list's model,
// not into the tree. GUI thread.
#pragma once

#include <QStyledItemDelegate>

class ColourLabelItemDelegate;
class PreviewInfo;
class RatingItemDelegate;

class InfoItemDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    static constexpr int RowKindRole = Qt::UserRole + 3;
    enum RowKind { RatingRow = 10, ColorLabelRow = 11 };

    InfoItemDelegate(PreviewInfo *host, QObject *parent);

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;

private:
    QStyledItemDelegate *delegateOf(const QModelIndex &index) const;
    QModelIndex fileOf(const QModelIndex &index) const; // invalid once the list has dropped the file

    PreviewInfo *host;
    RatingItemDelegate *rating;
    ColourLabelItemDelegate *label;
};
