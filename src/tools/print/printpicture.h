// The pictures of a print job: files, or one that the viewer holds. Any thread.
#pragma once

#include "image/bitmap.h"
#include "image/zovfileinfo.h"

#include <QSizeF>
#include <QString>
#include <QVector>

struct PrintSource {
    QString path;
    Bitmap bitmap;    // null for the file's own picture
    ZovFileInfo info; // of the bitmap
    int page = 0;     // of the file, from 0
};

// A source for each page of a document. Further pictures of an animation or an icon are no pages.
QVector<PrintSource> pagesOf(const PrintSource &source);

struct PrintPicture {
    QSizeF size; // in points at its own resolution, upright; empty when it can't be read
    QString caption;
};

// What the layout needs, from the file's header.
PrintPicture readPicture(const PrintSource &source, const QString &captionTemplate);

// Upright, in sRGB and on white paper, with no more pixels than the box has. Null when it can't be loaded.
QImage loadPicture(const PrintSource &source, const QSize &box);
