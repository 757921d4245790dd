#include "image/pictureload.h"

#include "image/display/displaycolor.h"
#include "image/zovfileinfo.h"
#include "libzov/core/pixellayout.h"

#include <QTemporaryFile>

int paperDpi(const ZOV_FILEINFO &file)
{
    if (!(file.holds & ZOV_HOLDS_DOCUMENT) || file.xDpi <= 0)
        return 0;
    const int inches = qMax(file.width, file.height) / file.xDpi;
    const int a4 = 12, largestPaper = 47;
    // What is larger than any paper is a photo with a pixel for each point.
    return inches <= a4 ? 300 : inches <= largestPaper ? 150 : 0;
}

static int paperDpi(const QString &path)
{
    ZovFileInfo probed;
    const bool known = !QDir::isRelativePath(path)
        && !zovGetFileInformation(QFile::encodeName(path).constData(), -1, 0, &probed.info);
    return known ? paperDpi(probed.info) : 0;
}

LoadParams uprightLoadParams(const QString &path, LoadColors colors)
{
    LoadParams load(path, -1, 0);
    load.applyOrientation = true;
    load.resetOrientationTag = true;
    load.zovParams.pdfDpi = uint16_t(qMax<int>(load.zovParams.pdfDpi, paperDpi(path)));
    load.zovParams.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA | ZOV_LOAD_METADATA_TO_INFO;
    if (colors == LoadColors::Srgb) {
        load.zovParams.iccFlags |= ZOV_ICC_USE | ZOV_ICC_CONVERT;
        free(std::exchange(load.zovParams.outputProfile, nullptr)); // the monitor's, with some settings
    }
    return load;
}

void requestSmallLoad(const QSize &file, const QSize &box, bool cover, LoadParams *load)
{
    // Half as large again, so that the last step still smooths.
    const int side = qMax(box.width(), box.height()) * 3 / 2 + 1;
    const QSize needed = file.scaled(side, side, cover ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio);
    if (!file.isEmpty() && needed.width() * 2 <= file.width())
        load->requestPreview(qMax(needed.width(), 1), qMax(needed.height(), 1));
}

int makeTrueColor(ZOV_BITMAP *bitmap)
{
    if (!(bitmap->type & (ZOV_BINARY | ZOV_COLORS)))
        return ZOV_OK;
    return zovChangeColorDepth(bitmap, nullptr, zovTrueColorDepth(bitmap));
}

int hardenTransparency(ZOV_BITMAP *image)
{
    if (int status = zovChangeColorDepth(image, nullptr, ZOV_TO_RGBA))
        return status;
    for (int y = 0; y < image->height; ++y) {
        uint8_t *pixel = zovRow(image, y), *const end = pixel + size_t(image->width) * 4;
        for (; pixel < end; pixel += 4) {
            for (int k = 0; k < 3; ++k)
                pixel[k] = uint8_t((pixel[k] * pixel[3] + 255 * (255 - pixel[3])) / 255);
            pixel[3] = pixel[3] < 128 ? 0 : 255;
        }
    }
    return ZOV_OK;
}

void takeProfileOf(const ZOV_BITMAP &host, ZOV_BITMAP *guest)
{
    const ZOV_METADATA_BLOCK *profile = zovFindIccBlock(host.metadata);
    if (!profile && !zovFindIccBlock(guest->metadata))
        return;
    // The library takes profiles by their names.
    QTemporaryFile file;
    if (profile
        && !(file.open() && file.write((const char *)profile->data, profile->size) == profile->size && file.flush()))
        return;
    zovConvertIcc(guest, nullptr, QFile::encodeName(file.fileName()).constData(), 0, 0, 0);
}

QColor inProfileOf(const ZOV_BITMAP &host, const QColor &color)
{
    const ColorTransform transform = color.isValid() ? createPaintTransform(host.metadata) : nullptr;
    if (!transform)
        return color;
    QRgb pixel = color.rgba();
    applyDisplayTransform(transform, &pixel, 1);
    deleteDisplayTransform(transform);
    return QColor::fromRgba(pixel);
}
