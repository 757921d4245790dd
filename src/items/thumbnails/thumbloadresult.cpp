/*
 * Derives the flags, dates and position of a result from the metadata blocks that its `info`
 * holds. classifyMetadata() comes first, as it resets metadataKinds, and readMetadataDetails()
 * uses the Exif and Xmp bits to choose what to read before it adds bits of its own.
 */
#include "items/thumbnails/thumbloadresult.h"

#include "core/calendarfields.h"
#include "image/zovfrontend.h"
#include "metadata/xmp/xmpmetadata.h"

#include <cstring>
#include <ctime>

void ThumbLoadResult::classifyMetadata()
{
    // The comparison includes the closing zero, so a block needs at least 14 bytes to count as
    // Iptc.
    static const char photoshop[] = "Photoshop 3.0";
    metadataKinds = 0;
    for (const ZOV_METADATA_BLOCK *block = info.info.metadata; block; block = block->next) {
        if (block->type == ZOV_BLOCK_EXIF)
            metadataKinds |= Exif;
        else if (block->type == ZOV_BLOCK_XMP)
            metadataKinds |= Xmp;
        else if (block->type == ZOV_BLOCK_ICC)
            metadataKinds |= IccProfile;
        else if (block->type == ZOV_BLOCK_PHOTOSHOP && block->data && block->size >= int(sizeof photoshop)
            && !memcmp(block->data, photoshop, sizeof photoshop))
            metadataKinds |= Iptc;
    }
}

// The first entry of a list is enough to tell that there are regions.
static bool hasRegions(const XmpMetadata &xmp)
{
    for (const char *key :
        { "Iptc4xmpExt.ImageRegion[1]/Iptc4xmpExt:Name[1]", "MP.RegionInfo/MPRI:Regions[1]/MPReg:Rectangle",
            "mwg-rs.Regions/mwg-rs:RegionList[1]/mwg-rs:Name", "mwg-rs.Regions/mwg-rs:RegionList[1]/mwg-rs:Type" }) {
        if (!xmp.value(key).isEmpty())
            return true;
    }
    return false;
}

void ThumbLoadResult::readMetadataDetails()
{
    const ZOV_METADATA_BLOCK *blocks = info.info.metadata;
    if (metadataKinds & Exif) {
        tm taken, modified;
        const int found = zovExifGetDates(blocks, &taken, nullptr, &modified);
        if (found & ZOV_EXIF_DATE_TAKEN)
            dateOriginal = dateTimeOf(taken);
        if (found & ZOV_EXIF_DATE_MODIFIED)
            dateModified = dateTimeOf(modified);
        double latitude, longitude;
        hasGps = zovExifGetGpsPosition(blocks, &latitude, &longitude);
    }
    // XmpMetadata is built only if the block mentions something of use; a position from Exif makes
    // the one in XMP unnecessary.
    if ((metadataKinds & Xmp)
        && (ZOV::xmpMentions(blocks, "Region") || (!hasGps && ZOV::xmpMentions(blocks, "GPSLatitude")))) {
        const XmpMetadata xmp(blocks);
        if (hasRegions(xmp))
            metadataKinds |= Regions;
        // One coordinate alone is no position.
        if (!xmp.value("exif.GPSLatitude").isEmpty() && !xmp.value("exif.GPSLongitude").isEmpty())
            hasGps = true;
    }
    if (info.isValid() && (info.info.flags & ZOV_INFO_SIDECAR_MERGED))
        metadataKinds |= Sidecar;
}
