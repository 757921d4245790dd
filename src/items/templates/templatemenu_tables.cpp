#include "items/templates/templatemenu.h"

#include "items/templates/templatefieldtable.h"

// Where no text is given, it is that of `templateFieldTable`.

static constexpr TemplateMenuRow separator(0, "");

static const TemplateMenuRow dateLetterMenu[] = {
    { FieldDateYear, QT_TRANSLATE_NOOP("MenuTemplate", "Y - Year") },
    { FieldDateShortYear, QT_TRANSLATE_NOOP("MenuTemplate", "y - Year without century (00-99)") },
    { FieldDateMonth, QT_TRANSLATE_NOOP("MenuTemplate", "m - Month as decimal (01-12)") },
    { FieldDateDay, QT_TRANSLATE_NOOP("MenuTemplate", "d - Day as decimal (01-31)") },
    separator,
    { FieldDateHour, QT_TRANSLATE_NOOP("MenuTemplate", "H - Hour (01-24)") },
    { FieldDateMinute, QT_TRANSLATE_NOOP("MenuTemplate", "M - Minute (00-59)") },
    { FieldDateSecond, QT_TRANSLATE_NOOP("MenuTemplate", "S - Second (00-59)") },
    separator,
    { FieldDateMonthName, QT_TRANSLATE_NOOP("MenuTemplate", "B - Month name (eg. february)") },
    { FieldDateShortMonthName, QT_TRANSLATE_NOOP("MenuTemplate", "b - Abbreviated month name (eg. feb)") },
    { FieldDateWeekday, QT_TRANSLATE_NOOP("MenuTemplate", "A - Weekday name (eg. wednesday)") },
    { FieldDateShortWeekday, QT_TRANSLATE_NOOP("MenuTemplate", "a - Abbreviated weekday name (eg. wed)") },
    {},
};

static const TemplateMenuRow extraMenu[]
    = { FieldMetaCreateDate, FieldMetaModifyDate, FieldFileIndex, FieldZoom, FieldCurrentDate, FieldTagStatus,
          FieldRating, FieldRatingNb, FieldColorLabel, FieldColorLabelNb, FieldCategories, {} };

static const TemplateMenuRow imageMenu[] = { FieldFormat, FieldColorModel, FieldCompression, FieldWidth, FieldHeight,
    FieldBpp, FieldComment, FieldDpi, FieldDpiX, FieldDpiY, FieldWidthInch, FieldHeightInch, FieldWidthCm,
    FieldHeightCm, FieldWidthMm, FieldHeightMm, FieldRatio, FieldRatioD, FieldRatioWH, FieldRatioHW, FieldMPixels, {} };

static const TemplateMenuRow savedImageMenu[] = { FieldDstWidth, FieldDstHeight, FieldDstBpp, FieldDstDpi,
    FieldDstWidthInch, FieldDstHeightInch, FieldDstWidthCm, FieldDstHeightCm, {} };

const TemplateMenuRow exifCameraMenu[] = { FieldExifMake, FieldExifModel, FieldExifArtist, FieldExifCopyright,
    FieldExifDate, FieldExifOrientation, FieldExifResolutionX, FieldExifResolutionY, FieldExifResolutionUnit,
    FieldExifPrimaryChromaticities, FieldExifYCbCrCoefficients, FieldExifYCbCrPositioning, FieldExifReferenceBlackWhite,
    FieldExifSoftware, separator, FieldMetaLensId, separator, FieldExifXpTitle, FieldExifXpComment, FieldExifXpAuthor,
    FieldExifXpKeywords, FieldExifXpSubject, {} };

const TemplateMenuRow exifImageMenu[] = { FieldExifUserComment, FieldExifDateTaken, FieldExifDateDigitized,
    { FieldExifExposureTime, QT_TRANSLATE_NOOP("InfoExif", "Exposure Time (s)") }, FieldExifExposureProgram,
    FieldExifExposureMode, FieldExifExposureBias, FieldExifExposureIndex, FieldExifFNumber, FieldExifFocalLength,
    FieldExifFocalLength35mm, FieldExifIso, FieldExifShutterSpeed, FieldExifAperture, FieldExifMaxAperture,
    FieldExifColorSpace, FieldExifDigitalZoom, FieldExifSubjectDistance, FieldExifSubjectDistanceRange,
    FieldExifSubjectLocation, FieldExifFlash, FieldExifFlashEnergy, FieldExifMeteringMode, FieldExifGainControl,
    FieldExifLightSource, FieldExifWhiteBalance, FieldExifContrast, FieldExifSaturation, FieldExifSharpness,
    FieldExifBrightness, FieldExifSpectralSensitivity, FieldExifSpatialFrequency, FieldExifSensingMethod,
    FieldExifFileSource, FieldExifCfaPattern, FieldExifCustomRendered, FieldExifDeviceSettings, FieldExifSceneType,
    FieldExifSceneCaptureType, FieldExifImageId, FieldExifImageWidth, FieldExifImageHeight, FieldExifImageDescription,
    FieldExifComponentsConfiguration, FieldExifPhotometricInterpretation, FieldExifFocalPlaneResolutionX,
    FieldExifFocalPlaneResolutionY, FieldExifFocalPlaneResolutionUnit, FieldExifVersion, FieldExifWhitePoint,
    FieldExifLensMake, FieldExifLensModel, {} };

const TemplateMenuRow exifGpsMenu[] = { FieldExifLatitudeRef, FieldExifLatitude, FieldExifLatitudeValue,
    FieldExifLongitudeRef, FieldExifLongitude, FieldExifLongitudeValue, FieldExifAltitudeRef, FieldExifAltitude,
    FieldExifDirectionRef, FieldExifDirection, FieldExifLocationCode, {} };

static const TemplateMenuRow iptcCaptionMenu[]
    = { FieldIptcCaption, FieldIptcCaptionWriter, FieldIptcHeadline, FieldIptcSpecialInstructions, {} };

static const TemplateMenuRow iptcKeywordsMenu[]
    = { FieldIptcKeywords, FieldIptcCategory, FieldIptcSupplementalCategories, {} };

static const TemplateMenuRow iptcCreditsMenu[]
    = { FieldIptcCopyright, FieldIptcByline, FieldIptcBylineTitle, FieldIptcCredit, FieldIptcSource, {} };

static const TemplateMenuRow iptcStatusMenu[]
    = { FieldIptcEditStatus, FieldIptcPriority, FieldIptcCycle, FieldIptcJobId, FieldIptcProgram, {} };

static const TemplateMenuRow iptcOriginMenu[] = { FieldIptcObjectName, FieldIptcCreatedDate, FieldIptcReleasedDate,
    FieldIptcCity, FieldIptcSublocation, FieldIptcState, FieldIptcCountry, FieldIptcCountryCode,
    FieldIptcTransmissionReference, FieldIptcContact, FieldIptcLocation, {} };

static const TemplateMenuRow xmpMenu[] = { FieldXmpCreator, FieldXmpDescription, FieldXmpRights, FieldXmpSubject,
    FieldXmpTitle, FieldXmpAuthorsPosition, FieldXmpCaptionWriter, FieldXmpCity, FieldXmpCountry, FieldXmpCredit,
    FieldXmpHeadline, FieldXmpInstructions, FieldXmpSource, FieldXmpState, {} };

const TemplateMenuRow templateMenuTable[] = {
    { FieldCounter, QT_TRANSLATE_NOOP("MenuTemplate", "# - Numeric enumerator") },
    { QT_TRANSLATE_NOOP("MenuTemplate", "Date format variables"), dateLetterMenu },
    separator,
    FieldFilename,
    FieldFilenameWithExt,
    FieldFilenameNumber,
    FieldDirectory,
    FieldFolderName,
    FieldAccessedDate,
    FieldCreationDate,
    FieldModifiedDate,
    FieldSize,
    FieldSizeB,
    FieldSizeKB,
    FieldFileType,
    FieldAnnotation,
    FieldOutputFilename,
    FieldOutputFilenameExt,
    { QT_TRANSLATE_NOOP("MenuTemplate", "Extra"), extraMenu },
    separator,
    { QT_TRANSLATE_NOOP("MenuTemplate", "Image"), imageMenu },
    { QT_TRANSLATE_NOOP("MenuTemplate", "Saved Image"), savedImageMenu },
    { QT_TRANSLATE_NOOP("MenuTemplate", "EXIF - Camera"), exifCameraMenu },
    { QT_TRANSLATE_NOOP("MenuTemplate", "EXIF - Image"), exifImageMenu },
    { QT_TRANSLATE_NOOP("MenuTemplate", "EXIF - GPS"), exifGpsMenu },
    { QT_TRANSLATE_NOOP("MenuTemplate", "IPTC - Caption"), iptcCaptionMenu },
    { QT_TRANSLATE_NOOP("MenuTemplate", "IPTC - Keywords&&Categories"), iptcKeywordsMenu },
    { QT_TRANSLATE_NOOP("MenuTemplate", "IPTC - Credits"), iptcCreditsMenu },
    { QT_TRANSLATE_NOOP("MenuTemplate", "IPTC - Status"), iptcStatusMenu },
    { QT_TRANSLATE_NOOP("MenuTemplate", "IPTC - Origin"), iptcOriginMenu },
    { QT_TRANSLATE_NOOP("MenuTemplate", "XMP"), xmpMenu },
    {},
};
