/*
 * Opens what is selected or activated in the list: in a tab, full screen, in another program or in
 * the file manager. List signals lead to activateItem(), which chooses by the file's kind, the
 * settings and the mode of the click or key. Opening a single path ends in openFileInTab(), which
 * hands over the preview's picture if it can. Tabs are not made here but requested from the window
 * by its openNewTab signal.
 */
#include "browser/opencommands.h"

#include "browser/browserpreview.h"
#include "browser/browserwindow.h"
#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "core/listfile.h"
#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "platform/shell.h"
#include "tools/slideshow/slideshowlaunch.h"
#include "views/filelist/mythumbview.h"
#include "views/files/openwith.h"
#include "views/files/openwithmenu.h"
#include "views/folders/recentfilesmenu.h"
#include "views/info/previewinfo.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"

#include <QDesktopServices>

constexpr int filesAndFolders = SelectionSource::Selected | SelectionSource::WithFolders;

// Holds the parts by reference, so they must outlive this object. The modes are read from the
// settings at each click, so a changed setting works at once.
OpenCommands::OpenCommands(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
    const auto onMiddleClick
        = [this](const QModelIndex &index) { activateItem(index.row(), AppSettings::instance()->midMode); };
    connect(parts.files, &MyThumbView::itemMiddleClicked, this, onMiddleClick);
    // A quick second middle click arrives as a double click, so both signals lead to the same
    // action.
    connect(parts.files, &MyThumbView::itemMiddleDoubleClicked, this, onMiddleClick);
    connect(parts.files, &MyThumbView::itemDoubleClicked, this,
        [this](int row) { activateItem(row, AppSettings::instance()->dblMode); });
    // With several files selected, the key opens the selection and the row is ignored.
    connect(parts.files, &MyThumbView::itemKeyPressed, this, [this](int row) {
        if (selectedPaths(SelectionSource::Selected).size() > 1)
            openSelected();
        else
            activateItem(row, AppSettings::instance()->enterMode);
    });
    connect(parts.menu->action("cmd_fullscreen"), &QAction::triggered, parts.window,
        &BrowserWindow::showFullscreenRequested);

    RecentFilesMenu::instance()->install(parts.menu->menu("cmd_recentFiles"));
    // The function gives the first selected path at the time it is called, or an empty string if
    // nothing is selected.
    auto *openWithMenu = new OpenWithMenu(
        parts.menu->menu("cmd_openWith"), this, [this] { return selectedPaths(SelectionSource::Selected).value(0); });
    connect(openWithMenu, &OpenWithMenu::openWith, this, &OpenCommands::openWith);
}

QStringList OpenCommands::selectedPaths(int flags) const
{
    return SelectionSource(parts.files->selectionModel()).filePaths(flags);
}

// One file goes to a tab, a new one if Shift alone is held. Several files go to one tab as a list,
// or to a tab each if Ctrl alone is held or the list shows an archive. The comparisons are exact,
// so Ctrl with Shift counts as neither.
void OpenCommands::openSelected()
{
    parts.preview->storeVolume();
    const QStringList paths = selectedPaths(SelectionSource::Selected | SelectionSource::WithoutSidecars);
    const Qt::KeyboardModifiers modifiers = QApplication::keyboardModifiers();
    if (paths.size() == 1) {
        openFileInTab(paths.first(), modifiers == Qt::ShiftModifier);
    } else if (modifiers == Qt::ControlModifier || parts.files->model()->mode() == ItemModel::ArchiveMode) {
        openEachSelected();
    } else if (!paths.isEmpty()) {
        // This model lives only until the block ends, so a receiver must take what it needs during
        // the signal and must not keep the pointer.
        ItemModel chosen;
        chosen.setFileList(paths, QString());
        emit parts.window->openNewTab(paths.first(), &chosen, true);
    }
}

void OpenCommands::openEachSelected()
{
    // The paths are collected before the first tab opens, so a selection that changes meanwhile
    // does not alter the loop.
    const QStringList paths = selectedPaths(SelectionSource::Selected | SelectionSource::WithoutSidecars);
    if (!mayOpenTabs(parts.window, paths.size()))
        return;
    for (const QString &path : paths)
        openFileInTab(path, true);
}

void OpenCommands::chooseFile()
{
    const QString path = openImageFilter(parts.window, parts.files->pathname());
    if (!path.isEmpty())
        emit parts.window->openNewTab(path, true);
}

void OpenCommands::chooseFileList()
{
    const QString listFile = chooseOpenFile(parts.window, BrowserWindow::tr("Load filelist"), QString(), "*.txt *.lst");
    // A cancelled dialog and a list without paths both end in an empty list, which leaves the view
    // as it is.
    const QStringList paths = listFile.isEmpty() ? QStringList() : readListedPaths(listFile);
    if (!paths.isEmpty())
        parts.files->showFileList(paths);
}

void OpenCommands::openContainer()
{
    const ItemModel *model = parts.files->model();
    // Inside an archive the container is the archive itself, whatever is selected; elsewhere it is
    // the first selected file or folder.
    const QString path
        = model->mode() == ItemModel::ArchiveMode ? model->archiveFile() : selectedPaths(filesAndFolders).value(0);
    if (!path.isEmpty())
        parts.files->setFilename(path, true);
}

void OpenCommands::openInFileManager()
{
    const ItemModel *model = parts.files->model();
    const QStringList paths = selectedPaths(filesAndFolders);
    // The archive comes first, because a file manager cannot point to an entry inside it. With
    // nothing selected, the shown folder is opened instead.
    if (model->mode() == ItemModel::ArchiveMode)
        platform::showInFileManager(model->archiveFile());
    else if (!paths.isEmpty())
        platform::showInFileManager(paths.first());
    else if (QDir::isAbsolutePath(model->pathname()) && !model->pathname().startsWith(':'))
        QDesktopServices::openUrl(QUrl::fromLocalFile(model->pathname()));
}

void OpenCommands::openWith(const QStringList &entry)
{
    // Pending edits are written before another program gets the files.
    parts.info->checkChanges();
    if (!entry.isEmpty()) {
        const SelectionSource source(parts.files->selectionModel());
        OpenWith::openFiles(entry, source.openWithFiles(SelectionSource::Selected), parts.window);
    }
}

// The first matching type wins, so the order decides for a file with several flags. The image test
// comes last, since it may have to fetch the file's info first.
static MyThumbSettings::OpenKind openKind(const ItemData *item)
{
    const uint type = item->fileTypeFlags();
    if (type & FileTypeManager::PostScript)
        return MyThumbSettings::OpenDocument;
    if (type & FileTypeManager::Video)
        return MyThumbSettings::OpenVideo;
    if (type & FileTypeManager::Audio)
        return MyThumbSettings::OpenAudio;
    if (type & FileTypeManager::Text)
        return MyThumbSettings::OpenText;
    if (type & FileTypeManager::Archive)
        return MyThumbSettings::OpenArchive;
    // A photo whose thumbnail is still to come is a photo all the same.
    const bool isImage = item->isArchiveEntry() ? item->mayHaveImage() : item->ensureInfo(true);
    return isImage ? MyThumbSettings::OpenImage : MyThumbSettings::OpenOther;
}

// The mode comes from the click or key settings. Modes 0 and 2 show full screen, 1 and 3 open a
// tab if the kind's action is OpenInViewer, and other values do nothing. Slideshow files, nested
// archives and kinds set to OpenAssociated are dealt with before the mode chooses between these.
void OpenCommands::activateItem(int row, int mode)
{
    constexpr int doNothing = 4;
    parts.preview->storeVolume();
    const ItemData *item = parts.files->model()->itemAt(row);
    if (!item || mode < 0 || mode >= doNothing)
        return;
    if (item->fileTypeFlags() & FileTypeManager::Slideshow) {
        if (const QString file = ItemSelection::Item(parts.files->model(), row).localFilePath(); !file.isEmpty())
            startSlideshowFile(file);
        return;
    }

    const MyThumbSettings::OpenKind kind = openKind(item);
    const int action = MyThumbSettings::instance()->openAction[kind];
    if (kind == MyThumbSettings::OpenArchive && item->isArchiveEntry()) {
        showMessage(parts.window, item->fileName(),
            BrowserWindow::tr("This archive lies in another one. Extract it first to see what it holds."),
            QMessageBox::Information);
    } else if (action == MyThumbSettings::OpenAssociated) {
        if (const QString file = ItemSelection::Item(parts.files->model(), row).localFilePath(); !file.isEmpty())
            OpenWith::openFiles({ "program" }, { file }, parts.window);
    } else if (mode == 0 || mode == 2) {
        emit parts.window->showFullscreenRequested();
    } else if (action == MyThumbSettings::OpenInViewer) {
        // The path is copied out first, so nothing after the wait needs the item. Without the
        // wait, handOverPreview() would refuse a document that is still loading.
        const QString path = item->filePath();
        if (kind == MyThumbSettings::OpenDocument)
            parts.info->view()->waitLoading();
        openFileInTab(path, false);
    }
}

// Gives the receiver the picture already loaded, with its file info. It returns false, with
// nothing emitted, unless the preview holds this very file, loaded and not reduced.
bool OpenCommands::handOverPreview(const QString &path, bool newTab)
{
    const MyView *view = parts.info->view();
    const MyBitmapView *image = view->bitmapView();
    // For an icon file, the preview holds a sheet of all its pictures.
    if (isIconContainerFile(path) || view->isLoading() || image->fileName() != path || !image->hasImage()
        || image->isReduced())
        return false;
    // Copies: the preview may move on while the receiver works.
    emit parts.window->openNewTab(
        path, Bitmap(image->bitmap()), ZovFileInfo(image->fileInfo()), parts.files->model(), newTab);
    return true;
}

// The info pane's edits are written and its media paused before any tab is requested. Without a
// usable preview, the empty bitmap and file info leave the loading to the receiver.
void OpenCommands::openFileInTab(const QString &path, bool newTab)
{
    parts.info->checkChanges();
    parts.info->pauseMedia();
    if (handOverPreview(path, newTab))
        return;
    emit parts.window->openNewTab(path, Bitmap(), ZovFileInfo(), parts.files->model(), newTab);
}
