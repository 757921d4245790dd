#include "metadata/xmp/xmppackets.h"

#include "libzov/core/storedtexts.h"
#include "metadata/metadatablocks.h"
#include "metadata/xmp/longxmp.h"
#include "metadata/xmp/pngtexts.h"
#include "metadata/xmp/xmpchange.h"
#include "metadata/xmp/xmpsupport.h"

#include <QRegularExpression>

QList<FaceRegion> readNamedRegions(const ZOV_METADATA_BLOCK *blocks)
{
    return blockView(blocks, ZOV_BLOCK_XMP).contains("Region") ? XmpMetadata(blocks).regions() : QList<FaceRegion>();
}

bool readPosition(const ZOV_METADATA_BLOCK *blocks, double &latitude, double &longitude)
{
    return zovExifGetGpsPosition(blocks, &latitude, &longitude)
        || (blockView(blocks, ZOV_BLOCK_XMP).contains("GPSLatitude")
            && XmpMetadata(blocks).gpsPosition(latitude, longitude));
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

// Also parts of structures. False for a damaged packet.
static bool removeNodes(
    ZOV_METADATA_BLOCK *blocks, const std::function<bool(const platform::XmpNode &node)> &isUnwanted)
{
    return xmp::attempt([&] {
        const auto packet = xmp::parse(blocks);
        bool isChanged = false;
        for (const platform::XmpNode &node : packet->nodes()) {
            if (!isUnwanted(node))
                continue;
            packet->removeProperty(node.schema, node.path);
            isChanged = true;
        }
        if (isChanged)
            xmp::store(*packet, &blocks);
    });
}

bool holdsOnlyMarks(const ZOV_METADATA_BLOCK *blocks)
{
    const PropertyFamily marks[]
        = { { xmp::ownSchema, "" }, { xmp::basic, "Rating" }, { xmp::basic, "Label" }, { xmp::basic, "MetadataDate" },
              { xmp::microsoftPhoto, "Rating" }, { xmp::darktable, "colorlabels" }, { xmp::digikam, "ColorLabel" } };
    bool isMore = true;
    xmp::attempt([&] {
        const QVector<platform::XmpNode> nodes = xmp::parse(blocks)->nodes();
        isMore = std::any_of(nodes.begin(), nodes.end(), [&](const platform::XmpNode &node) {
            return !node.path.isEmpty() && std::none_of(std::begin(marks), std::end(marks), [&](const auto &family) {
                return belongsTo(node, family);
            });
        });
    });
    return !isMore;
}

static void removeProperties(ZOV_METADATA_BLOCK *blocks, const QVector<PropertyFamily> &families)
{
    const QByteArray text = blockView(blocks, ZOV_BLOCK_XMP);
    if (std::none_of(families.begin(), families.end(),
            [&](const PropertyFamily &family) { return text.contains(family.schema); }))
        return;
    removeNodes(blocks, [&](const platform::XmpNode &node) {
        return isWhole(node) && std::any_of(families.begin(), families.end(), [&](const PropertyFamily &family) {
            return belongsTo(node, family);
        });
    });
}

void takeOverPlaces(ZOV_METADATA_BLOCK **blocks, const ZOV_METADATA_BLOCK *picture)
{
    static const PropertyFamily families[]
        = { { xmp::mwgRegions, "Regions" }, { xmp::iptcExtension, "ImageRegion" }, { xmp::acdseeRegions, "Regions" },
              { xmp::microsoftPhoto12, "RegionInfo" }, { "http://ns.adobe.com/tiff/1.0/", "Orientation" } };
    xmp::attempt([&] {
        const auto own = xmp::parse(*blocks), shown = xmp::parse(picture);
        for (const platform::XmpNode &node : shown->nodes()) {
            const bool isPlace = std::any_of(std::begin(families), std::end(families),
                [&](const PropertyFamily &family) { return belongsTo(node, family); });
            if (isWhole(node) && !(isPlace && own->property(node.schema, node.path)))
                shown->removeProperty(node.schema, node.path);
        }
        xmp::complete(*shown, *own);
        xmp::store(*shown, blocks);
    });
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

// Also in what is too long for the packet.
static bool isMentioned(const ZOV_METADATA_BLOCK *blocks, const char *word)
{
    for (; blocks; blocks = blocks->next) {
        const bool isXmp = blocks->type == ZOV_BLOCK_XMP || blocks->type == ZOV_BLOCK_EXTENDED_XMP;
        if (isXmp && blockView(blocks, blocks->type).contains(word))
            return true;
    }
    return false;
}

void forgetOldPreviews(ZOV_METADATA_BLOCK **blocks)
{
    zovForgetMakerPreviews(*blocks);
    if (!isMentioned(*blocks, "http://ns.adobe.com/xap/1.0/g/img/"))
        return;
    joinLongXmp(blocks);
    removeNodes(*blocks, [](const platform::XmpNode &node) { return node.path.endsWith("xmpGImg:image"); });
}

bool holdsOldPicture(const ZOV_METADATA_BLOCK *blocks)
{
    return isMentioned(blocks, "GImage:Data") || isMentioned(blocks, "GDepth:Data");
}

void forgetOldPictures(ZOV_METADATA_BLOCK **blocks)
{
    forgetOldPreviews(blocks);
    if (!holdsOldPicture(*blocks))
        return;
    joinLongXmp(blocks);
    removeProperties(*blocks,
        { { "http://ns.google.com/photos/1.0/image/", "" }, { "http://ns.google.com/photos/1.0/depthmap/", "" } });
}

// Drones write "drone-dji:GpsLatitude" or plain "Latitude", naturalists "dwc:decimalLatitude" and both coordinates in
// one text, maps "geo:lat". "ISOSpeedLatitude" is no place.
static const char otherPositions[] = "lat|long|lat_long|verbatimcoordinates|footprintwkt";

static bool isNameOfPosition(const QByteArray &name)
{
    const QByteArray word = name.mid(name.lastIndexOf(':') + 1).toLower();
    return word.contains("gps") || (word.endsWith("latitude") && !word.startsWith("iso")) || word.endsWith("longitude")
        || QByteArray(otherPositions).split('|').contains(word);
}

// A photo in XMP may hold these letters by chance, but no colon before them.
static bool mayTellPosition(const ZOV_METADATA_BLOCK *block)
{
    static const QRegularExpression name(
        QString(R"([:<]([\w.-]*(gps|latitude|longitude)|(%1)\s*[=>]))").arg(otherPositions),
        QRegularExpression::CaseInsensitiveOption);
    // Zero bytes stand before extended XMP, and in UTF-16.
    const QByteArray text = blockCopy(block, block->type).replace('\0', "");
    return name.match(QString::fromLatin1(text)).hasMatch();
}

bool forgetPosition(ZOV_METADATA_BLOCK **blocks)
{
    zovExifStrip(*blocks, ZOV_STRIP_GPS);
    removePngTexts(blocks, [](std::string_view key, std::string_view) {
        return isNameOfPosition(QByteArray(key.data(), int(key.size())));
    });
    const auto next = [](const ZOV_METADATA_BLOCK *list, int type) {
        ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(list, type);
        while (block && !mayTellPosition(block))
            block = zovFindMetadataBlock(block->next, type);
        return block;
    };
    if (next(*blocks, ZOV_BLOCK_EXTENDED_XMP))
        joinLongXmp(blocks);
    bool isForgotten = !next(*blocks, ZOV_BLOCK_EXTENDED_XMP);
    for (ZOV_METADATA_BLOCK *packet = next(*blocks, ZOV_BLOCK_XMP); packet; packet = next(packet->next, ZOV_BLOCK_XMP))
        isForgotten &= removeNodes(packet, [](const platform::XmpNode &node) { return isNameOfPosition(node.path); });
    return isForgotten;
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
    const auto nextPacket = [](const ZOV_METADATA_BLOCK *list) { return zovFindMetadataBlock(list, ZOV_BLOCK_XMP); };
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
