// The picture behind the desktop. GUI thread.
#pragma once

#include <QString>

namespace platform {

// The picture has the size of the whole desktop, over all screens. False when the desktop refused it.
bool setWallpaper(const QString &picture);

} // namespace platform
