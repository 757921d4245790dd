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
    { "IPTC:caption", FieldIptcCaption },
    { "IPTC:caption_writer", FieldIptcCaptionWriter },
    { "IPTC:headline", FieldIptcHeadline },
    { "IPTC:special_inst", FieldIptcSpecialInstructions },
    { "IPTC:keywords", FieldIptcKeywords },
    { "IPTC:Category", FieldIptcCategory },
    { "IPTC:categories", FieldIptcSupplementalCategories },
    { "IPTC:copyright", FieldIptcCopyright },
    { "IPTC:byline", FieldIptcByline },
    { "IPTC:byline_title", FieldIptcBylineTitle },
    { "IPTC:credit", FieldIptcCredit },
    { "IPTC:source", FieldIptcSource },
    { "IPTC:edit_status", FieldIptcEditStatus },
    { "IPTC:priority", FieldIptcPriority },
    { "IPTC:cycle", FieldIptcCycle },
    { "IPTC:job_id", FieldIptcJobId },
    { "IPTC:program", FieldIptcProgram },
    { "IPTC:object_name", FieldIptcObjectName },
    { "IPTC:created_date", FieldIptcCreatedDate },
    { "IPTC:released_date", FieldIptcReleasedDate },
    { "IPTC:city", FieldIptcCity },
    { "IPTC:sublocation", FieldIptcSublocation },
    { "IPTC:state", FieldIptcState },
    { "IPTC:country", FieldIptcCountry },
    { "IPTC:country_code", FieldIptcCountryCode },
    { "IPTC:original_trans_ref", FieldIptcTransmissionReference },
    { "IPTC:contact", FieldIptcContact },
    { "IPTC:location", FieldIptcLocation },
    { "IPTC:null", Row::AllIptc, QT_TRANSLATE_NOOP("Info", "All fields") },
    { nullptr, 0, "EXIF" },
    { "EXIF:maker", FieldExifMake },
    { "EXIF:model", FieldExifModel },
    { "EXIF:artist", FieldExifArtist },
    { "EXIF:software", FieldExifSoftware },
    { "EXIF:user_comment", FieldExifUserComment },
    { "EXIF:date_modified", FieldExifDate },
    { "EXIF:date_taken", FieldExifDateTaken },
    { "EXIF:date_digitized", FieldExifDateDigitized },
    { "EXIF:iso", FieldExifIso },
    { "EXIF:focal_length", FieldExifFocalLength },
    { "EXIF:fnumber", FieldExifFNumber },
    { "EXIF:exposure_time", FieldExifExposureTime },
    { "EXIF:flash", FieldExifFlash },
    { "EXIF:null", Row::AllExif, QT_TRANSLATE_NOOP("Info", "All fields") },
    { nullptr, 0, "XMP" },
    { "XMP:Creator", FieldXmpCreator },
    { "XMP:Description", FieldXmpDescription },
    { "XMP:rights", FieldXmpRights },
    { "XMP:subject", FieldXmpSubject },
    { "XMP:Title", FieldXmpTitle },
    { "XMP:AuthorsPosition", FieldXmpAuthorsPosition },
    { "XMP:CaptionWriter", FieldXmpCaptionWriter },
    { "XMP:City", FieldXmpCity },
    { "XMP:Country", FieldXmpCountry },
    { "XMP:Credit", FieldXmpCredit },
    { "XMP:Headline", FieldXmpHeadline },
    { "XMP:Instructions", FieldXmpInstructions },
    { "XMP:Source", FieldXmpSource },
    { "XMP:State", FieldXmpState },
    { "XMP:ModifyDate", FieldXmpModifyDate },
    { "XMP:CreateDate", FieldXmpCreateDate },
    { "XMP:HierarchicalSubject", FieldXmpHierarchicalSubject },
    { "XMP:TransRef", FieldXmpOther },
    { "XMP:CopyrightInfo", FieldXmpOther },
    { "XMP:Location", FieldXmpOther },
    { "XMP:CountryCode", FieldXmpOther },
    { "XMP:CoreAddress", FieldXmpOther },
    { "XMP:CoreCity", FieldXmpOther },
    { "XMP:CoreState", FieldXmpOther },
    { "XMP:CoreZIP", FieldXmpOther },
    { "XMP:CoreCountry", FieldXmpOther },
    { "XMP:CoreTelephon", FieldXmpOther },
    { "XMP:CoreEmail", FieldXmpOther },
    { "XMP:CoreWeb", FieldXmpOther },
    { "XMP:ExtPerson", FieldXmpOther },
    { "XMP:ExtName", FieldXmpOther },
    { "XMP:ExtCode", FieldXmpOther },
    { "XMP:ExtEvent", FieldXmpOther },
    { "XMP:FwcCustom1", FieldXmpOther },
    { "XMP:FwcCustom2", FieldXmpOther },
    { "XMP:FwcCustom3", FieldXmpOther },
    { "XMP:FwcCustom4", FieldXmpOther },
    { "XMP:FwcCustom5", FieldXmpOther },
    { "XMP:FwcCustom6", FieldXmpOther },
    { "XMP:FwcCustom7", FieldXmpOther },
    { "XMP:FwcCustom8", FieldXmpOther },
    { "XMP:FwcCustom9", FieldXmpOther },
    { "XMP:FwcCustom10", FieldXmpOther },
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
