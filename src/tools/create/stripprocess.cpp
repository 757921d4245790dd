#include "tools/create/stripprocess.h"

#include "core/jobsettings.h"
#include "core/knownformats.h"
#include "image/loadoptions.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "libzov/core/parallel.h"

#include <mutex>

StripProcess::StripProcess(const QStringList &files, const StripLayout &layout, const QColor &background)
    : files(files)
    , layout(layout)
    , background(background)
{
}

bool StripProcess::startJob(QWidget *parent)
{
    return runModally(parent, tr("Join images"));
}

static bool isTurned(const ZovFileInfo &info)
{
    return LoadOptions::instance()->useEXIFRotation && !(info.info.flags & ZOV_INFO_ORIENTATION_APPLIED)
        && ZOV::orientationTag(info.info.metadata) > 4;
}

// Not of each PNG with a palette, but before they are loaded nobody knows. Drawings have no format.
static bool mayBeTransparent(const ZOV_FILEINFO &info)
{
    return info.formatIndex < 0 || info.formatIndex == knownFormatIndex(KnownFormat::Gif)
        || (info.components != 3 && zovFormatSupportsAlpha(info.formatIndex));
}

// Answers whether the result needs an alpha channel. A file that can't be read keeps its place, without a size.
bool StripProcess::readSizes()
{
    bool anyAlpha = background.alpha() < 255;
    for (QString &file : files) {
        StripItem item;
        ZovFileInfo info;
        // Films have no size, but their metadata can be read.
        if (ZOV::loadInfo(file, info, true) && info.info.width > 0 && info.info.height > 0) {
            item.width = info.info.width;
            item.height = info.info.height;
            if (isTurned(info))
                std::swap(item.width, item.height);
            anyAlpha |= mayBeTransparent(info.info);
        } else {
            unreadable.append(std::exchange(file, QString()));
        }
        items.append(item);
    }
    return anyAlpha;
}

void StripProcess::run()
{
    emit progressStarted(files.size());
    const int type = readSizes() ? ZOV_RGBA : ZOV_RGB;
    const QSize size = layout.arrange(items);
    const Bitmap joined = size.isEmpty() ? Bitmap() : Bitmap(size.width(), size.height(), type, 72, background);
    impossibleSize = joined.isNull() && unreadable.size() < files.size();
    if (joined.isNull())
        return;
    const uint8_t color[4] = { uint8_t(background.red()), uint8_t(background.green()), uint8_t(background.blue()),
        uint8_t(background.alpha()) };
    zovFillBitmap(joined.zovBitmap(), color); // with its alpha

    std::mutex mutex;
    int done = 0;
    // A few at a time: each may be large.
    zovParallelTasks(files.size(), qMin(QThread::idealThreadCount(), 4), withSettings([&](int i) {
        if (cancelled || files[i].isEmpty() || items[i].drawWidth < 1 || items[i].drawHeight < 1)
            return;
        const StripItem &box = items[i];
        LoadParams load = uprightLoadParams(files[i], LoadColors::Srgb);
        requestSmallLoad(QSize(box.width, box.height), QSize(box.drawWidth, box.drawHeight), false, &load);
        ZovScopedBitmap picture;
        int status = ZOV::load(files[i], &picture, load, nullptr);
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
            unreadable.append(files[i]);
        emit progressChanged(++done);
    }));
    if (cancelled)
        return;
    if (layout.mode == StripLayout::Collage && layout.width > 0)
        zovResizeFit(joined.zovBitmap(), nullptr, layout.width, 99999, ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_LANCZOS);
    result = joined;
}

#include "moc_stripprocess.cpp"
