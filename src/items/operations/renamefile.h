// Renames one file or folder and keeps its description and the catalog in step. An existing file
// is never replaced. Folders end with "/".
#pragma once

#include "items/operations/fileoperation.h"

#include <QSet>
#include <QVector>

struct CompanionRename {
    QString oldName, newName;
    bool shared; // with a file that keeps its name, so it is copied
};

// The companions that follow a rename. The paths are those of other files that get new names, too.
QVector<CompanionRename> companionRenames(const QString &folder, const QString &oldName, const QString &newName,
    const QSet<QString> &leavingPaths = {});

// The two halves of renameItemFile(), without the description. Any thread.
bool renameOnDisk(const QString &folder, const QString &oldName, const QString &newName);
void renameInCatalog(
    const QString &folder, const QString &oldName, const FileOperation::FileBase &file, const QString &newName);

// `leftBehind` gets the paths of the companions and description files that did not follow. Any thread.
bool renameItemFile(const QString &folder, const QString &oldName, const FileOperation::FileBase &file,
    const QString &newName, QStringList *leftBehind = nullptr);
// Also a change of case alone; the companions follow when the user has chosen so.
bool renameItemFileWithCompanions(const QString &folder, const FileOperation::FileBase &file, const QString &newName,
    QStringList *leftBehind = nullptr);
