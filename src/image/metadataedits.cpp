/*
 * Keeps the user's metadata changes as a list of steps and replays them, in the order they were
 * made, on whatever the file holds at that time. Cleaning is such a step, too: it remembers the
 * state at that moment and later removes only what still equals it, so what was written in between
 * survives. The static functions do this comparison for each kind of block. A second list, emptied
 * by each cleaning, serves the targets that are bare blocks.
 */
#include "image/metadataedits.h"

#include "core/mythumbsettings.h"
#include "image/bitmap.h"
#include "metadata/cleaning.h"
#include "metadata/iptc/iptcblocks.h"
#include "metadata/metadatablocks.h"
#include "metadata/xmp/pngtexts.h"
#include "metadata/xmp/xmppackets.h"

#include <QPointF>
#include <QVector>

// Six numbers for each of the three dates, so that two sets of blocks can be compared with one !=.
// A tm has no comparison of its own.
static QVector<int> exifDates(const ZOV_METADATA_BLOCK *blocks)
{
    tm taken = {}, digitized = {}, modified = {};
    zovExifGetDates(blocks, &taken, &digitized, &modified);
    QVector<int> numbers;
    for (const tm &date : { taken, digitized, modified })
        numbers << date.tm_year << date.tm_mon << date.tm_mday << date.tm_hour << date.tm_min << date.tm_sec;
    return numbers;
}

// QPointF compares with a tolerance, so rounding in a rewritten position doesn't make it a new
// one.
static QPointF position(const ZOV_METADATA_BLOCK *blocks)
{
    double latitude = 0, longitude = 0;
    readPosition(blocks, latitude, longitude);
    return { longitude, latitude };
}

// Rebuilds the EXIF block from the tags that pass. If the list can't be read, none passes or
// building fails, the blocks end up without EXIF.
static void keepOnly(ZOV_METADATA_BLOCK **blocks, const std::function<bool(const ZOV_TAG &)> &isKept)
{
    const std::unique_ptr<ZOV_TAG_LIST, void (*)(ZOV_TAG_LIST *)> tags(
        zovExifGetTagList(*blocks, 1), zovExifFreeTagList);
    zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_EXIF);
    if (!tags)
        return;
    // A second header over the same items. Its count is cut down to the kept tags, which the
    // partition moved to the front in their old order, while `tags` keeps the full count for
    // freeing the list.
    ZOV_TAG_LIST kept = *tags;
    kept.count = int(std::stable_partition(tags->items, tags->items + tags->count, isKept) - tags->items);
    ZOV_METADATA_BLOCK *block = kept.count ? zovBuildExifBlock(&kept) : nullptr;
    if (block)
        block->next = std::exchange(*blocks, block);
}

static void removeFormerPngTexts(ZOV_METADATA_BLOCK **blocks, const ZOV_METADATA_BLOCK *former)
{
    const QByteArray then = blockView(former, ZOV_BLOCK_TEXT_PAIRS);
    removePngTexts(blocks, [&](std::string_view key, std::string_view text) {
        // Builds zero, key, zero, text, zero. The leading zero makes the key match from its start:
        // "Note" isn't found within "FootNote".
        QByteArray pair(1, 0);
        for (const std::string_view part : { key, text })
            pair.append(part.data(), int(part.size())).append('\0');
        return then.contains(pair);
    });
}

// Programs write dates and positions there; all else is the camera's.
static void removeFormerExif(ZOV_METADATA_BLOCK **blocks, const ZOV_METADATA_BLOCK *former, bool hasNewPosition)
{
    // The dates are judged together: if one of the three differs from before, all three tags stay.
    const bool hasNewDates = exifDates(*blocks) != exifDates(former);
    const int dateTags[] = { 306, 36867, 36868 }; // DateTime, DateTimeOriginal, DateTimeDigitized
    keepOnly(blocks, [&](const ZOV_TAG &tag) {
        return tag.ifd == ZOV_IFD_GPS ? hasNewPosition
                                      : hasNewDates && std::count(std::begin(dateTags), std::end(dateTags), tag.tag);
    });
}

static void removeFormerIptc(ZOV_METADATA_BLOCK **blocks, const ZOV_METADATA_BLOCK *former)
{
    IptcRecord record, then;
    readIptcRecord(*blocks, &record, IptcUtf8);
    readIptcRecord(former, &then, IptcUtf8);
    // Works value by value: with the keywords a and b before and a, b and c now, c remains.
    // removeAll() also takes repeated values.
    for (int dataset = 0; dataset < IptcDatasetCount; ++dataset) {
        QByteArrayList values = iptcValues(&record, dataset);
        for (const QByteArray &value : iptcValues(&then, dataset))
            values.removeAll(value);
        setIptcValues(&record, dataset, values);
    }
    // The block goes as a whole, and comes back only if some value is left to store.
    zovRemoveMetadataBlocks(blocks, ZOV_BLOCK_PHOTOSHOP);
    if (!isIptcRecordEmpty(&record))
        storeIptcRecord(blocks, &record, MyThumbSettings::instance()->metadataOptions.utf8Save, false);
}

static void removeFormer(ZOV_FILEINFO &file, const ZOV_FILEINFO &then, int flags)
{
    // Two missing comments compare as equal, and free() accepts null.
    if ((flags & Bitmap::CleanComment) && !qstrcmp(file.comment, then.comment))
        free(std::exchange(file.comment, nullptr));
    // Has to be found out before the steps below, which may take the position out of the blocks.
    const bool hasNewPosition = position(file.metadata) != position(then.metadata);
    if (flags & Bitmap::CleanXmp) {
        forgetFormerProperties(&file.metadata, then.metadata);
        zovRemoveMetadataBlocks(&file.metadata, ZOV_BLOCK_EXTENDED_XMP);
    }
    if ((flags & cleansPosition) && !hasNewPosition)
        forgetPosition(&file.metadata);
    if (flags & Bitmap::CleanExif) {
        removeFormerExif(&file.metadata, then.metadata, hasNewPosition);
        removeFormerPngTexts(&file.metadata, then.metadata);
        zovRemoveMetadataBlocks(&file.metadata, ZOV_BLOCK_APP6); // the camera's, too
    }
    if (flags & Bitmap::CleanIptc)
        removeFormerIptc(&file.metadata, then.metadata);
}

void MetadataEdits::add(const Change &change)
{
    // The change is captured by value and may run many times, so it must not rely on objects that
    // are gone by then. Its result is ignored, as a refused change leaves the blocks as they were.
    steps.emplace_back([=](ZovFileInfo &file) { change(&file.info.metadata); });
    changesSinceCleaning.push_back(change);
}

void MetadataEdits::clean(int flags, const ZovFileInfo &file)
{
    // The state to be forgotten is the file together with all steps so far. The earlier steps stay
    // in the list: they run again before the cleaning, which then finds their results equal to
    // `then` and removes them.
    ZovFileInfo then(file);
    applyTo(then);
    steps.emplace_back([=](ZovFileInfo &now) { removeFormer(now.info, then.info, flags); });
    cleanedFlags |= flags;
    changesSinceCleaning.clear();
}

void MetadataEdits::applyTo(ZovFileInfo &file) const
{
    for (const auto &step : steps)
        step(file);
}

void MetadataEdits::applyTo(ZOV_METADATA_BLOCK **blocks) const
{
    for (const Change &change : changesSinceCleaning)
        change(blocks);
}
