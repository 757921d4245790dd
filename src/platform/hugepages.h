// Memory for large pictures. Any thread.
#pragma once

#include <cstddef>

namespace platform {

// Asks for large pages behind a fresh block, which makes its first use several times cheaper.
// Does nothing for a small one.
void preferHugePages(void *block, size_t size);

} // namespace platform
