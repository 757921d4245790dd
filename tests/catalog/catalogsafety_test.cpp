// Old, foreign, damaged, locked and full catalogs, several threads, and a program that is killed.
#include "core/jobsettings.h"
#include "image/zovfileinfo.h"
#include "platform/filestamp.h"
#include "tests/catalog/catalogfixture.h"

#include <QRandomGenerator>
#include <QScopedValueRollback>

#include <sqlite3.h>

#include <csignal>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

// Uses a connection of its own, so a test can lay down a file before CDB opens it. True only if
// the file opens and the statements return 0.
static bool runSql(const QString &path, const QByteArray &statements)
{
    SqlConnection connection;
    return connection.open(path.toUtf8(), SqlConnection::Access::create) && !connection.exec(statements.constData());
}

// Builds the script for a catalog of the given version. Some rows point nowhere on purpose: image
// 2 lies in folder 9, tag links name tag 9 and image 9, and an album link names album 8. An
// upgrade has to cope with these.
static QByteArray oldCatalog(const QByteArray &version)
{
    const QByteArray common = "CREATE TABLE DBInfo(Version VARCHAR(16)); INSERT INTO DBInfo VALUES('" + version
        + "');"
          "CREATE TABLE Folders(FolderID INTEGER PRIMARY KEY AUTOINCREMENT, Pathname TEXT NOT NULL UNIQUE);"
          "CREATE TABLE Images(ImageID INTEGER PRIMARY KEY, FolderID, Filename, Size, ModifiedDate, Rating, Color, Meta);"
          "CREATE TABLE ImagesInfo(ImageID INTEGER PRIMARY KEY, Width, Height, Orient, Format, Depth);"
          "CREATE TABLE Extra(ImageID, Prop, Value); CREATE TABLE TagsTree(ImageID, TagID);"
          "CREATE TABLE Tags(TagID INTEGER PRIMARY KEY AUTOINCREMENT, Label, ParentID, ID);"
          "CREATE TRIGGER delete_file DELETE ON Images BEGIN DELETE FROM TagsTree WHERE ImageID=OLD.ImageID; END;"
          "INSERT INTO Folders VALUES(1, '/p/'); INSERT INTO Tags VALUES(1, 'Dog', -1, 0);"
          "INSERT INTO Images VALUES(1, 1, 'a', 1, 0, 4, 0, NULL), (2, 9, 'orphan', 1, 0, 0, 0, NULL);"
          "INSERT INTO TagsTree VALUES(1, 1), (1, 9), (9, 1); INSERT INTO ImagesInfo VALUES(1, 2, 3, 1, 'x', 8);";
    // The 2.05 layout keeps its thumbnails in the main file and has no albums; the other versions
    // get albums and ImagesProp instead.
    if (version == "2.05")
        return common + "CREATE TABLE Datas(ImageID, Created, Size, Data); INSERT INTO Datas VALUES(1, 5, 6, 'x');";
    return common
        + "CREATE TABLE Albums(AlbumID INTEGER PRIMARY KEY, AlbumName); INSERT INTO Albums VALUES(7, 'Tag');"
          "CREATE TABLE AlbumsLink(AlbumID, ImageID); INSERT INTO AlbumsLink VALUES(7, 1), (8, 1);"
          "CREATE TABLE ImagesProp(ImageID INTEGER NOT NULL REFERENCES Images(ImageID) ON DELETE CASCADE, Prop, Value);"
          "INSERT INTO ImagesProp VALUES(1, 1, 'Ann');";
}

// Where a slot has to know what is really stored, it reads the file as bytes or through a second
// SqlConnection, because the shared CDB also sees its own uncommitted work.
class CatalogSafetyTest : public QObject {
    Q_OBJECT

    static QStringList backupsOf(const CatalogFixture &f) { return QDir(f.folder.path()).entryList({ "Lumora-*.db" }); }

    // Rates one file after the other beside a loader that never commits, and tells each rating that is stored.
    [[noreturn]] static void rateUntilKilled(const CatalogFixture &f, const QString &folder, int pipe)
    {
        // Opened only here, in the child, because an SQLite connection must not be carried across
        // fork(). The loader thread is started here for a like reason: fork() copies only the
        // calling thread.
        f.db->open();
        std::thread(withSettings([&] {
            f.db->beginTransaction();
            for (int i = 0;; ++i) {
                f.db->storeFile(folder + "loaded" + QString::number(i), f.date, 1, nullptr, f.noPicture(), 0);
                std::this_thread::yield();
            }
        })).detach();
        for (int i = 0;; ++i) {
            // The number goes out only after rate() has returned, so each number in the pipe
            // stands for a rating that must survive. A write this small is atomic, so a kill
            // cannot leave half a number. _exit() skips the exit handlers inherited from the
            // parent.
            if (f.rate(folder + QString::number(i), 1 + i % 5) < 0 || write(pipe, &i, sizeof i) < 0)
                _exit(1);
        }
    }

private slots:
    void upgrade_data()
    {
        QTest::addColumn<QByteArray>("version");
        for (const char *version : { "2.05", "2.06", "2.07" })
            QTest::newRow(version) << QByteArray(version);
    }

    void upgrade()
    {
        QFETCH(QByteArray, version);
        // Starts closed, so that the old file is in place before CDB opens anything.
        const CatalogFixture f(CatalogFixture::Closed);
        QVERIFY(runSql(f.path(), oldCatalog(version)));
        QCOMPARE(CDB::checkDatabaseVersion(), CDB::NeedsUpgrade);
        QVERIFY(CDB::backupDatabaseFile() && f.db->open());
        QCOMPARE(f.db->upgradeDatabase(true), 0);
        QCOMPARE(CDB::checkDatabaseVersion(), CDB::UsableVersion);

        QCOMPARE(f.ratingOf("/p/a"), 4);
        QCOMPARE(f.db->getImagesTagLabels({ 1 }), QStringList("Dog"));
        // Zero means that the upgrade has removed or repaired the rows that pointed nowhere.
        QCOMPARE(f.number("SELECT count(*) FROM pragma_foreign_key_check"), 0);
        // The single thumbnail of 2.05 has to arrive in the separate thumbnail file; for the later
        // versions the one ImagesProp row has to be kept.
        QCOMPARE(
            f.number(version == "2.05" ? "SELECT count(*) FROM Thumbs.Datas" : "SELECT count(*) FROM ImagesProp"), 1);
        // In 2.06 and 2.07 image 1 is already linked to an album, in 2.05 to none. The count must
        // be 1 either way, so the link to the missing album 8 may not add to it.
        f.db->setTaggedById(1, true);
        QCOMPARE(f.db->getAlbumImageCount(), 1);
        // Deleting the image must take its tag link along. Zero also shows that the link of the
        // missing image 9 did not survive the upgrade.
        f.db->deleteImageById(1);
        QCOMPARE(f.number("SELECT count(*) FROM TagsTree"), 0);
    }

    void failedUpgradeChangesNothing()
    {
        const CatalogFixture f(CatalogFixture::Closed);
        // Without the Extra table the upgrade runs into an error.
        QVERIFY(runSql(f.path(), oldCatalog("2.07") + "DROP TABLE Extra;") && f.db->open());
        QCOMPARE(f.db->upgradeDatabase(false), 22);
        QCOMPARE(CDB::checkDatabaseVersion(), CDB::NeedsUpgrade);
        // Both images are still there, the orphan included, so a failed upgrade may not leave its
        // tidying behind.
        QCOMPARE(f.number("SELECT count(*) FROM Images"), 2);
    }

    void newerCatalogIsLeftAlone()
    {
        const CatalogFixture f(CatalogFixture::Closed);
        QVERIFY(runSql(f.path(), oldCatalog("2.10")));
        // The whole file is compared byte for byte, so even a harmless write by the version check
        // or by open() would show.
        const QByteArray before = testing::readFile(f.path());
        QCOMPARE(CDB::checkDatabaseVersion(), CDB::TooNew);
        QVERIFY(!f.db->open());
        QCOMPARE(f.rate("/p/a", 1), -1);
        QCOMPARE(testing::readFile(f.path()), before);
    }

    void unusableCatalogIsKept_data()
    {
        QTest::addColumn<bool>("isDatabase");
        QTest::newRow("unknown version") << true;
        QTest::newRow("noise") << false;
    }

    void unusableCatalogIsKept()
    {
        QFETCH(bool, isDatabase);
        const CatalogFixture f;
        // Version 3.00 counts as unknown, unlike 2.10, which is too new and left in place. The
        // thumbnail row is there to show below that the old thumbnails go as well.
        f.db->exec("INSERT INTO Thumbs.Datas VALUES(1, 1, 'x'); UPDATE DBInfo SET Version='3.00'");
        f.db->close();
        if (!isDatabase)
            testing::writeFile(f.path(), QByteArray(9000, 'n'));
        // Read after close(), when nothing is pending any more, so these bytes are what the kept
        // copy must hold.
        const QByteArray before = testing::readFile(f.path());

        QVERIFY(f.db->open());
        // open() succeeds with a fresh catalog, and replacedCatalog names the file under which the
        // old one was kept.
        QCOMPARE(f.db->replacedCatalog, f.path(backupsOf(f).value(0)));
        QCOMPARE(testing::readFile(f.db->replacedCatalog), before);
        QCOMPARE(f.db->getTagTree(false).size(), 15);
        // Thumbnails are tied to image IDs, which the new catalog gives out afresh, so old ones
        // would turn up at the wrong images.
        QCOMPARE(f.number("SELECT count(*) FROM Thumbs.Datas"), 0);
    }

    void theNewestUsableBackupIsNamed()
    {
        const CatalogFixture f;
        f.rate("/p/a", 1);
        QCOMPARE(CDB::newestBackup(), "");
        // Copying them to another computer has mixed up their times.
        int age = 0;
        for (const char *name : { "Lumora-2024_01_01.db", "Lumora-2024_01_02.db" }) {
            QVERIFY(CDB::copyDatabaseTo(f.path(name)));
            // age is 0 and then 1, so the copy named 01_01 gets today's time and 01_02
            // yesterday's. Going by file time would choose the wrong one; the date in the name has
            // to decide.
            const QDateTime copied = QDateTime::currentDateTime().addDays(-age++);
            platform::setFileTimes(f.path(name), 0, platform::fileTime(copied));
        }
        // This name is the newest of all, but the content is no database, so the search has to
        // pass over it.
        testing::writeFile(f.path("Lumora-2024_01_03.db"), QByteArray(9000, 'n'));
        QCOMPARE(CDB::newestBackup(), f.path("Lumora-2024_01_02.db"));
    }

    void damageIsFound()
    {
        const CatalogFixture f;
        f.rate("/p/a", 1);
        QString report;
        QVERIFY(f.db->checkIntegrity(report) == 0 && report == "ok");
        // SQLite counts pages from 1, so with pages of 8192 bytes page 5 starts at byte 32768.
        // Only the root page of Images is hit, which lets open() succeed and the damage show up
        // later.
        const int page = f.number("SELECT rootpage FROM sqlite_master WHERE name='Images'");
        // The file is rewritten only while CDB is closed; an open connection could still serve the
        // undamaged page from its cache.
        f.db->close();
        testing::writeFile(f.path(), testing::readFile(f.path()).replace((page - 1) * 8192, 200, QByteArray(200, 'n')));

        QList<int> failures;
        f.db->setFailureHandler([&](int code) { failures.append(code); });
        QVERIFY(f.db->open());
        f.db->checkIntegrity(report);
        QVERIFY(report != "ok");
        QCOMPARE(f.rate("/p/a", 2), -1);
        // The integrity check and the failed rating both meet the damage, but the handler must be
        // called just once.
        QCOMPARE(failures, QList<int>({ SQLITE_CORRUPT }));
    }

    void lockedCatalog()
    {
        const CatalogFixture f;
        const int id = f.rate("/p/a", 1);
        QList<int> failures;
        f.db->setFailureHandler([&](int code) { failures.append(code); });
        SqlConnection other;
        QVERIFY(other.open(f.path().toUtf8(), SqlConnection::Access::existing));

        QCOMPARE(other.exec("BEGIN EXCLUSIVE"), 0);
        // The lock goes away after 200 ms, so setRatingById() succeeds only if it waits instead of
        // giving up at once.
        std::thread release([&] {
            QThread::msleep(200);
            other.exec("COMMIT");
        });
        // The result is checked after join(), because a failing QVERIFY returns from the slot, and
        // destroying a thread that is still joinable ends the program.
        const bool waitedForIt = f.db->setRatingById(id, 2);
        release.join();
        QVERIFY(waitedForIt);

        QCOMPARE(other.exec("BEGIN EXCLUSIVE"), 0);
        // A locked catalog must not be taken for a broken one: open() still succeeds, and further
        // down no backup may have appeared.
        QVERIFY(f.db->open());
        bool ok = true;
        f.db->getImagesTags({ id }, &ok);
        QVERIFY(!ok && !f.db->setRatingById(id, 3));
        // Both the read and the write have failed by now, but the lock is reported once.
        QCOMPARE(failures, QList<int>({ SQLITE_BUSY }));

        other.exec("COMMIT");
        QCOMPARE(f.ratingOf("/p/a"), 2);
        // 0 rather than -1 shows that the thumbnail file is attached again, although open() ran
        // while the catalog was locked.
        QCOMPARE(f.number("SELECT count(*) FROM Thumbs.Datas"), 0);
        QVERIFY(backupsOf(f).isEmpty());
    }

    void fullDisk()
    {
        const CatalogFixture f;
        f.rate("/p/kept", 4);
        QList<int> failures;
        f.db->setFailureHandler([&](int code) { failures.append(code); });
        // SQLite does not go below the current size of the file, so a limit of 1 means that it
        // cannot grow any further, just as on a full disk.
        f.number("PRAGMA max_page_count=1");

        QHash<QString, int> ids;
        f.db->beginTransaction();
        // Names of over 500 characters fill the free pages quickly, so the loop ends at the first
        // failure, long before 1000.
        for (int i = 0; failures.isEmpty() && i < 1000; ++i) {
            const QString path = "/p/" + QString::number(i) + QString(500, 'x');
            ids.insert(path, f.rate(path, 1));
        }
        f.db->commitTransaction();
        QCOMPARE(failures.value(0), SQLITE_FULL);

        f.number("PRAGMA max_page_count=100000");
        const int newId = f.rate("/p/later", 2);
        // Callers may still hold IDs from the failed transaction. A later file must not be given
        // one of them, or it would be mistaken for another image.
        QVERIFY(newId > 0 && !ids.values().contains(newId));
        QCOMPARE(f.ratingOf("/p/kept"), 4);
    }

    void transactionsNest()
    {
        const CatalogFixture f;
        // A second connection sees committed rows only; -1 would mean that the query itself
        // failed.
        const auto filesOnDisk = [&] {
            SqlConnection other;
            int count = -1;
            other.open(f.path().toUtf8(), SqlConnection::Access::existing);
            other.query("SELECT count(*) FROM Images", {}, [&](const SqlRow &row) { count = row.integer(0); });
            return count;
        };
        f.db->beginTransaction();
        {
            // The end of this scope must not commit, because the outer transaction is still open;
            // the count of 0 below checks that.
            const CatalogTransaction inner(f.db);
            f.rate("/p/a", 1);
        }
        QCOMPARE(filesOnDisk(), 0);
        // close() stores the open work rather than dropping it, so the row is visible before the
        // outer commit is called.
        f.db->close();
        QCOMPARE(filesOnDisk(), 1);
        // Pairs with beginTransaction() above, although close() has already stored everything.
        f.db->commitTransaction();
    }

    void threadsKeepTheirRows()
    {
        const CatalogFixture f;
        std::vector<std::thread> threads;
        for (int t = 0; t < 4; ++t) {
            threads.emplace_back(withSettings([&, t] {
                const CatalogTransaction transaction(f.db);
                for (int i = 0; i < 200; ++i) {
                    const QString name = QString("%1-%2").arg(t).arg(i);
                    // All four threads use the same 200 folders and the same parent tag, so they
                    // compete to create them, while each file name, such as 2-17, belongs to one
                    // thread.
                    f.db->addImageKeywords(f.rate(QString("/%1/").arg(i) + name, 1), { "Shared|" + name }, 1, false);
                }
            }));
        }
        for (std::thread &thread : threads)
            thread.join();
        // Counts images whose tag carries their own file name, so an ID mixed up between threads
        // lowers the result. The inner SELECT yields a single parent, so a second "Shared" would
        // also bring it below 4 * 200 = 800.
        QCOMPARE(f.number("SELECT count(*) FROM Images JOIN TagsTree USING (ImageID) JOIN Tags USING (TagID) "
                          "WHERE Label=Filename AND ParentID=(SELECT TagID FROM Tags WHERE Label='Shared')"),
            800);
    }

    void killedAtAnyMoment()
    {
        // The parent must have no catalog open when it forks, hence Closed here and close() at the
        // end of each round.
        const CatalogFixture f(CatalogFixture::Closed);
        for (int round = 0; round < 12; ++round) {
            const QString folder = QString("/round%1/").arg(round);
            int ends[2];
            QCOMPARE(pipe(ends), 0);
            const pid_t child = fork();
            QVERIFY(child >= 0);
            if (child == 0)
                rateUntilKilled(f, folder, ends[1]);
            ::close(ends[1]);

            // The first round ends while the catalog is being made.
            int lastStored = -1;
            // Round 5 waits until rating 4 is reported, while round 0 does not wait at all. The
            // random pause of under 4 ms then lets the kill fall at different points of a write.
            while (lastStored < round - 1 && read(ends[0], &lastStored, sizeof lastStored) > 0) {}
            QThread::usleep(QRandomGenerator::global()->bounded(4000));
            kill(child, SIGKILL);
            int status;
            waitpid(child, &status, 0);
            // Collects what the child reported before it died. The loop ends only because the
            // parent has closed its own writing end; otherwise read() would wait forever.
            while (read(ends[0], &lastStored, sizeof lastStored) > 0) {}
            ::close(ends[0]);
            // A child that gave up by itself leaves through _exit(1) and fails here, so an error
            // is not mistaken for the kill.
            QVERIFY(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL);

            QString report;
            // The catalog has to recover in place; setting it aside as a backup and starting anew
            // would lose the ratings.
            QVERIFY(f.db->open() && backupsOf(f).isEmpty());
            f.db->checkIntegrity(report);
            QCOMPARE(report, "ok");
            // Each reported rating must be there with its value, for example 3 for file 7. A later
            // one may have been stored without being reported, so nothing is claimed about it.
            for (int i = 0; i <= lastStored; ++i)
                QCOMPARE(f.ratingOf(folder + QString::number(i)), 1 + i % 5);
            f.db->close();
        }
    }

    // The thumbnails are only a cache.
    void aThumbnailFileThatDoesNotFitIsSetAside()
    {
        const auto thumbnailsOf = [](const CatalogFixture &f) { return f.number("SELECT count(*) FROM Thumbs.Datas"); };
        const auto addRow = [](const CatalogFixture &f) {
            return f.db->exec("INSERT INTO Thumbs.Datas (ImageID, FolderID, Data) VALUES(1, 1, 'x')");
        };
        QTemporaryDir store;
        const QString foreign = store.filePath("foreign.db"), damaged = store.filePath("damaged.db");
        {
            // Lives in a scope of its own, since both fixtures use the same CDB. It is closed
            // before the copy so that Thumb.db is complete.
            const CatalogFixture other;
            addRow(other);
            other.db->close();
            QVERIFY(QFile::copy(other.path("Thumb.db"), foreign));
        }
        QVERIFY(testing::writeFile(damaged, QByteArray(9000, 'x')));

        const CatalogFixture f;
        f.rate("/p/a", 4);
        addRow(f);
        f.db->close();
        // The counter-check: the catalog's own thumbnail file is kept when it is opened again.
        QVERIFY(f.db->open());
        QCOMPARE(thumbnailsOf(f), 1);
        // One file is sound but belongs to another catalog, the other is no database. In both
        // cases the ratings stay and the thumbnails start empty.
        for (const QString &file : { foreign, damaged }) {
            f.db->close();
            QVERIFY(QFile::remove(f.path("Thumb.db")) && QFile::copy(file, f.path("Thumb.db")));
            QVERIFY(f.db->open());
            QCOMPARE(f.ratingOf("/p/a"), 4);
            QCOMPARE(thumbnailsOf(f), 0);
        }
        // The file that did not fit is renamed, not deleted.
        QVERIFY(QFile::exists(f.path("Thumb_1.db")));
    }

    void twoCatalogsShareTheFolderOfTheThumbnails()
    {
        const CatalogFixture f;
        const QTemporaryDir store;
        AppSettings *settings = AppSettings::instance();
        // The fixture does not reset the thumbnail folder, so without these two guards later tests
        // would inherit it, even after a failed check.
        const QScopedValueRollback<int> flag(settings->dbThumbFlag, AppSettings::CustomFolder);
        const QScopedValueRollback<QString> folder(settings->dbThumbFolder, store.path() + '/');
        for (int visit = 0; visit < 3; ++visit) {
            for (const char *name : { "home/", "work/" }) {
                QDir(f.folder.path()).mkdir(name);
                settings->dbFolder = f.path(name);
                QVERIFY(f.db->open());
                // Each catalog adds one row per visit and must find only its own: 0, 1, then 2. If
                // both used one file, "work/" would already see a row on its first visit.
                QCOMPARE(f.number("SELECT count(*) FROM Thumbs.Datas"), visit);
                f.db->exec("INSERT INTO Thumbs.Datas (FolderID, Data) VALUES(1, 'x')");
            }
        }
        // QDir::count() includes "." and "..", which leaves two thumbnail files, one for each
        // catalog, however often they are opened.
        QCOMPARE(QDir(store.path()).count(), 2u + 2u);
    }
};

TEST_CLASS(CatalogSafetyTest)
#include "catalogsafety_test.moc"
