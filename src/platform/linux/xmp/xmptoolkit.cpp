#include "platform/xmptoolkit.h"

#include "platform/linux/xmp/packettext.h"

#include <exempi/xmp.h>

#include <iostream>
#include <memory>
#include <mutex>
#include <type_traits>

namespace platform {
namespace {

std::mutex toolkitMutex;
bool started = false;

constexpr int badXmp = 203;

// libexempi hands over the number of an error, never its text.
const char *errorText(int id)
{
    switch (id) {
    case 3:
        return "Bad object";
    case 4:
        return "Bad parameter";
    case 5:
        return "Bad value";
    case 15:
        return "Out of memory";
    case 101:
        return "Unknown namespace";
    case 102:
        return "Bad property path";
    case 103:
        return "Bad options";
    case 104:
        return "Bad array index";
    case 107:
        return "Cannot serialise the packet";
    case 201:
        return "Bad XML";
    case 202:
        return "Bad RDF";
    case badXmp:
        return "Bad XMP";
    case 205:
        return "Bad Unicode";
    default:
        return "XMP toolkit failure";
    }
}

[[noreturn]] void throwLastError()
{
    const int id = -xmp_get_error();
    throw XmpError{ id, QString::fromLatin1(errorText(id)) };
}

void require(bool succeeded)
{
    if (!succeeded)
        throwLastError();
}

// A reader answers false both for "not there" and for a failure.
bool found(bool answer)
{
    if (!answer && xmp_get_error() != 0)
        throwLastError();
    return answer;
}

// libexempi prints each of its errors, such as those of any photo with a damaged packet.
class SilentErrorStream {
public:
    ~SilentErrorStream() { std::cerr.rdbuf(buffer); }

private:
    std::streambuf *const buffer = std::cerr.rdbuf(nullptr);
};

// Held around a call and the reading of its error.
class Session {
public:
    Session()
    {
        if (!started) {
            require(xmp_init());
            started = true;
        }
    }

private:
    std::lock_guard<std::mutex> guard{ toolkitMutex };
    SilentErrorStream silence;
};

class Text {
public:
    Text() = default;
    Text(const Text &) = delete;
    ~Text() { xmp_string_free(string); }
    operator XmpStringPtr() const { return string; }
    QByteArray bytes() const { return xmp_string_cstr(string); }

private:
    XmpStringPtr string = xmp_string_new();
};

template <typename Handle>
using Owned = std::unique_ptr<std::remove_pointer_t<Handle>, bool (*)(Handle)>;

XmpPtr parse(const QByteArray &packet)
{
    Session session;
    const XmpPtr parsed = xmp_new(packet.constData(), packet.size());
    require(parsed);
    return parsed;
}

// The toolkit writes the addresses of namespaces as they are, and no parser takes the packet when one holds an '&'.
QByteArray escapeNamespaces(QByteArray packet)
{
    const QByteArray declaration = " xmlns:", value = "=\"";
    for (int at = 0; (at = packet.indexOf(declaration, at)) >= 0;) {
        at += declaration.size();
        const int end = packet.indexOf(value, at);
        Text address;
        if (end < 0 || !xmp_prefix_namespace_uri(packet.mid(at, end - at).constData(), address))
            continue;
        const QByteArray plain = address.bytes(), escaped = QString::fromUtf8(plain).toHtmlEscaped().toUtf8();
        at = end + value.size();
        if (escaped != plain && packet.mid(at, plain.size() + 1) == plain + '"')
            packet.replace(at, plain.size(), escaped);
    }
    return packet;
}

XmpPtr meta(void *handle)
{
    return static_cast<XmpPtr>(handle);
}

QByteArray textOf(void *handle, XmpLayout layout)
{
    const bool isCompact = layout == XmpLayout::Compact;
    const uint32_t options = isCompact ? XMP_SERIAL_USECOMPACTFORMAT | XMP_SERIAL_OMITALLFORMATTING : 0;
    const uint32_t padding = isCompact ? 1 : 0; // the toolkit takes 0 for 2 KB
    Session session;
    Text text;
    require(xmp_serialize_and_format(meta(handle), text, options, padding, "", "", 0));
    return escapeNamespaces(text.bytes());
}

const QByteArray languageOfItem = "/?xml:lang";

QVector<XmpNode> textsInTwoLanguages(const XmpPacket &packet)
{
    QVector<XmpNode> texts;
    for (const XmpNode &node : packet.nodes()) {
        if ((node.options & xmpAltText) && packet.arrayItems(node.schema, node.path).size() == 2)
            texts.append(node);
    }
    return texts;
}

void removeEmptyLanguages(XmpPacket &packet)
{
    for (const XmpNode &node : packet.nodes()) {
        if (node.value == emptyXmpLanguage && node.path.endsWith(languageOfItem))
            packet.removeProperty(node.schema, node.path.chopped(languageOfItem.size()));
    }
}

void write(XmpPacket &packet, const char *schema, const QByteArray &path, const QVector<XmpNode> &branch)
{
    for (const XmpNode &node : branch)
        packet.setProperty(
            schema, path + node.path.mid(branch.first().path.size()), node.value, node.options & xmpForms);
}

} // namespace

// A property that stands under an old name.
struct XmpPacket::OldText {
    const OldXmpName *name;
    QVector<XmpNode> nodes;
    QByteArrayList newTexts; // what the new name said at first
    bool isAlone;            // without the new name
};

static QByteArrayList newTextsOf(const XmpPacket &packet, const OldXmpName &name)
{
    QByteArrayList texts;
    if (packet.property(name.newSchema, name.newName)) {
        for (const XmpNode &node : packet.nodes(name.newSchema, name.newName))
            texts.append(node.value);
    }
    return texts;
}

// Readers know the new names alone.
void XmpPacket::takeOldTexts()
{
    for (const OldXmpName &name : oldXmpNames) {
        const QByteArray path = QByteArray(name.name) + xmpDisguise;
        if (!property(name.schema, path))
            continue;
        OldText text{ &name, nodes(name.schema, path), {}, !property(name.newSchema, name.newName) };
        removeProperty(name.schema, path);
        if (text.isAlone && text.nodes.first().options & xmpForms)
            write(*this, name.newSchema, name.newName, text.nodes);
        else if (text.isAlone) // The toolkit gives it the form of the new one.
            setProperty(name.schema, name.name, text.nodes.first().value);
        text.newTexts = newTextsOf(*this, name);
        oldTexts.push_back(std::move(text));
    }
}

// Who has changed the new name meant the old one too, which then goes.
void XmpPacket::putBack(const std::vector<OldText> &texts)
{
    for (const OldText &text : texts) {
        const OldXmpName &name = *text.name;
        if (newTextsOf(*this, name) != text.newTexts)
            continue;
        if (text.isAlone)
            removeProperty(name.newSchema, name.newName);
        write(*this, name.schema, QByteArray(name.name) + xmpDisguise, text.nodes);
    }
}

void registerXmpNamespace(const char *uri, const char *prefix)
{
    Session session;
    // False without an error: the namespace is known under another prefix.
    found(xmp_register_namespace(uri, prefix, Text()));
}

void shutDownXmpToolkit()
{
    std::lock_guard guard(toolkitMutex);
    if (std::exchange(started, false))
        xmp_terminate();
}

XmpPacket::XmpPacket()
{
    Session session;
    handle = xmp_new_empty();
    require(handle);
}

// The only place where the toolkit gets what a stranger wrote.
XmpPacket::XmpPacket(const char *text, size_t length)
    : XmpPacket()
{
    QByteArray packet = inUtf8(QByteArray::fromRawData(text, int(length)));
    if (isTooIntricate(packet))
        throw XmpError{ badXmp, QString::fromLatin1(errorText(badXmp)) };
    isDisguised = needsDisguise(packet);
    if (isDisguised)
        packet = disguised(packet);
    XmpPtr parsed;
    try {
        parsed = parse(packet);
    } catch (const XmpError &error) {
        if (error.id != badXmp)
            throw;
        parsed = parse(withoutRepeatedExif(packet));
    }
    xmp_free(meta(std::exchange(handle, parsed)));
    if (packet.contains(emptyXmpLanguage))
        removeEmptyLanguages(*this);
    if (isDisguised)
        takeOldTexts();
}

XmpPacket::~XmpPacket()
{
    std::lock_guard guard(toolkitMutex);
    xmp_free(meta(handle));
}

QByteArray XmpPacket::serialize(bool isChecked, XmpLayout layout) const
{
    QByteArray packet;
    if (isDisguised && (!oldTexts.empty() || !textsInTwoLanguages(*this).isEmpty())) {
        XmpPacket whole;
        {
            Session session;
            const XmpPtr copy = xmp_copy(meta(handle));
            require(copy);
            xmp_free(meta(std::exchange(whole.handle, copy)));
        }
        whole.putBack(oldTexts);
        for (const XmpNode &text : textsInTwoLanguages(whole)) {
            whole.setProperty(text.schema, text.path + "[3]", QByteArray());
            whole.setProperty(text.schema, text.path + "[3]" + languageOfItem, emptyXmpLanguage);
        }
        packet = undisguised(textOf(whole.handle, layout));
    } else {
        packet = textOf(handle, layout);
    }
    if (isChecked)
        const Owned<XmpPtr> parsed(parse(packet), xmp_free);
    return packet;
}

std::optional<XmpNode> XmpPacket::property(const char *schema, const QByteArray &path) const
{
    Session session;
    Text value;
    uint32_t options = 0;
    if (!found(xmp_get_property(meta(handle), schema, path.constData(), value, &options)))
        return std::nullopt;
    return XmpNode{ schema, path, value.bytes(), options };
}

QByteArrayList XmpPacket::arrayItems(const char *schema, const QByteArray &path) const
{
    const auto node = property(schema, path);
    if (!node)
        return {};
    // Some programs write a list of one item as a simple value.
    if (!(node->options & xmpArray))
        return node->value.isEmpty() ? QByteArrayList() : QByteArrayList{ node->value };

    Session session;
    QByteArrayList items;
    Text value;
    while (found(xmp_get_array_item(meta(handle), schema, path.constData(), items.size() + 1, value, nullptr)))
        items.append(value.bytes());
    return items;
}

QVector<XmpNode> XmpPacket::nodes(const char *schema, const QByteArray &path) const
{
    Session session;
    Owned<XmpIteratorPtr> iterator(
        xmp_iterator_new(meta(handle), schema, path.constData(), XmpIterOptions(0)), xmp_iterator_free);
    require(iterator != nullptr);
    QVector<XmpNode> result;
    Text nodeSchema, nodePath, value;
    uint32_t options = 0;
    while (found(xmp_iterator_next(iterator.get(), nodeSchema, nodePath, value, &options)))
        result.append({ nodeSchema.bytes(), nodePath.bytes(), value.bytes(), options });
    return result;
}

void XmpPacket::setProperty(const char *schema, const QByteArray &path, const QByteArray &value, quint32 options)
{
    Session session;
    isDisguised |= path.endsWith(languageOfItem);
    // constData() is never null, on which libexempi would crash.
    require(xmp_set_property(meta(handle), schema, path.constData(), value.constData(), options));
}

void XmpPacket::appendArrayItem(const char *schema, const QByteArray &path, const QByteArray &value)
{
    Session session;
    require(xmp_append_array_item(meta(handle), schema, path.constData(), xmpArray, value.constData(), 0));
}

void XmpPacket::removeProperty(const char *schema, const QByteArray &path)
{
    Session session;
    require(xmp_delete_property(meta(handle), schema, path.constData()));
}

} // namespace platform
