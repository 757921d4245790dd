// What a MyThumbView lists, and the ways from there.
#include "views/filelist/mythumbview.h"

#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "core/policies.h"
#include "disk/archive/archivereader.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "platform/lastslash.h"
#include "platform/trace.h"
#include "views/filelist/mythumbtreeview.h"
#include "widgets/cursorscope.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QCoreApplication>
#include <QScopedValueRollback>

// Decides which folder, list or filter result the model shows. Most ways to a folder end in
// setPathname(), which checks the path before the model opens it. onFolderChanged() enters the new
// place in the history, and goToHistoryItem() leads back to such entries. On the way up or through
// the history, the folder just left is made current if the new list contains it.
static const char taggedFilesTitle[] = ":tag";

QString MyThumbView::pathname() const
{
    return files->pathname();
}

void MyThumbView::setPathname(const QString &pathname, bool from_archive)
{
    if (pathname.isEmpty() || !isDriveAllowed(pathname))
        return;
    const bool inArchive(ArchivedFile::fromPath(pathname));
    // A place inside an archive is no file of its own, so the disk isn't asked about it. A missing
    // answer counts as a path that doesn't exist, and the view stays where it is.
    const platform::FileFacts target
        = inArchive ? platform::FileFacts() : askForFacts(pathname).value_or(platform::FileFacts());
    // Folders are compared and opened with a final slash: "/photos" becomes "/photos/" and so
    // equals the folder that is already open. For folders in an archive the caller has to say so,
    // as there are no facts to tell.
    const bool lacksSlash = !pathname.endsWith('/') && (from_archive || target.isDir);
    const QString path = lacksSlash ? pathname + '/' : pathname;
    // The model would give up its folder for a mistyped path, and with it watching, drops and new folders.
    if (path == files->pathname() || !(inArchive || target.exists))
        return;

    platform::trace("setPathname <%s>\n", path.toLatin1().constData());
    if (!files->openFolder(path))
        return;
    if (MyThumbSettings::instance()->selectOnEnterFolder)
        selection->selectFirstFile();
    statusTimer.start();
    // Reports the state of the new selection later, since resetting the model has reported an
    // empty one.
    QTimer::singleShot(500, this, &MyThumbView::emitSelectionChanged);
}

void MyThumbView::selectFilename(const QString &filename)
{
    if (const int row = files->findRow(filename); row >= 0) {
        selection->setCurrentIndex(files->index(row), QItemSelectionModel::ClearAndSelect);
        sinceChoice.start(); // also when it was selected all the time
    }
}

void MyThumbView::setFilename(const QString &filename, bool open_folder)
{
    // For "/photos/a.jpg" this is 8, and the first 8 characters are the folder "/photos/". A path
    // that ends with a slash has no name, and nothing is selected after opening it.
    const int nameStart = filename.lastIndexOf('/') + 1;
    if (open_folder || files->findRow(filename) < 0) {
        // The path is the same with and without subfolders, so setPathname() would return at once.
        // Reopening leaves just the folder itself.
        if (open_folder && files->mode() == ItemModel::SubfoldersMode && filename.left(nameStart) == pathname())
            setRecursive(ItemModel::FolderMode);
        else
            setPathname(filename.left(nameStart));
        if (nameStart == filename.size())
            return;
    }
    if (files->findRow(filename) < 0) {
        // The file may be hidden by the filter. Its kind is added to the kinds shown already; if
        // it still isn't listed, selectFilename() does nothing.
        const bool video = FileTypeManager::instance()->is(filename, FileTypeManager::Video);
        const quint32 wanted = video ? ItemData::ShowVideo : ItemData::ShowImages;
        if (!(files->filterFlags() & wanted))
            files->setFilterFlags(files->filterFlags() | wanted);
    }
    selectFilename(filename);
}

void MyThumbView::makeCurrentAfterNavigation(int row)
{
    // While this is set, onSelectionChanged() doesn't prompt the list to look for missing
    // thumbnails.
    const QScopedValueRollback<bool> guard(navigating, true);
    if (row >= 0)
        selection->setCurrentRow(row);
}

void MyThumbView::openAndSelectPrevious(const QString &path)
{
    // Has to be read before the folder changes. From "/photos/2020/" up to "/photos/", it is
    // "/photos/2020", the path of an item in the new list. If it isn't there, the row is -1 and
    // nothing becomes current.
    const QString previous = platform::withoutLastSlash(pathname());
    setPathname(path);
    makeCurrentAfterNavigation(files->indexOfFilePath(previous).row());
}

void MyThumbView::upFolder()
{
    // Within an archive the model itself goes up and answers the row to make current.
    if (files->mode() == ItemModel::ArchiveMode) {
        makeCurrentAfterNavigation(files->upFolder());
        return;
    }
    const QString folder = platform::withoutLastSlash(pathname());
    openAndSelectPrevious(folderOfPath(folder));
}

// True for a file that is the window's to open.
bool MyThumbView::activateItem(const QModelIndex &index)
{
    const ItemData *item = ItemModel::itemOf(index);
    if (!item)
        return false;
    platform::trace("## onItemPressed\n");
    if (item->isParentEntry()) {
        upFolder();
    } else if (item->isDir()) {
        // In archive mode this tells setPathname() to add the slash. The item must not be used
        // afterwards, as the model may have replaced its list.
        setPathname(item->canonicalFilePath(), files->mode() == ItemModel::ArchiveMode);
        const ItemData *first = files->itemAt(0);
        // Gives the keyboard a place to start from when entering the folder has made nothing
        // current.
        if (first && first->isParentEntry() && selection->currentRow() < 0)
            makeCurrentAfterNavigation(0);
    } else if (item->isArchive() && !item->isArchiveEntry() && isArchiveSupportAvailable()) {
        setPathname(item->filePath());
    } else {
        return true;
    }
    return false;
}

void MyThumbView::onItemDoubleClicked(const QModelIndex &index)
{
    // Columns of the details view with a delegate of their own don't open the file on a double
    // click.
    if (currentView() == details && details->itemDelegateForColumn(index.column()))
        return;
    const int row = index.row();
    if (activateItem(index))
        emit itemDoubleClicked(row);
}

void MyThumbView::onFolderChanged(const QString &path)
{
    // Lists that are no folder have titles such as ":tag", which can't be opened as a path.
    if (path.startsWith(':'))
        history.addEmpty();
    else
        history.addPathname(path);
    emit historyChanged(history.canGoBack(), history.canGoForward());
    statusTimer.start();
}

void MyThumbView::historyPrev()
{
    goToHistoryItem(history.previous());
}

void MyThumbView::historyNext()
{
    goToHistoryItem(history.next());
}

void MyThumbView::goToHistoryItem(const QSharedPointer<HistoryItem> &entry)
{
    // Without an entry both casts give null, and just the state of the history buttons is sent.
    // The filter is passed as a copy, because setFilter() writes to the history while it still
    // uses the string.
    if (const auto *search = qobject_cast<HistorySearch *>(entry.data())) {
        setFilter(QString(search->filter));
    } else if (const auto *folder = qobject_cast<HistoryPathname *>(entry.data())) {
        const auto target = askForFacts(folder->pathname);
        // Without an answer from the disk nothing is claimed about the folder.
        if (target && !target->exists) {
            const char context[] = "BrowserWindow";
            showNotice(this, QCoreApplication::translate(context, "Error"),
                QCoreApplication::translate(context, "This folder doesn't exist!"));
        }
        openAndSelectPrevious(folder->pathname);
        // Cleared in the model directly, since setFilter() would write to the history.
        if (!files->textFilter().isEmpty())
            files->setTextFilter({});
    }
    emit historyChanged(history.canGoBack(), history.canGoForward());
}

void MyThumbView::refresh()
{
    const CursorScope cursor(Qt::WaitCursor);
    {
        // Set just while the folder is checked, so that onItemsAdded() leaves an existing
        // selection alone.
        const QScopedValueRollback<bool> kept(refreshing, true);
        files->checkContentOfCurrent();
    }
    setSort(-1, currentSortOrder());
}

void MyThumbView::setRecursive(int mode)
{
    files->reopen(mode == ItemModel::SubfoldersMode);
}

int MyThumbView::filterType() const
{
    return files->filterTypeOfFlags();
}

void MyThumbView::setFilterFlags(int type, int custom)
{
    MyThumbSettings::instance()->view.filter = type;
    files->setFilter(type, custom);
}

void MyThumbView::setFilter(const QString &string)
{
    // When the filter is cleared, what was selected under it is selected again in the full list.
    // The paths have to be taken before the model changes its rows.
    const QStringList selected = string.isEmpty() ? selectedItemPaths() : QStringList();
    history.setSearchFilter(string, MyThumbSettings::instance()->searchFlags);
    emit historyChanged(history.canGoBack(), history.canGoForward());
    files->setTextFilter(string);
    selection->selectFiles(selected);
}

void MyThumbView::showFileList(const QStringList &paths, const QString &title)
{
    files->setFileList(paths, title);
}

void MyThumbView::showCatalogRequest(const CatalogRequest &request)
{
    files->setCatalogRequest(request, ":catalog");
}

void MyThumbView::showTagFiles()
{
    // Called again while the tagged files are shown, this goes back to the place before.
    if (pathname() == taggedFilesTitle) {
        historyPrev();
        return;
    }
    CatalogRequest request;
    request.kind = CatalogRequest::TaggedFiles;
    files->setCatalogRequest(request, taggedFilesTitle);
}
