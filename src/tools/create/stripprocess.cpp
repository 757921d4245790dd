#include "tools/create/stripprocess.h"

#include "core/jobsettings.h"
#include "core/knownformats.h"
#include "image/pictureload.h"
#include "libzov/core/parallel.h"
#include "libzov/ops/zovops.h"

#include <mutex>

StripProcess::StripProcess(const PictureSources &pictures, const StripLayout &layout, const QColor &background)
    : pictures(pictures)
    , layout(layout)
    , background(background)
{
}

bool StripProcess::startJob(QWidget *parent)
{
    return runModally(parent, tr("Join images"));
}

// Not of each PNG with a palette, but before they are loaded nobody knows. Drawings have no format.
static bool mayBeTransparent(const ZOV_FILEINFO &info)
{
    return info.formatIndex < 0 || info.formatIndex == knownFormatIndex(KnownFormat::Gif)
        || (info.components != 3 && zovFormatSupportsAlpha(info.formatIndex));
}

static PictureUse squarePixels(const QSize &box = {})
{
    return { LoadColors::Srgb, box, false, true };
}

// Answers whether the result needs an alpha channel. A file that can't be read keeps its place, without a size.
bool StripProcess::readSizes()
{
    bool anyAlpha = background.alpha() < 255;
    for (PictureSource &picture : pictures) {
        StripItem item;
        ZovFileInfo info;
        if (readPictureInfo(picture, squarePixels(), &info)) {
            item.width = info.info.width;
            item.height = info.info.height;
            anyAlpha |= mayBeTransparent(info.info);
            if (document < 0 && paperDpi(info.info)) {
                document = items.size();
                documentDpi = info.info.xDpi;
            }
        } else {
            unreadable.append(std::exchange(picture, PictureSource()).path);
        }
        items.append(item);
    }
    return anyAlpha;
}

void StripProcess::run()
{
    emit progressStarted(pictures.size());
    const int type = readSizes() ? ZOV_RGBA : ZOV_RGB;
    const QSize size = layout.arrange(items);
    // Pages keep their size on paper.
    const int dpi = document < 0 ? 72 : qMax(1, documentDpi * items[document].drawWidth / items[document].width);
    const Bitmap joined = size.isEmpty() ? Bitmap() : Bitmap(size.width(), size.height(), type, dpi, background);
    impossibleSize = joined.isNull() && unreadable.size() < pictures.size();
    if (joined.isNull())
        return;
    const uint8_t color[4] = { uint8_t(background.red()), uint8_t(background.green()), uint8_t(background.blue()),
        uint8_t(background.alpha()) };
    zovFillBitmap(joined.zovBitmap(), color); // with its alpha

    std::mutex mutex;
    int done = 0;
    // A few at a time: each may be large.
    zovParallelTasks(pictures.size(), qMin(QThread::idealThreadCount(), 4), withSettings([&](int i) {
        if (cancelled || items[i].drawWidth < 1 || items[i].drawHeight < 1)
            return;
        const StripItem &box = items[i];
        ZovScopedBitmap picture;
        int status = loadPicture(pictures[i], squarePixels({ box.drawWidth, box.drawHeight }), &picture);
        if (!status)
            status = makeTrueColor(&picture);
        if (!status && (picture.width != box.drawWidth || picture.height != box.drawHeight))
            status = zovResizeFit(&picture, nullptr, box.drawWidth, box.drawHeight,
                ZOV_FIT_KEEP_RATIO | ZOV_FIT_ENLARGE, ZOV_RESIZE_LANCZOS);

        const std::lock_guard<std::mutex> lock(mutex);
        // Without an alpha channel of its own, the result shows its background through transparent parts.
        if (!status)
            status = zovBlendBitmap(&picture, nullptr, joined.zovBitmap(), box.x, box.y, 255, type == ZOV_RGB);
        if (status)
            unreadable.append(pictures[i].path);
        emit progressChanged(++done);
    }));
    if (cancelled)
        return;
    if (layout.mode == StripLayout::Collage && layout.width > 0)
        zovResizeFit(joined.zovBitmap(), nullptr, layout.width, 99999, ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_LANCZOS);
    result = joined;
}

#include "moc_stripprocess.cpp"
