#include "tools/print/printpreview.h"

#include <QPainter>
#include <QtMath>

PrintPreview::PrintPreview(QWidget *parent)
    : QWidget(parent)
{
    setMinimumSize(320, 320);
}

void PrintPreview::setPage(const PrintPage &newPage, const PrintOptions &newOptions, const QVector<QImage> &newPictures,
    const QStringList &newCaptions)
{
    page = newPage;
    options = newOptions;
    pictures = newPictures;
    captions = newCaptions;
    update();
}

// The painter alone would leave out pixels, which shows in small pictures.
static QImage smoothlyReduced(const QImage &picture, const QSizeF &size)
{
    const QSize pixels(qCeil(size.width()), qCeil(size.height()));
    return pixels.width() < picture.width() ? picture.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                                            : picture;
}

void PrintPreview::paintEvent(QPaintEvent *)
{
    if (page.size.isEmpty())
        return;
    constexpr int border = 8;
    const QSizeF sheet = page.size.scaled(QSizeF(size()) - QSizeF(2 * border, 2 * border), Qt::KeepAspectRatio);
    const QRectF place(QPointF((width() - sheet.width()) / 2, (height() - sheet.height()) / 2), sheet);
    QPainter painter(this);
    painter.fillRect(place.translated(3, 3), QColor(0, 0, 0, 70));
    painter.fillRect(place, Qt::white);
    painter.setClipRect(place);
    painter.translate(place.topLeft());
    const double scale = sheet.width() / page.size.width();
    painter.scale(scale, scale);
    for (int i = 0; i < page.places.size(); ++i) {
        if (pictures.value(i).isNull())
            painter.fillRect(page.places[i].picture, QColor(225, 225, 225));
        else
            drawPicture(painter, page.places[i], smoothlyReduced(pictures[i], page.places[i].whole * scale));
        drawCaption(painter, page.places[i], captions.value(i), options);
    }
}

#include "moc_printpreview.cpp"
