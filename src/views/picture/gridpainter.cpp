/*
 * Draws grid lines and their labels over the visible part of an image. paintGrid turns the
 * settings into one GridAxis for each direction, and forEachLine passes the place and number of
 * each line to a lambda that picks the pen and writes the label. Positions are relative to the
 * image's corner, to which the painter is moved until its state is restored.
 */
#include "views/picture/gridpainter.h"

namespace {

// The lines that follow each other in one direction. Positions count from the image's edge.
struct GridAxis {
    int mode;
    int step;
    int divisions;
    int offset;
    int length;
    int subdivisions;

    qint64 position(qint64 line) const
    {
        if (mode != GridSettings::Divisions)
            return offset + line * qMax(1, step / subdivisions);
        return line ? line * length / divisions / subdivisions : offset;
    }

    // Calls draw(position, number of the major line or -1) for the lines in from..to.
    template <class Draw>
    void forEachLine(int from, int to, const Draw &draw) const
    {
        if (mode == GridSettings::NoLines)
            return;
        const bool divided = mode == GridSettings::Divisions;
        // Skips the lines before `from`. The quotient may start one line early, which the test in
        // the loop sorts out.
        const qint64 first = divided ? 0 : qMax(0, (from - offset) / qMax(1, step / subdivisions));
        qint64 previous = LLONG_MIN;
        for (qint64 line = first; line == 0 || position(line) < qMin(length, to + 1); ++line) {
            const qint64 place = position(line);
            // Subdivisions finer than a pixel share a place. It is drawn once, since with xorLines
            // a second stroke would erase the first.
            if (place != previous && place >= qMax(from, 0) && place < length)
                draw(int(place), line % subdivisions ? -1 : int(line / subdivisions));
            previous = place;
        }
    }

    int cells() const
    {
        // Rounded up: a length of 1000 with step 300 has 4 cells.
        const int cell = qMax(1, mode == GridSettings::Divisions ? length / divisions : step);
        return (length + cell - 1) / cell;
    }
};

// A to Z, then AA, as in a spreadsheet.
QString columnName(int index)
{
    // The - 1 is there because no letter stands for zero: 25 is Z, 26 is AA, 27 is AB.
    const QString letter(QChar('A' + index % 26));
    return index < 26 ? letter : columnName(index / 26 - 1) + letter;
}

QString rowName(int index, int rows)
{
    // All rows get names of the same length: with 40 rows that is 2 letters, so row 0 is AA and
    // row 27 is BB.
    QString name(qMin(rows / 26 + 1, 31), 'A');
    for (int i = name.size() - 1; i >= 0; --i, index /= 26)
        name[i] = QChar('A' + index % 26);
    return name;
}

} // namespace

void paintGrid(
    QPainter &painter, const GridSettings &grid, const QRect &image, const QRect &visible, const QPointF &zoom)
{
    // A spacing in image pixels grows with the zoom: 50 at 200 % is 100 widget pixels.
    const QPointF scale = grid.spacingInImagePixels ? zoom / 100 : QPointF(1, 1);
    const int subdivisions = grid.useSubdivisions ? qBound(1, grid.subdivisions, 1000) : 1;
    const GridAxis across = { grid.horizontalMode, qMax(1, int(grid.horizontalSpacing * scale.x())),
        qBound(1, grid.horizontalDivisions, 1000), grid.horizontalOffset, image.width(), subdivisions };
    const GridAxis down = { grid.verticalMode, qMax(1, int(grid.verticalSpacing * scale.y())),
        qBound(1, grid.verticalDivisions, 1000), grid.verticalOffset, image.height(), subdivisions };

    const QPen major(grid.color, grid.thickness);
    QColor faint = grid.color.darker(200);
    faint.setAlpha(128);
    const QPen minor(faint, 1);
    const bool labels = grid.labelStyle != GridSettings::NoLabels;
    const bool cellNames = grid.labelStyle == GridSettings::CellNames;
    const QPoint labelOffset(3, painter.fontMetrics().height() - 3);
    // A line just out of sight may have its label in sight.
    const QRect part = (visible.adjusted(-100, -100, 10, 10) & image).translated(-image.topLeft());

    painter.save();
    painter.translate(image.topLeft());
    if (grid.xorLines)
        painter.setCompositionMode(QPainter::RasterOp_SourceXorDestination);
    across.forEachLine(part.left(), part.right(), [&](int x, int number) {
        painter.setPen(number < 0 ? minor : major);
        painter.drawLine(x, part.top(), x, part.bottom());
        // Column 0 has no label, as that of row 0 stands in the same corner.
        if (labels && number > 0)
            painter.drawText(
                QPoint(x, 0) + labelOffset, cellNames ? columnName(number) + '1' : QString::number(number));
    });
    down.forEachLine(part.top(), part.bottom(), [&](int y, int number) {
        painter.setPen(number < 0 ? minor : major);
        painter.drawLine(part.left(), y, part.right(), y);
        if (labels && number >= 0)
            painter.drawText(QPoint(0, y) + labelOffset,
                cellNames ? 'A' + QString::number(number + 1) : rowName(number, down.cells()));
    });
    // The last division falls on the length itself, just outside the image, so the closing line is
    // drawn one pixel further in.
    painter.setPen(major);
    if (across.mode == GridSettings::Divisions)
        painter.drawLine(image.width() - 1, part.top(), image.width() - 1, part.bottom());
    if (down.mode == GridSettings::Divisions)
        painter.drawLine(part.left(), image.height() - 1, part.right(), image.height() - 1);
    painter.restore();
}
