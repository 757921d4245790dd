/*
 * Reads a classic database through row callbacks that only fill containers in memory. For
 * categories, the parent links become a tree and the assignments are grouped by file. After both
 * queries have succeeded, one transaction creates the tags below a root tag and then assigns them
 * to the files. Ratings take a shorter way: their rows go straight into the caller's list and the
 * catalog isn't touched.
 */
#include "items/maintenance/classicimport.h"

#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "platform/lastslash.h"
#include "platform/trace.h"

#include <QFileInfo>
#include <QTextCodec>

// The limit counts bytes, not letters, and is applied to category labels only.
static constexpr int longestLabelBytes = 63;

// The old program wrote in the code page of its Windows.
static QString classicText(const QByteArray &bytes, int byteLimit = std::numeric_limits<int>::max())
{
    // The encoding is judged on all the bytes before the cut. A cut through a two-byte letter
    // would leave remaining bytes, and good UTF-8 would then be read as Windows-1252.
    QTextCodec *utf8 = QTextCodec::codecForName("UTF-8");
    QTextCodec::ConverterState whole, cut;
    utf8->toUnicode(bytes.constData(), bytes.size(), &whole);
    const bool isUtf8 = whole.invalidChars == 0 && whole.remainingChars == 0;
    QTextCodec *codec = isUtf8 ? utf8 : QTextCodec::codecForName("Windows-1252");
    return codec->toUnicode(bytes.constData(), qMin(bytes.size(), byteLimit), &cut); // drops half a letter
}

// Elsewhere than in a Windows path, a backslash belongs to a name.
static QString classicPath(const QByteArray &bytes)
{
    QString path = classicText(bytes);
    // "C:\Photos\a.jpg" becomes "C:/Photos/a.jpg", while "/home/a\b.jpg" stays as it is.
    const bool hasDrive = path.size() > 1 && path[0].isLetter() && path[1] == ':';
    return hasDrive || path.startsWith("\\\\") ? path.replace('\\', '/') : path;
}

namespace {

// The rows may come in any order, since the tags are created only when all are collected. With the
// rows (1, "Trips", -1) and (2, "Rome", 1), create(-1, root) makes Trips and then Rome below it.
struct ClassicTree {
    QHash<int, QList<TextNumber>> children; // label and id, by the parent's id
    QHash<int, int> tagIds;                 // by classic id

    // Each list of children is taken once, which ends any circle.
    void create(int classicParent, int parentTagId)
    {
        for (const TextNumber &child : children.take(classicParent)) {
            const int tagId = CDB::instance()->addTag(parentTagId, child.text, -1, false, {}, {});
            tagIds.insert(child.number, tagId);
            create(child.number, tagId);
        }
    }
};

} // namespace

static void assignCategories(const QString &path, const QList<int> &classicIds, const ClassicTree &tree)
{
    CDB *catalog = CDB::instance();
    int imageId = catalog->getImageId(path);
    // A file that already has a row needs no look at the disk. One without a row gets it only if
    // it exists.
    if (imageId < 0 && QFileInfo::exists(path))
        imageId = catalog->getOrCreateImageId(path, QFileInfo(path).lastModified(), 0);
    for (int classicId : classicIds) {
        // A category that can't be reached from the top level has no tag, so its assignments are
        // passed over.
        const int tagId = tree.tagIds.value(classicId, -1);
        if (imageId >= 0 && tagId >= 0)
            catalog->assignTagRaw(imageId, tagId);
    }
}

bool importClassicCategories(const QString &path)
{
    SqlConnection classic;
    ClassicTree tree;
    // Grouped by the raw path, so that the image id is looked up once for each file.
    QMap<QByteArray, QList<int>> fileCategories;
    const auto collectCategory = [&](const SqlRow &row) {
        tree.children[row.integer(2)].append({ classicText(row.bytes(1), longestLabelBytes), row.integer(0) });
    };
    const auto collectAssignment = [&](const SqlRow &row) {
        platform::trace("=> %d %d %s\n", row.integer(0), row.integer(1), row.bytes(2).constData());
        fileCategories[row.bytes(2)].append(row.integer(1));
    };
    // query() answers nonzero on failure, the reverse of open(). The catalog is still unchanged
    // here.
    if (!classic.open(path.toUtf8(), SqlConnection::Access::existing)
        || classic.query("SELECT i, f, pi, ci, ni FROM t1", {}, collectCategory)
        || classic.query("SELECT t3.[if], ic, t2.f FROM t3 INNER JOIN t2 ON t3.[if] = t2.i;", {}, collectAssignment))
        return false;
    // Without assignments the tree isn't created either, and this counts as success.
    if (fileCategories.isEmpty())
        return true;

    CDB *catalog = CDB::instance();
    catalog->beginTransaction();
    const int rootTagId = catalog->addTag(-1, "Lumora", -1, false, {}, {});
    if (rootTagId >= 0) {
        // Top-level categories have the parent -1.
        tree.create(-1, rootTagId);
        for (auto file = fileCategories.cbegin(); file != fileCategories.cend(); ++file)
            assignCategories(classicPath(file.key()), file.value(), tree);
    }
    // The commit comes first in the condition, so the transaction is ended even when the root tag
    // could not be made.
    return catalog->commitTransaction() == 0 && rootTagId >= 0;
}

bool readClassicRatings(const QString &path, QList<ClassicRating> &ratings)
{
    SqlConnection classic;
    const auto collect = [&](const SqlRow &row) {
        const QString folder = classicPath(row.bytes(0));
        ratings.append({ platform::withLastSlash(folder), row.text(1), row.integer(2), row.integer(3) });
    };
    // Rows collected before a failure stay in the list.
    return classic.open(path.toUtf8(), SqlConnection::Access::existing)
        && !classic.query("SELECT Folders.Pathname, Images.Filename, Images.Rating, Images.Color FROM Folders, Images "
                          "WHERE Folders.FolderID=Images.FolderID AND (Images.Rating > 0 OR Images.Color > 0);",
            {}, collect);
}
