// The user's list of other programs, and the rules by which files are handed to them. GUI thread.
// The main window loads it, and saves and destroys it at the end.
//
// An entry is { "program" } or { "editor" } for what the desktop associates with the file, { "application", id } for
// one that is installed, or { path, parameters } for a program of the list.
#pragma once

#include "core/mysingleton.h"

#include <QObject>
#include <QStringList>

class Bitmap;
class QSettings;

class OpenWith : public QObject, public MySingleton<OpenWith> {
    Q_OBJECT

public:
    void load(QSettings *settings);
    void save(QSettings *settings) const;

    static void openFiles(const QStringList &entry, const QStringList &files, QWidget *parent);
    // A bitmap that is not null is the edited image, and is handed over in place of the file.
    static void openImage(const QStringList &entry, const QString &path, QWidget *parent, const Bitmap &bitmap);
    // The path comes in as the place to start from.
    static bool selectProgram(QString &path, QString &name);

    // Split first and filled afterwards, so no file name can become an option or two arguments.
    static QStringList argumentsFor(const QStringList &parameters, const QStringList &files);

    // Always of the same length.
    QStringList paths;
    QStringList names;
    QStringList parameters;

signals:
    void programListChanged();

private:
    static QString expandInput(const QString &parameters, QWidget *parent);
};
