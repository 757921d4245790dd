// What the thumbnail loader found out about one item. Made on the loader's side and handed to
// ItemData::setImageInfo() on the GUI thread.
#pragma once

#include "image/zovfileinfo.h"

#include <QDateTime>
#include <QImage>

struct ThumbLoadResult {
    enum MetadataKind {
        Exif = 0x1,
        Iptc = 0x2,
        Xmp = 0x4,
        IccProfile = 0x8,
        Regions = 0x10,
        Sidecar = 0x8000000,
    };

    // These two work on the metadata blocks of `info`.
    void classifyMetadata();
    void readMetadataDetails();

    bool hasThumbnail = false; // `thumbnail` replaces the item's, even when it is null
    ZovFileInfo info;
    int imageId = -1;
    uint metadataKinds = 0;
    int rating = 0;
    int colorLabel = 0;
    bool tagged = false;
    bool hasGps = false;
    bool orientationApplied = false; // turned by anything but a half turn
    QImage thumbnail;
    QDateTime dateOriginal;
    QDateTime dateModified;
    bool hasCategories = false;
    int index = -1;
    bool keywordsImported = false;
    bool readOnRequest = false; // the user wants the catalog to follow the file
    bool rewrittenHere = false; // its metadata, by an editor of ours
};
