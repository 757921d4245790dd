#include "platform/xmptoolkit.h"

#include <QRegularExpression>
#include <QTextCodec>

#include <exempi/xmp.h>

#include <cstring>
#include <iostream>
#include <memory>
#include <mutex>
#include <string_view>
#include <type_traits>

namespace platform {
namespace {

std::mutex toolkitMutex;
bool started = false;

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
    case 203:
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

// In a text of exactly two languages the toolkit overwrites the second with the default one, and so would
// destroy the only translation of a title. There, the default goes by another name while the toolkit holds it.
const char defaultLanguage[] = "x-default";
const char disguisedLanguage[] = "x-default-kept";

QByteArray disguiseDefaultLanguage(const QByteArray &packet)
{
    if (packet.count("xml:lang") <= packet.count(defaultLanguage))
        return packet;
    const QString item = R"(\s*<\w+:li\s[^<>]*>[^<]*</\w+:li>)";
    const QString defaultItem = R"((\s*<\w+:li\s+xml:lang\s*=\s*["'])x-default(["']\s*>[^<]*</\w+:li>))";
    static const QRegularExpression defaultFirst(
        R"((<\w+:Alt\s*>))" + defaultItem + '(' + item + R"()(?=\s*</\w+:Alt>))");
    static const QRegularExpression defaultLast(
        R"((<\w+:Alt\s*>)()" + item + ')' + defaultItem + R"((?=\s*</\w+:Alt>))");
    return QString::fromLatin1(packet.constData(), packet.size())
        .replace(defaultFirst, QStringLiteral(R"(\1\2)") + disguisedLanguage + R"(\3\4)")
        .replace(defaultLast, QStringLiteral(R"(\1\3)") + disguisedLanguage + R"(\4\2)")
        .toLatin1();
}

QByteArray undisguised(const QByteArray &value)
{
    return value == disguisedLanguage ? defaultLanguage : value;
}

// The toolkit calls itself for each level, so a few KB of tags would use up the stack. It also compares each name with
// those beside it, and with a hundred thousand everybody would wait for the lock of the toolkit for minutes.
constexpr int mostLevels = 256;
constexpr int64_t mostComparisons = 50'000'000;

// Plain items of a list are told apart by their places, and files with many of them are usual.
bool isPlainItem(std::string_view tag)
{
    const std::string_view name = tag.substr(0, tag.find_first_of(" \t\r\n/"));
    return name.size() > 3 && name.substr(name.size() - 3) == ":li" && tag.find("xml:lang") == tag.npos;
}

bool isTooIntricate(QByteArray packet)
{
    const bool bigEndian = packet.startsWith('\0') || packet.startsWith("\xFE\xFF");
    if (bigEndian || packet.startsWith("\xFF\xFE") || packet.mid(1).startsWith('\0'))
        packet = QTextCodec::codecForName(bigEndian ? "UTF-16BE" : "UTF-16LE")->toUnicode(packet).toUtf8();

    const std::string_view text(packet.constData(), size_t(packet.size()));
    static constexpr std::pair<std::string_view, std::string_view> passages[]
        = { { "<!--", "-->" }, { "<![CDATA[", "]]>" }, { "<?", "?>" } };
    int levels = 0;
    int64_t comparisons = 0, names[mostLevels + 2] = {};
    // The properties of all descriptions lie side by side in the end.
    const int lastCommonLevel = 3;
    for (size_t at = 0; (at = text.find('<', at)) != text.npos;) {
        const auto passage = std::find_if(std::begin(passages), std::end(passages),
            [&](const auto &p) { return text.substr(at, p.first.size()) == p.first; });
        if (passage != std::end(passages)) {
            at = text.find(passage->second, at + passage->first.size());
            if (at == text.npos)
                return false;
            continue;
        }
        const size_t start = at + 1;
        int attributes = 0;
        for (char quote = 0; ++at < text.size() && (quote || text[at] != '>');) {
            if (text[at] == quote) {
                quote = 0;
            } else if (!quote && (text[at] == '"' || text[at] == '\'')) {
                quote = text[at];
                ++attributes;
            }
        }
        if (text.substr(start, 1) == "/") {
            levels = std::max(levels - 1, 0);
            continue;
        }
        if (!isPlainItem(text.substr(start, at - start)))
            comparisons += names[levels]++;
        int64_t &inside = names[levels + 1];
        if (levels >= lastCommonLevel)
            inside = 0;
        for (; attributes; --attributes)
            comparisons += inside++;
        if (text[at - 1] != '/')
            ++levels;
        if (levels > mostLevels || comparisons > mostComparisons)
            return true;
    }
    return false;
}

// The only place where the toolkit gets what a stranger wrote.
XmpPtr parse(const QByteArray &packet)
{
    if (isTooIntricate(packet))
        throw XmpError{ 203, QString::fromLatin1(errorText(203)) };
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

// Names for which the toolkit writes those of today, though other programs go on reading them. Of two that
// differ it would drop the old one.
const struct OldName {
    const char *schema, *name;
    const char *newSchema, *newName;
} oldNames[] = {
    { "http://ns.adobe.com/exif/1.0/", "exif:DateTimeDigitized", "http://ns.adobe.com/xap/1.0/", "xmp:CreateDate" },
    { "http://ns.adobe.com/tiff/1.0/", "tiff:DateTime", "http://ns.adobe.com/xap/1.0/", "xmp:ModifyDate" },
    { "http://ns.adobe.com/tiff/1.0/", "tiff:Software", "http://ns.adobe.com/xap/1.0/", "xmp:CreatorTool" },
    { "http://ns.adobe.com/tiff/1.0/", "tiff:Artist", "http://purl.org/dc/elements/1.1/", "dc:creator" },
    { "http://ns.adobe.com/tiff/1.0/", "tiff:Copyright", "http://purl.org/dc/elements/1.1/", "dc:rights" },
    { "http://ns.adobe.com/tiff/1.0/", "tiff:ImageDescription", "http://purl.org/dc/elements/1.1/", "dc:description" },
};

// The toolkit leaves a name alone that it doesn't know.
const char disguise[] = "-kept";

QByteArray disguiseOldNames(QByteArray packet)
{
    for (const OldName &old : oldNames) {
        for (int at = 0; (at = packet.indexOf(old.name, at)) >= 0;) {
            at += int(std::strlen(old.name));
            if (at < packet.size() && std::strchr(" \t\r\n=/>", packet[at]))
                packet.insert(at, disguise);
        }
    }
    return packet;
}

QByteArray undisguiseOldNames(QByteArray packet)
{
    for (const OldName &old : oldNames)
        packet.replace(QByteArray(old.name) + disguise, old.name);
    return packet;
}

QByteArray sourceWithOldNames(const QByteArray &packet)
{
    const auto isIn = [&](const OldName &old) { return packet.contains(old.name); };
    return std::any_of(std::begin(oldNames), std::end(oldNames), isIn) ? QByteArray(packet.constData(), packet.size())
                                                                       : QByteArray();
}

QByteArrayList textsOf(const XmpPacket &packet, const char *schema, const char *name)
{
    QByteArrayList texts;
    if (packet.property(schema, name)) {
        for (const XmpNode &node : packet.nodes(schema, name))
            texts.append(node.value);
    }
    return texts;
}

void copyProperty(const XmpPacket &from, const char *schema, const QByteArray &path, XmpPacket *to,
    const char *newSchema, const QByteArray &newPath)
{
    for (const XmpNode &node : from.nodes(schema, path)) {
        const bool isDefault = (node.options & xmpIsQualifier) && node.value == defaultLanguage;
        to->setProperty(newSchema, newPath + node.path.mid(path.size()), isDefault ? disguisedLanguage : node.value,
            node.options & xmpForms);
    }
}

// Who changes the new name means the old one too, which then goes.
void restoreOldNames(XmpPacket &packet, const QByteArray &source)
{
    const QByteArray disguised = disguiseOldNames(source);
    const XmpPacket read(source.constData(), source.size()), original(disguised.constData(), disguised.size());
    for (const OldName &old : oldNames) {
        const QByteArray name = QByteArray(old.name) + disguise;
        const auto newTexts = [&](const XmpPacket &from) { return textsOf(from, old.newSchema, old.newName); };
        if (!original.property(old.schema, name) || newTexts(packet) != newTexts(read))
            continue;
        if (!original.property(old.newSchema, old.newName))
            packet.removeProperty(old.newSchema, old.newName);
        copyProperty(original, old.schema, name, &packet, old.schema, name);
    }
}

// The toolkit takes the old description for a plain text, and one in several languages would become a list in a list.
void mendDescription(XmpPacket &packet, const QByteArray &source)
{
    const OldName &old = *std::prev(std::end(oldNames));
    const auto text = packet.property(old.newSchema, QByteArray(old.newName) + "[1]");
    if (!text || !(text->options & xmpArray))
        return;
    const QByteArray disguised = disguiseOldNames(source);
    packet.removeProperty(old.newSchema, old.newName);
    copyProperty(XmpPacket(disguised.constData(), disguised.size()), old.schema, QByteArray(old.name) + disguise,
        &packet, old.newSchema, old.newName);
}

} // namespace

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

XmpPacket::XmpPacket(const char *text, size_t length)
{
    const QByteArray packet = disguiseDefaultLanguage(QByteArray::fromRawData(text, int(length)));
    source = sourceWithOldNames(packet);
    handle = parse(packet);
    if (!source.isEmpty())
        mendDescription(*this, source);
}

XmpPacket::~XmpPacket()
{
    std::lock_guard guard(toolkitMutex);
    xmp_free(meta(handle));
}

QByteArray XmpPacket::serialize(bool isChecked) const
{
    if (!source.isEmpty()) {
        XmpPacket whole;
        {
            Session session;
            XmpPtr copy = xmp_copy(meta(handle));
            require(copy);
            xmp_free(meta(std::exchange(whole.handle, copy)));
        }
        restoreOldNames(whole, source);
        return undisguiseOldNames(whole.serialize(isChecked));
    }
    QByteArray packet;
    {
        Session session;
        Text text;
        require(xmp_serialize_and_format(meta(handle), text, 0, 0, "", "", 0));
        const QByteArray attribute = "xml:lang=\"";
        packet = escapeNamespaces(text.bytes()).replace(attribute + disguisedLanguage, attribute + defaultLanguage);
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
        result.append({ nodeSchema.bytes(), nodePath.bytes(), undisguised(value.bytes()), options });
    return result;
}

void XmpPacket::setProperty(const char *schema, const QByteArray &path, const QByteArray &value, quint32 options)
{
    Session session;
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
