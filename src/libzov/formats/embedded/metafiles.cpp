// Metafiles: drawings as lists of calls to the old desktop's graphics library. The platform layer plays
// and writes them.
#include "libzov/formats/common/inflate.h"
#include "libzov/formats/common/lines.h"
#include "platform/metafile.h"

#include <QFile>

#include <algorithm>

using platform::mulDiv, platform::screenDpi;

namespace {

// What openDrawing finds out about a file. The size is set only when metafile isn't null, and kind
// points to a literal, so nobody has to free it.
struct Drawing {
    std::unique_ptr<platform::Metafile> metafile; // null for anything else
    const char *kind;
    QSize size; // its own, in pixels
    bool isCutOff = false;
};

} // namespace

// Shrinks a size so that its longer side is 6000 and keeps the proportions: 12000 by 3000 becomes
// 6000 by 1500. Empty sizes return unchanged, which also keeps zero out of the divisions.
static QSize withinLimit(const QSize &size)
{
    constexpr int limit = 6000;
    if (size.isEmpty() || std::max(size.width(), size.height()) <= limit)
        return size;
    const qint64 height = qint64(size.height()) * limit / size.width();
    // For 3000 by 12000 the height would be 24000, so the height is set to the limit instead and
    // the width becomes 1500. Very thin drawings keep at least one pixel.
    if (height <= limit)
        return QSize(limit, std::max(int(height), 1));
    return QSize(std::max(int(qint64(size.width()) * limit / size.height()), 1), limit);
}

// Tells the three kinds apart by their marks, not by the file's name, and works out the size in
// pixels. A file that is too short for its own stated length is still opened, with isCutOff set.
static Drawing openDrawing(const QByteArray &data)
{
    const auto longAt = [&data](int offset) {
        ByteReader in(data.constData(), size_t(data.size()));
        in.seek(offset);
        return in.le32();
    };
    Drawing drawing;
    // A placeable header takes 22 bytes, which moves the length field from 6 to 28.
    const bool placeable = longAt(0) == 0x9AC6CDD7;
    // In words. Many writers count the placeable header too.
    drawing.isCutOff = 2 * int64_t(longAt(placeable ? 28 : 6)) > data.size();
    // The bytes at 40 spell " EMF". Such a file gives its length in bytes at 48, so the value
    // worked out above for plain metafiles is replaced.
    if (longAt(40) == 0x464D4520) {
        drawing.isCutOff = longAt(48) > uint32_t(data.size());
        drawing.kind = "Windows Enhanced metafile";
        drawing.metafile = platform::Metafile::fromEnhanced(data);
    } else {
        drawing.kind = placeable ? "Windows Placeable metafile" : "Windows metafile";
        drawing.metafile = platform::Metafile::fromPlain(data, QSize());
    }
    if (!drawing.metafile)
        return drawing;
    const platform::MetafileHeader header = drawing.metafile->header();
    const QSize frame = header.frame.size(), pixels = header.devicePixels, millimetres = header.deviceMillimetres;
    // The frame is in hundredths of a millimetre, so the device's millimetres are multiplied by
    // 100 to match. Clamping to 1000000 first keeps the product within an int.
    const auto hundredths = [](int length) { return std::clamp(length, 0, 1000000) * 100; };
    // An inch is 2540 hundredths of a millimetre: at 96 dpi, 2540 * 9600 / 254 = 96000, and
    // divided by 1000 that is 96 pixels.
    const auto atScreenDpi = [](int length) { return mulDiv(length, screenDpi() * 100, 254) / 1000; };
    // A placeable file is measured at the screen's resolution, the others by their reference
    // device. A frame 21000 wide on a device of 1920 pixels and 480 millimetres gives 21000 * 1920
    // / 48000 = 840 pixels.
    drawing.size
        = withinLimit(placeable ? QSize(atScreenDpi(frame.width()), atScreenDpi(frame.height()))
                                : QSize(mulDiv(frame.width(), pixels.width(), hundredths(millimetres.width())),
                                    mulDiv(frame.height(), pixels.height(), hundredths(millimetres.height()))));
    return drawing;
}

// A small picture is drawn at three times its size, so that the reduction smooths it.
static QSize renderSize(const ZOV_LOAD_CONTEXT *ctx, QSize natural)
{
    if (ctx->requestedWidth > 0 && ctx->requestedHeight > 0) {
        // Both sides are divisors below, so neither may be 0.
        natural = natural.expandedTo(QSize(1, 1));
        const qint64 boxWidth = ctx->requestedWidth, boxHeight = ctx->requestedHeight;
        const bool byWidth = natural.height() <= boxHeight;
        // A drawing of 2000 by 3000 for a box of 300 by 300 goes by height: 3 * 200 = 600 wide and
        // 3 * 300 = 900 high. The result is used only if both sides are smaller than the natural
        // ones; a drawing of 800 by 600 stays as it is.
        const qint64 width = 3 * (byWidth ? boxWidth : boxHeight * natural.width() / natural.height());
        const qint64 height = 3 * (byWidth ? boxWidth * natural.height() / natural.width() : boxHeight);
        return width < natural.width() && height < natural.height()
            ? QSize(int(width), int(height)).expandedTo(QSize(1, 1))
            : natural;
    }
    // Without a requested size the drawing grows only on request and above 96 dpi: at 144 dpi, 200
    // pixels become 300.
    const int dpi = screenDpi();
    return ctx->params.wmfHighRes && dpi > 96 ? natural * dpi / 96 : natural;
}

// The common end of both loaders. The data need to stay valid only until it returns, since the
// drawing is played into a buffer here.
static int loadMetafileData(const QByteArray &data, ZOV_LOAD_CONTEXT *ctx)
{
    const Drawing drawing = openDrawing(data);
    if (!drawing.metafile)
        return ZOV_NOT_THIS_FORMAT;
    if (drawing.isCutOff)
        ctx->info.flags |= ZOV_INFO_DAMAGED;
    const QSize size = renderSize(ctx, drawing.size);
    ZOV_IMAGE_HEADER header = zovImageHeader(size.width(), size.height(), 24, drawing.kind);
    header.xDpi = header.yDpi = screenDpi();
    // The picture may be larger or smaller than the drawing's own size in this case, so the header
    // carries that size separately.
    if (ctx->requestedWidth > 0) {
        header.fileWidth = drawing.size.width();
        header.fileHeight = drawing.size.height();
        header.fileBitsPerSample = 8;
        header.fileSamples = 3;
    }
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Lines follow each other without padding, as a pixel takes four bytes.
    const size_t lineSize = size_t(size.width()) * 4;
    ZovBuffer picture;
    if (!picture.allocate(lineSize * size_t(size.height())) || !drawing.metafile->draw(picture.data(), size))
        return ZOV_NO_MEMORY;
    // Turns the first three bytes of each pixel round and drops the fourth, to match the 24 bits
    // of the header.
    const int status = zovFillLines(ctx, [&](int y, uint8_t *line) {
        const uint8_t *pixel = picture.data() + lineSize * size_t(y);
        for (int x = 0; x < size.width(); ++x, pixel += 4) {
            *line++ = pixel[2];
            *line++ = pixel[1];
            *line++ = pixel[0];
        }
        return ZOV_OK;
    });
    zovLoadEnd(ctx);
    return status;
}

static int zovLoadMetafile(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovBuffer data;
    // The size has to fit the int of QByteArray, which below only refers to the buffer and doesn't
    // copy it.
    if (zovReadRest(stream, &data) || data.size() > INT32_MAX)
        return ZOV_NOT_THIS_FORMAT;
    return loadMetafileData(QByteArray::fromRawData(reinterpret_cast<char *>(data.data()), int(data.size())), ctx);
}

// The same packed by gzip, or under the wrong name.
static int zovLoadCompressedMetafile(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Unpacked data may take up to 268435456 bytes, however small the packed file is.
    constexpr uint64_t largest = 256 << 20;
    // Without the gzip mark the file is taken for a plain metafile. The seek gives back the two
    // bytes just read.
    if (zovReadWordBE(stream) != 0x1F8B)
        return zovSeek(stream, 0) ? zovLoadMetafile(stream, ctx) : ZOV_NOT_THIS_FORMAT;
    zovSeek(stream, 0);
    ZovBuffer packed;
    std::vector<uint8_t> data;
    // Only ZOV_CORRUPT ends the attempt; after any other result the data unpacked so far are
    // tried.
    if (zovReadRest(stream, &packed) || zovInflate(packed.data(), packed.size(), largest, &data) == ZOV_CORRUPT)
        return ZOV_NOT_THIS_FORMAT;
    const int status
        = loadMetafileData(QByteArray::fromRawData(reinterpret_cast<char *>(data.data()), int(data.size())), ctx);
    // Failures of every kind become ZOV_NOT_THIS_FORMAT, because gzip alone doesn't show that a
    // metafile is inside.
    return status == ZOV_OK || status == ZOV_INFO_ONLY || status == ZOV_ABORTED ? status : ZOV_NOT_THIS_FORMAT;
}

// BITMAPINFOHEADER and colour table for one line of the picture.
static QByteArray lineHeader(const ZOV_SAVE_CONTEXT *ctx, const ZOV_SAVE_HEADER &header)
{
    // 24-bit lines have no colour table.
    const int colors = header.bitCount == 1 ? 2 : header.bitCount == 8 ? 256 : 0;
    QByteArray info;
    // Appends the lowest bytes first, so 40 in four bytes becomes 40, 0, 0, 0.
    const auto number = [&info](uint32_t value, int size) {
        for (int i = 0; i < size; ++i)
            info += char(value >> 8 * i);
    };
    number(40, 4);
    number(uint32_t(ctx->width), 4);
    // The height is 1 because zovSaveEmf records every line as a bitmap of its own, all with this
    // same header.
    number(1, 4);
    number(1, 2);
    number(uint32_t(header.bitCount), 2);
    for (const int value : { 0, 0, 0, 0, colors, 0 })
        number(uint32_t(value), 4);
    for (int i = 0; i < colors; ++i) {
        // Without a palette the table is a grey ramp: 0 and 255 for two colours, i itself for 256.
        // A palette is copied in the order it has, which zovSaveEmf sets to blue, green, red.
        for (int channel = 0; channel < 3; ++channel)
            number(header.palette ? header.palette[3 * i + channel] : uint32_t(i * 255 / (colors - 1)), 1);
        number(0, 1);
    }
    return info;
}

static int zovSaveEmf(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const bool trueColor = ctx->sourceType == ZOV_TRUE_COLOR;
    ZOV_SAVE_HEADER header = zovSaveHeader(ctx->sourceType == ZOV_BINARY ? 1 : trueColor ? 24 : 8);
    header.flags = trueColor ? ZOV_LINE_REVERSED : 0;
    // Lines of a bitmap are padded to whole groups of 32 bits: 5 pixels of 24 bits make 120 bits,
    // which gives 16 bytes.
    header.bytesPerPlane = int32_t((int64_t(ctx->width) * header.bitCount + 31) / 32 * 4);
    header.paletteFlags = ZOV_PALETTE_BGR;
    header.paletteBits = 8;
    return zovSaveWith(source, ctx, &header, [&](ZOV_STREAM *stream) -> int {
        // The writer makes a file of its own, whose bytes then go where those of every save go.
        char path[ZOV_PATH_SIZE];
        if (!zovGetTempFileName(path, sizeof path))
            return ZOV_CANNOT_CREATE;
        // Deletes the temporary file on every way out; the pointer owns no memory, as path is a
        // local array. It must be declared before writer and written, so that both have let go of
        // the file when it is deleted.
        const std::unique_ptr<char, void (*)(const char *)> removed(
            path, [](const char *name) { zovDeleteFile(name); });
        const platform::MetafileHeader screen = platform::referenceScreen();
        // The reverse of the calculation in openDrawing. On a screen of 1920 pixels and 480
        // millimetres, a width of 200 gives 480 * 200 * 100 / 1920 = 5000, which is read back as
        // 200 pixels.
        const QSize frame(
            int(qint64(screen.deviceMillimetres.width()) * ctx->width * 100 / screen.devicePixels.width()),
            int(qint64(screen.deviceMillimetres.height()) * ctx->height * 100 / screen.devicePixels.height()));
        platform::MetafileWriter writer;
        if (!writer.begin(QFile::decodeName(path), QSize(ctx->width, ctx->height), QRect(QPoint(0, 0), frame)))
            return ZOV_WRITE_ERROR;
        const QByteArray info = lineHeader(ctx, header);
        int y = 0;
        const int status = zovForEachLine(ctx, header, [&](uint8_t *line) {
            const auto bytes = QByteArray::fromRawData(reinterpret_cast<char *>(line), header.bytesPerPlane);
            return writer.addLine(y++, info, bytes) ? ZOV_OK : ZOV_WRITE_ERROR;
        });
        if (status)
            return status;
        // The writer has to finish the file before its bytes are read back.
        if (!writer.end())
            return ZOV_WRITE_ERROR;
        QFile written(QFile::decodeName(path));
        // If opening or mapping fails, bytes is null and the save ends with ZOV_WRITE_ERROR. The
        // mapping lasts as long as written does.
        const uchar *bytes = written.open(QIODevice::ReadOnly) ? written.map(0, written.size()) : nullptr;
        return bytes && zovWrite(bytes, size_t(written.size()), stream) ? ZOV_OK : ZOV_WRITE_ERROR;
    });
}

// Formats can share a loader because openDrawing goes by content, so a file with the wrong one of
// these extensions still opens. Only emf can be saved.
static const ZOV_FORMAT rows[] = {
    { "wmf", "Windows & Aldus Metafile", "wmf", ZOV_FORMAT_DOCUMENT | ZOV_FORMAT_TELLS_ALL, zovLoadMetafile },
    { "emf", "Windows Enhanced Metafile", "emf", ZOV_FORMAT_DOCUMENT | ZOV_FORMAT_TELLS_ALL, zovLoadMetafile,
        zovSaveEmf, zovPcxSaveTypes },
    { "wmz", "Windows Compressed Metafile", "wmz", ZOV_FORMAT_GZIPPED | ZOV_FORMAT_DOCUMENT | ZOV_FORMAT_TELLS_ALL,
        zovLoadCompressedMetafile },
    { "emz", "Windows Comp. Enhanced Metafile", "emz", ZOV_FORMAT_GZIPPED | ZOV_FORMAT_DOCUMENT | ZOV_FORMAT_TELLS_ALL,
        zovLoadCompressedMetafile },
};
static const ZovFormatFamily family(rows);
