#include "tools/actions/simpleactions.h"

#include "image/bitmap.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"

#include <QVBoxLayout>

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

static ZOV_RECT region(const QRect &rect)
{
    return rect.isEmpty() ? ZOV_RECT() : zovRect(rect);
}

QWidget *ProcessConvertNoParams::createWidget() const
{
    auto *widget = new QWidget;
    auto *column = new QVBoxLayout(widget);
    column->addWidget(new QLabel(QCoreApplication::translate("Convert", "No settings")));
    return widget;
}

bool ProcessConvertNoParams::apply(
    const QString &, ZOV_BITMAP *image, const ProcessParams &, const ConvertTarget &) const
{
    return row.operation(image, nullptr, nullptr) == 0;
}

bool ProcessConvertNoParams::applyInRect(
    const QString &, ZOV_BITMAP *image, const QRect &rect, const ProcessParams &, const ConvertTarget &) const
{
    const ZOV_RECT area = region(rect);
    return row.operation(image, nullptr, &area) == 0;
}

void addSimpleActions(ActionList &list)
{
    for (const auto &row : plainRows)
        addAction(list, row.category, new ProcessConvertNoParams(row));
}
