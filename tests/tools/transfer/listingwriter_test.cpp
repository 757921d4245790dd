#include "tests/image/testimages.h"

#include "tools/transfer/listingwriter.h"

#include <QXmlStreamReader>

using namespace testing;

class ListingWriterTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> folder;

    QString path(const QString &name) const { return folder->filePath(name); }

private slots:
    void initTestCase() { startImageLibrary(); }

    void init()
    {
        folder = std::make_unique<QTemporaryDir>();
        QVERIFY(quadrants(40, 20).save(path("a.png")) && writeFile(path("b \"quoted\".txt"), "text"));
        QVERIFY(QDir(folder->path()).mkdir("sub") && quadrants(10, 10).save(path("sub/c.png")));
        QVERIFY(writeFile(path(".hidden.txt"), "text"));
        // A link that leads back must not be followed for ever.
        QVERIFY(QFile::link(folder->path(), path("sub/up")));
    }

    void listsFolders_data()
    {
        QTest::addColumn<int>("format");
        QTest::addColumn<bool>("recursive");
        QTest::addColumn<bool>("imageOnly");
        QTest::addColumn<QString>("expected");
        const int text = ListingWriter::Text, csv = ListingWriter::Csv;
        QTest::newRow("text") << text << false << false
                              << "Filename With Ext\tWidth\t\na.png\t40\nb \"quoted\".txt\t\n";
        QTest::newRow("csv")
            << csv << true << false
            << "\"Filename With Ext\":\"Width\"\n\"a.png\":\"40\"\n\"b \"\"quoted\"\".txt\":\"\"\n\"c.png\":\"10\"\n";
        QTest::newRow("images") << csv << true << true
                                << "\"Filename With Ext\":\"Width\"\n\"a.png\":\"40\"\n\"c.png\":\"10\"\n";
    }

    void listsFolders()
    {
        QFETCH(int, format);
        QFETCH(bool, recursive);
        QFETCH(bool, imageOnly);
        QFETCH(QString, expected);
        ListingWriter writer;
        writer.format = format;
        writer.recursive = recursive;
        writer.imageOnly = imageOnly;
        const QByteArray listing = writer.listing({ folder->path() }, { "{Filename With Ext}", "{Width}" });
        QCOMPARE(QString::fromUtf8(listing), expected);
    }

    void appendedXmlStaysOneDocument()
    {
        ListingWriter writer;
        writer.format = ListingWriter::Xml;
        writer.append = true;
        const QString file = path("list.xml");
        const QStringList columns = { "{Filename With Ext}", "1st & {Size}" };
        QVERIFY(writer.write(file, {}, columns));
        QVERIFY(writer.write(file, { path("a.png"), path("b \"quoted\".txt") }, columns));
        QVERIFY(writer.write(file, { path("sub/c.png") }, columns));

        QXmlStreamReader reader(readFile(file));
        QStringList names;
        while (!reader.atEnd()) {
            if (reader.readNext() == QXmlStreamReader::StartElement
                && reader.name() == QLatin1String("Filename_With_Ext"))
                names.append(reader.readElementText());
        }
        QVERIFY2(!reader.hasError(), qPrintable(reader.errorString()));
        QCOMPARE(names, (QStringList{ "a.png", "b \"quoted\".txt", "c.png" }));
    }

    void elementNames()
    {
        QCOMPARE(listingElementName("{Directory}{Filename With Ext}"), QString("DirectoryFilename_With_Ext"));
        QCOMPARE(listingElementName("{EXIF:Date Taken [Y/m]}"), QString("EXIF_Date_Taken_Y_m"));
        QCOMPARE(listingElementName("2 <b>"), QString("_2__b_"));
        QCOMPARE(listingElementName("{}"), QString("_"));
    }

    void refusesWhatItCannotWrite()
    {
        ListingWriter writer;
        QVERIFY(!writer.write(path("missing/list.txt"), { path("a.png") }, { "{Size}" }));
        QVERIFY(writeFile(path("other.xml"), "<other/>"));
        writer.format = ListingWriter::Xml;
        writer.append = true;
        QVERIFY(!writer.write(path("other.xml"), { path("a.png") }, { "{Size}" }));
        QCOMPARE(readFile(path("other.xml")), QByteArray("<other/>"));
    }
};

TEST_CLASS(ListingWriterTest)
#include "listingwriter_test.moc"
