// One text, mark or face of a photo is changed, by each command that can: the new value is shown, and nothing else
// moves, wherever the photo's texts stand.
#include "core/mythumbsettings.h"
#include "disk/sidefiles/descriptionfile.h"
#include "items/maintenance/updateprocesses.h"
#include "items/operations/filewriters.h"
#include "items/operations/iptcwriter.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/iptc/iptcfields.h"
#include "metadata/writing/colorlabels.h"
#include "metadata/writing/photometadata.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/items/model/modeltesting.h"
#include "tests/metadata/xmp/packets.h"
#include "tests/tools/actions/actionsettings.h"
#include "tools/actions/actionregistry.h"
#include "tools/convert/engine/convertthread.h"
#include "tools/metadata/files/dlgeditgps.h"
#include "tools/metadata/files/transferfields.h"
#include "tools/metadata/xmp/xmpjob.h"
#include "tools/search/faces/dlgtagphoto.h"

#include <QtEndian>

using testing::xmpArray;
using Values = QMap<QString, QString>;

// A reference to the one settings object, so a test that assigns through it changes what later
// calls with options() see.
static MetadataUpdateOptions &options()
{
    return MyThumbSettings::instance()->metadataOptions;
}

// Wraps properties in a whole packet without escaping or checking them. Only the prefixes declared
// here may be used freely; a test that needs digiKam's or Microsoft's declares them itself. The
// opening "<rdf:Description" occurs once, and two tests replace it to add attributes.
static QByteArray packetOf(const QByteArray &properties)
{
    return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
           "<rdf:Description rdf:about='' xmlns:dc='http://purl.org/dc/elements/1.1/'"
           " xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:exif='http://ns.adobe.com/exif/1.0/'"
           " xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/' xmlns:lr='http://ns.adobe.com/lightroom/1.0/'"
           " xmlns:darktable='http://darktable.sf.net/' xmlns:own='http://example.org/own/'"
           " xmlns:mwg-rs='http://www.metadataworkinggroup.com/schemas/regions/'"
           " xmlns:stArea='http://ns.adobe.com/xmp/sType/Area#'>"
        + properties + "</rdf:Description></rdf:RDF></x:xmpmeta>";
}

// A language alternative with the default entry alone, the form XMP asks for in titles and
// descriptions.
static QByteArray text(const QByteArray &name, const QByteArray &text)
{
    return '<' + name + "><rdf:Alt><rdf:li xml:lang='x-default'>" + text + "</rdf:li></rdf:Alt></" + name + '>';
}

// One named face in the middle of the picture. XMP areas are given by their centre, so 0.5 with a
// width of 0.2 reaches from 0.4 to 0.6.
static QByteArray face(const QByteArray &name)
{
    return "<mwg-rs:Regions rdf:parseType='Resource'><mwg-rs:RegionList><rdf:Bag><rdf:li rdf:parseType='Resource'>"
           "<mwg-rs:Name>"
        + name
        + "</mwg-rs:Name><mwg-rs:Type>Face</mwg-rs:Type><mwg-rs:Area stArea:x='0.5' stArea:y='0.5' stArea:w='0.2'"
          " stArea:h='0.2' stArea:unit='normalized'/></rdf:li></rdf:Bag></mwg-rs:RegionList></mwg-rs:Regions>";
}

// The source, "Own" in the file and "Side" in the sidecar, goes into title, description, first
// creator, one keyword and the face, so a shown value tells which of the two was read. Rating,
// label, city, position and date are the same in both. No command writes own:Licence, so its loss
// shows that a foreign property was dropped.
static QByteArray allTexts(const QByteArray &source)
{
    return packetOf(text("dc:title", source + " title") + text("dc:description", source + " text")
        + xmpArray("dc:creator", "Seq", { source + " Ann", "Bob" }) + xmpArray("dc:subject", "Bag", { "Tirol", source })
        + xmpArray("lr:hierarchicalSubject", "Bag", { "Places|" + source })
        + "<xmp:Rating>2</xmp:Rating><xmp:Label>Green</xmp:Label><photoshop:City>Oslo</photoshop:City>"
          "<exif:GPSLatitude>48,30.0N</exif:GPSLatitude><exif:GPSLongitude>2,15.0E</exif:GPSLongitude>"
          "<exif:DateTimeOriginal>2020-01-02T03:04:05</exif:DateTimeOriginal><own:Licence>free</own:Licence>"
        + face(source + " Ann"));
}

// As a raw developer writes it for a photo that has just been opened.
static QByteArray newEdits(const QByteArray &fileName)
{
    // No title, keywords or label here. The date has the colons of EXIF where allTexts has the
    // dashes of XMP.
    return packetOf("<xmp:Rating>1</xmp:Rating><exif:DateTimeOriginal>2020:01:02 03:04:05</exif:DateTimeOriginal>"
                    "<darktable:xmp_version>5</darktable:xmp_version><darktable:derived>"
        + fileName + "</darktable:derived>" + xmpArray("darktable:colorlabels", "Seq", { "1" }));
}

// The boxes of a CR3 file that hold what the camera says of the picture, and a preview of it.
static QByteArray canonRaw(const QByteArray &jpeg)
{
    const auto number = [](quint32 value) {
        QByteArray bytes(4, 0);
        qToBigEndian(value, bytes.data());
        return bytes;
    };
    // The size in front of a box counts its own eight bytes of size and type too: the 16 bytes of
    // "mdat" give 24. Boxes nest by passing one as the data of another, and the sizes come out
    // right from the inside to the outside.
    const auto box = [&](const char *type, const QByteArray &data) { return number(8 + data.size()) + type + data; };
    // The length of 6 keeps the zero that ends "Canon", which belongs to the value.
    const QByteArray tags
        = QByteArray::fromHex("49492a0008000000 0200 0f01020006000000 26000000 120103000100000001000000"
                              "00000000")
        + QByteArray("Canon", 6);
    // The data of a "uuid" box begin with the 16 bytes that identify it; the inner boxes follow.
    const QByteArray camera = QByteArray::fromHex("85c0b687820f11e08111f4ce462b6a48")
        + box("CNCV", "CanonCR3_001/00.09.00/00.00.00") + box("CMT1", tags);
    const QByteArray preview = QByteArray::fromHex("eaf42b5e1c984b88b9fbb7dc406e4d16") + QByteArray(8, 0)
        + box("PRVW", QByteArray::fromHex("0000000000010010 00100001") + number(jpeg.size()) + jpeg);
    // The length has to be given, since the text has zero bytes inside and would end at the first
    // one.
    return box("ftyp", QByteArray("crx \0\0\0\1crx isom", 16)) + box("moov", box("uuid", camera)) + box("uuid", preview)
        + box("mdat", QByteArray(16, 0));
}

namespace {

// Who offers a command decides which photos it must refuse; isOffered() holds the rule. ForMarks
// and ForExifTool are both offered for each kind, but only a mark may be left out of the files,
// see isStored in oneThingIsChanged().
enum Offer { ForMarks, ForEditors, ForExifTool, ForComments };

// One row of commands(): what to run on the path of a photo, what must be shown afterwards, and
// which values are free to change.
struct Command {
    const char *name;
    Offer offer;
    std::function<Written(const QString &path)> run;
    const char *shown; // "property=value", or a part of it for lists
    // Alternatives of a regular expression that differences() ties to the start of a key. A
    // closing $ is needed after a number: "iptc:5" without it would let "iptc:55" pass as well.
    // "nothing" is the start of no key and so allows no change.
    const char *mayMove;
};

} // namespace

// What the program shows, or what one file says.
static Values valuesOf(const ZOV_METADATA_BLOCK *blocks)
{
    const XmpMetadata xmp(blocks);
    // The colour is worked out from several properties together, so it gets a key of its own: it
    // can change where each property looks right, and the other way round.
    Values values{ { "colour", QString::number(colorLabelOf(xmp, options())) } };
    for (const auto &property : xmp.properties())
        values[property.first] = property.second;
    IptcRecord record;
    readIptcRecord(blocks, &record, IptcUtf8);
    // A dataset without values gets no key. Several values are joined, so the keywords Tirol and
    // Own become "iptc:25" = "Tirol;Own", and a change in their order counts as a difference too.
    for (int dataset = 1; dataset < IptcDatasetCount; ++dataset) {
        if (const QByteArrayList texts = iptcValues(&record, dataset); !texts.isEmpty())
            values[QString("iptc:%1").arg(dataset)] = QString::fromUtf8(texts.join(';'));
    }
    return values;
}

// Lists each key whose value changed, with its old and new value, except those that may move. An
// empty mayMove gives "^()", which matches each key, so nothing is reported then.
static QStringList differences(const Values &before, const Values &after, const QString &mayMove)
{
    const QRegularExpression allowed("^(" + mayMove + ")");
    QStringList keys;
    // Keys of both sides, or values that appeared or vanished would be missed. The set has no
    // fixed order, so callers should only test whether the list is empty.
    for (const QString &key :
        QSet<QString>(before.keyBegin(), before.keyEnd()) + QSet<QString>(after.keyBegin(), after.keyEnd())) {
        // A missing key yields an empty string, so a value that is absent and one that is empty
        // count as the same.
        if (before.value(key) != after.value(key) && !allowed.match(key).hasMatch())
            keys.append(key + ": " + before.value(key) + " > " + after.value(key));
    }
    return keys;
}

// Writes one field with a DescriptionFile of its own, so nothing is carried over from one call to
// the next. The list of files that took no IPTC data is dropped here;
// filesWithoutRoomForIptcAreNamed() tests it.
static Written transfer(const QString &path, const char *field, const QString &source)
{
    DescriptionFile descriptions;
    QStringList withoutIptc;
    return transferFile(path, { { findTransferField(field), source } }, descriptions, &withoutIptc);
}

// Starts with what the photo holds already, as an editor does, and replaces one dataset. The
// untouched fields are written back with it, and must come out as they were.
static IptcFields iptcFields(const QString &path, int dataset, const QString &value)
{
    IptcFields fields;
    IptcRecord record;
    readIptcByMode(readIptcSource(path, IptcAndXmp).blocks, IptcAndXmp, &record);
    fields.fromRecord(&record, true);
    fields.setText(dataset, value);
    return fields;
}

// Adds a second face, so the test also sees whether the first one and the rest of the packet
// survive. 32 by 16 is the size of the pictures the tests make.
static Written nameFace(const QString &path)
{
    const FaceChange added{ {}, { 0, { 0.1, 0.1, 0.1, 0.1 }, "Cid" } };
    return writeRegions(
        path,
        [&](XmpMetadata &xmp) {
            xmp.changeFaces({ added }, { 32, 16 });
        },
        options());
}

// A keyword may move in three places at once: the flat list, the paths and the IPTC dataset.
static const char keywords[] = "dc:subject|lr:hierarchicalSubject|iptc:25$";

// Built at the first call and kept. The commands don't build on each other, because the test makes
// a new photo for each.
static const QVector<Command> &commands()
{
    static const QVector<Command> list = {
        { "rating", ForMarks,
            [](auto &path) {
                // Neither 2, the rating of allTexts(), nor 1, that of newEdits(), so the change
                // can be seen with each sidecar.
                return writeMarks(path, { { "xmp.Rating", 4 } }, options());
            },
            "xmp:Rating=4", "xmp:Rating|MicrosoftPhoto:Rating" },
        { "label", ForMarks,
            [](auto &path) {
                return writeMarks(path, { { colorLabelKey, 1 } }, options());
            },
            "colour=1", "colour|xmp:Label|darktable:colorlabels" },
        { "category", ForMarks,
            [](auto &path) {
                // The category is a path. Its last part, "Dog", must appear among the flat
                // keywords.
                return writeCategories(path, { { addedKeywordsKey, "Pets|Dog" } }, options());
            },
            "dc:subject=Dog", keywords },
        { "Edit IPTC", ForEditors,
            [](auto &path) { return writeIptcFields(path, iptcFields(path, IptcKeywords, "Tirol;Sea"), {}); },
            "dc:subject=Sea", keywords },
        { "IPTC template", ForEditors,
            [](auto &path) {
                // A template has one filled field and leaves the others empty; unlike iptcFields()
                // it takes nothing from the photo. The empty ones must not clear what the photo
                // has.
                IptcFields fields;
                fields.setText(105, "News");
                return writeIptcFields(path, fields, { IptcAndXmp, 1, 3 });
            },
            "photoshop:Headline=News", "photoshop:Headline|iptc:105$" },
        { "Edit XMP", ForExifTool,
            [](auto &path) {
                return writeXmpValues(path, { { "dc.title", "New" } }, XmpAlsoIptc);
            },
            "dc:title=New", "dc:title|iptc:5$" },
        { "Edit XMP, cleared", ForExifTool,
            [](auto &path) {
                // An empty text removes the property. The "shown" below has nothing after its "=",
                // so the test then wants no value under that name.
                return writeXmpValues(path, { { "photoshop.City", "" } }, XmpAlsoIptc);
            },
            "photoshop:City=", "photoshop:City|iptc:90$" },
        { "Face Tag", ForExifTool, nameFace, "mwg-rs:Name=Cid", "mwg-rs:Regions" },
        { "Transfer", ForExifTool, [](auto &path) { return transfer(path, "XMP:Headline", "{Filename} here"); },
            "photoshop:Headline=here", "photoshop:Headline" },
        { "Transfer of IPTC", ForExifTool,
            [](auto &path) {
                // Copies the photo's IPTC values into the XMP properties that say the same
                // already. Keywords and creators are lists of two, and have to come back as two
                // entries each for nothing to differ.
                transfer(path, "XMP:subject", "{IPTC:Keywords}");
                transfer(path, "XMP:creator", "{IPTC:Byline}");
                return transfer(path, "XMP:City", "{IPTC:City}");
            },
            "photoshop:City=Oslo", "nothing" },
        { "GPS", ForExifTool,
            [](auto &path) {
                // 31.5 degrees are 31 degrees and 30 minutes, shown as "31,30"; the minus makes it
                // a southern latitude, where allTexts() has a northern one.
                return writePosition(path, { -31.5, 35.25, {} });
            },
            "exif:GPSLatitude=31,30", "exif:GPS" },
        { "time stamp", ForExifTool,
            [](auto &path) {
                // Only the time the photo was taken is set.
                NewFileDates dates;
                dates.taken = QDateTime(QDate(2026, 5, 6), QTime(7, 8, 9));
                return writeDates(path, dates, false, false);
            },
            "exif:DateTimeOriginal=2026", "exif:DateTimeOriginal|photoshop:DateCreated" },
        { "comment", ForComments,
            [](auto &path) {
                DescriptionFile descriptions;
                return writeDescription(path, {}, "Seen", 0, descriptions, true);
            },
            "dc:description=Seen", "dc:description|exif:UserComment|iptc:120$" },
        { "import", ForExifTool,
            [](auto &path) {
                IptcFields fields;
                fields.setText(105, "News");
                return writeImportTemplate(path, fields);
            },
            "photoshop:Headline=News", "photoshop:Headline|iptc:105$" },
        { "catalog", ForMarks,
            [](auto &path) {
                // The rating goes into the catalog first and from there into the file, by way of a
                // selection in the opened folder.
                CDB::instance()->setRating(path, 5, 10, {});
                ItemModel model;
                // Cuts the file name off: "/x/a.jpg" gives "/x" and the slash is added again.
                model.openFolder(path.section('/', 0, -2) + '/');
                QItemSelectionModel one(&model);
                // Selects this file alone, since a JPEG beside a raw file is in the same folder
                // and must not change.
                one.select(model.indexOfFilePath(path), QItemSelectionModel::Select);
                updateFilesFromCatalog(SelectionSource(&one));
                // The update returns no result that could be passed on, so this one is fixed;
                // whether it worked is seen from the rating shown.
                return Written::Marks;
            },
            "xmp:Rating=5", "xmp:Rating|MicrosoftPhoto:Rating" },
    };
    return list;
}

// One prepared file of each kind is made once in "originals" and only read after that. The tests
// copy from there into the folder of the base class, so what one command does to a photo can't
// reach the next.
class PhotoTextsTest : public ModelTestBase {
    Q_OBJECT

    QTemporaryDir originals;
    // A pointer, so that the fixture is built in initTestCase() after reset() and is gone again in
    // cleanupTestCase(), not only with the test object.
    std::unique_ptr<CatalogFixture> catalog;

    // Whether the command has to succeed for this photo. Where it says no, the test demands that
    // the command fails and changes nothing.
    static bool isOffered(const Command &command, const QString &kind, bool withSidecars)
    {
        const bool isPlain = kind == "jpg" || kind == "png";
        switch (command.offer) {
        case ForComments:
            return isPlain;
        case ForEditors:
            // HEIC is refused unless sidecars may be written.
            return kind != "heic" || withSidecars;
        default:
            return true;
        }
    }

    // Adds a row for each mix of setting, kind and neighbouring files. JPEG, PNG and HEIC get
    // three rows per setting, the raw kinds five.
    static void addPhotos(const QByteArrayList &kinds, const QVector<bool> &sidecarSettings)
    {
        QTest::addColumn<QString>("kind");
        QTest::addColumn<QString>("beside");
        QTest::addColumn<bool>("withSidecars");
        for (const bool withSidecars : sidecarSettings) {
            for (const QByteArray &kind : kinds) {
                for (const char *beside : { "", "a.xmp", "new edits", "a.jpg", "a.jpg a.xmp" }) {
                    // Only a raw file can have a JPEG of the same name as its companion here; for
                    // the kind "jpg" it would be the photo itself.
                    if (QByteArray(beside).contains("a.jpg") && kind != "dng" && kind != "cr3")
                        continue;
                    QTest::addRow("%s beside %s%s", kind.constData(), *beside ? beside : "nothing",
                        withSidecars ? ", sidecars on" : "")
                        << QString(kind) << beside << withSidecars;
                }
            }
        }
    }

    // That of the row.
    QString makePhoto()
    {
        // Works only in a test whose rows come from addPhotos(), as it reads the columns of the
        // current row.
        QFETCH(QString, kind);
        QFETCH(QString, beside);
        reset();
        options().exportKeywords = true;
        const QString photo = folder + "a." + kind;
        // Stops at the first step that fails. QFile::copy() doesn't replace a file, so the folder
        // has to be empty of the last photo. There are two ways to name a sidecar: "a.xmp" is
        // shared by the raw file and the JPEG, while the raw developer's "a.dng.xmp" belongs to
        // one file.
        const bool isMade = QFile::copy(originals.filePath("a." + kind), photo)
            && (!beside.contains("a.jpg") || QFile::copy(originals.filePath("a.jpg"), folder + "a.jpg"))
            && (!beside.contains("a.xmp") || testing::writeFile(folder + "a.xmp", allTexts("Side")))
            && (beside != "new edits" || testing::writeFile(photo + ".xmp", newEdits(photo.toUtf8())));
        // QVERIFY can't be used in a function that returns a value, so a failure is told by an
        // empty path.
        return isMade ? photo : QString();
    }

private slots:
    void initTestCase()
    {
        // Skipping here skips all tests of the class.
        if (!ExifTool::isInstalled())
            QSKIP("ExifTool is not installed");
        reset();
        catalog = std::make_unique<CatalogFixture>();
        const auto path = [this](const char *kind) { return originals.filePath(QString("a.") + kind); };
        QImage image(32, 16, QImage::Format_RGB32);
        image.fill(Qt::darkGreen);
        QVERIFY(image.save(path("jpg")) && image.save(path("png")));
        QVERIFY(QFile::copy(testing::dataPath("read/heic/photo.heic"), path("heic")));
        QVERIFY(QFile::copy(testing::dataPath("libzov/formats/mosaic.dng"), path("dng")));
        // Has to come after the JPEG is saved and before the loop below writes texts into it: the
        // preview is to carry no metadata of its own.
        QVERIFY(testing::writeFile(path("cr3"), canonRaw(testing::readFile(path("jpg")))));
        // ExifTool takes the XMP of the originals from this file, as one block.
        QVERIFY(testing::writeFile(originals.filePath("texts"), allTexts("Own")));
        for (const char *kind : { "jpg", "png", "heic", "dng", "cr3" }) {
            // A copy takes over the permissions of its source, which may be read-only. The photos
            // of the tests are copies of these files in turn and have to be writable.
            QFile::setPermissions(path(kind), QFile::ReadOwner | QFile::WriteOwner);
            // The IPTC values repeat those of the packet, so the two don't disagree at the start.
            // An argument given twice adds two entries to the list.
            ExifTool::runArgs(path(kind),
                { "-overwrite_original", "-XMP<=" + originals.filePath("texts"),
                    "-EXIF:DateTimeOriginal=2020:01:02 03:04:05", "-IPTC:CodedCharacterSet=UTF8",
                    "-IPTC:Keywords=Tirol", "-IPTC:Keywords=Own", "-IPTC:ObjectName=Own title", "-IPTC:City=Oslo",
                    "-IPTC:By-line=Own Ann", "-IPTC:By-line=Bob" });
            QVERIFY2(ExifTool::instance()->succeeded(), kind);
            // The property is in the packet alone, so this proves that the packet has arrived in
            // the file.
            QCOMPARE(valuesOf(readEmbeddedMetadata(path(kind)).blocks).value("own:Licence"), "free");
        }
    }

    void cleanupTestCase() { catalog.reset(); }

    // An IPTC field that finds no room must not stop the XMP field written with it, but the file
    // has to be reported.
    void filesWithoutRoomForIptcAreNamed()
    {
        reset();
        for (const char *kind : { "jpg", "heic", "cr3" }) {
            const QString photo = folder + "a." + kind;
            QVERIFY(QFile::copy(originals.filePath(QString("a.") + kind), photo));
            DescriptionFile descriptions;
            QStringList withoutIptc;
            const TransferEntry caption{ findTransferField("IPTC:Caption"), "Sea" },
                title{ findTransferField("XMP:title"), "Sea" };
            QCOMPARE(transferFile(photo, { caption, title }, descriptions, &withoutIptc), Written::Metadata);
            // qstrcmp() is 0 for equal names, so the list must be empty for the JPEG and hold the
            // photo for HEIC and CR3.
            QCOMPARE(withoutIptc, qstrcmp(kind, "jpg") ? QStringList(photo) : QStringList());
            QCOMPARE(XmpMetadata(readMetadata(photo).blocks).value("dc.title"), "Sea");
            // With no other field to write, nothing is left that could succeed.
            if (qstrcmp(kind, "jpg"))
                QCOMPARE(transferFile(photo, { caption }, descriptions, &withoutIptc), Written::Failed);
        }
    }

    // One segment of the file must do. Raw developers write attributes, which take half the room of elements.
    void manyEditsOfARawDeveloperLeaveRoom()
    {
        reset();
        makePicture("a.jpg", 32, 16);
        const QString photo = folder + "a.jpg";
        QByteArray edits = "<rdf:Description xmlns:crs='http://ns.adobe.com/camera-raw-settings/1.0/'";
        // Grows the attributes to 62000 bytes. Each has its own name, so the comparison at the end
        // notices the loss of a single one.
        for (int i = 0; edits.size() < 62000; ++i)
            edits += " crs:Setting" + QByteArray::number(i) + "='" + QByteArray::number(i % 100) + '\'';
        // The attributes go in right behind the element's name, before those that packetOf()
        // wrote.
        const QByteArray packet = packetOf({}).replace("<rdf:Description", edits);
        // A JPEG segment has room for 65502 bytes of XMP. Filling up with spaces to 65500 leaves
        // no way to grow except into those spaces.
        QCOMPARE(writeXmpToFile(photo, packet.leftJustified(65500)), 0);
        const Values before = valuesOf(readEmbeddedMetadata(photo).blocks);
        // The stars change each time, so each round really writes. Room that got lost with a write
        // would add up over the rounds.
        for (const int stars : { 4, 3, 4, 3 }) {
            QCOMPARE(writeMarks(photo, { { "xmp.Rating", stars } }, options()), Written::Marks);
            QCOMPARE(XmpMetadata(photo).rating(), stars);
        }
        // A face needs far more text than a rating, and must still fit.
        QCOMPARE(nameFace(photo), Written::Metadata);
        const Values after = valuesOf(readEmbeddedMetadata(photo).blocks);
        QCOMPARE(differences(before, after, "xmp:Rating|MicrosoftPhoto:Rating|mwg-rs:Regions"), QStringList());
    }

    // Which read their own properties first.
    void otherProgramsSeeTheNewMarks()
    {
        reset();
        makePicture("a.jpg", 32, 16);
        const QString photo = folder + "a.jpg";
        // "Gone/Long" is a path whose keyword isn't in dc:subject, left from an earlier state. It
        // must not come back with the new keywords.
        const QByteArray tags = xmpArray("digiKam:TagsList", "Seq", { "Places/Tirol", "Places/Bretagne", "Gone/Long" })
            + "<digiKam:ColorLabel>4</digiKam:ColorLabel><ms:Rating>25</ms:Rating>"
            + xmpArray("ms:LastKeywordXMP", "Bag", { "Places/Bretagne" })
            + xmpArray("ms:LastKeywordIPTC", "Bag", { "Places/Bretagne" });
        QByteArray packet = packetOf(xmpArray("dc:subject", "Bag", { "Tirol", "Bretagne" })
            + xmpArray("lr:hierarchicalSubject", "Bag", { "Places|Bretagne" })
            + xmpArray("darktable:colorlabels", "Seq", { "1" }) + tags);
        // The prefixes used in the tags have to be declared. "ms" is read back below as
        // MicrosoftPhoto, since a namespace counts and not its prefix.
        packet.replace("<rdf:Description ",
            "<rdf:Description xmlns:digiKam='http://www.digikam.org/ns/1.0/' xmlns:ms='http://ns.microsoft.com/photo/1.0' ");
        QCOMPARE(writeXmpToFile(photo, packet), 0);
        // The darktable entry 1 is label 2. It goes before digiKam's 4, which would be label 3.
        QCOMPARE(colorLabelOf(XmpMetadata(photo), options()), 2); // yellow
        const QVariantMap marks{ { removedKeywordsKey, "Places|Bretagne" }, { addedKeywordsKey, "Pets" },
            { colorLabelKey, 4 }, { "xmp.Rating", 4 } };
        QCOMPARE(writeMarks(photo, marks, options()), Written::Marks);
        const XmpMetadata written(photo);
        QCOMPARE(written.values("dc.subject"), QStringList({ "Tirol", "Pets" }));
        // Tirol was a flat keyword only; its parent comes from digiKam's "Places/Tirol". Bretagne
        // was removed by its path and is gone from both lists.
        QCOMPARE(written.values("lr.hierarchicalSubject"), QStringList({ "Places|Tirol", "Pets" }));
        QCOMPARE(written.value("xmp.Label"), options().colorLabels[4].writeValue);
        QCOMPARE(written.value("digiKam.ColorLabel"), "5");
        // Microsoft counts in percent: four stars are 75, where the file had 25 for two.
        QCOMPARE(written.value("MicrosoftPhoto.Rating"), "75");
        // Looks through the raw packet, since a stale value might stand there in a form the parsed
        // properties don't show.
        for (const char *old : { "digiKam:TagsList", "colorlabels", "LastKeyword", ">25<" })
            QVERIFY2(!blockView(readEmbeddedMetadata(photo).blocks, ZOV_BLOCK_XMP).contains(old), old);
    }

    // Sets a colour where other programs have left theirs, and checks both which one counts before
    // and what is written after.
    void coloursOfOtherPrograms()
    {
        const QByteArray dots = "<darktable:xmp_version>5</darktable:xmp_version>";
        const auto list
            = [&](const QByteArrayList &numbers) { return dots + xmpArray("darktable:colorlabels", "Seq", numbers); };
        const auto number = [](const char *digikam) {
            return QByteArray("<d:ColorLabel xmlns:d='http://www.digikam.org/ns/1.0/'>") + digikam + "</d:ColorLabel>";
        };
        const QByteArray pick = "<d:PickLabel xmlns:d='http://www.digikam.org/ns/1.0/'>3</d:PickLabel>";
        const QByteArray green = "<xmp:Label>Green</xmp:Label>", orange = "<xmp:Label>Orange</xmp:Label>";
        // In the first row the sidecar has darktable's entry 3 and the label Green. The entry
        // counts there, so label 4 is shown; setting 1 must leave "Red", entry 0 and no digiKam
        // number. The same properties in the file itself show 3, as Green goes first there.
        const struct {
            bool inSidecar;
            QByteArray properties;
            // For 1 to 5 darktable's entry is one less than the label: 4 is written as 3. The
            // labels 6 to 9 have no entry, so its list must end up empty.
            int label, newLabel;
            const char *written; // the text, darktable's list, digiKam's number
        } cases[] = {
            { true, list({ "3" }) + green, 4, 1, "Red/0/" },
            { true, list({ "3" }) + green, 4, 3, "Green/2/" },
            { true, list({ "3" }) + green, 4, 0, "//0" },
            { true, list({ "0", "3" }), 1, 3, "/2/" },
            { true, list({ "3" }), 4, 6, "Orange//" },
            { true, list({ "3" }) + orange, 4, 5, "Purple/4/" },
            { true, list({}) + orange, 6, 5, "Purple/4/" },
            { true, dots + number("2"), 6, 4, "/3/5" },
            { true, list({ "3" }) + number("2"), 4, 2, "/1/3" },
            { true, green + number("4"), 3, 9, "White//9" },
            { false, list({ "3" }) + green, 3, 1, "Red//" },
            { false, number("7"), 7, 8, "Black//8" },
            { false, number("0"), 0, 6, "Orange//2" },
            { false, pick, 0, 6, "Orange//2" },
            { false, pick, 0, 1, "Red//" },
            { true, pick, 2, 9, "White//9" },
            { true, dots, 2, 9, "White//" },
            { false, green + number("4"), 3, 0, "//0" },
        };
        for (const auto &c : cases) {
            for (const bool withSidecars : { false, true }) {
                reset();
                makePicture("a.jpg", 32, 16);
                const QString photo = folder + "a.jpg", sidecar = photo + ".xmp";
                // The sidecar hides the file's own colour.
                QCOMPARE(
                    writeXmpToFile(photo, packetOf(c.inSidecar ? "<xmp:Label>Yellow</xmp:Label>" : c.properties)), 0);
                QVERIFY(!c.inSidecar || testing::writeFile(sidecar, packetOf(c.properties)));
                // Rows with the colour in the file run with the setting off both times, since the
                // result is looked up in the photo and not in a sidecar.
                options().updateSidecar = withSidecars && c.inSidecar;
                // An empty text now stands for orange too. The rows that expect 0, such as
                // digiKam's number 0, check that a photo without a label isn't taken for orange.
                options().colorLabels[6].readValues.append(QString()); // "Orange, 6," in the settings
                // Reads the files anew at each call, so it can serve before and after the write.
                const auto shown = [&] { return colorLabelOf(XmpMetadata(readMetadata(photo).blocks), options()); };
                const QByteArray where = c.properties + " > " + QByteArray::number(c.newLabel);
                QVERIFY2(shown() == c.label, where);
                QCOMPARE(writeMarks(photo, { { colorLabelKey, c.newLabel } }, options()), Written::Marks);
                QVERIFY2(shown() == c.newLabel, where);
                // Opens the one file that should have been written, where shown() goes by the
                // photo and its sidecar together.
                const XmpMetadata xmp(c.inSidecar ? sidecar : photo);
                const QString written = xmp.value("xmp.Label") + '/' + xmp.value("dt.colorlabels") + '/'
                    + xmp.value("digiKam.ColorLabel");
                QVERIFY2(written == c.written, where + ": " + written.toUtf8());
            }
        }
    }

    // Raw developers and digiKam show nothing else.
    void sidecarGetsWhatItLacks()
    {
        // A sidecar without rating, colour or title, so each of them is new to it.
        const QByteArray edits = packetOf("<darktable:xmp_version>5</darktable:xmp_version>");
        reset();
        makePicture("a.jpg", 32, 16);
        QString photo = folder + "a.jpg";
        QVERIFY(testing::writeFile(photo + ".xmp", edits));
        QCOMPARE(writeMarks(photo, { { "xmp.Rating", 4 }, { colorLabelKey, 1 } }, options()), Written::Marks);
        const QVariantMap texts{ { "dc.title", "New" }, { "xmp.ModifyDate", "2020-01-02T03:04:05" } };
        QCOMPARE(writeXmpValues(photo, texts, XmpAlsoIptc), Written::Metadata);
        const auto move = [](ZOV_METADATA_BLOCK **blocks) {
            return applyXmpFields(blocks, { { "exif.GPSLatitude", "48,30.0N" } }, 0, options());
        };
        QVERIFY(changeMetadata(photo, move, options(), WriteRepeated));
        const XmpMetadata beside(photo + ".xmp"), own(photo);
        // Rating "4", darktable's entry "0" for label 1, and the title "New", joined. The sidecar
        // gets them although the test doesn't turn updateSidecar on.
        QCOMPARE(beside.value("xmp.Rating") + beside.value("dt.colorlabels") + beside.value("dc.title"), "40New");
        // Position and date of change are not copied into the sidecar.
        QCOMPARE(beside.value("exif.GPSLatitude") + beside.value("xmp.ModifyDate"), "");
        QCOMPARE(own.value("xmp.Rating") + own.value("xmp.Label") + own.value("dc.title"), "4RedNew");

        // That of the raw file isn't split for a first star.
        reset();
        makePicture("a.jpg", 32, 16);
        photo = folder + "a.jpg";
        QVERIFY(QFile::copy(originals.filePath("a.dng"), folder + "a.dng"));
        // "a.xmp" stands beside both a.jpg and a.dng. Writing to either must go into the file
        // itself, make no "a.jpg.xmp", and leave this one the same to the byte.
        QVERIFY(testing::writeFile(folder + "a.xmp", edits));
        QCOMPARE(writeMarks(photo, { { "xmp.Rating", 4 } }, options()), Written::Marks);
        QCOMPARE(writeXmpValues(folder + "a.dng", { { "photoshop.Headline", "New" } }, 0), Written::Metadata);
        QVERIFY(!QFile::exists(photo + ".xmp"));
        QCOMPARE(testing::readFile(folder + "a.xmp"), edits);
    }

    // The sidecar has Tirol and Side, the file only Own. Adding a keyword must not bring the
    // sidecar's into the file.
    void otherKeywordsOfTheSidecarStayThere()
    {
        reset();
        makePicture("a.jpg", 32, 16);
        QCOMPARE(writeXmpToFile(folder + "a.jpg", packetOf(xmpArray("dc:subject", "Bag", { "Own" }))), 0);
        QVERIFY(testing::writeFile(folder + "a.xmp", allTexts("Side")));
        options().exportKeywords = true;
        QCOMPARE(writeCategories(folder + "a.jpg", { { addedKeywordsKey, "Sea" } }, options()), Written::Marks);
        // Reads the file alone; with the sidecar its keywords would be mixed in.
        const XmpMetadata written(readEmbeddedMetadata(folder + "a.jpg").blocks);
        QCOMPARE(written.values("dc.subject"), QStringList({ "Own", "Sea" }));
        // Programs that read the paths alone see both.
        QCOMPARE(written.values("lr.hierarchicalSubject"), QStringList({ "Sea", "Own" }));
    }

    void batchStepChangesOneThing_data() { addPhotos({ "jpg", "png", "heic", "dng" }, { false }); }

    // Into the file itself, and into another one beside it, for which the sidecar of that name spoke so far.
    void batchStepChangesOneThing()
    {
        QFETCH(QString, kind);
        // The settings hold pointers to its actions, so it has to outlive the threads below.
        const ActionRegistry registry;
        // The first step names no action and is a plain conversion, in which nothing may move. The
        // last one drops the metadata, so its empty mayMove allows each change and only the new
        // title is asked for.
        const struct {
            const char *step, *settings, *shown, *mayMove;
            bool keepMeta = true;
        } steps[] = {
            // Where XMP alone is changed, the file's own IPTC data are no longer hidden by the sidecar's.
            { "", "", "Ann", "nothing" },
            { "IPTC-IIM/XMP", "mode=0 id_105=News", "News", "photoshop:Headline|iptc:105$" }, // HEIC has it in XMP
            { "IPTC-IIM/XMP", "mode=1 id_105=News", "News", "photoshop:Headline|iptc:105$" },
            { "IPTC-IIM/XMP", "mode=1 id_25=Sea", "Sea", keywords },
            { "IPTC-IIM/XMP", "mode=2 id_120=News", "News", "dc:description|iptc:120$" },
            { "IPTC-IIM/XMP", "mode=3 id_90=Rome", "Rome", "photoshop:City|iptc:" },
            { "XMP", "dc_title=News", "News", "dc:title|iptc:5$" },
            { "XMP", "dc_title=News", "News", "", false },
        };
        for (const char *format : { "", "tiff" }) {
            for (const auto &step : steps) {
                const QString photo = makePhoto();
                ConvertSettings settings;
                settings.inputs = QStringList(photo);
                settings.format = zovGetFormatIndexByName(format);
                settings.keepMeta = step.keepMeta;
                for (ProcessBase *process : registry.actions()) {
                    if (!qstrcmp(process->name(), step.step))
                        settings.actions.append({ process, testing::settingsOf(process, step.settings) });
                }
                // Read before the thread starts, because with the empty format the photo itself is
                // overwritten.
                const Values shown = valuesOf(readMetadata(photo).blocks);
                ConvertThread thread(settings, 1);
                QString result;
                // With "this" as context the function runs in the test's own thread, so "result"
                // needs no lock.
                connect(&thread, &ConvertThread::saved, this,
                    [&](int, const QString &path, const ConvertThread::MapInfo &, const ConvertOutcome &outcome) {
                        result = outcome.hasFile() ? path : QString();
                    });
                // Made before the start, or a thread that ends quickly could finish unseen.
                QSignalSpy end(&thread, &QThread::finished);
                thread.start();
                QVERIFY(end.wait());
                // Signals from the other thread wait in the queue, and "saved" may still be there.
                // It has to arrive before "result" is read, and before the variable goes out of
                // scope.
                QCoreApplication::processEvents();
                QVERIFY(!result.isEmpty());
                const Values now = valuesOf(readMetadata(result).blocks);
                // HEIC has no room for IPTC data, TIFF has.
                const QString newBlock = kind == "heic" ? "|iptc:" : "";
                const QStringList moved = differences(shown, now, step.mayMove + newBlock);
                const QByteArray where = QByteArray(format) + ' ' + step.settings + ' ';
                QVERIFY2(moved.isEmpty(), where + moved.join(", ").toUtf8());
                QVERIFY2(QStringList(now.values()).join(';').contains(step.shown), where);
                // Where a new file was made, the source has to show just what it did.
                if (result != photo)
                    QCOMPARE(valuesOf(readMetadata(photo).blocks), shown);
            }
        }
    }

    void oneThingIsChanged_data() { addPhotos({ "jpg", "png", "heic", "dng", "cr3" }, { false, true }); }
    // Runs each command on a new photo and checks it from four sides: its result, what the photo
    // shows, what stands in the file itself, and what the JPEG beside it shows.
    void oneThingIsChanged()
    {
        QFETCH(QString, kind);
        QFETCH(QString, beside);
        QFETCH(bool, withSidecars);
        for (const Command &command : commands()) {
            const QString photo = makePhoto(), jpeg = folder + "a.jpg";
            QVERIFY(!photo.isEmpty());
            // Comes after makePhoto(), which calls reset(), and before the command that reads it.
            options().updateSidecar = withSidecars;
            const bool hasJpeg = beside.contains("a.jpg"),
                       hasSidecar = beside.contains("a.xmp") || beside == "new edits";
            // Both views are needed: a sidecar can cover damage in the file, and a wrong sidecar
            // doesn't show in the file's own values.
            const Values shown = valuesOf(readMetadata(photo).blocks),
                         own = valuesOf(readEmbeddedMetadata(photo).blocks);
            const Values other = hasJpeg ? valuesOf(readMetadata(jpeg).blocks) : Values();
            const Written result = command.run(photo);
            const Values now = valuesOf(readMetadata(photo).blocks);
            const QByteArray where = command.name;
            const bool isOffered = PhotoTextsTest::isOffered(command, kind, withSidecars);
            if (isOffered)
                QVERIFY2(result != Written::Failed, where);
            else
                QVERIFY2(result == Written::Failed, where);
            // A refused command has to leave each value as it was.
            const QString mayMove = isOffered ? command.mayMove : "nothing";
            QVERIFY2(differences(shown, now, mayMove).isEmpty(),
                where + ": " + differences(shown, now, mayMove).join(", ").toUtf8());
            const QStringList moved = differences(own, valuesOf(readEmbeddedMetadata(photo).blocks), mayMove);
            QVERIFY2(moved.isEmpty(), where + " in the file: " + moved.join(", ").toUtf8());
            // Raw file and JPEG may share "a.xmp", so a change meant for one could show up in the
            // other.
            if (hasJpeg) {
                const QStringList others = differences(other, valuesOf(readMetadata(jpeg).blocks), "nothing");
                QVERIFY2(others.isEmpty(), where + " in the JPEG: " + others.join(", ").toUtf8());
            }
            // The catalog alone knows the marks of a file that can't take them.
            const bool isStored
                = command.offer != ForMarks || kind == "jpg" || kind == "png" || withSidecars || hasSidecar;
            if (!isOffered || !isStored)
                continue;
            // Cuts at the first "=". "photoshop:City=" gives an empty value, and then no such
            // property may be left.
            const QString name = QString(command.shown).section('=', 0, 0),
                          value = QString(command.shown).section('=', 1);
            QStringList found;
            for (auto entry = now.begin(); entry != now.end(); ++entry) {
                // Part of a key is enough, because the name of a face stands deeper, under a key
                // that begins with mwg-rs:Regions.
                if (entry.key().contains(name))
                    found.append(*entry);
            }
            QVERIFY2(value.isEmpty() ? found.isEmpty() : found.join(';').contains(value),
                where + " shows " + found.join(';').toUtf8());
        }
    }
};

TEST_CLASS(PhotoTextsTest)
#include "phototexts_test.moc"
