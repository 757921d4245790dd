/*
 * Checks how UnZIP and UnRAR list and unpack archives, using small ZIP files that packed() creates
 * in a temporary folder. Both classes are given the same kind of file, whatever the extension, and
 * the tests pin down where their answers differ.
 */
#include "companions/legacy32/unrar.h"
#include "companions/legacy32/unzip.h"
#include "disk/archive/archive.h"
#include "tests/support/testing.h"

using namespace testing;

class Legacy32Test : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

    // All entries get the same content, one byte by default. The path is empty if the archive
    // couldn't be completed.
    QString packed(const QString &name, const QStringList &entries, const QByteArray &content = "x")
    {
        packvault::Archive archive(folder.filePath(name), packvault::Archive::ZIP);
        archive.startEmpty();
        for (const QString &entry : entries)
            archive.addFile(entry, content);
        return archive.close() ? folder.filePath(name) : QString();
    }

private slots:
    // Each keeps its own page, although both have the same name.
    void firstPages()
    {
        const QString first = packed("1.cbz", { "a/001.jpg", "002.jpg" }, "first"),
                      second = packed("2.cbz", { "a/001.jpg" });
        QString firstPage, secondPage;
        // Both pages are read after both were extracted; had the second overwritten the first, "x"
        // would turn up instead of "first".
        QVERIFY(UnZIP().extractFirst(first, firstPage) && UnRAR().extractFirst(second, secondPage));
        QCOMPARE(readFile(firstPage), QByteArray("first"));
        QCOMPARE(readFile(secondPage), QByteArray("x"));
        QVERIFY(firstPage.endsWith("/001.jpg"));
    }

    void listings()
    {
        const QString archive = packed("list.zip", { "a/b.jpg" });
        UnZIP zip;
        UnRAR rar;
        // UnZIP can be asked again and again, whereas an UnRAR object lists an archive a single
        // time.
        for (int i = 0; i < 2; ++i)
            QCOMPARE(zip.entries(archive).value(0).name, QString("a/b.jpg"));
        const QVector<MyArchiveEntry> entries = rar.entries(archive);
        QVERIFY(entries.size() == 1 && entries[0].size == 1);
        QCOMPARE(entries[0].modified.time(), QTime(0, 0));
        QVERIFY(rar.entries(archive).isEmpty()); // once is all
        QVERIFY(writeFile(folder.filePath("none.zip"), "no archive"));
        QVERIFY(!UnZIP().open(folder.filePath("none.zip")) && !UnRAR().open(folder.filePath("gone")));
    }

    void namesThatLeadOutside()
    {
        const QString archive = packed("bad.zip", { "../../escaped.txt" });
        QString path = "before";
        // An entry that is refused doesn't count as a failure: both return true, but UnRAR leaves
        // the path untouched while UnZIP empties it. So the return value alone doesn't tell
        // whether there is a file.
        QVERIFY(UnRAR().extractFirst(archive, path));
        QCOMPARE(path, QString("before"));
        QVERIFY(UnZIP().extractFirst(archive, path));
        QVERIFY(path.isEmpty());
        QVERIFY(!QFile::exists(QDir::tempPath() + "/escaped.txt"));
        QVERIFY(!QFile::exists(QDir::tempPath() + "/vistoria/escaped.txt"));
        QVERIFY(UnRAR().extract(archive, "x/", "y", path) && path.isEmpty());
    }
};

TEST_CLASS(Legacy32Test)
#include "legacy32_test.moc"
