#include "views/folders/bookmarksmodel.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/icons.h"
#include "platform/lastslash.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/wholefile.h"
#include "widgets/diskanswer.h"

#include <QDirIterator>
#include <QFileIconProvider>
#include <QMimeData>

namespace {

const char mimeType[] = "application/bookmarks.lumora";
const QDir::Filters subFolders = QDir::Dirs | QDir::NoDotAndDotDot;

// Knows where the drag began, so that nothing is dropped into itself.
struct DraggedBookmarks : QMimeData {
    QList<QPersistentModelIndex> sources;
};

QString bookmarksFile()
{
    return AppSettings::instance()->userDataFolder() + "bookmark.ini";
}

bool sortsBefore(const QString &a, const QString &b)
{
    return platform::compareNames(a, b) < 0;
}

// Each with whether it has subfolders itself.
QVector<QPair<QString, bool>> readSubFolders(const QString &path)
{
    QStringList names = path.isEmpty() ? QStringList() : QDir(path).entryList(subFolders, QDir::NoSort);
    std::sort(names.begin(), names.end(), sortsBefore);
    QVector<QPair<QString, bool>> result;
    for (const QString &name : qAsConst(names))
        result.append({ name, QDirIterator(platform::withLastSlash(path) + name, subFolders).hasNext() });
    return result;
}

} // namespace

BookmarksModel::BookmarksModel(bool withSubFolders, QObject *parent)
    : QAbstractItemModel(parent)
    , showSubFolders(withSubFolders)
{
}

BookmarksModel::~BookmarksModel()
{
    save();
}

BookmarkNode *BookmarksModel::rootNode() const
{
    if (!root) {
        fileName = bookmarksFile();
        QFile file(fileName);
        knownText = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        root = BookmarkNode::read(knownText);
        unreadable = file.error() && file.exists();
    }
    return root.get();
}

void BookmarksModel::save()
{
    // Writing over a file that could not be read would replace favourites that we never saw.
    if (!dirty || unreadable)
        return;
    // The user may have moved the data folder since the file was read.
    if (AppSettings::existingInstance())
        fileName = bookmarksFile();
    QFile file(fileName);
    if (const QByteArray text = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray(); text != knownText)
        adoptNewEntries({}, BookmarkNode::read(text).get(), BookmarkNode::read(knownText).get());
    const QByteArray text = root->write(false);
    dirty = !platform::writeWholeFile(fileName, platform::WriteAs::ownFile(), text);
    if (!dirty)
        knownText = text;
}

static int rowOfEqual(const BookmarkNode *folder, const BookmarkNode &node)
{
    const auto isEqual = [&](const auto &other) {
        return other->kind == node.kind && other->label == node.label && other->pathname == node.pathname;
    };
    const auto found = std::find_if(folder->children.begin(), folder->children.end(), isEqual);
    return found == folder->children.end() ? -1 : int(found - folder->children.begin());
}

// Another instance of the program may have added favourites since the file was read.
void BookmarksModel::adoptNewEntries(const QModelIndex &folder, BookmarkNode *there, const BookmarkNode *known)
{
    static const BookmarkNode nothing;
    while (there->childCount() > 0) {
        std::unique_ptr<BookmarkNode> node = there->take(0);
        const int knownRow = rowOfEqual(known, *node), ownRow = rowOfEqual(nodeOf(folder), *node);
        if (ownRow >= 0)
            adoptNewEntries(
                index(ownRow, 0, folder), node.get(), knownRow < 0 ? &nothing : known->children[knownRow].get());
        else if (knownRow < 0)
            insertNode(folder, std::move(node), -1);
    }
}

void BookmarksModel::markDirty()
{
    dirty = true;
    emit modified();
}

BookmarkNode *BookmarksModel::nodeOf(const QModelIndex &index) const
{
    return index.isValid() ? static_cast<BookmarkNode *>(index.internalPointer()) : rootNode();
}

QModelIndex BookmarksModel::indexOf(BookmarkNode *node) const
{
    return node && node->parent ? createIndex(node->row(), 0, node) : QModelIndex();
}

BookmarkNode *BookmarksModel::insertNode(const QModelIndex &parent, std::unique_ptr<BookmarkNode> node, int row)
{
    BookmarkNode *folder = nodeOf(parent);
    if (row < 0 || row > folder->childCount())
        row = folder->childCount();
    beginInsertRows(parent, row, row);
    BookmarkNode *inserted = folder->add(std::move(node), row);
    endInsertRows();
    markDirty();
    return inserted;
}

void BookmarksModel::addBookmark(const QString &title, const QString &path)
{
    // The file has no way to write a line break.
    if (!BookmarkNode::isStorableLabel(BookmarkNode::Bookmark, title) || path.contains('\n'))
        return;
    auto node = std::make_unique<BookmarkNode>(BookmarkNode::Bookmark, title, platform::withLastSlash(path));
    moveToSortedPosition(insertNode({}, std::move(node), -1));
}

QModelIndex BookmarksModel::addFolder(const QModelIndex &parent, const QString &name, int row)
{
    if (!BookmarkNode::isStorableLabel(BookmarkNode::Folder, name))
        return {};
    return indexOf(insertNode(parent, std::make_unique<BookmarkNode>(BookmarkNode::Folder, name), row));
}

void BookmarksModel::moveToSortedPosition(BookmarkNode *node)
{
    BookmarkNode *folder = node->parent;
    const auto follower = std::find_if(folder->children.begin(), folder->children.end(),
        [node](const auto &sibling) { return sortsBefore(node->label, sibling->label); });
    const int row = node->row(), target = int(follower - folder->children.begin());
    if (!beginMoveRows(indexOf(folder), row, row, indexOf(folder), target))
        return;
    folder->add(folder->take(row), target > row ? target - 1 : target);
    endMoveRows();
}

QString BookmarksModel::fullPath(const QModelIndex &index) const
{
    return nodeOf(index)->fullPath();
}

QModelIndex BookmarksModel::index(int row, int column, const QModelIndex &parent) const
{
    return hasIndex(row, column, parent) ? createIndex(row, column, nodeOf(parent)->children[row].get())
                                         : QModelIndex();
}

QModelIndex BookmarksModel::parent(const QModelIndex &index) const
{
    return indexOf(nodeOf(index)->parent);
}

int BookmarksModel::rowCount(const QModelIndex &parent) const
{
    if (parent.column() > 0)
        return 0;
    return nodeOf(parent)->childCount();
}

bool BookmarksModel::canFetchMore(const QModelIndex &parent) const
{
    return showSubFolders && parent.isValid() && nodeOf(parent)->kind != BookmarkNode::Folder
        && !nodeOf(parent)->listed;
}

// The folder may lie on a server that has died.
void BookmarksModel::fetchMore(const QModelIndex &parent)
{
    if (!canFetchMore(parent))
        return;
    nodeOf(parent)->listed = true;
    const QString path = fullPath(parent);
    const auto take = [this, folder = QPersistentModelIndex(parent), path](const auto &names, bool) {
        if (!folder.isValid() || fullPath(folder) != path || names.isEmpty() || rowCount(folder) > 0)
            return;
        beginInsertRows(folder, 0, names.size() - 1);
        for (const auto &[name, hasSubFolders] : names)
            nodeOf(folder)->add(std::make_unique<BookmarkNode>(BookmarkNode::DiskFolder, name))->hasSubFolders
                = hasSubFolders;
        endInsertRows();
    };
    askDiskAside(
        nullptr, this, 0, [path] { return readSubFolders(path); }, take);
}

int BookmarksModel::columnCount(const QModelIndex &parent) const
{
    return parent.column() > 0 ? 0 : 1;
}

bool BookmarksModel::hasChildren(const QModelIndex &parent) const
{
    if (!parent.isValid())
        return true;
    BookmarkNode *node = nodeOf(parent);
    if (node->kind == BookmarkNode::Bookmark)
        return showSubFolders;
    return node->childCount() > 0 || node->hasSubFolders;
}

QIcon BookmarksModel::iconOf(const BookmarkNode *node) const
{
    if (node->kind != BookmarkNode::DiskFolder)
        return namedIcon(node->kind == BookmarkNode::Bookmark ? "favFolder.png" : "bookmark.png");
    if (diskFolderIcon.isNull())
        diskFolderIcon = QFileIconProvider().icon(QFileIconProvider::Folder);
    return diskFolderIcon;
}

QVariant BookmarksModel::data(const QModelIndex &index, int role) const
{
    if (index.model() != this)
        return {};
    const BookmarkNode *node = nodeOf(index);
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return node->label;
    case Qt::DecorationRole:
        return iconOf(node);
    case Qt::ToolTipRole:
        return plainToolTip(platform::nativePath(node->pathname));
    case TypeRole:
        return int(node->kind);
    case UrlRole:
        return node->fullPath();
    default:
        return {};
    }
}

bool BookmarksModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (!(flags(index) & Qt::ItemIsEditable))
        return false;
    BookmarkNode *node = nodeOf(index);
    const QString text = value.toString();
    if (role == UrlRole && !text.contains('\n')) {
        setPathname(index, text);
    } else if ((role == Qt::DisplayRole || role == Qt::EditRole) && BookmarkNode::isStorableLabel(node->kind, text)) {
        node->label = text;
        moveToSortedPosition(node);
    } else {
        return false;
    }
    emit dataChanged(indexOf(node), indexOf(node));
    markDirty();
    return true;
}

void BookmarksModel::setPathname(const QModelIndex &index, const QString &path)
{
    BookmarkNode *node = nodeOf(index);
    node->pathname = path;
    if (!node->listed)
        return;
    // The subfolders that are shown are those of the former folder.
    removeRows(0, node->childCount(), index);
    node->listed = false;
    fetchMore(index);
}

QVariant BookmarksModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Horizontal && role == Qt::DisplayRole && (section == 0 || section == 1))
        return section == 0 ? tr("Label") : tr("Pathname");
    return QAbstractItemModel::headerData(section, orientation, role);
}

Qt::ItemFlags BookmarksModel::flags(const QModelIndex &index) const
{
    if (!index.isValid())
        return Qt::NoItemFlags;
    const BookmarkNode::Kind kind = nodeOf(index)->kind;
    Qt::ItemFlags result = Qt::ItemIsEnabled | Qt::ItemIsSelectable;
    // The label of a folder on the disk is a part of its path.
    if (kind != BookmarkNode::DiskFolder)
        result |= Qt::ItemIsEditable | Qt::ItemIsDragEnabled;
    return result.setFlag(Qt::ItemIsDropEnabled, kind == BookmarkNode::Folder);
}

bool BookmarksModel::removeRows(int row, int count, const QModelIndex &parent)
{
    if (row < 0 || count < 1 || row + count > rowCount(parent))
        return false;
    beginRemoveRows(parent, row, row + count - 1);
    auto &children = nodeOf(parent)->children;
    children.erase(children.begin() + row, children.begin() + row + count);
    endRemoveRows();
    markDirty();
    return true;
}

QStringList BookmarksModel::mimeTypes() const
{
    return { mimeType };
}

QMimeData *BookmarksModel::mimeData(const QModelIndexList &indexes) const
{
    auto *dragged = new DraggedBookmarks;
    QByteArray text;
    for (const QModelIndex &index : indexes) {
        if (index.column() == 0) {
            text += nodeOf(index)->write(true);
            dragged->sources.append(index);
        }
    }
    dragged->setData(mimeType, text);
    return dragged;
}

Qt::DropActions BookmarksModel::supportedDropActions() const
{
    return Qt::CopyAction | Qt::MoveAction;
}

bool BookmarksModel::canDropMimeData(
    const QMimeData *data, Qt::DropAction, int, int column, const QModelIndex &parent) const
{
    // The view completes a move by removing the source, which would take the copy inside it along.
    const auto *dragged = dynamic_cast<const DraggedBookmarks *>(data);
    for (QModelIndex target = parent; dragged && target.isValid(); target = target.parent()) {
        if (dragged->sources.contains(target))
            return false;
    }
    return column <= 0 && !data->data(mimeType).isEmpty();
}

bool BookmarksModel::dropMimeData(
    const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent)
{
    if (action == Qt::IgnoreAction)
        return true;
    if (!canDropMimeData(data, action, row, column, parent))
        return false;
    const int position = row < 0 ? rowCount(parent) : row;
    const std::unique_ptr<BookmarkNode> dropped = BookmarkNode::read(data->data(mimeType));
    for (auto &node : dropped->children)
        insertNode(parent, std::move(node), position);
    return true;
}

#include "moc_bookmarksmodel.cpp"
