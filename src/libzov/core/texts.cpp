#include "libzov/core/resultlook.h"
#include "libzov/core/savefile.h"
#include "libzov/core/zov.h"

#include <cstdio>
#include <cstring>
#include <iterator>

char *zovStrDup(const char *text)
{
    return text ? strdup(text) : nullptr;
}

int zovStrICmp(const char *a, const char *b)
{
    const auto lower = [](unsigned char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; };
    for (; *a && lower(*a) == lower(*b); ++a, ++b) {}
    return lower(*a) - lower(*b);
}

const char *zovGetStatusText(int status)
{
    switch (status) {
    case ZOV_NO_SUCH_FORMAT:
        return "no such format";
    case ZOV_OK:
        return "success";
    case ZOV_NO_MEMORY:
        return "out of memory";
    case ZOV_NOT_THIS_FORMAT:
        return "unknown format";
    case ZOV_CANNOT_OPEN:
        return "cannot open the file";
    case ZOV_READ_ERROR:
        return "the data end early";
    case ZOV_CANNOT_CREATE:
        return "cannot create the file";
    case ZOV_WRITE_ERROR:
        return "write error";
    case ZOV_TYPE_NOT_WRITABLE:
        return "the format does not take pictures of this kind or size";
    case ZOV_NO_WRITER:
        return "no writer for the format";
    case ZOV_BAD_DATA:
        return "this variant of the format cannot be read";
    case ZOV_CORRUPT:
        return "corrupt file";
    case ZOV_CODEC_FAILED:
        return "the codec failed";
    case ZOV_NAME_TAKEN:
        return "another file has the name";
    case ZOV_RESULT_UNREADABLE:
        return "the written file does not open";
    case ZOV_ABORTED:
        return "stopped";
    case ZOV_BAD_ARGUMENT:
        return "bad argument";
    case ZOV_TYPE_NOT_SUPPORTED:
        return "the operation does not take this pixel type";
    default:
        return "unknown error";
    }
}

const char *zovGetColorModelName(int colorModel)
{
    static const char *const names[] = {
        "RGB",
        "RGB",
        "CMY",
        "CMYK",
        "YCbCr",
        "YUV16",
        "CIE Lab",
        "CIE Log2(L) (u',v')",
        "CIE Log2(L)",
    };
    return names[size_t(colorModel) < std::size(names) ? colorModel : 0];
}

void zovCopyCompressionName(char *buffer, int size, int compression, const char *readerText)
{
    static const char *const names[] = {
        "Uncompressed",
        "RLE",
        "LZW",
        "JPEG",
        "ZIP",
        "Sgi RLE",
        "CCITT RLE",
        "CCITT Group 3",
        "CCITT Group 3-2D",
        "CCITT Group 4",
        "Wavelet",
        "Lossless",
        "BC1",
        "BC3",
    };
    const char *name = size_t(compression) < std::size(names) ? names[compression] : readerText;
    if (size > 0)
        std::snprintf(buffer, size, "%s", name ? name : "");
}
