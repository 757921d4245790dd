/*
 * Carries out menu commands on the files selected in the list: marking them, turning them and
 * cleaning their metadata. The constructor wires menu actions to the list and its selection model,
 * while the public methods are called from outside. Commands that rewrite files take their
 * selection from committedSelection(), which first lets the info pane write its pending edits. The
 * work itself is done by the list view or by ItemProcess. The object holds no state but a
 * reference to the browser's parts.
 */
#include "browser/itemcommands.h"

#include "browser/browserdocks.h"
#include "browser/browserwindow.h"
#include "browser/filecommands.h"
#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "image/zovfrontend.h"
#include "items/categories/catalogrequest.h"
#include "items/categories/categorymanager.h"
#include "items/categories/categorymenu.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/operations/itemprocess.h"
#include "items/operations/telling.h"
#include "tools/metadata/dlgclean.h"
#include "views/categories/infocategoryview.h"
#include "views/filelist/mythumbview.h"
#include "views/info/previewinfo.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/diskanswer.h"
#include "widgets/dlgmessage.h"
#include "widgets/notice.h"

#include <QMessageBox>

// Keeps a reference to the parts, not a copy, so they must outlive this object. The menu, the file
// list and its model must exist by now, since they are used here.
ItemCommands::ItemCommands(const BrowserParts &parts)
    : QObject(parts.window)
    , parts(parts)
{
    auto *categories = new CategoryMenu(parts.window);
    parts.menu->action("cmd_category")->setMenu(categories);
    connect(categories, &CategoryMenu::set, this, &ItemCommands::onSetCategory);

    // Queued, so the report runs from the event loop once the code that emitted writeFailed has
    // returned, not in the middle of its writing.
    connect(
        parts.files->model(), &ItemModel::writeFailed, this,
        [window = parts.window](const QStringList &files) { ItemProcess::reportFailures(window, files); },
        Qt::QueuedConnection);
    connectSelectionCommands();
}

// Each table pairs an action's name with a member function: the first runs on the list view, the
// second on its selection model. The selection model is fetched here once, so these connections
// stay with the model the list has at this moment.
void ItemCommands::connectSelectionCommands()
{
    static const std::pair<const char *, void (MyThumbView::*)()> listCommands[] = {
        { "cmd_selectAll", &MyThumbView::selectAll },
        { "cmd_selectNone", &MyThumbView::selectNone },
        { "cmd_invertSelection", &MyThumbView::invertSelection },
        { "cmd_selectAllImages", &MyThumbView::selectAllImages },
        { "cmd_selectAllFiles", &MyThumbView::selectAllFiles },
        { "cmd_selectTagged", &MyThumbView::selectTagged },
        { "cmd_tag", &MyThumbView::tagCurrent },
        { "cmd_tagInvert", &MyThumbView::tagInvert },
        { "cmd_untagAll", &MyThumbView::untagAll },
        { "cmd_tagClearAll", &MyThumbView::clearAllTags },
        { "cmd_tagShowFiles", &MyThumbView::showTagFiles },
    };
    static const std::pair<const char *, void (ItemSelectionModel::*)()> steps[] = {
        { "cmd_filePrevious", &ItemSelectionModel::previousFile },
        { "cmd_fileNext", &ItemSelectionModel::nextFile },
        { "cmd_fileFirst", &ItemSelectionModel::firstFile },
        { "cmd_fileLast", &ItemSelectionModel::lastFile },
    };
    for (const auto &[name, slot] : listCommands)
        connect(parts.menu->action(name), &QAction::triggered, parts.files, slot);
    for (const auto &[name, slot] : steps)
        connect(parts.menu->action(name), &QAction::triggered, parts.files->selectionModel(), slot);
}

SelectionSource ItemCommands::committedSelection() const
{
    parts.info->checkChanges();
    return SelectionSource(parts.files->selectionModel());
}

// The mark is set before the step to the next file; the other way round, the next file would get
// it.
void ItemCommands::setRating(int rating, bool thenNext)
{
    parts.info->checkChanges();
    parts.files->setRating(rating);
    if (thenNext)
        parts.files->selectionModel()->nextFile();
}

void ItemCommands::setColorLabel(int label, bool thenNext)
{
    parts.info->checkChanges();
    parts.files->setColourLabel(label);
    if (thenNext)
        parts.files->selectionModel()->nextFile();
}

void ItemCommands::onSetCategory(int tagId)
{
    // With applyParent on, the manager supplies the list of ids for the category; otherwise the
    // list holds tagId alone.
    const bool withParents = MyThumbSettings::instance()->metadataOptions.applyParent;
    assignCategories(withParents ? CategoryManager::instance()->nodeIdsForCategory(tagId) : QList<int>{ tagId });
}

void ItemCommands::assignCategories(const QList<int> &tagIds)
{
    // The category panel gets the first try. The list sets the categories itself when there is no
    // panel or when toggleCategories() returns false.
    InfoCategoryView *panel = parts.docks->categories();
    if (!panel || !panel->toggleCategories(tagIds, true))
        parts.files->setCategories(tagIds, true);
}

void ItemCommands::removeFromShownCategory()
{
    const CatalogRequest &request = parts.files->model()->catalogRequest();
    // Removes a category just when the list is filtered by exactly one, with an id of 0 or more. A
    // filter by { 12 } removes 12 from the files; one by { 12, 15 } or { -1 } is passed on to
    // removeFromAlbum().
    if (request.kind == CatalogRequest::Filter && request.tagIds.size() == 1 && request.tagIds.first() >= 0) {
        parts.files->removeCategory(request.tagIds.first());
        parts.files->model()->checkContentOfCurrent();
    } else {
        parts.fileCommands->removeFromAlbum();
    }
}

void ItemCommands::rotate(int angle)
{
    ItemProcess::losslessOnThumbView(parts.window, committedSelection(), angle, AppSettings::instance()->lrotateBackup);
    parts.docks->operationIsDone();
}

void ItemCommands::transformLosslessly(int transformation)
{
    ItemProcess::losslessTransformation(
        parts.window, committedSelection(), transformation, AppSettings::instance()->lrotateBackup);
    parts.docks->operationIsDone();
}

void ItemCommands::rotateExifThumbnail(int angle)
{
    ItemProcess::rotateExifThumbnail(committedSelection(), angle);
}

void ItemCommands::rebuildExifThumbnail()
{
    ItemProcess::rebuildExifThumbnail(committedSelection());
}

// A film behind a phone's picture tells place and time as well, so it goes with them.
static bool mayRemoveFilms(QWidget *parent, const QStringList &files)
{
    const auto hasFilm = [](const QString &path) {
        ZovFileInfo file;
        return ZOV::readInfo(path, file) == ZOV_OK && (file.info.holds & ZOV_HOLDS_PICTURES)
            && (ZOV::xmpMentions(file.info.metadata, "MotionPhoto")
                || ZOV::xmpMentions(file.info.metadata, "MicroVideo"));
    };
    // The window can go while the disk is being read, so a guarded pointer is checked before it
    // serves as a parent again.
    const QPointer<QWidget> alive = parent;
    const auto films = askDiskForMany(QString(), [files, hasFilm](LongWork &work) {
        int films = 0;
        work.count = files.size();
        for (auto file = files.begin(); file != files.end() && !work.stop; ++file, ++work.done)
            films += hasFilm(*file);
        return films;
    });
    // No result, or no window left, counts as a refusal, and the caller then cleans nothing.
    if (!films || !alive)
        return false;
    const QString text
        = ItemCommands::tr("%n photo(s) hold a short film, which also tells when and where it was taken. "
                           "It will be removed with the metadata.\n\nDo you want to continue?",
            nullptr, *films);
    // With no films found, the left side is true and no question appears.
    return !*films || askUser(parent, ItemCommands::tr("Clean metadata"), text) == QMessageBox::Yes;
}

void ItemCommands::cleanMetadata()
{
    parts.info->checkChanges();
    // The dialog is a child of the window and goes with it. The guarded pointer therefore also
    // shows, after each nested event loop below, whether the window is still there.
    QPointer<DlgClean> dialog = new DlgClean(parts.window);
    const int cleanFlags = dialog->exec(true);
    constexpr int telling = ZOV_CLEAN_EXIF | ZOV_CLEAN_XMP | ZOV_CLEAN_GPS;
    // The film question comes only if at least one of the EXIF, XMP or GPS flags is chosen. Zero
    // flags, as after a dialog left without a choice, end in an empty Cleaned.
    const bool agreed = dialog && cleanFlags
        && (!(cleanFlags & telling)
            || mayRemoveFilms(parts.window, committedSelection().filePaths(SelectionSource::Selected)));
    const ItemProcess::Cleaned cleaned
        = agreed && dialog ? ItemProcess::cleanMetadataOfView(parts.files, cleanFlags) : ItemProcess::Cleaned();
    if (cleaned.keptProfiles && dialog) {
        const QString text = tr("%n photo(s) keep their color profile: without it, their colors would change.", nullptr,
            cleaned.keptProfiles);
        DlgMessage::ask(parts.window, tr("Clean metadata"), text, DlgMessage::ProfilesKept, DlgMessage::Notice);
    }
    if (dialog)
        nameFilesThatStillTell(parts.window, cleaned.photos, cleanFlags);
    // Deleting a null pointer does nothing, so this also holds when the window has taken the
    // dialog along.
    delete dialog;
}

void ItemCommands::updateCatalogFromFiles()
{
    parts.files->updateCatalogFromFiles();
    parts.info->updateAll();
}

void ItemCommands::updateFilesFromCatalog()
{
    // Edits pending in the info pane are written first, before the files are updated from the
    // catalog.
    parts.info->checkChanges();
    parts.files->updateFilesFromCatalog();
}
