// Plays sounds in the background, one at a time. Silent where the system lacks its media support. GUI thread.
#pragma once

#include <QObject>

#include <memory>

class SystemPlayer;

class SoundTrack {
public:
    void play(const QString &path, bool repeat);

private:
    struct EndPlayer {
        void operator()(SystemPlayer *player) const;
    };

    void start(const QString &path, bool repeat);

    std::unique_ptr<SystemPlayer, EndPlayer> player;
    std::unique_ptr<QObject> asking; // whether the sound is there
};
