// A library picture as a surface for QPainter.
#pragma once

#include <QImage>

#include <functional>

class QPainter;

struct ProcessParams;
struct ZOV_BITMAP;

// Makes the picture 8-bit RGB, or RGBA if it has transparency, with the top left pixel first. Answers the
// library's status; pictures of 2 GB and more are not supported.
int makePaintable(ZOV_BITMAP *bitmap);
bool fitsImage(const ZOV_BITMAP *bitmap);
// A required colour to paint with, as the picture's profile has it.
QColor paintColor(const ZOV_BITMAP *bitmap, const ProcessParams &params, const QString &name);
// The same as the image library takes it, see ProcessParams::rgbaValue().
void paintColor(const ZOV_BITMAP *bitmap, const ProcessParams &params, const QString &name, uchar *rgba);
// Shares the pixels of such a picture, which must outlive it.
QImage sharedImage(ZOV_BITMAP *bitmap);
// Calls `paint` with a painter in the coordinates of such a picture. That is once, but for panoramas, of which the
// toolkit's painter reaches only 32767 pixels: those are painted part by part.
void paintOn(ZOV_BITMAP *bitmap, const std::function<void(QPainter &painter)> &paint);
