// How tools load the pictures that they make something of: a page, a sheet, a copy to send. Any thread.
#pragma once

#include "image/picturesource.h"

#include <QColor>
#include <QSize>

class LoadParams;

enum class LoadColors { OfTheFile, Srgb };

struct PictureUse {
    LoadColors colors = LoadColors::Srgb; // the file's own are for what stays alone
    QSize box = {};                       // the room that it gets; empty: all its pixels are needed
    bool fillsBox = false;
    bool squarePixels = false; // else it keeps its own, and both resolutions
    bool withSidecar = true;
};

// The picture as it is shown, upright, with an orientation tag that says so. With a box it comes in at least that size
// and is still to be resized, unless the file has fewer pixels. Drawings and the pages of documents are as sharp as
// their use needs them. Answers a status.
int loadPicture(const PictureSource &source, const PictureUse &use, ZOV_BITMAP *picture, ZovFileInfo *info = nullptr);
// The same for a window. Null when it can't be loaded, or the user has given up.
Bitmap askForPicture(const PictureSource &source, const PictureUse &use = {}, ZovFileInfo *info = nullptr);
// The size and resolution that it would have without a box, from the file's header where that tells them. False when it
// can't be read.
bool readPictureInfo(const PictureSource &source, const PictureUse &use, ZovFileInfo *info);

// The size in which the picture is shown, after the turn that its orientation asks for.
QSize uprightSize(const ZovFileInfo &file);
// The size that gives the picture its shape, where its pixels are higher than wide or the other way round, as those of
// a fax are. None of them is lost.
QSize sizeInSquarePixels(const QSize &size, int xDpi, int yDpi);
// Whether a resolution was measured, as a scan's is. Cameras and programs that know of none write that of a screen, by
// which a photo would cover a wall.
bool tellsPrintSize(int dpi);
// A camera's preview of full size may lack a few pixels at the edges.
bool hasClearlyFewerPixels(const QSize &picture, const QSize &full);
// Has a camera raw file developed as for converting, where it would come as its preview.
void developRaw(const QString &path, LoadParams *load);

// With the usual settings, the page of a document has the resolution of a screen. The one that a print needs, or 0 for
// what is no such page.
int paperDpi(const ZOV_FILEINFO &file);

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
