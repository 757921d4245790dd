/*
 * Checks the forms in which a catalog stores its data, and the rules for which folders it accepts,
 * without opening a database. Blobs, metadata and thumbnails are each encoded, decoded again and
 * compared with the input. The decoders are then given cut or altered bytes, which they must
 * refuse or read without claiming data they lack. The remaining slots feed paths to a local
 * CatalogSettings, so they depend on no shared state.
 */
#include "catalog/blobtext.h"
#include "catalog/catalogmeta.h"
#include "catalog/thumbnailrecord.h"
#include "core/catalogsettings.h"
#include "image/zovfileinfo.h"
#include "tests/support/testing.h"

#include <QRandomGenerator>

class CatalogRecordsTest : public QObject {
    Q_OBJECT

private slots:
    void blobText()
    {
        // The first byte of the text is an offset, and each later byte is the value minus that
        // offset. For 01 02 28 an offset of 1 would give 00 01 27 and 2 would give ff 00 26; 3
        // gives fe ff 25, with no zero, no 01 and no quote (27).
        const struct {
            QByteArray binary, text;
        } cases[] = {
            { "", "78" },
            { "00", "01ff" },
            { "01", "02ff" },
            { "010228", "03feff25" },
        };
        for (const auto &c : cases) {
            QCOMPARE(BlobText::encoded(QByteArray::fromHex(c.binary)).toHex(), c.text);
            QCOMPARE(BlobText::decoded(QByteArray::fromHex(c.text))->toHex(), c.binary);
        }

        // 1000 bytes hold all 256 values, so whatever the offset, some byte falls on zero or on
        // the quote and has to be escaped.
        QByteArray everyByte;
        for (int i = 0; i < 1000; ++i)
            everyByte.append(char(i));
        const QByteArray text = BlobText::encoded(everyByte);
        QVERIFY(!text.contains('\0') && !text.contains('\''));
        QCOMPARE(*BlobText::decoded(text), everyByte);
        // 01 starts an escape: 09 is no valid second byte, and a text may not end right after the
        // 01.
        QVERIFY(!BlobText::decoded("a\x01\x09"));
        QVERIFY(!BlobText::decoded("a\x01"));
    }

    void meta()
    {
        ZovFileInfo info, back;
        // Pins the size of a record without comment or blocks, since the layout is stored in
        // catalogs.
        QCOMPARE(buildCatalogMeta(info, 0).size(), 79);

        info.setPlainImage(640, 480, 3);
        info.info.xDpi = -1;
        info.info.comment = zovStrDup("hello");
        // Only the first XMP block and the Photoshop block are stored. The second XMP block and
        // the large text pairs are left out, and XMP comes back first although it was appended
        // later.
        zovAppendMetadataBlock(&info.info.metadata, ZOV_BLOCK_PHOTOSHOP, "iptc", 4);
        zovAppendMetadataBlock(&info.info.metadata, ZOV_BLOCK_XMP, "<a/>", 4);
        zovAppendMetadataBlock(&info.info.metadata, ZOV_BLOCK_XMP, "<second/>", 9);
        zovAppendMetadataBlock(&info.info.metadata, ZOV_BLOCK_TEXT_PAIRS, nullptr, 0x100000);
        const QByteArray meta = buildCatalogMeta(info, 0xA0);

        int flags = 0;
        QVERIFY(readCatalogMeta(back, flags, meta));
        QCOMPARE(flags, 0xA0);
        QCOMPARE(back.formatIndex(), 3);
        QCOMPARE(back.info.height, 480);
        QCOMPARE(back.info.xDpi, int16_t(-1));
        QCOMPARE(back.info.comment, "hello");
        QByteArrayList blocks;
        for (const ZOV_METADATA_BLOCK *block = back.info.metadata; block; block = block->next)
            blocks.append(QByteArray(reinterpret_cast<const char *>(block->data), block->size));
        QCOMPARE(blocks, QByteArrayList({ "<a/>", "iptc" }));

        // A record cut before the 8 bytes in front of "iptc" is refused, down to the empty one.
        // From there on reading succeeds, so a cut within the last block does not cost the size,
        // the format and the comment.
        const int wholeHeader = meta.indexOf("iptc") - 8;
        for (int length = 0; length < meta.size(); ++length)
            QCOMPARE(readCatalogMeta(back, flags, meta.left(length)), length >= wholeHeader);
    }

    void thumbnails_data()
    {
        QTest::addColumn<int>("mode");
        QTest::addColumn<int>("type");
        QTest::addColumn<int>("typeBack");
        QTest::addColumn<int>("tolerance");
        // typeBack differs from type where alpha is dropped: JPEG cannot hold it, and the WebP
        // picture is fully opaque. The tolerance is how far a sample may move from 120, which is 0
        // for the lossless modes.
        const auto row = [](const char *name, int mode, int type, int typeBack, int tolerance) {
            QTest::newRow(name) << mode << type << typeBack << tolerance;
        };
        row("raw", RawThumbnail, ZOV_RGBA, ZOV_RGBA, 0);
        row("zip", ZipThumbnail, ZOV_RGB, ZOV_RGB, 0);
        row("zip binary", ZipThumbnail, ZOV_BINARY, ZOV_BINARY, 0);
        row("zip with a map that does not shrink", ZipThumbnail, ZOV_COLORS, ZOV_COLORS, 0);
        row("jpeg grey", HighJpegThumbnail, ZOV_GREY, ZOV_GREY, 4);
        row("jpeg flattens", LowJpegThumbnail, ZOV_RGBA, ZOV_RGB, 6);
        row("webp opaque", WebPThumbnail, ZOV_RGBA, ZOV_RGB, 8);
    }

    void thumbnails()
    {
        QFETCH(int, mode);
        QFETCH(int, type);
        ZovScopedBitmap bitmap, back;
        QVERIFY(zovAllocateBitmap(&bitmap, type, 4, 37, 21));
        memset(bitmap.data, 120, bitmap.height * bitmap.bytesPerLine);
        // Alpha becomes 255 after the memset, as 120 would make the picture translucent and WebP
        // could not come back as RGB.
        for (int y = 0; type == ZOV_RGBA && y < bitmap.height; ++y) {
            for (int x = 0; x < bitmap.width; ++x)
                zovRow(&bitmap, y)[4 * x + 3] = 255;
        }
        // Random bytes hardly compress, which gives the zip row its map that does not shrink; the
        // fixed seed repeats the same map in each run.
        if (bitmap.colorMap)
            QRandomGenerator(1).fillRange(reinterpret_cast<quint32 *>(bitmap.colorMap), 256);

        const QByteArray record = encodeThumbnailRecord(bitmap, mode);
        QCOMPARE(int(record[0]), mode);
        QVERIFY(decodeThumbnailRecord(record, &back));
        QTEST(int(back.type), "typeBack");
        QCOMPARE(QSize(back.width, back.height), QSize(37, 21));
        QFETCH(int, tolerance);
        // Row 20 is the last of 21, so a decoder that stops early or gets the row length wrong is
        // likely to show here.
        QVERIFY(qAbs(zovRow(&back, 20)[1] - 120) <= tolerance);
        QVERIFY(!bitmap.colorMap || memcmp(bitmap.colorMap, back.colorMap, sizeof(ZOV_COLORMAP)) == 0);

        // One missing byte is enough to refuse the record, and no half-filled bitmap may be left
        // behind.
        ZovScopedBitmap cut;
        QVERIFY(!decodeThumbnailRecord(record.chopped(1), &cut) && !cut.data);
        // Each byte of the sizes and the geometry: too large a claim is refused, or is really there.
        for (int place = 4; place < 24; ++place) {
            QByteArray damaged = record;
            damaged[place] = char(0xFF);
            ZovScopedBitmap result;
            const bool decoded = decodeThumbnailRecord(damaged, &result);
            // Either outcome passes, but success must come with pixels and refusal without them.
            QCOMPARE(decoded, result.data != nullptr);
        }
    }

    void folderRules()
    {
        // "*" shuts out everything, yet /photos passes by its own rule, with or without the final
        // slash but not as /Photos/. Of two equal rules the first counts. The rule for /a/ still
        // refuses /a/b/c/ although /a/b/ and / allow it, so neither the first nor the longest
        // match simply wins.
        const struct {
            QStringList rules;
            QList<bool> flags;
            const char *path;
            bool allowed;
        } cases[] = {
            { {}, {}, "/x", true },
            { {}, {}, "/tmp/lumora_temp_x/", false },
            { { "*", "/photos/" }, { false, true }, "/photos", true },
            { { "*", "/photos/" }, { false, true }, "/Photos/", false },
            { { "/p/tmp/", "/p/" }, { false, true }, "/p/tmp/a/", false },
            { { "/p/", "/p/" }, { true, false }, "/p/", true },
            { { "/a/b/", "/", "/a/" }, { true, true, false }, "/a/b/c/", false },
        };
        for (const auto &c : cases) {
            CatalogSettings settings;
            settings.excludeRemovable = false;
            settings.folder = c.rules;
            settings.folderFlag = c.flags;
            QCOMPARE(settings.isPathAllowed(c.path), c.allowed);
        }
    }

    void storedPaths()
    {
        // "@" stands for the base folder including its slash, so /pictures/2020/ becomes @2020/
        // and reading @/a.jpg must not double the slash. The comparison is case-sensitive. With
        // "/" as base nothing is shortened, as each absolute path would match.
        CatalogSettings settings;
        settings.basePath = "/pictures/";
        QCOMPARE(settings.toStoredPath("/pictures/2020/"), "@2020/");
        QCOMPARE(settings.toStoredPath("/pictures"), "@");
        QCOMPARE(settings.toStoredPath("/Pictures/x/"), "/Pictures/x/");
        QCOMPARE(settings.fromStoredPath("@/a.jpg"), "/pictures/a.jpg");
        settings.basePath = "/";
        QCOMPARE(settings.toStoredPath("/pictures/"), "/pictures/");
    }
};

TEST_CLASS(CatalogRecordsTest)
#include "catalogrecords_test.moc"
