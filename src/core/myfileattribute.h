// A snapshot of a file's attributes and times, to be put back after the file has been rewritten or
// given to a copy. Best effort: what can't be read or set is left as it is. Any thread.
//
// A file that was rewritten and is as long as before gets a date four seconds later, unless the user has chosen one:
// rsync, Syncthing and backups look at size and date alone. FAT counts in twos, and some programs forgive two seconds.
#pragma once

#include "platform/filestamp.h"

#include <QString>

class QDateTime;

class MyFileAttribute {
public:
    enum Flag { Attributes = 1, Times = 2, CreationTime = 4 };

    MyFileAttribute() = default;
    explicit MyFileAttribute(const QString &path, bool unhide = false);

    bool isValid() const { return stamp.attributes != -1; }
    bool isReadOnly() const;
    void setCreationTime(const QDateTime &time);
    void setLastWriteTime(const QDateTime &time);

    void restore(int flags) const;
    void applyTo(const QString &target, int flags) const;

private:
    quint64 writeTimeFor(const QString &target) const;

    platform::FileStamp stamp;
    QString path;
};

// The form of a path that the system takes whatever its length.
QString toLongPath(const QString &path);
void setHiddenAttribute(const QString &path, bool hidden);
// Units of 100 ns since 1601-01-01 UTC.
quint64 toFileTime(const QDateTime &time);
