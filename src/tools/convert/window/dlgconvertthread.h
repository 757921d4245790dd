// Reads the picture of the preview and applies the steps to it, on the program's thread pool. A newer request
// takes the place of the older one, which ends at its next step. Nobody waits for that, not even when the
// window goes. Owned by the preview; GUI thread.
#pragma once

#include "image/bitmap.h"
#include "image/loadparams.h"
#include "image/zovfileinfo.h"
#include "tools/actions/actionregistry.h"

#include <QObject>

#include <memory>

class DlgConvertThread : public QObject {
    Q_OBJECT

public:
    explicit DlgConvertThread(QObject *parent = nullptr);
    ~DlgConvertThread() override;

    // Answers with sourceLoaded() if the file wasn't read yet, then with processFinished() if it could be.
    // The steps' actions stay as long as they are at work.
    void submit(const QString &path, const QList<ProcessEntry> &steps, std::shared_ptr<const ActionRegistry> actions);
    // Nothing comes any more of what was asked for, but for signals that are on their way already.
    void abort();
    // The number of the last submit(): it tells old answers from new ones.
    int request() const { return lastRequest; }

signals:
    void sourceLoaded(const QString &path, const Bitmap &bitmap, const ZovFileInfo &info); // null: unreadable
    void processFinished(int request, const Bitmap &bitmap);

private:
    struct Job;
    struct Worker;

    const std::shared_ptr<Worker> worker;
    int lastRequest = 0;
};

// As a run reads its files: upright, and of a camera's raw file the picture itself, not its preview.
LoadParams batchLoadParams();
