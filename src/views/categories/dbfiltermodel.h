// The model of the Catalog Filter: ratings, colour labels, people, special items and albums, with the category
// tree as the first or the last top-level row. It owns the nodes of its groups. GUI thread.
#pragma once

#include "items/categories/catalogrequest.h"
#include "items/categories/categorymodel.h"

class DBFilterModel : public CategoryModel {
    Q_OBJECT

public:
    explicit DBFilterModel(QObject *parent = nullptr, bool categoriesFirst = false);

    void setItemModel(ItemModel *model);

    CatalogRequest requestFor(const QModelIndexList &positive, const QModelIndexList &negative, bool matchAll, int mode,
        const QString &folder) const;
    int typeOf(const QModelIndex &index) const { return nodeFromIndex(index)->type; }
    bool isAlbum(const QModelIndex &index) const; // one of the user's, not their group
    // requestFor heeds no other entry beside it.
    bool standsAlone(const QModelIndex &index) const;

    QModelIndex addAlbum(const QString &name);
    // With a number behind the name when there is one like it.
    QModelIndex addNewAlbum(const QString &name);
    void deleteAlbum(const QModelIndex &index);
    void clearAlbum(const QModelIndex &index);
    bool exportCollection(int albumId, const QString &fileName);
    bool importCollection(const QString &fileName);

    CategoryNode *nodeFromIndex(const QModelIndex &index) const override;
    QModelIndex indexOf(const CategoryNode *node) const override;
    void deleteCategory(const QModelIndex &index) override;

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    bool hasChildren(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

    QStringList mimeTypes() const override;
    Qt::DropActions supportedDropActions() const override;
    bool canDropMimeData(
        const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent) const override;
    bool dropMimeData(
        const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent) override;

public slots:
    void updateTaggedLabel();
    void onFaceModelHasChanged();

private slots:
    void onAlbumsChanged();

private:
    void buildTree();
    void loadPeople() const;
    void loadAlbums() const;
    bool areOwnRows(const QMimeData *data) const;
    void applyDrop(int type, int id, ItemModel *list, const QVector<int> &rows);

    CategoryNode groups{ {}, CategoryNode::Root };
    CategoryNode *taggedItem = nullptr;
    CategoryNode *peopleGroup = nullptr;
    CategoryNode *albumGroup = nullptr;
    QPointer<ItemModel> itemModel;
    int categoriesRow = 0;
    mutable bool peopleStale = true;
    mutable bool albumsStale = true;
};
