#include "views/folders/bookmarknode.h"

#include "platform/lastslash.h"
#include "platform/text.h"

static const QLatin1String separator("\"*\"");

static std::unique_ptr<BookmarkNode> readFavorite(const QString &line)
{
    const int labelEnd = line.indexOf(separator, 1);
    if (!line.startsWith('"') || labelEnd <= 1)
        return std::make_unique<BookmarkNode>();
    QString path = line.mid(labelEnd + separator.size());
    if (path.endsWith('"'))
        path.chop(1);
    return std::make_unique<BookmarkNode>(BookmarkNode::Bookmark, line.mid(1, labelEnd - 1), path);
}

BookmarkNode *BookmarkNode::add(std::unique_ptr<BookmarkNode> child, int position)
{
    child->parent = this;
    return children.insert(position < 0 ? children.end() : children.begin() + position, std::move(child))->get();
}

std::unique_ptr<BookmarkNode> BookmarkNode::take(int position)
{
    std::unique_ptr<BookmarkNode> child = std::move(children[position]);
    children.erase(children.begin() + position);
    child->parent = nullptr;
    return child;
}

int BookmarkNode::row() const
{
    const auto &siblings = parent->children;
    const auto self
        = std::find_if(siblings.begin(), siblings.end(), [this](const auto &node) { return node.get() == this; });
    return int(self - siblings.begin());
}

QString BookmarkNode::fullPath() const
{
    if (kind != DiskFolder)
        return pathname;
    const QString folder = parent->fullPath();
    return platform::withLastSlash(folder) + label;
}

std::unique_ptr<BookmarkNode> BookmarkNode::read(const QByteArray &text)
{
    auto root = std::make_unique<BookmarkNode>();
    BookmarkNode *folder = root.get();
    for (const QByteArray &bytes : text.split('\n')) {
        const QString line = platform::textFromLocal(bytes.endsWith('\r') ? bytes.chopped(1) : bytes);
        if (line.startsWith("</"))
            folder = folder->parent ? folder->parent : folder;
        else if (line.startsWith('<'))
            folder = folder->add(std::make_unique<BookmarkNode>(Folder, line.mid(1, line.size() - 2)));
        else if (!line.isEmpty())
            folder->add(readFavorite(line));
    }
    return root;
}

QByteArray BookmarkNode::write(bool withBlankEntries) const
{
    QByteArray text;
    for (const auto &child : children)
        text += child->write(withBlankEntries);
    if (kind == Folder)
        return '<' + label.toUtf8() + ">\n" + text + "</" + label.toUtf8() + ">\n";
    if (kind == Bookmark && (withBlankEntries || !pathname.isEmpty()))
        text += QString('"' + label + separator + pathname + "\"\n").toUtf8();
    return text;
}

bool BookmarkNode::isStorableLabel(Kind kind, const QString &label)
{
    if (label.isEmpty() || label.contains('\n'))
        return false;
    return kind == Folder ? !label.startsWith('/') : !QString(label + '"').contains(separator);
}
