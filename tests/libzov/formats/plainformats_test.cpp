// What a pair of files in tests/read/ cannot show: animations, pages, parameters and limits.
#include "tests/libzov/judges.h"
#include "tests/support/animations.h"

#include <QDataStream>

#include <cstring>

// The tests build small files with other programs or by hand, load them and compare plain RGBA
// bytes. Frames and pages are joined into one array, so that a single comparison covers their
// pixels and their order.
class PlainFormatsTest : public JudgedTest {
    Q_OBJECT

    struct Animation {
        QByteArray pixels; // of all frames; what is invisible is black
        // In milliseconds, one for each frame.
        QList<int> delays;
    };

    // Programs differ in the colour that they leave in fully transparent pixels. Setting those to
    // zero on both sides keeps this from counting as a difference; partly transparent pixels stay
    // as they are.
    static QByteArray visible(QByteArray rgba)
    {
        for (int at = 0; at < rgba.size(); at += 4) {
            if (!rgba.at(at + 3))
                rgba.replace(at, 4, QByteArray(4, 0));
        }
        return rgba;
    }

    static double meanDistance(const QByteArray &a, const QByteArray &b)
    {
        double sum = 0;
        for (int i = 0; i < std::min(a.size(), b.size()); ++i)
            sum += std::abs(uint8_t(a[i]) - uint8_t(b[i]));
        // Arrays of different sizes give 256, more than any mean of byte differences can reach, so
        // they fail each upper limit. Two empty ones give 0 / 0, which is not a number and passes
        // no comparison either.
        return a.size() == b.size() ? sum / a.size() : 256;
    }

    static Animation play(ZovAnimationLoader loader, const char *path)
    {
        Animation animation;
        std::deque<AnimationFrame> frames;
        // The loader's status is not passed on: a damaged file shows by the number of frames that
        // came before the damage.
        loadFrames(loader, path, &frames);
        for (AnimationFrame &frame : frames) {
            animation.pixels += visible(rgbaOf(&frame.bitmap));
            animation.delays += frame.delay;
        }
        return animation;
    }

    static QByteArray pixelsOf(const char *path, int image = 0)
    {
        ZovScopedBitmap bitmap;
        // A failed load gives an empty array, which can't equal the pixels that a test expects.
        return load(path, &bitmap, 0, nullptr, image) ? QByteArray() : rgbaOf(&bitmap);
    }

    static QByteArray littleEndian(std::initializer_list<quint32> values)
    {
        QByteArray bytes;
        QDataStream out(&bytes, QIODevice::WriteOnly);
        // QDataStream writes big-endian numbers unless told otherwise. Each value takes four
        // bytes.
        out.setByteOrder(QDataStream::LittleEndian);
        for (const quint32 value : values)
            out << value;
        return bytes;
    }

    static ZOV_SAVE_PARAMS saveParams(const char *format)
    {
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        params.formatIndex = int16_t(zovGetFormatIndexByName(format));
        return params;
    }

private slots:
    void initTestCase()
    {
        makePicture("a.ppm", 38, 22);
        // The same size with other contents, so that pages in the wrong order are noticed.
        run("convert a.ppm -flip b.ppm");
    }

    // Other programs have written it, and another save keeps it where they find it.
    void gifKeepsXmp()
    {
        run("convert a.ppm titled.gif && exiftool -q -overwrite_original -XMP-dc:Title='The Sea' titled.gif");
        ZovScopedBitmap bitmap;
        QCOMPARE(load("titled.gif", &bitmap, ZOV_LOAD_METADATA), ZOV_OK);
        QVERIFY(zovHasMetadataBlock(bitmap.metadata, ZOV_BLOCK_XMP));
        const ZOV_SAVE_PARAMS params = saveParams("gif");
        QCOMPARE(zovSaveBitmap("again.gif", &bitmap, &params), ZOV_OK);
        QCOMPARE(run("exiftool -s3 -XMP-dc:Title again.gif"), "The Sea\n");
        // The added block must not change the picture, neither its colours nor its transparency.
        QCOMPARE(run("convert again.gif rgba:-"), run("convert titled.gif rgba:-"));
    }

    void gifFramesAreComposedWithTheirDisposal()
    {
        // Red fills the canvas. Lime is taken back to what was there before, so blue appears on
        // plain red; blue's area is then cleared, and the white line with its transparent
        // surroundings is drawn over the hole. An error in either disposal shows in the following
        // frame.
        run("convert -delay 7 -dispose None -page 20x12+0+0 -size 20x12 xc:red "
            "-delay 20 -dispose Previous -page +2+3 -size 6x5 xc:lime -dispose Background -page +9+1 xc:blue "
            "-dispose None -page +11+4 '(' xc:none -fill white -draw 'line 0,0 5,0' ')' a.gif");
        const Animation gif = play(zovLoadAnimationGif, "a.gif");
        // The file counts in hundredths of a second: 7 becomes 70 and 20 becomes 200, which holds
        // for the frames after it too.
        QCOMPARE(gif.delays, QList<int>({ 70, 200, 200, 200 }));
        QCOMPARE(gif.pixels, visible(judgedRgba("a.gif -coalesce")));
        // Loading a single image by its index must give the composed frame as well, not just the
        // small part that is stored. The last frame takes 20 * 12 * 4 = 960 bytes.
        QCOMPARE(visible(pixelsOf("a.gif", 3)), gif.pixels.right(20 * 12 * 4));

        // Without its last 8 bytes the file ends within the fourth frame. The three whole ones
        // must still be delivered.
        testing::writeFile("cut.gif", testing::readFile("a.gif").chopped(8));
        QCOMPARE(play(zovLoadAnimationGif, "cut.gif").delays.size(), 3);
    }

    void jifPlaysItsImages()
    {
        run("convert a.ppm -colors 3 few.gif");
        ZovScopedBitmap bitmap;
        QCOMPARE(load("few.gif", &bitmap), ZOV_OK);
        const ZOV_SAVE_PARAMS params = saveParams("jif");
        QCOMPARE(zovSaveBitmap("a.jif", &bitmap, &params), ZOV_OK);
        // 13 bytes of header and a palette of 4 entries with 3 bytes each, as three colours need
        // two bits. What follows is the image, which can be appended a second time.
        const QByteArray one = testing::readFile("a.jif"), image = one.mid(13 + 3 * 4);
        // An extension with two bytes of data that look like the mark of an image, 2c. A reader
        // that searches for this mark instead of skipping the block by its length would stumble
        // here.
        const QByteArray unknownExtension = QByteArray::fromHex("2101 02 2c2c 00");
        // The control block holds a delay of 05 00, little-endian, so 5 hundredths or 50 ms. The
        // first image has no such block and gets 0.
        testing::writeFile("a.jif", one + unknownExtension + QByteArray::fromHex("21f9 04 00050000 00") + image);
        const Animation jif = play(zovLoadAnimationJif, "a.jif");
        QCOMPARE(jif.delays, QList<int>({ 0, 50 }));
        QCOMPARE(jif.pixels, judgedRgba("few.gif few.gif"));
    }

    void animatedCursorsHoldIcons()
    {
        // The corner's colour is made transparent, so that the icons' masks are tested too; the
        // mirrored copy tells the two frames apart.
        run("convert a.ppm -colors 8 -fill none -draw 'color 0,0 replace' a.ico; convert a.ico -flop b.ico");
        QByteArray frames = "fram";
        for (const char *name : { "a.ico", "b.ico" }) {
            const QByteArray icon = testing::readFile(name);
            frames += "icon" + littleEndian({ quint32(icon.size()) }) + icon;
        }
        // The first 36 is the length of the chunk, whose nine numbers follow: their own size, 2
        // frames, 2 steps, four zeros, the rate and a flag for icons. The rate counts sixtieths of
        // a second, so 6 gives 100 ms. The length of LIST includes its type, "fram".
        const QByteArray form = "ACONanih" + littleEndian({ 36, 36, 2, 2, 0, 0, 0, 0, 6, 1 }) + "LIST"
            + littleEndian({ quint32(frames.size()) }) + frames;
        testing::writeFile("a.ani", "RIFF" + littleEndian({ quint32(form.size()) }) + form);
        const Animation ani = play(zovLoadAnimationAni, "a.ani");
        QCOMPARE(ani.delays, QList<int>({ 100, 100 }));
        QCOMPARE(ani.pixels, visible(judgedRgba("a.ico b.ico")));
        QCOMPARE(pixelsOf("a.ani", 1), pixelsOf("b.ico"));
    }

    void clipboardFilesHoldABitmap()
    {
        run("convert a.ppm -colors 200 -compress none bmp3:a.bmp");
        // A BMP file begins with a header of 14 bytes that the clipboard's form of a bitmap
        // doesn't have.
        const QByteArray dib = testing::readFile("a.bmp").mid(14);
        // The header has 2 + 2 + 2 + 4 + 4 = 14 bytes: a signature, the number of entries, and for
        // the one entry its type, length and position. The position is therefore 14, directly
        // behind it.
        testing::writeFile(
            "a.clp", QByteArray::fromHex("50c3 0100 0800") + littleEndian({ quint32(dib.size()), 14 }) + dib);
        QCOMPARE(pixelsOf("a.clp"), judgedRgba("a.bmp"));
    }

    void fuzzyBitmapsSkipTheirPadding()
    {
        QByteArray header = QByteArray("%bitmap").leftJustified(8, 0);
        for (const char *number : { "1", "2", "3", "8", "8" }) // width, height, planes, bits
            header += QByteArray(number).leftJustified(8, 0);
        for (const char *number : { "2", "4", "0" }) // lengths of a row, a plane and the palette
            header += QByteArray(number).leftJustified(12, 0);
        // A row has one pixel and one byte of padding, the dash, and the planes follow each other.
        // The small letters come first in the file but last in the result, as rows are stored from
        // the bottom up.
        testing::writeFile("a.fbm", header.leftJustified(256, 0) + "r-R-g-G-b-B-");
        QCOMPARE(pixelsOf("a.fbm"), "RGB\xFFrgb\xFF");
    }

    void headerlessFilesFollowTheParameters()
    {
        const struct {
            const char *format;
            int colorType, layout, bits;
            const char *judge; // writes the same bytes
            int tolerance;
        } cases[] = {
            { "raw", 0, 0, 24, "convert a.ppm rgb:-", 0 },
            { "raw", 1, 0, 24, "convert a.ppm bgr:-", 0 },
            { "raw", 2, 1, 32, "convert a.ppm -alpha opaque -interlace line rgba:-", 0 },
            { "raw", 3, 0, 32, "ffmpeg -v error -i a.ppm -pix_fmt abgr -f rawvideo -", 0 },
            { "raw", 4, 0, 32, "ffmpeg -v error -i a.ppm -pix_fmt argb -f rawvideo -", 0 },
            { "raw", 1, 1, 24, nullptr, 0 },
            { "raw", 6, 1, 32, nullptr, 0 },
            { "uyvyi", 0, 0, 16, nullptr, 2 },
            { "uyvy", 0, 0, 16, nullptr, 2 },
        };
        // For the formats that need a tolerance: neighbouring pixels share their colour there,
        // which costs little in a smooth picture but much in one with sharp edges. The first
        // gradient is turned by 90 degrees and so has 38x22 pixels like the second.
        run("convert -size 22x38 gradient:#c06030-#4080c0 -rotate 90 '(' -size 38x22 gradient:gray60-gray40 ')' "
            "-compose overlay -composite -depth 8 smooth.ppm");
        for (const auto &c : cases) {
            ZovScopedBitmap bitmap, back;
            QCOMPARE(load(c.tolerance ? "smooth.ppm" : "a.ppm", &bitmap), ZOV_OK);
            ZOV_SAVE_PARAMS saving = saveParams(c.format);
            ZOV_LOAD_PARAMS loading;
            zovSetDefaultLoadParams(&loading);
            loading.formatIndex = saving.formatIndex;
            // The file says nothing about its size or depth, so loading needs the values that the
            // bitmap had at saving.
            loading.rawWidth = bitmap.width;
            loading.rawHeight = bitmap.height;
            loading.rawBitsPerPixel = c.bits;
            // Five bytes stay free before the pixels in the exact cases. The comparison with the
            // judge skips them, and the loader has to skip them too.
            loading.rawOffset = saving.rawOffset = c.tolerance ? 0 : 5;
            loading.rawColorType = saving.rawColorType = int16_t(c.colorType);
            loading.rawLayout = saving.rawLayout = int16_t(c.layout);
            QCOMPARE(zovSaveBitmap("bytes", &bitmap, &saving), ZOV_OK);
            QVERIFY2(!c.judge || testing::readFile("bytes").mid(5) == run(c.judge), c.judge);
            QCOMPARE(zovLoadBitmap("bytes", &back, &loading, nullptr), ZOV_OK);
            // A tolerance of 0 demands identical pixels, since the mean of absolute differences is
            // 0 only then.
            QVERIFY2(meanDistance(rgbaOf(&back), rgbaOf(&bitmap)) <= c.tolerance, c.format);
        }
    }

    void pagesComeBackInTheirOrder()
    {
        const struct {
            const char *path;
            int first, second; // a layered document begins with its merged picture, the last page
        } cases[] = { { "pages.ico", 0, 1 }, { "pages.dcx", 0, 1 }, { "pages.psd", 1, 0 } };
        for (const auto &c : cases) {
            void *file;
            QCOMPARE(zovMultiPageBegin(&file, c.path, 3, nullptr), ZOV_OK);
            for (const char *page : { "a.ppm", "b.ppm" }) {
                ZovScopedBitmap bitmap;
                QCOMPARE(load(page, &bitmap), ZOV_OK);
                QCOMPARE(zovMultiPageAddBitmap(file, &bitmap, nullptr), ZOV_OK);
            }
            // The file is complete only after this call, so it is read no earlier.
            QCOMPARE(zovMultiPageEnd(file), ZOV_OK);
            const QByteArray pages = judgedRgba("a.ppm b.ppm");
            QVERIFY2(pixelsOf(c.path, c.first) + pixelsOf(c.path, c.second) == pages, c.path);
            // The other program must find the pages under the same numbers. For pages.psd, index 1
            // is a.ppm and index 0 is b.ppm, the last page added.
            QVERIFY2(judgedRgba(QString("'%1[%2]' '%1[%3]'").arg(c.path).arg(c.first).arg(c.second)) == pages, c.path);
        }
    }

    void photoshopKeepsMetadataAndServesItsThumbnail()
    {
        makeTaggedPhoto("a.jpg");
        ZovScopedBitmap photo, document, small;
        QCOMPARE(load("a.jpg", &photo, ZOV_LOAD_METADATA), ZOV_OK);
        QCOMPARE(zovSaveBitmap("a.psd", &photo, nullptr), ZOV_OK);
        QCOMPARE(load("a.psd", &document, ZOV_LOAD_METADATA), ZOV_OK);
        // The tags travel from JPEG to PSD and back to JPEG, so the check below covers writing and
        // reading of the PSD alike.
        QCOMPARE(zovSaveBitmap("b.jpg", &document, nullptr), ZOV_OK);
        QCOMPARE(tags("a.psd b.jpg", "-ISO -City -Title"), "400|Oslo|Old\n400|Oslo|Old");

        run("exiftool -q -overwrite_original '-PhotoshopThumbnail<=thumbnail.jpg' a.psd");
        ZOV_LOAD_PARAMS params;
        zovSetDefaultLoadParams(&params);
        params.flags = ZOV_LOAD_REDUCED;
        params.useEmbeddedThumb = 1;
        params.requestedWidth = params.requestedHeight = 60;
        QCOMPARE(zovLoadBitmap("a.psd", &small, &params, nullptr), ZOV_OK);
        // 60 was asked for, but the embedded picture is delivered in its own width.
        QCOMPARE(small.width, 48);
    }

    void savedSelectionIsNoTransparency()
    {
        ZovScopedBitmap bitmap;
        QVERIFY(zovAllocateBitmap(&bitmap, ZOV_RGBA, 4, 1, 1));
        // Transparency is stored over white, and these values survive that exactly.
        const QByteArray pixel = "PF<3";
        // The alpha '3' is 51, a fifth of 255. Over white, 'P' or 80 becomes 255 - 175 / 5 = 220,
        // 'F' becomes 218 and '<' becomes 216, all without rounding. These are the bytes DC, DA
        // and D8 that are replaced further down.
        std::memcpy(bitmap.data, pixel.constData(), 4);
        QCOMPARE(zovSaveBitmap("one.psd", &bitmap, nullptr), ZOV_OK);
        QCOMPARE(judgedRgba("one.psd[0]"), pixel);
        ZovScopedBitmap back;
        ZOV_FILEINFO info;
        QCOMPARE(load("one.psd", &back, 0, &info), ZOV_OK);
        QCOMPARE(info.holds, ZOV_HOLDS_NO_MORE); // the layer that it takes is none of the user's
        void *pages;
        QCOMPARE(zovMultiPageBegin(&pages, "layers.psd", 2, nullptr), ZOV_OK);
        zovMultiPageAddBitmap(pages, &bitmap, nullptr);
        zovMultiPageAddBitmap(pages, &bitmap, nullptr);
        QCOMPARE(zovMultiPageEnd(pages), ZOV_OK);
        QCOMPARE(pixelsOf("layers.psd"), pixel);
        // Some programs store the plain colours.
        const QByteArray file = testing::readFile("layers.psd");
        // At an alpha of 51, a colour over white can't be less than 204. Values of 80, 70 and 60
        // must therefore be plain colours and have to be taken as they are.
        testing::writeFile(
            "layers.psd", QByteArray(file).replace("\xDC", "P").replace("\xDA", "F").replace("\xD8", "<"));
        QCOMPARE(pixelsOf("layers.psd"), pixel);
        // Other programs count their layers upwards, and name the channels: the resolution's resource
        // becomes that of the names.
        const QByteArray square = QByteArray::fromHex("00000000 00000000 00000001 00000001");
        // The two bytes before the rectangle are the number of layers. FF FF is -1, where the sign
        // says that the merged picture's extra channel is its transparency; with 1 that channel is
        // an ordinary saved selection. The expected pixel is then opaque, with the stored colours.
        testing::writeFile("layers.psd",
            QByteArray(file)
                .replace("\xFF\xFF" + square, QByteArray("\0\1", 2) + square)
                .replace("8BIM\x03\xED", "8BIM\x03\xEE"));
        QCOMPARE(pixelsOf("layers.psd"), "\xDC\xDA\xD8\xFF");
    }

    // Formats without a signature share their extensions with archives and texts.
    void otherFilesAreLeftAlone()
    {
        QByteArray noise(50000, 0), text;
        uint32_t state = 1;
        // A fixed start gives the same noise in each run. The highest byte is taken because the
        // low bits of such a generator repeat after short periods.
        for (char &byte : noise)
            byte = char((state = state * 1664525 + 1013904223) >> 24);
        while (text.size() < 20000)
            text += "Line " + QByteArray::number(text.size()) + " of some notes\n";
        for (const char *name : { "film.7z.001", "a.fax", "a.oaz", "a.otb", "a.cut" }) {
            for (const QByteArray &content : { noise, text }) {
                QVERIFY(testing::writeFile(name, content));
                ZovScopedBitmap bitmap;
                // Neither a picture nor an error about bad data will do: the reader has to declare
                // itself not responsible.
                QVERIFY2(load(name, &bitmap) == ZOV_NOT_THIS_FORMAT, name);
            }
        }
    }

    void sidesBeyondAFormatAreRefused()
    {
        for (const bool wide : { true, false }) {
            ZovScopedBitmap grey;
            // Cut to 16 bits, 65539 would become 3, and a small but valid file could result
            // without any error.
            QVERIFY(zovAllocateBitmap(&grey, ZOV_GREY, 4, wide ? 65536 + 3 : 1, wide ? 1 : 65536 + 3));
            for (const char *format : { "gif", "jif", "hru", "tga", "sgi", "iff", "pcx", "dcx", "bmp" }) {
                ZOV_SAVE_PARAMS params = saveParams(format);
                // This variant of the BMP header has sides of 16 bits, so the limit applies to it
                // as well.
                params.os2Header = 1;
                QVERIFY2(zovSaveBitmap("huge", &grey, &params) == ZOV_BAD_ARGUMENT && !QFile::exists("huge"), format);
            }
        }
    }

    void inksGoThroughTheirProfile()
    {
        const QString profiles = "/usr/share/color/icc/ghostscript/";
        run("convert a.ppm -profile " + profiles + "srgb.icc -profile " + profiles + "default_cmyk.icc inks.tif; "
            + "convert inks.tif +profile '*' bare.tif");
        const QByteArray expected = judgedRgba("inks.tif -intent relative -profile " + profiles + "srgb.icc");
        // The parameters keep a pointer into this array, so it must live until the last load.
        QByteArray assumed = QFile::encodeName(profiles + "default_cmyk.icc");
        ZOV_LOAD_PARAMS params;
        zovSetDefaultLoadParams(&params);
        params.iccFlags = ZOV_ICC_USE;
        params.iccIntent = 1;
        params.cmykProfile = assumed.data();
        for (const char *path : { "inks.tif", "bare.tif" }) {
            ZovScopedBitmap bitmap;
            QCOMPARE(zovLoadBitmap(path, &bitmap, &params, nullptr), ZOV_OK);
            const double off = meanDistance(rgbaOf(&bitmap), expected);
            QVERIFY2(off < 1, qPrintable(path + QString::number(off)));
            // The first file carries its profile. The second has the same inks without one, so
            // from here on the choice is for the profile named in the parameters.
            params.cmykChoice = 2;
        }
        // The counter-check: without colour management the picture is clearly different, so the
        // limit of 1 above does tell whether the profile was used.
        QVERIFY(meanDistance(pixelsOf("inks.tif"), expected) > 5);
    }
};

TEST_CLASS(PlainFormatsTest)
#include "plainformats_test.moc"
