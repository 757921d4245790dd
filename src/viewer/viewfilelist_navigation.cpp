// Moving through the list, and following its changes.
#include "viewer/viewfilelist.h"

#include "core/filetypemanager.h"
#include "core/viewsettings.h"
#include "disk/archive/archivereader.h"
#include "items/model/itemmodel.h"
#include "platform/memory.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfollower.h"
#include "viewer/viewsaver.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/diskanswer.h"
#include "widgets/opendialogs.h"

using Step = ItemSelectionModel::Step;

static const int patience = 150;

ItemData *ViewFileList::currentItem() const
{
    // When the shown file leaves the list, Qt makes a neighbour current that the user has not seen.
    ItemData *item = selectionModel && lostRow < 0 ? selectionModel->currentItem() : nullptr;
    const QString shown = window->view()->fileName();
    return item && (shown.isEmpty() || shown == item->filePath()) ? item : nullptr;
}

bool ViewFileList::showsArchive() const
{
    return bool(ArchivedFile::fromPath(window->currentFilename()));
}

std::unique_ptr<QItemSelectionModel> ViewFileList::selectShown() const
{
    auto shown = std::make_unique<QItemSelectionModel>(model());
    if (currentItem())
        shown->setCurrentIndex(selectionModel->currentIndex(), QItemSelectionModel::Select);
    return shown;
}

QStringList ViewFileList::filesToRead()
{
    completeList();
    ItemSelection files;
    for (int row = 0, count = model() ? model()->rowCount() : 0; row < count; ++row) {
        if (!model()->itemAt(row)->isDir())
            files.append(ItemSelection::Item(model(), row));
    }
    return files.localFilePaths();
}

int ViewFileList::folderRowCount() const
{
    if (folderRows < 0) {
        const ItemModel::Items rows = isShared() ? model()->visibleItems() : ItemModel::Items();
        folderRows = int(std::count_if(rows.begin(), rows.end(), std::mem_fn(&ItemData::isDir)));
    }
    return folderRows;
}

int ViewFileList::fileCount() const
{
    return selectionModel ? model()->rowCount() - folderRowCount() : 0;
}

int ViewFileList::currentIndex() const
{
    return selectionModel ? qMax(selectionModel->currentRow() - folderRowCount(), 0) : 0;
}

bool ViewFileList::canGo(Step step) const
{
    if (!unreadFolder.isEmpty())
        return true;
    if (fileCount() == 0)
        return false;
    if (selectionModel->currentRow() < 0 || step == Step::RandomFile)
        return true;
    const bool backwards = step == Step::PreviousFile || step == Step::FirstFile;
    const bool wraps = ViewSettings::instance()->loop && (step == Step::PreviousFile || step == Step::NextFile);
    return wraps || (backwards ? currentIndex() > 0 : currentIndex() < fileCount() - 1);
}

ItemData *ViewFileList::itemAfter(Step step) const
{
    if (!selectionModel)
        return nullptr;
    const ViewSettings *settings = ViewSettings::instance();
    uint filter = settings->useCustomFilter ? settings->viewFilter : model()->filterFlags();
    filter &= ~(ItemData::ShowArchives | ItemData::ShowFolders | ItemData::ShowParentEntry | ItemData::ShowOthers);
    ItemData *item = selectionModel->getNext(step, filter, settings->loop);
    return item || selectionModel->currentRow() >= 0 ? item : selectionModel->getNext(Step::FirstFile, filter, false);
}

bool ViewFileList::goTo(Step step)
{
    if (!unreadFolder.isEmpty())
        readFolder(patience);
    if (!unreadFolder.isEmpty()) {
        stepDue = step; // the user sees the picture, and may do something else meanwhile
        return true;
    }
    if (selectionModel && selectionModel->currentRow() < 0)
        makeCurrent(window->view()->fileName());
    const ItemData *item = itemAfter(step);
    if (!item)
        return false;
    // By name from here on: the list may change while a question is open.
    const QString file = item->filePath();
    if (file == window->view()->fileName() && currentItem())
        return true;
    if (!window->canLeaveImage())
        return false;

    const bool delayed = ViewSettings::instance()->delayedNav && !cache->contains(file);
    const QPersistentModelIndex shown = shownIndex;
    completeList();
    makeCurrent(file);
    if (delayed && !window->isModified()) {
        shownIndex = shown;
        delayTimer.start();
    } else if (const ItemData *current = selectionModel->currentItem()) {
        show(current);
    }
    if (delayTimer.isActive())
        return true;
    readAheadDue.reset();
    if (window->view()->isLeafing()) {
        // Most of what would be read ahead now is passed by before it is there.
        readAheadDue = step;
        cache->stopReading();
    } else {
        readAhead(step);
    }
    return true;
}

// Neighbours are about as large, and the next one is read before the shown one goes.
static bool hasRoomBeside(const Bitmap &shown)
{
    return platform::hasRoomFor(size_t(2) * shown.bytesPerLine() * shown.height());
}

void ViewFileList::readAhead(Step step)
{
    // The next draw will be another one, and there is nothing beyond the first and the last.
    if (!ViewSettings::instance()->readAhead || step == Step::RandomFile || !window->isVisible()
        || !hasRoomBeside(window->bitmapView()->bitmap()))
        return;
    const bool backwards = step == Step::PreviousFile || step == Step::LastFile;
    const ItemData *item = itemAfter(backwards ? Step::PreviousFile : Step::NextFile);
    if (!item || item == currentItem() || item->isArchiveEntry()
        || (item->fileTypeFlags() & FileTypeManager::VideoOrAudio))
        return;
    // Before the decode rather than after it, so that three images are in memory, not four.
    if (!cache->contains(item->filePath()))
        cache->makeRoom();
    cache->start(item->filePath());
}

// The shown image is worth keeping for the way back only while it is exactly what its file holds.
ViewCacheEntry ViewFileList::imageToKeep() const
{
    const MyView *host = window->view();
    const MyBitmapView *view = window->bitmapView();
    const bool whole = view->hasImage() && !host->isLoading() && !view->isReduced() && !view->hasAnimation()
        && view->currentPage() == 0 && !host->isIconFormat() && view->fileInfo().isValid();
    const bool untouched = whole && window->edits()->isPristine() && !window->edits()->tool() && isFileUnchanged()
        && !window->follower()->willReadAnew();
    if (!ViewSettings::instance()->cacheBehind || !whole || !untouched || QDir::isRelativePath(host->fileName())
        || showsArchive() || !hasRoomBeside(view->bitmap()))
        return {};
    return { host->fileName(), view->bitmap(), view->fileInfo(), FileVersion(host->fileName()) };
}

void ViewFileList::leaveImage()
{
    window->edits()->cancelTool();
    window->edits()->reset();
    window->follower()->closeNotice();
    lostRow = -1;
    shownVersion.clear();
    openedFile.clear();
    delayTimer.stop();
}

void ViewFileList::applyDefaultFit()
{
    const ViewSettings *settings = ViewSettings::instance();
    MyView *view = window->view();
    const int fit = window->isFullScreenMode() ? settings->defaultFullscreenFit : settings->defaultFit;
    if (view->isZoomLocked() || !settings->resetFit || fit == -1)
        return;
    if (fit == MyBitmapView::NoFitCentered)
        view->zoom100();
    view->setFit(fit);
}

void ViewFileList::show(const ItemData *item)
{
    MyView *view = window->view();
    const QString file = item->filePath();
    const ViewCacheEntry left = imageToKeep();
    leaveImage();
    const bool toolOpen = window->edits()->tool();
    shownIndex = selectionModel->currentIndex();
    applyDefaultFit();
    postponeScan();
    shownVersion.note(file);

    // The wanted image comes out before the old one goes in, which could push it out.
    ViewCacheEntry cached;
    const bool isCached = cache->take(file, cached.bitmap, cached.info);
    if (!left.bitmap.isNull())
        cache->add(left);

    if (item->isDir())
        view->clear();
    else if (isCached)
        view->setBitmap(file, cached.bitmap, cached.info, toolOpen);
    else
        view->set(file, false, true, toolOpen);

    // A tool works on what the view holds.
    if (toolOpen && !view->ensureDevelopedImage())
        window->edits()->closeTool();
    window->scheduleUpdate();
}

void ViewFileList::showCurrentRow()
{
    const ItemData *item = selectionModel ? selectionModel->currentItem() : nullptr;
    if (!item || item->filePath() == window->view()->fileName()) {
        shownIndex = item ? selectionModel->currentIndex() : QModelIndex();
        return;
    }
    const QString file = item->filePath();
    if (!window->canLeaveImage()) {
        makeCurrent(window->view()->fileName());
        return;
    }
    makeCurrent(file);
    if ((item = selectionModel->currentItem()))
        show(item);
}

// Somebody else has moved the current row: the thumbnail strip, or the browser.
void ViewFileList::onCurrentChanged()
{
    if (movingCurrent || lostRow >= 0)
        return;
    if (ViewSettings::instance()->delayedNav)
        delayTimer.start();
    else if (window->isModified()) // no question from inside a click or a change of the model
        QTimer::singleShot(0, this, &ViewFileList::showCurrentRow);
    else
        showCurrentRow();
}

void ViewFileList::onItemChanged()
{
    const ItemData *item = ItemModel::itemOf(shownIndex);
    if (!item)
        return;
    const QString shown = window->view()->fileName();
    const auto exists = [shown] { return QFileInfo::exists(shown); };
    const bool renamed = !shown.isEmpty() && shown != item->filePath() && !askDiskBriefly(exists).value_or(true);
    if (renamed) {
        window->view()->setFileName(item->filePath());
        shownVersion.follow(item->filePath());
    }
    if (renamed || item->rating() != shownMarks.first || item->colorLabel() != shownMarks.second)
        window->scheduleUpdate();
    shownMarks = { item->rating(), item->colorLabel() };
}

void ViewFileList::onFolderRenamed(const QString &oldFolder, const QString &newFolder)
{
    const QString shown = window->view()->fileName();
    if (!shown.startsWith(oldFolder) || showsArchive())
        return;
    lostRow = -1;
    adoptFile(newFolder + shown.mid(oldFolder.size()));
}

void ViewFileList::onItemRemoved(const QString &file)
{
    const ItemData *item = ItemModel::itemOf(shownIndex);
    if (!item || item->filePath() != file)
        return;
    // Qt is about to make some neighbour current, in the middle of the change.
    lostRow = shownIndex.row();
    QTimer::singleShot(0, this, &ViewFileList::replaceLostFile);
}

void ViewFileList::removeCurrent(const std::function<void()> &removal)
{
    completeList();
    const QString file = window->currentFilename();
    const QPointer<ViewFileList> alive = this;
    cache->remove(file);
    removing = true;
    removal();
    if (!alive)
        return;
    // After a move the list would learn it from the disk only later.
    const auto exists = [file] { return QFileInfo::exists(file); };
    const bool isGone = lostRow < 0 && shownIndex.isValid() && !askDiskBriefly(exists).value_or(true);
    if (isGone)
        model()->checkContentOfCurrent();
    if (isGone && alive && lostRow < 0 && shownIndex.isValid())
        model()->removeFiles({ shownIndex });
    removing = false;
    if (lostRow >= 0) {
        window->edits()->reset();
        showNeighbour();
    }
}

void ViewFileList::replaceLostFile()
{
    if (lostRow < 0 || removing)
        return;
    if (isDialogOrMenuOpen())
        return afterDialogsAndMenus(this, [this] { replaceLostFile(); });
    if (ViewSettings::instance()->dirtyWhenDisappear && window->view()->ensureFullImage())
        window->edits()->markModified();
    if (window->isModified() || window->edits()->tool() || window->saver()->isBusy()) {
        lostRow = -1;
        makeCurrent(window->view()->fileName());
        window->scheduleUpdate();
    } else {
        showNeighbour();
    }
}

void ViewFileList::showNeighbour()
{
    const int row = qMin(std::exchange(lostRow, -1), model()->rowCount() - 1);
    const ItemData *item = model()->itemAt(row);
    leaveImage();
    makeCurrent(item ? item->filePath() : QString());
    if (item && !item->isDir()) {
        show(item);
        readAhead(Step::NextFile);
    } else if (!goTo(Step::NextFile) && !goTo(Step::PreviousFile)) {
        window->view()->clear();
        window->scheduleUpdate();
        // Queued: the receiver may delete the window.
        QTimer::singleShot(0, window, &AbstractWindow::closeView);
    }
}
