/*
 * Turns the stored bytes of one strip or tile into rows of pixels. decode() chooses the way by the
 * context's compression: fax and JPEG data go to their decoders as stored, while the rest first
 * gets its bits put in order. The fax state, the JPEG decoder and the inflater are set up when a
 * strip first needs them and kept for the following strips until the destructor. A damaged strip
 * can still leave a usable part in `out`, and `produced` tells how long it is.
 */
#include "libzov/formats/tiff/tiffdecoder.h"

#include "libzov/formats/common/packbits.h"
#include "libzov/formats/tiff/ccitt.h"
#include "libzov/formats/tiff/tifflzw.h"
#include "platform/trace.h"

#include <algorithm>
#include <libdeflate.h>
#include <zlib.h>

// Callers leave only `slack` bytes behind their buffers, and the LZW decoders work right in these,
// so a larger need there must stop the build.
static_assert(TiffDecoder::slack >= zovLzwSlack);

TiffDecoder::TiffDecoder(const ZOV_TIFF_CONTEXT &context)
    : state(context)
{
}

TiffDecoder::~TiffDecoder()
{
    zovFaxFreeState(&state);
    libdeflate_free_decompressor(inflater);
}

static void zovThunderDecode(ByteReader &in, uint8_t *row, int width)
{
    // No real difference comes near 99, so put() can take it for "no pixel here". That way a code
    // may hold fewer differences than it has room for.
    const int skip = 99;
    static const int small[] = { 0, 1, skip, -1 }, large[] = { 0, 1, 2, 3, skip, -3, -2, -1 };
    int x = 0, value = 0;
    // Pixels have four bits and wrap around: a step of 1 from 15 gives 0. What a code holds beyond
    // the row's width is dropped.
    const auto put = [&](int delta) {
        if (delta == skip || x >= width)
            return;
        value = (value + delta) & 15;
        // The left pixel of a pair sets the whole byte and the right one is added to it, so the
        // row needn't be cleared before.
        row[x / 2] = uint8_t(x % 2 ? row[x / 2] | value : value << 4);
        x++;
    };
    while (x < width && in.ok()) {
        const int code = in.u8();
        switch (code >> 6) {
        case 0:
            for (int i = 0; i < code; i++)
                put(0);
            break;
        case 1:
            for (int shift : { 4, 2, 0 })
                put(small[code >> shift & 3]);
            break;
        case 2:
            for (int shift : { 3, 0 })
                put(large[code >> shift & 7]);
            break;
        default:
            // put() adds `value` again, which leaves the plain four bits: after a 5, the code 0xC9
            // makes a step of 4 and so a 9.
            put((code & 15) - value);
        }
    }
}

int TiffDecoder::decodeByRow(ByteReader in, uint8_t *out, int rows, size_t *produced) const
{
    auto decodeRow = state.photometric == TiffPhotometric::LogL ? zovDecodeLogL : zovDecodeLogLuv32;
    if (state.compression == TiffCompression::ThunderScan)
        decodeRow = zovThunderDecode;
    else if (state.compression == TiffCompression::SgiLog24 && state.photometric == TiffPhotometric::LogLuv)
        decodeRow = zovDecodeLogLuv24;
    for (int y = 0; y < rows; y++) {
        decodeRow(in, out + *produced, state.rowWidth);
        // `in` runs on from row to row, as nothing else tells where a row's code begins. A row
        // that is cut short fails the strip and isn't counted.
        if (!in.ok())
            return ZOV_READ_ERROR;
        *produced += state.bytesPerRow;
    }
    return 0;
}

int TiffDecoder::decodeFax(const uint8_t *data, size_t size, uint8_t *out, int rows, size_t *produced)
{
    if (int status = state.changeBuffer ? 0 : zovFaxInitState(&state))
        return status;
    const int decoded = zovFaxDecodeStrip(data, size, out, rows, &state);
    *produced = size_t(rows) * state.bytesPerRow;
    if (decoded == rows)
        return 0;
    // The row at which decoding stopped stays as it is, and those behind it become white. With 40
    // of 100 rows decoded, row 40 is kept and rows 41 to 99 are filled.
    const size_t done = size_t(decoded + 1) * state.bytesPerRow;
    memset(out + done, 0xFF, *produced - done);
    // Fax programs declare a whole page and send fewer lines.
    return state.compression == TiffCompression::Group3 && !(state.t4Options & 1) ? 0 : ZOV_READ_ERROR;
}

int TiffDecoder::decodeJpeg(const uint8_t *data, size_t size, uint8_t *out, int rows, size_t *produced)
{
    const bool isFirst = !jpeg;
    if (isFirst)
        jpeg = std::make_unique<ZovJpegDecoder>();
    jpeg_decompress_struct &info = jpeg->info;
    const bool ready = jpeg->run([&] {
        info.progress = &watch;
        // The shared tables are a stream without a picture, hence FALSE. libjpeg keeps them in
        // `info`, so the first strip loads them for all.
        if (isFirst && state.jpegTablesSize) {
            jpeg_mem_src(&info, state.jpegTables, state.jpegTablesSize);
            jpeg_read_header(&info, FALSE);
        }
        // Drops what is left of the strip before, whose decoding is never formally finished, but
        // keeps the tables. libjpeg accepts no new header until then.
        jpeg_abort_decompress(&info);
        jpeg_mem_src(&info, data, size);
        jpeg_read_header(&info, TRUE);
    });
    // The last strip may be coded as tall as the others, and all as whole blocks.
    const unsigned tallest = (state.tileWidth ? state.tileLength : state.rowsPerStrip) + 15;
    // Rows of 20 in blocks 16 high come as 32, within the limit of 35. The other conditions keep
    // each row inside its bytesPerRow.
    if (!ready || int(info.image_width) > state.rowWidth || info.image_height > tallest
        || info.num_components * state.rowWidth != state.bytesPerRow)
        return ZOV_READ_ERROR;

    if (state.photometric == TiffPhotometric::YCbCr && info.num_components == 3) {
        info.jpeg_color_space = JCS_YCbCr;
        info.out_color_space = JCS_RGB;
    } else if (info.jpeg_color_space == JCS_YCCK) {
        platform::trace(" JPEG CMYK \n");
    } else {
        // The same unknown space on both sides turns conversion off. Otherwise libjpeg may guess
        // YCbCr for three components and change samples that are RGB already.
        info.jpeg_color_space = info.out_color_space = JCS_UNKNOWN;
    }
    rows = std::min<int>(rows, info.image_height);
    if (int(info.image_width) < state.rowWidth)
        memset(out, 0, size_t(rows) * state.bytesPerRow);
    const bool ok = jpeg->run([&] {
        jpeg_start_decompress(&info);
        zovJpegReadRows(&info, out, state.bytesPerRow, rows);
    });
    *produced = ok ? size_t(rows) * state.bytesPerRow : 0;
    return ok && !jpeg->errors.dataMissing ? 0 : ZOV_READ_ERROR;
}

int TiffDecoder::inflateStrip(const uint8_t *data, size_t size, uint8_t *out, size_t budget, size_t *produced)
{
    if (!inflater && !(inflater = libdeflate_alloc_decompressor()))
        return ZOV_NO_MEMORY;
    // Without a place for the actual size, libdeflate succeeds only if the output fills the budget
    // exactly. Longer and shorter strips both go on to zlib.
    if (libdeflate_zlib_decompress(inflater, data, size, out, budget, nullptr) == LIBDEFLATE_SUCCESS) {
        *produced = budget;
        return 0;
    }
    // Only zlib gives a part: of a damaged strip, or of one that holds more rows than are wanted.
    z_stream stream = {};
    if (inflateInit(&stream) != Z_OK)
        return ZOV_NO_MEMORY;
    stream.next_in = const_cast<uint8_t *>(data);
    stream.avail_in = uInt(std::min<size_t>(size, UINT32_MAX));
    stream.next_out = out;
    stream.avail_out = uInt(std::min<size_t>(budget, UINT32_MAX));
    // The status doesn't matter, only how much came out: a strip of 64 rows of which 10 are wanted
    // stops at a full buffer and counts as a success.
    inflate(&stream, Z_SYNC_FLUSH);
    *produced = stream.next_out - out;
    inflateEnd(&stream);
    return *produced == budget ? 0 : ZOV_READ_ERROR;
}

int TiffDecoder::decode(uint8_t *data, size_t size, uint8_t *out, size_t budget, size_t *produced)
{
    using namespace TiffCompression;
    const int rows = int(budget / state.bytesPerRow);
    *produced = 0;
    if (state.compression == CcittRle || state.compression == Group3 || state.compression == Group4)
        return decodeFax(data, size, out, rows, produced);
    if (state.compression == Jpeg)
        return decodeJpeg(data, size, out, rows, produced);

    if (state.fillOrder == 2) {
        const uint8_t *reversed = zovGetBitReverseTable(true);
        // This changes the caller's buffer, so the same data can't be decoded a second time
        // without being read again.
        std::transform(data, data + size, data, [reversed](uint8_t byte) { return reversed[byte]; });
    }
    switch (state.compression) {
    case None:
        *produced = std::min(size, budget);
        if (out != data)
            memcpy(out, data, *produced);
        break;
    case PackBits: {
        ByteReader codes(data, size);
        *produced = zovUnpackBits(&codes, out, budget);
        break;
    }
    case Lzw:
        // Both forms begin with Clear, 256 in nine bits. With the lowest bit first that is a zero
        // byte and then a set lowest bit; with the highest first, the first byte is 0x80.
        return (size > 1 && data[0] == 0 && (data[1] & 1) ? zovLzwDecodeOld : zovLzwDecode)(
            data, size, out, budget, produced);
    case AdobeDeflate:
    case Deflate:
        return inflateStrip(data, size, out, budget, produced);
    default:
        return decodeByRow({ data, size }, out, rows, produced);
    }
    return *produced == budget ? 0 : ZOV_READ_ERROR;
}
