#include "libzov/core/pixellayout.h"
#include "libzov/core/zov.h"
#include "platform/memory.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

constexpr int64_t maxPixelBytes = int64_t(4) << 30;

int zovAllocateBitmap(ZOV_BITMAP *bitmap, int type, int linePadding, int width, int height)
{
    return zovAllocateBitmapEx(bitmap, type, linePadding, width, height, 8);
}

int zovAllocateBitmapEx(ZOV_BITMAP *bitmap, int type, int linePadding, int width, int height, int bitsPerComponent)
{
    *bitmap = {};
    const int components = zovComponentsOf(type);
    if (!components || width < 1 || height < 1)
        return 0;

    const bool deep = bitsPerComponent > 8 && type != ZOV_BINARY && type != ZOV_COLORS;
    const int bytesPerPixel = deep ? 2 * components : components;
    const int padding = std::clamp(linePadding, 1, 128);
    const int64_t used = type == ZOV_BINARY ? (int64_t(width) + 7) / 8 : int64_t(width) * bytesPerPixel;
    const int64_t bytesPerLine = (used + padding - 1) / padding * padding;
    if (bytesPerLine > INT32_MAX || bytesPerLine * height > maxPixelBytes)
        return 0;

    ZOV_BITMAP fresh = {};
    fresh.data = static_cast<uint8_t *>(platform::allocatePixels(bytesPerLine * height));
    fresh.colorMap = zovAllocateColorMap(type);
    if (!fresh.data || (type == ZOV_COLORS && !fresh.colorMap)) {
        zovFreeBitmap(&fresh);
        return 0;
    }
    fresh.width = width;
    fresh.height = height;
    fresh.bytesPerLine = int32_t(bytesPerLine);
    fresh.type = type;
    fresh.bytesPerPixel = bytesPerPixel;
    fresh.bitsPerComponent = type == ZOV_BINARY ? 1 : deep ? std::min(bitsPerComponent, 16) : 8;
    fresh.components = components;
    fresh.linePadding = padding;
    fresh.colorsUsed = type == ZOV_BINARY ? 2 : components == 1 ? 256 : 0;
    fresh.transparentIndex = -1;
    *bitmap = fresh;
    return 1;
}

int zovAllocateBitmapLike(ZOV_BITMAP *bitmap, const ZOV_BITMAP *model, int width, int height)
{
    if (!zovAllocateBitmapEx(bitmap, model->type, model->linePadding, width, height, model->bitsPerComponent))
        return ZOV_NO_MEMORY;
    bitmap->colorsUsed = model->colorsUsed;
    bitmap->transparentIndex = model->transparentIndex;
    if (bitmap->colorMap && model->colorMap)
        *bitmap->colorMap = *model->colorMap;
    zovCopyBitmapProperties(bitmap, model);
    return ZOV_OK;
}

ZOV_COLORMAP *zovAllocateColorMap(int type)
{
    if (type != ZOV_COLORS)
        return nullptr;
    return static_cast<ZOV_COLORMAP *>(std::calloc(1, sizeof(ZOV_COLORMAP)));
}

void zovFreeBitmap(ZOV_BITMAP *bitmap)
{
    if (!bitmap)
        return;
    if (!bitmap->dataNotOwned)
        platform::freePixels(bitmap->data);
    std::free(bitmap->colorMap);
    std::free(bitmap->comment);
    zovFreeMetadataBlocks(&bitmap->metadata);
    bitmap->data = nullptr;
    bitmap->colorMap = nullptr;
    bitmap->comment = nullptr;
}

int zovCloneBitmap(const ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *rect)
{
    ZOV_RECT area;
    if (!source->data || zovClipRect(source, rect, &area))
        return ZOV_BAD_ARGUMENT;
    ZOV_BITMAP copy;
    if (int status = zovAllocateBitmapLike(&copy, source, area.width, area.height))
        return status;
    const size_t pixelBytes = copy.bytesPerPixel;
    for (int y = 0; y < area.height; ++y) {
        const uint8_t *row = zovRow(source, area.y + y);
        if (source->type == ZOV_BINARY)
            zovCopyBits(row, area.x, zovRow(&copy, y), 0, area.width);
        else
            std::memcpy(zovRow(&copy, y), row + area.x * pixelBytes, area.width * pixelBytes);
    }
    if (target == source)
        zovFreeBitmap(target);
    *target = copy;
    return ZOV_OK;
}

void zovCopyBitmapProperties(ZOV_BITMAP *target, const ZOV_BITMAP *source)
{
    if (target == source)
        return;
    target->origin = source->origin;
    target->xDpi = source->xDpi;
    target->yDpi = source->yDpi;
    std::free(target->comment);
    target->comment = zovStrDup(source->comment);
    zovFreeMetadataBlocks(&target->metadata);
    target->metadata = zovCopyMetadataBlocks(source->metadata);
}

void zovDeliverBitmap(ZOV_BITMAP *result, ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    if (!target || target == source) {
        zovFreeBitmap(source);
        target = source;
    }
    *target = *result;
    *result = {};
}

int zovClipRect(const ZOV_BITMAP *bitmap, const ZOV_RECT *rect, ZOV_RECT *clipped)
{
    if (!rect || !rect->width || !rect->height) {
        *clipped = { 0, 0, bitmap->width, bitmap->height };
        return ZOV_OK;
    }
    const int left = std::max(rect->x, 0);
    const int top = std::max(rect->y, 0);
    const int64_t right = std::min<int64_t>(int64_t(rect->x) + rect->width, bitmap->width);
    const int64_t bottom = std::min<int64_t>(int64_t(rect->y) + rect->height, bitmap->height);
    if (right <= left || bottom <= top) {
        *clipped = {};
        return ZOV_BAD_ARGUMENT;
    }
    *clipped = { left, top, int(right - left), int(bottom - top) };
    return ZOV_OK;
}
