// The desktop's own entries for files, which Shift and a right click bring up.
#pragma once

#include "platform/shell.h"

// globalPos is in logical pixels.
inline void showShellContextMenu(QWidget *window, const QStringList &paths, const QPoint &globalPos)
{
    if (!paths.isEmpty())
        platform::showDesktopMenu(paths, globalPos, window);
}
