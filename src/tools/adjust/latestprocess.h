// Runs image operations on a worker, always the newest one: what is asked for while one runs takes the place of
// whatever waited. So a slow operation never holds up a slider. GUI thread.
#pragma once

#include "image/bitmap.h"

#include <QFutureWatcher>
#include <QObject>
#include <QRect>

#include <functional>
#include <memory>

class BitmapProcessBase;

class LatestProcess : public QObject {
    Q_OBJECT

public:
    explicit LatestProcess(QObject *parent = nullptr);

    // The operation changes nothing but its result, and refers to nothing that may go before it ends.
    void start(std::unique_ptr<BitmapProcessBase> process, const Bitmap &source, const QRect &area);
    // The result of what runs now is no longer wanted.
    void cancel();

signals:
    // A null image when the operation failed or does not apply.
    void finished(const Bitmap &result);

private:
    void runNext();
    void onFinished();

    std::function<Bitmap()> waiting;
    QFutureWatcher<Bitmap> watcher;
    bool wanted = false;
};
