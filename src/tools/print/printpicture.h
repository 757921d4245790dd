// The pictures of a print job. Any thread.
#pragma once

#include "image/picturesource.h"

#include <QSizeF>

// A source for each page of a document. Further pictures of an animation or an icon are no pages.
PictureSources pagesOf(const PictureSource &source);

struct PrintPicture {
    QSizeF size; // in points at its own resolution, upright; empty when it can't be read
    QString caption;
    bool isBlackAndWhite = false;
};

// What the layout needs, from the file's header.
PrintPicture readPicture(const PictureSource &source, const QString &captionTemplate);

// On white paper, with no more pixels than the box has. Null when it can't be loaded.
QImage printedPicture(const PictureSource &source, const QSize &box);
