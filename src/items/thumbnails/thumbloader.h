// Thumbnails and file information for one file list.
//
// ThumbLoaderThread walks the list (the current item, then on from the first visible row) and is
// the only one to talk to the catalog; the files of the next rows are read ahead of it on all
// cores. It never waits for a disk itself, so waiting for it is short. Its operations are for the owner's thread, which
// must stop() it before items are deleted. ThumbLoader is the GUI side, owned by the list model: it moves the results
// into the items.
#pragma once

#include "items/thumbnails/thumbloadresult.h"
#include "widgets/diskanswer.h"

#include <QHash>
#include <QMutex>
#include <QThread>
#include <QThreadPool>
#include <QVector>
#include <QWaitCondition>
#include <atomic>
#include <memory>

class ArchiveFeed;
class CDB;
class CatalogPermission;
class ItemData;
class ThumbJob;
struct ThumbnailSettings;

class ThumbLoaderThread : public QThread {
    Q_OBJECT

public:
    using Result = QPair<ItemData *, std::shared_ptr<ThumbLoadResult>>;

    explicit ThumbLoaderThread(QObject *parent = nullptr);
    ~ThumbLoaderThread() override;

    // Starts the thread when needed and, unless `onTheFly`, a pass. The catalog may be null.
    void setFileList(const QString &folder, const QVector<ItemData *> &items, int displayWidth, int displayHeight,
        int storeWidth, int storeHeight, bool thumbnailsShown, bool onTheFly, CDB *catalog);
    void setFirstItemToLoad(int first, int last, int current, bool wake);
    // Returns once the thread is idle; no item is touched after that.
    void stop();
    void wakeUp();
    void clear();
    QList<Result> takeResults();
    // A pass is running or about to. False right after setFileList() when no row needs work, in
    // which case no loadFinished() follows.
    bool isBusy() const;

signals:
    void loadStarted(int count);
    void loadFinished(bool complete);
    void loaded(int row);

protected:
    void run() override;

private:
    // A row with Old shows what an earlier version has noted. It is done until it comes on the screen.
    enum State { NothingDone = 0, InformationDone = 1, ThumbnailDone = 2, AllDone = 3, Old = 4 };
    struct Entry {
        int state;
        ItemData *item;
    };
    struct Step {
        int row;
        ItemData *item;
        bool visible;
        bool onScreen;
    };
    using JobPointer = std::shared_ptr<ThumbJob>;

    // With the mutex held.
    bool showsThumbnail(int row) const;
    bool isOnScreen(int row) const;
    bool needsWork(int row) const;
    int countRowsNeedingWork() const;
    QVector<Step> nextSteps(int from, int limit, int skippedRow) const;
    QVector<Step> takeNextSteps(int limit);
    void requestPass();
    void replaceList(const QString &path, const QVector<ItemData *> &items);

    void runPass(int count);
    bool loadNextRow();
    void startJobs(const QVector<Step> &steps);
    void startReading(const JobPointer &job);
    void replaceWorkers();
    JobPointer makeJob(const ItemData &item, const std::shared_ptr<const ThumbnailSettings> &jobSettings);
    void post(int row, ItemData *item, const std::shared_ptr<ThumbLoadResult> &result);

    std::atomic<CDB *> catalog{ nullptr };
    std::shared_ptr<CatalogPermission> permission;
    std::shared_ptr<ArchiveFeed> archive; // whose entries are listed

    // Workers that hang on a disk outlive this object.
    struct JobBoard {
        QMutex mutex;
        QWaitCondition changed;
    };
    const std::shared_ptr<JobBoard> board = std::make_shared<JobBoard>();
    QMutex &mutex = board->mutex;
    QWaitCondition &jobCondition = board->changed;
    QWaitCondition workCondition;
    QWaitCondition idleCondition;
    bool quitRequested = false;
    bool idle = true;
    bool workPending = false;
    bool stopRequested = false;
    QSize storeSize;
    QSize displaySize;
    bool thumbnailsShown = false;
    bool onTheFly = false;
    std::shared_ptr<const ThumbnailSettings> settings;
    int cursor = 0;
    int firstVisible = -1;
    int lastVisible = -1; // -1: no limit
    int lastOnScreen = -1;
    int firstToLoad = -1;
    int remaining = 0;
    QString folder;
    QVector<Entry> entries;
    QList<Result> results;

    QHash<int, JobPointer> jobs; // by row; the loader thread's alone
    std::unique_ptr<QThreadPool, LeaveBehind> workers;
};

class ThumbLoader : public QObject {
    Q_OBJECT

public:
    explicit ThumbLoader(QObject *parent = nullptr);
    ~ThumbLoader() override;

    // By the settings, in device pixels: the box in which thumbnails are shown, and that in which they are made.
    static QSize displaySize();
    static QSize storeSize();

    void setFileList(const QString &folder, const QVector<ItemData *> &items, bool thumbnailsShown, bool onTheFly);
    void setFirstItemToLoad(int first, int last, int current, bool wake);
    // Also delivers the results that are still waiting, so that items may be deleted afterwards.
    void stop();
    void clear();

    ThumbLoaderThread *loaderThread() { return &loader; }

public slots:
    void thumbLoaded(int row);

signals:
    // The row's ItemData has just been updated.
    void loaded(int row);

private:
    ThumbLoaderThread loader;
};
