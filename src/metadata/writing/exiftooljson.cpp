/*
 * Writes IPTC records and XMP fields through ExifTool, by way of a temporary JSON file. Both
 * public functions turn their input into text lines, one JSON member for each tag, and
 * importJson() wraps these, runs ExifTool and judges its reply. The option "-f" has to go along,
 * because an empty value is written as "-" to delete the tag. Keywords and face regions take paths
 * of their own: keywords fill several tags at once, and regions are gathered into one structure
 * before they are written.
 */
#include "metadata/writing/exiftooljson.h"

#include "core/appsettings.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/iptc/iptcrecord.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QTemporaryFile>

// One dataset may stand in several rows: a change of 80 writes both "iptc:By-line" and
// "xmp:creator". Datasets that are written as lists are not here, since each row takes only the
// first value.
static const struct {
    const char *tag;
    int dataset;
} iptcTags[] = {
    { "iptc:By-line", 80 },
    { "iptc:By-lineTitle", 85 },
    { "iptc:Credit", 110 },
    { "iptc:Source", 115 },
    { "iptc:Writer-Editor", 122 },
    { "iptc:Caption-Abstract", 120 },
    { "iptc:Headline", 105 },
    { "iptc:SpecialInstructions", 40 },
    { "iptc:ObjectName", 5 },
    { "iptc:DateCreated", 55 },
    { "iptc:TimeCreated", 60 },
    { "iptc:ReleaseDate", 30 },
    { "iptc:ReleaseTime", 35 },
    { "iptc:City", 90 },
    { "iptc:Province-State", 95 },
    { "iptc:Country-PrimaryLocationName", 101 },
    { "iptc:Country-PrimaryLocationCode", 100 },
    { "iptc:Sub-location", 92 },
    { "iptc:OriginalTransmissionReference", 103 },
    { "iptc:Category", 15 },
    { "iptc:CopyrightNotice", 116 },
    { "iptc:EditStatus", 7 },
    { "iptc:Urgency", 10 },
    { "iptc:ObjectCycle#", 75 }, // "#": the letter itself, not its meaning
    { "iptc:FixtureIdentifier", 22 },
    { "iptc:OriginatingProgram", 65 },
    { "iptc:ProgramVersion", 70 },
    { "iptc:LocalCaption", 121 },
    { "iptc:ContentLocationCode", 26 },
    { "iptc:ImageType", 130 },
    { "iptc:SubjectReference", 12 },
    { "xmp:description", 120 },
    { "xmp:creator", 80 },
    { "xmp:rights", 116 },
    { "xmp:title", 5 },
    { "xmp:AuthorsPosition", 85 },
    { "xmp:CaptionWriter", 122 },
    { "xmp:City", 90 },
    { "xmp:Country", 101 },
    { "xmp:Credit", 110 },
    { "xmp:Headline", 105 },
    { "xmp:Instructions", 40 },
    { "xmp:Source", 115 },
    { "xmp:State", 95 },
    { "xmp:CountryCode", 100 },
    { "xmp:Location", 92 },
};

// The namespaces as ExifTool calls them. A tag without its group would go to EXIF or IPTC, if those have one of
// that name.
static const std::pair<const char *, const char *> xmpGroups[] = {
    { "dc", "XMP-dc" },
    { "xmp", "XMP-xmp" },
    { "xmpRights", "XMP-xmpRights" },
    { "photoshop", "XMP-photoshop" },
    { "Iptc4xmpCore", "XMP-iptcCore" },
    { "Iptc4xmpExt", "XMP-iptcExt" },
};

// Compared with the last part of the key alone: "Iptc4xmpCore.CiAdrCity" becomes
// "XMP-iptcCore:CreatorCity".
static const std::pair<const char *, const char *> contactTags[] = {
    { "CiAdrCity", "CreatorCity" },
    { "CiAdrCtry", "CreatorCountry" },
    { "CiAdrExtadr", "CreatorAddress" },
    { "CiAdrPcode", "CreatorPostalCode" },
    { "CiAdrRegion", "CreatorRegion" },
    { "CiEmailWork", "CreatorWorkEmail" },
    { "CiTelWork", "CreatorWorkTelephone" },
    { "CiUrlWork", "CreatorWorkURL" },
};

// ExifTool knows these in structures alone.
static const char *const keysWithoutTag[]
    = { "Iptc4xmpExt.Sublocation", "Iptc4xmpExt.City", "Iptc4xmpExt.ProvinceState", "Iptc4xmpExt.CountryName" };

// "XMP-dc:title" for "dc.title"; empty when ExifTool has no tag for the key.
static QString tagOfXmpKey(const QString &key)
{
    // Has to come before the groups, whose prefix "Iptc4xmpExt" would otherwise make
    // "XMP-iptcExt:City" of such a key.
    if (std::find(std::begin(keysWithoutTag), std::end(keysWithoutTag), key) != std::end(keysWithoutTag))
        return {};
    const QString prefix = key.section('.', 0, 0), name = key.section('.', -1);
    // Also before the groups, which would put the field's own name behind "XMP-iptcCore:".
    for (const auto &[field, tag] : contactTags) {
        if (name == QLatin1String(field))
            return QStringLiteral("XMP-iptcCore:") + tag;
    }
    for (const auto &[known, group] : xmpGroups) {
        if (prefix == QLatin1String(known))
            return QLatin1String(group) + QLatin1Char(':') + name;
    }
    return {};
}

static QString quoted(const QString &text)
{
    QString escaped;
    for (const QChar character : text) {
        if (character == '"' || character == '\\')
            escaped += '\\';
        escaped += character < ' ' ? QString::asprintf("\\u%04x", character.unicode()) : QString(character);
    }
    return '"' + escaped + '"';
}

// With the option "-f" the value "-" deletes a tag.
static const QLatin1String deletion("-");

static QString member(const QString &tag, const QString &text)
{
    // importJson() counts members by the ": " and deletions by the comma at the end, so this form
    // must stay the same: an empty city gives "iptc:City": "-", and a line feed.
    return quoted(tag) + ": " + quoted(text.isEmpty() ? QString(deletion) : text) + ",\n";
}

static QString member(const QString &tag, QStringList items)
{
    // An empty array would not say that the tag should go, so this takes the same way as an empty
    // text.
    if (items.isEmpty())
        return member(tag, QString());
    for (QString &item : items)
        item = quoted(item);
    return quoted(tag) + ": [" + items.join(',') + "],\n";
}

static bool importJson(const QString &path, const QString &members, const QStringList &options)
{
    const QByteArray document = "[{\n" + members.toUtf8() + "}]\n";
    QTemporaryFile file;
    // Flushed, because another process reads the file by its name. The object must also outlive
    // the call of ExifTool, since its destructor deletes the file.
    if (!file.open() || file.write(document) != document.size() || !file.flush())
        return false;

    QStringList arguments;
    // Without this option ExifTool keeps the former file beside the new one.
    if (!AppSettings::instance()->lotherBackup)
        arguments << "-overwrite_original";
    arguments << "-charset"
              << "UTF8" << options << "-j=" + file.fileName();
    QByteArray reply = ExifTool::runArgs(path, arguments);
    reply += ExifTool::instance()->errorOutput(); // with "-j=" the summary comes there
    // A file that has no place for a value stays as it was, which is right only when all of them were to go.
    const bool onlyRemoves = members.count(": ") == members.count(": " + quoted(deletion) + ',');
    // Success of the process alone isn't enough. With two members "-" the counts are 2 and 2, and
    // an unchanged file is fine; with "-" and "x" they are 2 and 1, and only an updated file will
    // do. A ": " inside a value can only raise the first count, which makes the test stricter.
    return ExifTool::instance()->succeeded()
        && (reply.contains("1 image files updated") || (onlyRemoves && reply.contains("1 image files unchanged")));
}

static QString keywordMembers(const QStringList &keywords)
{
    QStringList leaves;
    // "Places|Paris" gives "Paris", and "Family|" gives "Family", as the empty part after the last
    // '|' is skipped.
    for (const QString &keyword : keywords)
        leaves.append(keyword.section('|', -1, -1, QString::SectionSkipEmpty));
    leaves.removeAll(QString());
    // "France|Paris" and "Texas|Paris" share one flat word, while the hierarchical tag keeps both
    // paths.
    leaves.removeDuplicates();
    return member("XMP-dc:Subject", leaves) + member("XMP-lr:HierarchicalSubject", keywords);
}

bool writeIptcWithExifTool(const QString &path, const ZOV_IPTC *record)
{
    // Both records are compared in UTF-8; otherwise the same text in two character sets would
    // count as a change.
    IptcRecord utf8(*record), old;
    convertIptcRecordCharset(&utf8, IptcUtf8);
    readIptcRecord(readEmbeddedMetadata(path).blocks, &old, IptcUtf8);
    const auto texts = [&](int dataset) {
        QStringList list;
        for (const QByteArray &value : iptcValues(&utf8, dataset))
            list.append(QString::fromUtf8(value));
        return list;
    };
    // What stays must not empty its XMP twin, which may say more.
    const auto isChanged = [&](int dataset) { return iptcValues(&utf8, dataset) != iptcValues(&old, dataset); };

    QString members;
    for (const auto &row : iptcTags) {
        // A dataset that has lost its value gives an empty text here, and so deletes its tags.
        if (isChanged(row.dataset))
            members += member(row.tag, texts(row.dataset).value(0));
    }
    if (isChanged(IptcSupplementalCategories))
        members += member("iptc:SupplementalCategories", texts(IptcSupplementalCategories));
    if (isChanged(IptcKeywords)) {
        const QStringList keywords = texts(IptcKeywords);
        // The IPTC tag takes the keywords as they are; the XMP tags get the leaves and the paths
        // from the same list.
        members += member("iptc:keywords", keywords) + keywordMembers(keywords);
    }
    if (isChanged(IptcContentLocationName))
        members += member("iptc:ContentLocationName", texts(IptcContentLocationName));
    if (isChanged(IptcContact))
        members += member("iptc:contact", texts(IptcContact));
    // "ESC % G" marks the IPTC texts as UTF-8, which they are by now.
    return importJson(path, members, { "-f", "-IPTC:CodedCharacterSet=ESC % G" });
}

// "stArea:x" is "X" there, and "mwg-rs:Name" is "Name".
static QString regionFieldName(const QString &field)
{
    const QString name = field.section(':', -1);
    return name.left(1).toUpper() + name.mid(1);
}

// Region fields belong into one structure, which ExifTool replaces as a whole: it goes when no value is left.
static QString regionMember(const QVariantMap &fields)
{
    // Captures the region's number, "Area" if the field lies in one, and the field.
    // "mwg-rs.Regions/mwg-rs:RegionList[2]/mwg-rs:Area/stArea:x" gives 2, "Area" and "stArea:x".
    // Dimensions have no number, which reads as 0; XMP counts array items from 1, so that place is
    // free.
    static const QRegularExpression place(
        "^[^/]+/mwg-rs:(?:RegionList\\[(\\d+)\\]/(?:mwg-rs:(Area)/)?|AppliedToDimensions/)(.+)$");
    QMap<int, QJsonObject> regions; // by number; 0 holds the dimensions
    for (auto field = fields.begin(); field != fields.end(); ++field) {
        const QRegularExpressionMatch match = place.match(field.key());
        if (!match.hasMatch() || field->toString().isEmpty())
            continue;
        // operator[] creates the region, so it must come after the check for empty values: an
        // entry without any would keep the structure from being deleted.
        QJsonObject &region = regions[match.captured(1).toInt()];
        const QString name = regionFieldName(match.captured(3));
        if (match.captured(2).isEmpty()) {
            region.insert(name, field->toString());
            continue;
        }
        // value() returns a copy, so the area has to be put back after each field.
        QJsonObject area = region.value("Area").toObject();
        area.insert(name, field->toString());
        region.insert("Area", area);
    }
    const QString tag = "XMP-mwg-rs:RegionInfo";
    if (regions.isEmpty())
        return member(tag, QString());
    // Taken out first, so that the loop below sees only regions. The map sorts them by number, and
    // gaps close: regions 1 and 3 become the first and second item.
    const QJsonObject dimensions = regions.take(0);
    QJsonArray list;
    for (const QJsonObject &region : qAsConst(regions))
        list.append(region);
    const QJsonObject info{ { "AppliedToDimensions", dimensions }, { "RegionList", list } };
    // Not quoted, since this value is an object and toJson() has escaped its texts already.
    return quoted(tag) + ": " + QString::fromUtf8(QJsonDocument(info).toJson(QJsonDocument::Compact)) + ",\n";
}

bool writeXmpFieldsWithExifTool(const QString &path, const QVariantMap &fields)
{
    QString members;
    QVariantMap regionFields;
    QStringList options{ "-f" };
    for (auto field = fields.begin(); field != fields.end(); ++field) {
        const QString tag = tagOfXmpKey(field.key()), text = field->toString();
        // Handled before the check for an empty tag, as are the regions: neither depends on what
        // tagOfXmpKey() returns.
        if (field.key() == allKeywordsKey) {
            members += keywordMembers(field->toStringList());
            continue;
        }
        if (field.key().startsWith("mwg-rs.Regions")) {
            regionFields.insert(field.key(), *field);
            continue;
        }
        if (tag.isEmpty()) {
            // Nothing has been written yet, so a refusal leaves the file as it was. An empty value
            // loses nothing and is passed over.
            if (!field->toStringList().join(QString()).isEmpty())
                return false; // it would be lost without a word
            continue;
        }
        // Must come first: toString() gives an empty text for a list of several items, which would
        // delete the tag. For a list of one it gives the item, so that goes on as a plain text.
        if (field->toStringList().size() > 1)
            members += member(tag, field->toStringList());
        else if (text == dateTakenPlaceholder)
            options.prepend("-XMP-xmp:CreateDate<EXIF:CreateDate");
        else
            members += member(tag, text);
    }
    if (!regionFields.isEmpty())
        members += regionMember(regionFields);
    // Each field with the placeholder has added the same option; once is enough.
    options.removeDuplicates();
    return importJson(path, members, options);
}
