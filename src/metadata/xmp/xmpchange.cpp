/*
 * Merges and compares XMP packets property by property. propertiesOf turns a packet's flat node
 * list into a map of Branch trees, merged and mergedList work on those trees alone, and write puts
 * a tree back as nodes. carryChange is a three-way merge: changedProperties finds what differs
 * between two snapshots, and each difference is weighed against what the target says. The families
 * table joins properties that say the same in the words of several programs, so that one told
 * property can stand for its whole family.
 */
#include "metadata/xmp/xmpchange.h"

#include "metadata/xmp/xmpsupport.h"

#include <algorithm>
#include <map>
#include <set>

using platform::XmpNode;
using platform::XmpPacket;
using xmp::Property;

namespace {

// A property or a part of one.
struct Branch {
    // Texts in several languages may carry the array flag, too, but are merged by language and not
    // as items.
    bool isList() const { return (form & platform::xmpArray) && !(form & platform::xmpAltText); }
    bool hasContent() const;
    const Branch *part(const QByteArray &name) const;

    QByteArray name; // as the path goes on: "/dc:title", or the language of a text; empty for the items of a list
    QByteArray value;
    quint32 form = 0;
    std::vector<Branch> parts;
};

// Parts are compared in order, so a list whose items only changed places counts as changed.
bool operator==(const Branch &a, const Branch &b)
{
    return a.name == b.name && a.value == b.value && a.form == b.form && a.parts == b.parts;
}

bool isQualifier(const Branch &branch)
{
    return branch.name.startsWith("/?");
}

bool Branch::hasContent() const
{
    return !value.isEmpty() || std::any_of(parts.begin(), parts.end(), [](const Branch &part) {
        return !isQualifier(part) && part.hasContent();
    });
}

const Branch *Branch::part(const QByteArray &wanted) const
{
    const auto found
        = std::find_if(parts.begin(), parts.end(), [&](const Branch &part) { return part.name == wanted; });
    return found == parts.end() ? nullptr : &*found;
}

using Properties = std::map<Property, Branch>;

} // namespace

// The node at this place and all that follow which belong to it.
static Branch branchAt(const QVector<XmpNode> &nodes, int *place)
{
    // Leaves `place` behind the last node of this branch, where the caller goes on. Parents must
    // come before their parts in `nodes`.
    const XmpNode &node = nodes[(*place)++];
    Branch branch{ {}, node.value, node.options & platform::xmpForms, {} };
    const int start = node.path.size();
    while (*place < nodes.size()) {
        const QByteArray &path = nodes[*place].path;
        // The next character must open a step: "dc:titles" begins with "dc:title", too, but is no
        // part of it.
        if (path.size() <= start || !path.startsWith(node.path) || (path[start] != '/' && path[start] != '['))
            break;
        Branch part = branchAt(nodes, place);
        part.name = path[start] == '/' ? path.mid(start) : QByteArray();
        // Languages serve as names so that merged can pair the same language in different packets,
        // wherever it stands in the list.
        if (branch.form & platform::xmpAltText) {
            const Branch *language = part.part("/?xml:lang");
            part.name = language ? language->value : QByteArray();
        }
        branch.parts.push_back(std::move(part));
    }
    return branch;
}

static Properties propertiesOf(const XmpPacket &packet)
{
    Properties properties;
    const QVector<XmpNode> nodes = packet.nodes();
    for (int place = 0; place < nodes.size();) {
        const XmpNode &node = nodes[place];
        if ((node.options & platform::xmpSchemaNode) || node.path.isEmpty())
            ++place;
        else
            properties[{ node.schema, node.path }] = branchAt(nodes, &place);
    }
    return properties;
}

// Items are numbered anew from 1, since a merged list may have lost some or got others. The parent
// goes first with its form, so that its parts have something to go into. Qualifiers keep their own
// path and take no number.
static void write(XmpPacket &packet, const QByteArray &schema, const QByteArray &path, const Branch &branch)
{
    packet.setProperty(schema, path, branch.value, branch.form);
    int number = 0;
    for (const Branch &part : branch.parts) {
        const bool isItem = (branch.form & platform::xmpArray) && !isQualifier(part);
        write(packet, schema, path + (isItem ? '[' + QByteArray::number(++number) + ']' : part.name), part);
    }
}

// Removing first keeps old items and fields from staying beneath the new ones. Without a branch
// the property just goes.
static void replace(XmpPacket &packet, const Property &property, const Branch *branch)
{
    packet.removeProperty(property.schema, property.path);
    if (branch)
        write(packet, property.schema, property.path, *branch);
}

// The order must match the enum Family, which serves as index. In each family the first name has a
// special part in tells.
static const std::vector<std::vector<Property>> families = {
    { { xmp::dublinCore, "subject" }, { xmp::lightroom, "hierarchicalSubject" }, { xmp::digikam, "TagsList" },
        { xmp::microsoftPhoto, "LastKeywordXMP" }, { xmp::microsoftPhoto, "LastKeywordIPTC" },
        { xmp::acdsee, "categories" } },
    { { xmp::basic, "Label" }, { xmp::darktable, "colorlabels" }, { xmp::digikam, "ColorLabel" } },
    { { xmp::mwgRegions, "Regions" }, { xmp::microsoftPhoto12, "RegionInfo" }, { xmp::acdseeRegions, "Regions" },
        { xmp::iptcExtension, "ImageRegion" } },
};

const std::vector<Property> &xmp::namesOf(Family family)
{
    return families[family];
}

// Paths carry a prefix, as in "dc:subject", but the names in the table don't. The result is -1 for
// what belongs to no family.
static int familyOf(const Property &property)
{
    const Property named{ property.schema, property.path.mid(property.path.indexOf(':') + 1) };
    const auto family = std::find_if(families.begin(), families.end(),
        [&](const std::vector<Property> &names) { return std::count(names.begin(), names.end(), named) > 0; });
    return family == families.end() ? -1 : int(family - families.begin());
}

void xmp::copyProperty(const XmpPacket &from, const Property &property, XmpPacket &to)
{
    to.removeProperty(property.schema, property.path);
    for (const XmpNode &node : from.nodes(property.schema, property.path))
        to.setProperty(property.schema, node.path, node.value, node.options & platform::xmpForms);
}

// Raw developers write an empty list of labels for each photo. What has been cleared is told by the first name.
bool xmp::tells(const XmpPacket &packet, Family family)
{
    const std::vector<Property> &names = namesOf(family);
    return std::any_of(names.begin(), names.end(), [&](const Property &property) {
        const auto found = packet.property(property.schema, property.path);
        // The first name is known by its address in the table. An empty Label thus tells that
        // there is no label, while an empty colorlabels tells nothing.
        if (!found || &property == &names.front())
            return found.has_value();
        const QVector<XmpNode> nodes = packet.nodes(property.schema, property.path);
        return std::any_of(nodes.begin(), nodes.end(),
            [](const XmpNode &node) { return !(node.options & platform::xmpIsQualifier) && !node.value.isEmpty(); });
    });
}

// Asks for single properties, since the list of a raw developer's edits is long.
void xmp::complete(XmpPacket &packet, const XmpPacket &lower)
{
    // Settled before anything is written: if the lower packet has both subject and
    // hierarchicalSubject, the first to be copied would otherwise shut out the second.
    std::set<int> told;
    for (size_t i = 0; i < families.size(); ++i) {
        if (tells(packet, Family(i)))
            told.insert(int(i));
    }
    for (const auto &[property, branch] : propertiesOf(lower)) {
        if (!told.count(familyOf(property)) && !packet.property(property.schema, property.path))
            write(packet, property.schema, property.path, branch);
    }
}

// Two programs write the same face with other details.
static bool isSame(const Branch &a, const Branch &b)
{
    const auto nameOf = [](const Branch &item) {
        const auto name = std::find_if(
            item.parts.begin(), item.parts.end(), [](const Branch &part) { return part.name.endsWith(":Name"); });
        return name == item.parts.end() ? QByteArray() : name->value;
    };
    return a == b || (!nameOf(a).isEmpty() && nameOf(a) == nameOf(b));
}

// Plain items come and go as they did in the changed list. Structures are taken over from it.
static Branch mergedList(const Branch *before, const Branch *after, const Branch &target)
{
    const auto has = [](const Branch *list, const Branch &item) {
        return list && std::any_of(list->parts.begin(), list->parts.end(), [&](const Branch &part) {
            return isSame(part, item);
        });
    };
    Branch merged = target;
    merged.parts.clear();
    // With a, b before, b, c after and a, b, d in the target, b stays, a goes, d stays as neither
    // list knows it, and c is added below: b, d, c.
    for (const Branch &item : target.parts) {
        const bool isKept = item.parts.empty() && has(after, item);
        if (isKept || (!has(before, item) && !has(after, item)))
            merged.parts.push_back(item);
    }
    for (const Branch &item : after ? after->parts : std::vector<Branch>()) {
        // A plain item that was there before but is missing from the target isn't brought back.
        // Items with parts are added from the changed list even so.
        if ((!item.parts.empty() || !has(before, item)) && !has(&merged, item))
            merged.parts.push_back(item);
    }
    return merged;
}

static std::optional<Branch> merged(const Branch *before, const Branch *after, const Branch *target)
{
    const auto isList = [](const Branch *branch) { return !branch || branch->isList(); };
    const auto copy = [](const Branch *branch) { return branch ? std::optional<Branch>(*branch) : std::nullopt; };
    // No change leaves the target as it is, even if it lacks the property or says something else.
    // An empty result means that the property has to go.
    if (before && after && *before == *after)
        return copy(target);
    if (!target || (before && *before == *target))
        return copy(after);
    // An ordered list, as that of the authors, is one text.
    const bool isOrdered = target->form & platform::xmpOrdered;
    if (target->isList() && !isOrdered && isList(before) && isList(after)) {
        Branch list = mergedList(before, after, *target);
        return list.parts.empty() ? std::nullopt : std::optional<Branch>(std::move(list));
    }
    // Two plain values can't be mixed: the changed one wins over the target's, and so it does
    // where the forms differ or the property has gone.
    if (!after || after->form != target->form || !(after->form & (platform::xmpStructure | platform::xmpAltText)))
        return copy(after);
    Branch result = *target;
    result.parts.clear();
    const auto take = [&](const Branch &part) {
        // Names that stand in both the target and the changed state come up in both passes; the
        // first result holds the place.
        if (result.part(part.name))
            return;
        const auto found
            = merged(before ? before->part(part.name) : nullptr, after->part(part.name), target->part(part.name));
        if (found)
            result.parts.push_back(*found);
    };
    std::for_each(target->parts.begin(), target->parts.end(), take);
    std::for_each(after->parts.begin(), after->parts.end(), take);
    return result;
}

static const Branch *find(const Properties &properties, const Property &property)
{
    const auto found = properties.find(property);
    return found == properties.end() ? nullptr : &found->second;
}

static const Branch *findSubjects(const Properties &properties)
{
    const auto found = std::find_if(properties.begin(), properties.end(), [](const auto &entry) {
        return entry.first.schema == xmp::dublinCore && entry.first.path.endsWith(":subject");
    });
    return found == properties.end() ? nullptr : &found->second;
}

static std::vector<Property> changedProperties(const Properties &before, const Properties &after)
{
    std::vector<Property> changed;
    for (const auto &[property, branch] : before) {
        if (const Branch *now = find(after, property); !now || !(*now == branch))
            changed.push_back(property);
    }
    for (const auto &[property, branch] : after) {
        if (!before.count(property))
            changed.push_back(property);
    }
    return changed;
}

static bool repeatsExif(const Property &property)
{
    return property.schema == "http://ns.adobe.com/exif/1.0/" || property.schema == "http://ns.adobe.com/tiff/1.0/"
        || (property.schema == xmp::basic && property.path.endsWith("Date"));
}

bool xmp::carryChange(const XmpPacket &before, const XmpPacket &after, XmpPacket &target, Carry carry)
{
    // `there` and `told` stay as the target was at the start. What the loop writes doesn't make a
    // family told, so the order of the properties can't let one shut out another.
    const Properties old = propertiesOf(before), now = propertiesOf(after), there = propertiesOf(target);
    std::set<int> told;
    for (const auto &[property, branch] : there) {
        if (const int family = familyOf(property); family >= 0)
            told.insert(family);
    }
    bool changed = false, hasNewKeywords = false;
    for (const Property &property : changedProperties(old, now)) {
        const Branch *present = find(there, property);
        const int family = familyOf(property);
        const bool onlyIfTold = carry == Carry::Repeated || (carry == Carry::AllButExif && repeatsExif(property));
        if (onlyIfTold && !present && !told.count(family))
            continue;
        // Who tells keywords in another list gets only those that came.
        const Branch *after = find(now, property);
        // An empty list stands in for the missing one, so that merged compares items instead of
        // copying the whole list. If x became x, y in hierarchicalSubject and the target has only
        // subject, it gets a list with y alone.
        const bool hasOthers = !present && after && after->isList() && told.count(family);
        const Branch none{ {}, {}, hasOthers ? after->form : 0, {} };
        const Branch *former = find(old, property), *subjects = findSubjects(old);
        Branch known;
        // A subject that stands among the paths from now on is no new keyword.
        if (family == xmp::KeywordFamily && after && subjects && subjects != former) {
            // If subject held cat and the paths are now cat and animal|dog, only animal|dog counts
            // as new.
            known = former ? *former : Branch{ {}, {}, after->form, {} };
            known.parts.insert(known.parts.end(), subjects->parts.begin(), subjects->parts.end());
            former = &known;
        }
        const std::optional<Branch> result = merged(former, after, hasOthers ? &none : present);
        // Skips what would change nothing, so that `changed` stays false: the target already says
        // it, or has nothing and would get nothing.
        if (present ? result && *result == *present : !result || (hasOthers && result->parts.empty()))
            continue;
        replace(target, property, result ? &*result : nullptr);
        changed = true;
        hasNewKeywords |= family == xmp::KeywordFamily;
    }
    // Run once after the loop, when the keyword lists have been merged.
    if (hasNewKeywords)
        completePaths(target);
    return changed;
}

bool xmp::hideCleared(const XmpPacket &before, const XmpPacket &after, const XmpPacket &lower, XmpPacket &upper)
{
    const Properties now = propertiesOf(after), below = propertiesOf(lower), above = propertiesOf(upper);
    bool changed = false;
    for (const Property &property : changedProperties(propertiesOf(before), now)) {
        // Only properties missing from `now` are cleared; those that merely changed are passed
        // over. What the upper packet already has hides the lower one by itself, as complete
        // leaves present properties alone.
        const Branch *hidden = find(below, property), *present = find(above, property);
        if (find(now, property) || !hidden || !hidden->hasContent() || present)
            continue;
        upper.setProperty(property.schema, property.path, QByteArray(), hidden->form);
        changed = true;
    }
    return changed;
}
