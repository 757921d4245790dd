#include "tools/print/printjob.h"

#include "core/product.h"
#include "modules/printer.h"
#include "platform/replacementfile.h"
#include "widgets/diskanswer.h"

#include <QPageLayout>
#include <QPainter>

#include <algorithm>
#include <optional>

static constexpr double pointsPerInch = 72;
// A PDF file's own 1,200 pixels an inch make photos several times larger, and nobody sees them. Scans in black and
// white are small as they are, and would become photos if they were reduced.
static constexpr int mostPixelsPerInch = 600;

namespace {

class PrintJob {
public:
    PrintJob(Printer &printer, const PrintOptions &options)
        : printer(printer)
        , options(options)
    {
    }

    PrintResult::Status run(const PictureSources &pictures, LongWork &work);

    QStringList unreadable;

private:
    bool beginPage(bool landscape);
    bool printPage(const PictureSources &pictures, LongWork &work);

    Printer &printer;
    const PrintOptions &options;
    QPainter painter;
};

} // namespace

bool PrintJob::beginPage(bool landscape)
{
    QPagedPaintDevice *device = printer.device();
    device->setPageOrientation(landscape ? QPageLayout::Landscape : QPageLayout::Portrait);
    if (painter.isActive() ? !device->newPage() : !painter.begin(device))
        return false;
    painter.resetTransform();
    painter.scale(device->logicalDpiX() / pointsPerInch, device->logicalDpiY() / pointsPerInch);
    return true;
}

// False when the printer refuses.
bool PrintJob::printPage(const PictureSources &pictures, LongWork &work)
{
    QVector<QSizeF> sizes;
    QStringList captions;
    QVector<double> pixelsPerPoint;
    const int dpi = printer.device()->logicalDpiX();
    const bool isPdf = !printer.pdfFile().isEmpty();
    for (const PictureSource &source : pictures) {
        const bool isRead = source.bitmap.isNull() || !options.caption.isEmpty();
        if (isRead && !mayBegin(source.path, work.stop))
            return true;
        const PrintPicture picture = readPicture(source, options.caption);
        sizes += picture.size;
        captions += picture.caption;
        pixelsPerPoint += (isPdf && !picture.isBlackAndWhite ? qMin(dpi, mostPixelsPerInch) : dpi) / pointsPerInch;
    }
    const PrintPage page = layOutPage(options, sizes);
    bool begun = false;
    for (int i = 0; i < pictures.size() && !work.stop; ++i, ++work.done) {
        const PrintPlace &place = page.places[i];
        const QSize pixels = (place.whole * pixelsPerPoint[i]).toSize();
        const QImage image = place.picture.isEmpty() ? QImage() : printedPicture(pictures[i], pixels);
        if (image.isNull()) {
            unreadable += pictures[i].path;
            continue;
        }
        if (!begun && !beginPage(page.landscape))
            return false;
        begun = true;
        drawPicture(painter, place, image);
        drawCaption(painter, place, captions[i], options);
    }
    return true;
}

PrintResult::Status PrintJob::run(const PictureSources &pictures, LongWork &work)
{
    // The margins are ours.
    QPageLayout wholePaper(printer.device()->pageLayout().pageSize(), QPageLayout::Portrait, QMarginsF());
    wholePaper.setMode(QPageLayout::FullPageMode);
    printer.device()->setPageLayout(wholePaper);

    const QString firstName = QFileInfo(pictures.value(0).path).fileName();
    printer.setJobName(firstName.isEmpty() ? product::name : pictures.size() > 1 ? firstName + "..." : firstName);

    work.count = pictures.size();
    const int perPage = picturesPerPage(options);
    bool accepted = true;
    for (int first = 0; first < pictures.size() && accepted && !work.stop; first += perPage)
        accepted = printPage(pictures.mid(first, perPage), work);
    const bool isWhole = accepted && !work.stop;
    const bool printed = painter.isActive() && printer.end(painter, !isWhole);
    if (work.stop)
        return PrintResult::Stopped;
    return isWhole && printed ? PrintResult::Printed : PrintResult::Failed;
}

// Qt doesn't notice a full disk.
static bool isWholePdf(const QString &path)
{
    QFile file(path);
    constexpr int tail = 32;
    return file.open(QIODevice::ReadOnly) && file.seek(qMax<qint64>(0, file.size() - tail))
        && file.readAll().contains("%%EOF");
}

int countReduced(const PrintOptions &options, const PictureSources &pictures, LongWork &work)
{
    int reduced = 0;
    const int perPage = picturesPerPage(options);
    work.count = pictures.size();
    for (int first = 0; first < pictures.size() && !work.stop; first += perPage) {
        QVector<QSizeF> sizes;
        for (const PictureSource &source : pictures.mid(first, perPage)) {
            sizes += readPicture(source, QString()).size;
            ++work.done;
        }
        const QVector<PrintPlace> places = layOutPage(options, sizes).places;
        reduced += std::count_if(places.begin(), places.end(), [](const PrintPlace &place) { return place.reduced; });
    }
    return reduced;
}

PrintResult printPictures(Printer &printer, const PrintOptions &options, const PictureSources &pictures, LongWork &work)
{
    PrintResult result;
    const QString pdf = printer.pdfFile();
    std::optional<platform::ReplacementFile> file;
    if (!pdf.isEmpty()) {
        file.emplace(pdf, platform::WriteAs::thisName(pdf));
        if (file->path().isEmpty())
            return result;
        printer.setPdfFile(file->path());
    }
    PrintJob job(printer, options);
    result.status = job.run(pictures, work);
    result.unreadable = job.unreadable;
    if (file) {
        if (result.status == PrintResult::Printed
            && !(isWholePdf(file->path()) && file->commit() == platform::PendingFile::Done))
            result.status = PrintResult::Failed;
        printer.setPdfFile(pdf);
    }
    return result;
}
