// The chance in the random effects. Internal to this folder.
#pragma once

#include <cstdint>
#include <ctime>

namespace ops {

class Random {
public:
    static constexpr int maximum = 0x7FFF;

    explicit Random(uint32_t seed)
        : state(seed)
    {
    }

    // Each thread's own, so that the files of a batch don't disturb each other.
    static Random &ofThread()
    {
        thread_local Random random(1);
        return random;
    }

    // Effects that start in the same second get the same pattern.
    static Random &reseeded() { return ofThread() = Random(uint32_t(time(nullptr))); }

    int next()
    {
        state = state * 214013 + 2531011;
        return state >> 16 & maximum;
    }

    // A sequence for one row, whichever thread takes it. Neighbouring seeds would show as stripes.
    Random forRow(int y) const
    {
        uint32_t seed = state + uint32_t(y) * 0x9E3779B9;
        seed = (seed ^ seed >> 16) * 0x85EBCA6B;
        seed = (seed ^ seed >> 13) * 0xC2B2AE35;
        return Random(seed ^ seed >> 16);
    }

private:
    uint32_t state;
};

} // namespace ops
