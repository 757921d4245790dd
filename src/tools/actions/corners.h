// What a turn by any angle does to the corners of a picture, and to its named regions.
#pragma once

class QSize;
struct ZOV_BITMAP;

// Keeps the largest part in the middle that has the picture's own shape and no corners. `before` is the size
// before the turn.
void cutCorners(ZOV_BITMAP *turned, const QSize &before, double degrees);
// Also after cutCorners().
void turnRegions(ZOV_BITMAP *turned, const QSize &before, double degrees);
