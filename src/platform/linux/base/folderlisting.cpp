/*
 * Lists folders with the facts about their entries. listFolder() first reads all names and kinds
 * from the directory stream, then a Describer fills one prepared place per entry, with several
 * threads if that pays, and finally entries that are neither file, folder nor broken link are
 * dropped. The threads share a counter from which they claim blocks of entries, so they need no
 * lock. readFileFacts() gives the same facts for a single path.
 */
#include "platform/folderlisting.h"

#include "platform/entrynames.h"
#include "platform/linux/base/hiddenmark.h"

#include <QFile>
#include <QThread>

#include <dirent.h>
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <future>
#include <memory>
#include <string>
#include <vector>

namespace platform {

namespace {

struct RawEntry {
    std::string name;
    // Some file systems give DT_UNKNOWN here, and then the status has to be read.
    unsigned char type;
};

} // namespace

static qint64 milliseconds(const statx_timestamp &time)
{
    return time.tv_sec * 1000 + time.tv_nsec / 1000000;
}

static bool readStatus(int folder, const char *name, int flags, struct statx *status)
{
    // Without AT_NO_AUTOMOUNT, listing a folder could mount what its entries stand for.
    return statx(folder, name, flags | AT_NO_AUTOMOUNT, STATX_BASIC_STATS | STATX_BTIME, status) == 0;
}

static FileFacts readFacts(int folder, const char *name)
{
    FileFacts facts;
    struct statx status;
    if (!readStatus(folder, name, AT_SYMLINK_NOFOLLOW, &status))
        return facts;
    facts.isSymLink = S_ISLNK(status.stx_mode);
    // The first call described the link itself, this one what it leads to. A broken link therefore
    // returns with isSymLink set and exists unset.
    if (facts.isSymLink && !readStatus(folder, name, 0, &status))
        return facts;
    facts.exists = true;
    facts.isDir = S_ISDIR(status.stx_mode);
    facts.isFile = S_ISREG(status.stx_mode);
    facts.size = facts.isFile ? qint64(status.stx_size) : 0;
    facts.modified = milliseconds(status.stx_mtime);
    facts.accessed = milliseconds(status.stx_atime);
    // Many cards and shares know no creation time.
    const bool knowsBirth = (status.stx_mask & STATX_BTIME) && status.stx_btime.tv_sec;
    facts.created = knowsBirth ? milliseconds(status.stx_btime) : facts.modified;
    return facts;
}

FileFacts readFileFacts(const QString &path)
{
    const QByteArray encoded = QFile::encodeName(path);
    FileFacts facts = readFacts(AT_FDCWD, encoded.constData());
    facts.isHidden = encoded.mid(encoded.lastIndexOf('/') + 1).startsWith('.')
        || (facts.exists && hasHiddenMark(encoded.constData()));
    return facts;
}

namespace {

// The time goes into the calls for each file, and they don't wait for one another. So several threads share them:
// one for each few thousand files, and many as soon as a call has to wait for a disk or a server.
class Describer {
public:
    // Keeps references to path and raw and borrows the descriptor and out, so all of them must
    // outlive run().
    Describer(int folder, const std::string &path, const std::vector<RawEntry> &raw, FolderEntry *out, bool kindsAlone)
        : folder(folder)
        , path(path)
        , raw(raw)
        , out(out)
        , kindsAlone(kindsAlone)
    {
    }

    void run();

private:
    static constexpr int entriesForThread = 2000, entriesAtOnce = 256, slowThreads = 32;

    void help(int end, int atOnce);
    void describe(int index, std::string &entryPath, bool &marksSupported);

    const int folder;
    const std::string &path;
    const std::vector<RawEntry> &raw;
    FolderEntry *const out;
    const bool kindsAlone;
    const int cores = qMin(QThread::idealThreadCount(), 8);
    // The first index that nobody has claimed. Each claim yields a different block, so no two
    // threads write to the same entry.
    std::atomic<int> next{ 0 };
    std::vector<std::future<void>> helpers;
};

} // namespace

// Each time that the thread gave way to others by itself, a call had to wait.
static long callsThatWaited()
{
    // Counts this thread alone, so that the waits of others don't make the disk look slow.
    rusage usage = {};
    getrusage(RUSAGE_THREAD, &usage);
    return usage.ru_nvcsw;
}

void Describer::run()
{
    // The first entries tell whether the disk answers at once.
    constexpr int sample = 4;
    const int count = int(raw.size());
    const long before = callsThatWaited();
    // Describes entries 0 to 3 in this thread; the later calls continue with 4. A folder of 3
    // entries is finished here.
    help(qMin(sample, count), sample);
    const bool waits = callsThatWaited() - before >= sample;
    // Single entries spread the waiting evenly, while blocks of 256 keep fast threads from
    // contending for the counter.
    const int atOnce = waits ? 1 : entriesAtOnce;
    // On a fast disk 10000 entries ask for 5 threads, if there are as many cores, and 1000 ask for
    // none besides this one.
    const int threads = waits ? qMin(slowThreads, count) : qMin(count / entriesForThread, cores);
    // This thread is the first of them, so the count starts at 1. The deferred policy lets the
    // work run inside get() when no thread can be started.
    for (int i = 1; i < threads; ++i)
        helpers.push_back(std::async(std::launch::async | std::launch::deferred, [=] { help(count, atOnce); }));
    help(count, atOnce);
    for (std::future<void> &helper : helpers)
        helper.get();
}

void Describer::help(int end, int atOnce)
{
    std::string entryPath = path;
    bool marksSupported = true;
    // The counter is checked before it is moved: after the sample it stands at 4 with end at 4,
    // and another claim would skip entries 4 to 7 for good.
    for (int begin; next < end && (begin = next.fetch_add(atOnce)) < end;) {
        for (int i = begin; i < qMin(begin + atOnce, end); ++i)
            describe(i, entryPath, marksSupported);
    }
}

void Describer::describe(int index, std::string &entryPath, bool &marksSupported)
{
    const std::string &name = raw[index].name;
    FileFacts &facts = out[index].facts;
    out[index].name = QFile::decodeName(name.c_str());
    facts.isFile = raw[index].type == DT_REG;
    facts.isDir = raw[index].type == DT_DIR;
    // The directory stream has already told the kind. Links and unknown kinds still need a status.
    if (kindsAlone && (facts.isFile || facts.isDir))
        return;
    facts = readFacts(folder, name.c_str());
    // A folder that may be listed but not entered tells no more than this.
    if (!facts.exists && !facts.isSymLink && errno == EACCES) {
        facts.isDir = raw[index].type == DT_DIR;
        facts.isFile = !facts.isDir;
    }
    facts.isHidden = name[0] == '.';
    if (!facts.isHidden && facts.exists && marksSupported) {
        // Swaps the name behind the folder's path and slash, reusing this thread's own string.
        entryPath.replace(path.size(), std::string::npos, name);
        bool supported = true;
        facts.isHidden = hasHiddenMark(entryPath.c_str(), &supported);
        // Links and mount points answer for another file system.
        marksSupported = supported || facts.isSymLink || facts.isDir;
    }
}

static std::vector<RawEntry> readEntries(DIR *stream)
{
    std::vector<RawEntry> raw;
    while (const dirent *entry = readdir(stream)) {
        if (strcmp(entry->d_name, ".") != 0 && strcmp(entry->d_name, "..") != 0)
            raw.push_back({ entry->d_name, entry->d_type });
    }
    return raw;
}

QStringList entryNames(const QString &folder)
{
    QStringList names;
    if (DIR *stream = folder.isEmpty() ? nullptr : opendir(QFile::encodeName(folder).constData())) {
        for (const RawEntry &entry : readEntries(stream))
            names.append(QFile::decodeName(entry.name.c_str()));
        closedir(stream);
    }
    return names;
}

bool listFolder(const QString &folder, QVector<FolderEntry> *entries, bool kindsAlone)
{
    entries->clear();
    const std::string path = QFile::encodeName(folder).toStdString() + '/';
    // An empty folder name has become "/" by now, so without the check this would list the root.
    const std::unique_ptr<DIR, int (*)(DIR *)> stream(folder.isEmpty() ? nullptr : opendir(path.c_str()), closedir);
    if (!stream)
        return false;

    const std::vector<RawEntry> raw = readEntries(stream.get());
    // All places must exist before the threads start, since they write through a plain pointer.
    entries->resize(int(raw.size()));
    Describer(dirfd(stream.get()), path, raw, entries->data(), kindsAlone).run();

    const auto unlisted = [](const FolderEntry &entry) {
        const FileFacts &facts = entry.facts;
        // Drops sockets, pipes and devices, and entries that vanished after their names were read.
        return !facts.isFile && !facts.isDir && !(facts.isSymLink && !facts.exists);
    };
    entries->erase(std::remove_if(entries->begin(), entries->end(), unlisted), entries->end());
    return true;
}

bool isSystemTree(const QString &canonicalPath)
{
    for (const char *tree : { "/proc", "/sys", "/dev" }) {
        if (canonicalPath == QLatin1String(tree))
            return true;
    }
    return false;
}

} // namespace platform
