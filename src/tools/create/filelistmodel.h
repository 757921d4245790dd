// The pages of a multi-page file to be, in their order: a list of files or of single pages in them. GUI thread.
#pragma once

#include "image/picturesource.h"

#include <QAbstractTableModel>
#include <QImage>
#include <QStyledItemDelegate>

struct PageEntry {
    PictureSource picture;
    QImage thumbnail = {};
};

class FileListModel : public QAbstractTableModel {
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    const QList<PageEntry> &entries() const { return pages; }
    void setEntries(const QList<PageEntry> &entries);
    void remove(QList<int> rows);
    void move(int row, int target); // to a neighbour's place

    int rowCount(const QModelIndex &parent = QModelIndex()) const override;
    int columnCount(const QModelIndex &parent = QModelIndex()) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

private:
    enum Column { Name, Folder, ColumnCount };

    QList<PageEntry> pages;
};

// For the plain list, which shows the same model without its thumbnails.
class EmptyItemDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;

protected:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override;
};
