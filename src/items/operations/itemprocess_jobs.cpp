// The commands of ItemProcess that run on a worker.
#include "items/operations/itemprocess.h"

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
#include "items/operations/progresssignalobject1.h"
#include "widgets/threadprogress.h"

#include <QFutureWatcher>
#include <QMessageBox>
#include <QProgressBar>
#include <QtConcurrentRun>

static const int namesInMessage = 10;

namespace {

// The worker has a copy of the record, since the window goes on painting the real one.
struct JobItem {
    QPersistentModelIndex index;
    std::unique_ptr<ItemData> copy;
    bool done = false;
    bool failed = false;
};

using FileWork = std::function<bool(ItemData &)>;

} // namespace

static void workThrough(QWidget *parent, std::vector<JobItem> &items, const FileWork &work)
{
    const QPointer<MyProgressThreadDialog> dialog = new MyProgressThreadDialog(parent, QString());
    dialog->cancelButton->setText(QCoreApplication::translate("ItemProcess", "&Stop"));
    dialog->cancelButton->show();
    dialog->onProgressStarted(int(items.size()));

    ProgressSignalObject1 progress;
    QFutureWatcher<void> watcher;
    QObject::connect(&progress, &ProgressSignalObject1::progressTextChanged, dialog->detailLabel, &QLabel::setText);
    QObject::connect(
        &progress, &ProgressSignalObject1::progressValueChanged, dialog->progressBar, &QProgressBar::setValue);
    QObject::connect(dialog, &QDialog::rejected, &progress, [&] { progress.stop = true; });
    QObject::connect(&watcher, &QFutureWatcherBase::finished, dialog, &QDialog::accept);
    watcher.setFuture(QtConcurrent::run([&] {
        for (size_t i = 0; i < items.size() && !progress.stop; ++i) {
            emit progress.progressTextChanged(items[i].copy->fileName());
            items[i].failed = !work(*items[i].copy);
            items[i].done = true;
            emit progress.progressValueChanged(int(i) + 1);
        }
    }));
    dialog->exec();
    progress.stop = true;
    watcher.waitForFinished();
    delete dialog;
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

static void rewriteFiles(QWidget *parent, QPointer<ItemModel> model, const QVector<int> &rows, const FileWork &work)
{
    if (!model || rows.isEmpty())
        return;
    model->stopLoading(true);
    std::vector<JobItem> items = jobItems(model, rows);
    model->emitBeginChangeItems();
    workThrough(parent, items, work);
    if (!model)
        return;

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
    if (const QStringList failed = failedFiles(items); !failed.isEmpty())
        emit model->writeFailed(failed);
}

static void rewriteSelectedFiles(QWidget *parent, const SelectionSource &source, const FileWork &work)
{
    rewriteFiles(parent, source.model(), source.rows(SelectionSource::Selected), work);
}

void ItemProcess::cleanMetadata(QWidget *parent, const SelectionSource &source, int cleanFlags)
{
    rewriteSelectedFiles(parent, source, [=](ItemData &item) { return item.cleanMetadata(cleanFlags); });
}

void ItemProcess::rebuildExifThumbnail(QWidget *parent, const SelectionSource &source)
{
    rewriteSelectedFiles(parent, source, [](ItemData &item) { return item.rebuildExifThumbnail(); });
}

void ItemProcess::rotateExifThumbnail(QWidget *parent, const SelectionSource &source, int angle)
{
    rewriteSelectedFiles(parent, source, [=](ItemData &item) { return item.rotateExifThumbnail(angle); });
}

void ItemProcess::setDescriptionAll(QWidget *parent, ItemModel *model, const QVector<int> &rows,
    const QString &description, const QString &comment, bool alsoXmp)
{
    DescriptionFile descriptions;
    const int codePage = MyThumbSettings::instance()->commentCodec;
    const QPointer<ItemModel> alive = model;
    QStringList described;
    rewriteFiles(parent, model, rows, [&](ItemData &item) {
        described.append(item.filePath());
        return item.setDescription(description, comment, codePage, descriptions, alsoXmp);
    });
    if (!descriptions.save() && alive)
        emit alive->writeFailed(described);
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
    void *file = ZOV::beginMultiPage(target, pages, &saveParams);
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
        return ZOV::save(target, image.zovBitmap(), &saveParams);
    *losses &= ~uint(Loss::Pages);
    return savePages(source, target, file.info.imageCount, params, settings, format);
}

static QString listed(const QStringList &lines)
{
    return "\n\n" + lines.mid(0, namesInMessage).join('\n') + (lines.size() > namesInMessage ? "\n..." : "");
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
    workThrough(parent, items, [&](ItemData &item) {
        const QString target = convertTargetName(item.folderPath(), item.info()->completeBaseName(), extension);
        uint losses = 0;
        // A file that is no picture is passed over. One that can't be read is named, lest it be deleted with the rest.
        if (target.isEmpty() || convertFile(item.filePath(), target, format, params, saveSettings, &losses) != ZOV_OK)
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
            + listed(failed));
    }
    if (!reduced.isEmpty()) {
        messages.prepend(QCoreApplication::translate("ItemProcess", "%n new file(s) lack something of the original:",
                             nullptr, reduced.size())
            + listed(reduced));
    }
    if (!messages.isEmpty())
        QMessageBox::warning(parent, QCoreApplication::translate("ItemProcess", "Problem"), messages.join("\n\n"));
}
