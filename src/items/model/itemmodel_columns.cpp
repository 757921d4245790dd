// What the cells and headers of an ItemModel show.
#include "items/model/itemmodel.h"

#include "core/mythumbsettings.h"
#include "items/model/itemcolumns.h"
#include "items/model/itemlabels.h"
#include "platform/trace.h"

#include <QFileIconProvider>

QVariant ItemModel::labelColor(const ItemData &item, int role) const
{
    const ThumbAppearance &appearance = MyThumbSettings::instance()->appearance;
    if (!appearance.useFormatColor)
        return {};
    QColor back, fore;
    labelLineColors(-1, item.suffix(), item.formatIndex(), back, fore, appearance);
    return role == Qt::BackgroundRole ? back : fore;
}

QString ItemModel::tooltip(const ItemData &item, int row) const
{
    if (!settings->useTooltips)
        return {};
    TemplateFileCache *cache = MyThumbSettings::instance()->templateXMP ? templateCache.get() : nullptr;
    // The empty tag makes Qt take any text for rich text.
    return item.tooltipText(settings->tooltips, row, visible.size(), cache).replace('\n', "<br>") + "<b></b>";
}

QFileIconProvider *ItemModel::icons() const
{
    if (!iconProvider)
        iconProvider = std::make_unique<QFileIconProvider>();
    return iconProvider.get();
}

QVariant ItemModel::data(const QModelIndex &index, int role) const
{
    ItemData *item = itemAt(index.row());
    if (!item)
        return {};
    const int column = index.column();
    const ItemColumn *row = itemColumn(column);
    switch (role) {
    case ItemDataPointerRole:
        return QVariant::fromValue<void *>(item);
    case ItemFolderRole:
        return item->folderPath();
    case Qt::DisplayRole:
        return row ? row->value({ *item, index.row(), *settings }) : QVariant();
    case Qt::DecorationRole:
        return column == NameColumn ? item->icon(icons()) : QVariant();
    case Qt::EditRole:
        return item->fileName();
    case Qt::ToolTipRole:
        return tooltip(*item, index.row());
    case Qt::AccessibleTextRole:
        return column == NameColumn ? spokenText(index.row()) : QVariant();
    case Qt::TextAlignmentRole:
        return column == SizeColumn ? int(Qt::AlignRight | Qt::AlignVCenter) : QVariant();
    case Qt::BackgroundRole:
        return labelColor(*item, role);
    case Qt::ForegroundRole:
        return column == TagColumn ? QVariant() : labelColor(*item, role);
    case Qt::CheckStateRole:
        return column == TagColumn ? int(item->isTagged() ? Qt::Checked : Qt::Unchecked) : QVariant();
    default:
        return {};
    }
}

QString ItemModel::spokenText(int row) const
{
    QStringList texts{ index(row, NameColumn).data().toString() };
    for (int mark : { RatingColumn, ColorLabelColumn }) {
        const QString value = index(row, mark).data().toString();
        if (!value.isEmpty())
            texts << headerData(mark, Qt::Horizontal).toString() + ' ' + value;
    }
    return texts.join(", ");
}

bool ItemModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (!itemAt(index.row()))
        return false;
    if (role == Qt::CheckStateRole && index.column() == TagColumn) {
        setTags({ index.row() }, [&](const ItemData *) { return value.toInt() == Qt::Checked; });
        return true;
    }
    return role == Qt::EditRole && index.column() == NameColumn && rename(index, value.toString());
}

QVariant ItemModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    const ItemColumn *column = itemColumn(section);
    if (role == Qt::DisplayRole)
        return column ? column->title() : QString();
    if (role == Qt::TextAlignmentRole && section == SizeColumn)
        return int(Qt::AlignRight);
    if (role == Qt::InitialSortOrderRole)
        return column && column->sortKey.isDate(); // the newest first
    return QAbstractItemModel::headerData(section, orientation, role);
}

Qt::ItemFlags ItemModel::flags(const QModelIndex &index) const
{
    if (!index.isValid())
        return Qt::ItemIsDropEnabled;
    const ItemData *item = itemAt(index.row());
    if (!item) {
        platform::trace("BUG!!!!!!!!!! (ItemModel :: flags)\n");
        return {};
    }

    Qt::ItemFlags itemFlags = Qt::ItemIsSelectable | Qt::ItemIsEnabled;
    switch (index.column()) {
    case NameColumn:
        itemFlags.setFlag(Qt::ItemIsEditable, item->isRenamable());
        itemFlags.setFlag(Qt::ItemIsDropEnabled, item->isParentEntry() || (item->isDir() && !item->isArchiveEntry()));
        return itemFlags | Qt::ItemIsDragEnabled;
    case RatingColumn:
    case ColorLabelColumn:
        return itemFlags | Qt::ItemIsEditable;
    case TagColumn:
        return itemFlags | Qt::ItemIsUserCheckable;
    default:
        return itemFlags;
    }
}
