/*
 * Works off a queue of copy and move requests on a worker thread, lowest id first, while the GUI
 * thread adds requests, cancels them and answers questions. Each request is tried in a loop: a
 * snapshot is taken under the mutex and the steps run on it unlocked. A failure that the user is
 * to decide on puts the worker to sleep until an answer has changed the stored request, and the
 * next round takes a fresh snapshot. The mutex is not recursive, so a method that locks must not
 * be called with the lock held.
 */
#include "views/files/copier/qtcopythread.h"

#include "core/filenames.h"
#include "core/jobsettings.h"
#include "core/pathparts.h"
#include "disk/sidefiles/sidefile.h"
#include "platform/folderlisting.h"
#include "views/files/copier/copysteps.h"

#include <QCoreApplication>
#include <QFileInfo>

QtCopyThread::QtCopyThread()
    : QThread(QCoreApplication::instance())
{
    // run() returns only when the queue is empty and a stop was requested, so the end of the
    // thread is the end of the object.
    connect(this, &QThread::finished, this, &QObject::deleteLater);
    // Runs on the GUI thread, once for each finished() that the event loop gets to. The worker is
    // woken at zero, so a backlog of 200 is cleared before more files follow.
    connect(this, &QtCopyThread::finished, this, [this] {
        const QMutexLocker lock(&mutex);
        if (--unheardCount == 0)
            heardCondition.wakeOne();
    });
}

QtCopyThread::~QtCopyThread()
{
    // What is still queued is worked off without questions before wait() returns.
    copierDestroyed();
    wait();
}

void QtCopyThread::copy(const QMap<int, CopyRequest> &batch)
{
    const QMutexLocker lock(&mutex);
    // An empty queue means a new batch. Requests added to a running one share its answers, its
    // cancel flag and its record of files.
    if (requests.isEmpty()) {
        cancelAllRequested = false;
        progressRequested = false;
        companions.clear();
        batchFiles.clear();
        movedFiles.clear();
        if (autoReset) {
            overwriteAllSet = false;
            skipAllErrors.clear();
        }
    }
    for (auto entry = batch.begin(); entry != batch.end(); ++entry) {
        requests.insert(entry.key(), QueuedRequest{ entry.value() });
        if (!entry->isFolder)
            batchFiles.insert(entry->sourcePath.toLower());
    }
    // Since the start is posted, the caller can still name leaders before an idle worker touches
    // the first file. Several calls in a row post it once.
    if (!std::exchange(restartPosted, true))
        QMetaObject::invokeMethod(this, &QtCopyThread::restart, Qt::QueuedConnection);
}

void QtCopyThread::restart()
{
    const QMutexLocker lock(&mutex);
    restartPosted = false;
    if (!isRunning())
        giveSettings(this);
    // Does nothing on a running thread, which may be asleep for want of requests and is woken by
    // the next line.
    start();
    newRequestCondition.wakeOne();
}

void QtCopyThread::copierDestroyed()
{
    // Reaches the worker in whichever wait it sleeps. An open question ends without an answer: the
    // request is tried again, and a second failure is final because stopRequested keeps
    // waitForAnswer() from asking.
    const QMutexLocker lock(&mutex);
    stopRequested = true;
    newRequestCondition.wakeOne();
    heardCondition.wakeOne();
    wake();
    // A thread that is not running sends no finished() to trigger the deletion. With requests
    // queued, the posted restart() still starts it.
    if (!isRunning() && requests.isEmpty())
        deleteLater();
}

// Children that have finished are no longer in the queue and are passed over.
void QtCopyThread::visitTree(int id, const std::function<void(QueuedRequest &)> &visit)
{
    const auto request = requests.find(id);
    if (request == requests.end())
        return;
    visit(*request);
    for (int child : qAsConst(request->children))
        visitTree(child, visit);
}

// Any member stands for the whole shot: with leader 4 and companions 5 and 6, a call for 5 visits
// 4, 5 and 6, each with what lies below it.
void QtCopyThread::visitShot(int member, const std::function<void(QueuedRequest &)> &visit)
{
    const int leader = requests.value(member).leader;
    const int first = leader < 0 ? member : leader;
    visitTree(first, visit);
    for (int companion : companions.value(first))
        visitTree(companion, visit);
}

// With the rest of its shot, as long as nothing of that has gone or arrived. Whoever skips what an interrupted copy has
// brought already still wants what it hasn't.
void QtCopyThread::leaveOut(int id)
{
    const QueuedRequest left = requests.value(id);
    const bool alone = left.wasThere || left.removeFailed || (left.leader >= 0 && !requests.contains(left.leader));
    const auto cancel = [](QueuedRequest &request) { request.canceled = true; };
    if (alone)
        visitTree(id, cancel);
    else
        visitShot(id, cancel);
}

void QtCopyThread::removeTree(int id)
{
    const QList<int> children = requests.take(id).children;
    for (int child : children)
        removeTree(child);
}

// The cleared id is what ends the wait; the condition only makes the worker look at it.
void QtCopyThread::wake()
{
    waitingId = -1;
    answerCondition.wakeOne();
}

// Sets only a flag, which does not wake a worker that waits for an answer. The question has to be
// answered as well before the batch can end.
void QtCopyThread::cancelAll()
{
    const QMutexLocker lock(&mutex);
    cancelAllRequested = true;
}

void QtCopyThread::cancel(int id)
{
    const QMutexLocker lock(&mutex);
    visitTree(id, [](QueuedRequest &request) { request.canceled = true; });
}

void QtCopyThread::skip()
{
    const QMutexLocker lock(&mutex);
    // Must come before wake(), which clears waitingId.
    leaveOut(waitingId);
    wake();
}

void QtCopyThread::skipAll()
{
    QMutexLocker lock(&mutex);
    // Later failures with this error end their request without a question.
    if (waitingId >= 0)
        skipAllErrors.insert(waitingError);
    lock.unlock();
    skip();
}

void QtCopyThread::retry()
{
    const QMutexLocker lock(&mutex);
    wake();
}

void QtCopyThread::overwrite()
{
    const QMutexLocker lock(&mutex);
    if (waitingId < 0)
        return;
    // Two folders may be merged with all that lies below, but each file that both have is a question of its own.
    const bool isFolder = requests[waitingId].isFolder;
    // If folder 3 holds folder 4 and file 5, a yes for 3 gives 3 its own consent and 4 a borrowed
    // one, while 5 stays as it was.
    visitShot(waitingId, [isFolder](QueuedRequest &request) {
        if (request.isFolder == isFolder && request.consent != Given)
            request.consent = GivenForAnother;
    });
    requests[waitingId].consent = Given;
    wake();
}

void QtCopyThread::overwriteAll()
{
    QMutexLocker lock(&mutex);
    // An answer that comes when no question is open must not settle later ones.
    overwriteAllSet |= waitingId >= 0;
    lock.unlock();
    overwrite();
}

void QtCopyThread::setDestination(int id, const QString &path)
{
    const QMutexLocker lock(&mutex);
    if (const auto request = requests.find(id); request != requests.end()) {
        request->destinationPath = path;
        // Any consent was given for the old name. MustAsk also overrules "overwrite all", so a new
        // name that is taken leads to a new question.
        request->consent = MustAsk;
    }
}

void QtCopyThread::setLeader(int companion, int leader)
{
    const QMutexLocker lock(&mutex);
    if (const auto request = requests.find(companion); request != requests.end()) {
        request->leader = leader;
        companions[leader].append(companion);
    }
}

void QtCopyThread::resetOverwrite()
{
    const QMutexLocker lock(&mutex);
    overwriteAllSet = false;
}

void QtCopyThread::resetSkip()
{
    const QMutexLocker lock(&mutex);
    skipAllErrors.clear();
}

void QtCopyThread::setAutoReset(bool on)
{
    const QMutexLocker lock(&mutex);
    autoReset = on;
}

void QtCopyThread::run()
{
    QMutexLocker lock(&mutex);
    while (!requests.isEmpty() || !stopRequested) {
        if (requests.isEmpty()) {
            newRequestCondition.wait(&mutex);
        } else if (cancelAllRequested) {
            // The single canceled() stands for all dropped requests, which get no finished() of
            // their own.
            requests.clear();
            emit canceled();
        } else {
            const int id = requests.firstKey();
            lock.unlock();
            processRequest(id);
            lock.relock();
        }
    }
}

// Renames go faster than the catalog can follow. The backlog would keep the window from painting, and
// Cancel would come when all is done.
void QtCopyThread::waitForListeners()
{
    constexpr int mostUnheard = 200;
    // The caller holds the lock, and the wait releases it so that the GUI thread can count down.
    while (unheardCount >= mostUnheard && !stopRequested)
        heardCondition.wait(&mutex);
}

void QtCopyThread::processRequest(int id)
{
    QMutexLocker lock(&mutex);
    waitForListeners();
    // A canceled request stays queued without any signal, and run() clears it with the others.
    if (!requests.contains(id) || (cancelAllRequested && isStopped(requests[id])))
        return;
    lock.unlock();

    emit started(id);
    for (;;) {
        // Taken anew in each round, since an answer may have changed the consent, the destination
        // or the cancel mark.
        CopyAttempt attempt = prepareAttempt(id);
        if (const int companion = takenCompanion(attempt); companion >= 0) {
            attempt.error = QtFileCopier::DestinationExists;
            // If nobody is to be asked, the companion is left out. This cancels its leader too,
            // unless an earlier copy of the companion is what lies there.
            if (!waitForAnswer(attempt, companion)) {
                const QMutexLocker locker(&mutex);
                leaveOut(companion);
            }
            continue;
        }
        const bool handled = runCopySteps(attempt);
        if (!handled && waitForAnswer(attempt, id))
            continue;
        if (attempt.error)
            emit error(id, attempt.error, false);
        finishRequest(id, attempt.error);
        return;
    }
}

// An answer for many files does not cover one that this batch has just written: two files of one
// name, moved out of a search result, would leave only the second. Nor one that still waits for its
// turn, as when a folder is merged into the one that holds it.
bool QtCopyThread::mayOverwrite(const QueuedRequest &request) const
{
    if (request.consent == Given || request.flags & QtFileCopier::NonInteractive)
        return true;
    // Has to precede the answers that cover many files, or they would apply to a destination
    // nobody was asked about.
    if (request.consent == MustAsk)
        return false;
    // Where folders are merged, our user lays the old descriptions over the new ones.
    if (!request.treeRoot.isEmpty() && fileNameOfPath(request.destinationPath) == descriptionFileName)
        return true;
    return (request.consent == GivenForAnother || overwriteAllSet)
        && !batchFiles.contains(request.destinationPath.toLower());
}

// Whoever cancels the move of a folder still wants the sidecar beside its photo.
bool QtCopyThread::isStopped(const QueuedRequest &request) const
{
    // The exception lasts only while the request in hand is being processed, since run() then
    // clears the queue.
    return request.canceled || (cancelAllRequested && !movedFiles.contains(request.leader));
}

CopyAttempt QtCopyThread::prepareAttempt(int id)
{
    // The attempt holds copies, so the steps can read it unlocked while the GUI thread changes the
    // original.
    const QMutexLocker lock(&mutex);
    const QueuedRequest &request = requests[id];
    // "Skip all" is said of files.
    const bool merge = request.isFolder && skipAllErrors.contains(QtFileCopier::DestinationExists);
    return { request, this, id, isStopped(request), mayOverwrite(request), merge, request.removeFailed,
        request.copied };
}

// The companion whose name is taken, or -1. The user is asked before anything of the shot has gone: afterwards it
// could neither stay nor get another name as a whole.
int QtCopyThread::takenCompanion(const CopyAttempt &attempt)
{
    QMutexLocker lock(&mutex);
    const QVector<int> ids = companions.value(attempt.id);
    lock.unlock();
    // While the leader's own name is taken, its question comes first, and the companions are
    // checked in the round after the answer.
    if (ids.isEmpty() || attempt.canceled || (!attempt.overwrite && isNameTaken(attempt.request.destinationPath)))
        return -1;
    const auto isTaken = [this](int id) {
        const CopyAttempt companion = prepareAttempt(id);
        return !companion.canceled && !companion.overwrite && isNameTaken(companion.request.destinationPath);
    };
    const auto taken = std::find_if(ids.begin(), ids.end(), isTaken);
    return taken == ids.end() ? -1 : *taken;
}

static bool isEarlierCopy(const CopyRequest &request)
{
    const platform::FileFacts source = platform::readFileFacts(request.sourcePath),
                              present = platform::readFileFacts(request.destinationPath);
    // Goes by size and modification time and does not compare contents.
    return present.isFile && present.size == source.size && present.modified == source.modified;
}

// False when nobody is to be asked.
bool QtCopyThread::waitForAnswer(const CopyAttempt &attempt, int askedId)
{
    // The disk is read before locking, so that the GUI thread is not held up. prepareAttempt()
    // also needs the lock for itself.
    const bool wasThere = attempt.error == QtFileCopier::DestinationExists
        && isEarlierCopy(askedId == attempt.id ? attempt.request : prepareAttempt(askedId).request);
    const auto copied = platform::WriteAs::thisFile(attempt.request.sourcePath);
    const QMutexLocker lock(&mutex);
    // Noted even if nobody is asked, because leaveOut() and finishRequest() judge by these marks
    // whether the rest of the shot is held back.
    requests[askedId].wasThere = wasThere;
    requests[attempt.id].removeFailed = attempt.error == QtFileCopier::CannotRemoveSource;
    requests[attempt.id].copied = copied;
    if (attempt.request.flags & QtFileCopier::NonInteractive || stopRequested || skipAllErrors.contains(attempt.error))
        return false;
    // Set before the signal goes out and under the lock, so that even the quickest answer finds
    // its question open.
    waitingId = askedId;
    waitingError = attempt.error;
    emit error(askedId, attempt.error, true);
    while (waitingId >= 0)
        answerCondition.wait(&mutex);
    // Covers a companion too whose leader has arrived, which isStopped() would let go on to ask
    // again.
    requests[attempt.id].canceled |= cancelAllRequested;
    return true;
}

void QtCopyThread::finishRequest(int id, bool failed)
{
    const QMutexLocker lock(&mutex);
    const QueuedRequest &request = requests[id];
    if (!request.isFolder && (!failed || request.removeFailed))
        batchFiles.insert(request.destinationPath.toLower());
    // Only moves are recorded, so hasArrived() stays false for a copied file.
    if (request.isMove && !request.isFolder && (!failed || request.removeFailed))
        movedFiles.insert(id);
    // Where a file has not gone, its companions would meet another.
    if (failed && !request.removeFailed && !request.wasThere) {
        for (int companion : companions.value(id))
            visitTree(companion, [](QueuedRequest &companion) { companion.canceled = true; });
    }
    // What is left in a folder that failed fails with it.
    removeTree(id);
    // Counted under the lock before the signal, so the count cannot fall below zero.
    ++unheardCount;
    emit finished(id, failed);
}

void QtCopyThread::finishWithoutCopy(int id)
{
    const CopyRequest request = prepareAttempt(id).request;
    emit started(id);
    // Children report first, because finishing the folder removes them from the queue.
    for (int child : request.children)
        finishWithoutCopy(child);
    if (!request.isFolder) {
        // Both paths are the same, as the file already lies in its final place.
        if (beforeArrival)
            beforeArrival(request.destinationPath, request.destinationPath, false);
        emitProgress(id, QFileInfo(request.destinationPath).size());
    }
    finishRequest(id, false);
}

void QtCopyThread::emitProgress(int id, qint64 bytes)
{
    // Cleared before the signal, so that a tick of the timer during it still counts.
    progressRequested = false;
    emit dataTransferProgress(id, bytes);
}

bool QtCopyThread::isCanceled(int id)
{
    const QMutexLocker lock(&mutex);
    // An id that has left the queue reads as a default request, which only a cancel of the batch
    // can stop.
    return isStopped(requests.value(id));
}

void QtCopyThread::noteSameFile(int id)
{
    const QMutexLocker lock(&mutex);
    sameFiles.insert(id);
}

bool QtCopyThread::wasSameFile(int id)
{
    const QMutexLocker lock(&mutex);
    return sameFiles.contains(id);
}

// Holds until a batch begins on an empty queue, when copy() clears the record.
bool QtCopyThread::hasArrived(int id)
{
    const QMutexLocker lock(&mutex);
    return movedFiles.contains(id);
}

#include "moc_qtcopythread.cpp"
