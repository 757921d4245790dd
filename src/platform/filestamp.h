// The attributes and times of a file, to put them back after it was rewritten or copied.
#pragma once

#include <QDateTime>
#include <QString>

namespace platform {

enum FileAttribute { readOnlyFile = 1, hiddenFile = 2 };

// Times count 100 ns since 1601-01-01 UTC; 0 is unknown.
struct FileStamp {
    int attributes = -1;
    qint64 size = -1;
    quint64 created = 0, accessed = 0, modified = 0;
};

constexpr bool canSetCreationTime = false;

bool readFileStamp(const QString &path, FileStamp *out, int *errorCode = nullptr);
bool setFileAttributes(const QString &path, int attributes);

// A time of 0 is left as it is.
bool setFileTimes(const QString &path, quint64 accessed, quint64 modified);

bool isHiddenFile(const QString &path);

quint64 fileTime(const QDateTime &time);

} // namespace platform
