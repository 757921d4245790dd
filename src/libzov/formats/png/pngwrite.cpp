#include "libzov/core/guarded.h"
#include "libzov/core/parallel.h"
#include "libzov/formats/png/pngfile.h"
#include "libzov/metadata/filewriters.h"
#include "libzov/metadata/photoshopresources.h"

#include <algorithm>
#include <libdeflate.h>
#include <png.h>
#include <zlib.h>

using namespace std::string_view_literals;
using Bytes = std::vector<uint8_t>;

static const char xmpKey[] = "XML:com.adobe.xmp";

namespace {

struct Text {
    std::string key;
    std::string text;
};

// Everything that has a destructor, made before libpng may jump
struct Writer {
    Writer() { inflateInit(&unwrapper); }
    Writer(const Writer &) = delete;
    ~Writer()
    {
        png_destroy_write_struct(&png, &info);
        inflateEnd(&unwrapper);
    }

    png_structp png = nullptr;
    png_infop info = nullptr;
    ZOV_SAVE_HEADER header;
    std::vector<Text> texts;
    z_stream unwrapper = {};
    Bytes rows; // filtered, not yet packed
    std::vector<Bytes> parts;
};

} // namespace

static void addTextPairs(const ZOV_METADATA_BLOCK &block, std::vector<Text> *texts)
{
    ByteReader in(block.data, block.size);
    for (uint32_t count = in.le32(); count > 0; --count) {
        const std::string_view key = in.cString(), value = in.cString();
        if (!in.ok())
            return;
        // libpng gives up on a key of which nothing printable is left.
        if (std::any_of(key.begin(), key.end(), [](uint8_t c) { return (c > ' ' && c < 127) || c > 160; }))
            texts->push_back({ std::string(key), std::string(value) });
    }
}

static void addResources(const ZOV_METADATA_BLOCK &block, std::vector<Text> *texts)
{
    size_t size;
    const uint8_t *records = zovFindIptcRecords(block.data, size_t(block.size), &size);
    const std::vector<uint8_t> kept = zovDocumentResources(block.data, size_t(block.size));
    if (!records && kept.empty())
        return;
    const std::vector<uint8_t> resources = zovReplaceIptcRecords(kept.data(), kept.size(), records, size);
    texts->push_back({ pngResourcesKey,
        zovPngResourcesText({ reinterpret_cast<const char *>(resources.data()), resources.size() }) });
}

static std::vector<Text> textsOf(const ZOV_SAVE_CONTEXT &ctx)
{
    std::vector<Text> texts;
    if (ctx.comment)
        texts.push_back({ "Comment", ctx.comment });
    for (const ZOV_METADATA_BLOCK *block = ctx.metadata; block; block = block->next) {
        if (block->type == ZOV_BLOCK_XMP)
            texts.push_back({ xmpKey, std::string(block->data, block->data + block->size) });
        else if (block->type == ZOV_BLOCK_PHOTOSHOP)
            addResources(*block, &texts);
        else if (block->type == ZOV_BLOCK_TEXT_PAIRS)
            addTextPairs(*block, &texts);
    }
    return texts;
}

static bool profileFits(const ZOV_METADATA_BLOCK &block, bool grey)
{
    constexpr auto d50 = "\0\0\xF6\xD6\0\1\0\0\0\0\xD3\x2D"sv;
    ByteReader in(block.data, block.size);
    return in.size() > 80 && in.seek(16) && in.match(grey ? "GRAY" : "RGB ") && in.seek(68) && in.match(d50);
}

static void setMetadata(Writer &out, const ZOV_SAVE_CONTEXT &ctx)
{
    // The odd metre is what files have always been written with; it makes 300 dpi 11811.
    const auto perMetre = [](int dpi) { return png_uint_32(std::min(dpi * 12.0 / 0.30479, 2e9)); };
    if (ctx.xDpi > 0 && ctx.yDpi > 0)
        png_set_pHYs(out.png, out.info, perMetre(ctx.xDpi), perMetre(ctx.yDpi), PNG_RESOLUTION_METER);

    for (Text &text : out.texts) {
        png_text chunk = {};
        const bool isXmp = text.key == xmpKey;
        chunk.compression
            = isXmp || zovPngTextIsUtf8(text.text.c_str()) ? PNG_ITXT_COMPRESSION_NONE : PNG_TEXT_COMPRESSION_NONE;
        chunk.key = text.key.data();
        chunk.text = text.text.data();
        png_set_text(out.png, out.info, &chunk, 1);
    }

    const ZOV_METADATA_BLOCK *profile = zovFindIccBlock(ctx.metadata);
    const bool grey = ctx.sourceType == ZOV_BINARY || ctx.sourceType == ZOV_GREY;
    if (profile && profileFits(*profile, grey))
        png_set_iCCP(out.png, out.info, "ICC profile", PNG_COMPRESSION_TYPE_BASE, profile->data, profile->size);

    if (const ZOV_METADATA_BLOCK *exif = zovFindMetadataBlock(ctx.metadata, ZOV_BLOCK_EXIF)) {
        ByteReader in(exif->data, exif->size);
        if (in.match("Exif\0\0"sv) && !in.atEnd())
            png_set_eXIf_1(out.png, out.info, png_uint_32(in.left()), exif->data + in.offset());
    }
}

static void setPalette(Writer &out, const ZOV_SAVE_CONTEXT &ctx)
{
    png_color colors[256];
    png_byte alphas[256];
    for (int i = 0; i < 256; ++i) {
        const uint8_t *quad = out.header.palette + 4 * i;
        colors[i] = { quad[0], quad[1], quad[2] };
        alphas[i] = quad[3];
    }
    png_set_PLTE(out.png, out.info, colors, 1 << out.header.bitCount);
    if (const int count = ctx.paletteHasAlpha ? ctx.colorsUsed : ctx.transparentIndex + 1; count > 0)
        png_set_tRNS(out.png, out.info, alphas, count, nullptr);
}

static void setColors(Writer &out, const ZOV_SAVE_CONTEXT &ctx)
{
    const int bits = out.header.bitCount;
    const int type = ctx.sourceType == ZOV_COLORS ? PngPalette : bits == 32 ? PngRgba : bits == 24 ? PngRgb : PngGrey;
    png_set_IHDR(out.png, out.info, ctx.width, ctx.height, std::min(bits, 8), type,
        ctx.params.progressive ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_BASE,
        PNG_FILTER_TYPE_BASE);
    if (type == PngPalette) {
        setPalette(out, ctx);
    } else if (ctx.transparentIndex >= 0) {
        png_color_16 key = {};
        key.gray = ctx.transparentIndex * ((1 << bits) - 1) / std::max(ctx.colorsUsed - 1, 1);
        png_set_tRNS(out.png, out.info, nullptr, 0, &key);
    }
}

static void setFilters(png_structp png, const ZOV_SAVE_PARAMS &params)
{
    static const int filters[] = { PNG_FILTER_SUB, PNG_FILTER_UP, PNG_FILTER_AVG, PNG_FILTER_PAETH, PNG_ALL_FILTERS };
    if (params.pngFilter >= 1 && params.pngFilter <= int(std::size(filters)))
        png_set_filter(png, PNG_FILTER_TYPE_BASE, filters[params.pngFilter - 1]);
}

// Takes the place of the file while libpng writes rows: filtered, but not compressed.
static void keepRows(png_structp png, png_bytep data, size_t size)
{
    if (png_get_io_state(png) != (PNG_IO_WRITING | PNG_IO_CHUNK_DATA))
        return;
    Writer &out = *static_cast<Writer *>(png_get_io_ptr(png));
    const int status = zovGuarded([&] {
        const size_t before = out.rows.size();
        out.rows.resize(before + size);
        out.unwrapper.next_in = data;
        out.unwrapper.avail_in = uInt(size);
        out.unwrapper.next_out = out.rows.data() + before;
        out.unwrapper.avail_out = uInt(size);
        const int result = inflate(&out.unwrapper, Z_NO_FLUSH);
        out.rows.resize(out.rows.size() - out.unwrapper.avail_out);
        return result == Z_OK || result == Z_STREAM_END ? ZOV_OK : ZOV_CODEC_FAILED;
    });
    if (status)
        png_error(png, "");
}

// Lets another deflate stream follow this one: its last block no longer says that it is the last, and an empty
// block fills up the last byte. Where that block begins only a decoder can tell.
static void openEnd(Bytes &stream, size_t unpackedSize)
{
    const std::unique_ptr<uint8_t[]> unpacked(new uint8_t[unpackedSize]);
    z_stream reader = {};
    reader.next_in = stream.data();
    reader.avail_in = uInt(stream.size());
    reader.next_out = unpacked.get();
    reader.avail_out = uInt(unpackedSize);
    const int blockEnd = 128, inLastBlock = 64, unusedBits = 7;
    size_t lastBlock = 0; // in bits
    inflateInit2(&reader, -MAX_WBITS);
    while (inflate(&reader, Z_BLOCK) == Z_OK && !(reader.data_type & inLastBlock)) {
        if (reader.data_type & blockEnd)
            lastBlock = 8 * reader.total_in - (reader.data_type & unusedBits);
    }
    inflateEnd(&reader);
    if (!(reader.data_type & inLastBlock))
        throw std::runtime_error("deflate");
    stream[lastBlock / 8] &= ~(1 << lastBlock % 8);
    if ((reader.data_type & unusedBits) < 3)
        stream.push_back(0);
    stream.insert(stream.end(), { 0, 0, 0xFF, 0xFF });
}

// libdeflate packs as tightly as zlib only one level higher. Photos are far quicker all the same. Screenshots take half
// as long again at the best level, and get a tenth smaller.
static int deflateLevel(int pngLevel)
{
    const int standard = 6, best = 9;
    return pngLevel == 0 ? 0 : 1 + (pngLevel < 0 ? standard : std::min(pngLevel, best));
}

static Bytes packPart(const uint8_t *rows, size_t size, int level, bool last)
{
    const std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor *)> compressor(
        libdeflate_alloc_compressor(level), libdeflate_free_compressor);
    if (!compressor)
        throw std::bad_alloc();
    const size_t bound = libdeflate_deflate_compress_bound(compressor.get(), size);
    // Not filled with zeros, which takes longer than packing a screenshot.
    const std::unique_ptr<uint8_t[]> room(new uint8_t[bound]);
    Bytes packed(room.get(), room.get() + libdeflate_deflate_compress(compressor.get(), rows, size, room.get(), bound));
    if (!last)
        openEnd(packed, size);
    return packed;
}

constexpr size_t partSize = 1 << 20;

// libpng filters the rows, but zlib would take 20 s for a large photo. libdeflate is quicker, and packs parts of them
// side by side.
static void packRows(Writer &out, int level, bool last)
{
    // Until the end only whole parts, and never all: so any number of threads makes the same file.
    const size_t size = last ? out.rows.size() : (out.rows.size() - 1) / partSize * partSize;
    const int count = int(std::max<size_t>((size + partSize - 1) / partSize, 1));
    const bool first = out.parts.empty();
    out.parts.resize(count);
    zovParallelTasks(count, zovThreadsFor(4 * int64_t(size)), [&](int i) {
        const size_t start = i * partSize;
        out.parts[i]
            = packPart(out.rows.data() + start, std::min(partSize, size - start), level, last && i == count - 1);
    });
    out.rows.erase(out.rows.begin(), out.rows.begin() + ptrdiff_t(size));
    if (first)
        out.parts.front().insert(out.parts.front().begin(), { 0x78, 0xDA }); // zlib's header
    for (int shift = 24; last && shift >= 0; shift -= 8)
        out.parts.back().push_back(uint8_t(out.unwrapper.adler >> shift));
    for (const Bytes &part : out.parts)
        png_write_chunk(out.png, reinterpret_cast<png_const_bytep>("IDAT"), part.data(), part.size());
}

static int writeRows(Writer &out, FILE *file, ZOV_SAVE_CONTEXT *ctx)
{
    // A part for each core, since nobody can stop the work within a batch
    const size_t total = (png_get_rowbytes(out.png, out.info) + 1) * ctx->height;
    const size_t batchSize = partSize * zovThreadsFor(4 * int64_t(total));
    const int level = deflateLevel(ctx->params.pngLevel), passes = png_set_interlace_handling(out.png);
    const size_t spare = 1 << 16; // for what libpng hands over at once, so that the buffer doesn't move
    out.rows.reserve(std::min(batchSize, total) + spare);
    for (int pass = 0; pass < passes; ++pass) {
        for (int y = 0; y < ctx->height; ++y) {
            zovSaveCopyLine(ctx, y, out.header.lineBuffer);
            png_set_write_fn(out.png, &out, keepRows, nullptr);
            png_write_row(out.png, out.header.lineBuffer);
            png_set_write_fn(out.png, file, nullptr, nullptr);
            if (out.rows.size() > batchSize)
                packRows(out, level, false);
            if (int status = zovSaveProgress(ctx, y % passes == pass))
                return status;
        }
    }
    packRows(out, level, true);
    return ZOV_OK;
}

static int writeFile(Writer &out, FILE *file, ZOV_SAVE_CONTEXT *ctx)
{
    if (setjmp(png_jmpbuf(out.png)))
        return ZOV_WRITE_ERROR;
    png_init_io(out.png, file);
    png_set_option(out.png, PNG_SKIP_sRGB_CHECK_PROFILE, PNG_OPTION_ON);
    // A profile that libpng dislikes is left out; it must not cost the user the picture.
    png_set_benign_errors(out.png, 1);
    png_set_compression_level(out.png, 0);
    setFilters(out.png, ctx->params);
    setColors(out, *ctx);
    setMetadata(out, *ctx);
    png_write_info(out.png, out.info);
    if (int status = writeRows(out, file, ctx))
        return status;
    // Given the info again, libpng would write EXIF a second time.
    png_write_end(out.png, nullptr);
    return ZOV_OK;
}

bool zovStoresInPng(const ZOV_METADATA_BLOCK &block)
{
    return zovStoresExifAndXmp(block) || zovStoresResolution(block) || block.type == ZOV_BLOCK_PHOTOSHOP
        || block.type == ZOV_BLOCK_TEXT_PAIRS || block.type == ZOV_BLOCK_COMMENT;
}

int zovWritePng(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const ZovStreamPtr stream(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!stream)
        return ZOV_CANNOT_CREATE;
    Writer out;
    out.texts = textsOf(*ctx);
    out.png = png_create_write_struct(
        PNG_LIBPNG_VER_STRING, nullptr, [](png_structp png, png_const_charp) { png_longjmp(png, 1); },
        [](png_structp, png_const_charp) {});
    out.info = png_create_info_struct(out.png);
    if (!out.info)
        return ZOV_NO_MEMORY;

    zovInitSaveHeader(&out.header);
    out.header.bitCount = ctx->bitsPerPixel;
    if (ctx->sourceType == ZOV_COLORS) {
        out.header.bitCount = ctx->colorsUsed <= 16 ? 4 : 8;
        out.header.paletteFlags = ZOV_PALETTE_RGBA;
    }
    if (int status = zovSaveBegin(ctx, &out.header))
        return status;
    const int status = writeFile(out, stream->file, ctx);
    zovSaveEnd(ctx);
    return status;
}
