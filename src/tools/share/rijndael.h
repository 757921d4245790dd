// The Rijndael block cipher; with 16-byte blocks it is AES.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

class CRijndael {
public:
    enum Mode { ECB, CBC, CFB };

    // Lengths are 16, 24 or 32 bytes; false for others. Until it succeeds nothing is processed.
    bool makeKey(const char *key, const char *chainBlock, int keyLength = 16, int blockLength = 16);

    void encryptBlock(const char *in, char *out) const;
    void decryptBlock(const char *in, char *out) const;
    // Whole blocks only. The chain is carried from call to call.
    void encrypt(const char *in, char *out, size_t length, int mode = ECB);
    void decrypt(const char *in, char *out, size_t length, int mode = ECB);

private:
    using Block = std::array<uint8_t, 32>;

    void addRoundKey(Block &state, int round) const;
    int shiftedIndex(int index) const;

    std::array<uint8_t, 15 * 32> roundKeys{};
    Block chain{};
    int blockSize = 0;
    int rounds = 0;
};
