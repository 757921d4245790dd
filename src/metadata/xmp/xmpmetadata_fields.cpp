// Ratings, labels, keywords and positions, in the forms that other programs write and read.
#include "metadata/xmp/xmpmetadata.h"

#include "metadata/xmp/xmpsupport.h"

#include <QRegularExpression>
#include <QSet>
#include <QXmlStreamReader>

// Lists of other programs, with slashes between the levels. Those who wrote them read them first.
static const std::pair<const char *, const char *> repeatedKeywords[] = { { xmp::digikam, "TagsList" },
    { xmp::microsoftPhoto, "LastKeywordXMP" }, { xmp::microsoftPhoto, "LastKeywordIPTC" } };

// Takes the element at which the reader stands, with all that it holds.
static void parseAcdseeCategories(
    QXmlStreamReader &xml, QString path, xmp::Keywords &keywords, bool assigned = false, int depth = 0)
{
    // Each nested category costs one recursive call, so the depth has a bound that keeps deeply
    // nested input from using up the stack. A category at the limit is skipped with all that it
    // holds.
    constexpr int maxDepth = 64;
    while (!xml.atEnd()) {
        xml.readNext();
        // A nested category's end tag is consumed by its own call or by the skip, so it doesn't
        // end this one. An assigned child therefore stores its path before its parent does.
        if (xml.isEndElement()) {
            if (assigned)
                keywords.paths.append(path);
            return;
        }
        if (xml.isStartElement() && xml.name() == QLatin1String("Category")) {
            const QXmlStreamAttributes attributes = xml.attributes();
            // The first attribute decides, whatever its name. Text that is no number reads as 0,
            // thus as not assigned.
            const bool childAssigned = !attributes.isEmpty() && attributes.first().value().toInt() != 0;
            if (depth < maxDepth)
                parseAcdseeCategories(xml, path, keywords, childAssigned, depth + 1);
            else
                xml.skipCurrentElement();
        } else if (xml.isCharacters() && !xml.isWhitespace()) {
            const QString name = xml.text().toString();
            if (assigned)
                keywords.subjects.append(name);
            // The path is this call's own copy, so siblings don't see each other's names. "Places"
            // holding an assigned "Paris" gives the subject "Paris" and the path "Places|Paris".
            path += path.isEmpty() ? name : QLatin1Char('|') + name;
        }
    }
}

// Order counts: the same keywords in another order are a change.
bool xmp::operator==(const Keywords &a, const Keywords &b)
{
    return a.subjects == b.subjects && a.paths == b.paths;
}

// Starts from the two standard lists, lets the repeated lists add to them, and falls back to the
// ACDSee categories only when no path has been found by then.
xmp::Keywords xmp::keywordsOf(const platform::XmpPacket &packet)
{
    Keywords found{ items(packet, dublinCore, "subject"), items(packet, lightroom, "hierarchicalSubject") };
    // Many programs know the subjects alone. Where they stand, a path without its own was taken away there.
    const bool hasSubjects = packet.property(dublinCore, "subject").has_value();
    const auto addSubjects = [&](const QStringList &subjects) {
        for (const QString &subject : subjects) {
            if (!found.subjects.contains(subject))
                found.subjects.append(subject);
        }
    };
    for (const auto &[schema, name] : repeatedKeywords) {
        for (const QString &keyword : items(packet, schema, name)) {
            // Leading, trailing and doubled slashes leave no empty levels. An entry of nothing but
            // slashes has no levels and adds nothing below.
            const QStringList levels = keyword.split(QLatin1Char('/'), Qt::SkipEmptyParts);
            const QString path = levels.join(QLatin1Char('|'));
            // Some write the whole path among the subjects, too.
            if (levels.size() > 1 && found.subjects.removeOne(keyword))
                addSubjects(levels);
            else if (!hasSubjects)
                addSubjects(levels.mid(levels.size() - 1));
            // With the subjects "Paris" alone, "Places/Paris" adds the path "Places|Paris", but
            // "Places/Rome" adds nothing, as "Rome" was taken away. The size is tested first,
            // since last() needs a level.
            if (levels.size() > 1 && found.subjects.contains(levels.last()) && !found.paths.contains(path))
                found.paths.append(path);
        }
    }
    // digiKam repeats its tags there.
    const auto categories = packet.property(acdsee, "categories");
    if (!found.paths.isEmpty() || !categories || packet.property(digikam, "TagsList"))
        return found;
    QXmlStreamReader xml(categories->value);
    // Broken XML makes atEnd() true, here and in the recursion, so what was read before the error
    // is kept.
    while (!xml.atEnd()) {
        if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == QLatin1String("Categories"))
            parseAcdseeCategories(xml, QString(), found);
    }
    return found;
}

// Makes the two standard lists the only source that keywordsOf() still finds, so that the next
// reading can't bring back what was removed.
void xmp::storeKeywords(platform::XmpPacket &packet, const Keywords &keywords)
{
    // The comparison is with the merged reading, so a packet that already says the same keeps its
    // other lists as they are.
    if (keywords == keywordsOf(packet))
        return;
    replaceItems(packet, dublinCore, "subject", keywords.subjects);
    replaceItems(packet, lightroom, "hierarchicalSubject", keywords.paths);
    // If "Places/Paris" stayed in one of these while "Paris" stays a subject, a removed path
    // "Places|Paris" would be read again.
    for (const auto &[schema, name] : repeatedKeywords)
        packet.removeProperty(schema, name);
    // The categories are read only when there are no paths, so they can bring something back only
    // in this case.
    if (keywords.paths.isEmpty())
        packet.removeProperty(acdsee, "categories");
    completePaths(packet);
}

// Adds the subjects that no path covers to the paths: "Paris" and "Rain" beside "Places|Paris"
// give the paths "Places|Paris" and "Rain". Without a path nothing is written.
void xmp::completePaths(platform::XmpPacket &packet)
{
    const QStringList paths = items(packet, lightroom, "hierarchicalSubject");
    const QStringList all = combinedKeywords(items(packet, dublinCore, "subject"), paths);
    if (!paths.isEmpty() && all != paths)
        replaceItems(packet, lightroom, "hierarchicalSubject", all);
}

// Empty levels are skipped, so "Places|Paris|" answers "Paris". A keyword without a bar is its own
// leaf.
QString xmp::leafOf(const QString &keyword)
{
    return keyword.section(QLatin1Char('|'), -1, -1, QString::SectionSkipEmpty);
}

QSet<QString> xmp::levelsOf(const QStringList &keywords)
{
    QSet<QString> levels;
    for (const QString &keyword : keywords) {
        for (const QString &level : keyword.split(QLatin1Char('|'), Qt::SkipEmptyParts))
            levels.insert(level);
    }
    return levels;
}

// "48,51.4N" or "48,51,24N"
static bool parseCoordinate(const QString &text, QChar negativeLetter, double &degrees)
{
    static const QRegularExpression form(QStringLiteral(R"(([+-]?)(\d+),(\d+\.*\d*)(?:,(\d+\.?\d*))?([A-Z]?))"));
    const QRegularExpressionMatch match = form.match(text);
    if (!match.hasMatch())
        return false;
    // A missing third number counts as 0, so "48,51.4N" and "48,51,24N" both give about 48.8567.
    // The result is left untouched when the text doesn't match.
    degrees = match.captured(2).toDouble() + match.captured(3).toDouble() / 60 + match.captured(4).toDouble() / 3600;
    // Sign and letter together negate only once: "-48,30S" is -48.5.
    if (match.captured(1) == QLatin1Char('-') || match.captured(5) == negativeLetter)
        degrees = -degrees;
    return true;
}

// Fractions are cut off, so "3.7" reads as 3. Negative numbers and text that is no number read as
// 0. The upper bound keeps the conversion to int defined.
int XmpMetadata::rating() const
{
    const QString text = value("xmp.Rating");
    if (text.contains(QLatin1Char('.')))
        return int(qBound(0.0, text.toDouble(), double(INT_MAX)));
    return qMax(0, text.toInt());
}

// The Microsoft property takes a percentage: 3 stars are written as 50. A rating outside 0 to 5
// goes unchanged into xmp.Rating and as 0 into the other.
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
    return packet && xmp::attempt([&] {
        // Both lists are read in full before either result is touched, so an exception in
        // keywordsOf() leaves the caller's lists as they were.
        const xmp::Keywords found = xmp::keywordsOf(*packet);
        flat += found.subjects;
        hierarchical += found.paths;
    });
}

bool XmpMetadata::readKeywords(const ZOV_METADATA_BLOCK *blocks, QStringList &flat, QStringList &hierarchical)
{
    // The test comes first because a block list without XMP would be loaded as an empty packet,
    // which is valid and merely has no keywords.
    return xmp::hasPacket(blocks) && XmpMetadata(blocks).keywords(flat, hierarchical);
}

void XmpMetadata::setKeywords(const QStringList &flat, const QStringList &hierarchical)
{
    if (!packet)
        xmp::report({ 4, QStringLiteral("Null output SXMPMeta pointer") });
    // The change dereferences the packet and so relies on write() not to run it when there is
    // none.
    write([&] { xmp::storeKeywords(*packet, { flat, hierarchical }); });
}

void XmpMetadata::setCategoryPaths(const QStringList &paths)
{
    QStringList flat, hierarchical = paths;
    // Without a bar lastIndexOf() gives -1, and the whole path is the keyword. "Places|Paris" and
    // "Names|Paris" share one flat "Paris", while both paths stay.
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
    // Each coordinate is parsed in its own statement, so one may be set even when the answer is
    // false. Use them only after true.
    const bool hasLatitude = parseCoordinate(latitudeText, QLatin1Char('S'), latitude);
    return parseCoordinate(longitudeText, QLatin1Char('W'), longitude) && hasLatitude;
}

QStringList combinedKeywords(const QStringList &flat, const QStringList &hierarchical)
{
    QSet<QString> covered;
    for (const QString &path : hierarchical) {
        // The whole path is covered as well as its levels, so a flat "Places|Paris" isn't shown a
        // second time.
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
