// Effects that put several copies or pieces of the picture side by side.
#include "libzov/ops/operation.h"
#include "libzov/ops/random.h"

#include <vector>

using namespace ops;

// Makes one piece of the picture and fills a grid of `columns` with it, in four hues.
static int repeatInHues(
    ZOV_BITMAP *source, ZOV_BITMAP *target, int columns, const std::array<int, 4> &hues, const Step &makePiece)
{
    return produce(source, target, [&](Image &result) {
        Image piece;
        if (int status = copyInForm(*source, Form::Values, piece))
            return status;
        if (int status = allocateLike(result, piece, piece.width, piece.height))
            return status;
        int status = makePiece(&piece);
        for (int i = 0; i < 4 && !status; ++i) {
            Image colored;
            status = zovColorize(&piece, &colored, nullptr, hues[i], 0, 40);
            if (!status)
                status = zovBlendBitmap(
                    &colored, nullptr, &result, i % columns * piece.width, i / columns * piece.height, 255, false);
        }
        return status;
    });
}

int zovPhotoBar(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    return repeatInHues(source, target, 4, { 130, 275, 360, 410 }, [](ZOV_BITMAP *picture) {
        const ZOV_RECT strip = { (picture->width - picture->width / 4) / 2, 0, picture->width / 4, picture->height };
        return zovCrop(picture, nullptr, &strip);
    });
}

int zovPop(ZOV_BITMAP *source, ZOV_BITMAP *target, int levels)
{
    return repeatInHues(source, target, 2, { 130, 275, 386, 410 }, [levels](ZOV_BITMAP *picture) {
        if (int status = zovResize(picture, nullptr, picture->width / 2, picture->height / 2, ZOV_RESIZE_TRIANGLE))
            return status;
        return levels > 2 ? zovPosterize(picture, nullptr, nullptr, levels) : 0;
    });
}

static int makePrint(const ZOV_BITMAP &picture, const ZOV_RECT &part, int degrees, Image &print)
{
    static const uint8_t outlineGrey[] = { 128, 128, 128, 255 };
    const int border = std::max(2, picture.width / 50);
    if (int status = zovCrop(const_cast<ZOV_BITMAP *>(&picture), &print, &part))
        return status;
    if (int status = hasAlpha(print) ? 0 : zovChangeColorDepth(&print, nullptr, ZOV_TO_RGBA))
        return status;
    if (int status = zovResizeCanvas(&print, nullptr, print.width + border, print.height + border, opaqueWhite, 4))
        return status;
    if (int status = zovResizeCanvas(&print, nullptr, print.width + 2, print.height + 2, outlineGrey, 4))
        return status;
    return zovRotateAngle(&print, nullptr, degrees, clearWhite);
}

static size_t takeAtRandom(std::vector<bool> &taken, Random &random)
{
    size_t index = random.next() % taken.size();
    while (taken[index])
        index = (index + 1) % taken.size();
    taken[index] = true;
    return index;
}

int zovPhotoSpread(ZOV_BITMAP *source, ZOV_BITMAP *target, int count, int maximumDegrees)
{
    if (count < 1 || count > std::min(source->width, source->height))
        return ZOV_BAD_ARGUMENT;
    const int sway = std::clamp(maximumDegrees, 1, 45);
    return produce(source, target, [&](Image &result) {
        Input in;
        if (int status = in.open(*source, Form::Color))
            return status;
        if (int status = allocateLike(result, *in, in->width, in->height))
            return status;
        zovFillBitmap(&result, clearWhite);
        Random &random = Random::reseeded();
        std::vector<bool> taken(size_t(count) * count);
        for (size_t left = taken.size(); left > 0; --left) {
            const size_t index = takeAtRandom(taken, random);
            const ZOV_RECT part = { int(index % count * result.width / count),
                int(index / count * result.height / count), result.width / count, result.height / count };
            Image print;
            if (int status = makePrint(*in, part, random.next() % sway - sway / 2, print))
                return status;
            const int x = std::min(part.x, result.width - print.width),
                      y = std::min(part.y, result.height - print.height);
            if (int status = zovBlendBitmap(&print, nullptr, &result, x, y, 255, true))
                return status;
        }
        return 0;
    });
}
