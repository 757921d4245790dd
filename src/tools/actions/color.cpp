// Actions that change the colours, but not how they are stored.
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/fieldpanel.h"
#include "tools/actions/libraryaction.h"
#include "tools/actions/paintable.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/formbinder.h"

#include <QCoreApplication>

// The field names given here are the keys of ProcessParams: the "Color balance" row below reads
// red, green and blue by the same strings, so a name has to change in both places.
class DlgConvertRGB : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertRGBClass)

public:
    DlgConvertRGB()
    {
        addIntegerSlider("red", tr("Red"), -255, 255, 0);
        addIntegerSlider("green", tr("Green"), -255, 255, 0);
        addIntegerSlider("blue", tr("Blue"), -255, 255, 0);
    }
};

// Hue runs from 0 to 100 here, not to 360. changeHls() stretches it when "colorize" is ticked and
// passes it on unchanged otherwise.
class DlgConvertHLS : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertHLSClass)

public:
    DlgConvertHLS()
    {
        addIntegerSlider("hue", tr("Hue"), 0, 100, 0);
        addIntegerSlider("lightness", tr("Lightness"), -100, 100, 0);
        addIntegerSlider("saturation", tr("Saturation"), -100, 100, 0);
        addCheckBox("colorize", tr("Colorize"));
    }
};

class DlgConvertTemperature : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertTemperature)

public:
    DlgConvertTemperature()
    {
        addSliderEnds(tr("Cooler"), tr("Warmer"));
        // The label is empty, as the words at the slider's two ends already tell what it does.
        addIntegerSlider("value", QString(), -100, 100, 0);
    }
};

class DlgConvertWhiteBalance : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertWhiteBalanceClass)

public:
    DlgConvertWhiteBalance()
    {
        addReal("limit", tr("Cut limit"), 0, 1, 0.01, 0.1);
        addReal("contrast", tr("Contrast"), 0, 1, 0.9, 0.1);
    }
};

// Six colour ranges, each with its own amount. The order of the sliders is free, since
// saturateRanges() fetches the values by name and puts them in the library's order itself.
class DlgConvertDesaturate : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertDesaturate)

public:
    DlgConvertDesaturate()
    {
        addIntegerSlider("red", tr("Red"), -100, 100, 0);
        addIntegerSlider("green", tr("Green"), -100, 100, 0);
        addIntegerSlider("blue", tr("Blue"), -100, 100, 0);
        addIntegerSlider("cyan", tr("Cyan"), -100, 100, 0);
        addIntegerSlider("magenta", tr("Magenta"), -100, 100, 0);
        addIntegerSlider("yellow", tr("Yellow"), -100, 100, 0);
    }
};

class DlgConvertBlackWhite : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertBlackWhite)

public:
    DlgConvertBlackWhite()
    {
        // The first entry spells out std::pair because the element type of the list is deduced
        // from it; the plain braces after it could not be deduced alone.
        for (const auto &[name, label] :
            { std::pair("red", tr("Red")), { "green", tr("Green") }, { "blue", tr("Blue") } })
            addIntegerSlider(name, label, -200, 200, 0)->setSuffix("%");
        auto *colorize = new QCheckBox(tr("Colorize"), this);
        auto *color = new MyColorButton(this);
        color->setCurrentColor(Qt::white);
        // Ticked from the start, yet the saturation below starts at 0, so mixToGrey() passes 0
        // just as it does for an unticked box until the user raises the saturation.
        colorize->setChecked(true);
        addRow(colorize, color);
        addField("colorize", colorize);
        addField("color", color);
        QSpinBox *saturation = addIntegerSlider("saturation", tr("Saturation"), 0, 100, 0);
        saturation->setSuffix("%");
        // Colour and saturation have a use only while the box is ticked. mixToGrey() checks the
        // flag as well, because parameters also hold a saturation when the box is off.
        enableWith(colorize, { color, saturation });
    }

    void setParams(const ProcessParams &params) override
    {
        // Parameters without a colour, or with one that toColor() cannot read, get white, the same
        // colour that the constructor sets. The change goes into a copy, as the caller's
        // parameters are const.
        ProcessParams complete = params;
        if (!toColor(params.value("color")).isValid())
            complete["color"] = QColor(Qt::white);
        RowPanel::setParams(complete);
    }
};

// One panel serves two library calls. To colorize, the hue is stretched from 0..100 to 0..360 and
// cut to a whole number: 50 becomes 180 and 33 becomes 118, from 118.8. The other call takes the
// hue as the panel gives it.
static int changeHls(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    const int hue = params.integer("hue"), lightness = params.integer("lightness");
    const int saturation = params.integer("saturation");
    if (params.flag("colorize"))
        return zovColorize(image, nullptr, nullptr, int(hue * 3.6), lightness, saturation);
    return zovAdjustHls(image, nullptr, nullptr, hue, lightness, saturation);
}

// The place in the array decides which range an amount acts on, so the order must stay red,
// yellow, green, cyan, blue, magenta. With only "yellow" at 40 the array is 0, 40, 0, 0, 0, 0.
static int saturateRanges(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    // The library takes the ranges around the colour circle.
    const int saturations[6] = { params.integer("red"), params.integer("yellow"), params.integer("green"),
        params.integer("cyan"), params.integer("blue"), params.integer("magenta") };
    return zovAdjustColorRanges(image, nullptr, nullptr, saturations);
}

static int mixToGrey(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    uchar color[4];
    paintColor(image, params, "color", color);
    // An unticked "colorize" is expressed by a saturation of 0; the colour is handed over in
    // either case.
    return zovBlackWhite(image, nullptr, nullptr, params.integer("red"), params.integer("green"),
        params.integer("blue"), params.flag("colorize") ? params.integer("saturation") : 0, color);
}

static const TableAction::Row rows[] = {
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Color balance"), nullptr, newPanel<DlgConvertRGB>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            // The array has four entries but the panel sets three channels; the last stays 0.
            const int amounts[4] = { params.integer("red"), params.integer("green"), params.integer("blue"), 0 };
            return zovColorBalance(image, nullptr, nullptr, amounts);
        },
        [](const ProcessParams &params) {
            return QString("-balance %1 %2 %3")
                .arg(params.integer("red"))
                .arg(params.integer("green"))
                .arg(params.integer("blue"));
        } },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "HLS"), nullptr, newPanel<DlgConvertHLS>, changeHls,
        [](const ProcessParams &params) {
            // The hue is written as the slider has it, without the factor 3.6 of changeHls(). Hue
            // 50, lightness 0 and saturation 20 with the box ticked give "-colorize 50 0 20".
            return QString("%1 %2 %3 %4")
                .arg(params.flag("colorize") ? "-colorize" : "-hls")
                .arg(params.integer("hue"))
                .arg(params.integer("lightness"))
                .arg(params.integer("saturation"));
        } },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Mono Mixer"), nullptr, newPanel<DlgConvertBlackWhite>,
        mixToGrey, nullptr },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Saturation"), nullptr, newPanel<DlgConvertDesaturate>,
        saturateRanges, nullptr },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Temperature"), nullptr, newPanel<DlgConvertTemperature>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            return zovTemperature(image, nullptr, nullptr, params.integer("value"));
        },
        nullptr },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "White Balance"), nullptr, newPanel<DlgConvertWhiteBalance>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            // Both values are fractions from 0 to 1, so they are read with real(); an integer
            // would lose everything between the ends.
            return zovWhiteBalance(image, nullptr, nullptr, params.real("limit"), params.real("contrast"));
        },
        nullptr },
};

void addColor(ActionList &list)
{
    addTableActions(list, rows);
}
