/*
 * Fills the completer's list with the categories that match a typed text. setCategories walks the
 * tree with a Search and takes over its rows and ids, which belong together by position. nodeAt
 * and labelAt go the way back from a chosen row, by the id that data() gives out.
 */
#include "items/categories/categorycompletermodel.h"

#include "items/categories/categorymanager.h"

#include <QRegularExpression>

namespace {

struct Search {
    static constexpr int mostRows = 50;

    bool matches(const QString &label) const;
    void collectMatches(const QString &path, const CategoryNode *node);

    QString text;
    int mode;
    QList<int> excluded;
    // Built from `text`, so it must stay declared after it.
    QRegularExpression pattern{ text, QRegularExpression::CaseInsensitiveOption };
    QStringList rows = {};
    QVector<int> tagIds = {};
    bool exact = false;
};

bool Search::matches(const QString &label) const
{
    if (mode == CategoryCompleterModel::RegularExpression)
        return pattern.isValid() && label.contains(pattern);
    return mode == CategoryCompleterModel::BeginsWith ? label.startsWith(text, Qt::CaseInsensitive)
                                                      : label.contains(text, Qt::CaseInsensitive);
}

// `path` names the chain down to `node`, joined with '|', and is empty at the root.
void Search::collectMatches(const QString &path, const CategoryNode *node)
{
    for (const CategoryNode *child : node->children) {
        if (excluded.contains(child->tagId))
            continue;
        // A node with a negative id is not offered, but its children are still searched.
        if (child->tagId >= 0 && matches(child->label)) {
            // The very name that was typed is offered however long the list is.
            const bool same = child->label.compare(text, Qt::CaseInsensitive) == 0;
            exact |= same;
            if (same || rows.size() < mostRows) {
                rows.append(path.isEmpty() ? child->label : child->label + " [" + path + ']');
                tagIds.append(child->tagId);
            }
        }
        if (!child->children.isEmpty())
            collectMatches(path.isEmpty() ? child->label : path + '|' + child->label, child);
    }
}

} // namespace

void CategoryCompleterModel::setCategories(const QString &text, bool allowCreate, const QList<int> &excludedTagIds)
{
    Search search{ text, matchMode, excludedTagIds };
    if (!text.trimmed().isEmpty()) {
        search.collectMatches({}, CategoryManager::instance()->root());
        if (allowCreate && text.size() >= 2 && !search.exact) {
            // Prepended to both lists, so that the rows keep their ids.
            search.rows.prepend(text + tr(" [Create New]"));
            search.tagIds.prepend(-1);
        }
    }
    // The ids come first: setStringList makes views ask data(), which looks into them.
    tagIds = search.tagIds;
    setStringList(search.rows);
}

CategoryNode *CategoryCompleterModel::nodeAt(const QModelIndex &index)
{
    // Asks through the index and not by its row, which may count in another model's list.
    const QVariant tagId = index.data(TagIdRole);
    return tagId.isValid() ? CategoryManager::instance()->nodeOfCategory(tagId.toInt()) : nullptr;
}

QString CategoryCompleterModel::labelAt(const QModelIndex &index)
{
    if (const CategoryNode *node = nodeAt(index))
        return node->label;
    const QString text = index.data().toString();
    // Without a node the label is cut from the row: "Dog [Create New]" gives "Dog". Only the last
    // bracket goes, so one that was typed survives.
    return text.left(text.lastIndexOf(" ["));
}

QVariant CategoryCompleterModel::data(const QModelIndex &index, int role) const
{
    // For -1 the base class answers, which has nothing under TagIdRole, and so nodeAt returns
    // null.
    if (const int tagId = tagIds.value(index.row(), -1); role == TagIdRole && tagId >= 0)
        return tagId;
    return QStringListModel::data(index, role);
}

#include "moc_categorycompletermodel.cpp"
