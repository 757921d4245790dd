/*
 * Tries the functions of the platform layer on the running Linux system: real files and links, the
 * trash, the clipboard, child processes, locales and a small script in place of a web browser.
 * QtTest calls the private slots one after another, and they share one temporary folder, where
 * makeFile puts what they need. Trash and thumbnails are looked for under XDG_DATA_HOME and
 * XDG_CACHE_HOME, so both must be set before the tests start. The clipboard, the default locale
 * and PATH belong to the whole process; the tests that change the locale or PATH put them back at
 * their end.
 */
#include "platform/clipboard.h"
#include "platform/components.h"
#include "platform/crash.h"
#include "platform/fileaddress.h"
#include "platform/filecopy.h"
#include "platform/filestamp.h"
#include "platform/folderlisting.h"
#include "platform/folderwatcher.h"
#include "platform/isolation.h"
#include "platform/logoutquestion.h"
#include "platform/module.h"
#include "platform/paths.h"
#include "platform/replacementfile.h"
#include "platform/shell.h"
#include "platform/text.h"
#include "platform/volumes.h"
#include "platform/webpage.h"
#include "platform/wholefile.h"
#include "tests/support/fulldisk.h"
#include "tests/support/testing.h"

#include <QClipboard>
#include <QCryptographicHash>
#include <QElapsedTimer>
#include <QMimeData>
#include <QTcpServer>
#include <QTcpSocket>
#include <QUrl>

#include <csignal>
#include <mutex>
#include <optional>
#include <pthread.h>
#include <thread>

using namespace platform;
using testing::readFile;
using testing::writeFile;

// One object serves the whole run, so a file that one test leaves in the folder is still there for
// the next. New tests need names that aren't taken yet.
class PlatformTest : public QObject {
    Q_OBJECT

    const QTemporaryDir folder{ QDir::homePath() + "/files-XXXXXX" };

    // Gives an empty path when the file couldn't be written, so that a test goes on with a name
    // that can't be mistaken for the file. The name may lead through subfolders, as
    // "case/photo.jpg" does.
    QString makeFile(const QString &name, const QByteArray &content = "x") const
    {
        const QString path = folder.filePath(name);
        return writeFile(path, content) ? path : QString();
    }

private slots:
    void temporaryFolderIsPrivate()
    {
        QVERIFY(QDir::tempPath().contains("/lumora-"));
        // Qt keeps the rights of the group in 0x70 and those of others in 0x07. A folder open to
        // its owner alone has 0x7700 and leaves 0 here, while one that others may read has 0x7755
        // and leaves 0x55.
        QCOMPARE(int(QFileInfo(QDir::tempPath()).permissions()) & 0x77, 0);
    }

    void namesDifferByCase()
    {
        const QString lower = makeFile("case/photo.jpg"), upper = makeFile("case/photo.JPG");
        // "linked" leads to the folder "case", so the same photo can be reached by two paths that
        // differ as texts.
        QVERIFY(QFile::link(folder.filePath("case"), folder.filePath("linked")));
        QVERIFY(!samePath(lower, upper));
        QVERIFY(samePath(lower, folder.filePath("linked/photo.jpg")));
        // Neither file exists. Two failed lookups must not count as the same file.
        QVERIFY(!samePath(folder.filePath("gone"), folder.filePath("lost")));

        // A folder counts as below itself, with or without a slash at its end. "/a/foobar" begins
        // with "/a/foo" but is no part of it, and "/a/foo/../x" is really "/a/x". An empty folder
        // name holds nothing.
        const struct {
            const char *path, *folder;
            bool below;
        } cases[] = { { "/a/foo/x", "/a/foo", true }, { "/a/foo", "/a/foo/", true }, { "/a/foobar", "/a/foo", false },
            { "/a/Foo/x", "/a/foo", false }, { "/a/foo/../x", "/a/foo", false }, { "/a", "/", true },
            { "/a", "", false } };
        for (const auto &c : cases)
            QVERIFY2(pathBelow(c.path, c.folder) == c.below, c.path);
    }

    // Start it with TMPDIR on a memory card to try the other half.
    void oneFileInTwoSpellings()
    {
        // Made in the system's temporary folder and not in the shared one, so that TMPDIR decides
        // which file system is tried.
        const QTemporaryDir directory;
        for (const QString name : { "Photo.JPG", "\u0130ZM\u0130R.JPG" }) {
            const QString lower = directory.filePath(name.toLower()), upper = directory.filePath(name);
            QVERIFY(writeFile(lower, "x"));
            // Only the lower-case name has been written so far. If the other spelling exists as
            // well, the file system ignores case.
            const bool ignoresCase = QFileInfo::exists(upper);
            // Where case matters, the file gets the second spelling as another name. Both
            // spellings now lead to one file on either kind of disk, so samePath holds below in
            // both cases, while sameEntry holds only where the two are one directory entry.
            QVERIFY(ignoresCase || addName(lower, upper, false));
            QCOMPARE(sameEntry(lower, upper), ignoresCase);
            QCOMPARE(outlasts(upper, lower), !ignoresCase);
            QVERIFY(samePath(lower, upper));
            QVERIFY(!outlasts(lower, lower) && sameEntry(lower, lower));
        }
    }

    void eachFileHasItsDates()
    {
        const FileFacts known = readFileFacts(makeFile("dated.jpg"));
        QVERIFY(known.created != FileFacts::noTime && known.modified != FileFacts::noTime);
        // The files in /proc have no time of birth, so the time of the last change has to stand in
        // for it.
        const FileFacts withoutBirth = readFileFacts("/proc/version");
        QCOMPARE(withoutBirth.created, withoutBirth.modified);
    }

    void backslashIsALetter()
    {
        const QString odd = makeFile("a\\b.jpg");
        // The same letter is treated in two ways: a name that exists with a backslash is kept,
        // while one that doesn't exist is taken for a path with the wrong separators.
        QCOMPARE(portablePath(odd), odd);
        QCOMPARE(portablePath(folder.filePath("c\\d.jpg")), folder.filePath("c/d.jpg"));
    }

    void trashTellsEachFileAndTakesLinksThemselves()
    {
        // The percent sign, the space and the quotes are letters that the trash has to escape in
        // its note, but not in the name of the file it keeps.
        const QString photo = makeFile("trash/100% \"a\".jpg", "pixels"), behindLink = makeFile("kept/b.jpg");
        const QString link = folder.filePath("trash/link");
        QVERIFY(QFile::link(folder.filePath("kept"), link));

        QVector<bool> done;
        // With a slash at its end the path of the link would lead into the folder "kept". The link
        // itself has to go and the photo behind it has to stay. The missing file makes the whole
        // call return false, yet the link after it is still dealt with, and done tells of the
        // three in the order they were given.
        QVERIFY(!moveToTrash({ photo, folder.filePath("missing"), link + '/' }, &done));
        QCOMPARE(done, (QVector<bool>{ true, false, true }));
        QVERIFY(existingPath(photo).isEmpty() && existingPath(link).isEmpty());
        QVERIFY(QFile::exists(behindLink));
        QCOMPARE(readFile(qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files/100% \"a\".jpg"), "pixels");
        QVERIFY(readFile(qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/info/100% \"a\".jpg.trashinfo")
                    .contains("/trash/100%25%20%22a%22.jpg\n"));
    }

    void trashTakesTheLongestNames()
    {
        // 251 letters and ".jpg" make 255 bytes, the longest name that the usual Linux file
        // systems take. The note's ".trashinfo" needs ten more, so the trash must shorten its own
        // name while the path inside the note stays complete.
        const QString photo = makeFile(QString("trash/%1.jpg").arg(QString(251, 'n')), "pixels");
        QVERIFY(moveToTrash({ photo }, nullptr));
        QVERIFY(existingPath(photo).isEmpty());
        const QDir notes(qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/info");
        const QStringList names = notes.entryList({ "nnn*.trashinfo" });
        QCOMPARE(names.size(), 1);
        QVERIFY(readFile(notes.filePath(names.first())).contains("/trash/" + QByteArray(251, 'n') + ".jpg\n"));
        // Without the ten letters of ".trashinfo" the name of the note is the name of the file it
        // belongs to.
        QCOMPARE(readFile(notes.filePath("../files/" + names.first().chopped(10))), "pixels");
    }

    void trashTakesNothingThatItCouldNotGiveBack()
    {
        const QString photo = makeFile("full.jpg", "pixels");
        // The FullDisk is a temporary that lives to the end of the whole expression. The comma
        // therefore lets moveToTrash run while the disk is full, and the disk is back to normal on
        // the next line.
        QVERIFY(!(testing::FullDisk(0), moveToTrash({ photo }, nullptr)));
        QCOMPARE(readFile(photo), "pixels");
        QVERIFY(!QFile::exists(qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/info/full.jpg.trashinfo"));

        // Another file lies where the trash would be made.
        const QString trash = qEnvironmentVariable("XDG_DATA_HOME") + "/Trash";
        // The real trash is set aside, with what earlier tests put there, and comes back under its
        // name at the end.
        QDir().rename(trash, trash + "-");
        QVERIFY(writeFile(trash, "no folder"));
        QVERIFY(!moveToTrash({ photo }, nullptr));
        QCOMPARE(readFile(photo), "pixels");
        // These are relative names: they would turn up in the current folder if the path of the
        // trash were lost on the way.
        QVERIFY(!QFile::exists("files") && !QFile::exists("info"));
        QVERIFY(QFile::remove(trash));
        QDir().rename(trash + "-", trash);
    }

    void stampsComeBackExactly()
    {
        const QString path = makeFile("stamp.jpg");
        // The unit is 100 nanoseconds, 10000 to the millisecond. The added 1234567 are 123.4567
        // milliseconds, so a time that went through whole milliseconds would lose its last four
        // digits.
        const quint64 modified = fileTime(QDateTime({ 2001, 2, 3 }, { 4, 5, 6 }, Qt::UTC)) + 1234567;
        QVERIFY(setFileTimes(path, modified + 7, modified));
        // A zero leaves the time of the last change as it is. The access time moves on from
        // modified + 7 to modified + 9.
        QVERIFY(setFileTimes(path, modified + 9, 0));
        QVERIFY(setFileAttributes(path, readOnlyFile));

        FileStamp stamp;
        QVERIFY(readFileStamp(path, &stamp));
        QCOMPARE(stamp.modified, modified);
        QCOMPARE(stamp.accessed, modified + 9);
        QCOMPARE(stamp.attributes, int(readOnlyFile));
        QCOMPARE(fileTime(QFileInfo(path).lastModified()), modified / 10000 * 10000); // whole milliseconds

        int error = 0;
        QVERIFY(!readFileStamp(folder.filePath("missing"), &stamp, &error));
        QCOMPARE(error, ENOENT);
        // The last name in the path decides, even with a slash behind it. A visible file in a
        // hidden folder isn't hidden itself, and ".." is no hidden name.
        QVERIFY(isHiddenFile("/a/.b/") && !isHiddenFile("/a/.b/c") && !isHiddenFile("/a/.."));
    }

    // "Best of/a.jpg" leads to a photo in the library.
    void onlyAChangeFollowsALink()
    {
        const QString link = folder.filePath("best/a.jpg"), photo = folder.filePath("library/a.jpg");
        // The three ways to write a file have to agree on what happens to a link, so each goes
        // through the same cases.
        const std::function<bool(const WriteAs &as)> ways[] = {
            [&](const WriteAs &as) { return writeWholeFile(link, as, "new"); },
            [&](const WriteAs &as) { return copyFile(makeFile("new.jpg", "new"), link, as); },
            [&](const WriteAs &as) {
                // The new content goes to a file of its own, and commit puts it in place. The &&
                // keeps a half-written file from being committed.
                ReplacementFile file(link, as);
                return writeFile(file.path(), "new") && file.commit() == PendingFile::Done;
            },
        };
        // A change goes through the link and reaches the photo, even if it has to be made anew.
        // Otherwise a plain file takes the place of the link and the photo stays as it was: "old",
        // or missing and thus read as empty.
        const struct {
            const char *photo; // null: it has gone
            bool isChange;
            const char *after;
        } cases[]
            = { { "old", true, "new" }, { "old", false, "old" }, { nullptr, true, "new" }, { nullptr, false, "" } };
        for (const auto &write : ways) {
            for (const auto &c : cases) {
                // Only here to make the folder "best", in which the link is put.
                makeFile("best/b.jpg");
                QFile::remove(link);
                QFile::remove(photo);
                QVERIFY(makeFile("library/b.jpg", "b") != "" && QFile::link("../library/a.jpg", link));
                if (c.photo)
                    makeFile("library/a.jpg", c.photo);
                // A name that is taken by a link isn't free for a new file, even if the link leads
                // nowhere.
                QVERIFY(!write(WriteAs::newFile()));
                QVERIFY(write(c.isChange ? WriteAs::thisFile(link) : WriteAs::thisName(link)));
                QCOMPARE(readFile(link), "new");
                QCOMPARE(readFile(photo), c.after);
                QCOMPARE(QFileInfo(link).isSymLink(), c.isChange);
            }
            // A folder's photos would no longer be found.
            QFile::remove(link);
            QVERIFY(QFile::link("../library", link) && !write(WriteAs::thisName(link)));
            QVERIFY(QFile::exists(link + "/b.jpg"));
        }
    }

    void theEndOfAWriteIsReported()
    {
        QFile file(makeFile("hot/new.jpg"));
        QVERIFY(file.open(QIODevice::WriteOnly));
        QVERIFY(isBeingWritten(file.fileName()));

        // The watcher starts when the file is already there and open, and nothing is written to it
        // afterwards. The closing alone has to cause the signal.
        FolderWatcher watcher;
        watcher.addPath(folder.filePath("hot"));
        QSignalSpy changed(&watcher, &FolderWatcher::directoryChanged);
        file.close();
        QVERIFY(changed.wait(testing::patienceMs));
        QVERIFY(!isBeingWritten(file.fileName()));
    }

    void aServersFolderIsLookedAt()
    {
        QFile file(makeFile("server/new.jpg"));
        QVERIFY(file.open(QIODevice::WriteOnly));
        const QString path = folder.filePath("server");
        // Looks are compared with one another here, without a signal from the system. The first
        // one counts as a change; a file that has grown since is held back, and the next look
        // reports it once its size has come to rest.
        FolderLook look;
        QVERIFY(look.hasChanged(path));
        QVERIFY(file.write("half") && file.flush());
        QVERIFY(!look.hasChanged(path));
        QVERIFY(look.hasChanged(path)); // it is whole
        QVERIFY(!look.hasChanged(path));
    }

    void crashReporterStartsWithoutAFork()
    {
        // Handlers given to pthread_atfork stay for the life of the process, so the flag must be
        // static. fork() would run this one first. In a crashed process such handlers could wait
        // for a lock that is never let go.
        static std::atomic<bool> forked = false;
        pthread_atfork([] { forked = true; }, nullptr, nullptr);
        const QString answer = folder.filePath("ä");
        // After -c the shell takes the next argument as $0 and the one after it as $1. The umlaut
        // and the two spaces show that arguments arrive unchanged.
        QVERIFY(startAfterCrash("/bin/sh", { "-c", "echo \"$1\" >\"$0\"", answer, "a  b" }));
        QTRY_COMPARE(readFile(answer), QByteArray("a  b\n"));
        QVERIFY(!forked);
        QVERIFY(!startAfterCrash(folder.filePath("none"), {}));
    }

    void isolatedWorkOutlivesALockHeldAtItsStart()
    {
        std::mutex mutex;
        // A copy of the process made now would have the mutex locked for good, since the thread
        // that holds it isn't copied with it. The work can then succeed only in a later start.
        std::unique_lock heldAtFirst(mutex);
        const QDeadlineTimer patience(60000);
        // Called while the work is waited for. The first call unlocks the mutex; the check keeps
        // the later ones from unlocking it again, which would throw. Its answer ends the waiting
        // after a minute.
        const auto letGo = [&] {
            if (heldAtFirst)
                heldAtFirst.unlock();
            return patience.hasExpired();
        };
        QVERIFY(platform::runIsolated([&] { return std::unique_lock(mutex).owns_lock(); }, 10, letGo));
    }

    void namesAreOrderedAsPeopleCount()
    {
        // Equal numbers go by their zeros, "1" before "01". The row of nines is too large for 64
        // bits, so digits can't simply be turned into an integer. "A10" comes after "a2b", as 10
        // is more than 2 and case doesn't count.
        const QStringList ordered = { "_a", "1", "01", "2", "10", "99999999999999999999999", "a", "a b", "a.jpg", "a2",
            "a02a", "a2b", "A10", "ab", "é" };
        for (int i = 0; i < ordered.size(); ++i) {
            // The 15 names make 105 pairs, and not just neighbours are compared: an order that
            // runs in a circle would show up here.
            for (int j = i + 1; j < ordered.size(); ++j)
                QVERIFY2(compareNames(ordered[i], ordered[j]) < 0, qPrintable(ordered[i] + " < " + ordered[j]));
        }
        QCOMPARE(compareNames("IMG_1", "img_1"), 0);
    }

    void namesAreOrderedAsInTheUsersLanguage()
    {
        // The same letters have different places: "Äpfel" stands among the words with A in German,
        // but behind "Zebra" in Swedish.
        const struct {
            const char *language;
            QStringList ordered;
        } cases[] = {
            { "de_DE",
                { "Ägypten", "Apfel.jpg", "äpfel.png", "Bild 2.jpg", "Bild 10.jpg", "DSC_1.dng", "DSC_1.jpg",
                    "DSC_1_edit.jpg", "Öl", "Zebra" } },
            { "en_US",
                { "1 Start", "1.1 Alps", "1.1.1 Lake", "1.2 Coast", "2 End", "2024.05", "2024.05.12 Wedding",
                    "2024.06" } },
            { "sv_SE", { "Apfel", "Zebra", "Äpfel", "Öl" } },
        };
        const QLocale before;
        for (const auto &c : cases) {
            // compareNames takes no locale, so the language can reach it only through the default
            // one.
            QLocale::setDefault(QLocale(c.language));
            for (int i = 1; i < c.ordered.size(); ++i) {
                const QString &a = c.ordered[i - 1], &b = c.ordered[i];
                QVERIFY2(compareNames(a, b) < 0 && compareNames(b, a) > 0, qPrintable(a + " < " + b));
                // Keys must sort as compareNames does. Both directions are asked, since a
                // comparison that is true for everything would pass the first half.
                QVERIFY2(NameSortKey(a) < NameSortKey(b) && !(NameSortKey(b) < NameSortKey(a)), qPrintable(a + b));
            }
            QCOMPARE(compareNames("IMG_1", "img_1"), 0);
        }
        QLocale::setDefault(before);
    }

    void oldTextsStayReadable()
    {
        QCOMPARE(textFromLocal("caf\xC3\xA9"), "café");
        // A lone E9 is no valid UTF-8, so the bytes are read as Windows-1252, where E9 is é and 80
        // is the euro sign.
        QCOMPARE(textFromLocal("caf\xE9"), "café");
        QCOMPARE(textFromLocal("5 \x80"), "5 €");
    }

    void ownComponentsWinButWindowsFilesDoNot()
    {
        const QString addOns = folder.filePath("AddOn");
        // "MZ" is how Windows programs begin. The file has the right name but can't be loaded
        // here, so the search has to go on to the system's library.
        makeFile("AddOn/archive.so", "MZ");
        Module archive;
        QVERIFY(archive.open(findLibrary(addOns, "archive.dll")));
        QVERIFY(archive.symbol("archive_read_new"));
        QVERIFY(findLibrary(addOns, "riot.dll").isEmpty());

        // The script returns the number of its arguments, which are three below: a, "b; c" joined
        // to one by its quotes, and the empty pair of quotes.
        const QString own = makeFile("AddOn/ffmpeg/ffmpeg", "#!/bin/sh\nexit $#\n");
        QFile::setPermissions(own, QFile::ReadOwner | QFile::ExeOwner);
        QCOMPARE(findProgram(addOns, "ffmpeg/ffmpeg.exe"), own);
        QCOMPARE(runProgram(own, splitArguments("a \"b; c\" \"\""), 10000), 3);
        // A program that is still running after its 50 milliseconds gives -1.
        QCOMPARE(runProgram("sleep", { "60" }, 50), -1);

        // If others may write to the program or to its folder, they could put something else
        // there, so it is passed over. With the former rights it is found again.
        for (const QString &open : { own, QFileInfo(own).path() }) {
            const QFile::Permissions former = QFile::permissions(open);
            QVERIFY(QFile::setPermissions(open, former | QFile::WriteOther));
            QVERIFY(findProgram(addOns, "ffmpeg/ffmpeg.exe") != own);
            QVERIFY(QFile::setPermissions(open, former));
            QCOMPARE(findProgram(addOns, "ffmpeg/ffmpeg.exe"), own);
        }
    }

    // Without it, an overflow leaves no report.
    void everyThreadHasASpareStack()
    {
        // Asked with a null first argument, sigaltstack changes nothing and only tells what the
        // calling thread has. The call must therefore be made within the new thread, and its
        // answer is read after wait().
        stack_t stack = {};
        const std::unique_ptr<QThread> thread(QThread::create([&] { sigaltstack(nullptr, &stack); }));
        thread->start();
        QVERIFY(thread->wait());
        QVERIFY(stack.ss_size > 0 && !(stack.ss_flags & SS_DISABLE));
    }

    // Each process has its own.
    void theLastAnswerEndsTheSession()
    {
        const PendingAnswer first;
        // The optional lets the second one end before the function does.
        std::optional<PendingAnswer> second(std::in_place);
        // Asking also settles the answer of the one that is asked, so the order of these lines
        // matters.
        QVERIFY(!first.isLast());
        QVERIFY(second->isLast()); // as the first has its answer
        second.reset();
        QVERIFY(first.isLast());
    }

    void volumesHoldTheirPaths()
    {
        QCOMPARE(volumes().first().root, "/");
        QCOMPARE(volumeRoot("/proc/self/"), "/proc/");
        QCOMPARE(volumeKind("@archive"), VolumeKind::unknown);
        const QTemporaryDir folder;
        // "Again" leads to "Photos", which leads to a drive that isn't there, so a chain of links
        // has to be followed. A missing file on a drive that is present is a different matter.
        const QString link = folder.filePath("Photos"), second = folder.filePath("Again");
        QVERIFY(QFile::link("/media/no such drive/Photos", link) && QFile::link("Photos", second));
        QVERIFY(isVolumeAbsent(link + "/2020/") && isVolumeAbsent(second) && !isVolumeAbsent(folder.filePath("gone/")));
    }

    void cutFilesAreToldFromCopiedOnes()
    {
        setClipboardFiles({ "/a b#.jpg" }, true);
        QCOMPARE(clipboardDropEffect(), int(moveFiles));
        // The first line says cut or copy, the addresses follow. An unescaped # would cut the name
        // short there.
        QCOMPARE(
            QApplication::clipboard()->mimeData()->data("x-special/gnome-copied-files"), "cut\nfile:///a%20b%23.jpg");
        setClipboardFiles({ "/a.jpg" }, false);
        QCOMPARE(clipboardDropEffect(), int(copyFiles));
        // Text that merely looks like a path is no file.
        QApplication::clipboard()->setText("/a.jpg");
        QCOMPARE(clipboardDropEffect(), int(noFiles));
    }

    void otherProgramsFindFilesWithNamesOfAnyBytes()
    {
        // The first name isn't valid UTF-8 and holds a literal "%41", which must not come back as
        // "A". The last one has a letter of four bytes and a #.
        for (const QByteArray name : { "/caf\xE9 100%41.jpg", "/caf\xC3\xA9.jpg", "/\xF0\x9F\x8E\x82#1.jpg" }) {
            const QString path = QFile::decodeName(name);
            setClipboardFiles({ path }, false);
            const QMimeData *data = QApplication::clipboard()->mimeData();
            const QByteArray line = data->data("x-special/gnome-copied-files").split('\n').last();
            QCOMPARE(QByteArray::fromPercentEncoding(line), "file://" + name);
            QCOMPARE(pathOfAddress(QUrl::fromEncoded(line)), path);
            QCOMPARE(pathOfAddress(data->urls().value(0)), path);
        }
        QCOMPARE(pathOfAddress(QUrl("https://example.org/a.jpg")), QString());
    }

    void webPagesComeFromABrowserThatCanBeStopped()
    {
        // No real page would have 3 x 5 pixels, so the size tells that the picture came from the
        // script below.
        QImage page(3, 5, QImage::Format_RGB32);
        page.fill(Qt::red);
        QVERIFY(page.save(folder.filePath("page.png")));
        // The script logs its arguments, one to a line, and copies the picture to its seventh
        // argument. The eighth is the address. The exec puts sleep in the place of the shell, so
        // that ending the process ends the sleep too.
        const QString browser = makeFile("bin/firefox-esr",
            "#!/bin/sh\nprintf '%s\\n' \"$@\" > \"$0.log\"\ncase $8 in *slow*) exec sleep 60;; esac\ncp '"
                + folder.filePath("page.png").toUtf8() + "' \"$7\"\n");
        QFile::setPermissions(browser, QFile::ReadOwner | QFile::ExeOwner);
        const QByteArray path = qgetenv("PATH");
        qputenv("PATH", folder.filePath("bin:").toUtf8() + path);
        QTcpServer server;
        QVERIFY(server.listen(QHostAddress::LocalHost));
        // The server lives in this thread and can answer only while drawWebPage lets events
        // through. An answer of 404 is enough for a page to be drawn.
        connect(&server, &QTcpServer::newConnection, this,
            [&] { server.nextPendingConnection()->write("HTTP/1.1 404 Not found\r\nContent-Length: 0\r\n\r\n"); });
        const QString site = QString("http://127.0.0.1:%1/").arg(server.serverPort());
        std::atomic<bool> stop = false;
        QCOMPARE(drawWebPage(QUrl(site + "a b"), 700, stop).size(), page.size());
        const QByteArrayList arguments = readFile(browser + ".log").split('\n');
        QVERIFY(arguments.contains("--window-size=700") && arguments.contains(site.toUtf8() + "a%20b"));
        QVERIFY(!QFile::exists(arguments.value(3))); // the profile
        QVERIFY(drawWebPage(QUrl(), 700, stop).isNull());
        QElapsedTimer time;
        time.start();
        std::thread user([&] {
            std::this_thread::sleep_for(std::chrono::seconds(2));
            stop = true;
        });
        QVERIFY(drawWebPage(QUrl(site + "slow"), 700, stop).isNull());
        // Joined before the flag is cleared, or the thread could set it again afterwards.
        user.join();
        stop = false;
        server.close();
        QVERIFY(drawWebPage(QUrl(site + "slow"), 700, stop).isNull()); // refused
        // Less than the 60 seconds that the script sleeps, so neither of the slow pages was waited
        // for to the end.
        QVERIFY(time.elapsed() < 30000);
        qputenv("PATH", path);
    }

    void staleDesktopThumbnailsAreIgnored()
    {
        const QString path = makeFile("drawing.unknown");
        const QString cache = qEnvironmentVariable("XDG_CACHE_HOME") + "/thumbnails/normal/";
        QImage picture(8, 4, QImage::Format_RGB32);
        picture.fill(Qt::red);
        // Desktops keep the file's time in the thumbnail, in whole seconds, and name the picture
        // after the MD5 sum of the file's address.
        picture.setText("Thumb::MTime", QString::number(QFileInfo(path).lastModified().toSecsSinceEpoch()));
        QDir().mkpath(cache);
        QVERIFY(picture.save(
            cache + QCryptographicHash::hash("file://" + path.toUtf8(), QCryptographicHash::Md5).toHex() + ".png"));

        QCOMPARE(systemThumbnail(path, { 96, 96 }).size(), picture.size());
        // The file is now older than its thumbnail says. The two times have to be equal; it isn't
        // enough that the file hasn't become newer.
        setFileTimes(path, 0, fileTime(QDateTime::currentDateTime().addDays(-1)));
        QVERIFY(systemThumbnail(path, { 96, 96 }).isNull());
    }
};

TEST_CLASS(PlatformTest)
#include "platform_test.moc"
