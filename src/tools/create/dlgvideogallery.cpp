/*
 * Asks how sheets of video frames should look and, once accepted, has a VideoGalleryProcess make
 * them from the given files. The sheets don't come back as a result but through the signal
 * imageCreated, while run() is still at work, so a caller has to connect to it before calling
 * run().
 */
#include "tools/create/dlgvideogallery.h"
#include "ui_dlgvideogallery.h"

#include "core/settingshelper.h"
#include "tools/create/videogalleryprocess.h"
#include "widgets/readerthread.h"

#include <QPointer>

DlgVideoGallery::DlgVideoGallery(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgVideoGallery>())
{
    ui->setupUi(this);
    connect(ui->buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

DlgVideoGallery::~DlgVideoGallery() = default;

// True means that the user accepted, not that sheets were made: createSheets() reports its
// failures itself and returns nothing.
bool DlgVideoGallery::run(const QStringList &files)
{
    SettingsHelper helper("VideoGallery");
    // The strings are the keys in the settings. Renaming one loses what users have stored under
    // it.
    for (const SettingsPair &pair : QList<SettingsPair>{
             { ui->sbWidth, "width", 1024 },
             { ui->sbSpacing, "spacing", 4 },
             { ui->sbColumns, "columns", 2 },
             { ui->sbRows, "rows", 2 },
             { ui->cbFont, "fontName", "Arial" },
             { ui->sbFontSize, "fontSize", 18 },
             { ui->cpTextColor, "fontColor", QColor(Qt::white) },
             { ui->cpBackColor, "fontBackColor", QColor(Qt::black) },
             { ui->cbDrawBorder, "drawBorder" },
             { ui->cpBorderColor, "borderColor", QColor(128, 128, 128) },
             { ui->cbTimecode, "timecode", true },
             { ui->cbInfo, "info", true },
             { ui->sbStart, "start", 0 },
         })
        helper.addPair(pair);
    restoreDialogState(helper, this);

    // The dialog may be destroyed while exec() runs its event loop, and then neither ui nor the
    // other members exist.
    const QPointer<DlgVideoGallery> alive = this;
    const bool accepted = exec() == Accepted;
    if (!alive)
        return false;
    // Comes before the check for acceptance, so changed values are kept after a cancel as well.
    saveDialogState(helper);
    if (accepted)
        createSheets(files);
    return accepted;
}

// Runs after the dialog has closed, but its controls still hold the chosen values. They are all
// copied into the process before it starts.
void DlgVideoGallery::createSheets(const QStringList &files)
{
    const std::unique_ptr<VideoGalleryProcess, LeaveThread> process(new VideoGalleryProcess);
    process->files = files;
    process->width = ui->sbWidth->value();
    process->spacing = ui->sbSpacing->value();
    process->columns = ui->sbColumns->value();
    process->rows = ui->sbRows->value();
    process->fontName = ui->cbFont->currentFont().family();
    // A fraction in the box would be cut off, 18.5 giving 18.
    process->fontSize = int(ui->sbFontSize->value());
    process->fontColor = ui->cpTextColor->currentColor();
    process->fontBackColor = ui->cpBackColor->currentColor();
    process->drawBorder = ui->cbDrawBorder->isChecked();
    process->borderColor = ui->cpBorderColor->currentColor();
    process->timecode = ui->cbTimecode->isChecked();
    process->info = ui->cbInfo->isChecked();
    process->start = ui->sbStart->value();
    // Joins signal to signal, so each sheet is passed on as it is. It must be connected before the
    // process runs, or the first sheets would be missed.
    connect(process.get(), &VideoGalleryProcess::imageCreated, this, &DlgVideoGallery::imageCreated);
    if (process->runWithProgress(parentWidget(), tr("Creating video thumbnails, please wait...")))
        process->reportFailures(parentWidget());
}

#include "moc_dlgvideogallery.cpp"
