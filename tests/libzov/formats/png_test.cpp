/*
 * Saves bitmaps as PNG, loads them again and compares pixels, metadata and bytes, with Qt as the
 * second reader. Most tests go through saveAndLoad, which uses one file in a temporary folder and
 * the save parameters that the class holds. These are set to their defaults before each test, so a
 * test may change them freely. For contents that the writer itself doesn't produce, chunks are
 * built by hand and inserted into a finished file.
 */
#include "tests/libzov/qtpictures.h"
#include "tests/support/animations.h"
#include "tests/support/testing.h"

#include <QtEndian>

#include <zlib.h>

using namespace qtpictures;

// Gives a copy of the block's bytes. A missing block yields an empty array, so it can't be told
// from a block without data.
static QByteArray blockOf(const ZOV_BITMAP &bitmap, int type)
{
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(bitmap.metadata, type);
    return block ? QByteArray(reinterpret_cast<const char *>(block->data), block->size) : QByteArray();
}

static QByteArray chunkOf(const QByteArray &name, const QByteArray &data)
{
    const auto number = [](quint32 value) {
        uchar bytes[4];
        qToBigEndian(value, bytes);
        return QByteArray(reinterpret_cast<char *>(bytes), 4);
    };
    // The length counts the data alone, but the checksum covers the name too. For gAMA with its 4
    // bytes, the length is 4, the checksum runs over 8 bytes, and the chunk has 16 in all.
    const QByteArray body = name + data;
    return number(quint32(data.size())) + body
        + number(quint32(crc32(0, reinterpret_cast<const Bytef *>(body.constData()), uInt(body.size()))));
}

class PngTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { zovInit(0, ""); }
    void cleanupTestCase() { zovExit(); }
    // Qt Test calls this before each test function, so flags or filters set by one don't reach the
    // next.
    void init() { zovSetDefaultSaveParams(&params); }

    // Large enough to be decoded in bands.
    void everyFilterIsReadByOthersAndByUs()
    {
        const QImage image = gradient(1201, 803, true);
        ZovScopedBitmap bitmap, back;
        fill(&bitmap, image);
        params.pngLevel = 1;
        // The parameter itself is the counter, so each save uses the next filter. The first round
        // also covers the progressive form.
        for (params.pngFilter = 0; params.pngFilter <= 5; ++params.pngFilter) {
            params.progressive = params.pngFilter == 0;
            QCOMPARE(saveAndLoad(bitmap, &back), ZOV_OK);
            QCOMPARE(imageOf(back), image);
            // Qt may choose another pixel format for the file, so its picture is converted before
            // the comparison.
            QCOMPARE(QImage(path).convertToFormat(image.format()), image);
        }
    }

    // Who finds doubles by their bytes may have saved one on another computer.
    void theFileDoesNotDependOnTheThreads()
    {
        ZovScopedBitmap bitmap, back;
        fill(&bitmap, gradient(1201, 803, true));
        QCOMPARE(saveAndLoad(bitmap, &back), ZOV_OK);
        const QByteArray byMany = testing::readFile(path);
        zovSetParallel(false);
        const int status = saveAndLoad(bitmap, &back);
        zovSetParallel(true);
        // The status is checked only now, because a failed check leaves the function and would
        // leave the later tests without threads.
        QCOMPARE(status, ZOV_OK);
        QVERIFY(testing::readFile(path) == byMany);
    }

    void metadataFollowTheKeepOptions()
    {
        // The length is given because the block contains zeros, at which a plain literal would
        // end.
        const QByteArray exif("Exif\0\0II*\0\x08\0\0\0\0\0\0\0\0\0", 20), xmp = "<x:xmpmeta>\xC3\xA9</x:xmpmeta>";
        // A count of 2, then names and values that each end with a zero. The first pair has an
        // empty name, which PNG doesn't allow for a text, so the expected block has a count of 1
        // and 4 + 7 + 4 = 15 bytes.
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
        // PNG stores pixels per metre: 300 / 0.0254 is 11811.02, rounded to 11811. Coming back, it
        // must be 300 again.
        QCOMPARE(QImage(path).dotsPerMeterX(), 11811);
        QCOMPARE(testing::readFile(path).count("eXIf"), 1);

        params.flags = params.keepExif = params.keepXmp = 0;
        QCOMPARE(saveAndLoad(bitmap, &back), ZOV_OK);
        // With all of this switched off, the pairs of texts are gone as well, not just the
        // profile, Exif and XMP.
        QVERIFY(!back.metadata);
    }

    // A profile stands for the chunks that name colours in other ways, so that they outlast another save.
    void coloursWithoutAProfileGetOne()
    {
        // x and y of white, red, green and blue in units of 1/100000: 7a26 is 31270, thus 0.3127.
        // These are the values of sRGB; the next line keeps its white and moves the colours, with
        // red at 0.708 instead of 0.64.
        const QByteArray usualPlaces = "00007a26 00008084 0000fa00 000080e8 00007530 0000ea60 00003a98 00001770";
        const QByteArray widePlaces = "00007a26 00008084 00011490 00007210 00004268 00013754 0000332c 000011f8";
        // A gamma of b18f is 45455, about 1 / 2.2, and with the usual places it needs no profile;
        // 186a0 is 100000, a linear scale, and does need one. In the last two cases a cICP or sRGB
        // chunk that says sRGB takes precedence over such a gamma.
        const struct {
            QList<QByteArray> chunks;
            bool hasProfile;
        } cases[] = {
            { { "gAMA 0000b18f", "cHRM " + usualPlaces }, false },
            { { "gAMA 000186a0" }, true },
            { { "gAMA 0000b18f", "cHRM " + widePlaces }, true },
            { { "cICP 0c0d0001" }, true },
            { { "cICP 010d0001", "gAMA 000186a0" }, false },
            { { "sRGB 00", "gAMA 000186a0" }, false },
        };
        for (const bool grey : { false, true }) {
            ZovScopedBitmap bitmap, back, again;
            fill(&bitmap, gradient(5, 3));
            if (grey)
                zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_256_GREYS);
            QCOMPARE(saveAndLoad(bitmap, &back), ZOV_OK);
            const QByteArray plain = testing::readFile(path);
            for (const auto &c : cases) {
                QByteArray file = plain;
                // Byte 33 is directly behind the signature of 8 bytes and the IHDR chunk of 4 + 4
                // + 13 + 4 = 25. Each chunk goes in front of the one before it, so the file has
                // them in reverse order.
                for (const QByteArray &chunk : c.chunks)
                    file.insert(33, chunkOf(chunk.left(4), QByteArray::fromHex(chunk.mid(5))));
                QVERIFY(testing::writeFile(path, file));
                QCOMPARE(load(path, &back), ZOV_OK);
                // The places of the colours mean nothing to greys. Of these cases only the linear
                // gamma changes their tones, so it alone gives them a profile.
                const bool expected = c.hasProfile && (!grey || c.chunks == QList<QByteArray>{ "gAMA 000186a0" });
                QVERIFY2(blockOf(back, ZOV_BLOCK_ICC).isEmpty() != expected, c.chunks.last());
                params.flags = ZOV_SAVE_KEEP_ICC;
                QCOMPARE(saveAndLoad(back, &again), ZOV_OK);
                QCOMPARE(blockOf(again, ZOV_BLOCK_ICC), blockOf(back, ZOV_BLOCK_ICC));
            }
        }
    }

    // Greys with alpha are delivered as colours, whose profile can't be that of greys.
    void greysWithAlphaKeepTheirTones()
    {
        QByteArray file = testing::readFile(testing::dataPath("read/png/grey-alpha.png"));
        file.insert(33, chunkOf("gAMA", QByteArray::fromHex("000186a0")));
        QVERIFY(testing::writeFile(path, file));
        ZovScopedBitmap bitmap, again;
        QCOMPARE(load(path, &bitmap), ZOV_OK);
        // Bytes 16 to 19 of an ICC profile name its colour space.
        QCOMPARE(blockOf(bitmap, ZOV_BLOCK_ICC).mid(16, 4), QByteArray("RGB "));
        params.flags = ZOV_SAVE_KEEP_ICC;
        QCOMPARE(saveAndLoad(bitmap, &again), ZOV_OK);
        QCOMPARE(blockOf(again, ZOV_BLOCK_ICC), blockOf(bitmap, ZOV_BLOCK_ICC));
    }

    void colorProfileOnGreyIsLeftOut()
    {
        ZovScopedBitmap color, grey, back;
        fill(&color, gradient(5, 3));
        zovConvertIcc(&color, nullptr, nullptr, 0, 0, 1);
        zovChangeColorDepth(&color, &grey, ZOV_TO_256_GREYS);
        // Hands the colour picture's profile to the grey one, a combination that PNG doesn't
        // allow. The save must succeed without it, even though keeping profiles is asked for.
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
            // The index may be another one than 1 after loading; what counts is that there is one
            // and that the pictures look the same.
            QVERIFY(back.transparentIndex >= 0);
            QCOMPARE(imageOf(back), imageOf(bitmap));
        }
    }

    void animationGivesWholeFramesAndKeepsThoseBeforeDamage()
    {
        const QString source = testing::dataPath("read/png/animation.apng");
        const QByteArray bytes = testing::readFile(source);
        for (const int expected : { 4, 3 }) {
            // The cut leaves the last fdAT chunk with its name and 8 bytes, so the fourth frame is
            // incomplete. The load still reports success and gives the three before it.
            QVERIFY(testing::writeFile(path, expected == 4 ? bytes : bytes.left(bytes.lastIndexOf("fdAT") + 12)));
            std::deque<AnimationFrame> frames;
            QCOMPARE(loadFrames(zovLoadAnimationPng, QFile::encodeName(path), &frames), ZOV_OK);
            QCOMPARE(int(frames.size()), expected);
            for (int i = 0; i < expected; ++i) {
                QCOMPARE(
                    difference(imageOf(frames[i].bitmap), QImage(QString("%1.%2.png").arg(source).arg(i))).largest, 0);
                QCOMPARE(frames[i].delay, 50 * (i + 1));
            }
        }
    }

private:
    int saveAndLoad(const ZOV_BITMAP &bitmap, ZOV_BITMAP *back) const
    {
        const int status = zovSaveBitmap(QFile::encodeName(path), &bitmap, &params);
        // A failed save is reported at once, and nothing is loaded, so that an older file isn't
        // taken for the result.
        return status ? status : load(path, back);
    }

    // Must stay before the path: members are initialized in the order of their declaration, and
    // the path is made from this folder.
    QTemporaryDir folder;
    const QString path = folder.filePath("picture.png");
    ZOV_SAVE_PARAMS params;
};

TEST_CLASS(PngTest)
#include "png_test.moc"
