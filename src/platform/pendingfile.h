// A file that is being written and gets its name only when it is whole. Until then it has none at
// all, so that nothing is left even when we are killed; where the file system can't do that (memory
// cards, network shares) it has a hidden one. Paths are in the system's own bytes. Any thread.
#pragma once

#include "platform/writeas.h"

#include <string>

namespace platform {

class PendingFile {
public:
    enum Result { Done, WriteFailed, NameTaken, NameRefused };

    PendingFile() = default;
    // The file goes unless it was published.
    ~PendingFile();
    PendingFile(const PendingFile &) = delete;
    PendingFile &operator=(const PendingFile &) = delete;

    // When the target is itself a pending file, that one is emptied and written: it can't be
    // replaced, and needs no protection.
    bool create(const std::string &target, unsigned permissions);
    // Open for reading and writing; not the caller's to close.
    int descriptor() const { return file; }
    // For code of this process that writes by name. Empty before create() and after publish().
    const std::string &path() const { return provisionalPath; }

    // Waits until the content is on the disk.
    bool sync();
    // One step, in which a reader finds either the old file or the whole new one.
    // NameTaken when something has the name that may not go.
    Result publish(const WriteAs &as);

private:
    enum Kind { Nameless, Hidden, Borrowed };

    Result nameTheNameless(bool replace);
    Result renameTheHidden(bool replace);

    Kind kind = Nameless;
    int file = -1;
    std::string target;
    std::string provisionalPath;
};

// Whether this is the path() of a pending file that has no name.
bool isNamelessFile(const std::string &path);

// A name that nobody has, hidden from the browser, and short enough beside a name of any length.
std::string hiddenNameBeside(const std::string &path);

// One step within one file system; never copies.
bool renameNative(const std::string &from, const std::string &to, bool replace);

// False when the disk has not taken the content. That a file system has no way to tell is no failure.
bool syncToDisk(int descriptor);

// Makes a new name in that folder outlast a power cut.
bool syncFolderOf(const std::string &path);

} // namespace platform
