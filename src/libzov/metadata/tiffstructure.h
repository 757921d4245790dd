// The directories of a TIFF structure: an EXIF block in memory, or a TIFF, BigTIFF or camera raw
// file. Every offset and count is checked here, so an entry's value always lies inside the data.
#pragma once

#include "libzov/metadata/zovmetadata.h"

#include <cstdio>
#include <string>
#include <vector>

namespace TiffTag {
enum : uint16_t {
    ImageWidth = 256,
    ImageLength = 257,
    BitsPerSample = 258,
    Compression = 259,
    Photometric = 262,
    FillOrder = 266,
    ImageDescription = 270,
    Make = 271,
    Model = 272,
    StripOffsets = 273,
    Orientation = 274,
    SamplesPerPixel = 277,
    RowsPerStrip = 278,
    StripByteCounts = 279,
    XResolution = 282,
    YResolution = 283,
    PlanarConfig = 284,
    T4Options = 292,
    ResolutionUnit = 296,
    Software = 305,
    DateTime = 306,
    Predictor = 317,
    ColorMap = 320,
    TileWidth = 322,
    TileLength = 323,
    TileOffsets = 324,
    TileByteCounts = 325,
    ExtraSamples = 338,
    SampleFormat = 339,
    JpegTables = 347,
    JpegOffset = 513,
    JpegLength = 514,
    YCbCrCoefficients = 529,
    YCbCrSubsampling = 530,
    ReferenceBlackWhite = 532,
    Xmp = 700,
    Iptc = 33723,
    Photoshop = 34377,
    ExifPointer = 34665,
    IccProfile = 34675,
    GpsPointer = 34853,
    IsoSpeed = 34855,
    DateTimeOriginal = 36867,
    DateTimeDigitized = 36868,
    MakerNote = 37500,
    ColorSpace = 40961,
    PixelXDimension = 40962,
    PixelYDimension = 40963,
    InteropPointer = 40965,
    PrintImageMatching = 50341,
};
}

// Bytes of one value; 0 for an unknown type.
int tiffTypeSize(int type);
// Turns values of a type into the other byte order.
void tiffSwapValues(uint8_t *data, size_t size, int type);
// Tags of a main directory that say how and where the file keeps its pixels, or that become
// blocks of their own. They mean nothing in another file.
bool tiffIsStorageTag(int tag);

inline uint64_t tiffLoad(const uint8_t *bytes, int size, bool bigEndian)
{
    uint64_t value = 0;
    for (int i = 0; i < size; i++)
        value = value << 8 | bytes[bigEndian ? i : size - 1 - i];
    return value;
}

inline void tiffStore(uint8_t *bytes, int size, bool bigEndian, uint64_t value)
{
    for (int i = 0; i < size; i++, value >>= 8)
        bytes[bigEndian ? size - 1 - i : i] = uint8_t(value);
}

inline void tiffAppend(std::vector<uint8_t> &bytes, int size, bool bigEndian, uint64_t value)
{
    bytes.resize(bytes.size() + size);
    tiffStore(&bytes[bytes.size() - size], size, bigEndian, value);
}

struct TiffEntry {
    uint16_t tag;
    uint16_t type;
    uint32_t count;
    uint64_t position; // of the entry
    uint64_t offset;   // of its value, also when that stands in the entry
    uint64_t size;
};

struct TiffDirectory {
    int kind = ZOV_IFD_MAIN;
    uint64_t offset = 0;
    uint64_t nextPosition = 0; // where the offset of the next directory stands
    uint64_t next = 0;
    std::vector<TiffEntry> entries; // without those of unknown type or outside the data

    std::vector<uint16_t> lostTags; // of entries that are left out
    bool isCutOff = false;          // the data end within the entries

    const TiffEntry *find(int tag) const;
};

class TiffStructure {
public:
    // Both check the header. The data or the file must outlive the object.
    bool open(const uint8_t *data, size_t size);
    bool open(FILE *file, uint64_t size);

    bool isBigEndian() const { return bigEndian; }
    bool isBigTiff() const { return version == 43; }
    // Camera makers use other numbers than 42 and 43.
    bool isStandard() const { return version == 42 || version == 43; }
    int offsetSize() const { return isBigTiff() ? 8 : 4; }
    int countSize() const { return isBigTiff() ? 8 : 2; }
    int entrySize() const { return isBigTiff() ? 20 : 12; }
    uint64_t size() const { return length; }
    uint64_t firstOffset() const { return first; }

    bool contains(uint64_t offset, uint64_t count) const { return offset <= length && count <= length - offset; }
    // Safe from several threads at once.
    bool read(uint64_t offset, void *target, size_t count) const;
    uint64_t number(uint64_t offset, int count) const;

    bool readDirectory(uint64_t offset, TiffDirectory *directory) const;
    // The offsets of the chain of main directories, each once.
    std::vector<uint64_t> chain() const;
    // A main directory and the EXIF, GPS and interoperability directories that it leads to.
    std::vector<TiffDirectory> readFamily(uint64_t offset) const;

    std::vector<uint8_t> bytes(const TiffEntry &entry) const;
    // Up to the first zero, without trailing blanks.
    std::string text(const TiffEntry &entry) const;
    // From a value of any numeric type; NaN beyond the count and for a zero denominator.
    double real(const TiffEntry &entry, uint32_t index = 0) const;
    int64_t integer(const TiffEntry &entry, uint32_t index = 0) const;
    int64_t integer(const TiffDirectory &directory, int tag, int64_t fallback) const;
    std::vector<uint64_t> integers(const TiffEntry &entry) const;

private:
    bool readHeader();

    const uint8_t *memory = nullptr;
    FILE *file = nullptr;
    uint64_t length = 0;
    uint64_t first = 0;
    int version = 0;
    bool bigEndian = false;
};

// Appends an item whose bytes are in the list's byte order.
bool tagListAdd(ZOV_TAG_LIST *list, int ifd, int tag, int type, uint32_t count, const void *bytes);
// Appends an entry of a structure, converted to the list's byte order.
bool tagListCopy(ZOV_TAG_LIST *list, int ifd, const TiffStructure &tiff, const TiffEntry &entry);
// The value of an item as it stands in a file of the list's byte order.
std::vector<uint8_t> tagListBytes(const ZOV_TAG_LIST &list, const ZOV_TAG &item);
// The EXIF block ("Exif", 0, 0 and the structure) for the picture whose directory lies at
// `offset` in a TIFF or camera raw file; empty when that has nothing to tell.
// `leftOut` becomes the size of the values that found no room.
std::vector<uint8_t> exifBlockFromTiff(const TiffStructure &tiff, uint64_t offset, int64_t *leftOut = nullptr);
