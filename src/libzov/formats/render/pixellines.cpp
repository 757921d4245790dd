/*
 * Packs lines into runs of equal pixels, written as a count byte and then one byte from each
 * plane; both public functions share one template.
 */
#include "libzov/formats/render/pixellines.h"

#include "libzov/formats/common/lines.h"

// `planes` in the order in which their bytes are written
template <size_t Count>
static void encodeRuns(ZOV_STREAM *stream, int count, const uint8_t *const (&planes)[Count])
{
    constexpr int longest = 255;
    for (int x = 0; x < count;) {
        int length = 1;
        const auto isSame = [&](const uint8_t *plane) { return plane[x + length] == plane[x]; };
        // All planes must agree for a run to go on. 300 equal pixels become runs of 255 and 45.
        while (length < longest && x + length < count && std::all_of(std::begin(planes), std::end(planes), isSame))
            ++length;
        zovWriteByte(length, stream);
        for (const uint8_t *plane : planes)
            zovWriteByte(plane[x], stream);
        x += length;
    }
}

void zovEncodeRgbRuns(ZOV_STREAM *stream, int count, const uint8_t *red, const uint8_t *green, const uint8_t *blue)
{
    encodeRuns(stream, count, { blue, green, red });
}

void zovEncodeByteRuns(ZOV_STREAM *stream, int count, const uint8_t *line)
{
    encodeRuns(stream, count, { line });
}
