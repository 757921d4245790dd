// Decodes single frames of a video file. A local object for one task, on any thread.
#pragma once

#include <QImage>

class VideoFrameGenerator {
public:
    // Upright. On failure it is the frame of the call before, so that a sheet of frames has no
    // holes, or null. The duration is in milliseconds, the bit rate in bits per second.
    QImage frameAt(const QString &path, int percent, qint64 *duration = nullptr, qint64 *bitRate = nullptr);
    // For rising percents. Where key frames are rare, the frames differ all the same.
    // frameSize gets the size of the last frame before it was reduced.
    QList<QImage> framesAt(const QString &path, int maxWidth, const QList<int> &percents, qint64 *duration,
        qint64 *bitRate, QSize *frameSize);

private:
    QImage frameBetween(const QString &path, int previousPercent, int percent, qint64 *duration, qint64 *bitRate);

    QImage frame;
};
