// The real program on a full disk, in a read-only folder, and killed at every step of a change: each photo
// stays whole, each failure is shown, and the next start works.
//
// The full disk is a real one: a small tmpfs in a mount namespace of the test's own. Where the system
// grants none, those cases are skipped.
#include "settings/storedrecords.h"
#include "tests/endtoend/photosteps.h"
#include "tests/support/desktop.h"
#include "tests/support/madefiles.h"
#include "tests/support/programhome.h"
#include "tests/support/testing.h"

#include <QImageReader>

#include <csignal>
#include <linux/capability.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <unistd.h>

using namespace testing;

// A case makes photos in a private home, drives the program by keys, brings in a disk obstacle, a
// kill or a server that stops answering, and compares files and catalog rows with those taken
// before. BlockedFolder makes a folder refuse writes, and killAtEveryStep repeats a Change with
// the kill one step later in each run. startOnServer loads a library into the program that makes a
// disk fall silent while a mark file exists. initTestCase has to come first: it restarts the test
// in a mount namespace and gives up the rights that would override a read-only folder.
enum Obstacle { FullDisk, ReadOnlyFolder };
// QTest keeps the values of a data column in a QVariant, so addColumn and QFETCH need the enum
// known as a metatype.
Q_DECLARE_METATYPE(Obstacle)

static const char namespaceMark[] = "VISTORIA_TEST_MAY_MOUNT";
// Gives one string for a rated photo, such as "b.png 4", sorted by that string, so that a result
// can be compared with a fixed list. Unrated photos are absent from it.
static const char ratingsQuery[] = "SELECT Filename || ' ' || Rating FROM Images WHERE Rating > 0 ORDER BY 1";

// A process that has threads can't enter a user namespace, so the test begins anew inside.
static void restartInMountNamespace()
{
    // Root may make a mount namespace directly. Another user needs a user namespace around it, and
    // must keep the capabilities gained there through the exec, or the later mount() would be
    // refused.
    const QStringList options
        = geteuid() == 0 ? QStringList{ "--mount" } : QStringList{ "--mount", "--map-current-user", "--keep-caps" };
    // The mark outlives the exec and keeps the restarted test from restarting again without end.
    // The trial with "true" finds out beforehand whether the system permits it; if not, the test
    // goes on here without the mark, and BlockedFolder won't mount.
    if (qEnvironmentVariableIsSet(namespaceMark) || QProcess::execute("unshare", options + QStringList{ "true" }) != 0)
        return;
    qputenv(namespaceMark, "1");
    // Owns the bytes that the pointers below refer to, so it has to be complete before they are
    // taken, and to live until execvp.
    QByteArrayList words;
    for (const QString &word : QStringList{ "unshare" } + options + QCoreApplication::arguments())
        words.append(word.toLocal8Bit());
    std::vector<char *> arguments;
    for (QByteArray &word : words)
        arguments.push_back(word.data());
    // execvp finds the end of the arguments by this null pointer.
    arguments.push_back(nullptr);
    // Doesn't return when it succeeds. What follows runs after a failure, and then the mark has to
    // go, or BlockedFolder would try to mount outside a namespace of the test's own.
    execvp(arguments[0], arguments.data());
    qunsetenv(namespaceMark);
}

// Otherwise root, and the owner of a user namespace, could write into any folder.
static void makeChildrenObeyPermissions()
{
    // The bounding set limits what a program gains at exec. The test process keeps what it holds,
    // and its children start without the right to override permissions.
    prctl(PR_CAPBSET_DROP, CAP_DAC_OVERRIDE, 0, 0, 0);
    // Ambient capabilities, which --keep-caps has raised, pass to children without regard to the
    // bounding set, so they are cleared as well. The test's own effective set is untouched, and
    // mount() still works.
    prctl(PR_CAP_AMBIENT, PR_CAP_AMBIENT_CLEAR_ALL, 0, 0, 0);
}

// A question that opens together with a progress dialog may lose the keyboard to it for a moment.
static bool answerUntilGone(const QString &title, const QString &key)
{
    // The title serves as a pattern here and is compared literally below, so it must hold no
    // characters that are special in a regular expression.
    return activeWindowIs('^' + title + '$')
        && repeatUntil([&] { press(key); }, [&] { return activeTitle() != title; });
}

// Asks more than that the message has gone: a window of the program with " - Vistoria" at its end
// must be active again, so a second message in its place makes this false.
static bool dismiss(const QString &title)
{
    return answerUntilGone(title, "Escape") && activeWindowIs(" - Vistoria$");
}

// A folder that takes what the test puts into it, until it is blocked.
class BlockedFolder {
public:
    // The folder must exist already. A mounted disk hides what the folder held, so a case puts its
    // files in after this and before block(). Without the namespace mark nothing is mounted, and
    // block() then reports false for a full disk.
    BlockedFolder(const QString &path, Obstacle obstacle)
        : path(path)
        , obstacle(obstacle)
        , mounted(obstacle == FullDisk && qEnvironmentVariableIsSet(namespaceMark)
              && mount("none", QFile::encodeName(path), "tmpfs", 0, "size=4m") == 0)
    {
    }

    // Being local to a case, the object goes before cleanup() resets the home, so the disk is
    // unmounted and the folder writable by then. The detaching unmount succeeds even if a program
    // still has a file open there.
    ~BlockedFolder()
    {
        unblock();
        if (mounted)
            umount2(QFile::encodeName(path), MNT_DETACH);
    }

    // False when this system can't do it.
    bool block(int bytesLeft = 0)
    {
        // Permissions alone prove nothing, since a privileged process may write regardless. A
        // child is asked, because it has the same rights as the program under test: exit code 1
        // means not writable, while 0, or a failure to run "test", counts as not blocked.
        if (obstacle == ReadOnlyFolder) {
            return QFile::setPermissions(path, QFile::ReadOwner | QFile::ExeOwner)
                && QProcess::execute("test", { "-w", path }) == 1;
        }
        // Unbuffered, so that each write reaches the disk at once and its failure shows in the
        // loop below.
        if (!mounted || !filler.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
            return false;
        // The name goes but the space stays taken while the file is open. So the filler doesn't
        // turn up when a case compares the folder's contents, and closing it gives the room back.
        unlink(QFile::encodeName(filler.fileName()));
        // Pieces of 64 KiB. A write that fits in part still returns a positive count, so the loop
        // ends when not one more byte goes in.
        while (filler.write(QByteArray(1 << 16, 0)) > 0) {}
        // Gives back the wanted room from the end of the filler. With 0 the disk stays full; with
        // two pages of 4096 bytes the filler shrinks by 8192.
        return filler.resize(filler.size() - bytesLeft);
    }

    // Undoes either obstacle without asking which one it was. A case may call it before the
    // destructor does: closing a closed file and setting the same permissions again change
    // nothing.
    void unblock()
    {
        filler.close();
        QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }

private:
    // Declared before filler, whose initializer builds its name from it.
    const QString path;
    const Obstacle obstacle;
    // Tells block() whether there is a small disk to fill, and the destructor whether there is one
    // to unmount. False for a read-only folder.
    const bool mounted;
    QFile filler{ path + "/filler" };
};

// QSKIP returns from the function it stands in, so this belongs directly into a test function, not
// into a helper. The variable arguments let a condition contain commas.
#define BLOCK_OR_SKIP(...)                                                                                             \
    if (!(__VA_ARGS__))                                                                                                \
    QSKIP("This system lets the test neither mount a small disk nor give up the right to write everywhere")

// Qt Test runs init() and cleanup() around each row of a case, so two rows share neither photos
// nor catalog nor settings.
class MishapsTest : public QObject {
    Q_OBJECT

    std::unique_ptr<ProgramHome> home;

    // Asked for anew at each use, since init() replaces the home and with it the path.
    QString photos() const { return home->filePath("photos"); }
    QStringList ratings() const { return catalogRows(home->catalogFile(), ratingsQuery); }

    // Rows for the cases that run once with each obstacle; they fetch the column by this name.
    static void addObstacles()
    {
        QTest::addColumn<Obstacle>("obstacle");
        QTest::newRow("full disk") << FullDisk;
        QTest::newRow("read-only folder") << ReadOnlyFolder;
    }

    // A child takes its environment at the start, so LD_PRELOAD is set just around it; otherwise
    // programs started later would load the library too. KILL_SWITCH names a file that
    // killAtEveryStep writes when the kill may come.
    QProcess *startKillable(const QStringList &arguments)
    {
        qputenv("KILL_SWITCH", QFile::encodeName(home->filePath("switch")));
        qputenv("LD_PRELOAD", QFile::encodeName(programPath("libkillswitch.so")));
        QProcess *program = home->start(arguments);
        qunsetenv("LD_PRELOAD");
        return program;
    }

    QString server() const { return home->filePath("server"); }
    QString deathMark() const { return home->filePath("dead"); } // while it exists, the server doesn't answer

    // The library and the patience are changed just for this one start, and put back for programs
    // started later. The log "calls" is read by aDeadServerHoldsNobodyUp. The server answers until
    // a case writes the death mark.
    QProcess *startOnServer(const QString &place, const QString &workingFolder = "server")
    {
        qputenv("DEAD_DISK", QFile::encodeName(deathMark()));
        qputenv("DEAD_DISK_LOG", QFile::encodeName(home->filePath("calls")));
        qputenv("LD_PRELOAD", QFile::encodeName(programPath("libdeaddisk.so")));
        const QByteArray patience = qgetenv("VISTORIA_DISK_PATIENCE");
        qunsetenv("VISTORIA_DISK_PATIENCE"); // it has as much as for a user
        QProcess *program = home->start({ place }, workingFolder);
        qputenv("VISTORIA_DISK_PATIENCE", patience);
        qunsetenv("LD_PRELOAD");
        return program;
    }

    // Cases fill the first two members in braces and assign the functions afterwards, so the order
    // of the members matters. prepare runs before the kill is armed, begin after it, and check
    // when the program has ended. isDone is polled, and must bear being called again and again.
    struct Change {
        QString pathPart; // of the files whose steps count
        QStringList arguments;
        std::function<bool()> prepare, begin, isDone;
        // Judges what a run has left, and puts the files back as they were.
        std::function<void()> check;
    };

    // One run for each step, until the program gets through. Each run is also the start after a kill.
    void killAtEveryStep(const Change &change)
    {
        // There is no upper limit, as the number of steps isn't known beforehand. The loop ends
        // with the first run that isn't killed, or with a failure.
        for (int step = 1;; ++step) {
            QProcess *program = startKillable(change.arguments);
            const auto isDead = [program] { return program->state() == QProcess::NotRunning; };
            QVERIFY(change.prepare());
            // Written after prepare, so that the kill falls into the change and not into the start
            // or the selection. The third run of a save, for example, writes "3 /photos/".
            QVERIFY(writeFile(home->filePath("switch"), QByteArray::number(step) + ' ' + change.pathPart.toUtf8()));
            QVERIFY(change.begin());
            // Either end will do here: the kill has struck, or the change is complete. A program
            // that does neither in time fails the case.
            QVERIFY(eventually([&] { return isDead() || change.isDone(); }));
            // Disarms the kill before the program is asked to quit, so that the steps counted are
            // those of the change.
            QVERIFY(QFile::remove(home->filePath("switch")));
            const auto quit = [&] {
                change.isDone(); // which also closes a message that comes late
                press("ctrl+q");
            };
            QVERIFY(repeatUntil(quit, isDead));
            const bool killed = program->exitStatus() == QProcess::CrashExit;
            // On Unix Qt gives the signal's number as the exit code after a crash. So a kill, 9,
            // passes, while a segmentation fault, 11, fails the case instead of being taken for
            // the switch's work.
            QCOMPARE(program->exitCode(), killed ? SIGKILL : 0);
            // A path part that matches nothing would let the first run get through unharmed, and
            // the case would pass without having tested a kill. At least three kills are asked
            // for.
            QVERIFY2(killed || step > 3, "the switch misses the program's steps");
            change.check();
            // A failed QVERIFY in check() leaves just that function, so the failure has to be
            // asked for here; otherwise the next run would begin with files that haven't been put
            // back.
            if (!killed || QTest::currentTestFailed())
                return;
        }
    }

    // The photo "a.png" with its sidecar, rated 4 when the program runs.
    bool makePhotoWithSidecar()
    {
        // Of the three made photos c.png goes, which leaves a.png with a.xmp, and b.png without a
        // sidecar.
        return makePhotos(photos(), "png") && QFile::remove(photos() + "/c.png")
            && writeFile(photos() + "/a.xmp", "edits of a raw developer");
    }

    // Whether the folder holds all of it under that name, and the catalog its rating.
    bool hasWholePhoto(const QString &folder, const QString &name, const Contents &before) const
    {
        // A missing file gives empty contents here, which differ from those of the photo and of
        // the sidecar. Other files in the folder don't matter.
        const Contents files = contentsOf(folder);
        // Pathname ends with a slash, so the two columns together are a full path. That ties the
        // rating to this folder and name: a row that still points to the old place doesn't count.
        const QStringList rated = catalogRows(home->catalogFile(),
            "SELECT Pathname || Filename FROM Images JOIN Folders USING (FolderID) WHERE Rating = 4");
        return files.value(name + ".png") == before["a.png"] && files.value(name + ".xmp") == before["a.xmp"]
            && rated.contains(folder + '/' + name + ".png");
    }

    // The next run begins with a fresh folder and catalog.
    void putBack(const Contents &before, const QStringList &folders)
    {
        // Takes away whatever lies in the folders, half-written files and new names included. The
        // photos are written again afterwards, since their own folder may be among those emptied.
        for (const QString &folder : folders) {
            for (const QString &name : contentsOf(folder).keys())
                QVERIFY(QFile::remove(folder + '/' + name));
        }
        for (auto file = before.begin(); file != before.end(); ++file)
            QVERIFY(writeFile(photos() + '/' + file.key(), file.value()));
        // The journal has to go with its database, or SQLite could apply it to the new one. Either
        // may be absent, so the results aren't asked for.
        for (const char *name : { "Lumora.db", "Lumora.db-journal" })
            QFile::remove(home->catalogFile(name));
    }

    // Has to run before the program starts, which reads the settings then. The keys file binds the
    // command to a shortcut, and the folders are filled in beforehand, so that import() has just
    // to confirm the dialog.
    void prepareImport(const QString &destination)
    {
        QVERIFY(writeFile(home->filePath("import.keys"), "[Browser]\ncmd_import Ctrl+Alt+I\n"));
        home->set("Start/shortcut", home->filePath("import.keys"));
        home->set("ImportSort/srcFolder", QStringList{ photos() });
        home->set("ImportSort/dstFolder", QStringList{ destination });
        home->set("ImportSort/move", true);
    }

    // Needs what prepareImport has set. It takes no arguments, and so can serve as the begin of a
    // Change as it is.
    static bool import()
    {
        press("ctrl+alt+i");
        return answer("^Import and sort$", "Return");
    }

private slots:
    // In the restarted process the first call returns at once because of the mark. The rights are
    // given up after it, since the restart through unshare raises them anew.
    void initTestCase()
    {
        restartInMountNamespace();
        makeChildrenObeyPermissions();
        // The address sanitizer wants to be the first library.
        qputenv("ASAN_OPTIONS", qgetenv("ASAN_OPTIONS") + ":verify_asan_link_order=0");
    }

    void init() { home = std::make_unique<ProgramHome>(programPath("vistoria")); }
    void cleanup() { home.reset(); }

    void photosCannotBeWritten_data() { addObstacles(); }
    // Tries four changes on the blocked folder: a rating for the sidecar, a lossless rotation, a
    // deletion and the saving of an edit. Each has to end in a message, and afterwards the folder
    // must equal its snapshot.
    void photosCannotBeWritten()
    {
        QFETCH(Obstacle, obstacle);
        home->set("XMP/xmpRating", true);
        home->set("Keywords/updateSidecar", true);
        home->set("Keywords/sidecarJPEG", true);
        // Comes before the photos are made, since a disk mounted later would cover them.
        BlockedFolder folder(photos(), obstacle);
        QVERIFY(makePhotos(photos(), "jpg"));
        QProcess *program = home->start({ "." });
        QVERIFY(select(green));
        press("ctrl+1");
        QVERIFY(eventually([&] { return ratings() == QStringList{ "b.jpg 1" }; }));
        // The sidecar may be written later than the catalog. Without this wait the snapshot could
        // catch the folder before the sidecar is complete, and the comparison below would fail.
        QVERIFY(eventually([&] { return contentsOf(photos()).value("b.xmp").contains("Rating"); }));
        const Contents before = contentsOf(photos());
        BLOCK_OR_SKIP(folder.block());

        press("ctrl+3");
        QVERIFY(dismiss("Error"));
        press("ctrl+shift+r");
        QVERIFY(answer("^Lossless Operation$", "alt+y") && dismiss("Info"));
        press("Delete");
        QVERIFY(answer("^Delete items$", "alt+y") && dismiss("Error"));
        QVERIFY(select(red));
        press("Return");
        QVERIFY(activeWindowIs("^a.jpg") && viewerShows(red));
        press("shift+r");
        // The rotation shows in the viewer while the file stays as it was, so there is an unsaved
        // edit that the failing save must not lose.
        QVERIFY(viewerShows(red, photoSize.transposed()));
        press("ctrl+s");
        QVERIFY(answer("^Confirm Save$", "alt+y") && dismiss("Error"));
        QCOMPARE(contentsOf(photos()), before);

        // The edit is still there.
        folder.unblock();
        press("ctrl+s");
        QVERIFY(answer("^Confirm Save$", "alt+y"));
        // The reader takes the size from the file on disk, so the exchanged sides prove that the
        // second save has arrived there.
        QVERIFY(eventually([&] { return QImageReader(photos() + "/a.jpg").size() == photoSize.transposed(); }));
        QVERIFY(activeWindowIs("^a.jpg") && quits(program));
    }

    void moveFindsNoRoom_data() { addObstacles(); }
    // Two moves into the blocked folder: the red photo under a free name, and the green one over
    // an older file of the same name. Neither may change a file on either side.
    void moveFindsNoRoom()
    {
        QFETCH(Obstacle, obstacle);
        const QString card = home->filePath("card");
        QVERIFY(QDir().mkdir(card) && makePhotos(photos(), "png"));
        BlockedFolder folder(card, obstacle);
        // Has the name of the green photo, so that its move asks before it replaces. The failed
        // replacement must leave this older file whole.
        QVERIFY(writeFile(card + "/b.png", "the older one"));
        BLOCK_OR_SKIP(folder.block());
        const Contents before = contentsOf(photos()), onCard = contentsOf(card);

        QProcess *program = home->start({ "." });
        QVERIFY(select(red));
        press("ctrl+4");
        QVERIFY(transfer("alt+m", "^Move to$", card) && dismiss("Copy Warning"));
        QVERIFY(select(green) && transfer("alt+m", "^Move to$", card));
        QVERIFY(answerUntilGone("Vistoria", "alt+r") && dismiss("Copy Warning"));
        QVERIFY(quits(program));
        QCOMPARE(contentsOf(photos()), before);
        QCOMPARE(contentsOf(card), onCard);
        // The rated photo must still be listed under its old folder: a catalog that ran ahead of
        // the failed move would name the card.
        QCOMPARE(catalogRows(
                     home->catalogFile(), "SELECT Pathname FROM Images JOIN Folders USING (FolderID) WHERE Rating = 4"),
            QStringList{ photos() + '/' });
    }

    void importFindsNoRoom_data() { addObstacles(); }
    // Importing moves the files here, so the sources must outlive a copy that fails. The messages
    // come in a fixed order: the warning, the result of the import, and the dialog, which is still
    // open.
    void importFindsNoRoom()
    {
        QFETCH(Obstacle, obstacle);
        const QString library = home->filePath("library");
        QVERIFY(QDir().mkdir(library) && makePhotoWithSidecar());
        BlockedFolder folder(library, obstacle);
        prepareImport(library);
        BLOCK_OR_SKIP(folder.block());
        const Contents before = contentsOf(photos());

        QProcess *program = home->start({ "." });
        QVERIFY(select(red));
        press("ctrl+4");
        QVERIFY(import() && answerUntilGone("Copy Warning", "Escape"));
        QVERIFY(answerUntilGone("Import", "Return") && dismiss("Import and sort"));
        QVERIFY(quits(program));
        QVERIFY(hasWholePhoto(photos(), "a", before));
        QCOMPARE(contentsOf(photos()), before);
    }

    void catalogAndSettingsCannotBeWritten_data() { addObstacles(); }
    // Catalog and settings file lie in the same blocked folder, so one obstacle hits both. Three
    // runs follow each other: a good one that creates them, one that can't write, and a good one
    // again.
    void catalogAndSettingsCannotBeWritten()
    {
        QFETCH(Obstacle, obstacle);
        BlockedFolder folder(home->filePath("catalog"), obstacle);
        const QString ini = home->catalogFile("lumora.ini");
        const auto start = [&] { return home->startWithoutSettings({ "-ini", ini, "." }); };
        QVERIFY(QFile::copy(home->iniFile(), ini) && makePhotos(photos(), "png"));
        QProcess *program = start();
        QVERIFY(select(green));
        press("ctrl+4");
        QVERIFY(quits(program));
        const QByteArray settings = readFile(ini);
        BLOCK_OR_SKIP(folder.block());

        program = start();
        QVERIFY(select(red));
        press("ctrl+2");
        QVERIFY(dismiss("Catalog"));
        press("ctrl+q");
        // Quitting brings a message of its own, and after it the program must still end properly,
        // with the old settings byte for byte as they were.
        QVERIFY(answer("^Vistoria$", "Escape") && endsWell(program));
        QCOMPARE(readFile(ini), settings);

        folder.unblock();
        program = start();
        QVERIFY(select(violet));
        press("ctrl+5");
        QVERIFY(quits(program));
        // The rating 2 given while the folder was blocked is absent, the 4 from before it is kept,
        // and the 5 shows that the catalog takes changes again.
        QCOMPARE(ratings(), QStringList({ "b.png 4", "c.png 5" }));
    }

    // Without the program: how often that writes at its end is chance, and every second write finds room.
    void diskGetsFullInTheMiddleOfTheSettings()
    {
        BlockedFolder folder(home->filePath("catalog"), FullDisk);
        QSettings store(home->catalogFile("lumora.ini"), QSettings::IniFormat);
        // Writes a complete file first, so that the save that runs out of room has something to
        // lose.
        QVERIFY(saveSettingsRecords(store));
        const QByteArray settings = readFile(store.fileName());
        // One page for the lock file, and one for the beginning of the settings.
        BLOCK_OR_SKIP(folder.block(2 * getpagesize()));
        // Its result isn't judged: what counts is that the file still holds the earlier settings
        // in full.
        saveSettingsRecords(store);
        QCOMPARE(readFile(store.fileName()), settings);
    }

    // The waits put the ratings in order, 1 by the first instance, 2 by the second, 3 by the first
    // again. The last must neither be refused nor bring back a state without the second's rating.
    void twoInstancesShareOneCatalog()
    {
        QVERIFY(makePhotos(photos(), "png"));
        QProcess *first = home->start({ "." });
        QVERIFY(select(red));
        press("ctrl+1");
        QVERIFY(eventually([&] { return ratings() == QStringList{ "a.png 1" }; }));

        QProcess *second = home->start({ "b.png" });
        QVERIFY(activeWindowIs("^b.png") && viewerShows(green));
        press("ctrl+2");
        QVERIFY(eventually([&] { return ratings().contains("b.png 2"); }));
        // Killed, not quit, so it has no chance to tidy up. Its rating is in the catalog by now,
        // as the line above has waited for it.
        second->kill();

        QVERIFY(select(violet));
        press("ctrl+3");
        QVERIFY(quits(first));
        QCOMPARE(ratings(), QStringList({ "a.png 1", "b.png 2", "c.png 3" }));
    }

    void killedWhileSaving()
    {
        QVERIFY(makePhotos(photos(), "png"));
        const QString photo = photos() + "/a.png";
        const Contents before = contentsOf(photos());
        // PNG loses nothing, so the saved picture can be compared with this one pixel by pixel.
        const QImage turned = QImage(photo).transformed(QTransform().rotate(90));
        int runsWithLeftovers = 0;

        Change save{ "/photos/", { "a.png" }, {}, {}, {}, {} };
        save.prepare = [] {
            // The comma lets the key press stand within one condition: its own result isn't used,
            // and the view after it decides.
            return viewerShows(red) && activeWindowIs("^a.png")
                && (press("shift+r"), viewerShows(red, photoSize.transposed()));
        };
        save.begin = [] { return press("ctrl+s"), answer("^Confirm Save$", "alt+y"); };
        // A half-written or unreadable file gives an image that differs from this one, so it
        // doesn't pass for done.
        save.isDone = [&] { return QImage(photo) == turned; };
        save.check = [&] {
            // Either the old file to the last byte or the new picture in full; nothing between
            // them will do.
            QVERIFY(readFile(photo) == before["a.png"] || save.isDone());
            for (const QString &name : contentsOf(photos()).keys()) {
                if (before.contains(name))
                    continue;
                ++runsWithLeftovers;
                // The format is given, so that the picture is read as PNG whatever the leftover's
                // name looks like.
                QCOMPARE(QImage(photos() + '/' + name, "png"), turned);
                QVERIFY(QFile::remove(photos() + '/' + name));
            }
        };
        killAtEveryStep(save);
        // The new file needs a name of its own for the very last call, and has none before.
        QVERIFY(runsWithLeftovers <= 1);
    }

    // /dev/shm is a file system in memory, where a plain rename from the home's disk can't lead:
    // the move has to copy and delete. The other row stays within the home, where a rename is
    // possible.
    void killedWhileMoving_data()
    {
        QTest::addColumn<QString>("disk");
        QTest::newRow("to another disk") << "/dev/shm";
        QTest::newRow("to another folder") << QString();
    }

    void killedWhileMoving()
    {
        QFETCH(QString, disk);
        // The name makes the steps of both sides count.
        const QTemporaryDir target((disk.isEmpty() ? home->filePath(disk) : disk) + "/XXXXXX-photos");
        // Lets the sidecar go along with its photo, which isDone and check both rely on.
        home->set("Companion/useForOther", true);
        QVERIFY(target.isValid() && makePhotoWithSidecar());
        const Contents before = contentsOf(photos());

        // Without slashes, unlike in killedWhileSaving, since it has to match "/photos/" as well
        // as a target whose name ends in "-photos".
        Change move{ "photos", { "." }, {}, {}, {}, {} };
        move.prepare = [] { return select(red) && (press("ctrl+4"), true); };
        move.begin = [&] { return transfer("alt+m", "^Move to$", target.path()); };
        // Asks for both files. When the photo has gone and its sidecar hasn't, the move is still
        // under way.
        move.isDone = [&] { return !QFile::exists(photos() + "/a.png") && !QFile::exists(photos() + "/a.xmp"); };
        move.check = [&] {
            // The pair and its rating must be together at one of the two places: a photo here with
            // its sidecar there fails on both sides.
            QVERIFY(hasWholePhoto(photos(), "a", before) || hasWholePhoto(target.path(), "a", before));
            putBack(before, { photos(), target.path() });
        };
        killAtEveryStep(move);
    }

    void killedWhileImporting_data()
    {
        QTest::addColumn<QString>("disk");
        QTest::newRow("to another disk") << "/dev/shm";
        QTest::newRow("to another folder") << QString();
    }

    void killedWhileImporting()
    {
        QFETCH(QString, disk);
        const QTemporaryDir target((disk.isEmpty() ? home->filePath(disk) : disk) + "/XXXXXX-photos");
        QVERIFY(target.isValid() && makePhotoWithSidecar());
        prepareImport(target.path());
        const Contents before = contentsOf(photos());

        Change move{ "photos", { "." }, {}, {}, {}, {} };
        move.prepare = [] { return select(red) && (press("ctrl+4"), true); };
        move.begin = import;
        // An empty source means done. If files remain, the program's own window in front means to
        // go on waiting, and another window is a message, which gets an Escape before the next
        // look.
        move.isDone = [&] {
            if (!contentsOf(photos()).isEmpty() || activeTitle().endsWith("Vistoria"))
                return contentsOf(photos()).isEmpty();
            press("Escape");
            return false;
        };
        move.check = [&] {
            QVERIFY(hasWholePhoto(photos(), "a", before) || hasWholePhoto(target.path(), "a", before));
            putBack(before, { photos(), target.path() });
        };
        killAtEveryStep(move);
    }

    void killedWhileRenaming()
    {
        home->set("Companion/useForOther", true);
        home->set("Rename/useTemplate", true);
        // The number counts photos, not files: a.png and a.xmp both become new_1, and b.png
        // becomes new_2.
        home->set("Rename/template", QStringList{ "new_#" });
        QVERIFY(makePhotoWithSidecar());
        const Contents before = contentsOf(photos());

        Change rename{ "/photos/", { "." }, {}, {}, {}, {} };
        rename.prepare = [] { return select(red) && (press("ctrl+4"), true); };
        rename.begin = [] {
            press("ctrl+a");
            press("F2");
            // The list holds the sidecar, which follows by itself.
            return answerUntilGone("Companion renaming", "Return") && answer("^Batch rename", "Return");
        };
        // The names come sorted, so one comparison shows that the three new names are there and
        // that no old one is left.
        rename.isDone = [&] {
            return contentsOf(photos()).keys() == QStringList({ "new_1.png", "new_1.xmp", "new_2.png" });
        };
        rename.check = [&] {
            const auto isWhole
                = [&] { return hasWholePhoto(photos(), "a", before) || hasWholePhoto(photos(), "new_1", before); };
            QVERIFY(isWhole());
            // The next start leaves each file one name.
            const QProcess *next = home->start({ "." });
            // The folder held three files before. A kill in the middle may leave one of them under
            // its old and its new name, which makes four, until the program has taken one away.
            QVERIFY(eventually([&] { return contentsOf(photos()).size() == before.size(); }));
            QVERIFY(repeatUntil(
                [] {
                    press("Escape"); // what it has to tell
                    press("ctrl+q");
                },
                [&] { return next->state() == QProcess::NotRunning; }));
            // Judged again, since the tidying at the start must not have taken a name that the
            // photo or its sidecar still needed.
            QVERIFY(isWhole());
            putBack(before, { photos() });
        };
        killAtEveryStep(rename);
    }

    void killedWhileUpdatingTheCatalog()
    {
        QVERIFY(makePhotos(photos(), "png"));
        const QStringList before = { "b.png 4" }, after = { "a.png 2", "b.png 2", "c.png 2" };
        QProcess *program = home->start({ "." });
        // The thumbnails are waited for so that the three photos are known to the program. The run
        // leaves a rated b.png, and so a state before the change that can be told from an empty
        // catalog.
        QVERIFY(select(green) && hasThumbnails({ red, green, violet }));
        press("ctrl+4");
        QVERIFY(quits(program));

        // The test looks at copies, so that it is the program that has to mend what a kill has left.
        const auto inspect = [&](const char *query) {
            const QTemporaryDir copy;
            for (const char *name : { "Lumora.db", "Lumora.db-journal" })
                QFile::copy(home->catalogFile(name), copy.filePath(name));
            return catalogRows(copy.filePath("Lumora.db"), query);
        };
        // Part of the journal's path too, so the steps on both files count.
        Change rate{ "/Lumora.db", { "." }, {}, {}, {}, {} };
        rate.prepare = [] { return select(red); };
        rate.begin = [] { return press("ctrl+a"), press("ctrl+2"), true; };
        rate.isDone = [&] { return inspect(ratingsQuery) == after; };
        rate.check = [&] {
            // SQLite answers with the single row "ok" when it finds the database in order.
            QCOMPARE(inspect("PRAGMA integrity_check"), QStringList{ "ok" });
            // The three ratings belong to one change. A mixture, such as "a.png 2" beside "b.png
            // 4", would show that it was written in pieces.
            QVERIFY(inspect(ratingsQuery) == before || rate.isDone());
        };
        killAtEveryStep(rate);
        QCOMPARE(ratings(), after);
    }

    void aDeadServerHoldsNobodyUp_data()
    {
        QTest::addColumn<QString>("place"); // to open
        QTest::newRow("viewer") << "a.png";
        QTest::newRow("browser") << ".";
    }

    // The viewer or the browser must stay usable while the server is silent, and the log of calls
    // must be empty at the end. In the browser a move and a copy come first, so that their folders
    // have been used before the server falls silent.
    void aDeadServerHoldsNobodyUp()
    {
        QFETCH(QString, place);
        const QString copies = home->filePath("backup/server/copies"), moved = home->filePath("backup/server/moved");
        QVERIFY(
            QDir().mkpath(copies) && QDir().mkpath(moved) && QDir().mkpath(server()) && makePhotos(server(), "png"));
        QProcess *program = startOnServer(place);
        if (place == ".") {
            QVERIFY(hasThumbnails({ red, green, violet }) && select(red));
            QVERIFY(transfer("alt+m", "^Move to$", moved));
            QTRY_VERIFY(!QFile::exists(server() + "/a.png") && QFile::exists(moved + "/a.png"));
            QVERIFY(select(green));
            press("ctrl+a");
            QVERIFY(transfer("alt+c", "^Copy to$", copies));
            // The move above has taken a.png away, so selecting the rest copies two files.
            QTRY_COMPARE(QDir(copies).entryList(QDir::Files), QStringList({ "b.png", "c.png" }));
        } else {
            QVERIFY(activeWindowIs("^a.png") && viewerShows(red));
        }
        press("Right");
        // From here on the server doesn't answer. The keys that follow come without a wait between
        // them, as from somebody who goes on working.
        QVERIFY(writeFile(deathMark(), "."));
        press("Right");
        press("ctrl+4");
        press("Left");
        // Whatever has been asked for may show that it waits.
        QVERIFY(repeatUntil([] { press("Escape"); }, [] { return activeTitle().endsWith("Vistoria"); }));
        press("alt+f"); // with the recent files
        press("Escape");
        // What waits may also show that only now, and wants to be stopped first.
        QVERIFY(repeatUntil([] { press("Escape"), press("ctrl+q"); }, [=] { return !program->processId(); }));
        QVERIFY(endsWell(program));
        // The log itself serves as the message, so a failure shows which calls were written down.
        const QByteArray calls = readFile(home->filePath("calls"));
        QVERIFY2(calls.isEmpty(), calls);
    }

    // First, waiting work is given up by Escape and the server returns; then the program is told
    // to quit while a rating still waits. The photos are made in two folders, so that a second
    // program has some away from the silent server.
    void workOnADeadServerIsGivenUp()
    {
        home->set("XMP/xmpRating", true);
        QVERIFY(writeFile(home->filePath("update.keys"), "[Browser]\ncmd_updateDB Ctrl+Alt+U\n"));
        home->set("Start/shortcut", home->filePath("update.keys"));
        QVERIFY(QDir().mkpath(server()) && makePhotos(server(), "jpg") && makePhotos(home->filePath("photos"), "jpg"));
        home->set("Start/oneInstance", true);
        const Contents before = contentsOf(server());
        QProcess *program = startOnServer(".");
        QVERIFY(hasThumbnails({ red, green, violet }) && select(red));

        QVERIFY(writeFile(deathMark(), "."));
        // The message's own title is "Vistoria". Asking for " - Vistoria" with the dash keeps it
        // from passing for the program's main window.
        const auto giveUp = [](const char *command) {
            press(command);
            return activeWindowIs("^Vistoria$") // it tells that it waits
                && repeatUntil([] { press("Escape"); }, [] { return activeTitle().endsWith(" - Vistoria"); });
        };
        QVERIFY(giveUp("ctrl+shift+r") && giveUp("ctrl+alt+u"));
        press("ctrl+4"); // is to be written into the file, too, which the next command waits for
        QVERIFY(giveUp("ctrl+alt+u"));
        // The rating reached the catalog, although writing it into the file was given up.
        QCOMPARE(ratings(), QStringList{ "a.jpg 4" });
        QVERIFY(QFile::remove(deathMark()));
        QVERIFY(select(green));
        press("ctrl+3");
        QVERIFY(eventually([&] { return contentsOf(server())["b.jpg"].contains("Rating"); }));
        // The abandoned rating isn't written into the file when the server is back, while the new
        // one for b.jpg is.
        QCOMPARE(contentsOf(server())["a.jpg"], before["a.jpg"]);

        // Who quits while a rating waits for the server can start again at once, and finds the rating later.
        QVERIFY(select(violet) && writeFile(deathMark(), "."));
        press("ctrl+2");
        press("ctrl+q");
        QVERIFY(activeWindowIs("^Vistoria$"));
        // Started without the library and in the home's photos, while the first program still
        // waits. It must open a window of its own and end, not wait for the other.
        QProcess *next = home->start({ "a.jpg" });
        QVERIFY(activeWindowIs("^a.jpg") && quits(next));
        // The mark goes first: the program that is quitting can then finish its write and end, and
        // c.jpg holds the rating.
        QVERIFY(QFile::remove(deathMark()) && endsWell(program));
        QVERIFY(contentsOf(server())["c.jpg"].contains("Rating"));
    }

    // An import must not keep the catalog locked while it waits for a file on a silent server. The
    // test itself plays the other program that wants to write meanwhile.
    void anImportLeavesTheCatalogToOthers()
    {
        QVERIFY(writeFile(home->filePath("import.keys"), "[Browser]\ncmd_catalogImport Ctrl+Alt+I\n"));
        home->set("Start/shortcut", home->filePath("import.keys"));
        QVERIFY(QDir().mkpath(server()) && makePhotos(server(), "png") && makePhotos(photos(), "png"));
        const QString list = home->filePath("list.xml");
        const auto entry
            = [](const QString &path) { return "<File filename=\"" + path.toUtf8() + "\" rating=\"3\"/>"; };
        // The local photo is listed before the one on the server, so the import has an entry it
        // can deal with ahead of the one that makes it wait.
        QVERIFY(writeFile(list,
            "<Lumora_Catalog version=\"1.0\"><FileList>" + entry(photos() + "/a.png") + entry(server() + "/a.png")
                + "</FileList></Lumora_Catalog>"));
        QProcess *program = startOnServer(server(), "photos");
        QVERIFY(hasThumbnails({ red, green, violet }));
        QVERIFY(writeFile(deathMark(), "."));

        press("ctrl+alt+i");
        QVERIFY(activeWindowIs("^Categories file$"));
        type(list);
        press("Return");
        QVERIFY(answer("^Import$", "Return") && activeWindowIs("^Vistoria$"));
        // Sent while the import's waiting message is open. With the catalog locked this update
        // wouldn't get through, and the query below wouldn't find the colour 2 as the one value of
        // the rows.
        catalogRows(home->catalogFile(), "UPDATE Images SET Color=2");
        QCOMPARE(catalogRows(home->catalogFile(), "SELECT DISTINCT Color FROM Images"), QStringList("2"));
        QVERIFY(repeatUntil([] { press("Escape"); }, [] { return activeTitle().endsWith(" - Vistoria"); }));
        QVERIFY(quits(program));
    }
};

TEST_CLASS(MishapsTest)
#include "mishaps_test.moc"
