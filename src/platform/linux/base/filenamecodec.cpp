/*
 * Converts file names between bytes and text so that every byte comes back. Valid UTF-8 is decoded
 * as usual, and a byte that doesn't fit becomes one private character, which the way back turns
 * into that byte again. Calls with a state go to the plain UTF-8 codec instead.
 */
#include "platform/linux/base/filenamecodec.h"

#include <algorithm>

// Byte 0xE9 becomes U+EFE9. Unlike a lone surrogate, that survives the catalog and the settings.
static constexpr ushort escapeBase = 0xEF00;

static bool isEscape(QChar character)
{
    return character.unicode() >= escapeBase + 0x80 && character.unicode() <= escapeBase + 0xFF;
}

// True when the text stands for exactly these bytes.
static bool decodesExactly(const QByteArray &bytes, QString *text)
{
    *text = QString::fromUtf8(bytes.constData(), bytes.size());
    const bool ascii = std::all_of(bytes.begin(), bytes.end(), [](uchar byte) { return byte < 0x80; });
    // A name that really contains U+EFE9, the bytes EE BF A9, must fail here; otherwise it would
    // come back as the single byte E9. Its three bytes are escaped one by one.
    return ascii || (std::none_of(text->cbegin(), text->cend(), isEscape) && text->toUtf8() == bytes);
}

QString platform::FileNameCodec::convertToUnicode(const char *bytes, int length, ConverterState *state) const
{
    // Streams have a state; they carry texts, cut at any byte.
    if (state)
        return utf8->toUnicode(bytes, length, state);
    QString part;
    if (decodesExactly(QByteArray::fromRawData(bytes, length), &part))
        return part;

    QString text;
    for (int i = 0; i < length;) {
        const uchar first = bytes[i];
        // The first byte tells the length of the character, cut to what is left: a final E9
        // promises 3 bytes but gets 1, fails to decode and becomes U+EFE9.
        const int size = qMin(1 + (first >= 0xC0) + (first >= 0xE0) + (first >= 0xF0), length - i);
        const bool valid = decodesExactly(QByteArray::fromRawData(bytes + i, size), &part);
        text += valid ? part : QString(QChar(escapeBase + first));
        // After a bad byte just that one is skipped, since the next may begin a valid character.
        i += valid ? size : 1;
    }
    return text;
}

QByteArray platform::FileNameCodec::convertFromUnicode(const QChar *text, int length, ConverterState *state) const
{
    if (state)
        return utf8->fromUnicode(text, length, state);
    const QChar *end = text + length, *escape = std::find_if(text, end, isEscape);
    QByteArray bytes = QStringView(text, escape).toUtf8();
    while (escape != end) {
        bytes += char(escape->unicode() - escapeBase);
        text = escape + 1;
        escape = std::find_if(text, end, isEscape);
        bytes += QStringView(text, escape).toUtf8();
    }
    return bytes;
}
