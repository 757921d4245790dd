// The commands of ItemProcess that run on a worker.
#include "browser/model/itemprocess.h"

#include "app/core/filenames.h"
#include "app/core/knownformats.h"
#include "app/core/mythumbsettings.h"
#include "app/widgets/threadprogress.h"
#include "browser/folders/descriptionfile.h"
#include "browser/model/itemmodel.h"
#include "browser/model/progresssignalobject1.h"
#include "image/bitmap.h"
#include "image/loadoptions.h"
#include "image/loadparams.h"
#include "image/zovfrontend.h"

#include <QFutureWatcher>
#include <QProgressBar>
#include <QtConcurrentRun>

namespace {

// The worker has a copy of the record, since the window goes on painting the real one.
struct JobItem {
    // Follows its row when the model moves rows, and turns invalid when the row is removed.
    QPersistentModelIndex index;
    std::unique_ptr<ItemData> copy;
    // Written by the worker once the work on this item has returned; the GUI thread reads it only
    // after the worker has ended.
    bool done = false;
};

using FileWork = std::function<void(ItemData &)>;

} // namespace

// Runs the work on a pool thread, one item after another, while the dialog's own event loop keeps
// the window alive. It returns only after the worker has ended, so callers may capture their
// locals by reference.
static void workThrough(QWidget *parent, std::vector<JobItem> &items, const FileWork &work)
{
    // The parent may delete the dialog while exec() runs; the pointer is then null and the delete
    // at the end does nothing.
    const QPointer<MyProgressThreadDialog> dialog = new MyProgressThreadDialog(parent, QString());
    dialog->cancelButton->setText(QCoreApplication::translate("ItemProcess", "&Stop"));
    dialog->cancelButton->show();
    dialog->onProgressStarted(int(items.size()));

    // Lives in the GUI thread. Signals that the worker emits reach the label and the bar through
    // the event queue, so no widget is touched from the worker.
    ProgressSignalObject1 progress;
    QFutureWatcher<void> watcher;
    QObject::connect(&progress, &ProgressSignalObject1::progressTextChanged, dialog->detailLabel, &QLabel::setText);
    QObject::connect(
        &progress, &ProgressSignalObject1::progressValueChanged, dialog->progressBar, &QProgressBar::setValue);
    // The flag is looked at between items only, so the file in work is still finished.
    QObject::connect(dialog, &QDialog::rejected, &progress, [&] { progress.stop = true; });
    // Connected before setFuture(), so the end cannot be missed. The signal is delivered by the
    // event loop, so even a job that ends before exec() closes the dialog.
    QObject::connect(&watcher, &QFutureWatcherBase::finished, dialog, &QDialog::accept);
    watcher.setFuture(QtConcurrent::run([&] {
        for (size_t i = 0; i < items.size() && !progress.stop; ++i) {
            emit progress.progressTextChanged(items[i].copy->fileName());
            work(*items[i].copy);
            items[i].done = true;
            emit progress.progressValueChanged(int(i) + 1);
        }
    }));
    dialog->exec();
    // The dialog may have closed before the work was done. The worker uses items, work and
    // progress by reference, so it must end before this function does.
    progress.stop = true;
    watcher.waitForFinished();
    delete dialog;
}

// Copies the records, lets the worker change the copies and takes the changes back in the GUI
// thread. Without a model or rows nothing happens, and no dialog appears. changesItems is false
// for work that leaves the listed files as they are.
static void runJob(
    QWidget *parent, QPointer<ItemModel> model, const QVector<int> &rows, bool changesItems, const FileWork &work)
{
    if (!model || rows.isEmpty())
        return;
    model->stopLoading(changesItems);
    std::vector<JobItem> items;
    for (int row : rows) {
        // Rows without a record and items that cannot be renamed are left out without a message.
        if (const ItemData *item = model->itemAt(row); item && item->isRenamable())
            items.push_back({ model->index(row), std::make_unique<ItemData>(*item) });
    }
    model->emitBeginChangeItems();
    workThrough(parent, items, work);
    // The dialog ran an event loop, in which the model may have been deleted.
    if (!model)
        return;

    model->stopLoading();
    QVector<int> changedRows;
    for (const JobItem &item : items) {
        // After a stop behind the second of five items, only the first two are taken back; the
        // copies of the others are dropped.
        if (!changesItems || !item.done || !item.index.isValid())
            continue;
        // The row is asked of the index again, because the number in rows may be out of date by
        // now.
        changedRows.append(item.index.row());
        model->itemAt(item.index.row())->takeChangesFrom(*item.copy);
        model->itemChangedAt(item.index.row());
    }
    model->refreshRows(changedRows);
    model->emitFileChanged(changedRows);
    model->restartLoading();
}

static void runJob(QWidget *parent, const SelectionSource &source, bool changesItems, const FileWork &work)
{
    runJob(parent, source.model(), source.rows(SelectionSource::Selected), changesItems, work);
}

void ItemProcess::cleanMetadata(QWidget *parent, const SelectionSource &source, int cleanFlags)
{
    runJob(parent, source, true, [=](ItemData &item) { item.cleanMetadata(cleanFlags); });
}

void ItemProcess::rebuildExifThumbnail(QWidget *parent, const SelectionSource &source)
{
    runJob(parent, source, true, [](ItemData &item) { item.rebuildExifThumbnail(); });
}

void ItemProcess::rotateExifThumbnail(QWidget *parent, const SelectionSource &source, int angle)
{
    runJob(parent, source, true, [=](ItemData &item) { item.rotateExifThumbnail(angle); });
}

void ItemProcess::setDescriptionAll(QWidget *parent, ItemModel *model, const QVector<int> &rows,
    const QString &description, const QString &comment, bool alsoXmp)
{
    // One object serves all items. It outlives the job, since runJob() waits for the worker.
    DescriptionFile descriptions;
    const int codePage = MyThumbSettings::instance()->commentCodec;
    runJob(parent, model, rows, true,
        [&](ItemData &item) { item.setDescription(description, comment, codePage, descriptions, alsoXmp); });
}

// The folder must end with "/", as the parts are simply joined. If "pic.jpg" is taken, "pic_1.jpg"
// follows, and so on up to "pic_9998.jpg"; when that is taken too, the result is empty.
QString ItemProcess::convertTargetName(const QString &folder, const QString &baseName, const QString &extension)
{
    QString path = folder + baseName + '.' + extension;
    for (int number = 1; isNameTaken(path); ++number) {
        if (number > 9998)
            return {};
        // One arg() call with all four texts replaces them in a single pass, so a "%1" within a
        // file name stays as it is.
        path = QStringLiteral("%1%2_%3.%4").arg(folder, baseName, QString::number(number), extension);
    }
    return path;
}

// Writes each selected picture as a new file beside its source. The records do not change, hence
// the false for changesItems.
void ItemProcess::convertInto(QWidget *parent, const SelectionSource &source, int targetKind)
{
    static const QVector<int> formats = { KnownFormat::Jpeg, KnownFormat::Png, KnownFormat::Tiff, KnownFormat::Bmp,
        KnownFormat::WebP, KnownFormat::Heic, KnownFormat::Avif, KnownFormat::JpegXl };
    // targetKind is a position in the list above, so the order there matters to callers; a
    // position outside it means JPEG.
    const int format = knownFormatIndex(formats.value(targetKind, KnownFormat::Jpeg));
    if (!zovFormatIsWritable(format))
        return;
    const QString extension = QString::fromLatin1(zovGetFormatDefaultExtension(format));
    // Copied before the job starts, so the worker does not read the shared options.
    const SaveSettings saveSettings = LoadOptions::instance()->saveSettings;
    LoadParams params;
    params.zovParams.flags |= ZOV_LOAD_COMMENT | ZOV_LOAD_INFO_TEXTS | ZOV_LOAD_METADATA;
    params.resetOrientationTag = true;

    runJob(parent, source, false, [&](ItemData &item) {
        Bitmap image;
        // The name is looked for right before saving. Thus "a.png" and "a.bmp" in one folder
        // become "a.jpg" and "a_1.jpg" once the first has been written.
        const QString target = convertTargetName(item.folderPath(), item.info()->completeBaseName(), extension);
        if (!target.isEmpty() && image.load(item.filePath(), params, nullptr) == 0)
            ZOV::saveWithSettings(target, image.zovBitmap(), format, saveSettings);
    });
}
