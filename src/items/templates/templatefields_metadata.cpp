// The fields that come from a picture's metadata blocks.
#include "items/templates/templatefields.h"

#include "items/templates/openlocationcode.h"
#include "items/templates/templateengine.h"
#include "items/templates/templatefilecache.h"
#include "metadata/exif/exiftext.h"
#include "metadata/exif/mylensid.h"
#include "metadata/icc/iccprofiletexts.h"
#include "metadata/metadatablocks.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/xmpmetadata.h"
#include "platform/text.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

#include <ctime>
#include <optional>

namespace {

enum ExifTag {
    GpsLatitudeRef = 1,
    GpsLatitude = 2,
    GpsLongitudeRef = 3,
    GpsLongitude = 4,
    Make = 271,
    Model = 272,
    LensModel = 42036
};

template <class Visitor>
void forEachExifEntry(const ZOV_METADATA_BLOCK *blocks, Visitor visit)
{
    const ParsedExif exif = parseExif(blocks);
    for (int i = 0; exif && i < exif->count; ++i) {
        const ZOV_EXIF_DIRECTORY &directory = exif->directories[i];
        for (int k = 0; k < directory.count; ++k)
            visit(directory.kind, directory.entries[k]);
    }
}

std::optional<double> degreesOf(const QString &text)
{
    static const QRegularExpression form(QStringLiteral(R"(^([\d.]+)°\s*([\d.]+)'\s*([\d.]+))"));
    const QRegularExpressionMatch match = form.match(text);
    if (!match.hasMatch())
        return std::nullopt;
    return match.captured(1).toDouble() + match.captured(2).toDouble() / 60 + match.captured(3).toDouble() / 3600;
}

struct ExifDates {
    explicit ExifDates(const TemplateData &data)
    {
        if (const ZOV_METADATA_BLOCK *blocks = data.metadataList())
            present = zovExifGetDates(blocks, &taken, &digitized, &modified);
    }

    // Empty when that date is not there.
    QString text(int which, const QString &format, int keepSlash) const
    {
        const tm &date = which == ZOV_EXIF_DATE_TAKEN ? taken : which == ZOV_EXIF_DATE_DIGITIZED ? digitized : modified;
        QString result;
        if (present & which) {
            formatTemplateDateParts(result, date.tm_year + 1900, date.tm_mon + 1, date.tm_mday,
                QTime(date.tm_hour, date.tm_min, date.tm_sec), format, keepSlash);
        }
        return result;
    }

    int present = 0;
    tm taken = {}, digitized = {}, modified = {};
};

QString xmpDateText(const TemplateData &data, bool created, const QString &format, int keepSlash)
{
    const QString value = templateXmpField(data, created ? "xmp.CreateDate" : "xmp.ModifyDate");
    QString text;
    if (!value.isEmpty())
        formatTemplateDate(text, QDateTime::fromString(value, Qt::ISODate), format, keepSlash);
    return text;
}

QByteArray textChunk(const TemplateData &data, const QByteArrayList &keys)
{
    const QByteArrayList texts = blockView(data.metadataList(), ZOV_BLOCK_TEXT_PAIRS).mid(4).split('\0');
    for (int i = 0; i + 1 < texts.size(); i += 2) {
        if (keys.contains(texts[i]))
            return texts[i + 1];
    }
    return QByteArray();
}

// Qt's parser limits the depth, and with it this recursion.
QString findJsonKey(const QJsonValue &value, const QString &key)
{
    QJsonArray children = value.toArray();
    const QJsonObject object = value.toObject();
    if (const QJsonValue member = object.value(key); !member.isUndefined())
        return member.isDouble() ? member.toVariant().toString() : member.toString();
    for (const QJsonValue &member : object)
        children.append(member);

    QStringList found;
    for (const QJsonValue &child : qAsConst(children)) {
        if (const QString text = findJsonKey(child, key); !text.isEmpty())
            found.append(text);
    }
    return found.join(';');
}

} // namespace

QString templateExifField(int id, int tag, int directories, const TemplateData &data)
{
    const ZOV_METADATA_BLOCK *blocks = data.metadataList();
    if (!blocks)
        return QString();
    QString text = exifTagDisplayText(blocks, directories, tag);

    const bool isCoordinate = directories & ZOV_IFD_GPS && (tag == GpsLatitude || tag == GpsLongitude);
    if (id == FieldExifLatitudeValue || id == FieldExifLongitudeValue || (isCoordinate && !data.gpsText)) {
        if (const auto degrees = degreesOf(text))
            return QString::number(*degrees, 'f', 5);
    }
    if (text.isEmpty() && directories & ZOV_IFD_MAKER_NOTES) {
        forEachExifEntry(blocks, [&](int kind, const ZOV_EXIF_ENTRY &entry) {
            if (kind & ZOV_IFD_MAKER_NOTES && entry.tag == tag && text.isEmpty())
                text = platform::textFromLocal(entry.value);
        });
    }
    return text;
}

QString templateExifDate(int id, const QString &format, const TemplateData &data)
{
    const ExifDates dates(data);
    if (!dates.present)
        return id == FieldExifDateDigitized ? QString()
                                            : xmpDateText(data, id == FieldExifDateTaken, format, data.keepSlash);
    const int wanted = id == FieldExifDate ? ZOV_EXIF_DATE_MODIFIED
        : id == FieldExifDateDigitized     ? ZOV_EXIF_DATE_DIGITIZED
                                           : ZOV_EXIF_DATE_TAKEN;
    return dates.text(dates.present & wanted ? wanted : ZOV_EXIF_DATE_TAKEN, format, data.keepSlash);
}

QString templateMetaDate(int id, const QString &format, int keepSlash, const TemplateData &data)
{
    const bool created = id == FieldMetaCreateDate;
    QString text = ExifDates(data).text(created ? ZOV_EXIF_DATE_TAKEN : ZOV_EXIF_DATE_MODIFIED, format, keepSlash);
    if (text.isEmpty())
        text = xmpDateText(data, created, format, keepSlash);
    if (text.isEmpty())
        formatTemplateDate(
            text, data.fileDate(created ? TemplateData::Created : TemplateData::Modified), format, keepSlash);
    return text;
}

QString templateLocationCode(const TemplateData &data)
{
    const ZOV_METADATA_BLOCK *blocks = data.metadataList();
    const auto gpsText = [&](int tag) { return exifTagDisplayText(blocks, ZOV_IFD_GPS, tag); };
    const auto latitude = degreesOf(gpsText(GpsLatitude)), longitude = degreesOf(gpsText(GpsLongitude));
    if (!latitude || !longitude)
        return QString();
    return encodeOpenLocationCodeDefault(gpsText(GpsLatitudeRef).startsWith('S') ? -*latitude : *latitude,
        gpsText(GpsLongitudeRef).startsWith('W') ? -*longitude : *longitude);
}

QString templateLensId(const TemplateData &data)
{
    QString make, model, lens;
    forEachExifEntry(data.metadataList(), [&](int kind, const ZOV_EXIF_ENTRY &entry) {
        if (!entry.value || !*entry.value)
            return;
        if (kind == ZOV_IFD_MAIN && entry.tag == Make)
            make = platform::textFromLocal(entry.value);
        else if (kind == ZOV_IFD_MAIN && entry.tag == Model)
            model = platform::textFromLocal(entry.value);
        else if (kind == ZOV_IFD_EXIF && entry.tag == LensModel)
            lens = make + ' ' + platform::textFromLocal(entry.value);
        else if (kind == ZOV_IFD_MAKER_NOTES && !model.isEmpty() && qstricmp(entry.label, "LensID") == 0)
            lens = MyLensID::instance()->lensNames(model, platform::textFromLocal(entry.value)).value(0, lens);
    });
    return lens;
}

QString templateIptcField(int id, int dataset, const TemplateData &data)
{
    const QString text = shownIptcTexts(data.metadataList(), dataset).join(';');
    if (id != FieldIptcKeywords && id != FieldIptcSupplementalCategories)
        return text;
    QStringList items = QString(text).replace(';', ", ").split(", ");
    items.sort(Qt::CaseInsensitive);
    return items.join(", ");
}

QString templateXmpField(const TemplateData &data, const QString &property)
{
    if (data.fileCache)
        return data.fileCache->xmpValue(data.path, property);
    const ZOV_METADATA_BLOCK *blocks = data.metadataList();
    return zovHasMetadataBlock(blocks, ZOV_BLOCK_XMP) ? XmpMetadata(blocks).value(property.toUtf8()) : QString();
}

QString templateColorProfile(const TemplateData &data)
{
    const ZOV_METADATA_BLOCK *blocks = data.metadataList();
    if (const QByteArray stored = blockView(blocks, ZOV_BLOCK_ICC_DESCRIPTION); stored.size() > 4)
        return platform::textFromLocal(stored.mid(4).constData());
    return readIccProfileTexts(blocks).value_or(IccProfileTexts()).description;
}

QString templateAiParameterField(const TemplateData &data, const QString &key, bool parameters)
{
    const QString text = QString::fromLatin1(
        textChunk(data, parameters ? QByteArrayList{ "parameters" } : QByteArrayList{ "prompt", "invokeai_metadata" }));
    if (key.isEmpty() || text.isEmpty())
        return text;
    if (parameters) {
        const QString name = QRegularExpression::escape(key).replace("\\ ", "\\s");
        return QRegularExpression(name + R"(:\s([^,]+)(?:,|$))").match(text).captured(1);
    }
    const QJsonDocument json = QJsonDocument::fromJson(text.toUtf8());
    return findJsonKey(json.isArray() ? QJsonValue(json.array()) : QJsonValue(json.object()), key);
}
