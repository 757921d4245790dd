#include "tools/metadata/files/transferfields.h"

#include "core/appsettings.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/zovfrontend.h"
#include "items/operations/filewriters.h"
#include "items/templates/templateengine.h"
#include "items/templates/templatefieldtable.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/iptc/iptcblocks.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/xmpmetadata.h"

#include <QRegularExpression>

#include <optional>

// clang-format off
const QList<TransferField> transferFields = {
    { QT_TRANSLATE_NOOP("Info", "Annotation"), "description", nullptr, "Info" },
    { QT_TRANSLATE_NOOP("Info", "Comment"), "comment", "comment", "Info" },
    { "IPTC-IIM", nullptr, nullptr, nullptr },
    { QT_TRANSLATE_NOOP("InfoIptc", "Caption"), "IPTC:Caption", "iptc:Caption-Abstract", "InfoIptc", 120 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Caption writer"), "IPTC:Caption Writer", "iptc:Writer-Editor", "InfoIptc", 122 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Byline"), "IPTC:Byline", "iptc:By-line", "InfoIptc", 80 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Byline title"), "IPTC:Byline Title", "iptc:By-lineTitle", "InfoIptc", 85 },
    { QT_TRANSLATE_NOOP("InfoIptc", "City"), "IPTC:City", "iptc:City", "InfoIptc", 90 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Copyright"), "IPTC:Copyright", "iptc:CopyrightNotice", "InfoIptc", 116 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Contact"), "IPTC:Contact", "iptc:Contact", "InfoIptc", 118 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Content location"), "IPTC:Content Location", "iptc:ContentLocationName", "InfoIptc", 27 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Content location code"), "IPTC:Content Loc. Code", "iptc:ContentLocationCode", "InfoIptc", 26 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Country"), "IPTC:Country", "iptc:Country-PrimaryLocationName", "InfoIptc", 101 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Country code"), "IPTC:Country Code", "iptc:Country-PrimaryLocationCode", "InfoIptc", 100 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Credit"), "IPTC:Credit", "iptc:Credit", "InfoIptc", 110 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Document title"), "IPTC:Object Name", "iptc:ObjectName", "InfoIptc", 5 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Edit status"), "IPTC:Edit Status", "iptc:EditStatus", "InfoIptc", 7 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Headline"), "IPTC:Headline", "iptc:Headline", "InfoIptc", 105 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Job ID"), "IPTC:Job ID", "iptc:FixtureIdentifier", "InfoIptc", 22 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Keywords"), "IPTC:Keywords", "iptc:keywords", "InfoIptc", 25 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Location"), "IPTC:Location", "iptc:Sub-location", "InfoIptc", 92 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Object cycle"), "IPTC:Object Cycle", "iptc:ObjectCycle#", "InfoIptc", 75 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Original tr. ref."), "IPTC:Original Trans. ref.", "iptc:OriginalTransmissionReference", "InfoIptc", 103 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Priority"), "IPTC:Urgency", "iptc:Urgency", "InfoIptc", 10 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Program"), "IPTC:Program", "iptc:OriginatingProgram", "InfoIptc", 65 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Program version"), "IPTC:Program Version", "iptc:ProgramVersion", "InfoIptc", 70 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Source"), "IPTC:Source", "iptc:Source", "InfoIptc", 115 },
    { QT_TRANSLATE_NOOP("InfoIptc", "Special instructions"), "IPTC:Special Inst.", "iptc:SpecialInstructions", "InfoIptc", 40 },
    { QT_TRANSLATE_NOOP("InfoIptc", "State"), "IPTC:State", "iptc:Province-State", "InfoIptc", 95 },
    { "EXIF", nullptr, nullptr, nullptr },
    { QT_TRANSLATE_NOOP("InfoExif", "Artist"), "EXIF:artist", "exif:artist", "InfoExif" },
    { QT_TRANSLATE_NOOP("InfoExif", "Copyright"), "EXIF:copyright", "exif:copyright", "InfoExif" },
    { QT_TRANSLATE_NOOP("InfoExif", "Date taken"), "EXIF:Date Taken", "exif:DateTimeOriginal", "InfoExif" },
    { QT_TRANSLATE_NOOP("InfoExif", "Date digitized"), "EXIF:Date Digitized", "exif:CreateDate", "InfoExif" },
    { QT_TRANSLATE_NOOP("InfoExif", "Date modified"), "EXIF:Date Modified", "exif:ModifyDate", "InfoExif" },
    { QT_TRANSLATE_NOOP("InfoExif", "Software"), "EXIF:software", "exif:software", "InfoExif" },
    { QT_TRANSLATE_NOOP("InfoExif", "User comment"), "EXIF:user_comment", "exif:usercomment", "InfoExif" },
    { QT_TRANSLATE_NOOP("InfoExif", "XP Title"), "EXIF:XPTitle", "exif:xptitle", "InfoExif" },
    { QT_TRANSLATE_NOOP("InfoExif", "XP Comment"), "EXIF:XPComment", "exif:xpcomment", "InfoExif" },
    { QT_TRANSLATE_NOOP("InfoExif", "XP Author"), "EXIF:XPAuthor", "exif:xpauthor", "InfoExif" },
    { "XMP", nullptr, nullptr, nullptr },
    { QT_TRANSLATE_NOOP("InfoIptc", "Creator"), "XMP:creator", "xmp:creator", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Description"), "XMP:description", "xmp:description", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Copyright"), "XMP:rights", "xmp:rights", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Subject"), "XMP:subject", "xmp:subject", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Title"), "XMP:title", "xmp:title", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Authors position"), "XMP:AuthorsPosition", "xmp:AuthorsPosition", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Caption writer"), "XMP:CaptionWriter", "xmp:CaptionWriter", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "City"), "XMP:City", "xmp:City", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Country"), "XMP:Country", "xmp:Country", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Credit"), "XMP:Credit", "xmp:Credit", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Headline"), "XMP:Headline", "xmp:Headline", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Instructions"), "XMP:Instructions", "xmp:Instructions", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "Source"), "XMP:Source", "xmp:Source", "InfoIptc" },
    { QT_TRANSLATE_NOOP("InfoIptc", "State"), "XMP:State", "xmp:State", "InfoIptc" },
};
// clang-format on

const TransferField *findTransferField(const QString &name)
{
    const auto row = std::find_if(transferFields.begin(), transferFields.end(),
        [&](const TransferField &field) { return field.name && name == field.name; });
    return row == transferFields.end() ? nullptr : &*row;
}

bool isDateField(const TransferField &field)
{
    return field.name && QByteArray(field.name).startsWith("EXIF:Date ");
}

// An argument of ExifTool is one line, so line breaks travel as entities; then an ampersand must, too.
static QString withEntities(QString text)
{
    return text.replace('&', "&amp;").replace('\n', "&#xa;").replace('\r', "&#xd;");
}

static bool takesItems(const TransferField &field)
{
    return isIptcListDataset(field.dataset) || !qstrcmp(field.tag, "xmp:creator") || !qstrcmp(field.tag, "xmp:subject");
}

// The items of the list that a placeholder names, when nothing stands beside it: "Lyon, Rhone" is one place.
static std::optional<QStringList> storedItems(const QString &source, const ZOV_METADATA_BLOCK *blocks)
{
    static const QRegularExpression lonePlaceholder(R"(^\s*\{([^{}]+)\}\s*$)");
    const TemplateField *field = findTemplateField(lonePlaceholder.match(source).captured(1));
    if (field && field->xmpPath)
        return XmpMetadata(blocks).values(field->xmpPath);
    if (!field || !isIptcField(field->id) || (!isIptcListDataset(field->tag) && field->tag != IptcByline))
        return std::nullopt;
    return shownIptcTexts(blocks, field->tag);
}

// Only what the user has typed is split at commas.
static QStringList itemsOf(const QString &source, const TemplateData &context)
{
    static const QRegularExpression commaOutsideBraces(R"(,\s(?![^{}]*\}))");
    QStringList items;
    for (const QString &part : source.split(commaOutsideBraces)) {
        QString text;
        if (const auto stored = storedItems(part, context.metadataList()))
            items += *stored;
        else if (expandTemplateString(part, text, context); !text.isEmpty())
            items.append(text);
    }
    return items;
}

// As "dc.title" for the tag "xmp:title"
static QString xmpKeyOf(const QString &tag)
{
    static const QStringList dublinCore{ "creator", "description", "rights", "subject", "title" };
    const QString name = tag.section(':', 1);
    return (dublinCore.contains(name) ? "dc." : "photoshop.") + name;
}

namespace {

// What the user wants transferred into one file, by the place where it goes.
struct TransferTexts {
    bool apply(ZOV_METADATA_BLOCK **blocks) const;

    QMap<int, QByteArrayList> iptc; // by dataset
    QVariantMap xmp;
    QStringList assignments; // to ExifTool's tags
};

} // namespace

bool TransferTexts::apply(ZOV_METADATA_BLOCK **blocks) const
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    IptcRecord record;
    readIptcRecord(*blocks, &record, IptcUtf8);
    record.utf8 = 1;
    for (auto dataset = iptc.begin(); dataset != iptc.end(); ++dataset)
        setIptcValues(&record, dataset.key(), *dataset);
    return applyXmpFields(blocks, xmp, 0, options)
        && (iptc.isEmpty() || storeIptcAlone(blocks, &record, options.utf8Save));
}

static TransferTexts textsFor(const QString &path, const QList<TransferEntry> &entries, const TemplateData &context,
    DescriptionFile &descriptions)
{
    TransferTexts result;
    for (const TransferEntry &entry : entries) {
        QStringList texts(entry.source);
        const bool isByline = entry.field->dataset == IptcByline;
        if (takesItems(*entry.field))
            texts = itemsOf(entry.source, context);
        else if (const auto authors = isByline ? storedItems(entry.source, context.metadataList()) : std::nullopt)
            texts = *authors;
        else if (!isDateField(*entry.field))
            expandTemplateString(entry.source, texts.first(), context);
        // A photo that lacks what is to be transferred keeps what it has. The comma of "{City}, {Country}" is no text.
        static const QRegularExpression letter(R"([^\s\p{P}\p{Sm}])");
        if (entry.source.contains('{') && !texts.join(QString()).contains(letter))
            continue;
        const QString tag = QString::fromLatin1(entry.field->tag);
        if (entry.field->dataset) {
            QByteArrayList &values = result.iptc[entry.field->dataset];
            if (!isIptcListDataset(entry.field->dataset))
                values.clear();
            for (const QString &value : qAsConst(texts))
                values.append(value.toUtf8());
        } else if (tag.startsWith("xmp:")) {
            result.xmp.insert(xmpKeyOf(tag), texts);
        } else if (!tag.isEmpty()) {
            for (const QString &text : texts.isEmpty() ? QStringList(QString()) : texts)
                result.assignments.append('-' + tag + '=' + withEntities(text));
        } else {
            descriptions.setDescription(path, texts.first());
        }
    }
    return result;
}

Written transferFile(
    const QString &path, const QList<TransferEntry> &entries, DescriptionFile &descriptions, QStringList *withoutIptc)
{
    ZovFileInfo file;
    if (!ZOV::loadInfo(path, file, true))
        return Written::Failed;
    TemplateData context = TemplateData::forMetadataOf(path, &file.info);
    context.flags |= TemplateData::HasAnnotation;
    context.annotation = descriptions.description(path);
    TransferTexts texts = textsFor(path, entries, context, descriptions);

    Written written = Written::Nothing;
    if (!texts.assignments.isEmpty()) {
        ExifTool *tool = ExifTool::instance();
        tool->writeTags(path, texts.assignments, false, true);
        written = tool->succeeded() ? Written::Metadata : Written::Failed;
    }
    if (written == Written::Failed || (texts.iptc.isEmpty() && texts.xmp.isEmpty()))
        return written;
    const auto write = [&] {
        return writeIntoFile(
            path, [&](ZOV_METADATA_BLOCK **blocks) { return texts.apply(blocks); },
            AppSettings::instance()->metaKeepDate);
    };
    if (write() != Written::Failed)
        return Written::Metadata;
    // Many formats have no room for IPTC data.
    const bool hasOthers = std::any_of(
        entries.begin(), entries.end(), [](const TransferEntry &entry) { return entry.field->dataset == 0; });
    texts.iptc.clear();
    if (!hasOthers || write() == Written::Failed)
        return Written::Failed;
    withoutIptc->append(path);
    return Written::Metadata;
}
