// The drawing becomes part of the picture. Any thread, while nobody touches the items.
#pragma once

#include "image/bitmap.h"

class PaintItem;

// The picture keeps its profile, its metadata, its resolution and its transparency; one with few colours becomes true
// colour. Null when memory runs out. One unit of the items is `pixelRatio` pixels.
Bitmap paintedPicture(const Bitmap &picture, const QList<PaintItem *> &items, qreal pixelRatio);
