// Lets the toolkit's colour dialogs pick colours from the screen, also where no program may look at it. GUI thread.
#pragma once

namespace platform {

// Call it once, when the application object exists.
void watchColorDialogs();

} // namespace platform
