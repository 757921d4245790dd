// All pictures of an icon file side by side, each with its size and depth below it. GUI thread.
#pragma once

#include "image/bitmap.h"

// Null when no picture of the file can be read. `sheetInfo` is what to show with the sheet.
Bitmap makeIconSheet(const QString &file, const ZovFileInfo &info, ZovFileInfo &sheetInfo);
