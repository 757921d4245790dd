#include "browser/dbcheckprocess.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/catalogsettings.h"

#include <sqlite3.h>

DBCheckProcess::~DBCheckProcess()
{
    // An interrupt is lost when it comes before the statement has begun.
    while (isRunning()) {
        CDB::instance()->interrupt();
        wait(20);
    }
}

void DBCheckProcess::run()
{
    QString report;
    const int code = CDB::instance()->checkIntegrity(report);
    if (code != SQLITE_BUSY && code != SQLITE_INTERRUPT)
        emit checked(code == SQLITE_OK && report.trimmed() == "ok", report);
}

DBCheckProcess *startCatalogCheck(QObject *parent)
{
    if (!catalogSettings().dbCheck || !CDB::instance()->isOpen)
        return nullptr;
    QSettings &settings = AppSettings::instance()->settings();
    const QDate lastCheck = settings.value("Start/lastDBCheck").toDate();
    const QDate today = QDate::currentDate();
    if (lastCheck.isValid() && today <= lastCheck.addDays(1))
        return nullptr;
    settings.setValue("Start/lastDBCheck", today);
    return new DBCheckProcess(parent);
}

#include "moc_dbcheckprocess.cpp"
