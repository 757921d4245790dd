#include "image/films/videoframegenerator.h"

#include "platform/trace.h"
#include "platform/videoframes.h"

#include <QTransform>

QImage VideoFrameGenerator::frameAt(const QString &path, int percent, qint64 *duration, qint64 *bitRate)
{
    platform::trace("==> %s %d \n", qPrintable(path), percent);
    const auto film = platform::VideoFrames::open(path);
    if (!film)
        return frame;
    if (duration)
        *duration = film->duration();
    if (bitRate)
        *bitRate = film->bitRate();

    const qint64 target = percent * film->duration() / 100;
    platform::trace("  MDK ==> %lld  %lld\n", film->duration(), target);
    const QImage decoded = film->frameAt(target);
    if (!decoded.isNull()) {
        platform::trace("  MDK2 ==> %lld  %d\n", film->duration(), film->rotation());
        frame = decoded.transformed(QTransform().rotate(film->rotation()));
    }
    return frame;
}

QList<QImage> VideoFrameGenerator::framesAt(
    const QString &path, int maxWidth, const QList<int> &percents, qint64 *duration, qint64 *bitRate, QSize *frameSize)
{
    QList<QImage> frames;
    for (int percent : percents) {
        const QImage image = frameAt(path, percent, duration, bitRate);
        if (frameSize)
            *frameSize = image.size();
        frames.append(image.width() > maxWidth ? image.scaledToWidth(maxWidth, Qt::SmoothTransformation) : image);
    }
    return frames;
}
