/*
 * Checks how EXIF, IPTC and XMP blocks are read, edited, cleaned and written back, with exiftool,
 * ImageMagick and pngcheck judging the resulting files. Tagged photos in both byte orders are made
 * once. The tests load them, change the block list of the bitmap through the library, save, and
 * let a judge print what the file now holds. Other tests lay out blocks byte by byte to reach
 * maker notes and previews, or damage them at random. The files share one folder for the whole
 * class, so a test makes its working copy anew before it changes it.
 */
#include "libzov/core/storedtexts.h"
#include "libzov/metadata/exifblock.h"
#include "tests/libzov/judges.h"

#include <QElapsedTimer>
#include <QRandomGenerator>

class MetadataBlocksTest : public JudgedTest {
    Q_OBJECT

    static QByteArray take(char *text)
    {
        // A null text becomes an empty array and free() accepts null too, so an absent value
        // compares equal to an empty text.
        const QByteArray copy = text;
        free(text);
        return copy;
    }

    // When saving fails, QCOMPARE returns from this helper only. The calling test is marked as
    // failed but runs on.
    static void save(const char *name, const ZOV_BITMAP *bitmap)
    {
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        QCOMPARE(zovSaveBitmap(name, bitmap, &params), 0);
    }

    // Builds an EXIF block around the note, parses it again and gives the value of the last entry
    // in the last directory. The result is empty unless that directory holds the maker notes and
    // the entry is labelled LensID.
    static QByteArray lensOf(const char *make, const QByteArray &note)
    {
        auto *tags = static_cast<ZOV_TAG_LIST *>(calloc(1, sizeof(ZOV_TAG_LIST)));
        // The count of 6 is five letters and the closing zero, so the make has to have five
        // letters, as Canon and NIKON do.
        tagListAdd(tags, ZOV_IFD_MAIN, TiffTag::Make, ZOV_TAG_ASCII, 6, make);
        tagListAdd(tags, ZOV_IFD_EXIF, TiffTag::MakerNote, ZOV_TAG_UNDEFINED, note.size(), note.data());
        ZOV_METADATA_BLOCK *block = zovBuildExifBlock(tags);
        ZOV_EXIF *exif = zovExifParse(block);
        const ZOV_EXIF_DIRECTORY &notes = exif->directories[exif->count - 1];
        const ZOV_EXIF_ENTRY &last = notes.entries[notes.count - 1];
        // The value is copied here because notes and last refer into exif, which is freed next.
        const QByteArray lens
            = notes.kind == ZOV_IFD_MAKER_NOTES && last.label == QByteArray("LensID") ? last.value : "";
        zovExifFree(exif);
        zovFreeMetadataBlocks(&block);
        zovExifFreeTagList(tags);
        return lens;
    }

private slots:
    // Qt Test runs this before the first test. The others rely on both photos and on the photo.ppm
    // that is left behind.
    void initTestCase()
    {
        makeTaggedPhoto("MM.jpg", "MM");
        makeTaggedPhoto("II.jpg", "II");
    }

    void readsValues()
    {
        // The texts follow from the numbers given to exiftool: 0.004 s is 1/250, and 48.858194444
        // degrees are 48 degrees, 51 minutes and 29.5 seconds. The last case asks for the exposure
        // time in a directory that does not hold it, and expects an empty text.
        const struct {
            int directory, tag;
            const char *text;
        } cases[] = { { 3, 33434, "1/250" }, { 3, 33437, "2.8" }, { 3, 37386, "18.5" }, { 3, 37380, "+0.33" },
            { 3, 37383, "Pattern" }, { 16, 2, "48\xB0 51' 29.50\"" }, { 16, 6, "12" }, { 1, 33434, "" } };
        for (const char *name : { "MM.jpg", "II.jpg" }) {
            ZovScopedBitmap photo;
            QCOMPARE(load(name, &photo, ZOV_LOAD_METADATA), 0);
            for (const auto &c : cases)
                QCOMPARE(take(zovExifGetTagText(photo.metadata, c.directory, c.tag)), c.text);
            // The photo has only the date of taking, so just that flag may come back, and both
            // remaining dates can share one variable.
            tm taken, other;
            QCOMPARE(zovExifGetDates(photo.metadata, &taken, &other, &other), ZOV_EXIF_DATE_TAKEN);
            // tm counts years from 1900 and months from 0, so February 2020 is 120 and 1.
            QVERIFY(taken.tm_year == 120 && taken.tm_mon == 1 && taken.tm_mday == 29 && taken.tm_sec == 15);
            double latitude, longitude, altitude;
            QVERIFY(zovExifGetGpsPosition(photo.metadata, &latitude, &longitude, &altitude));
            // The references decide the signs: S makes the latitude negative, and altitude
            // reference 1 means below sea level, hence -12.
            QVERIFY(std::abs(latitude + 48.858194) < 1e-5 && longitude == 2.25 && altitude == -12);
            int x, y;
            // The file says 118.11 per centimetre; times 2.54 that is 299.9994, which has to be
            // rounded to 300 and not cut to 299.
            QVERIFY(zovExifGetResolution(photo.metadata, &x, &y) && x == 300);
            QVERIFY(zovExifGetThumbnailSize(photo.metadata, &x, &y) && x == 48 && y == 32);
            char *brand;
            QVERIFY(zovExifGetMakerName(photo.metadata, &brand));
            QCOMPARE(take(brand), "NIKON");
        }
    }

    void readsTextsOfTheTypeForUtf8()
    {
        // Type 0x81 is the UTF-8 type of EXIF. Places count from the byte order mark: 8 bytes of
        // header, 2 of count, 12 of entry and 4 of link put the text at 26, or 0x1a. Its 8 bytes
        // are 7 of text, as the umlaut takes two, and the closing zero.
        const QByteArray exif = "Exif"
            + QByteArray::fromHex("0000 49492a00 08000000 0100 0f01 8100 08000000 1a000000 00000000")
            + QByteArray("K\xC3\xA4mera", 8);
        std::vector<uint8_t> bytes(exif.begin(), exif.end());
        const ZOV_METADATA_BLOCK list = exifListOver(bytes);
        QCOMPARE(take(zovExifGetTagText(&list, ZOV_IFD_MAIN, TiffTag::Make)), "K\xC3\xA4mera");
    }

    // The Canon directory takes 18 bytes, so its values, said to be at 0x112 = 274, belong to a
    // note that began at 256. Only with that shift are the 26 values found right behind the
    // directory; the last four are 490, 15, 8 and 1.
    void findsTheLens()
    {
        // A Canon note that was moved from offset 256, as its last eight bytes tell.
        QCOMPARE(lensOf("Canon",
                     QByteArray::fromHex("0100 0100 0300 1a000000 12010000 00000000") + QByteArray(44, 0)
                         + QByteArray::fromHex("ea01 0f00 0800 0100 49492a00 00010000")),
            "8 15 490");
        // This note carries a TIFF header of its own, ten bytes in, and 0x1a counts from there.
        // The 158 of the result is the byte 9e.
        QCOMPARE(
            lensOf("NIKON",
                "Nikon" + QByteArray::fromHex("00 02100000 4d4d002a 00000008 0001 0098 0007 0000000c 0000001a 00000000")
                    + "0100" + QByteArray::fromHex("0000 9e 38 11 29 34 3c")),
            "8 16 158 4.5 5.7");
    }

    void changesValuesInPlace()
    {
        const QByteArray thumbnail = run("cjpeg photo.ppm");
        for (const char *name : { "MM.jpg", "II.jpg" }) {
            ZovScopedBitmap photo;
            QCOMPARE(load(name, &photo, ZOV_LOAD_METADATA), 0);
            // The fields run from seconds to years, so this is 4 May 2006, 03:02:01.
            const tm date = { 1, 2, 3, 4, 4, 106, 0, 0, 0, 0, nullptr };
            zovExifSetDates(photo.metadata, &date, &date, nullptr);
            // 70000 does not fit into 16 bits, so this also tests that the width is kept as a
            // 32-bit value.
            zovExifSetImageSize(photo.metadata, 70000, 5);
            // Given per inch, but the file keeps its centimetres: 254 / 2.54 makes the 100 that
            // exiftool reports.
            zovExifSetResolution(photo.metadata, 254, 254);
            QVERIFY(zovExifSetThumbnail(&photo.metadata, thumbnail.data(), thumbnail.size()));
            zovExifSetSrgb(photo.metadata);
            zovExifStrip(photo.metadata, ZOV_STRIP_GPS);
            save("a.jpg", &photo);
            // A hyphen stands for an absent tag. CreateDate stays absent although two dates were
            // set, since changing in place adds no date that the file lacks. The last hyphen means
            // that exiftool has no warning about the structure.
            QCOMPARE(
                tags("a.jpg", "-DateTimeOriginal -CreateDate -ExifImageWidth -IFD0:XResolution -GPSAltitude -Warning"),
                "2006:05:04 03:02:01|-|70000|100|-|-");
            // Colour space 1 is sRGB. The R03 of the photo stands for Adobe RGB and would
            // contradict it, so it has to go.
            QCOMPARE(tags("a.jpg", "-ColorSpace -InteropIndex"), "1|-");
            QVERIFY(run("exiftool -b -ThumbnailImage a.jpg") == thumbnail);

            // Removing has to give back at least the bytes of the picture, not merely unlink it.
            const int size = zovFindMetadataBlock(photo.metadata, ZOV_BLOCK_EXIF)->size;
            zovExifRemoveThumbnail(photo.metadata, 1);
            QVERIFY(zovFindMetadataBlock(photo.metadata, ZOV_BLOCK_EXIF)->size <= size - thumbnail.size());
            // With the whole EXIF block gone, setting a thumbnail has to create a new one, which
            // is why the function takes the address of the list.
            zovRemoveMetadata(&photo.metadata, ZOV_CLEAN_EXIF);
            QVERIFY(zovExifSetThumbnail(&photo.metadata, thumbnail.data(), thumbnail.size()));
            save("a.jpg", &photo);
            QVERIFY(run("exiftool -b -ThumbnailImage a.jpg") == thumbnail);
        }
    }

    // As microscopes store it; with inches it would be another scale.
    void aScaleWithoutAUnitStays()
    {
        ZovScopedBitmap photo, scan;
        QCOMPARE(load("MM.jpg", &photo, 0), 0);
        save("a.tif", &photo);
        run("exiftool -q -overwrite_original -n -XResolution=6.15 -YResolution=6.15 -ResolutionUnit=1 a.tif");
        // Loaded with metadata and saved over itself, so the scale has to survive both reading and
        // writing. Unit 1 means that the numbers have no absolute unit.
        QCOMPARE(load("a.tif", &scan, ZOV_LOAD_METADATA), 0);
        save("a.tif", &scan);
        QCOMPARE(tags("a.tif", "-XResolution -YResolution -ResolutionUnit"), "6.15|6.15|1");
    }

    // Makers begin their notes with different names and count the places of values from there, or as EXIF does.
    void previewsGoAloneFromTheNotes()
    {
        // Gives a number as big-endian hex digits for the given count of bytes: number(56, 4) is
        // "00000038".
        const auto number
            = [](int value, int size) { return QByteArray::number(value, 16).rightJustified(2 * size, '0'); };
        // The list works directly on the vector, so the bytes show afterwards what was
        // overwritten. They have to outlive the list.
        const auto erase = [](const QByteArray &exif) {
            std::vector<uint8_t> bytes(exif.begin(), exif.end());
            ZOV_METADATA_BLOCK list = exifListOver(bytes);
            zovForgetMakerPreviews(&list);
            return QByteArray(reinterpret_cast<char *>(bytes.data()), int(bytes.size()));
        };
        // Counted from the byte order mark, without the six bytes before it: the header and the
        // main directory end at 26, and an EXIF directory of two entries takes 2 + 2 * 12 + 4 = 30
        // more. The directory in the note also has two entries.
        const int noteAt = 56, directorySize = 30;
        const struct {
            QByteArray name;
            int origin;
        } makers[] = { { "", 0 }, { "AOC" + QByteArray::fromHex("004d4d"), 0 },
            { "OLYMPUS" + QByteArray::fromHex("004d4d0300"), noteAt },
            { "Nikon" + QByteArray::fromHex("00021000004d4d002a00000008"), noteAt + 10 } };
        const QByteArray open = QByteArray::fromHex("ffd8 ffdb00040000 ffda00040000") + QByteArray(40, 'p');
        const QByteArray text = "Lens of 50 mm", date = "2020:02:29 12:30:15";
        for (const auto &maker : makers) {
            // One preview has no end mark, one has it, and one begins with another byte than a
            // JPEG file does. All three have to be erased over their full length.
            for (const QByteArray &preview : { open, open + QByteArray::fromHex("ffd9"), "\x02" + open.mid(1) }) {
                // The place as the maker counts it. For Nikon it is 56 + 18 + 30 - 66 = 38, which
                // is the 8 bytes of its own header and the 30 of the directory.
                const int previewAt = noteAt + maker.name.size() + directorySize - maker.origin;
                const int noteSize = maker.name.size() + directorySize + preview.size() + text.size();
                const QByteArray before
                    = QByteArray::fromHex("457869660000 4d4d002a00000008 00018769000400000001 0000001a"
                                          "00000000 0002 9003 0002 00000014"
                          + number(noteAt + noteSize, 4) + "927c 0007" + number(noteSize, 4) + number(noteAt, 4)
                          + "00000000")
                    + maker.name
                    + QByteArray::fromHex("0002 0081 0007" + number(preview.size(), 4) + number(previewAt, 4)
                        + "0082 0002" + number(text.size(), 4) + number(previewAt + preview.size(), 4) + "00000000");
                const QByteArray after = text + date + '\0';
                // The lens text directly behind the preview and the date behind the note have to
                // stay, so erasing with a wrong origin or one byte too far shows up. The length
                // stays too, as the places of other values depend on it.
                QCOMPARE(erase(before + preview + after), before + QByteArray(preview.size(), '\0') + after);
            }
        }

        // Segments that never come to a picture, each of them also entered from a mark of its own
        const QByteArray header
            = QByteArray::fromHex("457869660000 4d4d002a00000008 0001 0112 0003 00000001 00010000 00000000");
        // Each segment has length 4, which covers the length itself and an ffd8 that looks like
        // the start of a picture. Following the chain to its end from each of the 250000 starts
        // would take about 31 billion steps, hence the time limit below.
        const QByteArray crafted = header + QByteArray::fromHex("ffe00004ffd8").repeated(250000);
        QElapsedTimer timer;
        timer.start();
        QVERIFY(erase(crafted) == crafted);
        QVERIFY(timer.elapsed() < 10000);
    }

    // Under the address sanitizer this finds any offset that is trusted.
    void damagedBlocksStayInBounds()
    {
        ZovScopedBitmap photo;
        QCOMPARE(load("MM.jpg", &photo, ZOV_LOAD_METADATA), 0);
        // The fixed seed makes a failing round come again in the next run.
        QRandomGenerator random(7);
        for (int round = 0; round < 5000; round++) {
            ZOV_METADATA_BLOCK *list = nullptr;
            for (const ZOV_METADATA_BLOCK *block = photo.metadata; block; block = block->next) {
                // Every fourth round also cuts the block short. The upper bound is exclusive, so
                // at least one byte is missing then.
                const int size = round % 4 ? block->size : random.bounded(1, block->size);
                // Damage goes into the first 700 bytes at most. Shifts above 24 leave fewer than
                // eight random bits, so small values, which pass more easily as counts and types,
                // come up more often.
                uint8_t *data = zovAppendMetadataBlock(&list, block->type, block->data, size)->data;
                for (int i = 0; i < 8; i++)
                    data[random.bounded(std::min(size, 700))] = uint8_t(random.generate() >> random.bounded(32));
            }
            // Results are mostly ignored from here on: damaged data may be refused or misread, as
            // long as no access leaves the block.
            zovExifFree(zovExifParse(list));
            zovExifFreeTagList(zovExifGetTagList(list, 1));
            ZOV_IPTC iptc;
            zovIptcRead(list, &iptc);
            zovIptcStoreBlock(&list, &iptc);
            zovIptcFree(&iptc);
            zovExifSetImageSize(list, 70000, 1);
            zovForgetMakerPreviews(list);
            zovExifSetThumbnail(&list, "thumbnail", 9);
            const int size = zovFindMetadataBlock(list, ZOV_BLOCK_EXIF)->size;
            // round % 16 goes through all combinations of the four lowest flags. Whatever is
            // stripped, the block must not grow.
            zovExifStrip(list, round % 16);
            QVERIFY(zovFindMetadataBlock(list, ZOV_BLOCK_EXIF)->size <= size);
            zovFreeMetadataBlocks(&list);
        }
    }

    void iptcEditKeepsWhatItDoesNotKnow()
    {
        run("cp MM.jpg a.jpg");
        ZovScopedBitmap photo;
        QCOMPARE(load("a.jpg", &photo, ZOV_LOAD_METADATA), 0);
        ZOV_IPTC file, edited = {};
        // An edit without any content is answered with 1 instead of 0. Null with the length -1
        // leaves the XMP alone, as the old title shows at the end.
        QCOMPARE(zovWriteIptcXmpToFile("a.jpg", &edited, nullptr, -1), 1);
        QVERIFY(zovIptcRead(photo.metadata, &file));
        edited.utf8 = 1;
        zovIptcSetDataset(&edited, 90, "Tromsø");
        zovStringListAppend(&edited.keywords.items, &edited.keywords.count, "two");
        // Fills in from the file what the edit lacks, so Tromsø wins over Oslo while both authors
        // come back. The keyword lists are joined with those of the edit first, and "two" is not
        // doubled.
        zovIptcMergeSelected(&edited, &file, ZOV_IPTC_MERGE_LISTS | ZOV_IPTC_FILL_ABSENT);
        QCOMPARE(zovWriteIptcXmpToFile("a.jpg", &edited, nullptr, -1), 0);
        QCOMPARE(tags("a.jpg", "-City -Keywords -By-line -URL -Title -ISO"), "Tromsø|two, one|Ann, Bob|kept|Old|400");
        zovIptcFree(&file);
        zovIptcFree(&edited);
    }

    void picturesKeepTheTextsOfOtherPrograms()
    {
        ZovScopedBitmap photo;
        QCOMPARE(load("MM.jpg", &photo, ZOV_LOAD_METADATA), 0);
        // Each format is written, read and written again, so a text that the reader drops is
        // missed in the second file.
        for (const QByteArray name : { "kept.jpg", "kept.tif", "kept.psd", "kept.png" }) {
            save(name, &photo);
            ZovScopedBitmap again;
            QCOMPARE(load(name, &again, ZOV_LOAD_METADATA), 0);
            save(name, &again);
            QCOMPARE(run("exiftool -s3 -IPTC:City -Photoshop:URL " + name), "Oslo\nkept\n");
        }

        // Behind the picture, as archives used to store them
        const QByteArray oslo = QByteArray::fromHex("1c025a0004") + "Oslo";
        // The closing ten bytes tell the length with themselves included: 9 + 10 = 19, or 0x13. A
        // reader finds the data by going back from the end of the file.
        const QByteArray chain = oslo + QByteArray::fromHex("0001 00000013 a1b2c3d4");
        // The table's places are those of a file that has grown since.
        const QByteArray table = "AXS!" + QByteArray::fromHex("0001 0001 00000000") + "IPTC"
            + QByteArray::fromHex("00000009 00000118") + oslo + "AXS!" + QByteArray::fromHex("00000100 00000000");
        run("cjpeg photo.ppm > plain.jpg");
        // In the table only distances still hold: 0x118 - 0x100 = 24 bytes are its head of 12 and
        // one entry of 12. The plain photo has no city, so Oslo can only come from the trailer.
        for (const QByteArray &trailer : { chain, table }) {
            testing::writeFile("archived.jpg", testing::readFile("plain.jpg") + trailer);
            ZovScopedBitmap archived;
            QCOMPARE(load("archived.jpg", &archived, ZOV_LOAD_METADATA), 0);
            save("again.jpg", &archived);
            QCOMPARE(run("exiftool -s3 -IPTC:City again.jpg"), "Oslo\n");
        }
    }

    void writesIntoFiles()
    {
        const QByteArray xmp = run("exiftool -XMP:Title=New -o -.xmp");
        // a.tif is big-endian and holds two pictures, and big.tif is the same as BigTIFF, so
        // directories behind the first have to survive too.
        run("convert photo.ppm -set Author Ann a.png; convert photo.ppm -define tiff:endian=msb photo.ppm a.tif; "
            "tiffcp -8 a.tif big.tif; convert photo.ppm a.webp; cp MM.jpg a.jpg; "
            "convert photo.ppm -transparent black -define webp:lossless=true lossless.webp");
        ZOV_IPTC iptc = {};
        for (const QByteArray name : { "a.jpg", "a.png", "a.tif", "big.tif", "a.webp", "lossless.webp" }) {
            const QByteArray pixels = judgedRgba(name);
            // The first round adds the blocks and the second has to replace them. With -a exiftool
            // also prints duplicates, so a "First" left behind would show.
            for (const char *city : { "First", "Second" }) {
                zovIptcSetDataset(&iptc, 90, city);
                QCOMPARE(zovWriteIptcXmpToFile(name, &iptc, xmp.data(), xmp.size()), 0);
            }
            QCOMPARE(run("exiftool -a -s3 -XMP:Title -IPTC:City " + name),
                name.endsWith("webp") ? "New\n" : "New\nSecond\n");
            // ImageMagick finds fault with the XMP of every WebP file.
            QVERIFY2(judgedRgba("-quiet " + name) == pixels, name);
        }
        // With XMP at hand a WebP file was written without the IPTC; with IPTC alone nothing is
        // left to write, and that is reported.
        QCOMPARE(zovWriteIptcXmpToFile("a.webp", &iptc, nullptr, -1), ZOV_NO_WRITER);
        QCOMPARE(zovWriteXmpToFile("photo.ppm", xmp.data(), xmp.size()), ZOV_NO_WRITER);

        // ImageMagick keeps both kinds under names of its own.
        run("convert a.jpg profiles.png");
        zovIptcSetDataset(&iptc, 90, "Third");
        const QByteArray newer = run("exiftool -XMP:Title=Newer -o -.xmp");
        QCOMPARE(zovWriteIptcXmpToFile("profiles.png", &iptc, newer.data(), newer.size()), 0);
        QCOMPARE(run("exiftool -a -s3 -XMP:Title -IPTC:City profiles.png"), "Newer\nThird\n");
        zovIptcFree(&iptc);

        // pngcheck tells faults on its standard output; on the other it complains of any newer zlib.
        const QByteArray plain = testing::readFile("a.png");
        QCOMPARE(zovPngSetComment("a.png", "first"), 0);
        QCOMPARE(zovPngSetComment("a.png", "second"), 0);
        QCOMPARE(run("pngcheck -q a.png 2> /dev/null; exiftool -a -s3 -Comment -Author a.png"), "second\nAnn\n");
        // These letters are outside Latin-1, the character set of plain PNG text chunks, so the
        // comment needs the international kind.
        QCOMPARE(zovPngSetComment("a.png", "Łódź"), 0);
        QCOMPARE(run("pngcheck -q a.png 2> /dev/null; exiftool -a -s3 -Comment -Author a.png"), "Łódź\nAnn\n");
        // Null removes the comment, and the file has to be the same again byte for byte.
        QCOMPARE(zovPngSetComment("a.png", nullptr), 0);
        QVERIFY(testing::readFile("a.png") == plain);

        ZovScopedBitmap noted;
        run("convert photo.ppm -set comment first noted.png");
        // This comment was written by ImageMagick, and it has to be replaced rather than joined by
        // a second one.
        QCOMPARE(load("noted.png", &noted, ZOV_LOAD_COMMENT), 0);
        QCOMPARE(noted.comment, "first");
        QCOMPARE(zovPngSetComment("noted.png", "second"), 0);
        QCOMPARE(run("exiftool -a -s3 -Comment noted.png"), "second\n");
    }

    // The file opens only as long as its directory keeps its order.
    void aDamagedFileStaysWhenItWouldNotOpenAfterwards()
    {
        const QByteArray damaged = testing::readFile(testing::dataPath("libzov/metadata/damaged.tif"));
        QVERIFY(testing::writeFile("damaged.tif", damaged));
        ZOV_IPTC iptc = {};
        zovIptcSetDataset(&iptc, 90, "Oslo");
        // The error alone is not enough: the comparison below makes sure that the file was not
        // touched before the writer gave up.
        QCOMPARE(zovWriteIptcXmpToFile("damaged.tif", &iptc, nullptr, -1), ZOV_CORRUPT);
        zovIptcFree(&iptc);
        QVERIFY(testing::readFile("damaged.tif") == damaged);
    }
};

TEST_CLASS(MetadataBlocksTest)
#include "metadatablocks_test.moc"
