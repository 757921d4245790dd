// What concerns the XMP among a picture's other metadata. Any thread.
#pragma once

#include "metadata/xmp/xmpmetadata.h"

QList<FaceRegion> readNamedRegions(const ZOV_METADATA_BLOCK *blocks);
// Replaces the named regions and the orientation that the list's packet has with those of the picture.
void takeOverPlaces(ZOV_METADATA_BLOCK **blocks, const ZOV_METADATA_BLOCK *picture);

// Where the photo was taken: by its EXIF data, else by a packet.
bool readPosition(const ZOV_METADATA_BLOCK *blocks, double &latitude, double &longitude);

// What announces a gain map or a film behind the picture misleads in a file that has neither.
void forgetFurtherPictures(ZOV_METADATA_BLOCK *blocks);

// For a picture whose pixels have changed. Small pictures of the old ones would go on showing what was blacked out or
// cropped away. EXIF's own thumbnail is made anew by each save.
void forgetOldPreviews(ZOV_METADATA_BLOCK **blocks);
// The same for one that wasn't only turned. Phones keep the sharp photo of a blurred portrait in XMP, and its depth
// map.
void forgetOldPictures(ZOV_METADATA_BLOCK **blocks);
bool holdsOldPicture(const ZOV_METADATA_BLOCK *blocks);
// One of these two, or null when the pixels are those that the metadata came with.
using ForgetOldPixels = void (*)(ZOV_METADATA_BLOCK **blocks);

// Stars and labels, which tell nothing of people or places. False for a damaged packet.
bool holdsOnlyMarks(const ZOV_METADATA_BLOCK *blocks);

// For a photo that is to tell no more where it was taken: all coordinates, wherever programs repeat them. The names of
// places stay. False when a damaged packet goes on telling some.
bool forgetPosition(ZOV_METADATA_BLOCK **blocks);

// What stands in the former packets too goes, also single items of a list. What was written since stays.
void forgetFormerProperties(ZOV_METADATA_BLOCK **blocks, const ZOV_METADATA_BLOCK *former);

// Before two packets are joined: the settings of two raw developments, mixed, would make a third.
void forgetOtherDevelopment(ZOV_METADATA_BLOCK *blocks, const ZOV_METADATA_BLOCK *developed);
