/*
 * Lets the user choose how a list of pictures is joined, then leaves the joining to a StripProcess
 * and returns its bitmap. One run restores the stored settings, connects the controls, shows the
 * dialog, stores the settings again and only then joins. The size stays in the unit on show, which
 * shownUnit indexes, and becomes pixels only when the layout is filled in. The number of pictures
 * in a row follows the length of the list until perRowChosen says that the user, now or in an
 * earlier run, has set it.
 */
#include "tools/create/dlgstrip.h"
#include "ui_dlgstrip.h"

#include "core/settingshelper.h"
#include "items/model/itemmodel.h"
#include "tools/create/stripprocess.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"

#include <QPointer>

#include <cmath>

// Pixels in the units of the dialog. Its centimetre is that of the contact sheets.
static const double pixelsPerUnit[] = { 1, 72, 72 * 12 / 30.479 };

Bitmap runStripDialog(DlgStrip *dialog, const PictureSources &pictures)
{
    return dialog->run(pictures);
}

QString nextStripName()
{
    // Lives as long as the program and is raised before use, so the first name ends in 1.
    static int number = 0;
    return DlgStrip::tr("Strip %1").arg(++number);
}

DlgStrip::DlgStrip(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgStrip>())
{
    ui->setupUi(this);
    ui->cpBackColor->alpha = true; // for sprites
}

DlgStrip::~DlgStrip() = default;

// Must come after the stored values are back in the controls. Connected earlier, a restored unit
// would convert a size that is already in that unit.
void DlgStrip::connectControls()
{
    for (const QRadioButton *button : { ui->rbHorizontal, ui->rbVertical, ui->rbMosaic, ui->rbCollage })
        connect(button, &QRadioButton::clicked, this, &DlgStrip::onMode);
    connect(ui->gbResize, &QGroupBox::clicked, this, &DlgStrip::onMode);
    // Counts any change that is signalled as the user's choice, which is why fitPerRow() blocks
    // the signals of the box.
    connect(ui->sbThumbs, qOverload<int>(&QSpinBox::valueChanged), this, [this] { perRowChosen = true; });
    connect(ui->wFilelist->model(), &ItemModel::rowsInserted, this, &DlgStrip::fitPerRow);
    connect(ui->cbUnit, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgStrip::onUnit);
}

int DlgStrip::mode() const
{
    return ui->rbHorizontal->isChecked() ? StripLayout::Horizontal
        : ui->rbVertical->isChecked()    ? StripLayout::Vertical
        : ui->rbCollage->isChecked()     ? StripLayout::Collage
                                         : StripLayout::Mosaic;
}

// An unknown number from the settings selects the mosaic. Checking a button from code emits no
// clicked(), so onMode() has to be called separately, as run() does.
void DlgStrip::setMode(int mode)
{
    QRadioButton *button = mode == StripLayout::Horizontal ? ui->rbHorizontal
        : mode == StripLayout::Vertical                    ? ui->rbVertical
        : mode == StripLayout::Collage                     ? ui->rbCollage
                                                           : ui->rbMosaic;
    button->setChecked(true);
}

Bitmap DlgStrip::run(const PictureSources &pictures)
{
    SettingsHelper helper("Strip");
    QSettings &store = helper.settings();
    // A spin box rounds its value to its decimals, so they must be right before the size is
    // restored: with none, 2.54 would become 3.
    showUnit(store.value("unit").toInt()); // the size is stored in it
    for (const SettingsPair &pair : QList<SettingsPair>{
             { ui->cbAlignment, "alignment", 0 },
             { ui->sbSpacing, "spacing", 0 },
             { ui->cbFit, "fit", false },
             { ui->gbResize, "resize", false },
             { ui->cbUnit, "unit", 0 },
             { ui->sbWidth, "width", 0 },
             { ui->sbHeight, "height", 0 },
             { ui->cpBackColor, "backColor", QColor(Qt::white) },
         })
        helper.addPair(pair);
    restoreDialogState(helper, this);
    setMode(store.value("mode", 0).toInt());
    ui->wFilelist->addPictures(pictures);
    ui->wFilelist->restoreSettings(&store);
    connectControls();
    // A missing or zero count means that the number per row still follows the list.
    perRowChosen = store.value("thumbsCount").toInt() > 0;
    if (perRowChosen)
        ui->sbThumbs->setValue(store.value("thumbsCount").toInt());
    onMode();
    // The viewer has only the shown one to begin with.
    if (pictures.size() < 2)
        ui->tabWidget->setCurrentIndex(0);

    // exec() runs an event loop in which the dialog may be destroyed, for instance together with
    // its parent. After that no member may be touched.
    const QPointer<DlgStrip> alive = this;
    const bool accepted = exec() == Accepted;
    if (!alive)
        return Bitmap();
    // Done after a cancel too, so the controls come back as they were left.
    saveDialogState(helper);
    store.setValue("mode", mode());
    // An automatic number is not stored, or the next run would take it for a chosen one.
    if (perRowChosen)
        store.setValue("thumbsCount", ui->sbThumbs->value());
    ui->wFilelist->saveSettings(&store);
    return accepted ? joinImages() : Bitmap();
}

// The rounded up square root of the count: 5 pictures give 3 in a row, 9 give 3 and 10 give 4.
void DlgStrip::fitPerRow()
{
    const QSignalBlocker blocker(ui->sbThumbs);
    if (!perRowChosen)
        ui->sbThumbs->setValue(int(std::ceil(std::sqrt(ui->wFilelist->model()->rowCount()))));
}

// Enables what the mode makes use of. With resizing on, a horizontal strip takes only a height, a
// vertical one and a collage only a width, and a mosaic both. Alignment can be set only while
// resizing is off.
void DlgStrip::onMode()
{
    fitPerRow();
    const int chosen = mode();
    const bool resize = ui->gbResize->isChecked();
    ui->cbFit->setEnabled(chosen == StripLayout::Horizontal || chosen == StripLayout::Vertical);
    ui->sbWidth->setEnabled(resize && chosen != StripLayout::Horizontal);
    ui->sbHeight->setEnabled(resize && chosen != StripLayout::Vertical && chosen != StripLayout::Collage);
    for (QWidget *widget : QWidgetList{ ui->lAlignment, ui->cbAlignment })
        widget->setEnabled(!resize);
    for (QWidget *widget : QWidgetList{ ui->lThumbs, ui->sbThumbs })
        widget->setEnabled(chosen == StripLayout::Mosaic || chosen == StripLayout::Collage);
}

void DlgStrip::showUnit(int unit)
{
    // The number may come from the settings or be -1 from an empty combo box, and it indexes
    // pixelsPerUnit.
    shownUnit = qBound(0, unit, int(std::size(pixelsPerUnit)) - 1);
    for (QDoubleSpinBox *box : { ui->sbWidth, ui->sbHeight })
        box->setDecimals(shownUnit ? 2 : 0);
}

void DlgStrip::onUnit(int unit)
{
    // Read before showUnit(), which may drop the decimals: 1.50 in unit 1 is 108 pixels, but
    // rounded to 2 first it would give 144.
    const double width = ui->sbWidth->value(), height = ui->sbHeight->value(), before = pixelsPerUnit[shownUnit];
    showUnit(unit);
    ui->sbWidth->setValue(width * before / pixelsPerUnit[shownUnit]);
    ui->sbHeight->setValue(height * before / pixelsPerUnit[shownUnit]);
}

Bitmap DlgStrip::joinImages()
{
    StripLayout layout;
    layout.mode = mode();
    layout.alignment = ui->cbAlignment->currentIndex();
    layout.spacing = ui->sbSpacing->value();
    layout.perRow = ui->sbThumbs->value();
    layout.fit = ui->cbFit->isChecked();
    layout.resize = ui->gbResize->isChecked();
    if (layout.resize) {
        // The fraction is cut off: 10.00 in unit 2 is 283.47, so 283 pixels. Going through float
        // first lifts a product that a tiny error in double leaves just below a whole number,
        // which would otherwise lose a pixel.
        layout.width = int(float(ui->sbWidth->value() * pixelsPerUnit[shownUnit]));
        layout.height = int(float(ui->sbHeight->value() * pixelsPerUnit[shownUnit]));
    }
    const std::unique_ptr<StripProcess, LeaveThread> process(
        new StripProcess(ui->wFilelist->pictures(), layout, ui->cpBackColor->currentColor()));
    // The dialog is closed by now, so progress and messages belong to its parent.
    if (!process->startJob(parentWidget()))
        return {};
    process->reportFailures(parentWidget());
    if (process->impossibleSize)
        showMessage(parentWidget(), tr("Error"), tr("The pictures can't be joined in this size."));
    return process->result;
}

#include "moc_dlgstrip.cpp"
