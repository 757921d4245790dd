/*
 * Reads and edits the XMP packet of a photo or its sidecar by keys. A load parses the packet,
 * reads go through readValues or listNodes, and changes run inside write, which notes a failure in
 * `writeFailed`. save stores the packet into the metadata blocks and lets go of it, so the order
 * is load, change, save. Without a packet reads give nothing and changes do nothing.
 */
#include "metadata/xmp/xmpmetadata.h"

#include "core/extensions.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/xmpchange.h"
#include "metadata/xmp/xmpsupport.h"
#include "platform/trace.h"

#include <mutex>

using platform::XmpNode;
using platform::XmpPacket;

namespace {

struct Address {
    QByteArray schema;
    QByteArray path;
};

// The steps inside a structure are written "prefix.Name" in a key and "prefix:Name" for the toolkit.
std::optional<Address> addressOf(const QByteArray &key)
{
    Address address;
    if (!xmpSplitKey(key, address.schema, address.path))
        return std::nullopt;
    if (address.path.contains('/'))
        address.path.replace('.', ':');
    return address;
}

void dumpXmpNodeOptions(const XmpNode &node)
{
    using namespace platform;
    static std::once_flag legend;
    std::call_once(legend, [] { trace("ashisabsals\nlcqqtrgqlai\n"); });

    const auto has = [&](quint32 bits) { return (node.options & bits) != 0; };
    const bool marks[] = { has(xmpAlias), has(xmpSchemaNode), has(xmpHasQualifiers), has(xmpIsQualifier),
        has(xmpStructure), has(xmpArray), !has(xmpOrdered), has(xmpOrdered), has(xmpAlternative), has(xmpAltText),
        !has(xmpStructure | xmpArray | xmpOrdered | xmpAlternative | xmpAltText) };
    QByteArray mask;
    for (bool mark : marks)
        mask.append(mark ? 'X' : '.');
    const QByteArray text = has(xmpSchemaNode) ? "ns=" + node.schema : node.path + " = " + node.value;
    trace("%s %s\n", mask.constData(), text.constData());
}

// The nodes are assigned only when the toolkit has delivered them, so a failure gives an empty
// list, as a missing packet does.
QVector<XmpNode> listNodes(const XmpPacket *packet)
{
    QVector<XmpNode> nodes;
    if (packet)
        xmp::attempt([&] { nodes = packet->nodes(); });
    if (platform::isTracing())
        std::for_each(nodes.cbegin(), nodes.cend(), dumpXmpNodeOptions);
    return nodes;
}

// "x-default" is the language mark that XMP gives the default one of several texts; it would show
// up as a value of its own.
bool hasContent(const XmpNode &node)
{
    return !node.value.isEmpty() && node.value != "x-default";
}

// A missing property gives no values, while a plain one that is there but empty gives one empty
// string.
QStringList readValues(const XmpPacket &packet, const Address &address)
{
    const auto node = packet.property(address.schema, address.path);
    if (!node)
        return {};
    if (node->options & platform::xmpArray)
        return xmp::items(packet, address.schema, address.path);
    return { QString::fromUtf8(node->value) };
}

QString joinValues(const QStringList &values)
{
    QString text;
    for (const QString &value : values) {
        if (!text.isEmpty())
            text += QLatin1String(", ");
        text += value;
    }
    return text;
}

// An editor shows a text in several languages either joined or by its default language.
bool readsAs(const XmpPacket &packet, const Address &address, const QString &text)
{
    const QStringList values = readValues(packet, address);
    if (joinValues(values) == text)
        return true;
    // The property is there when the right side is reached: without one there are no values, and
    // an empty `text` has matched above.
    return values.value(0) == text && (packet.property(address.schema, address.path)->options & platform::xmpAltText);
}

// Setting a structure or an array anew would empty it.
void createIfMissing(XmpPacket &packet, const Address &address, quint32 options)
{
    if (!packet.property(address.schema, address.path))
        packet.setProperty(address.schema, address.path, QByteArray(), options);
}

void applyEdit(XmpPacket &packet, const Address &address, const XmpEdit &edit)
{
    switch (edit.kind) {
    case XmpEdit::CreateStructure:
        createIfMissing(packet, address, platform::xmpStructure);
        break;
    case XmpEdit::CreateArray:
        createIfMissing(packet, address, platform::xmpArray);
        break;
    case XmpEdit::SetValue:
        packet.setProperty(address.schema, address.path, edit.value.toUtf8());
        break;
    case XmpEdit::Delete:
        packet.removeProperty(address.schema, address.path);
        break;
    default:
        packet.setProperty(address.schema, address.path, QByteArray());
    }
}

} // namespace

XmpMetadata::XmpMetadata() = default;
XmpMetadata::~XmpMetadata() = default;

XmpMetadata::XmpMetadata(const ZOV_METADATA_BLOCK *blocks)
{
    load(blocks);
}

XmpMetadata::XmpMetadata(const QString &path)
{
    loadFile(path);
}

void XmpMetadata::load(const ZOV_METADATA_BLOCK *blocks)
{
    // Reset first, so that a packet that can't be parsed leaves none behind and not the previous
    // one.
    packet.reset();
    writeFailed = false;
    xmp::attempt([&] { packet = xmp::parse(blocks); });
}

void XmpMetadata::loadFile(const QString &path)
{
    const bool isSidecar = hasExtension(path, { "xmp" });
    const EditedMetadata metadata = isSidecar ? readSidecarMetadata(path) : readEmbeddedMetadata(path);
    // A file without metadata doesn't wipe out a packet that is already loaded.
    if (!packet || metadata.blocks)
        load(metadata.blocks);
}

bool XmpMetadata::save(ZOV_METADATA_BLOCK **head)
{
    // After a failed write the packet may be changed by half, so it isn't stored. It is released
    // either way: a second save without a load returns false.
    const bool saved = packet && !writeFailed && xmp::attempt([&] { xmp::store(*packet, head); });
    packet.reset();
    return saved;
}

QString XmpMetadata::value(const QByteArray &key) const
{
    return joinValues(values(key));
}

QStringList XmpMetadata::values(const QByteArray &key) const
{
    QStringList result;
    if (const auto address = addressOf(key); address && packet)
        xmp::attempt([&] { result = readValues(*packet, *address); });
    return result;
}

QList<QPair<QString, QString>> XmpMetadata::properties() const
{
    QList<QPair<QString, QString>> result;
    for (const XmpNode &node : listNodes(packet.get())) {
        if (hasContent(node))
            result.append({ QString::fromUtf8(node.path), QString::fromUtf8(node.value) });
    }
    return result;
}

QStringList XmpMetadata::allValues() const
{
    QStringList result;
    for (const auto &property : properties())
        result.append(property.second);
    return result;
}

QVariantMap XmpMetadata::propertyMap() const
{
    QVariantMap map;
    for (const XmpNode &node : listNodes(packet.get())) {
        // Items have nodes of their own, so a list of two keywords appears as "dc.subject[1]",
        // "dc.subject[2]" and once more as a whole under "dc.subject".
        const QString key = QString::fromUtf8(node.path).replace(QLatin1Char(':'), QLatin1Char('.'));
        if (hasContent(node))
            map.insert(key, QString::fromUtf8(node.value));
        if (!(node.options & platform::xmpArray))
            continue;
        QStringList items = map.value(key).toStringList();
        xmp::attempt([&] { items += xmp::items(*packet, node.schema, node.path); });
        if (!items.isEmpty())
            map.insert(key, items);
    }
    return map;
}

// A failure sticks until the next load, even if later changes succeed, and makes save refuse.
void XmpMetadata::write(const std::function<void()> &change)
{
    if (packet && !xmp::attempt(change))
        writeFailed = true;
}

void XmpMetadata::overlay(const XmpMetadata &other)
{
    if (!other.packet)
        return;
    write([&] {
        // Works on a copy made from the other's text, so `other` stays as it is. Its properties
        // win, and this packet fills the gaps. The member is replaced last: if complete throws,
        // the old packet is still there, though save will refuse it.
        const QByteArray text = other.packet->serialize();
        auto joined = std::make_unique<XmpPacket>(text.constData(), size_t(text.size()));
        xmp::complete(*joined, *packet);
        packet = std::move(joined);
    });
}

void XmpMetadata::setValue(const QString &key, const QString &value)
{
    const auto address = addressOf(key.toUtf8());
    if (!address)
        return;
    const bool empty = value.isEmpty() || value.front().isNull();
    write([&] {
        // Setting "a, b" where the list holds a and b changes nothing and keeps it a list. If the
        // text differs and no default text could be replaced, a plain text takes the property's
        // place, which is removed first since it may be an array.
        if (!empty
            && (readsAs(*packet, *address, value)
                || xmp::replaceDefaultText(*packet, address->schema, address->path, value)))
            return;
        packet->removeProperty(address->schema, address->path);
        if (!empty)
            packet->setProperty(address->schema, address->path, value.toUtf8());
    });
}

void XmpMetadata::setList(const QString &key, const QStringList &items)
{
    if (const auto address = addressOf(key.toUtf8()))
        write([&] { xmp::replaceItems(*packet, address->schema, address->path, items); });
}

void XmpMetadata::applyEdits(const QList<XmpEdit> &edits)
{
    // The edits run in order within one write. A key that can't be split is passed over, but an
    // error ends the rest and keeps the packet from being saved.
    write([&] {
        for (const XmpEdit &edit : edits) {
            if (const auto address = addressOf(edit.key.toUtf8()))
                applyEdit(*packet, *address, edit);
        }
    });
}

void XmpMetadata::setValues(const QVariantMap &values)
{
    for (auto entry = values.cbegin(); entry != values.cend(); ++entry) {
        // An empty list gives a null text and thus removes the property. A single item goes
        // through setValue, which leaves a property alone that already reads the same.
        if (const QStringList texts = entry->toStringList(); texts.size() > 1)
            setList(entry.key(), texts);
        else
            setValue(entry.key(), texts.value(0));
    }
}

void xmpListProperties(const char *text, int length, QList<QPair<QByteArray, QByteArray>> &properties)
{
    if (!text || length <= 0)
        return;
    initXmpToolkit();
    xmp::attempt([&] {
        const XmpPacket packet(text, length);
        for (const XmpNode &node : listNodes(&packet)) {
            // The caller's list is added to and not cleared. Unlike hasContent, this test lets
            // "x-default" pass.
            if (!node.value.isEmpty())
                properties.append({ node.path, node.value });
        }
    });
}
