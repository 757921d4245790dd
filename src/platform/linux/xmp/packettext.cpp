#include "platform/linux/xmp/packettext.h"

#include <QSet>
#include <QTextCodec>
#include <QVector>
#include <QXmlStreamReader>

#include <algorithm>
#include <cstring>
#include <string_view>

namespace platform {
namespace {

bool isSpace(char c)
{
    return c && std::strchr(" \t\r\n", c);
}

bool endsName(char c)
{
    return c && std::strchr(" \t\r\n=/>", c);
}

const char *withoutPrefix(const char *name)
{
    return std::strchr(name, ':') + 1;
}

// Changes tags of a packet and leaves each other byte as it is.
class TagEditor {
public:
    explicit TagEditor(const QByteArray &packet)
        : packet(packet)
        , outline(outlineOf(packet))
        , xml(outline)
    {
    }

    // Goes to the next tag. One that opens and closes its element counts as two.
    bool next()
    {
        while (!xml.atEnd()) {
            xml.readNext();
            if (!xml.isStartElement() && !xml.isEndElement())
                continue;
            end = int(xml.characterOffset());
            start = packet.lastIndexOf('<', end - 1);
            return true;
        }
        return false;
    }

    bool isRdf(const char *name) const
    {
        return xml.name() == QLatin1String(name)
            && xml.namespaceUri() == QLatin1String("http://www.w3.org/1999/02/22-rdf-syntax-ns#");
    }

    QStringView language() const { return xml.attributes().value(QLatin1String("xml:lang")); }

    // Gives the old names their disguise, or takes it from those that have it.
    void exchangeOldNames()
    {
        const bool isClosing = packet[start + 1] == '/';
        if (xml.isEndElement() && !isClosing)
            return;
        exchange(xml, [&] { return start + 1 + isClosing; });
        if (isClosing)
            return;
        for (const QXmlStreamAttribute &attribute : xml.attributes())
            exchange(attribute, [&] { return placeOf(attribute); });
    }

    void replace(int from, int to, const QByteArray &text)
    {
        result += packet.mid(done, from - done) + text;
        done = to;
    }

    // The packet itself when the reader refuses it, as the toolkit may take it.
    QByteArray edited() const { return xml.hasError() ? packet : result + packet.mid(done); }

    const QByteArray packet;
    const QString outline;
    QXmlStreamReader xml;
    int start = 0, end = 0; // of the tag

private:
    // The reader only finds the tags. It gets one character for each byte, so that its places are those in the packet,
    // and none that it refuses but the toolkit takes.
    static QString outlineOf(const QByteArray &packet)
    {
        const QChar anyLetter(0x4E00);
        QString text(packet.size(), QLatin1Char(' '));
        std::transform(packet.begin(), packet.end(), text.begin(),
            [=](char c) { return uchar(c) >= 0x80 ? anyLetter : QLatin1Char(c < ' ' || c == '&' ? ' ' : c); });
        return text;
    }

    template <typename Named, typename Place>
    void exchange(const Named &named, Place place)
    {
        const QLatin1String disguise(xmpDisguise);
        const bool isDisguised = named.name().endsWith(disguise);
        const QStringView name = isDisguised ? named.name().chopped(disguise.size()) : named.name();
        if (std::none_of(std::begin(oldXmpNames), std::end(oldXmpNames), [&](const OldXmpName &old) {
                return name == QLatin1String(withoutPrefix(old.name))
                    && named.namespaceUri() == QLatin1String(old.schema);
            }))
            return;
        const int nameEnd = place() + named.qualifiedName().size();
        if (isDisguised)
            replace(nameEnd - disguise.size(), nameEnd, QByteArray());
        else
            replace(nameEnd, nameEnd, xmpDisguise);
    }

    // What stands in quotes is no name.
    int placeOf(const QXmlStreamAttribute &attribute) const
    {
        const QStringView name = attribute.qualifiedName();
        int at = start + 1;
        for (char quote = 0; at < end; ++at) {
            if (quote)
                quote = packet[at] == quote ? 0 : quote;
            else if (packet[at] == '"' || packet[at] == '\'')
                quote = packet[at];
            else if (isSpace(packet[at - 1]) && QStringView(outline).mid(at, name.size()) == name
                && endsName(packet[at + int(name.size())]))
                break;
        }
        return at;
    }

    QByteArray result;
    int done = 0; // what stands before it is in the result
};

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

} // namespace

QByteArray inUtf8(const QByteArray &packet)
{
    const QByteArray byteOrderMark = "\xEF\xBB\xBF", declaration = "<?xml ";
    const bool bigEndian = packet.startsWith('\0') || packet.startsWith("\xFE\xFF");
    if (!bigEndian && !packet.startsWith("\xFF\xFE") && !packet.mid(1).startsWith('\0'))
        return packet.startsWith(byteOrderMark) ? packet.mid(byteOrderMark.size()) : packet;
    const QByteArray text = QTextCodec::codecForName(bigEndian ? "UTF-16BE" : "UTF-16LE")->toUnicode(packet).toUtf8();
    // The declaration names the former encoding.
    return text.startsWith(declaration) ? text.mid(text.indexOf('<', 1)) : text;
}

bool isTooIntricate(const QByteArray &packet)
{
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

bool needsDisguise(const QByteArray &packet)
{
    const auto isThere = [&](const OldXmpName &old) {
        const QByteArray name = withoutPrefix(old.name);
        for (int at = 0; (at = packet.indexOf(name, at)) >= 0;) {
            at += name.size();
            if (at < packet.size() && endsName(packet[at]))
                return true;
        }
        return false;
    };
    const int defaults = packet.count("xml:lang=\"x-default\"") + packet.count("xml:lang='x-default'");
    return packet.count("xml:lang") > defaults || std::any_of(std::begin(oldXmpNames), std::end(oldXmpNames), isThere);
}

QByteArray disguised(const QByteArray &packet)
{
    struct Element {
        int items = 0, languages = 0;
    };
    QVector<Element> open(1);
    TagEditor tags(packet);
    while (tags.next()) {
        if (tags.xml.isStartElement()) {
            ++open.last().items;
            open.last().languages += !tags.language().isEmpty();
            open.append(Element());
        } else {
            const Element list = open.takeLast();
            if (tags.isRdf("Alt") && list.items == 2 && list.languages == 2) {
                const QByteArray name = packet.mid(tags.start + 2, tags.xml.qualifiedName().size() - 3) + "li";
                tags.replace(tags.start, tags.start, '<' + name + " xml:lang=\"" + emptyXmpLanguage + "\"/>");
            }
        }
        tags.exchangeOldNames();
    }
    return tags.edited();
}

QByteArray undisguised(const QByteArray &packet)
{
    TagEditor tags(packet);
    while (tags.next()) {
        if (tags.xml.isStartElement() && tags.language() == QLatin1String(emptyXmpLanguage)) {
            int start = tags.start;
            while (isSpace(packet[start - 1]))
                --start;
            tags.next();
            tags.replace(start, tags.end, QByteArray());
        } else {
            tags.exchangeOldNames();
        }
    }
    return tags.edited();
}

QByteArray withoutRepeatedExif(const QByteArray &packet)
{
    constexpr int propertyDepth = 2; // below RDF and Description
    QSet<QString> seen;
    TagEditor tags(packet);
    int depth = 0;
    const auto next = [&] {
        const bool found = tags.next();
        if (found)
            depth = tags.isRdf("RDF") ? 0 : depth + (tags.xml.isStartElement() ? 1 : -1);
        return found;
    };
    while (next()) {
        const QString name = tags.xml.name().toString();
        if (!tags.xml.isStartElement() || depth != propertyDepth
            || tags.xml.namespaceUri() != QLatin1String(oldXmpNames[0].schema))
            continue;
        if (!seen.contains(name)) {
            seen.insert(name);
            continue;
        }
        const int start = tags.start;
        while (next() && depth >= propertyDepth) {}
        tags.replace(start, tags.end, QByteArray());
    }
    return tags.edited();
}

} // namespace platform
