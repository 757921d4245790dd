// What the system knows about the screens.
#pragma once

#include <QString>

class QScreen;

namespace platform {

// The screen's colour profile file, or empty. Any thread; it may wait for a desktop service.
QString displayProfile(QScreen *screen);

} // namespace platform
