// A library picture as a surface for QPainter.
#pragma once

#include <QImage>

struct ZOV_BITMAP;

// Makes the picture 8-bit RGB, or RGBA if it has transparency, with the top left pixel first. Answers the
// library's status.
int makePaintable(ZOV_BITMAP *bitmap);
// Shares the pixels of such a picture, which must outlive it.
QImage sharedImage(ZOV_BITMAP *bitmap);
