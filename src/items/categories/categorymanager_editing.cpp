// The commands that change categories through a dialog. Only ids are kept while one is open.
#include "items/categories/categorymanager.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "items/categories/dlgkeywordproperties.h"
#include "items/categories/dlgkeywordtree.h"
#include "items/operations/markwriter.h"
#include "metadata/writing/xmpfields.h"
#include "widgets/notice.h"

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

static QString nameIsTaken(const CategoryNode *parent, const QString &label)
{
    return CategoryManager::tr("There is already a category \"%1\" in \"%2\".").arg(label, parent->label);
}

QString CategoryManager::refusalOfName(const CategoryNode *parent, const QString &label, int tagId) const
{
    const bool isTaken = std::any_of(parent->children.begin(), parent->children.end(),
        [&](const CategoryNode *child) { return child->tagId != tagId && child->label == label; });
    return isTaken ? nameIsTaken(parent, label) : QString();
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
    const std::optional<int> target
        = ids.isEmpty() ? std::nullopt : DlgKeywordTree::select(parentWidget, ids, DlgKeywordTree::NewParent);
    const CategoryNode *parent = !target || *target < 0 ? root() : nodeOfCategory(*target);
    if (!target || !parent)
        return;
    QStringList refusals;
    {
        const CatalogTransaction transaction(CDB::instance());
        for (int id : ids) {
            const CategoryNode *node = nodeOfCategory(id);
            if (node && CDB::instance()->moveTag(id, *target) != 0)
                refusals.append(nameIsTaken(parent, node->label));
        }
    }
    scheduleUpdateModel();
    if (!refusals.isEmpty())
        showMessage(
            parentWidget, tr("Category"), refusals.join('\n') + "\n\n" + tr("\"Merge with...\" joins the two."));
}

void CategoryManager::mergeCategories(QWidget *parentWidget, const QList<QPersistentModelIndex> &indexes)
{
    const QList<int> ids = tagIdsOf(indexes);
    const std::optional<int> target
        = ids.isEmpty() ? std::nullopt : DlgKeywordTree::select(parentWidget, ids, DlgKeywordTree::MergeTarget);
    if (!target)
        return;
    const QList<CatalogFileEntry> files
        = CDB::instance()->getImagesWithTags(ids, {}, false, CDB::WholeCatalog, QString());
    CDB::instance()->mergeTags(ids, *target);
    updateCountsFor({});
    replaceKeywords(parentWidget, files, ids.toVector(), *target);
}

// A keyword that stays in a file would bring the merged category back when the file is read again. Where the user keeps
// categories out of his files, he is asked about those that have the keyword.
void CategoryManager::replaceKeywords(
    QWidget *parentWidget, const QList<CatalogFileEntry> &files, const QVector<int> &tagIds, int targetId)
{
    const QStringList removed = keywordsOf(tagIds), added = keywordsOf({ targetId });
    const auto isRemoved = [&](QString keyword) {
        keyword.chop(keyword.endsWith('|'));
        return std::any_of(removed.begin(), removed.end(),
            [&](const QString &path) { return path == keyword || path.section('|', -1) == keyword; });
    };
    MetadataUpdateOptions options = MyThumbSettings::instance()->metadataOptions;
    QList<CatalogFileEntry> written = files;
    if (!options.exportKeywords && !options.updateSidecar) {
        written.clear();
        for (const CatalogFileEntry &file : files) {
            const QStringList inFile = CDB::instance()->getImageProp(file.entry.imageId, CDB::fileKeywords);
            if (std::any_of(inFile.begin(), inFile.end(), isRemoved))
                written.append(file);
        }
        if (written.isEmpty()
            || !confirmWarning(parentWidget, tr("Merge with..."),
                tr("%n file(s) have the old category as a keyword, which brings it back when they are read again.\n\n"
                   "Do you want to replace it in the files, too?",
                    nullptr, written.size())))
            return;
        options.exportKeywords = true;
    }
    for (const CatalogFileEntry &file : qAsConst(written))
        MarkWriter::instance()->add(catalogSettings().fromStoredPath(file.path),
            { file.entry.imageId, { { addedKeywordsKey, added }, { removedKeywordsKey, removed } }, options, {} });
}

bool CategoryManager::confirmDeletion(
    QWidget *parentWidget, const QString &title, const QString &question, const QList<int> &tagIds)
{
    QSet<int> deleted;
    for (int id : tagIds) {
        if (CategoryNode *node = nodeOfCategory(id))
            node->forEach([&](const CategoryNode *below) { deleted.insert(below->tagId); });
    }
    const int files
        = CDB::instance()->getImagesWithTags(deleted.values(), {}, false, CDB::WholeCatalog, QString()).size();
    const QSet<int> subcategories = deleted - QSet<int>(tagIds.begin(), tagIds.end());
    return confirmWarning(parentWidget, title,
        question + "\n\n" + tr("Subcategories that will be deleted, too: %1").arg(subcategories.size()) + '\n'
            + tr("Files that will lose a category: %1").arg(files));
}
