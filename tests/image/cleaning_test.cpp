// What is gone when somebody has removed it: the same in the viewer, in a batch and before an upload.
#include "image/metadataedits.h"
#include "image/zovfrontend.h"
#include "metadata/cleaning.h"
#include "tests/image/testimages.h"
#include "tests/metadata/xmp/packets.h"

using namespace testing;

class CleaningTest : public QObject {
    Q_OBJECT

    static void addExif(ZOV_METADATA_BLOCK **blocks)
    {
        constexpr int artist = 315, mapDatum = 18;
        const auto text = [](int tag, int ifd, const char *value) {
            const uint32_t size = uint32_t(qstrlen(value)) + 1;
            return ZOV_TAG{ uint16_t(tag), ZOV_TAG_ASCII, ifd, size, 0, size,
                reinterpret_cast<uint8_t *>(const_cast<char *>(value)) };
        };
        ZOV_TAG items[] = { text(artist, ZOV_IFD_MAIN, "exif:Ann"), text(mapDatum, ZOV_IFD_GPS, "exif:place") };
        const ZOV_TAG_LIST tags = { items, 2, 0 };
        ZOV_METADATA_BLOCK *exif = zovBuildExifBlock(&tags);
        exif->next = std::exchange(*blocks, exif);
    }

    // As ImageMagick writes them, and a painter's own
    static void addPngTexts(ZOV_METADATA_BLOCK **blocks)
    {
        const QByteArrayList texts
            = { "exif:GPSLatitude", "png:place1", "drone-dji:Latitude", "png:place2", "Author", "png:Ann" };
        const QByteArray pairs = QByteArray("\3\0\0\0", 4) + texts.join('\0') + '\0';
        zovAppendMetadataBlock(blocks, ZOV_BLOCK_TEXT_PAIRS, pairs.constData(), size_t(pairs.size()));
    }

    static QByteArray photoTexts(const char *number)
    {
        return QByteArray("<exif:GPSLatitude>xmp#:place1</exif:GPSLatitude><dc:title>xmp#:Sea</dc:title>"
                          "<exif:ISOSpeedLatitudeyyy>xmp#:speed</exif:ISOSpeedLatitudeyyy>"
                          "<d:GpsLongtitude xmlns:d='http://www.dji.com/drone-dji/1.0/'>xmp#:place2</d:GpsLongtitude>"
                          "<d:Latitude xmlns:d='http://www.dji.com/drone-dji/1.0/'>xmp#:place3</d:Latitude>"
                          "<w:decimalLatitude xmlns:w='http://rs.tdwg.org/dwc/terms/'>xmp#:place5</w:decimalLatitude>"
                          "<w:verbatimCoordinates xmlns:w='http://rs.tdwg.org/dwc/terms/'>xmp#:place7"
                          "</w:verbatimCoordinates>"
                          "<g:long xmlns:g='http://www.w3.org/2003/01/geo/wgs84_pos#'>xmp#:place6</g:long>"
                          "<e:LocationCreated xmlns:e='http://iptc.org/std/Iptc4xmpExt/2008-02-29/'><rdf:Bag>"
                          "<rdf:li rdf:parseType='Resource'><e:City>xmp#:Oslo</e:City>"
                          "<exif:GPSLatitude>xmp#:place4</exif:GPSLatitude></rdf:li></rdf:Bag></e:LocationCreated>")
            .replace('#', number);
    }

    // The texts above that are still somewhere in the blocks
    static QByteArray left(const ZOV_METADATA_BLOCK *blocks)
    {
        QByteArrayList found;
        for (const ZOV_METADATA_BLOCK *block = blocks; block; block = block->next) {
            const QByteArray data(reinterpret_cast<const char *>(block->data), block->size);
            for (const char *kind : { "exif", "xmp1", "xmp2", "png", "app6" }) {
                for (const char *text : { "Ann", "Oslo", "Sea", "speed", "place" }) {
                    const QByteArray whole = QByteArray(kind) + ':' + text;
                    if (data.contains(whole))
                        found << whole;
                }
            }
        }
        return found.join(' ');
    }

private slots:
    void initTestCase() { startImageLibrary(); }

    void oneRuleForAll()
    {
        Blocks metadata(photoTexts("1"));
        const QByteArray further = Blocks(photoTexts("2")).packet();
        zovAppendMetadataBlock(&metadata.head, ZOV_BLOCK_XMP, further.constData(), size_t(further.size()));
        addExif(&metadata.head);
        addPngTexts(&metadata.head);
        zovAppendMetadataBlock(&metadata.head, ZOV_BLOCK_APP6, "app6:Ann", 8);
        const QByteArray plainXmp = "xmp1:Oslo xmp1:Sea xmp1:speed xmp2:Oslo xmp2:Sea xmp2:speed";
        const struct {
            int flags;
            QByteArray left;
        } cases[] = {
            { ZOV_CLEAN_GPS, "exif:Ann " + plainXmp + " png:Ann app6:Ann" },
            { ZOV_CLEAN_EXIF, plainXmp },
            { ZOV_CLEAN_XMP, "exif:Ann exif:place png:Ann png:place app6:Ann" },
            { ZOV_CLEAN_XMP | ZOV_CLEAN_GPS, "exif:Ann png:Ann app6:Ann" },
            { ZOV_CLEAN_EXIF | ZOV_CLEAN_XMP | ZOV_CLEAN_IPTC, "" },
        };
        for (const auto &c : cases) {
            Blocks list;
            list.head = zovCopyMetadataBlocks(metadata.head);
            QVERIFY(holdsAnyOf(list.head, c.flags));
            QVERIFY(cleanBlocks(&list.head, c.flags));
            QCOMPARE(left(list.head), c.left);
            QVERIFY(!holdsAnyOf(list.head, c.flags));

            Bitmap picture = Bitmap::fromImage(quadrants(8, 8));
            picture.zovBitmap()->metadata = zovCopyMetadataBlocks(metadata.head);
            picture.cleanMetadata(c.flags);
            QCOMPARE(left(picture.metadata()), c.left);

            ZovFileInfo file;
            file.setMetadata(zovCopyMetadataBlocks(metadata.head));
            MetadataEdits edits;
            edits.clean(c.flags, file);
            edits.applyTo(file);
            QCOMPARE(left(file.info.metadata), c.left);
        }
    }

    // How it lies and Adobe's colours stay, since they belong to the picture.
    void aCleanedPhotoTellsNothing()
    {
        QTemporaryDir folder;
        const uint32_t adobeRgb = 0x333052, artist = 0x6E6E41;
        for (const int orientation : { 1, 6 }) {
            for (const bool isAdobeRgb : { false, true }) {
                const QString path = folder.filePath(QString("%1%2.jpg").arg(orientation).arg(isAdobeRgb));
                ZOV_TAG items[] = { { 274, ZOV_TAG_SHORT, ZOV_IFD_MAIN, 1, uint32_t(orientation), 2, nullptr },
                    { 315, ZOV_TAG_ASCII, ZOV_IFD_MAIN, 4, artist, 4, nullptr },
                    { 1, ZOV_TAG_ASCII, ZOV_IFD_INTEROP, 4, adobeRgb, 4, nullptr } };
                const ZOV_TAG_LIST tags = { items, isAdobeRgb ? 3 : 2, 0 };
                const Bitmap picture = Bitmap::fromImage(quadrants(8, 8));
                picture.zovBitmap()->metadata = zovBuildExifBlock(&tags);
                QCOMPARE(picture.save(path, -1), ZOV_OK);
                for (const bool isClean : { false, true }) {
                    ZovFileInfo file;
                    QCOMPARE(ZOV::readInfo(path, file), ZOV_OK);
                    QCOMPARE(zovExifHasBlock(file.info.metadata) != 0, !isClean || orientation > 1 || isAdobeRgb);
                    QCOMPARE(holdsAnyOf(file.info, ZOV_CLEAN_EXIF), !isClean);
                    QVERIFY(zovJpegCleanInPlace(QFile::encodeName(path), ZOV_CLEAN_EXIF, nullptr));
                }
            }
        }
    }

    // A text of a program is no reason to write a small screenshot as a larger JPEG.
    void namesOfProgramsTellNothing()
    {
        const struct {
            const char *key, *text;
            bool tells;
        } cases[] = { { "Software", "gnome-screenshot", false }, { "Creation Time", "Wed", false },
            { "date:create", "2026-12-30T05:00:00+00:00", false }, { "exif:GPSLatitude", "48/1, 30/1, 0/1", true },
            { "xmp:CreatorTool", "Ann's", true }, { "Thumb:URI", "file:///home/ann/a.png", true },
            { "Author", "Ann", true }, { "Comment", "Created with GIMP", false },
            { "Comment", "Created with GIMP by Ann", true },
            { "Comment", "CREATOR: gd-jpeg v1.0 (using IJG JPEG v62), quality = 90\n", false },
            { "Comment", "Ann", true } };
        for (const auto &c : cases) {
            ZovFileInfo file;
            if (qstrcmp(c.key, "Comment")) {
                const QByteArray pair = QByteArray("\1\0\0\0", 4) + c.key + '\0' + c.text + '\0';
                zovAppendMetadataBlock(
                    &file.info.metadata, ZOV_BLOCK_TEXT_PAIRS, pair.constData(), size_t(pair.size()));
            } else {
                file.info.comment = strdup(c.text);
            }
            QVERIFY2(holdsAnyOf(file.info, ZOV_CLEAN_EVERYTHING) == c.tells, c.text);
            QVERIFY2(!holdsAnyOf(file.info, ZOV_CLEAN_XMP), c.text);
        }
    }

    // Nobody else would tell that it is still there.
    void aDamagedPacketIsNoSuccess()
    {
        Blocks list;
        list.setPacket("<x:xmpmeta xmlns:x='adobe:ns:meta/'><exif:GPSLatitude>48</x:xmpmeta>");
        QVERIFY(!cleanBlocks(&list.head, ZOV_CLEAN_GPS));
        QVERIFY(cleanBlocks(&list.head, ZOV_CLEAN_GPS | ZOV_CLEAN_XMP));
    }
};

TEST_CLASS(CleaningTest)
#include "cleaning_test.moc"
