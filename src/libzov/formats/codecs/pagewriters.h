// The writers of PDF and PostScript: each page is one picture, as large as its resolution makes it.
#pragma once

#include "libzov/core/formatrow.h"

int zovWritePdf(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);
int zovWritePostScript(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx);
extern const ZOV_MULTIPAGE_WRITER zovPdfPages;
