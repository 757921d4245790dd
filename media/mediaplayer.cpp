/*
 * Plays a local video through QMediaPlayer, inside the controls of its base class. The signals of
 * the player update those controls, while the methods pass orders to the player. setMedia stores
 * the path and the loop flag and lets open load the medium; after an error open may run once more,
 * with the old position and the last order to play or pause. Extracting a frame does not touch the
 * player's picture: ffmpeg reads the same file at the same position.
 */
#include "media/mediaplayer.h"

#include "image/bitmap.h"
#include "media/framefile.h"
#include "media/videograbbers.h"
#include "platform/trace.h"

#include <QMediaMetaData>
#include <QMediaPlayer>
#include <QMenu>
#include <QVideoWidget>

MediaPlayer::MediaPlayer(QWidget *parent)
    : MediaPlayerBase(parent)
    , videoWidget(new QVideoWidget)
    , player(new QMediaPlayer(this, QMediaPlayer::VideoSurface))
{
    videoWidget->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setupControls(videoWidget);
    player->setVideoOutput(videoWidget);
    player->setVolume(int(volume()));
    connect(player, &QMediaPlayer::positionChanged, this, &MediaPlayer::onUpdatePosition);
    // The position is reported again, because it may have come before the duration was known.
    connect(player, &QMediaPlayer::durationChanged, this, [this](qint64 ms) {
        onUpdateDuration(ms);
        onUpdatePosition(player->position());
    });
    connect(player, &QMediaPlayer::stateChanged, this,
        [this](QMediaPlayer::State state) { showPlaying(state == QMediaPlayer::PlayingState); });
    // Queued: the receivers of videoEnded give the back end its next medium.
    connect(player, &QMediaPlayer::mediaStatusChanged, this, &MediaPlayer::onMediaStatusChanged, Qt::QueuedConnection);
    connect(player, qOverload<QMediaPlayer::Error>(&QMediaPlayer::error), this, &MediaPlayer::onHandleError);
}

MediaPlayer::~MediaPlayer()
{
    // The back end draws into the widget, so it goes first.
    player->disconnect(this);
    delete player;
}

void MediaPlayer::setMedia(const QString &path, qint64 startMs, bool repeat, bool autoplay)
{
    loop = repeat;
    mediaPath = path;
    // Grants the new medium its one retry in onHandleError.
    reopened = false;
    open(startMs, autoplay);
}

void MediaPlayer::open(qint64 startMs, bool autoplay)
{
    // The old medium goes before the controls are reset, so what it still reports does not remain
    // on them.
    player->setMedia(QMediaContent());
    resetControls();
    player->setMedia(QUrl::fromLocalFile(mediaPath));
    if (startMs > 0)
        player->setPosition(startMs);
    autoplay ? play() : pause();
}

void MediaPlayer::clearMedia()
{
    player->stop();
    player->setMedia(QMediaContent());
}

void MediaPlayer::play()
{
    // Keeps the last order rather than the player's state, which an error may change. The retry
    // goes by it.
    playing = true;
    player->play();
}

void MediaPlayer::pause()
{
    playing = false;
    player->pause();
}

void MediaPlayer::stop()
{
    player->stop();
}

void MediaPlayer::setPosition(qulonglong ms)
{
    player->setPosition(qint64(ms));
}

void MediaPlayer::rewind()
{
    setPosition(0);
}

void MediaPlayer::playPause()
{
    if (player->state() == QMediaPlayer::PlayingState)
        return pause();
    // At the end the position equals the duration, and playing starts over from 0.
    if (player->position() == player->duration())
        rewind();
    play();
}

void MediaPlayer::setVolume(int value)
{
    player->setVolume(value);
}

void MediaPlayer::onPositionChanged(int ms)
{
    setPosition(ms);
}

void MediaPlayer::onMediaStatusChanged(int status)
{
    // The call is queued, so the status may be out of date. If another medium was set meanwhile,
    // the player's present status differs and this end is ignored.
    if (status != QMediaPlayer::EndOfMedia || player->mediaStatus() != status)
        return;
    if (loop) {
        rewind();
        play();
    }
    emit videoEnded();
}

void MediaPlayer::onHandleError()
{
    // The back end gives up when one frame takes too long, as the first may while shaders are compiled.
    if (player->isVideoAvailable() && !std::exchange(reopened, true)) {
        // Reopens from the event loop, not from within the player's own error signal. The position
        // is taken now, before open discards it, and the retry lapses if another medium has been
        // set by then.
        QTimer::singleShot(0, this, [this, medium = player->media(), position = player->position()] {
            if (player->media() == medium)
                open(position, playing);
        });
        return;
    }
    const QString reason = player->errorString();
    showFailure(reason.isEmpty() ? tr("the system's media support is missing") : reason);
}

void MediaPlayer::addFrameActions(QMenu *menu)
{
    menu->addAction(tr("Extract current frame"), this, &MediaPlayer::extractFrame)
        ->setEnabled(player->state() == QMediaPlayer::PausedState);
}

void MediaPlayer::extractFrame()
{
    constexpr int height = 200;
    const qint64 position = player->position();
    const QSize resolution = player->metaData(QMediaMetaData::Resolution).toSize();
    // Keeps the proportions at 200 lines: 1920 x 1080 gives a width of 355. Without a known
    // resolution it is 320.
    const int width = resolution.height() ? resolution.width() * height / resolution.height() : 320;

    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    ZOV_BITMAP frame = {};
    const bool saved = grabVideoFrameFfmpegAt(mediaPath, &frame, width, height, position)
        && writeFrameFile(Bitmap(&frame), mediaPath, position);
    QGuiApplication::restoreOverrideCursor();
    if (saved)
        platform::trace("SAVE OK\n");
    else
        showSaveError();
}

#include "moc_mediaplayer.cpp"
