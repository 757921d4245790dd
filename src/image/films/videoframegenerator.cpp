#include "image/films/videoframegenerator.h"

#include "platform/trace.h"

#include <QTransform>

QImage VideoFrameGenerator::frameAt(const QString &path, int percent, qint64 *duration, qint64 *bitRate)
{
    return frameBetween(path, -1, percent, duration, bitRate);
}

QImage VideoFrameGenerator::frameBetween(
    const QString &path, int previousPercent, int percent, qint64 *duration, qint64 *bitRate)
{
    platform::trace("==> %s %d \n", qPrintable(path), percent);
    if (path != filmPath)
        film = platform::VideoFrames::open(path);
    filmPath = path;
    if (!film)
        return frame;
    if (duration)
        *duration = film->duration();
    if (bitRate)
        *bitRate = film->bitRate();

    const qint64 target = percent * film->duration() / 100;
    platform::trace("  MDK ==> %lld  %lld\n", film->duration(), target);
    const qint64 previous = previousPercent < 0 ? -1 : previousPercent * film->duration() / 100;
    const QImage decoded = film->frameAt(target, previous + 1, &frameTime);
    if (!decoded.isNull()) {
        platform::trace("  MDK2 ==> %lld  %d\n", film->duration(), film->rotation());
        frame = decoded.transformed(QTransform().rotate(film->rotation()));
    }
    return frame;
}

QList<QImage> VideoFrameGenerator::framesAt(const QString &path, int maxWidth, const QList<int> &percents,
    qint64 *duration, qint64 *bitRate, QSize *frameSize, QList<qint64> *times)
{
    QList<QImage> frames;
    int previous = percents.value(0) - 1;
    for (int percent : percents) {
        const QImage image = frameBetween(path, std::exchange(previous, percent), percent, duration, bitRate);
        if (frameSize)
            *frameSize = image.size();
        if (times)
            times->append(frameTime);
        frames.append(image.width() > maxWidth ? image.scaledToWidth(maxWidth, Qt::SmoothTransformation) : image);
    }
    return frames;
}
