// Reads a folder and those below it. A link may lead back up the tree or to another part of it, so each
// folder is read once, whatever leads to it. Any thread; a short-lived object.
//
//     FolderWalk walk;
//     walk.read(folder, [&](const QString &path, const FolderWalk::Entries &entries) { ...; return !stopped; });
#pragma once

#include "platform/folderlisting.h"

#include <QSet>
#include <QStringList>

#include <functional>

class FolderWalk {
public:
    enum Hidden { LeaveOut, ListOnly, ListAndEnter };
    using Entries = QVector<platform::FolderEntry>; // files, folders and links
    // The folder has its last "/". False ends the walk.
    using Visitor = std::function<bool(const QString &folder, const Entries &entries)>;

    bool recursive = true;
    bool parentsLast = false; // else a folder comes before its subfolders
    bool sorted = true;       // else as the disk has them
    // By name, as the browser sorts, unless it is given.
    std::function<bool(const platform::FolderEntry &one, const platform::FolderEntry &other)> order;
    Hidden hidden = LeaveOut;

    // As if that folder had been read already.
    void leaveOut(const QString &folder) { enter(folder); }
    // False when the folder can't be read or the visitor ended the walk. Subfolders that can't be read are
    // passed over. What an earlier call has read isn't read again.
    bool read(const QString &folder, const Visitor &visit);

private:
    bool readFolder(const QString &folder, const Visitor &visit);
    bool enter(const QString &folder);
    void arrange(Entries &entries) const;
    void readSubfolders(const QString &folder, const Entries &entries, const Visitor &visit);

    QSet<QString> entered; // canonical paths
    QStringList links;     // to folders, still to be read
    bool ended = false;
};

// A folder's own images come first, then those of each subfolder. Goes by the extensions.
QStringList imageFilesInFolder(const QString &folder, bool recursive, const std::function<bool()> &stopped = {});
