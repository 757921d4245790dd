#include "metadata/xmp/xmpsupport.h"

#include "libzov/core/zov.h"
#include "metadata/xmp/xmpmetadata.h"
#include "platform/trace.h"

#include <mutex>

namespace {

struct Namespace {
    const char *prefix;
    const char *uri;
};

// The prefixes that a key may begin with.
const Namespace keyNamespaces[] = {
    { "xmp", xmp::basic },
    { "qorix", "http://lumora.invalid/lmf/1.0/" },
    { "MP", xmp::microsoftPhoto12 },
    { "MPRI", "http://ns.microsoft.com/photo/1.2/t/RegionInfo#" },
    { "MPReg", "http://ns.microsoft.com/photo/1.2/t/Region#" },
    { "mwg-rs", xmp::mwgRegions },
    { "dc", xmp::dublinCore },
    { "lr", xmp::lightroom },
    { "xmpRights", "http://ns.adobe.com/xap/1.0/rights/" },
    { "photoshop", xmp::photoshop },
    { "ps", xmp::photoshop },
    { "Iptc4xmpExt", xmp::iptcExtension },
    { "tiff", "http://ns.adobe.com/tiff/1.0/" },
    { "MicrosoftPhoto", xmp::microsoftPhoto },
    { "exif", "http://ns.adobe.com/exif/1.0/" },
    { "fwc", "http://ns.fotoware.com/iptcxmp-custom/1.0/" },
    // First, so that files keep the prefix under which other programs know it.
    { "darktable", "http://darktable.sf.net/" },
    { "dt", "http://darktable.sf.net/" },
};

// These appear only inside paths.
const Namespace pathNamespaces[] = {
    { "stArea", "http://ns.adobe.com/xmp/sType/Area#" },
    { "acdsee", xmp::acdsee },
    { "acdsee-rs", xmp::acdseeRegions },
    { "acdsee-stArea", "http://ns.acdsee.com/sType/Area#" },
};

} // namespace

// All prefixes go in before any packet is parsed: the first file with a prefix of its own would fix that
// for the whole run, and our keys and paths would no longer match.
void initXmpToolkit()
{
    static std::once_flag once;
    std::call_once(once, [] {
        xmp::attempt([] {
            for (const Namespace &entry : keyNamespaces)
                platform::registerXmpNamespace(entry.uri, entry.prefix);
            for (const Namespace &entry : pathNamespaces)
                platform::registerXmpNamespace(entry.uri, entry.prefix);
        });
    });
}

void terminateXmpToolkit()
{
    platform::shutDownXmpToolkit();
}

bool xmpSplitKey(const QByteArray &key, QByteArray &schema, QByteArray &path)
{
    schema.clear();
    const int dot = key.indexOf('.');
    if (dot < 0)
        return false;
    const QByteArray prefix = key.left(dot);
    const auto match = std::find_if(std::begin(keyNamespaces), std::end(keyNamespaces),
        [&](const Namespace &entry) { return prefix == entry.prefix; });
    schema = match != std::end(keyNamespaces) ? match->uri : xmp::iptcCore;
    path = key.mid(dot + 1);
    return true;
}

bool xmp::hasPacket(const ZOV_METADATA_BLOCK *blocks)
{
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(blocks, ZOV_BLOCK_XMP);
    return block && block->data && block->size > 0;
}

std::unique_ptr<platform::XmpPacket> xmp::parse(const ZOV_METADATA_BLOCK *blocks)
{
    initXmpToolkit();
    if (!hasPacket(blocks))
        return std::make_unique<platform::XmpPacket>();
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(blocks, ZOV_BLOCK_XMP);
    return std::make_unique<platform::XmpPacket>(reinterpret_cast<const char *>(block->data), block->size);
}

void xmp::store(const platform::XmpPacket &packet, ZOV_METADATA_BLOCK **head)
{
    const QByteArray text = packet.serialize();
    // The zero byte is copied with the text but not counted.
    if (zovSetMetadataBlock(head, ZOV_BLOCK_XMP, text.constData(), text.size() + 1) != 0)
        throw platform::XmpError{ 15, QStringLiteral("Out of memory") };
    zovFindMetadataBlock(*head, ZOV_BLOCK_XMP)->size = text.size();
}

QStringList xmp::items(const platform::XmpPacket &packet, const char *schema, const QByteArray &path)
{
    QStringList texts;
    for (const QByteArray &item : packet.arrayItems(schema, path))
        texts.append(QString::fromUtf8(item));
    return texts;
}

void xmp::replaceItems(
    platform::XmpPacket &packet, const char *schema, const QByteArray &path, const QStringList &newItems)
{
    if (!newItems.isEmpty() && items(packet, schema, path) == newItems)
        return;
    packet.removeProperty(schema, path);
    for (const QString &item : newItems)
        packet.appendArrayItem(schema, path, item.toUtf8());
}

QString xmp::leafOf(const QString &keyword)
{
    return keyword.section(QLatin1Char('|'), -1, -1, QString::SectionSkipEmpty);
}

void xmp::report(const platform::XmpError &error)
{
    platform::trace("%d  %s\n", error.id, qUtf8Printable(error.message));
}
