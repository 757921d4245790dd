/*
 * Builds the colour table as an array of pointers with a separate block for each plane, so a table
 * has to be released through zovFreeColorHistogram().
 */
#include "libzov/core/pixels/colorhistogram.h"

#include <cstdlib>

ZOV_HISTOGRAM_PLANE *zovAllocColorHistogram()
{
    // Zeroed pointers let a half-built table be freed, as std::free() ignores null.
    auto *table = static_cast<ZOV_HISTOGRAM_PLANE *>(std::calloc(ZOV_HISTOGRAM_PLANES, sizeof(ZOV_HISTOGRAM_PLANE)));
    for (int plane = 0; table && plane < ZOV_HISTOGRAM_PLANES; ++plane) {
        table[plane] = static_cast<ZOV_HISTOGRAM_PLANE>(std::malloc(ZOV_HISTOGRAM_ROWS * sizeof *table[plane]));
        if (!table[plane]) {
            zovFreeColorHistogram(table);
            return nullptr;
        }
    }
    return table;
}

void zovFreeColorHistogram(ZOV_HISTOGRAM_PLANE *table)
{
    for (int plane = 0; table && plane < ZOV_HISTOGRAM_PLANES; ++plane)
        std::free(table[plane]);
    std::free(table);
}
