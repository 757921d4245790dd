// These functions write one file on the disk, and its sidecar, and answer what has changed. ItemProcess::rewriteFiles()
// tells the lists and the catalog of it. They ask nothing and show nothing. Any thread.
#pragma once

#include "items/operations/writtenfile.h"
#include "metadata/writing/photometadata.h"

#include <QDateTime>
#include <QVariantMap>

class DescriptionFile;
class MetadataEdits;
class XmpMetadata;

// Ratings, labels and keywords, by the keys of metadata/writing/xmpfields.h. The catalog holds them too, so a file that
// can't take them needs none.
Written writeMarks(const QString &path, const QVariantMap &marks, const MetadataUpdateOptions &options);
// Into the file, its sidecar or both, as the user has chosen for keywords.
Written writeCategories(const QString &path, const QVariantMap &marks, const MetadataUpdateOptions &options);
// What a user has typed for these files, whatever their format.
Written writeXmpFields(const QString &path, const QVariantMap &fields, const MetadataUpdateOptions &options, int flags);
// Faces and other regions
Written writeRegions(
    const QString &path, const std::function<void(XmpMetadata &)> &change, const MetadataUpdateOptions &options);
// For IPTC texts: into the file, also where the user has sidecars for the rest. `change` gets what counts.
Written writeChange(const QString &path, const MetadataChange &change, bool keepDates);
// For texts that belong into the file itself, whatever its format. The flags are those of changeMetadata().
Written writeIntoFile(const QString &path, const MetadataChange &change, bool keepDates, int flags = 0);
// Edits of a picture on show that are nothing but IPTC and XMP texts. Any other fails, with the file as it was.
Written writeTexts(const QString &path, const MetadataEdits &edits, bool keepDates);
// A null text is left as it is. The caller saves the descriptions.
Written writeDescription(const QString &path, const QString &description, const QString &comment, int codePage,
    DescriptionFile &descriptions, bool alsoXmp);

// An invalid date is left as it is.
struct NewFileDates {
    QDateTime fileCreated, fileModified, taken, digitized, modified;
};
Written writeDates(const QString &path, const NewFileDates &dates, bool forceExifTool, bool extraFlags);

Written cleanMetadata(const QString &path, int cleanFlags);
Written rebuildExifThumbnail(const QString &path);
Written rotateExifThumbnail(const QString &path, int angle);
