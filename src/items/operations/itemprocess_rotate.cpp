// The commands of ItemProcess that turn, flip and crop files on the GUI thread.
#include "items/operations/itemprocess.h"

#include "catalog/cdb.h"
#include "core/displaytext.h"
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
#include "items/model/itemmodel.h"
#include "metadata/writing/metadatatarget.h"
#include "platform/replacementfile.h"
#include "platform/trace.h"
#include "widgets/cursorscope.h"
#include "widgets/dlgmessage.h"

#include <QApplication>
#include <QSet>

#include <optional>

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(ItemProcess)
};

struct JpegEdit {
    QString title;
    bool movesPixels;
    // Writes the changed picture from the first path to the second, and answers a status.
    std::function<int(const char *source, const char *target)> write;
};

} // namespace

static bool keepsDates()
{
    return MyThumbSettings::instance()->rotationKeepDate;
}

static bool readJpegInformation(const QString &path, ZovFileInfo &file)
{
    return ZOV::readInfo(path, file) == ZOV_OK && file.formatIndex() == knownFormatIndex(KnownFormat::Jpeg)
        && !(file.info.holds & ZOV_HOLDS_RAW);
}

namespace {

// While several files are changed, each question is asked once: Yes holds for the files that follow, No ends the
// work. Each warning comes once as well, with the names of its files.
class ManyFiles {
public:
    ManyFiles() { current = this; }
    ~ManyFiles() { current = nullptr; }

    static bool agrees(const QString &question, const std::function<bool(const QString &wholeText)> &ask)
    {
        if (!current)
            return ask(question);
        if (current->agreed.contains(question))
            return true;
        const bool yes = ask(question + "\n\n" + Texts::tr("Your answer holds for all selected files."));
        if (yes)
            current->agreed.insert(question);
        else
            current->refused = true;
        return yes;
    }

    static bool postpones(const QString &warning)
    {
        if (current)
            current->warnings[warning].append(current->file);
        return current;
    }

    bool refused = false;
    QString file;
    QMap<QString, QStringList> warnings;

private:
    static ManyFiles *current;
    QSet<QString> agreed;
};

ManyFiles *ManyFiles::current = nullptr;

} // namespace

static void warn(QWidget *parent, const QString &title, const QString &text, const QString &path = {})
{
    if (ManyFiles::postpones(text))
        return;
    const CursorScope cursor(Qt::ArrowCursor);
    QMessageBox::warning(parent, title, path.isEmpty() ? text : text + "\n<" + path + '>');
}

static bool userAgrees(QWidget *parent, const QString &title, const QString &text, uint number, int type)
{
    return ManyFiles::agrees(text, [&](const QString &wholeText) {
        const CursorScope cursor(Qt::ArrowCursor);
        return DlgMessage::confirm(parent, title, wholeText, QString(), number, type) == QMessageBox::Ok;
    });
}

static bool userSaysYes(QWidget *parent, const QString &title, const QString &text, const QString &path = {})
{
    return ManyFiles::agrees(text, [&](const QString &wholeText) {
        const CursorScope cursor(Qt::ArrowCursor);
        const QString line = path.isEmpty() ? path : "\n<" + path + '>';
        return QMessageBox::question(parent, title, wholeText + line) == QMessageBox::Yes;
    });
}

static void changeSelectedFiles(
    QWidget *parent, const SelectionSource &source, const std::function<bool(const QString &path)> &change)
{
    const QPointer<ItemModel> model = source.model();
    if (!model)
        return;
    const ItemSelection selection
        = source.persistentSelection(SelectionSource::Selected | SelectionSource::WithoutSidecars);
    model->stopLoading(true);
    model->emitBeginChangeItems();
    QVector<int> rows;
    QMap<QString, QStringList> warnings;
    {
        const CursorScope cursor(Qt::WaitCursor);
        std::optional<ManyFiles> many;
        if (selection.size() > 1)
            many.emplace();
        for (const ItemSelection::Item &entry : selection) {
            if (many && many->refused)
                break;
            if (many)
                many->file = entry.filePath();
            // Asked twice: a question about the file lets the list change.
            if (!entry.itemData() || !entry.itemData()->isRenamable() || !change(entry.filePath()) || !entry.itemData())
                continue;
            model->stopLoading();
            entry.itemData()->info()->setFile(QString());
            entry.itemData()->invalidateThumbnail();
            entry.itemData()->invalidateInfo();
            // Date and size may be what they were, and the user may leave before the loader gets here.
            CDB::instance()->invalidateImage(entry.itemData()->imageId());
            rows.append(entry.row());
            model->itemProcessedAt(entry.row(), true);
        }
        if (many)
            warnings = many->warnings;
    }
    if (model) {
        model->refreshRows(rows);
        model->emitFileChanged(rows);
        // Backups were made, and the folder was not watched.
        model->checkContentOfCurrent();
        model->restartLoading();
    }
    for (auto warning = warnings.cbegin(); warning != warnings.cend(); ++warning)
        QMessageBox::warning(parent, Texts::tr("Info"), warning.key() + "\n\n" + firstNames(warning.value()));
}

// The first backup is the original, and "a.jpg" shares its names with "a.JPG", so none takes another's place.
static QString backupPathOf(const QString &path)
{
    const bool jpegName = path.endsWith(".jpg", Qt::CaseInsensitive) || path.endsWith(".jpeg", Qt::CaseInsensitive);
    if (!jpegName)
        return {};
    QString backup = path.chopped(4) + backupEnding;
    for (int number = 1; isNameTaken(backup); ++number)
        backup = path.chopped(4) + '_' + QString::number(number) + backupEnding;
    return backup;
}

static bool rewriteJpeg(
    QWidget *parent, const QString &path, const ZOV_FILEINFO &info, bool keepDates, bool backup, const JpegEdit &edit)
{
    const QString question
        = Texts::tr("JPEG lossless operation will modify original file(s), and may remove some unused pixels "
                    "(width and height must be multiple of 8 pixels)!\n\nDo you want to continue?");
    if (edit.movesPixels && (info.width % 16 || info.height % 16)
        && !userAgrees(parent, edit.title, question, DlgMessage::LosslessModifiesOriginal, DlgMessage::YesNo))
        return false;

    int status = QFileInfo(path).isWritable() ? ZOV_OK : ZOV_CANNOT_CREATE;
    if (!status) {
        const KeptFileStamp stamp(path, keepDates);
        platform::ReplacementFile fresh(path, platform::WriteAs::thisFile(path));
        status = fresh.path().isEmpty()
            ? ZOV_CANNOT_CREATE
            : edit.write(QFile::encodeName(path).constData(), QFile::encodeName(fresh.path()).constData());
        if (!status && fresh.commit(backup ? backupPathOf(path) : QString()) != platform::PendingFile::Done)
            status = ZOV_WRITE_ERROR;
    }
    if (status && status != ZOV_ABORTED) {
        warn(parent, Texts::tr("Problem"),
            edit.movesPixels ? Texts::tr("An error has occurred, the lossless rotation can't be executed.")
                             : Texts::tr("An error has occurred, the orientation can't be changed."));
    }
    return !status;
}

// A gain map or a second view that can't follow the picture goes only when the user agrees.
static int changeJpeg(QWidget *parent, const ZOV_FILEINFO &info, const std::function<int(int flags)> &change)
{
    if (change(0))
        return ZOV_OK;
    if (!(info.holds & ZOV_HOLDS_PICTURES))
        return ZOV_CODEC_FAILED;
    const QString text
        = Texts::tr("The file will lose %1.\n\nDo you want to continue?").arg(Loss::names(Loss::Pictures));
    if (!userSaysYes(parent, Texts::tr("Lossless Operation"), text))
        return ZOV_ABORTED;
    return change(ZOV_JPEG_DROP_PICTURES) ? ZOV_OK : ZOV_CODEC_FAILED;
}

// `kept` is the part of the stored pixels that a trim or a crop has left.
static void leaveRegionsOnTheirPixels(ZOV_METADATA_BLOCK **blocks, const QSize &before, const QRect &kept)
{
    if (kept.size() == before)
        return;
    const QTransform transform = QTransform::fromScale(1.0 / kept.width(), 1.0 / kept.height())
                                     .translate(-kept.x(), -kept.y())
                                     .scale(before.width(), before.height());
    ZOV::moveRegions(blocks, before, kept.size(), [&](const QRectF &region) { return transform.mapRect(region); });
}

// In the file and in its sidecar
static void changePlacesInXmp(QWidget *parent, const QString &path, bool keepDates,
    const std::function<void(ZOV_METADATA_BLOCK **blocks)> &change)
{
    EditedMetadata metadata = readEmbeddedMetadata(path);
    if (ZOV::xmpMentions(metadata.blocks, "Region") || ZOV::xmpMentions(metadata.blocks, "Orientation")) {
        const KeptFileStamp stamp(path, keepDates);
        change(&metadata.blocks);
        if (writeXmpToFile(path, metadata.blockData(ZOV_BLOCK_XMP)) != 0)
            warn(parent, Texts::tr("Problem"), Texts::tr("The XMP data could not be changed"), path);
    }
    if (!changePlacesInSidecar(path, change))
        warn(parent, Texts::tr("Problem"), Texts::tr("The XMP sidecar could not be changed"), path);
}

bool ItemProcess::losslessCropFile(
    QWidget *parent, const QString &path, const ZOV_FILEINFO &info, const QRect &rect, bool keepDates, bool backup)
{
    const QSize before(info.width, info.height);
    const QRect area = rect & QRect(QPoint(), before);
    const auto write = [&](const char *source, const char *target) {
        const auto crop = [&](int flags) {
            return zovJpegLosslessTransform(
                source, target, area.x(), area.y(), area.width(), area.height(), ZOV_JPEG_NONE, flags | ZOV_JPEG_TRIM);
        };
        return area.isEmpty() ? ZOV_BAD_ARGUMENT : changeJpeg(parent, info, crop);
    };
    const bool done = rewriteJpeg(parent, path, info, keepDates, backup, { Texts::tr("Lossless Crop"), true, write });
    if (done) {
        // The crop begins at a whole block, up to 15 pixels before the area.
        QRect kept(QPoint(), ZOV::probeImageSize(path));
        kept.moveBottomRight(area.bottomRight());
        changePlacesInXmp(parent, path, keepDates,
            [&](ZOV_METADATA_BLOCK **blocks) { leaveRegionsOnTheirPixels(blocks, before, kept); });
    }
    return done;
}

// `size` is that of the result, which was made upright and then turned. Both are EXIF values.
static void turnRegionsTwice(ZOV_METADATA_BLOCK **blocks, const QSize &size, int orientation, int turn)
{
    ZOV::turnRegions(blocks, turn < 5 ? size : size.transposed(), orientation);
    ZOV::turnRegions(blocks, size, turn);
}

// The names of faces follow the pixels, which were made upright and then transformed. Some programs look there for
// the orientation first, which has been reset in the EXIF data.
static void followInXmp(
    QWidget *parent, const QString &path, bool keepDates, const QSize &before, int orientation, int code)
{
    static const QMap<int, int> orientations = { { ZOV_JPEG_ROTATE_90, 6 }, { ZOV_JPEG_ROTATE_180, 3 },
        { ZOV_JPEG_ROTATE_270, 8 }, { ZOV_JPEG_FLIP_HORIZONTAL, 2 }, { ZOV_JPEG_FLIP_VERTICAL, 4 } };
    const int turn = orientations.value(code, 1);
    const QSize size = ZOV::probeImageSize(path);
    int inExif = 0;
    const bool resetsTag = code == ZOV_JPEG_NONE || zovExifGetOrientation(readEmbeddedMetadata(path).blocks, &inExif);
    // The turn has trimmed the stored picture at its right and lower edge.
    const QSize trimmed = (turn < 5) == (orientation < 5) ? size : size.transposed();
    changePlacesInXmp(parent, path, keepDates, [&](ZOV_METADATA_BLOCK **blocks) {
        leaveRegionsOnTheirPixels(blocks, before, { QPoint(), trimmed });
        turnRegionsTwice(blocks, size, orientation, turn);
        if (resetsTag)
            ZOV::setOrientationTag(*blocks, 1);
    });
}

bool ItemProcess::losslessTransformFile(
    QWidget *parent, const QString &path, const ZOV_FILEINFO &info, int code, bool keepDates, bool backup)
{
    const int flags = ZOV_JPEG_TRIM | ZOV_JPEG_RESET_ORIENTATION
        | (LoadOptions::instance()->useEXIFRotation ? ZOV_JPEG_FOLD_ORIENTATION : 0);
    const auto write = [&](const char *source, const char *target) {
        return changeJpeg(
            parent, info, [&](int dropping) { return zovJpegTransform(source, target, code, flags | dropping); });
    };
    const bool done = rewriteJpeg(
        parent, path, info, keepDates, backup, { Texts::tr("Lossless Operation"), code != ZOV_JPEG_NONE, write });
    if (done) {
        const bool fromShown = code == ZOV_JPEG_UPRIGHT || (flags & ZOV_JPEG_FOLD_ORIENTATION);
        const int orientation = fromShown && code != ZOV_JPEG_NONE ? ZOV::orientationTag(info.metadata) : 1;
        followInXmp(parent, path, keepDates, { info.width, info.height }, orientation, code);
    }
    return done;
}

void ItemProcess::losslessCrop(QWidget *parent, const SelectionSource &source, const QRect &rect, bool backup)
{
    changeSelectedFiles(parent, source, [&](const QString &path) {
        ZovFileInfo file;
        return readJpegInformation(path, file) && losslessCropFile(parent, path, file.info, rect, keepsDates(), backup);
    });
}

void ItemProcess::losslessTransformation(QWidget *parent, const SelectionSource &source, int type, bool backup)
{
    static const QVector<int> codes = { ZOV_JPEG_ROTATE_90, ZOV_JPEG_ROTATE_270, ZOV_JPEG_ROTATE_180, ZOV_JPEG_UPRIGHT,
        ZOV_JPEG_NONE, ZOV_JPEG_FLIP_HORIZONTAL, ZOV_JPEG_FLIP_VERTICAL };
    platform::trace("===> losslessTransformation\n");
    changeSelectedFiles(parent, source, [&](const QString &path) {
        ZovFileInfo file;
        return readJpegInformation(path, file)
            && losslessTransformFile(parent, path, file.info, codes.value(type), keepsDates(), backup);
    });
    platform::trace("===> losslessTransformation ok\n");
}

static bool turnExifOrientation(const QString &path, int angle)
{
    const KeptFileStamp stamp(path, keepsDates());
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

void ItemProcess::losslessOnThumbView(QWidget *parent, const SelectionSource &source, int angle, bool backup)
{
    const MyThumbSettings *settings = MyThumbSettings::instance();
    const int code = angle == 180      ? ZOV_JPEG_ROTATE_180
        : angle == 270 || angle == -90 ? ZOV_JPEG_ROTATE_270
                                       : ZOV_JPEG_ROTATE_90;
    changeSelectedFiles(parent, source, [&](const QString &path) {
        ZovFileInfo file;
        const bool jpeg = readJpegInformation(path, file);
        if (jpeg && settings->rotationChangeExif && turnExifOrientation(path, angle))
            return true;
        if (jpeg && settings->rotationUseLossless)
            return losslessTransformFile(parent, path, file.info, code, keepsDates(), backup);
        return rotateBySaving(parent, path, angle, keepsDates());
    });
}

// Empty when the file is a picture and no more.
static QString reasonNotToSave(const ZovFileInfo &file, uint losses)
{
    if (losses & Loss::Pages)
        return Texts::tr("This file contains more than one page/image, so it's not possible to rotate it.");
    if (losses & Loss::Layers)
        return Texts::tr("This file contains layers, so it's not possible to rotate it.");
    if ((losses & Loss::Original) || !zovFormatIsWritable(file.formatIndex()))
        return Texts::tr("This file uses a nonwritable format, so it's not possible to rotate it.");
    return {};
}

static bool userAcceptsLosses(QWidget *parent, const QString &path, uint losses)
{
    const uint unlikeRgb = Loss::ColorModel | Loss::Depth;
    const uint poorer = losses & (Loss::Pictures | Loss::Channels | Loss::Colors | unlikeRgb);
    if (poorer) {
        const bool onlyColors = !(poorer & ~unlikeRgb);
        const QString text = onlyColors
            ? Texts::tr("Image will be converted to 24-bit RGB (8bits per channel). \n\nDo you want to continue?")
            : Texts::tr("The file will be saved again, and lose %1.\n\nDo you want to continue?")
                  .arg(Loss::names(poorer));
        if (!userSaysYes(parent, Texts::tr("Info"), text, path))
            return false;
    }
    const QString question = Texts::tr("The image can't be turned without coding it anew, which will cost some quality."
                                       "\n\nDo you want to continue?");
    if ((losses & Loss::Quality)
        && !userAgrees(parent, Texts::tr("Info"), question, DlgMessage::CodedAgain, DlgMessage::YesNo))
        return false;
    return ItemProcess::confirmMetadataLoss(parent, losses);
}

bool ItemProcess::confirmMetadataLoss(QWidget *parent, uint losses)
{
    const struct {
        uint loss;
        QString text;
        uint number;
    } questions[] = {
        { Loss::Comment, Texts::tr("Saving in this format will discard comment and any existing metadata!"),
            DlgMessage::AllMetadataLost },
        { Loss::AllMetadata, Texts::tr("Saving in this format will discard any existing metadata!"),
            DlgMessage::SomeMetadataLost },
        { Loss::SomeMetadata, Texts::tr("Saving in this format will discard some metadata!"),
            DlgMessage::SomeMetadataLost },
    };
    for (const auto &question : questions) {
        if (losses & question.loss)
            return userAgrees(
                parent, Texts::tr("Confirm Save - Format"), question.text, question.number, DlgMessage::OkCancel);
    }
    return true;
}

static ZOV_SAVE_PARAMS paramsToSaveAgain(const ZovFileInfo &file, int pixelType)
{
    ZOV_SAVE_PARAMS params = {};
    LoadOptions::instance()->saveSettings.toZovSaveOptionsEx(
        &params, file.formatIndex(), pixelType, file.info.jpegQuality);
    params.rebuildThumbnail = 1;
    Loss::keepLossless(file, &params);
    return params;
}

static int orientationFor(int angle)
{
    return angle == 180 ? 3 : angle == 90 ? 6 : 8;
}

static bool saveRotated(const QString &path, int angle, const ZovFileInfo &file)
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

    const ZOV_SAVE_PARAMS saveParams = paramsToSaveAgain(file, image.type());
    return ZOV::save(path, as, image.zovBitmap(), &saveParams) == 0;
}

bool ItemProcess::rotateBySaving(QWidget *parent, const QString &path, int angle, bool keepDates)
{
    ZovFileInfo file;
    if (ZOV::readInfo(path, file) != ZOV_OK)
        return false;
    const uint losses = Loss::of(file, nullptr, paramsToSaveAgain(file, ZOV_RGB));
    if (const QString reason = reasonNotToSave(file, losses); !reason.isEmpty()) {
        warn(parent, Texts::tr("Info"), reason, path);
        return false;
    }
    if (!userAcceptsLosses(parent, path, losses))
        return false;

    bool done = QFileInfo(path).isWritable();
    if (done) {
        const KeptFileStamp stamp(path, keepDates);
        done = saveRotated(path, angle, file);
    }
    if (!done) {
        warn(parent, Texts::tr("Problem"), Texts::tr("An error has occurred."));
        return false;
    }
    const int orientation = LoadOptions::instance()->useEXIFRotation ? ZOV::orientationTag(file.info.metadata) : 1;
    const bool sidecarFollows = changePlacesInSidecar(path, [&](ZOV_METADATA_BLOCK **blocks) {
        turnRegionsTwice(blocks, ZOV::probeImageSize(path), orientation, orientationFor(angle));
        if (orientation > 1)
            ZOV::setOrientationTag(*blocks, 1);
    });
    if (!sidecarFollows)
        warn(parent, Texts::tr("Problem"), Texts::tr("The XMP sidecar could not be changed"), path);
    return true;
}
