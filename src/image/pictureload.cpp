#include "image/pictureload.h"

#include "image/zovfrontend.h"
#include "libzov/core/pixellayout.h"

LoadParams uprightLoadParams(const QString &path, LoadColors colors)
{
    LoadParams load(path, -1, 0);
    load.applyOrientation = true;
    load.resetOrientationTag = true;
    load.zovParams.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA | ZOV_LOAD_METADATA_TO_INFO;
    if (colors == LoadColors::Srgb) {
        load.zovParams.iccFlags |= ZOV_ICC_USE | ZOV_ICC_CONVERT;
        free(std::exchange(load.zovParams.outputProfile, nullptr)); // the monitor's, with some settings
    }
    return load;
}

void requestWholePage(const QString &path, LoadParams *load)
{
    ZovFileInfo file;
    if (ZOV::readInfo(path, file) || !(file.info.holds & ZOV_HOLDS_DOCUMENT) || file.info.xDpi <= 0)
        return;
    const int longerSide = qMax(file.info.width, file.info.height) / file.info.xDpi; // in inches
    const int a4 = 12, largestPaper = 47;
    // What is larger than any paper is a photo with a pixel for each point.
    const int needed = longerSide <= a4 ? 300 : longerSide <= largestPaper ? 150 : 0;
    load->zovParams.pdfDpi = uint16_t(qMax<int>(load->zovParams.pdfDpi, needed));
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
