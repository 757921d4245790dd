#include "items/model/itemlabels.h"

#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/thumbappearance.h"
#include "items/model/itemdata.h"
#include "libzov/core/zov.h"

#include <QCoreApplication>

QString printSizeText(const ZOV_FILEINFO &info, int unit)
{
    const bool known = info.xDpi > 0 && info.yDpi > 0;
    const auto length = [unit](qint64 pixels, int dpi) {
        if (unit == 0)
            return QString::number(double(pixels) / dpi, 'f', 2);
        const qint64 tenthsOfMm = (pixels * 254 + dpi / 2) / dpi;
        return unit == 2 ? QString::number(tenthsOfMm / 10.0, 'f', 1) : QString::number(tenthsOfMm / 100.0, 'f', 2);
    };
    const QString name = unit == 0 ? QCoreApplication::translate("Misc", "inches") : unit == 2 ? "mm" : "cm";
    return QStringLiteral("%1x%2 %3")
        .arg(length(info.width, known ? info.xDpi : 72), length(info.height, known ? info.yDpi : 72), name);
}

QString sizeAndColorsText(int width, int height, int bitsPerPixel)
{
    const QString size = QStringLiteral("%1x%2,").arg(width).arg(height);
    if (bitsPerPixel >= 48)
        return size + '#' + QString::number(bitsPerPixel);
    return size + (bitsPerPixel >= 24 ? QStringLiteral("16M") : QString::number(1 << qMax(bitsPerPixel, 0)));
}

QString dimensionsText(int width, int height, int bitsPerPixel)
{
    const bool upright = AppSettings::instance()->positiveRatio && height >= width;
    const double ratio = upright ? double(height) / qMax(width, 1) : double(width) / qMax(height, 1);
    return QStringLiteral("%1x%2x%3 (%4)").arg(width).arg(height).arg(bitsPerPixel).arg(ratio, 0, 'f', 2);
}

QString statusDateText(const ItemData &item, int kind)
{
    QDateTime date;
    if (kind == ExifTakenDate || kind == ExifModifiedDate)
        date = kind == ExifTakenDate ? item.exifDateTaken() : item.exifDateModified();
    if (!date.isValid() && (kind == CreationDate || kind == ExifTakenDate))
        date = item.created();
    return dateTimeText(date.isValid() ? date : item.lastModified(), " - ");
}

// The formats' pastel colours are made for light cells. Among dark ones they would outshine the pictures.
static void toneDown(ColourLabelInfo &format, const ThumbAppearance &appearance)
{
    constexpr int darkCell = 80, pastel = 200, tintPercent = 14;
    const QColor cell = appearance.defaultLabelBColor, tint = format.backColor;
    if (!cell.isValid() || cell.lightness() > darkCell || tint.lightness() < pastel)
        return;
    const auto mix = [](int base, int added) { return base + (added - base) * tintPercent / 100; };
    format.backColor.setRgb(
        mix(cell.red(), tint.red()), mix(cell.green(), tint.green()), mix(cell.blue(), tint.blue()));
    format.textColor = appearance.defaultLabelColor;
}

void labelLineColors(
    int line, const QString &suffix, int formatIndex, QColor &back, QColor &fore, const ThumbAppearance &appearance)
{
    ColourLabelInfo format = appearance.formatColor(suffix, formatIndex);
    toneDown(format, appearance);
    back = appearance.labelBColors.value(line);
    fore = appearance.labelColors.value(line);
    if (!back.isValid())
        back = format.text.isEmpty() ? appearance.defaultLabelBColor : format.backColor;
    if (!fore.isValid())
        fore = format.text.isEmpty() ? appearance.defaultLabelColor : format.textColor;
}
