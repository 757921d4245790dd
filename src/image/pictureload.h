// How tools load the pictures that they put together on a page or in a file. Any thread.
#pragma once

#include "image/loadparams.h"

#include <QColor>
#include <QSize>

enum class LoadColors { OfTheFile, Srgb };

// Upright, with an orientation tag that says so. Pages of documents come as sharp as a print needs them.
LoadParams uprightLoadParams(const QString &path, LoadColors colors);

// With the usual settings, the page of a document has the resolution of a screen. The one that a print needs, or 0 for
// what is no such page.
int paperDpi(const ZOV_FILEINFO &file);

// For a picture that is needed no larger than the box, or than what covers it. It comes in at least that size
// and is still to be resized; it may have to be turned, so the box counts in both directions.
void requestSmallLoad(const QSize &file, const QSize &box, bool cover, LoadParams *load);

// Pictures of few colours can't be resampled smoothly as they are. Answers a status.
int makeTrueColor(ZOV_BITMAP *bitmap);
// For a palette with one transparent colour: pixels that are less than half there become transparent, and white shows
// through the others. Answers a status.
int hardenTransparency(ZOV_BITMAP *image);
// For a picture that is put onto another: gives it the host's colour profile, and pixels that look as before in it.
// Without a profile, either counts as sRGB.
void takeProfileOf(const ZOV_BITMAP &host, ZOV_BITMAP *guest);
// The same for a colour that the user chose to paint with. One that is searched for among the pixels stays as it is.
QColor inProfileOf(const ZOV_BITMAP &host, const QColor &color);
