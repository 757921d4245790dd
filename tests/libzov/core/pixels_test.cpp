// Colour depth, resampling and colour profiles.
#include "tests/libzov/qtpictures.h"
#include "tests/support/testing.h"

#include <QColorSpace>

using namespace qtpictures;

// Checks changes of pixel type, resizing and ICC conversion on pictures made in memory. A test
// fills a bitmap from a QImage or raw bytes, runs a conversion, usually in place, and compares the
// result with an expected image, an exact value or a tolerance. Solid pictures show whether values
// are kept exactly, gradients show shifts and colour errors, and dithered results are blurred
// first so that their average shade is judged and not their dots. Threading is a switch of the
// whole library, so the test that turns it off turns it on again.
static QImage plain(int width, int height, QRgb color)
{
    QImage image(width, height, QImage::Format_RGBA8888);
    image.fill(QColor::fromRgba(color));
    return image;
}

// Shrinks both sides to a sixteenth, so a pixel of the result averages about 16 x 16 of the source
// and a dither pattern melts into its shade. The sides used here are multiples of 16; one below 8
// would round to zero and leave no image.
static QImage blurred(const QImage &image)
{
    return image.scaled(image.size() / 16, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

class PixelsTest : public QObject {
    Q_OBJECT

private slots:
    void channelOrders()
    {
        // The four channel values differ, so a swapped pair shows at once.
        const struct {
            int mode;
            QByteArray bytes;
        } cases[] = { { ZOV_TO_RGB, "\1\2\3" }, { ZOV_TO_BGR, "\3\2\1" }, { ZOV_TO_RGBA, "\1\2\3\4" },
            { ZOV_TO_ABGR, "\4\3\2\1" }, { ZOV_TO_BGRA, "\3\2\1\4" }, { ZOV_TO_ARGB, "\4\1\2\3" } };
        for (const auto &c : cases) {
            ZovScopedBitmap bitmap;
            // 67 is odd and no multiple of 4, 8 or 16, so a conversion working in blocks must also
            // get the remainder right. With a single row, no padding lies between the pixels
            // compared.
            fill(&bitmap, plain(67, 1, qRgba(1, 2, 3, 4)));
            QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, c.mode), ZOV_OK);
            QCOMPARE(
                QByteArray(reinterpret_cast<char *>(bitmap.data), 67 * bitmap.bytesPerPixel), c.bytes.repeated(67));
            QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_RGBA), ZOV_OK);
            // The three-byte modes have dropped the alpha, so the way back must fill in 255; the
            // four-byte ones must return the 4.
            QCOMPARE(imageOf(bitmap), plain(67, 1, qRgba(1, 2, 3, c.bytes.size() == 4 ? 4 : 255)));
        }
    }

    void ditheringKeepsTheShade()
    {
        for (const int dithering :
            { ZOV_DITHER_ORDERED, ZOV_DITHER_HALFTONE_45, ZOV_DITHER_HALFTONE_90, ZOV_DITHER_FLOYD_STEINBERG }) {
            for (const int shade : { 0, 60, 200, 255 }) {
                ZovScopedBitmap bitmap;
                const QImage image = plain(64, 64, qRgb(shade, shade, shade));
                fill(&bitmap, image);
                QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_BINARY, dithering), ZOV_OK);
                // For 0 and 255 the remainder is 0, so black and white must stay solid without a
                // single stray dot. The shades between may be off by 4 on average.
                QVERIFY(difference(blurred(imageOf(bitmap)), blurred(image)).mean <= (shade % 255 ? 4 : 0));
            }
        }
    }

    void palettesStayClose()
    {
        const QImage image = gradient(256, 192);
        for (const int dithering : { ZOV_DITHER_NONE, ZOV_DITHER_ORDERED, ZOV_DITHER_FLOYD_STEINBERG }) {
            ZovScopedBitmap bitmap;
            fill(&bitmap, image);
            QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_64_COLORS, dithering), ZOV_OK);
            // zovRow with the height as row number points just past the last row, which serves as
            // the end of the range.
            QVERIFY(*std::max_element(bitmap.data, zovRow(&bitmap, bitmap.height)) < 64);
            // Dithering spreads its error so that it averages out under the blur; plain matching
            // leaves flat bands, so it gets the wider limit.
            QVERIFY(difference(blurred(imageOf(bitmap)), blurred(image)).mean < (dithering ? 2 : 4));
        }
    }

    void aBlueSkyStaysBlue()
    {
        for (const int dithering : { ZOV_DITHER_NONE, ZOV_DITHER_ORDERED, ZOV_DITHER_FLOYD_STEINBERG }) {
            ZovScopedBitmap bitmap;
            // The gradient only supplies an image of the right size, as all its pixels are
            // overwritten. Red runs from 60 to 107, green from 110 to 157 and blue from 200 to
            // 231, so the four palette entries have to lie in this small range to stay under the
            // limit.
            QImage sky = gradient(64, 48);
            for (int y = 0; y < sky.height(); ++y) {
                for (int x = 0; x < sky.width(); ++x)
                    sky.setPixel(x, y, qRgb(60 + y, 110 + y, 200 + x / 2));
            }
            fill(&bitmap, sky);
            QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_4_COLORS, dithering), ZOV_OK);
            QVERIFY(difference(blurred(imageOf(bitmap)), blurred(sky)).mean < 8);
        }
    }

    void fewColorsAreKeptExactly()
    {
        ZovScopedBitmap bitmap;
        // Sixteen pixels have at most sixteen colours, so the palette can hold them all and
        // Floyd-Steinberg has no error to pass on.
        fill(&bitmap, gradient(4, 4));
        QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_16_COLORS, ZOV_DITHER_FLOYD_STEINBERG), ZOV_OK);
        QCOMPARE(imageOf(bitmap), gradient(4, 4));

        // The first pixel's colour becomes the transparent one. Halving the palette must not merge
        // it with an opaque colour: after the change to RGBA, byte 3 is the alpha of the first
        // pixel and byte 7 that of the second.
        bitmap.transparentIndex = bitmap.data[0];
        QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_8_COLORS), ZOV_OK);
        QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_RGBA), ZOV_OK);
        QCOMPARE(bitmap.data[3], 0);
        QCOMPARE(bitmap.data[7], 255);
    }

    void paletteOfGreysIsGrey()
    {
        for (const int dithering : { ZOV_DITHER_NONE, ZOV_DITHER_ORDERED, ZOV_DITHER_FLOYD_STEINBERG }) {
            ZovScopedBitmap bitmap;
            fill(&bitmap, gradient(256, 192));
            QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_256_GREYS), ZOV_OK);
            // Taken after the change to grey, so that the comparison below measures the palette
            // step alone. Sixteen even levels would lie 17 apart, which puts the average error of
            // nearest matching near 4.
            const QImage greys = imageOf(bitmap);
            QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_16_COLORS, dithering), ZOV_OK);
            QVERIFY(imageOf(bitmap).allGray());
            QVERIFY(difference(blurred(imageOf(bitmap)), blurred(greys)).mean < 6);
        }
    }

    void everyMethodKeepsAGradientInPlace()
    {
        // The loop relies on the method constants being consecutive; a method added outside these
        // two ends would go untested.
        for (int method = ZOV_RESIZE_TRIANGLE; method <= ZOV_RESIZE_LANCZOS2; ++method) {
            for (const int mode : { ZOV_TO_RGB, ZOV_TO_RGBA, ZOV_TO_256_GREYS }) {
                // The first size shrinks both sides, the second widens the picture while lowering
                // it. The expected gradient is drawn directly at the target size, so a result
                // shifted to one side shows as a difference.
                for (const QSize size : { QSize(97, 61), QSize(410, 77) }) {
                    ZovScopedBitmap bitmap, expected;
                    fill(&bitmap, gradient(301, 203, true));
                    fill(&expected, gradient(size.width(), size.height(), true));
                    zovChangeColorDepth(&bitmap, nullptr, mode);
                    zovChangeColorDepth(&expected, nullptr, mode);
                    QCOMPARE(zovResize(&bitmap, nullptr, size.width(), size.height(), method), ZOV_OK);
                    QVERIFY(difference(imageOf(bitmap), imageOf(expected)).largest <= 4);
                }
            }
            // A solid picture must survive unchanged even at extreme ratios, which holds only if
            // the weights for a target pixel add up to one, at the borders too.
            for (const QSize size : { QSize(1, 1), QSize(2, 900), QSize(9, 1) }) {
                ZovScopedBitmap bitmap;
                fill(&bitmap, plain(3, 50, qRgba(255, 0, 77, 200)));
                QCOMPARE(zovResize(&bitmap, nullptr, size.width(), size.height(), method), ZOV_OK);
                QCOMPARE(imageOf(bitmap), plain(size.width(), size.height(), qRgba(255, 0, 77, 200)));
            }
        }
    }

    void averagingWeighsByCoverageAndAlpha()
    {
        ZovScopedBitmap grey, color;
        zovAllocateBitmap(&grey, ZOV_GREY, 1, 3, 1);
        // The first byte is zero, so the length has to be given. Each target pixel covers one and
        // a half source pixels: (0 + 90 / 2) / 1.5 = 30 and (90 / 2 + 240) / 1.5 = 190.
        memcpy(grey.data, "\x00\x5A\xF0", 3);
        QCOMPARE(zovResize(&grey, nullptr, 2, 1, ZOV_RESIZE_TRIANGLE), ZOV_OK);
        QCOMPARE(grey.data[0], 30);
        QCOMPARE(grey.data[1], 190);
        QCOMPARE(zovResize(&grey, nullptr, 0, 1, ZOV_RESIZE_TRIANGLE), ZOV_BAD_ARGUMENT);
        // A refused size must leave the bitmap as it was.
        QCOMPARE(grey.width, 2);

        QImage image = plain(2, 1, qRgba(255, 0, 0, 0));
        image.setPixel(1, 0, qRgba(0, 0, 255, 200));
        fill(&color, image);
        QCOMPARE(zovResize(&color, nullptr, 1, 1, ZOV_RESIZE_TRIANGLE), ZOV_OK);
        // The alphas 0 and 200 average to 100. Colours count by their alpha, so the invisible red
        // adds nothing and the blue stays at 255.
        QCOMPARE(imageOf(color).pixel(0, 0), qRgba(0, 0, 255, 100));
    }

    void threadsChangeNoPixel()
    {
        ZovScopedBitmap bitmap, together, alone;
        fill(&bitmap, gradient(1500, 1000, true));
        QCOMPARE(zovResize(&bitmap, &together, 701, 467, ZOV_RESIZE_LANCZOS), ZOV_OK);
        zovSetParallel(false);
        QCOMPARE(zovResize(&bitmap, &alone, 701, 467, ZOV_RESIZE_LANCZOS), ZOV_OK);
        // Switched back before the comparison, because a failing QCOMPARE leaves the function at
        // once.
        zovSetParallel(true);
        QCOMPARE(imageOf(together), imageOf(alone));
        QCOMPARE(zovResizeWithCallback(
                     &bitmap, nullptr, 700, 400, [](int, int, void *) { return 1; }, nullptr),
            ZOV_ABORTED);
        // The resize was to happen in place, so an abort must leave the old pixels and size
        // standing.
        QCOMPARE(bitmap.width, 1500);
    }

    void profilesConvertColorsAndKeepAlpha()
    {
        QTemporaryDir folder;
        const QString linear = folder.filePath("linear.icc");
        QVERIFY(testing::writeFile(linear, QColorSpace(QColorSpace::SRgbLinear).iccProfile()));
        ZovScopedBitmap bitmap;
        fill(&bitmap, plain(2, 2, qRgba(128, 128, 128, 9)));
        // A grey target profile does not fit a colour bitmap. The failed call must not leave a
        // profile behind either.
        QVERIFY(zovConvertIcc(&bitmap, nullptr, "*Gray22", 0, 0, 1) != ZOV_OK);
        QVERIFY(!bitmap.metadata);

        QCOMPARE(zovConvertIcc(&bitmap, QFile::encodeName(linear), nullptr, 0, 0, 1), ZOV_OK);
        // 128 / 255 is 0.502 in linear light, which the sRGB curve turns into 0.737, or 188.
        QVERIFY(std::abs(bitmap.data[0] - 188) <= 1);
        QCOMPARE(bitmap.data[3], 9);
        // Now the embedded profile says that there is nothing left to do.
        QCOMPARE(zovConvertIcc(&bitmap, QFile::encodeName(linear), nullptr, 0, 0, 1), ZOV_OK);
        // A second conversion from linear would have lifted 188 to about 223.
        QVERIFY(std::abs(bitmap.data[0] - 188) <= 1);

        ZovScopedBitmap mapped, grey;
        fill(&mapped, plain(2, 2, qRgb(128, 128, 128)));
        QCOMPARE(zovChangeColorDepth(&mapped, &grey, ZOV_TO_256_GREYS), ZOV_OK);
        QCOMPARE(zovChangeColorDepth(&mapped, nullptr, ZOV_TO_256_COLORS), ZOV_OK);
        QCOMPARE(zovConvertIcc(&mapped, QFile::encodeName(linear), nullptr, 0, 0, 1), ZOV_OK);
        // With a palette the colours are in the map, so the value is looked up through the pixel's
        // index.
        QVERIFY(std::abs(mapped.colorMap->green[mapped.data[0]] - 188) <= 1);
        QCOMPARE(zovConvertIcc(&grey, "*Gray22", nullptr, 0, 0, 1), ZOV_OK);
        // Grey 128 at gamma 2.2 is 0.2195 in linear light, and the sRGB curve makes 129 of it. The
        // next call goes the opposite way, back to 128.
        QVERIFY(std::abs(grey.data[0] - 129) <= 1);
        QCOMPARE(zovConvertIcc(&grey, nullptr, "*Gray22", 0, 0, 1), ZOV_OK);
        QVERIFY(std::abs(grey.data[0] - 128) <= 1);
    }

    void tonesSurviveGreyAndColour()
    {
        // Gives the value a viewer would see, using the embedded profile. It works on a clone so
        // that the bitmap under test keeps its own pixels and profile; a failure gives -1, far
        // from the 188 expected.
        const auto shown = [](const ZOV_BITMAP &bitmap) {
            ZovScopedBitmap copy;
            return zovCloneBitmap(&bitmap, &copy, nullptr) || zovConvertIcc(&copy, nullptr, nullptr, 0, 0, 1)
                ? -1
                : int(copy.data[0]);
        };
        const QByteArray linear = QColorSpace(QColorSpace::SRgbLinear).iccProfile();
        ZovScopedBitmap bitmap;
        fill(&bitmap, plain(2, 2, qRgb(128, 128, 128)));
        zovAppendMetadataBlock(&bitmap.metadata, ZOV_BLOCK_ICC, linear.data(), linear.size());
        QVERIFY(std::abs(shown(bitmap) - 188) <= 1);
        // The steps build on each other: the second starts from the grey bitmap, so the tone must
        // survive the way to grey and back to colour.
        for (const int mode : { ZOV_TO_256_GREYS, ZOV_TO_RGBA }) {
            QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, mode), ZOV_OK);
            QVERIFY(std::abs(shown(bitmap) - 188) <= 1);
        }
    }
};

TEST_CLASS(PixelsTest)
#include "pixels_test.moc"
