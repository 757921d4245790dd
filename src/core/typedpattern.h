// What somebody types to find files or texts.
#pragma once

#include <QRegExp>
#include <QString>
#include <QVector>

// Like a file name's. Who types "Rome [1]*" may want "Rome 1.jpg" or "Rome [1].jpg", so each of these may match.
QVector<QRegExp> wildcardPatterns(const QString &text, Qt::CaseSensitivity cases);
bool anyIsIn(const QVector<QRegExp> &patterns, const QString &text);

// Plain text with "*", "?" and "[ab]". It is a regular expression only when it has what no such text would have. Either
// way it also finds what stands there just as typed. A value; each thread needs its own.
class TypedPattern {
public:
    explicit TypedPattern(const QString &typed);

    bool isIn(const QString &text) const;

private:
    QString typed;
    QVector<QRegExp> patterns;
};
