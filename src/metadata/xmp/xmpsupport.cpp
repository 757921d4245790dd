#include "metadata/xmp/xmpsupport.h"

#include "libzov/core/zov.h"
#include "metadata/xmp/xmpmetadata.h"
#include "platform/trace.h"

#include <QSet>
#include <QXmlStreamReader>

#include <mutex>

static const char exifNamespace[] = "http://ns.adobe.com/exif/1.0/";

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
    { "exif", exifNamespace },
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

// A widespread photo editor copied the EXIF data into the packet each time that it saved the picture, and the toolkit
// refuses a packet that names a property twice. The camera's come first. Empty when nothing is repeated.
static QByteArray withoutRepeatedExif(const QByteArray &packet)
{
    const QByteArray endTag = "</x:xmpmeta>";
    const int start = packet.indexOf("<x:xmpmeta"), end = packet.lastIndexOf(endTag);
    if (start < 0 || end < start)
        return {};
    constexpr int propertyDepth = 4; // below xmpmeta, RDF and Description
    QXmlStreamReader in(packet.mid(start, end + endTag.size() - start));
    QByteArray result;
    QXmlStreamWriter out(&result);
    QSet<QString> seen;
    bool repeated = false;
    for (int depth = 0; !in.atEnd();) {
        in.readNext();
        depth += in.isStartElement() - in.isEndElement();
        const QString name = in.name().toString();
        if (in.isStartElement() && depth == propertyDepth && in.namespaceUri() == QLatin1String(exifNamespace)) {
            if (seen.contains(name)) {
                repeated = true;
                in.skipCurrentElement();
                --depth;
                continue;
            }
            seen.insert(name);
        }
        if (!in.hasError())
            out.writeCurrentToken(in);
    }
    return repeated && !in.hasError() ? result : QByteArray();
}

// Cameras, ExifTool and some versions of Windows leave out the last sign of this namespace.
static std::unique_ptr<platform::XmpPacket> withOneMicrosoft(
    std::unique_ptr<platform::XmpPacket> packet, const QByteArray &text)
{
    constexpr char shortName[] = "http://ns.microsoft.com/photo/1.0";
    if (!text.contains(QByteArray(shortName) + '"') && !text.contains(QByteArray(shortName) + '\''))
        return packet;
    for (const platform::XmpNode &node : packet->nodes(shortName)) {
        const QByteArray name = node.path.mid(node.path.indexOf(':') + 1);
        if (name.isEmpty() || name.contains('[') || name.contains('/') || packet->property(xmp::microsoftPhoto, name))
            continue;
        packet->setProperty(xmp::microsoftPhoto, name, node.value, node.options & platform::xmpForms);
        if (node.options & platform::xmpArray) {
            for (const QByteArray &item : packet->arrayItems(shortName, node.path))
                packet->appendArrayItem(xmp::microsoftPhoto, name, item);
        }
        packet->removeProperty(shortName, node.path);
    }
    return packet;
}

std::unique_ptr<platform::XmpPacket> xmp::parse(const ZOV_METADATA_BLOCK *blocks)
{
    initXmpToolkit();
    if (!hasPacket(blocks))
        return std::make_unique<platform::XmpPacket>();
    const ZOV_METADATA_BLOCK *block = zovFindMetadataBlock(blocks, ZOV_BLOCK_XMP);
    const auto text = QByteArray::fromRawData(reinterpret_cast<const char *>(block->data), block->size);
    try {
        return withOneMicrosoft(std::make_unique<platform::XmpPacket>(text.constData(), text.size()), text);
    } catch (const platform::XmpError &) {
        const QByteArray repaired = withoutRepeatedExif(text);
        if (repaired.isEmpty())
            throw;
        return std::make_unique<platform::XmpPacket>(repaired.constData(), repaired.size());
    }
}

// Without the padding at its end.
static QByteArray contentOf(const QByteArray &packet)
{
    return packet.left(packet.lastIndexOf("<?xpacket end")).trimmed();
}

// A rating of 4 is as long as one of 3, and the file may have to keep its date. Backup programs compare size and date,
// so the packet's padding grows a little with each edit, and starts anew when there is much of it.
static void varyPadding(QByteArray *text, int formerSize)
{
    constexpr int step = 2, most = 1024; // TIFF and WebP round to even sizes
    const int end = text->lastIndexOf("<?xpacket end"), missing = formerSize + step - text->size();
    if (end > 0 && missing > 0 && missing <= most)
        text->insert(end, QByteArray(missing, ' '));
}

void xmp::store(const platform::XmpPacket &packet, ZOV_METADATA_BLOCK **head)
{
    QByteArray text = packet.serialize();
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
    packet.removeProperty(schema, path);
    for (const QString &item : newItems)
        packet.appendArrayItem(schema, path, item.toUtf8());
}

QString xmp::leafOf(const QString &keyword)
{
    return keyword.section(QLatin1Char('|'), -1, -1, QString::SectionSkipEmpty);
}

// Other programs write them with slashes. What was taken away elsewhere may still stand in there.
QStringList xmp::keywordPaths(const platform::XmpPacket &packet)
{
    const QStringList subjects = items(packet, dublinCore, "subject");
    QStringList paths = items(packet, lightroom, "hierarchicalSubject");
    for (QString path : items(packet, digikam, "TagsList") + items(packet, microsoftPhoto, "LastKeywordXMP")) {
        path.replace(QLatin1Char('/'), QLatin1Char('|'));
        if (path.contains(QLatin1Char('|')) && !paths.contains(path) && subjects.contains(leafOf(path)))
            paths.append(path);
    }
    return paths;
}

void xmp::storeKeywords(platform::XmpPacket &packet, const QStringList &subjects, const QStringList &paths)
{
    if (subjects == items(packet, dublinCore, "subject") && paths == keywordPaths(packet))
        return;
    replaceItems(packet, dublinCore, "subject", subjects);
    replaceItems(packet, lightroom, "hierarchicalSubject", paths);
    // Those who wrote these read them first, with what has just been removed.
    packet.removeProperty(digikam, "TagsList");
    packet.removeProperty(microsoftPhoto, "LastKeywordXMP");
    if (paths.isEmpty())
        packet.removeProperty(acdsee, "categories");
}

void xmp::report(const platform::XmpError &error)
{
    platform::trace("%d  %s\n", error.id, qUtf8Printable(error.message));
}
