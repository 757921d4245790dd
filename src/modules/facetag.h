// What the module "facetag" exports as "getFaceInfo". An add-on of the user's may take its place, so the records
// must stay as they are.
#pragma once

#include <vector>

struct FaceTagImage {
    int width, height;
    int bytesPerPixel, bytesPerLine;
    const unsigned char *pixels; // red, green, blue
};

struct FaceTagRecord {
    float left, top, right, bottom; // in pixels of the image
    float others[11];               // left to the detector
};
static_assert(sizeof(FaceTagRecord) == 60, "the size that add-ons fill in");

// Appends the faces. The detector looks at the image reduced to that size. The model is a file beside the add-on;
// the last two numbers are how sure it must be, and how far two faces may overlap.
using GetFaceInfo = void(const char *model, const FaceTagImage *image, std::vector<FaceTagRecord> *faces, int width,
    int height, float certainty, float overlap);
