/*
 * Joins two trees under one top level: a hidden node, `groups`, holds the fixed groups, and the
 * category tree of CategoryModel is slotted in beside them at categoriesRow. index, indexOf and
 * rowCount must agree on that extra row. People and albums are read from the catalog when their
 * rows are first asked for; from then on, signals of CategoryManager keep them up to date.
 * requestFor turns the chosen entries into a CatalogRequest.
 */
#include "views/categories/dbfiltermodel.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "items/categories/categorymanager.h"
#include "items/model/itemmodel.h"

#include <QIcon>

// Both ids are negative: dropMimeData refuses such nodes as targets, and data() takes a colour
// label's name only for a tagId above 0.
static constexpr int groupId = -1;
static constexpr int entryId = -2; // of entries that have no number of their own

DBFilterModel::DBFilterModel(QObject *parent, bool categoriesFirst)
    : CategoryModel(parent, true)
{
    buildTree();
    // Needs the finished tree: with five groups, the categories get row 5, behind rows 0 to 4.
    // With categoriesFirst they get row 0 and the groups move to rows 1 to 5.
    categoriesRow = categoriesFirst ? 0 : groups.children.size();
    updateTaggedLabel();
    connect(CategoryManager::instance(), &CategoryManager::faceModelHasChanged, this,
        &DBFilterModel::onFaceModelHasChanged, Qt::QueuedConnection);
    // Not queued, unlike the one above: addAlbum looks for its new row as soon as its emit
    // returns.
    connect(CategoryManager::instance(), &CategoryManager::albumsChanged, this, &DBFilterModel::onAlbumsChanged);
}

void DBFilterModel::buildTree()
{
    const MyThumbSettings *settings = MyThumbSettings::instance();
    const auto addGroup
        = [this](const QString &label, int type) { return new CategoryNode(label, type, groupId, &groups); };

    CategoryNode *ratings = addGroup(tr("Rating"), CategoryNode::Rating);
    const QStringList names = settings->ratingNames();
    // Entry 0 of the names is not used here. A list that is too short falls back to the digit, so
    // with names 0 to 3 the rating 4 is shown as "4".
    for (int rating = 1; rating <= 5; ++rating)
        new CategoryNode(names.value(rating, QString::number(rating)), CategoryNode::Rating, rating, ratings);
    CategoryNode *labels = addGroup(tr("Color Label"), CategoryNode::ColorLabel);
    for (int label = 1; label <= 9; ++label)
        new CategoryNode(settings->labelName(label), CategoryNode::ColorLabel, label, labels);

    peopleGroup = addGroup(tr("People"), CategoryNode::People);
    CategoryNode *special = addGroup(tr("Special Items"), CategoryNode::SpecialItems);
    // The label stays empty until updateTaggedLabel writes it, so the constructor calls that after
    // buildTree.
    taggedItem = new CategoryNode({}, CategoryNode::TaggedFiles, entryId, special);
    new CategoryNode(tr("Uncategorized"), CategoryNode::Uncategorized, entryId, special);
    new CategoryNode(tr("All"), CategoryNode::All, entryId, special);
    albumGroup = addGroup(tr("Album"), CategoryNode::Album);
}

void DBFilterModel::setItemModel(ItemModel *model)
{
    // Otherwise a model that is no longer shown would go on updating the label.
    if (itemModel)
        itemModel->disconnect(this);
    itemModel = model;
    connect(model, &ItemModel::tagChanged, this, &DBFilterModel::updateTaggedLabel);
    connect(model, &ItemModel::folderChanged, this, &DBFilterModel::updateTaggedLabel);
}

void DBFilterModel::updateTaggedLabel()
{
    // A negative count is shown as 0.
    taggedItem->label = tr("Tag (%1)").arg(qMax(CDB::instance()->getAlbumImageCount(), 0));
    emit dataChanged(indexOf(taggedItem), indexOf(taggedItem));
}

// All people share entryId, so the label is what tells them apart; requestFor passes it on as the
// text of the request.
static void addPeople(CategoryNode *group, const QList<TextNumber> &people)
{
    for (const TextNumber &person : people)
        (new CategoryNode(person.text, CategoryNode::People, entryId, group))->count = person.number;
}

// Adds nodes without row signals. That works because rowCount calls it before it reports a number
// for this group, so no view has counted the rows yet. The flag is cleared first, so the catalog
// is asked once.
void DBFilterModel::loadPeople() const
{
    if (std::exchange(peopleStale, false))
        addPeople(peopleGroup, CDB::instance()->getPropValueCounts(CDB::personNames));
}

// Rows are reused by position, not matched by name. From 5 people to 3, rows 3 and 4 go and rows 0
// to 2 get the new labels and counts; from 2 to 4, rows 2 and 3 are inserted and rows 0 and 1
// rewritten.
void DBFilterModel::onFaceModelHasChanged()
{
    // Nothing has been loaded, so loadPeople will read the new list when it is needed.
    if (peopleStale)
        return;
    const QList<TextNumber> people = CDB::instance()->getPropValueCounts(CDB::personNames);
    const QModelIndex group = indexOf(peopleGroup);
    const int before = peopleGroup->children.size(), kept = qMin(before, people.size());
    if (people.size() > before) {
        beginInsertRows(group, before, people.size() - 1);
        addPeople(peopleGroup, people.mid(before));
        endInsertRows();
    } else if (kept < before) {
        beginRemoveRows(group, kept, before - 1);
        peopleGroup->removeChildren(kept, before - kept);
        endRemoveRows();
    }

    for (int row = 0; row < kept; ++row) {
        peopleGroup->children[row]->label = people[row].text;
        peopleGroup->children[row]->count = people[row].number;
    }
    // With nothing kept, kept - 1 would be -1 and give an invalid index.
    if (kept > 0)
        emit dataChanged(index(0, 0, group), index(kept - 1, 0, group));
}

// Ratings, colour labels, categories and the tagged files add up: ratings 3 and 4 with category 12
// give ratings {3, 4} and tagIds {12}. The first entry of another kind ends the loop with a
// request of its own, and what was collected before it is dropped.
CatalogRequest DBFilterModel::requestFor(const QModelIndexList &positive, const QModelIndexList &negative,
    bool matchAll, int mode, const QString &folder) const
{
    // Starts from empty lists each time, so a request that stands alone carries only matchAll,
    // mode and folder.
    const auto requestOf = [&](int kind) {
        CatalogRequest request({}, {}, {}, false, matchAll, mode, folder);
        request.kind = kind;
        return request;
    };

    CatalogRequest request = requestOf(CatalogRequest::Filter);
    for (const QModelIndex &entry : positive) {
        const CategoryNode *node = nodeFromIndex(entry);
        switch (node->type) {
        case CategoryNode::Category:
            request.tagIds.append(node->tagId);
            break;
        case CategoryNode::Rating:
            request.ratings.append(node->tagId);
            break;
        case CategoryNode::ColorLabel:
            request.colorLabels.append(node->tagId);
            break;
        case CategoryNode::TaggedFiles:
            request.tagged = true;
            break;
        case CategoryNode::Uncategorized:
            return requestOf(CatalogRequest::Uncategorized);
        case CategoryNode::All:
            return requestOf(CatalogRequest::AllImages);
        case CategoryNode::People:
            request = requestOf(CatalogRequest::Person);
            request.text = node->label;
            return request;
        case CategoryNode::Album:
            request = requestOf(CatalogRequest::Album);
            request.albumId = node->tagId;
            return request;
        }
    }

    // Only from what the others find can something be left out.
    if (!request.tagIds.isEmpty() || request.tagged || !request.ratings.isEmpty() || !request.colorLabels.isEmpty()) {
        for (const QModelIndex &entry : negative) {
            // Only categories can be excluded; other entries in the negative list are skipped.
            if (isCategoryNode(entry))
                request.excludedTagIds.append(nodeFromIndex(entry)->tagId);
        }
    }
    return request;
}

// Must name the same types for which requestFor returns from inside its loop. A new type of that
// sort belongs in both.
bool DBFilterModel::standsAlone(const QModelIndex &index) const
{
    const int type = typeOf(index);
    return type == CategoryNode::Uncategorized || type == CategoryNode::All || type == CategoryNode::People
        || type == CategoryNode::Album;
}

// An invalid index means the hidden node above all top-level rows, so callers can read the
// result's children, parent or type without testing for the top level.
CategoryNode *DBFilterModel::nodeFromIndex(const QModelIndex &index) const
{
    return index.isValid() ? CategoryModel::nodeFromIndex(index) : const_cast<CategoryNode *>(&groups);
}

// The reverse of index(). Only direct children of `groups` are shifted: People is their third
// child, row 2, and becomes row 3 when the categories come first. Entries further down keep the
// row they have in their parent.
QModelIndex DBFilterModel::indexOf(const CategoryNode *node) const
{
    if (!node || node == &groups)
        return {};
    const int row = node == root ? categoriesRow : node->row() + (node->parent == &groups && categoriesRow == 0);
    return createIndex(row, 0, const_cast<CategoryNode *>(node));
}

QModelIndex DBFilterModel::index(int row, int column, const QModelIndex &parent) const
{
    // hasIndex calls rowCount, which loads people or albums when needed, so the child that is
    // fetched below exists.
    if (!hasIndex(row, column, parent))
        return {};
    if (parent.isValid())
        return createIndex(row, column, nodeFromIndex(parent)->children.at(row));
    // With the categories first, row 1 is child 0 of the groups. Row 0 is taken by the root before
    // the subtraction could give -1.
    return createIndex(row, column, row == categoriesRow ? root : groups.children.at(row - (categoriesRow == 0)));
}

QModelIndex DBFilterModel::parent(const QModelIndex &index) const
{
    return indexOf(nodeFromIndex(index)->parent);
}

int DBFilterModel::rowCount(const QModelIndex &parent) const
{
    if (parent.column() > 0)
        return 0;
    const CategoryNode *node = nodeFromIndex(parent);
    if (node == peopleGroup)
        loadPeople();
    else if (node == albumGroup)
        loadAlbums();
    // The top level has one row more than `groups` has children: the category tree.
    return node->children.size() + (node == &groups);
}

// Answers for people and albums without loading them, so a view can draw their expanders without a
// catalog query. Such a group may therefore turn out to have no rows.
bool DBFilterModel::hasChildren(const QModelIndex &parent) const
{
    const CategoryNode *node = nodeFromIndex(parent);
    return node == peopleGroup || node == albumGroup || !node->children.isEmpty();
}

QVariant DBFilterModel::data(const QModelIndex &index, int role) const
{
    if (index.model() != this || role == Qt::CheckStateRole)
        return {};
    const CategoryNode *node = nodeFromIndex(index);
    // The user may rename them at any time.
    if ((role == Qt::DisplayRole || role == Qt::EditRole) && node->type == CategoryNode::ColorLabel && node->tagId > 0)
        return MyThumbSettings::instance()->labelName(node->tagId);
    if (role != Qt::DecorationRole)
        return CategoryModel::data(index, role);
    const QIcon icon = node->icon();
    // A null icon in a QVariant would still be a valid value; an empty QVariant says that there is
    // no decoration.
    return icon.isNull() ? QVariant() : icon;
}

// The label of an album is not touched here. The catalog stores the name, then albumsChanged makes
// onAlbumsChanged fetch it and report the change, in this model and in others that listen. A name
// of nothing but spaces is refused.
bool DBFilterModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (!isAlbum(index))
        return CategoryModel::setData(index, value, role);
    const QString name = value.toString();
    if (role != Qt::EditRole || name.trimmed().isEmpty()
        || !CDB::instance()->renameAlbum(nodeFromIndex(index)->tagId, name))
        return false;
    emit CategoryManager::instance()->albumsChanged();
    return true;
}

Qt::ItemFlags DBFilterModel::flags(const QModelIndex &index) const
{
    return CategoryModel::flags(index) | (isAlbum(index) ? Qt::ItemIsEditable : Qt::NoItemFlags);
}

void DBFilterModel::deleteCategory(const QModelIndex &index)
{
    if (isAlbum(index))
        deleteAlbum(index);
    else
        CategoryModel::deleteCategory(index);
}

#include "moc_dbfiltermodel.cpp"
