// Decodes single frames of a video file. A local object for one task, on any thread.
#pragma once

#include <QImage>

class VideoFrameGenerator {
public:
    // Null on failure. The duration is in milliseconds, the bit rate in bits per second.
    QImage frameAt(const QString &path, int percent, qint64 *duration = nullptr, qint64 *bitRate = nullptr);
};
