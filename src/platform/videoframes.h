// Decodes single frames of one film. A local object of any thread.
#pragma once

#include <QImage>

#include <memory>

namespace platform {

class VideoFrames {
public:
    // Null without the media module, and for a file without video. The time limit holds for the
    // opening and for each frame.
    static std::unique_ptr<VideoFrames> open(const QString &path, int timeoutMs = 20000);
    virtual ~VideoFrames() = default;

    virtual qint64 duration() const = 0; // ms; 0 when unknown
    virtual qint64 bitRate() const = 0;  // bits per second
    virtual int rotation() const = 0;    // clockwise, to make a frame upright: 0, 90, 180 or 270

    // The key frame at or before that time, in RGBA8888 and unturned; null when there is none. If it lies before
    // `notBefore`, the frame of that very time instead, which takes longer. `time` gets its own time.
    virtual QImage frameAt(qint64 ms, qint64 notBefore = 0, qint64 *time = nullptr) = 0;
};

} // namespace platform
