// What becomes of the marks, the description and the sidecar of a file when another one comes to its name.
#include "catalog/cdb.h"
#include "core/pathparts.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/zovfrontend.h"
#include "items/operations/exporttarget.h"
#include "metadata/writing/sidecars.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/dialogs.h"
#include "tests/support/madefiles.h"
#include "views/files/dlgfilereplace.h"
#include "views/files/dropitems.h"
#include "views/files/myfiledialog.h"
#include "widgets/diskanswer.h"

#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>

class ReplacedPhotosTest : public ModelTestBase {
    Q_OBJECT

    // Without a date it is a scan. Answers what it holds.
    QByteArray put(const QString &name, const QString &taken, int width) const
    {
        QImage image(width, 20, QImage::Format_RGB32);
        image.fill(Qt::darkGreen);
        const QDateTime date = QDateTime::fromString("2024-05-" + taken, "yyyy-MM-dd HH:mm:ss");
        const QByteArray content = taken.isEmpty() ? testing::encoded(image, "JPG") : testing::datedPhoto(image, date);
        QDir().mkpath(folderOfPath(folder + name));
        return testing::writeFile(folder + name, content) ? content : QByteArray();
    }

    void setModified(const QString &name, const QDateTime &time) const
    {
        QFile file(folder + name);
        QVERIFY(file.open(QIODevice::ReadWrite) && file.setFileTime(time, QFile::FileModificationTime));
    }

    // As a list does that shows it.
    void mark(const QString &name) const
    {
        const QFileInfo file(folder + name);
        ZovFileInfo info;
        ZOV::loadInfo(file.filePath(), info, true);
        CDB::instance()->storeFile(file.filePath(), file.lastModified(), file.size(), nullptr, info, 0);
        CDB::instance()->setRating(file.filePath(), 5, file.size(), file.lastModified());
    }

    int stars(const QString &name) const
    {
        int rating = 0, label = 0;
        CDB::instance()->getRatingColor(folder + name, rating, label);
        return rating;
    }

    static void mergeFolders(QObject *user)
    {
        testing::whileShown<QMessageBox>(user, [](QMessageBox *box) {
            for (QAbstractButton *button : box->buttons()) {
                if (button->text() == "Merge")
                    button->click();
            }
        });
    }

    // The newcomer lies in "from", or beside it as "b.jpg". All come to "to/a.jpg".
    static QStringList ways() { return { "copy", "paste", "move", "import", "rename", "save" }; }
    static QString newcomer(const QString &way) { return way == "rename" ? "to/b.jpg" : "from/a.jpg"; }

    void bring(const QString &way) const
    {
        const QString path = folder + newcomer(way), target = folder + "to/a.jpg";
        const ItemSelection chosen = ItemSelection::fromPaths({ path });
        QObject user;
        testing::whenShown<DlgFileReplace>(
            &user, [](DlgFileReplace *dialog) { dialog->findChild<QPushButton *>("pbReplace")->click(); });
        if (way == "copy") {
            MyFileDialog().copyFiles(chosen, folder + "to");
        } else if (way == "paste") {
            dropItemsIntoFolder(nullptr, chosen, folder + "to", DropCopies);
        } else if (way == "move") {
            MyFileDialog().moveFiles(chosen, folder + "to");
        } else if (way == "import") {
            QVector<MyFileDialog::Transfer> files{ { path, target } };
            MyFileDialog().transferFiles(&files, true);
            QVERIFY(MyFileDialog::deleteSources(files).isEmpty());
        } else if (way == "rename") {
            ItemModel model;
            model.askBeforeReplacing = DlgFileReplace::askOnce;
            model.openFolder(folder + "to/");
            QVERIFY(model.renameRow(model.findRow("b.jpg"), "a.jpg"));
            QCOMPARE(model.itemAt(model.findRow("a.jpg"))->rating(), stars("to/a.jpg"));
        } else {
            const auto replaced = askDisk([=] { return ExportTarget(path, target); });
            QVERIFY(testing::writeFile(target, testing::readFile(path)));
            replaced->forgetReplaced();
        }
    }

private slots:
    void init() { reset(); }

    void onlyThoseOfAnotherPhotoGo_data()
    {
        QTest::addColumn<QString>("way");
        QTest::addColumn<QString>("taken");
        QTest::addColumn<QString>("takenBefore");
        QTest::addColumn<bool>("areLost");
        const struct {
            const char *name, *taken, *takenBefore;
            bool areLost;
        } cases[] = {
            { "scan over scan", "", "", false },
            { "scan over photo", "", "01 10:00:00", false },
            { "photo over scan", "01 10:00:00", "", false },
            { "the same", "01 10:00:00", "01 10:00:00", false },
            { "with its clock put right", "01 10:00:00", "02 11:30:00", false },
            { "next of a burst", "01 10:00:01", "01 10:00:00", true },
            { "of another day", "03 10:00:00", "01 10:00:00", true },
        };
        for (const QString &way : ways()) {
            for (const auto &c : cases)
                QTest::addRow("%s, %s", qPrintable(way), c.name) << way << c.taken << c.takenBefore << c.areLost;
        }
    }

    void onlyThoseOfAnotherPhotoGo()
    {
        QFETCH(QString, way);
        QFETCH(QString, taken);
        QFETCH(QString, takenBefore);
        QFETCH(bool, areLost);
        put("to/a.jpg", takenBefore, 30);
        mark("to/a.jpg");
        DescriptionFile().setDescription(folder + "to/a.jpg", "At the lake");
        testing::writeFile(folder + "to/a.xmp", "edits");
        const QByteArray content = put(newcomer(way), taken, 40);
        bring(way);
        QCOMPARE(testing::readFile(folder + "to/a.jpg"), content);
        QCOMPARE(stars("to/a.jpg"), areLost ? 0 : 5);
        QCOMPARE(DescriptionFile().description(folder + "to/a.jpg"), areLost ? "" : "At the lake");
        QCOMPARE(QFile::exists(folder + "to/a.xmp"), !areLost);
    }

    // Another program has moved the marked photo away. What comes to its name may be that photo or any other.
    void marksOfAGonePhotoWaitForIt()
    {
        const QDateTime then(QDate(2024, 6, 1), QTime(12, 0, 1));
        const struct {
            const char *taken, *takenBefore;
            int width, secondsLater, stars;
        } cases[] = {
            { "", "", 40, 0, 0 },                          // another scan
            { "", "", 30, 3600, 0 },                       // and one of the same size
            { "02 10:00:00", "01 10:00:00", 30, 1000, 0 }, // another photo
            { "", "", 30, -1, 5 },                         // back from a memory card
            { "01 10:00:00", "01 10:00:00", 50, 1000, 5 }, // changed meanwhile
            { "02 10:00:00", "01 10:00:00", 30, 3, 5 },    // by "Change timestamp..."
        };
        for (const QString &way : ways() + QStringList{ "folder", "folder's new name" }) {
            for (const auto &c : cases) {
                reset();
                const bool isFolder = way.startsWith("folder");
                const QString name = isFolder ? "from/to/a.jpg" : newcomer(way);
                put("to/a.jpg", c.takenBefore, 30);
                setModified("to/a.jpg", then);
                mark("to/a.jpg");
                QVERIFY(QFile::remove(folder + "to/a.jpg"));
                put(name, c.taken, c.width);
                setModified(name, then.addSecs(c.secondsLater));
                QVERIFY(!isFolder || QDir().rmdir(folder + "to"));
                if (!isFolder) {
                    bring(way);
                } else if (way == "folder") {
                    MyFileDialog().moveFiles(ItemSelection::fromPaths({ folder + "from/to" }), folder);
                } else {
                    QVERIFY(QDir().rename(folder + "from/to", folder + "new"));
                    const auto model = opened();
                    QVERIFY(model->renameRow(model->findRow("new"), "to"));
                }
                QVERIFY(QFile::exists(folder + "to/a.jpg"));
                QVERIFY2(stars("to/a.jpg") == c.stars, qPrintable(way + ' ' + QString::number(&c - cases)));
            }
        }
    }

    // So does its description, unless the catalog knows that it was another one's.
    void descriptionOfAGonePhotoWaitsForIt()
    {
        for (const QString &way : ways()) {
            for (const bool isKnown : { false, true }) {
                reset();
                put("to/a.jpg", "01 10:00:00", 30);
                if (isKnown)
                    mark("to/a.jpg");
                DescriptionFile().setDescription(folder + "to/a.jpg", "At the lake");
                QVERIFY(QFile::remove(folder + "to/a.jpg"));
                put(newcomer(way), "02 10:00:01", 40);
                bring(way);
                QVERIFY(QFile::exists(folder + "to/a.jpg"));
                const QString text = DescriptionFile().description(folder + "to/a.jpg");
                QVERIFY2(text == (isKnown ? "" : "At the lake"), qPrintable(way + ' ' + text));
            }
        }
    }

    void mergedFoldersKeepWhatMayBeTheirs()
    {
        for (const bool bringsDescriptions : { false, true }) {
            reset();
            for (const char *sub : { "from/sub/", "to/sub/" }) {
                put(QString(sub) + "photo.jpg", *sub == 'f' ? "01 10:00:00" : "02 10:00:01", 30);
                put(QString(sub) + "scan.jpg", "", *sub == 'f' ? 30 : 40);
                put(QString(sub) + *sub + ".jpg", "", 30);
            }
            for (const char *name : { "photo.jpg", "scan.jpg", "t.jpg" }) {
                DescriptionFile().setDescription(folder + "to/sub/" + name, "old");
                mark(QString("to/sub/") + name);
            }
            if (bringsDescriptions)
                DescriptionFile().setDescription(folder + "from/sub/f.jpg", "new");
            QObject user;
            mergeFolders(&user);
            testing::whileShown<DlgFileReplace>(
                &user, [](DlgFileReplace *dialog) { dialog->findChild<QPushButton *>("pbReplaceAll")->click(); });
            MyFileDialog().copyFiles(ItemSelection::fromPaths({ folder + "from/sub" }), folder + "to");
            QStringList found;
            for (const char *name : { "photo.jpg", "scan.jpg", "t.jpg", "f.jpg" })
                found.append(DescriptionFile().description(folder + "to/sub/" + name)
                    + QString::number(stars(QString("to/sub/") + name)));
            QCOMPARE(found.join(' '), bringsDescriptions ? "0 old5 old5 new0" : "0 old5 old5 0");
        }
    }

    // Two cards have counted alike, and both photos come into one folder.
    void sidecarsSpeakForTheirOwnPhotos()
    {
        const struct {
            const char *newcomer, *present, *taken, *sidecars; // the latter with their contents
            bool asks;
        } cases[] = {
            { "a.jpg", "a.dng", "02 10:00:01", "a.jpg.xmp=new", false },
            { "a.jpg", "a.dng", "01 10:00:00", "a.xmp=new", false }, // one shot
            { "a.jpg", "a.dng", "", "a.xmp=new", false },
            { "a.jpg", "a.dng a.xmp", "02 10:00:01", "a.jpg.xmp=new a.xmp=old", false },
            { "a.jpg", "a.jpg a.dng a.xmp", "02 10:00:01", "a.jpg.xmp=new a.xmp=old", true },
            { "a.dng", "a.jpg a.xmp", "02 10:00:01", "a.jpg.xmp=old a.xmp=new", false },
            { "a.dng", "a.jpg a.xmp", "01 10:00:00", "a.xmp=new", true },
            { "a.dng", "a.jpg a.xmp", "", "a.xmp=new", true },
        };
        for (const auto &c : cases) {
            for (const bool mergesFolders : { false, true }) {
                reset();
                put(QString("from/sub/") + c.newcomer, "01 10:00:00", 30);
                testing::writeFile(folder + "from/sub/a.xmp", "new");
                testing::writeFile(folder + "from/sub/a.aae", "edits");
                for (const QString &name : QString(c.present).split(' ')) {
                    if (name.endsWith("xmp"))
                        testing::writeFile(folder + "to/sub/" + name, "old");
                    else
                        put("to/sub/" + name, c.taken, 40);
                }
                QObject user;
                mergeFolders(&user);
                bool asked = false;
                testing::whileShown<DlgFileReplace>(&user, [&](DlgFileReplace *dialog) {
                    asked = true;
                    dialog->findChild<QPushButton *>("pbReplaceAll")->click();
                });
                if (mergesFolders)
                    MyFileDialog().copyFiles(ItemSelection::fromPaths({ folder + "from/sub" }), folder + "to");
                else
                    MyFileDialog().copyFiles(
                        ItemSelection::fromPaths({ folder + "from/sub/" + c.newcomer }), folder + "to/sub");
                QStringList sidecars;
                for (const QString &name : QDir(folder + "to/sub").entryList({ "*.xmp" }, QDir::Files, QDir::Name))
                    sidecars.append(name + '=' + testing::readFile(folder + "to/sub/" + name));
                QCOMPARE(sidecars.join(' '), c.sidecars);
                QCOMPARE(asked, c.asks);
                // A phone looks for its edits by this name alone.
                QCOMPARE(testing::readFile(folder + "to/sub/a.aae"), "edits");
            }
        }
    }

    void aRawFileAndAnotherPhotoKeepTheirSidecars()
    {
        for (const QString way : { "move", "rename", "batch" }) {
            for (const QString sidecar : { "", ".xmp", ".dng.xmp" }) {
                reset();
                const QString newcomer = way == "move" ? "from/a" : "to/b";
                put(newcomer + ".dng", "01 10:00:00", 30);
                put("to/a.jpg", "02 10:00:01", 40);
                testing::writeFile(folder + "to/a.xmp", "old");
                if (!sidecar.isEmpty())
                    testing::writeFile(folder + newcomer + sidecar, "new");
                ItemModel model;
                model.openFolder(folder + "to/");
                if (way == "move")
                    MyFileDialog().moveFiles(ItemSelection::fromPaths({ folder + "from/a.dng" }), folder + "to");
                else if (way == "rename")
                    QVERIFY(model.renameRow(model.findRow("b.dng"), "a.dng"));
                else
                    QVERIFY(model.batchRename(
                        { { model.findRow("b.dng"), "a.dng" } }, [](int) {}, nullptr));
                QCOMPARE(sidecarOf(folder + "to/a.dng").packet, sidecar.isEmpty() ? "" : "new");
                QCOMPARE(sidecarOf(folder + "to/a.jpg").packet, "old");
            }
        }
    }

    // Each file brings its own description. The file that holds them only replaces another when it was chosen alone.
    void descriptionsOfOtherFilesStay()
    {
        for (const bool moves : { false, true }) {
            reset();
            make("from/a.jpg from/b.jpg to/a.jpg to/x.jpg");
            DescriptionFile().setDescription(folder + "from/a.jpg", "new");
            for (const char *name : { "to/a.jpg", "to/x.jpg" })
                DescriptionFile().setDescription(folder + name, "old");
            QStringList asked;
            QObject user;
            testing::whileShown<DlgFileReplace>(&user, [&](DlgFileReplace *dialog) {
                asked.append(dialog->windowTitle());
                dialog->findChild<QPushButton *>("pbReplaceAll")->click();
            });
            const ItemSelection all = ItemSelection::fromPaths(
                { folder + "from/a.jpg", folder + "from/b.jpg", folder + "from/descript.ion" });
            if (moves)
                MyFileDialog().moveFiles(all, folder + "to");
            else
                MyFileDialog().copyFiles(all, folder + "to");
            QCOMPARE(asked.size(), 1);
            QCOMPARE(DescriptionFile().description(folder + "to/a.jpg"), "new");
            QCOMPARE(DescriptionFile().description(folder + "to/x.jpg"), "old");
            QCOMPARE(QFile::exists(folder + "from/descript.ion"), !moves);

            testing::writeFile(folder + "from/descript.ion", "\"x.jpg\" alone\r\n");
            MyFileDialog().copyFiles(ItemSelection::fromPaths({ folder + "from/descript.ion" }), folder + "to");
            QCOMPARE(asked.size(), 2);
            QCOMPARE(DescriptionFile().description(folder + "to/x.jpg"), "alone");
        }
    }

    // Also when the file that holds them was chosen as well, and the new folder has none, or when their whole folder is
    // merged into another.
    void descriptionsGoWhereTheirPhotosGo()
    {
        const struct {
            bool merges, moves;
            const char *answer, *from, *to;
        } cases[] = {
            { false, true, "pbSkipAll", "Anna,,,gone", ",Bob,," },
            { false, false, "pbSkipAll", "Anna,Bob,,gone", ",Bob,," },
            { false, true, "pbRename", ",,,gone", ",Bob,Anna," },
            { true, true, "pbCancel", "Anna,Bob,,gone", "Carl,,," },
            { true, true, "pbSkipAll", "Anna,,,gone", "Carl,Bob,," },
            { true, false, "pbSkipAll", "Anna,Bob,,gone", "Carl,Bob,," },
            { true, true, "pbRename", ",,,", "Carl,Bob,Anna,gone" },
            { true, false, "pbRename", "Anna,Bob,,gone", "Carl,Bob,Anna," },
        };
        const auto texts = [this](const QString &place) {
            QStringList found;
            for (const char *name : { "a.jpg", "b.jpg", "new.jpg", "gone.jpg" })
                found.append(DescriptionFile().description(folder + place + name));
            return found.join(',');
        };
        for (const auto &c : cases) {
            reset();
            make("from/sub/a.jpg from/sub/b.jpg to/sub/a.jpg");
            testing::writeFile(folder + "from/sub/descript.ion", "a.jpg Anna\r\nb.jpg Bob\r\ngone.jpg gone\r\n");
            if (c.merges)
                testing::writeFile(folder + "to/sub/descript.ion", "a.jpg Carl\r\n");
            QObject user;
            mergeFolders(&user);
            testing::whileShown<DlgFileReplace>(&user, [&](DlgFileReplace *dialog) {
                dialog->findChild<QLineEdit *>("leNewName")->setText("new");
                dialog->findChild<QPushButton *>(c.answer)->click();
            });
            const QString from = folder + "from/sub", target = folder + (c.merges ? "to" : "to/sub");
            const ItemSelection all = ItemSelection::fromPaths(c.merges
                    ? QStringList{ from }
                    : QStringList{ from + "/a.jpg", from + "/b.jpg", from + "/descript.ion" });
            if (c.moves)
                MyFileDialog().moveFiles(all, target);
            else
                MyFileDialog().copyFiles(all, target);
            QCOMPARE(texts("from/sub/"), c.from);
            QCOMPARE(texts("to/sub/"), c.to);
            QCOMPARE(QFile::exists(from), !c.merges || *c.from != ',');
        }
    }
};

TEST_CLASS(ReplacedPhotosTest)
#include "replacedphotos_test.moc"
