// Shows the manager's category tree in item views, with check states for a set of files, renaming in place and
// moving by drag and drop. Indexes carry their CategoryNode; the model owns none. GUI thread.
#pragma once

#include "items/categories/categorynode.h"

#include <QAbstractItemModel>
#include <QFont>
#include <QHash>
#include <QPointer>
#include <QTimer>

#include <optional>

class ItemModel;

class CategoryModel : public QAbstractItemModel {
    Q_OBJECT

public:
    static constexpr int TagIdRole = Qt::UserRole + 1;
    static constexpr const char *mimeType = "application/category.lumora";

    explicit CategoryModel(QObject *parent = nullptr, bool showCounts = false, const QFont &font = {});

    virtual CategoryNode *nodeFromIndex(const QModelIndex &index) const;
    virtual QModelIndex indexOf(const CategoryNode *node) const;
    virtual void deleteCategory(const QModelIndex &index);

    QModelIndex addCategory(const QModelIndex &parent, const QString &label, int row = -1, bool hidden = false,
        const QString &description = {}, const QString &shortcut = {});
    QModelIndex indexOfTag(int tagId) const;
    QString categoryPath(const QModelIndex &index) const;
    bool isCategoryNode(const QModelIndex &index) const;
    bool isCategory(const QModelIndex &index) const;         // may be renamed
    bool isEditableCategory(const QModelIndex &index) const; // may be deleted

    // The files by image id, below 0 for those that have none yet, and by tag id Qt::Checked (all of them
    // carry it) or Qt::PartiallyChecked.
    void setFiles(
        QAbstractItemModel *fileModel, const QHash<int, QPersistentModelIndex> &files, const QHash<int, int> &states);
    void setChecked(const QModelIndex &index, bool checked);
    // A click reaches the catalog by itself, at once. The files are written here, once for all the clicks.
    void checkAndSave();
    // Reads the states from the catalog again; true when they have changed.
    bool reloadStates();
    static std::optional<QHash<int, int>> statesOfImages(const QVector<int> &imageIds);

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    bool hasChildren(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    bool removeRows(int row, int count, const QModelIndex &parent = {}) override;

    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override;
    bool canDropMimeData(
        const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent) const override;
    bool dropMimeData(
        const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent) override;
    Qt::DropActions supportedDropActions() const override;

    bool readOnly = false;    // no check boxes, no editing
    bool checkParents = true; // false overrules the setting that checks the ancestors too

signals:
    void categoryChanged(int id, bool set);

protected:
    CategoryNode *root;
    QHash<int, int> checkStates;
    QHash<int, int> savedStates;
    QHash<int, int> statesInFiles; // as they were when the files were last written
    QHash<int, QPersistentModelIndex> files;
    QPointer<QAbstractItemModel> fileModel;
    bool showCounts;
    bool dirty = false;
    QTimer saveTimer{ this };
    QFont hiddenFont;

private slots:
    void onModelCountChecked();
    void onModelDataChanged(const CategoryNode *node);
    void onModelBeginRemoveRows(const CategoryNode *parent, int row, int count);
    void onModelEndRemoveRows();
    void onModelBeginInsertRows(const CategoryNode *parent, int start, int end);
    void onModelEndInsertRows();
    void onModelBeginMoveRows(const CategoryNode *node, const CategoryNode *parent, int dstRow);
    void onModelEndMoveRows();

private:
    struct StateChange {
        bool isEmpty() const { return added.isEmpty() && removed.isEmpty(); }

        QVector<int> added, removed;
    };

    static StateChange changeOf(const QHash<int, int> &before, const QHash<int, int> &after);
    void setCheckState(const QModelIndex &index, int state);
    void storeCheckState(const QModelIndex &index, int state);
    void announceChildren(const CategoryNode *parent, int role);
    void showStates(const QHash<int, int> &states);
    void saveToCatalog();

    bool moving = false;
};
