// The commands that change categories through a dialog. Only ids are kept while one is open.
#include "items/categories/categorymanager.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "items/categories/dlgkeywordproperties.h"
#include "items/categories/dlgkeywordtree.h"
#include "items/operations/markwriter.h"
#include "metadata/writing/xmpfields.h"
#include "widgets/notice.h"

#include <QApplication>

#include <functional>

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

    const QHash<int, QString> keywords = keywordsBelow({ tagId });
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
    replaceKeywords(parentWidget, keywords);
}

static QString nameIsTaken(const CategoryNode *parent, const QString &label)
{
    return CategoryManager::tr("There is already a category \"%1\" in \"%2\".").arg(label, parent->label);
}

QString CategoryManager::refusalOfName(const CategoryNode *parent, const QString &label, int tagId) const
{
    if (const CategoryNode *node = nodes.value(tagId); node && node->label != label && label.contains('|'))
        return tr("The sign \"|\" can't stand in a name: it separates a category from the one that it belongs to.");
    const bool isTaken = std::any_of(parent->children.begin(), parent->children.end(),
        [&](const CategoryNode *child) { return child->tagId != tagId && child->label == label; });
    return isTaken ? nameIsTaken(parent, label) : QString();
}

bool CategoryManager::moveBelow(CategoryNode *node, CategoryNode *parent)
{
    if (CDB::instance()->moveTag(node->tagId, parent->tagId) != 0)
        return false;
    const auto next = std::find_if(parent->children.cbegin(), parent->children.cend(),
        [=](const CategoryNode *child) { return child->label.compare(node->label, Qt::CaseInsensitive) > 0; });
    const int row = int(next - parent->children.cbegin());
    emit itemAboutToBeMoved(node, parent, row);
    parent->insertChild(node, row);
    emit itemMoved();
    return true;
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
        const CatalogTransaction transaction(CDB::instance());
        for (int id : ids) {
            CategoryNode *node = nodeOfCategory(id);
            if (node && !moveBelow(node, parent))
                refusals.append(nameIsTaken(parent, node->label));
        }
    }
    scheduleUpdateModel();
    if (!refusals.isEmpty())
        showMessage(
            parentWidget, tr("Category"), refusals.join('\n') + "\n\n" + tr("\"Merge with...\" joins the two."));
    replaceKeywords(parentWidget, keywords);
}

namespace {

struct KeywordChange {
    CatalogFileEntry file;
    QStringList removed, added;
};

} // namespace

// For the files of these categories. Who is no keyword before or afterwards leaves the files alone.
static QList<KeywordChange> changesOf(const QHash<int, QString> &former, const std::function<QString(int)> &nameNow)
{
    QHash<int, QString> changed;
    for (auto tag = former.begin(); tag != former.end(); ++tag) {
        const QString name = nameNow(tag.key());
        if (!tag->isEmpty() && !name.isNull() && name != *tag)
            changed[tag.key()] = name;
    }
    CDB *catalog = CDB::instance();
    const QList<CatalogFileEntry> files = changed.isEmpty()
        ? QList<CatalogFileEntry>()
        : catalog->getImagesWithTags(changed.keys(), {}, false, CDB::WholeCatalog, QString());
    QVector<int> imageIds;
    for (const CatalogFileEntry &file : files)
        imageIds.append(file.entry.imageId);
    QHash<int, KeywordChange> byImage;
    for (const auto &[imageId, tagId] : files.isEmpty() ? QList<QPair<int, int>>() : catalog->getImagesTags(imageIds)) {
        if (!changed.contains(tagId))
            continue;
        byImage[imageId].removed.append(former[tagId]);
        if (!changed[tagId].isEmpty())
            byImage[imageId].added.append(changed[tagId]);
    }
    QList<KeywordChange> changes;
    for (const CatalogFileEntry &file : files) {
        const KeywordChange change = byImage.value(file.entry.imageId);
        changes.append({ file, change.removed, change.added });
    }
    return changes;
}

static bool isInFile(const KeywordChange &change)
{
    const QStringList inFile = CDB::instance()->getImageProp(change.file.entry.imageId, CDB::fileKeywords);
    return std::any_of(inFile.begin(), inFile.end(), [&](QString keyword) {
        keyword.chop(keyword.endsWith('|'));
        return std::any_of(change.removed.begin(), change.removed.end(),
            [&](const QString &path) { return path == keyword || path.section('|', -1) == keyword; });
    });
}

// Where the user keeps categories out of his files, he is asked about those that have the keyword.
static void writeKeywords(const QList<KeywordChange> &changes, const std::function<bool(int files)> &mayWrite)
{
    MetadataUpdateOptions options = MyThumbSettings::instance()->metadataOptions;
    QList<KeywordChange> written = changes;
    if (mayWrite) {
        written.erase(std::remove_if(written.begin(), written.end(), std::not_fn(isInFile)), written.end());
        if (written.isEmpty() || !mayWrite(written.size()))
            return;
        options.exportKeywords |= !options.updateSidecar;
    }
    for (const KeywordChange &change : qAsConst(written))
        MarkWriter::instance()->add(catalogSettings().fromStoredPath(change.file.path),
            { change.file.entry.imageId, { { addedKeywordsKey, change.added }, { removedKeywordsKey, change.removed } },
                options, {} });
}

// A keyword that stays in a file would bring the former category back when the file is read again.
static void replaceInFiles(QWidget *parentWidget, const QList<KeywordChange> &changes)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    if (options.exportKeywords || options.updateSidecar)
        return writeKeywords(changes, {});
    writeKeywords(changes, [=](int files) {
        return confirmWarning(parentWidget, CategoryManager::tr("Category"),
            CategoryManager::tr("%n file(s) have the old category as a keyword, which brings it back when they are read "
                                "again.\n\nDo you want to replace it in the files, too?",
                nullptr, files));
    });
}

QHash<int, QString> CategoryManager::keywordsBelow(const QList<int> &tagIds)
{
    QHash<int, QString> keywords;
    for (int id : tagIds) {
        if (CategoryNode *node = nodeOfCategory(id))
            node->forEach([&](const CategoryNode *below) {
                keywords[below->tagId] = below->hidden ? QString() : below->path();
            });
    }
    return keywords;
}

void CategoryManager::replaceKeywords(QWidget *parentWidget, const QHash<int, QString> &former)
{
    replaceInFiles(parentWidget, changesOf(former, [this](int id) { return keywordsOf({ id }).value(0); }));
}

void CategoryManager::replaceKeywordsLater(const QHash<int, QString> &former)
{
    QTimer::singleShot(0, this, [=] { replaceKeywords(QApplication::activeWindow(), former); });
}

void CategoryManager::mergeCategories(QWidget *parentWidget, const QList<QPersistentModelIndex> &indexes)
{
    const QList<int> ids = tagIdsOf(indexes);
    const std::optional<int> target
        = ids.isEmpty() ? std::nullopt : DlgKeywordTree::select(parentWidget, ids, DlgKeywordTree::MergeTarget);
    if (!target)
        return;
    QHash<int, QString> former;
    for (int id : ids)
        former[id] = keywordsOf({ id }).value(0);
    const QString name = keywordsOf({ *target }).value(0, ""); // a hidden one is no keyword
    const QList<KeywordChange> changes = changesOf(former, [&](int) { return name; });
    CDB::instance()->mergeTags(ids, *target);
    updateCountsFor({});
    replaceInFiles(parentWidget, changes);
}

bool CategoryManager::confirmDeletion(
    QWidget *parentWidget, const QString &title, const QString &question, const QList<int> &tagIds)
{
    const QHash<int, QString> deleted = keywordsBelow(tagIds);
    const int files
        = CDB::instance()->getImagesWithTags(deleted.keys(), {}, false, CDB::WholeCatalog, QString()).size();
    const int subcategories = deleted.size() - QSet<int>(tagIds.begin(), tagIds.end()).size();
    if (!confirmWarning(parentWidget, title,
            question + "\n\n" + tr("Subcategories that will be deleted, too: %1").arg(subcategories) + '\n'
                + tr("Files that will lose a category: %1").arg(files)))
        return false;
    writeKeywords(changesOf(deleted, [](int) { return QString(""); }), [=](int inFiles) {
        return confirmWarning(parentWidget, title,
            tr("%n file(s) have the category as a keyword, and keep it. \"Update catalog from files\" would bring the "
               "category back.\n\nDo you want to remove the keyword from the files, too?",
                nullptr, inFiles));
    });
    return true;
}
