// Tells whether a file has been written since an image was read from it.
#pragma once

#include <QString>

enum class Patience; // widgets/diskanswer.h

// A plain value.
struct FileVersion {
    FileVersion() = default;
    // On the GUI thread, a disk that takes its time has no version to tell.
    explicit FileVersion(const QString &path);

    bool operator==(const FileVersion &other) const
    {
        return size == other.size && modified == other.modified && touched == other.touched;
    }
    bool operator!=(const FileVersion &other) const { return !(*this == other); }

    qint64 size = 0;
    qint64 modified = 0;
    qint64 touched = 0; // a new rating may leave the size as it was, and its writer may put the date back
};

// The version that a window shows. Where our own program changes the metadata, it is taken along, so a file that is
// no longer current has been changed by others. GUI thread.
class ShownVersion {
public:
    ShownVersion();
    ~ShownVersion();
    Q_DISABLE_COPY_MOVE(ShownVersion)

    // Best before the image is read: the file may change meanwhile.
    void note(const QString &path);
    void clear() { note(QString()); }
    QString file() const { return path; }
    // As it was noted, or as our own program has written metadata into it since; empty until the disk has answered.
    FileVersion noted() const;
    // The same file under another name
    void follow(const QString &newPath);
    // With brief patience, a file whose disk takes its time is not.
    bool isCurrent(Patience patience) const;
    // True once after each time that its metadata were written.
    bool takeNewMetadata();

private:
    friend class MetadataWrite;

    QString path;
    FileVersion version;
    quint64 lastNoted = 0;
    bool hasNewMetadata = false;
};

// Stands around every write of ours that leaves the file's picture as it is. Any thread.
class MetadataWrite {
public:
    explicit MetadataWrite(const QString &path);
    ~MetadataWrite();
    Q_DISABLE_COPY_MOVE(MetadataWrite)

private:
    const QString path;
    const quint64 begun;
    const FileVersion before;
};
