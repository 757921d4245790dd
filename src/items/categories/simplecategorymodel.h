// The category tree, read-only, for the life of one modal dialog. It does not follow changes, so the tree is
// not rebuilt while it exists. Indexes carry their CategoryNode. GUI thread.
#pragma once

#include "items/categories/categorymanager.h"

#include <QAbstractItemModel>

class SimpleCategoryModel : public QAbstractItemModel {
    Q_OBJECT

public:
    // With showRoot, "Categories" is the one top row.
    explicit SimpleCategoryModel(bool showRoot, QObject *parent = nullptr);

    CategoryNode *nodeFromIndex(const QModelIndex &index) const;
    QModelIndex indexOf(CategoryNode *node) const;

    // The category's present parent, the category itself, or anything below it.
    bool isForbiddenParent(const QModelIndex &candidate, const QModelIndex &category) const;

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

private:
    CategoryManager::UpdateBlocker blocker;
    CategoryNode *root;
    bool showRoot;
};
