// The operations that "zt op" knows by name.
#pragma once

#include "libzov/core/zov.h"

#include <string_view>
#include <vector>

using Numbers = std::vector<double>;

struct Operation {
    const char *name;
    const char *arguments;                                  // the names of its numbers, separated by blanks
    int (*run)(ZOV_BITMAP *bitmap, const Numbers &numbers); // in place
};

const Operation *findOperation(std::string_view name);
