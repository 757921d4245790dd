// What may go when a file is written. Only the caller knows what the user was asked, so everything
// that writes files takes one of these, and none has a default. A plain value; any thread.
#pragma once

#include <cstdint>
#include <string>

class QString;
struct stat;

namespace platform {

class WriteAs {
public:
    // Never takes the place of anything.
    static WriteAs newFile();
    // May take the place of the file that has this name now, as the user was asked about it or as it
    // was read, but of no other and no newer one. Where nothing has the name: a new file.
    static WriteAs thisFile(const QString &path);
    static WriteAs thisFile(const std::string &path);
    // The file that is open
    static WriteAs thisFile(int descriptor);
    // Settings, lists and caches of the program, and what it makes in its temporary folder.
    static WriteAs ownFile();

    // For a further file that comes with the result and is named after it
    WriteAs companion(const std::string &path) const;

    // False also when nothing has the name: then a new file is all that it takes.
    bool mayReplace(const std::string &path) const;

private:
    enum Kind { NewFile, ThisFile, OwnFile };

    static WriteAs of(const struct stat &status);

    Kind kind = NewFile;
    uint64_t number = 0;
    int64_t size = 0, seconds = 0, nanoseconds = 0;
};

} // namespace platform
