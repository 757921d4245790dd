// What the browser hands to other programs, and reads from their files.
#include "core/listfile.h"
#include "tests/support/testing.h"
#include "views/files/useraction.h"
#include "views/info/maplinks.h"

#include <QXmlStreamReader>

// The expected strings are exact, because other programs read this output. Where a result is a
// list, the order of its parts is checked too.
class HandOverTest : public QObject {
    Q_OBJECT

private slots:
    void mapLinks()
    {
        // An empty service gives GeoHack and "openstreet" OpenStreetMap. An address is a template
        // in which %1 is the latitude and %2 the longitude; its %20 must survive although it
        // starts like %2.
        const struct {
            const char *service, *address;
        } cases[] = {
            { "", "https://geohack.toolforge.org/geohack/geohack.php?language=en&params=-33.856800_N_151.215300_E_" },
            { "openstreet", "https://www.openstreetmap.org/?mlat=-33.856800&mlon=151.215300" },
            { "https://maps.example/a%20b?x=%2&y=%1", "https://maps.example/a%20b?x=151.215300&y=-33.856800" },
        };
        for (const auto &c : cases)
            QCOMPARE(mapLink(-33.8568, 151.2153, c.service).toEncoded(), c.address);
    }

    void kmlIsWellFormedAndSkipsPlacesWithoutPosition()
    {
        // The first name holds markup characters and a %2 that must stay text. The second place
        // has latitude 0.0000005, which counts as no position, so neither its name nor its
        // coordinates may appear.
        QXmlStreamReader xml(kmlDocument({ { "ä<b&%2.jpg", 48.5, -2.25, 10 }, { "none.jpg", 0.0000005, 9, 0 } }));
        QStringList texts;
        while (!xml.atEnd()) {
            if (xml.readNext() == QXmlStreamReader::StartElement
                && (xml.name() == "name" || xml.name() == "coordinates"))
                texts.append(xml.readElementText());
        }
        // atEnd() is also true after a parse error, so only this check tells a finished document
        // from a broken one.
        QVERIFY(!xml.hasError());
        QCOMPARE(texts, QStringList({ "Export from Vistoria", "ä<b&%2.jpg", "-2.250000,48.500000,10.000000" }));
    }

    void argumentsOfUserActions()
    {
        // Each file becomes one argument, whatever spaces or $( ) it holds. Without %file% the
        // files go in front, and a second %folder% stays as typed.
        const struct {
            const char *text, *arguments;
        } cases[] = {
            { "-o  %file% --quiet", "-o|/p/a b.jpg|/p/$(c).jpg|--quiet" },
            { "-x", "/p/a b.jpg|/p/$(c).jpg|-x" },
            { "%folder% %file% %folder%", "/p/|/p/a b.jpg|/p/$(c).jpg|%folder%" },
        };
        for (const auto &c : cases)
            QCOMPARE(userActionArguments({ "/p/a b.jpg", "/p/$(c).jpg" }, "/p/", c.text).join('|'), c.arguments);
    }

    void fileLists()
    {
        const QTemporaryDir folder;
        const QString list = folder.filePath("list.txt");
        QVERIFY(readListedPaths(list).isEmpty());
        // The list mixes a byte order mark, a quoted path with a number behind it, an empty line,
        // stray spaces and a "|" suffix; only the three paths may remain.
        QVERIFY(testing::writeFile(list, "\xEF\xBB\xBF\"/a/ü b.jpg\" 1234\r\n\n  /a/c.jpg \n/a/d.jpg|best one"));
        QCOMPARE(readListedPaths(list), QStringList({ "/a/ü b.jpg", "/a/c.jpg", "/a/d.jpg" }));
    }
};

TEST_CLASS(HandOverTest)
#include "handover_test.moc"
