// PostScript, EPS and PDF through Ghostscript. A document is a program that may loop or crash, so
// the interpreter runs as a process of its own: confined by -dSAFER to a private folder, limited in
// time and memory, and as many at once as there are callers. It never sees the file's name.
#include "libzov/formats/codecs/codecsupport.h"
#include "libzov/formats/codecs/helperprogram.h"
#include "libzov/formats/codecs/pagewriters.h"

#include <QFileInfo>
#include <QRectF>

#include <algorithm>

namespace {

constexpr int pointsPerInch = 72;
// Holds for each start of the interpreter, so a PDF may take it twice, once for measuring and once
// for drawing.
constexpr int secondsForAPage = 20;

// One object serves one load. open comes first, as it puts the document where the interpreter
// looks for it; a PDF is then measured, which also settles the page number, and a single loadPage
// or loadPageOfUnknownSize delivers the picture. The order of the fields matters: dpi is read
// through ctx, and program goes before input, whose file the link in the program's folder points
// to.
class Ghostscript {
public:
    explicit Ghostscript(ZOV_LOAD_CONTEXT *context);

    int open(ZOV_STREAM *stream);
    // In points, as the page is shown. Sets the load's image count.
    int measurePdfPage(QSizeF *size);
    // A page whose size is known, so that a probe needs no more and a reduced load less.
    int loadPage(QSizeF size, QStringList arguments, const QStringList &job);
    int loadPageOfUnknownSize(const QStringList &arguments, const QStringList &job);
    QStringList pageSelection() const;
    // Empty when the page keeps its size. Else the caller turns it with the page.
    QSizeF chosenPaper() const { return QSizeF(ctx->params.pdfPageWidth, ctx->params.pdfPageHeight); }

private:
    int start(const QStringList &arguments);
    int render(double resolution, QStringList arguments, const QStringList &job, QSize fileSize);
    int beginPicture(QSize size, QSize fileSize);

    ZOV_LOAD_CONTEXT *ctx;
    const int dpi;
    ZovNamedInput input;
    ZovHelperProgram program;
};

// What a PostScript file's comments tell
struct Structure {
    QRectF boundingBox;
    int pages = 0;
};

} // namespace

static const QString &interpreterPath()
{
    // Looked up once and kept as long as the program runs, so later changes of the environment
    // have no effect. If the user's library is given as a path that does not exist, Ghostscript
    // counts as not installed. A bare name cannot be checked like that, since the system's loader
    // searches for it.
    static const QString path = [] {
        char found[ZOV_PATH_SIZE];
        const QString library = qEnvironmentVariable("LUMORA_GS_DLL");
        const bool libraryIsMissing = library.contains('/') && !QFileInfo::exists(library);
        return !libraryIsMissing && zovFindComponentFile("gs", found) ? QFile::decodeName(found) : QString();
    }();
    return path;
}

int zovGhostscriptAvailable()
{
    return !interpreterPath().isEmpty();
}

Ghostscript::Ghostscript(ZOV_LOAD_CONTEXT *context)
    : ctx(context)
    , dpi(ctx->params.pdfDpi ? ctx->params.pdfDpi : pointsPerInch)
    , program([context] { return zovLoadProgress(context, 0); })
{
    // Ghostscript adds the options in this variable to its command line, so those of the user's
    // environment are kept away from it.
    program.setVariable("GS_OPTIONS", QString());
    // The program is a thin shell around its library, so the user's own can take that one's place.
    if (const QString library = qEnvironmentVariable("LUMORA_GS_DLL"); !library.isEmpty())
        program.setVariable("LD_PRELOAD", library);
}

int Ghostscript::open(ZOV_STREAM *stream)
{
    if (int status = input.open(stream))
        return status;
    // The link lies in another folder, where a relative target would lead to the wrong place.
    const QString file = QFileInfo(QFile::decodeName(input.path())).absoluteFilePath();
    return QFile::link(file, program.pathOf("document")) ? ZOV_OK : ZOV_CANNOT_CREATE;
}

int Ghostscript::start(const QStringList &arguments)
{
    // -K counts in kilobytes, so the limit is about 2 GB. Under -dSAFER the script of
    // measurePdfPage could not open the document without the permission. These options stand in
    // front because Ghostscript works through its command line in order and has to know them
    // before anything runs.
    QStringList common = { "-q", "-dSAFER", "-P-", "-dBATCH", "-dNOPAUSE", "-K2000000", "--permit-file-read=document" };
    if (const QString resources = qEnvironmentVariable("LUMORA_GS_LIB"); !resources.isEmpty())
        common << "-I" + resources;
    return program.start(interpreterPath(), common + arguments, QDeadlineTimer(secondsForAPage * 1000));
}

int Ghostscript::measurePdfPage(QSizeF *size)
{
    // The script prints one line: PAGE, the number of pages, four numbers each of MediaBox and
    // CropBox, Rotate and UserUnit, 12 fields in all. A page number behind the end becomes the
    // last page. "entry" takes a key and a default, so a page without a CropBox repeats its
    // MediaBox, and one without either counts as 612 by 792.
    const QString script
        = QString("(document) (r) file runpdfbegin /pages pdfpagecount def "
                  "/page %1 pages 2 copy gt { exch } if pop pdfgetpage def "
                  "/entry { page 2 index known { pop page exch get } { exch pop } ifelse } def "
                  "/say { 32 string cvs print ( ) print } def (\\nPAGE ) print pages say "
                  "/MediaBox [0 0 612 792] entry dup { say } forall /CropBox exch entry { say } forall "
                  "/Rotate 0 entry say /UserUnit 1 entry say (\\n) print flush")
              .arg(qint64(ctx->imageIndex) + 1);
    if (int status = start({ "-dNODISPLAY", "-c", script }))
        return status;
    QByteArray line;
    // Warnings of the interpreter may come first and are passed over. A read error before the
    // wanted line means a corrupt document; other errors are handed on as they are.
    while (!line.startsWith("PAGE ")) {
        if (int status = program.readLine(&line))
            return status == ZOV_READ_ERROR ? ZOV_CORRUPT : status;
    }
    const QByteArrayList fields = line.simplified().split(' ');
    if (fields.size() != 12 || fields[1].toInt() < 1)
        return ZOV_CORRUPT;
    const auto box = [&](int first) {
        const auto number = [&](int index) { return fields[first + index].toDouble(); };
        return QRectF(QPointF(number(0), number(1)), QPointF(number(2), number(3))).normalized();
    };
    // The part of the CropBox outside the MediaBox does not count. Where the two have nothing in
    // common, the MediaBox is taken. UserUnit enlarges the page: at 2, 612 points become 1224.
    const QRectF visible = box(2) & box(6);
    *size = (visible.isEmpty() ? box(2) : visible).size() * fields[11].toDouble();
    // A quarter turn either way, 90, 270 or -90, leaves a remainder and swaps the sides; 0 and 180
    // do not.
    if (int(fields[10].toDouble()) % 180)
        size->transpose();
    ctx->imageCount = fields[1].toInt();
    // The same limit as in the script, so that pageSelection later names the page that was
    // measured: index 8 in a file of 3 pages becomes 2.
    ctx->imageIndex = std::min(ctx->imageIndex, ctx->imageCount - 1);
    return ZOV_OK;
}

QStringList Ghostscript::pageSelection() const
{
    const QString page = QString::number(ctx->imageIndex + 1);
    return { "-dFirstPage=" + page, "-dLastPage=" + page };
}

int Ghostscript::beginPicture(QSize size, QSize fileSize)
{
    if (!zovCodecSizeIsSane(size.width(), size.height()))
        return ZOV_NO_MEMORY;
    ctx->info.holds |= ZOV_HOLDS_DOCUMENT;
    ZOV_IMAGE_HEADER header = zovCodecHeader(size.width(), size.height(), 3, 8, ZOV_COMPRESSION_NONE);
    // A reduced picture tells the size of the full page beside its own. An invalid size, as from
    // loadPageOfUnknownSize, leaves the header's values alone.
    if (fileSize.isValid()) {
        header.fileWidth = fileSize.width();
        header.fileHeight = fileSize.height();
    }
    header.xDpi = header.yDpi = dpi;
    return zovLoadBegin(ctx, &header);
}

int Ghostscript::render(double resolution, QStringList arguments, const QStringList &job, QSize fileSize)
{
    // The picture comes through standard output. What the document itself prints is therefore sent
    // to standard error, or it would get between the pixels.
    arguments << "-sDEVICE=ppmraw"
              << "-sOutputFile=%stdout"
              << "-sstdout=%stderr"
              << "-dTextAlphaBits=4"
              << "-dGraphicsAlphaBits=4"
              << "-dDOINTERPOLATE" // or thin lines of scans are lost
              << "-r" + QString::number(resolution, 'f', 6);
    if (ctx->params.pdfCie)
        arguments << "-dUseCIEColor";
    if (int status = start(arguments + job))
        return status;

    // "P6", the size and the largest value
    QByteArrayList lines;
    // The third line is read although its value is not used, because the pixels begin right behind
    // it. Comment lines do not count as one of the three, but at most 8 lines are read, so a
    // stream of comments ends as corrupt.
    for (int count = 0; count < 8 && lines.size() < 3; ++count) {
        QByteArray line;
        if (int status = program.readLine(&line))
            return status == ZOV_READ_ERROR ? ZOV_CORRUPT : status;
        if (!line.startsWith('#'))
            lines << line;
    }
    const QByteArrayList sides = lines.value(1).split(' ');
    if (lines.value(0) != "P6" || sides.size() != 2)
        return ZOV_CORRUPT;
    const QSize size(sides[0].toInt(), sides[1].toInt());
    int status = beginPicture(size, fileSize);
    for (int line = 0; !status && line < size.height(); ++line) {
        if (!(status = program.read(ctx->lineBuffer, size_t(size.width()) * 3)))
            status = zovLoadPutLines(ctx, 0, -1, 1);
    }
    zovLoadEnd(ctx);
    return status;
}

int Ghostscript::loadPage(QSizeF size, QStringList arguments, const QStringList &job)
{
    size *= double(dpi) / pointsPerInch;
    // Written as a negated whole so that NaN, for which every comparison is false, is refused too.
    // It has to come before the conversion to whole pixels.
    if (!(size.width() > 0 && size.width() < ZOV_MAX_SIDE && size.height() > 0 && size.height() < ZOV_MAX_SIDE))
        return ZOV_CORRUPT;
    const QSize full = size.toSize().expandedTo(QSize(1, 1));
    // A probe ends here with the size alone and starts no process for drawing.
    if (ctx->infoOnly)
        return beginPicture(full, full);
    // Twice the box, as thin lines and small letters look better averaged down than drawn small.
    int width, height;
    zovGetReducedSize(ctx, full.width(), full.height(), &width, &height);
    // An A4 page at 300 dpi has 2479 by 3508 pixels. For a reduced height of 256 the scale is 512
    // / 3508, about 0.146, so 362 by 512 pixels are drawn at about 43.8 dpi. Without a reduction
    // the 2 is cut to 1 and the page is drawn at full size.
    const double scale = std::min(2.0 * std::max(width, height) / std::max(full.width(), full.height()), 1.0);
    const QSize pixels = (size * scale).toSize().expandedTo(QSize(1, 1));
    if (!zovCodecSizeIsSane(pixels.width(), pixels.height()))
        return ZOV_NO_MEMORY;
    // Fixes the picture to these pixels, whatever paper the document asks for. The size has to go
    // with the resolution passed below, as both carry the same scale.
    arguments << QString("-g%1x%2").arg(pixels.width()).arg(pixels.height()) << "-dFIXEDMEDIA";
    return render(dpi * scale, arguments, job, full);
}

int Ghostscript::loadPageOfUnknownSize(const QStringList &arguments, const QStringList &job)
{
    return render(dpi, arguments, job, QSize());
}

static bool hasEndMark(ZOV_STREAM *stream)
{
    constexpr int searched = 1024;
    // The position is put back at the end, because the caller goes on to open the document from
    // there. A file shorter than the searched part is looked at from its start.
    const int64_t position = zovTell(stream);
    zovSeek(stream, std::max<int64_t>(stream->size - searched, 0));
    const bool found = zovPeek(stream, searched).find("%%EOF") != std::string::npos;
    zovSeek(stream, position);
    return found;
}

static int zovReadPdf(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    // Anything may stand before the signature, but other formats embed PDF too.
    const size_t signature = zovPeek(stream, 1024).find("%PDF-");
    // A signature at offsets 0 to 3 is enough under any name. From offset 4 on, only a file named
    // .pdf is taken.
    const bool isNamedPdf = stream->path && QByteArray(stream->path).toLower().endsWith(".pdf");
    if (signature == std::string::npos || (signature > 3 && !isNamedPdf))
        return ZOV_NOT_THIS_FORMAT;
    if (!zovGhostscriptAvailable())
        return zovLoadRefuse(ctx, "Ghostscript is not installed");
    // The interpreter finds some pages in a cut file, too.
    if (!hasEndMark(stream))
        ctx->info.flags |= ZOV_INFO_DAMAGED;
    Ghostscript interpreter(ctx);
    QSizeF size;
    int status = interpreter.open(stream);
    if (status || (status = interpreter.measurePdfPage(&size)))
        return status;
    // measurePdfPage has measured the visible part of the page, so the interpreter must draw the
    // CropBox too and not the whole MediaBox.
    QStringList arguments = interpreter.pageSelection() << "-dUseCropBox"
                                                        << "-dPrinted=false";
    if (const QSizeF paper = interpreter.chosenPaper(); !paper.isEmpty()) {
        const bool lies = size.width() > size.height();
        // Turns the paper to lie or stand like the page: for a page of 800 by 600, paper of 595 by
        // 842 becomes 842 by 595.
        size = lies == (paper.width() > paper.height()) ? paper : paper.transposed();
        arguments << "-dPDFFitPage";
    }
    return interpreter.loadPage(size, arguments, { "-f", "document" });
}

// Leaves the stream at the program, which a header with previews may precede; -1 without one.
static int64_t findProgramText(ZOV_STREAM *stream)
{
    // This header gives offset and length of the program as little-endian numbers. The stream is
    // moved there, and the length is returned only if the program begins with "%!".
    if (zovPeek(stream, 4) == "\xC5\xD0\xD3\xC6") {
        zovSkip(stream, 4);
        const int64_t offset = zovReadLongLE(stream), size = zovReadLongLE(stream);
        return zovSeek(stream, offset) && zovPeek(stream, 2) == "%!" ? size : -1;
    }
    // Print files begin with an end-of-job mark or the printer's job language.
    const std::string head = zovPeek(stream, 2048);
    const size_t start = head.find("%!");
    // Here the stream does not move, so the mark or the job language stays in front and counts in
    // the returned size.
    const bool isPrintFile = !head.compare(0, 9, "\x1B%-12345X") && start != head.npos;
    return start == 0 || (start == 1 && head[0] == 4) || isPrintFile ? zovBytesLeft(stream) : -1;
}

static Structure readStructure(ZOV_STREAM *stream, int64_t size)
{
    constexpr size_t longestComment = 255;
    Structure structure;
    int depth = 0; // of embedded documents
    QByteArray line;
    for (int letter; size-- > 0 && (letter = getc_unlocked(stream->file)) != EOF;) {
        if (letter != '\n' && letter != '\r') {
            // Of a line that does not begin with "%" only the first character is kept, and of a
            // comment the first 255, so long binary lines take no memory.
            if (line.isEmpty() || (line.at(0) == '%' && size_t(line.size()) < longestComment))
                line += char(letter);
            continue;
        }
        if (line.startsWith("%%BeginDocument")) {
            ++depth;
        } else if (line.startsWith("%%EndDocument")) {
            depth = std::max(depth - 1, 0);
        } else if (!depth && line.startsWith("%%Page:")) {
            // Pages and boxes of embedded documents are left out, as depth is above 0 there.
            // Without that, a placed picture would add to the page count.
            ++structure.pages;
        } else if (!depth && line.startsWith("%%BoundingBox:") && structure.boundingBox.isEmpty()) {
            const QByteArrayList fields = line.mid(line.indexOf(':') + 1).simplified().split(' ');
            const auto number = [&](int index) { return fields.value(index).toDouble(); };
            // For "(atend)" all four numbers become 0 and the box stays empty, so that a later
            // comment with real numbers can still fill it. Once it has an area, the first one
            // holds.
            structure.boundingBox = QRectF(QPointF(number(0), number(1)), QPointF(number(2), number(3)));
        }
        line.resize(0);
    }
    return structure;
}

static int readPostScript(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, bool encapsulated)
{
    // The start is noted before findProgramText may move the stream. Only the scan for comments
    // begins at the program; the interpreter gets the document from the start, header included.
    const int64_t start = zovTell(stream), size = findProgramText(stream);
    if (size < 0)
        return ZOV_NOT_THIS_FORMAT;
    const std::string head = zovPeek(stream, 40);
    // True where "EPS" stands in the first line, as in "%!PS-Adobe-3.0 EPSF-3.0". If the text is
    // missing, find gives the largest value, which is never less than the other side.
    const bool saysEncapsulated = head.find("EPS") < head.find_first_of("\r\n");
    const QString extension = QFileInfo(QFile::decodeName(stream->path)).suffix().toLower();
    if (encapsulated && !saysEncapsulated && !extension.startsWith("ep"))
        return ZOV_NOT_THIS_FORMAT;
    if (!zovGhostscriptAvailable())
        return zovLoadRefuse(ctx, "Ghostscript is not installed");
    const Structure structure = readStructure(stream, size);
    zovSeek(stream, start);
    Ghostscript interpreter(ctx);
    if (int status = interpreter.open(stream))
        return status;

    // Many files leave showing the page to whoever embeds them. Only the first that comes is taken.
    const QStringList job = { "-f", "document", "-c", "systemdict /showpage get exec" };
    const QRectF &box = structure.boundingBox;
    if ((encapsulated || saysEncapsulated) && !box.isEmpty()) {
        // Moves the lower left corner of the box to the origin. A box from 100, 200 to 300, 500
        // gives a page of 200 by 300 and a shift of -100, -200. The pop removes the page count
        // that Ghostscript hands to BeginPage, and the setting has to run before the document
        // does.
        const QString placing
            = QString("<< /BeginPage { pop %1 %2 translate } >> setpagedevice").arg(-box.x()).arg(-box.y());
        return interpreter.loadPage(box.size(), { "-dNOEPS" }, QStringList{ "-c", placing } + job);
    }
    // The count rests on the comments alone; a file without them counts as one page. For the first
    // page no selection is passed.
    ctx->imageCount = std::max(structure.pages, 1);
    ctx->imageIndex = std::min(ctx->imageIndex, ctx->imageCount - 1);
    const QStringList pages = ctx->imageIndex ? interpreter.pageSelection() : QStringList();
    QSizeF paper = interpreter.chosenPaper();
    // The drawing is wider than the paper but would fit its height, so the paper is laid on its
    // side: a right edge at 800 turns 595 by 842 into 842 by 595.
    if (box.right() > paper.width() && box.right() <= paper.height())
        paper.transpose();
    // Without a chosen paper the size is known only from the header of the drawn picture, so even
    // a probe has to start the interpreter.
    return paper.isEmpty() ? interpreter.loadPageOfUnknownSize(pages, job) : interpreter.loadPage(paper, pages, job);
}

static int zovReadEps(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readPostScript(stream, ctx, true);
}

static int zovReadPostScript(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx)
{
    return readPostScript(stream, ctx, false);
}

// The two writers need no Ghostscript, so their rows are always there.
static const ZOV_FORMAT rows[] = {
    { "eps", "Encapsulated Postscript", "eps,epsf,epi", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovReadEps, nullptr,
        nullptr, [] { return zovGhostscriptAvailable() != 0; } },
    { "ps", "Postscript", "ps,prn", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovReadPostScript, zovWritePostScript,
        zovPcxSaveTypes, nullptr, nullptr, nullptr, nullptr, zovStoresResolution },
    { "pdf", "Portable Document Format", "pdf,ai", ZOV_FORMAT_PROBED | ZOV_FORMAT_TELLS_ALL, zovReadPdf, zovWritePdf,
        nullptr, nullptr, nullptr, &zovPdfPages, nullptr, zovStoresProfile },
};
static const ZovFormatFamily family(rows);
