/*
 * Runs SQL on one SQLite connection. A query takes its statement from the cache or prepares it,
 * binds the values, steps through the rows and hands each to the collector as an SqlRow. Cached
 * statements belong to the connection, which finalizes them before it closes. The mutex guards
 * just the handle, against interrupt() from another thread.
 */
#include "catalog/sqlconnection.h"

#include <sqlite3.h>

#include <cstring>

// The bytes are not copied, so the text has to outlive this object, as a literal does.
Sql::Sql(const char *literal)
    : text(QByteArray::fromRawData(literal, int(std::strlen(literal))))
    , keep(true)
{
}

Sql::Sql(const QByteArray &built)
    : text(built)
    , keep(false)
{
}

bool SqlRow::isNull(int column) const
{
    return sqlite3_column_type(statement, column) == SQLITE_NULL;
}

int SqlRow::integer(int column) const
{
    return sqlite3_column_int(statement, column);
}

qint64 SqlRow::bigInteger(int column) const
{
    return sqlite3_column_int64(statement, column);
}

QString SqlRow::text(int column) const
{
    // The text is fetched before its length, because fetching may convert the value and so change
    // the byte count.
    const auto *utf8 = reinterpret_cast<const char *>(sqlite3_column_text(statement, column));
    return QString::fromUtf8(utf8, sqlite3_column_bytes(statement, column));
}

QByteArray SqlRow::bytes(int column) const
{
    const auto *data = static_cast<const char *>(sqlite3_column_blob(statement, column));
    return QByteArray(data, sqlite3_column_bytes(statement, column));
}

QByteArray catalogDateText(const QDateTime &date)
{
    const QDateTime local = date.toLocalTime();
    const QDate day = local.date();
    const QTime time = local.time();
    char text[80];
    // Month to second have two digits each, so with years of four digits the texts sort like the
    // local times.
    std::snprintf(text, sizeof text, "%d%02d%02d %02d:%02d:%02d", day.year(), day.month(), day.day(), time.hour(),
        time.minute(), time.second());
    return text;
}

static void bind(sqlite3_stmt *statement, int place, const QVariant &value)
{
    switch (value.userType()) {
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
        sqlite3_bind_int64(statement, place, value.toLongLong());
        break;
    case QMetaType::Double:
        sqlite3_bind_double(statement, place, value.toDouble());
        break;
    case QMetaType::QString:
        // The UTF-8 text is a temporary that is gone after this line, so SQLite has to make its
        // own copy.
        sqlite3_bind_text(statement, place, value.toString().toUtf8().constData(), -1, SQLITE_TRANSIENT);
        break;
    case QMetaType::QByteArray:
        // Not copied: the array lives in the caller's values, and query() drops the binding before
        // it returns.
        sqlite3_bind_text(
            statement, place, static_cast<const QByteArray *>(value.constData())->constData(), -1, SQLITE_STATIC);
        break;
    case QMetaType::QDateTime:
        sqlite3_bind_text(statement, place, catalogDateText(value.toDateTime()).constData(), -1, SQLITE_TRANSIENT);
        break;
    default:
        break;
    }
}

SqlConnection::~SqlConnection()
{
    close();
}

bool SqlConnection::open(const QByteArray &path, Access access)
{
    close();
    // Writable also for a mere look: after a crash, the first reader has to roll the journal back.
    const int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX | (access == Access::create ? SQLITE_OPEN_CREATE : 0);
    sqlite3 *opened = nullptr;
    if (sqlite3_open_v2(path.constData(), &opened, flags, nullptr) != SQLITE_OK) {
        // SQLite usually hands out a handle even when opening fails, and it has to be closed as
        // well.
        sqlite3_close(opened);
        return false;
    }
    std::lock_guard guard(handleLock);
    connection = opened;
    return true;
}

void SqlConnection::close()
{
    // Statements go first, as sqlite3_close() refuses to close a connection that still has some.
    for (sqlite3_stmt *statement : qAsConst(prepared))
        sqlite3_finalize(statement);
    prepared.clear();

    std::lock_guard guard(handleLock);
    sqlite3_close(connection);
    connection = nullptr;
}

void SqlConnection::interrupt()
{
    std::lock_guard guard(handleLock);
    if (connection)
        sqlite3_interrupt(connection);
}

int SqlConnection::exec(const char *statements)
{
    return connection ? sqlite3_exec(connection, statements, nullptr, nullptr, nullptr) : SQLITE_MISUSE;
}

int SqlConnection::query(const Sql &sql, const SqlValues &values, const RowCollector &collect)
{
    if (!connection)
        return SQLITE_MISUSE;

    sqlite3_stmt *statement = sql.keep ? prepared.value(sql.text) : nullptr;
    // When a collector runs the same SQL again, resetting the cached statement would break the
    // outer loop. The inner run gets a statement of its own, which is finalized at the end.
    const bool inUse = statement && sqlite3_stmt_busy(statement); // by a collector further up
    const bool keep = sql.keep && !inUse;
    if (!statement || inUse) {
        if (int code = sqlite3_prepare_v3(connection, sql.text.constData(), sql.text.size(),
                keep ? SQLITE_PREPARE_PERSISTENT : 0, &statement, nullptr))
            return code;
        // Blank text or a mere comment yields no statement and no error.
        if (!statement)
            return SQLITE_OK;
        // The key is a deep copy, so the cache doesn't depend on the memory behind the caller's
        // text.
        if (keep)
            prepared.insert(QByteArray(sql.text.constData(), sql.text.size()), statement);
    }

    for (int i = 0; i < values.size(); ++i)
        bind(statement, i + 1, values[i]);
    int code;
    while ((code = sqlite3_step(statement)) == SQLITE_ROW) {
        if (collect)
            collect(SqlRow(statement));
    }

    if (keep) {
        sqlite3_reset(statement);
        // A reset keeps the bindings. Without this line, a value that bind() skips would get the
        // one of the previous run instead of NULL.
        sqlite3_clear_bindings(statement);
    } else {
        sqlite3_finalize(statement);
    }
    return code == SQLITE_DONE ? SQLITE_OK : code;
}
