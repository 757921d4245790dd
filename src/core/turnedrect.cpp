/*
 * Moves a rectangle along when its picture is turned or mirrored upright, by measuring it from the
 * edges that become left and top.
 */
#include "core/turnedrect.h"

QRectF turnedRect(const QRectF &rect, int orientation, const QSizeF &size)
{
    const qreal x = rect.x(), y = rect.y(), width = rect.width(), height = rect.height();
    const qreal fromRight = size.width() - rect.right();
    const qreal fromBottom = size.height() - rect.bottom();
    switch (orientation) {
    case 2:
        return { fromRight, y, width, height };
    case 3:
        return { fromRight, fromBottom, width, height };
    case 4:
        return { x, fromBottom, width, height };
    case 5:
        return { y, x, height, width };
    // In a picture of 100 x 50, the rectangle 10, 5, 20 x 10 has fromBottom 35 and becomes 35, 10,
    // 10 x 20.
    case 6:
        return { fromBottom, x, height, width };
    case 7:
        return { fromBottom, fromRight, height, width };
    case 8:
        return { y, fromRight, height, width };
    default:
        return rect;
    }
}

// Only the quarter turns 6 and 8 undo each other; the others undo themselves.
int reversedOrientation(int orientation)
{
    return orientation == 6 ? 8 : orientation == 8 ? 6 : orientation;
}
