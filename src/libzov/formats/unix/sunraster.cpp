// Sun raster files.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/runlength.h"

// Loads a 32-byte header of big-endian words, a colour map and lines padded to 16 bits. The map is
// read even when it will not be used, because the pixels start behind it. Run-length data goes
// through a reader built on the function below, which returns one value and its count, or -1 at
// the end of the file. Lines of 32-bit pixels are then packed to 24 bits in place.
static int readRun(FILE *file, uint8_t *value)
{
    constexpr int escape = 0x80;
    int byte = getc_unlocked(file);
    // 80 00 stands for a single byte 0x80, and 80 04 07 for five bytes of 07. The end of the file
    // right after the escape is not zero either, so the next read reports it.
    const int repeats = byte == escape ? getc_unlocked(file) : 0;
    if (repeats)
        byte = getc_unlocked(file);
    *value = uint8_t(byte);
    return byte == EOF ? -1 : repeats + 1;
}

// All red, all green, all blue.
static int readPalette(ZOV_STREAM *stream, uint32_t size, uint8_t (*palette)[3])
{
    ZovBuffer map;
    if (int status = zovReadBlock(stream, size, &map))
        return status;
    // Colours beyond 256 are dropped, and missing ones keep the zeros set by the caller.
    for (uint32_t i = 0; i < std::min(size / 3, 256u); ++i) {
        // In a map of 768 bytes, colour 5 takes bytes 5, 261 and 517.
        for (int channel = 0; channel < 3; ++channel)
            palette[i][channel] = map.data()[channel * (size / 3) + i];
    }
    return ZOV_OK;
}

static int loadSunRaster(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum : uint32_t { magic = 0x59A66A95, codedType = 2, redFirstType = 3, colorMap = 1 };
    uint8_t bytes[32], palette[256][3] = {};
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (in.be32() != magic)
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = in.be32(), height = in.be32(), depth = in.be32();
    in.skip(4);
    const uint32_t type = in.be32(), mapType = in.be32(), mapSize = in.be32();
    if (!in.ok() || readPalette(stream, mapSize, palette))
        return ZOV_READ_ERROR;
    if (type > redFirstType || (depth != 1 && depth != 8 && depth != 24 && depth != 32) || width > ZOV_MAX_SIDE)
        return zovLoadRefuse(ctx, "Unknown depth or compression");

    // The first byte of a 32-bit pixel is padding.
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), int(std::min(depth, 24u)));
    // Uses the depth in the file, not the 24 bits reported for 32. Five pixels of 24 bits are 120
    // bits and take 16 bytes.
    header.bytesPerPlane = int32_t((width * depth + 15) / 16 * 2);
    // Except in type 3, deep pixels are stored blue first.
    header.flags = depth > 8 && type != redFirstType ? ZOV_LINE_REVERSED : 0;
    header.compression = type == codedType ? ZOV_COMPRESSION_RLE : ZOV_COMPRESSION_NONE;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ZovByteRunReader<readRun> runs(stream);
    const int status = zovFillLines(ctx, [&](int, uint8_t *line) {
        const int read = type == codedType ? runs.read(line, header.bytesPerPlane)
                                           : zovReadExactly(stream, line, header.bytesPerPlane);
        // Going upwards is required: the target 3 * x stays behind the source of the pixels still
        // to move. memmove is needed since both may overlap.
        for (uint32_t x = 0; depth == 32 && x < width; ++x)
            std::memmove(line + 3 * x, line + 4 * x + 1, 3);
        return read;
    });
    // Without a map, 1-bit pictures are shown inverted and deeper ones as they are.
    if (depth <= 8 && mapType == colorMap && mapSize)
        zovLoadEnd(ctx, ZOV_PALETTE_RGB, 8, palette);
    else
        zovLoadEnd(ctx, depth == 1 ? ZOV_PALETTE_INVERTED : 0);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "ras", "Sun Rasterfile", "ras,sun", ZOV_FORMAT_PROBED, loadSunRaster },
};
static const ZovFormatFamily family(rows);
