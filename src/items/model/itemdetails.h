// The part of an ItemData that only loaded or painted items have. For ItemData's own sources.
#pragma once

#include "image/zovfileinfo.h"
#include "items/model/itemdata.h"
#include "items/model/thumbnailmemory.h"
#include "metadata/iptc/iptcrecord.h"

#include <optional>

struct ItemData::Details : QSharedData {
    ZovFileInfo image;
    std::shared_ptr<ThumbnailMemory::Picture> thumbnail;
    QDateTime dateTaken;
    QDateTime dateModified;
    QString description;

    // Filled when first asked for.
    std::optional<QString> tagLabels;
    QIcon icon;
    QVector<QString> labelLines;
    QVector<int> labelFields;
    std::shared_ptr<const IptcRecord> iptc;
};
