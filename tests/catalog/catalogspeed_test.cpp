// Measures a catalog of 500,000 files in 5,000 folders. It takes some gigabytes, and runs only when
// VISTORIA_LARGE_CATALOG is set.
#include "catalog/blobtext.h"
#include "catalog/catalogsearch.h"
#include "tests/catalog/catalogfixture.h"

#include "libzov/core/zov.h"

#include <QElapsedTimer>
#include <QRandomGenerator>

// The time limits are checked at the end of the slot, after all medians have been printed, so one
// slow step does not hide the later figures. The checks on the number of files found come right
// after their step, because a time means little if the query found the wrong rows.
class CatalogSpeedTest : public QObject {
    Q_OBJECT

    static double medianMs(const char *what, int runs, const std::function<void(int)> &work)
    {
        std::vector<double> times;
        for (int run = 0; run < runs; ++run) {
            QElapsedTimer clock;
            clock.start();
            work(run);
            times.push_back(clock.nsecsElapsed() / 1e6);
        }
        // After sorting, the middle entry is the median: of 51 runs it is index 25, with 25 runs
        // on either side. The median keeps one slow run from deciding the result. The number of
        // runs must be at least 1, as the last entry is read too.
        std::sort(times.begin(), times.end());
        qInfo("%s: %.3f ms (slowest %.3f)", what, times[runs / 2], times.back());
        return times[runs / 2];
    }

    // Every second file is rated, each has two of 14 categories and 1 KB of metadata. One in a hundred has
    // a thumbnail of full size, the others a token one.
    static bool fill(CDB *db)
    {
        ZovScopedBitmap picture;
        zovAllocateBitmap(&picture, ZOV_RGB, 1, 192, 144);
        QRandomGenerator noise(1);
        // A row of 192 RGB pixels takes 576 bytes, so the sum is at most 143 + 71 + 11 = 225 and
        // fits a byte. The fixed seed gives the same picture on every run.
        for (int i = 0; i < picture.height * picture.bytesPerLine; ++i)
            picture.data[i] = uint8_t(i % 576 / 4 + i / 576 / 2 + noise.bounded(12));

        const CatalogTransaction transaction(db);
        // Image i goes to folder 1+(i-1)/100, so folder 1 gets images 1 to 100. For the rating, a
        // remainder of 5 to 9 becomes 1 to 5 stars and a smaller one 0. The two categories come
        // from 1 to 7 and from 8 to 14, so a file never gets the same one twice.
        return !db->exec(
                   "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<5000) "
                   "INSERT INTO Folders SELECT i, '/photos/' || i || '/' FROM n;"
                   "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<500000) "
                   "INSERT INTO Images SELECT i, 1+(i-1)/100, 'IMG_' || i || '.jpg', 1000000, printf('%d%02d%02d 03:04:05', 2000+i/25000, 1+i%12, 1+i%28), "
                   "max(0, abs(random())%10-4), 0, printf('%.1000c', 'm'), 1 FROM n;"
                   "INSERT INTO TagsTree SELECT ImageID, 1+ImageID%7 FROM Images;"
                   "INSERT INTO TagsTree SELECT ImageID, 8+ImageID/7%7 FROM Images;")
            && !db->execBound(
                "INSERT INTO Thumbs.Datas SELECT ImageID, FolderID, iif(ImageID%100=0, ?, 'x') FROM Images",
                { BlobText::encoded(db->encodeThumbnail(picture)) });
    }

    // The slowest of the searches that people make most.
    static double searchMs(CDB *db)
    {
        SqlCondition rating, days;
        rating.append(SearchEqual, "Rating", 5);
        days.append(SearchGreaterOrEqual, "ModifiedDate", "20150301 00:00:00");
        days.text += " AND ";
        // Dates are compared as text, and 99:99:99 sorts after any real time, so the whole last
        // day is included.
        days.append(SearchLessOrEqual, "ModifiedDate", "20150401 99:99:99");
        CatalogSearch everywhere;
        everywhere.folder = "/";
        everywhere.withSubfolders = true;
        CatalogSearch byRating = everywhere, byCategory = everywhere, byDate = everywhere, byName = everywhere;
        byRating.addCondition(CatalogSearch::Images, rating);
        byCategory.addCondition(CatalogSearch::Categories, CatalogSearch::categoryCondition(SearchIs, { 3, 9 }));
        byDate.addCondition(CatalogSearch::Images, days);
        byName.names = QStringList("*1234*");

        double slowest = 0;
        const std::pair<const char *, const CatalogSearch &> searches[] = { { "search by rating", byRating },
            { "search by category", byCategory }, { "search by date", byDate }, { "search by name", byName } };
        for (const auto &[what, search] : searches) {
            int found = 0;
            // The capture names search anew because C++17 does not let a lambda capture a
            // structured binding directly.
            slowest = qMax(slowest, medianMs(what, 3, [&, &search = search](int) {
                db->searchFiles(
                    search, [] { return false; }, [&](const CatalogSearchHit &) { ++found; });
            }));
            // The counter ran through all three runs, hence the division.
            qInfo("%d files", found / 3);
        }
        return slowest;
    }

private slots:
    void largeCatalog()
    {
        if (qEnvironmentVariableIsEmpty("VISTORIA_LARGE_CATALOG"))
            QSKIP("Set VISTORIA_LARGE_CATALOG to run this");
        // Until a process has freed a block of a picture's size, the C library may hand each thumbnail's memory
        // back to the system, and the page faults would be all that is measured.
        QByteArray(4 << 20, 0).clear();

        const CatalogFixture f;
        CDB *db = f.db;
        const auto open = [&](int) {
            CDB::checkDatabaseVersion();
            db->open();
            db->getTagTree(true);
        };
        const double emptyStart = medianMs("opening an empty catalog", 51, open);
        QVERIFY(fill(db));
        db->close();
        const double fullStart = medianMs("opening the large catalog", 51, open);

        int found = 0;
        // The IDs run from 900 to 450900 in steps of 900. All are multiples of 100, so each run
        // meets a picture of full size and not the token text, which would not decode.
        const double thumbnail = medianMs("one thumbnail", 501, [&](int run) {
            ZovScopedBitmap bitmap;
            found += CDB::decodeThumbnail(db->readThumbnailText(900 * (run + 1)), &bitmap);
        });
        QCOMPARE(found, 501);
        const double folder = medianMs("the files of a folder", 501,
            [&](int run) { found = db->getFolderImages(QString("/photos/%1/").arg(9 * run + 1), false).size(); });
        QCOMPARE(found, 100);
        // About 50,000 files have a given number of stars, and a seventh of them, some 7,100, a
        // given category. The ratings are random, so the check below asks only for more than
        // 6,000.
        const double filter = medianMs("rating and category", 5, [&](int run) {
            found = db->getImagesByFilter({ 1 + run }, {}, { 3 + run }, {}, false, true, 0, {}).size();
        });
        QVERIFY(found > 6000);
        const double search = searchMs(db);
        medianMs("the counts of all categories", 3, [&](int) { db->getTagCounts({}); });
        // Each run rates another file, from 1 to 20001, so no run repeats the write of an earlier
        // one.
        medianMs("one rating", 21, [&](int run) { db->setRatingById(1000 * run + 1, 3); });

        // Opening is compared with the empty catalog on the same machine: half a million files may
        // add less than one millisecond.
        QVERIFY(fullStart < emptyStart + 1);
        QVERIFY(thumbnail < 1);
        QVERIFY(folder < 5);
        QVERIFY(filter < 200);
        QVERIFY(search < 1000);
    }
};

TEST_CLASS(CatalogSpeedTest)
#include "catalogspeed_test.moc"
