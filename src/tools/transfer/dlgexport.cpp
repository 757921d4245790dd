/*
 * Shows a picture beside the result of encoding it, and saves that encoded file. A change to a
 * control marks the current job as outdated and restarts a delay timer; when the timer fires, the
 * controls are read into a recipe and a new ExportJob encodes it on another thread. The finished
 * job supplies the result view, the size label, the palette for the transparency dialog and the
 * file that saving copies to its target. Within init, tabs come first, then stored settings, then
 * the connections of the controls, so that restoring a value doesn't count as a change by the
 * user.
 */
#include "tools/transfer/dlgexport.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/jobsettings.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "core/viewsettings.h"
#include "image/loadoptions.h"
#include "image/losses.h"
#include "image/pictureload.h"
#include "image/sidecarplaces.h"
#include "image/zovfrontend.h"
#include "items/model/temporaryfilelist.h"
#include "metadata/xmp/xmppackets.h"
#include "platform/filecopy.h"
#include "platform/paths.h"
#include "tools/adjust/dlgpalette.h"
#include "ui_dlgexport.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/files/options/panels/writepanels.h"
#include "views/files/savefiledialog.h"
#include "views/picture/linkedviews.h"
#include "views/picture/mybitmapview.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/forms.h"
#include "widgets/longwork.h"
#include "widgets/notice.h"

#include <QMessageBox>
#include <QProgressBar>
#include <QScopedValueRollback>
#include <QtConcurrentRun>

// While a slider is dragged nothing is encoded.
static const int delayAfterChange = 500;

// One row for each tab, in the order of the tabs; rows whose format isn't available get no tab.
// The modes from firstMode to lastMode are offered without gaps, so they must be neighbours in
// ExportColorMode: GIF gets seven modes, from black and white to 256 colors, and JPEG two,
// greyscale and true color.
static const struct ExportFormatEntry {
    KnownFormat::Id format;
    ExportColorMode firstMode, lastMode;
} formatEntries[] = {
    { KnownFormat::Gif, BlackAndWhite, Colors256 },
    { KnownFormat::Jpeg, Greyscale, TrueColor },
    { KnownFormat::Jp2, Greyscale, TrueColor },
    { KnownFormat::JpegXl, Greyscale, TrueColor },
    { KnownFormat::Png, BlackAndWhite, TrueColor },
    { KnownFormat::Tiff, BlackAndWhite, TrueColor },
    { KnownFormat::WebP, Greyscale, TrueColor },
    { KnownFormat::Heic, Greyscale, TrueColor },
};

// Indexed by the number of an ExportColorMode, so the order has to match that enum. The texts are
// only marked here; onTabChanged translates them.
static const char *const colorModeNames[] = { QT_TRANSLATE_NOOP("DlgExport", "Black&White"),
    QT_TRANSLATE_NOOP("DlgExport", "8 colors"), QT_TRANSLATE_NOOP("DlgExport", "16 colors"),
    QT_TRANSLATE_NOOP("DlgExport", "32 colors"), QT_TRANSLATE_NOOP("DlgExport", "64 colors"),
    QT_TRANSLATE_NOOP("DlgExport", "128 colors"), QT_TRANSLATE_NOOP("DlgExport", "256 colors"),
    QT_TRANSLATE_NOOP("DlgExport", "Grayscale"), QT_TRANSLATE_NOOP("DlgExport", "16m") };

DlgExport::DlgExport(QWidget *parent)
    : QDialog(parent, Qt::Dialog | Qt::WindowMaximizeButtonHint | Qt::WindowCloseButtonHint)
    , ui(std::make_unique<Ui::DlgExportClass>())
    , progressBar(new QProgressBar)
{
    ui->setupUi(this);
    for (MyBitmapView *view : { ui->spreview->view(), ui->dpreview->view() }) {
        view->setZoomFilters(0, -1);
        view->setFit(MyBitmapView::FitLarger);
        view->setButtonAction(0, MyBitmapView::PanAction);
    }
    progressBar->setTextVisible(false);
    progressBar->setMaximumHeight(12);
    progressBar->hide();
    ui->dpreview->setOverlay(progressBar);
    // Each start replaces the one before, so a run of quick changes leads to a single encoding,
    // after the last of them.
    previewTimer.setSingleShot(true);
    progressTimer.setInterval(50);
}

DlgExport::~DlgExport()
{
    // The worker holds its own reference to the job, so the dialog can go at once without waiting.
    // The flag asks the encoding to end early, as nobody will look at its result.
    if (job)
        job->stop = true;
}

// Keeps panels parallel to the tabs: the index in one is the index in the other. The JPEG tab
// already exists in the form, so GIF goes in at 0 and pushes it to 1, and JPEG 2000 then goes in
// at 2. Without GIF, JPEG stays at 0.
void DlgExport::addTabs()
{
    for (const ExportFormatEntry &entry : formatEntries) {
        const int format = knownFormatIndex(entry.format);
        if (entry.format == KnownFormat::Jpeg) {
            panels.append(nullptr); // the form's own tab
        } else if (isKnownFormatAvailable(entry.format)) {
            DlgWriteSettingsPanel *panel = createWritePanel(format);
            ui->tabWidget->insertTab(panels.size(), panel, panel->windowTitle());
            panels.append(panel);
        }
    }
    moveToEndOfTabOrder({ ui->gbColor, ui->gbMetadata, ui->pbSave, ui->pbClose });
}

// Finds the row of a tab by counting only the available formats. With JPEG 2000 missing, tab 2
// passes GIF (2 to 1) and JPEG (1 to 0), skips JPEG 2000 without counting it and ends at JPEG XL.
// A tab beyond the last one would run off the table.
static const ExportFormatEntry &entryOfTab(int tab)
{
    const ExportFormatEntry *entry = formatEntries;
    while (tab > 0 || !isKnownFormatAvailable(entry->format))
        tab -= isKnownFormatAvailable((entry++)->format);
    return *entry;
}

// Jpegli has no tab of its own. It is a second encoder behind the JPEG tab, chosen by the check
// box and only where it is available.
int DlgExport::currentFormat() const
{
    const KnownFormat::Id format = entryOfTab(ui->tabWidget->currentIndex()).format;
    const bool isJpegli
        = format == KnownFormat::Jpeg && ui->cbUseJPEGLI->isChecked() && isKnownFormatAvailable(KnownFormat::Jpegli);
    return knownFormatIndex(isJpegli ? KnownFormat::Jpegli : format);
}

bool DlgExport::init(const PictureSource &picture, uint knownLosses, ForgetOldPixels forget)
{
    forgetOldPixels = forget;
    fileName = picture.path;
    lossesOfFile = knownLosses;
    if (!showSource(picture)) {
        showMessage(parentWidget(), tr("Problem"), tr("This is not an image file"));
        return false;
    }
    // Inserting tabs can change the current index, so this comes before the connection to
    // onTabChanged.
    addTabs();
    connect(ui->tabWidget, &QTabWidget::currentChanged, this, &DlgExport::onTabChanged);
    connect(ui->cbMode, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgExport::onModeChanged);
    restoreSettings();
    connectControls();

    // The dialog can be destroyed while exec() runs its event loop. After that no member may be
    // touched, hence the test before saveSettings.
    const QPointer<DlgExport> alive = this;
    if (exec() != Accepted || !alive)
        return false;
    saveSettings();
    return true;
}

// Uses the pixels that came with the picture, such as edited ones, and loads the file only when
// there are none. The size shown is that of the file on disk in either case, and the label stays
// empty when it isn't known.
bool DlgExport::showSource(const PictureSource &picture)
{
    MyBitmapView *source = ui->spreview->view(), *result = ui->dpreview->view();
    const Bitmap shown = picture.bitmap.isNull() ? askForPicture(picture, { LoadColors::OfTheFile }) : picture.bitmap;
    if (shown.isNull())
        return false;
    source->setBitmap(fileName, shown, ZovFileInfo());
    const qint64 size = askForFacts(fileName).value_or(platform::FileFacts()).size;
    ui->lSLabel->setText(size > 0 ? formatFileSize(size) : QString());
    ui->lDLabel->setMinimumHeight(ui->lSLabel->sizeHint().height()); // or the result would be the higher picture
    // So that the two agree in place and zoom from the beginning.
    result->setBitmap(fileName, source->bitmap(), ZovFileInfo());
    linkViews(source, result);
    return true;
}

void DlgExport::connectControls()
{
    // The zoom buttons address the source view alone; the result follows through the link made in
    // showSource.
    const MyBitmapView *source = ui->spreview->view();
    connect(ui->tbZoomIn, &QToolButton::clicked, source, &MyBitmapView::zoomIn);
    connect(ui->tbZoomOut, &QToolButton::clicked, source, &MyBitmapView::zoomOut);
    connect(ui->tbZoom, &QToolButton::clicked, source, &MyBitmapView::zoom100);
    connect(ui->tbBestFit, &QToolButton::clicked, source, &MyBitmapView::bestFit);

    for (const DlgWriteSettingsPanel *panel : qAsConst(panels)) {
        if (panel)
            connect(panel, &DlgWriteSettingsPanel::settingsChanged, this, &DlgExport::onUpdate);
    }
    // The color mode isn't in this list because onModeChanged ends in onUpdate itself.
    onEveryChange({ ui->cbDither, ui->sbJpegQuality, ui->cbJpegOptimize, ui->cbKeepExif, ui->cbKeepIptc, ui->cbKeepXmp,
                      ui->cbJpegProgressive, ui->sbJpegFactor, ui->cbJpegMethod, ui->cbJpegSampling, ui->cbUseJPEGLI,
                      ui->cbUseXYB },
        this, [this] { onUpdate(); });
    connect(ui->tbRefresh, &QToolButton::clicked, this, &DlgExport::onRefresh);
    connect(ui->tbAutoRefresh, &QToolButton::clicked, this, &DlgExport::onUpdate);
    connect(ui->pbTransparency, &QPushButton::clicked, this, &DlgExport::onTransparency);
    connect(ui->pbSave, &QPushButton::clicked, this, &DlgExport::onSave);
    // Closing counts as accepting, so the settings are kept without a file being written. Leaving
    // by Escape rejects the dialog and init then skips saveSettings.
    connect(ui->pbClose, &QPushButton::clicked, this, &QDialog::accept);
    connect(&previewTimer, &QTimer::timeout, this, &DlgExport::onTimer);
    connect(&encoder, &QFutureWatcher<void>::finished, this, &DlgExport::onEncoded);
    // The job can be used without a test for null, since the timer is started only after onTimer
    // has made one.
    connect(&progressTimer, &QTimer::timeout, this, [this] { progressBar->setValue(job->percent); });
}

void DlgExport::restoreSettings()
{
    const std::unique_ptr<QSettings> store = AppSettings::instance()->openSettings();
    store->beginGroup("Export");
    restoreDialogSize(this, store->value("geometry").toByteArray());
    ui->tbAutoRefresh->setChecked(store->value("auto", true).toBool());
    // The default of 1 is the JPEG tab as long as GIF is available.
    ui->tabWidget->setCurrentIndex(store->value("current", 1).toInt());
    const bool hasJpegli = isKnownFormatAvailable(KnownFormat::Jpegli);
    ui->cbUseJPEGLI->setChecked(hasJpegli && store->value("useJPEGLI", false).toBool());
    ui->cbUseJPEGLI->setVisible(hasJpegli);
    ui->cbUseXYB->setVisible(hasJpegli);
    store->endGroup();
    enableWith(ui->cbUseJPEGLI, { ui->cbUseXYB });
    linkSlider(ui->hsJpegQuality, ui->sbJpegQuality);
    // If the stored tab is already the current one, setCurrentIndex sends no signal and the mode
    // box would stay empty. The call may also start the first preview, but its timer can't fire
    // before the event loop runs, when all the options below are in place.
    onTabChanged(ui->tabWidget->currentIndex());

    // Reading save options also sets a switch that belongs to the program's own ones.
    const QScopedValueRollback<bool> programsOwn(LoadOptions::instance()->useOriginalJPEGQuality);
    SaveSettings options;
    options.readSave("ExportSettings", store.get());
    ui->sbJpegQuality->setValue(options.JPEGQuality);
    ui->cbJpegOptimize->setChecked(options.JPEGOptimizeHuffmanTable);
    ui->cbKeepExif->setChecked(options.keepEXIF);
    ui->cbKeepIptc->setChecked(options.keepIPTC);
    ui->cbKeepXmp->setChecked(options.keepXMP);
    ui->cbJpegProgressive->setChecked(options.JPEGProgressive);
    ui->sbJpegFactor->setValue(options.JPEGSmoothFactor);
    ui->cbJpegMethod->setCurrentIndex(options.JPEGDCTMethod);
    ui->cbJpegSampling->setCurrentIndex(options.JPEGSubSampling);
    ui->cbUseXYB->setChecked(options.useXYB);
    for (DlgWriteSettingsPanel *panel : qAsConst(panels)) {
        if (panel)
            panel->setOptions(options);
    }
}

// Stores the options of every tab and not just of the current one, because getOptions asks all the
// panels. The Export group is closed first, so that ExportSettings is no subgroup of it.
void DlgExport::saveSettings()
{
    const std::unique_ptr<QSettings> store = AppSettings::instance()->openSettings();
    store->beginGroup("Export");
    store->setValue("geometry", saveGeometry());
    store->setValue("auto", ui->tbAutoRefresh->isChecked());
    store->setValue("current", ui->tabWidget->currentIndex());
    store->setValue("useJPEGLI", ui->cbUseJPEGLI->isChecked());
    store->endGroup();
    SaveSettings options;
    getOptions(options);
    options.writeSave("ExportSettings", store.get());
}

void DlgExport::getOptions(SaveSettings &options) const
{
    options.JPEGRebuildThumb = false;
    options.JPEGQuality = ui->sbJpegQuality->value();
    options.JPEGOptimizeHuffmanTable = ui->cbJpegOptimize->isChecked();
    options.keepEXIF = ui->cbKeepExif->isChecked();
    options.keepIPTC = ui->cbKeepIptc->isChecked();
    options.keepXMP = ui->cbKeepXmp->isChecked();
    options.JPEGProgressive = ui->cbJpegProgressive->isChecked();
    options.JPEGSmoothFactor = ui->sbJpegFactor->value();
    options.JPEGDCTMethod = ui->cbJpegMethod->currentIndex();
    options.JPEGSubSampling = ui->cbJpegSampling->currentIndex();
    options.useXYB = ui->cbUseXYB->isChecked();
    for (DlgWriteSettingsPanel *panel : panels) {
        if (panel)
            panel->getOptions(options);
    }
}

// A snapshot of the controls, taken on the GUI thread so that the worker never reads a widget. The
// color mode comes from the data of the item, since its index depends on the tab: index 0 is black
// and white for PNG but greyscale for JPEG.
ExportRecipe DlgExport::recipe() const
{
    ExportRecipe recipe;
    recipe.format = currentFormat();
    recipe.colorMode = ui->cbMode->currentData().toInt();
    recipe.dithering = ui->cbDither->currentIndex();
    recipe.palette = editedPalette;
    getOptions(recipe.options);
    return recipe;
}

void DlgExport::onTabChanged(int tab)
{
    const ExportFormatEntry &entry = entryOfTab(tab);
    {
        // Filling the box would otherwise call onModeChanged for passing states. It is called once
        // below instead, with the last and richest mode selected.
        const QSignalBlocker blocker(ui->cbMode);
        ui->cbMode->clear();
        for (int mode = entry.firstMode; mode <= entry.lastMode; ++mode)
            ui->cbMode->addItem(tr(colorModeNames[mode]), mode);
        ui->cbMode->setCurrentIndex(ui->cbMode->count() - 1);
    }
    onModeChanged(ui->cbMode->currentIndex());
}

// Offers the ditherings that suit the mode. Their index goes into the recipe, so its meaning
// depends on the mode: 0 is "None" for black and white but "Adaptive" for 8 to 256 colors.
// Greyscale and true color have none, which leaves the box empty and disabled.
void DlgExport::onModeChanged(int index)
{
    const int mode = ui->cbMode->itemData(index).toInt();
    QStringList ditherings;
    if (mode == BlackAndWhite)
        ditherings << tr("None") << tr("Pattern") << tr("Floyd-Steinberg") << tr("Halftone 45") << tr("Halftone 90");
    else if (mode <= Colors256)
        ditherings << tr("Adaptive") << tr("Pattern") << tr("Floyd-Steinberg");
    {
        const QSignalBlocker blocker(ui->cbDither);
        ui->cbDither->clear();
        ui->cbDither->addItems(ditherings);
    }
    ui->cbDither->setEnabled(!ditherings.isEmpty());
    ui->pbTransparency->setEnabled(mode >= Colors8 && mode <= Colors256);
    // An edited palette belongs to the mode it was made for, so a change of mode or tab drops it.
    editedPalette = BitmapPalette();
    onUpdate();
}

void DlgExport::onUpdate()
{
    // Set even when automatic refresh is off, so that finishPreview encodes anew before saving.
    upToDate = false;
    if (ui->tbAutoRefresh->isChecked())
        previewTimer.start(delayAfterChange);
}

void DlgExport::onRefresh()
{
    upToDate = false;
    previewTimer.start(delayAfterChange);
}

// Starts a job for the present state of the controls. Only one runs at a time: if the last is
// still busy, it is told to stop and the timer tries again 50 ms later.
void DlgExport::onTimer()
{
    if (encoder.isRunning()) {
        job->stop = true;
        previewTimer.start(progressTimer.interval());
        return;
    }
    job = std::make_shared<ExportJob>();
    job->source = ui->spreview->view()->bitmap();
    job->forgetOldPixels = forgetOldPixels;
    job->recipe = recipe();
    job->path = job->folder.filePath(QString("lumora.") + zovGetFormatDefaultExtension(job->recipe.format));
    // True from the start of the encoding, not from its end: it tells that the job matches the
    // controls. Whoever needs the result must still wait for the encoder.
    upToDate = true;
    progressBar->setValue(0);
    progressBar->show();
    progressTimer.start();
    // The closure holds a shared pointer of its own, so the job outlives both the dialog and its
    // replacement by a newer job.
    encoder.setFuture(QtConcurrent::run(withSettings([job = job] { job->run(); })));
}

void DlgExport::onEncoded()
{
    progressTimer.stop();
    progressBar->hide();
    // A stopped job leaves the earlier preview and size in place.
    if (job->stop)
        return;
    if (!job->result.isNull())
        applyBitmapToView(ui->dpreview->view(), job->result);
    ui->lDLabel->setText(job->status == ZOV_OK ? formatFileSize(QFileInfo(job->path).size()) : QString());
}

// False when the picture can't be encoded.
bool DlgExport::finishPreview()
{
    // Blocks until the encoder is done, and passes a stop by the user on to the job. The job and
    // the future are captured at each call, so the second wait below watches the new job and not
    // the old one.
    const auto waitForEncoder = [this] {
        runLongWork(tr("Saving image..."), [job = job, future = encoder.future()](LongWork &work) {
            for (; !future.isFinished(); QThread::msleep(5)) {
                if (work.stop)
                    job->stop = true;
            }
        });
    };
    previewTimer.stop();
    if (!upToDate) {
        if (encoder.isRunning())
            job->stop = true;
        waitForEncoder();
        // Called directly instead of through the timer. The old job has ended by now, so this
        // starts the new one at once.
        onTimer();
    }
    waitForEncoder();
    return job->status == ZOV_OK;
}

void DlgExport::onTransparency()
{
    const QPointer<DlgExport> alive = this;
    if (!finishPreview() || !alive)
        return;
    // The palette is a product of the encoding, which is why the preview had to be finished first.
    // The dialog edits a copy; only an accepted one goes into the next recipe.
    BitmapPalette palette = job->palette;
    const QPointer<DlgPalette> dialog = new DlgPalette(this);
    const bool accepted = dialog->exec(palette);
    delete dialog;
    if (!accepted || !alive)
        return;
    editedPalette = palette;
    onUpdate();
}

// Replaces the extension, then picks the folder: /p/a.png becomes a.jpg in the folder for results
// or in saveFolder. The latter is joined without a separator, so it has to end in one.
QString DlgExport::suggestedPath(const QString &extension) const
{
    const ViewSettings *settings = ViewSettings::instance();
    const QString name = fileName.left(fileName.lastIndexOf('.')) + '.' + extension;
    const bool hasFolder = name.contains('/');
    return hasFolder && (settings->saveUseOrg || settings->saveFolder.isEmpty())
        ? TemporaryFileList::instance()->folderForResults(name) + fileNameOfPath(name)
        : settings->saveFolder + fileNameOfPath(name);
}

void DlgExport::onSave()
{
    const QString extension = zovGetFormatDefaultExtension(currentFormat());
    const QPointer<DlgExport> alive = this;
    const QString suggested = suggestedPath(extension);
    const QPointer<QFileDialog> dialog
        = newSaveDialog(this, tr("Save File"), proposedPath(suggested, fileName), extension);
    // Only beside the source is the name of a copy needed. A dialog of the desktop has no such field.
    if (auto *name = dialog->findChild<QLineEdit *>("fileNameEdit")) {
        // Proposes a new name for each folder entered, but only while the field still holds the
        // last proposal. A name typed by the user is left alone.
        connect(dialog, &QFileDialog::directoryEntered, name, [=, proposed = name->text()]() mutable {
            if (name->text() != proposed)
                return;
            const QString path = dialog->directory().filePath(fileNameOfPath(suggested));
            proposed = fileNameOfPath(proposedPath(path, fileName));
            name->setText(proposed);
            name->selectAll();
        });
    }
    const auto target = chooseExportTarget(dialog, fileName, [this](const ExportTarget &file) {
        return file.losses(ui->spreview->view()->bitmap().zovBitmap(), exportParams(recipe()), lossesOfFile);
    });
    delete dialog;
    if (!alive || !target)
        return;
    if (!ViewSettings::instance()->saveUseOrg)
        ViewSettings::instance()->saveFolder = folderOfPath(target->path);
    bool written = finishPreview();
    // After a stop by the user the dialog stays open without an error message.
    if (!alive || job->stop)
        return;
    // The finished preview is copied, not encoded again, so the file is exactly the one whose size
    // was shown.
    if (written)
        runLongWork(tr("Saving image..."),
            [&, from = job->path](LongWork &) { written = platform::copyFile(from, target->path, target->as); });
    if (!alive)
        return;
    if (!written) {
        showMessage(this, tr("Error"), tr("An error occurred during saving!"), QMessageBox::Critical);
        return;
    }
    // Only after the copy has succeeded may the replaced file be forgotten and the sidecar follow.
    // A sidecar that can't be changed brings a message but doesn't undo the export.
    bool sidecarFollows = true;
    runLongWork(tr("Saving image..."), [&](LongWork &) {
        target->forgetReplaced();
        sidecarFollows = letSidecarFollowCopy(target->path, target->exists ? forgetOldPixels : nullptr);
    });
    if (alive && !sidecarFollows)
        showMessage(this, tr("Save File"), tr("The XMP sidecar could not be changed") + "\n\n" + target->path);
    if (!alive)
        return;
    // Set only on success, so exportedFile() stays empty after a mere close. For the source itself
    // the path keeps the form in which it was given to init.
    targetPath = target->isSource ? fileName : target->path;
    accept();
}

#include "moc_dlgexport.cpp"
