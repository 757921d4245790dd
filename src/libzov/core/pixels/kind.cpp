// The way into a type that work can be done on, and back.
#include "libzov/core/guarded.h"
#include "libzov/core/pixellayout.h"
#include "libzov/core/pixels/pixelrows.h"
#include "libzov/core/zov.h"

#include <algorithm>
#include <cstring>
#include <vector>

// Answers the mode that makes pixels fit for averaging, or 0 if they are already. Indices can't be
// averaged: halfway between entries 3 and 5 lies entry 4, which may be any colour.
int zovDepthForMixing(const ZOV_BITMAP *bitmap)
{
    constexpr int asItIs = 0;
    if (bitmap->type & ZOV_TRUE_COLOR)
        return asItIs;
    if (bitmap->type == ZOV_COLORS || zovHasTransparentColors(bitmap))
        return zovTrueColorDepth(bitmap);
    const bool hasAllLevels = bitmap->type == ZOV_GREY && (bitmap->bitsPerComponent > 8 || bitmap->colorsUsed == 256);
    return hasAllLevels ? asItIs : ZOV_TO_256_GREYS;
}

namespace {

// Finds the entry of a colour, and gives new colours an entry while there is room.
class MapBuilder {
public:
    // Starts with the colours of the model, but with every entry free. Entries that no pixel
    // claims keep their old colour.
    explicit MapBuilder(const ZOV_BITMAP &model)
        : map(*model.colorMap)
        , colorsUsed(model.colorsUsed)
    {
    }

    // A new colour gets the entry `wanted` if that is free. Answers -1 when the map can't hold it.
    int indexOf(uint32_t color, int wanted)
    {
        // The product wraps at 32 bits and its top 10 bits give a slot from 0 to 1023. A collision
        // moves on to the next slot. With 256 colours at most there is always an empty one, so the
        // search ends.
        size_t slot = color * 2654435761u >> 22;
        while (entries[slot] && colors[slot] != color)
            slot = (slot + 1) % slots;
        if (!entries[slot]) {
            // If another colour has the wanted entry, the first free one is taken. 256 means that
            // none is left.
            const int index = taken[wanted] ? int(std::find(taken, taken + 256, false) - taken) : wanted;
            if (index == 256 || !setEntry(index, color))
                return -1;
            colors[slot] = color;
            entries[slot] = int16_t(index + 1);
        }
        return entries[slot] - 1;
    }

    ZOV_COLORMAP map;
    int colorsUsed;
    // The one entry that is fully clear in a map without alpha, or -1.
    int transparentIndex = -1;

private:
    // Goes with the shift by 22 in indexOf: 32 - 22 = 10 bits, which makes 1024.
    static constexpr size_t slots = 1024;

    bool setEntry(int index, uint32_t color)
    {
        uint8_t bytes[4];
        std::memcpy(bytes, &color, sizeof bytes);
        // A map without alpha can show one clear entry and nothing half clear. Alpha 128 is
        // refused, and so is a second clear colour with different red, green or blue.
        if (!map.hasAlpha && bytes[3] < 255) {
            if (bytes[3] > 0 || transparentIndex >= 0)
                return false;
            transparentIndex = index;
        }
        taken[index] = true;
        map.red[index] = bytes[0];
        map.green[index] = bytes[1];
        map.blue[index] = bytes[2];
        map.alpha[index] = bytes[3];
        colorsUsed = std::max(colorsUsed, index + 1);
        return true;
    }

    // Not initialised, and read only where entries isn't 0.
    uint32_t colors[slots];
    int16_t entries[slots] = {}; // from 1
    bool taken[256] = {};
};

} // namespace

// Answers false as soon as a colour finds no place. The result is then half filled and must be
// dropped.
static bool fillMapped(const ZOV_BITMAP &picture, const ZOV_BITMAP &model, ZOV_BITMAP *result)
{
    const ZovRowReader reader(picture);
    const bool sameSize = picture.width == model.width && picture.height == model.height;
    MapBuilder builder(model);
    std::vector<uint32_t> row(picture.width);
    for (int y = 0; y < picture.height; ++y) {
        reader.read(y, ZOV_RGBA, reinterpret_cast<uint8_t *>(row.data()));
        uint8_t *out = zovRow(result, y);
        for (int x = 0; x < picture.width; ++x) {
            // A run of equal pixels skips the search. At the same size each colour asks for the
            // index that the model has at this place, so unchanged pixels tend to get their old
            // indices back.
            const int index
                = x && row[x] == row[x - 1] ? out[x - 1] : builder.indexOf(row[x], sameSize ? zovRow(&model, y)[x] : 0);
            if (index < 0)
                return false;
            out[x] = uint8_t(index);
        }
    }
    *result->colorMap = builder.map;
    result->colorsUsed = int16_t(builder.colorsUsed);
    result->transparentIndex = int16_t(builder.transparentIndex);
    return true;
}

// Answers false at the first pixel that isn't opaque grey on one of the levels, so nothing is ever
// rounded away.
static bool fillGrey(const ZOV_BITMAP &picture, ZOV_BITMAP *result)
{
    const ZovRowReader reader(picture);
    const int top = result->type == ZOV_BINARY ? 1 : result->colorsUsed - 1;
    std::vector<uint8_t> row(size_t(picture.width) * 4);
    for (int y = 0; y < picture.height; ++y) {
        reader.read(y, ZOV_RGBA, row.data());
        uint8_t *out = zovRow(result, y);
        const uint8_t *pixel = row.data();
        for (int x = 0; x < picture.width; ++x, pixel += 4) {
            // With 8 levels, top is 7 and level 1 lies at 36.4. Both 36 (252, off by 3) and 37
            // (259, off by 4) pass, while 38 (266, off by 11) doesn't.
            const int value = pixel[0], level = (value * top + 127) / 255;
            // Most levels lie between two values, and either stands for them.
            if (pixel[1] != value || pixel[2] != value || pixel[3] != 255 || std::abs(value * top - level * 255) >= top)
                return false;
            if (result->type == ZOV_BINARY)
                zovOrPixelBit(out, x, level);
            else
                out[x] = uint8_t(level);
        }
    }
    return true;
}

// A picture that doesn't fit the old type is no error: the status is ZOV_OK and the bitmap stays
// as it is.
static int restore(ZOV_BITMAP *bitmap, const ZOV_BITMAP &source)
{
    ZOV_BITMAP model = source;
    // The old index may stand for another colour by now. fillMapped sets a new one if it is
    // needed.
    model.transparentIndex = -1;
    if (source.type == ZOV_GREY && source.bitsPerComponent > 8) {
        // The picture has 8 bits at most here, so deep greys come back as 256 levels.
        model.bitsPerComponent = 8;
        model.colorsUsed = 256;
    }
    ZovScopedBitmap result;
    if (int status = zovAllocateBitmapLike(&result, &model, bitmap->width, bitmap->height))
        return status;
    if (source.type == ZOV_COLORS ? fillMapped(*bitmap, source, &result) : fillGrey(*bitmap, &result)) {
        // Taken from the bitmap that was worked on, not from the source, as they may have changed
        // meanwhile.
        result.origin = bitmap->origin;
        result.xDpi = bitmap->xDpi;
        result.yDpi = bitmap->yDpi;
        zovDeliverBitmap(&result, bitmap, nullptr);
    }
    return ZOV_OK;
}

int zovRestoreType(ZOV_BITMAP *bitmap, const ZOV_BITMAP *source)
{
    const bool sameType = bitmap->type == source->type && bitmap->colorsUsed == source->colorsUsed;
    // Greys made from a colour map stay greys.
    const bool greyOfMap = source->type == ZOV_COLORS && !(bitmap->type & ZOV_TRUE_COLOR);
    if ((source->type & ZOV_TRUE_COLOR) || sameType || greyOfMap || bitmap->bitsPerComponent > 8)
        return ZOV_OK;
    return zovGuarded([&] { return restore(bitmap, *source); });
}
