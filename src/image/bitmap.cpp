#include "image/bitmap.h"

#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "libzov/core/pixellayout.h"
#include "libzov/ops/zovops.h"
#include "metadata/cleaning.h"
#include "metadata/icc/colorprofile.h"
#include "platform/trace.h"

#include <QPixmap>
#include <cstring>
#include <zlib.h>

static void deleteRecord(ZOV_BITMAP *record)
{
    zovFreeBitmap(record);
    delete record;
}

static bool exceeds(const Bitmap &bitmap, int width, int height)
{
    return bitmap.width() > width || bitmap.height() > height;
}

Bitmap::Bitmap(const Bitmap &other, const ZovFileInfo *info)
    : Bitmap(other)
{
    takeFileNumbers(info);
}

Bitmap::Bitmap(int width, int height, int type)
{
    ZOV_BITMAP allocated = {};
    if (zovAllocateBitmap(&allocated, type, 1, width, height))
        *this = Bitmap(&allocated);
}

Bitmap::Bitmap(int width, int height, int type, int dpi, const QColor &fill)
{
    ZOV_BITMAP allocated = {};
    if (!zovAllocateBitmap(&allocated, type, 4, width, height))
        return;
    allocated.xDpi = allocated.yDpi = dpi;
    const uint8_t color[4] = { uint8_t(fill.red()), uint8_t(fill.green()), uint8_t(fill.blue()), 0 };
    if (ZOV_COLORMAP *map = allocated.colorMap) {
        map->red[0] = color[0];
        map->green[0] = color[1];
        map->blue[0] = color[2];
    }
    zovFillBitmap(&allocated, color);
    *this = Bitmap(&allocated);
}

Bitmap::Bitmap(ZOV_BITMAP *adopted, const ZovFileInfo *info)
{
    if (adopted && adopted->data) {
        record.reset(new ZOV_BITMAP(*adopted), deleteRecord);
        *adopted = {};
        fileImageCount = 1;
    }
    takeFileNumbers(info);
}

void Bitmap::takeFileNumbers(const ZovFileInfo *info)
{
    if (!info)
        return;
    fileFormat = info->formatIndex();
    fileImageCount = info->info.imageCount;
}

Bitmap Bitmap::fromImage(const QImage &image)
{
    ZOV_BITMAP converted = {};
    return ZOV::fromImage(image, &converted) ? Bitmap(&converted) : Bitmap();
}

void Bitmap::clear()
{
    *this = Bitmap();
}

void Bitmap::detach()
{
    if (record.use_count() > 1)
        record = copy(rect()).record;
}

BitmapPalette Bitmap::palette() const
{
    BitmapPalette result;
    const ZOV_COLORMAP *map = paletteData();
    if (!map || type() != ZOV_COLORS)
        return result;
    memcpy(result.red, map->red, sizeof result.red);
    memcpy(result.green, map->green, sizeof result.green);
    memcpy(result.blue, map->blue, sizeof result.blue);
    memcpy(result.alpha, map->alpha, sizeof result.alpha);
    result.trailer[0] = map->hasAlpha;
    memcpy(result.trailer + 1, map->spare, sizeof map->spare);
    result.colorCount = colorCount();
    result.transparentIndex = transparentIndex();
    return result;
}

quint32 Bitmap::crc() const
{
    return isNull() ? 0 : quint32(crc32_z(0, bits(), size_t(bytesPerLine()) * height()));
}

bool Bitmap::looksLike(const Bitmap &other) const
{
    if (*this == other)
        return true;
    if (isNull() || other.isNull() || size() != other.size() || xDpi() != other.xDpi() || yDpi() != other.yDpi()
        || record->origin != other.record->origin)
        return false;
    ZovScopedBitmap copies[2];
    ZOV_BITMAP *pictures[] = { zovBitmap(), other.zovBitmap() };
    const bool isComparable = type() == other.type() && (type() & ZOV_TRUE_COLOR);
    for (int i = 0; i < 2 && !isComparable; ++i) {
        if (zovChangeColorDepth(pictures[i], &copies[i], ZOV_TO_RGBA))
            return false;
        pictures[i] = &copies[i];
    }
    const size_t length = size_t(width()) * pictures[0]->bytesPerPixel;
    for (int y = 0; y < height(); ++y) {
        if (memcmp(zovRow(pictures[0], y), zovRow(pictures[1], y), length) != 0)
            return false;
    }
    return true;
}

void Bitmap::setPalette(const BitmapPalette &palette)
{
    if (!paletteData())
        return;
    detach();
    ZOV_COLORMAP *map = paletteData();
    if (!map)
        return;
    record->colorsUsed = int16_t(palette.colorCount);
    record->transparentIndex = int16_t(palette.transparentIndex);
    memcpy(map->red, palette.red, sizeof map->red);
    memcpy(map->green, palette.green, sizeof map->green);
    memcpy(map->blue, palette.blue, sizeof map->blue);
}

void Bitmap::setDpi(int x, int y, bool updateMetadata)
{
    if (isNull())
        return;
    record->xDpi = x;
    record->yDpi = y;
    if (updateMetadata)
        zovExifSetResolution(record->metadata, x, y);
}

void Bitmap::cleanMetadata(int flags)
{
    if (isNull())
        return;
    if (flags & CleanComment) {
        free(record->comment);
        record->comment = nullptr;
    }
    cleanBlocks(&record->metadata, flags & ~CleanIcc);
    if (flags & CleanIcc)
        removeColorProfile(record.get());
}

int Bitmap::convertToRgba()
{
    detach();
    return isNull() ? ZOV_NO_MEMORY : zovChangeColorDepth(zovBitmap(), nullptr, ZOV_TO_RGBA);
}

// Null on failure.
static Bitmap fitted(const Bitmap &source, int width, int height, int flags, int method)
{
    ZOV_BITMAP result = {};
    return zovResizeFit(source.zovBitmap(), &result, width, height, flags, method) ? Bitmap() : Bitmap(&result);
}

Bitmap &Bitmap::shrink(int width, int height, int method)
{
    if (!exceeds(*this, width, height))
        return *this;
    const Bitmap reduced = fitted(*this, width, height, ZOV_FIT_KEEP_RATIO, method);
    if (reduced.isNull())
        return *this;
    if (record.use_count() > 1)
        *this = reduced;
    else
        record = reduced.record;
    return *this;
}

Bitmap Bitmap::copy(const QRect &area) const
{
    if (isNull())
        return Bitmap();
    const ZOV_RECT wanted = zovRect(area);
    ZovScopedBitmap clone;
    if (zovCloneBitmap(zovBitmap(), &clone, &wanted))
        return Bitmap();
    if (clone.width < area.width() || clone.height < area.height())
        zovResizeCanvas(&clone, nullptr, area.width(), area.height(), nullptr, 0);
    return Bitmap(&clone);
}

Bitmap Bitmap::copy(int x, int y, int width, int height) const
{
    return copy(QRect(x, y, width, height));
}

Bitmap Bitmap::shrunk(int width, int height, int method) const
{
    if (!exceeds(*this, width, height))
        return *this;
    ZOV_BITMAP result = {};
    return zovResize(zovBitmap(), &result, width, height, method) ? *this : Bitmap(&result);
}

Bitmap Bitmap::shrunkSmooth(int width, int height, int method) const
{
    if (!exceeds(*this, width, height))
        return *this;
    const Bitmap reduced = fitted(*this, width, height, ZOV_FIT_KEEP_RATIO | ZOV_FIT_ENLARGE, method);
    return reduced.isNull() ? *this : reduced;
}

Bitmap Bitmap::toRgb() const
{
    ZOV_BITMAP result = {};
    if (isNull() || zovChangeColorDepth(zovBitmap(), &result, ZOV_TO_RGB))
        return Bitmap();
    return Bitmap(&result);
}

Bitmap Bitmap::toSrgb() const
{
    ZOV_BITMAP result = {};
    if (!zovFindIccBlock(metadata()) || zovCloneBitmap(zovBitmap(), &result))
        return *this;
    zovConvertIcc(&result, nullptr, "*sRGB", 0, 0, 0);
    return Bitmap(&result);
}

QImage Bitmap::toImage(const QRect &area, bool colorManaged) const
{
    return isNull() ? QImage() : ZOV::toImage(zovBitmap(), area, colorManaged);
}

QPixmap Bitmap::toPixmap() const
{
    return isNull() ? QPixmap() : QPixmap::fromImage(toImage());
}

Bitmap Bitmap::createThumbnail(const Bitmap &source, int maxWidth, int maxHeight, bool correctAspect)
{
    Bitmap image = source;
    if (source.type() == ZOV_COLORS) {
        ZOV_BITMAP converted = {};
        if (!zovChangeColorDepth(source.zovBitmap(), &converted, zovTrueColorDepth(source.zovBitmap())))
            image = Bitmap(&converted);
    }
    if (image.isNull())
        return image;

    const bool stretched = correctAspect && image.xDpi() > 0 && image.yDpi() > 0 && image.xDpi() != image.yDpi();
    if (!stretched) {
        return image.shrunkSmooth(4 * maxWidth, 4 * maxHeight, ZOV_RESIZE_NEAREST)
            .shrunkSmooth(maxWidth, maxHeight, ZOV_RESIZE_TRIANGLE);
    }
    const qint64 shownHeight = qMax<qint64>(1, qint64(image.xDpi()) * image.height() / image.yDpi());
    qint64 width = qint64(maxHeight) * image.width() / shownHeight;
    qint64 height = maxHeight;
    if (width > maxWidth) {
        width = maxWidth;
        height = maxWidth * shownHeight / image.width();
    }
    const QSize target = QSize(int(width), int(height)).expandedTo(QSize(1, 1));
    return image.shrunk(4 * target.width(), 4 * target.height(), ZOV_RESIZE_NEAREST)
        .shrunk(target.width(), target.height(), ZOV_RESIZE_TRIANGLE);
}

int Bitmap::load(const QString &path, const LoadParams &params, ZovFileInfo *info, int imageIndex)
{
    clear();
    LoadParams complete = params;
    complete.applyOrientation = true;
    complete.zovParams.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA | ZOV_LOAD_METADATA_TO_INFO;
    complete.zovParams.imageIndex = imageIndex;
    platform::trace("## Bitmap :: load %d \n", int(params.zovParams.flags & ZOV_LOAD_REDUCED));

    ZOV_BITMAP loaded = {};
    ZovFileInfo loadedInfo;
    if (int status = ZOV::load(path, &loaded, complete, &loadedInfo))
        return status;
    *this = Bitmap(&loaded, &loadedInfo);
    transform = std::exchange(loadedInfo.loadTransform, 0);
    platform::trace("####LOAD <%s>  %x \n", qUtf8Printable(path), transform);
    if (info)
        *info = std::move(loadedInfo);
    return ZOV_OK;
}

int Bitmap::load(const QString &path, ZovFileInfo *info)
{
    const int status = load(path, LoadParams(path, -1, 0), info, 0);
    if (!status && info)
        info->loadTransform = transform;
    return status;
}

int Bitmap::load(const QString &path, ZovFileInfo *info, int imageIndex)
{
    return load(path, LoadParams(path, -1, LoadParams::Viewing), info, imageIndex);
}

// A new file; ZOV::save() is for those that may replace one.
int Bitmap::save(const QString &path, int formatIndex) const
{
    ZOV_SAVE_PARAMS params;
    LoadOptions::instance()->saveSettings.toZovSaveOptionsEx(&params, formatIndex, -1, 0);
    return ZOV::save(path, platform::WriteAs::newFile(), zovBitmap(), &params);
}
