/*
 * Shows the folder tree below the desktop as a Qt model, and creates, renames and deletes folders
 * on the disk along with their rows. Nodes carry their own row and parent, from which indexes are
 * made, so changes to a list of children must renumber it before the views are told that they are
 * complete. Disk operations may let other events change the tree, hence the persistent indexes
 * that are checked again afterwards. Deleting and renaming also take the watches off the folder
 * beforehand.
 */
#include "views/folders/mydirmodel.h"

#include "items/operations/batchrename.h"
#include "items/operations/fileoperation.h"
#include "items/operations/renamefile.h"
#include "platform/fileaddress.h"
#include "platform/folderwatcher.h"
#include "views/folders/mydirnode.h"
#include "widgets/diskanswer.h"

#include <QMimeData>

static const int changeDelay = 400;

MyDirModel::MyDirModel(QObject *parent)
    : QAbstractItemModel(parent)
    , root(new MyDirNode)
    , watcher(new platform::FolderWatcher(this))
{
    // The root is never shown: it stands for the invalid index, and Desktop is its first child. It
    // is marked as read because its children are put in here by hand.
    root->fetched = root->checked = true;
    insertChildren(root.get(), 0, { { QString(), tr("Desktop"), QString(), 0 } });
    changeTimer.setSingleShot(true);
    changeTimer.setInterval(changeDelay);
    connect(&changeTimer, &QTimer::timeout, this, &MyDirModel::onTimerDirectoryChanged);
    connect(watcher, &platform::FolderWatcher::directoryChanged, this, &MyDirModel::onDirectoryChanged);
}

MyDirModel::~MyDirModel() = default;

MyDirNode *MyDirModel::nodeOf(const QModelIndex &index) const
{
    return index.isValid() ? static_cast<MyDirNode *>(index.internalPointer()) : root.get();
}

QModelIndex MyDirModel::indexOf(const MyDirNode *node) const
{
    // The root has no parent and so maps back to the invalid index. For other nodes the stored row
    // is trusted, which is why it has to be kept current.
    return node && node->parent ? createIndex(node->row, 0, const_cast<MyDirNode *>(node)) : QModelIndex();
}

QModelIndex MyDirModel::index(int row, int column, const QModelIndex &parent) const
{
    return hasIndex(row, column, parent) ? indexOf(nodeOf(parent)->children[row].get()) : QModelIndex();
}

QModelIndex MyDirModel::parent(const QModelIndex &index) const
{
    return indexOf(nodeOf(index)->parent);
}

int MyDirModel::rowCount(const QModelIndex &parent) const
{
    return nodeOf(parent)->children.size();
}

int MyDirModel::columnCount(const QModelIndex &) const
{
    return 1;
}

bool MyDirModel::hasChildren(const QModelIndex &parent) const
{
    // Answered from a flag rather than from the list of children, so it does not depend on the
    // children having been inserted.
    return nodeOf(parent)->hasSubfolders;
}

QVariant MyDirModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    MyDirNode *node = nodeOf(index);
    if (role == Qt::DisplayRole || role == Qt::EditRole)
        return node->item.name;
    if (role != Qt::DecorationRole)
        return {};
    // Fetched at the first request and then kept in the node, so that repainting does not ask for
    // it again.
    if (node->icon.isNull())
        node->icon = platform::folderIcon(node->item);
    return node->icon;
}

bool MyDirModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    // A successful rename may move the row to its new sorted place; the persistent index follows
    // it, so dataChanged names the right row.
    const QPersistentModelIndex folder = index;
    if (role != Qt::EditRole || !renameFolder(index, value.toString().trimmed()))
        return false;
    emit dataChanged(folder, folder, { Qt::DisplayRole });
    return true;
}

Qt::ItemFlags MyDirModel::flags(const QModelIndex &index) const
{
    if (!index.isValid())
        return {};
    Qt::ItemFlags result = Qt::ItemIsSelectable | Qt::ItemIsEnabled;
    result.setFlag(Qt::ItemIsEditable, canRename(index));
    result.setFlag(Qt::ItemIsDragEnabled, canMove(index));
    result.setFlag(Qt::ItemIsDropEnabled, isFileSystem(index));
    return result;
}

QVariant MyDirModel::headerData(int section, Qt::Orientation, int role) const
{
    return section == 0 && role == Qt::DisplayRole ? tr("Folders") : QVariant();
}

QStringList MyDirModel::mimeTypes() const
{
    return { "text/uri-list" };
}

QMimeData *MyDirModel::mimeData(const QModelIndexList &indexes) const
{
    QList<QUrl> urls;
    for (const QModelIndex &index : indexes) {
        // Entries outside the file system are left out of the drag. cleanPath takes off the slash
        // that folder paths end with here.
        if (isFileSystem(index))
            urls.append(platform::fileAddress(QDir::cleanPath(pathname(index))));
    }
    auto *data = new QMimeData;
    data->setUrls(urls);
    return data;
}

// The view carries out the drops.
bool MyDirModel::dropMimeData(const QMimeData *, Qt::DropAction, int, int, const QModelIndex &)
{
    return true;
}

Qt::DropActions MyDirModel::supportedDropActions() const
{
    return Qt::CopyAction | Qt::MoveAction;
}

QString MyDirModel::pathname(const QModelIndex &index) const
{
    return nodeOf(index)->item.path;
}

QString MyDirModel::folderName(const QModelIndex &index) const
{
    return nodeOf(index)->item.name;
}

bool MyDirModel::canDelete(const QModelIndex &index) const
{
    return nodeOf(index)->item.flags & platform::canDelete;
}

bool MyDirModel::canMove(const QModelIndex &index) const
{
    return nodeOf(index)->item.flags & platform::canMove;
}

bool MyDirModel::canRename(const QModelIndex &index) const
{
    return nodeOf(index)->item.flags & platform::canRename;
}

bool MyDirModel::isFileSystem(const QModelIndex &index) const
{
    return nodeOf(index)->item.flags & platform::inFileSystem;
}

// Items must not be empty, since the range of inserted rows would then end before it starts. Three
// items at row 2 become rows 2 to 4. The nodes get their parent before they enter the tree.
void MyDirModel::insertChildren(MyDirNode *node, int row, const QVector<platform::FolderItem> &items)
{
    std::vector<std::unique_ptr<MyDirNode>> added;
    for (const platform::FolderItem &item : items) {
        added.push_back(std::make_unique<MyDirNode>());
        added.back()->item = item;
        added.back()->parent = node;
    }
    beginInsertRows(indexOf(node), row, row + items.size() - 1);
    node->children.insert(
        node->children.begin() + row, std::make_move_iterator(added.begin()), std::make_move_iterator(added.end()));
    // Has to precede endInsertRows, at which views ask for indexes and would get them with old row
    // numbers.
    node->renumberChildren(row);
    node->hasSubfolders = true;
    endInsertRows();
}

void MyDirModel::removeChildren(MyDirNode *node, int first, int last)
{
    beginRemoveRows(indexOf(node), first, last);
    // last is inclusive while erase wants the end past it: rows 1 to 2 erase from begin + 1 up to
    // begin + 3.
    node->children.erase(node->children.begin() + first, node->children.begin() + last + 1);
    node->renumberChildren(first);
    node->hasSubfolders = !node->children.empty();
    endRemoveRows();
}

// The row in front of which the item belongs.
static int sortedRow(const MyDirNode *parent, const platform::FolderItem &item)
{
    // Finds the first sibling that sorts after the item. An equal one is passed over, and if none
    // sorts after it, the result is the number of children, which appends.
    const auto after = std::find_if(parent->children.begin(), parent->children.end(),
        [&](const auto &sibling) { return platform::compareFolders(item, sibling->item) < 0; });
    return after - parent->children.begin();
}

QModelIndex MyDirModel::createFolder(const QModelIndex &index)
{
    // Waiting for the disk's answer may let the parent folder vanish from the tree, so the node is
    // fetched only after this index has been checked again.
    const QPersistentModelIndex parentFolder = index;
    if (!isFileSystem(index) || !askForFacts(pathname(index)) || !parentFolder.isValid())
        return {};
    MyDirNode *node = nodeOf(parentFolder);
    const QDir folder(node->item.path);
    for (int number = 1; number < 1000; ++number) {
        const QString name = tr("New Folder %1").arg(number);
        // A number is skipped if the name is taken on the disk or still shown in the tree. After
        // 999 attempts the result is an invalid index, as when mkdir fails.
        if (folder.exists(name) || node->child(name))
            continue;
        if (!folder.mkdir(name))
            return {};
        const platform::FolderItem item{ name, name, node->item.path + name + '/',
            platform::inFileSystem | platform::canMove | platform::canDelete | platform::canRename };
        insertChildren(node, sortedRow(node, item), { item });
        setHasSubfolders(node->child(name), false);
        readChildren(node, true);
        // Looked up by name once more rather than by the row used for the insertion.
        return indexOf(node->child(name));
    }
    return {};
}

bool MyDirModel::deleteFolder(const QModelIndex &index)
{
    if (!canDelete(index))
        return false;
    const QPersistentModelIndex folder = index;
    const QString path = pathname(index).chopped(1);
    // The watches below the folder are lifted for the deletion. They are put back only if it
    // fails, because otherwise there is nothing left to watch.
    const QStringList watched = unwatchBelow(path + '/');
    FileOperation::File file(path, true);
    if (!FileOperation::deleteFiles({ &file }, true)) {
        watcher->addPaths(watched);
        return false;
    }
    // The row may have gone by itself while the files were deleted.
    if (folder.isValid())
        removeChildren(nodeOf(folder)->parent, folder.row(), folder.row());
    checkFolderContent(path);
    return true;
}

bool MyDirModel::renameFolder(const QModelIndex &index, const QString &newName)
{
    const QString oldName = folderName(index), oldPath = pathname(index);
    if (!canRename(index) || newName == oldName || !isValidFileName(newName))
        return false;
    const QPersistentModelIndex folder = index;
    if (!askForFacts(oldPath) || !folder.isValid())
        return false;
    // Relies on the path ending in the old name and a slash: "C:/Work/Old/" with "Old" loses four
    // characters and leaves "C:/Work/", to which the new name is added.
    const QString parentPath = oldPath.chopped(oldName.size() + 1), newPath = parentPath + newName + '/';

    QStringList watched = unwatchBelow(oldPath);
    // Announces the rename before the disk is touched; exactly one of folderRenameFailed and
    // folderRenamed follows.
    emit folderAboutToBeRenamed(parentPath, oldName, newName);
    const bool renamed
        = renameItemFileWithCompanions(parentPath, FileOperation::File(oldPath.chopped(1), true), newName);
    if (renamed) {
        // The watched paths begin with the old path, so replacing that prefix carries them over:
        // "C:/Work/Old/a/" becomes "C:/Work/New/a/". If the rename failed, they are put back
        // unchanged.
        for (QString &path : watched)
            path.replace(0, oldPath.size(), newPath);
    }
    watcher->addPaths(watched);
    if (!renamed) {
        emit folderRenameFailed();
        return false;
    }
    if (folder.isValid())
        followRename(nodeOf(folder), newName);
    checkFolderContent(newPath.chopped(1));
    emit folderRenamed(parentPath, oldName, newName);
    return true;
}

void MyDirModel::followRename(MyDirNode *node, const QString &newName)
{
    MyDirNode *parent = node->parent;
    platform::FolderItem renamed = node->item;
    renamed.key = renamed.name = newName;
    // The target is counted with the node still in its old place, which is what beginMoveRows
    // expects. With siblings A, B, C, D sorted by name, renaming A to C2 gives from 0 and to 3,
    // the row of D.
    const int from = node->row, to = sortedRow(parent, renamed);
    node->item = renamed;
    updatePaths(node);
    if (parent->reading)
        readChildren(parent, false);

    // False if the target is the row itself or the one behind it. The node then already stands in
    // the right place and nothing has to move.
    if (!beginMoveRows(indexOf(parent), from, from, indexOf(parent), to))
        return;
    const auto first = parent->children.begin();
    if (to > from)
        std::rotate(first + from, first + from + 1, first + to);
    else
        std::rotate(first + to, first + from, first + from + 1);
    parent->renumberChildren(0);
    endMoveRows();
}

void MyDirModel::updatePaths(MyDirNode *node)
{
    // Set before the reading and the recursion, as the children build their paths from this one.
    // It must therefore go from the top down.
    node->item.path = node->parent->item.path + node->item.key + '/';
    if (node->reading)
        readChildren(node, false);
    for (const auto &child : node->children)
        updatePaths(child.get());
}

#include "moc_mydirmodel.cpp"
