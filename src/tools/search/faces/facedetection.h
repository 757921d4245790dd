// The faces of a picture: those that its file names, else those that a detector finds. Any thread, where no
// setting is changed meanwhile.
#pragma once

#include "image/bitmap.h"
#include "image/loadparams.h"
#include "image/zovfileinfo.h"
#include "metadata/xmp/xmpmetadata.h"

#include <QImage>

struct TagEntry {
    FaceRegion region; // relative to the shown picture
    QImage face;       // 128 x 128
    int stored = -1;   // the region's place among those of the file; -1: a new one
};

struct TagFutureResult {
    Bitmap image; // null when the file can't be loaded
    ZovFileInfo info;
    QVector<TagEntry> entries;
    QList<FaceRegion> stored; // in the file
    bool foundNone = false;   // by a search that the user has asked for
};

// The detector has to be sure of a face to that degree, from 0 to 1.
TagFutureResult loadWithFaces(const QString &path, const LoadParams &params, double certainty);
// Without a look at the file's regions.
QVector<TagEntry> findFaces(const Bitmap &image, double certainty);
// The user's own add-on comes first. It is opened here, so a start without faces doesn't pay for it.
QList<FaceRegion> detectFaces(const Bitmap &image, double certainty);
// The face fitted into a black square; null outside the image.
QImage cropFace(const Bitmap &image, const QRectF &relative);
