/*
 * Keeps the last rendered region and builds the next one from the pixels both share plus freshly
 * rendered strips. The new image is put together aside and replaces the old one together with its
 * region, so the two stay matched.
 */
#include "views/picture/mybitmapcache.h"

#include <QRegion>
#include <cstring>

static void copyPixels(const QImage &source, const QRect &part, QImage &target, const QPoint &position)
{
    const int bytes = source.depth() / 8;
    for (int y = 0; y < part.height(); ++y) {
        memcpy(target.scanLine(position.y() + y) + position.x() * bytes,
            source.constScanLine(part.y() + y) + part.x() * bytes, size_t(part.width()) * bytes);
    }
}

void MyBitmapCache::clear()
{
    scaled = QImage();
    scaledRegion = QRect();
}

void MyBitmapCache::cover(const QRect &region, const std::function<QImage(const QRect &)> &render)
{
    if (scaledRegion.contains(region))
        return;
    const QRect kept = scaledRegion & region;
    // Pixels of less than a byte cannot be copied by memcpy, so such images are rendered whole, as
    // are regions without overlap.
    QImage joined = kept.isEmpty() || scaled.depth() < 8 ? QImage() : QImage(region.size(), scaled.format());
    if (joined.isNull()) {
        scaled = render(region);
        scaledRegion = scaled.isNull() ? QRect() : region;
        return;
    }

    joined.setColorTable(scaled.colorTable());
    // With 100 to 299 cached and 150 to 349 wanted, column 50 of the old image becomes column 0 of
    // the new one, and 300 to 349 are rendered.
    copyPixels(scaled, kept.translated(-scaledRegion.topLeft()), joined, kept.topLeft() - region.topLeft());
    for (const QRect &missing : QRegion(region) - kept) {
        const QImage part = render(missing);
        // Rows of another format or size cannot be joined.
        if (part.size() != missing.size() || part.format() != joined.format()) {
            clear();
            return;
        }
        copyPixels(part, part.rect(), joined, missing.topLeft() - region.topLeft());
    }
    scaled = joined;
    scaledRegion = region;
}
