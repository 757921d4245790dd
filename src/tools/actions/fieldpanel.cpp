/*
 * Ties parameters to widgets and carries their values between those widgets and a ProcessParams
 * set. RowPanel puts a label and a control into the next grid row, then registers the control
 * through addField or addChoice, which append to the list of fields. params() and setParams() walk
 * that list, with valueOf and setValueOf translating for the widget class at hand. RowPanel sets
 * starting values before it registers a widget, so building a row reports no change, while later
 * changes, those by setParams included, emit settingsChanged.
 */
#include "tools/actions/fieldpanel.h"

#include "core/icons.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/fields/decimalspinbox.h"
#include "widgets/formbinder.h"
#include "widgets/forms.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QRadioButton>
#include <QSlider>

// ---- FieldPanel ----

static QVariant valueOf(const QWidget *control)
{
    if (auto spin = qobject_cast<const QSpinBox *>(control))
        return spin->value();
    if (auto real = qobject_cast<const QDoubleSpinBox *>(control))
        return real->value();
    // A current item without data stands for its index, as in the combo boxes that addCombo fills
    // from plain strings.
    if (auto combo = qobject_cast<const QComboBox *>(control))
        return combo->currentData().isValid() ? combo->currentData() : combo->currentIndex();
    if (auto color = qobject_cast<const MyColorButton *>(control))
        return color->currentColor();
    // Comes after the colour button, which must give its colour and not a checked state, whatever
    // its base class is.
    if (auto button = qobject_cast<const QAbstractButton *>(control))
        return button->isChecked();
    if (auto edit = qobject_cast<const QLineEdit *>(control))
        return edit->text();
    // Reaching this is undefined behaviour, so a new kind of control needs a branch here as well
    // as in setValueOf before it is passed to addField.
    Q_UNREACHABLE();
}

// The counterpart of valueOf, except that an unlisted widget is silently left alone. The data of a
// combo box's first item decides how the number is read, so either all items have data or none.
// With data 10 and 20, the value 20 selects index 1, while 7 isn't found, gives -1 and ends at
// index 0. Without data the value itself is the index.
static void setValueOf(QWidget *control, const QVariant &value)
{
    if (auto spin = qobject_cast<QSpinBox *>(control))
        spin->setValue(value.toInt());
    else if (auto real = qobject_cast<QDoubleSpinBox *>(control))
        real->setValue(value.toDouble());
    else if (auto combo = qobject_cast<QComboBox *>(control))
        combo->setCurrentIndex(
            combo->itemData(0).isValid() ? std::max(0, combo->findData(value.toInt())) : value.toInt());
    else if (auto color = qobject_cast<MyColorButton *>(control))
        color->setCurrentColor(toColor(value));
    else if (auto button = qobject_cast<QAbstractButton *>(control))
        button->setChecked(value.toBool());
    else if (auto edit = qobject_cast<QLineEdit *>(control))
        edit->setText(value.toString());
}

ProcessParams FieldPanel::params() const
{
    ProcessParams params;
    for (const Field &field : fields) {
        if (field.control) {
            params[field.name] = valueOf(field.control);
            continue;
        }
        // The first button's value stands if no button is checked. This is also why a choice needs
        // at least one button.
        int value = field.buttons.first().second;
        for (const auto &button : field.buttons) {
            if (button.first->isChecked())
                value = button.second;
        }
        // A flag is stored as a bool, not as the 0 or 1 that its button has.
        params[field.name] = field.isFlag ? QVariant(value != 0) : value;
    }
    return params;
}

void FieldPanel::setParams(const ProcessParams &params)
{
    // Without qAsConst, iterating over the member from a non-const method could detach the list
    // and copy it.
    for (const Field &field : qAsConst(fields)) {
        const QVariant value = params.required(field.name);
        if (field.control) {
            setValueOf(field.control, value);
            continue;
        }
        // A value that no button has ends at the first button, so the order of the list matters.
        QAbstractButton *chosen = field.buttons.first().first;
        for (const auto &button : field.buttons) {
            // For a flag the value passes through bool first, so a stored 5 becomes 1 and still
            // finds the button for true.
            if (button.second == (field.isFlag ? int(value.toBool()) : value.toInt()))
                chosen = button.first;
        }
        // Only the chosen button is set: checking one of a group of exclusive radio buttons
        // unchecks the others.
        chosen->setChecked(true);
    }
}

void FieldPanel::addField(const QString &name, QWidget *control)
{
    // The list keeps the bare pointer, so the control has to live as long as the panel is read or
    // written.
    fields.append({ name, control, {}, false });
    control->setObjectName(name);
    // Line edits are connected here directly; the other kinds of control go through onEveryChange.
    if (auto edit = qobject_cast<QLineEdit *>(control))
        connect(edit, &QLineEdit::textChanged, this, &DlgConvertPanel::settingsChanged);
    else
        onEveryChange({ control }, this, [this] { emit settingsChanged(); });
}

void FieldPanel::addChoice(const QString &name, const ButtonValues &buttons)
{
    fields.append({ name, nullptr, buttons, false });
    for (const auto &button : buttons) {
        // A click changes two buttons, and one of them reports it.
        connect(button.first, &QAbstractButton::toggled, this, [this](bool checked) {
            if (checked)
                emit settingsChanged();
        });
    }
}

void FieldPanel::addEither(const QString &name, QAbstractButton *whenTrue, QAbstractButton *whenFalse)
{
    // False comes first, which makes it the result when neither button is checked.
    addChoice(name, { { whenFalse, 0 }, { whenTrue, 1 } });
    // Marks the field that addChoice has just appended, so no other field may be added in between.
    fields.last().isFlag = true;
}

// ---- RowPanel ----

RowPanel::RowPanel(QWidget *parent)
    : FieldPanel(parent)
    , grid(new QGridLayout(this))
{
    grid->setColumnStretch(SliderColumn, 1);
    grid->setAlignment(Qt::AlignTop);
}

void RowPanel::addRow(const QString &text, QWidget *control)
{
    auto *label = new QLabel(text, this);
    label->setBuddy(control);
    addRow(label, control);
}

// rowCount() is the row after the last one, so each call appends. The control spans the slider's
// column too, until addSlider splits the two.
void RowPanel::addRow(QWidget *label, QWidget *control)
{
    const int row = grid->rowCount();
    grid->addWidget(label, row, LabelColumn);
    grid->addWidget(control, row, SliderColumn, 1, 2, Qt::AlignLeft);
}

void RowPanel::addWide(QWidget *control)
{
    grid->addWidget(control, grid->rowCount(), LabelColumn, 1, ColumnCount);
}

// Takes a row of its own, so it has to be called before the slider's row is added for the texts to
// stand above it.
void RowPanel::addSliderEnds(const QString &less, const QString &more)
{
    auto *ends = new QHBoxLayout;
    ends->addWidget(new QLabel(less, this));
    ends->addStretch();
    ends->addWidget(new QLabel(more, this));
    grid->addLayout(ends, grid->rowCount(), SliderColumn);
}

void RowPanel::addRadios(
    const QString &name, const QString &title, const QList<QPair<QString, int>> &choices, int value)
{
    auto *frame = title.isEmpty() ? new QWidget(this) : new QGroupBox(title, this);
    auto *column = new QVBoxLayout(frame);
    if (title.isEmpty())
        column->setContentsMargins(0, 0, 0, 0);
    ButtonValues buttons;
    for (const auto &choice : choices) {
        // Radio buttons exclude each other among the children of one parent, so the frame keeps
        // this group apart from others on the panel.
        auto *button = new QRadioButton(choice.first, frame);
        column->addWidget(button);
        const bool chosen = choice.second == value;
        button->setChecked(chosen);
        // The chosen button goes to the front of the list, where FieldPanel looks for its
        // fallback, while the layout keeps the given order. Choices 1, 2, 3 with value 2 are
        // listed as 2, 1, 3.
        buttons.insert(chosen ? 0 : buttons.size(), { button, choice.second });
    }
    addWide(frame);
    addChoice(name, buttons);
}

// Puts the slider into the last row, whose control moves to the right.
void RowPanel::addSlider(QSlider *slider, const std::function<void()> &reset)
{
    // Works on the row added last, so it has to follow addRow before anything else is added to the
    // grid.
    const int row = grid->rowCount() - 1;
    QWidget *control = grid->itemAtPosition(row, SliderColumn)->widget();
    // This only takes the control out of the layout; it remains a child of the panel and gets a
    // new cell below.
    grid->removeWidget(control);
    grid->addWidget(slider, row, SliderColumn);
    grid->addWidget(control, row, ControlColumn);

    slider->setTickPosition(QSlider::TicksBelow);
    // About ten ticks, but never an interval of 0: a range of 1 to 100 gives 99 / 10 = 9, and 1 to
    // 5 gives 0, raised to 1.
    slider->setTickInterval(std::max(1, (slider->maximum() - slider->minimum()) / 10));
    // The control was created before the slider but now stands to its right, so the tab order has
    // to be adjusted.
    moveToEndOfTabOrder({ control });

    auto *button = new QToolButton(this);
    button->setIcon(namedIcon("cmd_reset.png"));
    button->setToolTip(tr("Reset"));
    button->setAutoRaise(true);
    connect(button, &QToolButton::clicked, this, reset);
    grid->addWidget(button, row, ResetColumn);
}

QSpinBox *RowPanel::addInteger(const QString &name, const QString &label, int minimum, int maximum, int value)
{
    auto *spin = new QSpinBox(this);
    // The range comes before the value, because a spin box clamps to the range it has at that
    // moment, which is 0 to 99 at first.
    spin->setRange(minimum, maximum);
    spin->setValue(value);
    addRow(label, spin);
    addField(name, spin);
    return spin;
}

QDoubleSpinBox *RowPanel::addReal(
    const QString &name, const QString &label, double minimum, double maximum, double value, double step)
{
    auto *spin = new DecimalSpinBox(this);
    spin->setRange(minimum, maximum);
    spin->setSingleStep(step);
    spin->setValue(value);
    addRow(label, spin);
    addField(name, spin);
    return spin;
}

QSpinBox *RowPanel::addIntegerSlider(const QString &name, const QString &label, int minimum, int maximum, int value)
{
    QSpinBox *spin = addInteger(name, label, minimum, maximum, value);
    auto *slider = new QSlider(Qt::Horizontal, this);
    // Linked before addSlider, which reads the slider's range for its ticks.
    linkSlider(slider, spin);
    // Resetting goes through the spin box, so it is reported like a change by hand. The lambda
    // holds copies of the pointer and the value.
    addSlider(slider, [=] { spin->setValue(value); });
    return spin;
}

QDoubleSpinBox *RowPanel::addRealSlider(
    const QString &name, const QString &label, double minimum, double maximum, double value, double step)
{
    QDoubleSpinBox *spin = addReal(name, label, minimum, maximum, value, step);
    auto *slider = new QSlider(Qt::Horizontal, this);
    linkSlider(slider, spin);
    addSlider(slider, [=] { spin->setValue(value); });
    return spin;
}

QComboBox *RowPanel::addCombo(const QString &name, const QString &label, const QStringList &items)
{
    auto *combo = new QComboBox(this);
    combo->addItems(items);
    addRow(label, combo);
    addField(name, combo);
    return combo;
}

QCheckBox *RowPanel::addCheckBox(const QString &name, const QString &text, bool checked)
{
    auto *box = new QCheckBox(text, this);
    box->setChecked(checked);
    addWide(box);
    addField(name, box);
    return box;
}

MyColorButton *RowPanel::addColor(const QString &name, const QString &label, const QColor &color, bool alpha)
{
    auto *button = new MyColorButton(this);
    button->alpha = alpha;
    button->setCurrentColor(color);
    addRow(label, button);
    addField(name, button);
    return button;
}
