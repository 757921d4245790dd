// The virtual screen as a user has it: keys and mouse go in, pixels and window titles come out.
// Whatever waits here waits for a condition, and long enough for a machine that is busy.
#pragma once

#include "tests/support/testing.h"

#include <QColor>
#include <QRect>
#include <QStringList>
#include <QVector>

#include <functional>

class QImage;

namespace testing {

// Answers what the tool printed.
QString xdotool(const QStringList &arguments);

// xdotool's arguments, to which more may be added.
QStringList moveTo(const QPoint &point);

// In xdotool's spelling: "ctrl+s", "Return".
void press(const QString &key);
void type(const QString &text);
void click(const QPoint &point, int times = 1);
void drag(const QPoint &from, const QPoint &to);
// Slowly enough for both programs to take part. They may still be too busy.
void dragToOtherProgram(const QPoint &from, const QPoint &to);

bool eventually(const std::function<bool()> &condition, int timeoutMs = patienceMs);

// For an action that does no harm when done twice: the program drops input while it works on files.
bool repeatUntil(const std::function<void()> &action, const std::function<bool()> &condition);

struct ActiveWindow {
    QString id, title; // empty when no window has the keyboard
    QRect place;       // without its frame
};
ActiveWindow activeWindow();
// A Wayland session lays its windows side by side by itself, so it is asked only for the side.
void placeActiveWindow(const QRect &place);
inline QString activeTitle()
{
    return activeWindow().title;
}
bool activeWindowIs(const QString &titlePattern);

// The rectangles of the screen that are filled with this colour and larger than an icon, from the top.
QVector<QRect> patchesOf(const QColor &color);

// The middle of the first place, from that row down, where the screen shows the icon on a plain ground; else null.
QPoint placeOf(const QImage &picture, int top = 0);

} // namespace testing
