// What the viewer needs of a player for films and sound, and the control bar that both players
// share. Keys and the mouse are passed on as signals, so that they act as on an image. GUI thread.
#pragma once

#include "platform/screenon.h"

#include <QIcon>
#include <QWidget>

#include <functional>
#include <memory>

class ClickableSlider;
class QLabel;
class QMenu;
class QPushButton;
class VolumeButton;

class MediaPlayerBase : public QWidget {
    Q_OBJECT

public:
    explicit MediaPlayerBase(QWidget *parent = nullptr);

    // From 0 to 100.
    void setVolumeLevel(double level);
    double volume() const;

    // Without autoplay the medium stands paused at its start position.
    virtual void setMedia(const QString &path, qint64 startMs, bool loop, bool autoplay) = 0;
    virtual void clearMedia() = 0;
    virtual void play() = 0;
    virtual void pause() = 0;
    virtual void stop() = 0;
    virtual void setPosition(qulonglong ms) = 0;

    void setPlaybarVisible(bool visible);
    bool isPlaybarVisible() const { return playbarVisible; }

    static QString formatTime(qint64 ms);

public slots:
    virtual void rewind() = 0;
    virtual void playPause() = 0;
    virtual void setVolume(int value) = 0;

signals:
    void mouseWheel(int step); // 1 to the file before, -1 to the next
    void doubleClicked(Qt::MouseButtons buttons);
    void middleClicked();
    void enterKeyPressed();
    void upKeyPressed();
    void downKeyPressed();
    void leftKeyPressed();
    void rightKeyPressed();
    // The medium has played to its end; never for a stop or a change of medium.
    void videoEnded();

protected:
    // The user is dragging the slider.
    bool isSeeking() const;

    void setupControls(QWidget *content);
    bool eventFilter(QObject *watched, QEvent *event) override;
    void showPlaying(bool playing);
    void showNotice(const QString &text);
    void showFailure(const QString &reason);
    // Runs on a worker, as it waits for the disk. False is a failure, which the user is told.
    void saveFrame(const std::function<bool()> &save);
    // For a new medium.
    void resetControls(const QString &path);
    void onUpdatePosition(qint64 ms);
    void onUpdateDuration(qint64 ms);
    virtual void addFrameActions(QMenu *menu) = 0;

    VolumeButton *volumeButton = nullptr;

private:
    void createPlaybar();
    void onKeyPressed(int key);
    void onShowContextMenu(const QPoint &point);

    QLabel *failureLabel = nullptr;
    ClickableSlider *seekSlider = nullptr;
    QLabel *timeLabel = nullptr;
    QIcon playIcon;
    QIcon pauseIcon;
    QPushButton *playPauseButton = nullptr;
    QPushButton *rewindButton = nullptr;
    QWidget *playbar = nullptr;
    qint64 duration = 0;
    bool isFilm = false;
    bool wasClicked = false;                      // the medium; Space plays it from then on
    std::unique_ptr<platform::ScreenOn> screenOn; // while a film plays
    bool playbarVisible = true;
};
