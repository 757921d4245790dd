// Reads the picture of the preview and applies the steps to it. A newer request takes the place of the
// older one, which ends at its next step; nobody waits for that. Owned by the preview; GUI thread, but for run().
#pragma once

#include "image/bitmap.h"
#include "image/zovfileinfo.h"
#include "tools/actions/processbase.h"

#include <QMutex>
#include <QThread>
#include <QWaitCondition>

#include <atomic>

class DlgConvertThread : public QThread {
    Q_OBJECT

public:
    explicit DlgConvertThread(QObject *parent = nullptr);
    // Waits for the step that is being applied.
    ~DlgConvertThread() override;

    // Answers with sourceLoaded() if the file wasn't read yet, then with processFinished() if it could be.
    void submit(const QString &path, const QList<ProcessEntry> &steps);
    // Nothing comes any more of what was asked for, but for signals that are on their way already.
    void abort();
    // Of the last submit(): it tells old answers from new ones.
    int request() const { return lastRequest; }

signals:
    void sourceLoaded(int request, const Bitmap &bitmap, const ZovFileInfo &info); // null: unreadable
    void processFinished(int request, const Bitmap &bitmap);

protected:
    void run() override;

private:
    struct Job {
        int request = 0;
        QString path;
        QList<ProcessEntry> steps;
    };

    void serve(const Job &job);

    QMutex mutex;
    QWaitCondition workCondition;
    Job next;
    bool workPending = false, quitRequested = false;
    std::atomic<bool> abortRequested{ false };
    int lastRequest = 0;

    // The worker's own.
    QString sourcePath;
    Bitmap source;
};
