/*
 * Shows tone curves over a histogram and lets the mouse bend them, in a unit square whose y grows
 * upwards. The list of edited curves decides both the mode, master or colours, and which curves
 * the mouse reaches. A press picks, adds or removes a point, a move drags the selected one, and a
 * release forgets it. Changes to the curves end in onUpdate(), which tells the listeners and
 * repaints. Callers from outside count curves from 0 within the current mode, while the private
 * functions index the stored list of four.
 */
#include "tools/actions/curvesview.h"

#include "widgets/theme/theme.h"

#include <QPainterPath>

#include <cmath>

static const ToneCurve straight = { { 0, 0 }, { 1, 1 } };

CurvesView::CurvesView(QWidget *parent)
    : QWidget(parent)
    , curves(CurveCount, straight)
{
}

// Straightens all four curves, also those not being edited; the chosen channels stay.
void CurvesView::reset()
{
    curves.assign(CurveCount, straight);
    onUpdate();
}

void CurvesView::setChannels(bool colour, bool red, bool green, bool blue)
{
    editedCurves.clear();
    const std::pair<Curve, bool> chosen[]
        = { { Master, !colour }, { Red, colour && red }, { Green, colour && green }, { Blue, colour && blue } };
    // The order matters to the mouse: where points of several curves lie together, the press
    // handler takes the first curve in this list. The points themselves are kept when the mode
    // changes.
    for (const auto &[curve, edited] : chosen) {
        if (edited)
            editedCurves.append(curve);
    }
    onUpdate();
}

ToneCurve CurvesView::curve(int index) const
{
    // In colour mode the index skips the master curve: 0 is red, and 2 becomes 3, the blue one.
    return curves.at(isColour() ? index + 1 : index);
}

void CurvesView::setCurve(int index, const ToneCurve &points)
{
    // An empty curve must not get in, since addPoint() reads the last point without a check.
    if (points.empty())
        return;
    curves.at(isColour() ? index + 1 : index) = points;
    onUpdate();
}

void CurvesView::lookupTables(uchar *tables) const
{
    std::vector<ToneCurve> used;
    for (int i = 0; i < curveCount(); ++i)
        used.push_back(curve(i));
    curvesToLookupTables(tables, used);
}

void CurvesView::setHistogram(const QVector<QVector<int>> &counts)
{
    histogram = counts;
    // Only a repaint: the histogram has no part in the result, so listeners need not hear of it.
    update();
}

void CurvesView::onUpdate()
{
    emit updated();
    update();
}

// ---- Mouse ----

CurvePoint CurvesView::pointAt(const QPoint &position) const
{
    // Turns y round, as widgets count it downwards: at a height of 200, y = 50 gives 0.75. Nothing
    // is clamped here, so a drag beyond the edge gives values outside 0..1, which mouseMoveEvent()
    // bounds.
    return { double(position.x()) / width(), 1 - double(position.y()) / height() };
}

bool CurvesView::pickPoint(int index, const CurvePoint &point, bool remove)
{
    // Twelve pixels as a share of the width, used for both directions. On a view 300 wide and 150
    // high that is 0.04, thus 12 pixels sideways and 6 up or down.
    const double tolerance = 12.0 / width();
    ToneCurve &curve = curves[index];
    const auto hit = std::find_if(curve.begin(), curve.end(), [&](const CurvePoint &other) {
        return std::abs(point.x - other.x) <= tolerance && std::abs(point.y - other.y) <= tolerance;
    });
    if (hit == curve.end())
        return false;
    // After a removal the later points move down by one, so no index is kept. The answer is true
    // even if the curve is too short to lose the point, which stops the search in the other
    // curves.
    selectedPoint = remove ? -1 : int(hit - curve.begin());
    // A curve needs two points.
    if (remove && curve.size() > 2)
        curve.erase(hit);
    return true;
}

// After a sort the point may stand elsewhere.
void CurvesView::select(const CurvePoint &point, int index)
{
    const ToneCurve &curve = curves[index];
    const auto place = std::find_if(curve.begin(), curve.end(), [&](const CurvePoint &other) {
        return std::abs(point.x - other.x) < 0.001 && std::abs(point.y - other.y) < 0.001;
    });
    selectedPoint = place == curve.end() ? -1 : int(place - curve.begin());
}

void CurvesView::addPoint(int index, const CurvePoint &point)
{
    ToneCurve &curve = curves[index];
    // The last point stays the last: a click level with it or to its right adds nothing.
    if (point.x >= curve.back().x)
        return;
    curve.push_back(point);
    sortCurve(&curve);
    select(point, index);
}

void CurvesView::mousePressEvent(QMouseEvent *event)
{
    const CurvePoint point = pointAt(event->pos());
    const bool remove = event->button() == Qt::RightButton;
    // A press on an existing point ends in the loop below. Elsewhere the left button adds the
    // point to every edited curve; with several curves none becomes active, so that point cannot
    // be dragged until it is pressed again.
    activeCurve = -1;
    for (int index : qAsConst(editedCurves)) {
        if (pickPoint(index, point, remove)) {
            activeCurve = index;
            onUpdate();
            return;
        }
    }
    if (event->button() == Qt::LeftButton) {
        for (int index : qAsConst(editedCurves))
            addPoint(index, point);
        // A new point of a single curve can be dragged at once.
        if (editedCurves.size() == 1)
            activeCurve = editedCurves.first();
    }
    onUpdate();
}

void CurvesView::mouseMoveEvent(QMouseEvent *event)
{
    if (activeCurve < 0)
        return;
    ToneCurve &curve = curves[activeCurve];
    // There is no selected point after a removal, or when addPoint() refused the new one; a drag
    // then moves nothing.
    if (selectedPoint >= 0 && selectedPoint < int(curve.size())) {
        CurvePoint point = pointAt(event->pos());
        point = { qBound(0.0, point.x, 1.0), qBound(0.0, point.y, 1.0) };
        curve[selectedPoint] = point;
        // A point dragged past its neighbour changes its index. Sorting keeps the order that the
        // spline needs, and select() finds the point again so that the drag goes on with the same
        // one.
        sortCurve(&curve);
        select(point, activeCurve);
    }
    onUpdate();
}

void CurvesView::mouseReleaseEvent(QMouseEvent *)
{
    selectedPoint = -1;
    activeCurve = -1;
    update();
}

// ---- Painting ----

// The colours are those on white. On a dark interface each becomes as dark as it was light.
static QColor plotColor(const QColor &color)
{
    // White, of lightness 255, becomes black, and a grey of 150 becomes 105, while hue and
    // saturation stay.
    return isDarkInterface() ? QColor::fromHsl(color.hslHue(), color.hslSaturation(), 255 - color.lightness()) : color;
}

void CurvesView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), plotColor(Qt::white));
    // Later layers cover earlier ones. Histogram and grid come before antialiasing is switched on,
    // so their straight lines stay sharp; the diagonal and the curves are smoothed.
    drawHistogram(painter);
    drawGrid(painter);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(plotColor({ 150, 150, 150 }), 1, Qt::DashLine));
    painter.drawLine(0, height(), width(), 0);
    if (!isColour()) {
        drawCurve(painter, curves[Master], QColor(64, 64, 64));
        return;
    }
    drawCurve(painter, curves[Red], QColor(192, 0, 0));
    drawCurve(painter, curves[Green], QColor(0, 192, 0));
    drawCurve(painter, curves[Blue], QColor(0, 0, 192));
}

void CurvesView::drawHistogram(QPainter &painter) const
{
    static const QColor colors[CurveCount]
        = { { 119, 119, 119 }, { 207, 155, 155 }, { 155, 207, 155 }, { 155, 155, 207 } };
    // A single edited curve shows its own channel, and several together show luminance. Without a
    // histogram value() answers an empty list, the maximum becomes 0 and nothing is drawn.
    const int shown = editedCurves.size() == 1 ? editedCurves.first() : Master;
    const QVector<int> counts = histogram.value(shown);
    const qint64 maximum = counts.size() == 256 ? *std::max_element(counts.begin(), counts.end()) : 0;
    if (maximum <= 0 || width() < 2)
        return;
    for (int x = 0; x < width(); ++x) {
        // The columns are spread over the 256 counts; in a view 511 wide, x = 255 reads count 127.
        // The product is taken in 64 bits, as a height of 256 times 20 million pixels exceeds an
        // int. The tallest bar fills the height.
        const int length = int(height() * qint64(counts[x * 255 / (width() - 1)]) / maximum);
        painter.fillRect(x, height() - length, 1, length, plotColor(colors[shown]));
    }
}

void CurvesView::drawGrid(QPainter &painter) const
{
    painter.setPen(QPen(plotColor(Qt::black), 1));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
    painter.setPen(QPen(plotColor(Qt::black), 1, Qt::DashLine));
    for (int i = 1; i < 4; ++i) {
        painter.drawLine(width() * i / 4, 0, width() * i / 4, height());
        painter.drawLine(0, height() * i / 4, width(), height() * i / 4);
    }
    // The cross through the dragged point is there only during a drag; the check also keeps -1
    // from being used as an index.
    if (activeCurve < 0 || selectedPoint < 0)
        return;
    const CurvePoint &point = curves[activeCurve][selectedPoint];
    const int x = int(width() * point.x), y = int(height() - height() * point.y);
    painter.setPen(plotColor({ 150, 150, 150 }));
    painter.drawLine(x, 0, x, height());
    painter.drawLine(0, y, width(), y);
}

void CurvesView::drawCurve(QPainter &painter, const ToneCurve &curve, const QColor &color) const
{
    // Built in pixels, so at() takes a column and answers a height above the lower edge.
    const CurveSpline spline(curve, width(), height());
    if (!spline.isValid())
        return;
    QPainterPath path(QPointF(0, height()));
    for (int x = 1; x < width(); ++x)
        path.lineTo(x, height() - spline.at(float(x)));
    path.lineTo(width(), 0);
    painter.setPen(QPen(plotColor(color), 2));
    painter.setBrush(Qt::NoBrush);
    painter.drawPath(path);

    // The two end points get no dot, so a straight curve shows none.
    for (int i = 1; i < int(curve.size()) - 1; ++i) {
        painter.setBrush(plotColor(i == selectedPoint ? QColor(Qt::white) : QColor(64, 64, 64)));
        painter.drawEllipse(QRectF(width() * curve[i].x - 2, height() - height() * curve[i].y - 2, 5, 5));
    }
}

#include "moc_curvesview.cpp"
