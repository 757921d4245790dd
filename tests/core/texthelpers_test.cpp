#include "core/calendarfields.h"
#include "core/displaytext.h"
#include "core/filenames.h"
#include "core/myfileattribute.h"
#include "core/pathparts.h"
#include "core/textcodecs.h"
#include "core/typedpattern.h"
#include "tests/support/testing.h"

#include <QScopeGuard>
#include <QTextCodec>

class TextHelpersTest : public QObject {
    Q_OBJECT

private slots:
    void pathParts()
    {
        const struct {
            const char *path, *parts;
        } cases[] = {
            { "/photos/img.tar.gz", "/photos/|img.tar|gz" },
            { "/a.b/file", "/a.b/|file|" },
            { "/", "/||" },
            { ".profile", "||profile" },
            { "file.", "|file|" },
            { "", "||" },
            { "D:\\dir\\x.png", "D:/dir/|x|png" },
            { "\\\\server\\f.txt", "//server/|f|txt" },
            { "/p/a\\b.jpg", "/p/|a\\b|jpg" },
        };
        for (const auto &c : cases) {
            const PathParts parts(c.path);
            QCOMPARE(parts.folder + '|' + parts.baseName + '|' + parts.extension, c.parts);
        }
    }

    void typedPatterns()
    {
        const QStringList files{ "Foto (1).jpg", "foto 1.JPG", "Foto 1_02.png", "IMG+Haus.jpg", "a[b].jpg", "ab.jpg" };
        const std::pair<const char *, const char *> cases[] = {
            { "Foto (1)", "Foto (1).jpg" },
            { "img+haus", "IMG+Haus.jpg" },
            { "*.png", "Foto 1_02.png" },
            { "foto ?.jpg", "foto 1.JPG" },
            { "a[b].jpg", "a[b].jpg|ab.jpg" },
            { "a[b].j*", "a[b].jpg|ab.jpg" },
            { "a[", "a[b].jpg" },
            { "?b]*", "a[b].jpg" },
            { "^foto.*g$", "Foto (1).jpg|foto 1.JPG|Foto 1_02.png" },
            { "haus|ab", "IMG+Haus.jpg|ab.jpg" },
            { "{", "" },
        };
        for (const auto &[typed, found] : cases) {
            const TypedPattern pattern{ QString(typed) };
            QStringList names;
            for (const QString &file : files) {
                if (pattern.isIn(file))
                    names.append(file);
            }
            QCOMPARE(names.join('|'), QString(found));
        }
    }

    void displayTexts()
    {
        const struct {
            QString text;
            const char *expected;
        } cases[] = {
            { formatFileSize(1024), "1024 Bytes" },
            { formatFileSize(1025), "1.00 KiB" },
            { formatFileSize(1 << 30), "1024.00 MiB" },
            { formatFileSize(6LL << 30), "6.00 GiB" },
            { aspectRatioText(1920, 1080), "16:9" },
            { aspectRatioText(768, 1366), "1.78" },
            { aspectRatioText(0, 5), "0:1" },
            { aspectRatioText(0, 0), "" },
            { elidePath("/home/public/pictures/2020/holiday", 20), "/home/public/.../2020/holiday/" },
            { elidePath("/home/a-very-long-name", 10), "/home/a-very-long-name" },
            { plainToolTip("/a & b/<b>x"), "<p>/a &amp; b/&lt;b&gt;x</p>" },
            { plainToolTip("/a & b/x"), "/a & b/x" },
            { foldAccents("Ærø Ǽ Ѓд Straße Łódź"), "Aro AE Ѓд Strasse Lodz" },
            { foldAccents("Cafe\u0301 Vie\u0323\u0302t Việt N\u0303 q\u0323"), "Cafe Viet Viet N q" },
        };
        for (const auto &c : cases)
            QCOMPARE(c.text, c.expected);
    }

    void timesAreShortInEveryLanguage()
    {
        const struct {
            const char *language, *time;
        } cases[] = {
            { "en_US", "8:50:56 PM" },
            { "de_DE", "20:50:56" },
            { "fi_FI", "20.50.56" },
            { "bg_BG", "20:50:56 ч." },
            { "ja_JP", "20:50:56" },
            { "ko_KR", "20:50:56" },
            { "th_TH", "20:50:56" },
            { "fr_CA", "20:50:56" },
        };
        const auto resetLanguage = qScopeGuard([usual = QLocale()] { QLocale::setDefault(usual); });
        const QDateTime date({ 2026, 12, 28 }, { 20, 50, 56 });
        for (const auto &c : cases) {
            QLocale::setDefault(QLocale(c.language));
            QCOMPARE(dateTimeText(date, "|").section('|', 1), c.time);
        }
    }

    void aCameraShowsTheHourThatSummerTimeLeavesOut()
    {
        const QByteArray zone = qgetenv("TZ");
        qputenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3");
        tm shown = {};
        shown.tm_year = 124, shown.tm_mon = 2, shown.tm_mday = 31, shown.tm_hour = 2, shown.tm_min = 30;
        QCOMPARE(dateTimeOf(shown), QDateTime(QDate(2024, 3, 31), QTime(3, 30)));
        qputenv("TZ", zone);
    }

    void codecs()
    {
        QCOMPARE(encodeWithCodec("ł", 17), "\xB3");
        QCOMPARE(decodeWithCodec("\x8E", 27), "é");
        QCOMPARE(decodeWithCodec("\xE9", 0), "é");
        QCOMPARE(codecByIndex(0)->toUnicode("\xE9"), "é");
        QCOMPARE(codecByIndex(12), codecByIndex(26));
    }

    void attributesComeBack()
    {
        QTemporaryDir dir;
        const QString path = dir.filePath("a"), copy = dir.filePath("b");
        QVERIFY(!MyFileAttribute(path).isValid());
        QVERIFY(testing::writeFile(path, "1") && testing::writeFile(copy, "2"));
        QFile::setPermissions(path, QFile::ReadOwner);

        const QDateTime date(QDate(2001, 2, 3), QTime(4, 5, 6, 7));
        MyFileAttribute snapshot(path);
        snapshot.setLastWriteTime(date);
        snapshot.applyTo(copy, MyFileAttribute::Times);
        QCOMPARE(QFileInfo(copy).lastModified(), date);
        QVERIFY(!MyFileAttribute(copy).isReadOnly());
        snapshot.applyTo(copy, MyFileAttribute::Attributes);
        QVERIFY(MyFileAttribute(copy).isReadOnly());
    }

    // Who synchronises by size and date must notice each change.
    void aRewrittenFileDiffersInSizeOrDate()
    {
        QTemporaryDir dir;
        const QString path = dir.filePath("a");
        const QDateTime date(QDate(2001, 2, 3), QTime(4, 5, 6, 7)), chosen = date.addDays(1);
        QVERIFY(testing::writeFile(path, "1") && platform::setFileTimes(path, 0, platform::fileTime(date)));
        const struct {
            const char *content; // null: left as it is
            QDateTime chosen, shown;
        } edits[] = { { nullptr, {}, date }, { "2", {}, date.addSecs(4) }, { "3", {}, date.addSecs(8) },
            { "44", {}, date.addSecs(8) }, { nullptr, {}, date.addSecs(8) }, { "55", chosen, chosen },
            { "66", chosen, chosen } };
        for (const auto &edit : edits) {
            MyFileAttribute snapshot(path);
            if (edit.content)
                QVERIFY(testing::writeFile(path, edit.content));
            if (edit.chosen.isValid())
                snapshot.setLastWriteTime(edit.chosen);
            snapshot.restore(MyFileAttribute::Times);
            QCOMPARE(QFileInfo(path).lastModified(), edit.shown);
        }
    }
};

TEST_CLASS(TextHelpersTest)
#include "texthelpers_test.moc"
