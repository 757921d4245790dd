#include "tools/print/printpicture.h"

#include "core/knownformats.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "items/templates/caption.h"
#include "views/picture/mymovie.h"

#include <QPainter>

static constexpr double pointsPerInch = 72;

static QSizeF sizeInPoints(const QSize &pixels, int xDpi, int yDpi)
{
    if (xDpi <= 0 || yDpi <= 0)
        xDpi = yDpi = int(pointsPerInch);
    return QSizeF(pixels.width() * pointsPerInch / xDpi, pixels.height() * pointsPerInch / yDpi);
}

QVector<PrintSource> pagesOf(const PrintSource &source)
{
    ZovFileInfo info = source.info;
    if (source.bitmap.isNull() && !ZOV::loadInfo(source.path, info, true))
        return { source };
    const bool isDocument = !isIconContainerFile(source.path) && !MyMovie::isAnimatedFormat(info.formatIndex());
    const int count = isDocument && QDir::isAbsolutePath(source.path) ? info.info.imageCount : 1;
    QVector<PrintSource> pages;
    for (int page = 0; page < count; ++page)
        pages.append({ source.path, Bitmap(), ZovFileInfo(), page });
    if (count < 2)
        return { source };
    if (const int held = info.info.selectedImage; !source.bitmap.isNull() && held >= 0 && held < count)
        pages[held] = { source.path, source.bitmap, source.info, held };
    return pages;
}

// Some formats tell their size only when they are loaded, and none that of a further page.
static QSizeF sizeOfLoaded(const QString &path, int page)
{
    Bitmap bitmap;
    ZovFileInfo info;
    if (bitmap.load(path, uprightLoadParams(path, LoadColors::Srgb), &info, page))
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
        if (picture.size.isEmpty() || source.page > 0)
            picture.size = sizeOfLoaded(source.path, source.page);
    }
    if (!captionTemplate.isEmpty())
        picture.caption = expandCaption(captionTemplate, source.path, info, DescriptionFile().description(source.path));
    return picture;
}

static Bitmap loadFile(const QString &path, int page, const QSize &box)
{
    LoadParams load = uprightLoadParams(path, LoadColors::Srgb);
    if (page == 0)
        requestSmallLoad(ZOV::probeImageSize(path), box, false, &load);
    Bitmap bitmap;
    ZovFileInfo info;
    return bitmap.load(path, load, &info, page) ? Bitmap() : bitmap;
}

QImage loadPicture(const PrintSource &source, const QSize &box)
{
    Bitmap bitmap = source.bitmap.isNull() ? loadFile(source.path, source.page, box) : source.bitmap.toSrgb();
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
