// Gives every visible command of browser and viewer, and cancels what it opens. None may crash, end
// in a tool that is not built, or be without an effect in all scenes. A new command is found by
// itself; one that needs a special file or state gets a row in specialScenes.
//
// VISTORIA_SCENES, "browser" or "viewer", plays only the scenes with its commands, so that two processes can
// share the work.
// VISTORIA_COMMANDS=1 gives every command in every scene, and prints what each has done.
// VISTORIA_DISK_CALLS=/file lists what the window would wait for on a dead disk, with the callers. libdeaddisk.so must
// be preloaded, and TMPDIR lie below a folder "server".
#include "app/pagemanager.h"
#include "app/pagetabs.h"
#include "browser/browserwindow.h"
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "platform/clipboard.h"
#include "tests/app/commands/commandwalk.h"
#include "tests/app/commands/stage.h"
#include "tests/app/commands/witness.h"
#include "tests/image/testimages.h"
#include "viewer/abstractviewwindow.h"
#include "views/categories/categorysets.h"
#include "views/filelist/mythumbtreeview.h"
#include "views/filelist/mythumbview.h"
#include "views/folders/bookmarksmanager.h"
#include "views/folders/recentfilesmenu.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"

#include <QClipboard>
#include <QDockWidget>
#include <QPainter>
#include <QTreeView>

#include <sys/inotify.h>
#include <unistd.h>

using namespace testing;

// The pattern has to match the whole name that nameOf() builds, including "browser: " or "viewer:
// ". Keys of MyTabBar have no such prefix. The reason is for the reader alone.
static const struct {
    const char *pattern;
    const char *reason;
} exceptions[] = {
    { ".*/\\(none\\)|.*/Search in|.*/No Recent Searches", "headings and notes in a menu" },
    { "MyTabBar/key Alt\\+F[4-9]", "like Alt+F1, for more tabs than a scene has" },
    { "browser: BrowserWindow/key Space|viewer: MediaPlayerMDK/.*frame.*", "the media engine answers in its own time" },
};

// Serves as a scene of its own and as the second step of the cropping scene.
static void selectArea(Stage &stage)
{
    stage.view()->bitmapView()->setSelection({ 40, 30, 100, 70 });
    stage.viewer()->scheduleUpdate();
}

// Builds the preparation of a scene from commands given in order. The list is copied into the
// closure, since the scene tables keep it long after this call. Rotating, inverting and undoing,
// for example, leaves one edit in force and one taken back.
static std::function<void(Stage &)> after(const QByteArrayList &commands)
{
    return [commands](Stage &stage) {
        for (const QByteArray &command : commands)
            stage.trigger(command);
    };
}

static void copyImage(Stage &)
{
    // An image without a file, unlike the scene that puts a file on the clipboard.
    QApplication::clipboard()->setImage(quadrants(30, 20));
}

// The file comes last until the list is sorted again.
static void addFile(Stage &stage)
{
    QFile::copy(stage.path("nice.jpg"), stage.path("added.jpg"));
    // Asks for the check at once, so that the scene does not depend on when the list notices the
    // new file.
    stage.browser()->thumbView()->model()->checkContentOfCurrent();
}

static void showSubfolders(Stage &stage)
{
    // Has to come first: inner.png lies in a subfolder and can be selected only once the list
    // includes those.
    stage.trigger("cmd_showRecursive");
    stage.browser()->thumbView()->selectFilename(stage.path("sub/inner.png"));
}

static void enterArchive(Stage &stage)
{
    stage.browser()->thumbView()->setPathname(stage.path("sub/packed.zip"));
    // Entering the archive alone would leave the commands for files without one to work on.
    stage.browser()->thumbView()->selectionModel()->selectFirstFile();
}

static void openFromArchive(Stage &stage)
{
    // A model of its own lists the archive, so the viewer gets a path inside it without a browser
    // having gone there.
    ItemModel archive;
    archive.setPathname(stage.path("sub/packed.zip"));
    stage.viewer()->open(archive.visibleItems().last()->filePath(), &archive);
}

static void showDetails(Stage &stage)
{
    stage.trigger("cmd_viewAs7");
    // With one column hidden, the choice of columns is no longer complete, and there is something
    // to bring back.
    stage.browser()->thumbView()->detailsView()->hideColumn(ItemModel::SizeColumn);
}

// Answers the list that the dock shows.
static QAbstractItemView *showDock(Stage &stage, const char *name)
{
    auto *dock = stage.browser()->findChild<QDockWidget *>(name);
    // Both calls are needed: a shown dock can still lie behind the tab of another, where
    // visibleWidgets() leaves it out. After settling, the view inside can be searched for.
    dock->show();
    dock->raise();
    stage.settle();
    return dock->findChild<QTreeView *>();
}

static void makeCurrent(QAbstractItemView *view, const QString &text)
{
    const QAbstractItemModel *model = view->model();
    // Takes the first row at any depth that begins with the text. Without a hit, value(0) gives an
    // invalid index instead of reading past the end.
    const QModelIndex row
        = model->match(model->index(0, 0), Qt::DisplayRole, text, 1, Qt::MatchStartsWith | Qt::MatchRecursive).value(0);
    // Returns from this function only. The caller goes on, but the test is marked as failed.
    QVERIFY2(row.isValid(), qPrintable(text));
    // The context menu is asked for at the place of the current row, so the row has to be in
    // sight.
    view->scrollTo(row);
    // Makes the row current without selecting it. filterByCategory() relies on the difference.
    view->selectionModel()->setCurrentIndex(row, QItemSelectionModel::NoUpdate);
}

static void showFavorite(Stage &stage)
{
    QAbstractItemView *favorites = showDock(stage, "favoriteD");
    // Only into an empty list, so that repeated starts of the scene do not add a second "Home".
    if (!favorites->model()->rowCount(favorites->rootIndex()))
        BookmarksManager::instance()->addBookmark("Home", QDir::homePath());
    makeCurrent(favorites, "Home");
}

static int assignCategory(Stage &stage)
{
    // The tag "Family" has to exist in the catalog already; it is not created here, unlike the
    // album in showAlbum().
    const int id = CDB::instance()->getTagIdByLabel("Family");
    stage.browser()->thumbView()->setCategories({ id }, true);
    return id;
}

static void showCategories(Stage &stage)
{
    assignCategory(stage);
    makeCurrent(showDock(stage, "catD"), "Family");
}

static void showFilesOfCategory(Stage &stage)
{
    MyThumbView *list = stage.browser()->thumbView();
    const int id = assignCategory(stage);
    makeCurrent(showDock(stage, "categoryD"), "Family");
    list->showCatalogRequest(CatalogRequest({}, {}, { id }, false, false, CDB::OneFolder, stage.path()));
    // Comes last, as the request before it changes which files are listed.
    list->selectAll();
}

static void filterByCategory(Stage &stage)
{
    QAbstractItemView *filter = showDock(stage, "categoryD");
    makeCurrent(filter, "Friends");
    // Friends is selected, then Family becomes current without being selected. So the selected row
    // and the one whose menu opens are different.
    filter->selectionModel()->select(filter->currentIndex(), QItemSelectionModel::Select);
    makeCurrent(filter, "Family");
}

static void showCategorySets(Stage &stage)
{
    QByteArray layouts;
    // The stream holds the number 1 and a list with one pair, "Mine" with empty data. It is
    // written before the dock is shown, so the setting is in place when its widgets are first
    // used.
    QDataStream(&layouts, QIODevice::WriteOnly) << 1 << QList<QPair<QString, QByteArray>>{ { "Mine", {} } };
    AppSettings::instance()->settings().setValue("CatSets/layout", layouts);
    assignCategory(stage);
    showDock(stage, "setsD");
    stage.browser()->findChild<CategorySets *>()->findChild<QComboBox *>()->setCurrentIndex(1);
}

static void showAlbum(Stage &stage)
{
    // The album outlives the scene, so a later start finds it and adds no second one.
    if (CDB::instance()->getAlbumId("Holiday") < 0)
        CDB::instance()->addAlbum("Holiday");
    makeCurrent(showDock(stage, "categoryD"), "Holiday");
}

static void openCrookedPage(Stage &stage)
{
    QImage page(300, 400, QImage::Format_RGB32);
    page.fill(Qt::white);
    QPainter painter(&page);
    // Set before the bars are drawn, so all of them lean by 3 degrees. From 40 up to 320 in steps
    // of 20 that makes 15 dark lines on white, like a page of text laid on a scanner askew.
    painter.rotate(3);
    for (int y = 40; y < 340; y += 20)
        painter.fillRect(50, y, 200, 6, Qt::black);
    // Painting has to be finished before the image is read.
    painter.end();
    stage.viewer()->openBitmap("Page", Bitmap::fromImage(page));
}

static void openMoreTabs(Stage &stage)
{
    for (const char *name : { "other.jpg", "alpha.png", "icon.ico" })
        stage.pages()->open(stage.path(name), true);
}

// Every command is given in these.
static const QVector<Scene> commonScenes = {
    { "browser, no file", Scene::Browser, {} },
    { "browser, one file", Scene::Browser, { "nice.jpg" } },
    { "browser, several files", Scene::Browser, { "nice.jpg", "other.jpg", "alpha.png" } },
    { "viewer, no file", Scene::Viewer, {} },
    { "viewer, photo", Scene::Viewer, { "nice.jpg" } },
    { "viewer, selection", Scene::Viewer, { "nice.jpg" }, selectArea },
    { "viewer in full screen", Scene::ViewerInFullScreen, { "nice.jpg" } },
    { "browser in full screen", Scene::BrowserInFullScreen, { "nice.jpg" } },
    // What lies elsewhere than in a file of its own, or differs from it
    { "browser, archive", Scene::Browser, {}, enterArchive },
    { "viewer, image without a file", Scene::Viewer, { "nice.jpg" },
        [](Stage &stage) { stage.viewer()->openBitmap("New", Bitmap::fromImage(quadrants(60, 40))); } },
    { "viewer, file in an archive", Scene::Viewer, { "nice.jpg" }, openFromArchive },
    { "viewer, edited", Scene::Viewer, { "nice.jpg" }, after({ "cmd_rotate90", "cmd_negative", "cmd_undo" }) },
};

// In these, only the commands that have done nothing so far.
static const QVector<Scene> specialScenes = {
    { "browser, folder", Scene::Browser, { "sub" } },
    { "browser, first page", Scene::Browser, { "pages.dcx" }, after({ "cmd_pageFirst" }) },
    { "browser, last page", Scene::Browser, { "pages.dcx" }, after({ "cmd_pageLast" }) },
    { "browser, palette", Scene::Browser, { "palette.gif" } },
    { "browser, alpha", Scene::Browser, { "alpha.png" } },
    { "browser, marked", Scene::Browser, { "nice.jpg" }, after({ "cmd_rating3", "cmd_label2", "cmd_tag" }) },
    { "browser, file copied", Scene::Browser, {},
        [](Stage &stage) { platform::setClipboardFiles({ stage.path("sub/inner.png") }, false); } },
    { "browser, image copied", Scene::Browser, {}, copyImage },
    { "browser, come back", Scene::Browser, {}, after({ "cmd_upFolder", "cmd_historyPrev" }) },
    { "browser, typing a filter", Scene::Browser, {}, after({ "cmd_quickFilter" }) },
    { "browser, recent file", Scene::Browser, {},
        [](Stage &stage) { RecentFilesMenu::instance()->add(stage.path("nice.jpg")); } },
    { "browser, Shift held", Scene::Browser, { "nice.jpg" },
        [](Stage &stage) { QTest::keyPress(stage.mainWindow(), Qt::Key_F35, Qt::ShiftModifier); } },
    { "browser, subfolders", Scene::Browser, {}, showSubfolders },
    { "browser, sorted by size", Scene::Browser, {},
        [](Stage &stage) { stage.browser()->onSort(ItemModel::SizeColumn); } },
    { "browser, file added", Scene::Browser, {}, addFile },
    { "browser, details", Scene::Browser, { "nice.jpg" }, showDetails },
    { "browser, favourites", Scene::Browser, {}, showFavorite },
    { "browser, categories", Scene::Browser, { "nice.jpg" }, showCategories },
    { "browser, a category's files", Scene::Browser, { "nice.jpg" }, showFilesOfCategory },
    { "browser, filtered by a category", Scene::Browser, {}, filterByCategory },
    { "browser, category sets", Scene::Browser, { "nice.jpg" }, showCategorySets },
    { "browser, albums", Scene::Browser, {}, showAlbum },
    { "viewer, first page", Scene::Viewer, { "pages.dcx" }, after({ "cmd_pageFirst" }) },
    { "viewer, last page", Scene::Viewer, { "pages.dcx" }, after({ "cmd_pageLast" }) },
    { "viewer, animation", Scene::Viewer, { "animation.gif" } },
    { "viewer, icon", Scene::Viewer, { "icon.ico" } },
    { "viewer, palette", Scene::Viewer, { "palette.gif" } },
    { "viewer, alpha", Scene::Viewer, { "alpha.png" } },
    { "viewer, damaged file", Scene::Viewer, { "sub/cut.jpg" } },
    { "viewer, text", Scene::Viewer, { "readme.txt" } },
    { "viewer, marked", Scene::Viewer, { "nice.jpg" }, after({ "cmd_rating3", "cmd_label2" }) },
    { "viewer, image copied", Scene::Viewer, { "nice.jpg" }, copyImage },
    { "viewer, selection kept", Scene::Viewer, { "nice.jpg" },
        [](Stage &) { ViewSettings::instance()->savedSelection = QRect(8, 8, 50, 40); } },
    { "viewer, zoomed", Scene::Viewer, { "nice.jpg" }, after({ "cmd_zoom100", "cmd_zoomIn", "cmd_selectionImage" }) },
    { "viewer, cropping", Scene::Viewer, { "nice.jpg" },
        [](Stage &stage) {
            // The selection follows the command, so that it is made while cropping is under way.
            stage.trigger("cmd_crop");
            selectArea(stage);
        } },
    { "viewer, histogram", Scene::Viewer, { "nice.jpg" },
        [](Stage &stage) { stage.view()->bitmapView()->setHistogramVisible(true); } },
    { "viewer, crooked page", Scene::Viewer, { "nice.jpg" }, openCrookedPage },
    { "viewer, several tabs", Scene::Viewer, { "nice.jpg" }, openMoreTabs },
    { "viewer, film", Scene::Viewer, { "sub/film.mp4" } },
};

// The common scenes must come first: noneGoesWrong() tells the special ones by their index. The
// records keep pointers into this list, so it must not change while the test runs.
static const QVector<Scene> scenes = commonScenes + specialScenes;

// Files in the working directory with the names of what is shown from elsewhere: who opens or changes one has taken a
// bare name for a path.
class Namesakes {
public:
    Namesakes()
    {
        // Always written as JPEG, whatever the ending says. Only the names matter here.
        for (const char *name : { "nice.jpg", "baseline.jpg", "palette.gif", "New", "New.jpg" })
            quadrants(30, 20).save(folder.filePath(name), "JPG");
        QDir::setCurrent(folder.path());
        // Added after the files were written, so their creation is not reported. IN_OPEN is
        // included because mere reading also betrays a bare name used as a path. IN_ONLYDIR is no
        // event, but makes the call fail for anything except a folder.
        inotify_add_watch(queue, QFile::encodeName(folder.path()),
            IN_OPEN | IN_CREATE | IN_DELETE | IN_MOVE | IN_ATTRIB | IN_MODIFY | IN_ONLYDIR);
    }
    ~Namesakes() { close(queue); }

    // Since the last call
    QStringList touched()
    {
        QStringList names;
        alignas(inotify_event) char events[1 << 14];
        // The queue does not block: once it is empty, read() gives -1 and the loop ends. A call
        // returns whole events only, up to 16384 bytes of them.
        for (ssize_t size; (size = read(queue, events, sizeof events)) > 0;) {
            for (const char *place = events; place < events + size;) {
                const auto *event = reinterpret_cast<const inotify_event *>(place);
                // Events about the folder itself have no name.
                if (event->len)
                    names.append(event->name);
                // Events differ in length. The fixed part has 16 bytes, followed by len bytes of
                // padded name: with a len of 16, the next event begins 32 bytes further on.
                place += sizeof *event + event->len;
            }
        }
        // One access causes several events, such as opening and then modifying.
        names.removeDuplicates();
        return names;
    }

private:
    const QTemporaryDir folder;
    // IN_NONBLOCK lets touched() return when nothing has happened. IN_CLOEXEC keeps the queue out
    // of programs that a command may start.
    const int queue = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
};

// Global because a message handler is a plain function and has no object to keep this in.
static QStringList brokenConnections;
static QtMessageHandler nextHandler;

static void noteBrokenConnection(QtMsgType type, const QMessageLogContext &context, const QString &message)
{
    if (message.startsWith("QObject::connect") || message.startsWith("QMetaObject::invokeMethod"))
        brokenConnections.append(message);
    // All messages go on to the handler that was there before, including those noted here.
    nextHandler(type, context, message);
}

// noneGoesWrong() runs once for each scene and fills the records, and eachDoesSomething() judges
// them at the end. Qt Test runs the slots in the order of their declaration, so these two must not
// be swapped.
class EveryCommandTest : public QObject {
    Q_OBJECT

    struct Record {
        // Each scene in which the command was found, with its place and path there, for the second
        // try in eachDoesSomething().
        QVector<QPair<const Scene *, Command>> offers;
        bool enabled = false;
        bool effective = false;
    };

    // Only the presence of the variable counts; even the value 0 turns this on.
    const bool thorough = qEnvironmentVariableIsSet("VISTORIA_COMMANDS");
    const QString played = qEnvironmentVariable("VISTORIA_SCENES");
    std::unique_ptr<Stage> stage;
    std::unique_ptr<Witness> witness;
    Namesakes namesakes;
    QMap<QString, Record> records;
    QStringList faults;
    QStringList suspicions; // of the last attempt; faults if they come again after a new start

    static QString nameOf(const Scene &scene, const Command &command)
    {
        // The tab bar belongs to both kinds of page, so its commands share one record and need to
        // have an effect in only one of them.
        if (command.place.startsWith("MyTabBar"))
            return command.name;
        // Pages in full screen count as viewer, also those that come from the browser.
        // noneGoesWrong_data() divides the scenes in the same way.
        return (scene.page == Scene::Browser ? "browser: " : "viewer: ") + command.name;
    }

    static bool isExcepted(const QString &name)
    {
        return std::any_of(std::begin(exceptions), std::end(exceptions), [&](const auto &exception) {
            // The anchors enclose the whole pattern, so its alternatives each have to match the
            // full name.
            return QRegularExpression(QRegularExpression::anchoredPattern(exception.pattern)).match(name).hasMatch();
        });
    }

    // Lists the calls of the program, not of this test.
    static void listDiskCalls(bool on)
    {
        // Without the variable, the environment stays as it is.
        if (const QByteArray list = qgetenv("VISTORIA_DISK_CALLS"); !list.isEmpty())
            qputenv("DEAD_DISK_LOG", on ? list : "/dev/null");
    }

    Outcome giveAndJudge(const Scene &scene, const Command &command, int patience)
    {
        const QString name = nameOf(scene, command), contents = stage->contents();
        Record &record = records[name];
        // A command that has shown an effect once needs no further judging, which spares the wait
        // below.
        const bool judged = thorough || !record.effective;
        if (thorough)
            fprintf(stderr, "%s | %s | ", scene.name, qPrintable(command.name));

        // Before the command, as effects are what differs from this moment.
        witness->begin(judged);
        listDiskCalls(true);
        const Outcome outcome = give(stage->frontWindow(), command);
        // Waits only for what has really been given; anything else has ended already.
        const bool ended = outcome.result != Outcome::Given || stage->settle();
        listDiskCalls(false);
        QStringList effects;
        // Goes straight to the faults, without the second chance that suspicions get.
        if (!ended)
            faults.append(name + " never ends");
        if (outcome.result == Outcome::Given) {
            const QDeadlineTimer limit(patience);
            // Looks at least once, even with a patience of 0, and then every 20 ms. With 3000 that
            // makes up to about 150 looks. If nothing is judged, the effects stay empty and the
            // record keeps what it has.
            while (judged && (effects = witness->effects()).isEmpty() && !limit.hasExpired())
                QTest::qWait(20);
            record.enabled = true;
            record.effective |= !effects.isEmpty();
        }
        if (witness->hasCancelledDialog() && stage->contents() != contents)
            suspicions.append(name + " changes files although it is cancelled");
        // Called after each command, whatever its result, so that the accesses of one are not
        // blamed on the next.
        if (const QStringList touched = namesakes.touched(); !touched.isEmpty())
            suspicions.append(name + " touches a namesake of its picture: " + touched.join(' '));
        if (outcome.result == Outcome::KeyLost)
            suspicions.append(name + " does not answer to its key");

        // In the order of Outcome::Result. "nothing" stands for Given and is printed only if no
        // effect was seen.
        const char *const results[] = { "missing", "disabled", "nothing", "key lost" };
        if (thorough)
            fprintf(stderr, "%s\n", effects.isEmpty() ? results[outcome.result] : qPrintable(effects.join(", ")));
        return outcome;
    }

    Outcome::Result attempt(const Scene &scene, const Command &command, int patience = 0)
    {
        // Only the latest attempt counts. A second one therefore clears a suspicion that does not
        // come again.
        suspicions.clear();
        const Outcome outcome = giveAndJudge(scene, command, patience);
        // Also the chance for the choice that is ticked from the start.
        if (outcome.result == Outcome::Given && !outcome.opposite.name.isEmpty())
            giveAndJudge(scene, outcome.opposite, 0);
        // A disabled command has changed nothing, so the scene need not be restored. A missing one
        // still may have opened menus on the way.
        if (outcome.result != Outcome::Disabled && !stage->restore(scene))
            faults.append(nameOf(scene, command) + " leaves no way back");
        // The result of the command itself; that of its opposite goes only into the records and
        // lists.
        return outcome.result;
    }

public:
    EveryCommandTest()
    {
        // Milliseconds, so two hours, in place of Qt's usual five minutes. Set in the constructor
        // because the limit has to be there before the test functions run.
        if (thorough)
            qputenv("QTEST_FUNCTION_TIMEOUT", "7200000");
    }

private slots:
    void initTestCase()
    {
        // Installed before the stage is built, so that connections failing during its construction
        // are noted too.
        nextHandler = qInstallMessageHandler(noteBrokenConnection);
        stage = std::make_unique<Stage>();
        witness = std::make_unique<Witness>(*stage);
    }

    void cleanupTestCase()
    {
        // The witness refers to the stage and has to go first. The message handler is put back
        // last.
        witness.reset();
        stage.reset();
        qInstallMessageHandler(nextHandler);
    }

    void noneGoesWrong_data()
    {
        QTest::addColumn<int>("index");
        for (int i = 0; i < scenes.size(); ++i) {
            // Without a choice all scenes are played. With "viewer", both comparisons are false
            // for a viewer scene, so it is taken; with "browser", both are true for a browser
            // scene.
            if (played.isEmpty() || (played == "browser") == (scenes[i].page == Scene::Browser))
                QTest::newRow(scenes[i].name) << i;
        }
    }

    void noneGoesWrong()
    {
        QFETCH(int, index);
        const Scene &scene = scenes[index];
        QVERIFY(stage->start(scene));
        // Starts the list anew for this scene.
        faults = ambiguousKeys(stage->frontWindow());
        const QVector<Command> commands = findCommands(stage->frontWindow());
        // Looking for commands has opened menus and may have changed the window, so the scene is
        // brought back before anything is given.
        QVERIFY(stage->restore(scene));
        // Guards against a walk that finds nothing, with which the loop below would pass without
        // having tested anything.
        QVERIFY(std::any_of(commands.begin(), commands.end(), [](const Command &c) { return c.name == "cmd_open"; }));

        for (const Command &command : commands) {
            const QString name = nameOf(scene, command);
            // Noted even if the command is skipped next, so eachDoesSomething() knows all scenes
            // that offer it.
            records[name].offers.append({ &scene, command });
            // Applies only to the special scenes. In the common ones each command is given, even
            // if it has long shown an effect or is excepted.
            if ((records[name].effective || isExcepted(name)) && index >= commonScenes.size() && !thorough)
                continue;
            // An earlier command may have put a panel behind another, or still be writing its file.
            if (attempt(scene, command) == Outcome::Missing || !suspicions.isEmpty()) {
                // A new start instead of a restored scene. What is suspicious after it again
                // becomes a fault; a command that is missing again is let pass.
                QVERIFY(stage->start(scene));
                attempt(scene, command);
            }
            faults += suspicions;
        }
        // Emptied while being read, so that each broken connection is charged to one scene only.
        // The first scene also gets those from the building of the stage.
        faults += std::exchange(brokenConnections, {});
        QVERIFY2(faults.isEmpty(), qPrintable(faults.join('\n')));
    }

    void eachDoesSomething()
    {
        // Fails if this function is run alone, instead of passing with nothing to judge.
        QVERIFY2(!records.isEmpty(), "This judges what noneGoesWrong has seen");
        bool allDo = true;
        faults.clear();
        for (auto record = records.begin(); record != records.end(); ++record) {
            // Only viewers open further tabs.
            const bool isElsewhere = played == "browser" && record.key().startsWith("MyTabBar");
            if (record->effective || isElsewhere || isExcepted(record.key()))
                continue;
            // Once more, without what other commands have left behind, and with time for a slow machine.
            for (const auto &[scene, command] : qAsConst(record->offers)) {
                // Asked again for each scene, since the try before may have succeeded, and the
                // remaining ones can then be spared.
                if (!record->effective) {
                    QVERIFY(stage->start(*scene));
                    attempt(*scene, command, 3000);
                }
            }
            // Only a warning, so that the run goes on and names all idle commands before it fails
            // below. "is never enabled" hints at a scene that is lacking, "does nothing" at the
            // command or at what the witness can see.
            if (!record->effective)
                qWarning("%s %s", qPrintable(record.key()), record->enabled ? "does nothing" : "is never enabled");
            allDo &= record->effective;
        }
        QVERIFY(allDo);
        QVERIFY2(faults.isEmpty(), qPrintable(faults.join('\n')));
    }
};

TEST_CLASS(EveryCommandTest)
#include "everycommand_test.moc"
