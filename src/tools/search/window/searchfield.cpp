#include "tools/search/window/searchfield.h"

#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "core/wheelguard.h"
#include "items/categories/categorymanager.h"
#include "items/categories/categorymodel.h"
#include "libzov/core/zov.h"
#include "tools/search/engine/searchfieldtable.h"
#include "tools/search/engine/searchitem.h"
#include "tools/search/window/mychoicelink.h"
#include "views/filelist/thumbpainting.h"
#include "widgets/fields/datefields.h"
#include "widgets/fields/decimalspinbox.h"
#include "widgets/fields/mytreeviewcombobox.h"

#include <QComboBox>
#include <QDateEdit>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QSpinBox>
#include <QStylePainter>
#include <QToolButton>
#include <QTreeView>

using Row = SearchFieldTableRow;

static constexpr int ratingCount = 6, labelCount = 10;

SearchField::SearchField(std::unique_ptr<SearchItem> condition)
    : item(std::move(condition))
    , row(new QHBoxLayout(this))
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Minimum);
    row->setContentsMargins(2, 2, 2, 2);
    row->setSpacing(4);

    auto *remove = new QToolButton;
    remove->setAutoRaise(true);
    remove->setFocusPolicy(Qt::NoFocus);
    remove->setIcon(namedIcon("ToolRemoveItem.png"));
    remove->setToolTip(tr("Remove"));
    connect(remove, &QToolButton::clicked, this, &SearchField::onDelete);
    row->addWidget(remove);

    const Row *field = searchFieldRow(item->key);
    auto *caption = new QLabel(item->key.section(':', 0, -2) + (item->key.contains(':') ? ":" : "") + field->text());
    QFont bold = caption->font();
    bold.setBold(true);
    caption->setFont(bold);
    caption->setMinimumWidth(120);
    row->addWidget(caption);
}

SearchField::~SearchField() = default;

void SearchField::onDelete()
{
    parentWidget()->layout()->removeWidget(this);
    hide();
    deleteLater();
}

void SearchField::addToLayout(QWidget *widget)
{
    row->addWidget(widget);
    if (widget->focusPolicy() != Qt::NoFocus)
        widgets.append(widget);
}

void SearchField::focusEditor()
{
    const auto editor = std::find_if(
        widgets.begin(), widgets.end(), [](const QWidget *widget) { return !qobject_cast<const QLabel *>(widget); });
    // As by the Tab key, which selects the first value, so that what is typed takes its place.
    if (editor != widgets.end())
        (*editor)->setFocus(Qt::TabFocusReason);
}

void SearchField::endLayout()
{
    row->addStretch();
}

MyChoiceLink *SearchField::addOperator(std::initializer_list<Choice> choices)
{
    QStringList texts;
    for (const Choice &choice : choices) {
        texts.append(QCoreApplication::translate("SearchDlg", choice.text));
        operators.append(choice.op);
    }
    link = new MyChoiceLink;
    link->setChoices(texts);
    addToLayout(link);
    return link;
}

void SearchField::showOperator()
{
    link->setIndex(qMax(0, operators.indexOf(item->op)));
}

void SearchField::storeOperator()
{
    item->op = operators[link->index()];
}

namespace {

// ---- Texts ----

class SearchFieldText : public SearchField {
public:
    SearchFieldText(std::unique_ptr<SearchItem> condition, bool isList)
        : SearchField(std::move(condition))
    {
        if (auto *item = dynamic_cast<SearchItemText2 *>(&this->condition()))
            addPath(item->path);
        if (isList)
            addOperator({ { QT_TRANSLATE_NOOP("SearchDlg", "is any of"), SearchIsAnyOf },
                { QT_TRANSLATE_NOOP("SearchDlg", "contains"), SearchContains } });
        else
            addOperator({ { QT_TRANSLATE_NOOP("SearchDlg", "is"), SearchIs },
                { QT_TRANSLATE_NOOP("SearchDlg", "is not"), SearchIsNot },
                { QT_TRANSLATE_NOOP("SearchDlg", "is any of"), SearchIsAnyOf },
                { QT_TRANSLATE_NOOP("SearchDlg", "contains"), SearchContains },
                { QT_TRANSLATE_NOOP("SearchDlg", "does not contain"), SearchContainsNot },
                { QT_TRANSLATE_NOOP("SearchDlg", "starts with"), SearchStartsWith } });
        addToLayout(edit);
    }

    void setFromItem() override
    {
        showOperator();
        edit->setText(text().text);
        if (pathEdit)
            pathEdit->setText(static_cast<SearchItemText2 &>(text()).path);
    }

    void storeToItem() override
    {
        storeOperator();
        text().text = edit->text();
        if (pathEdit)
            static_cast<SearchItemText2 &>(text()).path = pathEdit->text().simplified();
    }

private:
    SearchItemText &text() const { return static_cast<SearchItemText &>(condition()); }

    void addPath(const QString &path)
    {
        pathEdit = new QLineEdit(path);
        pathEdit->setPlaceholderText(tr("dc:subject"));
        addToLayout(pathEdit);
    }

    QLineEdit *const edit = new QLineEdit;
    QLineEdit *pathEdit = nullptr;
};

// ---- Categories ----

// Names what is ticked, where the pop-up is closed.
class CategoryCombo : public MyTreeViewComboBox {
public:
    CategoryCombo()
    {
        model->checkParents = false;
        setModel(model);
        setTreeView();
        setMinimumContentsLength(16);
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        view()->setEditTriggers(QAbstractItemView::NoEditTriggers);
        view()->setDragEnabled(false);
        static_cast<QTreeView *>(view())->expandAll();
        connect(model, &QAbstractItemModel::dataChanged, this, [this] { update(); });
    }

    QModelIndexList checked(const QModelIndex &parent = {}) const
    {
        QModelIndexList indexes;
        for (int i = 0; i < model->rowCount(parent); ++i) {
            const QModelIndex index = model->index(i, 0, parent);
            if (index.data(Qt::CheckStateRole).toInt() != Qt::Unchecked)
                indexes.append(index);
            indexes += checked(index);
        }
        return indexes;
    }

    void setChecked(const QList<int> &ids)
    {
        QHash<int, int> states;
        for (int id : ids)
            states.insert(id, Qt::Checked);
        model->setFiles(nullptr, {}, states);
        namesDeleted = !ids.isEmpty() && checked().isEmpty();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QStringList names;
        for (const QModelIndex &index : checked())
            names.append(index.data().toString());
        if (names.isEmpty() && !namesDeleted)
            names.append(QCoreApplication::translate("DBFilterModel", "Uncategorized"));
        QStylePainter painter(this);
        QStyleOptionComboBox option;
        initStyleOption(&option);
        painter.drawComplexControl(QStyle::CC_ComboBox, option);
        option.currentIcon = QIcon();
        option.currentText = painter.fontMetrics().elidedText(names.join(", "), Qt::ElideRight,
            style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this).width() - 4);
        painter.drawControl(QStyle::CE_ComboBoxLabel, option);
    }

private:
    CategoryModel *const model = new CategoryModel(this);
    bool namesDeleted = false; // categories of a saved search that the catalog no longer has
};

class SearchFieldCategory : public SearchField {
public:
    explicit SearchFieldCategory(std::unique_ptr<SearchItem> condition)
        : SearchField(std::move(condition))
    {
        addOperator({ { QT_TRANSLATE_NOOP("SearchDlg", "contains"), SearchContains },
            { QT_TRANSLATE_NOOP("SearchDlg", "does not contain"), SearchContainsNot },
            { QT_TRANSLATE_NOOP("SearchDlg", "is"), SearchIs } });
        addToLayout(combo);
    }

    void setFromItem() override
    {
        showOperator();
        combo->setChecked(category().categoryIds);
    }

    void storeToItem() override
    {
        storeOperator();
        QList<int> &ids = category().categoryIds;
        // An empty list finds what has no category. A category that has been deleted since finds nothing.
        const auto isKnown = [](int id) { return CategoryManager::instance()->nodeOfCategory(id); };
        if (std::any_of(ids.begin(), ids.end(), isKnown) || !combo->checked().isEmpty())
            ids.clear();
        for (const QModelIndex &index : combo->checked())
            ids.append(index.data(CategoryModel::TagIdRole).toInt());
    }

private:
    SearchItemCategory &category() const { return static_cast<SearchItemCategory &>(condition()); }

    CategoryCombo *const combo = new CategoryCombo;
};

// ---- Formats and ratios ----

class SearchFieldChoice : public SearchField {
public:
    SearchFieldChoice(std::unique_ptr<SearchItem> condition, int &value)
        : SearchField(std::move(condition))
        , value(value)
    {
        addToLayout(combo);
        endLayout();
    }

    void setFromItem() override
    {
        if (const int index = combo->findData(value); index >= 0)
            combo->setCurrentIndex(index);
    }
    void storeToItem() override { value = combo->currentData().toInt(); }

    QComboBox *const combo = new QComboBox;

private:
    int &value;
};

// ---- Ranges ----

class SearchFieldRange : public SearchField {
public:
    // The editors hold their values in the property of that name.
    SearchFieldRange(std::unique_ptr<SearchItem> condition, QWidget *first, QWidget *second, const char *property)
        : SearchField(std::move(condition))
        , editors{ first, second }
        , property(property)
    {
        const bool isDate = qobject_cast<QDateEdit *>(first);
        if (dynamic_cast<SearchItemRangeDbl2 *>(&this->condition()))
            addPath();
        if (isDate)
            addOperator({ { QT_TRANSLATE_NOOP("SearchDlg", "is before"), SearchLessOrEqual },
                { QT_TRANSLATE_NOOP("SearchDlg", "is after"), SearchGreaterOrEqual },
                { QT_TRANSLATE_NOOP("SearchDlg", "is between"), SearchBetween } });
        else
            addOperator({ { QT_TRANSLATE_NOOP("SearchDlg", "is less than"), SearchLess },
                { QT_TRANSLATE_NOOP("SearchDlg", "is less than or equal to"), SearchLessOrEqual },
                { QT_TRANSLATE_NOOP("SearchDlg", "equal to"), SearchEqual },
                { QT_TRANSLATE_NOOP("SearchDlg", "is greater than"), SearchGreater },
                { QT_TRANSLATE_NOOP("SearchDlg", "is greater than or equal to"), SearchGreaterOrEqual },
                { QT_TRANSLATE_NOOP("SearchDlg", "between"), SearchBetween } });
        betweenIndex = isDate ? 2 : 5;
        addToLayout(first);
        addToLayout(andLabel);
        addToLayout(second);
        if (dynamic_cast<SearchItemSize *>(&this->condition()))
            addUnit();
        endLayout();
        connect(link, &MyChoiceLink::indexChanged, this, &SearchFieldRange::showSecond);
        showSecond();
    }

    void setFromItem() override
    {
        showOperator();
        showSecond();
        for (int i : { 0, 1 })
            editors[i]->setProperty(property, bounds().bound(i));
        if (unit)
            unit->setIndex(static_cast<SearchItemSize &>(condition()).unit);
        if (path)
            path->setText(static_cast<SearchItemRangeDbl2 &>(condition()).path);
    }

    void storeToItem() override
    {
        storeOperator();
        bounds().setBounds(editors[0]->property(property), editors[1]->property(property));
        if (unit)
            static_cast<SearchItemSize &>(condition()).unit = unit->index();
        if (path)
            static_cast<SearchItemRangeDbl2 &>(condition()).path = path->text().simplified();
    }

private:
    void addUnit()
    {
        unit = new MyChoiceLink;
        unit->setChoices({ tr("bytes"), tr("KiB"), tr("MiB"), tr("GiB") });
        addToLayout(unit);
    }

    void addPath()
    {
        path = new QLineEdit;
        path->setPlaceholderText(tr("xmp:Rating"));
        addToLayout(path);
    }

    SearchItemBounds &bounds() const { return static_cast<SearchItemBounds &>(condition()); }

    void showSecond()
    {
        andLabel->setVisible(link->index() == betweenIndex);
        editors[1]->setVisible(link->index() == betweenIndex);
    }

    QWidget *const editors[2];
    const char *const property;
    QLabel *const andLabel = new QLabel(tr("and"));
    MyChoiceLink *unit = nullptr;
    QLineEdit *path = nullptr;
    int betweenIndex;
};

// ---- What each field is asked with ----

struct Limits {
    int kind;
    double minimum, maximum, step;
    const char *prefix, *suffix;
};

constexpr Limits limits[] = {
    { FieldFileSizeText, 0, 99999999, 1, "", "" },
    { FieldWidth, 0, 99999, 1, "", "" },
    { FieldHeight, 0, 99999, 1, "", "" },
    { FieldExifIso, 5, 10000000, 50, "", "" },
    { FieldExifFocalLength, 0, 1500, 10, "", "mm" },
    { FieldExifFlash, 0, 255, 1, "", "" },
    { FieldExifExposureTime, 0.0001, 86400, 0.1, "", "" },
    { FieldExifFNumber, 0.5, 128, 0.1, "f/", "" },
    { Row::AllXmpNumbers, -9999, 9999, 0.1, "", "" },
    { Row::AnyXmpNumber, -9999, 9999, 0.1, "", "" },
};

} // namespace

template <class SpinBox>
static QWidget *prepared(SpinBox *box, const Limits &limit)
{
    box->setRange(limit.minimum, limit.maximum);
    box->setSingleStep(limit.step);
    box->setValue(limit.minimum);
    box->setPrefix(limit.prefix);
    box->setSuffix(limit.suffix);
    return box;
}

static QWidget *newSpinBox(const Limits &limit, int decimals)
{
    if (decimals == 0)
        return prepared(new QSpinBox, limit);
    auto *box = new DecimalSpinBox;
    box->setDecimals(decimals);
    return prepared(box, limit);
}

static QWidget *newDateEdit()
{
    auto *edit = new QDateEdit(QDate::currentDate());
    edit->setCalendarPopup(true);
    readWholeDates(edit);
    return edit;
}

static QWidget *newMarkBox(const QStringList &names, QIcon (*icon)(int))
{
    auto *box = new QComboBox;
    for (int i = 0; i < names.size(); ++i)
        box->addItem(icon(i), names[i]);
    return box;
}

static SearchField *newMarkField(std::unique_ptr<SearchItem> item, const QStringList &names, QIcon (*icon)(int))
{
    initThumbFramePixmaps();
    item->op = SearchEqual; // no file has less than the first, which a new row shows
    auto *field
        = new SearchFieldRange(std::move(item), newMarkBox(names, icon), newMarkBox(names, icon), "currentIndex");
    field->setFromItem();
    return field;
}

static SearchField *newFormatField(std::unique_ptr<SearchItem> item)
{
    int &value = static_cast<SearchItemFormat &>(*item).formatIndex;
    auto *field = new SearchFieldChoice(std::move(item), value);
    for (int i = 0; i < zovGetNumberOfFormats(); ++i)
        field->combo->addItem(QString::fromLatin1(zovGetFormatName(i)).toUpper() + " - "
                + QString::fromLatin1(zovGetFormatDescription(i)),
            i);
    field->combo->model()->sort(0);
    field->combo->setCurrentIndex(0);
    return field;
}

static SearchField *newRatioField(std::unique_ptr<SearchItem> item)
{
    static const struct {
        const char *text;
        int ratio;
    } ratios[] = {
        { "1.00 (1:1)", 100 },
        { "1.20 (12:10)", 120 },
        { "1.25 (5:4)", 125 },
        { "1.28 (9:7)", 128 },
        { "1.29 (US Letter)", 129 },
        { "1.33 (4:3)", 133 },
        { "1.40 (7:5)", 140 },
        { "1.41 (A4, A3, ...", 141 },
        { "1.50 (3:2)", 150 },
        { "1.60 (16:10)", 160 },
        { "1.66 (5:3)", 166 },
        { "1.78 (16:9)", 178 },
        { "1.85 (Cinema 1)", 185 },
        { "2.00 (2:1)", 200 },
        { "2.35 (Cinema 2)", 235 },
    };
    int &value = static_cast<SearchItemRatio &>(*item).ratio;
    auto *field = new SearchFieldChoice(std::move(item), value);
    field->combo->setMaxVisibleItems(30);
    for (const auto &ratio : ratios)
        field->combo->addItem(QString::fromLatin1(ratio.text), ratio.ratio);
    return field;
}

static SearchField *newField(int kind, std::unique_ptr<SearchItem> item)
{
    const MyThumbSettings *settings = MyThumbSettings::instance();
    switch (kind) {
    case FieldCategories:
        return new SearchFieldCategory(std::move(item));
    case FieldFormat:
        return newFormatField(std::move(item));
    case FieldRatio:
        return newRatioField(std::move(item));
    case FieldRating: {
        QStringList names = settings->ratingNames(); // the user's list may be shorter
        while (names.size() < ratingCount)
            names.append(QString::number(names.size()));
        return newMarkField(std::move(item), names.mid(0, ratingCount), ratingIcon);
    }
    case FieldColorLabel: {
        QStringList names;
        for (int label = 0; label < labelCount; ++label)
            names.append(settings->labelName(label));
        return newMarkField(std::move(item), names, colourLabelIcon);
    }
    case Row::AllFields:
    case FieldIptcKeywords:
    case FieldIptcSupplementalCategories:
    case Row::AllIptc:
    case Row::AllExif:
    case FieldXmpSubject:
        return new SearchFieldText(std::move(item), true);
    }
    if (dynamic_cast<SearchItemRangeDate *>(item.get()))
        return new SearchFieldRange(std::move(item), newDateEdit(), newDateEdit(), "date");
    for (const Limits &limit : limits) {
        if (limit.kind != kind)
            continue;
        const int decimals = static_cast<SearchItemBounds &>(*item).decimals;
        QWidget *first = newSpinBox(limit, decimals), *second = newSpinBox(limit, decimals);
        return new SearchFieldRange(std::move(item), first, second, "value");
    }
    return new SearchFieldText(std::move(item), false);
}

SearchField *createSearchField(const QString &key, QWidget *container)
{
    const Row *row = searchFieldRow(key);
    if (!row)
        return nullptr;
    SearchField *field = newField(row->kind, createSearchItem(*row));
    guardFromWheel(field);
    container->layout()->addWidget(field);
    return field;
}

#include "moc_searchfield.cpp"
