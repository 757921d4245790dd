/*
 * Checks the favorites tree against its file: text written to bookmark.ini is loaded into a model,
 * changed, and compared with what is saved. Each test writes or removes that one shared file
 * before it builds its model or view, since the rows come from it. Two models on the same file
 * stand for two running instances, and the last tests add real folders on the disk and a view
 * driven by keys.
 */
#include "core/appsettings.h"
#include "tests/support/dialogs.h"
#include "tests/support/testing.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/bookmarksmodel.h"
#include "views/folders/favoritesview.h"

#include <QAbstractButton>
#include <QAbstractItemModelTester>
#include <QMessageBox>
#include <QMimeData>

static QString labels(const BookmarksModel &model, const QModelIndex &parent = {})
{
    QStringList result;
    for (int row = 0; row < model.rowCount(parent); ++row)
        result.append(model.index(row, 0, parent).data().toString());
    return result.join(' ');
}

class BookmarksTest : public QObject {
    Q_OBJECT

    const QString file = AppSettings::instance()->userDataFolder() + "bookmark.ini";

private slots:
    void fileReadsBackAsItWas()
    {
        // Quotes inside a name or path aren't escaped; the two parts are told apart at the "*"
        // between them. The third line reads as the name 5" disk and the path /a "b"/.
        const QByteArray tree = "<A>\n<B>\n</B>\n\"5\" disk\"*\"/a \"b\"/\"\n</A>\n\"Ü\"*\"/u/\"\n";
        // The surplus end tag, the unreadable line and the carriage return are dropped, so only
        // the tree comes back.
        testing::writeFile(file, "</surplus>\r\nnonsense\n" + tree);
        {
            BookmarksModel model(false);
            const QModelIndex folder = model.index(1, 0);
            QCOMPARE(model.fullPath(model.index(1, 0, folder)), "/a \"b\"/");
            // Written as a tag this name would be </x>, the end of a folder.
            QVERIFY(!model.setData(folder, "/x"));
            QVERIFY(model.setData(folder, "A"));
        }
        QCOMPARE(testing::readFile(file), tree);
    }

    void anotherInstanceLosesNothing()
    {
        testing::writeFile(file, "<A>\n\"x\"*\"/x/\"\n</A>\n\"gone\"*\"/g/\"\n");
        BookmarksModel first(false), second(false);
        second.removeRow(1);
        first.addBookmark("p", "/p");
        second.addFolder(second.index(0, 0), "B", -1);
        second.addBookmark("q", "/q");
        first.save();
        second.save();
        // The second save merges with the file the first has just written: "gone" stays deleted, B
        // and q are added, and p is taken over.
        QCOMPARE(testing::readFile(file), "<A>\n\"x\"*\"/x/\"\n<B>\n</B>\n</A>\n\"q\"*\"/q/\"\n\"p\"*\"/p/\"\n");
        first.addBookmark("r", "/r");
        first.save();
        QCOMPARE(labels(first, first.index(0, 0)), "x B");
        // Additions of the other instance arrive, but its deletion doesn't: "gone" stays in this
        // model.
        QCOMPARE(labels(first), "A gone p r q");
    }

    void sortedAdditionsAndDrops()
    {
        testing::writeFile(file, "<A>\n<B>\n</B>\n</A>\n");
        BookmarksModel model(false);
        QAbstractItemModelTester tester(&model);
        for (const char *name : { "p10", "z", "p2" })
            model.addBookmark(name, "/p");
        // Folders stand first and numbers count by value, so p2 precedes p10.
        QCOMPARE(labels(model), "A p2 p10 z");

        const QModelIndex outer = model.index(0, 0), inner = model.index(0, 0, outer);
        const std::unique_ptr<QMimeData> folder(model.mimeData({ outer })),
            favorite(model.mimeData({ model.index(3, 0) }));
        // A folder dropped into its own subfolder would cut both off the tree.
        QVERIFY(!model.dropMimeData(folder.get(), Qt::MoveAction, -1, -1, inner));
        QVERIFY(model.dropMimeData(favorite.get(), Qt::MoveAction, 0, 0, outer));
        // A drop keeps the place it was given, so z stands before B unsorted.
        QCOMPARE(labels(model, outer), "z B");
    }

    void subfoldersFollowThePath()
    {
        QTemporaryDir disk;
        for (const char *name : { "s10", "s2/deep", ".hidden" })
            QDir(disk.path()).mkpath(name);
        QFile::remove(file);
        BookmarksModel model(true);
        model.addBookmark("disk", disk.path());
        const QModelIndex favorite = model.index(0, 0);
        model.fetchMore(favorite);
        QTRY_COMPARE(labels(model, favorite), "s2 s10");
        QVERIFY(!model.hasChildren(model.index(1, 0, favorite)));
        const QModelIndex folder = model.index(0, 0, favorite);
        model.fetchMore(folder);
        QTRY_COMPARE(model.fullPath(model.index(0, 0, folder)), disk.filePath("s2/deep"));
        model.setData(favorite, disk.filePath("s2/"), BookmarksModel::UrlRole);
        QTRY_COMPARE(labels(model, favorite), "deep");
    }

    void deleteKeyAsksAndIsSaved()
    {
        testing::writeFile(file, "\"a\"*\"/\"\n\"b\"*\"/missing/below/\"\n");
        FavoritesView view(BookmarksManager::instance());
        QSignalSpy opened(&view, &FavoritesView::pathSelected);
        view.setCurrentIndex(view.model()->index(0, 0));
        QObject user;
        for (const auto answer : { QMessageBox::No, QMessageBox::Yes }) {
            // In the second round this shows that No has removed nothing.
            QCOMPARE(view.model()->rowCount(), 2);
            // Set up before the key, because the question blocks keyClick() until it's answered.
            testing::whenShown<QMessageBox>(&user, [=](QMessageBox *box) { box->button(answer)->click(); });
            QTest::keyClick(&view, Qt::Key_Backspace); // the window's "Up"
            QTest::keyClick(&view, Qt::Key_Delete);
        }
        QCOMPARE(opened.count(), 1);
        QVERIFY(BookmarksManager::instance()->checkFavorite(nullptr, "/missing/"));
        QTRY_COMPARE(testing::readFile(file), "\"b\"*\"/missing/below/\"\n");
    }
};

TEST_CLASS(BookmarksTest)
#include "bookmarks_test.moc"
