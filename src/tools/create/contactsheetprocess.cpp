/*
 * Paints pages with a grid of captioned thumbnails and writes them as files, or keeps a single
 * page in memory for a preview. run() works out the number of pages, and renderPage() draws
 * background, header and footer, gets its cells from loadCells() and places them with drawCell().
 * Files are loaded and scaled on several threads, while painting and writing stay on the thread of
 * run(). `pages` has to be set before the first page is drawn, since fillIn() puts it into the
 * texts.
 */
#include "tools/create/contactsheetprocess.h"

#include "core/filenames.h"
#include "core/jobsettings.h"
#include "core/pathparts.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "items/templates/caption.h"
#include "libzov/core/parallel.h"
#include "libzov/ops/zovops.h"

#include <QPainter>

ContactSheetProcess::ContactSheetProcess(const PictureSources &pictures, const ContactSheetParams &params)
    : pictures(pictures)
    , params(params)
    , folder(params.outputFolder)
{
}

bool ContactSheetProcess::startJob(QWidget *parent, int page)
{
    // Set before the thread starts, since run() reads it there.
    requestedPage = page;
    return runModally(parent, tr("Creating contact sheet..."));
}

void ContactSheetProcess::run()
{
    const int perPage = params.rows * params.columns;
    // Rounds up: 25 pictures at 12 a page give (24 + 12) / 12 = 3 pages, 24 give 2 and none give
    // 0. Rows and columns must be at least 1.
    pages = (pictures.size() - 1 + perPage) / perPage;
    // A maximum of 0 turns a QProgressBar into a busy indicator, which suits a single page.
    emit progressStarted(requestedPage < 0 ? pictures.size() : 0);
    // A requested page past the last one skips the loop and leaves `result` null.
    for (int page = qMax(requestedPage, 0); page < pages && !cancelled; ++page) {
        const QImage image = renderPage(page);
        if (cancelled)
            return; // it lacks photos
        Bitmap sheet = Bitmap::fromImage(image);
        if (!sheet.isNull())
            sheet.setDpi(params.dpi, params.dpi, false);
        if (page == requestedPage) {
            result = sheet;
            return;
        }
        writePage(sheet, page);
    }
}

QString ContactSheetProcess::fillIn(QString text, int page) const
{
    text.replace("{Page number}", QString::number(page + 1));
    text.replace("{Page count}", QString::number(pages));
    return text.replace("{Current date}", QDate::currentDate().toString(Qt::TextDate));
}

static void drawBackground(QPainter &painter, const QSize &page, const QString &path)
{
    ZovScopedBitmap bitmap;
    // A background that can't be loaded leaves the plain colour and is not listed as unreadable.
    if (path.isEmpty() || loadPicture(path, { LoadColors::Srgb, page, true }, &bitmap))
        return;
    const QImage image = ZOV::toImage(&bitmap);
    // Covers the whole page, and what sticks out is cut evenly. On a page of 1000 x 1400 a picture
    // of 1600 x 1200 becomes 1866 x 1400 and starts at x = -433.
    const QSize size = image.size().scaled(page, Qt::KeepAspectRatioByExpanding);
    painter.drawImage(QRect(QPoint((page.width() - size.width()) / 2, (page.height() - size.height()) / 2), size),
        image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

// A name that is wider than its picture would lose both ends.
static QString shortened(const QString &caption, const QFontMetrics &metrics, int width)
{
    // elidedText() works on a single line, so each line is shortened by itself.
    QStringList lines = caption.split('\n');
    for (QString &line : lines)
        line = metrics.elidedText(line, Qt::ElideMiddle, width);
    return lines.join('\n');
}

// Answers what the text leaves of the area.
static QRect drawMarginText(QPainter &painter, const QRect &area, Qt::AlignmentFlag edge, const QString &text)
{
    if (text.isEmpty())
        return area;
    // The block as a whole is centred, but its lines are drawn flush left within it. TextDontClip
    // keeps glyphs that reach past the measured box.
    const QRect place = painter.fontMetrics().boundingRect(area, Qt::AlignHCenter | edge, text);
    painter.drawText(place, Qt::AlignLeft | Qt::TextDontClip, text);
    const bool above = edge == Qt::AlignTop;
    return area.adjusted(0, above ? place.height() : 0, 0, above ? 0 : -place.height());
}

void ContactSheetProcess::drawCell(QPainter &painter, const Cell &cell, const QRect &thumbnail, const QRect &caption)
{
    if (params.useThumbBackColor)
        painter.fillRect(thumbnail, params.thumbBackColor);
    if (params.useTextBackColor)
        painter.fillRect(caption, params.textBackColor);
    // An unreadable file has a null picture: nothing is drawn for it, but its backgrounds and
    // caption still appear.
    const QSize free = thumbnail.size() - cell.picture.size();
    painter.drawImage(thumbnail.topLeft() + QPoint(free.width() / 2, free.height() / 2), cell.picture);
    // Lines beyond the caption's height are cut off here. Clipping has to end again, or the next
    // cell's thumbnail would be cut away.
    painter.setClipRect(caption);
    painter.drawText(caption, Qt::AlignCenter, shortened(cell.caption, painter.fontMetrics(), caption.width()));
    painter.setClipping(false);
}

QImage ContactSheetProcess::renderPage(int page)
{
    const bool opaque = params.backColor.alpha() == 255;
    QImage image(params.pageWidth, params.pageHeight, opaque ? QImage::Format_RGB32 : QImage::Format_ARGB32);
    if (image.isNull())
        return image;
    image.fill(params.backColor);
    // The font's points are those of the printed sheet.
    image.setDotsPerMeterX(qRound(params.dpi / 0.0254));
    // Both are set before the painter starts, because it turns points into pixels by the image's
    // resolution. 300 dpi are 11811 dots per metre.
    image.setDotsPerMeterY(image.dotsPerMeterX());
    QPainter painter(&image);
    painter.setRenderHints(QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    drawBackground(painter, image.size(), params.backImage);
    painter.setFont(params.font);
    painter.setPen(params.textColor);

    QRect content(params.horzMargin, params.vertMargin, params.pageWidth - 2 * params.horzMargin,
        params.pageHeight - 2 * params.vertMargin);
    content = drawMarginText(painter, content, Qt::AlignTop, fillIn(params.header, page));
    content = drawMarginText(painter, content, Qt::AlignBottom, fillIn(params.footer, page));
    // What is left between the margins, less the gaps, is shared out: 1000 pixels, 4 columns and
    // gaps of 20 give (1000 - 60) / 4 = 235. A remainder stays empty at the right and the bottom.
    const QSize cell((content.width() - (params.columns - 1) * params.horzSpacing) / params.columns,
        (content.height() - (params.rows - 1) * params.vertSpacing) / params.rows);
    // Counts the lines of the template, not of the expanded captions, so that all cells have the
    // same height.
    const int captionLines = params.info.isEmpty() ? 0 : params.info.count('\n') + 1;
    const QFontMetrics metrics = painter.fontMetrics();
    const int captionHeight = (metrics.ascent() + metrics.height()) * captionLines;
    const QSize area(cell.width(), cell.height() - captionHeight);

    const int perPage = params.rows * params.columns, first = page * perPage;
    // The last page may be short: of 25 pictures at 12 a page, page 2 starts at 24 and loads 1.
    const QVector<Cell> cells = loadCells(first, qMin(perPage, pictures.size() - first), area);
    for (int i = 0; i < cells.size(); ++i) {
        // Fills row by row: with 4 columns, cell 5 stands in column 1 of row 1, both counted from
        // 0.
        const QPoint corner = content.topLeft()
            + QPoint(i % params.columns * (cell.width() + params.horzSpacing),
                i / params.columns * (cell.height() + params.vertSpacing));
        const QRect caption(corner + QPoint(0, area.height()), QSize(cell.width(), captionHeight));
        drawCell(painter, cells[i], QRect(corner, area), caption);
    }
    return image;
}

QVector<ContactSheetProcess::Cell> ContactSheetProcess::loadCells(int firstFile, int count, const QSize &area)
{
    QVector<Cell> cells(count);
    // Read here one after another, since the tasks below would otherwise share one
    // DescriptionFile.
    if (!params.info.isEmpty()) {
        DescriptionFile descriptions;
        for (int i = 0; i < count; ++i)
            cells[i].annotation = descriptions.description(pictures[firstFile + i].path);
    }
    // Fetched once, so that the tasks don't go through the vector's detaching access. Each of them
    // writes to its own cell only.
    Cell *const cell = cells.data();
    // Starts at the page's first file, so that the progress runs on across the pages.
    std::atomic<int> done{ firstFile };
    zovParallelTasks(count, QThread::idealThreadCount(), withSettings([&](int i) {
        if (cancelled)
            return;
        loadCell(pictures[firstFile + i], area, &cell[i]);
        emit progressChanged(++done);
    }));
    // Collected after the tasks have ended, so the list needs no lock and keeps the order of the
    // pictures. Cells skipped by a cancel still have `readable` true and are not reported.
    for (int i = 0; i < count; ++i) {
        if (!cells[i].readable)
            unreadable.append(pictures[firstFile + i].path);
    }
    return cells;
}

// Into the area, or cut to its shape.
static QImage makeThumbnail(ZOV_BITMAP *bitmap, const QSize &area, bool fill)
{
    if (makeTrueColor(bitmap))
        return QImage();
    // Cuts the largest middle part that has the area's shape: for a square area, 1600 x 1200 loses
    // 200 columns on either side. The resize to the area then distorts nothing.
    if (fill) {
        const QSize part = area.scaled(bitmap->width, bitmap->height, Qt::KeepAspectRatio).expandedTo(QSize(1, 1));
        const ZOV_RECT middle
            = { (bitmap->width - part.width()) / 2, (bitmap->height - part.height()) / 2, part.width(), part.height() };
        if (zovCrop(bitmap, nullptr, &middle))
            return QImage();
    }
    // Uncropped, 1600 x 1200 becomes 200 x 150 in an area of 200 x 200. A very flat picture would
    // come out with a height of 0, hence the minimum of 1.
    const QSize size
        = fill ? area : QSize(bitmap->width, bitmap->height).scaled(area, Qt::KeepAspectRatio).expandedTo(QSize(1, 1));
    if (zovResize(bitmap, nullptr, size.width(), size.height(), ZOV_RESIZE_LANCZOS))
        return QImage();
    return ZOV::toImage(bitmap);
}

// Runs on several threads at once, so it is const and writes to nothing but its own cell.
void ContactSheetProcess::loadCell(const PictureSource &picture, const QSize &area, Cell *cell) const
{
    ZovScopedBitmap bitmap;
    ZovFileInfo info;
    cell->readable = !loadPicture(picture, { LoadColors::Srgb, area, params.fill, true }, &bitmap, &info);
    // The area is empty when captions and margins use up the cell; the caption is made all the
    // same.
    if (cell->readable && !area.isEmpty())
        cell->picture = makeThumbnail(&bitmap, area, params.fill);
    if (!params.info.isEmpty())
        cell->caption = expandCaption(params.info, picture.path, info, cell->annotation);
}

void ContactSheetProcess::writePage(const Bitmap &page, int number)
{
    const QString extension = '.' + QString::fromLatin1(zovGetFormatDefaultExtension(params.formatIndex));
    const QString start = folder.endsWith('/') ? folder : folder + '/';
    QString path;
    // Numbers follow the pages, counted from 0, but never go back. If 0 and 1 are taken, the first
    // page gets 2 and the second 3.
    nextNumber = qMax(nextNumber, number);
    // May be asked more than once for a page. The number has moved on by then, so each call offers
    // a new name.
    const auto freeName = [&] {
        do
            path = start + numberedName(params.fileNameTemplate, nextNumber++) + extension;
        while (isNameTaken(path));
        return path;
    };
    const auto write = [&](const QString &name) {
        return ZOV::saveWithSettings(
            name, platform::WriteAs::newFile(), page.zovBitmap(), params.formatIndex, params.saveSettings);
    };
    if (page.isNull() || folder.isEmpty() || ZOV::saveUnderFreeName(freeName, write))
        unwritten.append(path);
}

#include "moc_contactsheetprocess.cpp"
