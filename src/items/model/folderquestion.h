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
using CancelCheck = ItemModel::CancelCheck;

void applyCatalog(const ItemModel::Items &items, const QString &folder, bool recursive);

// The first record is "..".
ItemQuestion folderQuestion(
    const QString &folder, bool recursive, const FileViewSettings &settings, const CancelCheck &cancel = {});
// The same with what the catalog says of the files.
ItemQuestion openingQuestion(
    const QString &folder, bool recursive, const FileViewSettings &settings, const CancelCheck &cancel = {});
ItemQuestion catalogQuestion(const CatalogRequest &request);
ItemQuestion filesQuestion(const QStringList &paths);
