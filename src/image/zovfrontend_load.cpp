#include "image/zovfrontend.h"

#include "core/filetypemanager.h"
#include "image/display/displaycolor.h"
#include "image/documentpreview.h"
#include "image/filedescription.h"
#include "image/loadoptions.h"
#include "image/strangepictures.h"
#include "metadata/writing/photometadata.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

static bool isKind(const QString &path, uint mask)
{
    return FileTypeManager::instance()->is(path, mask);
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
    describeFile(path, record, out->metadata, loaded);
    if (params.mergeXmpSidecar && joinSidecar(path, sidecarOf(path), &out->metadata)) {
        loaded.setMetadata(zovCopyMetadataBlocks(out->metadata));
        loaded.info.flags |= ZOV_INFO_SIDECAR_MERGED;
    }
    ZOV::applyInteropProfile(out, params);
    noteReaderOrientation(out, loaded.info);
    if (params.applyOrientation)
        ZOV::applyExifOrientation(out, &loaded, params.resetOrientationTag, &loaded.loadTransform);
    if (info)
        *info = std::move(loaded);
    return ZOV_OK;
}

static bool loadKrita(const QString &path, ZOV_BITMAP *out, ZovFileInfo *info)
{
    if (!decodeEmbeddedImage(kritaPicture(path), out))
        return false;
    if (info)
        describeKrita(QSize(out->width, out->height), *info);
    return true;
}

static int loadPlainFile(const QString &path, ZOV_BITMAP *out, const LoadParams &params, ZovFileInfo *info)
{
    const bool loaded = (isKind(path, FileTypeManager::Svg) && ZOV::loadSvg(path, out, info, 0))
        || (isKind(path, FileTypeManager::Krita) && loadKrita(path, out, info));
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
    const ComicCover cover(path);
    if (!cover)
        return loadPlainFile(path, out, params, info);
    const int status = loadPlainFile(cover.path, out, params, info);
    if (!status && info)
        cover.describeComic(*info);
    return status;
}

int ZOV::loadDefault(const QString &path, ZOV_BITMAP *out, ZovFileInfo *info)
{
    return load(path, out, LoadParams(), info);
}

bool ZOV::loadSvg(const QString &path, ZOV_BITMAP *out, ZovFileInfo *info, int checkerboard)
{
    QBrush ground;
    if (checkerboard)
        ground = checkerTile(Qt::white, QColor(240, 240, 240), 32);
    if (!fromImage(drawSvg(path, QSize(), ground), out))
        return false;
    if (info)
        describeSvg(QSize(out->width, out->height), *info);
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
