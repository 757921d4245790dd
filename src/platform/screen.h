// What the system knows about the screens, and what is to be seen on them. Rectangles are in the screen's own
// pixels, which all screens count together. GUI thread, except displayProfile().
#pragma once

#include <QImage>
#include <QRect>
#include <QString>
#include <QVector>

#include <functional>

class QObject;
class QScreen;

namespace platform {

// The screen's colour profile file, or empty. Any thread; it may wait for a desktop service.
QString displayProfile(QScreen *screen);

struct WindowInfo {
    quint64 id = 0;
    QString title;
};

// Windows of all programs that have a title, the topmost first.
QVector<WindowInfo> topLevelWindows();
// 0 when there is none.
quint64 activeWindow();

// With what the window manager draws around it, as far as it is on the screen. Null when the window is gone.
QRect windowFrame(quint64 id);
QRect screenArea(const QScreen *screen);
QRect desktopArea();

// Whether programs see the screens and each other's windows. Where they don't, all of the above and what follows answer
// nothing, and the desktop makes the picture.
bool seesWindows();
// Whether each window is painted over a network, as with "ssh -X". A picture may take a second there.
bool paintsOverNetwork();
// What the area shows now; null when the desktop refuses it.
QImage grabRect(const QRect &area);
QImage cursorImage(QPoint *topLeft);

// What all screens show now; null when the desktop refuses it. It may ask the user first, and nobody gets the answer
// once the receiver has gone.
void grabDesktop(QObject *receiver, const std::function<void(const QImage &desktop)> &take);
// The part of such a picture that shows the screen.
QRect placeOfScreen(const QScreen *screen, const QSize &desktop);

} // namespace platform
