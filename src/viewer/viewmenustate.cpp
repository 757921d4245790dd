#include "viewer/viewmenustate.h"

#include "core/knownformats.h"
#include "core/viewsettings.h"
#include "items/model/itemdata.h"
#include "items/model/subject.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilelist.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"

#include <QStatusBar>
#include <QToolBar>

namespace {

class MenuState {
public:
    explicit MenuState(AbstractViewWindow *window);

    void updateFileCommands() const;
    void updateNavigation() const;
    void updateEditCommands(bool clipboardHasImage) const;
    void updateViewCommands() const;
    void updateChannels() const;

private:
    void enable(bool on, std::initializer_list<const char *> names, const QString &reason = QString()) const;
    QString whyNotFree() const;
    QString whyNotStill() const;

    AbstractViewWindow *const window;
    MainMenu *const menu;
    const MyView *const host;
    const MyBitmapView *const view;
    const ItemData *const item;
    const ViewAction *const tool;
    const bool fileItem;
    // An image that is still loading counts: a command waits for it, where a dead key would be lost.
    const bool image;
    const bool free;  // no tool has it
    const bool still; // and it does not move
    const bool selection;
};

MenuState::MenuState(AbstractViewWindow *window)
    : window(window)
    , menu(window->commands())
    , host(window->view())
    , view(window->bitmapView())
    , item(window->currentItem())
    , tool(window->edits()->tool())
    , fileItem(item && item->isRenamable() && !item->isDir())
    , image(host->hasImage() || host->isLoading())
    , free(image && !tool)
    , still(free && !view->isAnimationPlaying())
    , selection(view->selectionRect().isValid())
{
}

void MenuState::enable(bool on, std::initializer_list<const char *> names, const QString &reason) const
{
    for (const char *name : names)
        menu->setEnabled(QByteArray::fromRawData(name, qstrlen(name)), on, reason);
}

QString MenuState::whyNotFree() const
{
    return !image ? AbstractViewWindow::tr("No picture is shown.")
        : tool    ? AbstractViewWindow::tr("Another tool is open.")
                  : QString();
}

QString MenuState::whyNotStill() const
{
    return free && !still ? AbstractViewWindow::tr("An animation is playing.") : whyNotFree();
}

void MenuState::updateFileCommands() const
{
    const QString noPicture = whyNotFree(), noFile = window->subject().lacks(Subject::FileOnDisk);
    enable(image, { "cmd_save", "cmd_saveas", "cmd_savecopy", "cmd_8bf" }, noPicture);
    enable(image || fileItem, { "cmd_openWith" }, noFile);
    enable(free, { "cmd_wallpaper" }, noPicture);
    enable(fileItem,
        { "cmd_copyFileTo", "cmd_moveFileTo", "cmd_deleteFile", "cmd_renameFile", "cmd_ratingM", "cmd_labelM",
            "cmd_tag" },
        noFile);
    enable(fileItem && !tool, { "cmd_reload" }, noFile);
    // What can be sent needs no picture.
    enable((image || fileItem) && !tool, { "cmd_ftp", "cmd_email" }, noPicture);
    enable(free && item, { "cmd_properties", "cmd_editIPTC", "cmd_editXMP" }, noPicture);
    enable(free && fileItem, { "cmd_setComment" }, noFile.isEmpty() ? noPicture : noFile);
    enable(still, { "cmd_riot" }, whyNotStill());

    // The item is read when a menu opens; a shortcut may come before that.
    enable(free && item && (!item->isLoaded(false) || item->hasGps()),
        { "cmd_googleMap", "cmd_geoHack", "cmd_openStreet", "cmd_googleEarthApp" });

    const bool jpeg = host->isLoading() ? item && item->isJpeg()
                                        : view->fileInfo().formatIndex() == knownFormatIndex(KnownFormat::Jpeg);
    const bool lossless = free && fileItem && jpeg;
    const QString notLossless = noFile.isEmpty() ? AbstractViewWindow::tr("This works on JPEG files.") : noFile;
    enable(lossless,
        { "cmd_losslessM", "cmd_lrotate270", "cmd_lrotate180", "cmd_lrotate90", "cmd_lrotateExif", "cmd_lresetExif",
            "cmd_lhflip", "cmd_lvflip" },
        notLossless);
    enable(lossless && selection, { "cmd_lcrop" });
}

void MenuState::updateNavigation() const
{
    const ViewFileList *files = window->files();
    enable(files->canGo(ItemSelectionModel::PreviousFile), { "cmd_filePrevious" });
    enable(files->canGo(ItemSelectionModel::NextFile), { "cmd_fileNext" });
    enable(files->canGo(ItemSelectionModel::FirstFile), { "cmd_fileFirst" });
    enable(files->canGo(ItemSelectionModel::LastFile), { "cmd_fileLast" });
    enable(files->canGo(ItemSelectionModel::RandomFile), { "cmd_fileRandom", "cmd_fileM", "cmd_quickSlide" });

    const int pages = host->hasImage() ? view->pageCount() : 0;
    enable(pages > 1, { "cmd_pageM" });
    enable(pages > 1 && view->currentPage() > 0, { "cmd_pagePrevious", "cmd_pageFirst" });
    enable(view->currentPage() < pages - 1, { "cmd_pageNext", "cmd_pageLast" });
}

void MenuState::updateEditCommands(bool clipboardHasImage) const
{
    enable(still,
        { "cmd_autoCrop", "cmd_text", "cmd_watermark", "cmd_spotlight", "cmd_removeBg", "cmd_changeDepth",
            "cmd_autoLevels", "cmd_autoContrast", "cmd_negative", "cmd_logLut", "cmd_normalize", "cmd_equalize",
            "cmd_desaturate", "cmd_solarize", "cmd_posterize", "cmd_sepia", "cmd_oldCamera", "cmd_vignetting",
            "cmd_enhance", "cmd_levels", "cmd_shadow", "cmd_conbright", "cmd_rotate", "cmd_rotate90", "cmd_rotate180",
            "cmd_rotate270", "cmd_autoDeskew", "cmd_flipH", "cmd_flipV", "cmd_resize", "cmd_canvasResize",
            "cmd_colorsCount", "cmd_mapM", "cmd_adjustM", "cmd_rotateM", "cmd_flipM", "cmd_offset", "cmd_swapM",
            "cmd_extractM", "cmd_copyClipM", "cmd_copyImage", "cmd_copyFilename", "cmd_copyPathname", "cmd_copyName",
            "cmd_clean", "cmd_selectionRatioM", "cmd_selectionSizeM", "cmd_goxy", "cmd_showRegion", "cmd_film",
            "cmd_paint", "cmd_setdpi", "cmd_filter", "cmd_userFilter", "cmd_curves", "cmd_saveAll" },
        whyNotStill());
    // In a whole picture it takes the red out of lips and clothes, too.
    enable(still && selection, { "cmd_redeyes" },
        still ? AbstractViewWindow::tr("Drag a frame around the eyes first.") : whyNotStill());
    enable(still || (tool && tool->inherits("ViewCropAction")), { "cmd_crop" });
    enable(free, { "cmd_copy", "cmd_export", "cmd_print" }, whyNotFree());
    enable(still && clipboardHasImage, { "cmd_paste", "cmd_paste2M" });
    enable(clipboardHasImage, { "cmd_importClipboard" });
    enable(still && view->bitmap().paletteData(), { "cmd_editCmap" });
    enable(still && host->hasAlpha(), { "cmd_removeAlpha", "extract_alpha" });

    enable(image, { "cmd_selectAll", "cmd_opBackColor" });
    enable(selection, { "cmd_selectNone", "cmd_selectionSwap", "cmd_selectionSave" });
    enable(free && selection, { "cmd_cut", "cmd_clear", "cmd_printSelection", "cmd_saveSelection" });

    // A tool may hold the image that it started from.
    enable(!tool && window->edits()->undoStack()->canUndo(), { "cmd_undo" });
    enable(!tool && window->edits()->undoStack()->canRedo(), { "cmd_redo" });
}

void MenuState::updateViewCommands() const
{
    enable(image,
        { "cmd_showGrid", "cmd_showColorInfo", "cmd_showHisto", "cmd_showInfo", "cmd_lockZoom", "cmd_zoomIn",
            "cmd_zoomOut", "cmd_zoom100", "cmd_realSize", "cmd_zoomM" });
    enable(free, { "cmd_gridSettings", "cmd_useSmooth" });
    enable(free && view->hasAnimation(), { "cmd_animation" });
    enable(free && host->isIconFormat(), { "cmd_snapshot" });
    enable(image || host->hasVisibleContent() || window->isFullScreenMode(), { "cmd_fullscreen" });

    const int flags = view->interactionFlags();
    menu->setCheckedValue("zoom", host->zoomPercent() * 100);
    menu->setCheckedValue("fit", host->fitMode());
    menu->setChecked("cmd_lockZoom", host->isZoomLocked());
    menu->setChecked("cmd_showGrid", view->showGrid());
    menu->setChecked("cmd_showInfo", view->isInfoVisible());
    menu->setChecked("cmd_showHisto", view->isHistogramVisible());
    menu->setChecked("cmd_showColorInfo", flags & MyBitmapView::PixelInfoShown);
    menu->setChecked("cmd_useSmooth", flags & (MyBitmapView::SmoothZoomIn | MyBitmapView::SmoothZoomOut));
    menu->setChecked("cmd_animation", view->hasAnimation() && !view->isAnimationPlaying());
    menu->setChecked("cmd_showRegion", ViewSettings::instance()->showRegion);
    menu->setChecked("cmd_useToolbar", !window->toolBars().first()->isHidden());
    menu->setChecked("cmd_useStatusbar", !window->statusBar()->isHidden());
}

void MenuState::updateChannels() const
{
    const bool hasIndex = view->bitmap().transparentIndex() >= 0;
    enable(free && host->hasAlpha(), { "cmd_showAlpha", "cmd_useAlpha" });
    enable(free && host->isColor(), { "cmd_showRed", "cmd_showGreen", "cmd_showBlue" });
    enable(free && hasIndex, { "cmd_useTranspIndex" });
    enable(free && (hasIndex || host->hasAlpha()), { "cmd_useCheckerBoard" });

    menu->setChecked("cmd_showAlpha", host->isShowingAlpha());
    menu->setChecked("cmd_showRed", host->channelMode() == 2);
    menu->setChecked("cmd_showGreen", host->channelMode() == 3);
    menu->setChecked("cmd_showBlue", host->channelMode() == 4);
    menu->setChecked("cmd_useAlpha", free && host->useAlphaChannel());
    menu->setChecked("cmd_useTranspIndex", free && host->useTranspIndex());
    menu->setChecked("cmd_useCheckerBoard", view->useChecker());
}

} // namespace

void updateViewCommands(AbstractViewWindow *window, bool clipboardHasImage)
{
    const MenuState state(window);
    state.updateFileCommands();
    state.updateNavigation();
    state.updateEditCommands(clipboardHasImage);
    state.updateViewCommands();
    state.updateChannels();
}
