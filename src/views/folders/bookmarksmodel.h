// The tree of favourite folders, kept in "bookmark.ini" and read when it is first asked for.
// BookmarksManager owns it. GUI thread.
#pragma once

#include "views/folders/bookmarknode.h"

#include <QAbstractItemModel>
#include <QIcon>

// Exposes one tree of BookmarkNode objects to Qt's item views, so callers hold a QModelIndex and
// read or change entries through it and the two roles below. nodeOf and indexOf are the two
// directions between an index and its node. Const queries such as rowCount can be the first to
// need the tree, which is why the root and what is known of its file are mutable.
class BookmarksModel : public QAbstractItemModel {
    Q_OBJECT

public:
    // Numbered above Qt::UserRole so that they cannot collide with the roles Qt itself asks for.
    // FavoritesView compares TypeRole with the BookmarkNode kinds, and takes an empty UrlRole to
    // mean that there is no folder to open.
    enum Role { TypeRole = Qt::UserRole + 1, UrlRole };

    // With `showSubFolders` every favourite lists the folders below it on the disk.
    explicit BookmarksModel(bool showSubFolders, QObject *parent = nullptr);
    ~BookmarksModel() override;

    void addBookmark(const QString &title, const QString &path);
    // A row of -1 appends.
    QModelIndex addFolder(const QModelIndex &parent, const QString &name, int row);
    QString fullPath(const QModelIndex &index) const;
    void save();

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    bool hasChildren(const QModelIndex &parent = {}) const override;
    bool canFetchMore(const QModelIndex &parent) const override;
    void fetchMore(const QModelIndex &parent) override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    bool removeRows(int row, int count, const QModelIndex &parent = {}) override;

    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override;
    Qt::DropActions supportedDropActions() const override;
    bool canDropMimeData(
        const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent) const override;
    bool dropMimeData(
        const QMimeData *data, Qt::DropAction action, int row, int column, const QModelIndex &parent) override;

signals:
    // The tree differs from its file.
    void modified();

private:
    BookmarkNode *rootNode() const;
    BookmarkNode *nodeOf(const QModelIndex &index) const;
    QModelIndex indexOf(BookmarkNode *node) const;
    // The unique_ptr hands the node over to the tree. The returned pointer only refers to it and
    // must not be deleted.
    BookmarkNode *insertNode(const QModelIndex &parent, std::unique_ptr<BookmarkNode> node, int row);
    void moveToSortedPosition(BookmarkNode *node);
    void setPathname(const QModelIndex &index, const QString &path);
    void adoptNewEntries(const QModelIndex &folder, BookmarkNode *there, const BookmarkNode *known);
    QIcon iconOf(const BookmarkNode *node) const;
    void markDirty();

    // Fixed at construction, so one model cannot switch between the two ways of listing.
    const bool showSubFolders;
    bool dirty = false;
    mutable bool unreadable = false;
    mutable QString fileName;
    mutable QByteArray knownText; // of the file, when it was last read or written
    // Sole owner of the top node; the raw pointers handed out by rootNode and nodeOf end with it.
    mutable std::unique_ptr<BookmarkNode> root;
    mutable QIcon diskFolderIcon;
};
