// Texts and colours that the file list, its views and the status lines share.
#pragma once

#include <QColor>
#include <QString>

class ItemData;
struct ThumbAppearance;
struct ZOV_FILEINFO;

// unit: 0 inches, 1 centimetres, 2 millimetres.
QString printSizeText(const ZOV_FILEINFO &info, int unit);

// "640x480,16M"
QString sizeAndColorsText(int width, int height, int bitsPerPixel);

// "640x480x24 (1.33)"
QString dimensionsText(int width, int height, int bitsPerPixel);

// The values of ViewSettings::statusBarDate. A date that the file lacks gives way to one it has.
enum StatusDate { CreationDate, ModificationDate, ExifTakenDate, ExifModifiedDate };
QString statusDateText(const ItemData &item, int kind);

// The colours of a thumbnail's label line. line and formatIndex may be -1.
void labelLineColors(
    int line, const QString &suffix, int formatIndex, QColor &back, QColor &fore, const ThumbAppearance &appearance);
