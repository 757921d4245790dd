// EXIF values as texts to show. The library hands them over as bytes, in an encoding that depends on the tag.
#pragma once

#include <QDateTime>
#include <QString>

struct ZOV_METADATA_BLOCK;

// Eight bytes of character code, then the text.
QString decodeUserComment(const QByteArray &raw);
// The user comment and the XP tags can only be read from their raw bytes.
bool exifTagNeedsRawValue(int tag);
// `value` holds the raw bytes of such a tag, and the library's text of any other.
QString exifTagValueText(int tag, const QByteArray &value);
// Empty when the tag is in none of the directories (ZOV_IFD_... bits).
QString exifTagDisplayText(const ZOV_METADATA_BLOCK *blocks, int directories, int tag);
// Cameras write 0 for an exposure, f-number, focal length or speed that they don't know.
bool isUnknownExifSetting(int tag, const QString &text);
// What the camera's clock has shown, as UTC, since local time leaves out an hour. `which` is a ZOV_EXIF_DATE_... bit.
QDateTime exifDate(const ZOV_METADATA_BLOCK *blocks, int which);
