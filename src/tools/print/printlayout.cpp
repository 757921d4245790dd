#include "tools/print/printlayout.h"

#include <QFontMetricsF>
#include <QPainter>

// Fonts have whole pixels, and without hinting ten times the size is ten times the width.
static constexpr double fontScale = 10;
static constexpr double captionGap = 3;

static QFont scaledFont(QFont font)
{
    const double points = font.pointSizeF() > 0 ? font.pointSizeF() : 10;
    font.setPixelSize(qMax(1, qRound(points * fontScale)));
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

static double captionHeight(const PrintOptions &options)
{
    if (options.caption.isEmpty())
        return 0;
    const int lines = options.caption.count('\n') + 1;
    return captionGap + lines * QFontMetricsF(scaledFont(options.font)).lineSpacing() / fontScale;
}

int picturesPerPage(const PrintOptions &options)
{
    return qMax(1, options.columns) * qMax(1, options.rows);
}

static QSizeF wantedSize(const PrintOptions &options, const QSizeF &picture, const QSizeF &cell)
{
    if (options.size == PrintOptions::ActualSize)
        return picture;
    QSizeF box = options.size == PrintOptions::FitPage ? cell : options.box;
    const bool turned = (box.width() > box.height()) != (picture.width() > picture.height());
    if (options.size == PrintOptions::PresetSize && turned)
        box.transpose();
    return picture.scaled(box, Qt::KeepAspectRatio);
}

static PrintPlace placeInCell(const PrintOptions &options, const QSizeF &picture, const QRectF &cell)
{
    PrintPlace place;
    const double textHeight = captionHeight(options);
    const QSizeF room(cell.width(), cell.height() - textHeight);
    if (picture.isEmpty() || room.isEmpty())
        return place;
    QSizeF size = wantedSize(options, picture, room);
    constexpr double rounding = 0.01;
    place.reduced = size.width() > room.width() + rounding || size.height() > room.height() + rounding;
    if (place.reduced)
        size.scale(room, Qt::KeepAspectRatio);
    const QPointF spare(room.width() - size.width(), room.height() - size.height());
    place.picture = QRectF(cell.x() + spare.x() * (options.position % 3) / 2,
        cell.y() + spare.y() * (options.position / 3) / 2, size.width(), size.height());
    if (textHeight > 0)
        place.caption = QRectF(cell.x(), place.picture.bottom() + captionGap, cell.width(), textHeight - captionGap);
    return place;
}

static PrintPage layOutPage(const PrintOptions &options, const QVector<QSizeF> &pictures, bool landscape)
{
    PrintPage page;
    page.landscape = landscape;
    page.size = landscape ? options.paper.transposed() : options.paper;
    const QRectF inside = QRectF(QPointF(), page.size).marginsRemoved(options.margins);
    const int columns = qMax(1, options.columns), rows = qMax(1, options.rows);
    const QSizeF cell(
        (inside.width() - (columns - 1) * options.gap) / columns, (inside.height() - (rows - 1) * options.gap) / rows);
    for (int i = 0; i < pictures.size(); ++i) {
        const QPointF corner = inside.topLeft()
            + QPointF(i % columns * (cell.width() + options.gap), i / columns * (cell.height() + options.gap));
        page.places += placeInCell(options, pictures[i], QRectF(corner, cell));
    }
    return page;
}

static double printedArea(const PrintPage &page)
{
    double area = 0;
    for (const PrintPlace &place : page.places)
        area += place.picture.width() * place.picture.height();
    return area;
}

PrintPage layOutPage(const PrintOptions &options, const QVector<QSizeF> &pictures)
{
    if (options.orientation != PrintOptions::ByPicture)
        return layOutPage(options, pictures, options.orientation == PrintOptions::Landscape);
    // The way in which the pictures come out larger. What fits both ways stays upright.
    const PrintPage portrait = layOutPage(options, pictures, false), landscape = layOutPage(options, pictures, true);
    return printedArea(landscape) > printedArea(portrait) * 1.001 ? landscape : portrait;
}

void drawPicture(QPainter &painter, const PrintPlace &place, const QImage &picture)
{
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place.picture, picture);
}

void drawCaption(QPainter &painter, const PrintPlace &place, const QString &text, const PrintOptions &options)
{
    if (place.caption.isEmpty() || text.isEmpty())
        return;
    painter.save();
    painter.translate(place.caption.topLeft());
    painter.scale(1 / fontScale, 1 / fontScale);
    painter.setFont(scaledFont(options.font));
    painter.setPen(Qt::black);
    const QFontMetricsF metrics(painter.font());
    const double width = place.caption.width() * fontScale;
    // Beside the picture's edge, as the picture stands beside the page's.
    const Qt::Alignment sides[] = { Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight };
    double y = 0;
    for (const QString &line : text.split('\n')) {
        if (y + metrics.height() > place.caption.height() * fontScale + metrics.height() / 2)
            break;
        painter.drawText(QRectF(0, y, width, metrics.height()), int(sides[options.position % 3]) | Qt::TextSingleLine,
            metrics.elidedText(line, Qt::ElideMiddle, width));
        y += metrics.lineSpacing();
    }
    painter.restore();
}
