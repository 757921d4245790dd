/*
 * Plays one sound at a time with a player from the "systemplayer" module. play ends the former
 * player, asks aside whether the file is there and lets start go on from the answer. If the file
 * or the module is missing, it stays silent.
 */
#include "tools/slideshow/soundtrack.h"

#include "modules/entrypoint.h"
#include "modules/systemplayer.h"
#include "widgets/diskanswer.h"

static const int volume = 80;

static void dropReports(SystemPlayer *player)
{
    // Empty functions take the place of the handlers, among them the one that repeats the sound
    // and uses the SoundTrack.
    player->onPosition = player->onDuration = [](qint64) {};
    player->onState = [](SystemPlayer::State) {};
    player->onEnded = [] {};
    player->onError = [](const QString &) {};
}

// That waits until the sound's disk has answered the player. If it doesn't, the player stays behind, mute.
void SoundTrack::EndPlayer::operator()(SystemPlayer *player) const
{
    dropReports(player);
    player->setVolume(0);
    if (!askDiskBriefly([path = player->media().toLocalFile()] { return platform::readFileFacts(path); }))
        return;
    // Fetched while the player still exists, but destroyed after it, when the function ends.
    const std::unique_ptr<QWidget> widget(player->videoWidget());
    delete player;
}

void SoundTrack::play(const QString &path, bool repeat)
{
    // Before the question, so the old sound ends even if the new one isn't there.
    player.reset();
    asking = std::make_unique<QObject>();
    askDiskAside(
        nullptr, asking.get(), 0, [path] { return platform::readFileFacts(path).isFile; },
        [=](bool isThere, bool) {
            if (isThere)
                start(path, repeat);
        });
}

void SoundTrack::start(const QString &path, bool repeat)
{
    const auto create = moduleEntryPoint<decltype(createSystemPlayer)>("systemplayer", "createSystemPlayer");
    if (!create)
        return;
    player.reset(create());
    dropReports(player.get());
    if (repeat) {
        player->onEnded = [this] {
            player->setPosition(0);
            player->setState(SystemPlayer::Playing);
        };
    }
    player->setVolume(volume);
    player->setMedia(QUrl::fromLocalFile(path));
    player->setState(SystemPlayer::Playing);
}
