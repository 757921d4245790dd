// Writes ratings, labels and categories into the files while the user goes on: lists and catalog have them at once.
// What waits for the same file is written as one, so the last of several ratings counts. GUI thread.
#pragma once

#include "core/metadataupdateoptions.h"
#include "items/operations/jobjournal.h"
#include "items/operations/writtenfile.h"

#include <QHash>
#include <QMutex>
#include <QObject>
#include <QPointer>
#include <QThreadPool>
#include <QVariantMap>
#include <QWaitCondition>

class ItemModel;

class MarkWriter : public QObject {
    Q_OBJECT

public:
    struct Job {
        int imageId;
        QVariantMap marks; // see metadata/writing/xmpfields.h
        MetadataUpdateOptions options;
        QPointer<ItemModel> list;                         // names the file if it can't be written
        QList<std::shared_ptr<JobJournal>> journals = {}; // which go with the last of their jobs
        QString description = {};                         // for a file that has none
    };

    static MarkWriter *instance();

    void add(const QString &path, const Job &job); // any thread
    // For whoever changes, moves or deletes files: a mark must not arrive after that. It shows progress when it lasts.
    // The user may stop it; the catalog alone has the marks then.
    void finish();
    // The same without a window, when the program is made to end. -1: no limit.
    void finishUnseen(int timeLimitMs = -1) { waitForWorker(timeLimitMs); }

signals:
    void fileWritten(const QString &path);

private:
    struct Result {
        WrittenFile file;
        QPointer<ItemModel> list;
    };

    void work();
    void deliver();
    bool waitForWorker(int ms);

    QMutex mutex;
    QWaitCondition idle;
    QStringList order; // of the files that wait
    QHash<QString, Job> waiting;
    QVector<Result> results;
    bool working = false;
    std::atomic<bool> givenUp{ false }; // what hasn't begun is dropped
    QThreadPool worker;
};
