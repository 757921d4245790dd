// How dense the screen is, for decisions that must be made before the application object exists.
#pragma once

namespace platform {

// The dots per inch from which the toolkit will take its scale; 0 when that is not known.
double desktopDpi();

} // namespace platform
