// The paths of categories for threads that may not touch the category tree.
#pragma once

#include "catalog/catalogrows.h"

#include <QHash>

QHash<int, TagRow> tagsById(const QList<TagRow> &rows);

// "Places|France|Paris", with hidden levels and "Other". It begins where a parent is missing or comes round again.
QString categoryPathFromRows(int tagId, const QHash<int, TagRow> &tags);
// As files get it: without hidden levels and what is above `otherRootId`. Empty for a category that is hidden itself.
QString exportedCategoryPath(int tagId, const QHash<int, TagRow> &tags, int otherRootId);
