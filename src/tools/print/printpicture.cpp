#include "tools/print/printpicture.h"

#include "disk/sidefiles/descriptionfile.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "items/templates/caption.h"
#include "views/picture/documentpages.h"

#include <QPainter>

static constexpr double pointsPerInch = 72;

static QSizeF sizeInPoints(const QSize &pixels, int xDpi, int yDpi)
{
    if (xDpi <= 0 || yDpi <= 0)
        xDpi = yDpi = int(pointsPerInch);
    return QSizeF(pixels.width() * pointsPerInch / xDpi, pixels.height() * pointsPerInch / yDpi);
}

PictureSources pagesOf(const PictureSource &source)
{
    ZovFileInfo info = source.info;
    if (source.bitmap.isNull() && !ZOV::loadInfo(source.path, info, true))
        return { source };
    const int count = QDir::isAbsolutePath(source.path) ? documentPages(source.path, info) : 1;
    if (count < 2)
        return { source };
    PictureSources pages;
    for (int page = 0; page < count; ++page)
        pages.append({ source.path, page });
    if (!source.bitmap.isNull() && source.page >= 0 && source.page < count)
        pages[source.page] = source;
    return pages;
}

PrintPicture readPicture(const PictureSource &source, const QString &captionTemplate)
{
    PrintPicture picture;
    ZovFileInfo info;
    if (readPictureInfo(source, {}, &info))
        picture.size = sizeInPoints({ info.info.width, info.info.height }, info.info.xDpi, info.info.yDpi);
    picture.isBlackAndWhite = info.info.components == 1 && info.info.bitsPerComponent == 1;
    if (!captionTemplate.isEmpty())
        picture.caption = expandCaption(captionTemplate, source.path, info, DescriptionFile().description(source.path));
    return picture;
}

QImage printedPicture(const PictureSource &source, const QSize &box)
{
    ZOV_BITMAP loaded;
    if (loadPicture(source, { LoadColors::Srgb, box }, &loaded))
        return QImage();
    Bitmap bitmap(&loaded);
    if (bitmap.width() > box.width() || bitmap.height() > box.height()) {
        if (makeTrueColor(bitmap.zovBitmap()))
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
