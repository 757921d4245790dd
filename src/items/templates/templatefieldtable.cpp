#include "items/templates/templatefieldtable.h"

#include "libzov/core/zov.h"

// Ends with a row whose name is null.
// clang-format off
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
    { "EXIF:Make", QT_TRANSLATE_NOOP("InfoExif", "Maker"), FieldExifMake, 0x010F },
    { "EXIF:Model", QT_TRANSLATE_NOOP("InfoExif", "Model"), FieldExifModel, 0x0110 },
    { "EXIF:Artist", QT_TRANSLATE_NOOP("InfoExif", "Artist"), FieldExifArtist, 0x013B },
    { "EXIF:Copyright", QT_TRANSLATE_NOOP("InfoExif", "Copyright"), FieldExifCopyright, 0x8298 },
    { "EXIF:Date", QT_TRANSLATE_NOOP("InfoExif", "Date/time modified"), FieldExifDate, 0x0132 },
    { "EXIF:Orientation", QT_TRANSLATE_NOOP("InfoExif", "Orientation"), FieldExifOrientation, 0x0112 },
    { "EXIF:X-Res", QT_TRANSLATE_NOOP("InfoExif", "X-Resolution"), FieldExifResolutionX, 0x011A },
    { "EXIF:Y-Res", QT_TRANSLATE_NOOP("InfoExif", "Y-Resolution"), FieldExifResolutionY, 0x011B },
    { "EXIF:Res Unit", QT_TRANSLATE_NOOP("InfoExif", "Resolution unit"), FieldExifResolutionUnit, 0x0128 },
    { "EXIF:Primary chroma", QT_TRANSLATE_NOOP("InfoExif", "Primary chromaticities"), FieldExifPrimaryChromaticities, 0x013F },
    { "EXIF:YCbCr-Coef", QT_TRANSLATE_NOOP("InfoExif", "YCbCr-Coefficients"), FieldExifYCbCrCoefficients, 0x0211 },
    { "EXIF:YCbCr-Pos", QT_TRANSLATE_NOOP("InfoExif", "YCbCr-Positioning"), FieldExifYCbCrPositioning, 0x0213 },
    { "EXIF:Ref. black/white", QT_TRANSLATE_NOOP("InfoExif", "Ref. black/white"), FieldExifReferenceBlackWhite, 0x0214 },
    { "EXIF:Software", QT_TRANSLATE_NOOP("InfoExif", "Software"), FieldExifSoftware, 0x0131 },
    { "EXIF:XPTitle", QT_TRANSLATE_NOOP("InfoExif", "XP Title"), FieldExifXpTitle, 0x9C9B },
    { "EXIF:XPComment", QT_TRANSLATE_NOOP("InfoExif", "XP Comment"), FieldExifXpComment, 0x9C9C },
    { "EXIF:XPAuthor", QT_TRANSLATE_NOOP("InfoExif", "XP Author"), FieldExifXpAuthor, 0x9C9D },
    { "EXIF:XPKeywords", QT_TRANSLATE_NOOP("InfoExif", "XP Keywords"), FieldExifXpKeywords, 0x9C9E },
    { "EXIF:XPSubject", QT_TRANSLATE_NOOP("InfoExif", "XP Subject"), FieldExifXpSubject, 0x9C9F },
    { "EXIF:User Comment", QT_TRANSLATE_NOOP("InfoExif", "User comment"), FieldExifUserComment, 0x9286 },
    { "EXIF:Date Taken", QT_TRANSLATE_NOOP("InfoExif", "Date taken"), FieldExifDateTaken, 0x9003 },
    { "EXIF:Date Digitized", QT_TRANSLATE_NOOP("InfoExif", "Date digitized"), FieldExifDateDigitized, 0x9004 },
    { "EXIF:Exposure Time", QT_TRANSLATE_NOOP("InfoExif", "Exposure time (s)"), FieldExifExposureTime, 0x829A },
    { "EXIF:Exposure Program", QT_TRANSLATE_NOOP("InfoExif", "Exposure Program"), FieldExifExposureProgram, 0x8822 },
    { "EXIF:Exposure Mode", QT_TRANSLATE_NOOP("InfoExif", "Exposure Mode"), FieldExifExposureMode, 0xA402 },
    { "EXIF:Exposure Bias", QT_TRANSLATE_NOOP("InfoExif", "Exposure Bias"), FieldExifExposureBias, 0x9204 },
    { "EXIF:Exposure Index", QT_TRANSLATE_NOOP("InfoExif", "Exposure Index"), FieldExifExposureIndex, 0xA215 },
    { "EXIF:F-Number", QT_TRANSLATE_NOOP("InfoExif", "F-Number"), FieldExifFNumber, 0x829D },
    { "EXIF:Focal Length", QT_TRANSLATE_NOOP("InfoExif", "Focal length (mm)"), FieldExifFocalLength, 0x920A },
    { "EXIF:Focal Length 35mm", QT_TRANSLATE_NOOP("InfoExif", "35mm Focal length"), FieldExifFocalLength35mm, 0xA405 },
    { "EXIF:ISO Value", QT_TRANSLATE_NOOP("InfoExif", "ISO Value"), FieldExifIso, 0x8827 },
    { "EXIF:Shutter Speed", QT_TRANSLATE_NOOP("InfoExif", "Shutter speed (s)"), FieldExifShutterSpeed, 0x9201 },
    { "EXIF:Aperture", QT_TRANSLATE_NOOP("InfoExif", "Aperture"), FieldExifAperture, 0x9202 },
    { "EXIF:Max. Aperture", QT_TRANSLATE_NOOP("InfoExif", "Max. aperture"), FieldExifMaxAperture, 0x9205 },
    { "EXIF:Colour space", QT_TRANSLATE_NOOP("InfoExif", "Color space"), FieldExifColorSpace, 0xA001 },
    { "EXIF:Digital Zoom", QT_TRANSLATE_NOOP("InfoExif", "Digital zoom"), FieldExifDigitalZoom, 0xA404 },
    { "EXIF:Subject Distance", QT_TRANSLATE_NOOP("InfoExif", "Subject Distance (m)"), FieldExifSubjectDistance, 0x9206 },
    { "EXIF:Subj. Dist. Range", QT_TRANSLATE_NOOP("InfoExif", "Subj. Dist. Range"), FieldExifSubjectDistanceRange, 0xA40C },
    { "EXIF:Subject Location", QT_TRANSLATE_NOOP("InfoExif", "Subject location"), FieldExifSubjectLocation, 0xA214 },
    { "EXIF:Flash", QT_TRANSLATE_NOOP("InfoExif", "Flash"), FieldExifFlash, 0x9209 },
    { "EXIF:Flash Energy", QT_TRANSLATE_NOOP("InfoExif", "Flash energy"), FieldExifFlashEnergy, 0xA20B },
    { "EXIF:Metering Mode", QT_TRANSLATE_NOOP("InfoExif", "Metering mode"), FieldExifMeteringMode, 0x9207 },
    { "EXIF:Gain Control", QT_TRANSLATE_NOOP("InfoExif", "Gain control"), FieldExifGainControl, 0xA407 },
    { "EXIF:Light Source", QT_TRANSLATE_NOOP("InfoExif", "Light source"), FieldExifLightSource, 0x9208 },
    { "EXIF:White Balance", QT_TRANSLATE_NOOP("InfoExif", "White balance"), FieldExifWhiteBalance, 0xA403 },
    { "EXIF:Contrast", QT_TRANSLATE_NOOP("InfoExif", "Contrast"), FieldExifContrast, 0xA408 },
    { "EXIF:Saturation", QT_TRANSLATE_NOOP("InfoExif", "Saturation"), FieldExifSaturation, 0xA409 },
    { "EXIF:Sharpness", QT_TRANSLATE_NOOP("InfoExif", "Sharpness"), FieldExifSharpness, 0xA40A },
    { "EXIF:Brightness", QT_TRANSLATE_NOOP("InfoExif", "Brightness"), FieldExifBrightness, 0x9203 },
    { "EXIF:Spectral Sens.", QT_TRANSLATE_NOOP("InfoExif", "Spectral sensitivity"), FieldExifSpectralSensitivity, 0x8824 },
    { "EXIF:Spatial Freq. response", QT_TRANSLATE_NOOP("InfoExif", "Spatial freq. response"), FieldExifSpatialFrequency, 0xA20C },
    { "EXIF:Sensing Method", QT_TRANSLATE_NOOP("InfoExif", "Sensing method"), FieldExifSensingMethod, 0xA217 },
    { "EXIF:File Source", QT_TRANSLATE_NOOP("InfoExif", "File source"), FieldExifFileSource, 0xA300 },
    { "EXIF:CFA Pattern", QT_TRANSLATE_NOOP("InfoExif", "CFA pattern"), FieldExifCfaPattern, 0xA302 },
    { "EXIF:Custom Rendered", QT_TRANSLATE_NOOP("InfoExif", "Custom rendered"), FieldExifCustomRendered, 0xA401 },
    { "EXIF:Device Settings desc.", QT_TRANSLATE_NOOP("InfoExif", "Device settings desc."), FieldExifDeviceSettings, 0xA40B },
    { "EXIF:Scene Type", QT_TRANSLATE_NOOP("InfoExif", "Scene type"), FieldExifSceneType, 0xA301 },
    { "EXIF:Scene Capture Type", QT_TRANSLATE_NOOP("InfoExif", "Scene capture type"), FieldExifSceneCaptureType, 0xA406 },
    { "EXIF:Image-ID", QT_TRANSLATE_NOOP("InfoExif", "Image-ID"), FieldExifImageId, 0xA420 },
    { "EXIF:Image Width", QT_TRANSLATE_NOOP("InfoExif", "Image width"), FieldExifImageWidth, 0xA002 },
    { "EXIF:Image Height", QT_TRANSLATE_NOOP("InfoExif", "Image height"), FieldExifImageHeight, 0xA003 },
    { "EXIF:Image Description", QT_TRANSLATE_NOOP("InfoExif", "Image description"), FieldExifImageDescription, 0x010E },
    { "EXIF:Components Conf.", QT_TRANSLATE_NOOP("InfoExif", "Components configuration"), FieldExifComponentsConfiguration, 0x9101 },
    { "EXIF:Photometric Int.", QT_TRANSLATE_NOOP("InfoExif", "Photometric interpretation"), FieldExifPhotometricInterpretation, 0x0106 },
    { "EXIF:Focal Plane X-Resolution", QT_TRANSLATE_NOOP("InfoExif", "Focal Plane X-Resolution"), FieldExifFocalPlaneResolutionX, 0xA20E },
    { "EXIF:Focal Plane Y-Resolution", QT_TRANSLATE_NOOP("InfoExif", "Focal Plane Y-Resolution"), FieldExifFocalPlaneResolutionY, 0xA20F },
    { "EXIF:Focal Plane Res. Unit", QT_TRANSLATE_NOOP("InfoExif", "Focal Plane Res. Unit"), FieldExifFocalPlaneResolutionUnit, 0xA210 },
    { "EXIF:EXIF Version", QT_TRANSLATE_NOOP("InfoExif", "EXIF Version"), FieldExifVersion, 0x9000 },
    { "EXIF:White Point", QT_TRANSLATE_NOOP("InfoExif", "White point"), FieldExifWhitePoint, 0x013E },
    { "EXIF:Lens Make", QT_TRANSLATE_NOOP("InfoExif", "Lens Make"), FieldExifLensMake, 0xA433 },
    { "EXIF:Lens Model", QT_TRANSLATE_NOOP("InfoExif", "Lens Model"), FieldExifLensModel, 0xA434 },
    { "EXIF:Latitude Ref", QT_TRANSLATE_NOOP("InfoExif", "Latitude ref."), FieldExifLatitudeRef, 0x0001, ZOV_IFD_GPS },
    { "EXIF:Latitude", QT_TRANSLATE_NOOP("InfoExif", "Latitude"), FieldExifLatitude, 0x0002, ZOV_IFD_GPS },
    { "EXIF:Longitude Ref", QT_TRANSLATE_NOOP("InfoExif", "Longitude ref."), FieldExifLongitudeRef, 0x0003, ZOV_IFD_GPS },
    { "EXIF:Longitude", QT_TRANSLATE_NOOP("InfoExif", "Longitude"), FieldExifLongitude, 0x0004, ZOV_IFD_GPS },
    { "EXIF:Altitude Ref", QT_TRANSLATE_NOOP("InfoExif", "Altitude ref."), FieldExifAltitudeRef, 0x0005, ZOV_IFD_GPS },
    { "EXIF:Altitude", QT_TRANSLATE_NOOP("InfoExif", "Altitude"), FieldExifAltitude, 0x0006, ZOV_IFD_GPS },
    { "EXIF:Direction Ref", QT_TRANSLATE_NOOP("InfoExif", "Direction ref."), FieldExifDirectionRef, 0x0010, ZOV_IFD_GPS },
    { "EXIF:Direction", QT_TRANSLATE_NOOP("InfoExif", "Direction"), FieldExifDirection, 0x0011, ZOV_IFD_GPS },
    { "EXIF:Latitude(f)", QT_TRANSLATE_NOOP("InfoExif", "Latitude (value)"), FieldExifLatitudeValue, 0x0002, ZOV_IFD_GPS },
    { "EXIF:Longitude(f)", QT_TRANSLATE_NOOP("InfoExif", "Longitude (value)"), FieldExifLongitudeValue, 0x0004, ZOV_IFD_GPS },
    { "EXIF:Location Code", QT_TRANSLATE_NOOP("InfoExif", "Location Code"), FieldExifLocationCode, 0, ZOV_IFD_GPS },
    { "IPTC:Caption", QT_TRANSLATE_NOOP("InfoIptc", "Caption"), FieldIptcCaption, 120 },
    { "IPTC:Caption Writer", QT_TRANSLATE_NOOP("InfoIptc", "Caption writer"), FieldIptcCaptionWriter, 122 },
    { "IPTC:Headline", QT_TRANSLATE_NOOP("InfoIptc", "Headline"), FieldIptcHeadline, 105 },
    { "IPTC:Special Inst.", QT_TRANSLATE_NOOP("InfoIptc", "Special instructions"), FieldIptcSpecialInstructions, 40 },
    { "IPTC:Keywords", QT_TRANSLATE_NOOP("InfoIptc", "Keywords"), FieldIptcKeywords, 25 },
    { "IPTC:Category", QT_TRANSLATE_NOOP("InfoIptc", "Category"), FieldIptcCategory, 15 },
    { "IPTC:Sup. Category", QT_TRANSLATE_NOOP("InfoIptc", "Supplemental categories"), FieldIptcSupplementalCategories, 20 },
    { "IPTC:Copyright", QT_TRANSLATE_NOOP("InfoIptc", "Copyright"), FieldIptcCopyright, 116 },
    { "IPTC:Byline", QT_TRANSLATE_NOOP("InfoIptc", "Byline"), FieldIptcByline, 80 },
    { "IPTC:Byline Title", QT_TRANSLATE_NOOP("InfoIptc", "Byline title"), FieldIptcBylineTitle, 85 },
    { "IPTC:Credit", QT_TRANSLATE_NOOP("InfoIptc", "Credit"), FieldIptcCredit, 110 },
    { "IPTC:Source", QT_TRANSLATE_NOOP("InfoIptc", "Source"), FieldIptcSource, 115 },
    { "IPTC:Edit Status", QT_TRANSLATE_NOOP("InfoIptc", "Edit status"), FieldIptcEditStatus, 7 },
    { "IPTC:Priority", QT_TRANSLATE_NOOP("InfoIptc", "Priority"), FieldIptcPriority, 10 },
    { "IPTC:Cycle", QT_TRANSLATE_NOOP("InfoIptc", "Cycle"), FieldIptcCycle, 75 },
    { "IPTC:Job ID", QT_TRANSLATE_NOOP("InfoIptc", "Job ID"), FieldIptcJobId, 22 },
    { "IPTC:Program", QT_TRANSLATE_NOOP("InfoIptc", "Program"), FieldIptcProgram, 65 },
    { "IPTC:Object Name", QT_TRANSLATE_NOOP("InfoIptc", "Document title"), FieldIptcObjectName, 5 },
    { "IPTC:Created Date", QT_TRANSLATE_NOOP("InfoIptc", "Created date"), FieldIptcCreatedDate, 55 },
    { "IPTC:Released Date", QT_TRANSLATE_NOOP("InfoIptc", "Released date"), FieldIptcReleasedDate, 30 },
    { "IPTC:City", QT_TRANSLATE_NOOP("InfoIptc", "City"), FieldIptcCity, 90 },
    { "IPTC:Sublocation", QT_TRANSLATE_NOOP("InfoIptc", "Location"), FieldIptcSublocation, 92 },
    { "IPTC:State", QT_TRANSLATE_NOOP("InfoIptc", "State"), FieldIptcState, 95 },
    { "IPTC:Country", QT_TRANSLATE_NOOP("InfoIptc", "Country"), FieldIptcCountry, 101 },
    { "IPTC:Country Code", QT_TRANSLATE_NOOP("InfoIptc", "Country code"), FieldIptcCountryCode, 100 },
    { "IPTC:Original Trans. ref.", QT_TRANSLATE_NOOP("InfoIptc", "Original trans. ref."), FieldIptcTransmissionReference, 103 },
    { "IPTC:Contact", QT_TRANSLATE_NOOP("InfoIptc", "Contact"), FieldIptcContact, 118 },
    { "IPTC:Location", QT_TRANSLATE_NOOP("InfoIptc", "Content location"), FieldIptcLocation, 27 },
    { "XMP:Creator", QT_TRANSLATE_NOOP("InfoIptc", "Creator"), FieldXmpCreator, 0, 0, "dc.creator" },
    { "XMP:Description", QT_TRANSLATE_NOOP("InfoIptc", "Description"), FieldXmpDescription, 0, 0, "dc.description" },
    { "XMP:rights", QT_TRANSLATE_NOOP("InfoIptc", "Copyright"), FieldXmpRights, 0, 0, "dc.rights" },
    { "XMP:subject", QT_TRANSLATE_NOOP("InfoIptc", "Subject"), FieldXmpSubject, 0, 0, "dc.subject" },
    { "XMP:Title", QT_TRANSLATE_NOOP("InfoIptc", "Title"), FieldXmpTitle, 0, 0, "dc.title" },
    { "XMP:AuthorsPosition", QT_TRANSLATE_NOOP("InfoIptc", "Authors position"), FieldXmpAuthorsPosition, 0, 0, "photoshop.AuthorsPosition" },
    { "XMP:CaptionWriter", QT_TRANSLATE_NOOP("InfoIptc", "Caption writer"), FieldXmpCaptionWriter, 0, 0, "photoshop.CaptionWriter" },
    { "XMP:City", QT_TRANSLATE_NOOP("InfoIptc", "City"), FieldXmpCity, 0, 0, "photoshop.City" },
    { "XMP:Country", QT_TRANSLATE_NOOP("InfoIptc", "Country"), FieldXmpCountry, 0, 0, "photoshop.Country" },
    { "XMP:Credit", QT_TRANSLATE_NOOP("InfoIptc", "Credit"), FieldXmpCredit, 0, 0, "photoshop.Credit" },
    { "XMP:Headline", QT_TRANSLATE_NOOP("InfoIptc", "Headline"), FieldXmpHeadline, 0, 0, "photoshop.Headline" },
    { "XMP:Instructions", QT_TRANSLATE_NOOP("InfoIptc", "Instructions"), FieldXmpInstructions, 0, 0, "photoshop.Instructions" },
    { "XMP:Source", QT_TRANSLATE_NOOP("InfoIptc", "Source"), FieldXmpSource, 0, 0, "photoshop.Source" },
    { "XMP:State", QT_TRANSLATE_NOOP("InfoIptc", "State"), FieldXmpState, 0, 0, "photoshop.State" },
    { "XMP:ModifyDate", "Modify Date", FieldXmpModifyDate, 0, 0, "xmp.ModifyDate" },
    { "XMP:CreateDate", "Create Date", FieldXmpCreateDate, 0, 0, "xmp.CreateDate" },
    { "XMP:HierarchicalSubject", "Hierarchical Subject", FieldXmpHierarchicalSubject, 0, 0, "lr.hierarchicalSubject" },
    { "XMP:TransRef", "Transmission reference", FieldXmpOther, 0, 0, "photoshop.TransmissionReference" },
    { "XMP:CopyrightInfo", "Copyright info URL", FieldXmpOther, 0, 0, "xmpRights.WebStatement" },
    { "XMP:Location", "Location", FieldXmpOther, 0, 0, "Iptc4xmpCore.Location" },
    { "XMP:CountryCode", "Country code", FieldXmpOther, 0, 0, "Iptc4xmpCore.CountryCode" },
    { "XMP:CoreAddress", "Address", FieldXmpOther, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrExtadr" },
    { "XMP:CoreCity", "City", FieldXmpOther, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCity" },
    { "XMP:CoreState", "State", FieldXmpOther, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrRegion" },
    { "XMP:CoreZIP", "ZIP code", FieldXmpOther, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrPcode" },
    { "XMP:CoreCountry", "Country", FieldXmpOther, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCtry" },
    { "XMP:CoreTelephon", "Telephon number", FieldXmpOther, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiTelWork" },
    { "XMP:CoreEmail", "Email", FieldXmpOther, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiEmailWork" },
    { "XMP:CoreWeb", "Web site", FieldXmpOther, 0, 0, "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiUrlWork" },
    { "XMP:ExtPerson", "Person in image", FieldXmpOther, 0, 0, "Iptc4xmpExt.PersonInImage" },
    { "XMP:ExtName", "Name of organization represented", FieldXmpOther, 0, 0, "Iptc4xmpExt.OrganisationInImageName" },
    { "XMP:ExtCode", "Code of organization represented", FieldXmpOther, 0, 0, "Iptc4xmpExt.OrganisationInImageCode" },
    { "XMP:ExtEvent", "Event", FieldXmpOther, 0, 0, "Iptc4xmpExt.Event" },
    { "XMP:FwcCustom1", "Custom field 1", FieldXmpOther, 0, 0, "fwc.CustomField1" },
    { "XMP:FwcCustom2", "Custom field 2", FieldXmpOther, 0, 0, "fwc.CustomField2" },
    { "XMP:FwcCustom3", "Custom field 3", FieldXmpOther, 0, 0, "fwc.CustomField3" },
    { "XMP:FwcCustom4", "Custom field 4", FieldXmpOther, 0, 0, "fwc.CustomField4" },
    { "XMP:FwcCustom5", "Custom field 5", FieldXmpOther, 0, 0, "fwc.CustomField5" },
    { "XMP:FwcCustom6", "Custom field 6", FieldXmpOther, 0, 0, "fwc.CustomField6" },
    { "XMP:FwcCustom7", "Custom field 7", FieldXmpOther, 0, 0, "fwc.CustomField7" },
    { "XMP:FwcCustom8", "Custom field 8", FieldXmpOther, 0, 0, "fwc.CustomField8" },
    { "XMP:FwcCustom9", "Custom field 9", FieldXmpOther, 0, 0, "fwc.CustomField9" },
    { "XMP:FwcCustom10", "Custom field 10", FieldXmpOther, 0, 0, "fwc.CustomField10" },
    { nullptr, nullptr, 0 },
};
// clang-format on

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
        if (row->id <= FieldExifMake || isIptcField(row->id))
            names.insert(row->tag, row->name);
    }
    return names;
}
