// Replacing the text chunks of a PNG file that hold its comment, XMP and IPTC data.
#include "libzov/core/bytereader.h"
#include "libzov/core/filereplacement.h"
#include "libzov/core/zov.h"
#include "libzov/metadata/filewriters.h"
#include "libzov/metadata/photoshopresources.h"
#include "libzov/metadata/tiffstructure.h"

#include <QTextCodec>
#include <algorithm>
#include <cstring>
#include <zlib.h>

using namespace std::literals;

namespace {

const std::string_view pngSignature = "\x89PNG\r\n\x1A\n";
// Not compressed, no language, no translated keyword.
const std::string plainUtf8 = "\0\0\0\0"s;

struct TextChunk {
    std::string keyword;
    std::string_view type;
    std::string rest; // what follows the keyword and its terminator; empty removes the chunk
};

} // namespace

static void writeChunk(const TextChunk &chunk, FILE *out)
{
    if (chunk.rest.empty())
        return;
    const std::string body = std::string(chunk.type) + chunk.keyword + '\0' + chunk.rest;
    std::vector<uint8_t> bytes;
    tiffAppend(bytes, 4, true, body.size() - 4);
    bytes.insert(bytes.end(), body.begin(), body.end());
    tiffAppend(bytes, 4, true, crc32_z(0, &bytes[4], body.size()));
    fwrite(bytes.data(), 1, bytes.size(), out);
}

// A new chunk takes the place of its predecessor, or else goes right before the pixels, where a
// reader of the header alone finds it.
static int replaceTexts(const char *path, ZOV_STREAM *stream, std::vector<TextChunk> texts)
{
    char signature[8];
    if (zovRead(signature, 8, 1, stream) != 1 || std::string_view(signature, 8) != pngSignature)
        return ZOV_NOT_THIS_FORMAT;
    const auto as = platform::WriteAs::thisFile(fileno(stream->file));
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    ZovFileReplacement out(path, as);
    if (int status = out.open())
        return status;
    fwrite(signature, 1, 8, out.file());

    bool pixelsSeen = false;
    ByteReader in(file.data(), file.size());
    while (!in.atEnd()) {
        ByteReader rest = in;
        const uint32_t length = rest.be32();
        const uint8_t *type = rest.take(4);
        ByteReader data = rest.sub(length);
        if (!rest.skip(4) || !rest.ok())
            break;
        const std::string_view name(reinterpret_cast<const char *>(type), 4);
        const bool isText = name == "tEXt" || name == "iTXt" || name == "zTXt";
        const std::string_view keyword = isText ? data.cString() : "";
        pixelsSeen |= name == "IDAT";
        bool replaced = false;
        for (TextChunk &text : texts) {
            replaced |= text.keyword == keyword;
            if (pixelsSeen || text.keyword == keyword) {
                writeChunk(text, out.file());
                text.rest.clear();
            }
        }
        if (!replaced)
            fwrite(in.current(), 1, rest.current() - in.current(), out.file());
        in = rest;
        if (name == "IEND")
            break;
    }
    if (!pixelsSeen)
        return ZOV_READ_ERROR;
    fwrite(in.current(), 1, in.left(), out.file());
    return out.commitSamePicture();
}

bool zovPngTextIsUtf8(const char *text)
{
    const size_t length = strlen(text);
    QTextCodec::ConverterState state;
    QTextCodec::codecForName("UTF-8")->toUnicode(text, int(length), &state);
    return !state.invalidChars && !state.remainingChars
        && std::any_of(text, text + length, [](uint8_t c) { return c > 127; });
}

int zovPngSetComment(const char *path, const char *text)
try {
    const ZovStreamPtr in = zovOpenFileForReading(path);
    if (!in)
        return ZOV_CANNOT_OPEN;
    if (in->size < int64_t(pngSignature.size()))
        return ZOV_READ_ERROR;
    const std::string comment = text ? text : "";
    const bool isUtf8 = zovPngTextIsUtf8(comment.c_str());
    // ImageMagick writes it in small letters, and would go on showing the old one.
    return replaceTexts(path, in.get(),
        { { "Comment", isUtf8 ? "iTXt" : "tEXt", isUtf8 ? plainUtf8 + comment : comment }, { "comment", "tEXt", "" } });
} catch (const std::bad_alloc &) {
    return ZOV_NO_MEMORY;
}

// The form that ImageMagick brought up and the others read: name, length and lines of hex digits.
std::string zovPngResourcesText(std::string_view resources)
{
    if (resources.substr(0, photoshopSignatureSize) == std::string_view(photoshopSignature, photoshopSignatureSize))
        resources.remove_prefix(photoshopSignatureSize);
    char head[32];
    snprintf(head, sizeof head, "\niptc\n%8zu", resources.size());
    std::string text = head;
    for (size_t i = 0; i < resources.size(); i++) {
        if (i % 36 == 0)
            text += '\n';
        text += "0123456789abcdef"[uint8_t(resources[i]) >> 4];
        text += "0123456789abcdef"[resources[i] & 15];
    }
    return text + '\n';
}

int zovPngWriteMetadata(const char *path, ZOV_STREAM *in, const MetadataUpdate &update)
{
    // ImageMagick stores either under another name, too, and the first of the two would go on counting.
    std::vector<TextChunk> texts;
    if (!update.xmp.empty()) {
        texts.push_back({ "XML:com.adobe.xmp", "iTXt", std::string(plainUtf8).append(update.xmp) });
        texts.push_back({ "Raw profile type xmp", "zTXt", "" });
    }
    if (!update.resources.empty()) {
        texts.push_back({ pngResourcesKey, "tEXt", zovPngResourcesText(update.resources) });
        texts.push_back({ "Raw profile type 8bim", "zTXt", "" });
    }
    return replaceTexts(path, in, std::move(texts));
}
