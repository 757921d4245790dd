// GNOME tells X programs how large the user wants his texts, and how the mouse pointer looks. Wayland programs have to
// ask for it.
#pragma once

namespace platform {

// While the application object is made.
void takeGnomeSettings();

} // namespace platform
