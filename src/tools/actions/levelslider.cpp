/*
 * Draws a track with two or three handles and turns dragging into levels and a gamma. A press
 * picks the handle, moves change its value and emit the signal, and the release lets it go. The
 * middle handle has no meaning of its own: its place follows from gamma and the two outer levels,
 * and dragging it is translated back into gamma. The setters update the same state and repaint
 * without a signal, which lets spin boxes be connected both ways.
 */
#include "tools/actions/levelslider.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include <cmath>

// markerPath() has the same size written into its coordinates, so the two have to be changed
// together.
static const int markerSize = 10; // the pointers' width and height

LevelSlider::LevelSlider(QWidget *parent)
    : QWidget(parent)
{
}

void LevelSlider::setMiddleVisible(bool visible)
{
    middleVisible = visible;
    update();
}

void LevelSlider::setColor(const QColor &newColor)
{
    color = newColor;
    update();
}

void LevelSlider::setLowLevel(int value)
{
    if (value == low)
        return;
    low = value;
    placeMiddle();
    update();
}

void LevelSlider::setHighLevel(int value)
{
    if (value == high)
        return;
    high = value;
    placeMiddle();
    update();
}

void LevelSlider::setGamma(double value)
{
    gammaValue = value;
    placeMiddle();
    update();
}

void LevelSlider::placeMiddle()
{
    const double half = (high - low) * 0.5, smallest = 0.01;
    // Gamma 1 lies halfway, 0.1 at the high level and 10 at the low one; with 0 and 255 that gives
    // 127, 255 and 0. A gamma outside 0.1 to 10 puts the handle beyond the outer ones. The lower
    // limit prevents a division by zero.
    middle = int(std::log10(1 / qMax(gammaValue, smallest)) * half + low + half);
}

void LevelSlider::readGammaFromMiddle()
{
    const double half = (high - low) * 0.5;
    // The reverse of placeMiddle(), rounded to two decimals. If the levels are equal or crossed
    // there is no distance to divide by, and gamma stays as it was.
    if (half >= 0.5)
        gammaValue = std::floor(100 * std::pow(10, -(middle - (low + half)) / half) + 0.5) / 100;
}

int LevelSlider::trackWidth() const
{
    return width() - markerSize;
}

int LevelSlider::levelAt(int x) const
{
    return trackWidth() > 0 ? qBound(0, x * 256 / trackWidth(), 255) : 0;
}

QPainterPath LevelSlider::markerPath(int level) const
{
    // x is the marker's left edge. Its tip is 5 pixels further right, just as the bar starts 5
    // pixels in, so the tip points at the level's place on the bar.
    const int x = level * trackWidth() / 256, bottom = height();
    QPolygon outline;
    outline << QPoint(x, bottom - 5) << QPoint(x + 5, bottom - 10) << QPoint(x + 10, bottom - 5)
            << QPoint(x + 10, bottom - 2) << QPoint(x + 9, bottom - 1) << QPoint(x + 1, bottom - 1)
            << QPoint(x, bottom - 2);
    QPainterPath path;
    path.addPolygon(outline);
    path.closeSubpath();
    return path;
}

LevelSlider::Handle LevelSlider::handleAt(const QPoint &pos) const
{
    const auto isHit = [&](Handle handle) {
        const int level = handle == LowHandle ? low : handle == HighHandle ? high : middle;
        return (handle != MiddleHandle || middleVisible) && markerPath(level).boundingRect().contains(pos);
    };
    // Where they lie on each other, the one is taken that can still move away.
    const bool lowFirst = low == 254;
    for (Handle handle : { lowFirst ? LowHandle : HighHandle, MiddleHandle, lowFirst ? HighHandle : LowHandle }) {
        if (isHit(handle))
            return handle;
    }
    return NoHandle;
}

void LevelSlider::mousePressEvent(QMouseEvent *event)
{
    dragged = handleAt(event->pos());
}

void LevelSlider::mouseReleaseEvent(QMouseEvent *)
{
    dragged = NoHandle;
}

void LevelSlider::mouseMoveEvent(QMouseEvent *event)
{
    const int level = levelAt(event->x());
    switch (dragged) {
    case NoHandle:
        return;
    case LowHandle:
        // Dragging keeps the two levels at least one apart, unlike the setters. The value is
        // stored before the signal, so a joined box that answers with setLowLevel() changes
        // nothing.
        low = qMin(level, high - 1);
        placeMiddle();
        emit lowLevelChanged(low);
        break;
    case MiddleHandle:
        middle = qMax(low, qMin(level, high));
        readGammaFromMiddle();
        emit gammaChanged(gammaValue);
        break;
    case HighHandle:
        high = qMax(level, low + 1);
        placeMiddle();
        emit highLevelChanged(high);
        break;
    }
    update();
}

void LevelSlider::paintMarker(QPainter *painter, int level, const QColor &fill) const
{
    painter->setPen(QColor(116, 116, 116));
    painter->setBrush(fill);
    painter->drawPath(markerPath(level));
}

// What the levels make of the tones from black to white, in one row.
QImage LevelSlider::transferRamp(int width) const
{
    QImage ramp(width, 1, QImage::Format_RGB32);
    for (int x = 0; x < width; ++x) {
        const int tone = x * 255 / qMax(width - 1, 1);
        // Equal levels would divide by zero, so they make a hard step instead: tones above the
        // level are white, the others black.
        double value = high == low ? (tone > low ? 1.0 : 0.0) : qBound(0.0, (tone - low) / double(high - low), 1.0);
        // Gamma 2 turns 0.25 into 0.5, a shade of 127. Tiny values skip the step, as their
        // reciprocal would be huge or infinite.
        if (gammaValue > 0.01)
            value = std::pow(value, 1 / gammaValue);
        const int shade = int(value * 255);
        ramp.setPixelColor(
            x, 0, { color.red() * shade / 255, color.green() * shade / 255, color.blue() * shade / 255 });
    }
    return ramp;
}

void LevelSlider::paintEvent(QPaintEvent *)
{
    if (trackWidth() <= 0)
        return;
    QPainter painter(this);
    // At a height of 24 there are 13 pixels above the markers, giving two bars of 6: the ramp on
    // top and the plain gradient below. Without the middle handle the gradient takes all the room.
    const int room = height() - markerSize - 1, barHeight = middleVisible ? room / 2 : room;
    const QRect bar(markerSize / 2, 0, trackWidth(), barHeight);
    QLinearGradient gradient(0, 0, width(), barHeight);
    gradient.setColorAt(0, Qt::black);
    gradient.setColorAt(1, color);
    painter.fillRect(middleVisible ? bar.translated(0, barHeight) : bar, gradient);
    if (middleVisible)
        painter.drawImage(bar, transferRamp(trackWidth()));

    painter.setRenderHint(QPainter::Antialiasing);
    paintMarker(&painter, low, Qt::black);
    if (middleVisible)
        paintMarker(&painter, middle, QColor(128, 128, 128));
    // Painted last, so where markers overlap the high one is on top, as handleAt() normally tries
    // it first.
    paintMarker(&painter, high, Qt::white);
}

#include "moc_levelslider.cpp"
