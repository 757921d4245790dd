/*
 * Presents the manager's tree to Qt views, with the root as the single top row. An index carries a
 * pointer to the node itself, so labels and counts are read from the shared tree, while check
 * marks belong to the model. Renaming and dropping go to the manager, whose paired signals come
 * back to each connected model and become the begin and end calls that Qt asks for. In this way
 * several views of one tree stay in step.
 */
#include "items/categories/categorymodel.h"

#include "core/displaytext.h"
#include "core/recordstream.h"
#include "items/categories/categorymanager.h"
#include "platform/trace.h"

#include <QMimeData>

static constexpr int otherTagId = 1;

CategoryModel::CategoryModel(QObject *parent, bool showCounts, const QFont &font)
    : QAbstractItemModel(parent)
    , root(CategoryManager::instance()->root())
    , showCounts(showCounts)
    , hiddenFont(font)
{
    // Marks the hidden categories when data() is asked for the font.
    hiddenFont.setStyle(QFont::StyleItalic);
    saveTimer.setSingleShot(true);
    connect(&saveTimer, &QTimer::timeout, this, &CategoryModel::checkAndSave);

    CategoryManager *manager = CategoryManager::instance();
    // A model that shows no numbers would only repaint for nothing.
    if (showCounts)
        connect(manager, &CategoryManager::itemsCountChecked, this, &CategoryModel::onModelCountChecked);
    connect(manager, &CategoryManager::itemChanged, this, &CategoryModel::onModelDataChanged);
    connect(manager, &CategoryManager::itemAboutToBeRemoved, this, &CategoryModel::onModelBeginRemoveRows);
    connect(manager, &CategoryManager::itemRemoved, this, &CategoryModel::onModelEndRemoveRows);
    connect(manager, &CategoryManager::itemAboutToBeAdded, this, &CategoryModel::onModelBeginInsertRows);
    connect(manager, &CategoryManager::itemAdded, this, &CategoryModel::onModelEndInsertRows);
    connect(manager, &CategoryManager::itemAboutToBeMoved, this, &CategoryModel::onModelBeginMoveRows);
    connect(manager, &CategoryManager::itemMoved, this, &CategoryModel::onModelEndMoveRows);
}

CategoryNode *CategoryModel::nodeFromIndex(const QModelIndex &index) const
{
    return static_cast<CategoryNode *>(index.internalPointer());
}

QModelIndex CategoryModel::indexOf(const CategoryNode *node) const
{
    // The root has no siblings to be counted among; row 0 agrees with what index() gives it.
    return node ? createIndex(qMax(node->row(), 0), 0, const_cast<CategoryNode *>(node)) : QModelIndex();
}

QModelIndex CategoryModel::indexOfTag(int tagId) const
{
    // -1 stands for the root, which the manager's index by id doesn't hold; an unknown tag gives
    // an invalid index.
    return indexOf(tagId == -1 ? root : CategoryManager::instance()->nodeOfCategory(tagId));
}

QString CategoryModel::categoryPath(const QModelIndex &index) const
{
    return index.isValid() ? nodeFromIndex(index)->path() : QString();
}

bool CategoryModel::isCategoryNode(const QModelIndex &index) const
{
    return index.isValid() && nodeFromIndex(index)->type == CategoryNode::Category;
}

bool CategoryModel::isCategory(const QModelIndex &index) const
{
    return isCategoryNode(index) && nodeFromIndex(index)->tagId != -1;
}

bool CategoryModel::isEditableCategory(const QModelIndex &index) const
{
    return isCategory(index) && nodeFromIndex(index)->tagId != otherTagId;
}

QModelIndex CategoryModel::addCategory(const QModelIndex &parent, const QString &label, int row, bool hidden,
    const QString &description, const QString &shortcut)
{
    CategoryNode *parentNode = parent.isValid() ? nodeFromIndex(parent) : root;
    if (row == -1) {
        // The list need not be in this order, so a twin may stand behind the place that is found.
        const QList<CategoryNode *> &siblings = parentNode->children;
        // With "Art", "Cats" and "Dogs" there and "Birds" to add, the row goes from 3 to 2 to 1
        // and stays there at "Art".
        row = siblings.size();
        for (int i = siblings.size() - 1; i >= 0; --i) {
            const int order = siblings[i]->label.compare(label, Qt::CaseInsensitive);
            if (order == 0)
                return {};
            if (order > 0)
                row = i;
        }
    }
    // The manager gives nullptr when the catalog refuses, and that becomes an invalid index.
    return indexOf(CategoryManager::instance()->addCategory(parentNode, label, row, hidden, description, shortcut));
}

void CategoryModel::deleteCategory(const QModelIndex &index)
{
    if (isCategory(index))
        CategoryManager::instance()->removeCategory(nodeFromIndex(index));
}

QModelIndex CategoryModel::index(int row, int column, const QModelIndex &parent) const
{
    // Checks against rowCount, so at(row) below stays in range, and under an invalid parent only
    // row 0, the root, is left.
    if (!hasIndex(row, column, parent))
        return {};
    return createIndex(row, column, parent.isValid() ? nodeFromIndex(parent)->children.at(row) : root);
}

QModelIndex CategoryModel::parent(const QModelIndex &index) const
{
    // The root ends the chain, as a top row has to have an invalid parent.
    return index.isValid() && nodeFromIndex(index) != root ? indexOf(nodeFromIndex(index)->parent) : QModelIndex();
}

int CategoryModel::rowCount(const QModelIndex &parent) const
{
    if (parent.column() > 0)
        return 0;
    return parent.isValid() ? nodeFromIndex(parent)->children.size() : 1;
}

int CategoryModel::columnCount(const QModelIndex &parent) const
{
    return parent.column() > 0 ? 0 : 1;
}

bool CategoryModel::hasChildren(const QModelIndex &parent) const
{
    return !parent.isValid() || !nodeFromIndex(parent)->children.isEmpty();
}

QVariant CategoryModel::data(const QModelIndex &index, int role) const
{
    // An invalid index has no model and ends here, too.
    if (index.model() != this)
        return {};
    const CategoryNode *node = nodeFromIndex(index);
    switch (role) {
    case Qt::DisplayRole:
        return showCounts && node->count > 0 ? node->label + QString(" (%1)").arg(node->count) : node->label;
    case Qt::EditRole:
        // Without the number, which would otherwise end up in the name when it is edited.
        return node->label;
    case Qt::ToolTipRole:
        return plainToolTip(node->description);
    case Qt::FontRole:
        return node->hidden ? hiddenFont : QVariant();
    case Qt::CheckStateRole:
        // An invalid value tells a view to draw no box.
        return readOnly || node->tagId == -1 ? QVariant() : checkStates.value(node->tagId);
    case TagIdRole:
        return node->tagId;
    default:
        return {};
    }
}

bool CategoryModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (!index.isValid())
        return false;
    if (role == Qt::DisplayRole || role == Qt::EditRole) {
        const QString label = value.toString();
        // No dataChanged is sent here: after a rename, itemChanged from the manager brings it to
        // each model.
        return isCategory(index) && !label.trimmed().isEmpty()
            && CategoryManager::instance()->renameCategory(nodeFromIndex(index), label);
    }
    if (role != Qt::CheckStateRole)
        return false;
    setCheckState(index, value.toInt());
    return true;
}

QVariant CategoryModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (section == 0 && orientation == Qt::Horizontal && role == Qt::DisplayRole)
        return tr("Label");
    return QAbstractItemModel::headerData(section, orientation, role);
}

Qt::ItemFlags CategoryModel::flags(const QModelIndex &index) const
{
    if (!index.isValid())
        return Qt::NoItemFlags;
    const int tagId = nodeFromIndex(index)->tagId;
    Qt::ItemFlags flags = Qt::ItemIsEnabled;
    if (isCategory(index) && !readOnly)
        flags |= Qt::ItemIsEditable | Qt::ItemIsUserCheckable | Qt::ItemIsAutoTristate;
    flags.setFlag(Qt::ItemIsSelectable, tagId != -1);
    flags.setFlag(Qt::ItemIsDropEnabled, tagId >= 0);
    return flags;
}

bool CategoryModel::removeRows(int row, int count, const QModelIndex &parent)
{
    // The root can't be removed, since its parent index is invalid.
    if (!parent.isValid() || row < 0 || count < 1 || row + count > rowCount(parent))
        return false;
    CategoryNode *node = nodeFromIndex(parent);
    platform::trace("###### removeRows %d (%d)  %s\n", row, count, qUtf8Printable(node->label));

    // A view calls this when its drag was taken as a move, which another window or program may say too.
    // The rebuild brings back what the catalog still has here.
    CategoryManager::instance()->scheduleUpdateModel();
    return CategoryManager::instance()->removeChildren(node, row, count);
}

QStringList CategoryModel::mimeTypes() const
{
    return { mimeType };
}

Qt::DropActions CategoryModel::supportedDropActions() const
{
    return Qt::MoveAction;
}

QMimeData *CategoryModel::mimeData(const QModelIndexList &indexes) const
{
    QByteArray payload;
    RecordStream stream(&payload);
    for (const QModelIndex &index : indexes) {
        if (index.column() != 0)
            continue;
        // Each subtree is wrapped in an array of its own, so the reader knows where it ends and a
        // damaged one can't run on into the next.
        QByteArray subtree;
        RecordStream nodeStream(&subtree);
        nodeFromIndex(index)->write(nodeStream);
        stream << subtree;
    }
    auto *data = new QMimeData;
    data->setData(mimeType, payload);
    return data;
}

// Empty when the payload is damaged.
static std::vector<std::unique_ptr<CategoryNode>> draggedNodes(const QMimeData *data)
{
    std::vector<std::unique_ptr<CategoryNode>> nodes;
    RecordStream stream(data->data(CategoryModel::mimeType));
    while (!stream.atEnd()) {
        QByteArray subtree;
        stream >> subtree;
        RecordStream nodeStream(subtree);
        nodes.push_back(std::make_unique<CategoryNode>());
        nodes.back()->read(nodeStream);
        // One bad entry rejects the whole payload, so that no part of a damaged drag is used.
        if (nodeStream.status() != QDataStream::Ok || nodes.back()->tagId < 0)
            return {};
    }
    return nodes;
}

// Climbs from the target, so that a node can't go into itself or a descendant, where it would be
// cut off. Ids are compared because the dragged node is a copy read from the payload. Dropping
// onto its present parent fails as well, since a child with its label is there already.
static bool canTake(const CategoryNode *target, const CategoryNode &dragged)
{
    for (const CategoryNode *node = target; node; node = node->parent) {
        if (node->tagId == dragged.tagId)
            return false;
    }
    return std::none_of(target->children.begin(), target->children.end(),
        [&](const CategoryNode *child) { return child->label == dragged.label; });
}

bool CategoryModel::canDropMimeData(
    const QMimeData *data, Qt::DropAction, int row, int column, const QModelIndex &parent) const
{
    // Only a drop onto a category counts, not one between two rows, because the manager picks the
    // row by label.
    if (!data->hasFormat(mimeType) || column > 0 || row != -1 || !isCategoryNode(parent))
        return false;
    const auto nodes = draggedNodes(data);
    // all_of is true for an empty list, so a damaged payload needs a test of its own.
    return !nodes.empty() && std::all_of(nodes.begin(), nodes.end(), [&](const auto &node) {
        return canTake(nodeFromIndex(parent), *node);
    });
}

bool CategoryModel::dropMimeData(
    const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent)
{
    platform::trace("###### dropMimeData\n");
    if (action == Qt::IgnoreAction)
        return true;
    if (!CategoryModel::canDropMimeData(data, action, row, column, parent))
        return false;
    // The payload is read again, since the check kept nothing of it. release() hands each copy
    // over; the row that it was dragged from goes later, when the view calls removeRows.
    for (auto &node : draggedNodes(data))
        CategoryManager::instance()->insertDropped(nodeFromIndex(parent), node.release());
    return true;
}

void CategoryModel::announceChildren(const CategoryNode *parent, int role)
{
    // first() and last() need at least one child.
    if (parent->children.isEmpty())
        return;
    // One signal can cover only siblings, so each parent with children sends its own and the
    // recursion goes down level by level.
    emit dataChanged(indexOf(parent->children.first()), indexOf(parent->children.last()), { role });
    for (const CategoryNode *child : parent->children)
        announceChildren(child, role);
}

void CategoryModel::onModelCountChecked()
{
    announceChildren(root, Qt::DisplayRole);
}

void CategoryModel::onModelDataChanged(const CategoryNode *node)
{
    emit dataChanged(indexOf(node), indexOf(node));
}

void CategoryModel::onModelBeginRemoveRows(const CategoryNode *parent, int row, int count)
{
    // Qt wants the last row and not a count: row 2 with a count of 3 gives 2 to 4. The tree must
    // still be unchanged at this point, because views may read it while they prepare.
    beginRemoveRows(indexOf(parent), row, row + count - 1);
}

void CategoryModel::onModelEndRemoveRows()
{
    endRemoveRows();
}

void CategoryModel::onModelBeginInsertRows(const CategoryNode *parent, int start, int end)
{
    beginInsertRows(indexOf(parent), start, end);
}

void CategoryModel::onModelEndInsertRows()
{
    endInsertRows();
}

void CategoryModel::onModelBeginMoveRows(const CategoryNode *node, const CategoryNode *parent, int dstRow)
{
    // beginMoveRows refuses a move that changes nothing or leads into the moved row itself, and
    // endMoveRows must not follow then. The flag carries this answer over to itemMoved, which has
    // no arguments.
    moving = node && parent && node->parent
        && beginMoveRows(indexOf(node->parent), node->row(), node->row(), indexOf(parent), dstRow);
}

void CategoryModel::onModelEndMoveRows()
{
    if (std::exchange(moving, false))
        endMoveRows();
}

#include "moc_categorymodel.cpp"
