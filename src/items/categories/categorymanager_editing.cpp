// The commands that change categories through a dialog. Only ids are kept while one is open.
#include "items/categories/categorymanager.h"

#include "catalog/cdb.h"
#include "items/categories/categorykeywords.h"
#include "items/categories/dlgkeywordproperties.h"
#include "items/categories/dlgkeywordtree.h"
#include "widgets/notice.h"

static int tagIdOf(const QModelIndex &index)
{
    return index.isValid() ? static_cast<const CategoryNode *>(index.internalPointer())->tagId : -1;
}

static QList<int> tagIdsOf(const QList<QPersistentModelIndex> &indexes)
{
    QList<int> ids;
    for (const QModelIndex index : indexes) {
        // An index whose row has gone is invalid by now and counts as -1, like the root.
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
    // A rebuild may run while the dialog is open, so the node is looked up again; the old pointer
    // may be dead.
    if (!DlgKeywordProperties::editProperties(parentWidget, record) || !(node = nodeOfCategory(tagId)))
        return;

    const QHash<int, QString> keywords = keywordsBelow({ tagId });
    // A blank label keeps the old one.
    const QString label = record.label.trimmed().isEmpty() ? node->label : record.label;
    if (catalog->updateTag(tagId, label, record.hidden, record.description, record.shortcut) == 0) {
        node->description = record.description;
        node->hidden = record.hidden;
        // The exchange hands back the old label, so that a new place is looked for only after a
        // real change.
        if (std::exchange(node->label, label) != label)
            moveToSortedRow(node);
        emit itemChanged(node);
    }
    // A negative id stands for the root. The new parent must lie outside the node's own subtree,
    // or the branch would become a ring cut off from the root.
    CategoryNode *parent = record.parent < 0 ? root() : nodeOfCategory(record.parent);
    if (parent && parent->tagId != node->parent->tagId && !node->contains(parent))
        moveBelow(node, parent);
    emit shortcutChanged();
    followInFiles(parentWidget, keywords);
}

static QString nameIsTaken(const CategoryNode *parent, const QString &label)
{
    return CategoryManager::tr("There is already a category \"%1\" in \"%2\".").arg(label, parent->label);
}

QString CategoryManager::refusalOfName(const CategoryNode *parent, const QString &label, int tagId) const
{
    // Applies to a tag in the tree whose name changes. A new one may hold the sign, since
    // addCategory splits it into levels, and a name that has it already may stay.
    if (const CategoryNode *node = nodes.value(tagId); node && node->label != label && label.contains('|'))
        return tr("The sign \"|\" can't stand in a name: it separates a category from the one that it belongs to.");
    // The comparison is exact, so "Art" and "art" may stand side by side.
    const bool isTaken = std::any_of(parent->children.begin(), parent->children.end(),
        [&](const CategoryNode *child) { return child->tagId != tagId && child->label == label; });
    return isTaken ? nameIsTaken(parent, label) : QString();
}

// Leaves the node under its old parent when the catalog refuses, by which moveCategories
// recognises a refusal. The node itself moves, not a copy, so pointers to it and its entry in the
// index stay right.
void CategoryManager::moveBelow(CategoryNode *node, CategoryNode *parent)
{
    if (CDB::instance()->moveTag(node->tagId, parent->tagId) != 0)
        return;
    // Finds the first label that sorts later. If there is none, end() makes the row equal to the
    // number of children, which is the place behind the last.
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
    const std::optional<int> target
        = ids.isEmpty() ? std::nullopt : DlgKeywordTree::select(parentWidget, ids, DlgKeywordTree::NewParent);
    CategoryNode *parent = !target || *target < 0 ? root() : nodeOfCategory(*target);
    if (!target || !parent)
        return;
    const QHash<int, QString> keywords = keywordsBelow(ids);
    QStringList refusals;
    {
        // One transaction covers all the moves. Its scope ends before the message box, so that it
        // isn't held open while the user reads.
        const CatalogTransaction transaction(CDB::instance());
        for (int id : ids) {
            CategoryNode *node = nodeOfCategory(id);
            if (node)
                moveBelow(node, parent);
            if (node && node->parent != parent)
                refusals.append(nameIsTaken(parent, node->label));
        }
    }
    scheduleUpdateModel();
    if (!refusals.isEmpty())
        showMessage(
            parentWidget, tr("Category"), refusals.join('\n') + "\n\n" + tr("\"Merge with...\" joins the two."));
    followInFiles(parentWidget, keywords);
}

void CategoryManager::mergeCategories(QWidget *parentWidget, const QList<QPersistentModelIndex> &indexes)
{
    const QList<int> ids = tagIdsOf(indexes);
    const std::optional<int> target
        = ids.isEmpty() ? std::nullopt : DlgKeywordTree::select(parentWidget, ids, DlgKeywordTree::MergeTarget);
    if (!target)
        return;
    // Asked before the merge, while the files can still be found by the old ids.
    const QList<CatalogFileEntry> files = CDB::instance()->getImagesWithTags(ids);
    CDB::instance()->mergeTags(ids, *target);
    updateCountsFor({});
    // A hidden target has no keyword here, so the files then only lose the old ones.
    const QStringList removed = keywordsOf(ids.toVector()), added = keywordsOf({ *target });
    QList<KeywordChange> changes;
    for (const CatalogFileEntry &file : files)
        changes.append({ file, removed, added });
    replaceInFiles(parentWidget, changes);
}

bool CategoryManager::confirmDeletion(
    QWidget *parentWidget, const QString &title, const QString &question, const QList<int> &tagIds)
{
    const QHash<int, QString> deleted = keywordsBelow(tagIds);
    const int files = CDB::instance()->getImagesWithTags(deleted.keys()).size();
    // The hash holds the given tags along with those below them. With 3 given and 4 and 5 below
    // it, that is 3 - 1 = 2; the set makes a tag that is given twice count once.
    const int subcategories = deleted.size() - QSet<int>(tagIds.begin(), tagIds.end()).size();
    if (!confirmWarning(parentWidget, title,
            question + "\n\n" + tr("Subcategories that will be deleted, too: %1").arg(subcategories) + '\n'
                + tr("Files that will lose a category: %1").arg(files)))
        return false;
    // Whatever the user answers here, the deletion itself stays confirmed.
    askAndRemoveFromFiles(parentWidget, title, deleted);
    return true;
}
