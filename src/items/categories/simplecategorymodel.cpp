/*
 * Presents the live category nodes to Qt views without copying them: an index carries the pointer
 * of its node, and labels and children are read from there. nodeFromIndex() and indexOf()
 * translate between the two, and the rest builds on them. An invalid index stands for the root
 * when that is hidden, and for the level above it when it is shown.
 */
#include "items/categories/simplecategorymodel.h"

SimpleCategoryModel::SimpleCategoryModel(bool showRoot, QObject *parent)
    : QAbstractItemModel(parent)
    , root(CategoryManager::instance()->root())
    , showRoot(showRoot)
{
}

CategoryNode *SimpleCategoryModel::nodeFromIndex(const QModelIndex &index) const
{
    if (index.isValid())
        return static_cast<CategoryNode *>(index.internalPointer());
    return showRoot ? nullptr : root;
}

QModelIndex SimpleCategoryModel::indexOf(CategoryNode *node) const
{
    // The root has no siblings, so its row must be 0 whatever row() answers; a negative row would
    // make the index invalid.
    return !node || (node == root && !showRoot) ? QModelIndex() : createIndex(qMax(node->row(), 0), 0, node);
}

bool SimpleCategoryModel::isForbiddenParent(const QModelIndex &candidate, const QModelIndex &category) const
{
    const CategoryNode *target = nodeFromIndex(candidate), *node = nodeFromIndex(category);
    // With a hidden root an empty candidate means the top level, so a top category is refused
    // there as well.
    return target && node && (target == node->parent || node->contains(target));
}

QModelIndex SimpleCategoryModel::index(int row, int column, const QModelIndex &parent) const
{
    if (!hasIndex(row, column, parent))
        return {};
    const CategoryNode *node = nodeFromIndex(parent);
    return createIndex(row, column, node ? node->children.at(row) : root);
}

QModelIndex SimpleCategoryModel::parent(const QModelIndex &index) const
{
    return index.isValid() ? indexOf(nodeFromIndex(index)->parent) : QModelIndex();
}

int SimpleCategoryModel::rowCount(const QModelIndex &parent) const
{
    if (parent.column() > 0)
        return 0;
    const CategoryNode *node = nodeFromIndex(parent);
    // Null is the level above a shown root, which holds just that one row.
    return node ? node->children.size() : 1;
}

int SimpleCategoryModel::columnCount(const QModelIndex &parent) const
{
    return parent.column() > 0 ? 0 : 1;
}

QVariant SimpleCategoryModel::data(const QModelIndex &index, int role) const
{
    if (index.isValid() && (role == Qt::DisplayRole || role == Qt::EditRole))
        return nodeFromIndex(index)->label;
    return {};
}

Qt::ItemFlags SimpleCategoryModel::flags(const QModelIndex &index) const
{
    return index.isValid() ? Qt::ItemIsSelectable | Qt::ItemIsEnabled : Qt::NoItemFlags;
}

#include "moc_simplecategorymodel.cpp"
