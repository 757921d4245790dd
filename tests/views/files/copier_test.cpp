/*
 * Puts QtFileCopier to work on real files in temporary folders and checks what is left on disk and
 * which questions it asked. A typical test builds its tree with make, queues requests, starts the
 * event loop through run and compares contents with the expected listing. Requests must be queued
 * and listeners connected before run, which blocks until the batch is done. The scratch folder,
 * the copier and the list of asked errors are shared members; the first two are replaced before
 * each test.
 */
#include "platform/filestamp.h"
#include "tests/support/fulldisk.h"
#include "tests/support/testing.h"
#include "views/files/copier/qtcopydialog.h"

#include <QDirIterator>
#include <QProcess>

#include <sys/stat.h>
#include <unistd.h>

using testing::readFile;
using testing::writeFile;

class CopierTest : public QObject {
    Q_OBJECT

    using Answer = void (QtFileCopier::*)();
    using Errors = QVector<QtFileCopier::Error>;

    // Declared before the copier, so on destruction the copier goes first, while its folder still
    // exists.
    std::unique_ptr<QTemporaryDir> scratch;
    std::unique_ptr<QtFileCopier> copier;
    // Errors that stopped the latest run and needed an answer, in order. Tests that don't call run
    // leave it alone.
    Errors asked;

    QString at(const QString &name) const { return scratch->filePath(name); }

    // "name=content" for each file below the folder.
    static QStringList contents(const QString &folder)
    {
        // Links to folders are not followed, so files behind them are missing here, while a link
        // to a file is listed with its target's content.
        QStringList found;
        for (QDirIterator it(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); it.hasNext();) {
            const QString path = it.next();
            found.append(QDir(folder).relativeFilePath(path) + '=' + readFile(path));
        }
        // QDirIterator promises no order. Expected lists must be sorted as whole strings: "x.xmp="
        // comes before "x=" because '.' sorts before '='.
        found.sort();
        return found;
    }

    void make(const QStringList &files)
    {
        // Splits at the first '=' only, so "from/empty=" makes an empty file. A failing QVERIFY
        // leaves just this helper; the calling test goes on.
        for (const QString &file : files)
            QVERIFY(writeFile(at(file.section('=', 0, 0)), file.section('=', 1).toUtf8()));
    }

    static void makeLarge(const QString &path)
    {
        // Resizing writes no data, so 8 GiB cost little where the file system supports holes. The
        // cast comes before the shift because the result doesn't fit an int.
        QFile file(path);
        QVERIFY(file.open(QIODevice::WriteOnly) && file.resize(qint64(8) << 30));
    }

    // Gives the answers in turn, then skips. True when the batch ended without an error.
    bool run(QVector<Answer> answers = {})
    {
        // Context of the connection below: it ends the connection when run returns, so a later
        // batch can't reach the dead answers list.
        QObject scope;
        asked.clear();
        // Errors that don't stop the batch need no answer and aren't recorded, so the size of
        // asked counts questions, not failures.
        connect(copier.get(), &QtFileCopier::error, &scope, [&](int, QtFileCopier::Error error, bool stopped) {
            if (!stopped)
                return;
            asked.append(error);
            (*copier.*(answers.isEmpty() ? &QtFileCopier::skip : answers.takeFirst()))();
        });
        // A timeout also gives false, and the && then keeps done[0] from being read while the spy
        // is empty.
        QSignalSpy done(copier.get(), &QtFileCopier::done);
        return done.wait(testing::patienceMs) && !done[0][0].toBool();
    }

private slots:
    void init()
    {
        scratch = std::make_unique<QTemporaryDir>();
        copier = std::make_unique<QtFileCopier>();
        QDir().mkpath(at("to"));
    }

    void cancelIsInTimeForAListenerThatLags()
    {
        const int count = 1000;
        for (int i = 0; i < count; ++i) {
            make({ QString("from/%1=x").arg(i) });
            copier->move(at(QString("from/%1").arg(i)), at("to/"));
        }
        // Only the first signal sleeps, which gives the copier half a second to run ahead of its
        // listener. Fewer than 500 of the 1000 files may have moved by the time the cancel counts.
        connect(copier.get(), &QtFileCopier::finished, this, [&, first = true]() mutable {
            if (std::exchange(first, false))
                QThread::msleep(500);
            copier->cancelAll();
        });
        run();
        QVERIFY(contents(at("to")).size() < count / 2);
        // Each file must be in exactly one of the two folders: none lost, none left in both.
        QCOMPARE(contents(at("to")).size() + contents(at("from")).size(), count);
    }

    void copiesTreeWithDatesAndLinks()
    {
        make({ "from/a=1", "from/.hidden/b=2", "from/empty=" });
        QFile::link(at("from/a"), at("from/link"));
        const QDateTime date(QDate(2001, 2, 3), QTime(4, 5, 6));
        QFile file(at("from/a"));
        QVERIFY(file.open(QIODevice::ReadWrite) && file.setFileTime(date, QFile::FileModificationTime));

        // copy takes no folders and answers -1; copyFiles takes the tree. Its six requests match
        // from, .hidden, a, b, empty and link.
        QCOMPARE(copier->copy(at("from"), at("to")), -1);
        QCOMPARE(copier->copyFiles(at("from"), at("to")).size(), 6);
        QVERIFY(run());
        QCOMPARE(contents(at("to/from")), contents(at("from")));
        QVERIFY(QFileInfo(at("to/from/link")).isSymLink());
        QCOMPARE(QFileInfo(at("to/from/a")).lastModified(), date);
    }

    void copiedFolderKeepsItsDateAndPrivacy()
    {
        make({ "from/a=1" });
        const QDateTime date = QDateTime::fromSecsSinceEpoch(1000000000);
        // Set after the file was made, since creating an entry would renew the folder's date.
        platform::setFileTimes(at("from"), 0, platform::fileTime(date));
        // The source folder is read-only, yet the copy must be writable for its owner and still
        // closed to others.
        QFile::setPermissions(at("from"), QFile::ReadOwner | QFile::ExeOwner);
        copier->copyFiles(at("from"), at("to"));
        QVERIFY(run());
        const QFileInfo copy(at("to/from"));
        QCOMPARE(copy.lastModified(), date);
        QVERIFY(copy.permission(QFile::WriteOwner) && !copy.permission(QFile::ReadOther));
    }

    void movesToAnotherFileSystem()
    {
        // /dev/shm is a file system in memory, normally apart from the temporary folder, so a
        // plain rename can't do the move: data must be copied and the source removed.
        QTemporaryDir other("/dev/shm/copier-XXXXXX");
        // Not UTF-8: from an old archive
        const QString foreign = "from/" + QFile::decodeName("caf\xE9");
        make({ "from/a=1", "from/.hidden/b=2", "outside/c=3", foreign + "=4" });
        QFile::link(at("outside"), at("from/link"));
        const QString link = "from/.hidden/" + QFile::decodeName("pr\xE8s");
        // A relative target: it reads "1" at the destination only if the link's text was kept and
        // from/a moved along.
        QFile::link("../a", at(link));
        copier->moveFiles(at("from"), other.path());
        QVERIFY(run());
        const QString near = other.filePath(link);
        // This link and the foreign name are checked and removed one by one, so that the listing
        // below holds just the plain names.
        QVERIFY(QFileInfo(near).isSymLink() && testing::readFile(near) == "1" && QFile::remove(near));
        QCOMPARE(testing::readFile(other.filePath(foreign)), "4");
        QFile::remove(other.filePath(foreign));
        QCOMPARE(contents(other.path()), QStringList({ "from/.hidden/b=2", "from/a=1" }));
        QVERIFY(QFileInfo(other.filePath("from/link")).isSymLink());
        QVERIFY(!QFileInfo::exists(at("from")));
        // The linked folder keeps its file: the link was moved as a link, not emptied through.
        QCOMPARE(contents(scratch->path()), QStringList{ "outside/c=3" });
    }

    void cancelDoesNotPartAPhotoFromItsCompanion()
    {
        QTemporaryDir other("/dev/shm/copier-XXXXXX");
        QVERIFY(writeFile(other.filePath("from/1.jpg"), "photo"));
        QFile companion(other.filePath("from/1.wav"));
        // 300 MiB, so that progress is reported while the companion is still under way.
        QVERIFY(companion.open(QIODevice::WriteOnly) && companion.resize(300 << 20));
        QHash<QString, int> ids;
        for (int id : copier->moveFiles(other.filePath("from"), at("to")))
            ids.insert(copier->sourceFilePath(id).section('/', -1), id);
        // The follower comes first, its leader second.
        copier->setLeader(ids["1.wav"], ids["1.jpg"]);
        copier->setProgressInterval(1);
        connect(copier.get(), &QtFileCopier::dataTransferProgress, this, [&](int id) {
            if (id == ids["1.wav"])
                copier->cancelAll();
        });
        run();
        // Whether the cancel wins or the pair completes is left open; both files must only end up
        // on the same side, at the destination as at the source.
        QCOMPARE(QFile::exists(at("to/from/1.wav")), QFile::exists(at("to/from/1.jpg")));
        QCOMPARE(companion.exists(), QFile::exists(other.filePath("from/1.jpg")));
    }

    void overwriteAllSparesWhatTheBatchWrote()
    {
        make({ "1/x=first", "2/x=second", "2/y=new", "to/x=old", "to/y=old" });
        for (const char *name : { "1/x", "2/x", "2/y" })
            copier->move(at(name), at("to"));
        // 1/x asks and gets overwriteAll. 2/x then meets the file this batch has just written, so
        // it asks again and, with no answers left, is skipped. 2/y replaces an old file without a
        // question.
        QVERIFY(!run({ &QtFileCopier::overwriteAll }));
        QCOMPARE(asked.size(), 2);
        QCOMPARE(contents(scratch->path()), QStringList({ "2/x=second", "to/x=first", "to/y=new" }));

        // The answer ended with its batch.
        copier->move(at("2/x"), at("to/y"));
        QVERIFY(!run());
        QCOMPARE(asked, Errors{ QtFileCopier::DestinationExists });
    }

    void twoPhotosOfOneNameWithSidecars()
    {
        make({ "1/x=first", "1/x.xmp=first", "2/x=second", "2/x.xmp=second" });
        for (const char *folder : { "1/", "2/" }) {
            const int photo = copier->move(at(folder) + 'x', at("to"));
            copier->setLeader(copier->move(at(folder) + "x.xmp", at("to")), photo);
        }
        // The first pair finds an empty folder; only the second meets existing names. A third
        // question would be answered with skip and make run false.
        QVERIFY(run({ &QtFileCopier::overwrite, &QtFileCopier::overwrite }));
        QCOMPARE(contents(scratch->path()), QStringList({ "to/x.xmp=second", "to/x=second" }));
    }

    void mergeIntoTheFolderAboveSparesWhatWaitsForItsTurn()
    {
        make({ "x/x/photo=outer", "x/x/x/photo=inner" });
        // The folder x/x lands on its own parent x. The outer photo goes to x/photo, but the inner
        // one is bound for x/x/photo, where the outer one lies until it has moved. Questions after
        // the first are skipped, so the inner photo stays.
        copier->moveFiles(at("x/x"), scratch->path());
        QVERIFY(!run({ &QtFileCopier::overwrite }));
        QCOMPARE(contents(scratch->path()), QStringList({ "x/photo=outer", "x/x/x/photo=inner" }));
    }

    void moveOntoItselfChangesNothing()
    {
        make({ "from/x=only" });
        // Through the alias, source and destination are one file under two different paths, so
        // comparing the paths as text wouldn't reveal it. Even an overwrite must not destroy it.
        QFile::link(at("from"), at("alias"));
        copier->move(at("from/x"), at("alias"));
        QVERIFY(run({ &QtFileCopier::overwrite }));
        QCOMPARE(readFile(at("from/x")), "only");
    }

    // Two cards, each with a folder of this name
    void mergedFoldersReplaceNothingUnseen()
    {
        make({ "100CANON/1=new", "100CANON/2=2", "100CANON/sub/1=new", "100CANON/sub/3=3", "to/100CANON/1=old",
            "to/100CANON/sub/1=old" });
        copier->moveFiles(at("100CANON"), at("to"));
        // The first overwrite merges the folder, including sub, without a question of its own.
        // Then sub/1 is skipped and 1 overwritten; 2 and sub/3 meet nothing and move unasked.
        QVERIFY(!run({ &QtFileCopier::overwrite, &QtFileCopier::skip, &QtFileCopier::overwrite }));
        QCOMPARE(asked.size(), 3);
        QCOMPARE(contents(scratch->path()),
            QStringList({ "100CANON/sub/1=new", "to/100CANON/1=new", "to/100CANON/2=2", "to/100CANON/sub/1=old",
                "to/100CANON/sub/3=3" }));
    }

    void skipAllSkipsOnlyWhatExists()
    {
        make({ "x=new", "100CANON/1=new", "100CANON/2=2", "to/x=old", "to/100CANON/1=old" });
        copier->copy(at("x"), at("to"));
        copier->copyFiles(at("100CANON"), at("to"));
        // Unlike skip, which leaves an existing folder out as a whole, skipAll still merges
        // 100CANON: file 1 is skipped, 2 is copied.
        QVERIFY(!run({ &QtFileCopier::skipAll }));
        QCOMPARE(asked.size(), 1);
        QCOMPARE(contents(at("to")), QStringList({ "100CANON/1=old", "100CANON/2=2", "x=old" }));
    }

    void aNameThatTheDiskCannotHoldGetsAnother()
    {
        make({ "x=1" });
        // Common Linux file systems hold at most 255 bytes in a name, so 300 are refused.
        const int id = copier->copy(at("x"), at("to/") + QString(300, 'x'));
        // Connected by hand because rename takes arguments, which run's answers can't carry.
        connect(copier.get(), &QtFileCopier::error, copier.get(), [&](int, QtFileCopier::Error error, bool stopped) {
            QCOMPARE(error, QtFileCopier::NameRefused);
            if (stopped)
                copier->rename(id, at("to/short"));
        });
        QSignalSpy done(copier.get(), &QtFileCopier::done);
        QVERIFY(done.wait(testing::patienceMs));
        QCOMPARE(contents(at("to")), QStringList{ "short=1" });
    }

    void skippedFolderKeepsItsFiles()
    {
        make({ "a/1=1", "b/2=2", "to/a/keep=k", "to/b/keep=k" });
        copier->moveFiles(at("a"), at("to"));
        copier->moveFiles(at("b"), at("to"));
        // One question per folder: a skipped folder takes its files along, though a/1 and b/2 meet
        // no file of their name.
        QVERIFY(!run({ &QtFileCopier::skip, &QtFileCopier::skip }));
        QCOMPARE(asked.size(), 2);
        make({ "c=3" });
        copier->copy(at("c"), at("to"));
        // Skips of the earlier batch must not weigh on this one.
        QVERIFY(run());
        QCOMPARE(contents(at("to")), QStringList({ "a/keep=k", "b/keep=k", "c=3" }));
    }

    // A locked card takes nothing away from its photos, and nobody can remove these files.
    void whoLeavesPhotosOnTheCardGetsTheirSidecarsToo()
    {
        for (const Answer answer : { &QtFileCopier::skip, &QtFileCopier::skipAll }) {
            const int photo = copier->move("/proc/version", at("to")), sidecar = copier->move("/proc/stat", at("to"));
            copier->setLeader(sidecar, photo);
            QVERIFY(!run({ answer }));
            QVERIFY(copier->hasArrived(photo) && copier->hasArrived(sidecar));
            // Clears the way for the second answer, which would otherwise meet existing files
            // instead of the failed removal.
            QVERIFY(QFile::remove(at("to/version")) && QFile::remove(at("to/stat")));
        }
    }

    void refusesPipes()
    {
        // Opening a pipe to read normally blocks until somebody writes, so a copier that tried
        // would hang here.
        QCOMPARE(mkfifo(qPrintable(at("pipe")), 0600), 0);
        copier->copy(at("pipe"), at("to"));
        QVERIFY(!run());
        QCOMPARE(asked, Errors{ QtFileCopier::CannotOpenSource });
    }

    void fullDiskKeepsBothFiles()
    {
        // On another file system, because a rename would write no data and never reach the limit.
        QTemporaryDir other("/dev/shm/copier-XXXXXX");
        const QByteArray large(5000, 'n');
        writeFile(other.filePath("x"), large);
        make({ "to/x=old" });

        {
            // The 5000 bytes exceed the 4096 given here. The block ends this object before the
            // results are checked.
            const testing::FullDisk full(4096);
            copier->move(other.filePath("x"), at("to"));
            run({ &QtFileCopier::overwrite });
        }

        QCOMPARE(asked, Errors({ QtFileCopier::DestinationExists, QtFileCopier::FileTooLarge }));
        QCOMPARE(contents(at("to")), QStringList{ "x=old" });
        QCOMPARE(readFile(other.filePath("x")), large);
    }

    void cancelKeepsTheOldFileAndClosesLast()
    {
        make({ "first=1", "last=3", "to/large=old" });
        makeLarge(at("large"));
        QtCopyDialog dialog(copier.get());
        copier->setProgressInterval(1);
        copier->copy(at("first"), at("to"));
        const int large = copier->copy(at("large"), at("to"), QtFileCopier::NonInteractive);
        copier->copy(at("last"), at("to"));
        // Other requests don't use up the flag, since the id is tested first. The dialog is
        // rejected once, in the middle of the large file.
        connect(copier.get(), &QtFileCopier::dataTransferProgress, &dialog, [&, first = true](int id) mutable {
            if (id != large || !std::exchange(first, false))
                return;
            QVERIFY(UnsavedWork::runs());
            dialog.reject();
            QVERIFY(!UnsavedWork::exists()); // a logout needn't wait for a disk that has died
        });
        QCOMPARE(dialog.exec(), int(QDialog::Rejected));
        QVERIFY(copier->pendingRequests().isEmpty());
        // The size is checked first; otherwise a failure would make contents read 8 GiB.
        QCOMPARE(QFileInfo(at("to/large")).size(), 3);
        QCOMPARE(contents(at("to")), QStringList({ "first=1", "large=old" }));
    }

    void cancelBeforeTheStart()
    {
        make({ "a=1" });
        QtCopyDialog dialog(copier.get());
        copier->move(at("a"), at("to"));
        // Rejected before exec, which must still return instead of waiting for a batch that won't
        // run.
        dialog.reject();
        QCOMPARE(dialog.exec(), int(QDialog::Rejected));
        QCOMPARE(contents(scratch->path()), QStringList{ "a=1" });
    }

    void killedCopyKeepsTheOldFile()
    {
        make({ "to/large=old" });
        makeLarge(at("large"));
        QProcess zcopy;
        zcopy.start(testing::programPath("zcopy"), { "-answer", "overwrite", at("large"), at("to") });
        // Waits until the copy is really under way, gathering output because the word may arrive
        // in pieces.
        for (QByteArray output; !output.contains("progress"); output += zcopy.readAll())
            QVERIFY(zcopy.waitForReadyRead(testing::patienceMs));
        // On Unix this is SIGKILL, so the program gets no chance to tidy up: the old file must
        // have been untouched all along.
        zcopy.kill();
        QVERIFY(zcopy.waitForFinished(testing::patienceMs));
        QCOMPARE(QFileInfo(at("to/large")).size(), 3);
        QCOMPARE(readFile(at("to/large")), "old");
    }

    void sizeTexts()
    {
        // Units are powers of 1024: 1536 / 1024 = 1.5. From 1 << 40 on this list expects plain
        // bytes, as no unit follows GB.
        const QMap<qint64, QString> cases = { { 1023, "1023 B" }, { 1536, "1.5 kB" }, { 1 << 20, "1.0 MB" },
            { qint64(5) << 30, "5.0 GB" }, { qint64(1) << 40, "1099511627776 B" } };
        for (auto c = cases.begin(); c != cases.end(); ++c)
            QCOMPARE(QtCopyDialog::formatSize(c.key()), c.value());
    }
};

TEST_CLASS(CopierTest)
#include "copier_test.moc"
