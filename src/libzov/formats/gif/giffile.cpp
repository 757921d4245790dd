/*
 * Takes a GIF or JIF stream apart in one pass, without decoding pixels. zovParseGif reads the
 * screen and the shared palette, then walks the blocks: an extension fills in the image that is
 * still to come, and a descriptor completes it. Pixel data are skipped and their offset noted, so
 * that a reader can seek back to them. All steps share the stream's position, so each must leave
 * it right behind what it consumed.
 */
#include "libzov/formats/gif/giffile.h"

#include "libzov/formats/common/lines.h"
#include "libzov/formats/gif/giflzw.h"

#include <algorithm>

constexpr int hasPaletteFlag = 0x80, controlLabel = 0xF9, commentLabel = 0xFE, applicationLabel = 0xFF;

static int readScreen(ZOV_STREAM *stream, GifKind kind, GifFile *file, int *flags)
{
    uint8_t bytes[13];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    if (!(kind == GifKind::Jif ? in.match("JIF99a") : in.match("GIF87a") || in.match("GIF89a")))
        return ZOV_NOT_THIS_FORMAT;
    file->kind = kind;
    file->width = in.le16();
    file->height = in.le16();
    *flags = in.u8();
    file->background = in.u8();
    return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
}

// Braces evaluate from left to right, so the reads follow the file's order; the arguments of a
// function call would not promise that.
int zovReadGifScreen(ZOV_GIF_SCREEN *screen, ZOV_STREAM *stream)
{
    uint8_t bytes[9];
    ByteReader in(bytes, zovRead(bytes, 1, sizeof bytes, stream));
    *screen = { in.le16(), in.le16(), in.le16(), in.le16(), in.u8() };
    return in.ok();
}

GifPalette zovReadGifPalette(ZOV_STREAM *stream, int flags)
{
    GifPalette palette;
    // 1 to 8 bits, so the colours fit the array: flags of 0x83 give 4 bits, 16 colours and 48
    // bytes.
    palette.bits = (flags & 7) + 1;
    zovRead(palette.colors.data(), 3, size_t(1) << palette.bits, stream);
    return palette;
}

static void readApplicationData(ZOV_STREAM *stream, GifFile *file)
{
    const int64_t start = zovTell(stream);
    char bytes[gifXmpLabel.size()] = {};
    zovRead(bytes, sizeof bytes, 1, stream);
    const std::string_view label(bytes, sizeof bytes);
    const bool isXmp = label == gifXmpLabel;
    // How often to repeat, and a gamma value that one program always adds
    constexpr std::string_view plain[] = { "\013NETSCAPE2.0", "\013ANIMEXTS1.0", "\013ImageMagick" };
    // XMP text is walked from its first byte, as it has no block sizes; other data are walked
    // again from the size byte that is part of the label.
    const int64_t textStart = isXmp ? zovTell(stream) : start;
    zovSeek(stream, textStart);
    zovReadGifSubBlocks(stream, nullptr);
    // 1000 bytes of text end 1258 bytes behind textStart; taking off the trailer gives their
    // number back.
    const int64_t end = zovTell(stream), size = end - textStart - gifXmpTrailerSize;
    ZovBuffer text;
    if (isXmp && size > 0 && zovSeek(stream, textStart) && !zovReadBlock(stream, uint64_t(size), &text))
        file->xmp.assign(text.data(), text.data() + text.size());
    file->unknownBytes
        += isXmp || std::find(std::begin(plain), std::end(plain), label) != std::end(plain) ? 0 : end - start;
    // Reading the text left the stream before the trailer.
    zovSeek(stream, end);
}

static void readExtension(ZOV_STREAM *stream, GifImage *next, GifFile *file)
{
    using Dispose = ZovAnimationCanvas::Dispose;
    const int label = getc_unlocked(stream->file);
    if (label == applicationLabel)
        return readApplicationData(stream, file);
    const bool isKnown = label == controlLabel || label == commentLabel;
    const int64_t start = zovTell(stream);
    std::vector<uint8_t> bytes;
    zovReadGifSubBlocks(stream, isKnown ? &bytes : nullptr);
    file->unknownBytes += isKnown ? 0 : zovTell(stream) - start;
    if (label == commentLabel) {
        file->comments.emplace_back(bytes.begin(), bytes.end());
    } else if (label == controlLabel && bytes.size() >= 4) {
        // 0x09 means disposal 2, hence Clear, with the transparent index in use. The delay counts
        // hundredths of a second: bytes 10 and 0 make 100 milliseconds.
        const int disposal = bytes[0] >> 2 & 7;
        next->dispose = disposal == 2 ? Dispose::Clear : disposal == 3 ? Dispose::Restore : Dispose::Keep;
        next->delay = 10 * (bytes[1] | bytes[2] << 8);
        next->transparentIndex = bytes[0] & 1 ? bytes[3] : -1;
    }
}

int zovParseGif(ZOV_STREAM *stream, GifKind kind, size_t keptImages, GifFile *file)
{
    int flags;
    if (int status = readScreen(stream, kind, file, &flags))
        return status;
    const GifPalette shared = flags & hasPaletteFlag ? zovReadGifPalette(stream, flags) : GifPalette();

    GifImage image;
    bool endsWithImage = false;
    // Stray bytes between the blocks are common, and so is a missing trailer.
    for (int c; !file->hasEnd && (c = getc_unlocked(stream->file)) != EOF;) {
        file->hasEnd = c == ';';
        endsWithImage = false;
        if (c == '!')
            readExtension(stream, &image, file);
        if (c != ',' || !zovReadGifScreen(&image.place, stream))
            continue;
        image.palette = image.place.flags & hasPaletteFlag ? zovReadGifPalette(stream, image.place.flags) : shared;
        // Stands at the code size byte, which decodeLines reads first.
        image.dataOffset = zovTell(stream);
        if (file->images.size() < keptImages)
            file->images.push_back(image);
        // What a control extension said holds for one image only.
        image = {};
        ++file->imageCount;
        getc_unlocked(stream->file);
        endsWithImage = zovReadGifSubBlocks(stream, nullptr);
    }
    if (file->images.empty())
        return ZOV_BAD_DATA;
    // Behind several, there may have been more.
    file->hasEnd |= endsWithImage && file->imageCount == 1;

    // Some programs write a screen that is smaller than their picture, or none.
    const ZOV_GIF_SCREEN &first = file->images.front().place;
    // An image of 100 by 50 at (10, 20) turns an empty screen into 110 by 70. readIndexed counts
    // on the first image lying inside; later ones are cropped when drawn.
    file->width = std::max(file->width, first.left + first.width);
    file->height = std::max(file->height, first.top + first.height);
    return kind == GifKind::Gif && !zovIsPlausible(zovImageHeader(file->width, file->height, 8), stream->size)
        ? ZOV_CORRUPT
        : ZOV_OK;
}

std::vector<int> zovGifLineOrder(int height, bool interlaced)
{
    std::vector<int> lines;
    const auto addPass = [&](int first, int step) {
        for (int line = first; line < height; line += step)
            lines.push_back(line);
    };
    addPass(0, interlaced ? 8 : 1);
    // Ten interlaced lines come as 0 8, then 4, then 2 6, then 1 3 5 7 9.
    for (int step = 8; interlaced && step > 1; step /= 2)
        addPass(step / 2, step);
    return lines;
}
