/*
 * Drives FileListWidget through its filter, buttons, menus and child views and compares the names
 * it lists, in their order, with the expected ones. open makes the files, builds a new widget and
 * adds the paths; the helpers look up the child widgets of that one, so open has to come first.
 * What has to survive from one widget to the next goes through an ini file in the test folder.
 */
#include "views/filelist/filelistwidget.h"

#include "items/model/itemselectionmodel.h"
#include "tests/items/model/modeltesting.h"
#include "views/filelist/filelistviewex.h"
#include "views/filelist/thumbfilelist.h"

#include <QAction>
#include <QClipboard>
#include <QHeaderView>
#include <QMenu>
#include <QMimeData>
#include <QPushButton>
#include <QToolButton>

class FileListWidgetTest : public ModelTestBase {
    Q_OBJECT

    void open(const QString &names, const QString &listed = QString())
    {
        make(names);
        widget = std::make_unique<FileListWidget>();
        QStringList paths;
        // With a second argument the list differs from what is on disk: open("a.jpg sub/
        // sub/b.txt", "a.jpg") makes three entries but lists only one.
        for (const QString &name : (listed.isEmpty() ? names : listed).split(' '))
            paths.append(folder + name);
        widget->addFiles(paths);
    }

    FileListViewEx *list() const { return widget->findChild<FileListViewEx *>(); }
    DetailFileList *details() const { return widget->findChild<DetailFileList *>(); }
    ThumbFileList *thumbnails() const { return widget->findChild<ThumbFileList *>(); }
    QLineEdit *filter() const { return widget->findChild<QLineEdit *>("filter"); }
    QString names() const { return widget->fileNames().replaceInStrings(folder, "").join(' '); }

    void select(int first, int last) const
    {
        ItemSelectionModel *selection = list()->selectionModel();
        // The current index comes first, because selecting the range afterwards doesn't move it:
        // select(3, 4) selects two rows and leaves row 3 current.
        selection->setCurrentIndex(widget->model()->index(first), QItemSelectionModel::ClearAndSelect);
        selection->select(
            { widget->model()->index(first), widget->model()->index(last) }, QItemSelectionModel::ClearAndSelect);
    }

    void chooseFromFilterMenu(int entry) const
    {
        widget->findChild<QToolButton *>("tbFilter")->menu()->actions().at(entry)->trigger();
    }

    std::unique_ptr<FileListWidget> widget;

private slots:
    void init() { reset(); }
    void cleanup() { widget.reset(); }

    void keepsTheGivenOrder()
    {
        open("three.jpg one.jpg two.jpg");
        QCOMPARE(names(), "three.jpg one.jpg two.jpg");
        // Adding files replaces the list, so three.jpg is gone afterwards.
        widget->addFiles({ folder + "two.jpg", folder + "one.jpg" });
        QCOMPARE(names(), "two.jpg one.jpg");
        QVERIFY(!details()->header()->isSortIndicatorShown());
        // Only now is there a sorted order. Sorting in the details also shows in the header of the
        // thumbnails.
        details()->header()->setSortIndicator(ItemModel::NameColumn, Qt::AscendingOrder);
        QCOMPARE(names(), "one.jpg two.jpg");
        QVERIFY(thumbnails()->header()->isSortIndicatorShown());

        // The next list comes as it was given, too.
        QSettings settings(folder + "test.ini", QSettings::IniFormat);
        // Saved while the list is sorted by name, so that restoring has a sort order it could
        // wrongly apply.
        widget->saveSettings(&settings);
        open("three.jpg one.jpg two.jpg");
        widget->restoreSettings(&settings);
        QCOMPARE(names(), "three.jpg one.jpg two.jpg");
        QVERIFY(!thumbnails()->header()->isSortIndicatorShown());
    }

    void insertsBehindTheCurrentFile()
    {
        open("a.jpg b.jpg c.jpg x.jpg y.jpg", "c.jpg b.jpg a.jpg");
        // Row 1 is b.jpg. The new files go between it and a.jpg and keep their own order, y.jpg
        // before x.jpg.
        select(1, 1);
        list()->insertFiles({ folder + "y.jpg", folder + "x.jpg" });
        QCOMPARE(names(), "c.jpg b.jpg y.jpg x.jpg a.jpg");
        // The places outlive a filter that hid some of them.
        filter()->setText("b.jpg");
        QCOMPARE(names(), "b.jpg");
        filter()->clear();
        QCOMPARE(names(), "c.jpg b.jpg y.jpg x.jpg a.jpg");
        // Row 4 is a.jpg, which goes to the front. The filter "jp" fits all five names, so it
        // hides nothing and only shows whether filtering again keeps the move.
        widget->model()->moveRows({ widget->model()->index(4) }, widget->model()->index(0));
        filter()->setText("jp");
        QCOMPARE(names(), "a.jpg c.jpg b.jpg y.jpg x.jpg");
    }

    void removesTheSelectedFiles()
    {
        // Of five rows, removing 3 and 4 leaves row 2 as the last one to become current. After
        // removing 1 and 2, d.jpg has moved up to row 1. With nothing left the current row is -1
        // and the button is disabled.
        const struct {
            int first, last, current;
        } cases[] = { { 3, 4, 2 }, { 1, 2, 1 }, { 0, 4, -1 } };
        for (const auto &c : cases) {
            open("a.jpg b.jpg c.jpg d.jpg e.jpg");
            auto *button = widget->findChild<QPushButton *>("pbRemove");
            QVERIFY(!button->isEnabled());
            select(c.first, c.last);
            QVERIFY(button->isEnabled());
            button->click();
            QCOMPARE(widget->model()->rowCount(), 5 - (c.last - c.first + 1));
            QCOMPARE(list()->selectionModel()->currentRow(), c.current);
            QCOMPARE(button->isEnabled(), c.current >= 0);
        }
        // All three rounds took files from the list only.
        QCOMPARE(onDisk(), "a.jpg b.jpg c.jpg d.jpg e.jpg");
    }

    void removesByTheFilter()
    {
        // The filter shows cat.jpg. Entry 0 removes what is shown and leaves dog.jpg, entry 1
        // removes what is hidden and leaves cat.jpg. Both clear the filter, or the remaining
        // dog.jpg would stay hidden.
        for (const auto &[entry, left] : { std::pair(0, "dog.jpg"), std::pair(1, "cat.jpg") }) {
            open("cat.jpg dog.jpg");
            filter()->setText("cat");
            QCOMPARE(names(), "cat.jpg");
            chooseFromFilterMenu(entry);
            QCOMPARE(names(), left);
            QCOMPARE(filter()->text(), "");
        }
    }

    void pastesFileNames()
    {
        open("a.jpg sub/ sub/b.txt", "a.jpg");
        const auto menuEntry = [this] {
            // The menu is requested anew for each look at it, since its first entry is enabled or
            // not by what the clipboard holds then. The last menu found is the newest.
            emit list()->currentWidget()->customContextMenuRequested({});
            return list()->findChildren<QMenu *>().last()->actions().first();
        };
        // Plain text isn't enough, even if it names a file that exists; pasting needs URLs.
        QApplication::clipboard()->setText("a.jpg");
        QVERIFY(!menuEntry()->isEnabled());
        auto *data = new QMimeData;
        data->setUrls({ QUrl::fromLocalFile(folder + "sub") });
        // The clipboard takes ownership of data, so it isn't deleted here.
        QApplication::clipboard()->setMimeData(data);
        QAction *paste = menuEntry();
        QVERIFY(paste->isEnabled());
        paste->trigger();
        // A pasted folder brings in the file inside it and isn't listed itself.
        QCOMPARE(names(), "a.jpg sub/b.txt");
    }

    void remembersItsPresentation()
    {
        open("a.jpg");
        QSettings settings(folder + "test.ini", QSettings::IniFormat);
        // Nothing has been saved yet, so this gives the defaults: the details hide the number
        // column, the thumbnails have it in front.
        widget->restoreSettings(&settings);
        QVERIFY(details()->isColumnHidden(ItemModel::NumberColumn));
        QCOMPARE(thumbnails()->header()->visualIndex(ItemModel::NumberColumn), 0);
        // Hidden in the thumbnails here and looked for in the details of the next widget: the
        // choice of columns holds for both.
        thumbnails()->setColumnHidden(ItemModel::SizeColumn, true);
        list()->setViewMode(FileListViewEx::Details);
        widget->saveSettings(&settings);
        QCOMPARE(settings.value("list_folder").toString(), folder);

        open("a.jpg");
        widget->restoreSettings(&settings);
        QCOMPARE(list()->currentWidget(), details());
        QVERIFY(details()->isColumnHidden(ItemModel::SizeColumn));

        // No view mode has this number. The thumbnails come up instead, and no entry of the view
        // menu is checked.
        settings.setValue("list_mode", 7);
        widget->restoreSettings(&settings);
        QCOMPARE(list()->currentWidget(), thumbnails());
        for (const QAction *action : widget->findChild<QToolButton *>("tbView")->menu()->actions())
            QVERIFY(!action->isChecked());
    }
};

TEST_CLASS(FileListWidgetTest)
#include "filelistwidget_test.moc"
