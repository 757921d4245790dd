#include "platform/filecopy.h"
#include "platform/filestamp.h"
#include "platform/pendingfile.h"
#include "platform/replacementfile.h"
#include "platform/wholefile.h"
#include "tests/support/fulldisk.h"
#include "tests/support/testing.h"

#include <fcntl.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <thread>

using namespace platform;
using testing::readFile;
using testing::writeFile;

// Runs the work on a thread for which one system call fails: always, or with a flag in its third argument.
static bool withFailingCall(uint call, uint flag, uint error, const std::function<void()> &work)
{
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, call, 0, 4),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[2])),
        BPF_STMT(BPF_ALU | BPF_AND | BPF_K, flag),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, flag, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | error),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog filter = { std::size(rules), rules };
    bool filtered = false;
    std::thread([&] {
        filtered
            = prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter) == 0;
        if (filtered)
            work();
    }).join();
    return filtered;
}

class PendingFileTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> folder;
    QString old;

    QStringList names() const { return QDir(folder->path()).entryList(QDir::Files | QDir::Hidden); }

    static FileCopy::Result move(const QString &source, const QString &target, const std::function<void()> &meanwhile)
    {
        FileCopy copy;
        if (!copy.openSource(source) || !copy.createTarget(target, true))
            return FileCopy::WriteFailed;
        while (copy.copyBlock() == FileCopy::More) {}
        meanwhile();
        return copy.commit(WriteAs::thisFile(target));
    }

    void replaceOrGiveUp(int namesMeanwhile)
    {
        for (const bool replace : { false, true }) {
            PendingFile file;
            QVERIFY(file.create(old.toStdString(), 0600) && write(file.descriptor(), "new", 3) == 3);
            QCOMPARE(readFile(file.path().c_str()) + readFile(old), "newold");
            QCOMPARE(names().size(), namesMeanwhile);
            QCOMPARE(file.publish(replace ? WriteAs::thisFile(old) : WriteAs::newFile()),
                replace ? PendingFile::Done : PendingFile::NameTaken);
        }
        QCOMPARE(names(), QStringList{ "old" });
        QCOMPARE(readFile(old), "new");
    }

private slots:
    void init()
    {
        folder = std::make_unique<QTemporaryDir>();
        old = folder->filePath("old");
        QVERIFY(writeFile(old, "old"));
    }

    void hasNoNameUntilItIsWhole()
    {
        const int probe = open(qPrintable(folder->path()), O_TMPFILE | O_WRONLY, 0600);
        if (probe < 0)
            QSKIP("This file system has no files without a name");
        close(probe);
        replaceOrGiveUp(1);
    }

    void hasAHiddenNameOnAMemoryCard()
    {
        if (!withFailingCall(SYS_openat, O_TMPFILE, EOPNOTSUPP, [this] { replaceOrGiveUp(2); }))
            QSKIP("System calls can't be filtered here");
    }

    // As a lossless turn does: the library replaces the file whose path it is given.
    void replacementWrittenByPathKeepsThePermissions()
    {
        const auto replaceTwice = [this] {
            QVERIFY(writeFile(old, "old") && chmod(qPrintable(old), 0664) == 0);
            ReplacementFile outer(old, WriteAs::thisFile(old));
            PendingFile inner;
            QVERIFY(inner.create(outer.path().toStdString(), 0600) && writeFile(inner.path().c_str(), "new"));
            QCOMPARE(inner.publish(WriteAs::newFile()), PendingFile::Done);
            QCOMPARE(outer.commit(), PendingFile::Done);
            struct stat status;
            QVERIFY(stat(qPrintable(old), &status) == 0);
            QCOMPARE(status.st_mode & 0777, 0664u);
            QCOMPARE(readFile(old), "new");
            QCOMPARE(names(), QStringList{ "old" });
        };
        replaceTwice();
        if (!withFailingCall(SYS_openat, O_TMPFILE, EOPNOTSUPP, replaceTwice))
            QSKIP("System calls can't be filtered here");
    }

    void writeProtectedFileIsNotReplaced()
    {
        QString path = "none yet";
        // Nothing is protected from the user who may run this.
        if (!withFailingCall(
                SYS_access, 0, EACCES, [&] { path = ReplacementFile(old, WriteAs::thisFile(old)).path(); }))
            QSKIP("System calls can't be filtered here");
        QCOMPARE(path, QString());
    }

    void fullDiskDoesNotEmptyASmallFile()
    {
        QVERIFY(!(testing::FullDisk(0), writeWholeFile(old, WriteAs::ownFile(), "new")));
        QCOMPARE(readFile(old), "old");
        QCOMPARE(names(), QStringList{ "old" });
    }

    void nothingIsReplacedByWhatTheDiskHasRefused()
    {
        const QString source = folder->filePath("source");
        QVERIFY(writeFile(source, "new"));
        const bool tried = withFailingCall(SYS_fsync, 0, EIO, [&] {
            QVERIFY(!writeWholeFile(old, WriteAs::ownFile(), "new"));
            QCOMPARE(ReplacementFile(old, WriteAs::ownFile()).commit(), PendingFile::WriteFailed);
            QCOMPARE(move(source, old, [] {}), FileCopy::WriteFailed);
            QVERIFY(!syncFolderOf(old.toStdString()));
        });
        if (!tried)
            QSKIP("System calls can't be filtered here");
        QCOMPARE(readFile(old), "old");
        QCOMPARE(names(), QStringList({ "old", "source" }));
    }

    void moveNoticesThatItsSourceWasWritten()
    {
        const QString source = folder->filePath("source");
        QVERIFY(writeFile(source, "half"));
        QCOMPARE(move(source, old, [&] { writeFile(source, "half and the rest"); }), FileCopy::ReadFailed);
        const auto saveAgain = [&] { writeWholeFile(source, WriteAs::ownFile(), "saved by another."); };
        QCOMPARE(move(source, old, saveAgain), FileCopy::ReadFailed);
        QCOMPARE(readFile(old), "old");
    }

    // Each case names what happens to the target between the question and the write.
    void onlyTheFileThatWasAskedAboutIsReplaced()
    {
        const auto untouched = [] {};
        const auto written = [this] { writeFile(old, "longer"); };
        const auto exchanged = [this] {
            // The same size and date: only its number tells.
            FileStamp stamp;
            readFileStamp(old, &stamp);
            writeFile(old + "2", "OLD");
            setFileTimes(old + "2", 0, stamp.modified);
            rename(qPrintable(old + "2"), qPrintable(old));
        };
        const auto gone = [this] { QFile::remove(old); };
        const struct {
            std::function<WriteAs()> promise;
            std::function<void()> meanwhile;
            bool replaces;
        } cases[] = {
            { WriteAs::newFile, untouched, false },
            { WriteAs::newFile, gone, true },
            { [this] { return WriteAs::thisFile(old); }, untouched, true },
            { [this] { return WriteAs::thisFile(old); }, written, false },
            { [this] { return WriteAs::thisFile(old); }, exchanged, false },
            { [this] { return WriteAs::thisFile(old); }, gone, true },
            { [this] { return WriteAs::thisFile(old + "3"); }, untouched, false }, // there was none to ask about
            { WriteAs::ownFile, written, true },
        };
        for (const auto &c : cases) {
            writeFile(old, "old");
            const WriteAs as = c.promise();
            PendingFile file;
            ReplacementFile replacement(old, as);
            QVERIFY(file.create(old.toStdString(), 0600) && write(file.descriptor(), "new", 3) == 3);
            c.meanwhile();
            const QByteArray before = readFile(old);
            QCOMPARE(writeWholeFile(old, as, "new"), c.replaces);
            QCOMPARE(readFile(old), c.replaces ? "new" : before);
            if (c.replaces)
                continue;
            QCOMPARE(file.publish(as), PendingFile::NameTaken);
            QCOMPARE(replacement.commit(), PendingFile::NameTaken);
            QCOMPARE(readFile(old), before);
        }
        QCOMPARE(names(), QStringList{ "old" });
    }

    void copyKeepsWhatWasNotedOnTheFile()
    {
        setFileAttributes(old, hiddenFile | readOnlyFile);
        if (!isHiddenFile(old))
            QSKIP("This file system has no extended attributes");
        QCOMPARE(move(old, folder->filePath("copy"), [] {}), FileCopy::Done);
        QVERIFY(isHiddenFile(folder->filePath("copy")));
    }
};

TEST_CLASS(PendingFileTest)
#include "pendingfile_test.moc"
