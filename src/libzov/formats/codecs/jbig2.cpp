// JBIG2 files through jbig2dec. A page may tell its height only at its end, so a probe decodes too.
// A few damaged bytes can keep the codec busy for hours, so it runs isolated.
#include "libzov/formats/codecs/codecsupport.h"
#include "platform/isolation.h"

#include <cstdint>
#include <cstring>

#include <jbig2.h>
#undef inline

namespace {

constexpr char libraryName[] = "jbig2dec";

struct Jbig2 : ZovCodecLibrary {
    Jbig2()
        : ZovCodecLibrary(libraryName)
    {
    }
    ZOV_IMPORT(jbig2_ctx_new_imp);
    ZOV_IMPORT(jbig2_data_in);
    ZOV_IMPORT(jbig2_complete_page);
    ZOV_IMPORT(jbig2_page_out);
};

constexpr size_t largestBlock = 128 << 20;

// What the isolated codec leaves for us
struct Result {
    int pages;
    int status;
    uint32_t width;
    uint32_t height;
    uint32_t stride;
    uint8_t rows[largestBlock];
};

} // namespace

static void *reallocate(Jbig2Allocator *, void *memory, size_t size)
{
    return size > largestBlock ? nullptr : std::realloc(memory, size ? size : 1);
}

// Frees nothing, as its process ends with it.
static bool decode(const Jbig2 &jbig2, const ZovBuffer &bytes, int wantedPage, Result *result)
{
    Jbig2Allocator allocator = { [](Jbig2Allocator *self, size_t size) { return reallocate(self, nullptr, size); },
        [](Jbig2Allocator *, void *memory) { std::free(memory); }, reallocate };
    const Jbig2ErrorCallback silence = [](void *, const char *, Jbig2Severity, uint32_t) {};
    Jbig2Ctx *codec = jbig2.jbig2_ctx_new_imp(
        &allocator, Jbig2Options(), nullptr, silence, nullptr, JBIG2_VERSION_MAJOR, JBIG2_VERSION_MINOR);
    if (!codec)
        return false;
    const bool damaged = jbig2.jbig2_data_in(codec, bytes.data(), bytes.size()) < 0;

    result->pages = result->status = 0;
    const Jbig2Image *wanted = nullptr;
    const auto takePages = [&] {
        while (const Jbig2Image *page = jbig2.jbig2_page_out(codec)) {
            if (result->pages++ == wantedPage)
                wanted = page;
        }
    };
    takePages();
    // A page without its end shows what there is of it.
    if (!wanted && jbig2.jbig2_complete_page(codec) >= 0) {
        takePages();
        result->status = damaged ? ZOV_CORRUPT : ZOV_READ_ERROR;
    }
    if (!wanted || uint64_t(wanted->stride) * wanted->height > largestBlock)
        return false;
    result->width = wanted->width;
    result->height = wanted->height;
    result->stride = wanted->stride;
    std::memcpy(result->rows, wanted->data, size_t(wanted->stride) * wanted->height);
    return true;
}

static int putPage(const Result &page, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovCodecSizeIsSane(page.width, page.height) || page.stride < (page.width + 7) / 8
        || uint64_t(page.stride) * page.height > largestBlock)
        return ZOV_CORRUPT;
    ctx->imageCount = page.pages;
    ZOV_IMAGE_HEADER header;
    zovInitImageHeader(&header);
    header.width = int(page.width);
    header.height = int(page.height);
    header.compression = ZOV_COMPRESSION_OTHER;
    std::strcpy(header.compressionText, "JBIG2");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = zovLoadPutBlock(ctx, page.rows, page.stride, 0, 0, header.height, 0, header.width);
    zovLoadEnd(ctx, ZOV_PALETTE_INVERTED);
    return status ? status : page.status;
}

static int zovReadJbig2(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int leastSeconds = 2, bytesPerExtraSecond = 20 << 10;
    if (zovPeek(stream, 8) != "\x97JB2\r\n\x1A\n")
        return ZOV_NOT_THIS_FORMAT;
    const Jbig2 *jbig2 = zovCodec<Jbig2>();
    if (!jbig2)
        return ZOV_CODEC_FAILED;
    ZovBuffer bytes;
    if (int status = zovReadRest(stream, &bytes))
        return status;
    const platform::SharedBlock block(sizeof(Result));
    auto *result = static_cast<Result *>(block.data());
    if (!result)
        return ZOV_NO_MEMORY;
    const bool decoded = platform::runIsolated([&] { return decode(*jbig2, bytes, ctx->imageIndex, result); },
        leastSeconds + int(bytes.size() / bytesPerExtraSecond), [ctx] { return zovLoadProgress(ctx, 0) != 0; });
    return decoded ? putPage(*result, ctx) : ZOV_CORRUPT;
}

static const ZOV_FORMAT rows[] = {
    { "jbig2", "JBIG2", "jb2,jbig2", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovReadJbig2 },
};
static const ZovFormatFamily family(rows, libraryName);
