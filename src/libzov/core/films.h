// What films tell of themselves. Their pictures and sounds are none of the library's business.
#pragma once

#include "libzov/core/zovtypes.h"

// Appends an EXIF block with the date and the place where a MOV, MP4 or 3GP film was taken, as a photo has them. The
// list stays as it is when the film knows neither. Reads a few kilobytes, however long the film is. Answers a status.
int zovReadFilmOrigin(const char *path, ZOV_METADATA_BLOCK **blocks);
