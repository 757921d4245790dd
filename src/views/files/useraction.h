// The tool-bar buttons with which users start programs of their own on files.
#pragma once

#include <QStringList>

// "%folder%" and "%file%" stand for the folder and all files; without "%file%" the files come first.
QStringList userActionArguments(const QStringList &files, const QString &folder, const QString &argumentText);

// Starts the program detached, without a shell.
bool runUserAction(
    const QString &program, const QStringList &files, const QString &folder, const QString &argumentText);
