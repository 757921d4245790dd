#include "tools/actions/sizepanel.h"

#include "widgets/fields/decimalspinbox.h"

#include <QGridLayout>
#include <QScopedValueRollback>
#include <QSpinBox>

int lengthInPixels(double length, int unit, int side, int dpi)
{
    dpi = dpi > 0 ? dpi : 72;
    double pixels = length;
    switch (unit) {
    case Percent:
        pixels = (side * length + 50) / 100;
        break;
    case Inches:
        pixels = dpi * length + 0.5;
        break;
    case Centimetres:
        pixels = dpi * length / 2.54 + 0.5;
        break;
    case Millimetres:
        pixels = dpi * length / 25.4 + 0.5;
        break;
    }
    return int(qBound(double(INT_MIN), pixels, double(INT_MAX)));
}

// ---- SizeBox ----

constexpr int maximumLength = 99999;

SizeBox::SizeBox(int startPixels, QWidget *parent)
    : QStackedWidget(parent)
    , pixels(new QSpinBox(this))
    , percent(new DecimalSpinBox(this))
    , length(new DecimalSpinBox(this))
{
    pixels->setRange(0, maximumLength);
    pixels->setValue(startPixels);
    percent->setRange(0, 800);
    percent->setSuffix("%");
    percent->setValue(100);
    length->setRange(0, maximumLength);
    length->setValue(1);
    for (QWidget *box : QWidgetList{ pixels, percent, length })
        addWidget(box);
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    connect(pixels, qOverload<int>(&QSpinBox::valueChanged), this, &SizeBox::changed);
    connect(percent, qOverload<double>(&QDoubleSpinBox::valueChanged), this, &SizeBox::changed);
    connect(length, qOverload<double>(&QDoubleSpinBox::valueChanged), this, &SizeBox::changed);
}

void SizeBox::setUnit(int unit)
{
    setCurrentIndex(std::clamp<int>(unit, Pixels, Inches));
}

void SizeBox::setMinimumLength(int minimum)
{
    pixels->setMinimum(minimum);
    length->setMinimum(minimum);
}

// ---- SizePanel ----

struct PaperPreset {
    const char *name;
    int width, height; // inches
};

static const PaperPreset papers[] = {
    { QT_TRANSLATE_NOOP("DlgConvertResizeClass", "Photo 4x6 inches (10x15 cm)"), 4, 6 },
    { QT_TRANSLATE_NOOP("DlgConvertResizeClass", "Photo 5x7 inches (13x18 cm)"), 5, 7 },
    { QT_TRANSLATE_NOOP("DlgConvertResizeClass", "Photo 6x8 inches (15x20 cm)"), 6, 8 },
    { QT_TRANSLATE_NOOP("DlgConvertResizeClass", "Photo 8x10 inches (20x25 cm)"), 8, 10 },
};

static const QSize screens[] = { { 160, 120 }, { 320, 240 }, { 640, 480 }, { 720, 576 }, { 800, 600 }, { 1024, 768 },
    { 1280, 1024 }, { 1600, 1200 }, { 1280, 800 }, { 1440, 900 }, { 1680, 1050 }, { 1920, 1200 }, { 2560, 1600 } };

static const int percentages[] = { 25, 50, 75, 200, 300, 400 };

// What an item of the list stands for.
struct SizePreset {
    int unit;
    int width, height;
};
Q_DECLARE_METATYPE(SizePreset)

SizePanel::SizePanel()
    : presets(new QComboBox(this))
{
    const auto add = [this](const QString &name, const SizePreset &preset) {
        presets->addItem(name, QVariant::fromValue(preset));
    };
    presets->addItem(tr("Custom"));
    add(tr("Original size"), { Percent, 100, 100 });
    for (const PaperPreset &paper : papers)
        add(tr(paper.name), { Inches, paper.width, paper.height });
    for (const QSize &screen : screens)
        add(QString("%1x%2").arg(screen.width()).arg(screen.height()), { Pixels, screen.width(), screen.height() });
    for (int percentage : percentages)
        add(QString("%1%").arg(percentage), { Percent, percentage, percentage });
    addRow(tr("Presets"), presets);
    connect(presets, qOverload<int>(&QComboBox::currentIndexChanged), this, &SizePanel::onPreset);
}

void SizePanel::addSizeRows(const QList<QPair<QLabel *, QWidget *>> &more)
{
    units = new QComboBox(this);
    units->addItems({ tr("pixels"), tr("percent"), tr("inches"), tr("cm"), tr("mm") });
    width = new SizeBox(800, this);
    height = new SizeBox(600, this);
    widthLabel = new QLabel(tr("Width"), this);
    heightLabel = new QLabel(tr("Height"), this);
    for (const auto &[label, box] :
        QList<QPair<QLabel *, QWidget *>>{ { widthLabel, width }, { heightLabel, height } } + more) {
        grid->addWidget(label, grid->rowCount(), LabelColumn);
        grid->addWidget(box, grid->rowCount() - 1, SliderColumn);
    }
    placeUnitsBeside(width);

    connect(units, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int unit) {
        width->setUnit(unit);
        height->setUnit(unit);
        forgetPreset();
        emit settingsChanged();
    });
    for (SizeBox *box : { width, height }) {
        connect(box, &SizeBox::changed, this, [this] {
            forgetPreset();
            emit settingsChanged();
        });
    }
}

void SizePanel::placeUnitsBeside(QWidget *size)
{
    int row, column, rowSpan, columnSpan;
    grid->getItemPosition(grid->indexOf(size), &row, &column, &rowSpan, &columnSpan);
    grid->addWidget(units, row, ControlColumn);
}

void SizePanel::forgetPreset()
{
    if (!presetIsAtWork)
        presets->setCurrentIndex(0);
}

void SizePanel::onPreset(int index)
{
    const QVariant data = presets->itemData(index);
    if (!data.isValid())
        return;
    const QScopedValueRollback<bool> atWork(presetIsAtWork, true);
    prepareForPreset();
    const auto preset = data.value<SizePreset>();
    units->setCurrentIndex(preset.unit);
    const QPair<SizeBox *, int> sides[] = { { width, preset.width }, { height, preset.height } };
    for (const auto &[box, value] : sides) {
        if (preset.unit == Pixels)
            box->pixels->setValue(value);
        else
            (preset.unit == Percent ? box->percent : box->length)->setValue(value);
    }
}

#include "moc_sizepanel.cpp"
