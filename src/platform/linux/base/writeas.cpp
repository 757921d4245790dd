/*
 * Describes which existing file a write may replace: none, one that was seen before, or whatever
 * is there. The factories note number, size and time of modification of a file, and mayReplace()
 * later compares these with what is at the path by then. placeOf() decides beforehand whether the
 * write goes through a link or takes the link's own place.
 */
#include "platform/writeas.h"

#include "platform/pendingfile.h"

#include <QFile>

#include <filesystem>

#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>

using platform::WriteAs;

constexpr uint32_t exfatMagic = 0x2011BAB0, cifsMagic = 0xFF534D42, smb2Magic = 0xFE534D42, fuseMagic = 0x65735546;

// Looks at a dangling link itself.
static bool look(const std::string &path, struct stat *status)
{
    return stat(path.c_str(), status) == 0 || lstat(path.c_str(), status) == 0;
}

// Memory cards and many shares give a file another number once the system has forgotten the first.
static bool numbersLast(const std::string &path)
{
    struct statfs system;
    if (statfs(path.c_str(), &system) != 0)
        return false;
    // The type of f_type differs between platforms and may be signed. Cut to 32 bits, the values
    // with the top bit set compare correctly.
    const auto type = uint32_t(system.f_type);
    return type != MSDOS_SUPER_MAGIC && type != exfatMagic && type != cifsMagic && type != smb2Magic
        && type != fuseMagic;
}

WriteAs WriteAs::newFile()
{
    return {};
}

WriteAs WriteAs::thisName(const QString &path)
{
    // The same notes as for thisFile(), but placeOf() will not follow links. A path with nothing
    // there remains a new file.
    WriteAs as = thisFile(path);
    if (as.kind == ThisFile)
        as.kind = ThisName;
    return as;
}

WriteAs WriteAs::thisFile(const QString &path)
{
    return thisFile(QFile::encodeName(path).toStdString());
}

WriteAs WriteAs::thisFile(const std::string &path)
{
    struct stat status;
    return look(path, &status) ? of(status) : newFile();
}

WriteAs WriteAs::thisFile(int descriptor)
{
    struct stat status;
    return fstat(descriptor, &status) == 0 ? of(status) : newFile();
}

WriteAs WriteAs::of(const struct stat &status)
{
    WriteAs as;
    as.kind = ThisFile;
    as.number = status.st_ino;
    as.size = status.st_size;
    as.seconds = status.st_mtim.tv_sec;
    as.nanoseconds = status.st_mtim.tv_nsec;
    return as;
}

WriteAs WriteAs::ownFile()
{
    WriteAs as;
    as.kind = OwnFile;
    return as;
}

WriteAs WriteAs::companion(const std::string &path) const
{
    // Takes fresh notes of the other path in the same manner. The remaining kinds hold no notes
    // and serve for any path.
    return kind == ThisFile ? thisFile(path) : kind == ThisName ? thisName(QFile::decodeName(path.c_str())) : *this;
}

// Step by step, since the last link may point to a file that does not exist yet.
std::string WriteAs::placeOf(const std::string &path) const
{
    constexpr int maxLinks = 40;
    const bool follows = kind == ThisFile || kind == OwnFile;
    std::filesystem::path place = path;
    for (int i = 0; follows && i < maxLinks && !isNamelessFile(place); ++i) {
        std::error_code noLink;
        const std::filesystem::path target = std::filesystem::read_symlink(place, noLink);
        if (noLink)
            break;
        // A relative target counts from the link's folder: "/a/link" to "../b/x" gives
        // "/a/../b/x". An absolute one replaces the whole path.
        place = place.parent_path() / target;
    }
    return place;
}

bool WriteAs::mayReplace(const std::string &path) const
{
    struct stat status;
    if (kind == NewFile || kind == OwnFile)
        return kind == OwnFile;
    // The number counts only where it lasts; elsewhere, or when statfs() fails, size and time to
    // the nanosecond decide. Directories are refused, and so is a path where nothing is left.
    return look(path, &status) && !S_ISDIR(status.st_mode) && status.st_size == size && status.st_mtim.tv_sec == seconds
        && status.st_mtim.tv_nsec == nanoseconds && (status.st_ino == number || !numbersLast(path));
}
