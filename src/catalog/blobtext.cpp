/*
 * Turns binary values into text by shifting all bytes by one offset and escaping the three results
 * that can't stand in the text as they are, and turns such text back.
 */
#include "catalog/blobtext.h"

#include "platform/trace.h"

#include <cstdint>

static constexpr uint8_t escape = 1;
static constexpr uint8_t quote = '\'';

QByteArray BlobText::encoded(const QByteArray &binary)
{
    if (binary.isEmpty())
        return "x";

    int count[256] = {};
    for (char byte : binary)
        ++count[uint8_t(byte)];
    int offset = 1;
    int escapes = binary.size();
    // Offset i costs an escape for each byte that becomes 0, 1 or the quote: for i = 1 these are
    // the bytes 1, 2 and 40. The quote can't be the offset, which itself stands in the text.
    for (int i = 1; i < 256 && escapes > 0; ++i) {
        const int sum = count[i] + count[(i + 1) & 255] + count[(i + quote) & 255];
        if (i != quote && sum < escapes) {
            escapes = sum;
            offset = i;
        }
    }

    QByteArray text(1 + binary.size() + escapes, Qt::Uninitialized);
    char *out = text.data();
    *out++ = char(offset);
    for (char byte : binary) {
        const auto shifted = uint8_t(byte - offset);
        if (shifted > escape && shifted != quote) {
            *out++ = char(shifted);
        } else {
            *out++ = escape;
            *out++ = char(shifted == quote ? 3 : shifted + 1);
        }
    }
    return text;
}

std::optional<QByteArray> BlobText::decoded(const QByteArray &text)
{
    const auto *in = reinterpret_cast<const uint8_t *>(text.constData());
    const uint8_t offset = *in++;
    if (offset == 0)
        return std::nullopt;

    QByteArray binary(text.size(), Qt::Uninitialized);
    char *out = binary.data();
    while (uint8_t byte = *in++) {
        if (byte == escape) {
            // After an escape at the very end this reads the closing NUL, which is refused as
            // follower 0, so reading stops there.
            const uint8_t follower = *in++;
            if (follower < 1 || follower > 3) {
                platform::trace("Cannot decode binary\n");
                return std::nullopt;
            }
            byte = follower == 3 ? quote : follower - 1;
        }
        *out++ = char(byte + offset);
    }
    binary.truncate(int(out - binary.constData()));
    return binary;
}
