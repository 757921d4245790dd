#include "libzov/core/zovcodec.h"
#include "libzov/formats/tiff/ccitt.h"
#include "tests/libzov/judges.h"

class TiffTest : public JudgedTest {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        makePicture("small.ppm", 203, 151);
        run("convert small.ppm rgb.tif; convert small.ppm -colorspace gray grey.tif; "
            "convert small.ppm -colors 200 -depth 8 -type palette palette.tif; convert small.ppm -colors 4 -depth 8 -type palette four.tif; "
            "convert small.ppm \\( grey.tif -flop \\) -alpha off -compose copy-opacity -composite alpha.tif; "
            "convert small.ppm -monochrome -background white -extent 5611x160 -type bilevel -depth 1 binary.tif");
    }

    void readsWhatOthersWrite()
    {
        const struct {
            const char *command;
            int tolerance;
        } cases[] = {
            { "tiffcp -c lzw:2 -B rgb.tif", 0 },
            { "tiffcp -c lzw -f lsb2msb -r 1000 palette.tif", 0 },
            { "tiffcp -c zip:2 -t -w 48 -l 32 -p separate alpha.tif", 0 },
            { "tiffcp -c packbits -8 four.tif", 0 },
            { "tiffcp -c g3:1d:fill binary.tif", 0 },
            { "tiffcp -c g3:2d -f lsb2msb binary.tif", 0 },
            { "tiffcp -c g4 -t -w 512 -l 64 binary.tif", 0 },
            { "tiffcp -c jpeg -r 16 rgb.tif", 0 },
            { "tiffcp -c jpeg:r -t -w 256 -l 256 rgb.tif", 0 },
            { "convert alpha.tif -depth 16 -define tiff:endian=msb -compress lzw", 0 },
            { "convert grey.tif -depth 12", 1 },
            { "convert rgb.tif -depth 32 -define quantum:format=floating-point -define tiff:predictor=3 -compress zip",
                1 },
            { "convert rgb.tif -depth 16 -define quantum:format=floating-point -compress zip", 1 },
            { "convert rgb.tif -sample 1200x900 -depth 16 -compress lzw", 1 },
        };
        for (const auto &c : cases) {
            run(QString(c.command) + " a.tif");
            ZovScopedBitmap bitmap;
            QVERIFY2(load("a.tif", &bitmap) == 0, c.command);
            QVERIFY2(distance(rgbaOf(&bitmap), judgedRgba("a.tif")) <= c.tolerance, c.command);
        }
    }

    void alphaStaysBesideInksAndLab()
    {
        for (const char *options : { "-colorspace CMYK", "-colorspace Lab", "-colorspace CMYK -interlace plane" }) {
            run(QString(
                "convert alpha.tif %1 -compress lzw inks.tif; convert alpha.tif -alpha extract -depth 8 gray:a.raw")
                    .arg(options));
            ZovScopedBitmap bitmap;
            QVERIFY2(load("inks.tif", &bitmap) == 0 && bitmap.type == ZOV_RGBA, options);
            const QByteArray rgba = rgbaOf(&bitmap), expected = testing::readFile("a.raw");
            QCOMPARE(rgba.size(), 4 * expected.size());
            for (int i = 0; i < expected.size(); i += 97)
                QVERIFY2(std::abs(uint8_t(rgba[4 * i + 3]) - uint8_t(expected[i])) <= 1, options);
        }
    }

    void othersReadWhatWeWrite()
    {
        const int jpeg = 5;
        for (const char *source : { "rgb.tif", "grey.tif", "palette.tif", "four.tif", "alpha.tif", "binary.tif" }) {
            ZovScopedBitmap bitmap;
            QCOMPARE(load(source, &bitmap), 0);
            constexpr int options = 16;
            QStringList files;
            for (int option = 0; option < options; option++) {
                ZOV_SAVE_PARAMS params;
                zovSetDefaultSaveParams(&params);
                params.compression = int16_t(option / 2);
                params.tiffOneStrip = option % 2;
                files += QString("%1-%2").arg(option).arg(source);
                QCOMPARE(zovSaveBitmap(qPrintable(files.last()), &bitmap, &params), 0);
            }
            const QByteArray original = rgbaOf(&bitmap), allJudged = judgedRgba(files.join(' '));
            for (int option = 0; option < options; option++) {
                const QByteArray name = files[option].toUtf8();
                const QByteArray judged = allJudged.mid(option * original.size(), original.size());
                ZovScopedBitmap again;
                QCOMPARE(load(name, &again), 0);
                QVERIFY2(rgbaOf(&again) == judged, name);
                // Noise in the blue channel does not survive JPEG's halved colour.
                const bool lossy = option / 2 == jpeg && (bitmap.type == ZOV_RGB || bitmap.type == ZOV_GREY);
                QVERIFY2(lossy ? distance(judged, original) <= (bitmap.type == ZOV_GREY ? 2 : 220) : judged == original,
                    name);
            }
        }
    }

    void keepsMetadata()
    {
        makeTaggedPhoto("a.jpg");
        ZovScopedBitmap photo, tiff;
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        QCOMPARE(load("a.jpg", &photo, ZOV_LOAD_METADATA | ZOV_LOAD_COMMENT), 0);
        QCOMPARE(zovSaveBitmap("a.tif", &photo, &params), 0);
        QCOMPARE(load("a.tif", &tiff, ZOV_LOAD_METADATA | ZOV_LOAD_COMMENT), 0);
        QCOMPARE(zovSaveBitmap("b.jpg", &tiff, &params), 0);
        const QString names = "-Make -Orientation -FNumber -GPSAltitude -ExifImageWidth -Keywords -Title -Warning";
        QCOMPARE(tags("a.tif", names), tags("a.jpg", names));
        QCOMPARE(tags("b.jpg", names), tags("a.jpg", names));
        QCOMPARE(tiff.comment, "Hello");
        run("tiffinfo -D a.tif");
    }

    void writesPages()
    {
        const char *const sources[] = { "binary.tif", "rgb.tif", "four.tif" };
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        params.compression = 2;
        void *handle;
        QCOMPARE(zovMultiPageBegin(&handle, "pages.tif", 3, &params), 0);
        for (const char *source : sources) {
            ZovScopedBitmap page;
            QCOMPARE(load(source, &page), 0);
            QCOMPARE(zovMultiPageAddBitmap(handle, &page), 0);
        }
        QCOMPARE(zovMultiPageEnd(handle), 0);
        for (int i = 0; i < 3; i++) {
            ZovScopedBitmap page;
            ZOV_FILEINFO info;
            QCOMPARE(load("pages.tif", &page, 0, &info, i), 0);
            QCOMPARE(info.imageCount, 3);
            QVERIFY(rgbaOf(&page) == judgedRgba(sources[i]));
            QVERIFY(rgbaOf(&page) == judgedRgba(QString("pages.tif[%1]").arg(i)));
            zovFreeFileInformation(&info);
        }
    }

    void cutFileIsNotCalledWhole()
    {
        for (const char *source : { "rgb.tif", "binary.tif" }) {
            ZovScopedBitmap bitmap;
            QCOMPARE(load(source, &bitmap), 0);
            ZOV_SAVE_PARAMS params;
            zovSetDefaultSaveParams(&params);
            for (params.compression = 0; params.compression <= 7; params.compression++) {
                QCOMPARE(zovSaveBitmap("a.tif", &bitmap, &params), 0);
                testing::writeFile("a.tif", testing::readFile("a.tif").chopped(9));
                ZovScopedBitmap refused, partial;
                QCOMPARE(load("a.tif", &refused), ZOV_READ_ERROR);
                QCOMPARE(load("a.tif", &partial, ZOV_LOAD_ACCEPT_DAMAGED), 0);
            }
        }
    }
};

TEST_CLASS(TiffTest)
#include "tiff_test.moc"
