// A list of files on its way between views, commands and dialogs: a view's selection, a drop, the
// clipboard. An entry names its file by a model's row, a path or a URL. A value; the records that
// it points to stay their model's.
#pragma once

#include <QMetaType>
#include <QPersistentModelIndex>
#include <QStringList>
#include <QUrl>
#include <QVector>

class ItemData;
class QItemSelectionModel;
class QMimeData;
class SelectionSource;

class ItemSelection {
public:
    struct Item {
        enum Kind { Row = 1, Path = 2, Url = 3 };

        Item() = default;
        Item(const QPersistentModelIndex &index, bool companion = false);
        Item(const QModelIndex &index, bool companion = false);
        Item(QAbstractItemModel *model, int row, bool companion = false);
        explicit Item(const QString &path, bool companion = false);
        explicit Item(ItemData *item, bool companion = false);
        explicit Item(const QUrl &url);

        // Null, and an empty path, once the row of a persistent index is gone.
        ItemData *itemData() const;
        QString filePath() const;
        QString localFilePath() const; // see localFilePaths; empty when the user has given up
        QModelIndex modelIndex() const;
        int row() const;
        bool isValid() const;

        int kind = Path;
        QModelIndex index;
        QPersistentModelIndex persistent;
        QString path;
        ItemData *item = nullptr;
        QUrl url;
        bool companion = false;
    };

    ItemSelection() = default;
    explicit ItemSelection(const QList<QUrl> &urls);
    // From a drop or the clipboard. fromSource: the drag started in a view of this model.
    ItemSelection(QObject *model, const QMimeData *data, bool fromSource);
    static ItemSelection fromPaths(const QStringList &paths);
    // Folders included, with persistent indexes. withTagged may ask which group is meant.
    static ItemSelection fromSelection(const SelectionSource &source, bool withTagged, bool withCompanions);

    int count() const { return entries.size(); }
    int size() const { return entries.size(); }
    bool isEmpty() const { return entries.isEmpty(); }
    const Item &at(int i) const { return entries.at(i); }
    const Item &operator[](int i) const { return entries.at(i); }
    QVector<Item>::const_iterator begin() const { return entries.begin(); }
    QVector<Item>::const_iterator end() const { return entries.end(); }

    ItemData *itemData(int i) const; // null without a model
    QString filePath(int i) const { return at(i).filePath(); }
    QStringList filePaths() const;
    // For other programs: entries of an archive, folders too, are extracted first. One that can't be keeps
    // its path below the archive file, which names it in messages and leads to no other file.
    QStringList localFilePaths() const;
    QModelIndex modelIndex(int i) const { return at(i).modelIndex(); }
    int row(int i) const { return at(i).row(); }
    QVector<int> rows() const; // of the files that are still in the list
    QUrl url(int i) const;     // only a remote one
    bool containsFile(const QString &path, bool lowerCase = false) const;

    void append(const Item &item) { entries.append(item); }
    void clear() { entries.clear(); }
    void addCompanions();
    // For a deletion: what also belongs to a file that stays, stays.
    void removeSharedCompanions();

    QAbstractItemModel *model() const { return itemModel; }
    void setModel(QAbstractItemModel *model) { itemModel = model; }
    QItemSelectionModel *selectionModel() const { return viewSelection; }
    void setSelectionModel(QItemSelectionModel *model) { viewSelection = model; }

private:
    QVector<Item> entries;
    QAbstractItemModel *itemModel = nullptr;
    QItemSelectionModel *viewSelection = nullptr;
};

Q_DECLARE_METATYPE(ItemSelection)
