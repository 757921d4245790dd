/*
 * Strips chosen kinds of metadata from a photo's blocks, and answers beforehand whether that would
 * take away anything telling. The answer comes from a trial: what tells nothing is dropped from a
 * working list, a second list made from it is cleaned, and the two are compared. So the check
 * follows whatever cleanBlocks does.
 */
#include "metadata/cleaning.h"

#include "libzov/core/storedtexts.h"
#include "metadata/metadatablocks.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/xmp/pngtexts.h"
#include "metadata/xmp/xmppackets.h"

#include <QRegularExpression>

// Programs also repeat the data of a photo, and where the picture of a thumbnail lies. GNOME's screenshots name their
// time.
static bool namesOnlyProgram(std::string_view key, std::string_view)
{
    const std::string_view group = key.substr(0, key.find(':'));
    return key == "Creation Time"
        || (zovIsAutomaticText(key) && group != "exif" && group != "tiff" && group != "xmp" && group != "Thumb");
}

static bool commentTells(const char *comment)
{
    // The whole group is optional, so an empty or blank comment matches too. "Created with GIMP"
    // matches, but "Created with GIMP by me" does not and so tells something.
    static const QRegularExpression program(
        R"(^(CREATOR: gd-jpeg v[\d.]+ \(using IJG JPEG v\d+\), (default quality|quality = \d+))"
        R"(|Created with (The )?GIMP)?\s*$)");
    return !program.match(QString::fromLatin1(comment)).hasMatch();
}

bool cleanBlocks(ZOV_METADATA_BLOCK **blocks, int flags)
{
    zovRemoveMetadata(blocks, flags);
    // Either bit of cleansPosition is enough to get here.
    return !(flags & cleansPosition) || forgetPosition(blocks);
}

bool holdsAnyOf(const ZOV_METADATA_BLOCK *blocks, int flags)
{
    EditedMetadata telling(blocks);
    if (!zovExifTells(blocks))
        zovRemoveMetadataBlocks(&telling.blocks, ZOV_BLOCK_EXIF);
    removePngTexts(&telling.blocks, namesOnlyProgram);
    EditedMetadata cleaned(telling.blocks);
    // A cleaning that fails counts as something held, without any comparison.
    return !cleanBlocks(&cleaned.blocks, flags) || !areSameBlocks(telling.blocks, cleaned.blocks);
}

bool holdsAnyOf(const ZOV_FILEINFO &file, int flags)
{
    return holdsAnyOf(file.metadata, flags) || ((flags & ZOV_CLEAN_COMMENT) && commentTells(file.comment))
        || ((flags & ZOV_CLEAN_OTHER) && (file.holds & ZOV_HOLDS_DATA));
}
