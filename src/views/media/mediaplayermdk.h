// The internal player, which the viewer uses by default.
#pragma once

#include "views/media/mediaplayerbase.h"

class QMDKWidget;

class MediaPlayerMDK : public MediaPlayerBase {
    Q_OBJECT

public:
    explicit MediaPlayerMDK(QWidget *parent = nullptr);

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
    void addFrameActions(QMenu *menu) override;
    void onImageCaptured(const QImage &image, bool extract);

    QMDKWidget *videoWidget;
};
