/*
 * Exercises the functions that write ratings, fields, keywords, dates and turned or cropped
 * pictures, on real files in a scratch folder. A test usually puts files there, sets options in
 * the process-wide settings objects, then calls a writer directly or goes through ItemProcess with
 * a model and a selection. It then judges the result from the disk: embedded metadata, raw bytes,
 * picture sizes, file dates or the list of names. The returned Written value is often compared
 * too, since it tells a refused or needless write from a done one. Order matters within a test,
 * because later steps often build on files that earlier ones have left.
 */
#include "core/appsettings.h"
#include "image/bitmap.h"
#include "image/loadparams.h"
#include "image/zovfrontend.h"
#include "items/model/itemlabels.h"
#include "items/model/itemselectionmodel.h"
#include "items/operations/filewriters.h"
#include "items/operations/iptcwriter.h"
#include "items/operations/itemprocess.h"
#include "items/operations/markwriter.h"
#include "items/operations/telling.h"
#include "items/operations/turnfile.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/iptc/iptcfields.h"
#include "metadata/iptc/iptcrecord.h"
#include "metadata/keywords.h"
#include "metadata/writing/photometadata.h"
#include "metadata/writing/sidecars.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/image/testimages.h"
#include "tests/items/model/modeltesting.h"
#include "tests/metadata/xmp/packets.h"
#include "tests/support/dialogs.h"

#include <QColorSpace>
#include <QImageReader>
#include <QMessageBox>
#include <QScopedValueRollback>

// Settings objects are singletons, so a value set in one slot could reach the next. The slots
// therefore set the switches they depend on themselves, and some hold them in a rollback object.
class ItemWritersTest : public ModelTestBase {
    Q_OBJECT

    static MetadataUpdateOptions &options() { return MyThumbSettings::instance()->metadataOptions; }
    // Looks just at the blocks inside the file, so a value that sits in a sidecar can't make a
    // check pass. Tests that want both sources merged call readMetadata() instead.
    QString embedded(const QString &name, const char *key) const
    {
        return XmpMetadata(readEmbeddedMetadata(folder + name).blocks).value(key);
    }
    // QImageReader takes the size from the header and doesn't apply an orientation tag. Swapped
    // sides thus prove that the pixels themselves were turned.
    QSize sizeOf(const QString &name) const { return QImageReader(folder + name).size(); }

private slots:
    // Qt Test runs this before each test slot, so a slot starts from what reset() leaves and not
    // from the files of the one before.
    void init() { reset(); }

    void ratingGoesIntoTheFileAndKeepsItsDate()
    {
        // One real picture and one file that holds just its own name as text, so the same call
        // must succeed for the first and fail for the second.
        makePicture("a.jpg", 32, 16);
        make("b.jpg");
        // A date well in the past: a rewrite that didn't put the old time back would leave today's
        // date and be noticed.
        platform::setFileTimes(folder + "a.jpg", 0, platform::fileTime(QDate(2020, 1, 2).startOfDay()));
        options().xmpRating = true;
        const auto model = opened();
        // The spy has to exist before the first setRating(), or a failure reported early would be
        // missed.
        QSignalSpy failed(model.get(), &ItemModel::writeFailed);
        // Two ratings in quick succession for both rows. The last one has to win, in the model as
        // well as in the file.
        for (int rating : { 1, 3 })
            model->setRating({ 0, 1 }, rating);
        // Checked before finish() on purpose: the model shows the new rating without waiting for
        // the disk.
        QCOMPARE(model->itemAt(0)->rating(), 3);
        // The files may be read from here on. Without this call the checks below could meet a file
        // that is still to be written.
        MarkWriter::instance()->finish();
        QCOMPARE(embedded("a.jpg", "xmp.Rating"), "3");
        QCOMPARE(QFileInfo(folder + "a.jpg").lastModified().date(), QDate(2020, 1, 2));
        // The first argument of the signal lists the paths that failed. value(0) gives an empty
        // default if no signal came, so the comparison fails instead of crashing.
        QCOMPARE(failed.value(0).value(0).toStringList(), QStringList{ folder + "b.jpg" });
        QCOMPARE(testing::readFile(folder + "b.jpg"), "b.jpg");
    }

    void sidecarThatIsThereIsTheOneToWrite()
    {
        // An existing sidecar beats the naming option, as "a.jpg.xmp" does with byBaseName set.
        // The short name is dropped when another picture could own it: with "a.xmp a.dng" the
        // answer is "a.jpg.xmp", whereas a movie, "a.mov", doesn't count as a rival. Case is
        // ignored for "A.JPG.xmp", unless a separate "A.JPG" is there to own it. That last case
        // needs a file system that tells case apart.
        const struct {
            const char *present;
            bool byBaseName;
            const char *written;
        } cases[] = { { "", true, "a.xmp" }, { "", false, "a.jpg.xmp" }, { "a.jpg.xmp", true, "a.jpg.xmp" },
            { "a.xmp", false, "a.xmp" }, { "a.xmp a.dng", false, "a.jpg.xmp" }, { "a.xmp a.jpg.xmp", true, "a.xmp" },
            { "a.xmp a.jpg.xmp", false, "a.jpg.xmp" }, { "a.xmp a.dng", true, "a.jpg.xmp" },
            { "a.xmp a.mov", true, "a.xmp" }, { "a.xmp a.png", true, "a.jpg.xmp" }, { "a.png", true, "a.jpg.xmp" },
            { "A.JPG.xmp", true, "A.JPG.xmp" }, { "a.jpg A.JPG A.JPG.xmp", true, "a.jpg.xmp" } };
        for (const auto &c : cases) {
            // Files of one case would be candidates in the next, so the folder starts anew. The
            // options are set after it, so that they hold whatever reset() does to them.
            reset();
            options().updateSidecar = true;
            options().useFilenameXmp = c.byBaseName;
            // An empty string means that no file is there beforehand.
            if (*c.present)
                make(c.present);
            const QString sidecar = xmpSidecarPath(folder + "a.jpg", options());
            QCOMPARE(sidecar, folder + c.written);
            testing::writeFile(sidecar, "edits");
            // The lookup for reading must arrive at the file that was chosen for writing. If the
            // two rules drifted apart, edits would be saved in one sidecar and read from another.
            QCOMPARE(sidecarOf(folder + "a.jpg").path, sidecar);
        }
    }

    void picturesOfOneNameDoNotShareStars()
    {
        options().updateSidecar = options().xmpRating = true;
        makePicture("a.jpg", 32, 16);
        // As long as "a.jpg" is alone, its title goes to the short name, "a.xmp".
        QCOMPARE(writeXmpFields(folder + "a.jpg", { { "dc.title", "Lake" } }, options(), 0), Written::Metadata);
        // Kept to show later that the sidecar both pictures could claim isn't touched by the
        // ratings.
        const QByteArray shared = testing::readFile(folder + "a.xmp");
        makePicture("a.png", 32, 16);
        // A listing of the folder serves for a moment.
        QTRY_COMPARE(xmpSidecarPath(folder + "a.jpg", options()), folder + "a.jpg.xmp");
        // Now each picture gets a sidecar under its full name. Had both used "a.xmp", the 5 would
        // have replaced the 2.
        QCOMPARE(writeMarks(folder + "a.png", { { "xmp.Rating", 2 } }, options()), Written::Marks);
        QCOMPARE(writeMarks(folder + "a.jpg", { { "xmp.Rating", 5 } }, options()), Written::Marks);
        QCOMPARE(onDisk(), "a.jpg a.jpg.xmp a.png a.png.xmp a.xmp");
        QCOMPARE(testing::readFile(folder + "a.xmp"), shared);

        const auto read = [this](const char *name, const char *key) {
            return XmpMetadata(readMetadata(folder + name).blocks).value(key);
        };
        // The rating comes from the picture's own sidecar and the title from "a.xmp", which was
        // written before there was an "a.png". Splitting the sidecars must not lose what the
        // shared one says.
        QCOMPARE(read("a.png", "xmp.Rating") + read("a.png", "dc.title"), "2Lake");
        // Nor do older ones come back.
        QVERIFY(QFile::remove(folder + "a.png"));
        // With "a.png" gone the short name is free again, but "a.xmp" is unchanged since before
        // the ratings, so a 5 can't come from there.
        QCOMPARE(read("a.jpg", "xmp.Rating"), "5");
    }

    // As when a batch has made "a.png" of it and deletes the original.
    void aNameIsFreeOnceTheOtherPictureHasGone()
    {
        // With this many entries, listing the folder takes noticeable time, which makes it
        // tempting to answer from an older listing. The last check of this test must not be
        // answered that way.
        constexpr int filesThatTakeTime = 3000;
        for (int i = 0; i < filesThatTakeTime; ++i)
            QVERIFY(testing::writeFile(folder + QString::number(i), ""));
        make("a.jpg a.png");
        // Retried, because a listing from before make() may still be in use. Both pictures could
        // own "a.xmp", so the full name is expected.
        QTRY_COMPARE(xmpSidecarPath(folder + "a.png", options()), folder + "a.png.xmp");
        QVERIFY(QFile::remove(folder + "a.jpg"));
        // No retry here, unlike above: the first answer after the deletion has to be right, or a
        // batch would give its new picture the long sidecar name.
        QCOMPARE(xmpSidecarPath(folder + "a.png", options()), folder + "a.xmp");
    }

    void sidecars()
    {
        makePicture("photo.jpg", 32, 16);
        // Compared further down to prove that marks meant for the sidecar leave the photo's bytes
        // alone.
        const QByteArray original = testing::readFile(folder + "photo.jpg");
        options().updateSidecar = true;
        const QString photo = folder + "photo.jpg";
        QCOMPARE(writeXmpFields(photo, { { "dc.title", "Kept" } }, options(), 0), Written::Metadata);
        // Another program may write the name in capitals. The next write has to find this file and
        // add to it, not put a second "photo.xmp" beside it.
        QVERIFY(QFile::rename(folder + "photo.xmp", folder + "PHOTO.XMP"));
        QCOMPARE(writeMarks(photo, { { "xmp.Rating", 2 } }, options()), Written::Marks);
        QCOMPARE(onDisk(), "PHOTO.XMP photo.jpg");
        const QByteArray sidecar = testing::readFile(folder + "PHOTO.XMP");
        // The packet starts directly with its root element, and the rating is added to the title
        // that was there, not written in place of it.
        QVERIFY(sidecar.startsWith("<x:xmpmeta") && sidecar.contains("Kept") && sidecar.contains("Rating"));
        QCOMPARE(testing::readFile(folder + "photo.jpg"), original);

        options().exportKeywords = true;
        // The second round finds the value of the first in place and has to replace it. A new
        // ItemData is loaded each time, so nothing remembered from round one can pass for a
        // result.
        for (const char *title : { "One", "Two" }) {
            QCOMPARE(writeXmpFields(photo, { { "dc.title", title } }, options(), XmpAlsoIptc), Written::Metadata);
            ItemData item(photo);
            item.loadInfo();
            QCOMPARE(item.iptcValue(5), title);
        }
        options().exportKeywords = false;

        // A sidecar that can't be parsed must make the write fail and stay as it is. Starting a
        // new one over it would destroy edits that might still be rescued by hand.
        testing::writeFile(folder + "PHOTO.XMP", "<x:xmpmeta><broken");
        QCOMPARE(writeMarks(photo, { { "xmp.Rating", 4 } }, options()), Written::Failed);
        QCOMPARE(writeCategories(photo, { { addedKeywordsKey, "a" } }, options()), Written::Failed);
        QCOMPARE(testing::readFile(folder + "PHOTO.XMP"), "<x:xmpmeta><broken");
    }

    void keywords()
    {
        makePicture("a.jpg", 32, 16);
        options().exportKeywords = true;
        options().exportFlags = MetadataUpdateOptions::ExportXmp | MetadataUpdateOptions::ExportIptc;
        const QString photo = folder + "a.jpg";
        // Flat keywords, one of them outside Latin script, so that the IPTC text encoding is tried
        // as well.
        const QVariantMap subjects{ { "dc.subject", QStringList{ "Lyon", "日本" } } };
        QCOMPARE(writeXmpFields(photo, subjects, options(), XmpAlsoIptc), Written::Metadata);
        // "Places|Lyon" ends in a word that is already there. The flat list therefore stays "Lyon,
        // 日本", while in the hierarchical list the path takes the place of the bare "Lyon".
        QCOMPARE(writeCategories(photo, { { addedKeywordsKey, "Places|Lyon" } }, options()), Written::Marks);
        QCOMPARE(embedded("a.jpg", "dc.subject"), "Lyon, 日本");
        QCOMPARE(embedded("a.jpg", "lr.hierarchicalSubject"), "Places|Lyon, 日本");
        QCOMPARE(iptcKeywordsOf(readEmbeddedMetadata(photo).blocks), QStringList({ "Lyon", "日本" }));
        // Removal is asked for by full path, and must also take away the bare last level "Lyon"
        // that the IPTC data hold.
        const QVariantMap removed{ { removedKeywordsKey, QStringList{ "Places|Lyon", "日本" } } };
        QCOMPARE(writeCategories(photo, removed, options()), Written::Marks);
        QCOMPARE(iptcKeywordsOf(readEmbeddedMetadata(folder + "a.jpg").blocks), QStringList());

        // Programs that find keywords in XMP would not see the old one.
        makePicture("b.jpg", 32, 16);
        // Builds a photo whose sole keyword is in IPTC, with no dc.subject: the record is stored
        // as a block, and the bytes of that block go into the file.
        EditedMetadata metadata;
        IptcRecord record;
        record.utf8 = 1;
        setIptcValues(&record, IptcKeywords, { "Old" });
        QCOMPARE(zovIptcStoreBlock(&metadata.blocks, &record), 0);
        QCOMPARE(writeIptcXmpToFile(folder + "b.jpg", metadata.blockData(ZOV_BLOCK_PHOTOSHOP), {}), 0);
        const QVariantMap added{ { allKeywordsKey, QStringList{ "New" } } };
        // The first dc.subject is created here, so "Old" has to be carried over from IPTC ahead of
        // "New".
        QVERIFY(writeXmpFieldsToFile(folder + "b.jpg", added, XmpAddKeywords, options()));
        QCOMPARE(embedded("b.jpg", "dc.subject"), "Old, New");
    }

    // The photo's IPTC data have its last level alone.
    void aKeywordComesIntoTheSidecarOnce()
    {
        makePicture("a.jpg", 32, 16);
        const QString photo = folder + "a.jpg";
        const QVariantMap words{ { addedKeywordsKey, QStringList{ "Places|Norway", "Sea" } } };
        // Goes into the photo itself, as no sidecar is asked for yet. Its XMP then has
        // "Places|Norway", its IPTC data just "Norway".
        QCOMPARE(writeXmpFields(photo, words, options(), XmpAlsoIptc), Written::Metadata);
        options().updateSidecar = true;
        // The sidecar doesn't exist yet and has to start with the photo's own keywords. If the
        // bare IPTC word were taken for a further keyword, "Norway" would be listed next to
        // "Places|Norway".
        QCOMPARE(writeCategories(photo, { { addedKeywordsKey, "People|Ann" } }, options()), Written::Marks);
        QCOMPARE(XmpMetadata(folder + "a.xmp").value("lr.hierarchicalSubject"), "Places|Norway, Sea, People|Ann");
        QCOMPARE(writeCategories(photo, { { removedKeywordsKey, "People|Ann" } }, options()), Written::Marks);
        // Read from the flat list this time: removing the path must take "Ann" out of here too,
        // and leave the other two.
        QCOMPARE(XmpMetadata(folder + "a.xmp").value("dc.subject"), "Norway, Sea");
    }

    void fieldsCreateOnlyAllowedBlocks()
    {
        makePicture("a.jpg", 32, 16);
        // The flag allows IPTC to be written along, but this photo has no such block, and the last
        // check demands that none is created for it.
        QVERIFY(writeXmpFieldsToFile(folder + "a.jpg", { { "dc.title", "First" } }, XmpAlsoIptc, options()));
        // Returns true although the title is taken and "First" stays: having nothing to do isn't a
        // failure.
        QVERIFY(writeXmpFieldsToFile(folder + "a.jpg", { { "dc.title", "Second" } }, XmpOnlyWhereEmpty, options()));
        QCOMPARE(embedded("a.jpg", "dc.title"), "First");
        QVERIFY(!zovIptcHasBlock(readEmbeddedMetadata(folder + "a.jpg").blocks));
    }

    void settingsThatTheCameraDoesNotKnowStayEmpty()
    {
        if (!ExifTool::isInstalled())
            QSKIP("ExifTool is not installed");
        makePicture("manual.jpg", 32, 16);
        // A lens without contacts leaves zeros like these. ApertureValue is given as well, to show
        // that it doesn't fill the aperture cell when FNumber is 0.
        ExifTool::instance()->writeTags(folder + "manual.jpg",
            { "-FNumber=0", "-ApertureValue=1", "-FocalLength=0", "-ExposureTime=0.5", "-ISO=200" }, false, false);
        const auto model = opened();
        model->itemAt(0)->loadInfo();
        QStringList cells;
        // Walks four neighbouring columns, so the test depends on their order in the enum. Moving
        // one changes the expected string.
        for (int column = ItemModel::IsoColumn; column <= ItemModel::ApertureColumn; ++column)
            cells.append(model->index(0, column).data().toString());
        // ISO is 200 and 0.5 s is shown as "1/2". The two zeros have to give empty cells, not "0".
        QCOMPARE(cells.join('|'), "200|1/2||");
    }

    void exifToolWritesThroughALink()
    {
        if (!ExifTool::isInstalled())
            QSKIP("ExifTool is not installed");
        const QString photo = folder + "a.dng", link = folder + "link.dng";
        QVERIFY(QFile::copy(testing::dataPath("libzov/formats/mosaic.dng"), photo));
        // QFile::copy() takes the permissions along, so a copy of read-only test data couldn't be
        // written without this.
        QFile::setPermissions(photo, QFile::ReadOwner | QFile::WriteOwner);
        QVERIFY(QFile::link(photo, link));
        QCOMPARE(writeXmpFields(link, { { "dc.title", "Lake" } }, options(), 0), Written::Metadata);
        // A tool that writes a new file and renames it over the given path would turn the link
        // into a plain file and leave the photo as it was. Both are ruled out here.
        QVERIFY(QFileInfo(link).isSymLink());
        QCOMPARE(embedded("a.dng", "dc.title"), "Lake");
        QFile::setPermissions(photo, QFile::ReadOwner);
        const Written written = writeXmpFields(photo, { { "dc.title", "Sea" } }, options(), 0);
        // Some accounts may write to a read-only file, so the expected outcome is taken from
        // isWritable() and not fixed.
        QCOMPARE(written != Written::Failed, QFileInfo(photo).isWritable());
    }

    void aLinkHasTheSidecarOfItsPhoto()
    {
        make("best/");
        makePicture("a.jpg", 32, 16);
        // The target is relative to the folder of the link, not to the working directory.
        QVERIFY(QFile::link("../a.jpg", folder + "best/first.jpg"));
        options().updateSidecar = true;
        QCOMPARE(
            writeXmpFields(folder + "best/first.jpg", { { "dc.title", "Lake" } }, options(), 0), Written::Metadata);
        // The sidecar lies beside the photo the link points to, and the folder of the link gets
        // none.
        QCOMPARE(onDisk(), "a.jpg a.xmp best");
        QCOMPARE(QDir(folder + "best").entryList(QDir::Files), QStringList{ "first.jpg" });
        const auto titleOf
            = [&](const QString &name) { return XmpMetadata(readMetadata(folder + name).blocks).value("dc.title"); };
        for (const QString name : { "a.jpg", "best/first.jpg" })
            QCOMPARE(titleOf(name), "Lake");
        // One that another program has put beside the link
        QVERIFY(QFile::rename(folder + "a.xmp", folder + "best/first.jpg.xmp"));
        QCOMPARE(titleOf("best/first.jpg"), "Lake");
        writeXmpFields(folder + "best/first.jpg", { { "dc.title", "Sea" } }, options(), 0);
        QCOMPARE(titleOf("best/first.jpg"), "Sea");
        // No new "a.xmp" has appeared, so the second title went into the sidecar beside the link.
        QCOMPARE(onDisk(), "a.jpg best");
    }

    void rotates()
    {
        makePicture("a.jpg", 32, 16);
        makePicture("b.png", 30, 10);
        // Takes a name that a writer might want for its temporary file. It must still be there
        // afterwards.
        make("b.png.tmp");
        const QByteArray original = testing::readFile(folder + "a.jpg");
        // No helper answers message boxes in this test, so the questions are switched off by
        // setting all bits. Tests that want to be asked set 0.
        AppSettings::instance()->showAgain = ~0u;
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        selection.selectAll(false);
        ItemProcess::losslessOnThumbView(nullptr, SelectionSource(&selection), 90, true);
        // Sides of 32 and 16 fill whole JPEG blocks, so nothing has to be trimmed and the sides
        // swap exactly.
        QCOMPARE(sizeOf("a.jpg"), QSize(16, 32));
        QCOMPARE(sizeOf("b.png"), QSize(10, 30));
        QCOMPARE(testing::readFile(folder + "a.lmbak.jpg"), original);
        QCOMPARE(onDisk(), "a.jpg a.lmbak.jpg b.png b.png.tmp");
        // The second turn finds "a.lmbak.jpg" taken. It must not overwrite it, since that is the
        // true original; the state after the first turn goes to "a_1.lmbak.jpg". The PNG gets no
        // backup in either turn.
        ItemProcess::losslessOnThumbView(nullptr, SelectionSource(&selection), 90, true);
        QCOMPARE(testing::readFile(folder + "a.lmbak.jpg"), original);
        QCOMPARE(onDisk(), "a.jpg a.lmbak.jpg a_1.lmbak.jpg b.png b.png.tmp");
    }

    void filesTurnedAtOnceGetABackupEach()
    {
        // Eight spellings of one name, which are eight files just where the file system tells case
        // apart.
        const QVector<QByteArray> names
            = { "a.jpg", "a.jpG", "a.jPg", "a.jPG", "a.Jpg", "a.JpG", "a.JPg", "a.JPG" }; // all want "a.lmbak.jpg"
        for (const QByteArray &name : names)
            makePicture(name, 32, 16);
        AppSettings::instance()->showAgain = ~0u;
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        selection.selectAll(false);
        // The first turn makes 16x32 of 32x16, the second turns the sides back. Both rounds
        // compete for backup names.
        for (const QSize &size : { QSize(16, 32), QSize(32, 16) }) {
            ItemProcess::losslessOnThumbView(nullptr, SelectionSource(&selection), 90, true);
            for (const QByteArray &name : names)
                QCOMPARE(sizeOf(name), size);
        }
        // Two rounds with eight files need 16 backups. If two files settled on the same free name
        // at the same time, one backup would be overwritten and the count would fall short. The
        // name filter ignores case by default.
        QCOMPARE(QDir(folder).entryList({ "*.lmbak.jpg" }).size(), 2 * names.size());
    }

    void severalFilesAreAskedAboutOnce()
    {
        const QVector<QByteArray> names = { "a.jpg", "b.jpg", "c.jpg" };
        // Neither 50 nor 30 is a multiple of 8 or 16, so the JPEG blocks at the edge are
        // incomplete and turning them without loss raises a question.
        for (const QByteArray &name : names)
            makePicture(name, 50, 30);
        AppSettings::instance()->showAgain = 0;
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        selection.selectAll(false);
        // No comes first because it leaves the files untouched, so Yes can start from the same
        // three pictures.
        for (const auto answer : { QMessageBox::No, QMessageBox::Yes }) {
            int questions = 0;
            // Lives for one round, so the helper bound to it is gone before the next answer is
            // installed.
            QObject scope;
            testing::whileShown<QMessageBox>(&scope, [&](QMessageBox *box) {
                ++questions;
                box->button(answer)->click();
            });
            ItemProcess::losslessOnThumbView(nullptr, SelectionSource(&selection), 90, true);
            QCOMPARE(questions, 1);
            // Tests for more than 30 and not for exactly 50, as the incomplete edge may be
            // trimmed. After No the height is still 30.
            for (const QByteArray &name : names)
                QCOMPARE(sizeOf(name).height() > 30, answer == QMessageBox::Yes);
        }
        // The list knows the backups at once.
        QCOMPARE(model->rowCount(), 6);
    }

    void noSparesOnlyTheFilesThatWereAskedAbout()
    {
        // Turns by decoding and encoding again. The rollback object restores the setting even when
        // a failed check leaves the slot early.
        const QScopedValueRollback<bool> codesAnew(MyThumbSettings::instance()->rotationUseLossless, false);
        makePicture("a.png", 50, 30);
        makePicture("b.jpg", 50, 30);
        // A JPEG in CMYK, which decoding and encoding again would not bring back in its own
        // colours.
        QVERIFY(QFile::copy(testing::dataPath("read/jpeg/cmyk.jpg"), folder + "c.jpg"));
        const QSize sizeOfPrint = sizeOf("c.jpg");
        AppSettings::instance()->showAgain = 0;
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        selection.selectAll(false);
        QStringList namedFiles;
        QObject scope;
        testing::whileShown<QMessageBox>(&scope, [&](QMessageBox *box) {
            // The names follow the first colon and line break of the message. The first box is
            // declined and later ones are accepted, so the order of the questions matters.
            namedFiles.append(box->text().section(":\n", 1).trimmed());
            box->button(namedFiles.size() == 1 ? QMessageBox::No : QMessageBox::Yes)->click();
        });
        ItemProcess::losslessOnThumbView(nullptr, SelectionSource(&selection), 90, true);
        // The first question is about its colours. Its quality is none any more.
        QCOMPARE(namedFiles, QStringList({ "c.jpg", "b.jpg" }));
        // Never named in a question, yet turned. The full 30x50 shows that nothing is trimmed on
        // this way.
        QCOMPARE(sizeOf("a.png"), QSize(30, 50));
        QCOMPARE(sizeOf("b.jpg"), QSize(30, 50));
        QCOMPARE(sizeOf("c.jpg"), sizeOfPrint);
    }

    void rotatesGifsOfOneFrameOnly()
    {
        // Kept as bytes, because a file that was rewritten could still have the same size in
        // pixels.
        const QByteArray animation = testing::readFile(testing::dataPath("read/gif/frames.gif"));
        QVERIFY(testing::writeFile(folder + "moving.gif", animation));
        QVERIFY(QFile::copy(testing::dataPath("read/gif/transparent.gif"), folder + "still.gif"));
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        for (const char *name : { "moving.gif", "still.gif" }) {
            QObject scope;
            // Accepts a message box should one come up, since the slot would otherwise wait for a
            // click.
            testing::whenShown<QMessageBox>(&scope, &QMessageBox::accept);
            selection.setCurrentFilename(folder + name);
            ItemProcess::losslessOnThumbView(nullptr, SelectionSource(&selection), 90, false);
        }
        QCOMPARE(testing::readFile(folder + "moving.gif"), animation);
        // Turned to 17x23. With more than one frame the file has to stay exactly as it was.
        QCOMPARE(sizeOf("still.gif"), QSize(17, 23));
    }

    void xmpRepeatsTheNewOrientation()
    {
        makePicture("a.jpg", 32, 16);
        // Stored in XMP as well as in Exif. If a turn changed just one of them, programs that
        // trust the other would show the photo wrongly.
        writeXmpFields(folder + "a.jpg", { { "tiff.Orientation", "6" } }, options(), 0);
        QCOMPARE(zovJpegSetExifDates(QFile::encodeName(folder + "a.jpg"), nullptr, nullptr, nullptr, 90), 0);
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        selection.selectAll(false);
        // The order is part of the test. Turning the pixels resets the orientation to 1, and the
        // next round then starts from 1 and turns the tag alone by 90 degrees, which gives 6.
        for (const bool onlyTheTag : { false, true }) {
            const QScopedValueRollback<bool> way(MyThumbSettings::instance()->rotationChangeExif, onlyTheTag);
            ItemProcess::losslessOnThumbView(nullptr, SelectionSource(&selection), 90, false);
            QCOMPARE(embedded("a.jpg", "tiff.Orientation"), onlyTheTag ? "6" : "1");
        }
    }

    void iptcDatesAndCrop()
    {
        if (!ExifTool::isInstalled())
            QSKIP("ExifTool is not installed");
        AppSettings::instance()->lotherBackup = false;
        makePicture("a.jpg", 64, 32);
        const auto model = opened();
        // The same item is asked after each rewrite, so rewriteFiles() has to refresh it and not
        // leave it with old values.
        ItemData *item = model->itemAt(0);
        IptcFields fields;
        fields.setText(90, "Besançon");
        ItemProcess::rewriteFiles(
            model.get(), { 0 }, [&](const QString &path) { return writeIptcFields(path, fields, {}); });
        QCOMPARE(item->iptcValue(90), "Besançon");
        // The text was set as an IPTC field, and its XMP counterpart has to say the same.
        QCOMPARE(embedded("a.jpg", "photoshop.City"), "Besançon");

        NewFileDates dates;
        dates.taken = QDateTime(QDate(2019, 3, 4), QTime(5, 6, 7));
        // A day apart, so that a mix-up of the two dates can't go unnoticed.
        dates.fileModified = dates.taken.addDays(1);
        // ExifTool adds the missing tag; the library overwrites it the second time.
        for (int round = 0; round < 2; ++round) {
            // A new value for each round: 05:07:07 in the first and 05:08:07 in the second. With
            // equal ones, a second write that did nothing would pass.
            dates.taken = dates.taken.addSecs(60);
            ItemProcess::rewriteFiles(
                model.get(), { 0 }, [&](const QString &path) { return writeDates(path, dates, false, false); });
            QCOMPARE(item->exifDateTaken(), dates.taken);
        }
        // Not a JPEG, so the date can't be put into it. The file's own date must then stay too, or
        // the file would look as if it had been dated.
        make("broken.jpg");
        QCOMPARE(writeDates(folder + "broken.jpg", dates, false, false), Written::Failed);
        QVERIFY(QFileInfo(folder + "broken.jpg").lastModified() != dates.fileModified);
        QVERIFY(QFile::remove(folder + "broken.jpg"));

        // Many disks have no date before 1901: all or nothing.
        makePicture("plate.jpg", 16, 16);
        const QString plate = folder + "plate.jpg";
        // Date and bytes are remembered, as it depends on the disk whether the next write can
        // succeed.
        const QDateTime scanned = QFileInfo(plate).lastModified();
        const QByteArray scan = testing::readFile(plate);
        dates.taken = dates.fileModified = QDateTime(QDate(1893, 6, 12), QTime(12, 0));
        const bool dated = writeDates(plate, dates, false, false) == Written::Metadata;
        // Either the file date and the contents are both new or both are as before. A photo with
        // the new date inside and the wrong one outside would be half done.
        QCOMPARE(QFileInfo(plate).lastModified(), dated ? dates.fileModified : scanned);
        QCOMPARE(testing::readFile(plate) == scan, !dated);
        QVERIFY(QFile::remove(plate));
        // The date was overwritten for the plate, so the expected value for the crop is taken from
        // the photo again.
        dates.fileModified = item->lastModified();

        ItemSelectionModel selection(model.get());
        selection.firstFile();
        // Starts at 16 and is 32x16, so it follows the block borders and can be cut without loss
        // or question.
        ItemProcess::losslessCrop(nullptr, SelectionSource(&selection), QRect(16, 0, 32, 16), false);
        QCOMPARE(sizeOf("a.jpg"), QSize(32, 16));
        QCOMPARE(item->lastModified(), dates.fileModified);
        // Neither a backup nor a temporary file is left. This needs the two helper files to be
        // removed above.
        QCOMPARE(onDisk(), "a.jpg");
    }

    void jobs()
    {
        // "%3" is a place marker for QString::arg(), and "%3b" is an escaped semicolon in a URL.
        // Code that treats the path as either would change the name.
        makePicture("a%3b.jpg", 32, 16);
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        selection.selectAll(false);
        const SelectionSource source(&selection);
        ItemProcess::setDescriptions(model.get(), { 0 }, "Described", "Remark", false);
        QCOMPARE(model->itemAt(0)->comment(), "Remark");
        // Read through a second model, so the text must come from the disk and not from the first
        // model's memory.
        QCOMPARE(opened()->itemAt(0)->description(), "Described");
        // A caption that says the same goes along, but isn't removed. A photo without a thumbnail has none to turn.
        const QString path = folder + "a%3b.jpg";
        QCOMPARE(writeXmpFields(path, { { "dc.description", "Remark" } }, options(), XmpAlsoIptc), Written::Metadata);
        // The first text replaces "Remark" in comment and caption alike. The empty one removes the
        // comment, and the caption still says "Corrected" in XMP and IPTC.
        for (const char *text : { "Corrected", "" }) {
            ItemProcess::setDescriptions(model.get(), { 0 }, QString(), text, false);
            QCOMPARE(embedded("a%3b.jpg", "dc.description"), "Corrected");
            QCOMPARE(iptcDatasetText(readEmbeddedMetadata(path).blocks, 120), "Corrected");
        }
        // FF FE is the marker of a JPEG comment segment. An emptied comment must take its segment
        // along, not leave one of zero length.
        QVERIFY(!testing::readFile(path).contains("\xFF\xFE"));
        QCOMPARE(rotateExifThumbnail(path, 90), Written::Nothing);
        // The comment was removed above, so one is needed again for the cleaning to have something
        // to do.
        ItemProcess::setDescriptions(model.get(), { 0 }, QString(), "Remark", false);
        ItemProcess::cleanMetadata(source, ZOV_CLEAN_COMMENT);
        QCOMPARE(model->itemAt(0)->comment(), "");
        const CatalogFixture catalog;
        catalog.rate(folder + model->itemAt(0)->fileName(), 4);
        ItemProcess::convertInto(nullptr, source, ItemProcess::ToPng);
        // The second conversion finds the first PNG in its place and has to choose "a%3b_1.png".
        // The catalogue's rating has to reach that copy too.
        ItemProcess::convertInto(nullptr, source, ItemProcess::ToPng);
        QCOMPARE(catalog.ratingOf(folder + "a%3b_1.png"), 4);
        QCOMPARE(sizeOf("a%3b_1.png"), QSize(32, 16));
    }

    // Also from what is too long for one segment, and from a packet that another program has added.
    void positionIsCleanedFromAllXmp()
    {
        const QString path = folder + "a.jpg";
        // The length field of a JPEG segment has 16 bits, so 70000 bytes can't fit and the XMP is
        // spread over several segments.
        const QByteArray log(70000, 'p');
        testing::Blocks metadata("<exif:GPSLatitude>48,SECRETN</exif:GPSLatitude><dc:title>Kept</dc:title>"
                                 "<f:Flight xmlns:f='http://example.org/' rdf:parseType='Resource'><f:Log>"
            + log + "</f:Log><f:Latitude>SECRET</f:Latitude></f:Flight>");
        const QByteArray further = testing::Blocks("<exif:GPSLatitude>SECRET</exif:GPSLatitude>"
                                                   "<xmp:Label>Harbour</xmp:Label>")
                                       .packet();
        // Appended as a second XMP block, so cleaning can't stop after the first one it finds.
        zovAppendMetadataBlock(&metadata.head, ZOV_BLOCK_XMP, further.constData(), size_t(further.size()));
        const Bitmap photo = Bitmap::fromImage(testing::quadrants(32, 16));
        photo.zovBitmap()->metadata = zovCopyMetadataBlocks(metadata.head);
        QCOMPARE(photo.save(path, -1), ZOV_OK);
        // Makes sure that all three positions were stored: the plain tag, the one nested in a
        // foreign structure and the one in the added packet. Without this the later check could
        // pass for nothing.
        QCOMPARE(testing::readFile(path).count("SECRET"), 3);
        QCOMPARE(cleanMetadata(path, ZOV_CLEAN_GPS), Written::Marks);
        const QByteArray cleaned = testing::readFile(path);
        // Looks for 60000 of the 70000 characters, since the run is cut where a segment ends. The
        // rest of the foreign structure has to survive.
        QVERIFY(!cleaned.contains("SECRET") && cleaned.contains("Harbour") && cleaned.contains(log.left(60000)));
        QCOMPARE(embedded("a.jpg", "dc.title"), "Kept");
    }

    // These files aren't changed: a sidecar may hold the edits of a raw developer, and a backup the only original.
    void filesThatStillTellAreNamed()
    {
        const QByteArray packet = testing::Blocks("<exif:GPSLatitude>48,30N</exif:GPSLatitude>").packet();
        for (const char *name : { "a.jpg", "b.jpg", "c.jpg", "d.jpg" }) {
            makePicture(name, 32, 16);
            QCOMPARE(
                writeXmpFields(folder + name, { { "exif.GPSLatitude", "48,30N" } }, options(), 0), Written::Metadata);
        }
        // Copied before the cleaning, so it still holds the position that the photo is about to
        // lose.
        QVERIFY(QFile::copy(folder + "a.jpg", folder + "a.jpg_original"));
        const char *marks = "<xmp:Rating>4</xmp:Rating><xmp:Label>Red</xmp:Label>"; // tell nobody anything
        QVERIFY(testing::writeFile(folder + "a.xmp", testing::Blocks(marks).packet()));
        QVERIFY(testing::writeFile(folder + "b.xmp", packet));
        QVERIFY(testing::writeFile(folder + "c.xmp", testing::Blocks("<dc:title>Sea</dc:title>").packet()));
        QVERIFY(testing::writeFile(folder + "descript.ion", "d.jpg Ann\n"));
        // A latitude of 0.0 counts as no position, while -0.05 below is a real one close to the
        // equator. Going by the whole degrees alone would miss it.
        QVERIFY(testing::writeFile(folder + "c.jpg.json", "{ \"geoData\": { \"latitude\": 0.0 } }"));
        QVERIFY(testing::writeFile(folder + "d.jpg.json", "{ \"geoData\": { \"latitude\": -0.05 } }"));
        // What is named depends on what was to be cleaned: "c.xmp" holds just a title and so
        // matters for XMP but not for GPS. "a.xmp" is in none of the lists. The names are in
        // sorted order, as they are compared with a sorted list.
        const struct {
            int flags;
            QStringList named;
        } cases[] = {
            { ZOV_CLEAN_ICC | ZOV_CLEAN_THUMBNAIL, {} },
            { ZOV_CLEAN_GPS, { "a.jpg_original", "b.xmp", "d.jpg.json" } },
            { ZOV_CLEAN_XMP, { "a.jpg_original", "b.xmp", "c.xmp", "descript.ion" } },
        };
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        selection.selectAll(false);
        for (const auto &c : cases) {
            QStringList texts;
            QObject user;
            // In the first case no box is expected. The texts stay empty, and skipping empty parts
            // below gives an empty list to compare.
            testing::whileShown<QMessageBox>(&user, [&](QMessageBox *box) {
                texts.append(box->informativeText());
                box->button(QMessageBox::Ok)->click();
            });
            const auto cleaned = ItemProcess::cleanMetadata(SelectionSource(&selection), c.flags);
            QCOMPARE(cleaned.photos.size(), 4);
            QWidget window;
            nameFilesThatStillTell(&window, cleaned.photos, c.flags);
            QStringList paths;
            for (const QString &name : c.named)
                paths.append(folder + name);
            QStringList named = texts.join('\n').split('\n', Qt::SkipEmptyParts);
            named.sort();
            QCOMPARE(named, paths);
        }
        QCOMPARE(testing::readFile(folder + "b.xmp"), packet);
    }

    void coloursSurviveCleaning()
    {
        // Viewers commonly take a picture without a profile for sRGB, so that profile can go.
        // Without the wider ones the same numbers would show other colours.
        const struct {
            QColorSpace space;
            bool stays;
        } cases[] = { { QColorSpace::SRgb, false }, { QColorSpace::DisplayP3, true }, { QColorSpace::AdobeRgb, true } };
        for (const auto &c : cases) {
            QImage image(32, 16, QImage::Format_RGB32);
            image.fill(qRgb(200, 80, 60));
            image.setColorSpace(c.space);
            QVERIFY(image.save(folder + "a.jpg"));
            const auto model = opened();
            ItemSelectionModel selection(model.get());
            selection.selectAll(false);
            // If the profile weren't in the file to begin with, the sRGB case would pass without
            // any cleaning.
            QVERIFY(testing::readFile(folder + "a.jpg").contains("ICC_PROFILE"));
            const int flags = ZOV_CLEAN_ICC | ZOV_CLEAN_EXIF;
            QCOMPARE(ItemProcess::cleanMetadata(SelectionSource(&selection), flags).keptProfiles, int(c.stays));
            QCOMPARE(testing::readFile(folder + "a.jpg").contains("ICC_PROFILE"), c.stays);

            // A picture in memory can be converted instead.
            QVERIFY(image.save(folder + "a.jpg"));
            Bitmap picture;
            QCOMPARE(picture.load(folder + "a.jpg", LoadParams(), nullptr), ZOV_OK);
            // Taken before the profile is dropped, as the reference for what the colour should
            // look like in sRGB.
            const QRgb before = picture.toSrgb().toImage().pixel(8, 8);
            picture.cleanMetadata(Bitmap::CleanIcc);
            QVERIFY(!zovFindIccBlock(picture.metadata()));
            // Dropping the profile in memory has to convert the pixels as well. Two steps of
            // difference allow for rounding.
            QVERIFY(qAbs(qRed(picture.toImage().pixel(8, 8)) - qRed(before)) <= 2);
        }
    }

    // The sharp photo of a blurred portrait is too long for the packet, and would still show what is cut off.
    void onlyALosslessCropDropsThePhotoInXmp()
    {
        const QString path = folder + "portrait.jpg";
        const testing::Blocks metadata(
            "<xmp:Label>Harbour</xmp:Label><GImage:Data xmlns:GImage='http://ns.google.com/photos/1.0/image/'>"
            + QByteArray(70000, 'p') + "</GImage:Data>");
        const Bitmap photo = Bitmap::fromImage(testing::quadrants(64, 48));
        photo.zovBitmap()->metadata = zovCopyMetadataBlocks(metadata.head);
        QCOMPARE(photo.save(path, -1), ZOV_OK);
        // A run of 60000 is enough, as the 70000 bytes are split between segments and don't lie in
        // one piece.
        const auto holdsPhoto = [&] { return testing::readFile(path).contains(QByteArray(60000, 'p')); };

        const TurnOptions turnOptions(false);
        Consent consent;
        // Gives the whole list back, and no box is expected, since nobody here would answer it.
        QCOMPARE(consent.ask(nullptr, QStringList(path)), QStringList(path)); // nothing yet
        QCOMPARE(writeXmpFields(path, { { "dc.description", "Remark" } }, options(), XmpAlsoIptc), Written::Metadata);
        // A turn by 180 degrees keeps the whole scene, so the photo within the metadata may stay
        // and no consent is needed.
        QCOMPARE(transformLosslessly(path, ZOV_JPEG_ROTATE_180, turnOptions, consent), Written::Picture);
        QVERIFY(holdsPhoto());
        const auto crop = [&] { return cropLosslessly(path, QRect(0, 0, 32, 32), turnOptions, consent); };
        // Without consent the crop leaves the file alone. The same call succeeds once ask() has
        // been answered with Yes, so the order of crop, question and crop must be kept.
        QCOMPARE(crop(), Written::Nothing);
        QObject user;
        testing::whenShown<QMessageBox>(&user, [](QMessageBox *box) { box->button(QMessageBox::Yes)->click(); });
        QCOMPARE(consent.ask(nullptr, QStringList(path)), QStringList(path));
        QCOMPARE(crop(), Written::Picture);
        QCOMPARE(sizeOf("portrait.jpg"), QSize(32, 32));
        // The embedded photo is dropped and the label beside it kept, so the packet is edited and
        // not simply thrown away.
        QVERIFY(!holdsPhoto());
        QCOMPARE(embedded("portrait.jpg", "xmp.Label"), "Harbour");
    }

    void whoIsCroppedOutLosslesslyIsNamedNowhere()
    {
        // The four numbers are left, top, width and height as fractions of the picture. Ann covers
        // 0.1 to 0.2 of the width, Bob 0.8 to 0.9.
        const auto face = [](const char *name, const char *x) {
            return QByteArray("<rdf:li MPReg:Rectangle='") + x + ", 0.2, 0.1, 0.2' MPReg:PersonDisplayName='" + name
                + "'/>";
        };
        const testing::Blocks metadata(
            "<MP:RegionInfo xmlns:MP='http://ns.microsoft.com/photo/1.2/' rdf:parseType='Resource'"
            " xmlns:MPRI='http://ns.microsoft.com/photo/1.2/t/RegionInfo#'"
            " xmlns:MPReg='http://ns.microsoft.com/photo/1.2/t/Region#'><MPRI:Regions><rdf:Bag>"
            + face("Ann", "0.1") + face("Bob", "0.8") + "</rdf:Bag></MPRI:Regions></MP:RegionInfo>");
        const QString path = folder + "a.jpg", sidecar = folder + "a.xmp";
        makePicture("a.jpg", 64, 32);
        // Photo and sidecar start with the same regions, and each edit has to bring both up to
        // date.
        QCOMPARE(writeXmpToFile(path, metadata.packet()), 0);
        QVERIFY(testing::writeFile(sidecar, metadata.packet()));
        const TurnOptions turnOptions(false);
        Consent consent;
        // The steps build on one another. The turn moves Ann to 0.8 and Bob to 0.1 of the 64
        // pixels, that is to about 51 and 6. Cropping from 32 on loses Bob and puts Ann at about
        // 19. The last crop keeps the first 16 pixels, so she goes too.
        const struct {
            std::function<Written()> edit;
            int left;
        } steps[] = {
            { [&] { return transformLosslessly(path, ZOV_JPEG_ROTATE_180, turnOptions, consent); }, 2 },
            { [&] { return cropLosslessly(path, QRect(32, 0, 32, 32), turnOptions, consent); }, 1 },
            { [&] { return cropLosslessly(path, QRect(0, 0, 16, 32), turnOptions, consent); }, 0 },
        };
        QCOMPARE(consent.ask(nullptr, QStringList(path)), QStringList(path)); // nothing yet
        for (const auto &step : steps) {
            QCOMPARE(step.edit(), Written::Picture);
            for (const QString &file : { path, sidecar }) {
                QCOMPARE(XmpMetadata(file).regions().size(), step.left);
                // The raw bytes are searched as well, because a name could remain in the file
                // where the parser doesn't look.
                QCOMPARE(testing::readFile(file).contains("Bob"), step.left == 2);
                QCOMPARE(testing::readFile(file).contains("Ann"), step.left > 0);
            }
        }
    }

    // A thumbnail has no profile of its own, so that of the photo counts.
    void thumbnailHasTheColoursOfTheStoredPicture()
    {
        QImage image(320, 240, QImage::Format_RGB32);
        image.fill(qRgb(60, 200, 60));
        image.setColorSpace(QColorSpace::DisplayP3);
        QVERIFY(image.save(folder + "a.png"));
        Bitmap picture;
        QCOMPARE(picture.load(folder + "a.png", LoadParams(), nullptr), ZOV_OK);
        QCOMPARE(picture.save(folder + "a.jpg", -1), ZOV_OK);
        // The first round looks at the thumbnail that save() has stored, the second at one rebuilt
        // from the file. Both must have the same colours.
        for (const bool rebuilt : { false, true }) {
            if (rebuilt)
                QCOMPARE(rebuildExifThumbnail(folder + "a.jpg"), Written::Picture);
            const QByteArray file = testing::readFile(folder + "a.jpg");
            QVERIFY(file.contains("ICC_PROFILE"));
            // The search starts at 2 to pass over the start marker of the photo itself, so the
            // next match is the thumbnail inside it.
            const QImage thumbnail = QImage::fromData(file.mid(file.indexOf("\xff\xd8\xff", 2)));
            QCOMPARE(thumbnail.size(), QSize(160, 120));
            // The plain numbers are compared at the centre of both pictures. Had the thumbnail
            // been converted to sRGB, this strong green would differ by far more than 4.
            QVERIFY(testing::isNear(thumbnail.pixel(80, 60), image.pixel(80, 60), 4));
        }
    }

    void printSizes()
    {
        ZOV_FILEINFO info = {};
        info.width = 3000;
        info.height = 2000;
        info.xDpi = info.yDpi = 300;
        // 3000 pixels at 300 dpi make 10 inches, and 2000 make 6.67.
        QCOMPARE(printSizeText(info, 0), "10.00x6.67 inches");
        // Rounding has to come last: 6.6667 times 2.54 gives 16.93, whereas the rounded 6.67 would
        // give 16.94.
        QCOMPARE(printSizeText(info, 1), "25.40x16.93 cm");
        QCOMPARE(printSizeText(info, 2), "254.0x169.3 mm");
    }
};

// The class has Q_OBJECT in a .cpp file, so its generated code is included at the end, after the
// class is fully declared.
TEST_CLASS(ItemWritersTest)
#include "itemwriters_test.moc"
