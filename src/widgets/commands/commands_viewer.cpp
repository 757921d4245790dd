#include "widgets/commands/commandinfo.h"

// clang-format off

static const MenuItemInfo selectionRatioMenu[] = {
    { "cmd_selectionFree" }, { "cmd_selectionImage" }, menuSeparator,
    { nullptr, "1.00 (1:1)", "1onSetRatio(int)", nullptr, "setratio", 2 },
    { nullptr, "1.20 (12:10)", "1onSetRatio(int)", nullptr, "setratio", 10 },
    { nullptr, "1.25 (5:4)", "1onSetRatio(int)", nullptr, "setratio", 7 },
    { nullptr, "1.28 (9:7)", "1onSetRatio(int)", nullptr, "setratio", 9 },
    { nullptr, "1.29 (US Letter)", "1onSetRatio(int)", nullptr, "setratio", 14 },
    { nullptr, "1.33 (4:3)", "1onSetRatio(int)", nullptr, "setratio", 5 },
    { nullptr, "1.40 (7:5)", "1onSetRatio(int)", nullptr, "setratio", 8 },
    { nullptr, "1.41 (A4, A3, ...)", "1onSetRatio(int)", nullptr, "setratio", 13 },
    { nullptr, "1.50 (3:2)", "1onSetRatio(int)", nullptr, "setratio", 4 },
    { nullptr, "1.60 (16:10)", "1onSetRatio(int)", nullptr, "setratio", 12 },
    { nullptr, "1.66 (5:3)", "1onSetRatio(int)", nullptr, "setratio", 6 },
    { nullptr, "1.78 (16:9)", "1onSetRatio(int)", nullptr, "setratio", 11 },
    { nullptr, "1.85 (Cinema 1)", "1onSetRatio(int)", nullptr, "setratio", 15 },
    { nullptr, "2.00 (2:1)", "1onSetRatio(int)", nullptr, "setratio", 3 },
    { nullptr, "2.35 (Cinema 2)", "1onSetRatio(int)", nullptr, "setratio", 16 },
    {}
};

static const MenuItemInfo selectionSizeMenu[] = {
    { nullptr, "8x6", "1onSetSize(int)", nullptr, "setratio", 17 },
    { nullptr, "9x6", "1onSetSize(int)", nullptr, "setratio", 18 },
    { nullptr, "13x9", "1onSetSize(int)", nullptr, "setratio", 19 },
    { nullptr, "13x10", "1onSetSize(int)", nullptr, "setratio", 20 },
    { nullptr, "15x10", "1onSetSize(int)", nullptr, "setratio", 21 },
    { nullptr, "15x11", "1onSetSize(int)", nullptr, "setratio", 22 },
    { nullptr, "17x13", "1onSetSize(int)", nullptr, "setratio", 23 },
    { nullptr, "18x13", "1onSetSize(int)", nullptr, "setratio", 24 },
    { nullptr, "20x15", "1onSetSize(int)", nullptr, "setratio", 25 },
    { nullptr, "US letter", "1onSetSize(int)", nullptr, "setratio", 31 },
    { nullptr, "30x20", "1onSetSize(int)", nullptr, "setratio", 26 },
    { nullptr, "45x30", "1onSetSize(int)", nullptr, "setratio", 27 },
    { nullptr, "60x40", "1onSetSize(int)", nullptr, "setratio", 28 },
    { nullptr, "75x50", "1onSetSize(int)", nullptr, "setratio", 29 },
    { nullptr, "80x60", "1onSetSize(int)", nullptr, "setratio", 30 },
    menuSeparator,
    { "cmd_selectionSave" }, { "cmd_selectionRestore" },
    {}
};

static const MenuItemInfo ratingMenu[] = {
    { "cmd_rating0" }, { "cmd_rating1" }, { "cmd_rating2" }, { "cmd_rating3" }, { "cmd_rating4" }, { "cmd_rating5" },
    menuSeparator,
    { "cmd_rating0m" }, { "cmd_rating1m" }, { "cmd_rating2m" }, { "cmd_rating3m" }, { "cmd_rating4m" },
    { "cmd_rating5m" },
    {}
};

static const MenuItemInfo labelMenu[] = {
    { "cmd_label0" }, { "cmd_label1" }, { "cmd_label2" }, { "cmd_label3" }, { "cmd_label4" }, { "cmd_label5" },
    { "cmd_label6" }, { "cmd_label7" }, { "cmd_label8" }, { "cmd_label9" }, menuSeparator,
    { "cmd_label0m" }, { "cmd_label1m" }, { "cmd_label2m" }, { "cmd_label3m" }, { "cmd_label4m" }, { "cmd_label5m" },
    { "cmd_label6m" }, { "cmd_label7m" }, { "cmd_label8m" }, { "cmd_label9m" },
    {}
};

static const MenuItemInfo zoomMenu[] = {
    { "cmd_zoomIn" }, { "cmd_zoomOut" }, menuSeparator,
    { "cmd_fitNone" }, { "cmd_fitAll" }, { "cmd_fitLarge" }, { "cmd_fitSmall" }, { "cmd_fitWidth" },
    { "cmd_fitHeight" }, { "cmd_fitWH" }, { "cmd_fitDesktopLarge" }, { "cmd_fitWindow" }, menuSeparator,
    { "cmd_realSize" }, menuSeparator,
    { nullptr, "1600%", "1onZoom(int)", nullptr, "zoom", 160000 },
    { nullptr, "800%", "1onZoom(int)", nullptr, "zoom", 80000 },
    { nullptr, "400%", "1onZoom(int)", nullptr, "zoom", 40000 },
    { nullptr, "200%", "1onZoom(int)", nullptr, "zoom", 20000 },
    { "cmd_zoom100" },
    { nullptr, "70%", "1onZoom(int)", nullptr, "zoom", 7000 },
    { nullptr, "50%", "1onZoom(int)", nullptr, "zoom", 5000 },
    { nullptr, "25%", "1onZoom(int)", nullptr, "zoom", 2500 },
    { nullptr, "10%", "1onZoom(int)", nullptr, "zoom", 1000 },
    menuSeparator,
    { "cmd_lockZoom" },
    {}
};

static const MenuItemInfo fileMenu[] = {
    { "cmd_filePrevious" }, { "cmd_fileNext" }, { "cmd_fileFirst" }, { "cmd_fileLast" }, { "cmd_fileRandom" },
    {}
};

static const MenuItemInfo pageMenu[] = {
    { "cmd_pagePrevious" }, { "cmd_pageNext" }, { "cmd_pageFirst" }, { "cmd_pageLast" },
    {}
};

static const MenuItemInfo navigateMenu[] = {
    { "cmd_filePrevious" }, { "cmd_fileNext" }, { "cmd_fileFirst" }, { "cmd_fileLast" }, { "cmd_fileRandom" },
    menuSeparator,
    { "cmd_pagePrevious" }, { "cmd_pageNext" }, { "cmd_pageFirst" }, { "cmd_pageLast" }, menuSeparator,
    { "cmd_goxy" },
    {}
};

static const MenuItemInfo gpsMenu[] = {
    { "cmd_geoHack" }, { "cmd_googleMap" }, { "cmd_openStreet" }, { "cmd_googleEarthApp" },
    {}
};

static const MenuItemInfo mapMenu[] = {
    { "cmd_whitebalance" }, { "cmd_desaturate" }, { "cmd_negative" }, { "cmd_logLut" }, { "cmd_normalize" },
    { "cmd_equalize" }, { "cmd_solarize" }, { "cmd_posterize" }, menuSeparator,
    { "cmd_sepia" }, { "cmd_vignetting" }, { "cmd_oldCamera" },
    {}
};

static const MenuItemInfo adjustMenu[] = {
    { "cmd_enhance" }, { "cmd_levels" }, { "cmd_curves" }, { "cmd_shadow" }, { "cmd_conbright" }, menuSeparator,
    { "cmd_autoLevels" }, { "cmd_autoContrast" },
    {}
};

static const MenuItemInfo rotateMenu[] = {
    { "cmd_rotate270" }, { "cmd_rotate90" }, { "cmd_rotate180" }, { "cmd_rotate" }, menuSeparator,
    { "cmd_autoDeskew" },
    {}
};

static const MenuItemInfo flipMenu[] = {
    { "cmd_flipH" }, { "cmd_flipV" },
    {}
};

static const MenuItemInfo swapMenu[] = {
    { nullptr, "RGB→RBG", "1onSwap(int)", nullptr, nullptr, 0 },
    { nullptr, "RGB→BGR", "1onSwap(int)", nullptr, nullptr, 1 },
    { nullptr, "RGB→BRG", "1onSwap(int)", nullptr, nullptr, 2 },
    { nullptr, "RGB→GRB", "1onSwap(int)", nullptr, nullptr, 3 },
    { nullptr, "RGB→GBR", "1onSwap(int)", nullptr, nullptr, 4 },
    {}
};

static const MenuItemInfo extractMenu[] = {
    { nullptr, "Red", "1onExtractChannel(int)", nullptr, nullptr, 0 },
    { nullptr, "Green", "1onExtractChannel(int)", nullptr, nullptr, 1 },
    { nullptr, "Blue", "1onExtractChannel(int)", nullptr, nullptr, 2 },
    { "extract_alpha", "Alpha", "1onExtractChannel(int)", nullptr, nullptr, 3 },
    {}
};

static const MenuItemInfo copyClipMenu[] = {
    { "cmd_copyImage" }, { "cmd_copyFilename" }, { "cmd_copyPathname" }, { "cmd_copyName" },
    {}
};

static const MenuItemInfo paste2Menu[] = {
    { nullptr, "Left", "1onPasteSpecial(int)", nullptr, nullptr, 0 },
    { nullptr, "Right", "1onPasteSpecial(int)", nullptr, nullptr, 1 },
    { nullptr, "Top", "1onPasteSpecial(int)", nullptr, nullptr, 2 },
    { nullptr, "Bottom", "1onPasteSpecial(int)", nullptr, nullptr, 3 },
    {}
};

static const MenuItemInfo losslessMenu[] = {
    { "cmd_lrotate270" }, { "cmd_lrotate90" }, { "cmd_lrotate180" }, { "cmd_lrotateExif" }, { "cmd_lresetExif" },
    menuSeparator,
    { "cmd_lhflip" }, { "cmd_lvflip" }, menuSeparator,
    { "cmd_lcrop" },
    {}
};

// The window fills these itself.
static const MenuItemInfo emptyMenu[] = { {} };

static const CommandInfo commands[] = {
    { "cmd_open", "Open...", "1onOpenFile()", "cmd_open.png", nullptr, Qt::CTRL | Qt::Key_O },
    { "cmd_openWith", "Open with", nullptr, "cmd_openWith.png", emptyMenu },
    { "cmd_recentFiles", "Recent files", nullptr, nullptr, emptyMenu },
    { "cmd_browse", "Browse", "1onBrowse()", "cmd_browse.png" },
    { "cmd_formatSettings", "Format settings...", "1onFormatSettings()" },
    { "cmd_openExplorer", "Open in file manager", "1onOpenExplorer()" },
    { "cmd_reload", "Reload", "1onReload()", "cmd_refresh.png", nullptr, Qt::CTRL | Qt::Key_R },
    { "cmd_save", "Save", "1onSave()", "cmd_save.png", nullptr, Qt::CTRL | Qt::Key_S },
    { "cmd_saveas", "Save as...", "1onSaveAs()", "cmd_saveAs.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_S },
    { "cmd_savecopy", "Save a copy...", "1onSaveCopy()", "cmd_saveCopy.png", nullptr, Qt::CTRL | Qt::ALT | Qt::SHIFT | Qt::Key_S },
    { "cmd_saveSelection", "Save selection...", "1onSaveSelectionAs()" },
    { "cmd_print", "Print...", "1onPrint()", "cmd_print.png", nullptr, Qt::CTRL | Qt::Key_P },
    { "cmd_printSelection", "Print selection...", "1onPrintSelection()" },
    { "cmd_close", "Close", "1onEscKey()" },
    { "cmd_undo", "Undo", nullptr, "cmd_undo.png", nullptr, Qt::CTRL | Qt::Key_Z },
    { "cmd_redo", "Redo", nullptr, "cmd_redo.png", nullptr, Qt::CTRL | Qt::Key_Y },
    { "cmd_cut", "Cut", "1onCut()", "cmd_cut.png", nullptr, Qt::CTRL | Qt::Key_X },
    { "cmd_copy", "Copy", "1onCopy()", "cmd_copy.png", nullptr, Qt::CTRL | Qt::Key_C },
    { "cmd_paste", "Paste", "1onPaste()", "cmd_paste.png", nullptr, Qt::CTRL | Qt::Key_V },
    { "cmd_clear", "Clear selection", "1onClear()" },
    { "cmd_copyImage", "Image content", "1onCopyImage()", "cmd_copyImage.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_C },
    { "cmd_copyPathname", "Path", "1onCopyPathname()" },
    { "cmd_copyName", "Filename", "1onCopyFilename()" },
    { "cmd_copyFilename", "Filename and path", "1onCopyFullFilename()", "cmd_copyPath.png" },
    { "cmd_opBackColor", "Background color...", "1onBackColor()" },
    { "cmd_crop", "Crop...", "1onCrop()", "cmd_crop.png", nullptr, Qt::SHIFT | Qt::Key_X },
    { "cmd_text", "Add text...", "1onText()", "cmd_addText.png" },
    { "cmd_watermark", "Add watermark...", "1onWatermark()", "cmd_addWatermark.png" },
    { "cmd_spotlight", "Spotlight...", "1onSpotlight()", "cmd_spotlight.png" },
    { "cmd_redeyes", "Red-Eye correction", "1onRedEyes()", "cmd_redEyes.png" },
    { "cmd_selectionFree", "Free", "1onSetRatio(int)", nullptr, nullptr, Qt::Key_A, 0, "setratio", 0 },
    { "cmd_selectionImage", "Same as image", "1onSetRatio(int)", nullptr, nullptr, Qt::Key_D, 0, "setratio", 1 },
    { "cmd_selectAll", "Select all", "1onSelectAll()", "cmd_selectRectAll.png", nullptr, Qt::CTRL | Qt::Key_A },
    { "cmd_selectNone", "Select none", "1onSelectNone()" },
    { "cmd_selectionSwap", "Selection - swap width && height", "1onSelectionSwap()", nullptr, nullptr, Qt::Key_W },
    { "cmd_selectionSave", "Save selection", "1onSaveSelection()" },
    { "cmd_selectionRestore", "Restore selection", "1onRestoreSelection()", nullptr, nullptr, Qt::Key_C },
    { "cmd_selectionRatioM", "Selection - set ratio", nullptr, nullptr, selectionRatioMenu },
    { "cmd_selectionSizeM", "Selection - set size", nullptr, nullptr, selectionSizeMenu },
    { "cmd_fitNone", "No fit", "1onFit(int)", "cmd_fitNone.png", nullptr, 0, 0, "fit", 0 },
    { "cmd_fitAll", "Fit image to window", "1onFit(int)", "cmd_fitAll.png", nullptr, 0, 0, "fit", 2 },
    { "cmd_fitLarge", "Fit image to window, large only", "1onFit(int)", "cmd_fitLarge.png", nullptr, Qt::Key_Slash, 0, "fit", 1 },
    { "cmd_fitSmall", "Fit image to window, small only", "1onFit(int)", "cmd_fitSmall.png", nullptr, 0, 0, "fit", 6 },
    { "cmd_fitWidth", "Fit image to window width", "1onFit(int)", "cmd_fitWidth.png", nullptr, 0, 0, "fit", 3 },
    { "cmd_fitHeight", "Fit image to window height", "1onFit(int)", "cmd_fitHeight.png", nullptr, 0, 0, "fit", 4 },
    { "cmd_fitWH", "Fit image to window width or height", "1onFit(int)", "cmd_fitWH.png", nullptr, 0, 0, "fit", 5 },
    { "cmd_fitWindow", "Fit window to image", "1onFit(int)", nullptr, nullptr, 0, 0, "fit", 7 },
    { "cmd_fitDesktopLarge", "Fit image to desktop", "1onFit(int)", nullptr, nullptr, 0, 0, "fit", 8 },
    { "cmd_copyFileTo", "Copy to...", "1onCopyTo()", "cmd_copyTo.png", nullptr, Qt::ALT | Qt::Key_C },
    { "cmd_moveFileTo", "Move to...", "1onMoveTo()", "cmd_moveTo.png", nullptr, Qt::ALT | Qt::Key_M },
    { "cmd_deleteFile", "Delete...", "1onDelete()", "cmd_delete.png" },
    { "cmd_renameFile", "Rename...", "1onRename()", "cmd_rename.png", nullptr, Qt::Key_F2 },
    { "cmd_tag", "Tag/Untag current", "1onTagCurrent()", nullptr, nullptr, Qt::CTRL | Qt::Key_T },
    { "cmd_rating5", "Excellent", "1onRating(int)", "rating5.png", nullptr, Qt::CTRL | Qt::Key_5, 0, nullptr, 5 },
    { "cmd_rating4", "Good", "1onRating(int)", "rating4.png", nullptr, Qt::CTRL | Qt::Key_4, 0, nullptr, 4 },
    { "cmd_rating3", "Average", "1onRating(int)", "rating3.png", nullptr, Qt::CTRL | Qt::Key_3, 0, nullptr, 3 },
    { "cmd_rating2", "Fair", "1onRating(int)", "rating2.png", nullptr, Qt::CTRL | Qt::Key_2, 0, nullptr, 2 },
    { "cmd_rating1", "Poor", "1onRating(int)", "rating1.png", nullptr, Qt::CTRL | Qt::Key_1, 0, nullptr, 1 },
    { "cmd_rating0", "Unrated", "1onRating(int)", "rating0.png", nullptr, Qt::CTRL | Qt::Key_0, 0, nullptr, 0 },
    { "cmd_rating5m", "Excellent (go to next image)", "1onRatingAndMove(int)", "rating5m.png", nullptr, 0, 0, nullptr, 5 },
    { "cmd_rating4m", "Good (go to next image)", "1onRatingAndMove(int)", "rating4m.png", nullptr, 0, 0, nullptr, 4 },
    { "cmd_rating3m", "Average (go to next image)", "1onRatingAndMove(int)", "rating3m.png", nullptr, 0, 0, nullptr, 3 },
    { "cmd_rating2m", "Fair (go to next image)", "1onRatingAndMove(int)", "rating2m.png", nullptr, 0, 0, nullptr, 2 },
    { "cmd_rating1m", "Poor (go to next image)", "1onRatingAndMove(int)", "rating1m.png", nullptr, 0, 0, nullptr, 1 },
    { "cmd_rating0m", "Unrated (go to next image)", "1onRatingAndMove(int)", "rating0m.png", nullptr, 0, 0, nullptr, 0 },
    { "cmd_label1", "##label##", "1onColourLabel(int)", "label1.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_1, 0, nullptr, 1 },
    { "cmd_label2", "##label##", "1onColourLabel(int)", "label2.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_2, 0, nullptr, 2 },
    { "cmd_label3", "##label##", "1onColourLabel(int)", "label3.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_3, 0, nullptr, 3 },
    { "cmd_label4", "##label##", "1onColourLabel(int)", "label4.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_4, 0, nullptr, 4 },
    { "cmd_label5", "##label##", "1onColourLabel(int)", "label5.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_5, 0, nullptr, 5 },
    { "cmd_label6", "##label##", "1onColourLabel(int)", "label6.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_6, 0, nullptr, 6 },
    { "cmd_label7", "##label##", "1onColourLabel(int)", "label7.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_7, 0, nullptr, 7 },
    { "cmd_label8", "##label##", "1onColourLabel(int)", "label8.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_8, 0, nullptr, 8 },
    { "cmd_label9", "##label##", "1onColourLabel(int)", "label9.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_9, 0, nullptr, 9 },
    { "cmd_label0", "Uncolored", "1onColourLabel(int)", "label0.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_0, 0, nullptr, 0 },
    { "cmd_label1m", "##label## (go to next image)", "1onColourLabelAndMove(int)", "label1m.png", nullptr, 0, 0, nullptr, 1 },
    { "cmd_label2m", "##label## (go to next image)", "1onColourLabelAndMove(int)", "label2m.png", nullptr, 0, 0, nullptr, 2 },
    { "cmd_label3m", "##label## (go to next image)", "1onColourLabelAndMove(int)", "label3m.png", nullptr, 0, 0, nullptr, 3 },
    { "cmd_label4m", "##label## (go to next image)", "1onColourLabelAndMove(int)", "label4m.png", nullptr, 0, 0, nullptr, 4 },
    { "cmd_label5m", "##label## (go to next image)", "1onColourLabelAndMove(int)", "label5m.png", nullptr, 0, 0, nullptr, 5 },
    { "cmd_label6m", "##label## (go to next image)", "1onColourLabelAndMove(int)", "label6m.png", nullptr, 0, 0, nullptr, 6 },
    { "cmd_label7m", "##label## (go to next image)", "1onColourLabelAndMove(int)", "label7m.png", nullptr, 0, 0, nullptr, 7 },
    { "cmd_label8m", "##label## (go to next image)", "1onColourLabelAndMove(int)", "label8m.png", nullptr, 0, 0, nullptr, 8 },
    { "cmd_label9m", "##label## (go to next image)", "1onColourLabelAndMove(int)", "label9m.png", nullptr, 0, 0, nullptr, 9 },
    { "cmd_label0m", "##label## (go to next image)", "1onColourLabelAndMove(int)", "label0m.png", nullptr, 0, 0, nullptr, 0 },
    { "cmd_ratingM", "Set Rating", "1onRatingDefault()", "cmd_rating.png", ratingMenu },
    { "cmd_labelM", "Set Color label", "1onLabelDefault()", "cmd_label.png", labelMenu },
    { "cmd_filePrevious", "Previous file", "1onFilePrevious()", "cmd_filePrevious.png", nullptr, Qt::Key_PageUp },
    { "cmd_fileNext", "Next file", "1onFileNext()", "cmd_fileNext.png", nullptr, Qt::Key_PageDown },
    { "cmd_fileFirst", "First file", "1onFileFirst()", "cmd_fileFirst.png", nullptr, Qt::Key_Home },
    { "cmd_fileLast", "Last file", "1onFileLast()", "cmd_fileLast.png", nullptr, Qt::Key_End },
    { "cmd_fileRandom", "Random file", "1onFileRandom()", "cmd_random.png" },
    { "cmd_pagePrevious", "Previous page", nullptr, "cmd_pagePrevious.png", nullptr, Qt::SHIFT | Qt::Key_PageUp },
    { "cmd_pageNext", "Next page", nullptr, "cmd_pageNext.png", nullptr, Qt::SHIFT | Qt::Key_PageDown },
    { "cmd_pageFirst", "First page", nullptr, nullptr, nullptr, Qt::SHIFT | Qt::Key_Home },
    { "cmd_pageLast", "Last page", nullptr, nullptr, nullptr, Qt::SHIFT | Qt::Key_End },
    { "cmd_goxy", "Pan to coordinates...", "1onGoXY()", "cmd_position.png" },
    { "cmd_quickSlide", "Quick Slideshow", "1onQuickSlide()", "cmd_slideShow.png", nullptr, Qt::Key_Pause },
    { "cmd_fullscreen", "Fullscreen", "1onFullscreen()", "cmd_fullscreen.png", nullptr, Qt::Key_F11 },
    { "cmd_realSize", "Real size", nullptr, nullptr, nullptr, Qt::CTRL | Qt::Key_Slash },
    { "cmd_zoom100", "100%", "1onZoom100()", "cmd_zoom100.png", nullptr, Qt::Key_Asterisk },
    { "cmd_zoomIn", "Zoom in", nullptr, "cmd_zoomIn.png", nullptr, Qt::Key_Plus },
    { "cmd_zoomOut", "Zoom out", nullptr, "cmd_zoomOut.png", nullptr, Qt::Key_Minus },
    { "cmd_lockZoom", "Lock zoom", "1onLockZoom()", "cmd_lockZoom.png", nullptr, 0, checkable },
    { "cmd_zoomM", "Zoom", nullptr, nullptr, zoomMenu },
    { "cmd_fileM", "File", nullptr, nullptr, fileMenu },
    { "cmd_pageM", "Page", nullptr, nullptr, pageMenu },
    { "cmd_navigateM", "Navigate to", nullptr, nullptr, navigateMenu },
    { "cmd_useTranspIndex", "Use transparent index (≤ 8bits)", nullptr, nullptr, nullptr, Qt::CTRL | Qt::ALT | Qt::Key_H, checkable },
    { "cmd_useAlpha", "Use alpha channel", nullptr, "cmd_showRGBA.png", nullptr, Qt::CTRL | Qt::Key_H, checkable },
    { "cmd_showAlpha", "Show alpha", nullptr, "cmd_showAlpha.png", nullptr, Qt::Key_M, checkable },
    { "cmd_showRed", "Show red", nullptr, "cmd_showRed.png", nullptr, 0, checkable },
    { "cmd_showGreen", "Show green", nullptr, "cmd_showGreen.png", nullptr, 0, checkable },
    { "cmd_showBlue", "Show blue", nullptr, "cmd_showBlue.png", nullptr, 0, checkable },
    { "cmd_showGrid", "Show grid", "1onShowGrid()", "cmd_showGrid.png", nullptr, 0, checkable },
    { "cmd_gridSettings", "Grid settings...", "1onGridSettings()" },
    { "cmd_showInfo", "Show information", "1onShowInfo()", "cmd_showInfo.png", nullptr, Qt::Key_I, checkable },
    { "cmd_showHisto", "Show histogram", "1onShowHisto()", "cmd_showHistogram.png", nullptr, Qt::Key_H, checkable },
    { "cmd_animation", "Start/stop animation", "1onStopAnimation()", "cmd_multipage.png", nullptr, 0, checkable },
    { "cmd_snapshot", "Draw as Snapshot (icons only)", "1onIconSnapshot()", "cmd_iconSnapshot.png" },
    { "cmd_showColorInfo", "Show color information", "1onShowColour()", nullptr, nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_I, checkable },
    { "cmd_useToolbar", "Toolbar", "1onToolbar()", nullptr, nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_T, checkable },
    { "cmd_useStatusbar", "Status bar", "1onStatusbar()", nullptr, nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_B, checkable },
    { "cmd_showRegion", "Show people's region", "1onShowRegions()", nullptr, nullptr, 0, checkable },
    { "cmd_useSmooth", "High zoom quality", nullptr, nullptr, nullptr, 0, checkable },
    { "cmd_useCheckerBoard", "Use checkerboard pattern", "1onShowCheckerBoard()", nullptr, nullptr, 0, checkable },
    { "cmd_export", "Export...", "1onExport()", "cmd_export.png", nullptr, Qt::CTRL | Qt::ALT | Qt::Key_S },
    { "cmd_convert", "Batch convert...", "1onConvert()", "cmd_batchConvert.png", nullptr, Qt::CTRL | Qt::Key_U },
    { "cmd_googleMap", "Google Maps...", "1onGoogleMap()", "cmd_showGPS.png" },
    { "cmd_googleEarthApp", "Google Earth App...", "1onGoogleEarthApp()" },
    { "cmd_geoHack", "GeoHack...", "1onGeoHack()" },
    { "cmd_openStreet", "Open Street Map (OSM)...", "1onOpenStreet()" },
    { "cmd_gpsM", "Open GPS location in", nullptr, "cmd_showGPS.png", gpsMenu },
    { "cmd_wallpaper", "Set as wallpaper...", "1onWallpaper()" },
    { "cmd_properties", "Properties...", "1onProperties()", "cmd_openProperties.png", nullptr, Qt::ALT | Qt::Key_Return },
    { "cmd_setComment", "Edit comment...", "1onSetComment()", "cmd_setComment.png", nullptr, Qt::CTRL | Qt::Key_D },
    { "cmd_paint", "Draw...", "1onDraw()", "cmd_paint2.png", nullptr, Qt::SHIFT | Qt::Key_D },
    { "cmd_setdpi", "Set DPI...", "1onSetDPI()" },
    { "cmd_ftp", "Send by FTP...", "1onFTP()" },
    { "cmd_changeDepth", "Change color depth...", "1onChangeDepth()", "cmd_changeColorDepth.png" },
    { "cmd_autoLevels", "Automatic levels", "1onAutoLevels()", "cmd_autoLevels.png", nullptr, Qt::CTRL | Qt::ALT | Qt::Key_L },
    { "cmd_autoContrast", "Automatic contrast", "1onAutoContrast()", "cmd_autoContrast.png", nullptr, Qt::CTRL | Qt::ALT | Qt::Key_O },
    { "cmd_negative", "Negative", "1onNegative()", "cmd_negative.png" },
    { "cmd_logLut", "Logarithmic LUT", "1onLogLut()" },
    { "cmd_normalize", "Normalize", "1onNormalize()" },
    { "cmd_equalize", "Equalize", "1onEqualize()" },
    { "cmd_solarize", "Solarize...", "1onSolarize()" },
    { "cmd_posterize", "Posterize...", "1onPosterize()" },
    { "cmd_sepia", "Sepia...", "1onSepia()", "cmd_sepia.png" },
    { "cmd_oldCamera", "Old camera...", "1onOldCamera()" },
    { "cmd_vignetting", "Vignetting...", "1onVignetting()" },
    { "cmd_enhance", "Enhance colors...", "1onEnhance()", "cmd_balance.png", nullptr, Qt::SHIFT | Qt::Key_E },
    { "cmd_levels", "Levels...", "1onLevels()", "cmd_levels.png", nullptr, Qt::Key_L },
    { "cmd_filter", "Effect...", "1onFilter()", "cmd_filter.png" },
    { "cmd_userFilter", "User filter...", "1onUserFilter()" },
    { "cmd_shadow", "Shadow/Highlight...", "1onShadow()", "cmd_shadowHighlight.png" },
    { "cmd_conbright", "Conbright/Gammasat...", "1onConbright()" },
    { "cmd_film", "Film simulation...", "1onFilm()" },
    { "cmd_curves", "Curves...", "1onCurves()", "cmd_curves.png" },
    { "cmd_desaturate", "Desaturate", "1onDesaturate()" },
    { "cmd_offset", "Offset...", "1onOffset()" },
    { "cmd_whitebalance", "White Balance...", "1onWhiteBalance()" },
    { "cmd_removeBg", "Remove Background", "1onRemoveBg()" },
    { "cmd_autoCrop", "Automatic crop...", "1onAutoCrop()" },
    { "cmd_rotate90", "Rotate 90° right", "1onRotate90()", "cmd_rotate90.png", nullptr, Qt::SHIFT | Qt::Key_R },
    { "cmd_rotate180", "Rotate 180°", "1onRotate180()" },
    { "cmd_rotate270", "Rotate 90° left", "1onRotate270()", "cmd_rotate270.png", nullptr, Qt::SHIFT | Qt::Key_L },
    { "cmd_rotate", "Rotate...", "1onRotate()", "cmd_rotate.png" },
    { "cmd_flipH", "Flip horizontally", "1onHorzFlip()", "cmd_horizontalFlip.png", nullptr, Qt::SHIFT | Qt::Key_H },
    { "cmd_flipV", "Flip vertically", "1onVertFlip()", "cmd_verticalFlip.png", nullptr, Qt::SHIFT | Qt::Key_V },
    { "cmd_autoDeskew", "Automatic Deskew", "1onAutoDeskew()" },
    { "cmd_removeAlpha", "Remove alpha channel", "1onRemoveAlpha()" },
    { "cmd_resize", "Resize...", "1onResize()", "cmd_resize.png", nullptr, Qt::SHIFT | Qt::Key_S },
    { "cmd_canvasResize", "Canvas resize...", "1onCanvasResize()", "cmd_canvasResize.png", nullptr, Qt::SHIFT | Qt::Key_C },
    { "cmd_mapM", "Map", nullptr, nullptr, mapMenu },
    { "cmd_adjustM", "Adjust", "1onEnhance()", "cmd_balance.png", adjustMenu },
    { "cmd_rotateM", "Rotate", nullptr, nullptr, rotateMenu },
    { "cmd_flipM", "Mirror", nullptr, nullptr, flipMenu },
    { "cmd_colorsCount", "Count colors used", "1onColorsCount()" },
    { "cmd_swapM", "Swap color", nullptr, nullptr, swapMenu },
    { "cmd_extractM", "Extract channel", nullptr, nullptr, extractMenu },
    { "cmd_copyClipM", "Copy to clipboard", nullptr, nullptr, copyClipMenu },
    { "cmd_paste2M", "Paste outside", nullptr, nullptr, paste2Menu },
    { "cmd_8bf", "Adobe Photoshop Plugin...", "1onAdobePlugin()", nullptr, nullptr, Qt::CTRL | Qt::Key_G },
    { "cmd_riot", "RIOT...", "1onRiot()" },
    { "cmd_editIPTC", "Edit IPTC...", "1onEditIPTC()", "cmd_editMetadata.png", nullptr, Qt::CTRL | Qt::Key_I },
    { "cmd_editXMP", "Edit XMP...", "1onEditXMP()", "cmd_editMetadata.png" },
    { "cmd_editCmap", "Edit palette...", "1onEditPalette()" },
    { "cmd_clean", "Clean metadata...", "1onCleanMetadata()" },
    { "cmd_join", "Join images...", "1onStrip()", "cmd_stripImages.png" },
    { "cmd_contactSheet", "Contact sheet...", "1onContactSheet()", "cmd_contactSheet.png" },
    { "cmd_slideshow", "Slideshow...", "1onSlideshow()", "cmd_slideShow.png" },
    { "cmd_email", "Send by email...", "1onSendEmail()", "cmd_email.png" },
    { "cmd_lrotate90", "Rotate 90° right (lossless)", "1onLosslessRotate90()", "cmd_losslessRotate90.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_R },
    { "cmd_lrotate270", "Rotate 90° left (lossless)", "1onLosslessRotate270()", "cmd_losslessRotate270.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_L },
    { "cmd_lrotate180", "Rotate 180° (lossless)", "1onLosslessRotate180()" },
    { "cmd_lrotateExif", "Rotate based on EXIF orientation field", "1onLosslessRotateExif()" },
    { "cmd_lresetExif", "Reset EXIF orientation field", "1onLosslessResetExif()" },
    { "cmd_lhflip", "Flip horizontally (lossless)", "1onLosslessFlipHorz()" },
    { "cmd_lvflip", "Flip vertically (lossless)", "1onLosslessFlipVert()" },
    { "cmd_lcrop", "Crop (lossless)", "1onLosslessCrop()" },
    { "cmd_losslessM", "Lossless transformations (JPEG)", nullptr, "cmd_jpegLossless.png", losslessMenu },
    { "cmd_capture", "Capture...", "2captureRequested()", "cmd_capture.png" },
    { "cmd_webCapture", "Web capture...", "2webCaptureRequested()" },
    { "cmd_importClipboard", "Paste as image", "2importRequested()", "cmd_importClipboard.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_V },
    { "cmd_emptyImage", "Empty tab...", "2emptyRequested()", "cmd_newTab.png" },
    { "cmd_twainSource", "Select scanner...", "2selectSourceRequested()" },
    { "cmd_twainScan", "Scan", "2scanRequested()", "cmd_scan.png", nullptr, Qt::CTRL | Qt::ALT | Qt::Key_A },
    { "cmd_twainScanInto", "Scan into files...", "2scanIntoRequested()" },
    { "cmd_new", "New image...", "2newImageRequested()" },
    { "cmd_saveAll", "Save All", "2saveAllRequested()" },
    {}
};

static const MenuItemInfo barFile[] = {
    { "cmd_new" }, menuSeparator,
    { "cmd_open" }, { "cmd_openWith" }, { "cmd_recentFiles" }, { "cmd_browse" }, { "cmd_reload" }, menuSeparator,
    { "cmd_save" }, { "cmd_saveas" }, { "cmd_savecopy" }, { "cmd_saveSelection" }, { "cmd_saveAll" },
    { "cmd_formatSettings" }, menuSeparator,
    { "cmd_export" }, menuSeparator,
    { "cmd_print" }, { "cmd_printSelection" }, menuSeparator,
    { "cmd_copyFileTo" }, { "cmd_moveFileTo" }, { "cmd_deleteFile" }, { "cmd_renameFile" }, menuSeparator,
    { "cmd_quit" },
    {}
};

static const MenuItemInfo barEdit[] = {
    { "cmd_undo" }, { "cmd_redo" }, menuSeparator,
    { "cmd_cut" }, { "cmd_copy" }, { "cmd_copyClipM" }, { "cmd_paste" }, { "cmd_paste2M" }, { "cmd_clear" },
    { "cmd_importClipboard" }, { "cmd_opBackColor" }, menuSeparator,
    { "cmd_crop" }, { "cmd_autoCrop" }, menuSeparator,
    { "cmd_selectAll" }, { "cmd_selectNone" }, { "cmd_selectionSwap" }, { "cmd_selectionRatioM" },
    { "cmd_selectionSizeM" },
    {}
};

static const MenuItemInfo barView[] = {
    { "cmd_fullscreen" }, menuSeparator,
    { "cmd_zoomM" }, { "cmd_navigateM" }, menuSeparator,
    { "cmd_useTranspIndex" }, { "cmd_useAlpha" }, { "cmd_useCheckerBoard" }, { "cmd_showAlpha" }, { "cmd_showGrid" },
    { "cmd_gridSettings" }, { "cmd_showInfo" }, { "cmd_showHisto" }, { "cmd_animation" }, { "cmd_snapshot" },
    { "cmd_useSmooth" }, menuSeparator,
    { "cmd_showColorInfo" }, { "cmd_showRegion" }, menuSeparator,
    { "cmd_titleBar" }, { "cmd_tabM" }, { "cmd_useToolbar" }, { "cmd_useStatusbar" },
    {}
};

static const MenuItemInfo barImage[] = {
    { "cmd_colorsCount" }, { "cmd_changeDepth" }, menuSeparator,
    { "cmd_mapM" }, { "cmd_adjustM" }, { "cmd_rotateM" }, { "cmd_flipM" }, { "cmd_offset" }, menuSeparator,
    { "cmd_swapM" }, { "cmd_extractM" }, { "cmd_removeAlpha" }, menuSeparator,
    { "cmd_resize" }, { "cmd_canvasResize" }, menuSeparator,
    { "cmd_paint" }, { "cmd_text" }, { "cmd_watermark" }, { "cmd_spotlight" }, { "cmd_redeyes" }, menuSeparator,
    { "cmd_setdpi" }, { "cmd_editCmap" }, { "cmd_properties" },
    {}
};

static const MenuItemInfo barMetadata[] = {
    { "cmd_tag" }, { "cmd_ratingM" }, { "cmd_labelM" }, menuSeparator,
    { "cmd_setComment" }, menuSeparator,
    { "cmd_editIPTC" }, { "cmd_editXMP" }, menuSeparator,
    { "cmd_gpsM" }, menuSeparator,
    { "cmd_losslessM" }, { "cmd_exifThumbM" }, menuSeparator,
    { "cmd_clean" },
    {}
};

static const MenuItemInfo barEffect[] = {
    { "cmd_filter" }, { "cmd_userFilter" }, { "cmd_8bf" }, menuSeparator,
    { "cmd_film" }, menuSeparator,
    { "cmd_removeBg" },
    {}
};

static const MenuItemInfo barTools[] = {
    { "cmd_capture" }, { "cmd_webCapture" }, { "cmd_wallpaper" }, menuSeparator,
    { "cmd_convert" }, menuSeparator,
    { "cmd_riot" }, menuSeparator,
    { "cmd_join" }, { "cmd_contactSheet" }, { "cmd_slideshow" }, menuSeparator,
    { "cmd_email" }, { "cmd_ftp" }, menuSeparator,
    { "cmd_plugins" }, { "cmd_settings" },
    {}
};

static const MenuItemInfo barHelp[] = {
    { "cmd_support" }, { "cmd_report" }, menuSeparator,
    { "cmd_web" }, { "cmd_forum" }, { "cmd_wiki" }, menuSeparator,
    { "cmd_donate" }, { "cmd_checkUpdate" }, menuSeparator,
    { "cmd_about" },
    {}
};

static const MenuBarInfo menuBar[] = {
    { "&File", barFile },
    { "&Edit", barEdit },
    { "&View", barView },
    { "&Image", barImage },
    { "Meta&data", barMetadata },
    { "Effect", barEffect },
    { "&Tools", barTools },
    { "&Help", barHelp },
    {}
};

static const char *const toolBar[] = {
    "cmd_browse", "cmd_fullscreen", "cmd_quickSlide", "",
    "cmd_saveas", "cmd_properties", "",
    "cmd_undo", "cmd_redo", "",
    "cmd_filePrevious", "cmd_fileNext", "cmd_pagePrevious", "cmd_pageNext", "",
    "cmd_zoomOut", "cmd_zoom100", "cmd_zoomIn", "",
    "cmd_rotate270", "cmd_rotate90", "cmd_losslessM", "",
    "cmd_crop", "cmd_resize", "",
    "cmd_adjustM", "",
    "cmd_capture", "cmd_paint", "",
    "cmd_print", "cmd_twainScan", "",
    "cmd_settings", "cmd_about",
    nullptr
};

const CommandSet viewerCommands = { "MenuView", commands, menuBar, toolBar };
