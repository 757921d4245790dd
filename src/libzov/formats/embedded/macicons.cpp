// Icon families of the Macintosh, alone and inside resource forks.
#include "libzov/formats/common/embedded.h"
#include "libzov/formats/common/lines.h"

#include <algorithm>
#include <array>
#include <vector>

namespace {

// One for each size; a later element takes the place of an earlier one.
struct Slot {
    // Offsets are positions in the stream. A data of -1 marks an empty slot, and a mask of -1
    // leads to an opaque icon, since bytesAt then returns nothing.
    int side;
    int64_t data = -1, length = 0, mask = -1;
};

// Slots below indexedSlots hold palette indices. Slots above firstDirectSlot are read only as
// packed pictures; when that fails, the search starts again at firstDirectSlot.
constexpr int slotCount = 10, firstDirectSlot = 6, indexedSlots = 3;

// Several types can share a slot, and an icon and its mask meet there whichever comes first in the
// file.
struct Element {
    std::string_view type;
    int slot, side; // a side of 0 is a mask
};

} // namespace

static constexpr Element elements[] = { { "ics8", 0, 16 }, { "ics#", 0, 0 }, { "icl8", 1, 32 }, { "ICN#", 1, 0 },
    { "ich8", 2, 48 }, { "ich#", 2, 0 }, { "is32", 3, 16 }, { "s8mk", 3, 0 }, { "il32", 4, 32 }, { "ic07", 4, 128 },
    { "l8mk", 4, 0 }, { "ih32", 5, 48 }, { "h8mk", 5, 0 }, { "it32", 6, 128 }, { "ic11", 6, 128 }, { "t8mk", 6, 0 },
    { "ic08", 7, 256 }, { "ic13", 7, 256 }, { "ic09", 8, 512 }, { "ic10", 9, 1024 } };

// A table of contents, texts, and icons with fewer colours than those above
static constexpr std::string_view dispensable[]
    = { "TOC ", "icnV", "info", "name", "ICON", "ics4", "icl4", "ich4", "icm#", "icm4", "icm8" };

using Slots = std::array<Slot, slotCount>;

// Walks the chain of elements from offset to end and notes only where their contents lie; nothing
// is decoded here. Types that are neither in elements nor dispensable, and icons that displace an
// earlier one, are reported to the account.
static Slots readElements(ZOV_STREAM *stream, int64_t offset, int64_t end, ZovAccount *account)
{
    constexpr int elementHeader = 8;
    Slots slots = {};
    while (offset + elementHeader <= end && zovSeek(stream, offset)) {
        char type[4];
        zovRead(type, 1, sizeof type, stream);
        const uint32_t size = zovReadLongBE(stream);
        // The size includes the header of eight bytes. A smaller one can't be right, and a size of
        // 0 would keep the loop at the same offset for good.
        if (size < elementHeader)
            break;
        bool isKnown = std::count(std::begin(dispensable), std::end(dispensable), std::string_view(type, 4));
        for (const Element &element : elements) {
            if (element.type != std::string_view(type, 4))
                continue;
            Slot &slot = slots[element.slot];
            // A mask is always accounted for, but an icon only if its slot was still empty.
            isKnown = !element.side || slot.data < 0;
            if (element.side) {
                // The side has to come from the element, not the slot: slot 4 is 32 wide with il32
                // and 128 with ic07.
                slot.side = element.side;
                slot.data = offset + elementHeader;
                // This is the length the file claims; bytesAt later cuts it to what the stream
                // holds.
                slot.length = int64_t(size) - elementHeader;
            } else {
                slot.mask = offset + elementHeader;
            }
        }
        if (!isKnown)
            account->addFilm();
        offset += size;
    }
    return slots;
}

// Images count from the largest slot down. -1 when there are fewer.
static int slotOf(const Slots &slots, int index, int first = slotCount - 1)
{
    // With slots 0, 4 and 6 filled, index 0 gives 6, 1 gives 4, 2 gives 0 and 3 gives -1. Empty
    // slots don't use up the index, because the first test fails before it is decremented.
    for (int slot = first; slot >= 0; --slot) {
        if (slots[slot].data >= 0 && index-- == 0)
            return slot;
    }
    return -1;
}

// The system's 256 colours: a cube of six steps, then ramps of red, green, blue and grey.
static void systemColor(int index, uint8_t *rgb)
{
    static constexpr uint8_t ramp[] = { 238, 221, 187, 170, 136, 119, 85, 68, 34, 17 };
    // Six steps in three channels make 216 colours, but the last of them, black, sits at 255
    // instead of 215. Index 255 therefore takes neither branch and keeps the zeros filled in
    // below.
    constexpr int cubeEnd = 215, black = 255;
    std::fill_n(rgb, 3, uint8_t(0));
    if (index < cubeEnd) {
        rgb[0] = uint8_t(255 - index / 36 * 51);
        rgb[1] = uint8_t(255 - index / 6 % 6 * 51);
        rgb[2] = uint8_t(255 - index % 6 * 51);
    } else if (index < black) {
        // Index 215 is the first red, 238. Index 254 gives channel 39 / 10 = 3, which is grey, and
        // level 39 % 10 = 9, which is 17.
        const int channel = (index - cubeEnd) / 10;
        const uint8_t level = ramp[(index - cubeEnd) % 10];
        if (channel < 3)
            rgb[channel] = level;
        else
            std::fill_n(rgb, 3, level);
    }
}

static void decodeIndexed(const std::vector<uint8_t> &data, const std::vector<uint8_t> &mask, int side, uint8_t *rgba)
{
    // The element with the mask begins with the icon in black and white.
    const int maskRow = side / 8, maskStart = maskRow * side;
    // At side 16 the mask has 2 bytes a row and starts at byte 32. Pixel 17, in row 1 and column
    // 1, takes byte 32 + 2 + 0 = 34 and its second bit from the top.
    for (int i = 0; i < side * side; ++i, rgba += 4) {
        const size_t maskByte = size_t(maskStart + i / side * maskRow + i % side / 8);
        // Missing data counts as index 0, which is white, and a missing mask byte as opaque.
        systemColor(size_t(i) < data.size() ? data[i] : 0, rgba);
        rgba[3] = maskByte >= mask.size() || mask[maskByte] << i % 8 & 0x80 ? 255 : 0;
    }
}

// All red, all green, all blue, each run-length coded; the alpha is another element's.
static void decodeChannels(const std::vector<uint8_t> &data, const std::vector<uint8_t> &mask, int side, uint8_t *rgba)
{
    const int pixels = side * side;
    ByteReader in(data.data(), data.size());
    // At this size alone, four bytes precede the first run.
    if (side == 128)
        in.skip(4);
    for (int channel = 0; channel < 3; ++channel) {
        for (int i = 0; i < pixels && !in.atEnd();) {
            const int code = in.u8();
            // Codes up to 127 announce code + 1 single bytes; from 128 on, the next byte is
            // repeated code - 125 times, so 128 means 3 and 255 means 130. The minimum keeps a run
            // from writing past its channel.
            const int count = std::min(code < 128 ? code + 1 : code - 125, pixels - i);
            const uint8_t repeated = code < 128 ? 0 : in.u8();
            // This loop advances i itself, which is why the outer one has no step.
            for (int end = i + count; i < end; ++i)
                rgba[4 * i + channel] = code < 128 ? in.u8() : repeated;
        }
    }
    // Here the mask has one byte a pixel, not one bit as in decodeIndexed. Pixels beyond its end
    // are opaque.
    for (int i = 0; i < pixels; ++i)
        rgba[4 * i + 3] = size_t(i) < mask.size() ? mask[i] : 255;
}

// Returns as many bytes as there are, up to length. A negative offset, such as that of an absent
// mask, or one past the end gives an empty vector, so callers must check the size.
static std::vector<uint8_t> bytesAt(ZOV_STREAM *stream, int64_t offset, int64_t length)
{
    std::vector<uint8_t> bytes;
    if (offset >= 0 && offset < stream->size && zovSeek(stream, offset)) {
        bytes.resize(size_t(std::min(length, stream->size - offset)));
        bytes.resize(zovRead(bytes.data(), 1, bytes.size(), stream));
    }
    return bytes;
}

// Decodes the whole icon into the line buffer and puts it in one go. If the family is cut off, the
// lines are still delivered, but the result is ZOV_READ_ERROR.
static int readDirectly(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Slots &slots, int index, bool isWhole)
{
    const int side = slots[index].side, pixels = side * side;
    // The limit keeps a false length from claiming much memory. Run-length data needs at most 6
    // bytes a pixel, two for each of three channels, so 8 loses nothing that counts.
    const std::vector<uint8_t> data
        = bytesAt(stream, slots[index].data, std::min<int64_t>(slots[index].length, 8 * pixels));
    const std::vector<uint8_t> mask = bytesAt(stream, slots[index].mask, pixels);
    ZOV_IMAGE_HEADER header = zovImageHeader(side, side, 32, "Mac OS Icon");
    // The decoders write all lines at once, so a put must be allowed to take the full height.
    header.maxLinesPerPut = side;
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    // Above the indexed slots the length decides: at side 128, anything under 65536 bytes is
    // run-length coded, and from there on it is copied as four plain bytes a pixel.
    if (index < indexedSlots)
        decodeIndexed(data, mask, side, ctx->lineBuffer);
    else if (slots[index].length < 4 * pixels)
        decodeChannels(data, mask, side, ctx->lineBuffer);
    else
        std::copy_n(data.data(), std::min<size_t>(data.size(), 4 * size_t(pixels)), ctx->lineBuffer);
    const int status = zovLoadPutLines(ctx, 0, 0, side);
    zovLoadEnd(ctx);
    return !status && !isWhole ? int(ZOV_READ_ERROR) : status;
}

// Hands an embedded PNG or JPEG 2000 picture to its own decoder. ZOV_NOT_THIS_FORMAT tells
// readIconFamily that the slot may still hold plain data.
static int readPacked(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, const Slot &slot, bool mayBeJpeg2000)
{
    if (zovHasBytesAt(stream, slot.data, "\x89PNG\r\n\x1A\n"))
        return zovReadPictureAt(stream, ctx, ZovPictureKind::Png, slot.data, "ICNS");
    if (!mayBeJpeg2000)
        return ZOV_NOT_THIS_FORMAT;
    const std::vector<uint8_t> data = bytesAt(stream, slot.data, slot.length);
    const ZovStreamPtr picture(data.empty() ? nullptr : zovOpenMemoryStream(data.data(), data.size()));
    return picture ? zovDecodeJpeg2000(picture.get(), ctx) : ZOV_READ_ERROR;
}

static int readIconFamily(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, int64_t start)
{
    if (!zovHasBytesAt(stream, start, "icns"))
        return ZOV_NOT_THIS_FORMAT;
    // This reads on right behind the four bytes just compared. The length counts from start,
    // including the header of eight bytes.
    const int64_t length = zovReadLongBE(stream);
    const Slots slots = readElements(stream, start + 8, std::min(start + length, stream->size), &ctx->account);
    ctx->imageCount = int(std::count_if(slots.begin(), slots.end(), [](const Slot &slot) { return slot.data >= 0; }));
    if (!ctx->imageCount)
        return zovLoadRefuse(ctx, "ICNS : No compatible icon !");
    // An index that is too high gives the last icon, which is the smallest slot filled.
    int slot = slotOf(slots, std::min(ctx->imageIndex, ctx->imageCount - 1));
    // Slot 4 can hold either il32 or ic07, and slot 6 either it32 or ic11, so both try a packed
    // picture first and otherwise go on to readDirectly with the same slot.
    if (slot == 4 || slot >= firstDirectSlot) {
        const int status = readPacked(stream, ctx, slots[slot], slot == 7 || slot == 8);
        if (status == ZOV_OK || status == ZOV_INFO_ONLY || status == ZOV_ABORTED)
            return status;
        // Larger slots have no plain form, so the search restarts at slot 6. If nothing is found,
        // slot becomes -1 and the file is refused.
        if (slot > firstDirectSlot)
            slot = slotOf(slots, ctx->imageIndex, firstDirectSlot);
    }
    return slot < 0 ? ZOV_NOT_THIS_FORMAT : readDirectly(stream, ctx, slots, slot, start + length <= stream->size);
}

static int zovLoadIcns(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readIconFamily(stream, ctx, 0);
}

static int zovLoadMacResource(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // In a resource fork the data begin at 256, and the first resource has its length in four
    // bytes before it, hence 260. Only a family in that first place is found, as readIconFamily
    // checks for its mark there.
    constexpr int inAppleDouble = 342, inResourceFork = 260;
    if (zovHasBytesAt(stream, 8, "Mac OS X"))
        return readIconFamily(stream, ctx, inAppleDouble);
    zovSeek(stream, 0);
    return zovReadLongBE(stream) == 256 ? readIconFamily(stream, ctx, inResourceFork) : ZOV_NOT_THIS_FORMAT;
}

static const ZOV_FORMAT rows[] = {
    { "icns", "Mac icon", "icns", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovLoadIcns },
    { "rsrc", "Mac OSX Resource", "rsrc", ZOV_FORMAT_PROBED | ZOV_FORMAT_DOCUMENT, zovLoadMacResource },
};
static const ZovFormatFamily family(rows);
