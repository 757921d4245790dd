// Starts the image library as the program does.
#pragma once

#include "core/knownformats.h"
#include "libzov/core/zov.h"

namespace testing {

inline void startImageLibrary()
{
    zovInit(1);
    fillKnownFormats();
}

} // namespace testing
