/*
 * Converts between colour tables in memory and several file formats. readPalette() goes by the
 * first bytes, then by extension and size, and passes the content to a reader for running numbers,
 * for lines or for evenly spaced bytes. Saving builds the whole content in memory and writes it in
 * one go.
 */
#include "tools/adjust/palettefile.h"

#include "core/extensions.h"
#include "image/bitmap.h"
#include "platform/wholefile.h"

#include <QFile>
#include <QtEndian>

constexpr int maximumCount = 256;

// The index isn't checked here: callers keep it below maximumCount.
static void setColor(BitmapPalette &palette, int index, int red, int green, int blue)
{
    palette.red[index] = uchar(red);
    palette.green[index] = uchar(green);
    palette.blue[index] = uchar(blue);
}

// Numbers that are missing count as 0.
static void readNumbers(const QByteArray &text, int count, BitmapPalette &palette)
{
    // simplified() makes line breaks single spaces too, so the division into lines doesn't matter:
    // colour 2 is made of numbers 6, 7 and 8.
    const QList<QByteArray> numbers = text.simplified().split(' ');
    for (int i = 0; i < count; ++i)
        setColor(palette, i, numbers.value(3 * i).toInt(), numbers.value(3 * i + 1).toInt(),
            numbers.value(3 * i + 2).toInt());
    palette.colorCount = count;
}

// Entry i begins at start + i * step, and its three components lie `next` bytes apart. With 6, 10
// and 2, entry 1 begins at 16 and takes bytes 16, 18 and 20, the high bytes of big-endian 16-bit
// values. Bytes past the end count as 0.
static void readBytes(const QByteArray &bytes, int start, int step, int next, BitmapPalette &palette)
{
    const auto at = [&](int offset) { return offset < bytes.size() ? uchar(bytes[offset]) : 0; };
    for (int i = 0; i < maximumCount; ++i) {
        const int entry = start + i * step;
        setColor(palette, i, at(entry), at(entry + next), at(entry + 2 * next));
    }
    palette.colorCount = maximumCount;
}

// Each line is a colour and its name; a header and comments stand before them.
static void readGimpLines(const QList<QByteArray> &lines, BitmapPalette &palette)
{
    int index = 0;
    for (const QByteArray &line : lines) {
        const QList<QByteArray> parts = line.simplified().split(' ');
        bool isNumber = false;
        // An empty line still splits into one empty part, so first() has something to take, and
        // that part is no number.
        parts.first().toInt(&isNumber);
        if (isNumber && parts.size() >= 3 && index < maximumCount)
            setColor(palette, index++, parts[0].toInt(), parts[1].toInt(), parts[2].toInt());
    }
    palette.colorCount = maximumCount;
}

// What follows the first lines.
static QByteArray afterLines(const QByteArray &text, int count)
{
    // Only '\n' is searched for, so both kinds of line ending work.
    int position = 0;
    while (count-- > 0) {
        const int end = text.indexOf('\n', position);
        if (end < 0)
            return QByteArray();
        position = end + 1;
    }
    return text.mid(position);
}

static bool readPalette(const QString &path, const QByteArray &content, BitmapPalette &palette)
{
    if (content.startsWith("JASC-PAL\r\n") || content.startsWith("JASC-PAL\n")) {
        // Skips the signature and the version; the next line holds the count. A count of 300 is
        // cut to 256, and one that isn't a number becomes 0, which gives a palette without
        // colours.
        const QByteArray rest = afterLines(content, 2);
        const int count = rest.simplified().split(' ').first().toInt();
        if (count < 0)
            return false;
        readNumbers(afterLines(rest, 1), qMin(count, maximumCount), palette);
    } else if (content.startsWith("Palette\r\nVersion 4.0")) {
        // The third skipped line is the blank one, which savePaletteFile() writes too.
        readNumbers(afterLines(content, 3), maximumCount, palette);
    } else if (content.startsWith("GIMP Palette")) {
        readGimpLines(content.split('\n').mid(1), palette);
    } else if (content.startsWith("RIFF") && content.mid(8, 8) == "PAL data") {
        // The colours begin after 24 bytes: "RIFF", a size, "PAL data", a size, and two 16-bit
        // numbers for version and count.
        readBytes(content, 24, 4, 1, palette);
    } else if (hasExtension(path, { "act" })) {
        readBytes(content, 0, 3, 1, palette);
    } else if (hasExtension(path, { "aco" })) {
        // After the colour space, four components of 16 bits.
        readBytes(content, 4 + 2, 10, 2, palette);
    } else if (hasExtension(path, { "pal" }) && content.size() == 3 * maximumCount) {
        // Without a signature, only the exact size of 768 bytes tells raw colours from something
        // else.
        readBytes(content, 0, 3, 1, palette);
    } else {
        return false;
    }
    return true;
}

bool loadPaletteFile(const QString &path, BitmapPalette &palette)
{
    QFile file(path);
    // No palette is larger than this, whatever else has the name of one.
    constexpr qint64 maximumSize = 1 << 20;
    // Filled in place of the caller's palette, which therefore stays as it was on failure.
    BitmapPalette loaded;
    if (!file.open(QIODevice::ReadOnly) || !readPalette(path, file.read(maximumSize), loaded))
        return false;
    palette = loaded;
    return true;
}

// The ending holds whatever follows the three numbers, which for GIMP is a colour name as well as
// the line break.
static QByteArray colorLines(const BitmapPalette &palette, const char *ending)
{
    QByteArray lines;
    for (int i = 0; i < maximumCount; ++i)
        lines += QByteArray::number(palette.red[i]) + ' ' + QByteArray::number(palette.green[i]) + ' '
            + QByteArray::number(palette.blue[i]) + ending;
    return lines;
}

static QByteArray riffPalette(const BitmapPalette &palette)
{
    // The argument's type sets the number of bytes, so the casts below matter: quint32(1044) gives
    // 14 04 00 00 in hexadecimal, a quint16 only two bytes.
    const auto number = [](auto value) {
        value = qToLittleEndian(value);
        return QByteArray(reinterpret_cast<const char *>(&value), sizeof value);
    };
    // Other programs expect both sizes to be 4 too large.
    QByteArray bytes = "RIFF" + number(quint32(1044)) + "PAL data" + number(quint32(1032)) + number(quint16(0x300))
        + number(quint16(maximumCount));
    // Four bytes an entry, the last one unused, make 1024 after the header and 1048 in all.
    for (int i = 0; i < maximumCount; ++i) {
        for (uchar value : { palette.red[i], palette.green[i], palette.blue[i], uchar(0) })
            bytes += char(value);
    }
    return bytes;
}

bool savePaletteFile(const QString &path, const BitmapPalette &palette, PaletteFormat format)
{
    const auto as = platform::WriteAs::thisFile(path);
    switch (format) {
    case PaletteFormat::PaintShopPro:
        return platform::writeWholeFile(path, as, "JASC-PAL\r\n0100\r\n256\r\n" + colorLines(palette, "\r\n"));
    case PaletteFormat::CfStudio:
        return platform::writeWholeFile(path, as, "Palette\r\nVersion 4.0\r\n\r\n" + colorLines(palette, "\r\n"));
    case PaletteFormat::Gimp:
        return platform::writeWholeFile(
            path, as, "GIMP Palette\r\n# Lumora\r\n" + colorLines(palette, "    Untitled\r\n"));
    case PaletteFormat::Windows:
        return platform::writeWholeFile(path, as, riffPalette(palette));
    }
    return false;
}
