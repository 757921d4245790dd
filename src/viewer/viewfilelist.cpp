// Opening files, and making their list.
#include "viewer/viewfilelist.h"

#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "disk/archive/archivereader.h"
#include "image/zovfrontend.h"
#include "items/model/folderquestion.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/itemprocess.h"
#include "metadata/writing/sidecars.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/viewedits.h"
#include "viewer/viewoverlays.h"
#include "viewer/viewsaver.h"
#include "views/files/dlgfilereplace.h"
#include "views/folders/recentfilesmenu.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QScopedValueRollback>

// Long enough for the smooth version of the first picture to follow the quick one.
static const int settleDelay = 120;
static const int navigationDelay = 350;
static const int scanDelay = 4000;

ViewFileList::ViewFileList(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
    , cache(new ViewCache(this))
{
    settleTimer.setSingleShot(true);
    settleTimer.setInterval(settleDelay);
    delayTimer.setSingleShot(true);
    delayTimer.setInterval(navigationDelay);
    connect(&settleTimer, &QTimer::timeout, this, &ViewFileList::onPictureSettled);
    connect(&delayTimer, &QTimer::timeout, this, &ViewFileList::showCurrentRow);
    connect(window->view(), &MyView::loaded, this, &ViewFileList::onLoaded);
    connect(ItemModelManager::instance(), &ItemModelManager::folderRenamed, this, &ViewFileList::onFolderRenamed);
    window->bitmapView()->installEventFilter(this);
    window->installEventFilter(this);
}

ViewFileList::~ViewFileList()
{
    if (!ownModel)
        return;
    ownModel->disconnect(this);
    delete selectionModel;
    delete ownModel;
}

ItemModel *ViewFileList::model() const
{
    return selectionModel ? selectionModel->itemModel() : nullptr;
}

void ViewFileList::share(ItemSelectionModel *shared)
{
    if (selectionModel) {
        selectionModel->disconnect(this);
        model()->disconnect(this);
    }
    delayTimer.stop();
    selectionModel = shared;
    shownIndex = QModelIndex();
    folderRows = lostRow = -1;
    if (shared)
        watchModel();
}

void ViewFileList::createModel(const ItemModel *source, const QString &file)
{
    const ViewSettings *settings = ViewSettings::instance();
    listSettings = source ? *source->viewSettings() : MyThumbSettings::instance()->view;
    ownModel = new ItemModel(this, &listSettings);
    ownModel->askBeforeReplacing = DlgFileReplace::askOnce;

    uint filter = settings->useCustomFilter ? settings->viewFilter : ownModel->filterFlags();
    filter &= ~(ItemData::ShowArchives | ItemData::ShowFolders | ItemData::ShowParentEntry | ItemData::ShowOthers);
    if (source && (source->filterFlags() == ItemData::ShowImages || source->filterFlags() == ItemData::ShowVideo))
        filter = source->filterFlags();
    if (!(filter & ItemData::ShowVideo) && FileTypeManager::instance()->is(file, FileTypeManager::Video))
        filter = ItemData::ShowImages | ItemData::ShowVideo | ItemData::ShowDocuments;
    ownModel->setFilterFlags(filter);
    ownModel->setThumbnailMode(false);
    ownModel->setShowThumbnails(false);

    selectionModel = new ItemSelectionModel(ownModel, this);
    watchModel();
    connect(
        ownModel, &ItemModel::writeFailed, this,
        [this](const QStringList &files) { ItemProcess::reportFailures(window, files); }, Qt::QueuedConnection);
}

void ViewFileList::watchModel()
{
    const ItemModel *list = model();
    connect(selectionModel, qOverload<int, uint>(&ItemSelectionModel::currentChanged), this,
        &ViewFileList::onCurrentChanged);
    connect(list, &ItemModel::itemRemoved, this, &ViewFileList::onItemRemoved);
    connect(list, &ItemModel::itemChanged, this, &ViewFileList::onItemChanged);
    connect(list, &ItemModel::itemRenamed, this, &ViewFileList::onItemChanged);

    const auto onRowsChanged = [this] {
        folderRows = -1;
        window->scheduleUpdate();
    };
    connect(list, &ItemModel::rowsInserted, this, onRowsChanged);
    connect(list, &ItemModel::rowsRemoved, this, onRowsChanged);
    connect(list, &ItemModel::layoutChanged, this, onRowsChanged);
    connect(list, &ItemModel::modelReset, this, onRowsChanged);
}

bool ViewFileList::open(const QString &name, ItemModel *source)
{
    const QString file = name.isEmpty() ? name : QDir::cleanPath(QFileInfo(name).absoluteFilePath());
    MyView *view = window->view();
    leaveImage();
    makeCurrent(QString());
    view->setGhostscriptCheck(false);
    shownVersion.note(file);
    const bool shown = !file.isEmpty() && view->set(file, false, true);
    view->setGhostscriptCheck(true);
    window->scheduleUpdate();

    if (file.isEmpty()) {
        view->clear();
    } else if (!shown) {
        // The file's neighbours stay one key away.
        if (askForFacts(file).value_or(platform::FileFacts()).isFile || ArchivedFile::fromPath(file))
            setList(file, source);
        reportFailure(file);
    } else {
        openedFile = view->isLoading() ? file : QString();
        RecentFilesMenu::instance()->add(file);
        setList(file, source);
    }
    return shown;
}

bool ViewFileList::openLoaded(const QString &file, const Bitmap &bitmap, const ZovFileInfo &info, ItemModel *source)
{
    // Further pages of a file in an archive are found only in an extracted copy.
    if (info.reduced || ArchivedFile::fromPath(file))
        return open(file, source);
    if (!info.isValid() && !file.contains('/'))
        return openBitmap(file, bitmap);
    leaveImage();
    if (!window->view()->setBitmap(file, bitmap, info))
        return false;
    if (QDir::isAbsolutePath(file))
        RecentFilesMenu::instance()->add(file);
    if (source || QDir::isAbsolutePath(file))
        setList(file, source);
    else
        makeCurrent(QString());
    return true;
}

bool ViewFileList::openBitmap(const QString &name, const Bitmap &bitmap)
{
    ZovFileInfo info;
    info.info.xDpi = bitmap.xDpi();
    info.info.yDpi = bitmap.yDpi();
    leaveImage();
    unreadFolder.clear();
    folderReading.reset();
    makeCurrent(QString());
    if (!window->view()->setBitmap(name, bitmap, info))
        return false;
    if (!name.contains('/'))
        window->edits()->markModified();
    return true;
}

void ViewFileList::setList(const QString &file, ItemModel *source)
{
    originalsOfCopies.clear();
    if (!selectionModel)
        createModel(source, file);
    if (ownModel) {
        // Reading information starts the catalog and a thread, which can wait.
        ownModel->setThumbnailsEnabled(false);
        unreadFolder = source ? QString() : PathParts(file).folder;
        folderReading.reset();
        stepDue.reset();
        if (!source)
            ownModel->setFileList({ file }, QString());
        else if (source != ownModel)
            ownModel->copyFrom(*source);
        if (source)
            ownModel->setThumbnailsEnabled(ViewSettings::instance()->scanFiles, scanDelay);
    }
    makeCurrent(file);
    readAheadDue = ItemSelectionModel::NextFile;
    if (!window->view()->isLoading())
        settleTimer.start();
}

bool ViewFileList::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == window) {
        // Many tabs would fill the memory with pictures that nobody may ever turn to.
        if (event->type() == QEvent::Hide)
            cache->clear();
        if (event->type() == QEvent::Show) {
            readAheadDue = ItemSelectionModel::NextFile;
            settleTimer.start();
        }
        return false;
    }
    // Showing the window for the first time may take longer than the timer.
    if (event->type() == QEvent::Paint && settleTimer.isActive() && !std::exchange(paintedOnce, true))
        settleTimer.start();
    return false;
}

// One whose name is in an odd case is known only once the folder has been listed.
static void mergeLateSidecar(AbstractViewWindow *window)
{
    MyBitmapView *view = window->bitmapView();
    if (!view->hasImage() || window->isModified() || (view->fileInfo().info.flags & ZOV_INFO_SIDECAR_MERGED))
        return;
    if (!askDiskBriefly([file = view->fileName()] { return sidecarOf(file).exists(); }).value_or(false))
        return;
    view->reloadInfo();
    window->overlays()->update();
}

// What the picture did not have to wait for.
void ViewFileList::onPictureSettled()
{
    if (window->view()->isLoading())
        return;
    if (!unreadFolder.isEmpty())
        return readFolder(0);
    if (const auto step = std::exchange(readAheadDue, std::nullopt)) {
        mergeLateSidecar(window);
        readAhead(*step);
    }

    // The scan that brings a file's own rating into the catalog may be a long way off.
    ItemData *item = currentItem();
    if (item && item->imageId() <= 0 && !item->ratingAndLabel() && window->view()->hasImage()) {
        const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        const int marks = ItemData::ratingLabelFromXmp(window->bitmapView()->fileInfo(), true);
        item->applyCatalogRow(item->imageId(), options.xmpRatingImport ? marks & 0xFF : 0,
            options.xmpLabelImport ? marks >> 8 : 0, item->isTagged());
        window->scheduleUpdate();
    }
}

// The scan of the folder would slow down the pictures that the user is paging through.
void ViewFileList::postponeScan()
{
    if (ownModel && ownModel->thumbnailsEnabled() && !ownModel->thumbnailMode())
        ownModel->setThumbnailsEnabled(true, scanDelay);
}

void ViewFileList::readFolder(int waitMs)
{
    if (folderReading)
        return;
    folderReading = std::make_unique<QObject>();
    const auto take = [this](const std::shared_ptr<ItemListing> &listing, bool late) {
        folderReading.release()->deleteLater(); // it is what calls this
        takeFolder(listing);
        if (!late)
            return;
        if (const auto step = std::exchange(stepDue, std::nullopt))
            goTo(*step);
        else
            onPictureSettled();
    };
    // Nobody watches the folder meanwhile.
    const auto read = [folder = unreadFolder, list = openingQuestion(unreadFolder, false, listSettings)] {
        const qint64 before = platform::readFileFacts(folder).modified;
        const auto listing = list();
        return platform::readFileFacts(folder).modified == before ? listing : list();
    };
    askDiskAside(nullptr, folderReading.get(), waitMs, read, take);
}

void ViewFileList::completeList()
{
    if (unreadFolder.isEmpty())
        return;
    folderReading.reset();
    takeFolder(nullptr);
}

// Without a listing, the model reads the folder itself.
void ViewFileList::takeFolder(const std::shared_ptr<ItemListing> &listing)
{
    unreadFolder.clear();
    const QString file = ownModel->itemAt(0) ? ownModel->itemAt(0)->filePath() : window->currentFilename();
    ownModel->openFolderDelayed(file, listing ? listing->take() : ItemModel::Items());
    ownModel->setThumbnailsEnabled(ViewSettings::instance()->scanFiles, scanDelay);
    makeCurrent(file);
    window->scheduleUpdate();
}

void ViewFileList::updateHiddenFiles()
{
    const bool show = MyThumbSettings::instance()->view.showHiddenFiles;
    if (!ownModel || std::exchange(listSettings.showHiddenFiles, show) == show)
        return;
    const QScopedValueRollback<bool> guard(movingCurrent, true);
    const QString file = currentItem() ? currentItem()->filePath() : QString();
    ownModel->setFilterFlags(ownModel->filterFlags());
    makeCurrent(file);
}

// Moves the list's current row without showing anything; an empty or unknown name leaves none.
void ViewFileList::makeCurrent(const QString &file)
{
    if (!selectionModel)
        return;
    const QScopedValueRollback<bool> guard(movingCurrent, true);
    if (!selectionModel->setCurrentFilename(file))
        selectionModel->clear();
    shownIndex = selectionModel->currentIndex();
    if (ownModel && shownIndex.isValid())
        ownModel->setFirstVisualItem(shownIndex.row(), shownIndex.row(), -1);
}

void ViewFileList::adoptFile(const QString &file)
{
    const QStringList originals = QStringList(window->currentFilename()) + originalsOfCopies;
    window->view()->setFileName(file);
    shownVersion.note(file);
    cache->remove(file);
    // Chosen or found files stay the list that the user works on; the new one is among them.
    const bool isSelection
        = ownModel && unreadFolder.isEmpty() && ownModel->mode() == ItemModel::FileListMode && shownIndex.isValid();
    if (isSelection && ownModel->findRow(file) < 0) {
        const QScopedValueRollback<bool> guard(movingCurrent, true);
        ownModel->addFiles({ file }, shownIndex.row());
    }
    if (isSelection || isShared() || (ownModel && ownModel->findRow(file) >= 0))
        makeCurrent(file);
    else
        setList(file, nullptr);
    originalsOfCopies = originals;
    window->scheduleUpdate();
}

void ViewFileList::noteVersion()
{
    shownVersion.note(window->view()->fileName());
}

void ViewFileList::takeNewMetadata()
{
    // No version tells that a sidecar has changed.
    const auto findSidecar = [file = shownVersion.file()] { return sidecarOf(file).exists(); };
    const bool hasSidecar = !showsArchive() && askDiskBriefly(findSidecar).value_or(false);
    if (shownVersion.takeNewMetadata() || hasSidecar || !isFileUnchanged())
        window->bitmapView()->reloadInfo();
}

void ViewFileList::reload()
{
    if (QDir::isAbsolutePath(window->currentFilename()) && window->saver()->canDropEdits())
        reloadDiscardingEdits();
}

void ViewFileList::reloadDiscardingEdits()
{
    const QString file = window->currentFilename();
    window->edits()->cancelTool();
    window->edits()->reset();
    cache->remove(file);
    window->view()->clear();
    shownVersion.note(file);
    window->view()->set(file, false);
    window->view()->waitLoading();
    window->scheduleUpdate();
}

void ViewFileList::onLoaded(const QString &file, bool ok)
{
    if (window->view()->isLoading())
        return;
    if (shownVersion.file() != file)
        shownVersion.note(file);
    const bool askedFor = std::exchange(openedFile, QString()) == file;
    settleTimer.start();
    if (!ok && !window->view()->hasVisibleContent() && askedFor)
        QTimer::singleShot(0, this, [this, file] { reportFailure(file); });
}

void ViewFileList::reportFailure(const QString &file)
{
    QString text = tr("File can't be loaded!");
    if (!ZOV::isLoadable(file))
        text += "<br><br>" + MyView::ghostscriptMissingText();
    else if (const QString reason = window->view()->loadFailure(); !reason.isEmpty())
        text += "<br><br>" + reason.toHtmlEscaped();
    const QPointer<QMessageBox> box = newMessageBox(window, tr("Error"), text, QMessageBox::Warning, QMessageBox::Ok);
    box->setTextFormat(Qt::RichText);
    box->exec();
    delete box;
}

#include "moc_viewfilelist.cpp"
