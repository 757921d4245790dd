// The folders of the folder tree, below one top node "Desktop". GUI thread.
//
// The disk is read on workers. The model waits a moment for a listing, so a local folder is there when
// the call returns; a slow volume's arrives later, with childrenRead.
#pragma once

#include "platform/folderitems.h"

#include <QAbstractItemModel>
#include <QSet>
#include <QTimer>

#include <functional>
#include <memory>

struct MyDirNode;

namespace platform {
class FolderWatcher;
}

class MyDirModel : public QAbstractItemModel {
    Q_OBJECT

public:
    explicit MyDirModel(QObject *parent = nullptr);
    ~MyDirModel() override;

    using QObject::parent;
    QModelIndex index(int row, int column = 0, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    bool hasChildren(const QModelIndex &parent = {}) const override;
    bool canFetchMore(const QModelIndex &parent) const override;
    void fetchMore(const QModelIndex &parent) override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override;
    bool dropMimeData(
        const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent) override;
    Qt::DropActions supportedDropActions() const override;

    // Ends with "/"; empty for a virtual folder.
    QString pathname(const QModelIndex &index) const;
    QString folderName(const QModelIndex &index) const;
    // Invalid also while a folder on the way is still being read; `pending` tells that.
    QModelIndex indexForPathname(const QString &pathname, bool *pending = nullptr);

    bool canDelete(const QModelIndex &index) const;
    bool canMove(const QModelIndex &index) const;
    bool canRename(const QModelIndex &index) const;
    bool isFileSystem(const QModelIndex &index) const;

    QModelIndex createFolder(const QModelIndex &index);
    bool deleteFolder(const QModelIndex &index); // to the recycle bin, without asking
    bool renameFolder(const QModelIndex &index, const QString &newName);

    // Finds out in the background which of these have no subfolders, and tells by dataChanged.
    void checkChildren(const QModelIndexList &indexes);
    void refreshDecoration(const QModelIndex &index);
    bool isChecked(const QModelIndex &index) const;
    bool checkDrives();
    void setShowHidden(bool show);

signals:
    // pathname is the parent folder, with a last "/".
    void folderAboutToBeRenamed(const QString &pathname, const QString &old_name, const QString &new_name);
    void folderRenamed(const QString &pathname, const QString &old_name, const QString &new_name);
    void folderRenameFailed();
    void childrenRead();

public slots:
    void removeWatchFolder(const QString &pathname);
    // Reads the folder again. False for an invalid index.
    bool checkSubFolder(const QModelIndex &parent_index);
    // Soon reads the folder that holds this one again.
    void checkFolderContent(const QString &subfolder);

private:
    MyDirNode *nodeOf(const QModelIndex &index) const;
    QModelIndex indexOf(const MyDirNode *node) const;
    static void forEachNode(MyDirNode *node, const std::function<void(MyDirNode *)> &visit);
    void readChildren(MyDirNode *node, bool wait);
    void mergeChildren(MyDirNode *node, const QVector<platform::FolderItem> &items);
    void insertChildren(MyDirNode *node, int row, const QVector<platform::FolderItem> &items);
    void removeChildren(MyDirNode *node, int first, int last);
    void setHasSubfolders(MyDirNode *node, bool has);
    void followRename(MyDirNode *node, const QString &newName);
    void updatePaths(MyDirNode *node);
    QStringList unwatchBelow(const QString &folder);
    void onDirectoryChanged(const QString &path);
    void onTimerDirectoryChanged();

    std::unique_ptr<MyDirNode> root;
    bool showHidden = false;
    platform::FolderWatcher *watcher;
    QSet<QString> pendingFolders;
    QString lastLocated;
    QTimer changeTimer;
};
