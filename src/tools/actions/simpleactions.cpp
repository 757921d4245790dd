#include "tools/actions/simpleactions.h"

#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/simplepanels.h"

#include <QCoreApplication>

static const ProcessConvertNoParams::Row plainRows[] = {
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Automatic contrast"), "-autocontrast", zovAutoContrast,
        "cmd_autoContrast.png" },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Automatic levels"), "-autolevels", zovAutoLevels,
        "cmd_autoLevels.png" },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Desaturate"), "-desaturate", zovDesaturate, nullptr },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Equalize"), "-equalize", zovEqualize, nullptr },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Logarithmic LUT"), "-log", zovLogLut, nullptr },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Normalize"), "-normalize", zovNormalize, nullptr },
    { ProcessBase::Enhance, QT_TRANSLATE_NOOP("Convert", "Enhance detail"), "-edetail", zovEnhanceDetail, nullptr },
    { ProcessBase::Enhance, QT_TRANSLATE_NOOP("Convert", "Enhance focus"), "-efocus", zovEnhanceFocus, nullptr },
    { ProcessBase::Enhance, QT_TRANSLATE_NOOP("Convert", "Focus restoration"), "-frestore", zovFocusRestoration,
        nullptr },
    { ProcessBase::Noise, QT_TRANSLATE_NOOP("Convert", "Reduce noise"), "-noise reduce", zovReduceNoise, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Emboss"), "-emboss", zovEmboss, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Emboss more"), "-embossmore", zovEmbossMore, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Negative"), "-negate", zovNegate, "cmd_negative.png" },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Shear"), "-shear", zovShear, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Slice"), "-slice", zovSlice, nullptr },
};

static const ProcessConvertIntValue::Row numberRows[] = {
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Conbright"), "-conbright", zovContrastBrightness, 0, 100,
        nullptr },
    { ProcessBase::Adjust, QT_TRANSLATE_NOOP("Convert", "Exposure"), "-exposure", zovExposure, -100, 100, nullptr },
    { ProcessBase::Blur, QT_TRANSLATE_NOOP("Convert", "Blur"), "-blur", zovBlur, 0, 100, nullptr },
    { ProcessBase::Blur, QT_TRANSLATE_NOOP("Convert", "Soften"), "-soften", zovSoften, 0, 100, nullptr },
    { ProcessBase::Enhance, QT_TRANSLATE_NOOP("Convert", "Enhance edges"), "-eedge", zovEnhanceEdges, 0, 100, nullptr },
    { ProcessBase::Enhance, QT_TRANSLATE_NOOP("Convert", "Sharpen"), "-sharpen", zovSharpen, 0, 100, nullptr },
    { ProcessBase::Pixelate, QT_TRANSLATE_NOOP("Convert", "Mosaic"), "-mosaic", zovMosaic, 1, 64, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Lens"), "-lens", zovLens, 0, 100, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Oil painting"), "-oil", zovOilPainting, 0, 16, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Oil painting 2"), "", zovOilPainting2, 0, 16, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Sepia"), "-sepia", zovSepia, 0, 100, "cmd_Sepia.png" },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Solarize"), "-solarize", zovSolarize, 0, 255, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Spread"), "-spread", zovSpread, 1, 32, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Swirl"), "-swirl", zovSwirl, 0, 359, nullptr },
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Tile"), "-tile", zovTile, 1, 64, nullptr },
};

static const ProcessConvertFilter::Row filterRows[] = {
    { QT_TRANSLATE_NOOP("Convert", "Average"), "-average", zovAverage },
    { QT_TRANSLATE_NOOP("Convert", "Gaussian blur"), "-gauss", zovGaussianBlur },
    { QT_TRANSLATE_NOOP("Convert", "Maximum"), "-maximum", zovMaximum },
    { QT_TRANSLATE_NOOP("Convert", "Median box"), "-medianb", zovMedianBox },
    { QT_TRANSLATE_NOOP("Convert", "Median cross"), "-medianc", zovMedianCross },
    { QT_TRANSLATE_NOOP("Convert", "Minimum"), "-minimum", zovMinimum },
};

void addSimpleActions(ActionList &list)
{
    for (const auto &row : plainRows)
        addAction(list, row.category, new ProcessConvertNoParams(row));
    for (const auto &row : numberRows)
        addAction(list, row.category, new ProcessConvertIntValue(row));
    for (const auto &row : filterRows)
        addAction(list, ProcessBase::Blur, new ProcessConvertFilter(row));
}

static QByteArray withNumber(const char *commandSwitch, int number)
{
    return *commandSwitch ? commandSwitch + QByteArray(" ") + QByteArray::number(number) : QByteArray();
}

// ---- ProcessConvertNoParams ----

QWidget *ProcessConvertNoParams::createWidget() const
{
    return new DlgConvertEmpty;
}

int ProcessConvertNoParams::run(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &) const
{
    return row.operation(image, nullptr, region);
}

// ---- ProcessConvertIntValue ----

QWidget *ProcessConvertIntValue::createWidget() const
{
    return new DlgConvertIntValue(QString(), row.minimum, row.maximum);
}

int ProcessConvertIntValue::run(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params) const
{
    return row.operation(image, nullptr, region, params.integer("value"));
}

QByteArray ProcessConvertIntValue::commandLine(const ProcessParams &params) const
{
    return withNumber(row.commandSwitch, params.integer("value"));
}

// ---- ProcessConvertFilter ----

QWidget *ProcessConvertFilter::createWidget() const
{
    return new DlgConvertFilter;
}

int ProcessConvertFilter::run(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params) const
{
    return row.operation(image, nullptr, region, params.integer("size"));
}

QByteArray ProcessConvertFilter::commandLine(const ProcessParams &params) const
{
    return withNumber(row.commandSwitch, params.integer("size"));
}
