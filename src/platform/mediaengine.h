// Plays one film or sound file at a time and draws into the OpenGL context that is current.
// GUI thread; no call waits for the medium, and all callbacks come through the event loop.
#pragma once

#include <QImage>

#include <functional>
#include <memory>

namespace platform {

class MediaEngine {
public:
    enum State { Stopped, Playing, Paused };

    // Null when the media module or one of its libraries is missing.
    static std::unique_ptr<MediaEngine> create();
    virtual ~MediaEngine() = default;
    // The last call but for the destructor. What it answers ends the engine's threads, which may wait for the medium,
    // so it is for a worker.
    virtual std::function<void()> close() = 0;

    // Stops what is playing. The medium is opened once the state is set and there is a surface.
    virtual void setMedia(const QString &path, qint64 startMs) = 0;
    virtual void setState(State state) = 0;
    virtual State state() const = 0;
    virtual void seek(qint64 ms, bool exact) = 0;
    // In milliseconds. At the end the two are equal.
    virtual qint64 position() const = 0;
    virtual qint64 duration() const = 0;
    virtual void setLoop(bool loop) = 0;
    virtual void setVolume(float volume) = 0; // 1.0 is full
    virtual void setLogHandler(std::function<void(const char *)> handler) = 0;

    // These three need the context to be current, and the surface must be released before the
    // context or the engine goes. The medium carries on in the next surface.
    virtual bool setSurfaceSize(int width, int height) = 0;
    virtual void releaseSurface() = 0;
    virtual void renderVideo(int frameBuffer) = 0; // the top row first

    // Upright, in RGBA8888; null when it failed.
    virtual void snapshot(std::function<void(const QImage &)> done) = 0;

    // All must be set.
    std::function<void()> onFrame;
    std::function<void(State)> onState;
    std::function<void()> onTimeChanged; // the duration, or a jump of the position
    std::function<void()> onEnded;       // it then stands paused on its last frame
    std::function<void(const QString &)> onError;
    std::function<void(bool ofPicture)> onCodecMissing; // picture or sound; the other one plays
};

} // namespace platform
