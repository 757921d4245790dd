#include "items/operations/filewriters.h"

#include "core/appsettings.h"
#include "core/calendarfields.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "core/textcodecs.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/bitmap.h"
#include "image/fileversion.h"
#include "image/loadparams.h"
#include "image/metadataedits.h"
#include "image/zovfrontend.h"
#include "items/operations/catalogmarks.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/iptc/iptcblocks.h"
#include "metadata/keywords.h"
#include "metadata/writing/exiftooljson.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/iptcxmpmap.h"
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
    ZOV_FILEINFO info = {};
    const int wanted = knownFormatIndex(knownFormat);
    const bool same
        = zovGetFileInformation(QFile::encodeName(path).constData(), -1, 0, &info) == 0 && info.formatIndex == wanted;
    zovFreeFileInformation(&info);
    return same && !isCameraRawFile(path);
}

WrittenFile::WrittenFile(const QString &path, Written change)
    : path(path)
    , change(change)
    , facts(platform::readFileFacts(path))
{
    if (change != Written::Picture)
        ZOV::loadInfo(path, info, true);
}

// With the attributes that the file has, and its times if asked to.
static Written rewriteFile(
    const QString &path, bool keepTimes, const std::function<bool()> &write, Written success = Written::Metadata)
{
    if (QFileInfo(path).isDir())
        return Written::Failed;
    const MetadataWrite noted(path);
    const KeptFileStamp stamp(path, keepTimes);
    return write() ? success : Written::Failed;
}

Written writeMarks(const QString &path, const QVariantMap &marks, const MetadataUpdateOptions &options)
{
    return rewriteFile(
        path, keepsDates(), [&] { return writeXmpFieldsToFile(path, marks, XmpAlsoIptc | XmpWherePossible, options); },
        Written::Marks);
}

Written writeCategories(const QString &path, const QVariantMap &marks, const MetadataUpdateOptions &options)
{
    bool written = true;
    if (options.exportKeywords) {
        MetadataUpdateOptions embedded = options;
        embedded.updateSidecar = false;
        written = writeMarks(path, marks, embedded) != Written::Failed;
    }
    if (options.updateSidecar)
        written &= writeMarks(path, marks, options) != Written::Failed;
    return written ? Written::Marks : Written::Failed;
}

Written writeXmpFields(const QString &path, const QVariantMap &fields, const MetadataUpdateOptions &options, int flags)
{
    MetadataUpdateOptions anyBlock = options;
    anyBlock.exportFlags = MetadataUpdateOptions::ExportXmp | MetadataUpdateOptions::ExportIptc;
    return rewriteFile(path, keepsDates(), [&] { return writeXmpFieldsToFile(path, fields, flags, anyBlock); });
}

// What is written into the file itself would stay hidden by the regions that a sidecar names.
static bool repeatRegionsInSidecar(
    const QString &path, const QList<XmpEdit> &edits, const MetadataUpdateOptions &options)
{
    EditedMetadata sidecar = readSidecarOf(path, options);
    return XmpMetadata(sidecar.blocks).regions().isEmpty()
        || (applyXmpEdits(&sidecar.blocks, edits, 0, options)
            && writeXmpSidecar(xmpSidecarPath(path, options), sidecar.blockData(ZOV_BLOCK_XMP)));
}

Written writeRegions(const QString &path, const QList<XmpEdit> &edits, const MetadataUpdateOptions &options)
{
    Written written;
    if (isCameraRawFile(path) && !options.updateSidecar) {
        QVariantMap fields;
        for (const XmpEdit &edit : edits) {
            if (edit.kind == XmpEdit::SetValue || edit.kind == XmpEdit::Delete)
                fields.insert(edit.key, edit.value);
        }
        written = writeXmpFields(path, fields, options, 0);
    } else {
        written = rewriteFile(path, keepsDates(), [&] {
            EditedMetadata metadata = readMetadataForWrite(path, options);
            return applyXmpEdits(&metadata.blocks, edits, 0, options)
                && writeMetadataBlocksToFile(path, metadata, options);
        });
    }
    const bool isShown
        = options.updateSidecar || written == Written::Failed || repeatRegionsInSidecar(path, edits, options);
    return isShown ? written : Written::Failed;
}

static QByteArrayList blocksBesideTexts(const ZOV_METADATA_BLOCK *block)
{
    QByteArrayList blocks;
    for (; block; block = block->next) {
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
    ZovFileInfo edited(file);
    edits.applyTo(edited);
    const auto isRemoved = [&](int type) {
        return zovHasMetadataBlock(file.info.metadata, type) && !zovHasMetadataBlock(edited.info.metadata, type);
    };
    if (qstrcmp(file.info.comment, edited.info.comment) || isRemoved(ZOV_BLOCK_PHOTOSHOP) || isRemoved(ZOV_BLOCK_XMP)
        || blocksBesideTexts(file.info.metadata) != blocksBesideTexts(edited.info.metadata))
        return Written::Failed;
    EditedMetadata metadata;
    metadata.blocks = zovCopyMetadataBlocks(edited.info.metadata);
    return rewriteFile(path, keepDates, [&] {
        return writeIptcXmpToFile(path, metadata.blockData(ZOV_BLOCK_PHOTOSHOP), metadata.blockData(ZOV_BLOCK_XMP))
            == 0;
    });
}

static bool embedIptc(
    const QString &path, const ZOV_IPTC *record, ZOV_METADATA_BLOCK **blocks, int mode, bool withKeywords)
{
    if (mode != IptcOnly && !iptcToXmpPacket(blocks, record, withKeywords || mode != IptcAndXmp, mode))
        return false;
    EditedMetadata metadata;
    metadata.blocks = zovCopyMetadataBlocks(*blocks);
    const QByteArray xmp = mode == IptcOnly ? QByteArray() : metadata.blockData(ZOV_BLOCK_XMP);
    if (mode == XmpOnly)
        return writeXmpToFile(path, xmp) == 0;

    IptcRecord utf8(*record);
    convertIptcRecordCharset(&utf8, IptcUtf8);
    if (!storeIptcRecord(
            &metadata.blocks, &utf8, MyThumbSettings::instance()->metadataOptions.utf8Save, mode != IptcOnly))
        return false;
    const QByteArray iptc = metadata.blockData(ZOV_BLOCK_PHOTOSHOP);
    return (iptc.isEmpty() && xmp.isEmpty()) || writeIptcXmpToFile(path, iptc, xmp) == 0;
}

// Where there is a sidecar, its packet goes before the file's own.
static bool repeatIptcInSidecar(const QString &path, const ZOV_IPTC *former, const ZOV_IPTC *record, bool withKeywords)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    EditedMetadata sidecar = readSidecarOf(path, options);
    if (!sidecar.fromSidecar)
        return true;
    IptcRecord present, repeated(*record);
    xmpToIptcRecord(sidecar.blocks, &present, true);
    convertIptcRecordCharset(&repeated, IptcUtf8);
    // Another program's gets no more than what it would hide.
    for (int dataset = 0; dataset < IptcDatasetCount && !options.updateSidecar; ++dataset) {
        if (iptcValues(&present, dataset).isEmpty())
            setIptcValues(&repeated, dataset, iptcValues(former, dataset));
    }
    const auto properties = XmpMetadata(sidecar.blocks).properties();
    if (!iptcChangesToXmpPacket(&sidecar.blocks, former, &repeated, withKeywords))
        return false;
    return XmpMetadata(sidecar.blocks).properties() == properties
        || writeXmpSidecar(xmpSidecarPath(path, options), sidecar.blockData(ZOV_BLOCK_XMP));
}

static bool writeIptcNow(
    const QString &path, const ZOV_IPTC *record, ZOV_METADATA_BLOCK **blocks, int mode, bool withKeywords)
{
    IptcRecord former;
    readIptcByMode(*blocks, mode, &former);
    return (isCameraRawFile(path) ? writeIptcWithExifTool(path, record)
                                  : embedIptc(path, record, blocks, mode, withKeywords))
        && (mode == IptcOnly || repeatIptcInSidecar(path, &former, record, withKeywords || mode != IptcAndXmp));
}

Written writeIptc(const QString &path, const ZOV_IPTC *record, ZOV_METADATA_BLOCK **blocks, int mode, bool keepDates,
    bool withKeywords)
{
    return rewriteFile(path, keepDates, [&] { return writeIptcNow(path, record, blocks, mode, withKeywords); });
}

QVector<WrittenFile> picturesThatFollow(const QString &path)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    QVector<WrittenFile> files;
    for (const QString &other : picturesOfSameSidecar(path, options)) {
        files.append(WrittenFile(other, Written::Metadata));
        takeMarksOfSidecar(other, files.last().info, options);
    }
    return files;
}

static bool embedCommentInXmp(const QString &path, const QString &comment)
{
    const QVariantMap fields{ { "exif.UserComment", comment }, { "dc.description", comment } };
    EditedMetadata metadata = readEmbeddedMetadata(path);
    XmpMetadata xmp(metadata.blocks);
    for (auto field = fields.begin(); field != fields.end(); ++field)
        xmp.setValue(field.key(), field->toString());
    return metadata.formatIndex >= 0 && xmp.save(&metadata.blocks)
        && writeXmpToFile(path, metadata.blockData(ZOV_BLOCK_XMP)) == 0
        && updateSidecarFields(path, fields, MyThumbSettings::instance()->metadataOptions);
}

static Written writeComment(const QString &path, const QString &comment, int codePage, bool alsoXmp)
{
    const QByteArray text = encodeWithCodec(comment, codePage), name = QFile::encodeName(path);
    return rewriteFile(path, keepsDates(), [&] {
        const bool written = hasFormatOnDisk(path, KnownFormat::Jpeg)
            ? zovJpegSetComment(name.constData(), text.constData()) == 0
            : hasFormatOnDisk(path, KnownFormat::Png) && zovPngSetComment(name.constData(), text.constData()) == 0;
        return written && (!alsoXmp || embedCommentInXmp(path, comment));
    });
}

static bool hasComment(const QString &path)
{
    ZovFileInfo file;
    return ZOV::loadInfo(path, file, true) && file.info.comment && *file.info.comment;
}

Written writeDescription(const QString &path, const QString &description, const QString &comment, int codePage,
    DescriptionFile &descriptions, bool alsoXmp)
{
    if (!description.isNull())
        descriptions.setDescription(path, description, MyThumbSettings::instance()->useUtf8ForDescription);
    if (comment.isNull())
        return Written::Nothing;
    const Written change = writeComment(path, comment, codePage, alsoXmp);
    // A dialog hands over an empty comment for files that can't have one, too.
    return change == Written::Failed && comment.isEmpty() && !hasComment(path) ? Written::Nothing : change;
}

// It overwrites the date tags that a JPEG file has, and adds none.
static bool libraryCanWriteDates(const QString &path, const EditedMetadata &metadata, const NewFileDates &dates)
{
    const int wanted = (dates.taken.isValid() ? ZOV_EXIF_DATE_TAKEN : 0)
        | (dates.digitized.isValid() ? ZOV_EXIF_DATE_DIGITIZED : 0)
        | (dates.modified.isValid() ? ZOV_EXIF_DATE_MODIFIED : 0);
    return hasFormatOnDisk(path, KnownFormat::Jpeg)
        && (zovExifGetDates(metadata.blocks, nullptr, nullptr, nullptr) & wanted) == wanted;
}

static bool writeJpegDates(const QString &path, const NewFileDates &dates)
{
    const auto convert = [](const QDateTime &date, tm &fields) -> const tm * {
        fields = calendarFields(date);
        return date.isValid() ? &fields : nullptr;
    };
    tm taken = {}, digitized = {}, modified = {};
    return zovJpegSetExifDates(QFile::encodeName(path).constData(), convert(dates.taken, taken),
               convert(dates.digitized, digitized), convert(dates.modified, modified), -1)
        == 0;
}

static QDateTime exifDate(const ZOV_METADATA_BLOCK *blocks, int which)
{
    tm taken = {}, digitized = {};
    if (!(zovExifGetDates(blocks, &taken, &digitized, nullptr) & which))
        return QDateTime();
    const tm &date = which == ZOV_EXIF_DATE_DIGITIZED ? digitized : taken;
    return QDateTime(QDate(date.tm_year + 1900, date.tm_mon + 1, date.tm_mday),
        QTime(date.tm_hour, date.tm_min, date.tm_sec), Qt::UTC);
}

// The date with as many parts as the text has, and in its zone.
static QString inFormOf(const QString &text, const QDateTime &date)
{
    static const QRegularExpression parts(R"(^\d{4}(-\d\d(-\d\d(T\d\d:\d\d(:\d\d)?)?)?)?)");
    const QString full = date.toString(u"yyyy-MM-ddTHH:mm:ss");
    const int length = parts.match(text).capturedLength();
    return length ? full.left(length) + text.mid(length) : full;
}

// What repeats the EXIF dates in XMP, where many programs look first. "Date created" belongs to them only if it says
// the same: that of a scan is the date of the old photo.
static QVariantMap repeatedDates(
    const ZOV_METADATA_BLOCK *blocks, const QDateTime &formerTaken, const NewFileDates &dates)
{
    const XmpMetadata xmp(blocks);
    QVariantMap fields;
    const auto repeat = [&](const char *key, const QDateTime &date) {
        const QString text = xmp.value(key);
        if (date.isValid() && !text.isEmpty())
            fields[key] = inFormOf(text, date);
    };
    repeat("exif.DateTimeOriginal", dates.taken);
    repeat("xmp.CreateDate", dates.digitized);
    repeat("xmp.ModifyDate", dates.modified);
    const QString created = xmp.value("photoshop.DateCreated");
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
        return time.isEmpty() ? time : date.toString(u"HHmmss").toLatin1() + time.mid(6);
    };
    if (!date.isValid() || !former.isValid() || day != dayOf(former) || time != timeOf(former))
        return false;
    setIptcValues(record, dayDataset, { dayOf(date) });
    setIptcValues(record, timeDataset, { timeOf(date) });
    return true;
}

// `former` is what the file held before its EXIF dates were changed.
static bool repeatDatesInFile(const QString &path, const EditedMetadata &former, const NewFileDates &dates)
{
    const QDateTime formerTaken = exifDate(former.blocks, ZOV_EXIF_DATE_TAKEN);
    const QVariantMap fields = repeatedDates(former.blocks, formerTaken, dates);
    IptcRecord record;
    readIptcRecord(former.blocks, &record, IptcUtf8);
    const bool takenInIptc = repeatDateInIptc(&record, IptcDateCreated, IptcTimeCreated, formerTaken, dates.taken);
    const bool digitizedInIptc = repeatDateInIptc(&record, IptcDigitizedDate, IptcDigitizedTime,
        exifDate(former.blocks, ZOV_EXIF_DATE_DIGITIZED), dates.digitized);
    const bool inIptc = takenInIptc || digitizedInIptc;
    if (isCameraRawFile(path) || !storesMetadata(former.formatIndex)) {
        // ExifTool has changed the others together with EXIF.
        const QString created = fields.value("photoshop.DateCreated").toString();
        return (created.isEmpty() || writeXmpFieldsWithExifTool(path, { { "photoshop.DateCreated", created } }))
            && (!inIptc || writeIptcWithExifTool(path, &record));
    }
    if (fields.isEmpty() && !inIptc)
        return true;
    EditedMetadata metadata = readEmbeddedMetadata(path);
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    return applyXmpFields(&metadata.blocks, fields, 0, options)
        && (!inIptc
            || storeIptcRecord(&metadata.blocks, &record, options.utf8Save, zovIptcDigestIsCurrent(metadata.blocks)))
        && writeIptcXmpToFile(path, metadata.blockData(ZOV_BLOCK_PHOTOSHOP), metadata.blockData(ZOV_BLOCK_XMP)) == 0;
}

static bool repeatDatesInSidecar(const QString &path, const QDateTime &formerTaken, const NewFileDates &dates)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    const EditedMetadata sidecar = readSidecarOf(path, options);
    return !sidecar.fromSidecar
        || updateSidecarFields(path, repeatedDates(sidecar.blocks, formerTaken, dates), options);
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

Written writeDates(const QString &path, const NewFileDates &dates, bool forceExifTool, bool extraFlags)
{
    bool written = true;
    {
        const MetadataWrite noted(path);
        // Asked first, since a second try shifts dates that have been written already.
        if (dates.fileModified.isValid() && !diskHasDate(path, dates.fileModified))
            return Written::Failed;
        KeptFileStamp stamp(path, true);
        const bool withExif = dates.taken.isValid() || dates.digitized.isValid() || dates.modified.isValid();
        const EditedMetadata former = withExif ? readEmbeddedMetadata(path) : EditedMetadata();
        if (withExif && QFileInfo(path).isDir()) {
            written = false; // ExifTool would change every file in it
        } else if (withExif && !forceExifTool && libraryCanWriteDates(path, former, dates)) {
            written = writeJpegDates(path, dates);
        } else if (withExif) {
            ExifTool *tool = ExifTool::instance();
            tool->writeDates(
                path, dates.taken, dates.digitized, dates.modified, AppSettings::instance()->lotherBackup, extraFlags);
            written = tool->succeeded();
        }
        written = written
            && (!withExif
                || (repeatDatesInFile(path, former, dates)
                    && repeatDatesInSidecar(path, exifDate(former.blocks, ZOV_EXIF_DATE_TAKEN), dates)));
        // Else a second try would shift this one twice.
        if (written && dates.fileCreated.isValid())
            stamp.setCreationTime(dates.fileCreated);
        if (written && dates.fileModified.isValid())
            stamp.setLastWriteTime(dates.fileModified);
    }
    return written ? Written::Metadata : Written::Failed;
}

// The image library removes the packet or leaves it as it is.
static bool removePositionFromXmp(const QString &path)
{
    EditedMetadata metadata = readEmbeddedMetadata(path);
    const QByteArray before = metadata.blockData(ZOV_BLOCK_XMP);
    forgetPosition(metadata.blocks);
    const QByteArray after = metadata.blockData(ZOV_BLOCK_XMP);
    return after == before || writeXmpToFile(path, after) == 0;
}

Written cleanMetadata(const QString &path, int cleanFlags)
{
    const bool onlyPosition = (cleanFlags & ZOV_CLEAN_GPS) && !(cleanFlags & ZOV_CLEAN_XMP);
    const auto clean = [&] {
        return hasFormatOnDisk(path, KnownFormat::Jpeg) && (!onlyPosition || removePositionFromXmp(path))
            && zovJpegCleanInPlace(QFile::encodeName(path).constData(), cleanFlags);
    };
    // Who gives a photo away without its keywords still wants to find it: the catalog keeps what it has.
    return rewriteFile(path, true, clean, Written::Marks);
}

static bool storeNewThumbnail(const QString &path)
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

    QSize box(160, 120), old;
    if (zovExifGetThumbnailSize(readEmbeddedMetadata(path).blocks, &old.rwidth(), &old.rheight()) && !old.isEmpty())
        box.rwidth() = box.rheight() = qMin(qMax(old.width(), old.height()), 288);
    const QImage small = image.shrink(box.width(), box.height(), ZOV_RESIZE_LANCZOS)
                             .toSrgb()
                             .toImage()
                             .convertToFormat(QImage::Format_RGB888);

    int length = small.bytesPerLine() * small.height() + 4096;
    QByteArray jpeg(length, 0);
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
    const auto rotate = [&] {
        return hasFormatOnDisk(path, KnownFormat::Jpeg)
            && zovJpegRotateExifThumbnail(QFile::encodeName(path).constData(), angle) == 0;
    };
    return rewriteFile(path, false, rotate, Written::Picture);
}
