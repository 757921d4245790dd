/*
 * Turns the ways of stating a size into pixels in sbWidth and sbHeight, and writes the other boxes
 * from those two. An edit runs its reaction, then showDerived() refreshes the rest, while the
 * updating flag keeps these writes from counting as edits. Presets pass through ResizeState and
 * applyState() to the same conversions. exec() must set imageSize and imageDpi first, because the
 * conversions divide by them; it then fills the form and runs the dialog. On acceptance
 * applySize() copies the pixels, the resolution and the options into a process for the picture or
 * the canvas.
 */
#include "tools/adjust/dlgresize.h"

#include "core/settingshelper.h"
#include "image/drawings.h"
#include "tools/actions/positions.h"
#include "tools/actions/resamplings.h"
#include "tools/adjust/resizepresets.h"
#include "tools/adjust/sizeprocesses.h"
#include "ui_dlgresize.h"
#include "views/edit/bitmapviewprocess.h"
#include "widgets/diskanswer.h"
#include "widgets/formbinder.h"

#include <QPointer>
#include <QScopedValueRollback>

#include <cmath>

// The values are compared with the index of cbPrintUnit, and presets keep that index, so a new
// order would change what stored presets mean. The same holds for ResolutionUnit and cbRes.
enum PrintUnit { PercentOfPrint, Inches, Centimetres, Millimetres, Dots };
enum ResolutionUnit { PerInch, PerCentimetre };

// Stored presets and the other dialogs count with this inch.
constexpr double centimetresPerInch = 30.479 / 12;

DlgResize::DlgResize(QWidget *parent, Purpose purpose)
    : PresetDialog(parent)
    , ui(std::make_unique<Ui::DlgResizeClass>())
    , canvas(purpose == Canvas)
{
    ui->setupUi(this);
    setPresetControls(ui->cbPreset, ui->tbPresetSave, ui->tbPresetDel);
    ui->cbResample->addItems(resamplingNames());
    ui->cbResample->setCurrentIndex(defaultResampling);
    ui->cbPosition->addItems(positionNames());
    ui->wPosition->setPosition(ui->cbPosition->currentIndex());
    enableWith(ui->cbSharpen, { ui->sbSharpen });
    // The two controls set each other. This ends because the combo box signals only a real change
    // of its index.
    connect(
        ui->cbPosition, qOverload<int>(&QComboBox::currentIndexChanged), ui->wPosition, &PositionWidget::setPosition);
    connect(ui->wPosition, &PositionWidget::positionChanged, ui->cbPosition, &QComboBox::setCurrentIndex);
    connectFields();
}

DlgResize::~DlgResize() = default;

void DlgResize::showCanvasForm(bool offerAlpha)
{
    setWindowTitle(tr("Canvas resize"));
    ui->gbResample->setCheckable(false);
    ui->gbResample->setTitle(QString());
    // Modes are removed from the end, so the indexes of those that stay still match ResizeState.
    while (ui->cbMode->count() > ResizeState::Percent + 1)
        ui->cbMode->removeItem(ui->cbMode->count() - 1);
    for (QWidget *widget :
        QWidgetList{ ui->lMethod, ui->cbResample, ui->cbGammaCorrect, ui->cbSharpen, ui->sbSharpen, ui->cbLoadDef })
        widget->hide();
    ui->cpBackColor->alpha = offerAlpha;
    ui->cpBackColor->setCurrentColor(Qt::black);
    ui->cbPosition->setCurrentIndex(ui->cbPosition->count() / 2); // the middle
}

bool DlgResize::exec(BitmapViewProcess &edited)
{
    const Bitmap image = edited.startImage();
    if (!drawing.isEmpty())
        drawnPicture = image;
    // Both are needed before any field is written, since the handlers already connected calculate
    // with them. A picture without a resolution counts as 72 dpi, which also keeps the divisions
    // by imageDpi valid.
    imageSize = image.size();
    imageDpi = image.xDpi() > 0 ? image.xDpi() : 72;
    ui->gbCanvas->setVisible(canvas);
    if (canvas)
        showCanvasForm(image.hasAlpha());

    SettingsHelper helper(canvas ? "CanvasDlg" : "ResizeDlg");
    helper.addPair({ ui->cbLoadDef, "loadDefaults", true });
    restoreDialogState(helper, this);
    fillPresets(helper.settings().value("presets").toMap());
    // These entries carry a ResizePresetLine where stored presets carry bytes; onPreset() tells
    // them apart by that type.
    for (const ResizePresetLine &line : readResizePresets())
        ui->cbPreset->addItem(line.label, QVariant::fromValue(line));
    ui->cbPrintUnit->setCurrentIndex(Inches);
    ui->sbWidth->setFocus();
    ui->sbWidth->selectAll();
    // The defaults go in before a preset is chosen, so the form has usable sizes even if the
    // preset's bytes cannot be read.
    showDefaults();
    if (canvas || !ui->cbLoadDef->isChecked())
        ui->cbPreset->setCurrentIndex(LastUsedPreset);
    else
        ui->cbPreset->setCurrentIndex(DefaultPreset);
    if (canvas) {
        // From the last time, only the place and the colour count, not the size.
        const QScopedValueRollback<bool> guard(updating, true);
        setPixels(imageSize.width(), imageSize.height());
        fitGround(ui->cpBackColor, image);
        ui->sbRes->setValue(ui->cbRes->currentIndex() == PerCentimetre ? imageDpi / centimetresPerInch : imageDpi);
        showDerived(None);
        forgetPreset();
    }
    showModeFields();

    // execOn() runs the dialog, which can be destroyed meanwhile, for example along with its
    // parent. No member may be touched after that, hence the check before anything is saved.
    const QPointer<DlgResize> alive = this;
    const bool accepted = execOn(edited);
    if (!alive)
        return false;
    // Presets and dialog state are stored after a cancel too; only the change to the picture
    // depends on acceptance.
    helper.settings().setValue("presets", presetsToStore());
    saveDialogState(helper);
    return accepted && applySize();
}

bool DlgResize::applySize()
{
    const double shown = ui->sbRes->value();
    // The half makes up for the rounding of the box: 300 dpi shows as 118.11 per centimetre, which
    // gives 299.99 on the way back and would be cut to 299 without it.
    int resolution = int(ui->cbRes->currentIndex() == PerCentimetre ? shown * centimetresPerInch + 0.5 : shown);
    // Many pictures have none, and a fax two, which stay unless the user enters another.
    if (resolution == int(imageDpi))
        resolution = 0;
    if (canvas) {
        BitmapProcessCanvasResize process;
        process.width = ui->sbWidth->value();
        process.height = ui->sbHeight->value();
        process.position = ui->cbPosition->currentIndex();
        process.resolution = resolution;
        process.color = ui->cpBackColor->currentColor();
        return finish(process);
    }
    BitmapProcessResize resize;
    resize.width = ui->sbWidth->value();
    resize.height = ui->sbHeight->value();
    // Without resampling, the method and the redrawn picture keep the defaults of the process.
    if (ui->gbResample->isChecked()) {
        resize.method = resamplingMethod(ui->cbResample->currentIndex());
        // The function captures copies only and uses nothing of the dialog. If redrawing fails or
        // no answer comes, resize.drawn is an empty bitmap.
        if (!drawing.isEmpty())
            resize.drawn = askDisk(
                [shown = drawnPicture, path = drawing, page = drawingPage, size = QSize(resize.width, resize.height)] {
                    Bitmap drawn = shown;
                    // Detached before it is drawn into, so that drawnPicture keeps its pixels.
                    drawn.detach();
                    return redrawInSize(path, page, size, drawn.zovBitmap()) ? drawn : Bitmap();
                }).value_or(Bitmap());
    }
    resize.resolution = resolution;
    resize.gammaCorrect = ui->cbGammaCorrect->isChecked();
    // An amount of 0 stands for no sharpening, whatever number the disabled box still shows.
    resize.sharpen = ui->cbSharpen->isChecked() ? ui->sbSharpen->value() : 0;
    return finish(resize);
}

// ---- The fields ----

void DlgResize::onEdit(QWidget *control, Source source, const std::function<void()> &reaction)
{
    // Changes made by code find updating set and stop here, so boxes that write each other cannot
    // loop. The reaction must bring the pixel boxes up to date first, because showDerived() reads
    // them. With a kept ratio and a picture of 4000x3000, typing a width of 2000 sets the height
    // to 1500, then both percentages to 50.
    onEveryChange({ control }, this, [=] {
        if (updating)
            return;
        const QScopedValueRollback<bool> guard(updating, true);
        reaction();
        showDerived(source);
        forgetPreset();
    });
}

void DlgResize::connectFields()
{
    // No source is needed for the pixel boxes, as showDerived() does not write them.
    onEdit(ui->sbWidth, None, [this] {
        if (ui->cbRatio->isChecked())
            ui->sbHeight->setValue(followingHeight(ui->sbWidth->value()));
    });
    onEdit(ui->sbHeight, None, [this] {
        if (ui->cbRatio->isChecked())
            ui->sbWidth->setValue(followingWidth(ui->sbHeight->value()));
    });
    const std::pair<QDoubleSpinBox *, QDoubleSpinBox *> percentages[]
        = { { ui->sbWidthPerc, ui->sbHeightPerc }, { ui->sbHeightPerc, ui->sbWidthPerc } };
    for (const auto &[edited, other] : percentages) {
        // The names are captured with initializers because C++17 does not let a lambda capture
        // structured bindings directly.
        onEdit(edited, Percentages, [this, edited = edited, other = other] {
            if (ui->cbRatio->isChecked())
                other->setValue(edited->value());
            takePercentages();
        });
    }
    onEdit(ui->sbLongestSize, Longest, [this] { takeLongestSide(); });
    onEdit(ui->sbShortestSize, Shortest, [this] { takeShortestSide(); });
    onEdit(ui->sbImageSize, Megapixels, [this] { takeMegapixels(); });

    // The ratio is worked out inside the reaction, at each edit, because imageSize is still empty
    // when the fields are connected.
    onEdit(ui->sbPrintWidth, Print,
        [this] { takePrintSide(ui->sbPrintWidth, ui->sbPrintHeight, double(imageSize.height()) / imageSize.width()); });
    onEdit(ui->sbPrintHeight, Print,
        [this] { takePrintSide(ui->sbPrintHeight, ui->sbPrintWidth, double(imageSize.width()) / imageSize.height()); });
    // With resampling the paper size stays and the pixels follow: 4 inches go from 1200 to 600
    // pixels when 300 dpi becomes 150. Otherwise the pixels stay and the paper size follows, here
    // to 8 inches.
    onEdit(ui->sbRes, Print, [this] {
        if (!canvas && ui->gbResample->isChecked())
            takePrintSize();
        else
            showPrintSize();
    });
    // Only restates the same density, so 300 per inch becomes about 118.11 per centimetre. The
    // guard keeps the new number from being taken as an edit of the resolution. While a preset is
    // loaded nothing is converted, as applyState() writes the number itself.
    connect(ui->cbRes, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int unit) {
        if (updating)
            return;
        const QScopedValueRollback<bool> guard(updating, true);
        const double shown = ui->sbRes->value();
        ui->sbRes->setValue(unit == PerCentimetre ? shown / centimetresPerInch : shown * centimetresPerInch);
    });
    connect(ui->cbPrintUnit, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
        if (!updating)
            showPrintSize();
    });

    onEdit(ui->cbRatio, None, [this] { keepRatio(); });
    // Switching resampling off brings back the picture's own pixels; switching it on leaves the
    // sizes as they are.
    connect(ui->gbResample, &QGroupBox::toggled, this, [this](bool on) {
        if (updating)
            return;
        const QScopedValueRollback<bool> guard(updating, true);
        if (!on)
            setPixels(imageSize.width(), imageSize.height());
        showDerived(None);
        forgetPreset();
    });
    // Not held back by updating, because a preset that changes the mode must bring up its fields
    // as well.
    connect(ui->cbMode, qOverload<int>(&QComboBox::currentIndexChanged), this, &DlgResize::showModeFields);
}

void DlgResize::showModeFields()
{
    const int mode = ui->cbMode->currentIndex();
    const bool pixels = mode == ResizeState::Pixels, percent = mode == ResizeState::Percent;
    const bool longest = mode == ResizeState::LongestSide, shortest = mode == ResizeState::ShortestSide;
    const bool megapixels = mode == ResizeState::Megapixels;
    // A widget belongs in one group only, since a later group would override an earlier one. Those
    // shared by several modes have a group of their own with the combined condition.
    const std::pair<bool, QWidgetList> groups[] = {
        { pixels, { ui->sbWidth, ui->sbHeight } },
        { percent, { ui->sbWidthPerc, ui->sbHeightPerc } },
        { pixels || percent, { ui->lWidth, ui->lHeight } },
        { longest, { ui->sbLongestSize } },
        { shortest, { ui->sbShortestSize } },
        { longest || shortest, { ui->lSize } },
        { megapixels, { ui->lImageSize, ui->sbImageSize } },
        { pixels || percent || megapixels, { ui->cbRatio } },
    };
    for (const auto &[visible, widgets] : groups) {
        for (QWidget *widget : widgets)
            widget->setVisible(visible);
    }
}

// ---- From one way to state the size to pixels ----

static int scaledSide(double side, int ownSide, int otherSide)
{
    // Rounds to the nearest pixel, but never below 1. For a picture of 4000x3000 a width of 1000
    // gives 750.5, cut to 750. For 5000x2 a width of 100 gives 0.54, raised to 1. The product is a
    // double, so it cannot overflow an int.
    return int(qBound(1.0, side * ownSide / otherSide + 0.5, double(INT_MAX)));
}

int DlgResize::followingHeight(double width) const
{
    return scaledSide(width, imageSize.height(), imageSize.width());
}

int DlgResize::followingWidth(double height) const
{
    return scaledSide(height, imageSize.width(), imageSize.height());
}

// Fractions are cut, not rounded: 1333.7 becomes 1333. The bounds apply before the conversion,
// because a double outside the range of int has no defined result.
void DlgResize::setPixels(double width, double height)
{
    // A line thinner than a pixel still is one.
    ui->sbWidth->setValue(int(qBound(1.0, width, double(INT_MAX))));
    ui->sbHeight->setValue(int(qBound(1.0, height, double(INT_MAX))));
}

void DlgResize::takePercentages()
{
    setPixels(imageSize.width() * ui->sbWidthPerc->value() / 100, imageSize.height() * ui->sbHeightPerc->value() / 100);
}

// The number goes to the longer side and the other follows: 1000 for 4000x3000 gives 1000x750. For
// a square both branches give the same.
void DlgResize::takeLongestSide()
{
    const int side = ui->sbLongestSize->value();
    if (imageSize.height() < imageSize.width())
        setPixels(side, followingHeight(side));
    else
        setPixels(followingWidth(side), side);
}

// The number goes to the shorter side: 1000 for 4000x3000 gives 1333x1000.
void DlgResize::takeShortestSide()
{
    const int side = ui->sbShortestSize->value();
    if (imageSize.width() < imageSize.height())
        setPixels(side, followingHeight(side));
    else
        setPixels(followingWidth(side), side);
}

// With height = ratio * width, the area is ratio * width², so the width is the root of area /
// ratio. For 4000x3000 the ratio is 0.75, and 3 megapixels give a width of 2000 and a height of
// 1500.
void DlgResize::takeMegapixels()
{
    const double ratio = double(imageSize.height()) / imageSize.width();
    const int width = int(std::sqrt(ui->sbImageSize->value() * 1000000 / ratio));
    // Multiplied in 64 bits, as the product of two sides can exceed an int.
    setPixels(width, double(qint64(width) * imageSize.height() / imageSize.width()));
}

double DlgResize::dotsPerInch() const
{
    return ui->sbRes->value() * (ui->cbRes->currentIndex() == PerCentimetre ? centimetresPerInch : 1);
}

double DlgResize::inchesPerPrintUnit(int side) const
{
    // Percentages and dots refer to the picture's own resolution, not the one in the box. A side
    // of 3000 pixels at 300 dpi is 10 inches long, so one percent of it is 0.1 inch and one dot
    // 1/300 inch.
    switch (ui->cbPrintUnit->currentIndex()) {
    case PercentOfPrint:
        return side / imageDpi / 100;
    case Centimetres:
        return 1 / centimetresPerInch;
    case Millimetres:
        return 0.1 / centimetresPerInch;
    case Dots:
        return 1 / imageDpi;
    default:
        return 1;
    }
}

void DlgResize::takePrintSize()
{
    // Length in inches times dots per inch gives pixels: 4 inches at 300 dpi are 1200.
    const double dpi = dotsPerInch();
    setPixels(ui->sbPrintWidth->value() * inchesPerPrintUnit(imageSize.width()) * dpi,
        ui->sbPrintHeight->value() * inchesPerPrintUnit(imageSize.height()) * dpi);
}

void DlgResize::takePrintSide(QDoubleSpinBox *edited, QDoubleSpinBox *other, double ratio)
{
    // Percentages are relative to their own side, so equal numbers already keep the proportions;
    // lengths need the ratio.
    if (ui->cbRatio->isChecked())
        other->setValue(edited->value() * (ui->cbPrintUnit->currentIndex() == PercentOfPrint ? 1 : ratio));
    if (canvas || ui->gbResample->isChecked())
        return takePrintSize();
    // The pixels stay, so the paper decides how close together they are.
    const double inches = ui->sbPrintWidth->value() * inchesPerPrintUnit(imageSize.width());
    // 3000 pixels over 10 inches give 300 dpi. A width of zero leaves the resolution alone, as it
    // would be a divisor.
    if (inches > 0)
        ui->sbRes->setValue(
            imageSize.width() / inches / (ui->cbRes->currentIndex() == PerCentimetre ? centimetresPerInch : 1));
}

// The width leads and the height follows. The other modes need nothing here, because they derive
// both sides from the picture's proportions.
void DlgResize::keepRatio()
{
    if (!ui->cbRatio->isChecked())
        return;
    if (ui->cbMode->currentIndex() == ResizeState::Pixels) {
        ui->sbHeight->setValue(followingHeight(ui->sbWidth->value()));
    } else if (ui->cbMode->currentIndex() == ResizeState::Percent) {
        ui->sbHeightPerc->setValue(ui->sbWidthPerc->value());
        takePercentages();
    }
}

// ---- From pixels to the other ways ----

void DlgResize::showDerived(Source source)
{
    const int width = ui->sbWidth->value(), height = ui->sbHeight->value();
    const double megapixels = double(width) * height / (1024 * 1024);
    // The rollback restores the previous value rather than false, so a caller that has already set
    // updating stays guarded after this returns.
    const QScopedValueRollback<bool> guard(updating, true);
    // The division yields whole percentages: 33.3 typed for a width of 4000 would come back as 33.
    // That is why the box being edited is left out. The product is taken in 64 bits, as wide
    // pictures times 100 can exceed an int.
    if (source != Percentages) {
        ui->sbWidthPerc->setValue(qint64(width) * 100 / imageSize.width());
        ui->sbHeightPerc->setValue(qint64(height) * 100 / imageSize.height());
    }
    if (source != Longest)
        ui->sbLongestSize->setValue(qMax(width, height));
    if (source != Shortest)
        ui->sbShortestSize->setValue(qMin(width, height));
    if (source != Megapixels)
        ui->sbImageSize->setValue(megapixels);
    if (source != Print)
        showPrintSize();
    ui->lResult->setText(tr("Result image size: %1x%2 - %3 Mpixels").arg(width).arg(height).arg(megapixels, 0, 'f', 1));
}

void DlgResize::showPrintSize()
{
    const double dpi = dotsPerInch();
    // Without a resolution there is no paper size, so the print boxes keep what they show.
    if (dpi <= 0)
        return;
    const QScopedValueRollback<bool> guard(updating, true);
    // The reverse of takePrintSize(): 1200 pixels at 300 dpi are 4 inches, or 40 percent if the
    // picture's own width is 10 inches.
    ui->sbPrintWidth->setValue(ui->sbWidth->value() / dpi / inchesPerPrintUnit(imageSize.width()));
    ui->sbPrintHeight->setValue(ui->sbHeight->value() / dpi / inchesPerPrintUnit(imageSize.height()));
}

// ---- Presets ----

ResizeState DlgResize::currentState() const
{
    ResizeState state;
    state.mode = ui->cbMode->currentIndex();
    // What width means depends on the mode: pixels, a percentage, one side or megapixels. The last
    // three modes leave height unset, and applyState() reads the fields by the same rule.
    switch (state.mode) {
    case ResizeState::Pixels:
        state.width = ui->sbWidth->value();
        state.height = ui->sbHeight->value();
        break;
    case ResizeState::Percent:
        state.width = ui->sbWidthPerc->value();
        state.height = ui->sbHeightPerc->value();
        break;
    case ResizeState::LongestSide:
        state.width = ui->sbLongestSize->value();
        break;
    case ResizeState::ShortestSide:
        state.width = ui->sbShortestSize->value();
        break;
    case ResizeState::Megapixels:
        state.width = ui->sbImageSize->value();
        break;
    }
    state.keepRatio = ui->cbRatio->isChecked();
    state.resolution = ui->sbRes->value();
    state.printUnit = ui->cbPrintUnit->currentIndex();
    state.resolutionUnit = ui->cbRes->currentIndex();
    state.resample = ui->gbResample->isChecked();
    state.gammaCorrect = ui->cbGammaCorrect->isChecked();
    state.sharpen = ui->cbSharpen->isChecked();
    state.sharpenAmount = ui->sbSharpen->value();
    state.filter = ui->cbResample->currentIndex();
    state.position = ui->cbPosition->currentIndex();
    state.color = ui->cpBackColor->currentColor();
    return state;
}

static void selectItem(QComboBox *combo, int index)
{
    // A stored index may have no entry here, such as a mode that the canvas form has removed. The
    // combo box then keeps its choice.
    if (index >= 0 && index < combo->count())
        combo->setCurrentIndex(index);
}

void DlgResize::applyState(const ResizeState &state)
{
    const QScopedValueRollback<bool> guard(updating, true);
    selectItem(ui->cbMode, state.mode);
    ui->cbRatio->setChecked(state.keepRatio);
    ui->gbResample->setChecked(state.resample);
    ui->cbGammaCorrect->setChecked(state.gammaCorrect);
    ui->cbSharpen->setChecked(state.sharpen);
    ui->sbSharpen->setValue(state.sharpenAmount);
    selectItem(ui->cbResample, state.filter);
    selectItem(ui->cbPosition, state.position);
    if (state.color.isValid())
        ui->cpBackColor->setCurrentColor(state.color);
    // The units come first: they tell what the sizes mean.
    selectItem(ui->cbRes, state.resolutionUnit);
    if (state.resolution > 0)
        ui->sbRes->setValue(state.resolution);
    selectItem(ui->cbPrintUnit, state.printUnit);

    // Goes by the mode really selected, which differs from state.mode if selectItem() turned that
    // down.
    switch (ui->cbMode->currentIndex()) {
    case ResizeState::Pixels:
        if (!canvas && !state.resample) {
            setPixels(imageSize.width(), imageSize.height());
        } else if (state.width <= 0 && !state.printSize.isEmpty()) {
            // A preset can state a paper size in place of pixels. The resolution and units set
            // above turn it into pixels: 6x4 inches at 300 dpi become 1800x1200.
            ui->sbPrintWidth->setValue(state.printSize.width());
            ui->sbPrintHeight->setValue(state.printSize.height());
            takePrintSize();
        } else if (!state.keepRatio) {
            setPixels(state.width, state.height);
        } else if (followingHeight(state.width) <= state.height) {
            // With a kept ratio the stored size is a frame to fit into. For a picture of
            // 4000x3000, a frame of 1000x1000 gives 1000x750; for 800x400 the height would be 600,
            // so the height leads and gives 533x400.
            setPixels(state.width, followingHeight(state.width));
        } else {
            setPixels(followingWidth(state.height), state.height);
        }
        break;
    case ResizeState::Percent:
        ui->sbWidthPerc->setValue(state.width);
        ui->sbHeightPerc->setValue(state.height);
        takePercentages();
        break;
    case ResizeState::LongestSide:
        ui->sbLongestSize->setValue(int(state.width));
        takeLongestSide();
        break;
    case ResizeState::ShortestSide:
        ui->sbShortestSize->setValue(int(state.width));
        takeShortestSide();
        break;
    case ResizeState::Megapixels:
        ui->sbImageSize->setValue(state.width);
        takeMegapixels();
        break;
    }
}

void DlgResize::showDefaults()
{
    const QScopedValueRollback<bool> guard(updating, true);
    ui->cbMode->setCurrentIndex(ResizeState::Pixels);
    ui->gbResample->setChecked(true);
    setPixels(imageSize.width(), imageSize.height());
    ui->cbRatio->setChecked(true);
    // The guard stops the unit change from converting the number, so the value in dpi is written
    // after it. The print unit, filter, position and colour are not reset.
    ui->cbRes->setCurrentIndex(PerInch);
    ui->sbRes->setValue(imageDpi);
    ui->cbGammaCorrect->setChecked(false);
    ui->cbSharpen->setChecked(false);
    showDerived(None);
}

QByteArray DlgResize::currentValues() const
{
    return currentState().toByteArray(canvas);
}

void DlgResize::onPreset(int index)
{
    // Stays disabled on the early returns; only a stored preset of the user enables it below.
    ui->tbPresetDel->setEnabled(false);
    if (index < 0)
        return;
    if (index == DefaultPreset)
        return showDefaults();

    const QScopedValueRollback<bool> guard(updating, true);
    const bool keptRatio = ui->cbRatio->isChecked();
    const QVariant data = presetAt(index);
    // Starts from the current form, which is passed along with a preset line. Bytes that cannot be
    // read skip applyState().
    ResizeState state = currentState();
    if (data.canConvert<ResizePresetLine>())
        applyState(presetLineToState(data.value<ResizePresetLine>(), state));
    else if (state.read(data.toByteArray(), canvas))
        applyState(state);
    if (index >= BuiltInPresetCount) {
        // Presets after the built-in ones do not change the user's choice about the ratio. It is
        // put back before keepRatio(), which then adapts the height to the width if the box is
        // checked.
        ui->cbRatio->setChecked(keptRatio);
        ui->tbPresetDel->setEnabled(!data.canConvert<ResizePresetLine>());
    }
    keepRatio();
    // An exact percentage or number of megapixels is not to be replaced by a rounded one.
    const Source sources[] = { None, Percentages, Longest, Shortest, Megapixels };
    // The array is indexed by mode, so its order must match the entries of cbMode.
    showDerived(sources[ui->cbMode->currentIndex()]);
}

#include "moc_dlgresize.cpp"
