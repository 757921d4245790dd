#include "tests/libzov/qtpictures.h"
#include "tests/support/testing.h"

using namespace qtpictures;

static QByteArray blockOf(const ZOV_BITMAP &bitmap, int type)
{
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(bitmap.metadata, type);
    return block ? QByteArray(reinterpret_cast<const char *>(block->data), block->size) : QByteArray();
}

class PngTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { zovInit(0, ""); }
    void cleanupTestCase() { zovExit(); }
    void init() { zovSetDefaultSaveParams(&params); }

    // Large enough to be decoded in bands.
    void everyFilterIsReadByOthersAndByUs()
    {
        const QImage image = gradient(1201, 803, true);
        ZovScopedBitmap bitmap, back;
        fill(&bitmap, image);
        params.pngLevel = 1;
        for (params.pngFilter = 0; params.pngFilter <= 5; ++params.pngFilter) {
            params.progressive = params.pngFilter == 0;
            QCOMPARE(saveAndLoad(bitmap, &back), ZOV_OK);
            QCOMPARE(imageOf(back), image);
            QCOMPARE(QImage(path).convertToFormat(image.format()), image);
        }
    }

    void metadataFollowTheKeepOptions()
    {
        const QByteArray exif("Exif\0\0II*\0\x08\0\0\0\0\0\0\0\0\0", 20), xmp = "<x:xmpmeta>\xC3\xA9</x:xmpmeta>";
        const QByteArray pairs("\2\0\0\0\0nameless\0Author\0Ann\0", 25);
        ZovScopedBitmap bitmap, back;
        fill(&bitmap, gradient(5, 3));
        QCOMPARE(zovConvertIcc(&bitmap, nullptr, nullptr, 0, 0, 1), ZOV_OK);
        zovAppendMetadataBlock(&bitmap.metadata, ZOV_BLOCK_EXIF, exif, exif.size());
        zovAppendMetadataBlock(&bitmap.metadata, ZOV_BLOCK_XMP, xmp, xmp.size());
        zovAppendMetadataBlock(&bitmap.metadata, ZOV_BLOCK_TEXT_PAIRS, pairs, pairs.size());
        bitmap.comment = zovStrDup("At the lake");
        bitmap.xDpi = bitmap.yDpi = 300;

        params.flags = ZOV_SAVE_KEEP_ICC;
        QCOMPARE(saveAndLoad(bitmap, &back), ZOV_OK);
        QCOMPARE(blockOf(back, ZOV_BLOCK_EXIF), exif);
        QCOMPARE(blockOf(back, ZOV_BLOCK_XMP), xmp);
        QVERIFY(!blockOf(back, ZOV_BLOCK_ICC).isEmpty());
        QCOMPARE(blockOf(back, ZOV_BLOCK_ICC), blockOf(bitmap, ZOV_BLOCK_ICC));
        QCOMPARE(blockOf(back, ZOV_BLOCK_TEXT_PAIRS), QByteArray("\1\0\0\0Author\0Ann\0", 15));
        QCOMPARE(back.comment, "At the lake");
        QCOMPARE(back.xDpi, 300);
        QCOMPARE(QImage(path).dotsPerMeterX(), 11811);
        QCOMPARE(testing::readFile(path).count("eXIf"), 1);

        params.flags = params.keepExif = params.keepXmp = 0;
        QCOMPARE(saveAndLoad(bitmap, &back), ZOV_OK);
        QVERIFY(!back.metadata);
    }

    void colorProfileOnGreyIsLeftOut()
    {
        ZovScopedBitmap color, grey, back;
        fill(&color, gradient(5, 3));
        zovConvertIcc(&color, nullptr, nullptr, 0, 0, 1);
        zovChangeColorDepth(&color, &grey, ZOV_TO_256_GREYS);
        zovCopyBitmapProperties(&grey, &color);
        params.flags = ZOV_SAVE_KEEP_ICC;
        QCOMPARE(saveAndLoad(grey, &back), ZOV_OK);
        QVERIFY(!back.metadata);
    }

    void transparentIndexSurvives()
    {
        for (const int mode : { ZOV_TO_BINARY, ZOV_TO_16_GREYS, ZOV_TO_8_COLORS, ZOV_TO_256_COLORS }) {
            ZovScopedBitmap bitmap, back;
            fill(&bitmap, gradient(33, 17));
            zovChangeColorDepth(&bitmap, nullptr, mode);
            bitmap.transparentIndex = 1;
            QCOMPARE(saveAndLoad(bitmap, &back), ZOV_OK);
            QVERIFY(back.transparentIndex >= 0);
            QCOMPARE(imageOf(back), imageOf(bitmap));
        }
    }

    void animationGivesWholeFramesAndKeepsThoseBeforeDamage()
    {
        const QString source = testing::dataPath("read/png/animation.apng");
        const QByteArray bytes = testing::readFile(source);
        for (const int expected : { 4, 3 }) {
            QVERIFY(testing::writeFile(path, expected == 4 ? bytes : bytes.left(bytes.lastIndexOf("fdAT") + 12)));
            ZOV_FRAME *frames;
            int count;
            QCOMPARE(zovLoadAnimationPng(QFile::encodeName(path), &frames, &count), ZOV_OK);
            QCOMPARE(count, expected);
            for (int i = 0; i < count; ++i) {
                QCOMPARE(
                    difference(imageOf(frames[i].bitmap), QImage(QString("%1.%2.png").arg(source).arg(i))).largest, 0);
                QCOMPARE(frames[i].delay, 50 * (i + 1));
                zovFreeBitmap(&frames[i].bitmap);
            }
            free(frames);
        }
    }

private:
    int saveAndLoad(const ZOV_BITMAP &bitmap, ZOV_BITMAP *back) const
    {
        const int status = zovSaveBitmap(QFile::encodeName(path), &bitmap, &params);
        return status ? status : load(path, back);
    }

    QTemporaryDir folder;
    const QString path = folder.filePath("picture.png");
    ZOV_SAVE_PARAMS params;
};

TEST_CLASS(PngTest)
#include "png_test.moc"
