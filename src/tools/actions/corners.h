// What a turn by any angle leaves empty around a picture.
#pragma once

class QSize;
struct ZOV_BITMAP;

// Keeps the largest part in the middle that has the picture's own shape and no corners. `before` is the size
// before the turn.
void cutCorners(ZOV_BITMAP *turned, const QSize &before, double degrees);
