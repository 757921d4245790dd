// Byte by byte rather than by round tables: it only ever sees a few blocks.
#include "tools/share/rijndael.h"

#include <algorithm>
#include <cstring>

// In the cipher's field, modulo x^8 + x^4 + x^3 + x + 1.
static uint8_t multiply(uint8_t a, uint8_t b)
{
    uint8_t product = 0;
    for (; b; b >>= 1) {
        if (b & 1)
            product ^= a;
        a = uint8_t(a << 1) ^ (a & 0x80 ? 0x1B : 0);
    }
    return product;
}

namespace {

struct SBoxes {
    uint8_t forward[256];
    uint8_t inverse[256];

    SBoxes()
    {
        // 3 generates the field, and 0xF6 is its reciprocal.
        uint8_t value = 1, reciprocal = 1;
        do {
            set(value, reciprocal);
            value = multiply(value, 3);
            reciprocal = multiply(reciprocal, 0xF6);
        } while (value != 1);
        set(0, 0);
    }

    void set(uint8_t value, uint8_t reciprocal)
    {
        const unsigned spread = reciprocal ^ reciprocal << 1 ^ reciprocal << 2 ^ reciprocal << 3 ^ reciprocal << 4;
        forward[value] = uint8_t(spread ^ spread >> 8 ^ 0x63);
        inverse[forward[value]] = value;
    }
};

} // namespace

static const SBoxes &sBoxes()
{
    static const SBoxes boxes;
    return boxes;
}

static void mixColumns(uint8_t *state, int size, const std::array<uint8_t, 4> &factors)
{
    for (uint8_t *column = state; column < state + size; column += 4) {
        uint8_t mixed[4] = {};
        for (int row = 0; row < 4; ++row) {
            for (int i = 0; i < 4; ++i)
                mixed[row] ^= multiply(column[(row + i) % 4], factors[i]);
        }
        std::memcpy(column, mixed, 4);
    }
}

static void xorInto(void *target, const void *source, int size)
{
    for (int i = 0; i < size; ++i)
        static_cast<uint8_t *>(target)[i] ^= static_cast<const uint8_t *>(source)[i];
}

bool CRijndael::makeKey(const char *key, const char *chainBlock, int keyLength, int blockLength)
{
    const auto isAllowed = [](int length) { return length == 16 || length == 24 || length == 32; };
    if (!isAllowed(keyLength) || !isAllowed(blockLength))
        return false;
    blockSize = blockLength;
    rounds = 6 + std::max(keyLength, blockLength) / 4;
    std::memcpy(chain.data(), chainBlock, blockSize);

    std::memcpy(roundKeys.data(), key, keyLength);
    uint8_t roundConstant = 1;
    for (int at = keyLength; at < (rounds + 1) * blockSize; at += 4) {
        uint8_t *word = &roundKeys[at];
        std::memcpy(word, word - 4, 4);
        const bool startsKey = at % keyLength == 0;
        if (startsKey || (keyLength == 32 && at % keyLength == 16))
            std::transform(word, word + 4, word, [](uint8_t byte) { return sBoxes().forward[byte]; });
        if (startsKey) {
            std::rotate(word, word + 1, word + 4);
            word[0] ^= roundConstant;
            roundConstant = multiply(roundConstant, 2);
        }
        xorInto(word, word - keyLength, 4);
    }
    return true;
}

void CRijndael::addRoundKey(Block &state, int round) const
{
    xorInto(state.data(), &roundKeys[round * blockSize], blockSize);
}

// Where the byte comes from that the shifting of the rows brings to this place.
int CRijndael::shiftedIndex(int index) const
{
    const int row = index % 4;
    const int columns = blockSize == 32 && row >= 2 ? row + 1 : row;
    return (index + 4 * columns) % blockSize;
}

void CRijndael::encryptBlock(const char *in, char *out) const
{
    Block state{};
    std::memcpy(state.data(), in, blockSize);
    addRoundKey(state, 0);
    for (int round = 1; round <= rounds; ++round) {
        const Block before = state;
        for (int i = 0; i < blockSize; ++i)
            state[i] = sBoxes().forward[before[shiftedIndex(i)]];
        if (round < rounds)
            mixColumns(state.data(), blockSize, { 2, 3, 1, 1 });
        addRoundKey(state, round);
    }
    std::memcpy(out, state.data(), blockSize);
}

void CRijndael::decryptBlock(const char *in, char *out) const
{
    Block state{};
    std::memcpy(state.data(), in, blockSize);
    for (int round = rounds; round >= 1; --round) {
        addRoundKey(state, round);
        if (round < rounds)
            mixColumns(state.data(), blockSize, { 14, 11, 13, 9 });
        const Block before = state;
        for (int i = 0; i < blockSize; ++i)
            state[shiftedIndex(i)] = sBoxes().inverse[before[i]];
    }
    addRoundKey(state, 0);
    std::memcpy(out, state.data(), blockSize);
}

void CRijndael::encrypt(const char *in, char *out, size_t length, int mode)
{
    char *running = reinterpret_cast<char *>(chain.data());
    for (size_t at = 0; blockSize && at + blockSize <= length; at += blockSize) {
        if (mode == CBC) {
            xorInto(running, in + at, blockSize);
            encryptBlock(running, running);
        } else if (mode == CFB) {
            encryptBlock(running, running);
            xorInto(running, in + at, blockSize);
        } else {
            encryptBlock(in + at, out + at);
            continue;
        }
        std::memcpy(out + at, running, blockSize);
    }
}

void CRijndael::decrypt(const char *in, char *out, size_t length, int mode)
{
    for (size_t at = 0; blockSize && at + blockSize <= length; at += blockSize) {
        Block cipherText{}; // in and out may be the same
        std::memcpy(cipherText.data(), in + at, blockSize);
        if (mode == CFB) {
            encryptBlock(reinterpret_cast<const char *>(chain.data()), out + at);
            xorInto(out + at, cipherText.data(), blockSize);
        } else {
            decryptBlock(in + at, out + at);
            if (mode == CBC)
                xorInto(out + at, chain.data(), blockSize);
        }
        if (mode == CBC || mode == CFB)
            chain = cipherText;
    }
}
