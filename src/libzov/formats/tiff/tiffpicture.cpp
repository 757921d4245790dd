/*
 * Turns the tags of one directory into a checked description of its samples, from which blocks can
 * be decoded and shown. TiffPicture::read takes sizes, compression and colour model first, then
 * lets readSamples settle depth, colours, alpha, palette and output channels, and last works out
 * the bytes of a row. The order matters, since later steps use fields set by earlier ones: isFax
 * needs the compression, findAlpha the colours, the row size the chroma factors. What can't be
 * shown ends the reading with a nonzero status.
 */
#include "libzov/formats/tiff/tiffpicture.h"

#include <algorithm>
#include <cmath>

static bool isKnownCompression(int code)
{
    using namespace TiffCompression;
    const auto known
        = { None, CcittRle, Group3, Group4, Lzw, Jpeg, AdobeDeflate, PackBits, ThunderScan, Deflate, SgiLog, SgiLog24 };
    return std::find(known.begin(), known.end(), code) != known.end();
}

static int refuse(ZOV_LOAD_CONTEXT *ctx, const char *what, int value)
{
    char message[64];
    snprintf(message, sizeof message, "Unsupported TIFF %s %d", what, value);
    return zovLoadRefuse(ctx, message);
}

// 0 for a model that can't be shown.
static int countColours(const TiffPicture &picture)
{
    using namespace TiffPhotometric;
    switch (picture.photometric) {
    case WhiteIsZero:
    case BlackIsZero:
    case Palette:
    case Mask:
    case LogL:
        return 1;
    case Separated:
        // Samples past the fourth count as extra: five give 4 colours and one extra. With fewer
        // than three, the 0 makes readSamples refuse.
        return picture.samplesPerPixel >= 3 ? std::min(picture.samplesPerPixel, 4) : 0;
    case Rgb:
    case YCbCr:
    case CieLab:
    case IccLab:
    case LogLuv:
        // With one or two samples, these models are treated as having a single colour.
        return picture.samplesPerPixel >= 3 ? 3 : 1;
    }
    return 0;
}

static TiffPicture::Alpha findAlpha(const TiffPicture &picture, int extraSample)
{
    using Alpha = TiffPicture::Alpha;
    const int extra = picture.samplesPerPixel - picture.colours;
    // The core's inks and Lab lines have no room for it.
    if (extra < 1 || (picture.photometric > TiffPhotometric::Palette && picture.photometric != TiffPhotometric::YCbCr))
        return Alpha::None;
    if (extraSample == 1 || extraSample == 2)
        return extraSample == 1 ? Alpha::Premultiplied : Alpha::Straight;
    // A lone extra sample of undeclared kind may be alpha, so it is kept and marked as doubtful.
    // Among several, nothing tells which one it would be.
    return extra == 1 ? Alpha::Unspecified : Alpha::None;
}

static std::vector<uint8_t> readPalette(const TiffStructure &tiff, const TiffEntry *entry, int bits)
{
    // The cap keeps the shift valid for depths up to 64, which the next check turns away.
    const size_t size = size_t(1) << std::min(bits, 16);
    if (!entry || bits > 16 || entry->count < 3 || entry->count > 3 * 65536)
        return {};
    const std::vector<uint64_t> values = tiff.integers(*entry);
    const size_t stored = values.size() / 3;
    // Some writers store bytes where words belong.
    const bool narrow = std::all_of(values.begin(), values.end(), [](uint64_t value) { return value < 256; });
    std::vector<uint8_t> palette(3 * size);
    // The file holds all reds, then all greens, then all blues. With 256 stored, i = 4 reads
    // values[1 * 256 + 1], the green of index 1. Indices that the map lacks stay black.
    for (size_t i = 0; i < 3 * std::min(size, stored); i++)
        palette[i] = uint8_t(values[i % 3 * stored + i / 3] >> (narrow ? 0 : 8));
    return palette;
}

static void readReals(const TiffStructure &tiff, const TiffEntry *entry, double *values, uint32_t count)
{
    for (uint32_t i = 0; entry && entry->count == count && i < count; i++) {
        // A NaN fails this comparison too, so the default stays in place for it as for huge
        // values.
        if (const double value = tiff.real(*entry, i); std::fabs(value) < 1e5)
            values[i] = value;
    }
}

static bool readYCbCr(const TiffStructure &tiff, const TiffDirectory &directory, TiffPicture *picture)
{
    const TiffEntry *sampling = directory.find(TiffTag::YCbCrSubsampling);
    picture->fromYCbCr = true;
    // Without the tag, the standard's default is 2 by 2, not the 1 by 1 that the fields start
    // with.
    picture->chromaAcross = sampling ? int(tiff.integer(*sampling, 0)) : 2;
    picture->chromaDown = sampling ? int(tiff.integer(*sampling, 1)) : 2;
    readReals(tiff, directory.find(TiffTag::YCbCrCoefficients), picture->lumaWeights, 3);
    readReals(tiff, directory.find(TiffTag::ReferenceBlackWhite), picture->referenceRange, 6);
    const auto isFactor = [](int value) { return value == 1 || value == 2 || value == 4; };
    return isFactor(picture->chromaAcross) && isFactor(picture->chromaDown)
        && (!picture->isSubsampled()
            || (picture->bitsPerSample == 8 && picture->samplesPerPixel == 3 && picture->planarConfig == 1));
}

static int readSamples(
    const TiffStructure &tiff, const TiffDirectory &directory, TiffPicture *picture, ZOV_LOAD_CONTEXT *ctx)
{
    using namespace TiffPhotometric;
    TiffPicture &p = *picture;
    const bool isLog = p.compression == TiffCompression::SgiLog || p.compression == TiffCompression::SgiLog24;
    // The two log compressions and the two log models are accepted only together.
    if (isLog != (p.photometric == LogL || p.photometric == LogLuv))
        return refuse(ctx, "color model", p.photometric);
    // Here the declared layout is overruled, and all checks below see 8-bit unsigned samples.
    if (isLog) {
        p.samplesPerPixel = p.photometric == LogL ? 1 : 3;
        p.bitsPerSample = 8;
        p.planarConfig = 1;
        p.format = TiffPicture::Format::Unsigned;
    }
    const int bits = p.bitsPerSample;
    const bool isFloat = p.format == TiffPicture::Format::Float;
    const bool usual = bits == 64 || (isFloat ? bits == 16 || bits == 24 || bits == 32 : bits >= 1 && bits <= 32);
    // Fax codes carry one bit for each pixel and ThunderScan four; 0 means no fixed depth.
    const int required = p.isFax() ? 1 : p.compression == TiffCompression::ThunderScan ? 4 : 0;
    if (!usual || (required && bits * p.samplesPerPixel != required)
        || (p.compression == TiffCompression::Jpeg && bits != 8))
        return refuse(ctx, "sample depth", bits);
    if (!(p.colours = countColours(p)))
        return refuse(ctx, "color model", p.photometric);
    const bool predictable = p.predictor == 3 ? isFloat : bits == 8 || bits == 16 || bits == 32 || bits == 64;
    if (p.predictor != 1 && (p.predictor > 3 || !predictable))
        return refuse(ctx, "predictor", p.predictor);
    // For JPEG in a single plane the chroma factors stay 1, so its rows are measured as whole
    // pixels.
    if (p.photometric == YCbCr && p.colours == 3 && (p.compression != TiffCompression::Jpeg || p.planarConfig == 2)
        && !readYCbCr(tiff, directory, picture))
        return refuse(ctx, "subsampling", p.chromaAcross);

    p.alpha = findAlpha(p, int(tiff.integer(directory, TiffTag::ExtraSamples, 0)));
    if (p.photometric == Palette)
        p.palette = readPalette(tiff, directory.find(TiffTag::ColorMap), bits);
    // Depths of 1, 2, 4 and 8 bits pass. The depth check above has ruled out a division by zero.
    p.packed = p.samplesPerPixel == 1 && 8 % bits == 0 && p.format == TiffPicture::Format::Unsigned;
    // Packed indices remain one channel and need the palette later, while others, such as 16-bit
    // indices, become three colours.
    p.channels = (p.palette.empty() || p.packed ? p.colours : 3) + (p.alpha != TiffPicture::Alpha::None);
    return 0;
}

int TiffPicture::read(const TiffStructure &tiff, const TiffDirectory &directory, ZOV_LOAD_CONTEXT *ctx)
{
    using namespace TiffCompression;
    const auto number = [&](int tag, int fallback) {
        // Clamping keeps a huge tag value from turning negative in 32 bits.
        return int32_t(std::clamp<int64_t>(tiff.integer(directory, tag, fallback), 0, INT32_MAX));
    };
    // Only the inherited part is reset. Fields such as predictor or alpha may keep their old
    // values, so this needs a new object.
    static_cast<ZOV_TIFF_CONTEXT &>(*this) = {};
    bigEndian = tiff.isBigEndian();
    imageWidth = number(TiffTag::ImageWidth, 0);
    imageLength = number(TiffTag::ImageLength, 0);
    tileWidth = number(TiffTag::TileWidth, 0);
    tileLength = number(TiffTag::TileLength, 0);
    bitsPerSample = number(TiffTag::BitsPerSample, 1);
    samplesPerPixel = number(TiffTag::SamplesPerPixel, 1);
    if (imageWidth < 1 || imageLength < 1 || samplesPerPixel < 1 || samplesPerPixel > 1024 || !tileWidth != !tileLength
        || std::max({ imageWidth, imageLength, tileWidth, tileLength }) > ZOV_MAX_SIDE)
        return zovLoadRefuse(ctx, "No valid picture in this TIFF");
    compression = uint16_t(std::max(number(TiffTag::Compression, 1), 1));
    if (!isKnownCompression(compression))
        return refuse(ctx, "compression", compression);

    // A guess for files without the photometric tag.
    const int likelyModel = samplesPerPixel >= 3 ? TiffPhotometric::Rgb
        : directory.find(TiffTag::ColorMap)      ? TiffPhotometric::Palette
        : isFax()                                ? TiffPhotometric::WhiteIsZero
                                                 : TiffPhotometric::BlackIsZero;
    photometric = uint16_t(number(TiffTag::Photometric, likelyModel));
    planarConfig = samplesPerPixel > 1 && number(TiffTag::PlanarConfig, 1) == 2 ? 2 : 1;
    fillOrder = int16_t(number(TiffTag::FillOrder, 1));
    t4Options = number(TiffTag::T4Options, 0);
    rowsPerStrip = number(TiffTag::RowsPerStrip, 0);
    // A missing or zero value means one strip for the whole picture. The cap keeps the sums in
    // blocksDown within an int.
    rowsPerStrip = rowsPerStrip ? std::min(rowsPerStrip, ZOV_MAX_SIDE) : imageLength;
    const int formatCode = number(TiffTag::SampleFormat, 1);
    format = formatCode == 2 || formatCode == 3 ? Format(formatCode) : Format::Unsigned;
    if (compression == Lzw || compression == Deflate || compression == AdobeDeflate)
        predictor = std::max(number(TiffTag::Predictor, 1), 1);
    if (const TiffEntry *tables = directory.find(TiffTag::JpegTables))
        jpegTableBytes = tiff.bytes(*tables);
    // The pointer leads into this object's own vector. A copy of the picture still points at the
    // original's bytes, so the original has to outlive it.
    jpegTables = jpegTableBytes.data();
    jpegTablesSize = jpegTableBytes.size();
    if (int status = readSamples(tiff, directory, this, ctx))
        return status;

    rowWidth = tileWidth ? tileWidth : imageWidth;
    // Five pixels at 2 by 2 make 3 groups of 4 luma and 2 chroma bytes, so 18 bytes stand for two
    // rows. Otherwise bits are rounded up: 10 pixels of 1 bit take 2 bytes.
    const int64_t rowBytes = isSubsampled()
        ? int64_t((rowWidth + chromaAcross - 1) / chromaAcross) * (chromaAcross * chromaDown + 2)
        : (int64_t(rowWidth) * samplesInPlane() * bitsPerSample + 7) / 8;
    bytesPerRow = int32_t(rowBytes);
    // Rows above 64 MiB are refused. The narrowed bytesPerRow is valid only when 0 is returned.
    return rowBytes > (1 << 26) ? ZOV_NO_MEMORY : 0;
}
