// When and where films say that they were taken.
#include "core/filetypemanager.h"
#include "image/zovfrontend.h"
#include "libzov/core/films.h"
#include "metadata/exif/exiftext.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"

#include <QDir>
#include <QSettings>
#include <QtEndian>

using namespace testing;

// The high byte comes first whatever the machine does, so 8 becomes 00 00 00 08.
static QByteArray number(quint32 value)
{
    QByteArray bytes(4, 0);
    qToBigEndian(value, bytes.data());
    return bytes;
}

// The size in front counts itself and the type, 8 bytes together, so a type with 4 bytes of
// content says 12. The type must have four bytes, or the content moves.
static QByteArray box(const QByteArray &type, const QByteArray &content)
{
    return number(8 + content.size()) + type + content;
}

using Texts = QVector<QPair<QByteArray, QByteArray>>;

static QByteArray listOf(const Texts &texts)
{
    QByteArray keys = number(0) + number(texts.size()), values;
    for (int i = 0; i < texts.size(); ++i) {
        keys += box("mdta", texts[i].first);
        // Texts find their keys by number: the type of each entry is the position of its key,
        // counted from 1, so the third has the type 00 00 00 03. In the data box, 1 stands for
        // plain text and 0 for no particular locale.
        values += box(number(i + 1), box("data", number(1) + number(0) + texts[i].second));
    }
    return box("hdlr", QByteArray(25, 0)) + box("keys", keys) + box("ilst", values);
}

// The boxes in front take 12 and 16 bytes. A reader has to step over them by their sizes to find
// moov at offset 28.
static QByteArray film(const QByteArray &movie)
{
    return box("ftyp", "qt  ") + box("mdat", "pictures") + box("moov", movie);
}

class FilmOriginTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // POSIX counts westward, so JST-9 is nine hours ahead of UTC. The times expected below
        // depend on it: noon in UTC is 21:00 here.
        qputenv("TZ", "JST-9");
        tzset();
        startImageLibrary();
        QSettings none(QDir::homePath() + "/none.ini", QSettings::IniFormat);
        FileTypeManager::instance()->readCategories(none);
    }

    void dateAndPlace_data()
    {
        QTest::addColumn<QByteArray>("movie");
        QTest::addColumn<QString>("taken");
        QTest::addColumn<QString>("place");
        constexpr quint32 noon = 3797409600; // of 1 May 2024, counted from 1904
        const QByteArray header = box("mvhd", number(0) + number(noon) + number(noon) + QByteArray(88, 0));
        const Texts phone{ { "com.apple.quicktime.make", "Phone" },
            { "com.apple.quicktime.location.ISO6709", "+48.8583-002.2945+035.12/" },
            { "com.apple.quicktime.creationdate", "2023-12-31T23:59:58-0500" } };
        const Texts inGreenwich{ { "com.apple.quicktime.creationdate", "2024-05-01T12:00:00Z" } };
        const QByteArray note = box("\xA9xyz", QByteArray("\0\x12\x15\xC7", 4) + "-33.8568+151.215/");
        const QString atNoon = "2024-05-01 12:00:00", inJapan = "2024-05-01 21:00:00";

        // The phone's own local time wins over the header, and its offset of five hours does not
        // shift it.
        QTest::newRow("a phone's own words") << header + box("meta", listOf(phone)) << "2023-12-31 23:59:58"
                                             << "48.8583 -2.2945 35.12";
        QTest::newRow("with a version") << box("meta", number(0) + listOf(inGreenwich)) + header << inJapan << "";
        // The header is the same as for the camera below. Here it is read as UTC and becomes
        // 21:00, there as local time, and stays at 12:00.
        QTest::newRow("a phone's header")
            << header + box("meta", listOf({ { "com.android.version", "14" } })) + box("udta", note) << inJapan
            << "-33.8568 151.215 0";
        QTest::newRow("a camera's clock") << header + box("trak", QByteArray(5000, 'x')) << atNoon << "";
        // 1 << 24 sets the first byte, the version, to 1. Times then have 64 bits, given as a high
        // half of zero and a low half.
        QTest::newRow("counted in 64 bits") << box("mvhd", number(1 << 24) + number(0) + number(noon)) << atNoon << "";
        QTest::newRow("a clock never set") << box("mvhd", QByteArray(100, 0)) << ""
                                           << "";
        // Four digits before the point are degrees and minutes, here 0 degrees and 12.22 minutes.
        // No place at all is expected, rather than 12.22 degrees.
        const Texts minutes{ { "com.apple.quicktime.location.ISO6709", "+0012.22-07500.25/" } };
        QTest::newRow("minutes") << box("meta", listOf(minutes)) << ""
                                 << "";
    }

    void dateAndPlace()
    {
        QFETCH(QByteArray, movie);
        const QTemporaryDir folder;
        const QString path = folder.filePath("a.mov");
        QVERIFY(writeFile(path, film(movie)));
        ZovFileInfo info;
        QVERIFY(ZOV::loadInfo(path, info, true));
        QCOMPARE(info.content, int(ZovFileInfo::Media));
        QTEST(exifDate(info.info.metadata, ZOV_EXIF_DATE_TAKEN).toString("yyyy-MM-dd HH:mm:ss"), "taken");
        double latitude, longitude, altitude;
        const bool hasPlace = zovExifGetGpsPosition(info.info.metadata, &latitude, &longitude, &altitude);
        QTEST(hasPlace ? QString("%1 %2 %3").arg(latitude).arg(longitude).arg(altitude) : QString(), "place");

        // Cut short, and with each byte as large as it can be
        const QByteArray whole = film(movie);
        // The limit of 700 keeps the row with 5000 bytes of track from writing thousands of files.
        // Damage is no error to this reader: it must return ZOV_OK for each of them.
        for (int length = 1; length < qMin(whole.size(), 700); ++length) {
            QByteArray damaged = whole;
            damaged[length] = char(0xFF);
            for (const QByteArray &bytes : { whole.left(length), damaged }) {
                QVERIFY(writeFile(path, bytes));
                ZOV_METADATA_BLOCK *blocks = nullptr;
                QCOMPARE(zovReadFilmOrigin(QFile::encodeName(path).constData(), &blocks), int(ZOV_OK));
                zovFreeMetadataBlocks(&blocks);
            }
        }
    }
};

TEST_CLASS(FilmOriginTest)
#include "filmorigin_test.moc"
