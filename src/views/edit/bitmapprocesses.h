// The operations behind the viewer's edit commands: thin adapters around the image library.
#pragma once

#include "views/edit/bitmapprocessbase.h"

#include <QColor>

#include <functional>

// The image that it was given as `bitmap` is the result.
class BitmapProcessCopy : public BitmapProcessBase {
public:
    Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &) override { return result = source; }
};

// The frame around a call of the library; a status other than 0 gives no result.
class LibraryProcess : public BitmapProcessBase {
public:
    Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &area) final;

protected:
    // An area of all zeros is the whole image.
    virtual int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) = 0;
};

// Any library function; a lambda supplies further arguments.
class ZovBitmapProcess : public LibraryProcess {
public:
    using Function = std::function<int(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area)>;

    explicit ZovBitmapProcess(Function function)
        : function(std::move(function))
    {
    }

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;

    Function function;
};

// Fills the area with a colour, and makes it transparent where the image can be.
class BitmapProcessCut : public LibraryProcess {
public:
    QColor color;

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

class BitmapProcessPaste : public LibraryProcess {
public:
    Bitmap pasted;
    QRect rect; // empty: unscaled, at the top left corner

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

class BitmapProcessRedeyes : public LibraryProcess {
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

// Turns a scanned page upright. What it has to add looks like the paper.
class ZovDeskew : public LibraryProcess {
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

class BitmapProcessAutoCrop : public LibraryProcess {
public:
    enum Corner { TopLeft, TopRight, BottomLeft, BottomRight };

    int method = 0; // 0 takes the colour from the corner
    int position = TopLeft;
    QColor color;
    int tolerance = 0;
    int direction = 255;

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

class BitmapProcessOffset : public LibraryProcess {
public:
    int horz = 0;
    int vert = 0; // upwards
    QColor color;
    int method = 0;

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

class BitmapProcessOldCamera : public LibraryProcess {
public:
    double power = 1;
    bool sepia = false;
    bool shadow = false;

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

class BitmapProcessShadowHighlight : public LibraryProcess {
public:
    int shadow = 0;
    int highlight = 0;

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

class BitmapProcessVignetting : public LibraryProcess {
public:
    double power = 1;
    double radius = 1;
    int xoffset = 0;
    int yoffset = 0;
    QColor color;

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

class BitmapProcessWhiteBalance : public LibraryProcess {
public:
    double value = 0; // 0 to 100

private:
    int run(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area) override;
};

// Named regions follow pixels that have moved, and go with those that were cut off. `move` counts in the pixels of the
// former size and of the result.
void moveRegions(ZOV_BITMAP *result, const QSize &before, const std::function<QRectF(const QRectF &)> &move);
// The whole former picture now covers `place`, in the pixels of the result; it may reach beyond it.
void placeRegions(ZOV_BITMAP *result, const QSize &before, const QRectF &place);
// These do what the library's functions do, and let named regions follow. Without a target they change the source.
int cropWithRegions(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT &rect);
int autoCropWithRegions(ZOV_BITMAP *source, ZOV_BITMAP *target, const uint8_t *color, int tolerance, int sides);
int resizeCanvasWithRegions(
    ZOV_BITMAP *source, ZOV_BITMAP *target, const QSize &size, const uint8_t *color, int position);
int offsetWithRegions(ZOV_BITMAP *source, ZOV_BITMAP *target, const QPoint &distance, const uint8_t *color, int method);
// Flips the area, or the whole image with its named regions.
int flipWithRegions(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *area, bool vertically);
// Turns the pixels and resets the orientation tag, so that the next load does not turn them again.
int rotateKeepOrientation(ZOV_BITMAP *source, ZOV_BITMAP *target, int degrees);
