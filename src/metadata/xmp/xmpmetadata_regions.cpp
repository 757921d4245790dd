// Named regions of a picture. Every maker has a schema of its own for them.
#include "metadata/xmp/xmpmetadata.h"

#include "metadata/xmp/xmpsupport.h"

#include <algorithm>
#include <tuple>

namespace {

// `field` is the path of a node below its region, beginning with "/".
using FieldReader = void (*)(FaceRegion &region, const QByteArray &field, const QByteArray &value);

// Takes a field whose name is the stem and one letter; `letters` stands for left, top, width and
// height in this order. The array type admits only literals of four letters. The field must not be
// empty, as its last character is cut off and read.
void readRectangleField(
    QRectF &rect, const QByteArray &field, const QByteArray &stem, const char (&letters)[5], double number)
{
    if (!field.chopped(1).endsWith(stem))
        return;
    // Moving keeps the size, where setLeft() would change the width. So the four fields may come
    // in any order.
    if (field.back() == letters[0])
        rect.moveLeft(number);
    else if (field.back() == letters[1])
        rect.moveTop(number);
    else if (field.back() == letters[2])
        rect.setWidth(number);
    else if (field.back() == letters[3])
        rect.setHeight(number);
}

// x and y are those of the centre here. They are stored as the top left corner until readRegions()
// has the size, too, and can shift the rectangle. A unit other than "pixel", or none, leaves the
// region relative.
void readMwgField(FaceRegion &region, const QByteArray &field, const QByteArray &value)
{
    if (field.endsWith("/mwg-rs:Name"))
        region.name = QString::fromUtf8(value);
    else if (field.endsWith("/stArea:unit"))
        region.isInPixels = value == "pixel";
    else
        readRectangleField(region.rect, field, "/mwg-rs:Area/stArea:", "xywh", value.toDouble());
}

// No unit is read from this schema, so its rectangles always count as relative.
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
    // Whole paths are compared here, so that only the first entry of each list gives a name and
    // neither later entries nor language qualifiers replace it.
    if (field == boundary + "Unit")
        region.isInPixels = value == "pixel";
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
        // "0.1, 0.2, 0.3, 0.4" is left, top, width and height. With any other number of parts the
        // rectangle stays null, but the region and its name are kept.
        if (parts.size() == 4)
            region.rect = QRectF(parts[0].toDouble(), parts[1].toDouble(), parts[2].toDouble(), parts[3].toDouble());
    }
}

// All that differs between the lists, so that reading, moving, renaming and removing can share
// their code. The readers turn fields into a region, and rectangleField() uses the last three
// members for the way back.
struct RegionSchema {
    // setName() compares this pointer, not the text, with xmp::iptcExtension, so the table has to
    // hold that very constant.
    const char *uri;
    // The path of the array. Its first step is the property that changeFacesOf() removes when no
    // region is left.
    const char *root;
    FieldReader readField;
    const char *name; // where a region without a name gets one
    // Whether x and y are the centre of the region instead of its top left corner.
    bool givesCentre;
    const char *rectangle; // how the paths of its fields end, but for a letter
    const char *letters;   // left, top, width, height; null for one field with all four
};

// The schema that we write comes first: else regions left by another program would hide the user's own.
const RegionSchema regionSchemas[] = {
    { xmp::mwgRegions, "mwg-rs:Regions/mwg-rs:RegionList", readMwgField, "mwg-rs:Name", true, "stArea:", "xywh" },
    { xmp::iptcExtension, "Iptc4xmpExt:ImageRegion", readIptcField, "Iptc4xmpExt:PersonInImage", false,
        "/Iptc4xmpExt:RegionBoundary/Iptc4xmpExt:rb", "XYWH" }, // not those of a polygon's corners
    { xmp::acdseeRegions, "acdsee-rs:Regions/acdsee-rs:RegionList", readAcdseeField, "acdsee-rs:Name", true,
        "acdsee-stArea:", "xywh" },
    { xmp::microsoftPhoto12, "MP:RegionInfo/MPRI:Regions", readMicrosoftField, "MPReg:PersonDisplayName", false,
        ":Rectangle", nullptr },
    { xmp::microsoftPhoto12, "MP:RegionInfo/MP:Regions", readMicrosoftField, "MPReg:PersonDisplayName", false,
        ":Rectangle", nullptr },
};

// Answers one region for each array item, in their order, so that index i belongs to
// itemOf(schema, i). The other functions depend on this to address what they have read. A root
// that is missing or no array has no regions.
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
        // The rest after the item's own bracket: nothing for "…RegionList[2]" itself, which starts
        // a new region, and "/mwg-rs:Name" for a node below it. This needs the item to come before
        // its fields.
        const QByteArray field = node.path.mid(node.path.indexOf(']', itemStart.size()) + 1);
        if (field.isEmpty())
            regions.append(FaceRegion());
        else if (!regions.isEmpty())
            schema.readField(regions.last(), field, node.value);
    }
    // Has to wait until all fields are read, as the shift needs width and height. A centre of 0.5
    // with a width of 0.2 becomes a left edge of 0.4.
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
    // The reverse of the shift in readRegions(): a left edge of 0.4 with a width of 0.2 is written
    // as 0.5 again.
    if (schema.givesCentre)
        rect.moveTopLeft(rect.center());
    const double values[] = { rect.x(), rect.y(), rect.width(), rect.height() };
    for (int i = 0; i < 4; ++i) {
        // Suffix and letter must both end the path, so a field such as "stArea:unit" gets no value
        // and callers leave it alone.
        if (field.endsWith(QByteArray(schema.rectangle) + schema.letters[i]))
            return text(values[i]);
    }
    return {};
}

// Turns relative into pixels, or back when given the reciprocals. On 200 by 100 pixels, a left
// edge of 0.5 becomes 100 and a height of 0.2 becomes 20.
QRectF scaled(const QRectF &rect, const QSizeF &size)
{
    return { rect.x() * size.width(), rect.y() * size.height(), rect.width() * size.width(),
        rect.height() * size.height() };
}

// Places count from 0, array items in XMP from 1.
QByteArray itemOf(const RegionSchema &schema, int place)
{
    return schema.root + ('[' + QByteArray::number(place + 1) + ']');
}

// No rectangle is known of people whom nobody has marked, nor of polygons, and some programs count in pixels without
// saying so. These may be anywhere.
bool isOnPicture(const QRectF &region)
{
    const QRectF picture(0, 0, 1, 1);
    // A focus point without size intersects nothing, so its centre is tested. A null rectangle has
    // its centre in the corner of the picture, which would count as inside, and is therefore ruled
    // out.
    const bool isPointInside = picture.contains(region.center()) && region != QRectF();
    return region.intersects(picture) || isPointInside;
}

void moveRegionsOf(platform::XmpPacket &packet, const RegionSchema &schema, const QSize &before, const QSize &after,
    const RegionMove &move)
{
    std::vector<std::optional<QRectF>> places;
    for (const FaceRegion &region : relativeRegions(readRegions(packet, schema), before)) {
        // Rectangles in pixels are made relative with the old size and go back with the new one.
        // When the left half of 1000 by 500 pixels is kept, a left edge of 200 is 0.2, moves to
        // 0.4 and is 200 again. An unknown region isn't moved and goes back with the old size,
        // which restores its numbers.
        const bool isKnown = isOnPicture(region.rect);
        const auto place = isKnown ? move(region.rect) : region.rect;
        places.push_back(place && region.isInPixels ? scaled(*place, isKnown ? after : before) : place);
    }
    if (places.empty())
        return;
    const QByteArray itemStart = QByteArray(schema.root) + '[';
    int index = -1;
    for (const platform::XmpNode &node : packet.nodes(schema.uri, schema.root)) {
        if (!node.path.startsWith(itemStart))
            continue;
        const QByteArray field = node.path.mid(node.path.indexOf(']', itemStart.size()) + 1);
        // Steps on at each item and stays for its fields, in the same order as readRegions() has
        // counted. So the index fits `places`.
        index += field.isEmpty();
        if (!places[index])
            continue;
        // Only fields that are there get a new value, so none is added to a region that lacks it.
        if (const QByteArray value = rectangleField(schema, field, *places[index]); !value.isEmpty())
            packet.setProperty(schema.uri, node.path, value);
    }
    // From the last to the first, as removing an item renumbers those behind it. The array itself
    // stays even when it is empty.
    for (int i = int(places.size()) - 1; i >= 0; --i) {
        if (!places[i])
            packet.removeProperty(schema.uri, itemOf(schema, i));
    }
}

// Finds the name fields by giving each node to the schema's reader with a fresh region: what
// yields a name is one. So all fields that readRegions() would take a name from are changed
// together.
void setName(platform::XmpPacket &packet, const RegionSchema &schema, const QByteArray &region, const QString &name)
{
    bool isSet = false;
    for (const platform::XmpNode &node : packet.nodes(schema.uri, region)) {
        const QByteArray field = node.path.mid(region.size());
        FaceRegion read;
        if (!field.isEmpty())
            schema.readField(read, field, node.value);
        if (read.name.isEmpty())
            continue;
        packet.setProperty(schema.uri, node.path, name.toUtf8());
        isSet = true;
    }
    // An empty name clears the existing fields but never adds one.
    if (isSet || name.isEmpty())
        return;
    const QByteArray path = region + '/' + schema.name;
    // This schema keeps the people in an array, so the name becomes an item of it. In the others
    // it is a plain field.
    if (schema.uri == xmp::iptcExtension)
        packet.appendArrayItem(schema.uri, path, name.toUtf8());
    else
        packet.setProperty(schema.uri, path, name.toUtf8());
}

// The change of each region's face, or -1. The nearest find each other first, and of two in one place those of one
// name.
QVector<int> placesOfChanges(const QList<FaceRegion> &regions, const QList<FaceChange> &changes)
{
    std::vector<std::tuple<int, bool, int, int>> pairs;
    for (int i = 0; i < regions.size(); ++i) {
        for (int j = 0; j < changes.size(); ++j) {
            const FaceRegion &region = regions[i], &face = changes[j].former;
            // How far the two opposite corners lie apart. It is zero for equal rectangles.
            const double distance = (face.rect.topLeft() - region.rect.topLeft()).manhattanLength()
                + (face.rect.bottomRight() - region.rect.bottomRight()).manhattanLength();
            // A new face has no former rectangle, and a null rectangle contains no point. So it
            // pairs with nothing, and changeFacesOf() reports it as missing.
            if (isSameFace(face.rect, region.rect))
                pairs.emplace_back(qRound(distance * 1000), face.name != region.name, i, j);
        }
    }
    std::sort(pairs.begin(), pairs.end());
    QVector<int> places(regions.size(), -1);
    // Takes the pairs from the best on. Each region gets at most one change, and each change goes
    // to at most one region.
    for (const auto &[distance, hasOtherName, region, change] : pairs) {
        if (places[region] < 0 && !places.contains(change))
            places[region] = change;
    }
    return places;
}

// Answers the faces that the list lacks.
QList<FaceChange> changeFacesOf(
    platform::XmpPacket &packet, const RegionSchema &schema, const QList<FaceChange> &changes, const QSize &size)
{
    // The changes are relative, so lists in pixels have to be converted before they can be
    // compared.
    const QList<FaceRegion> regions = relativeRegions(readRegions(packet, schema), size);
    const QVector<int> places = placesOfChanges(regions, changes);
    QByteArrayList gone;
    for (int i = 0; i < regions.size(); ++i) {
        if (places[i] < 0)
            continue;
        const FaceChange &change = changes[places[i]];
        // Who removes a focus point doesn't mean the face that has a name elsewhere.
        if (change.now.rect.isEmpty() && (regions[i].name.isEmpty() || !change.former.name.isEmpty()))
            gone.prepend(itemOf(schema, i));
        else if (!change.now.rect.isEmpty() && change.now.name != change.former.name)
            setName(packet, schema, itemOf(schema, i), change.now.name);
    }
    // When all regions go, the whole property goes with them instead of leaving an empty list: for
    // the first schema "mwg-rs:Regions", with the dimensions in it.
    if (!gone.isEmpty() && gone.size() == regions.size())
        gone = { QByteArray(schema.root).split('/').first() };
    for (const QByteArray &path : gone)
        packet.removeProperty(schema.uri, path);
    QList<FaceChange> missing;
    for (int i = 0; i < changes.size(); ++i) {
        // A removed face that isn't in the list needs nothing, so only those that still have a
        // rectangle are reported.
        if (!places.contains(i) && !changes[i].now.rect.isEmpty())
            missing.append(changes[i]);
    }
    return missing;
}

// Appends to the first schema's list and creates what that needs from the outside in, as each
// structure must have its form before fields are set below it. The rectangles must be relative, as
// they are written with the unit "normalized".
void addFaces(platform::XmpPacket &packet, const QList<FaceChange> &faces, const QSize &size)
{
    const RegionSchema &schema = regionSchemas[0];
    const auto set = [&](const QByteArray &path, const QByteArray &value, quint32 form = 0) {
        packet.setProperty(schema.uri, path, value, form);
    };
    const auto isMissing = [&](const QByteArray &path) { return !packet.property(schema.uri, path); };
    const QByteArray regions = "mwg-rs:Regions", dimensions = regions + "/mwg-rs:AppliedToDimensions";
    if (isMissing(regions))
        set(regions, {}, platform::xmpStructure);
    // Dimensions that are already there are kept, with the unit and size they state.
    if (isMissing(dimensions)) {
        set(dimensions, {}, platform::xmpStructure);
        set(dimensions + "/stDim:unit", "pixel");
        set(dimensions + "/stDim:w", QByteArray::number(size.width()));
        set(dimensions + "/stDim:h", QByteArray::number(size.height()));
    }
    if (isMissing(schema.root))
        set(schema.root, {}, platform::xmpArray);
    // The count of existing regions is the place of the first new one: after two regions, itemOf()
    // gives item 3.
    int number = readRegions(packet, schema).size();
    for (const FaceChange &face : faces) {
        const QByteArray region = itemOf(schema, number++) + '/', area = region + "mwg-rs:Area";
        set(area, {}, platform::xmpStructure);
        set(area + "/stArea:unit", "normalized");
        // rectangleField() does the shift to the centre, so what is written here reads back as the
        // same rectangle.
        for (const char *field : { "/stArea:x", "/stArea:y", "/stArea:w", "/stArea:h" })
            set(area + field, rectangleField(schema, field, face.now.rect));
        set(region + schema.name, face.now.name.toUtf8());
        set(region + "mwg-rs:Type", "Face");
    }
}

} // namespace

// The flag isInPixels stays set although the rectangle is now relative. moveRegionsOf() needs it
// to know which regions go back to pixels. Neither side of the size may be 0 when a region is in
// pixels, as it is a divisor.
QList<FaceRegion> relativeRegions(QList<FaceRegion> regions, const QSize &size)
{
    for (FaceRegion &region : regions) {
        if (region.isInPixels)
            region.rect = scaled(region.rect, { 1.0 / size.width(), 1.0 / size.height() });
    }
    return regions;
}

// One direction wouldn't do: the whole picture contains the centre of a small face in its corner,
// but that face doesn't contain the picture's. An empty rectangle is never the same as another.
bool isSameFace(const QRectF &a, const QRectF &b)
{
    return a.contains(b.center()) && b.contains(a.center());
}

void XmpMetadata::changeFaces(const QList<FaceChange> &changes, const QSize &size)
{
    write([&] {
        QList<FaceChange> missing; // in the first list, which hides the others
        for (const RegionSchema &schema : regionSchemas) {
            const QList<FaceChange> left = changeFacesOf(*packet, schema, changes, size);
            // Each list gets all changes, but only what the first one lacks is remembered, as
            // regions() stops there once it has a region.
            if (&schema == regionSchemas)
                missing = left;
        }
        // The first list is written to only when a face is really new. Renaming a face that only
        // another list has doesn't create it. Once there is a new face, all the missing ones go
        // along, or those known only to other lists would be hidden.
        if (std::any_of(
                missing.begin(), missing.end(), [](const FaceChange &change) { return change.former.rect.isEmpty(); }))
            addFaces(*packet, missing, size);
    });
}

bool XmpMetadata::renameFaces(const QString &former, const QString &name)
{
    bool isFound = false;
    write([&] {
        for (const RegionSchema &schema : regionSchemas) {
            const QList<FaceRegion> regions = readRegions(*packet, schema);
            // Renaming adds and removes no regions, so the places read before stay right
            // throughout the loop. An empty former name matches the regions without a name.
            for (int i = 0; i < regions.size(); ++i) {
                if (regions[i].name != former)
                    continue;
                setName(*packet, schema, itemOf(schema, i), name);
                isFound = true;
            }
        }
    });
    return isFound;
}

void XmpMetadata::removeFaces(const QStringList &names)
{
    write([&] {
        for (const RegionSchema &schema : regionSchemas) {
            const QList<FaceRegion> regions = readRegions(*packet, schema);
            // Backwards, because each removal moves the later items down by one.
            for (int i = regions.size() - 1; i >= 0; --i) {
                if (names.contains(regions[i].name))
                    packet->removeProperty(schema.uri, itemOf(schema, i));
            }
        }
    });
}

RegionMove withoutCropped(const RegionMove &move)
{
    // Captures a copy of the function, so the result may outlive the argument.
    return [=](const QRectF &region) {
        const std::optional<QRectF> place = move(region);
        // With the left half kept, a region from 0.7 to 0.9 comes to lie from 1.4 to 1.8 and is
        // dropped. One from 0.4 to 0.6 still reaches into the picture and keeps its full
        // rectangle, part of it outside.
        return place && isOnPicture(*place) ? place : std::nullopt;
    };
}

void XmpMetadata::moveRegions(const QSize &before, const QSize &after, const RegionMove &move)
{
    // The old size is a divisor for regions in pixels, and the new one would shrink them to
    // nothing.
    if (before.isEmpty() || after.isEmpty())
        return;
    write([&] {
        for (const RegionSchema &schema : regionSchemas)
            moveRegionsOf(*packet, schema, before, after, move);
        const QByteArray size = "mwg-rs:Regions/mwg-rs:AppliedToDimensions/stDim:";
        // The size is updated only where one is stated; a packet without it gets none. The return
        // leaves just the change, not the method.
        if (!packet->property(xmp::mwgRegions, size + 'w'))
            return;
        packet->setProperty(xmp::mwgRegions, size + 'w', QByteArray::number(after.width()));
        packet->setProperty(xmp::mwgRegions, size + 'h', QByteArray::number(after.height()));
    });
}

// Answers the first list in the table's order that has a region and ignores the rest, so a face
// that stands in several lists is given once. Rectangles are as stored, some perhaps in pixels;
// relativeRegions() converts them.
QList<FaceRegion> XmpMetadata::regions() const
{
    QList<FaceRegion> found;
    for (const RegionSchema &schema : regionSchemas) {
        if (packet && found.isEmpty())
            xmp::attempt([&] { found = readRegions(*packet, schema); });
    }
    return found;
}
