#include "views/files/filenamevalidator.h"

#include "platform/paths.h"

#include <QFile>

constexpr int maxNameBytes = 255;

FilenameValidator::FilenameValidator(bool nameOnly, const QString &prefix, QObject *parent)
    : QValidator(parent)
    , nameOnly(nameOnly)
    , prefix(prefix)
{
}

QValidator::State FilenameValidator::validate(QString &text, int &) const
{
    if (text.contains(QChar()) || QFile::encodeName(prefix + text).size() >= platform::maxPathLength)
        return Invalid;
    if (nameOnly && (text.contains('/') || QFile::encodeName(text).size() > maxNameBytes))
        return Invalid;
    return Acceptable;
}
