/*
 * Tests the file views on real folders: mouse, key, wheel and drag events go to the view in front,
 * and the results are read from the model, the selection and the disk. show makes the files, sets
 * the view settings, exposes a MyThumbView and opens the folder last; the helpers then work on
 * whichever view that widget has in front. Changes on disk reach the model some time later, so the
 * tests wait for them. MyThumbSettings is shared by all views, so a test that changes it has to
 * put the former values back.
 */
#include "core/appsettings.h"
#include "core/displaytext.h"
#include "items/model/itemlabels.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/thumbnailmemory.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/dialogs.h"
#include "views/filelist/detaildelegates.h"
#include "views/filelist/mythumbitemdelegate.h"
#include "views/filelist/mythumbview.h"
#include "views/filelist/ratingwidget.h"
#include "views/filelist/thumbfilelist.h"
#include "views/filelist/thumbpainting.h"
#include "views/filelist/thumbstrip.h"
#include "widgets/touchpad.h"

#include <QAccessible>
#include <QHeaderView>
#include <QMessageBox>
#include <QMimeData>
#include <QRubberBand>
#include <QScrollBar>

namespace {
// Adds up the regions a widget repaints, as an event filter on it. Set region to empty to begin a
// new measurement.
struct PaintedArea : QObject {
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Paint)
            region += static_cast<QPaintEvent *>(event)->region();
        // The event has to go on to the widget, or nothing would be painted at all.
        return false;
    }
    QRegion region;
};
} // namespace

class FileViewTest : public ModelTestBase {
    Q_OBJECT

    void show(const QString &names, int mode = MyThumbView::ThumbnailsWithNames)
    {
        make(names);
        // Set before the widget exists, so that it starts out with them. ParentFolder puts ".." in
        // row 0, which moves the files down by one: a.jpg is row 1 and b.jpg row 2.
        view().viewAs = mode;
        view().filter = 5;
        view().customFilter |= FileViewSettings::ParentFolder;
        files = std::make_unique<MyThumbView>();
        // Some tests rely on this size: the point 450, 350 has to lie behind three thumbnails, and
        // thirteen files must not fit without scrolling.
        files->resize(500, 400);
        files->show();
        QVERIFY(QTest::qWaitForWindowExposed(files.get(), testing::patienceMs));
        files->setPathname(folder);
    }

    // For a name that isn't listed this is an invalid index, which tests use to wait for a file to
    // appear.
    QModelIndex indexOf(const QString &name) const { return files->model()->index(files->model()->findRow(name)); }
    QRect rectOf(const QString &name) const { return files->currentView()->visualRect(indexOf(name)); }
    QWidget *viewport() const { return files->currentView()->viewport(); }
    QLineEdit *editor() const
    {
        // The editor for a new name sits on the current item. Null means that no renaming is going
        // on.
        return qobject_cast<QLineEdit *>(files->currentView()->indexWidget(files->selectionModel()->currentIndex()));
    }

    QString selected() const
    {
        QStringList names;
        for (int row : selectedRowNumbers(files->selectionModel()))
            names.append(files->model()->itemAt(row)->fileName());
        return names.join(' ');
    }

    void doubleClick(const QPoint &pos) const
    {
        // As with a real mouse, a single click comes first. The view mustn't take it for the slow
        // click that renames.
        QTest::mouseClick(viewport(), Qt::LeftButton, {}, pos);
        QTest::mouseDClick(viewport(), Qt::LeftButton, {}, pos);
        QTest::mouseRelease(viewport(), Qt::LeftButton, {}, pos);
    }

    std::unique_ptr<MyThumbView> files;

private slots:
    // QSignalSpy can record an argument only if its type is known to the meta type system.
    void initTestCase() { qRegisterMetaType<Qt::SortOrder>(); }
    void init() { reset(); }
    void cleanup() { files.reset(); }

    void isReadOutFileByFile()
    {
        show("a.jpg b.jpg c.jpg");
        files->model()->setRatingAt(2, 3);
        files->model()->setColorLabelAt(2, 1);
        const QAccessibleInterface *list = QAccessible::queryAccessibleInterface(files->listView());
        const auto names = [list] {
            QStringList texts;
            for (int i = 0; i < list->childCount(); ++i)
                texts << list->child(i)->text(QAccessible::Name);
            return texts;
        };
        // The rating and the colour label were given to row 2, which is b.jpg because ".." is row
        // 0.
        const QString marked = "b.jpg, Rating 3, Color label " + MyThumbSettings::instance()->labelName(1);
        QCOMPARE(names(), QStringList({ "..", "a.jpg", marked, "c.jpg" }));

        // A reader remembers the name of each thing.
        QAccessibleInterface *first = list->child(1);
        // Turning the order round moves a.jpg from child 1 to child 3, while ".." stays in front.
        // The interface handed out before has to move along with its file.
        files->setSort(ItemModel::NameColumn, MyThumbView::Descending);
        QCOMPARE(names(), QStringList({ "..", "c.jpg", marked, "a.jpg" }));
        QCOMPARE(list->child(3), first);
        QCOMPARE(list->indexOfChild(first), 3);
        QVERIFY(QFile::remove(folder + "a.jpg"));
        // The model learns of the removal later, hence the wait. The remembered interface becomes
        // invalid instead of standing for another file.
        QTRY_VERIFY(!first->isValid());
        QCOMPARE(names(), QStringList({ "..", "c.jpg", marked }));
    }

    void navigates()
    {
        show("a/ a/x.jpg b/ c.jpg");
        QSignalSpy history(files.get(), &MyThumbView::historyChanged);
        doubleClick(rectOf("a").center());
        QCOMPARE(files->pathname(), folder + "a/");
        // Going into a folder selects "..", so Return leads straight back, and there the folder
        // one came from is selected.
        QCOMPARE(selected(), "..");
        QTest::keyClick(files->currentView(), Qt::Key_Return);
        QCOMPARE(files->pathname(), folder);
        QCOMPARE(selected(), "a");
        files->historyPrev();
        QCOMPARE(files->pathname(), folder + "a/");
        // The history now holds the folder, a/ and the folder again. One step back stands in the
        // middle, so both directions are open.
        QCOMPARE(history.last(), (QVariantList{ true, true }));

        // The view is still in a/. A full path also changes to the folder the file is in.
        files->setFilename(folder + "c.jpg");
        QCOMPARE(files->currentFilename(), folder + "c.jpg");
        files->setPathname("/usr");
        // The first call goes from /usr to the root, the second has nowhere to go and stays there.
        for (int i = 0; i < 2; ++i) {
            files->upFolder();
            QCOMPARE(files->pathname(), "/");
        }
    }

    void doubleClickOpensAndSlowClickRenames_data()
    {
        QTest::addColumn<int>("mode");
        for (int mode : { MyThumbView::List, MyThumbView::Details })
            QTest::addRow("%d", mode) << mode;
    }

    void doubleClickOpensAndSlowClickRenames()
    {
        QFETCH(int, mode);
        show("one.two.jpg z.jpg", mode);
        QSignalSpy opened(files.get(), &MyThumbView::itemDoubleClicked);
        doubleClick(rectOf("one.two.jpg").center());
        QCOMPARE(opened.size(), 1);
        // Renaming by a click begins with a delay. Waiting 100 ms longer than the double click
        // interval would bring out an editor that the first of the two clicks had started.
        QVERIFY(!QTest::qWaitFor([&] { return editor() != nullptr; }, QApplication::doubleClickInterval() + 100));

        // The file is already the current one, so a single click on it starts the renaming after a
        // while.
        QTest::mouseClick(viewport(), Qt::LeftButton, {}, rectOf("one.two.jpg").center());
        QTRY_VERIFY(editor());
        // Only the part before the last dot is selected, so typing replaces "one.two" and keeps
        // ".jpg".
        QCOMPARE(editor()->selectedText(), "one.two");
        // A slash can't be part of a file name. It is dropped, and "n/ew" becomes "new".
        QTest::keyClicks(editor(), "n/ew");
        // Refreshing the row during the renaming must neither close the editor nor bring the old
        // name back.
        files->model()->refreshRow(files->selectionModel()->currentRow()); // its thumbnail arrives
        QTest::keyClick(editor(), Qt::Key_Return);
        QTRY_COMPARE(onDisk(), "new.jpg z.jpg");
    }

    void tabRenamesTheNextFile()
    {
        show("a.jpg b.jpg c.jpg");
        files->selectFilename("a.jpg");
        files->renameCurrent();
        QTest::keyClicks(editor(), "z");
        // Tab finishes this name and opens the editor on b.jpg, the file that came after a.jpg
        // under its old name, not on one that comes after z.jpg.
        QTest::keyClick(editor(), Qt::Key_Tab);
        QCOMPARE(onDisk(), "b.jpg c.jpg z.jpg");
        QVERIFY(editor());
        QCOMPARE(editor()->text(), "b.jpg");
    }

    void keysWrapAndExtend()
    {
        show("a.jpg b.jpg c.jpg d.jpg e.jpg f.jpg g.jpg");
        files->selectionModel()->clear();
        QTest::keyClick(files->currentView(), Qt::Key_End);
        QCOMPARE(selected(), "g.jpg");
        // As after going into a folder: the first key doesn't pass the first file by.
        for (const auto key : { Qt::Key_Right, Qt::Key_Home }) {
            // The first row is current but not selected. The first key therefore selects row 0
            // itself; otherwise Right would go on to row 1.
            files->selectionModel()->setCurrentIndex(files->model()->index(0), QItemSelectionModel::Clear);
            QTest::keyClick(files->currentView(), key);
            QCOMPARE(selected(), files->model()->itemAt(0)->fileName());
        }

        QSignalSpy reported(files.get(), &MyThumbView::itemSelected);
        files->selectFilename("f.jpg");
        // Five steps from f.jpg, over e, d, c and b, end at a.jpg, where the range of the next key
        // begins.
        for (int i = 0; i < 5; ++i)
            QTest::keyClick(files->currentView(), Qt::Key_Left);
        QCOMPARE(selected(), "a.jpg");
        QTest::keyClick(files->currentView(), Qt::Key_End, Qt::ShiftModifier);
        QCOMPARE(selected(), "a.jpg b.jpg c.jpg d.jpg e.jpg f.jpg g.jpg");
        // Seven files in a row have to be one range, not seven ranges of one row.
        QCOMPARE(files->selectionModel()->selection().size(), 1);
        QCOMPARE(reported.last().first().toInt(), indexOf("g.jpg").row());
        // isRowSelected is true only if all columns of the row are selected, so this fails if the
        // keys select just the first one.
        QVERIFY(files->selectionModel()->isRowSelected(indexOf("c.jpg").row(), {}));

        // As after the viewer: the range begins at the file that was chosen there, not where the last key was pressed.
        for (const auto viewAs : { MyThumbView::Thumbnails, MyThumbView::Details }) {
            files->setViewAs(viewAs);
            files->selectFilename("b.jpg");
            // Home moves the start of a range to "..". If selectFilename left it there, the Shift
            // key below would select everything from ".." to f.jpg.
            QTest::keyClick(files->currentView(), Qt::Key_Home);
            files->selectFilename("e.jpg");
            // The details have one file per line, so the next file is below and not to the right.
            const auto forward = viewAs == MyThumbView::Details ? Qt::Key_Down : Qt::Key_Right;
            QTest::keyClick(files->currentView(), forward, Qt::ShiftModifier);
            QCOMPARE(selected(), "e.jpg f.jpg");
            QTest::keyClick(files->currentView(), forward, Qt::ShiftModifier);
            QCOMPARE(selected(), "e.jpg f.jpg g.jpg");
            files->selectFilename("c.jpg");
            QTest::mouseClick(viewport(), Qt::LeftButton, Qt::ShiftModifier, rectOf("b.jpg").center());
            QCOMPARE(selected(), "b.jpg c.jpg");
        }

        // Several that were selected before are still one range.
        files->setViewAs(MyThumbView::Thumbnails);
        files->selectFilename("b.jpg");
        for (int i = 0; i < 3; ++i)
            QTest::keyClick(files->currentView(), Qt::Key_Right, Qt::ShiftModifier);
        // c.jpg becomes current inside the range from b.jpg to e.jpg, which stays selected. The
        // next Shift+Right goes from c.jpg to d.jpg while the range still begins at b.jpg, so
        // e.jpg drops out.
        files->returnTo(folder + "c.jpg", {});
        QCOMPARE(selected(), "b.jpg c.jpg d.jpg e.jpg");
        QCOMPARE(reported.last().first().toInt(), indexOf("c.jpg").row());
        QTest::keyClick(files->currentView(), Qt::Key_Right, Qt::ShiftModifier);
        QCOMPARE(selected(), "b.jpg c.jpg d.jpg");
    }

    void tagBoxLeavesTheSelection()
    {
        show("a.jpg b.jpg");
        files->selectFilename("a.jpg");
        // The tag box is in the top left corner of the image. Two pixels further in is a point
        // inside it.
        const QPoint box = thumbImageRect(rectOf("b.jpg"), MyThumbSettings::instance()->appearance).topLeft();
        QTest::mouseClick(viewport(), Qt::LeftButton, {}, box + QPoint(2, 2));
        QVERIFY(ItemModel::itemOf(indexOf("b.jpg"))->isTagged());
        files->setViewAs(MyThumbView::ThumbnailsWithDetails);
        // In this mode the box is at the left edge of the line. This second click takes the tag
        // away again, and neither click may select b.jpg.
        QTest::mouseClick(viewport(), Qt::LeftButton, {}, { 5, rectOf("b.jpg").center().y() });
        QVERIFY(!ItemModel::itemOf(indexOf("b.jpg"))->isTagged());
        QCOMPARE(selected(), "a.jpg");
    }

    void newFilesLeaveWhatWasGathered()
    {
        show("a.jpg b.jpg c.jpg");
        files->model()->startLoading();
        // The selection stands for work in progress: d.jpg appears in the list but isn't added to
        // it. The row ".." isn't selected with the files either.
        files->selectAllFiles();
        make("d.jpg");
        QTRY_VERIFY(indexOf("d.jpg").isValid());
        QCOMPARE(selected(), "a.jpg b.jpg c.jpg");

        // Whoever scans sees one after the other.
        files->selectNone();
        for (const char *scan : { "e.jpg", "f.jpg" }) {
            make(scan);
            QTRY_COMPARE(selected(), scan);
        }
    }

    // A list that jumps to its end takes the photo from below the pointer.
    void newFilesLeaveAListThatIsScrolled()
    {
        followTouchpads();
        make("a.jpg b.jpg c.jpg d.jpg e.jpg f.jpg g.jpg h.jpg i.jpg j.jpg k.jpg l.jpg m.jpg");
        // Returns a function that turns the wheel over a list. A touchpad differs from a wheel by
        // its pixel distance and by the source of the event.
        const auto turn = [](const QPoint &pixels, int angle, Qt::MouseEventSource source) {
            return [=](MyThumbListView *list) {
                QWheelEvent event({ 9, 9 }, {}, pixels, { 0, angle }, {}, {}, Qt::NoScrollPhase, false, source);
                QApplication::sendEvent(list->viewport(), &event);
            };
        };
        const struct {
            const char *way;
            std::function<void(MyThumbListView *)> scroll;
            bool isByUser;
        } cases[] = {
            { "the program", [](MyThumbListView *list) { list->scrollTo(list->model()->index(12, 0)); }, false },
            { "wheel", turn({}, -120, Qt::MouseEventNotSynthesized), true },
            { "touchpad", turn({ 0, -40 }, -40, Qt::MouseEventSynthesizedBySystem), true },
            { "scroll bar",
                [](MyThumbListView *list) {
                    list->verticalScrollBar()->triggerAction(QAbstractSlider::SliderPageStepAdd);
                },
                true },
            { "keys", [](MyThumbListView *list) { QTest::keyClick(list, Qt::Key_End, Qt::ControlModifier); }, true },
        };
        // One view for each way of scrolling, so that no view remembers another way. All of them
        // show the same folder, and one new file tests them all.
        std::vector<std::unique_ptr<MyThumbView>> views;
        while (views.size() < std::size(cases)) {
            views.push_back(std::make_unique<MyThumbView>());
            MyThumbView &view = *views.back();
            view.resize(500, 400);
            view.show();
            QVERIFY(QTest::qWaitForWindowExposed(&view, testing::patienceMs));
            view.setPathname(folder);
            view.model()->startLoading();
            // Before the list is laid out and longer than the view, there is nothing to scroll and
            // the cases would do nothing.
            QTRY_VERIFY(view.listView()->verticalScrollBar()->maximum() > 0);
        }
        for (size_t i = 0; i < views.size(); ++i) {
            cases[i].scroll(views[i]->listView());
            // If a way of scrolling moved nothing, the check after the new file would say nothing
            // about it.
            QVERIFY2(views[i]->listView()->verticalScrollBar()->value() > 0, cases[i].way);
        }
        make("new.jpg");
        for (size_t i = 0; i < views.size(); ++i) {
            QTRY_VERIFY(views[i]->model()->findRow("new.jpg") >= 0);
            // Something is selected exactly where the user hasn't scrolled. The name of the case
            // tells which one failed.
            QVERIFY2(views[i]->selectionModel()->hasSelection() != cases[i].isByUser, cases[i].way);
        }
    }

    void headersSortTogether()
    {
        show("b.jpg ccc.jpg aa.jpg", MyThumbView::Details);
        QSignalSpy sorted(files.get(), &MyThumbView::sortOrderChanged);
        files->listView()->header()->setSortIndicator(ItemModel::SizeColumn, Qt::DescendingOrder);
        // The test files are as large as their names are long: 7 bytes for ccc.jpg, 6 for aa.jpg
        // and 5 for b.jpg.
        QVERIFY(rows(*files->model()).endsWith("ccc.jpg aa.jpg b.jpg"));
        QCOMPARE(files->detailsView()->header()->sortIndicatorSection(), ItemModel::SizeColumn);
        // The header of the details follows without sorting a second time, so the change is
        // reported once.
        QCOMPARE(sorted.size(), 1);
        // StoredOrder keeps the direction in use. It was descending for the sizes, so the names
        // descend, too.
        files->setSort(ItemModel::NameColumn, MyThumbView::StoredOrder);
        QVERIFY(rows(*files->model()).endsWith("ccc.jpg b.jpg aa.jpg"));
        // An order made by hand belongs to no column, so no header may show an arrow.
        files->setSort(ItemModel::CustomOrder, MyThumbView::Ascending);
        QVERIFY(!files->detailsView()->header()->isSortIndicatorShown());
    }

    void anOrderMadeByHandOutlastsOtherFolders()
    {
        show("a.jpg b.jpg c.jpg other/ other/x.jpg other/y.jpg");
        files->model()->moveRows({ indexOf("c.jpg") }, indexOf("a.jpg"));
        files->setPathname(folder + "other/");
        files->refresh();
        // With -1 the column stays as it is and only the direction changes. That concerns the
        // other folder and must leave the order made by hand alone.
        files->setSort(-1, MyThumbView::Descending);
        QVERIFY(rows(*files->model()).endsWith("y.jpg x.jpg"));
        files = std::make_unique<MyThumbView>(); // the next start
        files->setPathname(folder);
        QVERIFY(rows(*files->model()).endsWith("c.jpg a.jpg b.jpg"));
        // The sort order outlives the widget, so it is put back to names for the tests that
        // follow.
        files->setSort(ItemModel::NameColumn, MyThumbView::Ascending);
    }

    void deleteMovesOn()
    {
        show("a.jpg b.jpg c.jpg");
        for (const char *next : { "c.jpg", "a.jpg" }) {
            // Takes the second name on disk. First that is b.jpg, and c.jpg behind it is selected
            // next. Then it is c.jpg, the last one, so the selection goes back to a.jpg.
            files->selectFilename(onDisk().section(' ', 1, 1));
            files->deleteCurrent(false);
            QCOMPARE(selected(), next);
        }
    }

    void folderDroppedOnFolderIsAskedAbout()
    {
        show("bar/ foo/ foo/x.jpg");
        QMimeData data;
        data.setUrls({ QUrl::fromLocalFile(folder + "foo") });
        // "No" has to come first, because "Yes" moves foo away and leaves nothing to ask about.
        for (const bool agrees : { false, true }) {
            // The handler below refers to questions, which ends with this round, so it is bound to
            // an object that ends with it, too.
            QObject scope;
            int questions = 0;
            testing::whenShown<QMessageBox>(&scope, [&](QMessageBox *box) {
                ++questions;
                box->button(agrees ? QMessageBox::Yes : QMessageBox::No)->click();
            });
            const QPoint pos = rectOf("bar").center();
            const Qt::DropActions actions = Qt::CopyAction | Qt::MoveAction;
            QDragEnterEvent enter(pos, actions, &data, Qt::LeftButton, {});
            QDragMoveEvent move(pos, actions, &data, Qt::LeftButton, {});
            QDropEvent drop(pos, actions, &data, Qt::LeftButton, {});
            drop.setDropAction(Qt::MoveAction);
            for (QEvent *event : std::initializer_list<QEvent *>{ &enter, &move, &drop })
                QApplication::sendEvent(viewport(), event);
            QCOMPARE(questions, 1);
            // After "Yes" the folder may take a moment to arrive. In both rounds x.jpg is in just
            // one of the two places.
            QTRY_COMPARE(QFile::exists(folder + "bar/foo/x.jpg"), agrees);
            QCOMPARE(QFile::exists(folder + "foo/x.jpg"), !agrees);
        }
    }

    void theFolderBelowADragIsMarked()
    {
        show("from/ from/x.jpg to/ z.jpg");
        QMimeData data;
        data.setUrls({ QUrl::fromLocalFile(folder + "from/x.jpg") });
        const auto dragOver = [&](const QPoint &pos) {
            QDragMoveEvent move(pos, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
            QApplication::sendEvent(viewport(), &move);
            // The mark is a child of the view, but visualRect counts from the viewport. With the
            // viewport at 1, 23 a mark at 11, 43 becomes 10, 20. A hidden mark gives an empty
            // rectangle.
            const auto *mark = files->currentView()->findChild<QRubberBand *>();
            return mark->isVisible() ? mark->geometry().translated(-viewport()->pos()) : QRect();
        };
        QDragEnterEvent enter({}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(viewport(), &enter);
        QCOMPARE(dragOver(rectOf("to").center()), rectOf("to"));
        // z.jpg is no folder, so the mark has to go away and not stay on the last folder.
        QCOMPARE(dragOver(rectOf("z.jpg").center()), QRect());
        QCOMPARE(dragOver(rectOf("from").center()), rectOf("from"));
        QDragLeaveEvent leave;
        QApplication::sendEvent(viewport(), &leave);
        QVERIFY(!files->currentView()->findChild<QRubberBand *>()->isVisible());
    }

    // The folder is marked there, too.
    void aDropOnAFolderOfTheDetailsGoesIntoIt()
    {
        show("from/ from/x.jpg to/", MyThumbView::Details);
        QMimeData data;
        data.setUrls({ QUrl::fromLocalFile(folder + "from/x.jpg") });
        const QPoint pos = rectOf("to").center();
        const Qt::DropActions actions = Qt::CopyAction | Qt::MoveAction;
        QDragEnterEvent enter(pos, actions, &data, Qt::LeftButton, {});
        QDragMoveEvent move(pos, actions, &data, Qt::LeftButton, {});
        QDropEvent drop(pos, actions, &data, Qt::LeftButton, {});
        for (QEvent *event : std::initializer_list<QEvent *>{ &enter, &move, &drop })
            QApplication::sendEvent(viewport(), event);
        // The file is in to/ and still in from/, so this drop copied it. It must not land in the
        // folder that the view shows.
        QVERIFY(QFile::exists(folder + "to/x.jpg"));
        QVERIFY(QFile::exists(folder + "from/x.jpg"));
        QVERIFY(!QFile::exists(folder + "x.jpg"));
    }

    void dropFromTheSameVolumeMoves()
    {
        show("from/ from/x.jpg to/");
        QMimeData data;
        data.setUrls({ QUrl::fromLocalFile(folder + "from/x.jpg") });
        // Behind the three cells for "..", from and to, so the drop is meant for the folder shown.
        const QPoint empty(450, 350);
        const Qt::DropActions actions = Qt::CopyAction | Qt::MoveAction;
        QDragEnterEvent enter(empty, actions, &data, Qt::LeftButton, {});
        QDragMoveEvent move(empty, actions, &data, Qt::LeftButton, {});
        QDropEvent drop(empty, actions, &data, Qt::LeftButton, {});
        for (QEvent *event : std::initializer_list<QEvent *>{ &enter, &move, &drop })
            QApplication::sendEvent(viewport(), event);
        // Both actions were offered. The view itself chose to move, as both folders are on one
        // volume.
        QCOMPARE(move.dropAction(), Qt::MoveAction);
        QVERIFY(indexOf("x.jpg").isValid());
        QVERIFY(!QFile::exists(folder + "from/x.jpg"));
        // The source of a drag deletes its files when it is told that they were moved. Here the
        // view has already moved the file, so it must report something else.
        QVERIFY(drop.dropAction() != Qt::MoveAction);
    }

    void oneThumbnailRepaintsOneCell()
    {
        show("a.jpg b.jpg c.jpg");
        PaintedArea painted;
        viewport()->installEventFilter(&painted);
        // The first painting has to be over before the region is emptied, or late paint events
        // would count as part of the refresh.
        QTRY_VERIFY(!painted.region.isEmpty());
        QCoreApplication::processEvents();
        painted.region = {};
        files->model()->refreshRow(indexOf("b.jpg").row());
        QTRY_VERIFY(!painted.region.isEmpty());
        QCOMPARE(painted.region.boundingRect(), rectOf("b.jpg"));
    }

    void sizesAndWheel()
    {
        show("a.jpg b.jpg c.jpg d.jpg e.jpg f.jpg g.jpg h.jpg i.jpg j.jpg k.jpg l.jpg m.jpg");
        QWheelEvent notch({ 9, 9 }, {}, {}, { 0, -120 }, {}, {}, Qt::NoScrollPhase, false);
        const int lineHeight = rectOf("a.jpg").height();
        QApplication::sendEvent(viewport(), &notch);
        // One notch of the wheel moves the list by exactly one line of thumbnails.
        QCOMPARE(files->listView()->verticalScrollBar()->value(), lineHeight);

        files->setThumbSize(1000);
        QCOMPARE(files->currentThumbSize(), QSize(1023, 784));
        // From here on the size is a number of columns. Zero and two are passed on the way, and
        // the last value, five, is the one that holds.
        MyThumbSettings::instance()->useThumbSize = false;
        files->setSliderMode(false);
        for (int columns : { 0, 2, 5 })
            files->setThumbSize(columns);
        // Put back before the checks, because a failing check leaves the test at once and other
        // tests use the same settings.
        MyThumbSettings::instance()->useThumbSize = true;
        // Five columns hold rows 0 to 4, so row 4 is on a line with a.jpg and row 5 begins the
        // next.
        QCOMPARE(files->listView()->visualRect(files->model()->index(4)).top(), rectOf("a.jpg").top());
        QVERIFY(files->listView()->visualRect(files->model()->index(5)).top() > rectOf("a.jpg").top());
    }

    void anotherSizeReadsNoFileAgain()
    {
        makePicture("p.png", 400, 600);
        show("a.jpg");
        const ItemData *item = files->model()->itemAt(files->model()->findRow("p.png"));
        files->model()->setThumbnailsEnabled(true);
        QTRY_VERIFY(item->isThumbnailLoaded());
        const QSize former = MyThumbSettings::instance()->thumbSize;
        // The two spies tell where the thumbnail came from: a restored one comes from memory,
        // while thumbUpdateStarted would mean that files are read again.
        QSignalSpy started(files.get(), &MyThumbView::thumbUpdateStarted);
        QSignalSpy repainted(ThumbnailMemory::instance(), &ThumbnailMemory::restored);
        files->setThumbSizeStart();
        files->setThumbSize(50);
        files->setThumbSizeEnd();
        // Put back before anything is checked, since the settings are shared and a failing check
        // ends the test.
        MyThumbSettings::instance()->thumbSize = former;
        QTRY_VERIFY(!repainted.isEmpty());
        QVERIFY(item->isThumbnailLoaded());
        QVERIFY(started.isEmpty());
    }

    void statusLines()
    {
        makePicture("p.png", 400, 600);
        show("sub/ abcde.jpg");
        // The three objects are sub, abcde.jpg and p.png; ".." isn't counted.
        QVERIFY(files->statusLines(-1).first().startsWith("3 object(s) ["));
        QVERIFY(files->statusLines(-1).first().contains("Free disk space"));
        files->selectFilename("abcde.jpg");
        // The size of the selected file follows in the brackets. It is 9, as many bytes as
        // "abcde.jpg" has characters.
        QVERIFY(files->statusLines(-1).first().startsWith("3 object(s) / 1 object(s) selected [9"));
        // As after the deletion of the current file.
        files->selectionModel()->setCurrentIndex(indexOf("p.png"), QItemSelectionModel::NoUpdate);
        QSignalSpy shown(files.get(), &MyThumbView::itemInfo);
        files->onUpdateItemInfo();
        QCOMPARE(shown.value(0).value(0).toStringList().value(1), "abcde.jpg");
        // The picture's size is known only after this. The ratio is the longer side by the
        // shorter, 600 / 400 = 1.50.
        ItemModel::itemOf(indexOf("p.png"))->loadInfo();
        QVERIFY(files->statusLines(indexOf("p.png").row()).value(2).endsWith("(1.50)"));
        // A list of single files, unlike a folder, shows no free disk space.
        files->showFileList({ folder + "p.png" });
        QVERIFY(!files->statusLines(-1).first().contains("Free"));
    }

    void textsAndFitting()
    {
        // The durations are in milliseconds: 75 s are 1 min 15 s, and 3725 s are 1 h 2 min 5 s.
        // Hours are shown only if there are any.
        QCOMPARE(formatDuration(75000), "01:15");
        QCOMPARE(formatDuration(3725000), "01:02:05");
        // 8 bits give 256 colors. For 64 bits the number of colors wouldn't fit into a 64-bit
        // integer, so the depth itself is shown after a "#".
        QCOMPARE(sizeAndColorsText(4, 3, 8), "4x3,256");
        QCOMPARE(sizeAndColorsText(4, 3, 64), "4x3,#64");
        QCOMPARE(firstLineEllipsis("a\nb"), "a...");
        // A picture whose full size is known to be 40x30 isn't enlarged; without a known size it
        // fills the box. For 4000x1 the factor is 160 / 4000 = 0.04, and the height must not round
        // down to 0.
        QCOMPARE(fittedThumbSize({ 40, 30 }, { 40, 30 }, { 160, 120 }), QSize(40, 30));
        QCOMPARE(fittedThumbSize({ 40, 30 }, {}, { 160, 120 }), QSize(160, 120));
        QCOMPARE(fittedThumbSize({ 4000, 1 }, {}, { 160, 120 }), QSize(160, 1));
    }

    void aFolderFromAnotherThemeHasNoStripe()
    {
        // The format has no alpha channel, so the function has to add one. White at the top edge
        // becomes transparent, the yellow pixel on the same line stays.
        QImage stored(64, 48, QImage::Format_RGB888);
        stored.fill(Qt::white);
        stored.setPixelColor(10, 1, Qt::yellow);
        const QImage shown = withoutFolderBackdrop(stored);
        QCOMPARE(shown.pixelColor(40, 1).alpha(), 0);
        QCOMPARE(shown.pixelColor(10, 1), QColor(Qt::yellow));
        QCOMPARE(shown.pixelColor(40, 20), QColor(Qt::white)); // a white photo in the folder
    }

    void stripFollowsItsSource()
    {
        make("sub/ sub/x.jpg a.jpg b.jpg");
        auto source = opened();
        ThumbStrip strip;
        strip.setModel(source.get(), nullptr);
        strip.show();
        // The strip shows files only and leaves out the folder sub.
        QCOMPARE(rows(*strip.itemModel()), "a.jpg b.jpg");
        source->removeFiles({ source->index(source->findRow("a.jpg")) });
        QCOMPARE(rows(*strip.itemModel()), "b.jpg");
        source->openFolder(folder + "sub/");
        QCOMPARE(rows(*strip.itemModel()), "x.jpg");
        // The source goes away before the strip does. The strip has to be empty then and must not
        // go on using the deleted model.
        source.reset();
        QCOMPARE(strip.itemModel()->rowCount(), 0);
    }

    void fileListKeepsTheFiles()
    {
        make("a.jpg b.jpg");
        ThumbFileList list;
        list.itemModel()->setFileList({ folder + "a.jpg", folder + "b.jpg" }, {});
        list.setCurrentIndex(list.itemModel()->index(1));
        // Removes b.jpg, the last row, so the current row goes back to 0. The file itself stays on
        // disk.
        list.removeSelectedFiles();
        QCOMPARE(rows(*list.itemModel()), "a.jpg");
        QCOMPARE(list.currentIndex().row(), 0);
        QCOMPARE(onDisk(), "a.jpg b.jpg");
    }

    void ratingWidget()
    {
        RatingWidget stars;
        stars.resize(160, 20);
        QSignalSpy changed(&stars, &RatingWidget::ratingChanged);
        // No rating has been set yet, and this click must not report a change.
        QTest::mouseClick(&stars, Qt::LeftButton, {}, { 90, 10 });
        stars.setRating(0);
        // Only one change may come from these clicks: 10 and 150 set nothing, while 90 and 95 both
        // mean three stars, so the second of them changes nothing.
        for (int x : { 10, 90, 95, 150 })
            QTest::mouseClick(&stars, Qt::LeftButton, {}, { x, 10 });
        QCOMPARE(changed.size(), 1);
        QCOMPARE(stars.rating(), 3);
    }
};

TEST_CLASS(FileViewTest)
#include "fileview_test.moc"
