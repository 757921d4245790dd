// What a file is, told without loading its picture.
#include "image/zovfrontend.h"

#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/filedescription.h"
#include "image/films/mediainfo.h"
#include "image/loadoptions.h"
#include "image/strangepictures.h"
#include "libzov/core/films.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

#include <QBuffer>
#include <QImageReader>
#include <QSvgRenderer>

// For a window that wants to know what is in a file.
template <class Status, class... Rest>
static Status askFor(Status (*read)(const QString &, ZovFileInfo &, Rest...), Status givenUp, ZovFileInfo &info,
    const QString &path, Rest... rest)
{
    // Everything is captured by value and the worker fills its own `found`. An answer that comes
    // after the caller has given up therefore touches nothing of the caller's.
    const auto answer = askDisk([=] {
        ZovFileInfo found;
        const Status status = read(path, found, rest...);
        return std::make_pair(status, found);
    });
    // Without an answer `info` stays as the caller cleared it.
    if (answer)
        info = answer->second;
    return answer ? answer->first : givenUp;
}

static unsigned probeFlags(const QString &path)
{
    const LoadOptions *options = LoadOptions::instance();
    unsigned flags = ZOV_LOAD_REPORT_SELECTED_IMAGE; // of an icon file, the icon that is shown
    // Only when the settings choose the embedded preview is the library asked about that instead
    // of the raw picture.
    if (options->RAWFlag == LoadOptions::RawEmbeddedPreview && isCameraRawFile(path))
        flags |= ZOV_LOAD_PROBE_RAW_PREVIEW;
    return flags;
}

int ZOV::readInfo(const QString &path, ZovFileInfo &info)
{
    // Cleared before any return, so that a failure never leaves the description of a former file.
    info.clear();
    if (QDir::isRelativePath(path))
        return ZOV_CANNOT_OPEN;
    // askFor() calls this function again on a worker, where the test fails and the reading below
    // begins.
    if (isGuiThread())
        return askFor(&ZOV::readInfo, int(ZOV_CANNOT_OPEN), info, path);
    ZOV_FILEINFO record = {};
    // Doesn't use probeFlags(): neither the settings for raw files nor the choice of an icon
    // matter here.
    const unsigned flags = ZOV_LOAD_ACCOUNT | ZOV_LOAD_ESTIMATE_QUALITY | ZOV_LOAD_COMMENT | ZOV_LOAD_METADATA
        | ZOV_LOAD_METADATA_TO_INFO;
    if (int status = zovGetFileInformation(QFile::encodeName(path).constData(), -1, flags, &record))
        return status;
    describeFile(path, record, record.metadata, info);
    return ZOV_OK;
}

// The fraction is cut off, as toLongLong() would refuse it: "61234.000" gives 61234. A missing
// duration gives 0.
static qint64 durationOf(const QString &path)
{
    return MediaInfo(path).get(MediaInfo::General, "Duration").section('.', 0, 0).toLongLong();
}

// What the library leaves to the front end.
static bool readOwnKinds(const QString &path, ZovFileInfo &info, bool fill)
{
    // A file of these kinds that yields no size leaves `info` invalid, and loadInfo() then tries
    // the library.
    const uint kind = FileTypeManager::instance()->typeOf(path);
    if (kind & FileTypeManager::Svg) {
        // Goes through readSvg() as for painting, so a drawing that would be refused there has no
        // size here.
        if (const QSize size = QSvgRenderer(readSvg(path)).defaultSize(); !size.isEmpty())
            describeSvg(size, info);
    } else if (kind & FileTypeManager::Krita) {
        QByteArray picture = kritaPicture(path);
        QBuffer buffer(&picture);
        // Asks for the size alone, which spares decoding the picture.
        if (const QSize size = QImageReader(&buffer).size(); !size.isEmpty())
            describeKrita(size, info);
    } else if (kind & FileTypeManager::Video) {
        // setMedia() clears the whole information, so it has to come before the metadata is read
        // into it.
        info.setMedia(durationOf(path));
        if (fill)
            zovReadFilmOrigin(QFile::encodeName(path).constData(), &info.info.metadata);
    }
    // Set last for the same reason: the calls above may start from an empty record.
    if (info.isValid())
        info.info.fileSize = QFileInfo(path).size();
    return info.isValid();
}

static void readWithLibrary(const QString &path, ZovFileInfo &info, bool fill)
{
    const QByteArray nativePath = QFile::encodeName(path);
    // Comment and metadata are read only on request, since many callers need just the size and
    // format.
    const unsigned flags
        = probeFlags(path) | ZOV_LOAD_ESTIMATE_QUALITY | (fill ? ZOV_LOAD_COMMENT | ZOV_LOAD_METADATA : 0);
    platform::trace("LOAD INFO <%s>\n", nativePath.constData());
    ZOV_FILEINFO record = {};
    // The status is not passed on; loadInfo() goes by what describeFile() leaves in `info`.
    zovGetFileInformation(nativePath.constData(), -1, flags, &record);
    describeFile(path, record, record.metadata, info);
    platform::trace("  LOAD INFO <%s> ok\n", nativePath.constData());
}

// Tries the kinds that the front end knows, then the library, and adds the sidecar last. On the
// GUI thread all of this runs on a worker.
bool ZOV::loadInfo(const QString &path, ZovFileInfo &info, bool fill)
{
    info.clear();
    if (QDir::isRelativePath(path))
        return false;
    if (isGuiThread())
        return askFor(&ZOV::loadInfo, false, info, path, fill);
    // For a comic, its cover is read in place of the file, and describeComic() completes the
    // result. Type checks and the sidecar further down still go by the comic's own path.
    const ComicCover cover(path);
    const QString picture = cover ? cover.path : path;
    if (!readOwnKinds(picture, info, fill))
        readWithLibrary(picture, info, fill);
    if (cover)
        cover.describeComic(info);
    // Remembered before audio is marked as media below. A song thus gets its duration and a valid
    // `info`, but the answer remains false.
    const bool recognized = info.isValid();
    // A file that the disk refused must stay Unread; setMedia() would make it look as if it had
    // been read.
    if (!recognized && FileTypeManager::instance()->is(path, FileTypeManager::Audio) && info.wasRead())
        info.setMedia(durationOf(path));
    // Cameras are newer than programs: a raw file without a picture for us has a sidecar with the user's stars.
    if (fill && info.wasRead() && (recognized || isPictureOrFilm(path)))
        describeSidecar(path, info);
    return recognized;
}

QSize ZOV::probeImageSize(const QString &path)
{
    // An invalid size also stands for a question that got no answer.
    if (isGuiThread())
        return askDisk([path] { return probeImageSize(path); }).value_or(QSize());
    // The library fills the record inside a ZovFileInfo, so its destructor frees whatever was
    // allocated on each way out. `content` stays Unread; only the numbers are used.
    ZovFileInfo probed;
    if (QDir::isRelativePath(path)
        || zovGetFileInformation(QFile::encodeName(path).constData(), -1, probeFlags(path), &probed.info))
        return QSize();
    return QSize(probed.info.width, probed.info.height);
}

int ZOV::probeImageIndex(const QString &path)
{
    if (isGuiThread())
        return askDisk([path] { return probeImageIndex(path); }).value_or(-1);
    ZovFileInfo probed;
    // Asks for the selected image alone. The raw preview plays no part here, unlike in
    // probeImageSize().
    if (QDir::isRelativePath(path)
        || zovGetFileInformation(QFile::encodeName(path).constData(), -1, ZOV_LOAD_REPORT_SELECTED_IMAGE, &probed.info))
        return -1;
    return probed.info.selectedImage;
}
