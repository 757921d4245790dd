// The desktop's tree of places, drives and folders. A folder's id is the keys from the desktop down to it.
#pragma once

#include <QIcon>
#include <QStringList>
#include <QVector>

namespace platform {

enum FolderFlag { inFileSystem = 1, canMove = 2, canDelete = 4, canRename = 8, isLink = 16, isRemovable = 32 };

struct FolderItem {
    QString key;
    QString name;
    QString path; // ends with "/"; empty for a virtual folder
    int flags = 0;
};

// These two read the disk and may take as long as it does. Any thread.
// In the order of the tree. The empty id is the desktop's.
QVector<FolderItem> childFolders(const QStringList &id, bool withHidden);
bool hasSubfolders(const FolderItem &item, bool withHidden);

// The rest touches no volume.
// For two folders on disk with the same parent: negative, 0 or positive.
int compareFolders(const FolderItem &a, const FolderItem &b);
// Empty when the path has no place in the tree.
QStringList folderId(const QString &path);
// GUI thread.
// An item without a key is the desktop.
QIcon folderIcon(const FolderItem &item);

} // namespace platform
