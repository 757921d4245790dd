// Resamples a region of a grey, RGB or RGBA bitmap for the screen with zimg, in bands on all cores.
// Any thread.
#pragma once

#include "image/bitmap.h"
#include "image/display/displaycolor.h"

#include <atomic>

struct ResampleRequest {
    Bitmap source;
    QRect region;
    QSize target;
    int filter = 0; // a BitmapResizeThread::Filter
    ColorTransform transform = nullptr;
    GammaTable gamma;
    const std::atomic<bool> *stop = nullptr;
};

// Null after an error, which is logged, and when stopped.
QImage resampleWithZimg(const ResampleRequest &request);
