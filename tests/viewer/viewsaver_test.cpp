#include "tests/viewer/viewerfixture.h"

#include "core/mythumbsettings.h"
#include "disk/archive/archive.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/loadoptions.h"
#include "image/zovfrontend.h"
#include "items/model/itemdata.h"
#include "items/model/itemmodel.h"
#include "items/model/subject.h"
#include "items/operations/filewriters.h"
#include "items/operations/markwriter.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/longxmp.h"
#include "metadata/xmp/xmpmetadata.h"
#include "platform/filestamp.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/metadata/xmp/packets.h"
#include "tests/support/dialogs.h"
#include "tests/support/fulldisk.h"
#include "tests/support/madefiles.h"
#include "tools/metadata/xmp/dlgeditxmp.h"
#include "viewer/viewedits.h"
#include "viewer/viewsaver.h"

#include <QClipboard>
#include <QScopeGuard>
#include <QScopedValueRollback>

using namespace testing;

class ViewSaverTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { startImageLibrary(); }

    void aClickThatBelongsToTheQuestionBeforeDiscardsNothing()
    {
        const auto restore = qScopeGuard(
            [interval = QApplication::doubleClickInterval()] { QApplication::setDoubleClickInterval(interval); });
        QApplication::setDoubleClickInterval(60000);
        for (const bool quitting : { true, false }) { // nobody has asked before the picture alone is closed
            ViewerFixture f;
            QVERIFY(f.openTurned("a.png"));
            f.user.before = [](QDialog *dialog) {
                QTest::mouseClick(static_cast<QMessageBox *>(dialog)->button(QMessageBox::No), Qt::LeftButton);
            };
            QCOMPARE(f.window->canClose(quitting), !quitting);
            QCOMPARE(f.user.seen, QStringList{ "Save changed file" });
        }
    }

    void everyWayOutAsksOnce()
    {
        using Way = std::function<void(ViewerFixture &)>;
        const Way ways[] = {
            [](ViewerFixture &f) { f.window->onFileNext(); },
            [](ViewerFixture &f) { f.window->onReload(); },
            [](ViewerFixture &f) { f.window->open(f.path("c.png")); },
            [](ViewerFixture &f) { f.window->openBitmap("/new", Bitmap::fromImage(quadrants(8, 8))); },
            [](ViewerFixture &f) { f.window->openLoaded(f.path("c.png"), Bitmap::fromImage(quadrants(60, 20)), {}); },
            [](ViewerFixture &f) {
                f.window->files()->selection()->selectFilename(f.path("c.png"));
                QCoreApplication::processEvents();
            },
        };
        for (const Way &leave : ways) {
            for (const QString answer : { "Cancel", "Don't Save", "Save" }) {
                ViewerFixture f;
                QVERIFY(f.openTurned("a.png"));
                f.user.answers = QStringList{ answer, "Yes" };
                leave(f);
                QCOMPARE(f.user.seen.count("Save changed file"), 1);
                QCOMPARE(f.sizeOnDisk("a.png"), answer == "Save" ? QSize(20, 40) : QSize(40, 20));
                QCOMPARE(f.window->isModified(), answer == "Cancel");
                if (answer == "Cancel") {
                    QCOMPARE(f.window->title(), "* a.png");
                    QCOMPARE(f.window->files()->selection()->currentFilePath(), f.path("a.png"));
                    QCOMPARE(f.shownSize(), QSize(20, 40));
                } else {
                    // No undo step of the old picture is left.
                    const QSize shown = f.shownSize();
                    f.trigger("cmd_undo");
                    QCOMPARE(f.shownSize(), shown);
                }
            }
        }
    }

    void whoNeverSavesChangesIsAskedAboutANewPicture()
    {
        ViewerFixture f;
        AppSettings::instance()->savingChanges = 2;
        QVERIFY(f.window->openBitmap("Screenshot", Bitmap::fromImage(quadrants(8, 8))));
        QVERIFY(!f.window->canClose());
        QCOMPARE(f.user.seen, QStringList{ "Save changed file" });
    }

    void failedWriteKeepsFileAndEdit()
    {
        ViewerFixture f;
        QVERIFY(f.openTurned("a.png"));
        const QByteArray original = readFile(f.path("a.png"));
        AppSettings::instance()->savingChanges = 1;
        bool saved, left, savedAs;
        {
            const FullDisk full;
            f.user.answers = QStringList{ "Yes", "OK", "Yes", "OK", f.path("new.png"), "OK" };
            saved = f.window->save();
            left = f.window->files()->goTo(ItemSelectionModel::NextFile);
            savedAs = f.window->saver()->saveCurrent(true);
        }
        QVERIFY(!saved && !left && !savedAs);
        QCOMPARE(f.user.seen.count("Error"), 3);
        QCOMPARE(readFile(f.path("a.png")), original);
        QCOMPARE(QDir(f.folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 3);
        QCOMPARE(f.window->title(), "* a.png");
        QCOMPARE(ViewSettings::instance()->defaultFormat, "jpeg");
    }

    void reloadAndTrashGetTheStoredPhoto()
    {
        ViewerFixture f;
        QVERIFY(f.openTurned("a.png"));
        AppSettings::instance()->savingChanges = 1;
        AppSettings::instance()->confirmDel = false;
        AppSettings::instance()->useRecycleBin = true;
        f.user.answers = QStringList{ "No", "No", "Yes" };
        f.window->onDelete();
        f.window->onReload();
        QVERIFY(f.window->isModified());
        f.window->onReload();
        QVERIFY(!f.window->isModified());
        QCOMPARE(f.sizeOnDisk("a.png"), QSize(40, 20));
        QVERIFY(f.user.answers.isEmpty());

        // One question is enough for what goes past the trash.
        f.user.seen.clear();
        f.user.answers = QStringList{ "Yes" };
        QVERIFY(f.openTurned("a.png"));
        f.window->onDeleteFileWithoutBin();
        QCOMPARE(f.user.seen, QStringList{ "Delete items" });
        QVERIFY(!QFile::exists(f.path("a.png")));
    }

    void failedSelectionOrToolResultIsReported()
    {
        ViewerFixture f;
        QVERIFY(f.open("a.png"));
        {
            const FullDisk full;
            f.user.answers = QStringList{ f.path("x.png"), "OK", f.path("y.png"), "OK" };
            f.window->onSaveSelectionAs();
            f.window->saver()->saveToolResult(Bitmap::fromImage(noise(9, 9)), true, false);
        }
        QCOMPARE(f.user.seen.count("Error"), 2);
    }

    void previewsOfOldPixelsGo()
    {
        const QByteArray preview = encoded(noise(20, 20), "JPG");
        const auto counted = [&](const QString &path) {
            const QByteArray file = readFile(path);
            const bool hasRest = file.contains("Harbour") && file.contains("Camera\xff\xd8\xff note ");
            return hasRest ? file.contains(preview) + file.contains(preview.toBase64()) : -1;
        };
        for (const QString ending : { "jpg", "png" }) {
            ViewerFixture f;
            QVERIFY(writeWithPreviews(f.path("photo.jpg"), quadrants(64, 48), preview));
            QVERIFY(f.open("photo.jpg"));
            f.user.answers = QStringList{ f.path("same." + ending), f.path("part." + ending), f.path("new." + ending),
                f.path("again." + ending) };
            f.window->onSaveCopy();
            f.window->bitmapView()->setSelection(QRect(0, 0, 32, 32));
            f.window->onSaveSelectionAs();
            f.window->bitmapView()->setSelection(QRect());
            f.window->onRotate90();
            f.window->onSaveCopy();
            QCOMPARE(counted(f.window->subject().filesToRead().value(0)), 0);
            f.window->edits()->markSaved();
            f.window->onSaveCopy();
            QCOMPARE(counted(f.path("same." + ending)), 2);
            for (const char *name : { "part.", "new.", "again." })
                QCOMPARE(counted(f.path(name + ending)), 0);
        }
    }

    // The sharp photo of a blurred portrait, which is too long for one segment.
    void photoInXmpGoesOnlyWithTheContent()
    {
        const QByteArray sharp = encoded(noise(300, 200), "JPG").toBase64();
        const Blocks metadata("<xmp:Label>Harbour</xmp:Label><photoshop:History>" + QByteArray(70000, 'h')
            + "</photoshop:History><GImage:Data xmlns:GImage='http://ns.google.com/photos/1.0/image/'>" + sharp
            + "</GImage:Data>");
        for (const bool isTurned : { true, false }) {
            ViewerFixture f;
            const QString path = f.path("portrait.jpg");
            Bitmap photo = Bitmap::fromImage(quadrants(64, 48));
            photo.zovBitmap()->metadata = zovCopyMetadataBlocks(metadata.head);
            QCOMPARE(photo.save(path, -1), ZOV_OK);
            QVERIFY(readFile(path).contains(sharp.left(1000)) && f.open("portrait.jpg"));
            if (!isTurned) {
                f.window->bitmapView()->setSelection(QRect(0, 0, 32, 32));
                f.window->edits()->clearSelectedArea();
            }
            for (int turn = 0; turn < AppSettings::instance()->undoMax; ++turn)
                f.window->onRotate90();
            f.user.answers = isTurned ? QStringList{ "Yes" } : QStringList{ "Save", "Yes" };
            QVERIFY(f.window->save());
            QCOMPARE(f.user.seen.count("Save"), isTurned ? 0 : 1);
            QCOMPARE(readFile(path).contains(sharp.left(1000)), isTurned);
            EditedMetadata saved = readEmbeddedMetadata(path);
            joinLongXmp(&saved.blocks);
            const QByteArray packet = saved.blockData(ZOV_BLOCK_XMP);
            QVERIFY(packet.contains("Harbour") && packet.contains(QByteArray(70000, 'h')));
            QCOMPARE(packet.contains(sharp), isTurned);

            // The file has it no longer, so nobody is asked again.
            f.window->onRotate90();
            f.user.answers = QStringList{ "Yes" };
            QVERIFY(f.window->save());
            QCOMPARE(f.user.seen.count("Save"), isTurned ? 0 : 1);
        }
    }

    void previewsOfOldPixelsGoFromSidecars()
    {
        ViewerFixture f;
        AppSettings::instance()->showAgain = ~0u;
        const QByteArray preview = encoded(noise(20, 20), "JPG");
        QVERIFY(writeWithPreviews(f.path("photo.jpg"), quadrants(64, 48), preview));
        const QByteArray sidecar = readEmbeddedMetadata(f.path("photo.jpg")).blockData(ZOV_BLOCK_XMP);
        for (const char *name : { "photo.jpg", "copy.jpg" }) {
            QVERIFY(writeJpeg(f.path(name), quadrants(64, 48)));
            QVERIFY(writeFile(f.path(name) + ".xmp", sidecar));
        }
        QVERIFY(f.open("photo.jpg"));
        for (const bool changes : { false, true }) {
            if (changes)
                f.window->onRotate90();
            f.user.answers = QStringList{ f.path("copy.jpg"), "Yes" };
            f.window->onSaveCopy();
            QVERIFY(f.window->save());
            for (const char *name : { "photo.jpg", "copy.jpg" }) {
                const QByteArray left = readFile(f.path(name) + ".xmp");
                QCOMPARE(left == sidecar, !changes);
                QVERIFY(left.contains("Harbour") && left.contains(preview.toBase64()) != changes);
            }
        }
    }

    // Also those that the other one hides.
    void fileAndSidecarKeepTheirOwnTexts()
    {
        const Blocks own(xmpArray("dc:subject", "Bag", { "Lake" }) + "<photoshop:City>Oslo</photoshop:City>");
        const Blocks beside(xmpArray("dc:subject", "Bag", { "Mountain" }) + "<xmp:Rating>4</xmp:Rating>");
        MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        for (const bool withSidecars : { false, true }) {
            const QScopedValueRollback<bool> sidecars(options.updateSidecar, withSidecars);
            ViewerFixture f;
            AppSettings::instance()->showAgain = ~0u;
            const QString path = f.path("photo.jpg");
            QVERIFY(writeJpeg(path, quadrants(64, 32), 6));
            QCOMPARE(writeXmpToFile(path, own.packet()), 0);
            QVERIFY(writeFile(f.path("photo.xmp"), beside.packet()));
            QVERIFY(f.openTurned("photo.jpg") && f.window->save());
            const XmpMetadata now(path);
            QCOMPARE(now.value("dc.subject") + now.value("photoshop.City") + now.value("xmp.Rating"), "LakeOslo");
            QCOMPARE(readFile(f.path("photo.xmp")), beside.packet());
            QCOMPARE(f.sizeOnDisk("photo.jpg"), QSize(64, 32));

            // What is changed here is changed in both.
            f.window->edits()->changeMetadata([&](ZOV_METADATA_BLOCK **blocks) {
                return applyXmpFields(blocks, { { addedKeywordsKey, "Boat" } }, 0, options);
            });
            f.window->onRotate90();
            QVERIFY(f.window->save());
            QCOMPARE(XmpMetadata(path).value("dc.subject"), "Lake, Boat");
            QCOMPARE(XmpMetadata(f.path("photo.xmp")).value("dc.subject"), "Mountain, Boat");
        }
    }

    // By its name the sidecar of the original speaks for the copy, too.
    void aCopyShowsItsOwnCaptionUpright()
    {
        const Blocks beside("<photoshop:City>Oslo</photoshop:City><tiff:Orientation>6</tiff:Orientation>");
        ViewerFixture f;
        QVERIFY(writeJpeg(f.path("photo.jpg"), quadrants(64, 32), 6));
        QVERIFY(writeFile(f.path("photo.xmp"), beside.packet()));
        QVERIFY(f.open("photo.jpg"));
        QCOMPARE(f.shownSize(), QSize(32, 64));
        f.window->edits()->changeMetadata([](ZOV_METADATA_BLOCK **blocks) {
            return applyXmpFields(
                blocks, { { "photoshop.City", "Rome" } }, 0, MyThumbSettings::instance()->metadataOptions);
        });
        f.user.answers = QStringList{ f.path("photo.png") };
        f.window->onSaveCopy();
        ZovFileInfo copy;
        QVERIFY(ZOV::loadInfo(f.path("photo.png"), copy, true));
        QCOMPARE(XmpMetadata(copy.info.metadata).value("photoshop.City"), "Rome");
        QCOMPARE(ZOV::orientationTag(copy.info.metadata), 1);
        QCOMPARE(readFile(f.path("photo.xmp")), beside.packet());
    }

    void wordsThatComeDuringAQuestionStay()
    {
        const QScopedValueRollback<bool> sidecars(MyThumbSettings::instance()->metadataOptions.updateSidecar, true);
        ViewerFixture f;
        const auto texts = [](const char *city, const char *state) {
            return Blocks(QByteArray("<photoshop:City>") + city + "</photoshop:City><photoshop:State>" + state
                + "</photoshop:State>")
                .packet();
        };
        QVERIFY(writeJpeg(f.path("photo.jpg"), quadrants(64, 32)));
        QVERIFY(writeFile(f.path("photo.xmp"), texts("Oslo", "old")));
        QVERIFY(f.openTurned("photo.jpg"));
        f.window->edits()->changeMetadata([](ZOV_METADATA_BLOCK **blocks) {
            return applyXmpFields(
                blocks, { { "photoshop.State", "ours" } }, 0, MyThumbSettings::instance()->metadataOptions);
        });
        f.user.before = [&](QDialog *) { QVERIFY(writeFile(f.path("photo.xmp"), texts("Rome", "theirs"))); };
        f.user.answers = QStringList{ "Yes" };
        QVERIFY(f.window->save());
        QCOMPARE(f.user.seen.size(), 1);
        const XmpMetadata beside(f.path("photo.xmp"));
        QCOMPARE(beside.value("photoshop.City") + beside.value("photoshop.State"), "Romeours");
    }

    // Also the last one, from the file and its sidecar. An undo brings them back.
    void whoIsCroppedOutIsNamedNowhere()
    {
        const auto faces = [](const QStringList &names) {
            QByteArray regions;
            for (const QString &name : names) {
                const char *place = name == "Ann" ? "0.1" : name == "Bob" ? "0.9" : "700"; // some count in pixels
                regions += "<rdf:li rdf:parseType='Resource'><m:Name>" + name.toUtf8() + "</m:Name><m:Area a:x='"
                    + place + "' a:y='0.5' a:w='0.1' a:h='0.2'/></rdf:li>";
            }
            return Blocks(
                "<m:Regions xmlns:m='http://www.metadataworkinggroup.com/schemas/regions/'"
                " xmlns:a='http://ns.adobe.com/xmp/sType/Area#' rdf:parseType='Resource'><m:RegionList><rdf:Bag>"
                + regions + "</rdf:Bag></m:RegionList></m:Regions>" + xmpArray("dc:subject", "Bag", { "Bob" }))
                .packet();
        };
        const QByteArray stars = Blocks("<xmp:Rating>4</xmp:Rating>").packet();
        const auto named = [](const XmpMetadata &xmp) {
            QStringList names;
            for (const FaceRegion &region : xmp.regions())
                names += region.name;
            return names.join(' ');
        };
        for (const QStringList &names : { QStringList{ "Ann", "Bob", "Eve" }, QStringList{ "Bob" } }) {
            for (const QByteArray &sidecar : { QByteArray(), stars, faces(names) }) {
                ViewerFixture f;
                AppSettings::instance()->showAgain = ~0u;
                const QString path = f.path("photo.jpg"), beside = f.path("photo.xmp");
                QVERIFY(writeJpeg(path, quadrants(64, 32)));
                QCOMPARE(writeXmpToFile(path, faces(names)), 0);
                QVERIFY(sidecar.isEmpty() || writeFile(beside, sidecar));
                QVERIFY(f.open("photo.jpg"));
                f.window->bitmapView()->setSelection(QRect(0, 0, 32, 32));
                f.window->edits()->crop();
                QCOMPARE(f.shownSize(), QSize(32, 32));
                f.window->edits()->changeMetadata([](ZOV_METADATA_BLOCK **blocks) {
                    return applyXmpFields(
                        blocks, { { "photoshop.City", "Rome" } }, 0, MyThumbSettings::instance()->metadataOptions);
                });
                QVERIFY(f.window->save());
                const QString left = names.size() > 1 ? "Ann Eve" : "";
                QCOMPARE(named(XmpMetadata(path)), left);
                QCOMPARE(XmpMetadata(path).value("dc.subject"), "Bob");
                QVERIFY(!readFile(beside).contains("Name>Bob"));
                QCOMPARE(named(XmpMetadata(beside)), sidecar == faces(names) ? left : "");

                f.trigger("cmd_undo");
                QVERIFY(f.window->save());
                QCOMPARE(f.sizeOnDisk("photo.jpg"), QSize(64, 32));
                QCOMPARE(named(XmpMetadata(path)), names.join(' '));
                QCOMPARE(XmpMetadata(path).value("photoshop.City"), "Rome");
            }
        }
    }

    void aCaptionFromElsewhereOutlivesTheNextSave()
    {
        MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        const QScopedValueRollback<bool> sidecars(options.updateSidecar, true), stars(options.xmpRating, true);
        ViewerFixture f;
        AppSettings::instance()->showAgain = ~0u;
        const QString path = f.path("photo.jpg");
        const auto caption = [](const QByteArray &text) {
            return Blocks("<dc:description><rdf:Alt><rdf:li xml:lang='x-default'>" + text
                + "</rdf:li></rdf:Alt></dc:description>")
                .packet();
        };
        QVERIFY(writeJpeg(path, quadrants(64, 32)));
        QCOMPARE(writeXmpToFile(path, caption("first")), 0);
        QVERIFY(f.open("photo.jpg"));
        f.window->onRating(3);
        MarkWriter::instance()->finish();
        QVERIFY(readFile(f.path("photo.xmp")).contains("first"));
        QCOMPARE(writeXmpToFile(path, caption("second")), 0);
        f.window->onRotate90();
        f.user.answers = QStringList{ "Yes" };
        QVERIFY(f.window->save());
        QCOMPARE(XmpMetadata(path).value("dc.description"), "second");
        QCOMPARE(XmpMetadata(f.window->bitmapView()->fileInfo().info.metadata).value("dc.description"), "second");
    }

    void saveAsMovesOnAndACopyDoesNot()
    {
        ViewerFixture f;
        QVERIFY(f.openTurned("a.png"));
        f.user.answers = QStringList{ f.path("copy.png"), f.path("part.png"), f.path("renamed.png") };
        f.window->onSaveCopy();
        QCOMPARE(f.window->title(), "* a.png");
        f.window->bitmapView()->setSelection(QRect(2, 2, 7, 5));
        f.window->onSaveSelectionAs();
        f.window->onSaveAs();
        QCOMPARE(f.window->title(), "renamed.png");
        QVERIFY(f.window->currentItem());
        QCOMPARE(f.sizeOnDisk("copy.png"), QSize(20, 40));
        QCOMPARE(f.sizeOnDisk("part.png"), QSize(7, 5));
        QCOMPARE(f.sizeOnDisk("renamed.png"), QSize(20, 40));
        QCOMPARE(f.sizeOnDisk("a.png"), QSize(40, 20));
    }

    void saveAsStaysAmongTheChosenFiles()
    {
        ViewerFixture f;
        FileViewSettings view;
        ItemModel chosen(nullptr, &view);
        chosen.setFileList({ f.path("a.png"), f.path("c.png") }, QString());
        QVERIFY(f.window->open(f.path("a.png"), &chosen));
        f.window->onNegative();
        f.user.answers = QStringList{ f.path("z.png") };
        f.window->onSaveAs();
        QCOMPARE(f.window->title(), "z.png");
        QCOMPARE(f.window->files()->fileCount(), 3);
        QCOMPARE(f.window->files()->currentIndex(), 1);
        f.window->onFileNext();
        QCOMPARE(f.window->title(), "c.png");
    }

    void transparencyDecidesTheOfferedFormat()
    {
        ViewerFixture f;
        QVERIFY(writeFile(f.path("logo.svg"),
            "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><circle cx='5' cy='5' r='3'/></svg>"));
        QVERIFY(f.open("logo.svg"));
        f.user.answers = QStringList{ f.path("mark.ico"), f.path("logo") };
        f.window->onSaveCopy();
        f.window->onSaveCopy();
        QVERIFY(QFile::exists(f.path("mark.ico")) && QFile::exists(f.path("logo.png")));
    }

    void aCaptureIsOfferedAsPng()
    {
        ViewerFixture f;
        QVERIFY(f.window->openBitmap("Screenshot", Bitmap::fromImage(quadrants(8, 8))));
        ViewSettings::instance()->saveFolder = f.folder.path() + '/';
        f.user.answers = QStringList{ f.path("shot") };
        QVERIFY(f.window->save());
        QVERIFY(QFile::exists(f.path("shot.png")));
        QVERIFY(!f.user.seen.contains("Save a copy"));
    }

    void saveAllWritesInPlace()
    {
        ViewerFixture f;
        QVERIFY(f.openTurned("a.png"));
        f.user.answers = QStringList{ "Yes" };
        f.window->onSaveIfNeeded();
        QCOMPARE(f.user.seen, QStringList{ "Confirm Save" });
        QCOMPARE(f.sizeOnDisk("a.png"), QSize(20, 40));
        // What is undone now differs from the file.
        f.trigger("cmd_undo");
        QVERIFY(f.window->isModified());
    }

    void anUntouchedPictureIsNotCodedAgain()
    {
        ViewerFixture f;
        QVERIFY(writeJpeg(f.path("photo.jpg"), noise(64, 32)));
        const QByteArray original = readFile(f.path("photo.jpg"));
        QVERIFY(f.open("photo.jpg"));
        QVERIFY(f.window->save());
        QCOMPARE(f.user.seen, QStringList());
        f.user.answers = QStringList{ f.path("photo.jpg"), "Yes" };
        f.window->onSaveAs();
        QCOMPARE(readFile(f.path("photo.jpg")), original);

        f.window->onNegative();
        AppSettings::instance()->showAgain = ~0u;
        QVERIFY(f.window->save());
        QVERIFY(readFile(f.path("photo.jpg")) != original);
    }

    void whatIsLeftOutOfACopyStaysInThePhoto()
    {
        ViewerFixture f;
        AppSettings::instance()->showAgain = ~0u;
        SaveSettings &options = LoadOptions::instance()->copySettings;
        const QScopedValueRollback<SaveSettings> restore(options);
        const auto captionOf = [&](const char *name) { return XmpMetadata(f.path(name)).value("dc.description"); };
        const auto editAndSave = [&] {
            f.window->onNegative();
            return f.window->save();
        };
        QVERIFY(f.open("a.png"));
        f.window->edits()->changeMetadata([](ZOV_METADATA_BLOCK **blocks) {
            return applyXmpFields(blocks, { { "dc.description", "at home" } }, 0, MetadataUpdateOptions());
        });
        QVERIFY(f.window->save());
        f.user.answers = QStringList{ f.path("main.png"), f.path("web.png") };
        f.window->onSaveAs();
        f.user.before = [&](QDialog *) { options.keepXMP = false; }; // as its "Options" do
        f.window->onSaveCopy();
        f.user.before = nullptr;
        QCOMPARE(captionOf("web.png"), QString());
        QVERIFY(editAndSave()); // what the window has gone on with is no copy for the web
        QCOMPARE(captionOf("main.png"), "at home");

        QVERIFY(f.open("a.png"));
        f.user.answers = QStringList{ f.path("web2.png") };
        f.window->onSaveAs();
        f.window->onFilePrevious();
        QCOMPARE(f.shownName(), "web.png");
        f.window->onFileNext();
        QCOMPARE(f.shownName(), "web2.png");
        QVERIFY(editAndSave()); // the window still knew the caption
        QCOMPARE(captionOf("web2.png"), QString());

        SaveSettings other = LoadOptions::instance()->saveSettings;
        const QScopedValueRollback<SaveSettings> restoreOwn(LoadOptions::instance()->saveSettings);
        ++other.AvifQuality;
        LoadOptions::instance()->setSaveSettings(other);
        QVERIFY(!options.keepXMP);

        QVERIFY(f.open("a.png") && editAndSave());
        QCOMPARE(captionOf("a.png"), "at home");
        f.user.answers = QStringList{ f.path("next.png"), f.path("a.png"), "Yes" };
        f.window->onSaveCopy();
        QCOMPARE(captionOf("next.png"), QString());
        f.window->onNegative();
        f.window->onSaveAs();
        QCOMPARE(captionOf("a.png"), "at home");

        // What the program's own options leave out is asked about.
        LoadOptions::instance()->saveSettings.keepXMP = false;
        f.user.answers = QStringList("No");
        QVERIFY(f.open("a.png") && !editAndSave());
        QCOMPARE(captionOf("a.png"), "at home");
    }

    void newImageTakesTheNameItIsSavedUnder()
    {
        ViewerFixture f;
        QVERIFY(f.window->openBitmap("Clipboard", Bitmap::fromImage(quadrants(8, 6))));
        QVERIFY(f.window->isModified());
        f.user.answers = QStringList{ f.path("pasted.jpg") };
        QVERIFY(f.window->save());
        QCOMPARE(f.window->title(), "pasted.jpg");
        QCOMPARE(f.sizeOnDisk("pasted.jpg"), QSize(8, 6));
    }

    void previewIsNeverEditedOrSaved()
    {
        ViewerFixture f;
        QVERIFY(writeJpeg(f.path("large.jpg"), quadrants(3200, 2400)));
        QVERIFY(f.open("a.png"));
        QVERIFY(f.window->open(f.path("large.jpg")));
        // The view still holds the picture before.
        QVERIFY(f.window->view()->isLoading());
        f.user.answers = QStringList{ "Yes" };
        QVERIFY(f.window->save());
        QCOMPARE(f.sizeOnDisk("large.jpg"), QSize(3200, 2400));

        ZovFileInfo info = f.window->bitmapView()->fileInfo();
        info.reduced = true;
        f.window->view()->setBitmap(f.path("large.jpg"), Bitmap::fromImage(quadrants(160, 120)), info);
        f.window->onRotate90();
        QCoreApplication::processEvents();
        QCOMPARE(f.shownSize(), QSize(2400, 3200));
        QVERIFY(f.window->isModified());
    }

    void aRawPhotoIsDevelopedBeforeItLeavesTheViewer()
    {
        const QScopedValueRollback<int> halfSize(LoadOptions::instance()->RAWViewingFlag, LoadOptions::RawHalfSize);
        ViewerFixture f;
        QVERIFY(QFile::copy(dataPath("libzov/formats/mosaic.dng"), f.path("raw.dng")));
        QVERIFY(f.open("raw.dng"));
        f.trigger("cmd_copyImage");
        QCOMPARE(QGuiApplication::clipboard()->image().size(), QSize(240, 150));
        f.window->onReload();
        f.window->view()->waitLoading();
        QCOMPARE(f.shownSize(), QSize(120, 75));
        f.window->bitmapView()->setSelection(QRect(10, 20, 30, 40));
        f.user.answers = QStringList{ f.path("copy.png") };
        f.window->onSaveCopy();
        QCOMPARE(f.sizeOnDisk("copy.png"), QSize(240, 150));
        QCOMPARE(f.window->bitmapView()->selectionRect(), QRect(20, 40, 60, 80));
        // From then on the edits count.
        f.window->onCrop();
        f.window->onNegative();
        QCOMPARE(f.shownSize(), QSize(60, 80));
    }

    void aLaterPageShowsTheDescriptionOfItsFile()
    {
        ViewerFixture f;
        QVERIFY(writeFile(f.path("pages.tif"), twoPageTiff()));
        QVERIFY(writeXmpFieldsToFile(f.path("pages.tif"), { { "dc.title", "Dossier" } }, 0, {}));
        QVERIFY(f.open("pages.tif"));
        f.trigger("cmd_pageNext");
        QCOMPARE(f.window->bitmapView()->currentPage(), 1);
        QString title;
        whenShown<DlgEditXMP>(&f.user, [&](DlgEditXMP *dialog) {
            title = dialog->findChild<QWidget *>("wDocumentTitle")->findChild<QLineEdit *>()->text();
        });
        f.window->onEditXMP();
        QCOMPARE(title, "Dossier");
        f.user.answers = QStringList{ f.path("page.jpg") };
        f.window->onSaveCopy();
        QCOMPARE(XmpMetadata(f.path("page.jpg")).value("dc.title"), "Dossier");
    }

    void onePageNeverReplacesSeveral()
    {
        ViewerFixture f;
        const QByteArray tiff = twoPageTiff();
        QVERIFY(writeFile(f.path("pages.tif"), tiff));
        QVERIFY(f.openTurned("pages.tif"));
        QVERIFY(!f.window->save());
        QCOMPARE(f.user.seen, QStringList{ "\"pages.tif\" stays as it is. Save this page as a new file?" });
        QCOMPARE(readFile(f.path("pages.tif")), tiff);

        // Nor does the next page replace an edit unasked.
        f.trigger("cmd_pageNext");
        QCOMPARE(f.window->bitmapView()->currentPage(), 0);
        f.user.answers = QStringList{ "Don't Save" };
        f.trigger("cmd_pageNext");
        QCOMPARE(f.window->bitmapView()->currentPage(), 1);
        QVERIFY(!f.window->isModified());
    }

    void onePageIsNotSentForSeveralUnasked()
    {
        ViewerFixture f;
        QVERIFY(writeFile(f.path("pages.tif"), twoPageTiff()));
        QVERIFY(f.open("pages.tif"));
        f.window->onSendEmail();
        f.window->onRotate90();
        f.window->onSendEmail();
        f.window->onFTP();
        QCOMPARE(f.user.seen, QStringList({ "Send email", "Unsaved changes", "Unsaved changes" }));
    }

    // Asked once, whatever path leads to them
    void pagesAreNamedBeforeTheyGo()
    {
        ViewerFixture f;
        QVERIFY(QFile::link(f.folder.path(), f.path("link")));
        for (const char *shown : { "pages.tif", "a.png" }) {
            QVERIFY(writeFile(f.path("pages.tif"), twoPageTiff()));
            QVERIFY(f.open(shown));
            QStringList questions;
            f.user.before = [&](QDialog *dialog) {
                if (const auto *box = qobject_cast<QMessageBox *>(dialog))
                    questions.append(box->text());
            };
            f.user.answers = QStringList{ f.path("link/pages.tif"), "Yes" };
            f.window->onSaveCopy();
            QCOMPARE(questions.size(), 1);
            QVERIFY2(questions[0].contains("further pages"), qPrintable(questions[0]));
        }
    }

    // In "Best of" lie links to photos.
    void onlyEditsOfItsOwnPhotoGoThroughALink()
    {
        ViewerFixture f;
        QVERIFY(QDir(f.folder.path()).mkdir("best"));
        for (const QString name : { "a.png", "b.png", "c.png" })
            QVERIFY(QFile::link("../" + name, f.path("best/" + name)));
        QVERIFY(f.openTurned("best/a.png"));
        f.user.answers = QStringList{ "Yes" };
        QVERIFY(f.window->save());
        f.window->onRotate180();
        f.user.answers = QStringList{ f.path("best/a.png"), "Yes" };
        QVERIFY(f.window->saver()->saveCurrent(true));
        QVERIFY(QFileInfo(f.path("best/a.png")).isSymLink());
        QCOMPARE(f.sizeOnDisk("a.png"), QSize(20, 40));

        QVERIFY(f.openTurned("b.png"));
        f.user.answers = QStringList{ f.path("best/c.png"), "Yes", f.path("best/b.png"), "Yes" };
        f.window->onSaveCopy();
        f.window->onSaveCopy();
        for (const QString name : { "b.png", "c.png" }) {
            QVERIFY(!QFileInfo(f.path("best/" + name)).isSymLink());
            QCOMPARE(f.sizeOnDisk("best/" + name), QSize(20, 50));
        }
        QCOMPARE(f.sizeOnDisk("b.png"), QSize(50, 20));
        QCOMPARE(f.sizeOnDisk("c.png"), QSize(60, 20));
    }

    void aPictureNeverReplacesTheFileThatHoldsIt()
    {
        for (const QString name : { "book.cbz", "shot.nef" }) {
            ViewerFixture f;
            const QByteArray picture = readFile(f.path("a.png"));
            QVERIFY(name == "book.cbz"
                    ? packvault::Archive(f.path(name), packvault::Archive::ZIP).addFile("1.png", picture)
                    : writeFile(f.path(name), picture));
            const QByteArray content = readFile(f.path(name));
            QVERIFY(f.openTurned(name));
            f.trigger("cmd_save");
            QCOMPARE(f.user.seen,
                QStringList{ QString("\"%1\" stays as it is. Save this picture as a new file?")
                                 .arg(name == "book.cbz" ? f.shownName() : name) });
            QCOMPARE(readFile(f.path(name)), content);
        }
    }

    // A photo from a damaged card, of which the last tenth is missing
    void whatIsLeftOfAPhotoIsShownButNeverReplacesIt()
    {
        ViewerFixture f;
        QVERIFY(writeJpeg(f.path("rescued.jpg"), noise(200, 100)));
        const QByteArray content = readFile(f.path("rescued.jpg"));
        QVERIFY(writeFile(f.path("rescued.jpg"), content.left(content.size() * 9 / 10)));
        QVERIFY(f.open("rescued.jpg"));
        QCOMPARE(f.shownSize(), QSize(200, 100));
        const auto labels = f.window->findChildren<QLabel *>();
        QVERIFY(std::any_of(
            labels.begin(), labels.end(), [](const QLabel *label) { return label->text().contains("is damaged"); }));
        f.window->onRotate90();
        QVERIFY(!f.window->save());
        QCOMPARE(f.user.seen, QStringList{ "\"rescued.jpg\" stays as it is. Save this picture as a new file?" });
        QCOMPARE(readFile(f.path("rescued.jpg")), content.left(content.size() * 9 / 10));
    }

    void pagesAreEditedAsSharpAsOnPaper()
    {
        if (!zovGhostscriptAvailable())
            QSKIP("no Ghostscript");
        ViewerFixture f;
        const int pdf = zovGetFormatIndexByName("pdf");
        Bitmap letter = Bitmap::fromImage(quadrants(425, 550));
        letter.setDpi(50, 50, false);
        ZOV_SAVE_PARAMS params;
        LoadOptions::instance()->saveSettings.toZovSaveOptionsEx(&params, pdf, letter.type(), 0);
        void *writer = ZOV::beginMultiPage(f.path("a.pdf"), platform::WriteAs::newFile(), 2, &params);
        for (int page = 0; page < 2; ++page)
            QVERIFY(writer && !ZOV::addPage(writer, letter.zovBitmap(), &params));
        QVERIFY(!zovMultiPageEnd(writer));
        QVERIFY(f.open("a.pdf"));
        QCOMPARE(f.shownSize(), QSize(612, 792));
        f.trigger("cmd_pageNext");
        QCOMPARE(f.window->bitmapView()->currentPage(), 1);
        QCOMPARE(f.shownSize(), QSize(612, 792));

        // With its new pixels the page stays where it is on the screen, and the next one has the same size.
        f.window->show();
        MyBitmapView *view = f.window->bitmapView();
        view->setZoom(30000);
        view->centerOn(300, 600);
        const QPoint place = view->scrollPosition();
        QVERIFY(f.window->view()->ensureDevelopedImage());
        QCOMPARE(f.shownSize(), QSize(2550, 3300));
        QVERIFY((view->scrollPosition() - place).manhattanLength() < 10);
        f.trigger("cmd_pagePrevious");
        QCOMPARE(qRound(view->zoomX()), 300);
        f.trigger("cmd_pageNext");

        f.window->onRotate90();
        QCOMPARE(f.shownSize(), QSize(3300, 2550));
        QCOMPARE(f.window->bitmapView()->currentPage(), 1);
        f.user.answers = QStringList{ "Don't Save" };
        f.trigger("cmd_pagePrevious");
        QCOMPARE(f.shownSize(), QSize(612, 792));
        f.window->onRotate90();
        QCOMPARE(f.shownSize(), QSize(3300, 2550));
    }

    void saveKeepsARatingWrittenMeanwhile()
    {
        ViewerFixture f;
        const QScopedValueRollback<bool> intoFile(MyThumbSettings::instance()->metadataOptions.xmpRating, true);
        AppSettings::instance()->showAgain = ~0u;
        QVERIFY(writeJpeg(f.path("photo.jpg"), quadrants(64, 32), 6));
        QVERIFY(f.open("photo.jpg"));
        f.window->onRating(2);
        f.window->onNegative();
        f.window->onRotate90();
        f.window->onRating(5);
        f.trigger("cmd_undo");
        QVERIFY(f.window->save());

        ZovFileInfo saved;
        QVERIFY(ZOV::loadInfo(f.path("photo.jpg"), saved, true));
        QVERIFY(!(saved.info.flags & ZOV_INFO_SIDECAR_MERGED));
        QCOMPARE(XmpMetadata(saved.info.metadata).value("xmp.Rating"), "5");
        QCOMPARE(ZOV::orientationTag(saved.info.metadata), 1);
        QCOMPARE(f.sizeOnDisk("photo.jpg"), QSize(32, 64));
    }

    void facesKeepTheirPlaceThroughEveryTurnAndSave()
    {
        const QByteArray start = "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
                                 "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description ",
                         end = "</rdf:Description></rdf:RDF></x:xmpmeta>";
        const QByteArray face = start
            + "xmlns:MP='http://ns.microsoft.com/photo/1.2/' xmlns:MPRI='http://ns.microsoft.com/photo/1.2/t/RegionInfo#' "
              "xmlns:MPReg='http://ns.microsoft.com/photo/1.2/t/Region#'><MP:RegionInfo rdf:parseType='Resource'>"
              "<MPRI:Regions><rdf:Bag><rdf:li MPReg:Rectangle='0, 0, 0.25, 0.5' MPReg:PersonDisplayName='Bob'/>"
              "</rdf:Bag></MPRI:Regions></MP:RegionInfo>"
            + end;
        const QByteArray rating = start + "xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Rating='5'>" + end;
        const QScopedValueRollback<bool> intoFile(MyThumbSettings::instance()->metadataOptions.xmpRating, true);
        QByteArray faceAndOrientation = face;
        faceAndOrientation.replace(
            "<MP:Reg", "<t:Orientation xmlns:t='http://ns.adobe.com/tiff/1.0/'>6</t:Orientation><MP:Reg");
        for (const QByteArray &sidecar : { QByteArray(), rating, faceAndOrientation }) {
            ViewerFixture f;
            AppSettings::instance()->showAgain = ~0u;
            QVERIFY(writeJpeg(f.path("photo.jpg"), quadrants(64, 32), 6));
            QCOMPARE(writeXmpToFile(f.path("photo.jpg"), face), 0);
            QVERIFY(sidecar.isEmpty() || writeFile(f.path("photo.xmp"), sidecar));
            QVERIFY(f.open("photo.jpg"));
            const struct {
                std::function<void()> edit;
                QRectF face;
            } steps[] = {
                { [&] { f.window->onRotate90(); }, { 0.75, 0.5, 0.25, 0.5 } },
                { [&] { f.window->onRotate90(); }, { 0, 0.75, 0.5, 0.25 } },
                { [&] { f.trigger("cmd_undo"); }, { 0.75, 0.5, 0.25, 0.5 } },
                { [&] {
                     f.trigger("cmd_undo");
                     f.window->onRating(3);
                 },
                    { 0.5, 0, 0.5, 0.25 } },
            };
            for (const auto &step : steps) {
                step.edit();
                QVERIFY(f.window->save());
                ZovFileInfo saved;
                QCOMPARE(ZOV::readInfo(f.path("photo.jpg"), saved), ZOV_OK);
                QCOMPARE(XmpMetadata(saved.info.metadata).regions().value(0).rect, step.face);
                if (sidecar == faceAndOrientation) {
                    const XmpMetadata beside(f.path("photo.xmp"));
                    QCOMPARE(beside.regions().value(0).rect, step.face);
                    QCOMPARE(beside.value("tiff.Orientation"), "1");
                }
            }
        }
    }

    void cleaningHoldsThroughUndoAndRatingsStayAfterIt()
    {
        ViewerFixture f;
        const QScopedValueRollback<bool> intoFile(MyThumbSettings::instance()->metadataOptions.xmpRating, true);
        AppSettings::instance()->showAgain = ~0u;
        const QByteArray packet = QByteArray("http://ns.adobe.com/xap/1.0/", 29)
            + "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
              "<rdf:Description xmlns:s='http://example.org/' s:place='SECRET'/></rdf:RDF></x:xmpmeta>";
        const QByteArray segment = QByteArray::fromHex("ffe1") + char(0) + char(packet.size() + 2) + packet;
        QVERIFY(writeJpeg(f.path("photo.jpg"), quadrants(64, 32), 6));
        QVERIFY(writeFile(f.path("photo.jpg"), readFile(f.path("photo.jpg")).insert(2, segment)));
        QVERIFY(f.openTurned("photo.jpg"));
        f.user.answers = QStringList{ "OK" };
        f.window->edits()->cleanMetadata();
        f.trigger("cmd_undo");
        f.trigger("cmd_redo");
        QVERIFY(f.window->save());
        QVERIFY(!readFile(f.path("photo.jpg")).contains("SECRET"));

        f.window->onRating(3);
        f.window->onRotate90();
        QVERIFY(f.window->save());
        ZovFileInfo rated;
        QCOMPARE(ZOV::readInfo(f.path("photo.jpg"), rated), ZOV_OK);
        QCOMPARE(XmpMetadata(rated.info.metadata).value("xmp.Rating"), "3");
    }

    void metadataOfTheViewerAndOfOthersMeetInTheFile()
    {
        MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        const QScopedValueRollback<bool> intoFile(options.xmpRating, true);
        const QScopedValueRollback<bool> sidecars(options.updateSidecar, false);
        for (const bool withSidecar : { false, true }) {
            options.updateSidecar = withSidecar;
            for (const QString name : { "photo.jpg", "photo.png", "photo.tif", "photo.webp" }) {
                ViewerFixture f;
                AppSettings::instance()->showAgain = ~0u;
                const QString path = f.path(name);
                QCOMPARE(Bitmap::fromImage(quadrants(64, 32)).save(path, -1), ZOV_OK);
                const auto write = [&](const char *key, const QVariant &value) {
                    writeXmpFields(path, { { key, value } }, options, XmpAlsoIptc);
                };
                const auto apply = [&](const char *key, const QVariant &value) {
                    f.window->edits()->changeMetadata([=](ZOV_METADATA_BLOCK **blocks) {
                        return applyXmpFields(blocks, { { key, value } }, XmpAlsoIptc, options);
                    });
                };
                const auto read = [&](const char *key) {
                    ZovFileInfo file;
                    ZOV::loadInfo(path, file, true);
                    return XmpMetadata(file.info.metadata).value(key);
                };
                write("dc.description", "old");
                write("photoshop.Headline", "old");
                write("xmp.Rating", 2);
                QVERIFY(f.open(name));
                f.window->onRotate90();
                apply("dc.description", "of the viewer");
                apply("xmp.Rating", 3);
                write("photoshop.Headline", "of another window");
                f.window->onRating(5);
                f.trigger("cmd_undo");
                f.trigger("cmd_redo");
                const bool isSaved = f.window->save();
                QCOMPARE(f.user.seen, QStringList());
                QVERIFY(isSaved);
                QCOMPARE(f.shownSize(), QSize(32, 64));
                QCOMPARE(read("dc.description"), "of the viewer");
                QCOMPARE(read("photoshop.Headline"), "of another window");
                QCOMPARE(read("xmp.Rating"), "5");

                // What was cleaned is gone, what came later is not.
                f.user.answers = QStringList{ "OK" };
                f.window->edits()->cleanMetadata();
                write(addedKeywordsKey.data(), QStringList{ "later" });
                f.window->onRating(4);
                QVERIFY(f.window->save());
                ZovFileInfo own;
                QCOMPARE(ZOV::readInfo(path, own), ZOV_OK);
                const XmpMetadata xmp(own.info.metadata);
                QCOMPARE(xmp.value("dc.subject"), "later");
                QCOMPARE(xmp.value("xmp.Rating"), "4");
                QCOMPARE(xmp.value("dc.description") + xmp.value("photoshop.Headline"), QString());
                QVERIFY(!readFile(path).contains("of the viewer"));
            }
        }
    }

    void aCaptionLeavesThePixelsAsTheyAre()
    {
        ViewerFixture f;
        AppSettings::instance()->showAgain = ~0u;
        const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        for (const int orientation : { 1, 6 }) {
            const QString name = QString("%1.jpg").arg(orientation), path = f.path(name);
            QVERIFY(writeJpeg(path, quadrants(64, 32), orientation));
            const QImage before(path);
            QVERIFY(f.open(name));
            for (const char *caption : { "first", "second" }) {
                f.window->edits()->changeMetadata([=, &options](ZOV_METADATA_BLOCK **blocks) {
                    return applyXmpFields(blocks, { { "dc.description", caption } }, XmpAlsoIptc, options);
                });
                QVERIFY(f.window->save() && !f.window->isModified());
                ZovFileInfo file;
                QCOMPARE(ZOV::readInfo(path, file), ZOV_OK);
                QCOMPARE(XmpMetadata(file.info.metadata).value("dc.description"), caption);
                QCOMPARE(ZOV::orientationTag(file.info.metadata), orientation);
                QVERIFY(QImage(path) == before);
            }
            // What is saved of the picture later is upright.
            f.window->onRotate90();
            QVERIFY(f.window->save());
            ZovFileInfo turned;
            QCOMPARE(ZOV::readInfo(path, turned), ZOV_OK);
            QVERIFY(ZOV::orientationTag(turned.info.metadata) <= 1);
            QCOMPARE(XmpMetadata(turned.info.metadata).value("dc.description"), "second");
        }
    }

    void aCaptionLeavesAPhonesPhotoAsItIs()
    {
        if (!ExifTool::isInstalled())
            QSKIP("ExifTool is not installed");
        ViewerFixture f;
        AppSettings::instance()->showAgain = ~0u;
        const QString path = f.path("a.heic");
        QVERIFY(QFile::copy(dataPath("read/heic/photo.heic"), path));
        const QByteArray coded = readFile(path).right(100);
        QVERIFY(f.open("a.heic"));
        f.window->edits()->changeMetadata([](ZOV_METADATA_BLOCK **blocks) {
            return applyXmpFields(blocks, { { "dc.description", "caption" } }, 0, MetadataUpdateOptions());
        });
        QVERIFY(f.window->save() && !f.window->isModified());
        QVERIFY(readFile(path).contains(coded) && readFile(path).contains("caption"));
    }

    void aPoorerFileIsAskedAbout()
    {
        ViewerFixture f;
        QVERIFY(quadrants(40, 20).convertToFormat(QImage::Format_RGBA64).save(f.path("deep.png")));
        // A new caption makes it no poorer.
        QVERIFY(f.open("deep.png"));
        f.window->edits()->changeMetadata([](ZOV_METADATA_BLOCK **blocks) {
            return applyXmpFields(blocks, { { "dc.description", "caption" } }, 0, MetadataUpdateOptions());
        });
        f.user.answers = QStringList{ "Yes" };
        QVERIFY(f.window->save());
        QCOMPARE(f.user.seen, QStringList{ "Confirm Save" });
        QCOMPARE(QImage(f.path("deep.png")).depth(), 64);
        f.user.seen.clear();
        const QByteArray original = readFile(f.path("deep.png"));
        QVERIFY(f.openTurned("deep.png"));
        QVERIFY(!f.window->save());
        QCOMPARE(f.user.seen, QStringList{ "Save" });
        QCOMPARE(readFile(f.path("deep.png")), original);
        f.user.answers = QStringList{ "OK", "Yes" };
        QVERIFY(f.window->save());
        // From now on it has 8 bits.
        f.window->onRotate90();
        f.user.seen.clear();
        f.user.answers = QStringList{ "Yes" };
        QVERIFY(f.window->save());
        QCOMPARE(f.user.seen, QStringList{ "Confirm Save" });
    }

    void aNameBesideTheFileIsProposedForWhatShallNotReplaceIt()
    {
        for (const bool isProtected : { true, false }) {
            ViewerFixture f;
            const QByteArray original = readFile(f.path("a.png"));
            const QString copyName = AppSettings::instance()->copyNameFor(f.path("a.png"));
            QVERIFY(f.openTurned("a.png"));
            if (isProtected)
                platform::setFileAttributes(f.path("a.png"), platform::readOnlyFile);
            else
                f.window->bitmapView()->fileInfo().info.holds |= ZOV_HOLDS_PICTURES;
            f.window->saver()->noteLoadedFile();
            f.user.answers = QStringList{ isProtected ? "OK" : "Save a copy...", "Save" };
            QVERIFY(f.window->save());
            QCOMPARE(readFile(f.path("a.png")), original);
            QCOMPARE(f.window->currentFilename(), copyName);
        }
    }

    void saveAsksAboutAFileThatOthersHaveChanged()
    {
        ViewerFixture f;
        const QScopedValueRollback<bool> intoFile(MyThumbSettings::instance()->metadataOptions.xmpRating, true);
        AppSettings::instance()->showAgain = ~0u;
        AppSettings::instance()->metaKeepDate = false;
        const auto dateTo = [&](int year) {
            return platform::setFileTimes(f.path("a.png"), 0, platform::fileTime(QDate(year, 1, 1).startOfDay()));
        };
        QVERIFY(dateTo(2001) && f.openTurned("a.png"));
        f.window->onRating(3);
        QVERIFY(f.window->save() && f.window->save());
        QCOMPARE(f.user.seen, QStringList());

        QVERIFY(quadrants(10, 10).save(f.path("a.png")) && dateTo(2002));
        f.user.answers = QStringList{ "No", "Yes" };
        QVERIFY(!f.window->save());
        QCOMPARE(f.sizeOnDisk("a.png"), QSize(10, 10));
        QVERIFY(f.window->save());
        QCOMPARE(f.sizeOnDisk("a.png"), QSize(20, 40));

        // Also during the usual question
        AppSettings::instance()->showAgain = 0;
        f.window->onRotate90();
        f.user.seen.clear();
        f.user.before = [&](QDialog *) { QVERIFY(quadrants(12, 12).save(f.path("a.png"))); };
        f.user.answers = QStringList{ "Yes", "No" };
        QVERIFY(!f.window->save());
        QCOMPARE(f.user.seen.size(), 2);
        QCOMPARE(f.sizeOnDisk("a.png"), QSize(12, 12));

        // Who agrees is not asked about the same change once more.
        f.user.before = nullptr;
        f.user.answers = QStringList{ "Yes" };
        QVERIFY(f.window->save());
        f.window->onRotate90();
        f.user.seen.clear();
        f.user.before = [&, isWritten = false](QDialog *) mutable {
            QVERIFY(std::exchange(isWritten, true) || quadrants(12, 12).save(f.path("a.png")));
        };
        f.user.answers = QStringList{ "Yes", "Yes" };
        QVERIFY(f.window->save());
        QCOMPARE(f.user.seen.size(), 2);
        QCOMPARE(f.sizeOnDisk("a.png"), QSize(20, 40));
    }

    void whatDescribedAReplacedPhotoGoes()
    {
        CompanionFiles::instance()->setRules(CompanionFiles::defaultRules());
        const QDateTime taken(QDate(2024, 5, 1), QTime(10, 0));
        for (const bool isShared : { false, true }) {
            ViewerFixture f;
            QVERIFY(QFile::remove(f.path("b.png")) && writeFile(f.path("a.jpg"), datedPhoto(quadrants(40, 20), taken)));
            QVERIFY(writeFile(f.path("b.jpg"), datedPhoto(quadrants(50, 20), taken.addSecs(5))));
            QVERIFY(writeFile(f.path("a.xmp"), "of the shown file") && writeFile(f.path("b.xmp"), "of another photo"));
            if (isShared)
                QVERIFY(writeFile(f.path("b.dng"), "raw"));
            QVERIFY(f.open("a.jpg"));
            const ItemModel *list = f.window->files()->model();
            const auto replaced = [&] { return ItemModel::itemOf(list->indexOfFilePath(f.path("b.jpg"))); };
            QVERIFY(replaced());
            replaced()->setRating(5, false);
            f.user.answers = QStringList{ f.path("b.jpg"), "Yes" };
            f.window->onSaveCopy();
            QCOMPARE(f.sizeOnDisk("b.jpg"), QSize(40, 20));
            QCOMPARE(replaced()->rating(), 0);
            QCOMPARE(QFile::exists(f.path("b.xmp")), isShared);
            QVERIFY(QFile::exists(f.path("a.xmp")));
        }
    }

    // As the best ones are filtered by their marks, the edited version must have them, too.
    void aNewVersionGetsTheMarks()
    {
        const QDateTime taken(QDate(2024, 5, 1), QTime(10, 0));
        const struct {
            const char *name;
            int secondsLater; // of the photo that has the name; 0 for none
            bool isPart;
            const char *marks; // stars, label, categories, albums
        } cases[] = {
            { "new.jpg", 0, false, "5 2 1 0" },
            { "new.png", 0, false, "5 2 1 0" },
            { "other.jpg", 5, false, "5 2 1 0" },
            { "version.jpg", 3600, false, "1 0 0 0" },
            { "part.jpg", 0, true, "0 0 0 0" },
        };
        const CatalogFixture catalog;
        CDB *db = catalog.db;
        const int album = db->addAlbum("Best");
        for (const auto &c : cases) {
            ViewerFixture f;
            QVERIFY(writeFile(f.path("photo.jpg"), datedPhoto(quadrants(40, 20), taken)));
            const int id = catalog.rate(f.path("photo.jpg"), 5);
            db->setColorLabelById(id, 2);
            db->assignTagRaw(id, 3);
            db->addImagesToAlbum({ id }, album);
            if (c.secondsLater) {
                QVERIFY(writeFile(f.path(c.name), datedPhoto(quadrants(50, 20), taken.addSecs(c.secondsLater))));
                catalog.rate(f.path(c.name), 1);
            }
            QVERIFY(f.openTurned("photo.jpg"));
            f.user.answers = QStringList{ f.path(c.name), "Yes" };
            if (c.isPart) {
                f.window->bitmapView()->setSelection(QRect(0, 0, 10, 10));
                f.window->saver()->saveSelection();
            } else {
                QVERIFY(f.window->saver()->saveCurrent(true));
                const ItemModel *list = f.window->files()->model();
                QCOMPARE(ItemModel::itemOf(list->indexOfFilePath(f.path(c.name)))->rating(),
                    QByteArray(c.marks).left(1).toInt());
            }
            QVERIFY(QFile::exists(f.path(c.name)));
            const int version = db->getImageId(f.path(c.name));
            const QString marks = QString("%1 %2 %3 %4")
                                      .arg(qMax(0, db->getRating(version)))
                                      .arg(qMax(0, db->getColorLabel(version)))
                                      .arg(db->getImagesTagLabels({ version }).size())
                                      .arg(db->getAlbumImages(album).size() - 1);
            QVERIFY2(marks == c.marks, qPrintable(c.name + (' ' + marks)));
            db->deleteImage(f.path("photo.jpg"));
        }
    }

    void hiddenFileStaysHiddenWhenSavedUnderAnotherName()
    {
        ViewerFixture f;
        QVERIFY(f.openTurned("a.png"));
        platform::setFileAttributes(f.path("a.png"), platform::hiddenFile);
        if (!platform::isHiddenFile(f.path("a.png")))
            QSKIP("This file system has no extended attributes");
        f.user.answers = QStringList{ f.path("copy.png") };
        QVERIFY(f.window->saver()->saveCurrent(false));
        QVERIFY(platform::isHiddenFile(f.path("a.png")));
    }

    void aToolsPreviewIsNotSaved()
    {
        ViewerFixture f;
        QVERIFY(f.open("a.png"));
        AppSettings::instance()->showAgain = ~0u;
        f.window->onSpotlight();
        QTRY_VERIFY(f.window->bitmapView()->bitmap().toImage().pixel(0, 0) != qRgb(255, 0, 0));
        QVERIFY(f.window->save());
        QCOMPARE(QImage(f.path("a.png")).pixel(0, 0), qRgb(255, 0, 0));
    }

    void closingAsksAboutTypedText()
    {
        for (const bool hasTyped : { true, false }) {
            ViewerFixture f;
            QVERIFY(f.open("a.png"));
            f.window->onText();
            if (hasTyped)
                QTest::keyClick(f.window->bitmapView(), Qt::Key_X);
            QCOMPARE(f.window->close(), !hasTyped);
            QCOMPARE(f.user.seen, hasTyped ? QStringList{ "Save changed file" } : QStringList());
        }
    }

    void editsBeyondTheUndoLimitStillCount()
    {
        ViewerFixture f;
        QVERIFY(f.open("a.png"));
        for (int i = 0; i < 6; ++i)
            f.window->onRotate90();
        for (int i = 0; i < 6; ++i)
            f.trigger("cmd_undo");
        QCOMPARE(f.shownSize(), QSize(20, 40));
        QVERIFY(f.window->isModified());
    }

    void losslessTurnComesAfterTheQuestion()
    {
        ViewerFixture f;
        QVERIFY(writeJpeg(f.path("photo.jpg"), quadrants(64, 32)));
        QVERIFY(f.open("photo.jpg"));
        f.window->onNegative();
        AppSettings::instance()->showAgain = ~0u;
        f.window->onLosslessRotate90();
        QCOMPARE(f.sizeOnDisk("photo.jpg"), QSize(64, 32));

        f.user.answers = QStringList{ "Save" };
        f.window->onLosslessRotate90();
        QCOMPARE(f.user.seen.count("Save changed file"), 2);
        QCOMPARE(f.shownSize(), QSize(32, 64));
        QVERIFY(!f.window->isModified());
        // Blue has come to the top left, and is yellow now.
        QVERIFY(QImage(f.path("photo.jpg")).pixelColor(4, 4).red() > 200);
    }

    void losslessCropCutsWhatWasSelected()
    {
        for (int orientation = 1; orientation <= 8; ++orientation) {
            ViewerFixture f;
            QVERIFY(writeJpeg(f.path("photo.jpg"), quadrants(128, 64), orientation));
            QVERIFY(f.open("photo.jpg"));
            AppSettings::instance()->showAgain = ~0u;
            MyBitmapView *view = f.window->bitmapView();
            const QRgb corner = view->bitmap().toImage().pixel(8, 8);
            view->setSelection(QRect(0, 0, 32, 32));
            f.window->onLosslessCrop();
            QCOMPARE(f.shownSize(), QSize(32, 32));
            QCOMPARE(view->bitmap().toImage().pixel(8, 8), corner);
        }
    }

private:
    // Two grey pages of 2 x 1 pixels.
    static QByteArray twoPageTiff()
    {
        const QByteArray entries = QByteArray::fromHex("0006 0100000300000001 00020000 0101000300000001 00010000"
                                                       "0102000300000001 00080000 0106000300000001 00010000"
                                                       "0111000400000001 00000008 0117000400000001 00000002");
        return QByteArray::fromHex("4d4d002a0000000a 10f0") + entries + QByteArray::fromHex("00000058") + entries
            + QByteArray(4, 0);
    }
};

TEST_CLASS(ViewSaverTest)
#include "viewsaver_test.moc"
