// Exact turns and mirrors.
#include "libzov/core/pixellayout.h"
#include "libzov/core/progress.h"
#include "libzov/ops/operation.h"

using namespace ops;

// Output rows are made in stripes, tile by tile, so that each cache line of the source is fetched once.
constexpr int tileSize = 64;

template <int size>
static void turnStripe(const ZOV_BITMAP &in, ZOV_BITMAP &out, bool clockwise, int top, int bottom)
{
    const ptrdiff_t step = clockwise ? -in.bytesPerLine : in.bytesPerLine;
    for (int left = 0; left < out.width; left += tileSize) {
        const int count = std::min(tileSize, out.width - left);
        for (int y = top; y < bottom; ++y) {
            const uint8_t *from
                = clockwise ? pixelOf(in, y, in.height - 1 - left) : pixelOf(in, in.width - 1 - y, left);
            uint8_t *to = pixelOf(out, left, y);
            for (int i = 0; i < count; ++i)
                memcpy(to + i * size, from + i * step, size);
        }
    }
}

// A block of 8 x 8 bits, with the first row in the highest byte.
static uint64_t transposed(uint64_t block)
{
    const auto exchange = [&](int distance, uint64_t mask) {
        const uint64_t different = (block ^ (block >> distance)) & mask;
        block ^= different ^ (different << distance);
    };
    exchange(7, 0x00AA00AA00AA00AA);
    exchange(14, 0x0000CCCC0000CCCC);
    exchange(28, 0x00000000F0F0F0F0);
    return block;
}

static void turnByteColumn(const ZOV_BITMAP &in, ZOV_BITMAP &out, bool clockwise, int column)
{
    const int rows = std::min(8, in.width - column * 8);
    for (int x = 0; x < out.width; x += 8) {
        uint64_t block = 0;
        for (int i = x; i < x + 8; ++i)
            block = block << 8 | (i < in.height ? rowOf(in, clockwise ? in.height - 1 - i : i)[column] : 0);
        block = transposed(block);
        for (int i = 0; i < rows; ++i) {
            const int y = column * 8 + i;
            rowOf(out, clockwise ? y : out.height - 1 - y)[x / 8] = uint8_t(block >> (56 - 8 * i));
        }
    }
}

static void turnPixels(const ZOV_BITMAP &in, ZOV_BITMAP &out, bool clockwise, ZovProgress &progress)
{
    if (isBinary(in)) {
        return zovParallelRows(int(rowBytes(in)), in.height, [&](int begin, int end) {
            for (int column = begin; column < end; ++column)
                turnByteColumn(in, out, clockwise, column);
        });
    }
    zovParallelRows((out.height - 1) / tileSize + 1, int64_t(tileSize) * out.width, [&](int begin, int end) {
        for (int stripe = begin; stripe < end && !progress.status(); ++stripe) {
            const int top = stripe * tileSize, rows = std::min(tileSize, out.height - top);
            withPixelSize(in, [&](auto size) { turnStripe<size>(in, out, clockwise, top, top + rows); });
            progress.advance(rows);
        }
    });
}

static int quarterTurn(ZOV_BITMAP *source, ZOV_BITMAP *target, bool clockwise, ZOV_PROGRESS callback, void *userData)
{
    return produce(source, target, [&](Image &result) {
        if (int status = allocateLike(result, *source, source->height, source->width))
            return status;
        std::swap(result.xDpi, result.yDpi);
        ZovProgress progress(callback, userData);
        progress.start(source->width);
        turnPixels(*source, result, clockwise != turnsBackwards(*source), progress);
        return progress.status();
    });
}

static void mirrorBitRow(uint8_t *row, int width)
{
    const int bytes = (width + 7) / 8, spare = bytes * 8 - width;
    std::reverse(row, row + bytes);
    std::transform(row, row + bytes, row, zovReversedBits);
    for (int i = 0; spare && i < bytes; ++i)
        row[i] = uint8_t(row[i] << spare | (i + 1 < bytes ? row[i + 1] >> (8 - spare) : 0));
}

static void swapBits(uint8_t *row, int x, uint8_t *otherRow, int otherX)
{
    const int bit = zovGetPixelBit(row, x);
    zovSetPixelBit(row, x, zovGetPixelBit(otherRow, otherX));
    zovSetPixelBit(otherRow, otherX, bit);
}

static void mirrorSpan(ZOV_BITMAP &bitmap, int x, int y, int count)
{
    uint8_t *row = rowOf(bitmap, y);
    if (!isBinary(bitmap)) {
        withPixelSize(bitmap, [&](auto size) {
            auto *pixels = reinterpret_cast<std::array<uint8_t, size> *>(row) + x;
            for (auto *left = pixels, *right = pixels + count - 1; left < right; ++left, --right) {
                uint8_t held[size];
                memcpy(held, left, size);
                memcpy(left, right, size);
                memcpy(right, held, size);
            }
        });
    } else if (count == bitmap.width) {
        mirrorBitRow(row, count);
    } else {
        for (int i = 0; i < count / 2; ++i)
            swapBits(row, x + i, row, x + count - 1 - i);
    }
}

static void swapSpans(ZOV_BITMAP &bitmap, int x, int count, int y, int otherY)
{
    uint8_t *row = rowOf(bitmap, y), *otherRow = rowOf(bitmap, otherY);
    if (!isBinary(bitmap)) {
        std::swap_ranges(pixelOf(bitmap, x, y), pixelOf(bitmap, x + count, y), pixelOf(bitmap, x, otherY));
    } else if (count == bitmap.width) {
        std::swap_ranges(row, row + rowBytes(bitmap), otherRow);
    } else {
        for (int i = x; i < x + count; ++i)
            swapBits(row, i, otherRow, i);
    }
}

static int upsideDown(ZOV_BITMAP *source, ZOV_BITMAP *target, bool mirror)
{
    return produce(source, target, [&](Image &result) {
        if (int status = allocateLike(result, *source, source->width, source->height))
            return status;
        forRows(wholeOf(result), [&](int y) {
            copyPixels(*source, 0, result.height - 1 - y, result, 0, y, result.width);
            if (mirror)
                mirrorSpan(result, 0, y, result.width);
        });
        return 0;
    });
}

int zovRotate(ZOV_BITMAP *source, ZOV_BITMAP *target, int degrees, const uint8_t *background, ZOV_PROGRESS progress,
    void *userData)
{
    if (degrees % 360 == 0)
        return keep(source, target);
    if (degrees == 90 || degrees == -270)
        return quarterTurn(source, target, true, progress, userData);
    if (degrees == -90 || degrees == 270)
        return quarterTurn(source, target, false, progress, userData);
    if (degrees == 180 || degrees == -180)
        return upsideDown(source, target, true);
    return zovRotateAngleGeneric(source, target, degrees, background);
}

int zovFlipHorizontal(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    return editRows(source, target, region, Form::Stored, mirrorSpan);
}

int zovFlipVertical(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region)
{
    if (target && !region)
        return upsideDown(source, target, false);
    return edit(source, target, region, Form::Stored, [](ZOV_BITMAP &bitmap, const ZOV_RECT &area) {
        forRows({ area.x, 0, area.width, area.height / 2 },
            [&](int i) { swapSpans(bitmap, area.x, area.width, area.y + i, area.y + area.height - 1 - i); });
    });
}
