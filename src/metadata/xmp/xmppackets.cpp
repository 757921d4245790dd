#include "metadata/xmp/xmppackets.h"

#include "metadata/metadatablocks.h"
#include "metadata/xmp/xmpsupport.h"

void joinXmpPackets(ZOV_METADATA_BLOCK *blocks)
{
    ZOV_METADATA_BLOCK *sidecar = zovFindMetadataBlock(blocks, ZOV_BLOCK_XMP);
    const ZOV_METADATA_BLOCK *own = sidecar ? zovFindMetadataBlock(sidecar->next, ZOV_BLOCK_XMP) : nullptr;
    if (!own)
        return;
    const char *const orientationKey = "tiff.Orientation";
    XmpMetadata joined(own);
    const XmpMetadata upper(sidecar);
    int orientation = 0;
    if (!zovExifGetOrientation(blocks, &orientation))
        orientation = upper.value(orientationKey).toInt();
    joined.overlay(upper);
    if (!joined.value(orientationKey).isEmpty())
        joined.setValue(orientationKey, QString::number(qMax(orientation, 1)));
    // Packets that can't be understood stay as they are.
    if (joined.save(&sidecar))
        zovRemoveMetadataBlocks(&sidecar->next, ZOV_BLOCK_XMP);
}

QList<FaceRegion> readNamedRegions(const ZOV_METADATA_BLOCK *blocks)
{
    QList<FaceRegion> regions;
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(blocks, ZOV_BLOCK_XMP);
    while (block && regions.isEmpty()) {
        if (blockView(block, ZOV_BLOCK_XMP).contains("Region"))
            regions = XmpMetadata(block).regions();
        block = zovFindMetadataBlock(block->next, ZOV_BLOCK_XMP);
    }
    return regions;
}

void forgetFurtherPictures(ZOV_METADATA_BLOCK *blocks)
{
    static const struct {
        const char *schema;
        const char *names; // how they begin
    } announcements[] = {
        { "http://ns.adobe.com/hdr-gain-map/1.0/", "" },
        { "http://ns.apple.com/HDRGainMap/1.0/", "" },
        { "http://ns.google.com/photos/1.0/container/", "" },
        { "http://ns.google.com/photos/1.0/camera/", "MotionPhoto" },
        { "http://ns.google.com/photos/1.0/camera/", "MicroVideo" },
    };
    const QByteArray text = blockView(blocks, ZOV_BLOCK_XMP);
    if (std::none_of(std::begin(announcements), std::end(announcements),
            [&](const auto &property) { return text.contains(property.schema); }))
        return;
    xmp::attempt([&] {
        const auto packet = xmp::parse(blocks);
        for (const platform::XmpNode &node : packet->nodes()) {
            const QByteArray name = node.path.mid(node.path.indexOf(':') + 1);
            const bool isWhole = !name.isEmpty() && !name.contains('/') && !name.contains('[');
            for (const auto &property : announcements) {
                if (isWhole && node.schema == property.schema && name.startsWith(property.names))
                    packet->removeProperty(node.schema, node.path);
            }
        }
        xmp::store(*packet, &blocks);
    });
}
