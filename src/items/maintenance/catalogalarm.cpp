/*
 * Turns failures of the catalog into messages for the user. The failure handler and the check for
 * a replaced catalog both go through warnSoon(), which queues the message for the GUI thread, so
 * the code that reports a failure never waits for a box. warn() then shows it unless an earlier
 * one still exists.
 */
#include "items/maintenance/catalogalarm.h"

#include "catalog/cdb.h"
#include "widgets/notice.h"

#include <QApplication>
#include <QMessageBox>
#include <QPointer>

#include <sqlite3.h>

namespace {

class CatalogAlarm {
    Q_DECLARE_TR_FUNCTIONS(CatalogAlarm)

public:
    static QString reasonFor(int resultCode);
    static void warn(QWidget *window, const QString &text, bool isDamaged);
};

QString CatalogAlarm::reasonFor(int resultCode)
{
    switch (resultCode) {
    case SQLITE_BUSY:
        return tr("Another program is using the catalog.");
    case SQLITE_FULL:
        return tr("The disk is full.");
    case SQLITE_READONLY:
    case SQLITE_CANTOPEN:
        return tr("The catalog or its folder is write-protected, or its drive was removed. "
                  "When the drive is back, start the program again.");
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB:
        return tr("The catalog is damaged.");
    case SQLITE_MISUSE:
        return tr("The catalog is not open. It can be enabled in the settings.");
    // Other codes get the text of SQLite itself, which is English and not translated.
    default:
        return QString::fromUtf8(sqlite3_errstr(resultCode));
    }
}

// Rating a hundred files fails a hundred times, and is worth one message.
void CatalogAlarm::warn(QWidget *window, const QString &text, bool isDamaged)
{
    // The pointer clears itself when the box is deleted. Until then later messages are dropped,
    // whatever their text.
    static QPointer<QMessageBox> box;
    if (!box)
        box = showNotice(window, tr("Catalog"), isDamaged ? text + catalogBackupHint() : text);
}

} // namespace

QString catalogBackupHint()
{
    const QString backup = CDB::newestBackup();
    return backup.isEmpty() ? QString()
                            : "\n\n"
            + CatalogAlarm::tr("The newest backup is %1\nTo use it, end the program and rename it to Lumora.db")
                  .arg(backup);
}

void watchCatalogFailures(QWidget *window)
{
    // Static, because the handler outlives this call. When the window is destroyed the pointer
    // becomes null, and messages still in the queue are dropped.
    static QPointer<QWidget> parent;
    parent = window;
    const auto warnSoon = [](const QString &text, bool isDamaged) {
        // With qApp as context the inner lambda runs in the GUI thread, whichever thread met the
        // failure. It holds its own copy of the text.
        QMetaObject::invokeMethod(
            qApp,
            [=] {
                if (parent)
                    CatalogAlarm::warn(parent, text, isDamaged);
            },
            Qt::QueuedConnection);
    };

    CDB *catalog = CDB::instance();
    catalog->setFailureHandler([=](int resultCode) {
        warnSoon(CatalogAlarm::tr("Your last change could not be stored in the catalog.\n\n%1")
                     .arg(CatalogAlarm::reasonFor(resultCode)),
            resultCode == SQLITE_CORRUPT || resultCode == SQLITE_NOTADB);
    });
    // The old file was put aside while the catalog was opened, before this handler could hear of
    // it, so the result is looked up here.
    if (!catalog->replacedCatalog.isEmpty())
        warnSoon(CatalogAlarm::tr("The catalog could not be read, and a new one has been made.\n\n"
                                  "The old file has been kept as %1")
                     .arg(catalog->replacedCatalog),
            true);
}
