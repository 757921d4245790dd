// The fields that a search can ask for, in the order of the menu.
#pragma once

#include <QString>

class QMenu;

struct SearchFieldTableRow {
    // What tells the fields apart whose value or row is special. The other numbers are those of the fields in
    // information templates.
    enum Kind {
        AccessedDate = 7,
        CreatedDate = 8,
        ModifiedDate = 9,
        Annotation = 13,
        Rating = 19,
        ColorLabel = 20,
        Category = 23,
        Format = 24,
        Width = 25,
        Height = 26,
        Comment = 28,
        Ratio = 29,
        FileSize = 37,
        FirstExif = 66,
        ExifModifiedDate = 71,
        ExifTakenDate = 87,
        ExifDigitizedDate = 88,
        ExposureTime = 89,
        FNumber = 94,
        FocalLength = 95,
        IsoValue = 97,
        Flash = 106,
        LastExif = 148,
        FirstIptc = 149,
        IptcKeywordList = 153,
        IptcCategoryList = 155,
        LastIptc = 176,
        FirstXmp = 198,
        XmpSubject = 201,
        LastXmp = 215,
        Pathname = 220,
        AllFields = 221,
        AllIptc = 222,
        AllExif = 223,
        AllXmp = 224,
        AllXmpNumbers = 225,
        AnyXmp = 226,
        AnyXmpNumber = 227,
    };

    QString text() const; // translated

    const char *key;     // also in stored searches; null for the header of a group
    const char *context; // of the label's translation; null for that of the templates
    const char *label;
    int tag; // of EXIF or IPTC
    const char *xmpPath;
    int kind;
};

// Ends with a row without a label.
extern const SearchFieldTableRow searchFieldTable[];
// Null for a key that it lacks.
const SearchFieldTableRow *searchFieldRow(const QString &key);
// The actions' data are the keys.
void fillSearchFieldMenu(QMenu *menu);
