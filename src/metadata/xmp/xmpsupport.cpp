#include "metadata/xmp/xmpsupport.h"

#include "metadata/metadatablocks.h"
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
    { "qorix", xmp::ownSchema },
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
    { "darktable", xmp::darktable },
    { "dt", xmp::darktable },
    { "digiKam", xmp::digikam },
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

QByteArray xmp::withoutFrame(const QByteArray &packet)
{
    const QByteArray endTag = "</x:xmpmeta>";
    const int start = packet.indexOf("<x:xmpmeta"), end = packet.lastIndexOf(endTag);
    return start < 0 || end < start ? QByteArray() : packet.mid(start, end + endTag.size() - start);
}

QByteArray xmp::framed(const QByteArray &packet)
{
    const QByteArray content = withoutFrame(packet);
    if (content.isEmpty())
        return {};
    if (packet.startsWith("<?xpacket begin"))
        return packet;
    return "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n" + content + "\n<?xpacket end=\"w\"?>";
}

// ExifTool leaves out the slash at its end, and one property must not have two names.
static QByteArray withUsualNamespaces(const QByteArray &packet)
{
    const QByteArray usual = xmp::microsoftPhoto, other = usual.chopped(1);
    QByteArray text = packet;
    for (const char quote : { '"', '\'' }) {
        if (text.contains(other + quote))
            text.replace(other + quote, usual + quote);
    }
    return text;
}

std::unique_ptr<platform::XmpPacket> xmp::parse(const QByteArray &text)
{
    initXmpToolkit();
    const auto parsed = [](const QByteArray &packet) {
        return std::make_unique<platform::XmpPacket>(packet.constData(), packet.size());
    };
    const QByteArray packet = withUsualNamespaces(text);
    try {
        return parsed(packet);
    } catch (const platform::XmpError &) {
        if (packet == text)
            throw;
        return parsed(text); // which has the same property under both names
    }
}

std::unique_ptr<platform::XmpPacket> xmp::parse(const ZOV_METADATA_BLOCK *blocks)
{
    if (hasPacket(blocks))
        return parse(blockView(blocks, ZOV_BLOCK_XMP));
    initXmpToolkit();
    return std::make_unique<platform::XmpPacket>();
}

// Without the padding at its end.
static QByteArray contentOf(const QByteArray &packet)
{
    return packet.left(packet.lastIndexOf("<?xpacket end")).trimmed();
}

// One segment, without the 29 bytes that name its content
constexpr int roomInJpeg = 65504;

// A rating of 4 is as long as one of 3, and the file may have to keep its date. Backup programs compare size and date,
// so the packet's padding grows a little with each edit, and starts anew when there is much of it.
static void varyPadding(QByteArray *text, int formerSize)
{
    constexpr int step = 2, most = 1024; // TIFF and WebP round to even sizes
    const int end = text->lastIndexOf("<?xpacket end"), missing = formerSize + step - text->size();
    const bool isTooMuch = formerSize + step > roomInJpeg && text->size() <= roomInJpeg;
    if (end > 0 && missing > 0 && missing <= most && !isTooMuch)
        text->insert(end, QByteArray(missing, ' '));
}

void xmp::store(const platform::XmpPacket &packet, ZOV_METADATA_BLOCK **head)
{
    // The edits of a raw developer would need more room with a line for each.
    QByteArray text = packet.serialize();
    if (text.size() > roomInJpeg)
        text = packet.serialize(true, platform::XmpLayout::Compact);
    if (hasPacket(*head)) {
        const ZOV_METADATA_BLOCK *former = zovFindMetadataBlock(*head, ZOV_BLOCK_XMP);
        if (contentOf({ reinterpret_cast<const char *>(former->data), former->size }) == contentOf(text))
            return;
        varyPadding(&text, former->size);
    }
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

bool xmp::replaceDefaultText(
    platform::XmpPacket &packet, const char *schema, const QByteArray &path, const QString &text)
{
    const auto node = packet.property(schema, path);
    if (text.isEmpty() || !node || !(node->options & platform::xmpAltText))
        return false;
    const QStringList texts = items(packet, schema, path);
    for (int i = 0; i < texts.size(); ++i) {
        if (texts[i] == texts.first())
            packet.setProperty(schema, path + '[' + QByteArray::number(i + 1) + ']', text.toUtf8());
    }
    return !texts.isEmpty();
}

void xmp::replaceItems(
    platform::XmpPacket &packet, const char *schema, const QByteArray &path, const QStringList &newItems)
{
    if (!newItems.isEmpty() && items(packet, schema, path) == newItems)
        return;
    const auto present = packet.property(schema, path);
    // Other programs find authors in an ordered list only.
    const bool isOrdered = path.endsWith("creator") || (present && present->options & platform::xmpOrdered);
    packet.removeProperty(schema, path);
    if (isOrdered && !newItems.isEmpty())
        packet.setProperty(schema, path, QByteArray(), platform::xmpArray | platform::xmpOrdered);
    for (const QString &item : newItems)
        packet.appendArrayItem(schema, path, item.toUtf8());
}

void xmp::report(const platform::XmpError &error)
{
    platform::trace("%d  %s\n", error.id, qUtf8Printable(error.message));
}
