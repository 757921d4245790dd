// Runs image operations on a worker, always the newest one: what is asked for while one runs takes the place of
// whatever waited, and one that takes long is then stopped half-way. So a slow operation never holds up a slider.
// GUI thread.
#pragma once

#include "image/bitmap.h"

#include <QFutureWatcher>
#include <QObject>
#include <QRect>
#include <QTimer>

#include <atomic>
#include <functional>
#include <memory>

class BitmapProcessBase;

class LatestProcess : public QObject {
    Q_OBJECT

public:
    explicit LatestProcess(QObject *parent = nullptr);
    ~LatestProcess() override;

    // The operation changes nothing but its result, and refers to nothing that may go before it ends.
    void start(std::unique_ptr<BitmapProcessBase> process, const Bitmap &source, const QRect &area);
    // Nobody wants the result of what was started.
    void cancel();
    // The result of what was started last. Null when it failed, was cancelled or has not yet ended.
    Bitmap result() const;

signals:
    // A null image when the operation failed or does not apply.
    void finished(const Bitmap &result);

private:
    void runNext();
    void stopRunning();
    void onFinished();

    std::function<Bitmap()> waiting;
    QFutureWatcher<Bitmap> watcher;
    std::shared_ptr<std::atomic<bool>> stopped; // what runs; the worker may outlive this object
    // Results that are a little out of date still show the way. After this time they don't count any more.
    QTimer patience;
};
