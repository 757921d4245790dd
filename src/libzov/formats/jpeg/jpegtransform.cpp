// Lossless turning, cropping and cleaning of JPEG files, with their metadata kept in step.
#include "libzov/core/storedtexts.h"
#include "libzov/formats/jpeg/jpegcodec.h"
#include "libzov/formats/jpeg/jpegrecode.h"
#include "libzov/formats/jpeg/pictureindex.h"
#include "libzov/metadata/exifblock.h"

#include <algorithm>
#include <cstring>

// Transposing comes before mirroring, so a quarter turn to the right is a transpose and a mirrorX:
// the top left pixel stays in its corner, then goes to the top right. A code that no list names,
// such as ZOV_JPEG_UPRIGHT, gives a geometry that changes nothing.
static JpegGeometry geometryOf(int code)
{
    JpegGeometry geometry;
    const auto isOneOf = [code](std::initializer_list<int> codes) {
        return std::find(codes.begin(), codes.end(), code) != codes.end();
    };
    geometry.transpose = isOneOf({ ZOV_JPEG_ROTATE_90, ZOV_JPEG_ROTATE_270, ZOV_JPEG_TRANSPOSE, ZOV_JPEG_TRANSVERSE });
    geometry.mirrorX
        = isOneOf({ ZOV_JPEG_ROTATE_90, ZOV_JPEG_ROTATE_180, ZOV_JPEG_FLIP_HORIZONTAL, ZOV_JPEG_TRANSVERSE });
    geometry.mirrorY
        = isOneOf({ ZOV_JPEG_ROTATE_270, ZOV_JPEG_ROTATE_180, ZOV_JPEG_FLIP_VERTICAL, ZOV_JPEG_TRANSVERSE });
    return geometry;
}

// The one transform that makes a picture of this orientation upright and then turns it right.
static int uprightAndTurned(int orientation, int quarterTurns)
{
    // Each row is a cycle in which one step is a further quarter turn to the right, the second row
    // for mirrored pictures. Orientation 6 needs ZOV_JPEG_ROTATE_90; with one more quarter turn
    // the next column gives ZOV_JPEG_ROTATE_180.
    static const struct {
        int orientation, code;
    } turns[2][4] = {
        { { 1, ZOV_JPEG_NONE }, { 6, ZOV_JPEG_ROTATE_90 }, { 3, ZOV_JPEG_ROTATE_180 }, { 8, ZOV_JPEG_ROTATE_270 } },
        { { 5, ZOV_JPEG_TRANSPOSE }, { 2, ZOV_JPEG_FLIP_HORIZONTAL }, { 7, ZOV_JPEG_TRANSVERSE },
            { 4, ZOV_JPEG_FLIP_VERTICAL } },
    };
    for (const auto &cycle : turns) {
        for (int i = 0; i < 4; i++) {
            if (cycle[i].orientation == orientation)
                return cycle[(i + quarterTurns) % 4].code;
        }
    }
    // An orientation outside 1 to 8 counts as upright. Here the number of turns is an index
    // without a modulo, so it must be 0 to 3.
    return turns[0][quarterTurns].code;
}

// The same for a picture that is then mirrored as it is shown.
static int uprightAndFlipped(int orientation, int flip)
{
    // Mirrors are the last step of a geometry, so a flip of the upright picture just toggles one.
    // Orientation 6 gives transpose and mirrorX; flipped horizontally, only the transpose is left,
    // which is ZOV_JPEG_TRANSPOSE.
    JpegGeometry wanted = geometryOf(uprightAndTurned(orientation, 0));
    bool &mirror = flip == ZOV_JPEG_FLIP_HORIZONTAL ? wanted.mirrorX : wanted.mirrorY;
    mirror = !mirror;
    int code = ZOV_JPEG_NONE;
    const auto isWanted = [&](const JpegGeometry &geometry) {
        return geometry.transpose == wanted.transpose && geometry.mirrorX == wanted.mirrorX
            && geometry.mirrorY == wanted.mirrorY;
    };
    // ZOV_JPEG_UPRIGHT is passed over because geometryOf can't tell it from ZOV_JPEG_NONE. The
    // search ends at ZOV_JPEG_TRANSPOSE, the last code.
    while (code < ZOV_JPEG_TRANSPOSE && (code == ZOV_JPEG_UPRIGHT || !isWanted(geometryOf(code))))
        ++code;
    return code;
}

// Answers the transform that is really to be done.
static int takeOrientation(ZOV_JPEG_SECTION *section, int code, int flags)
{
    int orientation = 1;
    // The tag is read only when it is also reset. Without a reset the orientation stays 1, and
    // folding then gives back the code that was asked for.
    const bool reset = code == ZOV_JPEG_UPRIGHT || (flags & ZOV_JPEG_RESET_ORIENTATION);
    if (section && reset) {
        ZOV_METADATA_BLOCK exif = exifListOver(section->payload);
        zovExifGetOrientation(&exif, &orientation);
        zovExifSetOrientation(&exif, 1);
    }
    if (code == ZOV_JPEG_UPRIGHT)
        return uprightAndTurned(orientation, 0);
    // The code itself is passed as the number of quarter turns, so the constants of the three
    // rotations have to stay 1, 2 and 3.
    if (code >= ZOV_JPEG_ROTATE_90 && code <= ZOV_JPEG_ROTATE_270 && (flags & ZOV_JPEG_FOLD_ORIENTATION))
        return uprightAndTurned(orientation, code);
    if ((code == ZOV_JPEG_FLIP_VERTICAL || code == ZOV_JPEG_FLIP_HORIZONTAL) && (flags & ZOV_JPEG_FOLD_ORIENTATION))
        return uprightAndFlipped(orientation, code);
    return code < ZOV_JPEG_NONE || code > ZOV_JPEG_TRANSPOSE ? int(ZOV_JPEG_NONE) : code;
}

// Keeps the metadata of the list and gives it the recoded picture, which must outlive it.
static bool replacePicture(ZOV_JPEG_SECTIONS *list, const JpegGeometry &geometry, JpegRecoded *picture)
{
    if (!zovJpegRecode(list->original, geometry, picture))
        return false;
    auto &entries = list->entries;
    // The recoded picture brings its own tables and headers, so the old ones must go or they would
    // stand there twice. This moves entries, and pointers to sections have to be looked up again
    // afterwards.
    entries.erase(
        std::remove_if(entries.begin(), entries.end(), [](auto &entry) { return !entry.isMetadata(); }), entries.end());
    entries.insert(entries.end(), picture->tables.begin(), picture->tables.end());
    list->rest = { picture->scan, picture->trailer };
    return true;
}

static void resetThumbnailOrientation(std::vector<uint8_t> &exif)
{
    ZOV_EXIF_THUMBNAIL place;
    // The thumbnail can have an orientation of its own. It is overwritten where it stands, in the
    // byte order of the block, so the payload keeps its size.
    if (zovExifScanThumbnail(exif.data(), int(exif.size()), &place) && place.orientationLocation)
        tiffStore(&exif[place.orientationLocation - exif.data()], 2, place.bigEndian, 1);
}

// Empty when that can't be done.
static std::vector<uint8_t> transformedPicture(JpegBytes source, int code)
{
    ZOV_JPEG_SECTIONS sections;
    JpegRecoded picture;
    JpegGeometry geometry = geometryOf(code);
    // Set whatever the caller's flags say; this serves thumbnails and the pictures behind the
    // first.
    geometry.trim = true;
    if (zovJpegReadSections(source, &sections) || !replacePicture(&sections, geometry, &picture))
        return {};
    std::vector<uint8_t> bytes = zovJpegJoinSections(sections);
    // What followed the source picture is left behind.
    bytes.insert(bytes.end(), picture.scan.data, picture.scan.data + picture.scan.size);
    return bytes;
}

// Whether a turn without loss would cut off a part of the picture.
static bool wouldTrim(const jpeg_decompress_struct &info, const JpegGeometry &geometry)
{
    // A picture with one component is coded in units of 8 x 8, whatever sampling factors it
    // states.
    const bool lone = info.num_components == 1;
    const int unitWidth = DCTSIZE * (lone ? 1 : info.max_h_samp_factor);
    const int unitHeight = DCTSIZE * (lone ? 1 : info.max_v_samp_factor);
    // Units are counted from the top left, so a partial one may stand only at the right or bottom,
    // and mirroring would bring it to the front. After a transpose the mirrors act on the other
    // side of the source. 160 x 120 in units of 16 leaves 8 rows over: ZOV_JPEG_ROTATE_90 would
    // cut them off, ZOV_JPEG_ROTATE_270 would not.
    const bool fromRight = geometry.transpose ? geometry.mirrorY : geometry.mirrorX;
    const bool fromBelow = geometry.transpose ? geometry.mirrorX : geometry.mirrorY;
    return (fromRight && info.image_width % unitWidth) || (fromBelow && info.image_height % unitHeight);
}

static ZovBuffer turnedRows(const ZovBuffer &rows, int width, int height, int components, const JpegGeometry &geometry)
{
    ZovBuffer turned;
    if (!turned.allocate(uint64_t(width) * height * components))
        return turned;
    const int newWidth = geometry.transpose ? height : width, newHeight = geometry.transpose ? width : height;
    uint8_t *target = turned.data();
    for (int y = 0; y < newHeight; y++) {
        for (int x = 0; x < newWidth; x++, target += components) {
            // Goes from each target pixel back to its source, so the mirrors are undone before the
            // transpose. For 3 x 2 pixels and ZOV_JPEG_ROTATE_90, the target's first pixel has
            // fromX 1 and fromY 0, which is pixel 1 * 3 + 0 = 3, the lower left one.
            const int fromX = geometry.mirrorX ? newWidth - 1 - x : x, fromY = geometry.mirrorY ? newHeight - 1 - y : y;
            const size_t pixel = geometry.transpose ? size_t(fromX) * width + fromY : size_t(fromY) * width + fromX;
            std::copy_n(rows.data() + pixel * components, components, target);
        }
    }
    return turned;
}

// Thumbnails of 160 x 120 or 160 x 107 pixels end within a unit of 16 rows. A turn without loss would cut it off, so
// these are coded anew, with their own quantizers. Empty for one that can be turned without loss, or not at all.
static std::vector<uint8_t> recodedThumbnail(JpegBytes source, const JpegGeometry &geometry)
{
    const unsigned largestSide = 4096;
    ZovJpegWatch watch;
    ZovJpegDecoder decoder;
    jpeg_decompress_struct &in = decoder.info;
    const bool isJpeg = decoder.run([&] {
        jpeg_mem_src(&in, source.data, source.size);
        jpeg_read_header(&in, TRUE);
        in.progress = &watch;
        // Rows stay in the colour space of the file and go to the encoder in the same one, which
        // spares them the rounding of two conversions. It has to follow jpeg_read_header, which
        // sets a default here.
        in.out_color_space = in.jpeg_color_space;
    });
    if (!isJpeg || std::max(in.image_width, in.image_height) > largestSide || !wouldTrim(in, geometry))
        return {};
    const int width = int(in.image_width), height = int(in.image_height), components = in.num_components;
    ZovBuffer rows;
    if (!rows.allocate(uint64_t(width) * height * components))
        return {};
    const bool decoded = decoder.run([&] {
        jpeg_start_decompress(&in);
        zovJpegReadRows(&in, rows.data(), ptrdiff_t(width) * components, height);
    });
    // A picture with gaps isn't coded anew, as that would make the gaps look like genuine content.
    if (!decoded || decoder.errors.dataMissing)
        return {};
    // A damaged one may lack a colour and its quantizers, and the encoder would divide by zeros.
    const auto isUsable = [](const JQUANT_TBL *table) {
        return table
            && std::find(std::begin(table->quantval), std::end(table->quantval), 0) == std::end(table->quantval);
    };
    for (int i = 0; i < std::min(components, 2); i++) {
        if (!isUsable(in.comp_info[i].quant_table))
            return {};
    }
    const ZovBuffer turned = turnedRows(rows, width, height, components, geometry);
    if (!turned.data())
        return {};

    ZovJpegMemoryTarget target;
    ZovJpegEncoder encoder;
    jpeg_compress_struct &out = encoder.info;
    const bool coded = encoder.run([&] {
        out.dest = &target;
        out.image_width = geometry.transpose ? height : width;
        out.image_height = geometry.transpose ? width : height;
        out.input_components = components;
        out.in_color_space = in.jpeg_color_space;
        jpeg_set_defaults(&out);
        // Has to follow jpeg_set_defaults, which sets up the tables that are overwritten here. For
        // YCbCr it gives both colour components table 1, so the second component's quantizers
        // serve for the third as well.
        for (int i = 0; i < std::min(components, 2); i++)
            *out.quant_tbl_ptrs[i] = *in.comp_info[i].quant_table;
        out.write_JFIF_header = FALSE;
        jpeg_start_compress(&out, FALSE);
        while (out.next_scanline < out.image_height) {
            JSAMPROW row = turned.data() + size_t(out.next_scanline) * out.image_width * components;
            jpeg_write_scanlines(&out, &row, 1);
        }
        jpeg_finish_compress(&out);
    });
    return coded ? target.bytes : std::vector<uint8_t>();
}

// Coding anew is tried first, since it answers only where a lossless turn would cut something off.
// If neither way gives a picture, the old thumbnail stays.
void zovJpegTransformThumbnail(std::vector<uint8_t> &exif, int code)
{
    int offset, length;
    if (!zovExifFindThumbnail(exif.data(), int(exif.size()), &offset, &length))
        return;
    const JpegBytes source = { &exif[offset], size_t(length) };
    std::vector<uint8_t> bytes = recodedThumbnail(source, geometryOf(code));
    if (bytes.empty())
        bytes = transformedPicture(source, code);
    if (bytes.size() > size_t(length)) {
        exifReplaceThumbnail(exif, bytes.data(), bytes.size());
    } else if (!bytes.empty()) {
        // Filled up with zeros to the old length, so nothing else in the EXIF block has to move: a
        // thumbnail of 5000 bytes that becomes 4800 gets 200 zeros behind it. Only a longer one
        // goes through exifReplaceThumbnail.
        bytes.resize(length);
        std::copy(bytes.begin(), bytes.end(), &exif[offset]);
    }
}

static bool hasOnlyPreviews(const ZOV_JPEG_SECTION &index)
{
    constexpr size_t signatureSize = 4;
    const std::vector<JpegIndexedPicture> pictures
        = readJpegPictureIndex({ index.payload.data() + signatureSize, index.payload.size() - signatureSize });
    // An entry without a place is the first picture and doesn't count. An index that lists no
    // further picture passes as well.
    return std::all_of(pictures.begin(), pictures.end(),
        [](const JpegIndexedPicture &picture) { return !picture.offset || picture.isPreview(); });
}

static void dropFurtherPictures(ZOV_JPEG_SECTIONS *list, std::vector<uint8_t> *trailer)
{
    // The list must have an index, which holds where this is called: zovJpegChangeFurtherPictures
    // fails only with one. It goes together with the pictures, as its places would point to
    // nothing.
    list->entries.erase(list->entries.begin() + (list->findPictureIndex() - list->entries.data()));
    trailer->clear();
}

// What follows the first picture, changed like it. False when that would lose a picture.
static bool transformTrailer(
    ZOV_JPEG_SECTIONS *list, JpegBytes trailer, int code, bool crops, int flags, std::vector<uint8_t> *result)
{
    const auto transform = [=](JpegBytes source) {
        // A crop is given for the first picture only. The empty answer makes
        // zovJpegChangeFurtherPictures fail at the first further picture, which leads to the
        // choice between refusing and dropping.
        std::vector<uint8_t> bytes = crops ? std::vector<uint8_t>() : transformedPicture(source, code);
        if (bytes.empty())
            return bytes;
        ZOV_JPEG_SECTIONS sections;
        ZOV_JPEG_SECTION *section
            = zovJpegReadSections({ bytes.data(), bytes.size() }, &sections) ? nullptr : sections.findExif();
        if (!section || !(flags & ZOV_JPEG_RESET_ORIENTATION))
            return bytes;
        ZOV_METADATA_BLOCK exif = exifListOver(section->payload);
        zovExifSetOrientation(&exif, 1);
        std::vector<uint8_t> upright = zovJpegJoinSections(sections);
        // The rest points into `bytes`, so a new vector is filled while that one is still alive.
        upright.insert(upright.end(), sections.rest[0].data, sections.rest[0].data + sections.rest[0].size);
        return upright;
    };
    // Without a change the trailer is taken over as it is, and its growth stays 0 for the index.
    if (code == ZOV_JPEG_NONE && !crops)
        result->assign(trailer.data, trailer.data + trailer.size);
    else if (!zovJpegChangeFurtherPictures(list, trailer, true, transform, result)) {
        if (!(flags & ZOV_JPEG_DROP_PICTURES) && !hasOnlyPreviews(*list->findPictureIndex()))
            return false;
        dropFurtherPictures(list, result);
    }
    return true;
}

// Answers 1 or 0. The target is opened only by the write at the end, so any earlier failure leaves
// it untouched.
int zovJpegLosslessTransform(const char *source, const char *target, unsigned x, unsigned y, unsigned width,
    unsigned height, int code, int flags)
try {
    ZOV_JPEG_SECTIONS list;
    if (zovJpegOpenSections(source, &list))
        return 0;
    // The orientation is taken out first, because it decides the geometry for everything that
    // follows.
    const int transform = takeOrientation(list.findExif(), code, flags);
    JpegGeometry geometry = geometryOf(transform);
    geometry.trim = flags & ZOV_JPEG_TRIM;
    geometry.cropX = x;
    geometry.cropY = y;
    geometry.cropWidth = width;
    geometry.cropHeight = height;
    // Both hold bytes that list.rest points to, so they have to live until the file is written.
    JpegRecoded picture;
    std::vector<uint8_t> trailer;
    if (!replacePicture(&list, geometry, &picture)
        || !transformTrailer(&list, picture.trailer, transform, width && height, flags, &trailer))
        return 0;
    list.rest = { picture.scan, { trailer.data(), trailer.size() } };

    // Looked up only now, as replacing the picture and dropping the index move the entries.
    ZOV_JPEG_SECTION *section = list.findExif();
    if (section && transform != ZOV_JPEG_NONE) {
        ZOV_METADATA_BLOCK exif = exifListOver(section->payload);
        // The size is entered before the thumbnail is turned, since a longer thumbnail can change
        // the payload under `exif`.
        zovExifSetImageSize(&exif, picture.width, picture.height);
        zovJpegTransformThumbnail(section->payload, transform);
    }
    // Asks for `code`, not `transform`: ZOV_JPEG_UPRIGHT on a picture that is already upright
    // turns nothing, yet its thumbnail may still state another orientation.
    if (section && code != ZOV_JPEG_NONE)
        resetThumbnailOrientation(section->payload);
    if (section && width && height) {
        ZOV_METADATA_BLOCK exif = exifListOver(section->payload);
        zovForgetMakerPreviews(&exif);
    }
    if (width && height)
        zovJpegForgetThumbnails(&list);
    return zovJpegWriteSections(&list, target) == 0;
} catch (const std::bad_alloc &) {
    return 0;
}

int zovJpegTransform(const char *source, const char *target, int code, int flags)
{
    return zovJpegLosslessTransform(source, target, 0, 0, 0, 0, code, flags);
}

int zovJpegTransformInPlace(const char *path, int code, int flags)
{
    // With the same path on both sides, zovJpegWriteSections puts the result in the place of the
    // file that was opened.
    return zovJpegTransform(path, path, code, flags);
}

// Adobe's segment is part of the picture unless it only confirms what readers assume anyway.
static bool decidesColours(const ZOV_JPEG_SECTION &section)
{
    const size_t transformField = 11;
    const int yCbCr = 1;
    // Any other value has to survive cleaning, or readers could take an RGB or CMYK picture for
    // the usual YCbCr and show false colours.
    return section.is(JpegApp14, "Adobe") && section.payload.size() > transformField
        && section.payload[transformField] != yCbCr;
}

static bool isCleanedAway(const ZOV_JPEG_SECTION &section, int flags)
{
    // These stay whatever the flags say. The index must match the pictures behind the first, so it
    // is taken out elsewhere, where their fate is decided.
    if (!section.isMetadata() || decidesColours(section) || section.isPictureIndex())
        return false;
    // A comparison of the whole value, not a test of bits: only this exact setting also takes out
    // JpegApp0.
    if (flags == ZOV_CLEAN_EVERYTHING)
        return true;
    switch (section.marker) {
    case JpegComment:
        return flags & ZOV_CLEAN_COMMENT;
    case JpegApp0:
        return false;
    case JpegApp1:
        if (section.isExif())
            return flags & ZOV_CLEAN_EXIF;
        // An APP1 segment that is neither EXIF nor starts like XMP goes only when both kinds are
        // to be cleaned.
        return (flags & ZOV_CLEAN_XMP) && (section.is(JpegApp1, "http:") || (flags & ZOV_CLEAN_EXIF));
    case JpegApp2:
        return flags & ZOV_CLEAN_ICC;
    case JpegApp13:
        return flags & ZOV_CLEAN_IPTC;
    }
    return flags & ZOV_CLEAN_OTHER;
}

// The scans up to and with the end-of-image marker, without the cleaned segments between them.
static std::vector<JpegBytes> cleanScans(JpegBytes scans, int flags)
{
    std::vector<JpegBytes> parts;
    const uint8_t *start = scans.data, *at = start, *end = start + scans.size;
    // Walks from one FF to the next. If no end marker turns up, everything up to the end of the
    // data counts as scan.
    while ((at = static_cast<const uint8_t *>(memchr(at, 0xFF, end - at))) && end - at >= 2) {
        const int marker = at[1];
        if (marker == JpegEoi) {
            end = at + 2;
            break;
        }
        // The whole segment with its marker: a stated length of 16 makes 18 bytes. Below 4 the
        // length field wouldn't even hold itself.
        const size_t length = end - at >= 4 ? 2 + tiffLoad(at + 2, 2, true) : 0;
        const bool hasLength = marker >= JpegSof0 && marker != 0xFF && (marker < JpegRst0 || marker > JpegSoi);
        // Escaped FF bytes, restart markers and impossible lengths count as picture data, and the
        // search goes on one byte further.
        if (!hasLength || length < 4 || length > size_t(end - at)) {
            at++;
            continue;
        }
        if (isCleanedAway({ marker, { at + 4, at + length } }, flags)) {
            parts.push_back({ start, size_t(at - start) });
            start = at + length;
        }
        at += length;
    }
    // Added even when empty, so the answer has at least one part and its last one ends where the
    // picture ends.
    parts.push_back({ start, size_t(end - start) });
    return parts;
}

// Leaves the list with the first picture only. `picture` holds its bytes, and then the trailer.
static int cleanFirstPicture(ZOV_JPEG_SECTIONS *list, JpegRecoded *picture, int flags, ZovBlockChange changeXmp)
{
    if (!(flags & ZOV_CLEAN_OPTIMIZE)) {
        list->rest = cleanScans(list->rest[0], flags);
        // The last part ends behind the end-of-image marker, so the trailer is all that lies
        // between there and the end of the file.
        const JpegBytes &last = list->rest.back();
        const uint8_t *end = list->original.data + list->original.size;
        picture->trailer = { last.data + last.size, size_t(end - last.data) - last.size };
    } else if (replacePicture(list, {}, picture))
        list->rest = { picture->scan };
    else
        return ZOV_CORRUPT;
    // Only full cleaning gives up the index, and only if nothing but previews goes with it.
    // Without an index, zovJpegChangeFurtherPictures keeps or drops the trailer as a whole.
    if (const ZOV_JPEG_SECTION *index = flags == ZOV_CLEAN_EVERYTHING ? list->findPictureIndex() : nullptr;
        index && hasOnlyPreviews(*index))
        list->entries.erase(list->entries.begin() + (index - list->entries.data()));

    auto &entries = list->entries;
    int orientation = 1;
    char interopIndex[4] = {};
    // Read before anything is removed, since the segment that tells these two things may itself be
    // cleaned away.
    if (ZOV_JPEG_SECTION *exif = list->findExif()) {
        const ZOV_METADATA_BLOCK block = exifListOver(exif->payload);
        zovExifGetOrientation(&block, &orientation);
        zovExifGetInteropIndex(&block, interopIndex);
    }
    // A value out of range would otherwise be written into the new block.
    if (orientation < 1 || orientation > 8)
        orientation = 1;
    // Cameras set to Adobe RGB embed no profile, but say so there.
    const bool adobeRgb = !strcmp(interopIndex, "R03")
        && std::none_of(entries.begin(), entries.end(), [](auto &entry) { return entry.is(JpegApp2, "ICC_PROFILE"); });
    entries.erase(
        std::remove_if(entries.begin(), entries.end(), [flags](auto &entry) { return isCleanedAway(entry, flags); }),
        entries.end());
    // Orientation and colour space belong to the picture, which would lie on its side or turn dull.
    if ((orientation > 1 || adobeRgb) && !list->findExif() && !list->addExif(orientation, adobeRgb))
        return ZOV_NO_MEMORY;
    const int stripped
        = (flags & ZOV_CLEAN_GPS ? ZOV_STRIP_GPS : 0) | (flags & ZOV_CLEAN_THUMBNAIL ? ZOV_STRIP_THUMBNAIL : 0);
    for (ZOV_JPEG_SECTION &entry : entries) {
        if (!entry.isExif())
            continue;
        ZOV_METADATA_BLOCK exif = exifListOver(entry.payload);
        zovExifStrip(&exif, stripped);
        // Stripping can shorten the block, so the payload is cut to what is left.
        entry.payload.resize(exif.size);
    }
    // Content credentials repeat the position. It can't be taken out of them, and they vouch for the former file.
    if (flags & (ZOV_CLEAN_EXIF | ZOV_CLEAN_GPS))
        zovJpegForgetCredentials(list, "GPSL");
    return !changeXmp || zovJpegChangeXmp(list, changeXmp) ? ZOV_OK : ZOV_CORRUPT;
}

// Without them a gain map means nothing.
static bool isGainMapSettings(const ZOV_JPEG_SECTION &section)
{
    const std::string_view text(reinterpret_cast<const char *>(section.payload.data()), section.payload.size());
    const auto names = { "hdrgm:", "HDRGainMap", "urn:iso:std:iso:ts:21496" };
    return (section.marker == JpegApp1 || section.marker == JpegApp2)
        && std::any_of(names.begin(), names.end(), [&](const char *name) { return text.find(name) != text.npos; });
}

static std::vector<uint8_t> cleanedFurtherPicture(JpegBytes source, int flags, ZovBlockChange changeXmp)
{
    ZOV_JPEG_SECTIONS list;
    JpegRecoded picture;
    if (zovJpegReadSections(source, &list))
        return {};
    // Only settings that cleaning would remove are set aside, so putting them back afterwards
    // doubles none.
    std::vector<ZOV_JPEG_SECTION> settings;
    std::copy_if(list.entries.begin(), list.entries.end(), std::back_inserter(settings),
        [flags](auto &entry) { return isGainMapSettings(entry) && isCleanedAway(entry, flags); });
    if (cleanFirstPicture(&list, &picture, flags, changeXmp))
        return {};
    list.entries.insert(list.entries.begin(), settings.begin(), settings.end());
    // Everything is copied into one vector, since `list` and `picture` end with this call. The
    // trailer of this picture isn't taken along.
    std::vector<uint8_t> bytes = zovJpegJoinSections(list);
    for (const JpegBytes &part : list.rest)
        bytes.insert(bytes.end(), part.data, part.data + part.size);
    return bytes;
}

int zovJpegCleanFile(const char *source, const char *target, int flags, ZovBlockChange changeXmp)
try {
    ZOV_JPEG_SECTIONS list;
    JpegRecoded picture;
    if (zovJpegOpenSections(source, &list) || cleanFirstPicture(&list, &picture, flags, changeXmp))
        return 0;
    // The pictures behind the first have metadata of their own. A film tells place and time too.
    const bool keepsFilm = !(flags & (ZOV_CLEAN_EXIF | ZOV_CLEAN_XMP | ZOV_CLEAN_GPS));
    std::vector<uint8_t> trailer;
    // Pictures that can't be cleaned are dropped together with the index rather than kept with
    // their metadata. Turning, in contrast, refuses unless they are previews or the caller allows
    // the loss.
    if (!zovJpegChangeFurtherPictures(
            &list, picture.trailer, keepsFilm,
            [=](JpegBytes bytes) { return cleanedFurtherPicture(bytes, flags, changeXmp); }, &trailer))
        dropFurtherPictures(&list, &trailer);
    // Comes last, behind the scans. When everything was dropped it is empty, and the write passes
    // over it.
    list.rest.push_back({ trailer.data(), trailer.size() });
    return zovJpegWriteSections(&list, target) == 0;
} catch (const std::bad_alloc &) {
    return 0;
}

int zovJpegCleanInPlace(const char *path, int flags, ZovBlockChange changeXmp)
{
    return zovJpegCleanFile(path, path, flags, changeXmp);
}
