// The action that stretches the tones of all colours, and of each of them.
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/dlgconvertlevels.h"
#include "tools/actions/levelslider.h"
#include "tools/actions/libraryaction.h"
#include "views/filelist/myhistogram.h"
#include "widgets/fields/decimalspinbox.h"
#include "widgets/forms.h"
#include "widgets/theme/theme.h"

// Scripts hold the levels of all channels in one text for each kind of level: "0,0,10,0,".
template <class Value>
static QString valuesToText(const LevelsChannel *channels, Value LevelsChannel::*field)
{
    // The field is a pointer to a member, so the same code writes the whole-number levels and the
    // fractional gamma.
    QString text;
    for (int i = 0; i < 4; ++i)
        text += QString("%1,").arg(channels[i].*field);
    return text;
}

// The comma at the end of the text yields an empty part, which is skipped. Channels without a
// value keep what they hold, values after the fourth are ignored, and a part that is no number
// counts as 0.
static void valuesFromText(const QString &text, LevelsChannel *channels, int LevelsChannel::*field)
{
    const QStringList values = text.split(',', Qt::SkipEmptyParts);
    for (int i = 0; i < qMin(4, values.size()); ++i)
        channels[i].*field = values[i].toInt();
}

static void readChannels(const ProcessParams &params, LevelsChannel *channels)
{
    // Starts from the defaults, so a script that lacks one of the texts, or has fewer than four
    // values in it, still gets complete channels.
    std::fill(channels, channels + 4, LevelsChannel());
    valuesFromText(params.text("in_low"), channels, &LevelsChannel::inLow);
    valuesFromText(params.text("in_high"), channels, &LevelsChannel::inHigh);
    valuesFromText(params.text("out_low"), channels, &LevelsChannel::outLow);
    valuesFromText(params.text("out_high"), channels, &LevelsChannel::outHigh);
    // Read apart from the others because gamma is a double and valuesFromText() fills int members
    // only.
    const QStringList gammas = params.text("gamma").split(',', Qt::SkipEmptyParts);
    for (int i = 0; i < qMin(4, gammas.size()); ++i)
        channels[i].gamma = gammas[i].toDouble();
}

// The boxes hold the values of the channel on show, and the sliders mirror them. The other
// channels wait in the channels array until the type is switched.
DlgConvertLevels::DlgConvertLevels()
    : type(new QComboBox(this))
    , slider(new LevelSlider(this))
    , outSlider(new LevelSlider(this))
    , low(createLevelBox(0))
    , high(createLevelBox(255))
    , lowOut(createLevelBox(0))
    , highOut(createLevelBox(255))
    , gamma(new DecimalSpinBox(this))
{
    // The order matters in two places: onTypeChanged() takes entries from the fourth on as single
    // colours, and showHistogram() uses the same index as the histogram's style.
    type->addItems({ tr("Luminance"), tr("RGB"), tr("RGB+Luminance"), tr("Red"), tr("Green"), tr("Blue") });
    // Keeps gamma above zero, since the slider works with its reciprocal.
    gamma->setMinimum(0.1);
    gamma->setSingleStep(0.1);
    gamma->setValue(1);
    slider->setFixedHeight(24);
    outSlider->setFixedHeight(18);
    outSlider->setMiddleVisible(false);

    auto *column = new QVBoxLayout(this);
    const auto addBoxes = [column](const QWidgetList &boxes) {
        auto *row = new QHBoxLayout;
        for (QWidget *box : boxes) {
            if (box != boxes.first())
                row->addStretch();
            row->addWidget(box);
        }
        column->addLayout(row);
    };
    column->addWidget(type);
    column->addWidget(slider);
    addBoxes({ low, gamma, high });
    column->addWidget(new QLabel(tr("Output"), this));
    column->addWidget(outSlider);
    addBoxes({ lowOut, highOut });
    column->addStretch();

    moveToEndOfTabOrder({ gamma, high, lowOut, highOut });

    // The eye tells them by their places below the sliders.
    low->setAccessibleName(tr("Black"));
    gamma->setAccessibleName(tr("Gamma"));
    high->setAccessibleName(tr("White"));
    lowOut->setAccessibleName(tr("Output black"));
    highOut->setAccessibleName(tr("Output white"));

    // Joins a slider and its boxes in both directions. This does not run in circles: dragging to
    // 30 sets the box to 30, the box calls setLowLevel(30), and the slider, which already has that
    // value, returns. Only the boxes announce settingsChanged, so typing and dragging are both
    // reported once.
    const auto join = [this](LevelSlider *slider, QSpinBox *low, QSpinBox *high) {
        connect(slider, &LevelSlider::lowLevelChanged, low, &QSpinBox::setValue);
        connect(slider, &LevelSlider::highLevelChanged, high, &QSpinBox::setValue);
        connect(low, qOverload<int>(&QSpinBox::valueChanged), slider, &LevelSlider::setLowLevel);
        connect(high, qOverload<int>(&QSpinBox::valueChanged), slider, &LevelSlider::setHighLevel);
        for (QSpinBox *box : { low, high })
            connect(box, qOverload<int>(&QSpinBox::valueChanged), this, &DlgConvertPanel::settingsChanged);
    };
    join(slider, low, high);
    join(outSlider, lowOut, highOut);
    connect(slider, &LevelSlider::gammaChanged, gamma, &QDoubleSpinBox::setValue);
    connect(gamma, qOverload<double>(&QDoubleSpinBox::valueChanged), slider, &LevelSlider::setGamma);
    connect(gamma, qOverload<double>(&QDoubleSpinBox::valueChanged), this, &DlgConvertPanel::settingsChanged);
    // The channel is switched before the signal goes out, so whoever calls params() in answer to
    // it gets the new mode and channel.
    connect(type, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int index) {
        onTypeChanged(index);
        emit settingsChanged();
    });
}

QSpinBox *DlgConvertLevels::createLevelBox(int value)
{
    auto *box = new QSpinBox(this);
    // The range has to come before the value: a new QSpinBox ends at 99 and would cut 255 down to
    // that.
    box->setRange(0, 255);
    box->setValue(value);
    return box;
}

// The values are assigned by position, so their order has to follow the members of LevelsChannel:
// input low and high, output low and high, gamma.
LevelsChannel DlgConvertLevels::shownLevels() const
{
    return { low->value(), high->value(), lowOut->value(), highOut->value(), gamma->value() };
}

// Each box whose value really changes also moves its slider and emits settingsChanged, so one call
// can emit the signal several times.
void DlgConvertLevels::showLevels(const LevelsChannel &levels)
{
    low->setValue(levels.inLow);
    high->setValue(levels.inHigh);
    lowOut->setValue(levels.outLow);
    highOut->setValue(levels.outHigh);
    gamma->setValue(levels.gamma);
}

void DlgConvertLevels::onTypeChanged(int index)
{
    // Has to come before currentChannel changes, or the edits in the boxes would land in the wrong
    // channel.
    channels[currentChannel] = shownLevels();
    enum { FirstSingleColor = 3 };
    // Channel 0 serves the first three entries, and red, green and blue are channels 1 to 3: index
    // 4, green, gives 4 - 3 + 1 = 2. Switching among the first three stores and shows the same
    // channel again.
    currentChannel = index >= FirstSingleColor ? index - FirstSingleColor + 1 : 0;
    static const QColor colors[] = { Qt::white, QColor(255, 0, 0), QColor(0, 255, 0), QColor(0, 0, 255) };
    slider->setColor(colors[currentChannel]);
    outSlider->setColor(colors[currentChannel]);
    showLevels(channels[currentChannel]);
}

void DlgConvertLevels::showHistogram(const ZOV_BITMAP *picture)
{
    auto *histogram = new MyHistogram(this);
    histogram->setMovable(false);
    histogram->setMenuEnabled(true);
    histogram->setMargins(0, 4);
    histogram->setBackgroundMode(isDarkInterface() ? MyHistogram::Dark : MyHistogram::Light);
    histogram->setStyle(type->currentIndex());
    histogram->setMinimumWidth(256);
    histogram->setFixedHeight(128);
    histogram->setPicture(picture);
    // Each level stands above its place on the slider, whose ends leave room for half a handle.
    auto *row = new QHBoxLayout;
    row->setContentsMargins(5, 0, 5, 0);
    row->addWidget(histogram);
    // The constructor made this layout as a QVBoxLayout, so the cast holds. Place 1 is between the
    // type box and the slider.
    static_cast<QBoxLayout *>(layout())->insertLayout(1, row);
    // The histogram's own menu and the type box follow each other. The combo box signals only a
    // real change of index, which ends the exchange.
    connect(histogram, &MyHistogram::styleChanged, type, &QComboBox::setCurrentIndex);
    connect(type, qOverload<int>(&QComboBox::currentIndexChanged), histogram, &MyHistogram::setStyle);
}

// Edits stay in the boxes until the type is switched, so the stored entry of the current channel
// may be out of date and is replaced in the copy.
LevelsOfChannels DlgConvertLevels::levels() const
{
    LevelsOfChannels all = channels;
    all[currentChannel] = shownLevels();
    return all;
}

void DlgConvertLevels::setLevels(const LevelsOfChannels &levels)
{
    channels = levels;
    showLevels(channels[currentChannel]);
}

ProcessParams DlgConvertLevels::params() const
{
    const LevelsOfChannels levels = this->levels();
    const LevelsChannel *all = levels.data();
    ProcessParams params;
    params["in_low"] = valuesToText(all, &LevelsChannel::inLow);
    params["in_high"] = valuesToText(all, &LevelsChannel::inHigh);
    params["out_low"] = valuesToText(all, &LevelsChannel::outLow);
    params["out_high"] = valuesToText(all, &LevelsChannel::outHigh);
    params["gamma"] = valuesToText(all, &LevelsChannel::gamma);
    // Stored so that the panel can show the same entry again. applyLevels() does not read it and
    // applies all four channels whatever the mode.
    params["mode"] = type->currentIndex();
    return params;
}

void DlgConvertLevels::setParams(const ProcessParams &params)
{
    // This may store the boxes' old values in the channels array. setLevels() below then replaces
    // the whole array, so nothing of them remains.
    type->setCurrentIndex(params.integer("mode"));
    LevelsOfChannels levels;
    readChannels(params, levels.data());
    setLevels(levels);
}

static int applyLevels(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    LevelsChannel channels[4];
    readChannels(params, channels);
    // One table of 256 bytes for each of the three colours. Channel 0 has none of its own, so
    // levelsToLookupTables() gets all four channels to make three tables.
    uchar tables[3 * 256];
    levelsToLookupTables(tables, channels);
    return zovApplyChannelLuts(image, nullptr, nullptr, tables);
}

// The levels have no command-line form, hence the nullptr. The table is static, so it does not
// clash with the table of the same name in the other source file.
static const TableAction::Row rows[] = {
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Levels"), "cmd_levels.png", newPanel<DlgConvertLevels>,
        applyLevels, nullptr },
};

void addLevels(ActionList &list)
{
    addTableActions(list, rows);
}
