// What photographers do in turn with this program and with others, and what the catalog and the file hold then.
#include "core/mythumbsettings.h"
#include "items/categories/categorymanager.h"
#include "items/maintenance/updateprocesses.h"
#include "items/operations/filewriters.h"
#include "items/operations/markwriter.h"
#include "items/thumbnails/thumbjob.h"
#include "metadata/iptc/iptcrecord.h"
#include "metadata/keywords.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "platform/filestamp.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/items/model/modeltesting.h"
#include "widgets/diskanswer.h"

#include <QImage>
#include <QScopedValueRollback>

// Plays short stories of marks set here, in other programs and in sidecars. A story is a text of
// steps that run() carries out on one photo; afterwards inFile() and inCatalog() condense both
// sides into one line each for comparison. The catalog is shared by the whole class, so init()
// gives every case a folder of its own and resets categories and options.
class SharedMarksTest : public QObject {
    Q_OBJECT

    std::unique_ptr<CatalogFixture> f;
    // Path of the photo of the present case. The step "raw" replaces it, and the later steps and
    // inFile() follow.
    QString photo;
    // Neither is ever reset: cases numbers the folders, and changes moves the file dates on, so no
    // folder and no date comes twice.
    int cases = 0, changes = 0;

    // The step "forget" brings the catalog into a poorer state. "origin" leaves ratings and
    // categories but drops what is recorded beside them, "all" drops those too, and "Sky" drops
    // the records of one word. The statements affect every image in the catalog, which does no
    // harm, as the folders of earlier cases aren't opened again.
    const QMap<QString, const char *> forgetting{
        { "origin", "UPDATE Images SET Content=NULL; DELETE FROM ImagesProp" },
        { "all", "UPDATE Images SET Content=NULL, Rating=0; DELETE FROM ImagesProp; DELETE FROM TagsTree" },
        { "Sky", "DELETE FROM ImagesProp WHERE Value='Sky'" },
    };

    static MetadataUpdateOptions &options() { return MyThumbSettings::instance()->metadataOptions; }
    QString folder() const { return photo.left(photo.lastIndexOf('/') + 1); }
    int imageId() const { return f->db->getImageId(photo); }

    // "rating=2 label=Green flat=A,B paths=A|B iptc=C": what another program sets; the rest of the file stays.
    void changeFile(const QString &values)
    {
        // Starts from what the file holds and changes only the named values, which is how the rest
        // stays.
        EditedMetadata metadata = readEmbeddedMetadata(photo);
        XmpMetadata xmp(metadata.blocks);
        for (const QString &value : values.split(' ', Qt::SkipEmptyParts)) {
            // Blanks separate the values, so a blank within one is written as an underscore:
            // label=Client_pick sets "Client pick".
            const QString key = value.section('=', 0, 0), text = value.section('=', 1).replace('_', ' ');
            // Other keys with a dot are taken as XMP names, and what is left as a number of an
            // IPTC dataset, as in 90=Rome. An empty text after flat or paths gives an empty list,
            // by which another program removes its keywords.
            if (key == "rating")
                xmp.setValue("xmp.Rating", text);
            else if (key == "label")
                xmp.setValue("xmp.Label", text);
            else if (key == "flat")
                xmp.setList("dc.subject", text.split(',', Qt::SkipEmptyParts));
            else if (key == "paths")
                xmp.setList("lr.hierarchicalSubject", text.split(',', Qt::SkipEmptyParts));
            else if (key.contains('.'))
                xmp.setValue(key, text);
            else
                setIptc(metadata, key == "iptc" ? int(IptcKeywords) : key.toInt(), text);
        }
        QVERIFY(xmp.save(&metadata.blocks));
        QCOMPARE(
            writeIptcXmpToFile(photo, metadata.blockData(ZOV_BLOCK_PHOTOSHOP), metadata.blockData(ZOV_BLOCK_XMP)), 0);
        // Every change lies a day after the one before. Steps follow each other so fast that the
        // real times could be equal, and the change would then go unnoticed.
        platform::setFileTimes(photo, 0, platform::fileTime(QDateTime(f->date.addDays(++changes))));
    }

    // Replaces the whole sidecar by one that holds nothing but a rating. The date moves on even if
    // the rating is the same, as when a raw developer saves again.
    void writeSidecar(const QString &rating)
    {
        const QString path = folder() + "a.xmp";
        QVERIFY(testing::writeFile(path,
            "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
            "<rdf:Description xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Rating='"
                + rating.toUtf8() + "'/></rdf:RDF></x:xmpmeta>"));
        platform::setFileTimes(path, 0, platform::fileTime(QDateTime(f->date.addDays(++changes))));
    }

    static void setIptc(EditedMetadata &metadata, int dataset, const QString &text)
    {
        // Reads the present record first, so datasets other than the given one survive. Commas
        // separate several values of it.
        IptcRecord record;
        readIptcRecord(metadata.blocks, &record, IptcUtf8);
        record.utf8 = 1;
        setIptcValues(&record, dataset, text.toUtf8().split(','));
        QCOMPARE(zovIptcStoreBlock(&metadata.blocks, &record), 0);
    }

    // Gives rating, label, flat keywords, keyword paths and IPTC keywords, with a slash between
    // them and nothing for what is missing: "2/Green/Lyon//". Only the metadata in the photo
    // itself counts, so cases with a sidecar may expect "////".
    QString inFile() const
    {
        const EditedMetadata metadata = readEmbeddedMetadata(photo);
        const XmpMetadata xmp(metadata.blocks);
        return QStringList{ xmp.value("xmp.Rating"), xmp.value("xmp.Label"), xmp.values("dc.subject").join(','),
            xmp.values("lr.hierarchicalSubject").join(','), iptcKeywordsOf(metadata.blocks).join(',') }
            .join('/');
    }

    // Gives rating, number of the colour label and the names of the categories: "2/3/Lyon" for two
    // stars, green and Lyon. The names are sorted, so the order in which they were given doesn't
    // matter.
    QString inCatalog() const
    {
        const int id = imageId();
        QStringList labels = f->db->getImagesTagLabels({ id });
        labels.sort();
        return QString("%1/%2/%3").arg(f->db->getRating(id)).arg(f->db->getColorLabel(id)).arg(labels.join(','));
    }

    // Walks down from the root (-1), where the id of one level is the parent of the next, and
    // returns the last id. A level whose name begins with Hidden becomes a hidden category.
    // "untick" passes the same path as "tick" before it and relies on getting the same category.
    int category(const QString &path) const
    {
        int tagId = -1;
        for (const QString &level : path.split('|'))
            tagId = f->db->addTag(tagId, level, 0, level.startsWith("Hidden"), {}, {});
        CategoryManager::instance()->updateModel();
        return tagId;
    }

    // Shows the folder in a new list, which remembers nothing of earlier steps, and waits until
    // the first item is loaded, either with its thumbnail (step "read") or without ("list").
    void read(bool thumbnail) const
    {
        ItemModel model;
        model.setThumbnailMode(thumbnail);
        model.openFolder(folder());
        model.setThumbnailsEnabled(true);
        model.startLoading();
        model.setFirstVisualItem(0, 0, 0);
        QTRY_VERIFY(model.itemAt(0)->isLoaded(thumbnail));
    }

    void run(const QString &step)
    {
        // The first word is the command, the rest its text. Words not known here go on to
        // changeByUser(), which fails for those it doesn't know either.
        const QString command = step.section(' ', 0, 0), text = step.section(' ', 1);
        if (command == "file")
            return changeFile(text);
        if (command == "read" || command == "list")
            return read(command == "read");
        if (command == "sidecar")
            return writeSidecar(text);
        if (command == "touch") {
            // Changes the date alone, so the photo looks changed though its marks are the same.
            platform::setFileTimes(photo, 0, platform::fileTime(QDateTime(f->date.addDays(++changes))));
        } else if (command == "raw") {
            // Puts a file with the ending of a raw format in the place of the photo. Its content
            // is no picture, so marks can be only in the catalog or in a sidecar.
            QVERIFY(QFile::remove(photo));
            photo = folder() + "a.cr3";
            QVERIFY(testing::writeFile(photo, "newer than the library"));
        } else if (command == "stars")
            options().xmpRating = text == "on";
        else if (command == "forget")
            f->db->exec(forgetting.value(text));
        else if (command == "export")
            options().exportKeywords = text == "on";
        else if (command == "other")
            options().useOther = text == "on";
        else if (command == "import")
            importKeywords();
        else if (command == "toFiles")
            QCOMPARE(failuresOf(updateFilesFromCatalog, folder()), QStringList());
        else if (command == "toCatalog")
            askDiskForMany({}, MyUpdateDatabaseProcess({ photo }));
        else
            changeByUser(command, text);
    }

    // As an editor of IPTC texts does after its writing.
    void importKeywords() const
    {
        ItemModel model;
        model.openFolder(folder());
        // Loads the information and sets the id right here instead of waiting for a background
        // job, since the update needs the file's keywords and the catalog entry of the row.
        model.itemAt(0)->loadInfo();
        model.itemAt(0)->setImageId(imageId());
        model.updateCatalogCategoriesOfRows({ 0 });
        // Lets events that are still queued do their work before the model goes.
        QCoreApplication::processEvents();
    }

    void changeByUser(const QString &command, const QString &text) const
    {
        ItemModel model;
        // Has to exist before the change, or an early failure would be missed.
        QSignalSpy failed(&model, &ItemModel::writeFailed);
        model.openFolder(folder());
        if (command == "rate")
            model.setRating({ 0 }, text.toInt());
        else if (command == "label")
            model.setColorLabel({ 0 }, text.toInt());
        else if (command == "tick")
            model.addCategories({ 0 }, { category(text) });
        else if (command == "untick")
            model.removeCategories({ 0 }, { category(text) });
        else
            QFAIL(qPrintable(command));
        // Files are written in the background. Waiting here means that the next step finds the
        // marks in the file, and that a failure is counted below.
        MarkWriter::instance()->finish();
        QCOMPARE(failed.size(), 0);
    }

private slots:
    void initTestCase()
    {
        testing::startImageLibrary();
        f = std::make_unique<CatalogFixture>();
    }

    void cleanupTestCase() { f.reset(); }

    // Qt Test calls this before every test and also before every row of a data table, so a row may
    // switch options on without switching them off again.
    void init()
    {
        CategoryManager::instance()->deleteAllCategories();
        CategoryManager::instance()->updateModel();
        // No such file is written, so loading from it gives the default values.
        QSettings none(f->path("none.ini"), QSettings::IniFormat);
        options().load(none);
        photo = f->path(QString("%1/a.jpg").arg(++cases));
        QDir().mkpath(folder());
        QImage image(300, 200, QImage::Format_RGB32);
        image.fill(Qt::red);
        QVERIFY(image.save(photo));
    }

    // A row holds the steps, then what inCatalog() and what inFile() must return, in the order of
    // the columns below.
    void turns_data()
    {
        QTest::addColumn<QString>("steps");
        QTest::addColumn<QString>("catalog");
        QTest::addColumn<QString>("file");

        // Reading
        QTest::newRow("first read") << "file rating=2 label=Green flat=Lyon; read"
                                    << "2/3/Lyon"
                                    << "2/Green/Lyon//";
        // The user's 5 and Pets came before the first reading. Reading adds Lyon but must not put
        // the file's 2 over the 5.
        QTest::newRow("first read of a rated file") << "file rating=2 flat=Lyon; rate 5; tick Pets; read"
                                                    << "5/0/Lyon,Pets"
                                                    << "2//Lyon//";
        // A is listed twice and comes once. Of the path P|B only the last level becomes a category
        // of the photo.
        QTest::newRow("keywords of all kinds") << "file flat=A paths=P|B iptc=A,C; list"
                                               << "0/0/A,B,C"
                                               << "//A/P|B/A,C";
        // The same stories with and without thumbnails, as both ways of loading must treat marks
        // alike.
        for (const char *read : { "read", "list" }) {
            // The second "file" changes only the city. The rating found there is still the 2 that
            // was read before, so it says nothing new and the user's 5 stays.
            QTest::addRow("rated here, then written anew: %s", read)
                << QString("file rating=2; %1; rate 5; file 90=Rome; %1").arg(read) << "5/0/"
                << "2////";
            // Here the rating in the file itself has changed from 2 to 4, so the file is right.
            QTest::addRow("rated elsewhere: %s", read)
                << QString("file rating=2; %1; file rating=4; %1").arg(read) << "4/0/"
                << "4////";
        }

        // Sidecars
        for (const char *read : { "read", "list" }) {
            // The photo stays as it is. The sidecar alone has to be enough for a new reading.
            QTest::addRow("a sidecar has come: %s", read) << QString("%1; sidecar 4; %1").arg(read) << "4/0/"
                                                          << "////";
            QTest::addRow("a sidecar has changed: %s", read)
                << QString("sidecar 2; %1; sidecar 4; %1").arg(read) << "4/0/"
                << "////";
        }
        // The raw file can't take the 5, so only the catalog knows it. The 1 of a sidecar that
        // turns up later must not replace what the user has set.
        QTest::newRow("rated before a raw developer came") << "stars on; raw; read; rate 5; sidecar 1; read"
                                                           << "5/0/"
                                                           << "////";
        // The changed date of the raw file causes another reading, which must come to the same
        // result.
        QTest::newRow("the raw file has changed, too") << "stars on; raw; read; rate 5; sidecar 1; touch; read"
                                                       << "5/0/"
                                                       << "////";
        // Saved with the same 1, the sidecar is newer but says nothing that wasn't read before.
        QTest::newRow("the raw developer saves again")
            << "stars on; raw; read; rate 5; sidecar 1; read; sidecar 1; read"
            << "5/0/"
            << "////";
        // This time the 5 went into the photo. The 3 found there later can only have been set
        // after it, and so it wins.
        QTest::newRow("rated into the photo, then elsewhere") << "stars on; read; rate 5; file rating=3; read"
                                                              << "3/0/"
                                                              << "3////";

        // An earlier version may have taken nothing from the file, but what the user has set there stays.
        for (const char *read : { "read", "list" }) {
            // Nothing of the file is left in the catalog, and the file hasn't changed since. It
            // has to be read once more all the same.
            QTest::addRow("missed: %s", read)
                << QString("file rating=2 flat=A; read; forget all; %1").arg(read) << "2/0/A"
                << "2//A//";
            // The rating and Pets are still there, but no record of what came from the file. A
            // must not return, although the file still lists it.
            QTest::addRow("set long ago: %s", read)
                << QString("file rating=2 flat=A; read; rate 5; tick Pets; untick A; forget origin; %1").arg(read)
                << "5/0/Pets"
                << "2//A//";
        }

        // One tick
        QTest::newRow("a tick keeps the others") << "export on; read; file flat=X paths=P|B iptc=C; tick Pets"
                                                 << "0/0/Pets"
                                                 << "//X,Pets/P|B,Pets,X/C,Pets";
        // C was only in the IPTC record. Writing brings the lists together, so C appears in both
        // XMP lists and Rome in all three.
        QTest::newRow("IPTC keywords go along") << "export on; file iptc=C; tick Places|Rome"
                                                << "0/0/Rome"
                                                << "//C,Rome/Places|Rome,C/C,Rome";
        // The word goes from all three lists, and the path Places|Rome with it. A and B stay where
        // they were.
        QTest::newRow("untick") << "export on; file flat=A,Rome paths=Places|Rome iptc=Rome,B; read; untick Places|Rome"
                                << "0/0/A,B"
                                << "//A//B";
        // A hidden category isn't written, and it is left out of the paths of those below it:
        // P|Hidden|Dog becomes P|Dog.
        QTest::newRow("not exported") << "export on; tick P|Hidden; tick P|Hidden|Dog"
                                      << "0/0/Dog,Hidden"
                                      << "//Dog/P|Dog/";
        // The catalog shows -1 as 0 and Approved as the label number 3. Writing A must not put
        // these simplified values back into the file.
        QTest::newRow("marks of other programs stay") << "export on; file rating=-1 label=Approved; read; tick A"
                                                      << "0/3/A"
                                                      << "-1/Approved/A/A/";

        // The catalog into the files
        QTest::newRow("never read") << "file rating=2 label=Green flat=Lyon; rate 3; toFiles"
                                    << "3/0/"
                                    << "3/Green/Lyon//";
        // What another program has added since the last reading isn't the user's doing, so C, the
        // rating and the label stay in the file. Only the B ticked here is added.
        QTest::newRow("added elsewhere")
            << "file flat=A; read; tick B; file flat=A,C rating=4 label=Client_pick; toFiles"
            << "0/0/A,B"
            << "4/Client pick/A,C,B/B,A,C/";
        // Here the user has taken the marks away, so a rating of 0 and a label of 0 mean removing
        // them from the file.
        QTest::newRow("removed here") << "file flat=A,B rating=3 label=Red; read; untick A; rate 0; label 0; toFiles"
                                      << "0/0/B"
                                      << "0//B//";
        // -1 and Approved differ from the 0 and 3 in the catalog only in wording. That is no
        // reason to write.
        QTest::newRow("no change, no write") << "file rating=-1 label=Approved; read; toFiles"
                                             << "0/3/"
                                             << "-1/Approved///";

        // All three levels are also listed as words and become categories of the photo. Writing
        // must not add Orte and Island as paths of their own, since the long path holds them.
        QTest::newRow("levels listed as words") << "file flat=Orte,Island,Vik paths=Orte|Island|Vik; read; toFiles"
                                                << "0/0/Island,Orte,Vik"
                                                << "//Orte,Island,Vik/Orte|Island|Vik/";
        // Orte was only a level of the path at first and no mark. Ticking it makes it one, so it
        // is added as a word and as a path.
        QTest::newRow("a level that isn't listed") << "file flat=Vik paths=Orte|Vik; read; tick Orte; toFiles"
                                                   << "0/0/Orte,Vik"
                                                   << "//Vik,Orte/Orte|Vik,Orte/";

        // The files into the catalog
        QTest::newRow("an edit without keywords") << "read; tick Pets; import"
                                                  << "0/0/Pets"
                                                  << "////";
        // A has left the file and C has come, and the catalog follows in both. Pets was never in
        // the file, so its absence there means nothing.
        QTest::newRow("an edit of keywords") << "file flat=A,B; read; tick Pets; file flat=B,C; import"
                                             << "0/0/B,C,Pets"
                                             << "//B,C//";
        // A photo without keywords doesn't take away categories that were only given here.
        QTest::newRow("categories that no file has") << "read; tick Pets; toCatalog"
                                                     << "0/0/Pets"
                                                     << "////";
        // A goes because it was removed from the file, B comes back because the file has it, and
        // Pets stays as the catalog's own.
        QTest::newRow("the file's beside them") << "file flat=A,B; read; tick Pets; untick B; file flat=B; toCatalog"
                                                << "0/0/B,Pets"
                                                << "//B//";

        // Another program removes keywords after we have written some.
        const QString word = "tick Places|Sky; untick Places|Sky; file flat=Sky; read; export on; tick Pets; ";
        // Ticking and unticking only creates the category, so that the word Sky in the file finds
        // it. Writing Pets then adds Sky to the paths as well. When another program removes both,
        // the catalog must still know that Sky came from the file, and drop it.
        QTest::newRow("a word that we have added a path to") << word + "toCatalog; file flat=Pets paths=Pets; toCatalog"
                                                             << "0/0/Pets"
                                                             << "//Pets/Pets/";
        // Without the record of Sky nothing shows where it came from, so it stays, and the file
        // still has it too.
        QTest::newRow("such a word in a catalog of an earlier version") << word + "forget Sky; toCatalog"
                                                                        << "0/0/Pets,Sky"
                                                                        << "//Sky,Pets/Pets,Sky/";
        // Covers a category at the top, one below another, and one below a hidden level, which is
        // written with a shorter path than it has here.
        for (const char *path : { "Sky", "Other|Sky", "Places|Hidden|Sky" }) {
            QTest::addRow("all that was written: %s", path)
                << QString("other on; export on; tick %1; toCatalog; file flat= paths=; toCatalog").arg(path) << "0/0/"
                << "////";
            // Sky was ticked before the export was switched on and so never got into the file,
            // while A and B did. When the file loses its keywords, just those two go.
            QTest::addRow("all but what was given here alone: %s", path)
                << QString("other on; tick %1; file flat=A; read; export on; tick B; file flat= paths=; toCatalog")
                       .arg(path)
                << "0/0/Sky"
                << "////";
        }
    }

    void turns()
    {
        QFETCH(QString, steps);
        // A check that fails within a step ends only that step, so the following ones still run
        // and may fail as a consequence.
        for (const QString &step : steps.split("; "))
            run(step);
        QTEST(inFile(), "file");
        QTEST(inCatalog(), "catalog");
    }

    // As F5 does. Another process has the same catalog.
    void aRefreshShowsWhatOthersHaveGiven()
    {
        ItemModel model, found;
        // A list of single files beside the list of the folder, since a refresh has to work for
        // both.
        found.setFileList({ photo }, "Found");
        model.openFolder(folder());
        model.setThumbnailsEnabled(true);
        model.startLoading();
        ItemData *item = model.itemAt(0);
        QTRY_VERIFY(item->isLoaded(true));
        // Written straight into the database, so neither list is told. Only the refresh below can
        // bring the marks to them.
        f->db->setRatingById(item->imageId(), 3);
        f->db->assignTagRaw(item->imageId(), category("Pets"));
        for (ItemModel *list : { &model, &found }) {
            list->checkContentOfCurrent();
            QCOMPARE(list->itemAt(0)->rating(), 3);
            QVERIFY(list->itemAt(0)->hasCatalogCategories());
        }

        // The rating has to be gone first, as one given by the user would win over the sidecar.
        // The photo itself hasn't changed, so the refresh must notice the new file beside it.
        f->db->setRatingById(item->imageId(), 0);
        writeSidecar("4");
        model.checkContentOfCurrent();
        QTRY_COMPARE(item->rating(), 4);
    }

    // The catalog reads no files there, but has what the user gives them.
    void marksInFilesOfACardStay()
    {
        // Makes a rule that excludes this folder from the catalog. The flag belongs to the folder
        // at the same position, and both settings are restored at the end.
        const QScopedValueRollback<QStringList> rule(catalogSettings().folder, { folder() });
        const QScopedValueRollback<QList<bool>> excludes(catalogSettings().folderFlag, { false });
        run("file rating=4");
        ItemModel model;
        model.openFolder(folder());
        model.setThumbnailsEnabled(true);
        model.startLoading();
        ItemData *item = model.itemAt(0);
        QTRY_COMPARE(item->rating(), 4);
        // Gives the photo an entry in the catalog that knows nothing of the file's rating. The 4
        // must still be shown after a refresh and after a renaming.
        item->setTagged(true, true);
        model.checkContentOfCurrent();
        QCOMPARE(item->rating(), 4);
        QVERIFY(model.renameRow(0, "renamed.jpg"));
        QCOMPARE(item->rating(), 4);
        QVERIFY(item->isTagged());
    }

    void textsThatDifferInIptcStay()
    {
        // The IPTC texts differ from those in XMP on purpose: Short against Long, and Rom against
        // Rome. Writing a rating touches the metadata but must not level them.
        run("file 120=Short 90=Rom dc.description=Long photoshop.City=Rome");
        run("rate 3");
        run("toFiles");
        const EditedMetadata metadata = readEmbeddedMetadata(photo);
        QCOMPARE(XmpMetadata(metadata.blocks).rating(), 3);
        QCOMPARE(iptcDatasetText(metadata.blocks, 120), "Short");
        QCOMPARE(iptcDatasetText(metadata.blocks, 90), "Rom");
    }

    // A raw file, its sidecar, and others of that name.
    void oneSidecarForManyNames()
    {
        const QByteArray packet = "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
                                  "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description "
                                  "xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Rating='-1' xmp:Label='Approved'/>"
                                  "</rdf:RDF></x:xmpmeta>";
        // Three files and a.jpg share the name a, so a.xmp could belong to several of them.
        for (const char *name : { "a.txt", "a.dng" })
            QVERIFY(testing::writeFile(folder() + name, name));
        QVERIFY(testing::writeFile(folder() + "a.xmp", packet));
        options().updateSidecar = true;
        // The text file alone is rated. Its 4 must not get into a sidecar that belongs to a
        // picture, and the 0 of the others must not replace the -1 in it, so the packet has to
        // stay the same to the byte.
        for (const QString &path : { folder() + "a.txt", photo, folder() + "a.xmp", folder() + "a.dng" })
            f->rate(path, path.endsWith("txt") ? 4 : 0);
        QCOMPARE(failuresOf(updateFilesFromCatalog, folder()), QStringList());
        QCOMPARE(testing::readFile(folder() + "a.xmp"), packet);

        // A keyword for the raw file does go into the sidecar, and the rating and the label of the
        // other program stay beside it.
        QCOMPARE(writeCategories(folder() + "a.dng", { { addedKeywordsKey, "Pets" } }, options()), Written::Marks);
        const XmpMetadata sidecar(folder() + "a.xmp");
        QCOMPARE(
            sidecar.value("xmp.Rating") + sidecar.value("xmp.Label") + sidecar.value("dc.subject"), "-1ApprovedPets");
    }

    // The user may want this keyword in the file, though the settings keep keywords out.
    void keywordsMeetARatingThatWaits()
    {
        const QString first = folder() + "first.jpg";
        QVERIFY(QFile::copy(photo, first));
        MetadataUpdateOptions withKeywords = options();
        withKeywords.exportKeywords = true;
        // Both jobs are for the same photo but carry different options: only the second allows
        // keywords. Whatever the order, a job for the rating must not take this permission away.
        const int id = f->rate(photo, 3);
        const MarkWriter::Job rating{ id, { { "xmp.Rating", 3 } }, options(), {} };
        const MarkWriter::Job keyword{ id, { { addedKeywordsKey, "A" } }, withKeywords, {} };
        MarkWriter *writer = MarkWriter::instance();
        {
            // As long as the catalog is locked, the three jobs for the photo pile up and have to
            // be merged. Otherwise the writer might finish the first before the second is added,
            // and nothing would be tested.
            const auto lock = f->db->lock(); // the writer stops behind the first file
            writer->add(first, { f->rate(first, 1), { { "xmp.Rating", 1 } }, options(), {} });
            for (const MarkWriter::Job &job : { rating, keyword, rating })
                writer->add(photo, job);
        }
        // Stands outside the block, because the writer goes on only after the lock is released.
        // Waiting for it with the lock held would never end.
        writer->finish();
        QCOMPARE(inFile(), "3//A/A/");
    }

    // The two rows differ in whether the job looks into the catalog after the marks are set or
    // before there is an entry.
    void whatWasReadBeforeAMarkWasWrittenTakesNothingBack_data()
    {
        QTest::addColumn<bool>("isKnown");
        QTest::newRow("in the catalog") << true;
        QTest::newRow("not yet") << false; // and marked in another list
    }

    // A new photo, which the list was reading already when the user marked it.
    void whatWasReadBeforeAMarkWasWrittenTakesNothingBack()
    {
        QFETCH(bool, isKnown);
        options().xmpRating = options().exportKeywords = true;
        changeFile("rating=2 flat=Beach");
        const int pets = category("Pets");
        const QFileInfo file(photo);
        // The steps of the job are called one by one instead of by a loading list, so that marks
        // can be set and written exactly between the reading and the finishing.
        ThumbJob job{ ItemData(file), std::make_shared<ThumbnailSettings>(), f->db,
            std::make_shared<CatalogPermission>() };
        if (!isKnown)
            job.lookupCatalog();
        const int id = f->db->assignTag(photo, pets, file.lastModified(), file.size());
        f->db->setRatingById(id, 5);
        if (isKnown)
            job.lookupCatalog();
        // Takes the file's old state, rating 2 and Beach, into the job.
        job.read();
        // Now the file gets 5 and Pets, which makes what the job has read out of date before it is
        // stored.
        MarkWriter::instance()->add(
            photo, { id, { { "xmp.Rating", 5 }, { addedKeywordsKey, "Pets" } }, options(), {} });
        MarkWriter::instance()->finishUnseen();
        job.finish();
        // Finishing must neither bring back the 2 nor drop Pets. Beach is missing for now and
        // comes with the next reading below, which sees the file as it is.
        QCOMPARE(inCatalog(), "5/0/Pets");
        read(true);
        QCOMPARE(inCatalog(), "5/0/Beach,Pets");
    }

    void whatCanTakeNoMarksIsNoFailure()
    {
        options().xmpRating = options().exportKeywords = true;
        for (const char *name : { "a.bmp", "a.mp4", "a.dng", "a.txt" }) {
            const QString path = folder() + name;
            // Only the BMP is a real picture. The others contain just their own name, so they have
            // the ending of a format but nothing to write marks into.
            QVERIFY(qstrcmp(name, "a.bmp") ? testing::writeFile(path, name) : QImage(photo).save(path));
            const QByteArray before = testing::readFile(path);
            ItemData(path).setRating(3, true);
            // Such files are reported as written though their bytes stay the same, or the user
            // would get an error for every one of them. The rating is kept in the catalog.
            QCOMPARE(writeMarks(path, { { "xmp.Rating", 3 } }, options()), Written::Marks);
            QCOMPARE(writeCategories(path, { { addedKeywordsKey, "Pets" } }, options()), Written::Marks);
            QCOMPARE(testing::readFile(path), before);
            QCOMPARE(f->ratingOf(path), 3);
        }
    }
};

TEST_CLASS(SharedMarksTest)
#include "sharedmarks_test.moc"
