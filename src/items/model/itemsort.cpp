#include "items/model/itemsort.h"

#include "core/fileviewsettings.h"
#include "image/zovfileinfo.h"
#include "items/model/itemmodel.h"
#include "platform/text.h"

#include <QCollator>
#include <QRegularExpression>

#include <numeric>
#include <optional>

namespace {

using Items = ItemModel::Items;
using NumberKey = std::function<double(const ItemData *)>;

enum NameMethod { NumericNames = 0, LocaleNames = 1, AlphabeticNames = 2, ExactTexts = -1 };

// Ties keep the order of the names, by which the records are always sorted first.
struct SortComparison {
    NumberKey number;
    CellText text;
    int textMethod = ExactTexts;
    bool emptyTextsLast = false;
    bool foldersByValue = false;
    bool foldersFollowDirection = false;
    bool informationFirst = false;
};

struct Groups {
    Items parentEntry, folders, files;
};

} // namespace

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

    const Items before = items;
    std::transform(order.begin(), order.end(), items.begin(), [&](int position) { return before[position]; });
}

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
        sortByKey(items, [&](const ItemData *item) { return platform::nameSortKey(textOf(item)); });
    } else if (method == AlphabeticNames) {
        sortByKey(items, [&](const ItemData *item) { return textOf(item).toCaseFolded(); });
    } else {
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
    groups.parentEntry = takeOut(items, [](const ItemData *item) { return item->isParentEntry(); });
    if (!mixed)
        groups.folders = takeOut(items, [](const ItemData *item) { return item->isDir(); });
    groups.files = items;
    return groups;
}

static double imageValue(const ItemData *item, int sortId)
{
    const ZOV_FILEINFO &image = item->imageInfo().info;
    const double width = image.width, height = image.height;
    switch (sortId) {
    case ItemModel::PropertiesColumn:
        return width * height;
    case ItemModel::PrintSizeColumn: // the largest comes first
        return -width * height / (image.xDpi > 0 && image.yDpi > 0 ? image.xDpi * image.yDpi : 72 * 72);
    case ItemModel::RatioColumn:
        return height > 0 ? width / height : 0;
    case ItemModel::WidthColumn:
        return width;
    case ItemModel::HeightColumn:
        return height;
    default: // portrait, square, landscape
        return (width > height) - (width < height);
    }
}

// Local times are compared as they read: converting each costs more than the whole sort.
static double clockValue(const QDateTime &date)
{
    return date.date().isValid() ? date.date().toJulianDay() * 86400000.0 + date.time().msecsSinceStartOfDay() : -1;
}

// Empty for the columns that are sorted by what their cells show.
static std::optional<SortComparison> comparisonFor(int sortId, const FileViewSettings &view)
{
    SortComparison comparison;
    switch (sortId) {
    case ItemModel::NameColumn:
        comparison.foldersFollowDirection = true;
        break;
    case ItemModel::SizeColumn:
        comparison.number = &ItemData::fileSize;
        break;
    case ItemModel::ModifiedColumn:
    case ItemModel::CreatedColumn:
        comparison.number = [sortId](const ItemData *item) {
            return double(
                sortId == ItemModel::ModifiedColumn ? item->info()->modifiedMsecs() : item->info()->birthMsecs());
        };
        comparison.foldersFollowDirection = !view.folderAlphabeticalSorting;
        comparison.foldersByValue = !view.folderAlphabeticalSorting && !view.mixFileFolder;
        break;
    case ItemModel::DateTakenColumn:
    case ItemModel::ExifModifiedColumn:
        comparison.number = [sortId, &view](const ItemData *item) {
            const QDateTime &date
                = sortId == ItemModel::DateTakenColumn ? item->exifDateTaken() : item->exifDateModified();
            return clockValue(view.useFileDateWhenNoExif && !date.date().isValid() ? item->lastModified() : date);
        };
        break;
    case ItemModel::PropertiesColumn:
    case ItemModel::PrintSizeColumn:
    case ItemModel::RatioColumn:
    case ItemModel::WidthColumn:
    case ItemModel::HeightColumn:
    case ItemModel::OrientationSort:
        comparison.number = [sortId](const ItemData *item) { return imageValue(item, sortId); };
        comparison.informationFirst = !view.mixFileFolder;
        break;
    case ItemModel::RatingColumn:
        comparison.number = &ItemData::rating;
        break;
    case ItemModel::ColorLabelColumn:
        comparison.number = &ItemData::colorLabel;
        break;
    case ItemModel::TagColumn:
        comparison.number = &ItemData::isTagged;
        break;
    case ItemModel::CommentColumn:
    case ItemModel::AnnotationColumn:
        comparison.text = sortId == ItemModel::CommentColumn ? &ItemData::comment : &ItemData::description;
        comparison.textMethod = LocaleNames;
        comparison.emptyTextsLast = comparison.foldersByValue = comparison.foldersFollowDirection = true;
        break;
    case ItemModel::PathColumn:
        comparison.text = &ItemData::folderPath;
        comparison.textMethod = view.sortNameMethod;
        break;
    case ItemModel::ExtensionColumn:
        comparison.text = [](const ItemData *item) { return item->suffix().toLower(); };
        comparison.textMethod = view.sortNameMethod;
        break;
    default:
        return {};
    }
    return comparison;
}

static bool showsNumbers(int column)
{
    return column == ItemModel::NumberColumn || column == ItemModel::DpiColumn
        || column == ItemModel::ExposureTimeColumn
        || (column >= ItemModel::IsoColumn && column <= ItemModel::ApertureColumn);
}

// "400", "1/250", "F2.8", "35.0 mm"
static double numberIn(const QString &text)
{
    static const QRegularExpression number(QStringLiteral(R"((\d+(?:\.\d+)?)(?:/(\d+(?:\.\d+)?))?)"));
    const QRegularExpressionMatch match = number.match(text);
    const double value = match.capturedRef(1).toDouble(), divisor = match.capturedRef(2).toDouble();
    return divisor > 0 ? value / divisor : value;
}

static Items sortByCells(const Items &items, int column, bool descending, const CellText &cellText)
{
    Groups groups = groupsOf(items, false);
    sortByName(groups.folders, NumericNames);
    sortByName(groups.files, NumericNames);
    QHash<const ItemData *, QString> texts;
    for (const ItemData *item : qAsConst(groups.files))
        texts.insert(item, cellText(item));

    Items empty = takeOut(groups.files, [&](const ItemData *item) { return texts.value(item).isEmpty(); });
    if (showsNumbers(column))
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
    const std::optional<SortComparison> comparison = comparisonFor(sortId, view);
    if (!comparison)
        return sortByCells(items, sortId, descending, cellText);

    Groups groups = groupsOf(items, view.mixFileFolder && !comparison->foldersByValue);
    const bool foldersLikeFiles = sortId == ItemModel::NameColumn || comparison->foldersByValue;
    sortByName(
        groups.folders, foldersLikeFiles || view.sortNameMethod == NumericNames ? view.sortNameMethod : LocaleNames);
    if (comparison->foldersByValue)
        sortByValue(groups.folders, *comparison);
    reverseIf(descending && comparison->foldersFollowDirection, groups.folders);

    sortByName(groups.files, view.sortNameMethod);
    const Items unknown = takeOut(
        groups.files, [&](const ItemData *item) { return comparison->informationFirst && !item->ensureInfo(); });
    sortByValue(groups.files, *comparison);
    reverseIf(descending, groups.files);
    return groups.parentEntry + groups.folders + groups.files + unknown;
}

QString pathBelow(const QString &folder, const ItemData &item)
{
    const QString path = item.filePath();
    return !folder.isEmpty() && path.startsWith(folder) ? path.mid(folder.size()) : item.fileName();
}

Items sortItemsByList(const Items &items, const QStringList &names, const QString &folder, const FileViewSettings &view)
{
    Groups groups = groupsOf(items, false);
    for (Items *group : { &groups.folders, &groups.files }) {
        sortByName(*group, LocaleNames);
        reverseIf(view.sortOrder != Qt::AscendingOrder, *group);
    }
    QHash<QString, int> places;
    for (int i = names.size() - 1; i >= 0; --i)
        places.insert(names[i], i);
    sortByKey(groups.files, [&](const ItemData *item) { return places.value(pathBelow(folder, *item), names.size()); });
    return groups.parentEntry + groups.folders + groups.files;
}
