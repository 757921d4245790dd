/*
 * Builds lists of files from paths, URLs, mime data or a view's selection, and turns their entries
 * back into records, rows and paths. An entry is resolved when it is asked: a valid model index
 * leads to its record, and without one the stored record or path answers. The lists of paths rest
 * on Item::itemData() and Item::filePath(), so the order of fallbacks there decides what the whole
 * list reports. Reading archives and looking for shared companions is handed to helpers as a
 * function, and their results are merged back by position.
 */
#include "items/model/itemselection.h"

#include "core/pathparts.h"
#include "disk/archive/archivereader.h"
#include "disk/sidefiles/companionfiles.h"
#include "items/model/itemmimedata.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/model/temporaryfilelist.h"
#include "platform/fileaddress.h"
#include "platform/trace.h"
#include "widgets/readerthread.h"

ItemSelection::Item::Item(const QPersistentModelIndex &index, bool companion)
    : kind(Row)
    , persistent(index)
    , companion(companion)
{
}

ItemSelection::Item::Item(const QModelIndex &index, bool companion)
    : kind(Row)
    , index(index)
    , companion(companion)
{
}

ItemSelection::Item::Item(QAbstractItemModel *model, int row, bool companion)
    : Item(model->index(row, 0), companion)
{
}

ItemSelection::Item::Item(const QString &path, bool companion)
    : path(path)
    , companion(companion)
{
}

// The path is copied and the kind stays Path, so filePath() answers from this copy and not from
// the record.
ItemSelection::Item::Item(ItemData *item, bool companion)
    : path(item->filePath())
    , item(item)
    , companion(companion)
{
}

ItemSelection::Item::Item(const QUrl &url)
    : kind(Url)
    , url(url)
{
}

ItemData *ItemSelection::Item::itemData() const
{
    // A valid index wins over the stored pointer. An entry made from an index stores no pointer,
    // so a vanished row ends in null.
    const QModelIndex row = modelIndex();
    return row.isValid() ? ItemModel::itemOf(row) : item;
}

QString ItemSelection::Item::filePath() const
{
    if (kind == Url)
        return platform::pathOfAddress(url);
    const ItemData *record = kind == Row ? itemData() : nullptr;
    return record ? record->filePath() : path;
}

QString ItemSelection::Item::localFilePath() const
{
    // A list of one lets localFilePaths() do the extraction, and value(0) turns the empty list of
    // an abandoned one into an empty path.
    ItemSelection alone;
    alone.append(*this);
    return alone.localFilePaths().value(0);
}

QModelIndex ItemSelection::Item::modelIndex() const
{
    return persistent.isValid() ? QModelIndex(persistent) : index;
}

int ItemSelection::Item::row() const
{
    return modelIndex().row();
}

bool ItemSelection::Item::isValid() const
{
    return modelIndex().isValid() || !path.isEmpty() || url.isValid();
}

ItemSelection::ItemSelection(const QList<QUrl> &urls)
{
    for (const QUrl &url : urls)
        entries.append(Item(url));
}

// The file managers' clipboard format: "cut" or "copy", then a URL on each line.
static QList<QUrl> copiedFiles(const QByteArray &bytes)
{
    // split() returns at least one element even for empty bytes, so takeFirst() has a line to
    // take.
    QStringList lines = QString::fromUtf8(bytes).split('\n');
    const QString verb = lines.takeFirst();
    return verb == "cut" || verb == "copy" ? QUrl::fromStringList(lines) : QList<QUrl>();
}

ItemSelection::ItemSelection(QObject *model, const QMimeData *data, bool fromSource)
{
    if (!data)
        return;
    const QString copiedFormat = QStringLiteral("x-special/gnome-copied-files");
    const auto *own = qobject_cast<const ItemMimeData *>(data);
    // Tried first, even for a drag from this model. The assignment replaces the whole object, so a
    // list made this way has no model.
    if (data->hasFormat(copiedFormat)) {
        *this = ItemSelection(copiedFiles(data->data(copiedFormat)));
    } else if (fromSource && data->hasFormat(ItemMimeData::itemListFormat())) {
        itemModel = qobject_cast<QAbstractItemModel *>(model);
        // own is null when the data is some other QMimeData; the list then has a model but no
        // entries.
        if (own)
            entries = own->selection.entries;
    } else if (fromSource && data->hasFormat(ItemMimeData::indexListFormat())) {
        itemModel = qobject_cast<QAbstractItemModel *>(model);
        // Row numbers become persistent indexes at once, so that later insertions or removals in
        // the model don't shift the entries to other files.
        for (int row : own &&itemModel ? own->rows : QList<int>())
            entries.append(Item(QPersistentModelIndex(itemModel->index(row, 0))));
    } else {
        *this = ItemSelection(data->urls());
    }
}

ItemSelection ItemSelection::fromPaths(const QStringList &paths)
{
    ItemSelection selection;
    for (const QString &path : paths)
        selection.append(Item(path));
    return selection;
}

ItemSelection ItemSelection::fromSelection(const SelectionSource &source, bool withTagged, bool withCompanions)
{
    return source.persistentSelection(SelectionSource::Selected | SelectionSource::WithFolders
        | (withTagged ? SelectionSource::Tagged : 0) | (withCompanions ? SelectionSource::WithCompanions : 0));
}

ItemData *ItemSelection::itemData(int i) const
{
    return itemModel ? at(i).itemData() : nullptr;
}

QVector<int> ItemSelection::rows() const
{
    QVector<int> rows;
    for (const Item &entry : entries) {
        if (entry.row() >= 0)
            rows.append(entry.row());
    }
    return rows;
}

QStringList ItemSelection::filePaths() const
{
    QStringList paths;
    paths.reserve(count());
    for (const Item &entry : entries)
        paths.append(entry.filePath());
    return paths;
}

QStringList ItemSelection::localFilePaths() const
{
    QStringList paths = filePaths(), archived;
    QVector<int> positions;
    for (int i = 0; i < count(); ++i) {
        const ItemData *record = at(i).itemData();
        if (record ? record->isArchiveEntry() : bool(ArchivedFile::fromPath(paths[i]))) {
            positions.append(i);
            archived.append(paths[i]);
        }
    }
    if (positions.isEmpty())
        return paths;

    // One reader serves the whole call: archive and target folder come from the first archived
    // path, so the archived entries are expected to share that archive.
    const QString archive = ArchivedFile::fromPath(archived.first()).archive;
    const QString folder = TemporaryFileList::instance()->create(archive, folderOfPath(archived.first()));
    const auto extract = [archive, archived, folder](LongWork &work) {
        ArchiveReader reader(archive, &work.stop);
        return folder.isEmpty() ? QStringList() : reader.extractEntries(archived, folder);
    };
    const auto extracted = askDiskForMany(QString(), extract);
    if (!extracted)
        return {};
    // Results come in the order of positions: with archived entries at 1 and 3, the second result
    // replaces paths[3]. value(i) is empty past the end, so a short or empty result leaves the
    // original path in place.
    for (int i = 0; i < positions.size(); ++i) {
        if (!extracted->value(i).isEmpty())
            paths[positions[i]] = extracted->at(i);
        platform::trace(" ### EXTRACT %s \n", qUtf8Printable(paths[positions[i]]));
    }
    return paths;
}

QUrl ItemSelection::url(int i) const
{
    return at(i).kind == Item::Url && !at(i).url.isLocalFile() ? at(i).url : QUrl();
}

bool ItemSelection::containsFile(const QString &path, bool lowerCase) const
{
    return std::any_of(begin(), end(), [&](const Item &entry) {
        // Entries without a record don't match. With lowerCase just the entry's path is lowered,
        // so the path to look for has to come in lower case already.
        return entry.itemData() && (lowerCase ? entry.filePath().toLower() : entry.filePath()) == path;
    });
}

void ItemSelection::addCompanions()
{
    if (const auto *model = qobject_cast<ItemModel *>(itemModel))
        model->addCompanions(*this);
}

void ItemSelection::removeSharedCompanions()
{
    const QStringList paths = filePaths();
    // Companions in the list count as leaving too, since the set holds the paths of all entries.
    const QSet<QString> leaving(paths.begin(), paths.end());
    QVector<int> shared;
    runLongReading(QString(), [&](LongWork &) {
        CompanionFinder finder;
        for (int i = 0; i < paths.size(); ++i) {
            if (entries.at(i).companion && finder.isShared(paths[i], leaving))
                shared.append(i);
        }
    });
    // Positions were gathered in ascending order and are taken from the back: with 1 and 3, entry
    // 3 goes first and 1 still means the same entry.
    while (!shared.isEmpty())
        entries.removeAt(shared.takeLast());
}
