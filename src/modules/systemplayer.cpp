#include "modules/systemplayer.h"

#include <QMediaMetaData>
#include <QMediaPlayer>
#include <QVideoWidget>

namespace {

class MultimediaPlayer : public SystemPlayer {
public:
    MultimediaPlayer();
    ~MultimediaPlayer() override { player.disconnect(&receiver); }

    QWidget *videoWidget() const override { return widget; }
    void setMedia(const QUrl &address) override { player.setMedia(address.isEmpty() ? QMediaContent() : address); }
    QUrl media() const override { return player.media().request().url(); }
    void setState(State state) override;
    State state() const override;
    void setPosition(qint64 ms) override { player.setPosition(ms); }
    qint64 position() const override { return player.position(); }
    qint64 duration() const override { return player.duration(); }
    void setVolume(int percent) override { player.setVolume(percent); }
    bool hasVideo() const override { return player.isVideoAvailable(); }
    QSize resolution() const override { return player.metaData(QMediaMetaData::Resolution).toSize(); }

private:
    QVideoWidget *widget = new QVideoWidget;
    QObject receiver;
    QMediaPlayer player{ nullptr, QMediaPlayer::VideoSurface };
};

MultimediaPlayer::MultimediaPlayer()
{
    player.setVideoOutput(widget);
    QObject::connect(&player, &QMediaPlayer::positionChanged, &receiver, [this](qint64 ms) { onPosition(ms); });
    QObject::connect(&player, &QMediaPlayer::durationChanged, &receiver, [this](qint64 ms) { onDuration(ms); });
    QObject::connect(&player, &QMediaPlayer::stateChanged, &receiver, [this] { onState(state()); });
    QObject::connect(&player, qOverload<QMediaPlayer::Error>(&QMediaPlayer::error), &receiver,
        [this] { onError(player.errorString()); });
    const auto onStatus = [this](QMediaPlayer::MediaStatus status) {
        if (status == QMediaPlayer::EndOfMedia && player.mediaStatus() == status)
            onEnded();
    };
    QObject::connect(&player, &QMediaPlayer::mediaStatusChanged, &receiver, onStatus, Qt::QueuedConnection);
}

void MultimediaPlayer::setState(State state)
{
    if (state == Playing)
        player.play();
    else if (state == Paused)
        player.pause();
    else
        player.stop();
}

SystemPlayer::State MultimediaPlayer::state() const
{
    const QMediaPlayer::State state = player.state();
    return state == QMediaPlayer::PlayingState ? Playing : state == QMediaPlayer::PausedState ? Paused : Stopped;
}

} // namespace

SystemPlayer *createSystemPlayer()
{
    return new MultimediaPlayer;
}
