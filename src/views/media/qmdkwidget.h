// Shows what the internal media engine plays. A medium opens once the widget is on the screen,
// and carries on when the widget moves to another window. GUI thread.
#pragma once

#include <QTimer>
#include <QWidget>

#include <memory>

class OffscreenCanvas;
namespace platform {
class MediaEngine;
}

class QMDKWidget : public QWidget {
    Q_OBJECT

public:
    explicit QMDKWidget(QWidget *parent = nullptr, bool log = false);
    ~QMDKWidget() override;

    // With `preview` it stands paused on its first picture; otherwise it waits for play().
    void setMedia(const QString &path, bool preview, qint64 startMs = 0);
    QString mediaPath() const { return path; }
    void play();
    void pause();
    void stop();
    // Not exact: to a key frame.
    void seek(qint64 ms, bool exact);
    qint64 position() const;
    qint64 duration() const;
    bool isPlaying() const;
    bool isPaused() const;
    bool isStopped() const { return !isPlaying() && !isPaused(); }
    void setLoop(bool loop);
    void setVolume(float volume);
    // Answered by imageCaptured, with a null image when it failed.
    void snapshot(bool extract);

signals:
    void doubleClicked(Qt::MouseButtons buttons);
    void started();
    void stopped();
    void paused();
    void ended();
    void failed(const QString &reason);
    void codecMissing(bool ofPicture);
    void durationChanged(qint64 ms);
    void positionChanged(qint64 ms);
    void imageCaptured(const QImage &image, bool extract);

protected:
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void onState(int state);
    void emitTimes();
    void checkEngine();
    bool prepareSurface();

    std::unique_ptr<OffscreenCanvas> canvas;       // made when the widget is first shown
    std::unique_ptr<platform::MediaEngine> player; // null without the media module
    QString path;
    QTimer positionTimer;
    bool hasSurface = false;
};
