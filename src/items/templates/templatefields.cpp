#include "items/templates/templatefields.h"

#include "catalog/cdb.h"
#include "core/displaytext.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "core/textcodecs.h"
#include "items/templates/templateengine.h"
#include "items/templates/templatefilecache.h"
#include "libzov/core/zov.h"
#include "platform/paths.h"

namespace {

QString baseName(const TemplateData &data)
{
    return fileNamePart(data.flags & TemplateData::IsFolder ? 1 : 0, fileNameOfPath(data.path));
}

QString lastNumber(const QString &name)
{
    const auto isDigit = [](QChar c) { return c >= '0' && c <= '9'; };
    const auto last = std::find_if(name.rbegin(), name.rend(), isDigit);
    const auto beforeFirst = std::find_if_not(last, name.rend(), isDigit);
    return QString(beforeFirst.base(), int(beforeFirst - last));
}

QString folderName(const QString &path)
{
    QString folder = folderOfPath(path);
    folder.chop(1);
    return folder.contains('/') ? fileNameOfPath(folder) : QString();
}

QString fileType(const QString &name)
{
    const int dot = name.lastIndexOf('.');
    return dot < 0 ? QString() : name.mid(dot + 1).toUpper();
}

QString dateText(const QDateTime &date, const QString &format, const TemplateData &data)
{
    QString text;
    formatTemplateDate(text, date, format, data.keepSlash);
    return text;
}

QString annotation(const TemplateData &data)
{
    if (data.flags & TemplateData::HasAnnotation)
        return data.annotation;
    return data.fileCache ? data.fileCache->annotation(data.path) : QString();
}

QString comment(const TemplateData &data)
{
    const char *bytes = data.rawComment;
    if (!bytes && data.flags & TemplateData::HasCommentText)
        return data.commentText;
    if (const ZOV_FILEINFO *info = bytes ? nullptr : data.imageInfo())
        bytes = info->comment;
    return bytes ? decodeWithCodec(bytes, MyThumbSettings::instance()->commentCodec) : QString();
}

QString ratingField(int id, const TemplateData &data)
{
    const quint32 both = data.effectiveRatingAndLabel();
    const int rating = both & 0xF, label = both >> 8 & 0xFF;
    const MyThumbSettings *settings = MyThumbSettings::instance();
    switch (id) {
    case FieldRating:
        return rating ? settings->ratingNames().value(rating) : QString();
    case FieldColorLabel:
        return label && label < settings->metadataOptions.colorLabels.size() ? settings->labelName(label) : QString();
    default:
        return QString::number(id == FieldRatingNb ? rating : label);
    }
}

QString fileField(int id, const QString &format, const TemplateData &data)
{
    switch (id) {
    case FieldFilename:
        return baseName(data);
    case FieldFilenameWithExt:
        return fileNameOfPath(data.path);
    case FieldFilenameNumber:
        return lastNumber(baseName(data));
    case FieldDirectory:
        return data.nativeSeparators ? platform::nativePath(folderOfPath(data.path)) : folderOfPath(data.path);
    case FieldFolderName:
        return folderName(data.path);
    case FieldFileType:
        return fileType(fileNameOfPath(data.path));
    case FieldAccessedDate:
        return dateText(data.fileDate(TemplateData::Accessed), format, data);
    case FieldCreationDate:
        return dateText(data.fileDate(TemplateData::Created), format, data);
    case FieldModifiedDate:
        return dateText(data.fileDate(TemplateData::Modified), format, data);
    case FieldCurrentDate:
        return dateText(QDateTime::currentDateTime(), format, data);
    case FieldSizeB:
        return QLocale().toString(data.effectiveFileSize());
    case FieldSizeKB:
        return QLocale().toString((data.effectiveFileSize() + 1023) / 1024);
    case FieldSize:
        return data.flags & TemplateData::IsFolder ? QString() : formatFileSize(data.effectiveFileSize());
    case FieldFileSizeText:
        return formatFileSize(data.effectiveFileSize());
    case FieldAnnotation:
        return annotation(data);
    case FieldComment:
        return comment(data);
    case FieldFileIndex:
        if (data.listIndex < 0 || data.listCount < 1)
            return QString();
        return QStringLiteral("%1/%2").arg(data.listIndex + 1).arg(data.listCount);
    case FieldZoom:
        return data.zoom >= 1 ? QString::number(data.zoom) : QString();
    case FieldTagStatus:
        return data.flags & TemplateData::IsTagged ? QStringLiteral("X") : QString();
    case FieldRating:
    case FieldColorLabel:
    case FieldRatingNb:
    case FieldColorLabelNb:
        return ratingField(id, data);
    case FieldCategories:
        return templateCategories(data);
    case FieldOutputFilename:
        return PathParts(data.outputName).baseName;
    case FieldOutputFilenameExt:
        return data.outputName;
    default:
        return templateImageField(id, data);
    }
}

QString fieldValue(const TemplateField &field, const QString &format, const TemplateData &data)
{
    constexpr int usualDirectories = ZOV_IFD_MAIN | ZOV_IFD_EXIF | ZOV_IFD_THUMBNAIL | ZOV_IFD_GPS;
    const int id = field.id;
    switch (id) {
    case FieldExifDate:
    case FieldExifDateTaken:
    case FieldExifDateDigitized:
        return templateExifDate(id, format, data);
    case FieldMetaCreateDate:
    case FieldMetaModifyDate:
        return templateMetaDate(id, format, data.keepSlash, data);
    case FieldExifLocationCode:
        return templateLocationCode(data);
    case FieldMetaLensId:
        return templateLensId(data);
    case FieldColorProfile:
        return templateColorProfile(data);
    case FieldExtraParameters:
    case FieldExtraPrompt:
        return templateAiParameterField(data, format, id == FieldExtraParameters);
    }
    if (isExifField(id))
        return templateExifField(id, field.tag, field.directory ? field.directory : usualDirectories, data);
    if (isIptcField(id))
        return templateIptcField(id, field.tag, data);
    if (isXmpField(id))
        return templateXmpField(data, QString::fromLatin1(field.xmpPath));
    return fileField(id, format, data);
}

int leadingNumber(const QString &text)
{
    return int(std::clamp<long>(strtol(text.toLatin1().constData(), nullptr, 10), INT_MIN + 1, INT_MAX - 1));
}

QString applyValueFormat(QString value, const QString &format)
{
    if (format.startsWith('~')) {
        const int middle = format.indexOf('~', 1);
        return middle > 1 ? value.replace(format.mid(1, middle - 1), format.mid(middle + 1)) : value;
    }
    if (format == QLatin1String("."))
        return value.startsWith('.') ? value : value.left(value.indexOf('.'));
    if (format.startsWith('-'))
        return value.left(qMax(0, leadingNumber(format.mid(1))));

    const int first = leadingNumber(format);
    if (format.endsWith('-'))
        return value.mid(qMax(1, first) - 1);
    if (const int dash = format.indexOf('-'); dash >= 0) {
        const int last = leadingNumber(format.mid(dash + 1));
        if (first < 1 || first > value.size() || last > value.size() || !format[dash + 1].isDigit())
            return value;
        return value.mid(first - 1, qMax(0, last - first + 1));
    }
    if (first <= 0)
        return QString();
    return first <= value.size() ? value.mid(first - 1, 1) : value;
}

bool takesValueFormat(int id)
{
    return !isDateField(id) && id != FieldExtraParameters && id != FieldExtraPrompt && id != FieldIptcCreatedDate
        && id != FieldIptcReleasedDate;
}

// Metadata comes from outside, and must not decide into which folder a file goes.
void makeSafeForFileName(QString &value)
{
    if (value == QLatin1String(".") || value == QLatin1String(".."))
        value.fill('-');
    for (QChar &c : value) {
        if (c == '/' || c.category() == QChar::Other_Control)
            c = '-';
    }
}

} // namespace

void evaluateTemplateField(const TemplateField &field, QString &output, const QString &format, const TemplateData &data)
{
    output = finishTemplateValue(fieldValue(field, format, data), field.id, format, data);
}

QString finishTemplateValue(QString value, int id, const QString &format, const TemplateData &data)
{
    if (value.isEmpty())
        return value;
    if (!format.isEmpty() && takesValueFormat(id))
        value = applyValueFormat(value, format);
    // The slashes of a date format such as "Y/m" are the user's own, and mean subfolders.
    const bool ownSlashes = id == FieldDirectory || (isDateField(id) && format.contains('/'));
    if (data.flags & TemplateData::ForFileName && !ownSlashes)
        makeSafeForFileName(value);
    if (data.flags & TemplateData::EscapeHtml)
        value.replace('<', "&lt;").replace('>', "&gt;").replace('"', "&quot;").replace('\n', "<br>");
    return value;
}

QString templateCategories(const TemplateData &data)
{
    int imageId = data.catalogImageId;
    if (imageId == -1)
        imageId = CDB::instance()->getImageId(data.path);
    if (imageId < 0)
        return QString();
    QStringList labels = CDB::instance()->getImagesTagLabels({ imageId });
    labels.sort(Qt::CaseInsensitive);
    return labels.join(", ");
}
