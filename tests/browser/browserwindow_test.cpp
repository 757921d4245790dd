/*
 * Drives a whole BrowserWindow by commands, keys and clicks, and checks what the list, the panes,
 * the settings and the disk hold afterwards. init() gives each test a fresh folder with sub,
 * note.txt, a.png and b.png, cleared settings and an open window, which cleanup() destroys. Tests
 * find commands by name in the main menu and choose files with select(). Much of the window
 * follows the list with a delay, hence the many QTRY checks. Dialogs block the call that opens
 * them, so the code that answers one is set up before that call.
 */
#include "browser/browserwindow.h"
#include "browser/dbcheckprocess.h"
#include "browser/emptyhint.h"
#include "browser/mylittletoolbar.h"
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "disk/archive/zipfiles.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemselectionmodel.h"
#include "items/operations/catalogmarks.h"
#include "tests/image/testimages.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/dialogs.h"
#include "tools/convert/window/convertdialog.h"
#include "tools/convert/window/convertstatus.h"
#include "views/categories/categoryview.h"
#include "views/filelist/filelistwidget.h"
#include "views/filelist/itemviewparts.h"
#include "views/filelist/mythumbview.h"
#include "views/filelist/ratingwidget.h"
#include "views/files/myfiledialog.h"
#include "views/folders/myfolderview.h"
#include "views/folders/recentfolder.h"
#include "views/folders/toolbarsearch.h"
#include "views/info/previewinfo.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"

#include <QClipboard>
#include <QDockWidget>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QScreen>

class BrowserWindowTest : public ModelTestBase {
    Q_OBJECT

    void open()
    {
        // The saved state is restored before the tab's folder and before the window is shown.
        // Nothing is cleared here, so a test that calls this again gets what the window before it
        // has stored.
        window = std::make_unique<BrowserWindow>(nullptr, nullptr);
        window->resize(1200, 800);
        window->restoreSavedState();
        window->restoreTabState(store(), folder, -1);
        window->show();
        QVERIFY(QTest::qWaitForWindowExposed(window.get(), testing::patienceMs));
        // Only the active window has a focus widget, which the tests with keys depend on.
        QApplication::setActiveWindow(window.get());
        QTRY_COMPARE(window->currentFilename(), folder);
    }

    static QSettings &store() { return AppSettings::instance()->settings(); }
    QAction *command(const char *name) const { return window->mainMenu()->action(name); }
    MyThumbView *files() const { return window->thumbView(); }
    MyLittleToolBar *bar() const { return window->findChild<MyLittleToolBar *>(); }
    QDockWidget *dock(const char *name) const { return window->findChild<QDockWidget *>(name); }

    // Takes names separated by spaces and relative to the folder, so a file name with a space
    // can't be given, while "pack.zip/b.png" reaches into an archive. The old selection is dropped
    // first; a name without a file, such as "nothing", therefore leaves nothing selected.
    void select(const QString &names) const
    {
        QStringList paths;
        for (const QString &name : names.split(' '))
            paths.append(folder + name);
        files()->selectNone();
        files()->selectionModel()->selectFiles(paths);
    }

    // Gives the object names of the docks that aren't closed, sorted, because the order of the
    // children may change. isHidden() asks about the dock itself, while isVisible() would also
    // depend on the window being on screen.
    QString openDocks() const
    {
        QStringList names;
        for (const QDockWidget *each : window->findChildren<QDockWidget *>()) {
            if (!each->isHidden())
                names.append(each->objectName());
        }
        names.sort();
        return names.join(' ');
    }

    // Some tests replace the window by assignment. The new one is then constructed before the old
    // one is destroyed, so what it shall find in the settings must be saved before.
    std::unique_ptr<BrowserWindow> window;

private slots:
    // Deletes go straight to the disk without a question, unless a test turns confirmDel or
    // useRecycleBin on. open() comes last, since the window has to find the settings and the files
    // in place.
    void init()
    {
        reset();
        store().clear();
        AppSettings::instance()->confirmDel = false;
        AppSettings::instance()->useRecycleBin = false;
        make("sub/ note.txt");
        makePicture("a.png", 30, 20);
        makePicture("b.png", 20, 30);
        open();
    }

    void cleanup() { window.reset(); }

    // On a screen 1920 wide the dock is asked to take 1280, more than the whole 900 of the second
    // window before it is maximized. The stored width can thus be reached only after the window
    // has got its final size, and must not be lost on the way.
    void docksKeepTheirWidthsInAWindowThatStartsMaximized()
    {
        const int screenWidth = window->screen()->availableSize().width();
        window->showMaximized();
        QTRY_COMPARE(window->width(), screenWidth);
        window->resizeDocks({ dock("prevD") }, { screenWidth * 2 / 3 }, Qt::Horizontal);
        QTRY_VERIFY(dock("prevD")->width() > screenWidth / 2);
        const int width = dock("prevD")->width();
        window->saveGeometryState(store());

        window = std::make_unique<BrowserWindow>(nullptr, nullptr);
        window->restoreSavedState();
        window->resize(900, 700);
        window->showMaximized();
        QCoreApplication::sendPostedEvents(); // it starts before the window manager has answered
        QTRY_COMPARE(window->width(), screenWidth);
        QTRY_COMPARE(dock("prevD")->width(), width);
    }

    // A button of the user's own: the script's steps for the selected files, whose folder shows the results.
    void scriptsOnTheToolBar()
    {
        QVERIFY(testing::writeFile(folder + "grey.lbs",
            "<Lumora_script version='1.0' name=''><Desaturate/><Output folder='' filename='{Filename}_grey'/></Lumora_script>"));
        select("a.png b.png");
        QAction button;
        // The action carries the path of its script as data and is connected in the way a button
        // of the tool bar would be.
        button.setData(QStringList{ folder + "grey.lbs", QString() });
        connect(&button, &QAction::triggered, window.get(), &BrowserWindow::onUserAction);
        testing::whenShown<ConvertDialog>(&button, [](ConvertDialog *dialog) {
            const auto *status = dialog->findChild<ConvertStatus *>();
            // Connected before the click, so that the end of a quick conversion isn't missed.
            // Closing the dialog is what lets trigger() below return.
            QObject::connect(status, &ConvertStatus::finished, dialog, &QDialog::reject);
            dialog->findChild<QPushButton *>("pbConvert")->click();
        });
        button.trigger();
        // With an empty output folder the results land beside their sources, and the pattern turns
        // a.png into a_grey.png.
        QTRY_VERIFY(files()->model()->findRow("a_grey.png") >= 0 && files()->model()->findRow("b_grey.png") >= 0);
    }

    void everyCommandHasItsSlot()
    {
        // SLOT() puts a code digit before the signature, so the lookup starts one character later.
        // Slots are connected by these strings, where a misspelt one would show only at run time.
        // An entry without a member passes.
        const auto exists = [](const char *member) {
            return !member || BrowserWindow::staticMetaObject.indexOfMethod(member + 1) >= 0;
        };
        // The table ends with a row that has no name, a submenu with an item that has neither name
        // nor text.
        for (const CommandInfo *row = browserCommands.commands; row->name; ++row) {
            QVERIFY2(exists(row->member), row->name);
            for (const MenuItemInfo *item = row->submenu; item && (item->name || item->text); ++item)
                QVERIFY2(exists(item->member), item->text);
        }
    }

    void commandsCanBeRunAndCancelled_data()
    {
        QTest::addColumn<QString>("selected");
        // The name of a row is also its selection: nothing, one picture, a mix with a folder, and
        // a JPEG.
        for (const char *names : { "nothing", "a.png", "a.png c.jpg sub", "c.jpg" })
            QTest::newRow(names) << names;
    }

    void commandsCanBeRunAndCancelled()
    {
        QFETCH(QString, selected);
        // These are left out of the run, as the test could not close what they start.
        const QByteArrayList startOtherPrograms = { "cmd_openExplorer", "cmd_properties", "cmd_email" };
        // With the question turned on, a delete command opens a dialog, which is closed like the
        // others and so cancels the deletion. The pictures can be loaded at the end only if that
        // worked.
        AppSettings::instance()->confirmDel = true;
        makePicture("c.jpg", 32, 16);
        window->onRefresh();
        QObject user;
        testing::whileShown<QWidget>(
            &user, [](QWidget *dialog) { dialog->close(); }, 20);

        for (const CommandInfo *row = browserCommands.commands; row->name; ++row) {
            // A command may have changed the folder, the focus or the selection, so all three are
            // set again before the next one. The events are processed so that the actions' states
            // can follow the selection before they are read.
            window->setFilename(folder);
            files()->currentView()->setFocus();
            select(selected);
            QCoreApplication::processEvents();
            QAction *action = command(row->name);
            if (action->isVisible() && action->isEnabled() && !startOtherPrograms.contains(row->name))
                action->trigger();
        }
        for (const char *name : { "a.png", "b.png", "c.jpg" })
            QVERIFY2(!QImage(folder + name).isNull(), name);
    }

    void commandsFollowTheSelection()
    {
        // The names in both lists are separated by single spaces. For "a.png b.png", for instance,
        // opening and archiving must be possible but not the full screen, which wants a single
        // file.
        const struct {
            const char *selected, *enabled, *disabled;
        } cases[] = {
            { "nothing", "cmd_newFolder", "cmd_open cmd_cutFile cmd_deleteFile cmd_properties cmd_ratingM" },
            { "a.png", "cmd_open cmd_fullscreen cmd_email cmd_renameFile", "cmd_losslessM cmd_googleMap" },
            { "a.png b.png", "cmd_open cmd_copyName cmd_archive", "cmd_fullscreen" },
            { "sub", "cmd_cutFile cmd_deleteFile cmd_properties cmd_listing", "cmd_openAll cmd_email cmd_tag" },
        };
        for (const auto &c : cases) {
            select(c.selected);
            // The message names the command and the selection, since the line is the same for all
            // of them.
            for (const QByteArray &name : QByteArray(c.enabled).split(' '))
                QTRY_VERIFY2(command(name)->isEnabled(), name + " with " + c.selected);
            for (const QByteArray &name : QByteArray(c.disabled).split(' '))
                QTRY_VERIFY2(!command(name)->isEnabled(), name + " with " + c.selected);
        }
    }

    void settingsLeaveTheSelection()
    {
        select("a.png b.png");
        const QString current = files()->currentFilename();
        // The settings are passed on unchanged. Applying them may rebuild the view, but both
        // selected rows and the current file have to survive.
        window->settingsChanged(*MyThumbSettings::instance());
        QCOMPARE(files()->selectionModel()->selectedRows().size(), 2);
        QCOMPARE(files()->currentFilename(), current);
    }

    void copiedImageIsUpright()
    {
        // Stored as 64x32 with an orientation that asks for a quarter turn, so the copy has to be
        // 32x64.
        QVERIFY(testing::writeJpeg(folder + "turned.jpg", testing::quadrants(64, 32), 6));
        // Lets the list take up the new file now, as select() can only choose rows that exist.
        files()->model()->checkContentOfCurrent();
        select("turned.jpg");
        window->onCopyImage();
        QCOMPARE(QApplication::clipboard()->image().size(), QSize(32, 64));
    }

    void newFoldersNeedAFolder()
    {
        ItemModel *list = files()->model();
        // Hides the member of the same name and is read before the list is replaced, so that the
        // way back is still known afterwards.
        const QString folder = list->pathname();
        list->setFileList({ folder + "a.png" }, "Found");
        QTRY_VERIFY(!command("cmd_newFolder")->isEnabled());
        list->openFolder(folder);
        QTRY_VERIFY(command("cmd_newFolder")->isEnabled());
    }

    void renamingSeveralFilesOpensTheBatchDialog()
    {
        select("a.png b.png");
        files()->currentView()->setFocus();
        QString opened;
        QObject scope;
        testing::whenShown<QDialog>(&scope, [&](QDialog *dialog) {
            // The class name is noted while the dialog is alive. onRename() returns after the
            // rejection, so the name can be compared directly.
            opened = dialog->metaObject()->className();
            dialog->reject();
        });
        window->onRename();
        QCOMPARE(opened, "DlgRename");
    }

    void pathBarTreeAndHistoryFollowTheList()
    {
        QComboBox *combo = bar()->pathCombo;
        // Typed without the slash at the end, which the list and the path bar then show. The
        // folder left behind moves to the second place of the drop-down list.
        combo->setEditText(folder + "sub");
        QTest::keyClick(combo, Qt::Key_Return);
        QCOMPARE(files()->pathname(), folder + "sub/");
        QCOMPARE(combo->currentText(), folder + "sub/");
        QCOMPARE(combo->itemText(1), folder);
        QTRY_COMPARE(window->findChild<MyFolderView *>()->currentPathname(), folder + "sub/");

        command("cmd_historyPrev")->trigger();
        QCOMPARE(combo->currentText(), folder);
        QVERIFY(command("cmd_historyNext")->isEnabled());

        // What was visited may be gone by the time that it is chosen in the list.
        QVERIFY(QDir(folder).rmdir("sub"));
        // Sets the state that choosing the entry leaves behind: the text is already that of the
        // vanished folder when the signal comes. The bar has to warn once and return to the folder
        // still shown. The step forward in the history leads to the same missing folder, which
        // makes the second warning.
        combo->setEditText(folder + "sub/");
        int warnings = 0;
        QObject scope;
        testing::whileShown<QMessageBox>(&scope, [&](QMessageBox *box) {
            ++warnings;
            box->accept();
        });
        emit combo->textActivated(folder + "sub/");
        QCOMPARE(warnings, 1);
        QCOMPARE(combo->currentText(), folder);
        command("cmd_historyNext")->trigger();
        QTRY_COMPARE(warnings, 2);
        QCOMPARE(combo->currentText(), folder);

        // A list of files belongs to no folder, so the bar shows a placeholder and there is
        // nothing to add to the favorites.
        window->showFileList({ folder + "a.png" });
        QCOMPARE(combo->currentText(), "<files>");
        QVERIFY(!bar()->addFavoriteAction->isEnabled());
    }

    void markedFolderOfTheTreeLeadsBackFromAList()
    {
        // The tree keeps its folder marked while the list shows loose files. A click on a row that
        // is already current doesn't change the current index, so the tree has to react to the
        // click itself.
        auto *tree = window->findChild<MyFolderView *>();
        QTRY_COMPARE(tree->currentPathname(), folder);
        window->showFileList({ folder + "a.png" });
        QCoreApplication::processEvents();
        // A row is as wide as the longest name beside it, which may reach out of the pane.
        const QRect row = tree->visualRect(tree->currentIndex()).intersected(tree->viewport()->rect());
        QTest::mouseClick(tree->viewport(), Qt::LeftButton, {}, row.center());
        QCOMPARE(files()->pathname(), folder);
    }

    // Each time from the list and back to it.
    void tabKeyGoesRoundThroughAll()
    {
        // In the order of the Tab key, with the list at the end, because each round starts from it
        // and stops when it is reached again.
        QWidgetList stops = { window->findChild<MyFolderView *>(), bar()->pathCombo, bar()->quickSearch,
            bar()->ratingWidget, bar()->thumbSlider, files()->currentView() };
        for (const QWidget *stop : qAsConst(stops))
            QVERIFY(!stop->accessibleName().isEmpty());
        files()->currentView()->setFocus();
        for (const Qt::Key key : { Qt::Key_Tab, Qt::Key_Backtab }) {
            QWidgetList reached;
            // Other widgets may take the focus in between and are passed over. The limit of 50
            // keys ends the loop if the focus never gets back to the list.
            for (int i = 0; i < 50 && !reached.contains(files()->currentView()); ++i) {
                QTest::keyClick(QApplication::focusWidget(), key);
                if (stops.contains(QApplication::focusWidget()))
                    reached.append(QApplication::focusWidget());
            }
            QCOMPARE(reached, stops);
            // Backwards the list is still the last stop, so only the part before it is reversed:
            // slider, rating, search, path, tree, list.
            std::reverse(stops.begin(), stops.end() - 1);
        }
    }

    void typedArchiveOpensInTheList()
    {
        QVERIFY(zipFiles(folder + "pack.zip", { folder + "a.png" }));
        // The return key must open the archive in the list. A signal caught here would mean that
        // it went to a tab of its own.
        const QSignalSpy viewerTabs(window.get(), qOverload<const QString &, bool>(&BrowserWindow::openNewTab));
        bar()->pathCombo->setEditText(folder + "pack.zip");
        QTest::keyClick(bar()->pathCombo, Qt::Key_Return);
        QCOMPARE(files()->model()->archiveFile(), folder + "pack.zip");
        QVERIFY(viewerTabs.isEmpty());

        const ItemData *entry = files()->model()->itemAt(files()->model()->rowCount() - 1);
        QCOMPARE(entry->fileName(), "a.png");
        // Zip files keep times in steps of two seconds, so an exact match can't be expected.
        for (const QDateTime &date : { entry->created(), entry->lastModified() })
            QVERIFY(qAbs(date.secsTo(QFileInfo(folder + "a.png").lastModified())) <= 2);
    }

    void thePathBarTellsWhichArchiveIsShown()
    {
        QVERIFY(zipFiles(folder + "pack.zip", { folder + "a.png" }));
        // Set through the list and not typed, so the bar has to learn of the archive from it, and
        // of the way back too.
        files()->setPathname(folder + "pack.zip");
        QCOMPARE(bar()->pathCombo->currentText(), folder + "pack.zip");
        files()->setPathname(folder);
        QCOMPARE(bar()->pathCombo->currentText(), folder);
    }

    // Extracting one may take long, and the second click of a double click comes soon.
    void previewOfAnArchivedPictureIsNotWaitedFor()
    {
        QVERIFY(zipFiles(folder + "pack.zip", { folder + "a.png", folder + "b.png" }, {}, nullptr));
        files()->setPathname(folder + "pack.zip");
        const int row = files()->model()->findRow("b.png");
        QVERIFY(row >= 0);
        const MyView *view = window->previewInfo()->view();
        // Still loading directly after the call shows that it has returned without waiting for the
        // extraction. The size of 20x30 then proves that b.png has come and not a.png, which is
        // 30x20.
        window->previewInfo()->itemSelected(row, false);
        QVERIFY(view->isLoading());
        QTRY_VERIFY(!view->isLoading());
        QCOMPARE(view->fileName(), folder + "pack.zip/b.png");
        QCOMPARE(view->bitmapView()->bitmap().size(), QSize(20, 30));
        select("pack.zip/b.png");
        // A picture inside an archive can have its name copied, but no listing can be made of it.
        QTRY_VERIFY(command("cmd_copyName")->isEnabled() && !command("cmd_listing")->isEnabled());
    }

    void emptyPanesSaySo()
    {
        // Looks at the direct children only, so a hint that belongs to a pane further inside
        // doesn't count.
        const auto infoHinted = [this] {
            const auto children = window->previewInfo()->children();
            return std::any_of(children.begin(), children.end(), [](QObject *child) {
                return dynamic_cast<EmptyHint *>(child) && static_cast<QWidget *>(child)->isVisible();
            });
        };
        QTRY_VERIFY(infoHinted());
        files()->selectionModel()->setCurrentRow(files()->model()->findRow("a.png"));
        QTRY_VERIFY(window->previewInfo()->showsPanel() && !infoHinted());
        // With two pictures selected there is no single one to describe, so the hint has to return
        // and the panel to go.
        command("cmd_selectAllImages")->trigger();
        QTRY_VERIFY(!window->previewInfo()->showsPanel() && infoHinted());
    }

    void exifThumbnailTurnsAsItsCommandSays()
    {
        QVERIFY(testing::writeJpeg(folder + "c.jpg", testing::quadrants(160, 128), testing::quadrants(160, 128)));
        files()->refresh();
        const auto run = [this](const char *name) {
            // Selected anew for each command, then waited for, because the command becomes enabled
            // only after the selection has been looked at.
            select("c.jpg");
            QTRY_VERIFY(command(name)->isEnabled());
            command(name)->trigger();
        };
        const auto topLeft = [this] {
            const QByteArray bytes = testing::readFile(folder + "c.jpg");
            // A JPEG starts with these three bytes. Searching from offset 2 skips the start of the
            // file itself and finds the embedded thumbnail. Pixel (8, 8) lies well inside a
            // quarter, where the compression at the edges can't change its colour much.
            return QImage::fromData(bytes.mid(bytes.indexOf("\xFF\xD8\xFF", 2))).pixel(8, 8);
        };
        run("cmd_exifThumb90L");
        // A turn to the left brings the top right quarter, which is green, to the top left. The
        // turn to the right restores the red one.
        QVERIFY(testing::isNear(topLeft(), qRgb(0, 255, 0)));
        run("cmd_exifThumb90R");
        QVERIFY(testing::isNear(topLeft(), qRgb(255, 0, 0)));
    }

    void typingAfterTheQuickFilterCommandReplacesTheOldText()
    {
        // In the second round "b.p" is still in the field. If the command didn't select it, typing
        // would give "b.pa.p" or the like. Triggered from within the field, the command hands the
        // focus back to the list.
        for (const char *text : { "b.p", "a.p" }) {
            command("cmd_quickFilter")->trigger();
            QTest::keyClicks(bar()->quickSearch, text);
            QCOMPARE(bar()->quickSearch->text(), text);
            command("cmd_quickFilter")->trigger();
            QCOMPARE(QApplication::focusWidget(), files()->currentView());
        }
    }

    void quickSearchEndsWithAStepBackOrAnotherFolder()
    {
        QTest::keyClicks(bar()->quickSearch, "b.p");
        QTRY_COMPARE(rows(*files()->model()), "b.png");
        // While a search is active, the step back ends the search and stays in the folder, so all
        // four rows return.
        command("cmd_historyPrev")->trigger();
        QCOMPARE(bar()->quickSearch->text(), "");
        QCOMPARE(rows(*files()->model()), "sub a.png b.png note.txt");

        QTest::keyClicks(bar()->quickSearch, "b.p");
        window->setFilename(folder + "sub");
        QCOMPARE(bar()->quickSearch->text(), "");

        QVERIFY(zipFiles(folder + "pack.zip", { folder + "a.png" }));
        QTest::keyClicks(bar()->quickSearch, "b.p");
        // An archive must drop both filters. A rating left over would hide its entry, which has
        // none.
        bar()->ratingWidget->setRating(3);
        files()->setPathname(folder + "pack.zip");
        QCOMPARE(bar()->quickSearch->text(), "");
        QCOMPARE(bar()->ratingWidget->rating(), 0);
        QCOMPARE(rows(*files()->model()), "a.png");
    }

    void severalFilesOpenAsAListOfTheirOwn()
    {
        QString opened;
        // The rows are read inside the slot, as the model arrives as a pointer that needn't
        // outlive the call.
        connect(window.get(), qOverload<const QString &, const ItemModel *, bool>(&BrowserWindow::openNewTab), this,
            [&](const QString &, const ItemModel *model) { opened = rows(*model); });
        select("a.png b.png");
        window->onOpen();
        QCOMPARE(opened, "a.png b.png");
    }

    void slideshowsLeaveOutTheBackups()
    {
        // Set back at the end of the test, also when a check fails and returns early; other tests
        // share these settings.
        const QScopedValueRollback<bool> hidden(MyThumbSettings::instance()->view.showHiddenFiles, true);
        QVERIFY(QFile::copy(folder + "a.png", folder + "a.png_original"));
        // No refresh is called, so the list has to notice the copy by itself.
        QTRY_VERIFY(files()->model()->indexOfFilePath(folder + "a.png_original").isValid());
        ItemData *backup = files()->model()->itemAt(files()->model()->indexOfFilePath(folder + "a.png_original").row());
        backup->loadInfo(); // as for its thumbnail
        QVERIFY(backup->ensureInfo());
        select("a.png a.png_original b.png");
        window->onSlideshow();
        const auto *list = window->findChild<FileListWidget *>();
        QVERIFY(list);
        // The backup is left out although it was selected and is a valid picture with its
        // information loaded.
        QCOMPARE(list->fileNames(), QStringList({ folder + "a.png", folder + "b.png" }));
    }

    void cutAndPasteMovesOnce()
    {
        select("a.png");
        window->onCutFile();
        window->setFilename(folder + "sub");
        // The file leaves the folder and appears in sub. Its old path no longer exists then, so
        // the command to paste has to be disabled.
        window->onPasteFile();
        QCOMPARE(onDisk(), "b.png note.txt sub");
        QCOMPARE(rows(*files()->model()), "a.png");
        QTRY_VERIFY(!command("cmd_pasteFile")->isEnabled());
    }

    void deleteKeyActsWhereTheFocusIs()
    {
        select("a.png");
        // The key is pressed twice with the same file selected. On the slider it must not reach
        // the list, so a.png is still there; in the list it deletes the file, without a question
        // as init() has turned that off.
        bar()->thumbSlider->setFocus();
        QTest::keyClick(bar()->thumbSlider, Qt::Key_Delete);
        QCOMPARE(onDisk(), "a.png b.png note.txt sub");
        files()->currentView()->setFocus();
        QTest::keyClick(files()->currentView(), Qt::Key_Delete);
        QCOMPARE(onDisk(), "b.png note.txt sub");
    }

    void theQuestionSaysWhatIsDeletedAndHow()
    {
        AppSettings::instance()->confirmDel = true;
        AppSettings::instance()->useRecycleBin = true;
        makePicture("c.png", 20, 30);
        files()->model()->checkContentOfCurrent();
        // Presses Delete and returns the text of the question with its default button, then says
        // no. The result is empty if no box comes up. Window and focus are set each time, because
        // the box before took the activation.
        const auto question = [this](Qt::KeyboardModifier modifier) {
            QString text;
            testing::whenShown<QMessageBox>(window.get(), [&](QMessageBox *box) {
                text = box->text() + " > " + box->defaultButton()->text().remove('&');
                box->reject();
            });
            QApplication::setActiveWindow(window.get());
            files()->currentView()->setFocus();
            QTest::keyClick(files()->currentView(), Qt::Key_Delete, modifier);
            return text;
        };
        select("a.png");
        QCOMPARE(question(Qt::NoModifier), "Move \"a.png\" to the trash? > Yes");
        // What can't be undone has No as its default, so a hasty Return keeps the files. Shift
        // passes by the trash, and its question comes even with confirmDel off.
        QCOMPARE(question(Qt::ShiftModifier), "Delete \"a.png\" for good? > No");
        select("a.png b.png");
        QCOMPARE(question(Qt::ShiftModifier), "Delete these 2 items for good?\n\na.png\nb.png > No");
        AppSettings::instance()->confirmDel = false;
        QCOMPARE(question(Qt::ShiftModifier), "Delete these 2 items for good?\n\na.png\nb.png > No");
        AppSettings::instance()->confirmDel = true;
        // Tags both selected files. With the selection gone, the key then acts on the tagged ones
        // and the question says so.
        files()->tagCurrent();
        files()->selectNone();
        QCOMPARE(question(Qt::NoModifier), "Move the 2 tagged items to the trash?\n\na.png\nb.png > Yes");
        files()->clearAllTags();
        QCOMPARE(onDisk(), "a.png b.png c.png note.txt sub");
    }

    void anAlbumTakesAndGivesFiles()
    {
        CDB *catalog = CDB::instance();
        CatalogRequest album;
        album.kind = CatalogRequest::Album;
        album.albumId = catalog->addAlbum("Trip");
        addToAlbum({ folder + "a.png", folder + "b.png" }, album.albumId);
        files()->showCatalogRequest(album);
        QCOMPARE(rows(*files()->model()), "a.png b.png");

        makePicture("sub/c.png", 10, 10);
        // Dropping on an album adds the photo to it but leaves the file in sub, from where it is
        // moved below.
        dropFiles(files(), files()->model(), ItemSelection::fromPaths({ folder + "sub/c.png" }), QString(), true);
        QCOMPARE(rows(*files()->model()), "a.png b.png c.png");
        QCOMPARE(catalog->getAlbumImages(album.albumId).size(), 3);
        QVERIFY(!keepsOwnOrder(files()->model()));

        // Moved by somebody else, a photo stays in its albums.
        MyFileDialog().moveFiles(ItemSelection::fromPaths({ folder + "sub/c.png" }), folder);
        QVERIFY(files()->model()->indexOfFilePath(folder + "c.png").isValid());

        // Whatever is marked in the filter, the list shows the album.
        select("b.png");
        QApplication::setActiveWindow(window.get());
        files()->currentView()->setFocus();
        QTRY_VERIFY(files()->currentView()->hasFocus());
        // In an album the key only takes the photo out of it: b.png leaves the list and stays on
        // the disk. The command called further down does mean the disk, and its question says so.
        QTest::keyClick(files()->currentView(), Qt::Key_Delete);
        QCOMPARE(rows(*files()->model()), "a.png c.png");
        QCOMPARE(onDisk(), "a.png b.png c.png note.txt sub");

        AppSettings::instance()->confirmDel = true;
        QString question;
        testing::whenShown<QMessageBox>(window.get(), [&](QMessageBox *box) {
            question = box->text();
            box->reject();
        });
        select("a.png");
        window->onDeleteFile();
        QCOMPARE(question, "Delete \"a.png\" from the disk for good?");

        files()->showTagFiles();
        // Tagged files are a mere list, unlike an album, so nothing can be dropped there.
        QVERIFY(!takesDroppedFiles(files()->model()));
    }

    void manyTabsNeedAnAnswer()
    {
        // Makes 13 pictures together with a.png and b.png. Two open without a question; for all of
        // them the user is asked, and after a refusal the count stays at 2.
        for (int i = 0; i < 11; ++i)
            makePicture(QString("%1.png").arg(i), 4, 4);
        files()->model()->checkContentOfCurrent();
        int opened = 0;
        connect(window.get(),
            qOverload<const QString &, const Bitmap &, const ZovFileInfo &, const ItemModel *, bool>(
                &BrowserWindow::openNewTab),
            this, [&] { ++opened; });
        select("a.png b.png");
        window->onOpenAll();
        QCOMPARE(opened, 2);
        files()->selectAllFiles();
        testing::whenShown<QMessageBox>(window.get(), [](QMessageBox *box) { box->reject(); });
        window->onOpenAll();
        QCOMPARE(opened, 2);
    }

    void docksAreFilledWhenTheyComeOnScreen()
    {
        QTRY_COMPARE(window->findChild<MyFolderView *>()->currentPathname(), folder);
        // The view is created only when its dock comes to the front, so a start doesn't pay for a
        // pane that nobody looks at.
        QVERIFY(!window->findChild<CategoryView *>());
        dock("categoryD")->raise();
        QTRY_VERIFY(window->findChild<CategoryView *>());
    }

    void hiddenDocksComeBackAsTheyWere()
    {
        window->onTree(1);
        // The reference for both switches: the first one hides the folder dock among others, the
        // second one all of them. Each has to bring back exactly this set, not every dock there
        // is.
        const QString before = openDocks();
        QVERIFY(!before.contains("favoriteD"));
        window->onTreeShow();
        QVERIFY(!openDocks().contains("folderD"));
        window->onTreeShow();
        QCOMPARE(openDocks(), before);
        window->onThumbShow();
        QCOMPARE(openDocks(), "");
        window->onThumbShow();
        QCOMPARE(openDocks(), before);

        // Closing has to store the docks, since open() builds a new window from the settings
        // alone.
        window->close();
        open();
        QCOMPARE(openDocks(), before);
    }

    void tornOffPanelsGoWithTheBrowser()
    {
        // Looked up at each call, because the window is replaced halfway and pointers to the old
        // panels would dangle.
        const auto panels = [this] {
            return QList<QDockWidget *>{ dock("prevD"), window->previewInfo()->previewPanel() };
        };
        for (QDockWidget *panel : panels())
            panel->setFloating(true);
        window->changeVisibility(false);
        for (const QDockWidget *panel : panels())
            QVERIFY(panel->isHidden());
        // Hidden along with the browser, the pane still counts as wanted. Otherwise the state
        // saved next would lose it.
        QVERIFY(command("cmd_showPreview")->isChecked());
        window->saveGeometryState(store());

        // The next start has a photo in front.
        window = std::make_unique<BrowserWindow>(nullptr, nullptr);
        // Hidden before the state is restored, which must not bring the floating panels up on
        // their own. They appear, still floating, once the browser does.
        window->changeVisibility(false);
        window->restoreSavedState();
        QCoreApplication::processEvents();
        for (const QDockWidget *panel : panels())
            QVERIFY(panel->isHidden());
        window->changeVisibility(true);
        for (const QDockWidget *panel : panels())
            QVERIFY(panel->isFloating() && panel->isVisible());
    }

    void everyLayoutKeepsListAndInfoPane()
    {
        // Layouts 8 and 9 make the list a strip: the info pane leaves its dock and the height is
        // limited below the 800 of the window. The order goes into the strip and out of it again,
        // at the end straight from 8 to -1, so each change has to undo what the one before set up.
        for (int layout : { 8, 9, 0, 1, 2, 3, 4, 5, 6, 7, 12, 8, -1 }) {
            const bool strip = layout == 8 || layout == 9;
            window->onLayout(layout);
            QCOMPARE(view().layout, layout);
            QVERIFY(files()->isVisible() && window->previewInfo()->isVisible());
            QCOMPARE(dock("prevD")->isAncestorOf(window->previewInfo()), !strip);
            QCOMPARE(files()->parentWidget()->maximumHeight() < 800, strip);
        }
        // Without a widget of its own a dock has its normal title bar, by which it can be dragged.
        // Layout 3 in the next test replaces it.
        QVERIFY(!dock("folderD")->titleBarWidget());
    }

    void aStoredLayoutComesBackAsItWas()
    {
        QTemporaryDir userData;
        // Each pair is the layout to store and another one to use before restoring. 8 and -1 cross
        // the border of the strip, and 3 has title bars that 9 and its own return must not mix up.
        for (const auto &[stored, meanwhile] : { std::pair(8, -1), std::pair(-1, 2), std::pair(3, 9) }) {
            QSettings file(userData.filePath(QString::number(stored)), QSettings::IniFormat);
            window->onLayout(stored);
            window->saveGeometryState(file);
            window->onLayout(meanwhile);
            window->restoreState(file, true);
            QCOMPARE(view().layout, stored);
            QCOMPARE(dock("prevD")->isAncestorOf(window->previewInfo()), stored != 8);
            QCOMPARE(dock("folderD")->titleBarWidget() != nullptr, stored == 3);
        }
    }

    void remembersWhereItWas()
    {
        const auto saved = [this](bool purge) {
            // Gives folder and file as they were saved, with a bar between. One selected file is
            // remembered by name, several are not. A list of loose files keeps the last real
            // folder, and purging empties both.
            window->saveState(store(), purge);
            return store().value("Start/PathBrowser").toString() + '|' + store().value("Start/LastFilename").toString();
        };
        select("a.png");
        QCOMPARE(saved(false), folder + '|' + folder + "a.png");
        select("a.png b.png");
        QCOMPARE(saved(false), folder + '|');
        window->showFileList({ folder + "a.png" });
        QCOMPARE(saved(false), folder + '|');
        QCOMPARE(saved(true), "|");
    }

    void catalogCheckIsDueAfterTwoDays()
    {
        catalogSettings().dbCheck = true;
        const QDate yesterday = QDate::currentDate().addDays(-1);
        store().setValue("Start/lastDBCheck", yesterday);
        // One day is too soon: no check is made, and the date stays as it was, or daily starts
        // would put the check off forever.
        QVERIFY(!startCatalogCheck(nullptr));
        QCOMPARE(store().value("Start/lastDBCheck").toDate(), yesterday);

        store().setValue("Start/lastDBCheck", yesterday.addDays(-1));
        const std::unique_ptr<DBCheckProcess> check(startCatalogCheck(nullptr));
        // Turned off before the check for null, which would leave the test early and keep the
        // setting on for others.
        catalogSettings().dbCheck = false;
        QVERIFY(check);
        // Has to exist before the start. A spy records at the moment of the signal, so no events
        // need to be processed between wait() and the comparison.
        QSignalSpy checked(check.get(), &DBCheckProcess::checked);
        check->start();
        check->wait();
        QCOMPARE(checked.value(0).value(0), true);
    }
};

TEST_CLASS(BrowserWindowTest)
#include "browserwindow_test.moc"
