// What the reader and the writer of JPEG XR share. This brings in jxrlib's headers and their many
// macros, so it is included last.
#pragma once

#include "libzov/formats/codecs/codecsupport.h"

#define __ANSI__
#define DISABLE_PERF_MEASUREMENT
#include <JXRGlue.h>
#undef min
#undef max

constexpr char jxrLibraryName[] = "jxrglue";

struct JxrLibrary : ZovCodecLibrary {
    JxrLibrary()
        : ZovCodecLibrary(jxrLibraryName)
    {
    }
    ZOV_IMPORT(PKImageDecode_Create_WMP);
    ZOV_IMPORT(PKImageEncode_Create_WMP);
    ZOV_IMPORT(PixelFormatLookup);
    ZOV_IMPORT(GUID_PKPixelFormat8bppGray);
    ZOV_IMPORT(GUID_PKPixelFormat24bppRGB);
    ZOV_IMPORT(GUID_PKPixelFormat32bppRGBA);
};

// A jxrlib stream over one of ours, which stays the caller's.
struct ZovJxrStream : WMPStream {
    explicit ZovJxrStream(ZOV_STREAM *stream);

    ZOV_STREAM *file;
    bool failed = false; // jxrlib drops most errors of its streams
};

int zovWriteJxr(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);
