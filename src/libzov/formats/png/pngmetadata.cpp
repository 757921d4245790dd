/*
 * Turns side chunks into a comment and metadata blocks of the load. The parser asks wants before
 * it reads a chunk, add takes the chunk apart, and finish, called after the last one, makes what
 * depends on several: a colour profile out of the values that noteColours kept, and the block of
 * text pairs. Blocks taken from chunks go through addOnce, so the first of a type stays. All
 * inflating draws on one budget, which bounds the work for a file with many compressed chunks.
 */
#include "libzov/formats/png/pngfile.h"
#include "libzov/metadata/photoshopresources.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <libdeflate.h>

using namespace std::string_literals;

// The suffix keeps both zero bytes, which makes the size 6.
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
    // Each round skips blanks and goes to the end of a line, so that "\nexif\n  4\n49492a00" is
    // read from its digits on. The length is not used, and a missing line ends in an empty result.
    size_t at = 0;
    for (int word = 0; word < 2; ++word)
        at = text.find('\n', text.find_first_not_of("\n ", at));
    std::string bytes;
    while ((at = text.find_first_not_of("\n\r ", at)) != text.npos && text.size() - at >= 2) {
        uint8_t byte = 0;
        // The first pair that is not hexadecimal ends the data; what was decoded before it is
        // kept.
        if (std::from_chars(&text[at], &text[at] + 2, byte, 16).ptr != &text[at] + 2)
            break;
        bytes.push_back(char(byte));
        at += 2;
    }
    return bytes;
}

static bool isColourChunk(std::string_view name)
{
    return name == "cICP" || name == "sRGB" || name == "gAMA" || name == "cHRM";
}

bool PngMetadata::wants(std::string_view chunkName) const
{
    // Without a context there is nowhere to put metadata. The parser then calls add for no chunk,
    // which matters because add's helpers use ctx unchecked.
    if (!ctx)
        return false;
    if (chunkName == "iCCP" || isColourChunk(chunkName))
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
    // The inflated size is unknown, so the room grows fourfold until it suffices: 1000 bytes are
    // tried with 4256, then 17024. The budget pays for failed tries too. Damage or a spent budget
    // gives an empty string.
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
        // The header is taken off if present and put back below, so the block has it exactly once.
        // Data that does not begin with a TIFF byte order is dropped, as an APP1 can hold other
        // things than EXIF.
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
        // Bare records are left here, since a profile of this kind that begins like Photoshop
        // resources was taken above by its content.
        const auto block
            = zovReplaceIptcRecords(nullptr, 0, reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size());
        addOnce(ZOV_BLOCK_PHOTOSHOP, std::string(block.begin(), block.end()));
    }
}

void PngMetadata::addText(std::string_view key, const std::string &text)
{
    constexpr std::string_view rawProfile = "Raw profile type ";
    if (key == "Comment" || key == "comment") { // ImageMagick writes it in small letters
        zovAddComment(ctx, text.c_str());
    } else if (key == "XML:com.adobe.xmp") {
        addOnce(ZOV_BLOCK_XMP, text);
    } else if (startsWith(key, rawProfile)) {
        addRawProfile(key.substr(rawProfile.size()), decodeRawProfile(text));
    } else if (!key.empty()) {
        // Going through c_str() cuts a text at its first zero byte, which would otherwise shift
        // all pairs behind it.
        pairs.append(key).append(1, '\0').append(text.c_str()).append(1, '\0');
        ++pairCount;
    }
}

void PngMetadata::add(std::string_view chunkName, ByteReader in)
{
    if (chunkName == "eXIf")
        return addRawProfile("exif", restOf(in));
    if (isColourChunk(chunkName))
        return noteColours(chunkName, in);

    const std::string_view key = in.cString();
    // A zTXt or iCCP has one byte for the method between key and data, whereas an iTXt tells by a
    // flag of its own whether it is compressed.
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

void PngMetadata::noteColours(std::string_view chunkName, ByteReader in)
{
    // Many files say in other words that they are as usual.
    constexpr double usualGamma = 2.2, sameGamma = 0.05, samePlace = 0.005;
    if (chunkName == "cICP") {
        colours.coded = { in.u8(), in.u8() };
    } else if (chunkName == "sRGB") {
        colours.isSrgb = true;
    } else if (chunkName == "gAMA") {
        // The chunk holds 100000 / gamma: 45455 gives 2.2, which is as usual and not kept, while
        // 100000 gives 1.0, which is. The maximum avoids a division by zero.
        const double gamma = 100000.0 / std::max(in.be32(), 1u);
        if (in.ok() && gamma > 0.1 && gamma < 10 && std::abs(gamma / usualGamma - 1) > sameGamma)
            colours.gamma = gamma;
    } else {
        double places[4][2];
        for (auto &place : places) {
            for (double &value : place)
                value = in.be32() / 100000.0;
        }
        // Places without a colour would make a profile that nobody can use.
        const bool isValid = std::all_of(std::begin(places), std::end(places),
            [](const double(&place)[2]) { return place[1] > 0.001 && place[0] + place[1] <= 1.0001; });
        // One number out of eight is enough: a red x of 0.68 is 0.04 away from 0.64, and all
        // places are taken over.
        for (int i = 0; in.ok() && isValid && i < 8; ++i)
            colours.isUnusual |= std::abs(places[i / 2][i % 2] - colours.places[i / 2][i % 2]) > samePlace;
        if (colours.isUnusual)
            std::memcpy(colours.places, places, sizeof places);
    }
}

// Who saves the picture again writes the profile, but knows nothing of these chunks.
void PngMetadata::addColourProfile(bool isGrey)
{
    const bool isCoded = colours.coded.primaries != ZovCodedColours().primaries;
    // A profile from the file comes first. Grey pictures have no use for primaries, so there a
    // gamma alone is worth a profile.
    if (zovHasMetadataBlock(ctx->metadata, ZOV_BLOCK_ICC) || (isGrey && (isCoded || colours.gamma == 0)))
        return;
    // Codes come before numbers, and an sRGB chunk overrules gAMA and cHRM.
    if (isCoded)
        colours.coded.addProfile(ctx);
    else if (!colours.isSrgb && (colours.gamma > 0 || colours.isUnusual))
        zovAddColourProfile(ctx, colours.places, colours.gamma, isGrey);
}

void PngMetadata::finish(bool isGrey)
{
    if (ctx)
        addColourProfile(isGrey);
    // The count goes ahead of the pairs with its lowest byte first, so 300 pairs begin with 44, 1,
    // 0, 0.
    const char count[] = { char(pairCount), char(pairCount >> 8), char(pairCount >> 16), char(pairCount >> 24) };
    if (pairCount)
        addOnce(ZOV_BLOCK_TEXT_PAIRS, std::string(count, sizeof count) + pairs);
}
