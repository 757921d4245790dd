// What a pair of files in tests/read/ cannot show of the formats of studios, clinics and laboratories:
// the user's choices, further images, what is refused and why, and how other programs read our files.
#include "tests/libzov/judges.h"
#include "tests/support/animations.h"

#include <QtEndian>

class ScienceFilesTest : public JudgedTest {
    Q_OBJECT

    static QByteArray card(const char *keyword, const QByteArray &value)
    {
        return (QByteArray(keyword).leftJustified(8) + "= " + value.rightJustified(20)).leftJustified(80);
    }

    static QByteArray fitsHeader(int bits, const QByteArray &more = {}, const char *axes = "2")
    {
        const QByteArray cards = card("SIMPLE", "T") + card("BITPIX", QByteArray::number(bits)) + card("NAXIS", axes)
            + card("NAXIS1", "4") + card("NAXIS2", "1") + more + "END";
        return cards.leftJustified(2880);
    }

    static QByteArray bigEndianWords(std::initializer_list<int> values)
    {
        QByteArray bytes;
        for (const int value : values)
            bytes.append(char(value >> 8)).append(char(value));
        return bytes;
    }

    static QByteArray greysOf(const char *path, const ZOV_LOAD_PARAMS &params)
    {
        ZovScopedBitmap bitmap;
        if (zovLoadBitmap(path, &bitmap, &params) || zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_256_GREYS))
            return {};
        return QByteArray(reinterpret_cast<const char *>(zovRow(&bitmap, 0)), bitmap.width);
    }

    static int save(const char *from, const char *to, ZOV_SAVE_PARAMS params)
    {
        ZovScopedBitmap bitmap;
        const int status = load(from, &bitmap);
        return status ? status : zovSaveBitmap(to, &bitmap, &params);
    }

private slots:
    void initTestCase() { makePicture("a.ppm", 37, 21); }

    void saysWhyItRefuses_data()
    {
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<QByteArray>("message");
        const auto row = [](const char *name, const QByteArray &content, const char *message) {
            QTest::newRow(name) << content << QByteArray(message);
        };
        row("doubles.fits", fitsHeader(-64), "FITS: Bad Bits Per Pixel !");
        row("empty.fits", fitsHeader(8, {}, "0"), "FITS: Does not contain any image !");
        row("line.fits", fitsHeader(8, {}, "1"), "FITS: Bad z dimension !");
        row("strange.xcf", QByteArray("gimp xcf v010\0\0\0\0\4\0\0\0\4\0\0\0\0\0\0\1\x90", 30),
            "XCF : Unknown precision");
        row("short.cloe", QByteArray("CLOEII\x8B\x8B\x0F\x01", 10).leftJustified(64, '\0'), "Cloe : Bad format !");
        row("big.dcm", QByteArray(128, '\0') + QByteArray("DICM\2\0\x10\0UI\x13\0", 12) + "1.2.840.10008.1.2.2",
            "DICOM : No support for big endian !");
        row("lines.vicar", "LBLSIZE=200 FORMAT='BYTE' ORG='BIL' NL=4 NS=4 NB=3 \n" + QByteArray(300, '\0'),
            "VICAR : Interleaved bands !");
        row("packed.pds",
            "PDS_VERSION_ID = PDS3\r\nRECORD_BYTES = 100\r\nLABEL_RECORDS = 3\r\nENCODING_TYPE = \"HUFFMAN\"\r\n"
            "LINES = 4\r\nLINE_SAMPLES = 4\r\nEND\r\n",
            "PDS: Can't load compressed files!");
        row("packed.iff",
            QByteArray("FOR4\0\0\0\x30"
                       "CIMGTBHD\0\0\0\x18\0\0\0\x20\0\0\0\x20\0\1\0\1\0\0\0\3\0\0\0\1\0\0\0\2"
                       "FOR4\0\0\0\4TBMP",
                56),
            "TDI : Unknown Compression type !");
        row("packedtoo.iff",
            QByteArray("FOR4\0\0\0\x38"
                       "CIMGTBHD\0\0\0\x20\0\0\0\x20\0\0\0\x20\0\1\0\1\0\0\0\3\0\0\0\0\0\0\0\2\0\0\0\0\0\0\0\0"
                       "FOR4\0\0\0\4TBMP",
                64),
            "TDI : Unknown Compression type !");
        row("vectors.psp", QByteArray("Paint Shop Pro Image File\n\0\0\0\0\0\0\2\0\0\0", 36), "PSP : Bad Version !");
    }
    void saysWhyItRefuses()
    {
        QFETCH(QByteArray, content);
        QFETCH(QByteArray, message);
        const char *name = QTest::currentDataTag();
        QVERIFY(testing::writeFile(name, content));
        ZovScopedBitmap bitmap;
        QCOMPARE(load(name, &bitmap), ZOV_BAD_DATA);
        QCOMPARE(QByteArray(zovGetLastLoadMessage()), message);
    }

    void sizesThatNoFileHoldsTakeNoMemory_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<int>("offset");
        QTest::addColumn<QByteArray>("sizes");
        const QByteArray littleWords("\x30\x75\x30\x75", 4), littleLongs("\x30\x75\0\0\x30\x75\0\0", 8);
        const QByteArray bigLongs("\0\0\x75\x30\0\0\x75\x30", 8), bigWords("\x75\x30\x75\x30", 4);
        QTest::newRow("dpx") << "dpx/plain.dpx" << 772 << littleLongs;
        QTest::newRow("utah") << "rle/frame.rle" << 6 << littleWords;
        QTest::newRow("maya") << "tdi/tile.iff" << 20 << bigLongs;
        QTest::newRow("xcf") << "xcf/indexed.xcf" << 14 << bigLongs;
        QTest::newRow("flash") << "fi/flash.fi" << 4 << bigWords;
    }
    void sizesThatNoFileHoldsTakeNoMemory()
    {
        QFETCH(QString, file);
        QFETCH(int, offset);
        QFETCH(QByteArray, sizes);
        QByteArray content = testing::readFile(testing::dataPath("read") + '/' + file);
        content.replace(offset, sizes.size(), sizes);
        const QByteArray name = QFileInfo(file).fileName().toUtf8();
        QVERIFY(testing::writeFile(name, content));
        ZovScopedBitmap bitmap;
        QCOMPARE(load(name, &bitmap), ZOV_CORRUPT);
    }

    void theOrderOfDpxColorsIsThatOfRgbFilesOnly()
    {
        constexpr int descriptorAt = 800, packingAt = 804, rgb = 50, cbYCr = 102;
        QByteArray content = testing::readFile(testing::dataPath("read/dpx/plain.dpx"));
        content.replace(packingAt, 2, QByteArray(2, '\0'));
        for (const int descriptor : { rgb, cbYCr }) {
            content[descriptorAt] = char(descriptor);
            QVERIFY(testing::writeFile("order.dpx", content));
            ZOV_LOAD_PARAMS params;
            zovSetDefaultLoadParams(&params);
            QByteArray pixels[2];
            for (const int inRgb : { 0, 1 }) {
                params.dpxInRgb = uint8_t(inRgb);
                ZovScopedBitmap bitmap;
                QCOMPARE(zovLoadBitmap("order.dpx", &bitmap, &params, nullptr), ZOV_OK);
                pixels[inRgb] = rgbaOf(&bitmap);
            }
            QCOMPARE(pixels[0] == pixels[1], descriptor == cbYCr);
        }
    }

    void fitsSamplesAreShownAsTheUserChose()
    {
        // An upper-case exponent is as good as a lower-case one.
        const QByteArray data = bigEndianWords({ -32768, -32768 + 1000, -32768 + 4000, -32768 + 5000 });
        testing::writeFile("words.fits", fitsHeader(16, card("BZERO", "3.2768E+04")) + data.leftJustified(2880, '\0'));
        ZOV_LOAD_PARAMS params;
        zovSetDefaultLoadParams(&params);
        QCOMPARE(greysOf("words.fits", params).toHex(), QByteArray("0033ccff"));
        params.fitsMode = 1;
        QCOMPARE(greysOf("words.fits", params).toHex(), QByteArray("00041013"));
        params.fitsMode = 3;
        QCOMPARE(greysOf("words.fits", params).toHex(), QByteArray("001f3f46"));
    }

    void fitsWithoutClipsShowsItsOwnRange()
    {
        const auto longs = [](std::initializer_list<qint32> values) {
            QByteArray bytes(int(4 * values.size()), '\0');
            char *at = bytes.data();
            for (const qint32 value : values) {
                qToBigEndian(value, at);
                at += 4;
            }
            return bytes;
        };
        ZOV_LOAD_PARAMS params;
        zovSetDefaultLoadParams(&params);
        testing::writeFile("long.fits", fitsHeader(32) + longs({ -1000000, 0, 500000, 1000000 }));
        QCOMPARE(greysOf("long.fits", params).toHex(), QByteArray("007fbfff"));
        const QByteArray clips = card("CBLACK", "0") + card("CWHITE", "50000");
        testing::writeFile("long.fits", fitsHeader(32, clips) + longs({ -1000000, 0, 25000, 1000000 }));
        QCOMPARE(greysOf("long.fits", params).toHex(), QByteArray("00007fff"));
    }

    void fitsTellsWhatASavedOneWouldLack_data()
    {
        QTest::addColumn<QByteArray>("cards");
        QTest::addColumn<int>("size");
        QTest::addColumn<uint32_t>("expected");
        QTest::newRow("picture") << card("EXTEND", "T") << 2880 << ZOV_HOLDS_NO_MORE;
        QTest::newRow("observation") << card("TELESCOP", "'Hale'") << 2880 << (ZOV_HOLDS_DOCUMENT | ZOV_HOLDS_NO_MORE);
        QTest::newRow("table") << QByteArray() << 3 * 2880 << ZOV_HOLDS_PICTURES;
    }
    void fitsTellsWhatASavedOneWouldLack()
    {
        QFETCH(QByteArray, cards);
        QFETCH(int, size);
        QFETCH(uint32_t, expected);
        testing::writeFile("holds.fits", fitsHeader(8, cards) + QByteArray(size, '\1'));
        ZOV_FILEINFO info;
        QCOMPARE(zovGetFileInformation("holds.fits", -1, 0, &info), ZOV_OK);
        zovFreeFileInformation(&info);
        QCOMPARE(info.holds, expected);
    }

    // Greys of 36 to 218, as light and as the levels of a screen, and what we write for others
    void lightBecomesWhatAScreenShows()
    {
        const QByteArray greys = QByteArray::fromHex("24486d91b6da");
        testing::writeFile("greys.pgm", "P5 6 1 255 " + greys);
        run("convert greys.pgm -colorspace RGB light.hdr");
        testing::writeFile("levels.hdr",
            "#?RADIANCE\nGAMMA=0.454545\nFORMAT=32-bit_rle_rgbe\n\n-Y 1 +X 6\n"
                + QByteArray::fromHex("9090907e 9090907f dadada7f 91919180 b6b6b680 dadada80"));
        ZOV_LOAD_PARAMS params;
        zovSetDefaultLoadParams(&params);
        QVERIFY(distance(greysOf("light.hdr", params), greys) <= 6); // the screen's curve is not quite a power
        QVERIFY(distance(greysOf("levels.hdr", params), greys) <= 1);

        ZovScopedBitmap bitmap;
        QCOMPARE(load("greys.pgm", &bitmap), ZOV_OK);
        QCOMPARE(zovChangeColorDepth(&bitmap, nullptr, ZOV_TO_RGB), ZOV_OK);
        QCOMPARE(zovSaveBitmap("ours.rad", &bitmap, nullptr), ZOV_OK);
        QCOMPARE(greysOf("ours.rad", params), greys);
        QVERIFY(distance(run("convert hdr:ours.rad -colorspace sRGB -depth 8 gray:-"), greys) <= 6);
        // Our older files hold plain levels behind a header without a signature.
        testing::writeFile(
            "older.rad", QByteArray("FORMAT=32-bit_rle_rgbe\n\n-Y 1 +X 2\n") + "\x80\x80\x80\x80" + "\x90\x90\x90\x7E");
        QCOMPARE(greysOf("older.rad", params).toHex(), QByteArray("8024"));
    }

    void dpxIsWrittenInEitherByteOrder()
    {
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        for (const bool bigEndian : { false, true }) {
            params.dpxByteOrder = bigEndian ? 2 : 0;
            QCOMPARE(save("a.ppm", "a.dpx", params), ZOV_OK);
            const QByteArray written = testing::readFile("a.dpx");
            QCOMPARE(written.left(4), QByteArray(bigEndian ? "SDPX" : "XPDS"));
            const char *size = written.constData() + 16;
            QCOMPARE(int(bigEndian ? qFromBigEndian<quint32>(size) : qFromLittleEndian<quint32>(size)), written.size());
            ZovScopedBitmap bitmap;
            QCOMPARE(load("a.dpx", &bitmap), ZOV_OK);
            QCOMPARE(distance(rgbaOf(&bitmap), judgedRgba("a.ppm")), 0);
        }
    }

    void otherProgramsReadWhatIsWritten_data()
    {
        QTest::addColumn<QString>("name");
        for (const char *name : { "a.dpx", "a.mtv", "a.fits", "a.sct" })
            QTest::newRow(name) << name;
    }
    void otherProgramsReadWhatIsWritten()
    {
        QFETCH(QString, name);
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        run("convert a.ppm -colorspace Gray -type Grayscale grey.pgm");
        const char *source = name == "a.fits" ? "grey.pgm" : "a.ppm";
        QCOMPARE(save(source, name.toUtf8(), params), ZOV_OK);
        // Since an update of security Debian 12's ImageMagick refuses each FITS file, its own too.
        if (name == "a.fits")
            testing::writeFile(name = "fits.pgm", run("fitstopnm -quiet -min 0 -max 255 a.fits | pamflip -topbottom"));
        // ImageMagick takes the light of every film scan for linear, and would undo that.
        QCOMPARE(distance(judgedRgba(name + " -set colorspace sRGB"), judgedRgba(source)), 0);
    }

    void layersAndFramesAreImages()
    {
        const QString folder = testing::dataPath("read");
        ZOV_FILEINFO info;
        ZovScopedBitmap bitmap;
        QCOMPARE(load(QFile::encodeName(folder + "/fli/film.flc"), &bitmap, 0, &info, 2), ZOV_OK);
        zovFreeFileInformation(&info);
        QCOMPARE(info.imageCount, 3);
        std::deque<AnimationFrame> frames;
        QCOMPARE(loadFrames(zovLoadAnimationFli, QFile::encodeName(folder + "/fli/film.flc"), &frames), ZOV_OK);
        QCOMPARE(frames.size(), size_t(3));
        QCOMPARE(distance(rgbaOf(&frames[2].bitmap), rgbaOf(&bitmap)), 0);
        QVERIFY(distance(rgbaOf(&frames[0].bitmap), rgbaOf(&bitmap)) > 0);
    }

    void filesTellWhatTheyHoldBesides_data()
    {
        QTest::addColumn<uint32_t>("expected");
        QTest::newRow("afphoto") << ZOV_HOLDS_DOCUMENT;
        QTest::newRow("mdl") << ZOV_HOLDS_DOCUMENT;
        QTest::newRow("k25") << ZOV_HOLDS_RAW;
        QTest::newRow("xcf") << (ZOV_HOLDS_LAYERS | ZOV_HOLDS_NO_MORE);
        QTest::newRow("dicom") << ZOV_HOLDS_DOCUMENT;
        QTest::newRow("fits") << ZOV_HOLDS_NO_MORE;
    }
    void filesTellWhatTheyHoldBesides()
    {
        QFETCH(uint32_t, expected);
        const QDir folder(testing::dataPath("read") + '/' + QTest::currentDataTag());
        const QStringList files = folder.entryList(QDir::Files);
        QVERIFY(!files.isEmpty());
        ZOV_FILEINFO info;
        QCOMPARE(zovGetFileInformation(QFile::encodeName(folder.filePath(files.first())), -1, 0, &info), ZOV_OK);
        zovFreeFileInformation(&info);
        QCOMPARE(info.holds, expected);
    }

    void coloursBecomeThreeGrids()
    {
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        params.formatIndex = int16_t(zovGetFormatIndexByName("arcib"));
        QCOMPARE(save("a.ppm", "map.hdr", params), ZOV_OK);
        QVERIFY(!QFile::exists("map.hdr"));
        ZovScopedBitmap red;
        ZOV_LOAD_PARAMS loadParams;
        zovSetDefaultLoadParams(&loadParams);
        loadParams.formatIndex = params.formatIndex;
        QCOMPARE(zovLoadBitmap("map_red.hdr", &red, &loadParams), ZOV_OK);
        QCOMPARE(distance(rgbaOf(&red), judgedRgba("a.ppm -channel R -separate")), 0);
    }
};

TEST_CLASS(ScienceFilesTest)
#include "sciencefiles_test.moc"
