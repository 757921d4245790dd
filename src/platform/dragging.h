// Keeps the toolkit's idea of what the mouse drags true. GUI thread.
#pragma once

namespace platform {

// Call it once, when the application object exists.
void watchForLostDrags();

} // namespace platform
