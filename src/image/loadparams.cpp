#include "image/loadparams.h"

#include "core/appsettings.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "image/loadoptions.h"

static std::array<char **, 3> profilePaths(ZOV_LOAD_PARAMS &record)
{
    return { &record.outputProfile, &record.rgbProfile, &record.cmykProfile };
}

static bool convertsIcc(uint flags)
{
    return (flags & LoadParams::ConvertIcc) || AppSettings::instance()->forceIccConvert;
}

LoadParams::LoadParams()
    : applyInteropProfile(LoadOptions::instance()->useICCProfile)
{
    LoadOptions::instance()->toLoadParams(&zovParams, -1, false);
}

LoadParams::LoadParams(int flags)
    : applyInteropProfile(LoadOptions::instance()->useICCProfile)
{
    LoadOptions::instance()->prepareLoadParams(QString(), &zovParams, -1, flags & Viewing, convertsIcc(uint(flags)));
}

LoadParams::LoadParams(const QString &path, int formatIndex, uint flags)
    : mergeXmpSidecar(!path.isEmpty())
    , applyInteropProfile(LoadOptions::instance()->useICCProfile)
{
    if (path.isEmpty()) {
        zovSetDefaultLoadParams(&zovParams);
        return;
    }
    // With "forceIccConvert" the view makes no transform of its own and relies on this one.
    LoadOptions::instance()->prepareLoadParams(path, &zovParams, formatIndex, true, convertsIcc(flags));
}

LoadParams::LoadParams(const LoadParams &other)
{
    *this = other;
}

LoadParams &LoadParams::operator=(const LoadParams &other)
{
    if (this == &other)
        return *this;
    for (char **path : profilePaths(zovParams))
        free(*path);
    zovParams = other.zovParams;
    for (char **path : profilePaths(zovParams))
        *path = *path ? zovStrDup(*path) : nullptr;
    resetOrientationTag = other.resetOrientationTag;
    mergeXmpSidecar = other.mergeXmpSidecar;
    applyInteropProfile = other.applyInteropProfile;
    applyOrientation = other.applyOrientation;
    return *this;
}

LoadParams::~LoadParams()
{
    for (char **path : profilePaths(zovParams))
        free(*path);
}

LoadParams LoadParams::forViewer(const QString &path)
{
    LoadParams params(path, -1, Viewing);
    params.zovParams.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA | ZOV_LOAD_ESTIMATE_QUALITY;
    params.zovParams.bestIcon = 1;
    params.zovParams.icoIn32Bits = 1;
    params.resetOrientationTag = true;
    return params;
}

void LoadParams::requestPreview(int width, int height)
{
    zovParams.flags |= ZOV_LOAD_REDUCED;
    zovParams.scaleMethod |= ZOV_SCALE_QUICK;
    zovParams.requestedWidth = width;
    zovParams.requestedHeight = height;
}

void LoadParams::setRawMode(const QString &path, int rawMode, ZOV_LOAD_PARAMS *record)
{
    if (rawMode == LoadOptions::RawFullSize) {
        record->rawFullSize = 1;
    } else if (isCameraRawFile(path)) {
        record->flags |= ZOV_LOAD_REDUCED;
        if (rawMode == LoadOptions::RawEmbeddedPreview) {
            record->flags |= ZOV_LOAD_RAW_PREVIEW;
            record->useEmbeddedThumb = 1;
        }
    }
}
