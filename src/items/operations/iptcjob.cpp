#include "items/operations/iptcjob.h"

#include "core/appsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/itemprocess.h"
#include "widgets/notice.h"

#include <QMessageBox>

#include <atomic>

bool runIptcJob(QWidget *parent, ItemModel *model, const QVector<int> &rows, const setIPTCStruct &job)
{
    const QPointer<QWidget> window = parent;
    std::atomic<int> begun{ 0 };
    const auto write = [&](const QString &path) {
        ++begun;
        return writeIptcFields(path, job.fields, job.options);
    };
    const QStringList failed = ItemProcess::rewriteFiles(model, rows, write, true);
    ItemProcess::reportFailures(window, failed);
    return failed.isEmpty() && begun == rows.size();
}

bool applyIptcTemplateToSelection(QWidget *parent, const SelectionSource &source, const QString &templatePath)
{
    const QVector<int> rows = source.rows(SelectionSource::Selected | SelectionSource::ToChange);
    if (rows.isEmpty())
        return true;
    setIPTCStruct job;
    if (!job.fields.loadTemplate(templatePath)) {
        showMessage(parent, QCoreApplication::translate("DlgIptc", "Error"),
            QCoreApplication::translate("DlgIptc", "The template \"%1\" cannot be read.").arg(templatePath),
            QMessageBox::Critical);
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
