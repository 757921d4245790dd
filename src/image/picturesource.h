// Which picture is meant: the one that a file is shown with, one of its pages, or one that only a window holds.
// loadPicture() in image/pictureload.h loads it. A value for any thread.
#pragma once

#include "image/bitmap.h"
#include "image/zovfileinfo.h"

#include <QString>
#include <QVector>

struct PictureSource {
    PictureSource() = default;
    PictureSource(const QString &path, int page = -1)
        : path(path)
        , page(page)
    {
    }
    PictureSource(const QString &path, int page, const Bitmap &bitmap, const ZovFileInfo &info)
        : path(path)
        , page(page)
        , bitmap(bitmap)
        , info(info)
    {
    }

    QString path;
    int page = -1;    // of the file, from 0; -1: the one that stands for it, as the best of an icon file
    Bitmap bitmap;    // null for what the file holds
    ZovFileInfo info; // of the bitmap
};

using PictureSources = QVector<PictureSource>;

inline PictureSources pictureSources(const QStringList &paths)
{
    return PictureSources(paths.begin(), paths.end());
}
