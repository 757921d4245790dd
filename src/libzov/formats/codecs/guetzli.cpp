// JPEG files from the add-on program Guetzli, which takes minutes to make them smaller.
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/codecs/helperprogram.h"
#include "libzov/formats/jpeg/jpegcodec.h"

#include <QFile>

#include <algorithm>

constexpr char programName[] = "guetzli_windows_x86-64.exe";

static int writePlainPng(const QString &path, ZOV_SAVE_CONTEXT *ctx)
{
    ZovSavePixels pixels;
    if (int status = pixels.take(ctx, ctx->sourceType == ZOV_GREY ? 1 : 3))
        return status;
    ZovScopedBitmap bitmap;
    if (!zovAllocateBitmap(&bitmap, pixels.channels == 1 ? ZOV_GREY : ZOV_RGB, 1, ctx->width, ctx->height))
        return ZOV_NO_MEMORY;
    for (int line = 0; line < ctx->height; ++line)
        std::copy_n(pixels.row(line), bitmap.bytesPerLine, zovRow(&bitmap, line));
    zovSaveEnd(ctx);
    ZOV_SAVE_PARAMS params;
    zovSetDefaultSaveParams(&params);
    params.pngLevel = 1;
    return zovSaveBitmap(QFile::encodeName(path).constData(), &bitmap, &params);
}

// The length of the start marker and the application segments and comments behind it
static int metadataEnd(const QByteArray &jpeg)
{
    ByteReader in(jpeg.constData(), size_t(jpeg.size()));
    in.skip(2);
    size_t end = in.offset();
    while (in.be16() >= 0xFFE0 && in.skip(uint16_t(in.be16() - 2)))
        end = in.offset();
    return int(end);
}

// The program drops all metadata, so they are taken from a file of our own writer.
static int writeMetadataSegments(const QString &path, ZOV_SAVE_CONTEXT *ctx, QByteArray *segments)
{
    const auto file = zovOwned(std::fopen(QFile::encodeName(path).constData(), "wb"), std::fclose);
    if (!file)
        return ZOV_CANNOT_CREATE;
    ZOV_STREAM stream = { file.get(), 0, "", true, nullptr };
    if (int status = zovWriteJpeg(&stream, ctx))
        return status;
    QFile written(path);
    if (std::fflush(file.get()) || !written.open(QIODevice::ReadOnly))
        return ZOV_WRITE_ERROR;
    *segments = written.readAll();
    segments->truncate(metadataEnd(*segments));
    return ZOV_OK;
}

// The program takes all colours for sRGB.
static bool storesBesidePicture(const ZOV_METADATA_BLOCK &block)
{
    return block.type != ZOV_BLOCK_ICC && zovStoresJpegSegments(block);
}

static int zovWriteGuetzli(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    constexpr int lowestQuality = 84;
    char path[ZOV_PATH_SIZE];
    if (!zovFindComponentFile(programName, path))
        return ZOV_CODEC_FAILED;
    const ZovStreamPtr out(zovOpenStream(source, ZOV_STREAM_WRITE));
    if (!out)
        return ZOV_CANNOT_CREATE;

    ZovHelperProgram program([ctx] { return zovSaveProgress(ctx, 0); });
    const QString quality = QString::number(std::clamp<int>(ctx->params.quality, lowestQuality, 100));
    QByteArray head;
    // The segments of inks would not describe the RGB picture that the program gets.
    int status = ctx->isCmyk ? ZOV_OK : writeMetadataSegments(program.pathOf("metadata.jpg"), ctx, &head);
    if (status || (status = writePlainPng(program.pathOf("in.png"), ctx))
        || (status = program.start(
                QFile::decodeName(path), { "--quality", quality, "in.png", "out.jpg" }, QDeadlineTimer::Forever))
        || (status = program.finish()))
        return status;

    QFile result(program.pathOf("out.jpg"));
    QByteArray jpeg = result.open(QIODevice::ReadOnly) ? result.readAll() : QByteArray();
    if (!jpeg.startsWith("\xFF\xD8"))
        return ZOV_CODEC_FAILED;
    if (!head.isEmpty())
        jpeg.replace(0, metadataEnd(jpeg), head);
    return zovWrite(jpeg.constData(), size_t(jpeg.size()), out.get()) ? ZOV_OK : ZOV_WRITE_ERROR;
}

static const ZOV_FORMAT rows[] = {
    { "guetzli", "Guetzli JPEG", "jpg", 0, nullptr, zovWriteGuetzli, zovJpegSaveTypes,
        [] { return zovFindComponentFile(programName) != 0; }, nullptr, nullptr, nullptr, storesBesidePicture },
};
static const ZovFormatFamily family(rows);
