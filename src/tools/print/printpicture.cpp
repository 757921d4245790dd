#include "tools/print/printpicture.h"

#include "disk/sidefiles/descriptionfile.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "items/templates/caption.h"

#include <QPainter>

static constexpr double pointsPerInch = 72;

static QSizeF sizeInPoints(const QSize &pixels, int xDpi, int yDpi)
{
    if (xDpi <= 0 || yDpi <= 0)
        xDpi = yDpi = int(pointsPerInch);
    return QSizeF(pixels.width() * pointsPerInch / xDpi, pixels.height() * pointsPerInch / yDpi);
}

// Some formats tell their size only when they are loaded.
static QSizeF sizeOfLoaded(const QString &path)
{
    Bitmap bitmap;
    ZovFileInfo info;
    if (bitmap.load(path, uprightLoadParams(path, LoadColors::Srgb), &info))
        return QSizeF();
    return sizeInPoints(bitmap.size(), bitmap.xDpi(), bitmap.yDpi());
}

PrintPicture readPicture(const PrintSource &source, const QString &captionTemplate)
{
    PrintPicture picture;
    ZovFileInfo info = source.info;
    if (!source.bitmap.isNull()) {
        picture.size = sizeInPoints(source.bitmap.size(), source.bitmap.xDpi(), source.bitmap.yDpi());
    } else if (ZOV::loadInfo(source.path, info, true)) {
        picture.size = sizeInPoints(QSize(info.info.width, info.info.height), info.info.xDpi, info.info.yDpi);
        if (ZOV::orientationTag(info.info.metadata) > 4)
            picture.size.transpose();
        if (picture.size.isEmpty())
            picture.size = sizeOfLoaded(source.path);
    }
    if (!captionTemplate.isEmpty())
        picture.caption = expandCaption(captionTemplate, source.path, info, DescriptionFile().description(source.path));
    return picture;
}

static Bitmap loadFile(const QString &path, const QSize &box)
{
    LoadParams load = uprightLoadParams(path, LoadColors::Srgb);
    requestSmallLoad(ZOV::probeImageSize(path), box, false, &load);
    Bitmap bitmap;
    ZovFileInfo info;
    return bitmap.load(path, load, &info) ? Bitmap() : bitmap;
}

QImage loadPicture(const PrintSource &source, const QSize &box)
{
    Bitmap bitmap = source.bitmap.isNull() ? loadFile(source.path, box) : source.bitmap.toSrgb();
    if (bitmap.width() > box.width() || bitmap.height() > box.height()) {
        bitmap.detach();
        if (!bitmap.isNull() && makeTrueColor(bitmap.zovBitmap()))
            return QImage();
        bitmap = bitmap.shrunk(qMax(box.width(), 1), qMax(box.height(), 1), ZOV_RESIZE_LANCZOS);
    }
    const QImage image = bitmap.toImage();
    if (!image.hasAlphaChannel())
        return image;
    QImage paper(image.size(), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter(&paper).drawImage(0, 0, image);
    return paper;
}
