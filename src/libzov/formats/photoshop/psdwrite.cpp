// The layers' records stand in front of all pixels and hold their coded lengths, so the pages are
// collected in memory and the file is written at the end.
#include "libzov/core/guarded.h"
#include "libzov/formats/common/packbits.h"
#include "libzov/formats/photoshop/psd.h"
#include "libzov/metadata/photoshopresources.h"

#include <algorithm>
#include <vector>

namespace {

// Writes RGB, grey, indexed and bilevel pictures as Photoshop documents, one or several pages to a
// file. Begin opens the stream, each Add codes a page into memory, and End writes everything at
// once and frees the writer. The last collected page becomes the merged picture and those before
// it the layers. A single page with transparency is collected twice, as a layer with its true
// colours and as a merged picture over white. The metadata come from the first page.
struct Bytes : std::vector<uint8_t> {
    void add(const void *bytes, size_t count)
    {
        insert(end(), static_cast<const uint8_t *>(bytes), static_cast<const uint8_t *>(bytes) + count);
    }
    void add(const std::vector<uint8_t> &bytes) { insert(end(), bytes.begin(), bytes.end()); }
    // Negative values come out in two's complement, so -1 is written as FF FF. The alpha id and
    // the negative count of layers rely on this.
    void add16(int value) { insert(end(), { uint8_t(value >> 8), uint8_t(value) }); }
    void add32(size_t value)
    {
        add16(int(value >> 16 & 0xFFFF));
        add16(int(value & 0xFFFF));
    }
};

struct Page {
    struct Channel {
        // Two bytes for each packed row. With a single channel the rows are stored raw and
        // rowLengths stays empty.
        Bytes rowLengths, rows;
    };

    int width, height, depth;
    PsdMode mode;
    Bytes palette;
    std::vector<Channel> channels; // packed when there are several
    bool isOverWhite = false;      // as the merged picture of a document with transparency
    bool isTransparent = false;
};

struct PsdWriter {
    ZovStreamPtr stream;
    int declaredPages;
    Bytes resources;
    // May hold one page more than was declared, when a single transparent page gets a merged
    // picture as well.
    std::vector<Page> pages;
};

} // namespace

static void addResource(Bytes *resources, PsdResource id, const uint8_t *data, size_t size)
{
    resources->add("8BIM", 4);
    resources->add16(id);
    // An empty name: its length byte and one byte of padding.
    resources->add16(0);
    // The size is that of the data alone; the padding byte below isn't counted.
    resources->add32(size);
    resources->add(data, size);
    if (size % 2)
        resources->push_back(' ');
}

static Bytes resourcesOf(const ZOV_SAVE_CONTEXT *ctx)
{
    Bytes resources, resolution;
    for (const int dpi : { ctx->xDpi, ctx->yDpi }) {
        // The whole part, the fraction and two words of units: 300 dpi becomes 300, 0, 1, 1. An
        // unknown resolution is written as 72.
        for (const int value : { dpi > 0 ? dpi : 72, 0, 1, 1 })
            resolution.add16(value);
    }
    addResource(&resources, PsdResolution, resolution.data(), resolution.size());

    constexpr int exifSignatureSize = 6;
    for (const ZOV_METADATA_BLOCK *block = ctx->metadata; block; block = block->next) {
        size_t size = size_t(block->size);
        // An ink profile doesn't describe the RGB that is written.
        if (block->type == ZOV_BLOCK_ICC && ctx->isCmyk)
            continue;
        // The block starts with the 6 bytes "Exif", 0, 0, which the resource doesn't have. A block
        // with nothing behind them is left out.
        if (block->type == ZOV_BLOCK_EXIF && size > exifSignatureSize)
            addResource(&resources, PsdExif, block->data + exifSignatureSize, size - exifSignatureSize);
        else if (block->type == ZOV_BLOCK_XMP || block->type == ZOV_BLOCK_ICC)
            addResource(&resources, block->type == ZOV_BLOCK_XMP ? PsdXmp : PsdIcc, block->data, size);
        if (block->type != ZOV_BLOCK_PHOTOSHOP)
            continue;
        resources.add(zovDocumentResources(block->data, size));
        // The call replaces size, the length of the block, with the length of the records.
        if (const uint8_t *records = zovFindIptcRecords(block->data, size, &size))
            addResource(&resources, PsdIptc, records, size);
    }
    return resources;
}

static void blendWithWhite(uint8_t *row, int width)
{
    // The row holds its planes one after the other, with alpha last. The pointer to the colours
    // runs on through all three planes, while alpha starts anew for each.
    const uint8_t *alpha = row + 3 * size_t(width);
    for (int channel = 0; channel < 3; ++channel) {
        for (int x = 0; x < width; ++x, ++row)
            *row = uint8_t((*row * alpha[x] + 255 * (255 - alpha[x]) + 127) / 255);
    }
}

static int collectPixels(ZOV_SAVE_CONTEXT *ctx, Page *page)
{
    ZOV_SAVE_HEADER header = zovSaveHeader(page->depth, page->mode == PsdBitmap ? ZOV_LINE_WHITE_IS_ZERO : 0);
    header.planes = int16_t(page->channels.size());
    header.paletteFlags = page->mode == PsdIndexed ? ZOV_PALETTE_RGB | ZOV_PALETTE_PLANAR : 0;
    if (int status = zovSaveBegin(ctx, &header))
        return status;
    // The palette is in the header only after zovSaveBegin.
    if (page->mode == PsdIndexed)
        page->palette.add(header.palette, 768);
    const int status = zovForEachLine(ctx, header, [&](uint8_t *row) {
        // One pixel that isn't opaque settles it, and later rows aren't searched. An alpha channel
        // that is 255 throughout doesn't count as transparency.
        if (header.planes == 4 && !page->isTransparent) {
            const uint8_t *alpha = row + 3 * size_t(header.bytesPerPlane);
            page->isTransparent
                = std::any_of(alpha, alpha + page->width, [](uint8_t opacity) { return opacity < 255; });
        }
        if (page->isOverWhite)
            blendWithWhite(row, page->width);
        for (Page::Channel &channel : page->channels) {
            if (header.planes == 1) {
                channel.rows.add(row, header.bytesPerPlane);
                continue;
            }
            const std::vector<uint8_t> packed = zovPackBits(row, header.bytesPerPlane);
            // The table of rows has only 16 bits for each length, so a longer packed row can't be
            // stored.
            if (packed.size() > 0xFFFF)
                return ZOV_BAD_ARGUMENT;
            channel.rowLengths.add16(int(packed.size()));
            channel.rows.add(packed);
            row += header.bytesPerPlane;
        }
        return ZOV_OK;
    });
    zovSaveEnd(ctx);
    return status;
}

static void addLayerRecord(Bytes *records, const Page &layer)
{
    // Top, left, bottom and right: each layer begins in the upper left corner.
    for (const int side : { 0, 0, layer.height, layer.width })
        records->add32(side);
    records->add16(int(layer.channels.size()));
    int id = 0;
    for (const Page::Channel &channel : layer.channels) {
        // The first three channels are red, green and blue with ids 0 to 2; a fourth is the alpha
        // with -1.
        records->add16(id < 3 ? id : psdAlphaChannel);
        // The 2 is for the compression, which layerInfoOf writes in front of each channel.
        records->add32(2 + channel.rowLengths.size() + channel.rows.size());
        ++id;
    }
    // The twelfth byte is the zero that ends the literal.
    records->add("8BIMnorm\xFF\0\0", 12);
    // 20 is 4 for the mask's length, 4 for that of the ranges and 12 for the name.
    for (const int length : { 20, 0, 0 }) // of the rest; no mask; no blending ranges
        records->add32(length);
    // The length 10, the name and the closing zero make 12 bytes, a multiple of 4 as required. The
    // literal is split because the B would otherwise be read as a further hexadecimal digit.
    records->add("\x0A"
                 "Background",
        12);
}

static Bytes layerInfoOf(const std::vector<Page> &layers, bool hasTransparency)
{
    Bytes info;
    // The negative count tells readers that the fourth merged channel is transparency.
    info.add16(hasTransparency ? -int(layers.size()) : int(layers.size()));
    for (const Page &layer : layers)
        addLayerRecord(&info, layer);
    // The pixels must follow in the order of the records, since nothing but the lengths there says
    // where a channel begins.
    for (const Page &layer : layers) {
        for (const Page::Channel &channel : layer.channels) {
            info.add16(PsdPackBits);
            info.add(channel.rowLengths);
            info.add(channel.rows);
        }
    }
    info.resize(info.size() + info.size() % 2);
    return info;
}

static void writeSection(ZOV_STREAM *stream, const Bytes &section)
{
    zovWriteLongBE(uint32_t(section.size()), stream);
    // An empty section is just a length of 0.
    if (!section.empty())
        zovWrite(section.data(), section.size(), stream);
}

static int writeDocument(PsdWriter *writer)
{
    ZOV_STREAM *stream = writer->stream.get();
    const Page merged = std::move(writer->pages.back());
    writer->pages.pop_back();

    zovWriteString(stream, "8BPS");
    // Version 1, six reserved bytes and the number of channels.
    for (const int value : { 1, 0, 0, 0, int(merged.channels.size()) })
        zovWriteWordBE(uint16_t(value), stream);
    // The last number packs two words: depth 8 and RGB give 00 08 00 03.
    for (const int value : { merged.height, merged.width, merged.depth << 16 | merged.mode })
        zovWriteLongBE(uint32_t(value), stream);
    writeSection(stream, merged.palette);
    writeSection(stream, writer->resources);

    const Bytes layers = writer->pages.empty() ? Bytes() : layerInfoOf(writer->pages, merged.isOverWhite);
    if (layers.size() > INT32_MAX)
        return ZOV_WRITE_ERROR;
    // The outer length counts the 4 bytes of the inner one. Without layers only the zero from
    // writeSection is written, and it stands for the whole section.
    if (!layers.empty())
        zovWriteLongBE(uint32_t(layers.size() + 4), stream);
    writeSection(stream, layers);

    const bool packed = merged.channels.size() > 1;
    zovWriteWordBE(packed ? PsdPackBits : PsdRaw, stream);
    // Here the row lengths of all channels come before the first pixel, whereas in a layer each
    // channel has its own in front.
    for (size_t i = 0; packed && i < merged.channels.size(); ++i)
        zovWrite(merged.channels[i].rowLengths.data(), merged.channels[i].rowLengths.size(), stream);
    for (const Page::Channel &channel : merged.channels)
        zovWrite(channel.rows.data(), channel.rows.size(), stream);
    // Released first, so that the stream is closed once only and the result of closing reaches the
    // caller.
    return zovCloseStream(writer->stream.release());
}

bool zovStoresInPsd(const ZOV_METADATA_BLOCK &block)
{
    return zovStoresExifAndXmp(block) || zovStoresResolution(block) || block.type == ZOV_BLOCK_PHOTOSHOP;
}

static int zovPsdMultiPageBegin(void **handle, ZOV_SOURCE *source, int pages, const ZOV_SAVE_PARAMS *)
{
    // The count of layers is a signed 16-bit number.
    if (pages > INT16_MAX)
        return ZOV_BAD_ARGUMENT;
    // Opened before any page is collected, so a file that can't be created is reported at once.
    ZovStreamPtr stream(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!stream)
        return ZOV_CANNOT_CREATE;
    *handle = new PsdWriter{ std::move(stream), pages, {}, {} };
    return ZOV_OK;
}

static int zovPsdMultiPageAdd(void *handle, ZOV_SAVE_CONTEXT *ctx)
{
    auto *writer = static_cast<PsdWriter *>(handle);
    const int type = ctx->sourceType;
    // The document has one mode for all its pages, so several pages must all be true colour. A
    // single page may have any type.
    if (writer->declaredPages > 1 && type != ZOV_TRUE_COLOR)
        return ZOV_TYPE_NOT_WRITABLE;
    if (writer->pages.empty())
        writer->resources = resourcesOf(ctx);

    const PsdMode mode = type == ZOV_BINARY ? PsdBitmap
        : type == ZOV_GREY                  ? PsdGrey
        : type == ZOV_COLORS                ? PsdIndexed
                                            : PsdRgb;
    Page page = { ctx->width, ctx->height, mode == PsdBitmap ? 1 : 8, mode, {}, {} };
    // 32 bits give 4 channels, 24 give 3, and 8 or fewer give 1.
    page.channels.resize((ctx->bitsPerPixel + 7) / 8);
    const bool isMerged = int(writer->pages.size()) + 1 == writer->declaredPages && writer->declaredPages > 1;
    page.isOverWhite = isMerged && page.channels.size() == 4;
    // Copied while still empty, to be filled by a second pass if the page turns out to be
    // transparent.
    Page merged = page;
    if (int status = collectPixels(ctx, &page))
        return status;
    const bool needsLayer = writer->declaredPages == 1 && page.isTransparent;
    writer->pages.push_back(std::move(page));
    if (!needsLayer)
        return ZOV_OK;
    // A merged picture alone has no transparency: others take its fourth channel for a saved selection.
    merged.isOverWhite = true;
    // Goes through the picture's lines a second time, now blending them with white.
    if (int status = collectPixels(ctx, &merged))
        return status;
    writer->pages.push_back(std::move(merged));
    return ZOV_OK;
}

static int zovPsdMultiPageEnd(void *handle)
{
    // Takes over the writer, so it is freed on every way out, even when no page was added.
    const std::unique_ptr<PsdWriter> writer(static_cast<PsdWriter *>(handle));
    return writer->pages.empty() ? ZOV_BAD_ARGUMENT : zovGuarded([&] { return writeDocument(writer.get()); });
}

const ZOV_MULTIPAGE_WRITER zovPsdMultiPageWriter = { zovPsdMultiPageBegin, zovPsdMultiPageAdd, zovPsdMultiPageEnd };
