// The commands that change categories through a dialog. Only ids are kept while one is open.
#include "items/categories/categorymanager.h"

#include "catalog/cdb.h"
#include "items/categories/dlgkeywordproperties.h"
#include "items/categories/dlgkeywordtree.h"

static int tagIdOf(const QModelIndex &index)
{
    return index.isValid() ? static_cast<const CategoryNode *>(index.internalPointer())->tagId : -1;
}

static QList<int> tagIdsOf(const QList<QPersistentModelIndex> &indexes)
{
    QList<int> ids;
    for (const QModelIndex index : indexes) {
        if (tagIdOf(index) >= 0)
            ids.append(tagIdOf(index));
    }
    return ids;
}

void CategoryManager::editCategory(QWidget *parentWidget, const QModelIndex &index)
{
    editCategoryById(parentWidget, tagIdOf(index));
}

void CategoryManager::editCategoryById(QWidget *parentWidget, int tagId)
{
    CategoryNode *node = nodeOfCategory(tagId);
    if (!node)
        return;
    CDB *catalog = CDB::instance();
    KeywordProperties record{ node->label, tagId, node->parent->tagId, node->description, node->hidden,
        catalog->getTagShortcut(tagId) };
    if (!DlgKeywordProperties::editProperties(parentWidget, record) || !(node = nodeOfCategory(tagId)))
        return;

    const QString label = record.label.trimmed().isEmpty() ? node->label : record.label;
    if (catalog->updateTag(tagId, label, record.hidden, record.description, record.shortcut) == 0) {
        node->description = record.description;
        node->hidden = record.hidden;
        if (std::exchange(node->label, label) != label)
            moveToSortedRow(node);
        emit itemChanged(node);
    }
    CategoryNode *parent = record.parent < 0 ? root() : nodeOfCategory(record.parent);
    if (parent && parent->tagId != node->parent->tagId && !node->contains(parent))
        moveBelow(node, parent);
    emit shortcutChanged();
}

void CategoryManager::moveBelow(CategoryNode *node, CategoryNode *parent)
{
    if (CDB::instance()->moveTag(node->tagId, parent->tagId) != 0)
        return;
    const auto next = std::find_if(parent->children.cbegin(), parent->children.cend(),
        [=](const CategoryNode *child) { return child->label.compare(node->label, Qt::CaseInsensitive) > 0; });
    const int row = int(next - parent->children.cbegin());
    emit itemAboutToBeMoved(node, parent, row);
    parent->insertChild(node, row);
    emit itemMoved();
}

void CategoryManager::moveCategories(QWidget *parentWidget, const QList<QPersistentModelIndex> &indexes)
{
    const QList<int> ids = tagIdsOf(indexes);
    const std::optional<int> target = ids.isEmpty() ? std::nullopt : DlgKeywordTree::selectParent(parentWidget, ids);
    if (!target)
        return;
    const CatalogTransaction transaction(CDB::instance());
    for (int id : ids)
        CDB::instance()->moveTag(id, *target);
    scheduleUpdateModel();
}

void CategoryManager::mergeCategories(QWidget *parentWidget, const QList<QPersistentModelIndex> &indexes)
{
    const QList<int> ids = tagIdsOf(indexes);
    const std::optional<int> target = ids.isEmpty() ? std::nullopt : DlgKeywordTree::selectParent(parentWidget, ids);
    // The root is no category: assignments that were moved to it would be lost.
    if (!target || *target < 0)
        return;
    CDB::instance()->mergeTags(ids, *target);
    updateCountsFor({});
}
