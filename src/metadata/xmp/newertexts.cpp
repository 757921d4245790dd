#include "metadata/xmp/newertexts.h"

#include "metadata/xmp/xmpchange.h"
#include "metadata/xmp/xmpsupport.h"

#include <QCryptographicHash>

#include <algorithm>
#include <map>

using platform::XmpNode;
using platform::XmpPacket;
using xmp::Property;

static const char keywordTopic[] = "keywords", faceTopic[] = "faces";

namespace {

struct Topic {
    QByteArray name;
    std::vector<Property> properties; // the first one that is there tells it
    bool isList = false;              // one side may hold more than the other
};

// Empty where it said nothing. Keywords and faces have one each.
struct Checksums {
    QByteArray photo, sidecar;
};

using Note = std::map<QByteArray, Checksums>;

} // namespace

static constexpr int checksumLength = 4;

// The same on each machine.
static QByteArray checksum(const QByteArray &text)
{
    return QCryptographicHash::hash(text, QCryptographicHash::Md5)
        .toBase64(QByteArray::Base64UrlEncoding)
        .left(checksumLength);
}

static QByteArray checksumsOf(QByteArrayList texts)
{
    std::sort(texts.begin(), texts.end());
    texts.erase(std::unique(texts.begin(), texts.end()), texts.end());
    QByteArray sums;
    for (const QByteArray &text : qAsConst(texts))
        sums += checksum(text);
    return sums;
}

static bool isAmong(const QByteArray &sums, const QByteArray &sum)
{
    for (int i = 0; i < sums.size(); i += checksumLength) {
        if (sums.mid(i, checksumLength) == sum)
            return true;
    }
    return false;
}

static bool isList(const XmpNode &node)
{
    return (node.options & platform::xmpArray) && !(node.options & (platform::xmpOrdered | platform::xmpAltText));
}

static std::vector<Topic> topicsOf(const XmpPacket &packet)
{
    std::vector<Topic> topics = { { "stars", { { xmp::basic, "Rating" }, { xmp::microsoftPhoto, "Rating" } } },
        { "label", xmp::namesOf(xmp::LabelFamily) }, { faceTopic, xmp::namesOf(xmp::FaceFamily), true } };
    for (const char *schema :
        { xmp::dublinCore, xmp::photoshop, xmp::iptcCore, xmp::iptcExtension, "http://ns.adobe.com/xap/1.0/rights/" }) {
        for (const XmpNode &node : packet.nodes(schema)) {
            const bool isWhole = !node.path.isEmpty() && !node.path.contains('/') && !node.path.contains('[');
            const bool isToldAbove = node.path.endsWith(":subject") || node.path.endsWith(":ImageRegion");
            // No text: it tells whose the sidecar is.
            const bool isOwner = node.path.endsWith(":SidecarForExtension");
            if (isWhole && !isToldAbove && !isOwner)
                topics.push_back({ node.path, { { schema, node.path } }, isList(node) });
        }
    }
    return topics;
}

static bool isNameOfFace(const QByteArray &path)
{
    const QByteArray field = path.mid(path.lastIndexOf('/'));
    return field.contains("Name") || field.contains("PersonInImage");
}

static const char none[] = "-"; // no stars or no label, as many programs write it into each photo

static QByteArrayList valuesOf(const XmpPacket &packet, const Topic &topic, const Property &property)
{
    QByteArrayList values;
    if (!packet.property(property.schema, property.path))
        return values;
    for (const XmpNode &node : packet.nodes(property.schema, property.path)) {
        if (!(node.options & platform::xmpIsQualifier) && !node.value.isEmpty()
            && (topic.name != faceTopic || isNameOfFace(node.path)))
            values.append(node.value);
    }
    return values;
}

// Other programs may write the same in another order, and faces move when the photo is turned.
static QByteArray told(const XmpPacket &packet, const Topic &topic)
{
    for (const Property &property : topic.properties) {
        QByteArrayList values = valuesOf(packet, topic, property);
        std::sort(values.begin(), values.end());
        const bool mayBeNone = property.path == "Rating" || property.schema == xmp::digikam;
        if (mayBeNone && values == QByteArrayList{ "0" })
            return none;
        if (!values.isEmpty())
            return topic.name == faceTopic ? checksumsOf(values) : checksum(values.join('\0'));
    }
    return {};
}

static QByteArray told(const xmp::Keywords &keywords)
{
    QByteArrayList texts;
    for (const QString &keyword : keywords.subjects + keywords.paths)
        texts.append(keyword.toUtf8());
    return checksumsOf(texts);
}

static QByteArray noteOf(xmp::Teller teller)
{
    return teller == xmp::Teller::Photo ? xmp::noteName : "lastWrittenBeside";
}

static Note readNote(const XmpPacket &sidecar, xmp::Teller teller, const QString &extension)
{
    Note note;
    const auto node = sidecar.property(xmp::ownSchema, noteOf(teller));
    QByteArrayList entries = node ? node->value.split(' ') : QByteArrayList();
    if (entries.isEmpty() || entries.takeFirst() != extension.toLower().toUtf8())
        return note;
    // Some sidecars have one note of both, which can't tell whose text was hidden by the other's.
    if (entries.contains("second=/"))
        return note;
    for (const QByteArray &entry : qAsConst(entries)) {
        const int equals = entry.indexOf('='), slash = entry.indexOf('/', equals);
        if (equals > 0 && slash > 0)
            note[entry.left(equals)] = { entry.mid(equals + 1, slash - equals - 1), entry.mid(slash + 1) };
    }
    return note;
}

void xmp::noteTexts(XmpPacket &sidecar, Teller teller, const XmpPacket &texts, const std::vector<Property> &unread,
    const QString &extension, bool onlyChanged)
{
    const auto isUnread = [&](const Property &property) {
        const Property named{ property.schema, property.path.mid(property.path.indexOf(':') + 1) };
        return std::count(unread.begin(), unread.end(), named) > 0;
    };
    const Note former = onlyChanged ? readNote(sidecar, teller, extension) : Note();
    QByteArrayList entries{ extension.toLower().toUtf8() };
    const auto add = [&](const QByteArray &name, const Checksums &now) {
        const auto found = former.find(name);
        const Checksums &noted = found != former.end() && found->second.sidecar == now.sidecar ? found->second : now;
        entries.append(name + '=' + noted.photo + '/' + noted.sidecar);
    };
    for (const Topic &topic : topicsOf(sidecar)) {
        const bool isTold = std::any_of(topic.properties.begin(), topic.properties.end(),
            [&](const Property &property) { return sidecar.property(property.schema, property.path).has_value(); });
        if (isTold && std::none_of(topic.properties.begin(), topic.properties.end(), isUnread))
            add(topic.name, { told(texts, topic), told(sidecar, topic) });
    }
    if (!isUnread({ dublinCore, "subject" }))
        add(keywordTopic, { told(keywordsOf(texts)), told(keywordsOf(sidecar)) });
    sidecar.setProperty(ownSchema, noteOf(teller), entries.join(' '));
}

bool xmp::hasNote(const XmpPacket &sidecar)
{
    return sidecar.property(ownSchema, noteName).has_value();
}

// Without one, both notes tell of the photo.
bool xmp::hadSecondSidecar(const XmpPacket &sidecar)
{
    const auto ofPhoto = sidecar.property(ownSchema, noteOf(Teller::Photo));
    const auto ofSecond = sidecar.property(ownSchema, noteOf(Teller::SecondSidecar));
    return ofPhoto && ofSecond && ofPhoto->value != ofSecond->value;
}

void xmp::forgetNote(XmpPacket &sidecar)
{
    for (const Teller teller : { Teller::Photo, Teller::SecondSidecar })
        sidecar.removeProperty(ownSchema, noteOf(teller));
}

static void copy(const XmpPacket &from, const Topic &topic, XmpPacket &to)
{
    for (const Property &property : topic.properties) {
        if (from.property(property.schema, property.path))
            xmp::copyProperty(from, property, to);
    }
}

std::unique_ptr<XmpPacket> xmp::textsOf(const XmpPacket &sidecar)
{
    auto texts = std::make_unique<XmpPacket>();
    std::vector<Topic> topics = topicsOf(sidecar);
    topics.push_back({ keywordTopic, namesOf(KeywordFamily) });
    // darktable gives one star to each photo that it takes in.
    const auto rating = sidecar.property(basic, "Rating");
    const bool isUnrated = rating && rating->value == "1" && sidecar.property(darktable, "xmp_version");
    for (const Topic &topic : topics) {
        if (topic.name != faceTopic && !(isUnrated && topic.name == "stars"))
            copy(sidecar, topic, *texts);
    }
    return texts;
}

// darktable begins its sidecar with what it has read in ours: of several authors or languages one.
static bool repeats(const XmpPacket &texts, const XmpPacket &sidecar, const Topic &topic)
{
    return std::all_of(topic.properties.begin(), topic.properties.end(), [&](const Property &property) {
        const QByteArrayList values = valuesOf(texts, topic, property), present = valuesOf(sidecar, topic, property);
        return std::all_of(
            values.begin(), values.end(), [&](const QByteArray &value) { return present.contains(value); });
    });
}

static bool isNews(const Topic &topic, const QByteArray &now, const QByteArray &noted)
{
    if (topic.name != faceTopic)
        return !now.isEmpty() && now != noted && !(now == none && noted.isEmpty());
    // A crop also takes some away.
    for (int i = 0; i < now.size(); i += checksumLength) {
        if (!isAmong(noted, now.mid(i, checksumLength)))
            return true;
    }
    return false;
}

// Takes over which keywords came and went in the photo. Beside a sidecar without keywords all of the photo's count.
static bool takeNewerKeywords(XmpPacket &sidecar, xmp::Teller teller, const XmpPacket &photo, const Checksums &noted)
{
    if (!xmp::tells(sidecar, xmp::KeywordFamily))
        return false;
    const xmp::Keywords now = xmp::keywordsOf(photo), present = xmp::keywordsOf(sidecar);
    if (told(now).isEmpty() || told(now) == noted.photo || told(present) != noted.sidecar)
        return false;
    // darktable lists each level of a path, too, and each word as a path.
    const bool mayRepeat = teller == xmp::Teller::SecondSidecar;
    const QSet<QString> repeated = xmp::levelsOf(mayRepeat ? present.subjects + present.paths : QStringList());
    const auto wasInPhoto = [&](const QString &keyword) { return isAmong(noted.photo, checksum(keyword.toUtf8())); };
    const auto merged = [&](QStringList keywords, const QStringList &inPhoto) {
        const auto hasGone = [&](const QString &keyword) {
            return wasInPhoto(keyword) && !inPhoto.contains(keyword) && !now.subjects.contains(xmp::leafOf(keyword));
        };
        keywords.erase(std::remove_if(keywords.begin(), keywords.end(), hasGone), keywords.end());
        for (const QString &keyword : inPhoto) {
            if (!wasInPhoto(keyword) && !keywords.contains(keyword) && !repeated.contains(keyword))
                keywords.append(keyword);
        }
        return keywords;
    };
    const xmp::Keywords result{ merged(present.subjects, now.subjects), merged(present.paths, now.paths) };
    xmp::storeKeywords(sidecar, result);
    return !(result == present);
}

bool xmp::takeNewer(XmpPacket &sidecar, Teller teller, const XmpPacket &texts, const QString &extension)
{
    const Note note = readNote(sidecar, teller, extension);
    if (note.empty())
        return false;
    const bool mayRepeat = teller == Teller::SecondSidecar && !hadSecondSidecar(sidecar);
    XmpPacket before, after;
    for (const Topic &topic : topicsOf(texts)) {
        const auto noted = note.find(topic.name);
        if (noted == note.end() || !isNews(topic, told(texts, topic), noted->second.photo)
            || told(sidecar, topic) != noted->second.sidecar || (mayRepeat && repeats(texts, sidecar, topic)))
            continue;
        copy(texts, topic, after);
        // Where they didn't agree, a list keeps what only the sidecar has.
        if (!topic.isList || noted->second.photo == noted->second.sidecar)
            copy(sidecar, topic, before);
    }
    const auto keywords = note.find(keywordTopic);
    const bool hasNewKeywords = keywords != note.end() && takeNewerKeywords(sidecar, teller, texts, keywords->second);
    return carryChange(before, after, sidecar) || hasNewKeywords;
}
