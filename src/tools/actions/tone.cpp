// Actions that change how bright the tones are. Levels and curves have files of their own.
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/libraryaction.h"
#include "tools/actions/simplepanels.h"

#include <QCoreApplication>

// The names given here are the keys that the Adjust row and adjustArguments read back, so they
// must stay equal in all three places. The starting values 0, 0 and 1 are the neutral ones.
class DlgConvertAdjust : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertAdjustClass)

public:
    DlgConvertAdjust()
    {
        addIntegerSlider("brightness", tr("Brightness"), -127, 127, 0);
        addIntegerSlider("contrast", tr("Contrast"), -127, 127, 0);
        addRealSlider("gamma", tr("Gamma"), 0.01, 5, 1, 0.1);
    }
};

// Starts at 0 and 255, the ends of the 8-bit range; both values go to zovLevels as they are.
class DlgConvertPoints : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertPointsClass)

public:
    DlgConvertPoints()
    {
        addIntegerSlider("black", tr("Black point"), 0, 255, 0);
        addIntegerSlider("white", tr("White point"), 0, 255, 255);
    }
};

class DlgConvertShadow : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertShadowClass)

public:
    DlgConvertShadow()
    {
        addIntegerSlider("shadow", tr("Shadow"), -100, 100, 0);
        addIntegerSlider("highlight", tr("Highlight"), -100, 100, 0);
    }
};

// Both histogram actions share the limits black and white and differ in the third value, so its
// key, label and numbers come from the caller.
static QWidget *createHistogramPanel(const DlgConvert3DblValues::Value &third)
{
    return new DlgConvert3DblValues({ "black", convertText(QT_TRANSLATE_NOOP("Convert", "Black limit %")), 0, 256 },
        { "white", convertText(QT_TRANSLATE_NOOP("Convert", "White limit %")), 0, 256 }, third);
}

// Limits white and black to 0 to 100 first, then moves only black when the two conflict. With
// black 60 and white 50, black becomes 49.9, and the sum of 99.9 passes the second test.
static int alignHistogram(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    const double white = qBound(0.0, params.real("white"), 100.0);
    double black = qBound(0.0, params.real("black"), 100.0);
    // The library wants some tones left between the two.
    if (black > white)
        black = std::max(0.0, white - 0.1);
    // The two shares may not exceed 100 together. With black 30 and white 80 the sum is 110, so
    // black drops to 20.
    if (white + black > 100)
        black = std::max(0.0, 100 - white);
    // The panel's percentage becomes a fraction here: 50 is passed as 0.5.
    return zovAlignHistogram(image, nullptr, black, white, std::max(0.0, params.real("align")) / 100);
}

// Lifts negative values to 0 and sets no upper limit, unlike alignHistogram.
static int normalizeHistogram(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    const auto positive = [&](const char *name) { return std::max(0.0, params.real(name)); };
    return zovNormalizeHistogram(image, nullptr, positive("black"), positive("white"), positive("expansion"));
}

// Leaves out brightness and contrast when they are 0, and a gamma of 0.001 or less. Brightness 10,
// contrast 0 and gamma 1 give "-brightness 10 -gamma 1 ".
static QString adjustArguments(const ProcessParams &params)
{
    QString text;
    for (const char *name : { "brightness", "contrast" }) {
        if (const int value = params.integer(name))
            text += QString("-%1 %2 ").arg(name).arg(value);
    }
    const double gamma = params.real("gamma");
    return gamma > 0.001 ? text + QString("-gamma %1 ").arg(gamma) : text;
}

// Each row pairs a function that runs the action with one that writes it as command line
// arguments. Both take the same ProcessParams, so a new key has to be handled in the panel and in
// both functions. The functions that run ignore the rectangle they are given and pass nullptr
// instead.
static const TableAction::Row rows[] = {
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Adjust"), "cmd_balance.png", newPanel<DlgConvertAdjust>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            return zovAdjust(image, nullptr, nullptr, params.integer("brightness"), params.integer("contrast"),
                params.real("gamma"));
        },
        adjustArguments },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Align histogram"), nullptr,
        [] {
            return createHistogramPanel({ "align", convertText(QT_TRANSLATE_NOOP("Convert", "Align %")), 0, 100 });
        },
        alignHistogram,
        [](const ProcessParams &params) {
            return QString("-align %1 %2 %3")
                .arg(params.real("black"))
                .arg(params.real("white"))
                .arg(params.real("align"));
        } },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Black/White Points"), nullptr, newPanel<DlgConvertPoints>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            return zovLevels(image, nullptr, nullptr, params.integer("black"), params.integer("white"));
        },
        [](const ProcessParams &params) {
            return QString("-levels %1 %2").arg(params.integer("black")).arg(params.integer("white"));
        } },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Normalize Ex"), nullptr,
        [] {
            return createHistogramPanel(
                { "expansion", convertText(QT_TRANSLATE_NOOP("Convert", "Expansion limit")), 0, 200 });
        },
        normalizeHistogram,
        [](const ProcessParams &params) {
            return QString("-normex %1 %2 %3")
                .arg(params.real("black"))
                .arg(params.real("white"))
                .arg(params.real("expansion"));
        } },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Shadow-Highlight"), "cmd_shadowHighlight.png",
        newPanel<DlgConvertShadow>,
        [](ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) {
            return zovShadowHighlight(image, nullptr, nullptr, params.integer("shadow"), params.integer("highlight"));
        },
        [](const ProcessParams &params) {
            return QString("-shadow %1 %2").arg(params.integer("shadow")).arg(params.integer("highlight"));
        } },
};

void addTone(ActionList &list)
{
    addTableActions(list, rows);
}
