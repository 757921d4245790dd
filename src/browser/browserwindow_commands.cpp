// The slots of the command table, one to a line.
#include "browser/browserwindow.h"

#include "browser/browserdocks.h"
#include "browser/browserlayout.h"
#include "browser/browserpreview.h"
#include "browser/commandstate.h"
#include "browser/filecommands.h"
#include "browser/itemcommands.h"
#include "browser/mylittletoolbar.h"
#include "browser/opencommands.h"
#include "browser/selectiontools.h"
#include "browser/viewcommands.h"
#include "core/appsettings.h"
#include "items/maintenance/catalogtransfer.h"
#include "items/model/itemmodel.h"
#include "items/operations/itemprocess.h"
#include "views/filelist/mythumbview.h"
#include "views/info/previewinfo.h"
#include "widgets/commands/mainmenu.h"

// Passed by onSortOrder() where setSort() expects a column. It is the counterpart of
// MyThumbView::StoredOrder, which onSort() passes where an order is expected.
constexpr int storedColumn = -1;

// clang-format off

void BrowserWindow::onOpen() { parts.openCommands->openSelected(); }
void BrowserWindow::onOpenAll() { parts.openCommands->openEachSelected(); }
void BrowserWindow::onOpenFile() { parts.openCommands->chooseFile(); }
void BrowserWindow::onOpenFilelist() { parts.openCommands->chooseFileList(); }
void BrowserWindow::onOpenContainer() { parts.openCommands->openContainer(); }
void BrowserWindow::onOpenExplorer() { parts.openCommands->openInFileManager(); }

// Cut and copy share one method, and true means cut.
void BrowserWindow::onCutFile() { parts.fileCommands->putOnClipboard(true); }
void BrowserWindow::onCopyFile() { parts.fileCommands->putOnClipboard(false); }
void BrowserWindow::onPasteFile() { parts.fileCommands->paste(); }
void BrowserWindow::onCopyImage() { parts.fileCommands->copyImage(); }
// This slot and the next two differ only in the ItemText value, which picks the part of the path
// that is copied.
void BrowserWindow::onCopyFullFilename() { parts.fileCommands->copyTexts(ItemText::FullPath); }
void BrowserWindow::onCopyPathname() { parts.fileCommands->copyTexts(ItemText::Folder); }
void BrowserWindow::onCopyFilename() { parts.fileCommands->copyTexts(ItemText::FileName); }
void BrowserWindow::onCopyFileTo() { parts.fileCommands->copyTo(); }
void BrowserWindow::onMoveFileTo() { parts.fileCommands->moveTo(); }
// The setting is read at each call, so a change to it counts from the next deletion on.
void BrowserWindow::onDeleteFile() { parts.fileCommands->deleteSelectedItems(AppSettings::instance()->useRecycleBin); }
void BrowserWindow::onRename() { parts.fileCommands->renameFocused(); }
// Goes to viewCommands, unlike its neighbours, which use fileCommands.
void BrowserWindow::onNewFolder() { parts.viewCommands->newFolder(); }
void BrowserWindow::onRefresh() { parts.fileCommands->refresh(); }
// Asks the list directly, with no command object in between.
void BrowserWindow::onRebuildThumb() { parts.files->rebuildSelectedThumbnails(); }
void BrowserWindow::onAddToFavorites() { parts.fileCommands->addToFavorites(); }

// The flag tells the plain command from its "AndMove" twin below; the rating itself is set by the
// same method. The colour labels follow the same pattern.
void BrowserWindow::onRating(int rating) { parts.itemCommands->setRating(rating, false); }
void BrowserWindow::onRatingAndMove(int rating) { parts.itemCommands->setRating(rating, true); }
// Has no number to set, so it raises the present rating instead.
void BrowserWindow::onRatingDefault() { parts.files->increaseRating(); }
void BrowserWindow::onColourLabel(int label) { parts.itemCommands->setColorLabel(label, false); }
void BrowserWindow::onColourLabelAndMove(int label) { parts.itemCommands->setColorLabel(label, true); }
// Steps on to the next label, as onRatingDefault() does with ratings.
void BrowserWindow::onLabelDefault() { parts.files->nextColorLabel(); }
// Concerns the category being shown, while the next slot removes them all.
void BrowserWindow::onRemoveCategory() { parts.itemCommands->removeFromShownCategory(); }
void BrowserWindow::onRemoveAllCategory() { parts.files->removeAllCategories(); }
void BrowserWindow::onRotate90() { parts.itemCommands->rotate(90); }
// 270 degrees one way is 360 - 270 = 90 the other way, hence -90.
void BrowserWindow::onRotate270() { parts.itemCommands->rotate(-90); }
void BrowserWindow::onRotate180() { parts.itemCommands->rotate(180); }
// The lossless commands all go through transformLosslessly() and name an ItemProcess operation
// instead of an angle, so a new one needs a value there first.
void BrowserWindow::onLosslessRotate90() { parts.itemCommands->transformLosslessly(ItemProcess::Rotate90); }
void BrowserWindow::onLosslessRotate270() { parts.itemCommands->transformLosslessly(ItemProcess::Rotate270); }
void BrowserWindow::onLosslessRotate180() { parts.itemCommands->transformLosslessly(ItemProcess::Rotate180); }
void BrowserWindow::onLosslessRotateExif() { parts.itemCommands->transformLosslessly(ItemProcess::RotateByExif); }
void BrowserWindow::onLosslessResetExif()
    { parts.itemCommands->transformLosslessly(ItemProcess::ResetExifOrientation); }
void BrowserWindow::onLosslessFlipHorz() { parts.itemCommands->transformLosslessly(ItemProcess::FlipHorizontally); }
void BrowserWindow::onLosslessFlipVert() { parts.itemCommands->transformLosslessly(ItemProcess::FlipVertically); }
// These two count to the left, the library to the right.
void BrowserWindow::onExifThumbRotate90() { parts.itemCommands->rotateExifThumbnail(270); }
// 270 to the left is 360 - 270 = 90 to the right. The slot above turns 90 into 270 in the same
// way, so the two numbers look swapped but must stay so.
void BrowserWindow::onExifThumbRotate270() { parts.itemCommands->rotateExifThumbnail(90); }
void BrowserWindow::onExifThumbRebuild() { parts.itemCommands->rebuildExifThumbnail(); }
void BrowserWindow::onEditIPTC() { parts.tools->editIptc(); }
void BrowserWindow::onChangeTime() { parts.tools->editDates(); }
void BrowserWindow::onEditGPS() { parts.tools->editPosition(); }
void BrowserWindow::onSetComment() { parts.tools->editComment(); }
void BrowserWindow::onTransfer() { parts.tools->transferMetadata(); }
void BrowserWindow::onEditXMP() { parts.tools->editXmp(); }
void BrowserWindow::onClean() { parts.itemCommands->cleanMetadata(); }
// The files are the source here and the catalog is the target; the next slot goes the opposite
// way.
void BrowserWindow::onUpdatesDatabase() { parts.itemCommands->updateCatalogFromFiles(); }
void BrowserWindow::onUpdatesFiles() { parts.itemCommands->updateFilesFromCatalog(); }

// Moves on from the present mode, whereas onViewAs() is told which one to set.
void BrowserWindow::viewas() { parts.viewCommands->nextViewMode(); }
void BrowserWindow::onViewAs(int mode) { parts.viewCommands->setViewMode(mode); }
// Changes the column and leaves the order to what is stored; onSortOrder() does the reverse.
void BrowserWindow::onSort(int column) { parts.files->setSort(column, MyThumbView::StoredOrder); }
// Gives the same result as onSort() with the name column.
void BrowserWindow::onSortDefault() { parts.files->setSort(ItemModel::NameColumn, MyThumbView::StoredOrder); }
void BrowserWindow::onSortOrder(int order) { parts.files->setSort(storedColumn, order); }
// Set on the model and not through the list's setSort(), as it concerns neither column nor order.
void BrowserWindow::onSortNameOrder(int method) { parts.files->model()->setSortNameMethod(method); }
// Also run by the filter button that createMenus() connects.
void BrowserWindow::onFilter() { parts.viewCommands->applyCheckedFilter(); }
void BrowserWindow::onFilterAll() { parts.viewCommands->setFilter(ViewCommands::allFiles); }
void BrowserWindow::onFilterDefault() { parts.viewCommands->setFilter(ViewCommands::customFilter); }
void BrowserWindow::onQuickFilter() { parts.viewCommands->toggleQuickSearchFocus(); }
void BrowserWindow::onThumbSize(int preset) { parts.viewCommands->setThumbSize(preset); }
// Takes the same path as the numbered presets, with customThumbPreset as the number.
void BrowserWindow::onThumbnailSizeDefault() { parts.viewCommands->setThumbSize(customThumbPreset); }
void BrowserWindow::onShowHeader()
{
    // The check mark is read as the wanted state, not flipped. Slots that use isChecked()
    // therefore rely on the command having been checked or unchecked before they run.
    parts.files->setHeaderVisible(menu->isChecked("cmd_showHeader"));
    // Comes second, so that the strip is fitted with the header already shown or hidden.
    parts.layout->fitFilmStrip();
}
void BrowserWindow::onShowHidden() { parts.viewCommands->setShowHidden(menu->isChecked("cmd_showHidden")); }
// Reads no check mark: this and the next slot leave it to viewCommands to flip the present state.
void BrowserWindow::onShowRecursive() { parts.viewCommands->toggleSubfolders(); }
void BrowserWindow::onShowTagBox() { parts.viewCommands->toggleTagBoxes(); }

void BrowserWindow::onLayout(int layout) { parts.layout->choose(layout); }
void BrowserWindow::onLayoutDefault() { parts.layout->choose(1); }
// The number must be a valid BrowserDocks::Dock, as the cast does not check it.
void BrowserWindow::onTree(int which) { parts.docks->toggle(BrowserDocks::Dock(which)); }
// Asks for the opposite of what is visible now, so it also works when panes were closed by other
// means.
void BrowserWindow::onTreeShow() { parts.docks->setSourcePanesVisible(!parts.docks->isSourcePaneVisible()); }
// Shows or hides nothing; it just has the state of the commands worked out anew. onPreviewShow2()
// does the same.
void BrowserWindow::onTreeShow2() { parts.commandState->update(); }
void BrowserWindow::onTreeVerticalTabs() { parts.layout->setVerticalTabs(menu->isChecked("cmd_treeVTabs")); }
void BrowserWindow::onPaneTitle() { parts.layout->setPaneTitlesVisible(menu->isChecked("cmd_showPaneTitle")); }
void BrowserWindow::onThumbShow() { parts.layout->toggleThumbnailsOnly(); }
// Equals onTree() called with the number of the Info dock.
void BrowserWindow::onInfoShow() { parts.docks->toggle(BrowserDocks::Info); }
void BrowserWindow::onInfoUseTabs() { parts.info->setUseTabs(menu->isChecked("cmd_infoUseTabs")); }
// The argument is ignored, because showCheckedTabs() goes by the check marks and not by the one
// that changed.
void BrowserWindow::onTabInfoVisible(int) { parts.preview->showCheckedTabs(); }
void BrowserWindow::onPreviewShow() { parts.preview->setPanelVisible(menu->isChecked("cmd_showPreview")); }
void BrowserWindow::onPreviewShow2() { parts.commandState->update(); }
void BrowserWindow::onPreviewAsTab() { parts.preview->toggleAttached(); }
void BrowserWindow::onSmallToolbar() { parts.layout->setListToolBarVisible(menu->isChecked("cmd_useSmallToolbar")); }
// Uses the window's own setter, which also keeps the flag that closeEvent() saves. The same holds
// for the status bar below.
void BrowserWindow::onToolbar() { setToolBarsVisible(menu->isChecked("cmd_useToolbar")); }
void BrowserWindow::onStatusbar() { setStatusBarVisible(menu->isChecked("cmd_useStatusbar")); }
void BrowserWindow::onCatSearchFocus() { parts.docks->toggleCategorySearchFocus(); }
void BrowserWindow::onSwitchPanel() { parts.docks->focusNextPanel(); }
void BrowserWindow::onPathFocus()
{
    parts.toolBar->pathCombo->setFocus(Qt::OtherFocusReason);
    // With the whole path selected, typing replaces it. The combo box has to stay editable, since
    // Qt gives it no line edit otherwise.
    parts.toolBar->pathCombo->lineEdit()->selectAll();
}

void BrowserWindow::onArchive() { parts.tools->packIntoArchive(); }
// A free function that is given this window, while the import below goes through the tools.
void BrowserWindow::onCatalogExport() { runCatalogExport(this); }
void BrowserWindow::onCatalogImport() { parts.tools->importCatalog(); }
void BrowserWindow::onConvert() { parts.tools->convertInBatch(); }
void BrowserWindow::onConvertInto(int format) { parts.tools->convertInto(format); }
// Takes the map service from the settings; the next two slots name a fixed one and ignore that
// setting.
void BrowserWindow::onGeoHack() { parts.tools->showOnMap(AppSettings::instance()->mapService); }
void BrowserWindow::onGoogleMap() { parts.tools->showOnMap("googlemap"); }
void BrowserWindow::onOpenStreet() { parts.tools->showOnMap("openstreet"); }
void BrowserWindow::onGoogleEarthApp() { parts.tools->exportKml(); }
void BrowserWindow::onProperties() { parts.tools->showProperties(); }
void BrowserWindow::onSendEmail() { parts.tools->sendByEmail(); }
// sender() is known only while a signal is being delivered to this slot. On a direct call, or from
// a sender that is no QAction, runButton() receives null.
void BrowserWindow::onUserAction() { parts.tools->runButton(qobject_cast<QAction *>(sender())); }

void BrowserWindow::onBanner() { parts.tools->addBanner(); }
// Sits among the tools but belongs to fileCommands, as onRename() does.
void BrowserWindow::onBatchRename() { parts.fileCommands->batchRename(); }
void BrowserWindow::onCompare() { parts.tools->compare(); }
void BrowserWindow::onContactSheet() { parts.tools->makeContactSheet(); }
void BrowserWindow::onExport() { parts.tools->exportPicture(); }
void BrowserWindow::onFileListing() { parts.tools->listFiles(); }
void BrowserWindow::onFTP() { parts.tools->sendByFtp(); }
void BrowserWindow::onImport() { parts.tools->importFiles(); }
void BrowserWindow::onMultiPage() { parts.tools->makeMultiPageFile(); }
void BrowserWindow::onPrint() { parts.tools->printPictures(); }
void BrowserWindow::onSearch() { parts.tools->searchFiles(); }
void BrowserWindow::onSimilar() { parts.tools->findSimilarFiles(); }
void BrowserWindow::onSlideshow() { parts.tools->makeSlideshow(); }
void BrowserWindow::onSplit() { parts.tools->splitPictures(); }
// Joins pictures, the counterpart of onSplit() above.
void BrowserWindow::onStrip() { parts.tools->joinPictures(); }
void BrowserWindow::onTagPhoto() { parts.tools->nameFaces(); }
void BrowserWindow::onVideoGallery() { parts.tools->makeVideoGalleries(); }
void BrowserWindow::onWallpaper() { parts.tools->setWallpaper(); }
void BrowserWindow::onWebUpload() { parts.tools->uploadToWeb(); }
