// The operations that give a picture another size, another canvas or another resolution.
#pragma once

#include "views/edit/bitmapprocessbase.h"

#include <QColor>

class BitmapProcessResize : public BitmapProcessBase {
public:
    static constexpr int KeepPixels = -1; // as the method: only the resolution changes

    Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &area) override;

    int width = 0, height = 0;
    int method = KeepPixels;   // of zovResize()
    int resolution = 0;        // pixels per inch; 0 leaves it alone
    bool gammaCorrect = false; // when the picture shrinks
    int sharpen = 0;           // percent
    Bitmap drawn;              // a drawing in the new size, which is sharper than any resampling
};

class BitmapProcessCanvasResize : public BitmapProcessBase {
public:
    Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &area) override;

    int width = 0, height = 0;
    int position = 0;   // 0 to 8, from top left to bottom right
    int resolution = 0; // 0 leaves it alone
    QColor color;
};
