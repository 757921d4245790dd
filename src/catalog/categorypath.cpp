/*
 * Follows a tag's parent ids upwards through a table made by tagsById() and joins the labels with
 * "|", topmost first. Both kinds of path use the same walk and differ in the levels they leave
 * out. An unknown id gives an empty path.
 */
#include "catalog/categorypath.h"

#include <QStringList>

QHash<int, TagRow> tagsById(const QList<TagRow> &rows)
{
    QHash<int, TagRow> tags;
    for (const TagRow &row : rows)
        tags.insert(row.tagId, row);
    return tags;
}

// The tag last.
static QList<TagRow> levelsOf(int tagId, const QHash<int, TagRow> &tags)
{
    QList<TagRow> levels;
    QList<int> visited;
    // Without the list of visited tags, two that are each other's parent would keep this running
    // forever.
    for (auto tag = tags.find(tagId); tag != tags.end() && !visited.contains(tag.key());
         tag = tags.find(tag->parentId)) {
        visited.append(tag.key());
        levels.prepend(*tag);
    }
    return levels;
}

QString categoryPathFromRows(int tagId, const QHash<int, TagRow> &tags)
{
    QStringList labels;
    for (const TagRow &level : levelsOf(tagId, tags))
        labels.append(level.label);
    return labels.join('|');
}

QString exportedCategoryPath(int tagId, const QHash<int, TagRow> &tags, int otherRootId)
{
    if (tags.value(tagId).hidden)
        return {};
    QStringList labels;
    for (const TagRow &level : levelsOf(tagId, tags)) {
        // Drops this root and all above it, unless it is itself the tag asked for.
        if (level.tagId == otherRootId && tagId != otherRootId)
            labels.clear();
        else if (!level.hidden)
            labels.append(level.label);
    }
    return labels.join('|');
}
