// Copies and moves files and folder trees, one request after the other on a worker thread. When a
// step fails, the worker waits until one of the answer slots is called. GUI thread.
//
// Queueing returns at once; the work begins when control is back in the event loop.
#pragma once

#include <QMap>
#include <QObject>
#include <QStringList>
#include <QTimer>
#include <QVector>

#include <functional>

class QtCopyThread;

struct CopyRequest {
    QList<int> children; // of a folder: subfolders, then links, then files
    QString sourcePath;
    QString shotPath; // as which it belongs to its shot: a sidecar behind a link as if it lay beside the link
    QString destinationPath;
    bool isMove = false;
    bool isFolder = false;
    bool isLink = false;
    int flags = 0;    // QtFileCopier::CopyFlag bits
    QString treeRoot; // the queued folder that this lies in, or empty
    int leader = -1;  // the first request of the shot that this belongs to
    qint64 size = 0;  // of the source, as it was found
};
using CopyRequests = QMap<int, CopyRequest>; // by id

class QtFileCopier : public QObject {
    Q_OBJECT
    Q_PROPERTY(int progressInterval READ progressInterval WRITE setProgressInterval)
    Q_PROPERTY(bool autoReset READ autoReset WRITE setAutoReset)

public:
    enum CopyFlag {
        NonInteractive = 1, // overwrites, and gives a request up at its first failure
        Force = 2,          // also replaces a write-protected file
        MakeLinks = 4,
        FollowLinks = 8,
        // The caller deletes the source of a copy that has arrived, so a second name of the same file will do.
        SourceWillGo = 16,
    };
    using CopyFlags = int;

    enum Error {
        NoError,
        SourceMissing,
        DestinationExists,
        SourceIsDirectory,
        SourceIsFile,
        DestinationPathMissing,
        CannotCreateDestinationDirectory,
        CannotOpenSource,
        CannotOpenDestination,
        CannotRemoveDestination,
        CannotCreateLink,
        CannotReadSource,
        CannotWriteDestination,
        CannotRemoveSource,
        Canceled,
        DiskFull,
        FileTooLarge,
        NameRefused,
    };
    Q_ENUM(Error)

    enum State { Idle, Busy, WaitingForAnswer };
    Q_ENUM(State)

    explicit QtFileCopier(QObject *parent = nullptr);

    // A destination that is an existing folder means "into it". The answer is -1, or empty, for a
    // source of the wrong kind; copies are also refused while a batch runs.
    int copy(const QString &sourceFile, const QString &destination, CopyFlags flags = 0);
    int move(const QString &sourceFile, const QString &destination, CopyFlags flags = 0);
    // Both are of one shot: an answer holds for all of it, and questions come before its first file, the leader, goes.
    void setLeader(int companion, int leader);
    // Called on the worker's thread for each file, before it replaces another one, to which the user has agreed, or
    // gets a free name. What comes with its folder is there already: then `file` is the destination.
    using Arrival = std::function<void(const QString &file, const QString &destination, bool replaces)>;
    void setBeforeArrival(const Arrival &act);
    // What those would queue, for many files: a worker asks the disk for each, and submit() waits for nothing. The ids
    // begin with 0, that of a folder before those of what it holds. Any thread.
    static CopyRequests plan(const QString &source, const QString &destination, CopyFlags flags, bool isMove);
    QList<int> submit(const CopyRequests &planned);
    // The ids of the whole tree, the folder's own first.
    QList<int> copyFiles(const QString &sourceFolder, const QString &destination, CopyFlags flags = 0);
    QList<int> moveFiles(const QString &sourceFolder, const QString &destination, CopyFlags flags = 0);

    // A request can be asked about until its finished() has been delivered.
    QList<int> pendingRequests() const { return requests.keys(); }
    QString sourceFilePath(int id) const { return requests.value(id).sourcePath; }
    QString shotPath(int id) const { return requests.value(id).shotPath; }
    QString destinationFilePath(int id) const { return requests.value(id).destinationPath; }
    bool isDir(int id) const { return requests.value(id).isFolder; }
    qint64 size(int id) const { return requests.value(id).size; }
    // The request's source and destination were one file, which has stayed as it is.
    bool wasSameFile(int id) const;
    // A moved file is in its new place, also where the old one could not be removed.
    bool hasArrived(int id) const;
    QList<int> childRequests(int id) const { return requests.value(id).children; }
    int currentId() const { return startedIds.isEmpty() ? -1 : startedIds.last(); }
    State state() const { return currentState; }

    int progressInterval() const { return progressTimer.interval(); }
    void setProgressInterval(int ms) { progressTimer.setInterval(ms); }
    // Whether the "all" answers end with their batch.
    bool autoReset() const { return resetsItself; }
    void setAutoReset(bool on);

public slots:
    // These two don't wake a worker that waits for an answer: follow them with retry().
    void cancelAll();
    void cancel(int id);

    void skip();
    void skipAll();
    void retry();
    void overwrite();
    void overwriteAll();
    void rename(int id, const QString &filename);

    void reset();
    void resetSkip();
    void resetOverwrite();

signals:
    void started(int id);
    void dataTransferProgress(int id, qint64 progress);
    void finished(int id, bool error);
    // stopped: the worker waits for an answer.
    void error(int id, QtFileCopier::Error error, bool stopped);
    // Comes while state() still gives the old one.
    void stateChanged(QtFileCopier::State state);
    void done(bool error);
    void canceled();

private:
    int queueFile(const QString &source, const QString &destination, CopyFlags flags, bool isMove);
    QList<int> queueFolder(const QString &source, const QString &destination, CopyFlags flags, bool isMove);
    void forget(int id);
    QList<int> shotOf(int id) const;
    void moveTree(int id, int oldLength, const QString &newPath);
    void setState(State state);
    void answer(void (QtCopyThread::*slot)());
    void copyStarted(int id);
    void copyFinished(int id, bool failed);
    void copyError(int id, Error code, bool stopped);
    void copyCanceled();

    QtCopyThread *worker; // outlives us, to finish what is queued
    QTimer progressTimer;
    State currentState = Idle;
    bool batchError = false;
    bool resetsItself = true;
    int nextId = 0;
    QVector<int> startedIds; // the innermost last
    CopyRequests requests;
};
