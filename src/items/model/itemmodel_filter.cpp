// Which records of an ItemModel get a row.
#include "items/model/itemmodel.h"

#include "catalog/cdb.h"
#include "core/mythumbsettings.h"
#include "core/typedpattern.h"

namespace {

enum FilterType { CustomType = 4, AllType = 5 };

enum SearchFlag : uint {
    InIptc = 0x2,
    InComment = 0x4,
    InDescription = 0x8,
    InXmp = 0x10000,
    InCategories = 0x20000,
    InLabels = 0x40000,
};

struct TextSearch {
    TypedPattern pattern;
    uint places;
    QSet<int> imagesByCategory;

    bool matches(const ItemData &item) const;
};

} // namespace

static const QMap<int, quint32> flagsByType = {
    { 0, ItemData::ShowImages },
    { 1, ItemData::ShowVideo },
    { 2, ItemData::ShowAudio },
    { 3, ItemData::ShowArchives },
    { 6, ItemData::OnlyTagged },
    { 7, ItemData::ShowImages | ItemData::ShowFolders },
    { 8, ItemData::ShowVideo | ItemData::ShowFolders },
    { 9, ItemData::ShowAudio | ItemData::ShowFolders },
    { 10, ItemData::ShowArchives | ItemData::ShowFolders },
    { 11, ItemData::OnlyUntagged },
};

// What costs least is asked first; XMP means reading the file.
bool TextSearch::matches(const ItemData &item) const
{
    const auto inLabels = [&] {
        const QVector<QString> &lines = item.labelLines();
        return std::any_of(lines.begin(), lines.end(), [this](const QString &line) { return pattern.isIn(line); });
    };
    return pattern.isIn(item.fileName()) || imagesByCategory.contains(item.imageId())
        || ((places & InDescription) && pattern.isIn(item.description()))
        || ((places & InComment) && pattern.isIn(item.comment())) || ((places & InIptc) && item.iptcMatches(pattern))
        || ((places & InLabels) && inLabels()) || ((places & InXmp) && item.xmpMatches(pattern));
}

static bool ratingPasses(int rating, int ratingOperator, int value)
{
    return value == -1 || (ratingOperator == -1 && rating <= value) || (ratingOperator == 0 && rating == value)
        || (ratingOperator == 1 && rating >= value);
}

template <typename Test>
static ItemModel::Items filtered(const ItemModel::Items &items, Test passes)
{
    ItemModel::Items kept;
    kept.reserve(items.size());
    std::copy_if(items.begin(), items.end(), std::back_inserter(kept), passes);
    return kept;
}

quint32 ItemModel::flagsOfFilterType(int type) const
{
    if (type == CustomType)
        return settings->customFilter;
    return flagsByType.value(type, 0xF2FF | (settings->customFilter & ItemData::ShowParentEntry));
}

int ItemModel::filterTypeOfFlags() const
{
    return listFilter == 0xFFFF || listFilter == flagsOfFilterType(AllType) ? AllType
                                                                            : flagsByType.key(listFilter, CustomType);
}

ItemModel::Items ItemModel::listFiltered(const Items &items) const
{
    // Where all companions are shown, only ExifTool's backups are marked, and nobody wants to see a double for each
    // photo.
    const bool showMarked = settings->showCompanionFiles && settings->showHiddenFiles;
    return filtered(items, [this, showMarked](const ItemData *item) {
        return (showMarked || !item->isCompanion()) && item->passesFilter(listFilter, settings->recognizeByExt);
    });
}

ItemModel::Items ItemModel::quickFiltered(const Items &items) const
{
    TextSearch search{ TypedPattern(quickText), MyThumbSettings::instance()->searchFlags, {} };
    if (!quickText.isEmpty() && (search.places & InCategories) && showsFolder() && !items.isEmpty()) {
        const QList<int> ids = CDB::instance()->searchByKeywords(path, currentMode == SubfoldersMode, quickText);
        search.imagesByCategory = QSet<int>(ids.begin(), ids.end());
    }
    return filtered(listFiltered(items), [&](const ItemData *item) {
        return ratingPasses(item->rating(), quickRatingOperator, quickRatingValue)
            && (quickLabel < 0 || quickLabel == item->colorLabel()) && (quickText.isEmpty() || search.matches(*item));
    });
}

void ItemModel::applyQuickFilter()
{
    if (borrowsItems)
        return;
    stopLoading();
    resetVisible(sorted(quickFiltered(all)));
    startLoading();
}

void ItemModel::setFilterFlags(int flags)
{
    listFilter = flags;
    applyQuickFilter();
}

void ItemModel::setFilterType(int type)
{
    setFilterFlags(flagsOfFilterType(type));
}

void ItemModel::setFilter(int type, int colourLabel)
{
    quickLabel = colourLabel;
    setFilterType(type);
}

void ItemModel::setQuickRatingFilter(int ratingOperator, int value)
{
    quickRatingOperator = ratingOperator;
    quickRatingValue = value;
    applyQuickFilter();
}

void ItemModel::setTextFilter(const QString &text)
{
    quickText = text;
    applyQuickFilter();
    emit filterChanged(quickText);
}
