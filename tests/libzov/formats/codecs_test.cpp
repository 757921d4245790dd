// What the pairs and the round trips of all writers leave open about the codec libraries.
#include "libzov/core/zovcodec.h"
#include "libzov/formats/codecs/codedcolours.h"
#include "tests/libzov/qtpictures.h"
#include "tests/support/animations.h"
#include "tests/support/madefiles.h"
#include "tests/support/testing.h"

#include <QColorSpace>
#include <QtEndian>

#include <future>

using namespace qtpictures;

// The sensor's picture is 240 x 150. A second directory names the preview, which ends the file.
static QByteArray rawFileWith(const QByteArray &preview, bool sensorDataLost = false)
{
    QByteArray file = testing::readFile(testing::dataPath("libzov/formats/mosaic.dng"));
    // Bytes 4 to 7 of a TIFF header hold the place of the first directory. A directory is a count
    // of two bytes, entries of 12 bytes and the place of the next directory, which is where end
    // points.
    char *directory = file.data() + qFromLittleEndian<quint32>(file.constData() + 4);
    char *end = directory + 2 + 12 * qFromLittleEndian<quint16>(directory);
    for (char *entry = directory + 2; entry < end && sensorDataLost; entry += 12) {
        // The strip now begins 100 bytes before the end of the sample, so the sensor's data soon
        // runs into the directory and the preview added below.
        if (qFromLittleEndian<quint16>(entry) == 273)
            qToLittleEndian<quint32>(file.size() - 100, entry + 8);
    }
    // The next directory will begin at the present end of the file. This must be written before
    // anything is appended, for the array may then move and leave end dangling.
    qToLittleEndian<quint32>(file.size(), end);

    // The directory takes 2 + 2 * 12 + 4 = 30 bytes, and the preview follows at once. Tags 513 and
    // 514 give the place and the length of a JPEG.
    const quint32 previewOffset = file.size() + 2 + 2 * 12 + 4;
    QDataStream out(&file, QIODevice::Append);
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint16(2) << quint16(513) << quint16(4) << quint32(1) << previewOffset;
    out << quint16(514) << quint16(4) << quint32(1) << quint32(preview.size()) << quint32(0);
    return file + preview;
}

// An entry of a directory has either numbers or text. Text is written as type 2 with its length as
// the count, numbers as type 4 with four bytes apiece.
struct Tag {
    quint16 code;
    QVector<quint32> numbers = {};
    QByteArray text = {};
};

// A TIFF structure. Directories name what was added before them.
struct Structure {
    // Begins with the header given at construction and grows at its end alone, so places handed
    // out earlier stay valid.
    QByteArray file;

    // Returns the place at which the bytes begin, counted from the start of the structure.
    quint32 add(const QByteArray &bytes)
    {
        file += bytes;
        return quint32(file.size() - bytes.size());
    }

    // Writes the entries in the order given, without sorting them. The directory is gathered in an
    // array of its own, since long values are added to the file meanwhile and so come to stand
    // before it.
    quint32 addDirectory(const QVector<Tag> &tags)
    {
        QByteArray directory;
        QDataStream out(&directory, QIODevice::WriteOnly);
        out.setByteOrder(QDataStream::LittleEndian);
        out << quint16(tags.size());
        for (const Tag &tag : tags) {
            QByteArray value = tag.text;
            for (const quint32 number : tag.numbers)
                value += QByteArray(reinterpret_cast<const char *>(&number), 4);
            out << tag.code << quint16(tag.text.isEmpty() ? 4 : 2)
                << quint32(tag.text.isEmpty() ? tag.numbers.size() : tag.text.size());
            // An entry has room for four bytes. "SONY" fits and is written in place, while
            // "ILCE-7M4" with eight bytes, or four tile offsets with 16, go into the file and
            // leave their place in the entry.
            if (value.size() > 4)
                out << add(value);
            else
                out.writeRawData(value.leftJustified(4, '\0').constData(), 4);
        }
        // The four zero bytes say that no other directory follows.
        return add(directory + QByteArray(4, 0));
    }

    // Call this last: it puts the place of the first directory into bytes 4 to 7 of the header,
    // which are zero until then.
    QByteArray beginningWith(quint32 directory)
    {
        qToLittleEndian(directory, file.data() + 4);
        return file;
    }
};

// The sensor's picture has four tiles of lossless JPEG, in which a bit stands for each black pixel. The depth stands
// behind them, as in the camera's files: so LibRaw takes the first tile's size for the picture's.
static QByteArray sonyRawWith(const QByteArray &preview)
{
    // The Huffman table has a single code, one bit long, for a difference of 0. The frame has 32
    // rows of 64 columns with two components, so 4096 samples take 4096 zero bits or 512 bytes.
    // That is as many samples as a tile of 64 x 64 pixels has.
    const QByteArray tile = QByteArray::fromHex("ffd8 ffc4 0014 00 01000000000000000000000000000000 00"
                                                "ffc3 000e 0e 0020 0040 02 001100 011100 ffda 000a 02 0000 0100 010000")
        + QByteArray(64 * 32 * 2 / 8, 0) + "\xFF\xD9";
    Structure tiff = { QByteArray("II*\0\0\0\0\0", 8) };
    const quint32 jpeg = tiff.add(preview), size = tile.size(), start = tiff.add(tile + tile + tile + tile);
    // The tiles cover 128 x 128 pixels, two by two, and tag 50720 cuts this down to the 120 x 80
    // that the test expects as the recorded size.
    const quint32 photo = tiff.addDirectory({ { 254, { 0 } }, { 256, { 128 } }, { 257, { 128 } }, { 259, { 7 } },
        { 262, { 32803 } }, { 273, { start } }, { 277, { 1 } }, { 278, { 128 } }, { 279, { 4 * size } },
        { 322, { 64 } }, { 323, { 64 } }, { 324, { start, start + size, start + 2 * size, start + 3 * size } },
        { 325, { size, size, size, size } }, { 258, { 14 } }, { 50720, { 120, 80 } } });
    // The first directory names the preview by tags 513 and 514 and the sensor's picture by tag
    // 330, so both have to be in the file already.
    return tiff.beginningWith(tiff.addDirectory({ { 254, { 1 } }, { 259, { 6 } }, { 271, {}, "SONY" },
        { 272, {}, "ILCE-7M4" }, { 330, { photo } }, { 513, { jpeg } }, { 514, { quint32(preview.size()) } } }));
}

static QByteArray omSystemRawWith(const QByteArray &preview)
{
    // The maker note is a structure within the structure: its places count from its own beginning,
    // not from that of the file. Its header has 16 bytes.
    Structure note = { QByteArray("OM SYSTEM\0\0\0II\4\0", 16) };
    // This directory stands at 16 and takes 2 + 12 + 4 = 18 bytes, so the next one begins at 34.
    note.addDirectory({ { 0x2020, { 34 } } });
    // From 34 this one takes 2 + 2 * 12 + 4 = 30 bytes, so the preview begins at 64. One more
    // entry in either directory would shift these numbers.
    note.addDirectory({ { 0x101, { 64 } }, { 0x102, { quint32(preview.size()) } } });
    note.add(preview);
    Structure tiff = { QByteArray("IIRO\0\0\0\0", 8) };
    // The note hangs in the EXIF directory as tag 37500, and the main directory leads there by tag
    // 34665. Plain samples of 16 bits would take 120 * 80 * 2 = 19200 bytes, and the strip has
    // 9000.
    const quint32 exif = tiff.addDirectory({ { 37500, {}, note.file } }), start = tiff.add(QByteArray(9000, 'a'));
    return tiff.beginningWith(tiff.addDirectory({ { 256, { 120 } }, { 257, { 80 } }, { 258, { 16 } }, { 259, { 1 } },
        { 262, { 1 } }, { 271, {}, "OM Digital Solutions" }, { 272, {}, "OM-1" }, { 273, { start } }, { 277, { 1 } },
        { 278, { 80 } }, { 279, { 9000 } }, { 34665, { exif } } }));
}

static QByteArray dngInJpegXlWith(const QByteArray &preview)
{
    Structure tiff = { QByteArray("II*\0\0\0\0\0", 8) };
    // The same JPEG XL stream serves twice: as the strip of the small picture, and as the one tile
    // of the main picture, whose directory claims 120 x 80.
    const quint32 picture = tiff.add(preview), size = preview.size();
    const quint32 small = tiff.addDirectory({ { 254, { 1 } }, { 256, { 64 } }, { 257, { 40 } }, { 259, { 52546 } },
        { 262, { 6 } }, { 273, { picture } }, { 277, { 3 } }, { 278, { 40 } }, { 279, { size } } });
    return tiff.beginningWith(tiff.addDirectory({ { 254, { 0 } }, { 256, { 120 } }, { 257, { 80 } },
        { 258, { 8, 8, 8 } }, { 259, { 52546 } }, { 262, { 34892 } }, { 271, {}, "samsung" }, { 274, { 6 } },
        { 277, { 3 } }, { 322, { 120 } }, { 323, { 80 } }, { 324, { picture } }, { 325, { size } }, { 330, { small } },
        { 50706, {}, QByteArray("\1\7\0\0", 4) } }));
}

// Most tests make a file in the common folder, by a writer of the library or byte by byte, and
// compare what the loaders return with the picture it came from. The library is started once for
// all of them, so state such as the last load message lives on from one load to the next.
class CodecsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { zovInit(1, ""); }
    void cleanupTestCase() { zovExit(); }

    void losslessIsExact_data()
    {
        // The quality at which a writer must lose nothing: 100 for most, but -1 for WebP.
        QTest::addColumn<int>("quality");
        for (const char *extension : { "heic", "avif", "jxl", "jp2", "j2k", "jxr" })
            QTest::newRow(extension) << 100;
        QTest::newRow("webp") << -1;
    }
    void losslessIsExact()
    {
        QFETCH(int, quality);
        // Both sides are odd, so that blocks and halved colour planes do not fit evenly and the
        // edges are tested too.
        const QImage picture = gradient(75, 67, true);
        ZOV_SAVE_PARAMS params = saveParams();
        params.quality = quality;
        // The tag of the row is the file's ending, by which the writer is chosen.
        const QString path = folder.filePath(QString("exact.") + QTest::currentDataTag());
        QCOMPARE(save(path, picture, params), ZOV_OK);
        QCOMPARE(difference(loaded(path), picture).largest, 0);
    }

    // These containers have an orientation of their own, and readers ignore that of the EXIF block.
    void keepsMetadataAndOrientation_data()
    {
        // Whether the picture comes back turned already.
        QTest::addColumn<bool>("codecTurns");
        for (const char *extension : { "heic", "avif", "jxl" })
            QTest::newRow(extension) << true;
        QTest::newRow("webp") << false;
    }
    void keepsMetadataAndOrientation()
    {
        QFETCH(bool, codecTurns);
        // After the EXIF signature comes a little-endian TIFF header and a directory with one
        // entry: tag 0x0112, the orientation, with the value 6. Such a picture must be turned by
        // 90 degrees clockwise to stand upright.
        const QByteArray exif
            = QByteArray::fromHex("457869660000 49492a0008000000 0100 120103000100000006000000 00000000");
        const QByteArray xmp = "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>";
        const QImage picture = gradient(80, 64);
        ZovScopedBitmap bitmap, back;
        fill(&bitmap, picture);
        zovAppendMetadataBlock(&bitmap.metadata, ZOV_BLOCK_EXIF, exif.constData(), exif.size());
        zovAppendMetadataBlock(&bitmap.metadata, ZOV_BLOCK_XMP, xmp.constData(), xmp.size());
        ZOV_SAVE_PARAMS params = saveParams();
        params.quality = 90;
        const QString path = folder.filePath(QString("tagged.") + QTest::currentDataTag());
        QCOMPARE(zovSaveBitmap(QFile::encodeName(path), &bitmap, &params), ZOV_OK);

        ZOV_LOAD_PARAMS withBlocks = loadParams();
        withBlocks.flags |= ZOV_LOAD_METADATA;
        ZOV_FILEINFO info;
        QCOMPARE(load(path, &back, withBlocks, &info), ZOV_OK);
        // A failing check leaves the function at once, so the information is freed before its
        // flags are tested. Freeing has to leave the flags as they are.
        zovFreeFileInformation(&info);
        QVERIFY(!(info.flags & ZOV_INFO_DAMAGED));
        // The blocks must return byte for byte. The orientation in the EXIF block therefore still
        // reads 6, even where the picture itself has been turned.
        for (const auto &[type, bytes] : { std::pair(ZOV_BLOCK_EXIF, exif), std::pair(ZOV_BLOCK_XMP, xmp) }) {
            const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(back.metadata, type);
            QVERIFY(block);
            QCOMPARE(QByteArray(reinterpret_cast<char *>(block->data), block->size), bytes);
        }
        // The sides differ, so a turn left out or made twice already shows in the size: 80 x 64
        // has to become 64 x 80 or stay as it is. The quality of 90 is lossy, hence the mean below
        // 4.
        const QImage shown = codecTurns ? picture.transformed(QTransform().rotate(90)) : picture;
        QCOMPARE(imageOf(back).size(), shown.size());
        QVERIFY(difference(imageOf(back), shown).mean < 4);
    }

    // The codec refuses a tone map, and pictures and metadata that belong to it as well.
    void photoWithToneMapKeepsItsDateAndTellsOfItsPictures()
    {
        ZOV_FILEINFO info;
        QCOMPARE(zovGetFileInformation(QFile::encodeName(testing::dataPath("read/heic/tonemap.heic")), -1,
                     ZOV_LOAD_METADATA | ZOV_LOAD_ACCOUNT, &info),
            ZOV_OK);
        tm modified = {};
        zovExifGetDates(info.metadata, nullptr, nullptr, &modified);
        // The years of a tm count from 1900.
        QCOMPARE(modified.tm_year, 2026 - 1900);
        QVERIFY(!zovFindMetadataBlock(info.metadata, ZOV_BLOCK_XMP)); // that of the gain map
        // The other pictures do not raise the count, which would offer them as pages to load. The
        // flags in holds alone tell of them.
        QCOMPARE(info.imageCount, 1);
        QVERIFY((info.holds & ZOV_HOLDS_PICTURES) && (info.holds & ZOV_HOLDS_NO_MORE));
        zovFreeFileInformation(&info);
    }

    void jpegXlIsDamagedOnlyWhenCut()
    {
        const QString path = folder.filePath("whole.jxl");
        // A complete EXIF block with a directory of no entries. In JPEG XL such a block needs the
        // container of boxes, whose ends the cases below play with.
        const QByteArray exif = QByteArray::fromHex("457869660000 49492a0008000000 0000 00000000");
        ZovScopedBitmap bitmap;
        fill(&bitmap, gradient(80, 64));
        zovAppendMetadataBlock(&bitmap.metadata, ZOV_BLOCK_EXIF, exif.constData(), exif.size());
        QCOMPARE(zovSaveBitmap(QFile::encodeName(path), &bitmap, nullptr), ZOV_OK);
        const QByteArray whole = testing::readFile(path);
        // Text after the last box does no harm, although "left by " read as a box header would
        // promise more than a thousand million bytes. The last case is a real box that was cut:
        // its header promises 256 bytes, and 18 are there.
        const struct {
            QByteArray file;
            bool isDamaged;
        } cases[] = { { whole, false }, { whole + "\n", false }, { whole + "left by another program", false },
            { whole.chopped(1), true }, { whole.chopped(200), true }, { whole.left(whole.size() * 2 / 3), true },
            { whole + QByteArray("\0\0\1\0xml <x:xmpmeta", 18), true } };
        for (const auto &c : cases) {
            QVERIFY(testing::writeFile(path, c.file));
            ZOV_FILEINFO info;
            // Even the cut files give their information with ZOV_OK. The flag is the one sign of
            // the damage.
            QCOMPARE(zovGetFileInformation(QFile::encodeName(path), -1, ZOV_LOAD_METADATA, &info), ZOV_OK);
            zovFreeFileInformation(&info);
            QCOMPARE((info.flags & ZOV_INFO_DAMAGED) != 0, c.isDamaged);
        }
    }

    // As by an arrow key during a load. libjxl would end the whole program if it were told.
    void aLoadStopsAtAnyMoment()
    {
        const QImage picture = gradient(520, 400);
        for (const char *extension : { "jxl", "heic", "avif", "jp2", "webp" }) {
            const QString path = folder.filePath(QString("stopped.") + extension);
            ZOV_SAVE_PARAMS params = saveParams();
            params.quality = 80;
            QCOMPARE(save(path, picture, params), ZOV_OK);
            // Once at full size and once reduced to a box of 80, which may take another way
            // through the decoder.
            for (const int side : { 0, 80 }) {
                ZOV_LOAD_PARAMS load = loadParams();
                load.flags |= ZOV_LOAD_ACCEPT_DAMAGED | (side ? ZOV_LOAD_REDUCED : 0);
                load.requestedWidth = load.requestedHeight = side;
                int calls = 0, status = ZOV_ABORTED;
                // Each call takes one from the number behind progressData, and the call that finds
                // 0 there asks for the stop. Without a capture the lambda can serve as a plain
                // function pointer.
                load.progress = [](int, int, void *left) -> int { return --*static_cast<int *>(left) < 0; };
                // The first load is stopped at its first call, the next at its second, and so on
                // until one gets through. If a load makes three calls, then left starts at 0, 1
                // and 2 for the stopped ones and at 3 for the last, which ends with 0 and
                // succeeds.
                for (int left = 0; status; left = ++calls) {
                    load.progressData = &left;
                    ZovScopedBitmap bitmap;
                    // The parameters are called load as well and hide the function, so it needs
                    // its namespace.
                    status = qtpictures::load(path, &bitmap, load);
                    QCOMPARE(status, left < 0 ? ZOV_ABORTED : ZOV_OK);
                    // A stopped load must not leave half a picture behind.
                    QCOMPARE(bitmap.data != nullptr, status == ZOV_OK);
                }
            }
        }
    }

    // Scans without it have lost their scale.
    void jpeg2000KeepsResolutionAndProfile()
    {
        const QString path = folder.filePath("scan.jp2");
        const QByteArray profile = QColorSpace(QColorSpace::AdobeRgb).iccProfile();
        // The grey picture goes without a profile, since Adobe RGB describes three channels. The
        // other has transparency and carries the profile.
        for (const int components : { 1, 4 }) {
            ZovScopedBitmap bitmap, back;
            fill(&bitmap, gradient(40, 30, components == 4));
            if (components == 1)
                zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_256_GREYS);
            else
                zovAppendMetadataBlock(&bitmap.metadata, ZOV_BLOCK_ICC, profile.constData(), profile.size());
            // Two different values, so that an exchange of the axes shows.
            bitmap.xDpi = 600;
            bitmap.yDpi = 1200;
            ZOV_SAVE_PARAMS params = saveParams();
            params.flags |= ZOV_SAVE_KEEP_ICC;
            QCOMPARE(zovSaveBitmap(QFile::encodeName(path), &bitmap, &params), ZOV_OK);
            ZOV_LOAD_PARAMS withBlocks = loadParams();
            withBlocks.flags |= ZOV_LOAD_METADATA;
            QCOMPARE(load(path, &back, withBlocks), ZOV_OK);
            QCOMPARE(QSize(back.xDpi, back.yDpi), QSize(600, 1200));
            // The grey picture must not come back with a profile that nobody gave it, though the
            // flag to keep one was set for both.
            QCOMPARE(bool(zovFindMetadataBlock(back.metadata, ZOV_BLOCK_ICC)), components == 4);
        }
    }

    void brightPicturesKeepTheirHues()
    {
        // In the first case samples at three quarters of the range are white already. In the
        // second the colours stand as 4 to 2 to 1 and still do so, nearly, as 164, 83 and 40. The
        // fourth sample is just scaled to eight bits: 32768 becomes 128.
        const struct {
            int transfer;
            uint16_t samples[4];
            uint8_t levels[4];
        } cases[] = { { 18, { 49151, 49151, 49151, 65535 }, { 255, 255, 255, 255 } },
            { 18, { 40000, 20000, 10000, 32768 }, { 164, 83, 40, 128 } },
            { 16, { 38054, 0, 0, 0 }, { 255, 0, 0, 0 } } };
        for (const auto &c : cases) {
            uint8_t levels[4];
            ZovRangeMapper({ 9, c.transfer }).mapPixels(c.samples, 1, 4, levels);
            // The levels may be off by one, which leaves room for rounding.
            for (int i = 0; i < 4; ++i)
                QVERIFY2(std::abs(levels[i] - c.levels[i]) <= 1, qPrintable(QString::number(levels[i])));
        }
    }

    void cutJpeg2000ShowsWhatIsThere()
    {
        const QTemporaryDir scratch;
        const QString path = scratch.filePath("cut.jp2");
        ZovScopedBitmap bitmap;
        fill(&bitmap, gradient(200, 150));
        QCOMPARE(zovSaveBitmap(QFile::encodeName(path), &bitmap, nullptr), ZOV_OK);
        QVERIFY(testing::writeFile(path, testing::readFile(path).chopped(300)));
        ZOV_LOAD_PARAMS params = loadParams();
        // The same cut file is refused by default and shown when damage is accepted. The 300 bytes
        // lost from its end may cost no more than a mean difference of 2.
        QCOMPARE(load(path, &bitmap, params), ZOV_CORRUPT);
        params.flags |= ZOV_LOAD_ACCEPT_DAMAGED;
        QCOMPARE(load(path, &bitmap, params), ZOV_OK);
        QVERIFY(difference(imageOf(bitmap), gradient(200, 150)).mean < 2);
    }

    void animationsKeepTheirDelays()
    {
        for (const auto &[loader, name] :
            { std::pair<ZovAnimationLoader, const char *>(zovLoadAnimationWebP, "read/webp/frames.webp"),
                { zovLoadAnimationJpegXl, "read/jpegxl/frames.jxl" } }) {
            std::deque<AnimationFrame> frames;
            QCOMPARE(loadFrames(loader, QFile::encodeName(testing::dataPath(name)), &frames), ZOV_OK);
            QCOMPARE(frames.size(), size_t(2));
            // Points let both delays be compared at once. The delays differ, so frames in the
            // wrong order are noticed.
            QCOMPARE(QPoint(frames[0].delay, frames[1].delay), QPoint(40, 120));
            // The picture beside the animation holds the second frame as it should look, and it
            // must match exactly.
            QCOMPARE(difference(imageOf(frames[1].bitmap), QImage(testing::dataPath(name) + ".1.png")).largest, 0);
        }
    }

    void thumbnailsInMemoryStayInTheirBuffers()
    {
        const QImage picture = gradient(30, 20).convertToFormat(QImage::Format_RGBA8888);
        QByteArray coded(4096, 0);
        // The length works both ways: before the call it is the room in the buffer, afterwards the
        // size of the coded picture. 20 bytes are too few, so the first call has to fail rather
        // than write past them.
        int length = 20, opaque = 0;
        const auto encode
            = [&] { return zovEncodeWebPToMemory(picture.bits(), 30, 20, 120, 4, coded.data(), &length, 0, &opaque); };
        QCOMPARE(encode(), ZOV_CODEC_FAILED);
        // Set again, since the failed call need not have left it alone.
        length = coded.size();
        QCOMPARE(encode(), ZOV_OK);
        QVERIFY(opaque);
        QImage back(30, 20, QImage::Format_RGB888);
        // First a row too few, then 60 bytes for a row that needs 30 * 3 = 90. Both must be
        // refused before anything is written beyond the buffer. The right distance comes from
        // QImage, which pads its rows to a multiple of four, here 92.
        QCOMPARE(zovDecodeWebPFromMemory(coded.data(), length, back.bits(), 30, 19, back.bytesPerLine()), ZOV_CORRUPT);
        QCOMPARE(zovDecodeWebPFromMemory(coded.data(), length, back.bits(), 30, 20, 60), ZOV_CORRUPT);
        QCOMPARE(zovDecodeWebPFromMemory(coded.data(), length, back.bits(), 30, 20, back.bytesPerLine()), ZOV_OK);
        QCOMPARE(difference(back, picture).largest, 0);
    }

    void cameraRawComesAtHalfOrFullSize()
    {
        // The wishes add up from one load to the next. The first two loads give half of 240 x 150,
        // and the preview flag changes nothing about that. The full size then prevails although
        // both flags are still set.
        ZOV_LOAD_PARAMS params = loadParams();
        params.flags |= ZOV_LOAD_REDUCED;
        QCOMPARE(loaded(testing::dataPath("libzov/formats/mosaic.dng"), params).size(), QSize(120, 75));
        params.flags |= ZOV_LOAD_RAW_PREVIEW;
        QCOMPARE(loaded(testing::dataPath("libzov/formats/mosaic.dng"), params).size(), QSize(120, 75));
        params.rawFullSize = 1;
        QCOMPARE(loaded(testing::dataPath("libzov/formats/mosaic.dng"), params).size(), QSize(240, 150));
    }

    void automaticBalanceServesWhereTheCameraToldNone()
    {
        QByteArray photo = testing::readFile(testing::dataPath("libzov/formats/mosaic.dng"));
        constexpr quint16 asShotNeutral = 50728, analogBalance = 50727; // of which 1 1 1 says nothing
        char *directory = photo.data() + qFromLittleEndian<quint32>(photo.constData() + 4);
        char *entry = directory + 2;
        // The sample must have this entry in its first directory, for nothing else ends the
        // search.
        while (qFromLittleEndian<quint16>(entry) != asShotNeutral)
            entry += 12;
        const QString path = folder.filePath("balance.dng");
        for (const bool isTold : { true, false }) {
            // The entry keeps its value and changes its name alone. Under the second name the
            // camera's white is no longer told, and the size and layout of the file stay the same.
            qToLittleEndian<quint16>(isTold ? asShotNeutral : analogBalance, entry);
            QVERIFY(testing::writeFile(path, photo));
            const auto developed = [&](bool automatic, bool camera) {
                ZOV_LOAD_PARAMS params = loadParams();
                params.rawFullSize = 1;
                params.rawAutoBalance = automatic;
                params.rawCameraBalance = camera;
                return loaded(path, params);
            };
            // With both wishes set, the camera's balance wins where it is told, and the automatic
            // one steps in where it is not.
            QCOMPARE(developed(true, true), developed(!isTold, isTold));
            // This makes sure that the two balances differ for this picture; otherwise the
            // comparison above would prove nothing.
            QCOMPARE(developed(true, true) == developed(true, false), !isTold);
        }
    }

    void cameraRawGivesWhatIsLeftOfIt()
    {
        const QByteArray preview = testing::encoded(gradient(64, 40), "JPEG"),
                         bare = "\xFF\xD8\xFF\xE1" + QByteArray(900, 0);
        // A preview is shown when it is larger than the 120 x 75 that the sensor's data gives at
        // half size, as 700 x 400 is. The stamp of 64 x 40 is too small for viewing and for a box
        // of 96, so the sensor's data is used: 240 x 150 fits the box as 96 x 60. With that data
        // lost, the stamp is better than nothing. The absurd length is 40 bytes, recorded for a
        // preview that goes on behind them.
        const struct {
            const char *name;
            QByteArray file;
            int box; // 0: for viewing
            QSize size;
        } cases[] = {
            { "whole, viewed", rawFileWith(testing::encoded(gradient(700, 400), "JPEG")), 0, { 700, 400 } },
            { "whole, viewed, with a stamp only", rawFileWith(preview), 0, { 120, 75 } },
            { "whole, reduced", rawFileWith(preview), 96, { 96, 60 } },
            // LibRaw does not notice that less than 16 KB are missing; what it gives then is left to chance.
            { "preview cut short", rawFileWith(preview + QByteArray(20000, 0)).chopped(20100), 0, { 120, 75 } },
            { "preview of an absurd length", rawFileWith(preview.left(40)) + preview.mid(40), 0, { 120, 75 } },
            { "preview without a picture", rawFileWith(bare), 0, { 120, 75 } },
            { "sensor data lost", rawFileWith(preview, true), 96, { 64, 40 } },
        };
        const QString path = folder.filePath("damaged.dng");
        for (const auto &c : cases) {
            QVERIFY(testing::writeFile(path, c.file));
            ZOV_LOAD_PARAMS params = loadParams();
            params.flags |= ZOV_LOAD_REDUCED | (c.box ? 0 : ZOV_LOAD_RAW_PREVIEW);
            params.useEmbeddedThumb = 1;
            params.requestedWidth = params.requestedHeight = c.box;
            QVERIFY2(loaded(path, params).size() == c.size, c.name);
        }
    }

    void unknownCamerasShowTheirPreview()
    {
        // The preview carries this smaller JPEG as its own thumbnail. A reader that takes the
        // first or the wrong JPEG in the file ends up with 16 x 10 instead of 64 x 40.
        const QByteArray stamp = testing::encoded(gradient(16, 10), "JPEG");
        ZovScopedBitmap picture;
        fill(&picture, gradient(64, 40));
        QVERIFY(zovExifSetThumbnail(&picture.metadata, stamp.data(), stamp.size()));
        const ZOV_SAVE_PARAMS saving = saveParams();
        QCOMPARE(zovSaveBitmap(QFile::encodeName(folder.filePath("preview.jpg")), &picture, &saving), ZOV_OK);
        const QByteArray photo = testing::readFile(folder.filePath("preview.jpg"));
        QCOMPARE(save(folder.filePath("preview.jxl"), gradient(64, 40), saveParams()), ZOV_OK);
        const QByteArray jpegXl = testing::readFile(folder.filePath("preview.jxl"));
        // Big-endian bytes of the given count: number(24, 4) gives 00 00 00 18.
        const auto number = [](quint64 value, int size) {
            return QByteArray::fromHex(QByteArray::number(value, 16).rightJustified(2 * size, '0'));
        };
        const auto little = [&](const QList<int> &values) {
            QByteArray bytes;
            for (const int value : values)
                bytes += QByteArray(reinterpret_cast<const char *>(&value), 4);
            return bytes;
        };
        // The length of 24 counts the whole box: 4 for itself, 8 for the type and brand, 4 for the
        // version and 8 for the compatible brands.
        const QByteArray brand = number(24, 4) + "ftypcrx " + number(1, 4) + "crx isom";
        // Size and place of one sample, in two tables that take 36 bytes together. The photo
        // therefore begins at 24 + 36 = 60, which is the place recorded.
        const QByteArray track = "stsz" + number(0, 4) + number(photo.size(), 4) + number(1, 4) + "co64" + number(0, 4)
            + number(1, 4) + number(brand.size() + 36, 8);
        const auto section = [&](const QByteArray &jpeg) {
            return "SECi" + little({ 0x20000, 2, 18, 0, 0, 0 }) + jpeg;
        };
        // Width, height and a turn of 90 degrees, which is why the size is expected as 1512 x
        // 2268.
        const QByteArray head = "FOVb" + QByteArray(24, 0) + little({ 2268, 1512, 90 });
        // The places for the directory at the end of the file. The head is 40 bytes long, the
        // section with the stamp follows, then that with the photo, and the directory begins at
        // end. Its entries name the place and length of both sections, and the last number of the
        // file leads back to it.
        const int second = head.size() + section(stamp).size(), end = second + section(photo).size();
        const struct {
            const char *name;
            QByteArray file;
            // The size told in the information. It is that of the sensor's picture where the file
            // records one, while the bitmap has the 64 x 40 of the preview. In the first case the
            // photo begins at 16 + 68 + 4 + 4 + 8 = 100, as its header says.
            QSize recorded;
        } cases[] = {
            { "a.raf",
                "FUJIFILMCCD-RAW " + QByteArray(68, 0) + number(100, 4) + number(photo.size(), 4) + QByteArray(8, 0)
                    + photo,
                { 64, 40 } },
            { "a.cr3", brand + track + photo, { 64, 40 } },
            { "b.cr3", brand + "PRVW" + QByteArray(12, 0) + number(photo.size(), 4) + photo, { 64, 40 } },
            { "a.x3f",
                head + section(stamp) + section(photo) + "SECd"
                    + little(
                        { 0x20000, 2, head.size(), section(stamp).size(), 0, second, section(photo).size(), 0, end }),
                { 1512, 2268 } },
            { "a.arw", sonyRawWith(photo), { 120, 80 } },
            { "a.orf", omSystemRawWith(photo), { 120, 80 } },
            { "a.dng", dngInJpegXlWith(jpegXl), { 120, 80 } },
        };
        for (const auto &c : cases) {
            const QString path = folder.filePath(c.name);
            QVERIFY(testing::writeFile(path, c.file));
            ZOV_LOAD_PARAMS params = loadParams();
            params.flags |= ZOV_LOAD_RAW_PREVIEW | ZOV_LOAD_REDUCED;
            params.useEmbeddedThumb = 1;
            ZovScopedBitmap bitmap;
            ZOV_FILEINFO info = {};
            QVERIFY2(!zovLoadBitmap(QFile::encodeName(path), &bitmap, &params, &info), c.name);
            QCOMPARE(QSize(bitmap.width, bitmap.height), QSize(64, 40));
            QCOMPARE(QSize(info.width, info.height), c.recorded);
            QVERIFY((info.holds & ZOV_HOLDS_RAW) && (info.flags & ZOV_INFO_PREVIEW_ONLY));
            zovFreeFileInformation(&info);
            // What asks for the picture itself must not get a stand-in, in whatever size.
            const struct {
                uint32_t flags;
                uint8_t fullSize;
                bool isShown;
            } loads[] = {
                { ZOV_LOAD_RAW_PREVIEW | ZOV_LOAD_REDUCED, 0, true },
                { ZOV_LOAD_RAW_PREVIEW, 1, true },
                { ZOV_LOAD_REDUCED, 0, false },
                { 0, 1, false },
                { 0, 0, false },
            };
            // The preview flag alone decides: with it even a wish for full size gets the preview,
            // without it the load has to fail.
            for (const auto &load : loads) {
                params = loadParams();
                params.flags |= load.flags;
                params.rawFullSize = load.fullSize;
                ZovScopedBitmap other;
                const int status = zovLoadBitmap(QFile::encodeName(path), &other, &params, nullptr);
                QVERIFY2(load.isShown ? !status && other.width == 64 : status != ZOV_OK, c.name);
                // The refused loads come last in the table, so the good ones of the next file also
                // show that the message is cleared again.
                QCOMPARE(zovGetLastLoadMessage(), load.isShown ? "" : "This camera's raw data can't be read");
            }
        }
    }

    // LibRaw would go on for hours.
    void aDamagedPhaseOneFileComesToItsEnd()
    {
        // The header puts the first directory at 0x0A08 = 2568, far behind the end of these 84
        // bytes. What follows the letters is either a place far outside the file or the number 16.
        const QByteArray head = QByteArray::fromHex("49492a00080a0000") + "IIIICwaR", noDirectory = QByteArray(4, -1),
                         directory = QByteArray::fromHex("10000000"), rest(64, 0);
        for (const QByteArray &place : { noDirectory, directory }) {
            const QString path = folder.filePath("damaged.nef");
            QVERIFY(testing::writeFile(path, head + place + rest));
            // Empty from the start, since it is freed after a failed call as well.
            ZOV_FILEINFO info = {};
            QVERIFY(zovGetFileInformation(QFile::encodeName(path), -1, 0, &info) != ZOV_OK);
            zovFreeFileInformation(&info);
        }
    }

    void panasonicRawHasItsExifInThePreview()
    {
        // A JPEG segment of 0x34 = 52 bytes with a big-endian EXIF block, although the file around
        // it is little-endian. The first directory leads to the one at 0x1A = 26, where the speed
        // stands as 0x00C8 = 200.
        const QByteArray isoSpeed200 = QByteArray::fromHex("ffe10034 457869660000 4d4d002a00000008"
                                                           "0001 8769 0004 00000001 0000001a 00000000"
                                                           "0001 8827 0003 00000001 00c80000 00000000");
        const QString path = folder.filePath("photo.rw2");
        // The segment goes right behind the two bytes that open the JPEG, before its length is
        // recorded. The new signature then turns the DNG file into a Panasonic one without moving
        // anything.
        QVERIFY(testing::writeFile(
            path, rawFileWith(testing::encoded(gradient(64, 40), "JPEG").insert(2, isoSpeed200)).replace(0, 3, "IIU")));
        ZovScopedBitmap bitmap;
        QCOMPARE(load(path, &bitmap), ZOV_OK);
        unsigned iso = 0;
        zovExifGetIsoSpeed(bitmap.metadata, &iso);
        QCOMPARE(iso, 200u);
    }

    // Ghostscript is the judge of our writer, and reads all pages at the same time.
    void pdfPagesOfEveryCompression()
    {
        const int modes[] = { ZOV_TO_RGB, ZOV_TO_BINARY, ZOV_TO_256_COLORS, ZOV_TO_RGB, ZOV_TO_16_GREYS, ZOV_TO_RGB };
        // Parentheses, percent sign, blank and hyphen have a meaning in PostScript or on command
        // lines, and the name must survive them.
        const QString path = folder.filePath("(100%) -pages.pdf");
        ZOV_SAVE_PARAMS params = saveParams();
        void *document;
        QCOMPARE(zovMultiPageBegin(&document, QFile::encodeName(path), std::size(modes), &params), ZOV_OK);
        QList<QImage> pages;
        for (const int mode : modes) {
            ZovScopedBitmap bitmap;
            // Every page is one pixel wider than the one before, from 51 to 56, so a page loaded
            // in place of another shows in its size.
            fill(&bitmap, gradient(51 + pages.size(), 40));
            zovChangeColorDepth(&bitmap, nullptr, mode);
            // The number of pages so far is the number of the compression, so the six pages go
            // through 0 to 5.
            params.compression = pages.size();
            QCOMPARE(zovMultiPageAddBitmap(document, &bitmap, &params), ZOV_OK);
            // Kept after the change of depth, for it is the reduced picture that the page should
            // show.
            pages << imageOf(bitmap);
        }
        QCOMPARE(zovMultiPageEnd(document), ZOV_OK);

        // If a check below fails, the futures still wait for their loads when the vector is
        // destroyed, so none outlives the test's folder.
        std::vector<std::future<QImage>> loads;
        // std::async copies its arguments, so counting up the page does not disturb the loads
        // under way. It also knows no default arguments, so both are given.
        for (ZOV_LOAD_PARAMS page = loadParams(); page.imageIndex < pages.size(); ++page.imageIndex)
            loads.push_back(std::async(std::launch::async, loaded, path, page));
        for (int page = 0; page < pages.size(); ++page) {
            const QImage shown = loads[page].get();
            QCOMPARE(shown.size(), pages[page].size());
            QVERIFY2(difference(shown, pages[page]).mean < 1.5, qPrintable(QString::number(page)));
        }
    }

    void epsIsCutToItsBox()
    {
        const QString path = folder.filePath("box.eps");
        // The box is 40 x 20 points with its corner at 100, 200, and a point becomes a pixel. The
        // red square fills the left half, so pixel 5 is red and pixel 35 shows the white paper.
        QVERIFY(testing::writeFile(path,
            "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 100 200 140 220\n1 0 0 setrgbcolor 100 200 20 20 rectfill\n"));
        const QImage shown = loaded(path);
        QCOMPARE(shown.size(), QSize(40, 20));
        QCOMPARE(shown.pixelColor(5, 10), QColor(Qt::red));
        QCOMPARE(shown.pixelColor(35, 10), QColor(Qt::white));
    }

    // Scanned letters: a stroke is thinner than a pixel at the usual resolution.
    void thinLinesOfScansStayInSight()
    {
        const QString path = folder.filePath("scan.eps");
        // 160 x 40 samples on 40 x 10 pixels make four to a pixel in both directions. The digit 7
        // is 0111 in bits, one black sample and three white, so a pixel should be about three
        // quarters of 255, or 191. Taking a single sample would give black or white, both outside
        // the limits below. The 40 digits are one row, which the procedure returns again for each
        // row.
        QVERIFY(testing::writeFile(path,
            "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 40 10\n40 10 scale\n"
            "160 40 1 [160 0 0 40 0 0] { <"
                + QByteArray(40, '7') + "> } image\n"));
        const QImage shown = loaded(path);
        QCOMPARE(shown.size(), QSize(40, 10));
        const int grey = qGray(shown.pixel(20, 5));
        QVERIFY2(grey > 120 && grey < 240, qPrintable(QString::number(grey)));
    }

    void postScriptCannotWriteFilesOrHoldUsUp()
    {
        const QString path = folder.filePath("hostile.ps"), victim = folder.filePath("victim");
        // The program would create the file just by opening it for writing. The load has to fail,
        // and the file must not exist afterwards.
        QVERIFY(testing::writeFile(path, "%!\n(" + victim.toUtf8() + ") (w) file closefile\n"));
        ZovScopedBitmap bitmap;
        QVERIFY(load(path, &bitmap) != ZOV_OK);
        QVERIFY(!QFile::exists(victim));

        // This never ends and never draws a page, so the progress function must be called while
        // the interpreter is still busy. It asks for the stop at its sixth call.
        QVERIFY(testing::writeFile(path, "%!\n{ } loop\n"));
        int calls = 0;
        ZOV_LOAD_PARAMS params = loadParams();
        params.progress = [](int, int, void *count) -> int { return ++*static_cast<int *>(count) > 5; };
        params.progressData = &calls;
        QCOMPARE(load(path, &bitmap, params), ZOV_ABORTED);
    }

private:
    static ZOV_SAVE_PARAMS saveParams()
    {
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        // AVIF is slow to encode at low speeds, and several tests write it.
        params.avifSpeed = 8;
        return params;
    }

    static int save(const QString &path, const QImage &picture, const ZOV_SAVE_PARAMS &params)
    {
        ZovScopedBitmap bitmap;
        fill(&bitmap, picture);
        return zovSaveBitmap(QFile::encodeName(path), &bitmap, &params);
    }

    // A failed load gives a null picture, whose size is 0 x 0, so comparisons of the size fail
    // with it. The function is static and has a bitmap of its own, so it can run in several
    // threads at once.
    static QImage loaded(const QString &path, const ZOV_LOAD_PARAMS &params = loadParams())
    {
        ZovScopedBitmap bitmap;
        return load(path, &bitmap, params) ? QImage() : imageOf(bitmap);
    }

    // Common to the tests of the class and removed with it. Files with the same name are
    // overwritten, so a test that varies a file loads it before writing the next.
    QTemporaryDir folder;
};

TEST_CLASS(CodecsTest)
#include "codecs_test.moc"
