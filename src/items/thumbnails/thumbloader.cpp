/*
 * Fills the items of a file list with information and thumbnails in the background. Setting a list
 * or a visible range leads to requestPass(), which wakes run(); a pass then finishes row after row
 * in loadNextRow(), while startJobs() has a pool of workers read the rows that follow. Finished
 * results gather under the mutex, and the loaded() signal makes ThumbLoader move them into the
 * items on its own thread. A pass reads settings, sizes and items without the mutex, so stop() has
 * to return before these change.
 */
#include "items/thumbnails/thumbloader.h"

#include "catalog/cdb.h"
#include "core/appsettings.h"
#include "core/jobsettings.h"
#include "core/mythumbsettings.h"
#include "disk/archive/archivefeed.h"
#include "disk/sidefiles/sidefile.h"
#include "items/model/itemdata.h"
#include "items/thumbnails/thumbjob.h"
#include "platform/trace.h"

#include <QElapsedTimer>

// Enough that one slow file at the head of the line leaves no core idle.
static const int jobsPerCore = 3;
// A transaction ends after 1000 rows or two seconds, whichever comes first. The clock is looked at
// between rows, so a slow row can stretch it.
static const int rowsPerTransaction = 1000;
static const int transactionMilliseconds = 2000;
// Longer than a worker needs to give up the jobs of a former list.
static const int patienceMs = 3000;

ThumbLoaderThread::ThumbLoaderThread(QObject *parent)
    : QThread(parent)
    , permission(std::make_shared<CatalogPermission>())
    , workers(newDiskPool(idealThreadCount()))
{
}

ThumbLoaderThread::~ThumbLoaderThread()
{
    QMutexLocker lock(&mutex);
    quitRequested = true;
    stopRequested = true;
    workCondition.wakeAll();
    jobCondition.wakeAll();
    // run() needs the mutex to see quitRequested and leave, so it is released before wait(). The
    // members go after that, when the thread no longer uses them.
    lock.unlock();
    wait();
}

void ThumbLoaderThread::replaceList(const QString &path, const QVector<ItemData *> &items)
{
    folder = path;
    // Results not yet taken point to items of the former list.
    results.clear();
    entries.clear();
    entries.reserve(items.size());
    remaining = 0;
    for (ItemData *item : items) {
        // thumbnailsShown must have its new value by now. A loaded item counts as AllDone (3) with
        // thumbnails and as InformationDone (1) without; when wasRead() is false, Old (4) is
        // added, so 3 becomes 7.
        const int done = thumbnailsShown ? AllDone : InformationDone;
        const int old = item->imageInfo().wasRead() ? 0 : Old;
        const int state = item->isParentEntry() ? AllDone : item->isLoaded(thumbnailsShown) ? done | old : NothingDone;
        entries.append({ state, item });
        remaining += state == NothingDone;
    }
}

void ThumbLoaderThread::setFileList(const QString &path, const QVector<ItemData *> &items, int displayWidth,
    int displayHeight, int storeWidth, int storeHeight, bool withThumbnails, bool visibleOnly, CDB *database)
{
    platform::trace("### ThumbLoaderThread :: setFileList(%d)\n", items.size());
    stop();
    QMutexLocker lock(&mutex);
    // A permission remembers its last answer, and the rules may have changed since.
    permission = std::make_shared<CatalogPermission>();
    archive.reset();
    catalog = database;
    displaySize = QSize(displayWidth, displayHeight);
    storeSize = QSize(storeWidth, storeHeight);
    thumbnailsShown = withThumbnails;
    onTheFly = visibleOnly;
    // An empty list does without settings: requestPass() finds no row in it, so no pass meets the
    // null pointer.
    settings = items.isEmpty() ? nullptr : std::make_shared<ThumbnailSettings>();
    replaceList(path, items);
    cursor = 0;
    firstVisible = lastVisible = lastOnScreen = firstToLoad = -1;
    if (!onTheFly)
        requestPass();
    platform::trace("### ThumbLoaderThread :: setFileList ok\n");
}

void ThumbLoaderThread::setFirstItemToLoad(int first, int last, int current, bool wake)
{
    platform::trace("### ThumbLoaderThread :: setFirstItemToLoad\n");
    QMutexLocker lock(&mutex);
    // A pass looks at the range before every row, so it can go on, and keeps what it has read ahead.
    cursor = firstVisible = qMax(first, 0);
    firstToLoad = current;
    lastOnScreen = last;
    lastVisible = onTheFly ? last : -1;
    if (wake) {
        requestPass();
    } else if (onTheFly) {
        // stop() locks the mutex itself, and it is not recursive.
        lock.unlock();
        stop();
    }
    platform::trace("### ThumbLoaderThread :: setFirstItemToLoad ok\n");
}

void ThumbLoaderThread::stop()
{
    platform::trace("ThumbLoaderThread :: stop()\n");
    QMutexLocker lock(&mutex);
    stopRequested = true;
    // Otherwise run() would start the pending pass as soon as the mutex is free.
    workPending = false;
    jobCondition.wakeAll();
    // A slot that is connected directly to this thread's signals runs on the thread itself and
    // would wait for its own pass to end.
    while (!idle && currentThread() != this)
        idleCondition.wait(&mutex);
}

void ThumbLoaderThread::wakeUp()
{
    platform::trace(" ** start condition wake one\n");
    QMutexLocker lock(&mutex);
    requestPass();
}

void ThumbLoaderThread::clear()
{
    setFileList(QString(), {}, 0, 0, 0, 0, false, false, catalog);
}

QList<ThumbLoaderThread::Result> ThumbLoaderThread::takeResults()
{
    QMutexLocker lock(&mutex);
    return std::exchange(results, {});
}

bool ThumbLoaderThread::isBusy() const
{
    QMutexLocker lock(&mutex);
    // run() clears workPending and idle under the same lock, so there is no gap in which a coming
    // pass goes unseen.
    return workPending || !idle;
}

bool ThumbLoaderThread::showsThumbnail(int row) const
{
    return thumbnailsShown && (lastVisible == -1 || (row >= firstVisible && row <= lastVisible));
}

bool ThumbLoaderThread::isOnScreen(int row) const
{
    return row >= firstVisible && row <= lastOnScreen;
}

// State 1 is enough for a row without a thumbnail, but 1 & ThumbnailDone is 0, so the row needs
// work again once scrolling brings it into the visible range. State 7 needs work on the screen
// alone.
bool ThumbLoaderThread::needsWork(int row) const
{
    const int state = entries.at(row).state;
    return !(state & (showsThumbnail(row) ? ThumbnailDone : InformationDone)) || (state & Old && isOnScreen(row));
}

int ThumbLoaderThread::countRowsNeedingWork() const
{
    int count = 0;
    for (int row = 0; row < entries.size(); ++row)
        count += needsWork(row);
    return count;
}

// Walks once around the list.
QVector<ThumbLoaderThread::Step> ThumbLoaderThread::nextSteps(int from, int limit, int skippedRow) const
{
    QVector<Step> steps;
    const int size = entries.size();
    // With five rows and from = 3, the walk takes 3, 4, 0, 1, 2. A start outside the list, such as
    // the cursor after the last row, becomes 0.
    const int start = from >= 0 && from < size ? from : 0;
    for (int i = start; i < start + size && steps.size() < limit; ++i) {
        const int row = i < size ? i : i - size;
        if (row != skippedRow && needsWork(row))
            steps.append({ row, entries.at(row).item, showsThumbnail(row), isOnScreen(row) });
    }
    return steps;
}

// The row whose turn it is, then those that will follow unless the user scrolls.
QVector<ThumbLoaderThread::Step> ThumbLoaderThread::takeNextSteps(int limit)
{
    // If the current row needs nothing, the walk goes on from it to the next row that does.
    const QVector<Step> first = nextSteps(firstToLoad >= 0 ? firstToLoad : cursor, 1, -1);
    if (first.isEmpty())
        return first;
    // The current row is preferred once, then the walk returns to the first visible one. The
    // cursor moves before the row is loaded, so a range that is set meanwhile is not overwritten.
    cursor = firstToLoad >= 0 ? firstVisible : first.front().row + 1;
    firstToLoad = -1;
    return first + nextSteps(cursor, limit - 1, first.front().row);
}

// Call with the mutex held. The walk covers the whole list, so an empty answer means that no row
// needs work, and the thread is neither woken nor started.
void ThumbLoaderThread::requestPass()
{
    if (nextSteps(cursor, 1, -1).isEmpty())
        return;
    workPending = true;
    workCondition.wakeOne();
    if (!isRunning()) {
        zovExifLoadLabels();
        start();
    }
}

void ThumbLoaderThread::run()
{
    QMutexLocker lock(&mutex);
    while (!quitRequested) {
        if (!workPending) {
            platform::trace(" ** start condition wait\n");
            workCondition.wait(&mutex);
            continue;
        }
        // Cleared under the mutex, so a stop() from before ends the former pass and not this one.
        workPending = stopRequested = false;
        const int count = countRowsNeedingWork();
        platform::trace("CHECK <%d> \n", count);
        if (!count)
            continue;
        platform::trace("### START %d \n", entries.size());
        idle = false;
        lock.unlock();
        runPass(count);
        lock.relock();
        idle = true;
        idleCondition.wakeAll();
    }
}

void ThumbLoaderThread::runPass(int count)
{
    const JobScope scope(settings->allSettings);
    CDB *const database = catalog;
    emit loadStarted(count);
    for (bool more = true; more;) {
        if (database)
            database->beginTransaction();
        QElapsedTimer timer;
        timer.start();
        for (int rows = 0; more && rows < rowsPerTransaction && !timer.hasExpired(transactionMilliseconds); ++rows)
            more = loadNextRow();
        if (database)
            database->commitTransaction();
    }
    // After a stop, jobs read ahead are still in the table; a call without steps cancels them.
    startJobs({});

    QMutexLocker lock(&mutex);
    // Counts rows that had nothing at all. One with information but no thumbnail, outside the
    // visible range, does not make the list incomplete.
    const bool complete = remaining == 0;
    lock.unlock();
    emit loadFinished(complete);
}

// False when the pass is over.
bool ThumbLoaderThread::loadNextRow()
{
    QMutexLocker lock(&mutex);
    // With 8 workers this is 24 rows: the one to finish now and up to 23 to read ahead.
    const QVector<Step> steps = takeNextSteps(jobsPerCore * workers->maxThreadCount());
    if (stopRequested || steps.isEmpty())
        return false;
    lock.unlock();

    startJobs(steps);
    const Step &step = steps.front();
    const JobPointer job = jobs.value(step.row);
    lock.relock();
    // Workers wake this loop for whichever job is done, so the condition is checked again each
    // time.
    while (!job->done && !stopRequested) {
        if (jobCondition.wait(&mutex, patienceMs))
            continue;
        // A job that has not started after this wait finds no free worker. One that has started is
        // left to go on, however long it takes.
        if (!job->started)
            replaceWorkers();
        lock.unlock();
        // Other programs use the catalog, too.
        if (CDB *const database = catalog; database && !database->commitTransaction())
            database->beginTransaction();
        lock.relock();
    }
    // The wait was given up for a stop. The row keeps its state, so a later pass takes it again.
    if (!job->done)
        return false;
    lock.unlock();

    jobs.remove(step.row);
    const std::shared_ptr<ThumbLoadResult> result = job->finish();
    // A row without a result counts as done too, or the pass would try it for ever.
    lock.relock();
    int &state = entries[step.row].state;
    // Subtracts 1 on the first visit alone; a row that goes from information to thumbnail was
    // counted before.
    remaining -= state == NothingDone;
    // step.visible tells what the job was asked for. If the range has moved since, the missing
    // ThumbnailDone bit brings the row back.
    state = (step.visible ? AllDone : InformationDone) | (job->tookOldInformation ? Old : 0);
    lock.unlock();
    if (result)
        post(step.row, step.item, result);
    return true;
}

// Jobs for other rows are cancelled. Nobody waits for them: they hold nothing of the list.
void ThumbLoaderThread::startJobs(const QVector<Step> &steps)
{
    QHash<int, JobPointer> former = std::exchange(jobs, {});
    for (const Step &step : steps) {
        JobPointer job = former.value(step.row);
        // A job read ahead is kept if it was made for the same kind of row. Otherwise it stays in
        // `former` and is cancelled below, as it lacks the thumbnail or makes one that is not
        // shown.
        if (job && job->forVisibleRow == step.visible) {
            jobs.insert(step.row, former.take(step.row));
            continue;
        }
        job = makeJob(*step.item, settings);
        job->forVisibleRow = step.visible;
        // Beside its photo, a thumbnail would make the backup look like a second one.
        if (step.visible && !step.item->fileName().endsWith(exifToolBackupEnding)
            && step.item->passesFilter(settings->thumbnailFilter, false))
            job->requestThumbnail(displaySize, storeSize);
        if (step.onScreen)
            job->requestFreshInformation();
        // Requests and the lookup come before startReading(), after which a worker may use the job
        // at the same time.
        job->lookupCatalog();
        jobs.insert(step.row, job);
        startReading(job);
    }
    for (const JobPointer &job : qAsConst(former))
        job->cancelled = true;
}

void ThumbLoaderThread::startReading(const JobPointer &job)
{
    // The worker holds shared pointers and not `this`, so it can finish after the loader is gone.
    workers->start([board = board, job, settings = settings] {
        // After replaceWorkers() a job can be queued in two pools; the first to get here reads it.
        if (job->started.exchange(true))
            return;
        const JobScope scope(settings->allSettings);
        zovSetParallel(false);
        job->read();
        // Without the mutex, the job could become done between the check and the wait in
        // loadNextRow(), and the wake-up would be lost.
        const QMutexLocker lock(&board->mutex);
        job->done = true;
        board->changed.wakeAll();
    });
}

// All of them hang, maybe in a folder that the user has left long ago.
void ThumbLoaderThread::replaceWorkers()
{
    workers.reset(newDiskPool(workers->maxThreadCount()));
    for (const JobPointer &job : qAsConst(jobs)) {
        if (!job->started)
            startReading(job);
    }
}

ThumbLoaderThread::JobPointer ThumbLoaderThread::makeJob(
    const ItemData &item, const std::shared_ptr<const ThumbnailSettings> &jobSettings)
{
    const QMutexLocker lock(&mutex);
    // One feed serves all jobs of the list, made when the first archive entry turns up. It takes
    // the path from that entry, so a list must not mix archives.
    if (item.isArchiveEntry() && !archive)
        archive = std::make_shared<ArchiveFeed>(item.archivePath());
    return std::make_shared<ThumbJob>(item, jobSettings, catalog, permission, archive);
}

void ThumbLoaderThread::post(int row, ItemData *item, const std::shared_ptr<ThumbLoadResult> &result)
{
    result->index = row;
    QMutexLocker lock(&mutex);
    results.append({ item, result });
    // Released before the signal, since a slot called directly may need the mutex, as
    // takeResults() does.
    lock.unlock();
    emit loaded(row);
}

ThumbLoader::ThumbLoader(QObject *parent)
    : QObject(parent)
{
    connect(&loader, &ThumbLoaderThread::loaded, this, &ThumbLoader::thumbLoaded);
}

ThumbLoader::~ThumbLoader()
{
    // Disconnected first, so that no results are delivered to a half destroyed object. The thread
    // itself ends in the destructor of `loader`.
    loader.disconnect(this);
    loader.stop();
}

static QSize inDevicePixels(int width, int height)
{
    const double ratio = AppSettings::instance()->devicePixelRatio;
    // Fractions are cut off: 125 at a ratio of 1.25 gives 156.
    return QSize(int(width * ratio), int(height * ratio));
}

QSize ThumbLoader::displaySize()
{
    const ThumbAppearance &appearance = MyThumbSettings::instance()->appearance;
    return inDevicePixels(appearance.displayWidth, appearance.displayHeight);
}

QSize ThumbLoader::storeSize()
{
    const CatalogSettings &catalog = MyThumbSettings::instance()->catalog;
    // Without a catalog nothing is stored, so thumbnails are made in the size in which they are
    // shown.
    return catalog.useCatalog ? inDevicePixels(catalog.thumbWidth, catalog.thumbHeight) : displaySize();
}

void ThumbLoader::setFileList(
    const QString &folder, const QVector<ItemData *> &items, bool thumbnailsShown, bool onTheFly)
{
    const QSize display = displaySize(), store = storeSize();
    loader.setFileList(folder, items, display.width(), display.height(), store.width(), store.height(), thumbnailsShown,
        onTheFly, CDB::instance());
}

void ThumbLoader::setFirstItemToLoad(int first, int last, int current, bool wake)
{
    loader.setFirstItemToLoad(first, last, current, wake);
}

void ThumbLoader::stop()
{
    // Once the thread is idle no result can be added, so the delivery below gets the last ones.
    loader.stop();
    thumbLoaded(-1);
}

void ThumbLoader::clear()
{
    loader.clear();
}

// The row is not used: a call takes all results that are waiting, and signals that arrive later
// may find none.
void ThumbLoader::thumbLoaded(int)
{
    // All items first: a receiver of the signal may change the list.
    const QList<ThumbLoaderThread::Result> results = loader.takeResults();
    for (const auto &[item, result] : results)
        item->setImageInfo(*result);
    for (const ThumbLoaderThread::Result &result : results)
        emit loaded(result.second->index);
}

#include "moc_thumbloader.cpp"
