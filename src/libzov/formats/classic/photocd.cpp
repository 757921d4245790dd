// Kodak Photo CD. Its three smallest sizes are stored plainly; larger ones are scaled up from "Base".
#include "libzov/formats/common/lines.h"
#include "libzov/ops/zovops.h"

#include <algorithm>
#include <cmath>

constexpr int baseWidth = 768, baseHeight = 512, baseLevel = 2, largestLevel = 5;

// PhotoYCC keeps highlights far beyond white; they are pressed into the last levels.
static uint8_t displayLevel(float value)
{
    constexpr float knee = 200, brightest = 346;
    if (value <= knee)
        return uint8_t(std::max(value, 0.0f) + 0.5f);
    const float beyond = std::min((value - knee) / (brightest - knee), 1.0f);
    return uint8_t(knee + (255 - knee) * (1 - std::pow(1 - beyond, 2.65f)) + 0.5f);
}

// Two lines of luminance are followed by one half line of each chroma.
static void convert(const uint8_t *stored, ZOV_BITMAP *picture)
{
    const int width = picture->width;
    for (int y = 0; y < picture->height; ++y) {
        const uint8_t *group = stored + y / 2 * 3 * width;
        uint8_t *pixel = zovRow(picture, y);
        for (int x = 0; x < width; ++x) {
            const float luminance = 1.3584f * group[y % 2 * width + x];
            const float blue = 2.2179f * (group[2 * width + x / 2] - 156),
                        red = 1.8215f * (group[2 * width + (width + x) / 2] - 137);
            *pixel++ = displayLevel(luminance + red);
            *pixel++ = displayLevel(luminance - 0.194f * blue - 0.509f * red);
            *pixel++ = displayLevel(luminance + blue);
        }
    }
}

static int readStoredLevel(ZOV_STREAM *stream, int level, ZOV_BITMAP *picture)
{
    static const int offsets[] = { 0x2000, 0xB800, 0x30000 };
    const int width = baseWidth >> (baseLevel - level), height = baseHeight >> (baseLevel - level);
    ZovBuffer stored;
    zovSeek(stream, offsets[level]);
    if (int status = zovReadBlock(stream, width * height * 3 / 2, &stored))
        return status;
    if (!zovAllocateBitmap(picture, ZOV_RGB, 4, width, height))
        return ZOV_NO_MEMORY;
    convert(stored.data(), picture);
    return ZOV_OK;
}

static int loadPhotoCd(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char signature[7];
    if (!zovSeek(stream, 0x800) || zovReadExactly(stream, signature, sizeof signature)
        || std::memcmp(signature, "PCD_IPI", sizeof signature) != 0)
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, 0xE02);
    const int leftTurns = getc_unlocked(stream->file) & 3, level = std::min<int>(ctx->params.pcdBase, largestLevel);
    const int width = baseWidth / 4 << level, height = baseHeight / 4 << level;
    ZOV_IMAGE_HEADER header = zovImageHeader(leftTurns % 2 ? height : width, leftTurns % 2 ? width : height, 24);
    if (ctx->infoOnly)
        return zovLoadBegin(ctx, &header);

    ZovScopedBitmap picture;
    int status = readStoredLevel(stream, std::min(level, baseLevel), &picture);
    if (!status && leftTurns)
        status = zovRotate(&picture, nullptr, 360 - 90 * leftTurns);
    if (!status && level > baseLevel)
        status = zovResize(&picture, nullptr, header.width, header.height, ZOV_RESIZE_LANCZOS);
    return status ? status : zovLoadFinishedPicture(ctx, &header, picture);
}

static const ZOV_FORMAT rows[] = {
    { "pcd", "Kodak Photo CD", "pcd", ZOV_FORMAT_PROBED, loadPhotoCd },
};
static const ZovFormatFamily family(rows);
