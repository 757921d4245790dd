// Writes a file beside its target and gives it the target's name when it is whole. Every save
// and every in-place edit goes through this, so a failure never harms the old file.
//
//     ZovFileReplacement out(path, as);
//     if (int status = out.open())
//         return status;
//     fwrite(data, 1, size, out.file());
//     return out.commit();
#pragma once

#include "platform/pendingfile.h"

#include <cstdio>
#include <string>

struct ZovWrittenPicture;

class ZovFileReplacement {
public:
    // WriteAs tells whether a link is followed.
    ZovFileReplacement(const char *targetPath, const platform::WriteAs &as);
    // Deletes the new file unless it was committed.
    ~ZovFileReplacement();
    ZovFileReplacement(const ZovFileReplacement &) = delete;
    ZovFileReplacement &operator=(const ZovFileReplacement &) = delete;

    // ZOV_CANNOT_CREATE also when the target is write-protected or no regular file.
    int open();
    bool isOpen() const { return handle; }
    // Open for reading and writing; not the caller's to close.
    FILE *file() const { return handle; }
    // For codecs that write by name; good in this process only.
    const char *temporaryPath() const { return pending.path().c_str(); }
    const platform::WriteAs &writesAs() const { return as; }
    // ZOV_NAME_TAKEN when something has the name that may not go.
    // ZOV_WRITE_ERROR when any write to file() has failed, noticed by the writer or not. The new
    // file gets the permissions, the owner and the extended attributes of the old one.
    int commit();
    // For an edit that leaves the picture alone. ZOV_CORRUPT, and the old file stays, when the new one doesn't open
    // as that picture: a damaged file may open only as long as nothing in it moves.
    int commitSamePicture();
    // For a picture. ZOV_RESULT_UNREADABLE, and the old file stays, when the new one isn't whole. What takes no file's
    // place is only looked at if it must open.
    int commitPicture(const ZovWrittenPicture &written, bool mustOpen);

private:
    std::string target;
    platform::WriteAs as;
    platform::PendingFile pending;
    FILE *handle = nullptr;
};
