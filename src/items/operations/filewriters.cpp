/*
 * Writes marks, texts, comments, dates and thumbnails into photo files and reports by a Written
 * value what has changed or that it failed. Most writers hand a function to rewriteFile(), which
 * refuses folders and keeps the attributes of the file around the call; writeDates() does this
 * itself, because it may set new times. The metadata goes through changeMetadata() or
 * changeFile(), the latter leaving sidecars out. Where a value is stored in several places, such
 * as EXIF, IPTC and XMP, the repeat functions compare with the former value first, so that only
 * copies that agreed are changed.
 */
#include "items/operations/filewriters.h"

#include "core/appsettings.h"
#include "core/calendarfields.h"
#include "core/filetypemanager.h"
#include "core/formatlists.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "core/textcodecs.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/bitmap.h"
#include "image/fileversion.h"
#include "image/loadparams.h"
#include "image/metadataedits.h"
#include "image/zovfrontend.h"
#include "libzov/core/storedtexts.h"
#include "metadata/cleaning.h"
#include "metadata/exif/exiftext.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/iptc/iptcblocks.h"
#include "metadata/keywords.h"
#include "metadata/writing/photometadata.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/longxmp.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmppackets.h"
#include "platform/filestamp.h"

#include <QRegularExpression>

static bool keepsDates()
{
    return AppSettings::instance()->metaKeepDate;
}

static bool hasFormatOnDisk(const QString &path, int knownFormat)
{
    // A PNG named ".jpg" counts as PNG here. Camera raw files are excluded first, whatever format
    // is found inside them.
    return !isCameraRawFile(path) && readEmbeddedMetadata(path).formatIndex == knownFormatIndex(knownFormat);
}

WrittenFile::WrittenFile(const QString &path, Written change)
    : path(path)
    , change(change)
    , facts(platform::readFileFacts(path))
    , sidecarDates(SidecarDates::onDisk(path))
{
    // After a change of the picture itself the info isn't loaded here and `info` stays as it was
    // constructed.
    if (change != Written::Picture)
        ZOV::loadInfo(path, info, true);
}

// With the attributes that the file has, and its times if asked to.
static Written rewriteFile(
    const QString &path, bool keepTimes, const std::function<bool()> &write, Written success = Written::Metadata)
{
    if (QFileInfo(path).isDir())
        return Written::Failed;
    // Both objects must live until write() has returned. The stamp is declared last and so is
    // destroyed first, while the write is still noted.
    const MetadataWrite noted(path);
    const KeptFileStamp stamp(path, keepTimes);
    return write() ? success : Written::Failed;
}

// For what belongs into the file itself, also where the user has sidecars for the rest. A sidecar that repeats it
// follows.
static bool changeFile(const QString &path, const MetadataChange &change, int flags = 0)
{
    // A copy, so that switching off the sidecar here doesn't alter the user's settings.
    MetadataUpdateOptions options = MyThumbSettings::instance()->metadataOptions;
    options.updateSidecar = false;
    return changeMetadata(path, change, options, flags);
}

static Written writeMarks(
    const QString &path, const QVariantMap &marks, const MetadataUpdateOptions &options, int flags)
{
    const auto write
        = [&] { return writeXmpFieldsToFile(path, marks, XmpAlsoIptc | XmpWherePossible | flags, options); };
    return rewriteFile(path, keepsDates(), write, Written::Marks);
}

Written writeMarks(const QString &path, const QVariantMap &marks, const MetadataUpdateOptions &options)
{
    return writeMarks(path, marks, options, 0);
}

Written writeCategories(const QString &path, const QVariantMap &marks, const MetadataUpdateOptions &options)
{
    // With neither keywords in files nor sidecars wanted there is nothing to write, and this
    // counts as success without touching the file.
    const bool isWanted = options.exportKeywords || options.updateSidecar;
    return isWanted ? writeMarks(path, marks, options, options.exportKeywords ? XmpAlsoFile : 0) : Written::Marks;
}

Written writeChange(const QString &path, const MetadataChange &change, bool keepDates)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    // Unlike writeIntoFile() this hands on the user's options unchanged, the sidecar setting
    // included.
    return rewriteFile(path, keepDates, [&] { return changeMetadata(path, change, options, WriteAlsoFile); });
}

Written writeIntoFile(const QString &path, const MetadataChange &change, bool keepDates, int flags)
{
    return rewriteFile(path, keepDates, [&] { return changeFile(path, change, flags | WriteAnyFormat); });
}

Written writeXmpFields(const QString &path, const QVariantMap &fields, const MetadataUpdateOptions &options, int flags)
{
    // The fields go to both XMP and IPTC, whichever of them the user has chosen for export; the
    // other options stay.
    MetadataUpdateOptions anyBlock = options;
    anyBlock.exportFlags = MetadataUpdateOptions::ExportXmp | MetadataUpdateOptions::ExportIptc;
    return rewriteFile(
        path, keepsDates(), [&] { return writeXmpFieldsToFile(path, fields, flags | XmpAnyFormat, anyBlock); });
}

Written writeRegions(
    const QString &path, const std::function<void(XmpMetadata &)> &change, const MetadataUpdateOptions &options)
{
    const auto write = [&](ZOV_METADATA_BLOCK **blocks) { return applyXmpChange(blocks, change, 0, options); };
    return rewriteFile(path, keepsDates(), [&] { return changeMetadata(path, write, options, WriteAnyFormat); });
}

static QByteArrayList blocksBesideTexts(const ZOV_METADATA_BLOCK *block)
{
    QByteArrayList blocks;
    for (; block; block = block->next) {
        // The type stands before the data, so equal bytes in blocks of different types don't
        // compare as equal. Order counts as well, since the lists are compared item by item.
        if (block->type != ZOV_BLOCK_PHOTOSHOP && block->type != ZOV_BLOCK_XMP)
            blocks << QByteArray::number(block->type)
                    + QByteArray(reinterpret_cast<const char *>(block->data), int(block->size));
    }
    return blocks;
}

Written writeTexts(const QString &path, const MetadataEdits &edits, bool keepDates)
{
    ZovFileInfo file;
    if (ZOV::readInfo(path, file) != ZOV_OK)
        return Written::Failed;
    // The edits are tried on a copy first. They are accepted only if the comment stays, neither
    // the Photoshop nor the XMP block disappears, and the blocks of other types stay byte for byte
    // the same; otherwise it fails before anything is written.
    ZovFileInfo edited(file);
    edits.applyTo(edited);
    const auto isRemoved = [&](int type) {
        return zovHasMetadataBlock(file.info.metadata, type) && !zovHasMetadataBlock(edited.info.metadata, type);
    };
    if (qstrcmp(file.info.comment, edited.info.comment) || isRemoved(ZOV_BLOCK_PHOTOSHOP) || isRemoved(ZOV_BLOCK_XMP)
        || blocksBesideTexts(file.info.metadata) != blocksBesideTexts(edited.info.metadata))
        return Written::Failed;
    // The edits are applied again, now to the blocks that are read for writing, not to the copy on
    // which they were tried.
    const auto change = [&](ZOV_METADATA_BLOCK **blocks) {
        edits.applyTo(blocks);
        return true;
    };
    return writeIntoFile(path, change, keepDates);
}

static QString commentOf(const QString &path, int codePage)
{
    ZovFileInfo file;
    const bool isRead = ZOV::loadInfo(path, file, true);
    return isRead && file.info.comment ? decodeWithCodec(file.info.comment, codePage) : QString();
}

// Other programs show the comment or the caption. Where both said the same, they go on doing so. Who only removes the
// comment keeps the caption.
static bool repeatComment(const QString &path, const QString &former, const QString &comment, bool alsoXmp)
{
    constexpr int caption = 120;
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    return changeFile(path, [&](ZOV_METADATA_BLOCK **blocks) {
        QVariantMap fields;
        if (alsoXmp)
            fields["exif.UserComment"] = comment;
        // With `alsoXmp` the description is overwritten in any case, otherwise only where it
        // equalled the former comment. An empty former comment matches nothing, or each file
        // without a caption would seem to repeat it.
        if (alsoXmp || (!former.isEmpty() && XmpMetadata(*blocks).value("dc.description") == former))
            fields["dc.description"] = comment;
        IptcRecord record;
        readIptcRecord(*blocks, &record, IptcUtf8);
        const bool isCaption = !former.isEmpty() && iptcRecordText(&record, caption) == former;
        if (isCaption)
            setIptcRecordDataset(&record, caption, comment, 0);
        // Asked before the blocks change below, because storing the record needs to know whether
        // the digest fitted the old state.
        const bool isCurrent = zovIptcDigestIsCurrent(*blocks);
        // With neither XMP fields nor a caption to follow, this is true without having changed a
        // block.
        return (fields.isEmpty() || applyXmpFields(blocks, fields, 0, options))
            && (!isCaption || storeIptcRecord(blocks, &record, options.utf8Save, isCurrent));
    });
}

static Written writeComment(
    const QString &path, const QString &former, const QString &comment, int codePage, bool alsoXmp)
{
    const QByteArray text = encodeWithCodec(comment, codePage), name = QFile::encodeName(path);
    return rewriteFile(path, keepsDates(), [&] {
        // The format found in the file decides which function writes the comment. Any format but
        // JPEG and PNG gives false, and writeDescription() decides whether that is a failure.
        const bool written = hasFormatOnDisk(path, KnownFormat::Jpeg)
            ? zovJpegSetComment(name.constData(), text.constData()) == 0
            : hasFormatOnDisk(path, KnownFormat::Png) && zovPngSetComment(name.constData(), text.constData()) == 0;
        // The comment is in the file by now, so a failure while repeating it reports Failed
        // although the comment itself has changed.
        return written && ((former.isEmpty() && !alsoXmp) || repeatComment(path, former, comment, alsoXmp));
    });
}

Written writeDescription(const QString &path, const QString &description, const QString &comment, int codePage,
    DescriptionFile &descriptions, bool alsoXmp)
{
    // A null text means "leave as it is", an empty one "remove". This holds for the comment below,
    // too.
    if (!description.isNull())
        descriptions.setDescription(path, description, MyThumbSettings::instance()->useUtf8ForDescription);
    if (comment.isNull() || QFileInfo(path).isDir())
        return Written::Nothing;
    const QString former = commentOf(path, codePage);
    // When the comment is removed, the former one is withheld, so that repeatComment() finds no
    // caption equal to it.
    const Written change = writeComment(path, comment.isEmpty() ? QString() : former, comment, codePage, alsoXmp);
    // A dialog hands over a comment for files that can't have one, too, where the description may say the same.
    const bool hasPlace = hasExtensionOf(path, knownFormatIndex(KnownFormat::Jpeg))
        || hasExtensionOf(path, knownFormatIndex(KnownFormat::Png));
    // For a TIFF with the description "Beach", the comment "Beach" isn't missed and gives Nothing,
    // while "Sea" would be lost and gives Failed. Removing a comment that never was there isn't a
    // failure either.
    const bool isMissing = comment.isEmpty() ? !former.isEmpty() : hasPlace || comment != description;
    return change == Written::Failed && !isMissing ? Written::Nothing : change;
}

// The library overwrites the date tags that a JPEG file has, and adds none.
static bool libraryCanWriteDates(const QString &path, const EditedMetadata &metadata, const NewFileDates &dates)
{
    const int wanted = (dates.taken.isValid() ? ZOV_EXIF_DATE_TAKEN : 0)
        | (dates.digitized.isValid() ? ZOV_EXIF_DATE_DIGITIZED : 0)
        | (dates.modified.isValid() ? ZOV_EXIF_DATE_MODIFIED : 0);
    // Each wanted date needs its tag. If "taken" and "modified" are to be set and the file has
    // only the tag for "taken", this is false and writeDates() turns to ExifTool.
    return hasFormatOnDisk(path, KnownFormat::Jpeg)
        && (zovExifGetDates(metadata.blocks, nullptr, nullptr, nullptr) & wanted) == wanted;
}

static bool writeJpegDates(const QString &path, const NewFileDates &dates)
{
    // An invalid date becomes a null pointer, so that no value is handed over for it. The fields
    // lie outside the lambda because the returned pointers must be good until the call below.
    const auto convert = [](const QDateTime &date, tm &fields) -> const tm * {
        fields = calendarFields(date);
        return date.isValid() ? &fields : nullptr;
    };
    tm taken = {}, digitized = {}, modified = {};
    return zovJpegSetExifDates(QFile::encodeName(path).constData(), convert(dates.taken, taken),
               convert(dates.digitized, digitized), convert(dates.modified, modified), -1)
        == 0;
}

// The date with as many parts as the text has, and with its signs: raw developers write them as EXIF does.
static QString inFormOf(const QString &text, const QDateTime &date)
{
    // Each part is optional but needs those before it: year, month, day, hours with minutes,
    // seconds.
    static const QRegularExpression parts(R"(^\d{4}([-:]\d\d([-:]\d\d([T ]\d\d:\d\d(:\d\d)?)?)?)?)");
    QString full = date.toString(u"yyyy-MM-ddTHH:mm:ss");
    const int length = parts.match(text).capturedLength();
    // For "2020:05:17 10:30+02:00" and 2021-06-18 09:08:07 the match is 16 characters long. The
    // signs are copied over the ISO form, the seconds are cut off and the rest is appended:
    // "2021:06:18 09:08+02:00". A text that doesn't begin with four digits gives the full ISO
    // form.
    for (int i = 0; i < length; ++i) {
        if (!text[i].isDigit())
            full[i] = text[i];
    }
    return length ? full.left(length) + text.mid(length) : full;
}

// What repeats the EXIF dates in XMP, where many programs look first. "Date created" belongs to them only if it says
// the same: that of a scan is the date of the old photo.
static QVariantMap repeatedDates(
    const ZOV_METADATA_BLOCK *blocks, const QDateTime &formerTaken, const NewFileDates &dates)
{
    const XmpMetadata xmp(blocks);
    QVariantMap fields;
    // Only a field that is there already is changed; a missing one isn't added.
    const auto repeat = [&](const char *key, const QDateTime &date) {
        const QString text = xmp.value(key);
        if (date.isValid() && !text.isEmpty())
            fields[key] = inFormOf(text, date);
    };
    repeat("exif.DateTimeOriginal", dates.taken);
    repeat("xmp.CreateDate", dates.digitized);
    repeat("xmp.ModifyDate", dates.modified);
    const QString created = xmp.value("photoshop.DateCreated");
    // The former date is written in the form of the stored one, so a text with the day alone is
    // compared by its day. An empty text never equals the result and is left alone.
    if (formerTaken.isValid() && inFormOf(created, formerTaken) == created)
        repeat("photoshop.DateCreated", dates.taken);
    return fields;
}

static bool repeatDateInIptc(
    ZOV_IPTC *record, int dayDataset, int timeDataset, const QDateTime &former, const QDateTime &date)
{
    const QByteArray day = iptcValues(record, dayDataset).value(0), time = iptcValues(record, timeDataset).value(0);
    const auto dayOf = [](const QDateTime &date) { return date.toString(u"yyyyMMdd").toLatin1(); };
    const auto timeOf = [&](const QDateTime &date) {
        // Keeps the zone behind the six digits: "103000+0200" becomes "090807+0200" for 09:08:07.
        // A record without a time gives an empty text on both sides, so the day alone decides.
        return time.isEmpty() ? time : date.toString(u"HHmmss").toLatin1() + time.mid(6);
    };
    // Day and time must both equal the former EXIF date. One that differs has a meaning of its own
    // and stays.
    if (!date.isValid() || !former.isValid() || day != dayOf(former) || time != timeOf(former))
        return false;
    setIptcValues(record, dayDataset, { dayOf(date) });
    setIptcValues(record, timeDataset, { timeOf(date) });
    return true;
}

// `former` is what the file held before its EXIF dates were changed. ExifTool has changed some of the others with them.
static bool repeatDates(const QString &path, const EditedMetadata &former, const NewFileDates &dates)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    // Must come from the blocks read before the change: in the file the EXIF dates are new by now,
    // and no copy would match them any more.
    const QDateTime taken = exifDate(former.blocks, ZOV_EXIF_DATE_TAKEN);
    const QDateTime digitized = exifDate(former.blocks, ZOV_EXIF_DATE_DIGITIZED);
    const auto change = [&](ZOV_METADATA_BLOCK **blocks) {
        IptcRecord record;
        readIptcRecord(*blocks, &record, IptcUtf8);
        // Two variables instead of one condition, because "||" would skip the second date once the
        // first has been changed.
        const bool takenInIptc = repeatDateInIptc(&record, IptcDateCreated, IptcTimeCreated, taken, dates.taken);
        const bool digitizedInIptc
            = repeatDateInIptc(&record, IptcDigitizedDate, IptcDigitizedTime, digitized, dates.digitized);
        return applyXmpFields(blocks, repeatedDates(*blocks, taken, dates), 0, options)
            && (!(takenInIptc || digitizedInIptc)
                || storeIptcRecord(blocks, &record, options.utf8Save, zovIptcDigestIsCurrent(*blocks)));
    };
    return changeFile(path, change, WriteAnyFormat | WriteRepeated);
}

// Ext4 has no date before 1901 and a memory card none before 1980: they store the first one that they have.
static bool diskHasDate(const QString &path, const QDateTime &date)
{
    platform::FileStamp former;
    if (!platform::readFileStamp(path, &former) || !platform::setFileTimes(path, 0, platform::fileTime(date)))
        return false;
    // Some file systems count in steps of two seconds.
    const bool stored = qAbs(QFileInfo(path).lastModified().secsTo(date)) <= 2;
    platform::setFileTimes(path, 0, former.modified);
    return stored;
}

// The film's own date, read as if it were EXIF data. Invalid for a photo.
static QDateTime dateOfFilm(const QString &path)
{
    ZovFileInfo film;
    // The type is checked first, so photos aren't loaded for this.
    return FileTypeManager::instance()->is(path, FileTypeManager::Video) && ZOV::loadInfo(path, film, true)
        ? exifDate(film.info.metadata, ZOV_EXIF_DATE_TAKEN)
        : QDateTime();
}

static bool moveFilm(const QString &path, const QDateTime &film, const QDateTime &taken)
{
    // Nothing is done when the dates agree already, so ExifTool isn't started for a shift by zero.
    const auto shift = [&](const QDateTime &from) {
        return from == taken
            || ExifTool::instance()->moveFilmDates(path, from, taken, AppSettings::instance()->lotherBackup);
    };
    if (!shift(film))
        return false;
    // Phones store the time in Greenwich, so the way from summer into winter leaves an hour. A date before 1970 isn't
    // read again, and ExifTool would take it for one 66 years later.
    const QDateTime moved = dateOfFilm(path);
    // A film of 12:00 in summer, two hours ahead of Greenwich, holds 10:00. Moved to 12:00 on a
    // winter day, one hour ahead, it still holds 10:00 and reads as 11:00, so a second shift adds
    // the hour. If the date can't be read back or hasn't changed, the first shift is left at that.
    return !moved.isValid() || moved == film || shift(moved);
}

Written writeDates(const QString &path, const NewFileDates &dates, bool forceExifTool, bool extraFlags)
{
    bool written = true;
    {
        const MetadataWrite noted(path);
        // Asked first, since a second try shifts dates that have been written already.
        if (dates.fileModified.isValid() && !diskHasDate(path, dates.fileModified))
            return Written::Failed;
        // Made after diskHasDate(), which sets the modification time for its test and then puts
        // the former one back.
        KeptFileStamp stamp(path, true);
        const bool withExif = dates.taken.isValid() || dates.digitized.isValid() || dates.modified.isValid();
        // Read before any branch writes, because repeatDates() recognises the copies by the former
        // dates.
        const EditedMetadata former = withExif ? readEmbeddedMetadata(path) : EditedMetadata();
        if (withExif && QFileInfo(path).isDir()) {
            // Of the branches below only one runs, and their order matters: a film with a date of
            // its own is shifted even if ExifTool is forced, and the library is tried only for
            // files that aren't such films.
            written = false; // ExifTool would change every file in it
        } else if (const QDateTime film = dateOfFilm(path); film.isValid() && dates.taken.isValid()) {
            written = moveFilm(path, film, dates.taken);
        } else if (withExif && !forceExifTool && libraryCanWriteDates(path, former, dates)) {
            written = writeJpegDates(path, dates);
        } else if (withExif) {
            ExifTool *tool = ExifTool::instance();
            // The outcome isn't returned here but asked from the tool right afterwards.
            tool->writeDates(
                path, dates.taken, dates.digitized, dates.modified, AppSettings::instance()->lotherBackup, extraFlags);
            written = tool->succeeded();
        }
        // Runs only after the EXIF dates were written. If just file times are wanted, the metadata
        // isn't touched at all.
        written = written && (!withExif || repeatDates(path, former, dates));
        // Else a second try would shift this one twice.
        if (written && dates.fileCreated.isValid())
            stamp.setCreationTime(dates.fileCreated);
        // The new file times are handed to the stamp last, since the writes above would change the
        // modification time again.
        if (written && dates.fileModified.isValid())
            stamp.setLastWriteTime(dates.fileModified);
    }
    return written ? Written::Metadata : Written::Failed;
}

static bool forgetPositionInXmp(ZOV_METADATA_BLOCK **blocks)
{
    const int jpeg = knownFormatIndex(KnownFormat::Jpeg);
    if (!forgetPosition(blocks))
        return false;
    // The packet is rewritten without the position and may not fit into a JPEG as one block; then
    // it is split. cleanMetadata() passes this function on for JPEG files only, hence the fixed
    // format.
    if (const ZOV_METADATA_BLOCK *packet = zovFindMetadataBlock(*blocks, ZOV_BLOCK_XMP);
        packet && !zovFormatStores(jpeg, *packet))
        splitLongXmp(blocks, jpeg);
    return true;
}

Written cleanMetadata(const QString &path, int cleanFlags)
{
    const auto clean = [&] {
        // Other formats give false and so are reported as failed. The function for the XMP goes
        // along only if the position is among the things to clean.
        return hasFormatOnDisk(path, KnownFormat::Jpeg)
            && zovJpegCleanInPlace(QFile::encodeName(path).constData(), cleanFlags,
                cleanFlags & cleansPosition ? forgetPositionInXmp : nullptr);
    };
    // Who gives a photo away without its keywords still wants to find it: the catalog keeps what it has.
    return rewriteFile(path, true, clean, Written::Marks);
}

static bool storeNewThumbnail(const QString &path)
{
    if (!hasFormatOnDisk(path, KnownFormat::Jpeg))
        return false;
    // The thumbnail lies as the stored pixels do; the orientation tag and the profile count for both.
    LoadParams params;
    params.zovParams.flags |= ZOV_LOAD_METADATA;
    // Turned pixels would be turned once more by a viewer that follows the orientation tag.
    params.applyOrientation = false;
    ZOV_BITMAP pixels = {};
    if (ZOV::load(path, &pixels, params, nullptr) != 0)
        return false;
    Bitmap image(&pixels);

    QSize box(160, 120), old;
    // A former thumbnail sets the box by its longer side, up to 288: one of 120 x 160 gives 160 x
    // 160, one of 640 x 480 gives 288 x 288. Without one it stays 160 x 120.
    if (zovExifGetThumbnailSize(readEmbeddedMetadata(path).blocks, &old.rwidth(), &old.rheight()) && !old.isEmpty())
        box.rwidth() = box.rheight() = qMin(qMax(old.width(), old.height()), 288);
    const QImage small
        = image.shrink(box.width(), box.height(), ZOV_RESIZE_LANCZOS).toImage().convertToFormat(QImage::Format_RGB888);

    // Goes in as the size of the buffer and comes back as that of the JPEG. 160 x 120 pixels of
    // three bytes need 57600 bytes, and 4096 are added for headers.
    int length = small.bytesPerLine() * small.height() + 4096;
    QByteArray jpeg(length, 0);
    // The order counts: a null image never reaches the encoder, and the file is only touched once
    // the encoding has succeeded.
    return !small.isNull()
        && zovJpegEncodeToMemory(
               small.constBits(), small.width(), small.height(), small.bytesPerLine(), 3, jpeg.data(), &length, 80)
        == 1
        && zovJpegSetExif(QFile::encodeName(path).constData(), jpeg.constData(), length) == 0;
}

Written rebuildExifThumbnail(const QString &path)
{
    return rewriteFile(
        path, true, [&] { return storeNewThumbnail(path); }, Written::Picture);
}

Written rotateExifThumbnail(const QString &path, int angle)
{
    int width = 0, height = 0;
    const bool isJpeg = hasFormatOnDisk(path, KnownFormat::Jpeg);
    // A JPEG without a thumbnail has nothing to turn and isn't a failure. Other formats go on to
    // `rotate`, which gives false for them, and so end as Failed.
    if (isJpeg && !zovExifGetThumbnailSize(readEmbeddedMetadata(path).blocks, &width, &height))
        return Written::Nothing;
    const auto rotate
        = [&] { return isJpeg && zovJpegRotateExifThumbnail(QFile::encodeName(path).constData(), angle) == 0; };
    // Doesn't ask for the times to be kept, unlike rebuildExifThumbnail().
    return rewriteFile(path, false, rotate, Written::Picture);
}
