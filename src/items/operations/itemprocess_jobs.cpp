// The commands of ItemProcess that run on a worker.
#include "items/operations/itemprocess.h"

#include "core/displaytext.h"
#include "core/filenames.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/bitmap.h"
#include "image/loadoptions.h"
#include "image/loadparams.h"
#include "image/losses.h"
#include "image/zovfrontend.h"
#include "items/model/itemmodel.h"
#include "metadata/icc/colorprofile.h"
#include "metadata/writing/metadatatarget.h"
#include "widgets/longwork.h"

#include <QMessageBox>
#include <QThread>

namespace {

// The worker has a copy of the record, since the window goes on painting the real one.
struct JobItem {
    QPersistentModelIndex index;
    std::unique_ptr<ItemData> copy;
    bool done = false;
    bool failed = false;
};

} // namespace

static void workThrough(std::vector<JobItem> &items, const ItemProcess::FileWork &work, int threadCount = 1)
{
    runLongWork(QCoreApplication::translate("ItemProcess", "Changing files, please wait..."), [&](LongWork &progress) {
        progress.count = int(items.size());
        std::atomic<size_t> next{ 0 };
        const auto workOn = [&] {
            for (size_t i = next++; i < items.size() && !progress.stop; i = next++) {
                items[i].failed = !work(*items[i].copy);
                items[i].done = true;
                ++progress.done;
            }
        };
        std::vector<std::unique_ptr<QThread>> helpers;
        while (int(helpers.size()) < threadCount - 1) {
            helpers.emplace_back(QThread::create(workOn));
            helpers.back()->start();
        }
        workOn();
        for (const auto &helper : helpers)
            helper->wait();
    });
}

static QStringList failedFiles(const std::vector<JobItem> &items)
{
    QStringList files;
    for (const JobItem &item : items) {
        if (item.failed)
            files.append(item.copy->filePath());
    }
    return files;
}

static std::vector<JobItem> jobItems(const ItemModel *model, const QVector<int> &rows)
{
    std::vector<JobItem> items;
    for (int row : rows) {
        if (const ItemData *item = model->itemAt(row); item && item->isRenamable())
            items.push_back({ model->index(row), std::make_unique<ItemData>(*item) });
    }
    return items;
}

QStringList ItemProcess::rewriteFiles(
    ItemModel *list, const QVector<int> &rows, const FileWork &work, bool severalAtOnce)
{
    const QPointer<ItemModel> model = list;
    if (!model || rows.isEmpty())
        return {};
    model->stopLoading(true);
    std::vector<JobItem> items = jobItems(model, rows);
    model->emitBeginChangeItems();
    // Most of the time goes into waiting for the disk.
    constexpr int mostThreads = 4;
    workThrough(items, work, severalAtOnce ? qBound(1, int(items.size()), mostThreads) : 1);
    if (!model)
        return failedFiles(items);

    model->stopLoading();
    QVector<int> changedRows;
    for (const JobItem &item : items) {
        if (!item.done || !item.index.isValid())
            continue;
        changedRows.append(item.index.row());
        model->itemAt(item.index.row())->takeChangesFrom(*item.copy);
        model->itemChangedAt(item.index.row());
    }
    model->refreshRows(changedRows);
    model->emitFileChanged(changedRows);
    model->restartLoading();
    return failedFiles(items);
}

void ItemProcess::reportFailures(QWidget *parent, const QStringList &files)
{
    if (files.isEmpty())
        return;
    const QString text = QCoreApplication::translate(
        "DlgIptc", "An error has occurred during processing. \nPlease make sure that files are not read-only!");
    QMessageBox::critical(parent, QCoreApplication::translate("DlgIptc", "Error"), text + "\n\n" + firstNames(files));
}

static void rewriteSelectedFiles(const SelectionSource &source, const ItemProcess::FileWork &work)
{
    const QPointer<ItemModel> model = source.model();
    const QStringList failed = ItemProcess::rewriteFiles(
        model, source.rows(SelectionSource::Selected | SelectionSource::WithoutSidecars), work);
    if (model && !failed.isEmpty())
        emit model->writeFailed(failed);
}

int ItemProcess::cleanMetadata(const SelectionSource &source, int cleanFlags)
{
    int keptProfiles = 0;
    rewriteSelectedFiles(source, [&](ItemData &item) {
        const bool keepsProfile
            = (cleanFlags & ZOV_CLEAN_ICC) && colorsNeedProfile(readEmbeddedMetadata(item.filePath()).blocks);
        const bool cleaned = item.cleanMetadata(keepsProfile ? cleanFlags & ~ZOV_CLEAN_ICC : cleanFlags);
        keptProfiles += cleaned && keepsProfile;
        return cleaned;
    });
    return keptProfiles;
}

void ItemProcess::rebuildExifThumbnail(const SelectionSource &source)
{
    rewriteSelectedFiles(source, [](ItemData &item) { return item.rebuildExifThumbnail(); });
}

void ItemProcess::rotateExifThumbnail(const SelectionSource &source, int angle)
{
    rewriteSelectedFiles(source, [=](ItemData &item) { return item.rotateExifThumbnail(angle); });
}

void ItemProcess::setDescriptionAll(
    ItemModel *model, const QVector<int> &rows, const QString &description, const QString &comment, bool alsoXmp)
{
    DescriptionFile descriptions;
    const int codePage = MyThumbSettings::instance()->commentCodec;
    const QPointer<ItemModel> alive = model;
    QStringList described;
    QStringList failed = rewriteFiles(model, rows, [&](ItemData &item) {
        described.append(item.filePath());
        return item.setDescription(description, comment, codePage, descriptions, alsoXmp);
    });
    if (!descriptions.save())
        failed = described;
    if (alive && !failed.isEmpty())
        emit alive->writeFailed(failed);
}

QString ItemProcess::convertTargetName(const QString &folder, const QString &baseName, const QString &extension)
{
    QString path = folder + baseName + '.' + extension;
    for (int number = 1; isNameTaken(path); ++number) {
        if (number > 9998)
            return {};
        path = QStringLiteral("%1%2_%3.%4").arg(folder, baseName, QString::number(number), extension);
    }
    return path;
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
    *losses = Loss::of(file, image.zovBitmap(), saveParams) & ~uint(Loss::Quality);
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

    std::vector<JobItem> items = jobItems(model, source.rows(SelectionSource::Selected));
    if (items.empty())
        return;
    model->stopLoading();
    QStringList reduced;
    workThrough(items, [&](ItemData &item) {
        uint losses = 0;
        const int status = ZOV::saveUnderFreeName(
            [&] { return convertTargetName(item.folderPath(), item.info()->completeBaseName(), extension); },
            [&](const QString &target) {
                return convertFile(item.filePath(), target, format, params, saveSettings, &losses);
            });
        // A file that is no picture is passed over. One that can't be read is named, lest it be deleted with the rest.
        if (status != ZOV_OK)
            return !FileTypeManager::instance()->is(item.fileName(), FileTypeManager::Image);
        if (losses)
            reduced.append(item.fileName() + ": " + Loss::names(losses));
        return true;
    });
    if (!model)
        return;
    model->restartLoading();
    QStringList messages;
    if (const QStringList failed = failedFiles(items); !failed.isEmpty()) {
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
        QMessageBox::warning(parent, QCoreApplication::translate("ItemProcess", "Problem"), messages.join("\n\n"));
}
