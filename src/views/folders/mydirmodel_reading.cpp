// How a MyDirModel reads the disk and follows its changes.
#include "views/folders/mydirmodel.h"

#include "core/pathparts.h"
#include "platform/folderlisting.h"
#include "platform/folderwatcher.h"
#include "platform/lastslash.h"
#include "views/folders/mydirnode.h"
#include "widgets/diskanswer.h"

using Items = QVector<platform::FolderItem>;

namespace {
struct Listing {
    Items items;
    qint64 modified;
};
} // namespace

static const int patience = 20; // milliseconds that the window waits for a listing

bool MyDirModel::canFetchMore(const QModelIndex &parent) const
{
    return !nodeOf(parent)->fetched && !nodeOf(parent)->reading;
}

void MyDirModel::fetchMore(const QModelIndex &parent)
{
    if (canFetchMore(parent))
        readChildren(nodeOf(parent), true);
}

// Each reading gets a number, and a newer one makes the older void: if number 5 starts while 4 is
// under way, 4's answer is dropped and `reading` stays true until 5 has come.
void MyDirModel::readChildren(MyDirNode *node, bool wait)
{
    static QThreadPool *const pool = newDiskPool(16);
    node->reading = true;
    const auto list = [id = node->id(), path = node->item.path, hidden = showHidden] {
        // Taken before the listing: a folder that changes while it is being listed then has a
        // later time than the one noted here.
        const qint64 modified = platform::readFileFacts(path).modified;
        return Listing{ platform::childFolders(id, hidden), modified };
    };
    const auto take = [this, folder = QPersistentModelIndex(indexOf(node)), number = ++node->lastReading](
                          const Listing &listing, bool late) {
        if (!folder.isValid() || nodeOf(folder)->lastReading != number)
            return;
        // Must come before mergeChildren(), which sets `fetched`: the folder goes to the watcher
        // with its first listing, not with later ones.
        if (!nodeOf(folder)->fetched)
            watcher->addPath(pathname(folder), listing.modified);
        mergeChildren(nodeOf(folder), listing.items);
        if (late)
            emit childrenRead();
    };
    askDiskAside(pool, this, wait ? patience : 0, list, take);
}

void MyDirModel::mergeChildren(MyDirNode *node, const Items &items)
{
    node->fetched = true;
    node->reading = false;

    QSet<QString> listed, known;
    for (const platform::FolderItem &item : items)
        listed.insert(item.key);
    // From the last row up, so that a removal leaves the row numbers still to be looked at as they
    // are. Neighbours go in one call: with children A B C D and only A and D listed, the inner
    // loop runs from row 2 to row 0, and rows 1 to 2 are removed.
    for (int row = node->children.size() - 1; row >= 0; --row) {
        const int last = row;
        while (row >= 0 && !listed.contains(node->children[row]->item.key))
            --row;
        if (row < last)
            removeChildren(node, row + 1, last);
    }

    for (const auto &child : node->children)
        known.insert(child->item.key);
    // The children left are all listed, so a new folder's place in `items` is also its row,
    // provided that both have the same order. With A D in the tree and A B C D listed, B and C go
    // in together at row 1.
    for (int row = 0; row < items.size(); ++row) {
        const int first = row;
        while (row < items.size() && !known.contains(items[row].key))
            ++row;
        if (row > first)
            insertChildren(node, first, items.mid(first, row - first));
    }
    setHasSubfolders(node, !items.isEmpty());
}

void MyDirModel::setHasSubfolders(MyDirNode *node, bool has)
{
    node->checked = true;
    if (std::exchange(node->hasSubfolders, has) != has)
        emit dataChanged(indexOf(node), indexOf(node), { Qt::DecorationRole });
}

bool MyDirModel::isChecked(const QModelIndex &index) const
{
    return nodeOf(index)->checked;
}

void MyDirModel::checkChildren(const QModelIndexList &indexes)
{
    // One that gets its first subfolder, or loses its last, changes nothing in the folder above.
    QStringList paths;
    for (const QModelIndex &index : indexes) {
        if (!(nodeOf(index)->item.flags & platform::isRemovable))
            paths.append(pathname(index));
    }
    watcher->addPaths(paths, -1, false);
    for (const QModelIndex &index : indexes)
        refreshDecoration(index);
}

void MyDirModel::refreshDecoration(const QModelIndex &index)
{
    // A pool of their own, so that a listing never queues behind these.
    static QThreadPool *const pool = newDiskPool(3);
    MyDirNode *node = nodeOf(index);
    // Marked first, so that a removable folder counts as checked too; it isn't probed and keeps
    // hasSubfolders as it was.
    if (std::exchange(node->checked, true) || (node->item.flags & platform::isRemovable))
        return;
    const auto probe = [item = node->item, hidden = showHidden] { return platform::hasSubfolders(item, hidden); };
    askDiskAside(pool, this, 0, probe, [this, folder = QPersistentModelIndex(index)](bool has, bool) {
        // Once a listing has been asked for, its result decides, and a slower probe must not
        // overwrite it.
        if (folder.isValid() && nodeOf(folder)->lastReading == 0)
            setHasSubfolders(nodeOf(folder), has);
    });
}

QModelIndex MyDirModel::indexForPathname(const QString &pathname, bool *pending)
{
    const QStringList id = platform::folderId(pathname);
    // A folder that has just been made may not be listed yet. It is looked for once.
    const bool firstTry = std::exchange(lastLocated, pathname) != pathname;
    MyDirNode *node = id.isEmpty() ? nullptr : root->children.front().get();
    bool waiting = false;
    // Goes down one key at a time and reads where needed. If a listing is late and the key isn't
    // known yet, the loop ends with `waiting` set. A further call with the same path doesn't read
    // a fetched folder again; otherwise a folder that doesn't exist could be read over and over,
    // as childrenRead brings the caller back.
    for (int depth = 0; node && depth < id.size(); ++depth) {
        if (!node->reading && (!node->fetched || (firstTry && !node->child(id[depth]))))
            readChildren(node, true);
        waiting = node->reading;
        node = node->child(id[depth]);
    }
    if (pending)
        *pending = !node && waiting;
    if (node && !node->fetched && !node->reading)
        readChildren(node, false);
    return indexOf(node);
}

bool MyDirModel::checkSubFolder(const QModelIndex &parent_index)
{
    if (!parent_index.isValid())
        return false;
    onDirectoryChanged(pathname(parent_index)); // for its twin below another place
    readChildren(nodeOf(parent_index), true);
    return true;
}

bool MyDirModel::checkDrives()
{
    MyDirNode *computer = root->children.front()->child(platform::folderId("/").first());
    if (computer)
        readChildren(computer, true);
    return computer;
}

void MyDirModel::setShowHidden(bool show)
{
    if (std::exchange(showHidden, show) == show)
        return;
    // The probes depended on the old setting too, so folders that were not listed become unchecked
    // and can be probed again.
    forEachNode(root->children.front().get(), [this](MyDirNode *node) {
        if (node->fetched || node->reading)
            readChildren(node, false);
        else
            node->checked = false;
    });
}

void MyDirModel::forEachNode(MyDirNode *node, const std::function<void(MyDirNode *)> &visit)
{
    // The node comes before its children, so `visit` may change the children of its own node, but
    // must not remove the node itself: the loop one level up is still running over it.
    visit(node);
    for (const auto &child : node->children)
        forEachNode(child.get(), visit);
}

QStringList MyDirModel::unwatchBelow(const QString &folder)
{
    QStringList paths;
    for (const QString &path : watcher->directories()) {
        // Both sides end with a slash: for "/a/b/" the watched "/a/b" and "/a/b/c" match, "/a/bc"
        // doesn't.
        if (platform::withLastSlash(path).startsWith(folder))
            paths.append(path);
    }
    watcher->removePaths(paths);
    return paths;
}

void MyDirModel::removeWatchFolder(const QString &pathname)
{
    unwatchBelow(platform::withLastSlash(pathname));
}

void MyDirModel::checkFolderContent(const QString &subfolder)
{
    onDirectoryChanged(folderOfPath(subfolder));
}

void MyDirModel::onDirectoryChanged(const QString &path)
{
    if (path.isEmpty())
        return;
    pendingFolders.insert(platform::withLastSlash(path));
    // Not restarted: one folder that never rests would hold back the whole tree.
    if (!changeTimer.isActive())
        changeTimer.start();
}

// A folder may be in the tree more than once: below a place and below its volume.
void MyDirModel::onTimerDirectoryChanged()
{
    const QSet<QString> changed = std::exchange(pendingFolders, {});
    forEachNode(root.get(), [&](MyDirNode *node) {
        if (!changed.contains(node->item.path))
            return;
        if (node->fetched || node->reading) {
            // Also while a reading is under way, as that one may have missed the change.
            readChildren(node, false);
        } else {
            node->checked = false;
            refreshDecoration(indexOf(node));
        }
    });
}
