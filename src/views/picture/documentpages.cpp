/*
 * Tells documents from other files by path and format index, and never reports less than one page.
 */
#include "views/picture/documentpages.h"

#include "core/knownformats.h"
#include "image/zovfileinfo.h"
#include "views/picture/mymovie.h"

int documentPages(const QString &path, const ZovFileInfo &info)
{
    const bool isDocument = !isIconContainerFile(path) && !MyMovie::isAnimatedFormat(info.formatIndex());
    return isDocument ? qMax(info.info.imageCount, 1) : 1;
}
