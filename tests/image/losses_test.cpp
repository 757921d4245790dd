/*
 * Checks which losses Loss::of announces before a picture is written again, and when
 * Loss::guardedIn says that a file is damaged. Many cases are tiny files put together byte by
 * byte. They are written to a folder that the tests share and read with Bitmap::load or
 * ZOV::readInfo; the ZovFileInfo then goes to Loss::of with the parameters for saving. Where the
 * bitmap given is a null pointer, only the file and the target can count. initTestCase must run
 * first, since it starts the image library.
 */
#include "image/bitmap.h"
#include "image/losses.h"
#include "image/zovfrontend.h"
#include "tests/image/testimages.h"
#include "tests/support/madefiles.h"

#include <QtEndian>

using namespace testing;

// A white pixel with the tags given, each a short or long, or the offset of bytes at the end.
static QByteArray tiffWith(const QMap<quint16, quint32> &extraTags, const QByteArray &appended = {})
{
    // One strip with one byte, at offset 8. The map keeps the tags in ascending order, as TIFF
    // demands, also after the extra ones have replaced some or joined them.
    QMap<quint16, quint32> tags = { { 256, 1 }, { 257, 1 }, { 258, 8 }, { 259, 1 }, { 262, 1 }, { 273, 8 }, { 277, 1 },
        { 278, 1 }, { 279, 1 } };
    for (auto tag = extraTags.begin(); tag != extraTags.end(); ++tag)
        tags[tag.key()] = tag.value();
    // The first byte behind the directory. Nine tags give 12 + 2 + 108 + 4 = 126, ten give 138.
    // Some callers have these numbers in their own data, so one more default tag here would break
    // them.
    const quint32 end = 12 + 2 + 12 * tags.size() + 4;
    QByteArray file;
    QDataStream out(&file, QIODevice::WriteOnly);
    // MM stands for the high byte first, which is also what QDataStream writes by default. The
    // directory starts at 12, behind the four bytes at 8 that hold the pixel. The length is given
    // because there are zeros in the text.
    out.writeRawData("MM\0\x2A\0\0\0\x0C\xFF\xFF\xFF\xFF", 12);
    out << quint16(tags.size());
    for (auto tag = tags.begin(); tag != tags.end(); ++tag) {
        // Only these two tags lead to the appended bytes: 37724 as plain bytes, 330 as a list of
        // longs. A 330 with a value other than zero is written like the rest, as a single offset.
        if (tag.key() == 37724)
            out << tag.key() << quint16(7) << quint32(appended.size()) << end;
        else if (tag.key() == 330 && !tag.value())
            out << tag.key() << quint16(4) << quint32(appended.size() / 4) << end;
        else
            out << tag.key() << quint16(4) << quint32(1) << tag.value();
    }
    out << quint32(0);
    return file + appended;
}

// Offsets of a million directories that overlap. Who reads each of them never gets done.
static QByteArray overlappingDirectories()
{
    // 138 is where tiffWith puts the appended bytes when there are ten tags, the nine usual ones
    // and 330.
    constexpr quint32 count = 1000000, place = 138;
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    // Each directory starts one byte after the one before. Its first two bytes, 0xFFFF, promise
    // 65535 entries of 12 bytes, and the tail of 12 * 65536 bytes is long enough for even the last
    // directory to lie within the file.
    for (quint32 i = 0; i < count; ++i)
        out << place + 4 * count + i;
    return bytes + QByteArray(count + 12 * 65536, char(0xFF));
}

// Two grey pixels of 16 bits, with a layer in the block that such documents keep theirs in.
static QByteArray deepPsdWithLayer()
{
    // One layer, from row 0 to 1 and column 0 to 2, with a single channel. The 6 bytes of that
    // channel are two for the compression, which is none, and two for each of the two pixels.
    const QByteArray layer = QByteArray::fromHex("0001 00000000 00000000 00000001 00000002 0001 0000 00000006")
        + "8BIMnorm" + QByteArray::fromHex("ff000000 00000000") + QByteArray::fromHex("0000 1234 5678 0000");
    // The eight zeros are the lengths of the usual layer list and of the mask, both empty. The
    // layer can only be found through the block behind them.
    const QByteArray block = QByteArray::fromHex("00000000 00000000") + "8BIMLr16" + QByteArray::fromHex("00000000");
    QByteArray section = block + layer;
    // Each length goes into the last of its four bytes, here 50 for the layer and further down 70
    // for the whole section. Neither may grow beyond 255.
    section[19] = char(layer.size());
    return "8BPS" + QByteArray::fromHex("0001 000000000000 0001 00000001 00000002 0010 0001 00000000 00000000 000000")
        + char(section.size()) + section + QByteArray::fromHex("0000 1234 5678");
}

// One block for each level, as 4 x 4 pixels and all smaller ones have
static QByteArray texture(int levels)
{
    // DXT1 packs 4 x 4 pixels into 8 bytes, and the levels of 2 x 2 and 1 x 1 take a whole block,
    // too. Three levels make 128 + 24 = 152 bytes.
    QByteArray file(128 + 8 * levels, 0);
    file.replace(0, 4, "DDS ").replace(84, 4, "DXT1");
    file[10] = 2; // the number of levels is valid
    // Numbers in this header begin with their low byte, so setting that one is enough for small
    // values.
    file[12] = file[16] = 4;
    file[28] = char(levels);
    return file;
}

class LossesTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { startImageLibrary(); }

    void aFileIsJudgedByItsContent()
    {
        const QImage picture(4, 4, QImage::Format_RGB32);
        // The length of 36 takes in the zero byte behind the 35 characters, which is part of the
        // signature.
        const QByteArray title("Adobe Photoshop Document Data Block", 36);
        const QByteArray jpeg = encoded(picture, "JPG");
        // The header is filled up to 512 bytes, and the single pixel follows. Two of these in a
        // row make the file with a second picture.
        const QByteArray sgiPixel = QByteArray::fromHex("01da 0001 0002 0001 0001 0001").leftJustified(512, 0) + 'a';
        // The second 0008 is the color mode, duotone. The four bytes after the length 00000004 are
        // the description of its inks.
        const QByteArray duotonePixel = QByteArray::fromHex(
            "38425053 0001 000000000000 0001 00000001 00000001 0008 0008 00000004 01020304 00000000 00000000 0000 12");
        // In lengths.tif the pixels start at 126, right behind nine tags, and 300 x 300 of them
        // make up the 90000 bytes. In thumbnail.tif, tag 330 holds 12, the offset of the very
        // directory it stands in, so whoever follows it goes round in a circle. The files with
        // layers and patterns differ only in the name of their block. In greys.pic, the bits of
        // 0FF0 and 3333 laid over each other give all four combinations.
        const struct {
            const char *name;
            QByteArray content;
            uint losses;
        } cases[] = {
            { "plain.png", encoded(picture, "PNG"), 0 },
            { "photo.jpg", jpeg, Loss::Quality },
            { "thermal.jpg", QByteArray(jpeg).insert(2, QByteArray::fromHex("ffe1 000c 464c4952 00 01 00 00 0000")),
                Loss::Quality | Loss::Pictures },
            { "temperatures.jpg",
                QByteArray(jpeg).insert(2, QByteArray::fromHex("ffe2 000e 00020001 494a504547 00 0000")),
                Loss::Quality | Loss::Pictures },
            { "deep.png", encoded(picture.convertToFormat(QImage::Format_RGBA64), "PNG"), Loss::Depth },
            { "icon.ico", iconFile({ picture, picture.copy(0, 0, 2, 2) }), Loss::Pages },
            { "plain.tif", tiffWith({}), 0 },
            { "lengths.tif", // old writers leave the length of the pixels out
                tiffWith(
                    { { 256, 300 }, { 257, 300 }, { 273, 126 }, { 278, 300 }, { 279, 0 } }, QByteArray(90000, 'x')),
                0 },
            { "overlapping.tif", tiffWith({ { 330, 0 } }, overlappingDirectories()), Loss::Pictures },
            { "raw.erf", readFile(dataPath("libzov/formats/mosaic.dng")), Loss::RawData | Loss::Depth },
            { "thumbnail.tif", tiffWith({ { 254, 1 }, { 330, 12 } }), Loss::RawData | Loss::Unknown },
            { "layers.tif", tiffWith({ { 37724, 0 } }, title + "8BIMLayr" + QByteArray::fromHex("00000004 00010000")),
                Loss::Layers },
            { "patterns.tif", tiffWith({ { 37724, 0 } }, title + "8BIMPatt" + QByteArray::fromHex("00000004 00010000")),
                0 },
            { "inks.tif", tiffWith({ { 262, 5 }, { 277, 4 } }), Loss::ColorModel },
            { "selections.tif", tiffWith({ { 262, 2 }, { 277, 5 } }), Loss::Channels },
            { "layer.psd", deepPsdWithLayer(), Loss::Layers | Loss::Pages | Loss::Depth },
            { "path.psd",
                QByteArray::fromHex("38425053 0001 000000000000 0003 00000001 00000001 0008 0003 00000000 00000010"
                                    "3842494D 07D0 0000 00000004 00000000 00000000 0000 123456"),
                Loss::Layers },
            { "plain.dds", texture(1), Loss::Quality },
            { "levels.dds", texture(3), Loss::Quality | Loss::Pictures },
            // Two bitmaps make four greys, of which the writer knows two.
            { "greys.pic",
                QByteArray::fromHex(
                    "504943DC30300200 0000 1000 0100 0200 0C000000 0000 1000 0100 0200 02000000 0FF0 3333"),
                Loss::Colors },
            { "frames.pgm", "P5 1 1 255\naP5 1 1 255\nb", Loss::Pages },
            { "frames.sgi", sgiPixel + sgiPixel, Loss::Pages },
            { "inks.psd", duotonePixel, Loss::Channels },
            { "any.raw", QByteArray(2000000, 'x'), Loss::Unknown },
            { "drawing.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='4' height='4'/>", Loss::Document },
        };
        for (const auto &c : cases) {
            const QString path = folder.filePath(c.name);
            QVERIFY(writeFile(path, c.content));
            Bitmap bitmap;
            ZovFileInfo info;
            QVERIFY2(bitmap.load(path, &info) == ZOV_OK, c.name);
            ZOV_SAVE_PARAMS params;
            zovSetDefaultSaveParams(&params);
            // The target is the format of the file itself, so no loss comes from changing the
            // format.
            params.formatIndex = info.info.formatIndex;
            // Whether metadata is lost is left open here. All other flags must match exactly, so
            // one too many fails as well as one too few.
            const uint metadata = Loss::Metadata;
            QVERIFY2((Loss::of(info, nullptr, params) & ~metadata) == c.losses,
                qPrintable(QString("%1: %2").arg(c.name, Loss::names(Loss::of(info, nullptr, params)))));
        }
    }

    // Little of what others put into a file counts as metadata. Much of it, or a film, keeps the original.
    void nothingInAContainerIsForgotten()
    {
        // The size counts its own four bytes and the type, so note makes a box of 508 bytes.
        const auto box = [](const char *type, const QByteArray &content) {
            QByteArray size(4, 0);
            qToBigEndian(quint32(8 + content.size()), size.data());
            return size + type + content;
        };
        // The sizes lie on both sides of the limit from which unknown bytes raise Loss::Unknown as
        // well: 500 stay below it, 70000 exceed it. A film is told by its ftyp box, not by its
        // length, which is about that of much.
        const QByteArray note(500, 'x'), much(70000, 'x'), film = box("ftyp", "mp42") + much;
        const uint data = Loss::SomeMetadata, longData = data | Loss::Unknown,
                   filmLost = Loss::Pictures | Loss::Unknown;
        // Padding costs nothing, even 100000 zeros, which are more than much has. HEIC, AVIF and
        // JPEG 2000 consist of boxes, so what is added to them is a box, too. The other formats
        // get the bare bytes behind their end.
        const struct {
            const char *format;
            QByteArray appended;
            uint losses;
        } cases[] = {
            { "jpeg", QByteArray(100000, 0), 0 },
            { "jpeg", note, data },
            { "jpeg", much, longData },
            { "jpeg", film, filmLost },
            { "png", {}, 0 },
            { "png", note, data },
            { "png", film, filmLost },
            { "gif", {}, 0 },
            { "gif", much, longData },
            { "heic", {}, 0 },
            { "heic", box("uuid", note), data },
            { "heic", box("mpvd", film), filmLost },
            { "avif", {}, 0 },
            { "avif", box("mpvd", film), filmLost },
            { "jp2", {}, 0 },
            { "jp2", box("xml ", note), data },
            { "jp2", box("uuid", much), longData },
            { "webp", {}, 0 },
            { "webp", note, data },
            { "webp", film, filmLost },
            { "tiff", QByteArray(100000, 0), 0 },
            { "tiff", much, longData },
            { "tiff", film, filmLost },
            { "bmp", QByteArray(100000, 0), 0 },
            { "bmp", note, data },
            { "bmp", film, filmLost },
            { "tga", QByteArray(100000, 0), 0 },
            { "tga", note, data },
            { "tga", much, longData },
            { "pcx", QByteArray(100, 0x1A), 0 },
            { "pcx", note, data },
            { "pcx", film, filmLost },
            { "sgi", {}, 0 },
            { "sgi", note, data },
            { "pnm", "\r\n", 0 },
            { "pnm", note, data },
            { "pnm", much, longData },
        };
        const Bitmap bitmap = Bitmap::fromImage(noise(64, 64));
        for (const auto &c : cases) {
            ZOV_SAVE_PARAMS params;
            zovSetDefaultSaveParams(&params);
            params.formatIndex = int16_t(zovGetFormatIndexByName(c.format));
            const QString path = folder.filePath(QString("a.") + c.format);
            QVERIFY2(ZOV::save(path, platform::WriteAs::ownFile(), bitmap.zovBitmap(), &params) == ZOV_OK, c.format);
            // The file has just been saved anew, so what earlier cases appended doesn't pile up.
            QVERIFY(writeFile(path, readFile(path) + c.appended));
            Bitmap loaded;
            ZovFileInfo whole, info;
            QCOMPARE(loaded.load(path, &whole), ZOV_OK);
            QCOMPARE(ZOV::readInfo(path, info), ZOV_OK);
            // Loading the pixels and reading only the information take different calls, but must
            // lead to the same answer.
            for (const ZovFileInfo &file : { whole, info }) {
                // The mask leaves out what the format costs by itself, such as the quality of a
                // JPEG file.
                const uint losses = Loss::of(file, nullptr, params) & (longData | filmLost);
                QVERIFY2(losses == c.losses, qPrintable(QString("%1: %2").arg(c.format, Loss::names(losses))));
            }
        }
    }

    // Old cameras and phones kept previews and indexes for themselves, in the same places as the sound to a photo.
    void whatOnlyTheCameraUsedIsNoLoss()
    {
        // The length counts its own two bytes, but not the marker. It has 16 bits, so a segment
        // holds at most 65533 bytes of content: the 60000 fit, and more takes a second segment.
        const auto segment = [](const char *marker, const QByteArray &content) {
            QByteArray size(2, 0);
            qToBigEndian(quint16(2 + content.size()), size.data());
            return QByteArray::fromHex(marker) + size + content;
        };
        // The name of the sound is 12 characters of UTF-16, thus 24 bytes. The Exif directory has
        // one entry, the camera model, whose text starts at 8 + 2 + 12 + 4 = 26, or 0x1a. Its 5
        // bytes include the zero at the end.
        const QByteArray much(60000, 'x'), photo = encoded(noise(64, 64), "JPG"),
                                           preview = encoded(noise(16, 16), "JPG"),
                                           sound(reinterpret_cast<const char *>(u"Audio Stream"), 24),
                                           model = "Exif"
            + QByteArray::fromHex("0000 4d4d002a 00000008 0001 0110 0002 00000005 0000001a "
                                  "00000000")
            + QByteArray("S730", 5);
        // The name at the start of a segment decides, not its size: HPSC costs nothing, while
        // OTHER under the same marker does. A small preview behind the end is forgiven only if the
        // file names this camera model, and two full photos not even then.
        const struct {
            QByteArray segments, appended;
            uint losses;
        } cases[] = {
            { segment("ffe2", "FPXR" + QByteArray(1, 0) + much).repeated(2), {}, 0 },
            { segment("ffe2", "FPXR" + QByteArray(1, 0) + sound), {}, Loss::Pictures | Loss::Unknown },
            { segment("ffe4", "SCALADO" + QByteArray(1, 0) + much).repeated(2), {}, 0 },
            { segment("ffe5", "HPSC" + much).repeated(2), {}, 0 },
            { segment("ffe5", "OTHER" + much).repeated(2), {}, Loss::SomeMetadata | Loss::Unknown },
            { segment("ffe1", model), preview, 0 },
            { segment("ffe1", model), photo + photo, Loss::Pictures | Loss::Unknown },
            { {}, preview, Loss::Pictures | Loss::Unknown },
        };
        const QString path = folder.filePath("camera.jpg");
        for (const auto &c : cases) {
            // Offset 2 is right behind the marker that starts a JPEG file, the first place where a
            // segment may stand.
            QVERIFY(writeFile(path, QByteArray(photo).insert(2, c.segments) + c.appended));
            ZovFileInfo info;
            QCOMPARE(ZOV::readInfo(path, info), ZOV_OK);
            ZOV_SAVE_PARAMS params;
            zovSetDefaultSaveParams(&params);
            params.formatIndex = info.info.formatIndex;
            const uint counted = Loss::SomeMetadata | Loss::Unknown | Loss::Pictures;
            QCOMPARE(Loss::of(info, nullptr, params) & counted, c.losses);
        }
    }

    // Notes and settings in places that only formats of their kind have
    void whatRareFormatsSayIsNamed()
    {
        // The length gets a single byte, so content must stay below 256. No padding is added,
        // although IFF wants chunks to start at even offsets; that is why the name further down
        // has four characters, with a blank.
        const auto chunk = [](const char *type, const QByteArray &content) {
            return type + QByteArray::fromHex("000000").append(char(content.size())) + content;
        };
        // The picture is 16 pixels wide, one high and one bit deep, so the two bytes of BODY are
        // all of it.
        const auto iff = [&](const QByteArray &more) {
            return "FORM" + QByteArray::fromHex("00000060") + "ILBM"
                + chunk("BMHD", QByteArray::fromHex("0010 0001 0000 0000 01 00 00 00 0000 0a0b 0010 0001")) + more
                + chunk("BODY", "ab");
        };
        const auto card = [](const char *text) { return QByteArray(text).leftJustified(80); };
        // A FITS header consists of cards of 80 characters in blocks of 2880. The seven cards take
        // 560, and blanks fill the rest. The four pixels get a whole block as well.
        const auto fits = [&](const char *note) {
            return (card("SIMPLE  = T") + card("BITPIX  = 8") + card("NAXIS   = 2") + card("NAXIS1  = 2")
                       + card("NAXIS2  = 2") + card(note) + card("END"))
                       .leftJustified(2880)
                + QByteArray(2880, 7);
        };
        // The first number is the length of the header with the name: five numbers, GIMP and the
        // spacing are 28 bytes, so Ann makes it 31. The last byte is the pixel.
        const auto brush = [](const QByteArray &name) {
            return QByteArray::fromHex("000000").append(char(28 + name.size()))
                + QByteArray::fromHex("00000002 00000001 00000001 00000001") + "GIMP" + QByteArray(4, 0) + name + 'a';
        };
        const auto jpeg = [](const QByteArray &more) { // with the settings of a web page's pictures
            // Entry 1 is the quality, four bytes with the value 60, and two zeros end the list.
            // The telling file has an entry 2 in between: 10 bytes, made of the count 3 and three
            // characters of UTF-16.
            const QByteArray settings = "Ducky" + QByteArray::fromHex("0001 0004 0000003c") + more + QByteArray(2, 0);
            return encoded(noise(8, 8), "JPG")
                .insert(2, QByteArray::fromHex("ffec 00").append(char(2 + settings.size())) + settings);
        };
        const QByteArray pixel = QByteArray::fromHex("01da 0001 0002 0001 0001 0001").leftJustified(512, 0) + 'a';
        const QByteArray light = "\n\n-Y 1 +X 1\nabcd", colors = "\", \"a c #ff0000\", \"a\" };";
        const struct {
            const char *name;
            QByteArray plain, telling;
        } cases[] = {
            { "a.jpg", jpeg({}), jpeg(QByteArray::fromHex("0002 000a 00000003 0048 0069 0021")) },
            { "a.sgi", pixel, QByteArray(pixel).replace(24, 7, "Harbour") },
            { "a.iff", iff({}), iff(chunk("AUTH", "Ann ")) },
            { "a.fits", fits("HISTORY Created by pnmtofits."), fits("COMMENT Seen from the harbour") },
            { "a.gbr", brush({}), brush("Ann") },
            { "a.hdr", "#?RADIANCE\nFORMAT=32-bit_rle_rgbe" + light, "#?RADIANCE\nEXPOSURE=2.5" + light },
            { "a.xpm", "/* XPM */ static char *a[] = { \"1 1 1 1" + colors,
                "/* XPM */ static char *a[] = { \"1 1 1 1 0 0" + colors },
        };
        // The two files of a case differ only in what they tell, so a loss found in one of them
        // must come from there.
        for (const auto &c : cases) {
            for (const bool tells : { false, true }) {
                const QString path = folder.filePath(c.name);
                QVERIFY(writeFile(path, tells ? c.telling : c.plain));
                ZovFileInfo info;
                QVERIFY2(ZOV::readInfo(path, info) == ZOV_OK, c.name);
                ZOV_SAVE_PARAMS params;
                zovSetDefaultSaveParams(&params);
                // Loss::Unknown is in the mask so that it can be seen to stay away. What is found
                // must be recognized as a note, and the plain file must give neither flag.
                const uint losses = Loss::of(info, nullptr, params) & (Loss::SomeMetadata | Loss::Unknown);
                QVERIFY2(losses == (tells ? uint(Loss::SomeMetadata) : 0), c.name);
            }
        }
    }

    // The player stops somewhere. Whoever converts all frames must not.
    void everyFrameCounts()
    {
        constexpr int frames = 2500;
        // A frame takes 15 bytes. Its data, 44 01, holds codes of three bits from the lowest bit
        // up: 4 clears the table, 0 is the pixel and 5 ends the frame.
        const QByteArray head = "GIF89a" + QByteArray::fromHex("01000100 800000 000000 ffffff"),
                         frame = ',' + QByteArray::fromHex("0000 0000 0100 0100 00 02 02 4401 00");
        const QString path = folder.filePath("long.gif");
        QVERIFY(writeFile(path, head + frame.repeated(frames) + ';'));
        ZovFileInfo info;
        QCOMPARE(ZOV::readInfo(path, info), ZOV_OK);
        QCOMPARE(info.info.imageCount, frames);
        Bitmap last;
        // Frames are counted from 0. The last one, 2499, must not only be counted but also load.
        QCOMPARE(last.load(path, LoadParams(), &info, frames - 1), ZOV_OK);
    }

    // With the user's consent a batch reads damaged files. It neither deletes nor replaces them.
    void aDamagedFileIsGuarded()
    {
        const QString path = folder.filePath("damaged.jpg");
        const QByteArray whole = encoded(noise(64, 64), "JPG");
        for (const bool isWhole : { true, false }) {
            // What is cut off are the last pixels; the header at the start remains.
            QVERIFY(writeFile(path, isWhole ? whole : whole.left(whole.size() * 9 / 10)));
            LoadParams params;
            Bitmap bitmap;
            ZovFileInfo info;
            // Without consent, the cut file has to fail. This must be tried before the flag is set
            // below, since params keeps it.
            QCOMPARE(bitmap.load(path, params, &info) == ZOV_OK, isWhole);
            params.zovParams.flags |= ZOV_LOAD_ACCEPT_DAMAGED;
            QCOMPARE(bitmap.load(path, params, &info), ZOV_OK);
            // Consent makes the file load, but doesn't make it whole: the mark has to remain.
            QCOMPARE(Loss::guardedIn(info), isWhole ? 0u : uint(Loss::Damaged));
        }
    }

    // The first picture is whole, so it is shown; the pages, texts and channels behind it are gone.
    void aCutFileIsGuarded()
    {
        const QImage large = noise(8, 8), small = noise(4, 4);
        const QByteArray frame = ',' + QByteArray::fromHex("0000 0000 0100 0100 00 02 02 4401 00"),
                         still = "GIF89a" + QByteArray::fromHex("01000100 800000 000000 ffffff") + frame,
                         page = tiffWith({}), icons = iconFile({ large, small });
        const QByteArray psd
            = QByteArray::fromHex("38425053 0001 000000000000 0005 00000001 00000002 0008 0003 00000000"
                                  "00000000 00000000 0000 1234567890 1234567890");
        // In pages.tif, the offset of the next directory changes from 0 to 4096, while the file
        // ends at 126. The 12 bytes missing from texts.png are its closing IEND chunk. A GIF file
        // with one frame may lack the trailer, one with two may not. Five channels of two bytes
        // take 10, so the byte missing from channels.psd belongs to the fifth, behind the three
        // colors.
        const struct {
            const char *name;
            QByteArray whole, cut;
        } cases[] = {
            { "pages.tif", page, page.chopped(4) + QByteArray::fromHex("00001000") },
            { "texts.png", encoded(large, "PNG"), encoded(large, "PNG").chopped(12) },
            { "still.gif", still, still + frame.left(6) }, // many lack the trailer
            { "frames.gif", still + frame + ';', still + frame },
            { "sizes.ico", icons, icons.chopped(8) },
            { "channels.psd", psd, psd.chopped(1) },
        };
        for (const auto &c : cases) {
            for (const bool isCut : { false, true }) {
                const QString path = folder.filePath(c.name);
                QVERIFY(writeFile(path, isCut ? c.cut : c.whole));
                Bitmap bitmap;
                ZovFileInfo info;
                // The cut files load as well, without ZOV_LOAD_ACCEPT_DAMAGED, so the mark checked
                // next is what tells them apart.
                QVERIFY2(bitmap.load(path, &info) == ZOV_OK, c.name);
                QVERIFY2(bool(Loss::guardedIn(info) & Loss::Damaged) == isCut, c.name);
            }
        }
    }

    void theTargetCountsToo()
    {
        QImage picture(4, 4, QImage::Format_RGBA8888);
        picture.fill(Qt::transparent);
        const Bitmap transparent = Bitmap::fromImage(picture);
        picture.fill(Qt::white);
        const Bitmap opaque = Bitmap::fromImage(picture);
        ZovFileInfo info;
        // A plain PNG file that holds no more loses nothing by itself. Whatever is found below
        // comes from the target format, its quality or the pixels.
        info.setPlainImage(4, 4, zovGetFormatIndexByName("png"), ZOV_HOLDS_NO_MORE);
        // For WebP, the quality -1 means lossless; for JPEG XL it is 100, while JPEG loses
        // something even then. JPEG and PPM can't keep transparency, but that counts only if the
        // bitmap has some.
        const struct {
            const char *format;
            int quality;
            uint transparentLosses, opaqueLosses;
        } cases[] = {
            { "png", 80, 0, 0 },
            { "jpeg", 100, Loss::Transparency | Loss::Quality, Loss::Quality },
            { "webp", 80, Loss::Quality, Loss::Quality },
            { "webp", -1, 0, 0 },
            { "jpegxl", 100, 0, 0 },
            { "ppm", 100, Loss::Transparency, 0 },
            { "gif", 100, Loss::Colors, Loss::Colors },
            { "dds", 100, Loss::Quality, Loss::Quality },
        };
        for (const auto &c : cases) {
            ZOV_SAVE_PARAMS params;
            zovSetDefaultSaveParams(&params);
            params.formatIndex = int16_t(zovGetFormatIndexByName(c.format));
            params.quality = int16_t(c.quality);
            QCOMPARE(Loss::of(info, transparent.zovBitmap(), params), c.transparentLosses);
            QCOMPARE(Loss::of(info, opaque.zovBitmap(), params), c.opaqueLosses);
        }
    }

    void whatIsLosslessStaysSo()
    {
        const Bitmap bitmap = Bitmap::fromImage(noise(64, 64));
        for (const char *format : { "webp", "jpegxl", "avif", "jp2" }) {
            for (const bool lossless : { true, false }) {
                ZOV_SAVE_PARAMS params;
                zovSetDefaultSaveParams(&params);
                params.formatIndex = int16_t(zovGetFormatIndexByName(format));
                params.quality = int16_t(!lossless ? 60 : !qstrcmp(format, "webp") ? -1 : 100);
                const QString path = folder.filePath(format);
                QVERIFY2(ZOV::save(path, platform::WriteAs::ownFile(), bitmap.zovBitmap(), &params) == ZOV_OK, format);
                ZovFileInfo info;
                QVERIFY2(ZOV::readInfo(path, info) == ZOV_OK, format);
                params.quality = 50;
                // A quality of 50 would cost something in each of these formats. keepLossless has
                // to correct it for a file that was lossless, and a file that was saved with 60
                // must still show the loss.
                Loss::keepLossless(info, &params);
                QVERIFY2(
                    (Loss::of(info, nullptr, params) & Loss::Quality) == (lossless ? 0 : uint(Loss::Quality)), format);
            }
        }
    }

private:
    // The folder goes away with the test object. Until then its files stay, and a case that uses a
    // name again writes over the file.
    QTemporaryDir folder;
};

TEST_CLASS(LossesTest)
#include "losses_test.moc"
