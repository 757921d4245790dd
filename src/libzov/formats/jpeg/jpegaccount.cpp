#include "libzov/formats/jpeg/jpegaccount.h"

#include "libzov/core/bytereader.h"
#include "libzov/formats/jpeg/jpegsections.h"
#include "libzov/formats/jpeg/jpegtrailers.h"
#include "libzov/formats/jpeg/pictureindex.h"
#include "libzov/metadata/tiffstructure.h"

#include <algorithm>
#include <cstring>

using namespace std::string_view_literals;

namespace {

enum class Use {
    Known,    // delivered with the picture, or of no use without the file
    Metadata, // whatever its length
    Pictures,
    Streams, // previews and settings for the camera alone, but also the sound that it recorded
};

constexpr int anyMarker = 0;

struct Kind {
    int marker;
    std::string_view signature;
    Use use;
    int64_t longest = 0xFFFF; // what is longer holds more, as a comment
};

} // namespace

static const Kind kinds[] = {
    { JpegComment, ""sv, Use::Known },
    { JpegApp0, "JFIF\0"sv, Use::Known },
    { JpegApp0, "JFXX\0"sv, Use::Known },
    { JpegApp0, "AVI1"sv, Use::Known },
    { JpegApp1, "Exif\0"sv, Use::Known },
    { JpegApp1, "http://ns.adobe.com/xap/1.0/\0"sv, Use::Known },
    { JpegApp1, "http://ns.adobe.com/xmp/extension/\0"sv, Use::Known },
    { JpegApp1, "FLIR\0"sv, Use::Pictures }, // temperatures, of which the picture is only a view
    { JpegApp2, "ICC_PROFILE\0"sv, Use::Known },
    { JpegApp2, "MPF\0"sv, Use::Known },
    { JpegApp2, "urn:iso:std:iso:ts:21496:-1\0"sv, Use::Known }, // how to apply the gain map, which is counted itself
    { JpegApp2, "\0\2\0\1IJPEG\0"sv, Use::Pictures },            // temperatures as well
    { JpegApp0 + 4, "\xAA\x55\x12\x06"sv, Use::Pictures },
    { JpegApp0 + 6, ""sv, Use::Known },
    { JpegApp0 + 8, "SPIFF\0"sv, Use::Known },
    { JpegApp0 + 10, "AROT\0"sv, Use::Known }, // the curve of a gain map
    { JpegApp0 + 11, "HDR_RI"sv, Use::Pictures },
    { JpegApp0 + 11, "JP"sv, Use::Metadata }, // content credentials, which no changed picture can keep
    { JpegApp0 + 12, "Ducky"sv, Use::Known, 15 },
    { JpegApp13, "Photoshop 3.0\0"sv, Use::Known },
    { JpegApp13, "Adobe_CM"sv, Use::Known },
    { JpegApp14, "Adobe"sv, Use::Known },
    { JpegApp0 + 4, "SCALADO\0"sv, Use::Known }, // lets a phone zoom faster
    { anyMarker, "HPSC"sv, Use::Known },
    { anyMarker, "FPXR\0"sv, Use::Streams },
};

static std::vector<uint8_t> bytesAt(ZOV_STREAM *stream, int64_t place, int64_t count)
{
    std::vector<uint8_t> bytes(size_t(std::clamp<int64_t>(stream->size - place, 0, count)));
    zovSeek(stream, place);
    bytes.resize(zovRead(bytes.data(), 1, bytes.size(), stream));
    return bytes;
}

static std::string_view textOf(const std::vector<uint8_t> &bytes)
{
    return { reinterpret_cast<const char *>(bytes.data()), bytes.size() };
}

// `place` is in the picture's code, which has tables between the scans of a progressive picture.
static int64_t findEndOfPicture(ZOV_STREAM *stream, int64_t place)
{
    constexpr size_t step = 1 << 18, headSize = 4;
    for (;;) {
        const std::vector<uint8_t> bytes = bytesAt(stream, place, step);
        if (bytes.size() < headSize)
            return stream->size;
        const size_t end = bytes.size() - headSize + 1;
        size_t at = 0;
        while (at < end) {
            const void *found = std::memchr(&bytes[at], 0xFF, end - at);
            if (!found) {
                at = end;
                break;
            }
            const auto *mark = static_cast<const uint8_t *>(found);
            const int marker = mark[1];
            at = size_t(mark - bytes.data());
            if (marker == JpegEoi)
                return place + int64_t(at) + 2;
            const bool isInCode = marker == 0 || (marker >= JpegRst0 && marker < JpegSoi);
            at += marker == 0xFF ? 1 : isInCode ? 2 : 2 + size_t(mark[2] << 8 | mark[3]);
        }
        place += int64_t(at);
    }
}

namespace {

class JpegWalk {
public:
    JpegWalk(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
        : stream(stream)
        , ctx(ctx)
    {
    }

    // Answers where the code of the first scan begins, or 0.
    int64_t passSegments(int64_t start);
    void passEnd(int64_t end);

private:
    void passSegment(int marker, int64_t place, int64_t size);
    bool hasKnownTrailer(int64_t place) const;
    bool hasCameraPreview(int64_t place) const;

    ZOV_STREAM *const stream;
    ZOV_LOAD_CONTEXT *const ctx;
    std::vector<uint8_t> exif;
    std::vector<std::pair<int64_t, int64_t>> indexed; // places and sizes of further pictures
};

void JpegWalk::passSegment(int marker, int64_t place, int64_t size)
{
    constexpr int64_t longestSignature = 40, indexSignature = 4;
    constexpr std::string_view exifSignature = "Exif\0\0"sv, soundName = "A\0u\0d\0i\0o\0 \0S\0t\0r\0e\0a\0m"sv;
    const std::vector<uint8_t> head = bytesAt(stream, place, std::min(size, longestSignature));
    const auto kind = std::find_if(std::begin(kinds), std::end(kinds), [&](const Kind &known) {
        return (known.marker == marker || known.marker == anyMarker) && size <= known.longest
            && textOf(head).substr(0, known.signature.size()) == known.signature;
    });
    if (kind == std::end(kinds))
        ctx->account.addUnknown(size);
    else if (kind->use == Use::Metadata)
        ctx->account.addMetadata();
    else if (kind->use == Use::Pictures)
        ctx->info.holds |= ZOV_HOLDS_PICTURES;
    else if (kind->use == Use::Streams && textOf(bytesAt(stream, place, size)).find(soundName) != soundName.npos)
        ctx->account.addFilm();
    if (marker == JpegApp1 && textOf(head).substr(0, exifSignature.size()) == exifSignature)
        exif = bytesAt(stream, place + exifSignature.size(), size - exifSignature.size());
    if (marker != JpegApp2 || textOf(head).substr(0, indexSignature) != "MPF\0"sv)
        return;
    const int64_t base = place + indexSignature;
    const std::vector<uint8_t> index = bytesAt(stream, base, size - indexSignature);
    for (const JpegIndexedPicture &picture : readJpegPictureIndex({ index.data(), index.size() })) {
        if (!picture.offset)
            continue;
        indexed.push_back({ base + picture.offset, picture.size });
        ctx->info.holds |= picture.isPreview() ? 0 : ZOV_HOLDS_PICTURES;
    }
}

int64_t JpegWalk::passSegments(int64_t start)
{
    constexpr int headSize = 4, mostSteps = 10000;
    int64_t place = start + 2;
    for (int step = 0; step < mostSteps; ++step) {
        const std::vector<uint8_t> head = bytesAt(stream, place, headSize);
        ByteReader in(head.data(), head.size());
        // libjpeg takes a smaller size for that of an empty segment.
        const int mark = in.u8(), marker = in.u8(), size = std::max<int>(in.be16(), 2);
        if (!in.ok() || mark != 0xFF)
            return 0;
        if (marker == 0xFF) {
            ++place;
            continue;
        }
        if (marker >= JpegApp0 && marker <= JpegComment)
            passSegment(marker, place + headSize, size - 2);
        place += 2 + size;
        if (marker == JpegSos)
            return place;
    }
    return 0;
}

void JpegWalk::passEnd(int64_t end)
{
    if (hasCameraPreview(end))
        end = findEndOfPicture(stream, end + 2);
    std::sort(indexed.begin(), indexed.end());
    for (const auto &[place, size] : indexed) {
        if (place > end)
            ctx->account.addGap(stream, end, place);
        end = std::max(end, place + size);
    }
    ctx->account.close(stream, hasKnownTrailer(end) ? stream->size : end);
}

// One camera puts a small picture for its own display behind each photo.
bool JpegWalk::hasCameraPreview(int64_t place) const
{
    TiffStructure tiff;
    TiffDirectory directory;
    if (textOf(bytesAt(stream, place, 3)) != "\xFF\xD8\xFF" || stream->size - place >= place
        || !tiff.open(exif.data(), exif.size()) || !tiff.readDirectory(tiff.firstOffset(), &directory))
        return false;
    const TiffEntry *model = directory.find(TiffTag::Model);
    return model && tiff.text(*model).find("S730") != std::string::npos;
}

// Some phones end each photo with marks of their own, and archives with the texts that are read from there.
bool JpegWalk::hasKnownTrailer(int64_t place) const
{
    constexpr int64_t mostMarks = 4096, signatureSize = 4;
    const int64_t size = stream->size - place;
    const auto endsWithMarks
        = [=] { return textOf(bytesAt(stream, stream->size - signatureSize, signatureSize)) == "SEFT"; };
    return size > 0 && ((size <= mostMarks && endsWithMarks()) || !zovFindIptcBehindJpeg(stream).empty());
}

} // namespace

void zovAccountForJpeg(ZOV_STREAM *stream, int64_t start, ZOV_LOAD_CONTEXT *ctx, int64_t reached)
{
    JpegWalk walk(stream, ctx);
    if (const int64_t code = ctx->account.isWanted() ? walk.passSegments(start) : 0)
        walk.passEnd(findEndOfPicture(stream, std::max(code, reached)));
}
