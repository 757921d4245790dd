/*
 * Leads the user through the four transfers. Each command settles the file name first, then asks
 * whether to replace the file or to start the import, runs a local worker behind a progress
 * display, and reports a failure. The import workers write to the catalog directly, so the
 * category model is updated afterwards. The catalog import also stops the item models while it
 * works, and reloads them before they go on.
 */
#include "items/maintenance/catalogtransfer.h"

#include "core/autocorrectmanager.h"
#include "core/pathparts.h"
#include "core/settingshelper.h"
#include "items/categories/categorymanager.h"
#include "items/maintenance/catalogfiles.h"
#include "items/maintenance/categoryfiles.h"
#include "items/model/itemmodelmanager.h"
#include "ui_dlgexportcatalog.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"

#include <QFileDialog>
#include <QMessageBox>
#include <QPointer>

namespace {

// The free functions below also use this class, as the context of their translations.
class DlgExportCatalog {
    Q_DECLARE_TR_FUNCTIONS(DlgExportCatalog)

public:
    // The file's name; empty when the user cancels.
    static QString getOptions(QWidget *parent, bool &withRatingLabel, bool &allFiles);
};

} // namespace

// The filters are bare patterns such as "*.xml".
static QString askForExportFile(QWidget *parent, const QString &start, const QString &filters)
{
    QString filter;
    // Qt must not ask about replacing here, because the name may still lack its extension.
    // mayExportTo() asks about the final name.
    const QString name = QFileDialog::getSaveFileName(parent, DlgExportCatalog::tr("Categories file"),
        answeringPlace(start), filters, &filter, QFileDialog::DontConfirmOverwrite);
    if (name.isEmpty() || fileNameOfPath(name).contains('.'))
        return name;
    // "photos" with the filter "*.xml" becomes "photos.xml". A name that has a dot, such as
    // "trip.2020", was returned unchanged above. If the filter is neither txt nor xml, the result
    // is JSON.
    const QString extension = filter.contains("txt") ? ".txt" : filter.contains("xml") ? ".xml" : ".json";
    return name + extension;
}

static QString askForImportFile(QWidget *parent, const QString &filter)
{
    const QString name = chooseOpenFile(parent, DlgExportCatalog::tr("Categories file"), {}, filter);
    if (name.isEmpty())
        return {};
    const auto answer = askUser(parent, DlgExportCatalog::tr("Import"),
        DlgExportCatalog::tr("Are you sure that you want to start importing categories file?"),
        QMessageBox::Ok | QMessageBox::Cancel);
    return answer == QMessageBox::Ok ? name : QString();
}

static const char exportFilters[] = "*.xml;;*.json";

QString DlgExportCatalog::getOptions(QWidget *parent, bool &withRatingLabel, bool &allFiles)
{
    // The parent may be destroyed while exec() runs, and takes the dialog and its fields with it.
    // The pointer is then null, which is why it is tested before the fields are read.
    QPointer<QDialog> dialog = new QDialog(parent);
    Ui::DlgExportCatalog ui;
    ui.setupUi(dialog);
    QObject::connect(ui.pbFilename, &QPushButton::clicked, dialog, [&] {
        const QString name = askForExportFile(dialog, ui.leFilename->text(), exportFilters);
        if (!name.isEmpty())
            ui.leFilename->setText(name);
    });

    SettingsHelper helper("CatalogExport");
    helper.addPair({ ui.leFilename, "filename" });
    helper.addPair({ ui.cbAll, "all", true });
    helper.addPair({ ui.cbRating, "rating", true });
    restoreDialogState(helper, nullptr);

    QString name;
    if (dialog->exec() == QDialog::Accepted && dialog) {
        name = withHomeFolder(ui.leFilename->text().trimmed());
        // A relative name would depend on the program's current folder, so the user is asked for
        // the place. Cancelling that leaves the name empty and ends the export.
        if (!name.isEmpty() && QDir::isRelativePath(name))
            name = askForExportFile(parent, name, exportFilters);
        if (!name.isEmpty() && !fileNameOfPath(name).contains('.'))
            name += ".xml"; // which alone can be imported
    }
    // Only a complete name is remembered. After a cancel the stored settings and the caller's two
    // options stay as they were.
    if (!name.isEmpty() && dialog) {
        ui.leFilename->setText(name);
        saveDialogState(helper);
        withRatingLabel = ui.cbRating->isChecked();
        allFiles = ui.cbAll->isChecked();
    }
    // Deleting is harmless when the dialog went with its parent, since the pointer is null then.
    delete dialog;
    return name;
}

// Only now the name is complete. It may have been typed, or be that of the last time.
static bool mayExportTo(const QString &path, QWidget *parent)
{
    return !path.isEmpty() && mayReplace(parent, DlgExportCatalog::tr("Export"), path);
}

// succeeded must be a reference: the process sets it while it runs, after the arguments were
// passed, and a copy would still hold the old value.
static void runExport(QThread *process, const bool &succeeded, const QString &path, QWidget *parent)
{
    execProcessWithProgress(process, true, parent, DlgExportCatalog::tr("Exporting categories file, please wait..."));
    if (!succeeded)
        showMessage(parent, DlgExportCatalog::tr("Export"),
            DlgExportCatalog::tr("The file \"%1\" could not be written.").arg(path));
}

static void noteImport(bool succeeded, const QString &path, QWidget *parent)
{
    // Updated after a failure too, because part of the file may have been stored before it.
    CategoryManager::instance()->updateModel();
    if (!succeeded)
        showMessage(parent, DlgExportCatalog::tr("Import"),
            DlgExportCatalog::tr("The file \"%1\" could not be read, or not to its end.").arg(path));
}

static QString textWhileImporting()
{
    return DlgExportCatalog::tr("Importing categories file, please wait...");
}

void runCategoriesExport(QWidget *parent)
{
    const QString path = askForExportFile(parent, {}, "*.txt;;*.xml;;*.json");
    if (!mayExportTo(path, parent))
        return;
    MyExportCategoriesProcess process(path);
    runExport(&process, process.succeeded, path, parent);
}

void runCategoriesImport(QWidget *parent)
{
    const QString path = askForImportFile(parent, "*.txt");
    if (path.isEmpty())
        return;
    MyImportCategoriesProcess process(path);
    execProcessWithProgress(&process, true, parent, textWhileImporting());
    noteImport(process.succeeded, path, parent);
    // A file without corrections leaves the user's present entries alone.
    if (!process.corrections.isEmpty())
        AutoCorrectManager::instance()->setEntries(process.corrections);
}

void runCatalogExport(QWidget *parent)
{
    bool withRatingLabel = false, allFiles = false;
    const QString path = DlgExportCatalog::getOptions(parent, withRatingLabel, allFiles);
    if (!mayExportTo(path, parent))
        return;
    MyExportCatalogProcess process(path, withRatingLabel, allFiles);
    runExport(&process, process.succeeded, path, parent);
}

void runCatalogImport(QWidget *parent)
{
    const QString path = askForImportFile(parent, "*.xml");
    if (path.isEmpty())
        return;
    // The item models rest while the catalog changes under them. Every way out after this line
    // must pass resumeAll().
    ItemModelManager::instance()->stopAll(nullptr);
    // Who stops it keeps what has been imported.
    const auto outcome = askDiskForMany(textWhileImporting(), MyImportCatalogProcess(path));
    // No outcome means that the user stopped the import, which is not reported as an error.
    noteImport(!outcome || outcome->succeeded, path, parent);
    emit CategoryManager::instance()->albumsChanged();
    // Reloading comes before resuming, so that the models do not go on with the entries from
    // before the import.
    ItemModelManager::instance()->reloadCatalogEntries();
    ItemModelManager::instance()->resumeAll(nullptr);
    if (outcome && outcome->missingFiles > 0)
        showMessage(parent, DlgExportCatalog::tr("Import"),
            DlgExportCatalog::tr(
                "%n file(s) of the list were not found and have been left out.", nullptr, outcome->missingFiles),
            QMessageBox::Information);
}
