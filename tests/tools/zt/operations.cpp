#include "tests/tools/zt/operations.h"

// The driver has checked that there is a number for every name in the second column.
static const Operation operations[] = {
    { "zovResize", "width height method",
        [](ZOV_BITMAP *b, const Numbers &n) { return zovResize(b, nullptr, n[0], n[1], n[2]); } },
    { "zovChangeColorDepth", "mode dithering",
        [](ZOV_BITMAP *b, const Numbers &n) { return zovChangeColorDepth(b, nullptr, n[0], n[1]); } },
};

const Operation *findOperation(std::string_view name)
{
    for (const Operation &operation : operations) {
        if (name == operation.name)
            return &operation;
    }
    return nullptr;
}
