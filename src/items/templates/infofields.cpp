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
    { QT_TRANSLATE_NOOP("QWidget", "Caption"), 149 },
    { QT_TRANSLATE_NOOP("QWidget", "Caption Writer"), 150 },
    { QT_TRANSLATE_NOOP("QWidget", "Headline"), 151 },
    { QT_TRANSLATE_NOOP("QWidget", "Special Instruction"), 152 },
    { QT_TRANSLATE_NOOP("QWidget", "Keywords"), 153 },
    { QT_TRANSLATE_NOOP("QWidget", "Categories"), 154 },
    { QT_TRANSLATE_NOOP("QWidget", "Supplemental Categories"), 155 },
    { QT_TRANSLATE_NOOP("QWidget", "Copyright"), 156 },
    { QT_TRANSLATE_NOOP("QWidget", "Byline"), 157 },
    { QT_TRANSLATE_NOOP("QWidget", "Byline Title"), 158 },
    { QT_TRANSLATE_NOOP("QWidget", "Credit"), 159 },
    { QT_TRANSLATE_NOOP("QWidget", "Source"), 160 },
    { QT_TRANSLATE_NOOP("QWidget", "Edit_Status"), 161 },
    { QT_TRANSLATE_NOOP("QWidget", "Priority"), 162 },
    { QT_TRANSLATE_NOOP("QWidget", "Object Cycle"), 163 },
    { QT_TRANSLATE_NOOP("QWidget", "Job ID"), 164 },
    { QT_TRANSLATE_NOOP("QWidget", "Program"), 165 },
    { QT_TRANSLATE_NOOP("QWidget", "Document title"), 166 },
    { QT_TRANSLATE_NOOP("QWidget", "Date_Created"), 167 },
    { QT_TRANSLATE_NOOP("QWidget", "Release_Date"), 168 },
    { QT_TRANSLATE_NOOP("QWidget", "City"), 169 },
    { QT_TRANSLATE_NOOP("QWidget", "Sublocation"), 170 },
    { QT_TRANSLATE_NOOP("QWidget", "State Province"), 171 },
    { QT_TRANSLATE_NOOP("QWidget", "Country"), 172 },
    { QT_TRANSLATE_NOOP("QWidget", "Country Code"), 173 },
    { QT_TRANSLATE_NOOP("QWidget", "Original Transmission"), 174 },
    { QT_TRANSLATE_NOOP("QWidget", "Contact"), 175 },
    { QT_TRANSLATE_NOOP("QWidget", "Location"), 176 },
    { QT_TRANSLATE_NOOP("QWidget", "Make"), 66 },
    { QT_TRANSLATE_NOOP("QWidget", "Model"), 67 },
    { QT_TRANSLATE_NOOP("QWidget", "Date Modified"), 71 },
    { QT_TRANSLATE_NOOP("QWidget", "Date Taken"), 87 },
    { QT_TRANSLATE_NOOP("QWidget", "Date Digitized"), 88 },
    { QT_TRANSLATE_NOOP("QWidget", "Software"), 80 },
    { QT_TRANSLATE_NOOP("QWidget", "F Number"), 94 },
    { QT_TRANSLATE_NOOP("QWidget", "ISO Value"), 97 },
    { QT_TRANSLATE_NOOP("QWidget", "Focal Length"), 95 },
    { QT_TRANSLATE_NOOP("QWidget", "Shutter speed"), 98 },
    { QT_TRANSLATE_NOOP("QWidget", "Aperture"), 99 },
    { QT_TRANSLATE_NOOP("QWidget", "Copyright"), 69 },
    { QT_TRANSLATE_NOOP("QWidget", "User Comment"), 86 },
    { QT_TRANSLATE_NOOP("QWidget", "Image Description"), 128 },
    { QT_TRANSLATE_NOOP("QWidget", "Exposure Time"), 89 },
    { QT_TRANSLATE_NOOP("QWidget", "Exposure Bias"), 92 },
    { QT_TRANSLATE_NOOP("QWidget", "Flash"), 106 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 1"), 57 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 2"), 58 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 3"), 59 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 4"), 60 },
    { QT_TRANSLATE_NOOP("QWidget", "Custom 5"), 61 },
    { QT_TRANSLATE_NOOP("QWidget", "Rating + Color Label"), 62 },
    { QT_TRANSLATE_NOOP("QWidget", "Color space"), 101 },
    { QT_TRANSLATE_NOOP("QWidget", "Creator"), 198 },
    { QT_TRANSLATE_NOOP("QWidget", "Description"), 199 },
    { QT_TRANSLATE_NOOP("QWidget", "Rights"), 200 },
    { QT_TRANSLATE_NOOP("QWidget", "Subject"), 201 },
    { QT_TRANSLATE_NOOP("QWidget", "Title"), 202 },
    { QT_TRANSLATE_NOOP("QWidget", "AuthorsPosition"), 203 },
    { QT_TRANSLATE_NOOP("QWidget", "CaptionWriter"), 204 },
    { QT_TRANSLATE_NOOP("QWidget", "City"), 205 },
    { QT_TRANSLATE_NOOP("QWidget", "Country"), 206 },
    { QT_TRANSLATE_NOOP("QWidget", "Credit"), 207 },
    { QT_TRANSLATE_NOOP("QWidget", "Headline"), 208 },
    { QT_TRANSLATE_NOOP("QWidget", "Instructions"), 209 },
    { QT_TRANSLATE_NOOP("QWidget", "Source"), 210 },
    { QT_TRANSLATE_NOOP("QWidget", "State"), 211 },
    { QT_TRANSLATE_NOOP("QWidget", "ModifyDate"), 212 },
    { QT_TRANSLATE_NOOP("QWidget", "CreateDate"), 213 },
    { QT_TRANSLATE_NOOP("QWidget", "HierarchicalSubject"), 214 },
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
