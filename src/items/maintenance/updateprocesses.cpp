#include "items/maintenance/updateprocesses.h"

#include "catalog/categorypath.h"
#include "catalog/cdb.h"
#include "catalog/filemarks.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "items/categories/categorymanager.h"
#include "items/maintenance/entryreader.h"
#include "items/model/itemmodel.h"
#include "items/operations/filewriters.h"
#include "items/operations/itemprocess.h"
#include "metadata/keywords.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/iptcxmpmap.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmpsupport.h"
#include "widgets/diskanswer.h"

#include <QDirIterator>

// The iterator enters no folder twice, whatever the links say.
static QStringList filesBelow(const QString &folder, const std::atomic<bool> &stop)
{
    QStringList paths;
    QDirIterator entries(folder, QDir::Files, QDirIterator::Subdirectories | QDirIterator::FollowSymlinks);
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

    QStringList filesWithOtherMarks;

private:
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
    catalog->invalidateImage(entry.outdatedId);
    if (importsFaces && entry.outdatedId > 0)
        catalog->deleteImageProp(entry.outdatedId, CDB::personNames);
    entry.job->finish();
    return !entry.job->ownMarksStayed;
}

QStringList EntryUpdater::update(const QStringList &paths, bool selected)
{
    QStringList folders;
    for (int first = 0; first < paths.size(); first += EntryReader::filesAtOnce) {
        const QStringList some = paths.mid(first, EntryReader::filesAtOnce);
        std::vector<Entry> entries(some.size());
        EntryReader::sideBySide(some.size(), work.stop, [&](int i) {
            entries[i] = read(QFileInfo(some[i]), selected);
            work.done += selected && !entries[i].isFolder;
        });
        const CatalogTransaction transaction(catalog);
        for (int i = 0; i < some.size(); ++i) {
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
    for (const QString &folder : updater.update(files, true)) {
        updater.update(filesBelow(folder, work.stop), false);
        ++work.done;
    }
    return updater.filesWithOtherMarks;
}

// A key with a prefix that we do not know would be written into this schema.
static bool keepsItsSchema(const QString &key)
{
    QByteArray schema, path;
    return xmpSplitKey(key.toUtf8(), schema, path) && (schema != xmp::iptcCore || key.startsWith("Iptc4xmpCore."));
}

// What a sidecar is to take over from the file: all but the marks, the keywords, the parts of arrays, and what
// it has already, which is the newer.
static QVariantMap simpleXmpProperties(const QString &path, const MetadataUpdateOptions &options)
{
    const QString sidecar = xmpSidecarPath(path, options);
    const QVariantMap inSidecar = QFile::exists(sidecar) ? XmpMetadata(sidecar).propertyMap() : QVariantMap();
    static const QStringList others{ "xmp.Rating", "xmp.Label", "lr.hierarchicalSubject", "dc.subject" };
    EditedMetadata own = readEmbeddedMetadata(path);
    moveIptcIntoXmpPacket(&own.blocks);
    QVariantMap fields = XmpMetadata(own.blocks).propertyMap();
    for (const QString &key : fields.keys()) {
        if (key.contains('[') || others.contains(key) || inSidecar.contains(key) || !keepsItsSchema(key))
            fields.remove(key);
    }
    return fields;
}

// The JPEG beside a raw file has the same sidecar; the one without marks has nothing to say there.
static bool sharesSidecar(const QFileInfo &file, const MetadataUpdateOptions &options)
{
    const QString path = file.absoluteFilePath(), sidecar = xmpSidecarPath(path, options);
    if (sidecar.isEmpty() || !options.useFilenameXmp)
        return false;
    const QString begin = PathParts(path).baseName + '.';
    for (const QString &name : file.dir().entryList(QDir::Files)) {
        if (name.startsWith(begin) && name != file.fileName()
            && xmpSidecarPath(file.path() + '/' + name, options) == sidecar)
            return true;
    }
    return false;
}

// What was once taken from the file or written to it, and is no category of it any more.
static QStringList removedCategories(const QStringList &shared, const QStringList &present)
{
    QStringList removed;
    for (QString keyword : shared) {
        if (keyword.endsWith('|'))
            keyword.chop(1);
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

// Empty when the file says the same already.
static QVariantMap fieldsThatDiffer(
    const CatalogMarks &marks, const XmpMetadata &inFile, const MetadataUpdateOptions &options)
{
    CDB *catalog = CDB::instance();
    const int shared = catalog->sharedMarks(marks.imageId);
    const QStringList removed
        = removedCategories(catalog->getImageProp(marks.imageId, CDB::fileKeywords), marks.categories + marks.exported);
    QVariantMap fields;
    if (belongsInFile(marks.rating, shared & 0xFF, inFile.rating()))
        fields["xmp.Rating"] = marks.rating;
    if (belongsInFile(marks.colorLabel, shared >> 8, colorLabelOf(inFile, options)))
        fields[colorLabelKey] = marks.colorLabel;
    if (!marks.exported.isEmpty() || !removed.isEmpty()) {
        fields[addedKeywordsKey] = marks.exported;
        fields[removedKeywordsKey] = removed;
    }
    return fields;
}

static void noteWritten(const CatalogMarks &marks, const QString &path, const MetadataUpdateOptions &options)
{
    CDB *catalog = CDB::instance();
    const EditedMetadata written = readMetadataForWrite(path, options);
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

static Written writeThatDiffers(
    const QString &path, const CatalogMarks &marks, const MetadataUpdateOptions &options, bool withOtherProperties)
{
    QVariantMap fields = fieldsThatDiffer(marks, XmpMetadata(readMetadataForWrite(path, options).blocks), options);
    if (fields.isEmpty())
        return Written::Nothing;
    if (withOtherProperties) {
        const QVariantMap properties = simpleXmpProperties(path, options);
        for (auto property = properties.cbegin(); property != properties.cend(); ++property)
            fields.insert(property.key(), *property);
    }
    return writeMarks(path, fields, options);
}

static Written writeFromCatalog(const QString &path, const CatalogCategories &categories)
{
    const MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
    const QFileInfo file(path);
    CDB *catalog = CDB::instance();
    CatalogMarks marks;
    marks.imageId = catalog->getRatingColor(file.absoluteFilePath(), marks.rating, marks.colorLabel);
    if (marks.imageId <= 0 || file.isDir())
        return Written::Nothing;

    bool ok;
    for (const QPair<int, int> &assignment : catalog->getImagesTags({ marks.imageId }, &ok)) {
        marks.categories.append(categoryPathFromRows(assignment.second, categories.tags));
        marks.exported.append(exportedCategoryPath(assignment.second, categories.tags, categories.otherRootId));
    }
    marks.exported.removeAll(QString());
    if (!ok)
        return Written::Failed;

    MetadataUpdateOptions fileOptions = options;
    if (options.updateSidecar || !canWriteEmbeddedMetadata(path)) {
        fileOptions.updateSidecar = true;
        fileOptions.exportFlags |= MetadataUpdateOptions::ExportXmp;
        if (!marks.rating && !marks.colorLabel && marks.exported.isEmpty() && sharesSidecar(file, options))
            return Written::Nothing;
    }

    Written change = writeThatDiffers(path, marks, fileOptions, fileOptions.updateSidecar);
    if (change != Written::Failed && !fileOptions.updateSidecar && readSidecarOf(path, options).fromSidecar) {
        // Its marks hide those that the file has just got, also where no sidecars are written otherwise.
        fileOptions.updateSidecar = true;
        if (const Written beside = writeThatDiffers(path, marks, fileOptions, false); beside != Written::Nothing)
            change = beside;
    }
    if (change == Written::Marks)
        noteWritten(marks, path, fileOptions);
    return change;
}

void updateFilesFromCatalog(const SelectionSource &source)
{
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
    const auto found = askDiskForMany(text, [=](LongWork &progress) {
        Found found{ { {}, otherRootId }, {} };
        found.categories.tags = tagsById(CDB::instance()->getTagTree(false, &found.ok));
        for (const QString &path : paths) {
            if (QFileInfo(path).isDir())
                found.filesInFolders += filesBelow(path, progress.stop);
        }
        return found;
    });
    if (!found || !CDB::instance()->isConnected())
        return;
    const auto write = [&](const QString &path) { return writeFromCatalog(path, found->categories); };
    const QStringList failed
        = found->ok ? ItemProcess::rewriteFiles(list, selection.rows(), write, false, found->filesInFolders) : paths;
    if (list && !failed.isEmpty())
        emit list->writeFailed(failed);
}
