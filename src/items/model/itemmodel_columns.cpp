// What the cells and headers of an ItemModel show.
#include "items/model/itemmodel.h"

#include "core/displaytext.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "image/zovfileinfo.h"
#include "items/model/itemlabels.h"
#include "platform/trace.h"

#include <QFileIconProvider>

#include <cmath>

static const struct {
    const char *context, *title;
    int iptcDataset = 0;
} columns[ItemModel::ColumnCount] = {
    { "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Name") },
    { "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "No.") },
    { "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Info") },
    { "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Size") },
    { "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Modified date") },
    { "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Created date") },
    { "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "EXIF Date Taken") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Properties") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Print size") },
    { "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Type") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Rating") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Colour label") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Tag") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Comment") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Path") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Ratio") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Width") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Height") },
    { "Info", QT_TRANSLATE_NOOP("Info", "DPI") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Extension") },
    { "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Maker") },
    { "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Model") },
    { "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "ISO") },
    { "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "ShutterSpeed") },
    { "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Focal Length") },
    { "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Aperture") },
    { "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Latitude") },
    { "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Longitude") },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Caption"), 120 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Caption writer"), 122 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Headline"), 105 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Keywords") },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Categories") },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Byline"), 80 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Byline title"), 85 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Credit"), 110 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Source"), 115 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Copyright"), 116 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Contact"), 118 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "City"), 90 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Location"), 92 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "State"), 95 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Country"), 101 },
    { "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Document title"), 5 },
    { "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "EXIF Date Modified") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Categories") },
    { "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Exposure Time") },
    { "Info", QT_TRANSLATE_NOOP("Info", "Annotation") },
};

static QString ratioText(qint64 width, qint64 height)
{
    // The named ratios are written height first.
    static const int terms[][2] = { { 1, 2 }, { 2, 1 }, { 2, 3 }, { 3, 2 }, { 3, 4 }, { 4, 3 }, { 4, 5 }, { 5, 4 } };
    for (const auto &term : terms) {
        if (term[0] * width == term[1] * height)
            return QStringLiteral("%1:%2").arg(term[0]).arg(term[1]);
    }
    return height ? QString::number(double(width) / height, 'g', 2) : QString();
}

static QString angleText(double degrees)
{
    if (degrees == 0 || !(std::abs(degrees) < 1e6))
        return {};
    const qint64 hundredths = qRound64(std::abs(degrees) * 360000);
    return QStringLiteral("%1%2° %3' %4\"")
        .arg(degrees < 0 ? '-' : '+')
        .arg(hundredths / 360000)
        .arg(hundredths / 6000 % 60)
        .arg(hundredths % 6000 / 100.0, 0, 'f', 2);
}

static QVariant imageCell(const ItemData &item, int column)
{
    int width, height, bits;
    if (!item.imageSize(width, height, bits))
        return column == ItemModel::RatioColumn ? QVariant() : QString();
    switch (column) {
    case ItemModel::PropertiesColumn:
        return sizeAndColorsText(width, height, bits);
    case ItemModel::PrintSizeColumn:
        return printSizeText(item.imageInfo().info, ViewSettings::instance()->printSizeUnit);
    case ItemModel::RatioColumn:
        return ratioText(width, height);
    case ItemModel::WidthColumn:
        return width;
    case ItemModel::HeightColumn:
        return height;
    default:
        return qMax<int>(item.imageInfo().info.xDpi, 0);
    }
}

QVariant ItemModel::displayData(const ItemData &item, int row, int column) const
{
    switch (column) {
    case NameColumn:
        return item.fileName();
    case NumberColumn:
        return row;
    case InfoColumn:
        return {};
    case SizeColumn:
        if (item.fileSize() == 0)
            return QString();
        return settings->sizeInBytes ? QString(QLocale().toString(item.fileSize()) + ' ')
                                     : formatFileSize(item.fileSize());
    case ModifiedColumn:
        return dateTimeText(item.lastModified(), " ");
    case CreatedColumn:
        return dateTimeText(item.created(), " ");
    case DateTakenColumn:
        return item.hasExif() ? dateTimeText(item.exifDateTaken(), " ") : QString();
    case ExifModifiedColumn:
        return item.hasExif() ? dateTimeText(item.exifDateModified(), " ") : QString();
    case PropertiesColumn:
    case PrintSizeColumn:
    case RatioColumn:
    case WidthColumn:
    case HeightColumn:
    case DpiColumn:
        return imageCell(item, column);
    case TypeColumn:
        return item.typeText();
    case RatingColumn:
        return item.hasRating() ? QString::number(item.rating()) : QString();
    case ColorLabelColumn:
        return item.hasColorLabel() ? MyThumbSettings::instance()->labelName(item.colorLabel()) : QString();
    case TagColumn:
        return QString();
    case CommentColumn:
        return item.comment();
    case PathColumn:
        return item.folderPath();
    case ExtensionColumn:
        return item.suffix();
    case MakerColumn:
        return item.exifMaker();
    case ModelColumn:
        return item.exifModel();
    case IsoColumn:
        return item.exifIso() ? QVariant(int(item.exifIso())) : QString();
    case ShutterSpeedColumn:
        return item.exifShutterSpeed();
    case FocalLengthColumn:
        return item.exifFocalLength();
    case ApertureColumn:
        return item.exifAperture();
    case ExposureTimeColumn:
        return item.exifExposureTime();
    case LatitudeColumn:
        return angleText(item.gpsLatitude());
    case LongitudeColumn:
        return angleText(item.gpsLongitude());
    case KeywordsColumn:
        return item.iptcKeywords().join(',');
    case SupplementalCategoriesColumn:
        return item.iptcSupplementalCategories().join(',');
    case CategoriesColumn:
        return item.catalogTagLabels();
    case AnnotationColumn:
        return item.description();
    default:
        return column > 0 && column < ColumnCount ? item.iptcValue(columns[column].iptcDataset) : QVariant();
    }
}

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
    switch (role) {
    case ItemDataPointerRole:
        return QVariant::fromValue<void *>(item);
    case ItemFolderRole:
        return item->folderPath();
    case Qt::DisplayRole:
        return displayData(*item, index.row(), column);
    case Qt::DecorationRole:
        return column == NameColumn ? item->icon(icons()) : QVariant();
    case Qt::EditRole:
        return item->fileName();
    case Qt::ToolTipRole:
        return tooltip(*item, index.row());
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
    if (role == Qt::DisplayRole) {
        const bool known = section >= 0 && section < ColumnCount;
        return known ? QCoreApplication::translate(columns[section].context, columns[section].title) : QString();
    }
    if (role == Qt::TextAlignmentRole && section == SizeColumn)
        return int(Qt::AlignRight);
    if (role == Qt::InitialSortOrderRole)
        return section == ModifiedColumn || section == CreatedColumn || section == DateTakenColumn
            || section == ExifModifiedColumn;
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
