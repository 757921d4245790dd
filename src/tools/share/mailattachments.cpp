#include "tools/share/mailattachments.h"

#include "core/extensions.h"
#include "core/formatlists.h"
#include "core/knownformats.h"
#include "disk/archive/zipfiles.h"
#include "image/bitmap.h"
#include "image/loadoptions.h"
#include "image/losses.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "libzov/ops/zovops.h"
#include "metadata/exiftool/exiftool.h"
#include "widgets/longwork.h"

#include <optional>

// The message is built in memory. No server takes one that comes near this.
constexpr qint64 maxAttachedBytes = 500 << 20;
constexpr int namedTags = 10;

static QSize boxFor(const QSize &size, const MailParameters &parameters)
{
    const QSize boxes[]
        = { size, { 1024, 768 }, { 800, 600 }, { 640, 480 }, { 320, 240 }, { parameters.width, parameters.height } };
    return boxes[qBound(0, parameters.sizeChoice, int(MailParameters::Custom))];
}

static bool isJpegName(const QString &file)
{
    return hasExtensionOf(file, knownFormatIndex(KnownFormat::Jpeg));
}

static bool isJpeg(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.read(2) == "\xFF\xD8";
}

static bool writeCleanedJpeg(const QString &file, const QString &copy)
{
    constexpr int everything = ZOV_CLEAN_EXIF | ZOV_CLEAN_IPTC | ZOV_CLEAN_XMP | ZOV_CLEAN_COMMENT | ZOV_CLEAN_OTHER;
    return zovJpegCleanFile(QFile::encodeName(file), QFile::encodeName(copy), everything);
}

// The image to send in place of the file, no smaller than asked for; null when the file goes itself.
static Bitmap imageToConvert(const PictureSource &source, const MailParameters &parameters, ZovFileInfo *info)
{
    const bool originalSize = parameters.sizeChoice == MailParameters::Original;
    const bool changesFormat = parameters.convertToJpeg && !(originalSize && isJpegName(source.path));
    if ((originalSize && !changesFormat) || !readPictureInfo(source, {}, info))
        return Bitmap();
    const QSize size(info->info.width, info->info.height), box = boxFor(size, parameters);
    const bool shrinks = !originalSize && (size.width() >= box.width() || size.height() >= box.height());
    ZOV_BITMAP picture;
    return (changesFormat || shrinks)
            && !loadPicture(source, { LoadColors::OfTheFile, shrinks ? box : QSize() }, &picture, info)
        ? Bitmap(&picture)
        : Bitmap();
}

static bool isCameraRaw(const QString &file)
{
    ZovFileInfo info;
    return isCameraRawFile(file) || (ZOV::readInfo(file, info) == ZOV_OK && info.info.holds & ZOV_HOLDS_RAW);
}

static bool isPdf(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.read(1024).contains("%PDF-");
}

static bool writeCleanedByExifTool(const QString &file, const QString &copy)
{
    // ExifTool writes these as well, but of a raw photo it leaves a tiny preview, and from a PDF anybody gets the old
    // author back.
    if ((isCameraRaw(file) && !hasExtension(file, { "dng" })) || isPdf(file))
        return false;
    // An iPhone's photo has two profiles, of which a copy would only get the wrong one back.
    const QString keepProfiles = "--ICC_Profile:all";
    QStringList arguments = { "-overwrite_original", "-all=", "--PNG-pHYs:all", keepProfiles, "-CommonIFD0=" };
    // The first directory of a TIFF or DNG file also says how to read its pixels, so it can't go as a whole.
    for (const char *tag : { "DocumentName", "PageName", "HostComputer", "TargetPrinter", "OwnerName", "UserComment",
             "ImageHistory", "ImageNumber", "ImageUniqueID", "SecurityClassification", "DateTimeOriginal", "CreateDate",
             "TimeCodes", "SerialNumber", "LensSerialNumber", "CameraSerialNumber", "CameraLabel", "ReelName",
             "OriginalRawFileName", "OriginalRawFileData", "OriginalRawFileDigest", "RawDataUniqueID", "SEMInfo",
             "GDALMetadata", "GeoTiffDirectory", "GeoTiffDoubleParams", "GeoTiffAsciiParams", "PixelScale",
             "ModelTiePoint", "ModelTransform", "IntergraphMatrix" })
        arguments << QString("-IFD0:%1=").arg(tag);
    // The dates of a film can't be deleted. Their count of seconds begins in 1904, and 0 means that there is none.
    for (const char *date :
        { "CreateDate", "ModifyDate", "TrackCreateDate", "TrackModifyDate", "MediaCreateDate", "MediaModifyDate" })
        arguments << QString("-QuickTime:%1=1904:01:01 00:00:00").arg(date);
    // The orientation and the colours belong to the picture.
    arguments << "-tagsFromFile"
              << "@"
              << "-Orientation"
              << "-ColorSpaceTags" << keepProfiles;
    if (QFile::copy(file, copy) && QFile::setPermissions(copy, QFile::ReadOwner | QFile::WriteOwner)) {
        ExifTool::runArgs(copy, arguments);
        if (ExifTool::instance()->succeeded())
            return true;
    }
    QFile::remove(copy);
    return false;
}

// ExifTool knows no comment in TGA, no IPTC data in GIF, and not the name under which ImageMagick stores XMP in WebP.
static QString furtherMetadata(const QString &file)
{
    ZovFileInfo info;
    if (ZOV::readInfo(file, info) != ZOV_OK)
        return QString();
    const bool hasMore = (info.info.holds & ZOV_HOLDS_DATA) || zovHasMetadataBlock(info.info.metadata, ZOV_BLOCK_XMP);
    return Loss::names((info.info.comment ? int(Loss::Comment) : 0) | (hasMore ? int(Loss::SomeMetadata) : 0));
}

// What tells of place, time or people, in any format. Nothing when nobody can say.
static std::optional<QStringList> privateTags(const QString &file)
{
    QByteArrayList command
        = { "-t", "-a", "-Title", "-Description", "-ImageDescription", "-Comment", "-Author", "-Artist", "-Copyright",
              "-DocumentName", "-PageName", "-HostComputer", "-TargetPrinter", "-Make", "-OwnerName", "-*SerialNumber",
              "-OriginalRawFileName", "-DateTimeOriginal", "-CreateDate", "-CreationDate", "-ModifyDate", "-GPS:all",
              "-*GPS*", "-LocationInformation", "-LocationName", "-Keys:all", "-IPTC:all", "-XMP:all", "--XMPToolkit" };
    // These groups describe a phone's gain map or depth map, which stays.
    for (const char *group : { "HDRGainMap", "hdrgm", "apdi", "depthData", "depthBlurEffect", "portraitEffectsMatte",
             "semanticSegmentationMatte" })
        command << QByteArray("--XMP-") + group + ":all";
    const QByteArray reply = ExifTool::instance()->run(file, command);
    if (!ExifTool::instance()->succeeded())
        return std::nullopt;
    QStringList names;
    for (const QByteArray &line : reply.split('\n')) {
        const int tab = line.indexOf('\t');
        const QByteArray value = line.mid(tab + 1).trimmed();
        if (tab > 0 && !value.isEmpty() && !value.startsWith("0000:00:00"))
            names << QString::fromUtf8(line.left(tab));
    }
    if (names.isEmpty())
        names << furtherMetadata(file);
    names.removeDuplicates();
    names.removeAll(QString());
    return names;
}

static int writeJpeg(Bitmap image, const QString &path, const MailParameters &parameters, const SaveSettings &settings)
{
    if (parameters.deleteMetadata)
        image.cleanMetadata(Bitmap::CleanExif | Bitmap::CleanIptc | Bitmap::CleanXmp | Bitmap::CleanComment);
    ZOV_BITMAP *record = image.zovBitmap();
    const QSize box = boxFor(image.size(), parameters);
    int status = ZOV_OK;
    if (box != image.size()) {
        status = zovResizeFit(
            record, nullptr, box.width(), box.height(), ZOV_FIT_KEEP_RATIO | ZOV_FIT_TURN_BOX, ZOV_RESIZE_LANCZOS);
    }
    return status
        ? status
        : ZOV::saveWithSettings(path, platform::WriteAs::ownFile(), record, zovGetFormatIndexByName("jpeg"), settings);
}

MailAttachments::MailAttachments(const PictureSources &pictures, const MailParameters &parameters)
    : pictures(pictures)
    , parameters(parameters)
    , saveSettings(LoadOptions::instance()->saveSettings)
    , folder(QDir::tempPath() + "/Lumora_mail-XXXXXX")
{
    saveSettings.JPEGQuality = parameters.quality;
    saveSettings.useOriginalJPEGQuality = false;
    saveSettings.JPEGOptimizeHuffmanTable = true;
    saveSettings.keepEXIF = saveSettings.keepIPTC = saveSettings.keepXMP = !parameters.deleteMetadata;
}

void MailAttachments::prepare(LongWork &work)
{
    work.count = pictures.size();
    for (int i = 0; i < pictures.size() && !work.stop; ++i, ++work.done)
        prepareMailAttachment(pictures[i]);
    if (parameters.zip && failed.isEmpty() && !work.stop)
        pack(work.stop);
    if (!parameters.useDefaultClient && failed.isEmpty() && !work.stop)
        readContents();
}

void MailAttachments::attachCleaned(const QString &file)
{
    const QString name = unusedName(QFileInfo(file).fileName()), copy = folder.filePath(name);
    // ExifTool would cut off the other half of a stereo pair.
    const bool cleaned = folder.isValid()
        && ((isJpeg(file) && writeCleanedJpeg(file, copy))
            || zovCopyPicturesOnly(QFile::encodeName(file), QFile::encodeName(copy))
            || writeCleanedByExifTool(file, copy));
    const QString &sent = cleaned ? copy : file;
    const std::optional<QStringList> left = privateTags(sent);
    if (left && !left->isEmpty())
        uncleaned.append(name + ": " + left->mid(0, namedTags).join(", ") + (left->size() > namedTags ? ", ..." : ""));
    else if (!left && !cleaned)
        uncleaned.append(name);
    attach(sent, name);
}

void MailAttachments::prepareMailAttachment(const PictureSource &picture)
{
    const QString &file = picture.path;
    const QFileInfo info(file);
    if (!info.isFile() || !info.isReadable())
        return failed.append(file);
    ZovFileInfo original;
    const Bitmap image = imageToConvert(picture, parameters, &original);
    if (image.isNull()) {
        if (parameters.deleteMetadata)
            return attachCleaned(file);
        return attach(file, unusedName(info.fileName()));
    }
    ZOV_SAVE_PARAMS target;
    saveSettings.toZovSaveOptions(&target, zovGetFormatIndexByName("jpeg"), image.type(), 0);
    const uint losses = Loss::of(original, image.zovBitmap(), target) & (Loss::Pages | Loss::Transparency);
    if (losses)
        reduced.append(info.fileName() + ": " + Loss::names(losses));
    const QString name = unusedName(info.fileName().contains('.') ? info.completeBaseName() + ".jpg" : info.fileName());
    if (folder.isValid() && writeJpeg(image, folder.filePath(name), parameters, saveSettings) == ZOV_OK)
        attach(folder.filePath(name), name);
    else
        failed.append(file);
}

void MailAttachments::attach(const QString &path, const QString &name)
{
    paths << path;
    names << name;
    usedNames << name.toLower();
}

QString MailAttachments::unusedName(const QString &name) const
{
    const int end = name.contains('.') ? name.lastIndexOf('.') : name.size();
    QString candidate = name;
    for (int number = 2; usedNames.contains(candidate.toLower()); ++number)
        candidate = QString(name).insert(end, QString(" (%1)").arg(number));
    return candidate;
}

void MailAttachments::pack(const std::atomic<bool> &stop)
{
    const QString name = "archive.zip";
    if ((!folder.isValid() || !zipFiles(folder.filePath(name), paths, &failed, &stop)) && failed.isEmpty())
        failed << name;
    paths = QStringList(folder.filePath(name));
    names = QStringList(name);
}

static QByteArray contentTypeOf(const QString &name)
{
    static const QHash<QString, QByteArray> types
        = { { "jpg", "image/jpeg" }, { "jpeg", "image/jpeg" }, { "png", "image/png" }, { "gif", "image/gif" } };
    return types.value(QFileInfo(name).suffix().toLower(), "application/octet-stream");
}

void MailAttachments::readContents()
{
    qint64 total = 0;
    for (int i = 0; i < paths.size() && !tooLarge; ++i) {
        QFile file(paths[i]);
        total += file.size();
        tooLarge = total > maxAttachedBytes;
        const QByteArray content = !tooLarge && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        if (file.error())
            failed.append(paths[i]);
        contents.append({ names[i], contentTypeOf(names[i]), content });
    }
}
