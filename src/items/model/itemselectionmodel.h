// The selection of a file view, with the commands that select files and step through them. The model is always an
// ItemModel. Owned by the view's host; GUI thread.
#pragma once

#include <QItemSelectionModel>
#include <QRandomGenerator>

#include <functional>

class ItemData;
class ItemModel;

class ItemSelectionModel : public QItemSelectionModel {
    Q_OBJECT

public:
    enum Step { CurrentFile, FirstFile, LastFile, PreviousFile, NextFile, RandomFile };

    explicit ItemSelectionModel(QAbstractItemModel *model, QObject *parent = nullptr);

    ItemModel *itemModel() const;

    // Always whole rows, so that the list and the details view show the same selection.
    void select(const QItemSelection &selection, SelectionFlags command) override;
    using QItemSelectionModel::select;

    void setCurrentRow(int row);
    bool setCurrentFilename(const QString &filename);
    void selectFiles(const QStringList &paths);
    void selectFirstFile();
    // The user has seen this file last, in another window. Several that are selected with it stay so, as do those that
    // he has gathered since he opened that window, when `selectedBefore` were. When it isn't listed, none does, or the
    // next command would work on a file that he has left behind.
    void returnTo(const QString &file, const QStringList &selectedBefore);

    // The selected indexes of column 0, in row order.
    QModelIndexList selectedRows() const;
    int currentRow() const;
    ItemData *currentItem() const;
    QString currentFilePath() const;

    // The file that a Step leads to among those that pass an ItemData::Filter; null when none.
    ItemData *getNext(int type, quint32 filter, bool wrap);
    quint32 randomNumber() { return generator.generate(); }

signals:
    // Hides Qt's signal of this name: connect that one as &QItemSelectionModel::currentChanged.
    void currentChanged(int idx, uint flags);

public slots:
    void previousFile();
    void nextFile();
    void firstFile();
    void lastFile();
    void selectAll(bool extended_mode);
    void selectNone();
    void invertSelection();
    void selectAllImages();
    void selectAllFiles();
    void selectTagged();
    void selectFilename(const QString &filename);
    void onCurrentChanged(const QModelIndex &index);

private:
    int rowCount() const;
    int randomRow();
    void selectOnly(const std::function<bool(int row)> &wanted);

    QRandomGenerator generator;
};

// The rows whose column 0 is selected, ascending.
QVector<int> selectedRowNumbers(const QItemSelectionModel *selectionModel);
