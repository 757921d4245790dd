// Texts and colours that the file list, its views and the status lines share.
#pragma once

#include <QColor>
#include <QString>

struct ThumbAppearance;
struct ZOV_FILEINFO;

// unit: 0 inches, 1 centimetres, 2 millimetres.
void printSizeText(const ZOV_FILEINFO &info, QString &text, int unit);
QString printSizeText(const ZOV_FILEINFO &info, int unit);

// "640x480,16M"
QString sizeAndColorsText(int width, int height, int bitsPerPixel);

// The colours of a thumbnail's label line. line and formatIndex may be -1.
void labelLineColors(
    int line, const QString &suffix, int formatIndex, QColor &back, QColor &fore, const ThumbAppearance &appearance);
