#include "widgets/commands/commandinfo.h"

// clang-format off

static const MenuItemInfo pageMenu[] = {
    { "cmd_pagePrevious" }, { "cmd_pageNext" }, { "cmd_pageFirst" }, { "cmd_pageLast" },
    {}
};

static const MenuItemInfo navigateMenu[] = {
    { "cmd_filePrevious" }, { "cmd_fileNext" }, { "cmd_fileFirst" }, { "cmd_fileLast" }, { "cmd_fileRandom" },
    menuSeparator,
    { "cmd_pagePrevious" }, { "cmd_pageNext" }, { "cmd_pageFirst" }, { "cmd_pageLast" },
    {}
};

static const MenuItemInfo layoutMenu[] = {
    { nullptr, "Layout 1", "1onLayout(int)", "layout_01.png", "layout", 0 },
    { nullptr, "Layout 2", "1onLayout(int)", "layout_02.png", "layout", 1 },
    { nullptr, "Layout 3", "1onLayout(int)", "layout_03.png", "layout", 2 },
    { nullptr, "Layout 4", "1onLayout(int)", "layout_04.png", "layout", 3 },
    { nullptr, "Layout 5", "1onLayout(int)", "layout_05.png", "layout", 4 },
    { nullptr, "Layout 6", "1onLayout(int)", "layout_06.png", "layout", 5 },
    { nullptr, "Layout 7", "1onLayout(int)", "layout_07.png", "layout", 6 },
    { nullptr, "Layout 8", "1onLayout(int)", "layout_08.png", "layout", 7 },
    menuSeparator,
    { nullptr, "Film strip 1", "1onLayout(int)", "filmstrip_01.png", "layout", 8 },
    { nullptr, "Film strip 2", "1onLayout(int)", "filmstrip_02.png", "layout", 9 },
    menuSeparator,
    { nullptr, "Free", "1onLayout(int)", nullptr, "layout", -1 },
    {}
};

static const MenuItemInfo viewAsMenu[] = {
    { nullptr, "Thumbnails", "1onViewAs(int)", nullptr, "viewas", 0 },
    { nullptr, "Thumbnails + Filenames", "1onViewAs(int)", nullptr, "viewas", 6 },
    { nullptr, "Thumbnails + Labels", "1onViewAs(int)", nullptr, "viewas", 1 },
    { nullptr, "Thumbnails + Details", "1onViewAs(int)", nullptr, "viewas", 2 },
    { nullptr, "Icons", "1onViewAs(int)", nullptr, "viewas", 3 },
    { nullptr, "List", "1onViewAs(int)", nullptr, "viewas", 4 },
    { nullptr, "Details", "1onViewAs(int)", nullptr, "viewas", 5 },
    {}
};

// The numbers of "sort" are those of `ItemModel::Column` and `ItemModel::Sort`, which stand on a higher floor.
static const MenuItemInfo sortByMenu[] = {
    { nullptr, "Name", "1onSort(int)", nullptr, "sort", 0 },
    { nullptr, "Extension", "1onSort(int)", nullptr, "sort", 19 },
    { nullptr, "Modified Date", "1onSort(int)", nullptr, "sort", 4 },
    { nullptr, "Created Date", "1onSort(int)", nullptr, "sort", 5 },
    { nullptr, "EXIF Date Taken", "1onSort(int)", nullptr, "sort", 6 },
    { nullptr, "EXIF Date Modified", "1onSort(int)", nullptr, "sort", 44 },
    { nullptr, "Type", "1onSort(int)", nullptr, "sort", 9 },
    { nullptr, "File size", "1onSort(int)", nullptr, "sort", 3 },
    { nullptr, "Image size", "1onSort(int)", nullptr, "sort", 7 },
    { nullptr, "Image Width", "1onSort(int)", nullptr, "sort", 16 },
    { nullptr, "Image Height", "1onSort(int)", nullptr, "sort", 17 },
    { nullptr, "Orientation", "1onSort(int)", nullptr, "sort", -4 },
    { nullptr, "Ratio", "1onSort(int)", nullptr, "sort", 15 },
    { nullptr, "Print size", "1onSort(int)", nullptr, "sort", 8 },
    { nullptr, "Comment", "1onSort(int)", nullptr, "sort", 13 },
    { nullptr, "Path", "1onSort(int)", nullptr, "sort", 14 },
    { nullptr, "Rating", "1onSort(int)", nullptr, "sort", 10 },
    { nullptr, "Color label", "1onSort(int)", nullptr, "sort", 11 },
    { nullptr, "Custom", "1onSort(int)", nullptr, "sort", -999 },
    menuSeparator,
    { nullptr, "Ascending", "1onSortOrder(int)", nullptr, "sortOrder", 1 },
    { nullptr, "Descending", "1onSortOrder(int)", nullptr, "sortOrder", 2 },
    menuSeparator,
    { nullptr, "Name - numeric order", "1onSortNameOrder(int)", nullptr, "sortName", 0 },
    { nullptr, "Name - normal order", "1onSortNameOrder(int)", nullptr, "sortName", 1 },
    { nullptr, "Name - alphabetic order", "1onSortNameOrder(int)", nullptr, "sortName", 2 },
    menuSeparator,
    { "cmd_showHeader" },
    {}
};

static const MenuItemInfo filterByMenu[] = {
    { nullptr, "Images", "1onFilter()", nullptr, "filter", 0 },
    { nullptr, "Images (+folders)", "1onFilter()", nullptr, "filter", 7 },
    { nullptr, "Videos", "1onFilter()", nullptr, "filter", 1 },
    { nullptr, "Videos (+folders)", "1onFilter()", nullptr, "filter", 8 },
    { nullptr, "Sounds", "1onFilter()", nullptr, "filter", 9 },
    { nullptr, "Archives", "1onFilter()", nullptr, "filter", 10 },
    { nullptr, "All", "1onFilter()", nullptr, "filter", 5 },
    { nullptr, "Tagged file(s)", "1onFilter()", nullptr, "filter", 6 },
    { nullptr, "Untagged file(s)", "1onFilter()", nullptr, "filter", 11 },
    { nullptr, "Custom", "1onFilter()", nullptr, "filter", 4 },
    menuSeparator,
    { "##label1##", "##label##", "1onFilter()", "label1.png", "filterC", 1 },
    { "##label2##", "##label##", "1onFilter()", "label2.png", "filterC", 2 },
    { "##label3##", "##label##", "1onFilter()", "label3.png", "filterC", 3 },
    { "##label4##", "##label##", "1onFilter()", "label4.png", "filterC", 4 },
    { "##label5##", "##label##", "1onFilter()", "label5.png", "filterC", 5 },
    { "##label6##", "##label##", "1onFilter()", "label6.png", "filterC", 6 },
    { "##label7##", "##label##", "1onFilter()", "label7.png", "filterC", 7 },
    { "##label8##", "##label##", "1onFilter()", "label8.png", "filterC", 8 },
    { "##label9##", "##label##", "1onFilter()", "label9.png", "filterC", 9 },
    { nullptr, "Uncolored", "1onFilter()", nullptr, "filterC", 0 },
    { nullptr, "All", "1onFilter()", nullptr, "filterC", -1 },
    menuSeparator,
    { "cmd_showHidden" },
    {}
};

static const MenuItemInfo thumbMenu[] = {
    { nullptr, "64x48", "1onThumbSize(int)", nullptr, "thumbs", 0 },
    { nullptr, "85x64", "1onThumbSize(int)", nullptr, "thumbs", 1 },
    { nullptr, "92x69", "1onThumbSize(int)", nullptr, "thumbs", 2 },
    { nullptr, "96x72", "1onThumbSize(int)", nullptr, "thumbs", 3 },
    { nullptr, "128x96", "1onThumbSize(int)", nullptr, "thumbs", 4 },
    { nullptr, "192x144", "1onThumbSize(int)", nullptr, "thumbs", 5 },
    { nullptr, "384x288", "1onThumbSize(int)", nullptr, "thumbs", 6 },
    { nullptr, "768x576", "1onThumbSize(int)", nullptr, "thumbs", 7 },
    { nullptr, "Custom", "1onThumbSize(int)", nullptr, "thumbs", 8 },
    {}
};

static const MenuItemInfo tagMenu[] = {
    { "cmd_tag" }, { "cmd_tagInvert" }, { "cmd_untagAll" }, menuSeparator,
    { "cmd_tagClearAll" }, { "cmd_tagShowFiles" }, menuSeparator,
    { "cmd_tagShow" },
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

static const MenuItemInfo treePaneMenu[] = {
    { "cmd_showFolder", "Folder", "1onTree(int)", nullptr, nullptr, 0 },
    { "cmd_showFavorite", "Favorites", "1onTree(int)", nullptr, nullptr, 1 },
    { "cmd_showCategoryFilter", "Catalog Filter", "1onTree(int)", nullptr, nullptr, 2 },
    { "cmd_showCategory", "Categories", "1onTree(int)", nullptr, nullptr, 3 },
    { "cmd_showCategorySets", "Category Sets", "1onTree(int)", nullptr, nullptr, 4 },
    { "cmd_showInfo", "Information", "1onTree(int)", nullptr, nullptr, 5 },
    { "cmd_showPreview", "Preview", "1onTree(int)", nullptr, nullptr, 6 },
    menuSeparator,
    { "cmd_treeShow" }, { "cmd_showPaneTitle" }, { "cmd_treeVTabs" },
    {}
};

static const MenuItemInfo previewPaneMenu[] = {
    { nullptr, "Preview", "1onTabInfoVisible(int)", nullptr, "ipane", 1 },
    { nullptr, "Histogram", "1onTabInfoVisible(int)", nullptr, "ipane", 2 },
    { nullptr, "EXIF", "1onTabInfoVisible(int)", nullptr, "ipane", 4 },
    { nullptr, "IPTC-IIM", "1onTabInfoVisible(int)", nullptr, "ipane", 8 },
    { nullptr, "XMP", "1onTabInfoVisible(int)", nullptr, "ipane", 16 },
    { nullptr, "ExifTool", "1onTabInfoVisible(int)", nullptr, "ipane", 32 },
    { nullptr, "GPS", "1onTabInfoVisible(int)", nullptr, "ipane", 64 },
    menuSeparator,
    { "cmd_infoShow" }, { "cmd_previewAsTab" }, { "cmd_infoUseTabs" },
    {}
};

static const MenuItemInfo losslessMenu[] = {
    { "cmd_lrotate270" }, { "cmd_lrotate90" }, { "cmd_lrotate180" }, { "cmd_lrotateExif" }, { "cmd_lresetExif" },
    menuSeparator,
    { "cmd_lhflip" }, { "cmd_lvflip" },
    {}
};

static const MenuItemInfo gpsMenu[] = {
    { "cmd_geoHack" }, { "cmd_googleMap" }, { "cmd_openStreet" }, { "cmd_googleEarthApp" },
    {}
};

static const MenuItemInfo metadataMenu[] = {
    { "cmd_tagMenu" }, { "cmd_ratingM" }, { "cmd_labelM" }, { "cmd_category" }, menuSeparator,
    { "cmd_setComment" }, menuSeparator,
    { "cmd_editIPTC" }, { "cmd_editXMP" }, { "cmd_editGPS" }, menuSeparator,
    { "cmd_changeTime" }, menuSeparator,
    { "cmd_gpsM" }, menuSeparator,
    { "cmd_tagPhoto" }, menuSeparator,
    { "cmd_losslessM" }, { "cmd_exifThumbM" }, menuSeparator,
    { "cmd_updateDB" }, { "cmd_updateFiles" }, menuSeparator,
    { "cmd_transfer" }, menuSeparator,
    { "cmd_clean" },
    {}
};

static const MenuItemInfo exifThumbMenu[] = {
    { "cmd_exifThumb90L" }, { "cmd_exifThumb90R" }, { "cmd_exifThumbRebuild" },
    {}
};

static const MenuItemInfo convertMenu[] = {
    { nullptr, "JPEG", "1onConvertInto(int)", nullptr, nullptr, 0 },
    { nullptr, "PNG", "1onConvertInto(int)", nullptr, nullptr, 1 },
    { nullptr, "WebP", "1onConvertInto(int)", nullptr, nullptr, 4 },
    { nullptr, "HEIF", "1onConvertInto(int)", nullptr, nullptr, 5 },
    { nullptr, "AVIF", "1onConvertInto(int)", nullptr, nullptr, 6 },
    { nullptr, "JPEG-XL", "1onConvertInto(int)", nullptr, nullptr, 7 },
    { nullptr, "TIFF", "1onConvertInto(int)", nullptr, nullptr, 2 },
    { nullptr, "BMP", "1onConvertInto(int)", nullptr, nullptr, 3 },
    {}
};

static const MenuItemInfo zoomMenu[] = {
    { "cmd_zoomIn" }, { "cmd_zoomOut" }, menuSeparator,
    { "cmd_fitNone" }, { "cmd_fitAll" }, { "cmd_fitLarge" }, { "cmd_fitWidth" }, { "cmd_fitHeight" }, { "cmd_fitWH" },
    menuSeparator,
    { "cmd_realSize" }, menuSeparator,
    { nullptr, "1600%", "2onZoom(int)", nullptr, "zoom", 160000 },
    { nullptr, "800%", "2onZoom(int)", nullptr, "zoom", 80000 },
    { nullptr, "400%", "2onZoom(int)", nullptr, "zoom", 40000 },
    { nullptr, "200%", "2onZoom(int)", nullptr, "zoom", 20000 },
    { "cmd_zoom100" },
    { nullptr, "70%", "2onZoom(int)", nullptr, "zoom", 7000 },
    { nullptr, "50%", "2onZoom(int)", nullptr, "zoom", 5000 },
    { nullptr, "25%", "2onZoom(int)", nullptr, "zoom", 2500 },
    { nullptr, "10%", "2onZoom(int)", nullptr, "zoom", 1000 },
    menuSeparator,
    { "cmd_lockZoom" },
    {}
};

static const MenuItemInfo previewMenu[] = {
    { "cmd_zoomM" }, menuSeparator,
    { "cmd_pageM" }, menuSeparator,
    { "cmd_useTranspIndex" }, { "cmd_useAlpha" }, { "cmd_showRed" }, { "cmd_showGreen" }, { "cmd_showBlue" },
    { "cmd_showAlpha" },
    {}
};

static const MenuItemInfo savedLayoutsMenu[] = {
    { "cmd_layout1", "Restore layout A" },
    { "cmd_layout2", "Restore layout B" },
    { "cmd_layout3", "Restore layout C" },
    { "cmd_layout4", "Restore layout D" },
    { "cmd_layout5", "Restore layout E" },
    menuSeparator,
    { "cmd_layoutSave1", "Save layout A" },
    { "cmd_layoutSave2", "Save layout B" },
    { "cmd_layoutSave3", "Save layout C" },
    { "cmd_layoutSave4", "Save layout D" },
    { "cmd_layoutSave5", "Save layout E" },
    {}
};

static const MenuItemInfo copyClipMenu[] = {
    { "cmd_copyImage" }, { "cmd_copyFilename" }, { "cmd_copyPathname" }, { "cmd_copyName" },
    {}
};

static const MenuItemInfo fileOpMenu[] = {
    { "cmd_copyFileTo" }, { "cmd_moveFileTo" }, menuSeparator,
    { "cmd_batchRename" },
    {}
};

static const MenuItemInfo catalogMenu[] = {
    { "cmd_catalogExport" }, { "cmd_catalogImport" },
    {}
};

// The window fills these itself.
static const MenuItemInfo emptyMenu[] = { {} };

static const CommandInfo commands[] = {
    { "cmd_openWith", "Open with", nullptr, "cmd_openWith.png", emptyMenu },
    { "cmd_recentFiles", "Recent files", nullptr, nullptr, emptyMenu },
    { "cmd_openFile", "Open...", "1onOpenFile()", "cmd_open.png", nullptr, Qt::CTRL | Qt::Key_O },
    { "cmd_openFilelist", "Open file list...", "1onOpenFilelist()" },
    { "cmd_cutFile", "Cut", "1onCutFile()", "cmd_cut.png", nullptr, Qt::CTRL | Qt::Key_X },
    { "cmd_copyFile", "Copy", "1onCopyFile()", "cmd_copy.png", nullptr, Qt::CTRL | Qt::Key_C },
    { "cmd_copyImage", "Image", "1onCopyImage()", "cmd_copyImage.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_C },
    { "cmd_copyPathname", "Selected path(s)", "1onCopyPathname()" },
    { "cmd_copyName", "Selected filename(s)", "1onCopyFilename()" },
    { "cmd_copyFilename", "Selected filename(s) and path(s)", "1onCopyFullFilename()", "cmd_copyPath.png" },
    { "cmd_pasteFile", "Paste", "1onPasteFile()", "cmd_paste.png", nullptr, Qt::CTRL | Qt::Key_V },
    { "cmd_selectAll", "Select all", nullptr, "cmd_selectAllFile.png", nullptr, Qt::CTRL | Qt::Key_A },
    { "cmd_selectNone", "Select none" },
    { "cmd_invertSelection", "Invert selection" },
    { "cmd_selectAllImages", "Select all images" },
    { "cmd_selectAllFiles", "Select all files" },
    { "cmd_selectTagged", "Select tagged files", nullptr, "cmd_selectTagged.png" },
    { "cmd_copyFileTo", "Copy to...", "1onCopyFileTo()", "cmd_copyTo.png", nullptr, Qt::ALT | Qt::Key_C },
    { "cmd_moveFileTo", "Move to...", "1onMoveFileTo()", "cmd_moveTo.png", nullptr, Qt::ALT | Qt::Key_M },
    { "cmd_deleteFile", "Delete", "1onDeleteFile()", "cmd_delete.png" },
    { "cmd_renameFile", "Rename...", "1onRename()", "cmd_rename.png", nullptr, Qt::Key_F2 },
    { "cmd_newFolder", "New folder", "1onNewFolder()", "cmd_newFolder.png", nullptr, Qt::Key_F7 },
    { "cmd_filePrevious", "Previous file", nullptr, "cmd_filePrevious.png" },
    { "cmd_fileNext", "Next file", nullptr, "cmd_fileNext.png" },
    { "cmd_fileFirst", "First file" },
    { "cmd_fileLast", "Last file" },
    { "cmd_pagePrevious", "Previous page", nullptr, "cmd_pagePrevious.png" },
    { "cmd_pageNext", "Next page", nullptr, "cmd_pageNext.png" },
    { "cmd_pageFirst", "First page" },
    { "cmd_pageLast", "Last page" },
    { "cmd_pageM", "Page", nullptr, nullptr, pageMenu },
    { "cmd_navigateM", "Navigate to", nullptr, nullptr, navigateMenu },
    { "cmd_showHeader", "Show header", "1onShowHeader()", nullptr, nullptr, 0, checkable },
    { "cmd_tag", "Tag/Untag current", nullptr, nullptr, nullptr, Qt::CTRL | Qt::Key_T },
    { "cmd_tagInvert", "Invert", nullptr, "cmd_tagUntag.png" },
    { "cmd_untagAll", "Untag all", nullptr, "cmd_untagAll.png" },
    { "cmd_tagClearAll", "Clear all tags" },
    { "cmd_tagShowFiles", "Show tagged files", nullptr, "cmd_showTagged.png", nullptr, Qt::SHIFT | Qt::Key_T },
    { "cmd_tagShow", "Show tag box", "1onShowTagBox()", nullptr, nullptr, 0, checkable },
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
    { "cmd_layout", "Layout", "1onLayoutDefault()", nullptr, layoutMenu },
    { "cmd_viewAs", "View as", "1viewas()", "viewas.png", viewAsMenu },
    { "cmd_sortBy", "Sort by", "1onSortDefault()", "sort.png", sortByMenu },
    { "cmd_filterBy", "Filter by", "1onFilterDefault()", "filter.png", filterByMenu },
    { "cmd_thumb", "Thumbnails size", "1onThumbnailSizeDefault()", nullptr, thumbMenu },
    { "cmd_tagMenu", "Tag", nullptr, nullptr, tagMenu },
    { "cmd_ratingM", "Set Rating", "1onRatingDefault()", "cmd_rating.png", ratingMenu },
    { "cmd_labelM", "Set Color label", "1onLabelDefault()", "cmd_label.png", labelMenu },
    { "cmd_category", "Set Category", nullptr, "cmd_category.png" },
    { "cmd_removeCat", "Remove from category", "1onRemoveCategory()" },
    { "cmd_removeAllCat", "Remove from all categories", "1onRemoveAllCategory()" },
    { "cmd_viewAs1", "View as Thumbnails", "1onViewAs(int)", "cmd_viewas1.png", nullptr, 0, 0, "viewas2", 0 },
    { "cmd_viewAs2", "View as Thumbnails+Filename", "1onViewAs(int)", "cmd_viewas2.png", nullptr, 0, 0, "viewas2", 6 },
    { "cmd_viewAs3", "View as Thumbnails+Labels", "1onViewAs(int)", "cmd_viewas3.png", nullptr, 0, 0, "viewas2", 1 },
    { "cmd_viewAs4", "View as Thumbnails+Details", "1onViewAs(int)", "cmd_viewas4.png", nullptr, 0, 0, "viewas2", 2 },
    { "cmd_viewAs5", "View as Icons", "1onViewAs(int)", "cmd_viewas5.png", nullptr, 0, 0, "viewas2", 3 },
    { "cmd_viewAs6", "View as List", "1onViewAs(int)", "cmd_viewas6.png", nullptr, 0, 0, "viewas2", 4 },
    { "cmd_viewAs7", "View as Details", "1onViewAs(int)", "cmd_viewas7.png", nullptr, 0, 0, "viewas2", 5 },
    { "cmd_showHidden", "Show hidden files", "1onShowHidden()", nullptr, nullptr, 0, checkable },
    { "cmd_historyPrev", "Back", nullptr, "tool_prev.png" },
    { "cmd_historyNext", "Forward", nullptr, "tool_next.png" },
    { "cmd_upFolder", "Up", nullptr, "up.png", nullptr, Qt::Key_Backspace },
    { "cmd_useSmallToolbar", "Filelist toolbar", "1onSmallToolbar()", nullptr, nullptr, 0, checkable },
    { "cmd_useToolbar", "Toolbar", "1onToolbar()", nullptr, nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_T, checkable },
    { "cmd_useStatusbar", "Status bar", "1onStatusbar()", nullptr, nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_B, checkable },
    { "cmd_showPaneTitle", "Show title of panels", "1onPaneTitle()", nullptr, nullptr, 0, checkable },
    { "cmd_rebuildThumb", "Rebuild thumbnails", "1onRebuildThumb()" },
    { "cmd_updateDB", "Update catalog from files", "1onUpdatesDatabase()" },
    { "cmd_updateFiles", "Update files from catalog", "1onUpdatesFiles()" },
    { "cmd_refreshThumb", "Refresh", "1onRefresh()", "cmd_refresh.png", nullptr, Qt::Key_F5 },
    { "cmd_showRecursive", "Show files in subfolders", "1onShowRecursive()", "cmd_showFilesInFolder.png", nullptr, 0, checkable },
    { "cmd_stop", "Stop", "1onEscKey()" },
    { "cmd_open", "Open", "1onOpen()", "cmd_openView.png" },
    { "cmd_openContainer", "Open containing folder", "1onOpenContainer()" },
    { "cmd_openExplorer", "Open in file manager", "1onOpenExplorer()" },
    { "cmd_openAll", "Open all selected", "1onOpenAll()" },
    { "cmd_fullscreen", "Fullscreen", nullptr, "cmd_fullscreen.png", nullptr, Qt::Key_F11 },
    { "cmd_infoShow", "Show", "1onInfoShow()", "cmd_paneInfo.png", nullptr, 0, checkable },
    { "cmd_infoUseTabs", "Use tabs", "1onInfoUseTabs()", nullptr, nullptr, 0, checkable },
    { "cmd_previewAsTab", "Preview as tab", "1onPreviewAsTab()", nullptr, nullptr, 0, checkable },
    { "cmd_treeShow", "Show source panels", "1onTreeShow()", "cmd_paneTree.png", nullptr, 0, checkable },
    { "cmd_treeVTabs", "Vertical tabs", "1onTreeVerticalTabs()", nullptr, nullptr, 0, checkable },
    { "cmd_showPreview", "Preview", "1onPreviewShow()", "cmd_panePreview.png", nullptr, 0, checkable },
    { "cmd_addFavorite", "Add to favorites...", "1onAddToFavorites()", "fav.png" },
    { "cmd_thumbsView", "Thumbnails view only", "1onThumbShow()", "cmd_paneThumbs.png", nullptr, 0, checkable },
    { "cmd_treePane", "Panels", "1onTreeShow2()", nullptr, treePaneMenu },
    { "cmd_previewPane", "Info panels", "1onPreviewShow2()", nullptr, previewPaneMenu },
    { "cmd_rotate90", "Rotate 90° right", "1onRotate90()", "cmd_rotate90.png" },
    { "cmd_rotate270", "Rotate 90° left", "1onRotate270()", "cmd_rotate270.png" },
    { "cmd_rotate180", "Rotate 180°", "1onRotate180()" },
    { "cmd_lrotate90", "Rotate 90° right (lossless)", "1onLosslessRotate90()", "cmd_losslessRotate90.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_R },
    { "cmd_lrotate270", "Rotate 90° left (lossless)", "1onLosslessRotate270()", "cmd_losslessRotate270.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_L },
    { "cmd_lrotate180", "Rotate 180° (lossless)", "1onLosslessRotate180()" },
    { "cmd_lrotateExif", "Rotate based on EXIF orientation field", "1onLosslessRotateExif()" },
    { "cmd_lresetExif", "Reset EXIF orientation field", "1onLosslessResetExif()" },
    { "cmd_lhflip", "Flip horizontally (lossless)", "1onLosslessFlipHorz()" },
    { "cmd_lvflip", "Flip vertically (lossless)", "1onLosslessFlipVert()" },
    { "cmd_losslessM", "Lossless transformations (JPEG)", nullptr, "cmd_jpegLossless.png", losslessMenu },
    { "cmd_batchRename", "Batch rename...", "1onBatchRename()", "cmd_batchRename.png" },
    { "cmd_compare", "Compare...", "1onCompare()", "cmd_compare.png", nullptr, Qt::SHIFT | Qt::Key_C },
    { "cmd_geoHack", "GeoHack...", "1onGeoHack()" },
    { "cmd_googleMap", "Google Maps...", "1onGoogleMap()", "cmd_showGPS.png" },
    { "cmd_openStreet", "Open Street Map (OSM)...", "1onOpenStreet()" },
    { "cmd_googleEarthApp", "Google Earth App...", "1onGoogleEarthApp()" },
    { "cmd_gpsM", "Open GPS location in", nullptr, "cmd_showGPS.png", gpsMenu },
    { "cmd_search", "Search...", "1onSearch()", "cmd_search.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_F },
    { "cmd_similar", "Find similar files...", "1onSimilar()" },
    { "cmd_setComment", "Edit comment...", "1onSetComment()", "cmd_setComment.png", nullptr, Qt::CTRL | Qt::Key_D },
    { "cmd_changeTime", "Change timestamp...", "1onChangeTime()", "cmd_setTimeStamp.png" },
    { "cmd_editIPTC", "Edit IPTC...", "1onEditIPTC()", "cmd_editMetadata.png", nullptr, Qt::CTRL | Qt::Key_I },
    { "cmd_editXMP", "Edit XMP...", "1onEditXMP()", "cmd_editMetadata.png" },
    { "cmd_editGPS", "Edit GPS data...", "1onEditGPS()" },
    { "cmd_export", "Export...", "1onExport()", "cmd_export.png", nullptr, Qt::CTRL | Qt::ALT | Qt::Key_S },
    { "cmd_clean", "Clean...", "1onClean()" },
    { "cmd_exifThumb90L", "EXIF thumbnail - Rotate 90° left", "1onExifThumbRotate90()" },
    { "cmd_exifThumb90R", "EXIF thumbnail - Rotate 90° right", "1onExifThumbRotate270()" },
    { "cmd_exifThumbRebuild", "EXIF thumbnail - Rebuild", "1onExifThumbRebuild()" },
    { "cmd_transfer", "Transfer...", "1onTransfer()" },
    { "cmd_metadataM", "Metadata", nullptr, nullptr, metadataMenu },
    { "cmd_exifThumbM", "EXIF Thumbnail", nullptr, nullptr, exifThumbMenu },
    { "cmd_convertM", "Convert into", nullptr, nullptr, convertMenu },
    { "cmd_convert", "Batch convert...", "1onConvert()", "cmd_batchConvert.png", nullptr, Qt::CTRL | Qt::Key_U },
    { "cmd_ftp", "Send by FTP...", "1onFTP()" },
    { "cmd_webUpload", "Upload on web...", "1onWebUpload()", "cmd_upload.png" },
    { "cmd_listing", "File listing...", "1onFileListing()", nullptr, nullptr, Qt::SHIFT | Qt::Key_L },
    { "cmd_archive", "Archive...", "1onArchive()" },
    { "cmd_email", "Send by email...", "1onSendEmail()", "cmd_email.png" },
    { "cmd_wallpaper", "Set as wallpaper...", "1onWallpaper()" },
    { "cmd_print", "Print...", "1onPrint()", "cmd_print.png", nullptr, Qt::CTRL | Qt::Key_P },
    { "cmd_properties", "Properties...", "1onProperties()", "cmd_openProperties.png", nullptr, Qt::ALT | Qt::Key_Return },
    { "cmd_import", "Import and sort...", "1onImport()", "cmd_importSort.png" },
    { "cmd_createMulti", "Multi-page file...", "1onMultiPage()" },
    { "cmd_join", "Join images...", "1onStrip()", "cmd_stripImages.png" },
    { "cmd_contactSheet", "Contact sheet...", "1onContactSheet()", "cmd_contactSheet.png" },
    { "cmd_slideshow", "Slideshow...", "1onSlideshow()", "cmd_slideShow.png" },
    { "cmd_split", "Split image(s)...", "1onSplit()", "cmd_split.png" },
    { "cmd_banner", "Banner...", "1onBanner()", nullptr, nullptr, Qt::CTRL | Qt::Key_B },
    { "cmd_new", "New image...", "2newImageRequested()" },
    { "cmd_videoGallery", "Video thumbnails gallery...", "1onVideoGallery()" },
    { "cmd_realSize", "Real size", nullptr, nullptr, nullptr, Qt::CTRL | Qt::Key_Slash },
    { "cmd_zoom100", "100%", nullptr, "cmd_zoom100.png", nullptr, Qt::Key_Asterisk },
    { "cmd_zoomIn", "Zoom in", nullptr, "cmd_zoomIn.png", nullptr, Qt::Key_Plus },
    { "cmd_zoomOut", "Zoom out", nullptr, "cmd_zoomOut.png", nullptr, Qt::Key_Minus },
    { "cmd_lockZoom", "Lock zoom", nullptr, "cmd_lockZoom.png", nullptr, 0, checkable },
    { "cmd_useTranspIndex", "Use transparent index (≤ 8bits)", nullptr, nullptr, nullptr, Qt::CTRL | Qt::ALT | Qt::Key_H, checkable },
    { "cmd_useAlpha", "Use alpha channel", nullptr, "cmd_showRGBA.png", nullptr, Qt::CTRL | Qt::Key_H, checkable },
    { "cmd_showAlpha", "Show alpha", nullptr, "cmd_showAlpha.png", nullptr, Qt::Key_M, checkable },
    { "cmd_showRed", "Show red", nullptr, "cmd_showRed.png", nullptr, 0, checkable },
    { "cmd_showGreen", "Show green", nullptr, "cmd_showGreen.png", nullptr, 0, checkable },
    { "cmd_showBlue", "Show blue", nullptr, "cmd_showBlue.png", nullptr, 0, checkable },
    { "cmd_tiled", "Draw as tiled", nullptr, nullptr, nullptr, 0, checkable },
    { "cmd_fitNone", "No fit", "2onFit(int)", "cmd_fitNone.png", nullptr, 0, 0, "fit", 0 },
    { "cmd_fitAll", "Fit image to window", "2onFit(int)", "cmd_fitAll.png", nullptr, 0, 0, "fit", 2 },
    { "cmd_fitLarge", "Fit image to window, large only", "2onFit(int)", "cmd_fitLarge.png", nullptr, Qt::Key_Slash, 0, "fit", 1 },
    { "cmd_fitSmall", "Fit image to window, small only", "2onFit(int)", "cmd_fitSmall.png", nullptr, 0, 0, "fit", 6 },
    { "cmd_fitWidth", "Fit image to window width", "2onFit(int)", "cmd_fitWidth.png", nullptr, 0, 0, "fit", 3 },
    { "cmd_fitHeight", "Fit image to window height", "2onFit(int)", "cmd_fitHeight.png", nullptr, 0, 0, "fit", 4 },
    { "cmd_fitWH", "Fit image to window width or height", "2onFit(int)", "cmd_fitWH.png", nullptr, 0, 0, "fit", 5 },
    { "cmd_zoomM", "Zoom", nullptr, nullptr, zoomMenu },
    { "cmd_previewM", "Preview", nullptr, nullptr, previewMenu },
    { "cmd_layoutM", "Layout", nullptr, "layout_01.png", savedLayoutsMenu },
    { "cmd_copyClipM", "Copy to clipboard", nullptr, nullptr, copyClipMenu },
    { "cmd_fileOpM", "File operations", nullptr, "cmd_fileOperation.png", fileOpMenu },
    { "cmd_catalogExport", "Export...", "1onCatalogExport()" },
    { "cmd_catalogImport", "Import...", "1onCatalogImport()" },
    { "cmd_catalogM", "Catalog", nullptr, nullptr, catalogMenu },
    { "cmd_quickFilter", "Quick Filter", "1onQuickFilter()", nullptr, nullptr, Qt::CTRL | Qt::Key_F },
    { "cmd_catFocus", "Category Search", "1onCatSearchFocus()", nullptr, nullptr, Qt::Key_F9 },
    { "cmd_switchPanel", "Switch panel", "1onSwitchPanel()", nullptr, nullptr, Qt::Key_F6 },
    { "cmd_pathFocus", "Path focus", "1onPathFocus()", nullptr, nullptr, Qt::CTRL | Qt::Key_L },
    { "cmd_filterAll", "Filter by All", "1onFilterAll()" },
    { "cmd_tagPhoto", "Face tag...", "1onTagPhoto()" },
    { "cmd_capture", "Capture...", "2captureRequested()", "cmd_capture.png" },
    { "cmd_webCapture", "Web capture...", "2webCaptureRequested()" },
    { "cmd_importClipboard", "Paste as image", "2importRequested()", "cmd_importClipboard.png", nullptr, Qt::CTRL | Qt::SHIFT | Qt::Key_V },
    { "cmd_emptyImage", "Empty tab", "2emptyRequested()", "cmd_newTab.png" },
    { "cmd_twainSource", "Select scanner...", "2selectSourceRequested()" },
    { "cmd_twainScan", "Scan", "2scanRequested()", "cmd_scan.png", nullptr, Qt::CTRL | Qt::ALT | Qt::Key_A },
    { "cmd_twainScanInto", "Scan into files...", "2scanIntoRequested()" },
    {}
};

static const MenuItemInfo barFile[] = {
    { "cmd_new" }, menuSeparator,
    { "cmd_openFile" }, { "cmd_open" }, { "cmd_openWith" }, { "cmd_openFilelist" }, { "cmd_recentFiles" },
    menuSeparator,
    { "cmd_export" }, { "cmd_import" }, menuSeparator,
    { "cmd_catalogM" }, menuSeparator,
    { "cmd_print" }, menuSeparator,
    { "cmd_twainSource" }, { "cmd_twainScan" }, { "cmd_twainScanInto" }, menuSeparator,
    { "cmd_quit" },
    {}
};

static const MenuItemInfo barEdit[] = {
    { "cmd_cutFile" }, { "cmd_copyFile" }, { "cmd_copyClipM" }, { "cmd_pasteFile" }, { "cmd_importClipboard" },
    menuSeparator,
    { "cmd_selectAll" }, { "cmd_selectNone" }, { "cmd_invertSelection" }, { "cmd_selectAllImages" },
    { "cmd_selectAllFiles" }, { "cmd_selectTagged" }, menuSeparator,
    { "cmd_copyFileTo" }, { "cmd_moveFileTo" }, { "cmd_deleteFile" }, { "cmd_renameFile" }, { "cmd_newFolder" },
    menuSeparator,
    { "cmd_properties" },
    {}
};

static const MenuItemInfo barView[] = {
    { "cmd_fullscreen" }, { "cmd_viewAs" }, { "cmd_sortBy" }, { "cmd_filterBy" }, { "cmd_layout" }, { "cmd_thumb" },
    { "cmd_previewM" }, menuSeparator,
    { "cmd_showRecursive" }, { "cmd_rebuildThumb" }, { "cmd_refreshThumb" }, { "cmd_stop" }, menuSeparator,
    { "cmd_titleBar" }, { "cmd_tabM" }, { "cmd_useToolbar" }, { "cmd_useSmallToolbar" }, { "cmd_treePane" },
    { "cmd_previewPane" }, { "cmd_useStatusbar" },
    {}
};

static const MenuItemInfo barTools[] = {
    { "cmd_capture" }, { "cmd_webCapture" }, { "cmd_wallpaper" }, menuSeparator,
    { "cmd_search" }, { "cmd_similar" }, { "cmd_compare" }, menuSeparator,
    { "cmd_convert" }, { "cmd_batchRename" }, menuSeparator,
    { "cmd_slideshow" }, menuSeparator,
    { "cmd_webUpload" }, { "cmd_email" }, { "cmd_ftp" }, menuSeparator,
    { "cmd_plugins" }, { "cmd_settings" },
    {}
};

static const MenuItemInfo barCreate[] = {
    { "cmd_listing" }, { "cmd_archive" }, menuSeparator,
    { "cmd_createMulti" }, { "cmd_join" }, { "cmd_split" }, menuSeparator,
    { "cmd_banner" }, { "cmd_contactSheet" }, { "cmd_videoGallery" },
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
    { "Meta&data", metadataMenu },
    { "&Tools", barTools },
    { "C&reate", barCreate },
    { "&Help", barHelp },
    {}
};

static const char *const toolBar[] = {
    "cmd_open", "cmd_fullscreen", "cmd_slideshow", "",
    "cmd_export", "cmd_properties", "",
    "cmd_fileOpM", "cmd_convert", "",
    "cmd_rotate270", "cmd_rotate90", "cmd_losslessM", "",
    "cmd_ratingM", "cmd_labelM", "cmd_category", "",
    "cmd_capture", "cmd_search", "cmd_compare", "",
    "cmd_print", "cmd_twainScan", "",
    "cmd_showRecursive", "",
    "cmd_layoutM", "",
    "cmd_settings", "cmd_about",
    nullptr
};

const CommandSet browserCommands = { "MenuBrowser", commands, menuBar, toolBar };
