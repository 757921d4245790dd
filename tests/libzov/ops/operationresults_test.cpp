// The pixels that the operations answer with.
#include "libzov/ops/colormodel.h"
#include "libzov/ops/zovops.h"
#include "tests/drivers/zt/operations.h"
#include "tests/libzov/ops/pictures.h"
#include "tests/support/testing.h"

#include <cmath>
#include <numeric>

static const uint8_t white[] = { 255, 255, 255, 255 }, black[] = { 0, 0, 0, 255 };

static QSize sizeOf(const Picture &picture)
{
    return { picture.width, picture.height };
}

static int sampleNear(const Picture &picture, int x, int y, int byte)
{
    return zovRow(&picture,
        std::clamp(y, 0, picture.height - 1))[std::clamp(x, 0, picture.width - 1) * picture.bytesPerPixel + byte];
}

using WindowRule = std::function<int(Samples taps)>;

// A filter done the slow and plain way.
static Samples filtered(const Picture &picture, int size, const WindowRule &rule)
{
    Samples result;
    for (int y = 0; y < picture.height; ++y) {
        for (int i = 0; i < picture.width * picture.bytesPerPixel; ++i) {
            Samples taps;
            for (int tap = 0; tap < size * size; ++tap)
                taps << sampleNear(picture, i / picture.bytesPerPixel + tap % size - size / 2,
                    y + tap / size - size / 2, i % picture.bytesPerPixel);
            result << std::clamp(rule(taps), 0, 255);
        }
    }
    return result;
}

static int sumOf(const Samples &taps)
{
    return std::accumulate(taps.begin(), taps.end(), 0);
}

static int medianOf(Samples taps)
{
    std::sort(taps.begin(), taps.end());
    return taps[taps.size() / 2];
}

static int weighed(const Samples &taps, int size, const std::function<double(int distance)> &weightAt)
{
    double sum = 0, total = 0;
    for (int i = 0; i < taps.size(); ++i) {
        const double weight = weightAt(i % size - size / 2) * weightAt(i / size - size / 2);
        sum += weight * taps[i];
        total += weight;
    }
    return int(sum / total);
}

class OperationResultsTest : public QObject {
    Q_OBJECT

private slots:
    void givesKnownValues()
    {
        const Samples pattern
            = { 11, 48, 85, 122, 159, 196, 233, 19, 56, 93, 130, 167, 204, 241, 27, 64, 101, 138, 175, 212 };
        const struct {
            const char *name;
            Numbers numbers;
            int type, width;
            Samples in, out;
        } cases[] = {
            { "zovRotate", { 90 }, ZOV_GREY, 3, { 1, 2, 3, 4, 5, 6 }, { 4, 1, 5, 2, 6, 3 } },
            { "zovRotate", { 270 }, ZOV_GREY, 3, { 1, 2, 3, 4, 5, 6 }, { 3, 6, 2, 5, 1, 4 } },
            { "zovRotate", { -180 }, ZOV_GREY, 3, { 1, 2, 3, 4, 5, 6 }, { 6, 5, 4, 3, 2, 1 } },
            { "zovFlipVertical", {}, ZOV_GREY, 2, { 1, 2, 3, 4, 5, 6 }, { 5, 6, 3, 4, 1, 2 } },
            { "zovCrop", { -2, 0, 4, 9 }, ZOV_GREY, 3, { 1, 2, 3, 4, 5, 6 }, { 1, 2, 4, 5 } },
            { "zovAutoCropAll", { 10 }, ZOV_RGB, 4, { 0, 0, 0, 5, 5, 5, 6, 6, 6, 0, 0, 0 }, { 6, 6, 6 } },
            { "zovZealousCrop", { 0 }, ZOV_GREY, 4, { 9, 1, 9, 2, 9, 9, 9, 9, 9, 3, 9, 9 }, { 1, 2, 3, 9 } },
            { "zovResizeCanvas", { 3, 1, 255, 0, 0, 8 }, ZOV_GREY, 2, { 1, 2 }, { 255, 0, 0, 1, 1, 1, 2, 2, 2 } },
            { "zovResizeCanvas", { 3, 1, 9, 9, 9, 8 }, ZOV_GREY, 2, { 1, 2 }, { 9, 1, 2 } },
            { "zovFillRect", { 1, 2, 3 }, ZOV_BGR, 1, { 0, 0, 0 }, { 3, 2, 1 } },
            { "zovExtractChannel", { 3 }, ZOV_RGBA, 2, { 1, 2, 3, 4, 5, 6, 7, 8 }, { 4, 8 } },
            { "zovExtractChannel", { 3 }, ZOV_RGB, 1, { 1, 2, 3 }, { 1, 2, 3 } },
            { "zovResizeInLinearLight", { 5, 1, 0 }, ZOV_GREY, 10, { 1, 1, 2, 2, 13, 13, 14, 14, 0, 255 },
                { 1, 2, 13, 14, 188 } },
            { "zovSymmetry", { 0 }, ZOV_GREY, 6, { 1, 2, 3, 4, 5, 6 }, { 1, 2, 3, 4, 3, 2 } },
            { "zovOffset", { 1, -1, 0, 0, 0, 2 }, ZOV_GREY, 3, { 1, 2, 3, 4, 5, 6 }, { 6, 4, 5, 3, 1, 2 } },
            { "zovOffset", { -2, 0, 0, 0, 0, 2 }, ZOV_GREY, 3, { 1, 2, 3 }, { 3, 1, 2 } },
            { "zovOffset", { 2, 1, 0, 0, 0, 1 }, ZOV_GREY, 4, { 1, 2, 3, 4, 5, 6, 7, 8 }, { 1, 1, 1, 2, 1, 1, 1, 2 } },
            { "zovDeinterlace", { 1 }, ZOV_GREY, 1, { 10, 99, 21, 99 }, { 10, 15, 21, 99 } },
            { "zovDeinterlace", { 2 }, ZOV_GREY, 1, { 1, 2, 3, 4, 5 }, { 2, 2, 4, 4, 5 } },
            { "zovApplyMask", { 100, 0, 0, 0, 1, 0, 0 }, ZOV_RGBA, 1, { 255, 255, 255, 40 }, { 255, 255, 255, 40 } },
            { "zovApplyMask", { 100, 0, 0, 0, 1, 0, 1 }, ZOV_RGBA, 1, { 255, 255, 255, 40 }, { 255, 255, 255, 40 } },
            { "zovFlattenAlpha", { 1, 2, 3 }, ZOV_ARGB, 2, { 0, 9, 9, 9, 255, 10, 20, 30 }, { 3, 2, 1, 30, 20, 10 } },
            { "zovClearTransparentPixels", {}, ZOV_ABGR, 2, { 0, 9, 9, 9, 1, 2, 3, 0 }, { 0, 0, 0, 0, 1, 2, 3, 0 } },
            { "zovAddAlpha", { 7 }, ZOV_CMYK, 1, { 255, 0, 0, 0 }, { 0, 255, 255, 7 } },
            { "zovLevels", { 50, 50 }, ZOV_GREY, 2, { 50, 51 }, { 0, 255 } },
            { "zovLogLut", {}, ZOV_GREY, 3, { 0, 15, 255 }, { 0, 127, 255 } },
            { "zovPosterize", { 4 }, ZOV_GREY, 5, { 63, 64, 128, 191, 192 }, { 0, 85, 170, 170, 255 } },
            { "zovColorBalance", { 255, 0, -255 }, ZOV_BGRA, 1, { 100, 100, 100, 9 }, { 0, 100, 200, 9 } },
            { "zovExposure", { 0 }, ZOV_GREY, 4, { 1, 77, 200, 254 }, { 1, 77, 200, 254 } },
            { "zovExposure", { 100 }, ZOV_GREY, 3, { 0, 78, 255 }, { 0, 178, 255 } },
            { "zovConbright", { -100 }, ZOV_GREY, 1, { 100 }, { 61 } },
            { "zovShadowHighlight", { 100, 0 }, ZOV_GREY, 3, { 40, 79, 80 }, { 13, 64, 80 } },
            { "zovNormalize", {}, ZOV_GREY, 3, { 100, 110, 150 }, { 0, 51, 255 } },
            { "zovEqualize", {}, ZOV_GREY, 4, { 0, 10, 11, 12 }, { 0, 85, 170, 255 } },
            { "zovNormalizeHistogram", { 50, 50, 50 }, ZOV_GREY, 2, { 100, 150 }, { 89, 164 } },
            { "zovAlignHistogram", { 50, 50, 0.5 }, ZOV_GREY, 2, { 20, 60 }, { 107, 147 } },
            { "zovAutoWhiteBalance", { 0.1 }, ZOV_RGB, 2, { 10, 50, 7, 110, 60, 7 }, { 0, 0, 7, 255, 255, 7 } },
            { "zovWhiteBalance", { 0.1, 1 }, ZOV_RGB, 2, { 10, 10, 10, 90, 90, 90 }, { 10, 10, 10, 90, 90, 90 } },
            { "zovGammaSaturation", { 2 }, ZOV_RGB, 1, { 200, 100, 50 }, { 200, 75, 12 } },
            { "zovDesaturate", {}, ZOV_RGB, 1, { 10, 200, 50 }, { 105, 105, 105 } },
            { "zovTemperature", { 0 }, ZOV_RGB, 1, { 255, 255, 255 }, { 255, 249, 251 } },
            { "zovAdjustHls", { 50, 0, 0 }, ZOV_RGB, 1, { 255, 0, 0 }, { 0, 255, 255 } },
            // Grey, a grey of a scan, and a colour
            { "zovAdjustHls", { 0, 0, 60 }, ZOV_RGB, 3, { 51, 51, 51, 130, 128, 128, 140, 100, 100 },
                { 50, 50, 50, 134, 123, 123, 211, 28, 28 } },
            { "zovAdjustColorRanges", { -100, 0, 0, 0, 0, 0 }, ZOV_RGB, 3, { 255, 0, 0, 255, 70, 0, 0, 255, 0 },
                { 127, 127, 127, 130, 125, 124, 0, 255, 0 } },
            { "zovBlackWhite", { 30, 59, 11, 0, 0, 0, 0 }, ZOV_RGB, 1, { 255, 0, 0 }, { 76, 76, 76 } },
            { "zovSepia", { 100 }, ZOV_RGB, 1, { 0, 0, 0 }, { 64, 32, 0 } },
            { "zovSilver", {}, ZOV_RGB, 3, { 0, 0, 0, 127, 127, 127, 255, 255, 255 },
                { 83, 91, 94, 77, 84, 87, 86, 94, 97 } },
            { "zovTritone", {}, ZOV_RGB, 3, { 1, 1, 1, 128, 128, 128, 129, 129, 129 },
                { 253, 1, 0, 0, 255, 255, 0, 253, 1 } },
            { "zovReplaceColor", { 0, 0, 0, 1, 2, 3, 10 }, ZOV_RGB, 2, { 5, 5, 5, 6, 6, 6 }, { 1, 2, 3, 6, 6, 6 } },
            { "zovSharpen", { 100 }, ZOV_GREY, 2, { 77, 77 }, { 77, 77 } },
            { "zovGaussianBlur", { 25 }, ZOV_RGB, 1, { 255, 1, 129 }, { 255, 1, 129 } },
            { "zovStackBlur", { 1000 }, ZOV_RGB, 1, { 255, 1, 129 }, { 255, 1, 129 } },
            { "zovUnsharpMask", { 1, 1, 0 }, ZOV_GREY, 3, { 80, 100, 80 }, { 75, 110, 75 } },
            { "zovMotionBlur", { 0, 1 }, ZOV_GREY, 2, { 1, 2, 3, 4 }, { 1, 0, 0, 0 } },
            { "zovMosaic", { 1 }, ZOV_GREY, 3, { 10, 20, 40 }, { 15, 30, 40 } },
            { "zovOilPainting", { 2 }, ZOV_GREY, 3, { 5, 9, 5, 9, 1, 1, 1, 5, 9 }, Samples(9, 1) },
            { "zovOilPainting2", { 1 }, ZOV_GREY, 2, { 200, 20 }, { 20, 20 } },
            { "zovCrystallize", { 1, 4, 0, 0, 0 }, ZOV_GREY, 4, { 1, 2, 3, 4 }, { 3, 3, 3, 3 } },
            { "zovWaves", { 0, 0, 5 }, ZOV_GREY, 2, { 1, 2 }, { 0, 0 } },
            { "zovLens", { 0 }, ZOV_GREY, 2, { 1, 2, 3, 4 }, { 1, 2, 3, 4 } },
            { "zovRetro", { 1 }, ZOV_RGB, 2, { 30, 70, 110, 220, 170, 130 }, { 27, 94, 137, 247, 195, 151 } },
            { "zovRetro", { 2 }, ZOV_RGB, 2, { 30, 70, 110, 220, 170, 130 }, { 0, 44, 108, 236, 190, 125 } },
            { "zovRetro", { 4 }, ZOV_RGB, 2, { 30, 70, 110, 220, 170, 130 }, { 99, 96, 94, 242, 178, 104 } },
            { "zovRetro", { 6 }, ZOV_RGB, 2, { 30, 70, 110, 220, 170, 130 }, { 104, 47, 100, 211, 191, 118 } },
            { "zovRetro", { 7 }, ZOV_RGB, 2, { 30, 70, 110, 220, 170, 130 }, { 15, 91, 130, 238, 210, 144 } },
            { "zovRetro", { 8 }, ZOV_RGB, 2, { 30, 70, 110, 220, 170, 130 }, { 37, 36, 98, 204, 195, 111 } },
            { "zovRetro", { 9 }, ZOV_RGB, 2, { 30, 70, 110, 220, 170, 130 }, { 0, 103, 73, 246, 205, 93 } },
            { "zovRetro", { 11 }, ZOV_RGB, 2, { 30, 70, 110, 220, 170, 130 }, { 70, 70, 83, 177, 161, 109 } },
            { "zovSwirl", { 130 }, ZOV_GREY, 5, pattern,
                { 11, 48, 90, 124, 159, 196, 156, 52, 104, 93, 130, 192, 128, 191, 133, 64, 113, 154, 175, 212 } },
            { "zovLens", { 90 }, ZOV_GREY, 5, pattern,
                { 11, 48, 85, 122, 159, 196, 189, 83, 111, 79, 130, 183, 210, 234, 124, 64, 128, 163, 192, 159 } },
            { "zovWaves", { 170, 40, 100 }, ZOV_GREY, 5, pattern,
                { 11, 48, 48, 85, 159, 11, 233, 19, 56, 93, 196, 196, 204, 241, 56, 130, 101, 138, 175, 212 } },
            { "zovRadialSymmetry", { 3, 0.4 }, ZOV_GREY, 5, pattern,
                { 175, 175, 241, 175, 138, 138, 138, 204, 138, 138, 175, 204, 204, 204, 175, 175, 241, 204, 241, 27 } },
            { "zovStamp", { 1 }, ZOV_RGB, 1, { 127, 127, 127 }, { 0, 0, 0 } },
        };
        QStringList wrong;
        for (const auto &c : cases) {
            Picture picture(c.type, c.width, c.in);
            if (findOperation(c.name)->run(&picture, c.numbers) || picture.samples() != c.out)
                QDebug(&(wrong << c.name).last()) << picture.samples();
        }
        QCOMPARE(wrong.join('\n'), QString());
    }

    void colorsComeBackFromHueLightnessAndSaturation()
    {
        const struct {
            double red, green, blue, hue;
        } cases[] = { { 1, 0, 0, 0 }, { 0.2, 0.8, 0.2, 120 }, { 0.1, 0.1, 0.4, 240 }, { 0.9, 0.2, 0.55, 330 },
            { 0.5, 0.5, 0.5, 0 } };
        for (const auto &c : cases) {
            double hue, lightness, saturation, red, green, blue;
            zovRgbToHls(c.red, c.green, c.blue, &hue, &lightness, &saturation);
            QVERIFY(std::abs(hue - c.hue) < 1e-9);
            zovHlsToRgb(&red, &green, &blue, hue, lightness, saturation);
            QVERIFY(std::abs(red - c.red) + std::abs(green - c.green) + std::abs(blue - c.blue) < 1e-9);
        }
    }

    void givesKnownSizes()
    {
        const struct {
            const char *name;
            Numbers numbers;
            QSize in, out;
        } cases[] = {
            { "zovResizeFit", { 0, 100, 1, 0 }, { 400, 300 }, { 133, 100 } },
            { "zovResizeFit", { 400, 400, 1, 0 }, { 100, 50 }, { 100, 50 } },
            { "zovResizeFit", { 400, 400, 3, 0 }, { 100, 50 }, { 400, 200 } },
            { "zovResizeFit", { 200, 100, 5, 0 }, { 300, 400 }, { 100, 133 } },
            { "zovResizeFit", { 50000, 50, 3, 2 }, { 50000, 1 }, { 50000, 1 } },
            { "zovRotateAngleGeneric", { 45 }, { 100, 100 }, { 141, 141 } },
            { "zovRotateAngle", { 30 }, { 200, 100 }, { 224, 187 } },
            { "zovRotateAngle", { 90.00005 }, { 20, 10 }, { 10, 20 } },
            { "zovOldCamera", { 1, 0, 0 }, { 1000, 500 }, { 572, 700 } },
            { "zovDrops", { 4, 2, 0 }, { 100, 100 }, { 124, 124 } },
            { "zovDrops", { 4, 2, 1 }, { 100, 100 }, { 100, 100 } },
        };
        for (const auto &c : cases) {
            Picture picture(ZOV_RGB, c.in.width(), c.in.height());
            QCOMPARE(findOperation(c.name)->run(&picture, c.numbers), 0);
            QCOMPARE(sizeOf(picture), c.out);
        }
    }

    void filtersEqualTheirDefinitions()
    {
        const auto gaussian = [](int size) {
            return [size](Samples taps) {
                return weighed(taps, size, [size](int d) { return std::exp(-d * d * std::log(255) / (size * size)); });
            };
        };
        const struct {
            const char *name;
            double number;
            int size, tolerance;
            WindowRule rule;
        } cases[] = {
            { "zovSharpen", 37, 3, 0, [](Samples t) { return (100 * t[4] - 37 * (sumOf(t) - t[4]) / 8) / 63; } },
            { "zovSharpen", 99, 3, 0, [](Samples t) { return 100 * t[4] - 99 * (sumOf(t) - t[4]) / 8; } },
            { "zovSoften", 50, 3, 0, [](Samples t) { return (100 * sumOf(t) + 1512 * t[4]) / 2412; } },
            { "zovEmboss", 0, 3, 0, [](Samples t) { return t[8] - t[0] + 128; } },
            { "zovAverage", 4, 4, 0, [](Samples t) { return sumOf(t) / 16; } },
            { "zovAverage", 15, 15, 0, [](Samples t) { return sumOf(t) / 225; } },
            { "zovGaussianBlur", 6, 6, 1, gaussian(6) },
            { "zovGaussianBlur", 9, 9, 1, gaussian(9) },
            { "zovStackBlur", 3, 7, 1, [](Samples t) { return weighed(t, 7, [](int d) { return 4 - std::abs(d); }); } },
            { "zovMaximum", 2, 2, 0, [](Samples t) { return *std::max_element(t.begin(), t.end()); } },
            { "zovMedianBox", 4, 4, 0, medianOf },
            { "zovMedianCross", 3, 3, 0,
                [](Samples t) {
                    return medianOf({ t[1], t[3], t[4], t[5], t[7] });
                } },
        };
        Picture source(ZOV_RGB, 541, 9); // wider than one run of the window
        for (const auto &c : cases) {
            Picture result;
            QCOMPARE(findOperation(c.name)->call(&source, &result, nullptr, { c.number }), 0);
            const Samples actual = result.samples(), expected = filtered(source, c.size, c.rule);
            QVERIFY2(std::equal(actual.begin(), actual.end(), expected.begin(),
                         [&](int a, int b) { return std::abs(a - b) <= c.tolerance; }),
                c.name);
        }
    }

    // Bits, 16-bit samples and bottom-up rows each take ways of their own.
    void geometryIsTheSameInEveryStorage()
    {
        const std::pair<const char *, Numbers> cases[]
            = { { "zovRotate", { 90 } }, { "zovRotate", { -90 } }, { "zovRotate", { 180 } },
                  { "zovFlipHorizontal", {} }, { "zovFlipVertical", {} }, { "zovCrop", { 3, 2, 60, 7 } },
                  { "zovResizeCanvas", { 90, 11, 0, 0, 0, 2 } }, { "zovOffset", { 11, -3, 0, 0, 0, 2 } } };
        for (const auto &[name, numbers] : cases) {
            for (const auto &[type, bits] : { std::pair(ZOV_BINARY, 1), std::pair(ZOV_BGR, 16) }) {
                Picture stored(type, 75, 69, bits), plain;
                zovChangeColorDepth(&stored, &plain, ZOV_TO_RGB);
                zovFlipVertical(&stored, nullptr);
                stored.origin = ZOV_ORIGIN_BOTTOM;
                QCOMPARE(findOperation(name)->run(&stored, numbers) | findOperation(name)->run(&plain, numbers), 0);
                QCOMPARE(int(stored.bitsPerComponent), bits);
                QCOMPARE(sizeOf(stored), sizeOf(plain));
                for (int i = 0; i < plain.width * plain.height; ++i)
                    QVERIFY2(stored.colorAt(i % plain.width, i / plain.width)
                            == plain.colorAt(i % plain.width, i / plain.width),
                        name);
            }
        }
    }

    void aStoppedTurnChangesNothing()
    {
        Picture picture(ZOV_RGB, 200, 30);
        const Samples before = picture.state();
        QCOMPARE(zovRotate(&picture, nullptr, 90, nullptr, [](int, int, void *) { return 1; }), int(ZOV_ABORTED));
        QCOMPARE(picture.state(), before);
    }

    void deskewingLevelsTheLines()
    {
        for (double degrees : { -3.0, 2.0 }) {
            Picture page(ZOV_GREY, 900, 600);
            zovFillBitmap(&page, white);
            for (ZOV_RECT line = { 50, 40, 800, 2 }; line.y < 560; line.y += 20)
                zovFillRect(&page, nullptr, &line, black);
            QCOMPARE(zovRotateAngle(&page, nullptr, degrees, white), 0);
            QCOMPARE(zovDeskew(&page, nullptr, 0.6, white), 0);
            int longest = 0;
            for (int y = 0; y < page.height; ++y)
                longest = std::max<int>(longest,
                    std::count_if(
                        zovRow(&page, y), zovRow(&page, y) + page.width, [](int value) { return value < 160; }));
            QVERIFY2(longest > 600, qPrintable(QString::number(longest)));
        }
    }

    void aStraightenedFaxStaysBlackAndWhite()
    {
        Picture page(ZOV_BINARY, 900, 600);
        zovFillBitmap(&page, white);
        for (ZOV_RECT line = { 50, 40, 800, 4 }; line.y < 560; line.y += 20)
            zovFillRect(&page, nullptr, &line, black);
        QCOMPARE(zovRotateAngle(&page, nullptr, 2, white), 0);
        QCOMPARE(zovChangeColorDepth(&page, nullptr, ZOV_TO_BINARY), 0);
        QCOMPARE(zovDeskew(&page, nullptr, 0.4, white), 0);
        QCOMPARE(int(page.type), int(ZOV_BINARY));
        int longest = 0;
        for (int y = 0; y < page.height; ++y) {
            int ink = 0;
            for (int x = 0; x < page.width; ++x)
                ink += page.colorAt(x, y) >> 8 == 0;
            longest = std::max(longest, ink);
        }
        QVERIFY2(longest > 600, qPrintable(QString::number(longest)));
    }

    void smoothRotationKeepsDepthAndInks()
    {
        for (const auto &[type, bits] : { std::pair(ZOV_GREY, 16), std::pair(ZOV_BGR, 16), std::pair(ZOV_CMYK, 8) }) {
            Picture stored(type, 31, 22, bits);
            const Samples firstPixel = stored.samples().mid(0, stored.bytesPerPixel);
            for (int y = 0; y < stored.height; ++y) {
                for (int x = 0; x < stored.width; ++x)
                    std::copy(firstPixel.begin(), firstPixel.end(), zovRow(&stored, y) + x * firstPixel.size());
            }
            QCOMPARE(zovRotateAngle(&stored, nullptr, 100, white), 0);
            QCOMPARE(int(stored.type), int(type));
            QCOMPARE(int(stored.bitsPerComponent), bits);
            const int middle = stored.height / 2 * stored.width + stored.width / 2;
            QCOMPARE(stored.samples().mid(middle * firstPixel.size(), firstPixel.size()), firstPixel);
            QCOMPARE(stored.colorAt(0, 0), 0xFFFFFF00);
        }
    }

    void blendsLayersInEveryMode()
    {
        const std::pair<int, Samples> cases[] = {
            { ZOV_BLEND_MULTIPLY, { 31, 80, 88 } },
            { ZOV_BLEND_LIGHTEN, { 159, 143, 210 } },
            { ZOV_BLEND_DARKEN, { 40, 120, 98 } },
            { ZOV_BLEND_OVERLAY, { 52, 127, 195 } },
            { ZOV_BLEND_HARD_LIGHT, { 123, 139, 133 } },
            { ZOV_BLEND_DODGE, { 131, 227, 245 } },
            { ZOV_BLEND_BURN, { 8, 45, 116 } },
            { ZOV_BLEND_SCREEN, { 168, 183, 220 } },
            { ZOV_BLEND_SOFT_LIGHT, { 52, 128, 196 } },
            { ZOV_BLEND_DIFFERENCE, { 127, 48, 154 } },
            { ZOV_BLEND_ADD, { 191, 227, 245 } },
            { ZOV_BLEND_SUBTRACT, { 8, 24, 154 } },
            { ZOV_BLEND_NORMAL, { 160, 144, 98 } },
            { ZOV_BLEND_LINEAR_LIGHT, { 20, 131, 229 } },
            { ZOV_BLEND_VIVID_LIGHT, { 70, 139, 181 } },
            { ZOV_BLEND_PIN_LIGHT, { 159, 215, 174 } },
            { ZOV_BLEND_DIVIDE, { 50, 186, 245 } },
            { ZOV_BLEND_INVERSE_SCREEN, { 83, 163, 235 } },
            { ZOV_BLEND_INVERSE_SCREEN_CLIPPED, { 83, 163, 235 } },
        };
        const Picture layer(ZOV_BGR, 1, { 70, 150, 190 });
        for (const auto &[mode, result] : cases) {
            Picture base(ZOV_RGB, 1, { 40, 120, 210 });
            QCOMPARE(zovBlendLayer(&base, nullptr, &layer, 80, mode), 0);
            QVERIFY2(base.samples() == result, qPrintable(QString::number(mode)));
        }
    }

    void blendsOverlays()
    {
        Picture half(ZOV_RGBA, 2, { 9, 9, 9, 255, 200, 0, 100, 128 }),
            target(ZOV_BGRA, 2, { 0, 100, 0, 255, 1, 2, 3, 4 });
        QCOMPARE(zovBlendBitmap(&half, nullptr, &target, -1, 0, 255, true), 0);
        QCOMPARE(target.samples(), Samples({ 50, 49, 100, 255, 1, 2, 3, 4 }));

        // The whole overlay would reach the target, but this part of it doesn't.
        const ZOV_RECT firstPixel = { 0, 0, 1, 1 };
        QCOMPARE(zovBlendBitmap(&half, &firstPixel, &target, -1, 0, 255, false), 0);
        QCOMPARE(target.samples(), Samples({ 50, 49, 100, 255, 1, 2, 3, 4 }));

        // Half of each over nothing: the colours keep their strength.
        Picture clear(ZOV_RGBA, 1, { 0, 0, 0, 0 });
        const ZOV_RECT lastPixel = { 1, 0, 1, 1 };
        QCOMPARE(zovBlendBitmap(&half, &lastPixel, &clear, 0, 0, 255, true), 0);
        QCOMPARE(clear.samples(), Samples({ 200, 0, 100, 128 }));
    }

    void joinsPicturesWithoutLosingEither()
    {
        Picture mapped(ZOV_COLORS, 1, Samples{ 5 }), clear(ZOV_RGBA, 1, { 10, 20, 30, 40 }),
            pasted(ZOV_RGB, 1, { 1, 2, 3 }), first, second;
        mapped.colorMap->red[5] = mapped.colorMap->green[5] = mapped.colorMap->blue[5] = 255;
        QCOMPARE(zovPasteBeside(&mapped, &first, &pasted, 0), 0);
        QCOMPARE(first.colorAt(0, 0), 0x01020300u);
        QCOMPARE(first.colorAt(1, 0), 0xFFFFFF00u);
        QCOMPARE(zovPasteBeside(&clear, &second, &pasted, 3), 0);
        QCOMPARE(second.samples(), Samples({ 10, 20, 30, 40, 1, 2, 3, 255 }));
    }

    void worksOnColorsNotOnIndexes()
    {
        for (const char *name : { "zovGaussianBlur", "zovMosaic", "zovAutoLevels", "zovEqualize", "zovAutoContrast",
                 "zovAutoWhiteBalance" }) {
            for (int type : { ZOV_COLORS, ZOV_GREY }) {
                if (type == ZOV_GREY && name == QString("zovAutoContrast"))
                    continue; // stays with its 16 levels
                Picture indexed(type, 20, 20, 8, 16), plain;
                zovChangeColorDepth(&indexed, &plain, ZOV_TO_RGB);
                const Operation *operation = findOperation(name);
                QCOMPARE(operation->run(&indexed, operation->example) | operation->run(&plain, operation->example), 0);
                zovChangeColorDepth(&indexed, nullptr, ZOV_TO_RGB);
                QVERIFY2(indexed.samples() == plain.samples(), name);
            }
        }
    }

    void keepsFewGreyLevelsApart()
    {
        Picture picture(ZOV_GREY, 3, { 0, 3, 7 });
        picture.colorsUsed = 8;
        QCOMPARE(zovBrightness(&picture, nullptr, nullptr, 0), 0);
        QCOMPARE(picture.samples(), Samples({ 0, 3, 7 }));
        QCOMPARE(zovNegate(&picture, nullptr, nullptr), 0);
        QCOMPARE(picture.samples(), Samples({ 7, 4, 0 }));
        const uint8_t red[] = { 255, 0, 0 };
        QCOMPARE(zovReplaceColorExact(&picture, black, red), 0);
        QCOMPARE(picture.colorAt(0, 0), 0xFFFFFF00);
        QCOMPARE(picture.colorAt(2, 0), 0xFF000000);
    }

    // What hides below clear pixels gives no rim, neither from a blur nor from a slanted edge.
    void clearPixelsLendNoColor()
    {
        const Numbers none;
        const std::pair<const char *, Numbers> cases[] = { { "zovGaussianBlur", { 9 } }, { "zovStackBlur", { 6 } },
            { "zovBlur", { 100 } }, { "zovSharpen", { 60 } }, { "zovEnhanceFocus", none }, { "zovMosaic", { 7 } },
            { "zovSwirl", { 90 } }, { "zovMotionBlur", { 30, 9 } }, { "zovOilPainting", { 3 } },
            { "zovOilPainting2", { 3 } }, { "zovMedianBox", { 5 } }, { "zovResize", { 23, 19, 8 } } };
        const uint8_t grey[] = { 200, 200, 200, 255 };
        const ZOV_RECT middle = { 10, 10, 20, 20 };
        const auto check = [](const Picture &logo, const char *name) {
            for (int i = 0; i < logo.width * logo.height; ++i) {
                const uint8_t *pixel = zovRow(&logo, i / logo.width) + i % logo.width * 4;
                if (pixel[3] > 0 && std::abs(pixel[0] - 200) * pixel[3] > 2 * 255)
                    return QString("%1: %2 with alpha %3 at %4").arg(name).arg(pixel[0]).arg(pixel[3]).arg(i);
            }
            return QString();
        };
        for (const auto &[name, numbers] : cases) {
            Picture logo(ZOV_RGBA, 40, Samples(40 * 40 * 4, 0));
            zovFillRect(&logo, nullptr, &middle, grey);
            QCOMPARE(findOperation(name)->run(&logo, numbers), 0);
            QCOMPARE(check(logo, name), QString());
        }
        Picture logo(ZOV_RGBA, 40, Samples(40 * 40 * 4, 0));
        zovFillBitmap(&logo, grey);
        const uint8_t clearBlack[4] = {};
        QCOMPARE(zovRotateAngle(&logo, nullptr, 20, clearBlack), 0);
        QCOMPARE(check(logo, "zovRotateAngle"), QString());
    }

    void countsColors()
    {
        Picture picture(ZOV_ARGB, 3, { 1, 255, 0, 0, 2, 255, 0, 0, 3, 0, 0, 255 });
        QCOMPARE(zovCountColors(&picture), 2u);
        unsigned counts[4][256];
        zovComputeHistogram(&picture, counts);
        QCOMPARE(Samples({ int(counts[0][76]), int(counts[0][28]), int(counts[1][255]), int(counts[2][0]) }),
            Samples({ 2, 1, 2, 3 }));
        const Picture noise(ZOV_RGB, 50, 50);
        QCOMPARE(zovCountColors(&noise, 10), 11u);
    }
};

TEST_CLASS(OperationResultsTest)
#include "operationresults_test.moc"
