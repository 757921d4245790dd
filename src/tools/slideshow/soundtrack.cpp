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
    player->onEnded = [] {};
    player->onError = [](const QString &) {};
    player->setVolume(volume);
}

void SoundTrack::play(const QString &path)
{
    if (!player)
        return;
    player->setMedia(QUrl::fromLocalFile(path));
    player->setState(SystemPlayer::Playing);
}
