/*
 * Builds and runs the context menus for the browser's file list, preview and folder tree. List and
 * preview menus come from command names kept by ContextMenuManager, with the command state
 * refreshed just before; the folder menu is put together here, since its entries act on the
 * clicked folder and not on the selection. Shift on the list or the tree can lead to the desktop's
 * menu instead. The browser's own menus run in a nested event loop and are deleted when it
 * returns.
 */
#include "browser/browsercontextmenus.h"

#include "browser/browserwindow.h"
#include "browser/commandstate.h"
#include "browser/filecommands.h"
#include "browser/selectiontools.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "platform/clipboard.h"
#include "platform/lastslash.h"
#include "platform/shell.h"
#include "tools/slideshow/dlgslideshow.h"
#include "views/filelist/mythumbview.h"
#include "views/files/dlgfile.h"
#include "views/files/myfiledialog.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/mydirmodel.h"
#include "views/folders/myfolderview.h"
#include "views/info/previewinfo.h"
#include "views/picture/mybitmapview.h"
#include "widgets/commands/contextmenumanager.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/diskanswer.h"
#include "widgets/themedmenu.h"

#include <QDesktopServices>

// Only Shift alone counts; together with Ctrl or Alt the comparison fails and the browser's own
// menu opens.
static bool wantsDesktopMenu()
{
    return QApplication::keyboardModifiers() == Qt::ShiftModifier;
}

// exec() runs an event loop in which the menu's parent may be destroyed along with the menu. The
// QPointer is then null, and deleting null does nothing.
static void execAndDelete(QPointer<QMenu> menu, const QPoint &globalPosition)
{
    menu->exec(globalPosition);
    delete menu;
}

// The parts are kept as a reference, so the struct must outlive this object.
BrowserContextMenus::BrowserContextMenus(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
    connect(parts.files, &MyThumbView::contextMenuRequested, this, &BrowserContextMenus::onThumbContextMenu);
    connect(parts.info->bitmapView(), &MyBitmapView::contextMenuRequested, this,
        &BrowserContextMenus::onPreviewContextMenu);
    connect(parts.folders, &MyFolderView::contextMenu, this, &BrowserContextMenus::onFolderContextMenu);
}

void BrowserContextMenus::showCommands(const QStringList &names, const QPoint &globalPosition)
{
    parts.commandState->update();
    parts.commandState->updateAfterLoaded();
    execAndDelete(parts.menu->createMenu(names), globalPosition);
}

// The desktop's menu looks into the files for the programs that open them.
static void showDesktopMenu(const QStringList &paths, const QPoint &globalPosition, QWidget *window)
{
    // The first path stands for all, so the list must not be empty; the callers check for a
    // selection or a path before.
    if (askForFacts(paths.first()))
        platform::showDesktopMenu(paths, globalPosition, window);
}

void BrowserContextMenus::onThumbContextMenu(const QPoint &position)
{
    const QPoint globalPosition = parts.files->currentView()->viewport()->mapToGlobal(position);
    const ItemModel *model = parts.files->model();
    const SelectionSource source(parts.files->selectionModel());
    // Without selected files, or inside an archive, Shift is ignored and the browser's own menu
    // follows.
    if (wantsDesktopMenu() && source.hasSelectedFiles(true) && model->mode() != ItemModel::ArchiveMode) {
        const QStringList paths = source.filePaths(SelectionSource::Selected | SelectionSource::WithFolders);
        return showDesktopMenu(paths, globalPosition, parts.window);
    }

    QStringList names = ContextMenuManager::instance()->actionNames(ContextMenuManager::BrowserThumbnailMenu);
    // An empty request loses both removal commands, an album only cmd_removeAllCat, and other
    // kinds keep both.
    const int request = model->catalogRequest().kind;
    if (request == CatalogRequest::Empty)
        names.removeAll("cmd_removeCat");
    if (request == CatalogRequest::Empty || request == CatalogRequest::Album)
        names.removeAll("cmd_removeAllCat");
    const ItemData *item = parts.files->singleSelectedItem();
    // The command stays only for a single selected folder that isn't the parent entry.
    if (!item || !item->isDir() || item->isParentEntry())
        names.removeAll("cmd_addFavorite");
    showCommands(names, globalPosition);
}

void BrowserContextMenus::onPreviewContextMenu(const QPoint &globalPosition)
{
    // The position is already global here, unlike that of the list, and the names are used
    // unfiltered.
    showCommands(ContextMenuManager::instance()->actionNames(ContextMenuManager::BrowserPreviewMenu), globalPosition);
}

void BrowserContextMenus::onFolderContextMenu(const QPoint &globalPosition, const QModelIndex &index)
{
    const QString path = parts.folders->dirModel()->pathname(index);
    if (wantsDesktopMenu() && !path.isEmpty())
        return showDesktopMenu({ path }, globalPosition, parts.folders);

    auto *menu = new ThemedMenu(parts.folders); // which may be a window of their own
    addEditEntries(menu, index);
    menu->addSeparator();
    addBrowseEntries(menu, path);
    execAndDelete(menu, globalPosition);
}

// The index is persistent and the lambdas copy it, so it still points to the same folder if rows
// come or go while the menu is open. What is enabled is decided once, when the menu is built.
void BrowserContextMenus::addEditEntries(QMenu *menu, const QPersistentModelIndex &folder)
{
    const MyDirModel *tree = parts.folders->dirModel();
    const QString path = tree->pathname(folder);
    const auto add = [&](const char *text, bool enabled, const std::function<void()> &command) {
        menu->addAction(QCoreApplication::translate("MenuBrowser", text), this, command)->setEnabled(enabled);
    };
    const bool onDisk = tree->isFileSystem(folder);
    const bool movable = tree->canMove(folder);

    add("New Folder", onDisk, [=] { parts.folders->newFolderAt(folder); });
    menu->addSeparator();
    // The last argument tells a cut from a copy. cleanPath() removes a trailing slash, so
    // "/photos/trip/" becomes "/photos/trip".
    add("Cut", movable, [=] { platform::setClipboardFiles({ QDir::cleanPath(path) }, true); });
    add("Copy", movable, [=] { platform::setClipboardFiles({ QDir::cleanPath(path) }, false); });
    add("Paste", onDisk, [=] { parts.fileCommands->pasteFiles(path); });
    menu->addSeparator();
    add("Delete", tree->canDelete(folder), [=] { parts.folders->deleteFolder(folder); });
    add("Rename", tree->canRename(folder), [=] { parts.folders->edit(folder); });
    menu->addSeparator();
    add("Copy to...", movable, [=] { transferFolder(path, false); });
    add("Move to...", movable, [=] { transferFolder(path, true); });
}

// An empty path disables every entry added here, as the commands would have no folder to work on.
void BrowserContextMenus::addBrowseEntries(QMenu *menu, const QString &path)
{
    const auto add = [&](const QString &text, const std::function<void()> &command) {
        QAction *entry = menu->addAction(text, this, command);
        entry->setEnabled(!path.isEmpty());
        return entry;
    };
    add(BrowserWindow::tr("Show files in subfolders"), [=] {
        parts.files->setPathname(path);
        parts.files->setRecursive(ItemModel::SubfoldersMode);
    });
    add(BrowserWindow::tr("Search..."), [=] { parts.tools->searchFiles(QString(), path); });
    add(BrowserWindow::tr("Add to favorites..."), [=] { promptAddFavorite(parts.window, path); });
    menu->addSeparator();
    add(BrowserWindow::tr("Start slideshow"),
        [=] { DlgSlideshow::execForFolder(parts.window, platform::withLastSlash(path)); });
    add(BrowserWindow::tr("Open in file manager"), [=] { QDesktopServices::openUrl(QUrl::fromLocalFile(path)); });
    add(BrowserWindow::tr("Properties"), [=] {
        // As with the desktop's menu, the question comes first, and a refusal opens nothing.
        if (askForFacts(path))
            platform::showProperties({ path }, parts.window);
    });
}

void BrowserContextMenus::transferFolder(const QString &path, bool move)
{
    // An empty answer means that no folder was chosen, and nothing is transferred.
    const QString destination = DlgFile::getFolder(parts.window, !move, parts.files->pathname());
    if (destination.isEmpty())
        return;
    const ItemSelection folder = ItemSelection::fromPaths({ QDir::cleanPath(path) });
    MyFileDialog transfer(parts.window);
    if (move) {
        // The tree stops watching the folder before it is moved away; a copy leaves the source in
        // place and needs no such step.
        parts.folders->dirModel()->removeWatchFolder(path);
        transfer.moveFiles(folder, destination);
    } else {
        transfer.copyFiles(folder, destination);
    }
}
