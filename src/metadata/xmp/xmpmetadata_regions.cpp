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
    if (field == boundary + "Unit")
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
    const char *rectangle; // how the paths of its fields end, but for a letter
    const char *letters;   // left, top, width, height; null for one field with all four
};

// The schema that we write comes first: else regions left by another program would hide the user's own.
const RegionSchema regionSchemas[] = {
    { xmp::mwgRegions, "mwg-rs:Regions/mwg-rs:RegionList", readMwgField, true, "stArea:", "xywh" },
    { xmp::iptcExtension, "Iptc4xmpExt:ImageRegion", readIptcField, false, "Iptc4xmpExt:rb", "XYWH" },
    { xmp::acdseeRegions, "acdsee-rs:Regions/acdsee-rs:RegionList", readAcdseeField, true, "acdsee-stArea:", "xywh" },
    { xmp::microsoftPhoto12, "MP:RegionInfo/MPRI:Regions", readMicrosoftField, false, ":Rectangle", nullptr },
    { xmp::microsoftPhoto12, "MP:RegionInfo/MP:Regions", readMicrosoftField, false, ":Rectangle", nullptr },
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

// Null for a field that is no part of the rectangle.
QByteArray rectangleField(const RegionSchema &schema, const QByteArray &field, QRectF rect)
{
    const auto text = [](double value) { return QByteArray::number(value, 'g', 8); };
    if (!schema.letters)
        return field.endsWith(schema.rectangle)
            ? text(rect.x()) + ", " + text(rect.y()) + ", " + text(rect.width()) + ", " + text(rect.height())
            : QByteArray();
    if (schema.givesCentre)
        rect.moveTopLeft(rect.center());
    const double values[] = { rect.x(), rect.y(), rect.width(), rect.height() };
    for (int i = 0; i < 4; ++i) {
        if (field.endsWith(QByteArray(schema.rectangle) + schema.letters[i]))
            return text(values[i]);
    }
    return {};
}

QRectF scaled(const QRectF &rect, const QSizeF &size)
{
    return { rect.x() * size.width(), rect.y() * size.height(), rect.width() * size.width(),
        rect.height() * size.height() };
}

void moveRegionsOf(platform::XmpPacket &packet, const RegionSchema &schema, const QSizeF &before, const QSizeF &after,
    const std::function<QRectF(const QRectF &)> &move)
{
    const QList<FaceRegion> regions = readRegions(packet, schema);
    if (regions.isEmpty())
        return;
    const QByteArray itemStart = QByteArray(schema.root) + '[';
    int index = -1;
    for (const platform::XmpNode &node : packet.nodes(schema.uri, schema.root)) {
        if (!node.path.startsWith(itemStart))
            continue;
        const QByteArray field = node.path.mid(node.path.indexOf(']', itemStart.size()) + 1);
        index += field.isEmpty();
        const FaceRegion region = regions.value(index);
        const bool inPixels = schema.uri == xmp::iptcExtension && !region.relativeUnit;
        const QRectF rect = inPixels
            ? scaled(move(scaled(region.rect, { 1 / before.width(), 1 / before.height() })), after)
            : move(region.rect);
        if (const QByteArray value = rectangleField(schema, field, rect); !value.isEmpty())
            packet.setProperty(schema.uri, node.path, value);
    }
}

} // namespace

void XmpMetadata::moveRegions(
    const QSize &before, const QSize &after, const std::function<QRectF(const QRectF &)> &move)
{
    if (before.isEmpty() || after.isEmpty())
        return;
    write([&] {
        for (const RegionSchema &schema : regionSchemas)
            moveRegionsOf(*packet, schema, before, after, move);
        const QByteArray size = "mwg-rs:Regions/mwg-rs:AppliedToDimensions/stDim:";
        if (!packet->property(xmp::mwgRegions, size + 'w'))
            return;
        packet->setProperty(xmp::mwgRegions, size + 'w', QByteArray::number(after.width()));
        packet->setProperty(xmp::mwgRegions, size + 'h', QByteArray::number(after.height()));
    });
}

QList<FaceRegion> XmpMetadata::regions() const
{
    QList<FaceRegion> found;
    for (const RegionSchema &schema : regionSchemas) {
        if (packet && found.isEmpty())
            xmp::attempt([&] { found = readRegions(*packet, schema); });
    }
    return found;
}
