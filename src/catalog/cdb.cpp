// The connection, its statements and its transactions.
//
// SQLite has one transaction for a connection, and all threads share ours. It is begun by the first write, not
// by beginTransaction, so that browsing known folders locks nobody out. It may be committed between any two
// methods, since each of them leaves the catalog in order.
#include "catalog/cdb.h"

#include "catalog/catalogschema.h"
#include "core/appsettings.h"
#include "core/catalogsettings.h"
#include "platform/volumes.h"

#include <QDir>
#include <QThread>

#include <sqlite3.h>

// After a wait in vain, the next files of a folder must not each wait as long again.
static constexpr int shortPatienceMs = 20;
static constexpr int shortPatienceLastsMs = 2000;

static constexpr int longestTransactionMs = 2000;

static std::mutex creationLock;
static std::atomic<CDB *> sharedCatalog{ nullptr };

CDB *CDB::instance()
{
    if (CDB *catalog = sharedCatalog)
        return catalog;
    std::lock_guard guard(creationLock);
    if (!sharedCatalog)
        sharedCatalog = new CDB;
    return sharedCatalog;
}

void CDB::destroyInstance()
{
    delete sharedCatalog.load();
}

CDB::CDB()
{
    isOpen = open();
}

CDB::~CDB()
{
    close();
    CDB *self = this;
    sharedCatalog.compare_exchange_strong(self, nullptr);
}

bool CDB::open()
{
    const auto guard = lock();
    close();
    const CatalogSettings &settings = catalogSettings();
    if (!settings.useCatalog)
        return false;
    AppSettings *application = AppSettings::instance();
    const QString folder = application->catalogFolder();
    // A new catalog in an empty mount point would hide that the drive with the user's own is missing.
    if (application->dbFlag == AppSettings::CustomFolder && QDir(folder).isEmpty() && platform::isVolumeAbsent(folder))
        return false;
    return openDatabase(folder, application->thumbnailDbFolder(), settings.dbCacheSize * 1000);
}

void CDB::close()
{
    const auto guard = lock();
    flush();
    db.close();
    setUpPending = false;
    sinceLockedOut.invalidate();
    highestIds.clear();
    tagAlbumId = -1;
}

void CDB::closeGlobal(CDB *catalog)
{
    catalog->close();
}

bool CDB::isConnected() const
{
    const auto guard = lock();
    return db.handle();
}

std::unique_lock<std::recursive_mutex> CDB::lock() const
{
    return std::unique_lock(mutex);
}

void CDB::setFailureHandler(std::function<void(int)> handler)
{
    const auto guard = lock();
    failureHandler = std::move(handler);
}

void CDB::interrupt()
{
    db.interrupt();
}

int CDB::ready()
{
    if (!db.handle())
        return SQLITE_MISUSE;
    if (sinceLockedOut.isValid() && sinceLockedOut.hasExpired(shortPatienceLastsMs)) {
        sinceLockedOut.invalidate();
        sqlite3_busy_timeout(db.handle(), schema::lockPatienceMs);
    }
    if (!setUpPending)
        return SQLITE_OK;

    const int code = setUpConnection();
    notePatience(code);
    setUpPending = code == SQLITE_BUSY;
    if (code != SQLITE_OK && !setUpPending)
        db.close();
    return code;
}

void CDB::notePatience(int resultCode)
{
    if (resultCode != SQLITE_BUSY)
        return;
    sinceLockedOut.start();
    sqlite3_busy_timeout(db.handle(), shortPatienceMs);
}

int CDB::query(const Sql &sql, const SqlValues &values, const RowCollector &collect)
{
    const auto guard = lock();
    if (writeDepth > 0) {
        if (!writeError)
            writeError = db.query(sql, values, collect);
        return writeError;
    }
    if (int code = ready())
        return code;

    const bool wasWriting = !sqlite3_get_autocommit(db.handle());
    const int code = db.query(sql, values, collect);
    notePatience(code);
    if (code != SQLITE_OK && wasWriting && sqlite3_get_autocommit(db.handle()))
        onWritesLost(code);
    return code;
}

int CDB::exec(const char *statements)
{
    return write(Cached, [&] {
        if (!writeError)
            writeError = db.exec(statements);
    });
}

int CDB::execBound(const Sql &sql, const SqlValues &values)
{
    return write(Cached, sql, values);
}

int CDB::execOutsideTransaction(const char *statements)
{
    const auto guard = lock();
    if (int code = ready())
        return code;
    flush();
    return db.exec(statements);
}

int CDB::queryInt(const Sql &sql, const SqlValues &values, int none)
{
    query(sql, values, [&](const SqlRow &row) { none = row.integer(0); });
    return none;
}

QString CDB::queryText(const Sql &sql, const SqlValues &values)
{
    return queryTexts(sql, values).value(0);
}

QList<int> CDB::queryInts(const Sql &sql, const SqlValues &values)
{
    QList<int> numbers;
    query(sql, values, [&](const SqlRow &row) { numbers.append(row.integer(0)); });
    return numbers;
}

QStringList CDB::queryTexts(const Sql &sql, const SqlValues &values)
{
    QStringList texts;
    query(sql, values, [&](const SqlRow &row) { texts.append(row.text(0)); });
    return texts;
}

QList<TextNumber> CDB::queryTextNumbers(const Sql &sql, const SqlValues &values, int *resultCode)
{
    QList<TextNumber> pairs;
    const int code = query(sql, values, [&](const SqlRow &row) { pairs.append({ row.text(0), row.integer(1) }); });
    if (resultCode)
        *resultCode = code;
    return pairs;
}

int CDB::checkIntegrity(QString &report)
{
    QStringList lines;
    const int code = query("PRAGMA integrity_check;", {}, [&](const SqlRow &row) { lines.append(row.text(0)); });
    if (code != SQLITE_OK)
        lines.append(sqlite3_errstr(code));
    report = lines.join('\n');
    return code;
}

int CDB::beginTransaction()
{
    const auto guard = lock();
    ++openTransactions[QThread::currentThreadId()];
    return db.handle() ? SQLITE_OK : SQLITE_MISUSE;
}

int CDB::commitTransaction()
{
    const auto guard = lock();
    const auto depth = openTransactions.find(QThread::currentThreadId());
    if (depth == openTransactions.end())
        return SQLITE_MISUSE;
    if (--*depth > 0)
        return SQLITE_OK;
    openTransactions.erase(depth);
    return flush();
}

int CDB::write(Worth worth, const Sql &sql, const SqlValues &values)
{
    return write(worth, [&] { query(sql, values, {}); });
}

int CDB::write(Worth worth, const std::function<void()> &steps)
{
    const auto guard = lock();
    if (writeDepth > 0) {
        steps();
        return writeError;
    }
    if (!db.handle())
        return SQLITE_MISUSE;

    int code = startWriting();
    if (code == SQLITE_OK) {
        writeError = db.query("SAVEPOINT change");
        ++writeDepth;
        steps();
        --writeDepth;
        code = writeError;
        if (sqlite3_get_autocommit(db.handle()))
            onWritesLost(code); // a full disk takes the whole transaction with it
        else if (code != SQLITE_OK)
            db.exec("ROLLBACK TO change; RELEASE change");
        else
            code = db.query("RELEASE change");
    }

    // A name that is taken or an id that is gone is for the caller to deal with.
    if (worth == UserData && code != SQLITE_OK && code != SQLITE_CONSTRAINT)
        reportFailure(code);
    userDataPending |= worth == UserData && code == SQLITE_OK;

    const bool mayWait
        = worth == Cached ? !openTransactions.isEmpty() : openTransactions.contains(QThread::currentThreadId());
    const int commitCode = mayWait ? SQLITE_OK : flush();
    return code != SQLITE_OK ? code : commitCode;
}

int CDB::startWriting()
{
    if (int code = ready())
        return code;
    if (!sqlite3_get_autocommit(db.handle()))
        return SQLITE_OK;

    // The empty UPDATE takes the lock on the catalog alone. BEGIN IMMEDIATE would lock the thumbnails too, and
    // a commit over two files waits for the disk twice as often.
    const int code = db.exec("BEGIN; UPDATE DBInfo SET Version=Version WHERE 0;");
    notePatience(code);
    if (code != SQLITE_OK)
        db.exec("ROLLBACK");
    if (code != SQLITE_OK || !idsTakenBack)
        return code;

    // Lists still hold the ids of rows that were never stored. Given to other rows, they would carry the
    // next rating to the wrong file.
    for (auto id = highestIds.cbegin(); id != highestIds.cend(); ++id) {
        db.query("UPDATE sqlite_sequence SET seq=max(seq, ?2) WHERE name=?1", { id.key(), id.value() });
        if (sqlite3_changes(db.handle()) == 0)
            db.query("INSERT INTO sqlite_sequence (name, seq) VALUES(?1, ?2)", { id.key(), id.value() });
    }
    return sqlite3_get_autocommit(db.handle()) ? SQLITE_FULL : SQLITE_OK;
}

int CDB::flush()
{
    if (!db.handle() || sqlite3_get_autocommit(db.handle()))
        return SQLITE_OK;
    const int code = db.query("COMMIT TRANSACTION;");
    notePatience(code);
    if (code == SQLITE_OK) {
        userDataPending = idsTakenBack = false;
    } else {
        db.exec("ROLLBACK");
        onWritesLost(code);
    }
    return code;
}

void CDB::onWritesLost(int resultCode)
{
    idsTakenBack = true;
    if (std::exchange(userDataPending, false))
        reportFailure(resultCode);
}

// While the catalog is closed, nothing keeps what the user sets.
bool CDB::canTakeMarks()
{
    const auto guard = lock();
    if (!db.handle())
        reportFailure(SQLITE_MISUSE);
    return db.handle();
}

void CDB::reportFailure(int resultCode)
{
    if (failureHandler)
        failureHandler(resultCode);
}

int CDB::insert(const char *table, const Sql &sql, const SqlValues &values)
{
    int id = -1;
    const int code = write(UserData, [&] {
        if (query(sql, values, {}) == SQLITE_OK) {
            id = int(sqlite3_last_insert_rowid(db.handle()));
            highestIds[table] = id;
        }
    });
    return code == SQLITE_OK ? id : -1;
}

CatalogTransaction::CatalogTransaction(CDB *catalog)
    : catalog(catalog)
{
    age.start();
    if (catalog)
        catalog->beginTransaction();
}

void CatalogTransaction::commitWhenOld()
{
    if (!catalog || !age.hasExpired(longestTransactionMs))
        return;
    catalog->commitTransaction();
    catalog->beginTransaction();
    age.start();
}

CatalogTransaction::~CatalogTransaction()
{
    if (catalog)
        catalog->commitTransaction();
}
