#include "platform/folderlisting.h"

#include "platform/entrynames.h"
#include "platform/linux/base/hiddenmark.h"

#include <QFile>
#include <QThread>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstring>
#include <future>
#include <memory>
#include <string>
#include <vector>

namespace platform {

namespace {

struct RawEntry {
    std::string name;
    unsigned char type;
};

} // namespace

static qint64 milliseconds(const statx_timestamp &time)
{
    return time.tv_sec * 1000 + time.tv_nsec / 1000000;
}

static bool readStatus(int folder, const char *name, int flags, struct statx *status)
{
    return statx(folder, name, flags | AT_NO_AUTOMOUNT, STATX_BASIC_STATS | STATX_BTIME, status) == 0;
}

static FileFacts readFacts(int folder, const char *name)
{
    FileFacts facts;
    struct statx status;
    if (!readStatus(folder, name, AT_SYMLINK_NOFOLLOW, &status))
        return facts;
    facts.isSymLink = S_ISLNK(status.stx_mode);
    if (facts.isSymLink && !readStatus(folder, name, 0, &status))
        return facts;
    facts.exists = true;
    facts.isDir = S_ISDIR(status.stx_mode);
    facts.isFile = S_ISREG(status.stx_mode);
    facts.size = facts.isFile ? qint64(status.stx_size) : 0;
    facts.modified = milliseconds(status.stx_mtime);
    facts.accessed = milliseconds(status.stx_atime);
    if ((status.stx_mask & STATX_BTIME) && status.stx_btime.tv_sec)
        facts.created = milliseconds(status.stx_btime);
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

static void describeEntries(int folder, std::string path, const RawEntry *raw, FolderEntry *out, int count)
{
    const size_t folderLength = path.size();
    bool marksSupported = true;
    for (int i = 0; i < count; ++i) {
        const std::string &name = raw[i].name;
        FileFacts &facts = out[i].facts;
        out[i].name = QFile::decodeName(name.c_str());
        facts = readFacts(folder, name.c_str());
        // A folder that may be listed but not entered tells no more than this.
        if (!facts.exists && !facts.isSymLink && errno == EACCES) {
            facts.isDir = raw[i].type == DT_DIR;
            facts.isFile = !facts.isDir;
        }
        facts.isHidden = name[0] == '.';
        if (!facts.isHidden && facts.exists && marksSupported) {
            path.replace(folderLength, std::string::npos, name);
            bool supported = true;
            facts.isHidden = hasHiddenMark(path.c_str(), &supported);
            // Links and mount points answer for another file system.
            marksSupported = supported || facts.isSymLink || facts.isDir;
        }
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

bool listFolder(const QString &folder, QVector<FolderEntry> *entries)
{
    entries->clear();
    const std::string path = QFile::encodeName(folder).toStdString() + '/';
    const std::unique_ptr<DIR, int (*)(DIR *)> stream(folder.isEmpty() ? nullptr : opendir(path.c_str()), closedir);
    if (!stream)
        return false;

    const std::vector<RawEntry> raw = readEntries(stream.get());
    // The time goes into the calls for each file, and they don't wait for one another.
    const int count = int(raw.size());
    const int parts = qBound(1, count / 2000, qMin(QThread::idealThreadCount(), 8));
    entries->resize(count);
    FolderEntry *out = entries->data();
    std::vector<std::future<void>> helpers;
    for (int part = 0; part < parts; ++part) {
        const int first = int(qint64(count) * part / parts), end = int(qint64(count) * (part + 1) / parts);
        const auto policy = part == 0 ? std::launch::deferred : std::launch::async | std::launch::deferred;
        helpers.push_back(std::async(
            policy, describeEntries, dirfd(stream.get()), path, raw.data() + first, out + first, end - first));
    }
    for (std::future<void> &helper : helpers)
        helper.get();

    const auto unlisted = [](const FolderEntry &entry) {
        const FileFacts &facts = entry.facts;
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
