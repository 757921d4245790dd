#include "tools/search/engine/searchprocess.h"

#include "catalog/cdb.h"
#include "core/composedtext.h"
#include "core/jobsettings.h"
#include "core/typedpattern.h"
#include "disk/folderwalk.h"
#include "disk/sidefiles/sidefile.h"
#include "libzov/core/parallel.h"
#include "platform/lastslash.h"
#include "tools/search/engine/searchfilevalues.h"
#include "tools/search/engine/searchitem.h"
#include "widgets/diskanswer.h"

constexpr int fullBatch = 11;
constexpr int longestWaitMs = 200; // of a hit for others
constexpr int filesPerCore = 8;    // between two looks at the hits

QString SearchOptions::patternError() const
{
    const QRegExp name(pattern);
    return regularExpression && !name.isValid() ? name.errorString() : QString();
}

static Qt::CaseSensitivity caseOf(const SearchOptions &options)
{
    return options.caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive;
}

static QVector<QRegExp> namePatterns(const SearchOptions &options)
{
    const QString pattern = composed(options.pattern);
    return options.regularExpression ? QVector<QRegExp>{ QRegExp(pattern, caseOf(options)) }
                                     : wildcardPatterns(pattern, caseOf(options));
}

static bool takesAllNames(const SearchOptions &options)
{
    return options.pattern.isEmpty() || options.pattern == "**";
}

SearchProcess::~SearchProcess()
{
    assertMayWaitForDisk();
    requestStop();
    wait();
}

void SearchProcess::start(const SearchOptions &newOptions, const SearchConditions &newConditions)
{
    stopped = false;
    options = newOptions;
    conditions = newConditions;
    items.clear();
    for (const auto &condition : conditions)
        items.append(condition.get());
    giveSettings(this);
    QThread::start();
}

void SearchProcess::run()
{
    sinceBatch.start();
    if (options.catalogOnly)
        searchCatalog();
    else
        searchFolder();
    sendHits();
}

void SearchProcess::tellFolder(const QString &folder)
{
    if (folder == toldFolder)
        return;
    toldFolder = folder;
    emit pathnameChanged(folder);
}

void SearchProcess::addHit(const QString &path)
{
    batch.append(path);
    if (batch.size() >= fullBatch)
        sendHits();
}

void SearchProcess::sendHits()
{
    if (!batch.isEmpty())
        emit filenameFound(std::exchange(batch, {}));
    sinceBatch.restart();
}

bool SearchProcess::asksFor(int source) const
{
    return std::any_of(items.begin(), items.end(), [=](const SearchItem *item) { return item->source == source; });
}

bool SearchProcess::matches(SearchFileValues &file) const
{
    const auto holds = [&](const SearchItem *item) { return item->matchFile(file); };
    return options.matchAll ? std::all_of(items.begin(), items.end(), holds)
                            : items.isEmpty() || std::any_of(items.begin(), items.end(), holds);
}

// The hits come in the order of the files. Opening them keeps all cores busy, which then meet after each block: often
// enough for the user to see hits come in, and no more often than that.
void SearchProcess::testFiles(int count, int toOpen, const Test &test, const std::function<QString(int)> &path)
{
    // Counting the cores would take a while in thousands of small folders.
    const int threads = toOpen > 1 ? qMin(toOpen, QThread::idealThreadCount()) : 1;
    int blockSize = threads * filesPerCore;
    QElapsedTimer clock;
    for (int first = 0, end = 0; first < count && !stopped; first = end) {
        const QString start = path(first);
        tellFolder(start.left(start.lastIndexOf('/') + 1));
        end = qMin(first + blockSize, count);
        std::vector<char> found(size_t(end - first));
        clock.start();
        zovParallelTasks(
            end - first, threads, withSettings([&](int i) { found[size_t(i)] = !stopped && test(first + i); }));
        if (clock.elapsed() < longestWaitMs / 4)
            blockSize *= 2;
        else if (clock.elapsed() > longestWaitMs)
            blockSize = qMax(threads, blockSize / 2);
        for (int i = first; i < end; ++i) {
            if (found[size_t(i - first)])
                addHit(path(i));
        }
        if (sinceBatch.hasExpired(longestWaitMs))
            sendHits();
    }
}

void SearchProcess::searchFolder()
{
    const QVector<QRegExp> names = namePatterns(options);
    const bool allNames = takesAllNames(options);
    // Who asks only for a camera doesn't want folders.
    const bool wantsFolders = options.folderNames && !options.pattern.isEmpty() && (!allNames || items.isEmpty());
    SearchContext context(options.catalog);
    FolderWalk walk;
    walk.recursive = options.subfolders;
    walk.hidden = options.hiddenFiles ? FolderWalk::ListAndEnter : FolderWalk::LeaveOut;
    tellFolder(options.folder);
    walk.read(options.folder, [&](const QString &folder, const FolderWalk::Entries &entries) {
        tellFolder(folder);
        FolderWalk::Entries files;
        for (const platform::FolderEntry &entry : entries) {
            if (!allNames && !anyIsIn(names, composed(entry.name)))
                continue;
            if (entry.facts.isFile)
                files.append(entry);
            else if (entry.facts.isDir && wantsFolders)
                addHit(folder + entry.name);
        }
        // In a tree of many small folders, starting threads takes longer than asking the catalog or than reading the
        // one "desktop.ini" that it lacks.
        const auto isUnknown = [&](const platform::FolderEntry &file) {
            return !isSideFile(file.name) && !context.marks(folder + file.name);
        };
        const int toOpen = asksFor(SearchItem::FileContent) ? files.size()
            : asksFor(SearchItem::Marks)                    ? int(std::count_if(files.begin(), files.end(), isUnknown))
                                                            : 0;
        const auto path = [&](int i) { return folder + files[i].name; };
        testFiles(
            files.size(), toOpen,
            [&](int i) {
                SearchFileValues file(path(i), context);
                file.setFacts(files[i].facts);
                return matches(file);
            },
            path);
        return !stopped;
    });
}

void SearchProcess::searchCatalog()
{
    const CatalogSettings &settings = options.catalog;
    CatalogSearch search;
    search.folder = settings.toStoredPath(options.folder);
    search.withSubfolders = options.subfolders;
    search.basePath = settings.hasBasePath() ? QString(settings.basePath) : QString();
    search.withBaseFolder = !search.basePath.isEmpty() && search.basePath.startsWith(options.folder);
    for (const QRegExp &name : takesAllNames(options) ? QVector<QRegExp>() : namePatterns(options))
        search.names.append(name.pattern());
    search.isRegExp = options.regularExpression;
    search.caseSensitive = options.caseSensitive;
    search.matchAll = options.matchAll;

    // What the catalog can't answer alone is asked of each file.
    QList<const SearchItem *> perFile;
    for (const SearchItem *item : qAsConst(items)) {
        if (item->column.isEmpty())
            perFile.append(item);
        else
            search.addCondition(item->tableClass, item->sqlCondition());
    }
    items = perFile;
    search.reportOthers = !options.matchAll && !items.isEmpty();
    const bool certain = items.isEmpty();

    tellFolder("DB");
    QVector<CatalogSearchHit> found;
    CDB::instance()->searchFiles(
        search, [this] { return stopped.load(); }, [&](const CatalogSearchHit &hit) { found.append(hit); });

    SearchContext context(options.catalog);
    const auto path
        = [&](int i) { return platform::withLastSlash(settings.fromStoredPath(found[i].folder)) + found[i].name; };
    testFiles(
        found.size(), asksFor(SearchItem::FileContent) ? found.size() : 0,
        [&](int i) {
            const CatalogSearchHit &hit = found[i];
            if (certain || (search.reportOthers && !search.conditions.isEmpty() && hit.meetsConditions))
                return true;
            SearchFileValues file(path(i), hit.imageId, context);
            return matches(file);
        },
        path);
}

#include "moc_searchprocess.cpp"
