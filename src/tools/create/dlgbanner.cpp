/*
 * Lets the user set up a banner before a live preview, then starts the job that writes the files.
 * run() leads through it: it restores the settings, shows the first picture, opens the dialog,
 * asks before originals are overwritten, stores the settings and runs BannerProcess. Changes to
 * the controls end in onUpdate(), which delays the work, and updateImage() draws the banner on the
 * unchanged `source`. `fitFont` decides whether the font size is computed from the band or taken
 * from the font button.
 */
#include "tools/create/dlgbanner.h"
#include "ui_dlgbanner.h"

#include "core/settingshelper.h"
#include "image/pictureload.h"
#include "items/model/temporaryfilelist.h"
#include "views/picture/mybitmapview.h"
#include "widgets/dlgmessage.h"
#include "widgets/formbinder.h"
#include "widgets/readerthread.h"

#include <QPointer>
#include <QScreen>
#include <QShortcut>

static const int previewDelay = 400;

bool runBannerDialog(DlgBanner *dialog, const PictureSources &pictures)
{
    return dialog->run(pictures);
}

static QString helpText()
{
    const QPair<QString, QString> shortcuts[] = {
        { DlgBanner::tr("Ctrl+Plus/Minus"), DlgBanner::tr("Increase/decrease font size by 2 points") },
        { DlgBanner::tr("Ctrl+Shift+Plus/Minus"), DlgBanner::tr("Increase/decrease banner size by 1%") },
        { DlgBanner::tr("Ctrl+S"), DlgBanner::tr("Start banner creation") },
    };
    QString text = "<p>" + DlgBanner::tr("All settings are those of the banner that you made last.") + "</p><p>"
        + DlgBanner::tr(
            "Several selected images can get the same banner at once. The text fits the banner until you choose a font, "
            "and then has the same size in all of them.")
        + "</p><p><b>" + DlgBanner::tr("Shortcuts") + "</b></p><table>";
    for (const auto &[keys, effect] : shortcuts)
        text += "<tr><td>" + keys + "&nbsp;&nbsp;</td><td>" + effect + "</td></tr>";
    return text + "</table>";
}

DlgBanner::DlgBanner(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgBanner>())
{
    ui->setupUi(this);
    setWhatsThis(helpText());
    ui->pbFont->setDrawInChosenFont(false);
    ui->lPreview->view()->setFit(MyBitmapView::FitLarger);
    ui->lPreview->view()->setZoomFilters(0, -1);
    previewTimer.setSingleShot(true);
    connect(&previewTimer, &QTimer::timeout, this, &DlgBanner::updateImage);
    connect(ui->teText, &QPlainTextEdit::textChanged, this, &DlgBanner::onUpdate);
    // Only ends the fitting. The new preview comes from the list below, which holds the font
    // button too.
    connect(ui->pbFont, &FontButton::fontChanged, this, [this] { fitFont = false; });
    onEveryChange(
        { ui->sbSize, ui->cbPosition, ui->cbAlign, ui->pbFont, ui->cpTextColor, ui->cpTextBackColor, ui->cbBorder },
        this, [this] { onUpdate(); });
    addShortcuts();
}

DlgBanner::~DlgBanner() = default;

void DlgBanner::addShortcuts()
{
    const QPair<const char *, std::function<void()>> shortcuts[] = {
        { "Ctrl++", [this] { changeFontSize(2); } },
        { "Ctrl+-", [this] { changeFontSize(-2); } },
        { "Ctrl+Shift++", [this] { changeBannerSize(1); } },
        { "Ctrl+Shift+-", [this] { changeBannerSize(-1); } },
        { "Ctrl+S", [this] { accept(); } },
    };
    // The dialog owns the shortcuts as their parent, and connect() keeps its own copy of each
    // function, so the table may go out of scope.
    for (const auto &[keys, effect] : shortcuts)
        connect(new QShortcut(QKeySequence(keys), this), &QShortcut::activated, this, effect);
}

void DlgBanner::changeFontSize(int points)
{
    // While the text is fitted, updateImage() keeps the button at the size shown, so the step
    // starts from what the user sees.
    QFont font = ui->pbFont->currentFont();
    if (font.pointSize() + points < 1)
        return;
    font.setPointSize(font.pointSize() + points);
    ui->pbFont->setCurrentFont(font);
    // Otherwise updateImage() would compute the size anew and undo the step.
    fitFont = false;
    onUpdate();
}

void DlgBanner::changeBannerSize(int percent)
{
    ui->sbSize->setValue(ui->sbSize->value() + percent);
    onUpdate();
}

void DlgBanner::onUpdate()
{
    // Starting a running timer begins the wait again, so quick typing leads to one preview, 400 ms
    // after the last change.
    previewTimer.start(previewDelay);
}

BannerProcess::Params DlgBanner::params() const
{
    BannerProcess::Params params;
    params.text = ui->teText->toPlainText();
    // The index is used as the enum's value, so the entries of the box must stand in the order of
    // Position, and those of cbAlign in the order of Align.
    params.position = ui->cbPosition->currentIndex();
    params.align = ui->cbAlign->currentIndex();
    params.size = ui->sbSize->value();
    params.font = ui->pbFont->currentFont();
    params.fitFont = fitFont;
    params.color = ui->cpTextColor->currentColor();
    params.backColor = ui->cpTextBackColor->currentColor();
    params.border = ui->cbBorder->isChecked();
    params.overwrite = ui->cbOverwrite->isChecked();
    return params;
}

void DlgBanner::showPicture(const PictureSource &picture)
{
    // The dialog may be deleted while the picture is being loaded. `alive` is therefore tested
    // before a member is touched.
    const QPointer<DlgBanner> alive = this;
    const Bitmap shown = askForPicture(picture);
    if (!alive || shown.isNull())
        return;
    // Kept without a banner, so that a new preview replaces the last one instead of adding a
    // second band.
    source = shown.toImage();
    ui->lPreview->view()->setBitmap(picture.path, shown, ZovFileInfo());
}

void DlgBanner::updateImage()
{
    // Nothing was loaded, so there is nothing to draw on.
    if (source.isNull())
        return;
    if (fitFont) {
        // The font dialog and the shortcuts start from the size that is shown.
        QFont font = BannerProcess::fontFor(source.size(), params());
        // From pixels to points of the screen: 48 pixels at 96 dpi are 48 * 72 / 96 = 36 points.
        // pixelSize() is valid here because fontFor() sets the size in pixels when it fits.
        font.setPointSize(
            qMax(1, qRound(font.pixelSize() * 72 / QGuiApplication::primaryScreen()->logicalDotsPerInchY())));
        ui->pbFont->setCurrentFont(font);
    }
    // With `fitFont` set, process() computes the size again for itself, so the rounding to whole
    // points affects only what the button shows.
    BitmapProcessBanner banner(source, params());
    ui->lPreview->view()->applyProcess(&banner);
}

bool DlgBanner::run(const PictureSources &pictures)
{
    SettingsHelper helper("Banner");
    for (const SettingsPair &pair : QList<SettingsPair>{
             { ui->teText, "text" },
             { ui->cbPosition, "position", int(BannerProcess::Bottom) },
             { ui->sbSize, "size", 5 },
             { ui->cpTextColor, "color", QColor(Qt::white) },
             { ui->cpTextBackColor, "backColor", QColor(Qt::black) },
             { ui->cbAlign, "align", int(BannerProcess::AlignCenter) },
             { ui->cbOverwrite, "overwrite", false },
         })
        helper.addPair(pair);
    restoreDialogState(helper, this);
    // Not one of the pairs above, because a missing font has a meaning of its own: the text is
    // fitted to the band.
    const QVariant storedFont = helper.settings().value("font");
    fitFont = !storedFont.isValid();
    ui->pbFont->setCurrentFont(fitFont ? QApplication::font() : storedFont.value<QFont>());

    const TemporaryFileList *extracted = TemporaryFileList::instance();
    // The first picture decides for the whole list.
    const bool isFromArchive = !pictures.isEmpty() && extracted->holds(pictures.first().path);
    ui->cbOverwrite->setEnabled(!isFromArchive);
    ui->buttonBox->setStandardButtons(
        (pictures.size() == 1 ? QDialogButtonBox::Save : QDialogButtonBox::SaveAll) | QDialogButtonBox::Cancel);
    ui->teText->selectAll();
    ui->teText->setFocus();
    // Loading and exec() both let events through, and these may delete the dialog. After each,
    // `alive` is tested before members are used again.
    const QPointer<DlgBanner> alive = this;
    if (!pictures.isEmpty())
        showPicture(pictures.first());
    if (!alive)
        return false;
    // Orders the first preview. The timer fires once exec() runs its event loop.
    onUpdate();
    const bool accepted = exec() == Accepted;
    if (!alive)
        return false;
    BannerProcess::Params chosen = params();
    // Disabling the box doesn't uncheck it, so a restored check mark has to be overruled here. The
    // results go to a folder of their own, as the files are only extracted copies.
    if (isFromArchive) {
        chosen.overwrite = false;
        chosen.folder = extracted->folderForResults(pictures.first().path);
    }
    // Asked before anything is stored or started, so Cancel leaves the saved settings as they
    // were.
    if (accepted && chosen.overwrite
        && DlgMessage::confirm(parentWidget(), QString(), tr("Are you sure to overwrite original files?"),
               DlgMessage::OverwriteOriginals)
            == QMessageBox::Cancel)
        return false;
    saveDialogState(helper);
    // Stored only when chosen, since its mere presence ends the fitting the next time.
    if (!fitFont)
        helper.settings().setValue("font", ui->pbFont->currentFont());
    if (!accepted || pictures.isEmpty())
        return false;
    const std::unique_ptr<BannerProcess, LeaveThread> process(new BannerProcess(pictures, chosen));
    // When startJob() is false the thread may still be running, so its lists must not be read.
    // Files may have been written even then, hence the true below.
    if (process->startJob(parentWidget()))
        process->reportFailures(parentWidget());
    return true;
}

#include "moc_dlgbanner.cpp"
