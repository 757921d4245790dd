/*
 * Runs the browser's tools on what is selected in the file list, mostly in dialogs that are
 * children of the browser window. Most commands get their files through committedSelection(),
 * which first has the info panel check its changes, or through subject(), which adds the current
 * file and the page shown in the preview. The metadata editors, the banner and the convert dialog
 * run inside editFiles(), which halts the loading of the list, restarts it afterwards and
 * refreshes the list if a change is reported.
 */
#include "browser/selectiontools.h"

#include "browser/browserdocks.h"
#include "browser/browserwindow.h"
#include "core/appsettings.h"
#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "core/pathparts.h"
#include "disk/sidefiles/shots.h"
#include "items/maintenance/catalogtransfer.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/subject.h"
#include "items/operations/iptcjob.h"
#include "items/operations/itemprocess.h"
#include "platform/shell.h"
#include "tools/convert/window/convertdialog.h"
#include "tools/convert/window/dlgconvert.h"
#include "tools/create/dlgbanner.h"
#include "tools/create/dlgcontactsheet.h"
#include "tools/create/dlgcreatemulti.h"
#include "tools/create/dlgsplit.h"
#include "tools/create/dlgstrip.h"
#include "tools/create/dlgvideogallery.h"
#include "tools/create/dlgwallpaper.h"
#include "tools/metadata/files/dlgcomment.h"
#include "tools/metadata/files/dlgeditgps.h"
#include "tools/metadata/files/dlgtimestamp.h"
#include "tools/metadata/files/dlgtransfer.h"
#include "tools/metadata/iptc/dlgiptc.h"
#include "tools/metadata/xmp/dlgeditxmp.h"
#include "tools/metadata/xmp/xmpjob.h"
#include "tools/print/dlgprint.h"
#include "tools/search/faces/dlgtagphoto.h"
#include "tools/search/similar/dlgsimilar.h"
#include "tools/search/window/dlgsearch.h"
#include "tools/share/dlgemail.h"
#include "tools/share/dlgftp.h"
#include "tools/share/dlgupload.h"
#include "tools/slideshow/dlgslideshow.h"
#include "tools/transfer/dlgexport.h"
#include "tools/transfer/dlgfilelisting.h"
#include "tools/transfer/dlgimport.h"
#include "views/filelist/mythumbview.h"
#include "views/files/dlgarchive.h"
#include "views/files/useraction.h"
#include "views/folders/myfolderview.h"
#include "views/info/maplinks.h"
#include "views/info/previewinfo.h"
#include "views/picture/myview.h"
#include "widgets/diskanswer.h"

// Without the backups of earlier changes: a slideshow would have each photo twice.
static const int photos = SelectionSource::Selected | SelectionSource::ToChange;
static const int photosAndFolders = photos | SelectionSource::WithFolders;

// Works on its own copy, from which takeFilmsOfPictures removes the films that belong to pictures;
// the caller's list stays as it was.
static QStringList withoutFilms(QStringList files)
{
    takeFilmsOfPictures(&files);
    return files;
}

// takeFilmsOfPictures works on paths, so the films it takes out are looked up among the sources
// afterwards. The remaining sources keep their order and what they hold besides the path. If
// a.jpg, a.mov and b.jpg come in and a.mov is taken as a film, a.jpg and b.jpg are left.
static PictureSources withoutFilms(PictureSources pictures)
{
    QStringList paths;
    for (const PictureSource &picture : qAsConst(pictures))
        paths.append(picture.path);
    const QStringList taken = takeFilmsOfPictures(&paths);
    const QSet<QString> films(taken.begin(), taken.end());
    const auto isFilm = [&](const PictureSource &picture) { return films.contains(picture.path); };
    pictures.erase(std::remove_if(pictures.begin(), pictures.end(), isFilm), pictures.end());
    return pictures;
}

SelectionTools::SelectionTools(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
}

// Commands take the selection from here and not straight from the selection model, because the
// info panel has to deal with its changes before a tool gets the files. convertInto() and
// importCatalog(), which don't come through here, call checkChanges() themselves.
SelectionSource SelectionTools::committedSelection() const
{
    parts.info->checkChanges();
    return SelectionSource(parts.files->selectionModel());
}

// The page counts only while the preview shows the current file: if shownPage() is 2 and the
// preview has the current file, the subject gets 2; if it has another file, or there is no
// preview, -1. Without a current item the path is empty.
Subject SelectionTools::subject(int flags) const
{
    const ItemSelection files = committedSelection().selectionAsk(flags);
    const ItemData *item = parts.files->selectionModel()->currentItem();
    const QString current = item ? item->filePath() : QString();
    const MyView *preview = parts.info->view();
    return Subject(files, current, preview && preview->fileName() == current ? preview->shownPage() : -1);
}

void SelectionTools::packIntoArchive()
{
    // While a dialog runs, its event loop can also see the browser window go, which deletes the
    // dialog as its child. The QPointer is then null and the delete below does nothing. The other
    // dialogs held by a QPointer here work the same way.
    QPointer<DlgArchive> dialog = new DlgArchive(parts.window);
    dialog->exec(committedSelection());
    delete dialog;
}

void SelectionTools::convertInto(int format)
{
    parts.info->checkChanges();
    ItemProcess::convertIntoOfView(parts.window, parts.files, format);
}

void SelectionTools::convertInBatch()
{
    // Shift asks for the tab just this once; with allInTab set it makes no difference. The tab
    // bypasses editFiles(), so the list isn't halted for it.
    const bool inTab = AppSettings::instance()->allInTab || (QGuiApplication::keyboardModifiers() & Qt::ShiftModifier);
    if (inTab)
        emit parts.window->openConvertTab(committedSelection().persistentSelection(photosAndFolders));
    else
        runConvertDialog();
}

void SelectionTools::compare()
{
    emit parts.window->openCompareTab(
        committedSelection().filePaths(SelectionSource::Selected | SelectionSource::WithoutSidecars));
}

void SelectionTools::runConvertDialog(const QString &scriptPath)
{
    editFiles([&](const SelectionSource &source) {
        const QPointer<ConvertDialog> dialog = new ConvertDialog(parts.window);
        // Queued, so that the browser changes its folder from the event loop and not in the middle
        // of the converter's signal.
        connect(
            dialog->converter(), &DlgConvert::browseRequested, parts.window,
            [window = parts.window](const QString &folder) { window->setFilename(folder); }, Qt::QueuedConnection);
        execConvertDialog(dialog, source.openWithFiles(photosAndFolders), scriptPath);
        delete dialog;
        // The dialog's outcome isn't looked at, so the list is refreshed each time the dialog
        // closes.
        return true;
    });
}

void SelectionTools::sendByEmail()
{
    QPointer<DlgEmail> dialog = new DlgEmail(parts.window);
    const int files = SelectionSource::Selected | SelectionSource::WithoutBackups;
    dialog->execAndSend(subject(files).pictures(), QString(), true);
    delete dialog;
}

void SelectionTools::sendByFtp()
{
    DlgFtp::execForFiles(parts.window, subject(SelectionSource::Selected).pictures());
}

void SelectionTools::uploadToWeb()
{
    const PictureSource picture = subject(SelectionSource::Selected).picture();
    if (picture.path.isEmpty())
        return;
    const QPointer<DlgUpload> dialog = new DlgUpload(parts.window);
    dialog->execFor(picture);
    delete dialog;
}

void SelectionTools::showProperties()
{
    const QStringList paths = committedSelection().filePaths(SelectionSource::Selected | SelectionSource::WithFolders);
    // The order of the tests matters, as first() needs a list that isn't empty. Only the first
    // path is asked about, though all of them are passed on.
    if (!paths.isEmpty() && askForFacts(paths.first()))
        platform::showProperties(paths, parts.window);
}

void SelectionTools::showOnMap(const QString &service)
{
    const QList<ItemData *> items = committedSelection().items(photos);
    if (items.size() == 1)
        openMapLink(items.first(), service);
}

void SelectionTools::exportKml()
{
    exportToGoogleEarth(committedSelection().items(SelectionSource::Selected));
}

void SelectionTools::importCatalog()
{
    parts.info->checkChanges();
    runCatalogImport(parts.window);
    parts.docks->operationIsDone();
}

// The extension of the first string decides: "sepia.lbs" opens the convert dialog with that
// script, "credit.iptc" applies the template to the selection, and what matches none of the
// extensions goes to runUserAction() with the second string and the shown folder. value() gives an
// empty string where the data have fewer.
void SelectionTools::runButton(const QAction *button)
{
    const QStringList data = button ? button->data().toStringList() : QStringList();
    const QString target = data.value(0);
    if (hasExtension(target, { "lxmp", "xmp" })) {
        editFiles(
            [&](const SelectionSource &files) { return applyXmpTemplateToSelection(parts.window, files, target); });
    } else if (hasExtension(target, { "iptc" })) {
        editFiles(
            [&](const SelectionSource &files) { return applyIptcTemplateToSelection(parts.window, files, target); });
    } else if (hasExtension(target, { "lbs" })) {
        runConvertDialog(target);
    } else {
        runUserAction(parts.window, target, committedSelection().openWithFiles(SelectionSource::Selected),
            parts.files->pathname(), data.value(1));
    }
}

// The selection is committed before the loading stops, and `edit` gets that same source. As `edit`
// may run a dialog with its own event loop, the model and this object can be gone when it returns;
// the QPointers tell, and keep the steps after it from touching deleted objects.
void SelectionTools::editFiles(const std::function<bool(const SelectionSource &)> &edit)
{
    const SelectionSource source = committedSelection();
    const QPointer<ItemModel> model = source.model();
    const QPointer<SelectionTools> alive = this;
    model->stopLoading(true);
    const bool written = edit(source);
    // Done even if nothing was written, or the halted list would stay incomplete.
    if (model)
        model->restartLoading();
    // Without a change there is nothing to refresh, and without this object `parts` can't be
    // reached.
    if (!alive || !written)
        return;
    parts.docks->operationIsDone();
    parts.files->refresh(); // the folder was not watched
}

// Editor needs a constructor that takes the parent and an execForSelection() that returns whether
// something was written; editFiles() acts on that answer.
template <class Editor>
static bool runEditor(QWidget *parent, const SelectionSource &files)
{
    QPointer<Editor> dialog = new Editor(parent);
    const bool written = dialog->execForSelection(files);
    delete dialog;
    return written;
}

void SelectionTools::editIptc()
{
    editFiles([this](const SelectionSource &files) { return runEditor<DlgIptc>(parts.window, files); });
}

void SelectionTools::editXmp()
{
    editFiles([this](const SelectionSource &files) { return runEditor<DlgEditXMP>(parts.window, files); });
}

void SelectionTools::editPosition()
{
    editFiles([this](const SelectionSource &files) { return runEditor<DlgEditGps>(parts.window, files); });
}

void SelectionTools::editDates()
{
    editFiles([this](const SelectionSource &files) { return runEditor<DlgTimestamp>(parts.window, files); });
}

void SelectionTools::editComment()
{
    editFiles([this](const SelectionSource &files) { return runEditor<DlgComment>(parts.window, files); });
}

void SelectionTools::transferMetadata()
{
    editFiles([this](const SelectionSource &files) { return runEditor<DlgTransfer>(parts.window, files); });
}

void SelectionTools::addBanner()
{
    editFiles([this](const SelectionSource &) {
        const QPointer<DlgBanner> dialog = new DlgBanner(parts.window);
        const bool written = runBannerDialog(dialog, subject(SelectionSource::Selected).pictures());
        delete dialog;
        // The preview still holds the picture without the banner.
        if (written)
            parts.info->reload();
        return written;
    });
}

void SelectionTools::makeContactSheet()
{
    const QPointer<DlgContactSheet> dialog = new DlgContactSheet(parts.window);
    connect(dialog, &DlgContactSheet::openBrowserRequested, parts.window, &BrowserWindow::setFilename,
        Qt::QueuedConnection);
    runContactSheetDialog(dialog, withoutFilms(subject(photos).pictures()));
    delete dialog;
}

void SelectionTools::makeMultiPageFile()
{
    const QPointer<DlgCreateMulti> dialog = new DlgCreateMulti(parts.window);
    connect(
        dialog, &DlgCreateMulti::openBrowserRequested, parts.window, &BrowserWindow::setFilename, Qt::QueuedConnection);
    dialog->runCreateMultiDialog(withoutFilms(committedSelection().openWithFiles(photos)));
    delete dialog;
}

void SelectionTools::splitPictures()
{
    const QPointer<DlgSplit> dialog = new DlgSplit(parts.window);
    dialog->runSplitDialog(withoutFilms(subject(photos).pictures()));
    delete dialog;
}

void SelectionTools::joinPictures()
{
    const QPointer<DlgStrip> dialog = new DlgStrip(parts.window);
    const Bitmap joined = runStripDialog(dialog, withoutFilms(subject(photos).pictures()));
    delete dialog;
    if (!joined.isNull())
        emit parts.window->openNewTab(nextStripName(), joined);
}

void SelectionTools::setWallpaper()
{
    const QPointer<DlgWallpaper> dialog = new DlgWallpaper(parts.window);
    dialog->runForPicture(subject(SelectionSource::Selected).picture());
    delete dialog;
}

void SelectionTools::printPictures()
{
    DlgPrint::execForFiles(parts.window, withoutFilms(committedSelection().openWithFiles(photos)));
}

void SelectionTools::importFiles()
{
    const QPointer<DlgImport> dialog = new DlgImport(parts.window);
    dialog->execImport();
    delete dialog;
}

void SelectionTools::exportPicture()
{
    const PictureSource picture = subject(photos).picture();
    if (picture.path.isEmpty())
        return;
    const QPointer<DlgExport> dialog = new DlgExport(parts.window);
    dialog->init(picture);
    delete dialog;
}

void SelectionTools::makeSlideshow()
{
    (new DlgSlideshow(parts.window))->execForFiles(committedSelection().openWithFiles(photos));
}

void SelectionTools::makeVideoGalleries()
{
    const QPointer<DlgVideoGallery> dialog = new DlgVideoGallery(parts.window);
    connect(dialog, &DlgVideoGallery::imageCreated, parts.window,
        qOverload<const QString &, const Bitmap &>(&BrowserWindow::openNewTab));
    const QStringList files = committedSelection().openWithFiles(SelectionSource::Selected);
    QStringList films;
    for (const QString &file : files) {
        if (FileTypeManager::instance()->is(file, FileTypeManager::Video))
            films += file;
    }
    // Films take precedence: of a.mp4 and b.jpg only a.mp4 goes on. Without a film the dialog gets
    // the selection as it is.
    dialog->run(films.isEmpty() ? files : films);
    delete dialog;
}

void SelectionTools::listFiles()
{
    editFiles([this](const SelectionSource &files) {
        const QPointer<DlgFileListing> dialog = new DlgFileListing(parts.window);
        dialog->execFor(files);
        delete dialog;
        // Counts as nothing written, so editFiles() restarts the loading but skips the refresh.
        return false;
    });
}

void SelectionTools::nameFaces()
{
    const QPointer<DlgTagPhoto> dialog = new DlgTagPhoto(parts.window);
    dialog->execFor(committedSelection());
    delete dialog;
}

// With an archive shown, this is the folder that holds the archive file. A name that starts with a
// colon, such as the ":search" under which searchFiles() shows its results, is no folder on disk,
// so the tree's current one takes its place.
QString SelectionTools::operationFolder() const
{
    const ItemModel *model = parts.files->model();
    const QString shown
        = model->mode() == ItemModel::ArchiveMode ? folderOfPath(model->archiveFile()) : model->pathname();
    return shown.startsWith(':') ? parts.folders->currentPathname() : shown;
}

// The dialog is created once and stays a child of the window, where findChild() meets it on later
// calls. Only the first call starts it in operationFolder(); askAgain() passes on name and folder
// each time.
void SelectionTools::searchFiles(const QString &name, const QString &folder)
{
    auto *dialog = parts.window->findChild<DlgSearch *>();
    if (!dialog) {
        dialog = new DlgSearch(parts.window);
        connect(dialog, &DlgSearch::resultChanged, this, [this](const QStringList &files) {
            // An empty result leaves the present list in place, but the window comes to the front
            // either way.
            if (!files.isEmpty())
                parts.files->showFileList(files, ":search");
            parts.window->window()->raise();
            parts.window->activateWindow();
            parts.files->setFocus(Qt::OtherFocusReason);
        });
        dialog->execSearch(operationFolder());
    }
    dialog->askAgain(name, folder);
}

void SelectionTools::findSimilarFiles()
{
    // The selection isn't used, as the search starts from operationFolder(). editFiles() serves to
    // halt the list and to refresh it if the dialog answers true.
    editFiles([this](const SelectionSource &) {
        const QPointer<DlgSimilar> dialog = new DlgSimilar(parts.window);
        const bool found = dialog->execFor(operationFolder());
        delete dialog;
        return found;
    });
}
