/*
 * Checks the catalog database by changing it through CDB and reading the result back with other
 * CDB calls or plain SQL. Files are entered with the fixture's rate or with storeFile, then
 * copied, moved, imported or cleaned up, and the tests look at what became of ratings, labels,
 * categories, albums and thumbnails. Each test makes its own fixture, and tables of cases either
 * share it, where a case may build on the one before, or make a new one per case. The image
 * library is started once before all tests.
 */
#include "catalog/categorypath.h"
#include "catalog/filemarks.h"
#include "catalog/filerow.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/support/imagelibrary.h"

// The names are sorted, so the order in which a query returns its rows does not matter. Folders
// are dropped: files of the same name in two folders appear as the same word twice.
static QString namesOf(const QList<CatalogFileEntry> &files)
{
    QStringList names;
    for (const CatalogFileEntry &file : files)
        names.append(file.path.section('/', -1));
    names.sort();
    return names.join(' ');
}

class CdbTest : public QObject {
    Q_OBJECT

    static QStringList categoriesOf(CDB *db, int imageId)
    {
        QStringList paths;
        for (const auto &pair : db->getImagesTags({ imageId }))
            paths.append(categoryPathFromRows(pair.second, tagsById(db->getTagTree(true))));
        paths.sort();
        return paths;
    }

    // The thumbnail is 9 pixels wide while the file is said to be 900, so hasThumbnail can tell
    // this picture by its width. Rating and label are set after storeFile, which does not take
    // them, and tests rely on the values 3 and 2.
    static int addWithThumbnail(const CatalogFixture &f, const QString &folder, const QString &name, qint64 size = 10)
    {
        ZovScopedBitmap bitmap;
        zovAllocateBitmap(&bitmap, ZOV_RGB, 1, 9, 7);
        ZovFileInfo info;
        info.setPlainImage(900, 700, 0);
        const QByteArray thumbnail = f.db->encodeThumbnail(bitmap);
        const int id = f.db->storeFile(folder + name, f.date, size, &thumbnail, info, 0x40);
        f.db->setRatingById(id, 3);
        f.db->setColorLabelById(id, 2);
        return id;
    }

    // The width is looked at only if the text could be decoded; otherwise the bitmap holds nothing
    // to compare.
    static bool hasThumbnail(CDB *db, int imageId)
    {
        ZovScopedBitmap bitmap;
        return CDB::decodeThumbnail(db->readThumbnailText(imageId), &bitmap) && bitmap.width == 9;
    }

private slots:
    void initTestCase() { testing::startImageLibrary(); }

    void sqlFunctions()
    {
        const CatalogFixture f;
        // The order of arguments differs: regexp2 takes the text first, regexp_nocase the pattern.
        // In 'xabc' the pattern a* matches only an empty stretch at the start, which must give 0,
        // while in 'abc' it matches the a. The REGEXP operator and notcontains respect case, and a
        // NULL text must read as 0.
        const struct {
            const char *call;
            int result;
        } cases[] = {
            { "contains('abc', '')", 1 },
            { "notcontains('abc', 'B')", 1 },
            { "starts('abc', 'b')", 0 },
            { "regexp2('abc', 'a*')", 1 },
            { "regexp2('xabc', 'a*')", 0 },
            { "'abc' REGEXP 'B'", 0 },
            { "regexp_nocase('B', 'abc')", 1 },
            { "contains(NULL, 'a')", 0 },
        };
        for (const auto &c : cases)
            QCOMPARE(f.number(QByteArray("SELECT ") + c.call), c.result);
    }

    void currency()
    {
        const CatalogFixture f;
        // The size does not fit 32 bits, so a size cut short on its way to or from the database
        // would be noticed. The apostrophes in folder and file name would break a statement that
        // pasted them in unquoted.
        const qint64 size = 5'000'000'000;
        const int id = addWithThumbnail(f, "/Bob's/", "a'.jpg", size);
        FileRow row;
        // The row is kept outside the lambda, so the checks that follow a call can look at the row
        // it has read.
        const auto isCurrent = [&](const QDateTime &date, qint64 bytes) {
            row = f.db->readRow("/Bob's/a'.jpg", date, bytes);
            return row.state == FileRow::Current;
        };
        QVERIFY(isCurrent(f.date, size));
        QCOMPARE(QList<int>({ row.imageId, row.itemFlags, row.rating, row.colorLabel, row.info.info.width }),
            QList<int>({ id, 0x40, 3, 2, 900 }));
        // One second or one byte of difference makes the row outdated, yet it is still found by
        // its path and keeps its ID. A size of 0 does not stand for an unknown size.
        QVERIFY(!isCurrent(f.date.addSecs(1), size) && row.imageId == id);
        QVERIFY(!isCurrent(f.date, size + 1) && !isCurrent(f.date, 0));

        // In another time zone the file's date reads otherwise.
        const QDateTime there = f.date.addSecs(-9 * 3600);
        QVERIFY(!isCurrent(there, size));
        // A row in TimeZones, read after reopening, lets a date that is off by nine whole hours
        // pass. Nine hours less one second and 27 hours later must still fail.
        f.db->exec("INSERT INTO TimeZones VALUES('Nowhere')");
        f.db->close();
        QVERIFY(f.db->open());
        QVERIFY(!isCurrent(there.addSecs(1), size) && !isCurrent(f.date.addSecs(27 * 3600), size));
        QVERIFY(isCurrent(there, size));
        QCOMPARE(f.number("SELECT ModifiedDate='20240101 18:04:05' FROM Images"), 1);

        // Bytes that do not decode must make the row not current and the thumbnail absent, even
        // though both are still stored.
        f.db->exec("UPDATE Images SET Meta=x'610109'; UPDATE Thumbs.Datas SET Data=x'610109'");
        QVERIFY(!isCurrent(f.date, size) && !hasThumbnail(f.db, id));
    }

    // Each step changes the row that the one before has left.
    void whatARowSaysOfItsFile()
    {
        const CatalogFixture f;
        const int id = f.rate("/p/a", 4);
        ZovFileInfo picture, film, unread;
        picture.setPlainImage(900, 700, 0);
        film.setMedia(2000);
        // Path, date and size are the same each time, so only the stored information can change
        // the state of the row.
        const auto store = [&](const ZovFileInfo &info) { f.db->storeFile("/p/a", f.date, 10, nullptr, info, 0); };
        // This returns a function and runs nothing yet. Where a step combines it with store, the
        // extra pair of parentheses calls it at once. The statement is captured by value because
        // the parameter is gone by the time the step runs.
        const auto sql = [&](const char *statement) { return [&f, statement] { f.db->exec(statement); }; };
        // A failed read must not replace a good one: after "failed again" the picture is still
        // there. Content holds more than the kind of file, as lowering it by 65536 or 4 leaves the
        // kind unchanged. The same lowering by 4 makes a film due for reading again but not a
        // picture.
        const struct {
            const char *name;
            std::function<void()> step;
            int state, content;
        } steps[] = {
            { "only rated", [] {}, FileRow::NeverRead, ZovFileInfo::Unread },
            { "the disk failed", [&] { store(unread); }, FileRow::NeverRead, ZovFileInfo::Unread },
            { "read", [&] { store(picture); }, FileRow::Current, ZovFileInfo::Image },
            { "failed again", [&] { store(unread); }, FileRow::Current, ZovFileInfo::Image },
            { "to be read again", [&] { f.db->invalidateImage(id); }, FileRow::Outdated, ZovFileInfo::Unread },
            { "no picture", [&] { store(f.noPicture()); }, FileRow::Current, ZovFileInfo::NoPicture },
            { "none when fewer formats were known", sql("UPDATE Images SET Content=Content-65536"),
                FileRow::OfEarlierVersion, ZovFileInfo::NoPicture },
            { "a picture read before films had dates",
                [&] { store(picture), sql("UPDATE Images SET Content=Content-4")(); }, FileRow::Current,
                ZovFileInfo::Image },
            { "a film read then", [&] { store(film), sql("UPDATE Images SET Content=Content-4")(); },
                FileRow::OfEarlierVersion, ZovFileInfo::Media },
            { "the film read again", [&] { store(film); }, FileRow::Current, ZovFileInfo::Media },
            { "read by an earlier version", [&] { store(picture), sql("UPDATE Images SET Content=NULL")(); },
                FileRow::OfEarlierVersion, ZovFileInfo::Image },
            { "it could not read it", sql("DELETE FROM ImagesInfo"), FileRow::NeverRead, ZovFileInfo::Unread },
        };
        for (const auto &step : steps) {
            step.step();
            const FileRow row = f.db->readRow("/p/a", f.date, 10);
            QVERIFY2(row.state == step.state && row.info.content == step.content, step.name);
            // Only a current row may claim that its file was read, and the stars must outlast
            // every step, even the deletion from ImagesInfo.
            QCOMPARE(row.info.wasRead(), row.state == FileRow::Current);
            QCOMPARE(row.rating, 4);
        }
    }

    void whatARowSaysOfSidecars()
    {
        const CatalogFixture f;
        // The two dates differ by the smallest possible step, so any rounding in storage or
        // comparison would show.
        constexpr qint64 unknown = SidecarDates::Unknown, none = 0, then = 1'700'000'000'000, now = then + 1;
        // An unknown listed date never makes a row outdated, since nothing can be concluded from
        // it. If the stored date is unknown, it depends on whether a sidecar was merged: with one
        // now listed, a merged row counts as of an earlier version, an unmerged one as outdated.
        const struct {
            bool merged;
            qint64 stored, listed;
            int state;
        } cases[] = {
            { true, then, then, FileRow::Current },
            { true, then, now, FileRow::Outdated },
            { true, then, none, FileRow::Outdated },
            { true, then, unknown, FileRow::Current },
            { false, none, none, FileRow::Current },
            { false, none, now, FileRow::Outdated },
            // From an earlier version
            { false, unknown, none, FileRow::Current },
            { false, unknown, now, FileRow::Outdated },
            { true, unknown, now, FileRow::OfEarlierVersion },
            { true, unknown, unknown, FileRow::Current },
        };
        for (const auto &c : cases) {
            ZovFileInfo info;
            info.setPlainImage(900, 700, 0);
            info.info.flags |= c.merged ? ZOV_INFO_SIDECAR_MERGED : 0;
            f.db->storeFile("/p/a", f.date, 10, nullptr, info, 0, c.stored);
            const FileRow row = f.db->readRow("/p/a", f.date, 10, c.listed);
            QCOMPARE(int(row.state), c.state);
            // The row matches in every case because date and size of the file itself are
            // unchanged; only the sidecar decides the state.
            QVERIFY(row.matches && row.hadSidecar == c.merged && row.sidecarDates == c.stored);
        }
    }

    void ratingsSurviveRereading()
    {
        const CatalogFixture f;
        const int id = addWithThumbnail(f, "/p/", "a");
        // The later date and the other size mean that the content has changed. The row and its
        // stars stay, but the thumbnail shows the old content and must go.
        QCOMPARE(f.db->getOrAddImage("/p/a", f.date.addDays(1), 11), id);
        QCOMPARE(f.ratingOf("/p/a"), 3);
        QVERIFY(!hasThumbnail(f.db, id));

        // Rated after the loader found no row, and before it wrote one.
        const int rated = f.rate("/p/b", 5);
        QCOMPARE(f.db->storeFile("/p/b", f.date, 10, nullptr, f.noPicture(), 0), rated);
        QCOMPARE(f.ratingOf("/p/b"), 5);
    }

    void manyFilesAtOnce()
    {
        const CatalogFixture f;
        // With this base path one of the folders is the base itself. The result must still be
        // keyed by the full paths that were asked for.
        catalogSettings().basePath = "/b/";
        // Quotes, a backslash, a percent sign, a line break and a non-Latin letter test how paths
        // are passed to the query. Two files share the name a.jpg, so a lookup by name alone would
        // mix up their ratings.
        const QStringList paths{ "/a.jpg", "/Bob's \"new\"/\\a'.jpg", "/Bob's \"new\"/\u65e5 100%\n.jpg", "/b/a.jpg" };
        for (int i = 0; i < paths.size(); ++i)
            f.rate(paths[i], i + 1);
        f.rate("/b/other.jpg", 5);
        // One missing file lies in a known folder, the other in an unknown one. Neither may
        // appear, nor may other.jpg, which was not asked for.
        const QHash<QString, CatalogEntry> rows = f.db->getImages(paths + QStringList{ "/b/none.jpg", "/none/a.jpg" });
        QCOMPARE(rows.size(), paths.size());
        for (int i = 0; i < paths.size(); ++i)
            QCOMPARE(rows.value(paths[i]).rating, i + 1);
    }

    void copyAndMoveFiles()
    {
        const CatalogFixture f;
        const int id = addWithThumbnail(f, "/p/", "a");
        f.db->assignTagRaw(id, 3);
        f.rate("/q/b", 1);
        f.rate("/q/c", 1);

        // Copying a file onto itself must leave the row alone: if the target were cleared first,
        // the source would be lost for the steps below.
        f.db->copyImage("/p/a", "/p/a");
        f.db->copyImage("/p/a", "/q/b");
        QCOMPARE(categoriesOf(f.db, f.db->getImageId("/q/b")), QStringList("Photographs|Family"));
        // A moved row keeps its ID, and with it the thumbnail, and takes the place of the row that
        // was at the target. Renaming to b then replaces the copy made above, which leaves a
        // single file.
        f.db->moveImage("/p/a", "/q/c");
        QCOMPARE(f.db->getImageId("/q/c"), id);
        QVERIFY(hasThumbnail(f.db, id));
        f.db->renameImage(id, "b");
        QCOMPARE(namesOf(f.db->getAllImages(0, {})), "b");
        QCOMPARE(f.db->getImageId("/q/b"), id);

        // An older copy, which has stars of its own, comes back in the place of a photo that was sorted since.
        const int album = f.db->addAlbum("Best");
        for (const char *name : { "copied", "moved" }) {
            const int sorted = f.rate(QString("/sorted/") + name, 5);
            f.db->assignTagRaw(sorted, 3);
            f.db->addImagesToAlbum({ sorted }, album);
            f.rate(QString("/backup/") + name, 2);
        }
        // The two stars that arrive win over the five that were there, while category and album
        // membership of the replaced photo pass to the new one.
        f.db->copyImage("/backup/copied", "/sorted/copied");
        f.db->moveImage("/backup/moved", "/sorted/moved");
        QCOMPARE(f.db->getAlbumImages(album).size(), 2);
        for (const char *name : { "/sorted/copied", "/sorted/moved" }) {
            QCOMPARE(f.ratingOf(name), 2);
            QVERIFY(f.db->imageHasTag(f.db->getImageId(name)));
        }

        // The file that comes back has been moved away by another program, and was opened there.
        for (const char *name : { "moved", "copied", "renamed" })
            f.db->assignTagRaw(f.rate(QString("/old/") + name, 4), 3);
        // Here the arriving file has no stars, so the four stars and the category found at the
        // target must survive. Move, copy and rename are each tried. After the move the ID is that
        // of the arriving row, so the marks have changed rows.
        const int unmarked = f.rate("/p/moved", 0);
        f.db->moveImage("/p/moved", "/old/moved");
        QCOMPARE(f.db->getImageId("/old/moved"), unmarked);
        f.rate("/p/copied", 0);
        f.db->copyImage("/p/copied", "/old/copied");
        f.db->renameImage(f.rate("/old/other", 0), "renamed");
        for (const char *name : { "moved", "copied", "renamed" }) {
            QCOMPARE(f.ratingOf(QString("/old/") + name), 4);
            QVERIFY(f.db->imageHasTag(f.db->getImageId(QString("/old/") + name)));
        }
    }

    void marksGoToTheCopyThatRemains()
    {
        const CatalogFixture f;
        const int id = f.rate("/p/a", 4), plain = f.rate("/p/plain", 0);
        f.db->setColorLabelById(id, 2);
        f.db->assignTagRaw(id, 3);
        const int album = f.db->addAlbum("Best");
        f.db->addImagesToAlbum({ id }, album);
        f.rate("/q/own", 1);

        // A file without marks has nothing to hand over, so no row is made for the copy.
        f.db->giveMarksToCopy(plain, "/q/none", f.date, 10);
        QCOMPARE(f.db->getImageId("/q/none"), -1);
        f.db->giveMarksToCopy(id, "/q/new", f.date, 10);
        // The copy's own star stays, but it has no label and therefore receives label 2. The album
        // ends up with three files: the source and both copies.
        f.db->giveMarksToCopy(id, "/q/own", f.date, 10);
        QCOMPARE(f.ratingOf("/q/new"), 4);
        QCOMPARE(f.ratingOf("/q/own"), 1);
        QCOMPARE(f.db->getColorLabel(f.db->getImageId("/q/own")), 2);
        QCOMPARE(categoriesOf(f.db, f.db->getImageId("/q/new")), QStringList("Photographs|Family"));
        QCOMPARE(f.db->getAlbumImages(album).size(), 3);
    }

    void whatTheUserSetOverTheMarksOfTheFile()
    {
        // "Then" is the old place and "now" the new one; 0 means no mark. A rating the user set at
        // the new place comes first. Otherwise the user's old rating is carried over as long as
        // the file's own mark is the same in both places: with 3 then, 5 by the user and 3 now,
        // the result is 5, but with 4 now it is 4. A file that has no mark now takes the old one.
        const struct {
            int fileThen, userThen, fileNow, userNow, rating;
            bool ratedFirst = false; // before the file was read
        } cases[] = {
            { 3, 5, 3, 0, 5 },
            { 3, 5, 3, 0, 5, true },
            { 3, 5, 3, 4, 4 }, // set here as well
            { 3, 5, 4, 0, 4 }, // the file has got another since
            { 3, 0, 4, 0, 4 },
            { 3, 0, 0, 0, 3 },
            { 0, 5, 0, 0, 5 },
        };
        for (const auto &c : cases) {
            const CatalogFixture f;
            const auto add = [&](const char *path, int inFile, int byUser) {
                const int id = f.rate(path, c.ratedFirst ? byUser : 0);
                FileMarks marks;
                // The same number serves as rating and as label. The user never sets a label here,
                // so the label checked at the end shows what came from the files alone.
                marks.marks = packMarks(inFile, inFile);
                f.db->takeFileMarks(id, marks);
                if (byUser)
                    f.db->setRatingById(id, byUser);
            };
            add("/gone/a", c.fileThen, c.userThen);
            add("/here/a", c.fileNow, c.userNow);
            f.db->relocateFolders("/gone", "/here");
            QCOMPARE(f.ratingOf("/here/a"), c.rating);
            QCOMPARE(f.db->getColorLabel(f.db->getImageId("/here/a")), c.fileNow ? c.fileNow : c.fileThen);
        }
    }

    void moveFolders()
    {
        const CatalogFixture f;
        // The underscore and percent sign are wildcards in SQL's LIKE, which also ignores case for
        // ASCII letters. Used as a pattern, a_% would catch A_% and ab% too, and those two folders
        // must stay where they are.
        f.rate("/top/a_%/sub/x", 1);
        f.rate("/top/A_%/y", 2);
        f.rate("/top/ab%/y", 3);
        f.rate("/new/b/sub/old", 4);
        // The target folder exists already, with a subfolder of the same name. The two are merged,
        // and sub/old remains.
        f.db->moveImage("/top/a_%", "/new/b");
        QCOMPARE(QList<int>({ f.ratingOf("/new/b/sub/x"), f.ratingOf("/top/A_%/y"), f.ratingOf("/top/ab%/y"),
                     f.ratingOf("/new/b/sub/old") }),
            QList<int>({ 1, 2, 3, 4 }));

        // The target lies inside the source. The folder already there has to move one level
        // deeper, or the two files named z would collide; moving back must undo this exactly.
        f.rate("/photos/z", 1);
        f.rate("/photos/photos/z", 2);
        f.db->relocateFolders("/photos", "/photos/photos");
        QCOMPARE(f.ratingOf("/photos/photos/z"), 1);
        QCOMPARE(f.ratingOf("/photos/photos/photos/z"), 2);
        f.db->relocateFolders("/photos/photos", "/photos");
        // The root as a source must change nothing, as the ratings checked next show.
        f.db->relocateFolders("/", "/nowhere/");
        QCOMPARE(f.ratingOf("/photos/z"), 1);
        QCOMPARE(f.ratingOf("/photos/photos/z"), 2);

        // The moved photos were opened, and some rated, before the user relocated them.
        f.rate("/gone/rated before", 4);
        f.db->assignTagRaw(f.rate("/gone/rated again", 3), 3);
        f.rate("/here/rated before", 0);
        f.rate("/here/rated again", 5);
        f.db->relocateFolders("/gone", "/here");
        // The unrated file takes over the four stars, while the five given at the new place win
        // over the old three. The category is carried over in either case.
        QCOMPARE(
            QList<int>({ f.ratingOf("/here/rated before"), f.ratingOf("/here/rated again") }), QList<int>({ 4, 5 }));
        QVERIFY(f.db->imageHasTag(f.db->getImageId("/here/rated again")) && !f.db->hasFolder("/gone"));

        // This folder was moved away above, so nothing is left to delete; a wildcard match would
        // take A_% instead.
        f.db->deleteFolderTree("/top/a_%");
        QCOMPARE(f.ratingOf("/top/A_%/y"), 2);

        // The @ stands for the base folder, and a subfolder follows it without a slash. A search
        // from @ must find both forms.
        f.rate("@/in-base", 1);
        f.rate("@2020/below", 1);
        QCOMPARE(namesOf(f.db->getAllImages(CDB::WithSubfolders, "@")), "below in-base");
    }

    void keywords()
    {
        const CatalogFixture f;
        const int id = f.rate("/p/a", 0);
        // The second case needs the first: clearing the file's categories leaves the tree, so the
        // single word Paris finds the path made before. Separators 5 splits at the backslash too,
        // while with 1 the name a/b stays whole. Empty parts yield nothing. A trailing separator
        // marks a path from the top, so "Family|" is neither Photographs|Family nor put under
        // Other.
        const struct {
            QStringList keywords;
            int separators;
            bool useOther;
            QStringList paths;
        } cases[] = {
            { { "Places|France|Paris", "Places|France|Paris" }, 1, false, { "Places|France|Paris" } },
            { { "Paris", "Places\\France\\Lyon" }, 5, false, { "Places|France|Lyon", "Places|France|Paris" } },
            { { "a/b", "|", "" }, 1, true, { "Other|a/b" } },
            { { "Family|" }, 1, true, { "Family" } },
        };
        for (const auto &c : cases) {
            f.db->clearImageTags(id);
            f.db->addImageKeywords(id, c.keywords, c.separators, c.useOther);
            QCOMPARE(categoriesOf(f.db, id), c.paths);
        }
    }

    void keywordsThatChangeInTheFile()
    {
        // A category goes when its path has vanished from the file, but stays if the file still
        // has the bare word: from Places|Owl and Birds|Owl to Owl, both remain. Each case needs a
        // new fixture, since categories left in the tree would change where a bare word leads.
        const struct {
            QStringList before, now, paths;
        } cases[] = {
            { { "Family" }, { "Family|" }, { "Photographs|Family" } }, // has got a path beside the word
            { { "Places|Sky" }, { "Sky|" }, { "Sky" } },               // was moved to the top
            { { "Places|Owl", "Birds|Owl" }, { "Places|Owl" }, { "Places|Owl" } },
            { { "Places|Owl", "Owl|" }, { "Owl|" }, { "Owl" } },
            { { "Places|Owl", "Owl|" }, { "Owl" }, { "Owl", "Places|Owl" } }, // lost its paths
            { { "Places|Owl", "Birds|Owl" }, { "Owl" }, { "Birds|Owl", "Places|Owl" } },
            { { "Animals|Birds|Owl" }, { "Animals|Birds" }, { "Animals|Birds" } },
        };
        for (const auto &c : cases) {
            const CatalogFixture f;
            const int id = f.rate("/p/a", 0);
            // The new keywords are imported twice, as reading an unchanged file again must change
            // nothing.
            for (const QStringList &keywords : { c.before, c.now, c.now })
                f.db->importImageKeywords(id, keywords, false, true);
            QCOMPARE(categoriesOf(f.db, id), c.paths);
        }
    }

    void changeTags()
    {
        const CatalogFixture f;
        const int a = f.rate("/p/a", 0), b = f.rate("/p/b", 0);
        f.db->addImageKeywords(a, { "Family", "Friends" }, 1, false);
        f.db->addImageKeywords(b, { "Friends", "Loop" }, 1, false);
        // This category is its own parent. Building its path must end all the same and give just
        // its name.
        f.db->exec("UPDATE Tags SET ParentID=TagID WHERE Label='Loop'");
        // A sibling already has this name, so renaming must report an error and leave the merge
        // below to join the two.
        QVERIFY(f.db->renameTag(4, "Family") != 0);
        f.db->mergeTags({ 3, 4 }, 3);
        QCOMPARE(categoriesOf(f.db, b), QStringList({ "Loop", "Photographs|Family" }));

        // Another window has made a set since these were read.
        f.db->createTagSet("other", { 3 });
        // Of the four numbers two remain: the second 3 is a duplicate and 999 does not exist.
        // Saving must also leave the other set in place, although it is not in the list.
        f.db->saveTagSets({ { "set", 0, { 3, 4, 3, 999 } } });
        QCOMPARE(f.db->getTagSetTags(f.db->getTagSets().value(0).number).size(), 1);
        f.db->deleteTagSets({ f.db->getTagSets().value(0).number });
        QCOMPARE(f.db->getTagSetTags(f.db->getTagSets().value(0).number).size(), 2);
        f.db->deleteUnusedTags();
        // Three categories remain: Family, Loop and Photographs, which no file carries itself but
        // which is the parent of Family.
        QCOMPARE(f.db->getTagTree(false).size(), 3);
        // Deleting the parent takes the categories below it along, both from the files and from
        // the sets.
        f.db->deleteTag(2);
        QVERIFY(!f.db->imageHasTag(a));
        QCOMPARE(f.number("SELECT count(*) FROM TagSetsTree"), 0);
    }

    void filters()
    {
        const CatalogFixture f;
        CDB *db = f.db;
        db->addImageKeywords(f.rate("/p/both", 5), { "Family", "Pets" }, 1, false);
        db->addImageKeywords(f.rate("/p/sub/family", 1), { "Family" }, 1, false);
        db->addImageKeywords(f.rate("/p 2/pets", 5), { "Pets" }, 1, false);
        f.rate("/p/none", 5);
        db->setColorLabel("/p/none", 2, 0, {});
        db->setTagged("/p/sub/family", true, 0, {});
        const int album = db->addAlbum("Trip");
        // The number 999 belongs to no file. An album's name must be unique, so adding it again
        // returns -1.
        db->addImagesToAlbum({ db->getImageId("/p/none"), 999 }, album);
        QCOMPARE(db->addAlbum("Trip"), -1);

        const int family = 3, pets = 5;
        // The sixth argument decides how conditions combine: true asks for all of them, false for
        // any. The folder "/p 2/" is there to show that a search below "/p/" does not go by the
        // bare beginning of the name.
        QCOMPARE(namesOf(db->getImagesByFilter({}, {}, { family, pets }, {}, false, true, 0, {})), "both");
        QCOMPARE(namesOf(db->getImagesByFilter({}, {}, { family, pets }, {}, false, false, 2, "/p/")), "both family");
        QCOMPARE(namesOf(db->getImagesByFilter({}, {}, { family }, { pets }, false, false, 0, {})), "family");
        QCOMPARE(namesOf(db->getImagesWithTag(-1, 1, "/p/")), "none");
        QCOMPARE(namesOf(db->getImagesByFilter({ 4, 5 }, { 2 }, {}, {}, false, true, 0, {})), "none");
        // Five stars or the category are enough here, yet the five-star file without any category
        // is not among the results.
        QCOMPARE(namesOf(db->getImagesByFilter({ 5 }, {}, { family }, {}, false, false, 0, {})), "both family pets");
        QCOMPARE(namesOf(db->getImagesByFilter({ 5 }, {}, { family, pets }, {}, false, true, 0, {})), "both");
        QCOMPARE(namesOf(db->getImagesByFilter({ 5 }, {}, { family }, { pets }, false, false, 0, {})), "family");
        QCOMPARE(namesOf(db->getImagesByFilter({}, { 2 }, {}, {}, true, false, 0, {})), "family none");
        QCOMPARE(namesOf(db->getTaggedImages()), "family");
        QVERIFY(!db->getAlbumImages(album).value(0).entry.tagged);
        QVERIFY(db->getFolderImages("/p/", true).value("/p/sub/family").tagged);
        QCOMPARE(db->searchByKeywords("/p/", true, "^fam").size(), 2);
        QCOMPARE(db->searchByKeywords("/p/", false, "FAMILY").size(), 1);
        // Words joined by + find the one file that has them, although the folder given holds no
        // files. The lone apostrophe must not break the query.
        QCOMPARE(db->searchByKeywords("/x/", false, "Family+pets+'").size(), 1);
        db->renameTag(pets, "\u00c4pfel");
        QCOMPARE(db->searchByKeywords("/x/", false, "family+\u00c4pfel").size(), 1);
        // The old name is restored because the next check looks for it among the categories that
        // occur together with Family.
        db->renameTag(pets, "Pets");
        QCOMPARE(db->getCommonTags(family).value(0).label, "Pets");
    }

    void cleanUpSparesWhatIsClassified()
    {
        const CatalogFixture f;
        for (const char *folder : { "/p/", "/q/" }) {
            f.rate(folder + QString("plain"), 0);
            f.rate(folder + QString("rated"), 1);
            f.db->setTagged(folder + QString("tagged"), true, 0, {});
        }
        // This folder holds nothing but an unclassified file, so the clean-up has to remove the
        // folder as well.
        f.rate("/r/plain", 0);
        f.db->deleteUnclassifiedInFolder(f.db->getFolderId("/p/"), true);
        QCOMPARE(namesOf(f.db->getAllImages(1, "/p/")), "rated tagged");

        // The clean-up is called while a transaction is already open and must still delete the
        // rows.
        const CatalogTransaction heldByALoader(f.db);
        f.db->cleanDatabase(true, true, true, true);
        QCOMPARE(namesOf(f.db->getAllImages(0, {})), "rated rated tagged tagged");
        QVERIFY(!f.db->hasFolder("/r/"));
    }

    void purgeTakesTheOldest()
    {
        const CatalogFixture f;
        for (const char *name : { "a", "b", "c", "d" })
            addWithThumbnail(f, "/p/", name);
        // Each thumbnail counts as 1 MB, and a higher ID is made older, so that the order of
        // insertion cannot pass for age. Of the four, numbers 4 and 3 are the oldest and must go,
        // which leaves 2 MB.
        f.db->exec("UPDATE Thumbs.DatasExtra SET Size=1048576, Created=100-ImageID");
        f.db->purgeThumbnails(2);
        QVERIFY(hasThumbnail(f.db, 2) && !hasThumbnail(f.db, 3));
    }
};

TEST_CLASS(CdbTest)
#include "cdb_test.moc"
