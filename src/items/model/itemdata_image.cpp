// What an ItemData knows of its picture and its metadata.
#include "catalog/cdb.h"
#include "core/calendarfields.h"
#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "core/formatlists.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "core/textcodecs.h"
#include "core/typedpattern.h"
#include "disk/archive/archivereader.h"
#include "image/filedescription.h"
#include "image/zovfrontend.h"
#include "items/model/itemdetails.h"
#include "items/thumbnails/thumbloadresult.h"
#include "metadata/exif/exiftext.h"
#include "metadata/writing/colorlabels.h"
#include "metadata/writing/photometadata.h"
#include "metadata/xmp/xmppackets.h"
#include "platform/trace.h"
#include "widgets/diskanswer.h"

// The flags that can be worked out from the list of metadata blocks, and so may be cleared before
// going through it again. GPS and face regions are not among them.
static const quint32 blockFlags = ItemData::HasIptc | ItemData::HasExif | ItemData::HasXmp | ItemData::HasIccProfile;

// Answers 0 for a block that has no flag, and setting 0 changes nothing.
static quint32 flagOfBlock(const ZOV_METADATA_BLOCK &block)
{
    static const char photoshop[] = "Photoshop 3.0";
    switch (block.type) {
    case ZOV_BLOCK_EXIF:
        return ItemData::HasExif;
    case ZOV_BLOCK_XMP:
        return ItemData::HasXmp;
    case ZOV_BLOCK_ICC:
    case ZOV_BLOCK_ICC_DESCRIPTION:
        return ItemData::HasIccProfile;
    case ZOV_BLOCK_PHOTOSHOP:
        // sizeof counts the closing zero byte, so 14 bytes must be there and match. The size is
        // tested first to keep memcmp inside the block.
        if (block.data && block.size >= int(sizeof photoshop) && !memcmp(block.data, photoshop, sizeof photoshop))
            return ItemData::HasIptc;
    }
    return 0;
}

static quint32 flagsOfLoad(const ZOV_FILEINFO &info)
{
    return (info.flags & ZOV_INFO_FROM_THUMBNAIL ? quint32(ItemData::EmbeddedThumbnail) : 0)
        | (info.flags & (ZOV_INFO_TURN_LEFT | ZOV_INFO_TURN_RIGHT) ? quint32(ItemData::AutoRotated) : 0);
}

// Takes over a text that was allocated with malloc and frees it. Null is fine and gives an empty
// text.
static QString takeText(char *text)
{
    const QString copy = QString::fromUtf8(text);
    free(text);
    return copy;
}

static QStringList iptcList(const ZOV_IPTC *record, int dataset)
{
    return record ? iptcTexts(record, dataset) : QStringList();
}

const QImage *ItemData::thumbnail() const
{
    return ThumbnailMemory::use(details().thumbnail, *this);
}

const ZovFileInfo &ItemData::imageInfo() const
{
    return details().image;
}

// Null until the file has been read. The blocks are replaced by takeMetadata() and setImageInfo(),
// so the pointer should not be kept across them.
ZOV_METADATA_BLOCK *ItemData::metadata() const
{
    // A film has no size, but a date and a place.
    return ensureInfo() || imageInfo().content == ZovFileInfo::Media ? imageInfo().info.metadata : nullptr;
}

int ItemData::formatIndex() const
{
    return imageInfo().formatIndex();
}

// Does nothing for what has been read already, whether that succeeded or not. If the disk gives no
// answer, an empty result goes to takeMetadata(), which returns early and leaves InfoRead unset,
// so that a later call tries again.
void ItemData::loadInfo()
{
    if (has(InfoRead) || archiveEntry || isDir())
        return;
    // A menu or a status bar is about to show it.
    const auto read = [path = filePath()] {
        ZovFileInfo fresh;
        ZOV::loadInfo(path, fresh, true);
        return fresh;
    };
    takeMetadata(askDiskBriefly(read).value_or(ZovFileInfo()));
}

// Only the metadata has changed, so a size that the loader has turned upright stays.
void ItemData::takeMetadata(ZovFileInfo fresh)
{
    if (!fresh.isValid())
        return;
    // Asked before the move below, which may empty fresh.
    const bool isPicture = fresh.content == ZovFileInfo::Image;
    Details &own = ownDetails();
    // With a known size only the metadata and the comment change hands, and the old ones go away
    // with fresh. Otherwise there is nothing to protect and the whole information is taken.
    if (ensureInfo()) {
        std::swap(own.image.info.metadata, fresh.info.metadata);
        std::swap(own.image.info.comment, fresh.info.comment);
    } else {
        own.image = std::move(fresh);
    }
    // The IPTC record was read from the old blocks. The dates have to be emptied as well, since
    // refreshInfoFlags() writes only those it finds.
    own.iptc.reset();
    own.dateTaken = own.dateModified = QDateTime();
    // Has to come before refreshInfoFlags(), whose search for a position goes through metadata()
    // and gets null as long as the information isn't marked as valid.
    setFlags(InfoRead | (isPicture ? int(InfoValid) : 0), true);
    // Cleared here because refreshInfoFlags() returns at once if there are no blocks left, and the
    // old flags would stay.
    setFlags(blockFlags | HasGps, false);
    refreshInfoFlags(0);
    updateLabels();
}

// Never changes the record, and without probe never touches the disk. Valid information counts
// only with a width other than 0. A probe reads the file just for the yes or no and throws the
// result away; archive entries are not probed.
bool ItemData::ensureInfo(bool probe) const
{
    if (has(InfoValid))
        return imageInfo().info.width != 0;
    if (!probe || archiveEntry)
        return false;
    ZovFileInfo discarded;
    return ZOV::loadInfo(filePath(), discarded, false);
}

void ItemData::updateMetadataFlags()
{
    setFlags(blockFlags, false);
    for (const ZOV_METADATA_BLOCK *block = imageInfo().info.metadata; block; block = block->next)
        setFlags(flagOfBlock(*block), true);
}

void ItemData::refreshInfoFlags(int extraFlags)
{
    const ZOV_METADATA_BLOCK *blocks = imageInfo().info.metadata;
    if (!blocks)
        return;
    // Given flags are only added to those there are. With 0 the flags are worked out from the
    // blocks, which also clears those that no longer apply.
    if (extraFlags)
        setFlags(extraFlags, true);
    else
        updateMetadataFlags();
    setFlags(flagsOfLoad(imageInfo().info), true);

    double latitude, longitude;
    if (gpsPosition(&latitude, &longitude))
        setFlags(HasGps, true);
    tm taken, modified;
    // Each date is filled in only if its bit is set in the answer. A date that isn't found leaves
    // the record's former one alone.
    const int found = hasExif() ? zovExifGetDates(blocks, &taken, nullptr, &modified) : 0;
    if (found & ZOV_EXIF_DATE_TAKEN)
        ownDetails().dateTaken = dateTimeOf(taken);
    if (found & ZOV_EXIF_DATE_MODIFIED)
        ownDetails().dateModified = dateTimeOf(modified);
}

// Replaces what the record knows with the loader's result, whose information is moved out and must
// not be used afterwards. The new flags are collected in a local word, so none of the setters for
// flags may be relied on in between: the store at the end overwrites them.
void ItemData::setImageInfo(ThumbLoadResult &result)
{
    Details &own = ownDetails();
    own.image = std::move(result.info);
    own.image.loadTransform = ZovFileInfo::NoTransform;
    own.dateTaken = result.dateOriginal;
    own.dateModified = result.dateModified;
    own.iptc.reset();
    forgetCatalogTagLabels();

    // One store at the end: the loader's thread must never see a record that is half told.
    const quint32 kept = ThumbnailLoaded | ThumbnailStale | ParentEntry | InfoStale;
    // Flags outside the kept ones start from 0. HasXmp of an earlier reading, for example, is gone
    // unless this result names XMP again.
    quint32 word = (flags() & kept) | InfoRead | loadFlagsToItemFlags(result.metadataKinds);
    const std::pair<bool, quint32> marks[] = {
        { own.image.content == ZovFileInfo::Image, InfoValid | flagsOfLoad(own.image.info) },
        { result.metadataKinds & ThumbLoadResult::Sidecar, SidecarMerged },
        { result.orientationApplied, AutoRotated },
        { result.tagged, Tagged },
        { result.hasGps, HasGps },
        { result.hasCategories, HasCategories },
        { result.hasThumbnail, ThumbnailLoaded },
    };
    for (const auto &[set, mask] : marks)
        word |= set ? mask : 0;

    // Without a catalog row the record is the only place where the user's marks are kept.
    if (result.imageId > 0 || result.rating || result.colorLabel)
        applyCatalogRow(result.imageId, result.rating, result.colorLabel, false);
    else
        catalogId = result.imageId;
    // The tag of a file without a row exists only in the record, so it is carried over. With a row
    // the result alone decides, through the table above.
    if (result.imageId <= 0)
        word |= flags() & Tagged;
    // A result without a thumbnail leaves the former picture in place, and ThumbnailLoaded, being
    // among the kept flags, stays as it was.
    if (result.hasThumbnail)
        own.thumbnail = ThumbnailMemory::keep(result.thumbnail);
    flagWord.store(word, std::memory_order_relaxed);
}

// Takes over the number of images and nothing else.
void ItemData::setInfoValue(const ZovFileInfo &other)
{
    ownDetails().image.info.imageCount = other.info.imageCount;
    updateLabels();
}

// Needs an existing id and a file that was really read; otherwise the catalog row would be
// overwritten with nothing.
void ItemData::updateCatalogImageInfo(const ZovFileInfo &file)
{
    if (catalogId > 0 && file.wasRead())
        CDB::instance()->updateImageMeta(
            catalogId, fileSize(), &file, flags() & (blockFlags | HasFaceRegions), QDateTime(), datesOfSidecars);
}

// Without picture information the three arguments are left untouched. The depth is that of the
// whole pixel: 3 components of 8 bits give 24.
bool ItemData::imageSize(int &width, int &height, int &bitsPerPixel) const
{
    if (!ensureInfo())
        return false;
    const ZOV_FILEINFO &image = imageInfo().info;
    width = image.width;
    height = image.height;
    bitsPerPixel = image.components * image.bitsPerComponent;
    return true;
}

int ItemData::imageCount() const
{
    return ensureInfo() ? imageInfo().info.imageCount : 0;
}

QString ItemData::typeText() const
{
    if (isDir())
        return QCoreApplication::translate("ItemData", "Directory");
    return formatText(has(InfoValid) ? imageInfo().info.formatName : nullptr, filePath());
}

// The bytes are kept as they came from the file and decoded at each call, so a change of the codec
// in the settings shows at once.
QString ItemData::comment() const
{
    const char *bytes = has(InfoValid) ? imageInfo().info.comment : nullptr;
    return bytes ? decodeWithCodec(bytes, MyThumbSettings::instance()->commentCodec) : QString();
}

// Three cases: picture information that is there decides by its format, an unread file is judged
// by its extension, and a file that was read without giving a picture has none of the formats.
bool ItemData::hasFormat(std::initializer_list<int> knownFormats) const
{
    const bool isKnown = ensureInfo();
    // What is known of a comic archive is its first page's.
    if (isDir() || isArchive() || (!isKnown && imageInfo().wasRead()))
        return false;
    return std::any_of(knownFormats.begin(), knownFormats.end(), [&](int id) {
        const int format = knownFormatIndex(id);
        // A format that isn't available has a negative index, and so has a picture of unknown
        // format. Without the test for 0 the two would match.
        return isKnown ? format >= 0 && format == formatIndex() : hasExtensionOf(fileName(), format);
    });
}

bool ItemData::isGif() const
{
    return hasFormat({ KnownFormat::Gif });
}

bool ItemData::isJpeg() const
{
    return hasFormat({ KnownFormat::Jpeg });
}

// Goes by the name alone, even after the file has been read.
bool ItemData::isIco() const
{
    return !isDir() && hasExtension(fileName(), { "ico" });
}

// A camera raw file counts only once it has been read, whereas the three formats also count by
// extension before that.
bool ItemData::canEditIptc() const
{
    return hasFormat({ KnownFormat::Jpeg, KnownFormat::Tiff, KnownFormat::Png })
        || (has(InfoRead) && isCameraRawFile(fileName()));
}

bool ItemData::canEditXmp() const
{
    return canEditIptc() || hasFormat({ KnownFormat::WebP, KnownFormat::Heic, KnownFormat::Avif, KnownFormat::JpegXl });
}

// False only for a file that was read, gave no picture and is neither a video nor a large picture
// in an archive. passesFilter() uses it to keep such files among the images.
bool ItemData::mayHaveImage() const
{
    // Only its name tells of an entry that is too large to be unpacked for a look.
    const uint type = fileTypeFlags();
    return !imageInfo().wasRead() || ensureInfo() || (type & FileTypeManager::Video)
        || ((type & FileTypeManager::Image) && isArchiveEntry() && fileSize() > ArchiveReader::largestGlance);
}

// 0 stands for an unknown speed and for missing metadata alike.
unsigned ItemData::exifIso() const
{
    unsigned iso = 0;
    return metadata() && zovExifGetIsoSpeed(metadata(), &iso) ? iso : 0;
}

QString ItemData::exifMaker() const
{
    char *brand = nullptr;
    return metadata() && zovExifGetMakerName(metadata(), &brand) ? takeText(brand) : QString();
}

// Looks in the main and the Exif directory. The text that comes back belongs to the caller, and
// takeText() frees it.
QString ItemData::exifText(int tag) const
{
    return metadata() ? takeText(zovExifGetTagText(metadata(), ZOV_IFD_MAIN | ZOV_IFD_EXIF, tag)) : QString();
}

QString ItemData::exifModel() const
{
    return exifText(272);
}

// Falls back on the exposure time, which many files have instead.
QString ItemData::exifShutterSpeed() const
{
    const QString speed = exifText(37377);
    return speed.isEmpty() ? exifExposureTime() : speed;
}

// The aperture has no way to say that it is unknown; 0 means 1.0 there.
QString ItemData::exifAperture() const
{
    const int fNumberTag = 33437;
    const QString fNumber = exifText(fNumberTag), aperture = exifText(37378);
    // The f-number decides for both values: if it is unknown, the aperture is not shown either,
    // even if it has a text.
    if (isUnknownExifSetting(fNumberTag, fNumber))
        return QString();
    return aperture.isEmpty() ? fNumber : aperture;
}

static QString ifKnown(int tag, const QString &text)
{
    return isUnknownExifSetting(tag, text) ? QString() : text;
}

QString ItemData::exifExposureTime() const
{
    return ifKnown(33434, exifText(33434));
}

QString ItemData::exifFocalLength() const
{
    return ifKnown(37386, exifText(37386));
}

// The two values may be used only if this returns true; callers leave them uninitialised.
bool ItemData::gpsPosition(double *latitude, double *longitude) const
{
    return readPosition(metadata(), *latitude, *longitude);
}

// 0 is also a real latitude, on the equator. hasGps() tells whether there is a position at all.
double ItemData::gpsLatitude() const
{
    double latitude, longitude;
    return gpsPosition(&latitude, &longitude) ? latitude : 0;
}

double ItemData::gpsLongitude() const
{
    double latitude, longitude;
    return gpsPosition(&latitude, &longitude) ? longitude : 0;
}

double ItemData::gpsAltitude() const
{
    double latitude, longitude, altitude = 0;
    return metadata() && zovExifGetGpsPosition(metadata(), &latitude, &longitude, &altitude) ? altitude : 0;
}

// Reads the record at the first request and keeps it in the detail block. Whatever replaces the
// metadata must reset it, as dropImageInfo(), takeMetadata() and setImageInfo() do. The pointer is
// null if there is no IPTC and is valid only until such a reset.
const ZOV_IPTC *ItemData::iptcRecord() const
{
    if (!details().iptc && metadata() && zovIptcHasBlock(metadata())) {
        platform::trace("IPTC GET <%s>\n", qUtf8Printable(fileName()));
        auto record = std::make_shared<IptcRecord>();
        readIptcRecord(metadata(), record.get(), IptcUtf8);
        ownDetails().iptc = record;
    }
    return details().iptc.get();
}

QStringList ItemData::iptcKeywords() const
{
    QStringList keywords = iptcList(iptcRecord(), IptcKeywords);
    keywords.sort();
    return keywords;
}

QStringList ItemData::iptcSupplementalCategories() const
{
    return iptcList(iptcRecord(), IptcSupplementalCategories);
}

// A dataset may occur several times, and its values are joined: "a" and "b" give "a,b".
QString ItemData::iptcValue(int dataset) const
{
    return iptcList(iptcRecord(), dataset).join(',');
}

// Searches the blocks directly, so filtering a long list doesn't leave a parsed record in every
// item.
bool ItemData::iptcMatches(const TypedPattern &pattern) const
{
    return metadata() && zovIptcHasBlock(metadata()) && iptcRecordMatches(metadata(), pattern);
}

// The catalog keeps only a part of the packet, so the file is asked.
bool ItemData::xmpMatches(const TypedPattern &pattern) const
{
    ZovFileInfo whole;
    // One of the two flags is enough. Reading the file is the last condition, so that files
    // without XMP cost no disk access.
    if (!ensureInfo() || !has(HasXmp | SidecarMerged) || archiveEntry || !ZOV::loadInfo(filePath(), whole, true))
        return false;
    const QStringList values = XmpMetadata(whole.info.metadata).allValues();
    return std::any_of(values.begin(), values.end(), [&](const QString &value) { return pattern.isIn(value); });
}

// Reads the file at every call and keeps nothing in the record.
QList<FaceRegion> ItemData::faceRegions() const
{
    return isFileOnDisk() ? XmpMetadata(readMetadata(filePath()).blocks).regions() : QList<FaceRegion>();
}

// Touches no record, only the information passed in. Without XMP the answer is 0, no rating and no
// label; a rating of 4 with label 2 gives 0x204.
int ItemData::ratingLabelFromXmp(const ZovFileInfo &info, bool hasXmp)
{
    if (!hasXmp || !zovHasMetadataBlock(info.info.metadata, ZOV_BLOCK_XMP))
        return 0;
    const XmpMetadata xmp(info.info.metadata);
    return packMarks(xmp.rating(), colorLabelOf(xmp, MyThumbSettings::instance()->metadataOptions));
}
