/*
 * Finds the preview picture stored in a zip-based document and decodes it into a bitmap. The
 * file's type or extension decides which entry is read; DWF packages name theirs in a manifest.
 * Office files are first searched for a metafile, which is drawn rather than decoded. Missing
 * files, entries or names travel through the helpers as empty byte arrays, and the loader turns
 * them into false.
 */
#include "image/documentpreview.h"

#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "disk/archive/archive.h"
#include "disk/archive/archivereader.h"
#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"
#include "platform/metafile.h"
#include "widgets/longwork.h"

using packvault::Archive;

static QByteArray readEntry(Archive &archive, const QString &entry)
{
    // The data is dropped when the extraction fails, so callers never see part of an entry.
    QByteArray data;
    return archive.extractFile(entry, data) ? data : QByteArray();
}

QByteArray readZipEntry(const QString &path, const QString &entry)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return QByteArray();
    // The archive reads through the file, which is declared first and so outlives it.
    Archive archive(&file, Archive::ZIP);
    return archive.open() ? readEntry(archive, entry) : QByteArray();
}

bool decodeEmbeddedImage(const QByteArray &data, ZOV_BITMAP *out)
{
    return ZOV::fromImage(QImage::fromData(data), out);
}

bool isComicArchive(const QString &path)
{
    return hasExtension(path, { "cbr", "cbz" });
}

// Looks for the first href after the thumbnail role, so role="thumbnail" href="/a/b.png" gives
// a/b.png. An href that stands before the role is not seen. The leading slash goes because the
// entries of a zip have none.
static QString thumbnailNamedIn(const QByteArray &manifest)
{
    const QByteArray attribute = "href=\"";
    const int role = manifest.indexOf("role=\"thumbnail\"");
    const int href = role > 0 ? manifest.indexOf(attribute, role) : -1;
    const int start = href + attribute.size();
    const int end = href > 0 ? manifest.indexOf('"', start + 1) : -1;
    if (end < 0)
        return QString();
    const QString name = QString::fromUtf8(manifest.mid(start, end - start));
    return name.startsWith('/') ? name.mid(1) : name;
}

static QByteArray readDwfThumbnail(const QString &path, bool xmlPackage)
{
    const int dwfHeaderSize = 12;
    QFile file(path);
    // A plain DWF file has its zip data behind a header of 12 bytes, so the archive is opened from
    // there; the XML package is a zip from its first byte.
    if (!file.open(QIODevice::ReadOnly) || !file.seek(xmlPackage ? 0 : dwfHeaderSize))
        return QByteArray();
    Archive archive(&file, Archive::ZIP);
    if (!archive.open())
        return QByteArray();
    QString manifest = "manifest.xml";
    if (xmlPackage) {
        const QStringList entries = archive.fileList();
        // The manifest may lie in a folder, so the end of the name decides, and the first match
        // wins.
        const auto found = std::find_if(
            entries.begin(), entries.end(), [&](const QString &entry) { return entry.endsWith(manifest); });
        if (found == entries.end())
            return QByteArray();
        manifest = *found;
    }
    return readEntry(archive, thumbnailNamedIn(readEntry(archive, manifest)));
}

static QByteArray readPreviewImage(const QString &path)
{
    if (hasExtension(path, { "dwf" }))
        return readDwfThumbnail(path, false);
    if (hasExtension(path, { "dwfx" }))
        return readDwfThumbnail(path, true);

    static const struct {
        uint kind;
        const char *entry;
    } previews[] = {
        { FileTypeManager::Krita, "preview.png" },
        { FileTypeManager::OpenDocument, "Thumbnails/thumbnail.png" },
        { FileTypeManager::CorelDraw, "metadata/thumbnails/thumbnail.bmp" },
        { FileTypeManager::Craft, "preview.jpg" },
        { FileTypeManager::OfficeOpenXml, "docProps/thumbnail.jpeg" },
    };
    // The type is a set of bits. The first row of the table that shares a bit with it decides, and
    // later rows are not tried if its entry is missing.
    const uint kind = FileTypeManager::instance()->typeOf(path);
    for (const auto &preview : previews) {
        if (kind & preview.kind)
            return readZipEntry(path, preview.entry);
    }
    return QByteArray();
}

bool loadDocumentPreview(const QString &path, ZOV_BITMAP *out, int width, int height)
{
    // The first metafile found settles the result: if it cannot be drawn, the JPEG preview is not
    // tried. Its picture may also be larger than the box, as only decoded previews are fitted
    // below.
    if (FileTypeManager::instance()->is(path, FileTypeManager::OfficeOpenXml)) {
        for (const char *entry : { "docProps/thumbnail.emf", "docProps/thumbnail.wmf" }) {
            QImage image;
            const QByteArray metafile = readZipEntry(path, entry);
            if (!metafile.isEmpty())
                return ZOV::renderMetafile(metafile, image, width, height) && ZOV::fromImage(image, out);
        }
    }
    const QByteArray data = readPreviewImage(path);
    if (data.isEmpty() || !decodeEmbeddedImage(data, out))
        return false;
    zovResizeFit(out, nullptr, width, height, ZOV_FIT_KEEP_RATIO, ZOV_RESIZE_TRIANGLE);
    return true;
}

// Turns the frame, in hundredths of a millimetre, into pixels of the recording device: 21000 on a
// device with 1920 pixels over 480 mm gives 21000 * 1920 / 48000 = 840. Without a device size the
// result is 1.
static QSize naturalSize(const platform::MetafileHeader &header)
{
    const qint64 longestSide = 6000;
    const auto pixels = [](qint64 hundredths, int devicePixels, int deviceMillimetres) {
        const qint64 count = deviceMillimetres > 0 ? hundredths * devicePixels / (deviceMillimetres * 100LL) : 0;
        return std::clamp<qint64>(count, 1, INT_MAX);
    };
    qint64 width = pixels(header.frame.width(), header.devicePixels.width(), header.deviceMillimetres.width());
    qint64 height = pixels(header.frame.height(), header.devicePixels.height(), header.deviceMillimetres.height());
    const qint64 longer = qMax(width, height);
    // Keeps the shape while limiting the longer side: 12000 x 3000 becomes 6000 x 1500. A very
    // thin picture may round to 0 here, hence the minimum of 1 at the end.
    if (longer > longestSide) {
        width = width * longestSide / longer;
        height = height * longestSide / longer;
    }
    return QSize(int(width), int(height)).expandedTo(QSize(1, 1));
}

bool ZOV::renderMetafile(const QByteArray &data, QImage &image, int width, int height)
{
    // An enhanced metafile carries this signature at byte 40; shorter data yields an empty piece
    // and counts as plain.
    const bool enhanced = data.mid(40, 4) == " EMF";
    const auto metafile
        = enhanced ? platform::Metafile::fromEnhanced(data) : platform::Metafile::fromPlain(data, QSize());
    if (!metafile)
        return false;

    const QSize natural = naturalSize(metafile->header());
    const QSize fitted = natural.height() > height ? QSize(height * natural.width() / natural.height(), height)
                                                   : QSize(width, width * natural.height() / natural.width());
    const QSize tripled = fitted.expandedTo(QSize(1, 1)) * 3;
    // Draws at three times the fitted size if that is smaller than the natural size both ways. For
    // a box of 256 x 256, 2000 x 4000 is drawn as 384 x 768, while 300 x 600 keeps its size.
    const bool smaller = tripled.width() < natural.width() && tripled.height() < natural.height();
    image = QImage(smaller ? tripled : natural, QImage::Format_RGB32);
    return !image.isNull() && metafile->draw(image.bits(), image.size());
}
