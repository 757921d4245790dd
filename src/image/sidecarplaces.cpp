#include "image/sidecarplaces.h"

#include "core/mythumbsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/loadparams.h"
#include "image/metadataedits.h"
#include "image/zovfrontend.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/xmppackets.h"

bool changePlacesInSidecar(const QString &path, const std::function<void(ZOV_METADATA_BLOCK **sidecar)> &change)
{
    EditedMetadata sidecar;
    if (!ZOV::mergeXmpSidecar(path, &sidecar.blocks, LoadParams().sidecarSettings)
        || !(ZOV::xmpMentions(sidecar.blocks, "Region") || ZOV::xmpMentions(sidecar.blocks, "Orientation")))
        return true;
    QString sidecarPath = ZOV::findXmpSidecar(path);
    // That of a raw file also describes the JPEG beside it, but the raw file has not been turned.
    if (CompanionFinder().isShared(sidecarPath, { path })) {
        const QString own = xmpSidecarPath(path, MyThumbSettings::instance()->metadataOptions);
        if (own.isEmpty() || own == sidecarPath)
            return true;
        sidecarPath = own;
    }
    const auto former = XmpMetadata(sidecar.blocks).properties();
    change(&sidecar.blocks);
    return XmpMetadata(sidecar.blocks).properties() == former
        || writeXmpSidecar(sidecarPath, sidecar.blockData(ZOV_BLOCK_XMP));
}

bool letSidecarFollow(const QString &path, ZOV_METADATA_BLOCK *written)
{
    return changePlacesInSidecar(path, [&](ZOV_METADATA_BLOCK **sidecar) {
        takeOverRegions(sidecar, written);
        if (ZOV::xmpMentions(*sidecar, "Orientation"))
            ZOV::setOrientationTag(*sidecar, qMax(ZOV::orientationTag(written), 1));
    });
}

bool repeatInSidecar(const QString &path, const ZovFileInfo &file, const MetadataEdits &edits)
{
    const QString sidecar = ZOV::findXmpSidecar(path);
    if (edits.isEmpty() || sidecar.isEmpty() || !(file.info.flags & ZOV_INFO_SIDECAR_MERGED))
        return true;
    // The sidecar's packet stands first in the list, and so takes the changes.
    EditedMetadata metadata;
    metadata.blocks = zovCopyMetadataBlocks(file.info.metadata);
    const auto former = XmpMetadata(metadata.blocks).properties();
    edits.applyToSidecar(&metadata.blocks);
    return XmpMetadata(metadata.blocks).properties() == former
        || writeXmpSidecar(sidecar, metadata.blockData(ZOV_BLOCK_XMP));
}
