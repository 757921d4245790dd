// Keeps what was extracted or stored aside for other programs and tools until the program ends: nobody tells when
// they have read it. GUI thread.
#pragma once

#include "image/fileversion.h"

#include <QHash>
#include <QTemporaryDir>

#include <memory>
#include <vector>

class TemporaryFileList {
public:
    static TemporaryFileList *instance();

    // An empty folder, in which files can have their own names. It stays the list's. Empty on failure.
    // For files of an archive: with the folder in it that they come from, which ends with "/".
    QString create(const QString &archive = QString(), const QString &source = QString());
    // The same for a copy of a picture with unsaved changes. It outlives the program: another may read it late, and
    // nothing else holds them.
    QString createLasting(const QString &picture);
    bool holds(const QString &filePath) const { return find(filePath) != nullptr; }
    // Where what is made of a file belongs, with the last "/": beside it, or beside the archive that it comes from.
    // In its temporary folder it would be deleted with it.
    QString folderForResults(const QString &filePath) const;
    // What the user knows a file by: its path in the archive that it comes from.
    QString originOf(const QString &filePath) const;
    // Also one of an earlier run, which may have been stored.
    static bool isTemporaryFolder(const QString &folder);
    // Another program gets these, and may write there.
    void noteHandedOver(const QStringList &files);
    // What others have written since then, moved to where results belong. Before the folders go.
    QStringList takeChangedFiles();
    void removeAll();

private:
    struct Folder {
        std::unique_ptr<QTemporaryDir> place;
        QString results, source;
    };

    const Folder *find(const QString &filePath) const;

    std::vector<Folder> folders;
    QHash<QString, FileVersion> handedOver; // all files of those folders, as they were then
};
