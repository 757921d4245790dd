// Filters and effects that have more than one number to set, or that change the whole picture only.
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/libraryaction.h"
#include "tools/actions/paintable.h"
#include "tools/actions/simplepanels.h"
#include "widgets/colors/mycolorbutton.h"

#include <QCoreApplication>
#include <QSlider>

// ---- Panels ----

class DlgConvertUnsharp : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertUnsharp)

public:
    // The names given to the add functions are the keys that the operation of the matching row
    // below reads. Renaming one here means renaming it there, in the command text and in stored
    // scripts.
    DlgConvertUnsharp()
    {
        addIntegerSlider("radius", tr("Radius"), 0, 100, 3);
        // The sliders end at 10, where nearly all values are.
        addRealSlider("amount", tr("Amount"), 0, 10, 0.5, 0.1)->setMaximum(99.99);
        addRealSlider("threshold", tr("Threshold"), 0, 10, 0, 0.1)->setMaximum(99.99);
    }
};

// The useful range of the intensity depends on the kind of noise, so the box and its slider are
// adjusted whenever another type is chosen.
class DlgConvertNoise : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertNoiseClass)

public:
    DlgConvertNoise()
    {
        QComboBox *types
            = addCombo("type", tr("Type"), { tr("Gaussian"), tr("Laplacian"), tr("Poisson"), tr("Uniform") });
        QDoubleSpinBox *intensity = addRealSlider("value", tr("Intensity"), 0.1, 10, 0.1, 0.1);
        // Finds the slider that addRealSlider() has just made. It works by type alone, so a second
        // slider in this panel would make the result ambiguous.
        auto *slider = findChild<QSlider *>();
        connect(types, qOverload<int>(&QComboBox::currentIndexChanged), this, [=](int type) {
            // One range for each item of the combo box, in the same order.
            static const struct {
                double minimum, maximum;
            } ranges[] = { { 0.1, 10 }, { 0.1, 50 }, { 0.01, 1 }, { 0.1, 50 } };
            // A combo box without a selection reports -1, which would read before the table.
            if (type < 0)
                return;
            // The box pulls its value into the new range: an intensity of 50 for Laplacian becomes
            // 1 when Poisson is chosen.
            intensity->setRange(ranges[type].minimum, ranges[type].maximum);
            // The slider counts in hundredths, as it has whole positions only. Poisson's 0.01 to 1
            // becomes 1 to 100 with a tick at each 10, and Gaussian's 0.1 to 10 becomes 10 to 1000
            // with a tick at each 100.
            slider->setRange(qRound(ranges[type].minimum * 100), qRound(ranges[type].maximum * 100));
            slider->setTickInterval(slider->maximum() / 10);
        });
    }
};

class DlgConvertEdge : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertEdgeClass)

public:
    // The position of the item is the number that detectEdges() and the command text interpret, so
    // the three words must keep this order.
    DlgConvertEdge() { addCombo("type", tr("Intensity"), { tr("Light"), tr("Medium"), tr("Heavy") }); }
};

class DlgConvertExtractChan : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertExtractChanClass)

public:
    DlgConvertExtractChan()
    {
        // The numbers beside the labels go to the library unchanged, and the last argument selects
        // red at first.
        addRadios(
            "channel", QString(), { { tr("Red"), 0 }, { tr("Green"), 1 }, { tr("Blue"), 2 }, { tr("Alpha"), 3 } }, 0);
    }
};

class DlgConvertSwap : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertSwapClass)

public:
    DlgConvertSwap()
    {
        // The index is the library's number for the exchange and also picks the short word in the
        // row "Swap color". The names are kept in the same order as the words there, from "rbg" to
        // "gbr".
        addCombo("method", tr("RGB →"),
            { convertText(QT_TRANSLATE_NOOP("Convert", "Red-Blue-Green")),
                convertText(QT_TRANSLATE_NOOP("Convert", "Blue-Green-Red")),
                convertText(QT_TRANSLATE_NOOP("Convert", "Blue-Red-Green")),
                convertText(QT_TRANSLATE_NOOP("Convert", "Green-Red-Blue")),
                convertText(QT_TRANSLATE_NOOP("Convert", "Green-Blue-Red")) });
    }
};

class DlgConvertPosterize : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertPosterizeClass)

public:
    DlgConvertPosterize()
    {
        QComboBox *counts = addCombo("count", tr("# of colors"), {});
        // Gives seven items, 4, 8, 16 and so on up to 256. Each carries its count as data, because
        // the index says nothing about the number of colours.
        for (int count = 4; count <= 256; count *= 2)
            counts->addItem(QString::number(count), count);
        // Selects the last item, 256, as the gentlest start.
        counts->setCurrentIndex(counts->count() - 1);
    }
};

class DlgConvertCrystallize : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertCrystallize)

public:
    DlgConvertCrystallize()
    {
        addCombo(
            "method", tr("Shape"), { tr("Random"), tr("Square"), tr("Hexagonal"), tr("Octogonal"), tr("Triangular") });
        // The later setValue() decides what the panel opens with, so the scale starts at 10.
        addRealSlider("scale", tr("Scale"), 1, 100, 16)->setValue(10);
        // A percentage, which the operation divides by 100; the edge below is already a fraction
        // from 0 to 1 and is passed on as it is.
        addRealSlider("random", tr("Random"), 0, 100, 0);
        addRealSlider("edge", tr("Edges"), 0, 1, 0, 0.01);
        addCheckBox("fade", tr("Fade edges"));
    }
};

class DlgConvertOldCamera : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertOldCameraClass)

public:
    DlgConvertOldCamera()
    {
        // The lower limit keeps the box from giving a power of zero.
        addReal("power", tr("Power"), 0.01, 99.99, 1, 0.1);
        addCheckBox("sepia", tr("Sepia"));
        addCheckBox("shadow", tr("Shadow"));
    }
};

class DlgConvertPhotoSpread : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertPhotoSpread)

public:
    DlgConvertPhotoSpread()
    {
        addIntegerSlider("count", tr("Count"), 2, 20, 2);
        // The slider allows fractions of a degree, but the operation cuts them off.
        addRealSlider("angle", tr("Angle"), 0, 45, 0);
    }
};

class DlgConvertBloom : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertBloom)

public:
    DlgConvertBloom()
    {
        // 0 is the plain bloom, while 1 and 2 select a blend mode in bloom().
        addInteger("method", tr("Method"), 0, 2, 0);
        addInteger("blur", tr("Blur"), 0, 100, 30);
        addInteger("opacity", tr("Opacity"), 0, 100, 100);
    }
};

class DlgConvertVignette : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertVignetteClass)

public:
    DlgConvertVignette()
    {
        addReal("power", tr("Power"), 0.01, 99.99, 4, 0.1);
        addReal("radius", tr("Radius"), 0.01, 5, 1.6, 0.1);
        // The offsets may be negative, and 0 for both leaves the effect unshifted.
        addInteger("xoffset", tr("X-Offset"), -1000, 1000, 0);
        addInteger("yoffset", tr("Y-Offset"), -1000, 1000, 0);
        addColor("color", tr("Color"), Qt::black);
    }
};

class DlgConvertDeinterlace : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertDeinterlaceClass)

public:
    DlgConvertDeinterlace()
    {
        // The values of both groups are bits that the operation joins with OR, so they must not
        // overlap: this group uses 1 and the next one uses 2. Both start at 0, which means odd
        // fields and interpolation.
        addRadios("eliminate", tr("Eliminate"), { { tr("Odd fields"), 0 }, { tr("Even fields"), 1 } }, 0);
        addRadios("new_fields", tr("New fields"), { { tr("Duplication"), 2 }, { tr("Interpolation"), 0 } }, 0);
    }
};

// A function of its own because the panel's constructor takes arguments, which newPanel cannot
// supply. Each group holds the key, the label and the limits of one value.
static QWidget *createWavesPanel()
{
    return new DlgConvert3DblValues({ "value1", convertText(QT_TRANSLATE_NOOP("Convert", "Length")), 1, 300 },
        { "value2", convertText(QT_TRANSLATE_NOOP("Convert", "Phase")), 0, 360 },
        { "value3", convertText(QT_TRANSLATE_NOOP("Convert", "Amount")), 0, 100 });
}

// ---- Operations ----

static int addNoise(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params)
{
    // In the order of the panel's combo box. A type outside 0 to 3, as a script may hold, falls
    // back to Gaussian instead of reading past the array, and word() makes the same choice for the
    // command text.
    static const int kinds[] = { ZOV_NOISE_GAUSSIAN, ZOV_NOISE_LAPLACIAN, ZOV_NOISE_POISSON, ZOV_NOISE_UNIFORM };
    const int type = params.integer("type");
    return zovAddNoise(image, nullptr, region, params.real("value"), kinds[type >= 1 && type <= 3 ? type : 0]);
}

static int detectEdges(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params)
{
    // Light is the default branch, so 0 and unknown numbers such as 7 end there, in line with the
    // word that the row writes for them.
    switch (params.integer("type")) {
    case 1:
        return zovEdgeDetectMedium(image, nullptr, region);
    case 2:
        return zovEdgeDetectHeavy(image, nullptr, region);
    default:
        return zovEdgeDetectLight(image, nullptr, region);
    }
}

// The rectangle has no name because it is not used: the channel is taken from the whole picture,
// whatever region the caller gives.
static int extractChannel(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    return zovExtractChannel(image, nullptr, params.integer("channel"));
}

static int bloom(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    const int method = params.integer("method"), radius = params.integer("blur"), opacity = params.integer("opacity");
    // The plain bloom has a library function of its own without a blend mode. For the other one, 1
    // means screen and any other number soft light. What the panel calls blur is the radius in
    // both.
    if (method == 0)
        return zovBloom(image, nullptr, radius, opacity);
    return zovBloomBlend(image, nullptr, method == 1 ? ZOV_BLEND_SCREEN : ZOV_BLEND_SOFT_LIGHT, radius, opacity);
}

static int vignette(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    uchar color[4];
    // Turns the "color" parameter into the four bytes that the library call expects, with the
    // picture at hand; it has to run before the array is passed on.
    paintColor(image, params, "color", color);
    return zovVignette(image, nullptr, params.real("power"), params.real("radius"), params.integer("xoffset"),
        params.integer("yoffset"), color);
}

// The word with this number; the first one for any number without a word.
static const char *word(int number, std::initializer_list<const char *> words)
{
    // The list needs at least one word, as the first one is the fallback for negative and too
    // large numbers. With "light", "medium" and "heavy", 2 gives "heavy" and 3 gives "light". The
    // answer points to a string literal in all calls here, so it outlives the list.
    return number > 0 && number < int(words.size()) ? words.begin()[number] : words.begin()[0];
}

// Each row joins a family, a name, the maker of the panel, the operation and the function that
// writes the parameters as a command option; a null at the end means that there is no such text.
// The names are marked for translation but stay untranslated here, since the table is built before
// a translator can be installed. Panels without constructor arguments use newPanel, the others a
// lambda or a function.
static const TableAction::Row rows[] = {
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Gammasat"), nullptr,
        []() -> QWidget * { return new DlgConvertDblValue(QString(), 0, 5); },
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            // An operation hands back the library's status, so the caller can tell a failure from
            // success.
            return zovGammaSaturation(image, nullptr, nullptr, params.real("value"));
        },
        [](const ProcessParams &params) { return QString("-gammasat %1").arg(params.real("value")); } },
    { ProcessBase::Channel, QT_TRANSLATE_NOOP("Convert", "Extract channel"), nullptr, newPanel<DlgConvertExtractChan>,
        extractChannel,
        [](const ProcessParams &params) { return QString("-extract %1").arg(params.integer("channel")); } },
    { ProcessBase::Channel, QT_TRANSLATE_NOOP("Convert", "Remove alpha channel"), nullptr, newPanel<DlgConvertEmpty>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &) { return zovRemoveAlpha(image, nullptr); },
        nullptr },
    { ProcessBase::Channel, QT_TRANSLATE_NOOP("Convert", "Swap color"), nullptr, newPanel<DlgConvertSwap>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            return zovSwapChannels(image, nullptr, nullptr, params.integer("method"));
        },
        [](const ProcessParams &params) {
            const int method = params.integer("method");
            // Numbers outside 0 to 3 are turned into 4 first, so here the fallback is the last
            // word, not the first: both 4 and 9 give "gbr".
            return QString("-swap ")
                + word(method >= 0 && method <= 3 ? method : 4, { "rbg", "bgr", "brg", "grb", "gbr" });
        } },
    { ProcessBase::Enhance, QT_TRANSLATE_NOOP("Convert", "Unsharp Mask"), nullptr, newPanel<DlgConvertUnsharp>,
        [](ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params) {
            // One of the few operations here that pass the region on, so it can be limited to a
            // part of the picture.
            return zovUnsharpMask(
                image, nullptr, region, params.integer("radius"), params.real("amount"), params.real("threshold"));
        },
        [](const ProcessParams &params) {
            // The numbers follow in the order of the library call. The panel's first values give
            // "-unsharp 3 0.5 0"; the decimal sign is a point in any language, because %1 does not
            // use the user's locale.
            return QString("-unsharp %1 %2 %3")
                .arg(params.integer("radius"))
                .arg(params.real("amount"))
                .arg(params.real("threshold"));
        } },
    { ProcessBase::Noise, QT_TRANSLATE_NOOP("Convert", "Add noise"), nullptr, newPanel<DlgConvertNoise>, addNoise,
        [](const ProcessParams &params) {
            // The word is chosen by the same index as the kind in addNoise(), so a new type must
            // be added at the same place in both lists and in the panel.
            return QString("-noise %1 %2")
                .arg(word(params.integer("type"), { "gaussian", "laplacian", "poisson", "uniform" }))
                .arg(params.real("value"));
        } },
    { ProcessBase::Pixelate, QT_TRANSLATE_NOOP("Convert", "Crystallize"), nullptr, newPanel<DlgConvertCrystallize>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            // The percentage becomes a fraction here, so 35 in the panel is passed as 0.35.
            return zovCrystallize(image, nullptr, params.integer("method"), params.real("scale"),
                params.real("random") / 100, params.real("edge"), params.flag("fade"));
        },
        nullptr },
    { ProcessBase::Pixelate, QT_TRANSLATE_NOOP("Convert", "Halftone"), nullptr,
        []() -> QWidget * { return new DlgConvertDblValue("Frequency", 0.01, 1); },
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            return zovHalftone(image, nullptr, params.real("value"));
        },
        nullptr },
    { ProcessBase::Pixelate, QT_TRANSLATE_NOOP("Convert", "Pointillize"), nullptr,
        []() -> QWidget * { return new DlgConvertIntValue(QString(), 3, 100); },
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            return zovPointillize(image, nullptr, params.integer("value"));
        },
        [](const ProcessParams &params) { return QString("-point %1").arg(params.integer("value")); } },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Band"), nullptr,
        []() -> QWidget * { return new DlgConvertIntValue(QString(), 0, 100); },
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            return zovBand(image, nullptr, params.integer("value"));
        },
        [](const ProcessParams &params) { return QString("-band %1").arg(params.integer("value")); } },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Bloom"), nullptr, newPanel<DlgConvertBloom>, bloom, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Edge detect"), nullptr, newPanel<DlgConvertEdge>, detectEdges,
        [](const ProcessParams &params) {
            return QString("-edgedetect %1").arg(word(params.integer("type"), { "light", "medium", "heavy" }));
        } },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Old camera"), nullptr, newPanel<DlgConvertOldCamera>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            return zovOldCamera(image, nullptr, params.real("power"), params.flag("sepia"), params.flag("shadow"));
        },
        nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Photo Spread"), nullptr, newPanel<DlgConvertPhotoSpread>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            // The library call gets whole degrees, and the conversion cuts instead of rounding:
            // 12.7 becomes 12.
            return zovPhotoSpread(image, nullptr, params.integer("count"), int(params.real("angle")));
        },
        nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Posterize"), nullptr, newPanel<DlgConvertPosterize>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            // The count itself is passed, for example 16, not the position of the item in the
            // combo box.
            return zovPosterize(image, nullptr, nullptr, params.integer("count"));
        },
        [](const ProcessParams &params) { return QString("-posterize %1").arg(params.integer("count")); } },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Vignetting"), nullptr, newPanel<DlgConvertVignette>, vignette,
        nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Waves"), nullptr, createWavesPanel,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            // The three values are length, phase and amount. Their keys are just numbered, so the
            // order here and in the command text must match createWavesPanel().
            return zovWaves(
                image, nullptr, nullptr, params.real("value1"), params.real("value2"), params.real("value3"));
        },
        [](const ProcessParams &params) {
            return QString("-waves %1 %2 %3")
                .arg(params.real("value1"))
                .arg(params.real("value2"))
                .arg(params.real("value3"));
        } },
    { ProcessBase::Video, QT_TRANSLATE_NOOP("Convert", "De-interlace"), nullptr, newPanel<DlgConvertDeinterlace>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            // Joins the two choices into one number: even fields with duplication give 1 | 2 = 3,
            // odd fields with interpolation give 0.
            return zovDeinterlace(image, nullptr, nullptr, params.integer("eliminate") | params.integer("new_fields"));
        },
        [](const ProcessParams &params) {
            // Tests the same bits that the operation joins, so 1 and 2 are written as "even dup",
            // and 0 and 0 as "odd int".
            return QString("-deinter %1 %2")
                .arg(params.integer("eliminate") & 1 ? "even" : "odd")
                .arg(params.integer("new_fields") & 2 ? "dup" : "int");
        } },
};

// Adds an action for the rows above to the list. The table is static, so its entries stay valid as
// long as the program runs.
void addEffects(ActionList &list)
{
    addTableActions(list, rows);
}
