// A thumbnail as it is stored: nine 32-bit numbers, the encoded pixels, the colour map. Any thread.
#pragma once

#include <QByteArray>

struct ZOV_BITMAP;

enum ThumbnailMode { RawThumbnail, ZipThumbnail, HighJpegThumbnail, LowJpegThumbnail, WebPThumbnail };

// Converts what the mode cannot hold, and stores raw pixels when its codec fails. Empty without a picture.
QByteArray encodeThumbnailRecord(const ZOV_BITMAP &bitmap, int mode);

// False, with an empty bitmap, for a damaged record.
bool decodeThumbnailRecord(const QByteArray &record, ZOV_BITMAP *bitmap);
