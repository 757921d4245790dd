#include "metadata/writing/exiftooljson.h"

#include "core/appsettings.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/iptc/iptcrecord.h"
#include "metadata/writing/xmpfields.h"

#include <QTemporaryFile>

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

static const struct {
    const char *key, *tag;
} xmpTags[] = {
    { "Iptc4xmpCore.Location", "Location" },
    { "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCity", "CreatorCity" },
    { "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCtry", "CreatorCountry" },
    { "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrExtadr", "CreatorAddress" },
    { "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrPcode", "CreatorPostalCode" },
    { "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrRegion", "CreatorRegion" },
    { "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiEmailWork", "CreatorWorkEmail" },
    { "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiTelWork", "CreatorWorkTelephone" },
    { "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiUrlWork", "CreatorWorkURL" },
    { "Iptc4xmpExt.Event", "Event" },
    { "Iptc4xmpExt.OrganisationInImageCode", "OrganisationInImageCode" },
    { "Iptc4xmpExt.OrganisationInImageName", "OrganisationInImageName" },
    { "Iptc4xmpExt.PersonInImage", "PersonInImage" },
    { "dc.creator", "Creator" },
    { "dc.description", "Description" },
    { "dc.rights", "Rights" },
    { "dc.title", "Title" },
    { "HierarchicalKeyword", "Subject" },
    { "photoshop.AuthorsPosition", "AuthorsPosition" },
    { "photoshop.CaptionWriter", "CaptionWriter" },
    { "photoshop.City", "City" },
    { "photoshop.Country", "Country" },
    { "photoshop.Credit", "Credit" },
    { "photoshop.Headline", "Headline" },
    { "photoshop.Instructions", "Instructions" },
    { "photoshop.Source", "XMP:Source" },
    { "photoshop.State", "State" },
    { "photoshop.TransmissionReference", "TransmissionReference" },
    { "photoshop.Urgency", "Urgency" },
    { "xmp.ModifyDate", "ModifyDate" },
    { "xmp.Rating", "Rating" },
    { "xmpRights.Marked", "Marked" },
    { "xmpRights.WebStatement", "WebStatement" },
};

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

static QString member(const QString &tag, const QString &text)
{
    return quoted(tag) + ": " + quoted(text) + ",\n";
}

static QString member(const QString &tag, QStringList items)
{
    for (QString &item : items)
        item = quoted(item);
    return quoted(tag) + ": [" + items.join(',') + "],\n";
}

static bool importJson(const QString &path, const QString &members, const QStringList &options)
{
    const QByteArray document = "[{\n" + members.toUtf8() + "}]\n";
    QTemporaryFile file;
    if (!file.open() || file.write(document) != document.size() || !file.flush())
        return false;

    QStringList arguments;
    if (!AppSettings::instance()->lotherBackup)
        arguments << "-overwrite_original";
    arguments << "-charset"
              << "UTF8" << options << "-j=" + file.fileName();
    QByteArray reply = ExifTool::runArgs(path, arguments);
    reply += ExifTool::instance()->errorOutput(); // with "-j=" the summary comes there
    return ExifTool::instance()->succeeded()
        && (reply.contains("1 image files updated") || reply.contains("1 image files unchanged"));
}

bool writeIptcWithExifTool(const QString &path, const ZOV_IPTC *record)
{
    IptcRecord utf8(*record);
    convertIptcRecordCharset(&utf8, IptcUtf8);
    const auto texts = [&](int dataset) {
        QStringList list;
        for (const QByteArray &value : iptcValues(&utf8, dataset))
            list.append(QString::fromUtf8(value));
        return list;
    };

    QString members;
    for (const auto &row : iptcTags)
        members += member(row.tag, texts(row.dataset).value(0));
    if (const QString date = texts(IptcDateCreated).value(0); !date.isEmpty())
        members += member("CreateDate", date);
    if (const QString date = texts(IptcReleaseDate).value(0); !date.isEmpty())
        members += member("ModifyDate", date);
    if (const QStringList categories = texts(IptcSupplementalCategories); !categories.isEmpty())
        members += member("iptc:SupplementalCategories", categories);
    if (const QStringList keywords = texts(IptcKeywords); !keywords.isEmpty()) {
        QStringList leaves;
        for (const QString &keyword : keywords)
            leaves.append(keyword.section('|', -1, -1, QString::SectionSkipEmpty));
        leaves.removeAll(QString());
        members += member("iptc:keywords", keywords) + member("xmp:Subject", leaves)
            + member("xmp:hierarchicalSubject", keywords);
    }
    members += member("iptc:contact", texts(IptcContact));
    return importJson(path, members, { "-IPTC:CodedCharacterSet=ESC % G" });
}

bool writeXmpFieldsWithExifTool(const QString &path, const QVariantMap &fields)
{
    QString members;
    QStringList options{ "-f" }; // the value "-" deletes a tag
    for (auto field = fields.begin(); field != fields.end(); ++field) {
        const auto *row = std::find_if(
            std::begin(xmpTags), std::end(xmpTags), [&](const auto &known) { return field.key() == known.key; });
        if (row == std::end(xmpTags))
            continue;
        const QString tag = row->tag, text = field->toString();
        if (field->toStringList().size() > 1)
            members += member(tag, field->toStringList());
        else if (text == dateTakenPlaceholder)
            options.prepend("-XMP-xmp:CreateDate<EXIF:CreateDate");
        else if (text.isEmpty())
            members += member(tag, QStringLiteral("-"));
        else
            members += member(tag, text) + (tag == "XMP:Source" ? member("Source", text) : QString());
    }
    options.removeDuplicates();
    return importJson(path, members, options);
}
