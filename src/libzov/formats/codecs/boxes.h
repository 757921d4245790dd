// The boxes that HEIC, AVIF, JPEG XL and CR3 files consist of, and most films.
#pragma once

#include "libzov/core/bytereader.h"
#include "libzov/core/reader.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

struct ZovBox {
    std::string type;
    ByteReader content;
};
std::vector<ZovBox> zovBoxesIn(ByteReader in);

struct ZovBoxPlace {
    std::string type;
    int64_t content;
    int64_t end;
};
// The one that begins at `place` and ends within `end`; nothing where there is none. Here and below, the stream's
// position changes.
std::optional<ZovBoxPlace> zovBoxAt(ZOV_STREAM *stream, int64_t place, int64_t end);
// The boxes of the file itself, up to what is none.
std::vector<ZovBoxPlace> zovFindBoxes(ZOV_STREAM *stream);

struct ZovHeifItem {
    std::string type;
    std::string mimeType;
    bool isHidden;
    ByteReader entry; // as it stands in the list of items
};

// From a grid to its tiles ("dimg"); from a thumbnail, an extra picture or metadata to what they belong to ("thmb",
// "auxl", "cdsc")
struct ZovHeifReference {
    std::string type;
    uint32_t from;
    std::vector<uint32_t> to;
};

// Where an item's bytes lie: from the start of the file, or in the box "idat"
struct ZovHeifLocation {
    struct Part {
        uint64_t offset, size;
    };
    uint32_t item;
    bool isInFile;
    std::vector<Part> parts;
};

// What a HEIC or AVIF file says about its items: pictures, their parts and metadata. Empty for other files.
struct ZovHeifMeta {
    explicit ZovHeifMeta(ZOV_STREAM *stream);

    // Empty when there is none.
    ByteReader box(const std::string &type) const;
    // In the file's order. Items may share a property.
    std::vector<ZovBox> propertiesOf(uint32_t item) const;
    // In the file's order, which may name an item twice
    std::vector<ZovHeifLocation> locations() const;
    // What others are put together from. A tone map only changes how its photo is shown.
    std::set<uint32_t> tiles() const;
    // Beside the photo: a gain map, depth and the like, but not its transparency
    std::set<uint32_t> extraPictures() const;

    ZovBuffer bytes;
    int64_t place = 0; // of the bytes in the file
    std::map<std::string, ByteReader> boxes;
    std::map<uint32_t, ZovHeifItem> items;
    std::vector<ZovHeifReference> references;

private:
    void readItems();
    void readReferences();
    void readProperties();

    std::vector<ZovBox> properties;
    std::map<uint32_t, std::vector<size_t>> propertiesOfItem;
};

// Accounts for a file. `known` are the boxes that its reader delivers, or whose content is accounted for.
void zovAccountForBoxes(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, std::initializer_list<std::string_view> known);
// What stands in the box "meta". `pictures` are those that an image index reaches.
void zovAccountForHeifItems(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int pictures);
