/*
 * Lets the user edit a CaptureSettings record. exec() lays the stored settings over the first
 * choice, shows them, and on OK reads the widgets back, stores the result and hands it to the
 * caller. One function, bind(), links widgets and record in both directions, and listFields() does
 * the same for record and stored settings. The constructor offers only what the desktop can do,
 * and bind() moves a stored choice away from what is disabled.
 */
#include "app/capture/dlgcapture.h"
#include "ui_dlgcapture.h"

#include "app/capture/capture.h"
#include "core/formatlists.h"
#include "core/settingsfields.h"
#include "core/settingshelper.h"
#include "platform/hotkeys.h"
#include "platform/screen.h"
#include "widgets/diskanswer.h"
#include "widgets/formbinder.h"
#include "widgets/notice.h"

#include <QScreen>

// Serves loading and saving alike, so a field added here is handled both ways. The strings are the
// stored names: changing one loses what users have saved under it. The chosen window has no entry
// and is picked anew each time.
static void listFields(SettingsFields &fields, CaptureSettings &settings)
{
    fields.field("area", settings.area);
    fields.field("screen", settings.screen);
    fields.field("method", settings.method);
    fields.field("delay", settings.delay);
    fields.field("hotKey", settings.hotKey);
    fields.field("hideLm", settings.hideWindow);
    fields.field("withCursor", settings.withCursor);
    fields.field("toClipboard", settings.toClipboard);
    fields.field("playSound", settings.playSound);
    fields.field("openMethod", settings.openMethod);
    fields.field("outputFolder", settings.outputFolder);
    fields.field("outputFormat", settings.outputFormat);
}

// The values in place before the stored ones are read. They differ from the record's own defaults,
// which mean a hot key with no key set.
static CaptureSettings firstChoice()
{
    CaptureSettings settings;
    settings.method = CaptureSettings::Delay;
    settings.delay = 3;
    settings.hideWindow = true;
    settings.outputFormat = "png";
    return settings;
}

static void disable(std::initializer_list<QWidget *> fields, const QString &reason)
{
    for (QWidget *field : fields) {
        field->setEnabled(false);
        field->setToolTip(reason);
    }
}

DlgCapture::DlgCapture(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgCapture>())
{
    ui->setupUi(this);
    // Takes index 0, so that an index in this box is the same as settings.screen: 0 for all, else
    // counted from 1.
    ui->cbScreen->addItem(tr("All screens"));
    for (const QScreen *screen : QGuiApplication::screens()) {
        const QSize size = platform::screenArea(screen).size();
        const QString known
            = platform::seesWindows() ? tr("%1 x %2").arg(size.width()).arg(size.height()) : screen->name();
        // The count is taken before the item is added. With "All screens" already there, the first
        // screen gets number 1.
        ui->cbScreen->addItem(tr("Screen %1 (%2)").arg(ui->cbScreen->count()).arg(known));
    }
    for (const platform::WindowInfo &window : platform::topLevelWindows())
        ui->cbWindow->addItem(window.title, window.id);
    ui->rbWindow->setEnabled(ui->cbWindow->count() > 0);
    // Comes after the line that enables the window choice by the number of windows, so that this
    // one has the last word.
    if (!platform::seesWindows()) {
        disable({ ui->rbActiveWindow, ui->rbWindow, ui->cbCursor },
            tr("On this desktop only the whole screen can be captured, or a rectangle of it."));
    }
    if (!platform::takesHotKeys())
        disable({ ui->rbHotKey }, tr("This desktop lets no program have a key while another one is in use."));
    fillSaveFormatCombo(ui->cbFormat);

    enableWith(ui->rbDesktop, { ui->cbScreen });
    enableWith(ui->rbWindow, { ui->cbWindow });
    enableWith(ui->rbDelay, { ui->sbDelay });
    enableWith(ui->rbHotKey, { ui->keHotKey });
    enableWith(ui->rbSave, { ui->wFolder, ui->lFormat, ui->cbFormat });
}

DlgCapture::~DlgCapture() = default;

// Called once to load and once to store. The form knows the direction for simple fields; the
// widgets that it doesn't handle are treated by hand in the two branches below.
void DlgCapture::bind(FormBinder form, CaptureSettings &settings)
{
    form.choice(settings.area,
        { { ui->rbDesktop, CaptureSettings::Desktop }, { ui->rbActiveWindow, CaptureSettings::ActiveWindow },
            { ui->rbRectangle, CaptureSettings::Rectangle }, { ui->rbWindow, CaptureSettings::ChosenWindow } });
    form.field(ui->cbScreen, settings.screen);
    form.choice(
        settings.method, { { ui->rbDelay, CaptureSettings::Delay }, { ui->rbHotKey, CaptureSettings::HotKey } });
    form.field(ui->sbDelay, settings.delay);
    form.field(ui->cbHideWindow, settings.hideWindow);
    form.field(ui->cbCursor, settings.withCursor);
    form.field(ui->cbClipboard, settings.toClipboard);
    form.field(ui->cbSound, settings.playSound);
    form.choice(settings.openMethod,
        { { ui->rbView, CaptureSettings::ViewMode }, { ui->rbDraw, CaptureSettings::DrawMode },
            { ui->rbSave, CaptureSettings::SaveToFolder } });
    if (form.isLoading()) {
        ui->keHotKey->setKeySequence(QKeySequence(settings.hotKey));
        ui->wFolder->setFolder(settings.outputFolder);
        selectFormatByName(ui->cbFormat, settings.outputFormat);
        // What was chosen may not be there any more.
        for (const QRadioButton *area : { ui->rbWindow, ui->rbActiveWindow }) {
            // Settings saved on another desktop, or while windows were open, may name an area that
            // can't be chosen now. The whole desktop takes its place.
            if (!area->isEnabled() && area->isChecked())
                ui->rbDesktop->setChecked(true);
        }
        if (!ui->rbHotKey->isEnabled())
            ui->rbDelay->setChecked(true);
        // An index of -1, with nothing selected, becomes "All screens".
        ui->cbScreen->setCurrentIndex(qMax(ui->cbScreen->currentIndex(), 0));
    } else {
        // The box holds the window's id as item data; with no item this gives 0.
        settings.window = ui->cbWindow->currentData().toULongLong();
        settings.hotKey = ui->keHotKey->keySequence().toString();
        settings.outputFolder = ui->wFolder->folder();
        // The format is kept by its short name and not by its place in the list.
        settings.outputFormat = QString::fromLatin1(zovGetFormatName(currentFormatIndex(ui->cbFormat)));
    }
}

void DlgCapture::accept()
{
    // Only the fields of the chosen method and open mode are checked. Each failed check returns
    // without closing, so the user can correct the entry.
    if (ui->rbHotKey->isChecked() && ui->keHotKey->keySequence().isEmpty())
        showMessage(this, windowTitle(), tr("Press the key that shall capture the screen."));
    else if (ui->rbSave->isChecked() && !ui->wFolder->checkFolder())
        return;
    else if (ui->rbSave->isChecked() && !askForFacts(ui->wFolder->folder()).value_or(platform::FileFacts()).isDir)
        showMessage(this, windowTitle(), tr("Choose a folder for the captured pictures."));
    else
        QDialog::accept();
}

bool DlgCapture::exec(QWidget *parent, CaptureSettings &settings)
{
    // The nested event loop may outlive the parent, which deletes the dialog with it. The guarded
    // pointer is then null, and the result counts as cancelled.
    const QPointer<DlgCapture> dialog = new DlgCapture(parent);
    SettingsHelper helper("Capture");
    restoreDialogState(helper, dialog);
    CaptureSettings choice = firstChoice();
    SettingsFields load(helper.settings(), SettingsFields::Load);
    listFields(load, choice);
    dialog->bind(FormBinder::Load, choice);
    const bool accepted = dialog->QDialog::exec() == Accepted && dialog;
    if (accepted) {
        dialog->bind(FormBinder::Store, choice);
        SettingsFields save(helper.settings(), SettingsFields::Save);
        listFields(save, choice);
        saveDialogState(helper);
        // Reached only on OK: after a cancel the caller's record and the stored settings are
        // unchanged.
        settings = choice;
    }
    delete dialog;
    return accepted;
}

#include "moc_dlgcapture.cpp"
