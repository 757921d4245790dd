// A format's row in the table. A format file ends with its rows and touches no other file:
//
//     static const ZOV_FORMAT rows[] = {
//         { "qoi", "Quite OK Image Format", "qoi", 0, zovReadQoi },
//     };
//     static const ZovFormatFamily family(rows);
//
// Where a row stands is decided by its short name, in formatorder.cpp.
#pragma once

#include "libzov/core/reader.h"
#include "libzov/core/storedtexts.h"
#include "libzov/core/writer.h"

constexpr int ZOV_MAX_SAVE_TYPES = 10;

// A function of save types finds its array preset like this and sets what it needs.
struct ZOV_SAVE_TYPE {
    int16_t type = -1; // a mask; ZOV_ANY_3_BYTES and ZOV_ANY_4_BYTES each take all true colour
    int16_t colors = -1;
    int16_t width = -1;
    int16_t height = -1;
    const char *extension = nullptr;
};

// The core counts the pages and replaces the target at the end. `end` frees the handle and is
// called after every successful `begin`; the source lives until then.
struct ZOV_MULTIPAGE_WRITER {
    int (*begin)(void **handle, ZOV_SOURCE *source, int pages, const ZOV_SAVE_PARAMS *params);
    int (*add)(void *handle, ZOV_SAVE_CONTEXT *ctx);
    int (*end)(void *handle);
};

constexpr uint32_t ZOV_FORMAT_PROBED = 0x1; // tried whatever the file's extension
constexpr uint32_t ZOV_FORMAT_GZIPPED = 0x2;
constexpr uint32_t ZOV_FORMAT_DOCUMENT = 0x4; // of which a load delivers a preview, a rendering or one part
// The reader knows its files by their content, counts all pictures in them, and tells in `holds` what it leaves out.
// Until a row says so, its files count as more than their picture, and a batch neither deletes nor replaces them.
constexpr uint32_t ZOV_FORMAT_TELLS_ALL = 0x8;
// The same of a container, into which every program may put what it likes. The word holds for those files whose
// account (ZovAccount) the reader has closed.
constexpr uint32_t ZOV_FORMAT_ACCOUNTS = 0x10;
constexpr uint32_t ZOV_FORMAT_HAS_READER = 0x100; // these two are set by zovInit
constexpr uint32_t ZOV_FORMAT_HAS_WRITER = 0x200;

struct ZOV_FORMAT {
    const char *shortName = nullptr; // at most 8 characters
    const char *description = nullptr;
    const char *extensions = nullptr; // separated by commas; "?" stands for one character
    uint32_t flags = 0;
    ZOV_LOAD_FUNCTION load = nullptr;
    int (*save)(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx) = nullptr;
    void (*types)(ZOV_SAVE_TYPE *types) = nullptr; // null takes every bitmap
    bool (*available)() = nullptr;                 // runs at every start, so it must not open a codec
    void (*exit)() = nullptr;
    const ZOV_MULTIPAGE_WRITER *multiPage = nullptr;
    // For files that pass for another format: true has this reader try a file before all others,
    // whatever its extension. Asked of every file, so it may look at a few bytes only.
    bool (*claims)(ZOV_STREAM *stream) = nullptr;
    // Whether a file has room for this text or block; null: for none. The writer gets those alone, and then stores
    // them. Whoever asks for a type as such gives an empty one.
    bool (*stores)(const ZOV_METADATA_BLOCK &block) = nullptr;
};

// Makes a file's rows known to zovInit, which leaves them out where the codec library that they need isn't installed.
class ZovFormatFamily {
public:
    template <size_t Count>
    explicit ZovFormatFamily(const ZOV_FORMAT (&familyRows)[Count], const char *codecLibrary = nullptr)
        : rows(familyRows)
        , count(Count)
        , library(codecLibrary)
        , next(first)
    {
        first = this;
    }

    static inline const ZovFormatFamily *first = nullptr;
    const ZOV_FORMAT *const rows;
    const size_t count;
    const char *const library;
    const ZovFormatFamily *const next;
};

// What several writers have room for
bool zovStoresExifAndXmp(const ZOV_METADATA_BLOCK &block);
bool zovStoresProfile(const ZOV_METADATA_BLOCK &block); // and the resolution
bool zovStoresResolution(const ZOV_METADATA_BLOCK &block);
bool zovStoresJpegSegments(const ZOV_METADATA_BLOCK &block);

// Lists of save types that several writers share
void zovCommonSaveTypes(ZOV_SAVE_TYPE *types);
void zovTiffSaveTypes(ZOV_SAVE_TYPE *types);
void zovJpegSaveTypes(ZOV_SAVE_TYPE *types);
void zovSgiSaveTypes(ZOV_SAVE_TYPE *types);
void zovTrueColourSaveTypes(ZOV_SAVE_TYPE *types);
void zovPcxSaveTypes(ZOV_SAVE_TYPE *types);
void zovPnmSaveTypes(ZOV_SAVE_TYPE *types);
void zovGifSaveTypes(ZOV_SAVE_TYPE *types);
void zovBinarySaveTypes(ZOV_SAVE_TYPE *types);
void zovIcoSaveTypes(ZOV_SAVE_TYPE *types);
void zovKolorRawSaveTypes(ZOV_SAVE_TYPE *types);
void zovRgb24SaveTypes(ZOV_SAVE_TYPE *types);
void zovGreySaveTypes(ZOV_SAVE_TYPE *types);
void zovGetDdsTypes(ZOV_SAVE_TYPE *types);
inline constexpr auto zovGetBinaryTypes = zovBinarySaveTypes;
inline constexpr auto zovTrueColorAlphaSaveTypes = zovTrueColourSaveTypes;
