/*
 * Collects the options of a slideshow in a form, keeps them in the settings between runs, and
 * hands them to a Slideshow window or to a slideshow file. bind() ties options to widgets, and
 * both directions pass through it: showOptions() fills the form from a record, currentOptions()
 * makes a new record from the form. The transitions, their duration, the audio path and the
 * exchange folder are kept in members beside the form. execForFiles() opens the form, while
 * execForFolder() starts a show from the stored settings without one.
 */
#include "tools/slideshow/dlgslideshow.h"
#include "ui_dlgslideshow.h"

#include "core/filetypemanager.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "platform/session.h"
#include "tools/actions/positions.h"
#include "tools/slideshow/dlgtransitioneffects.h"
#include "tools/slideshow/slideshow.h"
#include "tools/slideshow/slideshowlaunch.h"
#include "widgets/filedialogs.h"
#include "widgets/formbinder.h"
#include "widgets/notice.h"

#include <QPointer>

// Both the form and execForFolder() read this group, so a show started without the form follows
// what onClose() last wrote.
static const char settingsGroup[] = "Slideshow";

DlgSlideshow::DlgSlideshow(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgSlideshow>())
{
    ui->setupUi(this);
    ui->cbOnTop->setEnabled(platform::canKeepOnTop());
    ui->teInfo->setPresetsVisible(false);
    ui->teInfo->setFileIndexEnabled(true);
    ui->cpTextColor->alpha = ui->cpTextBackColor->alpha = true;
    ui->cbPosition->addItems(positionNames());
}

DlgSlideshow::~DlgSlideshow() = default;

void DlgSlideshow::execForFiles(const QStringList &files)
{
    // The connections stand before the settings are loaded, so a radio button switched by
    // restoreSettings() already signals to whatever is connected here.
    connectControls();
    restoreSettings();
    ui->wFilelist->addFiles(files);
    // The dialog frees itself on closing, so it has to be made with new, and a plain pointer to it
    // is no good afterwards.
    setAttribute(Qt::WA_DeleteOnClose);
    setModal(false);
    show();
}

void DlgSlideshow::connectControls()
{
    enableWith(ui->rbFixed, { ui->sbWidth, ui->sbHeight, ui->label_3, ui->label_4 });
    enableWith(ui->rbUseTimer, { ui->sbTimer });
    // Goes to onStart() and not to accept(), so the form stays open after a show has been started.
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &DlgSlideshow::onStart);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    // QDialog turns Escape and the window's close button into reject() as well, so the settings
    // are saved on these ways out too.
    connect(this, &QDialog::rejected, this, &DlgSlideshow::onClose);
    connect(ui->pbOpen, &QPushButton::clicked, this, &DlgSlideshow::onOpen);
    connect(ui->pbSave, &QPushButton::clicked, this, &DlgSlideshow::onSave);
    connect(ui->tbTransition, &QToolButton::clicked, this, &DlgSlideshow::onTransition);
    connect(ui->tbAudio, &QToolButton::clicked, this, &DlgSlideshow::onChooseAudio);
}

void DlgSlideshow::restoreSettings()
{
    SettingsHelper helper(settingsGroup);
    QSettings &settings = helper.settings();
    restoreDialogSize(this, settings.value("geometry").toByteArray());
    ui->wFilelist->restoreSettings(&settings);
    SlideshowOptions options;
    readSlideshowSettings(settings, options);
    showOptions(options);
    exchangeFolder = settings.value("dstPath").toString();
    audioFile = settings.value("audiofilename").toString();
    ui->cbAudio->setChecked(settings.value("useAudio").toBool());
    ui->cbRelativePath->setChecked(settings.value("relativePath").toBool());
}

// The counterpart of restoreSettings(): a key added to one needs its partner in the other. The
// audio path is written from the member and not from the options, so it is remembered even while
// its box is off.
void DlgSlideshow::onClose()
{
    SettingsHelper helper(settingsGroup);
    QSettings &settings = helper.settings();
    settings.setValue("geometry", saveGeometry());
    writeSlideshowSettings(settings, currentOptions());
    settings.setValue("dstPath", exchangeFolder);
    settings.setValue("audiofilename", audioFile);
    settings.setValue("useAudio", ui->cbAudio->isChecked());
    settings.setValue("relativePath", ui->cbRelativePath->isChecked());
    ui->wFilelist->saveSettings(&settings);
}

// The binder decides which way the values go. An option that is missing both here and in
// currentOptions() reaches neither a show nor the settings with the user's value.
void DlgSlideshow::bind(const FormBinder &form, SlideshowOptions &options) const
{
    form.field(ui->cbRandom, options.randomOrder);
    form.field(ui->cbLoop, options.loop);
    form.field(ui->cbStretch, options.stretch);
    form.field(ui->cbTitlebar, options.titleBar);
    form.field(ui->cbOnTop, options.onTop);
    form.field(ui->cbTransition, options.useEffects);
    form.field(ui->cpBackColor, options.backgroundColor);
    form.field(ui->sbTimer, options.timer);
    form.field(ui->sbWidth, options.winWidth);
    form.field(ui->sbHeight, options.winHeight);
    // Two radio buttons share one bool. With useTimer false the show moves on by key or click;
    // with fullScreen false it takes winWidth and winHeight.
    form.either(ui->rbUseTimer, ui->rbUseKeyboard, options.useTimer);
    form.either(ui->rbFullscreen, ui->rbFixed, options.fullScreen);
    form.field(ui->cbTextBackColor, options.useTextBackColor);
    form.field(ui->cpTextBackColor, options.textBackColor);
    form.field(ui->cpTextColor, options.textColor);
    form.field(ui->pbFont, options.font);
    form.field(ui->gbInfo, options.showInfo);
    form.field(ui->cbPosition, options.textPosition);
    form.field(ui->cbAutoHide, options.cursorAutoHide);
    form.field(ui->sbOpacity, options.opacity);
}

// Builds a fresh record on each call, so onStart() can expand the folders in its copy while the
// list in the form stays as it is.
SlideshowOptions DlgSlideshow::currentOptions() const
{
    SlideshowOptions options;
    bind(FormBinder::Store, options);
    options.info = ui->teInfo->text();
    options.files = ui->wFilelist->fileNames();
    options.effects = effects;
    options.effectDuration = effectDuration;
    // Slideshow plays a background sound only if this path isn't empty, so leaving it out is what
    // switches the sound off.
    if (ui->cbAudio->isChecked())
        options.audioFile = audioFile;
    return options;
}

// Takes a copy, since bind() wants a writable record even when it only loads the form. Files and
// audio are left to the caller.
void DlgSlideshow::showOptions(SlideshowOptions options)
{
    bind(FormBinder::Load, options);
    ui->teInfo->setText(options.info, QString());
    effects = options.effects;
    effectDuration = options.effectDuration;
}

void DlgSlideshow::onStart()
{
    SlideshowOptions options = currentOptions();
    if (options.files.isEmpty()) {
        ui->tabWidget->setCurrentWidget(ui->tab);
        return showMessage(this, windowTitle(), tr("Please add the pictures first."));
    }
    // If the form is closed and deleted before expandFolderEntries() returns, the guard is null
    // and no show is started with a dead parent.
    const QPointer<DlgSlideshow> alive = this;
    // The show deletes itself when it closes, so nobody keeps the pointer. A fullscreen one
    // belongs to this form and opens on its screen; a windowed one has no parent, opens on the
    // primary screen and outlives the form.
    if (expandFolderEntries(options) && alive)
        new Slideshow(options, options.fullScreen ? this : nullptr);
}

void DlgSlideshow::execForFolder(QWidget *parent, const QString &folder)
{
    SlideshowOptions options;
    {
        // The block ends the helper before the folder is expanded, so it isn't held during that
        // work. The audio path counts only while useAudio is set, as in currentOptions().
        const SettingsHelper helper(settingsGroup);
        readSlideshowSettings(helper.settings(), options);
        if (helper.settings().value("useAudio").toBool())
            options.audioFile = helper.settings().value("audiofilename").toString();
    }
    options.files = QStringList(folder);
    const QPointer<QWidget> alive = parent;
    if (expandFolderEntries(options) && alive)
        new Slideshow(options, parent);
}

// A cancelled dialog or a failed read leaves the form as it was. Otherwise the options replace
// those in the form, while the files go to addFiles() without the list being cleared first.
void DlgSlideshow::onOpen()
{
    const QString path = chooseOpenFile(this, tr("Import Slideshow"), exchangeFolder, "*.sld");
    SlideshowOptions options;
    if (path.isEmpty() || !openSlideshowFile(this, path, options))
        return;
    exchangeFolder = QFileInfo(path).path();
    showOptions(options);
    ui->wFilelist->addFiles(options.files);
    audioFile = options.audioFile;
    // An imported show without audio unchecks the box, and the path remembered until now is gone.
    ui->cbAudio->setChecked(!audioFile.isEmpty());
}

// With no folder remembered, the dialog starts in that of the first entry. value(0) yields an
// empty string for an empty list, so nothing has to be tested.
void DlgSlideshow::onSave()
{
    // Relative paths want it beside its pictures.
    const QString start
        = exchangeFolder.isEmpty() ? folderOfPath(currentOptions().files.value(0)) : exchangeFolder + '/';
    // Only by its suffix is the file known as a slideshow.
    const QString path = chooseSaveFile(this, tr("Export Slideshow"), start, "sld");
    if (path.isEmpty())
        return;
    // Set before writing, so the next dialog starts here even if the file couldn't be written.
    exchangeFolder = QFileInfo(path).path();
    if (!writeSlideshowFile(path, currentOptions(), ui->cbRelativePath->isChecked()))
        showMessage(this, windowTitle(), tr("The slideshow could not be saved:") + '\n' + path);
}

void DlgSlideshow::onTransition()
{
    // execForEffects() changes the two members itself when the user agrees. Should the dialog die
    // with its parent meanwhile, the guard is null, and deleting null does nothing.
    const QPointer<DlgTransitionEffects> dialog = new DlgTransitionEffects(this);
    dialog->execForEffects(effects, effectDuration);
    delete dialog;
}

void DlgSlideshow::onChooseAudio()
{
    // Turns a list such as "mp3 ogg" into the filter "*.mp3 *.ogg". Without trimming, a blank at
    // either end would add a pattern with no suffix.
    const QString suffixes = FileTypeManager::instance()->extensions(FileTypeManager::Audio).trimmed();
    const QString path = chooseOpenFile(this, QCoreApplication::translate("Misc", "Choose audio file"), audioFile,
        QCoreApplication::translate("Audio", "Audio Files") + " (*." + QString(suffixes).replace(' ', " *.") + ");;"
            + QCoreApplication::translate("Misc", "All Files") + " (*)");
    if (path.isEmpty())
        return;
    audioFile = path;
    // currentOptions() ignores the path while the box is off, so choosing a file switches it on.
    ui->cbAudio->setChecked(true);
}

#include "moc_dlgslideshow.cpp"
