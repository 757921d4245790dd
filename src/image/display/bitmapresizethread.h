// Makes the high-quality picture of an image view: the image resampled to its size on the screen
// with zimg, or sharpened. Owned by the view and called on the GUI thread. There is no lock: each
// request first ends the one before.
#pragma once

#include "image/bitmap.h"
#include "image/display/displaycolor.h"

#include <QThread>
#include <atomic>

class BitmapResizeThread : public QThread {
    Q_OBJECT

public:
    enum Filter { NoFilter = 0, Bicubic = 1, Spline16 = 2, Spline36 = 3, Lanczos3 = 4, Lanczos4 = 5 };

    explicit BitmapResizeThread(QObject *parent = nullptr);
    ~BitmapResizeThread() override;

    void setGamma(double value) { gamma = value; }

    // Nothing happens for NoFilter without `resampleAnyway`, nor for grey with fewer than 256
    // levels. The transform must live until the run has ended or clear() was called.
    void set(
        const Bitmap &bitmap, ColorTransform transform, int width, int height, int filter, int id, bool resampleAnyway);
    void set(const Bitmap &bitmap, ColorTransform transform, int sharpenAmount, int id);
    // Ends the run in progress and drops its result.
    void clear();
    // Resamples a region on the calling thread; null where set() would do nothing.
    QImage finish(const Bitmap &bitmap, ColorTransform transform, const QRect &region, const QSize &target, int filter,
        bool resampleAnyway) const;

signals:
    void imageResized(const QImage &image, int id);

protected:
    void run() override;

private:
    struct Request {
        Bitmap source;
        ColorTransform transform = nullptr;
        QSize target; // invalid when only sharpening
        int filter = NoFilter;
        int sharpenAmount = 0;
        double gamma = 1.0;
        int id = 0;
    };

    void begin(const Request &next);

    Request request;
    double gamma = 1.0;
    std::atomic<bool> stopRequested{ false };
};
