// What a turn of the wheel asks for, or two fingers on a touchpad, which make eight or more notches of each
// centimetre. GUI thread.
#pragma once

#include <QPointF>

class QScrollBar;
class QWheelEvent;

// 1 is back or larger, -1 on or smaller, 0 nothing yet. A swipe brings one other photo, but zooms by several steps.
int photoStep(const QWheelEvent *event);
int zoomStep(const QWheelEvent *event);

// False for touchpads, and for wheels that tell each part of a turn.
bool isWholeNotch(const QWheelEvent *event);
// How far what lies below the pointer moves.
QPointF pixelsToScroll(const QWheelEvent *event);
// Some bars count rows or lines.
qreal valuePerPixel(const QScrollBar *bar);

// For the application object, once: from then on lists and pages move with the fingers, and a swipe goes to one other
// tab, or a few entries on.
void followTouchpads();
