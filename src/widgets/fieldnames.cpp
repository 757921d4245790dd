#include "widgets/fieldnames.h"

#include <QAbstractItemView>
#include <QAccessible>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDockWidget>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QTabWidget>

// Not "...", "+", or the "x" between width and height.
static bool hasWords(const QString &text)
{
    return text != "x" && std::any_of(text.begin(), text.end(), [](QChar c) { return c.isLetter(); });
}

// Neither a hint of whole sentences nor a text that can be clicked. A check box says what the field beside it is for,
// but has nothing to do with the one below it.
static QWidget *labelIn(const QLayoutItem *item, bool isAbove = false)
{
    QWidget *widget = item ? const_cast<QLayoutItem *>(item)->widget() : nullptr;
    const QString text = widget ? widget->property("text").toString() : QString();
    const auto *choice = qobject_cast<QAbstractButton *>(widget);
    const bool isChoice = choice && choice->isCheckable() && !(isAbove && qobject_cast<QCheckBox *>(widget));
    const bool isLabel = qobject_cast<QLabel *>(widget) && widget->focusPolicy() == Qt::NoFocus && !text.startsWith('(')
        && !text.endsWith('.');
    return (isChoice || isLabel) && hasWords(text) ? widget : nullptr;
}

static QWidget *labelInForm(const QFormLayout *form, int index)
{
    int row;
    QFormLayout::ItemRole role;
    form->getItemPosition(index, &row, &role);
    QWidget *label = role == QFormLayout::FieldRole ? labelIn(form->itemAt(row, QFormLayout::LabelRole)) : nullptr;
    return label || row == 0 ? label : labelIn(form->itemAt(row - 1, QFormLayout::SpanningRole), true);
}

// Left of it, else at the head of its column.
static QWidget *labelInGrid(const QGridLayout *grid, int index)
{
    int row, column, rows, columns;
    grid->getItemPosition(index, &row, &column, &rows, &columns);
    QWidget *label = nullptr;
    for (int left = column - 1; left >= 0 && !label; --left)
        label = labelIn(grid->itemAtPosition(row, left));
    for (int above = row - 1; above >= 0 && !label; --above)
        label = labelIn(grid->itemAtPosition(above, column), true);
    return label;
}

static QWidget *labelInBox(const QBoxLayout *box, int index)
{
    if (box->direction() == QBoxLayout::TopToBottom)
        return labelIn(box->itemAt(index - 1), true);
    QWidget *label = nullptr;
    for (int left = index - 1; left >= 0 && !label; --left)
        label = labelIn(box->itemAt(left));
    return label;
}

static QWidget *labelIn(const QLayout *layout, int index)
{
    if (const auto *form = qobject_cast<const QFormLayout *>(layout))
        return labelInForm(form, index);
    if (const auto *grid = qobject_cast<const QGridLayout *>(layout))
        return labelInGrid(grid, index);
    const auto *box = qobject_cast<const QBoxLayout *>(layout);
    return box ? labelInBox(box, index) : nullptr;
}

static QLayout *layoutOf(QWidget *widget, QLayout *layout)
{
    if (!layout || layout->indexOf(widget) >= 0)
        return layout;
    for (int i = 0; i < layout->count(); ++i) {
        if (QLayout *found = layoutOf(widget, layout->itemAt(i)->layout()))
            return found;
    }
    return nullptr;
}

static QWidget *labelBeside(QWidget *field)
{
    QWidget *form = field->parentWidget();
    QLayout *layout = layoutOf(field, form->layout());
    int index = layout ? layout->indexOf(field) : -1;
    while (layout) {
        if (QWidget *label = labelIn(layout, index))
            return label;
        auto *outer = qobject_cast<QLayout *>(layout->parent());
        index = outer ? outer->indexOf(layout) : -1;
        layout = outer;
    }
    // It may be a part of a field that is put together from several.
    return form->isWindow() || qobject_cast<QGroupBox *>(form) ? nullptr : labelBeside(form);
}

// The title of the page or window that a list or text fills.
static QString titleAround(const QWidget *field)
{
    for (QWidget *form = field->parentWidget(); form; form = form->parentWidget()) {
        const auto *tabs = form->parentWidget() ? qobject_cast<QTabWidget *>(form->parentWidget()->parent()) : nullptr;
        const int tab = tabs ? tabs->indexOf(form) : -1;
        if (tab >= 0)
            return tabs->tabText(tab);
        if (qobject_cast<QGroupBox *>(form) && hasWords(form->property("title").toString()))
            return form->property("title").toString();
        if (qobject_cast<QDialog *>(form) || qobject_cast<QDockWidget *>(form))
            return form->windowTitle();
    }
    return {};
}

// A control that is put into a disabled box is described to readers before it is more than a plain widget, and would
// stay one to them.
static void describeAnew(QWidget *control)
{
    QAccessibleInterface *description = QAccessible::queryAccessibleInterface(control);
    if (description && description->role() == QAccessible::Client)
        QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(description));
}

static bool hasLabel(const QWidget *field)
{
    for (QLabel *label : field->parentWidget()->findChildren<QLabel *>(QString(), Qt::FindDirectChildrenOnly)) {
        if (label->buddy() != field || !hasWords(label->text()))
            continue;
        describeAnew(label); // it may be a hidden one
        return true;
    }
    return false;
}

static QString nameFor(QWidget *field, const QWidget *beside)
{
    const bool isButton = qobject_cast<QAbstractButton *>(field);
    const QString label = beside ? beside->property("text").toString().remove('&') : QString();
    for (const QString &text : { isButton ? field->toolTip() : QString(), label, field->toolTip(),
             field->property("placeholderText").toString() }) {
        if (!text.isEmpty())
            return text;
    }
    return titleAround(field);
}

// A list tells nothing but a name of its own.
static void giveName(QWidget *field)
{
    const bool isList = qobject_cast<QAbstractItemView *>(field), isButton = qobject_cast<QAbstractButton *>(field);
    if (!field->accessibleName().isEmpty() || (!isList && hasLabel(field)))
        return;
    QWidget *beside = labelBeside(field);
    auto *label = qobject_cast<QLabel *>(beside);
    const bool isFree = label && !label->buddy() && label->parent() == field->parent() && !label->text().contains('&');
    if (isFree && !isList && !isButton)
        label->setBuddy(field);
    else
        field->setAccessibleName(nameFor(field, beside));
}

// What is typed into a combo box belongs to that. The title of a box inside another is lost to the toolkit, too.
static bool tells(QWidget *widget)
{
    const auto *button = qobject_cast<const QAbstractButton *>(widget);
    const auto *box = qobject_cast<const QGroupBox *>(widget);
    if (box && box->accessibleName().isEmpty())
        widget->setAccessibleName(box->title());
    return box || (button && hasWords(button->text())) || qobject_cast<QLabel *>(widget)
        || qobject_cast<QTabBar *>(widget) || qobject_cast<QComboBox *>(widget->parentWidget());
}

namespace {

class FieldNames : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() != QEvent::Show || !watched->isWidgetType())
            return false;
        auto *widget = static_cast<QWidget *>(watched);
        describeAnew(widget);
        if ((widget->focusPolicy() & Qt::TabFocus) && !widget->isWindow() && !tells(widget))
            giveName(widget);
        return false;
    }
};

} // namespace

void nameFieldsWhenShown()
{
    qApp->installEventFilter(new FieldNames(qApp));
}
