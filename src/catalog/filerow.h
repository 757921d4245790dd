// What the catalog knows of one file.
#pragma once

#include "catalog/catalogrows.h"
#include "image/zovfileinfo.h"
#include "metadata/sidecarfile.h"

struct FileRow : CatalogEntry {
    enum State {
        NeverRead, // or only half of it; the row, if there is one, only holds what the user has set
        Outdated,  // the file has changed since it was read, or shall be read again
        // Good enough while nobody looks. Its information doesn't count as read, and whoever shows the file reads it
        // again.
        OfEarlierVersion,
        Current,
    };

    State state = NeverRead;
    bool matches = false;    // size and date, so that a stored thumbnail is the file's
    bool hadSidecar = false; // that told of it
    qint64 sidecarDates = SidecarDates::Unknown;
    ZovFileInfo info;
    ZovFileInfo formerInfo; // instead of the other one, where the file has changed since
    int itemFlags = 0;
};
