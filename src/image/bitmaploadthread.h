// Gets the viewer the file that it is about to show, without blocking the GUI thread: for a large
// photo first a reduced preview, then the full image. A newer request cancels the older one, and
// a file that is being read ahead is joined, not decoded twice. Owned and called by the view host.
#pragma once

#include "image/shareddecode.h"
#include "image/zovfileinfo.h"

#include <QMutex>
#include <QThread>
#include <QWaitCondition>
#include <deque>

class BitmapLoadThread : public QThread {
    Q_OBJECT

public:
    explicit BitmapLoadThread(QObject *parent = nullptr);
    ~BitmapLoadThread() override;

    // A preview width of 0 or less means no preview. Video and audio are refused at once.
    void load(const QString &filename, int previewWidth, int previewHeight);
    void stop();
    void waitIdle();
    // The oldest result not yet taken: call it once for every successful loaded().
    void takeBitmap(Bitmap &bitmap, ZovFileInfo &info);
    // Empty unless an answer to the current request waits; tells old signals from new ones.
    QString readyFilename() const;
    // Why the last file could not be loaded, as its reader says; often empty.
    QString failureReason() const;

signals:
    void loaded(const QString &filename, bool ok, bool fullResolution);

protected:
    void run() override;

private:
    struct Result {
        Bitmap bitmap;
        ZovFileInfo info;
    };

    void serve(const QString &path, const QSize &box, SharedDecode full);
    int loadPreview(const QString &path, const QSize &box, const SharedDecode &full, Result &result);
    void deliver(const QString &path, int status, Result &result, bool fullResolution, const QString &message = {});

    mutable QMutex mutex;
    QWaitCondition workCondition;
    QWaitCondition idleCondition;
    QString filename;
    QSize previewBox; // empty: no preview
    SharedDecode decode;
    std::deque<Result> results;
    bool failed = false;
    QString failureMessage;
    bool workPending = false;
    bool busy = false;
    bool quitRequested = false;
    std::atomic<bool> stopRequested{ false };
};
