// Pictures of microscopes, cameras and measuring programs, each with a small header.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/samples.h"
#include "libzov/formats/fax/faxpage.h"

#include <algorithm>
#include <vector>

using Format = ZovSampleFormat;

// The mark settles the byte order of every later number. Images lie back to back behind the
// 44-byte header, so the wanted one is found by multiplication. Samples of 8 bits go out as raw
// lines, those of 16 bits are stretched.
static int zovLoadIpLab(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    enum : uint32_t { bytes = 0, signedWords = 1, unsignedWords = 2 };
    constexpr int dataStart = 44;
    uint8_t start[dataStart];
    ByteReader in(start, zovRead(start, 1, sizeof start, stream));
    const bool isBigEndian = in.match("mmmm");
    in.setBigEndian(isBigEndian);
    if ((!isBigEndian && !in.match("iiii")) || !in.skip(8) || !in.match("data"))
        return ZOV_NOT_THIS_FORMAT;
    in.skip(4);
    // The variables of one declaration are initialised from left to right, so their order here is
    // the order of the fields in the file.
    const uint32_t width = in.u32(), height = in.u32(), channels = in.u32(), depth = in.u32(), times = in.u32();
    const uint32_t type = in.u32();
    // These limits also keep the image size computed below at 1 or more, so that it can serve as a
    // divisor, and well inside 64 bits.
    if (!in.ok() || width < 1 || width > ZOV_MAX_SIDE || height < 1 || height > ZOV_MAX_SIDE || channels < 1
        || channels > 4)
        return ZOV_NOT_THIS_FORMAT;
    if (type > unsignedWords)
        return zovLoadRefuse(ctx, "Type not supported");
    const int sampleBytes = type == bytes ? 1 : 2;
    const uint64_t imageSize = uint64_t(width) * height * channels * sampleBytes;
    // The 1 added keeps the upper limit of the clamp from falling below its lower one. With 640 x
    // 480 bytes an image takes 307200, so a file of 1000044 bytes gives 3 + 1 = 4.
    const uint64_t held = uint64_t(stream->size) / imageSize + 1;
    // A depth or time count of 0 still gives one image. Depth 10 and 2 times ask for 20, which the
    // limit of 4 from the example cuts down.
    ctx->imageCount = int(std::clamp<uint64_t>(uint64_t(std::min(depth, 65535u)) * std::min(times, 65535u), 1, held));
    // An index past the end selects the last image. Index 2 in the example starts at 44 + 2 *
    // 307200 = 614444.
    const int64_t offset = dataStart + int64_t(imageSize) * std::min(ctx->imageIndex, ctx->imageCount - 1);
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "IPLab");
    if (sampleBytes == 2) {
        // The header is not given more planes on this path, so the flag is what tells that the
        // file holds further channels.
        ctx->info.holds |= channels > 1 ? ZOV_HOLDS_CHANNELS : 0;
        zovSeek(stream, offset);
        return zovLoadStretched(
            stream, ctx, &header, { type == signedWords ? Format::Signed : Format::Unsigned, 2, isBigEndian });
    }
    header.planes = int16_t(channels);
    header.flags = channels > 1 ? ZOV_LINE_SEPARATE_PLANES : 0;
    return zovLoadRawLinesAt(stream, ctx, header, offset);
}

// This layout shares nothing with the other IPLab loader: sizes and samples are big-endian, and
// the samples start at a fixed place.
static int zovLoadIpLab31(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t start[14];
    ByteReader in(start, zovRead(start, 1, sizeof start, stream));
    // The 14 bytes are used up exactly: 3 for the mark, 2 skipped, 1 that must be 1, and 4 for
    // each side.
    if (!in.match("3.1") || !in.skip(2) || in.u8() != 1)
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = in.be32(), height = in.be32();
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "IPLab");
    zovSeek(stream, 2120);
    return zovLoadStretched(stream, ctx, &header, { Format::Unsigned, 2, true }, 32768);
}

// The sizes are big-endian words while the samples are little-endian reals, so the two byte orders
// must not be made to agree.
static int zovLoadAipd(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "AIPD") || !zovSeek(stream, 16))
        return ZOV_NOT_THIS_FORMAT;
    const int width = zovReadWordBE(stream), height = zovReadWordBE(stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "AIPD");
    zovSeek(stream, 512);
    return zovLoadStretched(stream, ctx, &header, { Format::Real, 4, false });
}

static int zovLoadBivas(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int paletteStart = 128, pixelStart = 896;
    // The length is given because the second byte is zero; without it the view would end after the
    // first byte.
    if (!zovHasBytesAt(stream, 0, std::string_view("\x01\0\x47\x12\x6D\xB0", 6)))
        return ZOV_NOT_THIS_FORMAT;
    const int width = zovReadWordLE(stream), height = zovReadWordLE(stream);
    uint8_t palette[768];
    // The size must fit exactly, which backs up the short mark: 768 x 512 pixels need 393216 + 896
    // = 394112 bytes. The palette fills the 768 bytes from 128 up to the pixels at 896.
    if (stream->size != int64_t(width) * height + pixelStart || !zovSeek(stream, paletteStart)
        || zovReadExactly(stream, palette, sizeof palette))
        return ZOV_NOT_THIS_FORMAT;
    ZOV_IMAGE_HEADER header = zovImageHeader(width, height, 8, "Zeiss BIVAS");
    return zovLoadRawLinesAt(stream, ctx, header, pixelStart, ZOV_PALETTE_RGB, palette);
}

// One bit per pixel, either raw or as Group 4 fax data. Both kinds start at the same offset, and a
// single header byte tells them apart.
static int zovLoadCImage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int pixelStart = 164;
    uint8_t start[142];
    ByteReader in(start, zovRead(start, 1, sizeof start, stream));
    if (!in.match("DI"))
        return ZOV_NOT_THIS_FORMAT;
    in.seek(40);
    const int xDpi = in.le16(), yDpi = in.le16();
    in.seek(132);
    const bool isFax = in.u8() != 0;
    in.skip(1);
    const uint32_t width = in.le32(), height = in.le32();
    // The sizes end at byte 142, where the buffer ends too. The mark has matched by now, so a
    // short header counts as a read error and not as another format.
    if (!in.ok())
        return ZOV_READ_ERROR;
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 1, "CImage");
    header.xDpi = xDpi;
    header.yDpi = yDpi;
    if (!isFax)
        return zovLoadRawLinesAt(stream, ctx, header, pixelStart);
    ZovFaxPage page = { header.width, header.height, xDpi, yDpi, pixelStart };
    page.isGroup4 = true;
    return zovLoadFaxPage(stream, ctx, page, "CImage");
}

// The header itself says where the samples start, so they are reached by that number and not by a
// fixed header size.
static int zovLoadPco(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    if (!zovHasBytesAt(stream, 0, "PCO-"))
        return ZOV_NOT_THIS_FORMAT;
    zovSkip(stream, 4);
    const uint32_t start = zovReadLongLE(stream), width = zovReadLongLE(stream), height = zovReadLongLE(stream);
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), 8, "PCO");
    zovSeek(stream, start);
    return zovLoadStretched(stream, ctx, &header, { Format::Unsigned, 2, false });
}

static int zovLoadVips(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr int pixelStart = 64;
    uint8_t start[pixelStart];
    ByteReader in(start, zovRead(start, 1, sizeof start, stream));
    // The reader's byte order also records whether the first mark matched, and the next test
    // relies on that. Only if it did not is the reversed mark tried.
    in.setBigEndian(in.match("\x08\xF2\xA6\xB6"));
    if (!in.isBigEndian() && !in.match("\xB6\xA6\xF2\x08"))
        return ZOV_NOT_THIS_FORMAT;
    const uint32_t width = in.u32(), height = in.u32(), bands = in.u32();
    in.skip(4);
    const uint32_t bandFormat = in.u32();
    // With one byte per band these counts give 8, 24 or 32 bits per pixel.
    if (bands != 1 && bands != 3 && bands != 4)
        return ZOV_NOT_THIS_FORMAT;
    if (bandFormat != 0 && bandFormat != 1)
        return zovLoadRefuse(ctx, "VIPS : Unsupported band format !");
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), int(8 * bands), "VIPS Image");
    return zovLoadRawLinesAt(stream, ctx, header, pixelStart);
}

// No mark is compared here. The file is recognised by plausible fields and by a size that agrees
// with them to the byte.
static int zovLoadBias(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    uint8_t start[24];
    ByteReader in(start, zovRead(start, 1, sizeof start, stream));
    in.skip(8);
    const int first = in.le16(), second = in.le16();
    in.skip(2);
    const uint32_t width = in.le32(), height = in.le32();
    const int bits = in.le16();
    // The pixels start behind the header by the difference of the two words: 20 and 30 give 24 +
    // 10 = 34. A second word below the first would point into the header and is turned down.
    const int64_t offset = int64_t(sizeof start) + second - first;
    // Lines are rounded up to whole bytes: 10 pixels of 1 bit take (10 + 7) / 8 = 2 bytes, so 5
    // lines behind offset 24 need a file of 34 bytes.
    if (!in.ok() || (bits != 1 && bits != 8 && bits != 16 && bits != 32) || width < 1 || width > ZOV_MAX_SIDE
        || height < 1 || height > ZOV_MAX_SIDE || offset < int64_t(sizeof start)
        || stream->size != (int64_t(width) * bits + 7) / 8 * height + offset)
        return ZOV_NOT_THIS_FORMAT;
    // Samples of 16 and 32 bits are reduced to 8 on loading; 1 and 8 bits stay as they are.
    ZOV_IMAGE_HEADER header = zovImageHeader(int(width), int(height), std::min(bits, 8), "BIAS FringeProcessor");
    if (bits <= 8)
        return zovLoadRawLinesAt(stream, ctx, header, offset);
    zovSeek(stream, offset);
    if (bits == 32)
        return zovLoadStretched(stream, ctx, &header, { Format::Real, 4, false });
    // Only 16 bits get here. The high byte comes second in a little-endian sample, so 0x1234,
    // stored as 34 12, becomes 0x12.
    zovReportFileDepth(&header, bits, 1);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Once the load has begun it is also ended when reading fails, and the reading status is what
    // the caller gets.
    const int status = zovReadHighBytes(stream, ctx, header, ZovHighByte::Second);
    zovLoadEnd(ctx);
    return status;
}

// The first two rows share a name and an extension. Their loaders tell the files apart by the
// marks and return ZOV_NOT_THIS_FORMAT for each other's.
static const ZOV_FORMAT rows[] = {
    { "ipl2", "IPLab", "ipl", 0, zovLoadIpLab },
    { "ipl", "IPLab", "ipl", 0, zovLoadIpLab31 },
    { "aipd", "AIPD image", "aipd", 0, zovLoadAipd },
    { "dta", "Zeiss BIVAS", "dta", 0, zovLoadBivas },
    { "dsi", "CImage", "dsi", 0, zovLoadCImage },
    { "b16", "PCO", "b16", ZOV_FORMAT_PROBED, zovLoadPco },
    { "v", "VIPS Image", "v", 0, zovLoadVips },
    { "bias", "BIAS FringeProcessor", "msk,img,raw,flt", ZOV_FORMAT_PROBED, zovLoadBias },
};
static const ZovFormatFamily family(rows);
