// Multiple Network Graphics, as the PNG images that it holds; nothing is composed.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/sharedreaders.h"

#include <string>

// The wanted image as a PNG file of its own; empty when there is none.
static std::string extractImage(ByteReader in, ZOV_LOAD_CONTEXT *ctx)
{
    std::string png;
    std::string_view sharedPalette;
    bool inImage = false;
    for (ctx->imageCount = 0; in.left() >= 12;) {
        const char *start = reinterpret_cast<const char *>(in.current());
        const size_t size = in.be32();
        if (!in.skip(size + 8))
            break;
        const std::string_view chunk(start, size + 12), name = chunk.substr(4, 4);
        if (name == "MEND")
            break;
        if (name == "IHDR") {
            inImage = true;
            if (ctx->imageCount++ == ctx->imageIndex)
                png = "\x89PNG\r\n\x1A\n";
        }
        // An image asks for the shared palette with an empty one of its own.
        if (name == "PLTE" && !inImage)
            sharedPalette = chunk;
        if (inImage && ctx->imageCount - 1 == ctx->imageIndex)
            png += name == "PLTE" && size == 0 ? sharedPalette : chunk;
        inImage = inImage && name != "IEND";
    }
    return png;
}

static int zovReadMng(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    char signature[8];
    if (!ByteReader(signature, zovRead(signature, 1, sizeof signature, stream)).match("\x8AMNG\r\n\x1A\n"))
        return ZOV_NOT_THIS_FORMAT;
    ZovBuffer chunks;
    if (int status = zovReadRest(stream, &chunks))
        return status;
    const std::string png = extractImage(ByteReader(chunks.data(), chunks.size()), ctx);
    constexpr size_t interlaceOffset = 28;
    if (png.size() <= interlaceOffset)
        return ZOV_READ_ERROR;
    const ZovStreamPtr image(zovOpenMemoryStream(png.data(), png.size()));
    if (!image)
        return ZOV_NO_MEMORY;
    return zovReadPng(image.get(), ctx,
        png[interlaceOffset] ? "Multiple Network Graphics (Interlaced)" : "Multiple Network Graphics");
}

static const ZOV_FORMAT rows[] = {
    { "mng", "Multiple Network Graphics", "mng", ZOV_FORMAT_PROBED, zovReadMng },
};
static const ZovFormatFamily family(rows);
