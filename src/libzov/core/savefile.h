// The library's saves for a caller that says what may go. The program comes here through ZOV::save() alone.
#pragma once

#include "libzov/core/zovfile.h"
#include "platform/writeas.h"

int zovSaveBitmapAs(
    const char *path, const platform::WriteAs &as, const ZOV_BITMAP *bitmap, const ZOV_SAVE_PARAMS *params);
int zovMultiPageBeginAs(
    void **handle, const char *path, const platform::WriteAs &as, int pages, const ZOV_SAVE_PARAMS *params);
