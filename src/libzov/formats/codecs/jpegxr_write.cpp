// The JPEG XR writer, on jxrlib.
#include <algorithm>

#include "libzov/formats/codecs/jpegxr.h"

// Quantiser indices for the qualities 0.0, 0.1 and so on: Y, U, V, then the same for the high pass.
using QuantiserRow = int[6];

static const QuantiserRow subsampledQuantisers[] = {
    { 66, 65, 70, 72, 72, 77 },
    { 59, 58, 63, 64, 63, 68 },
    { 52, 51, 57, 56, 56, 61 },
    { 48, 48, 54, 51, 50, 55 },
    { 43, 44, 48, 46, 46, 49 },
    { 37, 37, 42, 38, 38, 43 },
    { 26, 28, 31, 27, 28, 31 },
    { 16, 17, 22, 16, 17, 21 },
    { 10, 11, 13, 10, 10, 13 },
    { 5, 5, 6, 5, 5, 6 },
    { 2, 2, 3, 2, 2, 2 },
};

static const QuantiserRow fullQuantisers[] = {
    { 67, 79, 86, 72, 90, 98 },
    { 59, 74, 80, 64, 83, 89 },
    { 53, 68, 75, 57, 76, 83 },
    { 49, 64, 71, 53, 70, 77 },
    { 45, 60, 67, 48, 67, 74 },
    { 40, 56, 62, 42, 59, 66 },
    { 33, 49, 55, 35, 51, 58 },
    { 27, 44, 49, 28, 45, 50 },
    { 20, 36, 42, 20, 38, 44 },
    { 13, 27, 34, 13, 28, 34 },
    { 7, 17, 21, 8, 17, 21 },
    { 2, 5, 6, 2, 5, 6 },
};

static void setQuantisers(float quality, CWMIStrCodecParam *params)
{
    const bool isSubsampled = params->cfColorFormat == YUV_420 || params->cfColorFormat == YUV_422;
    if (quality > 0.8f && !isSubsampled)
        quality = 0.8f + (quality - 0.8f) * 1.5f;
    const int step = int(10 * quality);
    const float part = 10 * quality - float(step);
    const QuantiserRow *rows = (isSubsampled ? subsampledQuantisers : fullQuantisers) + step;
    U8 *const indices[] = { &params->uiDefaultQPIndex, &params->uiDefaultQPIndexU, &params->uiDefaultQPIndexV,
        &params->uiDefaultQPIndexYHP, &params->uiDefaultQPIndexUHP, &params->uiDefaultQPIndexVHP };
    for (int i = 0; i < 6; ++i)
        *indices[i] = U8(0.5f + float(rows[0][i]) * (1 - part) + float(rows[1][i]) * part);
}

static CWMIStrCodecParam encoderSettings(const ZOV_SAVE_CONTEXT *ctx, bool hasAlpha)
{
    constexpr int separateAlphaPlane = 2, narrowestForTwoOverlaps = 32;
    const ZOV_SAVE_PARAMS &options = ctx->params;
    const int quality = std::clamp<int>(options.quality, 0, 100);
    CWMIStrCodecParam params = {};
    params.bdBitDepth = BD_LONG;
    params.bfBitstreamFormat = FREQUENCY;
    params.bProgressiveMode = TRUE;
    params.sbSubband = SB_ALL;
    params.uAlphaMode = hasAlpha ? separateAlphaPlane : 0;
    params.uiDefaultQPIndex = params.uiDefaultQPIndexAlpha = 1;
    params.cfColorFormat = options.jxrColorFormat == 1 ? YUV_422
        : options.jxrColorFormat == 2 || quality < 50  ? YUV_420
                                                       : YUV_444;
    params.olOverlap = OVERLAP(std::min<int>(options.jxrOverlap, OL_TWO));
    // The codec refuses this combination.
    if (params.olOverlap == OL_TWO && params.cfColorFormat != YUV_444 && ctx->width < narrowestForTwoOverlaps)
        params.olOverlap = OL_ONE;
    if (quality < 100)
        setQuantisers(float(quality) / 100, &params);
    return params;
}

static int writeJxr(const JxrLibrary &jxr, const ZovSavePixels &pixels, ZOV_SAVE_CONTEXT *ctx, ZOV_STREAM *out)
{
    constexpr int defaultDpi = 96;
    ZovJxrStream stream(out);
    PKImageEncode *encoder = nullptr;
    if (Failed(jxr.PKImageEncode_Create_WMP(&encoder)))
        return ZOV_CODEC_FAILED;
    const auto owner = zovOwned(encoder, [](PKImageEncode *object) { object->Release(&object); });
    CWMIStrCodecParam params = encoderSettings(ctx, pixels.channels == 4);
    if (Failed(encoder->Initialize(encoder, &stream, &params, sizeof params)))
        return ZOV_CODEC_FAILED;
    encoder->WMP.wmiSCP_Alpha.uiDefaultQPIndex = 1;
    encoder->SetPixelFormat(encoder,
        pixels.channels == 4       ? *jxr.GUID_PKPixelFormat32bppRGBA
            : pixels.channels == 3 ? *jxr.GUID_PKPixelFormat24bppRGB
                                   : *jxr.GUID_PKPixelFormat8bppGray);
    encoder->SetSize(encoder, ctx->width, ctx->height);
    encoder->SetResolution(
        encoder, Float(ctx->xDpi > 0 ? ctx->xDpi : defaultDpi), Float(ctx->yDpi > 0 ? ctx->yDpi : defaultDpi));
    const ERR result = encoder->WritePixels(encoder, ctx->height, const_cast<U8 *>(pixels.data), U32(pixels.stride));
    return stream.failed ? ZOV_WRITE_ERROR : Failed(result) ? ZOV_CODEC_FAILED : zovSaveProgress(ctx, 0);
}

int zovWriteJxr(ZOV_SOURCE *source, ZOV_SAVE_CONTEXT *ctx)
{
    const bool hasName = source->path && *source->path;
    return hasName ? zovSaveWithCodec<JxrLibrary, writeJxr>(source, ctx) : ZOV_NOT_THIS_FORMAT;
}
