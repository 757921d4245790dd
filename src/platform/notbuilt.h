// Marks a call into a tool that doesn't exist yet:
//
//     void BrowserWindow::onStitch() { NOT_BUILT("panoramas"); }
//     bool hasOverlap() { return NOT_BUILT("finding what two pictures share"); }
#pragma once

#include "platform/trace.h"

#include <atomic>

namespace platform {

struct NotBuilt {
    explicit NotBuilt(const char *what)
    {
        last = what;
        trace("Not built: %s\n", what);
    }

    // For the test that no visible command ends here.
    static inline std::atomic<const char *> last{ nullptr };

    template <typename Value>
    operator Value() const
    {
        return Value();
    }
};

} // namespace platform

#define NOT_BUILT(what) (platform::NotBuilt{ what })
