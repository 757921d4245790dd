// Which source pixels make up each target pixel along one axis, and by how much.
#pragma once

#include <cstddef>
#include <vector>

class ZovResizeWeights {
public:
    ZovResizeWeights(int sourceSize, int targetSize, int method);

    // The weights add up to 1 and are followed by zeros up to `stride`.
    const float *of(int target) const { return &weights[size_t(target) * stride]; }

    int stride; // a multiple of 4
    std::vector<int> first;
    std::vector<int> count;

private:
    std::vector<float> weights;
};
