// How a reader accounts for all that it finds in a file, so that nobody deletes or replaces the file for its picture
// alone.
#pragma once

#include "libzov/core/stream.h"
#include "libzov/core/zovtypes.h"

// What a file has beside the pictures, the comment and the blocks that its load delivers, as a reader's walk over the
// container finds it. Nobody has to tell what is worthless without its file.
class ZovAccount {
public:
    ZovAccount() = default;
    explicit ZovAccount(bool isWanted)
        : wanted(isWanted)
    {
    }

    // Thumbnails and lists do without, and read no more of a file than they show.
    bool isWanted() const { return wanted; }
    // Known to be no more than metadata, however long
    void addMetadata() { hasData = true; }
    // Bytes of unknown use. Few of them count as metadata; many may be what the file was made for.
    void addUnknown(int64_t bytes) { unknownBytes += bytes; }
    // Films, and pictures of unknown use
    void addFilm() { hasFilm = true; }
    // For bytes between the parts of a container, from `place` to before `end`
    void addGap(ZOV_STREAM *stream, int64_t place, int64_t end);
    // All parts of the container have been seen, the last of which ends here. Before that, nobody vouches for the file.
    void close(ZOV_STREAM *stream, int64_t end);

    bool isClosed() const { return closed; }
    // More than a user would take for the picture's metadata
    bool keepsOriginal() const { return hasFilm || unknownBytes > mostMetadata; }
    uint32_t holds() const
    {
        return (hasData || unknownBytes > mostStrayBytes ? ZOV_HOLDS_DATA : 0) | (hasFilm ? ZOV_HOLDS_PICTURES : 0);
    }

private:
    static constexpr int64_t mostStrayBytes = 16, mostMetadata = 65536;
    bool wanted = false;
    int64_t unknownBytes = 0;
    bool hasData = false;
    bool hasFilm = false;
    bool closed = false;
};
