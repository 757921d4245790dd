/*
 * Runs the catalog's maintenance jobs on small sets of generated pictures and checks what they
 * leave in the database, in the files and in open lists. Most tests build a CatalogFixture, create
 * files with addPicture, put entries into the catalog through rate(), start a job and then query
 * the fixture. Jobs run as threads under a modal progress window, so a test has to register its
 * answers to dialogs before the call that blocks. The base path and the metadata options are
 * program-wide settings which the tests set directly, so a test that depends on one has to set it
 * before its job starts.
 */
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "items/categories/categorymanager.h"
#include "items/maintenance/catalogfiles.h"
#include "items/maintenance/catalogtransfer.h"
#include "items/maintenance/categoryfiles.h"
#include "items/maintenance/classicimport.h"
#include "items/maintenance/folderprocesses.h"
#include "items/maintenance/maintenanceprocesses.h"
#include "items/maintenance/progressdialogs.h"
#include "items/maintenance/updateprocesses.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "settings/catalog/dlgsettingscache.h"
#include "settings/catalog/patheditwidget.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/dialogs.h"
#include "tests/support/fulldisk.h"
#include "widgets/diskanswer.h"

#include <QFileDialog>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QScopedValueRollback>
#include <QSemaphore>
#include <QTreeWidget>

#include <thread>

// Stays in run() until the test releases mayEnd, which keeps the progress window open for as long
// as the test wants to act on it.
class WaitingWorker : public MyProgressThreadBase {
public:
    // The flag comes from the base class and is made readable here, so that a test can see whether
    // the window asked the job to stop.
    bool wasCancelled() const { return cancelled; }
    QSemaphore mayEnd;

protected:
    // The semaphore starts with no permit, so this blocks. A release that comes before the thread
    // gets here isn't lost, because the permit stays in the semaphore.
    void run() override { mayEnd.acquire(); }
};

// Qt Test runs the private slots as tests in the order of their declaration, with initTestCase
// first. The static functions above them are helpers and are not run on their own.
class CatalogJobsTest : public QObject {
    Q_OBJECT

    static QString addPicture(const CatalogFixture &f, const QString &name)
    {
        const QString path = f.path(name);
        // The name may contain subfolders, and QImage::save creates none, so the folder has to
        // exist first.
        QDir().mkpath(QFileInfo(path).path());
        QImage image(300, 200, QImage::Format_RGB32);
        image.fill(Qt::red);
        // The format is named, so the ending of the path has no influence on what is written.
        image.save(path, "JPEG");
        return path;
    }

    // Lets a test pass a temporary job. Inside, the parameter has a name and is therefore an
    // lvalue, so the call goes to the overload below and not to itself.
    static void run(QThread &&process) { run(process); }
    static void run(QThread &process) { execThreadWithProgress(&process, nullptr); }

    // Changes the base path as a user would on the settings page and answers the question that
    // store() must ask. A call for which no question appears fails. QVERIFY returns only from this
    // helper, so the calling test goes on after such a failure.
    static void setBasePath(const QString &basePath, QMessageBox::StandardButton answer)
    {
        DlgSettingsCache page;
        page.load();
        page.findChild<PathEditWidget *>("wDbBase")->line->setText(basePath);
        bool asked = false;
        // Registered before store(), since the message box blocks there until somebody clicks.
        testing::whenShown<QMessageBox>(&page, [&](QMessageBox *box) {
            asked = true;
            box->button(answer)->click();
        });
        page.store();
        QVERIFY(asked);
    }

private slots:
    void initTestCase() { testing::startImageLibrary(); }

    // Tries to get rid of the window with Escape and with close() while the job still runs. It
    // must stay open both times. Only with a cancel button may the attempt reach the worker, so
    // the expected value of wasCancelled() is showCancel itself.
    void progressWindowStaysUntilTheEnd()
    {
        for (bool showCancel : { false, true }) {
            WaitingWorker worker;
            bool stayed = false;
            testing::whenShown<QDialog>(&worker, [&](QDialog *dialog) {
                QTest::keyClick(dialog, Qt::Key_Escape);
                dialog->close();
                // Recorded while the worker is still blocked, so the end of the job can't be what
                // closed the window.
                stayed = dialog->isVisible();
                worker.mayEnd.release();
            });
            execProcessWithProgress(&worker, showCancel, nullptr);
            QVERIFY(stayed && worker.isFinished());
            QCOMPARE(worker.wasCancelled(), showCancel);
        }
    }

    // Return and Space would press a focused button. Somebody who is still typing when the window
    // appears must not abort the job that way, while Escape has to work at once.
    void keysTypedAheadStopNoJob()
    {
        MyProgressDialogEx window("Import", "Abort", nullptr);
        const QSignalSpy canceled(&window, &QProgressDialog::canceled);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window, testing::patienceMs));
        // The keys go to the window and not to a chosen widget, so they land wherever the focus
        // really is.
        QTest::keyClick(window.windowHandle(), Qt::Key_Return);
        QTest::keyClick(window.windowHandle(), Qt::Key_Space);
        QCOMPARE(canceled.count(), 0);
        QTest::keyClick(window.windowHandle(), Qt::Key_Escape);
        QCOMPARE(canceled.count(), 1);
    }

    // Takes one folder through three jobs: the first import, a rebuilding of thumbnails in a
    // subfolder, and a comparison of the catalog with the disk.
    void importRebuildSynchronize()
    {
        const CatalogFixture f;
        const QString a = addPicture(f, "p/a.jpg"), b = addPicture(f, "p/sub/b.jpg");
        const QString hidden = addPicture(f, "p/.hidden.jpg");
        QDir().mkpath(f.path("empty"));
        // With this base path p/a.jpg is looked up as "@/a.jpg" and p/sub/b.jpg as "@sub/b.jpg".
        catalogSettings().basePath = f.path("p/");

        for (const char *folder : { "p", "empty" }) {
            MyAddFolderProcess adding;
            adding.folder = f.path(folder);
            adding.catalogSize = adding.thumbSize = { 60, 60 };
            adding.startJob(nullptr);
        }
        const int id = f.db->getImageId("@sub/b.jpg");
        ZovScopedBitmap first, second;
        // The pictures are wider than high, so the width of a thumbnail tells which job made it:
        // 60 after the import, 90 after the rebuilding.
        QVERIFY(CDB::decodeThumbnail(f.db->readThumbnailText(id), &first) && first.width == 60);

        MyAddFolderProcess2 rebuilding;
        // The first folder doesn't exist. The job has to go on to the second one all the same.
        rebuilding.folders = QStringList{ f.path("vanished/"), f.path("p/sub/") };
        rebuilding.catalogSize = rebuilding.thumbSize = { 90, 90 };
        rebuilding.startJob(nullptr);
        QVERIFY(CDB::decodeThumbnail(f.db->readThumbnailText(id), &second) && second.width == 90);

        // These four entries differ in why their file might be missing: hidden but there, in a
        // folder that is gone, gone from a folder that is there, and in a folder that is there but
        // empty, as a mount point without its drive would be.
        f.rate("@/.hidden.jpg", 4);
        f.rate("/vanished/c.jpg", 2);
        f.rate("@/gone.jpg", 3);
        f.rate(f.path("empty/unmounted.jpg"), 5);
        // Leaves an unrated entry without a file and a file without an entry, so a.jpg must go
        // (-1) and renamed.jpg must come in unrated (0).
        QFile::rename(a, f.path("p/renamed.jpg"));
        for (bool onlyUnclassified : { true, false }) {
            MyAddFolderProcess3 checking;
            checking.folders = QStringList{ "/vanished/", f.path("p/"), f.path("empty/") };
            checking.onlyUnclassified = onlyUnclassified;
            checking.startJob(nullptr);
            // Both passes expect the same but for gone.jpg: its rating of 3 protects it while only
            // unclassified entries may go, and the second pass removes it. The entries of the
            // vanished and of the empty folder keep 2 and 5 even then.
            QCOMPARE(QList<int>({ f.ratingOf("@/a.jpg"), f.ratingOf("@/renamed.jpg"), f.ratingOf("@/.hidden.jpg"),
                         f.ratingOf("/vanished/c.jpg"), f.ratingOf("@/gone.jpg"),
                         f.ratingOf(f.path("empty/unmounted.jpg")) }),
                QList<int>({ -1, 0, 4, 2, onlyUnclassified ? 3 : -1, 5 }));
        }
    }

    // A job that can't store its results has to say so exactly once, and not fall silent or repeat
    // the message.
    void aFullDiskIsTold()
    {
        const CatalogFixture f;
        MyAddFolderProcess adding;
        adding.folder = QFileInfo(addPicture(f, "p/a.jpg")).path();
        int warnings = 0;
        testing::whenShown<QMessageBox>(&adding, [&](QMessageBox *box) {
            ++warnings;
            box->accept();
        });
        // Stands after the picture is saved and just before the job, so only the job meets it.
        const testing::FullDisk full;
        adding.startJob(nullptr);
        QCOMPARE(warnings, 1);
    }

    // Names the same folder of 100 pictures 100000 times, which makes ten million files. The job
    // can't get through them in the time of a test, so it returns early only if closing the window
    // stops it.
    void abortEndsAJob()
    {
        const CatalogFixture f;
        for (int i = 0; i < 100; ++i)
            addPicture(f, QString("p/%1.jpg").arg(i));
        MyAddFolderProcess2 process;
        for (int i = 0; i < 100000; ++i)
            process.folders.append(f.path("p/"));
        process.catalogSize = process.thumbSize = { 60, 60 };
        // The process is also the context object, so the lambda runs in the thread in which that
        // object was made, where widgets may be touched. If no window is open yet, the next
        // finished file tries again.
        connect(&process, &CatalogFolderProcess::fileDone, &process, [] {
            if (QWidget *dialog = QApplication::activeModalWidget())
                dialog->close();
        });
        process.startJob(nullptr);
        QVERIFY(process.isFinished());
    }

    // Starts with six entries, five of them without a file. The first pass may take only the
    // unrated gone.jpg, which leaves 5. The second may take one of the four rated ones, which
    // leaves 4, as an unplugged drive, another base path or a drive letter doesn't prove that a
    // file is lost.
    void orphans()
    {
        const CatalogFixture f;
        const QString there = addPicture(f, "p/there.jpg");
        f.rate(there, 0);
        f.rate(f.path("p/gone.jpg"), 0);
        f.rate("/vanished/rated.jpg", 3);
        f.rate("/media/nobody/unplugged/rated.jpg", 3);
        f.rate("@below another base/rated.jpg", 3);
        f.rate("D:/Photos/rated.jpg", 3);
        for (bool onlyUnclassified : { true, false }) {
            MyProcess process;
            process.options.orphanedFile = process.options.orphanedFolder = true;
            process.onlyUnclassified = onlyUnclassified;
            // Searched anew in both passes, because the first one changes what is in the catalog.
            // The search knows only the options; onlyUnclassified is applied by the process
            // itself.
            process.orphans
                = *askDiskForMany({}, [&](LongWork &work) { return findCatalogOrphans(process.options, work); });
            run(process);
            QCOMPARE(f.number("SELECT count(*) FROM Images"), onlyUnclassified ? 5 : 4);
        }
        QCOMPARE(f.ratingOf(there), 0);
    }

    // Writes marks from the catalog into a file, makes the catalog differ from it, and reads them
    // back, first gently and then with the file winning.
    void catalogToFilesAndBack()
    {
        const CatalogFixture f;
        const QString known = addPicture(f, "p/sub/a.jpg"), unknown = addPicture(f, "p/b.jpg");
        // This picture isn't in the catalog, so the job has to leave its bytes alone.
        const QByteArray unknownBefore = testing::readFile(unknown);
        const int id = f.rate(known, 4);
        f.db->addImageKeywords(id, { "Places|Paris" }, 1, false);
        QCOMPARE(failuresOf(updateFilesFromCatalog, f.path("")), QStringList());
        QCOMPARE(XmpMetadata(known).values("lr.hierarchicalSubject"), QStringList("Places|Paris"));
        QCOMPARE(testing::readFile(unknown), unknownBefore);

        // From here on the file has the rating 4 and the keyword Paris, the catalog has the rating
        // 1 and no keyword.
        f.db->clearImageTags(id);
        f.db->setRatingById(id, 1);
        // The keyword comes into the catalog only with importKeywords. The rating stays at 1 in
        // both rounds, and the file is returned as one whose marks differ.
        for (bool import : { false, true }) {
            MyThumbSettings::instance()->metadataOptions.importKeywords = import;
            const auto others = askDiskForMany({}, MyUpdateDatabaseProcess({ known }));
            QCOMPARE(f.db->getImagesTagLabels({ id }), import ? QStringList("Paris") : QStringList());
            QCOMPARE(others, QStringList(known));
            QCOMPARE(f.ratingOf(known), 1);
        }
        // With true as second argument the file's 4 replaces the 1. After that a run over the
        // whole folder has no differing file to return.
        askDiskForMany({}, MyUpdateDatabaseProcess({ known }, true));
        QCOMPARE(f.ratingOf(known), 4);
        QCOMPARE(askDiskForMany({}, MyUpdateDatabaseProcess({ f.path("p") })), QStringList());
    }

    void aSidecarKeepsItsOwnValues()
    {
        const CatalogFixture f;
        const QString picture = addPicture(f, "a.jpg");
        MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        // The options are shared by the whole program. The rollback restores the first value at
        // the end of the test, whatever is assigned in between.
        const QScopedValueRollback<bool> embedded(options.updateSidecar, false);
        QVERIFY(writeXmpFieldsToFile(picture, { { "photoshop.City", "Old" } }, 0, options));
        options.updateSidecar = true;
        // Now the picture says Old and the sidecar says New. Writing the rating 2 must change the
        // sidecar alone in this one point and not refill it from the picture.
        QVERIFY(writeXmpFieldsToFile(picture, { { "photoshop.City", "New" } }, 0, options));

        f.rate(picture, 2);
        QCOMPARE(failuresOf(updateFilesFromCatalog, f.path("")), QStringList());
        const XmpMetadata sidecar(f.path("a.xmp"));
        QCOMPARE(sidecar.rating(), 2);
        QCOMPARE(sidecar.value("photoshop.City"), "New");
    }

    void aSidecarHidesNoMarks()
    {
        const CatalogFixture f;
        const QString picture = addPicture(f, "a.jpg");
        MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        const QScopedValueRollback<bool> beside(options.updateSidecar, true);
        QVERIFY(writeXmpFieldsToFile(picture, { { "xmp.Rating", 4 }, { "photoshop.City", "Rome" } }, 0, options));
        // The sidecar with the rating 4 stays on the disk, but marks go into the picture from now
        // on.
        options.updateSidecar = false;

        const int id = f.rate(picture, 5);
        f.db->addImageKeywords(id, { "Places|Paris" }, 1, false);
        QCOMPARE(failuresOf(updateFilesFromCatalog, f.path("")), QStringList());
        QCOMPARE(XmpMetadata(picture).rating(), 5);
        QCOMPARE(XmpMetadata(f.path("a.xmp")).value("photoshop.City"), "Rome");
        // Reads the file back with its values winning. The result has to be the 5 just written
        // into the picture and not the 4 first put into the sidecar.
        askDiskForMany({}, MyUpdateDatabaseProcess({ picture }, true));
        QCOMPARE(f.ratingOf(picture), 5);
        QCOMPARE(f.db->getImagesTagLabels({ id }), QStringList("Paris"));
    }

    // Imports a list of categories, exports it in three formats and expects the text back byte for
    // byte.
    void categoriesFile()
    {
        const CatalogFixture f;
        // The export is compared with the whole of text, so no other category may be there.
        f.db->deleteAllTags();
        // Starts with a UTF-8 byte order mark. Tabs give the level, and brackets mark a category
        // as hidden, so Lobby lies in the hidden Hotels, which lies in Trips.
        const QByteArray text = "\xEF\xBB\xBFP\"ets & Co\r\nTrips\r\n\t[Hotels]\r\n\t\tLobby\r\n\tRome\r\n";
        // The name in braces is another word for Rome. The import puts it into corrections, and
        // the exported text must come out without it.
        testing::writeFile(f.path("in.txt"), text + "\t{roma}\n");
        MyImportCategoriesProcess import(f.path("in.txt"));
        run(import);
        QCOMPARE(import.corrections.value("roma"), "Rome");
        CategoryManager::instance()->updateModel();

        // The last name lies in a folder that doesn't exist, so that export must report a failure.
        for (const char *name : { "out.txt", "out.json", "out.xml", "missing/out.txt" }) {
            MyExportCategoriesProcess process(f.path(name));
            run(process);
            QCOMPARE(process.succeeded, QFile::exists(f.path(name)));
        }
        MyExportCategoriesProcess stopped(f.path("out.txt"));
        // Cancelled before it starts, the export must leave the out.txt of the earlier run
        // complete.
        stopped.cancel();
        run(stopped);
        QCOMPARE(testing::readFile(f.path("out.txt")), text);
        // Skips the three bytes of the byte order mark, which come before the JSON text.
        const QJsonDocument json = QJsonDocument::fromJson(testing::readFile(f.path("out.json")).mid(3));
        QCOMPARE(json["keywords"][0]["label"].toString(), "P\"ets & Co");
        QCOMPARE(json["keywords"][1]["child"][0]["hidden"].toString(), "true");
        QVERIFY(testing::readFile(f.path("out.xml")).contains("\t<Keyword label=\"P&quot;ets &amp; Co\" />\n"));

        // A lone E9 byte is no valid UTF-8, so the import has to take the text as a single-byte
        // encoding, where it is é.
        testing::writeFile(f.path("old.txt"), "Caf\xE9\r\n");
        run(MyImportCategoriesProcess(f.path("old.txt")));
        QVERIFY(f.db->getTagIdByLabel("Café") > 0);
    }

    void catalogFile()
    {
        const CatalogFixture f;
        // An ampersand has to be escaped in XML, and the control character isn't allowed there at
        // all. Both must survive the way out and back, or the file isn't found again.
        const QString path = addPicture(f, "p/a&b\x01.jpg");
        f.db->addImageKeywords(f.rate(path, 2), { "Family\x02|", "Places|Paris" }, 1, false);
        // This file was never made. The JSON list must name it beside the picture, hence 2
        // entries, while the import of the XML list below must find no file missing.
        f.rate("/p/uncategorized.jpg", 1);
        run(MyExportCatalogProcess(f.path("out.xml"), true, false));
        run(MyExportCatalogProcess(f.path("out.json"), true, true));
        const QJsonDocument json = QJsonDocument::fromJson(testing::readFile(f.path("out.json")).mid(3));
        QCOMPARE(json["filelist"].toArray().size(), 2);
        QCOMPARE(json["filelist"][0]["rating"].toInt(), 2);

        const QByteArray xml = testing::readFile(f.path("out.xml"));
        // Ends in the middle of the list. The import has to report a failure and leave the number
        // of categories at 2.
        testing::writeFile(f.path("cut.xml"), xml.left(xml.indexOf("Places")));
        QVERIFY(!askDiskForMany({}, MyImportCatalogProcess(f.path("cut.xml")))->succeeded);
        QCOMPARE(f.number("SELECT count(*) FROM TagsTree"), 2);

        f.db->emptyDatabase(false, true);
        const auto imported = askDiskForMany({}, MyImportCatalogProcess(f.path("out.xml")));
        QVERIFY(imported->succeeded);
        QCOMPARE(imported->missingFiles, 0);
        QCOMPARE(f.number("SELECT count(*) FROM TagsTree WHERE TagID>15"), 2);
        QCOMPARE(f.ratingOf(path), 2);
    }

    // Plays a move to another computer: the pictures get another place, and the catalog there
    // already knows them with marks of its own. The import has to find the files and add to those
    // marks, not replace them.
    void anImportAdds()
    {
        const CatalogFixture f;
        const QString path = addPicture(f, "anna/Photos/2024/a\x01.jpg");
        const int id = f.rate(path, 2);
        f.db->addImageKeywords(id, { "Pets|" }, 1, false);
        f.db->addImagesToAlbum({ id }, f.db->addAlbum("Trip"));
        run(MyExportCatalogProcess(f.path("absolute.xml"), true, true));
        catalogSettings().basePath = f.path("anna/Photos/");
        // Rewrites the stored folders to begin with "@", so the second list is relative to the
        // base path, unlike the first.
        f.db->relocateFolders(catalogSettings().basePath, "@");
        run(MyExportCatalogProcess(f.path("base.xml"), true, true));

        // On the other computer
        for (const char *place : { "absolute.xml Photos", "base.xml Pictures" }) {
            // The pair gives the list and the folder name used under bob. The absolute list names
            // anna/Photos/2024 and must find bob/Photos/2024; the relative one must do so even
            // under Pictures.
            const QString base = f.path("bob/" + QString(place).section(' ', 1) + '/');
            catalogSettings().basePath = base;
            QDir().mkpath(base);
            QVERIFY(QDir().rename(QFileInfo(path).path(), base + "2024"));
            f.db->emptyDatabase(false, true);
            // What the other catalog has already: the rating 5 must win over the 2 of the list,
            // and Family must stay beside Pets.
            f.db->addImageKeywords(f.rate("@2024/a\x01.jpg", 5), { "Family|" }, 1, false);
            const QString list = f.path(QString(place).section(' ', 0, 0));
            QCOMPARE(askDiskForMany({}, MyImportCatalogProcess(list))->missingFiles, 0);
            const int there = f.db->getImageId("@2024/a\x01.jpg");
            QStringList labels = f.db->getImagesTagLabels({ there });
            labels.sort();
            QCOMPARE(labels, QStringList({ "Family", "Pets" }));
            QCOMPARE(f.db->getRating(there), 5);
            QCOMPARE(f.db->getAlbumImages(f.db->getAlbumId("Trip")).size(), 1);
            // Puts the folder back where the next round takes it from.
            QVERIFY(QDir().rename(base + "2024", QFileInfo(path).path()));
        }
    }

    void anImportBringsWhatWasSetOverTheMarksOfTheFile()
    {
        const CatalogFixture f;
        const QString path = addPicture(f, "a.jpg");
        QVERIFY(writeXmpFieldsToFile(path, { { "xmp.Rating", 3 } }, 0, MyThumbSettings::instance()->metadataOptions));
        askDiskForMany({}, MyUpdateDatabaseProcess({ path }));
        QCOMPARE(f.ratingOf(path), 3);
        f.rate(path, 5);
        run(MyExportCatalogProcess(f.path("out.xml"), true, true));
        f.db->emptyDatabase(false, true);
        // The file says 3 and the list 5, so the first import gives 5. Then the user sets 4, and a
        // second import of the same list must keep it.
        for (int expected : { 5, 4 }) {
            askDiskForMany({}, MyImportCatalogProcess(f.path("out.xml")));
            QCOMPARE(f.ratingOf(path), expected);
            f.rate(path, 4);
        }
    }

    void anImportShowsInTheOpenLists()
    {
        const CatalogFixture f;
        f.rate(addPicture(f, "p/a.jpg"), 2);
        run(MyExportCatalogProcess(f.path("out.xml"), true, true));
        f.db->emptyDatabase(false, true);
        ItemModel model;
        model.setThumbnailsEnabled(true);
        model.openFolder(f.path("p/"));
        const ItemData *item = model.itemAt(model.findRow("a.jpg"));
        QVERIFY(item);
        // Waits until the item has loaded its state from before the import. Otherwise a late first
        // loading could bring the rating and hide that the open list wasn't told.
        QTRY_VERIFY(item->ensureInfo());

        QObject scope;
        testing::whenShown<QFileDialog>(&scope, [&](QFileDialog *dialog) {
            // This is the name of the input field in Qt's own file dialog, so the test needs that
            // one and not the dialog of the system.
            dialog->findChild<QLineEdit *>("fileNameEdit")->setText(f.path("out.xml"));
            // accept() is protected in QFileDialog but public in QDialog. The call is virtual, so
            // the file dialog's own version still runs.
            static_cast<QDialog *>(dialog)->accept();
        });
        testing::whenShown<QMessageBox>(&scope, [](QMessageBox *box) { box->button(QMessageBox::Ok)->click(); });
        runCatalogImport(nullptr);
        QCOMPARE(item->rating(), 2);
        QTRY_VERIFY(item->ensureInfo());
    }

    void anExportAsksBeforeItReplaces()
    {
        const CatalogFixture f;
        const QString path = f.path("out.xml");
        testing::writeFile(path, "letter");
        // No comes first, since the second round needs the file still untouched to show that Yes
        // replaces it.
        for (const auto answer : { QMessageBox::No, QMessageBox::Yes }) {
            QObject scope;
            testing::whenShown<QDialog>(&scope, [path](QDialog *dialog) {
                dialog->findChild<QLineEdit *>("leFilename")->setText(path);
                dialog->accept();
            });
            testing::whenShown<QMessageBox>(&scope, [=](QMessageBox *box) { box->button(answer)->click(); });
            runCatalogExport(nullptr);
            QCOMPARE(testing::readFile(path) == "letter", answer == QMessageBox::No);
        }
    }

    void classicDatabases()
    {
        const CatalogFixture f;
        // The backslash belongs to the file name here and must not be taken for a separator of
        // folders.
        const QString path = addPicture(f, "p/back\\slash.jpg");
        SqlConnection classic;
        classic.open(f.path("category.db").toUtf8(), SqlConnection::Access::create);
        // The first name is stored as bytes in a single-byte encoding and has to arrive as Café.
        // The third row uses the number 1 again and puts it below 2, which itself lies below 1, so
        // an import that follows parents blindly would never end.
        classic.exec("CREATE TABLE t1(i, f, pi, ci, ni); CREATE TABLE t2(i, f); CREATE TABLE t3([if], ic);"
                     "INSERT INTO t1 VALUES(1, x'436166e9', -1, 0, 0), (2, 'Inner', 1, 0, 0), (1, 'Loop', 2, 0, 0);"
                     "INSERT INTO t2 VALUES(2, 'C:\\gone.jpg'); INSERT INTO t3 VALUES(1, 2), (2, 2);");
        classic.query("INSERT INTO t2 VALUES(1, ?)", { path });

        QVERIFY(!importClassicCategories(path));
        // The second run finds everything there already and must double nothing: the tree has 19
        // entries after both, and Inner has one image, as C:\gone.jpg doesn't exist.
        for (int time = 0; time < 2; ++time)
            QVERIFY(importClassicCategories(f.path("category.db")));
        QCOMPARE(f.db->getTagParent(f.db->getTagIdByLabel("Inner")), f.db->getTagIdByLabel("Café"));
        QCOMPARE(f.db->getTagTree(false).size(), 19);
        QCOMPARE(f.db->getImagesWithTag(f.db->getTagIdByLabel("Inner"), CDB::WholeCatalog, {}).size(), 1);

        f.rate("C:\\Old/a.jpg", 5);
        QList<ClassicRating> ratings;
        QVERIFY(readClassicRatings(f.path(), ratings) && !readClassicRatings(path, ratings));
        // The failed second reading must leave the list as it was. value(0) gives an empty entry
        // instead of a crash if nothing was read.
        QCOMPARE(ratings.value(0).folder, "C:/Old/");
    }

    void settingsPage()
    {
        const CatalogFixture f;
        f.rate("/a/1", 1);
        f.rate("/b/1", 1);
        f.rate("/b/2", 1);
        // The folder without a final slash gets one when the page is stored, while the asterisk
        // stays. The flags belong to the folders by position, so their order must not change.
        catalogSettings().folder = QStringList{ "*", "/photos" };
        catalogSettings().folderFlag = { false, true };
        DlgSettingsCache page;
        page.load();
        const QTreeWidgetItem *first = page.findChild<QTreeWidget *>("twCacheList")->topLevelItem(0);
        QCOMPARE(first->text(0), "/b/");
        // The number of files is filled in after loading, so the test waits for it.
        QTRY_COMPARE(first->text(1), "2");
        page.store();
        QCOMPARE(catalogSettings().folder, QStringList({ "*", "/photos/" }));
        QCOMPARE(catalogSettings().folderFlag, QList<bool>({ false, true }));
        QCOMPARE(QString(catalogSettings().basePath), "/");
    }

    // Changes the base path several times and expects the marks at the same files. With the base p
    // the picture is stored as "@sub/a.jpg"; if that text merely stayed when q becomes the base,
    // its rating would jump to q/sub/a.jpg.
    void marksStayWithTheirFiles()
    {
        const CatalogFixture f;
        const auto rating = [&](const QString &path) {
            const QFileInfo file(path);
            return f.db->getRating(f.db->getImageId(file.filePath()));
        };
        const QString mine = addPicture(f, "p/sub/a.jpg"), other = addPicture(f, "q/sub/a.jpg");
        const QString deeper = addPicture(f, "p/sub/sub/a.jpg");
        f.rate(mine, 3);
        f.rate(deeper, 4);
        for (const char *base : { "p", "q", "p/sub", "p", "" }) {
            setBasePath(*base ? f.path(base) : QString(), QMessageBox::Yes);
            QCOMPARE(QList<int>({ rating(mine), rating(deeper), rating(other) }), QList<int>({ 3, 4, -1 }));
        }
        setBasePath(f.path("p"), QMessageBox::No);
        QCOMPARE(QString(catalogSettings().basePath), "/");

        // The folder itself has got another place.
        setBasePath(f.path("p"), QMessageBox::Yes);
        // Now p itself is gone from the disk. The same answer has to carry the marks along, so the
        // 3 of p/sub/a.jpg is found at moved/sub/a.jpg.
        QVERIFY(QDir().rename(f.path("p"), f.path("moved")));
        setBasePath(f.path("moved"), QMessageBox::Yes);
        QCOMPARE(rating(f.path("moved/sub/a.jpg")), 3);
    }

    // Moves entries from p to p/sub by where the files really are. both.jpg exists in both places
    // and is rated in both afterwards, old.jpg stays at its file, nowhere.jpg moves, and new.jpg
    // loses its old entry while the 5 already at the new place wins over the 3.
    void relocatingLeavesWhatIsThere()
    {
        const CatalogFixture f;
        for (const char *name : { "p/both.jpg", "p/old.jpg", "p/sub/both.jpg", "p/sub/new.jpg" })
            addPicture(f, name);
        for (const char *name : { "p/both.jpg", "p/old.jpg", "p/new.jpg", "p/nowhere.jpg" })
            f.rate(f.path(name), 3);
        f.rate(f.path("p/sub/new.jpg"), 5);
        LongWork progress;
        // Runs outside the main thread. The immediate join keeps the captured references alive and
        // makes sure that the ratings are read after the end.
        std::thread(withSettings([&] { relocateCatalogFolders(f.path("p/"), f.path("p/sub/"), progress); })).join();
        QList<int> ratings;
        for (const char *name : { "p/both.jpg", "p/old.jpg", "p/new.jpg", "p/nowhere.jpg", "p/sub/both.jpg",
                 "p/sub/old.jpg", "p/sub/new.jpg", "p/sub/nowhere.jpg" })
            ratings.append(f.ratingOf(f.path(name)));
        QCOMPARE(ratings, QList<int>({ 3, 3, -1, -1, 3, -1, 5, 3 }));
    }
};

TEST_CLASS(CatalogJobsTest)
#include "catalogjobs_test.moc"
