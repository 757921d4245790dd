#include "core/typedpattern.h"

#include "core/composedtext.h"

QRegExp wildcardPattern(const QString &text, Qt::CaseSensitivity cases)
{
    const QRegExp pattern(text, cases, QRegExp::Wildcard);
    return pattern.isValid() ? pattern : QRegExp(QString(text).replace("[", "[[]"), cases, QRegExp::Wildcard);
}

static bool isRegularExpression(const QString &typed)
{
    const auto signs = { "\\", "^", "$", "|", "{", ".*", ".+", "..", "]+" };
    return std::any_of(signs.begin(), signs.end(), [&](const char *sign) { return typed.contains(sign); });
}

TypedPattern::TypedPattern(const QString &text)
    : typed(composed(text))
    , pattern(isRegularExpression(typed) ? QRegExp(typed, Qt::CaseInsensitive)
                                         : wildcardPattern(typed, Qt::CaseInsensitive))
{
}

bool TypedPattern::isIn(const QString &text) const
{
    if (text.isEmpty())
        return false;
    const QString searched = composed(text);
    return searched.contains(typed, Qt::CaseInsensitive) || pattern.indexIn(searched) >= 0;
}
