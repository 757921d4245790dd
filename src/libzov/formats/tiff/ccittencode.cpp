/*
 * Codes rows of pixels as fax data and writes them to a stream bit by bit. Each row is cut into
 * runs of one colour, or described by how its changes lie to those of the row before, of which the
 * encoder keeps a copy. zovFaxEncoderBegin comes first, then for each strip a reset, the rows and
 * a flush, and zovFaxWriteRtc at the end frees the copy.
 */
#include "libzov/formats/tiff/ccitt.h"
#include "libzov/formats/tiff/ccittcodes.h"

#include <algorithm>
#include <cstring>

static void put(ZOV_FAX_ENCODER *encoder, FaxCode code)
{
    // Bits already written stay above the pending ones and are cut off by the cast. With 5 bits
    // pending, a code of 6 makes 11: the upper 8 are written and 3 remain.
    encoder->pendingBits = encoder->pendingBits << code.length | code.bits;
    for (encoder->pendingCount += code.length; encoder->pendingCount >= 8; encoder->pendingCount -= 8)
        putc_unlocked(uint8_t(encoder->pendingBits >> (encoder->pendingCount - 8)), encoder->stream->file);
}

static void padByte(ZOV_FAX_ENCODER *encoder)
{
    // With 3 bits pending this adds 5 zeros, with none it adds nothing.
    put(encoder, { uint8_t(-encoder->pendingCount & 7), 0 });
}

static void putRun(ZOV_FAX_ENCODER *encoder, int colour, int run)
{
    const int longestMakeUp = 2560;
    // Stops below 2624, so that run / 64 is at most 40 and the index below at most that of the
    // last code. A run of 2700 becomes 2560, 128 and 12.
    for (; run >= longestMakeUp + 64; run -= longestMakeUp)
        put(encoder, faxRunCodes[colour][faxRunCodeCount - 1]);
    if (run >= 64)
        put(encoder, faxRunCodes[colour][63 + run / 64]);
    // Needed even when nothing is left, because only this code ends a run.
    put(encoder, faxRunCodes[colour][run % 64]);
}

// The first pixel from `start` on that has not this colour, or the width.
static int findChange(const uint8_t *row, int start, int width, int colour)
{
    const uint8_t same = colour ? 0xFF : 0;
    for (int x = start; x < width; x = (x | 7) + 1) {
        // The shift drops the pixels before x, and the leading zeros then count those of the same
        // colour. From x = 1 in 0x10 the shifted byte is 0x20, with 26 zeros in 32 bits, which
        // gives pixel 3. The minimum keeps padding bits out.
        if (const unsigned other = uint8_t((row[x / 8] ^ same) << x % 8))
            return std::min(x + __builtin_clz(other) - 24, width);
    }
    return width;
}

static void putOneDimensional(ZOV_FAX_ENCODER *encoder, const uint8_t *row)
{
    const int width = encoder->pixelsPerRow;
    // A row that begins with black gets a white run of 0 first, as readers expect white.
    for (int x = 0, colour = 0; x < width; colour ^= 1) {
        const int change = findChange(row, x, width, colour);
        putRun(encoder, colour, change - x);
        x = change;
    }
}

// a0 to b2 are the changing elements as T.4 names them.
static void putTwoDimensional(ZOV_FAX_ENCODER *encoder, const uint8_t *row)
{
    const int width = encoder->pixelsPerRow;
    const uint8_t *above = encoder->referenceRow;
    // Only here may a change in column 0 count; later ones must lie right of a0.
    int b1 = findChange(above, 0, width, 0);
    for (int a0 = 0, colour = 0; a0 < width;) {
        const int a1 = findChange(row, a0, width, colour), b2 = findChange(above, b1, width, !colour);
        if (b2 < a1) {
            put(encoder, faxPassCode);
            a0 = b2;
        } else if (std::abs(a1 - b1) <= 3) {
            put(encoder, faxVerticalCodes[3 + a1 - b1]);
            a0 = a1;
            colour ^= 1;
        } else {
            const int a2 = findChange(row, a1, width, !colour);
            put(encoder, faxHorizontalCode);
            putRun(encoder, colour, a1 - a0);
            putRun(encoder, !colour, a2 - a1);
            a0 = a2;
        }
        // The inner search leaves the run of the other colour at a0, if there is one, and the
        // outer finds where the next one begins.
        b1 = findChange(above, findChange(above, a0, width, !colour), width, colour);
    }
}

static bool nextIsOneDimensional(const ZOV_FAX_ENCODER *encoder)
{
    // With two-dimensional coding the first two rows after a reset still stand on their own.
    return encoder->compression != TiffCompression::Group4 && (!(encoder->group3Options & 1) || encoder->rowsCoded < 2);
}

static void putEndOfLine(ZOV_FAX_ENCODER *encoder)
{
    put(encoder, faxEndOfLineCode);
    // The tag bit describes the row that follows, so this must run before rowsCoded is increased.
    if (encoder->group3Options & 1)
        put(encoder, { 1, nextIsOneDimensional(encoder) });
}

int zovFaxEncoderBegin(ZOV_STREAM *stream, ZOV_FAX_ENCODER *encoder)
{
    encoder->stream = stream;
    encoder->withoutRtc = true;
    // Keeps tag bits out of the end-of-line codes that close a Group 4 strip.
    if (encoder->compression == TiffCompression::Group4)
        encoder->group3Options = 0;
    encoder->referenceRow = static_cast<uint8_t *>(calloc(1, encoder->bytesPerRow));
    return encoder->referenceRow ? 0 : ZOV_NO_MEMORY;
}

void zovFaxEncoderResetLine(ZOV_FAX_ENCODER *encoder)
{
    // Pending bits are dropped here, so the strip before has to be flushed first.
    encoder->pendingCount = 0;
    encoder->rowsCoded = 0;
    memset(encoder->referenceRow, 0, encoder->bytesPerRow);
}

int zovFaxEncodeLines(const uint8_t *rows, int64_t byteCount, ZOV_FAX_ENCODER *encoder)
{
    // A remainder shorter than a row is not coded.
    for (; byteCount >= encoder->bytesPerRow; byteCount -= encoder->bytesPerRow, rows += encoder->bytesPerRow) {
        if (encoder->compression != TiffCompression::Group4)
            putEndOfLine(encoder);
        if (nextIsOneDimensional(encoder))
            putOneDimensional(encoder, rows);
        else
            putTwoDimensional(encoder, rows);
        memcpy(encoder->referenceRow, rows, encoder->bytesPerRow);
        encoder->rowsCoded++;
    }
    return 0;
}

void zovFaxEncoderFlush(ZOV_FAX_ENCODER *encoder)
{
    // Two end-of-line codes close a Group 4 strip; Group 3 is only filled up to a byte.
    for (int i = 0; i < 2 && encoder->compression == TiffCompression::Group4; i++)
        put(encoder, faxEndOfLineCode);
    padByte(encoder);
}

void zovFaxWriteRtc(ZOV_FAX_ENCODER *encoder)
{
    for (int i = 0; i < 6 && !encoder->withoutRtc; i++)
        putEndOfLine(encoder);
    padByte(encoder);
    free(encoder->referenceRow);
    encoder->referenceRow = nullptr;
}
