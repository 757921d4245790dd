/*
 * Draws one contact sheet per film: an optional header with facts about the file, and below it a
 * grid of frames taken at even steps. `run` makes the sheets one after the other and emits each as
 * soon as it is ready, looking at `cancelled` only between films. `createSheet` fetches all frames
 * in one call, measures the header, sizes the sheet from both and then paints. The cell width
 * follows from the sheet's width, the cell height from the first frame.
 */
#include "tools/create/videogalleryprocess.h"

#include "core/displaytext.h"
#include "core/pathparts.h"
#include "image/films/videoframegenerator.h"

#include <QFileInfo>
#include <QPainter>

static const int timecodeSize = 16;

// Filled by a single call of `framesAt`. `frames` and `times` belong together by index.
struct VideoGalleryProcess::Film {
    QList<QImage> frames;
    QList<qint64> times; // of each frame, milliseconds
    qint64 duration = 0; // milliseconds
    qint64 bitRate = 0;
    QSize frameSize;
};

void VideoGalleryProcess::run()
{
    emit progressStarted(files.size());
    if (!hasCells())
        return;
    for (int i = 0; i < files.size() && !cancelled; ++i) {
        const Bitmap sheet = createSheet(files[i]);
        emit progressChanged(i);
        // The emitted name ends with the dot and has no extension.
        if (sheet.isNull())
            unreadable.append(files[i]);
        else
            emit imageCreated(PathParts(files[i]).baseName + '.', sheet);
    }
}

static QString hoursMinutesSeconds(qint64 milliseconds)
{
    // Fractions of a second are dropped: 3725900 ms give 01:02:05.
    const qint64 seconds = milliseconds / 1000;
    return QString("%1:%2:%3")
        .arg(seconds / 3600, 2, 10, QChar('0'))
        .arg(seconds / 60 % 60, 2, 10, QChar('0'))
        .arg(seconds % 60, 2, 10, QChar('0'));
}

bool VideoGalleryProcess::hasCells() const
{
    // The columns are tested first, because `cellWidth` divides by them.
    return columns > 0 && rows > 0 && cellWidth() > 0;
}

int VideoGalleryProcess::cellWidth() const
{
    // `drawBorder` counts as 0 or 1, the pixels on each side of a cell. A width of 1000 with 4
    // columns, a spacing of 10 and borders leaves 942, so cells are 235 wide and 2 pixels stay
    // free at the right.
    return (width - 2 * drawBorder * columns - (columns + 1) * spacing) / columns;
}

QString VideoGalleryProcess::headerText(const QString &path, const Film &film) const
{
    return tr("Filename") + ": " + PathParts(path).fileName() + '\n' + tr("File size") + ": "
        + formatFileSize(QFileInfo(path).size()) + '\n' + tr("Dimensions") + ": "
        + QString("%1 x %2").arg(film.frameSize.width()).arg(film.frameSize.height()) + '\n' + tr("Duration") + ": "
        + hoursMinutesSeconds(film.duration) + '\n' + tr("Bit rate") + ": "
        + QString::number(film.bitRate / 1e6, 'f', 2) + "Mbps";
}

Bitmap VideoGalleryProcess::createSheet(const QString &path) const
{
    if (!hasCells())
        return Bitmap();
    QList<int> percents;
    // With a start of 10 and 9 cells, this gives 10, 20 and so on up to 90. The end of the film
    // itself is not asked for.
    for (int i = 0, count = rows * columns; i < count; ++i)
        percents += start + (100 - start) * i / count;
    Film film;
    film.frames = VideoFrameGenerator().framesAt(
        path, cellWidth(), percents, &film.duration, &film.bitRate, &film.frameSize, &film.times);
    const int frameHeight = film.frames.first().height();
    if (!frameHeight)
        return Bitmap();

    const QFont font(fontName, fontSize);
    const QString header = info ? headerText(path, film) : QString();
    // Text is measured for the same kind of device that it is painted on, so the header gets the
    // height it needs.
    QImage probe(1, 1, QImage::Format_RGB32);
    const int headerHeight
        = info ? QFontMetrics(font, &probe).boundingRect(QRect(0, 0, width, width), 0, header).height() : 0;
    QImage sheet(
        width, headerHeight + rows * (frameHeight + 2 * drawBorder) + (rows + 1) * spacing, QImage::Format_RGB32);
    // Qt gives a null image when the memory can't be had.
    if (sheet.isNull())
        return Bitmap();
    sheet.fill(fontBackColor);
    QPainter painter(&sheet);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter.setPen(fontColor);
    painter.setFont(font);
    painter.drawText(sheet.rect(), 0, header);
    painter.setFont(QFont(fontName, timecodeSize));
    drawCells(&painter, film, headerHeight + spacing);
    // The painter must let go of the image before it is converted.
    painter.end();
    return Bitmap::fromImage(sheet);
}

// All cells have the size of the first frame; what is narrower than its column stands in the middle.
void VideoGalleryProcess::drawCells(QPainter *painter, const Film &film, int top) const
{
    const QSize size = film.frames.first().size();
    const int border = drawBorder;
    for (int i = 0; i < film.frames.size(); ++i) {
        // The last term centres the frame in its column.
        const int x = spacing + i % columns * (cellWidth() + spacing + 2 * border) + (cellWidth() - size.width()) / 2;
        const int y = top + i / columns * (size.height() + spacing + 2 * border);
        const QRect place(QPoint(x + border, y + border), size);
        if (drawBorder) {
            // One pixel larger on each side than the frame. The second fill leaves just that rim
            // in the border colour.
            painter->fillRect(place + QMargins(1, 1, 1, 1), borderColor);
            painter->fillRect(place, fontBackColor);
        }
        painter->drawImage(place.topLeft(), film.frames[i]);
        if (timecode)
            painter->drawText(place.x(), place.y() + size.height() - 8, ' ' + hoursMinutesSeconds(film.times[i]));
    }
}

#include "moc_videogalleryprocess.cpp"
