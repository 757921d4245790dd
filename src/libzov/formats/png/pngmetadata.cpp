#include "libzov/formats/png/pngfile.h"
#include "libzov/metadata/photoshopresources.h"

#include <charconv>
#include <libdeflate.h>

using namespace std::string_literals;

static const std::string exifHeader = "Exif\0\0"s;

static std::string restOf(const ByteReader &in)
{
    return std::string(in.current(), in.current() + in.left());
}

static bool startsWith(std::string_view text, std::string_view start)
{
    return text.substr(0, start.size()) == start;
}

// As ImageMagick stores it: a line with the kind, one with the length, then hexadecimal digits.
static std::string decodeRawProfile(std::string_view text)
{
    size_t at = 0;
    for (int word = 0; word < 2; ++word)
        at = text.find('\n', text.find_first_not_of("\n ", at));
    std::string bytes;
    while ((at = text.find_first_not_of("\n\r ", at)) != text.npos && text.size() - at >= 2) {
        uint8_t byte = 0;
        if (std::from_chars(&text[at], &text[at] + 2, byte, 16).ptr != &text[at] + 2)
            break;
        bytes.push_back(char(byte));
        at += 2;
    }
    return bytes;
}

bool PngMetadata::wants(std::string_view chunkName) const
{
    if (!ctx)
        return false;
    if (chunkName == "iCCP")
        return zovLoadWantsBlock(ctx, ZOV_BLOCK_ICC);
    if (chunkName == "eXIf")
        return zovLoadWantsBlock(ctx, ZOV_BLOCK_EXIF);
    return (chunkName == "tEXt" || chunkName == "zTXt" || chunkName == "iTXt")
        && (ctx->params.flags & (ZOV_LOAD_COMMENT | ZOV_LOAD_METADATA));
}

std::string PngMetadata::inflated(const ByteReader &compressed)
{
    const std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor *)> inflater(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    libdeflate_result result = LIBDEFLATE_INSUFFICIENT_SPACE;
    std::string bytes;
    size_t size = 0;
    for (size_t room = 4 * compressed.left() + 256;
         inflater && result == LIBDEFLATE_INSUFFICIENT_SPACE && room <= inflateBudget; room *= 4) {
        inflateBudget -= room;
        bytes.resize(room);
        result = libdeflate_zlib_decompress(
            inflater.get(), compressed.current(), compressed.left(), bytes.data(), room, &size);
    }
    bytes.resize(result == LIBDEFLATE_SUCCESS ? size : 0);
    return bytes;
}

void PngMetadata::addOnce(int type, const std::string &bytes)
{
    if (!zovHasMetadataBlock(ctx->metadata, type))
        zovAddMetadataBlock(ctx, type, bytes.data(), bytes.size());
}

void PngMetadata::addRawProfile(std::string_view kind, const std::string &bytes)
{
    const std::string signature(photoshopSignature, photoshopSignatureSize);
    if (bytes.empty())
        return;
    if (kind == "exif" || kind == "APP1") {
        const std::string tiff = bytes.substr(startsWith(bytes, exifHeader) ? exifHeader.size() : 0);
        if (startsWith(tiff, "II") || startsWith(tiff, "MM"))
            addOnce(ZOV_BLOCK_EXIF, exifHeader + tiff);
    } else if (kind == "xmp") {
        addOnce(ZOV_BLOCK_XMP, bytes);
    } else if (kind == "icc" || kind == "icm") {
        addOnce(ZOV_BLOCK_ICC, bytes);
    } else if (startsWith(bytes, signature)) {
        addOnce(ZOV_BLOCK_PHOTOSHOP, bytes);
    } else if (startsWith(bytes, "8BIM")) {
        addOnce(ZOV_BLOCK_PHOTOSHOP, signature + bytes);
    } else if (kind == "iptc") {
        const auto block
            = zovReplaceIptcRecords(nullptr, 0, reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size());
        addOnce(ZOV_BLOCK_PHOTOSHOP, std::string(block.begin(), block.end()));
    }
}

void PngMetadata::addText(std::string_view key, const std::string &text)
{
    constexpr std::string_view rawProfile = "Raw profile type ";
    if (key == "Comment") {
        zovAddComment(ctx, text.c_str());
    } else if (key == "XML:com.adobe.xmp") {
        addOnce(ZOV_BLOCK_XMP, text);
    } else if (startsWith(key, rawProfile)) {
        addRawProfile(key.substr(rawProfile.size()), decodeRawProfile(text));
    } else if (!key.empty()) {
        pairs.append(key).append(1, '\0').append(text.c_str()).append(1, '\0');
        ++pairCount;
    }
}

void PngMetadata::add(std::string_view chunkName, ByteReader in)
{
    if (chunkName == "eXIf")
        return addRawProfile("exif", restOf(in));

    const std::string_view key = in.cString();
    bool compressed = chunkName != "tEXt";
    if (chunkName == "iTXt") {
        compressed = in.u8();
        in.skip(1);
        in.cString(); // the language
        in.cString(); // the key in that language
    } else if (compressed) {
        in.skip(1);
    }
    if (!in.ok())
        return;
    const std::string content = compressed ? inflated(in) : restOf(in);
    if (chunkName == "iCCP")
        addOnce(ZOV_BLOCK_ICC, content);
    else
        addText(key, content);
}

void PngMetadata::finish()
{
    const char count[] = { char(pairCount), char(pairCount >> 8), char(pairCount >> 16), char(pairCount >> 24) };
    if (pairCount)
        addOnce(ZOV_BLOCK_TEXT_PAIRS, std::string(count, sizeof count) + pairs);
}
