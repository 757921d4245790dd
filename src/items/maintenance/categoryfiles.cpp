/*
 * Writes the category tree as text, JSON or XML, and reads the text form back into the catalog.
 * The export works on a copy of the tree made in the constructor, so its thread does not touch the
 * live nodes. For each format a loop over the top categories heeds cancelling, and a recursive
 * function writes one whole branch. In the text form the number of tabs gives the depth, from
 * which the import finds the parents again.
 */
#include "items/maintenance/categoryfiles.h"

#include "catalog/cdb.h"
#include "core/extensions.h"
#include "items/categories/categorymanager.h"
#include "platform/text.h"
#include "platform/wholefile.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QTextCodec>
#include <QTextStream>

QString jsonString(const QString &text)
{
    // A QJsonDocument holds an array or an object, not a bare string. So the text is wrapped in an
    // array of one, which takes care of quotes and escapes, and the two brackets are cut off
    // again.
    const QByteArray array = QJsonDocument(QJsonArray{ text }).toJson(QJsonDocument::Compact);
    return QString::fromUtf8(array.mid(1, array.size() - 2));
}

QString xmlText(const QString &text)
{
    QString allowed;
    // Going by whole code points keeps a letter beyond U+FFFF in one piece, where QString has two
    // halves. Characters that are not allowed vanish: "a", U+0001, "b" becomes "ab".
    for (const uint letter : text.toUcs4()) {
        const bool isWhite = letter == '\t' || letter == '\n' || letter == '\r';
        if ((letter >= ' ' || isWhite) && letter != 0xFFFE && letter != 0xFFFF)
            allowed += QString::fromUcs4(&letter, 1);
    }
    return allowed;
}

MyExportCategoriesProcess::MyExportCategoriesProcess(const QString &path)
    : path(path)
    , as(platform::WriteAs::thisFile(path))
    , tree(CategoryManager::instance()->root()->copy())
{
}

MyExportCategoriesProcess::~MyExportCategoriesProcess() = default;

void MyExportCategoriesProcess::run()
{
    platform::WholeFile file(path, as);
    if (!file.open(QIODevice::WriteOnly))
        return;
    QTextStream out(&file);
    out.setCodec("UTF-8");
    // The import recognizes UTF-8 by this mark and would otherwise read the text in the local
    // encoding. XML names its encoding in its first line.
    out.setGenerateByteOrderMark(!hasExtension(path, { "xml" }));
    if (hasExtension(path, { "json" }))
        writeJson(out);
    else if (hasExtension(path, { "xml" }))
        writeXml(out);
    else
        writeText(out);
    // The buffer must be in the file before the status is tested and the file is committed.
    out.flush();
    succeeded = cancelled || (out.status() == QTextStream::Ok && file.commit());
}

static void writeTextLines(QTextStream &out, const CategoryNode *node, int depth)
{
    // A hidden "Trip" below a top category is written as one tab and "[Trip]".
    out << tabs(depth) << (node->hidden ? '[' + node->label + ']' : node->label) << "\r\n";
    for (const CategoryNode *child : node->children)
        writeTextLines(out, child, depth + 1);
}

void MyExportCategoriesProcess::writeText(QTextStream &out) const
{
    // The root itself is not written; its children have depth 0.
    for (int i = 0; i < tree->children.size() && !cancelled; ++i)
        writeTextLines(out, tree->children.at(i), 0);
}

static void writeJsonObject(QTextStream &out, const CategoryNode *node, int depth)
{
    // The comma goes in front of a member, so a category that is not hidden and has no children
    // ends without one.
    const QString nextMember = ",\n" + tabs(depth + 1);
    out << tabs(depth) << "{\n" << tabs(depth + 1) << "\"label\": " << jsonString(node->label);
    if (node->hidden)
        out << nextMember << "\"hidden\": \"true\"";
    if (!node->children.isEmpty()) {
        out << nextMember << "\"child\": [\n";
        for (const CategoryNode *child : node->children) {
            writeJsonObject(out, child, depth + 2);
            out << (child == node->children.last() ? "\n" : ",\n");
        }
        out << tabs(depth + 1) << ']';
    }
    out << '\n' << tabs(depth) << '}';
}

void MyExportCategoriesProcess::writeJson(QTextStream &out) const
{
    out << "{\n\t\"keywords\": [";
    for (int i = 0; i < tree->children.size() && !cancelled; ++i) {
        out << (i == 0 ? "\n" : ",\n");
        writeJsonObject(out, tree->children.at(i), 2);
    }
    out << "\n]\n}\n";
}

static void writeXmlElement(QTextStream &out, const CategoryNode *node, int depth)
{
    // xmlText() removes what no escape could express. toHtmlEscaped() then replaces the double
    // quote too, which would otherwise end the attribute.
    out << tabs(depth) << "<Keyword label=\"" << xmlText(node->label).toHtmlEscaped() << '"';
    if (node->hidden)
        out << " hidden=\"true\"";
    if (node->children.isEmpty()) {
        out << " />\n";
        return;
    }
    out << ">\n" << tabs(depth + 1) << "<Child>\n";
    for (const CategoryNode *child : node->children)
        writeXmlElement(out, child, depth + 2);
    out << tabs(depth + 1) << "</Child>\n" << tabs(depth) << "</Keyword>\n";
}

void MyExportCategoriesProcess::writeXml(QTextStream &out) const
{
    out << "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<Keywords_Tree>\n";
    for (int i = 0; i < tree->children.size() && !cancelled; ++i)
        writeXmlElement(out, tree->children.at(i), 1);
    out << "</Keywords_Tree>\n";
}

// Changes the text only when both brackets are there: "[Trip]" becomes "Trip", but "[Trip" stays a
// plain label.
static bool takeBrackets(QString &text, char opening, char closing)
{
    if (!text.startsWith(opening) || !text.endsWith(closing))
        return false;
    text = text.mid(1, text.size() - 2);
    return true;
}

void MyImportCategoriesProcess::run()
{
    QFile file(path);
    succeeded = file.open(QIODevice::ReadOnly);
    if (!succeeded)
        return;
    const QByteArray bytes = file.readAll();
    // The codec is null when the bytes have no Unicode mark, as in a file from an editor that
    // writes the local encoding.
    const QTextCodec *marked = QTextCodec::codecForUtfText(bytes, nullptr);
    QString text = marked ? marked->toUnicode(bytes) : platform::textFromLocal(bytes);
    QTextStream in(&text);

    CDB *catalog = CDB::instance();
    const CatalogTransaction transaction(catalog);
    // The parent -1 stands for the top level.
    int previousDepth = 0, parentId = -1, lastId = -1;
    QString line, lastLabel;
    while (!cancelled && in.readLineInto(&line)) {
        int depth = 0;
        while (depth < line.size() && line[depth] == '\t')
            ++depth;
        QString label = line.mid(depth);
        if (takeBrackets(label, '{', '}')) {
            // A line in braces is no category: it maps its text to the label above it. Depth and
            // parent stay untouched, so the next line is still compared with the last category.
            corrections.insert(label, lastLabel);
            continue;
        }
        const bool hidden = takeBrackets(label, '[', ']');
        if (label.isEmpty())
            continue;

        // parentId is the parent for the current depth. Take "Family", then "Anna" with one tab,
        // "Trip" with two and "Ben" with one. Each step down makes the line before the parent, so
        // "Trip" goes below "Anna". For "Ben" the depth falls from 2 to 1, and one step up from
        // "Anna" gives "Family" again.
        if (depth == previousDepth + 1)
            parentId = lastId;
        for (int level = depth; level < previousDepth; ++level)
            parentId = catalog->getTagParent(parentId);
        lastId = catalog->addTag(parentId, label, -1, hidden, {}, {});
        lastLabel = label;
        previousDepth = depth;
    }
}
