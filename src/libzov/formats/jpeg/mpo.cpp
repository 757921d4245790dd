// Multiple Picture files: JPEG files one after another, listed in an APP2 segment of the first.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/jpeg/jpegaccount.h"
#include "libzov/formats/jpeg/pictureindex.h"
#include "libzov/formats/sharedreaders.h"

#include <algorithm>
#include <vector>

static std::vector<int64_t> imageOffsets(ByteReader index, int64_t base)
{
    std::vector<int64_t> offsets;
    for (const JpegIndexedPicture &picture : readJpegPictureIndex(index))
        offsets.push_back(picture.offset ? base + picture.offset : 0);
    return offsets;
}

// Empty when this is no such file.
static std::vector<int64_t> zovLocateMpoImages(ZOV_STREAM *stream, ZovBuffer *exif)
{
    constexpr int startOfImage = 0xFFD8, app0 = 0xFFE0, app1 = 0xFFE1, app2 = 0xFFE2;
    if (zovReadWordBE(stream) != startOfImage)
        return {};
    for (int marker; (marker = zovReadWordBE(stream)) >= app0;) {
        const int size = zovReadWordBE(stream) - 2;
        ZovBuffer segment;
        if (size < 0 || zovReadBlock(stream, size, &segment))
            break;
        ByteReader in(segment.data(), segment.size());
        if (marker == app2 && in.match({ "MPF", 4 }))
            return imageOffsets(in.sub(in.left()), zovTell(stream) - size + 4);
        if (marker == app1 && in.match({ "Exif", 5 }))
            *exif = std::move(segment);
    }
    return {};
}

static int zovReadMpo(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovBuffer exif;
    const std::vector<int64_t> offsets = zovLocateMpoImages(stream, &exif);
    if (offsets.empty())
        return ZOV_NOT_THIS_FORMAT;
    ctx->imageCount = int(offsets.size());
    zovSeek(stream, offsets[std::clamp(ctx->imageIndex, 0, ctx->imageCount - 1)]);
    const int status = zovReadJpegEx(stream, ctx, "MPO", 0, -1, -1, 8, 0, 0, 1);
    // The later pictures often have no EXIF of their own.
    if (exif.size() && !zovHasMetadataBlock(ctx->metadata, ZOV_BLOCK_EXIF))
        zovAddMetadataBlock(ctx, ZOV_BLOCK_EXIF, exif.data(), exif.size());
    zovAccountForJpeg(stream, 0, ctx);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "mpo", "Multiple Picture", "mpo", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, zovReadMpo },
};
static const ZovFormatFamily family(rows);
