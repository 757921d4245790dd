#include "viewer/viewfilecommands.h"

#include "core/appsettings.h"
#include "core/extensions.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/packeddib.h"
#include "items/model/itemmodel.h"
#include "items/model/subject.h"
#include "items/operations/itemprocess.h"
#include "metadata/writing/xmpfields.h"
#include "platform/components.h"
#include "platform/module.h"
#include "platform/shell.h"
#include "tools/convert/window/convertdialog.h"
#include "tools/convert/window/dlgconvert.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilelist.h"
#include "viewer/viewsaver.h"
#include "views/files/deletequestion.h"
#include "views/files/dlgfile.h"
#include "views/files/myfiledialog.h"
#include "views/files/openwith.h"
#include "views/files/useraction.h"
#include "views/folders/dlgrenamefile.h"
#include "views/info/maplinks.h"
#include "views/info/previewinfo.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/notice.h"

#include <QDialogButtonBox>

static QString optimiserLibrary()
{
    return platform::findLibrary(QCoreApplication::applicationDirPath() + "/AddOn", "riot.dll");
}

ViewFileCommands::ViewFileCommands(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
{
}

// The whole list is there afterwards, so its rows stay while a dialog is open.
ItemData *ViewFileCommands::fileItem() const
{
    window->files()->completeList();
    ItemData *item = window->currentItem();
    return item && item->isRenamable() && !item->isDir() ? item : nullptr;
}

// Never the list's own selection: the browser's may hold more than the shown file.
ItemSelection ViewFileCommands::selectFile(bool withCompanions) const
{
    const ViewFileList *files = window->files();
    ItemSelection selection;
    selection.setModel(files->model());
    selection.append(QPersistentModelIndex(files->selection()->currentIndex()));
    if (withCompanions)
        files->model()->addCompanions(selection);
    return selection;
}

void ViewFileCommands::deleteFile(bool toRecycleBin)
{
    if (!fileItem())
        return;
    ItemSelection selection = selectFile(CompanionFiles::instance()->useForDelete);
    selection.removeSharedCompanions();
    DeleteQuestion question(selection, toRecycleBin);
    question.withEdits = window->isModified();
    // The question has told of the edits. Past the trash, it doesn't matter what is saved before.
    if (question.isNeeded() ? !question.ask(window)
                            : !(toRecycleBin ? window->saver()->canDropEdits() : window->canLeaveImage()))
        return;
    // Saving may have given the window another file.
    if (selection.filePath(0) != window->currentFilename())
        return;
    ItemModel *model = window->files()->model();
    window->files()->removeCurrent([&] { model->deleteIndexes(selection, toRecycleBin); });
}

void ViewFileCommands::rename()
{
    if (!fileItem())
        return;
    const QPersistentModelIndex index = window->files()->selection()->currentIndex();
    const QString name = DlgRenameFile::askNewName(window, window->currentFilename());
    // The list tells the view its new name.
    if (!name.isEmpty() && index.isValid())
        window->files()->model()->renameRow(index.row(), name);
}

bool ViewFileCommands::settleEdits()
{
    if (!window->isModified() || window->subject().place() != Subject::OnDisk)
        return true;
    const QPointer<QMessageBox> box = newMessageBox(window, tr("Unsaved changes"),
        tr("The changes to \"%1\" are not saved yet.").arg(fileNameOfPath(window->currentFilename())),
        QMessageBox::Question, QMessageBox::Cancel);
    QPushButton *save = box->addButton(tr("&Save"), QMessageBox::AcceptRole);
    const QAbstractButton *stored = box->addButton(tr("&Use the file as it was stored"), QMessageBox::DestructiveRole);
    box->setDefaultButton(save);
    box->exec();
    if (!box)
        return false;
    const QAbstractButton *answer = box->clickedButton();
    delete box;
    return answer == stored || (answer == save && window->save());
}

PictureSources ViewFileCommands::picturesToSend() const
{
    const Subject subject = window->subject();
    const QString text = tr("The changes to \"%1\" are not saved yet. Send the shown page alone, without the others?")
                             .arg(fileNameOfPath(window->currentFilename()));
    const bool isOneOfSeveral = subject.isChanged() && window->bitmapView()->pageCount() > 1;
    if (isOneOfSeveral && !confirmWarning(window, tr("Unsaved changes"), text))
        return {};
    return subject.pictures();
}

void ViewFileCommands::copyTo()
{
    if (!fileItem() || !settleEdits() || !fileItem())
        return;
    const ItemSelection selection = selectFile(CompanionFiles::instance()->useForOther);
    const QString folder = DlgFile::getFolder(window, true, fileItem()->folderPath());
    if (!folder.isEmpty() && selection.at(0).isValid())
        MyFileDialog(window).copyFiles(selection, folder);
}

void ViewFileCommands::moveTo()
{
    if (!fileItem() || !window->canLeaveImage() || !fileItem())
        return;
    const ItemSelection selection = selectFile(CompanionFiles::instance()->useForOther);
    const QString folder = DlgFile::getFolder(window, false, fileItem()->folderPath());
    if (!folder.isEmpty() && selection.at(0).isValid())
        window->files()->removeCurrent([&] { MyFileDialog(window).moveFiles(selection, folder); });
}

void ViewFileCommands::showProperties()
{
    window->view()->waitLoading();
    window->files()->completeList();
    ItemData *item = window->currentItem();
    if (!item)
        return;
    SettingsHelper helper("Properties");
    QSettings &settings = helper.settings();
    if (settings.value("osDialog").toBool() && !item->isArchiveEntry()
        && platform::showProperties({ item->filePath() }, window))
        return;

    QPointer<QDialog> dialog = new QDialog(window);
    dialog->setWindowTitle(tr("Properties"));
    dialog->resize(460, 400);
    restoreDialogSize(dialog, settings.value("geometry").toByteArray());
    auto *pane = new PreviewInfo(dialog, window->view());
    pane->setModel(window->files()->model(), window->files()->selection());
    pane->setUseTabs(true);
    pane->setVisibleTabs(settings.value("tabs", 0xFFFF).toUInt());
    pane->setItem(item, true);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok, dialog);
    connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    auto *layout = new QVBoxLayout(dialog);
    layout->addWidget(pane);
    layout->addWidget(buttons);

    dialog->exec();
    if (!dialog)
        return;
    pane->checkChangesNow();
    settings.setValue("geometry", dialog->saveGeometry());
    settings.setValue("tabs", pane->visibleTabs());
    delete dialog;
}

void ViewFileCommands::mark(const std::function<void(ItemModel *, int)> &change)
{
    if (!fileItem())
        return;
    const ViewFileList *files = window->files();
    const ItemData *item = files->currentItem();
    const int rating = item->rating(), label = item->colorLabel();
    change(files->model(), files->selection()->currentRow());

    // An edit that is older, but not in the file yet, would take it back.
    const MetadataUpdateOptions options = MyThumbSettings::instance()->metadataOptions;
    QVariantMap marks;
    if (options.xmpRating && item->rating() != rating)
        marks["xmp.Rating"] = item->rating();
    if (options.xmpLabel && item->colorLabel() != label)
        marks[colorLabelKey] = item->colorLabel();
    MetadataEdits &edits = window->bitmapView()->metadataEdits();
    if (!marks.isEmpty() && !edits.isEmpty())
        edits.add([=](ZOV_METADATA_BLOCK **blocks) { return applyXmpFields(blocks, marks, XmpAlsoIptc, options); });
    window->scheduleUpdate();
}

void ViewFileCommands::transformLosslessly(int transformation)
{
    if (!fileItem() || !window->canLeaveImage() || !fileItem())
        return;
    const auto file = window->files()->selectShown();
    const FileVersion before(window->currentFilename());
    ItemProcess::losslessTransformation(
        window, SelectionSource(file.get()), transformation, AppSettings::instance()->lrotateBackup);
    // Declined or failed: edits that the user was ready to give up may as well stay.
    if (!(before == FileVersion(window->currentFilename())) || !window->isModified())
        window->files()->reloadDiscardingEdits();
}

void ViewFileCommands::cropLosslessly()
{
    MyBitmapView *view = window->bitmapView();
    if (!fileItem() || !window->view()->ensureFullImage() || !view->selectionRect().isValid())
        return;
    const QRect area = view->selectionRect();
    const QSize size = view->bitmap().size();
    if (!window->canLeaveImage() || !fileItem())
        return;
    // Only a fresh load knows how the file's pixels lie under the shown ones.
    if (!window->edits()->isPristine() || !window->files()->isFileUnchanged()) {
        const bool sameImage = !window->isModified();
        window->files()->reloadDiscardingEdits();
        if (view->bitmap().size() != size)
            return;
        view->setSelection(area);
        // The user has not yet seen what the selection holds without the edits.
        if (!sameImage)
            return;
    }

    const auto file = window->files()->selectShown();
    const FileVersion before(window->currentFilename());
    ItemProcess::losslessCrop(
        window, SelectionSource(file.get()), view->selectionInFileOrientation(), AppSettings::instance()->lcropBackup);
    if (before == FileVersion(window->currentFilename()))
        return;
    ItemProcess::rebuildExifThumbnail(SelectionSource(file.get()));
    window->files()->reloadDiscardingEdits();
}

ItemData *ViewFileCommands::itemWithPosition() const
{
    ItemData *item = window->currentItem();
    if (item)
        item->loadInfo();
    return item && item->hasGps() ? item : nullptr;
}

void ViewFileCommands::openMap(const QString &service)
{
    if (const ItemData *item = itemWithPosition())
        openMapLink(item, service);
}

void ViewFileCommands::openGlobe()
{
    if (ItemData *item = itemWithPosition())
        exportToGoogleEarth({ item });
}

void ViewFileCommands::openWith(const QStringList &entry)
{
    // Another program can't open what is only in memory.
    const bool asPixels = window->isModified() || window->subject().place() == Subject::Nowhere;
    if (!entry.isEmpty())
        OpenWith::openImage(
            entry, window->currentFilename(), window, asPixels ? window->bitmapView()->bitmap() : Bitmap());
}

void ViewFileCommands::runUserAction(const QStringList &programAndArguments)
{
    const QString program = programAndArguments.value(0);
    if (hasExtension(program, { "lbs" }))
        return convertInBatch(program);
    const QStringList files = program.isEmpty() ? QStringList() : filesToHandOver();
    if (!files.isEmpty())
        ::runUserAction(window, program, files, PathParts(files.first()).folder, programAndArguments.value(1));
}

// The file itself, if there is one, so that what is done to it stays.
QStringList ViewFileCommands::filesToHandOver()
{
    if (!settleEdits())
        return {};
    const Subject subject = window->subject();
    return subject.place() == Subject::OnDisk ? subject.storedFiles() : subject.filesToRead();
}

void ViewFileCommands::convertInBatch(const QString &scriptPath)
{
    const QStringList files = filesToHandOver();
    if (files.isEmpty() && window->subject().place() != Subject::Nothing)
        return;
    const QPointer<ItemModel> model = window->files()->model();
    if (model)
        model->stopLoading(true);
    const QPointer<ConvertDialog> dialog = new ConvertDialog(window);
    connect(dialog->converter(), &DlgConvert::browseRequested, window, &AbstractViewWindow::browseRequested);
    execConvertDialog(dialog, files, scriptPath);
    delete dialog;
    if (model) {
        model->startLoading();
        model->checkContentOfCurrent();
    }
}

bool ViewFileCommands::hasOptimiser()
{
    static const bool found = !optimiserLibrary().isEmpty();
    return found;
}

void ViewFileCommands::runOptimiser()
{
    platform::Module library;
    bool (*loadFromDib)(const void *dib, void *parent, const wchar_t *name, const char *settings, int flags) = nullptr;
    if (!hasOptimiser() || !library.open(optimiserLibrary()) || !library.resolve(loadFromDib, "RIOT_LoadFromDIB_U")
        || !window->view()->ensureDevelopedImage())
        return;
    const QByteArray dib = packedDibFromBitmap(window->bitmapView()->bitmap().zovBitmap());
    if (!dib.isEmpty())
        loadFromDib(dib.constData(), nullptr, window->currentFilename().toStdWString().c_str(), "", 0);
}

#include "moc_viewfilecommands.cpp"
