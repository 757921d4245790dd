// Finds the reader of a file and runs it.
#include "libzov/core/codeclibrary.h"
#include "libzov/core/guarded.h"
#include "libzov/core/loadsave/loadstate.h"
#include "libzov/core/storedtexts.h"
#include "libzov/core/table/formattable.h"
#include "libzov/core/zov.h"

#include <cstring>
#include <sys/stat.h>
#include <utility>

// Per thread, so that loads running side by side keep their own texts. loadFile empties it first;
// zovLoadWithReader leaves it alone.
static thread_local char lastMessage[sizeof ZOV_LOAD_CONTEXT::message];

namespace {

// One reader's try at a file. Whatever is not handed over goes with it.
class Attempt {
public:
    // Both callers pass infoOnly exactly when they have no bitmap, which is why handOver may write
    // to *bitmap in the other case.
    Attempt(const ZOV_LOAD_PARAMS &params, bool infoOnly);
    ~Attempt();

    int run(ZOV_STREAM *stream, const ZovReader &reader);
    int handOver(ZOV_BITMAP *bitmap, ZOV_FILEINFO *info);

    ZOV_LOAD_CONTEXT ctx = {};

private:
    // ctx.state points here, so an Attempt must stay where it was built.
    ZovLoadState state;
};

Attempt::Attempt(const ZOV_LOAD_PARAMS &params, bool infoOnly)
    : state(params)
{
    ctx.params = params;
    ctx.state = &state;
    ctx.infoOnly = infoOnly;
    ctx.account = ZovAccount(params.flags & ZOV_LOAD_ACCOUNT);
    ctx.imageIndex = std::max(params.imageIndex, 0);
    ctx.imageCount = 1;
    ctx.thumbnailMode = params.useEmbeddedThumb;
    ctx.info.formatIndex = -1;
    // Only this flag makes the requested size count; it also spares the reader the other pictures
    // of the file.
    if (params.flags & ZOV_LOAD_REDUCED) {
        ctx.params.flags |= ZOV_LOAD_REQUESTED_IMAGE_ONLY;
        ctx.requestedWidth = std::max(params.requestedWidth, 0);
        ctx.requestedHeight = std::max(params.requestedHeight, 0);
    }
}

// handOver takes out what it gives away and leaves nulls or empty structures behind, so nothing is
// freed twice.
Attempt::~Attempt()
{
    zovFreeBitmap(&ctx.bitmap);
    zovFreeFileInformation(&ctx.info);
    zovFreeMetadataBlocks(&ctx.metadata);
    std::free(ctx.comment);
}

int Attempt::run(ZOV_STREAM *stream, const ZovReader &reader)
{
    // The reader may throw; the guard turns that into a status, and the lines below still fill in
    // the file's size and picture count.
    const int status = zovGuarded([&] { return reader(stream, &ctx); });
    ctx.info.fileSize = stream->size;
    ctx.info.imageCount = std::max(ctx.imageCount, 1);
    // A stop goes before whatever the reader answered, even before success.
    if (int stopped = state.progress.status())
        return stopped;
    // A reader's word isn't enough: a probe must have found a width, and a load must have begun a
    // bitmap. Otherwise a success becomes ZOV_CORRUPT.
    if (status == ZOV_OK || status == ZOV_INFO_ONLY)
        return (ctx.infoOnly ? ctx.info.width > 0 : state.begun) ? ZOV_OK : ZOV_CORRUPT;
    // Only these two may still yield a picture, and only if a bitmap was begun, the load accepts
    // damage and the claimed pixels are plausible for the size of the file. The product is formed
    // in 64 bits, as large sides would overflow an int.
    const bool damaged = status == ZOV_READ_ERROR || status == ZOV_CORRUPT;
    // Delivering a picture touches all its pixels, also those that a damaged file only claims to have.
    if (!damaged || !state.begun || !(ctx.params.flags & ZOV_LOAD_ACCEPT_DAMAGED)
        || !zovMayUnfoldTo(int64_t(ctx.bitmap.bytesPerLine) * ctx.bitmap.height, stream->size))
        return status;
    ctx.info.flags |= ZOV_INFO_DAMAGED;
    return ZOV_OK;
}

int Attempt::handOver(ZOV_BITMAP *bitmap, ZOV_FILEINFO *info)
{
    // Must come before the blocks are moved out of ctx.metadata below.
    if (zovHasPaths(ctx.metadata))
        ctx.info.holds |= ZOV_HOLDS_PATHS;
    if (ctx.infoOnly) {
        ctx.info.comment = std::exchange(ctx.comment, nullptr);
        ctx.info.metadata = std::exchange(ctx.metadata, nullptr);
    } else {
        // The bitmap gets the originals, so the information needs copies of its own.
        if (info && (ctx.params.flags & ZOV_LOAD_METADATA_TO_INFO)) {
            ctx.info.comment = zovStrDup(ctx.comment);
            ctx.info.metadata = zovCopyMetadataBlocks(ctx.metadata);
        }
        ctx.bitmap.comment = std::exchange(ctx.comment, nullptr);
        ctx.bitmap.metadata = std::exchange(ctx.metadata, nullptr);
        // Assigning an empty vector gives the memory back before the finishing, which may need
        // room for a second bitmap.
        state.lineBuffer = std::vector<uint8_t>();
        // When this fails, neither result is written and the destructor frees the pixels. The
        // guard is needed here because zovLoadWithReader calls from outside one.
        if (int status = zovGuarded([&] { return zovFinishPixels(&ctx); }))
            return status;
        *bitmap = std::exchange(ctx.bitmap, {});
    }
    // Comes last because the finishing still compares the bitmap with the width and height in
    // ctx.info. Without an info, the destructor frees what was collected.
    if (info)
        *info = std::exchange(ctx.info, {});
    return ZOV_OK;
}

} // namespace

void zovSetDefaultLoadParams(ZOV_LOAD_PARAMS *params)
{
    *params = {};
    // Rows count from 0, so only a negative index can mean that no format is asked for.
    params->formatIndex = -1;
    params->flags = ZOV_LOAD_ACCOUNT;
    params->linePadding = 4;
    params->backgroundLevel = 255;
    params->rawWidth = 768;
    params->rawHeight = 576;
    params->rawBitsPerPixel = 24;
    params->grobBpp = 1;
    params->rawCameraBalance = 1;
    params->rawAutoBrightness = 1;
    params->rawBrightness = 0.6f;
    params->exrGamma = 1;
    params->hdrGamma = 2.2f;
    params->dpxInRgb = 1;
    params->pdfDpi = 72;
}

static ZOV_LOAD_PARAMS paramsOrDefaults(const ZOV_LOAD_PARAMS *given)
{
    if (given)
        return *given;
    ZOV_LOAD_PARAMS params;
    zovSetDefaultLoadParams(&params);
    return params;
}

static void clearResults(ZOV_BITMAP *bitmap, ZOV_FILEINFO *info)
{
    if (bitmap)
        *bitmap = {};
    if (info) {
        *info = {};
        info->formatIndex = -1;
    }
}

namespace {

// The formats whose readers may try a file, the likeliest first. Each is looked for when its turn comes, since the
// first one mostly knows the file.
class Candidates {
public:
    Candidates(ZOV_STREAM *stream, const ZOV_LOAD_PARAMS &params);
    int next(); // -1 at the end

private:
    std::string_view extension;
    bool byExtensionOnly;
    std::vector<int> found;
    size_t tried = 0;
    int position = 0; // in the format table, which is gone through twice
    bool probes = false;
};

Candidates::Candidates(ZOV_STREAM *stream, const ZOV_LOAD_PARAMS &params)
    : extension(zovExtensionOf(stream->path))
    , byExtensionOnly(params.flags & ZOV_LOAD_BY_EXTENSION_ONLY)
{
    // The format asked for is first in line, but rows that claim the file are put in front of it.
    // With 7 asked for, and 3 and then 12 claiming, the order is 12, 3, 7.
    if (zovFormatIsReadable(params.formatIndex))
        found.push_back(params.formatIndex);
    for (int index = 0; const ZOV_FORMAT *format = zovFormatAt(index); ++index) {
        if (format->claims && format->load && index != params.formatIndex && !byExtensionOnly && format->claims(stream))
            found.insert(found.begin(), index);
    }
}

// `found` is both the queue and the list of what was already in it. The table is searched only
// when the queue has run out, and goes on where the last call stopped: first for rows with the
// file's extension, then for those with ZOV_FORMAT_PROBED.
int Candidates::next()
{
    while (tried == found.size()) {
        const int index = position++;
        const ZOV_FORMAT *format = zovFormatAt(index);
        // The end of the table ends the search in the second pass, or already in the first when
        // only the extension counts.
        if (!format && (probes || byExtensionOnly))
            return -1;
        if (!format) {
            probes = true;
            position = 0;
        } else if (format->load && !std::count(found.begin(), found.end(), index)
            && (probes ? format->flags & ZOV_FORMAT_PROBED : zovFormatHasExtension(*format, extension))) {
            found.push_back(index);
        }
    }
    return found[tried++];
}

} // namespace

// Decides on ZOV_HOLDS_NO_MORE. A row with ZOV_FORMAT_TELLS_ALL needs no closed account, one with
// ZOV_FORMAT_ACCOUNTS does. An account that keeps the original, or any of the doubts, overrules
// both.
static bool isVouchedFor(const ZOV_LOAD_CONTEXT &ctx, const ZOV_FORMAT &format)
{
    const uint32_t doubts = ZOV_INFO_PREVIEW_ONLY | ZOV_INFO_FROM_THUMBNAIL | ZOV_INFO_GUESSED;
    // What can't be read of a file is a loss of its own.
    const bool isClosed = ctx.account.isClosed() || (ctx.info.flags & ZOV_INFO_DAMAGED);
    const bool allIsTold = (format.flags & ZOV_FORMAT_TELLS_ALL) || ((format.flags & ZOV_FORMAT_ACCOUNTS) && isClosed);
    return allIsTold && !ctx.account.keepsOriginal() && !(ctx.info.flags & doubts);
}

// Without a bitmap it is a probe.
static int dispatch(ZOV_STREAM *stream, ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS &params, ZOV_FILEINFO *info)
{
    // ZOV_BAD_DATA is remembered while other readers get their chance, and is the answer if none
    // of them takes the file. Any other failure but ZOV_NOT_THIS_FORMAT ends the search at once.
    int refusal = ZOV_NOT_THIS_FORMAT;
    Candidates candidates(stream, params);
    for (int index; (index = candidates.next()) >= 0;) {
        const ZOV_FORMAT &format = *zovFormatAt(index);
        // Claims and earlier readers may have moved the position. This also clears the error mark,
        // so that ferror below tells of this try alone.
        std::rewind(stream->file);
        Attempt attempt(params, !bitmap);
        ZOV_LOAD_CONTEXT &ctx = attempt.ctx;
        // Set for this try only, and only for formats that account for what they leave out.
        if ((params.flags & ZOV_LOAD_SHOW_DAMAGED) && (format.flags & (ZOV_FORMAT_TELLS_ALL | ZOV_FORMAT_ACCOUNTS)))
            ctx.params.flags |= ZOV_LOAD_ACCEPT_DAMAGED;
        const int status = attempt.run(stream, format.load);
        // After a read error not even ZOV_NOT_THIS_FORMAT can be believed, so no other reader is
        // tried. A picture that came out nevertheless is delivered, marked as unread in part.
        if (std::ferror(stream->file)) {
            if (status)
                return status == ZOV_ABORTED ? status : ZOV_READ_ERROR;
            ctx.info.flags |= ZOV_INFO_UNREAD | ZOV_INFO_DAMAGED;
        }
        // A second ZOV_BAD_DATA is passed over here, which keeps the message of the first,
        // likelier reader.
        if (status == ZOV_NOT_THIS_FORMAT || (status == ZOV_BAD_DATA && refusal == ZOV_BAD_DATA))
            continue;
        std::snprintf(lastMessage, sizeof lastMessage, "%s", status ? ctx.message : "");
        if (status == ZOV_BAD_DATA) {
            refusal = status;
            continue;
        }
        if (status)
            return status;
        ctx.info.formatIndex = int16_t(index);
        ctx.info.holds |= ctx.account.holds() | (format.flags & ZOV_FORMAT_DOCUMENT ? ZOV_HOLDS_DOCUMENT : 0);
        if (isVouchedFor(ctx, format))
            ctx.info.holds |= ZOV_HOLDS_NO_MORE;
        // A name that the reader has set itself stays.
        if (!*ctx.info.formatName)
            std::snprintf(ctx.info.formatName, sizeof ctx.info.formatName, "%s", format.description);
        return attempt.handOver(bitmap, info);
    }
    // Looked for only if no reader recognised the file; bad data already has a message.
    const char *library = refusal == ZOV_NOT_THIS_FORMAT ? zovMissingLibraryFor(stream->path) : nullptr;
    if (library)
        std::snprintf(lastMessage, sizeof lastMessage, "%s", zovMissingCodecText(library).c_str());
    return refusal;
}

// An empty file counts as one that no reader knows, so loadFile doesn't mark it as unread.
static int whyNotOpened(const char *path)
{
    struct stat status;
    const bool isEmpty = path && stat(path, &status) == 0 && S_ISREG(status.st_mode) && status.st_size == 0;
    return isEmpty ? ZOV_NOT_THIS_FORMAT : ZOV_CANNOT_OPEN;
}

// Some codecs open the file by themselves, and call a disk that breaks off a damaged file.
static bool hasDiskFailed(ZOV_STREAM *stream)
{
    // Reading the last byte lets a failing disk show itself in ferror. A mere end of file sets no
    // error there.
    char last;
    if (!std::ferror(stream->file) && zovSeek(stream, stream->size - 1))
        zovRead(&last, 1, 1, stream);
    return std::ferror(stream->file);
}

static int loadFile(const char *path, ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS &params, ZOV_FILEINFO *info)
{
    // A failed load writes nothing else to the bitmap, and at most the flags to the information.
    clearResults(bitmap, info);
    *lastMessage = 0;
    const ZovStreamPtr stream = zovOpenFileForReading(path);
    const int status
        = stream ? zovGuarded([&] { return dispatch(stream.get(), bitmap, params, info); }) : whyNotOpened(path);
    // Tells a file that couldn't be read through from one that was read and refused.
    if (info && status
        && (status == ZOV_CANNOT_OPEN || status == ZOV_ABORTED || status == ZOV_NO_MEMORY
            || (stream && hasDiskFailed(stream.get()))))
        info->flags = ZOV_INFO_UNREAD;
    return status;
}

int zovLoadBitmap(const char *path, ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS *params, ZOV_FILEINFO *info)
{
    return loadFile(path, bitmap, paramsOrDefaults(params), info);
}

int zovGetFileInformation(const char *path, int formatIndex, unsigned flags, ZOV_FILEINFO *info)
{
    ZOV_LOAD_PARAMS params = paramsOrDefaults(nullptr);
    params.formatIndex = int16_t(formatIndex);
    // Replaces the default flags, so an account is kept only if the caller passes
    // ZOV_LOAD_ACCOUNT.
    params.flags = flags;
    params.bestIcon = (flags & ZOV_LOAD_REPORT_SELECTED_IMAGE) != 0;
    if (flags & ZOV_LOAD_PROBE_RAW_PREVIEW) {
        params.flags |= ZOV_LOAD_SKIP_OPTIONAL | ZOV_LOAD_RAW_PREVIEW | ZOV_LOAD_REDUCED;
        params.useEmbeddedThumb = 1;
    }
    return loadFile(path, nullptr, params, info);
}

// The text lies in the calling thread's buffer and changes with the next load there; copy it to
// keep it.
const char *zovGetLastLoadMessage()
{
    return lastMessage;
}

// Runs one given reader without searching the table, so neither the format index nor what the
// format vouches for is filled in here.
int zovLoadWithReader(
    ZOV_STREAM *stream, const ZovReader &reader, ZOV_BITMAP *bitmap, const ZOV_LOAD_PARAMS *params, ZOV_FILEINFO *info)
{
    clearResults(bitmap, info);
    Attempt attempt(paramsOrDefaults(params), !bitmap);
    if (int status = attempt.run(stream, reader))
        return status;
    return attempt.handOver(bitmap, info);
}
