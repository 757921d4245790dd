// JBIG2 files through jbig2dec. A page may tell its height only at its end, so a probe decodes too.
#include "libzov/formats/codecs/codecsupport.h"

#include <cstdint>
#include <cstring>

#include <jbig2.h>
#undef inline

namespace {

constexpr char libraryName[] = "libjbig2dec.so.0";

// Functions of the library, which are called through the object that zovCodec returns.
struct Jbig2 : ZovCodecLibrary {
    Jbig2()
        : ZovCodecLibrary(libraryName)
    {
    }
    ZOV_IMPORT(jbig2_ctx_new_imp);
    ZOV_IMPORT(jbig2_ctx_free);
    ZOV_IMPORT(jbig2_data_in);
    ZOV_IMPORT(jbig2_complete_page);
    ZOV_IMPORT(jbig2_page_out);
    ZOV_IMPORT(jbig2_release_page);
};

// Refuses absurd claims of the file. The codec has no other callback that could stop it.
struct Allocator : Jbig2Allocator {
    // The base takes the three functions by position. The library hands the same base pointer back
    // to them, which is how reallocate finds ctx again.
    explicit Allocator(ZOV_LOAD_CONTEXT *context)
        : Jbig2Allocator{ allocate, release, reallocate }
        , ctx(context)
    {
    }

    static void *allocate(Jbig2Allocator *self, size_t size) { return reallocate(self, nullptr, size); }
    static void release(Jbig2Allocator *, void *memory) { std::free(memory); }
    static void *reallocate(Jbig2Allocator *self, void *memory, size_t size)
    {
        // 128 MiB for a single request, not for the sum of them. A nonzero answer of the progress
        // call refuses memory too, so a long decode can end at its next allocation.
        constexpr size_t largest = 128 << 20;
        const bool refused = size > largest || zovLoadProgress(static_cast<Allocator *>(self)->ctx, 0);
        // A size of 0 becomes 1, because realloc may free the block and return null for 0, which
        // would read as a refusal.
        return refused ? nullptr : std::realloc(memory, size ? size : 1);
    }

    ZOV_LOAD_CONTEXT *ctx;
};

} // namespace

static int putPage(const Jbig2Image &page, ZOV_LOAD_CONTEXT *ctx)
{
    // The sides are unsigned in the library's image, so they are checked before the casts to int.
    if (page.width > ZOV_MAX_SIDE || page.height > ZOV_MAX_SIDE || !page.data)
        return ZOV_CORRUPT;
    ZOV_IMAGE_HEADER header;
    zovInitImageHeader(&header);
    header.width = int(page.width);
    header.height = int(page.height);
    header.compression = ZOV_COMPRESSION_OTHER;
    std::strcpy(header.compressionText, "JBIG2");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovLoadPutBlock(ctx, page.data, page.stride, 0, 0, header.height, 0, header.width);
    // A set bit is black in JBIG2, hence the inverted palette. The load is ended even if putting
    // the rows failed.
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status;
}

static int zovReadJbig2(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (zovPeek(stream, 8) != "\x97JB2\r\n\x1A\n")
        return ZOV_NOT_THIS_FORMAT;
    const Jbig2 *jbig2 = zovCodec<Jbig2>();
    if (!jbig2)
        return ZOV_CODEC_FAILED;
    ZovBuffer bytes;
    if (int status = zovReadRest(stream, &bytes))
        return status;

    // Declared before the codec, so it is destroyed after it: jbig2_ctx_free still releases memory
    // through it.
    Allocator allocator(ctx);
    const Jbig2ErrorCallback silence = [](void *, const char *, Jbig2Severity, uint32_t) {};
    const auto codec = zovOwned(jbig2->jbig2_ctx_new_imp(&allocator, Jbig2Options(), nullptr, silence, nullptr,
                                    JBIG2_VERSION_MAJOR, JBIG2_VERSION_MINOR),
        jbig2->jbig2_ctx_free);
    if (!codec)
        return ZOV_CODEC_FAILED;
    // Damage does not end the reading here, since pages completed before it can still be taken.
    const bool damaged = jbig2->jbig2_data_in(codec.get(), bytes.data(), bytes.size()) < 0;

    // Stays corrupt if the wanted page never comes out.
    int status = ZOV_CORRUPT, pages = 0;
    // Takes the finished pages in order, counts them and releases them again. With imageIndex 1
    // the first page is counted and dropped, and the second is put.
    const auto takePages = [&] {
        while (Jbig2Image *page = jbig2->jbig2_page_out(codec.get())) {
            if (pages++ == ctx->imageIndex)
                status = putPage(*page, ctx);
            jbig2->jbig2_release_page(codec.get(), page);
        }
    };
    takePages();
    // A page without its end shows what there is of it.
    if (pages <= ctx->imageIndex && jbig2->jbig2_complete_page(codec.get()) >= 0) {
        takePages();
        // The page was shown but had no proper end, so success turns into an error. A failure of
        // putPage is kept.
        if (!status)
            status = damaged ? ZOV_CORRUPT : ZOV_READ_ERROR;
    }
    ctx->imageCount = pages;
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "jbig2", "JBIG2", "jb2,jbig2", ZOV_FORMAT_PROBED, zovReadJbig2, nullptr, nullptr,
        [] { return zovCodecIsInstalled(libraryName); } },
};
static const ZovFormatFamily family(rows);
