#include "metadata/xmp/xmppackets.h"

#include "metadata/metadatablocks.h"
#include "metadata/xmp/xmpsupport.h"

// A sidecar is a file of XML. In a picture, programs look for the frame of a packet, and an XML declaration confuses them.
static void frameSidecar(ZOV_METADATA_BLOCK *blocks)
{
    const QByteArray text = blockView(blocks, ZOV_BLOCK_XMP), mark = "\xEF\xBB\xBF";
    const int start = text.indexOf('<'), declaration = text.mid(start, 5) == "<?xml" ? text.indexOf("?>") + 2 : start;
    const bool hasFrame = text.contains("<?xpacket begin");
    if (text.isEmpty() || start < 0 || (hasFrame && declaration == start))
        return;
    const QByteArray body = text.mid(declaration).trimmed();
    const QByteArray packet = hasFrame
        ? body
        : "<?xpacket begin=\"" + mark + "\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n" + body + "\n<?xpacket end=\"w\"?>";
    zovSetMetadataBlock(&blocks, ZOV_BLOCK_XMP, packet.constData(), size_t(packet.size()));
}

void joinXmpPackets(ZOV_METADATA_BLOCK *blocks)
{
    ZOV_METADATA_BLOCK *sidecar = zovFindMetadataBlock(blocks, ZOV_BLOCK_XMP);
    const ZOV_METADATA_BLOCK *own = sidecar ? zovFindMetadataBlock(sidecar->next, ZOV_BLOCK_XMP) : nullptr;
    if (!own)
        return frameSidecar(blocks);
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

bool readPosition(const ZOV_METADATA_BLOCK *blocks, double &latitude, double &longitude)
{
    bool found = zovExifGetGpsPosition(blocks, &latitude, &longitude);
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(blocks, ZOV_BLOCK_XMP);
    while (block && !found) {
        if (blockView(block, ZOV_BLOCK_XMP).contains("GPSLatitude"))
            found = XmpMetadata(block).gpsPosition(latitude, longitude);
        block = zovFindMetadataBlock(block->next, ZOV_BLOCK_XMP);
    }
    return found;
}

namespace {

struct PropertyFamily {
    const char *schema;
    const char *names; // how they begin
};

} // namespace

// Not a part of a structure or an array
static bool isWhole(const platform::XmpNode &node)
{
    const QByteArray name = node.path.mid(node.path.indexOf(':') + 1);
    return !name.isEmpty() && !name.contains('/') && !name.contains('[');
}

static bool belongsTo(const platform::XmpNode &node, const PropertyFamily &family)
{
    return node.schema == family.schema && node.path.mid(node.path.indexOf(':') + 1).startsWith(family.names);
}

static void removeProperties(ZOV_METADATA_BLOCK *blocks, const QVector<PropertyFamily> &families)
{
    const QByteArray text = blockView(blocks, ZOV_BLOCK_XMP);
    if (std::none_of(families.begin(), families.end(),
            [&](const PropertyFamily &family) { return text.contains(family.schema); }))
        return;
    xmp::attempt([&] {
        const auto packet = xmp::parse(blocks);
        for (const platform::XmpNode &node : packet->nodes()) {
            for (const PropertyFamily &family : families) {
                if (isWhole(node) && belongsTo(node, family))
                    packet->removeProperty(node.schema, node.path);
            }
        }
        xmp::store(*packet, &blocks);
    });
}

void takeOverRegions(ZOV_METADATA_BLOCK **blocks, const ZOV_METADATA_BLOCK *picture)
{
    static const PropertyFamily families[] = { { xmp::mwgRegions, "Regions" }, { xmp::iptcExtension, "ImageRegion" },
        { xmp::acdseeRegions, "Regions" }, { xmp::microsoftPhoto12, "RegionInfo" } };
    ZOV_METADATA_BLOCK *regions = nullptr;
    const bool found = xmp::attempt([&] {
        const auto own = xmp::parse(*blocks), other = xmp::parse(picture);
        for (const platform::XmpNode &node : other->nodes()) {
            const bool isRegion = std::any_of(std::begin(families), std::end(families),
                [&](const PropertyFamily &family) { return belongsTo(node, family); });
            if (isWhole(node) && !(isRegion && own->property(node.schema, node.path)))
                other->removeProperty(node.schema, node.path);
        }
        xmp::store(*other, &regions);
    });
    XmpMetadata changed(*blocks);
    changed.overlay(XmpMetadata(regions));
    if (found)
        changed.save(blocks);
    zovFreeMetadataBlocks(&regions);
}

void forgetFurtherPictures(ZOV_METADATA_BLOCK *blocks)
{
    static const QVector<PropertyFamily> announcements = {
        { "http://ns.adobe.com/hdr-gain-map/1.0/", "" },
        { "http://ns.apple.com/HDRGainMap/1.0/", "" },
        { "http://ns.google.com/photos/1.0/container/", "" },
        { "http://ns.google.com/photos/1.0/camera/", "MotionPhoto" },
        { "http://ns.google.com/photos/1.0/camera/", "MicroVideo" },
    };
    removeProperties(blocks, announcements);
}

void forgetPosition(ZOV_METADATA_BLOCK *blocks)
{
    if (blockView(blocks, ZOV_BLOCK_XMP).contains("GPS"))
        removeProperties(blocks, { { "http://ns.adobe.com/exif/1.0/", "GPS" } });
}

static void removeFormer(platform::XmpPacket &packet, const platform::XmpPacket &former)
{
    for (const platform::XmpNode &node : packet.nodes()) {
        if (!isWhole(node))
            continue;
        const auto texts = [&](const platform::XmpPacket &source) {
            QByteArrayList list;
            for (const platform::XmpNode &part : source.nodes(node.schema, node.path))
                list << part.path << part.value;
            return list;
        };
        const QByteArrayList present = texts(packet);
        const bool isPlainList = (node.options & platform::xmpArray) && !(node.options & platform::xmpAltText)
            && std::none_of(present.begin(), present.end(), [](const QByteArray &text) { return text.contains("]/"); });
        if (present == texts(former)) {
            packet.removeProperty(node.schema, node.path);
        } else if (isPlainList) {
            QStringList items = xmp::items(packet, node.schema, node.path);
            for (const QString &item : xmp::items(former, node.schema, node.path))
                items.removeAll(item);
            xmp::replaceItems(packet, node.schema, node.path, items);
        }
    }
}

void forgetFormerProperties(ZOV_METADATA_BLOCK **blocks, const ZOV_METADATA_BLOCK *former)
{
    const auto nextPacket
        = [](const ZOV_METADATA_BLOCK *list) { return zovFindMetadataBlock(list, ZOV_BLOCK_XMP); };
    QByteArrayList kept;
    for (const ZOV_METADATA_BLOCK *block = nextPacket(*blocks); block; block = nextPacket(block->next)) {
        xmp::attempt([&] {
            const auto packet = xmp::parse(block);
            for (const ZOV_METADATA_BLOCK *old = nextPacket(former); old; old = nextPacket(old->next))
                removeFormer(*packet, *xmp::parse(old));
            const auto nodes = packet->nodes();
            if (std::any_of(nodes.begin(), nodes.end(), isWhole))
                kept.append(packet->serialize());
        });
    }
    zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_XMP);
    for (const QByteArray &packet : kept)
        zovAppendMetadataBlock(blocks, ZOV_BLOCK_XMP, packet.constData(), size_t(packet.size()));
}

void forgetOtherDevelopment(ZOV_METADATA_BLOCK *blocks, const ZOV_METADATA_BLOCK *developed)
{
    xmp::attempt([&] {
        const auto packet = xmp::parse(developed);
        const auto nodes = packet->nodes();
        QVector<PropertyFamily> present;
        for (const char *schema : { "http://ns.adobe.com/camera-raw-settings/1.0/", "http://darktable.sf.net/",
                 "http://ns.adobe.com/xap/1.0/mm/" }) {
            if (std::any_of(nodes.begin(), nodes.end(),
                    [=](const platform::XmpNode &node) { return !node.path.isEmpty() && node.schema == schema; }))
                present.append(PropertyFamily{ schema, "" });
        }
        removeProperties(blocks, present);
    });
}
