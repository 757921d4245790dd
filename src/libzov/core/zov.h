// The image library as the program sees it: plain functions over plain records. The operations on
// pictures are declared in ops/zovops.h.
//
// Every function may be called on any thread. Paths are UTF-8. A status is 0 for success
// (ZovStatus). Memory inside records comes from malloc, and an all-zero record is an empty one.
#pragma once

#include "libzov/core/zovbitmap.h"
#include "libzov/core/zovblocks.h"
#include "libzov/core/zovfile.h"
#include "libzov/core/zovformats.h"
#include "libzov/core/zovsystem.h"
#include "libzov/core/zovtypes.h"
#include "libzov/metadata/zovmetadata.h"
