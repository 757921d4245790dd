/*
 * Takes a finished plan through a fixed order: categories and target folders are made, files
 * copied or moved, broken shots put back, the arrived files made writable and stamped, the sources
 * of a move deleted, and the categories assigned in the catalog. start() drives this and hands two
 * lists from step to step: what is now at its target, and what belongs to a whole shot and may
 * leave the source. Transfers and planned files match by index. A file that fails doesn't end the
 * run: it is noted in a member list, from which report() builds one message.
 */
#include "tools/transfer/dlgimportthread2.h"

#include "catalog/categorypath.h"
#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/displaytext.h"
#include "core/filenames.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/sidefile.h"
#include "image/zovfrontend.h"
#include "items/categories/categorymanager.h"
#include "items/operations/catalogmarks.h"
#include "items/operations/iptcwriter.h"
#include "items/templates/templatedata.h"
#include "metadata/writing/metadatatarget.h"
#include "metadata/writing/xmpfields.h"
#include "platform/filecopy.h"
#include "platform/lastslash.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"

// "Places|France|Paris" is made if need be. "Paris" may stand anywhere in the tree.
static int categoryOf(const QString &path)
{
    CDB *catalog = CDB::instance();
    const QStringList levels = path.split('|', Qt::SkipEmptyParts);
    int tagId = levels.size() == 1 ? catalog->getTagIdByLabel(levels[0].trimmed()) : -1;
    // A single name that was found skips the loop; one that wasn't is added at the top. With more
    // levels there is no search: "Places|France|Paris" starts from -1, adds "Places", then
    // "France" below the id that came back, then "Paris". The condition turns round after the
    // first level, so a level that could not be added ends the loop with a negative id. A path
    // without levels gives -1.
    for (int i = 0; i < levels.size() && (i ? tagId >= 0 : tagId < 0); ++i)
        tagId = catalog->addTag(tagId, levels[i].trimmed(), 0, false, {}, {});
    return tagId;
}

void DlgImportThread2::findCategories(const QString &text)
{
    for (const QString &path : text.split(';', Qt::SkipEmptyParts)) {
        // Two entries that lead to the same category count once.
        if (const int tagId = categoryOf(path.trimmed()); tagId >= 0 && !categories.contains(tagId))
            categories.append(tagId);
    }
    // Read after the loop, so that categories made there are in the tree already.
    const QHash<int, TagRow> tags
        = categories.isEmpty() ? QHash<int, TagRow>() : tagsById(CDB::instance()->getTagTree(false));
    for (int tagId : qAsConst(categories))
        keywords.append(exportedCategoryPath(tagId, tags, CDB::instance()->getOtherTagId()));
    // A category without a path to export leaves an empty string. Once these are gone, `keywords`
    // may be shorter than `categories`, so the two can't be paired by index.
    keywords.removeAll(QString());
}

// hasTemplate gets its value by loading into iptcTemplate, which must therefore stay declared
// before it: members are built in the order of their declaration. It is true only when a path was
// given and the template could be loaded.
DlgImportThread2::DlgImportThread2(
    const MetadataUpdateOptions &options, bool move, const QString &templatePath, QWidget *parent)
    : options(options)
    , move(move)
    , parentWidget(parent)
    , hasTemplate(!templatePath.isEmpty() && iptcTemplate.loadTemplate(templatePath))
{
}

static QStringList sourcesOf(const QVector<MyFileDialog::Transfer> &files)
{
    QStringList sources;
    for (const MyFileDialog::Transfer &file : files)
        sources.append(file.source);
    return sources;
}

// Durable, since what is moved into it is deleted elsewhere.
static void createFolders(const QString &folder)
{
    // The recursion climbs until a folder exists or the path is used up, and creates on the way
    // back, parents first. With "/photos" there, "/photos/2024/05" makes "2024" and then "05".
    const QString path = platform::withoutLastSlash(folder);
    if (path.isEmpty() || QFileInfo::exists(path))
        return;
    createFolders(folderOfPath(path));
    platform::createFolder(path, true);
}

static void createFoldersOf(const QVector<ImportedFile> &files)
{
    // Many files share a folder, and the set has it handled once.
    QSet<QString> folders;
    for (const ImportedFile &file : files)
        folders.insert(folderOfPath(file.target));
    runLongWork(MyFileDialog::tr("Copying..."),
        [&](LongWork &) { std::for_each(folders.cbegin(), folders.cend(), createFolders); });
}

// A sidecar also stays where a photo that it belongs to does.
static bool isNeeded(const QString &path, CompanionFinder &finder, const QSet<QString> &leaving)
{
    return isSidecar(path) && finder.isShared(path, leaving);
}

// Nothing when the disk doesn't answer.
static std::optional<QVector<MyFileDialog::Transfer>> planTransfers(
    const QVector<ImportedFile> &files, const QSet<QString> &leaving, const std::shared_ptr<CompanionFinder> &finder)
{
    // Captured by value, with the finder held by its shared pointer, so the work has no reference
    // into start(), which returns when no answer comes.
    return askDisk([=] {
        // A sidecar may have to go to two places.
        QHash<QString, int> timesLeft;
        // Counts how often a source is still to be transferred. A sidecar with two targets starts
        // at 2: the first transfer brings it to 1 and has to leave the source there, the second
        // brings it to 0 and may take it away, unless a photo that stays needs it.
        for (const ImportedFile &file : files)
            ++timesLeft[file.source];
        QVector<MyFileDialog::Transfer> transfers;
        for (const ImportedFile &file : files) {
            const bool stays = --timesLeft[file.source] > 0 || isNeeded(file.source, *finder, leaving);
            transfers.append({ file.source, file.target, false, stays, file.shot });
        }
        return transfers;
    });
}

void DlgImportThread2::start(const QVector<ImportedFile> &files, const QString &categoryText)
{
    // Must come before the stamping, which writes the keywords found here.
    findCategories(categoryText);
    createFoldersOf(files);
    QSet<QString> leaving;
    for (const ImportedFile &file : files)
        leaving.insert(file.source);
    const auto finder = std::make_shared<CompanionFinder>();
    auto transfers = planTransfers(files, leaving, finder);
    // Nothing has been transferred yet. The import ends here without a report and without
    // finished().
    if (!transfers)
        return;
    MyFileDialog(parentWidget).transferFiles(&*transfers, move);

    // `arrived` gets all that is at its target now, even from a shot that could not be put back;
    // `complete` gets the files of whole shots, whose sources may be deleted.
    QVector<Transfer> arrived, complete = takeCompleteShots(files, *transfers, &arrived, &leaving);
    // Asked a second time, because `leaving` has lost the files of incomplete shots since the
    // planning. A sidecar of a complete shot may now belong to a photo that stays, and then its
    // source must stay too.
    complete.erase(std::remove_if(complete.begin(), complete.end(),
                       [&](const Transfer &file) { return isNeeded(file.source, *finder, leaving); }),
        complete.end());

    unlock(arrived);
    // Who has stopped the writing can begin anew while the sources are there.
    const bool stamped = stampFiles(arrived);
    if (move && stamped)
        notDeleted = MyFileDialog::deleteSources(complete);
    else if (move)
        notDeleted = sourcesOf(complete);
    assignCategories(arrived);
    if (move)
        MyFileDialog::separate(arrived);
    report();
    // Undated files, or files that could not be stamped or deleted, don't hold the signal back.
    if (notImported.isEmpty())
        emit finished();
}

// A photo leaves its place only together with its shot. What stays is taken out of `leaving`.
QVector<MyFileDialog::Transfer> DlgImportThread2::takeCompleteShots(const QVector<ImportedFile> &files,
    const QVector<Transfer> &transfers, QVector<Transfer> *arrived, QSet<QString> *leaving)
{
    // One file that didn't arrive marks its whole shot. This needs a pass of its own, since the
    // missing file may come after others of its shot.
    QSet<int> incomplete;
    for (int i = 0; i < files.size(); ++i) {
        if (!transfers[i].arrived)
            incomplete.insert(files[i].shot);
    }
    QVector<Transfer> complete;
    for (int i = 0; i < files.size(); ++i) {
        Transfer file = transfers[i];
        // If the raw file of a pair fails and the JPEG has been moved, the JPEG is renamed back
        // and both count as not imported. If its source name is still taken, or the renaming
        // fails, it remains at the target and is stamped like other arrivals, but doesn't get into
        // `complete`.
        const bool isComplete = !incomplete.contains(files[i].shot);
        // Memory cards know no second names: there it has left already.
        if (!isComplete && file.arrived && !isNameTaken(file.source))
            file.arrived = !platform::renameEntry(file.target, file.source, false);
        if (file.arrived)
            arrived->append(file);
        else
            notImported.append(file.source);
        if (isComplete)
            complete.append(file);
        else
            leaving->remove(file.source);
    }
    return complete;
}

// Photo CDs and locked cards give write-protected files, which could take neither a category nor an edit.
void DlgImportThread2::unlock(const QVector<Transfer> &files)
{
    QVector<Transfer> locked;
    // The permissions are read in one go first, so that the steps below deal with the locked files
    // alone.
    runLongReading(QString(), [&](LongWork &) {
        std::copy_if(files.begin(), files.end(), std::back_inserter(locked),
            [](const Transfer &file) { return !QFileInfo(file.target).permission(QFile::WriteOwner); });
    });
    MyFileDialog::separate(locked); // the old file may stay, and stays as it is
    runLongWork(QString(), [&](LongWork &) {
        // Adds the write permissions to those the file has, rather than replacing them.
        for (const Transfer &file : qAsConst(locked))
            QFile::setPermissions(file.target, QFile::permissions(file.target) | QFile::WriteOwner | QFile::WriteUser);
    });
}

bool DlgImportThread2::stampFiles(const QVector<Transfer> &files)
{
    // Nothing to write counts as success, so that a move goes on to delete its sources.
    if (!hasTemplate && keywords.isEmpty())
        return true;
    return runLongWork(tr("Writing metadata..."), [&](LongWork &work) {
        work.count = files.size();
        for (; work.done < files.size(); ++work.done) {
            const QString &path = files[work.done].target;
            // Other kinds of files are passed over and not reported. A picture that may not begin
            // is noted like one that failed, and the loop goes on to the next, so after a stop the
            // list tells what was left without metadata.
            if (isPictureOrFilm(path) && !(mayBegin(path, work.stop) && stampFile(path)))
                notStamped.append(path);
        }
    });
}

bool DlgImportThread2::stampFile(const QString &path)
{
    const KeptFileStamp stamp(path, true);
    const QString backup = path + exifToolBackupEnding;
    // A backup that was there before doesn't come from this writing and is kept. So is a new one
    // when the writing failed.
    const bool hadBackup = QFile::exists(backup);
    const bool templateWritten = !hasTemplate || writeTemplate(path);
    // The template's result is tested last, so that the keywords are written even when the
    // template failed.
    const bool written = (keywords.isEmpty() || writeKeywords(path)) && templateWritten;
    // What ExifTool keeps of the copy that has just been made would double the import.
    if (written && !hadBackup)
        QFile::remove(backup);
    return written;
}

// Only JPEG files get it.
bool DlgImportThread2::writeTemplate(const QString &path)
{
    // Another format isn't a failure: the file is listed apart from the unstamped ones and goes on
    // to get its keywords. Any result but Failed counts as written.
    if (readEmbeddedMetadata(path).formatIndex == knownFormatIndex(KnownFormat::Jpeg))
        return writeImportTemplate(path, iptcTemplate) != Written::Failed;
    withoutTemplate.append(path);
    return true;
}

bool DlgImportThread2::writeKeywords(const QString &path) const
{
    const QVariantMap fields{ { addedKeywordsKey, keywords } };
    // A copy, so that the keywords go out as XMP and IPTC whatever the export flags of the options
    // say.
    MetadataUpdateOptions target = options;
    target.exportFlags = MetadataUpdateOptions::ExportXmp | MetadataUpdateOptions::ExportIptc;
    // A film has its categories in the catalog alone. Into a raw file ExifTool writes them.
    return writeXmpFieldsToFile(path, fields, XmpAlsoIptc | (isCameraRawFile(path) ? 0 : XmpWherePossible), target);
}

void DlgImportThread2::assignCategories(const QVector<Transfer> &files, LongWork &work)
{
    // Read first: nobody else can use the catalog while it is written, and the disk may take its time.
    struct Arrived {
        QString path;
        platform::FileFacts facts;
        ZovFileInfo info;
    };
    std::vector<Arrived> arrived;
    for (const Transfer &transfer : files) {
        // Counts skipped files too, or the progress would not reach its total.
        ++work.done;
        if (!isPictureOrFilm(transfer.target))
            continue;
        if (mayBegin(transfer.target, work.stop)) {
            // Size and time are read after the stamping, which changes the file, so the catalog
            // gets those of the finished one.
            arrived.push_back({ transfer.target, platform::readFileFacts(transfer.target), {} });
            ZOV::loadInfo(transfer.target, arrived.back().info, true);
        } else if (!notStamped.contains(transfer.target)) {
            // stampFiles() may have listed the file already, and the report should name it once.
            notStamped.append(transfer.target);
        }
    }
    CDB *catalog = CDB::instance();
    // Lasts until the end of the method and so covers the whole batch; the slow reading above is
    // done by then.
    const CatalogTransaction changes(catalog);
    for (const auto &[path, facts, info] : arrived) {
        // Holds the id from the last category assigned. The caller has made sure that there is at
        // least one.
        int imageId = -1;
        for (int tagId : qAsConst(categories))
            imageId = catalog->assignTag(path, tagId, QDateTime::fromMSecsSinceEpoch(facts.modified), facts.size);
        // When the file is read, its keywords don't become categories once more.
        noteMarksInFile(imageId, info, keywords, options);
        if (imageId <= 0 && !notStamped.contains(path))
            notStamped.append(path);
    }
}

// After the rows of moved files have followed them.
void DlgImportThread2::assignCategories(const QVector<Transfer> &files)
{
    if (categories.isEmpty())
        return;
    runLongWork(tr("Assigning categories..."), [&](LongWork &work) {
        work.count = files.size();
        constexpr int filesAtOnce = 100;
        // Smaller batches keep each transaction short. 250 files give batches from 0, 100 and 200,
        // the last with the 50 that remain.
        for (int first = 0; first < files.size(); first += filesAtOnce)
            assignCategories(files.mid(first, filesAtOnce), work);
    });
    CategoryManager::instance()->scheduleUpdateModel();
}

void DlgImportThread2::report() const
{
    QStringList parts;
    // An empty list adds no paragraph, and without paragraphs no message appears.
    const auto add = [&](const QString &text, const QStringList &files) {
        if (!files.isEmpty())
            parts.append(text + '\n' + firstNames(files));
    };
    add(tr("%n file(s) were not imported and are still in their place:", nullptr, notImported.size()), notImported);
    add(tr("%n imported file(s) could not take the metadata:", nullptr, notStamped.size()), notStamped);
    add(tr("%n imported file(s) did not get the IPTC template, since only JPEG files do:", nullptr,
            withoutTemplate.size()),
        withoutTemplate);
    add(tr("%n file(s) were imported, but are still in the source folder, since they could not be removed or have "
           "changed:",
            nullptr, notDeleted.size()),
        notDeleted);
    add(tr("%n file(s) have no date and were left out:", nullptr, undated.size()), undated);
    if (!parts.isEmpty())
        showMessage(parentWidget, tr("Import"), parts.join("\n\n"));
}

#include "moc_dlgimportthread2.cpp"
