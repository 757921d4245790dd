// Takes a block of bytes from outside apart. Past the end every read gives 0 and is remembered,
// so one ok() covers all that was read. The bytes stay the caller's.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

class ByteReader {
public:
    ByteReader() = default;
    ByteReader(const void *data, size_t size)
        : begin(static_cast<const uint8_t *>(data))
        , pos(begin)
        , end(data ? begin + size : begin)
    {
    }

    bool ok() const { return !failed; }
    bool atEnd() const { return pos == end; }
    size_t size() const { return size_t(end - begin); }
    size_t offset() const { return size_t(pos - begin); }
    size_t left() const { return size_t(end - pos); }
    const uint8_t *current() const { return pos; }

    bool seek(uint64_t offset)
    {
        pos = begin;
        return skip(offset);
    }

    bool skip(uint64_t count)
    {
        if (count > left()) {
            pos = end;
            failed = true;
            return false;
        }
        pos += count;
        return true;
    }

    // The next bytes where they lie, or null when fewer are left.
    const uint8_t *take(uint64_t count)
    {
        const uint8_t *start = pos;
        return skip(count) ? start : nullptr;
    }

    // A reader of the next bytes alone, with the same byte order.
    ByteReader sub(uint64_t count)
    {
        const uint8_t *start = pos;
        const bool whole = skip(count);
        ByteReader part(start, whole ? size_t(count) : 0);
        part.failed = !whole;
        part.bigEndian = bigEndian;
        return part;
    }

    // Gives zeros when fewer bytes are left.
    bool read(void *target, size_t count)
    {
        const uint8_t *start = pos;
        const bool whole = skip(count);
        if (count && whole)
            std::memcpy(target, start, count);
        else if (count)
            std::memset(target, 0, count);
        return whole;
    }

    // Steps over the signature if it stands here. A mismatch is no failure.
    bool match(std::string_view signature)
    {
        if (std::string_view(reinterpret_cast<const char *>(pos), left()).substr(0, signature.size()) != signature)
            return false;
        pos += signature.size();
        return true;
    }

    // The text up to the next zero byte, which is stepped over too.
    std::string_view cString()
    {
        const std::string_view rest(reinterpret_cast<const char *>(pos), left());
        const std::string_view text = rest.substr(0, rest.find('\0'));
        skip(text.size() + 1);
        return text;
    }

    uint8_t u8()
    {
        if (pos < end)
            return *pos++;
        failed = true;
        return 0;
    }

    uint16_t le16() { return uint16_t(number<2>(false)); }
    uint16_t be16() { return uint16_t(number<2>(true)); }
    uint32_t le24() { return uint32_t(number<3>(false)); }
    uint32_t be24() { return uint32_t(number<3>(true)); }
    uint32_t le32() { return uint32_t(number<4>(false)); }
    uint32_t be32() { return uint32_t(number<4>(true)); }
    uint64_t le64() { return number<8>(false); }
    uint64_t be64() { return number<8>(true); }

    // For formats whose files name their byte order; little-endian at first.
    void setBigEndian(bool big) { bigEndian = big; }
    bool isBigEndian() const { return bigEndian; }
    uint16_t u16() { return uint16_t(number<2>(bigEndian)); }
    uint32_t u32() { return uint32_t(number<4>(bigEndian)); }
    uint64_t u64() { return number<8>(bigEndian); }

private:
    template <int Bytes>
    uint64_t number(bool big)
    {
        const uint8_t *start = pos;
        if (!skip(Bytes))
            return 0;
        uint64_t value = 0;
        for (int i = 0; i < Bytes; ++i)
            value = value << 8 | start[big ? i : Bytes - 1 - i];
        return value;
    }

    const uint8_t *begin = nullptr;
    const uint8_t *pos = nullptr;
    const uint8_t *end = nullptr;
    bool failed = false;
    bool bigEndian = false;
};
