#include "libzov/ops/operation.h"

#include "libzov/core/pixellayout.h"

namespace ops {

// 0 when the bitmap is in the form already.
static int depthFor(const ZOV_BITMAP &bitmap, Form form)
{
    constexpr int asItIs = 0;
    if (form == Form::Stored)
        return asItIs;
    if (form == Form::Color && !isTrueColor(bitmap))
        return zovTrueColorDepth(&bitmap);
    const bool isPlain = !isDeep(bitmap) && bitmap.type != ZOV_CMYK;
    if (form == Form::Mixed || isPlain || isMapped(bitmap))
        return zovDepthForMixing(&bitmap);
    if (isGrey(bitmap))
        return zovHasTransparentColors(&bitmap) ? ZOV_TO_RGBA : ZOV_TO_256_GREYS;
    return depthOfType(bitmap.type);
}

Form formToHold(const ZOV_BITMAP &bitmap, const uint8_t *color, Form form)
{
    if (isTrueColor(bitmap))
        return form;
    const StoredPixel pixel = storedPixel(bitmap, color);
    uint8_t held[4] = {};
    if (isBinary(bitmap))
        memset(held, pixel[0], 3);
    else
        zovPixelToRgba(&bitmap, pixel.data(), held);
    const bool holds = !zovHasTransparentColors(&bitmap) && rgbOf(held).squaredDistance(rgbOf(color)) == 0;
    return holds ? form : Form::Color;
}

int depthOfType(int type)
{
    switch (type) {
    case ZOV_RGBA:
        return ZOV_TO_RGBA;
    case ZOV_BGR:
        return ZOV_TO_BGR;
    case ZOV_ABGR:
        return ZOV_TO_ABGR;
    case ZOV_BGRA:
        return ZOV_TO_BGRA;
    case ZOV_ARGB:
        return ZOV_TO_ARGB;
    default:
        return ZOV_TO_RGB;
    }
}

int allocateLike(Image &image, const ZOV_BITMAP &model, int width, int height)
{
    return width < 1 || height < 1 ? ZOV_BAD_ARGUMENT : zovAllocateBitmapLike(&image, &model, width, height);
}

int allocateAs(Image &image, const ZOV_BITMAP &model, int type)
{
    if (!zovAllocateBitmap(&image, type, model.linePadding, model.width, model.height))
        return ZOV_NO_MEMORY;
    zovCopyBitmapProperties(&image, &model);
    return 0;
}

int convertInto(const ZOV_BITMAP &source, int mode, Image &copy)
{
    return zovChangeColorDepth(const_cast<ZOV_BITMAP *>(&source), &copy, mode, 0);
}

int copyInForm(const ZOV_BITMAP &source, Form form, Image &copy)
{
    const int mode = depthFor(source, form);
    return mode ? convertInto(source, mode, copy) : zovCloneBitmap(&source, &copy, nullptr);
}

int Input::open(const ZOV_BITMAP &source, Form form)
{
    if (!source.data)
        return ZOV_BAD_ARGUMENT;
    const int mode = depthFor(source, form);
    bitmap = mode ? &converted : &source;
    return mode ? convertInto(source, mode, converted) : 0;
}

int produce(ZOV_BITMAP *source, ZOV_BITMAP *target, const std::function<int(Image &)> &build)
{
    if (!source->data)
        return ZOV_BAD_ARGUMENT;
    Image result;
    if (int status = zovGuarded([&] { return build(result); }))
        return status;
    if (int status = zovRestoreType(&result, source))
        return status;
    zovDeliverBitmap(&result, source, target);
    return 0;
}

int runSteps(ZOV_BITMAP *source, ZOV_BITMAP *target, Form form, std::initializer_list<Step> steps)
{
    return produce(source, target, [&](Image &result) {
        int status = copyInForm(*source, form, result);
        for (auto step = steps.begin(); !status && step != steps.end(); ++step)
            status = (*step)(&result);
        return status;
    });
}

int keep(ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    return target && target != source ? zovCloneBitmap(source, target, nullptr) : 0;
}

static int clip(const ZOV_BITMAP &bitmap, const ZOV_RECT *region, ZOV_RECT *area)
{
    return bitmap.data ? zovClipRect(&bitmap, region, area) : ZOV_BAD_ARGUMENT;
}

static bool worksInPlace(const ZOV_BITMAP *source, const ZOV_BITMAP *target, Form form)
{
    return (!target || target == source) && !depthFor(*source, form);
}

template <typename Sample>
static bool hasClearSample(const ZOV_BITMAP &bitmap)
{
    const Sample opaque = Sample((1 << bitmap.bitsPerComponent) - 1);
    for (int y = 0; y < bitmap.height; ++y) {
        const auto *alphas = reinterpret_cast<const Sample *>(rowOf(bitmap, y)) + Layout(bitmap).alpha;
        Sample common = opaque;
        for (ptrdiff_t x = 0; x < bitmap.width; ++x)
            common &= alphas[4 * x];
        if (common != opaque)
            return true;
    }
    return false;
}

bool isSeeThrough(const ZOV_BITMAP &bitmap)
{
    return hasAlpha(bitmap) && (isDeep(bitmap) ? hasClearSample<uint16_t> : hasClearSample<uint8_t>)(bitmap);
}

template <typename Sample, typename Function>
static void changeByAlpha(ZOV_BITMAP &bitmap, const ZOV_RECT &area, const Function &change)
{
    const uint32_t opaque = (1u << bitmap.bitsPerComponent) - 1;
    forRows(area, [&, opaque, offset = Layout(bitmap).alpha](int y) {
        auto *pixel = reinterpret_cast<Sample *>(pixelOf(bitmap, area.x, y));
        for (int left = area.width; left > 0; --left, pixel += 4) {
            const uint32_t alpha = pixel[offset];
            for (int k = 0; k < 4 && alpha < opaque; ++k)
                pixel[k] = k == offset ? Sample(alpha) : Sample(change(pixel[k], alpha, opaque));
        }
    });
}

void weighColors(ZOV_BITMAP &bitmap, const ZOV_RECT &area)
{
    const auto weigh = [](uint32_t value, uint32_t alpha, uint32_t opaque) {
        return uint32_t((uint64_t(value) * alpha + opaque / 2) / opaque);
    };
    (isDeep(bitmap) ? changeByAlpha<uint16_t, decltype(weigh)> : changeByAlpha<uint8_t, decltype(weigh)>)(bitmap, area,
        weigh);
}

void unweighColors(ZOV_BITMAP &bitmap, const ZOV_RECT &area)
{
    const auto divide = [](uint32_t value, uint32_t alpha, uint32_t opaque) {
        return alpha ? std::min(uint32_t((uint64_t(value) * opaque + alpha / 2) / alpha), opaque) : 0;
    };
    (isDeep(bitmap) ? changeByAlpha<uint16_t, decltype(divide)> : changeByAlpha<uint8_t, decltype(divide)>)(bitmap,
        area, divide);
}

int render(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, Form form, const Draw &draw, Weigh weigh)
{
    ZOV_RECT area;
    if (int status = clip(*source, region, &area))
        return status;
    return produce(source, target, [&](Image &result) {
        Input in;
        if (int status = in.open(*source, form))
            return status;
        if (int status = allocateLike(result, *in, in->width, in->height))
            return status;
        if (area.width < in->width || area.height < in->height)
            forRows(wholeOf(result), [&](int y) { memcpy(rowOf(result, y), rowOf(*in, y), rowBytes(result)); });
        const bool byAlpha = weigh == Weigh::ByAlpha && hasAlpha(*in);
        Image weighed;
        if (byAlpha && isSeeThrough(*in)) {
            if (int status = zovCloneBitmap(&*in, &weighed, nullptr))
                return status;
            weighColors(weighed, wholeOf(weighed));
        }
        draw(weighed.data ? weighed : *in, result, area);
        if (byAlpha)
            unweighColors(result, area);
        return 0;
    });
}

int edit(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, Form form, const Change &change)
{
    ZOV_RECT area;
    if (int status = clip(*source, region, &area))
        return status;
    const auto changePicture = [&](ZOV_BITMAP *picture) {
        change(*picture, area);
        return 0;
    };
    if (worksInPlace(source, target, form))
        return zovGuarded([&] { return changePicture(source); });
    return runSteps(source, target, form, { changePicture });
}

int editRows(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, Form form, const RowChange &change)
{
    if (worksInPlace(source, target, form) || depthFor(*source, form)) {
        return edit(source, target, region, form, [&](ZOV_BITMAP &bitmap, const ZOV_RECT &area) {
            forRows(area, [&](int y) { change(bitmap, area.x, y, area.width); });
        });
    }

    // Each row is changed right after it was copied, while it is in the cache.
    ZOV_RECT area;
    if (int status = clip(*source, region, &area))
        return status;
    return produce(source, target, [&](Image &result) {
        if (int status = allocateLike(result, *source, source->width, source->height))
            return status;
        forRows(wholeOf(result), [&](int y) {
            memcpy(rowOf(result, y), rowOf(*source, y), rowBytes(result));
            if (y >= area.y && y < area.y + area.height)
                change(result, area.x, y, area.width);
        });
        return 0;
    });
}

} // namespace ops
