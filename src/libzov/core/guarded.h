// No exception leaves the library.
#pragma once

#include "libzov/core/parallel.h"
#include "libzov/core/zovtypes.h"

#include <new>
#include <stdexcept>

// Runs a function that answers a status.
template <typename Work>
int zovGuarded(Work &&work)
{
    try {
        return work();
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    } catch (const std::length_error &) {
        return ZOV_NO_MEMORY;
    } catch (const ZovStopped &) {
        return ZOV_ABORTED;
    } catch (const std::exception &) {
        return ZOV_CODEC_FAILED;
    }
}
