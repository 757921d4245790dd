/*
 * Drives the real main window through its pages: opening, reusing and closing tabs, full screen,
 * the session kept for the next start, and quitting. Each test gets a new window and default
 * options from init(), while the services and the folder of small pictures are shared by all of
 * them. A test that adds a file to that folder therefore removes it again. Most results are
 * checked through tabTexts(), which puts the whole row of tabs into one string.
 */
#include "app/about/aboutwindow.h"
#include "app/convertwindow.h"
#include "app/tabsession.h"
#include "app/toolcommands.h"
#include "browser/browserviewwindow.h"
#include "browser/browserwindow.h"
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "core/unsavedwork.h"
#include "core/viewsettings.h"
#include "disk/archive/zipfiles.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/operations/catalogmarks.h"
#include "tests/support/dialogs.h"
#include "tests/support/mainwindow.h"
#include "tests/support/testing.h"
#include "tools/convert/window/dlgconvert.h"
#include "tools/metadata/photostepper.h"
#include "viewer/baseviewwindow.h"
#include "viewer/viewedits.h"
#include "viewer/viewfilelist.h"
#include "views/filelist/mythumbview.h"
#include "views/info/previewinfo.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/dlgmessage.h"
#include "widgets/tabs/mytabbar.h"

#include <QClipboard>
#include <QDrag>
#include <QMimeData>
#include <QPushButton>
#include <QScreen>

class LumoraTest : public MainWindowTestBase {
    Q_OBJECT

    QTemporaryDir folder;

    QString file(const QString &name) const { return folder.filePath(name); }

    // The current one stands in brackets.
    QString tabTexts() const
    {
        QStringList texts;
        for (int i = 0; i < tabs->count(); ++i)
            texts.append(QString(i == tabs->currentIndex() ? "[%1]" : "%1").arg(tabs->tabBar()->tabText(i)));
        return texts.join(' ');
    }

    QString selectedInBrowser() const { return pages->browser()->thumbView()->selectionModel()->currentFilePath(); }

    // To be called before the step that asks, because that step does not return until the box has
    // been answered.
    void answerNextBox(QMessageBox::StandardButton button)
    {
        testing::whenShown<QMessageBox>(window.get(), [button](QMessageBox *box) { box->button(button)->click(); });
    }

private slots:
    void initTestCase()
    {
        QImage picture(64, 48, QImage::Format_RGB32);
        picture.fill(Qt::red);
        // The last name has an ampersand and is too long for a tab, which viewersAreReused()
        // needs. Tests also count the files in this folder, so another picture here changes their
        // numbers.
        for (const char *name : { "a.png", "b.png", "c.png", "R&D-with-a-very-long-name.png" })
            QVERIFY(picture.save(file(name)));
        // For the tests that import from the clipboard.
        QApplication::clipboard()->setImage(picture);
        startServices();
        AppSettings::instance()->settings().setValue("Start/sessionFlag", 2);
    }

    void init()
    {
        // Assigns to the AppOptions part of the shared object only; what else AppSettings holds
        // stays as it is.
        static_cast<AppOptions &>(*AppSettings::instance()) = AppOptions();
        AppSettings::instance()->showAgain = DlgMessage::Quit;
        // High enough that no test reuses a viewer because of the limit, unless it sets a lower
        // one itself.
        ViewSettings::instance()->maxViewTab = 99;
        openWindow();
    }

    void cleanup() { window.reset(); }
    void cleanupTestCase() { services.reset(); }

    void aRunningBatchAsksBeforeItsTabGoes()
    {
        const QTemporaryDir photos[2];
        auto *page = new ConvertWindow(window.get());
        pages->addToolPage(page);
        // A batch is started anew for each way, and after the answer No both the tab and the
        // window must still be there.
        const std::function<void()> ways[] = { [&] { tabs->closeTab(page); }, [&] { window->close(); } };
        for (int i = 0; i < 2; ++i) {
            QVERIFY(QFile::copy(file("a.png"), photos[i].filePath("a.png")));
            page->converter()->addFiles({ photos[i].filePath("a.png") });
            QTRY_VERIFY(page->findChild<QPushButton *>("pbConvert")->isVisible());
            page->findChild<QPushButton *>("pbConvert")->click();
            answerNextBox(QMessageBox::No);
            ways[i]();
            QVERIFY(tabs->indexOf(page) >= 0 && window->isVisible());
            // The button is hidden while a batch runs, so its return tells that this one is over
            // before the next is started.
            QTRY_VERIFY(page->findChild<QPushButton *>("pbConvert")->isVisible());
            QVERIFY(QDir(photos[0].path()).removeRecursively());
        }
    }

    void viewersAreReused()
    {
        ViewSettings::instance()->maxViewTab = 2;
        pages->openEmpty();
        // Opening a.png again goes to the tab that has it already, so three calls give two tabs,
        // and the empty one is used up as well.
        for (const char *name : { "a.png", "b.png", "a.png" })
            pages->open(file(name));
        QTRY_COMPARE(tabTexts(), QString("[a.png] b.png"));
        // The limit of two is reached, so c.png takes the place of b.png, while a.png, which was
        // in front, stays.
        pages->open(file("c.png"));
        QTRY_COMPARE(tabTexts(), QString("a.png [c.png]"));
        pages->open(file("R&D-with-a-very-long-name.png"), true);
        // Asking for a new tab goes beyond the limit. The text is cut after 20 characters, and the
        // ampersand is doubled because a tab bar would take a single one as the mark of a shortcut
        // key.
        QTRY_COMPARE(tabTexts(), QString("a.png c.png [R&&D-with-a-very-long...]"));
    }

    void viewerFollowsShowHiddenFiles()
    {
        const QTemporaryDir other;
        for (const char *name : { ".hidden.png", "shown.png" })
            QVERIFY(QFile::copy(file("a.png"), other.filePath(name)));
        pages->open(other.filePath("shown.png"));
        BaseViewWindow *viewer = tabs->viewers().first();
        // Without the complete list the counts below would not cover the whole folder.
        viewer->files()->completeList();
        pages->open(file("a.png"));
        for (const bool show : { true, false }) {
            // The setting changes while the viewer is in the background, so it has to catch up
            // when its tab comes to the front. The file shown must stay the current one although
            // the list around it grows to two and shrinks to one.
            tabs->setCurrentIndex(1);
            MyThumbSettings::instance()->view.showHiddenFiles = show;
            tabs->setCurrentWidget(viewer);
            QCOMPARE(viewer->files()->fileCount(), show ? 2 : 1);
            QCOMPARE(viewer->currentFilename(), other.filePath("shown.png"));
            QVERIFY(viewer->currentItem());
        }
    }

    void lastTabEndsTheProgramOrStaysEmpty()
    {
        AppSettings::instance()->lastTab = false;
        pages->open(file("a.png"));
        QTRY_VERIFY(!tabs->viewers().first()->isEmpty());
        pages->closePage(tabs->currentPage());
        // The second call closes the tab that the first one has left. There must be an empty one
        // again, and the window stays; with lastTab set, the same call closes the window.
        pages->closePage(tabs->currentPage());
        QTRY_COMPARE(tabTexts(), QString("[< Empty >]"));
        QVERIFY(window->isVisible());

        AppSettings::instance()->lastTab = true;
        pages->closePage(tabs->currentPage());
        QVERIFY(!window->isVisible());
    }

    void closingTheOthersSparesTheBrowser()
    {
        AppSettings::instance()->allInTab = true;
        pages->openFiles({ file("a.png"), file("b.png") });
        window->onAbout();
        // Asking twice still gives only one tab, as the next comparison shows.
        window->onAbout();
        pages->browse(folder.path());
        QTRY_COMPARE(tabTexts(), QString("[Browser] a.png b.png About"));
        // Index 2 is b.png. The tabs on both sides of it go, except for the browser.
        emit tabs->tabBar()->otherTabsCloseRequested(2);
        QCOMPARE(tabTexts(), QString("[Browser] b.png"));
    }

    void browserFollowsTheClosedViewer()
    {
        const QTemporaryDir elsewhere;
        QVERIFY(QFile::copy(file("a.png"), elsewhere.filePath("other.png")));
        // Each case selects `selected` in the browser, opens a.png in a viewer, pages on to c.png
        // and closes it; `selectedLater` is what the browser must then have selected.
        const struct {
            const char *name, *selected, *filter;
            bool isElsewhere; // the browser, meanwhile
            const char *selectedLater;
            bool isOpenBefore = false; // and the browser has come to a list of results since
            bool isSavedElsewhere = false, isSavedBeside = false;
            const char *gathered = nullptr; // in the browser, while the viewer was open
        } cases[] = {
            { "paged on", "a.png", "", false, "c.png" },
            { "in a tab of yesterday", "a.png", "", false, "c.png", true },
            { "one of several", "b.png c.png", "", false, "b.png c.png" },
            { "none of several", "a.png b.png", "", false, "c.png" },
            { "gathered since", "a.png", "", false, "a.png b.png", false, false, false, "a.png b.png" },
            { "others gathered since", "a.png c.png", "", false, "a.png b.png", false, false, false, "a.png b.png" },
            { "hidden by a filter", "a.png", "a.png", false, "" },
            { "saved in another folder", "a.png", "", false, "c.png", false, true },
            { "saved beside one of the results", "a.png", "", false, "c.png", true, false, true },
            { "in another folder", "a.png", "", true, "other.png" },
        };
        pages->browse(file("a.png"));
        QTRY_COMPARE(selectedInBrowser(), file("a.png"));
        MyThumbView *browser = pages->browser()->thumbView();
        for (const auto &c : cases) {
            // The case before may have left the browser in another folder or with a list of
            // results.
            browser->setPathname(folder.path());
            if (c.isOpenBefore) {
                // The later call with the same file goes back to this tab. Otherwise a viewer
                // would be left at the end, where only the browser is expected.
                pages->open(file("a.png"), true);
                browser->showFileList({ file("a.png"), file("c.png") });
            }
            // Takes the names apart at spaces, so it cannot be used for a file with a space in its
            // name.
            const auto select = [&](const char *names) {
                QStringList selected;
                for (const QString &name : QString(names).split(' '))
                    selected.append(file(name));
                browser->selectionModel()->selectFiles(selected);
            };
            select(c.selected);
            pages->open(file("a.png"), true);
            AbstractViewWindow *viewer = tabs->viewers().last();
            viewer->files()->completeList();
            // Pages as a user would, one file at a time; a step that fails ends the test.
            while (viewer->currentFilename() != file("c.png"))
                QVERIFY(viewer->files()->goTo(ItemSelectionModel::NextFile));
            if (c.isSavedElsewhere)
                viewer->files()->adoptFile(elsewhere.filePath("other.png"));
            if (c.isSavedBeside)
                viewer->files()->adoptFile(file("b.png"));
            if (c.gathered)
                select(c.gathered);
            if (c.isElsewhere)
                browser->setFilename(elsewhere.filePath("other.png"));
            if (*c.filter)
                browser->setFilter(c.filter);
            pages->closePage(viewer);

            QStringList names;
            for (const QModelIndex &index : browser->selectionModel()->selectedRows())
                names.append(ItemModel::itemOf(index)->fileName());
            // The name of the case goes into the message, as the line number is the same for all
            // of them.
            QVERIFY2(names.join(' ') == c.selectedLater, qPrintable(c.name + (": " + names.join(' '))));
            QCOMPARE(tabTexts(), QString("[Browser]"));
            browser->setFilter({});
        }
    }

    void photosOpenedTogetherAreClosedOneAfterTheOther()
    {
        pages->browse(file("a.png"));
        QTRY_COMPARE(selectedInBrowser(), file("a.png"));
        pages->openFiles({ file("a.png"), file("b.png"), file("c.png") });
        // Starts at the first of the three, so that each closing has to lead to the neighbour on
        // the right.
        tabs->setCurrentWidget(tabs->viewers().first());
        for (const char *next : { "b.png", "c.png" }) {
            pages->closePage(tabs->currentPage());
            QCOMPARE(tabs->currentPage()->currentFilename(), file(next));
        }
        pages->closePage(tabs->currentPage());
        QVERIFY(tabs->currentPage() == pages->browser());
        // With the last photo closed the browser is back in front, on the photo that was seen last
        // and not on a.png, where it began.
        QCOMPARE(selectedInBrowser(), file("c.png"));
    }

    void theNextStartPagesThroughTheSameAlbum()
    {
        CatalogRequest request;
        request.kind = CatalogRequest::Album;
        request.albumId = CDB::instance()->addAlbum("Trip");
        addToAlbum({ file("a.png"), file("c.png") }, request.albumId);
        ItemModel album;
        album.setCatalogRequest(request, ":catalog");
        // The viewer gets the album as its list, so it pages through two files and not through the
        // folder they are in.
        pages->openInViewer(file("c.png"), {}, {}, &album, true);
        pages->open(file("b.png"), true);

        QVERIFY(zipFiles(file("s.zip"), { file("a.png") }));
        pages->open(file("s.zip/a.png"), true);

        AppSettings::instance()->settings().setValue("Start/sessionFlag", 1);
        // Three kinds of tab are stored: a photo from an album, one from a folder and one inside
        // an archive.
        TabSession::save(tabs, TabSession::Ending);
        AppSettings::instance()->settings().setValue("Start/sessionFlag", 2);
        openWindow();
        TabSession::restore(pages, tabs, -1, false);
        QTRY_COMPARE(tabTexts(), QString("c.png b.png [a.png]"));
        // The album's two files, not the folder's four, which the second viewer below must find.
        QCOMPARE(tabs->viewers().first()->files()->fileCount(), 2);
        tabs->viewers().at(1)->files()->completeList();
        QCOMPARE(tabs->viewers().at(1)->files()->fileCount(), 4);
        QFile::remove(file("s.zip"));
    }

    void archivesOpenInTheBrowser()
    {
        QVERIFY(zipFiles(file("a.zip"), { file("b.png") }));
        pages->open(file("a.zip"));
        // An archive is shown like a folder in the browser, and no viewer tab is made for it.
        QTRY_COMPARE(pages->browser()->thumbView()->model()->archiveFile(), file("a.zip"));
        QCOMPARE(tabTexts(), QString("[Browser]"));
        QFile::remove(file("a.zip"));
    }

    void ofSeveralSelectedTheShownOneIsMeant()
    {
        const QString shown = file("c.png");
        pages->browse(file("a.png"));
        QTRY_COMPARE(selectedInBrowser(), file("a.png"));
        const PreviewInfo *preview = pages->browser()->previewInfo();
        ItemSelectionModel *selection = pages->browser()->thumbView()->selectionModel();
        // Select adds the file without dropping a.png, so two files are selected and c.png is the
        // current one.
        const auto selectAnother = [&] {
            selection->setCurrentIndex(selection->itemModel()->indexOfFilePath(shown), QItemSelectionModel::Select);
        };
        selectAnother();
        QTRY_COMPARE(preview->view()->fileName(), shown);

        pages->toggleBrowserFullScreen();
        AbstractViewWindow *viewer = pages->browserViewer();
        QCOMPARE(viewer->currentFilename(), shown);
        // Both commands work on the file that is shown, although two are selected. The dialog is
        // rejected once its files are noted, because the command waits for it.
        for (const auto edit : { &AbstractViewWindow::onEditXMP, &AbstractViewWindow::onSetComment }) {
            QStringList edited;
            testing::whenShown<QDialog>(window.get(), [&](QDialog *dialog) {
                edited = dialog->findChild<PhotoStepper *>()->files().filePaths();
                dialog->reject();
            });
            (viewer->*edit)();
            QCOMPARE(edited, QStringList(shown));
        }
        pages->toggleBrowserFullScreen();

        // Sets up the same two files again for the other way in, a double click on the preview. It
        // must open one viewer with the shown file and not one for each selected file.
        selection->selectFilename(file("a.png"));
        selectAnother();
        QTRY_COMPARE(preview->view()->fileName(), shown);
        emit preview->view()->doubleClicked(Qt::LeftButton);
        QTRY_COMPARE(tabs->viewers().size(), 1);
        QTRY_COMPARE(tabs->viewers().first()->currentFilename(), shown);
    }

    void fullScreenPassesToViewersOnly()
    {
        pages->browse(folder.path());
        pages->open(file("a.png"));
        BaseViewWindow *first = tabs->viewers().first();
        emit first->showFullscreenRequested();
        pages->open(file("b.png"));
        // Opening a second photo hands full screen on: the window keeps it, the new viewer has it
        // and the first one has given it up.
        QVERIFY(window->isFullScreen() && tabs->tabBar()->isHidden());
        QVERIFY(!first->isFullScreenMode() && tabs->viewers().last()->isFullScreenMode());
        pages->browse(folder.path());
        // The browser does not take it over, so the window gets its tabs back and no viewer stays
        // in that mode.
        QVERIFY(!window->isFullScreen() && !tabs->tabBar()->isHidden());
        QVERIFY(!tabs->viewers().last()->isFullScreenMode());
    }

    void browserShowsItsFileInFullScreen()
    {
        pages->browse(file("b.png"));
        QTRY_COMPARE(selectedInBrowser(), file("b.png"));
        pages->toggleBrowserFullScreen();
        // The browser's picture fills the screen in a window of its own, and the main window stays
        // as it was.
        QVERIFY(pages->browserViewer()->isFullScreen() && !window->isFullScreen());
        QTRY_VERIFY(!pages->browserViewer()->isEmpty());
        pages->open(file("a.png"));
        // Opening a file elsewhere ends this, or the new tab would be hidden behind it.
        QVERIFY(pages->browserViewer()->isHidden());
        QTRY_COMPARE(tabTexts(), QString("Browser [a.png]"));
    }

    void newTabIsNotHiddenByTheBrowsersFullScreen()
    {
        for (const char *command : { "cmd_importClipboard", "cmd_emptyImage" }) {
            pages->browse(file("b.png"));
            QTRY_COMPARE(selectedInBrowser(), file("b.png"));
            pages->toggleBrowserFullScreen();
            // Triggers the command from the full screen window itself. Both commands make a new
            // tab, which must be in front afterwards.
            emit pages->browserViewer()->commands()->action(command)->triggered();
            QVERIFY2(!pages->isBrowserFullScreen(), command);
            QCOMPARE(tabs->currentPage(), tabs->viewers().last());
        }
    }

    void unsavedImageCanStopTheQuit()
    {
        pages->open(file("a.png"));
        window->findChild<ToolCommands *>()->onImport();
        QTRY_COMPARE(tabTexts(), QString("a.png [* Clipboard 1]"));
        // Puts the saved photo in front, so that the question has to come for a tab in the
        // background.
        tabs->setCurrentIndex(0);
        answerNextBox(QMessageBox::Cancel);
        QVERIFY(!window->close());
        // Cancelling must come before any tab is closed, so both are still there, and the photo is
        // still loaded.
        QCOMPARE(tabTexts(), QString("a.png [* Clipboard 1]"));
        QVERIFY(!tabs->viewers().first()->isEmpty());
    }

    // At the end nobody may be there to answer, and after a question the user may stay.
    void typedTextStaysWhileTabsAreStored()
    {
        pages->open(file("a.png"));
        BaseViewWindow *viewer = tabs->viewers().first();
        viewer->onText();
        // The open text tool alone is no unsaved work; only typing makes it so.
        QVERIFY(!UnsavedWork::exists());
        QTest::keyClicks(viewer->bitmapView(), "text");
        QVERIFY(UnsavedWork::exists());
        bool asked = false;
        // Should a question come up after all, it is noted and answered, so that the test fails
        // instead of hanging.
        testing::whenShown<QMessageBox>(window.get(), [&](QMessageBox *box) {
            asked = true;
            box->reject();
        });
        window->storeStateUnasked();
        // Storing has neither asked nor finished the text, so the tool is still open.
        QVERIFY(!asked && viewer->edits()->tool());
    }

    // The window was on a screen that is gone when it was fitted to a photo.
    void theBrowserComesBackIntoSight()
    {
        const QRect room = window->screen()->availableGeometry();
        for (const QSize &size : { room.size() / 2, room.size() * 2 }) {
            window.reset();
            // Places the window outside the screen. With 1920 pixels from 0 on, the right edge is
            // at 1919, and the doubled point at 3838. One size fits the screen and the other is
            // twice as large, so the centre is what must come back.
            AppSettings::instance()->settings().setValue("Start/previousGeometry", QRect(room.topRight() * 2, size));
            openWindow();
            pages->open(file("a.png"));
            pages->browse(folder.path());
            QVERIFY(room.contains(window->geometry().center()));
        }
    }

    // The program would stay without a window.
    void closingEndsADrag()
    {
        // Fires while exec() below is waiting for the drag to end.
        QTimer::singleShot(0, window.get(), &QWidget::close);
        bool hung = false;
        // A way out if closing does not end the drag: it is cancelled after a while, and the test
        // fails instead of standing still.
        QTimer::singleShot(testing::patienceMs, window.get(), [&] {
            hung = true;
            QDrag::cancel();
        });
        auto *drag = new QDrag(window.get());
        // Without data exec() would return at once, and there would be no drag to end.
        drag->setMimeData(new QMimeData);
        drag->exec();
        QVERIFY(!hung && !window->isVisible());
    }

    void linksWithoutAddressAreNotOffered()
    {
        AppSettings::instance()->settings().setValue("Addresses/wiki", "wiki.test");
        // A second window made after the address was stored, since the one from init() was built
        // without it.
        const Lumora other;
        QVERIFY(other.findChild<QAction *>("cmd_wiki")->isVisible());
        QVERIFY(!other.findChild<QAction *>("cmd_forum")->isVisible());
    }
};

TEST_CLASS(LumoraTest)
#include "lumora_test.moc"
