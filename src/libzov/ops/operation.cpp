#include "libzov/ops/operation.h"

namespace ops {

static int depthFor(const ZOV_BITMAP &bitmap, Form form)
{
    constexpr int asItIs = 0;
    if (form == Form::Stored)
        return asItIs;
    if (bitmap.type == ZOV_CMYK || (form == Form::Color && !isTrueColor(bitmap)))
        return ZOV_TO_RGB;
    switch (bitmap.type) {
    case ZOV_BINARY:
        return form >= Form::Values ? ZOV_TO_256_GREYS : asItIs;
    case ZOV_GREY:
        return isDeep(bitmap) || (form >= Form::Levels && hasFewLevels(bitmap)) ? ZOV_TO_256_GREYS : asItIs;
    case ZOV_COLORS:
        return form >= Form::Values || isDeep(bitmap) ? ZOV_TO_RGB : asItIs;
    default:
        return isDeep(bitmap) ? depthOfType(bitmap.type) : asItIs;
    }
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

int render(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, Form form, const Draw &draw)
{
    if (isBinary(*source))
        return ZOV_TYPE_NOT_SUPPORTED;
    ZOV_RECT area;
    if (int status = clip(*source, region, &area))
        return status;
    return produce(source, target, [&](Image &result) {
        Input in;
        if (int status = in.open(*source, form))
            return status;
        if (int status = allocateLike(result, *in, in->width, in->height))
            return status;
        result.transparentIndex = -1;
        if (area.width < in->width || area.height < in->height)
            forRows(wholeOf(result), [&](int y) { memcpy(rowOf(result, y), rowOf(*in, y), rowBytes(result)); });
        draw(*in, result, area);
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
    if (isBinary(*source))
        return ZOV_TYPE_NOT_SUPPORTED;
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

int editColorMap(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const std::function<Rgb(Rgb)> &change)
{
    return edit(source, target, region, Form::Stored, [&](ZOV_BITMAP &bitmap, const ZOV_RECT &) {
        for (int i = 0; i < mapSize(bitmap); ++i)
            setEntry(*bitmap.colorMap, i, change(entryOf(*bitmap.colorMap, i)));
    });
}

} // namespace ops
