// Macintosh PICT, a list of drawing commands. Those that carry pixels are drawn; shapes and texts are skipped.
#include "libzov/formats/common/lines.h"
#include "libzov/formats/common/packbits.h"
#include "libzov/formats/sharedreaders.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

namespace {

struct Rect {
    static Rect read(ByteReader *in)
    {
        return { int16_t(in->be16()), int16_t(in->be16()), int16_t(in->be16()), int16_t(in->be16()) };
    }
    int width() const { return right - left; }
    int height() const { return bottom - top; }
    bool isEmpty() const { return width() <= 0 || height() <= 0; }

    int top, left, bottom, right;
};

struct PixMap {
    bool hasAlpha() const { return bits == 32 && components == 4 && packType != 2; }

    int rowBytes = 0, packType = 0, bits = 1, components = 1;
    Rect bounds = {};
    std::array<std::array<uint8_t, 3>, 256> palette = { { { 255, 255, 255 } } };
};

enum Opcode {
    BitsRect = 0x90,
    PackBitsRect = 0x98,
    DirectBitsRect = 0x9A,
    EndOfPicture = 0xFF,
    HeaderOp = 0xC00,
    CompressedQuickTime = 0x8200
};

class PictPlayer {
public:
    PictPlayer(ByteReader commands, bool wideOpcodes, const Rect &frame, ZOV_LOAD_CONTEXT *ctx)
        : in(commands)
        , wideOpcodes(wideOpcodes)
        , frame(frame)
        , ctx(ctx)
    {
    }

    bool beginsWithAlpha();
    int play();

private:
    int nextOpcode();
    int perform(int opcode);
    void skipArguments(int opcode);
    PixMap readPixMap(bool direct);
    int readPixels(const PixMap &map, bool packed, ZOV_BITMAP *picture);
    int drawBits(int opcode);
    int drawCompressed();
    int skipPattern();
    void draw(const ZOV_BITMAP &picture, const Rect &source, const Rect &target);

    ByteReader in;
    const bool wideOpcodes;
    const Rect frame;
    ZOV_LOAD_CONTEXT *const ctx;
    bool hasDrawn = false, hasDrawnJpeg = false;
};

} // namespace

static void convertRow(const PixMap &map, bool planar, const uint8_t *row, uint8_t *pixel)
{
    const int width = map.bounds.width(), stride = map.packType == 2 ? 3 : 4;
    for (int x = 0; x < width; ++x) {
        for (int channel = 0; channel < 3; ++channel) {
            if (map.bits <= 8)
                *pixel++ = map.palette[uint8_t(row[x * map.bits / 8] << x * map.bits % 8) >> (8 - map.bits)][channel];
            else if (map.bits == 16)
                *pixel++ = ZovChannelMask(0x7C00 >> 5 * channel).levelOf(row[2 * x] << 8 | row[2 * x + 1]);
            else
                *pixel++
                    = planar ? row[(map.components - 3 + channel) * width + x] : row[stride * (x + 1) - 3 + channel];
        }
        *pixel++ = map.hasAlpha() ? row[planar ? x : stride * x] : 255;
    }
}

PixMap PictPlayer::readPixMap(bool direct)
{
    PixMap map;
    in.skip(direct ? 4 : 0);
    const int rowBytes = in.be16();
    map.rowBytes = rowBytes & 0x7FFF;
    map.bounds = Rect::read(&in);
    if (!(rowBytes & 0x8000) && !direct)
        return map;
    in.skip(2);
    map.packType = in.be16();
    in.skip(14);
    map.bits = in.be16();
    map.components = in.be16();
    in.skip(14);
    if (direct)
        return map;

    in.skip(4);
    const bool inOrder = in.be16() & 0x8000;
    for (int i = 0, last = int16_t(in.be16()); i <= last && in.ok(); ++i) {
        const int index = in.be16();
        for (uint8_t &level : map.palette[(inOrder ? i : index) & 255])
            level = uint8_t(in.be16() >> 8);
    }
    return map;
}

int PictPlayer::readPixels(const PixMap &map, bool packed, ZOV_BITMAP *picture)
{
    const int width = map.bounds.width(), bits = map.bits;
    const bool knownDepth
        = bits == 32 ? map.components == 3 || map.components == 4 : bits == 16 || (bits && 8 % bits == 0);
    if (map.bounds.isEmpty() || !knownDepth || map.rowBytes < (width * std::min(bits, 24) + 7) / 8
        || size_t(map.bounds.height()) > in.left())
        return ZOV_CORRUPT;
    if (!zovAllocateBitmap(picture, ZOV_RGBA, 4, width, map.bounds.height()))
        return ZOV_NO_MEMORY;

    packed = packed && map.rowBytes >= 8 && (bits <= 8 || (map.packType != 1 && map.packType != 2));
    std::vector<uint8_t> row(std::max(map.rowBytes, 4 * width));
    for (int y = 0; y < picture->height && in.ok(); ++y) {
        if (packed) {
            ByteReader codes = in.sub(map.rowBytes > 250 ? in.be16() : in.u8());
            zovUnpackBits(&codes, row.data(), row.size(), ZovCode128::Skipped, bits == 16 ? 2 : 1);
        } else
            in.read(row.data(), bits == 32 && map.packType == 2 ? 3 * width : map.rowBytes);
        convertRow(map, packed, row.data(), zovRow(picture, y));
    }
    return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
}

void PictPlayer::draw(const ZOV_BITMAP &picture, const Rect &source, const Rect &target)
{
    hasDrawn = true;
    const int channels = ctx->bitmap.bytesPerPixel;
    for (int y = std::max(target.top, frame.top); y < std::min(target.bottom, frame.bottom); ++y) {
        const int64_t fromY = source.top + int64_t(y - target.top) * source.height() / target.height();
        uint8_t *line = zovLoadDirectRow(ctx, y - frame.top);
        for (int x = std::max(target.left, frame.left); x < std::min(target.right, frame.right); ++x) {
            const int64_t fromX = source.left + int64_t(x - target.left) * source.width() / target.width();
            if (fromX >= 0 && fromX < picture.width && fromY >= 0 && fromY < picture.height)
                std::copy_n(zovRow(&picture, int(fromY)) + 4 * fromX, channels, line + channels * (x - frame.left));
        }
    }
}

int PictPlayer::drawBits(int opcode)
{
    const PixMap map = readPixMap(opcode >= DirectBitsRect);
    const Rect source = Rect::read(&in), target = Rect::read(&in);
    in.skip(2);
    if (opcode % 2) // with a mask region
        in.skip(std::max<int>(in.be16(), 2) - 2);
    ZovScopedBitmap picture;
    const int status = readPixels(map, opcode >= PackBitsRect, &picture);
    const int left = map.bounds.left, top = map.bounds.top;
    // What follows a JPEG is the note for machines that can't show it.
    if (picture.data && !hasDrawnJpeg)
        draw(picture, { source.top - top, source.left - left, source.bottom - top, source.right - left }, target);
    return status;
}

int PictPlayer::drawCompressed()
{
    ByteReader data = in.sub(in.be32());
    int32_t matrix[9];
    data.skip(2);
    std::generate_n(matrix, 9, [&data] { return int32_t(data.be32()); });
    const std::string_view bytes(reinterpret_cast<const char *>(data.current()), data.left());
    const size_t start = bytes.find("\xFF\xD8\xFF");
    if (start == bytes.npos)
        return ZOV_OK;

    const ZovStreamPtr stream(zovOpenMemoryStream(bytes.data() + start, bytes.size() - start));
    const auto readJpeg
        = [](ZOV_STREAM *from, ZOV_LOAD_CONTEXT *inner) { return zovReadJpeg(from, inner, nullptr, 0); };
    ZovScopedBitmap picture;
    if (!stream || zovLoadWithReader(stream.get(), readJpeg, &picture, nullptr)
        || zovChangeColorDepth(&picture, nullptr, ZOV_TO_RGBA))
        return ZOV_CORRUPT;
    // The matrix has 16 bits of fraction.
    const auto place = [](int side, int32_t scale, int32_t offset) {
        return int(std::clamp<int64_t>((int64_t(side) * scale + offset + 0x8000) >> 16, INT16_MIN, INT16_MAX));
    };
    draw(picture, { 0, 0, picture.height, picture.width },
        { place(0, 0, matrix[7]), place(0, 0, matrix[6]), place(picture.height, matrix[4], matrix[7]),
            place(picture.width, matrix[0], matrix[6]) });
    hasDrawnJpeg = true;
    return ZOV_OK;
}

int PictPlayer::skipPattern()
{
    constexpr int ofPixels = 1;
    const int type = in.be16();
    in.skip(type == ofPixels ? 8 : 14);
    ZovScopedBitmap pattern;
    return type == ofPixels ? readPixels(readPixMap(false), true, &pattern) : ZOV_OK;
}

void PictPlayer::skipArguments(int opcode)
{
    static const uint8_t firstSizes[] = { 0, 0, 8, 2, 1, 2, 4, 4, 2, 8, 8, 4, 4, 2, 4, 4, 8, 1, 0, 0, 0, 2, 2, 0, 0, 0,
        6, 6, 0, 6, 0, 6, 8, 4, 6, 2 };
    const bool sameShape = opcode & 8;
    if (opcode == 0x01 || (opcode >= 0x70 && opcode < 0x90 && !sameShape)) {
        in.skip(std::max<int>(in.be16(), 2) - 2); // a region or polygon, whose size counts itself
    } else if (opcode < int(sizeof firstSizes)) {
        in.skip(firstSizes[opcode]);
    } else if (opcode >= 0x28 && opcode <= 0x2B) {
        in.skip(opcode == 0x28 ? 4 : opcode == 0x2B ? 2 : 1);
        in.skip(in.u8()); // a text
    } else if (opcode >= 0x30 && opcode < 0x70) {
        in.skip((sameShape ? 0 : 8) + (opcode >= 0x60 ? 4 : 0));
    } else if (opcode == 0xA0 || opcode == 0xA1) {
        in.skip(2);
        in.skip(opcode == 0xA1 ? in.be16() : 0); // a comment
    } else if (opcode < 0x30 || (opcode >= 0x90 && opcode < 0xB0)) {
        in.skip(in.be16());
    } else if ((opcode >= 0xD0 && opcode < 0x100) || opcode >= 0x8100) {
        in.skip(in.be32());
    } else if (opcode >= 0x100 && opcode < 0x8000) {
        in.skip(2 * (opcode >> 8));
    }
}

static bool drawsBits(int opcode)
{
    return opcode == BitsRect || opcode == BitsRect + 1 || (opcode >= PackBitsRect && opcode <= DirectBitsRect + 1);
}

static bool setsPattern(int opcode)
{
    return opcode >= 0x12 && opcode <= 0x14;
}

int PictPlayer::nextOpcode()
{
    if (in.atEnd())
        return EndOfPicture;
    in.skip(wideOpcodes ? in.offset() % 2 : 0);
    return wideOpcodes ? in.be16() : in.u8();
}

// Paint programs write one pixel map, and only they give it transparency.
bool PictPlayer::beginsWithAlpha()
{
    for (int opcode; (opcode = nextOpcode()) != EndOfPicture && !setsPattern(opcode); skipArguments(opcode)) {
        if (drawsBits(opcode))
            return opcode >= DirectBitsRect && readPixMap(true).hasAlpha();
    }
    return false;
}

int PictPlayer::perform(int opcode)
{
    if (drawsBits(opcode))
        return drawBits(opcode);
    if (opcode == CompressedQuickTime)
        return drawCompressed();
    if (setsPattern(opcode))
        return skipPattern();
    skipArguments(opcode);
    return ZOV_OK;
}

int PictPlayer::play()
{
    const int channels = ctx->bitmap.bytesPerPixel;
    for (int y = 0; y < frame.height(); ++y) {
        uint8_t *line = zovLoadDirectRow(ctx, y);
        for (int i = 0; i < channels * frame.width(); ++i)
            line[i] = channels == 4 && i % 4 == 3 ? 0 : 255;
    }
    for (int opcode; (opcode = nextOpcode()) != EndOfPicture;) {
        if (int status = perform(opcode))
            return status;
        if (int status = zovLoadProgress(ctx, 0))
            return status;
    }
    if (!hasDrawn)
        return zovLoadRefuse(ctx, "PICT : a drawing without pixels");
    return in.ok() ? ZOV_OK : ZOV_READ_ERROR;
}

// With or without the 512 bytes that applications keep for themselves.
static std::optional<ByteReader> findPicture(const ZovBuffer &file)
{
    for (const size_t offset : { 512, 0 }) {
        ByteReader in(file.data(), file.size());
        if (in.seek(offset + 10) && (in.match("\x11\x01") || in.match({ "\0\x11\x02\xFF", 4 })) && in.seek(offset))
            return in;
    }
    return std::nullopt;
}

int zovReadPict(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    ZovBuffer file;
    if (int status = zovReadRest(stream, &file))
        return status;
    std::optional<ByteReader> in = findPicture(file);
    if (!in)
        return ZOV_NOT_THIS_FORMAT;
    in->skip(2);
    Rect frame = Rect::read(&*in);
    const bool wideOpcodes = in->be16() == 0x11;
    in->skip(wideOpcodes ? 2 : 0);

    // The extended header has the picture's own resolution and its size in that.
    ZOV_IMAGE_HEADER header = zovImageHeader(0, 0, 24, "Macintosh PICT");
    if (ByteReader extended = *in;
        wideOpcodes && extended.be16() == HeaderOp && extended.be16() == 0xFFFE && extended.skip(2)) {
        header.xDpi = int(extended.be32() >> 16);
        header.yDpi = int(extended.be32() >> 16);
        if (const Rect own = Rect::read(&extended); !own.isEmpty())
            frame = own;
    }
    header.width = frame.width();
    header.height = frame.height();
    header.compression = ZOV_COMPRESSION_RLE;
    if (PictPlayer(*in, wideOpcodes, frame, ctx).beginsWithAlpha()) {
        header.bitCount = 32;
        header.flags = ZOV_LINE_ALPHA_MAY_BE_UNUSED;
    }
    // The page is painted white at once, and a few bytes may claim a huge one.
    if (int64_t(frame.width()) * frame.height() > (1 << 22) + 1024 * int64_t(file.size()))
        return zovLoadRefuse(ctx, "PICT : Bad picture's size !");
    if (int status = zovLoadBegin(ctx, &header))
        return status;
    const int status = PictPlayer(*in, wideOpcodes, frame, ctx).play();
    zovLoadEnd(ctx);
    return status;
}

static const ZOV_FORMAT rows[] = {
    { "pict", "Macintosh PICT", "pct,pict", 0, zovReadPict },
};
static const ZovFormatFamily family(rows);
