#include "items/operations/turnfile.h"

#include "core/filenames.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/sidefile.h"
#include "image/bitmap.h"
#include "image/loadoptions.h"
#include "image/loadparams.h"
#include "image/losses.h"
#include "image/sidecarplaces.h"
#include "image/zovfileinfo.h"
#include "image/zovfrontend.h"
#include "libzov/core/heicturn.h"
#include "libzov/ops/zovops.h"
#include "metadata/writing/photometadata.h"
#include "metadata/xmp/xmppackets.h"
#include "platform/replacementfile.h"
#include "widgets/dlgmessage.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QTransform>

#include <functional>

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(ItemProcess)
};

struct LosslessEdit {
    QString title;
    bool movesPixels;
    // Writes the changed picture from the first path to the second, and answers a status.
    std::function<int(const char *source, const char *target)> write;
};

} // namespace

TurnOptions::TurnOptions(bool backup)
    : backup(backup)
    , keepDates(MyThumbSettings::instance()->rotationKeepDate)
    , fromShown(LoadOptions::instance()->useEXIFRotation)
    , byOrientationTag(MyThumbSettings::instance()->rotationChangeExif)
    , losslessly(MyThumbSettings::instance()->rotationUseLossless)
    , saveSettings(LoadOptions::instance()->saveSettings)
{
}

static bool isJpeg(const ZovFileInfo &file)
{
    return file.formatIndex() == knownFormatIndex(KnownFormat::Jpeg) && !(file.info.holds & ZOV_HOLDS_RAW);
}

static bool readJpegInformation(const QString &path, ZovFileInfo &file)
{
    return ZOV::readInfo(path, file) == ZOV_OK && isJpeg(file);
}

// The first backup is the original, and "a.jpg" shares its names with "a.JPG", so none takes another's place.
static QString backupPathOf(const QString &path)
{
    const QString stem = backupStem(path);
    if (stem.isEmpty())
        return {};
    QString backup = stem + backupEnding;
    for (int number = 1; isNameTaken(backup); ++number)
        backup = stem + '_' + QString::number(number) + backupEnding;
    return backup;
}

// "a.jpg" and "a.JPG" may be turned at once, and want the same name for their backups.
static platform::PendingFile::Result commitWithBackup(platform::ReplacementFile &fresh, const QString &path)
{
    for (;;) {
        const QString backup = backupPathOf(path);
        const platform::PendingFile::Result result = fresh.commit(backup);
        if (result != platform::PendingFile::NameTaken || backup.isEmpty() || !isNameTaken(backup))
            return result;
    }
}

static Written rewriteLosslessly(const QString &path, const ZOV_FILEINFO &info, const TurnOptions &options,
    Consent &consent, const LosslessEdit &edit)
{
    const QString question
        = Texts::tr("JPEG lossless operation will modify original file(s), and may remove some unused pixels "
                    "(width and height must be multiple of 8 pixels)!\n\nDo you want to continue?");
    if (edit.movesPixels && (info.width % 16 || info.height % 16)
        && !consent.has({ edit.title, question, DlgMessage::LosslessModifiesOriginal, DlgMessage::YesNo }, path))
        return Written::Nothing;
    if (consent.isRehearsal())
        return Written::Nothing;

    int status = ZOV_CANNOT_CREATE;
    {
        const KeptFileStamp stamp(path, options.keepDates);
        platform::ReplacementFile fresh(path, platform::WriteAs::thisFile(path));
        if (!fresh.path().isEmpty())
            status = edit.write(QFile::encodeName(path).constData(), QFile::encodeName(fresh.path()).constData());
        if (!status && (options.backup ? commitWithBackup(fresh, path) : fresh.commit()) != platform::PendingFile::Done)
            status = ZOV_WRITE_ERROR;
    }
    if (status && status != ZOV_ABORTED) {
        consent.warn(edit.movesPixels ? Texts::tr("An error has occurred, the lossless rotation can't be executed.")
                                      : Texts::tr("An error has occurred, the orientation can't be changed."),
            path);
    }
    return status ? Written::Nothing : Written::Picture;
}

static bool mayLosePictures(const QString &path, Consent &consent)
{
    const QString text
        = Texts::tr("The file will lose %1.\n\nDo you want to continue?").arg(Loss::names(Loss::Pictures));
    return consent.has({ Texts::tr("Lossless Operation"), text }, path);
}

// A gain map or a second view that can't follow the picture goes only when the user agrees.
static int changeJpeg(
    const QString &path, const ZOV_FILEINFO &info, Consent &consent, const std::function<int(int flags)> &change)
{
    if (change(0))
        return ZOV_OK;
    if (!(info.holds & ZOV_HOLDS_PICTURES))
        return ZOV_CODEC_FAILED;
    if (!mayLosePictures(path, consent))
        return ZOV_ABORTED;
    return change(ZOV_JPEG_DROP_PICTURES) ? ZOV_OK : ZOV_CODEC_FAILED;
}

// For regions that stay on their pixels. `kept` is the part of these that a trim or a crop has left.
static RegionMove moveInto(const QRect &kept, const QSize &before)
{
    const QTransform transform = QTransform::fromScale(1.0 / kept.width(), 1.0 / kept.height())
                                     .translate(-kept.x(), -kept.y())
                                     .scale(before.width(), before.height());
    return [=](const QRectF &region) { return transform.mapRect(region); };
}

// In the file and in its sidecar
static void changePlacesInXmp(const QString &path, bool keepDates, Consent &consent,
    const std::function<void(ZOV_METADATA_BLOCK **blocks)> &change)
{
    EditedMetadata metadata = readEmbeddedMetadata(path);
    if (ZOV::xmpMentions(metadata.blocks, "Region") || ZOV::xmpMentions(metadata.blocks, "Orientation")
        || ZOV::xmpMentions(metadata.blocks, "xmpGImg") || holdsOldPicture(metadata.blocks)) {
        const KeptFileStamp stamp(path, keepDates);
        change(&metadata.blocks);
        if (writeXmpToFile(path, metadata.blockData(ZOV_BLOCK_XMP)) != 0)
            consent.warn(Texts::tr("The XMP data could not be changed"), path);
    }
    if (!changePlacesInSidecar(path, change))
        consent.warn(Texts::tr("The XMP sidecar could not be changed"), path);
}

Written cropLosslessly(const QString &path, const QRect &rect, const TurnOptions &options, Consent &consent)
{
    ZovFileInfo file;
    if (!readJpegInformation(path, file))
        return Written::Nothing;
    const QSize before(file.info.width, file.info.height);
    const QRect area = rect & QRect(QPoint(), before);
    const auto write = [&](const char *source, const char *target) -> int {
        const auto crop = [&](int flags) {
            return zovJpegLosslessTransform(
                source, target, area.x(), area.y(), area.width(), area.height(), ZOV_JPEG_NONE, flags | ZOV_JPEG_TRIM);
        };
        if (holdsOldPicture(file.info.metadata) && !mayLosePictures(path, consent))
            return ZOV_ABORTED;
        return area.isEmpty() ? ZOV_BAD_ARGUMENT : changeJpeg(path, file.info, consent, crop);
    };
    const Written done
        = rewriteLosslessly(path, file.info, options, consent, { Texts::tr("Lossless Crop"), true, write });
    if (done == Written::Picture) {
        // The crop begins at a whole block, up to 15 pixels before the area.
        QRect kept(QPoint(), ZOV::probeImageSize(path));
        kept.moveBottomRight(area.bottomRight());
        changePlacesInXmp(path, options.keepDates, consent, [&](ZOV_METADATA_BLOCK **blocks) {
            if (kept.size() != before)
                ZOV::moveRegions(blocks, before, kept.size(), withoutCropped(moveInto(kept, before)));
            forgetOldPictures(blocks);
        });
    }
    return done;
}

// `size` is that of the result, which was made upright and then turned. Both are EXIF values.
static void turnRegionsTwice(ZOV_METADATA_BLOCK **blocks, const QSize &size, int orientation, int turn)
{
    ZOV::turnRegions(blocks, turn < 5 ? size : size.transposed(), orientation);
    ZOV::turnRegions(blocks, size, turn);
}

static bool hasExifOrientation(const ZOV_METADATA_BLOCK *blocks)
{
    int orientation = 0;
    return zovExifGetOrientation(blocks, &orientation);
}

// The names of faces follow the pixels, which were made upright and then transformed. Some programs look there for
// the orientation first, which has been reset in the EXIF data.
static void followInXmp(
    const QString &path, bool keepDates, Consent &consent, const QSize &before, int orientation, int code)
{
    static const QMap<int, int> orientations = { { ZOV_JPEG_ROTATE_90, 6 }, { ZOV_JPEG_ROTATE_180, 3 },
        { ZOV_JPEG_ROTATE_270, 8 }, { ZOV_JPEG_FLIP_HORIZONTAL, 2 }, { ZOV_JPEG_FLIP_VERTICAL, 4 } };
    const int turn = orientations.value(code, 1);
    const QSize size = ZOV::probeImageSize(path);
    const bool resetsTag = code == ZOV_JPEG_NONE || hasExifOrientation(readEmbeddedMetadata(path).blocks);
    // The turn has trimmed the stored picture at its right and lower edge.
    const QSize trimmed = (turn < 5) == (orientation < 5) ? size : size.transposed();
    changePlacesInXmp(path, keepDates, consent, [&](ZOV_METADATA_BLOCK **blocks) {
        if (trimmed != before)
            ZOV::moveRegions(blocks, before, trimmed, moveInto({ QPoint(), trimmed }, before));
        turnRegionsTwice(blocks, size, orientation, turn);
        if (resetsTag)
            ZOV::setOrientationTag(*blocks, 1);
    });
}

Written transformLosslessly(const QString &path, int code, const TurnOptions &options, Consent &consent)
{
    ZovFileInfo file;
    if (!readJpegInformation(path, file))
        return Written::Nothing;
    const int flags = ZOV_JPEG_TRIM | ZOV_JPEG_RESET_ORIENTATION | (options.fromShown ? ZOV_JPEG_FOLD_ORIENTATION : 0);
    const auto write = [&](const char *source, const char *target) {
        return changeJpeg(path, file.info, consent,
            [&](int dropping) { return zovJpegTransform(source, target, code, flags | dropping); });
    };
    const Written done = rewriteLosslessly(
        path, file.info, options, consent, { Texts::tr("Lossless Operation"), code != ZOV_JPEG_NONE, write });
    if (done == Written::Picture) {
        const bool fromShown = code == ZOV_JPEG_UPRIGHT || options.fromShown;
        const int orientation = fromShown && code != ZOV_JPEG_NONE ? ZOV::orientationTag(file.info.metadata) : 1;
        followInXmp(path, options.keepDates, consent, { file.info.width, file.info.height }, orientation, code);
    }
    return done;
}

static bool turnExifOrientation(const QString &path, int angle, bool keepDates)
{
    const KeptFileStamp stamp(path, keepDates);
    const int turn = angle == 270 ? -90 : angle;
    if (zovJpegSetExifDates(QFile::encodeName(path).constData(), nullptr, nullptr, nullptr, turn) != 0)
        return false;
    EditedMetadata metadata = readEmbeddedMetadata(path);
    if (ZOV::xmpMentions(metadata.blocks, "Orientation")) {
        ZOV::setOrientationTag(metadata.blocks, ZOV::orientationTag(metadata.blocks));
        writeXmpToFile(path, metadata.blockData(ZOV_BLOCK_XMP));
    }
    return true;
}

static int orientationFor(int angle)
{
    return angle == 180 ? 3 : angle == 90 ? 6 : 8;
}

static bool canTurnHeic(const QString &path, const ZovFileInfo &file)
{
    return file.formatIndex() == knownFormatIndex(KnownFormat::Heic) && file.info.imageCount == 1
        && !(file.info.flags & ZOV_INFO_DAMAGED) && !zovTurnHeic(QFile::encodeName(path).constData(), nullptr, 90);
}

static Written turnHeic(
    const QString &path, int angle, const ZovFileInfo &file, const TurnOptions &options, Consent &consent)
{
    const KeptFileStamp stamp(path, options.keepDates);
    const auto write = [=](const char *source, const char *target) { return zovTurnHeic(source, target, angle); };
    const Written done = rewriteLosslessly(path, file.info, options, consent, { {}, false, write });
    if (done != Written::Picture)
        return done;
    const EditedMetadata embedded = readEmbeddedMetadata(path);
    const int orientation = ZOV::orientationTag(embedded.blocks);
    // Regions lie on the picture as it is before its EXIF orientation, and that has been turned.
    const int turn = hasExifOrientation(embedded.blocks) ? 1 : orientationFor(angle);
    const QSize size = ZOV::probeImageSize(path);
    const auto follow = [&](ZOV_METADATA_BLOCK **blocks) {
        ZOV::turnRegions(blocks, size, turn);
        if (ZOV::xmpMentions(*blocks, "Orientation"))
            ZOV::setOrientationTag(*blocks, orientation);
        return true;
    };
    MetadataUpdateOptions places = MyThumbSettings::instance()->metadataOptions;
    places.updateFlags = 0; // the file, and the sidecar where that repeats it
    if (!changeMetadata(path, follow, places, WriteAnyFormat | WriteRepeated | WriteNoBackup))
        consent.warn(Texts::tr("The XMP data could not be changed"), path);
    return done;
}

Written turnFile(const QString &path, int angle, const TurnOptions &options, Consent &consent)
{
    const int code = angle == 180      ? ZOV_JPEG_ROTATE_180
        : angle == 270 || angle == -90 ? ZOV_JPEG_ROTATE_270
                                       : ZOV_JPEG_ROTATE_90;
    ZovFileInfo file;
    const bool isRead = (options.byOrientationTag || options.losslessly) && ZOV::readInfo(path, file) == ZOV_OK;
    const bool jpeg = isRead && isJpeg(file);
    if (jpeg && options.byOrientationTag) {
        if (consent.isRehearsal())
            return Written::Nothing;
        if (turnExifOrientation(path, angle, options.keepDates))
            return Written::Picture;
    }
    if (jpeg && options.losslessly)
        return transformLosslessly(path, code, options, consent);
    if (isRead && canTurnHeic(path, file))
        return turnHeic(path, angle, file, options, consent);
    return turnBySaving(path, angle, options, consent);
}

// Empty when the file is a picture and no more.
static QString reasonNotToSave(const ZovFileInfo &file, uint losses)
{
    if (losses & Loss::Damaged)
        return Texts::tr("This file is damaged, so it's not possible to rotate it.");
    if (losses & Loss::Pages)
        return Texts::tr("This file contains more than one page/image, so it's not possible to rotate it.");
    if (losses & Loss::Layers)
        return Texts::tr("This file contains layers, so it's not possible to rotate it.");
    if ((losses & Loss::Original) || !zovFormatIsWritable(file.formatIndex()))
        return Texts::tr("This file uses a nonwritable format, so it's not possible to rotate it.");
    return {};
}

Consent::Question questionOfMetadataLoss(uint losses)
{
    const QString title = Texts::tr("Confirm Save - Format");
    if (losses & Loss::Comment)
        return { title, Texts::tr("Saving in this format will discard comment and any existing metadata!"),
            DlgMessage::AllMetadataLost, DlgMessage::OkCancel };
    if (losses & Loss::AllMetadata)
        return { title, Texts::tr("Saving in this format will discard any existing metadata!"),
            DlgMessage::SomeMetadataLost, DlgMessage::OkCancel };
    if (losses & Loss::SomeMetadata)
        return { title, Texts::tr("Saving in this format will discard some metadata!"), DlgMessage::SomeMetadataLost,
            DlgMessage::OkCancel };
    return {};
}

static bool userAcceptsLosses(const QString &path, uint losses, Consent &consent)
{
    const QString title = Texts::tr("Info");
    const uint unlikeRgb = Loss::ColorModel | Loss::Depth;
    const uint poorer = losses & (Loss::Pictures | Loss::Channels | Loss::Colors | unlikeRgb);
    if (poorer) {
        const bool onlyColors = !(poorer & ~unlikeRgb);
        const QString text = onlyColors
            ? Texts::tr("Image will be converted to 24-bit RGB (8bits per channel). \n\nDo you want to continue?")
            : Texts::tr("The file will be saved again, and lose %1.\n\nDo you want to continue?")
                  .arg(Loss::names(poorer));
        if (!consent.has({ title, text }, path))
            return false;
    }
    const QString question = Texts::tr("The image can't be turned without coding it anew, which will cost some quality."
                                       "\n\nDo you want to continue?");
    if ((losses & Loss::Quality) && !consent.has({ title, question, DlgMessage::CodedAgain, DlgMessage::YesNo }, path))
        return false;
    const Consent::Question ofMetadata = questionOfMetadataLoss(losses);
    return ofMetadata.text.isEmpty() || consent.has(ofMetadata, path);
}

static ZOV_SAVE_PARAMS paramsToSaveAgain(const ZovFileInfo &file, int pixelType, const SaveSettings &settings)
{
    ZOV_SAVE_PARAMS params = {};
    settings.toZovSaveOptionsEx(&params, file.formatIndex(), pixelType, file.info.jpegQuality);
    params.rebuildThumbnail = 1;
    // As a lossless turn does, whatever the settings leave out of saved pictures.
    params.keepExif = params.keepIptc = params.keepXmp = 1;
    params.flags |= ZOV_SAVE_KEEP_ICC;
    Loss::keepLossless(file, &params);
    return params;
}

static bool saveRotated(const QString &path, int angle, const ZovFileInfo &file, const SaveSettings &settings)
{
    LoadParams params;
    params.zovParams.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA;
    // The file is replaced, so what only helps to show it must stay out.
    params.zovParams.flags &= ~(ZOV_LOAD_NO_ALPHA | ZOV_LOAD_ACCEPT_DAMAGED);
    params.zovParams.composeTransparency = params.zovParams.composeAlpha = 0;
    params.mergeXmpSidecar = params.applyInteropProfile = false;
    params.resetOrientationTag = true;
    const auto as = platform::WriteAs::thisFile(path);
    Bitmap image;
    if (image.load(path, params, nullptr) != 0 || zovRotate(image.zovBitmap(), nullptr, angle) != 0)
        return false;
    ZOV::turnRegions(&image.zovBitmap()->metadata, image.size(), orientationFor(angle));

    const ZOV_SAVE_PARAMS saveParams = paramsToSaveAgain(file, image.type(), settings);
    return ZOV::save(path, as, image.zovBitmap(), &saveParams) == 0;
}

Written turnBySaving(const QString &path, int angle, const TurnOptions &options, Consent &consent)
{
    ZovFileInfo file;
    if (ZOV::readInfo(path, file) != ZOV_OK)
        return Written::Nothing;
    const uint losses = Loss::of(file, nullptr, paramsToSaveAgain(file, ZOV_RGB, options.saveSettings));
    if (const QString reason = reasonNotToSave(file, losses); !reason.isEmpty()) {
        if (!consent.isRehearsal())
            consent.warn(reason, path);
        return Written::Nothing;
    }
    if (!userAcceptsLosses(path, losses, consent) || consent.isRehearsal())
        return Written::Nothing;

    bool done = QFileInfo(path).isWritable();
    if (done) {
        const KeptFileStamp stamp(path, options.keepDates);
        done = saveRotated(path, angle, file, options.saveSettings);
    }
    if (!done) {
        consent.warn(Texts::tr("An error has occurred."), path);
        return Written::Nothing;
    }
    const int orientation = options.fromShown ? ZOV::orientationTag(file.info.metadata) : 1;
    // Where the codec turns the picture, and EXIF is silent, regions are those of the turned one.
    const bool byCodec = (file.info.flags & ZOV_INFO_ORIENTATION_APPLIED) && !hasExifOrientation(file.info.metadata);
    const int stored = byCodec ? 1 : orientation;
    const bool sidecarFollows = changePlacesInSidecar(path, [&](ZOV_METADATA_BLOCK **blocks) {
        turnRegionsTwice(blocks, ZOV::probeImageSize(path), stored, orientationFor(angle));
        if (orientation > 1)
            ZOV::setOrientationTag(*blocks, 1);
    });
    if (!sidecarFollows)
        consent.warn(Texts::tr("The XMP sidecar could not be changed"), path);
    return Written::Picture;
}
