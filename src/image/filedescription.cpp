/*
 * Fills in the facts shown about a file, from the library's record, EXIF, a sidecar or fixed
 * values for formats read elsewhere. A comic is described through its cover, which is extracted to
 * a temporary file that lives as long as its object. Type names come from the format or, failing
 * that, from the system.
 */
#include "image/filedescription.h"

#include "core/knownformats.h"
#include "disk/archive/archivereader.h"
#include "image/documentpreview.h"
#include "image/loadoptions.h"
#include "metadata/writing/photometadata.h"
#include "platform/shell.h"

void describeFile(const QString &path, ZOV_FILEINFO &record, const ZOV_METADATA_BLOCK *blocks, ZovFileInfo &info)
{
    // Many cameras write the resolution into EXIF alone.
    int x = 0, y = 0;
    if ((!record.xDpi || LoadOptions::instance()->useEXIFDpi) && zovExifGetResolution(blocks, &x, &y)) {
        // The record's fields have 16 bits, so larger values are capped at 32767.
        record.xDpi = int16_t(qMin(x, INT16_MAX));
        record.yDpi = int16_t(qMin(y, INT16_MAX));
    }
    // Comes after the resolution is settled, because it takes over the record as it stands.
    info.assign(record);
    // What the library could not read as camera raw may still have passed for a picture.
    if (isCameraRawFile(path) && !(info.info.holds & ZOV_HOLDS_RAW))
        info.info.holds = (info.info.holds | ZOV_HOLDS_RAW) & ~ZOV_HOLDS_NO_MORE;
}

void describeSidecar(const QString &path, ZovFileInfo &info)
{
    // A sidecar that was looked for and not found is known, and leaves the flags alone. Only one
    // whose state could not be learnt marks the file as unread.
    const Sidecar sidecar = sidecarOf(path);
    if (joinSidecar(path, sidecar, &info.info.metadata))
        info.info.flags |= ZOV_INFO_SIDECAR_MERGED;
    else if (!sidecar.isKnown)
        info.info.flags |= ZOV_INFO_UNREAD;
}

void describeSvg(const QSize &size, ZovFileInfo &info)
{
    info.setPlainImage(
        size.width(), size.height(), zovGetFormatIndexByName("svg"), ZOV_HOLDS_DOCUMENT | ZOV_HOLDS_NO_MORE);
}

void describeKrita(const QSize &size, ZovFileInfo &info)
{
    info.setPlainImage(size.width(), size.height(), zovGetFormatIndexByName("kra"), ZOV_HOLDS_LAYERS);
}

QByteArray kritaPicture(const QString &path)
{
    return readZipEntry(path, "mergedimage.png");
}

// One level only: an archive may hold itself.
ComicCover::ComicCover(const QString &comic)
    : comic(comic)
    , path(isComicArchive(comic) ? extractArchivePath(comic) : QString())
{
}

ComicCover::~ComicCover()
{
    // The path is empty for files that are no comics, so only the extracted cover is removed,
    // never the given file.
    if (!path.isEmpty())
        QFile::remove(path);
}

void ComicCover::describeComic(ZovFileInfo &info) const
{
    info.info.fileSize = QFileInfo(comic).size();
    info.info.holds = (info.info.holds | ZOV_HOLDS_DOCUMENT) & ~ZOV_HOLDS_NO_MORE; // the cover is one page of it
}

QString formatText(const char *formatName, const QString &path)
{
    if (formatName && *formatName)
        return QString::fromLatin1(formatName);
    // Sorting by type asks for every file.
    thread_local QHash<QString, QString> namesBySuffix;
    const QString extension = QFileInfo(path).suffix().toLower();
    // Names without a suffix are not remembered, or unlike files would share one entry.
    if (extension.isEmpty())
        return platform::typeName(path);
    // The first file with a suffix answers for the rest on this thread: a.JPG and b.jpg share one
    // name.
    if (!namesBySuffix.contains(extension))
        namesBySuffix.insert(extension, platform::typeName(path));
    return namesBySuffix.value(extension);
}
