/*
 * Drives the picture viewer's window through its commands, slots and events and checks what is
 * then shown, titled, copied or left on disk. Tests that need a window build their own
 * ViewerFixture, a folder with a.png, b.png and c.png, 40, 50 and 60 pixels wide and 20 high, so
 * the shown width tells which file is up. Its user member gives the queued answers to questions
 * and notes their titles in seen. A plain comparison right after a call demands the result at
 * once, while the QTRY_ macros and processEvents() mark results that come through the event loop.
 */
#include "tests/viewer/viewerfixture.h"

#include "core/filetypemanager.h"
#include "core/pathparts.h"
#include "disk/archive/archive.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodel.h"
#include "items/model/subject.h"
#include "tests/support/madefiles.h"
#include "tools/paint/paintbitmapview.h"
#include "viewer/dlggoxy.h"
#include "viewer/quickslideshow.h"
#include "viewer/viewedits.h"
#include "viewer/viewstatusbar.h"
#include "views/picture/playbar.h"

#include <QClipboard>
#include <QMimeData>
#include <QScopeGuard>
#include <QStatusBar>
#include <QToolButton>

using namespace testing;

// Qt Test runs the private slots as tests in the order they are declared. The static helper stands
// outside that section so that it is not taken for a test. Since a Q_OBJECT class is defined in a
// .cpp file here, its generated .moc has to be included at the end.
class ViewWindowTest : public QObject {
    Q_OBJECT

    static bool opensLargePhotos(ViewerFixture &f, int count)
    {
        // Encodes one large photo and links the other names to it, so a long list costs a single
        // JPEG. Returns false if writing, linking or opening fails.
        const QString first = f.path("d1.jpg");
        bool made = writeJpeg(first, noise(2400, 1600));
        // Starts at 2 because d1.jpg is the real file; once a step has failed, made stays false
        // and no more links are tried.
        for (int i = 2; i <= count; ++i)
            made = made && QFile::link(first, f.path(QString("d%1.jpg").arg(i)));
        return made && f.open("d1.jpg");
    }

private slots:
    // Qt Test calls this once before the first test, so the library and the file type categories
    // are ready for all of them.
    void initTestCase()
    {
        startImageLibrary();
        FileTypeManager::instance()->readCategories(AppSettings::instance()->settings());
    }

    void everyCommandHasItsSlot()
    {
        // The table ends with an entry whose name is null. A member made by SLOT() carries a code
        // digit before its signature, so member + 1 is what indexOfMethod() can look up; -1 means
        // that the window has no such method, and the command's name is printed.
        for (const CommandInfo *command = viewerCommands.commands; command->name; ++command) {
            if (command->member)
                QVERIFY2(AbstractViewWindow::staticMetaObject.indexOfMethod(command->member + 1) >= 0, command->name);
        }
    }

    // Opening shows the picture first and lists only that one file; the rest of the folder is
    // added later by the event loop. The count of 1 must therefore be compared before anything
    // lets events run.
    void folderIsReadAfterThePicture()
    {
        ViewerFixture f;
        QVERIFY(f.window->open(f.path("b.png")));
        QCOMPARE(f.shownSize().width(), 50);
        QCOMPARE(f.window->files()->fileCount(), 1);
        QTRY_COMPARE(f.window->files()->fileCount(), 3);
        // b.png is the second of three, hence "2/3". The number in brackets below is width by
        // height: 50 / 20 = 2.50.
        QCOMPARE(f.window->status()->texts().mid(0, 2), (QStringList{ "2/3", "b.png" }));
        QVERIFY(f.window->status()->texts().contains("50x20x24 (2.50)"));
    }

    // The picture is IMG_1.PNG and its sidecar Img_1.xmp, so looking for the exact base name would
    // miss it where file names are case-sensitive. The rating may come late, once the folder has
    // been read.
    void sidecarInOddCaseIsMergedOnceTheFolderIsRead()
    {
        ViewerFixture f;
        QVERIFY(QFile::copy(f.path("a.png"), f.path("IMG_1.PNG")));
        QVERIFY(writeFile(f.path("Img_1.xmp"),
            "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
            "<rdf:Description xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Rating='4'/></rdf:RDF></x:xmpmeta>"));
        QVERIFY(f.window->open(f.path("IMG_1.PNG")));
        QTRY_COMPARE(f.window->currentItem()->rating(), 4);
        // The sidecar must also reach the metadata of the bitmap that is already shown, not just
        // the item in the list.
        QVERIFY(zovHasMetadataBlock(f.window->bitmapView()->bitmap().metadata(), ZOV_BLOCK_XMP));
    }

    void pagesThroughTheFolder()
    {
        ViewerFixture f;
        QVERIFY(f.window->open(f.path("b.png")));
        // Starting at b.png (50): next gives c.png (60), next without loop stays there, next with
        // loop wraps round to a.png (40), previous without loop stays at a.png, last gives 60 and
        // previous 50. The first step follows open() directly, so paging has to work although the
        // folder may not have been listed yet.
        const struct {
            const char *command;
            bool loop;
            int width;
        } steps[] = { { "cmd_fileNext", false, 60 }, { "cmd_fileNext", false, 60 }, { "cmd_fileNext", true, 40 },
            { "cmd_filePrevious", false, 40 }, { "cmd_fileLast", false, 60 }, { "cmd_filePrevious", false, 50 } };
        for (const auto &step : steps) {
            ViewSettings::instance()->loop = step.loop;
            f.trigger(step.command);
            QCOMPARE(f.shownSize().width(), step.width);
        }
    }

    // With time to finish between steps, each photo has to appear whole and the view must not fall
    // into its leafing state. Seven steps lead from d1.jpg through the eight photos.
    void quickStepsShowWholePicturesWhereTheseKeepUp()
    {
        ViewerFixture f;
        QVERIFY(opensLargePhotos(f, 8));
        for (int i = 2; i < 9; ++i) {
            f.window->onFileNext();
            QVERIFY(!f.window->view()->isLeafing());
            QTRY_VERIFY(!f.window->view()->isLoading() && !f.window->bitmapView()->isReduced());
            // QTRY_VERIFY does not run events if its condition already holds, so this gives the
            // event loop a turn before the next step in any case.
            QTest::qWait(1);
        }
    }

    // A timer plays the held key and asks for the next file every 15 ms, faster than photos of
    // this size need to be shown in full. Pictures must still turn up on the way, and the view
    // must end on the file at which the key was released.
    void aHeldKeyShowsPicturesOnTheWay()
    {
        ViewerFixture f;
        QVERIFY(opensLargePhotos(f, 29));
        // Without looping the key could reach the end of the list before five different pictures
        // were seen.
        ViewSettings::instance()->loop = true;
        QSet<QString> seen;
        QTimer key;
        connect(&key, &QTimer::timeout, [&] {
            f.window->onFileNext();
            // Notes the file whose picture is really in the view, which can lag behind
            // currentFilename() while loading goes on.
            seen.insert(f.window->bitmapView()->fileName());
        });
        key.start(15);
        QTRY_VERIFY_WITH_TIMEOUT(seen.size() >= 5, 60000);
        key.stop();
        const QString last = f.window->currentFilename();
        QTRY_VERIFY(!f.window->view()->isLoading());
        // The list's current file was fixed when the key stopped; the view has to catch up with
        // it, and catching up must not move the list.
        QCOMPARE(f.window->bitmapView()->fileName(), last);
        QCOMPARE(f.window->currentFilename(), last);
    }

    void overANetworkNoPictureHoldsUpTheLast()
    {
        ViewerFixture f;
        QVERIFY(opensLargePhotos(f, 8));
        const QByteArray display = qgetenv("DISPLAY");
        // A failing QVERIFY returns from the test at once, so the guard puts DISPLAY back on every
        // way out; later tests share this environment.
        const auto restore = qScopeGuard([&] { qputenv("DISPLAY", display); });
        // Turns a display such as ":0" into "localhost:0", the form a forwarded X connection has.
        // It is set after the first photo is open, so it concerns the steps below.
        qputenv("DISPLAY", "localhost" + display);
        // No events run between these steps, so requests pile up. Only the last one has to end in
        // the view; the pictures passed over may be skipped.
        for (int i = 2; i < 9; ++i) {
            f.window->onFileNext();
            QVERIFY(!f.window->view()->isLeafing());
        }
        QTRY_COMPARE(f.window->bitmapView()->fileName(), f.window->currentFilename());
    }

    // Reading ahead is asked for while the window is still hidden and must start when it is shown.
    // Hiding drops what was read at once, and showing again reads it anew without another request.
    void onlyAVisibleTabReadsAhead()
    {
        ViewerFixture f;
        // Looks into the cache that belongs to the file list: b.png follows a.png, so it is the
        // file that NextFile should fetch.
        const auto isRead = [&] { return f.window->files()->findChild<ViewCache *>()->contains(f.path("b.png")); };
        QVERIFY(f.open("a.png"));
        f.window->files()->readAhead(ItemSelectionModel::NextFile);
        f.window->show();
        QTRY_VERIFY(isRead());
        f.window->hide();
        QVERIFY(!isRead());
        f.window->show();
        QTRY_VERIFY(isRead());
    }

    // Going back may reuse a picture kept in memory, but not one with a dropped edit. Turned,
    // a.png would be 20x40; coming back must give the file's own 40x20.
    void theWayBackShowsTheFileNotTheDroppedEdit()
    {
        ViewerFixture f;
        QVERIFY(f.open("a.png"));
        const Bitmap first = f.window->bitmapView()->bitmap();
        f.window->onFileNext();
        f.window->onFilePrevious();
        QVERIFY(f.window->bitmapView()->bitmap() == first);

        AppSettings::instance()->savingChanges = 2;
        f.window->onRotate90();
        f.window->onFileNext();
        f.window->onFilePrevious();
        QCOMPARE(f.shownSize(), QSize(40, 20));
    }

    // A file that can't be loaded keeps its place in the list, so the keys still work from it:
    // next leads to c.png, and two steps back lead over the damaged file to a.png.
    void damagedFileIsOneKeyFromTheNext()
    {
        ViewerFixture f;
        // Begins like a PNG but has nothing usable after that, so loading fails on the content
        // although name and first bytes fit.
        QVERIFY(writeFile(f.path("b.png"), "\x89PNG and no more"));
        QVERIFY(!f.open("b.png"));
        QCOMPARE(f.user.seen, QStringList{ "Error" });
        f.trigger("cmd_fileNext");
        QCOMPARE(f.shownSize().width(), 60);
        f.trigger("cmd_filePrevious");
        // Paging onto the damaged file is reported in the status bar; opening it directly brought
        // up an error message.
        QTRY_VERIFY(f.window->status()->texts().contains("File can't be loaded!"));
        f.trigger("cmd_filePrevious");
        QTRY_COMPARE(f.shownSize().width(), 40);
    }

    // The decoder's own reason must reach loadFailure(), whether the file is read within the call
    // or in the background.
    void refusedFileSaysWhy()
    {
        ViewerFixture f;
        // One grey pixel in a compression that nobody knows
        const QByteArray psd = "38425053 0001 000000000000 0001 00000001 00000001 0008 0001 00000000 00000000 00000000";
        QVERIFY(writeFile(f.path("b.psd"), QByteArray::fromHex(psd + "0007 00")));
        QVERIFY(!f.open("b.psd"));
        QCOMPARE(f.window->view()->loadFailure(), "PSD: Unsupported compression !");
        // Read by the view's own thread
        QSignalSpy loaded(f.window->view(), &MyView::loaded);
        // Returns true although this file can't be read: loading has only begun, and its failure
        // comes with the loaded signal. The spy is set up beforehand so that the signal can't be
        // missed.
        QVERIFY(f.window->view()->set(f.path("b.psd"), true, true));
        QVERIFY(loaded.wait(patienceMs));
        QCOMPARE(f.window->view()->loadFailure(), "PSD: Unsupported compression !");
    }

    void deletingShowsTheNeighbourAndAtLastCloses()
    {
        ViewerFixture f;
        QSignalSpy closing(f.window.get(), &AbstractWindow::closeRequested);
        QVERIFY(f.open("b.png"));
        f.user.answers = QStringList{ "No", "Yes", "Yes", "Yes" };
        // "No" keeps b.png (50). The first "Yes" deletes it and shows c.png (60); deleting that,
        // the last in the list, falls back to a.png (40); the third leaves no picture, width 0,
        // and the window asks to be closed, once.
        for (const int width : { 50, 60, 40, 0 }) {
            f.window->onDelete();
            QCOMPARE(f.shownSize().width(), width);
        }
        QVERIFY(QDir(f.folder.path()).isEmpty());
        QTRY_COMPARE(closing.count(), 1);
    }

    // The move itself is handed over as a function, so the list can remove the entry around it and
    // step on: from b.png to c.png, with two of three files left.
    void movedFileGivesWayToItsNeighbour()
    {
        ViewerFixture f;
        QTemporaryDir elsewhere;
        QVERIFY(f.open("b.png"));
        f.window->files()->removeCurrent([&] { QFile::rename(f.path("b.png"), elsewhere.filePath("b.png")); });
        QCOMPARE(f.shownName(), "c.png");
        QCOMPARE(f.window->files()->fileCount(), 2);
    }

    // Deletion confirmation is turned off, so the question about the unsaved rotation is the only
    // one that can appear. No answer is queued for it, and both the file and the edit must
    // survive.
    void cancelledQuestionDeletesNothing()
    {
        ViewerFixture f;
        QVERIFY(f.openTurned("b.png"));
        AppSettings::instance()->confirmDel = false;
        f.window->onDelete();
        QCOMPARE(f.user.seen, QStringList{ "Save changed file" });
        QVERIFY(QFile::exists(f.path("b.png")));
        QVERIFY(f.window->isModified());
    }

    // If the shown file disappears, an unedited picture gives way to its neighbour, but an edited
    // one stays under its name, without a question. Saving then writes b.png anew.
    void vanishedFileKeepsItsEditAndItsName()
    {
        for (const bool edited : { false, true }) {
            ViewerFixture f;
            QVERIFY(edited ? f.openTurned("b.png") : f.open("b.png"));
            QVERIFY(QFile::remove(f.path("b.png")));
            f.window->files()->model()->checkContentOfCurrent();
            QCoreApplication::processEvents();
            QCOMPARE(f.window->title(), edited ? "* b.png" : "c.png");
            QVERIFY(f.user.seen.isEmpty());
            if (!edited)
                continue;
            QVERIFY(f.window->save());
            // The turned 50x20 picture is now 20x50 on disk. The neighbours are checked too,
            // because an edit saved after the list had moved on would overwrite one of them.
            QCOMPARE(f.sizeOnDisk("b.png"), QSize(20, 50));
            QCOMPARE(f.sizeOnDisk("a.png"), QSize(40, 20));
            QCOMPARE(f.sizeOnDisk("c.png"), QSize(60, 20));
        }
    }

    // The rename is done by a separate model, as a browser tab would do it. The window must take
    // the new name and keep the star that marks the unsaved edit; processEvents() lets the news
    // arrive.
    void followsARenameInAnotherList()
    {
        ViewerFixture f;
        QVERIFY(f.openTurned("b.png"));
        ItemModel browser;
        browser.setPathname(f.folder.path());
        QVERIFY(browser.renameRow(browser.findRow("b.png"), "z.png"));
        QCoreApplication::processEvents();
        QCOMPARE(f.window->title(), "* z.png");
    }

    // The folder of the open picture is renamed in two ways: by the browser as one of its rows, or
    // on disk with the model told afterwards through folderIsRenamed(). The window has to follow
    // in both cases.
    void followsTheNewNameOfItsFolder()
    {
        for (const bool inTree : { false, true }) {
            ViewerFixture f;
            QVERIFY(QDir(f.folder.path()).mkdir("day"));
            for (const char *name : { "b.png", "c.png" })
                QVERIFY(QFile::rename(f.path(name), f.path(QString("day/") + name)));
            QVERIFY(f.openTurned("day/b.png"));
            ItemModel browser;
            browser.setPathname(f.folder.path());
            if (inTree) {
                QVERIFY(QDir(f.folder.path()).rename("day", "trip"));
                browser.folderIsRenamed(f.folder.path(), "day", "trip");
            } else {
                QVERIFY(browser.renameRow(browser.findRow("day"), "trip"));
            }
            QCoreApplication::processEvents();
            // The title shows just the file name, so it can't tell whether the new folder is
            // known; the save and the step to c.png below prove that.
            QCOMPARE(f.window->title(), "* b.png");
            f.user.answers = QStringList{ "Yes" };
            QVERIFY(f.window->save());
            QCOMPARE(f.user.seen, QStringList("Confirm Save"));
            QCOMPARE(f.sizeOnDisk("trip/b.png"), QSize(20, 50));
            f.window->onFileNext();
            QTRY_COMPARE(f.window->title(), QString("c.png"));
            // Saving or paging by the old path could have brought the folder "day" back.
            QVERIFY(!QFileInfo::exists(f.path("day")));
        }
    }

    // The window works on a list gathered from two folders. A renamed folder must change the path
    // of the entry and not turn the list into that folder's content: reading "trip", which holds
    // b.png and c.png, would give "1/2" in place of "2/2".
    void aListOfFoundFilesStaysThatWhenTheirFolderIsRenamed()
    {
        ViewerFixture f;
        QVERIFY(QDir(f.folder.path()).mkdir("day"));
        for (const char *name : { "b.png", "c.png" })
            QVERIFY(QFile::rename(f.path(name), f.path(QString("day/") + name)));
        ItemModel browser;
        browser.setFileList({ f.path("a.png"), f.path("day/b.png") }, ":search");
        QVERIFY(f.window->open(f.path("day/b.png"), &browser));
        QVERIFY(QDir(f.folder.path()).rename("day", "trip"));
        browser.folderIsRenamed(f.folder.path(), "day", "trip");
        QCoreApplication::processEvents();
        QCOMPARE(f.window->status()->texts().value(0), "2/2");
        QCOMPARE(f.window->currentFilename(), f.path("trip/b.png"));
        QVERIFY(browser.findRow(f.path("trip/b.png")) >= 0);
    }

    // Here the folder is renamed on disk and no model is told, so the old path leads nowhere.
    // Saving must ask for a new place and then go on under the chosen name, without the star.
    void savesElsewhereWhenTheFolderIsGone()
    {
        ViewerFixture f;
        QVERIFY(QDir(f.folder.path()).mkdir("card"));
        QVERIFY(QFile::rename(f.path("b.png"), f.path("card/b.png")));
        QVERIFY(f.openTurned("card/b.png"));
        QVERIFY(QDir(f.folder.path()).rename("card", "elsewhere"));
        f.user.answers = QStringList{ f.path("kept.png") };
        QVERIFY(f.window->save());
        QCOMPARE(f.user.seen, QStringList("Save as"));
        QCOMPARE(f.window->title(), "kept.png");
        QCOMPARE(f.sizeOnDisk("kept.png"), QSize(20, 50));
    }

    void noPixelPositionIsLeftWithoutAPicture()
    {
        ViewerFixture f;
        QVERIFY(writeFile(f.path("b.png"), "broken"));
        QVERIFY(f.open("a.png"));
        // The position has its own label in the status bar, recognised by the "X:" its text starts
        // with.
        const auto showsPosition = [&] {
            const QList<QLabel *> labels = f.window->statusBar()->findChildren<QLabel *>();
            return std::any_of(labels.begin(), labels.end(), [](QLabel *l) { return l->text().startsWith("X:"); });
        };
        // Stands in for a mouse move over the picture; the next file is broken, so no picture
        // remains to which the position could belong.
        emit f.window->bitmapView()->cursorChanged({ 3, 4 });
        QVERIFY(showsPosition());
        f.window->onFileNext();
        QTRY_VERIFY(!showsPosition());
    }

    void windowKeepsUpWithQuickZooms()
    {
        ViewerFixture f;
        f.window->show();
        QVERIFY(f.open("a.png"));
        QSize asked;
        // Plays the owner of the window, which resizes it on request. The size changes while the
        // zoom is still being handled, and the request must nevertheless carry the newest zoomed
        // size each time.
        connect(f.window.get(), &AbstractViewWindow::resizeRequested, this, [&](const QSize &, const QSize &zoomed) {
            asked = zoomed;
            f.window->resize(f.window->size() + QSize(10, 10));
        });
        f.trigger("cmd_fitWindow");
        for (int i = 0; i < 3; ++i) {
            f.window->bitmapView()->zoomIn();
            QCOMPARE(asked, f.window->bitmapView()->zoomedImageSize());
        }

        // A picture that grows with the window must not make it grow further.
        quadrants(2000, 1000).save(f.path("b.png"));
        QVERIFY(f.open("b.png"));
        f.trigger("cmd_fitDesktopLarge");
        const int zoom = f.window->view()->zoomPercent();
        // An empty size marks "nothing asked". Choosing the fit may itself have sent a request, so
        // the mark is set after that. Doubling the window must raise the zoom without a new
        // request, or window and picture would drive each other on.
        asked = QSize();
        f.window->resize(f.window->size() * 2);
        QVERIFY(f.window->view()->zoomPercent() > zoom);
        QVERIFY(asked.isEmpty());
    }

    // In full screen close() only returns to the normal window and yields false, without asking
    // about the edit. The second close() does ask, and since no answer is queued the window stays
    // open.
    void closingInFullScreenOnlyLeavesIt()
    {
        ViewerFixture f;
        QVERIFY(f.openTurned("a.png"));
        f.window->show();
        // The value is in hundredths of a percent: 25060 reads back as 250 from zoomPercent(), the
        // fraction being cut. Full screen must not lose this zoom.
        f.window->view()->setZoom(25060);
        // The window only requests full screen and leaves the switch to its owner, so the test has
        // to carry it out.
        connect(f.window.get(), &AbstractViewWindow::showFullscreenRequested, this,
            [&] { f.window->setFullScreenMode(!f.window->isFullScreenMode()); });
        f.window->onFullscreen();
        QVERIFY(f.window->statusBar()->isHidden());
        QVERIFY(f.window->bitmapView()->isInfoVisible());
        QVERIFY(!f.window->close());
        QVERIFY(!f.window->isFullScreenMode() && !f.window->statusBar()->isHidden());
        QVERIFY(!f.window->bitmapView()->isInfoVisible());
        QCOMPARE(f.window->view()->zoomPercent(), 250);

        QVERIFY(!f.window->close());
        QCOMPARE(f.user.seen, QStringList{ "Save changed file" });
    }

    void clipboard()
    {
        ViewerFixture f;
        QClipboard *board = QGuiApplication::clipboard();
        QVERIFY(f.open("a.png"));
        f.window->bitmapView()->bitmap().setDpi(200, 100, false);
        f.window->onCopy();
        QVERIFY(board->mimeData()->hasUrls() && board->mimeData()->hasImage());
        // Dots per inch become dots per metre: 200 / 0.0254 = 7874 and 100 / 0.0254 = 3937. Two
        // different values show up swapped axes.
        QCOMPARE(board->image().dotsPerMeterX(), 7874);
        QCOMPARE(board->image().dotsPerMeterY(), 3937);
        f.window->onPasteSpecial(1);
        // The copied picture is put beside itself: 40 + 40 = 80 wide, same height. The result is
        // in no file, so the next copy must not offer the file's URL any more.
        QCOMPARE(f.shownSize(), QSize(80, 20));
        f.window->onCopy();
        QVERIFY(!board->mimeData()->hasUrls());

        QImage black(20, 10, QImage::Format_RGB32);
        black.fill(Qt::black);
        board->setImage(black);
        ViewSettings::instance()->pasteKeepRatio = true;
        // With the ratio kept, the 20x10 image shrinks to 10x5 in the 10x10 selection. Rows 0 to 4
        // turn black, and row 5 keeps the red of the picture below.
        f.window->bitmapView()->setSelection(QRect(0, 0, 10, 10));
        f.window->onPaste();
        const QImage pasted = f.window->bitmapView()->bitmap().toImage();
        QCOMPARE(pasted.pixelColor(9, 4), QColor(Qt::black));
        QCOMPARE(pasted.pixelColor(9, 5), QColor(Qt::red));

        board->setText("text");
        f.window->updateMenu();
        QVERIFY(!f.window->commands()->action("cmd_paste")->isEnabled());
    }

    // The picture gets an Adobe RGB profile, while the clipboard image has none. Pasting must
    // convert the colour: the stored pixel then differs from the green, but brought back to sRGB
    // it looks the same.
    void pastedColorsLookAsBefore()
    {
        ViewerFixture f;
        QVERIFY(f.open("a.png"));
        const QByteArray profile = readFile(ZOV::adobeRgbProfilePath());
        zovSetMetadataBlock(&f.window->bitmapView()->bitmap().zovBitmap()->metadata, ZOV_BLOCK_ICC, profile.constData(),
            profile.size());
        const QColor green(100, 160, 120);
        QImage logo(20, 10, QImage::Format_RGB32);
        logo.fill(green);
        QGuiApplication::clipboard()->setImage(logo);
        f.window->onPaste();
        const Bitmap shown = f.window->bitmapView()->bitmap();
        QVERIFY(!isNear(shown.toImage().pixel(5, 5), green.rgb(), 5));
        QVERIFY(isNear(shown.toSrgb().toImage().pixel(5, 5), green.rgb(), 3));
    }

    void drawingIsOneStepUnlessItIsCancelled()
    {
        ViewerFixture f;
        QVERIFY(f.open("a.png"));
        const Bitmap before = f.window->bitmapView()->bitmap();
        // Runs on the dialog before it is answered: adds a rectangle and confirms it with the
        // Return key in the paint view.
        const auto draw = [](QDialog *dialog) {
            dialog->findChild<QToolButton *>("tbAddRectangle")->click();
            QTest::keyClick(dialog->findChild<PaintBitmapView *>(), Qt::Key_Return);
        };
        // The order matters, as the undo stack and the drawing hook last through both passes:
        // "Cancel" has to leave 0 steps, and "OK" then makes exactly 1.
        for (const char *answer : { "Cancel", "OK" }) {
            const bool drawn = answer == QLatin1String("OK");
            f.user.answers << answer;
            if (drawn)
                f.user.before = draw;
            f.window->onDraw();
            QCOMPARE(f.window->bitmapView()->bitmap() == before, !drawn);
            QCOMPARE(f.window->edits()->undoStack()->count(), int(drawn));
        }
        QCOMPARE(f.user.seen, (QStringList{ "Draw [a.png]", "Draw [a.png]" }));
        f.window->edits()->undoStack()->undo();
        QVERIFY(f.window->bitmapView()->bitmap() == before);
    }

    // A PPM file has no field for resolution, so the bitmap starts at 0. The dialog offers 72;
    // undo must return to the unknown 0 and not to that default.
    void undoBringsTheOldResolutionBack()
    {
        ViewerFixture f;
        QVERIFY(quadrants(40, 20).save(f.path("silent.ppm")) && f.open("silent.ppm"));
        f.user.answers << "OK";
        f.window->onSetDPI();
        QCOMPARE(f.window->bitmapView()->bitmap().xDpi(), 72);
        f.trigger("cmd_undo");
        QCOMPARE(f.window->bitmapView()->bitmap().xDpi(), 0);
        QVERIFY(!f.window->isModified());
    }

    // With a selection the Del key blackens the selected pixels and does not delete the file, so
    // no question may come up. Pixel (3, 3) is the last one inside the 4x4 selection. Undo brings
    // back the selection as well.
    void deleteKeyWithASelectionKeepsTheFile()
    {
        ViewerFixture f;
        QVERIFY(f.open("a.png"));
        f.window->bitmapView()->setSelection(QRect(0, 0, 4, 4));
        f.window->onDelKey();
        QVERIFY(f.user.seen.isEmpty());
        QCOMPARE(f.window->bitmapView()->bitmap().toImage().pixelColor(3, 3), QColor(Qt::black));
        f.trigger("cmd_undo");
        QCOMPARE(f.window->bitmapView()->selectionRect(), QRect(0, 0, 4, 4));
        QVERIFY(!f.window->isModified());
    }

    void redEyesWantAFrame()
    {
        ViewerFixture f;
        QVERIFY(f.open("a.png"));
        const QAction *command = f.window->commands()->action("cmd_redeyes");
        f.trigger("cmd_redeyes");
        QVERIFY(!command->isEnabled());
        // A disabled action doesn't run its slot, so the slot is called directly to show that it
        // does nothing by itself without a selection.
        f.window->onRedEyes();
        QVERIFY(!f.window->isModified());
        f.window->bitmapView()->setSelection(QRect(0, 0, 30, 16));
        f.trigger("cmd_redeyes");
        QVERIFY(f.window->isModified());
    }

    void settingsLeaveTheSelection()
    {
        ViewerFixture f;
        QVERIFY(f.open("a.png"));
        f.window->bitmapView()->setSelection(QRect(3, 2, 5, 4));
        f.window->settingsChanged(*ViewSettings::instance());
        QCOMPARE(f.window->bitmapView()->selectionRect(), QRect(3, 2, 5, 4));
    }

    // Starts at a.png and has to stop by itself on the last file; the short delay keeps the run
    // within the time QTRY_VERIFY waits.
    void quickSlideShowEndsWithTheList()
    {
        ViewerFixture f;
        ViewSettings::instance()->slideDelay = 1;
        QVERIFY(f.open("a.png"));
        f.window->onQuickSlide();
        QTRY_VERIFY(!f.window->slideShow()->isRunning());
        QCOMPARE(f.shownName(), "c.png");
    }

    // Markup in a text file must appear as characters. The text is read through the property's
    // name, so the test needn't know the widget's class.
    void textIsShownAsItStands()
    {
        QTemporaryDir folder;
        QVERIFY(writeFile(folder.filePath("a.txt"), "<b>text</b>"));
        MyView view;
        QVERIFY(view.set(folder.filePath("a.txt"), true));
        QTRY_VERIFY(view.hasVisibleContent());
        QCOMPARE(view.currentWidget()->property("plainText").toString(), "<b>text</b>");
        // The same file is already shown, so there is nothing to load and set() returns false.
        QVERIFY(!view.set(folder.filePath("a.txt"), true));
    }

    // b.png is requested in the background and overtaken by a.png before any events run. A late
    // result for b.png would make the width 50; 40 proves that it was discarded.
    void newestRequestWins()
    {
        ViewerFixture f;
        MyView view;
        QVERIFY(view.set(f.path("a.png"), false));
        QVERIFY(view.set(f.path("b.png"), true));
        QVERIFY(view.set(f.path("a.png"), true));
        QTRY_VERIFY(!view.isLoading());
        QCOMPARE(view.bitmapView()->bitmap().width(), 40);
    }

    void iconSheetIsNeverSavedOverItsFile()
    {
        ViewerFixture f;
        const QByteArray icon = iconFile({ noise(16, 16), noise(64, 64), noise(32, 32) });
        QVERIFY(writeFile(f.path("app.ico"), icon));
        ViewSettings::instance()->iconSnapshot = true;
        QVERIFY(f.open("app.ico"));
        // The sheet has one cell for each icon, 68 wide for the 64-pixel one and 52 for each of
        // the smaller two, 172 in all. Its height depends on the font, so it is computed from two
        // lines of text.
        QCOMPARE(f.shownSize(), QSize(68 + 52 + 52, 64 + 2 * QFontMetrics(QFont()).height() + 8));
        // The sheet is a made-up view of several icons. Saving it would replace them, so save()
        // must refuse and leave the file byte for byte as it was.
        QVERIFY(!f.window->save());
        QCOMPARE(readFile(f.path("app.ico")), icon);
        f.trigger("cmd_snapshot");
        // Switches from the sheet to a single icon, which is square.
        QCOMPARE(f.shownSize().width(), f.shownSize().height());
    }

    void dropOpensTabsOrReplacesWithCtrl()
    {
        ViewerFixture f;
        QVERIFY(f.openTurned("a.png"));
        QStringList requested;
        connect(f.window.get(), qOverload<const QStringList &, int>(&AbstractViewWindow::openRequested), this,
            [&](const QStringList &files) { requested = files; });
        // Sends the events as Qt would: the drop follows only if the window accepted the drag.
        // True also requires a copy action, because a source told "move" might delete its files.
        const auto drop = [&](const QStringList &files, Qt::KeyboardModifiers keys) {
            QMimeData data;
            QList<QUrl> urls;
            for (const QString &file : files)
                urls << QUrl::fromLocalFile(file);
            data.setUrls(urls);
            QDragEnterEvent enter({ 9, 9 }, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, keys);
            QDropEvent release({ 9, 9 }, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, keys);
            QApplication::sendEvent(f.window.get(), &enter);
            if (enter.isAccepted())
                QApplication::sendEvent(f.window.get(), &release);
            QCoreApplication::processEvents();
            return enter.isAccepted() && release.dropAction() == Qt::CopyAction;
        };
        const QStringList files = { f.path("c.png"), f.path("b.png") };
        QVERIFY(!drop({ f.folder.path() }, Qt::NoModifier));
        // With Shift, Qt proposes a move, yet the window must answer with a copy. The files are
        // passed on in their dropped order, c.png first.
        QVERIFY(drop(files, Qt::ShiftModifier));
        QCOMPARE(requested, files);

        // Ctrl replaces the picture in this window, which holds an unsaved edit. Without an answer
        // a.png stays; after "Don't Save" the list consists of just the two dropped files.
        QVERIFY(drop(files, Qt::ControlModifier));
        QCOMPARE(f.window->title(), "* a.png");
        f.user.answers = QStringList{ "Don't Save" };
        QVERIFY(drop(files, Qt::ControlModifier));
        QCOMPARE(f.window->title(), "c.png");
        QCOMPARE(f.window->files()->fileCount(), 2);
    }

    // The 64x32 photo is stored with orientation 6, a quarter turn, and is shown upright as 32x64.
    // Its tag must then be 1, or a program reading the metadata later would turn it again.
    void uprightArchiveEntryLosesItsOrientationTag()
    {
        ViewerFixture f;
        QVERIFY(writeJpeg(f.path("photo.jpg"), quadrants(64, 32), 6));
        QVERIFY(packvault::Archive(f.path("x.zip"), packvault::Archive::ZIP)
                    .addFile("p.jpg", readFile(f.path("photo.jpg"))));
        QVERIFY(f.window->view()->set(f.path("x.zip/p.jpg"), false));
        QCOMPARE(f.shownSize(), QSize(32, 64));
        QCOMPARE(ZOV::orientationTag(f.window->bitmapView()->bitmap().metadata()), 1);
    }

    // Other commands receive files to read, and these must hold the picture as shown, edits
    // included, under its own name. That applies to files on disk, to archive entries and to
    // bitmaps that have no file.
    void commandsGetWhatIsShown()
    {
        const struct {
            const char *file;
            bool turned;
            const char *name;
            QSize size;
            Subject::Place place;
        } cases[] = {
            { "a.png", false, "a.png", { 40, 20 }, Subject::OnDisk },
            { "a.png", true, "a.png", { 20, 40 }, Subject::OnDisk },
            { "x.zip/a.png", false, "a.png", { 60, 20 }, Subject::InArchive },
            { "x.zip/a.png", true, "a.png", { 20, 60 }, Subject::InArchive },
            { "", false, "Capture.jpg", { 30, 10 }, Subject::Nowhere },
            { "", true, "Capture.jpg", { 10, 30 }, Subject::Nowhere },
        };
        const QString here = QDir::currentPath();
        for (const auto &c : cases) {
            ViewerFixture f;
            // The entry a.png holds the pixels of c.png, so 60x20 tells it from the folder's own
            // a.png with 40x20.
            QVERIFY(packvault::Archive(f.path("x.zip"), packvault::Archive::ZIP)
                        .addFile("a.png", readFile(f.path("c.png"))));
            // Others of those names lie in the working directory.
            QTemporaryDir elsewhere;
            // These decoys are 9x9: a name without its folder would be found here and betray
            // itself by the size.
            for (const char *name : { "a.png", "Capture", "Capture.jpg" })
                QVERIFY(quadrants(9, 9).save(elsewhere.filePath(name), "PNG"));
            QDir::setCurrent(elsewhere.path());

            QVERIFY(*c.file ? f.window->open(f.path(c.file))
                            : f.window->openBitmap("Capture", Bitmap::fromImage(quadrants(30, 10))));
            if (c.turned)
                f.window->onRotate90();
            const QStringList files = f.window->subject().filesToRead();
            // Set back before the comparisons, since a failing one returns and the temporary
            // folder is then deleted.
            QDir::setCurrent(here);
            QCOMPARE(files.size(), 1);
            QCOMPARE(fileNameOfPath(files.first()), QString(c.name));
            QCOMPARE(QImage(files.first()).size(), c.size);
            QCOMPARE(f.window->subject().place(), c.place);
            QCOMPARE(f.sizeOnDisk("a.png"), QSize(40, 20));
            // The original path may be handed out only for an unedited file on disk; in the other
            // cases it would give a picture different from the one shown.
            QCOMPARE(files.first() == f.path("a.png"), c.place == Subject::OnDisk && !c.turned);
            f.window->edits()->reset();
        }
    }

    void newPicturesAreMadeOfTheShownPage()
    {
        ViewerFixture f;
        QVERIFY(f.window->open(dataPath("read/dcx/pages.dcx")));
        f.trigger("cmd_pageNext");
        // Pages count from 0, so the second one is 1. value(0) gives a default source if the list
        // is empty, and the comparison then fails without a crash.
        const PictureSource page = f.window->subject().pictures().value(0);
        QCOMPARE(page.page, 1);
        QCOMPARE(askForPicture(page).size(), f.shownSize());
        // An edit is in no file, so its pixels go along.
        f.window->onRotate90();
        QCOMPARE(askForPicture(f.window->subject().picture()).size(), f.shownSize());
        f.window->edits()->reset();
    }

    // Both archives have an entry sub/p.png, but with different pictures. If entries were told
    // apart by their inner path alone, the second would show 50 in place of 60.
    void anArchivesPicturesAreNoOthers()
    {
        ViewerFixture f;
        const QByteArray document = readFile(dataPath("read/dcx/pages.dcx"));
        // A QMap's own iterators yield just the values; toStdMap() gives the key and value pairs
        // that the binding needs.
        for (const auto &[archive, picture] :
            QMap<QString, QString>{ { "x.zip", "b.png" }, { "y.zip", "c.png" } }.toStdMap()) {
            QVERIFY(packvault::Archive(f.path(archive), packvault::Archive::ZIP)
                        .addFile("sub/p.png", readFile(f.path(picture))));
            QVERIFY(packvault::Archive(f.path(archive), packvault::Archive::ZIP).addFile("sub/q.dcx", document));
        }
        QVERIFY(f.open("x.zip/sub/p.png"));
        QCOMPARE(f.shownSize().width(), 50);
        QVERIFY(f.open("y.zip/sub/p.png"));
        QCOMPARE(f.shownSize().width(), 60);
        f.trigger("cmd_fileNext");
        QCOMPARE(f.shownName(), QString("q.dcx"));
        f.trigger("cmd_pageNext");
        QCOMPARE(f.window->bitmapView()->currentPage(), 1);
        QVERIFY(f.window->bitmapView()->hasImage());
        // The rating can be changed in the picture, but in no file.
        QVERIFY(!f.window->commands()->action("cmd_ratingM")->isEnabled());
        QVERIFY(f.window->commands()->action("cmd_ratingM")->toolTip().contains("archive"));
    }

    void aFilmThatCantBeExtractedLeavesNoEmptyPlayer()
    {
        ViewerFixture f;
        QVERIFY(packvault::Archive(f.path("x.zip"), packvault::Archive::ZIP).addFile("a.txt", "text"));
        // The archive holds only a.txt, so there is no film to extract. Opening must fail with one
        // error message.
        QVERIFY(!f.open("x.zip/film.mp4"));
        QCOMPARE(f.user.seen, QStringList{ "Error" });
    }

    // A file's URL beside a selected part would let the receiver paste the whole picture, so with
    // a selection only the 10x8 image is offered.
    void aCopiedSelectionComesWithoutItsFile()
    {
        ViewerFixture f;
        QVERIFY(f.open("a.png"));
        f.trigger("cmd_copy");
        const QMimeData *copied = QGuiApplication::clipboard()->mimeData();
        QCOMPARE(copied->urls(), { QUrl::fromLocalFile(f.path("a.png")) });
        f.window->bitmapView()->setSelection({ 5, 5, 10, 8 });
        f.trigger("cmd_copy");
        // Fetched anew, because the second copy replaces the clipboard's data and the old pointer
        // must not be used after that.
        copied = QGuiApplication::clipboard()->mimeData();
        QVERIFY(copied->urls().isEmpty() && !copied->hasText());
        QCOMPARE(qvariant_cast<QImage>(copied->imageData()).size(), QSize(10, 8));
    }

    void playBarComesToRest()
    {
        QWidget view;
        view.resize(800, 600);
        PlayBar bar(&view);
        bar.showBar(true);
        // The bar takes some time to reach its place, hence the wait. The point belongs to a
        // parent of 800x600, which is why the size is set first.
        QTRY_COMPARE(bar.pos(), QPoint(308, 552));
    }

    void pastedCoordinates()
    {
        // A small x or y after a number is ignored, a missing second number counts as 0, and
        // leading commas are skipped. A capital X makes the number unreadable, giving 0, and with
        // three numbers just the first is used.
        const struct {
            const char *text;
            QPoint position;
        } cases[] = { { "120x, 45y", { 120, 45 } }, { "120", { 120, 0 } }, { "120X", { 0, 0 } },
            { ",,300,400", { 300, 400 } }, { "1,2,3", { 1, 0 } } };
        for (const auto &c : cases) {
            DlgGoXY dialog(nullptr);
            dialog.findChild<QLineEdit *>("leCoord")->setText(c.text);
            QCOMPARE(dialog.position(), c.position);
        }
    }
};

TEST_CLASS(ViewWindowTest)
#include "viewwindow_test.moc"
