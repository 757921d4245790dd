// Image 0 is the merged picture; the layers that have pixels follow.
#include "libzov/formats/photoshop/psd.h"
#include "libzov/formats/sharedreaders.h"
#include "libzov/metadata/photoshopresources.h"

#include <algorithm>
#include <utility>
#include <vector>
#include <zlib.h>

namespace {

// Reads Photoshop documents: pixels, palette, resolution and metadata. The file is walked from
// front to back, through header, resources and layer table, and what is found gathers in one
// Document. Each step leaves the stream where the next section begins, so the order can't change.
// The image index then picks a layer, found through the offsets in its channels, or the merged
// picture, read from where the stream stands, unless the JPEG thumbnail will do. Pixels are
// decoded plane by plane, and of 16 bits only the upper 8 are kept.
struct Layer {
    struct Channel {
        int id;
        int64_t offset, size;
    };

    // The first channel with this id wins. The pointer leads into the vector and is null when the
    // layer has no such channel.
    const Channel *channel(int id) const
    {
        const auto found
            = std::find_if(channels.begin(), channels.end(), [id](const Channel &channel) { return channel.id == id; });
        return found == channels.end() ? nullptr : &*found;
    }

    int32_t top, left, bottom, right;
    std::vector<Channel> channels;
    bool isPlain; // shown as it is, and nothing is said of it but its name
};

struct Document {
    // Rounds up to whole bytes: 10 pixels take 2 bytes at depth 1 and 20 at depth 16.
    int64_t rowBytes(int64_t pixels) const { return (pixels * depth + 7) / 8; }
    // Without transparency
    int colorPlanes() const
    {
        // These modes fall back to a single plane when they have fewer than three channels or less
        // than 8 bits. Indexed, grey and duotone pictures have one plane in any case.
        const bool hasThree = mode == PsdRgb || mode == PsdLab || mode == PsdMultichannel;
        return mode == PsdCmyk ? 4 : hasThree && channels >= 3 && depth >= 8 ? 3 : 1;
    }
    // RGB that fell back to one plane can't take an alpha plane, and neither can CMYK or Lab.
    bool mayBeTransparent() const { return depth >= 8 && (mode == PsdRgb ? colorPlanes() == 3 : mode == PsdGrey); }

    bool isLarge = false; // lengths have twice as many bytes
    int channels = 0, height = 0, width = 0, depth = 0, mode = 0, xDpi = 0, yDpi = 0;
    std::vector<uint8_t> palette;
    int transparentIndex = -1;
    // Counted from the start of the file; 0 means there is no thumbnail.
    int64_t thumbnailOffset = 0;
    int thumbnailWidth = 0, thumbnailHeight = 0;
    // Stays 0 without a usable layer table, which hasMergedAlpha takes as a sign that the layers
    // tell nothing.
    size_t firstLayerChannels = 0;
    bool namesExtraChannels = false, declaresTransparency = false, hasLayers = false, hasPaths = false,
         hasNotes = false;
    std::vector<Layer> layers; // only layers with pixels
    bool isOneLayer = false;   // which is the whole picture, and there only for the transparency
};

} // namespace

static int64_t readLength(ZOV_STREAM *stream, const Document &psd)
{
    // The upper half has to be read first, so it gets a statement of its own. The limit to the
    // stream's size keeps a damaged 64-bit length from turning negative or overflowing when
    // offsets are added up.
    const uint64_t high = psd.isLarge ? zovReadLongBE(stream) : 0;
    return int64_t(std::min<uint64_t>(high << 32 | zovReadLongBE(stream), stream->size));
}

static int zovReadPsdHeader(ZOV_STREAM *stream, Document *psd)
{
    uint8_t bytes[26];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    // A wrong signature gives version 0 and so ends as a foreign format, not as a read error.
    // Version 2 is the large variant.
    const int version = in.match("8BPS") ? in.be16() : 0;
    if (version != 1 && version != 2)
        return ZOV_NOT_THIS_FORMAT;
    psd->isLarge = version == 2;
    in.skip(6);
    psd->channels = in.be16();
    psd->height = int(in.be32());
    psd->width = int(in.be32());
    psd->depth = in.be16();
    psd->mode = in.be16();

    ZovBuffer modeData;
    // The length of this block has 4 bytes in large documents too. It is read in every mode, since
    // the resources begin behind it.
    if (!in.ok() || zovReadBlock(stream, zovReadLongBE(stream), &modeData))
        return ZOV_READ_ERROR;
    if (psd->mode == PsdIndexed) {
        psd->palette.assign(modeData.data(), modeData.data() + modeData.size());
        // 256 reds, then the greens, then the blues. A shorter table is filled up with zeros and a
        // longer one cut, so that zovLoadEnd gets a whole palette.
        psd->palette.resize(768);
    }
    return ZOV_OK;
}

// Takes in the data of one resource. The offset is the place of that data in the file, needed for
// the thumbnail, which is decoded later from the stream itself.
static void useResource(int id, ByteReader in, int64_t offset, Document *psd, ZOV_LOAD_CONTEXT *ctx)
{
    if (zovIsPathResource(id)) {
        psd->hasPaths = true;
    } else if (id == PsdResolution) {
        // Each resolution is a number with 16 bits before the point and 16 behind it, of which the
        // whole part is kept. The 6 bytes skipped are the fraction and two words of units.
        psd->xDpi = in.be16();
        in.skip(6);
        psd->yDpi = in.be16();
    } else if (id == PsdChannelNames) {
        psd->namesExtraChannels = true;
    } else if (id == PsdTransparentIndex && psd->mode == PsdIndexed) {
        const int index = in.be16();
        // The palette has 256 entries, so a larger index can't name a colour and counts as none.
        psd->transparentIndex = index < 256 ? index : -1;
    } else if (id == PsdThumbnail && in.skip(4)) {
        psd->thumbnailWidth = int(in.be32());
        psd->thumbnailHeight = int(in.be32());
        // The JPEG data follow a header of 28 bytes, of which the format, width and height have
        // been passed here.
        psd->thumbnailOffset = offset + 28;
    } else if (id == PsdExif) {
        // The resource holds the bare Exif data, while the metadata block begins with this
        // signature of 6 bytes. The writer takes it off again.
        std::vector<uint8_t> block = { 'E', 'x', 'i', 'f', 0, 0 };
        block.insert(block.end(), in.current(), in.current() + in.size());
        zovAddMetadataBlock(ctx, ZOV_BLOCK_EXIF, block.data(), block.size());
    } else if (id == PsdIcc || id == PsdXmp) {
        zovAddMetadataBlock(ctx, id == PsdIcc ? ZOV_BLOCK_ICC : ZOV_BLOCK_XMP, in.current(), in.size());
    }
}

static int zovReadPsdResources(ZOV_STREAM *stream, Document *psd, ZOV_LOAD_CONTEXT *ctx)
{
    const uint32_t size = zovReadLongBE(stream);
    // Noted before the section is read, to turn offsets within the buffer into offsets in the
    // file.
    const int64_t start = zovTell(stream);
    ZovBuffer section;
    if (int status = zovReadBlock(stream, size, &section))
        return status;
    // The signature of 4 bytes is passed over unchecked, and the loop ends when there is none left
    // to skip.
    for (ByteReader in(section.data(), size); in.skip(4);) {
        const int id = in.be16();
        // The length byte counts towards the even size, so an odd number must follow it: an empty
        // name skips 1 more byte, one of 4 letters skips 5 and one of 5 letters also 5.
        in.skip(in.u8() | 1); // the name, padded to an even size
        const uint32_t dataSize = in.be32();
        const int64_t offset = start + int64_t(in.offset());
        if (const ByteReader data = in.sub(dataSize); data.size())
            useResource(id, data, offset, psd, ctx);
        // Data of odd length are followed by a padding byte that their size doesn't count.
        in.skip(dataSize % 2);
    }

    // The resources worth keeping and the IPTC records are picked out separately and joined again
    // into one block. With neither there is no block.
    const std::vector<uint8_t> kept = zovDocumentResources(section.data(), size);
    size_t recordsSize;
    const uint8_t *records = zovFindIptcRecords(section.data(), size, &recordsSize);
    if (!kept.empty() || records) {
        const std::vector<uint8_t> block = zovReplaceIptcRecords(kept.data(), kept.size(), records, recordsSize);
        zovAddMetadataBlock(ctx, ZOV_BLOCK_PHOTOSHOP, block.data(), block.size());
    }
    return ZOV_OK;
}

// The stream stands behind the channels, and ends behind the record.
static bool readLayerDetails(ZOV_STREAM *stream)
{
    // Signature, normal blending, full opacity, then clipping, flags and filler at zero. The
    // length is given because the text contains zeros, at which the view would otherwise end.
    constexpr std::string_view shownAsItIs("8BIMnorm\xFF\0\0\0", 12);
    char blending[12] = {};
    zovRead(blending, 1, sizeof blending, stream);
    const uint32_t size = zovReadLongBE(stream);
    const int64_t end = zovTell(stream) + size;
    // If there is a mask, the second number comes from the mask's own data. That does no harm,
    // since the mask alone already makes the layer not plain.
    const bool hasMask = zovReadLongBE(stream), hasRanges = zovReadLongBE(stream);
    // The length byte and the name together are padded to a multiple of 4: for 10 letters (10 + 4)
    // / 4 * 4 = 12.
    const int nameSize = (getc_unlocked(stream->file) + 4) / 4 * 4;
    zovSeek(stream, end);
    // The two lengths take 8 bytes. If the size is more than these and the name, further blocks
    // follow that describe the layer, and it isn't plain.
    return std::string_view(blending, sizeof blending) == shownAsItIs && !hasMask && !hasRanges
        && size == 8 + uint32_t(nameSize);
}

// A damaged table leaves the document without layers.
static void readLayerTable(ZOV_STREAM *stream, int64_t end, Document *psd)
{
    constexpr int maxChannels = 56;
    // A negative count says that the merged picture has transparency; its absolute value is the
    // number of layers.
    const int signedCount = int16_t(zovReadWordBE(stream));
    psd->declaresTransparency = signedCount < 0;
    std::vector<Layer> layers(std::abs(signedCount));
    for (Layer &layer : layers) {
        for (int32_t *side : { &layer.top, &layer.left, &layer.bottom, &layer.right })
            *side = int32_t(zovReadLongBE(stream));
        const int channels = zovReadWordBE(stream);
        for (int i = 0; i < std::min(channels, maxChannels); ++i)
            layer.channels.push_back({ int16_t(zovReadWordBE(stream)), 0, readLength(stream, *psd) });
        layer.isPlain = readLayerDetails(stream);
        // A record that runs past the section or the file makes all of them doubtful, so the
        // layers before it are dropped as well.
        if (channels > maxChannels || zovTell(stream) > std::min(end, stream->size) || std::feof(stream->file)) {
            layers.clear();
            break;
        }
    }

    // The channels' data follow the last record, in the same order as the records and without
    // gaps.
    int64_t offset = zovTell(stream);
    psd->hasLayers = !layers.empty();
    psd->firstLayerChannels = layers.empty() ? 0 : layers.front().channels.size();
    for (Layer &layer : layers) {
        // With the stream at 1000 and sizes of 300 and 200, the channels begin at 1000 and 1300,
        // and the next layer at 1500. Layers without an area must be counted too, or the offsets
        // behind them would be wrong.
        for (Layer::Channel &channel : layer.channels)
            channel.offset = std::exchange(offset, offset + channel.size);
        if (layer.right > layer.left && layer.bottom > layer.top)
            psd->layers.push_back(std::move(layer));
    }
    // A layer without pixels also rules this out, as the count must be exactly -1 and the one
    // layer must have survived.
    const Layer *only = signedCount == -1 && psd->layers.size() == 1 ? &psd->layers.front() : nullptr;
    const int planes = psd->colorPlanes() + 1;
    // The layer must cover the picture exactly and have just the colours and alpha, and at most a
    // padding byte may follow its channels. The writer's document for one transparent page meets
    // all of this. Then the layer stands in for the merged picture, and nothing is lost by it.
    psd->isOneLayer = only && only->isPlain && int(only->channels.size()) == planes && only->channel(psdAlphaChannel)
        && !only->top && !only->left && only->bottom == psd->height && only->right == psd->width
        && psd->mayBeTransparent() && psd->channels == planes && offset + 1 >= end;
}

// Documents of 16 bits leave the usual table empty and have theirs in a block behind the mask.
static bool findLayerBlock(ZOV_STREAM *stream, int64_t end, Document *psd)
{
    constexpr std::string_view keysWithLongLengths = "LMsk Lr16 Lr32 Layr Mt16 Mt32 Mtrn Alph FMsk lnk2 FEid FXid PxSD";
    // Passes the global mask, which begins with its own length.
    zovSkip(stream, zovReadLongBE(stream));
    char head[8];
    // Signature, key and a length of 4 bytes make 12, so a shorter rest can't hold a block.
    while (zovTell(stream) + 12 < end && zovRead(head, sizeof head, 1, stream) == 1) {
        const std::string_view signature(head, 4), key(head + 4, 4);
        if (signature != "8BIM" && signature != "8B64")
            break;
        // Large documents give only these blocks a length of 8 bytes. Reading the wrong width
        // would lose the place of every later block.
        const bool isLong = psd->isLarge && keysWithLongLengths.find(key) != std::string_view::npos;
        const int64_t size = isLong ? readLength(stream, *psd) : zovReadLongBE(stream);
        constexpr int64_t emptyList = 8;
        psd->hasNotes |= key == "Anno" && size > emptyList;
        // The stream is left at the count of layers, where readLayerTable starts. A block of 2
        // bytes holds no more than that count.
        if (key == "Lr16" || key == "Layr")
            return size > 2;
        // Blocks are padded to a multiple of 4: a size of 5 skips 8 bytes.
        zovSkip(stream, (size + 3) / 4 * 4);
    }
    return false;
}

// The stream ends behind the section.
static void zovReadPsdLayers(ZOV_STREAM *stream, Document *psd)
{
    const int64_t size = readLength(stream, *psd), end = zovTell(stream) + size;
    // The second length is that of the usual table. Only when it is 0 are the blocks behind the
    // mask searched.
    if (size && (readLength(stream, *psd) || findLayerBlock(stream, end, psd)))
        readLayerTable(stream, end, psd);
    // The merged picture begins here, however far the table was read or however damaged it was.
    zovSeek(stream, end);
}

// Where each row begins, and where the last one ends. The stream stands at the compression.
static int locateRows(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Document &psd, int64_t rows, bool *packed,
    std::vector<int64_t> *starts)
{
    // Deflated data are handled by readLayer before it comes here, so in the merged picture they
    // are refused.
    const int compression = zovReadWordBE(stream);
    if (compression > PsdPackBits)
        return zovLoadRefuse(ctx, "PSD: Unsupported compression !");
    *packed = compression == PsdPackBits;
    // Keeps a damaged height from growing the list far beyond what the file could hold.
    if (rows > zovBytesLeft(stream))
        return ZOV_READ_ERROR;
    *starts = { zovTell(stream) + (*packed ? rows * (psd.isLarge ? 4 : 2) : 0) };
    // Gives one entry more than there are rows. Packed rows have a table of their lengths in
    // front, and when it has been read the stream stands at the first row. The width comes from
    // the context, so zovLoadBegin must have run.
    for (int64_t row = 0; row < rows; ++row)
        starts->push_back(starts->back()
            + (!*packed           ? psd.rowBytes(ctx->header.width)
                    : psd.isLarge ? zovReadLongBE(stream)
                                  : zovReadWordBE(stream)));
    return ZOV_OK;
}

static int readPlane(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Document &psd, int plane, bool packed, const int64_t *starts)
{
    // Words are big-endian, so a step of 2 from the first byte takes the upper half of each.
    const int size = int(psd.rowBytes(ctx->header.width)), step = psd.depth == 16 ? 2 : 1;
    // The spare 128 bytes are as much as the longest PackBits run unpacks to.
    std::vector<uint8_t> row(size + 128);
    const auto readRow = [&](int line, uint8_t *buffer) {
        // Rows that follow each other need no seek. After a damaged row the table brings the
        // stream back to the right place, so the damage stays within that row.
        if (zovTell(stream) != starts[line])
            zovSeek(stream, starts[line]);
        const int status
            = packed ? zovPackBitsDecode(stream, row.data(), size) : zovReadExactly(stream, row.data(), size);
        for (int at = 0; at < size; at += step)
            *buffer++ = row[at];
        return status;
    };
    return zovFillLines(ctx, readRow, plane);
}

// The merged picture of a document with transparency is stored over white. Some programs store the plain colours,
// which shows where one is darker than the white behind it would leave it.
static bool isOverWhite(const ZOV_BITMAP *bitmap)
{
    constexpr int rounding = 2;
    for (int y = 0; y < bitmap->height; ++y) {
        const uint8_t *pixel = zovRow(bitmap, y);
        for (int x = 0; x < bitmap->width; ++x, pixel += 4) {
            // Over white, a colour is at least 255 - alpha. With alpha 100 that is 155, so a 50
            // there (50 + 100 + 2 = 152) proves plain colours, and one such pixel decides for the
            // whole picture.
            if (std::min({ pixel[0], pixel[1], pixel[2] }) + pixel[3] + rounding < 255)
                return false;
        }
    }
    return true;
}

static void takeWhiteOut(ZOV_BITMAP *bitmap)
{
    for (int y = 0; y < bitmap->height; ++y) {
        uint8_t *pixel = zovRow(bitmap, y);
        for (int x = 0; x < bitmap->width; ++x, pixel += 4) {
            const int alpha = pixel[3];
            // Reverses the blending: alpha 128 and a stored 191 give (64 * 255 + 64) / 128 = 128.
            // Alpha 0 would divide by zero and has no colour to recover, and 255 changes nothing.
            // Rounding in the file can lead slightly below 0, hence the clamp.
            for (int c = 0; c < 3 && alpha != 0 && alpha != 255; ++c)
                pixel[c] = uint8_t(std::clamp(((pixel[c] - 255 + alpha) * 255 + alpha / 2) / alpha, 0, 255));
        }
    }
}

static int readMerged(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Document &psd)
{
    bool packed;
    std::vector<int64_t> starts;
    // All channels share one table, with the rows of the first channel, then those of the second
    // and so on. Plane p therefore begins at entry p * height.
    int status = locateRows(stream, ctx, psd, int64_t(psd.channels) * psd.height, &packed, &starts);
    // The channels that aren't shown come last.
    if (!status && starts.back() > stream->size)
        ctx->info.flags |= ZOV_INFO_DAMAGED;
    for (int plane = 0; plane < ctx->header.planes && !status; ++plane)
        status = readPlane(stream, ctx, psd, plane, packed, &starts[size_t(plane) * psd.height]);
    // Needs all four planes in the bitmap, so it can't be done row by row while they are read.
    if (psd.declaresTransparency && ctx->bitmap.type == ZOV_RGBA && isOverWhite(&ctx->bitmap))
        takeWhiteOut(&ctx->bitmap);
    return status;
}

// Differences between neighbours, of bytes or big-endian words
static void undoPrediction(uint8_t *row, int64_t size, int depth)
{
    const int step = depth == 16 ? 2 : 1;
    // Runs from left to right, as each value needs the finished one before it. The bytes 10, 5,
    // 250 become 10, 15, 9, since sums wrap at 256. Words are added whole, so that a carry reaches
    // the upper byte: 0x00FF and 0x0002 give 0x0101.
    for (int64_t at = step; at + step <= size; at += step) {
        const int left = step == 2 ? row[at - 2] << 8 | row[at - 1] : row[at - 1];
        const int value = left + (step == 2 ? row[at] << 8 | row[at + 1] : row[at]);
        if (step == 2)
            row[at] = uint8_t(value >> 8);
        row[at + step - 1] = uint8_t(value);
    }
}

// The stream stands behind the compression.
static int readDeflatedPlane(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Document &psd, int plane,
    const Layer::Channel &channel, bool predicted)
{
    const int64_t rowSize = psd.rowBytes(ctx->header.width);
    const int step = psd.depth == 16 ? 2 : 1;
    ZovBuffer deflated, rows;
    // The channel's size includes the 2 bytes of the compression, which have been read already.
    if (int status = zovReadBlock(stream, uint64_t(std::max<int64_t>(channel.size - 2, 0)), &deflated))
        return status;
    if (!rows.allocate(uint64_t(rowSize) * ctx->header.height))
        return ZOV_NO_MEMORY;
    uLongf produced = rows.size();
    const bool whole
        = uncompress(rows.data(), &produced, deflated.data(), deflated.size()) == Z_OK && produced == rows.size();
    const int status = zovFillLines(
        ctx,
        [&](int line, uint8_t *buffer) {
            uint8_t *row = rows.data() + line * rowSize;
            // Rows that weren't unpacked in full are reported, not shown.
            if ((line + 1) * rowSize > int64_t(produced))
                return ZOV_READ_ERROR;
            // This changes the row in place, so each line may be asked for only once.
            if (predicted)
                undoPrediction(row, rowSize, psd.depth);
            for (int64_t at = 0; at < rowSize; at += step)
                *buffer++ = row[at];
            return ZOV_OK;
        },
        plane);
    // The rows that could be filled stay in the bitmap even when the data turn out to be
    // incomplete.
    return status || whole ? status : ZOV_CORRUPT;
}

static int readLayer(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Document &psd, const Layer &layer)
{
    for (int plane = 0; plane < ctx->header.planes; ++plane) {
        // Channels are found by id, not by position, since a layer may store its alpha first. In
        // an RGB layer plane 3 asks for id -1.
        const Layer::Channel *channel = layer.channel(plane < psd.colorPlanes() ? plane : psdAlphaChannel);
        if (!channel || !zovSeek(stream, channel->offset))
            return ZOV_CORRUPT;
        const int compression = zovReadWordBE(stream);
        if (compression == PsdDeflated || compression == PsdPredictedDeflated) {
            if (int status = readDeflatedPlane(stream, ctx, psd, plane, *channel, compression == PsdPredictedDeflated))
                return status;
            continue;
        }
        // Goes back to the compression, because locateRows reads it itself. Unlike in the merged
        // picture, each channel has its own table of rows.
        zovSeek(stream, channel->offset);
        bool packed;
        std::vector<int64_t> starts;
        if (int status = locateRows(stream, ctx, psd, ctx->header.height, &packed, &starts))
            return status;
        if (int status = readPlane(stream, ctx, psd, plane, packed, starts.data()))
            return status;
    }
    return ZOV_OK;
}

// A further channel of the merged image is as often a saved selection as its transparency. Photoshop
// names either, and tells transparency by a negative count of layers; other programs do neither.
static bool hasMergedAlpha(const Document &psd, bool keepAlpha)
{
    if (psd.channels <= psd.colorPlanes())
        return false;
    // Without a layer to compare with, the caller's wish decides.
    if (psd.declaresTransparency || !psd.firstLayerChannels)
        return psd.declaresTransparency || keepAlpha;
    // In an RGB document a first layer of 4 channels speaks for transparency, and one of 3 against
    // it. Named extra channels are taken for selections.
    return int(psd.firstLayerChannels) != psd.colorPlanes() && !psd.namesExtraChannels;
}

static int planesToRead(const Document &psd, const Layer *layer, bool keepAlpha)
{
    // A layer's alpha is known by its id, so the guesswork is for the merged picture only.
    const bool hasAlpha = layer ? layer->channel(psdAlphaChannel) != nullptr : hasMergedAlpha(psd, keepAlpha);
    return psd.colorPlanes() + (psd.mayBeTransparent() && hasAlpha);
}

static bool thumbnailServes(const Document &psd, const ZOV_LOAD_CONTEXT *ctx)
{
    if (!psd.thumbnailOffset || !(ctx->params.flags & ZOV_LOAD_REDUCED) || !ctx->thumbnailMode)
        return false;
    // To fill the box it is enough that one side of the thumbnail reaches it.
    return !(ctx->params.flags & ZOV_LOAD_THUMBNAIL_MUST_FILL_BOX) || psd.thumbnailWidth >= ctx->requestedWidth
        || psd.thumbnailHeight >= ctx->requestedHeight;
}

static int readImage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Document &psd, const Layer *layer)
{
    ZOV_IMAGE_HEADER header = zovImageHeader(psd.width, psd.height, std::min(psd.depth, 8), "Adobe Photoshop Document");
    if (layer) {
        // Subtracted in 64 bits, as the sides of a damaged layer can lie further apart than an int
        // holds.
        header.width = int(std::min<int64_t>(int64_t(layer->right) - layer->left, INT32_MAX));
        header.height = int(std::min<int64_t>(int64_t(layer->bottom) - layer->top, INT32_MAX));
    }
    header.planes = int16_t(planesToRead(psd, layer, ctx->params.psdFixAlpha));
    // readMerged finds plane p at p * height in the table of rows, which has entries for the
    // stored channels only.
    if (header.planes > psd.channels && !layer)
        return ZOV_CORRUPT;
    if (header.planes > 1) {
        header.flags = ZOV_LINE_SEPARATE_PLANES
            | (psd.mode == PsdCmyk       ? ZOV_LINE_CMYK_INVERTED
                    : psd.mode == PsdLab ? ZOV_LINE_LAB
                                         : 0);
        header.colorModel = psd.mode == PsdCmyk ? ZOV_MODEL_CMYK : psd.mode == PsdLab ? ZOV_MODEL_LAB : ZOV_MODEL_RGB;
    }
    header.compression = ZOV_COMPRESSION_RLE;
    header.xDpi = psd.xDpi;
    header.yDpi = psd.yDpi;
    header.transparentIndex = int16_t(psd.transparentIndex);
    // Other inks than the usual four are shown as greys, or as red, green and blue.
    const bool hasSpotInks = psd.mode == PsdMultichannel || psd.mode == PsdDuotone;
    if ((!layer && psd.channels > header.planes) || hasSpotInks)
        ctx->info.holds |= ZOV_HOLDS_CHANNELS;
    if (psd.depth == 16)
        zovReportFileDepth(&header, 16, header.planes);
    // Checked before zovLoadBegin, so that absurd sizes are turned down first.
    if (!zovIsPlausible(header, stream->size))
        return ZOV_CORRUPT;
    if (int status = zovLoadBegin(ctx, &header))
        return status;

    const int status = layer ? readLayer(stream, ctx, psd, *layer) : readMerged(stream, ctx, psd);
    // The loading is ended even after an error, and the status is returned afterwards. At depth 1
    // a set bit is black, hence the inverted palette.
    if (psd.palette.empty())
        zovLoadEnd(ctx, psd.depth == 1 ? ZOV_PALETTE_INVERTED : 0);
    else
        zovLoadEnd(ctx, ZOV_PALETTE_RGB | ZOV_PALETTE_PLANAR, 8, psd.palette.data());
    return status;
}

static int zovReadPsd(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    Document psd;
    if (int status = zovReadPsdHeader(stream, &psd))
        return status;
    // Depth 32 is refused here too. CMYK needs 8 bits because its four planes are read as bytes.
    if (psd.depth < 1 || (psd.depth > 8 && psd.depth != 16) || (psd.depth < 8 && psd.mode == PsdCmyk))
        return zovLoadRefuse(ctx, "PSD: Depth != 8/16!");
    if (psd.mode > PsdLab || (psd.mode > PsdCmyk && psd.mode < PsdMultichannel))
        return zovLoadRefuse(ctx, "PSD: Invalid Picture Mode !");
    if (int status = zovReadPsdResources(stream, &psd, ctx))
        return status;
    zovReadPsdLayers(stream, &psd);
    if (psd.hasNotes)
        ctx->account.addMetadata();
    if ((psd.hasLayers && !psd.isOneLayer) || psd.hasPaths)
        ctx->info.holds |= ZOV_HOLDS_LAYERS;

    // Index 0 is the merged picture and index n is layers[n - 1]. An index out of range gets the
    // merged picture.
    ctx->imageCount = psd.isOneLayer ? 1 : 1 + int(psd.layers.size());
    if (ctx->imageIndex > 0 && ctx->imageIndex < ctx->imageCount)
        return readImage(stream, ctx, psd, &psd.layers[ctx->imageIndex - 1]);
    if (thumbnailServes(psd, ctx) && zovSeek(stream, psd.thumbnailOffset)) {
        ctx->info.flags |= ZOV_INFO_FROM_THUMBNAIL;
        return zovReadJpegEx(stream, ctx, "PSD thumbnail", 0, psd.width, psd.height, 8, 1, 0, 0);
    }
    // The single layer still has its colours unblended, so it is better than the merged picture,
    // which lies over white.
    return readImage(stream, ctx, psd, psd.isOneLayer ? psd.layers.data() : nullptr);
}

static int zovWritePsd(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    return zovSaveAsOnlyPage(zovPsdMultiPageWriter, source, ctx);
}

// One reader serves all three, as it tells the large variant by the version in the header and not
// by the extension. Only the first can be written.
static const ZOV_FORMAT rows[] = {
    { "psd", "Adobe Photoshop", "psd", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovReadPsd, zovWritePsd,
        zovCommonSaveTypes, nullptr, nullptr, &zovPsdMultiPageWriter, nullptr, zovStoresInPsd },
    { "psb", "Adobe Photoshop (large)", "psb", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovReadPsd },
    { "pdd", "Photo Deluxe", "pdd,pdb", ZOV_FORMAT_TELLS_ALL, zovReadPsd },
};
static const ZovFormatFamily family(rows);
