// The groups of alike files as a table: a row for each group, its reference in the first column. Files are known
// by row and column, so a selection stays where it is when a row is put into another order. GUI thread.
#pragma once

#include "image/loadparams.h"
#include "tools/search/similar/similarfileentry.h"
#include "widgets/diskanswer.h"

#include <QAbstractItemModel>
#include <QFileIconProvider>
#include <QStyledItemDelegate>

class SimilarEntryModel : public QAbstractItemModel {
    Q_OBJECT

public:
    enum Role { MarkedRowRole = Qt::UserRole + 1, GroupSizeRole };
    enum SortType { ByName = 0, ByDate = 1, BySize = 2, BySimilarity = 3 };

    SimilarEntryModel(const QVector<SimilarFiles> &groups, SimilarMethod method, QObject *parent);
    ~SimilarEntryModel() override;

    // Null for an index that is not valid any more.
    SimilarFile entry(const QModelIndex &index) const;
    int groupSize(int row) const { return groups.value(row).size(); }
    // The other files of its groups.
    SimilarFiles othersWith(const SimilarFile &file) const;
    // From every group. One that would keep a single file goes as a whole.
    void removeEntry(const SimilarFile &file);
    void useAsReference(const QModelIndex &index);
    // At most 64 x 64 pixels; null until it is loaded.
    QImage preview(const QModelIndex &index);

    // The column is a SortType.
    void sort(int column, Qt::SortOrder order = Qt::AscendingOrder) override;

    QModelIndex index(int row, int column, const QModelIndex &parent = QModelIndex()) const override;
    QModelIndex parent(const QModelIndex &) const override { return QModelIndex(); }
    int rowCount(const QModelIndex &parent = QModelIndex()) const override;
    int columnCount(const QModelIndex & = QModelIndex()) const override { return columns; }
    bool hasChildren(const QModelIndex &parent = QModelIndex()) const override { return !parent.isValid(); }
    QVariant data(const QModelIndex &index, int role) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;
    Qt::ItemFlags flags(const QModelIndex &) const override { return Qt::ItemIsSelectable | Qt::ItemIsEnabled; }

private:
    void sortForMethod(SimilarMethod method);
    void removeFromGroup(int row, int column);
    void updateRow(int row);

    QVector<SimilarFiles> groups;
    int columns = 0; // of the largest group at the start
    int markedRow = -1;
    const ThumbLoadParams loadParams;
    std::unique_ptr<QThreadPool, LeaveBehind> loaders{ newDiskPool(QThread::idealThreadCount()) };
};

// Paints a file as its thumbnail with the name below.
class SimilarEntryDelegate : public QStyledItemDelegate {
public:
    explicit SimilarEntryDelegate(SimilarEntryModel *model);

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;

private:
    SimilarEntryModel *const model;
    QFileIconProvider icons;
};
