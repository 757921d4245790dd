// One connection to an SQLite file, with a cache of prepared statements. It takes no lock: its owner
// sees to it that one thread uses it at a time. Only interrupt() may be called from anywhere.
#pragma once

#include <QDateTime>
#include <QHash>
#include <QVariant>
#include <QVector>

#include <functional>
#include <mutex>

struct sqlite3;
struct sqlite3_stmt;

// The text of one statement. A literal is prepared once; a text that was put together is not kept.
struct Sql {
    Sql(const char *literal);
    Sql(const QByteArray &built);

    QByteArray text;
    bool keep;
};

// The values of a statement's "?" in order: numbers, QString, QDateTime, and QByteArray as text up to
// its first NUL. Every other type, bool too, is NULL.
using SqlValues = QVector<QVariant>;

// The current row of a query. Columns count from 0; NULL reads as 0 or empty.
class SqlRow {
public:
    explicit SqlRow(sqlite3_stmt *statement)
        : statement(statement)
    {
    }

    bool isNull(int column) const;
    int integer(int column) const;
    qint64 bigInteger(int column) const;
    QString text(int column) const;
    QByteArray bytes(int column) const;

private:
    sqlite3_stmt *statement;
};

using RowCollector = std::function<void(const SqlRow &)>;

// "20240131 09:05:00", the form of every date in the catalog.
QByteArray catalogDateText(const QDateTime &date);

// "1,2,3" for an IN list.
template <class Ids>
QByteArray sqlIdList(const Ids &ids)
{
    QByteArray text;
    for (int id : ids)
        text += QByteArray::number(id) + ',';
    text.chop(1);
    return text;
}

class SqlConnection {
public:
    enum class Access { existing, create };

    SqlConnection() = default;
    ~SqlConnection();
    Q_DISABLE_COPY(SqlConnection)

    bool open(const QByteArray &path, Access access);
    void close();
    sqlite3 *handle() const { return connection; }
    void interrupt();

    // Both answer SQLite's result code, 0 for success. exec() takes several statements.
    int exec(const char *statements);
    int query(const Sql &sql, const SqlValues &values = {}, const RowCollector &collect = {});

private:
    sqlite3 *connection = nullptr;
    std::mutex handleLock; // keeps interrupt() away from a connection that is closing
    QHash<QByteArray, sqlite3_stmt *> prepared;
};
