#include "disk/folderwalk.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"

class FolderWalkTest : public QObject {
    Q_OBJECT

    const QTemporaryDir directory;
    const QString root = directory.path() + '/';

    // The folders and files in the order of the walk, without the root.
    QString walked(FolderWalk walk, const QString &start = QString()) const
    {
        QStringList found;
        walk.read(root + start, [&](const QString &folder, const FolderWalk::Entries &entries) {
            found.append(folder.mid(root.size()) + ':');
            for (const platform::FolderEntry &entry : entries) {
                if (entry.facts.isFile)
                    found.append(entry.name);
            }
            return found.last() != "stop.txt";
        });
        return found.join(' ');
    }

private slots:
    void initTestCase()
    {
        testing::startImageLibrary();
        for (const char *folder : { "a/deep", "B", ".hidden", "stop/inner" })
            QVERIFY(QDir(root).mkpath(folder));
        for (const char *file : { "z.png", "Y.jpg", ".x.jpg", "notes.txt", "a/1.jpg", "a/deep/2.gif", "B/3.tif",
                 ".hidden/4.jpg", "stop/stop.txt", "stop/inner/5.jpg" })
            QVERIFY(testing::writeFile(root + file, "x"));
        // Up the tree, to a sibling, to itself, to nowhere.
        QVERIFY(QFile::link(root, root + "a/deep/up"));
        QVERIFY(QFile::link(root + "B", root + "a/again"));
        QVERIFY(QFile::link(root + "a/deep/self", root + "a/deep/self"));
        QVERIFY(QFile::link(root + "gone.jpg", root + "a/gone.jpg"));
    }

    void readsEachFolderOnce()
    {
        FolderWalk walk;
        QCOMPARE(walked(walk, "a"),
            "a/: 1.jpg a/deep/: 2.gif a/deep/up/: notes.txt Y.jpg z.png a/deep/up/B/: 3.tif "
            "a/deep/up/stop/: stop.txt");
        walk.recursive = false;
        QCOMPARE(walked(walk), ": notes.txt Y.jpg z.png");
        walk.hidden = FolderWalk::ListOnly;
        QCOMPARE(walked(walk), ": .x.jpg notes.txt Y.jpg z.png");
        walk.recursive = walk.parentsLast = true;
        walk.hidden = FolderWalk::ListAndEnter;
        QCOMPARE(walked(walk),
            ".hidden/: 4.jpg a/deep/: 2.gif a/again/: 3.tif a/: 1.jpg stop/inner/: 5.jpg stop/: stop.txt");
    }

    void tellsWhatCannotBeRead()
    {
        const auto visit = [](const QString &, const FolderWalk::Entries &) { return true; };
        QVERIFY(FolderWalk().read(root, visit));
        QVERIFY(!FolderWalk().read(root + "missing", visit));
        QVERIFY(!FolderWalk().read(QString(), visit));
    }

    void collectsImages()
    {
        const auto names = [&](bool recursive) {
            return imageFilesInFolder(directory.path(), recursive).replaceInStrings(root, "").join(' ');
        };
        QCOMPARE(names(false), "Y.jpg z.png");
        QCOMPARE(names(true), "Y.jpg z.png a/1.jpg a/deep/2.gif B/3.tif stop/inner/5.jpg");
        QVERIFY(imageFilesInFolder(root, true, [] { return true; }).size() == 2);
    }
};

TEST_CLASS(FolderWalkTest)
#include "folderwalk_test.moc"
