// The two quick scalers behind the image view. Any thread; large regions use all cores.
//
// The region is a part of the whole image scaled to `target`, and regions that are scaled apart
// join without seams. Black and white and grey come out with 256 levels, colour maps as RGBA.
#pragma once

#include "image/bitmap.h"

Bitmap scaleNearest(const Bitmap &source, const QRect &region, const QSize &target, bool useTransparentIndex);
// Averages along an axis that shrinks, interpolates along one that grows.
Bitmap scaleSmooth(const Bitmap &source, const QRect &region, const QSize &target, bool useTransparentIndex);
