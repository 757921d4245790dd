// What the module "systemplayer" exports: Qt Multimedia's player with its widget. GUI thread.
#pragma once

#include <QUrl>
#include <QWidget>

#include <functional>

class SystemPlayer {
public:
    enum State { Stopped, Playing, Paused };

    virtual ~SystemPlayer() = default;

    // The caller gives it a parent, which must outlive the player.
    virtual QWidget *videoWidget() const = 0;
    // An empty address closes the medium.
    virtual void setMedia(const QUrl &address) = 0;
    virtual QUrl media() const = 0;
    virtual void setState(State state) = 0;
    virtual State state() const = 0;
    virtual void setPosition(qint64 ms) = 0;
    virtual qint64 position() const = 0;
    virtual qint64 duration() const = 0;
    virtual void setVolume(int percent) = 0;
    virtual bool hasVideo() const = 0;
    virtual QSize resolution() const = 0;

    // All must be set.
    std::function<void(qint64 ms)> onPosition;
    std::function<void(qint64 ms)> onDuration;
    std::function<void(State)> onState;
    std::function<void()> onEnded; // through the event loop, so it may open the next medium
    std::function<void(const QString &reason)> onError;
};

// The caller owns it.
extern "C" Q_DECL_EXPORT SystemPlayer *createSystemPlayer();
