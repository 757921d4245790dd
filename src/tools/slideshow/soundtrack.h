// Plays sounds in the background, one at a time. Silent where the system lacks its media support. GUI thread.
#pragma once

#include "modules/systemplayer.h"

#include <memory>

class SoundTrack {
public:
    SoundTrack();

    void play(const QString &path, bool repeat);

private:
    QWidget hidden; // for the widget that every player has
    std::unique_ptr<SystemPlayer> player;
    bool repeats = false;
};
