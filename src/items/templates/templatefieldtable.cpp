#include "items/templates/templatefieldtable.h"

#include "libzov/core/zov.h"

const TemplateField templateFieldTable[] = {
    { "Filename", "Filename", FieldFilename },
    { "Filename With Ext", "Filename (with extension)", FieldFilenameWithExt },
    { "Filename Number", "Filename (last number)", FieldFilenameNumber },
    { "Directory", "Folder", FieldDirectory },
    { "Folder name", "Folder name", FieldFolderName },
    { "Accessed Date", "Accessed date", FieldAccessedDate },
    { "Creation Date", "Creation date", FieldCreationDate },
    { "Modified Date", "Modified date", FieldModifiedDate },
    { "Size B", "Size (Bytes)", FieldSizeB },
    { "Size KB", "Size (KB)", FieldSizeKB },
    { "Size", "Size (Auto)", FieldSize },
    { "Annotation", "Annotation", FieldAnnotation },
    { "File Index", "File index", FieldFileIndex },
    { "Zoom", "Zoom", FieldZoom },
    { "File Type", "File type", FieldFileType },
    { "Current Date", "Current date", FieldCurrentDate },
    { "Tag status", "Tag status", FieldTagStatus },
    { "Rating", "Rating", FieldRating },
    { "Color label", "Color label", FieldColorLabel },
    { "Rating Nb", "Rating (number)", FieldRatingNb },
    { "Color label Nb", "Color label (number)", FieldColorLabelNb },
    { "Categories", "Categories", FieldCategories },
    { "Format", "Format", FieldFormat },
    { "Width", "Width", FieldWidth },
    { "Height", "Height", FieldHeight },
    { "Bpp", "BPP", FieldBpp },
    { "Ratio", "Ratio", FieldRatio },
    { "RatioD", "Ratio (Decimal)", FieldRatioD },
    { "RatioWH", "Ratio (Width/Height)", FieldRatioWH },
    { "RatioHW", "Ratio (Height/Width)", FieldRatioHW },
    { "Comment", "Comment", FieldComment },
    { "DPI", "DPI", FieldDpi },
    { "DPI-X", "DPI X", FieldDpiX },
    { "DPI-Y", "DPI Y", FieldDpiY },
    { "WidthInch", "Width (inch)", FieldWidthInch },
    { "HeightInch", "Height (inch)", FieldHeightInch },
    { "WidthCm", "Width (cm)", FieldWidthCm },
    { "HeightCm", "Height (cm)", FieldHeightCm },
    { "WidthMm", "Width (mm)", FieldWidthMm },
    { "HeightMm", "Height (mm)", FieldHeightMm },
    { "MPixels", "MPixels", FieldMPixels },
    { "Color Model", "Color model", FieldColorModel },
    { "Compression", "Compression", FieldCompression },
    { "Color Profile", "Color profile", FieldColorProfile },
    { "DstWidth", "Width", FieldDstWidth },
    { "DstHeight", "Height", FieldDstHeight },
    { "DstBpp", "BPP", FieldDstBpp },
    { "DstDPI", "DPI", FieldDstDpi },
    { "DstWidthInch", "Width (inch)", FieldDstWidthInch },
    { "DstHeightInch", "Height (inch)", FieldDstHeightInch },
    { "DstWidthCm", "Width (cm)", FieldDstWidthCm },
    { "DstHeightCm", "Height (cm)", FieldDstHeightCm },
    { "Output Filename Ext", "Output filename (with extension)", FieldOutputFilenameExt },
    { "Output Filename", "Output filename", FieldOutputFilename },
    { "META:LensID", "LensID", FieldMetaLensId },
    { "META:CreateDate", "Create date", FieldMetaCreateDate },
    { "META:ModifyDate", "Modify date", FieldMetaModifyDate },
    { "Extra:parameters", "Extra", FieldExtraParameters },
    { "Extra:prompt", "Extra", FieldExtraPrompt },
    { "EXIF:Make", "Maker", 66, 0x010F },
    { "EXIF:Model", "Model", 67, 0x0110 },
    { "EXIF:Artist", "Artist", 68, 0x013B },
    { "EXIF:Copyright", "Copyright", 69, 0x8298 },
    { "EXIF:Date", "Date/time modified", 71, 0x0132 },
    { "EXIF:Orientation", "Orientation", 72, 0x0112 },
    { "EXIF:X-Res", "X-Resolution", 73, 0x011A },
    { "EXIF:Y-Res", "Y-Resolution", 74, 0x011B },
    { "EXIF:Res Unit", "Resolution unit", 75, 0x0128 },
    { "EXIF:Primary chroma", "Primary chromaticities", 76, 0x013F },
    { "EXIF:YCbCr-Coef", "YCbCr-Coefficients", 77, 0x0211 },
    { "EXIF:YCbCr-Pos", "YCbCr-Positioning", 78, 0x0213 },
    { "EXIF:Ref. black/white", "Ref. black/white", 79, 0x0214 },
    { "EXIF:Software", "Software", 80, 0x0131 },
    { "EXIF:XPTitle", "XP Title", 81, 0x9C9B },
    { "EXIF:XPComment", "XP Comment", 82, 0x9C9C },
    { "EXIF:XPAuthor", "XP Author", 83, 0x9C9D },
    { "EXIF:XPKeywords", "XP Keywords", 84, 0x9C9E },
    { "EXIF:XPSubject", "XP Subject", 85, 0x9C9F },
    { "EXIF:User Comment", "User comment", 86, 0x9286 },
    { "EXIF:Date Taken", "Date taken", 87, 0x9003 },
    { "EXIF:Date Digitized", "Date digitized", 88, 0x9004 },
    { "EXIF:Exposure Time", "Exposure time (s)", 89, 0x829A },
    { "EXIF:Exposure Program", "Exposure program", 90, 0x8822 },
    { "EXIF:Exposure Mode", "Exposure mode", 91, 0xA402 },
    { "EXIF:Exposure Bias", "Exposure bias", 92, 0x9204 },
    { "EXIF:Exposure Index", "Exposure index", 93, 0xA215 },
    { "EXIF:F-Number", "F-Number", 94, 0x829D },
    { "EXIF:Focal Length", "Focal length (mm)", 95, 0x920A },
    { "EXIF:Focal Length 35mm", "35mm Focal length", 96, 0xA405 },
    { "EXIF:ISO Value", "ISO Value", 97, 0x8827 },
    { "EXIF:Shutter Speed", "Shutter speed (s)", 98, 0x9201 },
    { "EXIF:Aperture", "Aperture", 99, 0x9202 },
    { "EXIF:Max. Aperture", "Max. aperture", 100, 0x9205 },
    { "EXIF:Colour space", "Color space", 101, 0xA001 },
    { "EXIF:Digital Zoom", "Digital zoom", 102, 0xA404 },
    { "EXIF:Subject Distance", "Subject Distance (m)", 103, 0x9206 },
    { "EXIF:Subj. Dist. Range", "Subj. Dist. Range", 104, 0xA40C },
    { "EXIF:Subject Location", "Subject Location", 105, 0xA214 },
    { "EXIF:Flash", "Flash", 106, 0x9209 },
    { "EXIF:Flash Energy", "Flash Energy", 107, 0xA20B },
    { "EXIF:Metering Mode", "Metering Mode", 108, 0x9207 },
    { "EXIF:Gain Control", "Gain Control", 109, 0xA407 },
    { "EXIF:Light Source", "Light source", 110, 0x9208 },
    { "EXIF:White Balance", "White balance", 111, 0xA403 },
    { "EXIF:Contrast", "Contrast", 112, 0xA408 },
    { "EXIF:Saturation", "Saturation", 113, 0xA409 },
    { "EXIF:Sharpness", "Sharpness", 114, 0xA40A },
    { "EXIF:Brightness", "Brightness", 115, 0x9203 },
    { "EXIF:Spectral Sens.", "Spectral sensitivity", 116, 0x8824 },
    { "EXIF:Spatial Freq. response", "Spatial Freq. Response", 117, 0xA20C },
    { "EXIF:Sensing Method", "Sensing method", 118, 0xA217 },
    { "EXIF:File Source", "File source", 119, 0xA300 },
    { "EXIF:CFA Pattern", "CFA pattern", 120, 0xA302 },
    { "EXIF:Custom Rendered", "Custom rendered", 121, 0xA401 },
    { "EXIF:Device Settings desc.", "Device settings desc.", 122, 0xA40B },
    { "EXIF:Scene Type", "Scene type", 123, 0xA301 },
    { "EXIF:Scene Capture Type", "Scene capture type", 124, 0xA406 },
    { "EXIF:Image-ID", "Image-ID", 125, 0xA420 },
    { "EXIF:Image Width", "Image width", 126, 0xA002 },
    { "EXIF:Image Height", "Image height", 127, 0xA003 },
    { "EXIF:Image Description", "Image description", 128, 0x010E },
    { "EXIF:Components Conf.", "Components configuration", 129, 0x9101 },
    { "EXIF:Photometric Int.", "Photometric interpretation", 130, 0x0106 },
    { "EXIF:Focal Plane X-Resolution", "Focal Plane X-Resolution", 131, 0xA20E },
    { "EXIF:Focal Plane Y-Resolution", "Focal Plane Y-Resolution", 132, 0xA20F },
    { "EXIF:Focal Plane Res. Unit", "Focal Plane Res. Unit", 133, 0xA210 },
    { "EXIF:EXIF Version", "EXIF Version", 134, 0x9000 },
    { "EXIF:White Point", "White point", 135, 0x013E },
    { "EXIF:Lens Make", "Lens Make", 146, 0xA433 },
    { "EXIF:Lens Model", "Lens Model", 147, 0xA434 },
    { "EXIF:Latitude Ref", "Latitude ref.", 136, 0x0001, ZOV_IFD_GPS },
    { "EXIF:Latitude", "Latitude", 137, 0x0002, ZOV_IFD_GPS },
    { "EXIF:Longitude Ref", "Longitude ref.", 138, 0x0003, ZOV_IFD_GPS },
    { "EXIF:Longitude", "Longitude", 139, 0x0004, ZOV_IFD_GPS },
    { "EXIF:Altitude Ref", "Altitude ref.", 140, 0x0005, ZOV_IFD_GPS },
    { "EXIF:Altitude", "Altitude", 141, 0x0006, ZOV_IFD_GPS },
    { "EXIF:Direction Ref", "Direction ref.", 142, 0x0010, ZOV_IFD_GPS },
    { "EXIF:Direction", "Direction", 143, 0x0011, ZOV_IFD_GPS },
    { "EXIF:Latitude(f)", "Latitude (value)", 144, 0x0002, ZOV_IFD_GPS },
    { "EXIF:Longitude(f)", "Longitude (value)", 145, 0x0004, ZOV_IFD_GPS },
    { "EXIF:Location Code", "Location code", 148, 0, ZOV_IFD_GPS },
    { "IPTC:Caption", "Caption", 149, 120 },
    { "IPTC:Caption Writer", "Caption writer", 150, 122 },
    { "IPTC:Headline", "Headline", 151, 105 },
    { "IPTC:Special Inst.", "Special instructions", 152, 40 },
    { "IPTC:Keywords", "Keywords", 153, 25 },
    { "IPTC:Category", "Category", 154, 15 },
    { "IPTC:Sup. Category", "Supplemental categories", 155, 20 },
    { "IPTC:Copyright", "Copyright", 156, 116 },
    { "IPTC:Byline", "Byline", 157, 80 },
    { "IPTC:Byline Title", "Byline title", 158, 85 },
    { "IPTC:Credit", "Credit", 159, 110 },
    { "IPTC:Source", "Source", 160, 115 },
    { "IPTC:Edit Status", "Edit status", 161, 7 },
    { "IPTC:Priority", "Priority", 162, 10 },
    { "IPTC:Cycle", "Cycle", 163, 75 },
    { "IPTC:Job ID", "Job ID", 164, 22 },
    { "IPTC:Program", "Program", 165, 65 },
    { "IPTC:Object Name", "Document title", 166, 5 },
    { "IPTC:Created Date", "Created date", 167, 55 },
    { "IPTC:Released Date", "Released date", 168, 30 },
    { "IPTC:City", "City", 169, 90 },
    { "IPTC:Sublocation", "Location", 170, 92 },
    { "IPTC:State", "State", 171, 95 },
    { "IPTC:Country", "Country", 172, 101 },
    { "IPTC:Country Code", "Country code", 173, 100 },
    { "IPTC:Original Trans. ref.", "Original trans. ref.", 174, 103 },
    { "IPTC:Contact", "Contact", 175, 118 },
    { "IPTC:Location", "Content location", 176, 27 },
    { "XMP:Creator", "Creator", 198, 0, 0, "dc.creator" },
    { "XMP:Description", "Description", 199, 0, 0, "dc.description" },
    { "XMP:rights", "Copyright", 200, 0, 0, "dc.rights" },
    { "XMP:subject", "Subject", 201, 0, 0, "dc.subject" },
    { "XMP:Title", "Title", 202, 0, 0, "dc.title" },
    { "XMP:AuthorsPosition", "Authors position", 203, 0, 0, "photoshop.AuthorsPosition" },
    { "XMP:CaptionWriter", "Caption writer", 204, 0, 0, "photoshop.CaptionWriter" },
    { "XMP:City", "City", 205, 0, 0, "photoshop.City" },
    { "XMP:Country", "Country", 206, 0, 0, "photoshop.Country" },
    { "XMP:Credit", "Credit", 207, 0, 0, "photoshop.Credit" },
    { "XMP:Headline", "Headline", 208, 0, 0, "photoshop.Headline" },
    { "XMP:Instructions", "Instructions", 209, 0, 0, "photoshop.Instructions" },
    { "XMP:Source", "Source", 210, 0, 0, "photoshop.Source" },
    { "XMP:State", "State", 211, 0, 0, "photoshop.State" },
    { "XMP:ModifyDate", "Modify Date", 212, 0, 0, "xmp.ModifyDate" },
    { "XMP:CreateDate", "Create Date", 213, 0, 0, "xmp.CreateDate" },
    { "XMP:HierarchicalSubject", "Hierarchical Subject", 214, 0, 0, "lr.hierarchicalSubject" },
    { "XMP:TransRef", "Transmission reference", 215, 0, 0, "photoshop.TransmissionReference" },
    { "XMP:CopyrightInfo", "Copyright info URL", 215, 0, 0, "xmpRights.WebStatement" },
    { "XMP:Location", "Location", 215, 0, 0, "Iptc4xmpCore.Location" },
    { "XMP:CountryCode", "Country code", 215, 0, 0, "Iptc4xmpCore.CountryCode" },
    { "XMP:CoreAddress", "Address", 215, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrExtadr" },
    { "XMP:CoreCity", "City", 215, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCity" },
    { "XMP:CoreState", "State", 215, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrRegion" },
    { "XMP:CoreZIP", "ZIP code", 215, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrPcode" },
    { "XMP:CoreCountry", "Country", 215, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCtry" },
    { "XMP:CoreTelephon", "Telephon number", 215, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiTelWork" },
    { "XMP:CoreEmail", "Email", 215, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiEmailWork" },
    { "XMP:CoreWeb", "Web site", 215, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiUrlWork" },
    { "XMP:ExtPerson", "Person in image", 215, 0, 0, "Iptc4xmpExt.PersonInImage" },
    { "XMP:ExtName", "Name of organization represented", 215, 0, 0, "Iptc4xmpExt.OrganisationInImageName" },
    { "XMP:ExtCode", "Code of organization represented", 215, 0, 0, "Iptc4xmpExt.OrganisationInImageCode" },
    { "XMP:ExtEvent", "Event", 215, 0, 0, "Iptc4xmpExt.Event" },
    { "XMP:FwcCustom1", "Custom field 1", 215, 0, 0, "fwc.CustomField1" },
    { "XMP:FwcCustom2", "Custom field 2", 215, 0, 0, "fwc.CustomField2" },
    { "XMP:FwcCustom3", "Custom field 3", 215, 0, 0, "fwc.CustomField3" },
    { "XMP:FwcCustom4", "Custom field 4", 215, 0, 0, "fwc.CustomField4" },
    { "XMP:FwcCustom5", "Custom field 5", 215, 0, 0, "fwc.CustomField5" },
    { "XMP:FwcCustom6", "Custom field 6", 215, 0, 0, "fwc.CustomField6" },
    { "XMP:FwcCustom7", "Custom field 7", 215, 0, 0, "fwc.CustomField7" },
    { "XMP:FwcCustom8", "Custom field 8", 215, 0, 0, "fwc.CustomField8" },
    { "XMP:FwcCustom9", "Custom field 9", 215, 0, 0, "fwc.CustomField9" },
    { "XMP:FwcCustom10", "Custom field 10", 215, 0, 0, "fwc.CustomField10" },
    { nullptr, nullptr, 0 },
};

bool isDateField(int id)
{
    switch (id) {
    case FieldAccessedDate:
    case FieldCreationDate:
    case FieldModifiedDate:
    case FieldCurrentDate:
    case FieldExifDate:
    case FieldExifDateTaken:
    case FieldExifDateDigitized:
    case FieldMetaCreateDate:
    case FieldMetaModifyDate:
        return true;
    default:
        return false;
    }
}

const TemplateField *findTemplateField(const QString &name)
{
    static const auto byName = [] {
        QHash<QString, const TemplateField *> hash;
        for (const TemplateField *row = templateFieldTable; row->name; ++row)
            hash.insert(QString::fromLatin1(row->name).toLower(), row);
        return hash;
    }();
    return byName.value(name.toLower());
}

int templateFieldIndex(int id)
{
    for (int index = 0; templateFieldTable[index].name; ++index) {
        if (templateFieldTable[index].id == id)
            return index;
    }
    return -1;
}

const char *templateFieldName(int id)
{
    const int index = templateFieldIndex(id);
    return index < 0 ? nullptr : templateFieldTable[index].name;
}

QByteArray templateFieldNameForXmpPath(const QByteArray &xmpPath)
{
    for (const TemplateField *row = templateFieldTable; row->name; ++row) {
        if (row->xmpPath && xmpPath == row->xmpPath)
            return row->name;
    }
    return QByteArray();
}

QMap<int, QByteArray> iptcFieldNameMap()
{
    QMap<int, QByteArray> names;
    for (const TemplateField *row = templateFieldTable; row->name; ++row) {
        if (row->id <= FieldFirstExif || isIptcField(row->id))
            names.insert(row->tag, row->name);
    }
    return names;
}
