// What a TIFF file holds besides the picture that its reader delivers.
#pragma once

#include "libzov/metadata/tiffstructure.h"

// Most camera raw files are TIFF files, and hide a sensor's data behind a small ordinary picture.
bool tiffIsCameraRaw(const TiffStructure &tiff);
// For ZOV_FILEINFO::holds. Samples that the reader leaves out are its own to report.
uint32_t tiffContentsOf(const TiffStructure &tiff, const TiffDirectory &page);
