#include "image/zovfrontend.h"

#include "platform/colorprofiles.h"

#include <cstring>

// The vendors' profiles may not be shipped, but a user who has them can put them here.
static QString profilePath(const QString &addOnName, const QString &systemProfile)
{
    char addOn[4096];
    if (zovFindComponentFile(QFile::encodeName("ICCProfiles/" + addOnName).constData(), addOn))
        return QFile::decodeName(addOn);
    return systemProfile;
}

QString ZOV::adobeRgbProfilePath()
{
    static const QString path = profilePath("AdobeRGB1998.icc", platform::adobeRgbCompatibleProfile());
    return path;
}

QString ZOV::defaultCmykProfilePath()
{
    static const QString path = profilePath("USWebCoatedSWOP.icc", platform::genericCmykProfile());
    return path;
}

// Cameras set to Adobe RGB embed no profile; they only say so in this tag.
static bool isMarkedAdobeRgb(const ZOV_BITMAP *bitmap)
{
    char index[4] = {};
    return zovExifGetInteropIndex(bitmap->metadata, index) && !strncmp(index, "R03", 3);
}

void ZOV::applyInteropProfile(ZOV_BITMAP *bitmap, const LoadParams &params)
{
    if (!params.applyInteropProfile || zovFindIccBlock(bitmap->metadata) || !isMarkedAdobeRgb(bitmap))
        return;
    if (params.zovParams.iccFlags & ZOV_ICC_CONVERT) {
        zovConvertIcc(bitmap, QFile::encodeName(adobeRgbProfilePath()).constData(), nullptr, 1, 0, 0);
        return;
    }
    QFile file(adobeRgbProfilePath());
    if (!file.open(QIODevice::ReadOnly))
        return;
    const QByteArray profile = file.readAll();
    zovSetMetadataBlock(&bitmap->metadata, ZOV_BLOCK_ICC, profile.constData(), size_t(profile.size()));
}
