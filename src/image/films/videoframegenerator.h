// Decodes single frames of a video file, which it keeps open for the next. A local object for one task, on any thread.
#pragma once

#include "platform/videoframes.h"

class VideoFrameGenerator {
public:
    // Upright. On failure it is the frame of the call before, so that a sheet of frames has no
    // holes, or null. The duration is in milliseconds, the bit rate in bits per second.
    QImage frameAt(const QString &path, int percent, qint64 *duration = nullptr, qint64 *bitRate = nullptr);
    // Never the frame at the previous percent, even where key frames are rare.
    QImage frameBetween(const QString &path, int previousPercent, int percent, qint64 *duration, qint64 *bitRate);
    // One such frame for each of the rising percents.
    // frameSize gets the size of the last frame before it was reduced, times the frames' own moments in milliseconds.
    QList<QImage> framesAt(const QString &path, int maxWidth, const QList<int> &percents, qint64 *duration,
        qint64 *bitRate, QSize *frameSize, QList<qint64> *times);

private:
    QString filmPath;
    std::unique_ptr<platform::VideoFrames> film;
    QImage frame;
    qint64 frameTime = 0;
};
