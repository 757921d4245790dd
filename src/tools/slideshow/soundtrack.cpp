#include "tools/slideshow/soundtrack.h"

#include "modules/entrypoint.h"

static const int volume = 80;

SoundTrack::SoundTrack()
{
    const auto create = moduleEntryPoint<decltype(createSystemPlayer)>("systemplayer", "createSystemPlayer");
    if (!create)
        return;
    player.reset(create());
    player->videoWidget()->setParent(&hidden);
    player->onPosition = player->onDuration = [](qint64) {};
    player->onState = [](SystemPlayer::State) {};
    player->onEnded = [this] {
        if (!repeats)
            return;
        player->setPosition(0);
        player->setState(SystemPlayer::Playing);
    };
    player->onError = [](const QString &) {};
    player->setVolume(volume);
}

void SoundTrack::play(const QString &path, bool repeat)
{
    repeats = repeat;
    if (!player)
        return;
    player->setMedia(QUrl::fromLocalFile(path));
    player->setState(SystemPlayer::Playing);
}
