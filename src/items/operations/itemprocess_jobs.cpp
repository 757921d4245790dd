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
    workThrough(parent, items, [&](ItemData &item) {
        Bitmap image;
        const QString target = convertTargetName(item.folderPath(), item.info()->completeBaseName(), extension);
        // A file that is no picture is passed over. One that can't be read is named, lest it be deleted with the rest.
        if (image.load(item.filePath(), params, nullptr) != 0)
            return !FileTypeManager::instance()->is(item.fileName(), FileTypeManager::Image);
        return !target.isEmpty() && ZOV::saveWithSettings(target, image.zovBitmap(), format, saveSettings) == 0;
    });
    if (!model)
        return;
    model->restartLoading();
    if (const QStringList failed = failedFiles(items); !failed.isEmpty()) {
        QMessageBox::warning(parent, QCoreApplication::translate("ItemProcess", "Problem"),
            QCoreApplication::translate("ItemProcess", "%n file(s) could not be converted:", nullptr, failed.size())
                + "\n\n" + failed.mid(0, namesInMessage).join('\n'));
    }
}
