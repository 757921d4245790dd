// Free colour profiles that the system's packages provide. The files may be missing.
#pragma once

#include <QString>

namespace platform {

QString adobeRgbCompatibleProfile();
QString genericCmykProfile();

} // namespace platform
