// Formats whose pictures the program makes by itself: it renders SVG and takes Krita's merged
// image out of the archive. The rows give them an index and make their extensions known.
#include "libzov/core/zovcodec.h"

static int leaveToFrontEnd(ZOV_STREAM *, ZOV_LOAD_CONTEXT *)
{
    return ZOV_NOT_THIS_FORMAT;
}

static const ZOV_FORMAT rows[] = {
    { "svg", "Scalable Vector Graphics", "svg,svgz", 0, leaveToFrontEnd },
    { "kra", "Krita", "kra", 0, leaveToFrontEnd },
};
static const ZovFormatFamily family(rows);
