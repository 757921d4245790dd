/*
 * Runs one resampling or sharpening job at a time on a worker thread and signals the image with
 * the id of its request. Both set() methods pack a job that begin() hands over once the previous
 * run has ended; run() takes it and picks the work by whether the target size is valid. finish()
 * does the resampling directly on the caller's thread and leaves the worker's job alone.
 */
#include "image/display/bitmapresizethread.h"

#include "image/display/bitmaprenderer.h"
#include "image/display/zimgresampler.h"
#include "libzov/ops/zovops.h"
#include "platform/trace.h"

static const double gammaTolerance = 0.01;

static bool isUsable(const Bitmap &bitmap)
{
    // The bytes of grey with fewer levels are indices, not brightness, and could not be blended.
    // Black and white and colour maps pass, because needsRgb() has them converted first.
    return !bitmap.isNull() && bitmap.bitsPerComponent() <= 8
        && (bitmap.type() != ZOV_GREY || bitmap.colorCount() == 256);
}

static bool needsRgb(const Bitmap &bitmap)
{
    return bitmap.type() == ZOV_BINARY || bitmap.type() == ZOV_COLORS;
}

static QImage sharpened(const Bitmap &source, int amount, double gamma, ColorTransform transform)
{
    ZOV_BITMAP result = {};
    if (source.isNull() || zovSharpen(source.zovBitmap(), &result, nullptr, amount))
        return QImage();
    BitmapRenderer renderer;
    renderer.setGamma(gamma);
    return renderer.render(Bitmap(&result), transform, source.rect());
}

BitmapResizeThread::BitmapResizeThread(QObject *parent)
    : QThread(parent)
{
}

BitmapResizeThread::~BitmapResizeThread()
{
    // The worker reads this object's members, so it must have ended before they are destroyed.
    stopRequested = true;
    wait();
}

void BitmapResizeThread::set(
    const Bitmap &bitmap, ColorTransform transform, int width, int height, int filter, int id, bool resampleAnyway)
{
    if (filter != NoFilter || resampleAnyway)
        begin({ bitmap, transform, QSize(width, height), filter, 0, gamma, id });
}

void BitmapResizeThread::set(const Bitmap &bitmap, ColorTransform transform, int sharpenAmount, int id)
{
    begin({ bitmap, transform, QSize(), NoFilter, sharpenAmount, gamma, id });
}

void BitmapResizeThread::begin(const Request &next)
{
    if (!isUsable(next.source))
        return;
    // The order matters: run() reads the request without a lock, so it is replaced only after
    // wait(). The flag must be lowered before start(), or the new run would stop at once.
    stopRequested = true;
    wait();
    platform::trace("@@ BitmapResizeThread:: set\n");
    request = next;
    stopRequested = false;
    start();
}

void BitmapResizeThread::clear()
{
    platform::trace("@@ BitmapResizeThread:: clear\n");
    stopRequested = true;
    wait();
}

QImage BitmapResizeThread::finish(const Bitmap &bitmap, ColorTransform transform, const QRect &region,
    const QSize &target, int filter, bool resampleAnyway) const
{
    const QRect part = region & bitmap.rect();
    if ((filter == NoFilter && !resampleAnyway) || !isUsable(bitmap) || part.isEmpty())
        return QImage();
    platform::trace("@@ BitmapResizeThread:: finish (%d, %d) => (%d, %d)  %lf\n", part.width(), part.height(),
        target.width(), target.height(), double(target.width()) / part.width());
    ResampleRequest resample = { bitmap, part, target, filter, transform, GammaTable(gamma, gammaTolerance), nullptr };
    if (needsRgb(bitmap)) {
        // Only the visible part is converted, which spares a large image the work. The copy begins
        // at 0, 0, so the region has to move with it.
        resample.source = bitmap.copy(part).toRgb();
        resample.region = resample.source.rect();
    }
    const QImage image = resampleWithZimg(resample);
    platform::trace("@@ BitmapResizeThread:: finish\n");
    return image;
}

void BitmapResizeThread::run()
{
    // Taking the job out leaves an empty request behind, so the object does not hold on to the
    // bitmap after the run.
    const Request job = std::exchange(request, Request());
    platform::trace("@@ BitmapResizeThread:: start  %d %d %d\n", job.sharpenAmount, job.filter, job.target.width());
    const Bitmap source = needsRgb(job.source) ? job.source.toRgb() : job.source;
    const QImage image = job.target.isValid() ? resampleWithZimg({ source, source.rect(), job.target, job.filter,
                             job.transform, GammaTable(job.gamma, gammaTolerance), &stopRequested })
                                              : sharpened(source, job.sharpenAmount, job.gamma, job.transform);
    platform::trace("@@ BitmapResizeThread:: finish\n");
    // Sharpening does not look at the flag, so a stopped job may still get here with an image,
    // which is dropped. A failed job does send its signal, with a null image.
    if (!stopRequested)
        emit imageResized(image, job.id);
}

#include "moc_bitmapresizethread.cpp"
