#include "views/media/mediaplayer.h"

#include "image/bitmap.h"
#include "image/films/videograbbers.h"
#include "modules/entrypoint.h"
#include "modules/systemplayer.h"
#include "views/media/framefile.h"

#include <QMenu>

MediaPlayer::MediaPlayer(QWidget *parent)
    : MediaPlayerBase(parent)
{
    if (const auto create = moduleEntryPoint<decltype(createSystemPlayer)>("systemplayer", "createSystemPlayer"))
        player.reset(create());
    QWidget *videoWidget = player ? player->videoWidget() : new QWidget;
    videoWidget->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setupControls(videoWidget);
    if (!player)
        return;
    player->onPosition = [this](qint64 ms) { onUpdatePosition(ms); };
    player->onDuration = [this](qint64 ms) {
        onUpdateDuration(ms);
        onUpdatePosition(player->position());
    };
    player->onState = [this](SystemPlayer::State state) { showPlaying(state == SystemPlayer::Playing); };
    player->onEnded = [this] { onEnded(); };
    player->onError = [this](const QString &reason) { onHandleError(reason); };
    player->setVolume(int(volume()));
}

MediaPlayer::~MediaPlayer() = default;

void MediaPlayer::setMedia(const QString &path, qint64 startMs, bool repeat, bool autoplay)
{
    loop = repeat;
    mediaPath = path;
    reopened = false;
    if (player)
        open(startMs, autoplay);
    else
        onHandleError(QString());
}

void MediaPlayer::open(qint64 startMs, bool autoplay)
{
    player->setMedia(QUrl());
    resetControls(mediaPath);
    player->setMedia(QUrl::fromLocalFile(mediaPath));
    if (startMs > 0)
        player->setPosition(startMs);
    autoplay ? play() : pause();
}

void MediaPlayer::clearMedia()
{
    stop();
    if (player)
        player->setMedia(QUrl());
}

void MediaPlayer::play()
{
    playing = true;
    if (player)
        player->setState(SystemPlayer::Playing);
}

void MediaPlayer::pause()
{
    playing = false;
    if (player)
        player->setState(SystemPlayer::Paused);
}

void MediaPlayer::stop()
{
    if (player)
        player->setState(SystemPlayer::Stopped);
}

void MediaPlayer::setPosition(qulonglong ms)
{
    if (player)
        player->setPosition(qint64(ms));
}

void MediaPlayer::rewind()
{
    setPosition(0);
}

void MediaPlayer::playPause()
{
    if (!player || player->state() == SystemPlayer::Playing)
        return pause();
    if (player->position() == player->duration())
        rewind();
    play();
}

void MediaPlayer::setVolume(int value)
{
    if (player)
        player->setVolume(value);
}

void MediaPlayer::onEnded()
{
    if (loop) {
        rewind();
        play();
    }
    emit videoEnded();
}

void MediaPlayer::onHandleError(const QString &reason)
{
    // The back end gives up when one frame takes too long, as the first may while shaders are compiled.
    if (player && player->hasVideo() && !std::exchange(reopened, true)) {
        QTimer::singleShot(0, this, [this, medium = player->media(), position = player->position()] {
            if (player->media() == medium)
                open(position, playing);
        });
        return;
    }
    showFailure(reason.isEmpty() ? tr("the system's media support is missing") : reason);
}

void MediaPlayer::addFrameActions(QMenu *menu)
{
    menu->addAction(tr("Extract current frame"), this, &MediaPlayer::extractFrame)
        ->setEnabled(player && player->state() == SystemPlayer::Paused);
}

void MediaPlayer::extractFrame()
{
    constexpr int height = 200;
    const qint64 position = player->position();
    const QSize resolution = player->resolution();
    const int width = resolution.height() ? resolution.width() * height / resolution.height() : 320;
    saveFrame([=, path = mediaPath] {
        ZOV_BITMAP frame = {};
        return grabVideoFrameFfmpegAt(path, &frame, width, height, position)
            && writeFrameFile(Bitmap(&frame), path, position);
    });
}

#include "moc_mediaplayer.cpp"
