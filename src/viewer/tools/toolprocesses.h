// What the view tools do to the pixels.
#pragma once

#include "views/edit/bitmapprocesses.h"

class BitmapObject;

// 32 bits a pixel, whatever the type.
QImage paintableImage(const Bitmap &bitmap);

// Cuts out a selection, which may be turned.
class BitmapProcessCrop : public LibraryProcess {
public:
    double angle = 0; // degrees, clockwise around the rectangle's centre
    QRect rect;

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) override;
};

// Dims, tints and blurs everything outside the rectangles.
class BitmapProcessSpotlight : public LibraryProcess {
public:
    QList<QRect> rects;
    int opacity = 60; // percent of the brightness that stays
    int brightness = 0;
    int red = 0;
    int green = 0;
    int blue = 0;
    int blur = 0;

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *) override;
};

// Paints a text or a watermark into the image, which becomes true colour.
class BitmapProcessObject : public BitmapProcessBase {
public:
    explicit BitmapProcessObject(BitmapObject *object)
        : object(object)
    {
    }

    Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &) override;

private:
    BitmapObject *object;
};
