// Ratings, labels, keywords and positions, in the forms that other programs write and read.
#include "metadata/xmp/xmpmetadata.h"

#include "metadata/xmp/xmpsupport.h"

#include <QRegularExpression>
#include <QSet>
#include <QXmlStreamReader>

// Takes the element at which the reader stands, with all that it holds.
static void parseAcdseeCategories(
    QXmlStreamReader &xml, QString path, QStringList &flat, QStringList &hierarchical, bool assigned, int depth)
{
    constexpr int maxDepth = 64;
    while (!xml.atEnd()) {
        xml.readNext();
        if (xml.isEndElement()) {
            if (assigned)
                hierarchical.append(path);
            return;
        }
        if (xml.isStartElement() && xml.name() == QLatin1String("Category")) {
            const QXmlStreamAttributes attributes = xml.attributes();
            const bool childAssigned = !attributes.isEmpty() && attributes.first().value().toInt() != 0;
            if (depth < maxDepth)
                parseAcdseeCategories(xml, path, flat, hierarchical, childAssigned, depth + 1);
            else
                xml.skipCurrentElement();
        } else if (xml.isCharacters() && !xml.isWhitespace()) {
            const QString name = xml.text().toString();
            if (assigned)
                flat.append(name);
            path += path.isEmpty() ? name : QLatin1Char('|') + name;
        }
    }
}

static void xmpReadKeywords(const platform::XmpPacket &packet, QStringList &flat, QStringList &hierarchical)
{
    hierarchical += xmp::keywordPaths(packet);

    bool slashedPaths = false;
    if (hierarchical.isEmpty()) {
        hierarchical = xmp::items(packet, xmp::microsoftPhoto, "LastKeywordXMP");
        hierarchical.replaceInStrings(QStringLiteral("/"), QStringLiteral("|"));
        slashedPaths = !hierarchical.isEmpty();
    }
    for (const QString &subject : xmp::items(packet, xmp::dublinCore, "subject"))
        flat += slashedPaths ? subject.split(QLatin1Char('/')) : QStringList(subject);

    if (!hierarchical.isEmpty())
        return;
    if (const auto categories = packet.property(xmp::acdsee, "categories")) {
        QXmlStreamReader xml(categories->value);
        while (!xml.atEnd()) {
            if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == QLatin1String("Categories"))
                parseAcdseeCategories(xml, QString(), flat, hierarchical, false, 0);
        }
    }
}

// "48,51.4N" or "48,51,24N"
static bool parseCoordinate(const QString &text, QChar negativeLetter, double &degrees)
{
    static const QRegularExpression form(QStringLiteral(R"(([+-]?)(\d+),(\d+\.*\d*)(?:,(\d+\.?\d*))?([A-Z]?))"));
    const QRegularExpressionMatch match = form.match(text);
    if (!match.hasMatch())
        return false;
    degrees = match.captured(2).toDouble() + match.captured(3).toDouble() / 60 + match.captured(4).toDouble() / 3600;
    if (match.captured(1) == QLatin1Char('-') || match.captured(5) == negativeLetter)
        degrees = -degrees;
    return true;
}

int XmpMetadata::rating() const
{
    const QString text = value("xmp.Rating");
    if (text.contains(QLatin1Char('.')))
        return int(qBound(0.0, text.toDouble(), double(INT_MAX)));
    return qMax(0, text.toInt());
}

void XmpMetadata::setRating(int rating)
{
    static const int percents[] = { 0, 1, 25, 50, 75, 99 };
    setValue("xmp.Rating", QString::number(rating));
    setValue("MicrosoftPhoto.Rating", QString::number(rating >= 0 && rating <= 5 ? percents[rating] : 0));
}

void XmpMetadata::setLabel(const QString &name)
{
    setValue("xmp.Label", name);
}

bool XmpMetadata::keywords(QStringList &flat, QStringList &hierarchical) const
{
    return packet && xmp::attempt([&] { xmpReadKeywords(*packet, flat, hierarchical); });
}

bool XmpMetadata::readKeywords(const ZOV_METADATA_BLOCK *blocks, QStringList &flat, QStringList &hierarchical)
{
    return xmp::hasPacket(blocks) && XmpMetadata(blocks).keywords(flat, hierarchical);
}

void XmpMetadata::setKeywords(const QStringList &flat, const QStringList &hierarchical)
{
    if (!packet)
        xmp::report({ 4, QStringLiteral("Null output SXMPMeta pointer") });
    write([&] { xmp::storeKeywords(*packet, flat, hierarchical); });
}

void XmpMetadata::setCategoryPaths(const QStringList &paths)
{
    QStringList flat, hierarchical = paths;
    for (const QString &path : paths)
        flat.append(path.mid(path.lastIndexOf(QLatin1Char('|')) + 1));
    flat.removeDuplicates();
    hierarchical.removeDuplicates();
    setKeywords(flat, hierarchical);
}

bool XmpMetadata::gpsPosition(double &latitude, double &longitude) const
{
    const QString latitudeText = value("exif.GPSLatitude"), longitudeText = value("exif.GPSLongitude");
    if (latitudeText.isEmpty() || longitudeText.isEmpty())
        return false;
    const bool hasLatitude = parseCoordinate(latitudeText, QLatin1Char('S'), latitude);
    return parseCoordinate(longitudeText, QLatin1Char('W'), longitude) && hasLatitude;
}

QStringList combinedKeywords(const QStringList &flat, const QStringList &hierarchical)
{
    QSet<QString> covered;
    for (const QString &path : hierarchical) {
        covered.insert(path);
        for (const QString &level : path.split(QLatin1Char('|')))
            covered.insert(level);
    }
    QStringList keywords = hierarchical;
    for (const QString &keyword : flat) {
        if (!covered.contains(keyword))
            keywords.append(keyword);
    }
    return keywords;
}
