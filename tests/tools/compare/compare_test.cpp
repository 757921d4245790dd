// Comparing pictures as a user does: with mouse and keys, and with files that must be the right ones.
#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"
#include "tools/compare/compareframe.h"
#include "tools/compare/compareviewab.h"
#include "tools/compare/comparewidget.h"
#include "tools/compare/comparewindow.h"
#include "views/filelist/thumbstrip.h"

#include <QMenu>
#include <QMessageBox>
#include <QRadioButton>
#include <QShortcut>
#include <QStandardPaths>
#include <QTabWidget>
#include <QToolBar>

using namespace testing;

// Each test gets five equal JPEGs in a fresh temporary folder from init(). It shows some of them
// in a CompareWindow, mostly through open(), drives that window with the helpers below and then
// asks its widgets, the files or a newly read list what happened. Frames are found by the bare
// name of the file they show, so one test can't tell two files of the same name in different
// folders apart.
class CompareTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> folder;
    // Members are destroyed in reverse order, so the window goes before the list it was given, and
    // both go before the folder.
    std::unique_ptr<ItemModel> list;
    std::unique_ptr<CompareWindow> window;
    std::unique_ptr<QSignalSpy> closing;

    QString at(const QString &name) const { return folder->filePath(name); }

    // The selection ends with this method while the list lives on in its member, so the tests
    // count on setModel() having taken over the chosen pictures by the time it returns.
    void open(const QStringList &names)
    {
        // Assigning a new list deletes the old one, so the window that still uses it has to go
        // first. This matters where a test calls open() several times.
        window.reset();
        list = std::make_unique<ItemModel>();
        list->openFolder(folder->path() + '/');
        ItemSelectionModel selection(list.get());
        QStringList paths;
        for (const QString &name : names)
            paths.append(at(name));
        selection.selectFiles(paths);
        window = std::make_unique<CompareWindow>(nullptr);
        // The spy is in place before the window gets its pictures, so a request to close that
        // comes during setModel() or show() is counted too.
        closing = std::make_unique<QSignalSpy>(window.get(), &AbstractWindow::closeRequested);
        window->resize(1200, 800);
        window->setModel(list.get(), &selection);
        window->show();
        QVERIFY(QTest::qWaitForWindowExposed(window.get(), patienceMs));
    }

    CompareWidget *comparison() const { return window->findChild<CompareWidget *>(); }
    QString active() const { return QFileInfo(comparison()->activeFile()).fileName(); }

    // Hidden frames are found as well, which the tests with tabs need. The result is null when no
    // frame shows that file.
    CompareFrame *frame(const QString &name) const
    {
        for (CompareFrame *frame : window->findChildren<CompareFrame *>()) {
            if (QFileInfo(frame->view()->fileName()).fileName() == name)
                return frame;
        }
        return nullptr;
    }
    // The file must be in a frame, as the result of frame() is used without a check.
    MyBitmapView *view(const QString &name) const { return frame(name)->view(); }

    // In the order of their places.
    QString shown() const
    {
        // The key is y before x, so the map sorts row by row. Frames at y 40, x 0, then y 40, x
        // 600, then y 420, x 0 come out in that order; with x first, the third would come before
        // the second.
        QMap<QPair<int, int>, QString> names;
        for (const CompareFrame *frame : window->findChildren<CompareFrame *>()) {
            const QPoint place = frame->mapTo(window.get(), QPoint());
            if (frame->isVisible())
                names.insert({ place.y(), place.x() }, QFileInfo(frame->view()->fileName()).baseName());
        }
        return names.values().join(' ');
    }

    // This emits the shortcut's signal instead of sending keys, so the window needs no keyboard
    // focus. QFAIL marks the test as failed but returns from this helper alone, so the lines after
    // the call still run.
    void press(const QKeySequence &keys) const
    {
        for (QShortcut *shortcut : window->findChildren<QShortcut *>()) {
            if (shortcut->key() == keys)
                return emit shortcut->activated();
        }
        QFAIL(qPrintable(keys.toString()));
    }

    // Takes the first button with this text anywhere in the window. A missing text fails the test,
    // whereas click() on a disabled button does nothing and isn't reported here.
    void choose(const QString &text) const
    {
        for (QAbstractButton *button : window->findChildren<QAbstractButton *>()) {
            if (button->text() == text)
                return button->click();
        }
        QFAIL(qPrintable(text));
    }

    // A disabled action counts as missing, so this also checks that the command is offered for the
    // picture of this frame.
    static void command(const CompareFrame *frame, const QString &text)
    {
        for (QAction *action : frame->toolBar()->actions()) {
            if (action->text() == text && action->isEnabled())
                return action->trigger();
        }
        QFAIL(qPrintable(text));
    }

    static void drag(QWidget *widget, const QPoint &by, Qt::MouseButton button)
    {
        const QPoint start(200, 200);
        QTest::mousePress(widget, button, {}, start);
        // The event names no button as its cause but lists the held one, as in a real move, so a
        // handler that looks at buttons() sees a drag. It is sent straight to the widget, so the
        // end point may lie outside it: (200, 200) moved by (-300, -100) ends at (-100, 100).
        QMouseEvent move(QEvent::MouseMove, start + by, Qt::NoButton, button, {});
        QApplication::sendEvent(widget, &move);
        QTest::mouseRelease(widget, button, {}, start + by);
    }

    // Asks a model that has just read the folder, so the answer doesn't come from the list the
    // window holds. A file that isn't listed gives -1, which keeps it apart from 0 for a picture
    // without a rating.
    int rating(const QString &name) const
    {
        ItemModel fresh;
        fresh.openFolder(folder->path() + '/');
        const ItemData *item = ItemModel::itemOf(fresh.indexOfFilePath(at(name)));
        return item ? item->rating() : -1;
    }

private slots:
    void initTestCase() { startImageLibrary(); }

    void init()
    {
        folder = std::make_unique<QTemporaryDir>();
        QSettings &settings = AppSettings::instance()->settings();
        // The settings are shared by the whole process. They are put back before each test, not
        // after it, because a failed check leaves a test at once and would skip any tidying at its
        // end.
        settings.remove("Compare");
        settings.sync();
        AppSettings::instance()->confirmDel = false;
        AppSettings::instance()->useRecycleBin = false;
        // Equal pictures make zoom and scroll positions comparable from view to view without
        // conversion.
        for (const char *name : { "a.jpg", "b.jpg", "c.jpg", "d.jpg", "e.jpg" })
            QVERIFY(writeJpeg(at(name), quadrants(1600, 1200)));
    }
    void cleanup()
    {
        window.reset();
        list.reset();
    }

    void viewsMoveTogether()
    {
        open({ "a.jpg", "b.jpg", "c.jpg" });
        QCOMPARE(shown(), QString("a b c"));
        // setZoom() counts in hundredths of a percent: 10000 reads back as 100.0 from zoomX().
        view("b.jpg")->setZoom(10000);
        drag(view("b.jpg"), QPoint(-300, -100), Qt::LeftButton);
        const QPoint place = view("b.jpg")->scrollPosition();
        for (const char *name : { "a.jpg", "c.jpg" }) {
            QCOMPARE(view(name)->zoomX(), 100.0f);
            QCOMPARE(view(name)->scrollPosition(), place);
        }
        QCOMPARE(active(), QString("b.jpg"));

        // The right button lines one picture up, and the left one keeps that.
        drag(view("c.jpg"), QPoint(30, 20), Qt::RightButton);
        // Dragging a picture by some distance lowers its scroll position by the same amount. The
        // right button took c.jpg alone to place - (30, 20). The left button now adds (50, 40) to
        // all of them, so a.jpg is at place + (50, 40) and c.jpg at place + (20, 20).
        drag(view("a.jpg"), QPoint(-50, -40), Qt::LeftButton);
        QCOMPARE(view("a.jpg")->scrollPosition(), place + QPoint(50, 40));
        QCOMPARE(view("c.jpg")->scrollPosition(), place + QPoint(20, 20));
        // Nor does a window of another size undo it.
        window->resize(1100, 700);
        // The difference is compared, not the positions, since a new window size may move the
        // views as long as they move together.
        QCOMPARE(view("c.jpg")->scrollPosition() - view("a.jpg")->scrollPosition(), QPoint(-30, -20));

        view("a.jpg")->bestFit();
        QCOMPARE(view("c.jpg")->displaySize(), view("a.jpg")->displaySize());
        QVERIFY(view("a.jpg")->displaySize().width() <= view("a.jpg")->width());
    }

    void autoFitShowsPicturesAtOneSize()
    {
        QVERIFY(quadrants(800, 600).save(at("small.png")) && quadrants(800, 1200).save(at("tall.png")));
        open({ "a.jpg", "small.png", "tall.png" });
        choose("Auto fit");
        // At 50 percent a.jpg measures 800x600. The small picture fills that at 100 percent, while
        // the tall one, 800x1200, has to go down to 50 percent to fit its height, giving 400x600.
        view("a.jpg")->setZoom(5000);
        QCOMPARE(view("small.png")->zoomX(), 100.0f);
        QCOMPARE(view("tall.png")->zoomX(), 50.0f);
        // The second click switches the fitting off, and the views share the zoom factor again,
        // here the 50 percent of a.jpg.
        choose("Auto fit");
        QCOMPARE(view("small.png")->zoomX(), 50.0f);
    }

    void commandsMeanTheMarkedPicture()
    {
        // Five are selected but four are shown, so e.jpg must stay untouched by every command that
        // follows.
        open({ "a.jpg", "b.jpg", "c.jpg", "d.jpg", "e.jpg" });
        QCOMPARE(shown(), QString("a b c d"));
        // Alt with a digit marks the picture at that place, and Ctrl with a digit rates the marked
        // one.
        press(Qt::ALT | Qt::Key_2);
        press(Qt::CTRL | Qt::Key_4);
        QCOMPARE(rating("b.jpg"), 4);

        // The menu belongs to the picture below the pointer, and marks it.
        whenShownMenu("Poor");
        emit view("d.jpg")->contextMenuRequested(QPoint(5, 5));
        QCOMPARE(active(), QString("d.jpg"));
        QCOMPARE(rating("d.jpg"), 1);

        // What is closed or hidden is no longer meant.
        command(frame("d.jpg"), "Close");
        QCOMPARE(active(), QString("a.jpg"));
        // This marks c.jpg, and the "2" in the toolbar then hides it by leaving two pictures. The
        // mark has to fall back to a.jpg, or the five stars would go to a picture the user no
        // longer sees.
        press(Qt::ALT | Qt::Key_3);
        for (QAction *action : comparison()->toolBar()->actions()) {
            if (action->text() == "2")
                action->trigger();
        }
        QCOMPARE(shown(), QString("a b"));
        press(Qt::CTRL | Qt::Key_5);
        QCOMPARE(rating("a.jpg"), 5);
        QCOMPARE(rating("c.jpg") + rating("e.jpg"), 0);
        QCOMPARE(rating("d.jpg"), 1);
    }

    void deletesThePictureOfItsFrame()
    {
        open({ "a.jpg", "b.jpg", "c.jpg" });
        AppSettings::instance()->confirmDel = true;
        // Prepared before the command, since the question holds up command() until it is answered.
        whenShown<QMessageBox>(window.get(), [](QMessageBox *box) { box->reject(); });
        command(frame("b.jpg"), "Delete");
        QVERIFY(QFile::exists(at("b.jpg")));
        QCOMPARE(shown(), QString("a b c"));

        whenShown<QMessageBox>(window.get(), [](QMessageBox *box) { box->button(QMessageBox::Yes)->click(); });
        command(frame("b.jpg"), "Delete");
        // The files d.jpg and e.jpg were never in the window, and must survive along with the two
        // neighbours.
        QCOMPARE(QDir(folder->path()).entryList(QDir::Files).join(' '), QString("a.jpg c.jpg d.jpg e.jpg"));
        QCOMPARE(shown(), QString("a c"));
        QCOMPARE(active(), QString("a.jpg"));
        QCOMPARE(closing->size(), 0);

        // Another program may do it too.
        QVERIFY(QFile::remove(at("c.jpg")));
        // With c.jpg gone a single picture is left, so there is nothing to compare and the window
        // asks to be closed. The change is noticed through the event loop, hence the waiting.
        QTRY_COMPARE(closing->size(), 1);
    }

    void theQuestionNamesTheCompanions()
    {
        QVERIFY(writeFile(at("b.xmp"), "stars"));
        CompanionFiles::instance()->setRules(CompanionFiles::defaultRules());
        CompanionFiles::instance()->useForDelete = true;
        open({ "a.jpg", "b.jpg" });
        AppSettings::instance()->confirmDel = true;
        QString question;
        whenShown<QMessageBox>(window.get(), [&](QMessageBox *box) {
            question = box->text();
            box->reject();
        });
        command(frame("b.jpg"), "Delete");
        // Switched off before the check, because init() doesn't reset this setting and a failed
        // check would leave it on for the tests that follow.
        CompanionFiles::instance()->useForDelete = false;
        QVERIFY2(question.contains("\"b.jpg\"") && question.endsWith("\nb.xmp"), qPrintable(question));
    }

    void aFileThatStaysIsStillShown()
    {
        open({ "a.jpg", "b.jpg", "c.jpg" });
        // A trash that takes nothing.
        const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
        // The trash of a Linux desktop is the folder "Trash" at this place. A plain file of that
        // name keeps the folder from being made, so moving anything there fails.
        QVERIFY(writeFile(data + "/Trash", "no folder"));
        AppSettings::instance()->useRecycleBin = true;
        command(frame("b.jpg"), "Delete");
        // Removed before the other checks, which would leave the test on failure and the blocked
        // trash behind.
        QVERIFY(QFile::remove(data + "/Trash"));
        QVERIFY(QFile::exists(at("b.jpg")));
        QCOMPARE(shown(), QString("a b c"));
    }

    void anUnreadableFileDoesNotStandForTheOneBefore()
    {
        open({ "a.jpg", "b.jpg" });
        // Written over after open(), so the list already has an entry for it and the failure comes
        // when the view loads the picture.
        QVERIFY(writeFile(at("c.jpg"), "no picture"));
        auto *files = qobject_cast<ItemModel *>(window->findChild<ThumbStrip *>()->model());
        const QModelIndex broken = files->indexOfFilePath(at("c.jpg"));
        QVERIFY(broken.isValid());
        comparison()->showInActiveView(broken);
        QVERIFY(!comparison()->activeView()->hasImage());
        // The A/B choice needs two readable pictures and must be disabled, while the other modes
        // stay enabled.
        for (const auto *button : window->findChildren<QRadioButton *>())
            QCOMPARE(button->isEnabled(), button->text() != "A/B");
        // The frame showed a.jpg until now. Had it kept that name after the failed loading, Delete
        // would take the wrong file.
        command(frame("c.jpg"), "Delete");
        QVERIFY(QFile::exists(at("a.jpg")) && !QFile::exists(at("c.jpg")));
    }

    void theStripFeedsTheMarkedView()
    {
        open({ "a.jpg", "b.jpg" });
        // Space moves the mark from a.jpg to b.jpg, and the strip's current file follows it.
        // Picking d.jpg there then replaces b.jpg, the marked one.
        press(Qt::Key_Space);
        auto *strip = window->findChild<ThumbStrip *>();
        auto *picked = qobject_cast<ItemSelectionModel *>(strip->selectionModel());
        QCOMPARE(picked->currentFilePath(), at("b.jpg"));
        picked->setCurrentFilename(at("d.jpg"));
        QCOMPARE(shown(), QString("a d"));
        // From the last picture the mark goes round to the first. The strip's current file changes
        // with it, which must not be taken for a new choice and load a picture.
        press(Qt::Key_Space);
        QCOMPARE(picked->currentFilePath(), at("a.jpg"));
        QCOMPARE(shown(), QString("a d"));
    }

    void comparesWhatTheBrowserLists()
    {
        QVERIFY(QDir(folder->path()).mkdir("deep") && QFile::copy(at("a.jpg"), at("deep/f.jpg")));
        QVERIFY(writeFile(at("notes.txt"), "no picture"));
        ItemModel mixed;
        // This list isn't one folder, so open() can't make it. The text file is passed over, and
        // f.jpg comes last although it was given first, which is why Alt+3 marks it.
        mixed.setFileList({ at("deep/f.jpg"), at("notes.txt"), at("b.jpg"), at("c.jpg") }, "found");
        ItemSelectionModel selection(&mixed);
        selection.selectAll(false);
        window = std::make_unique<CompareWindow>(nullptr);
        window->setModel(&mixed, &selection);
        window->show();
        QCOMPARE(shown(), QString("b c f"));
        press(Qt::ALT | Qt::Key_3);
        press(Qt::CTRL | Qt::Key_2);
        // Read from the list itself, because rating() looks at the top folder only and would miss
        // a file in "deep".
        QCOMPARE(ItemModel::itemOf(mixed.indexOfFilePath(at("deep/f.jpg")))->rating(), 2);
        QVERIFY(window->title().endsWith("-3"));
    }

    void tabsShowTheSamePlace()
    {
        open({ "a.jpg", "b.jpg", "c.jpg" });
        choose("Tabs");
        auto *tabs = window->findChild<QTabWidget *>();
        QCOMPARE(tabs->count(), 3);
        QCOMPARE(tabs->tabText(1), QString("b.jpg"));
        // Pages behind the current tab may get their size later. The views must be equally large
        // before their scroll positions can be compared.
        QTRY_COMPARE(view("c.jpg")->size(), view("a.jpg")->size());
        view("a.jpg")->setZoom(10000);
        drag(view("a.jpg"), QPoint(-200, -200), Qt::LeftButton);
        tabs->setCurrentIndex(2);
        QCOMPARE(active(), QString("c.jpg"));
        QCOMPARE(view("c.jpg")->scrollPosition(), view("a.jpg")->scrollPosition());
        choose("Normal");
        QCOMPARE(shown(), QString("a b c"));
    }

    void splitsTwoPicturesOfOneSize()
    {
        QVERIFY(quadrants(1200, 1600).save(at("turned.png")));
        QImage other(1600, 1200, QImage::Format_RGB32);
        other.fill(Qt::yellow);
        QVERIFY(other.save(at("yellow.png")));
        // Three pictures, then two whose width and height are swapped, then two of one size. The
        // last case has to stay last, as the rest of the test works with the window it opens.
        const struct {
            QStringList names;
            bool offered;
        } cases[] = {
            { { "a.jpg", "b.jpg", "c.jpg" }, false },
            { { "a.jpg", "turned.png" }, false },
            { { "a.jpg", "yellow.png" }, true },
        };
        for (const auto &c : cases) {
            open(c.names);
            for (const auto *button : window->findChildren<QRadioButton *>()) {
                if (button->text() == "A/B")
                    QCOMPARE(button->isEnabled(), c.offered);
            }
        }

        choose("A/B");
        auto *split = window->findChild<CompareViewAB *>();
        QTRY_VERIFY(split->isVisible());
        const QRect area = split->visibleImageRect();
        QCOMPARE(split->dividerX(), area.x() + area.width() / 2);
        // Samples a row 40 pixels below the top of the picture, where the left half of a.jpg is
        // red. Widget coordinates serve as pixels of the grabbed image, which holds at a device
        // pixel ratio of 1.
        const auto colour = [&](int x) { return split->grab().toImage().pixel(x, area.top() + 40); };
        QVERIFY(isNear(colour(split->dividerX() - 30), qRgb(255, 0, 0)));
        QVERIFY(isNear(colour(split->dividerX() + 30), qRgb(255, 255, 0)));

        // Three pixels beside the line must still take hold of it. The pointer then leaves the
        // widget at x -50, and the divider has to stop at the left edge of the picture.
        const QPoint line(split->dividerX() + 3, 300);
        QTest::mousePress(split, Qt::LeftButton, {}, line);
        QMouseEvent move(QEvent::MouseMove, QPoint(-50, 300), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(split, &move);
        QTest::mouseRelease(split, Qt::LeftButton, {}, QPoint(-50, 300));
        QCOMPARE(split->dividerX(), area.left());
        QVERIFY(isNear(colour(area.left() + 60), qRgb(255, 255, 0)));

        // The marked side is the one that is rated.
        QTest::mouseClick(split, Qt::LeftButton, {}, area.center());
        press(Qt::CTRL | Qt::Key_3);
        QCOMPARE(rating("yellow.png"), 3);
        QCOMPARE(rating("a.jpg"), 0);

        // A picture of another size ends it.
        comparison()->showInActiveView(
            qobject_cast<ItemModel *>(window->findChild<ThumbStrip *>()->model())->indexOfFilePath(at("turned.png")));
        QVERIFY(!split->isVisible());
        QCOMPARE(shown(), QString("a turned"));
    }

private:
    void whenShownMenu(const QString &text)
    {
        // A timer of 0 ms fires as soon as an event loop runs again, which is the menu's own loop
        // once it is open. Return then triggers the entry and closes the menu, which lets the
        // waiting caller go on. The text must be an entry of the menu itself, as submenus aren't
        // searched.
        QTimer::singleShot(0, window.get(), [text] {
            auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
            QVERIFY(menu);
            for (QAction *action : menu->actions()) {
                if (action->text() == text) {
                    menu->setActiveAction(action);
                    QTest::keyClick(menu, Qt::Key_Return);
                }
            }
        });
    }
};

TEST_CLASS(CompareTest)
#include "compare_test.moc"
