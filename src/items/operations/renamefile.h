// Renames one file or folder and keeps its description and the catalog in step. An existing file
// is never replaced. Folders end with "/".
#pragma once

#include "disk/sidefiles/companionfiles.h"
#include "items/operations/fileoperation.h"

#include <QSet>
#include <QVector>

struct CompanionRename {
    QString oldName, newName;
    bool shared; // with a file that keeps its name, so it is copied
};

// Finds the companions that follow a rename. For many renames one object, which lists each folder once.
class CompanionRenames {
public:
    QVector<CompanionRename> of(const QString &folder, const QString &oldName, const QString &newName);
    // To be called when all is known that gets a new name. A sidecar that has the companion's new name, but whose
    // pictures are gone, must not keep a photo from its own: answers its path, for the trash. One that serves another
    // picture stays, and the companion gets the photo's whole name instead, or keeps its name.
    QString makeRoom(const QString &folder, const QString &newPhotoName, CompanionRename *companion);

    QSet<QString> leavingPaths; // of all files that get new names
    CompanionFinder finder;
};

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
