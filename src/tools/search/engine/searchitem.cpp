#include "tools/search/engine/searchitem.h"

#include "core/composedtext.h"
#include "core/pathparts.h"
#include "core/typedpattern.h"
#include "tools/search/engine/searchfieldtable.h"
#include "tools/search/engine/searchfilevalues.h"

#include <cmath>

static const char *const operatorWords[] = { "is", "is_not", "is_any_of", "is_all_of", "contains", "does_not_contain",
    "starts_with", "less_than", "less_than_or_equal", "equal_to", "greater_than", "greater_than_or_equal", "between" };
static const char *const unitWords[] = { "b", "kb", "mb", "gb" };

template <size_t Count>
static int indexOfWord(const char *const (&words)[Count], const QString &word)
{
    const auto found
        = std::find_if(words, words + Count, [&](const char *known) { return word == QLatin1String(known); });
    return found == words + Count ? -1 : int(found - words);
}

static QString searchOperatorText(int op)
{
    return QString::fromLatin1(operatorWords[op >= 0 && op < int(std::size(operatorWords)) ? op : SearchIs]);
}

// SearchIs for any other word.
static int searchOperatorFromText(const QString &word)
{
    return qMax(int(SearchIs), indexOfWord(operatorWords, word));
}

static QString takeWord(QString &text)
{
    text = text.trimmed();
    const int end = text.indexOf(' ');
    const QString word = text.left(end);
    text = end < 0 ? QString() : text.mid(end);
    return word;
}

// An XMP path may have been left empty, or hold blanks.
static QString takePath(QString &text)
{
    QStringList words;
    while (!text.trimmed().isEmpty()) {
        QString rest = text;
        const QString word = takeWord(rest);
        if (indexOfWord(operatorWords, word) >= 0)
            break;
        words.append(word);
        text = rest;
    }
    return words.join(' ');
}

bool SearchItem::matchFile(SearchFileValues &file) const
{
    return matchAnyValue(file) != isNegative();
}

bool SearchItem::matchAnyValue(SearchFileValues &file) const
{
    const SearchFieldTableRow *row = searchFieldRow(key);
    if (!row || row->kind != SearchFieldTableRow::AllFields)
        return match(fieldValue(key, file), file);
    if (match(fileNameOfPath(file.path), file))
        return true;
    for (const char *field : { "filedate_modified", "filedate_created", "filedate_accessed", "description", "comment",
             "IPTC:null", "EXIF:null", "XMP:null" }) {
        if (match(fieldValue(QString::fromLatin1(field), file), file))
            return true;
    }
    return false;
}

// ---- Texts ----

static QStringList alternatives(const QString &text)
{
    QStringList parts;
    for (const QString &part : text.split(';')) {
        if (const QString trimmed = part.trimmed(); !trimmed.isEmpty())
            parts.append(trimmed);
    }
    return parts;
}

static QString wholeWord(const QString &pattern)
{
    return "\\b" + pattern + "\\b";
}

bool SearchItemText::matchText(const QString &value, bool wholeWords) const
{
    const QString present = composed(value), wanted = composed(text);
    const auto isFound = [&](const QString &part) {
        return QRegExp(wholeWords ? wholeWord(part) : part, Qt::CaseInsensitive).indexIn(present) >= 0;
    };
    const auto isSame = [&](const QString &part) { return !present.compare(part, Qt::CaseInsensitive); };
    switch (op) {
    case SearchIs:
    case SearchIsNot:
        return isSame(wanted);
    case SearchIsAnyOf: {
        const QStringList parts = alternatives(wanted);
        return std::any_of(parts.begin(), parts.end(), isFound);
    }
    case SearchIsAllOf: {
        const QStringList parts = wanted.split(' ', Qt::SkipEmptyParts);
        return !parts.isEmpty() && std::all_of(parts.begin(), parts.end(), isSame);
    }
    case SearchContains:
    case SearchContainsNot:
        return anyIsIn(wildcardPatterns(wanted, Qt::CaseInsensitive), present);
    case SearchStartsWith:
        return present.startsWith(wanted, Qt::CaseInsensitive);
    default:
        return false;
    }
}

bool SearchItemText::match(const QVariant &value, SearchFileValues &) const
{
    switch (value.userType()) {
    case QMetaType::QStringList: {
        const QStringList texts = value.toStringList();
        return std::any_of(texts.begin(), texts.end(), [&](const QString &text) { return matchText(text, true); });
    }
    case QMetaType::QString:
        return matchText(value.toString(), true);
    case QMetaType::QDateTime:
        return matchText(value.toDateTime().toString(Qt::ISODate), false);
    default:
        return false;
    }
}

QString SearchItemText::write() const
{
    return searchOperatorText(op) + " [" + text + ']';
}

void SearchItemText::read(QString stored)
{
    op = searchOperatorFromText(takeWord(stored));
    text = stored.startsWith(" [") ? stored.mid(2) : stored.trimmed();
    if (text.endsWith(']'))
        text.chop(1);
}

SqlCondition SearchItemText::sqlCondition() const
{
    const QByteArray field = "lower(" + column + ')';
    const QString wanted = composed(text).toLower();
    SqlCondition sql;
    if (op == SearchIsAnyOf) {
        for (const QString &part : alternatives(text)) {
            sql.text += (sql.text.isEmpty() ? "regexp_nocase(?, " : " OR regexp_nocase(?, ") + column + ')';
            sql.values.append(wholeWord(part));
        }
    } else if (op == SearchIsAllOf) {
        for (const QString &part : wanted.split(' ', Qt::SkipEmptyParts)) {
            sql.text += sql.text.isEmpty() ? "" : " AND ";
            sql.append(SearchIs, field, part);
        }
    } else {
        sql.append(op, field, wanted);
    }
    if (sql.text.isEmpty())
        sql.text = "0";
    return sql;
}

QString SearchItemText::error() const
{
    if (op != SearchIsAnyOf)
        return {};
    for (const QString &part : alternatives(text)) {
        if (const QRegExp pattern(part); !pattern.isValid())
            return part + ": " + pattern.errorString();
    }
    return {};
}

bool SearchItemText2::match(const QVariant &, SearchFileValues &file) const
{
    const auto properties = file.xmp().properties();
    return std::any_of(properties.begin(), properties.end(), [&](const auto &property) {
        return property.first.contains(path, Qt::CaseInsensitive) && matchText(property.second, true);
    });
}

QString SearchItemText2::write() const
{
    return ' ' + path + ' ' + SearchItemText::write();
}

void SearchItemText2::read(QString text)
{
    path = takePath(text);
    SearchItemText::read(text);
}

// ---- Ranges ----

template <>
QString SearchItemRange<int>::toText(const int &value)
{
    return QString::number(value);
}

template <>
int SearchItemRange<int>::fromText(const QString &text)
{
    return text.toInt();
}

template <>
QString SearchItemRange<qint64>::toText(const qint64 &value)
{
    return QString::number(value);
}

template <>
qint64 SearchItemRange<qint64>::fromText(const QString &text)
{
    return text.toLongLong();
}

template <>
QString SearchItemRange<double>::toText(const double &value)
{
    return QString::number(value);
}

template <>
double SearchItemRange<double>::fromText(const QString &text)
{
    return text.toDouble();
}

template <>
QString SearchItemRange<QDate>::toText(const QDate &day)
{
    return day.toString("yyyy.MM.dd") + "-00:00:00";
}

template <>
QDate SearchItemRange<QDate>::fromText(const QString &text)
{
    return QDate::fromString(text.section('-', 0, 0), "yyyy.MM.dd");
}

// A shutter time of 1/60 s can only be typed as 0.0167.
static double rounded(double value, int decimals)
{
    const double scale = std::pow(10, decimals);
    return std::round(value * scale) / scale;
}

// What has no number is found by "equal to 0", but is not "less than 3".
static bool findsMissing(int op)
{
    return op == SearchIs || op == SearchEqual;
}

template <class Test>
static bool anyNumber(const QVariant &value, int op, const Test &test)
{
    const auto holds = [&](const QVariant &one) {
        bool isNumber = false;
        const double number = one.toDouble(&isNumber);
        return (isNumber || findsMissing(op)) && test(number);
    };
    if (value.userType() != QMetaType::QStringList)
        return holds(value);
    const QStringList texts = value.toStringList();
    return std::any_of(texts.begin(), texts.end(), holds);
}

template <>
bool SearchItemRange<int>::match(const QVariant &value, SearchFileValues &) const
{
    return anyNumber(value, op, [this](double number) { return test(int(qBound(-2e9, std::round(number), 2e9))); });
}

template <>
bool SearchItemRange<qint64>::match(const QVariant &value, SearchFileValues &) const
{
    return test(value.toLongLong());
}

template <>
bool SearchItemRange<double>::match(const QVariant &value, SearchFileValues &) const
{
    return anyNumber(value, op, [this](double number) { return test(rounded(number, decimals)); });
}

template <>
bool SearchItemRange<QDate>::match(const QVariant &value, SearchFileValues &) const
{
    const QDate day = value.toDate();
    return day.isValid() && test(day);
}

template <class Value>
QString SearchItemRange<Value>::write() const
{
    const QString text = searchOperatorText(op) + ' ' + toText(first);
    return op == SearchBetween ? text + ' ' + toText(second) : text;
}

template <class Value>
void SearchItemRange<Value>::read(QString text)
{
    op = searchOperatorFromText(takeWord(text));
    first = fromText(takeWord(text));
    if (op == SearchBetween)
        second = fromText(takeWord(text));
}

template <class Value>
SqlCondition SearchItemRange<Value>::rangeCondition(const QVariant &from, const QVariant &to) const
{
    SqlCondition sql;
    sql.append(op == SearchBetween ? int(SearchGreaterOrEqual) : op, column, from);
    if (op == SearchBetween) {
        sql.text += " AND ";
        sql.append(SearchLessOrEqual, column, to);
    }
    return sql;
}

template <class Value>
SqlCondition SearchItemRange<Value>::sqlCondition() const
{
    return rangeCondition(first, second);
}

// The catalog has 0 for the sides of films and sounds.
template <>
SqlCondition SearchItemRange<int>::sqlCondition() const
{
    SqlCondition sql = rangeCondition(first, second);
    if (tableClass == CatalogSearch::ImagesInfo && !findsMissing(op))
        sql.text += " AND " + column + "<>0";
    return sql;
}

// The catalog's dates are texts. The chosen days lie inside the range.
template <>
SqlCondition SearchItemRange<QDate>::sqlCondition() const
{
    const bool untilEvening = op == SearchLess || op == SearchLessOrEqual;
    return rangeCondition(first.toString("yyyyMMdd") + (untilEvening ? " 99:99:99" : " 00:00:00"),
        second.toString("yyyyMMdd") + " 99:99:99");
}

template class SearchItemRange<int>;
template class SearchItemRange<qint64>;
template class SearchItemRange<double>;
template class SearchItemRange<QDate>;

bool SearchItemSize::match(const QVariant &, SearchFileValues &file) const
{
    return test(file.facts().size >> (10 * unit));
}

QString SearchItemSize::write() const
{
    return SearchItemRange::write() + ' ' + unitWords[unit];
}

void SearchItemSize::read(QString text)
{
    SearchItemRange::read(text);
    unit = qMax(0, indexOfWord(unitWords, text.section(' ', -1)));
}

SqlCondition SearchItemSize::sqlCondition() const
{
    return rangeCondition(first << (10 * unit), second << (10 * unit));
}

bool SearchItemExtra::match(const QVariant &value, SearchFileValues &file) const
{
    return value.isValid() && SearchItemRangeInt::match(value, file);
}

bool SearchItemRangeDbl2::match(const QVariant &, SearchFileValues &file) const
{
    const auto properties = file.xmp().properties();
    return std::any_of(properties.begin(), properties.end(), [&](const auto &property) {
        return property.first.contains(path, Qt::CaseInsensitive) && SearchItemRangeDbl::match(property.second, file);
    });
}

QString SearchItemRangeDbl2::write() const
{
    return ' ' + path + ' ' + SearchItemRangeDbl::write();
}

void SearchItemRangeDbl2::read(QString text)
{
    path = takePath(text);
    SearchItemRangeDbl::read(text);
}

// ---- Categories, formats and ratios ----

bool SearchItemCategory::match(const QVariant &, SearchFileValues &file) const
{
    const std::optional<QSet<int>> carried = file.categories();
    if (!carried)
        return false;
    const auto isCarried = [&](int id) { return carried->contains(id); };
    // An empty list stands for "uncategorized".
    const bool holds = categoryIds.isEmpty() ? carried->isEmpty()
        : op == SearchIs                     ? std::all_of(categoryIds.begin(), categoryIds.end(), isCarried)
                                             : std::any_of(categoryIds.begin(), categoryIds.end(), isCarried);
    return holds != (op == SearchContainsNot);
}

QString SearchItemCategory::write() const
{
    QString text = searchOperatorText(op) + " [";
    for (int id : categoryIds)
        text += QString::number(id) + ' ';
    return text + ']';
}

void SearchItemCategory::read(QString text)
{
    // Older searches have no operator.
    op = text.trimmed().startsWith('[') ? int(SearchContains) : searchOperatorFromText(takeWord(text));
    categoryIds.clear();
    for (const QString &id : text.remove('[').remove(']').split(' ', Qt::SkipEmptyParts))
        categoryIds.append(id.toInt());
}

SqlCondition SearchItemCategory::sqlCondition() const
{
    return CatalogSearch::categoryCondition(op, categoryIds);
}

bool SearchItemFormat::match(const QVariant &, SearchFileValues &file) const
{
    const ZovFileInfo &info = file.information();
    return info.isValid() && info.info.fileSize > 0 && info.formatIndex() == formatIndex;
}

QString SearchItemFormat::write() const
{
    return QString::fromLatin1(zovGetFormatName(formatIndex));
}

void SearchItemFormat::read(QString text)
{
    formatIndex = zovGetFormatIndexByName(takeWord(text).toLatin1().constData());
}

SqlCondition SearchItemFormat::sqlCondition() const
{
    return { column + "=?", { write() } };
}

bool SearchItemRatio::match(const QVariant &, SearchFileValues &file) const
{
    const ZOV_FILEINFO &info = file.information().info;
    const qint64 longSide = qMax(info.width, info.height), shortSide = qMin(info.width, info.height);
    return shortSide > 0 && qAbs(longSide * 100 / shortSide - ratio) <= 1;
}

QString SearchItemRatio::write() const
{
    return QString::number(ratio);
}

void SearchItemRatio::read(QString text)
{
    ratio = takeWord(text).toInt();
}

SqlCondition SearchItemRatio::sqlCondition() const
{
    return { "min(Width, Height)>0 AND max(Width, Height)*100/min(Width, Height) BETWEEN ? AND ?",
        { ratio - 1, ratio + 1 } };
}

// ---- What each field is asked with ----

template <class Item>
static std::unique_ptr<SearchItem> withDecimals(int decimals)
{
    auto item = std::make_unique<Item>();
    item->decimals = decimals;
    return item;
}

static std::unique_ptr<SearchItem> itemOfKind(int kind)
{
    using Row = SearchFieldTableRow;
    switch (kind) {
    case Row::Pathname:
        return std::make_unique<SearchItemText>(CatalogSearch::Folders, CatalogSearch::folderPath);
    case FieldCategories:
        return std::make_unique<SearchItemCategory>();
    case FieldRating:
        return std::make_unique<SearchItemExtra>(CatalogSearch::Images, "Rating");
    case FieldColorLabel:
        return std::make_unique<SearchItemExtra>(CatalogSearch::Images, "Color");
    case FieldFileSizeText:
        return std::make_unique<SearchItemSize>(CatalogSearch::Images, "Size");
    case FieldModifiedDate:
        return std::make_unique<SearchItemRangeDate>(CatalogSearch::Images, "ModifiedDate");
    case FieldCreationDate:
    case FieldAccessedDate:
    case FieldExifDate:
    case FieldExifDateTaken:
    case FieldExifDateDigitized:
        return std::make_unique<SearchItemRangeDate>();
    case FieldFormat:
        return std::make_unique<SearchItemFormat>();
    case FieldWidth:
        return std::make_unique<SearchItemRangeInt>(CatalogSearch::ImagesInfo, "Width");
    case FieldHeight:
        return std::make_unique<SearchItemRangeInt>(CatalogSearch::ImagesInfo, "Height");
    case FieldRatio:
        return std::make_unique<SearchItemRatio>();
    case FieldExifIso:
    case FieldExifFocalLength:
    case FieldExifFlash:
        return std::make_unique<SearchItemRangeInt>();
    case FieldExifExposureTime:
        return withDecimals<SearchItemRangeDbl>(4);
    case FieldExifFNumber:
    case Row::AllXmpNumbers:
        return withDecimals<SearchItemRangeDbl>(1);
    case Row::AnyXmp:
        return std::make_unique<SearchItemText2>();
    case Row::AnyXmpNumber:
        return withDecimals<SearchItemRangeDbl2>(1);
    default:
        return std::make_unique<SearchItemText>();
    }
}

static SearchItem::Source sourceOf(int kind)
{
    switch (kind) {
    case SearchFieldTableRow::Pathname:
    case FieldFileSizeText:
    case FieldModifiedDate:
    case FieldCreationDate:
    case FieldAccessedDate:
    case FieldAnnotation:
        return SearchItem::FolderOrCatalog;
    case FieldCategories:
    case FieldRating:
    case FieldColorLabel:
        return SearchItem::Marks;
    default:
        return SearchItem::FileContent;
    }
}

std::unique_ptr<SearchItem> createSearchItem(const SearchFieldTableRow &row)
{
    if (!row.key)
        return nullptr;
    std::unique_ptr<SearchItem> item = itemOfKind(row.kind);
    item->key = QString::fromLatin1(row.key);
    item->source = sourceOf(row.kind);
    return item;
}
