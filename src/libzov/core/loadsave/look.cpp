// Opens what was written before a file goes for it.
#include "libzov/core/resultlook.h"
#include "libzov/core/stream.h"
#include "libzov/core/table/formattable.h"
#include "libzov/core/zov.h"

#include <algorithm>
#include <string>

static bool isOneOf(int format, std::initializer_list<std::string_view> names)
{
    return std::find(names.begin(), names.end(), zovGetFormatName(format)) != names.end();
}

// The head of a cut file may be whole.
static bool hasItsEnd(const char *path, int format)
{
    static constexpr struct {
        std::string_view format, end;
    } ends[] = { { "jpeg", "\xFF\xD9" }, { "png", "IEND\xAE\x42\x60\x82" }, { "gif", ";" } };
    const auto known = std::find_if(
        std::begin(ends), std::end(ends), [&](const auto &row) { return row.format == zovGetFormatName(format); });
    if (known == std::end(ends))
        return true;
    const ZovStreamPtr stream = zovOpenFileForReading(path);
    std::string last(known->end.size(), '\0');
    return stream && zovSeek(stream.get(), stream->size - int64_t(last.size()))
        && zovRead(last.data(), last.size(), 1, stream.get()) == 1 && last == known->end;
}

static bool isAsWritten(const ZOV_FILEINFO &found, const ZovWrittenPicture &written)
{
    // A page has a size in points, others are filled up to whole words. A codec turns the picture as its metadata say.
    const bool sameSize = !written.width || isOneOf(written.formatIndex, { "pdf", "ps", "emf", "palm", "grob" })
        || std::minmax<int>(found.width, found.height) == std::minmax(written.width, written.height);
    return sameSize && found.imageCount == written.pages;
}

ZovLook zovLookAtResult(const char *path, const ZovWrittenPicture &written)
{
    const ZOV_FORMAT *format = zovFormatAt(written.formatIndex);
    const bool needsGhostscript = isOneOf(written.formatIndex, { "pdf", "ps" });
    // The pixels of a grid lie in a file of their own.
    if (!format || (needsGhostscript && !zovGhostscriptAvailable()) || isOneOf(written.formatIndex, { "arcib" }))
        return ZovLook::CannotTell;
    ZOV_FILEINFO found = {};
    int status;
    // These codecs may refuse later what a good head announces.
    if (isOneOf(written.formatIndex, { "heic", "avif", "jpegxl", "jp2", "jxr" })) {
        ZOV_LOAD_PARAMS params;
        zovSetDefaultLoadParams(&params);
        params.formatIndex = int16_t(written.formatIndex);
        ZovScopedBitmap picture;
        status = zovLoadBitmap(path, &picture, &params, &found);
    } else {
        status = zovGetFileInformation(path, written.formatIndex, 0, &found);
    }
    const bool opens = !status && isAsWritten(found, written) && hasItsEnd(path, found.formatIndex);
    zovFreeFileInformation(&found);
    if (opens)
        return ZovLook::Opens;
    // Files that no reader knows by their content may be whole all the same.
    return format->flags & (ZOV_FORMAT_TELLS_ALL | ZOV_FORMAT_ACCOUNTS) ? ZovLook::Broken : ZovLook::CannotTell;
}
