// The keywords of a file, wherever programs put them. Any thread.
#pragma once

#include <QStringList>

struct MetadataUpdateOptions;
struct ZOV_METADATA_BLOCK;

// In stored order.
QStringList iptcKeywordsOf(const ZOV_METADATA_BLOCK *blocks);

// The keyword with '|' between its levels; the options name the characters that other programs use for that.
QString keywordPath(QString keyword, const MetadataUpdateOptions &options);

// As the catalog takes them: "Places|Paris", "Family|" for a category at the top, and "Lyon" for a word that may
// stand anywhere in the tree.
QStringList keywordsForCatalog(const ZOV_METADATA_BLOCK *blocks, bool withIptc, const MetadataUpdateOptions &options);
