// Camera raw files through LibRaw: the embedded preview, or the sensor's data at half or full size.
#include "libzov/formats/codecs/cameraraw.h"
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/tiff/tiffcontents.h"

#include <libraw/libraw.h>

#include <algorithm>
#include <cstring>
#include <utility>

extern "C" void omp_set_num_threads(int count);

namespace {

constexpr char libraryName[] = "raw_r";

struct RawLibrary : ZovCodecLibrary {
    RawLibrary()
        : ZovCodecLibrary(libraryName)
    {
    }
    ZOV_IMPORT(libraw_init);
    ZOV_IMPORT(libraw_close);
    ZOV_IMPORT(libraw_open_file);
    ZOV_IMPORT(libraw_recycle);
    ZOV_IMPORT(libraw_set_progress_handler);
    ZOV_IMPORT(libraw_set_dataerror_handler);
    ZOV_IMPORT(libraw_adjust_sizes_info_only);
    ZOV_IMPORT(libraw_unpack);
    ZOV_IMPORT(libraw_unpack_thumb);
    ZOV_IMPORT(libraw_dcraw_process);
    ZOV_IMPORT(libraw_dcraw_make_mem_image);
    ZOV_IMPORT(libraw_dcraw_clear_mem);
};

// LibRaw's loops run on this; the count holds for the thread that sets it.
struct OpenMp : ZovCodecLibrary {
    OpenMp()
        : ZovCodecLibrary("gomp")
    {
    }
    ZOV_IMPORT(omp_set_num_threads);
};

// For libraw_init: no messages on the terminal about damaged files, nor (before its version 0.21) about memory
constexpr unsigned silent = LIBRAW_OPIONS_NO_DATAERR_CALLBACK | 1;

// Bits of LibRaw's orientation
constexpr int flipTransposed = 4, flipTurnLeft = 5, flipTurnRight = 6;

bool hasBox(const ZOV_LOAD_CONTEXT *ctx)
{
    return ctx->requestedWidth > 0 || ctx->requestedHeight > 0;
}

// For viewing or a thumbnail, in whatever size, there is always the preview when the sensor's data can't be developed.
// Who wants the picture itself must not get a stand-in.
bool mayBePreview(const ZOV_LOAD_CONTEXT *ctx)
{
    return ctx->infoOnly || (ctx->params.flags & ZOV_LOAD_RAW_PREVIEW) || hasBox(ctx);
}

constexpr char unknownCamera[] = "This camera's raw data can't be read", previewName[] = "Camera RAW (preview)";

int readJpegPreview(
    ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int photoWidth, int photoHeight, int bits)
{
    // The preview's own thumbnail is not the one that was asked for.
    const int thumbnailMode = std::exchange(ctx->thumbnailMode, 0);
    const int status = zovReadJpegEx(stream, ctx, description, 0, photoWidth, photoHeight, bits, 0, 0, 0);
    ctx->thumbnailMode = thumbnailMode;
    return status;
}

int readJpegXlPreview(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const ZovRawPreview &preview)
{
    const int status = zovReadJpegXl(stream, ctx);
    // The photo's orientation stands in its EXIF data.
    ctx->info.flags &= ~ZOV_INFO_ORIENTATION_APPLIED;
    std::strcpy(ctx->info.formatName, previewName);
    if (preview.width > 0) {
        ctx->info.width = preview.width;
        ctx->info.height = preview.height;
    }
    return status;
}

// What a file has to show whose camera LibRaw doesn't know. The other readers would take its smallest
// picture for the whole.
int readUnknownCamera(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const ZovRawPreview preview = zovFindRawPreview(stream);
    if (!mayBePreview(ctx) && (preview.size || preview.width > 0)) {
        zovLoadRefuse(ctx, unknownCamera);
        return ZOV_TYPE_NOT_SUPPORTED;
    }
    ZovBuffer bytes;
    if (!preview.size || !zovSeek(stream, int64_t(preview.offset)) || zovReadBlock(stream, preview.size, &bytes))
        return ZOV_NOT_THIS_FORMAT;
    // LibRaw may have got as far as these.
    if (!ctx->metadata) {
        zovSeek(stream, 0);
        const std::vector<uint8_t> exif = zovCameraRawExif(stream);
        if (!exif.empty())
            zovAddMetadataBlock(ctx, ZOV_BLOCK_EXIF, exif.data(), exif.size());
        zovAddCameraRawTexts(stream, ctx);
    }
    ctx->info.holds |= ZOV_HOLDS_RAW;
    ctx->info.flags &= ~ZOV_INFO_ORIENTATION_APPLIED;
    ctx->info.flags |= ZOV_INFO_PREVIEW_ONLY | preview.turn;
    const ZovStreamPtr picture(zovOpenMemoryStream(bytes.data(), bytes.size()));
    if (!picture)
        return ZOV_NO_MEMORY;
    if (ByteReader(bytes.data(), bytes.size()).match("\xFF\x0A"))
        return readJpegXlPreview(picture.get(), ctx, preview);
    return readJpegPreview(picture.get(), ctx, previewName, preview.width, preview.height, 8);
}

class RawFile {
public:
    RawFile(const RawLibrary &rawLibrary, ZOV_LOAD_CONTEXT *context);

    int open(const char *filePath);
    int load(ZOV_STREAM *stream);

private:
    void measureStretchedPicture();
    bool startAgain();
    bool chooseBalance();
    bool hasPreview() const;
    bool previewMayServe() const;
    bool reachesBox(int pictureWidth, int pictureHeight) const;
    bool isStamp(int pictureWidth, int pictureHeight) const;
    bool isTurnedLater() const;
    int loadPreview(bool orStamp);
    int loadJpegPreview(bool orStamp);
    int develop();
    ZOV_IMAGE_HEADER headerOf(int pixelsWide, int pixelsHigh, int channels, bool turned) const;

    const RawLibrary &library;
    ZOV_LOAD_CONTEXT *ctx;
    std::unique_ptr<libraw_data_t, void (*)(libraw_data_t *)> raw;
    const char *path = nullptr;
    std::string description;
    int width = 0; // of the full picture, before it is turned
    int height = 0;
    bool hasOrientationTag = false;
    bool damaged = false;
    SensorData sensorData = SensorData::Unknown;
};

RawFile::RawFile(const RawLibrary &rawLibrary, ZOV_LOAD_CONTEXT *context)
    : library(rawLibrary)
    , ctx(context)
    , raw(library.libraw_init(silent), library.libraw_close)
{
    if (!raw)
        throw std::bad_alloc();
    library.libraw_set_progress_handler(
        raw.get(),
        [](void *load, LibRaw_progress, int, int) { return zovLoadProgress(static_cast<ZOV_LOAD_CONTEXT *>(load), 0); },
        ctx);
    library.libraw_set_dataerror_handler(
        raw.get(), [](void *flag, const char *, auto) { *static_cast<bool *>(flag) = true; }, &damaged);

    const ZOV_LOAD_PARAMS &options = ctx->params;
    libraw_output_params_t &params = raw->params;
    params.use_camera_wb = options.rawCameraBalance != 0;
    params.use_auto_wb = options.rawAutoBalance && !options.rawCameraBalance;
    params.no_auto_bright = !options.rawAutoBrightness;
    params.bright = options.rawBrightness > 0 ? options.rawBrightness : 1;
    params.use_camera_matrix = options.rawColorMatrix;
    params.output_color = options.rawSrgb ? 1 : 0;
    params.output_bps = 8;
}

int statusOf(int error)
{
    switch (error) {
    case LIBRAW_UNSUFFICIENT_MEMORY:
    case LIBRAW_TOO_BIG:
        return ZOV_NO_MEMORY;
    case LIBRAW_CANCELLED_BY_CALLBACK:
        return ZOV_ABORTED;
    case LIBRAW_FILE_UNSUPPORTED:
        return ZOV_TYPE_NOT_SUPPORTED;
    case LIBRAW_IO_ERROR:
        return ZOV_READ_ERROR;
    default:
        return ZOV_CORRUPT;
    }
}

// Some sensors have oblong or slanted cells. The call that works out their picture's size leaves
// the object unfit for decoding, hence a second one.
void RawFile::measureStretchedPicture()
{
    const auto second = zovOwned(library.libraw_init(silent), library.libraw_close);
    if (!second)
        return;
    second->params.user_flip = 0;
    if (library.libraw_open_file(second.get(), path) || library.libraw_adjust_sizes_info_only(second.get()))
        return;
    width = second->sizes.iwidth;
    height = second->sizes.iheight;
}

int RawFile::open(const char *filePath)
{
    path = filePath;
    if (library.libraw_open_file(raw.get(), path))
        return ZOV_NOT_THIS_FORMAT;
    description = std::string("Camera RAW (") + raw->idata.make + ")";

    width = raw->sizes.width;
    height = raw->sizes.height;
    if (raw->sizes.pixel_aspect != 1 || !std::strcmp(raw->idata.make, "Fujifilm"))
        measureStretchedPicture();
    return ZOV_OK;
}

// After some errors LibRaw has let go of the file and of all that it knew of it, after others not.
bool RawFile::startAgain()
{
    damaged = false;
    library.libraw_recycle(raw.get());
    return !library.libraw_open_file(raw.get(), path);
}

ZOV_IMAGE_HEADER RawFile::headerOf(int pixelsWide, int pixelsHigh, int channels, bool turned) const
{
    ZOV_IMAGE_HEADER header = zovCodecHeader(pixelsWide, pixelsHigh, channels, 16, ZOV_COMPRESSION_NONE);
    const bool swapped = turned && (raw->sizes.flip & flipTransposed);
    header.fileWidth = swapped ? height : width;
    header.fileHeight = swapped ? width : height;
    zovSetDescription(&header, description.c_str());
    return header;
}

// For a picture of this size before it is turned. Without a box only the full size reaches it.
bool RawFile::reachesBox(int pictureWidth, int pictureHeight) const
{
    const bool swapped = raw->sizes.flip & flipTransposed;
    int neededWidth, neededHeight;
    return zovGetReducedSize(ctx, swapped ? height : width, swapped ? width : height, &neededWidth, &neededHeight)
        && std::max(pictureWidth, pictureHeight) >= std::max(neededWidth, neededHeight);
}

// Not every file tells its camera's balance. LibRaw picks the colour matrix by these when it opens the file.
bool RawFile::chooseBalance()
{
    libraw_output_params_t &params = raw->params;
    const float *balance = raw->color.cam_mul;
    if (!params.use_camera_wb || !ctx->params.rawAutoBalance || (balance[0] > 0 && balance[2] > 0))
        return true;
    params.use_camera_wb = 0;
    params.use_auto_wb = 1;
    return startAgain();
}

bool RawFile::hasPreview() const
{
    return raw->thumbnail.tlength || raw->thumbnail.twidth;
}

bool RawFile::previewMayServe() const
{
    const libraw_thumbnail_t &preview = raw->thumbnail;
    if (ctx->params.rawFullSize || !hasPreview())
        return false;
    const bool mustFill = hasBox(ctx) && (ctx->params.flags & ZOV_LOAD_THUMBNAIL_MUST_FILL_BOX) && preview.twidth;
    const bool askedFor = (ctx->params.flags & ZOV_LOAD_RAW_PREVIEW) && ctx->thumbnailMode;
    return (askedFor && !mustFill) || reachesBox(preview.twidth, preview.theight);
}

// Too small to look at when half of the sensor's pixels would show more.
bool RawFile::isStamp(int pictureWidth, int pictureHeight) const
{
    constexpr int leastSide = 640;
    return !hasBox(ctx) && std::max(pictureWidth, pictureHeight) < std::min(leastSide, std::max(width, height) / 2);
}

// The preview lies as the sensor did, and there is no tag that says so.
bool RawFile::isTurnedLater() const
{
    return !hasOrientationTag && (raw->sizes.flip == flipTurnLeft || raw->sizes.flip == flipTurnRight);
}

int RawFile::loadJpegPreview(bool orStamp)
{
    const libraw_thumbnail_t &preview = raw->thumbnail;
    const auto reader
        = [](ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *load) { return zovReadJpeg(stream, load, nullptr, 0); };
    const ZovStreamPtr probed(zovOpenMemoryStream(preview.thumb, preview.tlength));
    ZOV_FILEINFO picture;
    if (!probed || zovLoadWithReader(probed.get(), reader, nullptr, nullptr, &picture))
        return ZOV_CORRUPT;
    zovFreeFileInformation(&picture);
    if (!orStamp && isStamp(picture.width, picture.height))
        return ZOV_CORRUPT;
    const ZovStreamPtr jpeg(zovOpenMemoryStream(preview.thumb, preview.tlength));
    if (!jpeg)
        return ZOV_NO_MEMORY;
    const bool swapped = isTurnedLater();
    return readJpegPreview(
        jpeg.get(), ctx, description.c_str(), swapped ? height : width, swapped ? width : height, 16);
}

int RawFile::loadPreview(bool orStamp)
{
    const libraw_thumbnail_t &preview = raw->thumbnail;
    int status = ZOV_CORRUPT;
    if (ctx->infoOnly) {
        ZOV_IMAGE_HEADER header = headerOf(width, height, 3, isTurnedLater());
        status = zovLoadBegin(ctx, &header);
    } else if (int error = library.libraw_unpack_thumb(raw.get())) {
        status = statusOf(error);
    } else if (preview.tformat == LIBRAW_THUMBNAIL_JPEG) {
        status = loadJpegPreview(orStamp);
    } else if (preview.tformat == LIBRAW_THUMBNAIL_BITMAP && (orStamp || !isStamp(preview.twidth, preview.theight))) {
        const int channels = preview.tcolors == 1 ? 1 : 3;
        const size_t stride = size_t(preview.twidth) * channels;
        ZOV_IMAGE_HEADER header = headerOf(preview.twidth, preview.theight, channels, isTurnedLater());
        if (stride * preview.theight <= preview.tlength && !(status = zovLoadBegin(ctx, &header)))
            status = zovPutPicture(ctx, reinterpret_cast<const uint8_t *>(preview.thumb), stride);
    }
    if (status && status != ZOV_INFO_ONLY)
        return status;
    ctx->info.flags |= ZOV_INFO_FROM_THUMBNAIL;
    if (!hasOrientationTag && raw->sizes.flip == flipTurnLeft)
        ctx->info.flags |= ZOV_INFO_TURN_LEFT;
    if (!hasOrientationTag && raw->sizes.flip == flipTurnRight)
        ctx->info.flags |= ZOV_INFO_TURN_RIGHT;
    return status;
}

int RawFile::develop()
{
    if (ctx->infoOnly) {
        ctx->info.flags |= ZOV_INFO_ORIENTATION_APPLIED;
        ZOV_IMAGE_HEADER header = headerOf(width, height, 3, true);
        return zovLoadBegin(ctx, &header);
    }
    if (sensorData == SensorData::Missing || !chooseBalance())
        return ZOV_CORRUPT;
    // Reduced without a box means half the size.
    raw->params.half_size = !ctx->params.rawFullSize && (ctx->params.flags & ZOV_LOAD_REDUCED)
        && (!hasBox(ctx) || (ctx->params.flags & ZOV_LOAD_RAW_PREVIEW) || reachesBox(width / 2, height / 2));
    if (const OpenMp *openMp = zovCodec<OpenMp>())
        openMp->omp_set_num_threads(zovCodecThreads(width, height));
    int error = library.libraw_unpack(raw.get());
    if (error || (error = library.libraw_dcraw_process(raw.get())))
        return statusOf(error);
    const auto image = zovOwned(library.libraw_dcraw_make_mem_image(raw.get(), &error), library.libraw_dcraw_clear_mem);
    if (!image)
        return statusOf(error);
    if (image->colors != 1 && image->colors != 3)
        return statusOf(LIBRAW_FILE_UNSUPPORTED);

    ZOV_IMAGE_HEADER header = headerOf(image->width, image->height, image->colors, true);
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    ctx->info.flags |= ZOV_INFO_ORIENTATION_APPLIED;
    const int status = zovPutPicture(ctx, image->data, size_t(image->width) * image->colors);
    return !status && (damaged || sensorData > SensorData::Whole) ? ZOV_CORRUPT : status;
}

int RawFile::load(ZOV_STREAM *stream)
{
    ctx->info.holds |= ZOV_HOLDS_RAW;
    if (TiffStructure tiff; tiff.open(stream->file, stream->size))
        sensorData = tiffSensorData(tiff);
    // There is no picture of four primaries to deliver.
    if (raw->idata.colors > 3)
        raw->params.output_color = 1;
    hasOrientationTag = zovAddCameraRawExif(stream, *raw, ctx);
    zovAddCameraRawTexts(stream, ctx);
    if (raw->idata.xmpdata && raw->idata.xmplen && !zovHasMetadataBlock(ctx->metadata, ZOV_BLOCK_XMP))
        zovAddMetadataBlock(ctx, ZOV_BLOCK_XMP, raw->idata.xmpdata, strnlen(raw->idata.xmpdata, raw->idata.xmplen));

    const auto failed = [](int status) { return status && status != ZOV_INFO_ONLY && status != ZOV_ABORTED; };
    if (previewMayServe()) {
        const int status = loadPreview(false);
        if (!failed(status) || !startAgain())
            return status;
    }
    const bool knowsPreview = hasPreview();
    const int status = develop();
    if (!failed(status))
        return status;
    const bool isAllThere = sensorData == SensorData::Whole && (status == ZOV_CORRUPT || status == ZOV_READ_ERROR);
    // Who looks at a damaged photo in full size sees what is left of it.
    const bool showsRest = ctx->params.rawFullSize && ctx->bitmap.width > 0 && !isAllThere;
    const bool wantsPreview = mayBePreview(ctx) && !showsRest;
    if (wantsPreview && !knowsPreview) {
        const int shown = readUnknownCamera(stream, ctx);
        if (shown != ZOV_NOT_THIS_FORMAT)
            return shown;
    } else if (wantsPreview && startAgain()) {
        // For a camera that is newer than LibRaw, a small preview is better than nothing to look at.
        ctx->info.flags &= ~ZOV_INFO_ORIENTATION_APPLIED;
        ctx->info.flags |= ZOV_INFO_PREVIEW_ONLY;
        return loadPreview(true);
    }
    if (isAllThere || status == ZOV_TYPE_NOT_SUPPORTED)
        zovLoadRefuse(ctx, unknownCamera);
    return status;
}

} // namespace

// Kodak's and Panasonic's cameras give their photos the name that others give pixels without a header, and the reader
// of those takes any file.
static bool isNamedRaw(const ZOV_STREAM *stream)
{
    constexpr std::string_view ending = ".raw";
    const std::string_view name = stream->path;
    return name.size() > ending.size()
        && !strncasecmp(name.data() + name.size() - ending.size(), ending.data(), ending.size());
}

// LibRaw knows some cameras by the length of their files alone.
static bool isOfGivenSize(const ZOV_STREAM *stream, const ZOV_LOAD_PARAMS &params)
{
    return stream->size * 8
        == params.rawOffset * int64_t(8) + int64_t(params.rawWidth) * params.rawHeight * params.rawBitsPerPixel;
}

static bool isRawTiff(ZOV_STREAM *stream)
{
    TiffStructure tiff;
    return tiff.open(stream->file, stream->size) && tiff.isStandard() && tiffIsCameraRaw(tiff);
}

static bool claimsPhoto(ZOV_STREAM *stream)
{
    return isNamedRaw(stream) || isRawTiff(stream);
}

static int zovReadCameraRaw(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const RawLibrary *library = zovCodec<RawLibrary>();
    if (!library) {
        zovLoadRefuse(ctx, zovMissingCodecText(libraryName).c_str());
        // The next reader would take the thumbnail of such a file for the photo.
        return isRawTiff(stream) ? ZOV_CODEC_FAILED : ZOV_BAD_DATA;
    }
    ZovNamedInput input;
    if ((isNamedRaw(stream) && isOfGivenSize(stream, ctx->params)) || input.open(stream))
        return ZOV_NOT_THIS_FORMAT;
    TiffStructure tiff;
    const bool isTiff = tiff.open(stream->file, stream->size);
    RawFile file(*library, ctx);
    if (tiffIsEndlessForLibRaw(tiff) || (isTiff && tiffHasTilesUnknownToLibRaw(tiff)) || file.open(input.path()))
        return readUnknownCamera(stream, ctx);
    if (isNamedRaw(stream) && !isTiff)
        ctx->info.flags |= ZOV_INFO_GUESSED;
    return file.load(stream);
}

int zovReadKodakDc120Header(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    constexpr size_t nameOffset = 470, compressionOffset = 707, pictureOffset = 15682;
    constexpr char cameraName[] = "Kodak DC120 ZOOM Digital Camera";
    constexpr char jfifStart[] = "\xFF\xD8\xFF\xE0\0\x10JFIF\0\1\2\1\0\x64\0\x4B\0";
    const std::string head = zovPeek(stream, pictureOffset);
    if (head.size() < pictureOffset || std::memcmp(&head[nameOffset], cameraName, sizeof cameraName)
        || head[compressionOffset] != 7)
        return ZOV_NOT_THIS_FORMAT;

    ZovBuffer swapped;
    zovSkip(stream, pictureOffset);
    if (int status = zovReadRest(stream, &swapped))
        return status;
    std::string jpeg(jfifStart, sizeof jfifStart);
    for (size_t at = 0; at + 1 < swapped.size(); at += 2)
        jpeg += { char(swapped.data()[at + 1]), char(swapped.data()[at]) };
    const ZovStreamPtr picture(zovOpenMemoryStream(jpeg.data(), jpeg.size()));
    return picture ? zovReadJpeg(picture.get(), ctx, "Kodak DC120 Digital Camera", 0) : ZOV_NO_MEMORY;
}

static int zovReadKodakDc120(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int64_t start = zovTell(stream);
    const int status = zovReadCameraRaw(stream, ctx);
    if (status != ZOV_NOT_THIS_FORMAT && status != ZOV_BAD_DATA)
        return status;
    zovSeek(stream, start);
    return zovReadKodakDc120Header(stream, ctx);
}

static const ZOV_FORMAT rows[] = {
    { "craw", "Camera RAW", "crw,nef,mos,raf,mrw,orf,ori,pef,srf,x3f,cr2,cr3,dcr,dng,arw,srw,3fr,rw2,rwl,rwz,fff,nrw",
        ZOV_FORMAT_TELLS_ALL, zovReadCameraRaw, nullptr, nullptr, nullptr, nullptr, nullptr, claimsPhoto },
    { "kdc", "Kodak DC120 Digital Camera", "kdc", ZOV_FORMAT_TELLS_ALL, zovReadKodakDc120 },
};
static const ZovFormatFamily family(rows);
