#include "image/sidecarplaces.h"

#include "core/mythumbsettings.h"
#include "image/metadataedits.h"
#include "image/zovfrontend.h"
#include "metadata/writing/photometadata.h"
#include "metadata/xmp/xmppackets.h"

bool changePlacesInSidecar(const QString &path, const std::function<void(ZOV_METADATA_BLOCK **blocks)> &change)
{
    const auto changed = [&](ZOV_METADATA_BLOCK **blocks) {
        change(blocks);
        return true;
    };
    return changeMetadata(path, changed, MyThumbSettings::instance()->metadataOptions, WriteSidecarOnly);
}

bool letSidecarFollow(const QString &path, ZOV_METADATA_BLOCK *written, const MetadataEdits &edits)
{
    return changePlacesInSidecar(path, [&](ZOV_METADATA_BLOCK **blocks) {
        edits.applyTo(blocks);
        takeOverRegions(blocks, written);
        if (ZOV::xmpMentions(*blocks, "Orientation"))
            ZOV::setOrientationTag(*blocks, qMax(ZOV::orientationTag(written), 1));
    });
}

bool letSidecarFollow(const QString &path, ZOV_METADATA_BLOCK *written)
{
    MetadataEdits texts;
    texts.add([&](ZOV_METADATA_BLOCK **blocks) {
        XmpMetadata xmp(*blocks);
        xmp.overlay(XmpMetadata(written));
        return xmp.save(blocks);
    });
    return letSidecarFollow(path, written, texts);
}
