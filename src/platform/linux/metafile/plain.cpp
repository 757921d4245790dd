// The records of plain Windows metafiles. Their fields have 16 bits, and most stand in the reverse
// of the order in which one would name them.
#include "platform/linux/metafile/canvas.h"

#include <optional>

using namespace platform;

namespace {

// clang-format off
enum RecordType {
    SaveState = 0x1E, CreatePalette = 0xF7, SetBackgroundMode = 0x102, SetMixMode = 0x104, SetFillMode = 0x106,
    RestoreState = 0x127, SelectClipRegion = 0x12C, SelectObject, SetTextAlign, CreateDibBrush = 0x142,
    DeleteObject = 0x1F0, CreatePatternBrush = 0x1F9, SetBackgroundColour = 0x201, SetTextColour = 0x209,
    SetWindowOrigin = 0x20B, SetWindowExtent, OffsetWindowOrigin = 0x20F, LineTo = 0x213, MoveTo, OffsetClip = 0x220,
    CreatePen = 0x2FA, CreateFont, CreateBrush, Polygon = 0x324, Polyline, ScaleWindowExtent = 0x410,
    ExcludeClipRect = 0x415, IntersectClipRect, Ellipse = 0x418, Rectangle = 0x41B, SetPixel = 0x41F, TextOut = 0x521,
    PolyPolygon = 0x538, RoundRect = 0x61C, PatternBlt, CreateRegion = 0x6FF, Arc = 0x817, Pie = 0x81A, Chord = 0x830,
    DibBitBlt = 0x940, ExtendedTextOut = 0xA32, DibStretchBlt = 0xB41, SetDibToDevice = 0xD33, StretchDib = 0xF43
};
// clang-format on

class Player {
public:
    explicit Player(MetafileCanvas &target)
        : canvas(target)
        , state(target.state)
    {
    }

    // The record comes without its header, so reading starts at the first parameter. A method that
    // answers false must not have read anything, because the next one goes on from the same
    // position.
    void play(int type, MetafileRecord &in)
    {
        setState(type, in) || handleObject(type, in) || drawShape(type, in) || drawBitmap(type, in);
    }

private:
    // Each answers whether the record is of its kind.
    bool setState(int type, MetafileRecord &in);
    bool handleObject(int type, MetafileRecord &in);
    bool drawShape(int type, MetafileRecord &in);
    bool drawBitmap(int type, MetafileRecord &in);

    void drawText(int type, MetafileRecord &in);
    void store(const MetafileObject &object);

    MetafileCanvas &canvas;
    MetafileCanvas::State &state;
    // The place in this list is the number by which the file selects and deletes. A deleted object
    // leaves an empty place, so that the numbers of those behind it hold.
    std::vector<std::optional<MetafileObject>> objects;
};

} // namespace

// The file has y before x: the fields 30, 10 give the point x = 10, y = 30.
static QPointF pointOf(MetafileRecord &in)
{
    return in.point16().transposed();
}

static QRectF cornersOf(MetafileRecord &in)
{
    // The fields run bottom, right, top, left. The first pair needs its own statement, because the
    // order in which arguments are evaluated is open.
    const QPointF bottomRight = pointOf(in);
    return QRectF(pointOf(in), bottomRight);
}

static QRectF sizeAndOrigin(MetafileRecord &in)
{
    const QPointF size = pointOf(in);
    return QRectF(pointOf(in), QSizeF(size.x(), size.y()));
}

// The viewport is the whole frame whatever the file says, as when it is pasted into a document.
bool Player::setState(int type, MetafileRecord &in)
{
    if (type == ScaleWindowExtent) {
        // Each pair has its denominator first, and the pair for y comes before that for x. After
        // the swap in pointOf, x() is the numerator: the fields 1, 2 double the height. A
        // denominator of 0 leaves both extents alone.
        const QPointF y = pointOf(in), x = pointOf(in);
        if (x.y() && y.y())
            state.windowExtent
                = QPointF(state.windowExtent.x() * x.x() / x.y(), state.windowExtent.y() * y.x() / y.y());
        return true;
    }
    // clang-format off
    switch (type) {
    case SetWindowOrigin: state.windowOrigin = pointOf(in); break;
    case SetWindowExtent: state.windowExtent = pointOf(in); break;
    case OffsetWindowOrigin: state.windowOrigin += pointOf(in); break;
    case SetBackgroundMode: state.opaqueBackground = in.u16() == 2; break;
    case SetFillMode: state.fillRule = in.u16() == 2 ? Qt::WindingFill : Qt::OddEvenFill; break;
    case SetMixMode: state.mixMode = in.u16(); break;
    case SetTextAlign: state.textAlignment = in.u16(); break;
    case SetTextColour: state.textColour = in.colour(); break;
    case SetBackgroundColour: state.backgroundColour = in.colour(); break;
    case SaveState: canvas.save(); break;
    case RestoreState: canvas.restore(in.i16()); break;
    case IntersectClipRect: canvas.clipToRectangle(cornersOf(in), MetafileCanvas::Intersect); break;
    case ExcludeClipRect: canvas.clipToRectangle(cornersOf(in), MetafileCanvas::Subtract); break;
    case OffsetClip: canvas.offsetClip(pointOf(in)); break;
    // Regions are not kept, as handleObject stores a blank object for them, so selecting one lifts
    // the clip.
    case SelectClipRegion: canvas.resetClip(); break;
    default: return false;
    }
    // clang-format on
    return true;
}

// A new object takes the first free place.
void Player::store(const MetafileObject &object)
{
    // If place 1 of three has been deleted, the next object gets 1 and not 3. The file counts on
    // this when it selects by number. With 65,535 places taken, a new object is dropped.
    const auto place = std::find(objects.begin(), objects.end(), std::nullopt);
    if (place != objects.end())
        *place = object;
    else if (objects.size() < 0xFFFF)
        objects.push_back(object);
}

bool Player::handleObject(int type, MetafileRecord &in)
{
    if (type == SelectObject || type == DeleteObject) {
        const size_t place = in.u16();
        // A number beyond the list or of an empty place is ignored.
        if (place < objects.size() && objects[place])
            type == SelectObject ? canvas.select(*objects[place]) : objects[place].reset();
    } else if (type == CreatePen) {
        const int style = in.u16();
        const qreal width = in.point16().x();
        store(MetafileObject::makePen(style, width, in.colour()));
    } else if (type == CreateBrush) {
        const int style = in.u16();
        const QColor colour = in.colour();
        store(MetafileObject::makeBrush(style, colour, in.u16()));
    } else if (type == CreateDibBrush) {
        // Steps over two words to the bitmap's header. The rest of the record is header and bits
        // together.
        in.i32();
        store({ MetafileObject::Brush, {},
            QBrush(metafileBitmap(in.bytes(in.left())).convertToFormat(QImage::Format_RGB32)) });
    } else if (type == CreateFont) {
        store({ MetafileObject::Font, {}, {}, MetafileFont::read(in, false) });
    } else if (type == CreatePalette || type == CreatePatternBrush || type == CreateRegion) {
        // These are not drawn with, but each must still take a place, or all later objects would
        // get numbers other than those the file uses.
        store({});
    } else {
        return false;
    }
    return true;
}

void Player::drawText(int type, MetafileRecord &in)
{
    constexpr int withBox = 6;
    // Text is padded to whole words: for 5 letters 6 bytes are read and 5 kept, so that the next
    // field starts where it should.
    const auto bytesOf = [&](int count) { return in.bytes(count + (count & 1)).left(count); };
    if (type == TextOut) {
        const QString letters = state.font.decode(bytesOf(in.u16()));
        return canvas.text(pointOf(in), letters, {}, 0, {});
    }
    const QPointF origin = pointOf(in);
    const int count = in.u16(), options = in.u16() & withBox;
    // The rectangle is in the record only if one of the two options is set. Its fields run left,
    // top, right, bottom, so they are not swapped, and the braces keep the two reads in order.
    const QRectF box = options ? QRectF{ in.point16(), in.point16() } : QRectF();
    const QString letters = state.font.decode(bytesOf(count));
    QVector<qreal> advances;
    // Advances are taken only if each byte became one letter; otherwise they would not match the
    // letters.
    while (letters.size() == count && advances.size() < count && in.left())
        advances << in.i16();
    canvas.text(origin, letters, advances, options, box);
}

bool Player::drawShape(int type, MetafileRecord &in)
{
    using ArcKind = MetafileCanvas::Arc;
    if (type == MoveTo) {
        canvas.moveTo(pointOf(in));
    } else if (type == LineTo) {
        canvas.lineTo(QPolygonF() << pointOf(in), false);
    } else if (type == Polyline) {
        canvas.polyline(in.points(in.u16(), false), false);
    } else if (type == Polygon) {
        canvas.polygons({ in.points(in.u16(), false) });
    } else if (type == PolyPolygon) {
        QVector<QPolygonF> figures;
        // Taking the list of lengths out as bytes moves `in` to the first point, from where the
        // figures are read one after another.
        for (MetafileRecord lengths(in.bytes(2 * in.u16())); lengths.left();)
            figures << in.points(lengths.u16(), false);
        canvas.polygons(figures);
    } else if (type == SetPixel) {
        const QColor colour = in.colour();
        canvas.setPixel(pointOf(in), colour);
    } else if (type == Ellipse) {
        canvas.ellipse(cornersOf(in));
    } else if (type == Rectangle || type == RoundRect) {
        const QPointF corner = type == RoundRect ? pointOf(in) : QPointF();
        canvas.roundedRectangle(cornersOf(in), corner);
    } else if (type == Arc || type == Chord || type == Pie) {
        // The end of the arc comes first, then its start, then the box, which is the reverse of
        // the order in enhanced files.
        const QPointF to = pointOf(in), from = pointOf(in);
        canvas.arc(cornersOf(in), from, to,
            type == Arc         ? ArcKind::Open
                : type == Chord ? ArcKind::Chord
                                : ArcKind::Pie);
    } else if (type == TextOut || type == ExtendedTextOut) {
        drawText(type, in);
    } else {
        return false;
    }
    return true;
}

bool Player::drawBitmap(int type, MetafileRecord &in)
{
    if (type != PatternBlt && type != DibBitBlt && type != DibStretchBlt && type != StretchDib
        && type != SetDibToDevice)
        return false;
    // The high byte of a type counts its fixed words. Without a bitmap two kinds have one word more.
    const bool lacksBitmap = (type == DibBitBlt || type == DibStretchBlt) && in.left() == 2 * (type >> 8);
    // Reading may begin only now, since the test above measures the record whole: a DibBitBlt,
    // 0x940, has 9 fixed words, so exactly 18 bytes mean that it has no bitmap. A SetDibToDevice
    // has no operation field and counts as a plain copy.
    const quint32 operation = type == SetDibToDevice ? quint32(MetafileCanvas::SourceCopy) : quint32(in.i32());
    in.bytes(type == SetDibToDevice ? 6 : type == StretchDib ? 2 : 0);
    QRectF source;
    const bool stretches = type == DibStretchBlt || type == StretchDib;
    // The kinds that do not stretch give only the corner of the source. Its size is that of the
    // target, which is read later and filled in below.
    if (type != PatternBlt)
        source = stretches ? sizeAndOrigin(in) : QRectF(pointOf(in), QSizeF());
    in.bytes(lacksBitmap ? 2 : 0);
    const QRectF target = sizeAndOrigin(in);
    if (!stretches)
        source.setSize(target.size());
    // Whatever is left after the fixed fields is the bitmap. Its height is needed to turn the
    // source round: of 50 lines, a source at 0 with a height of 20 gets its top at 30.
    const QImage picture = metafileBitmap(in.bytes(in.left()));
    // These two count the source's lines from the bottom.
    if ((type == StretchDib || type == SetDibToDevice) && source.height() > 0)
        source.moveTop(picture.height() - source.bottom());
    canvas.blit(target, picture, source, operation);
    return true;
}

void platform::playPlainRecords(const QByteArray &records, const QRect &placeableBox, MetafileCanvas &canvas)
{
    constexpr int recordHeaderSize = 6;
    // A placeable box becomes the window and is stretched over the whole frame: a box 1000 units
    // wide on a frame of 500 pixels makes a unit half a pixel. Without a box one unit is one
    // pixel. This must be set before the first record, which may change the window again.
    const QRectF frame = canvas.deviceFrame(), window = placeableBox.isNull() ? frame : QRectF(placeableBox);
    canvas.state.mapMode = MetafileCanvas::AnisotropicMapping;
    canvas.state.viewportExtent = QPointF(frame.width(), frame.height());
    canvas.state.windowOrigin = window.topLeft();
    canvas.state.windowExtent = QPointF(window.width(), window.height());

    Player player(canvas);
    for (MetafileRecord file(records); !canvas.isOutOfTime();) {
        // The size is in words and includes the 6 bytes of the header: 5 words leave 4 bytes of
        // parameters, and fewer than 3 words give a negative size, which ends the play. Doubling
        // in 64 bits keeps large values from overflowing.
        const qint64 size = 2 * qint64(file.i32()) - recordHeaderSize;
        // Type 0 closes the file. Fields past the end read as 0, so records that simply run out
        // stop in the same way.
        const int type = file.u16();
        if (!type || size < 0 || size > file.left())
            break;
        MetafileRecord record(file.bytes(size));
        player.play(type, record);
    }
}
