// Keeps the photo bright below a dialog that adjusts its colours, and lets the dialog be moved off it. GUI thread.
#pragma once

namespace platform {

// Call it once, when the application object exists.
void freeModalDialogs();

} // namespace platform
