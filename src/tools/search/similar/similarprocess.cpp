/*
 * Finds groups of alike files in stages. SimilarProcess1 walks the chosen files and folders and
 * collects one entry for each file, signFiles then reads what the method needs, and
 * SimilarProcess2 compares the entries and puts groups of two or more into `found`. Grouping by
 * data or by picture uses what signFiles stored, so that has to be finished first. Each stage
 * looks at a stop flag as it goes, and a stopped one leaves incomplete results.
 */
#include "tools/search/similar/similarprocess.h"

#include "core/extensions.h"
#include "core/filetypemanager.h"
#include "core/jobsettings.h"
#include "core/knownformats.h"
#include "core/pathparts.h"
#include "disk/folderwalk.h"
#include "disk/samecontent.h"
#include "disk/sidefiles/sidefile.h"
#include "image/loadparams.h"
#include "libzov/core/parallel.h"
#include "platform/lastslash.h"
#include "platform/paths.h"
#include "tools/search/similar/signaturetable.h"
#include "widgets/diskanswer.h"

#include <numeric>

SimilarProcess1::~SimilarProcess1()
{
    if (isRunning())
        assertMayWaitForDisk();
    // The thread uses the members of this object, so it has to end before they are destroyed. The
    // flag makes the wait short.
    stopped = true;
    wait();
}

void SimilarProcess1::setItems(const QList<Item> &chosen, const QString &extensions)
{
    items = chosen;
    ignoredExtensions = typedExtensions(extensions);
}

void SimilarProcess1::run()
{
    for (const Item &item : qAsConst(items)) {
        const platform::FileFacts facts = platform::readFileFacts(item.path);
        SimilarFiles files;
        if (facts.isDir)
            files = collectFolder(item.path, item.recursive);
        else if (!facts.isSymLink)
            append(&files, item.path, facts.size, facts.exists ? facts.modified : 0);
        // An item gets its row even when no file was collected for it. A missing file is still
        // listed, with a modified time of 0.
        collected.append({ facts.isDir ? item.path : folderOfPath(item.path), files });
    }
}

SimilarFiles SimilarProcess1::collectFolder(const QString &folder, bool recursive)
{
    SimilarFiles files;
    FolderWalk walk;
    walk.recursive = recursive;
    // Both sides are compared in canonical form, so a link inside the folder that leads out of it
    // is recognised. Folders below the root keep the path by which they were found.
    const QString root = QFileInfo(folder).canonicalFilePath();
    walk.read(folder, [&](const QString &found, const FolderWalk::Entries &entries) {
        // Files behind a link are known to the catalog, and shown to the user, where they really are.
        const QString real = QFileInfo(found).canonicalFilePath();
        const QString path = platform::pathBelow(real, root) ? found : platform::withLastSlash(real);
        emit progress(total, path);
        for (const platform::FolderEntry &entry : entries) {
            const int dot = entry.name.indexOf('.');
            const QString extension = dot < 0 ? QString() : entry.name.mid(dot + 1);
            // Deleting a link would free nothing, and the file behind it would seem to have a copy. Among backups, who
            // clears up would take the changed photo for the double.
            if (entry.facts.isFile && !entry.facts.isSymLink && !isBackup(entry.name)
                && !ignoredExtensions.contains(extension, Qt::CaseInsensitive))
                append(&files, path + entry.name, entry.facts.size, entry.facts.modified);
        }
        // The flag is looked at once for each folder, after its files were added.
        return !stopped;
    });
    return files;
}

void SimilarProcess1::append(SimilarFiles *files, const QString &path, qint64 size, qint64 modified)
{
    // A file reached twice, through overlapping items or a hard link, is kept only where it was
    // met first; otherwise it would be its own double. An id whose second half is 0 counts as
    // unknown, and such files are always added.
    const QPair<quint64, quint64> id = platform::fileId(path);
    if (id.second && known.contains(id))
        return;
    known.insert(id);
    files->append(std::make_shared<SimilarFileEntry>(path, size, modified));
    ++total;
}

QFuture<void> signFiles(const SimilarFiles &files, SimilarMethod method, const ThumbLoadParams &params,
    const std::shared_ptr<std::atomic<bool>> &stop)
{
    SimilarFiles toRead = method == SameFileName ? SimilarFiles() : files;
    // A file whose size no other has cannot have a double. Of the sizes 10, 10 and 25 only the
    // first two files are read; the third keeps `read` false, and groupByData leaves it out.
    if (method == SameFileData) {
        QHash<qint64, int> sizes;
        for (const SimilarFile &file : files)
            ++sizes[file->size];
        const auto isAlone = [&](const SimilarFile &file) { return sizes.value(file->size) == 1; };
        toRead.erase(std::remove_if(toRead.begin(), toRead.end(), isAlone), toRead.end());
    }
    QFutureInterface<void> promise;
    promise.reportStarted();
    promise.setProgressRange(0, toRead.size());
    // Everything is captured by value: the list keeps the entries alive, and the copy of the
    // promise shares its state with the returned future. So the work does not depend on the
    // caller's variables.
    readAside([=]() mutable {
        std::atomic<int> done{ 0 };
        const auto sign = [&](int i) {
            // After a stop the remaining files are skipped but still counted, so the future
            // finishes in the normal way.
            if (!*stop)
                toRead.at(i)->computeSignature(method, params, *stop);
            promise.setProgressValue(++done);
        };
        zovParallelTasks(toRead.size(), QThread::idealThreadCount(), withSettings(sign));
        promise.reportFinished();
    });
    return promise.future();
}

SimilarProcess2::~SimilarProcess2()
{
    // As in the first stage, the thread must not outlive the members it works on.
    stopped = true;
    wait();
}

void SimilarProcess2::report(qint64 done, qint64 all)
{
    // The signal goes out only when the whole percent changes, not for each step. qMax avoids a
    // division by zero.
    const int percent = int(100 * done / qMax<qint64>(all, 1));
    if (percent != reported)
        emit progress(percent);
    reported = percent;
}

void SimilarProcess2::run()
{
    switch (method) {
    case SameFileName:
        groupByName();
        break;
    case SameFileData:
        groupByData();
        break;
    case SimilarImageContent:
        betweenFolders ? groupByContentBetweenFolders() : groupByContent();
        break;
    }
    // Brings the progress to 100, also after a stop. Grouping by name or by data reports nothing
    // before this.
    report(1, 1);
}

// A folder and its subfolders count as one place.
static bool inOnePlace(const SimilarFileEntry &a, const SimilarFileEntry &b)
{
    const QString first = folderOfPath(a.path), second = folderOfPath(b.path);
    return first.startsWith(second) || second.startsWith(first);
}

void SimilarProcess2::groupByKey(const SimilarFiles &files, const QVector<int> &keys)
{
    Groups byKey;
    // keys[i] belongs to files[i], and keys count from 0, so they serve as positions. Without
    // files there is no largest key to read.
    byKey.resize(keys.isEmpty() ? 0 : 1 + *std::max_element(keys.begin(), keys.end()));
    for (int i = 0; i < files.size() && !stopped; ++i) {
        SimilarFiles &group = byKey[keys[i]];
        const auto isNear = [&](const SimilarFile &other) { return inOnePlace(*files[i], *other); };
        // Between folders, a file joins only if no member so far is in one place with it. Of equal
        // files in p, p/sub and q, met in that order, p and q remain, and after the reversal q
        // leads.
        if (!betweenFolders || std::none_of(group.begin(), group.end(), isNear))
            group.append(files[i]);
    }
    for (SimilarFiles &group : byKey) {
        // The file that was found last leads.
        std::reverse(group.begin(), group.end());
        if (group.size() > 1)
            found.append(group);
    }
}

// "a.png" and "a.jpg" are one picture, but "a.heic" has its film in "a.mov", its negative in "a.dng" and its edits in
// "a.xmp". Those are doubles only of files with the same ending.
static bool isDoubleAcrossEndings(const QString &path)
{
    return FileTypeManager::instance()->is(path, FileTypeManager::Image) && !isCameraRawFile(path);
}

void SimilarProcess2::groupByName()
{
    const SimilarFiles files = collectAllEntries(items);
    QHash<QString, int> numbers;
    QVector<int> keys;
    for (const SimilarFile &file : files) {
        // The slash keeps a picture's base name apart from whole names.
        const QString name
            = (!sameExtension && isDoubleAcrossEndings(file->path) ? file->name(false) + '/' : file->name(true))
                  .toLower();
        // Taken before the insertion, so the first name gets 0. "A.png", "a.jpg" and "a.mov"
        // become "a/", "a/" and "a.mov" when endings may differ, and get the keys 0, 0 and 1.
        const int next = numbers.size();
        const auto known = numbers.constFind(name);
        keys.append(known == numbers.constEnd() ? *numbers.insert(name, next) : *known);
    }
    groupByKey(files, keys);
}

// Checksums of different files can be equal, and one of them may be deleted soon.
static QVector<SimilarFiles> splitByContent(const SimilarFiles &files, const std::atomic<bool> &stop)
{
    QVector<SimilarFiles> parts;
    for (const SimilarFile &file : files) {
        // Comparing with the first file of a part is enough, because the others in it have the
        // same content.
        const auto part = std::find_if(parts.begin(), parts.end(),
            [&](const SimilarFiles &part) { return sameContent(part.first()->path, file->path, stop); });
        if (part == parts.end())
            parts.append({ file });
        else
            part->append(file);
    }
    return parts;
}

void SimilarProcess2::groupByData()
{
    QMap<QPair<qint64, quint32>, SimilarFiles> bySum;
    for (const SimilarFile &file : collectAllEntries(items)) {
        // Files that were not read completely have no valid checksum and stay out.
        if (file->read)
            bySum[{ file->size, file->crc }].append(file);
    }
    const QList<SimilarFiles> candidates = bySum.values();
    QVector<QVector<SimilarFiles>> parts(candidates.size());
    // The pointer is taken once before the threads start, as the vector's own operator[] might
    // detach. Each task writes only to its own place, so no lock is needed.
    QVector<SimilarFiles> *out = parts.data();
    std::atomic<int> done{ 0 };
    zovParallelTasks(candidates.size(), QThread::idealThreadCount(), [&](int i) {
        // A lone candidate leaves its part empty and so gets no key below.
        if (candidates[i].size() > 1 && !stopped)
            out[i] = splitByContent(candidates[i], stopped);
        ++done;
    });

    SimilarFiles files;
    QVector<int> keys;
    int key = 0;
    for (const QVector<SimilarFiles> &equalSums : qAsConst(parts)) {
        for (const SimilarFiles &equalFiles : equalSums) {
            files += equalFiles;
            // If a and b are equal and c only shares their checksum, the parts {a, b} and {c} give
            // the keys 0, 0 and 1. groupByKey then drops c as a group of one.
            keys += QVector<int>(equalFiles.size(), key++);
        }
    }
    groupByKey(files, keys);
}

// Compares the files block by block and hands each wanted row to visitRow, in rising order and on
// the calling thread, so the callbacks may change shared state without a lock. With onlyLater, the
// places before the block's first row are not computed, and a visitor may read only those after
// its own row.
void SimilarProcess2::compareAll(const SimilarFiles &files, bool onlyLater, const std::function<bool(int)> &isWanted,
    const std::function<void(int, const uint8_t *)> &visitRow)
{
    // The similarities of that many rows fit into memory, and their signatures into a core's own cache.
    constexpr size_t rowsAtOnce = 64;
    constexpr int columnsAtOnce = 512;
    SignatureTable table;
    for (const SimilarFile &file : files)
        table.append(file->signature);
    const int count = files.size();
    std::vector<uint8_t> similarities(rowsAtOnce * size_t(count));
    for (int next = 0; next < count && !stopped;) {
        std::vector<int> rows;
        // Rows that are not wanted are passed over, so a block can span far more than 64 files.
        for (; next < count && rows.size() < rowsAtOnce; ++next) {
            if (isWanted(next))
                rows.push_back(next);
        }
        // Without wanted rows the first column is `count`, which makes zero tasks.
        const int firstColumn = rows.empty() ? count : onlyLater ? rows[0] : 0;
        // Rounded up: 1000 columns from 0 on make two tasks, 0 to 511 and 512 to 999. They write
        // to separate columns of the shared buffer.
        const int tasks = (count - firstColumn + columnsAtOnce - 1) / columnsAtOnce;
        zovParallelTasks(tasks, QThread::idealThreadCount(), [&](int task) {
            const int column = firstColumn + task * columnsAtOnce;
            if (!stopped)
                table.compare(rows, column, qMin(column + columnsAtOnce, count), similarities.data());
        });
        // A stop may have left tasks undone and old numbers in the buffer, so no row is visited
        // after it.
        for (size_t i = 0; i < rows.size() && !stopped; ++i) {
            // Asked again, because visiting an earlier row of this block may have settled this
            // one.
            if (isWanted(rows[i]))
                visitRow(rows[i], similarities.data() + i * size_t(count));
        }
        // The later a row, the fewer remain to be compared with it.
        const qint64 left = count - next;
        // With 100 files and 50 done, onlyLater gives 10000 - 2500 of 10000, so 75 percent rather
        // than 50.
        report(onlyLater ? qint64(count) * count - left * left : next, onlyLater ? qint64(count) * count : count);
    }
}

void SimilarProcess2::groupByContent()
{
    const SimilarFiles files = collectAllEntries(items);
    std::vector<char> grouped(files.size());
    // At least 1, so that files with nothing in common are not grouped when the value is 0.
    const int least = qMax(value, 1);
    const auto isAlone = [&](int row) { return !grouped[row]; };
    // The first file not yet grouped leads and takes the later ones that resemble it. Members need
    // not resemble each other: with a least of 80, A and B at 85, B and C at 90 but A and C at 70,
    // A takes only B, and C is left to lead or stay alone.
    compareAll(files, true, isAlone, [&](int row, const uint8_t *similarities) {
        SimilarFiles group{ files[row] };
        for (int i = row + 1; i < files.size(); ++i) {
            if (similarities[i] < least || grouped[i])
                continue;
            // Only members get a similarity; the leader keeps its 0, by which the list of results
            // knows the reference.
            files[i]->similarity = similarities[i];
            grouped[i] = true;
            group.append(files[i]);
        }
        if (group.size() > 1)
            found.append(group);
    });
}

// Numbers in the order of their texts: 0, 1, 10, 2. Which file leads a group depends on it.
static QVector<int> textOrder(int count)
{
    QVector<int> order(count);
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(), [](int a, int b) { return std::to_string(a) < std::to_string(b); });
    return order;
}

void SimilarProcess2::groupByContentBetweenFolders()
{
    constexpr int tolerance = 15;
    SimilarFiles files;
    QVector<int> itemOf;
    // itemOf runs parallel to `files` and tells for each one the row of the user's list it came
    // from.
    for (int item : textOrder(items.size())) {
        const SimilarFiles &ofItem = items[item].second;
        for (int i : textOrder(ofItem.size()))
            files.append(ofItem[i]);
        itemOf += QVector<int>(ofItem.size(), item);
    }

    // A single folder has none beside it, so its subfolders are meant.
    const auto areApart = [&](int row, int other) {
        // With several items, only the file of the lower item number takes the other one, so a
        // pair is not handled from both sides.
        return items.size() > 1 ? itemOf[row] < itemOf[other] : !inOnePlace(*files[row], *files[other]);
    };

    QHash<const SimilarFileEntry *, int> groupLedBy;
    // Up to ten items the text order is also the numeric one, and later columns are enough. With
    // eleven, item 10 stands before item 2, so a row of item 2 has partners in front of it and
    // needs all columns.
    const bool inOrder = std::is_sorted(itemOf.begin(), itemOf.end());
    const auto hasNoEqual = [&](int row) { return files[row]->similarity < 100; };
    compareAll(files, inOrder, hasNoEqual, [&](int row, const uint8_t *similarities) {
        for (int i = inOrder ? row + 1 : 0; i < files.size() && files[row]->similarity < 100; ++i) {
            const int similarity = similarities[i];
            // With a value of 80, 66 and more pass. A file is taken again only by a better match:
            // 70 with A and later 90 with B puts it into both groups, with 90 as its similarity.
            if (similarity <= value - tolerance || similarity <= files[i]->similarity || !areApart(row, i))
                continue;
            files[i]->similarity = similarity;
            // If the other file already leads a group, this row joins that group instead of
            // opening one of its own.
            if (const auto led = groupLedBy.constFind(files[i].get()); led != groupLedBy.constEnd()) {
                found[*led].append(files[row]);
                continue;
            }
            if (!groupLedBy.contains(files[row].get())) {
                // The position is stored rather than a reference, as appending to `found` may move
                // the groups in memory.
                groupLedBy.insert(files[row].get(), found.size());
                found.append({ files[row] });
            }
            found[groupLedBy.value(files[row].get())].append(files[i]);
        }
    });
}

#include "moc_similarprocess.cpp"
