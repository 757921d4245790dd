// Writers for old computers, handhelds, phones and printers: what others make of their files, and
// pictures that a field of theirs cannot hold.
#include "tests/libzov/judges.h"

class DeviceWritersTest : public JudgedTest {
    Q_OBJECT

    static void makeBitmap(int width, int height, int mode, ZOV_BITMAP *bitmap)
    {
        makePicture("a.ppm", width, height);
        QCOMPARE(load("a.ppm", bitmap), ZOV_OK);
        // Without a second bitmap the conversion happens in place, so the caller gets the reduced
        // picture. A failed check in this helper is recorded but returns from the helper alone.
        QCOMPARE(zovChangeColorDepth(bitmap, nullptr, mode), ZOV_OK);
    }

    static int save(const char *path, const char *format, const ZOV_BITMAP &bitmap)
    {
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        // The writer is chosen by its name here, which is why paths without an extension, such as
        // "fits" or "again", can be used below.
        params.formatIndex = int16_t(zovGetFormatIndexByName(format));
        return zovSaveBitmap(path, &bitmap, &params);
    }

private slots:
    void othersReadOurFiles_data()
    {
        QTest::addColumn<QByteArray>("format");
        QTest::addColumn<QByteArray>("name");
        QTest::addColumn<int>("mode");
        QTest::addColumn<int>("tolerance");
        QTest::newRow("palm, black and white") << QByteArray("palm") << QByteArray("a.pdb") << int(ZOV_TO_BINARY) << 0;
        QTest::newRow("palm, 4 greys") << QByteArray("palm") << QByteArray("a.pdb") << int(ZOV_TO_4_GREYS) << 0;
        QTest::newRow("palm, 16 greys") << QByteArray("palm") << QByteArray("a.pdb") << int(ZOV_TO_16_GREYS) << 0;
        QTest::newRow("phone logo") << QByteArray("otb") << QByteArray("a.otb") << int(ZOV_TO_BINARY) << 0;
        // The other rows must match exactly; this one may deviate, as its blocks store colours
        // with loss.
        QTest::newRow("texture") << QByteArray("dds") << QByteArray("a.dds") << int(ZOV_TO_RGB) << 160;
    }
    void othersReadOurFiles()
    {
        QFETCH(QByteArray, format);
        QFETCH(QByteArray, name);
        QFETCH(int, mode);
        QFETCH(int, tolerance);
        ZovScopedBitmap bitmap;
        // 75 pixels fill no whole number of bytes: 9 bytes and 3 bits at 1 bit each, 18.75 bytes
        // at 2 bits, 37.5 at 4. The texture's blocks of 4x4 don't divide 75 or 41 either, so that
        // padding is put to the test.
        makeBitmap(75, 41, mode, &bitmap);
        QCOMPARE(save(name, format, bitmap), ZOV_OK);
        // A reader may deliver the padding as well. The crop cuts its picture to the size that was
        // saved, so that both sides have equally many pixels.
        const int off = distance(judgedRgba(name + " -crop 75x41+0+0"), rgbaOf(&bitmap));
        QVERIFY2(off <= tolerance, qPrintable(QString::number(off)));
    }

    void whatDoesNotFitIsRefused_data()
    {
        QTest::addColumn<QByteArray>("format");
        QTest::addColumn<QSize>("fits");
        QTest::addColumn<QSize>("tooLarge");
        // Some limits concern the amount of data and not a side. At 80 bytes a row, 800 rows make
        // 64000 bytes and 840 make 67200, on both sides of 65535. The next row does the same with
        // 100 bytes: 65000 against 66000.
        QTest::newRow("psion3") << QByteArray("psion3") << QSize(640, 800) << QSize(640, 840);
        QTest::newRow("ti") << QByteArray("ti") << QSize(800, 650) << QSize(800, 660);
        QTest::newRow("grob") << QByteArray("grob") << QSize(4000, 1000) << QSize(4000, 1100);
        // 255 is the largest side that a single byte can hold; the next format has the same limit
        // for its height.
        QTest::newRow("nlm") << QByteArray("nlm") << QSize(255, 9) << QSize(256, 9);
        QTest::newRow("otb") << QByteArray("otb") << QSize(9, 255) << QSize(9, 256);
        QTest::newRow("ngg") << QByteArray("ngg") << QSize(65535, 2) << QSize(65536, 2);
        // 65520 is the last multiple of 16 that 16 bits can hold. One pixel more, rounded up to
        // such a multiple, would be 65536.
        QTest::newRow("palm") << QByteArray("palm") << QSize(65520, 2) << QSize(65521, 2);
        // This is no upper limit: everyScreenOfTheAtari saves 1280x960 in black and white, while
        // 641x400 is refused because it is not the size of a screen.
        QTest::newRow("degas") << QByteArray("degas") << QSize(640, 400) << QSize(641, 400);
    }
    void whatDoesNotFitIsRefused()
    {
        QFETCH(QByteArray, format);
        QFETCH(QSize, fits);
        QFETCH(QSize, tooLarge);
        ZovScopedBitmap fitting, large;
        makeBitmap(fits.width(), fits.height(), ZOV_TO_BINARY, &fitting);
        // This save must succeed first. It shows that the format takes black and white, so that
        // the refusal below is due to the size.
        QCOMPARE(save("fits", format, fitting), ZOV_OK);
        makeBitmap(tooLarge.width(), tooLarge.height(), ZOV_TO_BINARY, &large);
        QCOMPARE(save("too-large", format, large), ZOV_TYPE_NOT_WRITABLE);
        QVERIFY(!QFile::exists("too-large"));
    }

    void everyScreenOfTheAtari_data()
    {
        // Stands for a missing conversion mode; the test tells it by its being zero and lets
        // another program reduce the colours.
        constexpr int fourColors = 0;
        QTest::addColumn<QSize>("size");
        QTest::addColumn<int>("mode");
        // A file has 2 bytes, 2 more for each palette entry, and the pixels. For pi1 that is 2 +
        // 16 * 2 + 320 * 200 / 2 = 32034, for pi4 2 + 256 * 2 + 153600 = 154114, and for pi6 2 + 2
        // * 2 + 153600 = 153606.
        QTest::addColumn<int>("fileSize");
        QTest::newRow("pi1") << QSize(320, 200) << int(ZOV_TO_16_COLORS) << 32034;
        QTest::newRow("pi2") << QSize(640, 200) << fourColors << 32034;
        QTest::newRow("pi3") << QSize(640, 400) << int(ZOV_TO_BINARY) << 32034;
        QTest::newRow("pi4") << QSize(320, 480) << int(ZOV_TO_256_COLORS) << 154114;
        QTest::newRow("pi5") << QSize(640, 480) << int(ZOV_TO_8_COLORS) << 153634;
        QTest::newRow("pi6") << QSize(1280, 960) << int(ZOV_TO_BINARY) << 153606;
    }
    void everyScreenOfTheAtari()
    {
        QFETCH(QSize, size);
        QFETCH(int, mode);
        QFETCH(int, fileSize);
        const QByteArray path = QByteArray("screen.") + QTest::currentDataTag();
        ZovScopedBitmap bitmap, back;
        if (mode) {
            makeBitmap(size.width(), size.height(), mode, &bitmap);
        } else {
            makePicture("a.ppm", size.width(), size.height());
            run("convert a.ppm -colors 4 a.gif");
            QCOMPARE(load("a.gif", &bitmap), ZOV_OK);
        }
        QCOMPARE(save(path, "degas", bitmap), ZOV_OK);
        QCOMPARE(QFileInfo(path).size(), qint64(fileSize));
        QCOMPARE(load(path, &back), ZOV_OK);
        // The machines have 8 or 16 levels of each colour.
        const int off = distance(rgbaOf(&back), rgbaOf(&bitmap));
        // With 16 levels the steps from 0 to 255 are 17 wide, so rounding moves a value by 8.5 at
        // most. Black and white are the end points of the scale and must come back exactly.
        QVERIFY2(off <= (mode == ZOV_TO_BINARY ? 0 : 9), qPrintable(QString::number(off)));
        // What one of them can show stays as it is.
        ZovScopedBitmap again;
        // The loaded picture has its colours rounded already, so a second save must give the same
        // bytes. A difference would mean that colours drift with each save.
        QCOMPARE(save("again", "degas", back), ZOV_OK);
        QCOMPARE(testing::readFile("again"), testing::readFile(path));
    }

    // Textures of kinds that have no decoder here go to an add-on program, whose place another one takes.
    void addOnConvertsTextures()
    {
        constexpr int bc7 = 98;
        // 4 bytes of signature, 124 of header and 20 of the DX10 extension make 148; the 16 that
        // follow are a single block of 4x4 pixels.
        QByteArray texture(148 + 16, 0);
        texture.replace(0, 4, "DDS ").replace(84, 4, "DX10");
        // The low bytes of height and width, which are little-endian. The rest of these fields is
        // zero from the constructor.
        texture[12] = texture[16] = 4;
        texture[88] = 32; // bits, for programs that don't know the newer fields
        texture[128] = bc7;
        QVERIFY(testing::writeFile("it's \"new\".dds", texture));
        ZovScopedBitmap bitmap;
        // Without the add-on the file is recognized but can't be decoded, hence bad data and not
        // an unknown format.
        QCOMPARE(load("it's \"new\".dds", &bitmap), ZOV_BAD_DATA);

        makePicture("a.ppm", 4, 4);
        run("mkdir addons; convert a.ppm addons/result.png; cat > addons/texconv << 'END'\n#!/bin/sh\n"
            "while [ \"$1\" != -o ]; do shift; done\ntest -s \"$3\" && cp \"${0%/*}/result.png\" \"$2/picture.png\"\n"
            "END\nchmod +x addons/texconv");
        zovSetPluginFolder(QFile::encodeName(QDir::current().filePath("addons")));
        QCOMPARE(load("it's \"new\".dds", &bitmap), ZOV_OK);
        QCOMPARE(distance(rgbaOf(&bitmap), judgedRgba("a.ppm")), 0);
        // The folder is a setting of the library and not of a single load, so it is reset for the
        // tests that follow.
        zovSetPluginFolder(nullptr);
    }

    void impossibleTexturesAreRefused()
    {
        // A field of four such bytes reads as 0x7F7F7F7F, about 2.1 billion. Width times height is
        // then close to 2^62, far beyond what 32 bits can hold.
        const QByteArray large(400, 0x7F); // all sides have 31 bits
        // Three little-endian numbers: 1, 200 and 1. They replace the huge values at byte 180 of
        // the second file, and 200 lies within its 400 bytes.
        const QByteArray table = QByteArray::fromHex("01000000 C8000000 01000000");
        for (const QByteArray &file : { QByteArray(large).replace(0, 4, "DDS "),
                 QByteArray(large).replace(0, 8, QByteArray::fromHex("49445354 0A000000")).replace(180, 12, table) }) {
            QVERIFY(testing::writeFile("large", file));
            ZovScopedBitmap bitmap;
            QCOMPARE(load("large", &bitmap), ZOV_NOT_THIS_FORMAT);
        }
    }

    void printerJobs()
    {
        ZovScopedBitmap bitmap;
        // Ten pixels a row need two bytes, filled from the highest bit. The first row, 10000000
        // 01, becomes 80 40, and the second, 01000000 10, becomes 40 80.
        testing::writeFile("a.pbm", "P1 10 2 1 0 0 0 0 0 0 0 0 1  0 1 0 0 0 0 0 0 1 0");
        QCOMPARE(load("a.pbm", &bitmap), ZOV_OK);
        bitmap.xDpi = bitmap.yDpi = 300;
        QCOMPARE(save("a.pcl", "pcl", bitmap), ZOV_OK);
        // The literal is split before the E, which would otherwise be read as a further digit of
        // the hexadecimal escape.
        const QByteArray start = "\x1B"
                                 "E\x1B&l0O\x1B&l0E\x1B&l2A\x1B*p0x0Y\x1B*t300R";
        const QByteArray end = "\x1B*rC\x1B&l0H\x1B"
                               "E";
        // A printer's 1 is black, as in the file that was loaded.
        QCOMPARE(testing::readFile("a.pcl"),
            start + "\x1B*r10s2T\x1B*r1A\x1B*b0M" + "\x1B*b2W\x80\x40" + "\x1B*b2W\x40\x80" + end);

        // The nine letters are the three pixels' bytes, so they can be found again in the job as
        // they are.
        testing::writeFile("a.ppm", "P6 3 1 255\nabcdefghi");
        ZovScopedBitmap colored;
        QCOMPARE(load("a.ppm", &colored), ZOV_OK);
        QCOMPARE(save("a.pcl", "pcl", colored), ZOV_OK);
        const QByteArray job = testing::readFile("a.pcl");
        // The length is given because the six bytes begin with a zero, where a plain literal would
        // end.
        QVERIFY(
            job.contains("\x1B*r3s1T\x1B*t3h1V\x1B*v6W" + QByteArray("\0\3\0\x08\x08\x08", 6) + "\x1B*r2A\x1B*b0M"));
        // The single row of 3 * 3 = 9 bytes is stored uncompressed and directly before the closing
        // sequence.
        QVERIFY(job.endsWith("\x1B*b9Wabcdefghi" + end));
    }
};

// Q_OBJECT in a source file needs the include below: moc writes the class's meta-object there,
// through which Qt Test finds the private slots and their _data functions.
TEST_CLASS(DeviceWritersTest)
#include "devicewriters_test.moc"
