// The names of EXIF tags and the words for their values.
#pragma once

#include "libzov/metadata/exifblock.h"

struct ExifTagName {
    uint16_t tag;
    const char *label;
    const char *words = nullptr; // of an enumerated tag: "1=Inch|2=Centimetre"
};

// Null for a tag that the standard does not know in this kind of directory.
const ExifTagName *exifFindTag(int kind, int tag);
// The word for a value, or the value itself.
std::string exifWord(const char *words, int64_t value);
// The label in the interface language.
std::string exifTranslate(const char *label);

// A text without unit; empty for binary data.
std::string exifValueText(const TiffStructure &tiff, int kind, const TiffEntry &entry);
// The same without knowledge of the tag: its text, or its numbers joined by blanks.
std::string exifPlainText(const TiffStructure &tiff, const TiffEntry &entry);

struct ExifLine {
    uint16_t tag;
    uint16_t type;
    std::string label;
    std::string value;
    std::vector<uint8_t> data;
};

// What is known of Canon's and Nikon's notes; nothing for other makers.
std::vector<ExifLine> exifReadMakerNote(const ExifBlock &exif);
