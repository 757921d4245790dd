/*
 * Keeps a tree linked in both directions and turns it into keyword paths, row numbers and a
 * stream. A node's parent pointer and its parent's list of children must change together, which
 * insertChild(), removeChild(), removeChildren() and the destructor see to. Each node remembers
 * its last row, and row() repairs that number when the list has shifted. Copying, visiting,
 * writing and reading go down the subtree by recursion.
 */
#include "items/categories/categorynode.h"

#include "core/icons.h"
#include "items/categories/categorymanager.h"

#include <QDataStream>
#include <QIcon>

CategoryNode::CategoryNode(const QString &label, int type, int tagId, CategoryNode *parent)
    : type(type)
    , label(label)
    , tagId(tagId)
{
    if (parent)
        parent->insertChild(this);
}

CategoryNode::~CategoryNode()
{
    if (parent)
        parent->removeChild(this);
    // The child's parent is cleared first, or its destructor would take it out of the list that
    // this loop walks.
    for (CategoryNode *child : qAsConst(children)) {
        child->parent = nullptr;
        delete child;
    }
}

QString CategoryNode::path() const
{
    const int otherId = CategoryManager::instance()->otherRootId();
    QString text = hidden ? QString() : label;
    // The walk ends below a group or the "Other" root. "Dog" below a hidden "Pets" below "Animals"
    // gives "Animals|Dog".
    for (const CategoryNode *node = parent; node && node->tagId != -1 && node->tagId != otherId; node = node->parent) {
        if (!node->hidden)
            text.prepend(node->label + '|');
    }
    return text;
}

QIcon CategoryNode::icon() const
{
    const bool isGroup = tagId == -1;
    QString name;
    if (type == Category)
        name = isGroup ? "item_category" : "cat";
    else if (type == Rating)
        name = isGroup ? "item_rating" : QString("rating%1").arg(tagId);
    else if (type == ColorLabel)
        name = isGroup ? "item_label" : QString("label%1").arg(tagId);
    else if (type == People && isGroup)
        name = "item_face";
    else if (type == Album && isGroup)
        name = "item_album";
    return name.isEmpty() ? QIcon() : namedIcon(name + ".png");
}

// Views ask for this all the time, and imported keywords make thousands of siblings.
int CategoryNode::row() const
{
    if (!parent)
        return -1;
    // value() gives null for a row past the end, so an outdated number is harmless. One miss
    // renumbers all siblings, and the calls for the others then hit at once.
    if (parent->children.value(lastKnownRow) != this) {
        for (int i = 0; i < parent->children.size(); ++i)
            parent->children.at(i)->lastKnownRow = i;
    }
    return lastKnownRow;
}

// Counts the siblings that sort before this node, so the list itself needn't be sorted. Among
// "ant", "Dog" and "bee", "Dog" gets 2. Equal labels keep their present order.
int CategoryNode::sortedRow() const
{
    if (!parent)
        return -1;
    const int ownRow = row();
    int lower = 0;
    for (int i = 0; i < parent->children.size(); ++i) {
        const int order = parent->children.at(i)->label.compare(label, Qt::CaseInsensitive);
        lower += order < 0 || (order == 0 && i < ownRow);
    }
    return lower;
}

bool CategoryNode::contains(const CategoryNode *node) const
{
    // A node contains itself, and null is in no node.
    while (node && node != this)
        node = node->parent;
    return node;
}

void CategoryNode::forEach(const std::function<void(CategoryNode *)> &visit)
{
    visit(this);
    for (CategoryNode *child : qAsConst(children))
        child->forEach(visit);
}

CategoryNode *CategoryNode::copy() const
{
    auto *copy = new CategoryNode(label, type, tagId);
    copy->reserved = reserved;
    copy->count = count;
    copy->hidden = hidden;
    copy->description = description;
    for (const CategoryNode *child : children)
        copy->insertChild(child->copy());
    return copy;
}

void CategoryNode::insertChild(CategoryNode *node, int row)
{
    // The node leaves its old place first, so row counts in the list without it. Moving A in A, B,
    // C to row 2 gives B, C, A. A negative or too large row appends.
    if (node->parent)
        node->parent->removeChild(node);
    node->parent = this;
    node->lastKnownRow = row < 0 ? children.size() : qMin(row, children.size());
    children.insert(node->lastKnownRow, node);
}

void CategoryNode::removeChild(CategoryNode *node)
{
    if (node->parent != this)
        return;
    children.removeAt(node->row());
    // Cleared only now, because row() needs the parent to find the position.
    node->parent = nullptr;
}

void CategoryNode::removeChildren(int row, int count)
{
    // Going from the last to the first keeps the remaining positions valid.
    for (int i = row + count - 1; i >= row; --i) {
        CategoryNode *child = children.takeAt(i);
        child->parent = nullptr;
        delete child;
    }
}

void CategoryNode::moveToEnd(CategoryNode *node)
{
    insertChild(node);
}

void CategoryNode::write(QDataStream &stream) const
{
    // read() takes the fields in this same order. The label is there twice, and the second one
    // wins.
    stream << label << type << label << tagId << reserved << count << hidden << description << qint32(children.size());
    for (const CategoryNode *child : children)
        child->write(stream);
}

void CategoryNode::read(QDataStream &stream)
{
    int childCount = 0;
    stream >> label >> type >> label >> tagId >> reserved >> count >> hidden >> description >> childCount;
    // Each child is linked before it is read, so a stream that breaks off leaves a tree that is
    // still owned. The status check ends the loop when the count promises more than the stream
    // holds.
    for (int i = 0; i < childCount && stream.status() == QDataStream::Ok; ++i)
        (new CategoryNode({}, Category, -1, this))->read(stream);
}
