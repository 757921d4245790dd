#include "tests/libzov/judges.h"

class JpegCodingTest : public JudgedTest {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        makePicture("small.ppm", 203, 151);
        makePicture("large.ppm", 2001, 1203);
    }

    // The large ones are decoded in bands, whose seams must not show.
    void decodesLikeLibjpeg()
    {
        for (const char *source : { "small.ppm", "large.ppm" }) {
            for (const char *options : { "", "-sample 2x1", "-sample 1x2", "-sample 1x1 -restart 1", "-restart 35B",
                     "-grayscale -sample 2x2 -restart 3", "-sample 4x2", "-grayscale", "-progressive", "-rgb",
                     "-arithmetic" }) {
                run(QString("cjpeg %1 %2 > a.jpg; djpeg a.jpg > a.pnm").arg(options, source));
                ZovScopedBitmap bitmap;
                QCOMPARE(load("a.jpg", &bitmap), 0);
                QVERIFY2(rgbaOf(&bitmap) == rgbaByQt("a.pnm"), options);
            }
        }
    }

    void reducesByTheDecodersOwnScale()
    {
        for (const char *options : { "", "-restart 1" }) {
            run(QString("cjpeg %1 large.ppm > a.jpg").arg(options));
            for (int divisor : { 2, 4, 8 }) {
                ZOV_LOAD_PARAMS params;
                zovSetDefaultLoadParams(&params);
                params.flags = ZOV_LOAD_REDUCED;
                params.scaleMethod = ZOV_SCALE_QUICK;
                params.requestedWidth = params.requestedHeight = 1900 / divisor;
                ZovScopedBitmap bitmap;
                QCOMPARE(zovLoadBitmap("a.jpg", &bitmap, &params), 0);
                run(QString("djpeg -scale 1/%1 a.jpg > a.pnm").arg(divisor));
                QCOMPARE(distance(rgbaOf(&bitmap), rgbaByQt("a.pnm")), 0);
            }
        }
    }

    void cutFileIsNotCalledWhole()
    {
        for (const char *command :
            { "cjpeg small.ppm", "cjpeg large.ppm", "cjpeg -restart 1 large.ppm", "cjpeg -progressive small.ppm" }) {
            const QByteArray whole = run(command);
            ZovScopedBitmap refused, partial, complete;
            testing::writeFile("a.jpg", whole.left(whole.size() * 9 / 10));
            QCOMPARE(load("a.jpg", &refused), ZOV_READ_ERROR);
            QCOMPARE(load("a.jpg", &partial, ZOV_LOAD_ACCEPT_DAMAGED), 0);
            testing::writeFile("a.jpg", whole.chopped(2));
            QCOMPARE(load("a.jpg", &complete), 0);
        }
    }

    void describesTheFile()
    {
        run("cjpeg -quality 83 -progressive -sample 2x1 small.ppm > a.jpg");
        ZOV_FILEINFO info;
        QCOMPARE(zovGetFileInformation("a.jpg", -1, ZOV_LOAD_ESTIMATE_QUALITY, &info), 0);
        QCOMPARE(info.formatName, "JPEG TrueColor (v1.1)");
        QCOMPARE(info.jpegQuality, 83);
        QCOMPARE(info.jpegSubsampling, 1);
        QVERIFY(info.jpegFlags & ZOV_JPEG_PROGRESSIVE);
        zovFreeFileInformation(&info);
    }

    void thumbnailServesReducedLoadsItFills()
    {
        makeTaggedPhoto("a.jpg");
        const struct {
            int box;
            bool fromThumbnail;
        } cases[] = { { 40, true }, { 60, false } };
        for (const auto &c : cases) {
            ZOV_LOAD_PARAMS params;
            zovSetDefaultLoadParams(&params);
            params.flags = ZOV_LOAD_REDUCED | ZOV_LOAD_THUMBNAIL_MUST_FILL_BOX;
            params.useEmbeddedThumb = 1;
            params.requestedWidth = params.requestedHeight = c.box;
            ZovScopedBitmap bitmap;
            ZOV_FILEINFO info;
            QCOMPARE(zovLoadBitmap("a.jpg", &bitmap, &params, &info), 0);
            QCOMPARE(bitmap.width, c.box);
            QCOMPARE(info.width, 100);
            QCOMPARE(bool(info.flags & ZOV_INFO_FROM_THUMBNAIL), c.fromThumbnail);
            zovFreeFileInformation(&info);
        }
    }

    void savesPixelsAndMetadata()
    {
        makeTaggedPhoto("a.jpg");
        ZovScopedBitmap bitmap, again;
        QCOMPARE(load("a.jpg", &bitmap, ZOV_LOAD_METADATA | ZOV_LOAD_COMMENT), 0);
        QByteArray profile(70000, 'p');
        profile[69999] = 'q';
        zovSetMetadataBlock(&bitmap.metadata, ZOV_BLOCK_ICC, profile.data(), profile.size());
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        params.jpegSubsampling = 2;
        QCOMPARE(zovSaveBitmap("b.jpg", &bitmap, &params), 0);
        QVERIFY(distance(judgedRgba("b.jpg"), rgbaOf(&bitmap)) <= 4);
        QCOMPARE(tags("b.jpg", "-ISO -Keywords -Title -Comment -ProfileCMMType"), "400|one, two|Old|Hello|-");

        params.flags = ZOV_SAVE_KEEP_ICC;
        params.keepXmp = 0;
        free(bitmap.comment);
        bitmap.comment = strdup(QByteArray(70000, 'c'));
        QCOMPARE(zovSaveBitmap("b.jpg", &bitmap, &params), 0);
        QCOMPARE(load("b.jpg", &again, ZOV_LOAD_METADATA | ZOV_LOAD_COMMENT), 0);
        const ZOV_METADATA_BLOCK *block = zovFindIccBlock(again.metadata);
        QVERIFY(block && QByteArray(reinterpret_cast<char *>(block->data), block->size) == profile);
        QVERIFY(!again.comment && !zovHasMetadataBlock(again.metadata, ZOV_BLOCK_XMP));
    }

    // Adobe's segment says that this picture has plain red, green and blue.
    void readsTextsAndColoursFromManySegments()
    {
        const QByteArray adobe = QByteArray::fromHex("ffee000e41646f626500640000000000");
        const QByteArray empty = QByteArray::fromHex("ffe60002").repeated(200000);
        const int sizeOfJfif = 18;
        const QByteArray comment = QByteArray::fromHex("fffe000441") + 'B';
        testing::writeFile("a.jpg", run("cjpeg small.ppm").replace(2, sizeOfJfif, comment + empty + adobe));
        QElapsedTimer timer;
        timer.start();
        ZovScopedBitmap bitmap;
        QCOMPARE(load("a.jpg", &bitmap, ZOV_LOAD_METADATA | ZOV_LOAD_COMMENT), 0);
        QVERIFY(timer.elapsed() < 10000);
        QCOMPARE(bitmap.comment, "AB");
        QVERIFY(zovHasMetadataBlock(bitmap.metadata, ZOV_BLOCK_ADOBE));
        QCOMPARE(distance(rgbaOf(&bitmap), rgbaByQt("a.jpg")), 0);
    }

    void passesSegmentsWithoutASize()
    {
        const QByteArray photo = run("cjpeg small.ppm");
        for (const char *segment : { "ffe10000", "fffe0001" }) {
            testing::writeFile("a.jpg", QByteArray(photo).insert(2, QByteArray::fromHex(segment)));
            ZOV_FILEINFO info;
            QCOMPARE(zovGetFileInformation("a.jpg", -1, ZOV_LOAD_ACCOUNT | ZOV_LOAD_METADATA, &info), 0);
            QVERIFY(info.width == 203 && (info.holds & ZOV_HOLDS_NO_MORE));
            zovFreeFileInformation(&info);
        }
    }

    void findsThePictureBehindResources()
    {
        testing::writeFile("mac.jpg", "8BIM" + QByteArray(300, 0) + run("cjpeg small.ppm"));
        ZovScopedBitmap bitmap;
        QCOMPARE(load("mac.jpg", &bitmap), 0);
        QCOMPARE(bitmap.width, 203);
    }

    void savesInksAsOthersReadThem()
    {
        ZovScopedBitmap red;
        QVERIFY(zovAllocateBitmap(&red, ZOV_CMYK, 4, 1, 1));
        red.data[1] = red.data[2] = 255;
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        for (const char *name : { "inks.jpg", "inks.tif" }) {
            QCOMPARE(zovSaveBitmap(name, &red, &params), 0);
            QVERIFY2(distance(judgedRgba(name), QByteArray::fromHex("ff0000ff")) <= 2, name);
        }
    }

    void codesInMemory()
    {
        const QByteArray pixels(4 * 9 * 7, 100);
        QByteArray coded(2000, 0), decoded(3 * 9 * 7, 0);
        int length = 100;
        QCOMPARE(zovJpegEncodeToMemory(pixels.data(), 9, 7, 36, 4, coded.data(), &length, 90), ZOV_CODEC_FAILED);
        length = coded.size();
        QCOMPARE(zovJpegEncodeToMemory(pixels.data(), 9, 7, 36, 4, coded.data(), &length, 90), 1);
        QCOMPARE(zovJpegDecodeFromMemory(coded.data(), length, decoded.data(), 8, 7, 27, 3), ZOV_CORRUPT);
        QCOMPARE(zovJpegDecodeFromMemory(coded.data(), length, decoded.data(), 9, 7, 27, 3), 0);
        QCOMPARE(decoded, QByteArray(decoded.size(), 100));
    }
};

TEST_CLASS(JpegCodingTest)
#include "jpegcoding_test.moc"
