#include "items/templates/templatefieldtable.h"

#include "libzov/core/zov.h"

// Ends with a row whose name is null.
static const TemplateField templateFieldTable[] = {
    { "Filename", QT_TRANSLATE_NOOP("Info", "Filename"), FieldFilename },
    { "Filename With Ext", QT_TRANSLATE_NOOP("Info", "Filename (with extension)"), FieldFilenameWithExt },
    { "Filename Number", QT_TRANSLATE_NOOP("Info", "Filename (last number)"), FieldFilenameNumber },
    { "Directory", QT_TRANSLATE_NOOP("Info", "Folder"), FieldDirectory },
    { "Folder name", QT_TRANSLATE_NOOP("Info", "Folder name"), FieldFolderName },
    { "Accessed Date", QT_TRANSLATE_NOOP("Info", "Accessed date"), FieldAccessedDate },
    { "Creation Date", QT_TRANSLATE_NOOP("Info", "Creation date"), FieldCreationDate },
    { "Modified Date", QT_TRANSLATE_NOOP("Info", "Modified date"), FieldModifiedDate },
    { "Size B", QT_TRANSLATE_NOOP("Info", "Size (Bytes)"), FieldSizeB },
    { "Size KB", QT_TRANSLATE_NOOP("Info", "Size (KB)"), FieldSizeKB },
    { "Size", QT_TRANSLATE_NOOP("Info", "Size (Auto)"), FieldSize },
    { "Annotation", QT_TRANSLATE_NOOP("Info", "Annotation"), FieldAnnotation },
    { "File Index", QT_TRANSLATE_NOOP("Info", "File index"), FieldFileIndex },
    { "Zoom", QT_TRANSLATE_NOOP("Info", "Zoom"), FieldZoom },
    { "File Type", QT_TRANSLATE_NOOP("Info", "Type"), FieldFileType },
    { "Current Date", QT_TRANSLATE_NOOP("Info", "Current date"), FieldCurrentDate },
    { "Tag status", QT_TRANSLATE_NOOP("Info", "Tag status"), FieldTagStatus },
    { "Rating", QT_TRANSLATE_NOOP("Info", "Rating"), FieldRating },
    { "Color label", QT_TRANSLATE_NOOP("Info", "Color label"), FieldColorLabel },
    { "Rating Nb", QT_TRANSLATE_NOOP("Info", "Rating (number)"), FieldRatingNb },
    { "Color label Nb", QT_TRANSLATE_NOOP("Info", "Color label (number)"), FieldColorLabelNb },
    { "Categories", QT_TRANSLATE_NOOP("Info", "Categories"), FieldCategories },
    { "Format", QT_TRANSLATE_NOOP("Info", "Format"), FieldFormat },
    { "Width", QT_TRANSLATE_NOOP("Info", "Width"), FieldWidth },
    { "Height", QT_TRANSLATE_NOOP("Info", "Height"), FieldHeight },
    { "Bpp", QT_TRANSLATE_NOOP("Info", "BPP"), FieldBpp },
    { "Ratio", QT_TRANSLATE_NOOP("Info", "Ratio"), FieldRatio },
    { "RatioD", QT_TRANSLATE_NOOP("Info", "Ratio Decimal"), FieldRatioD },
    { "RatioWH", QT_TRANSLATE_NOOP("Info", "Width/Height Ratio"), FieldRatioWH },
    { "RatioHW", QT_TRANSLATE_NOOP("Info", "Height/Width Ratio"), FieldRatioHW },
    { "Comment", QT_TRANSLATE_NOOP("Info", "Comment"), FieldComment },
    { "DPI", QT_TRANSLATE_NOOP("Info", "DPI"), FieldDpi },
    { "DPI-X", QT_TRANSLATE_NOOP("Info", "DPI-X"), FieldDpiX },
    { "DPI-Y", QT_TRANSLATE_NOOP("Info", "DPI-Y"), FieldDpiY },
    { "WidthInch", QT_TRANSLATE_NOOP("Info", "Width (inch)"), FieldWidthInch },
    { "HeightInch", QT_TRANSLATE_NOOP("Info", "Height (inch)"), FieldHeightInch },
    { "WidthCm", QT_TRANSLATE_NOOP("Info", "Width (cm)"), FieldWidthCm },
    { "HeightCm", QT_TRANSLATE_NOOP("Info", "Height (cm)"), FieldHeightCm },
    { "WidthMm", QT_TRANSLATE_NOOP("Info", "Width (mm)"), FieldWidthMm },
    { "HeightMm", QT_TRANSLATE_NOOP("Info", "Height (mm)"), FieldHeightMm },
    { "MPixels", QT_TRANSLATE_NOOP("Info", "MPixels"), FieldMPixels },
    { "Color Model", QT_TRANSLATE_NOOP("Info", "Color model"), FieldColorModel },
    { "Compression", QT_TRANSLATE_NOOP("Info", "Compression"), FieldCompression },
    { "Color Profile", "Color profile", FieldColorProfile },
    { "DstWidth", QT_TRANSLATE_NOOP("Info", "Width"), FieldDstWidth },
    { "DstHeight", QT_TRANSLATE_NOOP("Info", "Height"), FieldDstHeight },
    { "DstBpp", QT_TRANSLATE_NOOP("Info", "BPP"), FieldDstBpp },
    { "DstDPI", QT_TRANSLATE_NOOP("Info", "DPI"), FieldDstDpi },
    { "DstWidthInch", QT_TRANSLATE_NOOP("Info", "Width (inch)"), FieldDstWidthInch },
    { "DstHeightInch", QT_TRANSLATE_NOOP("Info", "Height (inch)"), FieldDstHeightInch },
    { "DstWidthCm", QT_TRANSLATE_NOOP("Info", "Width (cm)"), FieldDstWidthCm },
    { "DstHeightCm", QT_TRANSLATE_NOOP("Info", "Height (cm)"), FieldDstHeightCm },
    { "Output Filename Ext", QT_TRANSLATE_NOOP("Info", "Output filename (with extension)"), FieldOutputFilenameExt },
    { "Output Filename", QT_TRANSLATE_NOOP("Info", "Output filename"), FieldOutputFilename },
    { "META:LensID", QT_TRANSLATE_NOOP("Info", "LensID"), FieldMetaLensId },
    { "META:CreateDate", QT_TRANSLATE_NOOP("Info", "Create date"), FieldMetaCreateDate },
    { "META:ModifyDate", QT_TRANSLATE_NOOP("Info", "Modify date"), FieldMetaModifyDate },
    { "Extra:parameters", "Extra", FieldExtraParameters },
    { "Extra:prompt", "Extra", FieldExtraPrompt },
    { "EXIF:Make", QT_TRANSLATE_NOOP("InfoExif", "Maker"), 66, 0x010F },
    { "EXIF:Model", QT_TRANSLATE_NOOP("InfoExif", "Model"), 67, 0x0110 },
    { "EXIF:Artist", QT_TRANSLATE_NOOP("InfoExif", "Artist"), 68, 0x013B },
    { "EXIF:Copyright", QT_TRANSLATE_NOOP("InfoExif", "Copyright"), 69, 0x8298 },
    { "EXIF:Date", QT_TRANSLATE_NOOP("InfoExif", "Date/time modified"), 71, 0x0132 },
    { "EXIF:Orientation", QT_TRANSLATE_NOOP("InfoExif", "Orientation"), 72, 0x0112 },
    { "EXIF:X-Res", QT_TRANSLATE_NOOP("InfoExif", "X-Resolution"), 73, 0x011A },
    { "EXIF:Y-Res", QT_TRANSLATE_NOOP("InfoExif", "Y-Resolution"), 74, 0x011B },
    { "EXIF:Res Unit", QT_TRANSLATE_NOOP("InfoExif", "Resolution unit"), 75, 0x0128 },
    { "EXIF:Primary chroma", QT_TRANSLATE_NOOP("InfoExif", "Primary chromaticities"), 76, 0x013F },
    { "EXIF:YCbCr-Coef", QT_TRANSLATE_NOOP("InfoExif", "YCbCr-Coefficients"), 77, 0x0211 },
    { "EXIF:YCbCr-Pos", QT_TRANSLATE_NOOP("InfoExif", "YCbCr-Positioning"), 78, 0x0213 },
    { "EXIF:Ref. black/white", QT_TRANSLATE_NOOP("InfoExif", "Ref. black/white"), 79, 0x0214 },
    { "EXIF:Software", QT_TRANSLATE_NOOP("InfoExif", "Software"), 80, 0x0131 },
    { "EXIF:XPTitle", QT_TRANSLATE_NOOP("InfoExif", "XP Title"), 81, 0x9C9B },
    { "EXIF:XPComment", QT_TRANSLATE_NOOP("InfoExif", "XP Comment"), 82, 0x9C9C },
    { "EXIF:XPAuthor", QT_TRANSLATE_NOOP("InfoExif", "XP Author"), 83, 0x9C9D },
    { "EXIF:XPKeywords", QT_TRANSLATE_NOOP("InfoExif", "XP Keywords"), 84, 0x9C9E },
    { "EXIF:XPSubject", QT_TRANSLATE_NOOP("InfoExif", "XP Subject"), 85, 0x9C9F },
    { "EXIF:User Comment", QT_TRANSLATE_NOOP("InfoExif", "User comment"), 86, 0x9286 },
    { "EXIF:Date Taken", QT_TRANSLATE_NOOP("InfoExif", "Date taken"), 87, 0x9003 },
    { "EXIF:Date Digitized", QT_TRANSLATE_NOOP("InfoExif", "Date digitized"), 88, 0x9004 },
    { "EXIF:Exposure Time", QT_TRANSLATE_NOOP("InfoExif", "Exposure time (s)"), 89, 0x829A },
    { "EXIF:Exposure Program", QT_TRANSLATE_NOOP("InfoExif", "Exposure Program"), 90, 0x8822 },
    { "EXIF:Exposure Mode", QT_TRANSLATE_NOOP("InfoExif", "Exposure Mode"), 91, 0xA402 },
    { "EXIF:Exposure Bias", QT_TRANSLATE_NOOP("InfoExif", "Exposure Bias"), 92, 0x9204 },
    { "EXIF:Exposure Index", QT_TRANSLATE_NOOP("InfoExif", "Exposure Index"), 93, 0xA215 },
    { "EXIF:F-Number", QT_TRANSLATE_NOOP("InfoExif", "F-Number"), 94, 0x829D },
    { "EXIF:Focal Length", QT_TRANSLATE_NOOP("InfoExif", "Focal length (mm)"), 95, 0x920A },
    { "EXIF:Focal Length 35mm", QT_TRANSLATE_NOOP("InfoExif", "35mm Focal length"), 96, 0xA405 },
    { "EXIF:ISO Value", QT_TRANSLATE_NOOP("InfoExif", "ISO Value"), 97, 0x8827 },
    { "EXIF:Shutter Speed", QT_TRANSLATE_NOOP("InfoExif", "Shutter speed (s)"), 98, 0x9201 },
    { "EXIF:Aperture", QT_TRANSLATE_NOOP("InfoExif", "Aperture"), 99, 0x9202 },
    { "EXIF:Max. Aperture", QT_TRANSLATE_NOOP("InfoExif", "Max. aperture"), 100, 0x9205 },
    { "EXIF:Colour space", QT_TRANSLATE_NOOP("InfoExif", "Color space"), 101, 0xA001 },
    { "EXIF:Digital Zoom", QT_TRANSLATE_NOOP("InfoExif", "Digital zoom"), 102, 0xA404 },
    { "EXIF:Subject Distance", QT_TRANSLATE_NOOP("InfoExif", "Subject Distance (m)"), 103, 0x9206 },
    { "EXIF:Subj. Dist. Range", QT_TRANSLATE_NOOP("InfoExif", "Subj. Dist. Range"), 104, 0xA40C },
    { "EXIF:Subject Location", QT_TRANSLATE_NOOP("InfoExif", "Subject location"), 105, 0xA214 },
    { "EXIF:Flash", QT_TRANSLATE_NOOP("InfoExif", "Flash"), 106, 0x9209 },
    { "EXIF:Flash Energy", QT_TRANSLATE_NOOP("InfoExif", "Flash energy"), 107, 0xA20B },
    { "EXIF:Metering Mode", QT_TRANSLATE_NOOP("InfoExif", "Metering mode"), 108, 0x9207 },
    { "EXIF:Gain Control", QT_TRANSLATE_NOOP("InfoExif", "Gain control"), 109, 0xA407 },
    { "EXIF:Light Source", QT_TRANSLATE_NOOP("InfoExif", "Light source"), 110, 0x9208 },
    { "EXIF:White Balance", QT_TRANSLATE_NOOP("InfoExif", "White balance"), 111, 0xA403 },
    { "EXIF:Contrast", QT_TRANSLATE_NOOP("InfoExif", "Contrast"), 112, 0xA408 },
    { "EXIF:Saturation", QT_TRANSLATE_NOOP("InfoExif", "Saturation"), 113, 0xA409 },
    { "EXIF:Sharpness", QT_TRANSLATE_NOOP("InfoExif", "Sharpness"), 114, 0xA40A },
    { "EXIF:Brightness", QT_TRANSLATE_NOOP("InfoExif", "Brightness"), 115, 0x9203 },
    { "EXIF:Spectral Sens.", QT_TRANSLATE_NOOP("InfoExif", "Spectral sensitivity"), 116, 0x8824 },
    { "EXIF:Spatial Freq. response", QT_TRANSLATE_NOOP("InfoExif", "Spatial freq. response"), 117, 0xA20C },
    { "EXIF:Sensing Method", QT_TRANSLATE_NOOP("InfoExif", "Sensing method"), 118, 0xA217 },
    { "EXIF:File Source", QT_TRANSLATE_NOOP("InfoExif", "File source"), 119, 0xA300 },
    { "EXIF:CFA Pattern", QT_TRANSLATE_NOOP("InfoExif", "CFA pattern"), 120, 0xA302 },
    { "EXIF:Custom Rendered", QT_TRANSLATE_NOOP("InfoExif", "Custom rendered"), 121, 0xA401 },
    { "EXIF:Device Settings desc.", QT_TRANSLATE_NOOP("InfoExif", "Device settings desc."), 122, 0xA40B },
    { "EXIF:Scene Type", QT_TRANSLATE_NOOP("InfoExif", "Scene type"), 123, 0xA301 },
    { "EXIF:Scene Capture Type", QT_TRANSLATE_NOOP("InfoExif", "Scene capture type"), 124, 0xA406 },
    { "EXIF:Image-ID", QT_TRANSLATE_NOOP("InfoExif", "Image-ID"), 125, 0xA420 },
    { "EXIF:Image Width", QT_TRANSLATE_NOOP("InfoExif", "Image width"), 126, 0xA002 },
    { "EXIF:Image Height", QT_TRANSLATE_NOOP("InfoExif", "Image height"), 127, 0xA003 },
    { "EXIF:Image Description", QT_TRANSLATE_NOOP("InfoExif", "Image description"), 128, 0x010E },
    { "EXIF:Components Conf.", QT_TRANSLATE_NOOP("InfoExif", "Components configuration"), 129, 0x9101 },
    { "EXIF:Photometric Int.", QT_TRANSLATE_NOOP("InfoExif", "Photometric interpretation"), 130, 0x0106 },
    { "EXIF:Focal Plane X-Resolution", QT_TRANSLATE_NOOP("InfoExif", "Focal Plane X-Resolution"), 131, 0xA20E },
    { "EXIF:Focal Plane Y-Resolution", QT_TRANSLATE_NOOP("InfoExif", "Focal Plane Y-Resolution"), 132, 0xA20F },
    { "EXIF:Focal Plane Res. Unit", QT_TRANSLATE_NOOP("InfoExif", "Focal Plane Res. Unit"), 133, 0xA210 },
    { "EXIF:EXIF Version", QT_TRANSLATE_NOOP("InfoExif", "EXIF Version"), 134, 0x9000 },
    { "EXIF:White Point", QT_TRANSLATE_NOOP("InfoExif", "White point"), 135, 0x013E },
    { "EXIF:Lens Make", QT_TRANSLATE_NOOP("InfoExif", "Lens Make"), 146, 0xA433 },
    { "EXIF:Lens Model", QT_TRANSLATE_NOOP("InfoExif", "Lens Model"), 147, 0xA434 },
    { "EXIF:Latitude Ref", QT_TRANSLATE_NOOP("InfoExif", "Latitude ref."), 136, 0x0001, ZOV_IFD_GPS },
    { "EXIF:Latitude", QT_TRANSLATE_NOOP("InfoExif", "Latitude"), 137, 0x0002, ZOV_IFD_GPS },
    { "EXIF:Longitude Ref", QT_TRANSLATE_NOOP("InfoExif", "Longitude ref."), 138, 0x0003, ZOV_IFD_GPS },
    { "EXIF:Longitude", QT_TRANSLATE_NOOP("InfoExif", "Longitude"), 139, 0x0004, ZOV_IFD_GPS },
    { "EXIF:Altitude Ref", QT_TRANSLATE_NOOP("InfoExif", "Altitude ref."), 140, 0x0005, ZOV_IFD_GPS },
    { "EXIF:Altitude", QT_TRANSLATE_NOOP("InfoExif", "Altitude"), 141, 0x0006, ZOV_IFD_GPS },
    { "EXIF:Direction Ref", QT_TRANSLATE_NOOP("InfoExif", "Direction ref."), 142, 0x0010, ZOV_IFD_GPS },
    { "EXIF:Direction", QT_TRANSLATE_NOOP("InfoExif", "Direction"), 143, 0x0011, ZOV_IFD_GPS },
    { "EXIF:Latitude(f)", QT_TRANSLATE_NOOP("InfoExif", "Latitude (value)"), 144, 0x0002, ZOV_IFD_GPS },
    { "EXIF:Longitude(f)", QT_TRANSLATE_NOOP("InfoExif", "Longitude (value)"), 145, 0x0004, ZOV_IFD_GPS },
    { "EXIF:Location Code", QT_TRANSLATE_NOOP("InfoExif", "Location Code"), 148, 0, ZOV_IFD_GPS },
    { "IPTC:Caption", QT_TRANSLATE_NOOP("InfoIptc", "Caption"), 149, 120 },
    { "IPTC:Caption Writer", QT_TRANSLATE_NOOP("InfoIptc", "Caption writer"), 150, 122 },
    { "IPTC:Headline", QT_TRANSLATE_NOOP("InfoIptc", "Headline"), 151, 105 },
    { "IPTC:Special Inst.", QT_TRANSLATE_NOOP("InfoIptc", "Special instructions"), 152, 40 },
    { "IPTC:Keywords", QT_TRANSLATE_NOOP("InfoIptc", "Keywords"), 153, 25 },
    { "IPTC:Category", QT_TRANSLATE_NOOP("InfoIptc", "Category"), 154, 15 },
    { "IPTC:Sup. Category", QT_TRANSLATE_NOOP("InfoIptc", "Supplemental categories"), 155, 20 },
    { "IPTC:Copyright", QT_TRANSLATE_NOOP("InfoIptc", "Copyright"), 156, 116 },
    { "IPTC:Byline", QT_TRANSLATE_NOOP("InfoIptc", "Byline"), 157, 80 },
    { "IPTC:Byline Title", QT_TRANSLATE_NOOP("InfoIptc", "Byline title"), 158, 85 },
    { "IPTC:Credit", QT_TRANSLATE_NOOP("InfoIptc", "Credit"), 159, 110 },
    { "IPTC:Source", QT_TRANSLATE_NOOP("InfoIptc", "Source"), 160, 115 },
    { "IPTC:Edit Status", QT_TRANSLATE_NOOP("InfoIptc", "Edit status"), 161, 7 },
    { "IPTC:Priority", QT_TRANSLATE_NOOP("InfoIptc", "Priority"), 162, 10 },
    { "IPTC:Cycle", QT_TRANSLATE_NOOP("InfoIptc", "Cycle"), 163, 75 },
    { "IPTC:Job ID", QT_TRANSLATE_NOOP("InfoIptc", "Job ID"), 164, 22 },
    { "IPTC:Program", QT_TRANSLATE_NOOP("InfoIptc", "Program"), 165, 65 },
    { "IPTC:Object Name", QT_TRANSLATE_NOOP("InfoIptc", "Document title"), 166, 5 },
    { "IPTC:Created Date", QT_TRANSLATE_NOOP("InfoIptc", "Created date"), 167, 55 },
    { "IPTC:Released Date", QT_TRANSLATE_NOOP("InfoIptc", "Released date"), 168, 30 },
    { "IPTC:City", QT_TRANSLATE_NOOP("InfoIptc", "City"), 169, 90 },
    { "IPTC:Sublocation", QT_TRANSLATE_NOOP("InfoIptc", "Location"), 170, 92 },
    { "IPTC:State", QT_TRANSLATE_NOOP("InfoIptc", "State"), 171, 95 },
    { "IPTC:Country", QT_TRANSLATE_NOOP("InfoIptc", "Country"), 172, 101 },
    { "IPTC:Country Code", QT_TRANSLATE_NOOP("InfoIptc", "Country code"), 173, 100 },
    { "IPTC:Original Trans. ref.", QT_TRANSLATE_NOOP("InfoIptc", "Original trans. ref."), 174, 103 },
    { "IPTC:Contact", QT_TRANSLATE_NOOP("InfoIptc", "Contact"), 175, 118 },
    { "IPTC:Location", QT_TRANSLATE_NOOP("InfoIptc", "Content location"), 176, 27 },
    { "XMP:Creator", QT_TRANSLATE_NOOP("InfoIptc", "Creator"), 198, 0, 0, "dc.creator" },
    { "XMP:Description", QT_TRANSLATE_NOOP("InfoIptc", "Description"), 199, 0, 0, "dc.description" },
    { "XMP:rights", QT_TRANSLATE_NOOP("InfoIptc", "Copyright"), 200, 0, 0, "dc.rights" },
    { "XMP:subject", QT_TRANSLATE_NOOP("InfoIptc", "Subject"), 201, 0, 0, "dc.subject" },
    { "XMP:Title", QT_TRANSLATE_NOOP("InfoIptc", "Title"), 202, 0, 0, "dc.title" },
    { "XMP:AuthorsPosition", QT_TRANSLATE_NOOP("InfoIptc", "Authors position"), 203, 0, 0,
        "photoshop.AuthorsPosition" },
    { "XMP:CaptionWriter", QT_TRANSLATE_NOOP("InfoIptc", "Caption writer"), 204, 0, 0, "photoshop.CaptionWriter" },
    { "XMP:City", QT_TRANSLATE_NOOP("InfoIptc", "City"), 205, 0, 0, "photoshop.City" },
    { "XMP:Country", QT_TRANSLATE_NOOP("InfoIptc", "Country"), 206, 0, 0, "photoshop.Country" },
    { "XMP:Credit", QT_TRANSLATE_NOOP("InfoIptc", "Credit"), 207, 0, 0, "photoshop.Credit" },
    { "XMP:Headline", QT_TRANSLATE_NOOP("InfoIptc", "Headline"), 208, 0, 0, "photoshop.Headline" },
    { "XMP:Instructions", QT_TRANSLATE_NOOP("InfoIptc", "Instructions"), 209, 0, 0, "photoshop.Instructions" },
    { "XMP:Source", QT_TRANSLATE_NOOP("InfoIptc", "Source"), 210, 0, 0, "photoshop.Source" },
    { "XMP:State", QT_TRANSLATE_NOOP("InfoIptc", "State"), 211, 0, 0, "photoshop.State" },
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

const TemplateField *findTemplateField(int id)
{
    for (const TemplateField *row = templateFieldTable; row->name; ++row) {
        if (row->id == id)
            return row;
    }
    return nullptr;
}

const char *templateFieldName(int id)
{
    const TemplateField *field = findTemplateField(id);
    return field ? field->name : nullptr;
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
