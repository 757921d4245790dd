// Keeps the toolkit's idea of the active window true. GUI thread.
#pragma once

namespace platform {

// Call it once, when the application object exists.
void watchKeyboardFocus();

} // namespace platform
