// A hasty user in the real main window, while another process (zchurn) keeps changing the folders.
// No command may touch a file that the user had not chosen, and at rest the list must equal the disk.
//
// VISTORIA_CHURN_STEPS lengthens it. VISTORIA_CHURN_SEED fixes the dice, but not which of the two
// processes comes first.
#include "browser/browserviewwindow.h"
#include "browser/browserwindow.h"
#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "platform/folderwatcher.h"
#include "tests/image/testimages.h"
#include "tests/support/desktop.h"
#include "tests/support/madefiles.h"
#include "tests/support/mainwindow.h"
#include "viewer/baseviewwindow.h"
#include "viewer/viewfilelist.h"
#include "views/filelist/mythumbview.h"
#include "views/info/previewinfo.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"

#include <QDirIterator>
#include <QProcess>
#include <QProgressBar>
#include <QRandomGenerator>

using namespace testing;

constexpr int usualSteps = 100, stepsBetweenRests = 200, mostTabs = 6, infoPanels = 7;

static const QByteArrayList browsingCommands = { "cmd_refreshThumb", "cmd_showRecursive", "cmd_viewAs1", "cmd_viewAs2",
    "cmd_viewAs3", "cmd_viewAs4", "cmd_viewAs5", "cmd_viewAs6", "cmd_viewAs7", "cmd_historyPrev", "cmd_historyNext",
    "cmd_fileNext", "cmd_fileLast", "cmd_open", "cmd_fullscreen", "cmd_rebuildThumb", "cmd_stop", "cmd_tagShowFiles",
    "cmd_updateDB" };
static const QByteArrayList viewingCommands = { "cmd_fileNext", "cmd_fileNext", "cmd_fileNext", "cmd_filePrevious",
    "cmd_fileFirst", "cmd_fileLast", "cmd_fileRandom", "cmd_zoomIn", "cmd_fullscreen" };
// Browser and viewer both have these.
static const QByteArrayList fileCommands = { "cmd_deleteFile", "cmd_moveFileTo", "cmd_copyFileTo", "cmd_renameFile",
    "cmd_clean", "cmd_rotate90", "cmd_lrotate90", "cmd_rating3", "cmd_rating0", "cmd_label2", "cmd_tag" };

// Backups and sidecars have the stem of their file.
static QString stemOf(const QString &path)
{
    return QFileInfo(path).baseName();
}

static QString describe(const QString &path, bool isFolder, qint64 size)
{
    return isFolder ? path : path + ' ' + QString::number(size);
}

static QStringList entriesOnDisk(const QString &folder, bool recursive)
{
    QStringList entries;
    const QDir::Filters kinds = recursive ? QDir::Files : QDir::AllEntries | QDir::NoDotAndDotDot;
    for (QDirIterator entry(folder, kinds, recursive ? QDirIterator::Subdirectories : QDirIterator::NoIteratorFlags);
         entry.hasNext();) {
        const QFileInfo file(entry.next());
        entries.append(describe(file.filePath(), file.isDir(), file.size()));
    }
    entries.sort();
    return entries;
}

static QStringList entriesOf(const ItemModel::Items &items, bool recursive)
{
    QStringList entries;
    for (const ItemData *item : items) {
        if (!item->isParentEntry() && !(recursive && item->isDir()))
            entries.append(describe(item->filePath(), item->isDir(), item->fileSize()));
    }
    entries.sort();
    return entries;
}

class ChurnTest : public MainWindowTestBase {
    Q_OBJECT

    QTemporaryDir scratch;
    const QString models = scratch.filePath("models/"), outbox = scratch.filePath("outbox/");
    const QString trash = qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files/";
    QString root;

    QRandomGenerator random;
    int serial = 0;
    QStringList chosen; // by the user, when the running command began
    QString typedName;
    QPointer<QWidget> dialogSeen;
    int filesTouched = 0, dialogsAnswered = 0;

    bool oneIn(int count) { return random.bounded(count) == 0; }

    template <class List>
    typename List::value_type oneOf(const List &list)
    {
        return list.isEmpty() ? typename List::value_type() : list.at(random.bounded(list.size()));
    }

    QString anyPath(QDir::Filter kind)
    {
        QStringList paths = kind == QDir::Dirs ? QStringList(root) : QStringList();
        for (QDirIterator entry(root, kind | QDir::NoDotAndDotDot, QDirIterator::Subdirectories); entry.hasNext();)
            paths.append(entry.next() + (kind == QDir::Dirs ? "/" : ""));
        return oneOf(paths);
    }

    MyThumbView *list() const { return pages->browser()->thumbView(); }

    AbstractViewWindow *viewerInFront() const
    {
        return pages->isBrowserFullScreen() ? pages->browserViewer()
                                            : qobject_cast<AbstractViewWindow *>(tabs->currentWidget());
    }

    QString addPhoto(const QString &folder)
    {
        const QString path = folder + QString("new%1.jpg").arg(++serial);
        QFile::copy(models + "small.jpg", path);
        return path;
    }

    // What the lists would do after two seconds of calm.
    void hurryWatchers()
    {
        for (ItemModel *model : window->findChildren<ItemModel *>()) {
            if (!model->findChild<platform::FolderWatcher *>()->directories().isEmpty())
                QMetaObject::invokeMethod(model, "onCheckFolder", Qt::QueuedConnection);
        }
    }

    // The worst moment: a file arrives beside the chosen ones, and one of these goes.
    void disturb()
    {
        const QString file = oneOf(chosen);
        if (!file.startsWith(root))
            return;
        addPhoto(QFileInfo(file).path() + '/');
        if (oneIn(2))
            QFile::remove(file);
    }

    void answer(QDialog *dialog)
    {
        ++dialogsAnswered;
        if (const auto *box = qobject_cast<QMessageBox *>(dialog)) {
            QList<QAbstractButton *> buttons = box->buttons();
            const auto refuses = [box](QAbstractButton *button) {
                return box->buttonRole(button) != QMessageBox::AcceptRole
                    && box->buttonRole(button) != QMessageBox::YesRole
                    && box->buttonRole(button) != QMessageBox::NoRole;
            };
            buttons.erase(std::remove_if(buttons.begin(), buttons.end(), refuses), buttons.end());
            if (!buttons.isEmpty() && !oneIn(8))
                return oneOf(buttons)->click();
        } else if (dialog->inherits("DlgFile")) {
            dialog->findChild<QComboBox *>("cbPath")->setEditText(outbox);
            return dialog->accept();
        } else if (dialog->inherits("DlgRenameFile")) {
            dialog->findChild<QLineEdit *>("leName")->setText(typedName);
            return dialog->accept();
        } else if (dialog->inherits("DlgClean")) {
            return dialog->accept();
        }
        dialog->close();
    }

    void lookForDialog()
    {
        auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        if (!dialog || dialog == dialogSeen || dialog->findChild<QProgressBar *>())
            return;
        dialogSeen = dialog;
        if (!oneIn(3))
            disturb();
        QTimer::singleShot(20, this, &ChurnTest::hurryWatchers);
        QTimer::singleShot(random.bounded(20, 100), dialog, [this, dialog] {
            dialogSeen = nullptr;
            if (dialog == QApplication::activeModalWidget())
                answer(dialog);
        });
    }

    void chooseInBrowser()
    {
        const ItemModel *model = list()->model();
        QStringList paths;
        for (int count = random.bounded(1, 4); count > 0; --count) {
            const ItemData *item = oneOf(model->visibleItems());
            if (item && !item->isParentEntry() && (!item->isDir() || oneIn(4)))
                paths.append(item->filePath());
        }
        if (paths.isEmpty())
            return;
        list()->selectFilename(paths.first());
        if (oneIn(3))
            list()->selectionModel()->selectFiles(paths);
    }

    QStringList chosenInBrowser() const
    {
        const SelectionSource source = list()->selectionSource();
        return source.filePaths(SelectionSource::Selected | SelectionSource::WithFolders)
            + (source.hasTaggedGroup() ? source.filePaths(SelectionSource::Tagged) : QStringList());
    }

    // Runs the command, at once or out of a menu that stays open for a while.
    void trigger(MainMenu *menu, const QByteArray &command, bool byMenu)
    {
        const QPointer<QAction> action = menu->action(command);
        QVERIFY2(action, command);
        if (byMenu) {
            const std::unique_ptr<QMenu> popup(new QMenu);
            popup->addAction(action);
            popup->popup(window->geometry().center());
            disturb();
            QTest::qWait(20);
            hurryWatchers();
            QTest::qWait(20);
            // Something else has come up and taken the menu away.
            if (!popup->isVisible())
                return;
        }
        if (action)
            action->trigger();
    }

    QStringList takeFilesFrom(const QString &folder) const
    {
        const QStringList names = QDir(folder).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
        QDir(folder).removeRecursively();
        QDir().mkpath(folder);
        return names;
    }

    void runFileCommand(MainMenu *menu, ItemModel *model, const QByteArray &command, bool byMenu)
    {
        if (!model || !std::all_of(chosen.begin(), chosen.end(), [&](auto &path) { return path.startsWith(root); }))
            return;
        const QString page = viewerInFront() ? viewerInFront()->metaObject()->className() : "BrowserWindow";
        QStringList stems, touched;
        for (const QString &path : qAsConst(chosen))
            stems.append(stemOf(path));
        typedName = QString("typed%1").arg(++serial);
        QObject listener;
        const auto note = [&](const QString &, const QStringList &paths) { touched += paths; };
        connect(model, &ItemModel::fileChanged, &listener, note);
        connect(model, &ItemModel::dbDataChanged, &listener, note);
        connect(model, &ItemModel::itemRenamed, &listener, [&](int, const QString &path) { touched += path; });
        trigger(menu, command, byMenu);

        touched += takeFilesFrom(trash) + takeFilesFrom(outbox);
        filesTouched += touched.size();
        for (const QString &path : qAsConst(touched)) {
            const QString failure = QString("%1%2 of %3 took %4 for %5")
                                        .arg(command, byMenu ? " in a menu" : "", page, stemOf(path), stems.join(' '));
            QVERIFY2(stems.contains(stemOf(path)), qPrintable(failure));
        }
    }

    void useBrowser()
    {
        ItemModel *model = list()->model();
        switch (random.bounded(12)) {
        case 0:
            return list()->setSort(random.bounded(int(ItemModel::ColumnCount)),
                oneIn(2) ? MyThumbView::Ascending : MyThumbView::Descending);
        case 1:
            return oneIn(2) ? model->setTextFilter(oneIn(2) ? "1" : "")
                            : model->setQuickRatingFilter(1, oneIn(2) ? 1 : -1);
        case 2:
            return list()->setFilterFlags(oneOf(QList<int>{ 0, 1, 5, 5, 5, 7, 11 }), 0);
        case 3:
            pages->browser()->previewInfo()->setCurrentTab(random.bounded(infoPanels));
            [[fallthrough]];
        case 4:
            return chooseInBrowser();
        case 5:
        case 6:
        case 7:
            chooseInBrowser();
            chosen = chosenInBrowser();
            window->activateWindow();
            list()->currentView()->setFocus();
            return runFileCommand(pages->browser()->mainMenu(), model, oneOf(fileCommands), oneIn(3));
        default:
            return trigger(pages->browser()->mainMenu(), oneOf(browsingCommands), false);
        }
    }

    void useViewer(AbstractViewWindow *viewer)
    {
        if (!oneIn(3))
            return trigger(viewer->commands(), oneOf(viewingCommands), false);
        chosen = QStringList(viewer->currentFilename());
        runFileCommand(viewer->commands(), viewer->files()->model(), oneOf(fileCommands), oneIn(3));
    }

    // The user never leaves the scratch folder.
    bool isBrowserAtHome() const
    {
        return pages->browser() && (!list()->model()->showsFolder() || list()->pathname().startsWith(root));
    }

    void takeStep()
    {
        chosen.clear();
        const int dice = random.bounded(20);
        AbstractViewWindow *viewer = viewerInFront();
        if (dice < 2) {
            pages->browse(anyPath(QDir::Dirs));
        } else if (dice == 2) {
            pages->open(anyPath(QDir::Files), oneIn(2));
        } else if (dice == 3 || tabs->count() > mostTabs) {
            if (tabs->count() > 1)
                pages->closePage(tabs->page(random.bounded(tabs->count())));
        } else if (dice == 4 && !pages->isBrowserFullScreen() && !(viewer && viewer->isFullScreenMode())) {
            tabs->setCurrentIndex(random.bounded(tabs->count()));
        } else if (dice < 8) {
            hurryWatchers();
        } else if (viewer) {
            useViewer(viewer);
        } else if (isBrowserAtHome()) {
            useBrowser();
        } else {
            pages->browse(root);
        }
    }

    // As in the program: outside any loop, deleteLater would not wait for the dialogs that follow.
    void takeStepInEventLoop()
    {
        QEventLoop loop;
        QTimer::singleShot(0, &loop, [&] {
            // A message may have come first, and no user gets past it.
            if (!QApplication::activeModalWidget())
                takeStep();
            QTimer::singleShot(oneIn(20) ? 200 : random.bounded(10), &loop, &QEventLoop::quit);
        });
        loop.exec();
    }

    // The other process stands still. A folder that is gone keeps its rows, so it proves nothing.
    void compareListWithDisk()
    {
        if (!isBrowserAtHome() || !list()->model()->showsFolder() || !QFileInfo::exists(list()->pathname()))
            pages->browse(root);
        QTRY_VERIFY(list()->model()->showsFolder());
        ItemModel *model = list()->model();
        // While one of its own commands runs, a list does not listen to the disk.
        addPhoto(model->pathname());
        // Asked each time: the last change of folder may still be waiting for the tree.
        const auto recursive = [model] { return model->mode() == ItemModel::SubfoldersMode; };
        QTRY_COMPARE(entriesOf(model->allItems(), recursive()), entriesOnDisk(model->pathname(), recursive()));

        const ItemModel::Items rows = model->visibleItems();
        QCOMPARE(QSet<ItemData *>(rows.begin(), rows.end()).size(), rows.size());
        for (ItemData *item : rows)
            QVERIFY(model->allItems().contains(item));
    }

private slots:
    void initTestCase()
    {
        QVERIFY(QDir().mkpath(outbox));
        QVERIFY(writeJpeg(models + "small.jpg", noise(100, 75), 6));
        // Most are cheap, so that the steps follow each other quickly.
        for (int width = 64; width < 80; ++width)
            QVERIFY(writeJpeg(models + QString("small%1.jpg").arg(width), noise(width, 48)));
        QVERIFY(writeJpeg(models + "large.jpg", quadrants(1400, 1000))); // is loaded in the background
        QVERIFY(quadrants(300, 200).save(models + "picture.png"));
        QVERIFY(writeFile(models + "note.txt", "A few words"));
        for (const char *name : { "film.mp4", "animation.gif" })
            QVERIFY(ffmpeg({ "-f", "lavfi", "-i", "testsrc=d=2:s=160x120:r=10", models + name }));
        startServices();
        AppSettings::instance()->renameDialog = true;
        AppSettings::instance()->lastTab = false; // or the window would close with it
        MyThumbSettings::instance()->view.thumbnailFilter |= ItemData::ShowVideo;
    }

    void init()
    {
        root = scratch.filePath(QString("photos%1/").arg(++serial));
        QVERIFY(QDir().mkpath(root));
        openWindow();
        QVERIFY(QTest::qWaitForWindowActive(window.get(), patienceMs));
    }

    void cleanup() { window.reset(); }
    void cleanupTestCase() { services.reset(); }

    void newFileLeavesASelectionThatIsInUse_data()
    {
        QTest::addColumn<QString>("use");
        for (const char *use : { "none", "menu", "question", "name editor", "mouse button" })
            QTest::newRow(use) << use;
    }

    void newFileLeavesASelectionThatIsInUse()
    {
        QFETCH(QString, use);
        const QString old = addPhoto(root);
        pages->browse(old);
        QTRY_COMPARE(chosenInBrowser(), QStringList(old));
        QAbstractItemView *view = list()->currentView();
        QMenu menu;
        QMessageBox question(QMessageBox::Question, {}, {});
        if (use == "menu") {
            menu.addAction("Delete");
            menu.popup(window->geometry().center());
        } else if (use == "question") {
            question.show();
        } else if (use == "name editor") {
            view->edit(view->currentIndex());
            view->viewport()->findChild<QWidget *>()->setProperty("text", "half a na");
        } else if (use == "mouse button") {
            const QPoint thumbnail = view->visualRect(view->currentIndex()).center();
            QTest::mousePress(
                window->windowHandle(), Qt::LeftButton, {}, view->viewport()->mapTo(window.get(), thumbnail));
        }
        const QString arrived = addPhoto(root);
        list()->model()->checkContentOfCurrent();
        const QStringList selected = chosenInBrowser();
        const bool keptItsName = QFile::exists(old);
        if (use == "mouse button")
            QTest::mouseRelease(window->windowHandle(), Qt::LeftButton);
        QCOMPARE(selected, QStringList(use == "none" ? arrived : old));
        QVERIFY(keptItsName);
    }

    void viewerTakesNoOtherFileWhileAMenuIsOpen_data()
    {
        QTest::addColumn<bool>("damaged");
        QTest::addColumn<bool>("deleted");
        QTest::newRow("deleted picture") << false << true;
        QTest::newRow("deleted damaged file") << true << true;
        QTest::newRow("damaged file that the scan sorts out") << true << false;
    }

    void viewerTakesNoOtherFileWhileAMenuIsOpen()
    {
        QFETCH(bool, damaged);
        QFETCH(bool, deleted);
        const QString first = addPhoto(root), shown = addPhoto(root), next = addPhoto(root);
        QVERIFY(!damaged || writeFile(shown, "no picture"));
        pages->open(first);
        AbstractViewWindow *viewer = viewerInFront();
        viewer->onFileNext();
        QTRY_VERIFY(viewer->currentFilename() == shown && !viewer->view()->isLoading());
        QMenu menu;
        menu.addAction("Delete");
        menu.popup(window->geometry().center());
        ItemModel *model = viewer->files()->model();
        if (deleted) {
            QVERIFY(QFile::remove(shown));
            model->checkContentOfCurrent();
        } else {
            model->setThumbnailsEnabled(true);
        }
        QTRY_COMPARE(model->findRow(shown), -1);
        QCoreApplication::processEvents();
        QVERIFY(!viewer->currentItem());
        menu.close();
        QTRY_COMPARE(viewer->currentFilename(), next);
    }

    // The message about a file that vanished while it was loaded meets the closing of its empty viewer.
    void tabOutlivesItsMessage()
    {
        pages->browse(root);
        pages->open(addPhoto(root));
        const QPointer<AbstractViewWindow> viewer = viewerInFront();
        const QPointer<QMessageBox> message = new QMessageBox(viewer);
        message->show();
        viewer->closeView();
        QCoreApplication::processEvents();
        QCOMPARE(tabs->count(), 2);
        message->accept();
        QTRY_VERIFY(!viewer);
    }

    void tabClosedUnderItsMessageLivesUntilTheAnswer_data()
    {
        QTest::addColumn<bool>("byOpening");
        QTest::newRow("a queued request opens a tab, which closes the empty ones") << true;
        QTest::newRow("closed directly") << false;
    }

    // The message stands on the stack: deleting it with its parent would wreck the heap.
    void tabClosedUnderItsMessageLivesUntilTheAnswer()
    {
        QFETCH(bool, byOpening);
        pages->browse(root);
        QPointer<QWidget> page;
        bool closed = false, lived = false;
        QTimer user;
        connect(&user, &QTimer::timeout, this, [&] {
            QWidget *message = QApplication::activeModalWidget();
            if (message && !page) {
                page = message->parentWidget();
                byOpening ? pages->open(addPhoto(root), true) : pages->closePage(tabs->currentPage());
                closed = tabs->indexOf(page) < 0;
            } else if (message) {
                lived = true;
                message->close();
            }
        });
        user.start(10);
        pages->open(root + "vanished.jpg", true);
        QVERIFY(closed);
        QVERIFY(lived);
        QTRY_VERIFY(!page);
    }

    void secondInstanceWaitsForAnOpenDialog()
    {
        const QString shown = addPhoto(root), wanted = addPhoto(root);
        pages->open(shown);
        QMessageBox question(QMessageBox::Question, {}, {});
        question.show();
        window->singleInstanceMessage(1, encodeArguments({ "vistoria", wanted }));
        // The file would be opened after a few turns of the event loop.
        for (int turn = 0; turn < 10; ++turn)
            QCoreApplication::processEvents();
        QCOMPARE(tabs->currentPage()->currentFilename(), shown);
        question.accept();
        QTRY_COMPARE(tabs->currentPage()->currentFilename(), wanted);
    }

    void hastyUser()
    {
        const int steps = qEnvironmentVariable("VISTORIA_CHURN_STEPS", QString::number(usualSteps)).toInt();
        const QString seed = qEnvironmentVariable("VISTORIA_CHURN_SEED", "1");
        random.seed(seed.toUInt());
        QProcess other;
        other.start(programPath("zchurn"), { models, QDir(root).path(), seed });
        QVERIFY(other.waitForReadyRead(patienceMs));
        QTimer user;
        connect(&user, &QTimer::timeout, this, &ChurnTest::lookForDialog);
        user.start(10);

        pages->browse(root);
        for (int step = 1; step <= steps; ++step) {
            takeStepInEventLoop();
            if (QTest::currentTestFailed())
                return;
            QTRY_VERIFY(!QApplication::activeModalWidget());
            if (step % stepsBetweenRests == 0 || step == steps) {
                other.write("pause\n");
                QVERIFY(other.waitForReadyRead(patienceMs));
                compareListWithDisk();
                if (QTest::currentTestFailed())
                    return;
                other.write("go on\n");
                qInfo("%d steps, %d dialogs, %d files touched", step, dialogsAnswered, filesTouched);
            }
        }
        other.closeWriteChannel();
        QVERIFY(other.waitForFinished(patienceMs));
    }
};

TEST_CLASS(ChurnTest)
#include "churn_test.moc"
