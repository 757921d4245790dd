// The twelve retro looks: something to begin with, a chain of tone tables, and a tinted paper.
#include "libzov/ops/color/tables.h"
#include "libzov/ops/operation.h"

using namespace ops;

namespace {

// Gives a picture one of twelve looks, numbered 0 to 11, by three steps in a fixed order. prepare
// recolours the picture or blends it with a changed copy, tonesOf builds three tone tables that
// are applied in a single pass, and printOnPaper multiplies the result with a paper colour. Each
// step picks its work by the look number, and a look may have nothing to do in the first or the
// last. A whole chain of tone changes is folded into the tables before a pixel is touched.
enum Channel { Red, Green, Blue, All };

// Three tone tables, to which each call adds a step.
struct Tones {
    // `channel % All` is the table's index for a single channel. All itself is 3 and gives 3 % 3 =
    // 0, so the function for all channels gets the start of the first table and finds the others
    // behind it. All must therefore stay last in Channel.
    void levels(Channel channel, int black, int white, int low, int high, double gamma)
    {
        (channel == All ? zovLevelsLuts : zovLevelsLut)(tables[channel % All], black, white, low, high, gamma, false);
    }
    // The points are read during the call and not kept, so a braced list is enough.
    void curve(Channel channel, std::initializer_list<ZOV_POINT> points)
    {
        (channel == All ? zovApplyCurveToLuts : zovApplyCurveToLut)(
            points.begin(), int(points.size()), tables[channel % All], false);
    }
    void adjust(int brightness, int contrast) { zovMakeAdjustLuts(tables.bytes, brightness, contrast, 1, false); }
    void balance(const std::array<int, 9> &amounts) { zovMakeColorBalanceLuts(amounts.data(), tables.bytes, false); }

    Tables<3> tables;
};

} // namespace

static Tones tonesOf(int look)
{
    // The calls within a case are a sequence: each one works on the values that the calls before
    // it produced, so swapping or merging them changes the look.
    Tones tones;
    switch (look) {
    case 0:
        // Works on the tinted grey that prepare leaves for this look. Values up to 86 become black
        // before the single channels are stretched.
        tones.levels(All, 86, 255, 0, 255, 1.71);
        tones.levels(Red, 29, 225, 0, 255, 1.11);
        tones.levels(Green, 16, 229, 0, 255, 1.03);
        tones.levels(Blue, 1, 255, 0, 255, 1.0);
        break;
    case 1:
        tones.levels(All, 0, 236, 0, 255, 1.3);
        tones.levels(Green, 0, 255, 37, 255, 1.0);
        tones.levels(Blue, 0, 255, 133, 255, 1.0);
        tones.adjust(6, 20);
        tones.levels(Green, 13, 255, 0, 255, 1.0);
        tones.levels(Blue, 88, 255, 0, 255, 1.0);
        tones.adjust(-6, 13);
        break;
    case 2:
        tones.levels(All, 0, 255, 0, 255, 0.77);
        tones.levels(Red, 28, 255, 0, 255, 1.09);
        tones.levels(Green, 0, 255, 0, 255, 1.06);
        tones.levels(Blue, 0, 255, 45, 255, 1.14);
        tones.adjust(12, 20);
        tones.levels(All, 15, 243, 0, 255, 1.03);
        tones.levels(Red, 49, 255, 11, 232, 2.35);
        tones.levels(Green, 0, 255, 0, 250, 1.14);
        tones.levels(Blue, 0, 255, 56, 238, 0.57);
        tones.adjust(0, 13);
        // Two steps on purpose. The first takes 0 to 255 down to 0 to 241, the second lifts that
        // to 14 to about 242. In the opposite order the range would end up near 13 to 241.
        tones.levels(Blue, 0, 255, 0, 241, 1.0);
        tones.levels(Blue, 0, 255, 14, 255, 1.0);
        break;
    case 3:
        tones.levels(All, 0, 255, 9, 255, 1.0);
        tones.levels(Red, 0, 255, 23, 255, 1.0);
        tones.levels(Green, 0, 255, 3, 255, 1.0);
        tones.levels(Blue, 0, 239, 12, 255, 1.0);
        tones.adjust(-10, 2);
        tones.levels(All, 0, 255, 7, 255, 0.91);
        tones.levels(Red, 0, 255, 9, 255, 1.0);
        tones.levels(Green, 0, 224, 3, 255, 1.0);
        tones.levels(Blue, 0, 255, 18, 255, 0.94);
        break;
    case 4:
        tones.curve(Red, { { 0, 43 }, { 52, 136 }, { 107, 201 }, { 255, 255 } });
        tones.curve(Green, { { 0, 27 }, { 54, 86 }, { 214, 219 } });
        tones.curve(Blue, { { 49, 86 }, { 122, 100 }, { 201, 167 } });
        break;
    case 5:
        tones.balance({ 0, 0, 0, 29, 35, -11, 0, 0, 0 });
        tones.balance({ -46, 3, 30, 0, 0, 0, 0, 0, 0 });
        // Lifts the middle tones, 98 to 134, between the balances, so the last balance sees the
        // brighter values.
        tones.curve(All, { { 0, 0 }, { 98, 134 }, { 255, 255 } });
        tones.balance({ -25, -25, 2, 0, 0, 0, 66, 25, -26 });
        break;
    case 6:
        tones.curve(Red, { { 0, 97 }, { 158, 147 }, { 255, 255 } });
        tones.curve(Green, { { 0, 0 }, { 85, 65 }, { 179, 202 }, { 255, 255 } });
        tones.curve(Blue, { { 0, 0 }, { 178, 162 } });
        break;
    case 7:
        tones.curve(Red, { { 0, 35 }, { 93, 43 }, { 205, 184 } });
        tones.curve(Green, { { 0, 0 }, { 217, 202 } });
        tones.curve(Blue, { { 18, 14 }, { 154, 129 }, { 252, 219 } });
        // The common curve sits between two rounds of channel curves. The second round therefore
        // bends values that are already lifted, for example from 98 to 149.
        tones.curve(All, { { 0, 0 }, { 98, 149 }, { 255, 255 } });
        tones.curve(Red, { { 0, 0 }, { 82, 53 }, { 192, 211 }, { 255, 255 } });
        tones.curve(Green, { { 0, 0 }, { 73, 56 }, { 192, 206 }, { 255, 255 } });
        tones.curve(Blue, { { 15, 21 }, { 139, 126 }, { 255, 226 } });
        break;
    case 8:
        tones.curve(Red, { { 0, 0 }, { 139, 120 }, { 200, 219 }, { 255, 255 } });
        tones.curve(Green, { { 0, 0 }, { 79, 68 }, { 193, 205 }, { 255, 255 } });
        tones.curve(Blue, { { 0, 24 }, { 122, 116 }, { 253, 232 } });
        tones.curve(All, { { 30, 29 }, { 141, 114 }, { 255, 255 } });
        tones.curve(Red, { { 11, 32 }, { 133, 111 }, { 255, 167 } });
        tones.curve(Green, { { 0, 0 }, { 126, 127 }, { 255, 211 } });
        tones.curve(Blue, { { 24, 39 }, { 136, 121 }, { 212, 231 } });
        tones.curve(All, { { 20, 0 }, { 114, 152 }, { 255, 255 } });
        // The same three curves as at the start of this look, but now they work on the results of
        // all the steps between, so they are no repetition that could be dropped.
        tones.curve(Red, { { 0, 0 }, { 139, 120 }, { 200, 219 }, { 255, 255 } });
        tones.curve(Green, { { 0, 0 }, { 79, 68 }, { 193, 205 }, { 255, 255 } });
        tones.curve(Blue, { { 0, 24 }, { 122, 116 }, { 253, 232 } });
        break;
    case 9:
        tones.curve(Red, { { 0, 0 }, { 82, 44 }, { 126, 128 }, { 169, 212 }, { 255, 255 } });
        tones.balance({ -12, 25, -12, 0, 0, 0, 12, 12, -25 });
        break;
    // Look 10 has no case above and adds no step to the tables; its character comes from prepare.
    case 11:
        tones.curve(Red, { { 0, 0 }, { 165, 99 }, { 255, 255 } });
        tones.curve(All, { { 100, 70 }, { 182, 177 } });
        break;
    }
    return tones;
}

// The caller fills `copy` first. It is shifted in place and then laid over the picture at full
// strength, so its old content is lost.
static int blendShifted(ZOV_BITMAP *picture, Image &copy, int hue, int saturation, int mode)
{
    if (int status = zovAdjustHls(&copy, nullptr, nullptr, hue, 0, saturation))
        return status;
    return zovBlendLayer(picture, nullptr, &copy, 100, mode);
}

static int prepare(ZOV_BITMAP *picture, int look)
{
    // Filled just for looks 3 and 10, which need the unchanged picture and a variant of it at the
    // same time.
    Image copy;
    switch (look) {
    case 0:
        if (int status = zovDesaturate(picture, nullptr, nullptr))
            return status;
        return zovColorize(picture, nullptr, nullptr, 231, 0, 4);
    case 3:
        // The grey goes into the copy, so the picture keeps its own colours under the overlay.
        if (int status = zovDesaturate(picture, &copy, nullptr))
            return status;
        return blendShifted(picture, copy, 0, -30, ZOV_BLEND_OVERLAY);
    case 5:
        return zovAdjustHls(picture, nullptr, nullptr, 0, 0, -47);
    case 10:
        // At 90 degrees the blur runs straight up and down. The picture itself stays sharp, and
        // the smeared copy with its shifted hue is laid softly over it.
        if (int status = zovMotionBlur(picture, &copy, 90, 100))
            return status;
        return blendShifted(picture, copy, -50, 0, ZOV_BLEND_SOFT_LIGHT);
    default:
        return 0;
    }
}

static int printOnPaper(ZOV_BITMAP *picture, int look)
{
    static const uint8_t papersFromLook1[][4] = { { 247, 218, 174 }, { 251, 255, 235 }, { 255, 247, 241 } };
    // Must come before the array is read: it keeps look - 1 within 0 to 2. The other looks have no
    // paper and count as done.
    if (look < 1 || look > 3)
        return 0;
    Image paper;
    // One pixel of one colour is the whole paper, which counts on the blend to spread it over the
    // picture.
    if (!zovAllocateBitmap(&paper, ZOV_RGB, 1, 1, 1))
        return ZOV_NO_MEMORY;
    zovFillBitmap(&paper, papersFromLook1[look - 1]);
    // Multiplying gives white the colour of the paper and leaves black as it is.
    return zovBlendLayer(picture, nullptr, &paper, 100, ZOV_BLEND_MULTIPLY);
}

int zovRetro(ZOV_BITMAP *bitmap, int look)
{
    // Checked before any step runs, so a bad number leaves the bitmap unchanged.
    if (look < 0 || look > 11)
        return ZOV_BAD_ARGUMENT;
    const auto begin = [&](ZOV_BITMAP *picture) { return prepare(picture, look); };
    const auto tone = [&](ZOV_BITMAP *picture) {
        // The temporary Tones lives until the call is over, so the pointer to its bytes stays
        // valid that long.
        return zovApplyChannelLuts(picture, nullptr, nullptr, tonesOf(look).tables.bytes);
    };
    const auto finish = [&](ZOV_BITMAP *picture) { return printOnPaper(picture, look); };
    // The paper comes last, because the tone tables would change its tint as well.
    return runSteps(bitmap, nullptr, Form::Color, { begin, tone, finish });
}
