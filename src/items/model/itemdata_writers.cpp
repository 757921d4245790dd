// The operations of an ItemData that write into its file, its sidecar and the catalog.
#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/calendarfields.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "core/textcodecs.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/bitmap.h"
#include "image/fileversion.h"
#include "image/loadparams.h"
#include "image/zovfrontend.h"
#include "items/model/itemdetails.h"
#include "items/operations/iptcwriter.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/keywords.h"
#include "metadata/writing/exiftooljson.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmppackets.h"

// Writes ratings, color labels, keywords, XMP and IPTC fields, comments, dates and EXIF thumbnails
// into an item's file, and keeps sidecar, catalog row and memory in step. Most operations hand a
// function to rewriteFile, which surrounds the write with its bookkeeping objects and then rereads
// the file's facts; writeDates does the same by hand. Static helpers change the metadata blocks
// and answer false as soon as a step fails. After a write, the loaded image info is reloaded
// before the catalog is told, because the catalog is filled from that info.
static bool keepsDates()
{
    return AppSettings::instance()->metaKeepDate;
}

// Asks the library about the file's content instead of going by its extension. Camera raw files
// answer false whatever format is found in them, so that callers never use the JPEG or PNG writers
// on them.
static bool hasFormatOnDisk(const QString &path, int knownFormat)
{
    ZOV_FILEINFO info = {};
    const int wanted = knownFormatIndex(knownFormat);
    const bool same
        = zovGetFileInformation(QFile::encodeName(path).constData(), -1, 0, &info) == 0 && info.formatIndex == wanted;
    // The result is worked out before this call, as it reads from info. The call comes on both
    // outcomes, also when the query failed.
    zovFreeFileInformation(&info);
    return same && !isCameraRawFile(path);
}

// The catalog holds the marks too, so a file that can't take them needs none.
bool ItemData::writeMarks(const QVariantMap &marks, const MetadataUpdateOptions &options)
{
    // An item that is not on disk counts as written, so callers go on to the catalog. For the
    // others, the result is that of the write.
    const bool written = !isFileOnDisk() || rewriteFile(keepsDates(), [&](const QString &path) {
        return writeXmpFieldsToFile(path, marks, XmpAlsoIptc | XmpWherePossible, options);
    });
    // The info in memory still holds the old marks, so it is reloaded first; otherwise the catalog
    // would get the former values back.
    if (written && ensureInfo()) {
        reloadImageInfo();
        updateCatalogImageInfo();
    }
    return written;
}

bool ItemData::writeRatingToFile(int rating, MetadataUpdateOptions options)
{
    options.exportFlags = MetadataUpdateOptions::ExportXmp; // that setting is for keywords
    return writeMarks({ { "xmp.Rating", rating } }, options);
}

bool ItemData::writeColorLabelToFile(int label, MetadataUpdateOptions options)
{
    // options is a copy, so the caller's export flags stay as they were. As with the rating, the
    // keyword setting must not steer where a label goes.
    options.exportFlags = MetadataUpdateOptions::ExportXmp;
    return writeMarks({ { colorLabelKey, label } }, options);
}

// Tells the catalog what the file has now in common with its row.
void ItemData::noteMarksInFile(const QStringList &exportedCategories)
{
    ZovFileInfo fresh;
    // Needs a catalog row and a file. The item's own info is preferred; only when there is none is
    // the file read into fresh, which also works for items that were never loaded.
    if (catalogId <= 0 || !isFileOnDisk() || !(ensureInfo() || ZOV::loadInfo(filePath(), fresh, true)))
        return;
    const ZovFileInfo &info = ensureInfo() ? imageInfo() : fresh;
    CDB *catalog = CDB::instance();
    // Passes the item's own packed rating and label next to those found in the file's XMP. Callers
    // must therefore change ratingLabel before they call this.
    catalog->noteFileMarks(catalogId, int(ratingLabel), ratingLabelFromXmp(info, true));
    catalog->noteFileKeywords(catalogId,
        keywordsForCatalog(info.info.metadata, true, MyThumbSettings::instance()->metadataOptions), exportedCategories);
}

bool ItemData::setRating(int rating, bool toFile, const MetadataUpdateOptions &options)
{
    // Out of range values are clamped, not refused: 7 becomes 5 and -1 becomes 0.
    rating = qBound(0, rating, 5);
    // Without toFile this is true, so the result tells only whether a requested file write failed.
    const bool written = !toFile || writeRatingToFile(rating, options);
    // The catalog is left out only if the file took the rating and there is no connection.
    // Otherwise a known row is changed by its id, and an item without one gets an id here that
    // later calls use.
    if (toFile && written && !CDB::instance()->isConnected())
        ; // the file has it
    else if (hasCatalogRow())
        CDB::instance()->setRatingById(catalogId, rating, fileSize());
    else if (isRenamable())
        catalogId = CDB::instance()->setRating(catalogFolder(), fileName(), rating, fileSize(), lastModified());
    // The low byte holds the rating, the label lies above it. With label 3 and rating 2 the value
    // is 0x302; a new rating of 5 makes it 0x305.
    ratingLabel = (ratingLabel & ~0xFFu) | rating;
    if (toFile)
        noteMarksInFile();
    updateLabels();
    return written;
}

bool ItemData::setColorLabel(int label, bool toFile, const MetadataUpdateOptions &options)
{
    // Clamped like the rating, but up to 10, which fits into the bits above the low byte.
    label = qBound(0, label, 10);
    const bool written = !toFile || writeColorLabelToFile(label, options);
    if (toFile && written && !CDB::instance()->isConnected())
        ; // the file has it
    else if (hasCatalogRow())
        CDB::instance()->setColorLabelById(catalogId, label, fileSize());
    else if (isRenamable())
        catalogId = CDB::instance()->setColorLabel(catalogFolder(), fileName(), label, fileSize(), lastModified());
    // Keeps the rating byte and replaces what is above it: 0x305 with label 4 becomes 0x405. This
    // must come before noteMarksInFile, which reads it.
    ratingLabel = (ratingLabel & 0xFF) | label << 8;
    if (toFile)
        noteMarksInFile();
    updateLabels();
    return written;
}

bool ItemData::changeCategories(const QStringList &add, const QStringList &remove, const MetadataUpdateOptions &options)
{
    // Both lists travel in one map under special keys, so a single write adds and removes keywords
    // together.
    const QVariantMap marks{ { addedKeywordsKey, add }, { removedKeywordsKey, remove } };
    bool written = true;
    if (options.exportKeywords) {
        // The file itself and the sidecar are served by two passes. This copy turns the sidecar
        // off, so that the first pass aims at the embedded metadata even when the caller wants
        // both.
        MetadataUpdateOptions embedded = options;
        embedded.updateSidecar = false;
        written = writeMarks(marks, embedded);
    }
    // The &= has no short circuit: the sidecar is written even if the first pass failed, but one
    // failure makes the whole result false.
    if (options.updateSidecar)
        written &= writeMarks(marks, options);
    // Noted only after full success, because the added categories are reported to the catalog as
    // exported. With neither target chosen, written is still true and the catalog is compared with
    // the file as it is.
    if (written)
        noteMarksInFile(add);
    return written;
}

// Records the file's stamp around a write and reads its size and dates again.
bool ItemData::rewriteFile(bool keepTimes, const std::function<bool(const QString &path)> &write)
{
    if (!isFileOnDisk())
        return false;
    bool written;
    {
        // Both objects end with this inner block, stamp first and then noted. Whatever their
        // destructors do to the file is thus finished before rereadFile looks at it.
        const MetadataWrite noted(filePath());
        const KeptFileStamp stamp(filePath(), keepTimes);
        written = write(filePath());
    }
    // Reread after a failure too, since a write that gave up halfway may have changed size or
    // dates.
    rereadFile();
    return written;
}

bool ItemData::writeXmpFields(const QVariantMap &fields, MetadataUpdateOptions options, int flags)
{
    // Unlike the rating and label writers, this exports to both XMP and IPTC, whatever the
    // caller's options say. Only the local copy changes.
    options.exportFlags = MetadataUpdateOptions::ExportXmp | MetadataUpdateOptions::ExportIptc;
    return rewriteFile(
        keepsDates(), [&](const QString &path) { return writeXmpFieldsToFile(path, fields, flags, options); });
}

bool ItemData::applyXmpEdits(const QList<XmpEdit> &edits, const MetadataUpdateOptions &options, bool alsoIptc)
{
    // A raw file without a sidecar takes the route by field names instead of block editing. The
    // map holds one value per key, so of several edits to the same key the last one counts. Only
    // the two kinds tested below are passed on.
    if (isCameraRawFile(fileName()) && !options.updateSidecar) {
        QVariantMap fields;
        for (const XmpEdit &edit : edits) {
            if (edit.kind == XmpEdit::SetValue || edit.kind == XmpEdit::Delete)
                fields.insert(edit.key, edit.value);
        }
        return writeXmpFields(fields, options, 0);
    }
    return rewriteFile(keepsDates(), [&](const QString &path) {
        // Read inside the function, so that reading, editing and writing all happen while
        // rewriteFile's objects exist.
        EditedMetadata metadata = readMetadataForWrite(path, options);
        // The leading :: picks the free function; without it the name would mean this member. If
        // the edits fail, nothing is written.
        return ::applyXmpEdits(&metadata.blocks, edits, alsoIptc ? XmpAlsoIptc : 0)
            && writeMetadataBlocksToFile(path, metadata, options);
    });
}

static bool embedIptc(
    const QString &path, const ZOV_IPTC *record, ZOV_METADATA_BLOCK **blocks, int mode, bool withKeywords)
{
    // Changes the caller's blocks, not a copy. withKeywords matters only for IptcAndXmp: with
    // XmpOnly there is no IPTC record to hold the keywords, so they always go into the packet.
    if (mode != IptcOnly && !iptcToXmpPacket(blocks, record, withKeywords || mode != IptcAndXmp, mode))
        return false;
    EditedMetadata metadata;
    // From here on a copy is edited, so the IPTC block stored below does not reach the caller's
    // blocks. The copy is made after the XMP step and so contains the new packet.
    metadata.blocks = zovCopyMetadataBlocks(*blocks);
    const QByteArray xmp = mode == IptcOnly ? QByteArray() : metadata.blockData(ZOV_BLOCK_XMP);
    if (mode == XmpOnly)
        return writeXmpToFile(path, xmp) == 0;

    // The record is const and belongs to the caller, so the conversion to UTF-8 is done on a copy.
    IptcRecord utf8(*record);
    convertIptcRecordCharset(&utf8, IptcUtf8);
    if (!storeIptcRecord(&metadata.blocks, &utf8, MyThumbSettings::instance()->utf8Save, mode != IptcOnly))
        return false;
    const QByteArray iptc = metadata.blockData(ZOV_BLOCK_PHOTOSHOP);
    // If neither block has any data there is nothing to write, and that counts as success.
    return (iptc.isEmpty() && xmp.isEmpty()) || writeIptcXmpToFile(path, iptc, xmp) == 0;
}

// Where there is a sidecar, its packet goes before the file's own.
static bool repeatIptcInSidecar(const QString &path, const ZOV_IPTC *former, const ZOV_IPTC *record, bool withKeywords)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    EditedMetadata sidecar = readMetadataForWrite(path, options);
    // No sidecar means nothing to repeat, which is success and not a failure.
    if (!sidecar.fromSidecar)
        return true;
    // Taken before the change and compared afterwards, so a sidecar whose properties come out the
    // same is not written again.
    const auto properties = XmpMetadata(sidecar.blocks).properties();
    if (!iptcChangesToXmpPacket(&sidecar.blocks, former, record, withKeywords))
        return false;
    return XmpMetadata(sidecar.blocks).properties() == properties
        || writeXmpSidecar(xmpSidecarPath(path, options), sidecar.blockData(ZOV_BLOCK_XMP));
}

bool ItemData::writeIptcToFile(const ZOV_IPTC *record, ZOV_METADATA_BLOCK **blocks, int mode, bool withKeywords)
{
    const QString path = filePath();
    // Must be read before embedIptc, which can rewrite the XMP in *blocks. Read later, it could
    // already hold the new values, and the sidecar step would find no difference between former
    // and new record.
    IptcRecord former;
    readIptcByMode(*blocks, mode, &former);
    if (!isFileOnDisk()
        || !(isCameraRawFile(path) ? writeIptcWithExifTool(path, record)
                                   : embedIptc(path, record, blocks, mode, withKeywords)))
        return false;
    // IptcOnly leaves the sidecar alone. The keyword rule is the same as in embedIptc, so both
    // packets get the same treatment.
    const bool sidecarFollows
        = mode == IptcOnly || repeatIptcInSidecar(path, &former, record, withKeywords || mode != IptcAndXmp);
    // Reloaded even if the sidecar failed, because the file itself has changed by now.
    reloadImageInfo();
    return sidecarFollows;
}

bool ItemData::writeIptc(
    const ZOV_IPTC *record, ZOV_METADATA_BLOCK **blocks, int mode, bool keepDates, bool withKeywords)
{
    // The path argument is unused, since writeIptcToFile takes it from the item. That method does
    // no stamp keeping of its own and relies on being called inside rewriteFile.
    if (!rewriteFile(keepDates, [&](const QString &) { return writeIptcToFile(record, blocks, mode, withKeywords); }))
        return false;
    updateCatalogImageInfo();
    return true;
}

static bool embedCommentInXmp(const QString &path, const QString &comment)
{
    const QVariantMap fields{ { "exif.UserComment", comment }, { "dc.description", comment } };
    // Reads only what is embedded in the file, so values from a sidecar do not slip into the
    // file's own packet.
    EditedMetadata metadata = readEmbeddedMetadata(path);
    XmpMetadata xmp(metadata.blocks);
    for (auto field = fields.begin(); field != fields.end(); ++field)
        xmp.setValue(field.key(), field->toString());
    // A negative format index stops here before anything is written. The file comes first and the
    // sidecar follows only if that worked.
    return metadata.formatIndex >= 0 && xmp.save(&metadata.blocks)
        && writeXmpToFile(path, metadata.blockData(ZOV_BLOCK_XMP)) == 0
        && updateSidecarFields(path, fields, MyThumbSettings::instance()->metadataOptions);
}

bool ItemData::writeComment(const QString &comment, int codePage, bool alsoXmp)
{
    const QByteArray text = encodeWithCodec(comment, codePage), name = QFile::encodeName(filePath());
    // Kept apart from the overall result: the comment may be in the file although the XMP step
    // after it failed. The info and the catalog must then still be refreshed.
    bool commentWritten = false;
    const bool written = rewriteFile(keepsDates(), [&](const QString &path) {
        if (hasFormatOnDisk(path, KnownFormat::Jpeg))
            commentWritten = zovJpegSetComment(name.constData(), text.constData()) == 0;
        else if (hasFormatOnDisk(path, KnownFormat::Png))
            commentWritten = zovPngSetComment(name.constData(), text.constData()) == 0;
        return commentWritten && (!alsoXmp || embedCommentInXmp(path, comment));
    });
    if (commentWritten) {
        reloadImageInfo();
        updateCatalogImageInfo();
    }
    return written;
}

bool ItemData::setDescription(
    const QString &description, const QString &comment, int codePage, DescriptionFile &descriptions, bool alsoXmp)
{
    if (!isRenamable())
        return false;
    // Null and empty differ here. A null description leaves the old one alone, an empty one is
    // stored. The comment below follows the same rule for null.
    if (!description.isNull()) {
        descriptions.setDescription(filePath(), description, MyThumbSettings::instance()->useUtf8ForDescription);
        setDescriptionText(description);
    }
    // A dialog hands over an empty comment for files that can't have one, too.
    return comment.isNull() || writeComment(comment, codePage, alsoXmp)
        || (comment.isEmpty() && this->comment().isEmpty());
}

// Many programs believe these before EXIF. ExifTool changes them as well.
static bool xmpHasDates(const ZOV_METADATA_BLOCK *blocks, const ItemData::Dates &dates)
{
    const XmpMetadata xmp(blocks);
    // Counts a key only if its date is about to be written and the packet has a value for it. An
    // XMP date that the caller does not change is no obstacle.
    const auto repeats
        = [&](const QDateTime &date, const char *key) { return date.isValid() && !xmp.value(key).isEmpty(); };
    return repeats(dates.taken, "exif.DateTimeOriginal") || repeats(dates.digitized, "xmp.CreateDate")
        || repeats(dates.modified, "xmp.ModifyDate");
}

// It overwrites the date tags that a JPEG file has, and adds none.
static bool libraryCanWriteDates(const QString &path, const ItemData::Dates &dates)
{
    const EditedMetadata metadata = readEmbeddedMetadata(path);
    // One bit for each date to be written. If taken and modified are wanted but the file has only
    // the taken tag, the masked result differs from wanted and the library is not used.
    const int wanted = (dates.taken.isValid() ? ZOV_EXIF_DATE_TAKEN : 0)
        | (dates.digitized.isValid() ? ZOV_EXIF_DATE_DIGITIZED : 0)
        | (dates.modified.isValid() ? ZOV_EXIF_DATE_MODIFIED : 0);
    // XMP dates rule the library out only when ExifTool is there to do better; without it, the
    // EXIF tags alone are changed.
    return hasFormatOnDisk(path, KnownFormat::Jpeg)
        && (zovExifGetDates(metadata.blocks, nullptr, nullptr, nullptr) & wanted) == wanted
        && !(ExifTool::isInstalled() && xmpHasDates(metadata.blocks, dates));
}

static bool writeJpegDates(const QString &path, const ItemData::Dates &dates)
{
    // Returns null for an invalid date, otherwise a pointer into fields. The storage therefore
    // belongs to the caller and has to outlive the library call.
    const auto convert = [](const QDateTime &date, tm &fields) -> const tm * {
        fields = calendarFields(date);
        return date.isValid() ? &fields : nullptr;
    };
    tm taken = {}, digitized = {}, modified = {};
    return zovJpegSetExifDates(QFile::encodeName(path).constData(), convert(dates.taken, taken),
               convert(dates.digitized, digitized), convert(dates.modified, modified), -1)
        == 0;
}

static bool repeatDatesInSidecar(const QString &path, const ItemData::Dates &dates)
{
    // The taken date goes to two keys, the others to one each. Invalid dates are skipped below, so
    // their fields in the sidecar stay unmentioned.
    const std::pair<const char *, QDateTime> keys[]
        = { { "exif.DateTimeOriginal", dates.taken }, { "photoshop.DateCreated", dates.taken },
              { "xmp.CreateDate", dates.digitized }, { "xmp.ModifyDate", dates.modified } };
    QVariantMap fields;
    for (const auto &[key, date] : keys) {
        if (date.isValid())
            fields[key] = date.toString(u"yyyy-MM-ddTHH:mm:ss");
    }
    return updateSidecarFields(path, fields, MyThumbSettings::instance()->metadataOptions);
}

bool ItemData::writeDates(ExifTool *exifTool, const Dates &dates, bool forceExifTool, bool extraFlags)
{
    if (!isRenamable())
        return false;
    const QString path = filePath();
    bool written = true;
    {
        const MetadataWrite noted(path);
        // Keeps the file's times by default; the two setters below replace single ones. They must
        // be called before this block ends.
        KeptFileStamp stamp(path, true);
        const bool withExif = dates.taken.isValid() || dates.digitized.isValid() || dates.modified.isValid();
        // With file dates only, no metadata is written and just the stamp changes, which is
        // allowed for folders too.
        if (withExif && isDir()) {
            written = false; // ExifTool would change every file in it
        } else if (withExif && !forceExifTool && libraryCanWriteDates(path, dates)) {
            written = writeJpegDates(path, dates);
        } else if (withExif) {
            // A caller's own ExifTool object is used if given, else the shared one.
            ExifTool *tool = exifTool ? exifTool : ExifTool::instance();
            tool->writeDates(
                path, dates.taken, dates.digitized, dates.modified, AppSettings::instance()->lotherBackup, extraFlags);
            written = tool->succeeded();
        }
        // The sidecar follows only if the file took the dates, and is left alone when no EXIF date
        // was asked for.
        written = written && (!withExif || repeatDatesInSidecar(path, dates));
        // Else a second try would shift this one twice.
        if (written && dates.fileCreated.isValid())
            stamp.setCreationTime(dates.fileCreated);
        if (written && dates.fileModified.isValid())
            stamp.setLastWriteTime(dates.fileModified);
    }
    rereadFile();
    // Thumbnail and info are dropped whether or not the write succeeded, because a failed attempt
    // may also have touched the file.
    setFlags(ThumbnailLoaded, false);
    dropImageInfo();
    if (catalogId > 0)
        CDB::instance()->invalidateImage(catalogId);
    // Some file systems count in steps of two seconds.
    return written && (!dates.fileModified.isValid() || qAbs(lastModified().secsTo(dates.fileModified)) <= 2);
}

// The image library removes the packet or leaves it as it is.
static bool removePositionFromXmp(const QString &path)
{
    EditedMetadata metadata = readEmbeddedMetadata(path);
    const QByteArray before = metadata.blockData(ZOV_BLOCK_XMP);
    // Edits the blocks in place, so the packet has to be copied out before this call for the
    // comparison to mean anything.
    forgetPosition(metadata.blocks);
    const QByteArray after = metadata.blockData(ZOV_BLOCK_XMP);
    return after == before || writeXmpToFile(path, after) == 0;
}

bool ItemData::cleanMetadata(int cleanFlags)
{
    // If the XMP is to go as well, the position goes with it. Only GPS without XMP needs the
    // packet edited separately.
    const bool onlyPosition = (cleanFlags & ZOV_CLEAN_GPS) && !(cleanFlags & ZOV_CLEAN_XMP);
    const bool cleaned = rewriteFile(true, [=](const QString &path) {
        // The format is tested first, so other files are not touched at all. Then the packet is
        // edited, and the library cleans the rest only if that worked.
        return hasFormatOnDisk(path, KnownFormat::Jpeg) && (!onlyPosition || removePositionFromXmp(path))
            && zovJpegCleanInPlace(QFile::encodeName(path).constData(), cleanFlags);
    });
    if (cleaned)
        reloadImageInfo();
    return cleaned;
}

static bool rebuildExifThumbnailOfFile(const QString &path)
{
    if (!hasFormatOnDisk(path, KnownFormat::Jpeg))
        return false;
    // The thumbnail lies as the stored pixels do; the orientation tag counts for both.
    LoadParams params;
    params.zovParams.flags |= ZOV_LOAD_METADATA;
    params.applyOrientation = false;
    ZOV_BITMAP pixels = {};
    if (ZOV::load(path, &pixels, params, nullptr) != 0)
        return false;
    Bitmap image(&pixels);

    // A file without a thumbnail gets the 160 x 120 box. Otherwise the box is a square on the old
    // one's longer side, at most 288: an old 320 x 240 gives 288 x 288, and an upright picture has
    // the same room as a wide one.
    QSize box(160, 120), old;
    if (zovExifGetThumbnailSize(readEmbeddedMetadata(path).blocks, &old.rwidth(), &old.rheight()) && !old.isEmpty())
        box.rwidth() = box.rheight() = qMin(qMax(old.width(), old.height()), 288);
    // RGB888 has three bytes per pixel, which has to match the 3 given to the encoder.
    const QImage small = image.shrink(box.width(), box.height(), ZOV_RESIZE_LANCZOS)
                             .toSrgb()
                             .toImage()
                             .convertToFormat(QImage::Format_RGB888);

    // Raw size plus headroom: 160 x 120 gives 480 * 120 + 4096 = 61696 bytes. The encoder gets
    // this as the buffer's size and puts the JPEG's length in its place, which zovJpegSetExif then
    // uses. The order of the && terms guarantees that. Mind that the encoder reports success with
    // 1, the EXIF writer with 0.
    int length = small.bytesPerLine() * small.height() + 4096;
    QByteArray jpeg(length, 0);
    return !small.isNull()
        && zovJpegEncodeToMemory(
               small.constBits(), small.width(), small.height(), small.bytesPerLine(), 3, jpeg.data(), &length, 80)
        == 1
        && zovJpegSetExif(QFile::encodeName(path).constData(), jpeg.constData(), length) == 0;
}

bool ItemData::rebuildExifThumbnail()
{
    // Done before the write and whatever its outcome, so the old thumbnail is not kept for a
    // changed file.
    invalidateThumbnail();
    return rewriteFile(true, rebuildExifThumbnailOfFile);
}

bool ItemData::rotateExifThumbnail(int angle)
{
    invalidateThumbnail();
    // Passes false for keeping the times, where the rebuild passes true.
    return rewriteFile(false, [=](const QString &path) {
        return hasFormatOnDisk(path, KnownFormat::Jpeg)
            && zovJpegRotateExifThumbnail(QFile::encodeName(path).constData(), angle) == 0;
    });
}
