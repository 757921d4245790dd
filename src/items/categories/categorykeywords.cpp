/*
 * Works out which files carry a category's former keyword and has it replaced or removed there.
 * keywordsBelow notes the names before a change; changesOf compares them with the names after it
 * and builds a KeywordChange per file. writeKeywords asks the user where needed, settles the
 * faces, stores the list in a JobJournal and hands it to MarkWriter. finishKeywordsInFiles takes
 * up journals that were left behind, drops what no longer applies and gives the rest to the same
 * writer.
 */
#include "items/categories/categorykeywords.h"

#include "catalog/categorypath.h"
#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "core/recordstream.h"
#include "items/categories/categorymanager.h"
#include "items/operations/markwriter.h"
#include "libzov/core/parallel.h"
#include "metadata/writing/photometadata.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "platform/volumes.h"
#include "widgets/diskanswer.h"
#include "widgets/notice.h"

#include <QApplication>

// For the files of these categories. Who is no keyword before or afterwards leaves the files alone.
static QList<KeywordChange> changesOf(const QHash<int, QString> &former, const std::function<QString(int)> &nameNow)
{
    // A null name says that the category has no keyword now, and it is passed over. A name that is
    // empty but not null asks for the old keyword to be removed without a new one.
    QHash<int, QString> changed;
    for (auto tag = former.begin(); tag != former.end(); ++tag) {
        const QString name = nameNow(tag.key());
        if (!tag->isEmpty() && !name.isNull() && name != *tag)
            changed[tag.key()] = name;
    }
    CDB *catalog = CDB::instance();
    const QList<CatalogFileEntry> files
        = changed.isEmpty() ? QList<CatalogFileEntry>() : catalog->getImagesWithTags(changed.keys());
    QVector<int> imageIds;
    for (const CatalogFileEntry &file : files)
        imageIds.append(file.entry.imageId);
    QHash<int, KeywordChange> byImage;
    // This gives all tags of these images, so the ones that did not change are filtered out.
    for (const auto &[imageId, tagId] : files.isEmpty() ? QList<QPair<int, int>>() : catalog->getImagesTags(imageIds)) {
        if (!changed.contains(tagId))
            continue;
        byImage[imageId].removed.append(former[tagId]);
        if (changed[tagId].isEmpty())
            continue;
        byImage[imageId].added.append(changed[tagId]);
        // Only a new last part is a renaming: "Animals|Dog" to "Animals|Hound" gives Dog and
        // Hound, while a move to "Pets|Dog" gives none.
        const QString before = former[tagId].section('|', -1), now = changed[tagId].section('|', -1);
        if (before != now)
            byImage[imageId].renamed = QStringList{ before, now };
    }
    QList<KeywordChange> changes;
    for (const CatalogFileEntry &file : files) {
        const KeywordChange change = byImage.value(file.entry.imageId);
        changes.append({ file, change.removed, change.added, change.renamed });
    }
    return changes;
}

// Goes by the keywords that the catalog has noted for the file and does not open the file. A '|'
// at the end is ignored, and the last name alone is enough: "Dog" matches a removed "Animals|Dog".
static bool isInFile(const KeywordChange &change)
{
    const QStringList inFile = CDB::instance()->getImageProp(change.file.entry.imageId, CDB::fileKeywords);
    return std::any_of(inFile.begin(), inFile.end(), [&](QString keyword) {
        keyword.chop(keyword.endsWith('|'));
        return std::any_of(change.removed.begin(), change.removed.end(),
            [&](const QString &path) { return path == keyword || path.section('|', -1) == keyword; });
    });
}

static QString pathOf(const KeywordChange &change)
{
    return catalogSettings().fromStoredPath(change.file.path);
}

// Tries it with what it has read, and writes nothing.
static QSet<QString> filesWithFaces(const QStringList &paths, const QStringList &renamed, LongWork &work)
{
    // One byte for each file, since the tasks write side by side; the bits of a vector<bool> would
    // share bytes.
    std::vector<char> found(size_t(paths.size()));
    work.count = paths.size();
    zovParallelTasks(paths.size(), QThread::idealThreadCount(), withSettings([&](int i) {
        // After a stop, the remaining files are not read and count as having no such face.
        found[size_t(i)] = !work.stop && XmpMetadata(readMetadata(paths[i]).blocks).renameFaces(renamed[0], renamed[1]);
        ++work.done;
    }));
    QSet<QString> files;
    for (int i = 0; i < paths.size(); ++i) {
        if (found[size_t(i)])
            files.insert(paths[i]);
    }
    return files;
}

// Changes the catalog only. The file gets the new name by way of renamedFacesKey in giveToWriter.
static void renamePerson(int imageId, const QStringList &renamed)
{
    CDB *catalog = CDB::instance();
    QStringList people = catalog->getImageProp(imageId, CDB::personNames);
    if (!people.contains(renamed[0]))
        return;
    std::replace(people.begin(), people.end(), renamed[0], renamed[1]);
    catalog->setImageProp(imageId, CDB::personNames, people);
}

// Other programs know a person by the faces. But a flower may have her name, so the user is asked. Where the faces
// stay, `renamed` is empty afterwards.
static void askAboutFaces(QWidget *parentWidget, QList<KeywordChange> *changes)
{
    QStringList paths, renamed;
    for (const KeywordChange &change : qAsConst(*changes)) {
        if (change.renamed.isEmpty())
            continue;
        paths.append(pathOf(change));
        // One pair of names stands for the whole list, in the search as well as in the question.
        renamed = change.renamed;
    }
    if (paths.isEmpty())
        return;
    const auto files = askDiskForMany(CategoryManager::tr("Looking for faces with this name..."),
        [=](LongWork &work) { return filesWithFaces(paths, renamed, work); });
    const QString question = CategoryManager::tr(
        "In %n photo(s), a face has the name \"%1\".\n\nDo you want to rename these faces to \"%2\", too?", nullptr,
        files ? files->size() : 0);
    // No answer from the search, no hit and a No from the user all come to the same: the loop
    // below clears `renamed` everywhere.
    const bool isWanted = files && !files->isEmpty()
        && confirmWarning(parentWidget, CategoryManager::tr("Category"), question.arg(renamed[0], renamed[1]));
    for (KeywordChange &change : *changes) {
        if (isWanted && files->contains(pathOf(change)))
            renamePerson(change.file.entry.imageId, renamed);
        else
            change.renamed.clear();
    }
    // Sent once, after the catalog has got all the new names.
    if (isWanted)
        emit CategoryManager::instance()->faceModelHasChanged();
}

static const char journalKind[] = "keywords";

// The image id is not stored; finishKeywordsInFiles looks it up again by the path. The operator
// below must read in the same order.
static QDataStream &operator<<(QDataStream &out, const KeywordChange &change)
{
    return out << change.file.path << change.removed << change.added << change.renamed;
}

static QDataStream &operator>>(QDataStream &in, KeywordChange &change)
{
    return in >> change.file.path >> change.removed >> change.added >> change.renamed;
}

static void giveToWriter(const QList<KeywordChange> &changes, bool exportKeywords, std::shared_ptr<JobJournal> journal)
{
    // A copy, since exportKeywords may differ from the setting for this batch.
    MetadataUpdateOptions options = MyThumbSettings::instance()->metadataOptions;
    options.exportKeywords = exportKeywords;
    for (const KeywordChange &change : changes) {
        QVariantMap marks{ { addedKeywordsKey, change.added }, { removedKeywordsKey, change.removed } };
        if (!change.renamed.isEmpty())
            marks[renamedFacesKey] = change.renamed;
        // The jobs share the journal, so it lives as long as one of them holds it.
        MarkWriter::instance()->add(pathOf(change), { change.file.entry.imageId, marks, options, {}, { journal } });
    }
}

void finishKeywordsInFiles(QObject *context)
{
    struct Left {
        std::shared_ptr<JobJournal> journal;
        bool waitsForDrive = false, exportKeywords = false;
        QList<KeywordChange> changes = {};
    };
    // The id is fetched while still on the GUI thread and captured, so that the work does not have
    // to ask CategoryManager.
    const auto find = [otherRootId = CategoryManager::instance()->otherRootId()] {
        QVector<Left> found;
        CDB *catalog = CDB::instance();
        if (!catalog->isConnected()) // and may be next time
            return found;
        for (auto &journal : JobJournal::leftBehind(journalKind)) {
            Left left{ std::move(journal) };
            left.journal->leaveForNextStart(true); // the window may be closed before it hears of this
            RecordStream(left.journal->content()) >> left.exportKeywords >> left.changes;
            const QHash<int, TagRow> tags = tagsById(catalog->getTagTree(false));
            const auto isDone = [&](KeywordChange &change) {
                const QString path = pathOf(change);
                // Needed first, as the tags are looked up by this id.
                change.file.entry.imageId = catalog->getImageId(path);
                // A list that waits for a drive can be months old, and the photo may have its former category again.
                for (const auto &assignment : catalog->getImagesTags({ change.file.entry.imageId }))
                    change.removed.removeAll(exportedCategoryPath(assignment.second, tags, otherRootId));
                // The photo has left the catalog or does not have the keyword, so nothing remains
                // to be done.
                if (change.file.entry.imageId <= 0 || !isInFile(change))
                    return true;
                const bool exists = QFileInfo::exists(path);
                // A missing file leaves the list either way. If its drive is absent, the journal
                // stays for the next start with its whole content, and this check then sorts out
                // again what is done.
                left.waitsForDrive |= !exists && platform::isVolumeAbsent(path);
                return !exists;
            };
            left.changes.erase(std::remove_if(left.changes.begin(), left.changes.end(), isDone), left.changes.end());
            found.append(left);
        }
        return found;
    };
    askDiskAside(nullptr, context, 0, find, [](const QVector<Left> &found, bool) {
        for (const Left &left : found) {
            // Takes back the precaution from `find` unless a drive is awaited. It is decided
            // before the writer gets its share of the journal.
            left.journal->leaveForNextStart(left.waitsForDrive);
            giveToWriter(left.changes, left.exportKeywords, left.journal);
        }
    });
}

// Who is to be asked is asked about those files that have the keyword.
static void writeKeywords(
    QWidget *parentWidget, const QList<KeywordChange> &changes, const std::function<bool(int files)> &mayWrite)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    QList<KeywordChange> written = changes;
    // An empty mayWrite means that nobody is asked, and then the list is not narrowed to the files
    // with the keyword.
    if (mayWrite) {
        written.erase(std::remove_if(written.begin(), written.end(), std::not_fn(isInFile)), written.end());
        if (written.isEmpty() || !mayWrite(written.size()))
            return;
    }
    if (written.isEmpty())
        return;
    // Comes before the journal is written, so that the journal holds the user's answer about the
    // faces.
    askAboutFaces(parentWidget, &written);
    // A Yes from the user switches the export on for this batch although the setting is off. With
    // updateSidecar on, the setting stands.
    const bool exportKeywords = options.exportKeywords || (mayWrite && !options.updateSidecar);
    const auto journal = std::make_shared<JobJournal>(journalKind);
    QByteArray content;
    RecordStream(&content) << exportKeywords << written;
    // Written before the writer gets its first job, so that the list is left behind if the program
    // ends early.
    journal->write(content);
    giveToWriter(written, exportKeywords, journal);
}

void replaceInFiles(QWidget *parentWidget, const QList<KeywordChange> &changes)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    // With either option on, the files follow without this question.
    if (options.exportKeywords || options.updateSidecar)
        return writeKeywords(parentWidget, changes, {});
    writeKeywords(parentWidget, changes, [=](int files) {
        return confirmWarning(parentWidget, CategoryManager::tr("Category"),
            CategoryManager::tr(
                "%n file(s) have the old category as a keyword, which brings it back when they are read "
                "again.\n\nDo you want to replace it in the files, too?",
                nullptr, files));
    });
}

QHash<int, QString> keywordsBelow(const QList<int> &tagIds)
{
    QHash<int, QString> keywords;
    for (int id : tagIds) {
        // An id without a node adds nothing. A hidden category gets an empty name, by which
        // changesOf leaves its files alone.
        if (CategoryNode *node = CategoryManager::instance()->nodeOfCategory(id))
            node->forEach(
                [&](const CategoryNode *below) { keywords[below->tagId] = below->hidden ? QString() : below->path(); });
    }
    return keywords;
}

void followInFiles(QWidget *parentWidget, const QHash<int, QString> &former)
{
    // For a category without a keyword the list is empty and value(0) gives a null string, which
    // changesOf passes over.
    const auto nameNow = [](int id) { return CategoryManager::instance()->keywordsOf({ id }).value(0); };
    replaceInFiles(parentWidget, changesOf(former, nameNow));
}

void followInFilesLater(const QHash<int, QString> &former)
{
    // Runs when control is back in the event loop, after the calling view has finished. `former`
    // is copied into the lambda, and the active window is looked up only then.
    QTimer::singleShot(0, CategoryManager::instance(), [=] { followInFiles(QApplication::activeWindow(), former); });
}

void askAndRemoveFromFiles(QWidget *parentWidget, const QString &title, const QHash<int, QString> &deleted)
{
    // Has to run while the catalog still links images to these tags, as changesOf finds the files
    // by them. Unlike replaceInFiles, this asks whatever the options are.
    writeKeywords(parentWidget, changesOf(deleted, [](int) { return QString(""); }), [=](int files) {
        return confirmWarning(parentWidget, title,
            CategoryManager::tr(
                "%n file(s) have the category as a keyword, and keep it. \"Update catalog from files\" "
                "would bring the category back.\n\nDo you want to remove the keyword from the files, too?",
                nullptr, files));
    });
}
