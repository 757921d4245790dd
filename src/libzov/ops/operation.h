// The frames that the operations are built in. Each takes care of the region, of converting the source,
// of running out of memory and of where the result goes, so that an operation only says what is its own:
//
//   editColors, editRows   a pixel's new value follows from its old one; in place where that can be
//   render                 the result has the source's size and is computed from the untouched source
//   produce                anything else: new sizes, and effects made of other operations
#pragma once

#include "libzov/core/guarded.h"
#include "libzov/core/parallel.h"
#include "libzov/ops/pixels.h"

#include <functional>

namespace ops {

using Image = ZovScopedBitmap;

// Zeroed pixels of the model's kind, with its colour map, transparent index and properties.
int allocateLike(Image &image, const ZOV_BITMAP &model, int width, int height);
// Zeroed 8-bit pixels of another type, with the model's size and properties.
int allocateAs(Image &image, const ZOV_BITMAP &model, int type);

// What an operation needs of its source. Each form includes those before it. The frames below give it that, with
// alpha whenever a colour of the source is transparent, and the result gets the type of the source again if that can
// hold it. So an operation refuses no type and loses no transparency.
enum class Form {
    Stored, // anything: the operation only moves pixels
    Mixed,  // pixels of their own, which can be averaged: no colour map, no bits, all levels of grey
    Values, // 8 bits for each sample, and no CMYK
    Color,  // true colour
};
// How render() shows transparent pixels to what averages neighbours: ByAlpha, a colour counts as much as it is
// seen, so that those which hide below clear pixels give no rim.
enum class Weigh { Equally, ByAlpha };
// What the stored pixels need to take a colour that they may not have yet.
Form formToHold(const ZOV_BITMAP &bitmap, const uint8_t *color, Form form = Form::Stored);

// A source in a form: the source itself, or a converted copy.
class Input {
public:
    int open(const ZOV_BITMAP &source, Form form);
    const ZOV_BITMAP &operator*() const { return *bitmap; }
    const ZOV_BITMAP *operator->() const { return bitmap; }

private:
    Image converted;
    const ZOV_BITMAP *bitmap = nullptr;
};

int copyInForm(const ZOV_BITMAP &source, Form form, Image &copy);

// zovChangeColorDepth from a source that is only read.
int convertInto(const ZOV_BITMAP &source, int mode, Image &copy);

// The mode that makes 8-bit pixels of a true-colour type; RGB for any other type.
int depthOfType(int type);

// The `cost` of a pixel that takes much more than a copy or a look-up.
constexpr int costly = 16;

// Shares the rows of `area` among the cores. Each thread calls a copy of `function`: what that captured
// by value can't be aliased by the bytes it writes, and so stays in registers.
template <typename Function>
void forRows(const ZOV_RECT &area, const Function &function, int cost = 1)
{
    zovParallelRows(area.height, int64_t(area.width) * cost, [&](int first, int end) {
        Function own = function;
        for (int y = area.y + first, last = area.y + end; y < last; ++y) {
            zovThrowIfStopped();
            own(y);
        }
    });
}

// Hands over what `build` has made, if that answers 0.
int produce(ZOV_BITMAP *source, ZOV_BITMAP *target, const std::function<int(Image &result)> &build);

// Runs steps in place on a copy of the source, up to the first that fails.
using Step = std::function<int(ZOV_BITMAP *picture)>;
int runSteps(ZOV_BITMAP *source, ZOV_BITMAP *target, Form form, std::initializer_list<Step> steps);

// The result of an operation that has nothing to do.
int keep(ZOV_BITMAP *source, ZOV_BITMAP *target);

// Whether an 8-bit or deep picture has an alpha channel that makes use of it.
bool isSeeThrough(const ZOV_BITMAP &bitmap);
// Multiplies the colours by alpha, and divides them again.
void weighColors(ZOV_BITMAP &bitmap, const ZOV_RECT &area);
void unweighColors(ZOV_BITMAP &bitmap, const ZOV_RECT &area);

// `draw` has to write every pixel of `area`; the others are those of the source.
using Draw = std::function<void(const ZOV_BITMAP &in, ZOV_BITMAP &out, const ZOV_RECT &area)>;
int render(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, Form form, const Draw &draw,
    Weigh weigh = Weigh::Equally);

// `change` works on the source or on a copy of it. It must not allocate, as it can't be taken back.
using Change = std::function<void(ZOV_BITMAP &bitmap, const ZOV_RECT &area)>;
int edit(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, Form form, const Change &change);

// The same for each row of the region, on any thread.
using RowChange = std::function<void(ZOV_BITMAP &bitmap, int x, int y, int count)>;
int editRows(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, Form form, const RowChange &change);

// Replaces each colour by change(colour, x, y) and keeps alpha.
template <typename Function>
int editPixels(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, Form form, const Function &change)
{
    return editRows(source, target, region, form, [&](ZOV_BITMAP &bitmap, int x, int y, int count) {
        const Function own = change;
        const Layout layout(bitmap);
        uint8_t *pixel = pixelOf(bitmap, x, y);
        for (const int end = x + count; x < end; ++x, pixel += layout.size)
            layout.write(pixel, own(layout.read(pixel), x, y));
    });
}

// Replaces each colour by change(colour).
template <typename Function>
int editColors(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const Function &change)
{
    return editPixels(source, target, region, Form::Color, [change](Rgb color, int, int) { return change(color); });
}

} // namespace ops
