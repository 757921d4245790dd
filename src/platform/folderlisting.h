// What the file system tells of a file, read with as few system calls as it allows.
// A QFileInfo asks again for each group of values and is several times the size. Any thread.
#pragma once

#include <QString>
#include <QVector>

#include <limits>

namespace platform {

// For a link, all but isSymLink and isHidden describe its target; a broken link does not exist.
struct FileFacts {
    static constexpr qint64 noTime = std::numeric_limits<qint64>::min();

    qint64 size = 0;
    qint64 modified = noTime; // milliseconds since 1970
    qint64 created = noTime;
    qint64 accessed = noTime;
    bool exists = false;
    bool isDir = false;
    bool isFile = false;
    bool isSymLink = false;
    bool isHidden = false;
};

struct FolderEntry {
    QString name;
    FileFacts facts;
};

FileFacts readFileFacts(const QString &path);

// Files, folders and links in the order of the file system, without "." and "..". Pipes, sockets
// and devices are left out: opening one may never return. False when the folder can't be read. Most disks tell with a
// name whether it is a file or a folder. Who needs no other facts spares a call for each.
bool listFolder(const QString &folder, QVector<FolderEntry> *entries, bool kindsAlone = false);

// Such as "/proc": what lies there is made up by the system, without end.
bool isSystemTree(const QString &canonicalPath);

} // namespace platform

Q_DECLARE_TYPEINFO(platform::FolderEntry, Q_MOVABLE_TYPE);
