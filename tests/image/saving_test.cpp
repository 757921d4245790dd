/*
 * Saves small generated pictures and reads the files back, to see what reached them of profile,
 * transparency, EXIF, XMP, IPTC, clipping paths and resolution. Typically a test makes a Bitmap,
 * puts blocks into the linked list at zovBitmap()->metadata, saves in several formats and examines
 * the result by loading it, with ExifTool or in the raw bytes. Where Loss is asked as well, its
 * forecast has to agree with what the file then holds. The tests share one temporary folder, so a
 * file left by one is still there for the next.
 */
#include "image/loadoptions.h"
#include "image/losses.h"
#include "image/zovfrontend.h"
#include "libzov/core/storedtexts.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/image/testimages.h"
#include "tests/metadata/xmp/packets.h"
#include "tests/support/madefiles.h"

#include <QColorSpace>

using namespace testing;

// What goes into a file beside the pixels, and what becomes of transparency on the way.
class SavingTest : public QObject {
    Q_OBJECT

    static void addXmp(Bitmap &bitmap, const QByteArray &properties)
    {
        // Properties with a prefix other than those declared here have to bring its declaration
        // along, as hdrgm, c and g do in nothingAnnouncesWhatOnlyTheOriginalHad. Without it the
        // XML would not be valid.
        const QByteArray packet = "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
                                  "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description "
                                  "xmlns:dc='http://purl.org/dc/elements/1.1/' "
                                  "xmlns:xmp='http://ns.adobe.com/xap/1.0/' "
                                  "xmlns:tiff='http://ns.adobe.com/tiff/1.0/'>"
            + properties + "</rdf:Description></rdf:RDF></x:xmpmeta>";
        zovAppendMetadataBlock(&bitmap.zovBitmap()->metadata, ZOV_BLOCK_XMP, packet.constData(), size_t(packet.size()));
    }

private slots:
    void initTestCase() { startImageLibrary(); }

    // Pixels without a profile are taken as sRGB, so the Adobe RGB profile may be left out only if
    // the pixels are converted first. Source and saved file are therefore both brought to sRGB and
    // compared there.
    void coloursStayWithAndWithoutTheirProfile()
    {
        QImage wide(16, 16, QImage::Format_RGB32);
        wide.fill(qRgb(70, 200, 60));
        wide.setColorSpace(QColorSpace::AdobeRgb);
        const QString original = folder.filePath("wide.png");
        QVERIFY(wide.save(original));
        Bitmap picture;
        QCOMPARE(picture.load(original), ZOV_OK);
        const QColor expected = picture.toSrgb().toImage().pixelColor(8, 8);
        // If the two were equal, a profile dropped without conversion would go unnoticed.
        QVERIFY(expected != wide.pixelColor(8, 8));

        // For bmp the profile is asked for and yet none is expected, so its pixels need the same
        // conversion as with keepProfile off.
        const struct {
            const char *format;
            bool keepProfile, hasProfile;
        } cases[] = { { "png", true, true }, { "png", false, false }, { "jp2", true, true }, { "tiff", false, false },
            { "bmp", true, false } };
        for (const auto &c : cases) {
            SaveSettings settings = LoadOptions::instance()->saveSettings;
            settings.keepICC = c.keepProfile;
            const QString path = folder.filePath(QString("wide.") + c.format);
            QCOMPARE(ZOV::saveWithSettings(path, platform::WriteAs::ownFile(), picture.zovBitmap(),
                         zovGetFormatIndexByName(c.format), settings),
                ZOV_OK);
            Bitmap saved;
            QCOMPARE(saved.load(path), ZOV_OK);
            QCOMPARE(bool(zovFindIccBlock(saved.zovBitmap()->metadata)), c.hasProfile);
            const QColor shown = saved.toSrgb().toImage().pixelColor(8, 8);
            const int difference = qAbs(shown.red() - expected.red()) + qAbs(shown.green() - expected.green())
                + qAbs(shown.blue() - expected.blue());
            // The differences of the three channels are added up: 2, 3 and 1 still pass, 3, 3 and
            // 1 fail. This leaves room for rounding.
            QVERIFY2(difference <= 6, c.format);
        }
    }

    // Both sources show the same, columns 0 to 3 transparent and 4 to 7 blue. One has an alpha
    // channel, the other a transparent palette entry, chosen by x / 4.
    void transparencyStaysOrTurnsWhite()
    {
        QImage rgba(8, 8, QImage::Format_RGBA8888);
        // The transparent pixels are black underneath, so a writer that just dropped the alpha
        // channel would make them black instead of white.
        rgba.fill(QColor(0, 0, 0, 0));
        for (int x = 4; x < 8; ++x) {
            for (int y = 0; y < 8; ++y)
                rgba.setPixelColor(x, y, Qt::blue);
        }
        QImage indexed(8, 8, QImage::Format_Indexed8);
        indexed.setColorTable({ qRgba(0, 0, 0, 0), qRgb(0, 0, 255) });
        for (int y = 0; y < 8; ++y) {
            for (int x = 0; x < 8; ++x)
                indexed.setPixel(x, y, x / 4);
        }
        const struct {
            const char *format;
            bool keeps;
        } cases[] = { { "png", true }, { "gif", true }, { "tiff", true }, { "webp", true }, { "jpeg", false } };
        for (const QImage &source : { rgba, indexed }) {
            const QString original = folder.filePath("source.png");
            QVERIFY(source.save(original));
            for (const auto &c : cases) {
                Bitmap bitmap, saved;
                QCOMPARE(bitmap.load(original), ZOV_OK);
                const QString path = folder.filePath(QString("saved.") + c.format);
                QCOMPARE(ZOV::saveWithSettings(path, platform::WriteAs::ownFile(), bitmap.zovBitmap(),
                             zovGetFormatIndexByName(c.format), LoadOptions::instance()->saveSettings),
                    ZOV_OK);
                QCOMPARE(saved.load(path), ZOV_OK);
                const QImage image = saved.toImage().convertToFormat(QImage::Format_ARGB32);
                // Pixel (1, 4) lies in the transparent half, (6, 4) in the blue one. For jpeg the
                // first must be opaque white, and green tells that from both black and blue, which
                // have none. The limits 240, 200 and 60 leave room for lossy compression.
                QVERIFY2(qAlpha(image.pixel(1, 4)) == (c.keeps ? 0 : 255), c.format);
                QVERIFY2(c.keeps || qGreen(image.pixel(1, 4)) > 240, c.format);
                QVERIFY2(qBlue(image.pixel(6, 4)) > 200 && qGreen(image.pixel(6, 4)) < 60, c.format);
            }
        }
    }

    // Formats of old machines take few colours, and some only a screen of theirs.
    void everyFormatTakesAPhoto()
    {
        const QImage photo = quadrants(320, 200);
        for (int format = 0; format < zovGetNumberOfFormats(); ++format) {
            const QByteArray name = zovGetFormatName(format);
            if (!zovFormatIsWritable(format))
                continue;
            // The four colours meet at (160, 100). Both crops contain that point, so they still
            // show all of them. An icon's directory can state no width above 256.
            const bool isPhoneLogo = name == "nlm" || name == "otb", isIcon = name == "ico";
            for (const bool grey : { false, true }) {
                Bitmap bitmap = Bitmap::fromImage(isPhoneLogo ? photo.copy(100, 50, 120, 100)
                        : isIcon                              ? photo.copy(30, 0, 256, 200)
                                                              : photo);
                if (grey)
                    QCOMPARE(zovChangeColorDepth(bitmap.zovBitmap(), nullptr, ZOV_TO_256_GREYS), ZOV_OK);
                // The name has no suffix, so the format has to come from the index.
                const int status = ZOV::saveWithSettings(folder.filePath("photo"), platform::WriteAs::ownFile(),
                    bitmap.zovBitmap(), format, LoadOptions::instance()->saveSettings);
                QVERIFY2(status == ZOV_OK, name + ": " + zovGetStatusText(status));
                // Whoever gets the file learns nothing of the user's disk.
                const QByteArray place = QFileInfo(folder.path()).fileName().toUtf8();
                // The folder's name contains random letters, so finding it in the file would mean
                // that the path was written there.
                QVERIFY2(!readFile(folder.filePath("photo")).contains(place), name);
            }
        }
    }

    void thumbnailShowsWhatWasSaved()
    {
        const QByteArray old = encoded(quadrants(64, 48), "JPG");
        Bitmap bitmap = Bitmap::fromImage(quadrants(200, 150)).copy(0, 0, 100, 75);
        // The crop is just the red quadrant, while this thumbnail shows all four colours. It is
        // set after the crop, so copy() cannot have dropped it and saving has to deal with it.
        QVERIFY(zovExifSetThumbnail(&bitmap.zovBitmap()->metadata, old.constData(), old.size()));
        for (const char *format : { "jpeg", "png", "webp", "heic", "jpegxl", "tiff" }) {
            const QString path = folder.filePath(QString("cropped.") + format);
            QCOMPARE(ZOV::saveWithSettings(path, platform::WriteAs::ownFile(), bitmap.zovBitmap(),
                         zovGetFormatIndexByName(format), LoadOptions::instance()->saveSettings),
                ZOV_OK);
            // Only the second half is searched for. A JPEG begins with headers and tables that
            // another one from the same encoder can share, so those bytes could turn up in a new
            // thumbnail too.
            QVERIFY2(!readFile(path).contains(old.right(old.size() / 2)), format);
        }
    }

    // The keywords are in both places and must come from the sidecar. The creator is in the photo
    // alone and must stay, while rating and title are added from the sidecar.
    void aSidecarIsLaidOverTheFilesOwnPacket()
    {
        const QString photo = folder.filePath("photo.jpg");
        QVERIFY(writeJpeg(photo, quadrants(32, 32)));
        const Blocks own("<dc:subject><rdf:Bag><rdf:li>old</rdf:li><rdf:li>older</rdf:li></rdf:Bag></dc:subject>"
                         "<dc:creator><rdf:Seq><rdf:li>Ann</rdf:li></rdf:Seq></dc:creator>");
        const Blocks sidecar(
            "<dc:subject><rdf:Bag><rdf:li>new</rdf:li></rdf:Bag></dc:subject><xmp:Rating>4</xmp:Rating>"
            "<dc:title><rdf:Alt><rdf:li xml:lang='x-default'>Title</rdf:li></rdf:Alt></dc:title>");
        QCOMPARE(writeXmpToFile(photo, own.packet()), 0);
        // This stays in the shared folder, so a photo.jpg loaded by a later test would get these
        // tags too.
        QVERIFY(writeFile(folder.filePath("photo.xmp"), sidecar.packet()));
        Bitmap bitmap;
        QCOMPARE(bitmap.load(photo), ZOV_OK);
        for (const char *format : { "jpeg", "tiff", "webp", "png" }) {
            const QString path = folder.filePath(QString("tagged.") + format);
            QCOMPARE(ZOV::saveWithSettings(path, platform::WriteAs::ownFile(), bitmap.zovBitmap(),
                         zovGetFormatIndexByName(format), LoadOptions::instance()->saveSettings),
                ZOV_OK);
            // Two would mean that both packets were written one after the other. The search is in
            // the raw bytes, so a compressed packet, which PNG would allow, counts as none.
            QCOMPARE(readFile(path).count("<x:xmpmeta"), 1);
            ZovFileInfo info;
            QCOMPARE(ZOV::readInfo(path, info), ZOV_OK);
            const XmpMetadata xmp(info.info.metadata);
            const QStringList values = { xmp.value("dc.subject"), xmp.value("dc.creator"), xmp.value("xmp.Rating"),
                xmp.values("dc.title").value(0) };
            QCOMPARE(values, QStringList({ "new", "Ann", "4", "Title" }));
        }
    }

    // A WebP file has chunks for EXIF and XMP but none for IPTC, so the caption survives only by
    // way of XMP. Where both have a title, the one in XMP stays. Keywords are united: Oslo is in
    // both and appears once, while harbour is added to dc.subject and, as it has no parents, under
    // its bare name to lr.hierarchicalSubject.
    void whatOnlyIptcKnowsGoesIntoXmp()
    {
        Bitmap bitmap = Bitmap::fromImage(quadrants(32, 32));
        ZOV_METADATA_BLOCK **list = &bitmap.zovBitmap()->metadata;
        XmpMetadata xmp(*list);
        xmp.setValue("dc.title", "Title");
        xmp.setKeywords({ "Oslo" }, { "Norway|Oslo" });
        QVERIFY(xmp.save(list));
        ZOV_IPTC iptc = {};
        iptc.utf8 = 1;
        zovIptcSetDataset(&iptc, 5, "Old title");
        zovIptcSetDataset(&iptc, 120, "Caption");
        for (const char *keyword : { "Oslo", "harbour" })
            zovStringListAppend(&iptc.keywords.items, &iptc.keywords.count, keyword);
        QCOMPARE(zovIptcStoreBlock(list, &iptc), 0);
        zovIptcFree(&iptc);

        const QString path = folder.filePath("tagged.webp");
        QCOMPARE(ZOV::saveWithSettings(
                     path, platform::WriteAs::ownFile(), bitmap.zovBitmap(), -1, LoadOptions::instance()->saveSettings),
            ZOV_OK);
        ZovFileInfo info;
        QCOMPARE(ZOV::readInfo(path, info), ZOV_OK);
        const XmpMetadata saved(info.info.metadata);
        QCOMPARE(saved.values("dc.title").value(0), QString("Title"));
        QCOMPARE(saved.values("dc.description").value(0), QString("Caption"));
        QCOMPARE(saved.values("dc.subject"), QStringList({ "Oslo", "harbour" }));
        QCOMPARE(saved.values("lr.hierarchicalSubject"), QStringList({ "Norway|Oslo", "harbour" }));
    }

    // A JPEG file has 64 KB for a packet. What is longer goes on in further segments, which no other format has.
    void longXmpArrivesWholeInEveryFormat()
    {
        // The history alone is too long for one segment, and 160000 bytes together need at least
        // three. Two different letters let a mix-up of the parts show.
        const QString history(100000, 'h'), masks(60000, 'm');
        Bitmap bitmap = Bitmap::fromImage(quadrants(32, 32));
        ZOV_METADATA_BLOCK **list = &bitmap.zovBitmap()->metadata;
        XmpMetadata xmp(*list);
        for (const auto &field : std::initializer_list<std::pair<const char *, QString>>{
                 { "photoshop.History", history }, { "photoshop.Instructions", masks }, { "dc.title", "Title" } })
            xmp.setValue(field.first, field.second);
        xmp.setKeywords({ "Oslo" }, {});
        QVERIFY(xmp.save(list));

        for (const char *format : { "jpeg", "png", "webp", "tiff" }) {
            const QString path = folder.filePath(QString("long.") + format);
            QCOMPARE(Loss::ofMetadata(*bitmap.zovBitmap(), zovGetFormatIndexByName(format)), 0u);
            QVERIFY(bitmap.save(path, zovGetFormatIndexByName(format)) == ZOV_OK);
            // With -s3 ExifTool prints bare values in the order of the request. A warning about
            // the packet or its continuation would come last and make the comparison fail.
            const QByteArray tags = ExifTool::instance()->run(
                path, { "-s3", "-XMP:Title", "-XMP:Subject", "-XMP:History", "-XMP:Instructions", "-Warning" });
            QVERIFY2(tags.simplified() == "Title Oslo " + history.toLatin1() + ' ' + masks.toLatin1(),
                format + tags.right(200));
            // The next format gets what the last one has stored.
            QVERIFY(bitmap.load(path) == ZOV_OK);
            // jpeg comes first in the list, so the other formats get a packet that was put
            // together from segments. The short properties must be readable here after that, not
            // only by ExifTool.
            if (!qstrcmp(format, "jpeg")) {
                const XmpMetadata packet(bitmap.metadata());
                QCOMPARE(packet.values("dc.title") + packet.values("dc.subject"), QStringList({ "Title", "Oslo" }));
            }
        }
    }

    void pngTextsFindTheirPlaces()
    {
        const QList<QByteArray> texts
            = { "Title", "Sea", "Author", "Ann", "parameters", "a boat", "Software", "Maker" };
        Bitmap bitmap = Bitmap::fromImage(quadrants(32, 32));
        // The block is the number of pairs in four bytes, lowest first, and then each string with
        // a closing NUL: eight strings make 4 pairs. join() puts a NUL between them and the last
        // one is added by hand. The length has to be given, as the constructor would otherwise
        // stop at the first NUL and keep one byte of the number.
        const QByteArray pairs = QByteArray("\4\0\0\0", 4) + texts.join('\0') + '\0';
        zovAppendMetadataBlock(
            &bitmap.zovBitmap()->metadata, ZOV_BLOCK_TEXT_PAIRS, pairs.constData(), size_t(pairs.size()));
        // In a PNG file the texts are found under their own keys. In jpeg and webp the one called
        // parameters goes into the XMP user comment with its key in front, as "parameters: a
        // boat". Maker is asked for only as PNG:Software, so the other rows do not tell where it
        // went.
        const struct {
            const char *format;
            uint losses;
            const char *tags;
        } cases[] = {
            { "png", 0, "Sea Ann a boat Maker" },
            { "jpeg", 0, "Sea Ann parameters: a boat" },
            { "webp", 0, "Sea Ann parameters: a boat" },
            { "bmp", Loss::AllMetadata, "" },
        };
        for (const auto &c : cases) {
            const QString path = folder.filePath(QString("texts.") + c.format);
            QCOMPARE(Loss::ofMetadata(*bitmap.zovBitmap(), zovGetFormatIndexByName(c.format)), c.losses);
            QVERIFY(bitmap.save(path, zovGetFormatIndexByName(c.format)) == ZOV_OK);
            // Author and Creator are both asked for, since the formats differ in which one they
            // have. A file with both would answer Ann twice.
            const QByteArray tags = ExifTool::instance()->run(path,
                { "-s3", "-Title", "-Author", "-Creator", "-XMP:UserComment", "-PNG:Parameters", "-PNG:Software" });
            QCOMPARE(tags.simplified(), QByteArray(c.tags));
        }
    }

    // The camera's notes and a thumbnail make EXIF data too long for a JPEG file. The rest arrives.
    void longExifLosesItsLargestEntries()
    {
        Bitmap bitmap = Bitmap::fromImage(quadrants(32, 32));
        const QString path = folder.filePath("noted.jpg"), saved = folder.filePath("saved.jpg");
        QVERIFY(writeJpeg(path, quadrants(32, 32)));
        ExifTool::instance()->writeTags(path, { "-EXIF:Artist=Ann", "-EXIF:FNumber=4" }, false, false);
        QVERIFY(bitmap.load(path) == ZOV_OK);
        // The deleter also runs when a failed check leaves the function early.
        const std::unique_ptr<ZOV_TAG_LIST, void (*)(ZOV_TAG_LIST *)> tags(
            zovExifGetTagList(bitmap.metadata(), true), zovExifFreeTagList);
        // A JPEG segment states its length in two bytes, so 65535 is the limit and these notes
        // cannot fit, however short the rest is. Artist and FNumber are small and have to remain.
        constexpr int notesSize = 70000;
        *zovGrowTagList(tags.get()) = { 0x927C, ZOV_TAG_UNDEFINED, ZOV_IFD_EXIF, notesSize, 0, notesSize,
            static_cast<uint8_t *>(calloc(1, notesSize)) };
        ZOV_METADATA_BLOCK *exif = zovBuildExifBlock(tags.get());
        // Removal goes by type, so the old block has to leave before the new one is linked in, or
        // both would go.
        zovRemoveMetadataBlocks(&bitmap.zovBitmap()->metadata, ZOV_BLOCK_EXIF);
        // std::exchange makes exif the head of the list and returns the former head, which becomes
        // its next, so the other blocks stay linked.
        exif->next = std::exchange(bitmap.zovBitmap()->metadata, exif);

        // The same blocks lose nothing as png, which shows that the loss below comes from the
        // limit of jpeg and not from the tags themselves.
        QCOMPARE(Loss::ofMetadata(*bitmap.zovBitmap(), zovGetFormatIndexByName("png")), 0u);
        QCOMPARE(Loss::ofMetadata(*bitmap.zovBitmap(), zovGetFormatIndexByName("jpeg")), uint(Loss::CameraNotes));
        QVERIFY(bitmap.save(saved, zovGetFormatIndexByName("jpeg")) == ZOV_OK);
        const QByteArray read = ExifTool::instance()->run(saved, { "-s3", "-Artist", "-FNumber", "-Warning" });
        QCOMPARE(read.simplified(), QByteArray("Ann 4.0"));
    }

    // Between formats with and without room, and through a crop, which moves the pixels below the path.
    void clippingPathsAndResolutionStayOrAreNamed()
    {
        // A single Photoshop resource: the signature of 14 bytes with its NUL, 8BIM, the id 0x07d0
        // = 2000, where the ids of paths begin, an empty name, the length 0x1a = 26 and one path
        // record of 26 zero bytes. If the record grows, the length has to follow.
        const QByteArray resources = QByteArray("Photoshop 3.0\0", 14) + "8BIM"
            + QByteArray::fromHex("07d0 0000 0000001a") + QByteArray(26, 0);
        Bitmap bitmap = Bitmap::fromImage(quadrants(32, 32));
        bitmap.setDpi(300, 300, false);
        zovAppendMetadataBlock(
            &bitmap.zovBitmap()->metadata, ZOV_BLOCK_PHOTOSHOP, resources.constData(), size_t(resources.size()));
        const struct {
            const char *format;
            uint losses;
        } cases[] = { { "jpeg", 0 }, { "tiff", 0 }, { "png", 0 }, { "webp", Loss::Paths },
            { "tga", Loss::Paths | Loss::Resolution | Loss::AllMetadata } };
        for (const auto &c : cases) {
            const QString path = folder.filePath(QString("outlined.") + c.format);
            ZOV_SAVE_PARAMS params;
            zovSetDefaultSaveParams(&params);
            params.formatIndex = int16_t(zovGetFormatIndexByName(c.format));
            ZovFileInfo info;
            info.setPlainImage(32, 32, params.formatIndex, ZOV_HOLDS_NO_MORE | ZOV_HOLDS_PATHS);
            // The mask leaves the losses of metadata, so that a loss in the pixels cannot disturb
            // the comparison.
            QCOMPARE(Loss::of(info, bitmap.zovBitmap(), params) & Loss::Metadata, c.losses);
            QVERIFY(bitmap.save(path, params.formatIndex) == ZOV_OK);
            Bitmap saved;
            QVERIFY(saved.load(path, &info) == ZOV_OK);
            // The file has to bear out the forecast in both directions: webp comes back without
            // paths but with 300 dpi, tga without either.
            QCOMPARE(zovHasPaths(saved.metadata()), !(c.losses & Loss::Paths));
            QVERIFY2(saved.zovBitmap()->xDpi == (c.losses & Loss::Resolution ? 0 : 300), c.format);
            if (c.losses)
                continue;
            // Paths are not turned with the pixels but dropped. info was filled from the file that
            // still had them, so measured against it they count as lost.
            ZOV::turnRegions(&saved.zovBitmap()->metadata, saved.size(), 6);
            QVERIFY(!zovHasPaths(saved.metadata()));
            QCOMPARE(Loss::of(info, saved.zovBitmap(), params) & Loss::Paths, uint(Loss::Paths));
        }
    }

    void furtherIptcBehindThePictureStays()
    {
        // The bytes 1c 02 05 begin an IPTC title and 0005 is its length, so the text must have
        // exactly five letters.
        const auto title = [](const char *text) { return QByteArray::fromHex("1c02050005") + text; };
        const QByteArray behind = title("Lofot") + QByteArray::fromHex("0001 00000014 a1b2c3d4");
        const auto segment = [](const QByteArray &records) {
            // The 26 bytes are signature (14), 8BIM (4), the id 0x0404 of IPTC data (2), an empty
            // name (2) and the length (4). That length is fixed at 10, five bytes of header and
            // five letters, so records has to be one title.
            const QByteArray data = QByteArray("Photoshop 3.0\0"
                                               "8BIM\4\4\0\0\0\0\0\x0a",
                                        26)
                + records;
            // A segment's length includes its own two bytes, here 26 + 10 + 2 = 38. The high byte
            // is fixed at 0, which holds as long as the sum is below 256.
            return QByteArray::fromHex("ffed") + char(0) + char(data.size() + 2) + data;
        };
        // A title found only behind the picture becomes the one set. If a segment has the same
        // title already, it must not be doubled. If the segment has another, both sets are kept.
        const struct {
            QByteArray segment;
            int sets;
        } cases[] = { { {}, 1 }, { segment(title("Lofot")), 1 }, { segment(title("Narvi")), 2 } };
        for (const auto &c : cases) {
            const QString path = folder.filePath("archive.jpg");
            // Position 2 is right behind the marker that starts a JPEG file, where segments may
            // begin.
            QVERIFY(writeFile(path, encoded(quadrants(32, 32), "JPG").insert(2, c.segment) + behind));
            Bitmap bitmap;
            // The source is gone before saving, so what the new file holds must have been read by
            // load().
            QVERIFY(bitmap.load(path) == ZOV_OK && QFile::remove(path));
            QVERIFY(bitmap.save(path, zovGetFormatIndexByName("jpeg")) == ZOV_OK);
            const QByteArray saved = readFile(path);
            QCOMPARE(saved.count("Lofot"), 1);
            QCOMPARE(saved.count(QByteArray("8BIM\4\4", 6)), c.sets);
        }
    }

    // The first three tags speak of a gain map, a directory of further contents and a video, which
    // the bitmap does not have. They are removed one by one, not by namespace: MicroVideo goes,
    // and SpecialTypeID from the same namespace stays.
    void nothingAnnouncesWhatOnlyTheOriginalHad()
    {
        Bitmap bitmap = Bitmap::fromImage(quadrants(32, 32));
        addXmp(bitmap,
            "<hdrgm:Version xmlns:hdrgm='http://ns.adobe.com/hdr-gain-map/1.0/'>1.0</hdrgm:Version>"
            "<c:Directory xmlns:c='http://ns.google.com/photos/1.0/container/'><rdf:Seq><rdf:li "
            "rdf:parseType='Resource'><c:Length>70953</c:Length></rdf:li></rdf:Seq></c:Directory>"
            "<g:MicroVideo xmlns:g='http://ns.google.com/photos/1.0/camera/'>1</g:MicroVideo>"
            "<g:SpecialTypeID xmlns:g='http://ns.google.com/photos/1.0/camera/'>kept</g:SpecialTypeID>"
            "<xmp:Rating>4</xmp:Rating>");
        const QString path = folder.filePath("phone.jpg");
        QCOMPARE(ZOV::saveWithSettings(path, platform::WriteAs::ownFile(), bitmap.zovBitmap(),
                     zovGetFormatIndexByName("jpeg"), LoadOptions::instance()->saveSettings),
            ZOV_OK);
        ZovFileInfo info;
        QCOMPARE(ZOV::readInfo(path, info), ZOV_OK);
        // The values of all properties are gathered, so a leftover 1.0, 70953 or 1 would show.
        // They are sorted because their order in the packet does not matter.
        QStringList values;
        for (const auto &property : XmpMetadata(info.info.metadata).properties())
            values.append(property.second);
        values.sort();
        QCOMPARE(values, QStringList({ "4", "kept" }));
    }

    void regionsTurnWithThePixels()
    {
        Bitmap bitmap = Bitmap::fromImage(quadrants(64, 32));
        XmpMetadata xmp(static_cast<const ZOV_METADATA_BLOCK *>(nullptr));
        // The array has to exist before an entry can be set in it. XMP counts entries from 1.
        xmp.applyEdits({ { "MP.RegionInfo/MPRI:Regions", XmpEdit::CreateArray, {} } });
        xmp.setValue("MP.RegionInfo/MPRI.Regions[1]/MPReg.Rectangle", "0.1, 0.2, 0.3, 0.4");
        ZOV_METADATA_BLOCK **blocks = &bitmap.zovBitmap()->metadata;
        QVERIFY(xmp.save(blocks));
        // The size is the one after the turn, as the picture of 64 x 32 becomes 32 x 64.
        ZOV::turnRegions(blocks, QSize(32, 64), 6);
        const QRectF turned = XmpMetadata(*blocks).regions().value(0).rect;
        // In a quarter turn clockwise the new x is 1 - y - height = 1 - 0.2 - 0.4 = 0.4 and the
        // new y is the old x, 0.1. Width and height change places.
        const QRectF expected(0.4, 0.1, 0.4, 0.3);
        QVERIFY(qAbs(turned.x() - expected.x()) < 1e-6 && qAbs(turned.y() - expected.y()) < 1e-6);
        QVERIFY(qAbs(turned.width() - 0.4) < 1e-6 && qAbs(turned.height() - 0.3) < 1e-6);
    }

private:
    QTemporaryDir folder;
};

TEST_CLASS(SavingTest)
#include "saving_test.moc"
