/*
 * Encodes a picture with the settings of a recipe and loads the written file again, so that the
 * result shows what the format has made of it. run() settles profile and transparency first, then
 * reduces the colours, puts in the edited palette, strips metadata and saves; a step that fails
 * leaves its code in `status` and ends the run. While it works, `stop` and `percent` are the link
 * to the other thread. The picture handed in is not changed: steps that write into a bitmap detach
 * it first.
 */
#include "tools/transfer/exportjob.h"

#include "core/knownformats.h"
#include "image/loadoptions.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "libzov/core/pixellayout.h"
#include "libzov/ops/zovops.h"
#include "metadata/cleaning.h"
#include "metadata/writing/metadatatarget.h"

// Indexed by ExportColorMode, so the rows must keep its order: Colors8 is 1 and finds the row with
// 8 colours. Of the TrueColor row only the pixel type is used, since its depth is chosen from the
// source.
static const struct {
    int depth;
    int colors;
    int pixelType; // for which the save options are made
} colorModes[] = {
    { ZOV_TO_BINARY, 2, ZOV_BINARY },
    { ZOV_TO_8_COLORS, 8, ZOV_COLORS },
    { ZOV_TO_16_COLORS, 16, ZOV_COLORS },
    { ZOV_TO_32_COLORS, 32, ZOV_COLORS },
    { ZOV_TO_64_COLORS, 64, ZOV_COLORS },
    { ZOV_TO_128_COLORS, 128, ZOV_COLORS },
    { ZOV_TO_256_COLORS, 256, ZOV_COLORS },
    { ZOV_TO_256_GREYS, 256, ZOV_GREY },
    { ZOV_TO_RGB, 0, ZOV_RGB },
};

static bool hasColorMode(const ZOV_BITMAP &bitmap, int mode)
{
    if (mode == BlackAndWhite)
        return bitmap.type == ZOV_BINARY;
    if (mode == Greyscale)
        return bitmap.type == ZOV_GREY;
    if (mode == TrueColor)
        return bitmap.type & ZOV_TRUE_COLOR;
    // The number must match exactly. A palette picture with 200 colours doesn't count as one with
    // 256 and is converted.
    return bitmap.type == ZOV_COLORS && bitmap.colorsUsed == colorModes[mode].colors;
}

// The dialog's list differs by mode, so a position means different things. Position 0 is no
// dithering for black and white but adaptive for a palette; position 3 is a halftone for the
// former and adaptive again for the latter. Greyscale and true colour have none.
static int ditheringAt(int mode, int position)
{
    if (mode == BlackAndWhite) {
        const int codes[] = { ZOV_DITHER_NONE, ZOV_DITHER_ORDERED, ZOV_DITHER_FLOYD_STEINBERG, ZOV_DITHER_HALFTONE_45,
            ZOV_DITHER_HALFTONE_90 };
        return position >= 0 && position < int(std::size(codes)) ? codes[position] : int(ZOV_DITHER_NONE);
    }
    if (mode > Colors256)
        return ZOV_DITHER_NONE;
    return position == 1 ? ZOV_DITHER_ORDERED : position == 2 ? ZOV_DITHER_FLOYD_STEINBERG : ZOV_DITHER_ADAPTIVE;
}

// The target stays empty when the source has that mode already.
static int applyExportColorMode(int mode, int dithering, const ZOV_BITMAP *source, ZOV_BITMAP *target)
{
    *target = {};
    // An unknown mode also leaves the picture as it is, which keeps the table index below in
    // range.
    if (mode < BlackAndWhite || mode > TrueColor || hasColorMode(*source, mode))
        return ZOV_OK;
    const int depth = mode == TrueColor ? zovTrueColorDepth(source) : colorModes[mode].depth;
    return zovChangeColorDepth(const_cast<ZOV_BITMAP *>(source), target, depth, ditheringAt(mode, dithering));
}

static void applyPaletteToZovBitmap(const BitmapPalette &palette, ZOV_BITMAP *bitmap)
{
    if (!bitmap->colorMap)
        return;
    bitmap->colorsUsed = palette.colorCount;
    bitmap->transparentIndex = palette.transparentIndex;
    std::copy(std::begin(palette.red), std::end(palette.red), bitmap->colorMap->red);
    std::copy(std::begin(palette.green), std::end(palette.green), bitmap->colorMap->green);
    std::copy(std::begin(palette.blue), std::end(palette.blue), bitmap->colorMap->blue);
}

// The mode must be a valid one, since it goes into the table unchecked. The flag is added after
// the options have filled the structure.
ZOV_SAVE_PARAMS exportParams(const ExportRecipe &recipe)
{
    ZOV_SAVE_PARAMS params;
    recipe.options.toZovSaveOptions(&params, recipe.format, colorModes[recipe.colorMode].pixelType, 0);
    params.flags |= ZOV_SAVE_KEEP_ICC;
    params.rebuildThumbnail = LoadOptions::instance()->saveSettings.JPEGRebuildThumb;
    return params;
}

static bool hasTransparentColor(const ExportRecipe &recipe)
{
    return recipe.colorMode >= Colors8 && recipe.colorMode <= Colors256
        && (recipe.format == knownFormatIndex(KnownFormat::Gif) || recipe.format == knownFormatIndex(KnownFormat::Png));
}

// With fewer colours the profile goes, and below transparent pixels hide colours that would show.
static Bitmap prepared(const Bitmap &image, const ExportRecipe &recipe)
{
    const bool keepsColors = recipe.colorMode == TrueColor;
    // A palette or grey picture loses its profile even when true colour is asked for, as its
    // pixels are converted.
    const bool keepsProfile = keepsColors && (image.type() & ZOV_TRUE_COLOR);
    const Bitmap result = keepsProfile ? image : image.toSrgb();
    // Transparency that the format can hold is kept. Otherwise 256 colours in a GIF get hard edges
    // between clear and opaque, while a JPEG, or black and white in any format, is laid on white.
    if (!result.hasAlpha() || (keepsColors && zovFormatSupportsAlpha(recipe.format)))
        return result;
    if (hasTransparentColor(recipe)) {
        Bitmap hard = result;
        // The copy shares its pixels with the source until it is detached, and the hardening works
        // in place. A null bitmap tells run() of the failure.
        hard.detach();
        return hard.isNull() || hardenTransparency(hard.zovBitmap()) ? Bitmap() : hard;
    }
    const uchar white[3] = { 255, 255, 255 };
    ZOV_BITMAP flat = {};
    return zovFlattenAlpha(result.zovBitmap(), &flat, white) ? Bitmap() : Bitmap(&flat);
}

static int exportProgressCallback(int current, int total, void *data)
{
    auto *job = static_cast<ExportJob *>(data);
    // 300 of 1200 rows give 25. The product is taken in 64 bits, since a large count times 100
    // would overflow an int. Without a total the last value stands.
    if (total > 0)
        job->percent = int(qint64(current) * 100 / total);
    return job->stop;
}

void ExportJob::run()
{
    const Bitmap image = prepared(source, recipe);
    ZOV_BITMAP reduced = {};
    status = image.isNull() ? int(ZOV_NO_MEMORY)
                            : applyExportColorMode(recipe.colorMode, recipe.dithering, image.zovBitmap(), &reduced);
    // After a stop the status may be ZOV_OK although there is no result, so `stop` has to be
    // looked at as well.
    if (status || stop)
        return;
    Bitmap written = reduced.data ? Bitmap(&reduced) : image;
    // A palette edited for 16 colours would not fit a picture that came out with 12, so the
    // numbers must agree.
    if (written.paletteData() && recipe.palette.colorCount > 0 && written.colorCount() == recipe.palette.colorCount) {
        written.detach();
        applyPaletteToZovBitmap(recipe.palette, written.zovBitmap());
    }
    if (forgetOldPixels) {
        written.detach();
        if (written.isNull()) {
            status = ZOV_NO_MEMORY;
            return;
        }
        forgetOldPixels(&written.zovBitmap()->metadata);
    }
    palette = written.palette();
    ZOV_SAVE_PARAMS params = exportParams(recipe);
    params.progress = exportProgressCallback;
    params.progressData = this;
    // Comment and metadata can be replaced in this shallow copy without touching `written`, which
    // must live until the saving is done. So must `metadata`, whose blocks the copy points to.
    ZOV_BITMAP picture = *written.zovBitmap(); // borrows its pixels
    EditedMetadata metadata(picture.metadata);
    // What has no box of its own, such as the comment, goes with the last of the others.
    if (!recipe.options.keepEXIF && !recipe.options.keepIPTC && !recipe.options.keepXMP) {
        cleanBlocks(&metadata.blocks, ZOV_CLEAN_EXIF | ZOV_CLEAN_IPTC | ZOV_CLEAN_XMP);
        picture.comment = nullptr;
    }
    picture.metadata = metadata.blocks;
    status = ZOV::save(path, platform::WriteAs::ownFile(), &picture, &params);
    // Reading back can fail too, and its code then becomes that of the job.
    if (!status && !stop)
        status = result.load(path, LoadParams(path, -1, 0), nullptr);
}
