// Named regions of a picture. Every maker has a schema of its own for them.
#include "metadata/xmp/xmpmetadata.h"

#include "metadata/xmp/xmpsupport.h"

namespace {

// `field` is the path of a node below its region, beginning with "/".
using FieldReader = void (*)(FaceRegion &region, const QByteArray &field, const QByteArray &value);

void readRectangleField(
    QRectF &rect, const QByteArray &field, const QByteArray &stem, const char (&letters)[5], double number)
{
    if (!field.chopped(1).endsWith(stem))
        return;
    if (field.back() == letters[0])
        rect.moveLeft(number);
    else if (field.back() == letters[1])
        rect.moveTop(number);
    else if (field.back() == letters[2])
        rect.setWidth(number);
    else if (field.back() == letters[3])
        rect.setHeight(number);
}

void readMwgField(FaceRegion &region, const QByteArray &field, const QByteArray &value)
{
    if (field.endsWith("/mwg-rs:Name"))
        region.name = QString::fromUtf8(value);
    else
        readRectangleField(region.rect, field, "/mwg-rs:Area/stArea:", "xywh", value.toDouble());
}

void readAcdseeField(FaceRegion &region, const QByteArray &field, const QByteArray &value)
{
    if (field.endsWith("/acdsee-rs:Name"))
        region.name = QString::fromUtf8(value);
    else
        readRectangleField(region.rect, field, "/acdsee-rs:DLYArea/acdsee-stArea:", "xywh", value.toDouble());
}

void readIptcField(FaceRegion &region, const QByteArray &field, const QByteArray &value)
{
    const QByteArray boundary = "/Iptc4xmpExt:RegionBoundary/Iptc4xmpExt:rb";
    if (field == boundary + "Shape")
        region.rectangleShape = value == "rectangle";
    else if (field == boundary + "Unit")
        region.relativeUnit = value == "relative";
    else if (field == "/Iptc4xmpExt:Name[1]" || field == "/Iptc4xmpExt:PersonInImage[1]")
        region.name = QString::fromUtf8(value);
    else
        readRectangleField(region.rect, field, boundary, "XYWH", value.toDouble());
}

void readMicrosoftField(FaceRegion &region, const QByteArray &field, const QByteArray &value)
{
    if (field.endsWith(":PersonDisplayName")) {
        region.name = QString::fromUtf8(value);
    } else if (field.endsWith(":Rectangle")) {
        const QStringList parts = QString::fromUtf8(value).split(QLatin1Char(','), Qt::SkipEmptyParts);
        if (parts.size() == 4)
            region.rect = QRectF(parts[0].toDouble(), parts[1].toDouble(), parts[2].toDouble(), parts[3].toDouble());
    }
}

struct RegionSchema {
    const char *uri;
    const char *root;
    FieldReader readField;
    bool givesCentre;
};

// The schema that we write comes first: else regions left by another program would hide the user's own.
const RegionSchema regionSchemas[] = {
    { xmp::mwgRegions, "mwg-rs:Regions/mwg-rs:RegionList", readMwgField, true },
    { xmp::iptcExtension, "Iptc4xmpExt:ImageRegion", readIptcField, false },
    { xmp::acdseeRegions, "acdsee-rs:Regions/acdsee-rs:RegionList", readAcdseeField, true },
    { xmp::microsoftPhoto12, "MP:RegionInfo/MPRI:Regions", readMicrosoftField, false },
    { xmp::microsoftPhoto12, "MP:RegionInfo/MP:Regions", readMicrosoftField, false },
};

QList<FaceRegion> readRegions(const platform::XmpPacket &packet, const RegionSchema &schema)
{
    const auto root = packet.property(schema.uri, schema.root);
    if (!root || !(root->options & platform::xmpArray))
        return {};

    QList<FaceRegion> regions;
    const QByteArray itemStart = root->path + '[';
    for (const platform::XmpNode &node : packet.nodes(schema.uri, schema.root)) {
        if (!node.path.startsWith(itemStart))
            continue;
        const QByteArray field = node.path.mid(node.path.indexOf(']', itemStart.size()) + 1);
        if (field.isEmpty())
            regions.append(FaceRegion());
        else if (!regions.isEmpty())
            schema.readField(regions.last(), field, node.value);
    }
    if (schema.givesCentre) {
        for (FaceRegion &region : regions)
            region.rect.moveCenter(region.rect.topLeft());
    }
    return regions;
}

} // namespace

QList<FaceRegion> XmpMetadata::regions() const
{
    QList<FaceRegion> found;
    for (const RegionSchema &schema : regionSchemas) {
        if (packet && found.isEmpty())
            xmp::attempt([&] { found = readRegions(*packet, schema); });
    }
    return found;
}
