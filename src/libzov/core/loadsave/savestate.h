// One bitmap on its way to a writer, from inside the core.
#pragma once

#include "libzov/core/loadsave/linelayout.h"
#include "libzov/core/pixels/pixelrows.h"
#include "libzov/core/progress.h"
#include "libzov/core/writer.h"

#include <vector>

struct ZovSaveState {
    // The bitmap has at most 8 bits per component and is not mirrored.
    ZovSaveState(const ZOV_BITMAP &source, const ZOV_SAVE_PARAMS &params)
        : bitmap(source)
        , rows(source)
        , progress(params.progress, params.progressData)
    {
    }

    const ZOV_BITMAP &bitmap;
    const ZovRowReader rows;
    ZovProgress progress;
    ZOV_SAVE_HEADER header = {};
    ZovLineLayout layout;
    // For lines of one channel: what each index, level or luminance is written as
    std::array<uint8_t, 256> values = {};
    bool direct = false;
    std::vector<uint8_t> lineBuffer;
    std::vector<uint8_t> palette;
    int nextLine = 0;
    int failure = ZOV_OK; // of a line that the writer took without asking
};
