/*
 * Brings catalog and files into step, in either direction. Towards the catalog, files are read in
 * parallel in portions, and each portion is then stored in one transaction; folders among them are
 * expanded afterwards. Towards the files, the marks of each row are compared with those in the
 * file and with what both last shared, so that a removed category can be told from one the catalog
 * never had. After a write, the file is read back and the shared state noted for the next
 * comparison.
 */
#include "items/maintenance/updateprocesses.h"

#include "catalog/categorypath.h"
#include "catalog/cdb.h"
#include "catalog/filemarks.h"
#include "core/mythumbsettings.h"
#include "items/categories/categorymanager.h"
#include "items/maintenance/entryreader.h"
#include "items/model/itemmodel.h"
#include "items/operations/filewriters.h"
#include "items/operations/itemprocess.h"
#include "metadata/keywords.h"
#include "metadata/writing/colorlabels.h"
#include "metadata/writing/photometadata.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "widgets/diskanswer.h"

#include <QDirIterator>

// The iterator enters no folder twice, whatever the links say.
static QStringList filesBelow(const QString &folder, const std::atomic<bool> &stop)
{
    QStringList paths;
    QDirIterator entries(folder, QDir::Files, QDirIterator::Subdirectories | QDirIterator::FollowSymlinks);
    // After a stop the list is incomplete, so callers test the flag themselves.
    while (entries.hasNext() && !stop)
        paths.append(entries.next());
    return paths;
}

namespace {

// Brings entries of the catalog up to date.
class EntryUpdater {
public:
    EntryUpdater(LongWork &work, bool ownMarksMayGo)
        : work(work)
        , reader(MyThumbSettings::instance()->metadataOptions.importKeywords, ownMarksMayGo)
    {
    }

    // Answers the folders among them, which are left alone.
    QStringList update(const QStringList &paths, bool selected);

    // Grows over all calls of update() on the same object.
    QStringList filesWithOtherMarks;

private:
    // Without a job there is nothing to write: a folder, a file that may not be stored, or one
    // that a stop left unread.
    struct Entry {
        bool isFolder = false;
        int outdatedId = 0;
        std::shared_ptr<ThumbJob> job;
    };

    Entry read(const QFileInfo &file, bool selected) const;
    bool write(const Entry &entry) const;

    LongWork &work;
    const EntryReader reader;
    CDB *const catalog = CDB::instance();
    const bool importsFaces = MyThumbSettings::instance()->metadataOptions.importFace;
};

} // namespace

// Runs on several threads at once, so it changes no member. Only selected files are tested for
// access and permission and have their old row looked up; those found below a folder keep the id
// 0.
EntryUpdater::Entry EntryUpdater::read(const QFileInfo &file, bool selected) const
{
    Entry entry;
    entry.isFolder = file.isDir();
    if (entry.isFolder || (selected && !(file.isReadable() && reader.mayStore(file))))
        return entry;
    if (selected)
        entry.outdatedId = catalog->getImageId(file.absoluteFilePath());
    entry.job = reader.read(file);
    return entry;
}

// False when the user has set other marks here, which stay.
bool EntryUpdater::write(const Entry &entry) const
{
    // The old state goes before finish() stores the new one. In the reverse order, the names just
    // read from the file would be deleted again.
    catalog->invalidateImage(entry.outdatedId);
    if (importsFaces && entry.outdatedId > 0)
        catalog->deleteImageProp(entry.outdatedId, CDB::personNames);
    entry.job->finish();
    return !entry.job->ownMarksStayed;
}

QStringList EntryUpdater::update(const QStringList &paths, bool selected)
{
    QStringList folders;
    // 250 paths are handled as 0 to 99, 100 to 199 and 200 to 249.
    for (int first = 0; first < paths.size(); first += EntryReader::filesAtOnce) {
        const QStringList some = paths.mid(first, EntryReader::filesAtOnce);
        // Sized beforehand, so that each thread fills its own element and no lock is needed.
        std::vector<Entry> entries(some.size());
        EntryReader::sideBySide(some.size(), work.stop, [&](int i) {
            entries[i] = read(QFileInfo(some[i]), selected);
            // Adds 1 for a selected file and 0 otherwise. A folder counts once, when its files are
            // through, which matches the count set from the selection.
            work.done += selected && !entries[i].isFolder;
        });
        // Opened only when all reads of the portion are over.
        const CatalogTransaction transaction(catalog);
        for (int i = 0; i < some.size(); ++i) {
            // The empty answer also keeps the caller from going on to the folders.
            if (work.stop)
                return {};
            const Entry &entry = entries[i];
            if (entry.isFolder)
                folders.append(some[i]);
            else if (entry.job && !write(entry))
                filesWithOtherMarks.append(some[i]);
        }
    }
    return folders;
}

QStringList MyUpdateDatabaseProcess::operator()(LongWork &work) const
{
    EntryUpdater updater(work, ownMarksMayGo);
    work.count = files.size();
    // filesBelow() lists no folders, so the answer of the inner call can be ignored.
    for (const QString &folder : updater.update(files, true)) {
        updater.update(filesBelow(folder, work.stop), false);
        ++work.done;
    }
    return updater.filesWithOtherMarks;
}

// What was once taken from the file or written to it, and is no category of it any more.
static QStringList removedCategories(const QStringList &shared, const QStringList &present)
{
    QStringList removed;
    for (QString keyword : shared) {
        if (keyword.endsWith('|'))
            keyword.chop(1);
        // The keyword "Rome" is covered by the category "Trips|Rome", but "Trips|Rome" only by
        // exactly that path. If the image is now in "Trips|Oslo" alone, both count as removed.
        const auto covers = [&](const QString &path) { return path == keyword || path.section('|', -1) == keyword; };
        if (std::none_of(present.begin(), present.end(), covers))
            removed.append(keyword);
    }
    return removed;
}

namespace {

struct CatalogMarks {
    int imageId = 0;
    int rating = 0;
    int colorLabel = 0;
    QStringList categories; // with their whole paths
    QStringList exported;   // as the keywords of a file name them
};

} // namespace

// Raw developers list each level of a path as a word, and the catalog has a category for it then.
static QStringList withoutListedLevels(const QStringList &categories, const XmpMetadata &inFile)
{
    QStringList words, paths, others;
    inFile.keywords(words, paths);
    for (const QString &category : categories) {
        const auto isLevelOf = [&](const QString &path) { return path.startsWith(category + '|'); };
        // If the file has the words Trips and Rome and the path "Trips|Rome", the category "Trips"
        // is left out as a mere level. "Trips|Rome" stays, since no longer path begins with it.
        if (!words.contains(category.section('|', -1)) || std::none_of(paths.begin(), paths.end(), isLevelOf))
            others.append(category);
    }
    return others;
}

// Empty when the file says the same already.
static QVariantMap fieldsThatDiffer(
    const CatalogMarks &marks, const XmpMetadata &inFile, const MetadataUpdateOptions &options)
{
    CDB *catalog = CDB::instance();
    // The rating is in the low eight bits and the label above them: 0x0203 means rating 3 and
    // label 2.
    const int shared = catalog->sharedMarks(marks.imageId);
    // Both forms of the names are compared, so a keyword is removed only if neither its category
    // path nor its exported form is left.
    const QStringList removed
        = removedCategories(catalog->getImageProp(marks.imageId, CDB::fileKeywords), marks.categories + marks.exported);
    QVariantMap fields;
    if (belongsInFile(marks.rating, shared & 0xFF, inFile.rating()))
        fields["xmp.Rating"] = marks.rating;
    if (belongsInFile(marks.colorLabel, shared >> 8, colorLabelOf(inFile, options)))
        fields[colorLabelKey] = marks.colorLabel;
    const QStringList added = withoutListedLevels(marks.exported, inFile);
    // The added list isn't compared with the file's keywords here. An image with such a category
    // therefore goes on to writeMarks(), whose answer decides whether anything is noted.
    if (!added.isEmpty() || !removed.isEmpty()) {
        fields[addedKeywordsKey] = added;
        fields[removedKeywordsKey] = removed;
    }
    return fields;
}

// Notes what the file holds now rather than what was asked for, by reading it again.
// fieldsThatDiffer() relies on these notes the next time.
static void noteWritten(const CatalogMarks &marks, const QString &path, const MetadataUpdateOptions &options)
{
    CDB *catalog = CDB::instance();
    const EditedMetadata written = readMetadata(path);
    const XmpMetadata xmp(written.blocks);
    catalog->noteFileMarks(marks.imageId, packMarks(xmp.rating(), colorLabelOf(xmp, options)));
    catalog->noteFileKeywords(marks.imageId, keywordsForCatalog(written.blocks, true, options), marks.exported);
}

namespace {

struct CatalogCategories {
    QHash<int, TagRow> tags;
    int otherRootId;
};

} // namespace

static Written writeFromCatalog(const QString &path, const CatalogCategories &categories)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    const QFileInfo file(path);
    CDB *catalog = CDB::instance();
    CatalogMarks marks;
    // The id is also the test for a row: without one there are no marks to write.
    marks.imageId = catalog->getRatingColor(file.absoluteFilePath(), marks.rating, marks.colorLabel);
    if (marks.imageId <= 0 || file.isDir())
        return Written::Nothing;

    bool ok;
    for (const QPair<int, int> &assignment : catalog->getImagesTags({ marks.imageId }, &ok)) {
        marks.categories.append(categoryPathFromRows(assignment.second, categories.tags));
        marks.exported.append(exportedCategoryPath(assignment.second, categories.tags, categories.otherRootId));
    }
    // Categories without an exported path leave empty strings, which must not become keywords.
    marks.exported.removeAll(QString());
    // A failed query looks like an image without categories, and going on would remove every
    // shared keyword from the file.
    if (!ok)
        return Written::Failed;

    const QVariantMap fields = fieldsThatDiffer(marks, XmpMetadata(readMetadata(path).blocks), options);
    if (fields.isEmpty())
        return Written::Nothing;
    MetadataUpdateOptions fileOptions = options;
    // Changed in a copy, for this file alone. noteWritten() gets the same copy, so that it reads
    // the label by the options used for writing.
    if (!canWriteEmbeddedMetadata(path))
        fileOptions.updateSidecar = true;
    const Written change = writeMarks(path, fields, fileOptions);
    if (change == Written::Marks)
        noteWritten(marks, path, fileOptions);
    return change;
}

void updateFilesFromCatalog(const SelectionSource &source)
{
    // The list may be closed while the disk is being read, so it is tested again before the
    // signal.
    const QPointer<ItemModel> list = source.model();
    const ItemSelection selection = source.persistentSelection(
        SelectionSource::Selected | SelectionSource::WithFolders | SelectionSource::ToChange);
    const QStringList paths = selection.filePaths();
    const QString text = QCoreApplication::translate("ItemProcess", "Looking at the files, please wait...");
    struct Found {
        CatalogCategories categories;
        QStringList filesInFolders;
        bool ok = true;
    };
    const int otherRootId = CategoryManager::instance()->otherRootId();
    // The work captures copies, so it doesn't depend on the selection or the list while it runs.
    const auto found = askDiskForMany(text, [=](LongWork &progress) {
        Found found{ { {}, otherRootId }, {} };
        // The tree is read once and serves all files.
        found.categories.tags = tagsById(CDB::instance()->getTagTree(false, &found.ok));
        for (const QString &path : paths) {
            if (QFileInfo(path).isDir())
                found.filesInFolders += filesBelow(path, progress.stop);
        }
        return found;
    });
    // There is no result when the wait was given up, and the catalog may have been closed
    // meanwhile.
    if (!found || !CDB::instance()->isConnected())
        return;
    const auto write = [&](const QString &path) { return writeFromCatalog(path, found->categories); };
    // Without the category tree no path could be built, so no file is touched and the whole
    // selection is reported as failed.
    const QStringList failed
        = found->ok ? ItemProcess::rewriteFiles(list, selection.rows(), write, false, found->filesInFolders) : paths;
    if (list && !failed.isEmpty())
        emit list->writeFailed(failed);
}
