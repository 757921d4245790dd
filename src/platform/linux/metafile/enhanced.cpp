// The records of enhanced metafiles. Those of EMF+ stand in comments and are skipped; files carry
// the same drawing in these records too.
#include "platform/linux/metafile/canvas.h"

#include <QHash>

using namespace platform;

namespace {

// clang-format off
enum RecordType {
    // Names without a value count on from the one before, so the order matters: PolyBezier to
    // PolyPolygon must stay 2 to 8 and PolyBezier16 to PolyPolygon16 85 to 91, since drawShape
    // tests these ranges and turns the second into the first.
    PolyBezier = 2, Polygon, Polyline, PolyBezierTo, PolylineTo, PolyPolyline, PolyPolygon, SetWindowExtent,
    SetWindowOrigin, SetViewportExtent, SetViewportOrigin, EndOfFile = 14, SetPixel, SetMapMode = 17, SetBackgroundMode,
    SetFillMode, SetMixMode, SetTextAlign = 22, SetTextColour = 24, SetBackgroundColour, OffsetClip, MoveTo,
    ExcludeClipRect = 29, IntersectClipRect, ScaleViewportExtent, ScaleWindowExtent, SaveState, RestoreState,
    SetWorldTransform, ModifyWorldTransform, SelectObject, CreatePen, CreateBrush, DeleteObject, Ellipse = 42, Rectangle,
    RoundRect, Arc, Chord, Pie, LineTo = 54, ArcTo, SetArcDirection = 57, BeginPath = 59, EndPath, CloseFigure, FillPath,
    StrokeAndFillPath, StrokePath, SelectClipPath = 67, AbortPath, FillRegion = 71, PaintRegion = 74, SelectClipRegion,
    BitBlt, StretchBlt, SetDibitsToDevice = 80, StretchDibits, CreateFont, NarrowText, WideText, PolyBezier16,
    PolyPolygon16 = 91, CreateMonoBrush = 93, CreatePatternBrush, CreateExtendedPen, AlphaBlend = 114, TransparentBlt = 116
};
// clang-format on

class Player {
public:
    explicit Player(MetafileCanvas &target)
        : canvas(target)
        , state(target.state)
    {
    }

    // The first method that knows the type ends the chain, and a type that none knows has no
    // effect. A method that answers false must leave the position of `in` alone, because the next
    // one reads from there.
    void play(int type, MetafileRecord &in)
    {
        setState(type, in) || handleObject(type, in) || drawShape(type, in) || handlePathOrClip(type, in)
            || drawBitmap(type, in);
    }

private:
    // Each answers whether the record is of its kind.
    bool setState(int type, MetafileRecord &in);
    bool handleObject(int type, MetafileRecord &in);
    bool drawShape(int type, MetafileRecord &in);
    bool handlePathOrClip(int type, MetafileRecord &in);
    bool drawBitmap(int type, MetafileRecord &in);

    void transformWorld(MetafileRecord &in, bool hasMode);
    void drawPoints(int type, MetafileRecord &in, bool wide);
    void drawText(MetafileRecord &in, bool wide);
    void transferBlock(int type, MetafileRecord &in);
    MetafileObject objectAt(qint32 handle) const;
    void store(qint32 handle, const MetafileObject &object);

    MetafileCanvas &canvas;
    MetafileCanvas::State &state;
    QHash<qint32, MetafileObject> objects;
};

} // namespace

// Each point holds a numerator and its denominator, first for x and then for y. An extent of 200
// by 100 with 1, 2, 3, 1 becomes 100 by 300. If either denominator is 0, the whole extent stays.
static QPointF scaled(const QPointF &extent, MetafileRecord &in)
{
    const QPointF x = in.point32(), y = in.point32();
    return x.y() && y.y() ? QPointF(extent.x() * x.x() / x.y(), extent.y() * y.x() / y.y()) : extent;
}

// A negative size stays negative, which is how a mirrored transfer reaches blit: 10, 20, 30, -5
// gives the corner 10, 20 with width 30 and height -5.
static QRectF originAndSize(MetafileRecord &in)
{
    const QPointF origin = in.point32();
    return QRectF(origin, origin + in.point32());
}

// Reads the four fields that say where header and bits lie, and stays behind them.
static QImage bitmapOf(MetafileRecord &in, bool hasAlpha = false)
{
    // The offsets count from the start of the record, its 8 header bytes included. The jumps are
    // made on this copy, so that `in` moves past the four fields only and the caller can read on
    // behind them.
    MetafileRecord whole = in;
    const auto part = [&] {
        whole.at(in.i32());
        return whole.bytes(in.i32());
    };
    const QByteArray header = part(), bits = part();
    return bits.isEmpty() ? QImage() : metafileBitmap(header, bits, hasAlpha);
}

static QVector<QRectF> regionOf(MetafileRecord &in)
{
    constexpr int headerSize = 32;
    const qint64 start = in.offset();
    int count = in.at(start + 8).i32();
    QVector<QRectF> boxes;
    // A count that promises more boxes than the record holds ends with the last whole one. A box
    // takes 16 bytes, and a shorter rest would be filled up with zeros.
    for (in.at(start + headerSize); count > 0 && in.left() >= 16; --count)
        boxes << in.rect32().normalized();
    return boxes;
}

void Player::transformWorld(MetafileRecord &in, bool hasMode)
{
    enum { Reset = 1, Prepend, Append, Set };
    // Braces make the six reads happen from left to right; in parentheses their order would be
    // open.
    const QTransform given{ in.real(), in.real(), in.real(), in.real(), in.real(), in.real() };
    const int mode = hasMode ? in.i32() : Set;
    // QTransform applies the left factor first. With a world that moves by 10 and a given scale of
    // 2, Prepend takes x = 1 to 12 and Append takes it to 22. An unknown mode acts as Set.
    state.world = mode == Reset ? QTransform()
        : mode == Prepend       ? given * state.world
        : mode == Append        ? state.world * given
                                : given;
}

bool Player::setState(int type, MetafileRecord &in)
{
    // clang-format off
    switch (type) {
    case SetWindowExtent: state.windowExtent = in.point32(); break;
    case SetWindowOrigin: state.windowOrigin = in.point32(); break;
    case SetViewportExtent: state.viewportExtent = in.point32(); break;
    case SetViewportOrigin: state.viewportOrigin = in.point32(); break;
    case ScaleViewportExtent: state.viewportExtent = scaled(state.viewportExtent, in); break;
    case ScaleWindowExtent: state.windowExtent = scaled(state.windowExtent, in); break;
    case SetMapMode: state.mapMode = in.i32(); break;
    case SetBackgroundMode: state.opaqueBackground = in.i32() == 2; break;
    case SetFillMode: state.fillRule = in.i32() == 2 ? Qt::WindingFill : Qt::OddEvenFill; break;
    case SetMixMode: state.mixMode = in.i32(); break;
    case SetTextAlign: state.textAlignment = in.i32(); break;
    case SetTextColour: state.textColour = in.colour(); break;
    case SetBackgroundColour: state.backgroundColour = in.colour(); break;
    case SetArcDirection: state.clockwise = in.i32() == 2; break;
    case SaveState: canvas.save(); break;
    case RestoreState: canvas.restore(in.i32()); break;
    case SetWorldTransform: case ModifyWorldTransform: transformWorld(in, type == ModifyWorldTransform); break;
    default: return false;
    }
    // clang-format on
    return true;
}

// The handles with the highest bit are the system's own brushes, pens and fonts.
MetafileObject Player::objectAt(qint32 handle) const
{
    enum { NullBrush = 5, WhitePen, BlackPen, NullPen, DefaultPalette = 15, DeviceBrush = 18, DevicePen };
    const int greys[] = { 255, 192, 128, 64, 0, 0 };
    if (handle >= 0)
        return objects.value(handle);
    // Without the highest bit the stock number is left: 0x80000004 becomes 4, a brush with grey 0,
    // which is black.
    const int stock = handle & INT_MAX;
    if (stock <= NullBrush)
        return MetafileObject::makeBrush(stock == NullBrush, QColor(greys[stock], greys[stock], greys[stock]), 0);
    if (stock <= NullPen)
        return MetafileObject::makePen(stock == NullPen ? 5 : 0, 0, stock == WhitePen ? Qt::white : Qt::black);
    return { stock < DeviceBrush && stock != DefaultPalette ? MetafileObject::Font : MetafileObject::Other };
}

void Player::store(qint32 handle, const MetafileObject &object)
{
    // Negative handles belong to the stock objects and 0 is refused too. The upper limit keeps the
    // table to 65,535 entries. A handle already in use gets the new object.
    if (handle > 0 && handle <= 0xFFFF)
        objects.insert(handle, object);
}

bool Player::handleObject(int type, MetafileRecord &record)
{
    // The handle is read before the type is known to belong here, so this works on a copy.
    // Otherwise drawShape and the methods after it would start 4 bytes too late.
    MetafileRecord in = record;
    const qint32 handle = in.i32();
    if (type == SelectObject) {
        canvas.select(objectAt(handle));
    } else if (type == DeleteObject) {
        objects.remove(handle);
    } else if (type == CreatePen) {
        const int style = in.i32();
        const qreal width = in.point32().x();
        store(handle, MetafileObject::makePen(style, width, in.colour()));
    } else if (type == CreateExtendedPen) {
        constexpr int geometric = 0x10000, hollowBrush = 1, nullPen = 5;
        // The declarations read on from byte 28 in the order written, and the colour follows them.
        // Only a geometric pen keeps its width: style 0x10002 with width 30 stays at 30, while
        // style 2 gets 0. A hollow brush turns the whole style into that of the null pen.
        const int style = in.at(28).i32(), width = in.i32(), brushStyle = in.i32();
        store(handle,
            MetafileObject::makePen(
                brushStyle == hollowBrush ? nullPen : style, style & geometric ? width : 0, in.colour()));
    } else if (type == CreateBrush) {
        const int style = in.i32();
        const QColor colour = in.colour();
        store(handle, MetafileObject::makeBrush(style, colour, in.i32()));
    } else if (type == CreateMonoBrush || type == CreatePatternBrush) {
        store(handle, { MetafileObject::Brush, {}, QBrush(bitmapOf(in.at(16)).convertToFormat(QImage::Format_RGB32)) });
    } else if (type == CreateFont) {
        store(handle, { MetafileObject::Font, {}, {}, MetafileFont::read(in, true) });
    } else {
        return false;
    }
    return true;
}

void Player::drawPoints(int type, MetafileRecord &in, bool wide)
{
    int count = in.at(24).i32();
    if (type == Polygon)
        return canvas.polygons({ in.points(count, wide) });
    if (type == PolyBezier || type == Polyline)
        return canvas.polyline(in.points(count, wide), type == PolyBezier);
    if (type == PolyBezierTo || type == PolylineTo)
        return canvas.lineTo(in.points(count, wide), type == PolyBezierTo);

    // Taking the lengths as bytes also moves `in` to the first point. The product needs 64 bits,
    // because a count of 0x40000000 times 4 does not fit into an int.
    MetafileRecord lengths(in.at(32).bytes(qint64(count) * 4));
    QVector<QPolygonF> figures;
    while (lengths.left() && in.left())
        figures << in.points(lengths.i32(), wide);
    if (type == PolyPolygon)
        return canvas.polygons(figures);
    for (int i = 0; i < figures.size() && !canvas.isOutOfTime(); ++i)
        canvas.polyline(figures[i], false);
}

void Player::drawText(MetafileRecord &in, bool wide)
{
    constexpr int withoutBox = 0x100, advancesInPairs = 0x2000;
    const QPointF origin = in.at(36).point32();
    const int count = in.i32(), textOffset = in.i32(), options = in.i32();
    // With this option the rectangle is taken to be absent, not empty, so the next field is read
    // at byte 56 instead of 72.
    const QRectF box = options & withoutBox ? QRectF() : in.rect32();
    const int advancesOffset = in.i32();

    in.at(textOffset);
    QString letters = wide ? QString() : state.font.decode(in.bytes(count));
    while (wide && letters.size() < count && in.left())
        letters += QChar(in.u16());
    // The advances belong to `count`, which is in bytes for narrow text. If 4 bytes decode to 2
    // letters, the advances would not match them, so none are taken. An offset of 0 also means
    // none, and of a pair only x is used.
    QVector<qreal> advances;
    for (in.at(advancesOffset); advancesOffset && letters.size() == count && advances.size() < count && in.left();)
        advances << (options & advancesInPairs ? in.point32().x() : in.i32());
    canvas.text(origin, letters, advances, options, box);
}

bool Player::drawShape(int type, MetafileRecord &in)
{
    using ArcKind = MetafileCanvas::Arc;
    if (type >= PolyBezier && type <= PolyPolygon) {
        drawPoints(type, in, true);
    } else if (type >= PolyBezier16 && type <= PolyPolygon16) {
        // Maps a record with 16-bit points onto its 32-bit twin, 86 to 3 for a polygon, so that
        // drawPoints has one set of types to tell apart.
        drawPoints(type - PolyBezier16 + PolyBezier, in, false);
    } else if (type == MoveTo) {
        canvas.moveTo(in.point32());
    } else if (type == LineTo) {
        canvas.lineTo(in.points(1, true), false);
    } else if (type == SetPixel) {
        const QPointF point = in.point32();
        canvas.setPixel(point, in.colour());
    } else if (type == Ellipse) {
        canvas.ellipse(in.rect32());
    } else if (type == Rectangle || type == RoundRect) {
        const QRectF box = in.rect32();
        canvas.roundedRectangle(box, type == RoundRect ? in.point32() : QPointF());
    } else if (type == Arc || type == Chord || type == Pie || type == ArcTo) {
        const QRectF box = in.rect32();
        // Needs a statement of its own: the order in which arguments are evaluated is open, and
        // this point stands before the other.
        const QPointF from = in.point32();
        canvas.arc(box, from, in.point32(),
            type == Arc         ? ArcKind::Open
                : type == Chord ? ArcKind::Chord
                : type == Pie   ? ArcKind::Pie
                                : ArcKind::Joined);
    } else if (type == FillRegion || type == PaintRegion) {
        // The brush handle of a FillRegion pushes its region to byte 32. A PaintRegion has none,
        // uses the selected brush and starts its region at 28.
        const QBrush brush = type == FillRegion ? objectAt(in.at(28).i32()).brush : state.brush;
        const QVector<QRectF> boxes = regionOf(in.at(type == FillRegion ? 32 : 28));
        for (int i = 0; i < boxes.size() && !canvas.isOutOfTime(); ++i)
            canvas.fill(boxes[i], brush);
    } else if (type == NarrowText || type == WideText) {
        drawText(in, type == WideText);
    } else {
        return false;
    }
    return true;
}

bool Player::handlePathOrClip(int type, MetafileRecord &in)
{
    if (type == SelectClipRegion) {
        const int size = in.i32(), mode = in.i32();
        // A size of 0 lifts the clip whatever the mode. The mode goes on as the file's own number,
        // so the values of ClipMode must stay as they are.
        size ? canvas.clipToDeviceRectangles(regionOf(in), mode) : canvas.resetClip();
        return true;
    }
    // clang-format off
    switch (type) {
    case BeginPath: canvas.beginPath(); break;
    case EndPath: canvas.endPath(); break;
    case CloseFigure: canvas.closeFigure(); break;
    case FillPath: canvas.drawPath(true, false); break;
    case StrokeAndFillPath: canvas.drawPath(true, true); break;
    case StrokePath: canvas.drawPath(false, true); break;
    case AbortPath: canvas.drawPath(false, false); break;
    case SelectClipPath: canvas.clipToPath(in.i32()); break;
    case IntersectClipRect: canvas.clipToRectangle(in.rect32(), MetafileCanvas::Intersect); break;
    case ExcludeClipRect: canvas.clipToRectangle(in.rect32(), MetafileCanvas::Subtract); break;
    case OffsetClip: canvas.offsetClip(in.point32()); break;
    default: return false;
    }
    // clang-format on
    return true;
}

void Player::transferBlock(int type, MetafileRecord &in)
{
    constexpr quint32 sourceHasAlpha = 1 << 24;
    const QRectF target = originAndSize(in.at(24));
    // The same four bytes are the colour key of a TransparentBlt and the operation or blend
    // settings of the others. Reading the key from a copy keeps the position for the second
    // reading.
    const QColor key = MetafileRecord(in).colour();
    const quint32 operation = in.i32();
    const QPointF corner = in.point32();
    // Has to come before the source: it leaves the position at byte 100, where the source's size
    // stands. A BitBlt has no such size and takes the target's.
    QImage picture = bitmapOf(in.at(84), type == AlphaBlend && operation & sourceHasAlpha);
    const QRectF source = type == BitBlt ? QRectF(corner, target.size()) : QRectF(corner, corner + in.point32());
    if (type == TransparentBlt && !picture.isNull()) {
        // With four bytes to a pixel the lines have no padding, so the pixels form one run. Opaque
        // ones of exactly the key colour become fully transparent.
        picture.convertTo(QImage::Format_ARGB32);
        auto *pixels = reinterpret_cast<QRgb *>(picture.bits());
        std::replace(pixels, pixels + picture.sizeInBytes() / 4, key.rgb(), QRgb(0));
    }
    // Only BitBlt and StretchBlt carry a raster operation in that field. In an AlphaBlend its bits
    // 16 to 23 are the opacity: 0x01800000 gives 128 / 255, about 0.5.
    canvas.blit(target, picture, source, type == BitBlt || type == StretchBlt ? operation : MetafileCanvas::SourceCopy,
        type == AlphaBlend ? (operation >> 16 & 255) / 255.0 : 1);
}

bool Player::drawBitmap(int type, MetafileRecord &in)
{
    if (type == BitBlt || type == StretchBlt || type == AlphaBlend || type == TransparentBlt) {
        transferBlock(type, in);
        return true;
    }
    if (type != SetDibitsToDevice && type != StretchDibits)
        return false;
    const QPointF corner = in.at(24).point32();
    // Turned round below once the picture's height is known: in a picture of 100 lines, a source
    // that starts at 10 and is 30 high gets its top at 100 - 40 = 60.
    QRectF source = originAndSize(in);
    const QImage picture = bitmapOf(in);
    // These two count the source's lines from the bottom.
    if (source.height() > 0)
        source.moveTop(picture.height() - source.bottom());
    if (type == SetDibitsToDevice) {
        canvas.blit(QRectF(corner, source.size()), picture, source, MetafileCanvas::SourceCopy);
    } else {
        const quint32 operation = in.at(68).i32();
        canvas.blit(QRectF(corner, corner + in.point32()), picture, source, operation);
    }
    return true;
}

void platform::playEnhancedRecords(const QByteArray &records, MetafileCanvas &canvas)
{
    constexpr int recordHeaderSize = 8;
    // One player serves all records, since an object that one record creates is selected by later
    // ones.
    Player player(canvas);
    for (MetafileRecord file(records); !canvas.isOutOfTime();) {
        const qint64 start = file.offset();
        const int type = file.i32(), size = file.i32();
        // The size includes the header, so the position goes back to the start before the rest is
        // measured. A size of 0 would hold the loop at the same record. Past the end both fields
        // read as 0, so records without an EndOfFile stop here too.
        if (type == EndOfFile || size < recordHeaderSize || size > file.at(start).left())
            break;
        MetafileRecord record(file.bytes(size));
        player.play(type, record.at(recordHeaderSize));
    }
}
