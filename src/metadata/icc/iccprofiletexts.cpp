/*
 * Opens the embedded profile with Little CMS and copies its texts out as Latin-1 strings.
 */
#include "metadata/icc/iccprofiletexts.h"

#include "libzov/core/zov.h"

#include <lcms2.h>

std::optional<IccProfileTexts> readIccProfileTexts(const ZOV_METADATA_BLOCK *blocks)
{
    const std::unique_ptr<void, cmsBool (*)(void *)> profile(zovOpenIccProfileFromBlocks(blocks), cmsCloseProfile);
    if (!profile)
        return std::nullopt;
    const auto text = [&](cmsInfoType kind) {
        char buffer[2096] = {};
        // The zeroed last byte is never offered, so the text ends inside the buffer, and one that
        // the profile lacks comes out empty.
        cmsGetProfileInfoASCII(profile.get(), kind, "en", "US", buffer, sizeof buffer - 1);
        return QString::fromLatin1(buffer);
    };
    return IccProfileTexts{ text(cmsInfoDescription), text(cmsInfoManufacturer), text(cmsInfoModel),
        text(cmsInfoCopyright) };
}
