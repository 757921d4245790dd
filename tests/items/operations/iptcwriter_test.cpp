#include "items/operations/iptcwriter.h"
#include "items/templates/templatedata.h"
#include "metadata/iptc/iptcfields.h"
#include "metadata/iptc/iptctemplate.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/metadata/xmp/packets.h"
#include "tests/support/testing.h"

#include <QTemporaryFile>

using testing::Blocks;
using testing::xmpArray;
using Texts = QMap<int, QString>;

constexpr int caption = 120, headline = 105;

static void storeIptc(Blocks &blocks, const Texts &texts)
{
    IptcRecord record;
    record.utf8 = 1;
    for (int dataset : texts.keys())
        setIptcRecordDataset(&record, dataset, texts[dataset], 0);
    storeIptcRecord(&blocks.head, &record, true, false);
}

static IptcFields shownFields(const Blocks &blocks, int mode)
{
    IptcFields fields;
    IptcRecord record;
    readIptcByMode(blocks.head, mode, &record);
    fields.fromRecord(&record, true);
    return fields;
}

static bool write(Blocks &blocks, IptcFields fields, const Texts &changes, int mode, int flags = 0)
{
    for (int dataset : changes.keys())
        fields.setText(dataset, changes[dataset]);
    TemplateData context;
    context.path = "/photos/sea.jpg";
    context.metadata = blocks.head;
    IptcRecord record;
    composeIptcRecord(fields, context, mode, flags, &record, blocks.head);
    return writeIptcMetadata(&blocks.head, &record, mode, true);
}

static bool edit(Blocks &blocks, const Texts &changes, int mode)
{
    return write(blocks, shownFields(blocks, mode), changes, mode);
}

class IptcWriterTest : public QObject {
    Q_OBJECT

private slots:
    void untouchedXmpStaysInEveryMode()
    {
        for (int mode : { IptcOnly, IptcAndXmp, XmpOnly, XmpAndIptc }) {
            Blocks blocks("<dc:title><rdf:Alt><rdf:li xml:lang='x-default'>A (b (c)) {Directory}</rdf:li>"
                          "<rdf:li xml:lang='de'>Meer</rdf:li></rdf:Alt></dc:title>"
                          "<photoshop:DateCreated>2020-05-17T10:20:30.5+02:00</photoshop:DateCreated>"
                + xmpArray("dc:creator", "Seq", { "Ann", "Bob" })
                + xmpArray("dc:subject", "Bag", { "Places", "Paris", "loose" })
                + xmpArray("lr:hierarchicalSubject", "Bag", { "Places|Paris" }));
            QVariantMap expected = XmpMetadata(blocks.head).propertyMap();
            if (mode != IptcOnly)
                expected.insert("photoshop.Headline", "News");
            QVERIFY(edit(blocks, { { headline, "News" } }, mode));
            QCOMPARE(XmpMetadata(blocks.head).propertyMap(), expected);
            QCOMPARE(iptcDatasetText(blocks.head, headline), mode == XmpOnly ? "" : "News");
        }
    }

    void allAuthorsGoAlong()
    {
        const QByteArrayList authors{ "Ann", "Bob" };
        Blocks inXmp(xmpArray("dc:creator", "Seq", authors)), inIptc;
        IptcRecord record;
        record.utf8 = 1;
        setIptcValues(&record, IptcByline, authors);
        storeIptcRecord(&inIptc.head, &record, true, false);
        for (Blocks *blocks : { &inXmp, &inIptc }) {
            QVERIFY(edit(*blocks, { { headline, "News" } }, IptcAndXmp));
            IptcRecord written;
            readIptcRecord(blocks->head, &written, IptcUtf8);
            QCOMPARE(iptcValues(&written, IptcByline), authors);
            QCOMPARE(XmpMetadata(blocks->head).values("dc.creator"), QStringList({ "Ann", "Bob" }));
        }
        QCOMPARE(shownFields(inXmp, IptcAndXmp).text(IptcByline, "; "), "Ann; Bob");
        QVERIFY(edit(inXmp, { { IptcByline, "Cid; Bob" } }, IptcAndXmp));
        QCOMPARE(XmpMetadata(inXmp.head).values("dc.creator"), QStringList({ "Cid", "Bob" }));
    }

    void placeholdersTellWhatXmpHolds()
    {
        for (int mode : { IptcAndXmp, XmpOnly, XmpAndIptc }) {
            Blocks blocks(
                "<dc:description><rdf:Alt><rdf:li xml:lang='x-default'>Rome</rdf:li></rdf:Alt></dc:description>");
            QVERIFY(write(blocks, {}, { { caption, "Trip {IPTC:Caption}" } }, mode));
            QCOMPARE(XmpMetadata(blocks.head).value("dc.description"), "Trip Rome");
        }
    }

    void xmpModeKeepsWhatOnlyIptcHolds()
    {
        Blocks blocks("<photoshop:Headline>Old</photoshop:Headline>");
        storeIptc(blocks, { { headline, "Old" }, { 7, "Draft" }, { IptcContact, "a;b" }, { 62, "20200101" } });
        QVERIFY(edit(blocks, { { headline, "" }, { caption, "New" } }, XmpAndIptc));
        const Texts expected
            = { { headline, "" }, { caption, "New" }, { 7, "Draft" }, { IptcContact, "a;b" }, { 62, "20200101" } };
        for (int dataset : expected.keys())
            QCOMPARE(iptcDatasetText(blocks.head, dataset), expected[dataset]);
        QCOMPARE(XmpMetadata(blocks.head).value("photoshop.Headline"), "");

        for (const auto &[flag, keywords] : { std::pair{ IptcWriteOptions::AddToLists, "Boat;Road;Sea" },
                 std::pair{ IptcWriteOptions::AppendToLists, "Road;Sea;Boat" } }) {
            Blocks tagged("<photoshop:Headline>Old</photoshop:Headline>");
            storeIptc(tagged, { { IptcKeywords, "Road;Sea" } });
            QVERIFY(write(tagged, {}, { { IptcKeywords, "Boat" } }, XmpAndIptc, flag));
            QCOMPARE(iptcDatasetText(tagged.head, IptcKeywords), keywords);
            QCOMPARE(XmpMetadata(tagged.head).values("dc.subject").size(), 3);
        }
    }

    void onlyChangedKeywordsReachXmp()
    {
        Blocks blocks(xmpArray("dc:subject", "Bag", { "Paris", "Rome", "foreign" })
            + xmpArray("lr:hierarchicalSubject", "Bag", { "France|Paris", "Italy|Rome" }));
        storeIptc(blocks, { { IptcKeywords, "Paris;Rome" } });
        QVERIFY(edit(blocks, { { IptcKeywords, "Paris;People|Anna;{Filename}" } }, IptcAndXmp));
        const XmpMetadata xmp(blocks.head);
        QCOMPARE(xmp.value("dc.subject"), "Paris, foreign, Anna, sea");
        QCOMPARE(xmp.value("lr.hierarchicalSubject"), "France|Paris, People|Anna, sea, foreign");
    }

    // Photoshop's digest of the IPTC records tells whether XMP knows of their last change.
    void digestIsRightWhereXmpAgrees()
    {
        const QByteArray resource("Photoshop 3.0\0"
                                  "8BIM\x04\x25\0\0\0\0\0\x10"
                                  "0123456789abcdef",
            42);
        for (int mode : { IptcOnly, IptcAndXmp, XmpAndIptc }) {
            Blocks blocks("<photoshop:Headline>Old</photoshop:Headline>");
            zovAppendMetadataBlock(&blocks.head, ZOV_BLOCK_PHOTOSHOP, resource.constData(), resource.size());
            QVERIFY(edit(blocks, { { headline, "New" } }, mode));
            QCOMPARE(zovIptcDigestIsCurrent(blocks.head), mode != IptcOnly);
        }
    }

    // An outdated one makes readers take all texts from the IPTC data. What another program has changed in XMP alone
    // must not turn old for them.
    void digestTellsWhatIsNewerOnlyIfAllIs()
    {
        constexpr int credit = 110;
        const QByteArray title = "<photoshop:Headline>Old</photoshop:Headline>";
        const struct {
            QByteArray xmp;
            Texts iptc, change;
            bool isNewer;
        } cases[] = {
            { title, { { headline, "Old" } }, { { headline, "New" } }, true },
            { title, { { headline, "Old" } }, { { headline, "" } }, true },
            { title, { { headline, "Old" } }, { { credit, "me" } }, false }, // which XMP doesn't hide
            { title, { { headline, "Older" } }, { { credit, "me" } }, false },
            { title + "<photoshop:Credit>you</photoshop:Credit>", { { headline, "Older" } }, { { credit, "me" } },
                false },
            { title + "<photoshop:City>Rome</photoshop:City>", { { headline, "Old" }, { caption, "Sea" } },
                { { headline, "New" } }, true },
            { title + xmpArray("dc:subject", "Bag", { "Sea", "Boat" }),
                { { headline, "Old" }, { IptcKeywords, "Sea" } }, { { headline, "New" } }, false },
            { title + xmpArray("dc:subject", "Bag", { "Sea" })
                    + xmpArray("lr:hierarchicalSubject", "Bag", { "Places|Sea" }),
                { { headline, "Old" }, { IptcKeywords, "Boat;Sea" } }, { { headline, "New" } }, true },
        };
        for (const auto &c : cases) {
            for (const bool hasDigest : { false, true }) {
                Blocks blocks(c.xmp);
                storeIptc(blocks, c.iptc);
                if (hasDigest)
                    zovIptcNoteDigest(&blocks.head);
                QVERIFY(write(blocks, shownFields(blocks, IptcOnly), c.change, IptcOnly));
                QCOMPARE(zovIptcDigestIsOutdated(blocks.head), hasDigest || c.isNewer);
                QVERIFY(!zovIptcDigestIsCurrent(blocks.head));
            }
        }
    }

    void datesGoBothWays()
    {
        const struct {
            QString date, time, xmp;
        } cases[] = { { "20200517", "102030", "2020-05-17T10:20:30" },
            { "20200517", "102030-0330", "2020-05-17T10:20:30-03:30" }, { "20200500", "", "2020-05" },
            { "20200000", "", "2020" } };
        for (const auto &c : cases) {
            Blocks blocks;
            QVERIFY(edit(blocks, { { IptcDateCreated, c.date }, { IptcTimeCreated, c.time } }, XmpOnly));
            QCOMPARE(XmpMetadata(blocks.head).value("photoshop.DateCreated"), c.xmp);
            const IptcFields shown = shownFields(blocks, XmpOnly);
            QCOMPARE(shown.text(IptcDateCreated, {}) + shown.text(IptcTimeCreated, {}), c.date + c.time);
        }
    }

    void mergeFlags()
    {
        const struct {
            int flags;
            QString newKeywords, caption, headline, keywords;
        } cases[] = { { 0, "k2;k3", "new", "", "k2;k3" }, { 1, "k2;k3", "new", "", "k2;k3;k1" },
            { 2, "", "new", "old", "k1;k2" }, { 4, "", "old", "", "" } };
        for (const auto &c : cases) {
            Blocks blocks;
            storeIptc(blocks, { { caption, "old" }, { headline, "old" }, { IptcKeywords, "k1;k2" } });
            QVERIFY(write(blocks, {}, { { caption, "new" }, { IptcKeywords, c.newKeywords } }, IptcOnly, c.flags));
            QCOMPARE(iptcDatasetText(blocks.head, caption), c.caption);
            QCOMPARE(iptcDatasetText(blocks.head, headline), c.headline);
            QCOMPARE(iptcDatasetText(blocks.head, IptcKeywords), c.keywords);
        }
    }

    void clearingAllFieldsRemovesThem()
    {
        Blocks blocks("<photoshop:Headline>Old</photoshop:Headline><xmp:Rating>2</xmp:Rating>");
        storeIptc(blocks, { { headline, "Old" } });
        QVERIFY(write(blocks, {}, {}, IptcAndXmp));
        QVERIFY(!zovIptcHasBlock(blocks.head));
        QCOMPARE(XmpMetadata(blocks.head).allValues(), QStringList{ "2" });
    }

    void damagedPacketStopsTheWrite()
    {
        Blocks blocks("<dc:title>open");
        const QByteArray before = blocks.packet();
        QVERIFY(!edit(blocks, { { headline, "News" } }, IptcAndXmp));
        QCOMPARE(blocks.packet(), before);
        QVERIFY(!zovIptcHasBlock(blocks.head));
    }

    void oldCodePagesStayReadable()
    {
        for (int markedUtf8 : { 0, 1 }) {
            Blocks blocks;
            IptcRecord record;
            record.utf8 = markedUtf8;
            zovIptcSetDataset(&record, caption, "Z\xFCrich");
            zovIptcStoreBlock(&blocks.head, &record);
            QVERIFY(edit(blocks, { { headline, "Łódź" } }, IptcAndXmp));
            QCOMPARE(iptcDatasetText(blocks.head, caption), "Zürich");
            QCOMPARE(iptcDatasetText(blocks.head, headline), "Łódź");
        }
    }

    void templateFiles()
    {
        QTemporaryDir folder;
        const QString path = folder.filePath("beach.iptc");
        IptcFields saved, loaded;
        saved.setText(5, "Sun & <sea>");
        saved.setList(IptcKeywords, { "sea", "", "sand" });
        QVERIFY(saveIptcTemplate(saved, path));
        QVERIFY(!saveIptcTemplate(saved, folder.filePath("missing/beach.iptc")));
        for (int merged = 0; merged < 2; ++merged) {
            QVERIFY(loaded.loadTemplate(path));
            QCOMPARE(loaded.fields, saved.fields);
        }

        const QByteArray text = testing::readFile(path);
        for (const QByteArray &bad :
            { text.left(text.size() - 30), QByteArray(text).replace("e version=\"1.0", "e version=\"2.0") }) {
            testing::writeFile(path, bad);
            loaded.clear();
            QVERIFY(!loaded.loadTemplate(path));
            QVERIFY(loaded.fields.isEmpty());
        }

        testing::writeFile(
            path, "IPTC" + QByteArray::fromHex("05 01000000 e4  19 ffffffff 00000000 01000000 6b ffffff7f 78"));
        IptcRecord record;
        QVERIFY(readIptcTemplateV1(path, &record));
        QCOMPARE(iptcRecordText(&record, 5) + iptcRecordText(&record, IptcKeywords), "äk");
    }

    void datePlaceholders()
    {
        QTemporaryFile file;
        QVERIFY(file.open() && file.setFileTime({ QDate(2024, 3, 5), QTime(7, 8, 9) }, QFile::FileModificationTime));
        const std::pair<const char *, QString> cases[] = { { "{modified DATE}", "20240305070809" },
            { "{EXIF:Date Taken}", "" }, { "19990101", "19990101120000" } };
        for (const auto &[text, expected] : cases) {
            IptcRecord record;
            zovIptcSetDataset(&record, IptcDateCreated, text);
            zovIptcSetDataset(&record, IptcTimeCreated, "120000");
            expandDatePlaceholder(file.fileName(), nullptr, &record, IptcDateCreated, IptcTimeCreated);
            QCOMPARE(iptcRecordText(&record, IptcDateCreated) + iptcRecordText(&record, IptcTimeCreated), expected);
        }
    }
};

TEST_CLASS(IptcWriterTest)
#include "iptcwriter_test.moc"
