#include "tools/print/printlayout.h"

#include <QFontMetricsF>
#include <QPainter>

#include <algorithm>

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

static bool fillsPage(const PrintOptions &options)
{
    return options.fill && options.size == PrintOptions::FitPage;
}

namespace {

struct SizedPicture {
    SizedPicture(const PrintOptions &options, const QSizeF &picture, const QSizeF &room);

    QSizeF shown, whole;
    bool reduced = false;
};

} // namespace

SizedPicture::SizedPicture(const PrintOptions &options, const QSizeF &picture, const QSizeF &room)
{
    QSizeF box = options.size == PrintOptions::FitPage ? room
        : options.size == PrintOptions::ActualSize     ? picture
                                                       : options.box;
    const bool lies = (box.width() > box.height()) != (picture.width() > picture.height());
    if (options.size == PrintOptions::PresetSize && lies)
        box.transpose();
    whole = picture.scaled(box, options.fill ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio);
    shown = whole.boundedTo(box);
    constexpr double rounding = 0.01;
    reduced = shown.width() > room.width() + rounding || shown.height() > room.height() + rounding;
    if (reduced) {
        const QSizeF fitting = shown.scaled(room, Qt::KeepAspectRatio);
        whole *= fitting.width() / shown.width();
        shown = fitting;
    }
}

// An overview is read upright, so a picture only turns for the size that was asked for, or to lose less at its edges.
static bool fitsBetter(const PrintOptions &options, const SizedPicture &turned, const SizedPicture &upright)
{
    constexpr double noticeable = 1.001;
    return fillsPage(options) ? turned.whole.width() * noticeable < upright.whole.width()
                              : upright.reduced && turned.whole.width() > upright.whole.width() * noticeable;
}

static PrintPlace placeInCell(const PrintOptions &options, const QSizeF &picture, const QRectF &cell)
{
    PrintPlace place;
    const double textHeight = captionHeight(options);
    const QSizeF room(cell.width(), cell.height() - textHeight);
    if (picture.isEmpty() || room.isEmpty())
        return place;
    const SizedPicture upright(options, picture, room), turned(options, picture, room.transposed());
    place.turned = fitsBetter(options, turned, upright);
    const SizedPicture &best = place.turned ? turned : upright;
    place.reduced = best.reduced;
    place.whole = best.whole;
    const QSizeF size = place.turned ? best.shown.transposed() : best.shown;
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
    const QRectF inside
        = QRectF(QPointF(), page.size).marginsRemoved(fillsPage(options) ? options.leastMargins : options.margins);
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

static int countTurned(const PrintPage &page)
{
    return std::count_if(page.places.begin(), page.places.end(), [](const PrintPlace &place) { return place.turned; });
}

PrintPage layOutPage(const PrintOptions &options, const QVector<QSizeF> &pictures)
{
    if (options.orientation != PrintOptions::ByPicture)
        return layOutPage(options, pictures, options.orientation == PrintOptions::Landscape);
    // The way in which the pictures come out larger, or else more of them upright. What fits both ways stays upright.
    const PrintPage portrait = layOutPage(options, pictures, false), landscape = layOutPage(options, pictures, true);
    const double ratio = printedArea(landscape) / qMax(printedArea(portrait), 1.0);
    const bool turnsLess = ratio > 0.999 && countTurned(landscape) < countTurned(portrait);
    return ratio > 1.001 || turnsLess ? landscape : portrait;
}

void drawPicture(QPainter &painter, const PrintPlace &place, const QImage &picture)
{
    const QSizeF shown = place.turned ? place.picture.size().transposed() : place.picture.size();
    const QSizeF pixels(picture.width() * shown.width() / place.whole.width(),
        picture.height() * shown.height() / place.whole.height());
    const QPointF corner((picture.width() - pixels.width()) / 2, (picture.height() - pixels.height()) / 2);
    painter.save();
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.translate(place.picture.center());
    painter.rotate(place.turned ? -90 : 0);
    painter.drawImage(QRectF(QPointF(-shown.width() / 2, -shown.height() / 2), shown), picture, QRectF(corner, pixels));
    painter.restore();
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
