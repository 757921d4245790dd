/*
 * Defines what each column of the item list shows and how it sorts. The table near the end has one
 * row for each column id, with the title, a group, a function that makes the cell's value and, for
 * many columns, a sort key that may come with a function giving a number or a text. The small
 * functions before it read one item and keep no state; a few also look at the view or at the
 * program's settings. itemColumn uses the id as the index into the table, so the rows must stand
 * in the order of their ids.
 */
#include "items/model/itemcolumns.h"

#include "core/displaytext.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "image/zovfileinfo.h"
#include "items/model/itemlabels.h"
#include "items/model/itemmodel.h"
#include "items/model/itemsort.h"

#include <cmath>

// The getter is a template argument, so each use is a plain function whose address fits into the
// table. The templates below work in the same way.
template <auto getter>
static QVariant cellOf(const ItemCell &cell)
{
    return (cell.item.*getter)();
}

// For getters that give a list of texts; an empty list makes an empty cell.
template <auto getter>
static QVariant listCell(const ItemCell &cell)
{
    return (cell.item.*getter)().join(',');
}

// The dataset number goes to iptcValue as it is, so another IPTC column needs only a row in the
// table and no new function.
template <int dataset>
static QVariant iptcCell(const ItemCell &cell)
{
    return cell.item.iptcValue(dataset);
}

template <auto getter>
static QVariant dateCell(const ItemCell &cell)
{
    return dateTimeText((cell.item.*getter)(), " ");
}

// A file without EXIF data gets an empty text, and its date is never asked for.
template <auto getter>
static QVariant exifDateCell(const ItemCell &cell)
{
    return cell.item.hasExif() ? dateCell<getter>(cell) : QString();
}

// Gives an invalid QVariant, not an empty text as the other functions do when they have nothing to
// show. The Info and Tag columns use it.
static QVariant emptyCell(const ItemCell &)
{
    return {};
}

// The value hangs on the cell's place and not on the item.
static QVariant rowCell(const ItemCell &cell)
{
    return cell.row;
}

// A size of 0 leaves the cell empty, so an empty file looks like an item that has no size.
static QVariant sizeCell(const ItemCell &cell)
{
    const qint64 size = cell.item.fileSize();
    if (size == 0)
        return QString();
    // In bytes the number is written in the user's locale, for example "1,234,567 " in English,
    // with a space at the end.
    return cell.view.sizeInBytes ? QString(QLocale().toString(size) + ' ') : formatFileSize(size);
}

// Only the text is left empty for an unrated file. The column sorts by rating() itself, whatever
// that gives for such a file.
static QVariant ratingCell(const ItemCell &cell)
{
    return cell.item.hasRating() ? QString::number(cell.item.rating()) : QString();
}

// The item holds the label's number and the settings hold its name, so a renamed label needs no
// change to the items. The column sorts by the number, not by the name.
static QVariant colorLabelCell(const ItemCell &cell)
{
    return cell.item.hasColorLabel() ? MyThumbSettings::instance()->labelName(cell.item.colorLabel()) : QString();
}

// An ISO of 0 counts as not known. Otherwise the cell holds an int and not a text.
static QVariant isoCell(const ItemCell &cell)
{
    return cell.item.exifIso() ? QVariant(int(cell.item.exifIso())) : QString();
}

// Writes decimal degrees as signed degrees, minutes and seconds: -33.5125 gives 12064500
// hundredths of a second, and so -33° 30' 45.00".
template <auto getter>
static QVariant angleCell(const ItemCell &cell)
{
    const double degrees = (cell.item.*getter)();
    // Exactly 0 is taken as no position. The comparison is negated so that it catches NaN too, for
    // which each comparison is false; the limit keeps the product below within 64 bits.
    if (degrees == 0 || !(std::abs(degrees) < 1e6))
        return QString();
    // Rounding happens once, before the split, so the seconds can never show as 60.00: 9.9999999
    // becomes 3600000 hundredths and is shown as 10° 0' 0.00".
    const qint64 hundredths = qRound64(std::abs(degrees) * 360000);
    return QStringLiteral("%1%2° %3' %4\"")
        .arg(degrees < 0 ? '-' : '+')
        .arg(hundredths / 360000)
        .arg(hundredths / 6000 % 60)
        .arg(hundredths % 6000 / 100.0, 0, 'f', 2);
}

// The reference points into the item and must not outlive it. pictureCell calls ensureInfo before
// it comes here; the sort functions below don't, and work with whatever the item holds at that
// time.
static const ZOV_FILEINFO &picture(const ItemData &item)
{
    return item.imageInfo().info;
}

// Wraps a function that knows only the picture. When ensureInfo fails, the cell is empty and
// valueOf isn't called, so those functions need no check of their own.
template <QVariant (*valueOf)(const ZOV_FILEINFO &picture)>
static QVariant pictureCell(const ItemCell &cell)
{
    return cell.item.ensureInfo() ? valueOf(picture(cell.item)) : QString();
}

// The color depth is the bits of all components together: 3 components of 8 bits make 24.
static QVariant propertiesOf(const ZOV_FILEINFO &picture)
{
    return sizeAndColorsText(picture.width, picture.height, picture.components * picture.bitsPerComponent);
}

// The unit is read at each call, so a changed setting shows as soon as the cell is asked for
// again.
static QVariant printSizeOf(const ZOV_FILEINFO &picture)
{
    return printSizeText(picture, ViewSettings::instance()->printSizeUnit);
}

// Gives a named ratio if one fits exactly, otherwise a decimal number. Mind the direction: the
// names put the height first, but the number is width by height.
static QVariant ratioOf(const ZOV_FILEINFO &picture)
{
    const qint64 width = picture.width, height = picture.height;
    // The named ratios are written height first.
    static const int terms[][2] = { { 1, 2 }, { 2, 1 }, { 2, 3 }, { 3, 2 }, { 3, 4 }, { 4, 3 }, { 4, 5 }, { 5, 4 } };
    // Multiplying crosswise keeps the comparison in whole numbers, without rounding. For 3000 x
    // 2000 the pair 2, 3 fits, as 2 * 3000 = 3 * 2000, and the cell shows "2:3".
    for (const auto &term : terms) {
        if (term[0] * width == term[1] * height)
            return QStringLiteral("%1:%2").arg(term[0]).arg(term[1]);
    }
    // Two significant digits: 1920 x 1080 gives "1.8", and a square gives "1". The check keeps a
    // height of 0 from being a divisor.
    return height ? QString::number(double(width) / height, 'g', 2) : QString();
}

static QVariant widthOf(const ZOV_FILEINFO &picture)
{
    return picture.width;
}

static QVariant heightOf(const ZOV_FILEINFO &picture)
{
    return picture.height;
}

// Shows the horizontal resolution alone; a negative one is shown as 0.
static QVariant dpiOf(const ZOV_FILEINFO &picture)
{
    return qMax<int>(picture.xDpi, 0);
}

// Sizes, ratings and flags all become double, so that one type of function serves the sort of
// every such column. Whole numbers stay exact up to 2^53.
template <auto getter>
static double numberOf(const ItemData &item)
{
    return double((item.*getter)());
}

// The text counterpart of numberOf. In the table it stands in the third place of the sort key,
// after a null for the number function.
template <auto getter>
static QString textOf(const ItemData &item)
{
    return (item.*getter)();
}

template <auto getter>
static double clockOf(const ItemData &item)
{
    return clockValue((item.*getter)());
}

// Sorts by the milliseconds in the file's info, while the cell shows the text of lastModified.
static double modifiedAt(const ItemData &item)
{
    return double(item.info()->modifiedMsecs());
}

static double createdAt(const ItemData &item)
{
    return double(item.info()->birthMsecs());
}

// The width is made a double before the multiplication, since 50000 x 50000 = 2500000000 wouldn't
// fit into a 32-bit int.
static double pixelsOf(const ItemData &item)
{
    return double(picture(item).width) * picture(item).height;
}

// The largest comes first.
static double printOrder(const ItemData &item)
{
    const ZOV_FILEINFO &image = picture(item);
    // Pixels divided by dots per square inch give the printed area in square inches, negated so
    // that an ascending sort starts with the largest. 3000 x 2000 at 300 dpi gives about -66.7.
    // Unless both resolutions are positive, 72 dpi is taken for both, which makes about -1157 of
    // the same picture.
    return -pixelsOf(item) / (image.xDpi > 0 && image.yDpi > 0 ? image.xDpi * image.yDpi : 72 * 72);
}

// Sorts by width over height and not by the shown text, so "2:3" for 3000 x 2000 counts as 1.5.
// Without a height the value is 0, which comes before all real ratios.
static double ratioOrder(const ItemData &item)
{
    return picture(item).height > 0 ? double(picture(item).width) / picture(item).height : 0;
}

static double widthOrder(const ItemData &item)
{
    return picture(item).width;
}

static double heightOrder(const ItemData &item)
{
    return picture(item).height;
}

// "JPG" and "jpg" sort as equals, though the cell shows the extension as it is written.
static QString lowerCaseSuffix(const ItemData &item)
{
    return item.suffix().toLower();
}

// By id
// clang-format off
static const ItemColumn columns[] = {
    { ItemModel::NameColumn, "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Name"), ItemColumn::General, 34, cellOf<&ItemData::fileName>, { ItemSortKey::Name } },
    { ItemModel::NumberColumn, "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "No."), ItemColumn::General, 7, rowCell, { ItemSortKey::CellNumber } },
    { ItemModel::InfoColumn, "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Info"), ItemColumn::General, 0, emptyCell },
    { ItemModel::SizeColumn, "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Size"), ItemColumn::General, 0, sizeCell, { ItemSortKey::Number, numberOf<&ItemData::fileSize> } },
    { ItemModel::ModifiedColumn, "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Modified date"), ItemColumn::General, 23, dateCell<&ItemData::lastModified>, { ItemSortKey::FileDate, modifiedAt } },
    { ItemModel::CreatedColumn, "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Created date"), ItemColumn::General, 23, dateCell<&ItemData::created>, { ItemSortKey::FileDate, createdAt } },
    { ItemModel::DateTakenColumn, "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "EXIF Date Taken"), ItemColumn::Exif, 23, exifDateCell<&ItemData::exifDateTaken>, { ItemSortKey::ExifDate, clockOf<&ItemData::exifDateTaken> } },
    { ItemModel::PropertiesColumn, "Info", QT_TRANSLATE_NOOP("Info", "Properties"), ItemColumn::General, 16, pictureCell<propertiesOf>, { ItemSortKey::OfPicture, pixelsOf } },
    { ItemModel::PrintSizeColumn, "Info", QT_TRANSLATE_NOOP("Info", "Print size"), ItemColumn::General, 0, pictureCell<printSizeOf>, { ItemSortKey::OfPicture, printOrder } },
    { ItemModel::TypeColumn, "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Type"), ItemColumn::General, 0, cellOf<&ItemData::typeText> },
    { ItemModel::RatingColumn, "Info", QT_TRANSLATE_NOOP("Info", "Rating"), ItemColumn::General, 0, ratingCell, { ItemSortKey::Number, numberOf<&ItemData::rating> } },
    { ItemModel::ColorLabelColumn, "Info", QT_TRANSLATE_NOOP("Info", "Color label"), ItemColumn::General, 0, colorLabelCell, { ItemSortKey::Number, numberOf<&ItemData::colorLabel> } },
    { ItemModel::TagColumn, "Info", QT_TRANSLATE_NOOP("Info", "Tag"), ItemColumn::General, 0, emptyCell, { ItemSortKey::Number, numberOf<&ItemData::isTagged> } },
    { ItemModel::CommentColumn, "Info", QT_TRANSLATE_NOOP("Info", "Comment"), ItemColumn::General, 0, cellOf<&ItemData::comment>, { ItemSortKey::Text, nullptr, textOf<&ItemData::comment> } },
    { ItemModel::PathColumn, "Info", QT_TRANSLATE_NOOP("Info", "Path"), ItemColumn::General, 0, cellOf<&ItemData::folderPath>, { ItemSortKey::NameLikeText, nullptr, textOf<&ItemData::folderPath> } },
    { ItemModel::RatioColumn, "Info", QT_TRANSLATE_NOOP("Info", "Ratio"), ItemColumn::General, 0, pictureCell<ratioOf>, { ItemSortKey::OfPicture, ratioOrder } },
    { ItemModel::WidthColumn, "Info", QT_TRANSLATE_NOOP("Info", "Width"), ItemColumn::General, 0, pictureCell<widthOf>, { ItemSortKey::OfPicture, widthOrder } },
    { ItemModel::HeightColumn, "Info", QT_TRANSLATE_NOOP("Info", "Height"), ItemColumn::General, 0, pictureCell<heightOf>, { ItemSortKey::OfPicture, heightOrder } },
    { ItemModel::DpiColumn, "Info", QT_TRANSLATE_NOOP("Info", "DPI"), ItemColumn::General, 0, pictureCell<dpiOf>, { ItemSortKey::CellNumber } },
    { ItemModel::ExtensionColumn, "Info", QT_TRANSLATE_NOOP("Info", "Extension"), ItemColumn::General, 0, cellOf<&ItemData::suffix>, { ItemSortKey::NameLikeText, nullptr, lowerCaseSuffix } },
    { ItemModel::MakerColumn, "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Maker"), ItemColumn::Exif, 0, cellOf<&ItemData::exifMaker> },
    { ItemModel::ModelColumn, "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Model"), ItemColumn::Exif, 0, cellOf<&ItemData::exifModel> },
    { ItemModel::IsoColumn, "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "ISO"), ItemColumn::Exif, 0, isoCell, { ItemSortKey::CellNumber } },
    { ItemModel::ShutterSpeedColumn, "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "ShutterSpeed"), ItemColumn::Exif, 0, cellOf<&ItemData::exifShutterSpeed>, { ItemSortKey::CellNumber } },
    { ItemModel::FocalLengthColumn, "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Focal Length"), ItemColumn::Exif, 0, cellOf<&ItemData::exifFocalLength>, { ItemSortKey::CellNumber } },
    { ItemModel::ApertureColumn, "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Aperture"), ItemColumn::Exif, 0, cellOf<&ItemData::exifAperture>, { ItemSortKey::CellNumber } },
    { ItemModel::LatitudeColumn, "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Latitude"), ItemColumn::Exif, 0, angleCell<&ItemData::gpsLatitude> },
    { ItemModel::LongitudeColumn, "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Longitude"), ItemColumn::Exif, 0, angleCell<&ItemData::gpsLongitude> },
    { 28, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Caption"), ItemColumn::Iptc, 0, iptcCell<120> },
    { 29, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Caption writer"), ItemColumn::Iptc, 0, iptcCell<122> },
    { 30, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Headline"), ItemColumn::Iptc, 0, iptcCell<105> },
    { ItemModel::KeywordsColumn, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Keywords"), ItemColumn::Iptc, 0, listCell<&ItemData::iptcKeywords> },
    { ItemModel::SupplementalCategoriesColumn, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Categories"), ItemColumn::Iptc, 0, listCell<&ItemData::iptcSupplementalCategories> },
    { 33, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Byline"), ItemColumn::Iptc, 0, iptcCell<80> },
    { 34, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Byline title"), ItemColumn::Iptc, 0, iptcCell<85> },
    { 35, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Credit"), ItemColumn::Iptc, 0, iptcCell<110> },
    { 36, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Source"), ItemColumn::Iptc, 0, iptcCell<115> },
    { 37, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Copyright"), ItemColumn::Iptc, 0, iptcCell<116> },
    { 38, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Contact"), ItemColumn::Iptc, 0, iptcCell<118> },
    { 39, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "City"), ItemColumn::Iptc, 0, iptcCell<90> },
    { 40, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Location"), ItemColumn::Iptc, 0, iptcCell<92> },
    { 41, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "State"), ItemColumn::Iptc, 0, iptcCell<95> },
    { 42, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Country"), ItemColumn::Iptc, 0, iptcCell<101> },
    { 43, "InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Document title"), ItemColumn::Iptc, 0, iptcCell<5> },
    { ItemModel::ExifModifiedColumn, "ItemModel", QT_TRANSLATE_NOOP("ItemModel", "EXIF Date Modified"), ItemColumn::Exif, 23, exifDateCell<&ItemData::exifDateModified>, { ItemSortKey::ExifDate, clockOf<&ItemData::exifDateModified> } },
    { ItemModel::CategoriesColumn, "Info", QT_TRANSLATE_NOOP("Info", "Categories"), ItemColumn::General, 0, cellOf<&ItemData::catalogTagLabels> },
    { ItemModel::ExposureTimeColumn, "InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Exposure Time"), ItemColumn::Exif, 0, cellOf<&ItemData::exifExposureTime>, { ItemSortKey::CellNumber } },
    { ItemModel::AnnotationColumn, "Info", QT_TRANSLATE_NOOP("Info", "Annotation"), ItemColumn::General, 0, cellOf<&ItemData::description>, { ItemSortKey::Text, nullptr, textOf<&ItemData::description> } },
};
// clang-format on
static_assert(std::size(columns) == ItemModel::ColumnCount);

// Gives null for an id outside the table, such as -1, so the caller must check. The entry is
// static: it stays valid and isn't the caller's to delete. The assertion above compares only the
// number of rows, so a row in the wrong place would compile and be returned for another column's
// id.
const ItemColumn *itemColumn(int id)
{
    return id >= 0 && id < ItemModel::ColumnCount ? &columns[id] : nullptr;
}
