/*
 * Decodes one page of CCITT codes by way of the TIFF fax decoders. The image header's fields are
 * carried over into a TIFF state, and the header's compression selects the decoder, which gets
 * both the line buffer and the load context. Once the load has begun, state and load are closed on
 * success and on failure alike.
 */
#include "libzov/formats/common/faxpage.h"

#include "libzov/formats/tiff/ccitt.h"

int zovLoadFaxPage(ZOV_STREAM *stream, ZOV_LOAD_CONTEXT *ctx, ZOV_IMAGE_HEADER *header, ZovFaxBits bits)
{
    // A row of 1728 pixels takes (1728 + 7) / 8 = 216 bytes.
    if (!header->bytesPerPlane)
        header->bytesPerPlane = (header->width + 7) / 8;
    if (int status = zovLoadBegin(ctx, header))
        return status;
    ZOV_TIFF_CONTEXT state = {};
    state.bytesPerRow = header->bytesPerPlane;
    state.rowWidth = header->width;
    state.compression
        = header->compression == ZOV_COMPRESSION_CCITT_G4 ? TiffCompression::Group4 : TiffCompression::Group3;
    state.fillOrder = bits == ZovFaxBits::LowFirst ? 2 : 1;
    // True becomes 1, the T4Options bit for two-dimensional coding.
    state.t4Options = header->compression == ZOV_COMPRESSION_CCITT_G3_2D;
    int status = zovFaxInitState(&state);
    if (!status) {
        const int64_t budget = int64_t(header->bytesPerPlane) * header->height;
        if (header->compression == ZOV_COMPRESSION_CCITT_G4)
            status = zovFaxDecodeG4(stream, ctx->lineBuffer, budget, -1, &state, ctx, 1);
        else if (header->compression == ZOV_COMPRESSION_CCITT_G3_2D)
            status = zovFaxDecodeG3TwoD(stream, ctx->lineBuffer, budget, -1, &state, ctx);
        else
            status = zovFaxDecodeG3(stream, ctx->lineBuffer, budget, -1, &state, ctx, 1);
    }
    zovFaxFreeState(&state);
    zovLoadEnd(ctx);
    return status;
}
