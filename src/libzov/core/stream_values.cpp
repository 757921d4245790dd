// Numbers and texts in streams.
#include "libzov/core/bytereader.h"
#include "libzov/core/stream.h"
#include "libzov/core/zovtypes.h"

#include <algorithm>
#include <cstdarg>

// The buffer starts as zeros, so a short read still decodes. If only the bytes 01 02 are left,
// le32 gives 0x00000201 and be32 gives 0x01020000. A caller that must tell such a number from a
// complete one passes whole.
template <typename Number>
static Number readNumber(ZOV_STREAM *stream, Number (ByteReader::*decode)(), bool *whole = nullptr)
{
    uint8_t bytes[sizeof(Number)] = {};
    const size_t got = zovRead(bytes, 1, sizeof bytes, stream);
    if (whole)
        *whole = got == sizeof bytes;
    ByteReader in(bytes, sizeof bytes);
    return (in.*decode)();
}

uint16_t zovReadWordLE(ZOV_STREAM *stream)
{
    return readNumber(stream, &ByteReader::le16);
}

uint16_t zovReadWordBE(ZOV_STREAM *stream)
{
    return readNumber(stream, &ByteReader::be16);
}

uint32_t zovReadLongLE(ZOV_STREAM *stream)
{
    return readNumber(stream, &ByteReader::le32);
}

uint32_t zovReadLongBE(ZOV_STREAM *stream)
{
    return readNumber(stream, &ByteReader::be32);
}

uint64_t zovReadQword(ZOV_STREAM *stream)
{
    return readNumber(stream, &ByteReader::le64);
}

int zovReadFloatLE(ZOV_STREAM *stream, float *value)
{
    bool whole;
    const uint32_t bits = readNumber(stream, &ByteReader::le32, &whole);
    std::memcpy(value, &bits, sizeof bits);
    return whole ? ZOV_OK : ZOV_READ_ERROR;
}

// EOF is negative and getc answers 128 to 255 for high bytes, so both fail here and end the loops
// that use this.
static bool isPrintable(int c)
{
    return c >= ' ' && c < 127;
}

static int firstAfterBlanks(ZOV_STREAM *stream)
{
    int c;
    do
        c = std::getc(stream->file);
    while (c == ' ' || c == '\t' || c == '\r' || c == '\n');
    return c;
}

char *zovReadLine(char *buffer, int length, ZOV_STREAM *stream)
{
    int count = 0;
    int c = 0;
    // Only the very first character can be a line feed that is skipped. Of two in a row, the
    // second is stored and ends the line. Carriage returns are dropped anywhere and take no room
    // in the buffer.
    for (bool atStart = true; count < length - 1; atStart = false) {
        c = std::getc(stream->file);
        if (c == '\r' || (c == '\n' && atStart))
            continue;
        if (c == '\n' || c == '\t' || isPrintable(c))
            buffer[count++] = char(c);
        if (c != '\t' && !isPrintable(c))
            break;
    }
    if (length > 0)
        buffer[count] = 0;
    // A lone line feed counts as one character and gives null. So does reaching the end of the
    // file, even with text in the buffer.
    return c == EOF || count < 2 ? nullptr : buffer;
}

int zovReadDecimal(ZOV_STREAM *stream, int *value)
{
    constexpr int maxDigits = 63;
    int64_t number = 0;
    int c = firstAfterBlanks(stream);
    for (int digits = 0; digits < maxDigits && c >= '0' && c <= '9'; ++digits) {
        // Clamping at each step keeps the product far inside 64 bits, however many digits follow:
        // 9999999999 gives 2147483647.
        number = std::min<int64_t>(number * 10 + (c - '0'), INT32_MAX);
        c = std::getc(stream->file);
    }
    *value = int(number);
    // The character behind the number has been consumed. A number that ends exactly at the end of
    // the file sets the value but answers 0.
    return c != EOF;
}

int zovReadToken(ZOV_STREAM *stream, char *buffer, int length, int delimiter)
{
    int count = 0;
    int c = firstAfterBlanks(stream);
    // The character that stops the loop is consumed too, be it the delimiter or, with a full
    // buffer, the next one of the token. Blanks inside a token are kept unless the delimiter is
    // one.
    for (; count < length - 1 && isPrintable(c) && c != delimiter; c = std::getc(stream->file))
        buffer[count++] = char(c);
    if (length > 0)
        buffer[count] = 0;
    return c != EOF;
}

static bool writeNumber(uint32_t value, int size, bool bigEndian, ZOV_STREAM *stream)
{
    uint8_t bytes[4];
    // For 0x1234 in two bytes, big-endian, the first round puts 0x34 at index 1 and the second
    // 0x12 at index 0. The size must not exceed 4.
    for (int i = 0; i < size; ++i)
        bytes[bigEndian ? size - 1 - i : i] = uint8_t(value >> 8 * i);
    return zovWrite(bytes, size, stream);
}

void zovWriteWordLE(uint16_t value, ZOV_STREAM *stream)
{
    writeNumber(value, 2, false, stream);
}

void zovWriteWordBE(uint16_t value, ZOV_STREAM *stream)
{
    writeNumber(value, 2, true, stream);
}

void zovWriteLongLE(uint32_t value, ZOV_STREAM *stream)
{
    writeNumber(value, 4, false, stream);
}

void zovWriteLongBE(uint32_t value, ZOV_STREAM *stream)
{
    writeNumber(value, 4, true, stream);
}

int zovWriteFloatBE(float value, ZOV_STREAM *stream)
{
    uint32_t bits;
    std::memcpy(&bits, &value, sizeof bits);
    return writeNumber(bits, 4, true, stream) ? ZOV_OK : ZOV_READ_ERROR;
}

void zovWriteString(ZOV_STREAM *stream, const char *text)
{
    std::fputs(text, stream->file);
}

void zovPrintf(ZOV_STREAM *stream, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::vfprintf(stream->file, format, arguments);
    va_end(arguments);
}
