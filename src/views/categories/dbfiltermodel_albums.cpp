// The albums, and files that are dropped on an entry.
#include "views/categories/dbfiltermodel.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/pathparts.h"
#include "items/categories/catalogrequest.h"
#include "items/categories/categorymanager.h"
#include "items/model/itemmimedata.h"
#include "items/model/itemmodel.h"
#include "items/operations/catalogmarks.h"
#include "views/categories/albumcollection.h"

#include <numeric>

// False for the group itself, whose parent is `groups`, and for an invalid index. The methods
// below rely on this before they hand a tagId to the catalog.
bool DBFilterModel::isAlbum(const QModelIndex &index) const
{
    return nodeFromIndex(index)->parent == albumGroup;
}

// Like loadPeople, runs once and sends no row signals, as rowCount calls it before giving its
// first answer for the group.
void DBFilterModel::loadAlbums() const
{
    if (!std::exchange(albumsStale, false))
        return;
    for (const TextNumber &album : CDB::instance()->getAlbums())
        new CategoryNode(album.text, CategoryNode::Album, album.number, albumGroup);
}

// Another tab, or the change to another catalog, may have left none of the old ones.
void DBFilterModel::onAlbumsChanged()
{
    // No rows have been handed out yet; loadAlbums will fetch the current list.
    if (albumsStale)
        return;
    CDB *catalog = CDB::instance();
    QList<TextNumber> albums = catalog->getAlbums();
    // With the catalog connected, an empty list counts as real only if the album "Tag" can be
    // found. Otherwise the rows stay as they are.
    if (albums.isEmpty() && catalog->isConnected() && catalog->getAlbumId("Tag") < 0)
        return; // locked, which is not the same as empty

    const QModelIndex group = indexOf(albumGroup);
    // Runs backwards so that a removal does not shift rows still to be visited. Each album found
    // is struck from the fetched list, which leaves the new ones. With rows 3, 5, 8 and stored ids
    // 3, 8, 9, row 1 is removed and 9 is appended as row 2.
    for (int row = albumGroup->children.size() - 1; row >= 0; --row) {
        CategoryNode *album = albumGroup->children[row];
        // Matched by id, so a renamed album keeps its row and the persistent indexes that point to
        // it.
        const auto stored = std::find_if(
            albums.begin(), albums.end(), [=](const TextNumber &entry) { return entry.number == album->tagId; });
        if (stored == albums.end()) {
            beginRemoveRows(group, row, row);
            albumGroup->removeChildren(row, 1);
            endRemoveRows();
            continue;
        }
        // exchange sets the new label and returns the old one, so views hear only of real changes.
        if (std::exchange(album->label, stored->text) != stored->text)
            emit dataChanged(indexOf(album), indexOf(album));
        albums.erase(stored);
    }
    // beginInsertRows must not be given a last row before the first.
    if (albums.isEmpty())
        return;
    const int first = albumGroup->children.size();
    beginInsertRows(group, first, first + albums.size() - 1);
    for (const TextNumber &album : qAsConst(albums))
        new CategoryNode(album.text, CategoryNode::Album, album.number, albumGroup);
    endInsertRows();
}

QModelIndex DBFilterModel::addAlbum(const QString &name)
{
    // Must come before the signal: while albumsStale is set, onAlbumsChanged returns at once and
    // the search below would find no rows.
    loadAlbums();
    const int albumId = CDB::instance()->addAlbum(name);
    if (albumId < 0)
        return {};
    // The slot of this model has run when emit returns, so the new album already has its node.
    emit CategoryManager::instance()->albumsChanged();
    for (const CategoryNode *album : qAsConst(albumGroup->children)) {
        if (album->tagId == albumId)
            return indexOf(album);
    }
    return {};
}

// Compares with the names in the catalog, ignoring case. With "trip" and "Trip 2" taken, "Trip"
// becomes "Trip 3".
QModelIndex DBFilterModel::addNewAlbum(const QString &name)
{
    QStringList taken;
    for (const TextNumber &album : CDB::instance()->getAlbums())
        taken.append(album.text);
    QString free = name;
    for (int number = 2; taken.contains(free, Qt::CaseInsensitive); ++number)
        free = name + ' ' + QString::number(number);
    return addAlbum(free);
}

// The row goes through onAlbumsChanged, so the index passed in is no longer usable after a
// successful call.
void DBFilterModel::deleteAlbum(const QModelIndex &index)
{
    if (isAlbum(index) && CDB::instance()->deleteAlbum(nodeFromIndex(index)->tagId))
        emit CategoryManager::instance()->albumsChanged();
}

void DBFilterModel::clearAlbum(const QModelIndex &index)
{
    if (isAlbum(index))
        CDB::instance()->clearAlbum(nodeFromIndex(index)->tagId);
}

bool DBFilterModel::exportCollection(int albumId, const QString &fileName)
{
    QStringList paths;
    // The catalog keeps paths in a stored form; the collection file gets them converted back.
    for (const CatalogFileEntry &file : CDB::instance()->getAlbumImages(albumId))
        paths.append(catalogSettings().fromStoredPath(file.path));
    return !fileName.isEmpty() && writeAlbumCollection(fileName, paths);
}

// The album is named after the file up to its last dot, so "a.b.c" gives "a.b". An album of that
// name is added to instead of being made anew. A file that yields no paths creates no album.
bool DBFilterModel::importCollection(const QString &fileName)
{
    if (fileName.isEmpty())
        return false;
    const QStringList paths = readAlbumCollection(fileName);
    if (paths.isEmpty())
        return true;
    const QString name = QFileInfo(fileName).completeBaseName();
    int albumId = CDB::instance()->getAlbumId(name);
    // If addAlbum fails, its invalid index leads to the `groups` node and not to null, so tagId
    // can be read.
    if (albumId <= 0)
        albumId = nodeFromIndex(addAlbum(name))->tagId;
    if (albumId > 0)
        addToAlbum(paths, albumId);
    return true;
}

// Qt's canDropMimeData compares the dragged formats with this list, and the action with
// supportedDropActions.
QStringList DBFilterModel::mimeTypes() const
{
    return { ItemMimeData::indexListFormat(), "text/uri-list" };
}

Qt::DropActions DBFilterModel::supportedDropActions() const
{
    return Qt::CopyAction;
}

bool DBFilterModel::canDropMimeData(
    const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent) const
{
    // Calls Qt's own check directly, past CategoryModel. Whether the entry under the mouse can
    // take files is decided later, in dropMimeData.
    return QAbstractItemModel::canDropMimeData(data, action, row, column, parent);
}

// The rows of a drag from another tab, or of a list that has changed since, are other files here.
bool DBFilterModel::areOwnRows(const QMimeData *data) const
{
    // The cast gives null for a drag that is not an ItemMimeData, such as one from another
    // program.
    const auto *dragged = qobject_cast<const ItemMimeData *>(data);
    if (!dragged || !itemModel || dragged->rows.isEmpty())
        return false;
    QStringList draggedPaths;
    const QStringList urlPaths = localPathsOf(data->urls());
    // Companions have a URL but no row, so they are left out before comparing. A selection of A,
    // its companion and B with rows 4 and 7 matches if items 4 and 7 are A and B, in that order.
    for (int i = 0; i < dragged->selection.count(); ++i) {
        if (!dragged->selection[i].companion)
            draggedPaths.append(urlPaths.value(i));
    }
    QStringList ownPaths;
    for (int row : dragged->rows)
        ownPaths.append(itemModel->itemAt(row) ? itemModel->itemAt(row)->filePath() : QString());
    return ownPaths == draggedPaths;
}

bool DBFilterModel::dropMimeData(
    const QMimeData *data, Qt::DropAction action, int, int column, const QModelIndex &parent)
{
    if (action == Qt::IgnoreAction)
        return true;
    const CategoryNode *target = nodeFromIndex(parent);
    // Keeps out groups, people and special items, whose ids are negative. The row is ignored, so a
    // drop between two subcategories counts for their parent.
    if (column > 0 || target->tagId < 0)
        return false;

    if (areOwnRows(data)) {
        // The cast holds because areOwnRows has already identified the data as ItemMimeData.
        applyDrop(target->type, target->tagId, itemModel, static_cast<const ItemMimeData *>(data)->rows.toVector());
    } else {
        // A temporary list lets applyDrop treat foreign files like rows of the view. Its failures
        // are passed on through itemModel, as the list itself is gone at the end of this block.
        ItemModel dropped;
        if (itemModel)
            connect(&dropped, &ItemModel::writeFailed, itemModel, &ItemModel::writeFailed);
        dropped.setFileList(localPathsOf(data->urls()), {});
        QVector<int> rows(dropped.rowCount());
        std::iota(rows.begin(), rows.end(), 0);
        applyDrop(target->type, target->tagId, &dropped, rows);
    }
    return false; // so that the source deletes nothing
}

// What id means depends on type: a category, a rating, a colour label or an album. The rows belong
// to `list`, which may be the temporary one, and must exist in it.
void DBFilterModel::applyDrop(int type, int id, ItemModel *list, const QVector<int> &rows)
{
    if (type == CategoryNode::Category) {
        list->assignCategory(rows, id);
        CategoryManager::instance()->updateCountsFor({});
    } else if (type == CategoryNode::Rating) {
        list->setRating(rows, id);
    } else if (type == CategoryNode::ColorLabel) {
        list->setColorLabel(rows, id);
    } else if (type == CategoryNode::Album) {
        QStringList paths;
        for (int row : rows)
            paths.append(list->itemAt(row)->filePath());
        addToAlbum(paths, id);
        // Asks the list on screen, not `list`: if it shows this very album, its content may have
        // just changed.
        if (itemModel && itemModel->catalogRequest().album() == id)
            itemModel->checkContentOfCurrent();
    }
}
