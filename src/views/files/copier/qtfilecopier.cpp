/*
 * Turns a file or a whole folder into numbered requests, hands them to a worker thread and passes
 * the worker's signals on to its own listeners. A tree is planned with ids from 0 and then shifted
 * past the ids used before, so the order of ids is the order of copying. The copier keeps its own
 * record of the open requests, which tells it when a batch is done and which files a new name
 * concerns. Changes to leaders and destinations therefore have to reach both this record and the
 * worker's queue. Answers count only in the state WaitingForAnswer.
 */
#include "views/files/copier/qtfilecopier.h"

#include "core/pathparts.h"
#include "disk/sidefiles/shots.h"
#include "disk/sidefiles/sidefile.h"
#include "platform/entrynames.h"
#include "views/files/copier/qtcopythread.h"

#include <QDir>

QtFileCopier::QtFileCopier(QObject *parent)
    : QObject(parent)
    , worker(new QtCopyThread)
{
    // The signals cross threads, and a queued signal can carry only registered types.
    qRegisterMetaType<Error>("QtFileCopier::Error");
    // The worker is asked for progress at most five times a second, however fast the data flow.
    progressTimer.setInterval(200);
    connect(&progressTimer, &QTimer::timeout, worker, &QtCopyThread::progress);
    connect(worker, &QtCopyThread::started, this, &QtFileCopier::copyStarted);
    connect(worker, &QtCopyThread::dataTransferProgress, this, &QtFileCopier::dataTransferProgress);
    connect(worker, &QtCopyThread::finished, this, &QtFileCopier::copyFinished);
    connect(worker, &QtCopyThread::error, this, &QtFileCopier::copyError);
    connect(worker, &QtCopyThread::canceled, this, &QtFileCopier::copyCanceled);
    connect(this, &QObject::destroyed, worker, &QtCopyThread::copierDestroyed);
}

static QtFileCopier::CopyFlags flagsForMove(QtFileCopier::CopyFlags flags)
{
    if (flags & QtFileCopier::MakeLinks)
        qWarning("QtFileCopier: cannot move with MakeLinks option specified, option cleared.");
    if (flags & QtFileCopier::FollowLinks)
        qWarning("QtFileCopier: cannot move with FollowLinks option specified, option cleared.");
    return flags & ~(QtFileCopier::MakeLinks | QtFileCopier::FollowLinks);
}

int QtFileCopier::copy(const QString &sourceFile, const QString &destination, CopyFlags flags)
{
    // The state stays Idle until the worker's first started() comes through the event loop, so
    // several copies can be queued in one go. After that a copy is refused, while a move may join
    // the running batch.
    return currentState == Idle ? queueFile(sourceFile, destination, flags, false) : -1;
}

int QtFileCopier::move(const QString &sourceFile, const QString &destination, CopyFlags flags)
{
    return queueFile(sourceFile, destination, flagsForMove(flags), true);
}

QList<int> QtFileCopier::copyFiles(const QString &sourceFolder, const QString &destination, CopyFlags flags)
{
    return currentState == Idle ? queueFolder(sourceFolder, destination, flags, false) : QList<int>();
}

QList<int> QtFileCopier::moveFiles(const QString &sourceFolder, const QString &destination, CopyFlags flags)
{
    return queueFolder(sourceFolder, destination, flagsForMove(flags), true);
}

static CopyRequest makeRequest(const QFileInfo &source, const QString &destination, int flags, bool isMove)
{
    // A followed link is read from its target, but the destination keeps whatever name the caller
    // has put there.
    const bool follow = flags & QtFileCopier::FollowLinks && source.isSymLink();
    CopyRequest request;
    request.sourcePath = follow ? source.symLinkTarget() : source.filePath();
    request.shotPath = request.sourcePath;
    request.destinationPath = destination;
    request.isMove = isMove;
    // isDir() looks through links, so a link to a folder that is not followed is both a folder and
    // a link here.
    request.isFolder = source.isDir();
    request.isLink = !follow && source.isSymLink();
    request.flags = flags;
    request.size = source.size();
    return request;
}

static QString resolveDestination(const QFileInfo &source, const QString &destination)
{
    const QFileInfo given(destination);
    // An existing folder receives the source under its own name: "/a/x.jpg" to the folder "/b"
    // becomes "/b/x.jpg". Any other path is taken as the full new name.
    return given.isDir() ? QDir(given.absoluteFilePath()).filePath(source.fileName()) : given.absoluteFilePath();
}

int QtFileCopier::queueFile(const QString &path, const QString &destination, CopyFlags flags, bool isMove)
{
    // The plan for a single file holds one request, so the first id is the file's.
    return QFileInfo(path).isDir() ? -1 : submit(plan(path, destination, flags, isMove)).first();
}

QList<int> QtFileCopier::queueFolder(const QString &path, const QString &destination, CopyFlags flags, bool isMove)
{
    // The first id returned is that of the folder itself, followed by those of everything below
    // it.
    return path.isEmpty() || !QFileInfo(path).isDir() ? QList<int>() : submit(plan(path, destination, flags, isMove));
}

void QtFileCopier::setLeader(int companion, int leader)
{
    // The worker takes the lowest id first, so a companion with a lower id than its leader would
    // go before it.
    if (!requests.contains(companion) || !requests.contains(leader) || companion < leader)
        return;
    requests[companion].leader = leader;
    worker->setLeader(companion, leader);
}

void QtFileCopier::setBeforeArrival(const Arrival &act)
{
    // Written without a lock and called on the worker's thread, hence to be set while no request
    // is queued.
    worker->beforeArrival = act;
}

static QFileInfoList entriesInCopyOrder(const QString &folder)
{
    QFileInfoList entries;
    for (const QString &name : platform::entryNames(folder))
        entries.append(QFileInfo(folder + '/' + name));
    // Folders go first, then the remaining links, then plain files. A link to a folder counts as a
    // folder.
    const auto files = std::stable_partition(entries.begin(), entries.end(), std::mem_fn(&QFileInfo::isDir));
    const auto plainFiles = std::stable_partition(files, entries.end(), std::mem_fn(&QFileInfo::isSymLink));
    // The files of one shot go together, and the answers for the first hold for the others.
    QStringList names;
    std::transform(plainFiles, entries.end(), std::back_inserter(names), std::mem_fn(&QFileInfo::fileName));
    names.sort(Qt::CaseInsensitive);
    QHash<QString, int> places;
    for (const Shot &shot : shotsOf(names)) {
        for (const QString &name : shot.names)
            places.insert(name, places.size());
    }
    std::sort(plainFiles, entries.end(), [&](const QFileInfo &one, const QFileInfo &other) {
        return places.value(one.fileName()) < places.value(other.fileName());
    });
    // The description file goes only when the files that it describes have gone.
    std::stable_partition(plainFiles, entries.end(),
        [](const QFileInfo &file) { return file.fileName().compare(descriptionFileName, Qt::CaseInsensitive) != 0; });
    return entries;
}

// Numbers a tree from the top down. A folder that holds a folder with file f, and a file g beside
// that, gives 0 for itself, 1 for the inner folder, 2 for f and 3 for g.
static int addTree(CopyRequest request, QStringList ancestors, CopyRequests *tree)
{
    const int id = tree->size();
    // Takes up the id before the children are numbered, since ids come from the size of the tree.
    // The insert at the end replaces this entry with one that knows its children.
    tree->insert(id, request);
    if (!request.isFolder)
        return id;
    const QFileInfo source(request.sourcePath);
    const QString realPath = source.canonicalFilePath();
    // A followed link may lead back to a folder above it.
    const bool enter = !(request.flags & QtFileCopier::MakeLinks)
        && (request.flags & QtFileCopier::FollowLinks || !source.isSymLink()) && !ancestors.contains(realPath);
    // Each call has its own list, so only folders above count. Two links side by side to one
    // folder are both entered.
    ancestors.append(realPath);

    for (const QFileInfo &entry : enter ? entriesInCopyOrder(request.sourcePath) : QFileInfoList()) {
        CopyRequest child
            = makeRequest(entry, request.destinationPath + '/' + entry.fileName(), request.flags, request.isMove);
        // All that lies below carries the path of the topmost folder, while the top request itself
        // has none.
        child.treeRoot = request.treeRoot.isEmpty() ? request.sourcePath : request.treeRoot;
        request.children.append(addTree(child, ancestors, tree));
    }
    tree->insert(id, request);
    return id;
}

CopyRequests QtFileCopier::plan(const QString &path, const QString &destination, CopyFlags flags, bool isMove)
{
    // An absolute path from QDir has no slash at its end. With "/a/b/" the file name would be
    // empty and the destination would lack the "b".
    const QFileInfo given(path), source = given.isDir() ? QFileInfo(QDir(path).absolutePath()) : given;
    CopyRequests tree;
    addTree(makeRequest(source, resolveDestination(source, destination), flags, isMove), {}, &tree);
    return tree;
}

QList<int> QtFileCopier::submit(const CopyRequests &planned)
{
    CopyRequests batch;
    for (auto entry = planned.begin(); entry != planned.end(); ++entry) {
        CopyRequest request = *entry;
        // With nextId at 7, a tree of three gets the ids 7 to 9, a child 1 becomes 8, and nextId
        // moves on to 10. Ids are not used twice.
        for (int &child : request.children)
            child += nextId;
        batch.insert(nextId + entry.key(), request);
        requests.insert(nextId + entry.key(), request);
    }
    nextId += planned.size();
    worker->copy(batch);
    return batch.keys();
}

bool QtFileCopier::wasSameFile(int id) const
{
    return worker->wasSameFile(id);
}

bool QtFileCopier::hasArrived(int id) const
{
    return worker->hasArrived(id);
}

// A failed folder takes its unfinished children with it, and no finished() comes for them. Left
// here, they would keep the batch from ever being done.
void QtFileCopier::forget(int id)
{
    const QList<int> children = requests.take(id).children;
    for (int child : children)
        forget(child);
}

void QtFileCopier::setState(State state)
{
    if (state == currentState)
        return;
    if (state == Busy)
        progressTimer.start();
    else
        progressTimer.stop();
    // During this signal currentState still holds the old value, so listeners must go by the
    // argument.
    emit stateChanged(state);
    currentState = state;
}

void QtFileCopier::copyStarted(int id)
{
    // Errors are gathered over the batch, so they are reset only on the way out of Idle and not
    // after an answer.
    if (currentState == Idle)
        batchError = false;
    setState(Busy);
    startedIds.append(id);
    emit started(id);
}

void QtFileCopier::copyFinished(int id, bool failed)
{
    startedIds.removeOne(id);
    // Sent before the request is forgotten. A move queued by a listener keeps the batch going,
    // since requests is then not empty.
    emit finished(id, failed);
    batchError |= failed;
    forget(id);
    if (requests.isEmpty()) {
        // Idle comes before done(), so that a listener can start the next copy from there.
        setState(Idle);
        emit done(batchError);
    }
}

void QtFileCopier::copyError(int id, Error code, bool stopped)
{
    // The state is set first, so that a listener may answer from within the error signal.
    if (stopped)
        setState(WaitingForAnswer);
    emit error(id, code, stopped);
}

void QtFileCopier::copyCanceled()
{
    // Dropped requests get no finished(), and a canceled batch does not count as failed.
    requests.clear();
    emit canceled();
    setState(Idle);
    emit done(false);
}

void QtFileCopier::answer(void (QtCopyThread::*slot)())
{
    if (currentState != WaitingForAnswer)
        return;
    (worker->*slot)();
    // Set at once, so that a second answer to the same question is ignored.
    setState(Busy);
}

void QtFileCopier::skip()
{
    answer(&QtCopyThread::skip);
}

void QtFileCopier::skipAll()
{
    answer(&QtCopyThread::skipAll);
}

void QtFileCopier::retry()
{
    answer(&QtCopyThread::retry);
}

void QtFileCopier::overwrite()
{
    answer(&QtCopyThread::overwrite);
}

void QtFileCopier::overwriteAll()
{
    answer(&QtCopyThread::overwriteAll);
}

// Gives the whole shot the new base name, each member keeping its own ending, and then tries
// again. A member that meets a taken name leads to another question, as setDestination() takes
// back earlier consent.
void QtFileCopier::rename(int id, const QString &filename)
{
    if (currentState != WaitingForAnswer)
        return;
    if (requests.contains(id)) {
        const QList<int> members = shotOf(id);
        // As they lie beside each other at their source: a sidecar that was to become "a.dng.xmp" beside another
        // photo's "a.xmp" has its own name free now, and belongs to the JPEG as well.
        Shot shot;
        for (int member : members)
            shot.names.append(fileNameOfPath(requests[member].shotPath));
        const QString asked = fileNameOfPath(requests[id].shotPath), newName = fileNameOfPath(filename);
        const QString ending = asked.mid(shot.baseName().size());
        // With the base name "a" and the asked file "a.jpg", the ending is ".jpg", and a new name
        // "b.jpg" yields "b". If the user has changed the ending, the base name is parsed from the
        // new path.
        const QString baseName
            = newName.endsWith(ending) ? newName.chopped(ending.size()) : PathParts(filename).baseName;
        // The asked file gets exactly the path that was given, and the others go into the same
        // folder.
        for (int i = 0; i < members.size(); ++i)
            moveTree(members[i], requests[members[i]].destinationPath.size(),
                members[i] == id ? filename : folderOfPath(filename) + shot.nameOf(shot.names[i], baseName));
    }
    retry();
}

// The shot's leader comes first, while it is still to go.
QList<int> QtFileCopier::shotOf(int id) const
{
    const int leader = requests[id].leader < 0 ? id : requests[id].leader;
    QList<int> members;
    // The map is sorted by id and a leader has a lower id than its companions, which puts it
    // first. A file without a shot yields just itself.
    for (auto request = requests.begin(); request != requests.end(); ++request) {
        if (request.key() == leader || request->leader == leader)
            members.append(request.key());
    }
    return members;
}

// What lies in a folder follows it.
void QtFileCopier::moveTree(int id, int oldLength, const QString &newPath)
{
    const auto request = requests.find(id);
    if (request == requests.end())
        return;
    // Destinations below a folder begin with that folder's path, so one length serves the whole
    // tree. If "/out/a" becomes "/out/b", the first 6 characters of "/out/a/x.jpg" are replaced,
    // giving "/out/b/x.jpg".
    worker->setDestination(id, request->destinationPath.replace(0, oldLength, newPath));
    for (int child : QList<int>(request->children))
        moveTree(child, oldLength, newPath);
}

void QtFileCopier::cancelAll()
{
    // The state does not change here but when the worker's signals arrive. An open question still
    // needs its answer.
    worker->cancelAll();
}

void QtFileCopier::cancel(int id)
{
    // Covers what lies below the request, but not the companions of its shot.
    worker->cancel(id);
}

void QtFileCopier::reset()
{
    resetSkip();
    resetOverwrite();
}

void QtFileCopier::resetSkip()
{
    worker->resetSkip();
}

void QtFileCopier::resetOverwrite()
{
    worker->resetOverwrite();
}

void QtFileCopier::setAutoReset(bool on)
{
    resetsItself = on;
    // When this is off, the answers for all files carry over to later batches until reset() is
    // called.
    worker->setAutoReset(on);
}

#include "moc_qtfilecopier.cpp"
