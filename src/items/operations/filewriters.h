// They write one file on the disk, and its sidecar, and answer what has changed. ItemProcess::rewriteFiles() tells the
// lists and the catalog of it. They ask nothing and show nothing. Any thread.
#pragma once

#include "items/operations/writtenfile.h"

#include <QDateTime>
#include <QVariantMap>
#include <QVector>

class DescriptionFile;
class MetadataEdits;
struct MetadataUpdateOptions;
struct XmpEdit;
struct ZOV_IPTC;
struct ZOV_METADATA_BLOCK;

// Ratings, labels and keywords, by the keys of metadata/writing/xmpfields.h. The catalog holds them too, so a file that
// can't take them needs none.
Written writeMarks(const QString &path, const QVariantMap &marks, const MetadataUpdateOptions &options);
// Into the file, its sidecar or both, as the user has chosen for keywords.
Written writeCategories(const QString &path, const QVariantMap &marks, const MetadataUpdateOptions &options);
Written writeXmpFields(
    const QString &path, const QVariantMap &fields, const MetadataUpdateOptions &options, int flags);
// `edits` name the whole list of faces and other regions.
Written writeRegions(const QString &path, const QList<XmpEdit> &edits, const MetadataUpdateOptions &options);
// `blocks` is what the file holds. mode: 0 IPTC; 1 IPTC and XMP; 2 XMP alone; 3 as 1, but always with the keywords.
Written writeIptc(const QString &path, const ZOV_IPTC *record, ZOV_METADATA_BLOCK **blocks, int mode, bool keepDates,
    bool withKeywords);
// Edits of a picture on show that are nothing but IPTC and XMP texts. Any other fails, with the file as it was.
Written writeTexts(const QString &path, const MetadataEdits &edits, bool keepDates);
// After a write: the pictures that read the same sidecar, as the JPEG beside a raw file. The catalog has followed.
QVector<WrittenFile> picturesThatFollow(const QString &path);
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
