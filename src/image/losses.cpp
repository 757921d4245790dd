/*
 * Works out what would be gone if a picture, written with given settings, took the place of its
 * file, as a set of flags. Loss::of() begins with what the file itself holds, adds what the
 * target's settings and pixel types cost, and then tries the texts and metadata blocks on a copy.
 * Formats are told apart by their names, not their indices. names() turns the set into a
 * translated list, and keepLossless() adjusts the settings with the same table by which
 * codesWithLoss() judges them.
 */
#include "image/losses.h"

#include "image/fittexts.h"
#include "libzov/core/pixellayout.h"
#include "libzov/core/storedtexts.h"

#include <QCoreApplication>

namespace {

// Gives names() a tr() with the context "Loss". Loss is a namespace and has no tr() of its own.
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(Loss)
};

// The formats that can be written with and without loss, and what makes the difference.
struct Coding {
    const char *format;
    int lossless; // quality
};

} // namespace

// The quality at which each format is lossless. codesWithLoss() tests for it and keepLossless()
// sets it, so one entry changes both.
static const Coding codings[]
    = { { "webp", -1 }, { "heic", 100 }, { "avif", 100 }, { "jpegxl", 100 }, { "jxr", 100 }, { "jp2", 100 } };
static const int tiffWithJpeg = 5, tiffWithDeflate = 4; // ZOV_SAVE_PARAMS::compression

// Null for a format without an entry. qstrcmp() accepts null pointers, so an index without a name
// simply matches nothing.
static const Coding *codingOf(int format)
{
    const auto found = std::find_if(std::begin(codings), std::end(codings),
        [&](const Coding &coding) { return !qstrcmp(coding.format, zovGetFormatName(format)); });
    return found == std::end(codings) ? nullptr : found;
}

static bool isOneOf(int format, std::initializer_list<const char *> names)
{
    return std::any_of(
        names.begin(), names.end(), [&](const char *name) { return !qstrcmp(name, zovGetFormatName(format)); });
}

static bool codesWithLoss(const ZOV_SAVE_PARAMS &target)
{
    if (isOneOf(target.formatIndex, { "tiff", "pdf" }))
        return target.compression == tiffWithJpeg;
    // Lossless quality isn't enough: a ratio or a size to reach forces loss as well, but only
    // where the quality is positive. So jp2 with quality 100 and a ratio is lossy, while webp with
    // -1 stays lossless whatever the ratio.
    if (const Coding *coding = codingOf(target.formatIndex))
        return target.quality != coding->lossless || (target.quality > 0 && (target.ratio || target.sizeTarget));
    return isOneOf(target.formatIndex, { "jpeg", "jpegli", "guetzli", "dds", "rad" });
}

// Many pictures have an alpha channel without a use for it.
static bool lacksOpacity(const ZOV_BITMAP &picture, int least)
{
    // `least` is the lowest alpha that counts. With 0, each value below 255 does; with 1, fully
    // transparent pixels are let through and only 1 to 254 count, which one transparent colour
    // can't express.
    const auto isMeant = [=](int alpha) { return alpha >= least && alpha < 255; };
    if (!(picture.type & ZOV_ANY_ALPHA)) {
        const ZOV_COLORMAP *colors = picture.colorMap;
        // Without an alpha channel, transparency can only come from the colours. If the map has
        // alpha values, they are tested like pixels; otherwise a colour is either transparent or
        // not, which matters only when `least` is 0.
        return zovHasTransparentColors(&picture)
            && (colors && colors->hasAlpha ? std::any_of(colors->alpha, colors->alpha + picture.colorsUsed, isMeant)
                                           : least == 0);
    }
    const int alpha = zovChannelsOf(picture.type).alpha;
    for (int y = 0; y < picture.height; ++y) {
        // Moves to the alpha byte of the first pixel. The steps of four below hold because types
        // with alpha take four bytes per pixel.
        const uint8_t *row = zovRow(&picture, y) + alpha;
        for (int x = 0; x < picture.width; ++x) {
            if (isMeant(row[4 * x]))
                return true;
        }
    }
    return false;
}

static bool keepsColors(const ZOV_BITMAP &picture, int format)
{
    // From the richest down to the picture's own
    for (const int type : { ZOV_RGB, ZOV_COLORS, ZOV_GREY, ZOV_BINARY }) {
        // A shallow copy: the pixels still belong to `picture`, and just the type is changed for
        // the question.
        ZOV_BITMAP stored = picture;
        stored.type = uint16_t(type);
        if (zovFormatSupportsBitmap(format, &stored))
            return true;
        // A true colour picture gets a single try, as each later type would cost it colours. A
        // grey one may be stored as RGB, with a palette or as grey, and fails only after all
        // three.
        if (type == picture.type || (picture.type & ZOV_TRUE_COLOR))
            return false;
    }
    // Reached only by a type that is none of the four and no true colour; nothing is counted as
    // lost then.
    return true;
}

// Some readers give more colours than the writer of the same format takes.
static bool keepsColors(const ZOV_FILEINFO &info, int format)
{
    ZOV_BITMAP own = {};
    own.width = info.width;
    own.height = info.height;
    own.type = info.components > 1 ? ZOV_RGB : info.bitsPerComponent == 1 ? ZOV_BINARY : ZOV_GREY;
    // One component of 4 bits gives a grey picture of 16 colours. More than 8 bits count as 256
    // colours here; the lost depth is a flag of its own in Loss::of().
    own.colorsUsed = int16_t(1 << std::clamp<int>(info.bitsPerComponent, 1, 8));
    return keepsColors(own, format);
}

uint Loss::ofPixels(const ZOV_BITMAP &picture, int format)
{
    uint losses = keepsColors(picture, format) ? 0 : uint(Colors);
    // GIF has one transparent colour, which is all that most of its sources have.
    if (zovFormatSupportsAlpha(format))
        return losses;
    if (!isOneOf(format, { "gif" }))
        return losses | (lacksOpacity(picture, 0) ? uint(Transparency) : 0);
    return losses | (lacksOpacity(picture, 1) ? uint(SoftEdges) : 0);
}

uint Loss::ofMetadata(const ZOV_BITMAP &picture, int format)
{
    // fitTexts() changes what it is given in order to fit it to the format, so it gets deep copies
    // and `picture` stays as it was.
    ZovScopedBitmap carrier;
    carrier.comment = zovStrDup(picture.comment);
    carrier.metadata = zovCopyMetadataBlocks(picture.metadata);
    carrier.xDpi = picture.xDpi;
    carrier.yDpi = picture.yDpi;
    return fitTexts(&carrier, format);
}

uint Loss::guardedIn(const ZovFileInfo &file)
{
    const ZOV_FILEINFO &info = file.info;
    const bool hasPages = info.imageCount > 1 || (info.flags & ZOV_INFO_FRAMES_UNCOUNTED);
    // Unknown is the default: it goes away only if the reader gave a valid result and stated that
    // the file holds no more.
    return (hasPages ? uint(Pages) : 0) | (info.holds & ZOV_HOLDS_LAYERS ? uint(Layers) : 0)
        | (info.flags & ZOV_INFO_DAMAGED ? uint(Damaged) : 0)
        | (file.isValid() && (info.holds & ZOV_HOLDS_NO_MORE) ? 0 : uint(Unknown));
}

uint Loss::of(const ZovFileInfo &file, const ZOV_BITMAP *picture, const ZOV_SAVE_PARAMS &target)
{
    // Only the rendering is known of a file that the library did not read.
    if (!file.isValid())
        return Document | Unknown;
    const ZOV_FILEINFO &info = file.info;
    // Each row stands alone, so several can apply at once. Depth counts as lost while there is no
    // picture yet, and afterwards if the loaded one has no more than 8 bits per component.
    const struct {
        bool isLost;
        Flag flag;
    } kinds[] = {
        { (info.holds & ZOV_HOLDS_RAW) != 0, RawData },
        { (info.holds & ZOV_HOLDS_DOCUMENT) != 0, Document },
        { (info.holds & ZOV_HOLDS_PICTURES) != 0, Pictures },
        { (info.holds & ZOV_HOLDS_CHANNELS) != 0, Channels },
        { (info.holds & ZOV_HOLDS_DATA) != 0, SomeMetadata },
        { (info.holds & ZOV_HOLDS_TIMES) != 0, Times },
        { info.bitsPerComponent > 8 && !(picture && picture->bitsPerComponent > 8), Depth },
        { info.colorModel != ZOV_MODEL_RGB && info.colorModel != ZOV_MODEL_YCBCR, ColorModel },
        { codesWithLoss(target), Quality },
    };
    const int format = target.formatIndex;
    uint losses = guardedIn(file);
    for (const auto &kind : kinds)
        losses |= kind.isLost ? uint(kind.flag) : 0;
    // Stands in for the picture before it is loaded. It borrows the pointers of `info` and must
    // not be freed.
    ZOV_BITMAP stored = {};
    stored.comment = info.comment;
    stored.metadata = info.metadata;
    stored.xDpi = info.xDpi;
    stored.yDpi = info.yDpi;
    const ZOV_BITMAP &written = picture ? *picture : stored;
    // Paths survive only if both hold: the metadata to be written still have them, and the format
    // has room for the Photoshop block that carries them.
    if ((info.holds & ZOV_HOLDS_PATHS)
        && !(zovHasPaths(written.metadata) && zovFormatStores(format, ZOV_BLOCK_PHOTOSHOP)))
        losses |= Paths;
    losses |= picture ? ofPixels(*picture, format) : keepsColors(info, format) ? 0 : uint(Colors);
    return losses | ofMetadata(written, format);
}

QString Loss::names(uint losses)
{
    // The order of the rows is the order in the sentence. The table is built in each call, so the
    // texts follow the current language. With Pages lost, Times has an empty name and is left out
    // below, since the frames go along with their timing.
    const struct {
        uint flag;
        QString name;
    } texts[] = {
        { RawData, Texts::tr("the camera's raw data") },
        { Document, Texts::tr("the document that the picture shows") },
        { Layers, Texts::tr("layers or paths") },
        { Pages, Texts::tr("further pages or frames") },
        { Times, losses & Pages ? QString() : Texts::tr("how long each frame is shown") },
        { Pictures,
            Texts::tr("further pictures (an HDR gain map, a depth map, a stereo pair, thermal data, a film or smaller "
                      "versions)") },
        { Channels, Texts::tr("additional channels or inks") },
        { Depth, Texts::tr("more than 8 bits per channel") },
        { ColorModel, Texts::tr("colors other than RGB") },
        { Colors, Texts::tr("some colors") },
        { Transparency, Texts::tr("transparency") },
        { SoftEdges, Texts::tr("soft edges") },
        { Quality, Texts::tr("some quality") },
        { Comment, Texts::tr("the comment") },
        { SomeMetadata, Texts::tr("some metadata") },
        { AllMetadata, Texts::tr("all metadata") },
        { CameraNotes, Texts::tr("the camera's own notes") },
        { Thumbnail, Texts::tr("the thumbnail") },
        { Resolution, Texts::tr("the resolution") },
        { Paths, Texts::tr("clipping paths") },
        { Damaged, Texts::tr("what can't be read of the damaged picture") },
        { Unknown, Texts::tr("parts that only other programs know") },
    };
    QStringList names;
    for (const auto &text : texts) {
        if ((losses & text.flag) && !text.name.isEmpty())
            names.append(text.name);
    }
    return names.join(", ");
}

void Loss::keepLossless(const ZovFileInfo &file, ZOV_SAVE_PARAMS *target)
{
    // Leaves the settings alone if nothing is known of the file, if the format changes, or if the
    // file was coded with loss already and has nothing lossless to keep.
    if (!file.isValid() || file.info.formatIndex != target->formatIndex || (file.info.holds & ZOV_CODED_WITH_LOSS))
        return;
    if (isOneOf(target->formatIndex, { "tiff", "pdf" }) && codesWithLoss(*target)) {
        target->compression = tiffWithDeflate;
    } else if (const Coding *coding = codingOf(target->formatIndex)) {
        // All three have to be set: with quality 100, a remaining ratio or size target would still
        // make codesWithLoss() true.
        target->quality = int16_t(coding->lossless);
        target->ratio = 0;
        target->sizeTarget = 0;
    }
}
