/*
 * Sorts a view's records and returns them as a new list. The records are divided into parent
 * entry, folders and files, and a group is sorted by name before it is sorted by the chosen value;
 * the sorts are stable, so equal values keep the order of the names. Descending order comes from
 * reversing a finished group, and what shouldn't follow the direction is joined on unreversed.
 * sortItems() picks the keys for a column, sortByCells() takes over when the texts come from the
 * caller's function, and sortItemsByList() follows a given list of names.
 */
#include "items/model/itemsort.h"

#include "core/fileviewsettings.h"
#include "image/zovfileinfo.h"
#include "items/model/itemcolumns.h"
#include "items/model/itemmodel.h"
#include "platform/text.h"

#include <QCollator>
#include <QRegularExpression>

#include <numeric>

namespace {

using Items = ItemModel::Items;
using NumberKey = std::function<double(const ItemData *)>;

enum NameMethod { NumericNames = 0, LocaleNames = 1, AlphabeticNames = 2, ExactTexts = -1 };

// Ties keep the order of the names, by which the records are always sorted first.
struct SortComparison {
    // An empty function means that the key isn't used; with neither number nor text the order by
    // name stands.
    NumberKey number;
    CellText text;
    int textMethod = ExactTexts;
    bool emptyTextsLast = false;
    // Sorts the folders by the value as well, in a group of their own even when the view mixes
    // them with files.
    bool foldersByValue = false;
    bool foldersFollowDirection = false;
    // Files whose ensureInfo() fails go after all others, in either direction.
    bool informationFirst = false;
};

// In a mixed order the folders are among the files, and their own list is empty.
struct Groups {
    Items parentEntry, folders, files;
};

} // namespace

// Works out a key once per item and sorts positions by it, so that a costly key isn't computed
// again in the comparisons. Keys 3, 1, 2 give the positions 1, 2, 0. The sort has to be stable, as
// callers leave ties to an earlier sort.
template <typename KeyOf>
static void sortByKey(Items &items, KeyOf keyOf)
{
    std::vector<decltype(keyOf(nullptr))> keys;
    keys.reserve(items.size());
    for (const ItemData *item : qAsConst(items))
        keys.push_back(keyOf(item));
    std::vector<int> order(items.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return keys[a] < keys[b]; });

    // A copy to read from, because items is overwritten from its start.
    const Items before = items;
    std::transform(order.begin(), order.end(), items.begin(), [&](int position) { return before[position]; });
}

// Moves the items that pass the test out of the list and returns them. Both parts keep their
// order: a, D, b, E with a test for D and E leaves a, b and returns D, E.
template <typename Test>
static Items takeOut(Items &items, Test test)
{
    const auto first = std::stable_partition(items.begin(), items.end(), std::not_fn(test));
    const Items taken(first, items.end());
    items.erase(first, items.end());
    return taken;
}

static void sortByText(Items &items, int method, const CellText &textOf)
{
    if (method == ExactTexts) {
        sortByKey(items, textOf);
    } else if (method == NumericNames) {
        sortByKey(items, [&](const ItemData *item) { return platform::NameSortKey(textOf(item)); });
    } else if (method == AlphabeticNames) {
        sortByKey(items, [&](const ItemData *item) { return textOf(item).toCaseFolded(); });
    } else {
        // Reached by LocaleNames and by any method that the tests above don't name.
        const QCollator collator;
        sortByKey(items, [&](const ItemData *item) { return collator.sortKey(textOf(item)); });
    }
}

static void sortByName(Items &items, int method)
{
    sortByText(items, method, &ItemData::fileName);
}

static void sortByValue(Items &items, const SortComparison &comparison)
{
    // Sorted before the text, so the text decides when both are set and the number orders items
    // with equal texts.
    if (comparison.number)
        sortByKey(items, comparison.number);
    if (!comparison.text)
        return;
    const Items empty = takeOut(
        items, [&](const ItemData *item) { return comparison.emptyTextsLast && comparison.text(item).isEmpty(); });
    sortByText(items, comparison.textMethod, comparison.text);
    items += empty;
}

static void reverseIf(bool reverse, Items &items)
{
    if (reverse)
        std::reverse(items.begin(), items.end());
}

static Groups groupsOf(Items items, bool mixed)
{
    Groups groups;
    // Taken out first, so that it can't land among the folders.
    groups.parentEntry = takeOut(items, [](const ItemData *item) { return item->isParentEntry(); });
    if (!mixed)
        groups.folders = takeOut(items, [](const ItemData *item) { return item->isDir(); });
    groups.files = items;
    return groups;
}

// Local times are compared as they read: converting each costs more than the whole sort.
double clockValue(const QDateTime &date)
{
    // Milliseconds on one scale: a time of 00:00:01.5 adds 1500 to the share of the days. An
    // invalid date gives -1, below any present-day date.
    return date.date().isValid() ? date.date().toJulianDay() * 86400000.0 + date.time().msecsSinceStartOfDay() : -1;
}

// Portrait, square, landscape
static double orientationOf(const ItemData &item)
{
    const ZOV_FILEINFO &image = item.imageInfo().info;
    // 600 by 800 gives 0 - 1 = -1, a square gives 0 and 800 by 600 gives 1.
    return (image.width > image.height) - (image.width < image.height);
}

static ItemSortKey sortKeyOf(int sortId)
{
    if (sortId == ItemModel::OrientationSort)
        return { ItemSortKey::OfPicture, orientationOf };
    const ItemColumn *column = itemColumn(sortId);
    return column ? column->sortKey : ItemSortKey();
}

static SortComparison comparisonFor(const ItemSortKey &key, const FileViewSettings &view)
{
    SortComparison comparison;
    // The lambdas hold their own copy of key, so the comparison doesn't depend on the argument's
    // lifetime.
    if (key.number)
        comparison.number = [key](const ItemData *item) { return key.number(*item); };
    if (key.text)
        comparison.text = [key](const ItemData *item) { return key.text(*item); };
    switch (key.kind) {
    case ItemSortKey::Name:
        comparison.foldersFollowDirection = true;
        break;
    case ItemSortKey::FileDate:
        comparison.foldersFollowDirection = !view.folderAlphabeticalSorting;
        // Has to stay false in a mixed view, or sortItems() would split off the folders.
        comparison.foldersByValue = !view.folderAlphabeticalSorting && !view.mixFileFolder;
        break;
    case ItemSortKey::ExifDate:
        if (view.useFileDateWhenNoExif) {
            // A negative number stands for a missing date. The file's date then takes its place
            // among the others, so both have to be on the scale of clockValue().
            comparison.number = [key](const ItemData *item) {
                const double date = key.number(*item);
                return date < 0 ? clockValue(item->lastModified()) : date;
            };
        }
        break;
    case ItemSortKey::OfPicture:
        comparison.informationFirst = !view.mixFileFolder;
        break;
    case ItemSortKey::Text:
        comparison.textMethod = LocaleNames;
        // foldersByValue is set without asking mixFileFolder, so this order separates folders from
        // files in a mixed view too.
        comparison.emptyTextsLast = comparison.foldersByValue = comparison.foldersFollowDirection = true;
        break;
    case ItemSortKey::NameLikeText:
        comparison.textMethod = view.sortNameMethod;
        break;
    default:
        break;
    }
    return comparison;
}

// "400", "1/250", "F2.8", "35.0 mm"
static double numberIn(const QString &text)
{
    // The second group is a divisor: 1/250 gives 0.004 and F2.8 gives 2.8. A missing divisor
    // converts to 0, which leaves the first number as it is, and a text without digits gives 0.
    static const QRegularExpression number(QStringLiteral(R"((\d+(?:\.\d+)?)(?:/(\d+(?:\.\d+)?))?)"));
    const QRegularExpressionMatch match = number.match(text);
    const double value = match.capturedView(1).toDouble(), divisor = match.capturedView(2).toDouble();
    return divisor > 0 ? value / divisor : value;
}

static Items sortByCells(const Items &items, bool asNumbers, bool descending, const CellText &cellText)
{
    Groups groups = groupsOf(items, false);
    // Folders aren't compared by their cells; they stay in ascending order by name whatever the
    // direction.
    sortByName(groups.folders, NumericNames);
    sortByName(groups.files, NumericNames);
    QHash<const ItemData *, QString> texts;
    for (const ItemData *item : qAsConst(groups.files))
        texts.insert(item, cellText(item));

    // Set apart so that files with an empty cell come last in both directions. They are reversed
    // on their own below, which turns just their names around.
    Items empty = takeOut(groups.files, [&](const ItemData *item) { return texts.value(item).isEmpty(); });
    if (asNumbers)
        sortByKey(groups.files, [&](const ItemData *item) { return numberIn(texts.value(item)); });
    else
        sortByKey(groups.files, [&](const ItemData *item) { return texts.value(item); });
    reverseIf(descending, groups.files);
    reverseIf(descending, empty);
    return groups.parentEntry + groups.folders + groups.files + empty;
}

Items sortItems(const Items &items, int sortId, const FileViewSettings &view, const CellText &cellText)
{
    const bool descending = view.sortOrder != Qt::AscendingOrder;
    const ItemSortKey key = sortKeyOf(sortId);
    if (key.kind == ItemSortKey::CellText || key.kind == ItemSortKey::CellNumber)
        return sortByCells(items, key.kind == ItemSortKey::CellNumber, descending, cellText);

    const SortComparison comparison = comparisonFor(key, view);
    Groups groups = groupsOf(items, view.mixFileFolder && !comparison.foldersByValue);
    const bool foldersLikeFiles = sortId == ItemModel::NameColumn || comparison.foldersByValue;
    // With AlphabeticNames the folders still follow LocaleNames, unless the sort is by name or
    // takes folders by value.
    sortByName(
        groups.folders, foldersLikeFiles || view.sortNameMethod == NumericNames ? view.sortNameMethod : LocaleNames);
    if (comparison.foldersByValue)
        sortByValue(groups.folders, comparison);
    reverseIf(descending && comparison.foldersFollowDirection, groups.folders);

    // Must come before sortByValue(), which leaves ties in this order. The reversal turns ties
    // around too, so in descending order files with equal values run from z to a.
    sortByName(groups.files, view.sortNameMethod);
    // Taken out before the reversal, which keeps them last and in the order of their names.
    const Items unknown = takeOut(
        groups.files, [&](const ItemData *item) { return comparison.informationFirst && !item->ensureInfo(); });
    sortByValue(groups.files, comparison);
    reverseIf(descending, groups.files);
    return groups.parentEntry + groups.folders + groups.files + unknown;
}

QString pathBelow(const QString &folder, const ItemData &item)
{
    const QString path = item.filePath();
    // For the folder /a/b/ the path /a/b/c/x.jpg gives c/x.jpg. The folder needs its closing
    // slash, or the result would start with one. An item from elsewhere gives its bare file name.
    return !folder.isEmpty() && path.startsWith(folder) ? path.mid(folder.size()) : item.fileName();
}

Items sortItemsByList(const Items &items, const QStringList &names, const QString &folder, const FileViewSettings &view)
{
    Groups groups = groupsOf(items, false);
    for (Items *group : { &groups.folders, &groups.files }) {
        sortByName(*group, LocaleNames);
        // The direction applies to the names alone; the places in the list below aren't reversed.
        reverseIf(view.sortOrder != Qt::AscendingOrder, *group);
    }
    QHash<QString, int> places;
    // Going backwards lets the first of repeated names win, as insert() replaces: for x, y, x the
    // place of x is 2 and then 0.
    for (int i = names.size() - 1; i >= 0; --i)
        places.insert(names[i], i);
    // Files missing from the list get names.size(), one past the last place, and so follow the
    // listed ones in their order by name.
    sortByKey(groups.files, [&](const ItemData *item) { return places.value(pathBelow(folder, *item), names.size()); });
    return groups.parentEntry + groups.folders + groups.files;
}
