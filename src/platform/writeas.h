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
    // Something new that may take the place of what has this name now, as the user was asked about it, but of no other
    // and no newer file. A link goes itself, and the file to which it leads stays.
    static WriteAs thisName(const QString &path);
    // The same for a change of that file, as it was read: it is also reached by a link. Where nothing has the name: a
    // new file.
    static WriteAs thisFile(const QString &path);
    static WriteAs thisFile(const std::string &path);
    // The file that is open
    static WriteAs thisFile(int descriptor);
    // Settings, lists and caches of the program, and what it makes in its temporary folder.
    static WriteAs ownFile();

    // For a further file that comes with the result and is named after it
    WriteAs companion(const std::string &path) const;

    // The path that the file gets. A change of what lies behind a link goes there, though nothing may be there yet.
    std::string placeOf(const std::string &path) const;

    // False also when nothing has the name: then a new file is all that it takes. Nor does a folder ever go.
    bool mayReplace(const std::string &path) const;

private:
    enum Kind { NewFile, ThisName, ThisFile, OwnFile };

    static WriteAs of(const struct stat &status);

    Kind kind = NewFile;
    uint64_t number = 0;
    int64_t size = 0, seconds = 0, nanoseconds = 0;
};

} // namespace platform
