// libjpeg's two objects, made to free themselves and to report errors as a result.
#pragma once

#include "libzov/core/stream.h"

#include <csetjmp>
#include <cstdio>
#include <vector>

#include <jpeglib.h>

// zovJpegErrorExit jumps to `jump`, so a codec that uses it must have this as its error manager.
struct ZovJpegErrors : jpeg_error_mgr {
    ZovJpegErrors();

    jmp_buf jump;
    bool inputEnded = false;  // harmless where only the closing marker is missing
    bool dataMissing = false; // some blocks were made up
};

template <class Codec>
class ZovJpegCodec {
public:
    ZovJpegCodec() { info.err = &errors; }
    ~ZovJpegCodec() { jpeg_destroy(common()); }
    ZovJpegCodec(const ZovJpegCodec &) = delete;
    ZovJpegCodec &operator=(const ZovJpegCodec &) = delete;

    // False when libjpeg gave up. It leaves `calls` by a jump, so nothing with a destructor may
    // live in there.
    template <class Calls>
    bool run(Calls calls)
    {
        if (setjmp(errors.jump))
            return false;
        if (!info.mem)
            create(&info);
        calls();
        return true;
    }

    j_common_ptr common() { return reinterpret_cast<j_common_ptr>(&info); }

    Codec info = {};
    ZovJpegErrors errors;

private:
    static void create(jpeg_decompress_struct *codec) { jpeg_create_decompress(codec); }
    static void create(jpeg_compress_struct *codec) { jpeg_create_compress(codec); }
};

using ZovJpegDecoder = ZovJpegCodec<jpeg_decompress_struct>;
using ZovJpegEncoder = ZovJpegCodec<jpeg_compress_struct>;

// Collects an encoder's output. Attach it by setting the encoder's `dest`.
struct ZovJpegMemoryTarget : jpeg_destination_mgr {
    ZovJpegMemoryTarget();

    std::vector<uint8_t> bytes; // of the last picture that was finished
};

// Makes a decoder give up on files with absurdly many scans, and, with a context, when the load
// is stopped. Attach it by setting the decoder's `progress`.
struct ZOV_LOAD_CONTEXT;
struct ZovJpegWatch : jpeg_progress_mgr {
    explicit ZovJpegWatch(ZOV_LOAD_CONTEXT *context = nullptr);

    ZOV_LOAD_CONTEXT *ctx;
    bool aborted = false;
};

// A frame of more blocks than its bytes could describe, which would only eat memory and time.
bool zovJpegIsImplausible(const jpeg_decompress_struct &info, uint64_t bytes);
// Reads `count` rows, `stride` apart, from a started decoder. For use inside run().
void zovJpegReadRows(jpeg_decompress_struct *info, uint8_t *rows, ptrdiff_t stride, int count);

// What the APP1 segments of XMP begin with, terminator included.
constexpr char jpegXmpHeader[] = "http://ns.adobe.com/xap/1.0/";
constexpr char jpegExtendedXmpHeader[] = "http://ns.adobe.com/xmp/extension/";
constexpr char jpegIccHeader[] = "ICC_PROFILE";

struct ZOV_SAVE_CONTEXT;
// The stream is left open.
int zovWriteJpeg(ZOV_STREAM *stream, ZOV_SAVE_CONTEXT *ctx);
int zovWriteJpegFile(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);
