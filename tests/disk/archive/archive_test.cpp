#include "disk/archive/archive.h"
#include "disk/archive/archivereader.h"
#include "disk/archive/zipfiles.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"

#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>

using packvault::Archive;

class ArchiveTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> directory;
    QString folder, zip;

    // Each entry holds its own name.
    void pack(const QStringList &names)
    {
        Archive archive(zip, Archive::ZIP);
        QVERIFY(archive.startEmpty());
        for (const QString &name : names)
            QVERIFY(archive.addFile(name, name.endsWith('/') ? QByteArray() : name.toUtf8()));
        QVERIFY(archive.close());
    }

    QString listed(const QString &innerFolder) const
    {
        QStringList paths;
        for (const ArchiveEntry &entry : ArchiveReader(zip).listFolder(innerFolder))
            paths.append(entry.path + (entry.isDir ? "/" : ""));
        return paths.join(' ');
    }

    bool extractsAll() const
    {
        ArchiveReader reader(zip);
        ArchiveEntryIterator entry = reader.begin();
        while (!entry.atEnd() && !reader.extractToFile(entry, folder + "out/").isEmpty())
            reader.nextEntry(entry);
        return entry.atEnd();
    }

private slots:
    void initTestCase() { testing::startImageLibrary(); }

    void init()
    {
        directory = std::make_unique<QTemporaryDir>();
        folder = directory->path() + '/';
        zip = folder + "test.zip";
    }

    void addsAndRemoves()
    {
        pack({ "日本.png", "中国.png" });
        {
            Archive archive(zip);
            QVERIFY(!archive.addFile("日本.png", QByteArray()));
            QVERIFY(archive.addFile("empty", QByteArray()));
            QVERIFY(!archive.removeFile("missing"));
            QVERIFY(archive.removeFile("日本.png"));
        }
        QFile file(zip);
        Archive archive(&file);
        QCOMPARE(archive.fileList(), QStringList({ "中国.png", "empty" }));
        QByteArray content;
        QVERIFY(archive.extractFile("中国.png", content));
        QCOMPARE(content, QByteArray("中国.png"));
        QCOMPARE(listed("/"), "中国.png empty");
    }

    void findsAZipBehindAHeader()
    {
        pack({ "preview.png" });
        testing::writeFile(zip, "twelve bytes" + testing::readFile(zip));
        QFile file(zip);
        QVERIFY(file.open(QIODevice::ReadOnly) && file.seek(12));
        QCOMPARE(Archive(&file).fileList(), QStringList{ "preview.png" });
    }

    void leavesADamagedArchiveAlone()
    {
        pack({ "a.jpg", "b.jpg" });
        const QByteArray whole = testing::readFile(zip);
        QByteArray brokenDirectory = whole;
        brokenDirectory[whole.lastIndexOf("PK\1\2")] = 0;
        for (const QByteArray &damaged : { whole.chopped(30), brokenDirectory }) {
            testing::writeFile(zip, damaged);
            Archive archive(zip, Archive::ZIP);
            QVERIFY(!archive.addFile("c.jpg", QByteArray("c")) || !archive.close());
            QVERIFY(!zipFiles(zip, { folder + "missing.jpg" }));
            QCOMPARE(testing::readFile(zip), damaged);
        }
        QCOMPARE(QDir(folder).entryList(QDir::Files | QDir::Hidden), QStringList{ "test.zip" });
    }

    void packsFiles()
    {
        testing::writeFile(folder + "x/a.png", "x");
        testing::writeFile(folder + "y/a.png", "y");
        testing::writeFile(zip, "old");
        QStringList unreadable;
        QVERIFY(
            zipFiles(zip, { folder + "x/a.png", folder + "y", folder + "y/a.png", folder + "gone", zip }, &unreadable));
        QCOMPARE(listed("/"), "a.png a_1.png test.zip");
        QCOMPARE(unreadable, QStringList{ folder + "gone" });
        QByteArray content;
        QVERIFY(Archive(zip).extractFile("test.zip", content));
        QCOMPARE(content, "old");
        QVERIFY(!zipFiles(folder + "nowhere/test.zip", { zip }));
        const std::atomic<bool> stopped{ true };
        QVERIFY(!zipFiles(zip, { folder + "x/a.png" }, nullptr, &stopped));
        QCOMPARE(listed("/"), "a.png a_1.png test.zip");
    }

    void otherProgramsUnpackTheNames()
    {
        const QString unzip = QStandardPaths::findExecutable("unzip");
        if (unzip.isEmpty())
            QSKIP("needs unzip");
        pack({ "Baño/", "Baño/3º.jpg" });
        QCOMPARE(QProcess::execute(unzip, { "-q", zip, "-d", folder + "out" }), 0);
        QVERIFY(QFileInfo(folder + "out/Baño").permission(QFile::ExeOwner));
        QVERIFY(QFileInfo(folder + "out/Baño/3º.jpg").permission(QFile::ReadOwner | QFile::WriteOwner));
    }

    void readsNamesOfOlderWindows()
    {
        const struct {
            QLocale::Language language;
            QByteArray stored;
            QString name;
        } cases[] = {
            { QLocale::German,
                "\x9a"
                "ber s\x81\xe1.jpg",
                "Über süß.jpg" },
            { QLocale::Czech,
                "\xac"
                "esk\xec.jpg",
                "Český.jpg" },
            { QLocale::Russian, "\x94\xae\xe2\xae.jpg", "Фото.jpg" },
            { QLocale::Japanese, "\x95\x5c\x8e\xa6.jpg", "表示.jpg" }, // its second byte is a backslash
            { QLocale::German, "Caf\xc3\xa9.jpg", "Café.jpg" },
        };
        for (const auto &c : cases) {
            QCOMPARE(unmarkedZipName(c.stored, c.language), c.name);
            if (c.language != QLocale::system().language() && c.stored.contains('\\'))
                continue; // which splits the name for everybody else
            // A name of the same length leaves the archive sound.
            const QByteArray placeholder(c.stored.size(), 'x');
            pack({ QString(placeholder) });
            QVERIFY(testing::writeFile(zip, testing::readFile(zip).replace(placeholder, c.stored)));
            QCOMPARE(listed("/"), unmarkedZipName(c.stored));
        }
    }

    void listsFolders()
    {
        pack({ "./b.png", "A.jpg", "photos/", "photos/c.jpg", "x/y/z.jpg" });
        QCOMPARE(listed("/"), "b.png A.jpg photos/ x/");
        QCOMPARE(listed("photos/"), "photos/c.jpg");
        QCOMPARE(listed("x/"), "x/y/");
    }

    void aComicsCoverIsItsFirstPicture()
    {
        const struct {
            QStringList names;
            QByteArray cover;
        } cases[] = {
            { { "b.png", "A.jpg", "sub/" }, "A.jpg" },
            { { "ComicInfo.xml", "a.txt", "page10.jpg", "page2.jpg" }, "page2.jpg" },
            { { "Comic/", "Comic/001.jpg", "__MACOSX/._Comic", "__MACOSX/Comic/._001.jpg" }, "Comic/001.jpg" },
            { { "b/1.jpg", "a/2.jpg", "a/0.xml" }, "a/2.jpg" },
            { { "page2", "page1" }, "page1" }, // maybe pictures
            { { "sub/" }, "" },
        };
        for (const auto &c : cases) {
            pack(c.names);
            const QString cover = extractArchivePath(zip);
            QCOMPARE(testing::readFile(cover), c.cover);
            QFile::remove(cover);
        }
    }

    void extractsOnlyBelowTheFolder()
    {
        pack({ "a/", "b/c/d.txt" });
        QVERIFY(extractsAll());
        QVERIFY(QFileInfo(folder + "out/a").isDir());
        QCOMPARE(testing::readFile(folder + "out/b/c/d.txt"), "b/c/d.txt");

        QFile::link(folder, folder + "out/link");
        for (const QString &name : QStringList{ "../escaped", "a/../../escaped", folder + "escaped", "link/escaped" }) {
            pack({ name });
            QVERIFY(!extractsAll());
            QVERIFY(!Archive(zip).extractFileToFolder(name, folder + "out"));
            QVERIFY(!QFile::exists(folder + "escaped"));
        }
    }

    // Thumbnails unpack each entry of a folder.
    void aGlanceUnpacksNoHugeEntry()
    {
        QCOMPARE(QProcess::execute("sh",
                     { "-c",
                         "cd \"$0\" && truncate -s 1G a.png && echo b >b.png"
                         " && tar --sparse -cf a.tar a.png b.png && rm a.png",
                         folder }),
            0);
        QCOMPARE(ArchiveReader(folder + "a.tar").extractToTemporary("a.png"), "");
        const QString small = ArchiveReader(folder + "a.tar").extractToTemporary("b.png");
        QVERIFY(QFile::remove(small));
    }
};

TEST_CLASS(ArchiveTest)
#include "archive_test.moc"
