// The outlines of what QPainter::drawText() writes with the same arguments: the same lines at the same places. Any
// thread.
#pragma once

#include <QPainterPath>

QPainterPath textPath(const QRectF &box, int flags, const QString &text, const QFont &font);
