/*
 * Tries the folder tree on real folders: a test makes them, show() opens a MyFolderView on them
 * and waits until the rows are there, and at() turns a name below the test folder into a model
 * index. The disk is then changed, or mouse, key and drag events are sent to the viewport, and the
 * rows, the current folder and the changeFolder signal are compared. What the tree learns from the
 * disk comes in later, through the event loop, so such results are polled with the QTRY macros.
 */
#include "core/appsettings.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/dialogs.h"
#include "views/folders/dlgrenamefile.h"
#include "views/folders/mydirmodel.h"
#include "views/folders/myfolderview.h"

#include <QMessageBox>
#include <QMimeData>
#include <QProxyStyle>
#include <QScopeGuard>
#include <QStandardPaths>
#include <QTimer>

// As some desktops do.
class AnimatedTrees : public QProxyStyle {
public:
    using QProxyStyle::QProxyStyle;
    // A duration above zero makes QTreeView animate its expanding, during which rows have no
    // settled place. Other hints go to the base style.
    int styleHint(
        StyleHint hint, const QStyleOption *option, const QWidget *widget, QStyleHintReturn *data) const override
    {
        const int milliseconds = 200;
        return hint == SH_Widget_Animation_Duration ? milliseconds : QProxyStyle::styleHint(hint, option, widget, data);
    }
};

class FolderTreeTest : public ModelTestBase {
    Q_OBJECT

    void show(const QString &names, const QString &current = {})
    {
        // The folders have to exist before setPathname() looks for them, and names needs at least
        // one visible folder, or the wait for rows fails.
        make(names);
        tree = std::make_unique<MyFolderView>();
        model = tree->dirModel();
        tree->resize(400, 900);
        tree->setPathname(folder + current);
        tree->show();
        QTRY_COMPARE(tree->currentPathname(), folder + current);
        tree->expand(at(""));
        QTRY_VERIFY(model->rowCount(at("")) > 0);
        // Puts the test folder at the top, so the rows below it lie in the 900 pixels and
        // visualRect() gives points that can be clicked.
        tree->scrollTo(at(""), QAbstractItemView::PositionAtTop);
    }

    QModelIndex at(const QString &name) const { return model->indexForPathname(folder + name); }

    QString children() const
    {
        QStringList names;
        for (int row = 0; row < model->rowCount(at("")); ++row)
            names.append(model->folderName(model->index(row, 0, at(""))));
        return names.join(' ');
    }

    std::unique_ptr<MyFolderView> tree;
    // Taken from tree in show(). A test that builds its tree by itself leaves this null or stale,
    // so at() and children() are not for use there.
    MyDirModel *model = nullptr;

private slots:
    void init() { reset(); }
    void cleanup() { tree.reset(); }

    void followsTheDisk()
    {
        show("b10/ b2/ A/ A/inner/ .hidden/ file.jpg");
        QCOMPARE(children(), "A b2 b10");
        // b2 is empty, but that is known only after it has been looked into, hence the wait.
        QTRY_VERIFY(!model->hasChildren(model->index(1, 0, at(""))));
        QVERIFY(model->hasChildren(model->index(0, 0, at(""))));

        // A persistent index must follow its folder while b3 is inserted and b2 removed above it.
        const QPersistentModelIndex kept = at("b10");
        make("b3/ c/");
        QDir(folder + "b2").removeRecursively();
        QTRY_COMPARE(children(), "A b3 b10 c");
        QCOMPARE(model->pathname(kept), folder + "b10/");
        // A folder that was never opened
        const QPersistentModelIndex last = model->index(3, 0, at(""));
        QTRY_VERIFY(!model->hasChildren(last));
        make("c/first/");
        QTRY_VERIFY(model->hasChildren(last));
        tree->setShowHiddenFolder(true);
        QTRY_COMPARE(children(), ".hidden A b3 b10 c");
    }

    void followsAFolderThatNeverRests()
    {
        show("a/");
        // Writes every 50 milliseconds, so a tree that waited for the folder to fall quiet would
        // not list b.
        QTimer download;
        connect(&download, &QTimer::timeout, this, [this] { make("growing.part"); });
        download.start(50);
        make("b/");
        QTRY_COMPARE(children(), "a b");
    }

    void theTopListsTheDesktop()
    {
        show("a/");
        const QString desktop = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation) + '/';
        QStringList listed;
        connect(tree.get(), &MyFolderView::changeFolder, this, [&](const QString &path) {
            listed.append(path);
            tree->setPathname(path); // as the window does
        });
        const QModelIndex top = model->index(0);
        const auto click = [&](auto how) {
            tree->scrollTo(top);
            how(tree->viewport(), Qt::LeftButton, Qt::KeyboardModifiers(), tree->visualRect(top).center(), -1);
        };
        QVERIFY(QDir().mkpath(desktop));
        // mouseClick() is overloaded for widgets and windows and can't be passed by name, so a
        // generic lambda wraps it.
        click([](auto... a) { QTest::mouseClick(a...); });
        QCOMPARE(listed, QStringList(desktop));
        QCOMPARE(tree->currentIndex(), top);
        QCOMPARE(tree->currentPathname(), desktop);
        click([](auto... a) { QTest::mouseDClick(a...); });
        QTRY_VERIFY(tree->isExpanded(top));
        // Lets pending events run and looks again, in case a later one folds the row up.
        QCoreApplication::processEvents();
        QVERIFY(tree->isExpanded(top));
    }

    void opensAtTheFolderInAStyleWithAnimations()
    {
        // Kept as a name, because setStyle() deletes the style it replaces.
        const QString usualStyle = QApplication::style()->objectName();
        const auto resetStyle = qScopeGuard([&] { QApplication::setStyle(usualStyle); });
        QApplication::setStyle(new AnimatedTrees(usualStyle));
        make("a/b/c/");
        tree = std::make_unique<MyFolderView>();
        tree->resize(400, 900);
        tree->setPathname(folder + "a/b/c/");
        tree->show();
        QTRY_COMPARE(tree->currentPathname(), folder + "a/b/c/");
        QTRY_VERIFY(tree->viewport()->rect().intersects(tree->visualRect(tree->currentIndex())));
        // The view goes while the animated style is still set, before the guard replaces it.
        tree.reset();
    }

    void aLowerPaneKeepsTheFolderInSight()
    {
        show("a/ b/ c/ d/ e/ f/ g/ h/", "h/");
        // A row that isn't laid out has an empty rectangle, which intersects nothing.
        const auto inSight = [this] { return tree->viewport()->rect().intersects(tree->visualRect(at("h"))); };
        QTRY_VERIFY(inSight());
        tree->resize(tree->width(), 80);
        QTRY_COMPARE(tree->height(), 80);
        QTRY_VERIFY(inSight());
    }

    void renamesCreatesAndDeletes()
    {
        show("a/ a/deep/ m/", "a/deep/");
        QVERIFY(!model->setData(at("a"), "m"));
        QVERIFY(!model->setData(at("a"), "../x"));
        // Spaces around the name are cut, and the current folder below follows: a/deep becomes
        // z/deep.
        QVERIFY(model->setData(at("a"), " z "));
        QCOMPARE(children(), "m z");
        QCOMPARE(tree->currentPathname(), folder + "z/deep/");
        make("z/deep/new/");
        QTRY_COMPARE(model->rowCount(tree->currentIndex()), 1);

        // Made past the model, so createFolder() has to find the number 1 taken and go on to 2.
        QVERIFY(QDir(folder).mkdir("New Folder 1"));
        QCOMPARE(model->folderName(model->createFolder(at(""))), "New Folder 2");
        QVERIFY(!model->canRename(model->indexForPathname("/")));

        QSignalSpy changed(tree.get(), &MyFolderView::changeFolder);
        QVERIFY(model->deleteFolder(at("z")));
        QVERIFY(!QFileInfo::exists(folder + "z"));
        QTRY_COMPARE(changed.size(), 1);
        // The current folder, z/deep, went with z, so the view moves up to the nearest folder
        // left.
        QCOMPARE(changed.first().first().toString(), folder);
    }

    void rightClickKeepsTheFolder()
    {
        show("a/ b/", "a/");
        QSignalSpy changed(tree.get(), &MyFolderView::changeFolder);
        QString inMenu;
        connect(tree.get(), &MyFolderView::contextMenu, this, [&] {
            inMenu = tree->currentPathname();
            tree->renameCurrent();
        });
        const QPoint pos = tree->visualRect(at("b")).center();
        // mouseClick() sends press and release but no context menu event, so that follows by hand.
        QTest::mouseClick(tree->viewport(), Qt::RightButton, {}, pos);
        QContextMenuEvent menu(QContextMenuEvent::Mouse, pos);
        QApplication::sendEvent(tree->viewport(), &menu);
        QCOMPARE(inMenu, folder + "b/");

        QWidget *editor = tree->indexWidget(at("b"));
        QVERIFY(editor);
        // The name is selected when the editor opens, so typing replaces b instead of adding to
        // it.
        QTest::keyClicks(editor, "c");
        QTest::keyClick(editor, Qt::Key_Return);
        QTRY_COMPARE(tree->currentPathname(), folder + "a/");
        QCOMPARE(onDisk(), "a c");
        QCOMPARE(changed.size(), 0);
    }

    void judgesDrags()
    {
        show("foo/ foo/in/ foobar/", "foo/in/");
        // foo is dragged: its parent, where it already is, itself and its own subfolder refuse it.
        // foobar merely begins with the same letters and takes it, so comparing paths as bare
        // prefixes would go wrong.
        const struct {
            const char *target;
            Qt::KeyboardModifiers keys;
            Qt::DropAction action;
        } cases[] = {
            { "", {}, Qt::IgnoreAction },
            { "foo", {}, Qt::IgnoreAction },
            { "foo/in", {}, Qt::IgnoreAction },
            { "foobar", {}, Qt::MoveAction },
            { "foobar", Qt::ControlModifier, Qt::CopyAction },
        };
        QMimeData data;
        data.setUrls({ QUrl::fromLocalFile(folder + "foo") });
        for (const auto &c : cases) {
            const QPoint pos = tree->visualRect(at(c.target)).center();
            QDragEnterEvent enter(pos, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, c.keys);
            QDragMoveEvent move(pos, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, c.keys);
            QApplication::sendEvent(tree->viewport(), &enter);
            QApplication::sendEvent(tree->viewport(), &move);
            QCOMPARE(move.isAccepted() ? move.dropAction() : Qt::IgnoreAction, c.action);
        }
    }

    void foldersMoveAfterAQuestion()
    {
        show("bar/ foo/ foo/x.jpg from/ from/y.jpg");
        QString question;
        bool agrees = false;
        QObject scope;
        testing::whileShown<QMessageBox>(&scope, [&](QMessageBox *box) {
            question = box->text().trimmed();
            box->button(agrees ? QMessageBox::Yes : QMessageBox::No)->click();
        });
        const auto drop = [&](const QString &name) {
            QMimeData data;
            data.setUrls({ QUrl::fromLocalFile(folder + name) });
            const QPoint pos = tree->visualRect(at("bar")).center();
            const Qt::DropActions actions = Qt::CopyAction | Qt::MoveAction;
            QDragEnterEvent enter(pos, actions, &data, Qt::LeftButton, {});
            QDragMoveEvent move(pos, actions, &data, Qt::LeftButton, {});
            QDropEvent drop(pos, actions, &data, Qt::LeftButton, {});
            for (QEvent *event : std::initializer_list<QEvent *>{ &enter, &move, &drop })
                QApplication::sendEvent(tree->viewport(), event);
        };
        drop("from/y.jpg");
        QTRY_VERIFY(QFile::exists(folder + "bar/y.jpg"));
        // A single file moves without a question; the text is checked once the move is done.
        QCOMPARE(question, "");
        drop("foo");
        QCOMPARE(question, "Do you want to move \"foo\" into the folder \"bar\"?");
        QVERIFY(QFile::exists(folder + "foo/x.jpg"));
        agrees = true;
        drop("foo");
        QTRY_VERIFY(QFile::exists(folder + "bar/foo/x.jpg") && !QFile::exists(folder + "foo"));
    }

    void renameDialogKeepsNamesWhole()
    {
        // A dot in the folder, a dot that begins the name, a second dot and a colon are all to
        // leave the name as it was.
        for (const char *name : { "a.b.jpg", "plain", ".hidden", "Shot 12:30.png" }) {
            DlgRenameFile dialog;
            dialog.setName(QString("/some.where/") + name, false);
            QCOMPARE(dialog.newName(), name);
        }
    }
};

TEST_CLASS(FolderTreeTest)
#include "foldertree_test.moc"
