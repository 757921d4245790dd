// A smaller copy of a picture, to be sent in its place. Any thread.
#pragma once

#include "image/picturesource.h"

#include <QTemporaryFile>

enum class CopyResult { Written, WrittenAsPng, NotLoaded, NotSaved };

// Shrunk into the box; an empty one keeps the size. Without a format name the copy has the picture's own where that can
// be written; else it is `WrittenAsPng`, and needs a name that says so. Metadata go along as the save settings have it,
// or not at all.
CopyResult writeCopyToSend(
    const PictureSource &source, const QSize &box, const char *formatName, bool withMetadata, QTemporaryFile &copy);
