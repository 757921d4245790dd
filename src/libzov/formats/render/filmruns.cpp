// Run-length coded frames of film production, and the object files of the ray tracer Vort.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/render/pixellines.h"

#include <algorithm>
#include <vector>

using Runs = ZovPixelLines::Runs;

static int zovLoadLucasFilm(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { literals = 0x10, runs = 0x20 };
    if (!zovHasBytesAt(stream, 0, std::string_view("\xEB\xE8\0\0", 4)) || !zovHasBytesAt(stream, 134, "R8G8B8A8"))
        return ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, 460);
    const int height = zovReadWordLE(stream), width = zovReadWordLE(stream);
    zovSeek(stream, 512);
    const int offset = zovReadWordLE(stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 32, "Prims");
    header.flags = ZOV_LINE_REVERSED;
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    zovSeek(stream, offset);
    ZovPixelLines lines(ctx, 4, Runs::EndWithTheLine);
    int status = ZOV_OK;
    while (!lines.isDone() && !status) {
        uint8_t record[2], run[5] = {};
        status = zovReadExactly(stream, record, sizeof record);
        if (!status && record[0] == 0 && record[1] == 0)
            zovSeek(stream, (zovTell(stream) + 15) / 16 * 16);
        const bool isRun = record[1] == runs;
        for (int i = 0; i <= record[0] && !status && (isRun || record[1] == literals); ++i) {
            status = zovReadExactly(stream, run + !isRun, isRun ? 5 : 4);
            if (!status)
                status = lines.add(run + 1, run[0] + 1);
        }
    }
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadPixibox(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (zovReadLongLE(stream) != 0x04004949 || zovReadLongLE(stream) != 0x00010002
        || zovReadLongLE(stream) != 0x00040008)
        return ZOV_NOT_THIS_FORMAT;
    zovSkip(stream, 2);
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 32, "Pixibox");
    header.origin = ZOV_ORIGIN_BOTTOM;
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    zovSeek(stream, 1024);
    ZovPixelLines lines(ctx, 4, Runs::EndWithTheLine);
    int status = ZOV_OK;
    while (!lines.isDone() && !status) {
        uint8_t run[5];
        status = zovReadExactly(stream, run, sizeof run);
        if (!status)
            status = lines.add(run + 1, run[0] ? run[0] : width - lines.column());
    }
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadLightWork(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum { lastField = 1, longField = 19 };
    constexpr uint32_t moreFollows = 0x07FFFFFF;
    if (!zovHasBytesAt(stream, 2, "Copyright_lightWork_Design_Limited:LightWorkImage") || !zovSeek(stream, 55))
        return ZOV_NOT_THIS_FORMAT;
    for (int field; (field = getc_unlocked(stream->file)) != lastField;) {
        if (field == EOF)
            return ZOV_NOT_THIS_FORMAT;
        zovSkip(stream, field == longField ? 4 : std::max(getc_unlocked(stream->file), 0));
    }
    const uint32_t width = zovReadLongBE(stream), height = zovReadLongBE(stream);
    zovSkip(stream, 9);
    if (zovReadLongBE(stream) == moreFollows)
        zovSkip(stream, 14);
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 24, "Light Work Image");
    header.compression = ZOV_COMPRESSION_RLE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ZovPixelLines lines(ctx, 3, Runs::EndWithTheLine);
    int status = ZOV_OK;
    while (!lines.isDone() && !status) {
        uint8_t run[4];
        status = zovReadExactly(stream, run, sizeof run);
        if (!status)
            status = lines.add(run + 1, std::max<int>(run[0], 1));
    }
    zovLoadEnd(ctx);
    return status;
}

namespace {

struct VortImage {
    uint32_t pixels = 0, width = 0, height = 0, bits = 0, palette = 0, colors = 0;
    bool hasAlpha = false, isPacked = false;
};

} // namespace

// A number of as many bytes as the one before it says
static uint32_t readVortNumber(ByteReader &in)
{
    uint32_t value = 0;
    for (int length = in.u8(); length > 0; --length)
        value = value << 8 | in.u8();
    return value;
}

static void readVortObject(ByteReader object, VortImage *image)
{
    enum { imageObject = 1, colorMapObject = 3 };
    const int type = object.u8();
    ByteReader fields = object.sub(std::min<uint64_t>(readVortNumber(object), object.left()));
    while (!fields.atEnd() && fields.ok()) {
        const int field = fields.u8();
        const uint32_t value = readVortNumber(fields);
        if (type == colorMapObject && field <= 1)
            (field ? image->colors : image->palette) = value;
        if (type != imageObject)
            continue;
        if (field == 0)
            image->pixels = value;
        if (field == 1)
            image->width = value;
        if (field == 2)
            image->height = value;
        if (field == 3)
            image->bits = value;
        if (field == 7)
            image->hasAlpha = true;
        if (field == 10)
            image->bits = 8;
        if (field == 11)
            image->isPacked = true;
    }
}

static VortImage readVortObjects(const ZovBuffer &data)
{
    enum { rootObject = 0, objectField = 2 };
    constexpr int mostObjects = 10;
    VortImage image;
    ByteReader in(data.data(), data.size());
    in.skip(6);
    in.seek(readVortNumber(in));
    if (in.u8() != rootObject)
        return image;
    ByteReader fields = in.sub(std::min<uint64_t>(readVortNumber(in), in.left()));
    for (int objects = 0; objects < mostObjects && !fields.atEnd() && fields.ok();) {
        const int field = fields.u8();
        const uint32_t offset = readVortNumber(fields);
        ByteReader object(data.data(), data.size());
        if (field == objectField && object.seek(offset)) {
            readVortObject(object, &image);
            ++objects;
        }
    }
    return image;
}

static int readVortLines(ByteReader in, ZOV_LOAD_CONTEXT *ctx, bool isPacked, int storedBytes, int pixelBytes)
{
    ZovPixelLines lines(ctx, pixelBytes, Runs::EndWithTheLine);
    while (!lines.isDone()) {
        const int code = isPacked ? in.u8() : 0x81;
        const bool isLiteral = code & 0x80;
        for (int i = 0; i < (isLiteral ? code & 0x7F : 1); ++i) {
            const uint8_t *pixel = in.take(uint64_t(storedBytes));
            if (!pixel)
                return ZOV_READ_ERROR;
            if (int status = lines.add(pixel, isLiteral ? 1 : code + 1))
                return status;
        }
        if (!in.ok())
            return ZOV_READ_ERROR;
    }
    return ZOV_OK;
}

static int zovLoadVort(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovBuffer data;
    if (!zovHasBytesAt(stream, 0, "VORT01") || !zovSeek(stream, 0) || zovReadRest(stream, &data))
        return ZOV_NOT_THIS_FORMAT;
    const VortImage image = readVortObjects(data);
    const uint32_t bits = image.bits > 8 && image.hasAlpha ? 32 : image.bits;
    if (bits != 8 && bits != 24 && bits != 32)
        return ZOV_NOT_THIS_FORMAT;
    uint8_t palette[3][256] = {};
    ByteReader in(data.data(), data.size());
    in.seek(image.palette);
    for (auto &channel : palette)
        in.read(channel, std::min(image.colors, 256u));
    ZOV_IMAGE_HEADER header = zovImageHeader(int(image.width), int(image.height), int(bits), "Vort");
    header.compression = image.isPacked ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    in.seek(image.pixels);
    const int pixelBytes = int(bits / 8);
    // An index has its alpha behind it.
    const int status = readVortLines(in, ctx, image.isPacked, bits == 8 && image.hasAlpha ? 2 : pixelBytes, pixelBytes);
    zovLoadEnd(ctx, ZOV_PALETTE_PLANAR, 8, image.colors && bits == 8 ? palette : nullptr);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "lff", "LucasFilm Format", "lff", ZOV_FORMAT_PROBED, zovLoadLucasFilm },
    { "prisms", "Prisms", "pri", ZOV_FORMAT_PROBED, zovLoadLucasFilm },
    { "pixi", "Pixibox", "pxb", ZOV_FORMAT_PROBED, zovLoadPixibox },
    { "lwi", "Light Work Image", "lwi", ZOV_FORMAT_PROBED, zovLoadLightWork },
    { "vort", "Vort", "pix", ZOV_FORMAT_PROBED, zovLoadVort },
};
static const ZovFormatFamily family(rows);
