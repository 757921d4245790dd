// The fields of ZOV_SAVE_PARAMS by name, for "--set".
#pragma once

#include "libzov/core/zov.h"

#include <string_view>

// False for an unknown name.
bool setSaveField(ZOV_SAVE_PARAMS *params, std::string_view name, long value);
