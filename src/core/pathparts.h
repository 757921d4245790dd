// The one rule by which paths are taken apart. Text only: the file system is not asked.
#pragma once

#include <QStringList>

class QUrl;

// Up to the last "/" and with it; empty for a bare name.
QString folderOfPath(const QString &path);
// What follows the last "/".
QString fileNameOfPath(const QString &path);
// As the user typed it, but with the home folder for a leading "~".
QString withHomeFolder(const QString &typed);
// Addresses of anything but local files are left out.
QStringList localPathsOf(const QList<QUrl> &urls);

// The folder keeps its last "/", the extension has no dot. Each output may be null.
void splitPath(const QString &path, QString *folder, QString *baseName, QString *extension);

struct PathParts {
    PathParts() = default;
    // Backslashes count as separators only behind a drive letter or in a network path.
    explicit PathParts(const QString &path);

    QString fileName() const;

    QString folder;
    QString baseName;
    QString extension;
};
