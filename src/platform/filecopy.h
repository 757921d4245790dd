// Copies one file block by block. The copy appears under its name only when it is whole, and an
// older file of that name stays until then; without commit() nothing is left. Any thread.
#pragma once

#include "platform/pendingfile.h"

#include <QString>

#include <ctime>
#include <memory>

namespace platform {

class FileCopy {
public:
    enum Result { Done, More, ReadFailed, WriteFailed, DiskFull, TooLarge, TargetExists, NameRefused };

    FileCopy() = default;
    ~FileCopy();
    Q_DISABLE_COPY_MOVE(FileCopy)

    // Regular files only: reading a pipe or a device may never end. Both take only whole paths.
    bool openSource(const QString &path);
    // A durable copy is on the disk when commit() returns. That is slow, and needed only when
    // something is deleted on the strength of it.
    bool createTarget(const QString &path, bool durable);
    Result copyBlock();
    qint64 bytesCopied() const { return copied; }
    // Gives the copy the source's permissions, times and tags, and its name. A durable copy answers
    // ReadFailed when somebody has written to the source meanwhile.
    Result commit(const WriteAs &as);

private:
    Result copyThroughBuffer();
    bool sourceHasChanged() const;

    int source = -1;
    PendingFile target;
    std::string sourcePath, targetPath;
    bool durable = false;
    bool kernelCopies = true;
    size_t kernelBlockSize = 256 << 10;
    qint64 sourceSize = 0, copied = 0;
    uint mode = 0;
    timespec times[2] = {};
    std::unique_ptr<char[]> buffer;
};

// All at once
bool copyFile(const QString &from, const QString &to, const WriteAs &as);

// One step within one file system; never copies.
bool renameEntry(const QString &from, const QString &to, bool replace);

// Gives a file a second name, on file systems that can do that.
bool addName(const QString &file, const QString &newName, bool replace);

// Whether the content stays when the original is deleted: the copy is a file of its own, or a second name.
bool outlasts(const QString &copy, const QString &original);

// Whether the original, which was `copied`, has got another content since: a phone was still sending the film, or
// another program has saved its edits. A second name shows the same one.
bool isOutdated(const QString &copy, const QString &original, const WriteAs &copied);

// A durable folder is on the disk afterwards, so that what is moved into it can be found after a power cut.
bool createFolder(const QString &path, bool durable);

// A file or link of that name stays until the new link is there.
bool createLink(const QString &linkTarget, const QString &path, bool replace);

// Whether there can be links in a folder, which may still be missing. Memory cards know none.
bool knowsLinks(const QString &folder);

} // namespace platform
