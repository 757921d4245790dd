// Renames one file or folder and keeps its description and the catalog in step. An existing file
// is never replaced. Folders end with "/".
#pragma once

#include "items/operations/fileoperation.h"

// `leftBehind` gets the paths of the companions and description files that did not follow. Any thread.
bool renameItemFile(const QString &folder, const QString &oldName, const FileOperation::FileBase &file,
    const QString &newName, QStringList *leftBehind = nullptr);
// Also a change of case alone; the companions follow when the user has chosen so.
bool renameItemFileWithCompanions(const QString &folder, const FileOperation::FileBase &file, const QString &newName,
    QStringList *leftBehind = nullptr);
