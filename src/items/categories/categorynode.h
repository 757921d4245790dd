// A node of the category tree, and of the Catalog Filter's tree. It owns its children. GUI thread.
#pragma once

#include <QList>
#include <QString>

#include <functional>

class QDataStream;
class QIcon;

struct CategoryNode {
    enum Type {
        Root = 0,
        TaggedFiles = 1,
        Category = 2,
        Rating = 3,
        ColorLabel = 4,
        SpecialItems = 5,
        Uncategorized = 6,
        All = 7,
        People = 8,
        Album = 9,
    };

    // With a parent, the node becomes its last child.
    explicit CategoryNode(
        const QString &label = {}, int type = Category, int tagId = -1, CategoryNode *parent = nullptr);
    ~CategoryNode(); // leaves its parent
    Q_DISABLE_COPY(CategoryNode)

    CategoryNode *parent = nullptr;
    int type;
    QString label;
    int tagId; // -1 for a group; else the tag, rating, label or album, or -2
    int reserved = 0;
    int count = -1; // images that carry this very tag; -1 before they are counted
    bool hidden = false;
    QString description;
    QList<CategoryNode *> children;

    // The keyword that is written into files: "Animals|Dog", without hidden levels and "Other".
    QString path() const;
    QIcon icon() const;
    int row() const;
    int sortedRow() const;
    bool contains(const CategoryNode *node) const;
    void forEach(const std::function<void(CategoryNode *)> &visit);
    CategoryNode *copy() const; // with its subtree, without a parent

    void insertChild(CategoryNode *node, int row = -1);
    void removeChild(CategoryNode *node);    // without destroying it
    void removeChildren(int row, int count); // destroys them
    void moveToEnd(CategoryNode *node);

    void write(QDataStream &stream) const;
    void read(QDataStream &stream);

private:
    mutable int lastKnownRow = 0;
};
