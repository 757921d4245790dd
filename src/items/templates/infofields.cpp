#include "items/templates/infofields.h"

#include "core/mythumbsettings.h"
#include "items/templates/templateengine.h"
#include "items/templates/templatefields.h"

#include <QListWidget>

namespace {

struct InfoField {
    const char *label;
    int id;
};

// The settings store indexes into this table, so new rows go to its end.
const InfoField infoFields[infoFieldCount] = {
    { QT_TRANSLATE_NOOP("QWidget", "Filename"), FieldFilename },
    { QT_TRANSLATE_NOOP("QWidget", "Filename (with extension)"), FieldFilenameWithExt },
    { QT_TRANSLATE_NOOP("QWidget", "File created date"), FieldCreationDate },
    { QT_TRANSLATE_NOOP("QWidget", "File modified date"), FieldModifiedDate },
    { QT_TRANSLATE_NOOP("QWidget", "File size"), FieldFileSizeText },
    { QT_TRANSLATE_NOOP("QWidget", "Format name"), FieldFormatName },
    { QT_TRANSLATE_NOOP("QWidget", "File type"), FieldFileType },
    { QT_TRANSLATE_NOOP("QWidget", "Image properties"), FieldImageProperties },
    { QT_TRANSLATE_NOOP("QWidget", "Comment"), FieldComment },
    { QT_TRANSLATE_NOOP("QWidget", "Caption"), FieldIptcCaption },
    { QT_TRANSLATE_NOOP("QWidget", "Caption Writer"), FieldIptcCaptionWriter },
    { QT_TRANSLATE_NOOP("QWidget", "Headline"), FieldIptcHeadline },
    { QT_TRANSLATE_NOOP("QWidget", "Special Instruction"), FieldIptcSpecialInstructions },
    { QT_TRANSLATE_NOOP("QWidget", "Keywords"), FieldIptcKeywords },
    { QT_TRANSLATE_NOOP("QWidget", "Categories"), FieldIptcCategory },
    { QT_TRANSLATE_NOOP("QWidget", "Supplemental Categories"), FieldIptcSupplementalCategories },
    { QT_TRANSLATE_NOOP("QWidget", "Copyright"), FieldIptcCopyright },
    { QT_TRANSLATE_NOOP("QWidget", "Byline"), FieldIptcByline },
    { QT_TRANSLATE_NOOP("QWidget", "Byline Title"), FieldIptcBylineTitle },
    { QT_TRANSLATE_NOOP("QWidget", "Credit"), FieldIptcCredit },
    { QT_TRANSLATE_NOOP("QWidget", "Source"), FieldIptcSource },
    { QT_TRANSLATE_NOOP("QWidget", "Edit_Status"), FieldIptcEditStatus },
    { QT_TRANSLATE_NOOP("QWidget", "Priority"), FieldIptcPriority },
    { QT_TRANSLATE_NOOP("QWidget", "Object Cycle"), FieldIptcCycle },
    { QT_TRANSLATE_NOOP("QWidget", "Job ID"), FieldIptcJobId },
    { QT_TRANSLATE_NOOP("QWidget", "Program"), FieldIptcProgram },
    { QT_TRANSLATE_NOOP("QWidget", "Document title"), FieldIptcObjectName },
    { QT_TRANSLATE_NOOP("QWidget", "Date_Created"), FieldIptcCreatedDate },
    { QT_TRANSLATE_NOOP("QWidget", "Release_Date"), FieldIptcReleasedDate },
    { QT_TRANSLATE_NOOP("QWidget", "City"), FieldIptcCity },
    { QT_TRANSLATE_NOOP("QWidget", "Sublocation"), FieldIptcSublocation },
    { QT_TRANSLATE_NOOP("QWidget", "State Province"), FieldIptcState },
    { QT_TRANSLATE_NOOP("QWidget", "Country"), FieldIptcCountry },
    { QT_TRANSLATE_NOOP("QWidget", "Country Code"), FieldIptcCountryCode },
    { QT_TRANSLATE_NOOP("QWidget", "Original Transmission"), FieldIptcTransmissionReference },
    { QT_TRANSLATE_NOOP("QWidget", "Contact"), FieldIptcContact },
    { QT_TRANSLATE_NOOP("QWidget", "Location"), FieldIptcLocation },
    { QT_TRANSLATE_NOOP("QWidget", "Make"), FieldExifMake },
    { QT_TRANSLATE_NOOP("QWidget", "Model"), FieldExifModel },
    { QT_TRANSLATE_NOOP("QWidget", "Date Modified"), FieldExifDate },
    { QT_TRANSLATE_NOOP("QWidget", "Date Taken"), FieldExifDateTaken },
    { QT_TRANSLATE_NOOP("QWidget", "Date Digitized"), FieldExifDateDigitized },
    { QT_TRANSLATE_NOOP("QWidget", "Software"), FieldExifSoftware },
    { QT_TRANSLATE_NOOP("QWidget", "F Number"), FieldExifFNumber },
    { QT_TRANSLATE_NOOP("QWidget", "ISO Value"), FieldExifIso },
    { QT_TRANSLATE_NOOP("QWidget", "Focal Length"), FieldExifFocalLength },
    { QT_TRANSLATE_NOOP("QWidget", "Shutter speed"), FieldExifShutterSpeed },
    { QT_TRANSLATE_NOOP("QWidget", "Aperture"), FieldExifAperture },
    { QT_TRANSLATE_NOOP("QWidget", "Copyright"), FieldExifCopyright },
    { QT_TRANSLATE_NOOP("QWidget", "User Comment"), FieldExifUserComment },
    { QT_TRANSLATE_NOOP("QWidget", "Image Description"), FieldExifImageDescription },
    { QT_TRANSLATE_NOOP("QWidget", "Exposure Time"), FieldExifExposureTime },
    { QT_TRANSLATE_NOOP("QWidget", "Exposure Bias"), FieldExifExposureBias },
    { QT_TRANSLATE_NOOP("QWidget", "Flash"), FieldExifFlash },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 1"), FieldCustomLabel1 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 2"), FieldCustomLabel2 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 3"), FieldCustomLabel3 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 4"), FieldCustomLabel4 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 5"), FieldCustomLabel5 },
    { QT_TRANSLATE_NOOP("QWidget", "Rating + Color Label"), FieldRatingAndLabel },
    { QT_TRANSLATE_NOOP("QWidget", "Color space"), FieldExifColorSpace },
    { QT_TRANSLATE_NOOP("QWidget", "Creator"), FieldXmpCreator },
    { QT_TRANSLATE_NOOP("QWidget", "Description"), FieldXmpDescription },
    { QT_TRANSLATE_NOOP("QWidget", "Rights"), FieldXmpRights },
    { QT_TRANSLATE_NOOP("QWidget", "Subject"), FieldXmpSubject },
    { QT_TRANSLATE_NOOP("QWidget", "Title"), FieldXmpTitle },
    { QT_TRANSLATE_NOOP("QWidget", "AuthorsPosition"), FieldXmpAuthorsPosition },
    { QT_TRANSLATE_NOOP("QWidget", "CaptionWriter"), FieldXmpCaptionWriter },
    { QT_TRANSLATE_NOOP("QWidget", "City"), FieldXmpCity },
    { QT_TRANSLATE_NOOP("QWidget", "Country"), FieldXmpCountry },
    { QT_TRANSLATE_NOOP("QWidget", "Credit"), FieldXmpCredit },
    { QT_TRANSLATE_NOOP("QWidget", "Headline"), FieldXmpHeadline },
    { QT_TRANSLATE_NOOP("QWidget", "Instructions"), FieldXmpInstructions },
    { QT_TRANSLATE_NOOP("QWidget", "Source"), FieldXmpSource },
    { QT_TRANSLATE_NOOP("QWidget", "State"), FieldXmpState },
    { QT_TRANSLATE_NOOP("QWidget", "ModifyDate"), FieldXmpModifyDate },
    { QT_TRANSLATE_NOOP("QWidget", "CreateDate"), FieldXmpCreateDate },
    { QT_TRANSLATE_NOOP("QWidget", "HierarchicalSubject"), FieldXmpHierarchicalSubject },
};

bool containsAny(const QString &text, std::initializer_list<const char *> placeholders)
{
    return std::any_of(placeholders.begin(), placeholders.end(),
        [&](const char *placeholder) { return text.contains(QLatin1String(placeholder)); });
}

bool appliesToFolders(const QString &customLabel)
{
    return containsAny(customLabel, { "{Annotation}", "{Filename}", "{Filename With Ext}", "{Accessed Date}" });
}

QString configuredCustomLabel(int index)
{
    return MyThumbSettings::instance()->appearance.customLabels.value(index);
}

QListWidgetItem *addInfoFieldItem(QListWidget *list, int row)
{
    auto *item = new QListWidgetItem(infoFieldLabel(row), list);
    item->setData(Qt::UserRole, row);
    return item;
}

} // namespace

int infoFieldId(int row)
{
    return row >= 0 && row < infoFieldCount ? infoFields[row].id : 0;
}

QString infoFieldLabel(int row)
{
    const int id = infoFieldId(row);
    if (!id)
        return QString();
    const QString label = QCoreApplication::translate("QWidget", infoFields[row].label);
    if (isExifField(id))
        return "EXIF: " + label;
    if (isIptcField(id))
        return "IPTC: " + label;
    if (isXmpField(id))
        return "XMP: " + label;
    const int custom = infoFieldCustomLabelIndex(row);
    return custom < 0 ? label : label + ": " + configuredCustomLabel(custom);
}

int infoFieldCustomLabelIndex(int row)
{
    const int id = infoFieldId(row);
    return id >= FieldCustomLabel1 && id <= FieldCustomLabel5 ? id - FieldCustomLabel1 : -1;
}

bool infoFieldIsFilename(int row)
{
    return infoFieldId(row) == FieldFilename || infoFieldId(row) == FieldFilenameWithExt;
}

bool infoFieldNeedsImageInfo(int row)
{
    if (const int custom = infoFieldCustomLabelIndex(row); custom >= 0) {
        const QString label = configuredCustomLabel(custom);
        return !appliesToFolders(label)
            && !containsAny(label, { "{Categories}", "{File Type}", "{Format}", "{Directory}", "{Folder name}" });
    }
    const int id = infoFieldId(row);
    return (id >= FieldWidth && id <= FieldRatioD && id != FieldComment) || (id >= FieldDpi && id <= FieldMPixels)
        || id == FieldColorModel || id == FieldCompression;
}

void evaluateInfoField(int row, QString &output, const TemplateData &data, const QStringList &customLabels)
{
    if (const int custom = infoFieldCustomLabelIndex(row); custom >= 0) {
        const QString label = customLabels.value(custom);
        if (!(data.flags & TemplateData::IsFolder) || appliesToFolders(label))
            expandLabelTemplate(label, output, data);
        return;
    }
    const int id = infoFieldId(row);
    if (!id || (id == FieldFileSizeText && data.effectiveFileSize() == 0)) {
        output.clear();
        return;
    }
    const QString format = isDateField(id) ? QStringLiteral("-") : QString();
    const TemplateField *field = findTemplateField(id); // null for those that only labels have
    evaluateTemplateField(field ? *field : TemplateField{ nullptr, nullptr, id }, output, format, data);
}

void fillInfoFieldList(QListWidget *available, QListWidget *chosen, const QList<int> &chosenRows)
{
    for (int row = 0; row < infoFieldCount; ++row)
        addInfoFieldItem(available, row)->setHidden(chosenRows.contains(row));
    for (int row : chosenRows) {
        if (infoFieldId(row))
            addInfoFieldItem(chosen, row);
    }
}
