// Finds faces that look at the camera, upright or a little tilted. Its model is part of the library, which also
// chooses between faces that overlap.
#include "modules/facetag.h"

#include <dlib/image_processing/frontal_face_detector.h>

#include <algorithm>
#include <exception>

// The mean of the pixels that each new one covers; a detector is misled by single ones.
static dlib::array2d<unsigned char> reducedToGrey(const FaceTagImage &image, int width, int height)
{
    dlib::array2d<unsigned char> grey(height, width);
    for (int y = 0; y < height; ++y) {
        const int top = int(int64_t(y) * image.height / height), bottom = int(int64_t(y + 1) * image.height / height);
        for (int x = 0; x < width; ++x) {
            const int left = int(int64_t(x) * image.width / width), right = int(int64_t(x + 1) * image.width / width);
            int64_t sum = 0;
            for (int row = top; row < bottom; ++row) {
                const unsigned char *pixel
                    = image.pixels + int64_t(row) * image.bytesPerLine + int64_t(left) * image.bytesPerPixel;
                for (int column = left; column < right; ++column, pixel += image.bytesPerPixel)
                    sum += 2 * pixel[0] + 5 * pixel[1] + pixel[2];
            }
            grey[y][x] = static_cast<unsigned char>(sum / (8 * int64_t(bottom - top) * (right - left)));
        }
    }
    return grey;
}

extern "C" __attribute__((visibility("default"))) void getFaceInfo(const char *, const FaceTagImage *image,
    std::vector<FaceTagRecord> *faces, int width, int height, float certainty, float)
try {
    if (image->width <= 0 || image->height <= 0)
        return;
    thread_local dlib::frontal_face_detector detector = dlib::get_frontal_face_detector();
    const double scale = std::min({ 1.0, double(width) / image->width, double(height) / image->height });
    const auto grey
        = reducedToGrey(*image, std::max(1, int(image->width * scale)), std::max(1, int(image->height * scale)));
    // It counts from 0, which most faces pass, to some 2.
    for (const dlib::rectangle &face : detector(grey, 2 * (certainty - 0.5)))
        faces->push_back({ float(face.left() / scale), float(face.top() / scale), float((face.right() + 1) / scale),
            float((face.bottom() + 1) / scale), {} });
} catch (const std::exception &) {
    // No memory: the faces found so far remain.
}
