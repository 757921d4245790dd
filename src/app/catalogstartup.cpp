/*
 * Brings the catalog into use in two stages. prepareCatalog() runs first and blocks: it checks the
 * version, upgrades after a backup if need be, and may make the daily backup.
 * openCatalogInBackground() then opens the catalog on a worker thread, and once that has ended,
 * well or not, has broken batch renames finished on another. Their results are handled in the
 * window's thread.
 */
#include "app/catalogstartup.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/catalogsettings.h"
#include "core/displaytext.h"
#include "core/jobsettings.h"
#include "items/categories/categorykeywords.h"
#include "items/maintenance/catalogalarm.h"
#include "items/model/itemmodelmanager.h"
#include "items/operations/renamejournal.h"
#include "widgets/notice.h"
#include "widgets/theme/theme.h"
#include "widgets/threadprogress.h"

#include <QFutureWatcher>
#include <QtConcurrentRun>

namespace {

class CatalogStartup {
    // Texts are looked up in the translations under this context, so another name here would leave
    // them untranslated.
    Q_DECLARE_TR_FUNCTIONS(Lumora)

public:
    static bool checkVersion();
    static void makeDailyBackup();
    static void warnNotOpen(QWidget *window);
    static void finishRenames(QWidget *window);

private:
    static bool upgrade();
    static bool refuse(const QString &text);
};

// Blocks the caller behind a progress display. The jobs write to the caller's local variables by
// reference, so this must not return before the thread has ended.
void runWithProgress(const QString &text, const std::function<void()> &job)
{
    const std::unique_ptr<QThread> thread(QThread::create(withSettings(job)));
    execThreadWithProgress(thread.get(), nullptr, text);
}

// Answers false so that a caller can show the message and fail in one statement.
bool CatalogStartup::refuse(const QString &text)
{
    showMessage(nullptr, tr("Catalog"), text, QMessageBox::Critical);
    return false;
}

bool CatalogStartup::checkVersion()
{
    const int version = CDB::checkDatabaseVersion();
    // Only a usable version passes without a message, so only the other cases need the style this
    // early.
    if (version != CDB::UsableVersion)
        applyTheme(AppSettings::instance()->settings().value("Start/style").toInt()); // for the messages
    if (version == CDB::TooNew)
        return refuse(tr("Vistoria - Catalog has a more recent version number than the expected one"));
    // An upgrade decides the answer when one is needed. Any other version that gets this far is
    // accepted.
    return version != CDB::NeedsUpgrade || upgrade();
}

bool CatalogStartup::upgrade()
{
    // Settles only the thumbnails. There is no button to call off the upgrade, and any answer but
    // Yes drops them.
    const int answer = askUser(nullptr, tr("Catalog"),
        tr("Vistoria will upgrade the catalog. It may take a while. \n\nDo you want to keep the thumbnails?\n"
           " (If you choose YES, the upgrade process will be slow)"),
        QMessageBox::Yes | QMessageBox::No, QMessageBox::NoButton, QMessageBox::Warning);

    bool copied = false;
    runWithProgress(tr("Creating backup, please wait..."), [&] { copied = CDB::backupDatabaseFile(); });
    // The upgrade changes the catalog itself, so without a copy to go back to it doesn't start.
    if (!copied)
        return refuse(tr("Vistoria - No backup of the catalog could be made, so it has not been upgraded."));

    int error = 0;
    runWithProgress(tr("Upgrading catalog, please wait..."),
        [&] { error = CDB::instance()->upgradeDatabase(answer == QMessageBox::Yes); });
    return error == 0
        || refuse(tr("Vistoria - There is a problem to update catalog (Error: %1), please contact the developer.")
                      .arg(error));
}

void CatalogStartup::makeDailyBackup()
{
    const QString folder = AppSettings::instance()->catalogFolder();
    // The date in the name allows one backup a day; later starts on that day find the file and
    // skip the copy. The folder is joined without a separator, so it has to end with one.
    const QString backup = folder + QString("Lumora-%1.db").arg(QDate::currentDate().toString("yyyy_MM_dd"));
    if (!QFile::exists(backup) && QFile::exists(folder + "Lumora.db"))
        runWithProgress(tr("Creating backup, please wait..."), [&] { CDB::copyDatabaseTo(backup); });
}

void CatalogStartup::warnNotOpen(QWidget *window)
{
    showNotice(
        window, tr("Catalog problem"), tr("There is a problem to open catalog, check your settings or folder used!"));
}

// Batch renames of a program that was killed. The files may lie on a slow disk.
void CatalogStartup::finishRenames(QWidget *window)
{
    // The window owns the watcher and is the context of the connection, so nothing is called on a
    // window that is gone.
    auto *finishing = new QFutureWatcher<BrokenRenames>(window);
    QObject::connect(finishing, &QFutureWatcherBase::finished, window, [finishing, window] {
        finishing->deleteLater();
        // Runs even when no broken rename was found, but only after the renames have ended, when
        // files have their final names.
        finishKeywordsInFiles(window);
        const BrokenRenames renames = finishing->result();
        if (!renames.found)
            return;
        // The models are stopped while their catalog entries are read anew, since files may have
        // changed their names beneath them.
        ItemModelManager::instance()->stopAll(nullptr);
        ItemModelManager::instance()->reloadCatalogEntries();
        ItemModelManager::instance()->resumeAll(nullptr);
        if (!renames.leftFiles.isEmpty())
            showNotice(window, tr("Batch rename"),
                tr("The program was ended while it renamed files. %n file(s) did not get their new names:", nullptr,
                    renames.leftFiles.size())
                    + "\n\n" + firstNames(renames.leftFiles));
    });
    // Set after the connection is made, so that a job that ends at once is still noticed.
    finishing->setFuture(QtConcurrent::run(withSettings([] { return finishBrokenRenames(); })));
}

} // namespace

bool prepareCatalog()
{
    // Comes before the backup: a catalog that can't be used ends the preparation here.
    if (!CatalogStartup::checkVersion())
        return false;
    if (AppSettings::instance()->settings().value("Start/dbBackup", false).toBool())
        CatalogStartup::makeDailyBackup();
    return true;
}

void openCatalogInBackground(QWidget *window)
{
    auto *opening = new QFutureWatcher<bool>(window);
    QObject::connect(opening, &QFutureWatcherBase::finished, window, [opening, window] {
        opening->deleteLater();
        watchCatalogFailures(window);
        // Without a catalog in use, a failure to open it is no news for the user.
        if (catalogSettings().useCatalog && !opening->result())
            CatalogStartup::warnNotOpen(window);
        // Waits until the opening has ended, so that the two jobs don't run side by side.
        CatalogStartup::finishRenames(window);
    });
    opening->setFuture(QtConcurrent::run(withSettings([] { return CDB::instance()->isOpen; })));
}
