// Writes a map of XMP keys and values ("dc.title", "HierarchicalKeyword" ...) into a block list or
// into a file. Any thread.
#pragma once

#include <QVariantMap>

struct MetadataUpdateOptions;
struct ZOV_METADATA_BLOCK;

enum XmpFieldFlag {
    XmpAlsoIptc = 1,
    XmpAddKeywords = 2, // to those that are there
    XmpOnlyWhereEmpty = 4,
};

// A value that stands for the date at which the picture was taken.
inline const QLatin1String dateTakenPlaceholder("{exif.DateTimeOriginal}");

// False, with the list unchanged, when its packet is damaged.
bool applyXmpFields(ZOV_METADATA_BLOCK **blocks, const QVariantMap &fields, int flags);
// Creates an IPTC or XMP block in the file only where the options' exportFlags allow it.
bool writeXmpFieldsToFile(
    const QString &path, const QVariantMap &fields, int flags, const MetadataUpdateOptions &options);
