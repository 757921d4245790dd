// A frame file (".lmf") is a JPEG beside a film that remembers the film and the position in it.
// The viewer opens the film there in place of the still.
#pragma once

#include <QString>

class Bitmap;
struct ZOV_METADATA_BLOCK;

QString frameFilePath(const QString &videoPath, qint64 positionMs);

// Adds the two facts to the frame's XMP and saves it.
bool writeFrameFile(const Bitmap &frame, const QString &videoPath, qint64 positionMs);

// False unless the blocks name a film, and that is the absolute path of a regular file.
bool readFrameSource(ZOV_METADATA_BLOCK *blocks, QString *videoPath, qint64 *positionMs);
