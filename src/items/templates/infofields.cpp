#include "items/templates/infofields.h"

#include "core/mythumbsettings.h"
#include "items/templates/templateengine.h"
#include "items/templates/templatefields.h"

#include <QListWidget>

namespace {

struct InfoField {
    const char *label;
    int id;
    int tag = 0;
    const char *xmpPath = nullptr;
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
    { QT_TRANSLATE_NOOP("QWidget", "Caption"), 149, 120 },
    { QT_TRANSLATE_NOOP("QWidget", "Caption Writer"), 150, 122 },
    { QT_TRANSLATE_NOOP("QWidget", "Headline"), 151, 105 },
    { QT_TRANSLATE_NOOP("QWidget", "Special Instruction"), 152, 40 },
    { QT_TRANSLATE_NOOP("QWidget", "Keywords"), 153, 25 },
    { QT_TRANSLATE_NOOP("QWidget", "Categories"), 154, 15 },
    { QT_TRANSLATE_NOOP("QWidget", "Supplemental Categories"), 155, 20 },
    { QT_TRANSLATE_NOOP("QWidget", "Copyright"), 156, 116 },
    { QT_TRANSLATE_NOOP("QWidget", "Byline"), 157, 80 },
    { QT_TRANSLATE_NOOP("QWidget", "Byline Title"), 158, 85 },
    { QT_TRANSLATE_NOOP("QWidget", "Credit"), 159, 110 },
    { QT_TRANSLATE_NOOP("QWidget", "Source"), 160, 115 },
    { QT_TRANSLATE_NOOP("QWidget", "Edit_Status"), 161, 7 },
    { QT_TRANSLATE_NOOP("QWidget", "Priority"), 162, 10 },
    { QT_TRANSLATE_NOOP("QWidget", "Object Cycle"), 163, 75 },
    { QT_TRANSLATE_NOOP("QWidget", "Job ID"), 164, 22 },
    { QT_TRANSLATE_NOOP("QWidget", "Program"), 165, 65 },
    { QT_TRANSLATE_NOOP("QWidget", "Document title"), 166, 5 },
    { QT_TRANSLATE_NOOP("QWidget", "Date_Created"), 167, 55 },
    { QT_TRANSLATE_NOOP("QWidget", "Release_Date"), 168, 30 },
    { QT_TRANSLATE_NOOP("QWidget", "City"), 169, 90 },
    { QT_TRANSLATE_NOOP("QWidget", "Sublocation"), 170, 92 },
    { QT_TRANSLATE_NOOP("QWidget", "State Province"), 171, 95 },
    { QT_TRANSLATE_NOOP("QWidget", "Country"), 172, 101 },
    { QT_TRANSLATE_NOOP("QWidget", "Country Code"), 173, 100 },
    { QT_TRANSLATE_NOOP("QWidget", "Original Transmission"), 174, 103 },
    { QT_TRANSLATE_NOOP("QWidget", "Contact"), 175, 118 },
    { QT_TRANSLATE_NOOP("QWidget", "Location"), 176, 27 },
    { QT_TRANSLATE_NOOP("QWidget", "Make"), 66, 0x010F },
    { QT_TRANSLATE_NOOP("QWidget", "Model"), 67, 0x0110 },
    { QT_TRANSLATE_NOOP("QWidget", "Date Modified"), 71, 0x0132 },
    { QT_TRANSLATE_NOOP("QWidget", "Date Taken"), 87, 0x9003 },
    { QT_TRANSLATE_NOOP("QWidget", "Date Digitized"), 88, 0x9004 },
    { QT_TRANSLATE_NOOP("QWidget", "Software"), 80, 0x0131 },
    { QT_TRANSLATE_NOOP("QWidget", "F Number"), 94, 0x829D },
    { QT_TRANSLATE_NOOP("QWidget", "ISO Value"), 97, 0x8827 },
    { QT_TRANSLATE_NOOP("QWidget", "Focal Length"), 95, 0x920A },
    { QT_TRANSLATE_NOOP("QWidget", "Shutter speed"), 98, 0x9201 },
    { QT_TRANSLATE_NOOP("QWidget", "Aperture"), 99, 0x9202 },
    { QT_TRANSLATE_NOOP("QWidget", "Copyright"), 69, 0x8298 },
    { QT_TRANSLATE_NOOP("QWidget", "User Comment"), 86, 0x9286 },
    { QT_TRANSLATE_NOOP("QWidget", "Image Description"), 128, 0x010E },
    { QT_TRANSLATE_NOOP("QWidget", "Exposure Time"), 89, 0x829A },
    { QT_TRANSLATE_NOOP("QWidget", "Exposure Bias"), 92, 0x9204 },
    { QT_TRANSLATE_NOOP("QWidget", "Flash"), 106, 0x9209 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 1"), 57 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 2"), 58 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 3"), 59 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 4"), 60 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 5"), 61 },
    { QT_TRANSLATE_NOOP("QWidget", "Rating + Color Label"), 62 },
    { QT_TRANSLATE_NOOP("QWidget", "Color space"), 101, 0xA001 },
    { QT_TRANSLATE_NOOP("QWidget", "Creator"), 198, 0, "dc.creator" },
    { QT_TRANSLATE_NOOP("QWidget", "Description"), 199, 0, "dc.description" },
    { QT_TRANSLATE_NOOP("QWidget", "Rights"), 200, 0, "dc.rights" },
    { QT_TRANSLATE_NOOP("QWidget", "Subject"), 201, 0, "dc.subject" },
    { QT_TRANSLATE_NOOP("QWidget", "Title"), 202, 0, "dc.title" },
    { QT_TRANSLATE_NOOP("QWidget", "AuthorsPosition"), 203, 0, "photoshop.AuthorsPosition" },
    { QT_TRANSLATE_NOOP("QWidget", "CaptionWriter"), 204, 0, "photoshop.CaptionWriter" },
    { QT_TRANSLATE_NOOP("QWidget", "City"), 205, 0, "photoshop.City" },
    { QT_TRANSLATE_NOOP("QWidget", "Country"), 206, 0, "photoshop.Country" },
    { QT_TRANSLATE_NOOP("QWidget", "Credit"), 207, 0, "photoshop.Credit" },
    { QT_TRANSLATE_NOOP("QWidget", "Headline"), 208, 0, "photoshop.Headline" },
    { QT_TRANSLATE_NOOP("QWidget", "Instructions"), 209, 0, "photoshop.Instructions" },
    { QT_TRANSLATE_NOOP("QWidget", "Source"), 210, 0, "photoshop.Source" },
    { QT_TRANSLATE_NOOP("QWidget", "State"), 211, 0, "photoshop.State" },
    { QT_TRANSLATE_NOOP("QWidget", "ModifyDate"), 212, 0, "xmp.ModifyDate" },
    { QT_TRANSLATE_NOOP("QWidget", "CreateDate"), 213, 0, "xmp.CreateDate" },
    { QT_TRANSLATE_NOOP("QWidget", "HierarchicalSubject"), 214, 0, "lr.hierarchicalSubject" },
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
    return id >= FieldFirstCustomLabel && id <= FieldLastCustomLabel ? id - FieldFirstCustomLabel : -1;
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
    evaluateTemplateField(id, infoFields[row].tag, 0, infoFields[row].xmpPath, output, format, data);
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
