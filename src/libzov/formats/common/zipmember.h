// Files inside a ZIP file, which many programs' documents are.
#pragma once

#include "libzov/core/zovcodec.h"

#include <vector>

// A status; ZOV_NOT_THIS_FORMAT when there is no such file.
int zovReadZipMember(ZOV_STREAM *stream, std::string_view name, std::vector<uint8_t> *data);
