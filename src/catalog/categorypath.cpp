#include "catalog/categorypath.h"

#include <QStringList>

QHash<int, TagRow> tagsById(const QList<TagRow> &rows)
{
    QHash<int, TagRow> tags;
    for (const TagRow &row : rows)
        tags.insert(row.tagId, row);
    return tags;
}

QString categoryPathFromRows(int tagId, const QHash<int, TagRow> &tags)
{
    QStringList labels;
    QList<int> visited;
    for (auto tag = tags.find(tagId); tag != tags.end() && !visited.contains(tag.key()); tag = tags.find(tag->parentId)) {
        visited.append(tag.key());
        labels.prepend(tag->label);
    }
    return labels.join('|');
}
