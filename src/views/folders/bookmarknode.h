// One entry of the tree of favourites, and the text form of that tree. A node owns its children.
#pragma once

#include <QString>

#include <memory>
#include <vector>

struct BookmarkNode {
    enum Kind { Folder = 1, Bookmark = 2, DiskFolder = 3 };

    explicit BookmarkNode(Kind nodeKind = Bookmark, const QString &nodeLabel = {}, const QString &nodePath = {})
        : kind(nodeKind)
        , label(nodeLabel)
        , pathname(nodePath)
    {
    }

    // -1 appends.
    BookmarkNode *add(std::unique_ptr<BookmarkNode> child, int position = -1);
    std::unique_ptr<BookmarkNode> take(int position);
    int childCount() const { return int(children.size()); }
    int row() const;
    // The folder to open; empty for a folder of favourites.
    QString fullPath() const;

    // Answers a root that holds what the lines describe. A line that makes no sense gives a blank entry.
    static std::unique_ptr<BookmarkNode> read(const QByteArray &text);
    QByteArray write(bool withBlankEntries) const;
    // Whether a node of this kind would read back with this label.
    static bool isStorableLabel(Kind kind, const QString &label);

    Kind kind;
    QString label;
    QString pathname;
    BookmarkNode *parent = nullptr;
    std::vector<std::unique_ptr<BookmarkNode>> children;
    bool listed = false;        // the subfolders on the disk are or become children
    bool hasSubFolders = false; // on the disk
};
