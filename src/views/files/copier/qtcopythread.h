// The worker of a QtFileCopier: takes the requests in the order of their ids, runs each through
// the copy steps, and sleeps after a failure until it gets an answer. The object lives on the GUI
// thread. When the copier is gone it finishes its queue without asking and deletes itself.
#pragma once

#include "platform/writeas.h"
#include "views/files/copier/qtfilecopier.h"

#include <QMutex>
#include <QSet>
#include <QThread>
#include <QWaitCondition>

#include <atomic>
#include <functional>

struct CopyAttempt;

class QtCopyThread : public QThread {
    Q_OBJECT

public:
    QtCopyThread();
    ~QtCopyThread() override;

    // For the copier, on the GUI thread
    void copy(const QMap<int, CopyRequest> &batch);
    void cancelAll();
    void cancel(int id);
    void skip();
    void skipAll();
    void retry();
    void overwrite();
    void overwriteAll();
    void setDestination(int id, const QString &path);
    void setLeader(int companion, int leader);
    void resetOverwrite();
    void resetSkip();
    void setAutoReset(bool on);
    void progress() { progressRequested = true; }
    void copierDestroyed();
    bool wasSameFile(int id);
    bool hasArrived(int id);
    // Set before the first request
    QtFileCopier::Arrival beforeArrival;

    // For the steps, on the worker's thread
    void processRequest(int id);
    // Reports a request that the rename of its folder has carried out.
    void finishWithoutCopy(int id);
    void emitProgress(int id, qint64 bytes);
    bool isProgressRequested() const { return progressRequested; }
    bool isCanceled(int id);
    void noteSameFile(int id);

signals:
    void error(int id, QtFileCopier::Error error, bool stopped);
    void started(int id);
    void dataTransferProgress(int id, qint64 progress);
    void finished(int id, bool error);
    void canceled();

private:
    // What the user has said about replacing the destination.
    enum Consent { NotAsked, GivenForAnother, Given, MustAsk };

    struct QueuedRequest : CopyRequest {
        bool canceled = false;
        bool removeFailed = false;                               // the data have arrived, the source is still there
        platform::WriteAs copied = platform::WriteAs::newFile(); // which it was then
        Consent consent = NotAsked;
        bool wasThere = false; // the destination is what an interrupted copy has brought
    };

    void run() override;
    void restart();
    CopyAttempt prepareAttempt(int id);
    int takenCompanion(const CopyAttempt &attempt);
    bool waitForAnswer(const CopyAttempt &attempt, int askedId);
    void finishRequest(int id, bool failed);

    // The caller holds the lock.
    bool mayOverwrite(const QueuedRequest &request) const;
    bool isStopped(const QueuedRequest &request) const;
    void visitTree(int id, const std::function<void(QueuedRequest &)> &visit);
    void leaveOut(int id);
    void visitShot(int member, const std::function<void(QueuedRequest &)> &visit);
    void removeTree(int id);
    void wake();
    void waitForListeners();

    QMutex mutex;
    QWaitCondition newRequestCondition;
    QWaitCondition answerCondition;
    QMap<int, QueuedRequest> requests;
    QHash<int, QVector<int>> companions; // of one shot, by their leader
    // What this batch reads or has written; in lower case, since memory cards ignore it.
    QSet<QString> batchFiles;
    QSet<int> movedFiles; // by id; that have arrived
    QSet<int> sameFiles;  // by id
    QSet<int> skipAllErrors;
    int unheardCount = 0; // finished() signals that the GUI thread has yet to come to
    QWaitCondition heardCondition;
    int waitingId = -1;
    QtFileCopier::Error waitingError = QtFileCopier::NoError;
    bool overwriteAllSet = false;
    bool autoReset = true;
    bool stopRequested = false;
    bool cancelAllRequested = false;
    bool restartPosted = false;
    std::atomic<bool> progressRequested{ false };
};
