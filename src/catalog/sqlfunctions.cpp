/*
 * Adds text functions and a collation to an SQLite connection, from a table of names and handlers.
 * The handlers read their arguments as UTF-8, with NULL as empty text. The four pattern functions
 * share match(), which compares composed forms, so that a letter with a separate accent equals the
 * single character. The functions for contained text and prefixes compare plain bytes, so case and
 * composition matter there.
 */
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
    // SQLite keeps this data for an argument that is constant in the statement; a pattern taken
    // from a column is compiled again as it changes.
    auto *known = static_cast<QRegExp *>(sqlite3_get_auxdata(context, patternPlace));
    QRegExp *pattern
        = known ? known : new QRegExp(composed(QString::fromUtf8(utf8Of(arguments[patternPlace]))), cases, syntax);
    // With two arguments, the text is at the place that the pattern leaves: 1 - 0 = 1 or 1 - 1 =
    // 0.
    const QString text = composed(QString::fromUtf8(utf8Of(arguments[1 - patternPlace])));
    // A wildcard has to cover the whole text, while a regular expression may match anywhere: "bc"
    // finds "abcd" only as the latter.
    sqlite3_result_int(context, syntax == QRegExp::Wildcard ? pattern->exactMatch(text) : pattern->indexIn(text) >= 0);
    // Handed over after the match, because SQLite may delete the pattern right in this call.
    if (!known)
        sqlite3_set_auxdata(context, patternPlace, pattern, [](void *old) { delete static_cast<QRegExp *>(old); });
}

// SQLite turns "X REGEXP Y" into regexp(Y, X), so the pattern comes first here.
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
    // An empty second argument is found in every text.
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

// SQLite's own one knows no other letters than A to Z.
static void lower(sqlite3_context *context, int, sqlite3_value **arguments)
{
    const QByteArray text = composed(QString::fromUtf8(utf8Of(arguments[0]))).toLower().toUtf8();
    // The array ends with this function, so SQLite has to copy it.
    sqlite3_result_text(context, text.constData(), text.size(), SQLITE_TRANSIENT);
}

static int compareLocalized(void *, int lengthA, const void *a, int lengthB, const void *b)
{
    // The lengths are passed on because SQLite doesn't promise a closing NUL here.
    return QString::localeAwareCompare(QString::fromUtf8(static_cast<const char *>(a), lengthA),
        QString::fromUtf8(static_cast<const char *>(b), lengthB));
}

void registerCatalogFunctions(sqlite3 *connection)
{
    static const struct {
        const char *name;
        int argumentCount;
        void (*function)(sqlite3_context *, int, sqlite3_value **);
    } functions[] = {
        { "regexp", 2, regexp },
        { "regexp_nocase", 2, regexpNoCase },
        { "regexp2", 2, wildcard },
        { "regexp2_nocase", 2, wildcardNoCase },
        { "contains", 2, contains },
        { "notcontains", 2, notContains },
        { "starts", 2, starts },
        { "lower", 1, lower },
    };
    // The one-argument lower() takes the place of SQLite's built-in. A function that can't be
    // registered is traced, and the others still follow.
    for (const auto &row : functions) {
        if (sqlite3_create_function(connection, row.name, row.argumentCount, SQLITE_UTF8 | SQLITE_DETERMINISTIC,
                nullptr, row.function, nullptr, nullptr))
            platform::trace("Problem to create %s\n", row.name);
    }
    sqlite3_create_collation(connection, "LOCALIZED", SQLITE_UTF8, nullptr, compareLocalized);
}
