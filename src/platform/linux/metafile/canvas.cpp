/*
 * Draws the contents of a metafile with a QPainter, keeping the state that its records change,
 * such as pen, clip, mapping and current position. Shapes are built in logical units and mapped to
 * output pixels by toOutput(). They are then painted at once or, after beginPath(), gathered in
 * one path for drawPath() or clipToPath(). The painter itself works without a transform, except
 * while blit() draws a picture. Clip changes touch only the state until prepare() hands them to
 * the painter, so it has to run before anything is painted.
 */
#include "platform/linux/metafile/canvas.h"

#include <QFontMetricsF>
#include <QGuiApplication>
#include <QtMath>

#include <cmath>
#include <utility>

using namespace platform;

constexpr int secondsForAFile = 8;
constexpr int deepestNesting = 1024;
// Beyond this the painter's fixed-point numbers overflow.
constexpr qreal farthestPixel = 1e6;

// Edges at -2e6 and 2e6 both ways add up to 8e6 and are refused. So are infinite or undefined
// coordinates, since a comparison with NaN is false.
static bool isWithinReach(const QRectF &box)
{
    return qAbs(box.left()) + qAbs(box.right()) + qAbs(box.top()) + qAbs(box.bottom()) < 4 * farthestPixel;
}

// A path and not a rectangle, because the mapping may turn or shear it.
static QPainterPath outlineOf(const QRectF &box)
{
    QPainterPath outline;
    outline.addRect(box.normalized());
    return outline;
}

// The sizes in the header must not be zero: the scales are divided by them. The header's frame is
// in hundredths of a millimetre, so 10000 at 4 pixels per millimetre is 400 device pixels.
MetafileCanvas::MetafileCanvas(QPainter *targetPainter, const QRect &target, const MetafileHeader &header)
    : painter(targetPainter)
    , bounds(painter->transform().mapRect(target))
    , pixelsPerMillimetre(qreal(header.devicePixels.width()) / header.deviceMillimetres.width(),
          qreal(header.devicePixels.height()) / header.deviceMillimetres.height())
    , frame(QTransform::fromScale(pixelsPerMillimetre.x() / 100, pixelsPerMillimetre.y() / 100)
                .mapRect(QRectF(header.frame)))
    , deadline(secondsForAFile * 1000)
{
    // Read from the last call to the first: the frame's corner moves to 0, its size is fitted to
    // the target, and the result moves into place. A frame 400 wide on a target 200 wide halves
    // everything. This needs the whole target, so it comes before bounds is cut down to the clip.
    deviceToOutput.translate(bounds.x(), bounds.y())
        .scale(bounds.width() / frame.width(), bounds.height() / frame.height())
        .translate(-frame.x(), -frame.y());
    painter->save();
    // The old transform is already contained in bounds. From here on the painter's coordinates are
    // output pixels, and clipRegion() below answers in them too.
    painter->resetTransform();
    if (painter->hasClipping())
        bounds &= painter->clipRegion().boundingRect();
    state.clip = appliedClip = bounds;
    painter->setClipRegion(appliedClip);
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
}

// Undoes the save() of the constructor, so the painter must outlive the canvas.
MetafileCanvas::~MetafileCanvas()
{
    painter->restore();
}

// Levels beyond deepestNesting are not stored, which limits the memory that a file can take up.
void MetafileCanvas::save()
{
    if (saved.size() < deepestNesting)
        saved << state;
}

// Negative levels count back from the latest, positive ones from the first: with three saved, -1
// takes index 2, and 1 takes index 0 and drops the others. Level 0 or one that doesn't exist
// changes nothing. The painter gets the restored clip at the next prepare().
void MetafileCanvas::restore(int level)
{
    const int index = level < 0 ? saved.size() + level : level - 1;
    if (index < 0 || index >= saved.size())
        return;
    state = saved[index];
    saved.resize(index);
}

void MetafileCanvas::select(const MetafileObject &object)
{
    if (object.kind == MetafileObject::Pen)
        state.pen = object.pen;
    else if (object.kind == MetafileObject::Brush)
        state.brush = object.brush;
    else if (object.kind == MetafileObject::Font)
        state.font = object.font;
}

QPointF MetafileCanvas::mappingScale() const
{
    // The fixed modes, whose y axis points up
    const qreal millimetresPerUnit[] = { 0.1, 0.01, 0.254, 0.0254, 25.4 / 1440 };
    // The table begins with mode 2. At 4 pixels per millimetre that mode gives 0.4 across and -0.4
    // down.
    if (state.mapMode > TextMapping && state.mapMode < IsotropicMapping)
        return QPointF(pixelsPerMillimetre.x(), -pixelsPerMillimetre.y()) * millimetresPerUnit[state.mapMode - 2];
    // Also keeps a window extent of zero from becoming a divisor.
    if (state.mapMode < IsotropicMapping || !state.windowExtent.x() || !state.windowExtent.y())
        return { 1, 1 };
    const qreal x = state.viewportExtent.x() / state.windowExtent.x(),
                y = state.viewportExtent.y() / state.windowExtent.y();
    // Both axes take the smaller scale but keep their own direction: 2 and -3 become 2 and -2.
    const qreal least = qMin(qAbs(x), qAbs(y));
    return state.mapMode == IsotropicMapping ? QPointF(std::copysign(least, x), std::copysign(least, y))
                                             : QPointF(x, y);
}

QTransform MetafileCanvas::toOutput() const
{
    // The page step takes off the window origin, scales, then adds the viewport origin: with
    // origins 100 and 10 and a scale of 2, 150 becomes 110. QTransform products apply from left to
    // right, so the world transform comes first.
    const QPointF scale = mappingScale();
    QTransform page;
    page.translate(state.viewportOrigin.x(), state.viewportOrigin.y())
        .scale(scale.x(), scale.y())
        .translate(-state.windowOrigin.x(), -state.windowOrigin.y());
    return state.world * page * deviceToOutput;
}

// Brings the painter back to a known condition, whatever the last drawing left set. Callers change
// mode and smoothing only afterwards.
void MetafileCanvas::prepare()
{
    if (appliedClip != state.clip)
        painter->setClipRegion(appliedClip = state.clip);
    painter->setCompositionMode(QPainter::CompositionMode_SourceOver);
    painter->setRenderHint(QPainter::Antialiasing, false);
}

// The outline is already in output pixels, so it must not be mapped again.
void MetafileCanvas::paint(QPainterPath outline, bool filled, bool stroked)
{
    enum { XorPen = 7, MaskPen = 9, LeaveAlone = 11 };
    if (state.mixMode == LeaveAlone || !isWithinReach(outline.controlPointRect()))
        return;
    prepare();
    // Difference stands in for the exclusive or: white over 200 gives 55, and white again gives
    // 200 back. Modes not named here paint as usual.
    if (state.mixMode == XorPen || state.mixMode == MaskPen)
        painter->setCompositionMode(
            state.mixMode == XorPen ? QPainter::CompositionMode_Difference : QPainter::CompositionMode_Darken);
    outline.setFillRule(state.fillRule);
    // A plain rectangle has five elements, so without an outline it stays under the limit below
    // and keeps hard edges.
    stroked = stroked && state.pen.style() != Qt::NoPen;
    // Gradients are drawn as strips without outline, and smoothed edges would show their seams.
    painter->setRenderHint(QPainter::Antialiasing, stroked || outline.elementCount() > 6);
    if (filled) {
        const Qt::BrushStyle style = state.brush.style();
        // Qt leaves the gaps of a hatch pattern unpainted, so the background goes under it first.
        if (state.opaqueBackground && style >= Qt::HorPattern && style <= Qt::DiagCrossPattern)
            painter->fillPath(outline, state.backgroundColour);
        painter->fillPath(outline, state.brush);
    }
    if (stroked) {
        QPen pen = state.pen;
        // The outline is mapped but the pen isn't, so its width is scaled by the root of the
        // area's growth: at 3 by 3, a width of 2 becomes 6. A width of 0 still gives one pixel.
        pen.setWidthF(qBound(1.0, pen.widthF() * qSqrt(qAbs(toOutput().determinant())), 10000.0));
        // A thin line belongs in the middle of its pixels.
        painter->strokePath(pen.widthF() < 1.5 ? outline.translated(0.5, 0.5) : outline, pen);
    }
}

// Mapping happens here, so parts already collected stay put when a later record changes the
// mapping. continues joins the shape to the end of the path, so that lines drawn one by one form a
// single figure that can be filled.
void MetafileCanvas::add(const QPainterPath &shape, bool filled, bool continues)
{
    const QPainterPath outline = toOutput().map(shape);
    if (!isCollecting)
        paint(outline, filled, true);
    else if (continues && path.elementCount())
        path.connectPath(outline);
    else
        path.addPath(outline);
}

static QPainterPath lineThrough(const QPolygonF &points, bool curved)
{
    QPainterPath line(points.value(0));
    // A curve takes three points after its start, and an incomplete one is left out: of six
    // points, 1 to 3 are used and 4 and 5 dropped. value(0) above copes with an empty list.
    for (int i = 1; i + (curved ? 2 : 0) < points.size(); i += curved ? 3 : 1)
        curved ? line.cubicTo(points[i], points[i + 1], points[i + 2]) : line.lineTo(points[i]);
    return line;
}

void MetafileCanvas::moveTo(const QPointF &point)
{
    // The position stays in logical units; only the path gets the mapped point.
    state.position = point;
    if (isCollecting)
        path.moveTo(toOutput().map(point));
}

void MetafileCanvas::lineTo(const QPolygonF &points, bool curved)
{
    if (points.isEmpty())
        return;
    // The current position is the first point of the line, so it is moved only after this.
    add(lineThrough(QPolygonF({ state.position }) + points, curved), false, true);
    state.position = points.last();
}

// Unlike lineTo(), this neither uses nor moves the current position.
void MetafileCanvas::polyline(const QPolygonF &points, bool curved)
{
    add(lineThrough(points, curved), false);
}

// All outlines go into one shape, so that the fill rule can turn inner ones into holes.
void MetafileCanvas::polygons(const QVector<QPolygonF> &outlines)
{
    QPainterPath shape;
    for (const QPolygonF &outline : outlines) {
        shape.addPolygon(outline);
        shape.closeSubpath();
    }
    add(shape, true);
}

void MetafileCanvas::roundedRectangle(const QRectF &box, const QPointF &corner)
{
    QPainterPath shape;
    // corner is the full size of the corner's ellipse, so 20 by 10 gives radii of 10 and 5.
    shape.addRoundedRect(box.normalized(), qAbs(corner.x()) / 2, qAbs(corner.y()) / 2);
    add(shape, true);
}

void MetafileCanvas::ellipse(const QRectF &box)
{
    QPainterPath shape;
    shape.addEllipse(box.normalized());
    add(shape, true);
}

void MetafileCanvas::arc(const QRectF &anyBox, const QPointF &from, const QPointF &to, Arc kind)
{
    const QRectF box = anyBox.normalized();
    // The angles below are divided by the box's width and height.
    if (box.isEmpty())
        return;
    const auto angleOf = [&](const QPointF &point) {
        const QPointF ray = point - box.center();
        // Dividing by the box's size gives the angle that arcTo() expects on an ellipse. In a box
        // of 200 by 100, the ray (100, 50) to the lower right corner gives -45 degrees. The minus
        // is there because y grows downwards while angles grow anticlockwise.
        return qRadiansToDegrees(qAtan2(-ray.y() / box.height(), ray.x() / box.width()));
    };
    const qreal start = angleOf(from);
    qreal sweep = angleOf(to) - start;
    // Turns the sweep in the wanted direction: from 170 to -170 is -340, which anticlockwise
    // becomes 20. Equal angles give the whole ellipse.
    if (state.clockwise ? sweep >= 0 : sweep <= 0)
        sweep += state.clockwise ? -360 : 360;

    // arcTo() draws a line from where the path stands to the start of the arc. A pie and a joined
    // arc need that line; the other kinds jump to the start instead.
    QPainterPath shape(kind == Arc::Pie ? box.center() : state.position);
    if (kind == Arc::Open || kind == Arc::Chord)
        shape.arcMoveTo(box, start);
    shape.arcTo(box, start, sweep);
    const bool isClosed = kind == Arc::Chord || kind == Arc::Pie;
    if (isClosed)
        shape.closeSubpath();
    add(shape, isClosed, kind == Arc::Joined);
    // The shape was not mapped in place, so its end is still in logical units, as the position
    // must be.
    if (kind == Arc::Joined)
        state.position = shape.currentPosition();
}

// Paints straight away even while a path is being collected, and ignores pen and mix mode.
void MetafileCanvas::fill(const QRectF &box, const QBrush &brush)
{
    const QPainterPath outline = toOutput().map(outlineOf(box));
    prepare();
    if (isWithinReach(outline.controlPointRect()))
        painter->fillPath(outline, brush);
}

void MetafileCanvas::setPixel(const QPointF &point, const QColor &colour)
{
    // Only the place is mapped: the dot is one output pixel at any scale.
    const QRectF pixel(toOutput().map(point), QSizeF(1, 1));
    prepare();
    if (isWithinReach(pixel))
        painter->fillRect(pixel, colour);
}

// Letters are laid out at one large size and scaled, since logical units can be anything.
static QFont layoutFontOf(const MetafileFont &logical)
{
    QFont font(logical.family);
    font.setPixelSize(256);
    font.setBold(logical.weight >= 600);
    font.setItalic(logical.italic);
    font.setUnderline(logical.underline);
    font.setStrikeOut(logical.strikeOut);
    // Hinting would fit the letters to the pixels of the layout size, which are not those of the
    // output.
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

void MetafileCanvas::text(
    QPointF origin, const QString &letters, const QVector<qreal> &advances, int options, const QRectF &box)
{
    enum { Opaque = 2, Clipped = 4, GlyphIndices = 0x10 };
    enum { AtPosition = 1, Right = 2, Centre = 6, Bottom = 8, Baseline = 24 };
    constexpr int longestText = 4096, defaultHeight = 16;
    if (options & Opaque)
        fill(box, state.backgroundColour);
    // Glyph indices are numbers within a font and can't be read as letters. Fonts also need a
    // QGuiApplication. The opaque box above is painted in either case.
    if (options & GlyphIndices || letters.size() > longestText
        || !qobject_cast<QGuiApplication *>(QCoreApplication::instance()))
        return;

    const QFont font = layoutFontOf(state.font);
    const QFontMetricsF metrics(font);
    // A positive height covers the whole line from ascent to descent, a negative one only the
    // font's size: -32 gives a scale of 32 / 256 = 0.125.
    const qreal height = state.font.height ? state.font.height : defaultHeight;
    const qreal scale = qAbs(height) / (height > 0 ? metrics.height() : font.pixelSize());
    QPainterPath glyphs;
    qreal width = 0;
    if (advances.size() < letters.size()) {
        glyphs.addText(0, 0, font, letters);
        width = metrics.horizontalAdvance(letters);
    } else {
        // Advances are in logical units and width in layout units: at a scale of 0.125, an advance
        // of 8 adds 64. A surrogate pair is drawn whole at its first half; the second half draws
        // nothing but still adds its advance.
        for (int i = 0; i < letters.size(); width += advances[i++] / scale)
            glyphs.addText(
                width, 0, font, letters.mid(i, letters[i].isHighSurrogate() ? 2 : !letters[i].isLowSurrogate()));
    }

    // Centre contains the bit of Right, and Baseline that of Bottom, so the masked values are
    // compared as a whole.
    const int across = state.textAlignment & Centre, down = state.textAlignment & Baseline;
    if (state.textAlignment & AtPosition) {
        origin = state.position;
        state.position.rx() += across ? 0 : width * scale;
    }
    // Letters stand upright whichever way the page's axes point.
    const QPointF axes = mappingScale();
    // Read from the last call to the first: align in layout units, turn, scale, move to the
    // origin. Qt turns clockwise for positive angles, so 900 tenths become -90, an anticlockwise
    // quarter turn.
    QTransform placing;
    placing.translate(origin.x(), origin.y())
        .scale(std::copysign(scale, axes.x()), std::copysign(scale, axes.y()))
        .rotate(state.font.tenthsOfDegree / -10.0)
        .translate(across == Centre ? -width / 2
                : across == Right   ? -width
                                    : 0,
            down == Baseline     ? 0
                : down == Bottom ? -metrics.descent()
                                 : metrics.ascent());
    placing *= toOutput();
    glyphs = placing.map(glyphs);
    // Overlapping strokes within a letter would become holes under the odd-even rule.
    glyphs.setFillRule(Qt::WindingFill);
    if (isCollecting)
        return path.addPath(glyphs);
    if (!isWithinReach(glyphs.controlPointRect()))
        return;

    // The box clips this text only, so the former clip is put back at the end.
    const QRegion clip = state.clip;
    if (options & Clipped)
        clipToRectangle(box, Intersect);
    prepare();
    if (state.opaqueBackground)
        painter->fillPath(
            placing.map(outlineOf({ 0, -metrics.ascent(), width, metrics.height() })), state.backgroundColour);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->fillPath(glyphs, state.textColour);
    state.clip = clip;
}

void MetafileCanvas::blit(
    const QRectF &target, const QImage &picture, const QRectF &source, quint32 operation, qreal opacity)
{
    enum : quint32 {
        Blackness = 0x42,
        Whiteness = 0xFF0062,
        SourceAnd = 0x8800C6,
        SourceOr = 0xEE0086,
        SourceXor = 0x660046
    };
    // These operations use no source picture, so they come before the test for an empty one.
    if (operation == PatternCopy || operation == Blackness || operation == Whiteness)
        return fill(
            target, operation == PatternCopy ? state.brush : QBrush(operation == Blackness ? Qt::black : Qt::white));
    if (picture.isNull() || !source.width() || !source.height() || !isWithinReach(source))
        return;
    // Maps the source rectangle onto the target. Opposite signs of their sizes mirror the picture:
    // -100 over 50 scales by -2.
    QTransform placing;
    placing.translate(target.x(), target.y())
        .scale(target.width() / source.width(), target.height() / source.height())
        .translate(-source.x(), -source.y());
    placing *= toOutput();
    // Only the part inside the picture is drawn, still at its own place: a source 100 wide on a
    // picture 60 wide covers the first 60 percent of the target.
    const QRectF part = source.normalized() & QRectF(picture.rect());
    if (part.isEmpty() || !isWithinReach(placing.mapRect(part)))
        return;

    prepare();
    // For the black and white of masks these are the same as the operations on bits, and leave alpha alone.
    painter->setCompositionMode(operation == SourceAnd ? QPainter::CompositionMode_Multiply
            : operation == SourceOr                    ? QPainter::CompositionMode_Screen
            : operation == SourceXor                   ? QPainter::CompositionMode_Difference
                                                       : QPainter::CompositionMode_SourceOver);
    painter->setOpacity(opacity);
    // Set after prepare(), because setClipRegion() takes its region in the painter's current
    // coordinates.
    painter->setTransform(placing);
    painter->drawImage(part, picture, part);
    painter->resetTransform();
    painter->setOpacity(1);
}

void MetafileCanvas::beginPath()
{
    path.clear();
    isCollecting = true;
}

void MetafileCanvas::drawPath(bool filled, bool stroked)
{
    isCollecting = false;
    // Closes the last figure only; filling treats open ones as closed anyway, but their outline
    // stays open.
    if (filled)
        path.closeSubpath();
    paint(std::exchange(path, {}), filled, stroked);
}

QRegion MetafileCanvas::regionOf(const QPainterPath &outline) const
{
    const QRectF box = outline.controlPointRect();
    // An outline too large to convert counts as covering everything, so intersecting with it
    // leaves the clip as it was.
    if (!isWithinReach(box))
        return bounds;
    // A region costs time for each of its lines, also for those far outside the picture.
    const bool isTall = box.height() > 4 * bounds.height();
    const QPainterPath near = isTall ? outline & outlineOf(bounds) : outline;
    return QRegion(near.toFillPolygon().toPolygon(), outline.fillRule());
}

void MetafileCanvas::combineClip(const QRegion &region, int mode)
{
    QRegion &clip = state.clip;
    clip = mode == Intersect ? clip & region
        : mode == Unite      ? clip | region
        : mode == Xor        ? clip ^ region
        : mode == Subtract   ? clip - region
                             : region;
    // Keeps the file from painting outside its target, also after Replace or Unite.
    clip &= bounds;
}

void MetafileCanvas::clipToPath(int mode)
{
    // The path was mapped while it was collected, so it is used as it is, and it is empty
    // afterwards.
    path.setFillRule(state.fillRule);
    combineClip(regionOf(std::exchange(path, {})), mode);
}

void MetafileCanvas::clipToRectangle(const QRectF &box, int mode)
{
    combineClip(regionOf(toOutput().map(outlineOf(box))), mode);
}

void MetafileCanvas::clipToDeviceRectangles(const QVector<QRectF> &boxes, int mode)
{
    QRegion region;
    // These boxes are in device pixels, so window, viewport and world transform don't apply.
    // Cutting them to bounds first keeps the whole numbers in range, and toAlignedRect() rounds
    // outwards: 10.2 to 19.7 becomes 10 to 20. When time runs out, the boxes so far make up the
    // region.
    for (int i = 0; i < boxes.size() && !isOutOfTime(); ++i)
        region += (deviceToOutput.mapRect(boxes[i]) & QRectF(bounds)).toAlignedRect();
    combineClip(region, mode);
}

void MetafileCanvas::offsetClip(const QPointF &offset)
{
    // The difference of two mapped points drops the origins: at a scale of 2, an offset of 5 gives
    // 10 pixels.
    const QPointF shift = toOutput().map(offset) - toOutput().map(QPointF());
    // A clip equal to bounds counts as no clip at all. Moving it would cut a strip off the
    // picture.
    if (state.clip != QRegion(bounds) && shift.manhattanLength() < farthestPixel)
        combineClip(state.clip.translated(shift.toPoint()), Replace);
}
