// One change to an image, with its parameters. An image view applies it to what it shows. Made
// for one use; it holds no reference to the view.
#pragma once

#include "image/bitmap.h"

class BitmapProcessBase {
public:
    virtual ~BitmapProcessBase() = default;

    // Fills and returns `result`, which stays null when the operation fails or does not apply.
    // The source is never changed. An empty area means the whole image.
    virtual Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &area) = 0;

    // When set, the view processes this image instead of the one it shows.
    Bitmap bitmap;
};
