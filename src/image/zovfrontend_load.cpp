#include "image/zovfrontend.h"

#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "disk/archive/archivereader.h"
#include "image/display/displaycolor.h"
#include "image/documentpreview.h"
#include "image/loadoptions.h"
#include "image/strangepictures.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

#include <QSvgRenderer>

static bool isKind(const QString &path, uint mask)
{
    return FileTypeManager::instance()->is(path, mask);
}

static bool loadMergedImage(const QString &path, ZOV_BITMAP *out, ZovFileInfo *info)
{
    if (!decodeEmbeddedImage(readZipEntry(path, "mergedimage.png"), out))
        return false;
    if (info)
        info->setPlainImage(out->width, out->height, zovGetFormatIndexByName("kra"), ZOV_HOLDS_LAYERS);
    return true;
}

// For a window that wants to know what is in a file.
template <class Status, class... Rest>
static Status askFor(Status (*read)(const QString &, ZovFileInfo &, Rest...), Status givenUp, ZovFileInfo &info,
    const QString &path, Rest... rest)
{
    const auto answer = askDisk([=] {
        ZovFileInfo found;
        const Status status = read(path, found, rest...);
        return std::make_pair(status, found);
    });
    if (answer)
        info = answer->second;
    return answer ? answer->first : givenUp;
}

// What the library could not read as camera raw may still have passed for a picture.
static void assignRecord(const QString &path, ZOV_FILEINFO &record, ZovFileInfo &info)
{
    info.assign(record);
    if (isCameraRawFile(path) && !(info.info.holds & ZOV_HOLDS_RAW))
        info.info.holds = (info.info.holds | ZOV_HOLDS_RAW) & ~ZOV_HOLDS_NO_MORE;
}

// Left as it is, the tag would have the image turned a second time.
static void noteReaderOrientation(ZOV_BITMAP *bitmap, ZOV_FILEINFO &record)
{
    if (!bitmap->metadata || !(record.flags & ZOV_INFO_ORIENTATION_APPLIED))
        return;
    record.flags &= ~ZOV_INFO_ORIENTATION_APPLIED;
    int orientation = 0;
    if (zovExifGetOrientation(bitmap->metadata, &orientation))
        record.readerOrientation = orientation;
    ZOV::setOrientationTag(bitmap->metadata, 1);
}

static int loadWithLibrary(const QString &path, ZOV_BITMAP *out, const LoadParams &params, ZovFileInfo *info)
{
    const QByteArray nativePath = QFile::encodeName(path);
    platform::trace("###### ZOV:load <%s>\n", nativePath.constData());
    ZOV_FILEINFO record = {};
    if (int status = zovLoadBitmap(nativePath.constData(), out, &params.zovParams, &record))
        return status;

    ZovFileInfo loaded;
    assignRecord(path, record, loaded);
    if (params.mergeXmpSidecar && ZOV::mergeXmpSidecar(path, &out->metadata, params.sidecarSettings)) {
        loaded.setMetadata(zovCopyMetadataBlocks(out->metadata));
        loaded.info.flags |= ZOV_INFO_SIDECAR_MERGED;
    }
    ZOV::applyInteropProfile(out, params, true);
    noteReaderOrientation(out, loaded.info);
    if (params.applyOrientation)
        ZOV::applyExifOrientation(out, &loaded, params.resetOrientationTag, false, &loaded.loadTransform);
    if (info)
        *info = std::move(loaded);
    return ZOV_OK;
}

static int loadPlainFile(const QString &path, ZOV_BITMAP *out, const LoadParams &params, ZovFileInfo *info)
{
    const bool loaded = (isKind(path, FileTypeManager::Svg) && ZOV::loadSvg(path, out, info, 0))
        || (isKind(path, FileTypeManager::Krita) && loadMergedImage(path, out, info));
    if (!loaded)
        return loadWithLibrary(path, out, params, info);
    if (info)
        info->info.fileSize = QFileInfo(path).size();
    return ZOV_OK;
}

static int askForPicture(const QString &path, ZOV_BITMAP *out, const LoadParams &params, ZovFileInfo *info)
{
    struct Loaded {
        ZovScopedBitmap bitmap;
        ZovFileInfo info;
        int status;
    };
    const auto answer = askDisk([=] {
        auto loaded = std::make_shared<Loaded>();
        loaded->status = ZOV::load(path, &loaded->bitmap, params, &loaded->info);
        return loaded;
    });
    if (!answer)
        return ZOV_CANNOT_OPEN;
    Loaded &loaded = **answer;
    *out = std::exchange<ZOV_BITMAP>(loaded.bitmap, {});
    if (info)
        *info = std::move(loaded.info);
    return loaded.status;
}

int ZOV::load(const QString &path, ZOV_BITMAP *out, const LoadParams &params, ZovFileInfo *info)
{
    *out = {};
    if (QDir::isRelativePath(path))
        return ZOV_CANNOT_OPEN;
    if (isGuiThread())
        return askForPicture(path, out, params, info);
    // One level only: an archive may hold itself.
    const QString cover = isComicArchive(path) ? extractArchivePath(path) : QString();
    if (cover.isEmpty())
        return loadPlainFile(path, out, params, info);
    const int status = loadPlainFile(cover, out, params, info);
    QFile::remove(cover);
    if (!status && info) {
        info->info.fileSize = QFileInfo(path).size();
        info->info.holds = (info->info.holds | ZOV_HOLDS_DOCUMENT) & ~ZOV_HOLDS_NO_MORE; // the cover is one page of it
    }
    return status;
}

int ZOV::loadWithSettings(const QString &path, ZOV_BITMAP *out, const LoadOptions &options, ZovFileInfo *info)
{
    LoadParams params(QString(), -1, 0);
    params.mergeXmpSidecar = true;
    options.prepareLoadParams(path, &params.zovParams, -1, true, AppSettings::instance()->forceIccConvert);
    LoadParams::setSidecarSettings(params);
    return load(path, out, params, info);
}

int ZOV::loadDefault(const QString &path, ZOV_BITMAP *out, ZovFileInfo *info)
{
    return load(path, out, LoadParams(), info);
}

static unsigned probeFlags(const QString &path)
{
    const LoadOptions *options = LoadOptions::instance();
    unsigned flags = options->RAWUseLibRaw ? ZOV_LOAD_USE_LIBRAW : 0;
    if (options->RAWFlag == LoadOptions::RawEmbeddedPreview && isCameraRawFile(path))
        flags |= ZOV_LOAD_PROBE_RAW_PREVIEW;
    return flags;
}

static bool mergeSidecarInto(const QString &path, ZovFileInfo &info)
{
    LoadParams params(QString(), -1, 0);
    LoadParams::setSidecarSettings(params);
    return ZOV::mergeXmpSidecar(path, &info.info.metadata, params.sidecarSettings);
}

int ZOV::readInfo(const QString &path, ZovFileInfo &info)
{
    info.clear();
    if (QDir::isRelativePath(path))
        return ZOV_CANNOT_OPEN;
    if (isGuiThread())
        return askFor(&ZOV::readInfo, int(ZOV_CANNOT_OPEN), info, path);
    ZOV_FILEINFO record = {};
    const unsigned flags = ZOV_LOAD_ESTIMATE_QUALITY | ZOV_LOAD_COMMENT | ZOV_LOAD_METADATA | ZOV_LOAD_METADATA_TO_INFO;
    if (int status = zovGetFileInformation(QFile::encodeName(path).constData(), -1, flags, &record))
        return status;
    assignRecord(path, record, info);
    return ZOV_OK;
}

bool ZOV::loadInfo(const QString &path, ZovFileInfo &info, bool fill)
{
    info.clear();
    if (QDir::isRelativePath(path))
        return false;
    if (isGuiThread())
        return askFor(&ZOV::loadInfo, false, info, path, fill);
    if (isKind(path, FileTypeManager::Svg)) {
        const QSize size = QSvgRenderer(readSvg(path)).defaultSize();
        if (!size.isEmpty()) {
            info.setPlainImage(size.width(), size.height(), -1, ZOV_HOLDS_DOCUMENT | ZOV_HOLDS_NO_MORE);
            return true;
        }
    }
    if (fill && isKind(path, FileTypeManager::Video)) {
        info.setPlainImage(0, 0, -1);
        mergeSidecarInto(path, info);
        return true;
    }

    const QByteArray nativePath = QFile::encodeName(path);
    const unsigned flags
        = probeFlags(path) | ZOV_LOAD_ESTIMATE_QUALITY | (fill ? ZOV_LOAD_COMMENT | ZOV_LOAD_METADATA : 0);
    platform::trace("LOAD INFO <%s>\n", nativePath.constData());
    ZOV_FILEINFO record = {};
    const int status = zovGetFileInformation(nativePath.constData(), -1, flags, fill ? &record : nullptr);
    if (!status && fill) {
        assignRecord(path, record, info);
        int x = 0, y = 0;
        if (!info.info.xDpi && zovExifGetResolution(info.info.metadata, &x, &y)) {
            info.info.xDpi = int16_t(qMin(x, INT16_MAX));
            info.info.yDpi = int16_t(qMin(y, INT16_MAX));
        }
        if (mergeSidecarInto(path, info))
            info.info.flags |= ZOV_INFO_SIDECAR_MERGED;
    }
    platform::trace("  LOAD INFO <%s> ok\n", nativePath.constData());
    return !status;
}

QSize ZOV::probeImageSize(const QString &path)
{
    if (isGuiThread())
        return askDisk([path] { return probeImageSize(path); }).value_or(QSize());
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
    if (QDir::isRelativePath(path)
        || zovGetFileInformation(QFile::encodeName(path).constData(), -1, ZOV_LOAD_REPORT_SELECTED_IMAGE, &probed.info))
        return -1;
    return probed.info.selectedImage;
}

bool ZOV::loadSvg(const QString &path, ZOV_BITMAP *out, ZovFileInfo *info, int checkerboard)
{
    QBrush ground;
    if (checkerboard)
        ground = checkerTile(Qt::white, QColor(240, 240, 240), 32);
    if (!fromImage(drawSvg(path, QSize(), ground), out))
        return false;
    if (info)
        info->setPlainImage(
            out->width, out->height, zovGetFormatIndexByName("svg"), ZOV_HOLDS_DOCUMENT | ZOV_HOLDS_NO_MORE);
    return true;
}

bool ZOV::isLoadable(const QString &path)
{
    return FileTypeManager::instance()->typeOf(path) != FileTypeManager::PostScript || isGhostscriptAvailable();
}

bool ZOV::isGhostscriptAvailable()
{
    static const bool available = zovGhostscriptAvailable();
    return available;
}
