/*
 * Turns fax-coded bits into rows of pixels. The codes of a row become a list of the columns where
 * the colour changes, beginning with white, and the black stretches between them are then painted
 * over a white row. This list and that of the row above lie in the context and swap places after
 * each row, because two-dimensional codes are given relative to the row above. The bit buffer lies
 * in the context too. It has to be set up once by zovFaxInitState; the strip and page decoders
 * then reset it themselves before they read.
 */
#include "libzov/core/pixellayout.h"
#include "libzov/formats/tiff/ccitt.h"
#include "libzov/formats/tiff/ccittcodes.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

enum class Coding { Rle, Group3, Group3TwoD, Group4 };
enum Meaning : uint8_t { Invalid, Terminating, MakeUp, EndOfLine, Pass, Horizontal, Vertical, Extension };

// What a table tells about the next bits. The length is that of the code itself, not of the bits
// looked at; the value is a run length or, for vertical codes, a shift from -3 to 3.
struct Entry {
    Meaning meaning;
    uint8_t length;
    int16_t value;
};

constexpr int runBits = 13, modeBits = 7, endOfLineZeros = 11;
// Behind a row's changes stands its width a few times, so that a search needs no other limit.
constexpr int sentinels = 4;

struct Tables {
    Tables()
    {
        for (int colour = 0; colour < 2; colour++) {
            // The first 64 codes end a run of 0 to 63 pixels. The others stand for multiples of
            // 64: index 64 gives 64, index 65 gives 128.
            for (int i = 0; i < faxRunCodeCount; i++)
                enter(runs[colour], runBits, faxRunCodes[colour][i], i < 64 ? Terminating : MakeUp,
                    i < 64 ? i : (i - 63) * 64);
            // Eleven zeros leave two of the 13 bits free, so this fills the first four entries.
            enter(runs[colour], runBits, { endOfLineZeros, 0 }, EndOfLine, 0);
        }
        for (int i = 0; i < 7; i++)
            enter(modes, modeBits, faxVerticalCodes[i], Vertical, i - 3);
        enter(modes, modeBits, faxPassCode, Pass, 0);
        enter(modes, modeBits, faxHorizontalCode, Horizontal, 0);
        enter(modes, modeBits, faxExtensionCode, Extension, 0);
        // Seven zeros are all that this table can see of an end-of-line code; takeEndOfLine then
        // removes all eleven.
        enter(modes, modeBits, { modeBits, 0 }, EndOfLine, 0);
    }

    static void enter(Entry *table, int tableBits, FaxCode code, Meaning meaning, int value)
    {
        // Every index that begins with the code gets the same entry, so one look-up finds a code
        // of any length. In the table of 7 bits a code of 4 bits leaves 3 spare and fills 8
        // neighbouring entries.
        const int spare = tableBits - code.length;
        std::fill_n(table + (code.bits << spare), 1 << spare, Entry{ meaning, code.length, int16_t(value) });
    }

    Entry runs[2][1 << runBits] = {};
    Entry modes[1 << modeBits] = {};
};

const Tables &tables()
{
    // Built at the first call and shared by all decoders, which only read it.
    static const Tables instance;
    return instance;
}

class RowDecoder {
public:
    RowDecoder(ZOV_TIFF_CONTEXT *context, const uint8_t *data, size_t size)
        : state(*context)
        , next(data)
        , end(data + size)
    {
    }

    bool ended() const { return exhausted; }
    // The row's end-of-line code stood right at its beginning.
    bool rowWasEmpty() const { return position == 0; }
    // The row's codes were right and filled it, or as much of it as those of the row above: chance rarely does that.
    bool rowWasSound() const { return !isBroken && (position == state.rowWidth || position == positionAbove); }

    // Reads one row's codes into the list of changes, then paints the row. Each row is painted,
    // even when the data ends within it; the callers find out by ended() whether to count it.
    void decodeRow(Coding coding, uint8_t *row)
    {
        positionAbove = position;
        count = position = 0;
        isBroken = false;
        if (coding == Coding::Group3 || coding == Coding::Group3TwoD)
            findRowStart();
        // After the end-of-line code a set bit announces a one-dimensional row, a clear one a row
        // that refers to the one above.
        if (coding == Coding::Group4 || (coding == Coding::Group3TwoD && !take(1)))
            readTwoDimensional();
        else
            while (position < state.rowWidth && readRun()) {}
        // Rows of this coding begin at a byte. Bits are loaded in whole bytes, so the remainder by
        // 8 is what is left of the byte begun.
        if (coding == Coding::Rle)
            drop(state.bitsAvailable % 8);

        int32_t *changes = state.currentChanges;
        // An odd count means that a black run is still open. It is closed where reading stopped,
        // and the rest stays white.
        if (count % 2 && position < state.rowWidth)
            changes[count++] = position;
        // Room is just enough: addChange stops at width + 3 entries, the line above may add one,
        // and these four fill the list of width + 8.
        std::fill_n(changes + count, sentinels, state.rowWidth);
        memset(row, 0xFF, state.bytesPerRow);
        for (int i = 0; i < count; i += 2)
            blacken(row, changes[i], changes[i + 1]);
        // The row just read becomes the reference for the next one.
        std::swap(state.currentChanges, state.referenceChanges);
    }

private:
    // Missing bits read as zeros; asking when none is left is the end of the data.
    uint32_t peek(int wanted)
    {
        // The unread bits stand at the top of the word. With 5 of them left the next byte is
        // shifted by 19 and lands right below. At most 13 bits are wanted, so the shift never
        // becomes negative.
        while (state.bitsAvailable < wanted) {
            if (next == end) {
                exhausted |= state.bitsAvailable == 0;
                break;
            }
            state.bits |= uint32_t(state.bitOrder[*next++]) << (24 - state.bitsAvailable);
            state.bitsAvailable += 8;
        }
        return state.bits >> (32 - wanted);
    }

    void drop(int bits)
    {
        exhausted |= bits > state.bitsAvailable;
        state.bits <<= bits;
        state.bitsAvailable = std::max(state.bitsAvailable - bits, 0);
    }

    uint32_t take(int bits)
    {
        const uint32_t value = peek(bits);
        drop(bits);
        return value;
    }

    // Zeros that are not really there are no end-of-line code, but the end of the data.
    void takeEndOfLine()
    {
        peek(endOfLineZeros);
        exhausted |= state.bitsAvailable < endOfLineZeros;
        drop(endOfLineZeros);
        state.endOfLine = true;
    }

    void findRowStart()
    {
        // Skips what is left of a damaged row until eleven zeros come up. At the end of the data
        // peek gives zeros, which ends this loop; the next one then stops by `exhausted`. That
        // loop also passes fill bits, which are further zeros before the closing 1.
        while (!state.endOfLine && peek(endOfLineZeros) != 0)
            drop(1);
        while (!take(1) && !exhausted) {}
        state.endOfLine = false;
    }

    // False when the list is full, which only runs of no length can bring about.
    bool addChange(int place)
    {
        isBroken |= place > state.rowWidth;
        position = std::min(place, state.rowWidth);
        state.currentChanges[count++] = position;
        return count < state.rowWidth + 3;
    }

    bool readRun()
    {
        for (int run = 0;;) {
            // Colours alternate from white, so the parity of the count tells which table to use.
            const Entry entry = lookUp.runs[count % 2][peek(runBits)];
            if (entry.meaning == EndOfLine)
                takeEndOfLine();
            if (entry.meaning != Terminating && entry.meaning != MakeUp) {
                isBroken |= entry.meaning == Invalid;
                // Half a code before the end is the end too.
                exhausted |= entry.meaning == Invalid && state.bitsAvailable < runBits;
                // Without an end-of-line code to look for, only this gets the decoder further.
                if (entry.meaning == Invalid && state.compression == TiffCompression::CcittRle)
                    drop(1);
                return false;
            }
            drop(entry.length);
            // Capped at the width, so that a long series of make-up codes cannot overflow the sum.
            run = std::min(run + entry.value, state.rowWidth);
            if (entry.meaning == Terminating)
                return addChange(position + run);
        }
    }

    // Follows the row above with `index`, whose parity stays that of `count`: even entries turn to
    // black, odd ones to white.
    void readTwoDimensional()
    {
        const int32_t *above = state.referenceChanges;
        const int width = state.rowWidth;
        // `index` is that of the next change above to the other colour.
        for (int index = 0, passed = -1; position < width; passed = position) {
            // Only changes right of the position count, except at the start of the row, where -1
            // lets a change in column 0 count too. The sentinels end the search, as the position
            // is still below the width.
            while (above[index] <= passed)
                index += 2;
            const Entry entry = lookUp.modes[peek(modeBits)];
            if (entry.meaning == EndOfLine)
                takeEndOfLine();
            else
                drop(entry.length);
            if (entry.meaning == Vertical) {
                const int place = above[index] + entry.value;
                if (place < position || !addChange(place))
                    return;
                // The colour has changed, so the parity must too. A step forward could miss a
                // change: with 10, 12, 14 and 16 above and white at position 10, a shift of -3
                // from 14 leads to 11, and the next change is 12, not 16. The loop above moves on
                // if the step back was too far.
                index += index ? -1 : 1;
            } else if (entry.meaning == Pass) {
                // The run goes on beneath the end of the run above, so no change is entered and
                // the colour stays.
                position = above[index + 1];
            } else if (entry.meaning == Horizontal) {
                if (!readRun() || !readRun())
                    return;
            } else {
                exhausted |= entry.meaning == Invalid && state.bitsAvailable < modeBits;
                position = exhausted ? position : width;
                return;
            }
        }
    }

    static void blacken(uint8_t *row, int from, int to)
    {
        if (from >= to)
            return;
        const int first = from / 8, last = (to - 1) / 8;
        // The masks cover the pixels from `from` on and those up to `to`. From 3 to 6 they are
        // 0x1F and 0xFC, together 0x1C, which is pixels 3, 4 and 5.
        const uint8_t head = uint8_t(0xFF >> from % 8), tail = uint8_t(0xFF00 >> ((to - 1) % 8 + 1));
        if (first == last) {
            row[first] &= uint8_t(~(head & tail));
            return;
        }
        row[first] &= uint8_t(~head);
        memset(row + first + 1, 0, last - first - 1);
        row[last] &= uint8_t(~tail);
    }

    const Tables &lookUp = tables();
    ZOV_TIFF_CONTEXT &state;
    const uint8_t *next;
    const uint8_t *end;
    // Never cleared again, so a decoder serves for one run through its data.
    bool exhausted = false;
    int count = 0;
    int position = 0, positionAbove = 0;
    bool isBroken = false;
};

} // namespace

const uint8_t *zovGetBitReverseTable(int reverse)
{
    // The first half holds the reversed bytes, the second each byte as it is, so that peek can
    // look up both bit orders in the same way.
    static constexpr auto table = [] {
        std::array<uint8_t, 512> bytes = {};
        for (int i = 0; i < 256; i++) {
            bytes[i] = zovReversedBits(uint8_t(i));
            bytes[256 + i] = uint8_t(i);
        }
        return bytes;
    }();
    return table.data() + (reverse ? 0 : 256);
}

int zovFaxInitState(ZOV_TIFF_CONTEXT *state)
{
    if (state->rowWidth < 1 || state->rowWidth > 8 * ZOV_MAX_SIDE || state->bytesPerRow < (state->rowWidth + 7) / 8)
        return ZOV_NO_MEMORY;
    const size_t length = size_t(state->rowWidth) + 4 + sentinels;
    state->changeBuffer = static_cast<int32_t *>(calloc(2 * length, sizeof(int32_t)));
    if (!state->changeBuffer)
        return ZOV_NO_MEMORY;
    // These two swap with each row, so only changeBuffer keeps the address to be freed.
    state->currentChanges = state->changeBuffer;
    state->referenceChanges = state->changeBuffer + length;
    zovFaxResetState(state);
    return 0;
}

void zovFaxResetState(ZOV_TIFF_CONTEXT *state)
{
    state->bits = 0;
    state->bitsAvailable = 0;
    state->endOfLine = false;
    state->bitOrder = zovGetBitReverseTable(state->fillOrder == 2);
    // A list without changes stands for a white row, which is what the first row refers to.
    std::fill_n(state->referenceChanges, sentinels, state->rowWidth);
}

void zovFaxFreeState(ZOV_TIFF_CONTEXT *state)
{
    free(state->changeBuffer);
    state->changeBuffer = state->currentChanges = state->referenceChanges = nullptr;
}

static Coding codingOf(const ZOV_TIFF_CONTEXT &state)
{
    if (state.compression == TiffCompression::Group3)
        return state.t4Options & 1 ? Coding::Group3TwoD : Coding::Group3;
    return state.compression == TiffCompression::Group4 ? Coding::Group4 : Coding::Rle;
}

int zovFaxDecodeStrip(const uint8_t *data, size_t size, uint8_t *rows, int count, ZOV_TIFF_CONTEXT *state)
{
    zovFaxResetState(state);
    RowDecoder decoder(state, data, size);
    for (int y = 0; y < count; y++) {
        decoder.decodeRow(codingOf(*state), rows + ptrdiff_t(y) * state->bytesPerRow);
        // The row in which the data ran out is written but not counted.
        if (decoder.ended())
            return y;
    }
    return count;
}

int zovFaxDecodePage(
    const uint8_t *data, size_t size, uint8_t *rows, int count, ZOV_TIFF_CONTEXT *state, bool *ended, int *soundRows)
{
    constexpr int mostEmptyRows = 3;
    zovFaxResetState(state);
    RowDecoder decoder(state, data, size);
    int emptyRows = 0;
    *soundRows = 0;
    *ended = false;
    for (int y = 0; y < count; y++) {
        decoder.decodeRow(codingOf(*state), rows + ptrdiff_t(y) * state->bytesPerRow);
        if (decoder.ended()) {
            *ended = emptyRows > 0;
            return y - emptyRows;
        }
        *soundRows += decoder.rowWasSound() && !decoder.rowWasEmpty();
        // Empty rows count only in sequence and only in Group 3; a row with content starts the
        // count anew.
        emptyRows = decoder.rowWasEmpty() && state->compression == TiffCompression::Group3 ? emptyRows + 1 : 0;
        // If rows 100 to 103 are empty, the fourth ends the page at y = 103, and 103 + 1 - 4
        // leaves 100 rows.
        if (emptyRows > mostEmptyRows) {
            *ended = true;
            return y + 1 - emptyRows;
        }
    }
    return count;
}
