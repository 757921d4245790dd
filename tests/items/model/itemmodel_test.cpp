/*
 * Checks the item model that lists a folder, an archive, a catalog query or a loose list of files,
 * together with the selection classes that work on it. A typical test fills the scratch folder
 * with make(), opens it through opened(), changes files or the model, and compares rows(), the
 * names in row order, with a blank-separated string. Some tests change the disk behind the model
 * and call checkContentOfCurrent() to merge at once, others call startLoading() and wait for the
 * change to arrive. Several open a second model, as ratings, tags and sort order must outlive the
 * model they were set in. Settings reached through view() and CompanionFiles::instance() are
 * shared as well, so they are set before the model that needs them is opened.
 */
#include "catalog/cdb.h"
#include "core/jobsettings.h"
#include "disk/archive/archive.h"
#include "disk/archive/zipfiles.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemmimedata.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "items/model/temporaryfilelist.h"
#include "items/operations/replaceanswer.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/dialogs.h"
#include "tests/support/madefiles.h"

// Qt Test runs the private slots one after another, apart from init(). Here folder ends in a
// slash, so names are appended to it directly.
class ItemModelTest : public ModelTestBase {
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function. A test that goes through several sets of files
    // calls reset() again itself.
    void init() { reset(); }

    // A trailing slash marks a folder but is no level of its own, so "/a/b/" and "/a/b" both lead
    // to "/a/". The root is its own parent, which gives a loop that climbs upwards a fixed point
    // to stop at.
    void parentEntryReachesTheRoot()
    {
        const struct {
            const char *path, *parent;
        } cases[] = { { "/a/b/", "/a/" }, { "/a/b", "/a/" }, { "/home/", "/" }, { "/a/", "/" }, { "/", "/" } };
        for (const auto &c : cases)
            QCOMPARE(ItemData(c.path, true).filePath(), c.parent);
    }

    void filmsTellWhenAndWhere()
    {
        // The clip is one second of a plain colour, since nothing but its metadata matters.
        // Without use_metadata_tags the mov muxer would not write keys with such free names.
        const QString path = folder + "a.mov";
        QVERIFY(testing::ffmpeg({ "-f", "lavfi", "-i", "color=s=32x32:d=1", "-movflags", "use_metadata_tags",
            "-metadata", "com.apple.quicktime.creationdate=2023-12-31T23:59:58-0500", "-metadata",
            "com.apple.quicktime.location.ISO6709=+48.5-002.25/", path }));
        ItemData film(path);
        // The comma expression asks for the info anew on each try and then judges by isLoaded(),
        // so one early attempt that found nothing does not decide the test.
        QTRY_VERIFY((film.loadInfo(), film.isLoaded(false))); // a busy disk answers late
        // The time is the one on the clock where the film was taken: the offset -0500 is dropped.
        // Converted to UTC it would read 2024-01-01 04:59:58 and put the film in the wrong year.
        QCOMPARE(film.exifDateTaken(), QDateTime(QDate(2023, 12, 31), QTime(23, 59, 58)));
        QVERIFY(film.hasGps());
        QCOMPARE(film.gpsLatitude(), 48.5);
        // The sign in front of 002.25 both separates the two numbers and makes the longitude
        // negative.
        QCOMPARE(film.gpsLongitude(), -2.25);
    }

    // Goes from the type filter to the text filter and then the rating filter, each on top of the
    // one before. The last type in the table, 5, stays in force for the rest of the test.
    void filters()
    {
        make("a.jpg b.mp4 c.mp3 d.zip e.cbz f.xml g.unknown .h.jpg sub/");
        // The link points to a file that does not exist. It must be listed all the same, or the
        // user could neither see nor delete it.
        QFile::link(folder + "nowhere", folder + "z.jpg");
        const auto model = opened();
        // Folders come first. Neither f.xml nor .h.jpg is shown by default; type 5 below brings
        // back f.xml, but the dot file stays out there too.
        QCOMPARE(rows(*model), "sub a.jpg b.mp4 c.mp3 d.zip e.cbz g.unknown z.jpg");
        const struct {
            int type;
            const char *rows;
        } cases[] = { { 0, "a.jpg e.cbz z.jpg" }, { 1, "b.mp4" }, { 2, "c.mp3" }, { 7, "sub a.jpg e.cbz z.jpg" },
            { 6, "" }, { 5, "sub a.jpg b.mp4 c.mp3 d.zip e.cbz f.xml g.unknown z.jpg" } };
        for (const auto &c : cases) {
            model->setFilterType(c.type);
            QCOMPARE(rows(*model), c.rows);
            QCOMPARE(model->filterTypeOfFlags(), c.type);
        }
        // The text is a regular expression that ignores case, and it applies to folders as well,
        // so "sub" disappears.
        model->setTextFilter("MP[34]");
        QCOMPARE(rows(*model), "b.mp4 c.mp3");
        // Row 1 is c.mp3 by now. Its rating of 3 passes the quick filter below, while b.mp4
        // without a rating does not.
        model->setRatingAt(1, 3);
        model->setQuickRatingFilter(1, 2);
        QCOMPARE(rows(*model), "c.mp3");
        // A file that the filters exclude gets a row on request. It is put behind c.mp3 without
        // lifting the filters, hence row 1.
        QCOMPARE(model->ensureRowOf(folder + "a.jpg"), 1);
        // A failed opening must leave the list as it was, including the row just added.
        QVERIFY(!model->openFolder(folder + "missing"));
        QCOMPARE(rows(*model), "c.mp3 a.jpg");
    }

    // The file name holds "u" and a combining diaeresis as two characters, the filter text a
    // single one. Compared character by character they would never match; Grau.jpg shows that the
    // filter still tells names apart.
    void filterFindsNamesFromAMac()
    {
        make(QString("Gr\u00fcn.jpg").normalized(QString::NormalizationForm_D) + " Grau.jpg");
        const auto model = opened();
        model->setTextFilter("gr\u00fc");
        QCOMPARE(model->rowCount(), 1);
    }

    // The pictures are chosen so that each criterion gives another order: by name 1, 2, 10, by
    // pixels 500, 900, 800, and by shape wide, square, tall.
    void sorts()
    {
        make("b/ a/ z.txt");
        makePicture("p10.png", 20, 40);
        makePicture("P2.png", 30, 30);
        makePicture("p1.png", 50, 10);
        view().customFilter |= ItemData::ShowParentEntry;
        const auto model = opened();
        // Sizes come from the files' contents, so they have to be read before a sort can use them.
        for (ItemData *item : model->allItems())
            item->loadInfo();
        // The entry ".." stays on top in both directions. Folders turn round only when sorting by
        // name, since they have no value for the other columns. For the same reason z.txt stays
        // last in both directions of PropertiesColumn, where p1.png has 500 pixels, p10.png 800
        // and P2.png 900. With equal extensions the name decides, in the direction of the sort:
        // p10, P2, p1.
        const struct {
            int id;
            Qt::SortOrder order;
            const char *rows;
        } cases[] = {
            { ItemModel::NameColumn, Qt::AscendingOrder, ".. a b p1.png P2.png p10.png z.txt" },
            { ItemModel::NameColumn, Qt::DescendingOrder, ".. b a z.txt p10.png P2.png p1.png" },
            { ItemModel::PropertiesColumn, Qt::AscendingOrder, ".. a b p1.png p10.png P2.png z.txt" },
            { ItemModel::PropertiesColumn, Qt::DescendingOrder, ".. a b P2.png p10.png p1.png z.txt" },
            { ItemModel::OrientationSort, Qt::AscendingOrder, ".. a b p10.png P2.png p1.png z.txt" },
            { ItemModel::ExtensionColumn, Qt::DescendingOrder, ".. a b z.txt p10.png P2.png p1.png" },
            { ItemModel::DpiColumn, Qt::DescendingOrder, ".. a b p10.png P2.png p1.png z.txt" },
        };
        // A persistent index must follow its file through each sort. If a sort moved the items
        // without updating such indexes, selections would end up on other files.
        const QPersistentModelIndex held = model->indexOfFilePath(folder + "p1.png");
        for (const auto &c : cases) {
            model->sort(c.id, c.order);
            QCOMPARE(rows(*model), c.rows);
            QCOMPARE(held.data().toString(), "p1.png");
        }
        // The ratio puts the longer side first, so 20x40 gives 2:1 and not 1:2.
        const int row = model->findRow("p10.png");
        QCOMPARE(model->index(row, ItemModel::RatioColumn).data().toString(), "2:1");
        QCOMPARE(model->index(row, ItemModel::PropertiesColumn).data().toString(), "20x40,16M");
    }

    // The order is kept in the file .LumoraSort inside the folder. It has to follow renames made
    // in any sort mode, or a renamed file would lose its place.
    void customOrderSurvivesFiltersAndRenames()
    {
        make("x/ a.jpg b.png c.jpg d.jpg");
        auto model = opened();
        model->setTextFilter("jpg");
        // Shown are a, c and d in rows 0 to 2, while b.png is hidden. The move deals out anew the
        // places that the shown files hold, 0, 2 and 3, and leaves b.png in place 1: d, b, a, c.
        // The folder x is not recorded.
        model->moveRows({ model->index(2) }, model->index(0));
        QCOMPARE(rows(*model), "d.jpg a.jpg c.jpg");
        // Another window may rename one the next moment.
        QCOMPARE(testing::readFile(folder + ".LumoraSort"), "Lumora sort\nd.jpg\nb.png\na.jpg\nc.jpg\n");
        model->setTextFilter({});
        QCOMPARE(rows(*model), "x d.jpg b.png a.jpg c.jpg");
        QVERIFY(model->renameRow(1, "e.jpg"));
        // The first model has to be gone before the next one opens, so that the order can come
        // from nowhere but the disk.
        model.reset();
        model = opened();
        QCOMPARE(rows(*model), "x e.jpg b.png a.jpg c.jpg");

        // Also while the list is sorted otherwise.
        model->sort(ItemModel::NameColumn);
        QVERIFY(model->renameRow(model->findRow("b.png"), "z.png"));
        // The two names are exchanged, so each place must follow its file and not the name. From
        // e, b, a, c the renames lead to e, z, c, a.
        QVERIFY(model->batchRename({ { model->findRow("a.jpg"), "c.jpg" }, { model->findRow("c.jpg"), "a.jpg" } }));
        model->sort(ItemModel::CustomOrder);
        QCOMPARE(rows(*model), "x e.jpg z.png c.jpg a.jpg");

        // A folder without an order of its own keeps the one that was chosen before.
        model->sort(ItemModel::NameColumn, Qt::DescendingOrder);
        // The custom order becomes the latest choice, but the descending names before it are what
        // a folder without .LumoraSort must fall back to.
        model->sort(ItemModel::CustomOrder, Qt::DescendingOrder);
        QVERIFY(QFile::remove(folder + ".LumoraSort"));
        model = opened();
        QCOMPARE(model->sortMode(), int(ItemModel::NameColumn));
        QCOMPARE(rows(*model), "x z.png e.jpg c.jpg a.jpg");
        // A new model starts with the sorting chosen last, as the lines above show, so the
        // ascending names are put back.
        model->sort(ItemModel::NameColumn);
    }

    void whatWasGivenToAReplacedPhotoGoesWithIt()
    {
        const QDateTime taken(QDate(2024, 5, 1), QTime(10, 0));
        // The character code is added as seconds, 97 for "a" and 98 for "b", so the two photos
        // have capture times one second apart and are not the same picture.
        for (const char *name : { "a.jpg", "b.jpg" })
            testing::writeFile(
                folder + name, testing::datedPhoto(QImage(9, 9, QImage::Format_RGB32), taken.addSecs(*name)));
        const auto model = opened();
        model->askBeforeReplacing = [](const QString &, QString &) { return ReplaceAnswer::Overwrite; };
        // Row 1 is b.jpg, the photo about to be overwritten. Its 5 stars must not pass to a.jpg
        // when that takes over the name.
        model->setRatingAt(1, 5);
        QVERIFY(model->renameRow(0, "b.jpg"));
        QCOMPARE(rows(*model), "b.jpg");
        // Asks a fresh model, to see what was stored and not just what the first one remembers.
        QCOMPARE(opened()->itemAt(0)->rating(), 0);
    }

    void aFileGetsTheNameOfOneThatTheUserDeletes()
    {
        testing::writeFile(folder + "a.jpg", "new");
        testing::writeFile(folder + "b.jpg", "old");
        const auto model = opened();
        // The answer is Rename, but target keeps its name, which has become free in the meantime.
        // The rename must look at the disk again after asking instead of relying on the conflict
        // it found before. If the deletion fails, CancelAll makes the test fail.
        model->askBeforeReplacing = [](const QString &, QString &target) {
            return QFile::remove(target) ? ReplaceAnswer::Rename : ReplaceAnswer::CancelAll;
        };
        QVERIFY(model->renameRow(0, "b.jpg"));
        QCOMPARE(rows(*model), "b.jpg");
        QCOMPARE(testing::readFile(folder + "b.jpg"), "new");
    }

    // With subfolders included, three rows are called a.jpg, so an order that stored bare names
    // could not tell them apart. The paths relative to the folder are compared instead of the
    // names that rows() gives.
    void customOrderTellsEqualNamesApart()
    {
        make("a.jpg b.jpg x/a.jpg y/a.jpg");
        const auto paths = [this](const ItemModel &model) {
            QStringList list;
            for (const ItemData *item : model.visibleItems())
                list.append(item->filePath().mid(folder.size()));
            return list.join(' ');
        };
        auto model = opened(true);
        model->moveRows({ model->index(model->findRow(folder + "y/a.jpg")) }, model->index(0));
        QVERIFY(paths(*model).startsWith("y/a.jpg "));
        model.reset();
        // The folder alone keeps the order of what lies below.
        model = opened();
        // This list does not include the files in x/ and y/. Writing its order must not throw away
        // that y/a.jpg comes before x/a.jpg, which was set in the deep list.
        model->moveRows({ model->index(model->findRow("b.jpg")) }, model->index(model->findRow("a.jpg")));
        model.reset();
        QCOMPARE(paths(*opened(true)), "b.jpg a.jpg y/a.jpg x/a.jpg");
        // Two renames that the deep list does not see: one from within y/, by a model that has
        // opened just that folder, and one of the folder x itself. Both files must keep their
        // places under the new paths.
        ItemModel inner;
        inner.openFolder(folder + "y/");
        QVERIFY(inner.renameRow(inner.findRow("a.jpg"), "e.jpg"));
        model = opened();
        QVERIFY(model->renameRow(model->findRow("x"), "w"));
        QCOMPARE(paths(*opened(true)), "b.jpg a.jpg y/e.jpg w/a.jpg");
    }

    void subfoldersAreEnteredOnce()
    {
        make("a.jpg sub/b.jpg .hidden/c.jpg");
        // The first link leads from sub back up to the top, which would be an endless descent if
        // links were followed blindly. The second offers sub a second time, which would list b.jpg
        // twice.
        QFile::link(folder, folder + "sub/up");
        QFile::link(folder + "sub", folder + "again");
        const auto model = opened(true);
        QCOMPARE(rows(*model), "a.jpg b.jpg");
        // The file is known by its real path and not by the one through the link "again".
        QCOMPARE(model->findRow(folder + "sub/b.jpg"), 1);

        // After loading is stopped and started again, changes in subfolders must still be noticed,
        // not just those at the top.
        model->stopLoading(true);
        model->startLoading();
        make("sub/new.jpg");
        QTRY_COMPARE(rows(*model), "a.jpg b.jpg new.jpg");
    }

    // Files that belong to a photo are folded into its row. The raw file leads its group, even
    // though the JPEG spells the name in lower case. What has no photo beside it, as alone.xmp and
    // left.jpg_original, keeps a row of its own.
    void companions()
    {
        make("IMG_1.CR2 img_1.JPG IMG_1.xmp p.jpg p.jpg.xmp p.jpg_original p_1.lmbak.jpg left.jpg_original alone.xmp");
        view().showCompanionFiles = false;
        const auto model = opened();
        QCOMPARE(rows(*model), "alone.xmp IMG_1.CR2 left.jpg_original p.jpg");
        QVERIFY(model->itemAt(1)->hasCompanions());
        // ExifTool's backups are doubles of photos that only who looks for them wants to see.
        for (const auto &[hidden, shown] : { std::pair(false, "left.jpg_original p.jpg p.jpg.xmp p_1.lmbak.jpg"),
                 { true, "left.jpg_original p.jpg p.jpg.xmp p.jpg_original p_1.lmbak.jpg" } }) {
            view().showCompanionFiles = true;
            view().showHiddenFiles = hidden;
            const auto all = opened();
            all->setTextFilter("^p|left");
            QCOMPARE(rows(*all), shown);
        }
        view().showCompanionFiles = view().showHiddenFiles = false;
        make("IMG_1.CR2.pp3"); // the list hears of it later
        ItemSelection selection;
        selection.append(model->index(1));
        model->addCompanions(selection);
        // The second call must add nothing, since companions already in the selection may not be
        // doubled. The .pp3 was made after the list was opened, so companions have to be looked up
        // on the disk.
        model->addCompanions(selection);
        QCOMPARE(selection.filePaths().replaceInStrings(folder, "").join(' '),
            "IMG_1.CR2 IMG_1.xmp img_1.JPG IMG_1.CR2.pp3");
        // The order counts as well: the suffix that keeps the photo's own extension comes before
        // the bare xmp.
        QCOMPARE(CompanionFiles::instance()->companionSuffixes("NEF").join(' '), "NEF.xmp xmp jpg lmnr pp3 on1 fp1");
    }

    void mergeKeepsRecordsAndSelection()
    {
        make("a.jpg b.jpg c.jpg d.jpg");
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        selection.setCurrentRow(2);
        model->toggleTagged({ 2 });
        const ItemData *chosen = selection.currentItem();
        // The spies start after the tag was set, so that change is not counted.
        QSignalSpy gone(model.get(), &ItemModel::fileRemoved), changed(model.get(), &ItemModel::itemChanged);
        QFile::remove(folder + "a.jpg");
        QFile::remove(folder + "d.jpg");
        testing::writeFile(folder + "c.jpg", "longer than before");
        make("0.jpg ignored.xml");
        // The merge keeps the order of the rows that stay and appends what is new: 0.jpg comes
        // last although its name sorts first, so nothing jumps under the user's hand.
        model->checkContentOfCurrent();
        QCOMPARE(rows(*model), "b.jpg c.jpg 0.jpg");
        // The record must be the same object and not an equal one, since others hold pointers to
        // it. The new text has 18 characters, which shows that its size was read again.
        QCOMPARE(selection.currentItem(), chosen);
        QCOMPARE(chosen->fileSize(), 18);
        QVERIFY(chosen->isTagged());
        QCOMPARE(gone.count(), 2);
        // Preview and panes show the file anew.
        QCOMPARE(changed.count(), 1);
        // The row given is the one after the removals: with a.jpg gone, c.jpg has moved from 2 to
        // 1.
        QCOMPARE(changed.first(), QVariantList({ 1, uint(ItemModel::WholeChange) }));

        // A row that only the filter drops is no removed file.
        model->setFilterType(6);
        model->toggleTagged({ 0 });
        model->checkContentOfCurrent();
        QCOMPARE(rows(*model), "");
        QCOMPARE(gone.count(), 2);
    }

    // The timer rewrites a file every 50 ms, so the folder never gets quiet. A list that waited
    // for a pause before reading would not show b.jpg until the download ends.
    void followsAFolderThatNeverRests()
    {
        make("a.jpg");
        const auto model = opened();
        model->startLoading();
        const QSignalSpy added(model.get(), &ItemModel::itemsAdded);
        QTimer download;
        connect(&download, &QTimer::timeout, this, [this] { make("growing.xml"); });
        download.start(50);
        make("b.jpg");
        QTRY_COMPARE(rows(*model), "a.jpg b.jpg");

        // Only when all are there may they take the selection.
        QCOMPARE(added.count(), 0);
        download.stop();
        make("c.jpg");
        // Once the folder rests, a single signal reports b.jpg and c.jpg together, although b.jpg
        // had its row long before.
        QTRY_COMPARE(added.count(), 1);
        QCOMPARE(added.first(), QVariantList({ 1, 2 }));
    }

    // The name is taken, so the rename opens a dialog, and while that waits the list that asked is
    // destroyed. The rename must then return false without touching the dead model, and the other
    // list must go on noticing new files.
    void othersWatchAgainWhenARenamingListGoes()
    {
        make("a.jpg b.jpg");
        const auto staying = opened();
        staying->startLoading();
        auto going = opened();
        testing::whenShown<QDialog>(staying.get(), [&](QDialog *conflict) {
            going.reset();
            conflict->reject();
        });
        QVERIFY(!going->renameRow(0, "b.jpg"));
        make("c.jpg");
        QTRY_COMPARE(rows(*staying), "a.jpg b.jpg c.jpg");
    }

    void taggedGroupFollowsItsFiles()
    {
        make("a.jpg b.jpg c.jpg");
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        model->toggleTagged({ 1 });
        // The selection is taken while b.jpg is in row 1. When a.jpg goes it moves to row 0, so
        // the selection must hold on to the file and not to the number.
        const ItemSelection tagged = SelectionSource(&selection).persistentSelection(SelectionSource::Tagged);
        QFile::remove(folder + "a.jpg");
        model->checkContentOfCurrent();
        QCOMPARE(tagged.filePaths(), QStringList{ folder + "b.jpg" });
        QVERIFY(opened()->itemAt(0)->isTagged());
    }

    void sidecarsAmongPhotosArePassedOver()
    {
        // Sidecars next to photos are left out and do not prevent editing. Selected alone, a.xmp
        // is what the user means, so it stays in the result. A text file is no sidecar: it is kept
        // and makes the whole selection not editable.
        const struct {
            const char *files, *photos;
            bool editable;
        } cases[] = { { "a.jpg a.xmp b.jpg b.jpg.pp3 descript.ion", "a.jpg b.jpg", true }, { "a.xmp", "a.xmp", false },
            { "a.jpg c.txt", "a.jpg c.txt", false } };
        for (const auto &c : cases) {
            reset();
            make(c.files);
            const auto model = opened();
            ItemSelectionModel selection(model.get());
            selection.selectAll(false);
            const QStringList photos
                = SelectionSource(&selection).filePaths(SelectionSource::Selected | SelectionSource::WithoutSidecars);
            QCOMPARE(QStringList(photos).replaceInStrings(folder, "").join(' '), c.photos);
            QCOMPARE(bool(model->selectionCapabilities(selection.selectedRows()) & ItemModel::CanEditIptc), c.editable);
        }
    }

    // The text filter also looks at comments inside the files. Before anything is read no row
    // matches; as the loader reads the files, a.jpg and c.jpg have to appear by themselves, sorted
    // by name and not by the order in which they were read.
    void theTextFilterFindsWhatIsReadLater()
    {
        QImage image(8, 8, QImage::Format_RGB32);
        for (const char *name : { "c.jpg", "a.jpg", "b.jpg" }) {
            image.setText("Comment", *name == 'b' ? "Rain" : "Sunset");
            QVERIFY(image.save(folder + name));
        }
        const auto model = opened();
        model->setTextFilter("sunset");
        QCOMPARE(rows(*model), "");
        model->setThumbnailsEnabled(true);
        model->startLoading();
        QTRY_COMPARE(rows(*model), "a.jpg c.jpg");
    }

    // An archive shows its first page as its picture, so what is read from that JPEG must not make
    // the .cbz itself count as one. Editing would then write into the archive as if it were a
    // photo.
    void comicArchivesAreNotEditedLikeTheirFirstPage()
    {
        QVERIFY(QImage(8, 8, QImage::Format_RGB32).save(folder + "a.jpg"));
        QVERIFY(zipFiles(folder + "b.cbz", { folder + "a.jpg" }));
        const auto model = opened();
        for (int row : { 0, 1 }) {
            model->itemAt(row)->loadInfo();
            QVERIFY(model->itemAt(row)->ensureInfo());
            QCOMPARE(model->itemAt(row)->isJpeg(), row == 0);
        }
    }

    void backupsAreNotChangedAlongWithTheirPhotos()
    {
        for (const char *name : { "a.dng", "a.dng_original" })
            QVERIFY(QFile::copy(testing::dataPath("libzov/formats/mosaic.dng"), folder + name));
        // Otherwise the backup would have no row, as its photo is there.
        view().showHiddenFiles = true;
        const auto model = opened();
        for (int row : { 0, 1 })
            model->itemAt(row)->loadInfo(); // as for its thumbnail
        QVERIFY(model->itemAt(1)->ensureInfo());
        ItemSelectionModel selection(model.get());
        selection.selectAll(false);
        QVERIFY(model->selectionCapabilities(selection.selectedRows()) & ItemModel::CanEditIptc);
        const SelectionSource source(&selection);
        // The backup is dropped when files are to be changed, because its photo is selected too.
        // It is no sidecar, however, so WithoutSidecars keeps both.
        QCOMPARE(source.filePaths(SelectionSource::Selected | SelectionSource::ToChange).size(), 1);
        QCOMPARE(source.filePaths(SelectionSource::Selected | SelectionSource::WithoutBackups).size(), 1);
        QCOMPARE(source.filePaths(SelectionSource::Selected | SelectionSource::WithoutSidecars).size(), 2);
        model->setRating({ 0, 1 }, 5);
        // Packs both ratings into one number: 50 means 5 for the photo and 0 for the backup, while
        // 55 would mean that both were changed.
        QCOMPARE(model->itemAt(0)->rating() * 10 + model->itemAt(1)->rating(), 50);
        selection.firstFile();
        // Stepping through the images passes over the backup, so there is no next one.
        QVERIFY(!selection.getNext(ItemSelectionModel::NextFile, ItemData::ShowImages, false));
        selection.select(model->index(1), QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        // Selected alone, the backup is what the user chose, so now it may be changed and rated.
        QCOMPARE(source.filePaths(SelectionSource::Selected | SelectionSource::ToChange).size(), 1);
        model->setRating({ 1 }, 2);
        QCOMPARE(model->itemAt(1)->rating(), 2);
    }

    void stepsThroughFiles()
    {
        make("sub/ a.jpg b.mp3 c.jpg");
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        selection.lastFile();
        // Rows are sub 0, a.jpg 1, b.mp3 2, c.jpg 3. Going back from 3 passes over the mp3. The
        // call reports the item and leaves the current row alone: the next line starts from row 3
        // again and wraps round to 1.
        QCOMPARE(selection.getNext(ItemSelectionModel::PreviousFile, ItemData::ShowImages, false), model->itemAt(1));
        QCOMPARE(selection.getNext(ItemSelectionModel::NextFile, ItemData::ShowImages, true), model->itemAt(1));
        QVERIFY(!selection.getNext(ItemSelectionModel::NextFile, ItemData::ShowImages, false));
        QVERIFY(!selection.getNext(ItemSelectionModel::RandomFile, ItemData::ShowVideo, true));
        // Row 3 was selected, so the files in rows 1 and 2 become selected; the folder in row 0 is
        // left out. With selectAll(true) it is included, and a second call clears the selection.
        selection.invertSelection();
        QCOMPARE(SelectionSource(&selection).rows(SelectionSource::Selected), QVector<int>({ 1, 2 }));
        selection.selectAll(true);
        QCOMPARE(selection.selectedRows().size(), 4);
        selection.selectAll(true);
        QVERIFY(!selection.hasSelection());
    }

    void renames()
    {
        make("a.jpg a.xmp b.jpg");
        // Makes a.xmp follow a.jpg when that is renamed.
        CompanionFiles::instance()->useForOther = true;
        const auto model = opened(), other = opened();
        model->setRatingAt(0, 4);
        QCOMPARE(other->itemAt(0)->rating(), 4);
        // Refused are names that are empty or blank, that lead to another folder, and the name the
        // file already has.
        for (const char *refused : { "", " ", "..", "x/y.jpg", "a.jpg" })
            QVERIFY(!model->renameRow(0, refused));
        QVERIFY(!model->setData(model->index(0, ItemModel::RatingColumn), "3"));
        // Blanks and line breaks around the name are cut off, as they easily come along when
        // pasting. The colon and the question mark are legal in Unix file names and must be kept.
        QVERIFY(model->renameRow(0, " 12:30?.jpg\n"));
        QCOMPARE(onDisk(), "12:30?.jpg 12:30?.xmp b.jpg");
        QCOMPARE(other->itemAt(0)->fileName(), "12:30?.jpg");
        QCOMPARE(opened()->itemAt(0)->rating(), 4);
    }

    void batchRenameIsAllOrNothing()
    {
        make("1.jpg 2.jpg 3.jpg 4.jpg 5.jpg");
        const auto model = opened();
        // Row 1 frees 2.jpg for row 2, which is fine, but 5.jpg belongs to a file that is not
        // being renamed. That one conflict must undo the whole batch.
        QVERIFY(!model->batchRename({ { 1, "0.jpg" }, { 2, "2.jpg" }, { 3, "5.jpg" } }));
        QCOMPARE(rows(*model), "1.jpg 2.jpg 3.jpg 4.jpg 5.jpg");
        QCOMPARE(onDisk(), rows(*model));
        // make() writes a file's own name into it, so the content tells whether names and files
        // still belong together.
        QCOMPARE(testing::readFile(folder + "2.jpg"), "2.jpg");

        bool swapped = false;
        const std::unique_ptr<QThread> worker(QThread::create(withSettings([&] {
            swapped = model->batchRename({ { 0, "2.jpg" }, { 1, "1.jpg" } });
        })));
        worker->start();
        // Waits with the event loop running, so that whatever the worker hands to the main thread
        // gets done. The flag is read only after the thread has finished.
        QTRY_VERIFY(worker->isFinished());
        QVERIFY(swapped);
        // The rows keep their places and get the new names; the list is not sorted again.
        QCOMPARE(rows(*model), "2.jpg 1.jpg 3.jpg 4.jpg 5.jpg");
        QCOMPARE(testing::readFile(folder + "2.jpg"), "1.jpg");
    }

    void listsStayLists()
    {
        make("a.jpg b.jpg c.jpg sub/d.jpg");
        const auto model = opened();
        model->setTextFilter("[ab].jpg");
        ItemModel list;
        // Takes just the rows that are shown, a.jpg and b.jpg. They are copies: the description
        // set next does not reach the first model.
        list.copyFrom(*model);
        list.itemAt(0)->setDescriptionText("ours");
        QCOMPARE(model->itemAt(0)->description(), "");
        QFile::remove(folder + "a.jpg");
        list.checkContentOfCurrent();
        QCOMPARE(rows(list), "b.jpg");
        QCOMPARE(rows(*model), "b.jpg");
        list.addFiles({ folder + "c.jpg" });
        // A folder put into a list stands for the files in it. They go behind row 0, thus between
        // b.jpg and c.jpg.
        list.addFiles({ folder + "sub" }, 0);
        QCOMPARE(rows(list), "b.jpg d.jpg c.jpg");
        list.setTextFilter("d.jpg");
        // Takes out the one row the filter shows and then shows the rest, without the filter.
        list.removeShownItems();
        QCOMPARE(rows(list), "b.jpg c.jpg");
    }

    void whatIsPutIntoAListStaysInItsPlace()
    {
        make("x.unknown");
        for (const char *name : { "a.png", "b.png", "c.png" })
            makePicture(name, 8, 8);
        const auto model = opened();
        model->setTextFilter("[bc].png");
        // The list has settings of its own, so its image filter does not affect the folder's view.
        // They are declared first, so they outlive the list that points to them.
        FileViewSettings settings;
        ItemModel list(nullptr, &settings);
        list.setFilterFlags(ItemData::ShowImages);
        list.copyFrom(*model);
        list.setThumbnailsEnabled(true);
        list.addFiles({ folder + "a.png", folder + "x.unknown" }, 0);
        // The new files go behind row 0 and are not sorted in. Whether x.unknown is an image is
        // clear only after it has been read, so it is shown until then.
        QCOMPARE(rows(list), "b.png a.png x.unknown c.png");
        QTRY_COMPARE(rows(list), "b.png a.png c.png"); // once all have been read
    }

    void catalogResultsWithEqualNames()
    {
        make("x/a.jpg y/a.jpg z/a.jpg");
        const auto tree = opened(true);
        // Clears what may be tagged already, so that the query below finds these three files and
        // no more.
        tree->clearTags();
        tree->toggleTagged({ 0, 1, 2 });
        CatalogRequest request;
        request.kind = CatalogRequest::TaggedFiles;
        ItemModel model;
        model.setCatalogRequest(request, ":catalog");
        QCOMPARE(model.rowCount(), 3);
        // One of three equal names loses its tag. The query must drop exactly that path, while the
        // folder's own list keeps all its rows.
        tree->toggleTagged({ tree->findRow(folder + "y/a.jpg") });
        model.checkContentOfCurrent();
        QCOMPARE(model.rowCount(), 2);
        QCOMPARE(model.findRow(folder + "y/a.jpg"), -1);
        QCOMPARE(tree->rowCount(), 3);

        // A folder has a row, too. Deleting all that has no category must not delete what lies in it.
        const auto top = opened();
        // The rating gives the folder x a record in the catalog. The queries below must
        // nevertheless return just the three files.
        top->setRatingAt(top->findRow("x"), 1);
        request.folder = catalogSettings().toStoredPath(folder);
        request.mode = CDB::WithSubfolders;
        for (int kind : { CatalogRequest::Uncategorized, CatalogRequest::AllImages }) {
            request.kind = kind;
            model.setCatalogRequest(request, ":catalog");
            QCOMPARE(rows(model), "a.jpg a.jpg a.jpg");
        }
    }

    // The viewer starts with a single file and then gets the whole folder around it. The record
    // must remain the same object, now in row 1, since the viewer is showing it.
    void viewerKeepsItsRecord()
    {
        make("a.jpg b.jpg");
        ItemModel model;
        model.setFileList({ folder + "b.jpg" }, {});
        const ItemData *record = model.itemAt(0);
        // The second request replaces this one, so the missing folder must leave no trace.
        model.openFolderDelayed(folder + "missing/b.jpg");
        model.openFolderDelayed(folder + "b.jpg");
        QCOMPARE(model.itemAt(1), record);
        QCOMPARE(rows(model), "a.jpg b.jpg");
    }

    void browsesArchives()
    {
        QVERIFY(
            packvault::Archive(folder + "x.zip", packvault::Archive::ZIP).addFile("a/b/c.jpg", QByteArray("picture")));
        const auto model = opened();
        QVERIFY(model->openFolder(folder + "x.zip"));
        QCOMPARE(rows(*model), "a");
        QVERIFY(model->openFolder(folder + "x.zip/a/b"));
        QCOMPARE(rows(*model), "c.jpg");
        // Files within an archive cannot be renamed.
        QVERIFY(!model->renameRow(0, "d.jpg"));

        // Another program changes it.
        const ItemData *kept = model->itemAt(0);
        const QByteArray before = testing::readFile(folder + "x.zip");
        // One entry goes into the folder shown and one into its parent; just the first may appear
        // in the list.
        for (const char *name : { "a/b/d.jpg", "a/e.jpg" })
            QVERIFY(packvault::Archive(folder + "x.zip", packvault::Archive::ZIP).addFile(name, QByteArray("more")));
        const QByteArray after = testing::readFile(folder + "x.zip");
        model->checkContentOfCurrent();
        QCOMPARE(rows(*model), "c.jpg d.jpg");
        QCOMPARE(model->itemAt(0), kept);
        QCOMPARE(model->itemAt(1)->imageId(), ItemData("/x").imageId());
        // Half a file, as while another program is writing it. A zip has its directory at the end,
        // so it cannot be listed now. The rows must stay until it is readable again.
        testing::writeFile(folder + "x.zip", after.left(after.size() / 2));
        model->checkContentOfCurrent();
        QCOMPARE(rows(*model), "c.jpg d.jpg");
        testing::writeFile(folder + "x.zip", before);
        model->checkContentOfCurrent();
        QCOMPARE(rows(*model), "c.jpg");

        const std::unique_ptr<QMimeData> drag(model->mimeData({ model->index(0) }));
        QCOMPARE(testing::readFile(drag->urls().value(0).toLocalFile()), "picture");
        // An editor got that file, and the user saved his work there.
        const QString extracted = drag->urls().value(0).toLocalFile();
        // Has to come before the change: from here on the list can tell that the file was edited.
        // The work is then saved next to the archive, not into it.
        TemporaryFileList::instance()->noteHandedOver({ extracted });
        QVERIFY(testing::writeFile(extracted, "painted over"));
        QCOMPARE(TemporaryFileList::instance()->takeChangedFiles(), QStringList(folder + "c.jpg"));
        QCOMPARE(testing::readFile(folder + "c.jpg"), "painted over");
        // The copy has to go, as the last step up below expects x.zip alone in the folder.
        QVERIFY(QFile::remove(folder + "c.jpg"));
        TemporaryFileList::instance()->removeAll();
        for (const char *expected : { "b", "a", "x.zip" }) {
            // Returns the row of the folder just left, so that it can be selected again. The way
            // leads from a/b to a, to the archive's top and out to the folder that holds the
            // archive.
            QCOMPARE(model->upFolder(), 0);
            QCOMPARE(rows(*model), expected);
        }
        QCOMPARE(model->pathname(), folder);

        // With the mark of encryption in the entry's two headers.
        QByteArray locked = testing::readFile(folder + "x.zip");
        // Bit 0 of the flags marks an entry as encrypted. They lie 6 bytes into the local header
        // and 8 bytes into the one in the directory, which begins with PK\1\2.
        locked[6] = locked[6] | 1;
        const int listing = locked.indexOf("PK\1\2") + 8;
        locked[listing] = locked[listing] | 1;
        testing::writeFile(folder + "x.zip", locked);
        // Names remain readable without a password, so opening succeeds and the archive counts as
        // encrypted but not as unreadable.
        QVERIFY(!model->isEncrypted() && model->openFolder(folder + "x.zip"));
        QVERIFY(model->isEncrypted() && !model->isUnreadable());
    }

    // Two lists load thumbnails while files come and go, to bring out records that vanish while
    // they are being read.
    void loadsWhileFilesChurn()
    {
        makePicture("seed.png", 64, 48);
        const QByteArray picture = testing::readFile(folder + "seed.png");
        const auto model = opened(), other = opened();
        ItemSelectionModel selection(model.get());
        model->setThumbnailsEnabled(true);
        other->setThumbnailsEnabled(true);
        // The fixed seed gives the same sequence of changes in each run.
        QRandomGenerator random(7);
        for (int round = 0; round < 25; ++round) {
            // Every fifth round makes 200 changes, the others 10, so large and small merges
            // alternate. Each change deletes a file if it exists and writes it otherwise.
            for (int change = 0; change < (round % 5 ? 10 : 200); ++change) {
                const QString file = folder + QString::number(random.bounded(300)) + ".png";
                if (!QFile::remove(file))
                    testing::writeFile(file, picture);
            }
            model->checkContentOfCurrent();
            // There is always a row to choose: seed.png has no number for a name, so it is never
            // deleted.
            selection.setCurrentRow(random.bounded(model->rowCount()));
            model->setRatingAt(selection.currentRow(), round % 6);
            if (round % 3 == 0)
                model->sort(round % 2 ? ItemModel::WidthColumn : ItemModel::RatingColumn);
            if (round % 4 == 0)
                other->reopen(false);
            // Lets results of the loaders arrive between the changes, when the rows they were
            // meant for may have moved or gone.
            QCoreApplication::processEvents();
            QCOMPARE(model->rowCount(), onDisk().split(' ').size());
        }
        const auto hasThumbnail = [](const ItemData *item) { return item->thumbnail() != nullptr; };
        QTRY_VERIFY(std::all_of(model->visibleItems().begin(), model->visibleItems().end(), hasThumbnail));
    }

    // A step that is quadratic takes minutes here.
    void largeFolder()
    {
        const int count = 50000;
        for (int i = 0; i < count; ++i)
            QFile(folder + QString("img.%1.jpg").arg(i)).open(QIODevice::WriteOnly);
        ItemModel model;
        ItemSelectionModel selection(&model);
        QElapsedTimer timer;
        timer.start();
        // restart() gives the time since the last step and begins the next one. The limit of 20
        // seconds is wide enough for a slow machine.
        const auto step = [&](const char *name) {
            const qint64 elapsed = timer.restart();
            qInfo("%s: %lld ms", name, elapsed);
            QVERIFY(elapsed < 20000);
        };
        model.openFolder(folder);
        step("open");
        // Numbers in names sort by value, so 49999 is last.
        QCOMPARE(model.findRow(folder + "img.49999.jpg"), count - 1);
        selection.selectAll(false);
        const ItemSelection all = SelectionSource(&selection).persistentSelection(SelectionSource::WithCompanions);
        step("select all");
        model.sort(ItemModel::ModifiedColumn, Qt::DescendingOrder);
        step("sort");
        for (int i = 0; i < count; i += 2)
            QFile::remove(folder + QString("img.%1.jpg").arg(i));
        // Keeps the time spent deleting out of the merge's figure.
        timer.restart();
        model.checkContentOfCurrent();
        step("merge");
        QCOMPARE(model.rowCount(), count / 2);
        // The selection was taken in the order of the names, so place i stands for img.i.jpg
        // whatever the later sort did. A deleted file leaves its place behind with an empty path,
        // so the others do not move up.
        QCOMPARE(all.filePath(1), folder + "img.1.jpg");
        QCOMPARE(all.filePath(2), "");
    }
};

// The class with Q_OBJECT is defined in a source file and not in a header, so what moc generates
// for it has to be included at the end of the same file.
TEST_CLASS(ItemModelTest)
#include "itemmodel_test.moc"
