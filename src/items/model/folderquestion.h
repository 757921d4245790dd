// What an ItemModel asks of a disk, for widgets/diskanswer.h.
#pragma once

#include "items/model/itemmodel.h"

#include <memory>

// Owns the records until somebody takes them over.
struct ItemListing {
    ItemListing() = default;
    ~ItemListing() { qDeleteAll(items); }
    Q_DISABLE_COPY(ItemListing)

    ItemModel::Items take() { return std::exchange(items, {}); }

    ItemModel::Items items;
    QStringList folders; // that could be read
};

using ItemQuestion = std::function<std::shared_ptr<ItemListing>()>;

// The first record is "..".
ItemQuestion folderQuestion(const QString &folder, bool recursive, const FileViewSettings &settings);
ItemQuestion catalogQuestion(const CatalogRequest &request);
ItemQuestion filesQuestion(const QStringList &paths);
