// The user's desktop session. GUI thread, except policyValue().
#pragma once

#include <QString>

class QDockWidget;
class QToolBar;
class QWidget;

namespace platform {

enum AwakeFlag : quint32 { awakeSystem = 0x1, awakeAwayMode = 0x40, awakeContinuous = 0x80000000 };

// Keeps the machine from sleeping while awakeSystem is set. Answers the previous flags, never 0.
quint32 setAwake(quint32 flags);

void allowForeground(qint64 processId);
void bringToForeground(QWidget *window);
// A window of any program; see topLevelWindows().
void activateWindow(quint64 window);

// Some desktops leave it to the user alone where windows lie, and which of them on top.
bool canPlaceWindows();
bool canKeepOnTop();
// For a press on a window without a title bar: true when the desktop moves it along with the mouse.
bool moveWithMouse(QWidget *window);
// One that was torn off comes back into its window where nobody could ever drop it there again.
void setPanelVisible(QDockWidget *panel, bool visible);
void setPanelVisible(QToolBar *bar, bool visible);

// The style in force at the start. Call it once before setting another.
QString nativeStyleName();

// What an administrator has set, or 0.
int policyValue(const QString &name);

} // namespace platform
