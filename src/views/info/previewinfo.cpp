// Following the file list: which file the pane shows, and when it is loaded.
#include "views/info/previewinfo.h"

#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "disk/archive/archivereader.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "platform/trace.h"
#include "views/categories/infocategoryview.h"
#include "views/info/infopanels.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/diskanswer.h"
#include "widgets/tabs/mytabwidgetex.h"

#include <QDockWidget>

// Each timed selection starts this anew, so running through the list with the keys loads only the
// file where it stops.
static constexpr int previewDelayMs = 350;
// Restarted by each further change, so a burst of them leads to one update.
static constexpr int updateDelayMs = 500;
static constexpr int infoPatienceMs = 100;
static constexpr quint32 pixelsChanged = 0x1; // only ItemModel::WholeChange has this bit

PreviewInfo::PreviewInfo(QWidget *parent, MyView *externalView)
    : QWidget(parent)
    , previewView(externalView)
    , tabs(new MyTabWidgetEx(this))
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(tabs);
    tabs->hide();
    tabs->setContextMenuPolicy(Qt::CustomContextMenu);
    // Has to come before the connections below: without an external view, previewView is null
    // until the pane has a preview of its own.
    createPanels(!externalView);

    previewTimer.setSingleShot(true);
    updateTimer.setSingleShot(true);
    connect(&previewTimer, &QTimer::timeout, this, &PreviewInfo::onPreviewTimer);
    connect(&updateTimer, &QTimer::timeout, this, &PreviewInfo::onUpdateInfo);
    connect(tabs, &QWidget::customContextMenuRequested, this, &PreviewInfo::onTabContextMenu);
    connect(tabs, &QTabWidget::currentChanged, this, &PreviewInfo::onTabCurrentChanged);
    connect(previewView, &MyView::loaded, this, &PreviewInfo::onLoaded);
}

PreviewInfo::~PreviewInfo()
{
    // Each page that goes makes another one current.
    tabs->disconnect(this);
    // The dock and the view may still emit while the pane is torn down, and the slots would then
    // work on panels that are gone.
    if (previewDock)
        previewDock->disconnect(this);
    if (previewView)
        previewView->disconnect(this);
    // The panels would otherwise go after the members declared below them, such as the tree state
    // that they reach through the pane.
    infoPanels.clear();
}

// May be called again with the same model: the old connections go first, so no signal arrives
// twice, and the snapshot stays. For another model it is emptied, since its rows mean nothing
// there.
void PreviewInfo::setModel(ItemModel *model, QItemSelectionModel *selectionModel)
{
    if (itemModel)
        itemModel->disconnect(this);
    if (selection)
        selection->disconnect(this);
    if (model != itemModel)
        snapshot.clear();
    itemModel = model;
    selection = selectionModel;

    if (model) {
        connect(model, &ItemModel::beginFileOperation, this, &PreviewInfo::onBeginFileOperation);
        // The last moment at which the rows still exist. Edits are committed first, then the
        // snapshot is dropped, so that nothing is written to rows of the new list. The modelReset
        // connection then clears the rest.
        connect(model, &ItemModel::modelAboutToBeReset, this, [this] {
            checkChanges();
            snapshot.clear();
        });
        connect(model, &ItemModel::modelReset, this, &PreviewInfo::clear);
        connect(model, &ItemModel::itemRemoved, this, &PreviewInfo::itemRemoved);
        connect(model, &ItemModel::beginChangeItems, this, &PreviewInfo::onBeginChangeItems);
        connect(model, &ItemModel::itemChanged, this, &PreviewInfo::onItemChanged);
        connect(model, &ItemModel::endChangeItems, this, &PreviewInfo::onEndChangeItems);
        connect(model, &ItemModel::itemRenamed, this, &PreviewInfo::onItemRenamed);
    }
    if (selectionModel)
        connect(selectionModel, &QItemSelectionModel::selectionChanged, this, &PreviewInfo::onSelectionChanged);
}

ItemModel *PreviewInfo::model() const
{
    return itemModel;
}

QItemSelectionModel *PreviewInfo::selectionModel() const
{
    return selection;
}

void PreviewInfo::setCategoryView(InfoCategoryView *view)
{
    categoryView = view;
}

void PreviewInfo::setDetachedView(MyView *viewer)
{
    viewerView = viewer;
}

MyView *PreviewInfo::view() const
{
    return previewView;
}

MyBitmapView *PreviewInfo::bitmapView() const
{
    return previewView ? previewView->bitmapView() : nullptr;
}

MyView *PreviewInfo::sourceView() const
{
    return viewerView ? viewerView : previewView;
}

ItemData *PreviewInfo::currentItem() const
{
    // The list owns the item and may have deleted it, so the pointer is looked up there before it
    // is handed out.
    return shownItem && itemModel && itemModel->indexOfItem(shownItem).isValid() ? shownItem : nullptr;
}

bool PreviewInfo::isShownFile(const QString &path) const
{
    // Compares with the pane's own copy of the file's data, which stays valid after the list has
    // dropped the item.
    return fileShown && fileShown->filePath() == path;
}

Bitmap PreviewInfo::currentBitmap() const
{
    return sourceView() ? sourceView()->bitmapView()->bitmap() : Bitmap();
}

const ZOV_BITMAP *PreviewInfo::currentImage() const
{
    return currentBitmap().zovBitmap();
}

const ZovFileInfo &PreviewInfo::currentFileInfo() const
{
    static const ZovFileInfo none;
    // Information read without the picture describes the file better than the view, which holds
    // nothing or another file. A viewer's view goes before both.
    if (pendingInfo && !viewerView)
        return *pendingInfo;
    return sourceView() ? sourceView()->bitmapView()->fileInfo() : none;
}

// The caller gets a borrowed pointer, valid only as long as the image, item or file information it
// came from. Media without an image use the metadata kept with the list item. Otherwise the
// image's own blocks win, unless the caller asks for the file's or the image has none.
ZOV_METADATA_BLOCK *PreviewInfo::currentMetadata(bool fromFileInfo) const
{
    if (pendingInfo && !viewerView)
        return pendingInfo->info.metadata;
    const ZOV_BITMAP *image = currentImage();
    const ItemData *item = currentItem();
    if (!image && item && item->imageInfo().content == ZovFileInfo::Media)
        return item->metadata();
    if (!image)
        return nullptr;
    ZOV_METADATA_BLOCK *ofFile = currentFileInfo().info.metadata;
    return ofFile && (fromFileInfo || !image->metadata) ? ofFile : image->metadata;
}

// True as well while only the file's information is known or still being read, so panels must not
// take it to mean that there are pixels.
bool PreviewInfo::hasImage() const
{
    return pendingInfo || currentImage();
}

void PreviewInfo::disablePreview()
{
    previewEnabled = false;
}

void PreviewInfo::pauseMedia()
{
    if (previewView)
        previewView->pauseMedia();
}

void PreviewInfo::itemSelected(int idx, bool use_timer)
{
    const ItemData *item = itemModel ? itemModel->itemAt(idx) : nullptr;
    const QString path = item && !item->isParentEntry() ? item->filePath() : QString();
    // What was edited for the file before is written now, ahead of the switch. Stopping the timer
    // keeps an earlier selection from loading after this one.
    checkChanges();
    previewTimer.stop();
    if (use_timer) {
        pendingPath = path;
        previewTimer.start(previewDelayMs);
    } else {
        loadRow(idx);
    }
}

// By path, since rows may have come and gone meanwhile.
void PreviewInfo::onPreviewTimer()
{
    // No path, as for the parent entry, and a path that has left the list both end as row -1.
    const QString path = std::exchange(pendingPath, {});
    if (itemModel)
        loadRow(path.isEmpty() ? -1 : itemModel->indexOfFilePath(path).row());
}

static bool isUnwantedVideo(const ItemData &item)
{
    return (item.fileTypeFlags() & FileTypeManager::Video)
        && !(MyThumbSettings::instance()->view.thumbnailFilter & ItemData::ShowVideo);
}

static bool isHugeEntry(const ItemData &item)
{
    // The limit is for entries of archives only; one of exactly that size is still loaded.
    return item.isArchiveEntry() && item.fileSize() > ArchiveReader::largestGlance;
}

bool PreviewInfo::leavesVideoOut() const
{
    const ItemData *item = currentItem();
    return item && isUnwantedVideo(*item);
}

// Decides how a file gets on show: by the view when its picture can be seen, by reading only its
// information when it can't, or without either for folders, unwanted videos, huge entries and
// while a viewer is in charge.
void PreviewInfo::loadRow(int row)
{
    if (!itemModel || !previewView)
        return;
    ItemData *item = itemModel->itemAt(row);
    // A waiting update belongs to the shown file, and survives only when that file is loaded
    // again.
    if (!item || !isShownFile(item->filePath()))
        updateTimer.stop();
    pendingInfo.reset();
    // This object is the receiver of a read under way; without it, the answer for the file before
    // has nobody to go to.
    infoReading.reset();
    if (!item || item->isDir() || !previewEnabled || viewerView || isUnwantedVideo(*item) || isHugeEntry(*item))
        return showWithoutPreview(item);

    const QString path = item->filePath();
    if (item->isArchiveEntry()) {
        previewView->set(path, true, true);
    } else if (!isPreviewOnScreen()) {
        if (ownPreview)
            previewView->clear(); // or the panels would describe the picture before
        // Empty until the read is done, but set at once, so that the current information and
        // metadata no longer come from the view.
        pendingInfo = std::make_unique<ZovFileInfo>();
        readInfo(path, [=] { onLoaded(path, true); });
    } else if (previewView->fileName() != path) {
        previewView->set(path, true);
    } else if (!previewView->isLoading() && !isShownFile(path)) {
        // The view has the picture already and won't announce it again, so the pane does that step
        // itself. If it is still loading, its signal will come.
        onLoaded(path, true);
    }
}

void PreviewInfo::readInfo(const QString &path, const std::function<void()> &show)
{
    // Replaces the receiver of an earlier read, so that only the latest one fills pendingInfo.
    infoReading = std::make_unique<QObject>();
    // Works on a local value and a copied path, as it runs off the GUI thread. Only the second
    // function touches the pane, and it stores the result before calling show, whose panels read
    // it.
    const auto read = [path] {
        ZovFileInfo info;
        ZOV::loadInfo(path, info, true);
        return info;
    };
    const auto take = [=](const ZovFileInfo &info, bool) {
        pendingInfo = std::make_unique<ZovFileInfo>(info);
        show();
    };
    askDiskAside(nullptr, infoReading.get(), infoPatienceMs, read, take);
}

void PreviewInfo::showWithoutPreview(ItemData *item)
{
    emit cleared();
    if (ownPreview)
        previewView->clear();
    // A folder counts as no file. A video or an entry that is too large still becomes the current
    // item, so its panels can be filled.
    setItem(item && !item->isDir() ? item : nullptr);
    emit fileLoaded(false);
}

bool PreviewInfo::isPreviewOnScreen() const
{
    if (!(tabMask & PreviewTab))
        return false;
    // In a dock or in someone else's window the view's own visibility decides.
    if (previewDock || !isAncestorOf(previewView))
        return previewView->isVisible();
    // As a tab, the preview counts as seen while the pane's surroundings are visible, even with
    // another tab in front. The view itself would report hidden then, and the panel in front would
    // have to do without the picture.
    return (parentWidget() ? parentWidget() : this)->isVisible();
}

// For a file that was selected while nobody could see its picture.
void PreviewInfo::loadMissingPreview()
{
    // pendingInfo tells that the file was read without its picture. An active timer means that
    // another selection is about to load anyway.
    if (pendingInfo && ownPreview && currentItem() && !previewTimer.isActive() && isPreviewOnScreen()) {
        pendingPath = shownItem->filePath();
        // Zero delay leaves the loading to the event loop, after the event that made the preview
        // visible.
        previewTimer.start(0);
    }
}

void PreviewInfo::reload()
{
    const ItemData *item = currentItem();
    if (!item || !previewView)
        return;
    // Otherwise setItem could take the new picture for the full version of a reduced copy and
    // renew only the histogram.
    reducedPreview = false;
    // In these cases the view may not hold the file as a plain load would leave it, so loadRow
    // chooses the way again.
    if (ownPreview && (pendingInfo || viewerView || item->isArchiveEntry() || previewView->fileName().isEmpty()))
        loadRow(itemModel->indexOfItem(item).row());
    else
        previewView->set(item->filePath(), true, true);
}

void PreviewInfo::onLoaded(const QString &filename, bool is_ok)
{
    if (!itemModel)
        return;
    ItemData *item = itemModel->itemAt(itemModel->findRow(filename));
    const QString path = item ? item->filePath() : QString();
    // With an external view the shown file counts even when no row is selected.
    setItem(item, !ownPreview);
    if (is_ok && item) {
        emit fileLoaded(path, currentBitmap(), currentFileInfo());
        emit fileLoaded(true);
        return;
    }

    // Listeners get an empty picture and then the failure, so none keeps the file before. The item
    // was set all the same, and its panels can show what is known without an image.
    emit fileLoaded(path, Bitmap(), ZovFileInfo());
    emit fileLoaded(false);
    if (!previewView->hasVisibleContent())
        hidePreviewTab();
}

void PreviewInfo::setItem(ItemData *item, bool useCurrentRow)
{
    emit cleared();
    currentRowCounts = useCurrentRow;
    if (!previewView)
        return;
    // The view must hold this very file, or the list would store another one's data with the item.
    if (item && itemModel && item->isGif() && previewView->fileName() == item->filePath() && previewView->hasImage())
        itemModel->updateItemData(item, bitmapView()->fileInfo());
    // A viewer's view is the viewer's to clear.
    if (!item && ownPreview)
        previewView->clear();

    // Worked out before the next lines overwrite what it compares. When the full picture follows a
    // reduced copy of the same file, only the pixels differ: the histogram is renewed, and the
    // panels keep their rows and edits.
    const bool followsReducedCopy = reducedPreview && item && item == shownItem && isShownFile(item->filePath());
    reducedPreview = bitmapView()->isReduced();
    if (followsReducedCopy)
        return renewHistogram();

    if (!item || !isShownFile(item->filePath()))
        updateTimer.stop();
    shownItem = item;
    // A copy, so that the file can still be recognised after the list has deleted its item.
    fileShown.reset(item ? item->info()->clone() : nullptr);
    updatePanels();
    emit viewUpdated();
}

void PreviewInfo::updateAll()
{
    updatePanels();
    emit viewUpdated();
}

void PreviewInfo::checkChanges()
{
    if (platform::isTracing()) {
        for (const ItemSelection::Item &entry : snapshot)
            platform::trace("###  checkChanged : %d\n", entry.row());
    }
    if (categoryView)
        categoryView->checkAndSave();
    if (!itemModel)
        return;
    const ItemSelection files = snapshot; // a commit may change the selection
    // Committed to the files of the snapshot, not to the selection, which may have moved on
    // already.
    for (const auto &panel : infoPanels)
        panel->commit(itemModel, files);
}

void PreviewInfo::onSelectionChanged()
{
    // The selection has changed by now, but the snapshot still names the files that were edited,
    // so this must run before it is replaced.
    checkChanges();
    // Only the row of a single file is ever written to, and thousands of persistent indexes slow the list down.
    const SelectionSource source(selection);
    snapshot = source.selectionAsk(SelectionSource::Selected);
    if (snapshot.count() == 1)
        snapshot = source.persistentSelection(SelectionSource::Selected);

    // Where the current row counts, as with a viewer, an empty selection doesn't empty the pane.
    if (snapshot.isEmpty() && !currentRowCounts) {
        clear();
        emit fileLoaded(false);
        return;
    }
    // Needed when going to or from several files. From one file to another nothing is refreshed
    // here.
    if (shownItem && (severalSelected || snapshot.count() > 1))
        updatePanels();
    rebindCategoryView();
}

void PreviewInfo::rebindCategoryView()
{
    if (categoryView && selection)
        categoryView->ensureModel(SelectionSource(selection));
}

void PreviewInfo::clear()
{
    emit cleared();
    previewTimer.stop();
    if (ownPreview && previewView)
        previewView->clear();
    // Dropped without committing, so callers that may have pending edits run checkChanges first.
    snapshot.clear();
    pendingInfo.reset();
    infoReading.reset();
    forgetItem();
    updatePanels();
    rebindCategoryView();
}

// Drops the item together with its waiting update, which would otherwise refer to a file no longer
// shown. The view keeps its picture; clear empties it separately.
void PreviewInfo::forgetItem()
{
    updateTimer.stop();
    changedPath.clear();
    changedRoles = 0;
    shownItem = nullptr;
    fileShown.reset();
    resetPanels();
}

void PreviewInfo::itemRemoved(const QString &path)
{
    if (isShownFile(path))
        forgetItem();
}

// A playing film holds its file open.
void PreviewInfo::onBeginFileOperation()
{
    if (previewView && previewView->isMediaShown())
        previewView->clear();
}

void PreviewInfo::onBeginChangeItems()
{
    // Only the timer stops. The path and roles gathered so far stay, and onEndChangeItems starts
    // it again for them.
    updateTimer.stop();
    batchRunning = true;
    if (ownPreview && previewView && previewView->isLoading())
        interruptedPath = previewView->fileName();
}

void PreviewInfo::onEndChangeItems()
{
    batchRunning = false;
    if (!changedPath.isEmpty())
        updateTimer.start(updateDelayMs);

    // Joins the load that is under way, unless the file has been written since.
    const QString path = std::exchange(interruptedPath, {});
    // Another file may have begun to load during the batch, and that one is left alone.
    if (!path.isEmpty() && previewView->isLoading() && previewView->fileName() == path)
        previewView->set(path, true, true);
}

void PreviewInfo::onItemChanged(int row, quint32 roles)
{
    if (const ItemData *item = itemModel->itemAt(row); item && isShownFile(item->filePath()))
        scheduleUpdate(item->filePath(), roles);
}

void PreviewInfo::refreshCurrent()
{
    // WholeChange includes the pixels, so a preview of the pane's own loads the file anew.
    if (const ItemData *item = currentItem(); item && !snapshot.isEmpty())
        scheduleUpdate(item->filePath(), ItemModel::WholeChange);
}

void PreviewInfo::scheduleUpdate(const QString &path, quint32 roles)
{
    // Roles add up for one file: 0x2 and then 0x4 make 0x6. A change of another path starts over.
    changedRoles = path == changedPath ? changedRoles | roles : roles;
    changedPath = path;
    // During a batch the change is only noted.
    if (!batchRunning)
        updateTimer.start(updateDelayMs);
}

void PreviewInfo::onUpdateInfo()
{
    // Taken and emptied before anything else, so that changes reported from here on start a round
    // of their own.
    const QString path = std::exchange(changedPath, {});
    const quint32 roles = std::exchange(changedRoles, 0);
    ItemData *item = currentItem();
    // While the next file loads, this one is on its way out.
    if (!item || item->filePath() != path || !previewView || (ownPreview && previewView->isLoading()))
        return;
    // Loading again brings new information too, so nothing more is needed. With an external view
    // the picture is left to its owner, and only the information and panels are renewed.
    if (ownPreview && (roles & pixelsChanged))
        return reload();

    if (roles & ItemModel::FileChange) {
        if (pendingInfo) {
            // Without a picture the information is read again in the background. The item is asked
            // for anew when the answer comes, as the list may have changed meanwhile.
            readInfo(path, [this] {
                if (ItemData *shown = currentItem())
                    showAgain(shown);
            });
            return;
        }
        bitmapView()->reloadInfo();
    }
    showAgain(item);
}

void PreviewInfo::onItemRenamed(int idx, const QString &filename)
{
    ItemData *item = itemModel->itemAt(idx);
    // The item has its new path already, and filename is the old one. Equal paths mean that there
    // is nothing to do.
    if (!item || item != shownItem || item->filePath() == filename)
        return;
    // The view takes the new name without loading; otherwise the next selection of this file would
    // look like a different one and load it again.
    if (ownPreview && previewView->fileName() == filename)
        previewView->setFileName(item->filePath());
    showAgain(item);
}

// Panels that emptied themselves at cleared() get the file back.
void PreviewInfo::showAgain(ItemData *item)
{
    checkChanges(); // filling the panels anew would drop what is pending in them
    // Makes setItem go all the way, even if the picture on show is a reduced copy.
    reducedPreview = false;
    setItem(item, currentRowCounts);
    if (hasImage()) {
        emit fileLoaded(item->filePath(), currentBitmap(), currentFileInfo());
        emit fileLoaded(true);
    }
}

#include "moc_previewinfo.cpp"
