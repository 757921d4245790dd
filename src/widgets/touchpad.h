// What the mouse wheel asks for, or two fingers on a touchpad. Both come as wheel events, whose angles count 120 for a
// notch. But fine wheels report parts of a notch, and a touchpad makes eight notches or more of each centimetre: who
// takes each event for a step turns ten photos with one swipe. GUI thread.
#pragma once

#include <QPointF>

class QScrollBar;
class QWheelEvent;

// 1 is back or larger, -1 on or smaller, 0 nothing yet. A swipe brings one other photo, but zooms by several steps.
int photoStep(const QWheelEvent *event);
int zoomStep(const QWheelEvent *event);

// For what moves by rows with a wheel, and follows the fingers on a touchpad.
bool isMouseWheel(const QWheelEvent *event);
// The notches that this event completes; up is positive.
int notches(const QWheelEvent *event);
// How far what lies below the pointer moves.
QPointF pixelsToScroll(const QWheelEvent *event);
// Some bars count rows or lines.
qreal valuePerPixel(const QScrollBar *bar);

// For the application object, once: from then on lists and pages move with the fingers, and a swipe goes to one other
// tab, or a few entries on.
void followTouchpads();
