// The fields and objects that both kinds of metafile have in common.
#include "platform/linux/metafile/canvas.h"

#include <QHash>
#include <QTextCodec>
#include <QtEndian>

#include <cmath>

using namespace platform;

// Reads little-endian numbers, points, colours and fonts out of a byte array, and builds pens,
// brushes and images from such values. The readers share one position and move it on, so the order
// of calls is the order of the fields. Wider reads are made of u8(), which gives 0 once the data
// has ended, so a record cut short yields zeros. at() jumps within the data, and a negative offset
// leads to its end, where reads give 0. The bitmap functions run their own record over the header
// to find where colours and pixels begin.
MetafileRecord &MetafileRecord::at(qint64 offset)
{
    position = offset < 0 ? data.size() : qMin<qint64>(offset, data.size());
    return *this;
}

// The result is a view into data, not a copy, so it holds only as long as those bytes do. A
// negative count gives an empty array, and one too large gives what is left.
QByteArray MetafileRecord::bytes(qint64 count)
{
    const int taken = int(std::clamp<qint64>(count, 0, left()));
    position += taken;
    return QByteArray::fromRawData(data.constData() + position - taken, taken);
}

int MetafileRecord::u8()
{
    return left() > 0 ? uchar(data.at(int(position++))) : 0;
}

int MetafileRecord::u16()
{
    // Read in a statement of its own, as C++ doesn't fix which side of | runs first. The bytes 34
    // 12 give 0x1234.
    const int low = u8();
    return low | u8() << 8;
}

qint32 MetafileRecord::i32()
{
    const quint32 low = u16();
    return qint32(low | quint32(u16()) << 16);
}

qreal MetafileRecord::real()
{
    const qint32 bits = i32();
    const float value = qFromUnaligned<float>(&bits);
    return std::isfinite(value) ? value : 0;
}

QColor MetafileRecord::colour()
{
    const qint32 value = i32();
    return QColor(value & 255, value >> 8 & 255, value >> 16 & 255);
}

QPointF MetafileRecord::point16()
{
    // Braces run from left to right, so x is read before y. Parentheses would leave the order
    // open.
    return { qreal(i16()), qreal(i16()) };
}

QPointF MetafileRecord::point32()
{
    return { qreal(i32()), qreal(i32()) };
}

QRectF MetafileRecord::rect32()
{
    return QRectF{ point32(), point32() };
}

QPolygonF MetafileRecord::points(qint64 count, bool wide)
{
    // A count from the record is cut to what the remaining bytes can hold: with 40 left, a million
    // narrow points become 10.
    QPolygonF list;
    for (count = qMin(count, left() / (wide ? 8 : 4)); count > 0; --count)
        list << (wide ? point32() : point16());
    return list;
}

MetafileFont MetafileFont::read(MetafileRecord &in, bool wide)
{
    constexpr int nameLength = 32;
    const auto number = [&] { return wide ? in.i32() : in.i16(); };
    MetafileFont font;
    font.height = number();
    // Unused fields are still read, to bring the position to the next one.
    number();
    font.tenthsOfDegree = number();
    number();
    font.weight = number();
    font.italic = in.u8();
    font.underline = in.u8();
    font.strikeOut = in.u8();
    font.charset = in.u8();
    in.i32();
    // The name ends at a zero or after 32 letters. The position then stays behind the last letter
    // read, not behind the whole name field.
    for (int letter; font.family.size() < nameLength && (letter = wide ? in.u16() : in.u8());)
        font.family += QChar(letter);
    return font;
}

QString MetafileFont::decode(const QByteArray &text) const
{
    static const QHash<int, QByteArray> codecs
        = { { 128, "Shift_JIS" }, { 129, "EUC-KR" }, { 134, "GBK" }, { 136, "Big5" }, { 161, "windows-1253" },
              { 162, "windows-1254" }, { 177, "windows-1255" }, { 178, "windows-1256" }, { 186, "windows-1257" },
              { 204, "windows-1251" }, { 222, "TIS-620" }, { 238, "windows-1250" } };
    const QTextCodec *codec = QTextCodec::codecForName(codecs.value(charset, "windows-1252"));
    return codec ? codec->toUnicode(text) : QString::fromLatin1(text);
}

MetafileObject MetafileObject::makePen(int style, qreal width, const QColor &colour)
{
    // Each mask fits the length of its table. Style 0x1201 gives DashLine, FlatCap and BevelJoin.
    const Qt::PenStyle dashes[] = { Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine,
        Qt::NoPen, Qt::SolidLine, Qt::DashLine };
    const Qt::PenCapStyle caps[] = { Qt::RoundCap, Qt::SquareCap, Qt::FlatCap, Qt::RoundCap };
    const Qt::PenJoinStyle joins[] = { Qt::RoundJoin, Qt::BevelJoin, Qt::SvgMiterJoin, Qt::RoundJoin };
    return { Pen, QPen(colour, qAbs(width), dashes[style & 7], caps[style >> 8 & 3], joins[style >> 12 & 3]) };
}

MetafileObject MetafileObject::makeBrush(int style, const QColor &colour, int hatch)
{
    enum { Hollow = 1, Hatched = 2 };
    const Qt::BrushStyle hatches[] = { Qt::HorPattern, Qt::VerPattern, Qt::FDiagPattern, Qt::BDiagPattern,
        Qt::CrossPattern, Qt::DiagCrossPattern };
    // As unsigned, a negative hatch is too large for the table as well, and the brush becomes
    // solid.
    const bool isHatched = style == Hatched && uint(hatch) < std::size(hatches);
    return { Brush, {}, QBrush(colour, style == Hollow ? Qt::NoBrush : isHatched ? hatches[hatch] : Qt::SolidPattern) };
}

static int colourTableEnd(const QByteArray &header)
{
    constexpr int coreHeaderSize = 12, plainHeaderSize = 40, bitFields = 3;
    MetafileRecord in(header);
    const int size = qBound(0, in.i32(), 256);
    const int depth = in.at(size == coreHeaderSize ? 10 : 14).u16();
    const int implied = depth <= 8 ? 1 << depth : 0;
    if (size == coreHeaderSize)
        return size + 3 * implied;
    // The compression follows the depth directly, so this read relies on the position that u16()
    // left.
    const int masks = in.i32() == bitFields && size == plainHeaderSize ? 3 : 0;
    const int used = qBound(0, in.at(32).i32(), 256);
    // With a header of 40 bytes and 8 bits per pixel, 0 used colours mean all 256, so the pixels
    // start at 40 + 4 * 256 = 1064.
    return size + 4 * (masks + (used ? used : implied));
}

QImage platform::metafileBitmap(const QByteArray &header, const QByteArray &bits, bool hasAlpha)
{
    constexpr int fileHeaderSize = 14, jpegCoded = 4, pngCoded = 5;
    constexpr qint64 mostPixels = 1 << 26;
    MetafileRecord in(header);
    const bool isCore = in.i32() == 12;
    const QPointF size = isCore ? in.point16() : in.point32();
    const int depth = in.at(isCore ? 10 : 14).u16(), compression = isCore ? 0 : in.i32();
    const int start = bits.isEmpty() ? colourTableEnd(header) : header.size();
    const QByteArray pixels = bits.isEmpty() ? header.mid(start) : bits;
    // Floating point keeps the product of two large sides from overflowing. A negative width gives
    // less than 1 and is refused, while a negative height only tells the order of rows.
    const qreal count = size.x() * qAbs(size.y());
    if (count < 1 || count > mostPixels || (!compression && count * depth / 8 > pixels.size()))
        return {};
    if (compression == jpegCoded || compression == pngCoded)
        return QImage::fromData(pixels, compression == jpegCoded ? "JPEG" : "PNG");
    if (hasAlpha && depth == 32 && count * 4 <= pixels.size()) {
        QImage image(int(size.x()), int(qAbs(size.y())), QImage::Format_ARGB32_Premultiplied);
        if (!image.isNull())
            qFromLittleEndian<quint32>(pixels.constData(), qsizetype(count), image.bits());
        // With a positive height the lowest row comes first, so the image is turned over.
        return image.mirrored(false, size.y() > 0);
    }
    // Qt's reader wants a whole file, so the 14 bytes before the header are made up here: the
    // file's size at 2, the start of the pixels at 10.
    QByteArray file = "BM" + QByteArray(fileHeaderSize - 2, 0) + header.left(start) + pixels;
    qToLittleEndian<qint32>(file.size(), file.data() + 2);
    qToLittleEndian<qint32>(fileHeaderSize + start, file.data() + 10);
    return QImage::fromData(file, "BMP");
}
