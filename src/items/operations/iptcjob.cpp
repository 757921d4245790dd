#include "items/operations/iptcjob.h"

#include "core/appsettings.h"
#include "items/model/itemdata.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/progresssignalobject1.h"

#include <QFutureWatcher>
#include <QProgressDialog>
#include <QtConcurrentRun>

static void showError(QWidget *parent, const QString &text)
{
    QMessageBox::critical(parent, QCoreApplication::translate("DlgIptc", "Error"), text);
}

// Answers how many files failed.
static int runUnderProgress(QWidget *parent, std::list<ItemData> &items, const setIPTCStruct &job)
{
    QPointer<QProgressDialog> dialog = new QProgressDialog(QString(), "&Stop", 0, int(items.size()), parent);
    dialog->setWindowModality(Qt::WindowModal);
    ProgressSignalObject1 progress;
    QObject::connect(&progress, &ProgressSignalObject1::progressTextChanged, dialog, &QProgressDialog::setLabelText);
    QObject::connect(&progress, &ProgressSignalObject1::progressValueChanged, dialog, &QProgressDialog::setValue);

    QFutureWatcher<int> watcher;
    QObject::connect(&watcher, &QFutureWatcherBase::finished, dialog, &QDialog::accept);
    watcher.setFuture(QtConcurrent::run([&] { return job(items, &progress); }));
    dialog->exec();
    progress.stop = true;
    const int failed = watcher.result();
    delete dialog;
    return failed;
}

// Answers the rows, which may have moved meanwhile.
static QVector<int> takeOverResults(ItemModel *model, const std::list<ItemData> &copies)
{
    QVector<int> rows;
    for (const ItemData &copy : copies) {
        const int row = model->findRow(copy.filePath());
        if (ItemData *item = model->itemAt(row)) {
            item->takeChangesFrom(copy);
            model->itemChangedAt(row);
            rows.append(row);
        }
    }
    return rows;
}

int setIPTCStruct::operator()(std::list<ItemData> &items, ProgressSignalObject1 *progress) const
{
    int failed = 0, index = 0;
    for (auto item = items.begin(); item != items.end() && !progress->stop; ++item) {
        emit progress->progressTextChanged(item->fileName());
        if (!writeIptcToItemData(*item, fields, options))
            ++failed;
        emit progress->progressValueChanged(index++);
    }
    return failed;
}

bool runIptcJob(QWidget *parent, ItemModel *model, const QVector<int> &rows, const setIPTCStruct &job)
{
    std::list<ItemData> copies;
    for (int row : rows) {
        if (const ItemData *item = model->itemAt(row))
            copies.emplace_back(*item);
    }
    const QPointer<QWidget> window = parent;
    const QPointer<ItemModel> list = model;
    model->stopLoading(true);
    model->emitBeginChangeItems();
    const int failed = runUnderProgress(parent, copies, job);

    if (list) {
        list->refreshRows(takeOverResults(list, copies));
        list->startLoading();
    }
    if (failed) {
        showError(window,
            QCoreApplication::translate("DlgIptc",
                "An error has occurred during processing. \nPlease make sure that files are not read-only!"));
    }
    return failed == 0;
}

bool applyIptcTemplateToSelection(QWidget *parent, const SelectionSource &source, const QString &templatePath)
{
    const QVector<int> rows = source.rows(SelectionSource::Selected);
    if (rows.isEmpty())
        return true;
    setIPTCStruct job;
    if (!job.fields.loadTemplate(templatePath)) {
        showError(
            parent, QCoreApplication::translate("DlgIptc", "The template \"%1\" cannot be read.").arg(templatePath));
        return false;
    }
    const AppSettings *settings = AppSettings::instance();
    job.options.mode = settings->settings().value("Iptc/mode", IptcAndXmp).toInt();
    job.options.keepDate = settings->metaKeepDate;
    job.options.flags = IptcWriteOptions::AddToLists | IptcWriteOptions::KeepWhereNewIsEmpty;

    const QPointer<ItemModel> model = source.model();
    model->suspendLoading(true);
    const bool written = runIptcJob(parent, model, rows, job);
    if (model) {
        model->suspendLoading(false);
        model->updateCatalogCategoriesOfRows(rows);
    }
    return written;
}
