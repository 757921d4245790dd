// What a photo can tell: each field with its placeholder in templates, its text in menus, and where its value stands.
// Menus, labels and searches name a field by its id. Any thread.
#pragma once

#include <QByteArray>
#include <QMap>

// Fields that the code asks for; EXIF, IPTC and XMP fields are mostly known by their rows alone.
enum TemplateFieldId {
    FieldCounter = 1,
    FieldFilename = 2,
    FieldFilenameWithExt = 3,
    FieldFilenameNumber = 4,
    FieldDirectory = 5,
    FieldFolderName = 6,
    FieldAccessedDate = 7,
    FieldCreationDate = 8,
    FieldModifiedDate = 9,
    FieldSizeB = 10,
    FieldSizeKB = 11,
    FieldSize = 12,
    FieldAnnotation = 13,
    FieldFileIndex = 14,
    FieldZoom = 15,
    FieldCurrentDate = 17,
    FieldTagStatus = 18,
    FieldRating = 19,
    FieldColorLabel = 20,
    FieldRatingNb = 21,
    FieldColorLabelNb = 22,
    FieldCategories = 23,
    FieldFormat = 24,
    FieldWidth = 25,
    FieldHeight = 26,
    FieldBpp = 27,
    FieldComment = 28,
    FieldRatio = 29,
    FieldRatioWH = 30,
    FieldRatioHW = 31,
    FieldRatioD = 32,
    FieldFileSizeText = 37,
    FieldFormatName = 38,
    FieldImageProperties = 39,
    FieldDpi = 41,
    FieldDpiX = 42,
    FieldDpiY = 43,
    FieldWidthInch = 44,
    FieldHeightInch = 45,
    FieldWidthCm = 46,
    FieldHeightCm = 47,
    FieldWidthMm = 48,
    FieldHeightMm = 49,
    FieldMPixels = 50,
    FieldFileType = 51,
    FieldColorModel = 52,
    FieldCompression = 53,
    FieldColorProfile = 54,
    FieldExtraParameters = 55,
    FieldExtraPrompt = 56,
    FieldFirstCustomLabel = 57,
    FieldLastCustomLabel = 61,
    FieldRatingAndLabel = 62,
    FieldMetaLensId = 65,
    FieldFirstExif = 66,
    FieldExifDate = 71,
    FieldExifUserComment = 86,
    FieldExifDateTaken = 87,
    FieldExifDateDigitized = 88,
    FieldExifExposureTime = 89,
    FieldExifFNumber = 94,
    FieldExifFocalLength = 95,
    FieldExifIso = 97,
    FieldExifFlash = 106,
    FieldExifLatitudeValue = 144,
    FieldExifLongitudeValue = 145,
    FieldExifLocationCode = 148,
    FieldFirstIptc = 149,
    FieldIptcKeywords = 153,
    FieldIptcSupplementalCategories = 155,
    FieldIptcCreatedDate = 167,
    FieldIptcReleasedDate = 168,
    FieldLastIptc = 176,
    FieldFirstDateLetter = 177,
    FieldLastDateLetter = 187,
    FieldDstWidth = 188,
    FieldDstHeight = 189,
    FieldDstBpp = 190,
    FieldDstDpi = 191,
    FieldDstWidthInch = 192,
    FieldDstHeightInch = 193,
    FieldDstWidthCm = 194,
    FieldDstHeightCm = 195,
    FieldOutputFilename = 196,
    FieldOutputFilenameExt = 197,
    FieldFirstXmp = 198,
    FieldXmpSubject = 201,
    FieldLastXmp = 215,
    FieldMetaCreateDate = 217,
    FieldMetaModifyDate = 218,
};

struct TemplateField {
    const char *name;
    const char *label;
    int id;
    int tag = 0;       // EXIF tag or IPTC dataset
    int directory = 0; // ZOV_IFD_... bits; 0 for the usual ones
    const char *xmpPath = nullptr;
};

constexpr bool isExifField(int id)
{
    return id >= FieldFirstExif && id <= FieldExifLocationCode;
}
constexpr bool isIptcField(int id)
{
    return id >= FieldFirstIptc && id <= FieldLastIptc;
}
constexpr bool isXmpField(int id)
{
    return id >= FieldFirstXmp && id <= FieldLastXmp;
}
constexpr bool isDateLetter(int id)
{
    return id >= FieldFirstDateLetter && id <= FieldLastDateLetter;
}
// These take a date format.
bool isDateField(int id);

// Ignores case; null for a name that is in no row.
const TemplateField *findTemplateField(const QString &name);
// The first with this id; null for one that is in no row.
const TemplateField *findTemplateField(int id);
const char *templateFieldName(int id);
QByteArray templateFieldNameForXmpPath(const QByteArray &xmpPath);
// By IPTC dataset.
QMap<int, QByteArray> iptcFieldNameMap();
