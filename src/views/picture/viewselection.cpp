/*
 * Turns the two corners of a drag into a selection rectangle that obeys a ratio and stays inside
 * the image. setPreset() stores the rule, effectiveRatio() turns it the right way round for an
 * image, and applyRatio() shifts the moving corner while the anchor stays put. fit() starts from a
 * ready rectangle instead: it derives both corners from it, runs applyRatio() and writes the
 * result back to rect. Corners are inclusive pixels throughout, hence the ones added and
 * subtracted.
 */
#include "views/picture/viewselection.h"

#include "image/pictureload.h"

#include <QTransform>

// The product is formed in 64 bits, and the cap of half INT_MAX leaves room for adding a
// coordinate afterwards. Rounds down, so a side shrunk to fit can't grow past its limit.
static int scaled(int value, int numerator, int denominator)
{
    return int(qMin<qint64>(qint64(value) * numerator / denominator, INT_MAX / 2));
}

// Half the denominator is added first to round to nearest: a width of 100 at 3:2 gives (200 + 1) /
// 3 = 67, where scaled() gives 66.
static int scaledRounded(int value, int numerator, int denominator)
{
    return int(qMin<qint64>((qint64(value) * numerator + denominator / 2) / denominator, INT_MAX / 2));
}

QRect ViewSelection::spanned() const
{
    // The drag may run in any direction, so the corners are sorted first. Corners at 10 and 19
    // span 10 pixels.
    return QRect(QPoint(qMin(anchor.x(), moving.x()), qMin(anchor.y(), moving.y())),
        QPoint(qMax(anchor.x(), moving.x()), qMax(anchor.y(), moving.y())));
}

QPoint turnedAround(const QPoint &point, const QPoint &center, double degrees)
{
    // QTransform turns about the origin, so the centre is subtracted before and added after. The
    // mapped point is rounded to whole pixels.
    return center + QTransform().rotate(degrees).map(point - center);
}

void ViewSelection::setPreset(int preset)
{
    static const QSize ratios[] = { { 1, 1 }, { 2, 1 }, { 3, 2 }, { 4, 3 }, { 5, 3 }, { 5, 4 }, { 7, 5 }, { 9, 7 },
        { 12, 10 }, { 16, 9 }, { 16, 10 }, { 297, 210 }, { 129, 100 }, { 185, 100 }, { 235, 100 } };
    static const QSize printSizes[]
        = { { 80, 60 }, { 90, 60 }, { 130, 90 }, { 130, 100 }, { 150, 100 }, { 150, 110 }, { 170, 130 }, { 180, 130 },
              { 200, 150 }, { 300, 200 }, { 450, 300 }, { 600, 400 }, { 750, 500 }, { 800, 600 }, { 279, 216 } };
    // Presets are numbered through both tables: 2 to 16 are ratios, 17 to 31 print sizes and 32
    // the size rectangle. Preset 4 is ratios[2], 3:2. Inserting or reordering an entry renumbers
    // what follows it.
    const int firstRatio = 2;
    const int firstPrintSize = firstRatio + int(std::size(ratios));
    const int sizeRectangle = firstPrintSize + int(std::size(printSizes));

    ratio = QSize(0, 0);
    if (preset == Free || preset == ImageRatio) {
        ratioMode = preset;
    } else if (preset >= firstRatio && preset < firstPrintSize) {
        ratioMode = FixedRatio;
        ratio = ratios[preset - firstRatio];
    } else if (preset >= firstPrintSize && preset < sizeRectangle) {
        ratioMode = PrintSize;
        ratio = printSizes[preset - firstPrintSize];
    } else if (preset == sizeRectangle) {
        ratioMode = SizeRectangle;
    }
}

QSize ViewSelection::effectiveRatio(const QSize &image) const
{
    if (ratioMode != ImageRatio && ratioMode != FixedRatio && ratioMode != PrintSize)
        return QSize(0, 0);
    const QSize parts = ratioMode == ImageRatio ? image : ratio;
    // A square isn't wide and so is transposed for Landscape, which changes nothing. 3:2 becomes
    // 2:3 for Portrait, and Automatic takes the sides as they are.
    const bool wide = parts.width() > parts.height();
    const bool keep
        = orientation == Automatic || (orientation == Landscape && wide) || (orientation == Portrait && !wide);
    return keep ? parts : parts.transposed();
}

void ViewSelection::applyRatio(const QSize &image, bool widthLeads)
{
    const QSize parts = effectiveRatio(image);
    int width = spanned().width();
    int height = spanned().height();
    if (!parts.isEmpty() && widthLeads)
        height = qMax(1, scaledRounded(width, parts.height(), parts.width()));
    else if (!parts.isEmpty())
        width = qMax(1, scaledRounded(height, parts.width(), parts.height()));

    const bool rightwards = moving.x() >= anchor.x();
    const bool downwards = moving.y() >= anchor.y();
    // Counts the pixels from the anchor to the image's edge, anchor included. With the anchor at
    // 10 in a width of 100 there are 90 to the right and 11 to the left.
    const int roomAcross = qMax(1, rightwards ? image.width() - anchor.x() : anchor.x() + 1);
    const int roomDown = qMax(1, downwards ? image.height() - anchor.y() : anchor.y() + 1);
    if (width > roomAcross) {
        height = parts.isEmpty() ? height : qMax(1, scaled(height, roomAcross, width));
        width = roomAcross;
    }
    // Both limits only shrink, so the width still fits after this one. At 3:2 from the corner of a
    // 100 x 50 image, a width of 90 asks for a height of 60; that is cut to 50, and the width
    // becomes 90 * 50 / 60 = 75.
    if (height > roomDown) {
        width = parts.isEmpty() ? width : qMax(1, scaled(width, roomDown, height));
        height = roomDown;
    }
    moving = anchor + QPoint(rightwards ? width - 1 : 1 - width, downwards ? height - 1 : 1 - height);
}

static int millimetresToPixels(int millimetres, int dpi)
{
    // Computed in double and cut to whole pixels: 150 mm at 300 dpi gives 1771. The cap keeps the
    // later addition to the anchor within an int.
    return int(qMin(double(millimetres) * 12 * dpi / 30.479 / 10, double(INT_MAX / 4)));
}

void ViewSelection::fit(const QSize &image, int xDpi, int yDpi, bool widthLeads)
{
    if (!rect.isValid() || image.isEmpty())
        return;
    // An oversized rectangle shrinks in proportion before it is moved, since qBound() needs an
    // upper limit that isn't below zero.
    if (rect.width() > image.width())
        rect.setSize(QSize(image.width(), qMax(1, scaled(rect.height(), image.width(), rect.width()))));
    if (rect.height() > image.height())
        rect.setSize(QSize(qMax(1, scaled(rect.width(), image.height(), rect.height())), image.height()));
    rect.moveTo(qBound(0, rect.x(), image.width() - rect.width()), qBound(0, rect.y(), image.height() - rect.height()));

    // With the anchor at the top left, applyRatio() measures its room to the right and downwards,
    // and that corner stays where it is.
    anchor = rect.topLeft();
    moving = rect.bottomRight();
    // Each axis uses its own resolution. Paper larger than the room left is cut down by
    // applyRatio() afterwards.
    if (ratioMode == PrintSize && !ratio.isEmpty() && tellsPrintSize(std::min(xDpi, yDpi))) {
        const QSize paper = effectiveRatio(image);
        moving = anchor + QPoint(millimetresToPixels(paper.width(), xDpi), millimetresToPixels(paper.height(), yDpi));
    }
    applyRatio(image, widthLeads);
    rect = spanned();
}
