// What readers and writers are written against: streams, the two protocols, the rows of the format
// table, and the readers that other formats build on.
#pragma once

#include "libzov/core/bytereader.h"
#include "libzov/core/formatrow.h"
#include "libzov/core/reader.h"
#include "libzov/core/stream.h"
#include "libzov/core/writer.h"
#include "libzov/core/zov.h"
#include "libzov/formats/sharedreaders.h"
