#include "items/operations/itemprocess.h"

#include "catalog/cdb.h"
#include "core/displaytext.h"
#include "core/filenames.h"
#include "core/filetypemanager.h"
#include "core/jobsettings.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/bitmap.h"
#include "image/loadoptions.h"
#include "image/loadparams.h"
#include "image/losses.h"
#include "image/sidecarplaces.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodel.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/filewriters.h"
#include "items/operations/turnfile.h"
#include "libzov/core/parallel.h"
#include "metadata/icc/colorprofile.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/sidecars.h"
#include "metadata/xmp/xmpmetadata.h"
#include "platform/trace.h"
#include "platform/volumes.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QFileInfo>
#include <QMutex>
#include <QThread>

namespace {

struct JobItem {
    QPersistentModelIndex index;
    QString path;
    WrittenFile result;
};

} // namespace

static QString textWhileChanging()
{
    return QCoreApplication::translate("ItemProcess", "Changing files, please wait...");
}

static void workThrough(std::vector<JobItem> &items, int threads, const ItemProcess::FileWork &work)
{
    runLongWork(textWhileChanging(), [&](LongWork &progress) {
        progress.count = int(items.size());
        // Several threads switch the library's own ones off.
        zovParallelTasks(progress.count, threads, withSettings([&](int i) {
            if (!mayBegin(items[i].path, progress.stop))
                return;
            const Written change = work(items[i].path);
            if (change != Written::Nothing)
                items[i].result = WrittenFile(items[i].path, change);
            ++progress.done;
        }));
    });
}

static QStringList failedFiles(const std::vector<JobItem> &items)
{
    QStringList files;
    for (const JobItem &item : items) {
        if (item.result.change == Written::Failed)
            files.append(item.path);
    }
    return files;
}

static std::vector<JobItem> jobItems(const ItemModel *model, const QVector<int> &rows)
{
    std::vector<JobItem> items;
    for (int row : rows) {
        if (const ItemData *item = model->itemAt(row); item && item->isRenamable())
            items.push_back({ model->index(row), item->filePath(), {} });
    }
    return items;
}

// Answers the rows that have changed.
static QVector<int> tellRecords(ItemModel *model, const std::vector<JobItem> &items)
{
    const CatalogTransaction transaction(CDB::instance());
    QVector<int> rows;
    for (const JobItem &job : items) {
        ItemData *item = model->itemAt(job.index.row());
        if (job.result.change == Written::Nothing || !item || item->filePath() != job.path)
            continue;
        item->takeWrittenFile(job.result);
        // Date and size may be what they were, and the user may leave before the loader gets here.
        CDB::instance()->invalidateImage(item->imageId());
        rows.append(job.index.row());
    }
    return rows;
}

QStringList ItemProcess::rewriteFiles(
    ItemModel *list, const QVector<int> &rows, const FileWork &work, bool severalAtOnce, const QStringList &others)
{
    const QPointer<ItemModel> model = list;
    if (!model || (rows.isEmpty() && others.isEmpty()))
        return {};
    model->stopLoading(true);
    std::vector<JobItem> items = jobItems(model, rows);
    for (const QString &path : others)
        items.push_back({ {}, path, {} });
    model->emitBeginChangeItems();
    // Much of the time may go into waiting for the disk.
    constexpr int fewestThreads = 4;
    workThrough(items, severalAtOnce ? qMax(QThread::idealThreadCount(), fewestThreads) : 1, work);
    if (!model)
        return failedFiles(items);

    model->stopLoading();
    const QVector<int> changedRows = tellRecords(model, items);
    QStringList newPictures;
    for (const JobItem &item : items) {
        if (item.result.change != Written::Nothing && item.index.isValid())
            model->itemProcessedAt(item.index.row(), item.result.change);
        if (item.result.change == Written::Picture)
            newPictures.append(item.path);
    }
    model->refreshRows(changedRows);
    model->emitFileChanged(changedRows);
    ItemModelManager::instance()->onPicturesWritten(model, newPictures);
    model->restartLoading();
    return failedFiles(items);
}

QStringList ItemProcess::rewriteDescribedFiles(ItemModel *list, const QVector<int> &rows,
    const std::function<Written(const QString &path, DescriptionFile &descriptions)> &work)
{
    DescriptionFile descriptions;
    const QPointer<ItemModel> model = list;
    QMap<QString, QString> texts; // by path
    QStringList failed = rewriteFiles(list, rows, [&](const QString &path) {
        const Written change = work(path, descriptions);
        texts[path] = descriptions.description(path);
        return change;
    });
    bool saved = true;
    runLongWork(textWhileChanging(), [&](LongWork &) { saved = descriptions.save(); });
    if (!saved)
        failed = texts.keys();
    QVector<int> describedRows;
    for (auto text = texts.cbegin(); text != texts.cend(); ++text) {
        const int row = model ? model->indexOfFilePath(text.key()).row() : -1;
        if (row < 0)
            continue;
        model->itemAt(row)->setDescriptionText(*text);
        describedRows.append(row);
    }
    if (model)
        model->refreshDescriptions(describedRows);
    return failed;
}

// Asks the disk why the file could not be changed, or which other one.
static QString failureText(QString &path)
{
    const Sidecar sidecar = sidecarOf(path);
    if (sidecar.exists() && !XmpMetadata(sidecar.path).isValid()) {
        path = sidecar.path;
        return QCoreApplication::translate("ItemProcess", "These XMP sidecars are damaged and could not be changed:");
    }
    if (!QFileInfo::exists(path))
        return QCoreApplication::translate("ItemProcess", "These files are no longer there:");
    if (sidecar.exists() && !QFileInfo(sidecar.path).isWritable())
        path = sidecar.path;
    if (!QFileInfo(path).isWritable() || !QFileInfo(folderOfPath(path)).isWritable())
        return QCoreApplication::translate("ItemProcess", "These files or their folder are write-protected:");
    // Each is written anew beside the old one. Not every disk tells its room.
    const qint64 room = platform::freeBytes(folderOfPath(path));
    if (room >= 0 && room < QFileInfo(path).size())
        return QCoreApplication::translate("ItemProcess", "The disk is too full to change these files:");
    return QCoreApplication::translate("ItemProcess",
        "These files could not be changed. They are damaged, or their format has no place for such data, as that of most "
        "films and of GIF:");
}

void ItemProcess::reportFailures(QWidget *parent, const QStringList &files)
{
    if (files.isEmpty())
        return;
    using Reasons = QMap<QString, QStringList>;
    const QPointer<QWidget> window = parent;
    const Reasons reasons = askDisk([=] {
        Reasons found;
        for (QString path : files) {
            const QString reason = failureText(path);
            found[reason].append(path);
        }
        return found;
    }).value_or(Reasons{ { QCoreApplication::translate("ItemProcess", "The disk doesn't answer:"), files } });
    QStringList parts;
    for (auto reason = reasons.begin(); reason != reasons.end(); ++reason)
        parts << reason.key() + "\n\n" + firstNames(reason.value());
    showMessage(window, QCoreApplication::translate("DlgIptc", "Error"), parts.join("\n\n"), QMessageBox::Critical);
}

static void tellOfFailures(const QPointer<ItemModel> &list, const QStringList &failed)
{
    if (list && !failed.isEmpty())
        emit list->writeFailed(failed);
}

static void rewriteSelectedFiles(const SelectionSource &source, const ItemProcess::FileWork &work)
{
    const QPointer<ItemModel> model = source.model();
    tellOfFailures(model,
        ItemProcess::rewriteFiles(
            model, source.rows(SelectionSource::Selected | SelectionSource::ToChange), work, true));
}

ItemProcess::Cleaned ItemProcess::cleanMetadata(const SelectionSource &source, int cleanFlags)
{
    QMutex mutex;
    Cleaned cleaned;
    rewriteSelectedFiles(source, [&](const QString &path) {
        const bool keepsProfile = (cleanFlags & ZOV_CLEAN_ICC) && colorsNeedProfile(readEmbeddedMetadata(path).blocks);
        const Written change = ::cleanMetadata(path, keepsProfile ? cleanFlags & ~ZOV_CLEAN_ICC : cleanFlags);
        const QMutexLocker lock(&mutex);
        if (change != Written::Failed) {
            cleaned.photos.append(path);
            cleaned.keptProfiles += keepsProfile;
        }
        return change;
    });
    return cleaned;
}

void ItemProcess::rebuildExifThumbnail(const SelectionSource &source)
{
    rewriteSelectedFiles(source, [](const QString &path) { return ::rebuildExifThumbnail(path); });
}

void ItemProcess::rotateExifThumbnail(const SelectionSource &source, int angle)
{
    rewriteSelectedFiles(source, [=](const QString &path) { return ::rotateExifThumbnail(path, angle); });
}

bool ItemProcess::setDescriptions(
    ItemModel *list, const QVector<int> &rows, const QString &description, const QString &comment, bool alsoXmp)
{
    const int codePage = MyThumbSettings::instance()->commentCodec;
    const QPointer<ItemModel> model = list;
    const auto write = [&](const QString &path, DescriptionFile &descriptions) {
        return writeDescription(path, description, comment, codePage, descriptions, alsoXmp);
    };
    const QStringList failed = rewriteDescribedFiles(list, rows, write);
    tellOfFailures(model, failed);
    return failed.isEmpty();
}

bool ItemProcess::writeFaces(
    ItemModel *list, const QVector<int> &rows, const QList<FaceChange> &changes, const QSize &size)
{
    const auto change = [&](XmpMetadata &xmp) { xmp.changeFaces(changes, size); };
    const MetadataUpdateOptions options = MyThumbSettings::instance()->metadataOptions;
    const QPointer<ItemModel> model = list;
    const QStringList failed
        = rewriteFiles(list, rows, [&](const QString &path) { return writeRegions(path, change, options); });
    tellOfFailures(model, failed);
    return failed.isEmpty();
}

// Holds copies of all that it needs: its rehearsal only reads, and is left behind when the disk doesn't answer.
using PictureChange = std::function<Written(const QString &path, Consent &consent)>;

static void changePictures(QWidget *parent, const SelectionSource &source, const PictureChange &change)
{
    const QPointer<ItemModel> model = source.model();
    const QPointer<QWidget> window = parent;
    const ItemSelection files = source.persistentSelection(SelectionSource::Selected | SelectionSource::ToChange);
    if (!model || files.isEmpty())
        return;
    const auto consent = std::make_shared<Consent>(files.size() > 1);
    const QStringList paths = files.filePaths();
    const QString text = QCoreApplication::translate("ItemProcess", "Looking at the files, please wait...");
    const auto rehearse = [=](LongWork &progress) {
        progress.count = paths.size();
        zovParallelTasks(paths.size(), QThread::idealThreadCount(), withSettings([&](int i) {
            if (!progress.stop)
                change(paths[i], *consent);
            ++progress.done;
        }));
    };
    if (!waitForDisk(rehearse, Patience::UserDecides, text))
        return;
    // What can't follow a turn is only found on the way. Its files come again, once the user has agreed.
    for (QStringList waiting = paths; !waiting.isEmpty() && model; waiting = consent->takeWaitingFiles()) {
        const QStringList answered = consent->ask(window, waiting);
        const QSet<QString> agreed(answered.begin(), answered.end());
        QVector<int> rows;
        for (const ItemSelection::Item &file : files) {
            if (file.row() >= 0 && agreed.contains(file.filePath()))
                rows.append(file.row());
        }
        ItemProcess::rewriteFiles(
            model, rows, [&](const QString &path) { return change(path, *consent); }, true);
    }
    if (model) {
        // Backups were made, and the folder was not watched.
        model->checkContentOfCurrent();
        model->restartLoading();
    }
    consent->showWarnings(window);
}

void ItemProcess::losslessCrop(QWidget *parent, const SelectionSource &source, const QRect &rect, bool backup)
{
    const TurnOptions options(backup);
    changePictures(parent, source,
        [=](const QString &path, Consent &consent) { return cropLosslessly(path, rect, options, consent); });
}

void ItemProcess::losslessTransformation(QWidget *parent, const SelectionSource &source, int type, bool backup)
{
    static const QVector<int> codes = { ZOV_JPEG_ROTATE_90, ZOV_JPEG_ROTATE_270, ZOV_JPEG_ROTATE_180, ZOV_JPEG_UPRIGHT,
        ZOV_JPEG_NONE, ZOV_JPEG_FLIP_HORIZONTAL, ZOV_JPEG_FLIP_VERTICAL };
    const TurnOptions options(backup);
    platform::trace("===> losslessTransformation\n");
    changePictures(parent, source, [=, code = codes.value(type)](const QString &path, Consent &consent) {
        return transformLosslessly(path, code, options, consent);
    });
    platform::trace("===> losslessTransformation ok\n");
}

void ItemProcess::losslessOnThumbView(QWidget *parent, const SelectionSource &source, int angle, bool backup)
{
    const TurnOptions options(backup);
    changePictures(
        parent, source, [=](const QString &path, Consent &consent) { return turnFile(path, angle, options, consent); });
}

bool ItemProcess::confirmMetadataLoss(QWidget *parent, uint losses)
{
    const Consent::Question question = questionOfMetadataLoss(losses);
    return question.text.isEmpty() || Consent::ask(parent, question);
}

static int savePages(const QString &source, const QString &target, int pages, const LoadParams &params,
    const SaveSettings &settings, int format)
{
    ZOV_SAVE_PARAMS saveParams;
    settings.toZovSaveOptionsEx(&saveParams, format, ZOV_RGB, 0);
    void *file = ZOV::beginMultiPage(target, platform::WriteAs::newFile(), pages, &saveParams);
    int status = file ? ZOV_OK : ZOV_CANNOT_CREATE;
    for (int page = 0; page < pages && !status; ++page) {
        Bitmap image;
        status = image.load(source, params, nullptr, page);
        if (status)
            break;
        settings.toZovSaveOptionsEx(&saveParams, format, image.type(), 0);
        status = ZOV::addPage(file, image.zovBitmap(), &saveParams);
    }
    if (!status)
        return zovMultiPageEnd(file);
    zovMultiPageCancel(file);
    return status;
}

// Answers a status, and what the new file lacks.
static int convertFile(const QString &source, const QString &target, int format, const LoadParams &params,
    const SaveSettings &settings, uint *losses)
{
    Bitmap image;
    ZovFileInfo file;
    if (int status = image.load(source, params, &file))
        return status;
    ZOV_SAVE_PARAMS saveParams;
    settings.toZovSaveOptionsEx(&saveParams, format, image.type(), file.info.jpegQuality);
    // Recoding is what was asked for.
    *losses = Loss::of(file, image.zovBitmap(), saveParams) & ~uint(Loss::Quality | Loss::Unknown);
    const bool hasPages = (*losses & Loss::Pages) && !(*losses & Loss::Layers) && zovFormatIsMultiPage(format);
    if (!hasPages)
        return ZOV::save(target, platform::WriteAs::newFile(), image.zovBitmap(), &saveParams);
    *losses &= ~uint(Loss::Pages);
    return savePages(source, target, file.info.imageCount, params, settings, format);
}

void ItemProcess::convertInto(QWidget *parent, const SelectionSource &source, int targetKind)
{
    static const QVector<int> formats = { KnownFormat::Jpeg, KnownFormat::Png, KnownFormat::Tiff, KnownFormat::Bmp,
        KnownFormat::WebP, KnownFormat::Heic, KnownFormat::Avif, KnownFormat::JpegXl };
    const int format = knownFormatIndex(formats.value(targetKind, KnownFormat::Jpeg));
    const QPointer<ItemModel> model = source.model();
    if (!model || !zovFormatIsWritable(format))
        return;
    const QString extension = QString::fromLatin1(zovGetFormatDefaultExtension(format));
    const SaveSettings saveSettings = LoadOptions::instance()->saveSettings;
    LoadParams params;
    params.zovParams.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA;
    params.resetOrientationTag = true;

    const QVector<int> rows = source.rows(SelectionSource::Selected | SelectionSource::ToChange);
    if (rows.isEmpty())
        return;
    QStringList reduced;
    const QStringList failed = rewriteFiles(model, rows, [&](const QString &path) {
        const QString name = fileNameOfPath(path);
        QString newFile;
        uint losses = 0;
        const int status = ZOV::saveUnderFreeName(
            [&] { return numberedFileName(folderOfPath(path), name.left(name.lastIndexOf('.')), extension); },
            [&](const QString &target) {
                newFile = target;
                return convertFile(path, target, format, params, saveSettings, &losses);
            });
        // A file that is no picture is passed over. One that can't be read is named, lest it be deleted with the rest.
        if (status != ZOV_OK)
            return FileTypeManager::instance()->is(name, FileTypeManager::Image) ? Written::Failed : Written::Nothing;
        letSidecarFollowCopy(newFile);
        giveMarksToCopy(path, newFile);
        if (losses)
            reduced.append(name + ": " + Loss::names(losses));
        return Written::Nothing;
    });
    if (!model)
        return;
    QStringList messages;
    if (!failed.isEmpty()) {
        messages.append(
            QCoreApplication::translate("ItemProcess", "%n file(s) could not be converted:", nullptr, failed.size())
            + "\n\n" + firstNames(failed));
    }
    if (!reduced.isEmpty()) {
        messages.prepend(QCoreApplication::translate(
                             "ItemProcess", "%n new file(s) lack something of the original:", nullptr, reduced.size())
            + "\n\n" + firstNames(reduced));
    }
    if (!messages.isEmpty())
        showMessage(parent, QCoreApplication::translate("ItemProcess", "Problem"), messages.join("\n\n"));
}
