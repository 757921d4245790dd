// What somebody types to find files or texts.
#pragma once

#include <QRegExp>
#include <QString>

// Like a file name's, but a "[" without its "]" means itself.
QRegExp wildcardPattern(const QString &text, Qt::CaseSensitivity cases);

// Plain text with "*", "?" and "[ab]". It is a regular expression only when it has what no such text would have. Either
// way it also finds what stands there just as typed. A value; each thread needs its own.
class TypedPattern {
public:
    explicit TypedPattern(const QString &typed);

    bool isIn(const QString &text) const;

private:
    QString typed;
    QRegExp pattern;
};
