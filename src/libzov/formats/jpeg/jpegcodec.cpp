/*
 * Connects libjpeg with the library's streams and status codes. A fatal error jumps back into the
 * codec's run(), while a warning leaves a flag in ZovJpegErrors for the caller to look at
 * afterwards. Compressed data is pulled from a stream or a memory block, and an encoder's output
 * goes to a vector that grows on demand. The two functions at the end join these pieces for whole
 * pictures in memory.
 */
#include "libzov/formats/jpeg/jpegcodec.h"

#include "libzov/core/zovcodec.h"

#include <algorithm>
#include <jerror.h>

// libjpeg doesn't expect this handler to return. The jump lands in the setjmp of run(), which then
// gives false, so calls that can fail belong inside an active run().
void zovJpegErrorExit(jpeg_common_struct *codec)
{
    longjmp(static_cast<ZovJpegErrors *>(codec->err)->jump, 1);
}

static void noteMessage(j_common_ptr codec, int level)
{
    auto *errors = static_cast<ZovJpegErrors *>(codec->err);
    // Warnings have a negative level, mere traces don't. The flags are set here but not cleared,
    // so they cover all runs of one codec.
    if (level >= 0)
        return;
    errors->inputEnded |= errors->msg_code == JWRN_JPEG_EOF;
    errors->dataMissing |= errors->msg_code == JWRN_HIT_MARKER;
}

ZovJpegErrors::ZovJpegErrors()
{
    // Fills in every handler, so our own two must be set after it.
    jpeg_std_error(this);
    error_exit = zovJpegErrorExit;
    emit_message = noteMessage;
}

namespace {

// Headers are read in small steps, since a probe wants nothing else. libjpeg's fast entropy
// decoder only runs while some kilobytes lie ahead, so the steps grow behind them.
const size_t headerStep = 4096;
const size_t dataStep = 128 * 1024;

struct StreamSource : jpeg_source_mgr {
    ZOV_STREAM *stream;
    JOCTET buffer[dataStep];
};

} // namespace

static boolean fillFromStream(j_decompress_ptr info)
{
    auto *source = static_cast<StreamSource *>(info->src);
    // The scan number is 0 until the first scan header has been read.
    const size_t step = info->input_scan_number ? dataStep : headerStep;
    source->next_input_byte = source->buffer;
    source->bytes_in_buffer = zovRead(source->buffer, 1, step, source->stream);
    if (source->bytes_in_buffer == 0) {
        // The warning sets `inputEnded`. The end marker made up below then lets libjpeg finish
        // with what it has, instead of asking for more for ever.
        WARNMS(info, JWRN_JPEG_EOF);
        source->buffer[0] = 0xFF;
        source->buffer[1] = JPEG_EOI;
        source->bytes_in_buffer = 2;
    }
    return TRUE;
}

static void skipInStream(j_decompress_ptr info, long count)
{
    auto *source = static_cast<StreamSource *>(info->src);
    if (count <= 0)
        return;
    // What is buffered goes first, the rest is skipped in the stream: of 5000 bytes with 1000
    // buffered, 4000. The empty buffer makes libjpeg call fillFromStream next.
    const size_t buffered = std::min<size_t>(count, source->bytes_in_buffer);
    source->next_input_byte += buffered;
    source->bytes_in_buffer -= buffered;
    if (size_t(count) > buffered)
        zovSkip(source->stream, std::min<int64_t>(count - buffered, zovBytesLeft(source->stream)));
}

void zovJpegStreamSource(jpeg_decompress_struct *info, ZOV_STREAM *stream)
{
    // The pool's memory lives until the codec is destroyed, and no constructor runs on it, so each
    // field is set by hand. The allocation may fail with a jump, so call this inside run().
    auto *source = static_cast<StreamSource *>(
        info->mem->alloc_large(reinterpret_cast<j_common_ptr>(info), JPOOL_PERMANENT, sizeof(StreamSource)));
    source->next_input_byte = nullptr;
    source->bytes_in_buffer = 0;
    source->init_source = source->term_source = [](j_decompress_ptr) {};
    source->fill_input_buffer = fillFromStream;
    source->skip_input_data = skipInStream;
    source->resync_to_restart = jpeg_resync_to_restart;
    source->stream = stream;
    info->src = source;
}

// Makes room behind the first `used` bytes: 0 gives 16384, and 16384 gives 32768.
static void growTarget(j_compress_ptr info, size_t used)
{
    auto *target = static_cast<ZovJpegMemoryTarget *>(info->dest);
    // No C++ exception may pass through libjpeg's C code, and the jump must not leave a handler,
    // so the failure is carried out of the catch first.
    bool grown = true;
    try {
        target->bytes.resize(std::max<size_t>(used * 2, 16384));
    } catch (const std::bad_alloc &) {
        grown = false;
    }
    if (!grown)
        ERREXIT(info, JERR_OUT_OF_MEMORY);
    // Resizing may have moved the bytes, so both fields are computed anew.
    target->next_output_byte = target->bytes.data() + used;
    target->free_in_buffer = target->bytes.size() - used;
}

ZovJpegMemoryTarget::ZovJpegMemoryTarget()
    : jpeg_destination_mgr()
{
    init_destination = [](j_compress_ptr info) { growTarget(info, 0); };
    empty_output_buffer = [](j_compress_ptr info) -> boolean {
        // libjpeg calls this when the whole buffer is full and leaves `free_in_buffer` out of
        // date, hence the vector's size.
        growTarget(info, static_cast<ZovJpegMemoryTarget *>(info->dest)->bytes.size());
        return TRUE;
    };
    term_destination = [](j_compress_ptr info) {
        auto *target = static_cast<ZovJpegMemoryTarget *>(info->dest);
        // Cuts the unused tail, so that the size is that of the picture.
        target->bytes.resize(target->bytes.size() - target->free_in_buffer);
    };
}

ZovJpegWatch::ZovJpegWatch(ZOV_LOAD_CONTEXT *context)
    : jpeg_progress_mgr()
    , ctx(context)
{
    progress_monitor = [](j_common_ptr codec) {
        const int mostScans = 256;
        const auto *info = reinterpret_cast<j_decompress_ptr>(codec);
        auto *watch = static_cast<ZovJpegWatch *>(codec->progress);
        // Asks before the first row is out, as while the scans of a progressive file are read.
        // `aborted` tells a stopped load from too many scans, since both end in the same error.
        watch->aborted = watch->ctx && info->output_scanline == 0 && zovLoadProgress(watch->ctx, 0);
        if (watch->aborted || info->input_scan_number > mostScans)
            ERREXIT(codec, JERR_BAD_PROG_SCRIPT);
    };
}

bool zovJpegIsImplausible(const jpeg_decompress_struct &info, uint64_t bytes)
{
    // With Huffman codes a block takes a bit at the least. Pictures of ordinary size pass, to show what is left of
    // them.
    const uint64_t pixels = uint64_t(info.image_width) * info.image_height;
    // 10000 x 10000 pixels are 1,562,500 blocks, so 195,312 bytes are too few and 195,313 pass.
    // Arithmetic coding can spend less than a bit on a block.
    return !info.arith_code && pixels > 64'000'000 && pixels / DCTSIZE2 > bytes * 8;
}

void zovJpegReadRows(jpeg_decompress_struct *info, uint8_t *rows, ptrdiff_t stride, int count)
{
    while (count > 0) {
        JSAMPROW pointers[16];
        const int wanted = std::min(count, 16);
        for (int i = 0; i < wanted; i++)
            pointers[i] = rows + i * stride;
        // libjpeg may deliver fewer rows than wanted. None at all would make this loop endless, so
        // that counts as an error.
        const int got = int(jpeg_read_scanlines(info, pointers, wanted));
        if (got == 0)
            ERREXIT(info, JERR_INPUT_EOF);
        rows += got * stride;
        count -= got;
    }
}

// `length` holds the room in `buffer` on entry and the bytes used on success. Success is 1 here,
// but 0 in zovJpegDecodeFromMemory.
int zovJpegEncodeToMemory(const void *pixels, int width, int height, int bytesPerLine, int bytesPerPixel, void *buffer,
    int *length, int quality)
{
    if (bytesPerPixel != 1 && bytesPerPixel != 3 && bytesPerPixel != 4)
        return ZOV_CODEC_FAILED;
    // Declared outside run(), since a jump would skip its destructor.
    ZovJpegMemoryTarget target;
    ZovJpegEncoder encoder;
    jpeg_compress_struct &info = encoder.info;
    const bool ok = encoder.run([&] {
        info.dest = &target;
        info.image_width = width;
        info.image_height = height;
        info.input_components = bytesPerPixel;
        info.in_color_space = bytesPerPixel == 1 ? JCS_GRAYSCALE : bytesPerPixel == 4 ? JCS_EXT_RGBX : JCS_RGB;
        jpeg_set_defaults(&info);
        jpeg_set_quality(&info, quality, TRUE);
        jpeg_start_compress(&info, TRUE);
        for (int y = 0; y < height; y++) {
            JSAMPROW row = static_cast<JSAMPROW>(const_cast<void *>(pixels)) + ptrdiff_t(y) * bytesPerLine;
            jpeg_write_scanlines(&info, &row, 1);
        }
        jpeg_finish_compress(&info);
    });
    if (!ok || int64_t(target.bytes.size()) > *length)
        return ZOV_CODEC_FAILED;
    memcpy(buffer, target.bytes.data(), target.bytes.size());
    *length = int(target.bytes.size());
    return 1;
}

int zovJpegDecodeFromMemory(
    const void *data, int size, void *pixels, int width, int height, int bytesPerLine, int bytesPerPixel)
{
    ZovJpegDecoder decoder;
    jpeg_decompress_struct &info = decoder.info;
    // A header that can't be read means another format; whatever fails later counts as corrupt.
    const bool isJpeg = size > 0 && decoder.run([&] {
        jpeg_mem_src(&info, static_cast<const uint8_t *>(data), size);
        jpeg_read_header(&info, TRUE);
    });
    if (!isJpeg)
        return ZOV_NOT_THIS_FORMAT;
    // Reading the header sets a default here, so the choice must come after it and before
    // decompression starts.
    info.out_color_space = bytesPerPixel == 1 ? JCS_GRAYSCALE : bytesPerPixel == 4 ? JCS_EXT_RGBA : JCS_RGB;
    // Rows go straight into the caller's memory, so the size must match exactly.
    const bool fits = int(info.image_width) == width && int(info.image_height) == height
        && (bytesPerPixel == 1 || bytesPerPixel == 3 || bytesPerPixel == 4) && bytesPerLine >= width * bytesPerPixel;
    const bool ok = fits && decoder.run([&] {
        jpeg_start_decompress(&info);
        zovJpegReadRows(&info, static_cast<uint8_t *>(pixels), bytesPerLine, height);
    });
    return ok && !decoder.errors.dataMissing ? 0 : ZOV_CORRUPT;
}
