// Worley's cellular noise: feature points scattered over a plane of unit cells, and the search for
// those nearest to a position. Internal to this folder.
#pragma once

// Perlin's noise in two dimensions, which shakes the regular patterns.
struct ZOV_GRADIENT_NOISE {
    int permutation[256];
    float gradients[256][2];
};

// The state of one search; each thread needs its own.
struct ZOV_CELL_NOISE {
    enum Shape { Scattered, Square, Hexagonal, Octagonal, Triangular };

    struct Feature {
        float distance, x, y;
    };

    int shape;
    float jitter;
    ZOV_GRADIENT_NOISE gradient;
    Feature nearest[3];
};

void zovInitGradientNoise(ZOV_CELL_NOISE *noise);
float zovGradientNoise(const ZOV_GRADIENT_NOISE *tables, float x, float y);

// These fill `nearest`: the first for the regular shapes, the second for scattered points.
void zovCellNoise(ZOV_CELL_NOISE *noise, float x, float y);
void zovCellNoiseRandom(ZOV_CELL_NOISE *noise, float x, float y);
