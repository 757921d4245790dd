// Lists and extracts archives of every kind that libarchive reads. An archive is a stream, so a
// reader serves one listing or one search; make it on the stack, in any thread.
#pragma once

#include "disk/archive/archiveentry.h"

#include <QStringList>
#include <QVector>

#include <atomic>
#include <limits>

class ArchiveReader;
class QIODevice;
struct archive;
struct archive_entry;

// Valid while its reader lives.
struct ArchiveEntryIterator {
    QString filter;
    ArchiveReader *reader = nullptr;
    archive_entry *entry = nullptr;

    bool atEnd() const { return !entry; }
    bool operator==(const ArchiveEntryIterator &other) const { return entry == other.entry; }
    bool operator!=(const ArchiveEntryIterator &other) const { return entry != other.entry; }
};

// The path of an entry is whole, as "/photos/a.zip/p1.jpg": nothing on the disk can have it, and no
// two archives share one.
struct ArchivedFile {
    // Null for any other path, and for that of the archive itself.
    static ArchivedFile fromPath(const QString &path);
    explicit operator bool() const { return !innerPath.isEmpty(); }

    QString archive;
    QString innerPath;
};

// The functions that take an inner path take an entry's whole path, too.
class ArchiveReader {
public:
    // Once `stop` is set, the archive seems to break off where the reader is.
    explicit ArchiveReader(const QString &archivePath, const std::atomic<bool> *stop = nullptr);
    ~ArchiveReader();

    bool isOpen() const { return handle; }
    bool isDamaged() const { return damaged; }       // a walk broke off before the end
    bool needsPassword() const { return encrypted; } // an entry passed so far can't be extracted
    void close();

    // The filter is empty for all entries, "/" for the top level, else a folder such as "a/b/".
    ArchiveEntryIterator begin(const QString &folderFilter = QString());
    ArchiveEntryIterator end() const { return {}; }
    void nextEntry(ArchiveEntryIterator &iterator);
    ArchiveEntry currentEntry(const ArchiveEntryIterator &iterator) const;
    QString currentPath(const ArchiveEntryIterator &iterator) const;
    ArchiveEntryIterator findEntry(const QString &innerPath);

    // What lies directly in a folder, with the subfolders that have no entry of their own.
    QVector<ArchiveEntry> listFolder(const QString &folder);

    // A few KB of a stranger's archive may unpack to more than the disk holds, so nothing larger is extracted unasked.
    static constexpr qint64 largestGlance = 512 << 20;
    // For a look at an entry that nobody asked to extract. The caller deletes the file. Empty on failure.
    QString extractToTemporary(const QString &innerPath);
    QString extractToTemporary(const ArchiveEntryIterator &iterator, const QString &folder);
    // Refuses links and entries that would land outside the folder. Empty on failure.
    QString extractToFile(const ArchiveEntryIterator &iterator, const QString &folder);
    // Entries of one inner folder, subfolders with all in them, side by side into the folder. One pass serves all,
    // since most formats can only be unpacked from their start. An empty path for each that did not come out whole.
    QStringList extractEntries(const QStringList &innerPaths, const QString &folder);

private:
    Q_DISABLE_COPY(ArchiveReader)

    QString innerPathOf(const QString &entryPath) const;
    bool copyData(QIODevice *target, qint64 mostBytes = std::numeric_limits<qint64>::max());
    bool isPlainFile(const ArchiveEntryIterator &iterator) const;
    bool extractAs(const ArchiveEntryIterator &iterator, const QString &folder, const QString &name);

    QString path;
    archive *handle = nullptr;
    bool damaged = false;
    bool encrypted = false;
    const std::atomic<bool> *const stop;
};

bool isArchiveSupportAvailable();

// A temporary file, which the caller deletes, with the archive's first picture in name order, else its first file.
QString extractArchivePath(const QString &archivePath);
