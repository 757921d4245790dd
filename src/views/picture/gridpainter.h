// Draws a grid over the image of a view.
#pragma once

#include "views/edit/gridsettings.h"

#include <QRect>

class QPainter;

// Both rectangles are in widget pixels; the zoom is in percent.
void paintGrid(
    QPainter &painter, const GridSettings &grid, const QRect &image, const QRect &visible, const QPointF &zoom);
