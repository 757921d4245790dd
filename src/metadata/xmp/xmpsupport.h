// What the files of this folder share: the namespaces, and the way between a block list and a packet.
#pragma once

#include "platform/xmptoolkit.h"

#include <QSet>
#include <QStringList>

#include <memory>

struct ZOV_METADATA_BLOCK;

namespace xmp {

inline constexpr char ownSchema[] = "http://lumora.invalid/lmf/1.0/";
inline constexpr char basic[] = "http://ns.adobe.com/xap/1.0/";
inline constexpr char mediaManagement[] = "http://ns.adobe.com/xap/1.0/mm/";
inline constexpr char dublinCore[] = "http://purl.org/dc/elements/1.1/";
inline constexpr char photoshop[] = "http://ns.adobe.com/photoshop/1.0/";
inline constexpr char lightroom[] = "http://ns.adobe.com/lightroom/1.0/";
inline constexpr char dynamicMedia[] = "http://ns.adobe.com/xmp/1.0/DynamicMedia/";
inline constexpr char iptcCore[] = "http://iptc.org/std/Iptc4xmpCore/1.0/xmlns/";
inline constexpr char iptcExtension[] = "http://iptc.org/std/Iptc4xmpExt/2008-02-29/";
inline constexpr char microsoftPhoto[] = "http://ns.microsoft.com/photo/1.0/";
inline constexpr char microsoftPhoto12[] = "http://ns.microsoft.com/photo/1.2/";
inline constexpr char mwgRegions[] = "http://www.metadataworkinggroup.com/schemas/regions/";
inline constexpr char acdsee[] = "http://ns.acdsee.com/iptc/1.0/";
inline constexpr char acdseeRegions[] = "http://ns.acdsee.com/regions/";
inline constexpr char darktable[] = "http://darktable.sf.net/";
inline constexpr char digikam[] = "http://www.digikam.org/ns/1.0/";

bool hasPacket(const ZOV_METADATA_BLOCK *blocks);
// A sidecar is a file of XML. In a picture, programs look for the frame of a packet, and no XML declaration. Both are
// empty for text in another form, as UTF-16.
QByteArray withoutFrame(const QByteArray &packet);
QByteArray framed(const QByteArray &packet);
// All throw platform::XmpError; the list then stays as it was.
std::unique_ptr<platform::XmpPacket> parse(const QByteArray &text);
// The list's packet, or an empty one
std::unique_ptr<platform::XmpPacket> parse(const ZOV_METADATA_BLOCK *blocks);
void store(const platform::XmpPacket &packet, ZOV_METADATA_BLOCK **head);

QStringList items(const platform::XmpPacket &packet, const char *schema, const QByteArray &path);
// An array that holds these items already keeps its form; no items remove the property.
void replaceItems(platform::XmpPacket &packet, const char *schema, const QByteArray &path, const QStringList &items);
// In several languages, only the default text changes, with those that said the same. False, and nothing changed, for
// any other property.
bool replaceDefaultText(platform::XmpPacket &packet, const char *schema, const QByteArray &path, const QString &text);

// Levels of a path are separated by '|'; the subjects repeat its last one.
struct Keywords {
    QStringList subjects, paths;
};
bool operator==(const Keywords &a, const Keywords &b);
// Wherever programs have put them.
Keywords keywordsOf(const platform::XmpPacket &packet);
// Leaves the packet alone if it says so already.
void storeKeywords(platform::XmpPacket &packet, const Keywords &keywords);
// Several programs read only the paths where there are any, so these name each keyword.
void completePaths(platform::XmpPacket &packet);
// The last level of a hierarchical keyword.
QString leafOf(const QString &keyword);
QSet<QString> levelsOf(const QStringList &keywords);

void report(const platform::XmpError &error);

// Runs toolkit calls; false when one of them failed.
template <typename Calls>
bool attempt(Calls calls)
{
    try {
        calls();
        return true;
    } catch (const platform::XmpError &error) {
        report(error);
        return false;
    }
}

} // namespace xmp
