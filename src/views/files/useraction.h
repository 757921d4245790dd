// The tool-bar buttons with which users start programs of their own on files.
#pragma once

#include <QStringList>

class QWidget;

// "%folder%" and "%file%" stand for the folder and all files; without "%file%" the files come first.
QStringList userActionArguments(const QStringList &files, const QString &folder, const QString &argumentText);

// Both start the program detached, without a shell, and tell the user when it can't be started.
void runUserAction(QWidget *parent, const QString &program, const QStringList &files, const QString &folder,
    const QString &argumentText);
void startUserProgram(QWidget *parent, const QString &program, const QStringList &arguments);
