/*
 * Runs one capture order at a time: arm() sets a timer or a hot key as the trigger, which leads to
 * makeCapture(). That grabs a rectangle at once, or asks the platform for the whole desktop and
 * goes on in a callback, perhaps by way of an AreaChooser. Pictures and failures go through
 * finish(), while a cancelled choice is reported directly. The settings stay as they are until the
 * next arm(), so a hot key can serve again and again.
 */
#include "app/capture/capture.h"

#include "app/capture/areachooser.h"
#include "app/capture/qxtglobalshortcut.h"
#include "platform/screen.h"
#include "platform/session.h"

#include <QClipboard>
#include <QPainter>
#include <QScreen>
#include <QWindow>

// Desktops fade windows in and out, and nothing tells when they have done it.
static constexpr std::chrono::milliseconds settlingTime(300);

Capture *Capture::instance()
{
    // The application object must exist at the first call, since it becomes the parent.
    static auto *const capture = new Capture(qApp);
    return capture;
}

void Capture::disarm()
{
    disconnect(this, &Capture::captureFinished, nullptr, nullptr);
    disconnect(this, &Capture::captureFailed, nullptr, nullptr);
    // The trigger is a plain pointer and has to be cleared by hand. The other two are QPointers,
    // which become null when their objects are deleted.
    delete std::exchange(trigger, nullptr);
    delete chooser;
    delete question;
}

QString Capture::failureText()
{
    // Some desktops ask once, and remember a "no" there.
    return platform::seesWindows()
        ? tr("The screen could not be captured.")
        : tr("The screen could not be captured. The desktop's privacy settings may forbid it.");
}

bool Capture::arm(QWidget *window, const CaptureSettings &wanted)
{
    disarm();
    settings = wanted;
    mainWindow = window;
    if (settings.method == CaptureSettings::HotKey) {
        auto *key = new QxtGlobalShortcut(QKeySequence(settings.hotKey), this);
        trigger = key;
        if (!key->isRegistered())
            return false;
        // A receiver may show a message, which must not happen inside the key's event filter.
        connect(key, &QxtGlobalShortcut::activated, this, &Capture::makeCapture, Qt::QueuedConnection);
        connect(key, &QxtGlobalShortcut::refused, this, &Capture::onKeyRefused, Qt::QueuedConnection);
    } else {
        auto *timer = new QTimer(this);
        timer->setSingleShot(true);
        connect(timer, &QTimer::timeout, this, &Capture::onDelayOver);
        // A delay of 0 seconds still waits 300 ms, so that a dialog just closed or a window just
        // minimised can vanish.
        const auto delay = std::max<std::chrono::milliseconds>(std::chrono::seconds(settings.delay), settlingTime);
        timer->start(delay);
        // Some desktops minimise no window.
        constexpr std::chrono::seconds mostForHiding(2);
        // With a delay of 3 seconds, onDelayOver() stops waiting for the window 5 seconds after
        // this point.
        hiding.setRemainingTime(delay + mostForHiding);
        trigger = timer;
    }
    // Comes after the trigger is set up, so a key that is refused at once leaves the window as it
    // was.
    if (settings.hideWindow && mainWindow)
        mainWindow->showMinimized();
    return true;
}

void Capture::onKeyRefused()
{
    if (settings.hideWindow && mainWindow)
        platform::bringToForeground(mainWindow);
    finish(QImage(),
        tr("The desktop doesn't give Vistoria the key \"%1\". Capture after some seconds instead.")
            .arg(QKeySequence(settings.hotKey).toString(QKeySequence::NativeText)));
}

void Capture::onDelayOver()
{
    const QWindow *window = settings.hideWindow && mainWindow ? mainWindow->windowHandle() : nullptr;
    // Still exposed though minimised means that the window is on its way out, so the same timer
    // looks again after 300 ms. If the user has restored the window, or the deadline is over, the
    // capture goes ahead with it in view. Only the timer leads here, so the cast finds one.
    if (window && window->isExposed() && mainWindow->isMinimized() && !hiding.hasExpired())
        qobject_cast<QTimer *>(trigger)->start(settlingTime);
    else
        makeCapture();
}

void Capture::makeCapture()
{
    // A hot key may be pressed again while the user is still choosing or the desktop has not yet
    // answered; that press is ignored.
    if (chooser || question)
        return;
    if (settings.playSound)
        QApplication::beep();
    switch (settings.area) {
    case CaptureSettings::Desktop:
        return grabDesktop([this](const QImage &desktop) {
            // Screen 2 is index 1. For 0 the index is -1, and value() gives null for it as for a
            // screen that is gone, so the whole desktop is taken.
            const QScreen *screen = QGuiApplication::screens().value(settings.screen - 1);
            finish(screen ? desktop.copy(platform::placeOfScreen(screen, desktop.size())) : desktop);
        });
    case CaptureSettings::ActiveWindow:
        return grab(platform::windowFrame(platform::activeWindow()));
    case CaptureSettings::Rectangle:
        return grabDesktop([this](const QImage &desktop) { letUserChoose(desktop); });
    case CaptureSettings::ChosenWindow:
        // Others may cover it.
        platform::activateWindow(settings.window);
        QTimer::singleShot(settlingTime, this, [this] { grab(platform::windowFrame(settings.window)); });
    }
}

static void drawCursor(QImage &image, const QPoint &corner)
{
    QPoint place;
    const QImage cursor = platform::cursorImage(&place);
    // The cursor's place is on the desktop, the image begins at the corner: a cursor at (500, 300)
    // is drawn at (100, 100) in an area that starts at (400, 200).
    if (!image.isNull() && !cursor.isNull())
        QPainter(&image).drawImage(place - corner, cursor);
}

void Capture::grab(const QRect &area)
{
    QImage image = platform::grabRect(area);
    if (settings.withCursor)
        drawCursor(image, area.topLeft());
    finish(image);
}

void Capture::grabDesktop(const std::function<void(const QImage &desktop)> &take)
{
    question = new QObject(this);
    platform::grabDesktop(question, [this, take](QImage desktop) {
        // Cleared before take() runs, so that makeCapture() no longer takes the question for a
        // pending one.
        std::exchange(question, nullptr)->deleteLater();
        if (settings.withCursor)
            drawCursor(desktop, QPoint());
        take(desktop);
    });
}

void Capture::letUserChoose(const QImage &frozen)
{
    if (frozen.isNull())
        return finish(frozen);
    chooser = new AreaChooser(frozen);
    connect(chooser, &AreaChooser::chosen, this, [this, frozen](const QRect &area) {
        chooser->hide();
        // The chooser is still inside the mouse or key handler that sent the signal, so it may
        // only be deleted later.
        std::exchange(chooser, nullptr)->deleteLater();
        if (area.isEmpty())
            emit captureFinished(QImage(), settings);
        else
            finish(frozen.copy(area));
    });
    chooser->show();
}

void Capture::finish(const QImage &image, const QString &reason)
{
    // A receiver may arm the next capture.
    const CaptureSettings order = settings;
    emit captureFinished(image, order);
    if (image.isNull())
        emit captureFailed(reason);
    else if (order.toClipboard)
        QGuiApplication::clipboard()->setImage(image);
}

#include "moc_capture.cpp"
