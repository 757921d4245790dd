#include "viewer/viewsaver.h"

#include "core/appsettings.h"
#include "core/formatlists.h"
#include "core/knownformats.h"
#include "core/myfileattribute.h"
#include "core/pathparts.h"
#include "core/viewsettings.h"
#include "disk/archive/archivereader.h"
#include "image/loadoptions.h"
#include "image/losses.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodel.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/filewriters.h"
#include "items/operations/itemprocess.h"
#include "items/operations/markwriter.h"
#include "items/operations/telling.h"
#include "libzov/core/resultlook.h"
#include "libzov/core/storedtexts.h"
#include "tools/transfer/dlgexport.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/mysaveprocess.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilelist.h"
#include "viewer/viewfollower.h"
#include "views/files/options/dlgwritesettings.h"
#include "views/files/savefiledialog.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/diskanswer.h"
#include "widgets/dlgmessage.h"
#include "widgets/forms.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"

#include <QElapsedTimer>
#include <QScopedValueRollback>

// An edit makes the view's information that of its own image, and these are the file's.
static const uint lastingLosses = Loss::RawData | Loss::Document | Loss::Layers | Loss::Damaged | Loss::Pictures
    | Loss::Channels | Loss::Depth | Loss::ColorModel;

namespace {

// On some desktops, "Don't Save" comes to lie where "Yes" to quitting was. Whoever double-clicks that has answered one
// question, not two.
class SecondClickFilter : public QObject {
public:
    explicit SecondClickFilter(QAbstractButton *button)
        : QObject(button)
    {
        sinceShown.start();
        button->installEventFilter(this);
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
        return isPress && !sinceShown.hasExpired(QApplication::doubleClickInterval());
    }

private:
    QElapsedTimer sinceShown;
};

} // namespace

static bool isWritable(int format)
{
    return format >= 0 && zovFormatIsWritable(format);
}

static QString suggestedPath(QString name)
{
    const ViewSettings *settings = ViewSettings::instance();
    if (const ArchivedFile entry = ArchivedFile::fromPath(name))
        name = folderOfPath(entry.archive) + fileNameOfPath(name);
    if (!name.contains('.'))
        name += ".jpg";
    if (QDir::isRelativePath(name) || (!settings->saveUseOrg && !settings->saveFolder.isEmpty()))
        return settings->saveFolder + fileNameOfPath(name);
    return name;
}

ViewSaver::ViewSaver(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
    , optionsOfShown(&LoadOptions::instance()->saveSettings)
{
    connect(window->edits(), &ViewEdits::modifiedChanged, this, [this] { leavingAllowed = false; });
    connect(MarkWriter::instance(), &MarkWriter::fileWritten, this, [window](const QString &path) {
        if (path == window->currentFilename() && !window->view()->isLoading())
            window->files()->takeNewMetadata();
    });
}

void ViewSaver::noteLoadedFile()
{
    const ZovFileInfo &file = window->bitmapView()->fileInfo();
    ZOV_SAVE_PARAMS params;
    zovSetDefaultSaveParams(&params);
    optionsOfShown = &LoadOptions::instance()->saveSettings;
    lossesWhenLoaded = window->view()->hasImage() ? Loss::of(file, nullptr, params) & lastingLosses : 0;
}

bool ViewSaver::prepareImage()
{
    if (busy || !window->view()->ensureFullImage())
        return false;
    window->follower()->catchUp();
    const QScopedValueRollback<bool> guard(busy, true);
    if (!window->view()->ensureDevelopedImage())
        return false;
    window->edits()->settleTool();
    MarkWriter::instance()->finish();
    window->files()->takeNewMetadata();
    return true;
}

bool ViewSaver::canLeaveImage(bool hasAnswered)
{
    // A logout has closed the dialog that kept this busy, and asks anew before that has returned. While a question or a
    // save is open, a slide show may ask as well.
    const bool isAskedAnew = qApp->isSavingSession() && !QApplication::activeModalWidget();
    const QScopedValueRollback<bool> anew(busy, busy && !isAskedAnew);
    if (busy)
        return false;
    if (!window->edits()->isModified() || leavingAllowed)
        return true;
    // One action may come here several times, and is asked once.
    leavingAllowed = settleEdits(hasAnswered);
    QTimer::singleShot(0, this, [this] { leavingAllowed = false; });
    return leavingAllowed;
}

// Were the edits saved unasked, "Reload" would bring back no stored photo, and the trash would hold none.
bool ViewSaver::canDropEdits()
{
    const int policy = AppSettings::instance()->savingChanges;
    const bool wouldSave = policy == 1 || (policy == 0 && savesUnasked);
    if (busy || !window->edits()->isModified() || !wouldSave)
        return canLeaveImage();
    const QScopedValueRollback<bool> guard(busy, true);
    const QString text = tr("The changes to \"%1\" are not saved yet. Drop them?");
    return confirmWarning(window, tr("Unsaved changes"), text.arg(fileNameOfPath(window->currentFilename())));
}

bool ViewSaver::settleEdits(bool hasAnswered)
{
    const int policy = AppSettings::instance()->savingChanges;
    // A scan or a capture is no change to a file, but all there is.
    const bool asks = policy == 0 || (policy != 1 && isNewPicture());
    switch (asks ? askSaveChanges(hasAnswered) : policy == 1 ? Save : Discard) {
    case Save:
        return save();
    case SaveAs:
        return saveCurrent(false);
    case Discard:
        return true;
    default:
        return false;
    }
}

ViewSaver::Answer ViewSaver::askSaveChanges(bool hasAnswered)
{
    if (savesUnasked)
        return Save;
    const QScopedValueRollback<bool> guard(busy, true);
    const QString name = fileNameOfPath(window->currentFilename()),
                  text = isForNewFile() ? newFileText() : tr("Do you want to save changes to\n\"%1\"?").arg(name);
    const QPointer<QMessageBox> box = newMessageBox(window, tr("Save changed file"), text);
    box->setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    QAbstractButton *saveAsButton = box->addButton(tr("Save &as..."), QMessageBox::ResetRole);
    box->addButton(QMessageBox::Yes)->setText(tr("&Save"));
    QAbstractButton *discardButton = box->addButton(QMessageBox::No);
    discardButton->setText(tr("&Don't Save"));
    if (hasAnswered)
        new SecondClickFilter(discardButton);
    box->addButton(QMessageBox::Cancel);
    box->setDefaultButton(QMessageBox::Yes);
    box->setCheckBox(new QCheckBox(tr("Don't ask again")));
    moveToEndOfTabOrder({ box->checkBox() });
    // Whoever lets one edit go has not agreed to lose all later ones without a word.
    for (QAbstractButton *button : { saveAsButton, discardButton })
        connect(box->checkBox(), &QCheckBox::toggled, button, &QWidget::setDisabled);

    const int button = box->exec();
    if (!box)
        return Cancel;
    const Answer answer = box->clickedButton() == saveAsButton ? SaveAs
        : button == QMessageBox::Yes                           ? Save
        : button == QMessageBox::No                            ? Discard
                                                               : Cancel;
    savesUnasked = answer == Save && box->checkBox()->isChecked();
    delete box;
    return answer;
}

bool ViewSaver::save()
{
    if (!prepareImage())
        return false;
    const bool inPlace = canWriteInPlace();
    // Another program has renamed the folder, the card was taken out, or the server has died.
    if (inPlace && !askForFacts(folderOfPath(window->currentFilename())).value_or(platform::FileFacts()).exists)
        return saveCurrent(true);
    if (isInFile() && !AppSettings::instance()->showWriteSettings && !ViewSettings::instance()->saveCopy)
        return true;
    const Target written = saveBitmap(Bitmap(window->bitmapView()->bitmap()));
    if (!written)
        return false;
    // A file that can't take the image keeps its place in the window; a new image gets one.
    if (!written.leftAsItWas && (inPlace || QDir::isRelativePath(window->currentFilename())))
        adopt(written);
    window->edits()->markSaved();
    return true;
}

bool ViewSaver::saveCurrent(bool saveAs)
{
    if (!prepareImage())
        return false;
    window->bitmapView()->stopAnimation();
    const Target written = saveUnderNewName(Bitmap(window->bitmapView()->bitmap()), !saveAs);
    if (written && (saveAs || written.path == window->currentFilename())) {
        if (!written.leftAsItWas)
            adopt(written);
        window->edits()->markSaved();
    }
    return bool(written);
}

void ViewSaver::saveSelection()
{
    if (!prepareImage())
        return;
    const MyBitmapView *view = window->bitmapView();
    const QRect area = view->selectionRect();
    ZovBitmapProcess crop([](ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *rect) {
        return cropWithRegions(source, target, *rect);
    });
    Bitmap part;
    showIfReplaced(
        saveUnderNewName(area.isEmpty() ? Bitmap(view->bitmap()) : crop.process(part, view->bitmap(), area), false)
            .path);
}

void ViewSaver::exportImage()
{
    window->bitmapView()->stopAnimation();
    if (window->currentFilename().isEmpty() || !prepareImage())
        return;
    QString written;
    {
        const QScopedValueRollback<bool> guard(busy, true);
        const QPointer<DlgExport> dialog = new DlgExport(window);
        const PictureSource picture(window->currentFilename(), -1, window->bitmapView()->bitmap(), ZovFileInfo());
        const uint losses = (lossesWhenLoaded & Loss::Damaged) | lossesByEdits(picture.bitmap);
        dialog->init(picture, losses, forgetterFor(picture.bitmap));
        if (dialog)
            written = dialog->exportedFile();
        delete dialog;
    }
    if (written.isEmpty())
        return;
    emit window->fileChanged(written);
    showIfReplaced(written);
}

// The user may have given a part of the image the name of the shown file.
void ViewSaver::showIfReplaced(const QString &written)
{
    if (written.isEmpty() || written != window->currentFilename())
        return;
    window->edits()->markSaved();
    window->files()->reload();
}

void ViewSaver::saveToolResult(const Bitmap &bitmap, bool askForName, bool goOn)
{
    if (busy || bitmap.isNull())
        return;
    if (askForName) {
        showIfReplaced(saveUnderNewName(bitmap, false).path);
    } else if (saveBitmap(bitmap) && goOn) {
        window->edits()->markSaved();
        // Without a next file the view would go on showing what the file no longer holds.
        const QString file = window->currentFilename();
        window->files()->goTo(ItemSelectionModel::NextFile);
        if (window->currentFilename() == file)
            window->files()->reload();
    }
}

// What the shown file would lose if the image took its place
uint ViewSaver::lossesInPlace() const
{
    const ZovFileInfo &file = window->bitmapView()->fileInfo();
    ZOV_SAVE_PARAMS params;
    optionsOfShown->toZovSaveOptions(
        &params, file.formatIndex(), window->bitmapView()->bitmap().type(), file.info.jpegQuality);
    return lossesWhenLoaded | (Loss::of(file, nullptr, params) & ~lastingLosses)
        | (window->view()->isIconSheetShown() ? uint(Loss::Pages) : 0);
}

// A file that is more than a picture gets its picture in a copy. One in an archive has no place of its own.
bool ViewSaver::canWriteInPlace() const
{
    return isWritable(window->bitmapView()->fileInfo().formatIndex()) && !(lossesInPlace() & Loss::Original)
        && !window->files()->showsArchive() && QDir::isAbsolutePath(window->currentFilename());
}

bool ViewSaver::isNewPicture() const
{
    return QDir::isRelativePath(window->currentFilename());
}

bool ViewSaver::isForNewFile() const
{
    return !canWriteInPlace() && QDir::isAbsolutePath(window->currentFilename());
}

// Nobody expects that of "Save", and what was blacked out would still be there.
QString ViewSaver::newFileText() const
{
    const QString text = window->bitmapView()->pageCount() > 1
        ? tr("\"%1\" stays as it is. Save this page as a new file?")
        : tr("\"%1\" stays as it is. Save this picture as a new file?");
    return text.arg(fileNameOfPath(window->currentFilename()));
}

// Coded again, the same picture would only be poorer.
bool ViewSaver::isInFile() const
{
    return !window->edits()->isModified() && window->files()->isFileUnchanged(Patience::UserDecides)
        && canWriteInPlace();
}

// Losses that leave the file a picture, but a poorer one. The usual question about overwriting follows.
ViewSaver::Answer ViewSaver::confirmPoorerFile(uint losses)
{
    const uint colors = losses & (Loss::ColorModel | Loss::Depth),
               other = losses & (Loss::Original | Loss::Pictures | Loss::Channels | Loss::Colors);
    if (!other) {
        const QString text = tr("Image will be converted to 24-bit RGB (8bits per channel)");
        return colors
                && DlgMessage::confirm(
                       window, tr("Save"), text, QString(), DlgMessage::ConvertToRgb, DlgMessage::OkCancel)
                    == QMessageBox::Cancel
            ? Cancel
            : Save;
    }
    const QPointer<QMessageBox> box = newMessageBox(window, tr("Save"),
        tr("The file <%1> holds more than the image that is shown. It would lose %2.")
            .arg(window->currentFilename(), Loss::names(colors | other)),
        QMessageBox::Warning, QMessageBox::Cancel);
    QPushButton *copyButton = box->addButton(tr("Save a &copy..."), QMessageBox::AcceptRole);
    const QAbstractButton *saveButton = box->addButton(tr("&Save"), QMessageBox::DestructiveRole);
    box->setDefaultButton(copyButton);
    box->exec();
    const QAbstractButton *clicked = box ? box->clickedButton() : nullptr;
    const Answer answer = !clicked ? Cancel : clicked == copyButton ? SaveAs : clicked == saveButton ? Save : Cancel;
    delete box;
    return answer;
}

// Who has turned the usual question off has not agreed to lose the work of another tab or program.
bool ViewSaver::confirmOverwrite(Target *target)
{
    const QString &path = target->path;
    const QString question = tr("Do you want to overwrite it?");
    const auto isUnchanged = [this] { return window->files()->isFileUnchanged(Patience::UserDecides); };
    if (isUnchanged()) {
        const int answer = DlgMessage::confirm(window, tr("Confirm Save"), tr("<%1> already exists!").arg(path),
            question, DlgMessage::OverwriteFile, DlgMessage::YesNo);
        // Others go on while the question is open.
        if (answer == QMessageBox::Cancel || isUnchanged())
            return answer != QMessageBox::Cancel;
    }
    target->as = platform::WriteAs::thisFile(path); // which this question is about
    const QString changed = tr("<%1> has been changed since it was opened!").arg(path);
    return confirmWarning(window, tr("Confirm Save"), changed + "\n\n" + question);
}

// A new caption is no reason to code the photo again, which would make it poorer.
bool ViewSaver::hasOnlyEditedTexts() const
{
    MyBitmapView *view = window->bitmapView();
    const MetadataEdits &edits = view->metadataEdits();
    return window->edits()->undoStack()->isClean() && !edits.isEmpty() && !edits.cleaned()
        && window->files()->isFileUnchanged(Patience::UserDecides) && !AppSettings::instance()->showWriteSettings
        && !ViewSettings::instance()->saveCopy;
}

bool ViewSaver::writeEditedTexts()
{
    MyBitmapView *view = window->bitmapView();
    MetadataEdits &edits = view->metadataEdits();
    const QString file = window->currentFilename();
    const bool keepDates = AppSettings::instance()->savingKeepDate;
    Written change = Written::Failed;
    runLongWork(tr("Saving image..."), [&](LongWork &) { change = writeTexts(file, edits, keepDates); });
    if (change == Written::Failed)
        return false;
    edits = {};
    view->reloadInfo();
    emit window->fileChanged(file);
    return true;
}

// "Format settings..." counts for each photo from then on. Who thought of a copy there learns it here.
static bool losesTexts(const Bitmap &bitmap, int format)
{
    ZOV_SAVE_PARAMS params;
    LoadOptions::instance()->saveSettings.toZovSaveOptions(&params, format, bitmap.type(), 0);
    params.flags |= ZOV_SAVE_KEEP_ICC; // without their profile, colours become sRGB and look the same
    const ZOV_METADATA_BLOCK *block = bitmap.metadata();
    while (block && zovSaveWants(params, block->type))
        block = block->next;
    return block;
}

ViewSaver::Target ViewSaver::saveBitmap(const Bitmap &bitmap)
{
    if (!canWriteInPlace() || !askForFacts(window->currentFilename()))
        return saveUnderNewName(bitmap, true);

    const QScopedValueRollback<bool> guard(busy, true);
    const QString file = window->currentFilename();
    Target target{ file, platform::WriteAs::thisFile(file), {}, optionsOfShown,
        window->bitmapView()->fileInfo().formatIndex() };
    if (QFileInfo::exists(target.path)) {
        const bool onlyTexts = bitmap == window->bitmapView()->bitmap() && hasOnlyEditedTexts();
        const uint losses = lossesInPlace() | lossesByEdits(bitmap);
        Answer answer = onlyTexts || ViewSettings::instance()->saveCopy ? Save : confirmPoorerFile(losses);
        if (answer != Save)
            return answer == SaveAs ? saveUnderNewName(bitmap, true, true) : Target();
        if (ViewSettings::instance()->saveCopy) {
            target.path = AppSettings::instance()->copyNameFor(target.path);
            target.as = platform::WriteAs::newFile();
        } else if (MyFileAttribute(target.path).isReadOnly()) {
            showMessage(window, tr("Save"),
                tr("The file <%1> is read-only, please choose another file name.").arg(target.path));
            return saveUnderNewName(bitmap, false, true);
        } else if (!onlyTexts && target.options == &LoadOptions::instance()->saveSettings
            && losesTexts(bitmap, target.format)
            && !confirmWarning(window, tr("Confirm Save"),
                tr("\"Format settings...\" leaves out metadata, also of this photo: its date taken, captions or keywords "
                   "would be lost for good.\n\nDo you want to continue?"))) {
            return {};
        } else if (!confirmOverwrite(&target)) {
            return {};
        }
        target.leftAsItWas = onlyTexts && writeEditedTexts();
        if (target.leftAsItWas)
            return target;
        if (onlyTexts) // which this format can't take alone
            answer = confirmPoorerFile(lossesInPlace());
        if (answer != Save)
            return answer == SaveAs ? saveUnderNewName(bitmap, true, true) : Target();
    }
    // A copy takes over its dates.
    if (!confirmWrite(bitmap, target) || !write(bitmap, target, target.path == file ? QString() : file))
        return {};
    return target;
}

ViewSaver::Target ViewSaver::saveUnderNewName(const Bitmap &bitmap, bool asCopy, bool besideFile)
{
    const QScopedValueRollback<bool> guard(busy, true);
    SaveSettings *copySettings = &LoadOptions::instance()->copySettings;
    const SaveSettings before = *copySettings;
    const bool isPart = bitmap != window->bitmapView()->bitmap();
    Target target = chooseTarget(bitmap, asCopy, isPart || besideFile);
    if (!target)
        return {};
    const bool keepsOptions = target.path == window->currentFilename() && *copySettings == before;
    target.options = keepsOptions ? optionsOfShown : copySettings;
    target.leftAsItWas = !isPart && keepsOptions && isInFile()
        && target.format == window->bitmapView()->fileInfo().formatIndex()
        && !AppSettings::instance()->showWriteSettings;
    if (target.leftAsItWas)
        return target;
    if (!confirmWrite(bitmap, target))
        return {};
    ViewSettings *settings = ViewSettings::instance();
    settings->saveFolder = PathParts(target.path).folder;
    if (!write(bitmap, target, window->currentFilename()))
        return {};
    // One format makes three grids of a colour picture, and no file of this name that could be shown.
    const std::optional<platform::FileFacts> facts = askForFacts(target.path);
    target.leftAsItWas = facts && !facts->exists;
    return target;
}

ViewSaver::Target ViewSaver::chooseTarget(const Bitmap &bitmap, bool asCopy, bool besideFile)
{
    const ViewSettings *settings = ViewSettings::instance();
    Target target;
    target.format = window->bitmapView()->fileInfo().formatIndex();
    if (!settings->saveasUseFormat || !isWritable(target.format)) {
        target.format = zovGetFormatIndexByName(isNewPicture() ? settings->newPictureFormat : settings->defaultFormat);
        // Though the last file was a JPEG, a logo drawn as SVG stays transparent, and few want a second icon.
        const ZOV_BITMAP *shown = window->bitmapView()->bitmap().zovBitmap();
        if (target.format == zovGetFormatIndexByName("ico") || (shown && Loss::ofPixels(*shown, target.format)))
            target.format = knownFormatIndex(KnownFormat::Png);
    }
    QString suggested = suggestedPath(window->currentFilename());
    // What a dead server can't take can still go elsewhere.
    const QString folder = folderOfPath(suggested), place = answeringPlace(folder);
    if (place != folder)
        suggested = place + '/' + fileNameOfPath(suggested);
    if ((besideFile || (lossesInPlace() & Loss::Original)) && suggested == window->currentFilename()
        && hasExtensionOf(suggested, target.format))
        suggested = AppSettings::instance()->copyNameFor(suggested);
    const QString shown = window->currentFilename();
    const ExportedPicture picture = { QDir::isAbsolutePath(shown) ? shown : QString(), bitmap.zovBitmap(),
        lossesWhenLoaded | lossesByEdits(bitmap) };
    const QString title = !asCopy || isNewPicture() ? QString()
        : isForNewFile()                            ? newFileText()
                                                    : QCoreApplication::translate("Misc", "Save a copy");
    target.replaced = chooseExportTarget(window, picture, suggested, target.format, title);
    if (!target.replaced)
        return {};
    target.path = target.replaced->isSource ? shown : target.replaced->path;
    target.as = target.replaced->as;
    target.formatChosen = target.format >= 0;
    if (!target.formatChosen)
        target.format = zovGetWritableFormatByPath(QFile::encodeName(target.path));
    return target;
}

bool ViewSaver::confirmWrite(const Bitmap &bitmap, const Target &target)
{
    // The write will report that it has no writer.
    if (target.format < 0)
        return true;
    // What the file has of other programs' notes stays there as long as the file does.
    const bool hasNotes
        = target.path == window->currentFilename() && (window->bitmapView()->fileInfo().info.holds & ZOV_HOLDS_DATA);
    const uint notes = hasNotes ? uint(Loss::SomeMetadata) : 0;
    return ItemProcess::confirmMetadataLoss(window, Loss::ofMetadata(*bitmap.zovBitmap(), target.format) | notes)
        && (!AppSettings::instance()->showWriteSettings
            || DlgWriteSettings::execForFormat(target.format, target.options, window));
}

ForgetOldPixels ViewSaver::forgetterFor(const Bitmap &bitmap) const
{
    ViewEdits *edits = window->edits();
    if (bitmap != window->bitmapView()->bitmap() || edits->undoStack()->hasNewContent())
        return forgetOldPictures;
    return edits->hasNewPixels() ? forgetOldPreviews : nullptr;
}

uint ViewSaver::lossesByEdits(const Bitmap &bitmap) const
{
    const bool isLost
        = forgetterFor(bitmap) == forgetOldPictures && holdsOldPicture(window->bitmapView()->fileInfo().info.metadata);
    return isLost ? uint(Loss::Pictures) : 0;
}

void ViewSaver::runSaveProcess(MySaveProcess &process, const Bitmap &bitmap, const QString &source)
{
    // The source's dates and attributes go along, unless its server has died.
    if (QDir::isAbsolutePath(source) && !window->files()->showsArchive() && askForFacts(source))
        process.sourcePath = source;
    MyBitmapView *view = window->bitmapView();
    process.isLaterPage = !process.sourcePath.isEmpty() && view->currentPage() > 0 && !view->metadataEdits().cleaned();
    process.isPart = bitmap != view->bitmap();
    process.edits = view->metadataEdits();
    process.read = EditedMetadata(view->fileInfo().info.metadata);
    process.forgetOldPixels = forgetterFor(bitmap);
    ItemModel *model = window->files()->model();
    ItemModelManager::instance()->stopAll(model);
    execThreadWithProgress(&process, window, tr("Saving image..."));
    ItemModelManager::instance()->resumeAll(model);
}

static QString reasonOf(int status)
{
    switch (status) {
    case ZOV_TYPE_NOT_WRITABLE:
    case ZOV_BAD_ARGUMENT: // a side beyond what the format can count
        return ViewSaver::tr("The format does not take pictures of this kind or size.");
    case ZOV_RESULT_UNREADABLE:
        return ViewSaver::tr("The new file can't be opened, so the old one stays as it is.");
    case ZOV_WRITE_ERROR:
        return ViewSaver::tr("The disk is full or has failed.");
    case ZOV_CANNOT_CREATE:
        return ViewSaver::tr("You may not write there.");
    case ZOV_NO_MEMORY:
        return ViewSaver::tr("There is not enough memory to save a picture of this size in this format.");
    default:
        return QString();
    }
}

bool ViewSaver::write(const Bitmap &bitmap, const Target &target, const QString &source)
{
    const ZovFileInfo &original = window->bitmapView()->fileInfo();
    ZOV_SAVE_PARAMS params;
    target.options->toZovSaveOptionsEx(&params, target.format, bitmap.type(), original.info.jpegQuality);
    // Who has not chosen a file has not been asked for a quality either.
    if (!target.replaced && !AppSettings::instance()->showWriteSettings)
        Loss::keepLossless(original, &params);
    const auto replaced = target.replaced
        ? target.replaced
        : askDisk([shown = window->currentFilename(), path = target.path] { return ExportTarget(shown, path); });
    if (!replaced)
        return false;
    // Without a source the target keeps its own attributes.
    MySaveProcess process(target.path, target.as, *replaced, bitmap, params, source.isEmpty());
    process.isInPlace = target.path == window->currentFilename();
    runSaveProcess(process, bitmap, source);
    while (process.status == ZOV_NAME_TAKEN) {
        process.as
            = process.isInPlace ? platform::WriteAs::thisFile(target.path) : platform::WriteAs::thisName(target.path);
        const QString text = tr("Another program has just written <%1>!").arg(target.path);
        if (!confirmWarning(window, tr("Confirm Save"), text + "\n\n" + tr("Do you want to overwrite it?")))
            return false;
        runSaveProcess(process, bitmap, source);
    }
    if (process.status != ZOV_OK) {
        showMessage(window, tr("Error"),
            tr("An error occurred during saving!") + '\n' + reasonOf(process.status) + "\n\n" + target.path,
            QMessageBox::Critical);
        return false;
    }
    writtenWithLoss = Loss::of(original, nullptr, params) & Loss::Quality;
    if (process.isInPlace)
        window->files()->noteVersion();
    if (!process.sidecarFollows)
        showMessage(window, tr("Save"), tr("The XMP sidecar could not be changed") + "\n\n" + target.path);
    if (const int cleanFlags = process.edits.cleaned())
        nameFilesThatStillTell(window, { target.path }, cleanFlags);
    ViewSettings *settings = ViewSettings::instance();
    if (target.formatChosen)
        (isNewPicture() ? settings->newPictureFormat : settings->defaultFormat) = zovGetFormatName(target.format);
    emit window->fileChanged(target.path);
    return true;
}

// From now on the shown image is that file.
void ViewSaver::adopt(const Target &target)
{
    SaveSettings *programsOwn = &LoadOptions::instance()->saveSettings;
    optionsOfCopy = *target.options;
    optionsOfShown = optionsOfCopy == *programsOwn ? programsOwn : &optionsOfCopy;
    MyBitmapView *view = window->bitmapView();
    ZovFileInfo &file = view->fileInfo();
    view->completeFileInfo();
    view->noteMetadataSaved();
    if (const auto forgetOldPixels = forgetterFor(view->bitmap()))
        forgetOldPixels(&file.info.metadata);
    file.content = ZovFileInfo::Image;
    file.info.formatIndex = target.format;
    file.info.fileSize = QFileInfo(target.path).size();
    file.info.flags &= ~(ZOV_INFO_DAMAGED | ZOV_INFO_UNREAD);
    file.info.holds = ZOV_HOLDS_NO_MORE | (writtenWithLoss ? ZOV_CODED_WITH_LOSS : 0);
    lossesWhenLoaded = 0;
    window->files()->adoptFile(target.path);
    window->follower()->noteFile(writtenWithLoss ? Bitmap() : view->bitmap());

    // One page of several has become a file of its own.
    if (lossesInPlace() & Loss::Pages)
        window->view()->set(target.path, false, true);
}

#include "moc_viewsaver.cpp"
