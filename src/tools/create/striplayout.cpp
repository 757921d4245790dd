/*
 * Computes where each picture of a joined image goes and how large the whole becomes, without
 * touching pixels. `arrange` starts all items at their own size and hands them to the layout of
 * the chosen mode, which fills in the boxes. Vertical strips are horizontal ones with the axes
 * swapped. Positions are summed in 64 bits and cut to int when stored, so a result that is too
 * large is noticed at the end and answered with an empty size.
 */
#include "tools/create/striplayout.h"

#include <climits>
#include <cmath>

static int clampSide(double side)
{
    // Converting a double that int can't hold is undefined, so it is bounded first.
    return int(qBound(0.0, side, double(INT_MAX)));
}

static void scaleToHeight(StripItem &item, int height)
{
    // An unreadable file has no height to divide by, and keeps its empty box.
    if (item.height <= 0)
        return;
    item.drawWidth = clampSide(double(item.width) * height / item.height);
    item.drawHeight = height;
}

static int alignedOffset(int alignment, int room, int size)
{
    // With a room of 100 and a size of 40, the offsets are 0, 30 and 60.
    return alignment == StripLayout::LeftOrTop ? 0 : alignment == StripLayout::Center ? (room - size) / 2 : room - size;
}

static QSize checkedSize(qint64 width, qint64 height)
{
    return width > 0 && height > 0 && width <= INT_MAX && height <= INT_MAX ? QSize(int(width), int(height)) : QSize();
}

static void transpose(QVector<StripItem> &items)
{
    // Doing it twice restores the items, which `arrange` relies on for vertical strips.
    for (StripItem &item : items) {
        std::swap(item.width, item.height);
        std::swap(item.drawWidth, item.drawHeight);
        std::swap(item.x, item.y);
    }
}

QSize StripLayout::arrange(QVector<StripItem> &items) const
{
    for (StripItem &item : items) {
        item.drawWidth = item.width;
        item.drawHeight = item.height;
    }
    if (mode == Horizontal)
        return arrangeStrip(items, height);
    if (mode == Vertical) {
        transpose(items);
        const QSize size = arrangeStrip(items, width);
        transpose(items);
        return size.transposed();
    }
    if (mode == Mosaic)
        return arrangeMosaic(items);
    // The layout's own width and height play no part here. StripProcess scales the finished
    // collage to the width.
    int collageWidth = 0, collageHeight = 0;
    layoutCollage(items, &collageWidth, &collageHeight, perRow, spacing);
    return checkedSize(collageWidth, collageHeight);
}

QSize StripLayout::arrangeStrip(QVector<StripItem> &items, int height) const
{
    // Without a given height, the tallest picture sets it.
    int target = height;
    if (target <= 0) {
        for (const StripItem &item : qAsConst(items))
            target = qMax(target, item.height);
    }
    qint64 x = 0;
    for (StripItem &item : items) {
        // Taller pictures are always reduced, but smaller ones grow only with `fit` or `resize`.
        if (resize || item.height > target || (fit && item.height < target))
            scaleToHeight(item, target);
        item.x = int(qMin<qint64>(x, INT_MAX));
        item.y = alignedOffset(alignment, target, item.drawHeight);
        x += item.drawWidth + spacing;
    }
    // The loop adds a gap after the last item, too, which is taken off here.
    return checkedSize(x - spacing, target);
}

// Makes the items from `first` to `end` small enough to stand in `room` pixels beside each other.
static void fitIntoWidth(QVector<StripItem> &items, int first, int end, qint64 room)
{
    qint64 width = 0;
    for (int i = first; i < end; ++i)
        width += items[i].drawWidth;
    for (int i = first; i < end && width > room; ++i) {
        // The sum isn't updated, so all items get the same scale. Widths are rounded down to stay
        // within the room, heights up so that the width decides the final size: two pictures of
        // 300 x 200 in a room of 400 get boxes of 200 x 134.
        const double scale = double(qMax<qint64>(room, 0)) / width;
        items[i].drawWidth = clampSide(items[i].drawWidth * scale);
        items[i].drawHeight = clampSide(std::ceil(items[i].drawHeight * scale));
    }
}

// Pictures keep their ratio, so one that is made narrower may leave the last line of its box free.
static int drawnHeight(const QVector<StripItem> &items, int first, int end)
{
    int height = 0;
    for (int i = first; i < end; ++i) {
        const QSize box(items[i].drawWidth, items[i].drawHeight);
        // A picture of 300 x 200 in a box of 200 x 134 is drawn 133 high.
        height = qMax(height, QSize(items[i].width, items[i].height).scaled(box, Qt::KeepAspectRatio).height());
    }
    return height;
}

QSize StripLayout::arrangeMosaic(QVector<StripItem> &items) const
{
    QVector<int> rowHeights;
    qint64 sumOfHeights = 0;
    for (int i = 0; i < items.size(); ++i) {
        // `perRow` must be at least 1. Each row starts with the height of its tallest picture.
        if (i % perRow == 0)
            rowHeights.append(0);
        rowHeights.last() = qMax(rowHeights.last(), items[i].height);
    }
    for (int rowHeight : qAsConst(rowHeights))
        sumOfHeights += rowHeight;

    const qint64 between = qint64(spacing) * (rowHeights.size() - 1);
    // A given height is shared out in proportion: rows of 200 and 100 in a height of 160 with a
    // gap of 10 become 100 and 50. Otherwise the room equals the sum, and each row keeps its
    // height.
    const qint64 room = height > 0 ? height - between : sumOfHeights;
    qint64 drawnWidth = 0, y = 0;
    int heightAbove = INT_MAX;
    for (int row = 0; row < rowHeights.size(); ++row) {
        int rowHeight = clampSide(double(room) * rowHeights[row] / qMax<qint64>(sumOfHeights, 1));
        const int first = row * perRow, end = qMin(first + perRow, items.size());
        // The few pictures of a last row would fill the width, too, and be larger than those above.
        if (width > 0 && height <= 0 && end - first < perRow)
            rowHeight = qMin(rowHeight, heightAbove);
        for (int i = first; i < end; ++i) {
            // Pictures are only ever reduced in a mosaic.
            if (items[i].height > rowHeight)
                scaleToHeight(items[i], rowHeight);
        }
        if (width > 0)
            fitIntoWidth(items, first, end, width - qint64(spacing) * (end - first - 1));
        // Must follow the fitting into the width, which can make the pictures lower than the row
        // was planned.
        if (height <= 0)
            rowHeight = drawnHeight(items, first, end);
        qint64 x = 0;
        for (int i = first; i < end; ++i) {
            StripItem &item = items[i];
            item.x = int(qMin<qint64>(x, INT_MAX));
            // A box can be a pixel higher than its row, since its height was rounded up. The limit
            // keeps the offset from becoming negative.
            item.y
                = int(qMin<qint64>(y, INT_MAX)) + alignedOffset(alignment, rowHeight, qMin(item.drawHeight, rowHeight));
            x += item.drawWidth + spacing;
        }
        drawnWidth = qMax(drawnWidth, x - spacing);
        y += rowHeight + spacing;
        heightAbove = rowHeight;
    }
    return checkedSize(width > 0 ? width : drawnWidth, height > 0 ? height : y - spacing);
}

// Items of one row side by side without gaps, and without rounding errors that add up.
static void placeRow(QVector<StripItem> &items, int first, int end, int y, double rowHeight)
{
    double x = 0;
    for (int i = first; i < end; ++i) {
        StripItem &item = items[i];
        if (item.width <= 0 || item.height <= 0)
            continue;
        // The exact edge is carried on and only the stored edges are rounded. Three items of 33.33
        // pixels end at 33, 67 and 100, so they are 33, 34 and 33 wide.
        const double right = x + rowHeight * item.width / item.height;
        item.x = clampSide(std::round(x));
        item.y = y;
        item.drawWidth = clampSide(std::round(right)) - item.x;
        item.drawHeight = clampSide(std::round(rowHeight));
        x = right;
    }
}

// The height of the items from `first` on, if they would fill a row of that width in their own size.
static int naturalRowHeight(const QVector<StripItem> &items, int first, int width)
{
    int height = 0;
    qint64 sum = 0;
    for (int i = first; i < items.size(); ++i) {
        if (items[i].height <= 0)
            continue;
        // Different heights mean that the items can't stand in one row unscaled, which 0 tells the
        // caller.
        if (height && items[i].height != height)
            return 0;
        height = items[i].height;
        sum += items[i].width;
    }
    return sum == width ? height : 0;
}

void layoutCollage(QVector<StripItem> &items, int *width, int *height, int perRow, int spacing)
{
    *width = *height = 0;
    int reference = 0;
    // The first `perRow` pictures, scaled to the tallest of them, set the width of all rows.
    for (int i = 0; i < qMin(perRow, items.size()); ++i)
        reference = qMax(reference, items[i].height);
    double firstRow = 0;
    for (int i = 0; i < qMin(perRow, items.size()); ++i) {
        if (items[i].height > 0)
            firstRow += double(items[i].width) * reference / items[i].height;
    }
    const int rowWidth = clampSide(firstRow);
    if (rowWidth <= 0)
        return;

    double x = 0;
    qint64 y = 0;
    int rowStart = 0;
    const auto closeRow = [&](int end) {
        // `x` is the row's width at the reference height. If that is 1250 for a row width of 1000,
        // a reference of 200 shrinks to 160.
        const double rowHeight = rowWidth * reference / x;
        placeRow(items, rowStart, end, int(qMin<qint64>(y, INT_MAX)), rowHeight);
        y += qint64(std::round(rowHeight));
        rowStart = end;
        x = 0;
    };
    for (int i = 0; i < items.size(); ++i) {
        if (items[i].width <= 0 || items[i].height <= 0)
            continue;
        x += double(reference) * items[i].width / items[i].height;
        if (x < rowWidth)
            continue;
        closeRow(i + 1);
        // When the remaining pictures fill a row exactly in their own size, their height becomes
        // the reference, and they are not scaled.
        if (const int natural = naturalRowHeight(items, i + 1, rowWidth))
            reference = natural;
    }
    if (x > 0 && y == 0) {
        closeRow(items.size());
    } else if (x > 0) {
        // Pictures left over keep the reference height, so the last row may end before the right
        // edge.
        placeRow(items, rowStart, items.size(), int(qMin<qint64>(y, INT_MAX)), reference);
        y += reference;
    }

    // The gaps are cut out of the boxes, so the total size stays. With a spacing of 10, neighbours
    // at 0 to 100 and 100 to 200 become 5 to 95 and 105 to 195. The outer edge gets half a gap.
    for (StripItem &item : items) {
        item.x += spacing / 2;
        item.y += spacing / 2;
        item.drawWidth = qMax(item.drawWidth - spacing, 0);
        item.drawHeight = qMax(item.drawHeight - spacing, 0);
    }
    *width = y <= INT_MAX ? rowWidth : 0;
    *height = int(qMin<qint64>(y, INT_MAX));
}
