// The operations that "zt op" knows by name. The tests run the same table.
#pragma once

#include "libzov/core/zov.h"

#include <string_view>
#include <vector>

using Numbers = std::vector<double>;

struct Operation {
    const char *name;
    const char *arguments; // the names of its numbers, separated by blanks
    Numbers example;       // values that show the effect on a photo
    // Operations without a region ignore it.
    int (*call)(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, const Numbers &numbers);

    // In place, on the whole picture.
    int run(ZOV_BITMAP *bitmap, const Numbers &numbers) const { return call(bitmap, nullptr, nullptr, numbers); }
};

const std::vector<Operation> &allOperations();
const Operation *findOperation(std::string_view name);
