/*
 * Shows a MediaEngine's picture in a widget and turns the engine's callbacks into Qt signals. The
 * public calls go on to the engine, and do without it when create() returned none. A new frame
 * only asks for a repaint; paintEvent then has the engine render into an offscreen canvas, reads
 * the canvas back and draws the result. State changes start and stop the timer that reports
 * duration and position. prepareSurface must succeed before a frame can be rendered, and
 * checkEngine reports why nothing can be shown.
 */
#include "views/media/qmdkwidget.h"

#include "platform/mediaengine.h"
#include "platform/trace.h"
#include "views/media/offscreencanvas.h"
#include "widgets/diskanswer.h"

#include <QMouseEvent>
#include <QPainter>

using platform::MediaEngine;

QMDKWidget::QMDKWidget(QWidget *parent, bool log)
    : QWidget(parent)
    , player(MediaEngine::create())
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    positionTimer.setInterval(500);
    connect(&positionTimer, &QTimer::timeout, this, &QMDKWidget::emitTimes);
    // No signal here: nobody can be connected to failed yet. checkEngine tells of the missing
    // engine once there is a medium.
    if (!player)
        return;
    if (log)
        player->setLogHandler([](const char *message) { platform::trace("#MDK SDK : %s\n", message); });
    player->onFrame = [this] { update(); };
    player->onState = [this](MediaEngine::State state) { onState(state); };
    player->onTimeChanged = [this] { emitTimes(); };
    player->onError = [this](const QString &reason) { emit failed(reason); };
    player->onCodecMissing = [this](bool ofPicture) { emit codecMissing(ofPicture); };
    // Queued: whoever hears of the end may delete this widget.
    player->onEnded = [this] { QMetaObject::invokeMethod(this, &QMDKWidget::ended, Qt::QueuedConnection); };
}

QMDKWidget::~QMDKWidget()
{
    // close() is to run with the canvas current. hasSurface is set only after the canvas was made,
    // so the pointer holds here.
    if (hasSurface)
        canvas->makeCurrent();
    if (player)
        readAside(player->close());
}

void QMDKWidget::setMedia(const QString &file, bool preview, qint64 startMs)
{
    platform::trace("QMDKWidget setMedia %s \n", qPrintable(file));
    path = file;
    if (player)
        player->setMedia(path, startMs);
    if (preview)
        pause();
    emitTimes();
    // From the event loop, so that the caller can still connect to failed or show the widget
    // first.
    QTimer::singleShot(0, this, &QMDKWidget::checkEngine);
}

void QMDKWidget::checkEngine()
{
    if (path.isEmpty())
        return;
    // Before the first show hasSurface is false merely because no surface was tried, so a hidden
    // or empty widget reports nothing.
    if (!player)
        emit failed(tr("the media module or libmpv is missing"));
    else if (isVisible() && !hasSurface && !size().isEmpty())
        emit failed(tr("the internal player needs OpenGL"));
}

void QMDKWidget::play()
{
    platform::trace("QMDKWidget play\n");
    if (player)
        player->setState(MediaEngine::Playing);
    emitTimes();
}

void QMDKWidget::pause()
{
    if (player)
        player->setState(MediaEngine::Paused);
}

void QMDKWidget::stop()
{
    if (player)
        player->setState(MediaEngine::Stopped);
}

void QMDKWidget::seek(qint64 ms, bool exact)
{
    if (player)
        player->seek(ms, exact);
    // The timer stands still unless the medium plays, so a paused seek must report its position
    // here.
    emitTimes();
}

qint64 QMDKWidget::position() const
{
    return player ? player->position() : 0;
}

qint64 QMDKWidget::duration() const
{
    return player ? player->duration() : 0;
}

bool QMDKWidget::isPlaying() const
{
    // Without an engine this and isPaused() are both false, so isStopped() is true.
    return player && player->state() == MediaEngine::Playing;
}

bool QMDKWidget::isPaused() const
{
    return player && player->state() == MediaEngine::Paused;
}

void QMDKWidget::setLoop(bool loop)
{
    if (player)
        player->setLoop(loop);
}

void QMDKWidget::setVolume(float volume)
{
    if (player)
        player->setVolume(volume);
}

void QMDKWidget::snapshot(bool extract)
{
    if (!player)
        return;
    player->snapshot([this, extract](const QImage &image) {
        if (image.isNull())
            qDebug("Snapshot failed.");
        emit imageCaptured(image, extract);
    });
}

void QMDKWidget::onState(int state)
{
    if (state == MediaEngine::Playing) {
        positionTimer.start();
        emit started();
        return;
    }
    // Any state but Playing ends the periodic reports. One last report goes out first, so whoever
    // hears paused or stopped already has the final position.
    positionTimer.stop();
    emitTimes();
    if (state == MediaEngine::Paused)
        emit paused();
    else
        emit stopped();
}

void QMDKWidget::emitTimes()
{
    emit durationChanged(duration());
    emit positionChanged(position());
}

void QMDKWidget::mouseDoubleClickEvent(QMouseEvent *event)
{
    emit doubleClicked(event->buttons());
}

void QMDKWidget::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    // Tried before the queued check, which judges by hasSurface.
    prepareSurface();
    QTimer::singleShot(0, this, &QMDKWidget::checkEngine);
}

// Leaves the canvas current.
bool QMDKWidget::prepareSurface()
{
    if (!player)
        return false;
    if (!canvas)
        canvas = std::make_unique<OffscreenCanvas>();
    if (!canvas->makeCurrent())
        return false;
    // In device pixels: 300x200 at a ratio of 1.5 gives 450x300. An empty widget still gets a
    // canvas of one pixel.
    const QSize pixels = (size() * devicePixelRatioF()).expandedTo(QSize(1, 1));
    canvas->resize(pixels);
    hasSurface = player->setSurfaceSize(pixels.width(), pixels.height());
    return hasSurface;
}

void QMDKWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    // Runs at each paint, so the canvas follows a new size or screen without a resize handler.
    if (!prepareSurface())
        return painter.fillRect(rect(), Qt::black);
    player->renderVideo(canvas->frameBuffer());
    // The canvas holds device pixels; drawing it into rect() brings it back to the widget's
    // logical size.
    painter.drawImage(rect(), canvas->read());
}

#include "moc_qmdkwidget.cpp"
