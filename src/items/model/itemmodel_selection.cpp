// What an ItemModel says about selected items: what can be done with them, which companions go
// with them, and their drag data.
#include "items/model/itemmodel.h"

#include "core/appsettings.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/sidefile.h"
#include "items/model/itemmimedata.h"
#include "platform/fileaddress.h"
#include "platform/trace.h"

static constexpr int notForParentEntry = ItemModel::CanCut | ItemModel::CanCopy | ItemModel::CanMove
    | ItemModel::CanDelete | ItemModel::CanRename | ItemModel::CanMark;

// By what the file is and holds
static int capabilitiesOf(const ItemData &item)
{
    int capabilities = ItemModel::Everything;
    const auto removeUnless = [&capabilities](bool condition, int some) {
        if (!condition)
            capabilities &= ~some;
    };
    const bool hasPicture = item.ensureInfo();
    removeUnless(!item.isDir() && !item.isParentEntry(), ItemModel::CanTag);
    removeUnless(hasPicture, ItemModel::AllImages | ItemModel::CanRotate);
    removeUnless(item.isJpeg(), ItemModel::AllJpeg);
    removeUnless(hasPicture && item.isJpeg(), ItemModel::CanEditJpeg);
    removeUnless(item.canEditIptc(), ItemModel::CanEditIptc);
    removeUnless(item.canEditXmp(), ItemModel::CanEditXmp);
    removeUnless(item.hasGps(), ItemModel::AllHaveGps);
    return capabilities;
}

static int byPlace(int capabilities, bool inArchive)
{
    constexpr int inArchives = ItemModel::CanView | ItemModel::CanCopy | ItemModel::CanTag | ItemModel::AllImages
        | ItemModel::AllHaveGps | ItemModel::SomeHaveGps;
    return inArchive ? capabilities & inArchives : capabilities | ItemModel::OnDisk;
}

int itemCapabilities(const ItemData *item)
{
    if (!item)
        return 0;
    const int notForThis = item->isParentEntry() ? notForParentEntry : item->isDir() ? ItemModel::CanCut : 0;
    return byPlace(capabilitiesOf(*item) & ~notForThis, item->isArchiveEntry());
}

// Among photos, their sidecars and backups say nothing about what can be done: the commands pass them over.
static bool isPassedOver(const ItemData &item)
{
    const QString name = item.fileName();
    return !item.isDir() && (isBackup(name) || (!item.ensureInfo() && accompaniesPictures(name)));
}

int ItemModel::selectionCapabilities(const QModelIndexList &indexes) const
{
    int capabilities = indexes.isEmpty() ? 0 : Everything;
    int count = 0;
    bool withParentEntry = false, withGps = false;
    const bool onlySidecars = std::all_of(indexes.begin(), indexes.end(),
        [this](const QModelIndex &index) { return !itemAt(index.row()) || isPassedOver(*itemAt(index.row())); });
    for (const QModelIndex &index : indexes) {
        const ItemData *item = index.column() == NameColumn ? itemAt(index.row()) : nullptr;
        if (!item || (!onlySidecars && isPassedOver(*item)))
            continue;
        ++count;
        withParentEntry |= item->isParentEntry();
        withGps |= item->hasGps();
        capabilities &= capabilitiesOf(*item);
        if (!item->mayHaveImage())
            capabilities &= ~CanView;
    }
    if (withParentEntry && count == 1)
        capabilities &= ~notForParentEntry;
    if (!withGps)
        capabilities &= ~SomeHaveGps;
    return byPlace(capabilities, currentMode == ArchiveMode);
}

void ItemModel::addCompanions(ItemSelection &selection, bool persistent) const
{
    platform::trace("  ## CHECK COMPANION\n");
    // The list may not know yet of a sidecar that was written a moment ago, or hold only some files of a folder.
    QStringList archived;
    for (const ItemData *item : currentMode == ArchiveMode ? all : Items()) {
        if (!item->isDir())
            archived.append(item->filePath());
    }
    CompanionFinder finder(archived);
    const QStringList chosen = selection.filePaths();
    QSet<QString> held(chosen.begin(), chosen.end());
    for (int i = 0; i < chosen.size(); ++i) {
        const ItemData *item = selection.at(i).companion ? nullptr : selection.at(i).itemData();
        if (!item || item->isDir() || item->isParentEntry())
            continue;
        const QString folder = folderOfPath(chosen[i]);
        for (const QString &name : finder.companions(folder, fileNameOfPath(chosen[i]))) {
            const QString file = folder + name;
            if (held.contains(file))
                continue;
            held.insert(file);
            // No pointer to a hidden record: it may be gone before the selection is used.
            const QModelIndex row = indexOfFilePath(file);
            if (!row.isValid())
                selection.append(ItemSelection::Item(file, true));
            else
                selection.append(persistent ? ItemSelection::Item(QPersistentModelIndex(row), true)
                                            : ItemSelection::Item(row, true));
        }
    }
    platform::trace("  ## CHECK COMPANION ok\n");
}

QStringList ItemModel::mimeTypes() const
{
    platform::trace("ItemModel :: mimeTypes()\n");
    return { QStringLiteral("text/uri-list") };
}

QMimeData *ItemModel::mimeData(const QModelIndexList &indexes) const
{
    platform::trace("ItemModel :: mimeData()\n");
    ItemSelection selection;
    for (const QModelIndex &index : indexes) {
        const ItemData *item = index.column() == NameColumn ? itemAt(index.row()) : nullptr;
        if (item && !item->isParentEntry())
            selection.append(QPersistentModelIndex(index));
    }
    return startDrag(selection);
}

ItemMimeData *ItemModel::startDrag(const ItemSelection &selection) const
{
    auto *data = new ItemMimeData;
    data->selection.setModel(selection.model());
    const bool inArchive = currentMode == ArchiveMode;
    const QStringList files = selection.localFilePaths();
    QList<QUrl> urls;
    for (int i = 0; i < files.size(); ++i) {
        const ItemSelection::Item &entry = selection[i];
        if (files[i].isEmpty() || (inArchive && entry.row() < 0))
            continue;
        urls.append(platform::fileAddress(files[i]));
        data->selection.append(inArchive ? ItemSelection::Item(files[i], entry.companion) : entry);
        if (entry.row() >= 0 && !entry.companion)
            data->rows.append(entry.row());
    }
    data->setUrls(urls);
    if (AppSettings::instance()->dropLink)
        data->setData(QStringLiteral("lumora/dummy"), QByteArray());
    return data;
}

Qt::DropActions ItemModel::supportedDropActions() const
{
    return currentMode == ArchiveMode ? Qt::CopyAction : Qt::CopyAction | Qt::MoveAction;
}

bool ItemModel::dropMimeData(const QMimeData *data, Qt::DropAction action, int, int column, const QModelIndex &)
{
    platform::trace("ItemModel :: dropMimeData\n");
    return action == Qt::IgnoreAction || (data && data->hasUrls() && column < 1);
}
