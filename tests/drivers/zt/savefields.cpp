#include "tests/drivers/zt/savefields.h"

#define FIELD(name)                                                                                                    \
    {                                                                                                                  \
#name, [](ZOV_SAVE_PARAMS * params, long value) { params->name = value; }                                      \
    }

static const struct {
    const char *name;
    void (*set)(ZOV_SAVE_PARAMS *params, long value);
} fields[] = {
    FIELD(flags),
    FIELD(compression),
    FIELD(quality),
    FIELD(pngLevel),
    FIELD(pngFilter),
    FIELD(jpegSmoothing),
    FIELD(jpegDct),
    FIELD(jpegSubsampling),
    FIELD(keepExif),
    FIELD(keepIptc),
    FIELD(keepXmp),
    FIELD(progressive),
    FIELD(optimizeHuffman),
    FIELD(bottomUp),
    FIELD(gif87a),
    FIELD(os2Header),
    FIELD(pnmAscii),
    FIELD(tiffOneStrip),
    FIELD(hp49Header),
    FIELD(jxrColorFormat),
    FIELD(jxrOverlap),
    FIELD(rawOffset),
    FIELD(rawLayout),
    FIELD(rawColorType),
    FIELD(ratio),
    FIELD(sizeTarget),
    FIELD(dpxByteOrder),
    FIELD(dpxInRgb),
    FIELD(webpMethod),
    FIELD(webpStrength),
    FIELD(webpSharpness),
    FIELD(webpPreset),
    FIELD(webpSharpYuv),
    FIELD(avifFormat),
    FIELD(avifSpeed),
    FIELD(jxlEffort),
    FIELD(useXyb),
    FIELD(keepDate),
    FIELD(rebuildThumbnail),
};

bool setSaveField(ZOV_SAVE_PARAMS *params, std::string_view name, long value)
{
    for (const auto &field : fields) {
        if (name == field.name) {
            field.set(params, value);
            return true;
        }
    }
    return false;
}
