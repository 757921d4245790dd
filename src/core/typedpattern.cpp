/*
 * Tells whether a typed text is found in another, as it stands, by wildcards or as a regular
 * expression. The patterns are made once, and both sides go through composed() before they are
 * compared.
 */
#include "core/typedpattern.h"

#include "core/composedtext.h"

QVector<QRegExp> wildcardPatterns(const QString &text, Qt::CaseSensitivity cases)
{
    const QRegExp withSets(text, cases, QRegExp::Wildcard);
    // Searches come here for each text of each photo, mostly without brackets.
    if (!text.contains('[') && !text.contains(']'))
        return { withSets };
    // "[1]" becomes "[[]1[]]", where each bracket is a set of its own and so matches itself.
    const QString withPlainBrackets = QString(text).replace(QRegExp("([][])"), "[\\1]");
    QVector<QRegExp> patterns{ QRegExp(withPlainBrackets, cases, QRegExp::Wildcard) };
    // A lone bracket may make no valid set; then only the plain reading counts.
    if (withSets.isValid())
        patterns.append(withSets);
    return patterns;
}

bool anyIsIn(const QVector<QRegExp> &patterns, const QString &text)
{
    return std::any_of(
        patterns.begin(), patterns.end(), [&](const QRegExp &pattern) { return pattern.indexIn(text) >= 0; });
}

static bool isRegularExpression(const QString &typed)
{
    // "*.jpg" has none of these and stays a wildcard, ".*jpg" has one.
    const auto signs = { "\\", "^", "$", "|", "{", ".*", ".+", "..", "]+" };
    return std::any_of(signs.begin(), signs.end(), [&](const char *sign) { return typed.contains(sign); });
}

// patterns is made from typed, which therefore has to be declared first.
TypedPattern::TypedPattern(const QString &text)
    : typed(composed(text))
    , patterns(isRegularExpression(typed) ? QVector<QRegExp>{ QRegExp(typed, Qt::CaseInsensitive) }
                                          : wildcardPatterns(typed, Qt::CaseInsensitive))
{
}

bool TypedPattern::isIn(const QString &text) const
{
    // Otherwise "*" would match a text that isn't there.
    if (text.isEmpty())
        return false;
    const QString searched = composed(text);
    return searched.contains(typed, Qt::CaseInsensitive) || anyIsIn(patterns, searched);
}
