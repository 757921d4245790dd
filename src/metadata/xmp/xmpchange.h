// Two packets of one photo: the file's own and that of its sidecar. Both throw platform::XmpError. Any thread.
#pragma once

#include "platform/xmptoolkit.h"

#include <tuple>
#include <vector>

namespace xmp {

struct Property {
    QByteArray schema, path;
};

inline bool operator==(const Property &a, const Property &b)
{
    return a.schema == b.schema && a.path == b.path;
}

inline bool operator<(const Property &a, const Property &b)
{
    return std::tie(a.schema, a.path) < std::tie(b.schema, b.path);
}

// What several programs say in words of their own. The first of each family is the one that all read.
enum Family { KeywordFamily, LabelFamily, FaceFamily };
const std::vector<Property> &namesOf(Family family);
// Also that there is none.
bool tells(const platform::XmpPacket &packet, Family family);

// As it stands, in place of what the other packet says.
void copyProperty(const platform::XmpPacket &from, const Property &property, platform::XmpPacket &to);

// Adds what the packet doesn't tell. A list that it has counts whole, and so do keywords, label and faces in the words
// of other programs. An empty property hides one that was cleared.
void complete(platform::XmpPacket &packet, const platform::XmpPacket &lower);

enum class Carry {
    All,
    Repeated,   // only what the target tells, too
    AllButExif, // what repeats EXIF data only where the target tells it
};

// Lays what differs between two packets over a third: of a list the items that came and went, of a structure its
// fields. A list that the target lacks comes whole. True when the target has changed.
bool carryChange(const platform::XmpPacket &before, const platform::XmpPacket &after, platform::XmpPacket &target,
    Carry carry = Carry::All);

// What has gone between two packets, but would come back from the lower one, gets an empty property in the upper one.
// True when one did.
bool hideCleared(const platform::XmpPacket &before, const platform::XmpPacket &after, const platform::XmpPacket &lower,
    platform::XmpPacket &upper);

} // namespace xmp
