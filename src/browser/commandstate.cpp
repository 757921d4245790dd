#include "browser/commandstate.h"

#include "browser/browserdocks.h"
#include "browser/browserlayout.h"
#include "browser/browserstatusbar.h"
#include "browser/browserwindow.h"
#include "browser/mylittletoolbar.h"
#include "browser/viewcommands.h"
#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "items/model/subject.h"
#include "views/filelist/mythumbview.h"
#include "views/info/maplinks.h"
#include "views/info/previewinfo.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"

#include <QClipboard>
#include <QDockWidget>
#include <QMimeData>
#include <QToolBar>

namespace {

const std::pair<const char *, BrowserDocks::Dock> dockCommands[] = {
    { "cmd_showFolder", BrowserDocks::Folders },
    { "cmd_showFavorite", BrowserDocks::Favorites },
    { "cmd_showCategoryFilter", BrowserDocks::CatalogFilter },
    { "cmd_showCategory", BrowserDocks::Categories },
    { "cmd_showCategorySets", BrowserDocks::Sets },
    { "cmd_showInfo", BrowserDocks::Info },
    { "cmd_infoShow", BrowserDocks::Info },
};

int selectedFileCount(const MyThumbView *files)
{
    return SelectionSource(files->selectionModel()).rows(SelectionSource::Selected).size();
}

} // namespace

CommandState::CommandState(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
    for (const auto &command : dockCommands)
        parts.menu->action(command.first)->setCheckable(true);

    connect(parts.files, &MyThumbView::selectionChanged, this, &CommandState::onSelectionChanged);
    // A reset drops the selection without a word.
    connect(parts.files->model(), &ItemModel::folderChanged, this,
        [this] { onSelectionChanged(this->parts.files->selectionState()); });
    connect(parts.files, &MyThumbView::thumbUpdateFinished, this, &CommandState::update);
    connect(parts.menu, &MainMenu::aboutToShow, this, &CommandState::update);
    // These also hang on tool buttons.
    for (const char *name :
        { "cmd_viewAs", "cmd_sortBy", "cmd_filterBy", "cmd_layout", "cmd_thumb", "cmd_treePane", "cmd_previewPane" })
        connect(parts.menu->menu(name), &QMenu::aboutToShow, this, &CommandState::update);
    connect(parts.menu->menu("cmd_zoomM"), &QMenu::aboutToShow, this, &CommandState::updatePreviewCommands);
    connect(parts.info->bitmapView(), &MyBitmapView::channelChanged, this, &CommandState::updatePreviewCommands);

    // Asking the clipboard waits for the program that owns it, so that comes after the first picture.
    connect(QApplication::clipboard(), &QClipboard::dataChanged, this, &CommandState::onClipboardChanged);
    QTimer::singleShot(500, this, &CommandState::onClipboardChanged);

    onSelectionChanged(0);
    updatePreviewCommands();
}

void CommandState::setFullscreenRequested(bool on)
{
    fullscreenRequested = on;
    updateOpenCommands(parts.files->selectionState(), selectedFileCount(parts.files));
}

bool CommandState::canShowKml()
{
    if (!kmlViewerFound)
        kmlViewerFound = hasKmlViewer();
    return *kmlViewerFound;
}

void CommandState::onSelectionChanged(quint32 capabilities)
{
    const SelectionSource source(parts.files->selectionModel());
    const Subject subject(source.selectionAsk(SelectionSource::Selected));
    const auto enable = [this](bool on, std::initializer_list<const char *> names, const QString &reason = QString()) {
        for (const char *name : names)
            parts.menu->setEnabled(name, on, reason);
    };
    const auto enableFor = [&](Subject::Need need, std::initializer_list<const char *> names) {
        const QString reason = subject.lacks(need);
        enable(reason.isEmpty(), names, reason);
    };
    const int fileCount = selectedFileCount(parts.files);
    const bool anyFile = fileCount > 0;
    const bool anyItem = anyFile || source.hasSelectedFiles(true);
    const bool archive = parts.files->model()->mode() == ItemModel::ArchiveMode;
    const bool onDisk = capabilities & ItemModel::OnDisk;
    const auto filesWith = [&](quint32 bit) { return anyFile && capabilities & bit; };

    updateOpenCommands(capabilities, fileCount);
    enableFor(Subject::AnyFile,
        { "cmd_openAll", "cmd_split", "cmd_print", "cmd_banner", "cmd_videoGallery", "cmd_selectNone",
            "cmd_copyPathname", "cmd_copyFilename", "cmd_copyName", "cmd_ftp", "cmd_email" });
    enableFor(Subject::SingleFile, { "cmd_export", "cmd_webUpload" });
    enableFor(Subject::FileOnDisk, { "cmd_archive", "cmd_changeTime", "cmd_transfer", "cmd_editGPS", "cmd_tagPhoto" });
    enable(
        anyItem && onDisk, { "cmd_listing", "cmd_setComment", "cmd_properties" }, subject.lacks(Subject::FileOnDisk));
    enableFor(Subject::SeveralFilesOnDisk, { "cmd_compare" });
    enable(parts.files->model()->showsFolder(), { "cmd_newFolder" });

    // A folder that "Select all" has caught is reason enough.
    const QString notOnDisk = subject.lacks(Subject::FileOnDisk);
    const auto enableForAll = [&](quint32 bit, std::initializer_list<const char *> names, const QString &onlyFor) {
        enable(filesWith(bit), names, notOnDisk.isEmpty() ? onlyFor : notOnDisk);
    };
    enableForAll(ItemModel::AllJpeg,
        { "cmd_clean", "cmd_exifThumb90L", "cmd_exifThumb90R", "cmd_exifThumbRebuild", "cmd_losslessM" },
        tr("This takes only JPEG files."));
    enable(filesWith(ItemModel::AllImages), { "cmd_convertM", "cmd_wallpaper" },
        anyFile ? tr("It is no picture.") : QString());
    enableForAll(ItemModel::CanEditIptc, { "cmd_editIPTC" }, tr("This takes only JPEG, TIFF, PNG and raw files."));
    enableForAll(ItemModel::CanEditXmp, { "cmd_editXMP" },
        tr("This takes only JPEG, TIFF, PNG, WebP, HEIC, AVIF, JPEG XL and raw files."));
    enableForAll(ItemModel::AllHaveGps, { "cmd_googleMap", "cmd_geoHack", "cmd_openStreet" },
        tr("This takes only files with a GPS position."));
    enable(filesWith(ItemModel::SomeHaveGps) && canShowKml(), { "cmd_googleEarthApp" });
    enable(filesWith(ItemModel::CanTag), { "cmd_tag", "cmd_tagInvert" });

    enable(capabilities & ItemModel::CanCut, { "cmd_cutFile" });
    enable(capabilities & ItemModel::CanCopy, { "cmd_copyFile", "cmd_copyFileTo" });
    enable(capabilities & ItemModel::CanMove, { "cmd_moveFileTo" });
    enable(capabilities & ItemModel::AllImages, { "cmd_copyImage" });
    enable(capabilities & ItemModel::CanDelete, { "cmd_deleteFile" });
    enable(capabilities & ItemModel::CanRename, { "cmd_renameFile" });
    enable(capabilities & ItemModel::CanMark, { "cmd_ratingM", "cmd_labelM", "cmd_category" });
    enable(capabilities & ItemModel::CanRotate, { "cmd_rotate90", "cmd_rotate270" },
        anyFile ? tr("One of the selected files can't be turned.") : QString());

    enable(!archive, { "cmd_addFavorite", "cmd_batchRename", "cmd_untagAll", "cmd_tagClearAll" });
    for (const char *marks : { "cmd_ratingM", "cmd_labelM" }) {
        for (QAction *mark : parts.menu->menu(marks)->actions())
            mark->setEnabled(!archive);
    }
    parts.menu->setChecked(
        "cmd_tagShow", MyThumbSettings::instance()->appearance.overlayIcons & ThumbAppearance::TagIcon);
    emit parts.window->titleChanged(parts.window->tabTitle());
}

void CommandState::updateOpenCommands(quint32 capabilities, int fileCount)
{
    const bool viewable = capabilities & ItemModel::CanView;
    parts.menu->setEnabled("cmd_open", viewable);
    parts.menu->setEnabled("cmd_fullscreen", fullscreenRequested || (fileCount == 1 && viewable));
    parts.menu->setEnabled("cmd_openWith", fileCount > 0);
}

void CommandState::updateAfterLoaded()
{
    parts.files->onUpdateItemInfo();
    // What a file is may only be known now that it has been read.
    onSelectionChanged(parts.files->selectionState());
    updatePreviewCommands();
}

void CommandState::updatePreviewCommands()
{
    MainMenu *menu = parts.menu;
    const MyView *view = parts.info->view();
    const MyBitmapView *image = view->bitmapView();
    menu->setEnabled("cmd_previewM", view->hasImage());
    menu->setCheckedValue("zoom", view->zoomPercent() * 100);
    menu->setCheckedValue("fit", view->fitMode());
    for (const char *name : { "cmd_pagePrevious", "cmd_pageFirst" })
        menu->setEnabled(name, image->currentPage() > 0);
    for (const char *name : { "cmd_pageNext", "cmd_pageLast" })
        menu->setEnabled(name, image->currentPage() < image->pageCount() - 1);
    if (!view->hasImage())
        return;

    menu->setChecked("cmd_lockZoom", view->isZoomLocked());
    menu->setChecked("cmd_tiled", image->isTiled());
    menu->setEnabled("cmd_useTranspIndex", view->isPaletteDepth());
    menu->setChecked("cmd_useTranspIndex", view->useTranspIndex());
    menu->setEnabled("cmd_useAlpha", view->hasAlpha());
    menu->setChecked("cmd_useAlpha", view->useAlphaChannel());
    menu->setEnabled("cmd_showAlpha", view->hasAlpha());
    menu->setChecked("cmd_showAlpha", view->isShowingAlpha());
    int channel = 2; // red; green and blue follow
    for (const char *name : { "cmd_showRed", "cmd_showGreen", "cmd_showBlue" }) {
        menu->setEnabled(name, view->isColor());
        menu->setChecked(name, view->channelMode() == channel++);
    }
}

void CommandState::update()
{
    updateListCommands();
    updatePanelCommands();
}

void CommandState::updateListCommands()
{
    MainMenu *menu = parts.menu;
    const MyThumbSettings *settings = MyThumbSettings::instance();
    const ItemModel *model = parts.files->model();
    menu->setCheckedValue("viewas", settings->view.viewAs);
    menu->setCheckedValue("viewas2", settings->view.viewAs);
    menu->setCheckedValue("sort", parts.files->currentSort());
    menu->setCheckedValue("sortName", settings->view.sortNameMethod);
    menu->setCheckedValue("sortOrder", parts.files->currentSortOrder());
    menu->setCheckedValue("filter", parts.files->filterType());
    menu->setCheckedValue("thumbs", thumbSizePreset(parts.files->currentThumbSize()));
    menu->setChecked("cmd_showHeader", parts.files->isHeaderVisible());
    menu->setChecked("cmd_showHidden", settings->view.showHiddenFiles);
    menu->setChecked("cmd_showRecursive", model->mode() == ItemModel::SubfoldersMode);
    menu->setEnabled("cmd_openContainer", model->mode() != ItemModel::FolderMode);
    menu->setEnabled("cmd_updateDB", settings->catalog.useCatalog);
    menu->setEnabled("cmd_updateFiles", settings->catalog.useCatalog);
}

void CommandState::updatePanelCommands()
{
    MainMenu *menu = parts.menu;
    const MyThumbSettings *settings = MyThumbSettings::instance();
    const QList<QToolBar *> bars = menu->toolBars();
    menu->setCheckedValue("layout", settings->view.layout);
    for (const auto &[name, dock] : dockCommands)
        menu->setChecked(name, parts.docks->isOpen(dock));
    menu->setEnabled("cmd_showInfo", !parts.layout->isFilmStrip());
    menu->setEnabled("cmd_infoShow", !parts.layout->isFilmStrip());
    menu->setChecked("cmd_treeShow", parts.docks->isSourcePaneVisible());
    menu->setChecked("cmd_thumbsView", parts.layout->showsThumbnailsOnly());
    menu->setChecked("cmd_treeVTabs", parts.window->dockOptions() & QMainWindow::VerticalTabs);
    menu->setChecked("cmd_showPaneTitle", !parts.docks->dock(BrowserDocks::Info)->titleBarWidget());
    menu->setEnabled("cmd_showPaneTitle", settings->view.layout == BrowserLayout::Free);
    menu->setChecked("cmd_infoUseTabs", parts.info->useTabs());
    menu->setChecked("cmd_useToolbar", !bars.isEmpty() && !bars.first()->isHidden());
    menu->setChecked("cmd_useSmallToolbar", !parts.toolBar->isHidden());
    menu->setChecked("cmd_useStatusbar", !parts.statusBar->isHidden());
}

void CommandState::onClipboardChanged()
{
    const QMimeData *data = QApplication::clipboard()->mimeData();
    parts.menu->setEnabled("cmd_importClipboard", data && data->hasImage());
    parts.menu->setEnabled("cmd_pasteFile", data && data->hasUrls());
}
