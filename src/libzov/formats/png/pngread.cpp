// PNG pictures and APNG animations.
#include "libzov/formats/common/animation.h"
#include "libzov/formats/png/pngfile.h"

static int drawFrame(ZOV_STREAM *stream, const PngFile &file, const PngImage &frame, ZovAnimationCanvas *canvas)
{
    using Dispose = ZovAnimationCanvas::Dispose;
    using Blend = ZovAnimationCanvas::Blend;
    if (!frame.width || !frame.height || frame.x + frame.width > file.still.width
        || frame.y + frame.height > file.still.height)
        return ZOV_CORRUPT;
    const auto reader = [&](ZOV_STREAM *, ZOV_LOAD_CONTEXT *ctx) {
        ZOV_IMAGE_HEADER header;
        zovInitImageHeader(&header);
        return zovDecodePngImage(stream, file, frame, ctx, &header);
    };
    ZovScopedBitmap pixels;
    if (int status = zovLoadWithReader(stream, reader, &pixels, nullptr))
        return status;
    if (int status = zovChangeColorDepth(&pixels, nullptr, ZOV_TO_RGBA))
        return status;
    const Dispose dispose = frame.dispose == 1 ? Dispose::Clear : frame.dispose == 2 ? Dispose::Restore : Dispose::Keep;
    return canvas->draw(pixels, frame.x, frame.y, frame.blend ? Blend::Over : Blend::Replace, dispose);
}

static int readComposedFrame(ZOV_STREAM *stream, const PngFile &file, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header)
{
    header->width = file.still.width;
    header->height = file.still.height;
    header->bitCount = 32;
    header->compression = ZOV_COMPRESSION_ZIP;
    header->xDpi = file.xDpi;
    header->yDpi = file.yDpi;
    if (int status = zovLoadBegin(ctx, header))
        return status;
    ZovAnimationCanvas canvas;
    if (int status = canvas.create(header->width, header->height, stream->size))
        return status;
    int status = ZOV_OK;
    for (int index = 0; !status && index <= ctx->imageIndex; ++index) {
        status = zovLoadProgress(ctx, 0);
        if (!status)
            status = drawFrame(stream, file, file.frames[index], &canvas);
    }
    const ZOV_BITMAP &picture = canvas.picture();
    zovLoadPutBlock(ctx, picture.data, picture.bytesPerLine, 0, 0, picture.height, 0, picture.width);
    zovLoadEnd(ctx);
    return status;
}

int zovReadPng(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const char *description, int)
{
    PngFile file;
    if (int status = zovParsePng(stream, &file, ctx))
        return status;
    ZOV_IMAGE_HEADER header;
    zovInitImageHeader(&header);
    zovSetDescription(&header, description ? description : "Portable Network Graphics");
    // Inside another format, the image index and the count are that format's.
    const bool animated = !description && file.frames.size() > 1;
    if (animated)
        zovSetFrames(ctx, int(file.frames.size()));
    const int status = animated && ctx->imageIndex > 0 ? readComposedFrame(stream, file, ctx, &header)
                                                       : zovDecodePngImage(stream, file, file.still, ctx, &header);
    zovSeek(stream, file.end);
    return status;
}

static int sendFrames(ZOV_STREAM *stream, ZovFrameSender *sender)
{
    PngFile file;
    if (int status = zovParsePng(stream, &file, nullptr))
        return status;
    if (file.frames.empty())
        file.frames.push_back(file.still);
    ZovAnimationCanvas canvas;
    if (int status = canvas.create(file.still.width, file.still.height, stream->size))
        return status;
    for (const PngImage &frame : file.frames) {
        if (int status = drawFrame(stream, file, frame, &canvas))
            return status;
        if (int status = sender->add(canvas.picture(), frame.delay))
            return status;
    }
    return ZOV_OK;
}

int zovLoadAnimationPng(const char *path, const ZovFrameSink &sink)
{
    return zovLoadFrames(path, sink, sendFrames);
}

static int loadPng(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    const int status = zovReadPng(stream, ctx, nullptr);
    ctx->account.close(stream, zovTell(stream));
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "png", "Portable Network Graphics", "png,apng", ZOV_FORMAT_PROBED | ZOV_FORMAT_ACCOUNTS, loadPng, zovWritePng,
        zovCommonSaveTypes, nullptr, nullptr, nullptr, nullptr, zovStoresInPng },
};
static const ZovFormatFamily family(rows);
