#include "core/appsettings.h"
#include "disk/archive/archive.h"
#include "disk/archive/archivereader.h"
#include "disk/archive/zipfiles.h"
#include "image/bitmap.h"
#include "image/zovfileinfo.h"
#include "image/zovfrontend.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/temporaryfilelist.h"
#include "items/operations/fileoperation.h"
#include "items/operations/itemprocess.h"
#include "items/operations/turnfile.h"
#include "metadata/metadatablocks.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/sidecars.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/fulldisk.h"
#include "views/filelist/mythumblistview.h"
#include "views/filelist/mythumbview.h"
#include "views/filelist/thumbpainting.h"
#include "views/files/dlgarchive.h"
#include "views/files/myfiledialog.h"
#include "widgets/qxtlabel.h"

#include <QBuffer>
#include <QDialogButtonBox>
#include <QMessageBox>
#include <QScopedValueRollback>

#include <fstream>

// The file view's commands together with the dialogs and the copier that they call.
class FileViewCommandsTest : public ModelTestBase {
    Q_OBJECT

    using Answer = std::function<void(QWidget *dialog)>;

    // Each answer is for the next modal dialog that inherits its class.
    void expect(const char *className, const Answer &answer) { answers.append({ className, answer }); }

    void answerNextDialog()
    {
        QWidget *dialog = QApplication::activeModalWidget();
        if (dialog && !answers.isEmpty() && dialog->inherits(answers.first().first))
            QTimer::singleShot(0, dialog, [dialog, answer = answers.takeFirst().second] { answer(dialog); });
    }

    static Answer click(const char *buttonName)
    {
        return [=](QWidget *dialog) { dialog->findChild<QAbstractButton *>(buttonName)->click(); };
    }

    static Answer choose(QMessageBox::StandardButton button)
    {
        return [=](QWidget *box) { static_cast<QMessageBox *>(box)->button(button)->click(); };
    }

    static void addFace(XmpMetadata &xmp, const QString &rectangle)
    {
        xmp.applyEdits({ { "MP.RegionInfo/MPRI:Regions", XmpEdit::CreateArray, {} } });
        xmp.setValue("MP.RegionInfo/MPRI.Regions[1]/MPReg.Rectangle", rectangle);
    }

    void show(const QString &names)
    {
        make(names);
        files = std::make_unique<MyThumbView>();
        files->setPathname(folder);
    }

    void pack(const QStringList &names)
    {
        packvault::Archive archive(folder + "x.zip", packvault::Archive::ZIP);
        for (const QString &name : names) {
            QBuffer content;
            content.setData(name.toUtf8());
            QVERIFY(archive.addFile(name, &content, QDate(2019, 3, 4).startOfDay()));
        }
    }

    ItemModel *model() const { return files->model(); }
    QByteArray content(const QString &name) const { return testing::readFile(folder + name); }

    std::unique_ptr<MyThumbView> files;
    QList<QPair<const char *, Answer>> answers;
    QTimer watch;

private slots:
    void initTestCase()
    {
        connect(&watch, &QTimer::timeout, this, [this] { answerNextDialog(); });
        watch.start(10);
    }

    void init()
    {
        reset();
        view().filter = 5;
    }

    void cleanup()
    {
        files.reset();
        TemporaryFileList::instance()->removeAll();
        QCOMPARE(std::exchange(answers, {}).size(), 0);
    }

    void renameAsksBeforeItReplaces()
    {
        show("a.jpg b.jpg");
        model()->setRating({ 0 }, 4);
        model()->setRating({ 1 }, 1);
        QVERIFY(!model()->renameRow(0, ".jpg")); // the name was deleted by mistake
        expect("DlgFileReplace", click("pbSkip"));
        QVERIFY(!model()->renameRow(0, "b.jpg"));
        QCOMPARE(content("b.jpg"), "b.jpg");

        expect("DlgFileReplace", click("pbReplace"));
        QVERIFY(model()->renameRow(0, "b.jpg"));
        QCOMPARE(onDisk(), "b.jpg");
        QCOMPARE(content("b.jpg"), "a.jpg");
        QCOMPARE(rows(*model()), "b.jpg");
        QCOMPARE(opened()->itemAt(0)->rating(), 4);
    }

    void replaceKeepsTheTargetWhenTheRenameFails()
    {
        show("a.jpg b.jpg");
        expect("DlgFileReplace", [this](QWidget *dialog) {
            QFile::remove(folder + "a.jpg");
            click("pbReplace")(dialog);
        });
        expect("QMessageBox", choose(QMessageBox::Ok));
        QVERIFY(!model()->renameRow(0, "b.jpg"));
        QCOMPARE(onDisk(), "b.jpg");
        QCOMPARE(content("b.jpg"), "b.jpg");
    }

    void linkNeverReplacesTheFileThatItLeadsTo()
    {
        QVERIFY(QFile::link(folder + "b.jpg", folder + "a.jpg"));
        show("b.jpg");
        expect("DlgFileReplace", click("pbReplace"));
        expect("QMessageBox", choose(QMessageBox::Ok));
        QVERIFY(!model()->renameRow(0, "b.jpg"));
        QCOMPARE(content("b.jpg"), "b.jpg");
    }

    void renameNamesWhatCouldNotFollow()
    {
        CompanionFiles::instance()->useForOther = true;
        testing::writeFile(folder + "descript.ion", "a.jpg At the lake");
        show("a.jpg a.xmp b.xmp");
        QString text;
        expect("QMessageBox", [&](QWidget *box) {
            text = static_cast<QMessageBox *>(box)->text();
            box->close();
        });
        QVERIFY((testing::FullDisk(0), model()->renameRow(model()->indexOfFilePath(folder + "a.jpg").row(), "b.jpg")));
        QTRY_VERIFY(text.endsWith(folder + "descript.ion\n" + folder + "a.xmp"));
        QCOMPARE(content("b.xmp") + content("descript.ion"), "b.xmpa.jpg At the lake");
    }

    void sideFilesDoNotTakeTheSelection()
    {
        view().filter = FileViewSettings().filter;
        view().showHiddenFiles = true;
        show("a.jpg");
        files->selectAllFiles();
        for (const QString name : { "a.xmp", "a.lmbak.jpg", "a.jpg_original", "b.jpg" }) {
            make(name);
            model()->checkContentOfCurrent();
            QTRY_VERIFY(model()->indexOfFilePath(folder + name).isValid());
            QCOMPARE(files->singleSelectedItem()->fileName(), name == "b.jpg" ? "b.jpg" : "a.jpg");
        }
    }

    void whatIsLeftOfADeletedPhotoComesIntoSight()
    {
        view().showCompanionFiles = false;
        show("a.jpg b.dng b.dng_original b.jpg");
        for (const bool byUs : { false, true }) {
            QCOMPARE(rows(*model()), "a.jpg b.dng");
            files->selectFilename(byUs ? "b.dng" : "a.jpg");
            if (byUs)
                files->deleteCurrent(false);
            else
                QVERIFY(QFile::remove(folder + "b.dng"));
            QTRY_COMPARE(rows(*model()), "a.jpg b.dng_original b.jpg");
            QCOMPARE(files->singleSelectedItem()->fileName(), "a.jpg");
            make("b.dng");
            model()->checkContentOfCurrent();
        }
    }

    // The new file comes last, until its width is known.
    void aNewFileIsInSightWhereItIsSortedIn()
    {
        for (int i = 10; i < 60; ++i)
            makePicture(QString("%1.png").arg(i), 100 + i, 10);
        show("sub/");
        files->resize(500, 400);
        files->show();
        model()->setThumbnailsEnabled(true);
        files->setSort(ItemModel::WidthColumn, MyThumbView::Ascending);
        QTRY_VERIFY(model()->itemAt(model()->rowCount() - 1)->isLoaded(false));
        makePicture("new.png", 5, 10);
        model()->checkContentOfCurrent();
        QTRY_COMPARE(model()->findRow("new.png"), 1);
        const QRect cell = files->currentView()->visualRect(model()->index(1));
        QVERIFY(files->currentView()->viewport()->rect().contains(cell.center()));
    }

    void filesOfOthersLeaveTheUsersSelection()
    {
        show("a.jpg");
        files->show();
        files->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(files.get(), testing::patienceMs));
        files->selectAllFiles();
        for (const QString name : { "b.jpg", "c.jpg" }) {
            make(name);
            QTRY_VERIFY(model()->indexOfFilePath(folder + name).isValid());
            QTRY_COMPARE(files->currentFilename(), folder + (name == "b.jpg" ? "a.jpg" : "c.jpg"));
            files->selectNone();
        }
        files->selectFilename("a.jpg");
        make("d.jpg");
        files->refresh();
        QVERIFY(model()->indexOfFilePath(folder + "d.jpg").isValid());
        QCOMPARE(files->singleSelectedItem()->fileName(), "a.jpg");
        makePicture("a.jpg", 32, 16);
        ItemProcess::convertIntoOfView(nullptr, files.get(), ItemProcess::ToPng);
        QCOMPARE(files->singleSelectedItem()->fileName(), "a.png");
    }

    void otherListsFollowARenamedFolder()
    {
        show("old/inner/ old/inner/a.jpg");
        ItemModel other;
        other.openFolder(folder + "old/inner");
        QVERIFY(model()->renameRow(0, "new"));
        QCOMPARE(other.pathname(), folder + "new/inner/");
        QCOMPARE(rows(other), "a.jpg");
    }

    void swapsNamesOnAWorker()
    {
        show("a.jpg b.jpg");
        QString stuck;
        QVERIFY(files->rename({ { 0, "b.jpg" }, { 1, "a.jpg" } }, &stuck) && stuck.isEmpty());
        QCOMPARE(content("a.jpg") + content("b.jpg"), "b.jpga.jpg");
    }

    void deleteHitsTheChosenGroupWhileRowsShift()
    {
        view().showCompanionFiles = false;
        show("b.jpg c.jpg c.xmp d.jpg");
        model()->toggleTagged({ 1 });
        files->selectFilename("d.jpg");
        expect("QMessageBox", [](QWidget *box) { static_cast<QMessageBox *>(box)->buttons().at(1)->click(); });
        const ItemSelection chosen = ItemSelection::fromSelection(files->selectionSource(), true, true);
        make("a.jpg");
        files->refresh();
        files->deleteSelection(chosen, false);
        QCOMPARE(onDisk(), "a.jpg b.jpg d.jpg");
        QCOMPARE(rows(*model()), onDisk());
    }

    void namesInOtherEncodingsLeadToTheirFiles()
    {
        for (const QByteArray name :
            { "caf\xE9.jpg", "\xF0\x9F.jpg", "\xEE\xBF\xA9.jpg", "\xEF\xBB\xBF日本\xFF.jpg" }) {
            std::ofstream((folder.toUtf8() + name).constData()) << "picture";
            const auto list = opened();
            QCOMPARE(testing::readFile(list->itemAt(0)->filePath()), "picture");
            QVERIFY(list->renameRow(0, "é.jpg"));
            QCOMPARE(onDisk(), "é.jpg");
            QVERIFY(std::remove((folder.toUtf8() + "é.jpg").constData()) == 0);
        }
    }

    void aMistypedPathChangesNothing()
    {
        show("a.jpg");
        files->setPathname(folder + "missing");
        QVERIFY(model()->newFolder().isValid());
    }

    void copiesFilesAndFoldersOutOfAnArchive()
    {
        pack({ "top/z.jpg", "top/sub/deep/b.jpg", "top/other.jpg", "top/sub/a.jpg", "top/subway.jpg" });
        show("out/");
        files->setPathname(folder + "x.zip");
        files->setPathname(folder + "x.zip/top");
        files->selectionModel()->selectFiles({ folder + "x.zip/top/sub", folder + "x.zip/top/z.jpg" });
        MyFileDialog().copyFiles(ItemSelection::fromSelection(files->selectionSource(), false, false), folder + "out");
        QCOMPARE(QDir(folder + "out").entryList(QDir::AllEntries | QDir::NoDotAndDotDot).join(' '), "sub z.jpg");
        for (const QString name : { "z.jpg", "sub/a.jpg", "sub/deep/b.jpg" })
            QCOMPARE(content("out/" + name), "top/" + name);
        QCOMPARE(QFileInfo(folder + "out/z.jpg").lastModified().date(), QDate(2019, 3, 4));

        QString source;
        expect("DlgFileReplace", [&](QWidget *dialog) {
            source = dialog->findChild<QxtLabel *>("lFolder2")->text();
            click("pbSkip")(dialog);
        });
        MyFileDialog().copyFiles(ItemSelection::fromPaths({ folder + "x.zip/top/z.jpg" }), folder + "out");
        QCOMPARE(source, folder + "x.zip/top/");
    }

    void marksComeBackAfterAnArchive()
    {
        pack({ "z.jpg" });
        show("a.jpg");
        MyThumbListView *list = files->listView();
        files->setPathname(folder + "x.zip");
        list->setHoverRow(0);
        files->setPathname(folder);
        const int row = model()->findRow("a.jpg");
        const auto marks = [&] {
            const QRect cell = list->visualRect(model()->index(row));
            const QPoint corner = thumbImageRect(cell, MyThumbSettings::instance()->appearance).topLeft();
            return list->viewport()->grab({ corner, QSize(12, 12) }).toImage();
        };
        const QImage before = marks();
        model()->toggleTagged({ row });
        QVERIFY(marks() != before);
    }

    void aSourceThatIsMissingIsReported()
    {
        show("out/");
        expect("QtOtherDialog", click("skipButton"));
        MyFileDialog().copyFiles(ItemSelection::fromPaths({ folder + "x.zip/damaged.jpg" }), folder + "out");
    }

    void anEntryThatClimbsOutSpoilsItsFolder()
    {
        pack({ "sub/../../evil.jpg", "sub/a.jpg", "good.jpg" });
        make("out/");
        QCOMPARE(ArchiveReader(folder + "x.zip").extractEntries({ "sub", "good.jpg", "missing" }, folder + "out"),
            QStringList({ "", folder + "out/good.jpg", "" }));
        QCOMPARE(onDisk(), "out x.zip");
    }

    void aDamagedArchiveSaysSo()
    {
        show("bad.zip");
        files->setPathname(folder + "bad.zip");
        QVERIFY(files->findChild<QLabel *>());
        files->upFolder();
        QVERIFY(!files->findChild<QLabel *>());
    }

    void anEmptyListSaysWhy()
    {
        const auto notice = [this] {
            const QLabel *label = files->findChild<QLabel *>();
            return label ? label->text() : QString();
        };
        show("a.jpg");
        make("empty/");
        QCOMPARE(notice(), "");
        files->model()->setQuickRatingFilter(1, 5);
        QTRY_COMPARE(notice(), "No file matches the filter.");
        files->setPathname(folder + "empty/");
        QTRY_COMPARE(notice(), "There is nothing to show here.");
        make("empty/b.jpg");
        QTRY_COMPARE(notice(), "");
    }

    void packingAsksBeforeItReplaces()
    {
        show("a.jpg x.zip");
        files->selectFilename("a.jpg");
        const auto enterName = [](QWidget *dialog) {
            dialog->findChild<QLineEdit *>()->setText("x");
            dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
        };
        expect("DlgArchive", enterName);
        expect("QMessageBox", choose(QMessageBox::No));
        expect("DlgArchive", [](QWidget *dialog) { static_cast<QDialog *>(dialog)->reject(); });
        QVERIFY(!DlgArchive().exec(files->selectionSource()));
        QCOMPARE(content("x.zip"), "x.zip");

        expect("DlgArchive", enterName);
        expect("QMessageBox", choose(QMessageBox::Yes));
        QVERIFY(DlgArchive().exec(files->selectionSource()));
        QCOMPARE(packvault::Archive(folder + "x.zip").fileList(), QStringList{ "a.jpg" });
    }

    void packingNamesTheFoldersThatItLeavesOut()
    {
        show("a.jpg holidays/");
        files->selectionModel()->selectAll(false);
        QString message;
        expect("DlgArchive", [](QWidget *dialog) {
            dialog->findChild<QLineEdit *>()->setText("x");
            dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
        });
        expect("QMessageBox", [&](QWidget *box) {
            message = static_cast<QMessageBox *>(box)->text();
            box->close();
        });
        QVERIFY(DlgArchive().exec(files->selectionSource()));
        QVERIFY(message.contains("holidays"));
    }

    void aFullDiskLeavesTheOldFiles()
    {
        makePicture("a.jpg", 64, 32);
        show("x.zip");
        const QByteArray picture = content("a.jpg");
        files.reset();

        bool packed;
        Written turned;
        Consent consent;
        consent.ask(nullptr, QStringList());
        {
            const testing::FullDisk full(100);
            packed = zipFiles(folder + "x.zip", { folder + "a.jpg" });
            turned = transformLosslessly(folder + "a.jpg", ZOV_JPEG_ROTATE_90, TurnOptions(true), consent);
        }

        QVERIFY(!packed && turned == Written::Nothing && !consent.warnings().isEmpty());
        QCOMPARE(onDisk(), "a.jpg x.zip");
        QCOMPARE(content("a.jpg"), picture);
        QCOMPARE(content("x.zip"), "x.zip");
    }

    void theCurrentFileIsInSightAfterADelete()
    {
        for (int i = 100; i < 400; ++i)
            make(QString("%1.dat").arg(i));
        show("400.dat");
        files->resize(500, 400);
        files->show();
        QVERIFY(QTest::qWaitForWindowExposed(files.get(), testing::patienceMs));
        QItemSelectionModel *selection = files->selectionModel();
        selection->setCurrentIndex(model()->index(0), QItemSelectionModel::NoUpdate);
        selection->select(
            { model()->index(0), model()->index(149) }, QItemSelectionModel::Select | QItemSelectionModel::Rows);
        files->deleteCurrent(false);
        const QAbstractItemView *list = files->currentView();
        QCOMPARE(model()->itemAt(selection->currentIndex().row())->fileName(), "250.dat");
        QTRY_VERIFY(list->viewport()->rect().intersects(list->visualRect(selection->currentIndex())));
    }

    void slowRatingsCanBeStopped()
    {
        show("a.jpg b.jpg c.jpg d.jpg e.jpg f.jpg");
        int changed = 0;
        const QObject scope;
        connect(model(), &ItemModel::itemChanged, &scope, [&] { QThread::msleep(++changed < 6 ? 750 : 0); });
        expect("MyProgressThreadDialog", [](QWidget *dialog) { dialog->findChild<QAbstractButton *>()->click(); });
        model()->setRating({ 0, 1, 2, 3, 4, 5 }, 3);
        QCOMPARE(model()->itemAt(0)->rating(), 3);
        QCOMPARE(model()->itemAt(5)->rating(), 0);
    }

    void aSlowDeleteCanBeStopped()
    {
        struct SlowFile : FileOperation::File {
            using File::File;
            bool isDir() const override
            {
                while (!released)
                    QThread::msleep(10);
                return false;
            }
            std::atomic<bool> released{ false };
        };
        make("a.dat b.dat");
        SlowFile first(folder + "a.dat");
        FileOperation::File second(folder + "b.dat");
        expect("MyProgressThreadDialog", [&](QWidget *dialog) {
            dialog->findChild<QAbstractButton *>()->click();
            first.released = true;
        });
        QVERIFY(!FileOperation::deleteFiles({ &first, &second }, false));
        QCOMPARE(onDisk(), "b.dat");
        QVERIFY(first.done && !second.done && !second.failed);
    }

    void unpackingCanBeStopped()
    {
        pack({ "one", "two" });
        const std::atomic<bool> stop{ true };
        ArchiveReader reader(folder + "x.zip", &stop);
        QCOMPARE(reader.extractEntries({ "one", "two" }, folder), QStringList({ "", "" }));
        QCOMPARE(onDisk(), "x.zip");
    }

    void convertingKeepsWhatTheTargetCanHold()
    {
        const Bitmap picture = Bitmap::fromImage(QImage(8, 8, QImage::Format_RGB32));
        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        params.formatIndex = int16_t(zovGetFormatIndexByName("tiff"));
        void *pages = ZOV::beginMultiPage(folder + "pages.tif", platform::WriteAs::ownFile(), 3, &params);
        for (int page = 0; page < 3; ++page)
            QCOMPARE(ZOV::addPage(pages, picture.zovBitmap(), &params), ZOV_OK);
        QCOMPARE(zovMultiPageEnd(pages), ZOV_OK);
        show("notes.txt");
        files->selectAllFiles();
        ItemProcess::convertInto(nullptr, files->selectionSource(), ItemProcess::ToTiff);
        ZovFileInfo copy;
        QCOMPARE(ZOV::readInfo(folder + "pages_1.tif", copy), ZOV_OK);
        QCOMPARE(copy.info.imageCount, 3);

        QString text;
        expect("QMessageBox", [&](QWidget *box) {
            text = static_cast<QMessageBox *>(box)->text();
            box->close();
        });
        ItemProcess::convertInto(nullptr, files->selectionSource(), ItemProcess::ToPng);
        QVERIFY(text.contains("pages.tif: further pages"));
    }

    // Only the orientation changes, so that the gain map and the depth map stay and follow.
    void heicPhotosAreTurnedWithoutCodingThemAnew()
    {
        show("notes.txt");
        const QString fixture = testing::dataPath("read/heic/tonemap.heic"), path = folder + "a.heic";
        // Like other programs', this face is where it was before the orientation.
        const QRectF face(0, 0, 0.25, 0.5);
        XmpMetadata sidecar(static_cast<const ZOV_METADATA_BLOCK *>(nullptr));
        sidecar.setValue("tiff.Orientation", "6");
        addFace(sidecar, "0, 0, 0.25, 0.5");
        EditedMetadata packet;
        QVERIFY(sidecar.save(&packet.blocks));
        QVERIFY(writeXmpSidecar(folder + "a.xmp", packet.blockData(ZOV_BLOCK_XMP)));
        const TurnOptions options(false);
        Consent consent;
        consent.ask(nullptr, QStringList());
        // One turn for all pictures; or one of its own for the photo, with a film behind it
        const QByteArray apple = testing::readFile(fixture), bits = "pixi" + QByteArray::fromHex("0000000003080808");
        const QByteArray samsung
            = QByteArray(apple)
                  .replace(bits, "irot" + QByteArray::fromHex("0300000000000000"))
                  .replace(QByteArray::fromHex("00020403040586"), QByteArray::fromHex("00020403040485"))
            + QByteArray::fromHex("0000000c") + "mpvdfilm";
        Bitmap whole;
        QCOMPARE(whole.load(fixture), ZOV_OK);
        QImage expected = whole.toImage();
        for (const QByteArray &photo : { apple, samsung }) {
            QVERIFY(testing::writeFile(path, photo));
            for (const int orientation : { 3, 8, 1, 6 }) {
                QCOMPARE(turnFile(path, 90, options, consent), Written::Picture);
                expected = expected.transformed(QTransform().rotate(90));
                Bitmap turned;
                QCOMPARE(turned.load(path), ZOV_OK);
                QCOMPARE(turned.toImage().convertToFormat(QImage::Format_RGB32),
                    expected.convertToFormat(QImage::Format_RGB32));
                QCOMPARE(ZOV::orientationTag(readEmbeddedMetadata(path).blocks), orientation);
                QCOMPARE(XmpMetadata(folder + "a.xmp").value("tiff.Orientation").toInt(), orientation);
                QCOMPARE(XmpMetadata(folder + "a.xmp").regions().value(0).rect, face);
            }
            QCOMPARE(testing::readFile(path), photo);
        }

        // Mirrored, or of two minds about the orientation
        const struct {
            QByteArray photo, before, after;
        } others[] = { { apple, "irot", "imir" },
            { samsung, "irot" + QByteArray::fromHex("0300000000"), "irot" + QByteArray::fromHex("0200000000") },
            { apple, "MM" + QByteArray::fromHex("002a00000008000201120003000000010006"),
                "MM" + QByteArray::fromHex("002a00000008000201120003000000010001") } };
        for (const auto &other : others) {
            const QByteArray file = QByteArray(other.photo).replace(other.before, other.after);
            QVERIFY(file != other.photo && testing::writeFile(path, file));
            QCOMPARE(turnFile(path, 90, options, consent), Written::Nothing);
            QCOMPARE(testing::readFile(path), file);
        }
    }

    void turningBySavingLosesNothingUnasked()
    {
        show("notes.txt");
        QFile::copy(testing::dataPath("libzov/formats/mosaic.dng"), folder + "raw.erf");
        const QByteArray raw = testing::readFile(folder + "raw.erf");
        const TurnOptions options(false);
        Consent consent;
        consent.ask(nullptr, QStringList());
        QCOMPARE(turnBySaving(folder + "raw.erf", 90, options, consent), Written::Nothing);
        QCOMPARE(consent.warnings().size(), 1);
        QCOMPARE(testing::readFile(folder + "raw.erf"), raw);

        ZOV_SAVE_PARAMS params;
        zovSetDefaultSaveParams(&params);
        params.formatIndex = int16_t(zovGetFormatIndexByName("webp"));
        params.quality = -1;
        QImage image(32, 16, QImage::Format_RGB32);
        for (int i = 0; i < 32 * 16; ++i)
            image.setPixel(i % 32, i / 32, qRgb(i * 37, i * 91, i * 53));
        QCOMPARE(
            ZOV::save(folder + "a.webp", platform::WriteAs::ownFile(), Bitmap::fromImage(image).zovBitmap(), &params),
            ZOV_OK);
        XmpMetadata sidecar(static_cast<const ZOV_METADATA_BLOCK *>(nullptr));
        addFace(sidecar, "0, 0, 0.25, 0.5");
        EditedMetadata packet;
        QVERIFY(sidecar.save(&packet.blocks));
        QVERIFY(writeXmpSidecar(folder + "a.xmp", packet.blockData(ZOV_BLOCK_XMP)));
        QCOMPARE(turnBySaving(folder + "a.webp", 90, options, consent), Written::Picture);
        QCOMPARE(XmpMetadata(folder + "a.xmp").regions().value(0).rect, QRectF(0.5, 0, 0.5, 0.25));
        Bitmap turned;
        QCOMPARE(turned.load(folder + "a.webp"), ZOV_OK);
        QCOMPARE(turned.toImage().convertToFormat(QImage::Format_RGB32),
            image.transformed(QTransform().rotate(90)).convertToFormat(QImage::Format_RGB32));

        // The codec turns this one by itself, but its regions are those of the picture before that.
        const QByteArray exif
            = QByteArray::fromHex("457869660000 49492a0008000000 0100 120103000100000006000000 00000000");
        const Bitmap sideways = Bitmap::fromImage(image);
        zovAppendMetadataBlock(&sideways.zovBitmap()->metadata, ZOV_BLOCK_EXIF, exif.constData(), size_t(exif.size()));
        ZOV_SAVE_PARAMS lossless = params;
        lossless.formatIndex = int16_t(zovGetFormatIndexByName("jpegxl"));
        lossless.quality = 100;
        QCOMPARE(ZOV::save(folder + "b.jxl", platform::WriteAs::ownFile(), sideways.zovBitmap(), &lossless), ZOV_OK);
        QVERIFY(writeXmpSidecar(folder + "b.xmp", packet.blockData(ZOV_BLOCK_XMP)));
        QCOMPARE(turnBySaving(folder + "b.jxl", 90, options, consent), Written::Picture);
        QCOMPARE(XmpMetadata(folder + "b.xmp").regions().value(0).rect, QRectF(0.75, 0.5, 0.25, 0.5));

        // Coded with loss, it is asked about.
        params.quality = 80;
        QCOMPARE(
            ZOV::save(folder + "a.webp", platform::WriteAs::ownFile(), Bitmap::fromImage(image).zovBitmap(), &params),
            ZOV_OK);
        const QByteArray lossy = testing::readFile(folder + "a.webp");
        QCOMPARE(turnBySaving(folder + "a.webp", 90, options, consent), Written::Nothing);
        QCOMPARE(consent.takeWaitingFiles(), QStringList{ folder + "a.webp" });
        QCOMPARE(testing::readFile(folder + "a.webp"), lossy);
    }

    void namedRegionsStayOnTheirPixels()
    {
        show("notes.txt");
        const QScopedValueRollback<uint> noQuestions(AppSettings::instance()->showAgain, ~0u);
        const TurnOptions options(false);
        const QRect face(16, 16, 16, 16);
        const struct {
            QSize size;
            int turn;
            QRect crop, expected;
        } cases[] = {
            { { 64, 32 }, ZOV_JPEG_ROTATE_90, {}, { 0, 16, 16, 16 } },
            // What is no whole block is trimmed.
            { { 64, 37 }, ZOV_JPEG_ROTATE_90, {}, { 0, 16, 16, 16 } },
            { { 71, 32 }, ZOV_JPEG_ROTATE_270, {}, { 16, 32, 16, 16 } },
            { { 71, 37 }, ZOV_JPEG_FLIP_HORIZONTAL, {}, { 32, 16, 16, 16 } },
            { { 71, 37 }, ZOV_JPEG_NONE, { 20, 0, 51, 37 }, { 0, 16, 16, 16 } },
        };
        for (const auto &c : cases) {
            QImage image(c.size, QImage::Format_RGB32);
            image.fill(Qt::white);
            const Bitmap picture = Bitmap::fromImage(image);
            const double width = c.size.width(), height = c.size.height();
            XmpMetadata xmp(picture.metadata());
            addFace(xmp,
                QString("%1, %2, %3, %4")
                    .arg(face.x() / width)
                    .arg(face.y() / height)
                    .arg(face.width() / width)
                    .arg(face.height() / height));
            QVERIFY(xmp.save(&picture.zovBitmap()->metadata));
            const QString path = folder + "faces.jpg";
            QFile::remove(path);
            QCOMPARE(picture.save(path, zovGetFormatIndexByName("jpeg")), ZOV_OK);
            QVERIFY(testing::writeFile(folder + "faces.xmp", blockCopy(picture.zovBitmap()->metadata, ZOV_BLOCK_XMP)));
            ZovFileInfo info;
            QCOMPARE(ZOV::readInfo(path, info), ZOV_OK);
            Consent consent;
            const auto change = [&] {
                return c.crop.isEmpty() ? transformLosslessly(path, c.turn, options, consent)
                                        : cropLosslessly(path, c.crop, options, consent);
            };
            change(); // only asks
            QCOMPARE(consent.ask(nullptr, QStringList(path)), QStringList(path));
            QCOMPARE(change(), Written::Picture);
            QCOMPARE(ZOV::readInfo(path, info), ZOV_OK);
            const XmpMetadata inFile(info.info.metadata), inSidecar(folder + "faces.xmp");
            for (const XmpMetadata *xmp : { &inFile, &inSidecar }) {
                const QRectF region = xmp->regions().value(0).rect;
                QCOMPARE(QTransform::fromScale(info.info.width, info.info.height).mapRect(region).toRect(), c.expected);
            }
        }
    }

    void jobsNameTheFilesThatTheyCouldNotChange()
    {
        makePicture("a.jpg", 32, 16);
        show("broken.jpg");
        files->selectAllFiles();
        QSignalSpy failed(model(), &ItemModel::writeFailed);
        ItemProcess::cleanMetadata(files->selectionSource(), ZOV_CLEAN_COMMENT);
        QCOMPARE(failed.value(0).value(0).toStringList(), QStringList{ folder + "broken.jpg" });

        QString text;
        expect("QMessageBox", [&](QWidget *box) {
            text = static_cast<QMessageBox *>(box)->text();
            box->close();
        });
        ItemProcess::convertInto(nullptr, files->selectionSource(), ItemProcess::ToPng);
        QVERIFY(text.endsWith("\n\n" + folder + "broken.jpg"));
    }
};

TEST_CLASS(FileViewCommandsTest)
#include "fileviewcommands_test.moc"
