#include "catalog/sqlfunctions.h"

#include "core/composedtext.h"
#include "platform/trace.h"

#include <QRegExp>

#include <sqlite3.h>

#include <cstring>

static const char *utf8Of(sqlite3_value *value)
{
    const unsigned char *text = sqlite3_value_text(value);
    return text ? reinterpret_cast<const char *>(text) : "";
}

// The pattern is compiled once for a statement, not once for each row.
static void match(sqlite3_context *context, sqlite3_value **arguments, int patternPlace, Qt::CaseSensitivity cases,
    QRegExp::PatternSyntax syntax)
{
    auto *known = static_cast<QRegExp *>(sqlite3_get_auxdata(context, patternPlace));
    QRegExp *pattern
        = known ? known : new QRegExp(composed(QString::fromUtf8(utf8Of(arguments[patternPlace]))), cases, syntax);
    const QString text = composed(QString::fromUtf8(utf8Of(arguments[1 - patternPlace])));
    sqlite3_result_int(context, syntax == QRegExp::Wildcard ? pattern->exactMatch(text) : pattern->indexIn(text) >= 0);
    if (!known)
        sqlite3_set_auxdata(context, patternPlace, pattern, [](void *old) { delete static_cast<QRegExp *>(old); });
}

static void regexp(sqlite3_context *context, int, sqlite3_value **arguments)
{
    match(context, arguments, 0, Qt::CaseSensitive, QRegExp::RegExp);
}

static void regexpNoCase(sqlite3_context *context, int, sqlite3_value **arguments)
{
    match(context, arguments, 0, Qt::CaseInsensitive, QRegExp::RegExp);
}

static void wildcard(sqlite3_context *context, int, sqlite3_value **arguments)
{
    match(context, arguments, 1, Qt::CaseSensitive, QRegExp::Wildcard);
}

static void wildcardNoCase(sqlite3_context *context, int, sqlite3_value **arguments)
{
    match(context, arguments, 1, Qt::CaseInsensitive, QRegExp::Wildcard);
}

static void contains(sqlite3_context *context, int, sqlite3_value **arguments)
{
    sqlite3_result_int(context, std::strstr(utf8Of(arguments[0]), utf8Of(arguments[1])) != nullptr);
}

static void notContains(sqlite3_context *context, int, sqlite3_value **arguments)
{
    sqlite3_result_int(context, std::strstr(utf8Of(arguments[0]), utf8Of(arguments[1])) == nullptr);
}

static void starts(sqlite3_context *context, int, sqlite3_value **arguments)
{
    const char *prefix = utf8Of(arguments[1]);
    sqlite3_result_int(context, std::strncmp(utf8Of(arguments[0]), prefix, std::strlen(prefix)) == 0);
}

static int compareLocalized(void *, int lengthA, const void *a, int lengthB, const void *b)
{
    return QString::localeAwareCompare(QString::fromUtf8(static_cast<const char *>(a), lengthA),
        QString::fromUtf8(static_cast<const char *>(b), lengthB));
}

void registerCatalogFunctions(sqlite3 *connection)
{
    static const struct {
        const char *name;
        void (*function)(sqlite3_context *, int, sqlite3_value **);
    } functions[] = {
        { "regexp", regexp },
        { "regexp_nocase", regexpNoCase },
        { "regexp2", wildcard },
        { "regexp2_nocase", wildcardNoCase },
        { "contains", contains },
        { "notcontains", notContains },
        { "starts", starts },
    };
    for (const auto &row : functions) {
        if (sqlite3_create_function(
                connection, row.name, 2, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, row.function, nullptr, nullptr))
            platform::trace("Problem to create %s\n", row.name);
    }
    sqlite3_create_collation(connection, "LOCALIZED", SQLITE_UTF8, nullptr, compareLocalized);
}
