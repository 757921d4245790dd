// The player on Qt Multimedia, for users who have switched the internal one off.
#pragma once

#include "views/media/mediaplayerbase.h"

#include <memory>

class SystemPlayer;

class MediaPlayer : public MediaPlayerBase {
    Q_OBJECT

public:
    explicit MediaPlayer(QWidget *parent = nullptr);
    ~MediaPlayer() override;

    void setMedia(const QString &path, qint64 startMs, bool loop, bool autoplay) override;
    void clearMedia() override;
    void play() override;
    void pause() override;
    void stop() override;
    void setPosition(qulonglong ms) override;
    void rewind() override;
    void playPause() override;
    void setVolume(int value) override;

private:
    void open(qint64 startMs, bool autoplay);
    void addFrameActions(QMenu *menu) override;
    void onEnded();
    void onHandleError(const QString &reason);
    void extractFrame();

    std::unique_ptr<SystemPlayer> player; // null without its module
    QString mediaPath;
    bool loop = false;
    bool playing = false; // as the user wants it
    bool reopened = false;
};
