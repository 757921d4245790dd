// The Meta column: a file's information and metadata blocks, kept so that lists and searches need not open
// the file. EXIF loses its thumbnail and maker note there, and a colour profile all but its name.
#pragma once

#include "image/zovfileinfo.h"
#include "metadata/sidecarfile.h"

#include <QByteArray>

constexpr int catalogMetaVersion = 2;
// Files that the catalog knows in a lower version are read again when they come on the screen. Version 2 has the date
// and place of films.
constexpr int leastMetaVersion(int content)
{
    return content == ZovFileInfo::Media ? 2 : 1;
}

QByteArray buildCatalogMeta(const ZovFileInfo &info, int itemFlags, qint64 sidecarDates = SidecarDates::Unknown);

// False, with nothing changed, when not even the header is whole. A damaged block ends the list of blocks,
// which comes back in reverse order.
bool readCatalogMeta(ZovFileInfo &info, int &itemFlags, const QByteArray &meta, qint64 *sidecarDates = nullptr);
