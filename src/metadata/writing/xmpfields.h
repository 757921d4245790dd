// The one writer for what a user sets about a picture: keywords, rating, label and XMP fields, with their IPTC
// twins. It lays the change over what the file holds, and leaves a file alone that reads so already. Any thread.
#pragma once

#include <QVariantMap>

#include <functional>

class XmpMetadata;
struct MetadataUpdateOptions;
struct ZOV_METADATA_BLOCK;

enum XmpFieldFlag {
    XmpAlsoIptc = 1,
    XmpAddKeywords = 2, // to those that are there
    XmpOnlyWhereEmpty = 4,
    XmpWherePossible = 8, // a file that can take no metadata, and has no sidecar, is no failure
    XmpAlsoFile = 16,     // where the options want a sidecar; camera raw files are left alone then
    XmpAnyFormat = 32,    // ExifTool writes what the library can't, which takes a second a file
};

// Keys of a field map beside those of properties ("dc.title", "xmp.Rating"). Keywords are lists of paths whose
// levels are separated by '|'. The first is the whole list, as an editor shows it; the next two change only the
// keywords that they name.
inline const QLatin1String allKeywordsKey("HierarchicalKeyword");
inline const QLatin1String addedKeywordsKey("AddedKeyword");
inline const QLatin1String removedKeywordsKey("RemovedKeyword");
inline const QLatin1String renamedFacesKey("RenamedFaces"); // a list: each former name, then the new one
inline const QLatin1String colorLabelKey("ColorLabel");     // a number, 0 for none

// A value that stands for the date at which the picture was taken. Without that date the property stays as it is.
inline const QLatin1String dateTakenPlaceholder("{exif.DateTimeOriginal}");

// Both are false, with the list unchanged, when its packet is damaged. Into IPTC goes only what they change.
bool applyXmpFields(
    ZOV_METADATA_BLOCK **blocks, const QVariantMap &fields, int flags, const MetadataUpdateOptions &options);
bool applyXmpChange(ZOV_METADATA_BLOCK **blocks, const std::function<void(XmpMetadata &)> &change, int flags,
    const MetadataUpdateOptions &options);
// Creates an IPTC or XMP block in the file only where the options' exportFlags allow it.
bool writeXmpFieldsToFile(
    const QString &path, const QVariantMap &fields, int flags, const MetadataUpdateOptions &options);
