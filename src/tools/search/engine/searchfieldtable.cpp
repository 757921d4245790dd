#include "tools/search/engine/searchfieldtable.h"

#include <QCoreApplication>
#include <QMenu>

// clang-format off
const SearchFieldTableRow searchFieldTable[] = {
    { "pathname2", "Info", "Pathname", 0, nullptr, 220 },
    { "category", nullptr, "Categories", 0, nullptr, 23 },
    { "rating", nullptr, "Rating", 0, nullptr, 19 },
    { "color_label", nullptr, "Color label", 0, nullptr, 20 },
    { "filesize", "Info", "File size", 0, nullptr, 37 },
    { "filedate_modified", nullptr, "Modified date", 0, nullptr, 9 },
    { "filedate_created", nullptr, "Creation date", 0, nullptr, 8 },
    { "filedate_accessed", nullptr, "Accessed date", 0, nullptr, 7 },
    { "format", nullptr, "Format", 0, nullptr, 24 },
    { "width", nullptr, "Width", 0, nullptr, 25 },
    { "height", nullptr, "Height", 0, nullptr, 26 },
    { "ratio", nullptr, "Ratio", 0, nullptr, 29 },
    { "description", nullptr, "Annotation", 0, nullptr, 13 },
    { "comment", nullptr, "Comment", 0, nullptr, 28 },
    { "null", "Info", "All fields", 0, nullptr, 221 },
    { nullptr, nullptr, "IPTC-IIM", 0, nullptr, 0 },
    { "IPTC:caption", nullptr, "Caption", 120, nullptr, 149 },
    { "IPTC:caption_writer", nullptr, "Caption writer", 122, nullptr, 150 },
    { "IPTC:headline", nullptr, "Headline", 105, nullptr, 151 },
    { "IPTC:special_inst", nullptr, "Special instructions", 40, nullptr, 152 },
    { "IPTC:keywords", nullptr, "Keywords", 25, nullptr, 153 },
    { "IPTC:Category", nullptr, "Category", 15, nullptr, 154 },
    { "IPTC:categories", nullptr, "Supplemental categories", 20, nullptr, 155 },
    { "IPTC:copyright", nullptr, "Copyright", 116, nullptr, 156 },
    { "IPTC:byline", nullptr, "Byline", 80, nullptr, 157 },
    { "IPTC:byline_title", nullptr, "Byline title", 85, nullptr, 158 },
    { "IPTC:credit", nullptr, "Credit", 110, nullptr, 159 },
    { "IPTC:source", nullptr, "Source", 115, nullptr, 160 },
    { "IPTC:edit_status", nullptr, "Edit status", 7, nullptr, 161 },
    { "IPTC:priority", nullptr, "Priority", 10, nullptr, 162 },
    { "IPTC:cycle", nullptr, "Cycle", 75, nullptr, 163 },
    { "IPTC:job_id", nullptr, "Job ID", 22, nullptr, 164 },
    { "IPTC:program", nullptr, "Program", 65, nullptr, 165 },
    { "IPTC:object_name", nullptr, "Document title", 5, nullptr, 166 },
    { "IPTC:created_date", nullptr, "Created date", 55, nullptr, 167 },
    { "IPTC:released_date", nullptr, "Released date", 30, nullptr, 168 },
    { "IPTC:city", nullptr, "City", 90, nullptr, 169 },
    { "IPTC:sublocation", nullptr, "Location", 92, nullptr, 170 },
    { "IPTC:state", nullptr, "State", 95, nullptr, 171 },
    { "IPTC:country", nullptr, "Country", 101, nullptr, 172 },
    { "IPTC:country_code", nullptr, "Country code", 100, nullptr, 173 },
    { "IPTC:original_trans_ref", nullptr, "Original trans. ref.", 103, nullptr, 174 },
    { "IPTC:contact", nullptr, "Contact", 118, nullptr, 175 },
    { "IPTC:location", nullptr, "Content location", 27, nullptr, 176 },
    { "IPTC:null", "Info", "All fields", 0, nullptr, 222 },
    { nullptr, nullptr, "EXIF", 0, nullptr, 0 },
    { "EXIF:maker", nullptr, "Maker", 271, nullptr, 66 },
    { "EXIF:model", nullptr, "Model", 272, nullptr, 67 },
    { "EXIF:artist", nullptr, "Artist", 315, nullptr, 68 },
    { "EXIF:software", nullptr, "Software", 305, nullptr, 80 },
    { "EXIF:user_comment", nullptr, "User comment", 37510, nullptr, 86 },
    { "EXIF:date_modified", nullptr, "Date/time modified", 306, nullptr, 71 },
    { "EXIF:date_taken", nullptr, "Date taken", 36867, nullptr, 87 },
    { "EXIF:date_digitized", nullptr, "Date digitized", 36868, nullptr, 88 },
    { "EXIF:iso", nullptr, "ISO Value", 34855, nullptr, 97 },
    { "EXIF:focal_length", nullptr, "Focal length (mm)", 37386, nullptr, 95 },
    { "EXIF:fnumber", nullptr, "F-Number", 33437, nullptr, 94 },
    { "EXIF:exposure_time", nullptr, "Exposure time (s)", 33434, nullptr, 89 },
    { "EXIF:flash", nullptr, "Flash", 37385, nullptr, 106 },
    { "EXIF:null", "Info", "All fields", 0, nullptr, 223 },
    { nullptr, nullptr, "XMP", 0, nullptr, 0 },
    { "XMP:Creator", nullptr, "Creator", 0, "dc.creator", 198 },
    { "XMP:Description", nullptr, "Description", 0, "dc.description", 199 },
    { "XMP:rights", nullptr, "Copyright", 0, "dc.rights", 200 },
    { "XMP:subject", nullptr, "Subject", 0, "dc.subject", 201 },
    { "XMP:Title", nullptr, "Title", 0, "dc.title", 202 },
    { "XMP:AuthorsPosition", nullptr, "Authors position", 0, "photoshop.AuthorsPosition", 203 },
    { "XMP:CaptionWriter", nullptr, "Caption writer", 0, "photoshop.CaptionWriter", 204 },
    { "XMP:City", nullptr, "City", 0, "photoshop.City", 205 },
    { "XMP:Country", nullptr, "Country", 0, "photoshop.Country", 206 },
    { "XMP:Credit", nullptr, "Credit", 0, "photoshop.Credit", 207 },
    { "XMP:Headline", nullptr, "Headline", 0, "photoshop.Headline", 208 },
    { "XMP:Instructions", nullptr, "Instructions", 0, "photoshop.Instructions", 209 },
    { "XMP:Source", nullptr, "Source", 0, "photoshop.Source", 210 },
    { "XMP:State", nullptr, "State", 0, "photoshop.State", 211 },
    { "XMP:ModifyDate", nullptr, "Modify Date", 0, "xmp.ModifyDate", 212 },
    { "XMP:CreateDate", nullptr, "Create Date", 0, "xmp.CreateDate", 213 },
    { "XMP:HierarchicalSubject", nullptr, "Hierarchical Subject", 0, "lr.hierarchicalSubject", 214 },
    { "XMP:TransRef", nullptr, "Transmission reference", 0, "photoshop.TransmissionReference", 215 },
    { "XMP:CopyrightInfo", nullptr, "Copyright info URL", 0, "xmpRights.WebStatement", 215 },
    { "XMP:Location", nullptr, "Location", 0, "Iptc4xmpCore.Location", 215 },
    { "XMP:CountryCode", nullptr, "Country code", 0, "Iptc4xmpCore.CountryCode", 215 },
    { "XMP:CoreAddress", nullptr, "Address", 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrExtadr", 215 },
    { "XMP:CoreCity", nullptr, "City", 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCity", 215 },
    { "XMP:CoreState", nullptr, "State", 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrRegion", 215 },
    { "XMP:CoreZIP", nullptr, "ZIP code", 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrPcode", 215 },
    { "XMP:CoreCountry", nullptr, "Country", 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCtry", 215 },
    { "XMP:CoreTelephon", nullptr, "Telephon number", 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiTelWork", 215 },
    { "XMP:CoreEmail", nullptr, "Email", 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiEmailWork", 215 },
    { "XMP:CoreWeb", nullptr, "Web site", 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiUrlWork", 215 },
    { "XMP:ExtPerson", nullptr, "Person in image", 0, "Iptc4xmpExt.PersonInImage", 215 },
    { "XMP:ExtName", nullptr, "Name of organization represented", 0, "Iptc4xmpExt.OrganisationInImageName", 215 },
    { "XMP:ExtCode", nullptr, "Code of organization represented", 0, "Iptc4xmpExt.OrganisationInImageCode", 215 },
    { "XMP:ExtEvent", nullptr, "Event", 0, "Iptc4xmpExt.Event", 215 },
    { "XMP:FwcCustom1", nullptr, "Custom field 1", 0, "fwc.CustomField1", 215 },
    { "XMP:FwcCustom2", nullptr, "Custom field 2", 0, "fwc.CustomField2", 215 },
    { "XMP:FwcCustom3", nullptr, "Custom field 3", 0, "fwc.CustomField3", 215 },
    { "XMP:FwcCustom4", nullptr, "Custom field 4", 0, "fwc.CustomField4", 215 },
    { "XMP:FwcCustom5", nullptr, "Custom field 5", 0, "fwc.CustomField5", 215 },
    { "XMP:FwcCustom6", nullptr, "Custom field 6", 0, "fwc.CustomField6", 215 },
    { "XMP:FwcCustom7", nullptr, "Custom field 7", 0, "fwc.CustomField7", 215 },
    { "XMP:FwcCustom8", nullptr, "Custom field 8", 0, "fwc.CustomField8", 215 },
    { "XMP:FwcCustom9", nullptr, "Custom field 9", 0, "fwc.CustomField9", 215 },
    { "XMP:FwcCustom10", nullptr, "Custom field 10", 0, "fwc.CustomField10", 215 },
    { "XMP:null", "Info", "All fields", 0, nullptr, 224 },
    { "XMP:null2", "Info", "All fields (Number)", 0, nullptr, 225 },
    { "XMP:null3", "Info", "Field", 0, nullptr, 226 },
    { "XMP:null4", "Info", "Field (Number)", 0, nullptr, 227 },
    {},
};
// clang-format on

QString SearchFieldTableRow::text() const
{
    return QCoreApplication::translate(context ? context : "??Template", label);
}

const SearchFieldTableRow *searchFieldRow(const QString &key)
{
    for (const SearchFieldTableRow *row = searchFieldTable; row->label; ++row) {
        if (row->key && key == QLatin1String(row->key))
            return row;
    }
    return nullptr;
}

void fillSearchFieldMenu(QMenu *menu)
{
    QMenu *group = menu;
    for (const SearchFieldTableRow *row = searchFieldTable; row->label; ++row) {
        if (row->key)
            group->addAction(row->text())->setData(QString::fromLatin1(row->key));
        else
            group = menu->addMenu(QString::fromLatin1(row->label));
    }
}
