// The two protocols, and the roads from a path to a reader or writer.
#include "libzov/core/zovcodec.h"
#include "tests/libzov/qtpictures.h"
#include "tests/support/testing.h"

#include <QDir>
#include <QPainter>

using namespace qtpictures;

// Checks how raw pixel lines, whole image files and saved files pass through the library, from
// stream to bitmap and back. The raw layout tests send bytes through readRaw, which wraps them in
// a memory stream and runs a small reader of its own, so no file format is involved. The others
// write files into one temporary folder, load or save them by path and compare status codes and
// pixels. That folder is shared by the whole run, so the tests keep to separate file names. The
// library is set up once before the first test and shut down after the last.
class DispatchTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { zovInit(0, ""); }
    void cleanupTestCase() { zovExit(); }

    void lineLayouts_data()
    {
        QTest::addColumn<uint>("flags");
        QTest::addColumn<int>("planes");
        QTest::addColumn<int>("bitCount");
        QTest::addColumn<QByteArray>("line");   // of two pixels
        QTest::addColumn<QByteArray>("pixels"); // RGBA
        // QByteArray::fromHex skips the blanks in these strings, so they can group bytes by pixel
        // or by plane as suits the row.
        const auto row
            = [](const char *name, uint flags, int planes, int bitCount, const char *line, const char *pixels) {
                  QTest::newRow(name) << flags << planes << bitCount << QByteArray::fromHex(line)
                                      << QByteArray::fromHex(pixels);
              };
        row("1 bit", 0, 1, 1, "40", "000000ff ffffffff");
        // 0x60 starts with the bit pairs 01 and 10, so the samples are 1 and 2 out of 3, which
        // scale to 85 (0x55) and 170 (0xaa).
        row("2 bits", 0, 1, 2, "60", "555555ff aaaaaaff");
        row("4 bits in bytes", ZOV_LINE_BYTE_PER_PIXEL, 1, 4, "01 0f", "111111ff ffffffff");
        // The first plane holds the low bit: 0x80 gives bits 1, 0 and 0x40 gives 0, 1, so the
        // samples are 1 and 2. The next row has the same bytes with the flags set and expects the
        // first plane as the high bit, which swaps the two pixels.
        row("bit planes", 0, 2, 1, "80 40", "555555ff aaaaaaff");
        row("separate bit planes", ZOV_LINE_SEPARATE_PLANES | ZOV_LINE_REVERSED, 2, 1, "80 40", "aaaaaaff 555555ff");
        row("Atari words", ZOV_LINE_ATARI_WORDS, 2, 1, "c000 4000", "555555ff ffffffff");
        // The 16-bit samples are little-endian: 00 7c is 0x7c00, five set bits of red, and 1f 00
        // is 0x001f, all blue.
        row("5-5-5", 0, 1, 16, "007c 1f00", "ff0000ff 0000ffff");
        row("5-6-5", ZOV_LINE_565, 1, 16, "e007 00f8", "00ff00ff ff0000ff");
        row("BGR", ZOV_LINE_REVERSED, 1, 24, "010203 040506", "030201ff 060504ff");
        row("ARGB", ZOV_LINE_ARGB, 1, 32, "01020304 05060708", "02030401 06070805");
        // Both alpha bytes are zero, which this flag takes as a channel nobody filled in, so the
        // pixels come out opaque instead of invisible.
        row("unused alpha", ZOV_LINE_BGRA | ZOV_LINE_ALPHA_MAY_BE_UNUSED, 1, 32, "01020300 04050600",
            "030201ff 060504ff");
        row("channel rows", 0, 3, 8, "0102 0304 0506", "010305ff 020406ff");
        row("grey and alpha", 0, 2, 8, "0102 0304", "01010103 02020204");
        row("CMYK", ZOV_LINE_CMYK, 1, 32, "ff000000 000000ff", "00ffffff 000000ff");
        // Here 255 means no ink. In ff0000ff magenta and yellow are full, which leaves red; in
        // ffffff80 only the black ink counts and gives grey 0x80.
        row("inverted CMYK", ZOV_LINE_CMYK_INVERTED, 1, 32, "ff0000ff ffffff80", "ff0000ff 808080ff");
        row("Lab", ZOV_LINE_LAB, 1, 24, "ff8080 008080", "ffffffff 000000ff");
    }

    void lineLayouts()
    {
        QFETCH(uint, flags);
        QFETCH(int, planes);
        QFETCH(int, bitCount);
        QFETCH(QByteArray, line);
        QFETCH(QByteArray, pixels);
        ZOV_IMAGE_HEADER header;
        zovInitImageHeader(&header);
        header.flags = flags;
        header.planes = planes;
        header.bitCount = bitCount;
        header.width = 2;
        header.height = 1;
        const QImage image = readRaw(header, line);
        // Two RGBA pixels take 8 bytes, so the row has no padding that could upset the comparison.
        // A failed read gives a null image and thus an empty array, which does not match.
        QCOMPARE(
            QByteArray(reinterpret_cast<const char *>(image.constBits()), image.sizeInBytes()).toHex(), pixels.toHex());
    }

    void originsComeOutUpright()
    {
        ZOV_IMAGE_HEADER header;
        zovInitImageHeader(&header);
        header.bitCount = 8;
        header.width = 4;
        header.height = 2;
        const QImage upright = readRaw(header, "abcdefgh");
        // Bit 1 stands for a start at the right and bit 16 for a start at the bottom. With 1 the
        // rows abcd and efgh must come out as dcba and hgfe.
        for (const int origin : { 1, 16, 17 }) {
            header.origin = origin;
            QCOMPARE(readRaw(header, "abcdefgh"), upright.mirrored(origin & 1, origin & 16));
        }
    }

    void packBitsComeBack()
    {
        const QByteArray row = QByteArray(300, 'a') + "bcdd" + QByteArray("xy").repeated(200) + "zzz";
        const QByteArray path = QFile::encodeName(folder.filePath("packed"));
        ZOV_SOURCE source = { path, nullptr };
        const ZovStreamPtr stream(zovOpenStream(&source, ZOV_STREAM_CREATE_UPDATE));
        int coded;
        QCOMPARE(
            zovPackBitsEncode(stream.get(), reinterpret_cast<const uint8_t *>(row.data()), row.size(), &coded), ZOV_OK);
        QCOMPARE(zovTell(stream.get()), coded);
        // A PackBits packet covers at most 128 bytes. The 300 equal bytes need three runs, 6 bytes
        // in all; the 404 mixed ones fit in four literals, 408 bytes; the last three take 2. That
        // makes 416 of the 707 bytes, so the limit leaves little room for waste.
        QVERIFY(coded < 420);
        zovSeek(stream.get(), 0);
        // The spare 128 bytes are room for one whole packet beyond the row.
        QByteArray back(row.size() + 128, 0);
        QCOMPARE(zovPackBitsDecode(stream.get(), reinterpret_cast<uint8_t *>(back.data()), row.size()), ZOV_OK);
        QCOMPARE(back.left(row.size()), row);
    }

    void contentDecidesOverTheName()
    {
        const QString path = folder.filePath("photo.jpg");
        QVERIFY(gradient(9, 7).save(path, "PNG"));
        ZovScopedBitmap bitmap;
        ZOV_FILEINFO info;
        ZOV_LOAD_PARAMS params = loadParams();
        QCOMPARE(load(path, &bitmap, params, &info), ZOV_OK);
        QCOMPARE(zovGetFormatName(info.formatIndex), "png");
        QCOMPARE(info.fileSize, QFileInfo(path).size());
        zovFreeFileInformation(&info);
        // The file is still a PNG, so going by the name hands it to a reader that must refuse it.
        params.flags = ZOV_LOAD_BY_EXTENSION_ONLY;
        QCOMPARE(load(path, &bitmap, params), ZOV_NOT_THIS_FORMAT);
    }

    void whatCannotBeLoaded()
    {
        const QString path = folder.filePath("file.pgm");
        ZovScopedBitmap bitmap;
        QCOMPARE(load(path, &bitmap), ZOV_CANNOT_OPEN);
        QCOMPARE(load(folder.path(), &bitmap), ZOV_CANNOT_OPEN);
        // The P6 header asks for 500000 x 500000 x 3 bytes, about 750 GB. The P5 one promises four
        // pixels and delivers three.
        const struct {
            const char *content;
            int status;
        } cases[] = { { "", ZOV_NOT_THIS_FORMAT }, { "P6 500000 500000 255 x", ZOV_NO_MEMORY },
            { "P5 2 2 255 abc", ZOV_READ_ERROR } };
        for (const auto &c : cases) {
            QVERIFY(testing::writeFile(path, c.content));
            QCOMPARE(load(path, &bitmap), c.status);
        }
        ZOV_LOAD_PARAMS params = loadParams();
        // The truncated P5 file from the last case is still in place, so the same file that failed
        // before must now load with the pixels it has.
        params.flags = ZOV_LOAD_ACCEPT_DAMAGED;
        QCOMPARE(load(path, &bitmap, params), ZOV_OK);
        QCOMPARE(bitmap.data[1], 'b');
        params.progress = [](int, int, void *) { return 1; };
        QCOMPARE(load(path, &bitmap, params), ZOV_ABORTED);
    }

    void transparencyIsComposedOnRequest()
    {
        for (const char *name : { "rgba.png", "palette-alpha.png", "palette-key.png", "grey-key.png" }) {
            const QString path = testing::dataPath("read/png/") + name;
            QImage expected(QImage(path).size(), QImage::Format_RGB32);
            expected.fill(qRgb(100, 100, 100));
            // The reference picture lies beside the source under the same name with a second
            // ".png". The painter is a temporary, so it has finished before the image is compared.
            QPainter(&expected).drawImage(0, 0, QImage(path + ".png"));
            ZOV_LOAD_PARAMS params = loadParams();
            params.flags = ZOV_LOAD_NO_ALPHA;
            params.backgroundLevel = 100;
            ZovScopedBitmap bitmap;
            QCOMPARE(load(path, &bitmap, params), ZOV_OK);
            QVERIFY2(difference(imageOf(bitmap), expected).largest <= 1, name);
        }
    }

    void saveKeepsLinksAndPermissions()
    {
        const QString real = folder.filePath("real.ppm"), link = folder.filePath("link.ppm");
        QVERIFY(testing::writeFile(real, "old"));
        QVERIFY(QFile::setPermissions(real, QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup));
        // Read back instead of reusing the flags set above, because Qt also reports the rights of
        // the current user.
        const QFile::Permissions permissions = QFile::permissions(real);
        QVERIFY(QFile::link("real.ppm", link));
        ZovScopedBitmap bitmap;
        fill(&bitmap, gradient(9, 7));
        // The pixels are declared to start at the bottom right, so the upright file must show the
        // gradient mirrored both ways.
        bitmap.origin = ZOV_ORIGIN_BOTTOM | ZOV_ORIGIN_RIGHT;
        QCOMPARE(zovSaveBitmap(QFile::encodeName(link), &bitmap, nullptr), ZOV_OK);
        QVERIFY(QFileInfo(link).isSymLink());
        QCOMPARE(QFile::permissions(real), permissions);
        QCOMPARE(difference(QImage(real), gradient(9, 7).mirrored(true, true)).largest, 0);
    }

    void saveTypesChooseAndRefuse()
    {
        ZovScopedBitmap bitmap;
        fill(&bitmap, gradient(9, 7));
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        const QByteArray path = QFile::encodeName(folder.filePath("typed.unknown"));
        QCOMPARE(zovSaveBitmap(path, &bitmap, &params), ZOV_NO_WRITER);

        params.formatIndex = zovGetFormatIndexByName("pnm");
        params.flags = ZOV_SAVE_DEFAULT_EXTENSION;
        params.pnmAscii = 1;
        zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_16_COLORS);
        QCOMPARE(zovSaveBitmap(path, &bitmap, &params), ZOV_TYPE_NOT_WRITABLE);
        zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_BINARY);
        QCOMPARE(zovSaveBitmap(path, &bitmap, &params), ZOV_OK);
        // The extension has been replaced by the one for bitmaps of two colours. In plain PBM a 1
        // is black.
        QVERIFY(testing::readFile(folder.filePath("typed.pbm")).startsWith("P1\n9 7\n1 1 "));
        QCOMPARE(difference(QImage(folder.filePath("typed.pbm")), imageOf(bitmap)).largest, 0);
    }

    void pagesReplaceTheFileOnlyAtTheEnd()
    {
        const QString path = folder.filePath("pages.tif");
        QVERIFY(testing::writeFile(path, "old"));
        ZovScopedBitmap bitmap;
        fill(&bitmap, gradient(9, 7));
        // The cancelled round has to come first: both rounds expect the old content, and the
        // second one replaces it.
        for (const bool cancelled : { true, false }) {
            void *handle;
            QCOMPARE(zovMultiPageBegin(&handle, QFile::encodeName(path), 2, nullptr), ZOV_OK);
            // Begin was given 2, so the third add is refused although the bitmap is the same. The
            // refusal must not spoil the two pages already added.
            for (const int status : { ZOV_OK, ZOV_OK, ZOV_TYPE_NOT_WRITABLE })
                QCOMPARE(zovMultiPageAddBitmap(handle, &bitmap), status);
            if (cancelled)
                zovMultiPageCancel(handle);
            QCOMPARE(testing::readFile(path), "old");
            if (!cancelled)
                QCOMPARE(zovMultiPageEnd(handle), ZOV_OK);
        }
        ZOV_FILEINFO info;
        QCOMPARE(zovGetFileInformation(QFile::encodeName(path), -1, 0, &info), ZOV_OK);
        QCOMPARE(info.imageCount, 2);
        // The names start with a dot, so QDir::Hidden is needed to see them. The check covers
        // leftovers of both rounds.
        QVERIFY(QDir(folder.path()).entryList({ ".*.tmp" }, QDir::Files | QDir::Hidden).isEmpty());
    }

private:
    static QImage readRaw(ZOV_IMAGE_HEADER header, const QByteArray &bytes)
    {
        const ZovStreamPtr stream(zovOpenMemoryStream(bytes.data(), bytes.size()));
        const auto reader = [&](ZOV_STREAM *in, ZOV_LOAD_CONTEXT *ctx) {
            // If zovLoadBegin fails, zovLoadEnd is not called; once it has succeeded, zovLoadEnd
            // runs even when reading the lines fails.
            if (int status = zovLoadBegin(ctx, &header))
                return status;
            const int status = zovReadRawLines(in, ctx, &header);
            zovLoadEnd(ctx);
            return status;
        };
        ZovScopedBitmap bitmap;
        return zovLoadWithReader(stream.get(), reader, &bitmap, nullptr) ? QImage() : imageOf(bitmap);
    }

    QTemporaryDir folder;
};

TEST_CLASS(DispatchTest)
#include "dispatch_test.moc"
