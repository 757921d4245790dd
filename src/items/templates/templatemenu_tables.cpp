#include "items/templates/templatemenu.h"

#include "items/templates/templatefieldtable.h"

// The numbers are ids of `templateFieldTable`, which also has the texts.

static constexpr TemplateMenuRow separator(0, "");

static const TemplateMenuRow dateLetterMenu[] = {
    { 177, QT_TRANSLATE_NOOP("MenuTemplate", "Y - Year") },
    { 178, QT_TRANSLATE_NOOP("MenuTemplate", "y - Year without century (00-99)") },
    { 179, QT_TRANSLATE_NOOP("MenuTemplate", "m - Month as decimal (01-12)") },
    { 180, QT_TRANSLATE_NOOP("MenuTemplate", "d - Day as decimal (01-31)") },
    separator,
    { 181, QT_TRANSLATE_NOOP("MenuTemplate", "H - Hour (01-24)") },
    { 182, QT_TRANSLATE_NOOP("MenuTemplate", "M - Minute (00-59)") },
    { 183, QT_TRANSLATE_NOOP("MenuTemplate", "S - Second (00-59)") },
    separator,
    { 184, QT_TRANSLATE_NOOP("MenuTemplate", "B - Month name (eg. february)") },
    { 185, QT_TRANSLATE_NOOP("MenuTemplate", "b - Abbreviated month name (eg. feb)") },
    { 186, QT_TRANSLATE_NOOP("MenuTemplate", "A - Weekday name (eg. wednesday)") },
    { 187, QT_TRANSLATE_NOOP("MenuTemplate", "a - Abbreviated weekday name (eg. wed)") },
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

const TemplateMenuRow exifCameraMenu[] = { 66, 67, 68, 69, 71, 72, 73, 74, 75, 76, 77, 78, 79, 80, separator,
    FieldMetaLensId, separator, 81, 82, 83, 84, 85, {} };

const TemplateMenuRow exifImageMenu[] = { 86, 87, 88, { 89, QT_TRANSLATE_NOOP("InfoExif", "Exposure Time (s)") }, 90,
    91, 92, 93, 94, 95, 96, 97, 98, 99, 100, 101, 102, 103, 104, 105, 106, 107, 108, 109, 110, 111, 112, 113, 114, 115,
    116, 117, 118, 119, 120, 121, 122, 123, 124, 125, 126, 127, 128, 129, 130, 131, 132, 133, 134, 135, 146, 147, {} };

const TemplateMenuRow exifGpsMenu[] = { 136, 137, 144, 138, 139, 145, 140, 141, 142, 143, 148, {} };

static const TemplateMenuRow iptcCaptionMenu[] = { 149, 150, 151, 152, {} };

static const TemplateMenuRow iptcKeywordsMenu[] = { 153, 154, 155, {} };

static const TemplateMenuRow iptcCreditsMenu[] = { 156, 157, 158, 159, 160, {} };

static const TemplateMenuRow iptcStatusMenu[] = { 161, 162, 163, 164, 165, {} };

static const TemplateMenuRow iptcOriginMenu[] = { 166, 167, 168, 169, 170, 171, 172, 173, 174, 175, 176, {} };

static const TemplateMenuRow xmpMenu[] = { 198, 199, 200, 201, 202, 203, 204, 205, 206, 207, 208, 209, 210, 211, {} };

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
