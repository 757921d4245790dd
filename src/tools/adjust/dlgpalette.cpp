#include "tools/adjust/dlgpalette.h"

#include "core/settingshelper.h"
#include "tools/adjust/palettefile.h"
#include "ui_dlgpalette.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"

#include <QColorDialog>
#include <QFileDialog>
#include <QPointer>

// In the order of the file dialogs.
static const struct {
    const char *filter, *extension;
    PaletteFormat format;
} writableFormats[] = {
    { "Windows Palette (*.pal)", ".pal", PaletteFormat::Windows },
    { "PaintShopPro Palette (*.pal)", ".pal", PaletteFormat::PaintShopPro },
    { "CF Studio Palette (*.hpl)", ".hpl", PaletteFormat::CfStudio },
    { "GIMP Palette (*.gimp)", ".gimp", PaletteFormat::Gimp },
};

static QString writableFilters()
{
    QStringList filters;
    for (const auto &format : writableFormats)
        filters << format.filter;
    return filters.join(";;");
}

static QColor colorAt(const BitmapPalette &palette, int index)
{
    return QColor(palette.red[index], palette.green[index], palette.blue[index]);
}

DlgPalette::DlgPalette(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgPalette>())
{
    ui->setupUi(this);
    connect(ui->wPalette, &PaletteWidget::colorHovered, this, &DlgPalette::onColorHovered);
    connect(ui->wPalette, &PaletteWidget::colorSelected, this, &DlgPalette::onColorSelected);
    connect(ui->wPalette, &PaletteWidget::colorDoubleClicked, this, &DlgPalette::onColorEdited);
    connect(ui->pbLoad, &QPushButton::clicked, this, &DlgPalette::onLoad);
    connect(ui->pbSave, &QPushButton::clicked, this, &DlgPalette::onSave);
    connect(ui->pbSet, &QPushButton::clicked, this, &DlgPalette::onSetTransparency);
    connect(ui->pbClear, &QPushButton::clicked, this, &DlgPalette::onClearTransparency);
}

DlgPalette::~DlgPalette() = default;

bool DlgPalette::exec(BitmapPalette &palette)
{
    ui->wPalette->setPalette(palette);
    showTransparency();
    SettingsHelper helper("DlgPalette");
    restoreDialogState(helper, this);
    const QPointer<DlgPalette> alive = this;
    const bool accepted = QDialog::exec() == Accepted;
    if (!alive)
        return false;
    saveDialogState(helper);
    const BitmapPalette former = std::exchange(palette, accepted ? ui->wPalette->bitmapPalette() : palette);
    const auto isSame
        = [](const auto &a, const auto &b) { return std::equal(std::begin(a), std::end(a), std::begin(b)); };
    return palette.colorCount != former.colorCount || palette.transparentIndex != former.transparentIndex
        || !isSame(palette.red, former.red) || !isSame(palette.green, former.green)
        || !isSame(palette.blue, former.blue);
}

static QString rgbText(const QColor &color)
{
    return DlgPalette::tr("RGB: %1 %2 %3").arg(color.red(), 3).arg(color.green(), 3).arg(color.blue(), 3);
}

void DlgPalette::showColor(int index, const QColor &color)
{
    ui->lIndex->setText(index < 0 ? QString() : tr("Index: %1").arg(index));
    ui->lRGB->setText(index < 0 ? QString() : rgbText(color));
    ui->lHTML->setText(index < 0 ? QString() : "HTML: " + color.name().toUpper());
}

void DlgPalette::showTransparency()
{
    const BitmapPalette &palette = ui->wPalette->bitmapPalette();
    const int index = palette.transparentIndex;
    ui->lTransIndex->setText(index < 0 ? QString() : tr("Index: %1").arg(index));
    ui->lTransRGB->setText(index < 0 ? QString() : rgbText(colorAt(palette, index)));
}

void DlgPalette::onColorHovered(int index, const QColor &color)
{
    const BitmapPalette &palette = ui->wPalette->bitmapPalette();
    if (index < 0 && palette.transparentIndex >= 0)
        showColor(palette.transparentIndex, colorAt(palette, palette.transparentIndex));
    else
        showColor(index, color);
}

void DlgPalette::onColorSelected(int index, const QColor &color)
{
    ui->pbSet->setEnabled(index >= 0);
    showColor(index, color);
}

void DlgPalette::onColorEdited(int index, const QColor &color)
{
    if (index < 0)
        return;
    const QPointer<DlgPalette> alive = this;
    const QColor chosen = QColorDialog::getColor(color, this);
    if (!alive || !chosen.isValid())
        return;
    ui->wPalette->setColor(index, chosen);
    showColor(index, chosen);
    showTransparency();
}

void DlgPalette::onSetTransparency()
{
    ui->wPalette->setTransparentIndex(ui->wPalette->selectedIndex());
    showTransparency();
}

void DlgPalette::onClearTransparency()
{
    ui->wPalette->setTransparentIndex(-1);
    showTransparency();
}

void DlgPalette::onLoad()
{
    const QPointer<DlgPalette> alive = this;
    const QString path = chooseOpenFile(this, tr("Choose Palette file"), QString(),
        writableFilters() + ";;Adode Photoshop / Image Ready (*.aco);;Macromedia Fireworks (*.act)");
    if (!alive || path.isEmpty())
        return;
    BitmapPalette loaded;
    if (!loadPaletteFile(path, loaded)) {
        showMessage(this, windowTitle(), tr("This file is not a palette that can be read."));
        return;
    }
    // The picture's pixels may use every colour that it had, so none of them goes.
    const BitmapPalette &former = ui->wPalette->bitmapPalette();
    for (int i = loaded.colorCount; i < former.colorCount; ++i) {
        loaded.red[i] = former.red[i];
        loaded.green[i] = former.green[i];
        loaded.blue[i] = former.blue[i];
    }
    loaded.colorCount = qMax(loaded.colorCount, former.colorCount);
    ui->wPalette->setPalette(loaded);
    ui->pbSet->setEnabled(false);
    showTransparency();
}

void DlgPalette::onSave()
{
    const QPointer<DlgPalette> alive = this;
    QString filter;
    QString path = QFileDialog::getSaveFileName(this, tr("Choose Palette file"), answeringPlace({}), writableFilters(),
        &filter, QFileDialog::DontConfirmOverwrite);
    if (!alive || path.isEmpty())
        return;
    const auto *format = std::find_if(std::begin(writableFormats), std::end(writableFormats) - 1,
        [&](const auto &format) { return filter == format.filter; });
    if (QFileInfo(path).suffix().isEmpty())
        path += format->extension;
    if (!mayReplace(this, windowTitle(), path))
        return;
    if (!savePaletteFile(path, ui->wPalette->bitmapPalette(), format->format))
        showMessage(this, windowTitle(), tr("The palette could not be saved."));
}

#include "moc_dlgpalette.cpp"
