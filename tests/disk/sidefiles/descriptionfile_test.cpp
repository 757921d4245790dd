/*
 * Checks how a descript.ion file is read, changed and written back, by comparing its exact bytes
 * before and after. A DescriptionFile works on one folder at a time: it takes up a folder from its
 * constructor or from a full path, and writes its changes on save(), on moving to another folder
 * or when it is destroyed. The tests share one folder, and each begins by writing the file anew.
 */
#include "disk/sidefiles/descriptionfile.h"
#include "tests/support/fulldisk.h"
#include "tests/support/testing.h"

class DescriptionFileTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;
    // Has to stand below `folder`, as members are initialized in the order of their declaration.
    const QString path = folder.filePath("descript.ion");

private slots:
    void rewritesInTheFilesOwnForm()
    {
        // Line ends become CRLF and names get quotes. Plain ASCII takes ü as UTF-8; a file with a
        // lone \xE4 is read as single bytes and takes ü as \xFC. Ł doesn't fit there, so the third
        // file turns into UTF-8 with a byte order mark. What follows \x04 isn't part of the text
        // but is kept byte for byte.
        const struct {
            QByteArray before;
            QString text, added;
            QByteArray after;
        } cases[] = {
            { "A.JPG  At the lake \n x\n\"open\n", "At the lake", "ü", "\"A.JPG\" At the lake\r\n\"b\" \xC3\xBC\r\n" },
            { "\"a.jpg\" \xE4\\nx\x04\xC2\r\n", "ä\nx", "ü", "\"a.jpg\" \xE4\\nx\x04\xC2\r\n\"b\" \xFC\r\n" },
            { "a.jpg \xE4", "ä", "Ł", "\xEF\xBB\xBF\"a.jpg\" \xC3\xA4\r\n\"b\" \xC5\x81\r\n" },
            { "\xEF\xBB\xBF"
              "a.jpg x\\ny\x04\xC3\x82",
                "x\ny", "z", "\xEF\xBB\xBF\"a.jpg\" x\\ny\x04\xC3\x82\r\n\"b\" z\r\n" },
        };
        for (const auto &c : cases) {
            testing::writeFile(path, c.before);
            DescriptionFile descriptions;
            // This full path also tells the object its folder, which the bare name "b" below
            // relies on.
            QCOMPARE(descriptions.description(folder.filePath("a.jpg")), c.text);
            descriptions.setDescription("b", c.added);
            QVERIFY(descriptions.save());
            QCOMPARE(testing::readFile(path), c.after);
        }
    }

    void namesThatDifferInCaseAreTwoFiles()
    {
        testing::writeFile(path, "C.jpg upper\n");
        // With C.jpg on disk, its entry isn't lent to c.jpg; in the test above no such file
        // exists, and A.JPG answers for a.jpg.
        testing::writeFile(folder.filePath("C.jpg"), "");
        DescriptionFile descriptions(folder.path());
        QCOMPARE(descriptions.description("c.jpg"), "");
        descriptions.setDescription("c.jpg", "lower");
        QVERIFY(descriptions.renameEntry("c.jpg", "d.jpg"));
        QCOMPARE(descriptions.description("C.jpg") + descriptions.description("d.jpg"), "upperlower");
    }

    void failureInAnEarlierFolderIsRemembered()
    {
        const QTemporaryDir other;
        testing::writeFile(path, "a one\n");
        DescriptionFile descriptions(folder.path());
        descriptions.setDescription("b", "two");
        {
            // The path in another folder makes the object write the first one, which fails. The
            // guard ends with the block, so save() has to report a failure that is already past.
            const testing::FullDisk full(0);
            descriptions.setDescription(other.filePath("c"), "three");
        }
        QVERIFY(!descriptions.save());
        QCOMPARE(testing::readFile(path), "a one\n");
    }

    void staysReadOnlyAndGoesWithItsLastEntry()
    {
        testing::writeFile(path, "a one\nb two\n");
        QFile::setPermissions(path, QFile::ReadOwner);
        // The temporary is destroyed at the end of the statement, and that is what writes the
        // file: nobody calls save().
        DescriptionFile(folder.path()).removeEntry("a");
        QCOMPARE(testing::readFile(path), "\"b\" two\r\n");
        QVERIFY(!(QFile::permissions(path) & QFile::WriteOwner));
        // An empty text removes the entry, and with no entry left the file goes too.
        DescriptionFile(folder.path()).setDescription("b", "");
        QVERIFY(!QFile::exists(path));
    }
};

TEST_CLASS(DescriptionFileTest)
#include "descriptionfile_test.moc"
