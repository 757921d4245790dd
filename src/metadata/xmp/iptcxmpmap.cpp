#include "metadata/xmp/iptcxmpmap.h"

#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmpsupport.h"

#include <QRegularExpression>
#include <QSet>

using platform::XmpPacket;

namespace {

struct Mapping {
    int dataset;
    const char *schema;
    const char *property;
    int timeDataset = 0;
};

const Mapping mappings[] = {
    { 100, xmp::iptcCore, "CountryCode" },
    { 92, xmp::iptcCore, "Location" },
    { 12, xmp::iptcCore, "SubjectCode" },
    { IptcByline, xmp::dublinCore, "creator" },
    { 120, xmp::dublinCore, "description" },
    { 116, xmp::dublinCore, "rights" },
    { IptcKeywords, xmp::dublinCore, "subject" },
    { 5, xmp::dublinCore, "title" },
    { 85, xmp::photoshop, "AuthorsPosition" },
    { 122, xmp::photoshop, "CaptionWriter" },
    { 15, xmp::photoshop, "Category" },
    { 90, xmp::photoshop, "City" },
    { 101, xmp::photoshop, "Country" },
    { 110, xmp::photoshop, "Credit" },
    { IptcDateCreated, xmp::photoshop, "DateCreated", IptcTimeCreated },
    { 105, xmp::photoshop, "Headline" },
    { 40, xmp::photoshop, "Instructions" },
    { 115, xmp::photoshop, "Source" },
    { 95, xmp::photoshop, "State" },
    { IptcSupplementalCategories, xmp::photoshop, "SupplementalCategories" },
    { 103, xmp::photoshop, "TransmissionReference" },
    { 10, xmp::photoshop, "Urgency" },
    { IptcReleaseDate, xmp::dynamicMedia, "releaseDate", IptcReleaseTime },
};

// The mapped datasets that have a value; a single text is a list of one.
using Values = QMap<int, QStringList>;

QString firstOf(const Values &values, int dataset)
{
    return values.value(dataset).value(0);
}

Values valuesOf(const ZOV_IPTC *record, const QStringList &leftOut = {})
{
    Values values;
    for (const Mapping &row : mappings) {
        for (int dataset : { row.dataset, row.timeDataset }) {
            for (const QString &text : dataset ? iptcTexts(record, dataset) : QStringList()) {
                if (!leftOut.contains(text))
                    values[dataset].append(text);
            }
        }
    }
    return values;
}

// Takes every form of ISO 8601 that XMP allows. IIM writes zeros for a month or a day that is not known.
void readDate(const QString &text, const Mapping &row, Values &values)
{
    static const QRegularExpression form(QStringLiteral(
        R"(^(\d{4})(?:-(\d\d)(?:-(\d\d)(?:T(\d\d):(\d\d)(?::(\d\d)(?:[.,]\d+)?)?)?(Z|[+-]\d\d(?::?\d\d)?)?)?)?$)"));
    const QRegularExpressionMatch match = form.match(text.trimmed());
    if (!match.hasMatch())
        return;
    const auto part = [&](int group) { return match.captured(group).rightJustified(2, QLatin1Char('0')); };
    values[row.dataset] = QStringList(part(1) + part(2) + part(3));
    if (match.captured(4).isEmpty())
        return;
    QString zone = match.captured(7).remove(QLatin1Char(':')).replace(QLatin1Char('Z'), QLatin1Char('+'));
    if (!zone.isEmpty())
        zone = zone.leftJustified(5, QLatin1Char('0'));
    values[row.timeDataset] = QStringList(part(4) + part(5) + part(6) + zone);
}

QString xmpDate(const QString &date, const QString &time)
{
    if (date.size() != 8)
        return date;
    if (date.endsWith(QLatin1String("0000")))
        return date.left(4).toInt() > 0 ? date.left(4) : QString();
    if (date.endsWith(QLatin1String("00")))
        return QDate::fromString(date.left(6), QStringLiteral("yyyyMM")).toString(QStringLiteral("yyyy-MM"));
    const QDate day = QDate::fromString(date, QStringLiteral("yyyyMMdd"));
    if (!day.isValid())
        return QString();

    static const QRegularExpression form(QStringLiteral(R"(^([01]\d|2[0-3])([0-5]\d)([0-5]\d)(?:([+-]\d\d)(\d\d))?$)"));
    const QRegularExpressionMatch match = form.match(time);
    QString text = day.toString(Qt::ISODate);
    if (!match.hasMatch())
        return text + QLatin1String("T00:00:00");
    text += QStringLiteral("T%1:%2:%3").arg(match.captured(1), match.captured(2), match.captured(3));
    if (!match.captured(4).isEmpty())
        text += match.captured(4) + QLatin1Char(':') + match.captured(5);
    return text;
}

Values valuesOf(const XmpPacket &packet, bool hierarchicalKeywords)
{
    Values values;
    for (const Mapping &row : mappings) {
        QStringList items;
        if (row.dataset != IptcKeywords)
            items = xmp::items(packet, row.schema, row.property);
        else if (const xmp::Keywords keywords = xmp::keywordsOf(packet); hierarchicalKeywords)
            items = combinedKeywords(keywords.subjects, keywords.paths);
        else
            items = keywords.subjects;
        if (items.isEmpty())
            continue;
        if (row.timeDataset)
            readDate(items.first(), row, values);
        else if (isIptcListDataset(row.dataset) || row.dataset == IptcByline)
            values[row.dataset] = items;
        else if (!items.first().isEmpty())
            values[row.dataset] = QStringList(items.first());
    }
    return values;
}

bool sameRow(const Mapping &row, const Values &a, const Values &b)
{
    return a.value(row.dataset) == b.value(row.dataset) && a.value(row.timeDataset) == b.value(row.timeDataset);
}

// Carries over the difference between the two lists, so keywords that the user was never shown stay.
void writeKeywords(XmpPacket &packet, const QStringList &keywords, const QStringList &former, bool plainWordsAsPaths)
{
    QSet<QString> removed(former.begin(), former.end());
    for (const QString &keyword : keywords)
        removed.remove(keyword);

    const xmp::Keywords present = xmp::keywordsOf(packet);
    QStringList paths;
    QSet<QString> leaves;
    for (const QString &path : present.paths) {
        const QString leaf = xmp::leafOf(path);
        if (keywords.contains(path) || (!removed.contains(path) && !removed.contains(leaf))) {
            paths.append(path);
            leaves.insert(leaf);
        }
    }

    QStringList subjects = present.subjects;
    const QSet<QString> removedLevels = xmp::levelsOf(removed.values()) + removed - xmp::levelsOf(keywords + paths);
    const auto isRemoved = [&](const QString &subject) { return removedLevels.contains(subject); };
    subjects.erase(std::remove_if(subjects.begin(), subjects.end(), isRemoved), subjects.end());

    for (const QString &keyword : keywords) {
        const QString leaf = xmp::leafOf(keyword);
        if (leaf.isEmpty() || (former.contains(keyword) && (subjects.contains(leaf) || paths.contains(keyword))))
            continue;
        if (!subjects.contains(leaf))
            subjects.append(leaf);
        const bool isPath = plainWordsAsPaths || keyword.contains(QLatin1Char('|'));
        if (isPath && !paths.contains(keyword) && !leaves.contains(keyword))
            paths.append(keyword);
    }
    xmp::storeKeywords(packet, { subjects, paths });
}

void writeRow(XmpPacket &packet, const Mapping &row, const Values &values)
{
    if (isIptcListDataset(row.dataset) || row.dataset == IptcByline) {
        xmp::replaceItems(packet, row.schema, row.property, values.value(row.dataset));
        return;
    }
    QString text = firstOf(values, row.dataset);
    if (row.timeDataset)
        text = xmpDate(text, firstOf(values, row.timeDataset));
    if (xmp::replaceDefaultText(packet, row.schema, row.property, text))
        return;
    packet.removeProperty(row.schema, row.property);
    if (!text.isEmpty())
        packet.setProperty(row.schema, row.property, text.toUtf8());
}

// XMP holds more than IIM can (languages, several creators, longer texts), so a property is replaced only
// when its dataset was changed and it does not read as the new value already.
void iptcToXmp(
    XmpPacket &packet, const Values &values, const Values &former, bool withKeywords, const QSet<int> &changed)
{
    const Values present = valuesOf(packet, true);
    for (const Mapping &row : mappings) {
        if (row.dataset == IptcKeywords) {
            if (withKeywords)
                writeKeywords(packet, values.value(row.dataset), former.value(row.dataset), true);
            continue;
        }
        const bool untouched = !changed.contains(row.dataset) && !changed.contains(row.timeDataset)
            && sameRow(row, values, former) && packet.property(row.schema, row.property);
        if (!untouched && !sameRow(row, values, present))
            writeRow(packet, row, values);
    }
}

// What the packet lacks.
void addToXmp(XmpPacket &packet, const Values &values)
{
    const Values present = valuesOf(packet, true);
    for (const Mapping &row : mappings) {
        if (row.dataset == IptcKeywords)
            writeKeywords(packet, present[row.dataset] + values[row.dataset], present[row.dataset], false);
        else if (values.contains(row.dataset) && !packet.property(row.schema, row.property))
            writeRow(packet, row, values);
    }
}

void xmpToIptc(const XmpPacket &packet, ZOV_IPTC *record, bool hierarchicalKeywords)
{
    const Values values = valuesOf(packet, hierarchicalKeywords);
    for (auto entry = values.cbegin(); entry != values.cend(); ++entry)
        setIptcTexts(record, entry.key(), *entry);
}

} // namespace

bool iptcToXmpPacket(
    ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record, bool withKeywords, int mode, const QSet<int> &changed)
{
    return xmp::attempt([&] {
        const auto packet = xmp::parse(*head);
        IptcRecord former;
        readIptcByMode(*head, mode, &former);
        // A wrong guess would be believed before the text itself. What was typed is none.
        const QStringList guessed = guessedIptcTexts(*head);
        Values values = valuesOf(record, guessed);
        for (int dataset : changed)
            values[dataset] = iptcTexts(record, dataset);
        iptcToXmp(*packet, values, valuesOf(&former, guessed), withKeywords, changed);
        xmp::store(*packet, head);
    });
}

bool iptcKeywordsToXmpPacket(ZOV_METADATA_BLOCK **head, const ZOV_IPTC *record)
{
    if (!xmp::hasPacket(*head))
        return true;
    IptcRecord former;
    readIptcRecord(*head, &former, IptcUtf8);
    const QStringList keywords = valuesOf(record).value(IptcKeywords);
    return xmp::attempt([&] {
        const auto packet = xmp::parse(*head);
        writeKeywords(*packet, keywords, valuesOf(&former).value(IptcKeywords), false);
        xmp::store(*packet, head);
    });
}

bool moveIptcIntoXmpPacket(ZOV_METADATA_BLOCK **head)
{
    IptcRecord record;
    readIptcRecord(*head, &record, IptcUtf8);
    if (isIptcRecordEmpty(&record))
        return true;
    const bool moved = xmp::attempt([&] {
        const auto packet = xmp::parse(*head);
        addToXmp(*packet, valuesOf(&record));
        xmp::store(*packet, head);
    });
    for (const Mapping &row : mappings) {
        for (const int dataset : { row.dataset, row.timeDataset })
            setIptcValues(&record, dataset, {});
    }
    return moved && isIptcRecordEmpty(&record);
}

std::vector<xmp::Property> addIptcTexts(XmpPacket &packet, const ZOV_METADATA_BLOCK *blocks)
{
    IptcRecord record;
    zovIptcRead(blocks, &record);
    QHash<int, int> unknown; // the number of values
    // What others mean depends on the country. Half a list would look as if the rest had been taken away.
    const auto isPlain = [](const QByteArray &text) {
        return std::all_of(text.begin(), text.end(), [](char byte) { return uchar(byte) < 0x80; });
    };
    for (int dataset = 0; !record.utf8 && dataset < IptcDatasetCount; ++dataset) {
        const QByteArrayList values = iptcValues(&record, dataset);
        if (std::all_of(values.begin(), values.end(), isPlain))
            continue;
        unknown.insert(dataset, values.size());
        setIptcValues(&record, dataset, {});
    }
    // Other programs may have put some keywords into the IPTC data alone.
    const bool lacksKeywords = xmp::keywordsOf(packet).subjects.size() < unknown.value(IptcKeywords);
    if (lacksKeywords)
        xmp::storeKeywords(packet, {});
    std::vector<xmp::Property> lacking;
    for (const Mapping &row : mappings) {
        const bool isTold
            = row.dataset == IptcKeywords ? !lacksKeywords : packet.property(row.schema, row.property).has_value();
        if (unknown.contains(row.dataset) && !isTold)
            lacking.push_back({ row.schema, row.property });
    }
    record.utf8 = 1;
    addToXmp(packet, valuesOf(&record));
    return lacking;
}

void XmpMetadata::toIptcRecord(ZOV_IPTC *record, bool hierarchicalKeywords, bool merge) const
{
    if (!merge)
        *record = ZOV_IPTC{};
    record->utf8 = 1;
    if (packet)
        xmp::attempt([&] { xmpToIptc(*packet, record, hierarchicalKeywords); });
}

void xmpToIptcRecord(const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record, bool hierarchicalKeywords)
{
    *record = ZOV_IPTC{};
    if (xmp::hasPacket(blocks))
        XmpMetadata(blocks).toIptcRecord(record, hierarchicalKeywords, true);
}

bool readIptcByMode(const ZOV_METADATA_BLOCK *blocks, int mode, ZOV_IPTC *record)
{
    const bool wantsXmp = mode == XmpOnly || mode == XmpAndIptc || (mode == IptcAndXmp && !zovIptcHasBlock(blocks));
    const bool fromXmp = wantsXmp && zovHasMetadataBlock(blocks, ZOV_BLOCK_XMP);
    if (fromXmp)
        xmpToIptcRecord(blocks, record, true);
    else
        readIptcRecord(blocks, record, IptcUtf8);
    return fromXmp;
}

void takeXmpTexts(const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record)
{
    const bool isOlder = zovIptcDigestIsOutdated(blocks);
    IptcRecord fromXmp;
    xmpToIptcRecord(blocks, &fromXmp, true);
    for (const Mapping &row : mappings) {
        if (isIptcListDataset(row.dataset) || iptcValues(&fromXmp, row.dataset).isEmpty()
            || (isOlder && !iptcValues(record, row.dataset).isEmpty()))
            continue;
        for (int dataset : { row.dataset, row.timeDataset }) {
            if (dataset)
                setIptcValues(record, dataset, iptcValues(&fromXmp, dataset));
        }
    }
}

QStringList shownIptcTexts(const ZOV_METADATA_BLOCK *blocks, int dataset)
{
    IptcRecord record;
    if (zovIptcHasBlock(blocks))
        readIptcRecord(blocks, &record, IptcUtf8);
    else
        xmpToIptcRecord(blocks, &record, false);
    return iptcTexts(&record, dataset);
}

bool iptcHasXmpMapping(int dataset)
{
    return std::any_of(
        std::begin(mappings), std::end(mappings), [&](const Mapping &row) { return row.dataset == dataset; });
}

bool overlayIptc(const XmpPacket &own, const XmpPacket &sidecar, bool hierarchicalKeywords, ZOV_IPTC *record)
{
    const Values former = valuesOf(own, hierarchicalKeywords), values = valuesOf(sidecar, hierarchicalKeywords);
    bool changed = false;
    for (const Mapping &row : mappings) {
        const auto tells = [&](const XmpPacket &packet, const Values &told) {
            return told.contains(row.dataset) || packet.property(row.schema, row.property);
        };
        if (!tells(sidecar, values) || (tells(own, former) && sameRow(row, values, former)))
            continue;
        for (int dataset : { row.dataset, row.timeDataset }) {
            if (!dataset || iptcTexts(record, dataset) == values.value(dataset))
                continue;
            setIptcTexts(record, dataset, values.value(dataset));
            changed = true;
        }
    }
    return changed;
}

bool letNewIptcShow(const ZOV_IPTC *former, const ZOV_IPTC *now, const XmpPacket &shown, XmpPacket *own)
{
    const Values before = valuesOf(former), values = valuesOf(now);
    const Values told = valuesOf(shown, true), present = valuesOf(*own, true);
    bool changed = false;
    for (const Mapping &row : mappings) {
        const bool isNew = row.dataset != IptcKeywords && !sameRow(row, values, before) && !sameRow(row, values, told);
        const bool isSaid = own->property(row.schema, row.property) && sameRow(row, told, present);
        if (!isNew || isSaid || !shown.property(row.schema, row.property))
            continue;
        xmp::copyProperty(shown, { row.schema, row.property }, *own);
        changed = true;
    }
    return changed;
}

void keepIptcOnlyDatasets(const ZOV_METADATA_BLOCK *blocks, ZOV_IPTC *record)
{
    IptcRecord fromXmp, stored;
    xmpToIptcRecord(blocks, &fromXmp, true);
    readIptcRecord(blocks, &stored, IptcUtf8);
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        if (iptcValues(record, dataset).isEmpty() && iptcValues(&fromXmp, dataset).isEmpty())
            setIptcValues(record, dataset, iptcValues(&stored, dataset));
    }
}
