#include "tools/search/engine/searchfieldtable.h"

#include <QCoreApplication>
#include <QMenu>

using Row = SearchFieldTableRow;

const SearchFieldTableRow searchFieldTable[] = {
    { "pathname2", Row::Pathname, QT_TRANSLATE_NOOP("Info", "Pathname") },
    { "category", FieldCategories },
    { "rating", FieldRating },
    { "color_label", FieldColorLabel },
    { "filesize", FieldFileSizeText, QT_TRANSLATE_NOOP("Info", "File size") },
    { "filedate_modified", FieldModifiedDate },
    { "filedate_created", FieldCreationDate },
    { "filedate_accessed", FieldAccessedDate },
    { "format", FieldFormat },
    { "width", FieldWidth },
    { "height", FieldHeight },
    { "ratio", FieldRatio },
    { "description", FieldAnnotation },
    { "comment", FieldComment },
    { "null", Row::AllFields, QT_TRANSLATE_NOOP("Info", "All fields") },
    { nullptr, 0, "IPTC-IIM" },
    { "IPTC:caption", 149 },
    { "IPTC:caption_writer", 150 },
    { "IPTC:headline", 151 },
    { "IPTC:special_inst", 152 },
    { "IPTC:keywords", 153 },
    { "IPTC:Category", 154 },
    { "IPTC:categories", 155 },
    { "IPTC:copyright", 156 },
    { "IPTC:byline", 157 },
    { "IPTC:byline_title", 158 },
    { "IPTC:credit", 159 },
    { "IPTC:source", 160 },
    { "IPTC:edit_status", 161 },
    { "IPTC:priority", 162 },
    { "IPTC:cycle", 163 },
    { "IPTC:job_id", 164 },
    { "IPTC:program", 165 },
    { "IPTC:object_name", 166 },
    { "IPTC:created_date", 167 },
    { "IPTC:released_date", 168 },
    { "IPTC:city", 169 },
    { "IPTC:sublocation", 170 },
    { "IPTC:state", 171 },
    { "IPTC:country", 172 },
    { "IPTC:country_code", 173 },
    { "IPTC:original_trans_ref", 174 },
    { "IPTC:contact", 175 },
    { "IPTC:location", 176 },
    { "IPTC:null", Row::AllIptc, QT_TRANSLATE_NOOP("Info", "All fields") },
    { nullptr, 0, "EXIF" },
    { "EXIF:maker", 66 },
    { "EXIF:model", 67 },
    { "EXIF:artist", 68 },
    { "EXIF:software", 80 },
    { "EXIF:user_comment", 86 },
    { "EXIF:date_modified", 71 },
    { "EXIF:date_taken", 87 },
    { "EXIF:date_digitized", 88 },
    { "EXIF:iso", 97 },
    { "EXIF:focal_length", 95 },
    { "EXIF:fnumber", 94 },
    { "EXIF:exposure_time", 89 },
    { "EXIF:flash", 106 },
    { "EXIF:null", Row::AllExif, QT_TRANSLATE_NOOP("Info", "All fields") },
    { nullptr, 0, "XMP" },
    { "XMP:Creator", 198 },
    { "XMP:Description", 199 },
    { "XMP:rights", 200 },
    { "XMP:subject", 201 },
    { "XMP:Title", 202 },
    { "XMP:AuthorsPosition", 203 },
    { "XMP:CaptionWriter", 204 },
    { "XMP:City", 205 },
    { "XMP:Country", 206 },
    { "XMP:Credit", 207 },
    { "XMP:Headline", 208 },
    { "XMP:Instructions", 209 },
    { "XMP:Source", 210 },
    { "XMP:State", 211 },
    { "XMP:ModifyDate", 212 },
    { "XMP:CreateDate", 213 },
    { "XMP:HierarchicalSubject", 214 },
    { "XMP:TransRef", 215 },
    { "XMP:CopyrightInfo", 215 },
    { "XMP:Location", 215 },
    { "XMP:CountryCode", 215 },
    { "XMP:CoreAddress", 215 },
    { "XMP:CoreCity", 215 },
    { "XMP:CoreState", 215 },
    { "XMP:CoreZIP", 215 },
    { "XMP:CoreCountry", 215 },
    { "XMP:CoreTelephon", 215 },
    { "XMP:CoreEmail", 215 },
    { "XMP:CoreWeb", 215 },
    { "XMP:ExtPerson", 215 },
    { "XMP:ExtName", 215 },
    { "XMP:ExtCode", 215 },
    { "XMP:ExtEvent", 215 },
    { "XMP:FwcCustom1", 215 },
    { "XMP:FwcCustom2", 215 },
    { "XMP:FwcCustom3", 215 },
    { "XMP:FwcCustom4", 215 },
    { "XMP:FwcCustom5", 215 },
    { "XMP:FwcCustom6", 215 },
    { "XMP:FwcCustom7", 215 },
    { "XMP:FwcCustom8", 215 },
    { "XMP:FwcCustom9", 215 },
    { "XMP:FwcCustom10", 215 },
    { "XMP:null", Row::AllXmp, QT_TRANSLATE_NOOP("Info", "All fields") },
    { "XMP:null2", Row::AllXmpNumbers, QT_TRANSLATE_NOOP("Info", "All fields (Number)") },
    { "XMP:null3", Row::AnyXmp, QT_TRANSLATE_NOOP("Info", "Field") },
    { "XMP:null4", Row::AnyXmpNumber, QT_TRANSLATE_NOOP("Info", "Field (Number)") },
    {},
};

const TemplateField *SearchFieldTableRow::field() const
{
    // Many XMP fields share an id, so they have their placeholders as keys.
    return isXmpField(kind) ? findTemplateField(QString::fromLatin1(key)) : findTemplateField(kind);
}

QString SearchFieldTableRow::text() const
{
    return label ? QCoreApplication::translate("Info", label)
                 : QCoreApplication::translate("??Template", field()->label);
}

const SearchFieldTableRow *searchFieldRow(const QString &key)
{
    for (const SearchFieldTableRow *row = searchFieldTable; row->key || row->label; ++row) {
        if (row->key && key == QLatin1String(row->key))
            return row;
    }
    return nullptr;
}

void fillSearchFieldMenu(QMenu *menu)
{
    QMenu *group = menu;
    for (const SearchFieldTableRow *row = searchFieldTable; row->key || row->label; ++row) {
        if (row->key)
            group->addAction(row->text())->setData(QString::fromLatin1(row->key));
        else
            group = menu->addMenu(QString::fromLatin1(row->label));
    }
}
