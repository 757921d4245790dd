/*
 * Guards the ownership of a library record, whose texts and blocks must be freed once. The copy
 * constructor is where deep copies are made; copy assignment, clear() and the move constructor all
 * run through move assignment, which frees the old record and leaves the source empty. The other
 * methods fill the record and keep `content` in step where they change what it stands for.
 */
#include "image/zovfileinfo.h"

#include "image/bitmap.h"

static ZOV_FILEINFO emptyRecord()
{
    ZOV_FILEINFO record = {};
    // Index 0 counts as a format in assign(), so a zeroed record would pass for an image.
    record.formatIndex = -1;
    return record;
}

ZovFileInfo::ZovFileInfo()
    : info(emptyRecord())
{
}

ZovFileInfo::ZovFileInfo(const ZovFileInfo &other)
    : content(other.content)
    , reduced(other.reduced)
    , duration(other.duration)
    , loadTransform(other.loadTransform)
{
    zovCopyFileInformation(&info, &other.info);
}

// The members have their defaults by now, so the assignment frees an empty record.
ZovFileInfo::ZovFileInfo(ZovFileInfo &&other) noexcept
{
    *this = std::move(other);
}

ZovFileInfo &ZovFileInfo::operator=(const ZovFileInfo &other)
{
    // The copy is complete before the old record is freed, which also makes self-assignment work.
    return *this = ZovFileInfo(other);
}

ZovFileInfo &ZovFileInfo::operator=(ZovFileInfo &&other) noexcept
{
    // Otherwise it would free the very record that it is about to take.
    if (this == &other)
        return *this;
    zovFreeFileInformation(&info);
    content = std::exchange(other.content, Unread);
    reduced = std::exchange(other.reduced, false);
    duration = std::exchange(other.duration, 0);
    info = std::exchange(other.info, emptyRecord());
    loadTransform = std::exchange(other.loadTransform, NoTransform);
    return *this;
}

ZovFileInfo::~ZovFileInfo()
{
    zovFreeFileInformation(&info);
}

bool ZovFileInfo::wasRead() const
{
    // Both are needed: assign() calls a record with a format an Image even if the flag says that
    // reading broke off.
    return content != Unread && !(info.flags & ZOV_INFO_UNREAD);
}

void ZovFileInfo::clear()
{
    *this = ZovFileInfo();
}

void ZovFileInfo::assign(ZOV_FILEINFO &record)
{
    // Emptied before anything is freed, so this works even with the object's own `info`.
    const ZOV_FILEINFO taken = std::exchange(record, emptyRecord());
    zovFreeFileInformation(&info);
    info = taken;
    content = info.formatIndex >= 0 ? Image : info.flags & ZOV_INFO_UNREAD ? Unread : NoPicture;
    loadTransform = NoTransform;
}

void ZovFileInfo::setMetadata(ZOV_METADATA_BLOCK *blocks)
{
    // Setting the list that is already held must not free it.
    if (blocks != info.metadata)
        zovFreeMetadataBlocks(&info.metadata);
    info.metadata = blocks;
}

void ZovFileInfo::setFromBitmap(const Bitmap &bitmap)
{
    info.width = bitmap.width();
    info.height = bitmap.height();
    info.xDpi = int16_t(bitmap.xDpi());
    info.yDpi = int16_t(bitmap.yDpi());
    info.bitsPerComponent = uint16_t(bitmap.bitsPerComponent());
    info.components = uint16_t(bitmap.componentCount());
}

void ZovFileInfo::setPlainImage(int width, int height, int formatIndex, uint32_t holds)
{
    clear();
    content = Image;
    info.width = width;
    info.height = height;
    info.bitsPerComponent = 8;
    info.components = 3;
    info.formatIndex = int16_t(formatIndex);
    info.imageCount = 1;
    info.holds = holds;
}

void ZovFileInfo::setMedia(qint64 milliseconds)
{
    // Drops metadata too, so whoever wants to add some has to do it after this call.
    clear();
    content = Media;
    duration = milliseconds;
}
