#include "app/capture/capture.h"

#include "app/capture/qxtglobalshortcut.h"
#include "platform/notbuilt.h"

static QImage grab(const CaptureSettings &)
{
    return NOT_BUILT("grabbing the screen");
}

Capture *Capture::instance()
{
    static auto *const capture = new Capture(qApp);
    return capture;
}

void Capture::arm(QWidget *mainWindow, const CaptureSettings &wanted)
{
    settings = wanted;
    disconnect(this, &Capture::captureFinished, nullptr, nullptr);
    delete trigger;
    if (settings.method == CaptureSettings::HotKey) {
        auto *key = new QxtGlobalShortcut(QKeySequence(settings.hotKey), this);
        // A receiver may show a message, which must not happen inside the key's event filter.
        connect(key, &QxtGlobalShortcut::activated, this, &Capture::makeCapture, Qt::QueuedConnection);
        trigger = key;
    } else {
        auto *timer = new QTimer(this);
        timer->setSingleShot(true);
        connect(timer, &QTimer::timeout, this, &Capture::makeCapture);
        timer->start(std::chrono::seconds(settings.delay));
        trigger = timer;
    }
    if (settings.hideWindow && mainWindow)
        mainWindow->showMinimized();
}

void Capture::makeCapture()
{
    emit captureFinished(grab(settings), settings);
}

#include "moc_capture.cpp"
