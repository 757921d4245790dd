#include "platform/isolation.h"
#include "platform/memory.h"
#include "tests/support/testing.h"

#include <QStorageInfo>

#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

using namespace platform;
using testing::writeFile;

// In the copy of a process, which the system then tells of 1 GB that is taken but for 100 MB.
static bool pretendLittleMemory(const QString &folder)
{
    const QByteArray user = QByteArray::number(getuid()), group = QByteArray::number(getgid());
    return unshare(CLONE_NEWUSER | CLONE_NEWNS) == 0 && writeFile("/proc/self/setgroups", "deny")
        && writeFile("/proc/self/uid_map", user + ' ' + user + " 1")
        && writeFile("/proc/self/gid_map", group + ' ' + group + " 1")
        && mount(QFile::encodeName(folder + "/meminfo"), "/proc/meminfo", nullptr, MS_BIND, nullptr) == 0
        && mount(QFile::encodeName(folder + "/swaps"), "/proc/swaps", nullptr, MS_BIND, nullptr) == 0;
}

static bool isInFile(const void *pixels)
{
    QFile maps("/proc/self/maps");
    if (!maps.open(QIODevice::ReadOnly))
        return false;
    const QByteArray start = QByteArray::number(quintptr(pixels), 16) + '-';
    for (const QByteArray &line : maps.readAll().split('\n')) {
        if (line.startsWith(start))
            return line.contains("(deleted)");
    }
    return false;
}

class MemoryTest : public QObject {
    Q_OBJECT

private slots:
    void picturesWithoutRoomLieInAFile()
    {
        // Beside the program, as the temporary folder may lie in memory
        QTemporaryDir folder(QCoreApplication::applicationDirPath() + "/cache-XXXXXX");
        const QString list = folder.filePath("meminfo"), swaps = folder.filePath("swaps");
        QVERIFY(writeFile(list, "MemTotal: 1000000 kB\nMemAvailable:  100000 kB\nSwapFree: 50000 kB\n"));
        QVERIFY(writeFile(swaps, "/dev/sda2 partition\n"));
        if (!QList<QByteArray>{ "ext4", "xfs", "btrfs", "f2fs" }.contains(QStorageInfo(list).fileSystemType()))
            QSKIP("The build folder's disk promises no room");
        const auto inLittleMemory = [&](const std::function<bool()> &work) {
            return runIsolated([&] { return pretendLittleMemory(folder.path()) && work(); }, 10, [] { return false; });
        };
        if (!inLittleMemory([] { return true; }))
            QSKIP("The system lets nobody pretend");

        constexpr size_t small = 1 << 20, photo = 60 << 20, panorama = 200 << 20;
        QVERIFY(hasRoomFor(photo) && canProvide(panorama));
        QVERIFY(inLittleMemory([] { return hasRoomFor(small) && !hasRoomFor(photo); }));
        QVERIFY(inLittleMemory([] { return canProvide(photo) && canProvide(2 * photo) && !canProvide(panorama); }));

        const QByteArray cacheBefore = qgetenv("XDG_CACHE_HOME");
        qputenv("XDG_CACHE_HOME", QFile::encodeName(folder.path()));
        const bool isKept = inLittleMemory([] {
            auto *first = static_cast<uchar *>(allocatePixels(photo)),
                 *second = static_cast<uchar *>(allocatePixels(photo));
            const bool areZero = !first[0] && !first[photo - 1];
            memset(first, 1, photo);
            memset(second, 2, photo);
            const bool isRight
                = areZero && isInFile(first) && first[photo - 1] == 1 && !isInFile(allocatePixels(small));
            freePixels(first);
            return isRight && !isInFile(first) && isInFile(second) && second[0] == 2;
        });
        qputenv("XDG_CACHE_HOME", cacheBefore);
        QVERIFY(isKept);
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList({ "meminfo", "swaps" }));

        QVERIFY(writeFile(list, "MemTotal: 1000000 kB\nMemAvailable:  100000 kB\nSwapFree: 1000000 kB\n"));
        QVERIFY(inLittleMemory([] { return hasRoomFor(photo) && !hasRoomFor(panorama); }));
        QVERIFY(writeFile(swaps, "/dev/zram0 partition\n"));
        QVERIFY(inLittleMemory([] { return !hasRoomFor(photo) && canProvide(photo); }));
    }
};

TEST_CLASS(MemoryTest)
#include "memory_test.moc"
