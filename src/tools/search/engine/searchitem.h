// One condition of a search: a field, an operator and what to compare with. It belongs to its row in the dialog.
// While a search runs, its threads read it and nobody changes it.
#pragma once

#include "catalog/catalogsearch.h"

#include <QDate>
#include <QVariant>

#include <memory>

class SearchFileValues;
struct SearchFieldTableRow;

class SearchItem {
public:
    explicit SearchItem(CatalogSearch::Table table = CatalogSearch::Images, const char *column = nullptr)
        : tableClass(table)
        , column(column)
    {
    }
    virtual ~SearchItem() = default;
    Q_DISABLE_COPY(SearchItem)

    // Whether the condition holds for the file.
    bool matchFile(SearchFileValues &file) const;
    // Whether this is a value that the condition names. A negative one holds when the file has none, so each value is
    // tested for its opposite.
    virtual bool match(const QVariant &value, SearchFileValues &file) const = 0;
    virtual bool isNegative() const { return false; }

    // What follows the key in a stored search.
    virtual QString write() const = 0;
    virtual void read(QString text) = 0;

    // Only for a condition with a column, which the catalog can answer alone.
    virtual SqlCondition sqlCondition() const { return {}; }

    // What is wrong with a text that is typed as a pattern, or empty.
    virtual QString error() const { return {}; }

    static QVariant fieldValue(const QString &key, SearchFileValues &file);
    bool matchAnyValue(SearchFileValues &file) const;

    // What tells whether the condition holds. For marks, a file is opened only when the catalog doesn't know it.
    enum Source { FolderOrCatalog, Marks, FileContent };

    int op = SearchIs;
    Source source = FileContent;
    const CatalogSearch::Table tableClass;
    const QByteArray column;
    QString key;
};

class SearchItemText : public SearchItem {
public:
    using SearchItem::SearchItem;

    bool match(const QVariant &value, SearchFileValues &file) const override;
    bool isNegative() const override { return op == SearchIsNot || op == SearchContainsNot; }
    bool matchText(const QString &value, bool wholeWords) const;
    QString write() const override;
    void read(QString text) override;
    SqlCondition sqlCondition() const override;
    QString error() const override;

    QString text;
};

// On the XMP properties whose path contains a text.
class SearchItemText2 : public SearchItemText {
public:
    bool match(const QVariant &value, SearchFileValues &file) const override;
    QString write() const override;
    void read(QString text) override;

    QString path;
};

// What the row needs of every range.
class SearchItemBounds : public SearchItem {
public:
    using SearchItem::SearchItem;

    virtual QVariant bound(int index) const = 0;
    virtual void setBounds(const QVariant &from, const QVariant &to) = 0;

    int decimals = 0; // that the user can type
};

template <class Value>
class SearchItemRange : public SearchItemBounds {
public:
    using SearchItemBounds::SearchItemBounds;

    QVariant bound(int index) const override { return index == 0 ? first : second; }
    void setBounds(const QVariant &from, const QVariant &to) override
    {
        first = from.value<Value>();
        second = to.value<Value>();
        if (op == SearchBetween && second < first)
            std::swap(first, second);
    }

    bool test(const Value &value) const
    {
        switch (op) {
        case SearchLess:
            return value < first;
        case SearchLessOrEqual:
            return value <= first;
        case SearchGreater:
            return value > first;
        case SearchGreaterOrEqual:
            return value >= first;
        case SearchBetween:
            return first <= value && value <= second;
        default:
            return value == first;
        }
    }

    bool match(const QVariant &value, SearchFileValues &file) const override;
    QString write() const override;
    void read(QString text) override;
    SqlCondition sqlCondition() const override;

    Value first{}, second{};

protected:
    static QString toText(const Value &value);
    static Value fromText(const QString &text);
    SqlCondition rangeCondition(const QVariant &from, const QVariant &to) const;
};

using SearchItemRangeInt = SearchItemRange<int>;
using SearchItemRangeDbl = SearchItemRange<double>;
using SearchItemRangeDate = SearchItemRange<QDate>;

class SearchItemSize : public SearchItemRange<qint64> {
public:
    using SearchItemRange::SearchItemRange;

    bool match(const QVariant &value, SearchFileValues &file) const override;
    QString write() const override;
    void read(QString text) override;
    SqlCondition sqlCondition() const override;

    int unit = 0; // the power of 1024
};

// Ratings and colour labels, which a file may lack.
class SearchItemExtra : public SearchItemRangeInt {
public:
    using SearchItemRangeInt::SearchItemRangeInt;

    bool match(const QVariant &value, SearchFileValues &file) const override;
};

class SearchItemRangeDbl2 : public SearchItemRangeDbl {
public:
    bool match(const QVariant &value, SearchFileValues &file) const override;
    QString write() const override;
    void read(QString text) override;

    QString path;
};

class SearchItemCategory : public SearchItem {
public:
    SearchItemCategory()
        : SearchItem(CatalogSearch::Categories, "ImageID")
    {
    }

    bool match(const QVariant &value, SearchFileValues &file) const override;
    QString write() const override;
    void read(QString text) override;
    SqlCondition sqlCondition() const override;

    QList<int> categoryIds;
};

class SearchItemFormat : public SearchItem {
public:
    SearchItemFormat()
        : SearchItem(CatalogSearch::ImagesInfo, "Format")
    {
    }

    bool match(const QVariant &value, SearchFileValues &file) const override;
    QString write() const override;
    void read(QString text) override;
    SqlCondition sqlCondition() const override;

    int formatIndex = -1;
};

class SearchItemRatio : public SearchItem {
public:
    SearchItemRatio()
        : SearchItem(CatalogSearch::ImagesInfo, "Width")
    {
    }

    bool match(const QVariant &value, SearchFileValues &file) const override;
    QString write() const override;
    void read(QString text) override;
    SqlCondition sqlCondition() const override;

    int ratio = 100; // long side by short side, in hundredths
};

// Null for a field without conditions.
std::unique_ptr<SearchItem> createSearchItem(const SearchFieldTableRow &row);
