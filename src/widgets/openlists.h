// Lists and menus that pop up over a window. GUI thread.
#pragma once

// For the application object, once: from then on Escape closes what has popped up, and no more than that.
void keepEscapeForOpenLists();
